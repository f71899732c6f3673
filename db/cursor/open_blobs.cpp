/*
 * Holds the contents of BLOB fields in memory while a record buffer is in use, and carries them to
 * and from the BLOB file. Opening replaces the block number in the field with a negative handle,
 * and freeing puts the number back, so the sign tells which of the two a field holds. To save, the
 * buffer is first prepared, then its modified BLOBs are stamped, written and entered in the
 * record. During this the Block and ChangeNo of an entry go on describing the stored BLOB, while
 * its buffer already has the new values. EndSavingBlobs makes the two agree again, in one
 * direction or the other.
 */
#include "db/cursor/open_blobs.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <utility>

#include "db/cursor/blob_field.h"
#include "db/cursor/local_cursor.h"

TOpenBlobs::TOpenBlob* TOpenBlobs::FindOpen(std::int32_t handle) {
  if (handle >= 0) return nullptr;
  const auto found =
      std::find_if(blobs_.begin(), blobs_.end(), [&](const auto& open) { return open.Handle == handle; });
  // Points into the vector, so it holds only until the next Open or erasure.
  return found == blobs_.end() ? nullptr : &*found;
}

TOpenBlobs::TOpenBlob* TOpenBlobs::FindOpen(const TFieldDesc& desc, const std::uint8_t* record) {
  return FindOpen(BlobOf(desc, record));
}

TBlobBuffer* TOpenBlobs::Find(std::int32_t handle) {
  const TOpenBlob* open = FindOpen(handle);
  return open ? open->Blob.get() : nullptr;
}

TBlobBuffer* TOpenBlobs::Find(const TFieldDesc& desc, const std::uint8_t* record) { return Find(BlobOf(desc, record)); }

template <class TUse>
void TOpenBlobs::ForEachBlobField(const TUse& use) const {
  TDataTable& table = cursor_.Table();
  if (!table.HasBlobs()) return;
  for (int i = 1; i <= table.Data().GetFieldCount(); ++i)
    if (const TFieldDesc& desc = table.Data().GetFieldDesc(i); desc.IsBlob()) use(desc);
}

// --- Opening and closing -------------------------------------------------------------------------------------------

TBlobBuffer& TOpenBlobs::Open(const TFieldDesc& desc, std::uint8_t* record, bool empty) {
  TOpenBlob open;
  open.Block = BlobOf(desc, record);
  open.ChangeNo = ChangeOf(desc, record);
  open.Blob = std::make_unique<TBlobBuffer>(cursor_.Table().Blob(), cursor_);
  // The buffer is on the heap, so this reference stays good when the entry moves into blobs_ and
  // when the vector grows.
  TBlobBuffer& blob = *open.Blob;
  blob.FirstBlock = open.Block;
  blob.ChangeNo = open.ChangeNo;
  // When the text index has fields, the old contents of a memo are read even if they are to be
  // dropped at once: SaveOldData needs them before they are cleared.
  const bool words = desc.IsMemo() && cursor_.GetIndexDesc(TextIndex).FieldNumbers[0] != 0;
  // Field and blobs_ are changed only further down, so an exception from here leaves both as they
  // were.
  if (open.Block != 0 && (words || !empty)) {
    const TLocalCursor::TReading reading(cursor_);
    cursor_.Attempt([&] { blob.ReadData(); });
  }
  if (words) blob.SaveOldData();
  if (empty) {
    blob.Data.clear();
    // Emptying a stored BLOB is a change that must be saved. Without a stored one there is nothing
    // to replace.
    blob.Modified = open.Block != 0;
  }
  blob.OpenCount = 1;

  // Handles run -1, -2, -3. After the wrap an early one may still be open, hence the search.
  do {  // after the lowest number they begin anew
    last_handle_ = last_handle_ == std::numeric_limits<std::int32_t>::min() ? -1 : last_handle_ - 1;
  } while (Find(last_handle_));
  open.Handle = last_handle_;
  PutBlobField(desc, record, blob.GetSize() > 0, open.Handle, open.ChangeNo);
  blobs_.push_back(std::move(open));
  return blob;
}

