// The main window's commands about users and their passwords.
#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/common/picture_files.h"
#include "app/common/settings.h"
#include "app/common/unsaved_files.h"
#include "app/lists/users.h"
#include "app/main_form.h"
#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"

// --- Settings that are kept under a user's name ---------------------------------------------------------------------

namespace {

// The settings of a user: what a window keeps for her, in a section such as "TJournalForm-Anna", and the file of her
// background.
constexpr std::string_view Backgrounds = "TMainForm";

// "TJournalForm-" for each such section.
std::vector<std::string> WindowsOf(const std::string& user) {
  std::vector<std::string> windows;
  for (const std::string& section : SettingsFile->ReadSections())
    if (const std::size_t name = section.find('-') + 1; name > 0 && SameText(section.substr(name), user))
      windows.push_back(section.substr(0, name));
  return windows;
}

void ForgetSettings(const std::string& user) {
  for (const std::string& window : WindowsOf(user)) SettingsFile->EraseSection(window + user);
  SettingsFile->DeleteKey(Backgrounds, user);
}

void RenameSettings(const std::string& user, const std::string& new_name) {
  Quietly([] { SyncSettings(); });  // another copy of the program may have changed them
  std::vector<std::pair<std::string, std::vector<std::pair<std::string, std::string>>>> kept;
  for (const std::string& window : WindowsOf(user))
    kept.emplace_back(window, SettingsFile->ReadSectionValues(window + user));
  const std::string background = SettingsFile->ReadString(Backgrounds, user, "");
  ForgetSettings(user);
  for (const auto& [window, settings] : kept)
    for (const auto& [key, value] : settings) SettingsFile->WriteString(window + new_name, key, value);
  if (!background.empty()) SettingsFile->WriteString(Backgrounds, new_name, background);
}

// The title and the menus say whose book is open; an empty name: nobody's.
void SetCurrentUser(TMainForm& form, const std::string& name) {
  form.CurrentUser = name;
  form.SetCaption(name.empty() ? Application().Title() : name + "'s " + Application().Title());
  for (TCoolItem95* item : {form.ChangeUserMenu, form.DeleteUserMenu, form.PasswordMenu, form.BackgroundMenu})
    item->SetEnabled(!name.empty());
}

int CurrentUserNum() { return static_cast<int>(DataModule1->UserTableUserNum->AsInteger()); }

// Makes the one whose book is open the current row again. When she is gone, nobody else must take over her windows.
void ReturnToUser(TMainForm& form, int user_num) {
  if (DataModule1->FindUser(user_num)) return;
  form.CloseChildWindows(false);
  form.ReaderGone();
}

}  // namespace

// --- Commands of the main window -------------------------------------------------------------------------------------

// The menu shows whom the book has now: another copy of the program may have added, renamed or deleted somebody.
void TMainForm::ListUsers() {
  std::map<int, std::string> users = DataModule1->Users();
  for (TCoolItem* item : UserDropDown->Items()) {
    if (!item->RadioItem()) continue;
    const auto user = users.extract(item->Tag());
    item->SetVisible(!user.empty());
    if (user.empty()) continue;
    if (item == CurrentUserItem && !CurrentUser.empty() && user.mapped() != CurrentUser) RereadReader();
    item->SetCaption(ReplaceText(user.mapped(), "&", "&&"));
  }
  for (const auto& [number, name] : users) AddUserItem(number, name);
}

void TMainForm::OpenUserClick(TObject* sender) {
  auto& item = dynamic_cast<TCoolItem95&>(*sender);
  const int before = CurrentUserNum();
  if ((CurrentUser.empty() || item.Tag() != before) && !SettleChildWindows()) return;
  {
    const TControlsDisabled quiet(*DataModule1->UserTable);  // nobody's book shows before she may read it
    if (!DataModule1->FindUser(item.Tag())) {
      ReturnToUser(*this, before);
      SetFocus();  // her password, which she may be typing by now, is not for an open page
      return Tell(txUserGone);
    }
    if (!CheckUserPassword()) return ReturnToUser(*this, before);
  }
  SetCurrentUser(*this, DataModule1->UserTableUser->AsString());
  LoadBackground(false);
  item.SetChecked(true);
  CurrentUserItem = &item;
  LayoutUsersMenu();
  OpenPendingWindows();
}

