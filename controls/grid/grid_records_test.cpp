// A grid keeps up with its dataset, whatever happens to it.
#include <random>

#include "controls/grid/grid_testing.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Every handler adds its own letter to one string, so a single comparison tells both which events
// came and in which order.
class GridRecords : public ResultGrid {
 protected:
  GridRecords() {
    grid->OnColExit = [this](TObject*) { log += "X"; };
    grid->OnColEnter = [this](TObject*) { log += "E"; };
    grid->OnRowChanged = [this](TObject*) { log += "R"; };
    grid->OnCellChanged = [this](TObject*) { log += "C"; };
    grid->OnTopRowChanged = [this](TObject*) { log += "T"; };
  }
  // The exchange empties the log as it hands it back, so each check sees only what happened since
  // the one before.
  std::string Log() { return std::exchange(log, ""); }
  // The grid counts the title row and the data link does not, so TitleOffset is taken off before
  // the two are compared. The text check then catches a grid whose numbers agree but whose rows
  // show other records. A failed ASSERT leaves only this helper, not the test that called it.
  void ExpectInStep() {
    ASSERT_TRUE(data->Active());
    EXPECT_EQ(grid->Row() - grid->TitleOffset(), grid->DataLink()->ActiveRecord());
    EXPECT_EQ(Cell(0, grid->Row() - grid->TitleOffset()), Current("Class"));
  }
  std::string log;
};

TEST_F(GridRecords, RowsAreWhatFits) {
  const int rows = grid->RowsThatFit();
  // The title is one more row than those that fit for data.
  EXPECT_EQ(grid->RowCount(), rows + 1);
  EXPECT_EQ(Cell(0, 0), "Class 1");
  // A row takes its default height and one pixel for the line, so this makes room for just two
  // more. Data rows count from 0: if 8 had fitted, the last would now be row 9, with "Class 10".
  grid->SetHeight(grid->Height() + 2 * (grid->DefaultRowHeight() + 1));
  EXPECT_EQ(grid->RowsThatFit(), rows + 2);
  EXPECT_EQ(Cell(0, rows + 1), "Class " + std::to_string(rows + 2));
  data->Last();
  // With the last record active, a lower grid can keep it in view only by moving its rows.
  grid->SetHeight(100);
  ExpectInStep();
}

TEST_F(GridRecords, TellsOfEachCellOnceAndInOrder) {
  data->Next();
  EXPECT_EQ(Log(), "RC") << "within the rows";
  data->Last();
  EXPECT_EQ(Log(), "RC");
  data->Prior();
  // What Prior told is thrown away, so that the next check is about MoveBy alone.
  Log();
  // The active record stood one above the bottom row. With 8 rows that is row 6, and 7 back from
  // there is row -1, so the rows have to move by one. T then comes before R and C.
  data->MoveBy(-grid->RowsThatFit() + 1);
  EXPECT_EQ(Log(), "TRC") << "the rows moved on";
  Key(VK_RIGHT);
  EXPECT_EQ(Log(), "XEC");
  // Both column and row change here. C must wait until both have, or a handler would see a cell
  // that is merely passed through.
  ClickCell(3, 2);
  EXPECT_EQ(Log(), "XERC") << "of the cell once, at the end";
  ClickCell(2, 2);
  EXPECT_EQ(Log(), "XEC");
  // Set only now, so that the strings checked above need no F in them.
  grid->OnUpdateFooter = [this](TObject*) { log += "F"; };
  data->Delete();
  EXPECT_EQ(Log(), "FRC");
  data->Edit();
  data->FieldByName("Place").SetAsInteger(5);
  // A value set in an edited record tells nothing yet; the footer hears of it with the Post.
  EXPECT_EQ(Log(), "");
  data->Post();
  EXPECT_EQ(Log(), "F");
  data->Close();
  data->Open();
  // Only the beginning is fixed: the column is entered, then the cell, then the footer is asked
  // for.
  EXPECT_THAT(Log(), testing::StartsWith("ECF"));
  data->Next();
  EXPECT_EQ(Log(), "RC");
}

// In the first round the dataset is open when the form shows, and the later Open must not tell of
// the column again. In the second it is closed by then, so an event at Show would be heard as
// "closed ". Both must end with exactly one "open ".
TEST_F(GridRecords, TellsOfItsColumnOnceRecordsShow) {
  for (const bool closes : {false, true}) {
    const TOwned<TForm> later(New<TForm>(nullptr));
    TwwDBGrid& other = *new TwwDBGrid(later.get());
    other.SetParent(later.get());
    std::string heard;
    other.OnColEnter = [&](TObject*) { heard += data->Active() ? "open " : "closed "; };
    other.SetDataSource(source.get());
    if (closes) data->Close();
    later->Show();
    data->Open();
    EXPECT_EQ(heard, "open ") << "closed before the grid had its window: " << closes;
  }
}

