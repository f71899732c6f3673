#include "app/shows/unsaved_visit.h"

#include <iomanip>
#include <limits>
#include <sstream>

#include "app/common/data_module.h"
#include "app/reports/report_form.h"

namespace {

TMemoryDataSet& TableOf(char table) {
  return *(table == 'R'   ? DataModule1->VisitResultsTable
           : table == 'C' ? DataModule1->VisitCostsTable
                          : DataModule1->VisitTable);
}

// User, date and show are those of the visit in any case.
bool IsWritten(const TField& field) {
  const std::string& name = field.FieldName();
  return field.FieldKind() == fkData && name != "UserNum" && name != "Date" && name != "ShowNum" && name != "AutoInc" &&
         name != "StoredNum";
}

TVisitRow CurrentRow(char table) {
  const TDataSet& rows = TableOf(table);
  TVisitRow row{table, 0, {}};
  if (table != 'V') row.Number = static_cast<int>(rows.FieldByName("StoredNum").AsInteger());
  for (const TField* field : rows.Fields())
    if (IsWritten(*field) && !field->IsNull()) row.Values[field->FieldName()] = field->Value();
  return row;
}

// --- The file --------------------------------------------------------------------------------------------------------

void Write(std::ostream& text, char when, const TVisitRows& rows) {
  for (const TVisitRow& row : rows) {
    text << when << ' ' << row.Table << ' ' << row.Number;
    for (const auto& [field, value] : row.Values) {
      text << ' ' << field << ' ';
      if (value.Kind() == TVariant::Text)
        text << std::quoted(value.AsString());
      else
        text << value.AsFloat();
    }
    text << '\n';
  }
}

TVariant ReadValue(std::istream& text) {
  if ((text >> std::ws).peek() == '"') {
    std::string value;
    text >> std::quoted(value);
    return value;
  }
  double value = 0;
  text >> value;
  return value;
}

bool Read(const std::string& file, TUnsavedVisit& visit) {
  std::istringstream text(file);
  text.imbue(std::locale::classic());
  visit = {};
  std::string word;
  int day = 0;
  if (!(text >> word >> day >> visit.ShowNum) || word != "Show") return false;
  text.get();
  std::getline(text, visit.Show);
  visit.Date = day;
  TVisitRow row;
  for (char when = 0; text >> when >> row.Table >> row.Number; row.Values.clear()) {
    while (text.peek() == ' ' && text >> word) row.Values[word] = ReadValue(text);
    (when == 'B' ? visit.Before : visit.After).push_back(row);
  }
  return text.eof();
}

// --- The changes -----------------------------------------------------------------------------------------------------

const TVisitRow* Find(const TVisitRows& rows, char table, int number) {
  for (const TVisitRow& row : rows)
    if (row.Table == table && row.Number == number) return &row;
  return nullptr;
}

void SetChanges(TDataSet& rows, const TVisitRow& before, const TVisitRow& after) {
  const auto value = [](const TVisitRow& row, const std::string& field) {
    const auto found = row.Values.find(field);
    return found == row.Values.end() ? TVariant() : found->second;
  };
  for (TField* field : rows.Fields())
    if (const TVariant was = value(before, field->FieldName()), now = value(after, field->FieldName());
        IsWritten(*field) && now != was && field->Value() == was)
      field->SetValue(now);
}

}  // namespace

TVisitRows WrittenRows() {
  TVisitRows all = {CurrentRow('V')};
  for (const char table : {'R', 'C'}) {
    TDataSet& rows = TableOf(table);
    const TKeptPlace place(rows);
    for (rows.First(); !rows.Eof(); rows.Next()) all.push_back(CurrentRow(table));
  }
  return all;
}

TUnsavedFile KeepUnsavedVisit(std::int64_t user_num, const TUnsavedVisit& visit) {
  std::ostringstream text;
  text.imbue(std::locale::classic());
  text << std::setprecision(std::numeric_limits<double>::max_digits10);
  text << "Show " << static_cast<int>(visit.Date) << ' ' << visit.ShowNum << ' ' << visit.Show << '\n';
  Write(text, 'B', visit.Before);
  Write(text, 'A', visit.After);
  return WriteUnsavedFile(user_num, visit.File, text.str());
}

std::optional<TUnsavedVisit> FindUnsavedVisit(std::int64_t user_num) {
  TUnsavedVisit visit;
  visit.File = FindUnsavedFile(user_num, [&](const std::string& text) { return Read(text, visit); });
  return visit.File ? std::optional(visit) : std::nullopt;
}

void RepeatChanges(const TUnsavedVisit& visit, bool is_new) {
  const auto before = [&](const TVisitRow& row) {
    return is_new || (row.Table != 'V' && row.Number == 0) ? nullptr : Find(visit.Before, row.Table, row.Number);
  };
  if (!is_new)
    for (const TVisitRow& row : visit.Before)
      if (row.Number > 0 && !Find(visit.After, row.Table, row.Number) &&
          TableOf(row.Table).Locate("StoredNum", {row.Number}) && CurrentRow(row.Table) == row)
        TableOf(row.Table).Delete();

  TVisitRows added = WrittenRows();  // by herself: in the last moment, or in another copy
  std::erase_if(added, [&](const TVisitRow& row) { return Find(visit.Before, row.Table, row.Number); });
  const auto is_added = [&](const TVisitRow& row) {
    return std::ranges::any_of(
        added, [&](const TVisitRow& one) { return one.Table == row.Table && one.Values == row.Values; });
  };
  for (const TVisitRow& row : visit.After) {
    TDataSet& rows = TableOf(row.Table);
    const TVisitRow* old = before(row);
    if (old ? *old == row : is_added(row)) continue;
    const bool found = row.Table == 'V' || (old && rows.Locate("StoredNum", {row.Number}));
    if (row.Table != 'V') {
      if (found)
        rows.Edit();
      else
        rows.Append();
    }
    SetChanges(rows, found && old ? *old : CurrentRow(row.Table), row);
    if (row.Table != 'V') rows.Post();  // the visit's own row stays in edit state
  }
}
