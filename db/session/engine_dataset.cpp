/*
 * Makes a dataset out of an engine cursor: opens it, lays out record buffers, moves, reads blocks,
 * edits, and passes field values and BLOBs in and out. A record buffer holds the engine's record,
 * the calculated fields, an info block and the bookmark, at offsets that ComputeLayout sets on
 * opening. Field access goes through StateBuffer, which picks the record that belongs to the
 * dataset's state. Code that moves the cursor on its own calls CursorPosChanged, so that the base
 * class does not rely on the old position. The counters opening_ and edit_ show whether an opening
 * or an edit is still the same one.
 */
#include "db/session/engine_dataset.h"

#include <algorithm>
#include <limits>

#include "db/cursor/blob_field.h"
#include "db/session/blob_stream.h"
#include "db/session/field_types.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"

// Opening, records, fields and block reads. Keys, filters and searches are in engine_dataset_search.cpp.

PUBLISHED(TEngineDataSet) {
  PROPERTY(AutoDisplayLabels);
  PROPERTY(CopyOnAppend);
}

namespace {

constexpr int InfoSize = 8;  // record number, flag, three spare bytes
constexpr int MostBlockBytes = 65536;

}  // namespace

// --- Opening ---------------------------------------------------------------------------------------------------------

void TEngineDataSet::OpenCursor(bool info_query) {
  // SetFieldData compares this number before and after a handler runs, and so notices that the
  // dataset was closed and opened again in between.
  ++opening_;
  handle_ = CreateHandle();
  if (!handle_) DatabaseError("Error creating table handle.");
  inherited::OpenCursor(info_query);
}

void TEngineDataSet::CloseCursor() {
  inherited::CloseCursor();
  // Cleared before the handle is destroyed, so that nothing called meanwhile can reach the cursor
  // through it.
  handle_ = nullptr;
  DestroyHandle();
}

// Each step needs those before it: fields need their definitions, the layout of buffers the size of computed fields,
// and keys, ranges and filters the layout.
void TEngineDataSet::InternalOpen() {
  cursor_writable_ = !handle_->IsReadOnly();
  if (!handle_->IsQueryResult()) handle_->SetFieldOrigins();
  FieldDefs().SetUpdated(false);
  FieldDefs().Update();
  if (DefaultFields()) CreateFields();
  BindFields(true);
  UpdateDisplayLabels();
  UpdateFieldOrigins();
  ComputeLayout();
  // The key buffers and the two records below have the size of an engine record, so they can be
  // made only after ComputeLayout.
  for (TKeyBuffer& key : key_buffers_) key = {.Modified = false, .FieldCount = 0, .Record = NewRecord()};
  old_record_ = filter_record_ = NewRecord();
  handle_->ReadAheadCount = read_ahead_;
  handle_->SetToBegin();
  PrepareCursor();
  // Both filters are set up even when Filtered is off; then they stay inactive until they are
  // switched on.
  expr_filter_ = AddExpressionFilter(Filter(), FilterOptions());
  func_filter_ = AddCallbackFilter(FilterRecordCallback());
  if (Filtered()) ActivateFilters(true);
}

void TEngineDataSet::InternalClose() {
  expr_filter_ = func_filter_ = nullptr;
  key_buffers_ = {};
  // Dropped together with the key buffers; StateBuffer takes null to mean that no key is being
  // set.
  key_buffer_ = nullptr;
  old_record_.clear();
  filter_record_.clear();
  block_.reset();
  BindFields(false);
  if (DefaultFields()) DestroyFields();
  cursor_writable_ = false;
}

void TEngineDataSet::InternalInitFieldDefs() { InitFieldDefsFrom(*handle_); }

