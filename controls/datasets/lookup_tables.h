#pragma once

#include <string>
#include <vector>

#include "controls/services/filter_options.h"
#include "controls/services/lookup_fields.h"

class TEngineDBDataSet;
class TwwTable;

// The tables from which a dataset fills the calculated fields of its LookupFields (lookup_fields.h). They are opened
// read-only for the first record that needs them, one for each table and line of links, and the dataset owns them.
class TwwLookupTables {
 public:
  explicit TwwLookupTables(TEngineDBDataSet& dataset) : dataset_(dataset) {}

  int Count() const { return static_cast<int>(tables_.size()); }
  void Clear();  // frees them

  // Fills the fields of the record being computed. A table that cannot be opened leaves its fields empty; a link from
  // a field that the dataset lacks hides the calculated field and ends the work.
  void CalcLookupFields();

  // For a record that is not the active one: the field of the other table that has the value of this calculated or
  // lookup field. That table moves to it. Null: there is no such record.
  TField* FindLookupResultField(const TField& field, const TwwParamGetter& getter);

 private:
  struct TEntry {
    TRef<TComponent> Table;
    std::vector<std::string> Links;
  };
  TwwTable* OpenTable(const TwwLookupLine& line);

  TEngineDBDataSet& dataset_;
  std::vector<TEntry> tables_;
  bool finding_ = false;
};

// `links` are pairs of a field of the dataset and one of the lookup table. These move that table to the record for the
// dataset's active one, or for the values that the getter has. A TwwTable with an index is searched by that.
bool FindLookupRecordByLinks(TwwTable& table, const TDataSet& dataset, const std::vector<std::string>& links);
bool FindLookupRecordByParams(TDataSet& table, const std::vector<std::string>& links, const TwwParamGetter& getter);

// The same by the lines of a calculated field, and in the order that they name. `link_field`: the first of the links.
bool FindLookupRecord(TDataSet& dataset, TwwTable& table, const std::string& field_name, std::string& link_field);
