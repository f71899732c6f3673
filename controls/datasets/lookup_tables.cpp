/*
 * Finds the record of another table that belongs to a dataset's record, and brings its result into
 * calculated fields. CalcLookupFields walks the lookup lines, gets a table for each from OpenTable
 * and searches it by the texts of the link fields. FindLookupResultField takes the link values
 * from a getter instead and leaves the table on the record found. Tables stay open in `tables_`
 * and are shared, so every search moves a record position that others may be using.
 */
#include "controls/datasets/lookup_tables.h"

#include <map>

#include "controls/datasets/table.h"
#include "platform/core/meanwhile.h"

namespace {

// `texts` are those of the dataset's own fields among the links.
bool FindByTexts(TwwTable& table, const TwwLookupLinks& links, const std::vector<std::string>& texts) {
  // Without an index only the first link decides. With one, every text goes into the key, and
  // links that do not pair up find nothing.
  if (table.IndexFields().empty()) return table.SearchFieldValue(texts[0], links.Keys[0], mtExactMatch, false);
  return links.ArePairs() && table.FindKeyValues(texts);
}

// Hides the calculated field when it cannot have a value.
bool CheckLinks(TDataSet& dataset, const TwwLookupLine& line) {
  for (const std::string& name : line.Links.Fields) {
    if (dataset.FindField(name)) continue;
    if (TField* field = dataset.FindField(line.Field)) field->SetVisible(false);
    return false;
  }
  return true;
}

}  // namespace

bool FindLookupRecordByLinks(TwwTable& table, const TDataSet& dataset, const TwwLookupLinks& links) {
  if (links.Keys.empty()) return false;
  std::vector<std::string> texts;
  // FieldByName raises for a missing field, so callers that cannot be sure of the links run
  // CheckLinks first.
  for (const std::string& name : links.Fields) texts.push_back(dataset.FieldByName(name).AsString());
  return FindByTexts(table, links, texts);
}

bool FindLookupRecordByParams(TDataSet& table, const TwwLookupLinks& links, const TwwParamGetter& getter) {
  if (!links.ArePairs()) return false;
  std::vector<std::string> texts;
  TVariants values;
  for (const std::string& name : links.Fields) {
    // Both forms are kept: the texts serve a search by index, the values serve Locate.
    values.push_back(InvokeParamGetter(getter, name).Value());
    texts.push_back(values.back().AsString());
  }
  auto* ours = dynamic_cast<TwwTable*>(&table);
  // An index helps only if it begins with the first key. With a link to Number and a table ordered
  // by Name, the search falls to Locate.
  const std::vector<std::string> order = ours ? ours->IndexFields() : std::vector<std::string>();
  // The table of a lookup field stands in whatever order its form gave it.
  if (ours && (order.empty() || SameText(order[0], links.Keys[0]))) return FindByTexts(*ours, links, texts);
  return table.Locate(links.KeyNames(), values);
}

bool FindLookupRecord(TDataSet& dataset, TwwTable& table, const std::string& field_name, std::string& link_field) {
  PruneLookupLists(dataset);
  for (const TwwLookupLine& line : GetLookupLines(dataset)) {
    if (!SameText(line.Field, field_name)) continue;
    // The order is changed only on the table that the line names; another table is searched in the
    // order it has.
    if (SameText(TableNameWithoutExtension(line.TableName), TableNameWithoutExtension(table.TableName()))) {
      if (line.IndexFields.empty())
        table.SetIndexName(line.IndexName);
      else
        table.SelectIndexForLookup(line.IndexFields);
    }
    if (line.Links.Fields.empty() || !CheckLinks(dataset, line)) return false;
    // Set before the search, so the caller learns the link field even when no record is found.
    link_field = line.Links.Fields[0];
    return FindLookupRecordByLinks(table, dataset, line.Links);
  }
  return false;
}

// --- TwwLookupTables -------------------------------------------------------------------------------------------------

void TwwLookupTables::Clear() {
  // The list is emptied before the first table is freed, so nothing can reach a table through it
  // meanwhile.
  for (const TEntry& entry : std::exchange(tables_, {}))
    if (entry.Table) entry.Table->Free();
}

TwwTable* TwwLookupTables::OpenTable(const TwwLookupLine& line) {
  try {
    for (const TEntry& entry : tables_) {
      auto* table = static_cast<TwwTable*>(entry.Table.Get());
      // The links must agree as well. CalcLookupFields remembers one search for each table, which
      // would be wrong if lines with other links shared it.
      const bool same = std::ranges::equal(entry.Links.Fields, line.Links.Fields, SameText) &&
                        std::ranges::equal(entry.Links.Keys, line.Links.Keys, SameText);
      if (!table || !line.Names(*table) || !same) continue;
      table->Open();
      return table;
    }
    // Held here until it stands in the list, so a failure on the way, as in Open, does not leave a
    // half-prepared table behind.
    TOwned<TwwTable> table(new TwwTable(&dataset_));
    table->SetSessionName(dataset_.SessionName());
    table->SetDatabaseName(line.DatabaseName);
    table->SetTableName(line.TableName);
    table->SetReadOnly(true);
    table->SetIndexName(line.IndexFields.empty() ? line.IndexName : table->GetIndexNameForFields(line.IndexFields));
    table->Open();
    tables_.push_back({table.get(), line.Links});
    return table.release();
  } catch (const Exception&) {
    return nullptr;
  }
}

void TwwLookupTables::CalcLookupFields() {
  std::map<const TwwTable*, bool> found;  // one search serves all fields that come from the same record
  for (const TwwLookupLine& line : GetLookupLines(dataset_)) {
    TwwTable* table = OpenTable(line);
    if (!table) continue;
    if (!CheckLinks(dataset_, line)) return;
    if (!found.contains(table)) found[table] = FindLookupRecordByLinks(*table, dataset_, line.Links);
    TField& field = dataset_.FieldByName(line.Field);
    if (dynamic_cast<TBlobField*>(&field)) continue;  // which has no room in the record: see FindLookupFieldValue
    const TField* result = found[table] ? &table->FieldByName(line.Links.ResultField) : nullptr;
    // Without a record the field is emptied. A blob gives its content through AsString, where Text
    // could be a mere placeholder.
    field.SetText(!result ? "" : dynamic_cast<const TBlobField*>(result) ? result->AsString() : result->Text());
  }
}

TField* TwwLookupTables::FindLookupResultField(const TField& field, const TwwParamGetter& getter) {
  if (finding_) return nullptr;  // a link from a field that is looked up itself
  // The getter may ask for a field that is looked up itself and so lead back here; the flag ends
  // that circle with null.
  const TMeanwhile finding(finding_, true);
  const TwwLookupLinks links = GetLookupLinksForField(field);
  TDataSet* table = field.Lookup() ? field.LookupDataSet() : nullptr;
  // A lookup field brings its own dataset and skips the lines. Otherwise the first matching line
  // whose table opens is used.
  for (const TwwLookupLine& line : GetLookupLines(dataset_))
    if (!table && SameText(line.Field, field.FieldName())) table = OpenTable(line);
  const bool found = table && table->Active() && FindLookupRecordByParams(*table, links, getter);
  return found ? &table->FieldByName(links.ResultField) : nullptr;
}