void TEngineDataSet::InitFieldDefsFrom(const TDataCursor& cursor) {
  FieldDefs().Clear();
  for (int i = 1; i <= cursor.GetFieldCount(); ++i) {
    TFieldDef def = ToFieldDef(cursor.GetFieldDesc(i));
    if (def.DataType == ftUnknown || cursor.GetFieldDesc(i).Hidden) continue;
    const std::string name = def.Name;
    // Makes names unique by counting up from the original name. Of three columns called Total, the
    // first keeps its name, the second becomes Total_1, and the third finds Total and Total_1
    // taken and becomes Total_2.
    for (int same = 1; FieldDefs().IndexOf(def.Name) >= 0; ++same) def.Name = name + "_" + std::to_string(same);
    FieldDefs().Add(std::move(def));
  }
}

void TEngineDataSet::ComputeLayout() {
  record_size_ = handle_->GetRecordBufferSize();
  // Ends as the offset of the first computed field, or as the whole record if there is none. With
  // computed fields at 80 and 90 in a record of 100 bytes, it is 80.
  stored_size_ = record_size_;
  for (int i = 1; i <= handle_->GetFieldCount(); ++i)
    if (const TFieldDesc& desc = handle_->GetFieldDesc(i); desc.Computed)
      stored_size_ = std::min<int>(stored_size_, desc.Offset);
  // With a record of 100 bytes and 20 bytes of calculated fields, the info block starts at 120 and
  // the bookmark at 128. The buffer always has room for a bookmark of KeyBufferSize, however short
  // the present one is.
  info_offset_ = record_size_ + CalcFieldsSize();
  buffer_size_ = info_offset_ + InfoSize + KeyBufferSize;
}

const TIndexDesc* TEngineDataSet::CurrentIndex() const {
  if (!handle_ || handle_->IsQueryResult() || handle_->InRecordOrder()) return nullptr;
  return &handle_->GetIndexDesc(handle_->GetIndexNo());
}

void TEngineDataSet::SwitchToIndex(const std::string& index_name) {
  UpdateCursorPos();
  ++edit_;  // closes the BLOB streams
  // Number and name are kept, so that the old index can be told from the new one and set again
  // after a failure.
  const int before = handle_->GetIndexNo();
  const std::string name_before = handle_->GetIndexName();
  try {
    const TRecordBuffer active = ActiveBuffer();
    if (active && record::Link(Data(active)) != handle_->GetPhysicalRecordNumber()) {
      handle_->SetIndexName("");  // others have changed its key in the old order
      handle_->FindRecord(Data(active), {});
    }
    handle_->SetIndexName(index_name);
  } catch (...) {
    // Needed also when only the step to record order above has succeeded. Quietly keeps a second
    // failure from hiding the first, which is thrown on.
    if (handle_->GetIndexNo() != before) Quietly([&] { ReturnToIndex(name_before); });
    throw;
  }
  if (handle_->GetIndexNo() == before) ResetCursorRange();  // the cursor keeps its range when the index stays the same
  InitKeyBuffer(kiCurRangeStart);
  InitKeyBuffer(kiCurRangeEnd);
  DestroyLookupCursor();
  // Going through zero throws away the buffers, whose records and bookmarks were read in the old
  // order.
  SetBufListSize(0);
  SetBufListSize(BufferCount() + 1);
}

// After a failed change to another index, which is damaged, or of which a server has not answered. The cursor has lost
// the range with the old index.
void TEngineDataSet::ReturnToIndex(const std::string& index_name) {
  CursorPosChanged();
  // Has to be asked before the key buffers of the current range are reset. The range is put on the
  // cursor again only once the old index is back.
  const bool had_range = HasCursorRange();
  InitKeyBuffer(kiCurRangeStart);
  InitKeyBuffer(kiCurRangeEnd);
  handle_->SetIndexName(index_name);
  if (had_range) ApplyCursorRange();
}

void TEngineDataSet::SetAutoDisplayLabels(bool value) {
  // Switching it off leaves the labels as they are, since UpdateDisplayLabels then returns at
  // once.
  if (value == std::exchange(auto_display_labels_, value)) return;
  if (handle_) UpdateDisplayLabels();
}

