#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <unordered_set>
#include <vector>

#include "db/storage/cache_list.h"
#include "db/storage/file_handler.h"
#include "db/storage/storage_context.h"
#include "db/values/bytes.h"

// The ".BLB" file of a table with BLOB fields: a header of 512 bytes, then blocks of one size. A BLOB is a chain of
// blocks, all full but the last. Its record holds the number of the first block and the BLOB's change number, which is
// the Owner of every block of the chain; where they differ, another user has written the BLOB anew.
//
// Locks and writes are as in data_file.h. The chains of a damaged file raise 8963; no walk along one is endless.

constexpr int BlobHeaderSize = 512;
constexpr int BlockHeaderSize = 18;
constexpr int LeastBlockSize = 64;
constexpr int MaxBlobBlocks = 2'000'000'000;

struct TBlobHeader {
  std::int32_t ChangeCount = 0;
  std::uint8_t Version = 5;
  std::int32_t FirstFreeBlock = 0;
  std::int32_t NextBlockNo = 1;
};

// One cached block. Setters mark it dirty when they change something.
class TBlock : public TCacheEntry<TBlock> {
 public:
  explicit TBlock(int size) : bytes_(static_cast<std::size_t>(size)) {}

  std::int32_t GetPrevBlock() const { return Load<std::int32_t>(&bytes_[0]); }
  std::int32_t GetNextBlock() const { return Load<std::int32_t>(&bytes_[4]); }  // in a free block the next free one
  int GetUsedBytes() const { return Load<std::uint16_t>(&bytes_[8]); }
  std::int32_t GetOwner() const { return Load<std::int32_t>(&bytes_[10]); }
  std::int32_t GetTotalSize() const { return Load<std::int32_t>(&bytes_[14]); }  // in the first block of a chain

  void SetPrevBlock(std::int32_t number) { Set(0, number); }
  void SetNextBlock(std::int32_t number) { Set(4, number); }
  void SetOwner(std::int32_t change_no) { Set(10, change_no); }
  void SetTotalSize(std::int32_t size) { Set(14, size); }
  void SetUsedBytes(int count) {
    Store<std::uint16_t>(&bytes_[8], static_cast<std::uint16_t>(count));
    MarkDirty();
  }

  int GetDataSize() const { return static_cast<int>(bytes_.size()) - BlockHeaderSize; }
  const std::uint8_t* Data() const { return &bytes_[BlockHeaderSize]; }
  void WriteData(const void* data, int count);  // in place of all that the block holds; `count` bytes are used then
  void Forget();                                // clears owner and data of a block that becomes free
  void Clear();

 private:
  friend class TBlobFile;
  void Set(std::size_t at, std::int32_t value) {
    if (Load<std::int32_t>(&bytes_[at]) == value) return;
    Store<std::int32_t>(&bytes_[at], value);
    MarkDirty();
  }

  std::vector<std::uint8_t> bytes_;  // as in the file, header included
};

using TBlockPin = TPin<TBlock>;

class TBlobFile : public TFileHandler {
 public:
  explicit TBlobFile(TTableOfFiles& table);
  ~TBlobFile() override;

  // The block size, as the data header has it: to be set before the file is opened or created. Below 64 bytes: 8961.
  void SetBlockSize(int size);
  int GetBlockSize() const { return block_size_; }
  int GetBlockDataSize() const { return block_size_ - BlockHeaderSize; }

  void Open() override;
  void Close() override;       // drops what is cached; write it first
  void CreateFile() override;  // its header reaches the file with WriteHeader
  void EmptyFile();            // drop the cached blocks too

  void ReadHeader();
  bool RefreshHeader();          // true: others changed the file; their header is taken
  bool WriteHeader(bool force);  // when changed or forced; whether it was written
  void MarkHeaderChanged();      // raises the change counter without writing: inside a transaction

  void CheckVersion() const;  // 12035
  void CheckHeader();         // 12035, 8961

  const TBlobHeader& GetHeader() const { return header_; }
  int GetChangeCount() const { return header_.ChangeCount; }
  std::int32_t GetLastBlockNo() const { return header_.NextBlockNo - 1; }

  // The block, pinned; with it up to `ahead` blocks from it on are read. Nothing: another process has changed the table
  // and the caches are dropped; the caller starts its operation anew. 8963 for a number that the file does not have.
  TBlockPin ReadBlock(TStorageCursor& cursor, std::int32_t number, int ahead = 1);

  // An empty block, from the list of free ones or at the end of the file, for the chain of that owner. 9479: full.
  TBlockPin AllocBlock(TStorageCursor& cursor, std::int32_t owner);

  // Gives back the blocks of a BLOB; `first_block` becomes 0. A foreign owner in the chain raises 8963 unless
  // `fix_owner` overlooks it. Nothing has changed when it raises.
  void FreeChain(TStorageCursor& cursor, std::int32_t& first_block, bool fix_owner, std::int32_t change_no);

  // What TBlobBuffer::ReplaceData has done since ForgetReplaced can be put back: all of it, or the blocks behind the
  // first `kept`.
  void ForgetReplaced();
  void PutBack(TStorageCursor& cursor, std::size_t kept = 0);

