// The main window's commands about users and their passwords.
#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "app/lists/users.h"
#include "app/main_form.h"
#include "controls/chrome/special_items.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"

// --- Settings that are kept under a user's name ---------------------------------------------------------------------

namespace {

// The places of his windows, each in a section, and the file of his background.
constexpr const char* Sections[] = {"TJournalForm-", "TPhotoAlbumForm-", "TShowResultsForm-"};
constexpr std::string_view Backgrounds = "TMainForm";

void ForgetSettings(const std::string& user) {
  for (const char* section : Sections) SettingsFile->EraseSection(section + user);
  SettingsFile->DeleteKey(Backgrounds, user);
}

void RenameSettings(const std::string& user, const std::string& new_name) {
  std::vector<std::vector<std::pair<std::string, std::string>>> places;
  for (const char* section : Sections) places.push_back(SettingsFile->ReadSectionValues(section + user));
  const std::string background = SettingsFile->ReadString(Backgrounds, user, "");
  ForgetSettings(user);
  for (std::size_t i = 0; i < places.size(); ++i)
    for (const auto& [key, value] : places[i]) SettingsFile->WriteString(Sections[i] + new_name, key, value);
  if (!background.empty()) SettingsFile->WriteString(Backgrounds, new_name, background);
}

// Whose book is open; an empty name: nobody's.
void SetCurrentUser(TMainForm& form, const std::string& name) {
  form.CurrentUser = name;
  form.SetCaption(name.empty() ? Application().Title() : name + "'s " + Application().Title());
  for (TCoolItem95* item : {form.ChangeUserMenu, form.DeleteUserMenu, form.PasswordMenu, form.BackgroundMenu})
    item->SetEnabled(!name.empty());
}

}  // namespace

// --- Commands of the main window -------------------------------------------------------------------------------------

void TMainForm::OpenUserClick(TObject* sender) {
  auto& item = dynamic_cast<TCoolItem95&>(*sender);
  TmeEngineTable& users = *DataModule1->UserTable;
  {
    const TControlsDisabled quiet(users);  // nobody's book shows before he may read it
    const std::string before = DataModule1->UserTableUser->AsString();
    if (!users.FindKey({StripHotkey(item.Caption())})) return Tell(txUserGone);
    if (!CheckUserPassword()) {
      if (users.FindKey({before})) return;
      CloseChildWindows(false);
      return SetCurrentUser(*this, "");
    }
  }
  SetCurrentUser(*this, DataModule1->UserTableUser->AsString());
  LoadBackground(false);
  item.SetChecked(true);
  CurrentUserItem = &item;
  LayoutUsersMenu();
  OpenPendingWindows();
}

void TMainForm::AddUserMenuClick(TObject*) {
  const std::string name = TEditUserNameForm::Execute("");
  if (name.empty()) return;
  TmeEngineTable& users = *DataModule1->UserTable;
  TCoolItem95* item = nullptr;
  try {
    const TControlsDisabled quiet(users);
    const std::string before = DataModule1->UserTableUser->AsString();
    users.Insert();
    DataModule1->UserTableUser->SetAsString(name);
    DataModule1->UserTableWantPassword->SetAsBoolean(UsePasswords);
    users.Post();
    item = AddUserItem();
    users.FindKey({before});
  } catch (const EDatabaseError& error) {
    users.Cancel();
    return Tell(error.what());
  }
  OpenUserClick(item);
}

void TMainForm::ChangeUserMenuClick(TObject*) {
  const std::string name = TEditUserNameForm::Execute(CurrentUser);
  if (name.empty()) return;
  TmeEngineTable& users = *DataModule1->UserTable;
  try {
    users.Edit();
    DataModule1->UserTableUser->SetAsString(name);
    users.Post();
  } catch (const EDatabaseError& error) {
    users.Cancel();
    return Tell(error.what());
  }
  RenameSettings(CurrentUser, name);
  SaveSettingsOrTell();
  SetCurrentUser(*this, name);
  CurrentUserItem->SetCaption(ReplaceText(name, "&", "&&"));
}

void TMainForm::DeleteUserMenuClick(TObject*) {
  const std::string name = CurrentUser;
  if (!Ask(Format(LoadStr(txDeleteUser), name))) return;
  try {
    const TBusyCursor busy;
    DataModule1->DeleteCurrentUser();
  } catch (const std::exception& error) {
    return Tell(LoadStr(txDeleteFailed) + "\n" + error.what());
  }
  ForgetSettings(name);
  SaveSettingsOrTell();
  LoadBackground(true);
  SetCurrentUser(*this, "");
  RemoveUserItem(name);
  LayoutUsersMenu();
}

void TMainForm::PasswordMenuClick(TObject*) { TEnterNewPasswordForm::Execute(); }
