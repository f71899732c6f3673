#pragma once

#include <string>
#include <string_view>

#include "platform/data/dataset.h"

// Which texts a field can hold and be searched for.

inline bool IsCalculatedOrLookupField(const TField& field) { return field.Calculated() || field.Lookup(); }
bool IsNumericFieldType(TFieldType type);     // false for ftBCD
bool IsSearchableFieldType(TFieldType type);  // fields of this type have a text

// The field can hold what is typed. A search for a number, a date or a time needs a text besides.
bool IsValidTextForDataType(TFieldType type, std::string_view text);
inline bool IsValidTextForField(const TField& field, std::string_view text) {
  return IsValidTextForDataType(field.DataType(), text);
}
bool IsValidSearchTextForField(const TField* field, std::string_view text);

// People write numbers with this character: "$1,250.50". A field for whole numbers takes all such characters, too, and
// judges the finished text: without its point a "3.5" would be 35.
bool IsNumberCharacter(char character);

std::string WhyNotTyped(const TField& field, char character);            // empty: the field can hold it
std::string WhyNotNumber(const TField& field, double value);             // empty: the field keeps all of its digits
std::string WhyNotMoment(const TField& field, const std::string& text);  // empty: the field can hold that date or time
bool KeepsAllDigits(const TField& field, const std::string& text);       // of a whole number too long for a double
std::string WhyNotPasted(const TField* field);      // empty: one value is in the clipboard, or no number
std::string WhyNotListed(const std::string& text);  // what is said of a name that a list does not have

std::string RichTextToPlainText(std::string_view rtf);  // a text that is not RTF stays as it is
