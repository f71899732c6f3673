// Works the whole program with random clicks and keys, without a display, and then looks whether the book is sound:
// every table verifies, every use counter is right, no row has lost what it names. No row may go but after a question
// that was answered with Yes on purpose: not by what one was writing when it came up, by a held key or by the second
// half of a double click. Nor does it throw away what was written, and a sentence stands in its page as it was typed.
// Before each key and press every window shows what it would if it were painted anew.
// Best built with the sanitizers.
//
//   random_input SEED COUNT           that many gestures in a new folder, which is removed when all was well
//   random_input SEED COUNT FOLDER    in a book that stays, also several at once; it is checked when COUNT is 0.
//                                     Each then wonders where the rows have gone that another has deleted.
//
// Run it from the project's folder. The same seed does the same again: it also chooses the screen, the country and the
// rider's temper. With TRACE=1 it tells every gesture. Desktop, printers and file dialogs are stand-ins: nothing is
// started, nothing is written outside the folder.
#include <algorithm>
#include <deque>
#include <filesystem>
#include <iostream>
#include <random>

#include "app/app_testing.h"
#include "app/book/book_testing.h"
#include "app/common/data_module.h"
#include "app/common/settings.h"
#include "app/welcome/about.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/popup_menu.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "errorreport/failure_form.h"
#include "platform/core/files.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/report/printer_form.h"
#include "platform/report/printer_testing.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/hint.h"
#include "platform/ui/session_end.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"
#include "platform/widgets/dialogs.h"

namespace {

using TWords = std::vector<std::string>;
const TWords Names = {"Star",
                      "Dun & Dusted",
                      "O'Hara",
                      "Zo\xEB",
                      "b",
                      "s",
                      "f",
                      "&",
                      " ",
                      "100% %s %d",
                      "[a]=b;",
                      "../x",
                      "hrose ",
                      "{\\rtf1 ",
                      "pony",
                      "Anna",
                      "anna",
                      "\xFF\xDF\x80",
                      "www.x.org ",
                      "we wonn the clas. ",
                      "The longest name that any horse has ever had"};
const TWords Numbers = {"1", "2",  "3",     "8",    "12",   "0",         "7.5",       "12,50",
                        "-", "-3", "99999", "1e99", "0.01", "6/14/2025", "2/30/2025", "999999999999999"};
const TWords Pictures = {"small.png", "large.bmp", "other/small.png", "Zo\xC3\xAB & me.png", "damaged.png"};

// What riders write, and each word of it was a command once, wherever the keys happened to go.
const TWords Sentences = {"Daddy took a picture of my pony yesterday. ", "Daisy et Pia qui gagne\r", "yes\r\r ",
                          "Each new day begins at the stable\r\rpony up "};
const std::vector<int> HeldKeys = {VK_RETURN, VK_RETURN, VK_SPACE, VK_SPACE, VK_ESCAPE, VK_TAB,
                                   VK_DELETE, VK_DOWN,   VK_BACK,  'D',      'Y'};
const TWords Kept = {"Users",   "Journal", "Photos", "UserShows",     "Horses",
                     "Classes", "Judges",  "Shows",  "CostCategories"};

struct TKey {
  int Key;
  TShiftState Shift = {};
};
const std::vector<TKey> Keys = {{VK_TAB},
                                {VK_TAB},
                                {VK_TAB},
                                {VK_TAB, {ssShift}},
                                {VK_RETURN},
                                {VK_RETURN},
                                {VK_RETURN},
                                {VK_ESCAPE},
                                {VK_SPACE},
                                {VK_BACK},
                                {VK_DELETE},
                                {VK_INSERT},
                                {VK_UP},
                                {VK_DOWN},
                                {VK_DOWN},
                                {VK_LEFT},
                                {VK_RIGHT},
                                {VK_HOME},
                                {VK_END},
                                {VK_PRIOR},
                                {VK_NEXT},
                                {VK_APPS},
                                {VK_MENU},
                                {VK_F1},
                                {VK_F2},
                                {VK_F4},
                                {VK_DOWN, {ssAlt}},
                                {VK_BACK, {ssAlt}},
                                {VK_BACK, {ssAlt, ssShift}},
                                {VK_LEFT, {ssShift, ssCtrl}},
                                {VK_HOME, {ssShift, ssCtrl}},
                                {VK_UP, {ssShift}},
                                {VK_DELETE, {ssCtrl}},
                                {VK_TAB, {ssCtrl}},
                                {'A', {ssCtrl}},
                                {'B', {ssCtrl}},
                                {'C', {ssCtrl}},
                                {'F', {ssCtrl}},
                                {'H', {ssCtrl}},
                                {'I', {ssCtrl}},
                                {'V', {ssCtrl}},
                                {'X', {ssCtrl}},
                                {'Y', {ssCtrl}},
                                {'Z', {ssCtrl}}};

// Events come one by one from a timer, so they go on in every dialog and menu that one of them opens. As those of a
// desktop, they never come out of a posted call, which would hold up what they post.
class TRandomRider : public TComponent {
 public:
  TRandomRider(unsigned seed, int count, std::string folder)
      : TComponent(nullptr), random_(seed), left_(count), folder_(std::move(folder)) {
    MenuOpened = nullptr;
    ModalOpened = [this](TCustomForm& form) { Opened(form); };
    NobodyAnswers = [this](const std::string& dialog) { AnswerDialog(AnswerTo(dialog)); };
    Application().OnException = [](TObject*, const std::exception& error) { TProgram::Report(error); };
    WatchScreen(
        [this](const std::string& place) { Faults.push_back("Not painted again: " + place + " before " + last_); });
    hand_->SetInterval(1);
    hand_->OnTimer = [this](TObject*) { Step(); };
    clock_.Advance(1);
  }

