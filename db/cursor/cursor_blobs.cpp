#include <algorithm>
#include <cstring>
#include <limits>

#include "db/cursor/blob_field.h"
#include "db/cursor/local_cursor.h"

// --- Handles -------------------------------------------------------------------------------------------------------

TLocalCursor::TBlobHandle* TLocalCursor::FindHandle(std::int32_t handle) {
  if (handle >= 0) return nullptr;
  const auto found = std::find_if(blobs_.begin(), blobs_.end(), [&](const auto& h) { return h.Handle == handle; });
  return found == blobs_.end() ? nullptr : &*found;
}

TLocalCursor::TBlobHandle* TLocalCursor::FindHandle(const TFieldDesc& desc, const std::uint8_t* record) {
  return FindHandle(BlobOf(desc, record));
}

TBlobBuffer* TLocalCursor::FindBlob(std::int32_t handle) {
  for (const TBlobHandle& blob : blobs_)
    if (blob.Handle == handle) return blob.Blob.get();
  return nullptr;
}

// Opens the BLOB that the record refers to, perhaps for new contents, and puts the handle into it.
TLocalCursor::TBlobHandle& TLocalCursor::AddHandle(const TFieldDesc& desc, std::uint8_t* record, bool empty) {
  TBlobHandle handle;
  handle.Block = BlobOf(desc, record);
  handle.ChangeNo = ChangeOf(desc, record);
  handle.Blob = std::make_unique<TBlobBuffer>(table_->Blob(), *this);
  TBlobBuffer& blob = *handle.Blob;
  blob.FirstBlock = handle.Block;
  blob.ChangeNo = handle.ChangeNo;
  const bool words = desc.IsMemo() && GetIndexDesc(TextIndex).FieldNumbers[0] != 0;
  if (handle.Block != 0 && (words || !empty)) Attempt([&] { blob.ReadData(); });
  if (words) blob.SaveOldData();
  if (empty) {
    blob.Data.clear();
    blob.Modified = handle.Block != 0;
  }
  blob.OpenCount = 1;

  do {  // numbers begin anew after the last one
    last_blob_handle_ = last_blob_handle_ == std::numeric_limits<std::int32_t>::min() ? -1 : last_blob_handle_ - 1;
  } while (FindBlob(last_blob_handle_));
  handle.Handle = last_blob_handle_;
  PutBlobField(desc, record, blob.GetSize() > 0, handle.Handle, handle.ChangeNo);
  return blobs_.emplace_back(std::move(handle));
}

EngineErrorCode TLocalCursor::OpenBlob(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size) {
  const TFieldDesc* desc = GetBlobField(field_no, how.TableFields);
  if (!desc) return ENGINE_NOTABLOB;
  const TReading reading(*this);
  TBlobHandle* handle = FindHandle(*desc, record);
  if (handle) {
    if (how.Empty) TruncateBlob(field_no, record, 0, how.TableFields);
    OpenAgain(*handle->Blob, how);
  } else {
    if (BlobOf(*desc, record) < 0) return ENGINE_INVALIDBLOBOFFSET;
    if (blobs_.size() >= MaxOpenBlobs) return ENGINE_OPENBLOBLIMIT;
    // After a rollback the numbers in an old record may be those of another one's BLOB.
    const auto is_stored = [&] {
      const int number = record::Link(record);
      if (number < 1 || number > GetPhysicalRecordCount()) return false;
      const TRecordPin stored = ReadRecord(number);
      return BlobOf(*desc, stored->Data()) == BlobOf(*desc, record) &&
             ChangeOf(*desc, stored->Data()) == ChangeOf(*desc, record);
    };
    Attempt([&] {
      const bool known = !how.Empty && BlobOf(*desc, record) != 0;
      if (known && !is_stored()) Raise(ENGINE_KEYORRECDELETED);
      try {
        handle = &AddHandle(*desc, record, how.Empty);
      } catch (const EEngineError& error) {
        if (known && error.ErrorCode == ENGINE_KEYORRECDELETED) Raise(ENGINE_MEMOCORRUPT);  // nobody has changed it
        throw;
      }
    });
    handle->Blob->FreeWithRecord = how.FreeWithRecord;
  }
  size = handle->Blob->GetSize();
  return ENGINE_NONE;
}

