#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <memory_resource>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "db/cursor/filter.h"
#include "db/cursor/key_places.h"
#include "db/cursor/shared_table.h"
#include "db/engine/data_directory.h"
#include "db/expression/exp_token.h"
#include "db/expression/expression_parser.h"
#include "db/storage/engine_error.h"
#include "db/storage/key_encoding.h"
#include "db/storage/value_conversion.h"
#include "db/storage/word_extraction.h"

// One open view of one table: an index, a range, filters, a position and a copy of the current record. Datasets and the
// SQL engine work with tables through it. Any number of cursors may view a table; they follow each other's changes, and
// those of other programs, at the beginning of each operation.
//
//   TDataCursor horses(session.OpenDatabase("", folder));
//   horses.SetTableName("Horses");
//   horses.OpenCursor();                                         // stands before the first record
//   std::vector<std::uint8_t> horse(horses.GetRecordBufferSize());
//   while (horses.GetNextRecord(horse.data()) == ENGINE_NONE) ...
//
// Errors are EEngineErrors with the table's and the database's name. What a careful caller runs into anyway is answered
// as a code instead: ENGINE_BOF, ENGINE_EOF, ENGINE_NOCURRREC, ENGINE_RECNOTFOUND, and those of BLOB handles.
//
// The tables of a database server will have a cursor of their own. What datasets and SQL call stands above the line
// "Workings"; nothing there shows a page, a file or a bitmap, so that it can become the face of both.

// What a restructuring cannot keep.
enum TDataLoss : std::uint8_t {
  dlOther = 0,         // a record that could not be written
  dlDuplicateKey = 1,  // a record; the context is the index
  dlValueCheck = 2,    // a record that breaks a minimum, maximum or required field; the context is the field
  dlFieldDropped = 3,  // the value of a field that goes
  dlConversion = 4     // a value that has no form in the field's new type
};

// A table to be: created, or made of an old one.
struct TTableDesign : TTableDefinition {
  bool AllowNoPrimaryKey = false;
  bool KeepAllRecords = false;    // one that breaks the new checks raises, and nothing is changed
  std::int32_t LastAutoInc = -1;  // -1: as it is, in a new table 0

  // Of the full-text index. An empty set and a missing list stand for what the table has, or the usual ones.
  TCharSet SpaceChars, IncludeChars;
  std::optional<std::vector<std::string>> StopWords;
};

class TDataCursor final : public TStorageCursor, public TDirectoryCursor, public TExpressionTable {
 public:
  explicit TDataCursor(std::shared_ptr<TDataDirectory> directory);
  ~TDataCursor() override;
  TDataCursor(const TDataCursor&) = delete;
  TDataCursor& operator=(const TDataCursor&) = delete;

  // --- Opening and closing (data_cursor.cpp) -----------------------------------------------------------------------

  // While it is closed; 10031 otherwise.
  void SetTableName(const std::string& name);
  void SetExclusive(bool on);
  void SetReadOnly(bool on);
  void SetInMemory(bool on);
  void SetTemporary(bool on);
  void SetQuerySource(bool on);                         // of an SQL statement: starts in record order
  void SetQueryResult(bool on) { query_result_ = on; }  // of an SQL statement; also while it is open

  const std::string& GetTableName() const { return table_name_; }
  const std::string& GetDatabaseName() const { return directory_->GetName(); }
  const std::shared_ptr<TDataDirectory>& Directory() const { return directory_; }
  bool IsOpen() const { return table_ != nullptr; }
  bool IsExclusive() const { return exclusive_; }
  bool IsReadOnly() const { return read_only_; }  // the files may force it on
  bool IsInMemory() const { return in_memory_; }
  bool IsTemporary() const { return temporary_; }
  bool IsQuerySource() const { return query_source_; }
  bool IsQueryResult() const { return query_result_; }

  // Stands before the first record in the order of the primary index, or of the file where there is none. 11013:
  // someone has the table exclusively, or this cursor wants it so while others have it. 10498: its password is missing.
  void OpenCursor();

  // A cursor of its own on the same record, with the same index, range, filters and field definitions.
  std::unique_ptr<TDataCursor> Clone();

  // Drops filters, events, open BLOBs and the record lock. `discard`: what a temporary table has not written is lost.
  // The cursor is closed whatever it raises.
  void CloseCursor(bool discard = true) override;

