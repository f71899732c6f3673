#include "app/shows/unsaved_visit.h"

#include <algorithm>

#include "app/book/rows.h"
#include "app/common/data_module.h"
#include "app/common/unsaved_files.h"

namespace {

std::string SectionOf(const TDataSet& table, int row) { return table.Name() + " " + std::to_string(row); }
std::string SectionBefore(const TDataSet& table, int row) { return table.Name() + " before " + std::to_string(row); }

void ReadFields(const TMemIniFile& rows, const std::string& section, const TDataSet& table) {
  for (TField* field : table.Fields())
    if (field->FieldKind() == fkData) field->SetValue(ReadField(rows, section, *field));
}

void WriteBefore(TMemIniFile& rows, const std::string& section, const TDataSet& table, const std::string& names,
                 const TVariants& values) {
  const std::vector<TField*> fields = table.GetFieldList(names);
  WriteRow(rows, section, table, [&](const TField& field) {
    const auto found = std::ranges::find(fields, &field);
    return found == fields.end() ? TVariant() : values[static_cast<std::size_t>(found - fields.begin())];
  });
}

// A table of the visit in memory, the one that it is stored in, and what was there when the visit was opened.
struct TPart {
  TMemoryDataSet& Table;
  std::string Names;
  std::map<int, TVariants>& Before;
};

std::vector<TPart> Parts() {
  TDataModule1& book = *DataModule1;
  return {{*book.VisitResultsTable, FieldsOf(*book.ResultsTable), book.VisitBefore.Results},
          {*book.VisitCostsTable, FieldsOf(*book.UserCostsTable), book.VisitBefore.Costs}};
}

}  // namespace

// Moves in no table, since a class or a cost may be open.
void WriteVisit(TMemIniFile& rows, const std::string& show) {
  const TDataModule1& book = *DataModule1;
  rows.WriteString("Show", "Name", show);
  if (!book.EditingNewVisit())
    WriteBefore(rows, "Visit before", *book.VisitTable, FieldsOf(*book.UserShowTable), book.VisitBefore.Visit);
  WriteRow(rows, "Visit", *book.VisitTable, [](const TField& field) { return field.Value(); });
  for (const TPart& part : Parts()) {
    int before = 0;
    for (const auto& [number, values] : part.Before) {
      const std::string section = SectionBefore(part.Table, before++);
      WriteBefore(rows, section, part.Table, part.Names, values);
      rows.WriteInteger(section, "StoredNum", number);
    }
    for (int row = 0; row < part.Table.RecordCount(); ++row)
      WriteRow(rows, SectionOf(part.Table, row), part.Table, [&](const TField& field) {
        return part.Table.RecordAt(row)[static_cast<std::size_t>(field.FieldNo() - 1)];
      });
  }
}

std::string ReadVisit(const TMemIniFile& rows) {
  TDataModule1& book = *DataModule1;
  const TDateTime date = rows.ReadFloat("Visit", "Date", 0);
  const int show_num = rows.ReadInteger("Visit", "ShowNum", 0);
  TmeEngineTable& visits = *book.UserShowTable;
  if (rows.SectionExists("Visit before") && visits.Locate("Date", {TVariant::OfDate(date)}) &&
      visits.FieldByName("ShowNum").AsInteger() == show_num)
    book.ChangeVisit();
  else
    book.NewVisit(date, show_num);
  ReadFields(rows, "Visit before", *book.VisitTable);
  book.VisitBefore.Visit = book.VisitTable->FieldValues(FieldsOf(visits));
  ReadFields(rows, "Visit", *book.VisitTable);
  for (const TPart& part : Parts()) {
    TMemoryDataSet& table = part.Table;
    while (!table.IsEmpty()) table.Delete();
    part.Before.clear();
    for (int row = 0; rows.SectionExists(SectionBefore(table, row)); ++row) {
      table.Append();
      ReadFields(rows, SectionBefore(table, row), table);
      part.Before[NumberOf(table, "StoredNum")] = table.FieldValues(part.Names);
      table.Cancel();
    }
    for (int row = 0; rows.SectionExists(SectionOf(table, row)); ++row) {
      table.Append();
      ReadFields(rows, SectionOf(table, row), table);
      table.Post();
    }
  }
  return rows.ReadString("Show", "Name", "");
}
