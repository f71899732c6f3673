#include "app/lists/users.h"

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/common/onward.h"
#include "app/common/settings.h"
#include "app/lists/name_search.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/check_box.h"
#include "controls/edit/db_edit.h"
#include "controls/services/string_routines.h"
#include "db/values/engine_error.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"

PUBLISHED(TEditUserNameForm) {
  COMPONENT(UserName);
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  COMPONENT(UserTable);
  HANDLER(OkBtnClick);
}

PUBLISHED(TEnterNewPasswordForm) {
  COMPONENT(PasswordEdit);
  COMPONENT(NoPassword);
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  HANDLER(FormCreate);
  HANDLER(PasswordEditChange);
  HANDLER(NoPasswordClick);
  HANDLER(OkBtnClick);
}

PUBLISHED(TCheckPasswordForm) {
  COMPONENT(PasswordEdit);
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  HANDLER(OkBtnClick);
}

// --- Name ------------------------------------------------------------------------------------------------------------

void TEditUserNameForm::Execute(const std::string& old_name,
                                const std::function<void(const std::string& name)>& store) {
  const TOwned<TEditUserNameForm> form(New<TEditUserNameForm>(nullptr));
  form->UserTable->Open();
  form->old_name_ = old_name;
  form->store_ = store;
  form->UserName->SetText(old_name);
  GoBehindName(*form->UserName);  // for who meant "Add User" and types at once
  ShowAbovePage(*form);
}

// Enter did not go down.
bool TEditUserNameForm::DialogChar(char letter) {
  if (!LeadsToPage(letter)) return inherited::DialogChar(letter);
  EnteredName() == old_name_ ? Close() : OkBtn->Click();
  GoOnBelow(*this, letter);
  return true;
}

std::string TEditUserNameForm::EnteredName() const { return NameAsSeen(UserName->Text()); }

void TEditUserNameForm::Refuse(const std::string& why) {
  Tell(why);
  UserName->SetFocus();
  GoBehindName(*UserName);
}

void TEditUserNameForm::OkBtnClick(TObject*) {
  const std::string name = EnteredName();
  if (name.empty()) return Refuse(LoadStr(txNameRequired));
  if (name == old_name_) return Refuse(LoadStr(txNothingChanged));
  if (UserTable->FindKey({name}) && UserTable->FieldByName("User").AsString() != old_name_)
    return Refuse(LoadStr(txNameExists));
  try {
    store_(name);
    SetModalResult(mrOk);
  } catch (const EDatabaseError& error) {
    DataModule1->UserTable->Cancel();
    const auto* engine = dynamic_cast<const EEngineError*>(&error);  // another copy of the program may have taken it
    Refuse(engine && engine->ErrorCode == ENGINE_KEYVIOL ? LoadStr(txNameExists) : error.what());
    if (old_name_.empty()) return;
    old_name_ = MainWindow->Reader();  // or has given her another one, or deleted her
    if (old_name_.empty()) SetModalResult(mrCancel);
  }
}

// --- Password --------------------------------------------------------------------------------------------------------

bool TEnterNewPasswordForm::Execute() {
  const TOwned<TEnterNewPasswordForm> form(New<TEnterNewPasswordForm>(nullptr));
  return form->ShowModal() == mrOk;
}

void TEnterNewPasswordForm::FormCreate(TObject*) {
  NoPassword->SetChecked(DataModule1->UserTableWantPassword->AsBoolean());
}

void TEnterNewPasswordForm::PasswordEditChange(TObject*) {
  if (!PasswordEdit->Text().empty()) NoPassword->SetChecked(true);
}

void TEnterNewPasswordForm::NoPasswordClick(TObject*) {
  if (!NoPassword->Checked()) return PasswordEdit->SetText("");
  if (NoPassword->Focused()) PasswordEdit->SetFocus();  // she ticks it, and types the password
}

void TEnterNewPasswordForm::OkBtnClick(TObject*) {
  if (NoPassword->Checked() && PasswordEdit->Text().empty()) {
    Tell(txPasswordMissing);
    return PasswordEdit->SetFocus();
  }
  // Who has opened this by a slip and types on must not be locked out. The next Enter leaves without a password.
  if (NoPassword->Checked() && !DataModule1->HasPassword() && !AskToDelete(LoadStr(txSetPassword))) {
    PasswordEdit->SetText("");
    NoPassword->SetChecked(false);
    return PasswordEdit->SetFocus();
  }
  try {
    DataModule1->SetPassword(PasswordEdit->Text(), NoPassword->Checked());
    SetModalResult(mrOk);
  } catch (const EBookGone& error) {
    Tell(error.what());
    SetModalResult(mrCancel);
  } catch (const EDatabaseError& error) {
    DataModule1->UserTable->Cancel();
    Tell(error.what());
  }
}

void TCheckPasswordForm::OkBtnClick(TObject*) {
  if (DataModule1->PasswordIs(PasswordEdit->Text())) return SetModalResult(mrOk);
  PasswordEdit->SetText("");
  PasswordEdit->SetFocus();
  Tell(txWrongPassword);
  ++attempts_;
  if (Refused()) SetModalResult(mrCancel);
}

// Enter did not go down.
bool TCheckPasswordForm::DialogChar(char letter) {
  if (!LeadsToPage(letter) || PasswordEdit->Text().empty()) return inherited::DialogChar(letter);
  OkBtn->Click();
  if (ModalResult() == mrOk) GoOnBelow(*this, letter);  // or the next try would stand on an open page
  return true;
}

bool CheckUserPassword() {
  if (!DataModule1->UserTableWantPassword->AsBoolean()) return true;
  if (!DataModule1->HasPassword()) {
    const int user = static_cast<int>(DataModule1->UserTableUserNum->AsInteger());
    const bool chosen = TEnterNewPasswordForm::Execute();
    // Another copy of the program may have deleted her meanwhile, or given her a password.
    if (!DataModule1->FindUser(user)) return false;
    if (chosen || !DataModule1->HasPassword()) return true;
  }
  const TOwned<TCheckPasswordForm> form(New<TCheckPasswordForm>(nullptr));
  ShowAbovePage(*form);
  if (form->ModalResult() == mrOk) return true;
  // Who tries once more, with the eyes on the keys, must not write her password on an open page.
  if (form->Refused()) MainWindow->ChildOwner().SetFocus();
  return false;
}
