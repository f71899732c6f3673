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

// How a field finds its value: in the record whose Keys have the texts that Fields have in the field's own record, pair
// by pair.
struct TwwLookupLinks {
  std::vector<std::string> Fields, Keys;
  std::string ResultField;

  bool ArePairs() const;         // one to six, and no field without its key
  std::string KeyNames() const;  // "Num;Show"
};

// The two lines of one calculated field, taken apart.
struct TwwLookupLine {
  TwwLookupLine(const std::string& field_line, const std::string& link_line);

  bool Names(const TDataSet& table) const;  // the table has this line's database and name

  std::string Field, DatabaseName, TableName;
  std::string IndexName, IndexFields;  // one of the two
  TwwLookupLinks Links;
  bool Whole = false;      // the first line has its five parts
  bool ShortName = false;  // TableName is without its extension
};
std::vector<TwwLookupLine> GetLookupLines(const TDataSet& dataset);  // none for a dataset without such lists
std::string TableNameWithoutExtension(std::string_view name);        // up to the first dot

// Takes the lines of fields that the dataset does not have out of its LookupFields, LookupLinks and ControlType.
void PruneLookupLists(TDataSet& dataset);

// The links of a calculated field are those of its lines. A lookup field (TField) has them itself. Any other has none.
TwwLookupLinks GetLookupLinksForField(const TField& field);

// What a calculated or lookup field finds for the active record: a BLOB has no room in the field itself. A calculated
// field looks in the open tables that its dataset owns. The other table stays at its record. Null: there is no value,
// or the other table is being edited.
TVariant FindLookupFieldValue(const TField& field);
