#include "app/main_form.h"

#include "app/album/album.h"
#include "app/book_cover.h"
#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/common/picture_files.h"
#include "app/common/settings.h"
#include "app/journal/journal.h"
#include "app/lists/list_editors.h"
#include "app/shows/show_results.h"
#include "app/welcome/about.h"
#include "app/welcome/setup_wizard.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/menu_bar.h"
#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "controls/chrome/wallpaper.h"
#include "controls/graphic/labels/label.h"
#include "controls/themed/controls/daily_tip.h"
#include "errorreport/failure_form.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/input.h"
#include "platform/widgets/dialogs.h"
#include "updater/upgrade.h"

TMainForm* MainForm = nullptr;

PUBLISHED(TMainForm) {
  COMPONENT(TitleLabel);
  COMPONENT(CoolWindowMain1);
  COMPONENT(UserBtn);
  COMPONENT(JournalBtn);
  COMPONENT(PhotoBtn);
  COMPONENT(ShowBtn);
  COMPONENT(UtilityBtn);
  COMPONENT(HelpBtn);
  COMPONENT(ExitBtn);
  COMPONENT(UserDropDown);
  COMPONENT(UtilityDropDown);
  COMPONENT(HelpDropDown);
  COMPONENT(AddUserMenu);
  COMPONENT(ChangeUserMenu);
  COMPONENT(DeleteUserMenu);
  COMPONENT(PasswordMenu);
  COMPONENT(BackgroundMenu);
  COMPONENT(MenuSeparator);
  COMPONENT(MDIWallpaper1);
  COMPONENT(OpenPictureDialog1);
  COMPONENT(ElDailyTipDialog);
  HANDLER(FormCreate);
  HANDLER(FormShow);
  HANDLER(FormCloseQuery);
  HANDLER(FormDestroy);
  HANDLER(FormResize);
  HANDLER(FormMouseMove);
  HANDLER(UserBtnClick);
  HANDLER(UserBtnMouseEnter);
  HANDLER(UserBtnMouseLeave);
  HANDLER(UserDropDownHide);
  HANDLER(JournalBtnClick);
  HANDLER(JournalBtnMouseEnter);
  HANDLER(PhotoBtnClick);
  HANDLER(ShowBtnClick);
  HANDLER(UtilityBtnClick);
  HANDLER(UtilityBtnMouseEnter);
  HANDLER(UtilityBtnMouseLeave);
  HANDLER(HelpBtnClick);
  HANDLER(HelpBtnMouseEnter);
  HANDLER(HelpBtnMouseLeave);
  HANDLER(DropDownHide);
  HANDLER(ExitBtnClick);
  HANDLER(OpenUserClick);
  HANDLER(AddUserMenuClick);
  HANDLER(ChangeUserMenuClick);
  HANDLER(DeleteUserMenuClick);
  HANDLER(PasswordMenuClick);
  HANDLER(ClassesMenuClick);
  HANDLER(HorsesMenuClick);
  HANDLER(ShowsMenuClick);
  HANDLER(JudgesMenuClick);
  HANDLER(PointsMenuClick);
  HANDLER(CostCategoriesMenuClick);
  HANDLER(BackgroundMenuClick);
  HANDLER(RepairMenuClick);
  HANDLER(UpgradeMenuClick);
  HANDLER(WizardMenuClick);
  HANDLER(TutorialMenuClick);
  HANDLER(TipsMenuClick);
  HANDLER(WebPageMenuClick);
  HANDLER(EmailMenuClick);
  HANDLER(HelpMenuClick);
  HANDLER(AboutMenuClick);
  HANDLER(FacebookMenuClick);
}

TMainForm::TMainForm(TComponent* owner) : TForm(owner) {
  MainWindow = MainForm = this;
  rests_.SetEnabled(false);
  rests_.SetInterval(150);
  left_.SetEnabled(false);
  left_.SetInterval(60);
  left_.OnTimer = [this](TObject*) {
    left_.SetEnabled(false);
    CloseLeftMenus();
  };
}
TMainForm::~TMainForm() {
  Application().OnActivate = nullptr;
  MainWindow = MainForm = nullptr;
}

