/*
 * Converts expression values to the stored form of a column and writes BLOB contents into a
 * record.
 */
#include "db/sql/stored_values.h"

#include <algorithm>

#include "db/cursor/local_cursor.h"

std::vector<std::uint8_t> RecordOf(const TLocalCursor& cursor) {
  return std::vector<std::uint8_t>(static_cast<std::size_t>(cursor.GetRecordBufferSize()));
}

bool StoreValueAs(const TColumnType& type, TExpValue value, TValueBuffer& stored) {
  if (type.Type == eftBCD) value.Scale = type.Scale;  // a NUMERIC is rounded to the decimals of its column
  int size = FillValueBuffer(value, stored);
  EngineFieldType from = value.IsText() ? eftString : value.Type;
  // FillValueBuffer has already written this form. Texts go on even to a text column, since they
  // must still be fitted to its size.
  if (from == type.Type && from != eftString) return true;
  if (from == eftBlob) return false;
  std::int64_t number = 0;
  const bool narrow = type.Type == eftInt16 || type.Type == eftWord || type.Type == eftInt32;
  // So the value goes to 64 bits first, and the narrow result is read back and compared. If 70000
  // became 4464 in 16 bits, the two would differ and the answer would be false.
  if (narrow) {  // a conversion into fewer bits would only drop the others
    if (!ConvertFieldValue(from, size, stored, eftInt64, sizeof number, 0)) return false;
    from = eftInt64;
    size = sizeof number;
    number = Load<std::int64_t>(stored.data());
  }
  if (!ConvertFieldValue(from, size, stored, type.Type, type.Size, type.Scale)) return false;
  return !narrow || LoadExpValue(type.Type, type.SubType, 0, stored.data(), type.Size).Integer == number;
}

void WriteBlob(TLocalCursor& cursor, int field_no, std::uint8_t* record, std::string_view contents) {
  const std::string& name = cursor.GetTableFieldDesc(field_no).Name;
  int size = 0;
  const TLocalCursor::TBlobOpen how = {.Write = true, .TableFields = true, .FreeWithRecord = true, .Empty = true};
  // The BLOB must be open before anything is put into it. Both results are checked under the
  // column's name, so an error tells which field failed.
  cursor.CheckFieldResult(cursor.OpenBlob(field_no, record, how, size), name);
  cursor.CheckFieldResult(cursor.PutBlob(field_no, record, 0, static_cast<int>(contents.size()), contents.data(), true),
                          name);
}
