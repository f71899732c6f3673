// A table's order by the names of fields, and searches in it for what people type.
#include "controls/datasets/table.h"
#include "controls/services/date_text.h"
#include "controls/services/field_texts.h"
#include "controls/services/index_search.h"
#include "controls/services/intl.h"
#include "db/values/collation.h"
#include "platform/data/data_source.h"
#include "platform/data/stored_value.h"
#include "platform/widgets/dialogs.h"

namespace {

// Not empty, because an empty index name stands for the primary index.
constexpr const char* NoIndex = "?";

bool HoldsText(const TField& field) { return field.DataType() == ftString || field.DataType() == ftFixedChar; }

// The text as a value of the field, in the form that is stored. Nothing when the field cannot hold it.
std::optional<TVariant> KeyValue(const TField& field, const std::string& text) {
  // A text passes unchanged, even one longer than the field; FindKeyValues checks the length
  // itself.
  if (HoldsText(field)) return text;
  // An empty text is a null value here, which is a key to search for and not a failure.
  if (text.empty()) return TVariant();
  const TFieldType type = field.DataType();
  // A round trip through the stored form gives the key the type and precision that a record's
  // value has, so that the two can be compared for equality.
  std::string stored(static_cast<std::size_t>(field.DataSize()), '\0');
  TVariant value = text;
  if (type == ftDate || type == ftTime || type == ftDateTime) {
    // A field of date and time also takes a date alone, which the second test lets through.
    if (type == ftDateTime && IsValidDateTimeText(text))
      value = TVariant::OfDate(TextToDateTimeOrZero(text));
    else if (type == ftTime ? IsValidTimeText(text) : IsValidDateText(text))
      value = TVariant::OfDate(type == ftTime ? TextToTimeOrZero(text) : TextToDateOrZero(text));
    else
      return {};
  } else if (!IsValidTextForField(field, text)) {
    return {};
  }
  try {
    StoreValue(type, field.Size(), value, stored.data());
  } catch (const EConvertError&) {
    return {};
  }
  return LoadValue(type, field.Size(), stored.data());
}

// The value found is the one searched for, or begins with the text. The table's language says which texts begin alike:
// where accents do not count, "e" may find an E with an accent first.
bool Matches(const TDataCursor& table, const TField& field, const std::string& text, const TVariant& value) {
  if (IsNumericFieldType(field.DataType()) || IsFloatField(field)) return field.Value() == value;
  if (text.empty()) return false;
  if (!HoldsText(field)) return LowerCase(field.AsString()).starts_with(LowerCase(text)) || field.Value() == value;
  // Only as many characters as the text has are compared, without regard to letter case: "st"
  // matches "Starlight".
  return CompareLocaleStrings(table.LanguageID(), table.SortID(), field.AsString(), true, static_cast<int>(text.size()),
                              text) == 0;
}

// The lowest key that begins so. A key drops a blank at its end, so the lowest character follows the blank.
TVariants LowestKey(TVariants key) {
  if (const std::string text = key.back().AsString(); text.ends_with(' ')) key.back() = text + '\1';
  return key;
}

}  // namespace

// --- Indexes ---------------------------------------------------------------------------------------------------------

const TIndexDef* TwwTable::FindIndexForFields(std::string_view fields, bool case_sensitive, bool exact_length) {
  RefreshIndexDefs();
  for (const TIndexDef& def : IndexDefs()) {
    if (!SameText(std::string_view(def.Fields).substr(0, fields.size()), fields)) continue;
    // "Horse" fits "Horse;Name" unless the length must be exact, and "Nam" does not fit "Name".
    // The texts agree up to here, so with different lengths the character read exists.
    const bool fits = def.Fields.size() == fields.size() || (!exact_length && def.Fields[fields.size()] == ';');
    if (fits && def.Options.Has(ixCaseInsensitive) != case_sensitive) return &def;
  }
  return nullptr;
}