EngineErrorCode TOpenBlobs::Free(const TFieldDesc& desc, std::uint8_t* record) {
  const TOpenBlob* open = FindOpen(desc, record);
  if (!open) return ENGINE_INVALIDBLOBHANDLE;
  // With an OpenCount of 2 the first call only lowers it to 1, and the handle stays in the field.
  if (--open->Blob->OpenCount > 0) return ENGINE_NONE;
  PutBlobField(desc, record, open->Block != 0, open->Block, open->ChangeNo);
  blobs_.erase(blobs_.begin() + (open - blobs_.data()));
  return ENGINE_NONE;
}

void TOpenBlobs::FreeRecordBlobs(std::uint8_t* record) {
  // Fields whose BLOB is not open give an error code, which is of no interest here.
  ForEachBlobField([&](const TFieldDesc& desc) { Free(desc, record); });
}

void TOpenBlobs::FreeAllBlobs(bool all) {
  // Record buffers are not touched: a handle that is left in one finds nothing afterwards.
  std::erase_if(blobs_, [&](const TOpenBlob& open) { return all || open.Blob->FreeWithRecord; });
}

void TOpenBlobs::FreeNewest(std::size_t old_count) {
  // Open appends and erasing keeps the order, so the newest are at the end: of 5 with an old_count
  // of 3, the last two go. This counts on no older one having been freed meanwhile.
  if (blobs_.size() > old_count) blobs_.erase(blobs_.begin() + static_cast<std::ptrdiff_t>(old_count), blobs_.end());
}

// --- Records that are to be saved ----------------------------------------------------------------------------------

void TOpenBlobs::OwnBlobs(std::uint8_t* buffer) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    const std::int32_t blob = BlobOf(desc, buffer);
    if (blob == 0) return;
    if (!Find(blob)) {
      // A negative number without an entry is the handle of a BLOB that was closed.
      if (blob < 0) cursor_.Raise(ENGINE_INVALIDBLOBOFFSET, desc.Name);
      Open(desc, buffer).FreeWithRecord = true;
    }
    // Looked up anew, as Open may have moved the entries.
    TOpenBlob& open = *FindOpen(desc, buffer);
    if (open.Block != 0) open.Blob->Modified = true;
    // Without a first block the BLOB no longer refers to the blocks of the other record, which
    // must keep them.
    open.Block = open.Blob->FirstBlock = 0;
  });
}

void TOpenBlobs::KeepBlobs(std::uint8_t* buffer, const std::uint8_t* stored) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    const std::int32_t blob = BlobOf(desc, buffer);
    if (blob < 0) {
      if (!Find(blob)) cursor_.Raise(ENGINE_INVALIDBLOBOFFSET, desc.Name);
      return;
    }
    // Comes before Open, which takes the block and change number from this field. If the buffer
    // has 0 and the stored record 57, the BLOB is opened empty with Block 57 and counts as
    // modified, so that saving replaces it.
    std::memcpy(buffer + desc.Offset, stored + desc.Offset, BlobFieldSize);
    if (blob != 0 || BlobOf(desc, stored) == 0) return;
    Open(desc, buffer, true).FreeWithRecord = true;
    buffer[desc.Offset] = 0;
  });
}

void TOpenBlobs::ClearRecordBlobs(std::uint8_t* record) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    TBlobBuffer* blob = Find(desc, record);
    if (!blob) {
      if (BlobOf(desc, record) == 0) return;
      blob = &Open(desc, record, true);
      blob->FreeWithRecord = true;
    }
    blob->SetSize(0);
    record[desc.Offset] = 0;
  });
}

// --- Saving --------------------------------------------------------------------------------------------------------

void TOpenBlobs::StampModifiedBlobs(const std::uint8_t* record) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    TOpenBlob* open = FindOpen(desc, record);
    if (!open || !open->Blob->Modified) return;
    // Only the buffer gets the new number. ReplaceData and FreeChain are still given the old one
    // for the stored blocks.
    open->Blob->ChangeNo = cursor_.Table().Data().NextBlobChangeNo();
    open->Saving = true;
  });
}