void TMainForm::AddUserMenuClick(TObject*) {
  if (!SettleChildWindows()) return;
  DataModule1->CheckCanWrite();
  TmeEngineTable& users = *DataModule1->UserTable;
  const int before = CurrentUserNum();
  TCoolItem95* item = nullptr;
  TEditUserNameForm::Execute("", [&](const std::string& name) {
    const TControlsDisabled quiet(users);
    try {
      users.Insert();
      DataModule1->UserTableUser->SetAsString(name);
      DataModule1->UserTableWantPassword->SetAsBoolean(UsePasswords);
      users.Post();
      item = AddUserItem();
    } catch (const EDatabaseError&) {
      users.Cancel();
      ReturnToUser(*this, before);
      throw;
    }
    ReturnToUser(*this, before);
  });
  if (item) OpenUserClick(item);
}

// Her row is read again. Another copy of the program may have given her another name, by which her settings go.
void TMainForm::RereadReader() {
  DataModule1->RereadUser();
  if (const std::string name = DataModule1->UserTableUser->AsString(); name != CurrentUser) RenameReader(name);
}

void TMainForm::RenameReader(const std::string& name) {
  SetCurrentUser(*this, name);
  CurrentUserItem->SetCaption(ReplaceText(name, "&", "&&"));
}

// False: it has been said that she is gone.
bool TMainForm::IsReaderThere() {
  try {
    RereadReader();
    return true;
  } catch (const EBookGone& error) {
    Tell(error.what());
    return false;
  }
}

void TMainForm::ChangeUserMenuClick(TObject*) {
  DataModule1->CheckCanWrite();
  TmeEngineTable& users = *DataModule1->UserTable;
  TEditUserNameForm::Execute(CurrentUser, [&](const std::string& name) {
    const std::string before = CurrentUser;
    RereadReader();
    if (CurrentUser != before) throw EBookGone(LoadStr(txRowChanged));
    users.Edit();
    DataModule1->UserTableUser->SetAsString(name);
    users.Post();
    RenameSettings(before, name);
    SaveSettingsOrTell();
    RenameReader(name);
  });
}

void TMainForm::DeleteUserMenuClick(TObject*) {
  if (!SettleChildWindows()) return;
  const std::string name = CurrentUser;
  if (!AskToDelete(Format(LoadStr(txDeleteUser), name))) return;
  const int user_num = CurrentUserNum();
  std::vector<std::string> pictures;
  try {
    const TBusyCursor busy;
    pictures = PicturesOfReader();
    DataModule1->DeleteCurrentUser();
  } catch (const EBookGone& error) {
    return Tell(error.what());
  } catch (const std::exception& error) {
    return Tell(LoadStr(txDeleteFailed) + "\n" + error.what());
  }
  Quietly([&] { DeleteUnsavedFiles(user_num); });
  ForgetSettings(name);
  SaveSettingsOrTell();
  DeleteUnusedPictures(pictures);
  ReaderGone();
}

void TMainForm::ReaderGone() {
  if (CurrentUser.empty()) return;
  RemoveUserItem(CurrentUser);
  LoadBackground(true);
  SetCurrentUser(*this, "");
  LayoutUsersMenu();
}

// Whoever sits here while her book is open must not lock her out of it.
void TMainForm::PasswordMenuClick(TObject*) {
  if (!IsReaderThere() || (DataModule1->HasPassword() && !CheckUserPassword())) return;
  TEnterNewPasswordForm::Execute();
}

void TMainForm::TakeOffForgottenPassword() {
  const std::string name = SettingsFile->ReadString("Passwords", "Forgotten", "");
  if (name.empty()) return;
  try {
    // The line was written in an editor of today: its letters are not the book's.
    if (!DataModule1->TakeOffPassword(FromUtf8(name).value_or(name))) Tell(Format(LoadStr(txNobodyOfThatName), name));
    SettingsFile->DeleteKey("Passwords", "Forgotten");
  } catch (const EDatabaseError& error) {
    Tell(error.what());
  }
  SaveSettingsOrTell();
}
