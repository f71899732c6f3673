#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "db/storage/file_handler.h"
#include "db/storage/record.h"
#include "db/storage/storage_context.h"

// The ".DAT" file of a table: a header of 127 bytes, a descriptor of 768 bytes for each field, then the records, all of
// one size. Record n stands at GetDataStart() + (n - 1) * GetRecordSize().
//
// Records are changed in the cache and reach the file with WriteDirtyRecords. Nothing here takes locks: header and
// records are read under the table's read lock and written under its write lock, or while nobody else has the table.

constexpr int DataHeaderSize = 127;
constexpr int TableVersion = 5;
constexpr int MaxRecords = 200'000'000;
constexpr std::int64_t MaxTableFileSize = 4'000'000'000;
constexpr int MaxPassword = 15;
constexpr int MaxDescription = 50;

// Identities, BLOB change numbers and the change counters of headers run from 1 to 2147483647 and start again at 1.
inline std::int32_t Successor(std::int32_t number) { return number < 0 || number == INT32_MAX ? 1 : number + 1; }

struct TDataHeader {
  std::int32_t ChangeCount = 0;    // raised by every write of the header: others see that something changed
  std::int32_t BlobBlockSize = 0;  // 0: 512
  std::uint8_t Version = TableVersion;
  std::int32_t FirstFreeRecord = 0;
  std::int32_t NextRecordNo = 1;
  std::int32_t LastAutoInc = 0;
  std::uint16_t RecordSize = 0;
  std::uint16_t FieldCount = 0;
  std::uint16_t BlobFieldCount = 0;
  double LastUpdated = 0;   // days since the first day of year 1, less one: negative
  std::string Description;  // of a scrambled table both texts stay scrambled here
  bool Encrypted = false;
  std::string Password;
  std::uint16_t LanguageID = 0, SortID = 0;
  std::int16_t UserMajorVersion = 0, UserMinorVersion = 0;
  std::int32_t LastBlobChangeNo = 0;
  std::int64_t EngineVersion = 0;

  void ReadFrom(const std::uint8_t* stored);
  void WriteTo(std::uint8_t* stored, bool changed) const;  // all 127 bytes
};

// What a new table is told besides its fields.
struct TTableProperties {
  std::uint16_t LanguageID = 0, SortID = 0;
  std::int16_t UserMajorVersion = 0, UserMinorVersion = 0;
  bool Encrypted = false;
  std::string Password, Description;
  std::uint16_t BlobBlockSize = 0;
};

// Which other records a read may fetch along with the one asked for.
enum EReadAhead {
  raNone,
  raNextInFile,     // those behind it in the file
  raCursorForward,  // as many behind it as CountAdjacentRecords of the cursor says
  raCursorBackward  // as many before it
};

// The order of a result table, and what becomes of records with the same sort fields.
struct TRecordSort {
  std::span<const TFieldDesc> Fields;  // in key order, each with its SortDescending
  bool CaseInsensitive = false;
  bool Distinct = false;  // keep the first of them
  int Limit = -1;         // of records left; negative: none

  // Merges them into one record when set. `first`: `target` opens a group, `source` is the last record of the result so
  // far (`target` itself in the first group). Otherwise `source` is a further record of `target`'s group.
  std::function<void(bool first, const std::uint8_t* source, std::uint8_t* target)> Aggregate;
  std::function<void(std::uint8_t* record)> Finalize;      // of a group that is complete; may be empty
  std::function<bool(const std::uint8_t* record)> Having;  // after it: whether the group stays; may be empty
};

class TRecordSorter;

class TDataFile : public TFileHandler {
 public:
  explicit TDataFile(TTableOfFiles& table);
  ~TDataFile() override;

  // For a repair, before Open: what such a table's file holds without records. Header and descriptors are taken from
  // there, whatever this file says, if its records suit them. Records of an earlier version, which had the first of
  // these fields, get no more than they had. VerifyRepairHeader tells of it.
  void SetNewFile(std::string contents) { new_file_ = std::move(contents); }

  void Open() override;   // header, descriptors, an empty cache; a failure leaves the file closed
  void Close() override;  // drops what is cached; write it first

  // Creates the file. Offsets and data sizes of the fields must be set. Header and descriptors reach the file with
  // WriteHeader and WriteDescriptors. Errors 9498 (too many BLOB fields) and 9477 (record too large) come before that.
  void NewHeader(const TTableProperties& properties, std::span<const TFieldDesc> fields);
  void EmptyFile();  // no records, identities from 1; drop the cached records too