  std::map<std::string, int> Places, Messages;  // gestures by window; what the rider was told
  TWords Faults;

 private:
  int Below(int limit) { return static_cast<int>(random_() % std::max(limit, 1)); }
  bool OneIn(int cases) { return Below(cases) == 0; }
  template <class T>
  const T& OneOf(const std::vector<T>& all) {
    return all[Below(static_cast<int>(all.size()))];
  }

  void Opened(TCustomForm& form) {
    if (auto* box = dynamic_cast<TMsgForm*>(&form)) {
      const std::string& text = box->MsgLabel->Caption();
      if (text.find("Delete") != text.npos || text == LoadStr(txSaveChanges)) Asked(*box);
      ++Messages[box->MsgLabel->Caption()];
      Trace("  told: " + ToUtf8(box->MsgLabel->Caption()));
    }
    if (dynamic_cast<TFailureForm*>(&form))
      Faults.push_back(Find<TwwDBRichEdit>(form, "CauseView").Text() + " after " + last_);
  }

  std::optional<std::string> AnswerTo(const std::string& dialog) {
    if (OneIn(8)) return std::nullopt;
    if (dialog == "colour dialog") return "clRed";
    if (dialog == "font dialog") return "Liberation Serif";
    return folder_ + (dynamic_cast<TPrinterForm*>(Screen().ActiveForm()) ? "printed.pdf" : OneOf(Pictures));
  }

  // --- No row goes by a slip -----------------------------------------------------------------------------------------
  // What an event is. Only a press or writing can answer a question.
  enum TEventKind { ekOther, ekWriting, ekHeld, ekSecondClick, ekPress };

  // Anything may call up a question, but what is being written then must not answer it.
  void Asked(TMsgForm& box) {
    question_ = &box;
    to_save_ = box.MsgLabel->Caption() == LoadStr(txSaveChanges) &&
               box.ActiveControl() != box.NoBtn;  // which has the focus where it loses nothing
    asked_in_ = left_;
  }

  void Slip(const std::string& what) { Faults.push_back("What was no press " + what + " after " + last_); }

  void Do(TEventKind kind, const std::function<void()>& event) {
    const TRef<TMsgForm> open = question_;
    event();
    if (!open || open->ModalResult() != (to_save_ ? mrNo : mrYes)) return;
    answered_ = answered_ || !to_save_;
    question_ = {};
    if ((kind == ekWriting && (to_save_ || asked_in_ == left_)) || kind == ekHeld || kind == ekSecondClick ||
        kind == ekOther)
      Slip(to_save_ ? "has thrown away what was written" : "has said Yes to it");
  }

  // Of everybody, as it is stored.
  static std::map<std::string, int> RowCounts() {
    std::map<std::string, int> counts;
    for (const std::string& name : Kept) {
      const TOwned<TEngineTable> table(new TEngineTable(nullptr));
      table->SetDatabaseName("DudidData");
      table->SetTableName(name);
      table->Open();
      counts[name] = table->RecordCount();
    }
    return counts;
  }

