// Every published event of every control, on every way to it, with every handler that takes the ground from under the
// control. Most of what can go wrong here only the sanitizers see.
//
// The list of controls is the table of published classes. Each way is gone once with handlers that only count; then for
// the events that came with a handler that strikes at the first call, or at the last. CASES=1 names each case.
#include <gmock/gmock.h>

#include "controls/chrome/menu_bar.h"
#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "controls/datasets/queries.h"
#include "controls/dialogs/lookup_dialog.h"
#include "controls/edit/expand_button.h"
#include "controls/edit/incremental_search.h"
#include "controls/edit/key_combo.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/month_calendar_control.h"
#include "controls/edit/radio_group.h"
#include "controls/graphic/combos/color_combo.h"
#include "controls/graphic/combos/font_combo.h"
#include "controls/graphic/combos/tree_combo.h"
#include "controls/grid/data_grid.h"
#include "controls/grid/memo_dialog.h"
#include "controls/richedit/custom_rich_edit.h"
#include "controls/themed/controls/html_render.h"
#include "controls/themed/controls/menu_item.h"
#include "platform/core/published.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/panels.h"
#include "platform/widgets/rich_edit.h"
#include "platform/widgets/tabs.h"

namespace {

// Makes one handler for each type in the list. The lambda takes whatever arguments the event has,
// leaves them alone and only runs `call`, so one function serves events of every signature.
template <class... Events>
std::vector<TAnyEvent> OfAnyType(const std::function<void()>& call) {
  return {Events([call](auto&&...) { call(); })...};
}

// A property takes only an event of its own type. The events that no control publishes are left out.
bool Arm(TObject& object, const TProperty& event, const std::function<void()>& call) {
  // Goes through the types until one fits. An event of a new type has to be added to this list, or
  // Arm returns false and Count reports the event as a failure.
  for (const TAnyEvent& handler :
       OfAnyType<TNotifyEvent, TDragOverEvent, TDragDropEvent, TEndDragEvent, TCloseEvent, TCloseQueryEvent,
                 TMouseEvent, TMouseMoveEvent, TKeyEvent, TKeyPressEvent, TDrawItemEvent, TwwOnRichEditDlgEvent,
                 TwwRTFNotifyEvent, TfcComboCloseUpEvent, TfcFontHintEvent, TfcAddNewColorEvent, TfcOnFilterColorEvent,
                 TfcTVChangedEvent, TfcTVChangingEvent, TfcTVEditedEvent, TfcTVCompareEvent, TfcTreeMouseEvent,
                 TfcTreeMouseMoveEvent, TfcCalcNodeAttributesEvent, TfcTVDrawTextEvent, TfcItemChangeEvent,
                 TfcColorDialogEvent, TfcCloseColorDialogEvent, TCalcBoldDayEvent, TmcMouseUPDownEvent,
                 TmcMouseMoveEvent, TwwAfterSearchEvent, TwwValidateEvent, TwwCreateRadioButton, TNotifyCloseUpEvent,
                 TNotInListEvent, TwwComboCloseUpEvent, TwwAddHistoryItemEvent, TwwKeyComboCloseUpEvent,
                 TwwCheckVisibleButton, TwwInvalidValueEvent, TwwPerformSearchEvent, TMeasureEvent, TPaintEvent,
                 TMouseThroughEvent, TKeyEventEx, TMenuChangeEvent, TElHTMLImageNeededEvent, TElHTMLLinkClickEvent,
                 TwwUserButtonEvent, TwwOnInitDialogEvent, TCalcCellColorsEvent, TwwDrawDataCellEvent,
                 TwwCalcTitleAttributesEvent, TwwDrawTitleCellEvent, TwwDrawGroupHeaderCellEvent,
                 TwwCalcTitleImageEvent, TwwTitleButtonClickEvent, TwwCheckValueEvent, TwwColumnMovedEvent,
                 TwwColumnEvent, TwwFieldEvent, TwwURLOpenEvent, TwwDrawCellEvent, TwwDittoEvent,
                 TwwCreateHintWindowEvent, decltype(TControl::OnContextPopup), decltype(TWinControl::OnGetSiteInfo),
                 decltype(TWinControl::OnUnDock), decltype(TPageControl::OnChanging),
                 decltype(TCustomRichEdit::OnProtectChange), decltype(TCustomRichEdit::OnResizeRequest),
                 decltype(TCustomRichEdit::OnSaveClipboard), decltype(TfcCustomTreeCombo::OnCanSelectNode),
                 decltype(TwwDBComboBox::OnMeasureItem), decltype(TCoolItem::ItemKeyHandler),
                 decltype(TCoolWindow::OnCanResize), decltype(TCoolWindow::OnConstrainedResize),
                 decltype(TwwDBGrid::OnMultiSelectRecord), decltype(TwwDBGrid::OnDrawFooterCell),
                 decltype(TwwCustomRichEdit::OnURLOpen), decltype(TwwCustomRichEdit::OnPrintHeader),
                 decltype(TfcCustomFontCombo::OnAddFont), decltype(TwwDBGrid::OnExportField),
                 decltype(TwwDBGrid::OnExportSYLKFormat), decltype(TwwDBGrid::OnMemoOpen),
                 decltype(TwwDBGrid::OnMemoClose), decltype(TwwDBGrid::OnCreateDateTimePicker)>(call)) {
    event.Set(object, handler);
    // Reading the property back tells whether the handler was taken; that Set has returned does
    // not.
    if (event.Get(object).AsEvent) return true;
  }
  return false;
}

// A form with the control that is tried, a plain edit beside it, and a dataset for both. The control may stand over a
// cell of a grid.
struct TScene {
  TScene(const TClass& type, bool in_cell) {
    // Both tables get the same four records, Horse 0 to Horse 3 on consecutive days: `data` is
    // what the control shows, `list` is where it looks things up.
    for (TMemoryDataSet* table : {data.get(), list.get()}) {
      table->FieldDefs().Add({"Horse", ftString, 20});
      table->FieldDefs().Add({"Date", ftDate});
      for (int i = 0; i < 4; ++i) table->AddRecord({"Horse " + std::to_string(i), TVariant::OfDate(46000 + i)});
      table->Open();
    }
    source->SetDataSet(data.get());
    form->SetBounds(100, 100, 500, 400);
    // It lies below the control and the grid, so a click on it leaves them and takes the focus
    // away.
    other = new TEdit(form.get());
    other->SetParent(form.get());
    other->SetBounds(10, 350, 100, 24);
    // The form owns the control, so freeing the form frees it as well.
    tried = dynamic_cast<TControl*>(static_cast<TComponent*>(type.Create(form.get())));
    Place();
    Set({"DataSource"}, source.get());
    Set({"LookupTable", "DataSet"}, list.get());
    // A class with "Date" in its name is bound to the date field, any other to the text field.
    Set({"DataField", "LookupField", "SearchField"}, type.Name().find("Date") != type.Name().npos ? "Date" : "Horse");
    for (const char* name : {"Items", "Lines", "Tabs"})
      if (auto* lines = dynamic_cast<TStrings*>(GetProperty(*tried, name).AsObject))
        lines->SetText("Horse 1\r\nHorse 2\r\nBella");
    // Gives a tree three roots with a child each, so that there are nodes to open, close and move
    // between.
    if (auto* tree = dynamic_cast<TfcCustomTreeView*>(tried))
      for (int i = 0; i < 3; ++i) tree->Items().AddChild(tree->Items().Add(nullptr, "Horse"), "Foal");
    // The ampersand makes H the accelerator, which the way "Accelerator" presses with Alt.
    SetProperty(*tried, "Caption", "&Horse");
    // Comes after the field is set, because the cell is chosen by the DataField that the control
    // has by now.
    if (in_cell) PutIntoCell();
    form->Show();
    // The focus starts beside the control, so a way that focuses the control really enters it.
    other->SetFocus();
    if (menu) menu->PopupAtControl(*other, 150, -200);
    Settle();
  }
  // The form goes first, with the controls it owns, while the source, the tables and the clock are
  // still there.
  ~TScene() { form.reset(); }

