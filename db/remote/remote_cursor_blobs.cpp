/*
 * Opens, reads, changes and frees the BLOB fields of a record, and adds changed contents to the
 * request that posts it. A field holds a block number of zero or more until its BLOB is opened and
 * a negative handle from then on, so the sign tells the two states apart. With a newer server the
 * handle leads to an entry in blobs_, and SaveBlobs later sends the modified ones. With an older
 * one the calls are round trips whose replies rewrite the record. What the field held before is
 * kept, in the entry or in replaced_, for the time when the BLOB is freed.
 */
#include <algorithm>
#include <cstring>

#include "db/cursor/blob_field.h"
#include "db/remote/remote_cursor.h"

// A BLOB is opened on the server, and the record buffer then holds the server's handle. Since version 3.11 the contents
// come with the opening and go back with the record. An older server keeps them, and each read and write is a request.

namespace {

constexpr std::uint8_t ReadMode = 1, WriteMode = 2;

}  // namespace

// Callers may pass whatever the field holds: ReadBlob lets only negative handles into the map, so
// a block number or zero gives null. The pointer stays good until that entry is erased, even if
// others are added.
TBlobContents* TRemoteCursor::FindBlob(std::int32_t handle) {
  const auto found = blobs_.find(handle);
  return found == blobs_.end() ? nullptr : &found->second;
}

// The part that the BLOB requests share: cursor, field number and the record with its handle.
// Callers append their own values, in the order in which the server reads them.
TRemoteMessage TRemoteCursor::BlobRequest(RemoteRequestCode code, int field_no, const std::uint8_t* record) const {
  TRemoteMessage request = Request(code);
  PutRecord(request.Put<std::int16_t>(field_no), record);
  return request;
}

TRemoteMessage TRemoteCursor::OpenBlobRequest(int field_no, const std::uint8_t* record, const TBlobOpen& how) const {
  // An older server moves its cursor to the position in this request and reports its state in the
  // reply, which OpenBlobOnServer reads. For a newer one the cursor alone is enough.
  TRemoteMessage request = ServerKeepsBlobs() ? RequestAt(REQUEST_OPENBLOB) : Request(REQUEST_OPENBLOB);
  PutRecord(request.Put<std::int16_t>(field_no), record);
  request.Put<std::uint8_t>(how.Write ? WriteMode : ReadMode);
  return request.PutFlag(how.TableFields).PutFlag(how.FreeWithRecord);
}

// The record is in the reply even when the result is an error, so it has to be read before any
// value that follows. The buffer must have room for record_.size() bytes, which can be more than a
// caller needs.
EngineErrorCode TRemoteCursor::ReadBlobResult(TRemoteMessage& reply, std::uint8_t* record) const {
  const EngineErrorCode result = ReadResult(reply);
  reply.GetBytes(record, record_.size());
  return result;
}

// --- Opening and freeing -------------------------------------------------------------------------------------------

// Reads size and contents of the BLOB that the server has opened in the record.
TRemoteCursor::TRemoteBlob& TRemoteCursor::ReadBlob(TRemoteMessage& reply, const TFieldDesc& desc,
                                                    std::uint8_t* record) {
  const std::int32_t handle = BlobOf(desc, record);
  const auto size = static_cast<std::size_t>(reply.Get<std::int32_t>());
  const std::string_view contents = size == 0 && reply.Remaining() == 0 ? "" : reply.GetParam(size);
  // A handle of zero or more could not be told from a block number later, and FindBlob would then
  // find an entry for a field that was never opened.
  if (handle >= 0) RaiseDamagedReply();
  if (blobs_.size() >= MaxOpenBlobs) Raise(ENGINE_OPENBLOBLIMIT, desc.Name);
  TRemoteBlob& blob = blobs_[handle] = TRemoteBlob();
  blob.Data = contents;
  blob.OpenCount = 1;
  blob.ChangeNo = ChangeOf(desc, record);
  // The first byte of the field says whether it has contents. It follows the size received, so an
  // empty BLOB counts as blank although it is open.
  record[desc.Offset] = size > 0;
  return blob;
}

