#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/cursor/data_cursor.h"
#include "db/session/record_block.h"
#include "platform/data/dataset.h"

class TEngineBlobStream;

// A dataset over a cursor of the engine. Its descendants, tables and queries (engine_table.h, engine_query.h), say
// where the cursor comes from.
//
// Errors of the engine arrive as EEngineError, which is an EDatabaseError with a code.
class TEngineDataSet : public TDataSet {
  CLASS_OF(TEngineDataSet, TDataSet)
 public:
  explicit TEngineDataSet(TComponent* owner) : TDataSet(owner) {}

  TDataCursor* Handle() const { return handle_; }  // null while closed

  bool AutoDisplayLabels() const { return auto_display_labels_; }  // fields are shown under the table's descriptions
  void SetAutoDisplayLabels(bool value);
  bool CopyOnAppend() const { return copy_on_append_; }  // a new record begins as a copy of the active one
  void SetCopyOnAppend(bool value) { copy_on_append_ = value; }

  // How many records a server sends at once while the program walks over them. Records that come ahead do not show what
  // others change meanwhile.
  int ReadAhead() const { return read_ahead_; }
  void SetReadAhead(int count);

  // --- What TDataSet promises ----------------------------------------------------------------------------------------
  // Locate and Lookup use an index that begins with the key fields, if there is one, and look at all records otherwise.
  // Of several records they find the first one in the order of that index, which need not be the order shown.
  bool Locate(std::string_view key_fields, const TVariants& values, TLocateOptions options = {}) override;
  TVariants Lookup(std::string_view key_fields, const TVariants& values, std::string_view result_fields) override;
  void SetFiltered(bool value) override;
  void SetFilterOptions(TFilterOptions options) override { SetFilterData(Filter(), options); }
  void SetOnFilterRecord(TFilterRecordEvent event) override;
  void Post() override;
  void Cancel() override;
  void SetRecNo(int number) override;
  bool IsSequenced() override;
  bool BookmarkValid(const TBookmark& bookmark) override;
  int CompareBookmarks(const TBookmark& a, const TBookmark& b) override;

  // Reads `size` records with each access; the largest int stands for as many as fit into 64 KB. Changes nothing while
  // a control shows more than one record.
  void SetBlockReadSize(int size) override;

  bool GetFieldData(const TField& field, void* buffer) override;
  bool GetFieldData(int field_no, void* buffer) override;
  void SetFieldData(TField& field, const void* buffer) override;
  void SetStateFieldValue(TDataSetState state, TField& field, const TVariant& value) override;
  bool GetIsIndexField(const TField& field) override;
  std::unique_ptr<TStream> CreateBlobStream(TBlobField& field, TBlobStreamMode mode) override;
  int GetBlobFieldData(int field_no, std::string& contents) override;  // answers the size; makes `contents` no smaller
  bool GetCurrentRecord(TRecordBuffer buffer) override;
  int GetRecordSize() override { return record_size_; }

 protected:
  // --- For tables and queries ----------------------------------------------------------------------------------------

  // CreateHandle opens a cursor, which stays the descendant's. Null: there is no result, and opening fails.
  // PrepareCursor is called before there are filters, with the cursor before the first record. DestroyHandle is called
  // when the dataset has closed, also after a failed opening.
  virtual TDataCursor* CreateHandle() = 0;
  virtual void PrepareCursor() {}
  virtual void DestroyHandle() {}

  // Another cursor on the same records, whose index begins with these fields ("Name;Born"); null when there is none.
  virtual TDataCursor* GetLookupCursor(std::string_view, bool /*case_insensitive*/) { return nullptr; }
  virtual void DestroyLookupCursor() {}  // called when a range or filter changes which records are shown

  void InitFieldDefsFrom(const TDataCursor& cursor);  // fills FieldDefs

  // Changes the order of an open dataset, and removes the range. When this raises, order and range are as before.
  // Follow it with Resync.
  void SwitchToIndex(const std::string& index_name);