  void Set(std::initializer_list<const char*> names, const TValue& value) {
    // Each name is tried by itself, so a property that refuses the value does not keep the next
    // one from getting it. Only a failed conversion is passed over; any other exception goes on to
    // the caller.
    for (const char* name : names) try {
        SetProperty(*tried, name, value);
      } catch (const EConvertError&) {  // it wants one of another class
      }
  }

  void PutIntoCell() {
    const std::string field = GetProperty(*tried, "DataField").AsText;
    // The grid finds the control by this name, which the control type below repeats: for the field
    // Horse the line is "Horse;CustomEdit;Tried;T".
    tried->SetName("Tried");
    grid = new TwwDBGrid(form.get());
    grid->SetParent(form.get());
    grid->SetBounds(20, 20, 300, 200);
    grid->ControlType().SetText(field + ";CustomEdit;Tried;T");  // its picture in all rows
    grid->SetDataSource(source.get());
    // Makes the control's column the current one, so that the focus on the grid is in the cell
    // that the control edits.
    grid->SelectColumnOfField(data->FieldByName(field));
  }

  void Place() {
    menu = dynamic_cast<TCoolWindowPopup*>(tried);
    // Asked before TCoolItem, because a tool button is an item too and would otherwise land in a
    // popup menu instead of a bar.
    if (dynamic_cast<TCoolToolButton*>(tried)) {
      auto* bar = new TCoolWindowMain(form.get());
      bar->SetParent(form.get());
      bar->AddItem(static_cast<TCoolItem*>(tried));
    } else if (dynamic_cast<TCoolItem*>(tried)) {
      // Setting `menu` here makes the constructor pop it up, as it does when the control is itself
      // a menu; for tool buttons and ordinary controls it stays null.
      menu = new TCoolWindowPopup(form.get());
      auto* first = new TCoolItem95(form.get());
      first->SetCaption("First");
      menu->AddItem(first);
      menu->AddItem(static_cast<TCoolItem*>(tried));
    } else if (menu) {
      auto* first = new TCoolItem95(form.get());
      first->SetCaption("First");
      menu->AddItem(first);
    } else {
      tried->SetParent(form.get());
      tried->SetBounds(20, 20, 200, 120);
    }
    if (menu) menu->SetAutoSize(true);
  }