// --- Beginning and end -------------------------------------------------------------------------------------------

namespace {

// Dates show and are read with four digits of the year.
void ForceFourDigitYear() {
  std::string& format = Locale().ShortDateFormat;
  const std::string small = LowerCase(format);
  if (small.find("yyyy") != small.npos) return;
  if (const std::size_t year = small.find("yy"); year != small.npos) format.insert(year, "yy");
}

// Earlier versions kept the place of a window in one value, "left,top,width,height".
void MigrateNormalPos() {
  bool migrated = false;
  for (const std::string& section : SettingsFile->ReadSections()) {
    const std::string value = SettingsFile->ReadString(section, "NormalPos", "");
    const auto parts = Split(value, ',');
    if (parts.size() != 4) continue;
    int numbers[4];
    try {
      for (std::size_t i = 0; i < 4; ++i) numbers[i] = StrToInt(Trim(parts[i]));
    } catch (const EConvertError&) {
      continue;
    }
    SettingsFile->DeleteKey(section, "NormalPos");
    constexpr const char* names[] = {"Left", "Top", "Width", "Height"};
    for (std::size_t i = 0; i < 4; ++i) SettingsFile->WriteInteger(section, names[i], numbers[i]);
    migrated = true;
  }
  if (migrated) SyncSettings();
}

}  // namespace

void TMainForm::FormCreate(TObject*) {
  for (const auto& [menu, button] : Menus()) menu->OnKeyHandled = {this, &TMainForm::DropDownKey};
  ForceFourDigitYear();
  Application().OnActivate = {this, &TMainForm::LookForPages};
  Application().HintPause = 0;
  // For when it is not maximized: on a small screen its title bar would be out of reach.
  const TRect area = Screen().WorkArea();
  if (const int height = area.Height() * 9 / 10; Width() > area.Width() || Height() > height) {
    TConstraints least = Constraints();
    least.MinWidth = std::min(least.MinWidth, area.Width());
    least.MinHeight = std::min(least.MinHeight, height);
    SetConstraints(least);
    SetBounds(0, 0, std::min(Width(), area.Width()), std::min(Height(), height));
  }
  UsePasswords = SettingsFile->ReadBool("Passwords", "Allowed", false);
  ShowTips = SettingsFile->ReadBool("Tips", "ShowTips", true);
  WizardRan = SettingsFile->ReadBool("Wizard", "WizardRan", false);
  try {
    PreparePictureDir();
    MigrateNormalPos();
  } catch (const EFileError&) {
    // A folder that nobody can write in is reported when the tables are opened.
  }
}

// Another copy of the program may have been in front, and written: its riders would miss yesterday's page here. Nothing
// changes under her hands, for a question about it may be open; but the arrow leads on.
void TMainForm::LookForPages(TObject*) {
  if (!DataModule1 || !DataModule1->AllTablesInBrowseMode()) return;
  const auto look = [](TmeEngineTable& pages, TWinControl& next) {
    const TVariant reader = DataModule1->UserTableUserNum->Value();
    const TOwned<TEngineTable> stored(new TEngineTable(nullptr));  // the window's own knows what it has read
    stored->SetDatabaseName(pages.DatabaseName());
    stored->SetTableName(pages.TableName());
    stored->Open();
    stored->SetRange({reader}, {reader});
    if (stored->RecordCount() <= pages.RecordCount()) return;
    pages.IsEmpty() ? pages.Refresh() : next.SetEnabled(true);
  };
  Quietly([&] {
    if (JournalForm) look(*DataModule1->JournalTable, *JournalForm->NextBtn);
    if (PhotoAlbumForm) look(*DataModule1->PhotoTable, *PhotoAlbumForm->NextBtn);
    if (ShowResultsForm) look(*DataModule1->UserShowTable, *ShowResultsForm->NextBtn);
  });
}

void TMainForm::FormShow(TObject*) {
  LoadBackground(true);
  Post(this, [this] { WMStartUp(); });
}