EngineErrorCode TRemoteCursor::FetchBlob(int field_no, std::uint8_t* record, const TBlobOpen& how) {
  const TFieldDesc desc = *GetBlobField(field_no, how.TableFields);
  const std::int32_t block = BlobOf(desc, record);
  // OpenBlob has found no entry for this field, so a negative number here is a handle that has
  // been forgotten, not a block that could be opened.
  if (block < 0) return ENGINE_INVALIDBLOBOFFSET;
  if (blobs_.size() >= MaxOpenBlobs) return ENGINE_OPENBLOBLIMIT;
  TRemoteMessage reply = SendRequest(OpenBlobRequest(field_no, record, how));
  if (const EngineErrorCode result = ReadResult(reply)) return result;
  // The reply goes into a buffer of its own, and the record is overwritten only at the end. If
  // ReadBlob raises, the caller's record still holds its block number.
  std::vector<std::uint8_t> opened(record_.size());
  reply.GetBytes(opened.data(), opened.size());
  TRemoteBlob& blob = ReadBlob(reply, desc, opened.data());
  blob.FirstBlock = block;
  blob.FreeWithRecord = how.FreeWithRecord;
  std::copy(opened.begin(), opened.end(), record);
  return ENGINE_NONE;
}

EngineErrorCode TRemoteCursor::OpenBlobOnServer(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size) {
  const TFieldDesc desc = *GetBlobField(field_no, how.TableFields);
  const std::int32_t block = BlobOf(desc, record), change_no = ChangeOf(desc, record);
  TRemoteMessage reply = SendRequest(OpenBlobRequest(field_no, record, how));
  const EngineErrorCode result = ReadBlobResult(reply, record);
  // Noted only if the field held a block number. When a BLOB is opened again the field already
  // holds a handle, and storing that would lose the block that FreeBlobOnServer may have to put
  // back.
  if (block >= 0 && result == ENGINE_NONE) replaced_[BlobOf(desc, record)] = {block, change_no};
  size = reply.Get<std::int32_t>();
  // The cast turns a negative size into a huge one, so this single test refuses both kinds of
  // nonsense.
  if (static_cast<std::size_t>(size) > Link().Settings.MostReplySize) RaiseDamagedReply();
  // Records that were read ahead continue from the old place and would be wrong after the move.
  saved_reply_ = TRemoteMessage();  // the server's cursor has gone to the position
  ReadCursorState(reply);
  return result;
}

// There are three ways to open: a request to an older server, one more stream on an entry that
// exists already, or fetching the contents into a new entry. They all set `size`, and emptying
// comes last, as a truncation of the open BLOB; it is skipped if there is nothing to cut off.
EngineErrorCode TRemoteCursor::OpenBlob(int field_no, std::uint8_t* record, const TBlobOpen& how, int& size) {
  const TFieldDesc* desc = GetBlobField(field_no, how.TableFields);
  if (!desc) return ENGINE_NOTABLOB;
  if (ServerKeepsBlobs()) {
    if (const EngineErrorCode result = OpenBlobOnServer(field_no, record, how, size)) return result;
  } else if (TBlobContents* blob = FindBlob(BlobOf(*desc, record))) {
    // The server learns that the BLOB now goes with the record only when it gets contents, so they have to be sent.
    if (how.Write && how.FreeWithRecord && !blob->FreeWithRecord) blob->Modified = true;
    OpenAgain(*blob, how);
    size = blob->GetSize();
  } else {
    if (const EngineErrorCode result = FetchBlob(field_no, record, how)) return result;
    GetBlobSize(field_no, record, size, how.TableFields);
  }
  if (!how.Empty || size == 0) return ENGINE_NONE;
  size = 0;
  return TruncateBlob(field_no, record, 0, how.TableFields);
}

// The reply has the record without the handle. When no reply comes, the field gets back what it held before the BLOB
// was opened.
EngineErrorCode TRemoteCursor::FreeBlobOnServer(const TFieldDesc& desc, std::uint8_t* record,
                                                const TRemoteMessage& request) {
  // The entry is taken out before the request is sent, so none is left behind under this handle,
  // whichever way the request ends.
  const auto replaced = replaced_.extract(BlobOf(desc, record));
  try {
    TRemoteMessage reply = SendRequest(request);
    return ReadBlobResult(reply, record);
  } catch (const EEngineError& error) {
    if (!IsLinkError(error)) throw;
    Link().Release(request);
    if (replaced)
      PutBlobField(desc, record, replaced.mapped().first != 0, replaced.mapped().first, replaced.mapped().second);
    return ENGINE_NONE;
  }
}

EngineErrorCode TRemoteCursor::FreeBlob(int field_no, std::uint8_t* record, bool table_fields) {
  const TFieldDesc* desc = GetBlobField(field_no, table_fields);
  if (!desc) return ENGINE_NOTABLOB;
  if (BlobOf(*desc, record) >= 0) return ENGINE_INVALIDBLOBHANDLE;
  // Built now because it carries the record with the handle in it; further down PutBlobField
  // overwrites that handle.
  const TRemoteMessage request = BlobRequest(REQUEST_FREEBLOB, field_no, record).PutFlag(table_fields).PutFlag(true);
  if (ServerKeepsBlobs()) return FreeBlobOnServer(*desc, record, request);
  const auto found = blobs_.find(BlobOf(*desc, record));
  if (found == blobs_.end()) return ENGINE_INVALIDBLOBHANDLE;
  TRemoteBlob& blob = found->second;
  // Each opening counts. After two, the first call leaves 1 and the handle stays in the record;
  // the second reaches 0, puts the old block back and tells the server.
  if (--blob.OpenCount > 0) return ENGINE_NONE;
  PutBlobField(*desc, record, blob.FirstBlock != 0, blob.FirstBlock, blob.ChangeNo);
  blobs_.erase(found);
  Link().Release(request);
  return ENGINE_NONE;
}