  TTestClock clock;
  TOwned<TMemoryDataSet> data{new TMemoryDataSet(nullptr)}, list{new TMemoryDataSet(nullptr)};
  TOwned<TDataSource> source{new TDataSource(nullptr)};
  TOwned<TForm> form{New<TForm>(nullptr)};
  TEdit* other = nullptr;
  // A plain pointer, which dangles once a handler has freed the control. It serves only to set up
  // the scene and to take a TRef from, and the ways work with that TRef.
  TControl* tried = nullptr;
  TRef<TwwDBGrid> grid;
  TCoolWindowPopup* menu = nullptr;
};

// One way to reach a control's events. Any step may run a handler that frees the control, the form
// or the data, so whatever a later step uses has to be asked for again.
struct TWay {
  const char* name;
  void (*go)(TScene&, const TRef<TControl>&);
};

void Focus(const TRef<TControl>& tried) {
  Guarded([&] {
    // The cast gives null for a control without a window and for one that is gone, so both are
    // passed over.
    auto* windowed = dynamic_cast<TWinControl*>(tried.Get());
    if (windowed && windowed->CanFocus()) windowed->SetFocus();
  });
}

template <int key, TShiftKey... held>
void Key(TScene&, const TRef<TControl>& tried) {
  Focus(tried);
  // The key is pressed twice, so that the second press meets the state that the first has left. A
  // handler may have ended the form in between, hence the question before each.
  if (Screen().ActiveForm()) TypeKey(key, {held...});
  if (Screen().ActiveForm()) TypeKey(key, {held...});
}

void PressAt(TScene& scene, const TRef<TControl>& tried, TPoint at, TMouseButton button = mbLeft) {
  if (!tried) return;
  MoveMouse(*tried.Get(), at.X, at.Y);
  ClickMouse(button);
  // Takes the mouse off the control, which stands at 20, 20, so that the events of leaving it come
  // as well.
  if (scene.form) MoveMouse(scene.form->BoundsRect().TopLeft() + TPoint{5, 5});
}

// clang-format off
const TWay Ways[] = {
  {"Click", [](auto& s, auto& tried) { PressAt(s, tried, {10, 10}); }},
  {"ClickAtTheRight", [](auto& s, auto& tried) { if (tried) PressAt(s, tried, {tried->ClientRect().Right - 6, 8}); }},
  {"RightClick", [](auto& s, auto& tried) { PressAt(s, tried, {10, 10}, mbRight); }},
  {"DoubleClick", [](auto&, auto& tried) { DoubleClick(*tried.Get()); }},
  {"Hold", [](auto& s, auto& tried) {
    MoveMouse(*tried.Get()), PressMouse();
    // The time passes on the test's clock with the button still down, so timers that repeat a held
    // button run without real waiting.
    s.clock.Advance(1500);
    ReleaseMouse(); }},
  {"Drag", [](auto&, auto& tried) {
    // In this mode the press itself begins the drag, so the mouse alone is enough to bring the
    // drag events.
    tried->SetDragMode(dmAutomatic);
    DragMouse(*tried.Get(), {10, 10}, {60, 60}); }},
  {"Wheel", [](auto&, auto& tried) { Focus(tried); if (tried) MoveMouse(*tried.Get()), TurnWheel(-1), TurnWheel(1); }},
  {"Down", Key<VK_DOWN>}, {"Up", Key<VK_UP>}, {"Left", Key<VK_LEFT>}, {"Right", Key<VK_RIGHT>},
  {"End", Key<VK_END>}, {"PageDown", Key<VK_NEXT>}, {"Enter", Key<VK_RETURN>}, {"Escape", Key<VK_ESCAPE>},
  {"Tab", Key<VK_TAB>}, {"Blank", Key<VK_SPACE>}, {"Backspace", Key<VK_BACK>}, {"Delete", Key<VK_DELETE>},
  {"F2", Key<VK_F2>}, {"F4", Key<VK_F4>}, {"OpenByKey", Key<VK_DOWN, ssAlt>}, {"Letter", Key<'H'>}, {"Digit", Key<'2'>},
  {"Accelerator", [](auto&, auto&) { TypeKey('H', {ssAlt}); }},
  {"ChooseFromList", [](auto& s, auto& tried) {
    Key<VK_DOWN, ssAlt>(s, tried);
    // Down moves within the list and Enter takes the entry. The form is asked for before each key,
    // as the first may have ended it.
    for (int key : {VK_DOWN, VK_RETURN}) if (Screen().ActiveForm()) TypeKey(key); }},
  {"LeaveList", [](auto& s, auto& tried) {
    Key<VK_F4>(s, tried);
    // The edit belongs to the form, so while the form is there the edit is too.
    if (s.form && s.other) Click(*s.other); }},
  {"TypeAndLeave", [](auto& s, auto& tried) {
    Focus(tried);
    // Typed one by one, because the handler of the first letter may already have ended the form.
    for (const char* letter : {"h", "o"}) if (Screen().ActiveForm()) TypeText(letter);
    if (s.form) Click(*s.other); }},
  {"Scroll", [](auto& s, auto&) { Guarded([&] { if (s.data) s.data->Next(); }); }},
  {"Edit", [](auto& s, auto&) {
    // The three steps are guarded separately, so that one that fails does not keep the others from
    // being tried. The first need not ask for the dataset, since Go has just done so.
    Guarded([&] { s.data->Edit(); });
    Guarded([&] { if (s.data) s.data->FieldByName("Horse").SetAsString("Star"); });
    Guarded([&] { if (s.data) s.data->Post(); }); }},
  {"Insert", [](auto& s, auto&) { Guarded([&] { s.data->Insert(); }), Guarded([&] { if (s.data) s.data->Cancel(); }); }},
  {"Delete", [](auto& s, auto&) { Guarded([&] { s.data->Delete(); }); }},
  {"Reopen", [](auto& s, auto&) { Guarded([&] { s.data->Close(); }), Guarded([&] { if (s.data) s.data->Open(); }); }},
  {"Size", [](auto&, auto& tried) { Guarded([&] { tried->SetBounds(5, 5, 90, 40); }); }},
  {"Hide", [](auto&, auto& tried) { Focus(tried); Guarded([&] { if (tried) tried->SetVisible(false); }); }},
  {"IntoItsCell", [](auto& s, auto& tried) {  // where there is one
    // Takes the control out of the grid and has the grid lay itself out again. The grid is asked
    // for a second time because the change of parent may have run a handler that freed it.
    if (s.grid) Guarded([&] { tried->SetParent(s.form.get()); }), Guarded([&] { if (s.grid) s.grid->LayoutChanged(); }); }},
  {"Paint", [](auto& s, auto&) { Guarded([&] { PictureOf(*s.form); }); }},
};

// What a handler does to the control's surroundings. It runs in the middle of an event, when its
// victim may already be gone, so each one asks first.
struct TStrike {
  const char* name;
  void (*run)(TScene&, const TRef<TControl>&);
};

// Something that refuses to end stays owned.
template <class T>
void End(TOwned<T>& component) {
  if (!component) return;
  component->Free();
  // Reached only if Free did not throw. Free has then destroyed the component, and without the
  // release its owner would destroy it a second time.
  component.release();
}

const TStrike Strikes[] = {  // those from the fourth on for a control that shows data, the last one for one in a grid
  {"frees the control", [](auto&, auto& tried) { if (tried) tried->Free(); }},
  {"frees the form", [](auto& s, auto&) { End(s.form); }},
  {"takes the control out of the form", [](auto&, auto& tried) { if (tried) tried->SetParent(nullptr); }},
  {"frees the source", [](auto& s, auto&) { End(s.source); }},
  {"frees the dataset", [](auto& s, auto&) { End(s.data); }},
  {"closes the dataset", [](auto& s, auto&) { if (s.data) s.data->Close(); }},
  {"frees the grid", [](auto& s, auto&) { if (s.grid) s.grid->Free(); }},
};
// clang-format on

struct Handlers : testing::TestWithParam<const TClass*> {
  Handlers() {
    // A dialog or menu that a way opens would wait for a user forever. The answer is posted rather
    // than given at once, so it comes after the opening.
    ModalOpened = [](TCustomForm& dialog) { Post(&dialog, [&dialog] { dialog.SetModalResult(mrCancel); }); };
    MenuOpened = [](TPopupMenu& menu) { Post(&menu, [&menu] { menu.CloseMenu(); }); };
    NobodyAnswers = [](const char*) {};
  }
  ~Handlers() override { PrepareTests(); }

