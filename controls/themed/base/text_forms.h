#pragma once

#include <optional>
#include <string>
#include <string_view>

// Values as the suite writes them into text, the same in every locale.
namespace themed {

// "454C 3 01 02 FF ": a signature, the count and the bytes, all hexadecimal.
std::string DataToHexText(std::string_view bytes);
std::optional<std::string> HexTextToData(std::string_view text);  // nothing for anything else, or too few bytes

std::string FloatToStrPoint(double value);                   // up to 15 digits
std::optional<double> ValFloatPoint(std::string_view text);  // with a point, or the locale's separator

}  // namespace themed