// A BLOB that was opened for the record goes with the record, however many streams have opened it.
void TRemoteCursor::FreeRecordBlobs(std::uint8_t* record) {
  for (int field_no = 1; field_no <= GetTableFieldCount(); ++field_no) {
    const TFieldDesc* desc = GetBlobField(field_no, true);
    if (!desc) continue;
    // With the count set to 1, the one FreeBlob below brings it to 0. Fields without an open BLOB
    // make FreeBlob return an error code, which does not matter here.
    if (TBlobContents* blob = FindBlob(BlobOf(*desc, record)); blob && blob->FreeWithRecord) blob->OpenCount = 1;
    FreeBlob(field_no, record, true);
  }
}

// Clears the client's side only and sends nothing. Handles that records still hold lead nowhere
// afterwards.
void TRemoteCursor::ForgetBlobs(bool all) {
  replaced_.clear();
  std::erase_if(blobs_, [&](const auto& entry) { return all || entry.second.FreeWithRecord; });
}

void TRemoteCursor::FreeAllBlobs(bool all) {
  ForgetBlobs(all);
  Link().Release(Request(REQUEST_FREEALLBLOBS).PutFlag(all));
}

// --- Contents ------------------------------------------------------------------------------------------------------

// Whether contents of that size fit into a reply, beside a record and a few numbers. Larger ones are not stored, since
// nobody could read them.
bool TRemoteCursor::CanTravel(std::int64_t size) const {
  // Reckoned in 64 bits, as is the sum that PutBlob passes: an offset and a count of 2,000,000,000
  // each make 4,000,000,000, which an int cannot hold. With a limit of 1,000,000 and a record of
  // 200 bytes, up to 998,776 bytes fit.
  return size + std::ssize(record_) + 1024 <= static_cast<std::int64_t>(Link().Settings.MostReplySize);
}

EngineErrorCode TRemoteCursor::GetBlob(int field_no, std::uint8_t* record, int offset, int count, void* data, int& read,
                                       bool table_fields) {
  if (!ServerKeepsBlobs()) return TDataCursor::GetBlob(field_no, record, offset, count, data, read, table_fields);
  read = 0;
  if (offset < 0 || count < 0) return ENGINE_INVALIDBLOBOFFSET;
  TRemoteMessage request = BlobRequest(REQUEST_GETBLOB, field_no, record);
  TRemoteMessage reply = SendRequest(request.Put<std::int32_t>(offset).Put<std::int32_t>(count).PutFlag(table_fields));
  const EngineErrorCode result = ReadBlobResult(reply, record);
  const auto size = reply.Get<std::int32_t>();
  // The server may send fewer bytes than asked for, but more would run past the end of the
  // caller's buffer.
  if (size < 0 || size > count) RaiseDamagedReply();
  reply.GetBytes(data, static_cast<std::size_t>(size));
  read = size;
  return result;
}

EngineErrorCode TRemoteCursor::PutBlob(int field_no, std::uint8_t* record, int offset, int count, const void* data,
                                       bool table_fields) {
  if (offset < 0 || count < 0) return ENGINE_INVALIDBLOBOFFSET;
  // Checked for both kinds of server, before anything is sent or changed.
  if (!CanTravel(std::int64_t{offset} + count)) return ENGINE_INVALIDBLOBLEN;
  if (!ServerKeepsBlobs()) return TDataCursor::PutBlob(field_no, record, offset, count, data, table_fields);
  TRemoteMessage request = BlobRequest(REQUEST_PUTBLOB, field_no, record);
  request.Put<std::int32_t>(offset).Put<std::int32_t>(count).PutBytes(data, static_cast<std::size_t>(count));
  TRemoteMessage reply = SendRequest(request.PutFlag(table_fields));
  return ReadBlobResult(reply, record);
}

EngineErrorCode TRemoteCursor::TruncateBlob(int field_no, std::uint8_t* record, int length, bool table_fields) {
  if (!CanTravel(length)) return ENGINE_INVALIDBLOBLEN;
  if (!ServerKeepsBlobs()) return TDataCursor::TruncateBlob(field_no, record, length, table_fields);
  TRemoteMessage reply =
      SendRequest(BlobRequest(REQUEST_TRUNCATEBLOB, field_no, record).Put<std::int32_t>(length).PutFlag(table_fields));
  return ReadBlobResult(reply, record);
}