  std::vector<const TProperty*> Events() const {
    std::vector<const TProperty*> events = GetParam()->Properties();
    std::erase_if(events, [](auto* one) { return one->Type->Kind != pkEvent; });
    return events;
  }

  // Goes that way, and answers how often each event came.
  std::map<const TProperty*, int> Count(const TWay& way, bool in_cell) const {
    // Declared before the scene, so that it outlives the handlers that count in it.
    std::map<const TProperty*, int> calls;
    TScene scene(*GetParam(), in_cell);
    // All events are armed in one scene. EXPECT goes on after a failure, so one run names every
    // event whose type Arm does not know.
    for (const TProperty* event : Events())
      EXPECT_TRUE(Arm(*scene.tried, *event, [&calls, event] { ++calls[event]; }))
          << GetParam()->Name() << "." << event->Name << " has a type that is missing in Arm";
    Go(scene, way);
    return calls;
  }

  void Strike(const TWay& way, bool in_cell, const TProperty& event, int at, const TStrike& strike) const {
    // Written and flushed before the scene is built, so after a crash the last line names the case
    // that caused it.
    if (getenv("CASES"))
      std::cerr << way.name << (in_cell ? " in a cell: " : ": ") << event.Name << " " << at << " " << strike.name
                << std::endl;
    TScene scene(*GetParam(), in_cell);
    // Taken while the control is certainly alive; it tells the way and the strike later whether it
    // still is.
    const TRef<TControl> tried = scene.tried;
    int calls = 0;
    Arm(*scene.tried, event, [&] {
      // Strikes exactly once: further calls only raise the count past `at`.
      if (++calls == at) strike.run(scene, tried);
    });
    Go(scene, way);
  }

