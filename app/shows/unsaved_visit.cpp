#include "app/shows/unsaved_visit.h"

#include <set>

#include "app/common/data_module.h"
#include "app/common/unsaved_files.h"

namespace {

std::string SectionOf(const TDataSet& table, int row) { return table.Name() + " " + std::to_string(row); }

void ReadFields(const TMemIniFile& rows, const std::string& section, const TDataSet& table) {
  for (TField* field : table.Fields())
    if (field->FieldKind() == fkData) field->SetValue(ReadField(rows, section, *field));
}

}  // namespace

// Moves in no table, since a class or a cost may be open.
void WriteVisit(TMemIniFile& rows, const std::string& show) {
  rows.WriteString("Show", "Name", show);
  WriteRow(rows, "Visit", *DataModule1->VisitTable, [](const TField& field) { return field.Value(); });
  for (TMemoryDataSet* table : {DataModule1->VisitResultsTable, DataModule1->VisitCostsTable})
    for (int row = 0; row < table->RecordCount(); ++row)
      WriteRow(rows, SectionOf(*table, row), *table, [&](const TField& field) {
        return table->RecordAt(row)[static_cast<std::size_t>(field.FieldNo() - 1)];
      });
}

std::string ReadVisit(const TMemIniFile& rows) {
  const TDateTime date = rows.ReadFloat("Visit", "Date", 0);
  const int show_num = rows.ReadInteger("Visit", "ShowNum", 0);
  TmeEngineTable& visits = *DataModule1->UserShowTable;
  if (visits.Locate("Date", {TVariant::OfDate(date)}) && visits.FieldByName("ShowNum").AsInteger() == show_num)
    DataModule1->ChangeVisit();
  else
    DataModule1->NewVisit(date, show_num);
  ReadFields(rows, "Visit", *DataModule1->VisitTable);
  for (TMemoryDataSet* table : {DataModule1->VisitResultsTable, DataModule1->VisitCostsTable}) {
    TField& stored_num = table->FieldByName("StoredNum");
    std::set<std::int64_t> stored;  // another copy of the program may have deleted some
    for (; !table->IsEmpty(); table->Delete()) stored.insert(stored_num.AsInteger());
    for (int row = 0; rows.SectionExists(SectionOf(*table, row)); ++row) {
      table->Append();
      ReadFields(rows, SectionOf(*table, row), *table);
      if (!stored.contains(stored_num.AsInteger())) stored_num.Clear();
      table->Post();
    }
  }
  return rows.ReadString("Show", "Name", "");
}
