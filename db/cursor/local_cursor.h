#pragma once

#include <type_traits>

#include "db/cursor/data_cursor.h"
#include "db/cursor/key_places.h"
#include "db/cursor/local_filter.h"
#include "db/cursor/open_blobs.h"
#include "db/cursor/shared_table.h"
#include "db/engine/local_directory.h"

class TProgress;

// A cursor on the files of a table, or on a table in memory. What a cursor does stands in data_cursor.h. The SQL engine
// works with this class.
class TLocalCursor final : public TDataCursor, public TStorageCursor, public TDirectoryCursor {
 public:
  explicit TLocalCursor(std::shared_ptr<TLocalDirectory> directory);
  ~TLocalCursor() override;

  // --- As TDataCursor says -------------------------------------------------------------------------------------------

  using TDataCursor::AddFilter;
  void OpenCursor() override;
  std::unique_ptr<TDataCursor> CloneCursor() override { return Clone(); }
  void CloseCursor(bool discard = true) override;
  TDataHeader GetDataHeader() override;
  void SetIndexName(const std::string& name) override;
  bool FindKey(const std::uint8_t* key, const TSearch& search, std::uint8_t* found = nullptr) override;
  void SetRange(const std::uint8_t* start_key, int start_field_count, const std::uint8_t* end_key,
                int end_field_count) override;
  void ResetRange() override;
  bool IsBOF() const override { return place_.Standing == csBeforeFirst || place_.PositionNo == 0; }
  bool IsEOF() const override { return place_.Standing == csBehindLast || place_.PositionNo == 0; }
  void SetToBegin() override;
  void SetToEnd() override;
  void MoveBy(int count) override;
  bool SetToRecordNumber(int number) override;
  EngineErrorCode SetToCursor(TDataCursor& other) override;
  EngineErrorCode GetNextRecord(std::uint8_t* buffer) override;
  EngineErrorCode GetPriorRecord(std::uint8_t* buffer) override;
  EngineErrorCode ReadRecordBlock(int& count, std::uint8_t* buffers) override;
  int GetRecordNumber() const override;
  int GetRecordCount() override;
  int GetTableRecordCount() override;
  int GetPhysicalRecordNumber() const override { return place_.RecordNo; }
  void GetBookmark(std::uint8_t* bookmark) override;
  bool SetToBookmark(const std::uint8_t* bookmark) override;
  void Refresh() override;
  void UnlockRecord() override;
  void FlushBuffers(bool always, const TDataTable::TFlush& what) override;
  EngineErrorCode GetCurrentRecord(std::uint8_t* buffer, bool lock) override;
  EngineErrorCode CloneCurrentRecord(std::uint8_t* buffer) override;
  void AppendRecord(std::uint8_t* buffer, bool resync) override;
  void ModifyRecord(std::uint8_t* buffer, bool unlock, bool resync) override;
  void CancelRecord() override;
  void DeleteRecord(const std::uint8_t* buffer, bool resync) override;
  EngineErrorCode OpenBlob(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size) override;
  EngineErrorCode FreeBlob(int field_no, std::uint8_t* record, bool table_fields = false) override;
  void FreeRecordBlobs(std::uint8_t* record) override { blobs_.FreeRecordBlobs(record); }
  void FreeAllBlobs(bool all) override { blobs_.FreeAllBlobs(all); }
  void DropFilter(TFilter* filter) override;
  void ActivateFilter(TFilter* filter) override;
  void DeactivateFilter(TFilter* filter) override;
  void AddIndex(TIndexDesc desc) override;
  void DeleteIndex(const std::string& name, bool remove = true) override;
  void CreateTable(const TTableDesign& design, bool overwrite) override;
  void DeleteTable() override;
  void RenameTable(const std::string& new_name) override;
  void EmptyTable() override;
  bool VerifyRepairTable(bool verify_only, bool accept_owner, bool force_index_rebuild) override;
  void UpgradeTable() override;
  void CopyRestructureTable(const TTableDesign& design, bool no_backup) override;
  TLocalFilter& AddFilter(TExpTokenPtr prepared_tree, const TRecordFilterOptions& options) override;
  TLocalFilter& AddFilter(TFilterCallback callback, const TRecordFilterOptions& options) override;
  int GetIndexNo() const override { return index_no_; }
  bool HasLostIndexes() const override { return table_->Index().HasLostIndexes(); }

