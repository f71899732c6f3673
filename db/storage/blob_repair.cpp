/*
 * Finds and mends damage in a BLOB file's header, links and sizes. A repair needs a fixed order:
 * VerifyRepairHeader settles block size and count and empties the free list, VerifyRepairBlobs
 * follows the chain of each BLOB and notes its blocks in in_use_, and RebuildFreeBlocks links the
 * blocks that no chain has claimed. With verify_only nothing is mended, but in_use_ still fills,
 * so that a block in two chains is noticed.
 */
#include <algorithm>

#include "db/storage/blob_file.h"
#include "db/storage/data_file.h"
#include "db/storage/scrambled.h"
#include "db/values/engine_error.h"

// How many of the first blocks hold something and have a header that is possible, if they are of that size. The zeros
// behind a short text are no header.
int TBlobFile::CountPossibleBlocks(int size) {
  constexpr std::int32_t most = 1000;
  const std::int32_t last = GetLastBlockNo();
  int possible = 0;
  for (std::int32_t number = 1; number <= std::min(last, most); ++number) {
    std::uint8_t bytes[BlockHeaderSize];
    const std::int64_t position = BlobHeaderSize + std::int64_t{number - 1} * size;
    if (position + size > GetSize()) break;
    Read(position, bytes, BlockHeaderSize);
    if (table_.IsEncrypted()) ScrambleData(bytes, BlockHeaderSize);
    const auto is_block = [&](int at) {
      return Load<std::int32_t>(bytes + at) >= 0 && Load<std::int32_t>(bytes + at) <= last;
    };
    // The limit depends on the size being tried: with a wrong one, the bytes read here come from
    // the middle of some block and seldom pass.
    const int used = Load<std::uint16_t>(bytes + 8);
    possible += is_block(0) && is_block(4) && used > 0 && used <= size - BlockHeaderSize;
  }
  return possible;
}

// One wrong bit in the data header's block size would cost all BLOBs. The length of this file tells the size, too.
bool TBlobFile::FitBlockSize() {
  // For example, 1536 bytes with two blocks measure (1536 - 512) / 2 = 512.
  const std::int64_t blocks = GetLastBlockNo(), measured = blocks > 0 ? (GetSize() - BlobHeaderSize) / blocks : 0;
  if (measured < LeastBlockSize || measured > UINT16_MAX) return false;
  const int size = static_cast<int>(measured);
  // A tie keeps the present size, so a sound table is not changed.
  if (CountPossibleBlocks(size) <= CountPossibleBlocks(block_size_)) return false;
  block_size_ = size;
  // Cached blocks have the old size and were read from the wrong places, so they are dropped
  // unwritten.
  blocks_.Reset(CacheCapacity(), block_size_);
  return true;
}

bool TBlobFile::VerifyRepairHeader(TStorageCursor& cursor, bool verify_only) {
  bool sound = true;
  const auto report = [&](const std::string& finding) {
    sound = false;
    cursor.DoRepairLog(finding + (verify_only ? "" : ", error fixed"));
  };

  if (!verify_only && FitBlockSize()) report("Invalid BLOB block size in table header");
  if (GetSize() == 0)
    report("BLOB file missing or empty");
  else if (header_.Version != TableVersion)
    report("Invalid version in BLOB header");
  const std::int64_t blocks_size = std::max<std::int64_t>(0, GetSize() - BlobHeaderSize);
  // A block that is cut off at the end does not count: 1541 bytes leave 1029 behind the header,
  // which is two blocks and 5 stray bytes.
  const auto count = static_cast<std::int32_t>(std::min<std::int64_t>(blocks_size / block_size_, MaxBlobBlocks));
  if (blocks_size % block_size_ != 0) {
    report("BLOB blocks not aligned on even block size boundaries");
    if (!verify_only) {
      SetSize(GetSize() - blocks_size % block_size_);
      table_.MarkWritten();
      if (table_.Directory().Settings().ForceBufferFlush) Flush();
    }
  }
  if (header_.NextBlockNo != count + 1) {
    report("Physical BLOB block count not correct");
    if (!verify_only) header_.NextBlockNo = count + 1;
  }
  if (header_.FirstFreeBlock < 0 || header_.FirstFreeBlock > count) report("Invalid free BLOB block pointer in header");
  in_use_.clear();
  losses_ = 0;
  if (verify_only) return sound;

  header_.Version = TableVersion;
  // The old list may name blocks that are in use, so it is given up even if its start looks
  // possible.
  header_.FirstFreeBlock = 0;
  header_changed_ = true;
  return sound;
}

