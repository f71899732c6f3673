#pragma once

#include "controls/datasets/suite_dataset.h"
#include "controls/services/locate.h"
#include "controls/services/table_services.h"
#include "db/session/engine_table.h"

class TEngineQuery;
class TwwTable;

using TwwTableFilterEvent = TEvent<TwwTable*, bool&>;

// A table that data controls can do more with (suite_dataset.h): they choose its order by a field's name and search it
// while people type. It may have conditions of its own, and may show the result of a query in place of a table.
//
//   horses->wwFilter().SetText("Fee > 10");
//   if (horses->SelectIndexForField("Name")) horses->SearchIndex("Sta", 0);
class TwwTable : public TwwDataSet<TEngineTable, TwwTable>, public TwwTableServices {
  using TParent = TwwDataSet<TEngineTable, TwwTable>;
  CLASS_OF(TwwTable, TParent)
 public:
  explicit TwwTable(TComponent* owner);

  // --- What it shows (table.cpp) -------------------------------------------------------------------------------------

  // An SQL text. A change closes the table; with lines here it has no name, order by fields or master, and a
  // TableName empties it. Its result can be changed only where the query allows that. A query by example, whose first
  // word is "query", cannot be opened.
  TStrings& Query() { return query_; }
  void SetQuery(const TStrings& lines) { query_.Assign(lines); }
  bool HasQuery() const { return query_.Count() > 0; }
  void SetTableName(const std::string& name) override;

  // Conditions (filter_expression.h) that all must hold. A change acts at once; when they cannot be used, the user is
  // told and those before stay in force.
  TStrings& wwFilter() { return filter_lines_; }
  void SetwwFilter(const TStrings& lines) { filter_lines_.Assign(lines); }
  std::string CombinedwwFilterText() const;
  bool InstallFilters();  // asks both filters about all records again; false: wwFilter cannot be used

  bool IsSequenced() override { return CombinedwwFilterText().empty() && inherited::IsSequenced(); }
  void InitFieldDefs() override;
  void UpdateIndexDefs() override;

  // By the name's extension. No table here has picture masks in its file.
  bool IsDBaseTable() const;
  bool IsParadoxTable() const;
  std::string GetFieldPicture(const std::string&) const override { return {}; }

  // --- Indexes (table_search.cpp) ------------------------------------------------------------------------------------
  // Fields are named as in "Owner;Name"; an index is for them when it begins with them.

  void RefreshIndexDefs() { IndexDefs().Update(); }
  const TIndexDef* FindIndexForFields(std::string_view fields, bool case_sensitive, bool exact_length);  // or null

  // Best one with just these fields, and among equals one that ignores letter case. "?": there is none.
  std::string GetIndexNameForFields(std::string_view fields);
  std::string GetIndexNameForFieldsCase(std::string_view fields, bool case_sensitive);
  std::string GetIndexFieldsOfIndex(const std::string& index_name);  // no name: the primary index
  std::string GetFirstIndexFieldName();                              // of the present order
  std::vector<std::string> IndexFields() const override;

  void SelectIndexByName(const std::string& name);  // nothing happens when there is none

  // With a master, the index must have the field behind those that link to it. False: there is none.
  bool SelectIndexForField(const std::string& name) override;
  bool SelectIndexForSelected(const TStrings& selected);  // for the first of these columns
  bool SelectIndexForLookup(const std::string& fields);   // for just these fields, also with a master

  // --- Searches (table_search.cpp) -----------------------------------------------------------------------------------
  // See table_services.h. A text that the field cannot hold finds nothing and moves nothing; a table without an index,
  // or with fewer fields in it than there are values, says so to the user.

  bool SearchIndex(const std::string& text, int key_field_no) override;
  bool FindKeyValues(const std::vector<std::string>& values) override;
  bool SearchFieldValue(const std::string& value, const std::string& field_name, TwwLocateMatchType match,
                        bool case_sensitive);

  bool NarrowSearch() const override { return narrow_search_; }
  void SetNarrowSearch(bool value) { narrow_search_ = value; }

  // The character that fills a text up to the end of a narrowed range. 255: the last one in the table's order.
  int NarrowSearchUpperChar() const { return upper_char_; }
  void SetNarrowSearchUpperChar(int code) { upper_char_ = code; }
  void CancelSearchRange() override;  // the range of a master record stays

  // Shows the records from that key on, or from the one that another dataset has in fields of the same names.
  void SetRangeFromKeys(const TVariants& values);
  void SetRangeStartFromRecord(const TDataSet& source);

  // Stored only: it is for tables of SQL servers.
  bool SyncSQLByRange() const { return sync_by_range_; }
  void SetSyncSQLByRange(bool value) { sync_by_range_ = value; }

 protected:
  TDataCursor* CreateHandle() override;
  void DestroyHandle() override;
  void PrepareCursor() override;
  TDataCursor* GetLookupCursor(std::string_view key_fields, bool case_insensitive) override;
  bool GetCanModify() override;

 private:
  void QueryChanged(TObject*);
  void FilterChanged(TObject*);
  void ForgetTable();
  TDataCursor* RunQueryText();
  bool InstallwwFilter();

  bool SelectIndexFor(std::string_view fields);
  TVariants MasterValues() const;
  bool IsCurrentKey(const std::vector<std::string>& values);
  void Narrow(const TVariants& key, const TField& field);
  void GoNear(const TVariants& key, const TField& field);
  bool RunsBackwards() const;
  TVariants HighestKey(TVariants key, const TField& field);
  char UpperChar();

  TStrings query_, filter_lines_;
  TRef<TEngineQuery> result_;  // runs Query; its cursor is ours
  int upper_char_ = 255;
  bool narrow_search_ = false, sync_by_range_ = false, result_closes_ = false;
};
