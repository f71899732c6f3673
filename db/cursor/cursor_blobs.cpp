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
  const TBlobHandle* found = FindHandle(handle);
  return found ? found->Blob.get() : nullptr;
}

// Opens the BLOB in a field of a record, and puts the handle into the field. With `empty` the BLOB gets new contents.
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

  do {  // after the lowest number they begin anew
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
    // A record that was read before a rollback may name blocks that now belong to another BLOB.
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
        // The stored record names the same BLOB. So nobody has changed it, and its blocks are damaged.
        if (known && error.ErrorCode == ENGINE_KEYORRECDELETED) Raise(ENGINE_MEMOCORRUPT);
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

// Prepares the BLOBs of a new record: those that belong to another record are copied.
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

// Copies a BLOB of the current record into the buffer of a new one.
void TLocalCursor::CopyBlob(const TFieldDesc& desc, std::uint8_t* buffer) {
  std::pmr::monotonic_buffer_resource memory;
  const std::string_view contents = ReadBlobContents(desc, record_.data(), memory);
  TBlobBuffer& copy = *AddHandle(desc, buffer).Blob;
  copy.FreeWithRecord = copy.Modified = true;
  copy.Data = contents;
  buffer[desc.Offset] = !contents.empty();
}

// Prepares the BLOBs of a changed record: those that are not open stay as they are stored, and those that were made
// null are opened to be deleted.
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

// An exclusive table and one in a transaction keep the blocks that a failed operation has changed, so it must be able
// to put them back. ReplaceData notes what the blocks held. A BLOB that needs other blocks gets a new chain beside the
// old one, which StoreBlobFieldValues frees when nothing can fail any more.
bool TLocalCursor::SaveBlobs() {
  bool any = false;
  for (TBlobHandle& handle : blobs_) {
    if (!handle.Saving) continue;
    if (!std::exchange(any, true)) replacing_blobs_ = true, table_->Blob().ForgetReplaced();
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
    } catch (const EEngineError&) {  // the blocks of a damaged chain stay unused until a repair
    }
  });
}

// With `saved` the handles describe what is stored now. Without, the blocks are put back, and the handles can be saved
// again.
void TLocalCursor::EndSavingBlobs(bool saved) {
  const bool replacing = std::exchange(replacing_blobs_, false);
  try {
    if (!saved && replacing) table_->Blob().PutBack(*this);
  } catch (const EEngineError&) {  // a file that cannot be read is left as it is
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

// Closes the BLOBs of a record that was posted, but for those without FreeWithRecord: a stream still has them.
void TLocalCursor::ReleaseRecordBlobs(std::uint8_t* buffer) {
  if (blobs_.empty()) return;
  ForEachBlobField([&](const TFieldDesc& desc) {
    const TBlobHandle* handle = FindHandle(desc, buffer);
    if (handle && handle->Blob->FreeWithRecord)
      PutBlobField(desc, buffer, handle->Block != 0, handle->Block, handle->ChangeNo);
  });
  FreeAllBlobs(false);
}
