#include <algorithm>
#include <unordered_set>
#include <vector>

#include "db/storage/blob_file.h"
#include "db/storage/data_file.h"
#include "db/storage/scrambled.h"
#include "db/values/engine_error.h"

namespace {
std::size_t Index(std::int32_t number) { return static_cast<std::size_t>(number); }

// The block of the same BLOB that names this one as the block before it. Blocks of a BLOB mostly lie together.
TBlockPin FindFollower(TBlobFile& file, TStorageCursor& cursor, const TBlock& block, std::int32_t change_no,
                       const std::unordered_set<std::int32_t>& seen) {
  constexpr std::int32_t Around = 256;
  const std::int32_t number = block.GetNumber(), last = std::min(file.GetLastBlockNo() - number, Around) + number;
  for (std::int32_t at = std::max(1, number - Around); at <= last; ++at) {
    if (at == number || seen.count(at)) continue;
    TBlockPin candidate;
    while (!candidate) candidate = file.ReadBlock(cursor, at, Around);
    if (candidate->GetPrevBlock() == number && candidate->GetOwner() == change_no) return candidate;
  }
  return {};
}

}  // namespace

void TBlobFile::FitBlockSize(std::span<const TBlobPlace> blobs) {
  std::vector<std::int64_t> sizes = {block_size_};
  const std::int64_t blocks = header_.NextBlockNo - std::int64_t{1}, bytes = GetSize() - BlobHeaderSize;
  if (blocks > 0 && bytes / blocks >= LeastBlockSize && bytes / blocks <= 0xFFFF) sizes.push_back(bytes / blocks);
  for (int size = LeastBlockSize; size <= 0xFFFF; size *= 2) sizes.push_back(size);

  const auto count_in_place = [&](std::int64_t size) {
    return std::count_if(blobs.begin(), blobs.end(), [&](const TBlobPlace& blob) {
      std::uint8_t header[BlockHeaderSize];
      if (Read(BlobHeaderSize + (blob.FirstBlock - 1) * size, header, BlockHeaderSize, true) < BlockHeaderSize)
        return false;
      if (table_.IsEncrypted()) ScrambleData(header, BlockHeaderSize);
      return Load<std::int32_t>(header + 10) == blob.ChangeNo;
    });
  };
  std::int64_t best = block_size_;
  std::ptrdiff_t most = -1;
  for (const std::int64_t size : sizes) {
    const std::ptrdiff_t count = count_in_place(size);
    if (count <= most) continue;
    most = count;
    best = size;
  }
  if (best == block_size_) return;
  SetBlockSize(static_cast<int>(best));
  blocks_.Reset(CacheCapacity(), block_size_);
}

bool TBlobFile::VerifyRepairHeader(TStorageCursor& cursor, bool verify_only) {
  bool sound = true;
  const auto report = [&](const std::string& finding) {
    sound = false;
    cursor.DoRepairLog(finding + (verify_only ? "" : ", error fixed"));
  };

  if (GetSize() == 0)
    report("BLOB file missing or empty");
  else if (header_.Version != TableVersion)
    report("Invalid version in BLOB header");
  const std::int64_t blocks_size = std::max<std::int64_t>(0, GetSize() - BlobHeaderSize);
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
  if (verify_only) return sound;

  in_use_.assign(static_cast<std::size_t>(count) + 1, false);
  was_free_ = in_use_;
  losses_ = 0;
  chains_noted_ = false;
  all_checked_ = true;
  for (std::int32_t free = header_.FirstFreeBlock; free > 0 && free <= count && !was_free_[Index(free)];) {
    was_free_[Index(free)] = true;
    free = MustRead(cursor, free)->GetNextBlock();
  }
  header_.Version = TableVersion;
  header_.FirstFreeBlock = 0;
  header_changed_ = true;
  return sound;
}

std::vector<std::int32_t> TBlobFile::CompleteChain(TStorageCursor& cursor, std::int32_t first_block) {
  std::vector<std::int32_t> chain;
  std::int64_t rest = 0;
  std::int32_t owner = 0;
  for (std::int32_t number = first_block; number != 0;) {
    if (number < 0 || number > GetLastBlockNo()) return {};
    const TBlockPin block = MustRead(cursor, number, usual_blocks_);
    if (chain.empty()) {
      rest = block->GetTotalSize();
      owner = block->GetOwner();
    }
    const auto expected = std::min<std::int64_t>(rest, GetBlockDataSize());
    if (expected <= 0 || block->GetUsedBytes() != expected || block->GetOwner() != owner) return {};
    rest -= expected;
    chain.push_back(number);
    number = block->GetNextBlock();
  }
  if (rest != 0) chain.clear();
  return chain;
}

