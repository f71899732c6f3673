// Whatever a copy of the program changes or deletes is the row that it has shown.
#include "app/book/book.h"
#include "app/book/texts.h"
#include "platform/core/resources.h"

bool TBook::FindUser(int user_num) {
  bool found = false;
  InPlainWords([&] { found = UserTable->Locate("UserNum", {user_num}); });
  return found;
}

void TBook::LoseUser() {
  CloseWindows(false);
  ReaderGone();
}

void TBook::RereadUser() {
  if (FindUser(UserNum())) return;
  LoseUser();
  throw EBookGone(LoadStr(txUserGone));
}

void TBook::PostUserRow(TDataSet& table) {
  const TControlsDisabled quiet(*UserTable);
  if (!FindUser(UserNum())) throw EBookGone(LoadStr(txUserGone));
  UserTable->Edit();  // which keeps her row as it is in all copies
  struct TCancel {
    TDataSet& Users;
    ~TCancel() { Users.Cancel(); }
  } const cancel{*UserTable};
  table.Post();
}

void TBook::RereadVisit() {
  RereadUser();
  const std::int64_t show = UserShowTableShowNum->AsInteger();
  if (UserShowTable->FindKey(UserShowTable->FieldValues("UserNum;Date")) && UserShowTableShowNum->AsInteger() == show)
    return;
  UserShowTable->Refresh();
  ResultsTable->Refresh();
  throw EBookGone(LoadStr(txVisitGone));
}

void TBook::RereadListRow(TmeEngineTable& list) {
  const TField &name = *list.Fields()[0], &number = *list.Fields()[1];
  const std::string shown = name.AsString();
  if (list.Locate(number.FieldName(), {number.Value()}) && name.AsString() == shown) return;
  list.Refresh();
  throw EBookGone(LoadStr(txRowChanged));
}