  // Appended records keep the identity that their buffer has. Only tables with an auto-increment field, unless forced.
  void SetSuppressAutoInc(bool on, bool force = false);
  bool SuppressesAutoInc() const { return suppress_auto_inc_; }

  // Also of a closed table. Of one of another version only Version is set.
  TDataHeader GetDataHeader();
  std::string GetTableDescription();
  std::string GetTablePassword();
  bool IsEncrypted() { return GetDataHeader().Encrypted; }
  int GetLanguageID() { return IsOpen() ? language_id_ : GetDataHeader().LanguageID; }
  int GetSortID() { return IsOpen() ? sort_id_ : GetDataHeader().SortID; }
  std::int32_t GetLastAutoInc() override;

  // Events. Closing the cursor drops them, all but the two of an upgrade.
  using TStepEvent = std::function<void(TDataCursor& sender, const std::string& step, int percent)>;
  using TLogEvent = std::function<void(TDataCursor& sender, const std::string& line)>;
  using TProgressEvent = std::function<void(TDataCursor& sender, int percent)>;
  using TDataLostEvent = std::function<void(TDataCursor& sender, TDataLoss cause, const std::string& context,
                                            bool& continue_restructure, bool& stop_asking)>;
  std::function<bool(TDataCursor& sender)> OnPassword;  // add it to the session and return true, or give up
  TStepEvent OnRepairProgress, OnUpgradeProgress;
  TLogEvent OnRepairLog, OnUpgradeLog;
  TProgressEvent OnIndexProgress, OnRestructureProgress;
  TDataLostEvent OnDataLost;

  // For codes that operations return: raises those that are not 0.
  void CheckResult(EngineErrorCode code, std::string_view message = {}) const;
  void CheckFieldResult(EngineErrorCode code, std::string_view field) const;

  // --- Definitions (cursor_fields.cpp) -----------------------------------------------------------------------------
  // A cursor has field definitions of its own. They are the table's until SetFieldDefs gives it others: perhaps with
  // computed fields, whose values lie behind the record. Fields count from 1; 9985: there is none of that number or
  // name.

  int GetFieldCount() const { return static_cast<int>(fields_.size()); }
  int GetRecordBufferSize() const { return record_size_; }
  const TFieldDesc& GetFieldDesc(int field_no) const;
  const TFieldDesc& GetFieldDescByName(std::string_view name) const;
  const TFieldDesc& GetTableFieldDesc(int field_no) const;
  const TFieldDesc* FindTableFieldDesc(std::string_view name) const;  // null: there is none
  int GetTableFieldNumber(std::string_view name) const;               // 0: there is none
  const TFieldDesc* GetOriginFieldDesc(std::string_view name) const;  // the table's field behind one of the cursor's

  // Expressions of computed fields stay the caller's, and must live as long as the cursor is open.
  void SetFieldDefs(std::span<const TFieldDesc> fields);
  void SetFieldOrigins();

  // --- Field values (cursor_fields.cpp) ----------------------------------------------------------------------------
  // Values travel as a record holds them, in buffers of ValueBufferSize bytes; of a BLOB that is its first block or
  // handle. GetFieldValue answers whether there is one, and fills `value` unless it is null. Writing null makes the
  // field null; texts lose their trailing blanks, and an empty one is null. Computed fields are only written when
  // forced.

  bool GetFieldValue(int field_no, const std::uint8_t* record, void* value) const;
  void SetFieldValue(int field_no, std::uint8_t* record, const void* value, bool blob_empty = false,
                     bool force = false);
  bool GetTableFieldValue(int field_no, const std::uint8_t* record, void* value) const;
  void SetTableFieldValue(int field_no, std::uint8_t* record, const void* value, bool blob_empty = false);
  bool ReadFieldValue(const TFieldDesc& desc, const std::uint8_t* record, void* value) const;
  void WriteFieldValue(const TFieldDesc& desc, std::uint8_t* record, const void* value, bool blob_empty, bool force);

  // Setting a field leaves computed ones as they are: after the last one, or before they are read, call this.
  void CalcComputedFields(std::uint8_t* record);

  // --- Indexes and keys (cursor_keys.cpp) --------------------------------------------------------------------------

