#pragma once

#include <optional>
#include <span>
#include <vector>

#include "db/storage/data_file.h"
#include "db/storage/index_file.h"

// What an open table is made of, wherever its files are. It belongs to the table.
struct TTableLayout {
  const TDataHeader* Data = nullptr;
  const std::vector<TFieldDesc>* Fields = nullptr;
  const TIndexHeader* Indexes = nullptr;
};

const TFieldDesc* FindFieldByNumber(std::span<const TFieldDesc> fields, int number);  // null: there is none

struct TKeyField {
  TFieldDesc Desc;
  int At = 0;               // of its segment in the key
  int Size = 0;             // of it, the null byte included
  bool Descending = false;  // in an index that is ascending as a whole
};

struct TKeyInfo {
  int IndexNo = RecordOrder;
  TIndexDesc Desc;  // as defined; its pages move, ask the index file for them
  std::vector<TKeyField> Fields;
  int FieldsSize = 0;  // of all segments; a key that is not unique has the record's identity behind them
  int ByteOrder = 0;   // 1: keys stand in the order of their bytes, -1: in the reverse order, 0: a language decides
};

// Nothing: the definition does not fit the fields.
std::optional<TKeyInfo> MakeKeyInfo(int index_no, const TIndexDesc& desc, std::span<const TFieldDesc> fields,
                                    int language_id);