  bool WriteDirtyBlocks();  // whether there were any
  void DropCachedBlocks();  // without writing
  void TrimCache();

  // --- Verify and repair. The cursor runs them in this order: --------------------------------------------------

  // 1. The header; every finding goes to the cursor's repair log. A repair cuts half a block off the end of the file,
  //    and always forgets the list of free blocks. Where blocks have another size than the data header says,
  //    GetBlockSize knows it then.
  bool VerifyRepairHeader(TStorageCursor& cursor, bool verify_only);

  // 2. Each BLOB of each active record; whether it was sound. A repair cuts it where its chain leads astray, and sets
  //    `first_block` to 0 when the record has lost it: another record has it, or, unless `accept_owner` is set, its
  //    blocks have another owner.
  bool VerifyRepairBlobs(TStorageCursor& cursor, bool verify_only, bool accept_owner, std::int32_t record_no,
                         std::int32_t change_no, std::int32_t& first_block);

  // 3. Repairs only: the blocks of no BLOB become the list of free ones. Without this step they stay unused.
  void RebuildFreeBlocks(TStorageCursor& cursor);

  int GetLosses() const { return losses_; }  // the BLOBs that the repair has taken from their records, or cut off

  // Locks as TFileHandler has them.
  bool ReadLockByte(int& slot) { return LockReadByte(slot); }
  bool ReadUnlockByte(int slot) { return UnlockReadByte(slot); }
  bool WriteLockRange() { return LockAllReadBytes(); }
  bool WriteUnlockRange() { return UnlockAllReadBytes(); }

  struct TStatistics {
    std::int64_t Hits = 0, Reads = 0, Writes = 0;
  };
  const TStatistics& GetStatistics() const { return statistics_; }

  // The cache holds at least so many bytes of blocks, whatever smaller number the session's settings ask for.
  int LeastCacheSize = 64 << 20;

 private:
  friend class TBlobBuffer;

  [[noreturn]] void Fail(std::uint16_t code) const;
  TBlobHeader LoadHeader();
  int CountPossibleBlocks(int size);
  bool FitBlockSize();  // whether it was another one
  std::int64_t BlockPosition(std::int32_t number) const;
  int CacheCapacity() const;
  void MakeRoom(int count);
  void ReadRun(std::int32_t first, int count);
  static void ScrambleBlock(std::uint8_t* bytes, std::size_t size);
  TBlockPin MustRead(TStorageCursor& cursor, std::int32_t number, int ahead = 1);
  void SetFirstFreeBlock(std::int32_t number);
  std::vector<std::int32_t> FollowChain(TStorageCursor& cursor, std::int32_t number, bool fix_owner,
                                        std::int32_t change_no);
  void FreeBlocks(TStorageCursor& cursor, std::span<const std::int32_t> blocks);

  TTableOfFiles& table_;
  TBlobHeader header_;
  bool header_changed_ = false;
  int block_size_ = 512;
  TCacheList<TBlock> blocks_;
  std::vector<std::uint8_t> buffer_;

  void KeepReplaced(const TBlock& block);
  std::vector<std::int32_t> replaced_;        // the blocks that ReplaceData has changed
  std::vector<std::uint8_t> replaced_bytes_;  // all bytes that they had, one block behind the other

  int usual_blocks_ = 8;  // of the BLOB loaded last: the next one is read with as many
  TStatistics statistics_;

  std::unordered_set<std::int32_t> in_use_;  // the blocks of the BLOBs that were checked
  int losses_ = 0;
};

// The whole contents of one BLOB that a cursor has open.
struct TBlobContents {
  std::string Data;
  bool Modified = false;
  int OpenCount = 0;
  bool FreeWithRecord = false;

  int GetSize() const { return static_cast<int>(Data.size()); }
  void SetSize(int size);  // new bytes are zero
};

// The contents of a BLOB in a table's file, and where they belong.
class TBlobBuffer : public TBlobContents {
 public:
  TBlobBuffer(TBlobFile& file, TStorageCursor& cursor) : file_(file), cursor_(cursor) {}

  std::int32_t ChangeNo = 0;  // the Owner that its blocks carry, or will carry
  std::int32_t RecordNo = 0;
  int FieldNo = 0;
  std::int32_t FirstBlock = 0;  // 0: it has none
  int Mode = 0;

  std::string OldData;  // as opened; only where the full-text index asks for it
  void SaveOldData() { OldData = Data; }

  // Loads the chain. 8708: it has another owner, another user has written it; 8711: it is shorter than it says.
  void ReadData();

  // Stores the contents into the chain, which grows or shrinks; an empty BLOB gives its blocks back.
  void WriteData();
  void FreeBlocks();

  // Stores the contents into the blocks that the BLOB has, whose owner is still `old_change_no`. False: they are
  // damaged or too few or too many, and nothing has changed. Until ForgetReplaced it can be put back.
  bool ReplaceData(std::int32_t old_change_no);

 private:
  bool Load();
  bool ReplaceBlocks(std::int32_t old_change_no);

  TBlobFile& file_;
  TStorageCursor& cursor_;
};