void TBlobFile::NoteChain(TStorageCursor& cursor, std::int32_t first_block, std::int32_t change_no) {
  chains_noted_ = true;
  if (first_block < 1 || first_block > GetLastBlockNo()) return;
  for (auto* blocks : {&in_use_, &was_free_}) blocks->resize(Index(GetLastBlockNo()) + 1);  // some may be new
  try {
    if (MustRead(cursor, first_block, usual_blocks_)->GetOwner() != change_no) return;
    in_use_[Index(first_block)] = true;
    for (const std::int32_t number : CompleteChain(cursor, first_block)) in_use_[Index(number)] = true;
  } catch (...) {
    all_checked_ = false;
    throw;
  }
}

// A whole BLOB that no record has, and that was not deleted.
bool TBlobFile::IsLeftAlone(TStorageCursor& cursor, std::int32_t first_block) {
  if (!chains_noted_ || !all_checked_ || first_block < 1 || first_block > GetLastBlockNo()) return false;
  const std::vector<std::int32_t> chain = CompleteChain(cursor, first_block);
  return !chain.empty() && std::none_of(chain.begin(), chain.end(), [&](std::int32_t number) {
    return in_use_[Index(number)] || was_free_[Index(number)];
  });
}

std::vector<TBlobPlace> TBlobFile::FindLeftAlone(TStorageCursor& cursor) {
  std::vector<TBlobPlace> found;
  for (std::int32_t number = 1; number <= GetLastBlockNo(); ++number) {
    if (in_use_[Index(number)] || was_free_[Index(number)]) continue;
    const TBlockPin block = MustRead(cursor, number, 32);
    if (block->GetPrevBlock() == 0 && block->GetOwner() != 0 && IsLeftAlone(cursor, number))
      found.push_back({number, block->GetOwner()});
  }
  return found;
}

// After a save that was cut off, a record may name its new change number while the old text still stands in its blocks,
// whole. A block that was free holds what has been deleted, which nobody gets back.
bool TBlobFile::AdoptChain(TStorageCursor& cursor, std::int32_t first_block, std::int32_t change_no) {
  if (!IsLeftAlone(cursor, first_block)) return false;
  for (const std::int32_t number : CompleteChain(cursor, first_block)) MustRead(cursor, number)->SetOwner(change_no);
  return true;
}

bool TBlobFile::VerifyRepairBlobs(TStorageCursor& cursor, bool verify_only, bool accept_owner, std::int32_t record_no,
                                  std::int32_t change_no, std::int32_t& first_block) {
  if (first_block == 0) return true;
  try {
    return CheckBlob(cursor, verify_only, accept_owner, record_no, change_no, first_block);
  } catch (...) {
    all_checked_ = false;
    throw;
  }
}