std::string TwwTable::GetIndexNameForFields(std::string_view fields) {
  for (const bool exact : {true, false})
    for (const bool case_sensitive : {false, true})
      if (const TIndexDef* index = FindIndexForFields(fields, case_sensitive, exact)) return index->Name;
  return NoIndex;
}

std::string TwwTable::GetIndexNameForFieldsCase(std::string_view fields, bool case_sensitive) {
  for (const bool exact : {true, false})
    if (const TIndexDef* index = FindIndexForFields(fields, case_sensitive, exact)) return index->Name;
  return NoIndex;
}

std::string TwwTable::GetIndexFieldsOfIndex(const std::string& index_name) {
  RefreshIndexDefs();
  for (const TIndexDef& def : IndexDefs())
    if (def.Name == index_name || (index_name.empty() && def.Options.Has(ixPrimary))) return def.Fields;
  return {};
}

std::string TwwTable::GetFirstIndexFieldName() {
  // An order is set by fields or by an index's name; with neither, the empty name leads to the
  // primary index.
  const std::string fields = IndexFieldNames().empty() ? GetIndexFieldsOfIndex(IndexName()) : IndexFieldNames();
  return std::string(Split(fields, ';')[0]);
}

std::vector<std::string> TwwTable::IndexFields() const {
  if (IndexFieldCount() == 0) return {};
  const int index_no = Handle()->GetIndexNo();
  // An internal index counts as none: SearchIndex then tells the user, and FindKeyValues finds
  // nothing.
  if (index_no == 0 && Handle()->HasInternalPrimaryIndex()) return {};
  std::vector<std::string> names;
  for (int i = 0; i < IndexFieldCount(); ++i) {
    const int field_no = Handle()->GetIndexDesc(index_no).FieldNumbers[static_cast<std::size_t>(i)];
    names.emplace_back(Handle()->GetFieldDesc(field_no).Name);
  }
  return names;
}

void TwwTable::SelectIndexByName(const std::string& name) {
  RefreshIndexDefs();
  if (const int place = IndexDefs().IndexOf(name); place >= 0) SetIndexName(std::string(IndexDefs()[place].Name));
}

bool TwwTable::SelectIndexFor(std::string_view fields) {
  const std::string name = GetIndexNameForFields(fields);
  if (name == NoIndex) return false;
  // The order may have been set through IndexFieldNames. The index that those fields lead to is
  // then compared, and an index already in force is not set again.
  if (!SameText(name, IndexFieldNames().empty() ? IndexName() : GetIndexNameForFields(IndexFieldNames())))
    SelectIndexByName(name);
  return true;
}

bool TwwTable::SelectIndexForField(const std::string& name) {
  if (name.empty() || HasQuery()) return false;
  const std::vector<std::string> order = IndexFields();
  // Without a master an order that begins with the field is good enough and stays, whatever else
  // it contains.
  if (!MasterSource()) return (!order.empty() && SameText(order[0], name)) || SelectIndexFor(name);
  std::string fields;
  // The fields that link to the master are taken from the order in force, since the master may
  // call them otherwise. With the order "Horse", one master field and the name "Name", this asks
  // for "Horse;Name".
  for (std::size_t i = 0; i < std::min(SplitNames(MasterFields()).size(), order.size()); ++i) fields += order[i] + ';';
  return SelectIndexFor(fields + std::string(Split(name, ';')[0]));
}

bool TwwTable::SelectIndexForSelected(const TStrings& selected) {
  return selected.Count() > 0 && SelectIndexForField(std::string(Split(selected[0], '\t')[0]));
}

bool TwwTable::SelectIndexForLookup(const std::string& fields) {
  // With a master, SelectIndexForField would put the linking fields in front; here the fields are
  // to stand alone.
  return MasterSource() ? SelectIndexFor(fields) : SelectIndexForField(fields);
}

// --- Searches --------------------------------------------------------------------------------------------------------

