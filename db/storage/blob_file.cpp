/*
 * Moves BLOBs between memory and a file of blocks by way of a cache. TBlobBuffer follows or builds
 * a chain through pinned blocks that TBlobFile hands out; changes only mark blocks dirty, and
 * WriteDirtyBlocks and WriteHeader carry them to the file later. The header in memory holds the
 * head of the free list and the next block number, which allocation and freeing move. When
 * ReadBlock comes back empty, loading starts from the beginning, while the paths that change
 * chains repeat the single read through MustRead.
 */
#include "db/storage/blob_file.h"

#include <algorithm>

#include "db/storage/data_file.h"
#include "db/storage/scrambled.h"
#include "db/values/engine_error.h"

namespace {

constexpr int MostReadSize = 1 << 20;
constexpr int MostWriteSize = 1 << 19;  // the processor's cache holds it until the journal has copied it
constexpr int GrowStep = 64;

}  // namespace

// --- Blocks --------------------------------------------------------------------------------------------------

void TBlock::WriteData(const void* data, int count) {
  // The count must not exceed the block's data size; nothing checks it here.
  std::memcpy(&bytes_[BlockHeaderSize], data, static_cast<std::size_t>(count));
  // The rest is zeroed so that no bytes of longer, earlier contents stay behind the new ones.
  std::fill(bytes_.begin() + BlockHeaderSize + count, bytes_.end(), std::uint8_t{0});
  Store<std::uint16_t>(&bytes_[8], static_cast<std::uint16_t>(count));
  MarkDirty();
}

void TBlock::Forget() {
  SetOwner(0);
  const auto data = bytes_.begin() + BlockHeaderSize;
  // A block whose data is zero already is not marked dirty for its data; SetOwner has marked it if
  // the owner changed.
  if (std::all_of(data, bytes_.end(), [](int byte) { return byte == 0; })) return;
  std::fill(data, bytes_.end(), std::uint8_t{0});
  MarkDirty();
}

void TBlock::Clear() {
  std::fill(bytes_.begin(), bytes_.end(), std::uint8_t{0});
  MarkDirty();
}

// --- The file and its header ---------------------------------------------------------------------------------

TBlobFile::TBlobFile(TTableOfFiles& table) : table_(table) {}

TBlobFile::~TBlobFile() { TBlobFile::Close(); }

void TBlobFile::Fail(std::uint16_t code) const {
  RaiseTableError(code, table_.GetTableName(), table_.GetDatabaseName());
}

void TBlobFile::SetBlockSize(int size) {
  // The upper limit keeps the count of used bytes within the 16 bits that a block header has for
  // it.
  if (size < LeastBlockSize || size > 0xFFFF) Fail(ENGINE_HEADERCORRUPT);
  block_size_ = size;
}

void TBlobFile::Open() {
  if (IsOpen()) return;
  TFileHandler::Open();
  try {
    ReadHeader();
    if (!table_.ForgivesHeaders()) CheckVersion();
  } catch (...) {
    // A header that cannot be read or has another version must not leave the file open.
    Close();
    throw;
  }
  blocks_.Reset(CacheCapacity(), block_size_);
  statistics_ = {};
}

void TBlobFile::Close() {
  blocks_.Reset(0, 0);
  in_use_.clear();
  TFileHandler::Close();
}

void TBlobFile::CreateFile() {
  TFileHandler::CreateFile();
  header_ = {};
  // Makes the next WriteHeader write even without force, as the new file has no header yet.
  header_changed_ = true;
  blocks_.Reset(CacheCapacity(), block_size_);
  statistics_ = {};
}

void TBlobFile::EmptyFile() {
  SetSize(BlobHeaderSize);
  table_.MarkWritten();
  if (table_.Directory().Settings().ForceBufferFlush) Flush();
  // The count survives the emptying: if it began at 0 again, it could equal the one that another
  // user remembers, and RefreshHeader would miss the change.
  const std::int32_t change_count = header_.ChangeCount;
  header_ = {};
  header_.ChangeCount = change_count;
  header_changed_ = true;
}

