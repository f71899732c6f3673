#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "db/values/field_desc.h"

// Any value but a BLOB, as a record stores it, with zeros behind it.
constexpr int ValueBufferSize = 251;
using TValueBuffer = std::array<std::uint8_t, ValueBufferSize>;

// Turns a value into one of another type, in place. Sizes are the DataSize of the two fields. Of a text or of bytes
// `to_size` bytes remain, so that a text cut there has no zero within them. False: the types do not convert, or the
// value does not; the buffer then holds the type's zero, and 30 December 1899 for a text that is no date or timestamp.
// A BLOB stays as it is and answers true.
//
// A whole number keeps the low bits that its new type has room for, and that answers true as well: 70000 becomes 4464
// as an eftInt16. Whoever may not change the number converts to eftInt64 first and compares, as StoreValueAs (db/sql)
// does.
bool ConvertFieldValue(EngineFieldType from, int from_size, TValueBuffer& value, EngineFieldType to, int to_size,
                       int to_decimals);

// Stores a text as a date (4 bytes), time (4) or timestamp (8). Other types store nothing and answer true. False: the
// text is none, and 30 December 1899 is stored. `value` may be where the text lies, if it has the room.
bool TextToDateTimeValue(std::string_view text, EngineFieldType type, void* value);
