#include "app/main_form.h"

#include "app/album/album.h"
#include "app/book_cover.h"
#include "app/common/data_module.h"
#include "app/common/message_box.h"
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
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"
#include "updater/upgrade.h"

TMainForm* MainForm = nullptr;

PUBLISHED(TMainForm) {
  COMPONENTS(TitleLabel, CoolWindowMain1, UserBtn, JournalBtn, PhotoBtn, ShowBtn, UtilityBtn, HelpBtn, ExitBtn,
             UserDropDown, UtilityDropDown, HelpDropDown, AddUserMenu, ChangeUserMenu, DeleteUserMenu, PasswordMenu,
             BackgroundMenu, MenuSeparator, MDIWallpaper1, OpenPictureDialog1, ElDailyTipDialog);
  HANDLERS(FormCreate, FormShow, FormCloseQuery, FormDestroy, FormResize, UserBtnClick, UserDropDownShow,
           UserDropDownHide, JournalBtnClick, PhotoBtnClick, ShowBtnClick, UtilityBtnClick, HelpBtnClick, ExitBtnClick,
           OpenUserClick, AddUserMenuClick, ChangeUserMenuClick, DeleteUserMenuClick, PasswordMenuClick,
           ClassesMenuClick, HorsesMenuClick, ShowsMenuClick, JudgesMenuClick, PointsMenuClick, CostCategoriesMenuClick,
           BackgroundMenuClick, RepairMenuClick, UpgradeMenuClick, WizardMenuClick, TutorialMenuClick, TipsMenuClick,
           WebPageMenuClick, EmailMenuClick, HelpMenuClick, AboutMenuClick, FacebookMenuClick);
}

TMainForm::TMainForm(TComponent* owner) : TForm(owner) { MainWindow = MainForm = this; }

TMainForm::~TMainForm() {
  MainWindow = MainForm = nullptr;
  if (DataModule1) DataModule1->Window = nullptr;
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
  menus_.Add(*UserBtn, *UserDropDown);
  menus_.Add(*UtilityBtn, *UtilityDropDown);
  menus_.Add(*HelpBtn, *HelpDropDown);
  ForceFourDigitYear();
  Application().HintPause = 0;
  // A small screen would not show the title bar of a window that is not maximized and higher than the screen.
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
  Quietly([] {  // a folder that nobody can write in is reported when the tables are opened
    ForceDirectories(PictureDir);
    MigrateNormalPos();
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
  if (ShowTips) TipsMenuClick(this);
  if (!WizardRan) WizardMenuClick(this);
  if (DataModule1 && DataModule1->UserTable->RecordCount() == 1 && CurrentUser.empty()) OpenUserClick(AddUserItem());
}

void TMainForm::FormCloseQuery(TObject*, bool& can_close) {
  can_close = SettleChildWindows();
  if (can_close) CloseChildWindows();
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

bool TMainForm::DialogKey(int key, TShiftState shift) {
  if (key != VK_F1 || !shift.Empty()) return inherited::DialogKey(key, shift);
  if (!KeyRepeats()) HelpMenuClick(nullptr);
  return true;
}

// --- Users menu --------------------------------------------------------------------------------------------------

TCoolItem95* TMainForm::AddUserItem() {
  const std::string caption = ReplaceText(DataModule1->UserTableUser->AsString(), "&", "&&");  // StripHotkey undoes it
  const int user_num = static_cast<int>(DataModule1->UserTableUserNum->AsInteger());
  for (TCoolItem* item : UserDropDown->Items())
    if (item->RadioItem() && item->Tag() == user_num) {
      item->SetCaption(caption);
      item->SetVisible(true);
      return static_cast<TCoolItem95*>(item);
    }
  auto* item = new TCoolItem95(UserDropDown);
  item->OnMeasure = [this](TObject*, TItemDimensions& size) { size.ItemHeight = AddUserMenu->Height(); };
  item->SetCaption(caption);
  item->SetTag(user_num);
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
  if (DataModule1->UserTable->RecordCount() == 0) {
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
  pending_ = requested_;
  requested_ = {};
}

// --- Windows inside ----------------------------------------------------------------------------------------------

void TMainForm::AskForChildWindow(TChildWindow window) {
  if (CurrentUser.empty()) {
    requested_ += TChildWindows{window};
    return PromptForUser();
  }
  if (!SettleChildWindows()) return;
  CloseChildWindows();
  OpenChildWindows({window});
}

void TMainForm::OpenChildWindows(TChildWindows windows) {
  if (windows.Has(cwJournal)) ShowJournal();
  if (windows.Has(cwPhotos)) ShowPhotoAlbum();
  if (windows.Has(cwShows)) TShowResultsForm::OpenShowResults();
}

bool TMainForm::SettleChildWindows() {
  return (!JournalForm || JournalForm->CloseQuery()) && (!PhotoAlbumForm || PhotoAlbumForm->CloseQuery());
}

TMainForm::TChildWindows TMainForm::CloseChildWindows() {
  TChildWindows closed;
  const auto close = [&](TChildWindow which, TForm* window) {
    if (!window) return;
    closed += {which};
    // A window that stayed open would show the next rider's book. Only one who is gone has not been asked before.
    if (auto* writing = dynamic_cast<TWritingForm*>(window); writing && !writing->CloseQuery()) writing->CancelRow();
    window->Close();
  };
  close(cwJournal, JournalForm.Get());
  close(cwPhotos, PhotoAlbumForm.Get());
  close(cwShows, ShowResultsForm.Get());
  return closed;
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
void TMainForm::BackgroundMenuClick(TObject*) { ShowBackgroundDialog(); }
void TMainForm::AboutMenuClick(TObject*) { TAboutForm::ShowAbout(false); }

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
  DataModule1->CheckNobodyElse();  // while the windows are still open
  // A damaged table cannot store the page that is being written. The page waits until its window is opened again.
  if (JournalForm) JournalForm->PutAside();
  if (PhotoAlbumForm) PhotoAlbumForm->PutAside();
  if (!DataModule1->AllTablesInBrowseMode()) return Tell(txSaveOrCancel);
  CloseChildWindows();
  for (TCoolItem* item : UserDropDown->Items())
    if (item->RadioItem()) item->SetVisible(false);  // until the repair has listed those that are left
  if (DataModule1->Repair()) Tell(txRepairComplete);
}
