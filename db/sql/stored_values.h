#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "db/sql/clauses.h"
#include "db/values/value_conversion.h"

class TLocalCursor;

// Turns the values of expressions into those of records.

std::vector<std::uint8_t> RecordOf(const TLocalCursor& cursor);  // room for one, all zeros

// The value as a field of that type stores it. False: it has no such form. Not for NULL and BLOBs.
bool StoreValueAs(const TColumnType& type, TExpValue value, TValueBuffer& stored);

// Gives a BLOB field of the table new contents. They are saved with the record, or go with FreeRecordBlobs.
void WriteBlob(TLocalCursor& cursor, int field_no, std::uint8_t* record, std::string_view contents);
