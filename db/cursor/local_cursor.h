#pragma once

#include <type_traits>

#include "db/cursor/data_cursor.h"
#include "db/cursor/key_places.h"
#include "db/cursor/local_filter.h"
#include "db/cursor/shared_table.h"
#include "db/engine/local_directory.h"

// A cursor on the files of a table, or on one in memory. What it does stands in data_cursor.h; SQL works with this
// class.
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
  int GetPhysicalRecordNumber() const override;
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
  void FreeRecordBlobs(std::uint8_t* record) override;
  void FreeAllBlobs(bool all) override;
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

  // --- Of this one alone ---------------------------------------------------------------------------------------------

  const std::shared_ptr<TLocalDirectory>& Directory() const { return directory_; }
  std::unique_ptr<TLocalCursor> Clone();
  void SwitchToIndex(int index_no);

  // The indexes have a key for each record of the file, and that of the newest one is right. It is not so when one of a
  // table's files comes from another copy.
  bool IndexesKnowAllRecords();

  // The lock of a whole SQL statement.
  void QueryReadLock();
  void QueryReadUnlock();

  // Keeps others from changing a record; 0: the current one. 10258: another cursor, user or program has it. The
  // position is found again when others have changed the table.
  void LockRecord(int record_no = 0);

  void ReplaceFilterExpression(TFilter& filter, TExpTokenPtr prepared_tree);  // of an active one

  // How far indexes serve a condition (TFilter::GetOptimizeLevel). Marks every node. `estimate` counts the keys of
  // each; with a `threshold` a condition that selects more than 90% of the table counts as served by none.
  int GetOptimizeLevel(TExpToken& tree, bool estimate, bool threshold);

  void RenameToBackup();
  void SortRecords(const TRecordSort& sort);  // of a result table; any other one stays as it is

  // The cursor takes the table as it is now: it looks for no changes of others before these, and stays where it is.
  void StoreChangeCounts() { seen_changes_ = table_->GetChangeCount(); }

  // =================================================================================================================
  // Workings. For the sources of this folder, and for nobody else.
  // =================================================================================================================
  //
  // Reading. Others change the table between two operations, and also within one, before its first read of the files:
  // from then on it holds the table's read lock. So each operation that reads is a TReading, and whatever touches
  // pages, records or blocks in it runs in Attempt: when the table has changed under it, the cursor first finds its
  // place again, and then the step runs anew. A step therefore changes the cursor only when it has read all it needs.
  // Nobody looks at the "retry" answers of the storage; here they never come.
  //
  //   const TReading reading(*this);
  //   Attempt([&] { ... });
  //
  // Both nest, also those of several cursors of one table.
  //
  // Writing. See TWriting.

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
        if (attempts_ > 0) throw;  // the outermost step begins anew
      }
      FollowChanges();
    }
  }

  // A change of the table. It holds the write lock, so that nothing changes under it, and the cursor has found its
  // place again if others were there before. What is not flushed when it ends never happened: keys included, whether
  // the table is shared, exclusive or in a transaction. The current index is what it was.
  //
  //   TWriting writing(*this);
  //   ... SelectIndex, AddKey, ReplaceKey, DeleteKey, records, BLOBs ...
  //   writing.Flush(record_no, {.DataHeader = true, .IndexHeader = true});
  //   if (resync) ...
  //
  // In an exclusive table and in a transaction a record that was allocated, or a count that was raised, is the
  // operation's own to put back: do those after everything that may fail, or catch.
  class TWriting {
   public:
    explicit TWriting(TLocalCursor& cursor);
    ~TWriting();
    TWriting(const TWriting&) = delete;
    TWriting& operator=(const TWriting&) = delete;

    // 0: other cursors have to look at the whole table.
    void Flush(int record_no, const TDataTable::TFlush& what);

   private:
    TLocalCursor& cursor_;
    const int index_no_;
    std::uint32_t before_ = 0;
    bool outermost_ = false;
  };

  // Another index for a while: for keys and pages, without position, range and filters. It costs nothing.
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

  using TDataCursor::CheckExclusive, TDataCursor::CheckWritable, TDataCursor::CheckClosed, TDataCursor::Raise;
  using TDataCursor::RequestPassword, TDataCursor::Tell;
  void AskForPassword(const std::string& password);  // until the session has it; 10498

  // What TStorageCursor asks.
  int CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int size) const override {
    return TDataCursor::CompareKeys(a, b, size);
  }
  int KeyByteOrder() const override { return key_ ? key_->ByteOrder : 0; }
  bool ReadLock() override;
  int CountAdjacentRecords(bool forward, int most) override;
  void DoRepairLog(const std::string& line) override { Tell(OnRepairLog, line); }

  // Keys. SelectIndex changes nothing but which index keys and pages belong to.
  void SelectIndex(int index_no);
  void DefinitionsChanged();  // after every change of a field or index of the open table
  using TDataCursor::BuildKey;
  static void BuildSystemKey(const std::uint8_t* record, std::uint8_t* key);  // "Sys Deleted": status, identity
  void SetMinKey(std::uint8_t* key) const;  // that no key of the index stands before, or behind
  void SetMaxKey(std::uint8_t* key) const;
  void FillKeyLow(std::uint8_t* key, int length) const;  // everything behind the first `length` bytes
  void FillKeyHigh(std::uint8_t* key, int length) const;

  // The keys from one to another in the selected index: the places of the first and the last, from 1. None: both 0.
  struct TKeyRange {
    int First = 0, Last = 0;
    int Count() const { return First == 0 ? 0 : Last - First + 1; }
  };
  TKeyRange FindKeyRange(const std::uint8_t* low, const std::uint8_t* high);
  void ScanKeyRange(const std::uint8_t* low, const std::uint8_t* high, TRecordsBitmap& bitmap);  // adds their records

  // Changes of the selected index, under a TWriting. Records must not have been changed under their old keys yet.
  bool KeyExists(const std::uint8_t* key, int record_no = 0);
  bool IsDuplicateKey(const std::uint8_t* key);
  [[noreturn]] void RaiseDuplicateKey() const;  // 9729
  void AddKey(const std::uint8_t* key, int record_no);
  void DeleteKey(const std::uint8_t* key);  // 8965: it is not there
  void AddDeletedKey(std::uint8_t* record, int record_no);
  void ReplaceKey(const std::uint8_t* old_key, const std::uint8_t* new_key, int record_no);
  void DropIndex(int index_no, bool remove);  // of a restructuring: no search for it, no move

  // Fills empty indexes from all records, far faster than AddKey. Where keys must differ, records that come later are
  // left out and returned. `progress` gets a percentage now and then, in the end 100.
  struct TDuplicate {
    int IndexNo, RecordNo;
  };
  std::vector<TDuplicate> BuildIndexes(std::span<const int> index_nos, const std::function<void(int)>& progress = {});
  void RebuildSystemIndex();

  // Position. None of these reads the record; FetchCurrentRecord does, into RecordBuffer, computed fields included.
  void ClearPosition();
  void MoveToFirst();
  void MoveToLast();
  void Step(int count);
  bool FindPosition(const std::uint8_t* key, bool nearest, bool keep_crack);
  void FetchCurrentRecord(bool forward = true);
  void Resync();  // to the place of RecordBuffer, or the one behind it

  // The ends of the range among the keys: RecalcBounds after a change of the range, or others' changes; the next two
  // after this cursor has added, changed or deleted a record.
  void RecalcBounds();
  void RecalcBoundsAfterAppend(int record_no, const std::uint8_t* record);
  void RecalcBoundsAfterDelete(int record_no);
  void ClearRange();
  void ComputeRangeBounds();

  // Others' changes, since the last StoreChangeCounts.
  bool TableChanged() const { return table_->GetChangeCount() != seen_changes_; }
  void FollowChanges();

  // Records of the file. ReadRecord pins it; deleted ones too.
  TRecordPin ReadRecord(int record_no, EReadAhead ahead = raNone);
  // Zeros in the place of a record, which has an identity at least: the disk has lost it. Where nobody can repair it,
  // it keeps nobody from the others.
  bool IsLost(const std::uint8_t* record) const;
  int GetPhysicalRecordCount() const { return table_->Data().GetPhysicalRecordCount(); }

  // Filters (cursor_filters.cpp). The visible records are those of the range that live and pass every active filter.
  // They count in record order, where filtered_ is always set, and with an active filter; otherwise the bitmaps are
  // empty.
  void UpdateFilterState();
  void RefilterAll();
  void CombineFilters();
  void FilterRecordChanged(int record_no, const std::uint8_t* record);  // keeps visible_ and its count right by one bit
  void FilterRecordDeleted(int record_no);

  // The optimiser (filter_optimizer.cpp).
  bool SelectIndexForField(int field_no, bool case_insensitive, bool any_case);
  std::optional<TKeyPlaces> FindKeysFor(const TExpToken& condition);  // of one column; nothing: no index serves it
  int CountKeysBefore(const std::uint8_t* key, bool and_equal);       // in the selected index
  using TLeafVisit = std::function<void(const TPage& leaf, int first_entry, int last_entry)>;
  void ForKeysAt(TKeyPlaces::TStretch stretch, const TLeafVisit& visit);  // likewise
  void AddRecordsAt(const TKeyPlaces& places, TRecordsBitmap& bitmap);
  void KeepRecordsAt(const TKeyPlaces& places, TRecordsBitmap& bitmap);  // no others

  // BLOBs of records.
  TBlobBuffer* FindBlob(std::int32_t handle) override;
  std::string_view ReadBlobContents(const TFieldDesc& desc, const std::uint8_t* record,
                                    std::pmr::memory_resource& memory) override;
  void ClearRecordBlobs(std::uint8_t* record);  // opens them; saving then frees their blocks

  // Save the BLOBs that are open in a record and modified. The last step replaces handles by what is stored; after
  // FreeAllBlobs(false) nothing is left of them.
  void StampModifiedBlobs(const std::uint8_t* record);
  bool SaveBlobs();  // whether there were any
  void StoreBlobFieldValues(std::uint8_t* record);

  // The full-text index. Nothing here needs it to be selected.
  bool IsTextIndexField(int field_no) const;
  using TDataCursor::ExtractWords;
  void SetTextIndexParams(TTextIndexParams params);  // written when the cursor closes
  void LoadTextIndexParams() override;
  void ReadTextIndexPages();  // 8965: they are damaged
  void WriteTextIndexParams();
  void AddRecordTextWords(const std::uint8_t* record);
  bool UpdateRecordTextWords(const std::uint8_t* record, const std::uint8_t* old_record);
  void DeleteRecordTextWords(const std::uint8_t* record);
  void AddRecordTextWordsFromFile(const std::uint8_t* record);
  bool VerifyRecordTextWords(const std::uint8_t* record, int* count = nullptr);  // adds the number of its words

  // Definitions of tables.
  using TDataCursor::CheckTableParams, TDataCursor::CheckFieldDefs, TDataCursor::CheckIndexDefs;
  void OpenForMaintenance(bool repair = false);  // exclusively, without index and position
  struct TRepair {
    bool VerifyOnly = false;
    bool AcceptOwner = false;  // of BLOBs with another change number than their records say
    bool ForceIndexRebuild = false;
    bool CopyAside = false;  // before anything is written
  };
  bool RepairOpenTable(const std::string& name, const TRepair& how);  // `name`: for those who read the log
  void CheckPassword();                                               // of the closed table: 10498
  TTextIndexParams TextIndexParamsOf(const TTableDesign& design, TTextIndexParams usual) const;

  // Takes a record out of a table whose indexes are being built. `skipped_indexes` have no keys of it.
  void RemoveDuplicateRecord(TRecord& record, std::span<const int> skipped_indexes);

  // Takes out those duplicates of BuildIndexes that are some still when the records before them are dealt with, and
  // gives the others their keys. `accept` is asked before each; false from it: enough, the caller puts all back.
  using TAcceptDuplicate = std::function<bool(int record_no, const std::string& index_name)>;
  bool RemoveDuplicates(std::vector<TDuplicate> duplicates, bool text_index_is_empty, const TAcceptDuplicate& accept);

 private:
  friend class TLocalFilter;

  struct TTableChangedMeanwhile {};
  struct TAttempt {
    explicit TAttempt(TLocalCursor& c) : Cursor(c) { ++Cursor.attempts_; }
    ~TAttempt() { --Cursor.attempts_; }
    TLocalCursor& Cursor;
  };

  // A place in the index: the leaf, shared with the cache or a copy of its own, and the entry.
  struct TPlace {
    TPage Page;
    int Entry = 0;
    int PositionNo = 0;  // from 1, in the whole index; without one, among the records that show
  };

  // An entry on the way through the leaves.
  struct TWalk {
    const TPage* Page = nullptr;
    TPagePin Pin;  // none while Page is the cursor's own copy
    int Entry = 0, PositionNo = 0;
  };

  void BeginReading();
  void EndReading();
  bool FindIndexAgain();
  void RefreshTemporaryIndexes();
  void Reposition(const std::vector<int>* changed_records);
  void UndoKeyChanges();
  void NoteKeyChange(const std::uint8_t* key, int record_no, bool added);
  // The table drops what a shared one has not flushed: all but the keys of temporary indexes.
  bool NotesKeyChanges() const { return noting_key_changes_ || key_->Desc.Temporary; }
  void FreePages(int index_no);
  void DropPagesAndDefinition(int index_no, bool remove);
  bool GoToBookmark(const std::uint8_t* bookmark);
  void StandInGap(bool found, bool was_before_record);

  TPagePin ReadPage(int page_no);
  bool IndexesKnowNewestRecord();
  const std::uint8_t* CurrentKey() const { return place_.Entry == 0 ? nullptr : place_.Page.GetKey(place_.Entry); }
  TLeafEntry FindLowerBound(const std::uint8_t* key);  // Position: of the first key not below it, Entry perhaps before
  void UseIndex(int index_no);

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

  // Record operations.
  class TRecordChange;
  void BeginEditing(const std::uint8_t* buffer);
  void ShowChange(int record_no, bool deleted);
  bool IsEdited(const std::uint8_t* buffer) const;
  bool SameRecord(const std::uint8_t* buffer, const std::uint8_t* stored);
  template <class TUse>
  void ForEachKeyIndex(const TUse& use);
  void CheckNewKeys(const std::uint8_t* record, const std::uint8_t* old_record);
  bool ChangeKeys(const std::uint8_t* record, const std::uint8_t* old_record);  // either may be null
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

  // BLOBs of a record buffer.
  struct TBlobHandle;
  template <class TUse>
  void ForEachBlobField(const TUse& use) const;
  TBlobHandle* FindHandle(std::int32_t handle);
  TBlobHandle* FindHandle(const TFieldDesc& desc, const std::uint8_t* record);
  TBlobHandle& AddHandle(const TFieldDesc& desc, std::uint8_t* record, bool empty = false);
  EngineErrorCode FreeHandle(const TFieldDesc& desc, std::uint8_t* record);
  void OwnBlobs(std::uint8_t* buffer);
  void KeepBlobs(std::uint8_t* buffer, const std::uint8_t* stored);
  void EndSavingBlobs(bool saved);
  void ReleaseRecordBlobs(std::uint8_t* buffer);

  // Words of the full-text index.
  template <class TUse>
  void ForEachTextField(const TUse& use) const;
  void AddWords(int field_no, std::string_view text, const std::uint8_t* record);
  bool ReplaceWords(int field_no, std::string_view text, const std::uint8_t* record, std::string_view old_text,
                    const std::uint8_t* old_record);
  TPagePin GetParamsPage(int page_no);

  // Whole tables.
  void WriteNewTextIndexParams(TDataTable& table, const TTableDesign& design);
  void ShowAnew();
  void CloseAfter(const std::function<void()>& work);  // also when it fails
  void RestructureByCopy(TTableDesign design, bool no_backup);
  void RestructureInPlace(const TTableDesign& design, bool no_backup);

  void Open(bool for_maintenance, bool repair = false);
  static TTableLayout LayoutOf(TDataTable& table);

  // --- The table, and how it is open
  const std::shared_ptr<TLocalDirectory> directory_;
  TDataTable* table_ = nullptr;  // null while closed; the directory owns it
  std::shared_ptr<TSharedTable> shared_;
  bool exclusive_clone_ = false, maintenance_ = false;

  // --- The range
  std::array<std::uint8_t, KeyBufferSize> range_start_{}, range_end_{};
  int range_first_ = 0, range_last_ = 0;  // places of their keys, as PositionNo; 0: the range is empty
  std::uint32_t range_changes_ = 0;       // the table's change count when they were found

  // --- The position
  TPlace place_;
  std::uint32_t place_changes_ = 0;  // the table's change count when place_ was taken
  int physical_record_ = 0;          // in record order
  bool before_record_ = false;  // it stands in the gap that its record has left, and nobody has read the one behind

  // Where in the current index the visible records stand. Walking over hidden ones again and again costs more than this
  // list: so it is made when the hidden ones that were passed have cost as much.
  struct TVisiblePlaces {
    std::vector<int> Positions;
    int IndexNo = -1;
    std::uint32_t Changes = 0, Version = 0;
    std::int64_t Passed = 0;  // hidden records, since the last change
  } visible_places_;

  // --- Changes and locks
  std::uint32_t seen_changes_ = 0;
  int attempts_ = 0, readings_ = 0;
  bool following_ = false;            // others' changes, right now
  std::vector<std::uint8_t> edited_;  // the record as it was when its editing began; empty: none is edited
  bool save_failed_ = false;          // of an exclusive table: its caches hold more than they should

  int writings_ = 0;
  struct TKeyChange {
    int IndexNo, RecordNo;
    bool Added;
    std::array<std::uint8_t, KeyBufferSize> Key;
  };
  std::vector<TKeyChange> key_changes_;  // that a TWriting may have to take back
  bool noting_key_changes_ = false;

  // --- Filters
  std::vector<std::unique_ptr<TLocalFilter>> filters_;
  bool filtered_ = false;     // visible_ says what is shown
  bool refiltering_ = false;  // the bitmaps are being rebuilt
  TRecordsBitmap visible_, in_range_, live_;
  int filtered_count_ = 0;             // of visible_
  std::uint32_t visible_version_ = 0;  // raise it with every change of visible_

  // --- BLOBs and the full-text index
  struct TBlobHandle {
    std::int32_t Handle = 0;
    std::unique_ptr<TBlobBuffer> Blob;
    std::int32_t Block = 0, ChangeNo = 0;  // of the stored BLOB
    bool Saving = false;
    std::int32_t FirstNewBlock = 0;  // where a chain of its own begins, if it was written at all
  };
  std::vector<TBlobHandle> blobs_;
  std::int64_t replaced_blobs_ = -1;   // while they are saved
  std::int32_t last_blob_handle_ = 0;  // they count down from -1
  bool text_params_changed_ = false;
};
