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
#include <utility>
#include <vector>

#include "db/cursor/filter.h"
#include "db/cursor/table_layout.h"
#include "db/engine/data_directory.h"
#include "db/expression/exp_token.h"
#include "db/expression/expression_evaluation.h"
#include "db/expression/expression_parser.h"
#include "db/storage/data_table.h"
#include "db/values/engine_error.h"
#include "db/values/key_encoding.h"
#include "db/values/value_conversion.h"
#include "db/values/word_extraction.h"

// One open view of one table: an index, a range, filters, a position and a copy of the current record. Datasets and the
// SQL engine work with tables through it. Any number of cursors may view a table; they follow each other's changes, and
// those of other programs, at the beginning of each operation.
//
//   TLocalCursor horses(session.OpenDatabase("", folder));
//   horses.SetTableName("Horses");
//   horses.OpenCursor();                                         // stands before the first record
//   std::vector<std::uint8_t> horse(horses.GetRecordBufferSize());
//   while (horses.GetNextRecord(horse.data()) == ENGINE_NONE) ...
//
// Errors are EEngineErrors with the table's and the database's name. What a careful caller runs into anyway is answered
// as a code instead: ENGINE_BOF, ENGINE_EOF, ENGINE_NOCURRREC, ENGINE_RECNOTFOUND, and those of BLOB handles.
//
// This is the face of a TLocalCursor (local_cursor.h), which works on the files, and of a TRemoteCursor (db/remote),
// which asks a database server. It does itself what needs neither: definitions, values, keys and expressions.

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

  // How texts fall into words for the full-text index. An empty set and a missing list stand for what the table has, or
  // the usual ones.
  TCharSet SpaceChars, IncludeChars;
  std::optional<std::vector<std::string>> StopWords;
};

class TDataCursor : public TExpressionTable {
 public:
  virtual ~TDataCursor() = default;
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
  const std::string& GetDatabaseName() const { return database_.GetName(); }
  virtual std::int64_t GetServerVersion() const { return 0; }  // times 10000; 0: there is no server
  bool IsOpen() const { return layout_.Data != nullptr; }
  bool IsExclusive() const { return exclusive_; }
  bool IsReadOnly() const { return read_only_; }  // the files may force it on
  bool IsInMemory() const { return in_memory_; }
  bool IsTemporary() const { return temporary_; }
  bool IsQuerySource() const { return query_source_; }
  bool IsQueryResult() const { return query_result_; }

  // Stands before the first record in the order of the primary index, or of the file where there is none. 11013:
  // someone has the table exclusively, or this cursor wants it so while others have it. 10498: its password is missing.
  virtual void OpenCursor() = 0;

  // A cursor of its own on the same record, with the same index, range, filters and field definitions.
  virtual std::unique_ptr<TDataCursor> CloneCursor() = 0;

  // Drops filters, events, open BLOBs and the record lock. `discard`: what a temporary table has not written is lost.
  // The cursor is closed whatever it raises.
  virtual void CloseCursor(bool discard = true) = 0;

  // Appended records keep the identity that their buffer has. Only tables with an auto-increment field, unless forced.
  virtual void SetSuppressAutoInc(bool on, bool force = false);

  // The header of the table, which may be closed. In that of another version only Version is set.
  virtual TDataHeader GetDataHeader() = 0;
  TTableProperties GetTableProperties();
  std::string GetTableDescription();
  std::string GetTablePassword() { return PasswordOf(GetDataHeader()); }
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
  TProgressEvent OnCopyProgress, OnOptimizeProgress, OnImportProgress, OnExportProgress;  // only servers tell these
  TDataLostEvent OnDataLost;

  // Raises the code that an operation has returned, unless it is 0.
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
  int GetTableFieldCount() const { return static_cast<int>(layout_.Fields->size()); }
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

  // --- Indexes and keys ----------------------------------------------------------------------------------------------

  // The order in which it reads. The current record stays, the range goes. The name of the primary index is empty.
  // 10022: no index has that name.
  virtual void SetIndexName(const std::string& name) = 0;
  const std::string& GetIndexName() const;
  int GetIndexNo() const { return index_no_; }
  bool InRecordOrder() const {  // no index: by the records' place in the file
    return index_no_ == RecordOrder || (index_no_ == PrimaryIndex && HasInternalPrimaryIndex());
  }
  int GetIndexCount() const { return layout_.Indexes->IndexCount; }  // secondary ones
  const TIndexDesc& GetIndexDesc(int index_no) const {
    return layout_.Indexes->Descs[static_cast<std::size_t>(index_no)];
  }
  bool IndexExists(std::string_view name) const { return FindIndex(name) >= 0; }
  virtual bool HasLostIndexes() const { return false; }  // see TIndexFile
  bool HasInternalPrimaryIndex() const { return layout_.Indexes->InternalPrimaryIndex; }
  std::uint16_t LanguageID() const { return language_id_; }
  std::uint16_t SortID() const { return sort_id_; }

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
  virtual bool FindKey(const std::uint8_t* key, const TSearch& search, std::uint8_t* found = nullptr) = 0;
  bool FindRecord(const std::uint8_t* values, const TSearch& search, std::uint8_t* found = nullptr);

