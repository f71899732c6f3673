#pragma once

#include <string>
#include <string_view>

#include "platform/core/stream.h"

// Texts in streams: a count of characters in 4 bytes, then the characters, all little-endian. These four never raise.
// A text that cannot be read, because its count is negative or more than is left, stays as it was.
namespace themed {

bool WriteStringToStream(TStream& stream, std::string_view text);
bool ReadStringFromStream(TStream& stream, std::string& text);
bool WriteWideStringToStream(TStream& stream, std::u16string_view text);
bool ReadWideStringFromStream(TStream& stream, std::u16string& text);

void WriteTextLine(TStream& stream, std::string_view text);  // with CR LF, unless it ends with that

// Wide text as little-endian bytes, and back. An odd last byte is left out.
std::string_view BytesOfWide(std::u16string_view text);
std::u16string WideOfBytes(std::string_view bytes);

inline constexpr const char* InvalidStringHeader = "Invalid string header read from the stream";

}  // namespace themed