  void WatchRows() {
    if (const TCustomForm* form = Screen().ActiveForm(); form && form->ModalResult() != mrNone)
      return;                                                       // its work begins
    if (!DataModule1 || !DataModule1->UserTable->Active()) return;  // the program begins, or repairs its book
    const auto before = std::exchange(rows_, RowCounts());
    for (const auto& [name, count] : before)
      if (count > rows_[name] && !answered_) Faults.push_back("A row of " + name + " has gone after " + last_);
    if (!question_) answered_ = false;
  }

  void Step() {
    if (NobodyToAsk()) return;
    clock_.Advance(1);  // or the next one would never be due
    if (events_.empty()) return left_-- > 0 ? Plan() : EndWithoutAsking();
    const auto [kind, event] = std::move(events_.front());
    events_.pop_front();
    Do(kind, event);
  }

  void Then(std::function<void()> event, TEventKind kind = ekOther) { events_.emplace_back(kind, std::move(event)); }
  void Tell(const std::string& gesture) { Trace(last_ = gesture); }
  void Trace(const std::string& line) const {
    if (std::getenv("TRACE")) std::cout << left_ << ": " << line << std::endl;
  }

  void Plan() {
    TWinControl* focused = Screen().ActiveControl();
    if (!focused) return Faults.push_back("No window has the keys after " + last_), EndWithoutAsking();
    const bool stays = std::exchange(form_, Screen().ActiveForm()).Get() == Screen().ActiveForm();
    stay_ = stays && form_.Get() != MainForm ? stay_ + 1 : 0;
    if (stay_ > 1000) return Faults.push_back("No way out after " + last_), EndWithoutAsking();
    WatchRows();
    const int dice = Below(100);
    if (dice < 5) return PlanSentence(*focused);
    if (dice < 8) return PlanHeldKey(*focused);
    if (dice < 9) return PlanWindow();
    dice < 57 ? PlanMouse() : dice < 77 ? PlanText(*focused) : PlanKey(*focused);
    if (OneIn(20)) Write(OneOf(Sentences));  // who writes on has not looked up
    if (OneIn(10)) return;                   // the next one is quicker than the program
    for (int i = 0; i < 2; ++i) Then(RunIdle);
    Then([this] { clock_.Advance(OneIn(4) ? 700 : 40); });
    Then([] {
      for (TWindow* window : std::vector(TWindow::Stack())) window->PaintNow();
    });
  }

  // --- Keyboard ------------------------------------------------------------------------------------------------------
  std::string Note(const TControl& control) {
    const TControl* form = &control;
    while (!dynamic_cast<const TCustomForm*>(form) && form->Parent()) form = form->Parent();
    ++Places[std::string(form->ClassName())];
    return std::string(form->ClassName()) + "." + control.Name();
  }

  void PlanKey(TWinControl& focused) {
    const TKey key = OneIn(6) ? TKey{'A' + Below(26), {ssAlt}} : OneOf(Keys);
    Tell("key " + std::to_string(key.Key) + (key.Shift.Has(ssAlt) ? " Alt" : "") +
         (key.Shift.Has(ssCtrl) ? " Ctrl" : "") + (key.Shift.Has(ssShift) ? " Shift" : "") + " in " + Note(focused));
    if (key.Key == 'V' && OneIn(2))
      SetClipboardWideText(OneIn(2) ? u"\u0141\u00f3d\u017a \U0001F434\r\n\tx" : u"12\n13");
    Then([key] { PressKey(key.Key, key.Shift); }, ekPress);
    Then([key] { ReleaseKey(key.Key, key.Shift); }, ekPress);
  }

  void PlanSentence(TWinControl& focused) {
    const std::string& text = OneOf(Sentences);
    Tell("write \"" + text + "\" in " + Note(focused));
    Write(text);
    auto* page = dynamic_cast<TwwDBRichEdit*>(&focused);
    if (AboutForm || std::ranges::any_of(TWindow::Stack(), IsMenu)) return;  // it takes the letters
    if (page && page->CanFocus() && !page->ReadOnly() && !page->MaxLength())
      Then([this, page = TRef<TwwDBRichEdit>(page), line = text.substr(0, text.find('\r'))] {
        if (page && page->Focused() && page->Text().find(line) == std::string::npos)
          Faults.push_back("The page has lost words after " + last_);
      });
  }
  void Write(const std::string& text) {
    const TEventKind kind = text == " " ? ekPress : ekWriting;  // a blank alone is meant for the button
    for (const char character : text) Then([character] { TypeText({&character, 1}); }, kind);
  }

