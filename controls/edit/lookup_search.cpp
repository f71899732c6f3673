#include "controls/edit/lookup_search.h"

#include <algorithm>
#include <utility>

#include "controls/edit/lookup_combo.h"
#include "controls/services/field_texts.h"
#include "controls/services/index_search.h"
#include "controls/services/intl.h"
#include "controls/services/properties_by_name.h"
#include "controls/services/table_services.h"
#include "platform/core/meanwhile.h"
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
  const TMeanwhile under_way(under_way_, true);
  table->SelectIndexForField(display->FieldName());
}

void TwwLookupSearch::ShowAllRecords() {
  TwwTableServices* table = IndexedTable();
  if (!table || !table->NarrowSearch()) return;
  const TMeanwhile under_way(under_way_, true);
  table->CancelSearchRange();
}

// --- Finding ------------------------------------------------------------------------------------------------

bool TwwLookupSearch::Find(const std::string& value, const std::string& field, TwwLocateMatchType match,
                           bool stored_key) {
  TDataSet* table = combo_.LookupTable();
  if (under_way_ || !table || value.empty()) return false;
  const TMeanwhile under_way(under_way_, true);
  const TField* searched = table->Active() ? table->FindField(field) : nullptr;
  if (searched && !IndexedTable() && !table->IsEmpty() && searched->AsString() == value) return true;
  if (combo_.OnPerformCustomSearch) {
    bool found = false;
    combo_.DoPerformCustomSearch(field, value, stored_key, found);
    return found && combo_.List().IsDataSetActive();
  }
  if (!IsValidSearchTextForField(searched, value)) return false;
  TwwTableServices* indexed = IndexedTable();
  if (indexed && (stored_key || combo_.OrderByDisplay()) && indexed->SelectIndexForField(field))
    return FindByIndex(value, field, match);
  const bool case_sensitive = combo_.SeqSearchOptions().Has(ssoCaseSensitive);
  const bool quick = IsQuickToLocate(*table, field, case_sensitive);
  return LocateFieldValue(true, *table, field, value, match, case_sensitive, quick);
}

// --- The table's place --------------------------------------------------------------------------------------

void TwwLookupSearch::RememberPlace() {
  if (!combo_.DataSource() && place_.empty() && combo_.List().IsDataSetActive())
    place_ = combo_.LookupTable()->Bookmark();
}

void TwwLookupSearch::ReturnToPlace() {
  const TBookmark place = std::exchange(place_, {});
  if (place.empty() || !combo_.List().IsDataSetActive()) return;
  TDataSet& table = *combo_.LookupTable();
  if (table.State() == dsBrowse && table.BookmarkValid(place)) table.GotoBookmark(place);
}