TEST_F(GridRecords, FollowsWhatOthersDo) {
  data->MoveBy(3);
  data->Delete();
  // Three on from the first record is "Class 4"; once it is deleted, the next one moves up into
  // row 3.
  EXPECT_EQ(Cell(0, 3), "Class 5");
  data->Insert();
  data->FieldByName("Class").SetAsString("Pairs");
  data->Post();
  EXPECT_EQ(Current("Class"), "Pairs");
  ExpectInStep();
  data->SetIndexFieldNames("Class");
  ExpectInStep();
  data->AddRecord({"Aaa"});
  data->Refresh();
  data->First();
  // The dataset is ordered by Class, and "Aaa" comes before "Class 1" and "Pairs", so the record
  // added last is now in the top row.
  EXPECT_EQ(Cell(0, 0), "Aaa");
  ExpectInStep();
}

// The grid is painted, typed at and clicked with its dataset closed, then empty, then destroyed.
// Steps without an EXPECT have passed if they simply come back.
TEST_F(GridRecords, DatasetMayCloseAndGo) {
  data->Close();
  PictureOf(*grid);
  EXPECT_EQ(Cell(0, 0), "");
  Key(VK_DOWN);
  ClickCell(0, 0);
  data->Open();
  ExpectInStep();
  while (data->RecordCount() > 0) data->Delete();
  PictureOf(*grid);
  Key(VK_UP);
  ClickCell(2, 0);
  // The dataset goes first, while the source that pointed to it still lives, so the grid has to
  // cope with a source that has no dataset.
  data.reset();
  PictureOf(*grid);
  source.reset();
  // The grid must have let go of its source by itself, as nobody sets it to null here.
  EXPECT_EQ(grid->DataSource(), nullptr);
  Key(VK_DOWN);
  PictureOf(*grid);
}

TEST_F(GridRecords, HandlersMayCloseIt) {
  grid->OnRowChanged = [this](TObject*) { data->Close(); };
  Key(VK_DOWN);
  EXPECT_FALSE(data->Active());
  grid->OnRowChanged = nullptr;
  data->Open();
  bool closed = false;
  grid->OnCalcCellColors = [&](TObject*, TField*, TGridDrawState, bool, TFont&, TBrush&) {
    // Only the first cell drawn closes the dataset, so the rest of that frame has to be painted
    // without records.
    if (!std::exchange(closed, true)) data->Close();
  };
  PictureOf(*grid);
  EXPECT_FALSE(data->Active());
  data->Open();
  // The pointer is cleared before Free runs, so that nothing reaches the grid through it while or
  // after the grid goes away in its own event.
  grid->OnCellChanged = [this](TObject*) { std::exchange(grid, nullptr)->Free(); };
  TypeKey(VK_DOWN);
  EXPECT_EQ(grid, nullptr);
}

TEST_F(GridRecords, AHandlerMayGoOnWhileTheEditorOpensInAnotherRow) {
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgAlwaysShowEditor});
  Settle();
  grid->OnCheckValue = [&](TObject*, bool) {
    grid->OnCheckValue = nullptr;
    data->Last();
  };
  data->Next();
  // The jump to the last record happens inside the move to the next one. Row, cell and editor must
  // all end at the inner move's record, not at "Class 2", where the outer one was going.
  EXPECT_EQ(grid->Row(), 1 + grid->DataLink()->ActiveRecord());
  EXPECT_EQ(Cell(0, grid->Row() - 1), "Class 40");
  EXPECT_EQ(grid->InplaceEditor()->Text(), "Class 40");
}

