#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "db/cursor/table_layout.h"
#include "db/storage/data_table.h"
#include "db/storage/records_bitmap.h"
#include "db/values/index_desc.h"

// What the cursors of an open table share besides the table itself: how its keys are made, and which records they have
// changed lately, so that each can follow the others without looking at the whole table.

class TSharedTable {
 public:
  static std::shared_ptr<TSharedTable> Of(TDataTable& table);
  explicit TSharedTable(TDataTable& table) : table_(table) {}

  // Valid until the last cursor has closed the table, also when the index is defined anew meanwhile.
  const TKeyInfo& GetKeyInfo(int index_no);
  void DefinitionsChanged() { current_.fill(nullptr); }

  // One record was changed, which took the table from one change count to another.
  void NoteChange(std::uint32_t before, std::uint32_t after, int record_no);

  // The records changed since then. False: that is not known, or there are too many to follow one by one.
  bool GetChangesSince(std::uint32_t count, std::vector<int>& records) const;

  int Readings = 0;  // reading operations under way, one within the other

  std::uint32_t TemporaryIndexesAt = 0;  // what others had changed when the temporary indexes were right

  // The records that are not deleted, as some cursor has found them when the table had that change count.
  std::uint32_t LiveChanges = 0;
  TRecordsBitmap Live;

 private:
  struct TChange {
    std::uint32_t Before, After;
    int RecordNo;
  };

  TDataTable& table_;
  std::vector<std::unique_ptr<const TKeyInfo>> infos_;  // those of former definitions too
  std::array<const TKeyInfo*, IndexSlots> current_{};
  std::vector<TChange> changes_;  // a ring
  std::size_t next_ = 0;
};