  // Shows only records from one key to another, both included. Null leaves an end open. A field count other than 0
  // compares only so many fields. Nothing in record order.
  virtual void SetRange(const std::uint8_t* start_key, int start_field_count, const std::uint8_t* end_key,
                        int end_field_count) = 0;
  void SetRangeToRecords(const std::uint8_t* start_values, int start_field_count, const std::uint8_t* end_values,
                         int end_field_count);
  virtual void ResetRange() = 0;

  // --- Position ------------------------------------------------------------------------------------------------------
  // Before the first and behind the last record the cursor still holds that record; IsBOF or IsEOF tells. Both at once:
  // there is none.
  //
  // When the current record is deleted or hidden, by whomever, the one behind it takes its place. Until
  // GetCurrentRecord has read that one, it is also the next one: a loop neither misses nor repeats a record.

  bool IsBOF() const { return at_begin_; }
  bool IsEOF() const { return at_end_; }
  virtual void SetToBegin() = 0;
  virtual void SetToEnd() = 0;
  virtual void MoveBy(int count) = 0;
  virtual bool SetToRecordNumber(int number) = 0;               // false: there is none; it stands at that end then
  virtual EngineErrorCode SetToCursor(TDataCursor& other) = 0;  // on the same table; 8710: it does not show that record

  // These fill a buffer of GetRecordBufferSize() bytes, with zeros at an end: 8705 or 8706. `buffer` may be null.
  virtual EngineErrorCode GetNextRecord(std::uint8_t* buffer) = 0;
  virtual EngineErrorCode GetPriorRecord(std::uint8_t* buffer) = 0;
  virtual EngineErrorCode ReadRecordBlock(int& count,
                                          std::uint8_t* buffers) = 0;  // the next ones, one behind the other

  int ReadAheadCount = 1;  // records that a server sends at once for GetNextRecord and GetPriorRecord

  // The place of the current record, from 1. With an index and a filter, hidden records count too: numbers have gaps
  // then, and may exceed the count.
  virtual int GetRecordNumber() const = 0;
  virtual int GetRecordCount() = 0;                 // of those it shows
  virtual int GetTableRecordCount() = 0;            // of all
  virtual int GetPhysicalRecordNumber() const = 0;  // the current record's in the file; 0: none

  // The current record as last read.
  const std::uint8_t* GetRecordBuffer() const { return record_.data(); }

  // --- Bookmarks, locks, others' changes -----------------------------------------------------------------------------

  virtual void GetBookmark(std::uint8_t* bookmark) = 0;
  virtual bool SetToBookmark(
      const std::uint8_t* bookmark) = 0;  // false: that record is gone, it stands on the next one
  int CompareBookmarks(const std::uint8_t* a, const std::uint8_t* b) const;

  // Looks at everything anew: bounds, filters and the current record.
  virtual void Refresh() = 0;

  // Unlocks the record that GetCurrentRecord has locked; nothing happens when the cursor holds none.
  virtual void UnlockRecord() = 0;
  int GetLockedRecord() const { return locked_record_; }

  // Writes what is changed. That of an exclusive table can wait, unless `always`.
  virtual void FlushBuffers(bool always, const TDataTable::TFlush& what) = 0;

  // --- Records -------------------------------------------------------------------------------------------------------
  // `resync`: the cursor then stands on that record, or on the one behind a deleted one. Without it a loop over a table
  // goes on with the record behind it; call Refresh in the end.

  // With `lock` for an edit: 8708 when the record is no longer what `buffer` holds.
  virtual EngineErrorCode GetCurrentRecord(std::uint8_t* buffer, bool lock) = 0;
  virtual EngineErrorCode CloneCurrentRecord(std::uint8_t* buffer) = 0;  // as a new one, with BLOBs of its own
  void ClearRecordBuffer(std::uint8_t* buffer) const;
  void InitDefaults(std::uint8_t* buffer);
  void CheckRecordValues(const std::uint8_t* buffer);  // 9730, 9731, 9732
  void CheckFieldValue(const TFieldDesc& desc, const std::uint8_t* buffer);
  virtual void AppendRecord(std::uint8_t* buffer, bool resync) = 0;
  virtual void ModifyRecord(std::uint8_t* buffer, bool unlock, bool resync) = 0;  // the current one
  virtual void CancelRecord() = 0;
  virtual void DeleteRecord(const std::uint8_t* buffer, bool resync) = 0;  // the current one

