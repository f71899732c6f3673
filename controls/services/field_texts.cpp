#include "controls/services/field_texts.h"

#include <algorithm>
#include <cmath>

#include "controls/services/date_text.h"
#include "controls/services/string_routines.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"
#include "platform/graphics/rtf.h"
#include "platform/ui/clipboard.h"

bool IsNumericFieldType(TFieldType type) {
  return type == ftSmallint || type == ftInteger || type == ftWord || type == ftAutoInc || type == ftFloat ||
         type == ftCurrency;
}

bool IsSearchableFieldType(TFieldType type) {
  return type != ftBytes && type != ftVarBytes && type != ftBlob && type != ftGraphic;
}

bool IsValidTextForDataType(TFieldType type, std::string_view text) {
  switch (type) {
    case ftSmallint:
    case ftInteger:
    case ftWord:
    case ftAutoInc: return IsWholeNumberText(text);
    case ftFloat:
    case ftCurrency:
    case ftBCD: return IsFloatText(text);
    case ftDate: return IsValidDateText(text);
    case ftTime: return IsValidTimeText(text);
    case ftDateTime: return IsValidDateTimeText(text) || IsValidDateText(text);
    default: return true;
  }
}

bool IsValidSearchTextForField(const TField* field, std::string_view text) {
  if (!field) return false;
  const TFieldType type = field->DataType();
  const bool needs_text =
      IsNumericFieldType(type) || type == ftBCD || type == ftDate || type == ftTime || type == ftDateTime;
  return text.empty() ? !needs_text : IsValidTextForField(*field, text);
}

bool IsNumberCharacter(char character) {
  const TLocale& locale = Locale();
  return IsDigit(character) || std::string_view("+-*.,:/ ").find(character) != std::string_view::npos ||
         character == locale.DecimalSeparator || character == locale.ThousandSeparator ||
         locale.CurrencyString == std::string_view(&character, 1);
}

std::string WhyNotTyped(const TField& field, char character) {
  const bool number = dynamic_cast<const TNumericField*>(&field) != nullptr;
  if (field.IsValidChar(character) || (number && IsNumberCharacter(character))) return "";
  return number ? "Only a number fits here." : "That character does not fit here.";
}

// A double keeps 15 digits, and amounts of money have a fixed number of decimals besides.
std::string WhyNotNumber(const TField& field, double value) {
  const bool whole = dynamic_cast<const TIntegerField*>(&field) || dynamic_cast<const TLargeintField*>(&field);
  if (whole && value != std::trunc(value)) return "Only a whole number fits here.";
  const TFieldType type = field.DataType();
  const int decimals = type == ftBCD ? std::clamp(field.Size(), 0, 4) : 4;
  const bool fixed = type == ftCurrency || type == ftBCD;
  const std::string kept = fixed ? FloatToFixed(value, decimals, false) : FloatToStr(value);
  return TryStrToFloat(kept) == value ? "" : "That number has more digits than can be kept here.";
}

std::string WhyNotMoment(const TField& field, const std::string& text) {
  if (field.DataType() == ftTime) return IsValidTimeText(text) ? "" : "That is no time.";
  const auto date = ScanDateText(text);
  const bool whole = date && DecodeDate(*date).Year >= 1000;  // "5/18/202" is not typed to its end
  return whole && IsValidTextForField(field, text) ? "" : "That is no date.";
}

bool KeepsAllDigits(const TField& field, const std::string& text) {
  return dynamic_cast<const TLargeintField*>(&field) && IsWholeNumberText(text);
}

// Cells that were copied side by side have a tab between them. An edit pastes a tab as a blank, and two numbers would
// become one.
std::string WhyNotPasted(const TField* field) {
  if (!dynamic_cast<const TNumericField*>(field)) return "";
  const std::string text(Trim(ClipboardText().value_or("")));
  const bool several = Trim(text.substr(0, text.find_first_of("\r\n"))).find('\t') != std::string::npos;
  return several ? "Only one number fits here." : "";
}

std::string WhyNotListed(const std::string& text) { return Format("'%s' is not in the list.", text); }

std::string RichTextToPlainText(std::string_view rtf) {
  return IsRtf(rtf) ? PlainTextOf(ReadRtf(rtf)) : std::string(rtf);
}
