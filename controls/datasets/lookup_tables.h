#pragma once

#include <string>
#include <vector>

#include "controls/services/filter_options.h"
#include "controls/services/lookup_fields.h"

class TEngineDBDataSet;
class TwwTable;

// The tables from which a dataset fills the calculated fields of its LookupFields (lookup_fields.h). The dataset owns
// them. Each is opened read-only for the first record that needs it; fields with the same table and links share one.
class TwwLookupTables {
 public:
  explicit TwwLookupTables(TEngineDBDataSet& dataset) : dataset_(dataset) {}

  int Count() const { return static_cast<int>(tables_.size()); }
  void Clear();  // frees them

  // Fills the fields of the record being computed. A table that cannot be opened leaves its fields empty; a link from
  // a field that the dataset lacks hides the calculated field and ends the work.
  void CalcLookupFields();

  // Looks up a calculated or lookup field for a record that is not the active one. Moves the other table to the record
  // with the value, and answers the field that has it there. Null: there is no such record.
  TField* FindLookupResultField(const TField& field, const TwwParamGetter& getter);

 private:
  struct TEntry {
    TRef<TComponent> Table;
    TwwLookupLinks Links;
  };
  TwwTable* OpenTable(const TwwLookupLine& line);

  TEngineDBDataSet& dataset_;
  std::vector<TEntry> tables_;
  bool finding_ = false;
};

// These two move the lookup table to the record that belongs to the dataset's active one, or to the values that the
// getter has. A TwwTable with an index is searched by that index.
bool FindLookupRecordByLinks(TwwTable& table, const TDataSet& dataset, const TwwLookupLinks& links);
bool FindLookupRecordByParams(TDataSet& table, const TwwLookupLinks& links, const TwwParamGetter& getter);

// Orders the lookup table as the lines of a calculated field say, and moves it to the record for the dataset's active
// one. `link_field` becomes the first of the dataset's fields that lead there.
bool FindLookupRecord(TDataSet& dataset, TwwTable& table, const std::string& field_name, std::string& link_field);
