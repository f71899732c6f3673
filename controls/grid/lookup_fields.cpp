/*
 * Fetches the value of a field from another table. Lines of LookupFields and LookupLinks belong
 * together by index: one names the table and its result column, the other pairs the dataset's own
 * fields with key fields there. What cannot be resolved gives a null value.
 */
#include "controls/grid/lookup_fields.h"

#include "controls/grid/component_routines.h"
#include "platform/core/text.h"

namespace {

constexpr std::size_t most_links = 6;

bool IsTableOf(const TDataSet& table, const std::vector<std::string_view>& line) {
  // With a closing "N", names are compared up to their first dot, so "Horses" matches
  // "Horses.dat".
  const bool short_name = line.size() >= 6 && line.back() == "N";
  const std::string name = GetStrPropertyByName(&table, "TableName");
  return GetStrPropertyByName(&table, "DatabaseName") == line[1] &&
         (short_name ? Split(name, '.')[0] == Split(line[2], '.')[0] : name == line[2]);
}

}  // namespace

TVariant FindLookupFieldValue(const TField& field) {
  TDataSet* dataset = field.DataSet();
  const auto* fields = GetObjectPropertyByName<TStrings>(dataset, "LookupFields");
  const auto* links = GetObjectPropertyByName<TStrings>(dataset, "LookupLinks");
  for (int i = 0; fields && links && i < std::min(fields->Count(), links->Count()); ++i) {
    const auto line = Split(fields->Get(i), ';'), pairs = Split(links->Get(i), ';');
    if (line[0] != field.FieldName() || line.size() < 5) continue;
    if (pairs.size() < 2 || pairs.size() % 2 || pairs.size() > 2 * most_links) return {};
    std::string keys;
    TVariants values;
    for (std::size_t pair = 0; pair < pairs.size(); pair += 2) {
      const TField* own = dataset->FindField(pairs[pair]);
      if (!own) return {};
      values.push_back(own->Value());
      // Keys and values grow in step: "Num;Num;Show;Show" gives the keys "Num;Show" and two
      // values.
      keys += (keys.empty() ? "" : ";") + std::string(pairs[pair + 1]);
    }
    for (TComponent* component : dataset->Components()) {
      auto* table = dynamic_cast<TDataSet*>(component);
      if (!table || table->State() != dsBrowse || !IsTableOf(*table, line)) continue;
      const TVariants found = table->Lookup(keys, values, line[3]);
      return found.empty() ? TVariant() : found[0];
    }
    return {};
  }
  return {};
}
