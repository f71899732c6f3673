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
// SQL engine work with tables through it. Any number of cursors may view a table. At the beginning of each operation a
// cursor follows the changes of the others, and those of other programs.
//
//   TLocalCursor horses(session.OpenDatabase("", folder));
//   horses.SetTableName("Horses");
//   horses.OpenCursor();                                         // stands before the first record
//   std::vector<std::uint8_t> horse(horses.GetRecordBufferSize());
//   while (horses.GetNextRecord(horse.data()) == ENGINE_NONE) ...
//
// Errors are EEngineErrors with the table's and the database's name. What is no fault of the caller is returned as a
// code instead: ENGINE_BOF, ENGINE_EOF, ENGINE_NOCURRREC, ENGINE_RECNOTFOUND, and those of BLOB handles.
//
// This class is the face of TLocalCursor (local_cursor.h), which works on the files, and of TRemoteCursor (db/remote),
// which asks a database server. What needs neither is done here: definitions, values, keys and expressions.

// What a restructuring cannot keep.
enum TDataLoss : std::uint8_t {
  dlOther = 0,         // a record that could not be written
  dlDuplicateKey = 1,  // a record; the context is the index
  dlValueCheck = 2,    // a record that breaks a minimum, maximum or required field; the context is the field
  dlFieldDropped = 3,  // the value of a dropped field
  dlConversion = 4     // a value that the field's new type cannot hold
};

// What a table is to be: a new one, or an old one with new definitions.
struct TTableDesign : TTableDefinition {
  bool AllowNoPrimaryKey = false;
  bool KeepAllRecords = false;    // a record that breaks the new checks raises, and the table stays as it is
  std::int32_t LastAutoInc = -1;  // -1: an old table keeps its value, a new one begins with 0

  // How texts fall into words for the full-text index. In place of an empty set or a missing list an old table keeps
  // its own, and a new one gets the usual ones.
  TCharSet SpaceChars, IncludeChars;
  std::optional<std::vector<std::string>> StopWords;
};

class TDataCursor : public TExpressionTable {
 public:
  virtual ~TDataCursor() = default;
  TDataCursor(const TDataCursor&) = delete;
  TDataCursor& operator=(const TDataCursor&) = delete;

  // --- Opening and closing (data_cursor.cpp) -----------------------------------------------------------------------

  // Settings of a closed cursor. 10031: it is open.
  void SetTableName(const std::string& name);
  void SetExclusive(bool on);
  void SetReadOnly(bool on);
  void SetInMemory(bool on);
  void SetTemporary(bool on);
  void SetQuerySource(bool on);                         // a table that an SQL statement reads: starts in record order
  void SetQueryResult(bool on) { query_result_ = on; }  // the result of an SQL statement; also for an open cursor

  const std::string& GetTableName() const { return table_name_; }
  const std::string& GetDatabaseName() const { return database_.GetName(); }
  virtual std::int64_t GetServerVersion() const { return 0; }  // times 10000; 0 without a server
  bool IsOpen() const { return layout_.Data != nullptr; }
  bool IsExclusive() const { return exclusive_; }
  bool IsReadOnly() const { return read_only_; }  // also when the files cannot be written
  bool IsInMemory() const { return in_memory_; }
  bool IsTemporary() const { return temporary_; }
  bool IsQuerySource() const { return query_source_; }
  bool IsQueryResult() const { return query_result_; }

  // An opened cursor stands before the first record, in the order of the primary index or, without one, of the file.
  // 11013: the table is open exclusively, or this cursor is exclusive and others have the table. 10498: the session
  // lacks the table's password.
  virtual void OpenCursor() = 0;

  // Returns an open cursor on the same record, with the same index, range, filters and field definitions.
  virtual std::unique_ptr<TDataCursor> CloneCursor() = 0;

  // Drops filters, events, open BLOBs and the record lock. With `discard` a temporary table drops what it has not
  // written. The cursor is closed even when this raises.
  virtual void CloseCursor(bool discard = true) = 0;

  // Appended records keep the identity in their buffer. Without `force` this has no effect on a table without an
  // auto-increment field.
  virtual void SetSuppressAutoInc(bool on, bool force = false);

  // The header of the open or closed table. A table of another version has only Version set.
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
  std::function<bool(TDataCursor& sender)> OnPassword;  // adds the password to the session; false: there is none
  TStepEvent OnRepairProgress, OnUpgradeProgress;
  TLogEvent OnRepairLog, OnUpgradeLog;
  TProgressEvent OnIndexProgress, OnRestructureProgress;
  TProgressEvent OnCopyProgress, OnOptimizeProgress, OnImportProgress, OnExportProgress;  // only from a server
  // A restructuring, a repair or an upgrade cannot keep something. Nothing is written yet, and the handler may refuse.
  TDataLostEvent OnDataLost;