void TMainForm::WMStartUp() {
  if (AboutForm || !Showing() || std::exchange(started_, true)) return;
  ReportEarlierCrash();
  TakeOffForgottenPassword();
  GiveBackAbandonedPictures();
  // A book with riders that has come without its settings: nobody has to be shown how to begin one.
  if (!WizardRan && SettingsFile->ReadSections().empty() && DataModule1 && DataModule1->UserTable->RecordCount() > 0)
    SettingsFile->WriteBool("Wizard", "WizardRan", WizardRan = true);
  if (ShowTips) TipsMenuClick(this);
  if (!WizardRan) {  // but a double click on the program's icon may have started two copies, and she has used the other
    Quietly([] { SyncSettings(); });
    WizardRan = SettingsFile->ReadBool("Wizard", "WizardRan", false);
  }
  if (!WizardRan) WizardMenuClick(this);
  if (DataModule1 && DataModule1->UserTable->RecordCount() == 1 && CurrentUserItem && CurrentUser.empty())
    OpenUserClick(CurrentUserItem);
}

void TMainForm::FormCloseQuery(TObject*, bool& can_close) {
  can_close = SettleChildWindows();
  if (can_close) CloseChildWindows(false);
}

void TMainForm::FormDestroy(TObject*) {
  SaveSettingsOrTell();
  SettingsFile.reset();
}

void TMainForm::FormResize(TObject*) {
  if (!TitleLabel) return;
  TitleLabel->SetLeft((ClientWidth() - TitleLabel->Width()) / 2);
  TitleLabel->SetTop((ClientHeight() - TitleLabel->Height() / 2) / 2);
  for (TControl* child : std::vector(Controls()))
    if (auto* window = dynamic_cast<TForm*>(child)) PlaceChildWindow(*window);
}

void TMainForm::ExitBtnClick(TObject*) {
  Close();
  ReturnToBook();  // she goes on
}

// --- Drop-down menus ---------------------------------------------------------------------------------------------
// They open under the mouse and close when it goes elsewhere.

std::array<std::pair<TCoolWindowPopup*, TmeFocusImage*>, 3> TMainForm::Menus() const {
  return {{{UserDropDown, UserBtn}, {UtilityDropDown, UtilityBtn}, {HelpDropDown, HelpBtn}}};
}

// Also when the menu is open: it closes after a click that does not ask for it. Its button stays lit.
void TMainForm::DropDown(TCoolWindowPopup& menu, TmeFocusImage& button) {
  if (&menu == UserDropDown) {
    Quietly([this] { ListUsers(); });  // where the book cannot be read now, those who were known
    LayoutUsersMenu();
  }
  menu.PopupAtControl(*UserBtn, button.Left(), button.Top() + button.Height() - 1);
  button.Font().SetColor(button.FontFocused().Color());
}

void TMainForm::DropDownHide(TObject*) {
  for (const auto& [menu, button] : Menus()) button->Font().SetColor(JournalBtn->Font().Color());
  ReturnToBook();
}

// Who writes on must find the caret where it was, not a button that takes the next blank for a press.
void TMainForm::ReturnToBook() {
  const TWinControl* focused = ActiveControl();
  if (Is(csDestroying) || !CanFocus() || !focused || !CoolWindowMain1->ContainsControl(focused)) return;
  for (auto child = Controls().rbegin(); child != Controls().rend(); ++child)
    if (auto* book = dynamic_cast<TForm*>(*child); book && book->CanFocus()) return book->SetFocus();
  SetFocus();
}

void TMainForm::UserBtnClick(TObject*) { DropDown(*UserDropDown, *UserBtn); }
void TMainForm::UtilityBtnClick(TObject*) { DropDown(*UtilityDropDown, *UtilityBtn); }
void TMainForm::HelpBtnClick(TObject*) { DropDown(*HelpDropDown, *HelpBtn); }