TBlobHeader TBlobFile::LoadHeader() {
  std::uint8_t stored[BlobHeaderSize] = {};
  // Where headers are forgiven, a short read leaves zeros in the missing bytes, and a header that
  // is not whole is not unscrambled.
  const bool whole = Read(0, stored, BlobHeaderSize, table_.ForgivesHeaders()) == BlobHeaderSize;
  if (whole && table_.IsEncrypted()) ScrambleData(stored, BlobHeaderSize);
  TBlobHeader header;
  header.ChangeCount = Load<std::int32_t>(stored);
  header.Version = stored[8];
  header.FirstFreeBlock = Load<std::int32_t>(stored + 9);
  header.NextBlockNo = Load<std::int32_t>(stored + 13);
  return header;
}

void TBlobFile::ReadHeader() {
  header_ = LoadHeader();
  header_changed_ = false;
}

bool TBlobFile::RefreshHeader() {
  const TBlobHeader header = LoadHeader();
  // The change count alone decides. When it differs, the header from the file replaces the one in
  // memory, including changes not yet written.
  if (header.ChangeCount == header_.ChangeCount) return false;
  header_ = header;
  header_changed_ = false;
  return true;
}

bool TBlobFile::WriteHeader(bool force) {
  if (!force && !header_changed_) return false;
  // If the write raises, the header still counts as changed and a later call tries again. The old
  // value is kept because byte 17 records whether there was a change or the write was only forced.
  const bool changed = std::exchange(header_changed_, true);  // until it is written
  header_.ChangeCount = Successor(header_.ChangeCount);
  std::uint8_t stored[BlobHeaderSize] = {};
  Store<std::int32_t>(stored, header_.ChangeCount);
  stored[8] = header_.Version;
  Store<std::int32_t>(stored + 9, header_.FirstFreeBlock);
  Store<std::int32_t>(stored + 13, header_.NextBlockNo);
  stored[17] = changed;
  if (table_.IsEncrypted()) ScrambleData(stored, BlobHeaderSize);
  Write(0, stored, BlobHeaderSize);
  header_changed_ = false;
  table_.MarkWritten();
  return true;
}

void TBlobFile::MarkHeaderChanged() {
  // The count rises here and once more when WriteHeader writes.
  header_.ChangeCount = Successor(header_.ChangeCount);
  header_changed_ = true;
  table_.MarkWritten();
}

void TBlobFile::CheckVersion() const {
  if (header_.Version != TableVersion) Fail(ENGINE_OLDVERSION);
}

void TBlobFile::CheckHeader() {
  CheckVersion();
  const std::int64_t size = GetSize() - BlobHeaderSize;
  // With blocks of 512 bytes, a file of 2048 has 1536 behind the header, so three blocks, and
  // NextBlockNo must be 4. The free list may then start at 1 to 3, or be 0 for none.
  const bool fits = size % block_size_ == 0 && size / block_size_ + 1 == header_.NextBlockNo;
  if (!fits || header_.FirstFreeBlock < 0 || header_.FirstFreeBlock >= header_.NextBlockNo) Fail(ENGINE_HEADERCORRUPT);
}

// --- The cache -----------------------------------------------------------------------------------------------

std::int64_t TBlobFile::BlockPosition(std::int32_t number) const {
  // Block numbers start at 1. The product is taken in 64 bits because number and size together may
  // exceed 32.
  return BlobHeaderSize + std::int64_t{number - 1} * block_size_;
}

int TBlobFile::CacheCapacity() const {
  const TStorageSettings& settings = table_.Directory().Settings();
  // The stricter of the two settings counts, but LeastCacheSize and one block are lower limits
  // that settings cannot undercut.
  const int asked = std::min(settings.MaxTableBlobBufferSize / block_size_, settings.MaxTableBlobBufferCount);
  return std::max({1, asked, LeastCacheSize / (block_size_ + static_cast<int>(sizeof(TBlock)))});
}

void TBlobFile::DropCachedBlocks() {
  blocks_.DropAll();
  ForgetReplaced();
}

