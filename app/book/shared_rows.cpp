// Rows that another copy of the program may have changed since they were read.
#include "app/book/book.h"
#include "app/book/rows.h"
#include "app/book/texts.h"
#include "platform/core/resources.h"

// Merges a rider's edit with what another copy has written to the same row meanwhile. PostRow
// tries a plain Post first; if that throws EBookGone during an edit, PostOverOthers saves the
// typed and old values, finds the row again and lets WriteChanges combine them. Reread checks a
// row without writing. Values are matched to fields by position, so they must be gathered in the
// order that FieldsOf gives.
std::string FieldsOf(const TDataSet& row) {
  std::string names;
  for (const TField* field : row.Fields())
    if (field->FieldKind() == fkData && field->DataType() != ftAutoInc && field->FieldName() != "UsedNum")
      names += field->FieldName() + ";";
  // Drops the last semicolon, and so relies on at least one name having been added.
  names.pop_back();
  return names;
}

std::string NameOfRow(const TDataSet& row) {
  std::string name;
  for (const TField* field : row.Fields())
    if (field->Lookup() && !field->AsString().empty()) name += (name.empty() ? "" : ", ") + field->AsString();
  return name;
}

bool WriteChanges(TDataSet& row, TVariants& before, const TVariants& after) {
  const std::vector<TField*> fields = row.GetFieldList(FieldsOf(row));
  bool both = false;
  for (std::size_t i = 0; i < fields.size(); ++i) {
    if (after[i] == before[i]) continue;
    // Say 5 was read and 7 typed. If the table still has 5, or already 7, there is no conflict; if
    // it has 6, `before` becomes 6 and the result is false. The 7 is written in each case, and
    // fields not edited here keep what others wrote.
    if (const TVariant there = fields[i]->Value(); there != before[i] && there != after[i]) {
      before[i] = there;
      both = true;
    }
    fields[i]->SetValue(after[i]);
  }
  return !both;
}

bool TBook::FindUser(int user_num) {
  bool found = false;
  InPlainWords([&] { found = UserTable->Locate("UserNum", {user_num}); });
  return found;
}

void TBook::ReaderGone() {
  if (Window) Window->ReaderGone();
}

void TBook::Reread(TDataSet& table) {
  if (table.FindField("UserNum") && !FindUser(UserNum())) {
    ReaderGone();
    throw EBookGone(LoadStr(txUserGone));
  }
  // For the user's own table, finding the row was the whole check.
  if (&table == UserTable) return;
  const auto shown = [&] {
    std::string values;
    for (const TField* field : table.GetFieldList(FieldsOf(table)))
      if (field->DataType() != ftMemo) values += field->AsString() + '\n';
    return values;
  };
  const std::string before = shown();
  if (const TBookmark row = table.Bookmark(); table.BookmarkValid(row)) {
    table.GotoBookmark(row);
    if (shown() == before) return;
  }
  table.Refresh();
  throw EBookGone(LoadStr(txRowChanged));
}

namespace {

// The row has been changed or deleted in another copy of the program since it was read.
void PostOverOthers(TDataSet& table) {
  const TControlsDisabled quiet(table);
  const TField* number = nullptr;  // finds the row under any name
  for (const TField* field : table.Fields())
    if (field->DataType() == ftAutoInc) number = field;
  const TVariants key = {number ? number->Value() : TVariant()};
  const TBookmark place = table.Bookmark();
  TVariants typed, before;
  for (const TField* field : table.GetFieldList(FieldsOf(table))) {
    typed.push_back(field->Value());
    // With no old text to compare, a typed memo conflicts with any other text now in the table.
    before.push_back(field->DataType() == ftMemo ? TVariant() : field->OldValue());  // that text is gone
  }
  table.Cancel();
  const bool there = number ? table.Locate(number->FieldName(), key) : table.BookmarkValid(place);
  if (there) {
    if (!number) table.GotoBookmark(place);
    table.Edit();
  } else {
    table.Insert();
    // With nothing as the old values, WriteChanges also fills in the fields that were not edited,
    // which it would otherwise skip.
    before.assign(before.size(), {});
  }
  // WriteChanges stands first so that it runs for a new row too; on a throw the merged row stays
  // open and unposted.
  if (!WriteChanges(table, before, typed) || !there) throw EBookGone(LoadStr(txWrittenMeanwhile));
  table.Post();
}

}  // namespace

void TBook::PostRow(TDataSet& table) {
  // Alone in the book: another copy may be about to delete the user.
  WithBookLocked([&] {
    if (table.FindField("UserNum") && &table != UserTable &&
        UserTable->Lookup("UserNum", {table.FieldByName("UserNum").Value()}, "User").empty())
      throw EBookGone(LoadStr(txUserGone));
    try {
      return table.Post();
    } catch (const EBookGone&) {
      if (table.State() != dsEdit) throw;
    }
    PostOverOthers(table);
  });
}
