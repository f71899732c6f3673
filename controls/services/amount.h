#pragma once

#include <optional>
#include <string>
#include <string_view>

class TField;

// An amount as people write it, and as the program shows it: "$1,250.50", "1 250,50 PLN", "(12.00)"; also with the
// decimal sign of another country, "12,50" for "12.50". The signs are those of Locale().

// Only digits, the decimal sign and a minus: "1250.50". Nothing for what is no number, and for what may be two: "1,250"
// where three decimals fit.
std::optional<std::string> PlainAmount(std::string_view text, int decimals);

// Those that a number format has (FormatFloat), or money without one; for other numbers 15.
int AmountDecimals(std::string_view display_format, bool money);

// Whether the character may stand in an amount without being a part of the plain one.
bool IsAmountSign(char character);
bool HasAmountSigns(std::string_view text);  // or "45,-", a price without cents: PlainAmount is to read it

// Whether the clipboard has several cells of a table, side by side: "1" and "250" are not 1 250.
bool HoldsSeveralCells();

bool TakesAmounts(const TField& field);  // a number with a decimal sign, and no edit mask that minds the others
