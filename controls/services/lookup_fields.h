#pragma once

#include "platform/data/dataset.h"

// Datasets may show what other tables have in calculated fields. Two lists of theirs tell how, with a line each for
// every such field:
//
//   LookupFields   field;database;table;result field;index of the table     "Photo;Book;Horses;Picture;"
//   LookupLinks    own field;field of the table;...                         "HorseNum;Num"
//
// Instead of the index, its fields may follow from the sixth part on; then the line ends with a part that is N when the
// table's name counts only up to its first dot. Where that part is the sixth, the fifth is the index's field.

// The two lines of one field, taken apart.
struct TwwLookupLine {
  TwwLookupLine(const std::string& field_line, const std::string& link_line);

  // The table has this database and name.
  bool Names(const TDataSet& table) const;

  std::string Field, DatabaseName, TableName, ResultField;
  std::string IndexName, IndexFields;  // one of the two
  std::vector<std::string> Links;      // own field, field of the table, own field...
  bool Whole = false;                  // the first line has its five parts
  bool ShortName = false;              // TableName is without its extension
};
std::vector<TwwLookupLine> GetLookupLines(const TDataSet& dataset);  // none where it has no such lists
bool AreLinkPairs(const std::vector<std::string>& links);            // one to six of them
std::string TableNameWithoutExtension(std::string_view name);        // up to the first dot

// Takes the lines of fields that the dataset does not have out of its LookupFields, LookupLinks and ControlType.
void PruneLookupLists(TDataSet& dataset);

// How a field finds its value: in the record whose Keys have the texts that Fields have here, pair by pair. A lookup
// field (TField) says so itself.
struct TwwLookupLinks {
  std::vector<std::string> Fields, Keys;
  std::string ResultField;
};
TwwLookupLinks GetLookupLinksForField(const TField& field);  // without any: empty

// What such a calculated field looks up for the active record, in the open tables that the dataset owns. Null: nothing.
// Leaves the table where it is.
TVariant FindLookupFieldValue(const TField& field);