  void ReadHeader();
  bool RefreshHeader();          // true: others changed the table; their header is taken
  bool WriteHeader(bool force);  // when changed or forced; whether it was written
  void MarkHeaderChanged();      // raises the change counter without writing: inside a transaction
  void ReadDescriptors();
  bool WriteDescriptors();  // when changed; whether they were written

  void CheckVersion() const;  // 12035
  void CheckHeader();         // 12035, 15878 (collation), 8961: everything that a damaged header can get wrong

  // Whether header, descriptors and file size agree; every finding goes to the cursor's repair log. A repair mends them
  // here, cuts half a record off the end of the file and forgets the list of free records: free every deleted record
  // anew. It raises 8961 and changes nothing when they do not tell what is in a record. The caller has copied the files
  // aside.
  bool VerifyRepairHeader(TStorageCursor& cursor, bool verify_only);

  const TDataHeader& GetHeader() const { return header_; }
  int GetFieldCount() const { return static_cast<int>(fields_.size()); }
  int GetBlobFieldCount() const { return blob_field_count_; }
  int GetRecordSize() const { return header_.RecordSize; }
  int GetBlobBlockSize() const;
  void SetBlobBlockSize(int size) { header_.BlobBlockSize = size; }  // for a repair
  int GetLanguageID() const { return header_.LanguageID; }
  int GetSortID() const { return header_.SortID; }
  int GetUserMajorVersion() const { return header_.UserMajorVersion; }
  int GetUserMinorVersion() const { return header_.UserMinorVersion; }
  int GetChangeCount() const { return header_.ChangeCount; }
  bool IsEncrypted() const { return header_.Encrypted; }
  int GetPhysicalRecordCount() const { return header_.NextRecordNo - 1; }  // deleted ones included
  std::int64_t GetDataStart() const { return DataHeaderSize + std::int64_t{FieldDescSize} * GetFieldCount(); }
  std::string GetDescription() const;
  std::string GetPassword() const;
  void SetTableProperties(std::string_view password, std::string_view description, std::int32_t last_auto_inc,
                          int user_major_version, int user_minor_version);

  // PeekAutoInc is what NextAutoInc will give.
  std::int32_t GetLastAutoInc() const { return header_.LastAutoInc; }
  void SetLastAutoInc(std::int32_t value);
  std::int32_t PeekAutoInc() const;
  std::int32_t NextAutoInc();
  std::int32_t NextBlobChangeNo();

  // Positions run from 1 to GetFieldCount(). Position is set in what the searches return; null: there is none.
  const std::vector<TFieldDesc>& GetFieldDescs() const { return fields_; }
  const TFieldDesc& GetFieldDesc(int position) const { return fields_[static_cast<std::size_t>(position - 1)]; }
  const TFieldDesc* FindFieldDescByNumber(int number) const;
  const TFieldDesc* FindFieldDescByName(std::string_view name) const;
  int GetFieldIndex(std::string_view name) const;           // 0: there is none
  void SetFieldDesc(int position, const TFieldDesc& desc);  // all but type, sizes, offset and character case

  // The record, pinned. Nothing: another process has changed the table and the caches are dropped; the caller starts
  // its operation anew. 8962 for a number that the table does not have.
  TRecordPin ReadRecord(TStorageCursor& cursor, std::int32_t number, EReadAhead ahead = raNone);

  // The record for a quick look, if it is cached: valid until any other is read or changed. Else null.
  const std::uint8_t* PeekRecord(std::int32_t number) const {
    const TRecordGroup* group = records_.Find(GroupOf(number));
    return group && group->Has(PlaceOf(number)) ? DataIn(*group, PlaceOf(number)) : nullptr;
  }

  // Says that the record will be asked for in a moment: the processor begins to fetch it.
  void ExpectRecord(std::int32_t number) const {
    const std::uint8_t* record = PeekRecord(number);
    if (!record) return;
    const int size = std::min<int>(header_.RecordSize, MostExpected);
    for (int at = 0; at < size; at += 64) __builtin_prefetch(record + at);
    __builtin_prefetch(record + size - 1);
  }

  // The cached records that stand behind each other in memory, from `number` on, and how many they are. Valid as with
  // PeekRecord.
  const std::uint8_t* PeekRecords(std::int32_t number, int& count) const {
    const TRecordGroup* group = records_.Find(GroupOf(number));
    count = group ? std::countr_one(group->Present >> PlaceOf(number)) : 0;
    return count > 0 ? DataIn(*group, PlaceOf(number)) : nullptr;
  }

