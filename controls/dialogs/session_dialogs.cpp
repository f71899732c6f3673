#include "controls/dialogs/session_dialogs.h"

#include "platform/core/published.h"

PUBLISHED(TEnginePasswordDialog) {
  COMPONENTS(Edit, AddButton, RemoveButton, RemoveAllButton, OKButton, CancelButton);
  HANDLERS(EditChange, AddButtonClick, RemoveButtonClick, RemoveAllButtonClick, OKButtonClick);
}

PUBLISHED(TEngineLoginDialog) { COMPONENTS(UserName, Password, OKButton, CancelButton); }

namespace {

// Runs before main. Until then nobody is asked, for both functions are null.
[[maybe_unused]] const bool Ready = [] {
  ShowPasswordDialog = TEnginePasswordDialog::Execute;
  ShowLoginDialog = TEngineLoginDialog::Execute;
  return true;
}();

}  // namespace

// --- Passwords -------------------------------------------------------------------------------------------------------

bool TEnginePasswordDialog::Execute(TEngineSession& session) {
  const TOwned<TEnginePasswordDialog> form(New<TEnginePasswordDialog>(nullptr));
  form->session_ = &session;
  return form->ShowModal() == mrOk;
}

void TEnginePasswordDialog::EditChange(TObject*) {
  const bool typed = !Edit->Text().empty();
  AddButton->SetEnabled(typed);
  RemoveButton->SetEnabled(typed);
  OKButton->SetEnabled(typed || added_);
}

void TEnginePasswordDialog::Clear() {
  Edit->SetText("");
  Edit->SetFocus();
}

void TEnginePasswordDialog::AddButtonClick(TObject*) {
  session_->AddPassword(Edit->Text());
  added_ = true;
  Clear();
}

void TEnginePasswordDialog::RemoveButtonClick(TObject*) {
  session_->RemovePassword(Edit->Text());
  Clear();
}

void TEnginePasswordDialog::RemoveAllButtonClick(TObject*) {
  session_->RemoveAllPasswords();
  Edit->SetFocus();
}

void TEnginePasswordDialog::OKButtonClick(TObject*) { session_->AddPassword(Edit->Text()); }

// --- Login -----------------------------------------------------------------------------------------------------------

bool TEngineLoginDialog::Execute(std::string& user, std::string& password) {
  const TOwned<TEngineLoginDialog> form(New<TEngineLoginDialog>(nullptr));
  form->UserName->SetText(user);
  form->Password->SetText(password);
  if (!user.empty()) form->SetActiveControl(form->Password);
  if (form->ShowModal() != mrOk) return false;
  user = form->UserName->Text();
  password = form->Password->Text();
  return true;
}