void TBlobFile::TrimCache() {
  const int capacity = CacheCapacity();
  // While the table keeps its changes, nothing may reach the file from here, even if the cache is
  // over its capacity.
  if (blocks_.GetCount() > capacity && !table_.KeepsChanges()) WriteDirtyBlocks();
  blocks_.Trim(capacity);
}

// Makes the cache fit for so many more blocks, without touching what is changed or in use.
void TBlobFile::MakeRoom(int count) {
  if (blocks_.HasRoom(count)) return;
  if (!table_.KeepsChanges()) WriteDirtyBlocks();
  // Writing may have made enough room. If not, the cache grows by at least GrowStep, so that
  // adding blocks one by one does not enlarge it each time.
  if (!blocks_.HasRoom(count)) blocks_.Grow(std::max(count, GrowStep));
}

void TBlobFile::ReadRun(std::int32_t first, int count) {
  MakeRoom(count);  // may write, so it comes before the read
  const auto size = static_cast<std::size_t>(block_size_);
  if (buffer_.size() < size * static_cast<std::size_t>(count)) buffer_.resize(size * static_cast<std::size_t>(count));
  // New blocks that are not written yet may lie behind the end of the file.
  const int read = Read(BlockPosition(first), buffer_.data(), block_size_ * count, true);
  ++statistics_.Reads;

  // A part of a block at the end of the file is left out; ReadBlock then misses the block and
  // raises.
  for (int i = 0; i < read / block_size_; ++i) {
    // A block that is cached already may hold changes the file lacks, so the bytes just read must
    // not replace it. A run of one needs no look, as ReadBlock has just missed that block.
    if (count > 1 && blocks_.Find(first + i)) continue;
    std::uint8_t* bytes = blocks_.Add(first + i).bytes_.data();
    std::memcpy(bytes, &buffer_[size * static_cast<std::size_t>(i)], size);
    if (table_.IsEncrypted()) ScrambleBlock(bytes, size);
  }
}

void TBlobFile::ScrambleBlock(std::uint8_t* bytes, std::size_t size) {
  // Header and data are scrambled as two separate runs. Reading and writing both come through
  // here, so the split must stay the same for files to remain readable.
  ScrambleData(bytes, BlockHeaderSize);
  ScrambleData(bytes + BlockHeaderSize, size - BlockHeaderSize);
}

TBlockPin TBlobFile::ReadBlock(TStorageCursor& cursor, std::int32_t number, int ahead) {
  // A cached block is returned without taking the read lock or checking its number.
  if (TBlock* cached = blocks_.Find(number)) {
    ++statistics_.Hits;
    return TBlockPin(cached);
  }
  if (!table_.Directory().Settings().StrictChangeDetection && cursor.ReadLock()) return {};
  if (number < 1 || number >= header_.NextBlockNo) Fail(ENGINE_MEMOCORRUPT);
  // The run ends with the last block of the file and fills at most half the cache. With
  // NextBlockNo 11, a read from block 8 takes 8, 9 and 10 at most.
  const int most = std::min({MostReadSize / block_size_, blocks_.GetCapacity() / 2, header_.NextBlockNo - number});
  ReadRun(number, std::clamp(ahead, 1, std::max(1, most)));
  TBlock* block = blocks_.Find(number);
  if (!block) Fail(ENGINE_MEMOCORRUPT);
  return TBlockPin(block);
}

TBlockPin TBlobFile::MustRead(TStorageCursor& cursor, std::int32_t number, int ahead) {
  // An empty pin means that the caches were dropped, so the same block is simply asked for again.
  for (;;)
    if (TBlockPin block = ReadBlock(cursor, number, ahead)) return block;
}

void TBlobFile::KeepReplaced(const TBlock& block) {
  // Numbers and bytes grow together, block_size_ bytes for each number; PutBack relies on that to
  // find the last block's bytes at the end.
  replaced_.push_back(block.GetNumber());
  replaced_bytes_.insert(replaced_bytes_.end(), block.bytes_.begin(), block.bytes_.end());
}

void TBlobFile::ForgetReplaced() {
  replaced_.clear();
  replaced_bytes_.clear();
}