  // Replaces the filter in `slot` by one that asks `test` about each record; an empty `test` leaves none. The filter is
  // active whatever Filtered says, and ends with the cursor. While `test` runs, fields read the record in question.
  // Follow this with Resync.
  void ReplaceOwnFilter(TFilter*& slot, std::function<bool()> test);

  // --- Keys and ranges, by the fields of the current index -----------------------------------------------------------
  // They are written like a record, in state dsSetKey.

  enum TKeyIndex { kiLookup, kiRangeStart, kiRangeEnd, kiCurRangeStart, kiCurRangeEnd, kiSave };
  struct TKeyBuffer {
    bool Modified = false;
    int FieldCount = 0;
    std::vector<std::uint8_t> Record;
    bool operator==(const TKeyBuffer&) const = default;
  };

  int IndexFieldCount() const { return CurrentIndex() ? CurrentIndex()->FieldCount : 0; }
  TField& GetIndexField(int index);  // from 0; raises "Field index out of range."
  void SetIndexFieldValue(int index, const TField& source) { GetIndexField(index).Assign(source); }

  TKeyBuffer& GetKeyBuffer(TKeyIndex index) { return key_buffers_[index]; }
  TKeyBuffer& InitKeyBuffer(TKeyIndex index);
  void SetLinkRange(const std::vector<TField*>& master_fields);  // fills start and end
  void PostKeyBuffer(bool commit);                               // ends state dsSetKey

  // Writes values into the first fields of a key. False: one is a fraction for whole numbers, and no record has this
  // key.
  bool SetKeyFields(TKeyIndex index, const TVariants& values);

  // Apply makes the cursor show the records between kiRangeStart and kiRangeEnd, Reset those of no range. True: the
  // range is another one now, and the cursor has moved.
  bool ApplyCursorRange();
  bool ResetCursorRange();
  bool HasCursorRange() const { return key_buffers_[kiCurRangeStart].Modified || key_buffers_[kiCurRangeEnd].Modified; }

  // Moves the cursor to the first record with the key in kiLookup. `nearest`: when no record has the key, to the record
  // behind its place. Follow this with Resync.
  bool FindCursorKey(bool nearest);

  // --- What TDataSet asks for ----------------------------------------------------------------------------------------
  void OpenCursor(bool info_query) override;
  void CloseCursor() override;
  void InternalOpen() override;
  void InternalClose() override;
  void InternalInitFieldDefs() override;
  bool IsCursorOpen() override { return handle_ != nullptr; }
  TRecordBuffer AllocRecordBuffer() override;
  void FreeRecordBuffer(TRecordBuffer& buffer) override;
  void InternalInitRecord(TRecordBuffer buffer) override;
  void InitRecord(TRecordBuffer buffer) override;
  void ClearCalcFields(TRecordBuffer buffer) override;
  TBookmarkFlag GetBookmarkFlag(TRecordBuffer buffer) override;
  void SetBookmarkFlag(TRecordBuffer buffer, TBookmarkFlag flag) override;
  std::string_view GetBookmarkData(TRecordBuffer buffer) override;
  void SetBookmarkData(TRecordBuffer buffer, std::string_view bookmark) override;
  TGetResult GetRecord(TRecordBuffer buffer, TGetMode mode, bool check) override;
  int GetNextRecords() override;
  int GetPriorRecords() override;
  int GetRecordCount() override;
  int GetRecNo() override;
  void InternalFirst() override;
  void InternalLast() override;
  void InternalSetToRecord(TRecordBuffer buffer) override;
  void InternalGotoBookmark(std::string_view bookmark) override;
  void InternalRefresh() override;
  void InternalEdit() override;
  void InternalPost() override;
  void InternalAddRecord(TRecordBuffer buffer, bool append) override;  // the record's place follows from the index
  void InternalDelete() override;
  void InternalCancel() override;
  bool InternalRestore(TRecordBuffer buffer) override;
  bool GetCanModify() override { return cursor_writable_; }
  void CloseBlob(TBlobField& field) override;
  void DoOnNewRecord() override;
  bool FindRecord(bool restart, bool forward) override;
  void SetFilterText(const std::string& text) override { SetFilterData(text, FilterOptions()); }
  void BlockReadNext() override;