  void PlanHeldKey(TWinControl& focused) {
    const int key = OneOf(HeldKeys);
    const TShiftState shift = key >= 'A' && OneIn(2) ? TShiftState{ssAlt} : TShiftState{};
    Tell("hold key " + std::to_string(key) + " in " + Note(focused));
    Then([=] { PressKey(key, shift); }, ekPress);
    for (int i = 0; i < 25; ++i) Then([=] { RepeatKey(key, shift); }, ekHeld);
    Then([=] { ReleaseKey(key, shift); });
  }

  void PlanText(TWinControl& focused) {
    TTextState state;
    if (!focused.TextState(state) && !OneIn(4)) return PlanMouse();
    const bool numeric = std::string_view(focused.ClassName()).find("Spin") != std::string_view::npos ||
                         state.Text.find_first_of("0123456789") < 2;
    std::string text = OneOf(OneIn(5) == numeric ? Names : Numbers);
    if (state.Password && !OneIn(10)) text = "pony";
    if (focused.Role() == rlComboBox && !numeric && !OneIn(3)) text = OneIn(2) ? "a\t" : "b\t";
    Tell("type \"" + ToUtf8(text) + "\" in " + Note(focused));
    Write(text);
    if (OneIn(20)) Then([] { Compose(u"\u00e9"); }, ekWriting);
    if (state.Password || OneIn(4)) Then([] { TypeKey(VK_RETURN); }, ekWriting);
  }

  // As the desktop does, or who pulls at its frame.
  void PlanWindow() {
    TCustomForm& form = MainForm ? *MainForm : *Screen().ActiveForm();
    const TWindowState state = OneIn(2) ? wsNormal : OneIn(4) ? wsMinimized : wsMaximized;
    const TRect area = Screen().WorkArea();
    const TSize size{300 + Below(area.Width()), 200 + Below(area.Height())};
    Tell("window " + std::to_string(state) + " " + std::to_string(size.Width) + "x" + std::to_string(size.Height));
    Then([this, state, area, size, form = TRef<TCustomForm>(&form)] {
      if (!form || !form->Showing()) return;
      form->SetWindowState(state);
      if (state == wsNormal) form->SetBounds(area.Left + Below(200), area.Top + Below(200), size.Width, size.Height);
    });
  }

  // --- Mouse ---------------------------------------------------------------------------------------------------------
  // What leads further in is likelier than what leads out, until one has been in a dialog for long.
  int Weight(TControl& control) const {
    const std::string& name = control.Name();
    if (!control.Enabled()) return 1;
    if (name == "SaveBtn") return 4;
    if (name == "CancelBtn" || name == "ExitBtn") return 2 + stay_ / 2;
    if (name.find("User") != name.npos || name == "HelpBtn") return 1;
    if (name.find("Del") == 0) return 3;
    if (control.Owner() == MainForm && control.Role() == rlButton) return name == liked_ ? 6 : 1;
    if (name == "RichEdit" || name == "SpellBtn") return 30;
    if (name == "OkBtn" || name == "NewBtn" || name.find("Add") == 0) return 20;
    switch (control.Role()) {
      case rlButton: return name.find("New") == 0 ? 2 : 10;
      case rlEdit:
      case rlComboBox:
      case rlTabList: return 10;
      case rlPane:
      case rlLabel: return 1;
      default: return 4;
    }
  }

  void Gather(TControl& control, std::vector<TControl*>& lots) const {
    if (!control.Visible()) return;
    lots.insert(lots.end(), Weight(control), &control);
    if (auto* parent = dynamic_cast<TWinControl*>(&control))
      for (TControl* child : parent->Controls()) Gather(*child, lots);
  }

  static bool IsMenu(TWindow* window) { return window->Floating() && !dynamic_cast<THintWindow*>(&window->Root()); }

  TControl& Target() {
    std::vector<TControl*> lots;
    for (TWindow* window : TWindow::Stack())
      if (IsMenu(window)) Gather(window->Root(), lots);
    if (OneIn(6)) lots.clear();
    if (lots.empty()) Gather(MainForm && OneIn(40) ? *MainForm : *Screen().ActiveForm(), lots);
    return *OneOf(lots);
  }