void TEngineDataSet::UpdateDisplayLabels() {
  if (!auto_display_labels_) return;
  for (TField* field : Fields()) {
    // Calculated and lookup fields have no column in the cursor, and so no description to take.
    if (field->FieldNo() < 1) continue;
    const std::string& description = handle_->GetFieldDesc(field->FieldNo()).Description;
    if (!description.empty()) field->SetDisplayLabel(description);
  }
}

void TEngineDataSet::UpdateFieldOrigins() {
  for (TField* field : Fields())
    if (field->FieldNo() > 0) field->SetOrigin(handle_->GetFieldDesc(field->FieldNo()).OriginName);
}

std::vector<std::uint8_t> TEngineDataSet::NewRecord() const {
  return std::vector<std::uint8_t>(static_cast<std::size_t>(record_size_));
}

// --- Buffers ---------------------------------------------------------------------------------------------------------

TRecordBuffer TEngineDataSet::AllocRecordBuffer() { return new char[static_cast<std::size_t>(buffer_size_)](); }

// The caller's pointer becomes null before the memory goes, so freeing the same buffer again does
// nothing.
void TEngineDataSet::FreeRecordBuffer(TRecordBuffer& buffer) { delete[] std::exchange(buffer, nullptr); }

void TEngineDataSet::InternalInitRecord(TRecordBuffer buffer) {
  // Defaults come first, because computed fields are worked out from the values in the record.
  handle_->InitDefaults(Data(buffer));
  handle_->CalcComputedFields(Data(buffer));
}

void TEngineDataSet::InitRecord(TRecordBuffer buffer) {
  // Keeps the whole buffer that the new record overwrites, with its number, flag and bookmark.
  // InternalRestore puts it back when the insertion is cancelled.
  left_record_.assign(buffer, buffer + buffer_size_);
  inherited::InitRecord(buffer);
  // A new record has no number yet, so GetRecNo answers -1 for it.
  Store<std::int32_t>(buffer + info_offset_, -1);
  SetBookmarkFlag(buffer, bfInserted);
}

void TEngineDataSet::ClearCalcFields(TRecordBuffer buffer) {
  // Zero in the first byte of a slot means null, so this makes all calculated fields null.
  std::fill_n(buffer + record_size_, CalcFieldsSize(), '\0');
}

TBookmarkFlag TEngineDataSet::GetBookmarkFlag(TRecordBuffer buffer) {
  // The flag lies behind the record number, which takes the first four bytes of the info block.
  return static_cast<TBookmarkFlag>(buffer[info_offset_ + 4]);
}

void TEngineDataSet::SetBookmarkFlag(TRecordBuffer buffer, TBookmarkFlag flag) {
  buffer[info_offset_ + 4] = static_cast<char>(flag);
}

std::string_view TEngineDataSet::GetBookmarkData(TRecordBuffer buffer) {
  return {buffer + info_offset_ + InfoSize, BookmarkSize()};
}

void TEngineDataSet::SetBookmarkData(TRecordBuffer buffer, std::string_view bookmark) {
  char* const at = buffer + info_offset_ + InfoSize;
  // Takes at most KeyBufferSize bytes and fills the rest with zeros, so that nothing of a longer,
  // earlier bookmark stays behind a shorter one.
  std::fill(at + bookmark.copy(at, KeyBufferSize), at + KeyBufferSize, '\0');
}

// --- Reading and moving ----------------------------------------------------------------------------------------------

TGetResult TEngineDataSet::GetRecord(TRecordBuffer buffer, TGetMode mode, bool check) {
  if (!handle_) return grError;
  try {
    const EngineErrorCode code = mode == gmNext    ? handle_->GetNextRecord(Data(buffer))
                                 : mode == gmPrior ? handle_->GetPriorRecord(Data(buffer))
                                                   : handle_->GetCurrentRecord(Data(buffer), false);
    // Running off either end is an ordinary answer and never raises, whatever `check` says.
    if (code == ENGINE_BOF) return grBOF;
    if (code == ENGINE_EOF) return grEOF;
    if (code != ENGINE_NONE) {
      if (check) handle_->CheckResult(code);
      return grError;
    }
  } catch (const Exception&) {
    if (check) throw;
    return grError;
  }
  Store<std::int32_t>(buffer + info_offset_, handle_->GetRecordNumber());
  SetBookmarkFlag(buffer, bfCurrent);
  handle_->GetBookmark(Data(buffer) + info_offset_ + InfoSize);
  // Comes last, since a handler that calculates fields may ask for the record number, which
  // GetRecNo then reads from the calculation buffer.
  GetCalcFields(buffer);
  return grOK;
}