  // --- BLOBs ---------------------------------------------------------------------------------------------------------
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
  virtual EngineErrorCode OpenBlob(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size) = 0;
  virtual EngineErrorCode FreeBlob(int field_no, std::uint8_t* record, bool table_fields = false) = 0;
  virtual EngineErrorCode GetBlob(int field_no, std::uint8_t* record, int offset, int count, void* data, int& read,
                                  bool table_fields = false);
  virtual EngineErrorCode PutBlob(int field_no, std::uint8_t* record, int offset, int count, const void* data,
                                  bool table_fields = false);
  virtual EngineErrorCode TruncateBlob(int field_no, std::uint8_t* record, int length, bool table_fields = false);
  virtual EngineErrorCode GetBlobSize(int field_no, std::uint8_t* record, int& size, bool table_fields = false);
  virtual void FreeRecordBlobs(std::uint8_t* record) = 0;  // all that are open in it
  virtual void FreeAllBlobs(bool all) = 0;                 // or only those that go with the record

  // --- Full text -----------------------------------------------------------------------------------------------------

  const TTextIndexParams& GetTextIndexParams();
  bool TextSearch(std::string_view words, std::string_view text) override;
  int TextOccurs(std::string_view words, std::string_view text) override;

  // --- Filters -------------------------------------------------------------------------------------------------------
  // At most 64: 9482. A new one is inactive. 10051: the text is no condition. 10050: not a filter of this cursor. Null
  // stands for all of them.

  TFilter& AddFilter(std::string_view text, const TRecordFilterOptions& options);
  virtual TFilter& AddFilter(TExpTokenPtr prepared_tree, const TRecordFilterOptions& options) = 0;
  virtual TFilter& AddFilter(TFilterCallback callback, const TRecordFilterOptions& options) = 0;
  virtual void DropFilter(TFilter* filter) = 0;
  virtual void ActivateFilter(TFilter* filter) = 0;
  virtual void DeactivateFilter(TFilter* filter) = 0;

  // Column values for expressions over records of this table; what CheckExpressionTypes and PrepareExpression need.
  TExpressionContext ExpressionContext();
  bool ResolveColumn(TExpToken& column);  // by its name, whatever table is named before it

  // --- Changes of indexes --------------------------------------------------------------------------------------------
  // Of a table that is open exclusively (10253), temporary indexes excepted, and not read-only (11013).

  // KeySize and FieldCount are worked out here. 9729: a unique index over values that are there twice. Whatever fails,
  // the table is as before.
  virtual void AddIndex(TIndexDesc desc) = 0;
  virtual void DeleteIndex(const std::string& name, bool remove = true) = 0;  // empty: the primary one

  // --- Whole tables ------------------------------------------------------------------------------------------------
  // The cursor is closed and stays so, except for EmptyTable.

  virtual void CreateTable(const TTableDesign& design, bool overwrite) = 0;  // 13060
  virtual void DeleteTable() = 0;
  virtual void RenameTable(const std::string& new_name) = 0;
  virtual void EmptyTable() = 0;

  // Whether everything was right. What it finds goes to OnRepairLog, and what could not be kept: see repair_losses.h. A
  // repair that finds something keeps the files as they were: "Horses~1.DBK", "~1.IBK" and "~1.BBK", the next one "~2".
  // 11013: the table takes part in a transaction. 8961: nobody can tell what is in a record.
  virtual bool VerifyRepairTable(bool verify_only, bool accept_owner, bool force_index_rebuild) = 0;

  // For a repair, if anybody knows: the data file of such a table without records (TDataFile::SetNewFile).
  std::string NewFile;

  virtual void UpgradeTable() = 0;  // to the current version

  // Gives the table other fields, indexes or properties. Fields keep their values by their numbers, which become their
  // places. What gets lost is for OnDataLost to accept. Without it values go with their fields, and records that break
  // the new checks go; 9729: two records have the same key in a unique index.
  virtual void CopyRestructureTable(const TTableDesign& design, bool no_backup) = 0;

 protected:
  explicit TDataCursor(const TDataDirectory& database) : database_(database) {}  // the descendant keeps it open

