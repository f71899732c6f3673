#pragma once

#include <string>
#include <string_view>

#include "platform/data/dataset.h"

// Which texts a field can hold and be searched for.

inline bool IsCalculatedOrLookupField(const TField& field) { return field.Calculated() || field.Lookup(); }
bool IsNumericFieldType(TFieldType type);     // without ftBCD
bool IsSearchableFieldType(TFieldType type);  // has a text

// Can a field hold what is typed? A search needs a text besides, for numbers, dates and times.
bool IsValidTextForDataType(TFieldType type, std::string_view text);
inline bool IsValidTextForField(const TField& field, std::string_view text) {
  return IsValidTextForDataType(field.DataType(), text);
}
bool IsValidSearchTextForField(const TField* field, std::string_view text);

// People write numbers with it: "$1,250.50". Without the point of a "3.5" another number would stand there, so a field
// takes all of them, and judges the whole text.
bool IsNumberCharacter(char character);

std::string WhyNotTyped(const TField& field, char character);  // empty: the field can hold it
std::string WhyNotNumber(const TField& field, double value);   // empty: the field keeps all of its digits
std::string WhyNotPasted(const TField* field);                 // empty: one value is in the clipboard, or no number
std::string WhyNotLonger(int most);                            // what is said of more characters
std::string WhyNotListed(const std::string& text);             // and of a name that a list does not have

std::string RichTextToPlainText(std::string_view rtf);  // any other text stays as it is