void TEngineDataSet::SetReadAhead(int count) {
  read_ahead_ = std::max(count, 1);
  if (handle_) handle_->ReadAheadCount = read_ahead_;
}

// The cursor reads ahead as many records as there are buffers, so that one round trip to a server fills all of them.
int TEngineDataSet::FillBuffers(bool forward) {
  if (!handle_) return 0;
  // Holds for this one call; the former count returns when at_once goes. With 20 buffers and a
  // read-ahead of 1, the cursor fetches 20 records at once.
  const TMeanwhile<int> at_once(handle_->ReadAheadCount, std::max(BufferCount(), read_ahead_));
  return forward ? inherited::GetNextRecords() : inherited::GetPriorRecords();
}

int TEngineDataSet::GetNextRecords() { return FillBuffers(true); }
int TEngineDataSet::GetPriorRecords() { return FillBuffers(false); }

bool TEngineDataSet::GetCurrentRecord(TRecordBuffer buffer) {
  if (!handle_ || !ActiveBuffer() || GetBookmarkFlag(ActiveBuffer()) != bfCurrent) return false;
  UpdateCursorPos();
  CursorPosChanged();  // when the record is gone, the next one is read here, and the next move must not pass over that
  return handle_->GetCurrentRecord(Data(buffer), false) == ENGINE_NONE;
}

int TEngineDataSet::GetRecordCount() {
  CheckActive();
  return handle_->GetRecordCount();
}

int TEngineDataSet::GetRecNo() {
  CheckActive();
  // While fields are calculated, the record in question is the one being read, which need not be
  // the active one.
  const TRecordBuffer buffer = State() == dsCalcFields ? CalcBuffer() : ActiveBuffer();
  return buffer ? Load<std::int32_t>(buffer + info_offset_) : 0;
}

void TEngineDataSet::SetRecNo(int number) {
  const TBusy busy(this);
  // May post an edit, and that can give the record another number, so the comparison has to come
  // after it.
  CheckBrowseMode();
  if (number == RecNo()) return;
  DoBeforeScroll();
  CursorPosChanged();
  handle_->SetToRecordNumber(number);
  Resync({rmCenter});
  DoAfterScroll();
}

// Record numbers have gaps where a filter hides records.
bool TEngineDataSet::IsSequenced() {
  // Filtered alone hides nothing: without an expression or a callback, the numbers still have no
  // gaps.
  const bool filtered = Filtered() && (expr_filter_ || func_filter_);
  return handle_ && !filtered && !handle_->InRecordOrder() && !(handle_->IsQueryResult() && handle_->IsQuerySource());
}

void TEngineDataSet::InternalFirst() { handle_->SetToBegin(); }
void TEngineDataSet::InternalLast() { handle_->SetToEnd(); }
void TEngineDataSet::InternalRefresh() { handle_->Refresh(); }

// When the record is gone, the cursor stands at the next one. An edit then raises, and a move goes on from there.
void TEngineDataSet::InternalSetToRecord(TRecordBuffer buffer) {
  handle_->SetToBookmark(Data(buffer) + info_offset_ + InfoSize);
}

void TEngineDataSet::InternalGotoBookmark(std::string_view bookmark) {
  if (!BookmarkValid(TBookmark(bookmark))) DatabaseError("Record not found");
}

bool TEngineDataSet::BookmarkValid(const TBookmark& bookmark) {
  if (!handle_ || bookmark.size() != BookmarkSize()) return false;
  // The test really moves the cursor to the bookmark. InternalGotoBookmark depends on that and
  // does nothing more.
  CursorPosChanged();
  return handle_->SetToBookmark(reinterpret_cast<const std::uint8_t*>(bookmark.data()));
}

