// What other rows refer to always has a row. Else the next new horse or rider would get the number of a lost one, and
// with it somebody's results or diary.
#include "app/book/rows.h"
#include "app/book/use_counters.h"

namespace {

// A number that a damaged disk has left, and nobody has typed: no window could show it or add it up.
bool IsNoise(const TField& field) {
  if (field.IsNull() || field.FieldKind() != fkData) return false;
  if (field.DataType() == ftInteger) return field.AsInteger() < 0 || field.AsInteger() > 2'000'000'000;
  return (field.DataType() == ftFloat || field.DataType() == ftCurrency) && !(std::abs(field.AsFloat()) < 1e12);
}

// A row that has lost its rider or its day, so that no window would show it, goes to a rider of its own, on a free day.
void Mend(TmeEngineTable& table) {
  constexpr int nobody = 1'000'000;
  TField &rider = table.FieldByName("UserNum"), *date = table.FindField("Date");
  const bool has_rider = rider.AsInteger() > 0 && !IsNoise(rider), has_day = !date || !date->IsNull();
  if (has_rider && has_day && std::ranges::none_of(table.Fields(), [](auto* field) { return IsNoise(*field); })) return;
  const TVariant owner = has_rider ? rider.Value() : TVariant(nobody);
  TDateTime day = date && has_day ? date->AsDateTime() : EncodeDate(1900, 1, 1);
  const auto is_taken = [&] {
    return !table.Lookup("UserNum;Date", {owner, TVariant::OfDate(day)}, "UserNum").empty();
  };
  while (date && !(has_rider && has_day) && is_taken()) ++day;
  table.Edit();
  for (TField* field : table.Fields())
    if (IsNoise(*field)) field->Clear();
  rider.SetValue(owner);
  if (date) date->SetAsDateTime(day);
  table.Post();
}

// The show's number stands in a visit and in each of its results and costs. Where only one of the two names a show that
// there is, the other one is damaged.
void MendShow(TBook& book, TmeEngineTable& row) {
  const auto is_right = [&](const TmeEngineTable& table) {
    return book.ShowTable->FindKey({table.FieldByName("ShowNum").Value()});
  };
  TmeEngineTable& visit = *book.UserShowTable;
  if (is_right(row) == is_right(visit)) return;
  TmeEngineTable &wrong = is_right(row) ? visit : row, &right = is_right(row) ? row : visit;
  wrong.Edit();
  wrong.FieldByName("ShowNum").Assign(right.FieldByName("ShowNum"));
  wrong.Post();
}

}  // namespace

void TBook::RestoreReferences() {
  const std::vector<TmeEngineTable*> tables = TablesOfUsers();
  Change([&] {
    for (TmeEngineTable* table : tables) {
      table->CancelRange();
      ForEachRow(*table, [&] { Mend(*table); });
    }
    ShowTable->CancelRange();
    for (TmeEngineTable* table : {ResultsTable, UserCostsTable})
      ForEachRow(*table, [&] {
        const TVariants visit = table->FieldValues("UserNum;Date;ShowNum");
        if (UserShowTable->FindKey({visit[0], visit[1]})) return MendShow(*this, *table);
        UserShowTable->Append();
        UserShowTable->SetFieldValues("UserNum;Date;ShowNum;OneJudgePerClass", {visit[0], visit[1], visit[2], true});
        UserShowTable->Post();
      });
    TUseChanges uses;
    for (TmeEngineTable* table : tables) ForEachRow(*table, [&] { uses.AddRow(*table, 1); });
    restored_names_ |= uses.Restore(*this);
  });
}