void TMainForm::DropDownKey(TObject* menu, int& key, TShiftState, bool& handled) {
  const auto all = Menus();
  const std::size_t step = key == VK_RIGHT ? 1 : key == VK_LEFT ? 2 : 0;
  if (!handled || step == 0) return;
  for (std::size_t i = 0; i < 3; ++i) {
    if (all[i].first != menu) continue;
    all[i].first->ClosePopup();
    return DropDown(*all[(i + step) % 3].first, *all[(i + step) % 3].second);
  }
}

bool TMainForm::DialogKey(int key, TShiftState shift) {
  if (key == VK_F1 && shift.Empty()) return KeyRepeats() || (HelpMenuClick(nullptr), true);
  if (key != VK_F10 || !shift.Empty()) return inherited::DialogKey(key, shift);
  return DropDown(*UserDropDown, *UserBtn), true;
}

// A mouse that crosses the bar on its way to the page opens nothing: the menu would take the click that is meant for
// what lies below. One that comes from another menu looks for the next.
void TMainForm::RestOn(TmeFocusImage& button, TCoolWindowPopup& menu) {
  const bool from_menu = THookList::All().ActivePopup();
  CloseLeftMenus();
  if (menu.Shown()) return;
  if (from_menu) return DropDown(menu, button);
  rests_.OnTimer = [this, &menu, &button, at = CursorPos()](TObject*) mutable {
    constexpr int tremble = 3;
    const bool there = FindControl(CursorPos()) == &button;
    const TPoint moved = CursorPos() - std::exchange(at, CursorPos());
    if (there && (std::abs(moved.X) > tremble || std::abs(moved.Y) > tremble)) return;
    rests_.SetEnabled(false);
    if (!there || menu.Shown() || THookList::All().KeyLast()) return;
    DropDown(menu, button);
    menu.HasOpenedByItself();
  };
  rests_.SetEnabled(true);
  rests_.Restart();
}

void TMainForm::UserBtnMouseEnter(TObject*) { RestOn(*UserBtn, *UserDropDown); }
void TMainForm::UtilityBtnMouseEnter(TObject*) { RestOn(*UtilityBtn, *UtilityDropDown); }
void TMainForm::HelpBtnMouseEnter(TObject*) { RestOn(*HelpBtn, *HelpDropDown); }

// Some desktops tell only a moment later that the mouse has gone into the menu.
void TMainForm::UserBtnMouseLeave(TObject*) { left_.SetEnabled(true); }
void TMainForm::UtilityBtnMouseLeave(TObject*) { left_.SetEnabled(true); }
void TMainForm::HelpBtnMouseLeave(TObject*) { left_.SetEnabled(true); }
void TMainForm::JournalBtnMouseEnter(TObject*) { CloseLeftMenus(); }
void TMainForm::FormMouseMove(TObject*, TShiftState, int, int) { CloseLeftMenus(); }

void TMainForm::CloseLeftMenus() {
  for (const auto& [menu, button] : Menus())
    if (menu->Shown() && !IsCursorInWindow(*button) && !IsCursorInWindow(*menu)) menu->ClosePopup();
}

// --- Users menu --------------------------------------------------------------------------------------------------

TCoolItem95* TMainForm::AddUserItem() {
  const int number = static_cast<int>(DataModule1->UserTableUserNum->AsInteger());
  return CurrentUserItem = AddUserItem(number, DataModule1->UserTableUser->AsString());
}

TCoolItem95* TMainForm::AddUserItem(int number, const std::string& name) {
  auto* item = new TCoolItem95(UserDropDown);
  item->OnMeasure = [this](TObject*, TItemDimensions& size) { size.ItemHeight = AddUserMenu->Height(); };
  item->SetCaption(ReplaceText(name, "&", "&&"));  // StripHotkey gives it back
  item->SetTag(number);
  item->Font() = AddUserMenu->Font();
  item->SetRadioItem(true);
  item->SetGroupIndex(1);
  item->OnClick = {this, &TMainForm::OpenUserClick};
  UserDropDown->AddItem(item);
  return item;
}