  // --- What only a local cursor has ----------------------------------------------------------------------------------

  const std::shared_ptr<TLocalDirectory>& Directory() const { return directory_; }
  std::unique_ptr<TLocalCursor> Clone();
  void SwitchToIndex(int index_no);

  // Whether the indexes have a key for each record of the file, and the right one for the newest record. Both fail when
  // one of the table's files comes from another copy.
  bool IndexesKnowAllRecords();

  // The read lock of a whole SQL statement.
  void QueryReadLock();
  void QueryReadUnlock();

  // Keeps others from changing a record; 0 stands for the current one. 10258: another cursor, user or program has it.
  void LockRecord(int record_no = 0);

  void ReplaceFilterExpression(TFilter& filter, TExpTokenPtr prepared_tree);  // of an active filter

  // Marks every node of a condition with how far indexes serve it, and returns the level of the whole
  // (TFilter::GetOptimizeLevel). `estimate` counts the keys that each node selects. With `threshold` a node that
  // selects more than 90% of the table has level 0.
  int GetOptimizeLevel(TExpToken& tree, bool estimate, bool threshold);

  void RenameToBackup();
  void SortRecords(const TRecordSort& sort);  // only of a result table; another one stays as it is

  // The cursor takes the present state of the table for known: the next operation follows no changes before this call.
  void StoreChangeCounts() { seen_changes_ = table_->GetChangeCount(); }

  // =================================================================================================================
  // Workings. Only the sources of this folder use what follows.
  // =================================================================================================================
  //
  // Reading. Others may change the table between two operations, and in an operation until it first reads the files: it
  // holds the table's read lock from then on. So each operation that reads has a TReading, and each step that touches
  // pages, records or blocks runs in Attempt. When the table turns out to have changed, Attempt finds the cursor's
  // place again and runs the step anew. A step therefore changes the cursor only after its last read. The storage
  // answers "retry" where there is no Attempt; in one it never does.
  //
  //   const TReading reading(*this);
  //   Attempt([&] { ... });
  //
  // Both may be nested, also those of several cursors of one table.

  class TReading {
   public:
    explicit TReading(TLocalCursor& cursor) : cursor_(cursor) { cursor_.BeginReading(); }
    ~TReading() { cursor_.EndReading(); }
    TReading(const TReading&) = delete;
    TReading& operator=(const TReading&) = delete;

   private:
    TLocalCursor& cursor_;
  };

  template <class TStep>
  std::invoke_result_t<const TStep&> Attempt(const TStep& step) {
    for (;;) {
      try {
        const TAttempt attempt(*this);
        return step();
      } catch (const TTableChangedMeanwhile&) {
        if (attempts_ > 0) throw;  // only the outermost step runs anew
      }
      FollowChanges();
    }
  }

  // A change of the table needs a TWriting. It takes the write lock and follows the changes of others. Its end gives
  // the lock back, takes back all keys that were not flushed, and selects the old index again. A shared table also
  // drops records and BLOBs that were not flushed.
  //
  //   TWriting writing(*this);
  //   ... SelectIndex, AddKey, ReplaceKey, DeleteKey, records, BLOBs ...
  //   writing.Flush(record_no, {.DataHeader = true, .IndexHeader = true});
  //   if (resync) ...
  //
  // An exclusive table and one in a transaction keep records, BLOBs and counts that were not flushed
  // (KeepsFailedChanges). An operation changes them only after everything that may fail, or puts them back itself.
  class TWriting {
   public:
    explicit TWriting(TLocalCursor& cursor);
    ~TWriting();
    TWriting(const TWriting&) = delete;
    TWriting& operator=(const TWriting&) = delete;

    // `record_no`: the only record that has changed. With 0 other cursors look at the whole table.
    void Flush(int record_no, const TDataTable::TFlush& what);

   private:
    TLocalCursor& cursor_;
    const bool outermost_;
    int index_no_ = RecordOrder;
    std::uint32_t before_ = 0;
  };

  bool KeepsFailedChanges() const { return keeps_failed_changes_; }