void TBlobFile::PutBack(TStorageCursor& cursor, std::size_t kept) {
  // Goes backwards, so a block that was kept twice ends with its oldest contents.
  while (replaced_.size() > kept) {
    const TBlockPin block = MustRead(cursor, replaced_.back());
    const auto old = replaced_bytes_.end() - block_size_;
    std::copy(old, replaced_bytes_.end(), block->bytes_.begin());
    block->MarkDirty();
    replaced_bytes_.erase(old, replaced_bytes_.end());
    replaced_.pop_back();
  }
}

bool TBlobFile::WriteDirtyBlocks() {
  const std::vector<TBlock*>& changed = blocks_.Changed();
  const auto size = static_cast<std::size_t>(block_size_);
  WriteNeighbours(
      changed, size, MostWriteSize, buffer_,
      [&](const TBlock& block, std::uint8_t* bytes) {
        std::memcpy(bytes, block.bytes_.data(), size);
        // Only the copy is scrambled; the cached block stays readable.
        if (table_.IsEncrypted()) ScrambleBlock(bytes, size);
      },
      [&](const TBlock& first, const std::uint8_t* bytes, int count) {
        Write(BlockPosition(first.GetNumber()), bytes, count);
        table_.MarkWritten();
        ++statistics_.Writes;
      },
      [&](TBlock& block) { blocks_.Written(block); });
  return !changed.empty();
}

// --- Chains --------------------------------------------------------------------------------------------------

void TBlobFile::SetFirstFreeBlock(std::int32_t number) {
  // Leaves the change count alone; WriteHeader raises it.
  if (number == header_.FirstFreeBlock) return;
  header_.FirstFreeBlock = number;
  header_changed_ = true;
}

TBlockPin TBlobFile::AllocBlock(TStorageCursor& cursor, std::int32_t owner) {
  const std::int32_t free = header_.FirstFreeBlock;
  if (free > 0 && free < header_.NextBlockNo) {
    TBlockPin block = MustRead(cursor, free, 16);
    // A damaged list may run in a circle and come back to a block that this owner has just been given.
    if (block->GetOwner() != owner) {
      SetFirstFreeBlock(block->GetNextBlock());
      block->Clear();
      return block;
    }
  }
  // Reached when the list is empty, its head is out of range, or the head belongs to this owner
  // already. The list is given up as a whole, and the new block comes from the end of the file.
  SetFirstFreeBlock(0);

  const std::int32_t number = header_.NextBlockNo;
  // Adding the block size checks the end of the new block, not just its beginning.
  if (number < 1 || number > MaxBlobBlocks || BlockPosition(number) + block_size_ > MaxTableFileSize)
    Fail(ENGINE_TABLEFULL);
  MakeRoom(1);
  TBlockPin block(&blocks_.Add(number));
  block->Clear();
  ++header_.NextBlockNo;
  header_changed_ = true;
  return block;
}

std::vector<std::int32_t> TBlobFile::FollowChain(TStorageCursor& cursor, std::int32_t number, bool fix_owner,
                                                 std::int32_t change_no) {
  std::vector<std::int32_t> chain;
  std::int32_t earlier = 0;  // the block at the last power of two: a chain in a circle comes back to one of them
  int needed = 1;
  while (number != 0) {
    if (number < 0 || number > GetLastBlockNo() || number == earlier) Fail(ENGINE_MEMOCORRUPT);
    // True for sizes 0, 1, 3, 7 and so on. In a circle 5, 6, 7, block 5 is remembered again at
    // size 3 and met at size 6, which raises.
    if ((chain.size() & (chain.size() + 1)) == 0) earlier = number;
    const TBlockPin block = MustRead(cursor, number, needed);
    if (!fix_owner && block->GetOwner() != change_no) Fail(ENGINE_MEMOCORRUPT);
    // The first block tells how many to read ahead: 1000 bytes in blocks with 494 of data make 3,
    // of which 2 remain. A wrong size only makes reading slower, as ReadBlock limits the run.
    if (chain.empty()) needed = std::max(0, block->GetTotalSize()) / GetBlockDataSize() + 1;
    needed = std::max(1, needed - 1);
    chain.push_back(number);
    number = block->GetNextBlock();
  }
  return chain;
}

