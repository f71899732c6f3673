#include "controls/services/index_search.h"

#include "controls/services/properties_by_name.h"
#include "platform/data/dataset.h"
#include "platform/data/defs.h"

namespace {

// The index in force: the one for IndexFieldNames, else the one that IndexName says, else the primary one. Null: none.
const TIndexDef* CurrentIndex(TDataSet& dataset, TIndexDefs& defs) {
  const std::string fields = GetStrPropertyByName(&dataset, "IndexFieldNames");
  if (!fields.empty()) return defs.GetIndexForFields(fields, false);
  const std::string name = GetStrPropertyByName(&dataset, "IndexName");
  for (const TIndexDef& def : defs)
    if (name.empty() ? def.Options.Has(ixPrimary) : SameText(def.Name, name)) return &def;
  return nullptr;
}

}  // namespace

bool FieldsMapToIndex(TDataSet& dataset, std::string_view field_names, bool case_sensitive) {
  auto* defs = GetObjectPropertyByName<TIndexDefs>(&dataset, "IndexDefs");
  if (!defs) return false;
  defs->Update();
  const TIndexDef* index = CurrentIndex(dataset, *defs);
  if (!index) return false;
  const std::vector<std::string_view> wanted = SplitNames(field_names), has = SplitNames(index->Fields);
  if (wanted.empty() || wanted.size() > has.size() || !std::equal(wanted.begin(), wanted.end(), has.begin(), SameText))
    return false;
  const bool letters = std::any_of(wanted.begin(), wanted.end(), [&](std::string_view name) {
    const TField* field = dataset.FindField(name);
    return field && field->DataType() == ftString;
  });
  return !letters || index->Options.Has(ixCaseInsensitive) != case_sensitive;
}

void SetIndexForFields(TDataSet& dataset, std::string_view field_names) {
  auto* defs = GetObjectPropertyByName<TIndexDefs>(&dataset, "IndexDefs");
  if (!defs) return;
  defs->Update();
  if (const TIndexDef* index = defs->GetIndexForFields(field_names, false))
    SetProperty(dataset, "IndexName", index->Name);
}