 private:
  friend class TEngineBlobStream;

  void ForgetCursorRange();
  static std::uint8_t* Data(TRecordBuffer buffer) { return reinterpret_cast<std::uint8_t*>(buffer); }
  std::vector<std::uint8_t> NewRecord() const;  // all zeros
  std::uint8_t* StateBuffer();                  // the record that fields read and write now; null: none
  char* CalcSlot(const TField& field);
  int FillBuffers(bool forward);
  void ComputeLayout();

  // The cursor is asked each time, since a rollback, or damage, may leave it in another index than before.
  const TIndexDesc* CurrentIndex() const;  // null: the records have no order by fields
  std::size_t BookmarkSize() const { return static_cast<std::size_t>(handle_->GetKeySize()); }
  void ReturnToIndex(const std::string& index_name);

  EngineErrorCode OpenBlob(int field_no, TBlobStreamMode mode, std::uint8_t* record, int& size);
  EngineErrorCode OpenBlobToRead(int field_no, std::vector<std::uint8_t>& record, int& size);
  bool HasOpenBlob(int field_no, const std::uint8_t* record) const;
  bool ReadRecordAgain();
  void UpdateDisplayLabels();
  void UpdateFieldOrigins();

  void SetFilterData(const std::string& text, TFilterOptions options);
  // These answer a new filter, which is inactive, or null for an empty text or test.
  TFilter* AddExpressionFilter(const std::string& text, TFilterOptions options);
  TFilter* AddCallbackFilter(std::function<bool()> test);
  std::function<bool()> FilterRecordCallback();  // the test that asks OnFilterRecord; empty without a handler
  void ReplaceFilter(TFilter*& slot, TFilter* filter, bool active);
  void ActivateFilters(bool on);

  bool LocateRecord(std::string_view key_fields, const TVariants& values, TLocateOptions options, bool sync_cursor);
  bool IndexMatchesFields(const std::vector<TField*>& fields, bool case_insensitive) const;
  static bool IndexServesPartialKey(const std::vector<TField*>& fields, const TVariants& values);
  bool LocateByIndex(TDataCursor& cursor, const std::vector<TField*>& fields, const TVariants& values,
                     TLocateOptions options);
  bool LocateByFilter(const std::vector<TField*>& fields, const TVariants& values, TLocateOptions options);
  TExpTokenPtr BuildLocateFilter(const std::vector<TField*>& fields, const TVariants& values,
                                 TLocateOptions options) const;

  TDataCursor* handle_ = nullptr;
  TFilter *expr_filter_ = nullptr, *func_filter_ = nullptr;  // of Filter and OnFilterRecord; the cursor's

  // A buffer: the cursor's record, slots of computed fields, record number and flag, room for every bookmark.
  int record_size_ = 0, info_offset_ = 0, buffer_size_ = 0;
  int stored_size_ = 0;                      // of the cursor's record without the columns that a query computes
  std::vector<std::uint8_t> old_record_;     // as it was before the edit under way
  std::vector<std::uint8_t> filter_record_;  // a copy of the record that a filter is testing
  std::vector<char> left_record_;            // the buffer whose place a new record has taken
  std::array<TKeyBuffer, 6> key_buffers_;
  TKeyBuffer* key_buffer_ = nullptr;  // in state dsSetKey

  bool cursor_writable_ = false;

  std::optional<TRecordBlock> block_;  // in state dsBlockRead

  std::uint32_t opening_ = 0, edit_ = 0;  // count openings and edits: a BLOB stream of an earlier one has closed

  int read_ahead_ = 1;
  bool auto_display_labels_ = false, copy_on_append_ = false;
};