  // The order in which it reads. The current record stays, the range goes. The name of the primary index is empty.
  // 10022: no index has that name.
  void SetIndexName(const std::string& name);
  void SwitchToIndex(int index_no);
  const std::string& GetIndexName() const;
  int GetIndexNo() const override { return index_no_; }
  bool InRecordOrder() const;                                            // no index: by the records' place in the file
  int GetIndexCount() const { return table_->Index().GetIndexCount(); }  // secondary ones
  const TIndexDesc& GetIndexDesc(int index_no) const { return table_->Index().GetIndexDesc(index_no); }
  bool IndexExists(std::string_view name) const { return table_->Index().IndexExists(name); }
  bool HasLostIndexes() const { return table_->Index().HasLostIndexes(); }  // see TIndexFile
  bool HasInternalPrimaryIndex() const { return table_->Index().HasInternalPrimaryIndex(); }

  // Keys, like bookmarks, have GetKeySize() bytes; buffers for them KeyBufferSize.
  int GetKeySize() const { return InRecordOrder() ? 4 : key_->Desc.KeySize; }
  void BuildKey(const std::uint8_t* record, std::uint8_t* key) const;

  // Looks for a key, or for the values that a record has in the key fields: in all of them, or in the first FieldCount.
  // With a PartialLength so many characters of the next field count too. The cursor has moved, also when nothing is
  // found: with Nearest, or a search that may find several, to the first record behind. In record order it finds
  // nothing.
  struct TSearch {
    int FieldCount = 0;
    int PartialLength = 0;
    bool Nearest = false;
  };
  bool FindKey(const std::uint8_t* key, const TSearch& search, std::uint8_t* found = nullptr);
  bool FindRecord(const std::uint8_t* values, const TSearch& search, std::uint8_t* found = nullptr);

  // Shows only records from one key to another, both included. Null leaves an end open. A field count other than 0
  // compares only so many fields. Nothing in record order.
  void SetRange(const std::uint8_t* start_key, int start_field_count, const std::uint8_t* end_key, int end_field_count);
  void SetRangeToRecords(const std::uint8_t* start_values, int start_field_count, const std::uint8_t* end_values,
                         int end_field_count);
  void ResetRange();
  bool HasRange() const { return range_active_; }

  // --- Position (cursor_navigation.cpp) ----------------------------------------------------------------------------
  // Before the first and behind the last record the cursor still holds that record; IsBOF or IsEOF tells. Both at once:
  // there is none.
  //
  // When the current record is deleted or hidden, by whomever, the one behind it takes its place. Until
  // GetCurrentRecord has read that one, it is also the next one: a loop neither misses nor repeats a record.

  bool IsBOF() const { return at_begin_; }
  bool IsEOF() const { return at_end_; }
  void SetToBegin();
  void SetToEnd();
  void MoveBy(int count);
  bool SetToRecordNumber(int number);               // false: there is none; it stands at that end then
  EngineErrorCode SetToCursor(TDataCursor& other);  // on the same table; 8710: it does not show that record

  // They fill a buffer of GetRecordBufferSize() bytes, with zeros at an end: 8705 or 8706. `buffer` may be null.
  EngineErrorCode GetNextRecord(std::uint8_t* buffer);
  EngineErrorCode GetPriorRecord(std::uint8_t* buffer);
  EngineErrorCode ReadRecordBlock(int& count, std::uint8_t* buffers);  // the next ones, one behind the other

  // With an index and a filter, hidden records count too: numbers have gaps then, and may exceed the count.
  int GetRecordNumber() const;
  int GetRecordCount();                 // of those it shows
  int GetTableRecordCount();            // of all
  int GetPhysicalRecordNumber() const;  // the current record's in the file; 0: none

  // The current record as last read.
  const std::uint8_t* GetRecordBuffer() const { return record_.data(); }

  // --- Bookmarks, locks, others' changes (cursor_changes.cpp) ------------------------------------------------------

  void GetBookmark(std::uint8_t* bookmark);
  bool SetToBookmark(const std::uint8_t* bookmark);  // false: that record is gone, it stands on the next one
  int CompareBookmarks(const std::uint8_t* a, const std::uint8_t* b) const;

  // Looks at everything anew: bounds, filters and the current record.
  void Refresh();

  // For a whole SQL statement.
  void QueryReadLock();
  void QueryReadUnlock();

  // Keeps others from changing a record; 0: the current one. 10258: another cursor, user or program has it. The
  // position is found again when others have changed the table. UnlockRecord does nothing when the cursor holds none.
  void LockRecord(int record_no = 0);
  void UnlockRecord();
  int GetLockedRecord() const { return locked_record_; }