bool TwwTable::SearchFieldValue(const std::string& value, const std::string& field_name, TwwLocateMatchType match,
                                bool case_sensitive) {
  return FindFieldValue(*this, value, field_name, match, case_sensitive);
}

bool TwwTable::SearchIndex(const std::string& text, int key_field_no) {
  const TBusy busy(this);
  if (IndexFields().empty()) {
    MessageDlg("Table " + Name() + ": Table index not found", mtWarning, {mrOk});
    return false;
  }
  const std::optional<TVariant> value = KeyValue(GetIndexField(key_field_no), text);
  if (!value) return false;
  if (narrow_search_ && key_field_no > 0 && IsEmpty()) CancelSearchRange();  // the fields before need a record
  TVariants key;
  // The fields before take their values from the current record, so the search stays in its group:
  // in an index on "Horse;Name" with a ride of horse 2, "tr" becomes the key {2, "tr"}.
  for (int i = 0; i < key_field_no; ++i) key.push_back(GetIndexField(i).Value());
  key.push_back(*value);

  if (narrow_search_)
    Narrow(key, GetIndexField(key_field_no));
  else
    GoNear(key, GetIndexField(key_field_no));
  if (IsEmpty()) return false;
  for (int i = 0; i < key_field_no; ++i)  // the nearest record may be the first of the next group
    if (GetIndexField(i).Value().Compare(key[static_cast<std::size_t>(i)], true) != 0) return false;
  return Matches(*Handle(), GetIndexField(key_field_no), text, *value);
}

// FindNearest stops at the next record when nothing fits, while Locate leaves the dataset where it
// is. In both cases SearchIndex judges the record that is current afterwards.
void TwwTable::GoNear(const TVariants& key, const TField& field) {
  if (!GlobalIntl().UseLocateMethodForSearch())  // in a descending index "Star" comes before "St"
    return FindNearest(HoldsText(field) && RunsBackwards() ? HighestKey(key, field) : LowestKey(key));
  if (key.back().AsString().empty()) return First();
  // A null can only be among the fields before, since an empty last value has returned already.
  // The record stays.
  if (std::any_of(key.begin(), key.end(), [](const TVariant& value) { return value.IsNull(); })) return;
  const std::vector<std::string> order = IndexFields();
  std::string names = order[0];
  for (std::size_t i = 1; i < key.size(); ++i) names += ';' + order[i];
  TLocateOptions options{loPartialKey};
  if (FieldsMapToIndex(*this, names, false)) options += {loCaseInsensitive};
  Locate(names, key, options);
}

void TwwTable::Narrow(const TVariants& key, const TField& field) {
  const TBusyCursor hourglass;
  const TControlsDisabled quiet(*this);
  if (key.back().AsString().empty()) return CancelSearchRange();
  // Values that are no texts have no beginnings, so the range runs from the value on. With fields
  // before it the end key leaves out the last value: {2, 7} to {2} ends with the group of 2.
  if (!HoldsText(field)) return key.size() == 1 ? SetRangeFromKeys(key) : SetRange(key, {key.begin(), key.end() - 1});
  const TVariants highest = HighestKey(key, field), lowest = LowestKey(key);
  // In a descending index the highest key comes first, so it has to start the range.
  RunsBackwards() ? SetRange(highest, lowest) : SetRange(lowest, highest);
}

bool TwwTable::RunsBackwards() const { return Handle()->GetIndexDesc(Handle()->GetIndexNo()).Descending; }

// The highest of all keys whose last value, a text of that field, begins as this one's does.
TVariants TwwTable::HighestKey(TVariants key, const TField& field) {
  std::string text = key.back().AsString();
  // "st" in a field of ten characters gets eight more; a text longer than the field is not cut.
  text.resize(std::max(text.size(), static_cast<std::size_t>(field.Size())), UpperChar());
  key.back() = text;
  return key;
}