TEST_F(GridRecords, PaintingSurvivesAHandlerThatRaises) {
  const TBitmap whole = PictureOf(*grid);
  // "Class 3" becomes the active record, so the handler raises while the fields are lent to
  // another row, that of "Class 2".
  data->MoveBy(2);
  grid->OnDrawDataCell = [this](TObject*, const TRect&, TField* field, TGridDrawState) {
    if (field->FieldName() == "Class" && field->AsString() == "Class 2") throw EInvalidOperation("no");
  };
  PictureOf(*grid);
  EXPECT_EQ(Current("Class"), "Class 3") << "the fields read the active record again";
  Settle();
  // Each also holds for an empty list, so the check does not depend on how often the window was
  // painted.
  EXPECT_THAT(TakeErrors(), testing::Each(testing::Eq("no")));
  data->First();
  grid->OnDrawDataCell = nullptr;
  Settle();
  TakeErrors();
  // Back on the first record and without the handler, the grid must look as it did before, pixel
  // for pixel: a broken frame may leave nothing behind.
  EXPECT_EQ(Differences(PictureOf(*grid), whole), 0);
}

TEST_F(GridRecords, ScrollBarStandsForTheWholeDataset) {
  // The bar is searched for by its type. Edits are left out, since an editor among the children
  // can be a scrolling control too.
  TScrollingWinControl* bar = nullptr;
  for (TControl* child : grid->Controls())
    if (auto* found = dynamic_cast<TScrollingWinControl*>(child); found && !dynamic_cast<TCustomEdit*>(child))
      bar = found;
  ASSERT_NE(bar, nullptr);
  data->MoveBy(19);
  // The position counts from 0 and RecNo from 1: 19 on from the first record is record 20 at
  // position 19.
  EXPECT_EQ(bar->VertScrollBar().Position, 19);
  // So near the end the click meets the arrow and goes one record on, from 20 to 21. The click 20
  // pixels above the end meets the track below the thumb and goes a page on.
  Click(*bar, 7, bar->Height() - 5);
  EXPECT_EQ(data->RecNo(), 21);
  Click(*bar, 7, bar->Height() - 20);
  EXPECT_EQ(data->RecNo(), 21 + grid->RowsThatFit());
  data->Last();
  DragMouse(*bar, {7, bar->Height() - 20}, {7, 0});
  EXPECT_EQ(data->RecNo(), 1);
  ExpectInStep();
  // The bar was clicked and dragged, yet the focus has to be with the grid.
  EXPECT_TRUE(grid->ContainsFocus());
  data->Edit();
  data->FieldByName("Place").SetAsInteger(9);
  // The drag has to leave the edited record and so to post it, which fails. One error is expected
  // for the whole drag, and the thumb goes back to the first record.
  data->BeforePost = [](TDataSet*) { DatabaseError("no"); };
  DragMouse(*bar, {7, 20}, {7, 100});
  EXPECT_THAT(TakeErrors(), ElementsAre("no"));
  EXPECT_EQ(bar->VertScrollBar().Position, 0) << "this record may not be left";
  // The record is still being edited after the failed post; without this the deletions below would
  // begin in that state.
  data->Cancel();
  while (data->RecordCount() > grid->RowsThatFit()) data->Delete();
  EXPECT_LT(bar->VertScrollBar().Max, bar->VertScrollBar().Page) << "nothing to scroll";
  grid->SetShowVertScrollBar(false);
  EXPECT_FALSE(bar->Visible());
}

TEST_F(GridRecords, WheelGoesFromRecordToRecord) {
  MoveMouse(*grid, 50, 60);
  // A negative turn goes down, one record for each notch: from 1 to 4, then back to 3.
  TurnWheel(-3);
  EXPECT_EQ(data->RecNo(), 4);
  TurnWheel(1);
  EXPECT_EQ(data->RecNo(), 3);
}

TEST_F(GridRecords, TheActiveRecordShowsInTheRowAskedFor) {
  const int last = grid->RowsThatFit() - 1;
  // Record 20 has records enough on both sides to be shown in any of the rows asked for.
  data->MoveBy(19);
  int moves = 0;
  // Counts the moves of the dataset itself. The calls checked below may shift the rows or change
  // which of them the fields read, but must not scroll the dataset.
  data->AfterScroll = [&](TDataSet*) { ++moves; };
  for (const int row : {0, last, 2, last + 5}) {
    grid->ShowOnDataRow(row);
    // A row below the last one is cut down to it, as for last + 5.
    EXPECT_EQ(grid->GetDataRow(), std::min(row, last));
    EXPECT_EQ(Current("Class"), "Class 20");
    ExpectInStep();
  }
  // Unlike ShowOnDataRow, which keeps the record and moves the rows, this goes to the record that
  // already stands in that row.
  grid->SetDataRow(2);
  EXPECT_EQ(Current("Class"), Cell(0, 2));
  ExpectInStep();
  EXPECT_EQ(moves, 0) << "only the rows have moved, or the fields read another one";
  TypeText("New");
  grid->SetDataRow(4);
  EXPECT_EQ(Cell(0, 2), "New") << "a text goes into the record that it was typed for";
  ExpectInStep();
  data->First();
  grid->ShowOnDataRow(3);
  EXPECT_EQ(grid->GetDataRow(), 0) << "there is none before it";
  data->Last();
  grid->ShowOnDataRow(0);
  // No record follows the last one, so it stays in the bottom row rather than leave empty rows
  // below it.
  EXPECT_EQ(grid->GetDataRow(), last);
  ExpectInStep();
}