  // Writes what is changed. That of an exclusive table can wait, unless `always`.
  void FlushBuffers(bool always, const TDataTable::TFlush& what);

  // --- Records (cursor_records.cpp) --------------------------------------------------------------------------------
  // `resync`: the cursor then stands on that record, or on the one behind a deleted one. Without it a loop over a table
  // goes on with the record behind it; call Refresh in the end.

  // With `lock` for an edit: 8708 when the record is no longer what `buffer` holds.
  EngineErrorCode GetCurrentRecord(std::uint8_t* buffer, bool lock);
  EngineErrorCode CloneCurrentRecord(std::uint8_t* buffer);  // as a new one, with BLOBs of its own
  void ClearRecordBuffer(std::uint8_t* buffer) const;
  void InitDefaults(std::uint8_t* buffer);
  void CheckRecordValues(const std::uint8_t* buffer);  // 9730, 9731, 9732
  void AppendRecord(std::uint8_t* buffer, bool resync);
  void ModifyRecord(std::uint8_t* buffer, bool unlock, bool resync);  // the current one
  void CancelRecord();
  void DeleteRecord(const std::uint8_t* buffer, bool resync);  // the current one

  // --- BLOBs (cursor_blobs.cpp) ------------------------------------------------------------------------------------
  // A BLOB field of a record buffer is opened before its contents are read or written; it then holds a handle, a
  // negative number that only this cursor knows. What is written is stored when the record is appended or modified.
  // Codes: 10753 not a BLOB field, 10030 not open, 9998 another cursor's handle, 9494 too many, 8711 read beyond the
  // end.

  struct TBlobOpen {
    bool Write = false;
    bool TableFields = false;     // field_no is one of the table's fields
    bool FreeWithRecord = false;  // closed by the post or cancel of the record
    bool Empty = false;           // for new contents
  };
  EngineErrorCode OpenBlob(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size);
  EngineErrorCode FreeBlob(int field_no, std::uint8_t* record, bool table_fields = false);
  EngineErrorCode GetBlob(int field_no, std::uint8_t* record, int offset, int count, void* data, int& read,
                          bool table_fields = false);
  EngineErrorCode PutBlob(int field_no, std::uint8_t* record, int offset, int count, const void* data,
                          bool table_fields = false);
  EngineErrorCode TruncateBlob(int field_no, std::uint8_t* record, int length, bool table_fields = false);
  EngineErrorCode GetBlobSize(int field_no, std::uint8_t* record, int& size, bool table_fields = false);
  void FreeRecordBlobs(std::uint8_t* record);  // all that are open in it
  void FreeAllBlobs(bool all);                 // or only those that go with the record

  // --- Full text (cursor_text_index.cpp) ---------------------------------------------------------------------------

  const TTextIndexParams& GetTextIndexParams();
  bool TextSearch(std::string_view words, std::string_view text) override;
  int TextOccurs(std::string_view words, std::string_view text) override;

  // --- Filters (cursor_filters.cpp) --------------------------------------------------------------------------------
  // At most 64: 9482. A new one is inactive. 10051: the text is no condition. 10050: not a filter of this cursor. Null
  // stands for all of them.

  TFilter& AddFilter(std::string_view text, const TRecordFilterOptions& options);
  TFilter& AddFilter(TExpTokenPtr prepared_tree, const TRecordFilterOptions& options);
  TFilter& AddFilter(TFilterCallback callback, const TRecordFilterOptions& options);
  void DropFilter(TFilter* filter);
  void ActivateFilter(TFilter* filter);
  void DeactivateFilter(TFilter* filter);
  void ReplaceFilterExpression(TFilter& filter, TExpTokenPtr prepared_tree);  // of an active one

  // How far indexes serve a condition (TFilter::GetOptimizeLevel). Marks every node. `estimate` counts the keys of
  // each; with a `threshold` a condition that selects more than 90% of the table counts as served by none.
  int GetOptimizeLevel(TExpToken& tree, bool estimate, bool threshold);

  // Column values for expressions over records of this table; what CheckExpressionTypes and PrepareExpression need.
  TExpressionContext ExpressionContext();
  bool ResolveColumn(TExpToken& column);  // by its name, whatever table is named before it