int TEngineDataSet::CompareBookmarks(const TBookmark& a, const TBookmark& b) {
  // An empty bookmark sorts behind all others: empty against filled gives 1, filled against empty
  // gives -1, and two empty ones are equal.
  if (a.empty() || b.empty()) return a.empty() - b.empty();
  const auto fits = [&](const TBookmark& one) { return one.size() == BookmarkSize(); };
  if (!handle_ || !fits(a) || !fits(b)) return inherited::CompareBookmarks(a, b);
  const int order = handle_->CompareBookmarks(reinterpret_cast<const std::uint8_t*>(a.data()),
                                              reinterpret_cast<const std::uint8_t*>(b.data()));
  // Brings any positive or negative answer of the engine down to 1 or -1.
  return (order > 0) - (order < 0);
}

// --- Block reads -----------------------------------------------------------------------------------------------------

void TEngineDataSet::SetBlockReadSize(int size) {
  if (size == BlockReadSize() || !Active()) return;
  // Ends block reading. The cursor is first placed by the block, so that the dataset goes on from
  // the record last read; at the end of the data there is no such record.
  if (size < 1) {
    try {
      if (!Eof()) block_->PlaceCursor();
    } catch (...) {  // the reading of blocks ends all the same
      Quietly([&] { inherited::SetBlockReadSize(0); });
      throw;
    }
    inherited::SetBlockReadSize(0);
    block_.reset();
    return;
  }
  // With nothing left to read, or with more than one buffer, the request has no effect and raises
  // nothing.
  if (Eof() || BufferCount() > 1) return;
  // Another size while blocks are being read ends the old reading first, which also puts the
  // cursor in place for the new one.
  if (State() == dsBlockRead) SetBlockReadSize(0);
  CheckBrowseMode();
  UpdateCursorPos();
  CursorPosChanged();
  // Steps back one record, so that the first block begins with the active record and does not pass
  // over it. The record itself is not wanted, hence the null.
  handle_->GetPriorRecord(nullptr);
  // Used when the caller asks for the largest size. Records of 100 bytes give 65536 / 100 = 655
  // per block; one record is the least, even if it is larger than the whole limit.
  const int most = std::max(MostBlockBytes / record_size_, 1);
  block_.emplace(*handle_, size == std::numeric_limits<int>::max() ? most : size);
  inherited::SetBlockReadSize(size);
  BlockReadNext();
}

void TEngineDataSet::BlockReadNext() {
  // Last makes the final record the active one, from which StateBuffer and CalcSlot read once Eof
  // holds.
  if (!block_->Next()) return Last();
  if (CalcFieldsSize() == 0) return;
  // A record inside the block has no room behind it for calculated fields. It is copied to a full
  // buffer, where CalcSlot looks for them during block reads.
  std::copy_n(StateBuffer(), record_size_, Data(TempBuffer()));
  GetCalcFields(TempBuffer());
}

// --- Fields ----------------------------------------------------------------------------------------------------------

std::uint8_t* TEngineDataSet::StateBuffer() {
  // The one place that decides which record a field refers to. Null means that the state has no
  // record: reading then gives a null value, and writing raises.
  switch (State()) {
    case dsBrowse:
    case dsEdit:
    case dsInsert:
    case dsNewValue: return Data(ActiveBuffer());
    case dsSetKey: return key_buffer_ ? key_buffer_->Record.data() : nullptr;
    case dsCalcFields: return Data(CalcBuffer());
    case dsFilter: return filter_record_.data();
    case dsOldValue: return old_record_.data();
    case dsBlockRead:
      // At the end the active buffer has the last record.
      return Eof() ? Data(ActiveBuffer()) : block_->Record();
    default: return nullptr;
  }
}

