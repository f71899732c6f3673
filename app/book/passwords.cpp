// The password of the current row of Users: kept as a salted hash; its letter case does not matter.
#include "app/book/quiet.h"
#include "app/book/texts.h"
#include "platform/core/password.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"

bool TBook::HasPassword() const { return !UserTablePasswordHash->IsNull(); }

bool TBook::PasswordIs(std::string_view password) const {
  return PasswordMatches(UpperCase(password), UserTablePasswordHash->AsString());
}

void TBook::SetPassword(std::string_view password, bool wanted) {
  CheckCanWrite();
  const std::string before = UserTablePasswordHash->AsString();
  Reread(*UserTable);
  if (UserTablePasswordHash->AsString() != before) throw EBookGone(LoadStr(txRowChanged));
  UserTable->Edit();
  UserTableWantPassword->SetAsBoolean(wanted);
  UserTablePassword->Clear();
  if (wanted && !password.empty())
    UserTablePasswordHash->SetAsString(HashPassword(UpperCase(password)));
  else
    UserTablePasswordHash->Clear();
  UserTable->Post();
}

bool TBook::TakeOffPassword(const std::string& user) {
  const TQuiet quiet(*this);
  const TPlace place = Place();
  // Who writes the name by hand may put blanks around it.
  const bool found = UserTable->FindKey({user}) || UserTable->FindKey({std::string(Trim(user))});
  try {
    if (found) SetPassword("", false);
  } catch (...) {
    UserTable->Cancel();
    Quietly([&] { GoTo(place); });
    throw;
  }
  GoTo(place);
  return found;
}