  // Raises the code that an operation has returned, unless it is 0.
  void CheckResult(EngineErrorCode code, std::string_view message = {}) const;
  void CheckFieldResult(EngineErrorCode code, std::string_view field) const;

  // --- Definitions (cursor_fields.cpp) -----------------------------------------------------------------------------
  // A cursor has field definitions of its own. They are the table's until SetFieldDefs replaces them, perhaps by some
  // with computed fields, whose values lie behind the record. Fields count from 1. 9985: no field has that number or
  // name.

  int GetFieldCount() const { return static_cast<int>(fields_.size()); }
  int GetRecordBufferSize() const { return record_size_; }
  const TFieldDesc& GetFieldDesc(int field_no) const;
  const TFieldDesc& GetFieldDescByName(std::string_view name) const;
  int GetTableFieldCount() const { return static_cast<int>(layout_.Fields->size()); }
  const TFieldDesc& GetTableFieldDesc(int field_no) const;
  const TFieldDesc* FindTableFieldDesc(std::string_view name) const;  // null: no field has that name
  int GetTableFieldNumber(std::string_view name) const;               // 0: no field has that name
  const TFieldDesc* GetOriginFieldDesc(std::string_view name) const;  // the table's field behind one of the cursor's

  // The caller owns the expressions of computed fields, and keeps them as long as the cursor is open.
  void SetFieldDefs(std::span<const TFieldDesc> fields);
  void SetFieldOrigins();

  // --- Field values (cursor_fields.cpp) ----------------------------------------------------------------------------
  // Values have the form that a record holds, in buffers of ValueBufferSize bytes; the value of a BLOB field is its
  // first block or handle. GetFieldValue returns false for a null field; `value` may be null when only that is asked.
  // SetFieldValue makes the field null when `value` is. Texts lose their trailing blanks, and an empty text makes the
  // field null. Computed fields are only written with `force`.

  bool GetFieldValue(int field_no, const std::uint8_t* record, void* value) const;
  void SetFieldValue(int field_no, std::uint8_t* record, const void* value, bool blob_empty = false,
                     bool force = false);
  bool GetTableFieldValue(int field_no, const std::uint8_t* record, void* value) const;
  void SetTableFieldValue(int field_no, std::uint8_t* record, const void* value, bool blob_empty = false);
  bool ReadFieldValue(const TFieldDesc& desc, const std::uint8_t* record, void* value) const;
  void WriteFieldValue(const TFieldDesc& desc, std::uint8_t* record, const void* value, bool blob_empty, bool force);

  // SetFieldValue leaves computed fields as they are, so this is to be called after the last change of a record.
  void CalcComputedFields(std::uint8_t* record);

  // --- Indexes and keys ----------------------------------------------------------------------------------------------

  // Reads in the order of another index. The current record stays, the range goes. The primary index has an empty name.
  // 10022: no index has that name.
  virtual void SetIndexName(const std::string& name) = 0;
  const std::string& GetIndexName() const;
  int GetIndexNo() const { return index_no_; }
  bool InRecordOrder() const {  // without an index, in the order of the file
    return index_no_ == RecordOrder || (index_no_ == PrimaryIndex && HasInternalPrimaryIndex());
  }
  int GetIndexCount() const { return layout_.Indexes->IndexCount; }  // secondary ones
  const TIndexDesc& GetIndexDesc(int index_no) const {
    return layout_.Indexes->Descs[static_cast<std::size_t>(index_no)];
  }
  bool IndexExists(std::string_view name) const { return FindIndex(name) >= 0; }
  virtual bool HasLostIndexes() const { return false; }  // see TIndexFile::HasLostIndexes
  bool HasInternalPrimaryIndex() const { return layout_.Indexes->InternalPrimaryIndex; }
  std::uint16_t LanguageID() const { return language_id_; }
  std::uint16_t SortID() const { return sort_id_; }

  // A key, like a bookmark, has GetKeySize() bytes. A TKeyBuffer has room for each.
  int GetKeySize() const { return InRecordOrder() ? 4 : key_->Desc.KeySize; }
  void BuildKey(const std::uint8_t* record, std::uint8_t* key) const;