EngineErrorCode TRemoteCursor::GetBlobSize(int field_no, std::uint8_t* record, int& size, bool table_fields) {
  if (!ServerKeepsBlobs()) return TDataCursor::GetBlobSize(field_no, record, size, table_fields);
  size = 0;
  TRemoteMessage reply = SendRequest(BlobRequest(REQUEST_GETBLOBSIZE, field_no, record).PutFlag(table_fields));
  const EngineErrorCode result = ReadBlobResult(reply, record);
  const auto told = reply.Get<std::int32_t>();
  if (static_cast<std::size_t>(told) > Link().Settings.MostReplySize) RaiseDamagedReply();
  size = told;
  return result;
}

// An open BLOB is returned as a view of its entry, without a copy, and is good only while that
// entry stays unchanged. Contents that have to be fetched are placed in `memory` and live as long
// as that does.
std::string_view TRemoteCursor::ReadBlobContents(const TFieldDesc& desc, const std::uint8_t* record,
                                                 std::pmr::memory_resource& memory) {
  if (const TBlobContents* blob = FindBlob(BlobOf(desc, record))) return blob->Data;
  if (BlobOf(desc, record) == 0) return {};
  // The BLOB is opened in a copy, since opening writes a handle into the record and the caller's
  // is const. The copy grows to record_.size(), because that many bytes are written back by each
  // reply.
  std::vector<std::uint8_t> opened(record, record + table_->Header.RecordSize);
  opened.resize(record_.size());
  int size = 0, read = 0;
  CheckFieldResult(OpenBlob(desc.Position, opened.data(), {.TableFields = true}, size), desc.Name);
  auto* contents = static_cast<char*>(memory.allocate(static_cast<std::size_t>(size) + 1, 1));
  GetBlob(desc.Position, opened.data(), 0, size, contents, read, true);
  FreeBlob(desc.Position, opened.data(), true);
  return {contents, static_cast<std::size_t>(read)};
}

// --- With their records --------------------------------------------------------------------------------------------

EngineErrorCode TRemoteCursor::CloneCurrentRecord(std::uint8_t* buffer) {
  TRemoteMessage reply = SendRequest(RequestAt(REQUEST_CLONECURRECORD));
  const EngineErrorCode result = ReadResult(reply);
  ReadCursorState(reply);
  if (result != ENGINE_NONE || !buffer) return result;
  reply.GetBytes(buffer, record_.size());
  if (ServerKeepsBlobs()) return result;
  // Contents follow the record in the order of the fields, and only for those whose first byte is
  // set. Reading one for a blank field would take the bytes of the next.
  for (const TFieldDesc& desc : fields_)
    if (desc.IsBlob() && !desc.Computed && buffer[desc.Offset] != 0)
      ReadBlob(reply, desc, buffer).FreeWithRecord = true;
  return result;
}

// Has to run while the record still holds its handles, as they lead to the contents. The number of
// modified BLOBs goes first, hence the two passes. Handles are sent without their sign: for -7
// with 5 bytes, the request gets 7, the flag, 5 and the text.
void TRemoteCursor::SaveBlobs(TRemoteMessage& request, const std::uint8_t* record) {
  if (ServerKeepsBlobs()) return;
  std::vector<std::int32_t> modified;
  for (const TFieldDesc& desc : table_->Fields)
    if (const TBlobContents* blob = desc.IsBlob() ? FindBlob(BlobOf(desc, record)) : nullptr; blob && blob->Modified)
      modified.push_back(BlobOf(desc, record));
  request.Put<std::int32_t>(modified.size());
  for (const std::int32_t handle : modified) {
    const TBlobContents& blob = *FindBlob(handle);
    request.Put<std::int32_t>(-std::int64_t{handle}).PutFlag(blob.FreeWithRecord).Put<std::int32_t>(blob.GetSize());
    if (blob.GetSize() > 0) request.PutText(blob.Data);
  }
}

// A post has succeeded: the server has freed the BLOBs that go with the record, and stored the others.
void TRemoteCursor::EndSavingBlobs(const std::uint8_t* record) {
  ForgetBlobs(false);
  if (blobs_.empty()) return;
  // The BLOBs left are still open. Without this, the next post of the record would send their
  // contents again.
  for (const TFieldDesc& desc : table_->Fields)
    if (TBlobContents* blob = desc.IsBlob() ? FindBlob(BlobOf(desc, record)) : nullptr) blob->Modified = false;
}
