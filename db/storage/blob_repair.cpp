#include <algorithm>
#include <unordered_set>
#include <vector>

#include "db/storage/blob_file.h"
#include "db/storage/data_file.h"
#include "db/storage/scrambled.h"
#include "db/values/engine_error.h"

namespace {
std::size_t Index(std::int32_t number) { return static_cast<std::size_t>(number); }

// Not the first one of its BLOB.
bool IsInside(const TBlock& block) { return block.GetPrevBlock() != 0 && block.GetTotalSize() == 0; }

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
  if (best == block_size_ || 2 * most <= std::ssize(blobs)) return;  // some fit anything by chance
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
  adopts_ = all_checked_ = true;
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

bool TBlobFile::NoteChain(TStorageCursor& cursor, std::int32_t first_block, std::int32_t change_no) {
  chains_noted_ = true;
  if (first_block < 1 || first_block > GetLastBlockNo()) return false;
  for (auto* blocks : {&in_use_, &was_free_}) blocks->resize(Index(GetLastBlockNo()) + 1);  // some may be new
  try {
    const TBlockPin first = MustRead(cursor, first_block, usual_blocks_);
    if (first->GetOwner() != change_no || IsInside(*first)) return false;
    in_use_[Index(first_block)] = true;
    for (const std::int32_t number : CompleteChain(cursor, first_block)) in_use_[Index(number)] = true;
    return true;
  } catch (...) {
    all_checked_ = false;
    throw;
  }
}

// A whole BLOB that no record has, and that was not deleted.
bool TBlobFile::IsLeftAlone(TStorageCursor& cursor, std::int32_t first_block) {
  if (!adopts_ || !chains_noted_ || !all_checked_ || first_block < 1 || first_block > GetLastBlockNo()) return false;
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

// --- One BLOB ------------------------------------------------------------------------------------------------------

// Follows the chain of one BLOB from its first block on: is it that record's, does each block lead to the next one, and
// does the size of the whole agree with them? A repair mends what it finds on the way.
class TBlobFile::TBlobCheck {
 public:
  TBlobCheck(TBlobFile& file, TStorageCursor& cursor, bool verify_only, bool accept_owner, std::int32_t record_no,
             std::int32_t change_no)
      : file_(file),
        cursor_(cursor),
        verify_only_(verify_only),
        accept_owner_(accept_owner),
        record_no_(record_no),
        change_no_(change_no),
        block_data_(file.GetBlockDataSize()) {}

  bool Check(std::int32_t& first_block);  // 0 afterwards: it is lost

 private:
  static constexpr const char* InvalidOffset = "Invalid BLOB offset";
  static constexpr const char* InvalidPointer = "Invalid intra-block pointer";
  static constexpr const char* InvalidSize = "Invalid block size";
  static constexpr const char* SizeMismatch = "BLOB size mismatch";

  void Report(const char* finding);
  bool Lose(std::int32_t& first_block, const char* finding);

  // These two are false when the BLOB is lost.
  bool TakeFirstBlock(TBlock& first);
  bool TakeSize(const TBlock& first);

  void FollowChain(TBlockPin& block);  // afterwards the last one
  TBlockPin NextBlock(TBlock& block);  // nothing: it is the last one
  const char* FindFault(const TBlock& block, TBlockPin& next);
  TBlockPin FindNext(const TBlock& block);
  int UsedBytes(TBlock& block);

  bool CheckSize(TBlock& first, TBlock& last);  // false: nothing is left

  bool IsNobodys(std::int32_t number) const {
    return file_.adopts_ && file_.chains_noted_ && file_.all_checked_ && !file_.in_use_[Index(number)] &&
           !file_.was_free_[Index(number)];
  }

  TBlobFile& file_;
  TStorageCursor& cursor_;
  const bool verify_only_, accept_owner_;
  const std::int32_t record_no_, change_no_;
  const int block_data_;

  bool sound_ = true;
  std::int64_t total_ = 0;  // as the first block tells
  bool has_size_ = true;    // it does
  std::unordered_set<std::int32_t> seen_;
  std::int64_t sum_ = 0;  // of the blocks before this one
  int used_ = 0;          // in this one
  bool cut_off_ = false;  // the rest of the chain was not found
};

bool TBlobFile::TBlobCheck::Check(std::int32_t& first_block) {
  if (first_block < 0 || first_block > file_.GetLastBlockNo()) return Lose(first_block, InvalidOffset);
  const TBlockPin first = file_.MustRead(cursor_, first_block, file_.usual_blocks_);
  if (!TakeFirstBlock(*first)) return Lose(first_block, InvalidOffset);
  if (!TakeSize(*first)) return Lose(first_block, SizeMismatch);
  if (!verify_only_) first->SetPrevBlock(0);

  TBlockPin last(first.Get());
  FollowChain(last);
  if (!CheckSize(*first, *last)) return Lose(first_block, SizeMismatch);
  if (!verify_only_) file_.in_use_[Index(first_block)] = true;
  return sound_;
}

void TBlobFile::TBlobCheck::Report(const char* finding) {
  sound_ = false;
  cursor_.DoRepairLog(std::string(finding) + " in BLOB file for physical record # " + std::to_string(record_no_) +
                      (verify_only_ ? "" : ", error fixed"));
}

bool TBlobFile::TBlobCheck::Lose(std::int32_t& first_block, const char* finding) {
  if (!verify_only_) first_block = 0, ++file_.losses_;
  Report(finding);
  return false;
}

bool TBlobFile::TBlobCheck::TakeFirstBlock(TBlock& first) {
  if (first.GetOwner() == change_no_) return true;
  if (!accept_owner_) {
    if (verify_only_) return false;
    if (file_.AdoptChain(cursor_, first.GetNumber(), change_no_)) {
      Report(InvalidOffset);
      return true;
    }
    // The rest of the chain may be this record's.
    if (!IsNobodys(first.GetNumber()) || !FindFollower(file_, cursor_, first, change_no_, {})) return false;
    Report(InvalidOffset);
  }
  if (!verify_only_) first.SetOwner(change_no_);
  return true;
}

bool TBlobFile::TBlobCheck::TakeSize(const TBlock& first) {
  total_ = first.GetTotalSize();
  has_size_ = total_ > 0;
  if (has_size_) return true;
  if (verify_only_ || (IsInside(first) && !file_.adopts_) || first.GetUsedBytes() == 0) return false;
  Report(SizeMismatch);
  total_ = INT32_MAX;  // the blocks will tell
  return true;
}

void TBlobFile::TBlobCheck::FollowChain(TBlockPin& block) {
  seen_.insert(block->GetNumber());
  used_ = UsedBytes(*block);
  while (TBlockPin next = NextBlock(*block)) {
    if (!verify_only_) {
      next->SetOwner(change_no_);
      next->SetPrevBlock(block->GetNumber());
      file_.in_use_[Index(next->GetNumber())] = true;
    }
    seen_.insert(next->GetNumber());
    sum_ += used_;
    block = std::move(next);
    used_ = UsedBytes(*block);
  }
}

TBlockPin TBlobFile::TBlobCheck::NextBlock(TBlock& block) {
  const bool is_last = block.GetNextBlock() == 0;
  if (is_last) {
    if (verify_only_ || sum_ + used_ >= total_) return {};
  } else {
    TBlockPin next;
    const char* finding = FindFault(block, next);
    if (!finding) return next;
    Report(finding);
    if (verify_only_) return {};
  }
  TBlockPin next = FindNext(block);
  if (!next) {
    cut_off_ = !is_last || (has_size_ && used_ == block_data_);  // a text ends in a block that is not full
    block.SetNextBlock(0);
    return {};
  }
  if (is_last) Report(SizeMismatch);
  block.SetUsedBytes(used_ = block_data_);  // as all but the last
  block.SetNextBlock(next->GetNumber());
  return next;
}

// On the way from one block to the next, which it reads. Null: there is none.
const char* TBlobFile::TBlobCheck::FindFault(const TBlock& block, TBlockPin& next) {
  const std::int32_t number = block.GetNextBlock();
  if (used_ != std::min<std::int64_t>(block_data_, total_ - sum_)) return InvalidSize;
  if (number < 0 || number > file_.GetLastBlockNo()) return InvalidPointer;
  if (seen_.count(number)) return "Recursive intra-block pointer";
  next = file_.MustRead(cursor_, number, file_.usual_blocks_);
  if (accept_owner_) return nullptr;
  return next->GetOwner() == change_no_ && next->GetPrevBlock() == block.GetNumber() ? nullptr : InvalidPointer;
}

// Behind a damaged block the chain often goes on: the next one still says where it belongs.
TBlockPin TBlobFile::TBlobCheck::FindNext(const TBlock& block) {
  TBlockPin follower = FindFollower(file_, cursor_, block, change_no_, seen_);
  const std::int32_t next = block.GetNextBlock();
  if (follower || next < 1 || next > file_.GetLastBlockNo() || seen_.count(next)) return follower;
  TBlockPin stored = file_.MustRead(cursor_, next);
  const bool follows = stored->GetPrevBlock() == block.GetNumber() && IsNobodys(next);
  return follows || stored->GetOwner() == change_no_ ? std::move(stored) : TBlockPin();
}

// More than fits into a block says nothing: then the size of the whole is to be trusted.
int TBlobFile::TBlobCheck::UsedBytes(TBlock& block) {
  if (block.GetUsedBytes() <= block_data_) return block.GetUsedBytes();
  const int used = static_cast<int>(std::clamp<std::int64_t>(total_ - sum_, 0, block_data_));
  Report(InvalidSize);
  if (!verify_only_) block.SetUsedBytes(used);
  return used;
}

bool TBlobFile::TBlobCheck::CheckSize(TBlock& first, TBlock& last) {
  const std::int64_t found = sum_ + used_;
  if (found == total_) return true;
  if (cut_off_ && found < total_ && !verify_only_) ++file_.losses_;
  if (found == 0 && (verify_only_ || total_ > block_data_)) return false;
  if (has_size_) Report(SizeMismatch);
  if (verify_only_) return true;

  // Of the two sizes that the last block may have the larger one loses nothing, but it may only add zeros.
  if (const std::int64_t rest = total_ - sum_; rest > 0 && rest <= block_data_) {
    const auto [least, most] = std::minmax({static_cast<int>(rest), used_});
    const std::uint8_t* data = last.Data();
    const bool is_longer = std::any_of(data + least, data + most, [](int byte) { return byte != 0; });
    last.SetUsedBytes(used_ = is_longer ? most : least);
  }
  first.SetTotalSize(static_cast<std::int32_t>(sum_ + used_));
  return true;
}

bool TBlobFile::VerifyRepairBlobs(TStorageCursor& cursor, bool verify_only, bool accept_owner, std::int32_t record_no,
                                  std::int32_t change_no, std::int32_t& first_block) {
  if (first_block == 0) return true;
  try {
    return TBlobCheck(*this, cursor, verify_only, accept_owner, record_no, change_no).Check(first_block);
  } catch (...) {
    all_checked_ = false;
    throw;
  }
}

// --- Free blocks ---------------------------------------------------------------------------------------------------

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
