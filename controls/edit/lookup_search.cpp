#include "controls/edit/lookup_search.h"

#include <algorithm>

#include "controls/edit/lookup_combo.h"
#include "controls/services/field_texts.h"
#include "controls/services/index_search.h"
#include "controls/services/intl.h"
#include "controls/services/properties_by_name.h"
#include "controls/services/table_services.h"
#include "platform/core/text.h"

namespace {

// A query that can be edited finds quickly only by the order in which it stands; one for a master record never does.
bool IsQuickToLocate(TDataSet& table, const std::string& field, bool case_sensitive) {
  if (!GlobalIntl().UseLocateMethodForSearch()) return false;
  const bool live = table.InheritsFrom("TwwQuery") && GetOrdPropertyByName(&table, "RequestLive") && table.CanModify();
  return !live || (!table.GetDataSource() && FieldsMapToIndex(table, field, case_sensitive));
}

}  // namespace

// --- Tables with indexes ------------------------------------------------------------------------------------

// Null: the lookup table is searched like any other.
TwwTableServices* TwwLookupSearch::IndexedTable() const {
  if (combo_.OnPerformCustomSearch || !combo_.List().IsDataSetActive()) return nullptr;
  return dynamic_cast<TwwTableServices*>(combo_.LookupTable());
}

bool TwwLookupSearch::IsInOrderOf(const std::string& field) const {
  const TwwTableServices* table = IndexedTable();
  const std::vector<std::string> fields = table ? table->IndexFields() : std::vector<std::string>();
  return std::any_of(fields.begin(), fields.end(), [&](auto& name) { return SameText(name, field); });
}

bool TwwLookupSearch::FindByIndex(const std::string& value, const std::string& field, TwwLocateMatchType match) {
  TwwTableServices& table = *IndexedTable();
  std::vector<std::string> values;  // of the master's fields, which come first
  for (const std::string& name : table.IndexFields()) {
    if (SameText(name, field)) break;
    values.push_back(combo_.LookupTable()->FieldByName(name).AsString());
  }
  if (match == mtExactMatch) {
    values.push_back(value);
    return table.FindKeyValues(values);
  }
  if (table.SearchIndex(value, static_cast<int>(values.size()))) return true;
  ShowAllRecords();
  return false;
}

void TwwLookupSearch::ShowInOrder() {
  TwwTableServices* table = combo_.OrderByDisplay() ? IndexedTable() : nullptr;
  const TField* display = combo_.List().DisplayField();
  if (!table || !display) return;
  Unheard([&] { table->SelectIndexForField(display->FieldName()); });
}

void TwwLookupSearch::ShowAllRecords() {
  TwwTableServices* table = IndexedTable();
  if (!table || !table->NarrowSearch()) return;
  Unheard([&] { table->CancelSearchRange(); });
}

// --- Finding ------------------------------------------------------------------------------------------------

TwwLookupReading TwwLookupSearch::Read(const std::string& text, bool completes) {
  const TwwLookupReading nobody{combo_.value_.Record, false};
  if (text.empty()) {
    ShowAllRecords();
    return combo_.MayBeEmpty() ? TwwLookupReading{{}, true} : nobody;
  }
  TwwLookupRecord record;
  const bool found = FindName(text, record);
  if (!combo_.TakesAnyText()) return found ? TwwLookupReading{record, true} : nobody;
  if (found && (completes || SameText(record.Display, text))) return {record, true};
  return {{{text}, text}, !combo_.OnNotInList};  // the list only shows what is near
}

// The record of that name, or where the name may be unfinished, the first one that begins so.
bool TwwLookupSearch::FindName(const std::string& name, TwwLookupRecord& record) {
  if (!combo_.SeqSearchOptions().Has(ssoEnabled) && !combo_.OnPerformCustomSearch) return false;
  const bool unfinished = combo_.InList() || combo_.AutoDropDown() || combo_.ShowMatchText();
  const std::string field = combo_.DisplayFieldName();
  TwwDBLookupList& list = combo_.List();
  const auto find = [&](TwwLocateMatchType match) {
    const bool found = combo_.SearchLookupTable(name, field, match, false);
    if (found) record = list.ActiveRecord();
    return found;
  };
  if (SameText(name, combo_.value_.Record.Display)) {  // others may have the same name
    record = combo_.value_.Record;
    list.SetChosen(record);
    list.LocateLookupRecord();
  } else if (!find(unfinished ? mtPartialMatchStart : mtExactMatch)) {
    return false;
  }
  if (combo_.OnPerformCustomSearch) return true;
  // "Star" is Star, though Starlight may stand before it. In the order of the names it does not.
  if (unfinished && !SameText(name, record.Display) && !IsInOrderOf(field)) find(mtExactMatch);
  const bool in_other_letters = name != record.Display && SameText(name, record.Display);
  if (in_other_letters && FindAsWritten(name, field)) record = list.ActiveRecord();
  return true;
}

bool TwwLookupSearch::Find(const std::string& value, const std::string& field, TwwLocateMatchType match,
                           bool stored_key) {
  if (under_way_ || !combo_.LookupTable() || value.empty()) return false;
  const TMeanwhile under_way(under_way_, true);
  TDataSet& table = *combo_.LookupTable();
  const TField* searched = table.Active() ? table.FindField(field) : nullptr;
  TwwTableServices* indexed = IndexedTable();
  if (searched && !indexed && !table.IsEmpty() && searched->AsString() == value) return true;
  if (combo_.OnPerformCustomSearch) {
    bool found = false;
    combo_.DoPerformCustomSearch(field, value, stored_key, found);
    return found && UpperCase(TextOf(field)).find(UpperCase(value)) != std::string::npos;  // else it has not moved
  }
  if (!IsValidSearchTextForField(searched, value)) return false;
  bool found;
  if (indexed && (stored_key || combo_.OrderByDisplay()) && indexed->SelectIndexForField(field)) {
    found = FindByIndex(value, field, match);
  } else {
    const bool case_sensitive = combo_.SeqSearchOptions().Has(ssoCaseSensitive);
    found = LocateFieldValue(true, table, field, value, match, case_sensitive,
                             IsQuickToLocate(table, field, case_sensitive));
  }
  if (found && stored_key && TextOf(field) != value) FindAsWritten(value, field);
  return found;
}

// In just these letters: "AB" is not "ab" where the table has both.
bool TwwLookupSearch::FindAsWritten(const std::string& value, const std::string& field) {
  if (!combo_.List().IsDataSetActive()) return false;  // a handler has closed it
  const TMeanwhile under_way(under_way_, true);
  TDataSet& table = *combo_.LookupTable();
  return LocateFieldValue(true, table, field, value, mtExactMatch, true, IsQuickToLocate(table, field, true));
}

// Of the active record, if there is one.
std::string TwwLookupSearch::TextOf(const std::string& field) const {
  const TField* found = combo_.List().IsDataSetActive() ? combo_.LookupTable()->FindField(field) : nullptr;
  return found ? found->AsString() : "";
}
