#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "db/values/bytes.h"

// Fields and records of a table, the same for storage, cursors, SQL and datasets.

// How a value lies in a record. Table files hold these numbers.
enum EngineFieldType : std::uint8_t {
  eftNone = 0,
  eftString = 1,   // Size + 1 bytes: at most Size characters and a zero
  eftDate = 2,     // int32: day 1 is 1 January of year 1
  eftBlob = 3,     // int32 first block (0: empty; negative: an open BLOB of the cursor), int32 BLOB change number
  eftBoolean = 4,  // uint16: 0 or 1
  eftInt16 = 5,
  eftInt32 = 6,       // with estAutoInc: the record's identity
  eftFloat = 7,       // double; with estMoney: money
  eftBCD = 8,         // 34 bytes (value_text.h)
  eftBytes = 9,       // Size raw bytes
  eftTime = 10,       // int32: milliseconds since midnight
  eftTimeStamp = 11,  // double: day number * 86,400,000 + milliseconds since midnight
  eftWord = 12,
  eftRaw4 = 13,      // 4 raw bytes
  eftRaw10 = 14,     // 10 raw bytes
  eftVarBytes = 15,  // as eftBytes
  eftInt64 = 18
};

// Whether a field's Size says how many bytes it has; the other types have a size of their own.
constexpr bool IsSized(EngineFieldType type) { return type == eftString || type == eftBytes || type == eftVarBytes; }

enum EngineFieldSubType : std::uint8_t {
  estNone = 0,
  estMoney = 21,
  estMemo = 22,    // a BLOB of text
  estBinary = 23,  // a BLOB of any bytes
  estFmtMemo = 24,
  estGraphic = 26,
  estTypedBinary = 28,
  estAutoInc = 29,
  estFixedChar = 31,
  estWideString = 32
};

// A memo counts as a text everywhere in expressions.
constexpr bool IsTextType(EngineFieldType type, EngineFieldSubType subtype) {
  return type == eftString || (type == eftBlob && subtype == estMemo);
}

enum ECharCase : std::uint8_t { eccAsEntered, eccLowerCase, eccUpperCase };

constexpr int MaxFields = 1024;
constexpr int MaxBlobFields = 128;
constexpr int MaxRecordSize = 65535;
constexpr int MaxFieldSize = 250;  // of strings and bytes
constexpr int MaxFieldName = 30;
constexpr int MaxFieldText = 50;    // description, default, minimum, maximum
constexpr int FieldDescSize = 768;  // in a table file
constexpr int RecordHeaderSize = 9;
constexpr int AutoIncOffset = 5;

class TExpToken;

struct TFieldDesc {
  int Number = 0;  // from 1; in a stored table its place
  std::string Name, Description;
  EngineFieldType Type = eftNone;
  EngineFieldSubType SubType = estNone;
  std::uint8_t Size = 0;      // of strings and bytes; 0 for the other types
  std::uint8_t Decimals = 0;  // of a BCD field
  std::uint8_t DataSize = 0, DataDecimals = 0;
  std::uint16_t Offset = 0;  // of the null byte in the record; the value follows it
  bool Required = false;
  ECharCase CharCase = eccAsEntered;
  std::string Minimum, Maximum, Default;
  bool Computed = false;  // by an expression; takes no space in a stored record
  bool Hidden = false;    // the engine's own: "*" does not list it, and datasets have no field for it

  // Never stored. For cursors, result tables and the record sort.
  TExpToken* Expression = nullptr;  // of a computed field; not owned
  bool SortDescending = false;
  std::string OriginName, OriginDatabase;  // table.field, and where that is; at most 100 characters each
  int OriginNumber = 0;
  int Position = 0;  // from 1, after a search by number or name

  void SetOrigin(std::string_view database, std::string_view table, std::string_view field);

  bool IsAutoInc() const { return Type == eftInt32 && SubType == estAutoInc; }
  bool IsBlob() const { return Type == eftBlob; }
  bool IsMemo() const { return Type == eftBlob && SubType == estMemo; }

  // The 768 bytes of a table file. WriteTo leaves the reserved ones as they are.
  void ReadFrom(const void* stored);
  void WriteTo(void* stored) const;
};

// The bytes that a value of this type takes in a record; 0 for texts and bytes, which have their own.
int FixedDataSize(EngineFieldType type);

void SetFieldDataSize(TFieldDesc& desc);      // DataSize from Type and Size
void SetFieldDataDecimals(TFieldDesc& desc);  // DataDecimals from Decimals

// The first 9 bytes of every record.
namespace record {

enum TStatus : std::uint8_t { Active = 0, Deleted = 1 };

inline std::uint8_t Status(const void* data) { return Load<std::uint8_t>(data); }
inline void SetStatus(void* data, std::uint8_t status) { Store<std::uint8_t>(data, status); }

// The record's own number; of a deleted one the next in the list of free records, 0 at its end.
inline std::int32_t Link(const void* data) { return Load<std::int32_t>(static_cast<TConstBytes>(data) + 1); }
inline void SetLink(void* data, std::int32_t number) { Store<std::int32_t>(static_cast<TBytes>(data) + 1, number); }

// The auto-increment value it was given when it was appended.
inline std::int32_t Identity(const void* data) { return Load<std::int32_t>(static_cast<TConstBytes>(data) + 5); }
inline void SetIdentity(void* data, std::int32_t value) { Store<std::int32_t>(static_cast<TBytes>(data) + 5, value); }

}  // namespace record
