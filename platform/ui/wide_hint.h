#pragma once

#include <optional>
#include <string>
#include <string_view>

// A hint with characters outside Windows-1252 travels inside the narrow one:
//
//   the narrow text, a zero byte, the wide text (little-endian), two zero bytes, FE FF
//
// The hint window shows the wide text, the status line the narrow one.
std::string PackHint(std::string_view narrow, std::u16string_view wide);  // empty for an empty wide text
std::optional<std::u16string> UnpackHint(std::string_view hint);          // nothing for a plain hint