// The last character in the table's order. Code 255 itself is a letter: a language has it beside "y".
char TwwTable::UpperChar() {
  char last = static_cast<char>(upper_char_);
  if (upper_char_ != 255) return last;
  const bool any_case = Handle()->GetIndexDesc(Handle()->GetIndexNo()).CaseInsensitive;
  const auto language = static_cast<std::uint16_t>(Handle()->GetLanguageID());
  const auto sort = static_cast<std::uint16_t>(Handle()->GetSortID());
  // Each character that sorts behind the last one found takes its place, so the highest of the
  // table's language remains. Letter case counts as it does in the index.
  for (int code = ' '; code < 255; ++code) {
    const char other = static_cast<char>(code);
    if (CompareLocaleStrings(language, sort, {&other, 1}, any_case, 0, {&last, 1}) > 0) last = other;
  }
  return last;
}

bool TwwTable::IsCurrentKey(const std::vector<std::string>& values) {
  for (std::size_t i = 0; i < values.size(); ++i)
    if (!SameText(GetIndexField(static_cast<int>(i)).AsString(), values[i])) return false;
  // Asked as well because the fields of an empty dataset read as empty texts, which empty values
  // would match.
  return !IsEmpty();
}

bool TwwTable::FindKeyValues(const std::vector<std::string>& values) {
  const TBusy busy(this);
  const std::size_t fields = IndexFields().size();
  if (fields == 0 || values.empty()) return false;
  if (values.size() > fields) {
    MessageDlg("Table " + Name() + ": FindKey has too many lookup values for index " + IndexName(), mtWarning, {mrOk});
    return false;
  }
  if (narrow_search_) CancelSearchRange();
  if (IsCurrentKey(values)) {
    // While the record is edited or inserted it is neither read again nor left, so that what has
    // been typed stays.
    if (State() != dsBrowse) return true;
    Resync({});  // another dataset may have changed it since it was read
    if (IsCurrentKey(values)) return true;
  }
  TVariants key;
  for (const std::string& text : values) {
    const TField& field = GetIndexField(static_cast<int>(key.size()));
    const std::optional<TVariant> value = KeyValue(field, text);
    if (!value || (HoldsText(field) && std::ssize(text) > field.Size())) return false;
    key.push_back(*value);
  }
  return FindKey(key);
}

// --- Ranges ----------------------------------------------------------------------------------------------------------

void TwwTable::SetRangeFromKeys(const TVariants& values) {
  const TBusy busy(this);
  CheckBrowseMode();
  SetKeyFields(kiRangeStart, values);
  // The end key has no values, which leaves the range open behind the start.
  InitKeyBuffer(kiRangeEnd);
  if (ApplyCursorRange()) First();
}

void TwwTable::SetRangeStartFromRecord(const TDataSet& source) {
  if (&source == this) return;
  const TBusyCursor hourglass;
  TVariants key;
  // FieldByName raises when the source lacks a field of the index; the range is unchanged then.
  for (const std::string& name : IndexFields()) key.push_back(source.FieldByName(name).Value());
  SetRangeFromKeys(key);
}

// Empty when there is no master source, no dataset behind it or a closed one; CancelSearchRange
// takes this for no master.
TVariants TwwTable::MasterValues() const {
  const TDataSet* master = MasterSource() ? MasterSource()->DataSet() : nullptr;
  return master && master->Active() ? master->FieldValues(MasterFields()) : TVariants();
}

void TwwTable::CancelSearchRange() {
  const TVariants master = MasterValues();
  if (master.empty()) return CancelRange();
  const TBusy busy(this);
  const TControlsDisabled quiet(*this);
  CheckBrowseMode();
  // Setting the range moves to its first record, so the place is kept and restored if the record
  // is still there.
  const TBookmark place = Bookmark();
  SetRange(master, master);
  if (BookmarkValid(place)) GotoBookmark(place);
}