void TMainForm::RemoveUserItem(const std::string& name) {
  for (TCoolItem* item : UserDropDown->Items()) {
    if (!item->RadioItem() || StripHotkey(item->Caption()) != name) continue;
    item->SetChecked(false);
    item->SetVisible(false);
  }
}

// The entries beyond the first column stand beside its rows.
void TMainForm::LayoutUsersMenu() {
  constexpr std::size_t most = 30;
  std::vector<TCoolItem*> items;
  for (TCoolItem* item : UserDropDown->Items()) {
    if (!item->Visible()) continue;
    item->SetLeft(AddUserMenu->Left());  // back from where it stood among more users
    items.push_back(item);
  }
  UserDropDown->ReorderItems();
  const TPoint below = UserBtn->ClientToScreen({0, UserBtn->Height()});
  const int room = Screen().AreaAt(below).Bottom - below.Y;
  std::size_t rows = 0;
  while (rows < std::min(items.size(), most) && items[rows]->BoundsRect().Bottom <= room) ++rows;
  if (rows == items.size() || rows <= 4) return UserDropDown->FitItems();
  std::vector<int> tops;
  for (std::size_t i = 0; i < rows; ++i)
    if (items[i] != MenuSeparator) tops.push_back(items[i]->Top());
  for (std::size_t i = rows; i < items.size(); ++i) {
    const int column = 1 + static_cast<int>((i - rows) / tops.size());
    items[i]->SetLeft(items[0]->Left() + column * items[0]->Width());
    items[i]->SetTop(tops[(i - rows) % tops.size()]);
  }
  UserDropDown->FitItems();
}

void TMainForm::PromptForUser() {
  if (DataModule1->Users().empty()) {
    UserDropDownHide(nullptr);
    AddUserMenuClick(nullptr);
    return;
  }
  UserBtnClick(nullptr);
  for (TCoolItem* item : UserDropDown->Items()) {
    if (!item->RadioItem() || !item->Visible()) continue;
    SetCursorPos(item->ClientToScreen({item->Width() / 2, item->Height() / 2}));
    item->SetSelected(true);
    break;
  }
}

void TMainForm::UserDropDownHide(TObject*) {
  DropDownHide(nullptr);
  pending_ = requested_;
  requested_ = {};
}

// --- Windows inside ----------------------------------------------------------------------------------------------

void TMainForm::JournalBtnClick(TObject* sender) { AskForChildWindow(cwJournal, sender != nullptr); }
void TMainForm::PhotoBtnClick(TObject* sender) { AskForChildWindow(cwPhotos, sender != nullptr); }
void TMainForm::ShowBtnClick(TObject* sender) { AskForChildWindow(cwShows, sender != nullptr); }

void TMainForm::AskForChildWindow(TChildWindow window, bool clicked) {
  if (CurrentUser.empty()) {
    requested_ += TChildWindows{window};
    PromptForUser();
    return;
  }
  TWritingForm* there = nullptr;
  if (window == cwJournal) there = JournalForm.Get();
  if (window == cwPhotos) there = PhotoAlbumForm.Get();
  if (clicked && there && there->Writing()) return there->SetFocus();  // back from a list, she writes on
  if (clicked && !SettleChildWindows()) return ReturnToBook();
  if (clicked) CloseChildWindows(false);
  OpenChildWindow(window);
}

void TMainForm::OpenChildWindow(TChildWindow window) {
  switch (window) {
    case cwJournal: return ShowJournal();
    case cwPhotos: return ShowPhotoAlbum();
    case cwShows: return TShowResultsForm::OpenShowResults();
  }
}

void TMainForm::OpenPendingWindows() {
  const TChildWindows pending = std::exchange(pending_, {});
  if (pending != TChildWindows()) CloseChildWindows(false);
  for (TChildWindow window : {cwJournal, cwPhotos, cwShows})
    if (pending.Has(window)) OpenChildWindow(window);
}

bool TMainForm::SettleChildWindows() {
  return (!JournalForm || JournalForm->CloseQuery()) && (!PhotoAlbumForm || PhotoAlbumForm->CloseQuery());
}