  // Mostly one of its tabs or rows, where it has any.
  TRect SpotIn(TControl& control) {
    auto* list = dynamic_cast<TWinControl*>(&control);
    const int items = list && !OneIn(4) ? list->AccessibleItemCount() : 0;
    const TRect item = items > 0 ? list->AccessibleItem(Below(items)).Rect : TRect{};
    return item.Empty() ? control.ClientRect() : item;
  }

  void PlanMouse() {
    TControl& target = Target();
    if (target.Name().ends_with("UserMenu") && !OneIn(8)) return PlanMouse();  // or no book would ever fill
    const TRect spot = SpotIn(target);
    const TPoint at = target.ClientToScreen(spot.TopLeft() + TPoint{Below(spot.Width()), Below(spot.Height())});
    const TPoint beside = at + TPoint{Below(300) - 150, Below(200) - 100};
    const int dice = Below(100);
    const auto tell = [&](const std::string& what) {
      Tell(what + " " + Note(target) + " at " + std::to_string(at.X) + "," + std::to_string(at.Y));
    };
    Then([at] { MoveMouse(at); });
    if (dice < 2) return tell("close box of"), Then([] { PressCloseBox(*Screen().ActiveForm()); });
    if (dice < 5) return tell("wheel on"), Then([notches = Below(7) - 3] { TurnWheel(notches); });
    if (dice < 6) return tell("touchpad on"), Then([angle = Below(61) - 30] { ScrollBy(angle); });
    const bool drag = dice < 11, twice = !drag && dice < 11 + hasty_, right = dice >= (target.PopupMenu() ? 70 : 95);
    const TShiftState keys = OneIn(20) ? TShiftState{OneIn(2) ? ssShift : ssCtrl} : TShiftState{};
    tell(drag ? "drag" : twice ? "double click" : right ? "right click" : "click");
    for (int i = 0; i <= twice; ++i) {
      const TEventKind kind = i == 0 ? ekPress : ekSecondClick;
      Then([=] { PressMouse(right ? mbRight : mbLeft, keys); }, kind);
      if (drag) Then([beside] { MoveMouse(beside); });
      Then([=] { ReleaseMouse(right ? mbRight : mbLeft, keys); }, kind);
    }
  }

  std::mt19937 random_;
  const std::string liked_ = OneOf(TWords{"ShowBtn", "JournalBtn", "PhotoBtn", "ShowBtn", "JournalBtn", "UtilityBtn"});
  const int hasty_ = OneIn(3) ? 50 : 7;  // double clicks in a hundred
  int left_;
  TRef<TCustomForm> form_;
  int stay_ = 0;  // gestures in that dialog
  std::string folder_, last_;
  std::deque<std::pair<TEventKind, std::function<void()>>> events_;
  TRef<TMsgForm> question_;  // about a deletion
  int asked_in_ = 0;         // the gesture that has called it up
  bool to_save_ = false;     // or about saving
  bool answered_ = false;    // with Yes
  std::map<std::string, int> rows_;
  TFixedClock clock_{EncodeDate(2026, 6, 14)};
  TTimer* hand_ = new TTimer(this);
  TTestShell shell_;
  TTestPrinters printers_{{"Office"}};
};

// The toolkit looks for it at its start.
void ChooseDesk(unsigned seed, const std::string& folder) {
  std::mt19937 random(seed);
  const TWords countries = {"C", "en_US.UTF-8", "de_DE.UTF-8", "fr_CH.UTF-8", "pl_PL.UTF-8", "ja_JP.UTF-8"};
  const TSize sizes[] = {{800, 600}, {1280, 800}, {1366, 768}, {1920, 1080}};
  const TSize size = sizes[random() % std::size(sizes)];
  std::string screens;
  for (int left = 0, number = random() % 4 ? 1 : 2; number > 0; --number, left += size.Width)
    screens += std::string(left ? ", " : "") + "{\"name\": \"" + std::to_string(number) +
               "\", \"x\": " + std::to_string(left) + ", \"y\": 0, \"width\": " + std::to_string(size.Width) +
               ", \"height\": " + std::to_string(size.Height) +
               ", \"logicalDpi\": 96, \"logicalBaseDpi\": 96, \"dpr\": 1}";
  WriteFile(folder + "screens.json", "{\"screens\": [" + screens + "]}");
  setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + folder + "screens.json").c_str(), 1);
  setenv("LC_ALL", countries[random() % countries.size()].c_str(), 1);
  std::cout << "Seed " << seed << " in " << folder << ", " << std::getenv("LC_ALL") << ", " << size.Width << "x"
            << size.Height << std::endl;
}

