#include "db/session/blob_stream.h"

#include <algorithm>
#include <limits>

#include "db/session/engine_dataset.h"

TEngineBlobStream::TEngineBlobStream(TEngineDataSet& dataset, TBlobField& field, TBlobStreamMode mode)
    : dataset_(&dataset), field_(&field), opening_(dataset.opening_), edit_(dataset.edit_), field_no_(field.FieldNo()) {
  if (!dataset.handle_) return;
  record_ = dataset.StateBuffer();
  if (!record_) return;
  if (mode != bmRead) {
    if (field.ReadOnly()) DatabaseErrorFmt("Field %s cannot be modified.", field.DisplayName());
    if (dataset.State() != dsEdit && dataset.State() != dsInsert) DatabaseError("Table is not in edit or insert mode.");
  }
  if (mode == bmRead && !dataset.HasOpenBlob(field_no_, record_)) {
    OpenToRead();
    return;
  }
  if (mode == bmWrite && dataset.HasOpenBlob(field_no_, record_)) {
    int size = 0, read = 0;
    dataset.handle_->GetBlobSize(field_no_, record_, size);
    before_.emplace(static_cast<std::size_t>(size), '\0');
    dataset.handle_->GetBlob(field_no_, record_, 0, size, before_->data(), read);
  }
  if (!KeepsHandle()) {
    int size = 0;
    CheckResult(dataset.OpenBlob(field_no_, mode, record_, size));
  }
  opened_ = true;
  if (mode == bmWrite) Truncate();
  emptied_ = mode == bmWrite;
}

void TEngineBlobStream::OpenToRead() {
  int size = 0;
  const EngineErrorCode code = dataset_->OpenBlobToRead(field_no_, copy_, size);
  if (copy_.empty()) return;
  CheckResult(code);
  record_ = copy_.data();
  if (dataset_->State() == dsBrowse) bookmark_ = dataset_->GetBookmarkData(dataset_->ActiveBuffer());
  opened_ = true;
}

// Whether the field has been written to: its contents then stay open until the record is posted or cancelled.
bool TEngineBlobStream::KeepsHandle() const {
  const TDataSetState state = dataset_->State();
  return state != dsFilter && state != dsOldValue && field_->Modified();
}

TEngineBlobStream::~TEngineBlobStream() {
  const auto free = [&] { dataset_->handle_->FreeBlob(field_no_, record_); };
  if (!copy_.empty()) {
    if (opened_ && HasCursor()) Quietly(free);  // the link to a server may be down
    return;
  }
  if (!IsOpen()) return;
  if (modified_) field_->SetModified(true);
  if (!KeepsHandle()) Quietly(free);
  if (modified_) Reported([&] { dataset_->DataEvent(deFieldChange, field_.Get()); });
}

// Whether the dataset still has the cursor that opened the BLOB.
bool TEngineBlobStream::HasCursor() const { return dataset_ && dataset_->handle_ && opening_ == dataset_->opening_; }

bool TEngineBlobStream::IsOpen() const {
  if (!opened_ || !field_ || !HasCursor() || edit_ != dataset_->edit_) return false;
  const TRecordBuffer active = bookmark_.empty() ? nullptr : dataset_->ActiveBuffer();
  return bookmark_.empty() || (active && dataset_->GetBookmarkData(active) == bookmark_);
}

void TEngineBlobStream::CheckResult(EngineErrorCode code) const {
  dataset_->handle_->CheckFieldResult(code, field_->FieldName());
}

int TEngineBlobStream::Read(void* buffer, int count) {
  if (!IsOpen()) return 0;
  int read = 0;
  const EngineErrorCode code = dataset_->handle_->GetBlob(field_no_, record_, position_, count, buffer, read);
  if (code != ENGINE_ENDOFBLOB && code != ENGINE_INVALIDBLOBOFFSET) CheckResult(code);
  position_ += read;
  return read;
}

int TEngineBlobStream::Write(const void* buffer, int count) {
  if (!IsOpen()) return 0;
  const EngineErrorCode code = dataset_->handle_->PutBlob(field_no_, record_, position_, count, buffer);
  if (code != ENGINE_NONE && emptied_) PutBack();
  CheckResult(code);
  position_ += count;
  SetModified();
  return count;
}

// The engine has refused what was to replace the contents, so the field gets them back. Contents that were not opened
// before this stream are still in the table: it is enough to free the BLOB.
void TEngineBlobStream::PutBack() {
  TDataCursor& cursor = *dataset_->handle_;
  cursor.TruncateBlob(field_no_, record_, 0);
  if (before_) cursor.PutBlob(field_no_, record_, 0, static_cast<int>(before_->size()), before_->data());
  if (before_) return;
  cursor.FreeBlob(field_no_, record_);
  opened_ = modified_ = false;
}

std::int64_t TEngineBlobStream::Seek(std::int64_t offset, TSeekOrigin origin) {
  const std::int64_t from = origin == soBeginning ? 0 : origin == soCurrent ? position_ : GetBlobSize();
  position_ = static_cast<int>(std::clamp<std::int64_t>(from + offset, 0, std::numeric_limits<int>::max()));
  return position_;
}

void TEngineBlobStream::SetSize(std::int64_t size) {
  Seek(size, soBeginning);
  Truncate();
}

void TEngineBlobStream::Truncate() {
  if (!IsOpen()) return;
  CheckResult(dataset_->handle_->TruncateBlob(field_no_, record_, position_));
  SetModified();
}

// The dataset is modified, too: a move posts only a modified record, and cancels any other edit.
void TEngineBlobStream::SetModified() {
  modified_ = true;
  dataset_->SetModified(true);
}

int TEngineBlobStream::GetBlobSize() {
  int size = 0;
  if (IsOpen()) CheckResult(dataset_->handle_->GetBlobSize(field_no_, record_, size));
  return size;
}