EngineErrorCode TLocalCursor::FreeBlob(int field_no, std::uint8_t* record, bool table_fields) {
  const TFieldDesc* desc = GetBlobField(field_no, table_fields);
  return desc ? FreeHandle(*desc, record) : ENGINE_NOTABLOB;
}

EngineErrorCode TLocalCursor::FreeHandle(const TFieldDesc& desc, std::uint8_t* record) {
  const TBlobHandle* handle = FindHandle(desc, record);
  if (!handle) return ENGINE_INVALIDBLOBHANDLE;
  if (--handle->Blob->OpenCount > 0) return ENGINE_NONE;
  PutBlobField(desc, record, handle->Block != 0, handle->Block, handle->ChangeNo);
  blobs_.erase(blobs_.begin() + (handle - blobs_.data()));
  return ENGINE_NONE;
}

void TLocalCursor::FreeAllBlobs(bool all) {
  std::erase_if(blobs_, [&](const TBlobHandle& handle) { return all || handle.Blob->FreeWithRecord; });
}

// --- Records -------------------------------------------------------------------------------------------------------

template <class TUse>
void TLocalCursor::ForEachBlobField(const TUse& use) const {
  if (!table_->HasBlobs()) return;
  for (int i = 1; i <= table_->Data().GetFieldCount(); ++i)
    if (const TFieldDesc& desc = table_->Data().GetFieldDesc(i); desc.IsBlob()) use(desc);
}

void TLocalCursor::FreeRecordBlobs(std::uint8_t* record) {
  ForEachBlobField([&](const TFieldDesc& desc) { FreeHandle(desc, record); });
}

std::string_view TLocalCursor::ReadBlobContents(const TFieldDesc& desc, const std::uint8_t* record,
                                                std::pmr::memory_resource& memory) {
  if (const TBlobHandle* handle = FindHandle(desc, record)) return handle->Blob->Data;
  if (BlobOf(desc, record) == 0) return {};
  const TReading reading(*this);
  TBlobBuffer blob(table_->Blob(), *this);
  blob.FirstBlock = BlobOf(desc, record);
  blob.ChangeNo = ChangeOf(desc, record);
  Attempt([&] { blob.ReadData(); });
  auto* copy = static_cast<char*>(memory.allocate(blob.Data.size() + 1, 1));
  return {copy, blob.Data.copy(copy, blob.Data.size())};
}

void TLocalCursor::ClearRecordBlobs(std::uint8_t* record) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    TBlobHandle* handle = FindHandle(desc, record);
    if (!handle) {
      if (BlobOf(desc, record) == 0) return;
      const TReading reading(*this);
      handle = &AddHandle(desc, record, true);
      handle->Blob->FreeWithRecord = true;
    }
    handle->Blob->SetSize(0);
    record[desc.Offset] = 0;
  });
}

// For a new record: BLOBs that belong to another one are copied.
void TLocalCursor::OwnBlobs(std::uint8_t* buffer) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    if (BlobOf(desc, buffer) == 0) return;
    TBlobHandle* handle = FindHandle(desc, buffer);
    if (!handle) {
      if (BlobOf(desc, buffer) < 0) Raise(ENGINE_INVALIDBLOBOFFSET, desc.Name);
      handle = &AddHandle(desc, buffer);
      handle->Blob->FreeWithRecord = true;
    }
    if (handle->Block != 0) handle->Blob->Modified = true;
    handle->Block = handle->Blob->FirstBlock = 0;
  });
}

// The current record's, into a buffer of a new one.
void TLocalCursor::CopyBlob(const TFieldDesc& desc, std::uint8_t* buffer) {
  std::pmr::monotonic_buffer_resource memory;
  const std::string_view contents = ReadBlobContents(desc, record_.data(), memory);
  TBlobBuffer& copy = *AddHandle(desc, buffer).Blob;
  copy.FreeWithRecord = copy.Modified = true;
  copy.Data = contents;
  buffer[desc.Offset] = !contents.empty();
}

