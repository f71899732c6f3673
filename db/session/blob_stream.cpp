#include "db/session/blob_stream.h"

#include <algorithm>
#include <limits>

#include "db/session/engine_dataset.h"

TEngineBlobStream::TEngineBlobStream(TEngineDataSet& dataset, TBlobField& field, TBlobStreamMode mode)
    : dataset_(&dataset), field_(&field), field_no_(field.FieldNo()) {
  if (!dataset.handle_) return;
  record_ = dataset.StateBuffer();
  if (!record_) return;
  if (mode != bmRead) {
    if (field.ReadOnly()) DatabaseErrorFmt("Field %s cannot be modified.", field.DisplayName());
    if (dataset.State() != dsEdit && dataset.State() != dsInsert) DatabaseError("Table is not in edit or insert mode.");
  }
  if (!KeepsHandle()) {
    int size = 0;
    const EngineErrorCode code = dataset.OpenBlob(field_no_, mode, record_, size);
    if (!record_) return;  // read anew, there was none any more
    CheckResult(code);
  }
  opened_ = true;
  if (mode == bmWrite) Truncate();
}

// The field has been written to: its contents are open until the record is posted or cancelled.
bool TEngineBlobStream::KeepsHandle() const {
  const TDataSetState state = dataset_->State();
  return state != dsFilter && state != dsOldValue && field_->Modified();
}

TEngineBlobStream::~TEngineBlobStream() {
  if (!IsOpen()) return;
  if (modified_) field_->SetModified(true);
  if (!KeepsHandle()) Quietly([&] { dataset_->handle_->FreeBlob(field_no_, record_); });  // a link may be down
  if (modified_) Reported([&] { dataset_->DataEvent(deFieldChange, field_.Get()); });
}

// Not any more when the dataset has been closed meanwhile.
bool TEngineBlobStream::IsOpen() const { return opened_ && dataset_ && field_ && dataset_->handle_; }

void TEngineBlobStream::CheckResult(std::uint16_t code) const {
  dataset_->handle_->CheckFieldResult(static_cast<EngineErrorCode>(code), field_->FieldName());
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
  CheckResult(dataset_->handle_->PutBlob(field_no_, record_, position_, count, buffer));
  position_ += count;
  modified_ = true;
  return count;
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
  modified_ = true;
}

int TEngineBlobStream::GetBlobSize() {
  int size = 0;
  if (IsOpen()) CheckResult(dataset_->handle_->GetBlobSize(field_no_, record_, size));
  return size;
}
