#include "controls/datasets/lookup_tables.h"

#include <map>

#include "controls/datasets/table.h"
#include "platform/core/meanwhile.h"

namespace {

// `texts` are those of the dataset's own fields among the links.
bool FindByTexts(TwwTable& table, const std::vector<std::string>& links, const std::vector<std::string>& texts) {
  if (table.IndexFields().empty()) return table.SearchFieldValue(texts[0], links[1], mtExactMatch, false);
  return AreLinkPairs(links) && table.FindKeyValues(texts);
}

// Hides the calculated field when it cannot have a value.
bool CheckLinks(TDataSet& dataset, const TwwLookupLine& line) {
  for (std::size_t i = 0; i < line.Links.size(); i += 2) {
    if (dataset.FindField(line.Links[i])) continue;
    if (TField* field = dataset.FindField(line.Field)) field->SetVisible(false);
    return false;
  }
  return true;
}

}  // namespace

bool FindLookupRecordByLinks(TwwTable& table, const TDataSet& dataset, const std::vector<std::string>& links) {
  std::vector<std::string> texts;
  for (std::size_t i = 0; i + 1 < links.size(); i += 2) texts.push_back(dataset.FieldByName(links[i]).AsString());
  return !texts.empty() && FindByTexts(table, links, texts);
}

bool FindLookupRecordByParams(TDataSet& table, const std::vector<std::string>& links, const TwwParamGetter& getter) {
  if (!AreLinkPairs(links)) return false;
  std::string keys;
  std::vector<std::string> texts;
  TVariants values;
  for (std::size_t i = 0; i < links.size(); i += 2) {
    values.push_back(InvokeParamGetter(getter, links[i]).Value());
    texts.push_back(values.back().AsString());
    keys += (i == 0 ? "" : ";") + links[i + 1];
  }
  auto* ours = dynamic_cast<TwwTable*>(&table);
  const std::vector<std::string> order = ours ? ours->IndexFields() : std::vector<std::string>();
  // The table of a lookup field stands in whatever order its form gave it.
  if (ours && (order.empty() || SameText(order[0], links[1]))) return FindByTexts(*ours, links, texts);
  return table.Locate(keys, values);
}

bool FindLookupRecord(TDataSet& dataset, TwwTable& table, const std::string& field_name, std::string& link_field) {
  PruneLookupLists(dataset);
  for (const TwwLookupLine& line : GetLookupLines(dataset)) {
    if (!SameText(line.Field, field_name)) continue;
    if (SameText(TableNameWithoutExtension(line.TableName), TableNameWithoutExtension(table.TableName()))) {
      if (line.IndexFields.empty())
        table.SetIndexName(line.IndexName);
      else
        table.SelectIndexForLookup(line.IndexFields);
    }
    if (line.Links.empty() || !CheckLinks(dataset, line)) return false;
    link_field = line.Links[0];
    return FindLookupRecordByLinks(table, dataset, line.Links);
  }
  return false;
}

// --- TwwLookupTables -------------------------------------------------------------------------------------------------

void TwwLookupTables::Clear() {
  for (const TEntry& entry : std::exchange(tables_, {}))
    if (entry.Table) entry.Table->Free();
}

TwwTable* TwwLookupTables::OpenTable(const TwwLookupLine& line) {
  try {
    for (const TEntry& entry : tables_) {
      auto* table = static_cast<TwwTable*>(entry.Table.Get());
      if (!table || !line.Names(*table) || !std::ranges::equal(entry.Links, line.Links, SameText)) continue;
      table->Open();
      return table;
    }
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
  std::map<const TwwTable*, bool> found;  // one search serves all fields from the same record
  for (const TwwLookupLine& line : GetLookupLines(dataset_)) {
    TwwTable* table = OpenTable(line);
    if (!table) continue;
    if (!CheckLinks(dataset_, line)) return;
    if (!found.contains(table)) found[table] = FindLookupRecordByLinks(*table, dataset_, line.Links);
    TField& field = dataset_.FieldByName(line.Field);
    if (dynamic_cast<TBlobField*>(&field)) continue;  // it has no room; see FindLookupFieldValue
    const TField* result = found[table] ? &table->FieldByName(line.ResultField) : nullptr;
    field.SetText(!result ? "" : dynamic_cast<const TBlobField*>(result) ? result->AsString() : result->Text());
  }
}

TField* TwwLookupTables::FindLookupResultField(const TField& field, const TwwParamGetter& getter) {
  if (finding_) return nullptr;  // a link from a field that is looked up itself
  const TMeanwhile finding(finding_, true);
  const TwwLookupLinks links = GetLookupLinksForField(field);
  std::vector<std::string> pairs;
  for (std::size_t i = 0; i < std::min(links.Fields.size(), links.Keys.size()); ++i)
    pairs.insert(pairs.end(), {links.Fields[i], links.Keys[i]});

  TDataSet* table = field.Lookup() ? field.LookupDataSet() : nullptr;
  for (const TwwLookupLine& line : GetLookupLines(dataset_))
    if (!table && SameText(line.Field, field.FieldName())) table = OpenTable(line);
  const bool found = table && table->Active() && FindLookupRecordByParams(*table, pairs, getter);
  return found ? &table->FieldByName(links.ResultField) : nullptr;
}
