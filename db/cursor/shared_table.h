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

  // The returned reference is valid as long as this object is, even when the index is defined anew.
  const TKeyInfo& GetKeyInfo(int index_no);
  void DefinitionsChanged() { current_.fill(nullptr); }

  // The change of one record took the table from one change count to another.
  void NoteChange(std::uint32_t before, std::uint32_t after, int record_no);

  // The records that have changed since the table had that change count. False: they are unknown, or too many to follow
  // one by one.
  bool GetChangesSince(std::uint32_t count, std::vector<int>& records) const;

  int Readings = 0;  // reading operations of all cursors, which may be nested

  std::uint32_t TemporaryIndexesAt = 0;  // TDataTable::GetOthersChanges when the temporary indexes were last right

  // The records that are not deleted, found by some cursor when the table had this change count.
  std::uint32_t LiveChanges = 0;
  TRecordsBitmap Live;

 private:
  struct TChange {
    std::uint32_t Before, After;
    int RecordNo;
  };

  TDataTable& table_;
  std::vector<std::unique_ptr<const TKeyInfo>> infos_;  // of former definitions too
  std::array<const TKeyInfo*, IndexSlots> current_{};   // by number; null: to be made
  std::vector<TChange> changes_;                        // a ring, in which the next one takes the place next_
  std::size_t next_ = 0;
};