TEST_F(GridRecords, FooterIsSetWhenTheRecordsChange) {
  int calls = 0;
  grid->OnUpdateFooter = [&](TObject*) {
    ++calls;
    // The handler walks through the whole dataset; with controls disabled the grid does not follow
    // each step.
    const TControlsDisabled quiet(*data);  // as a total is added up
    double total = 0;
    for (data->First(); !data->Eof(); data->Next()) total += data->FieldByName("Money").AsFloat();
    // The handler ends on the first record, wherever it began, so the Next below goes from the
    // first record to the second.
    data->First();
    // The name is written in lower case here and as "Money" in the checks: columns are found
    // whatever the case.
    grid->GetColumnByFieldName("money").SetFooterValue(std::to_string(static_cast<int>(total)));
  };
  data->Close();
  data->Open();
  Settle();
  EXPECT_EQ(grid->GetColumnByFieldName("Money").FooterValue(), "2050");
  const int before = calls;
  data->Next();
  EXPECT_EQ(calls, before) << "moving changes no total";
  data->Edit();
  data->FieldByName("Money").SetAsFloat(1000);
  data->Post();
  // The total rises by 995, as 1000 takes the place of about 5. The handler cuts off fractions, so
  // totals are compared as whole numbers.
  EXPECT_EQ(grid->GetColumnByFieldName("Money").FooterValue(), "3045");
  data->First();
  data->Delete();
  EXPECT_EQ(grid->GetColumnByFieldName("Money").FooterValue(), "3042");
}

TEST_F(GridRecords, AddingUpAFooterMovesNoRows) {
  // This handler goes to the end and back by bookmark, so it returns to the right record, but the
  // rows around it might have shifted on the way.
  grid->OnUpdateFooter = [this](TObject*) {
    const TControlsDisabled quiet(*data);
    const TBookmark here = data->Bookmark();
    while (!data->Eof()) data->Next();
    data->GotoBookmark(here);
  };
  grid->SelectColumnOfField(data->FieldByName("Place"));
  data->MoveBy(20);
  // Going on by 20 and back by 2 leaves the active record above the bottom row, so a move down by
  // one need not scroll.
  data->MoveBy(-2);
  const int row = grid->GetDataRow();
  TypeText("3");
  // The key first posts the typed text, which runs the handler, and then moves. From record 19 it
  // must reach "Class 20", just one row lower.
  Key(VK_DOWN);
  EXPECT_EQ(Current("Class"), "Class 20");
  EXPECT_EQ(grid->GetDataRow(), row + 1);
  data->Last();
  TypeText("3");
  Key(VK_DOWN);
  EXPECT_EQ(data->State(), dsInsert) << "below the last record comes a new one";
}

TEST_F(GridRecords, TheFooterFollowsAnotherFilterThatShowsAsManyRecords) {
  std::string paid = "Yes";
  // "Yes" and "No" each let 20 records through, so a grid that compared only the counts would miss
  // the change.
  data->SetOnFilterRecord([&](TDataSet*, bool& accept) { accept = Current("Paid") == paid; });
  grid->OnUpdateFooter = [&](TObject*) { grid->GetColumn(5).SetFooterValue(Current("Paid")); };
  for (const char* next : {"Yes", "No", "Yes"}) {
    paid = next;
    data->SetFiltered(true);
    EXPECT_EQ(data->RecordCount(), 20);
    EXPECT_EQ(grid->GetColumn(5).FooterValue(), next);
  }
  // The current record is among both.
  std::string other = "Class 2";
  // Always two records: "Class 1" and one other. The handler below notes the name in force, so a
  // footer that was not asked for again shows as an old name in total.
  data->SetOnFilterRecord(
      [&](TDataSet*, bool& accept) { accept = Current("Class") == "Class 1" || Current("Class") == other; });
  data->SetFiltered(true);
  std::string total;
  grid->OnUpdateFooter = [&](TObject*) { total = other; };
  for (const char* next : {"Class 3", "Class 4"}) {
    other = next;
    data->SetFiltered(true);
    EXPECT_EQ(total, next);
  }
  // All rows in view are, and one below them is not.
  data->SetOnFilterRecord([&](TDataSet*, bool& accept) { accept = Current("Class") != other; });
  // In the end one comes in above them, and the one below goes.
  for (const char* next : {"Class 38", "Class 39", "Class 1", "Class 39"}) {
    // Each name takes out one record, so the count is the same for all four filters.
    other = next;
    data->SetFiltered(true);
    EXPECT_EQ(total, next);
  }
}