  static void Go(TScene& scene, const TWay& way) {
    // Count and Strike both go through here with a fresh scene and arm their handlers only once it
    // stands. So the number of a call found by the one means the same call to the other, up to the
    // strike.
    const TRef<TControl> tried = scene.tried;
    if (scene.grid) Guarded([&] { scene.grid->SetFocus(); });
    Settle();
    // A way may use the control and the dataset in its first step without asking, because of this
    // check.
    if (tried && scene.data) way.go(scene, tried);
    Settle();
    // Lets timers that the way has started run out; the painting after it then shows whether what
    // is left can still draw itself.
    scene.clock.Advance(1000);
    if (scene.form) Guarded([&] { PictureOf(*scene.form); });
    TakeErrors();
  }

  bool FitsIntoCell() const {
    // An instance is made only to ask for its class. A cell takes a windowed control that has a
    // DataField and is not a grid itself.
    const TOwned<TComponent> one(static_cast<TComponent*>(GetParam()->Create(nullptr)));
    return GetParam()->Find("DataField") && dynamic_cast<TWinControl*>(one.get()) &&
           !dynamic_cast<TwwCustomDBGrid*>(one.get());
  }

  void TryEverything(bool in_cell) const {
    // The strikes are taken from the front of the table: all 7 in a cell, 6 for a control with a
    // DataSource, 3 for any other. A new strike must therefore stand in its proper group, and
    // these numbers must follow.
    const std::size_t all = std::size(Strikes), count = in_cell ? all : GetParam()->Find("DataSource") ? all - 1 : 3;
    // Lives across all ways, so the turn goes on from one to the next; begun anew for each way, it
    // would favour the first strikes.
    std::size_t turn = 0;
    for (const TWay& way : Ways) {
      auto counted = Count(way, in_cell);
      for (const TProperty* event : Events()) {
        const int calls = counted[event];
        // A strike on an event that did not come would never run.
        if (calls == 0) continue;
        const bool common = TWinControl::Class().Find(event->Name);
        // With 6 strikes, an event of the control's own that came 5 times is struck at calls 1 and
        // 5 by each of them, in 12 scenes. A common event takes one scene, with the strike whose
        // turn it is.
        for (std::size_t i = 0; i < (common ? 1 : count); ++i) {
          const TStrike& strike = Strikes[common ? turn++ % count : i];
          Strike(way, in_cell, *event, 1, strike);
          if (calls > 1 && !common) Strike(way, in_cell, *event, calls, strike);
        }
      }
    }
  }