void MakeFiles(const std::string& folder) {
  ForceDirectories(folder + "other");
  CopyFile("resources/English.DCT", folder + "English.DCT");
  for (const std::string& name : Pictures)
    (name == "large.bmp" ? TBitmap(1200, 900) : TBitmap(40, 30)).SaveToFile(folder + name);
  WriteFile(folder + "damaged.png", ReadFile(folder + "small.png").substr(0, 40));
}

// With something to choose from, chance comes further.
void MakeBook(const std::string& data) {
  const TOwned<TTestBook> book(new TTestBook(data));
  const TDateTime day = EncodeDate(2025, 6, 14);
  for (const char* name : {"Anna", "Bob & Bea"}) {
    book->Insert(*book->UserTable, {{"User", name}, {"WantPassword", false}});
    for (TmeEngineTable* list :
         {book->HorsesTable, book->ClassTable, book->JudgesTable, book->ShowTable, book->CostCategoriesTable})
      book->Add(*list, name);
    book->Insert(*book->JournalTable, {{"UserNum", book->UserTableUserNum->Value()},
                                       {"Date", TVariant::OfDate(day)},
                                       {"Memo", "Oats and hayy for my hrose"}});
    book->NewVisit(day, 1);
    book->Insert(*book->VisitResultsTable,
                 {{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", 1}, {"PrizeMoney", 5}, {"ClassPoints", 2}});
    book->Insert(*book->VisitCostsTable, {{"CostNum", 2}, {"Cost", 9}});
    book->SaveVisit();
  }
}

void CheckBook(const std::string& data, TWords& faults) {
  const TOwned<TTestBook> book(new TTestBook(data));
  if (Counters() != References()) faults.push_back("Counted " + Counters() + "but used " + References());
  if (!Orphans().empty()) faults.push_back("Without their rows: " + Orphans());
  book->CloseAllTables();
  for (TComponent* component : book->Components()) {
    auto* table = dynamic_cast<TEngineTable*>(component);
    if (!table) continue;
    if (!table->RepairTable()) faults.push_back(table->TableName() + " does not verify");
    table->Open();
    std::cout << "rows\t" << table->RecordCount() << "\t" << table->TableName() << "\n";
    table->Close();
  }
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 3) return std::cerr << "usage: random_input SEED COUNT [FOLDER]\n", 2;
  const unsigned seed = std::atoi(argv[1]);
  const int count = std::atoi(argv[2]);
  const bool kept = argc > 3;
  const std::string folder = IncludeTrailingSeparator(kept ? argv[3] : TempFileName());
  ForceDirectories(folder);
  ChooseDesk(seed, folder);
  TApplication application(argc, argv);
  PrepareTests();
  SetProgramFile(folder + "paddora");
  if (!DirectoryExists(folder + "Data")) {
    MakeFiles(folder);
    if (seed % 5 != 0) MakeBook(folder + "Data/");  // the others are first days
  }
  const TOwned<TRandomRider> rider(new TRandomRider(seed, count, folder));
  if (const TProgram program; program.Ready()) {
    MainForm->OnCloseQuery = [ask = MainForm->OnCloseQuery](TObject* sender, bool& can_close) {
      ask(sender, can_close);
      can_close = NobodyToAsk();
    };
    application.Run();
  }
  for (const auto& [window, gestures] : rider->Places) std::cout << "in\t" << gestures << "\t" << window << "\n";
  for (const auto& [text, times] : rider->Messages)
    std::cout << "told\t" << times << "\t" << ReplaceText(ReplaceText(ToUtf8(text), "\r", " "), "\n", " ") << "\n";
  try {
    if (!kept || count == 0) CheckBook(folder + "Data/", rider->Faults);
  } catch (const std::exception& error) {
    rider->Faults.push_back(std::string("The book could not be checked: ") + error.what());
  }
  for (const std::string& fault : rider->Faults) std::cout << "FAULT\t" << ToUtf8(fault) << "\n";
  if (rider->Faults.empty() && !kept) std::filesystem::remove_all(folder);
  return !rider->Faults.empty();
}
