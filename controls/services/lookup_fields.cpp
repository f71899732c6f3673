#include "controls/services/lookup_fields.h"

#include <algorithm>

#include "controls/services/properties_by_name.h"
#include "platform/core/text.h"

namespace {

constexpr std::size_t MostLinks = 6;

std::vector<std::string> Parts(const std::string& text) {
  const auto parts = Split(text, ';');
  return {parts.begin(), parts.end()};
}

// Of a calculated field; nothing when its lines are not whole.
std::optional<TwwLookupLine> FindLine(const TField& field) {
  if (!field.DataSet()) return {};
  for (const TwwLookupLine& line : GetLookupLines(*field.DataSet()))
    if (SameText(line.Field, field.FieldName()))
      return line.Whole && AreLinkPairs(line.Links) ? std::optional(line) : std::nullopt;
  return {};
}

}  // namespace

TwwLookupLine::TwwLookupLine(const std::string& field_line, const std::string& link_line) {
  std::vector<std::string> parts = Parts(field_line);
  Whole = parts.size() >= 5;
  if (!Whole) parts.resize(5);
  ShortName = parts.size() >= 6 && parts.back() == "N";
  Field = parts[0];
  DatabaseName = parts[1];
  std::ranges::replace(DatabaseName, '/', '\\');  // as a dataset keeps a folder
  TableName = ShortName ? TableNameWithoutExtension(parts[2]) : parts[2];
  ResultField = parts[3];
  for (std::size_t i = 5; i + 1 < parts.size(); ++i) IndexFields += (i == 5 ? "" : ";") + parts[i];
  if (parts.size() <= 6) (parts.size() == 6 ? IndexFields : IndexName) = parts[4];
  if (!link_line.empty()) Links = Parts(link_line);
}

bool TwwLookupLine::Names(const TDataSet& table) const {
  const std::string name = GetTableNameProperty(&table);
  return GetDatabaseNameProperty(&table) == DatabaseName &&
         (ShortName ? TableNameWithoutExtension(name) : name) == TableName;
}

std::vector<TwwLookupLine> GetLookupLines(const TDataSet& dataset) {
  const auto* fields = GetLookupFieldsProperty(&dataset);
  const auto* links = GetLookupLinksProperty(&dataset);
  std::vector<TwwLookupLine> lines;
  for (int i = 0; fields && links && i < fields->Count(); ++i)
    lines.emplace_back(fields->Get(i), i < links->Count() ? links->Get(i) : std::string());
  return lines;
}

bool AreLinkPairs(const std::vector<std::string>& links) {
  return !links.empty() && links.size() % 2 == 0 && links.size() <= 2 * MostLinks;
}

std::string TableNameWithoutExtension(std::string_view name) { return std::string(name.substr(0, name.find('.'))); }

void PruneLookupLists(TDataSet& dataset) {
  const auto prune = [&](TStrings* lines, TStrings* in_step) {
    for (int i = lines ? lines->Count() - 1 : -1; i >= 0; --i) {
      if (i >= lines->Count() || dataset.FindField(Split(lines->Get(i), ';')[0])) continue;
      lines->Delete(i);
      if (in_step && i < in_step->Count()) in_step->Delete(i);
    }
  };
  prune(GetLookupFieldsProperty(&dataset), GetLookupLinksProperty(&dataset));
  prune(GetControlTypeProperty(&dataset), nullptr);
}

TwwLookupLinks GetLookupLinksForField(const TField& field) {
  if (field.Lookup()) return {Parts(field.KeyFields()), Parts(field.LookupKeyFields()), field.LookupResultField()};
  const std::optional<TwwLookupLine> line = FindLine(field);
  if (!line) return {};
  TwwLookupLinks links;
  for (std::size_t i = 0; i < line->Links.size(); i += 2) {
    links.Fields.push_back(line->Links[i]);
    links.Keys.push_back(line->Links[i + 1]);
  }
  links.ResultField = line->ResultField;
  return links;
}

TVariant FindLookupFieldValue(const TField& field) {
  const std::optional<TwwLookupLine> line = FindLine(field);
  if (!line) return {};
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
    if (!table || table->State() != dsBrowse || !line->Names(*table)) continue;
    const TVariants found = table->Lookup(keys, values, links.ResultField);
    return found.empty() ? TVariant() : found[0];
  }
  return {};
}