void TMainForm::CloseChildWindows(bool reopen) {
  closed_ = {};
  const auto close = [&](TChildWindow which, TForm* window) {
    if (!window) return;
    if (reopen) closed_ += TChildWindows{which};
    // Left open, it would show the next user's book.
    if (auto* writing = dynamic_cast<TWritingForm*>(window); writing && !writing->CloseQuery()) writing->CancelRow();
    window->Close();
  };
  close(cwJournal, JournalForm.Get());
  close(cwPhotos, PhotoAlbumForm.Get());
  close(cwShows, ShowResultsForm);
}

void TMainForm::ReopenChildWindows() {
  const TChildWindows closed = std::exchange(closed_, {});
  for (TChildWindow window : {cwJournal, cwPhotos, cwShows})
    if (closed.Has(window)) OpenChildWindow(window);
}

void TMainForm::PlaceChildWindow(TForm& window) {
  const int top = CoolWindowMain1->Height();
  window.SetParent(this);
  FitBook(window, ClientHeight() - top);
  window.SetLeft(std::max((ClientWidth() - window.Width()) / 2, 0));
  window.SetTop(std::max((ClientHeight() + top - window.Height()) / 2, top));
}

// The tool bar stays free, wherever a book is dragged.
void TMainForm::AlignControls(TControl* changed, TRect& rest) {
  inherited::AlignControls(changed, rest);
  if (dynamic_cast<TForm*>(changed) && CoolWindowMain1)
    changed->SetTop(std::max(changed->Top(), CoolWindowMain1->Height()));
}

bool TMainForm::RealignsFor(const TControl& child) const {
  return dynamic_cast<const TForm*>(&child) || inherited::RealignsFor(child);
}

// --- Commands ----------------------------------------------------------------------------------------------------

void TMainForm::ClassesMenuClick(TObject*) { TClassForm::EditClasses(); }
void TMainForm::HorsesMenuClick(TObject*) { TDudidForm::EditHorses(); }
void TMainForm::ShowsMenuClick(TObject*) { TShowForm::EditShowNames(); }
void TMainForm::JudgesMenuClick(TObject*) { TJudgeForm::EditJudges(); }
void TMainForm::PointsMenuClick(TObject*) { TPointSystemForm::EditPointSystems(); }
void TMainForm::CostCategoriesMenuClick(TObject*) { TCostCategoriesForm::EditCostCategories(); }
void TMainForm::AboutMenuClick(TObject*) { TAboutForm::ShowAbout(false); }

void TMainForm::BackgroundMenuClick(TObject*) {
  if (IsReaderThere()) ShowBackgroundDialog();
}

void TMainForm::UpgradeMenuClick(TObject*) {
  ShowUpgradeDialog({VersionText, DataModule1->AllTablesInBrowseMode(), [](const std::string& text) { Tell(text); }});
}

void TMainForm::WizardMenuClick(TObject*) {
  ShowSetupWizard({UsePasswords, WizardRan, [this] { AddUserMenuClick(this); }});
}

void TMainForm::TipsMenuClick(TObject*) {
  ElDailyTipDialog->SetShowNextTime(ShowTips);
  ElDailyTipDialog->Execute();
  ShowTips = ElDailyTipDialog->ShowNextTime();
  SettingsFile->WriteBool("Tips", "ShowTips", ShowTips);
}

void TMainForm::RepairMenuClick(TObject*) {
  if (!Ask(txRepairData)) return;
  DataModule1->CheckNobodyElse();                       // while her windows are still open
  const bool led_here = DataModule1->HasLedToRepair();  // by Save, perhaps: it would only lead here again
  for (TWritingForm* window : std::initializer_list<TWritingForm*>{JournalForm.Get(), PhotoAlbumForm.Get()})
    if (window && led_here) window->WaitForRepair();
  if (!DataModule1->AllTablesInBrowseMode()) return Tell(txSaveOrCancel);
  CloseChildWindows(led_here);
  if (DataModule1->Repair()) Tell(txRepairComplete);
  ReopenChildWindows();
}