// For a changed record: BLOBs that are not open in it stay as they are stored, and those that were made null go.
void TLocalCursor::KeepBlobs(std::uint8_t* buffer, const std::uint8_t* stored) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    const std::int32_t blob = BlobOf(desc, buffer);
    if (blob < 0) {
      if (!FindHandle(blob)) Raise(ENGINE_INVALIDBLOBOFFSET, desc.Name);
      return;
    }
    std::memcpy(buffer + desc.Offset, stored + desc.Offset, BlobFieldSize);
    if (blob != 0 || BlobOf(desc, stored) == 0) return;
    AddHandle(desc, buffer, true).Blob->FreeWithRecord = true;
    buffer[desc.Offset] = 0;
  });
}

// --- Saving --------------------------------------------------------------------------------------------------------

void TLocalCursor::StampModifiedBlobs(const std::uint8_t* record) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    TBlobHandle* handle = FindHandle(desc, record);
    if (!handle || !handle->Blob->Modified) return;
    handle->Blob->ChangeNo = table_->Data().NextBlobChangeNo();
    handle->Saving = true;
  });
}

// Where nobody drops what a failed operation has written, what is replaced can be put back; or a new chain is written
// beside the old one, which goes when nothing can fail any more.
bool TLocalCursor::SaveBlobs() {
  bool any = false;
  for (TBlobHandle& handle : blobs_) {
    if (!handle.Saving) continue;
    if (!std::exchange(any, true)) replaced_blobs_ = table_->Blob().BeginReplacing();
    TBlobBuffer& blob = *handle.Blob;
    if (blob.ReplaceData(handle.ChangeNo)) continue;
    if (noting_key_changes_) {
      const TBlobHeader& header = table_->Blob().GetHeader();
      handle.FirstNewBlock = header.FirstFreeBlock > 0 ? header.FirstFreeBlock : header.NextBlockNo;
      blob.FirstBlock = 0;
    }
    blob.WriteData();
  }
  return any;
}

void TLocalCursor::StoreBlobFieldValues(std::uint8_t* record) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    TBlobHandle* handle = FindHandle(desc, record);
    if (!handle) return;
    const TBlobBuffer& blob = *handle->Blob;
    PutBlobField(desc, record, blob.FirstBlock != 0, blob.FirstBlock, blob.ChangeNo);
    if (handle->FirstNewBlock == 0) return;
    handle->FirstNewBlock = 0;
    try {
      std::int32_t replaced = handle->Block;
      table_->Blob().FreeChain(*this, replaced, false, handle->ChangeNo);
    } catch (const EEngineError&) {  // a damaged chain: its blocks stay unused until a repair
    }
  });
}

// `saved`: the file has what the handles say. Otherwise they are as before, and can be saved again.
void TLocalCursor::EndSavingBlobs(bool saved) {
  const std::int64_t replaced = std::exchange(replaced_blobs_, -1);
  try {
    if (!saved && replaced >= 0) table_->Blob().PutBack(*this, replaced);
  } catch (const EEngineError&) {  // the file can't be read
  }
  for (TBlobHandle& handle : blobs_) {
    if (!std::exchange(handle.Saving, false)) continue;
    TBlobBuffer& blob = *handle.Blob;
    std::int32_t first = std::exchange(handle.FirstNewBlock, 0);
    if (saved) {
      handle.Block = blob.FirstBlock;
      handle.ChangeNo = blob.ChangeNo;
      continue;
    }
    try {
      if (first != 0) table_->Blob().FreeChain(*this, first, false, blob.ChangeNo);
    } catch (const EEngineError&) {  // nothing had been written
    }
    blob.FirstBlock = handle.Block;
    blob.ChangeNo = handle.ChangeNo;
    blob.Modified = true;
  }
}

// Closes the BLOBs of a record that was posted. Handles that a stream still has stay in the buffer.
void TLocalCursor::ReleaseRecordBlobs(std::uint8_t* buffer) {
  if (blobs_.empty()) return;
  ForEachBlobField([&](const TFieldDesc& desc) {
    const TBlobHandle* handle = FindHandle(desc, buffer);
    if (handle && handle->Blob->FreeWithRecord)
      PutBlobField(desc, buffer, handle->Block != 0, handle->Block, handle->ChangeNo);
  });
  FreeAllBlobs(false);
}