  // The number that the next new record takes: that of a deleted one when `reuse` is set, which a table with the
  // internal primary index never does, or the next at the end of the file.
  std::int32_t GetNewRecordNo(TStorageCursor& cursor, bool reuse);

  // Takes the record of GetNewRecordNo. A deleted one still has its old contents, identity included, until it is
  // Initialized; one at the end is zero. 9479: the table is full.
  TRecordPin AllocRecord(TStorageCursor& cursor, bool reuse);

  // Marks the record deleted and puts it first in the list of free ones.
  void FreeRecord(TRecord& record, bool reuse);

  bool WriteDirtyRecords();  // whether there were any
  void DropCachedRecords();  // without writing
  void TrimCache();          // back to its size after it has grown

  // Puts the records of a table without user indexes, open exclusively, in order: record n is then the n-th, with
  // identity n. Returns their number, which the caller stores as the table's record count.
  int SortRecords(const TRecordSort& sort);

  // Locks on bytes far behind the end of the file, held alone. A file that can only be read has none for its records:
  // locking and unlocking one succeeds all the same, and the change itself is refused.
  bool LockRecordByte(std::int32_t number);
  bool UnlockRecordByte(std::int32_t number) { return UnlockRecordBytes(number, number); }
  bool UnlockRecordBytes(std::int32_t first, std::int32_t last);
  bool LockHeaderByte();  // waits for LockPatience
  bool UnlockHeaderByte();

  struct TStatistics {
    std::int64_t Hits = 0, Reads = 0, Writes = 0;
  };
  const TStatistics& GetStatistics() const { return statistics_; }

  // The cache holds at least so many bytes of records, whatever smaller number the session's settings ask for.
  int LeastCacheSize = 128 << 20;

  // What a sort takes of the memory. Larger tables go through a temporary file in the session's private folder.
  int SortMemory = 64 << 20;

 private:
  friend class TRecordSorter;

  [[noreturn]] void Fail(std::uint16_t code) const;
  void TakeHeader(const std::uint8_t* stored);
  void TakeDescriptors();
  bool RestoreBeginning();
  std::int64_t RecordPosition(std::int32_t number) const;
  int CacheCapacity() const;
  void ResetCache();
  int LastGroup() const { return GroupOf(header_.NextRecordNo - 1); }
  void ReadGroups(int first, int count, int most);
  void ReadWithNeighbours(TStorageCursor& cursor, std::int32_t number, EReadAhead ahead);
  int MakeRoom(int count, int most);
  bool WriteRecords(bool held_too);
  void SetFirstFreeRecord(std::int32_t number);

  TTableOfFiles& table_;
  TDataHeader header_;
  bool header_changed_ = false, descriptors_changed_ = false;
  std::int32_t last_blob_change_no_ = 0;  // also after a rollback: what is still shown names nobody else's BLOB
  std::vector<TFieldDesc> fields_;
  std::vector<std::uint8_t> stored_fields_;  // as in the file: their reserved bytes are kept
  std::string new_file_;
  bool beginning_restored_ = false;  // from new_file_: the file begins with something else
  int blob_field_count_ = 0;         // of fields_; a damaged header may name another one

  // So much of a record does ExpectRecord have fetched.
  static constexpr int MostExpected = 512;  // bytes
  // Records are cached in groups of a power of two, counted from 0. Numbers that no record has are in none of them.
  int GroupOf(std::int32_t number) const {
    return static_cast<int>((static_cast<std::uint32_t>(number) - 1) >> group_shift_);
  }
  int PlaceOf(std::int32_t number) const {
    return static_cast<int>((static_cast<std::uint32_t>(number) - 1) & ((1u << group_shift_) - 1));
  }
  std::int32_t FirstIn(int group) const { return (group << group_shift_) + 1; }
  std::uint8_t* DataIn(const TRecordGroup& group, int place) const {
    return &group.Bytes[static_cast<std::size_t>(place) * static_cast<std::size_t>(cached_size_)];
  }
  TRecordPin Pin(TRecordGroup& group, std::int32_t number) const {
    return TRecordPin(group, PlaceOf(number), number, cached_size_);
  }
  TRecordGroup& AddGroup(int group, int most);
  TCacheList<TRecordGroup> records_;
  int group_shift_ = 0;
  int cached_size_ = 0;  // of a record in the cache; 0: the file is closed
  std::vector<std::uint8_t> buffer_;
  int passing_ = 0;       // groups of the cache that a scan may use
  int next_ahead_ = -1;   // where a scan would go on; the reads then grow
  int ahead_groups_ = 0;  // of the last read
  TStatistics statistics_;
};
