#pragma once

#include <cstdint>
#include <vector>

#include "db/cursor/data_cursor.h"

// Records that a cursor reads together, several with each access to the table. The first ones are those behind the
// cursor.
class TRecordBlock {
 public:
  TRecordBlock(TDataCursor& cursor, int capacity)
      : cursor_(cursor),
        block_buffer_(static_cast<std::size_t>(capacity) * static_cast<std::size_t>(cursor.GetRecordBufferSize())),
        block_capacity_(capacity),
        block_index_(capacity - 1),
        block_count_(capacity) {}

  std::uint8_t* Record() { return block_buffer_.data() + std::ptrdiff_t{cursor_.GetRecordBufferSize()} * block_index_; }

  // Goes to the next record. False: there is none, and the last one stays.
  bool Next() {
    if (block_index_ + 1 < block_count_) {
      ++block_index_;
      return true;
    }
    if (block_count_ < block_capacity_) return false;  // the table had no more
    int count = block_capacity_;
    const EngineErrorCode code = cursor_.ReadRecordBlock(count, block_buffer_.data());
    if (code != ENGINE_EOF) cursor_.CheckResult(code);
    if (count == 0) return false;
    block_count_ = count;
    block_index_ = 0;
    return true;
  }

  // Reading leaves the cursor at the last record of the block. This brings it to the one that Next has gone to.
  void PlaceCursor() { cursor_.MoveBy(block_index_ + 1 - block_count_); }

 private:
  TDataCursor& cursor_;
  std::vector<std::uint8_t> block_buffer_;
  const int block_capacity_;
  int block_index_, block_count_;  // before the first reading: behind a full block
};
