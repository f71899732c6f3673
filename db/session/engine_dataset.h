#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "db/cursor/data_cursor.h"
#include "platform/data/dataset.h"

class TEngineBlobStream;

// A dataset over a cursor of the engine. Tables and queries (engine_table.h, engine_query.h) are its descendants: they
// say where the cursor comes from.
//
// Errors of the engine arrive as EEngineError, which is an EDatabaseError with a code.
class TEngineDataSet : public TDataSet {
  CLASS_OF(TEngineDataSet, TDataSet)
 public:
  explicit TEngineDataSet(TComponent* owner) : TDataSet(owner) {}

  TDataCursor* Handle() const { return handle_; }  // null while closed

  bool AutoDisplayLabels() const { return auto_display_labels_; }  // fields are shown under the table's descriptions
  void SetAutoDisplayLabels(bool value);
  bool CopyOnAppend() const { return copy_on_append_; }  // a new record begins as a copy of the one it came from
  void SetCopyOnAppend(bool value) { copy_on_append_ = value; }

  // Records that a server sends at once while one walks. Those that come ahead do not show what others do meanwhile.
  int ReadAhead() const { return read_ahead_; }
  void SetReadAhead(int count);

  // --- What TDataSet promises ----------------------------------------------------------------------------------------
  // Locate and Lookup use an index that begins with the key fields, if there is one, and look at all records otherwise.
  // Of several records they find the first in the order of that index, which need not be the order shown.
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

  // `size` records with each access, or as many as fit into 64 KB for the largest number. Nothing while a control shows
  // more than one record.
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

  // An open cursor, which stays the descendant's. Null: there is none to be had, and opening fails.
  virtual TDataCursor* CreateHandle() = 0;
  virtual void DestroyHandle() {}  // it is not needed any more; also after a failed opening
  virtual void PrepareCursor() {}  // the cursor stands before the first record and everything else is ready

  // Another cursor on the same records, whose index begins with these fields ("Name;Born"); null when there is none.
  virtual TDataCursor* GetLookupCursor(std::string_view, bool /*case_insensitive*/) { return nullptr; }
  virtual void DestroyLookupCursor() {}  // the records shown are about to be others

  void InitFieldDefsFrom(const TDataCursor& cursor);  // fills FieldDefs

  // Changes the order of an open dataset. The range goes. Follow it with Resync. What raises leaves both as they were.
  void SwitchToIndex(const std::string& index_name);

  // Puts a filter in the place of that in `slot`, or none for an empty `test`. It holds whatever Filtered says, and
  // goes with the cursor. While `test` runs, the fields read the record in question. Follow it with Resync.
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
  bool SetKeyFields(TKeyIndex index, const TVariants& values);   // false: no record has a fraction there
  void SetLinkRange(const std::vector<TField*>& master_fields);  // start and end
  void PostKeyBuffer(bool commit);                               // ends state dsSetKey

  // Whether the cursor shows another range now: that between kiRangeStart and kiRangeEnd, or none. The cursor has
  // moved then.
  bool ApplyCursorRange();
  bool ResetCursorRange();
  bool HasCursorRange() const { return key_buffers_[kiCurRangeStart].Modified || key_buffers_[kiCurRangeEnd].Modified; }

  // The cursor goes to the first record with the key in kiLookup, and with `nearest` to the next one where there is
  // none. Follow it with Resync.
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
  void InternalAddRecord(TRecordBuffer buffer, bool append) override;  // its place follows from the index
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

  static std::uint8_t* Data(TRecordBuffer buffer) { return reinterpret_cast<std::uint8_t*>(buffer); }
  std::vector<std::uint8_t> NewRecord() const;  // all zeros
  std::uint8_t* StateBuffer();                  // the record that fields read and write now; null: none
  char* CalcSlot(const TField& field);
  int FillBuffers(bool forward);
  void ComputeLayout();

  // Asked for each time: a rollback, or damage, may leave the cursor in another index than the one it was opened with.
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
  TFilter* AddExpressionFilter(const std::string& text, TFilterOptions options);  // inactive; null: none is needed
  TFilter* AddCallbackFilter();
  void ReplaceFilter(TFilter*& slot, TFilter* filter);
  void ActivateFilters(bool on);
  bool FilterRecordCallback(const std::uint8_t* record);
  void LoadFilterRecord(const std::uint8_t* record);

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
  int stored_size_ = 0;  // of the cursor's record without the columns that a query computes
  std::vector<std::uint8_t> old_record_, filter_record_;  // before the edit under way; under test by OnFilterRecord
  std::vector<char> left_record_;                         // the buffer whose place a new record has taken
  std::array<TKeyBuffer, 6> key_buffers_;
  TKeyBuffer* key_buffer_ = nullptr;  // in state dsSetKey

  bool cursor_writable_ = false;

  std::vector<std::uint8_t> block_;
  int block_capacity_ = 0, block_index_ = 0, block_count_ = 0;  // records

  std::uint32_t opening_ = 0, edit_ = 0;  // counted, by which BLOB streams know whether they still hold

  int read_ahead_ = 1;
  bool auto_display_labels_ = false, copy_on_append_ = false;
};
