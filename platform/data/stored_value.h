#pragma once

#include "platform/core/variant.h"
#include "platform/data/database.h"

// How values lie in records, parameters and the buffers of GetData and SetData:
//
//   text               its characters and a zero          date         int32, 30 December 1899 is day 693594
//   boolean, word      2 bytes                            time         int32 milliseconds
//   smallint, integer  2 and 4 bytes, largeint 8          date-time    double, day * 86400000 + milliseconds
//   float, currency    double                             bytes        as they are, filled up with zeros
//   BCD                precision, sign (bit 7) and scale, 64 digits with the higher one in the high half of a byte

// The bytes that a value of this type takes; 0 for a BLOB and for types without fields. `size` is that of the field:
// characters, bytes, or decimals of a BCD value.
int StoredSize(TFieldType type, int size);

// Raises EConvertError for a value that the type cannot hold. A text longer than `size` is cut, and a number that has
// more decimals than its field is rounded to those.
void StoreValue(TFieldType type, int size, const TVariant& value, void* stored);
TVariant LoadValue(TFieldType type, int size, const void* stored);  // null for bytes that are no such value

double RoundFloatTo(int decimals, double value);  // halves go away from zero