// The place of a computed field; null in states that have none.
char* TEngineDataSet::CalcSlot(const TField& field) {
  TRecordBuffer buffer = nullptr;
  switch (State()) {
    case dsBrowse:
    case dsEdit:
    case dsInsert: buffer = ActiveBuffer(); break;
    case dsCalcFields: buffer = CalcBuffer(); break;
    case dsBlockRead: buffer = Eof() ? ActiveBuffer() : TempBuffer(); break;
    default: break;
  }
  // A slot is one byte that tells whether there is a value, followed by the value.
  return buffer ? buffer + record_size_ + field.Offset() : nullptr;
}

bool TEngineDataSet::GetFieldData(int field_no, void* buffer) {
  const std::uint8_t* record = StateBuffer();
  return record && handle_->GetFieldValue(field_no, record, buffer);
}

bool TEngineDataSet::GetFieldData(const TField& field, void* buffer) {
  // Positive numbers are columns of the cursor, negative ones are calculated fields with a slot.
  // Any other field reads as null.
  if (field.FieldNo() > 0) return TEngineDataSet::GetFieldData(field.FieldNo(), buffer);
  const char* slot = field.FieldNo() < 0 ? CalcSlot(field) : nullptr;
  if (!slot || *slot == 0) return false;
  // Callers that only want to know whether the field is null pass no buffer.
  if (buffer) std::copy_n(slot + 1, field.DataSize(), static_cast<char*>(buffer));
  return true;
}

void TEngineDataSet::SetFieldData(TField& field, const void* buffer) {
  constexpr auto not_editing = "Table is not in edit or insert mode.";
  const TDataSetState state = State();
  std::uint8_t* record = StateBuffer();
  if (!record || state == dsBrowse || state == dsOldValue || state == dsBlockRead) DatabaseError(not_editing);
  // In a key, only fields of the current index make sense. When the index has no known fields, any
  // column of the cursor is let through.
  if (state == dsSetKey && (field.FieldNo() < 0 || (IndexFieldCount() > 0 && !GetIsIndexField(field))))
    DatabaseErrorFmt("Field %s is not in the current index.", field.DisplayName());
  if (field.FieldNo() < 1) {
    char* slot = CalcSlot(field);
    if (!slot) DatabaseError(not_editing);
    *slot = buffer != nullptr;
    if (buffer) std::copy_n(static_cast<const char*>(buffer), field.DataSize(), slot + 1);
  } else {
    // A handler that calculates fields may fill calculated fields only, not columns of the record.
    if (state == dsCalcFields) DatabaseError(not_editing);
    if (field.ReadOnly() && state != dsSetKey && state != dsFilter)
      DatabaseErrorFmt("Field %s cannot be modified.", field.DisplayName());
    // The state alone would not do: a handler may post and start another edit, and the state would
    // look the same. Either counter differs then.
    const auto edit = std::pair(opening_, edit_);
    field.Validate(buffer);
    // Fetched again, because the handler may have caused the buffers to be replaced.
    record = StateBuffer();
    if (!record || edit != std::pair(opening_, edit_)) DatabaseError(not_editing);  // OnValidate has ended the edit
    if (field.FieldKind() != fkInternalCalc) handle_->SetFieldValue(field.FieldNo(), record, buffer);
    // Any column may be part of a computed field's expression, so they are brought up to date
    // after each change.
    handle_->CalcComputedFields(record);
  }
  // Calculating, filtering and working on new values are internal passes over a record, of which
  // controls are not told.
  if (state != dsCalcFields && state != dsFilter && state != dsNewValue) DataEvent(deFieldChange, &field);
}

void TEngineDataSet::SetStateFieldValue(TDataSetState state, TField& field, const TVariant& value) {
  if (state == dsOldValue) DatabaseErrorFmt("Field %s cannot be modified.", field.DisplayName());
  inherited::SetStateFieldValue(state, field, value);
}

bool TEngineDataSet::GetIsIndexField(const TField& field) {
  const TIndexDesc* index = CurrentIndex();
  if (!index || field.FieldNo() < 1) return false;
  // Only the first FieldCount entries of the list belong to the index.
  const auto end = index->FieldNumbers.begin() + index->FieldCount;
  return std::find(index->FieldNumbers.begin(), end, field.FieldNo()) != end;
}

