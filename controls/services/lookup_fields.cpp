/*
 * Finds the value that a field shows from another table, and keeps the lists that describe such
 * fields in step with the dataset. A request goes from the field to its line, from the line to an
 * open table among the dataset's components, and from there to a Lookup by the linked keys. A
 * lookup field skips the line and brings its own table and links.
 */
#include "controls/services/lookup_fields.h"

#include <algorithm>

#include "controls/services/properties_by_name.h"
#include "platform/core/text.h"

namespace {

constexpr std::size_t MostLinks = 6;

std::vector<std::string> Copied(const std::vector<std::string_view>& parts) { return {parts.begin(), parts.end()}; }

// The lines of a calculated field; nothing when they are not whole.
std::optional<TwwLookupLine> FindLine(const TField& field) {
  if (!field.DataSet()) return {};
  // The first line with the field's name decides: if it is broken, a later line for the same field
  // is not tried.
  for (const TwwLookupLine& line : GetLookupLines(*field.DataSet()))
    if (SameText(line.Field, field.FieldName()))
      return line.Whole && line.Links.ArePairs() ? std::optional(line) : std::nullopt;
  return {};
}

// The other table, or null while none can be read without ending somebody's edit.
TDataSet* FindLookupTable(const TField& field) {
  const auto readable = [](const TDataSet* table) { return table && table->State() == dsBrowse; };
  if (field.Lookup()) return readable(field.LookupDataSet()) ? field.LookupDataSet() : nullptr;
  const std::optional<TwwLookupLine> line = FindLine(field);
  if (!line) return nullptr;
  // A line was found in the dataset's own lists, so DataSet() is not null here.
  for (TComponent* component : field.DataSet()->Components())
    if (auto* table = dynamic_cast<TDataSet*>(component); readable(table) && line->Names(*table)) return table;
  return nullptr;
}

}  // namespace

bool TwwLookupLinks::ArePairs() const {
  return !Keys.empty() && Keys.size() == Fields.size() && Keys.size() <= MostLinks;
}

std::string TwwLookupLinks::KeyNames() const {
  std::string names;
  for (const std::string& key : Keys) names += (names.empty() ? "" : ";") + key;
  return names;
}

TwwLookupLine::TwwLookupLine(const std::string& field_line, const std::string& link_line) {
  std::vector<std::string> parts = Copied(Split(field_line, ';'));
  Whole = parts.size() >= 5;
  // Gives a short line empty parts, so that the indexes 0 to 4 below exist; Whole stays false and
  // FindLine refuses the line.
  if (!Whole) parts.resize(5);
  ShortName = parts.size() >= 6 && parts.back() == "N";
  Field = parts[0];
  DatabaseName = parts[1];
  std::ranges::replace(DatabaseName, '/', '\\');  // as a dataset keeps a folder
  TableName = ShortName ? TableNameWithoutExtension(parts[2]) : parts[2];
  Links.ResultField = parts[3];
  // "F;D;T;R;;A;B;N" has eight parts, so i runs over 5 and 6 and gives "A;B". With six parts the
  // loop does not run and the fifth part is taken below.
  for (std::size_t i = 5; i + 1 < parts.size(); ++i) IndexFields += (i == 5 ? "" : ";") + parts[i];
  if (parts.size() <= 6) (parts.size() == 6 ? IndexFields : IndexName) = parts[4];
  if (link_line.empty()) return;
  // Names go to Fields and Keys in turn, as equal sizes mean that a new pair begins. "A;X;B"
  // leaves two fields and one key, which ArePairs refuses.
  for (const std::string_view name : Split(link_line, ';'))
    (Links.Fields.size() == Links.Keys.size() ? Links.Fields : Links.Keys).emplace_back(name);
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
  // A field line without a link line gets an empty one; its links are then no pairs.
  for (int i = 0; fields && links && i < fields->Count(); ++i)
    lines.emplace_back(fields->Get(i), i < links->Count() ? links->Get(i) : std::string());
  return lines;
}

std::string TableNameWithoutExtension(std::string_view name) { return std::string(name.substr(0, name.find('.'))); }

void PruneLookupLists(TDataSet& dataset) {
  const auto prune = [&](TStrings* lines, TStrings* in_step) {
    // Runs backwards, so that a deletion does not shift the lines still to be looked at. The same
    // index goes from both lists, since line i of one belongs to line i of the other.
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
  if (field.Lookup())
    return {Copied(SplitNames(field.KeyFields())), Copied(SplitNames(field.LookupKeyFields())),
            field.LookupResultField()};
  const std::optional<TwwLookupLine> line = FindLine(field);
  return line ? line->Links : TwwLookupLinks();
}

TVariant FindLookupFieldValue(const TField& field) {
  TDataSet* table = FindLookupTable(field);
  if (!table) return {};
  const TwwLookupLinks links = GetLookupLinksForField(field);
  TVariants values;
  for (const std::string& name : links.Fields) {
    const TField* own = field.DataSet()->FindField(name);
    if (!own) return {};
    values.push_back(own->Value());
  }
  // KeyNames and the values have the same order, so each value meets its own key.
  const TVariants found = table->Lookup(links.KeyNames(), values, links.ResultField);
  return found.empty() ? TVariant() : found[0];
}
