/*
 * Runs the dialogs for the name and the password of a user. The name dialog looks names up through
 * a table of its own and only gives back the answer; the password dialogs work on the current row
 * of DataModule1's UserTable. CheckUserPassword picks between them: no question, a first password,
 * or the one that is set.
 */
#include "app/lists/users.h"

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/check_box.h"
#include "controls/edit/db_edit.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TEditUserNameForm) {
  COMPONENTS(UserName, OkBtn, CancelBtn, UserTable);
  HANDLERS(OkBtnClick);
}

PUBLISHED(TEnterNewPasswordForm) {
  COMPONENTS(PasswordEdit, NoPassword, OkBtn, CancelBtn);
  HANDLERS(FormCreate, PasswordEditChange, NoPasswordClick, OkBtnClick);
}

PUBLISHED(TCheckPasswordForm) {
  COMPONENTS(PasswordEdit, OkBtn, CancelBtn);
  HANDLERS(OkBtnClick);
}

// --- Name ------------------------------------------------------------------------------------------------------------

std::string TEditUserNameForm::Execute(const std::string& old_name) {
  const TOwned<TEditUserNameForm> form(New<TEditUserNameForm>(nullptr));
  form->UserTable->Open();
  form->old_name_ = old_name;
  form->UserName->SetText(old_name);
  // Empty can stand for cancelled because OkBtnClick lets no empty name through.
  return form->ShowModal() == mrOk ? std::string(Trim(form->UserName->Text())) : "";
}

void TEditUserNameForm::OkBtnClick(TObject*) {
  const std::string name(Trim(UserName->Text()));
  const auto refuse = [this](TTextNumber why) { Tell(why), UserName->SetFocus(); };
  if (name.empty()) return refuse(txNameRequired);
  if (name == old_name_) return refuse(txNothingChanged);
  // The key is found in any letter case, but the comparison is exact: Anna may become ANNA, since
  // the row found is her own, but not bob beside Bob.
  if (UserTable->FindKey({name}) && UserTable->FieldByName("User").AsString() != old_name_) return refuse(txNameExists);
  SetModalResult(mrOk);
}

// --- Password --------------------------------------------------------------------------------------------------------

void TEnterNewPasswordForm::Execute() {
  const TOwned<TEnterNewPasswordForm> form(New<TEnterNewPasswordForm>(nullptr));
  form->ShowModal();
}

void TEnterNewPasswordForm::FormCreate(TObject*) {
  NoPassword->SetChecked(DataModule1->UserTableWantPassword->AsBoolean());
}

void TEnterNewPasswordForm::PasswordEditChange(TObject*) {
  if (!PasswordEdit->Text().empty()) NoPassword->SetChecked(true);
}

void TEnterNewPasswordForm::NoPasswordClick(TObject*) {
  // Should emptying the field call PasswordEditChange, that ticks the box only for text that is
  // not empty, so the box stays off.
  if (!NoPassword->Checked()) PasswordEdit->SetText("");
}

void TEnterNewPasswordForm::OkBtnClick(TObject*) {
  if (NoPassword->Checked() && PasswordEdit->Text().empty()) {
    Tell(txPasswordMissing);
    return PasswordEdit->SetFocus();
  }
  try {
    DataModule1->SetPassword(PasswordEdit->Text(), NoPassword->Checked());
    SetModalResult(mrOk);
  } catch (const EBookGone& error) {
    Tell(error.what());
    SetModalResult(mrCancel);
  } catch (const EDatabaseError& error) {
    // The change is dropped and the dialog stays open for another try.
    DataModule1->UserTable->Cancel();
    Tell(error.what());
  }
}

void TCheckPasswordForm::OkBtnClick(TObject*) {
  if (DataModule1->PasswordIs(PasswordEdit->Text())) return SetModalResult(mrOk);
  PasswordEdit->SetText("");
  PasswordEdit->SetFocus();
  Tell(txWrongPassword);
  if (++attempts_ == 3) SetModalResult(mrCancel);
}

bool CheckUserPassword() {
  if (!DataModule1->UserTableWantPassword->AsBoolean()) return true;
  if (!DataModule1->HasPassword()) {
    // The number is kept before the dialog opens, since the row may be gone or the cursor
    // elsewhere afterwards. The answer does not depend on whether a password was chosen: Escape
    // there opens the book too.
    const int user = static_cast<int>(DataModule1->UserTableUserNum->AsInteger());
    TEnterNewPasswordForm::Execute();
    return DataModule1->FindUser(user);  // another copy of the program may have deleted the user
  }
  const TOwned<TCheckPasswordForm> form(New<TCheckPasswordForm>(nullptr));
  return form->ShowModal() == mrOk;
}