// --- BLOBs -----------------------------------------------------------------------------------------------------------

namespace {

// Whether opening a BLOB has failed because others have changed the record since it was read. After a rollback the BLOB
// may lie behind the end of the file (8963).
bool MayBeOutOfDate(EngineErrorCode code) { return code == ENGINE_KEYORRECDELETED || code == ENGINE_MEMOCORRUPT; }

}  // namespace

std::unique_ptr<TStream> TEngineDataSet::CreateBlobStream(TBlobField& field, TBlobStreamMode mode) {
  return std::make_unique<TEngineBlobStream>(*this, field, mode);
}

EngineErrorCode TEngineDataSet::OpenBlob(int field_no, TBlobStreamMode mode, std::uint8_t* record, int& size) {
  const bool write = mode != bmRead;
  try {
    return handle_->OpenBlob(field_no, record, {.Write = write, .FreeWithRecord = write, .Empty = mode == bmWrite},
                             size);
  } catch (const EEngineError& error) {
    const auto code = static_cast<EngineErrorCode>(error.ErrorCode);
    // An outdated record comes back as a code, so that OpenBlobToRead can read the record again;
    // other errors stay exceptions.
    if (!MayBeOutOfDate(code)) throw;
    return code;
  }
}

// Opens a BLOB in a copy of the state's record, so that the record may go while its BLOB is read. `record` is empty
// when there is no record any more.
EngineErrorCode TEngineDataSet::OpenBlobToRead(int field_no, std::vector<std::uint8_t>& record, int& size) {
  record.clear();
  const std::uint8_t* from = StateBuffer();
  if (!from) return ENGINE_NOCURRREC;
  record.assign(from, from + record_size_);
  const EngineErrorCode code = OpenBlob(field_no, bmRead, record.data(), size);
  // One more attempt is made, and only where the record comes from the active buffer, since that
  // is the one ReadRecordAgain can fetch. A second failure goes back to the caller.
  if (!MayBeOutOfDate(code) || (State() != dsBrowse && State() != dsEdit)) return code;
  record.clear();
  if (!ReadRecordAgain()) return ENGINE_NOCURRREC;
  record.assign(Data(TempBuffer()), Data(TempBuffer()) + record_size_);
  return OpenBlob(field_no, bmRead, record.data(), size);
}

bool TEngineDataSet::HasOpenBlob(int field_no, const std::uint8_t* record) const {
  const TFieldDesc& desc = handle_->GetFieldDesc(field_no);
  // A BLOB that has been opened in a record is marked there by a negative number.
  return desc.IsBlob() && !desc.Computed && BlobOf(desc, record) < 0;
}

// Reads the active record again, as others have changed it, into TempBuffer; also into the active buffer, unless the
// record is being edited. False: the record is gone. No other record becomes active, since reading moves nobody.
bool TEngineDataSet::ReadRecordAgain() {
  const TRecordBuffer active = ActiveBuffer();
  CursorPosChanged();
  // Looks for exactly the active record by its bookmark; the next one in its place would not do.
  if (!handle_->SetToBookmark(Data(active) + info_offset_ + InfoSize)) return false;
  if (GetRecord(TempBuffer(), gmCurrent, false) != grOK) return false;
  if (State() == dsBrowse) std::copy_n(TempBuffer(), buffer_size_, active);
  return true;
}