// Where the table keeps the blocks that a failed operation has changed, EndSavingBlobs must be able to put them back.
// ReplaceData notes what the blocks held. A BLOB that needs other blocks gets a new chain beside the old one, which
// StoreBlobFieldValues frees when nothing can fail any more.
bool TOpenBlobs::SaveBlobs() {
  TBlobFile& file = cursor_.Table().Blob();
  bool any = false;
  for (TOpenBlob& open : blobs_) {
    if (!open.Saving) continue;
    // Done once, at the first BLOB, so that the notes cover all BLOBs of this save.
    if (!std::exchange(any, true)) replacing_ = true, file.ForgetReplaced();
    TBlobBuffer& blob = *open.Blob;
    if (blob.ReplaceData(open.ChangeNo)) continue;
    if (cursor_.KeepsFailedChanges()) {
      const TBlobHeader& header = file.GetHeader();
      // The block at which the new chain will begin: 12 if the free list starts there, or
      // NextBlockNo if that list is empty. It is noted before writing, so that a chain whose
      // writing fails halfway can be freed too.
      open.FirstNewBlock = header.FirstFreeBlock > 0 ? header.FirstFreeBlock : header.NextBlockNo;
      blob.FirstBlock = 0;
    }
    blob.WriteData();
  }
  return any;
}

void TOpenBlobs::StoreBlobFieldValues(std::uint8_t* record) {
  ForEachBlobField([&](const TFieldDesc& desc) {
    TOpenBlob* open = FindOpen(desc, record);
    if (!open) return;
    const TBlobBuffer& blob = *open->Blob;
    PutBlobField(desc, record, blob.FirstBlock != 0, blob.FirstBlock, blob.ChangeNo);
    // Cleared before the old chain is freed: the record now names the new chain, and
    // EndSavingBlobs must not free it.
    if (std::exchange(open->FirstNewBlock, 0) == 0) return;
    try {
      std::int32_t replaced = open->Block;
      cursor_.Table().Blob().FreeChain(cursor_, replaced, false, open->ChangeNo);
    } catch (const EEngineError&) {  // the blocks of a damaged chain stay unused until a repair
    }
  });
}

void TOpenBlobs::EndSavingBlobs(bool saved) {
  const bool replacing = std::exchange(replacing_, false);
  TBlobFile& file = cursor_.Table().Blob();
  try {
    if (!saved && replacing) file.PutBack(cursor_);
  } catch (const EEngineError&) {  // a file that cannot be read is left as it is
  }
  for (TOpenBlob& open : blobs_) {
    if (!std::exchange(open.Saving, false)) continue;
    TBlobBuffer& blob = *open.Blob;
    std::int32_t first = std::exchange(open.FirstNewBlock, 0);
    if (saved) {
      open.Block = blob.FirstBlock;
      open.ChangeNo = blob.ChangeNo;
      continue;
    }
    try {
      if (first != 0) file.FreeChain(cursor_, first, false, blob.ChangeNo);
    } catch (const EEngineError&) {  // nothing had been written
    }
    blob.FirstBlock = open.Block;
    blob.ChangeNo = open.ChangeNo;
    // Lets StampModifiedBlobs pick the BLOB up again at the next attempt.
    blob.Modified = true;
  }
}

void TOpenBlobs::ReleaseRecordBlobs(std::uint8_t* buffer) {
  if (blobs_.empty()) return;
  ForEachBlobField([&](const TFieldDesc& desc) {
    const TOpenBlob* open = FindOpen(desc, buffer);
    // The fields must be restored first, since their handles lead nowhere once the entries are
    // gone.
    if (open && open->Blob->FreeWithRecord) PutBlobField(desc, buffer, open->Block != 0, open->Block, open->ChangeNo);
  });
  FreeAllBlobs(false);
}