  // FindKey looks for a key, FindRecord for the values that a record has in the key fields. With a FieldCount only the
  // first fields are compared, and with a PartialLength also the first characters of the next one. A search that may
  // find several records, or has Nearest, moves the cursor to the first record behind when it finds none. In record
  // order nothing is found.
  struct TSearch {
    int FieldCount = 0;
    int PartialLength = 0;
    bool Nearest = false;
  };
  virtual bool FindKey(const std::uint8_t* key, const TSearch& search, std::uint8_t* found = nullptr) = 0;
  bool FindRecord(const std::uint8_t* values, const TSearch& search, std::uint8_t* found = nullptr);

  // Shows only the records from one key to another, both included. A null key leaves its end open. A field count other
  // than 0 compares only so many key fields. In record order there are no ranges, and this does nothing.
  virtual void SetRange(const std::uint8_t* start_key, int start_field_count, const std::uint8_t* end_key,
                        int end_field_count) = 0;
  void SetRangeToRecords(const std::uint8_t* start_values, int start_field_count, const std::uint8_t* end_values,
                         int end_field_count);
  virtual void ResetRange() = 0;

  // --- Position ------------------------------------------------------------------------------------------------------
  // A cursor before the first record (IsBOF) or behind the last one (IsEOF) still holds that record. When both are
  // true, there is no record.
  //
  // When the current record is deleted or hidden, by this cursor or another, the record behind it becomes the current
  // one. It is also the next one, as long as GetCurrentRecord has not read it: so a loop neither misses nor repeats a
  // record.

  virtual bool IsBOF() const = 0;
  virtual bool IsEOF() const = 0;
  virtual void SetToBegin() = 0;
  virtual void SetToEnd() = 0;
  virtual void MoveBy(int count) = 0;
  virtual bool SetToRecordNumber(int number) = 0;  // false: no record has that number, and the cursor stands at an end
  virtual EngineErrorCode SetToCursor(TDataCursor& other) = 0;  // on the same table; 8710: its record is not shown here

  // These fill a buffer of GetRecordBufferSize() bytes, or return 8705 or 8706 at an end and fill it with zeros.
  // `buffer` may be null.
  virtual EngineErrorCode GetNextRecord(std::uint8_t* buffer) = 0;
  virtual EngineErrorCode GetPriorRecord(std::uint8_t* buffer) = 0;
  // Reads up to `count` next records into buffers that follow each other. `count` becomes their number.
  virtual EngineErrorCode ReadRecordBlock(int& count, std::uint8_t* buffers) = 0;

  int ReadAheadCount = 1;  // records that a server sends at once for GetNextRecord and GetPriorRecord

  // The place of the current record, from 1. With an index and a filter hidden records count too, so that numbers have
  // gaps and may exceed the count.
  virtual int GetRecordNumber() const = 0;
  virtual int GetRecordCount() = 0;                 // of the records that the cursor shows
  virtual int GetTableRecordCount() = 0;            // of all records
  virtual int GetPhysicalRecordNumber() const = 0;  // the current record's number in the file; 0: there is none

  // The current record as it was last read.
  const std::uint8_t* GetRecordBuffer() const { return record_.data(); }

  // --- Bookmarks, locks, others' changes -----------------------------------------------------------------------------

  virtual void GetBookmark(std::uint8_t* bookmark) = 0;
  // False: the marked record is gone, and the cursor stands on the next one.
  virtual bool SetToBookmark(const std::uint8_t* bookmark) = 0;
  int CompareBookmarks(const std::uint8_t* a, const std::uint8_t* b) const;

  // Determines bounds, filters and the current record anew.
  virtual void Refresh() = 0;

  // Unlocks the record that GetCurrentRecord has locked, if there is one.
  virtual void UnlockRecord() = 0;
  int GetLockedRecord() const { return locked_record_; }

  // Writes all changes. Those of an exclusive table may wait, unless `always` is set.
  virtual void FlushBuffers(bool always, const TDataTable::TFlush& what) = 0;

  // --- Records -------------------------------------------------------------------------------------------------------
  // With `resync` the cursor stands on the changed record afterwards, or on the one behind a deleted record. Without it
  // the cursor keeps its place, so that a loop over the table can go on. The loop calls Refresh in the end.

  // `lock` begins an edit. 8708: the record has changed since `buffer` was read.
  virtual EngineErrorCode GetCurrentRecord(std::uint8_t* buffer, bool lock) = 0;
  virtual EngineErrorCode CloneCurrentRecord(std::uint8_t* buffer) = 0;  // for a new record, with BLOBs of its own
  void ClearRecordBuffer(std::uint8_t* buffer) const;
  void InitDefaults(std::uint8_t* buffer);
  void CheckRecordValues(const std::uint8_t* buffer);  // 9730, 9731, 9732
  void CheckFieldValue(const TFieldDesc& desc, const std::uint8_t* buffer);
  virtual void AppendRecord(std::uint8_t* buffer, bool resync) = 0;
  virtual void ModifyRecord(std::uint8_t* buffer, bool unlock, bool resync) = 0;  // the current one
  virtual void CancelRecord() = 0;
  virtual void DeleteRecord(const std::uint8_t* buffer, bool resync) = 0;  // the current one