bool TBlobFile::VerifyRepairBlobs(TStorageCursor& cursor, bool verify_only, bool accept_owner, std::int32_t record_no,
                                  std::int32_t change_no, std::int32_t& first_block) {
  if (first_block == 0) return true;
  bool sound = true;
  const auto report = [&](const char* finding) {
    sound = false;
    cursor.DoRepairLog(std::string(finding) + " in BLOB file for physical record # " + std::to_string(record_no) +
                       (verify_only ? "" : ", error fixed"));
  };
  const auto lose = [&](const char* finding) {
    report(finding);
    if (!verify_only) first_block = 0, ++losses_;
    return false;
  };
  const char* fault = nullptr;
  // Claims a block for this chain, or returns an empty pin with the reason in fault. The owner is
  // tested before the number enters in_use_, so a link into a foreign chain does not take that
  // chain's block away.
  const auto take = [&](std::int32_t number, std::int32_t previous) -> TBlockPin {
    fault = "Invalid intra-block pointer";
    if (number < 1 || number > GetLastBlockNo()) return {};
    TBlockPin block = MustRead(cursor, number, usual_blocks_);
    if (block->GetOwner() != change_no && !accept_owner) return {};
    if (block->GetOwner() == 0 && block->GetUsedBytes() == 0) return {};  // a lost sector
    fault = "Recursive intra-block pointer";
    // A number that is already there belongs to an earlier BLOB or to this chain, which then runs
    // in a circle. This also bounds the loop below.
    if (!in_use_.insert(number).second) return {};
    if (verify_only) return block;
    block->SetOwner(change_no);
    block->SetPrevBlock(previous);
    return block;
  };

  const TBlockPin first = take(first_block, 0);
  if (!first) return lose("Invalid BLOB offset");
  const int full = GetBlockDataSize();
  std::int64_t sum = 0;  // of the blocks before this one
  TBlockPin last(first.Get());
  for (; last->GetNextBlock() != 0; sum += full) {
    TBlockPin next = take(last->GetNextBlock(), last->GetNumber());
    if (!next) {
      report(fault);
      if (verify_only) return false;
      // The chain ends here now. The size check below then fits the total size to the blocks that
      // are left.
      last->SetNextBlock(0);
      break;
    }
    if (last->GetUsedBytes() != full) {
      report("Invalid block size");
      if (!verify_only) last->SetUsedBytes(full);
    }
    last = std::move(next);
  }

  // Of the two sizes that the last block may have the larger one loses nothing, but it must add more than zeros.
  const std::int64_t used = last->GetUsedBytes(), rest = first->GetTotalSize() - sum;
  if (used == rest && used <= full) return sound;
  // A size that a block cannot have counts as 0, so the other one wins. If both are impossible,
  // the BLOB is lost.
  const auto [least, most] = std::minmax({used <= full ? used : 0, rest > 0 && rest <= full ? rest : 0});
  if (most == 0) return lose("BLOB size mismatch");
  const bool has_more = std::any_of(last->Data() + least, last->Data() + most, [](int byte) { return byte != 0; });
  const auto size = static_cast<int>(least == 0 || has_more ? most : least);
  report("BLOB size mismatch");
  if (verify_only) return false;
  // If a chain of 1482 bytes was cut after its first block, used is 494 and rest 1482: text is
  // missing.
  losses_ += used == full && rest > full;  // a text ends in a block that is not full
  last->SetUsedBytes(size);
  first->SetTotalSize(static_cast<std::int32_t>(sum + size));
  return false;
}

void TBlobFile::RebuildFreeBlocks(TStorageCursor& cursor) {
  TBlockPin last;
  for (std::int32_t number = 1; number <= GetLastBlockNo(); ++number) {
    // Blocks missing from in_use_ are emptied, so the chains of the whole table must have been
    // checked before.
    if (in_use_.count(number)) continue;
    TBlockPin block = MustRead(cursor, number, 32);
    block->Forget();
    if (last)
      last->SetNextBlock(number);
    else
      SetFirstFreeBlock(number);
    last = std::move(block);
  }
  if (last) last->SetNextBlock(0);
}
