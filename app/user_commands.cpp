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

}  // namespace

// --- The change of riders --------------------------------------------------------------------------------------------
// The tables of the book follow the current row of Users. So the windows inside close before it changes, and open again
// for the next rider.

void TMainForm::OpenUserClick(TObject* sender) {
  auto& item = dynamic_cast<TCoolItem95&>(*sender);
  if (!SettleChildWindows()) return;
  TChildWindows open;
  {
    const TControlsDisabled quiet(*DataModule1->UserTable);  // the tables stay with the rider before until the end
    const int before = CurrentUserNum();
    const bool found = DataModule1->FindUser(item.Tag());
    item.SetVisible(found);
    if (!found) Tell(txUserGone);
    if (!found || !CheckUserPassword()) {
      if (!DataModule1->FindUser(before)) ReaderGone();
      return;
    }
    open = CloseChildWindows();
  }
  ShowReader();
  LoadBackground(false);
  OpenChildWindows(open + std::exchange(pending_, {}));
}

void TMainForm::ShowReader() {
  SetCurrentUser(*this, DataModule1->UserTableUser->AsString());
  CurrentUserItem = AddUserItem();
  CurrentUserItem->SetChecked(true);
}

// A repair lists all riders again, and may have given the reader another name.
void TMainForm::ListUser() {
  if (AddUserItem()->Checked()) ShowReader();
}

void TMainForm::ReaderGone() {
  CloseChildWindows();
  RemoveUserItem(CurrentUser);
  SetCurrentUser(*this, "");
  LoadBackground(true);
}

// --- Commands --------------------------------------------------------------------------------------------------------

void TMainForm::AddUserMenuClick(TObject*) {
  if (!SettleChildWindows()) return;
  DataModule1->CheckCanWrite();
  const std::string name = TEditUserNameForm::Execute("");
  if (name.empty()) return;
  TmeEngineTable& users = *DataModule1->UserTable;
  TCoolItem95* item = nullptr;
  {
    const TControlsDisabled quiet(users);  // the tables stay with the rider before
    const int before = CurrentUserNum();
    try {
      users.Insert();
      DataModule1->UserTableUser->SetAsString(name);
      DataModule1->UserTableWantPassword->SetAsBoolean(UsePasswords);
      users.Post();
    } catch (const EDatabaseError& error) {
      users.Cancel();
      return Tell(error.what());
    }
    item = AddUserItem();
    DataModule1->FindUser(before);
  }
  OpenUserClick(item);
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
  ShowReader();
}

void TMainForm::DeleteUserMenuClick(TObject*) {
  if (!SettleChildWindows()) return;
  const std::string name = CurrentUser;
  if (!AskToDelete(Format(LoadStr(txDeleteUser), name))) return;
  const int user_num = CurrentUserNum();
  CloseChildWindows();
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