int TEngineDataSet::GetBlobFieldData(int field_no, std::string& contents) {
  std::vector<std::uint8_t> record;
  const auto check = [&](EngineErrorCode code) {
    // While blocks are read, a BLOB that fails counts as empty and does not stop the reading.
    if (BlockReadSize() == 0) handle_->CheckFieldResult(code, handle_->GetFieldDesc(field_no).Name);
    return code == ENGINE_NONE;
  };
  int size = 0;
  const EngineErrorCode opened = OpenBlobToRead(field_no, record, size);
  // An empty record means that there is none to read from, which gives 0 and no error.
  if (record.empty() || !check(opened)) return 0;
  // Grows by a quarter more than needed and never shrinks, so that a caller can reuse the string:
  // 1000 bytes make it 1250 long. The length of the BLOB is therefore the returned number, not the
  // size of the string.
  if (static_cast<int>(contents.size()) < size) contents.resize(static_cast<std::size_t>(size + size / 4));
  int read = 0;
  const EngineErrorCode code = handle_->GetBlob(field_no, record.data(), 0, size, contents.data(), read);
  // Freed before the result is checked, since the check may raise and the BLOB would stay open.
  handle_->FreeBlob(field_no, record.data());
  return check(code) ? read : 0;
}

void TEngineDataSet::CloseBlob(TBlobField& field) {
  if (handle_ && ActiveBuffer()) handle_->FreeBlob(field.FieldNo(), Data(ActiveBuffer()));
}

// --- Editing ---------------------------------------------------------------------------------------------------------

void TEngineDataSet::InternalEdit() {
  // The edit starts from the record as it is stored now, not as it was when it was shown. The copy
  // made next serves as the old values and for InternalRestore.
  handle_->CheckResult(handle_->GetCurrentRecord(Data(ActiveBuffer()), true));
  std::copy_n(Data(ActiveBuffer()), record_size_, old_record_.begin());
}

void TEngineDataSet::InternalPost() {
  if (State() == dsEdit)
    handle_->ModifyRecord(Data(ActiveBuffer()), true, true);
  else
    InternalAddRecord(ActiveBuffer(), Eof());
  // Reached only when the record was stored. After a failure the edit goes on, and its BLOB
  // streams must stay usable.
  ++edit_;
}

void TEngineDataSet::InternalAddRecord(TRecordBuffer buffer, bool) { handle_->AppendRecord(Data(buffer), true); }

void TEngineDataSet::InternalDelete() {
  handle_->DeleteRecord(Data(ActiveBuffer()), true);
  ++edit_;
}

void TEngineDataSet::InternalCancel() {
  // Counted before anything else, so the edit is over for its streams even if a call below raises.
  ++edit_;
  if (State() == dsEdit) handle_->CancelRecord();
  // The first call spares the BLOBs of other records; with a lower version number all of the
  // cursor's are freed.
  if (handle_->GetServerVersion() >= 31100)
    handle_->FreeRecordBlobs(Data(ActiveBuffer()));
  else
    handle_->FreeAllBlobs(false);
}

bool TEngineDataSet::InternalRestore(TRecordBuffer buffer) {
  const TBookmarkFlag flag = GetBookmarkFlag(buffer);
  // An edited record gets only its engine part back, since its number and bookmark have not
  // changed. An inserted one gives way to the whole buffer saved by InitRecord.
  if (flag == bfCurrent)
    std::copy(old_record_.begin(), old_record_.end(), Data(buffer));
  else if (flag != bfBOF)  // bfBOF: the table was empty
    std::copy(left_record_.begin(), left_record_.end(), buffer);
  return true;
}

void TEngineDataSet::DoOnNewRecord() {
  // A new record has no old values, unless it is a copy: then the copied ones count as old.
  std::fill(old_record_.begin(), old_record_.end(), std::uint8_t{0});
  if (copy_on_append_ && !IsEmpty()) {
    // Brings the cursor to the record the user was at, as that is the one that gets cloned.
    UpdateCursorPos();
    handle_->CheckResult(handle_->CloneCurrentRecord(Data(ActiveBuffer())));
    std::copy_n(Data(ActiveBuffer()), record_size_, old_record_.begin());
  }
  // Comes after the cloning, so that values set by the program's handler are not overwritten by
  // the copy.
  inherited::DoOnNewRecord();
}

// While a key is being set there is no record to store; Post keeps the key and Cancel drops it.
void TEngineDataSet::Post() { State() == dsSetKey ? PostKeyBuffer(true) : inherited::Post(); }

void TEngineDataSet::Cancel() { State() == dsSetKey ? PostKeyBuffer(false) : inherited::Cancel(); }
