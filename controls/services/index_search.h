#pragma once

#include <string_view>

class TDataSet;

// These functions work with datasets that publish IndexDefs, IndexName and IndexFieldNames. For them, any other dataset
// has no index.

// The index in force begins with these fields ("Horse;Date"). Where they are texts, it must also tell letter cases
// apart, or not, as `case_sensitive` says.
bool FieldsMapToIndex(TDataSet& dataset, std::string_view field_names, bool case_sensitive);

// Puts the records in the order of an index that begins with these fields. Without such an index nothing changes.
void SetIndexForFields(TDataSet& dataset, std::string_view field_names);