TEST_F(GridRecords, OnlyWhatShowsIsRead) {
  for (int i = 0; i < 5000; ++i) data->AddRecord({"More"});
  data->Refresh();
  PictureOf(*grid);
  // Three keys and a picture may read fewer than four screens of records, however many there are.
  // Walking to the end one by one would read over 5000.
  const int before = data->ReadCount();
  Key(VK_END, {ssCtrl});
  Key(VK_PRIOR);
  Key(VK_UP);
  PictureOf(*grid);
  EXPECT_LT(data->ReadCount() - before, 4 * grid->RowsThatFit());
}

TEST_F(GridRecords, ReadersFindCellsWithTheirTexts) {
  EXPECT_EQ(grid->Role(), rlTable);
  // Items count row by row, titles first, with ColCount to a row. 3 * ColCount + 1 is thus the
  // first data column of row 3, past the indicator, and plain 1 is that column's title.
  const TAccessibleItem item = grid->AccessibleItem(3 * grid->ColCount() + 1);
  EXPECT_EQ(item.Text, "Class 3");
  EXPECT_EQ(item.Row, 3);
  EXPECT_FALSE(item.Rect.Empty());
  EXPECT_EQ(grid->AccessibleItem(1).Text, "Class Name");
  grid->ChooseAccessibleItem(3 * grid->ColCount() + 4);
  EXPECT_EQ(data->RecNo(), 3);
  EXPECT_EQ(grid->GetCurrentField()->FieldName(), "Money");
  EXPECT_TRUE(grid->AccessibleItem(3 * grid->ColCount() + 4).Focused);
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgRowSelect});
  // One before the start of row 4 is the last cell of row 3. With whole rows selected its text
  // begins with the column's title and a space.
  const TAccessibleItem number = grid->AccessibleItem(4 * grid->ColCount() - 1);
  EXPECT_EQ(number.Text.find(grid->AccessibleItem(grid->ColCount() - 1).Text + " "), 0u) << "a row says what it holds";
}

TEST_F(GridRecords, ARowIsPaintedWithTheLineBelowIt) {
  struct TNoting : TwwDBGrid {
    using TwwDBGrid::TwwDBGrid;
    void Paint(TCanvas& canvas) override { painted = canvas.ClipRect(), TwwDBGrid::Paint(canvas); }
    TRect painted;
  };
  auto* noting = new TNoting(form.get());
  noting->SetParent(form.get());
  noting->SetBounds(10, 10, 600, 200);
  noting->SetDataSource(source.get());
  // Paints what creating the grid left to do, so that the next frame holds the current row alone.
  form->Update();
  noting->InvalidateCurrentRow();
  form->Update();
  const TRect cell = noting->CellRect(1, noting->Row());
  EXPECT_EQ(noting->painted.Top, cell.Top);
  EXPECT_EQ(noting->painted.Bottom, cell.Bottom + 1) << "whose colour depends on the row";

  noting->SetGroupFieldName("Class");
  noting->SetFocus();
  TypeText("New");
  form->Update();
  // Puts the typed text into the record without posting it. A row whose group value changes can
  // change what its neighbour shows, so more than one row below has to be painted again.
  noting->DataLink()->UpdateRecord();
  form->Update();
  EXPECT_GT(noting->painted.Bottom, cell.Bottom + cell.Height()) << "the rows below may now show their group";
  data->Cancel();
}

// A grid that notes which part of it the window paints, and keeps the picture up to date with just these parts.
class TWatchedGrid : public TwwDBGrid {
  CLASS_OF(TWatchedGrid, TwwDBGrid)
 public:
  using TwwDBGrid::TwwDBGrid;
  std::unique_ptr<TBitmap> kept;

