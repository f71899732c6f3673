#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "db/storage/data_file.h"
#include "db/storage/index_file.h"

using TKeyBuffer = std::array<std::uint8_t, KeyBufferSize>;  // room for every key

// Header and definitions of an open table, whose files are here or on a server. They belong to the table.
struct TTableLayout {
  const TDataHeader* Data = nullptr;
  const std::vector<TFieldDesc>* Fields = nullptr;
  const TIndexHeader* Indexes = nullptr;
};

const TFieldDesc* FindFieldByNumber(std::span<const TFieldDesc> fields, int number);  // null: no field has it

struct TKeyField {
  TFieldDesc Desc;
  int At = 0;               // where its segment begins in the key
  int Size = 0;             // of the segment, with the null byte
  bool Descending = false;  // only in an index that is ascending as a whole
};

// How the keys of an index are made.
struct TKeyInfo {
  int IndexNo = RecordOrder;
  TIndexDesc Desc;  // the definition. Its page numbers grow old; the index file knows the present ones
  std::vector<TKeyField> Fields;
  int FieldsSize = 0;  // of all segments; in an index that is not unique the record's identity stands behind them
  int ByteOrder = 0;   // 1: keys stand in the order of their bytes, -1: in the reverse order, 0: a language decides
};

// Returns nothing when the definition does not fit the fields.
std::optional<TKeyInfo> MakeKeyInfo(int index_no, const TIndexDesc& desc, std::span<const TFieldDesc> fields,
                                    int language_id);