  void CheckExclusive() const;  // 10253
  void CheckWritable() const;   // 11013
  void CheckClosed() const;     // 10031
  [[noreturn]] void Raise(EngineErrorCode code, std::string_view field = {}, std::string_view index = {},
                          std::string_view message = {}) const;
  bool RequestPassword() { return OnPassword && OnPassword(*this); }
  static std::string PasswordOf(const TDataHeader& header);

  // Calls an event if there is a handler: Tell(OnRepairProgress, "Verifying headers", 100).
  template <class TEvent, class... TArguments>
  void Tell(const TEvent& event, TArguments&&... arguments) {
    if (event) event(*this, std::forward<TArguments>(arguments)...);
  }

  // Opening, cloning and closing.
  void LoadTableFieldDefs();
  void SetFieldFlags();
  void CopySettingsTo(TDataCursor& clone) const;
  void CopyFieldDefsTo(TDataCursor& clone) const;
  void ForgetTable();

  // Definitions of tables (table_design.cpp): they complete what they check (sizes, offsets, key sizes).
  TTableDesign DesignToApply(TTableDesign design);   // also raises unless the cursor is closed, exclusive and may write
  TTableDesign DesignToCreate(TTableDesign design);  // the same, without a last identity
  void CheckTableParams(TTableDesign& design);
  void CheckFieldDefs(std::span<TFieldDesc> fields, bool allow_computed, bool assign_offsets);
  void CheckIndexDefs(TTableDesign& design);
  void CheckNewIndex(TIndexDesc& desc) const;
  const TFieldDesc* FindTableFieldByNumber(int number) const;

  // Keys (cursor_key_values.cpp).
  int FindIndex(std::string_view name) const;  // -1: there is none
  void BuildKey(const TKeyInfo& info, const std::uint8_t* record, std::uint8_t* key) const;
  int CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int size) const;
  int SegmentsSize(int field_count) const;
  void FillKey(std::uint8_t* key, int length, bool high) const;

  // Open BLOBs (cursor_blob_contents.cpp).
  static constexpr std::size_t MaxOpenBlobs = 128;
  const TFieldDesc* GetBlobField(int field_no, bool table_fields) const;  // null: it is another one
  static void OpenAgain(TBlobContents& blob, const TBlobOpen& how);
  virtual TBlobContents* FindBlob(std::int32_t handle) = 0;  // null: not one of this cursor's
  virtual std::string_view ReadBlobContents(const TFieldDesc& desc, const std::uint8_t* record,
                                            std::pmr::memory_resource& memory) = 0;  // and leaves no handle

  // Expressions and words (cursor_expressions.cpp).
  virtual std::size_t GetFilterCount() const = 0;
  void CheckFilterLimit() const;  // 9482
  TExpTokenPtr PrepareFilter(std::string_view text, const TRecordFilterOptions& options);
  TExpValue GetColumnValue(const TExpToken& column, const void* record, std::pmr::memory_resource& memory);
  virtual void LoadTextIndexParams() = 0;  // unless they are
  TLanguageStringList ExtractWords(std::string_view text, bool allow_wildcard);
  TLanguageStringList IndexedWords(std::string_view text);
  const TLanguageStringList& SearchedWords(std::string_view words);

  // --- The table, and how it is open
  TTableLayout layout_;  // empty while closed
  std::string table_name_;
  bool exclusive_ = false, read_only_ = false, in_memory_ = false, temporary_ = false;
  bool query_source_ = false, query_result_ = false;
  bool suppress_auto_inc_ = false;
  std::uint16_t language_id_ = 0, sort_id_ = 0;

  // --- Fields
  std::vector<TFieldDesc> fields_;
  int record_size_ = 0;  // of the buffers: the record, and computed fields behind it
  bool has_value_checks_ = false, has_defaults_ = false, has_computed_fields_ = false, has_auto_inc_ = false;

  // --- The current index and the position
  int index_no_ = RecordOrder;
  const TKeyInfo* key_ = nullptr;  // null in record order 255
  bool range_active_ = false, at_begin_ = false, at_end_ = false;
  std::vector<std::uint8_t> record_;
  int locked_record_ = 0;

  // --- Words
  TTextIndexParams text_params_;
  bool text_params_loaded_ = false;
  std::string searched_text_;  // a filter looks for the same words in each record
  TLanguageStringList searched_words_;

 private:
  const TDataDirectory& database_;
  TExpressionParser parser_;
  bool calculating_ = false;  // a computed field
  std::unique_ptr<TExpressionEvaluator> calculator_;
};
