#include "controls/services/lookup_fields.h"

#include "controls/services/properties_by_name.h"
#include "platform/core/text.h"

namespace {

constexpr std::size_t most_links = 6;

// The parts of the two lines for a calculated field; none when there are no whole ones.
struct TLines {
  std::vector<std::string> Table, Links;
};

std::vector<std::string> Names(const std::string& text) {
  const auto names = Split(text, ';');
  return {names.begin(), names.end()};
}

TLines FindLines(const TField& field) {
  const auto* fields = GetObjectPropertyByName<TStrings>(field.DataSet(), "LookupFields");
  const auto* links = GetObjectPropertyByName<TStrings>(field.DataSet(), "LookupLinks");
  for (int i = 0; fields && links && i < std::min(fields->Count(), links->Count()); ++i) {
    TLines lines{Names(fields->Get(i)), Names(links->Get(i))};
    if (!SameText(lines.Table[0], field.FieldName())) continue;
    const std::size_t count = lines.Links.size();
    return lines.Table.size() < 5 || count < 2 || count % 2 || count > 2 * most_links ? TLines() : lines;
  }
  return {};
}

bool IsTableOf(const TDataSet& table, const std::vector<std::string>& line) {
  const bool short_name = line.size() >= 6 && line.back() == "N";
  const std::string name = GetStrPropertyByName(&table, "TableName");
  return GetStrPropertyByName(&table, "DatabaseName") == line[1] &&
         (short_name ? Split(name, '.')[0] == Split(line[2], '.')[0] : name == line[2]);
}

}  // namespace

TwwLookupLinks GetLookupLinksForField(const TField& field) {
  if (field.Lookup()) return {Names(field.KeyFields()), Names(field.LookupKeyFields()), field.LookupResultField()};
  const TLines lines = FindLines(field);
  TwwLookupLinks links;
  for (std::size_t i = 0; i < lines.Links.size(); i += 2) {
    links.Fields.push_back(lines.Links[i]);
    links.Keys.push_back(lines.Links[i + 1]);
  }
  if (!lines.Table.empty()) links.ResultField = lines.Table[3];
  return links;
}

TVariant FindLookupFieldValue(const TField& field) {
  const TLines lines = FindLines(field);
  if (lines.Table.empty()) return {};
  TDataSet* dataset = field.DataSet();
  const TwwLookupLinks links = GetLookupLinksForField(field);
  std::string keys;
  TVariants values;
  for (std::size_t i = 0; i < links.Keys.size(); ++i) {
    const TField* own = dataset->FindField(links.Fields[i]);
    if (!own) return {};
    values.push_back(own->Value());
    keys += (i == 0 ? "" : ";") + links.Keys[i];
  }
  for (TComponent* component : dataset->Components()) {
    auto* table = dynamic_cast<TDataSet*>(component);
    if (!table || table->State() != dsBrowse || !IsTableOf(*table, lines.Table)) continue;
    const TVariants found = table->Lookup(keys, values, links.ResultField);
    return found.empty() ? TVariant() : found[0];
  }
  return {};
}