 protected:
  void Paint(TCanvas& canvas) override {
    // While there is a bitmap, each paint is done twice, first into it and with the same clip. A
    // part that the grid forgot to invalidate stays old there.
    if (kept) {
      const auto target = kept->Canvas();
      const TRect clip = canvas.ClipRect();
      TRegion part;
      for (int row = clip.Top; row < clip.Bottom; ++row) part.AddRun(row, clip.Left, clip.Right);
      target->ClipTo(part);
      // The bitmap's canvas does not know the grid's font and colour, which the window's canvas
      // brings along.
      target->Font = Font();
      target->Brush = {Color()};
      inherited::Paint(*target);
    }
    inherited::Paint(canvas);
  }
};
PUBLISHED(TWatchedGrid) {}

TEST_F(GridRecords, WhateverHappensThePictureIsTheRightOne) {
  grid->Free();
  auto* watched = new TWatchedGrid(form.get());
  // The helpers of the fixture work through this pointer, so they now drive the watched grid.
  grid = watched;
  grid->SetParent(form.get());
  grid->SetBorderStyle(bsNone);
  grid->SetBounds(0, 0, 600, 200);
  grid->Selected().SetText("Class\t12\r\nPlace\t5\r\nMoney\t9\r\nPaid\t5");
  grid->ControlType().SetText("Paid;CheckBox;Yes;No");
  grid->SetOptions((grid->Options() + TwwDBGridOptions{dgShowFooter}) - TwwDBGridOptions{dgConfirmDelete});
  grid->PaintOptions().SetAlternatingRowColor(clInfoBk);
  grid->SetDataSource(source.get());
  grid->SetShowVertScrollBar(false);
  grid->SetReadOnly(true);  // no editor over the cells, which would paint itself
  grid->SetFocus();
  Settle();
  watched->kept = std::make_unique<TBitmap>(grid->ClientWidth(), grid->Height());
  // The first full paint fills the bitmap; from here on it gets only the parts that the window
  // paints.
  grid->Refresh();
  // A fixed seed makes a failing step come again. The numbers are taken by remainder, as the
  // distributions of the standard library may differ between platforms.
  std::mt19937 random(7);
  const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  const int keys[] = {VK_UP, VK_DOWN, VK_DOWN, VK_LEFT, VK_RIGHT, VK_PRIOR, VK_NEXT, VK_HOME, VK_END, VK_TAB};
  const auto change = [&](int what) {
    // Four of the nine choices are keys, and one key in four comes with Ctrl.
    if (what < 4) TypeKey(keys[pick(10)], pick(4) ? TShiftState{} : TShiftState{ssCtrl});
    if (what == 4) ClickCell(pick(4), pick(5));
    if (what == 5) data->SetRecNo(1 + pick(data->RecordCount()));
    // The record is left in edit, so later steps also meet one that is not yet posted.
    if (what == 6) data->Edit(), data->FieldByName("Place").SetAsInteger(pick(100));
    if (what == 7) data->SetIndexFieldNames(pick(2) ? "Class" : "Place");
    if (what == 8 && data->RecordCount() > 20) data->Delete();
  };
  for (int step = 0; step < 600; ++step) {
    const int what = pick(9);
    if (step == 150) grid->SetGroupFieldName("Place");
    if (step == 200) grid->SetOptions(grid->Options() + TwwDBGridOptions{dgMultiSelect});
    // Only while browsing, since selecting a record posts what is being edited.
    if (step >= 200 && data->State() == dsBrowse && pick(3) == 0) grid->SelectRecord();
    if (step == 400)  // from now on handlers fail in the middle of it all
      for (TNotifyEvent* event : {&grid->OnRowChanged, &grid->OnCellChanged, &grid->OnTopRowChanged, &grid->OnColExit,
                                  &grid->OnColEnter, &grid->OnUpdateFooter})
        *event = [&](TObject*) {
          if (pick(5) == 0) throw EInvalidOperation("no");
        };
    // An error may break off the change at any point; the picture and the active row must be right
    // all the same.
    try {
      change(what);
    } catch (const EInvalidOperation&) {
    }
    Settle();
    form->Update();
    // The bitmap is taken away before PictureOf paints the whole grid, or that paint would mend
    // the very parts that were missed.
    const auto kept = std::exchange(watched->kept, nullptr);
    // Stops at the first wrong step, as later ones would carry the same difference along.
    ASSERT_EQ(Differences(PictureOf(*grid).Part({0, 0, kept->Width(), kept->Height()}), *kept), 0)
        << "step " << step << ", " << what;
    ExpectInStep();
    watched->kept = std::make_unique<TBitmap>(*kept);
  }
  TakeErrors();
}

}  // namespace