// The last block given back becomes the first free one. Free blocks have no owner, so that a cursor which still holds
// the deleted record notices, and no contents, so that nothing deleted is passed on with the files.
void TBlobFile::FreeBlocks(TStorageCursor& cursor, std::span<const std::int32_t> blocks) {
  for (const std::int32_t number : blocks) {
    const TBlockPin block = MustRead(cursor, number);
    block->Forget();
    // Giving back 5 and 6 while 9 is the first free block links 5 to 9 and 6 to 5, and 6 becomes
    // the head.
    block->SetNextBlock(header_.FirstFreeBlock);
    SetFirstFreeBlock(number);
  }
}

void TBlobFile::FreeChain(TStorageCursor& cursor, std::int32_t& first_block, bool fix_owner, std::int32_t change_no) {
  // The whole chain is followed and checked before the first block is changed.
  FreeBlocks(cursor, FollowChain(cursor, first_block, fix_owner, change_no));
  first_block = 0;
}

// --- The contents of one BLOB --------------------------------------------------------------------------------

void TBlobContents::SetSize(int size) {
  // Setting the same size does not count as a modification, so nothing needs to be stored for it.
  if (size == GetSize()) return;
  Data.resize(static_cast<std::size_t>(size));
  Modified = true;
}

void TBlobBuffer::ReadData() {
  if (FirstBlock == 0) return;
  // Each new attempt clears the data, so a load that was broken off leaves no part behind.
  while (!Load()) {
  }
  Modified = false;
}

// False: others have changed the table meanwhile.
bool TBlobBuffer::Load() {
  const int block_data = file_.GetBlockDataSize();
  // The size is not known before the first block is read, so the length of the last BLOB serves as
  // a guess.
  TBlockPin block = file_.ReadBlock(cursor_, FirstBlock, file_.usual_blocks_);
  if (!block) return false;
  const std::int64_t size = block->GetTotalSize();
  if (block->GetOwner() != ChangeNo) file_.Fail(ENGINE_KEYORRECDELETED);
  // No sound BLOB is larger than the data of all blocks in the file.
  if (size < 0 || size > std::int64_t{file_.GetLastBlockNo()} * block_data) file_.Fail(ENGINE_MEMOCORRUPT);
  Data.clear();
  Data.reserve(static_cast<std::size_t>(std::min<std::int64_t>(size, MostReadSize)));  // a damaged size may be huge
  file_.usual_blocks_ = static_cast<int>(std::min<std::int64_t>(size / block_data + 1, 64));
  for (;;) {
    const auto rest = static_cast<int>(size) - GetSize();
    const int count = std::min(block_data, rest);
    // Each block must be exactly as full as its place demands: 1000 bytes are 494, 494 and 12. As
    // every block but the last adds a full share, the size also bounds the walk if the chain runs
    // in a circle.
    if (block->GetUsedBytes() != count) file_.Fail(ENGINE_ENDOFBLOB);
    Data.append(reinterpret_cast<const char*>(block->Data()), static_cast<std::size_t>(count));
    if (count == rest) return true;
    const std::int32_t next = block->GetNextBlock();
    if (next == 0) file_.Fail(ENGINE_ENDOFBLOB);
    TBlockPin next_block = file_.ReadBlock(cursor_, next, (rest - count) / block_data + 1);
    if (!next_block) return false;
    if (next_block.Get() == block.Get()) file_.Fail(ENGINE_MEMOCORRUPT);
    if (next_block->GetOwner() != ChangeNo) file_.Fail(ENGINE_KEYORRECDELETED);
    block = std::move(next_block);
  }
}

