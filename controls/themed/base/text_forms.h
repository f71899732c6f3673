#pragma once

#include <optional>
#include <string>
#include <string_view>

// Values as the suite writes them into text, the same in every locale.
namespace themed {

// "$FF", "-1a", " 7f ": in 32 bits that wrap around. Raises EConvertError.
int HexToInt(std::string_view text);
int HexToIntDef(std::string_view text, int otherwise);

// "454C 3 01 02 FF ": a signature, the count and the bytes, all hexadecimal.
std::string DataToHexText(std::string_view bytes);
std::optional<std::string> HexTextToData(std::string_view text);  // nothing for anything else, or too few bytes

std::string FloatToStrPoint(double value);                   // up to 15 digits
std::optional<double> ValFloatPoint(std::string_view text);  // with a point, or the locale's separator

}  // namespace themed
