#pragma once

#include "controls/datasets/suite_dataset.h"
#include "controls/services/locate.h"
#include "controls/services/table_services.h"
#include "db/session/engine_table.h"

class TEngineQuery;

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

  // An SQL text whose result shows in place of a table. A change closes the dataset. While there are lines, TableName,
  // IndexFieldNames, MasterSource and MasterFields are empty; setting a TableName deletes the lines. The result can be
  // changed only where the query allows that. A query by example, whose first word is "query", cannot be opened.
  TStrings& Query() { return query_; }
  void SetQuery(const TStrings& lines) { query_.Assign(lines); }
  bool HasQuery() const { return query_.Count() > 0; }
  void SetTableName(const std::string& name) override;

  // Conditions (filter_expression.h), one a line, which must all hold. A change acts at once. When the new conditions
  // cannot be used, the user is told and those before stay in force. A closed table reads them when it opens, and shows
  // all records then.
  TStrings& wwFilter() { return filter_lines_; }
  void SetwwFilter(const TStrings& lines) { filter_lines_.Assign(lines); }
  std::string CombinedwwFilterText() const;
  bool InstallFilters();  // asks wwFilter and OnFilter about all records again; false: wwFilter cannot be used

  bool IsSequenced() override { return CombinedwwFilterText().empty() && inherited::IsSequenced(); }
  void InitFieldDefs() override;
  void UpdateIndexDefs() override;

  // The extension of TableName tells the kind of table.
  bool IsDBaseTable() const;
  bool IsParadoxTable() const;
  std::string GetFieldPicture(const std::string&) const override { return {}; }  // this engine's files have no masks

  // --- Indexes (table_search.cpp) ------------------------------------------------------------------------------------
  // Fields are named as in "Owner;Name"; an index is for them when it begins with them.

  void RefreshIndexDefs() { IndexDefs().Update(); }
  const TIndexDef* FindIndexForFields(std::string_view fields, bool case_sensitive, bool exact_length);  // or null

  // The name of the best index: one with just these fields goes first, and among equals one that ignores letter case.
  // "?": there is none.
  std::string GetIndexNameForFields(std::string_view fields);
  std::string GetIndexNameForFieldsCase(std::string_view fields, bool case_sensitive);
  std::string GetIndexFieldsOfIndex(const std::string& index_name);  // an empty name means the primary index
  std::string GetFirstIndexFieldName();                              // the first field of the index in force
  std::vector<std::string> IndexFields() const override;

  void SelectIndexByName(const std::string& name);  // nothing happens when there is none

  // Orders by the field. With a master, the index must have it behind the fields that link to the master. False: there
  // is no such index.
  bool SelectIndexForField(const std::string& name) override;
  bool SelectIndexForSelected(const TStrings& selected);  // for the first of these columns
  bool SelectIndexForLookup(const std::string& fields);   // for just these fields, also with a master

  // --- Searches (table_search.cpp) -----------------------------------------------------------------------------------
  // See table_services.h. A text that the field cannot hold finds nothing and moves nothing. SearchIndex in a table
  // without an index, and FindKeyValues with more values than the index has fields, tell the user.

  bool SearchIndex(const std::string& text, int key_field_no) override;
  bool FindKeyValues(const std::vector<std::string>& values) override;
  bool SearchFieldValue(const std::string& value, const std::string& field_name, TwwLocateMatchType match,
                        bool case_sensitive);

  bool NarrowSearch() const override { return narrow_search_; }
  void SetNarrowSearch(bool value) { narrow_search_ = value; }

  // The code of the character that makes the last text of a narrowed range: "ab" and then this character, up to the
  // field's size. 255 stands for the last character in the table's order.
  int NarrowSearchUpperChar() const { return upper_char_; }
  void SetNarrowSearchUpperChar(int code) { upper_char_ = code; }
  void CancelSearchRange() override;  // the range of a master record stays

  // Shows the records from that key on, or from the key that another dataset's active record has in fields of the same
  // names.
  void SetRangeFromKeys(const TVariants& values);
  void SetRangeStartFromRecord(const TDataSet& source);

  // Stored only: it is for tables of SQL servers.
  bool SyncSQLByRange() const { return sync_by_range_; }
  void SetSyncSQLByRange(bool value) { sync_by_range_ = value; }

 protected:
  TDataCursor* CreateHandle() override;
  void DestroyHandle() override;
  void PrepareCursor() override;
  void DoAfterOpen() override;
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
  TRef<TEngineQuery> result_;  // runs Query; the table shows its cursor
  int upper_char_ = 255;
  bool narrow_search_ = false, sync_by_range_ = false, result_closes_ = false;
};