bool TBlobFile::CheckBlob(TStorageCursor& cursor, bool verify_only, bool accept_owner, std::int32_t record_no,
                          std::int32_t change_no, std::int32_t& first_block) {
  const auto report = [&](const char* finding) {
    cursor.DoRepairLog(std::string(finding) + " in BLOB file for physical record # " + std::to_string(record_no) +
                       (verify_only ? "" : ", error fixed"));
    return false;
  };
  const auto lose = [&](const char* finding) {
    if (!verify_only) first_block = 0, ++losses_;
    return report(finding);
  };
  constexpr const char* InvalidOffset = "Invalid BLOB offset";
  constexpr const char* InvalidPointer = "Invalid intra-block pointer";
  constexpr const char* SizeMismatch = "BLOB size mismatch";

  if (first_block < 0 || first_block > GetLastBlockNo()) return lose(InvalidOffset);
  const TBlockPin first = MustRead(cursor, first_block, usual_blocks_);
  bool sound = true;
  const auto is_nobodys = [&](std::int32_t number) {
    return chains_noted_ && all_checked_ && !in_use_[Index(number)] && !was_free_[Index(number)];
  };
  if (first->GetOwner() != change_no) {
    if (accept_owner) {
      if (!verify_only) first->SetOwner(change_no);
    } else if (!verify_only && AdoptChain(cursor, first_block, change_no)) {
      sound = report(InvalidOffset);
    } else if (!verify_only && is_nobodys(first_block) && FindFollower(*this, cursor, *first, change_no, {})) {
      sound = report(InvalidOffset);  // the rest of the chain is this record's
      first->SetOwner(change_no);
    } else {
      return lose(InvalidOffset);
    }
  }
  std::int64_t total = first->GetTotalSize();
  const bool has_size = total > 0;
  if (!has_size) {
    if (verify_only || first->GetUsedBytes() == 0) return lose(SizeMismatch);
    sound = report(SizeMismatch);
    total = INT32_MAX;  // the blocks will tell
  }
  if (!verify_only) first->SetPrevBlock(0);

  std::unordered_set<std::int32_t> seen{first_block};
  std::int64_t sum = 0;  // of the blocks before this one
  const int block_data = GetBlockDataSize();
  // More than fits into a block says nothing: then the size of the whole is to be trusted.
  const auto used_bytes = [&](TBlock& at) {
    if (at.GetUsedBytes() <= block_data) return at.GetUsedBytes();
    const int used = static_cast<int>(std::clamp<std::int64_t>(total - sum, 0, block_data));
    sound = report("Invalid block size");
    if (!verify_only) at.SetUsedBytes(used);
    return used;
  };
  // Behind a damaged block the chain often goes on: the next one still says where it belongs.
  const auto find_next = [&](const TBlock& at) {
    TBlockPin follower = FindFollower(*this, cursor, at, change_no, seen);
    const std::int32_t next = at.GetNextBlock();
    if (follower || next < 1 || next > GetLastBlockNo() || seen.count(next)) return follower;
    TBlockPin stored = MustRead(cursor, next);
    const bool follows = stored->GetPrevBlock() == at.GetNumber() && is_nobodys(next);
    return follows || stored->GetOwner() == change_no ? std::move(stored) : TBlockPin();
  };
  TBlockPin block(first.Get());
  int used = used_bytes(*block);
  bool cut_off = false;
  for (;;) {
    const std::int32_t next = block->GetNextBlock();
    const char* finding = nullptr;
    TBlockPin next_block;
    if (next == 0) {
      if (verify_only || sum + used >= total) break;
      next_block = find_next(*block);
      cut_off = !next_block && has_size && used == block_data;  // a text ends in a block that is not full
      if (!next_block) break;
      finding = SizeMismatch;
    } else if (used != std::min<std::int64_t>(block_data, total - sum)) {
      finding = "Invalid block size";
    } else if (next < 0 || next > GetLastBlockNo()) {
      finding = InvalidPointer;
    } else if (seen.count(next)) {
      finding = "Recursive intra-block pointer";
    } else {
      next_block = MustRead(cursor, next, usual_blocks_);
      if (!accept_owner && (next_block->GetOwner() != change_no || next_block->GetPrevBlock() != block->GetNumber()))
        finding = InvalidPointer;
    }
    if (finding) {
      sound = report(finding);
      if (verify_only) break;
      if (next != 0) next_block = find_next(*block);
      if (!next_block) {
        cut_off = true;
        block->SetNextBlock(0);
        break;
      }
      block->SetUsedBytes(used = block_data);  // as all but the last
      block->SetNextBlock(next_block->GetNumber());
    }
    if (!verify_only) {
      next_block->SetOwner(change_no);
      next_block->SetPrevBlock(block->GetNumber());
      in_use_[Index(next_block->GetNumber())] = true;
    }
    seen.insert(next_block->GetNumber());
    sum += used;
    block = std::move(next_block);
    used = used_bytes(*block);
  }
  if (cut_off && sum + used < total && !verify_only) ++losses_;
  if (sum + used != total) {
    if (sum + used == 0 && (verify_only || total > block_data)) return lose(SizeMismatch);
    if (has_size) sound = report(SizeMismatch);
    if (!verify_only) {
      // Of the two sizes that the last block may have the larger one loses nothing, but it may only add zeros.
      if (const std::int64_t rest = total - sum; rest > 0 && rest <= block_data) {
        const auto [least, most] = std::minmax({static_cast<int>(rest), used});
        const std::uint8_t* data = block->Data();
        const bool is_longer = std::any_of(data + least, data + most, [](int byte) { return byte != 0; });
        block->SetUsedBytes(used = is_longer ? most : least);
      }
      first->SetTotalSize(static_cast<std::int32_t>(sum + used));
    }
  }
  if (!verify_only) in_use_[Index(first_block)] = true;
  return sound;
}

void TBlobFile::RebuildFreeBlocks(TStorageCursor& cursor) {
  if (!all_checked_) return;  // some BLOB's blocks may seem free and are not
  TBlockPin last;
  for (std::int32_t number = 1; number <= GetLastBlockNo() && Index(number) < in_use_.size(); ++number) {
    if (in_use_[Index(number)]) continue;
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
