#pragma once

#include "platform/data/dataset.h"

// Datasets may show what other tables have in calculated fields. Two lists of theirs tell how, with a line each for
// every such field:
//
//   LookupFields   field;database;table;result field;index of the table     "Photo;Book;Horses;Picture;"
//   LookupLinks    own field;field of the table;...                         "HorseNum;Num"
//
// Instead of the index, its fields may follow from the sixth part on; then the line ends with a part that is N when the
// table's name counts only up to its first dot.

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