  TTestShell shell;
};

std::vector<const TClass*> Controls() {
  std::vector<const TClass*> all;
  for (const TClass* type : RegisteredClasses()) {
    bool control = false, form = false;
    // Goes from the class itself up to its root. Forms are left out although they are controls,
    // since the scene puts what it tries onto a form of its own.
    for (const TClass* one = type; one; one = one->Parent()) {
      control = control || one == &TControl::Class();
      form = form || one == &TCustomForm::Class();
    }
    const bool base = type->Name().find("Custom") != type->Name().npos;  // its descendants publish more
    if (control && !form && !base) all.push_back(type);
  }
  return all;
}

// What every control publishes comes on so many ways that the strikes take turns there; a control's own events get
// each.
TEST_P(Handlers, MayDoAnything) {
  // The instance made for this question is freed again within the condition.
  if (!TOwned<TComponent>(static_cast<TComponent*>(GetParam()->Create(nullptr)))) return;  // only a base of others
  TryEverything(false);
  if (FitsIntoCell()) TryEverything(true);
}

// The class name ends the test's name, so a single control can be picked with a filter on
// "Of/Handlers.MayDoAnything/" and its class.
INSTANTIATE_TEST_SUITE_P(Of, Handlers, testing::ValuesIn(Controls()),
                         [](const auto& info) { return std::string(info.param->Name()); });

}  // namespace
