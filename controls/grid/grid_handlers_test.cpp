// Every event of the grid with every handler that takes the ground from under it. Most of what can go wrong here only
// the sanitizers see.
#include "controls/grid/grid_testing.h"
#include "controls/grid/memo_dialog.h"

namespace {

// TCase holds a pointer to a function over TScene, and TScene takes its test parameter from TCase,
// so one of the two has to be declared ahead.
struct TScene;
struct TCase {
  const char* name;
  void (*run)(TScene&);
};

// The first TCase of a pair provokes an event of the grid, or drags something in it; the second is
// what strikes in the middle of that. The strike thus comes while the grid's own code is still on
// the stack, and the grid has to notice on return what it has lost.
struct TScene : ResultGrid, testing::WithParamInterface<std::tuple<TCase, TCase>> {
  TScene() : ResultGrid(20) {}
  using ResultGrid::data, ResultGrid::form, ResultGrid::grid, ResultGrid::Key, ResultGrid::other, ResultGrid::source;

  // The handler strikes once, at its first call or a later one.
  template <class Event>
  void Arm(Event& event, int calls = 1) {
    // The count is compared with ==, so calls that the strike itself sets off do not strike again.
    // Nothing follows run here, since it may free the grid that holds this very event.
    event = [this, calls](auto&&...) {
      if (++called == calls) std::get<1>(GetParam()).run(*this);
    };
    needed = calls;
  }
  template <class Event>
  void Painting(Event& event, int calls = 1) {
    // One picture calls the event many times, so the number of calls picks the place of the
    // strike: OnBeforeDrawCell is armed at 3, 10 and 35 for the title, indicator and data cell
    // cases.
    Arm(event, calls);
    PictureOf(*form);
  }
  void With(TwwDBGridOptions options) { grid->SetOptions(grid->Options() + options); }
  void Grouped() {
    // With UseTFields on, SelectedChanged would write the lines below into the fields, and
    // SyncSelectedFromFields could write them anew from there. The last part of a line is its
    // group: Class and Horse share A, the other three have none.
    grid->SetUseTFields(false);
    grid->Selected().SetText(
        "Class\t12\tClass\tF\tA\r\nHorse\t8\tHorse\tF\tA\r\nPlace\t5\tPlace\r\nMoney\t9\tMoney\r\nPage\t12\tPage");
  }
  TPoint At(int col, int row) { return grid->CellRect(col, row).TopLeft() + TPoint{9, 5}; }
  void Press(int col, int row, TShiftState keys = {}) {
    MoveMouse(*grid, At(col, row).X, At(col, row).Y);
    ClickMouse(mbLeft, keys);
  }
  void Drag(TPoint from, TPoint to, bool strike_between = false) {
    // The end is turned into screen coordinates while the grid is sure to be there; after the
    // strike the mouse needs nothing but this point.
    const TPoint end = grid->ClientToScreen(to);
    MoveMouse(grid->ClientToScreen(from));
    PressMouse();
    MoveMouse(end);
    // No event is armed in these cases, so called is set to needed by hand for the check in the
    // test. The button is still down, and the move by one more pixel and the release then meet
    // whatever the strike has left.
    if (strike_between) called = needed, std::get<1>(GetParam()).run(*this);
    MoveMouse(end + TPoint{1, 1});
    ReleaseMouse();
  }
  TPoint Border(int col) { return {grid->CellRect(col, 0).Right, 8}; }
  void Narrow() { grid->SetWidth(200); }
  void Hover() {
    With({dgShowCellHint, dgNoLimitColSize});
    // A cell this narrow cuts its text short, which is what a cell hint is for. Settle comes
    // before the cases arm their event, so that the change of width does not use up the strike.
    grid->GetColumn(0).SetDisplayWidth(2);
    Settle();
  }
  void Memo() {
    grid->MoveToDataCol(6);
    TypeKey(VK_F2);
  }
  int called = 0, needed = 1;
};

// clang-format off
const TCase Events[] = {
  {"BeforePaint", [](TScene& s) { s.Painting(s.grid->OnBeforePaint); }},
  {"BeforeDrawTitle", [](TScene& s) { s.Painting(s.grid->OnBeforeDrawCell, 3); }},
  {"BeforeDrawIndicator", [](TScene& s) { s.Painting(s.grid->OnBeforeDrawCell, 10); }},
  {"BeforeDrawCell", [](TScene& s) { s.Painting(s.grid->OnBeforeDrawCell, 35); }},
  {"AfterDrawCell", [](TScene& s) { s.Painting(s.grid->OnAfterDrawCell, 35); }},
  {"CalcCellColors", [](TScene& s) { s.Painting(s.grid->OnCalcCellColors, 22); }},
  {"DrawDataCell", [](TScene& s) { s.Painting(s.grid->OnDrawDataCell, 22); }},
  {"CalcTitleAttributes", [](TScene& s) { s.Grouped(), s.Painting(s.grid->OnCalcTitleAttributes, 3); }},
  {"CalcTitleImage", [](TScene& s) { s.Painting(s.grid->OnCalcTitleImage, 6); }},
  {"DrawTitleCell", [](TScene& s) { s.Painting(s.grid->OnDrawTitleCell, 6); }},
  {"DrawGroupHeaderCell", [](TScene& s) { s.Grouped(), s.Painting(s.grid->OnDrawGroupHeaderCell); }},
  {"DrawFooterCell", [](TScene& s) { s.Painting(s.grid->OnDrawFooterCell, 4); }},
  {"ColEnter", [](TScene& s) { s.Arm(s.grid->OnColEnter), s.Press(6, 3); }},
  {"ColExit", [](TScene& s) { s.Arm(s.grid->OnColExit), s.Press(6, 3); }},
  {"ColExitByProgram", [](TScene& s) { s.Arm(s.grid->OnColExit), s.grid->MoveToDataCol(7); }},
  {"RowChanged", [](TScene& s) { s.Arm(s.grid->OnRowChanged), s.Press(8, 3); }},
  {"RowChangedByTab", [](TScene& s) { s.Key(VK_END), s.Arm(s.grid->OnRowChanged), s.Key(VK_TAB); }},
  {"RowChangedAtTheEnd", [](TScene& s) { s.data->Last(), s.Arm(s.grid->OnRowChanged), s.Key(VK_DOWN); }},
  {"CellChanged", [](TScene& s) { s.Arm(s.grid->OnCellChanged), s.Press(2, 3); }},
  {"TopRowChanged", [](TScene& s) { s.Arm(s.grid->OnTopRowChanged), s.Key(VK_NEXT); }},
  {"TopRowChangedBySize", [](TScene& s) { s.data->Last(), s.Arm(s.grid->OnTopRowChanged), s.grid->SetHeight(90); }},
  {"LeftColChanged", [](TScene& s) { s.Narrow(), s.Arm(s.grid->OnLeftColChanged), s.Key(VK_END); }},
  {"LeftColChangedByLayout", [](TScene& s) {
    // End has scrolled the narrow grid before the event is armed, so the strike comes from the
    // widening and not from the key.
    s.Narrow(), s.Key(VK_END), s.Arm(s.grid->OnLeftColChanged), s.grid->SetWidth(680); }},
  {"UpdateFooter", [](TScene& s) { s.Arm(s.grid->OnUpdateFooter), s.data->Delete(); }},
  {"UpdateFooterInLayout", [](TScene& s) {
    // The record is deleted before the event is armed: the footer update that strikes is the one
    // from the change of options.
    s.data->Delete(), s.Arm(s.grid->OnUpdateFooter), s.With({dgFooter3DCells}); }},
  {"TitleButtonClick", [](TScene& s) { s.Arm(s.grid->OnTitleButtonClick), s.Press(7, 0); }},
  {"ColumnMoved", [](TScene& s) { s.Grouped(), s.Arm(s.grid->OnColumnMoved), s.Drag(s.At(1, 0), s.At(5, 0)); }},
  {"ColWidthChanged", [](TScene& s) {
    s.Arm(s.grid->OnColWidthChanged), s.Drag(s.Border(7), s.Border(7) + TPoint{20, 0}); }},
  {"WhileATitleIsDragged", [](TScene& s) { s.Drag(s.At(7, 0), s.At(1, 0), true); }},
  {"WhileAColumnIsSized", [](TScene& s) { s.Drag(s.Border(7), s.Border(7) + TPoint{20, 0}, true); }},
  {"WhileARowIsSized", [](TScene& s) {
    s.With({dgRowResize});
    // x = 3 lies in the indicator column, and the lower edge of row 6 is the line that is dragged,
    // 9 pixels down.
    const TPoint border{3, s.grid->CellRect(0, 6).Bottom};
    s.Drag(border, border + TPoint{0, 9}, true); }},
  {"CheckValue", [](TScene& s) { s.Arm(s.grid->OnCheckValue), TypeText("x"); }},
  {"CheckValueWhileTyping", [](TScene& s) {
    s.grid->PictureMasks().Add("Class\t*?\tT\tT"), s.Arm(s.grid->OnCheckValue, 2), TypeText("x"); }},
  {"FieldChanged", [](TScene& s) { s.Arm(s.grid->OnFieldChanged), TypeText("x"), s.Key(VK_TAB); }},
  {"KeyDown", [](TScene& s) { s.Arm(s.grid->OnKeyDown), s.Key(VK_DOWN); }},
  {"KeyPressInTheEditor", [](TScene& s) { s.Arm(s.grid->OnKeyPress, 2), TypeText("xy"); }},
  {"DblClick", [](TScene& s) { s.Press(6, 2), s.Arm(s.grid->OnDblClick), ClickMouse(); }},
  {"Enter", [](TScene& s) { s.other->SetFocus(), s.Arm(s.grid->OnEnter), s.Press(2, 3); }},
  {"Exit", [](TScene& s) { s.Arm(s.grid->OnExit), s.Key(VK_F2), Click(*s.other); }},
  {"HintColors", [](TScene& s) { s.Hover(), s.Arm(s.grid->OnCalcCellColors), MoveMouse(*s.grid, 16, s.At(1, 4).Y); }},
  {"CreateHintWindow", [](TScene& s) {
    s.Hover(), s.Arm(s.grid->OnCreateHintWindow), MoveMouse(*s.grid, 16, s.At(1, 4).Y); }},
  {"URLOpen", [](TScene& s) { s.Arm(s.grid->OnURLOpen), s.Press(8, 2); }},
  {"Ditto", [](TScene& s) {
    s.grid->DittoAttributes().SetShortCutDittoRecord(ShortCut('R', {ssCtrl}));
    // Down comes first, so that there is a prior record to copy from. The second call falls into
    // the walk of HandleDittoKey over the fields, when one field has already been offered.
    s.Key(VK_DOWN), s.Arm(s.grid->OnDitto, 2), s.Key('R', {ssCtrl}); }},
  {"MemoOpen", [](TScene& s) { s.Arm(s.grid->OnMemoOpen), s.Memo(); }},
  {"MemoClose", [](TScene& s) {
    // The answer has to be waiting before Memo opens the dialog, which would otherwise hold up the
    // test.
    AnswerModal([](TCustomForm& dialog) { dialog.SetModalResult(mrCancel); });
    s.Arm(s.grid->OnMemoClose), s.Memo(); }},
  {"MultiSelectRecord", [](TScene& s) {
    s.With({dgMultiSelect}), s.grid->SetMultiSelectOptions({msoShiftSelect}), s.Press(1, 2, {ssCtrl});
    // Ctrl marks row 2 before the event is armed. Shift at row 7 then marks a range, and the
    // strike waits for the fifth call within it.
    s.Arm(s.grid->OnMultiSelectRecord, 5), s.Press(1, 7, {ssShift}); }},
  {"MultiSelectAllRecords", [](TScene& s) {
    s.With({dgMultiSelect}), s.grid->SetMultiSelectOptions({msoAutoUnselect, msoShiftSelect});
    s.Arm(s.grid->OnMultiSelectAllRecords), s.Press(6, 3); }},
};

// The first two differ in what is checked afterwards: a dataset left closed ends the test early,
// one that is open again has its rows and columns compared too.
const TCase Handlers[] = {
  {"ClosesTheDataset", [](TScene& s) { s.data->Close(); }},
  {"OpensItAgain", [](TScene& s) { s.data->Close(), s.data->Open(); }},
  {"FreesIt", [](TScene& s) { s.data.reset(); }},
  {"TakesTheSourceAway", [](TScene& s) { s.grid->SetDataSource(nullptr); }},
  {"ChangesTheColumns", [](TScene& s) { s.grid->Selected().SetText("Place\t5\tPlace\r\nClass\t9\tClass"); }},
  {"FreesTheGrid", [](TScene& s) { s.grid->Free(); }},
  {"FreesTheForm", [](TScene& s) { s.form.reset(); }},
};
// clang-format on

using GridHandlers = TScene;

TEST_P(GridHandlers, LeaveTheGridWhole) {
  const TTestShell shell;
  // Tells after the strike whether the grid still exists; the checks of its columns and rows are
  // made only then.
  const TRef<TwwDBGrid> alive = grid;
  std::get<0>(GetParam()).run(*this);
  Settle();
  // Without this, a case whose event is not called often enough would pass without having struck.
  EXPECT_GE(called, needed);
  if (form) PictureOf(*form);
  if (!alive) return;
  // One column is the indicator. Without an open dataset and with UseTFields off, the five lines
  // of Grouped still make columns: with no fields, 1 + max(0, 5) = 6. Otherwise one column stays
  // even without fields: 1 + max(0, 1) = 2.
  EXPECT_EQ(grid->ColCount(), 1 + std::max(grid->FieldCount(), grid->IsDataSetActive() || grid->UseTFields() ? 1 : 5));
  if (!grid->IsDataSetActive()) return;
  // Row 0 holds the titles, so ActiveRecord 0 stands in row 1.
  EXPECT_EQ(grid->Row(), 1 + grid->DataLink()->ActiveRecord());
  EXPECT_LT(grid->DataLink()->ActiveRecord(), grid->DataLink()->RecordCount());
  for (int i = 0; i < grid->FieldCount(); ++i) EXPECT_EQ(grid->GetColumn(i).FieldName(), grid->Fields(i)->FieldName());
}

INSTANTIATE_TEST_SUITE_P(Each, GridHandlers, testing::Combine(testing::ValuesIn(Events), testing::ValuesIn(Handlers)),
                         [](const auto& info) {
                           // Gives names such as ColEnter_FreesTheGrid. Test names must be unique,
                           // so no two entries of one table may share a name.
                           return std::get<0>(info.param).name + std::string("_") + std::get<1>(info.param).name;
                         });

}  // namespace
