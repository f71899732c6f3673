#pragma once

#include <string_view>

class TDataSet;

// Datasets with an order of their own publish IndexDefs, IndexName and IndexFieldNames. Others have no index here.

// The order in force begins with these fields ("Horse;Date"); where they are texts, it also tells letter cases apart or
// not, as asked.
bool FieldsMapToIndex(TDataSet& dataset, std::string_view field_names, bool case_sensitive);

// Puts the records in the order of an index that begins with these fields. Without such an index nothing changes.
void SetIndexForFields(TDataSet& dataset, std::string_view field_names);
