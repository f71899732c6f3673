// The main window's commands about users and their passwords.
#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "app/common/unsaved_files.h"
#include "app/lists/users.h"
#include "app/main_form.h"
#include "controls/chrome/special_items.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"

namespace {

void ForgetSettings(const std::string& user) {
  for (const char* window : {"TJournalForm-", "TPhotoAlbumForm-", "TShowResultsForm-"})  // of earlier versions
    SettingsFile->EraseSection(window + user);
  SettingsFile->DeleteKey(Backgrounds, user);
}

void RenameBackground(const std::string& user, const std::string& new_name) {
  const std::string file = SettingsFile->ReadString(Backgrounds, user, "");
  SettingsFile->DeleteKey(Backgrounds, user);
  if (!file.empty()) SettingsFile->WriteString(Backgrounds, new_name, file);
}

// The title and the menus say whose book is open; an empty name: nobody's.
void SetCurrentUser(TMainForm& form, const std::string& name) {
  form.CurrentUser = name;
  form.SetCaption(name.empty() ? Application().Title() : name + "'s " + Application().Title());
  for (TCoolItem95* item : {form.ChangeUserMenu, form.DeleteUserMenu, form.PasswordMenu, form.BackgroundMenu})
    item->SetEnabled(!name.empty());
}

int CurrentUserNum() { return static_cast<int>(DataModule1->UserTableUserNum->AsInteger()); }

// Makes the user whose book is open the current row again. When that row is gone, the windows close: they would show
// the book of the next one.
void ReturnToUser(TMainForm& form, int user_num) {
  if (DataModule1->FindUser(user_num)) return;
  form.CloseChildWindows(false);
  form.ReaderGone();
}

}  // namespace

// --- Commands of the main window -------------------------------------------------------------------------------------

void TMainForm::OpenUserClick(TObject* sender) {
  auto& item = dynamic_cast<TCoolItem95&>(*sender);
  const int before = CurrentUserNum();
  if ((CurrentUser.empty() || item.Tag() != before) && !SettleChildWindows()) return;
  {
    const TControlsDisabled quiet(*DataModule1->UserTable);  // no book shows before its password was given
    if (!DataModule1->FindUser(item.Tag())) {
      ReturnToUser(*this, before);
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
  const std::string name = TEditUserNameForm::Execute("");
  if (name.empty()) return;
  TmeEngineTable& users = *DataModule1->UserTable;
  try {
    users.Insert();
    DataModule1->UserTableUser->SetAsString(name);
    DataModule1->UserTableWantPassword->SetAsBoolean(UsePasswords);
    users.Post();
  } catch (const EDatabaseError& error) {
    users.Cancel();
    return Tell(error.what());
  }
  OpenUserClick(AddUserItem());
}

void TMainForm::ChangeUserMenuClick(TObject*) {
  DataModule1->CheckCanWrite();
  const std::string name = TEditUserNameForm::Execute(CurrentUser);
  if (name.empty()) return;
  TmeEngineTable& users = *DataModule1->UserTable;
  try {
    DataModule1->Reread(users);
    users.Edit();
    DataModule1->UserTableUser->SetAsString(name);
    users.Post();
  } catch (const EDatabaseError& error) {
    users.Cancel();
    return Tell(error.what());
  }
  RenameBackground(CurrentUser, name);
  SaveSettingsOrTell();
  SetCurrentUser(*this, name);
  CurrentUserItem->SetCaption(ReplaceText(name, "&", "&&"));
}

void TMainForm::DeleteUserMenuClick(TObject*) {
  if (!SettleChildWindows()) return;
  const std::string name = CurrentUser;
  if (!AskToDelete(Format(LoadStr(txDeleteUser), name))) return;
  const int user_num = CurrentUserNum();
  try {
    const TBusyCursor busy;
    DataModule1->DeleteCurrentUser();
  } catch (const EBookGone& error) {
    return Tell(error.what());
  } catch (const std::exception& error) {
    return Tell(LoadStr(txDeleteFailed) + "\n" + error.what());
  }
  Quietly([&] { DeleteUnsavedFiles(user_num); });
  ForgetSettings(name);
  SaveSettingsOrTell();
  ReaderGone();
}

void TMainForm::ReaderGone() {
  if (CurrentUser.empty()) return;
  RemoveUserItem(CurrentUser);
  LoadBackground(true);
  SetCurrentUser(*this, "");
  LayoutUsersMenu();
}

// Asks for the old password first: else anybody could change it while the book is open.
void TMainForm::PasswordMenuClick(TObject*) {
  if (!DataModule1->HasPassword() || CheckUserPassword()) TEnterNewPasswordForm::Execute();
}

void TMainForm::TakeOffForgottenPassword() {
  const std::string name = SettingsFile->ReadString("Passwords", "Forgotten", "");
  if (name.empty()) return;
  try {
    // A text editor writes the name in UTF-8, the book has it in Windows-1252.
    if (!DataModule1->TakeOffPassword(FromUtf8(name).value_or(name))) Tell(Format(LoadStr(txNobodyOfThatName), name));
    SettingsFile->DeleteKey("Passwords", "Forgotten");
  } catch (const EDatabaseError& error) {
    Tell(error.what());
  }
  SaveSettingsOrTell();
}