  // Selects another index for the length of a block, for work with keys and pages. Position, range and filters stay
  // those of the old index. This costs nothing.
  class TOtherIndex {
   public:
    explicit TOtherIndex(TLocalCursor& cursor) : cursor_(cursor), index_no_(cursor.index_no_) {}
    TOtherIndex(TLocalCursor& cursor, int index_no) : TOtherIndex(cursor) { cursor.SelectIndex(index_no); }
    ~TOtherIndex() { cursor_.SelectIndex(index_no_); }
    TOtherIndex(const TOtherIndex&) = delete;
    TOtherIndex& operator=(const TOtherIndex&) = delete;

   private:
    TLocalCursor& cursor_;
    const int index_no_;
  };

  TDataTable& Table() const { return *table_; }
  const TKeyInfo& KeyInfo() const { return *key_; }  // of the selected index; never in record order 255
  const TKeyInfo& KeyInfo(int index_no) const { return shared_->GetKeyInfo(index_no); }

  using TDataCursor::Raise, TDataCursor::Tell;
  void AskForPassword(const std::string& password);  // until the session has it; 10498: OnPassword gives up

  // What TStorageCursor asks for.
  int CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int size) const override {
    return TDataCursor::CompareKeys(a, b, size);
  }
  int KeyByteOrder() const override { return key_ ? key_->ByteOrder : 0; }
  bool ReadLock() override;
  int CountAdjacentRecords(bool forward, int most) override;
  void DoRepairLog(const std::string& line) override { Tell(OnRepairLog, line); }

  // Keys and pages are those of the selected index. SelectIndex changes nothing else.
  void SelectIndex(int index_no);
  void DefinitionsChanged();  // to be called after every change of a field or index of the open table
  TPagePin ReadPage(int page_no);
  using TDataCursor::BuildKey;
  static void BuildSystemKey(const std::uint8_t* record, std::uint8_t* key);  // "Sys Deleted": status, identity
  TKeyBuffer BuildWordKey(int field_no, std::string word) const;              // "Sys Text", without an identity
  void SetMinKey(std::uint8_t* key) const;  // a key that no key of the index stands before, or behind
  void SetMaxKey(std::uint8_t* key) const;
  void FillKeyLow(std::uint8_t* key, int length) const;  // everything behind the first `length` bytes
  void FillKeyHigh(std::uint8_t* key, int length) const;

  // The places of the first and the last key from `low` to `high`, counted from 1. Both are 0 when there is none.
  struct TKeyRange {
    int First = 0, Last = 0;
    int Count() const { return First == 0 ? 0 : Last - First + 1; }
  };
  TKeyRange FindKeyRange(const std::uint8_t* low, const std::uint8_t* high);
  void ScanKeyRange(const std::uint8_t* low, const std::uint8_t* high, TRecordsBitmap& bitmap);  // adds their records

  // Changes of the selected index need a TWriting. A record gets its new values only after its old keys are gone.
  bool KeyExists(const std::uint8_t* key, int record_no = 0);
  bool IsDuplicateKey(const std::uint8_t* key);
  [[noreturn]] void RaiseDuplicateKey() const;  // 9729
  void AddKey(const std::uint8_t* key, int record_no);
  void DeleteKey(const std::uint8_t* key);  // 8965: the index lacks the key
  void AddDeletedKey(std::uint8_t* record, int record_no);
  void ReplaceKey(const std::uint8_t* old_key, const std::uint8_t* new_key, int record_no);
  void DropIndex(int index_no, bool remove);  // the caller sees to the cursor's place
  void AllowDuplicateKeys(int index_no);      // in an index without keys

  // Fills empty indexes from all records, far faster than AddKey. In a unique index the first record with a key has it;
  // the others are left out and returned.
  struct TDuplicate {
    int IndexNo, RecordNo;
  };
  std::vector<TDuplicate> BuildIndexes(std::span<const int> index_nos, TProgress* progress = nullptr);
  void RebuildSystemIndex();

  // Moves. They do not read the record: FetchCurrentRecord reads it into record_ and computes its fields.
  void ClearPosition();
  void MoveToFirst();
  void MoveToLast();
  void Step(int count);
  bool FindPosition(const std::uint8_t* key, bool nearest);
  void FetchCurrentRecord(bool forward = true);
  void Resync();  // goes to the record in record_, or to the one behind its place

  // What the cursor shows: the ends of the range among the keys, and the filters. RecalcBounds determines all of it
  // anew; the next two follow a change of one record by this cursor.
  void RecalcBounds();
  void RecalcBoundsAfterAppend(int record_no, const std::uint8_t* record);
  void RecalcBoundsAfterDelete(int record_no);
  void ClearRange();
  void ShowRange();
  void ComputeRangeBounds();

  // The table has changed since the last StoreChangeCounts. FollowChanges finds the cursor's place again if so.
  bool TableChanged() const { return table_->GetChangeCount() != seen_changes_; }
  void FollowChanges();

  // Records of the file, deleted ones included.
  TRecordPin ReadRecord(int record_no, EReadAhead ahead = raNone);
  // Whether something else stands in the place of a record: it has a status that no record has, or there are only
  // zeros, and every record has an identity at least. In a table that nobody can repair, because it is read-only, it
  // counts as a record.
  bool IsLost(const std::uint8_t* record) const;
  int GetPhysicalRecordCount() const { return table_->Data().GetPhysicalRecordCount(); }

  // Filters (cursor_filters.cpp). The visible records are those of the range that are not deleted and pass every active
  // filter. Their bitmaps are kept in record order and while a filter is active, and are empty otherwise.
  void UpdateFilterState();
  void RefilterAll();
  void CombineFilters();
  void FilterRecordChanged(int record_no, const std::uint8_t* record);
  void FilterRecordDeleted(int record_no);

  // The optimiser (filter_optimizer.cpp).
  bool SelectIndexForField(int field_no, bool case_insensitive, bool any_case);
  std::optional<TKeyPlaces> FindKeysFor(const TExpToken& condition);  // nothing: no index serves the condition
  int CountKeysBefore(const std::uint8_t* key, bool and_equal);       // in the selected index
  using TLeafVisit = std::function<void(const TPage& leaf, int first_entry, int last_entry)>;
  void ForKeysAt(TKeyPlaces::TStretch stretch, const TLeafVisit& visit);  // likewise
  void AddRecordsAt(const TKeyPlaces& places, TRecordsBitmap& bitmap);
  void KeepRecordsAt(const TKeyPlaces& places, TRecordsBitmap& bitmap);  // removes all others

  TBlobBuffer* FindBlob(std::int32_t handle) override { return blobs_.Find(handle); }
  std::string_view ReadBlobContents(const TFieldDesc& desc, const std::uint8_t* record,
                                    std::pmr::memory_resource& memory) override;

  // The full-text index. These select it themselves.
  bool IsTextIndexField(int field_no) const;
  using TDataCursor::ExtractWords;
  void SetTextIndexParams(TTextIndexParams params);  // they are written when the cursor closes
  void LoadTextIndexParams() override;
  void ReadTextIndexPages();  // 8965: the pages are damaged
  void WriteTextIndexParams();
  // Into the index file of any table, by a cursor that reads "Sys Text".
  static void WriteTextIndexPages(TIndexFile& index, TStorageCursor& cursor, const TTextIndexParams& params);
  void AddRecordTextWords(const std::uint8_t* record);
  bool UpdateRecordTextWords(const std::uint8_t* record, const std::uint8_t* old_record);
  void DeleteRecordTextWords(const std::uint8_t* record);
  void AddRecordTextWordsFromFile(const std::uint8_t* record);
  bool VerifyRecordTextWords(const std::uint8_t* record, int* count = nullptr);  // adds the record's words to `count`

  // Definitions of tables.
  // Without index and position. For a repair with what a new file holds, if that is known (TDataFile::SetNewFile).
  void OpenForMaintenance(bool repair = false, const std::string& new_file = {});
  struct TRepair {
    bool VerifyOnly = false;
    bool AcceptOwner = false;  // a BLOB may have another change number than its record says
    bool ForceIndexRebuild = false;
    bool CopyAside = false;  // copies the files before anything is written
    // As the table was made, with the primary index first. None: nobody knows.
    std::vector<TFieldDesc> Fields = {};
    std::vector<TIndexDesc> Indexes = {};
  };
  bool RepairOpenTable(const std::string& name, const TRepair& how);  // the log speaks of the table by `name`
  void CheckPassword();  // 10498: the session lacks the closed table's password
  // The parameters of the design, and the present ones where it has none.
  static TTextIndexParams TextIndexParamsOf(const TTableDesign& design, TTextIndexParams present);

  // Takes a record out of a table whose indexes are being built. `skipped_indexes` have no keys of the record.
  void RemoveDuplicateRecord(TRecord& record, std::span<const int> skipped_indexes);

  // Takes the duplicates of BuildIndexes out of the table. One whose key became free with a duplicate before it stays,
  // and gets its keys. `accept` is called before each record goes, and may raise.
  using TAcceptDuplicate = std::function<void(int record_no, const std::string& index_name)>;
  void RemoveDuplicates(std::vector<TDuplicate> duplicates, bool text_index_is_empty, const TAcceptDuplicate& accept);

 private:
  friend class TLocalFilter;

  struct TTableChangedMeanwhile {};
  struct TAttempt {
    explicit TAttempt(TLocalCursor& c) : Cursor(c) { ++Cursor.attempts_; }
    ~TAttempt() { --Cursor.attempts_; }
    TLocalCursor& Cursor;
  };

  // How the cursor stands to its current record.
  enum TStanding : std::uint8_t {
    csBeforeFirst,  // the next record is the first one, which is also the current one; or there is no record
    csOnRecord,
    csInGap,      // the old record is gone; the one behind it is the current one, and the next one until it is read
    csBehindLast  // the prior record is the last one, which is also the current one
  };

  // Where the cursor stands.
  struct TPlace {
    TStanding Standing = csBeforeFirst;
    int RecordNo = 0;    // of the current record in the file
    int PositionNo = 0;  // from 1, among all keys of the index or, in record order, the visible records; 0: no record

    // The current key in the index, for moves from there. In record order there is none.
    TPage Page;     // a copy of the leaf, which shares its bytes with the cache until one of them changes
    int Entry = 0;  // 0: there is none
    const TKeyInfo* KeyInfo = nullptr;
    std::uint32_t Changes = 0;  // the table's change count when the copy was made
  };

  // An entry on a way through the leaves.
  struct TWalk {
    const TPage* Page = nullptr;
    TPagePin Pin;  // empty while Page is the cursor's own copy
    int Entry = 0, PositionNo = 0;
  };

  void BeginReading();
  void EndReading();
  void ShowAnew();
  void LookAnewAtNextRead() { seen_changes_ = 0; }  // no table has this change count
  bool FindIndexAgain();
  void RefreshTemporaryIndexes();
  void Reposition(const std::vector<int>* changed_records);
  void UndoKeyChanges();
  void NoteKeyChange(const std::uint8_t* key, int record_no, bool added);
  // A shared table drops what it has not flushed by itself, but for the keys of temporary indexes.
  bool NotesKeyChanges() const { return keeps_failed_changes_ || key_->Desc.Temporary; }
  void FreePages(int index_no);
  void DropPagesAndDefinition(int index_no, bool remove);

  bool IndexesKnowNewestRecord();
  const std::uint8_t* CurrentKey() const { return place_.Entry == 0 ? nullptr : place_.Page.GetKey(place_.Entry); }
  TLeafEntry FindLowerBound(const std::uint8_t* key);  // see cursor_keys.cpp

  void UpdateRangeBounds() {
    if (range_changes_ != table_->GetChangeCount() && readings_ + writings_ > 0) ComputeRangeBounds();
  }
  TWalk Seek(int position);
  bool Advance(TWalk& at, int direction);
  void Take(const TWalk& at);
  bool MoveToShown(int from, int count);
  const std::vector<int>* VisiblePlaces();
  int OwnPosition(int direction);
  bool MoveInRecordOrder(int record, int position, int count);
  void PositionOnPhysicalRecord(int record);
  void GoBeforeFirst();
  void GoBehindLast();
  void GoBackTo(const std::uint8_t* bookmark, TStanding stood);
  void LeaveGap() {
    if (place_.Standing == csInGap) place_.Standing = csOnRecord;
  }
  void ForgetKey() { place_.Entry = place_.RecordNo = 0; }  // GetBookmark then makes one from record_

  // Record operations.
  class TRecordChange;
  void BeginEditing(const std::uint8_t* buffer);
  void ShowChange(int record_no, bool deleted);
  bool IsEdited(const std::uint8_t* buffer) const;
  bool SameRecord(const std::uint8_t* buffer, const std::uint8_t* stored);
  template <class TUse>
  void ForEachKeyIndex(const TUse& use);
  void CheckNewKeys(const std::uint8_t* record, const std::uint8_t* old_record);
  bool ChangeKeys(const std::uint8_t* record, const std::uint8_t* old_record);
  void CopyBlob(const TFieldDesc& desc, std::uint8_t* buffer);
  std::int32_t NewIdentity();

  // Filters.
  std::size_t GetFilterCount() const override { return filters_.size(); }
  TLocalFilter& InsertFilter(std::unique_ptr<TLocalFilter> filter);
  std::size_t FindFilter(const TFilter* filter) const;
  void FilterChangedAt(std::size_t place);
  void ShowFiltered();
  void BuildFilters();
  void FindLiveRecords();
  void FindRecordsInRange();

  // Words of the full-text index.
  template <class TUse>
  void ForEachTextField(const TUse& use) const;
  void AddWords(int field_no, std::string_view text, const std::uint8_t* record);
  bool ReplaceWords(int field_no, std::string_view text, const std::uint8_t* record, std::string_view old_text,
                    const std::uint8_t* old_record);

  // Whole tables.
  void CloseAfter(const std::function<void()>& work);  // also when `work` fails
  void RestructureByCopy(TTableDesign design, bool no_backup);
  void RestructureInPlace(const TTableDesign& design, bool no_backup);

  void Open(bool for_maintenance, bool repair = false, const std::string& new_file = {});

  // --- The table, and how it is open
  const std::shared_ptr<TLocalDirectory> directory_;
  TDataTable* table_ = nullptr;  // null while closed; the directory owns the table
  std::shared_ptr<TSharedTable> shared_;
  bool exclusive_clone_ = false, maintenance_ = false;

  // --- The range
  TKeyBuffer range_start_{}, range_end_{};
  int range_first_ = 0, range_last_ = 0;  // places of the first and last key in the range; 0: it is empty
  std::uint32_t range_changes_ = 0;       // the table's change count when these places were found

  // --- The position
  TPlace place_;

  // The places of the visible records in the current index. Without this list a move passes every hidden record on its
  // way. It is made once so many were passed that making it costs no more.
  struct TVisiblePlaces {
    std::vector<int> Positions;
    int IndexNo = -1;
    std::uint32_t Changes = 0, Version = 0;  // of the table and of visible_, for which the list is right
    std::int64_t Passed = 0;                 // hidden records, since the last change
  } visible_places_;

  // --- Changes and locks
  std::uint32_t seen_changes_ = 0;
  int attempts_ = 0, readings_ = 0;
  bool following_ = false;            // Reposition is at work
  std::vector<std::uint8_t> edited_;  // the record at the beginning of its edit; empty: none is edited
  bool save_failed_ = false;  // an exclusive table could not write its caches, and still holds the changes there

  int writings_ = 0;
  struct TKeyChange {
    int IndexNo, RecordNo;
    bool Added;
    TKeyBuffer Key;
  };
  std::vector<TKeyChange> key_changes_;  // not flushed yet, so that a TWriting can take them back
  bool keeps_failed_changes_ = false;    // of a TWriting that is under way

  // --- Filters
  std::vector<std::unique_ptr<TLocalFilter>> filters_;
  bool filtered_ = false;     // the cursor shows the records in visible_
  bool refiltering_ = false;  // the bitmaps are being rebuilt
  TRecordsBitmap visible_, in_range_, live_;
  int filtered_count_ = 0;             // the number of records in visible_
  std::uint32_t visible_version_ = 0;  // to be raised with every change of visible_

  // --- BLOBs and the full-text index
  TOpenBlobs blobs_{*this};
  bool text_params_changed_ = false;
};