  // --- BLOBs ---------------------------------------------------------------------------------------------------------
  // A BLOB field of a record buffer is opened before its contents are read or written. The field then holds a handle, a
  // negative number that only this cursor knows. What is written is stored when the record is appended or modified.
  // Codes: 10753 for another type of field, 10030 for a BLOB that is not open, 9998 for a handle of another cursor,
  // 9494 when too many are open, 8711 for a read beyond the end.

  struct TBlobOpen {
    bool Write = false;
    bool TableFields = false;     // field_no counts the table's fields, not the cursor's
    bool FreeWithRecord = false;  // the BLOB closes when the record is posted or cancelled
    bool Empty = false;           // the BLOB gets new contents, so that the old ones need not be read
  };
  virtual EngineErrorCode OpenBlob(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size) = 0;
  virtual EngineErrorCode FreeBlob(int field_no, std::uint8_t* record, bool table_fields = false) = 0;
  virtual EngineErrorCode GetBlob(int field_no, std::uint8_t* record, int offset, int count, void* data, int& read,
                                  bool table_fields = false);
  virtual EngineErrorCode PutBlob(int field_no, std::uint8_t* record, int offset, int count, const void* data,
                                  bool table_fields = false);
  virtual EngineErrorCode TruncateBlob(int field_no, std::uint8_t* record, int length, bool table_fields = false);
  virtual EngineErrorCode GetBlobSize(int field_no, std::uint8_t* record, int& size, bool table_fields = false);
  virtual void FreeRecordBlobs(std::uint8_t* record) = 0;  // those that are open in this record
  virtual void FreeAllBlobs(bool all) = 0;                 // without `all` only those with FreeWithRecord

  // --- Full text -----------------------------------------------------------------------------------------------------

  const TTextIndexParams& GetTextIndexParams();
  bool TextSearch(std::string_view words, std::string_view text) override;
  int TextOccurs(std::string_view words, std::string_view text) override;

  // --- Filters -------------------------------------------------------------------------------------------------------
  // A cursor has at most 64 filters (9482). A new one is inactive. 10051: the text is no condition. 10050: the filter
  // is not one of this cursor. Null stands for all filters.

  TFilter& AddFilter(std::string_view text, const TRecordFilterOptions& options);
  virtual TFilter& AddFilter(TExpTokenPtr prepared_tree, const TRecordFilterOptions& options) = 0;
  virtual TFilter& AddFilter(TFilterCallback callback, const TRecordFilterOptions& options) = 0;
  virtual void DropFilter(TFilter* filter) = 0;
  virtual void ActivateFilter(TFilter* filter) = 0;
  virtual void DeactivateFilter(TFilter* filter) = 0;

  // What CheckExpressionTypes, PrepareExpression and evaluations need for expressions over records of this table.
  TExpressionContext ExpressionContext();
  bool ResolveColumn(TExpToken& column);  // by the column's name; a table's name before it does not matter

  // --- Changes of indexes --------------------------------------------------------------------------------------------
  // The table must be open exclusively (10253) and not read-only (11013), but for temporary indexes.

  // KeySize and FieldCount need not be set. 9729: two records have the same key in a unique index. After a failure the
  // table is as before.
  virtual void AddIndex(TIndexDesc desc) = 0;
  virtual void DeleteIndex(const std::string& name, bool remove = true) = 0;  // the primary index has an empty name

  // --- Whole tables ------------------------------------------------------------------------------------------------
  // The cursor is closed and stays so, except for EmptyTable.

  virtual void CreateTable(const TTableDesign& design, bool overwrite) = 0;  // 13060
  virtual void DeleteTable() = 0;
  virtual void RenameTable(const std::string& new_name) = 0;
  virtual void EmptyTable() = 0;

  // Returns whether the table was sound. Findings go to OnRepairLog. A repair that finds something puts copies of the
  // files aside before it writes: "Horses~1.DBK", "~1.IBK" and "~1.BBK", at the next repair "~2". 11013: the table
  // takes part in a transaction. 8961: the headers do not tell what is in a record.
  virtual bool VerifyRepairTable(bool verify_only, bool accept_owner, bool force_index_rebuild) = 0;

  // How the table was made, for a repair. Its fields and indexes are taken from there, whatever the files say, if the
  // records suit them. Null: nobody knows. A server does not take this.
  const TTableDesign* MadeAs = nullptr;

