/*
 * Reads, writes, truncates and measures BLOBs that are open in a record buffer. Each of these
 * calls first checks the field, then uses the handle stored in the record to find the contents,
 * and only then looks at offsets and lengths. Writing and truncating also update the field's null
 * byte, so the record agrees with the contents.
 */
#include <algorithm>
#include <cstring>
#include <limits>

#include "db/cursor/blob_field.h"
#include "db/cursor/data_cursor.h"

// The contents of open BLOBs, which lie in memory.

const TFieldDesc* TDataCursor::GetBlobField(int field_no, bool table_fields) const {
  // The flag decides whether the number counts among the table's fields or the cursor's own.
  // Computed BLOBs yield null, which callers report as ENGINE_NOTABLOB.
  const TFieldDesc& desc = table_fields ? GetTableFieldDesc(field_no) : GetFieldDesc(field_no);
  return desc.IsBlob() && !desc.Computed ? &desc : nullptr;
}

EngineErrorCode TDataCursor::GetBlob(int field_no, std::uint8_t* record, int offset, int count, void* data, int& read,
                                     bool table_fields) {
  read = 0;
  const TFieldDesc* desc = GetBlobField(field_no, table_fields);
  if (!desc) return ENGINE_NOTABLOB;
  TBlobContents* blob = FindBlob(BlobOf(*desc, record));
  if (!blob) return ENGINE_INVALIDBLOBHANDLE;
  if (offset < 0 || count < 0) return ENGINE_INVALIDBLOBOFFSET;
  const std::string& contents = blob->Data;
  // copy() throws for a start beyond the end, hence the clamp. With 10 bytes stored, offset 8 and
  // count 5 read 2 bytes and return ENGINE_ENDOFBLOB; offset 20 reads none.
  const auto at = std::min(static_cast<std::size_t>(offset), contents.size());
  read = static_cast<int>(contents.copy(static_cast<char*>(data), static_cast<std::size_t>(count), at));
  return read < count ? ENGINE_ENDOFBLOB : ENGINE_NONE;
}

EngineErrorCode TDataCursor::PutBlob(int field_no, std::uint8_t* record, int offset, int count, const void* data,
                                     bool table_fields) {
  const TFieldDesc* desc = GetBlobField(field_no, table_fields);
  if (!desc) return ENGINE_NOTABLOB;
  TBlobContents* blob = FindBlob(BlobOf(*desc, record));
  if (!blob) return ENGINE_INVALIDBLOBHANDLE;
  if (offset < 0 || count < 0) return ENGINE_INVALIDBLOBOFFSET;
  // Written as a subtraction because offset + count could overflow; past this check the sum fits
  // an int.
  if (count > std::numeric_limits<int>::max() - offset) return ENGINE_INVALIDBLOBLEN;
  if (offset + count > blob->GetSize()) {
    // Streams write piece by piece: room for more, so that a long BLOB is not copied again and again.
    const auto size = static_cast<std::size_t>(offset) + static_cast<std::size_t>(count);
    if (size > blob->Data.capacity()) blob->Data.reserve(std::max(size, blob->Data.capacity() * 2));
    // The size is set to offset so that the append lands exactly there. Any old tail is wholly
    // replaced: 10 bytes, written at 8 with 5 more, are cut to 8 and grow to 13.
    blob->SetSize(offset);
    blob->Data.append(static_cast<const char*>(data), static_cast<std::size_t>(count));
    blob->Modified = true;
  } else if (count > 0) {
    // The piece lies within the present contents, so the size stays. A count of zero changes
    // nothing and leaves Modified alone.
    std::memcpy(&blob->Data[static_cast<std::size_t>(offset)], data, static_cast<std::size_t>(count));
    blob->Modified = true;
  }
  // An empty BLOB counts as null.
  record[desc->Offset] = blob->GetSize() > 0;
  return ENGINE_NONE;
}

EngineErrorCode TDataCursor::TruncateBlob(int field_no, std::uint8_t* record, int length, bool table_fields) {
  const TFieldDesc* desc = GetBlobField(field_no, table_fields);
  if (!desc) return ENGINE_NOTABLOB;
  TBlobContents* blob = FindBlob(BlobOf(*desc, record));
  if (!blob) return ENGINE_INVALIDBLOBHANDLE;
  if (length < 0) return ENGINE_INVALIDBLOBLEN;
  blob->SetSize(length);
  record[desc->Offset] = length > 0;
  return ENGINE_NONE;
}

EngineErrorCode TDataCursor::GetBlobSize(int field_no, std::uint8_t* record, int& size, bool table_fields) {
  size = 0;
  const TFieldDesc* desc = GetBlobField(field_no, table_fields);
  if (!desc) return ENGINE_NOTABLOB;
  TBlobContents* blob = FindBlob(BlobOf(*desc, record));
  if (!blob) return ENGINE_INVALIDBLOBHANDLE;
  size = blob->GetSize();
  return ENGINE_NONE;
}

// Usually each further opening adds one to the count. A write opening with a different
// FreeWithRecord imposes its own value, and counts only if that is true: from true to false, a
// count of 1 stays 1; from false to true, it becomes 2. The assignment inside the condition is
// intended.
void TDataCursor::OpenAgain(TBlobContents& blob, const TBlobOpen& how) {
  if (!how.Write || blob.FreeWithRecord == how.FreeWithRecord)
    ++blob.OpenCount;
  else if ((blob.FreeWithRecord = how.FreeWithRecord))
    ++blob.OpenCount;
}