  // --- Changes of indexes (cursor_indexes.cpp) ---------------------------------------------------------------------
  // Of a table that is open exclusively (10253), temporary indexes excepted, and not read-only (11013).

  // KeySize and FieldCount are worked out here. 9729: a unique index over values that are there twice. Whatever fails,
  // the table is as before.
  void AddIndex(TIndexDesc desc);
  void DeleteIndex(const std::string& name, bool remove = true);  // empty: the primary one

  // --- Whole tables ------------------------------------------------------------------------------------------------
  // The cursor is closed and stays so, except for EmptyTable and SortRecords.

  void CreateTable(const TTableDesign& design, bool overwrite);  // table_definitions.cpp; 13060
  void DeleteTable();
  void RenameTable(const std::string& new_name);
  void RenameToBackup();
  void EmptyTable();
  void SortRecords(const TRecordSort& sort);  // of a result table; any other one stays as it is

  // Whether everything was right. What it finds goes to OnRepairLog. A repair that finds something keeps copies of the
  // files as they were: ".DBK", ".IBK" and ".BBK".
  bool VerifyRepairTable(bool verify_only, bool accept_owner, bool force_index_rebuild);  // table_repair.cpp

  void UpgradeTable();  // to the current version (table_upgrade.cpp)

  // Gives the table other fields, indexes or properties. Fields keep their values by their numbers, which become their
  // places. What gets lost is for OnDataLost to accept. Without it values go with their fields, and records that break
  // the new checks go; 9729: two records have the same key in a unique index. (table_restructure.cpp)
  void CopyRestructureTable(const TTableDesign& design, bool no_backup);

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
    explicit TReading(TDataCursor& cursor) : cursor_(cursor) { cursor_.BeginReading(); }
    ~TReading() { cursor_.EndReading(); }
    TReading(const TReading&) = delete;
    TReading& operator=(const TReading&) = delete;

   private:
    TDataCursor& cursor_;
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
    explicit TWriting(TDataCursor& cursor);
    ~TWriting();
    TWriting(const TWriting&) = delete;
    TWriting& operator=(const TWriting&) = delete;

    // 0: other cursors have to look at the whole table.
    void Flush(int record_no, const TDataTable::TFlush& what);

