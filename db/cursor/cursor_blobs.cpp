#include "db/cursor/blob_field.h"
#include "db/cursor/local_cursor.h"

EngineErrorCode TLocalCursor::OpenBlob(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size) {
  const TFieldDesc* desc = GetBlobField(field_no, how.TableFields);
  if (!desc) return ENGINE_NOTABLOB;
  std::optional<TReading> reading;  // new contents outlast a disk that was taken away
  if (!how.Empty) reading.emplace(*this);
  TBlobBuffer* blob = blobs_.Find(*desc, record);
  if (blob) {
    if (how.Empty) TruncateBlob(field_no, record, 0, how.TableFields);
    OpenAgain(*blob, how);
  } else {
    if (BlobOf(*desc, record) < 0) return ENGINE_INVALIDBLOBOFFSET;
    if (blobs_.GetCount() >= MaxOpenBlobs) return ENGINE_OPENBLOBLIMIT;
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
        blob = &blobs_.Open(*desc, record, how.Empty);
      } catch (const EEngineError& error) {
        // The stored record names the same BLOB. So nobody has changed it, and its blocks are damaged.
        if (known && error.ErrorCode == ENGINE_KEYORRECDELETED) Raise(ENGINE_MEMOCORRUPT);
        throw;
      }
    });
    blob->FreeWithRecord = how.FreeWithRecord;
  }
  size = blob->GetSize();
  return ENGINE_NONE;
}

EngineErrorCode TLocalCursor::FreeBlob(int field_no, std::uint8_t* record, bool table_fields) {
  const TFieldDesc* desc = GetBlobField(field_no, table_fields);
  return desc ? blobs_.Free(*desc, record) : ENGINE_NOTABLOB;
}

std::string_view TLocalCursor::ReadBlobContents(const TFieldDesc& desc, const std::uint8_t* record,
                                                std::pmr::memory_resource& memory) {
  if (const TBlobBuffer* open = blobs_.Find(desc, record)) return open->Data;
  if (BlobOf(desc, record) == 0) return {};
  const TReading reading(*this);
  TBlobBuffer blob(table_->Blob(), *this);
  blob.FirstBlock = BlobOf(desc, record);
  blob.ChangeNo = ChangeOf(desc, record);
  Attempt([&] { blob.ReadData(); });
  auto* copy = static_cast<char*>(memory.allocate(blob.Data.size() + 1, 1));
  return {copy, blob.Data.copy(copy, blob.Data.size())};
}

// Copies a BLOB of the current record into the buffer of a new one.
void TLocalCursor::CopyBlob(const TFieldDesc& desc, std::uint8_t* buffer) {
  std::pmr::monotonic_buffer_resource memory;
  const std::string_view contents = ReadBlobContents(desc, record_.data(), memory);
  TBlobBuffer& copy = blobs_.Open(desc, buffer);
  copy.FreeWithRecord = copy.Modified = true;
  copy.Data = contents;
  buffer[desc.Offset] = !contents.empty();
}
