// Whatever a copy of the program changes or deletes is the row that it has shown.
#include <algorithm>

#include "app/book/book.h"
#include "app/book/texts.h"
#include "platform/core/meanwhile.h"
#include "platform/core/resources.h"

// Looks a row up again before it is used, and throws EBookGone once another copy has removed it or
// changed what it shows. Users and visits are checked through FindUser, rows of shared lists
// through RereadListRow, after which EditListRow begins the edit. A change that comes later still
// surfaces in PostListRow. The lookups move the table's cursor, so whatever is needed of the old
// row is read first.
bool TBook::FindUser(int user_num) {
  bool found = false;
  InPlainWords([&] { found = UserTable->Locate("UserNum", {user_num}); });
  return found;
}

// Reads through a table of its own, so that the cursor of UserTable stays where it is.
std::map<int, std::string> TBook::Users() const {
  const TOwned<TEngineTable> table(new TEngineTable(nullptr));
  table->SetDatabaseName(UserTable->DatabaseName());
  table->SetTableName(UserTable->TableName());
  std::map<int, std::string> users;
  for (table->Open(); !table->Eof(); table->Next())
    users.emplace(table->FieldByName("UserNum").AsInteger(), table->FieldByName("User").AsString());
  return users;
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
  // Ends the edit of her row also when Post throws, and before `quiet` enables the controls again.
  struct TCancel {
    TDataSet& Users;
    ~TCancel() { Users.Cancel(); }
  } const cancel{*UserTable};
  table.Post();
}

void TBook::RereadVisit() {
  RereadUser();
  // Read before FindKey moves the cursor: if visit 7 was deleted and its day entered again as 9,
  // the key is found but the number differs.
  const std::int64_t show = UserShowTableShowNum->AsInteger();
  if (UserShowTable->FindKey(UserShowTable->FieldValues("UserNum;Date")) && UserShowTableShowNum->AsInteger() == show)
    return;
  UserShowTable->Refresh();
  ResultsTable->Refresh();
  throw EBookGone(LoadStr(txVisitGone));
}

namespace {

void EditUnlocked(TmeEngineTable& list) {
  TSessionSettings& settings = GetDefaultSession().Session().Settings;
  const TMeanwhile optimistic(settings.LockProtocol, lpOptimistic);
  list.Edit();
}

// What riders write there. How often a row is used is changed by the visits of others all the time, and that is no
// reason to refuse a name.
std::vector<TField*> WrittenFields(const TDataSet& list) {
  std::vector<TField*> fields = list.Fields();
  std::erase_if(fields,
                [](const TField* field) { return field->DataType() == ftAutoInc || field->FieldName() == "UsedNum"; });
  return fields;
}

}  // namespace

void TBook::EditListRow(TmeEngineTable& list) {
  RereadListRow(list);
  EditUnlocked(list);
}

void TBook::PostListRow(TmeEngineTable& list) {
  try {
    return list.Post();
  } catch (const EBookGone&) {
    if (list.State() != dsEdit) throw;
  }
  const TControlsDisabled quiet(list);
  const std::vector<TField*> fields = WrittenFields(list);
  const TField& number = *list.Fields()[1];
  // Number, typed and old values are copied before Cancel discards the edit.
  const TVariant row = number.Value();
  TVariants typed, before;
  for (const TField* field : fields) typed.push_back(field->Value()), before.push_back(field->OldValue());
  list.Cancel();
  const bool there = list.Locate(number.FieldName(), {row});
  const auto is_same = [](const TField* field, const TVariant& value) { return field->Value() == value; };
  // If only UsedNum went from 3 to 4, the row is still the same and gets posted. Otherwise the
  // typed values wait, unposted, in the reopened row, or in a new one if it was deleted, and the
  // caller learns of it by the exception.
  const bool same = there && std::ranges::equal(fields, before, is_same);
  there ? EditUnlocked(list) : list.Insert();
  for (std::size_t i = 0; i < fields.size(); ++i) fields[i]->SetValue(typed[i]);
  if (!same) throw EBookGone(LoadStr(txRowChanged));
  list.Post();
}

void TBook::RereadListRow(TmeEngineTable& list) {
  const TField &name = *list.Fields()[0], &number = *list.Fields()[1];
  // A copy, because after Locate the field reads from the row found.
  const std::string shown = name.AsString();
  if (list.Locate(number.FieldName(), {number.Value()}) && name.AsString() == shown) return;
  list.Refresh();
  throw EBookGone(LoadStr(txRowChanged));
}
