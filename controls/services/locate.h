#pragma once

#include <string>
#include <string_view>

class TDataSet;
class TField;

// Finds records by the text of one field, in any dataset.

enum TwwLocateMatchType {
  mtExactMatch,
  mtPartialMatchStart,  // the field's text begins with the value
  mtPartialMatchAny     // it is somewhere in there
};

// Makes the first record that matches active, or with `from_first` false the next one after the active record. False:
// there is none, and the record that was active is so again. Rich text is searched without its format, numbers by
// their value ("1.50" finds 1.5). An empty value finds empty fields with mtExactMatch, nothing otherwise.
//
// `use_locate` lets the dataset's own Locate search where it understands the value as it is meant here. That may know a
// quick way; of several records it takes the first one of its index, which need not be the first one shown.
// A dataset in the order of that field is searched by key anyway; there a whole value that the active record does not
// have is found wherever it stands.
bool LocateFieldValue(bool from_first, TDataSet& dataset, const std::string& field_name, const std::string& value,
                      TwwLocateMatchType match, bool case_sensitive, bool use_locate = false);

// The active record when it has just that text, else the first one that matches. Raises when the field is missing.
bool FindFieldValue(TDataSet& dataset, const std::string& value, const std::string& field_name,
                    TwwLocateMatchType match, bool case_sensitive);

bool MatchFieldText(std::string_view field_text, std::string_view value, TwwLocateMatchType match, bool case_sensitive);
bool IsFloatField(const TField& field);