   private:
    TDataCursor& cursor_;
    const int index_no_;
    std::uint32_t before_ = 0;
    bool outermost_ = false;
  };

  // Another index for a while: for keys and pages, without position, range and filters. It costs nothing.
  class TOtherIndex {
   public:
    explicit TOtherIndex(TDataCursor& cursor) : cursor_(cursor), index_no_(cursor.index_no_) {}
    TOtherIndex(TDataCursor& cursor, int index_no) : TOtherIndex(cursor) { cursor.SelectIndex(index_no); }
    ~TOtherIndex() { cursor_.SelectIndex(index_no_); }
    TOtherIndex(const TOtherIndex&) = delete;
    TOtherIndex& operator=(const TOtherIndex&) = delete;

   private:
    TDataCursor& cursor_;
    const int index_no_;
  };

  TDataTable& Table() const { return *table_; }
  const TKeyInfo& KeyInfo() const { return *key_; }  // of the selected index; never in record order 255
  const TKeyInfo& KeyInfo(int index_no) const { return shared_->GetKeyInfo(index_no); }
  std::uint16_t LanguageID() const { return language_id_; }
  std::uint16_t SortID() const { return sort_id_; }

  void CheckExclusive() const;  // 10253
  void CheckWritable() const;   // 11013
  void CheckClosed() const;     // 10031
  [[noreturn]] void Raise(EngineErrorCode code, std::string_view field = {}, std::string_view index = {},
                          std::string_view message = {}) const;
  bool RequestPassword() { return OnPassword && OnPassword(*this); }
  void AskForPassword(const std::string& password);  // until the session has it; 10498

  // For TStorageCursor.
  int CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int size) const override;
  int KeyByteOrder() const override { return key_ ? key_->ByteOrder : 0; }
  bool ReadLock() override;
  int CountAdjacentRecords(bool forward, int most) override;
  void DoRepairLog(const std::string& line) override { Tell(OnRepairLog, line); }

  // Calls an event if there is a handler: Tell(OnRepairProgress, "Verifying headers", 100).
  template <class TEvent, class... TArguments>
  void Tell(const TEvent& event, TArguments&&... arguments) {
    if (event) event(*this, std::forward<TArguments>(arguments)...);
  }

  // Keys. SelectIndex changes nothing but which index keys and pages belong to.
  void SelectIndex(int index_no);
  void DefinitionsChanged();  // after every change of a field or index of the open table
  void BuildKey(const TKeyInfo& info, const std::uint8_t* record, std::uint8_t* key) const;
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

  // After a change of the range, or others' changes; after the change or deletion of one record by this cursor.
  void RecalcBounds();
  void RecalcBoundsAfterAppend(int record_no, const std::uint8_t* record);
  void RecalcBoundsAfterDelete(int record_no);
  void ClearRange();
  void ComputeRangeBounds();

  // Others' changes. StoreChangeCounts: whatever the table has become, this cursor knows it.
  void StoreChangeCounts() { seen_changes_ = table_->GetChangeCount(); }
  bool TableChanged() const { return table_->GetChangeCount() != seen_changes_; }
  void FollowChanges();

  // Records of the file. ReadRecord pins it; deleted ones too.
  TRecordPin ReadRecord(int record_no, EReadAhead ahead = raNone);
  int GetPhysicalRecordCount() const { return table_->Data().GetPhysicalRecordCount(); }

  // Filters (cursor_filters.cpp). The visible records are those of the range that live and pass every active filter.
  // They count in record order, where filtered_ is always set, and with an active filter; otherwise the bitmaps are
  // empty.
  void UpdateFilterState();
  void RefilterAll();
  void CombineFilters();
  void FilterRecordChanged(int record_no, const std::uint8_t* record);  // keeps visible_ and its count right by one bit
  void FilterRecordDeleted(int record_no);
  TExpValue GetColumnValue(const TExpToken& column, const void* record, std::pmr::memory_resource& memory);

  // The optimiser (filter_optimizer.cpp).
  bool SelectIndexForField(int field_no, bool case_insensitive, bool any_case);
  std::optional<TKeyPlaces> FindKeysFor(const TExpToken& condition);  // of one column; nothing: no index serves it
  int CountKeysBefore(const std::uint8_t* key, bool and_equal);       // in the selected index
  void AddRecordsAt(const TKeyPlaces& places, TRecordsBitmap& bitmap);
  void KeepRecordsAt(const TKeyPlaces& places, TRecordsBitmap& bitmap);  // no others

  // BLOBs of records.
  TBlobBuffer* FindBlob(std::int32_t handle) const;  // null: not one of this cursor's
  std::string_view ReadBlobContents(const TFieldDesc& desc, const std::uint8_t* record,
                                    std::pmr::memory_resource& memory);  // without opening a handle
  void ClearRecordBlobs(std::uint8_t* record);                           // opens them; saving then frees their blocks

  // Save the BLOBs that are open in a record and modified. The last step replaces handles by what is stored; after
  // FreeAllBlobs(false) nothing is left of them.
  void StampModifiedBlobs(const std::uint8_t* record);
  bool SaveBlobs();  // whether there were any
  void StoreBlobFieldValues(std::uint8_t* record);

  // The full-text index. Nothing here needs it to be selected.
  bool IsTextIndexField(int field_no) const;
  TLanguageStringList ExtractWords(std::string_view text, bool allow_wildcard);
  void SetTextIndexParams(TTextIndexParams params);  // written when the cursor closes
  void LoadTextIndexParams();
  void ReadTextIndexPages();  // 8965: they are damaged
  void WriteTextIndexParams();
  void AddRecordTextWords(const std::uint8_t* record);
  bool UpdateRecordTextWords(const std::uint8_t* record, const std::uint8_t* old_record);
  void DeleteRecordTextWords(const std::uint8_t* record);
  void AddRecordTextWordsFromFile(const std::uint8_t* record);
  bool VerifyRecordTextWords(const std::uint8_t* record);

  // Definitions of tables: they complete what they check (sizes, offsets, key sizes).
  void CheckTableParams(TTableDesign& design);
  void CheckFieldDefs(std::span<TFieldDesc> fields, bool allow_computed, bool assign_offsets);
  void CheckIndexDefs(TTableDesign& design);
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

  // Does so with those duplicates of BuildIndexes that are some still when the records before them are dealt with, and
  // gives the others their keys. `accept` is asked before each; false from it: enough, the caller puts all back.
  using TAcceptDuplicate = std::function<bool(int record_no, const std::string& index_name)>;
  bool RemoveDuplicates(std::vector<TDuplicate> duplicates, bool text_index_is_empty, const TAcceptDuplicate& accept);

 private:
  friend class TFilter;

  struct TTableChangedMeanwhile {};
  struct TAttempt {
    explicit TAttempt(TDataCursor& c) : cursor(c) { ++cursor.attempts_; }
    ~TAttempt() { --cursor.attempts_; }
    TDataCursor& cursor;
  };

  // A place in the index: the leaf, shared with the cache or a copy of its own, and the entry.
  struct TPlace {
    TPage Page;
    int Entry = 0;
    int PositionNo = 0;  // of the key in the whole index, from 1
  };

  // An entry on the way through the leaves.
  struct TWalk {
    const TPage* Page = nullptr;
    TPagePin Pin;  // none while Page is the cursor's own copy
    int Entry = 0, PositionNo = 0;
  };

  void BeginReading();
  void EndReading();
  void Reposition(const std::vector<int>* changed_records);
  void UndoKeyChanges();
  void NoteKeyChange(const std::uint8_t* key, int record_no, bool added);
  // The table drops what a shared one has not flushed: all but the keys of temporary indexes.
  bool NotesKeyChanges() const { return noting_key_changes_ || key_->Desc.Temporary; }
  void DropPagesAndDefinition(int index_no, bool remove);
  bool GoToBookmark(const std::uint8_t* bookmark);
  void StandInGap(bool found, bool was_before_record);

  TPagePin ReadPage(int page_no);
  const std::uint8_t* CurrentKey() const { return place_.Entry == 0 ? nullptr : place_.Page.GetKey(place_.Entry); }
  int SegmentsSize(int field_count) const;
  void FillKey(std::uint8_t* key, int length, bool high) const;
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
  TExpTokenPtr PrepareFilter(std::string_view text, const TRecordFilterOptions& options);
  TFilter& InsertFilter(std::unique_ptr<TFilter> filter);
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
  const TFieldDesc* GetBlobField(int field_no, bool table_fields) const;  // null: it is another one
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
  TLanguageStringList IndexedWords(std::string_view text);
  const TLanguageStringList& SearchedWords(std::string_view words);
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
  void LoadTableFieldDefs();
  void SetFieldFlags();

  // --- The table, and how it is open
  const std::shared_ptr<TDataDirectory> directory_;
  TDataTable* table_ = nullptr;  // null while closed; the directory owns it
  std::shared_ptr<TSharedTable> shared_;
  std::string table_name_;
  bool exclusive_ = false, exclusive_clone_ = false, read_only_ = false, in_memory_ = false, temporary_ = false;
  bool query_source_ = false, query_result_ = false;
  bool suppress_auto_inc_ = false;
  bool maintenance_ = false;
  std::uint16_t language_id_ = 0, sort_id_ = 0;

  // --- Fields
  std::vector<TFieldDesc> fields_;
  int record_size_ = 0;  // of the buffers: the record, and computed fields behind it
  bool has_value_checks_ = false, has_defaults_ = false, has_computed_fields_ = false, has_auto_inc_ = false;
  bool calculating_ = false;  // a computed field
  std::unique_ptr<TExpressionEvaluator> calculator_;

  // --- The current index and the range
  int index_no_ = RecordOrder;
  const TKeyInfo* key_ = nullptr;  // null in record order 255
  bool range_active_ = false;
  std::array<std::uint8_t, KeyBufferSize> range_start_{}, range_end_{};
  int range_first_ = 0, range_last_ = 0;  // places of their keys, as PositionNo; 0: the range is empty
  std::uint32_t range_changes_ = 0;       // the table's change count when they were found

  // --- The position
  TPlace place_;
  std::uint32_t place_changes_ = 0;  // the table's change count when place_ was taken
  int physical_record_ = 0;          // in record order
  bool at_begin_ = false, at_end_ = false;
  bool before_record_ = false;  // it stands in the gap that its record has left, and nobody has read the one behind
  std::vector<std::uint8_t> record_;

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
  bool following_ = false;  // others' changes, right now
  int locked_record_ = 0;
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
  TExpressionParser parser_;
  std::vector<std::unique_ptr<TFilter>> filters_;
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
  TTextIndexParams text_params_;
  bool text_params_loaded_ = false, text_params_changed_ = false;
  std::string searched_text_;  // a filter looks for the same words in each record
  TLanguageStringList searched_words_;
};