void TBlobBuffer::WriteData() {
  if (Data.empty()) return FreeBlocks();
  // Foreign owners are overlooked here, because the old blocks may still carry another change
  // number than the one about to be written. A broken chain raises before anything is changed.
  const std::vector<std::int32_t> old = file_.FollowChain(cursor_, FirstBlock, true, ChangeNo);
  // Blocks from the free list are taken in the order of the file: the text is read faster, and one that takes the place
  // of a similar one changes few bytes.
  const auto needed = static_cast<std::size_t>((GetSize() - 1) / file_.GetBlockDataSize() + 1);
  std::vector<TBlockPin> free;
  while (old.size() + free.size() < needed && file_.GetHeader().FirstFreeBlock != 0) {
    free.push_back(file_.AllocBlock(cursor_, ChangeNo));
    // Set at once, since AllocBlock recognises a circle in the free list by this owner.
    free.back()->SetOwner(ChangeNo);
  }
  // Sorted downwards, so that taking from the back yields the lowest number first.
  std::sort(free.begin(), free.end(), [](const auto& a, const auto& b) { return a->GetNumber() > b->GetNumber(); });
  const auto next_new = [&] {
    if (free.empty()) return file_.AllocBlock(cursor_, ChangeNo);
    TBlockPin block = std::move(free.back());
    free.pop_back();
    return block;
  };

  std::size_t reused = 0;
  std::int32_t first = 0;
  // The pin keeps the previous block in the cache while the next one is fetched, as its link is
  // still to be set.
  TBlockPin last;
  for (int sum = 0; sum < GetSize();) {
    TBlockPin block = reused < old.size() ? file_.MustRead(cursor_, old[reused++]) : next_new();
    block->SetOwner(ChangeNo);
    block->SetTotalSize(last ? 0 : GetSize());
    block->SetPrevBlock(last ? last->GetNumber() : 0);
    if (last)
      last->SetNextBlock(block->GetNumber());
    else
      first = block->GetNumber();
    const int count = std::min(file_.GetBlockDataSize(), GetSize() - sum);
    block->WriteData(Data.data() + sum, count);
    sum += count;
    last = std::move(block);
  }
  last->SetNextBlock(0);
  // When the BLOB has become shorter, the old blocks that were not reused go back; otherwise the
  // span is empty.
  file_.FreeBlocks(cursor_, std::span(old).subspan(reused));
  FirstBlock = first;
  Modified = false;
}

bool TBlobBuffer::ReplaceData(std::int32_t old_change_no) {
  if (FirstBlock == 0 || Data.empty()) return false;
  // A failure puts back only what this call has changed; blocks replaced earlier for other BLOBs
  // stay as they are.
  const std::size_t before = file_.replaced_.size();
  if (ReplaceBlocks(old_change_no)) {
    Modified = false;
    return true;
  }
  file_.PutBack(cursor_, before);
  return false;
}

bool TBlobBuffer::ReplaceBlocks(std::int32_t old_change_no) {
  const int block_data = file_.GetBlockDataSize(), blocks = (GetSize() - 1) / block_data + 1;
  std::int32_t number = FirstBlock, before = 0;
  for (int i = 0; i < blocks; ++i) {
    if (number < 1 || number > file_.GetLastBlockNo()) return false;
    const TBlockPin block = file_.MustRead(cursor_, number, blocks - i);
    const std::int32_t next = block->GetNextBlock();
    // The next block must be 0 exactly at the last one, so the chain has to have the needed
    // length. For three blocks, an end at the second fails, and so does a link behind the third.
    if (block->GetOwner() != old_change_no || block->GetPrevBlock() != before || (next == 0) != (i == blocks - 1))
      return false;
    // Must come before the first setter, or the old owner and size would be lost to PutBack.
    file_.KeepReplaced(*block);
    const int at = i * block_data;
    block->SetOwner(ChangeNo);
    block->SetTotalSize(i == 0 ? GetSize() : 0);
    block->WriteData(Data.data() + at, std::min(block_data, GetSize() - at));
    before = number;
    number = next;
  }
  return true;
}

void TBlobBuffer::FreeBlocks() {
  // Works without a chain too: FirstBlock 0 gives an empty list and frees nothing.
  file_.FreeChain(cursor_, FirstBlock, true, ChangeNo);
  Modified = false;
}
