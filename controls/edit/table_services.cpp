/*
 * Finds the fields, keys and result field by which a field is looked up, from the field itself if
 * it is a lookup field, else from two string lists of its dataset whose lines belong together by
 * position.
 */
#include "controls/edit/table_services.h"

#include "controls/grid/component_routines.h"
#include "platform/core/text.h"

namespace {

std::vector<std::string> Names(std::string_view text) {
  std::vector<std::string> names;
  for (const std::string_view name : Split(text, ';')) names.emplace_back(name);
  return names;
}

}  // namespace

TwwLookupLinks GetLookupLinksForField(const TField& field) {
  if (field.Lookup()) return {Names(field.KeyFields()), Names(field.LookupKeyFields()), field.LookupResultField()};
  TwwLookupLinks links;
  const auto* fields = GetObjectPropertyByName<TStrings>(field.DataSet(), "LookupFields");
  const auto* pairs = GetObjectPropertyByName<TStrings>(field.DataSet(), "LookupLinks");
  // Without both lists the links stay empty; lines beyond the shorter list are ignored.
  for (int line = 0; fields && pairs && line < std::min(fields->Count(), pairs->Count()); ++line) {
    const std::vector<std::string> parts = Names((*fields)[line]), names = Names((*pairs)[line]);
    if (!SameText(parts[0], field.FieldName())) continue;
    if (parts.size() > 3) links.ResultField = parts[3];
    // Names alternate between field and key, and an odd last one is dropped: "a;b;c" links only a
    // to b.
    for (std::size_t i = 0; i + 1 < names.size(); i += 2) {
      links.Fields.push_back(names[i]);
      links.Keys.push_back(names[i + 1]);
    }
    break;
  }
  return links;
}
