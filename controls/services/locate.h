#pragma once

#include <string>
#include <string_view>

class TDataSet;
class TField;

// Finds records by the text of one field, in any dataset.

enum TwwLocateMatchType {
  mtExactMatch,
  mtPartialMatchStart,  // the field's text begins with the value
  mtPartialMatchAny     // the field's text has the value somewhere
};

// Makes the first record that matches active, or with `from_first` false the next one after the active record. False:
// no record matches, and the one that was active is so again. Rich text is searched without its format, numbers by
// their value ("1.50" finds 1.5). An empty value finds empty fields with mtExactMatch, nothing otherwise.
//
// A dataset in the order of that field is searched by key. There a search for the next whole value may find a record
// before the active one, unless the active one has the value itself.
//
// `use_locate` has the dataset's own Locate search, which may know a quicker way than going through the records,
// wherever it takes the value to mean the same. Of several records that match, it may find another one than the first
// shown.
bool LocateFieldValue(bool from_first, TDataSet& dataset, const std::string& field_name, const std::string& value,
                      TwwLocateMatchType match, bool case_sensitive, bool use_locate = false);

// Stays at the active record when it has just that text, and goes to the first one that matches otherwise. Raises when
// the field is missing.
bool FindFieldValue(TDataSet& dataset, const std::string& value, const std::string& field_name,
                    TwwLocateMatchType match, bool case_sensitive);

// `value` is in capitals already, unless letter case counts.
bool MatchFieldText(std::string_view field_text, std::string_view value, TwwLocateMatchType match, bool case_sensitive);
bool IsFloatField(const TField& field);