  // To the current version. Without UpgradesIndexes the table has lost them then (HasLostIndexes): whoever can make
  // them anew need not believe the old file. It may be damaged or another table's, and records would go because of it.
  virtual void UpgradeTable() = 0;
  bool UpgradesIndexes = true;

  // Gives the table other fields, indexes or properties. A new field takes the values of the old one with its number;
  // then numbers become places. OnDataLost accepts each loss or stops the operation. Without a handler the values of
  // dropped fields and the records that break the new checks are lost. 9729: two records have the same key in a unique
  // index, and there is no handler.
  virtual void CopyRestructureTable(const TTableDesign& design, bool no_backup) = 0;

 protected:
  explicit TDataCursor(const TDataDirectory& database) : database_(database) {}  // which the descendant keeps open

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

  // Definitions of tables (table_design.cpp). These check a definition and complete its sizes and offsets.
  TTableDesign DesignToApply(TTableDesign design);   // raises unless the cursor is closed, exclusive and may write
  TTableDesign DesignToCreate(TTableDesign design);  // likewise; fields must have their places as numbers
  void CheckTableParams(TTableDesign& design);
  void CheckFieldDefs(std::span<TFieldDesc> fields, bool allow_computed, bool assign_offsets);
  void CheckIndexDefs(TTableDesign& design);
  void CheckNewIndex(TIndexDesc& desc) const;
  const TFieldDesc* FindTableFieldByNumber(int number) const;

  // Keys (cursor_key_values.cpp).
  int FindIndex(std::string_view name) const;  // -1: no index has that name
  void BuildKey(const TKeyInfo& info, const std::uint8_t* record, std::uint8_t* key) const;
  int CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int size) const;
  int SegmentsSize(int field_count) const;
  void FillKey(std::uint8_t* key, int length, bool high) const;

  // Open BLOBs (cursor_blob_contents.cpp).
  static constexpr std::size_t MaxOpenBlobs = 128;
  const TFieldDesc* GetBlobField(int field_no, bool table_fields) const;  // null: the field has another type
  static void OpenAgain(TBlobContents& blob, const TBlobOpen& how);
  virtual TBlobContents* FindBlob(std::int32_t handle) = 0;  // null: no BLOB of this cursor has that handle

  // The contents of a field's BLOB, which need not be open. They last as long as `memory` and the open BLOB do.
  virtual std::string_view ReadBlobContents(const TFieldDesc& desc, const std::uint8_t* record,
                                            std::pmr::memory_resource& memory) = 0;

  // Expressions and words (cursor_expressions.cpp).
  virtual std::size_t GetFilterCount() const = 0;
  void CheckFilterLimit() const;  // 9482
  TExpTokenPtr PrepareFilter(std::string_view text, const TRecordFilterOptions& options);
  TExpValue GetColumnValue(const TExpToken& column, const void* record, std::pmr::memory_resource& memory);
  virtual void LoadTextIndexParams() = 0;  // into text_params_, unless they are loaded
  TLanguageStringList ExtractWords(std::string_view text, bool allow_wildcard);
  TLanguageStringList IndexedWords(std::string_view text);
  const TLanguageStringList& SearchedWords(std::string_view words);

  // --- The table, and how it is open
  TTableLayout layout_;  // empty while the cursor is closed
  std::string table_name_;
  bool exclusive_ = false, read_only_ = false, in_memory_ = false, temporary_ = false;
  bool query_source_ = false, query_result_ = false;
  bool suppress_auto_inc_ = false;
  std::uint16_t language_id_ = 0, sort_id_ = 0;

  // --- Fields
  std::vector<TFieldDesc> fields_;
  int record_size_ = 0;  // of a buffer: the record with the computed fields behind it
  bool has_value_checks_ = false, has_defaults_ = false, has_computed_fields_ = false, has_auto_inc_ = false;

  // --- The current index, and the current record
  int index_no_ = RecordOrder;
  const TKeyInfo* key_ = nullptr;  // null in record order 255
  bool range_active_ = false;
  std::vector<std::uint8_t> record_;
  int locked_record_ = 0;

  // --- Words
  TTextIndexParams text_params_;
  bool text_params_loaded_ = false;
  std::string searched_text_;  // the last words looked for: a filter looks for the same ones in each record
  TLanguageStringList searched_words_;

 private:
  const TDataDirectory& database_;
  TExpressionParser parser_;
  bool calculating_ = false;  // an expression that reads a BLOB may lead into CalcComputedFields again
  std::unique_ptr<TExpressionEvaluator> calculator_;
};
