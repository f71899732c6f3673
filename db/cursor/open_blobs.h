#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "db/storage/blob_file.h"
#include "db/values/engine_error.h"
#include "db/values/field_desc.h"

class TLocalCursor;

// The BLOBs that are open in the record buffers of a local cursor. The field of an open BLOB holds a handle, which is a
// negative number, in place of the BLOB's first block. The contents lie in memory until the record is saved.
class TOpenBlobs {
 public:
  explicit TOpenBlobs(TLocalCursor& cursor) : cursor_(cursor) {}

  std::size_t GetCount() const { return blobs_.size(); }
  TBlobBuffer* Find(std::int32_t handle);                                 // null: no BLOB has that handle
  TBlobBuffer* Find(const TFieldDesc& desc, const std::uint8_t* record);  // null: the field's BLOB is not open

  // Opens the stored BLOB of a field, and puts its handle there. With `empty` it gets new contents.
  TBlobBuffer& Open(const TFieldDesc& desc, std::uint8_t* record, bool empty = false);

  // Takes back one Open or OpenAgain. After the last one the field names the stored BLOB again.
  EngineErrorCode Free(const TFieldDesc& desc, std::uint8_t* record);
  void FreeRecordBlobs(std::uint8_t* record);
  void FreeAllBlobs(bool all);             // without `all` only those with FreeWithRecord
  void FreeNewest(std::size_t old_count);  // those that were opened since there were `old_count`

  // One of these prepares the BLOBs in the buffer of a record that is to be saved.
  void OwnBlobs(std::uint8_t* buffer);  // of a new record: BLOBs that belong to another one are copied
  // Of a changed record: BLOBs that are not open stay as they are stored, and those that were made null are deleted.
  void KeepBlobs(std::uint8_t* buffer, const std::uint8_t* stored);
  void ClearRecordBlobs(std::uint8_t* record);  // of a record that is to be deleted: saving frees their blocks

  // These save the modified BLOBs of a record, in this order. The BLOBs get new change numbers, are written, and their
  // first blocks take the place of the handles in the record, which nothing may follow that fails. EndSavingBlobs ends
  // it in each case.
  void StampModifiedBlobs(const std::uint8_t* record);
  bool SaveBlobs();  // whether there were any
  void StoreBlobFieldValues(std::uint8_t* record);

  // With `saved` the open BLOBs describe what is stored now. Without, what SaveBlobs has written is taken back, and
  // they can be saved again.
  void EndSavingBlobs(bool saved);

  // Closes the BLOBs of a record that was saved, but for those without FreeWithRecord: a stream still has them.
  void ReleaseRecordBlobs(std::uint8_t* buffer);

 private:
  struct TOpenBlob {
    std::int32_t Handle = 0;
    std::unique_ptr<TBlobBuffer> Blob;
    std::int32_t Block = 0, ChangeNo = 0;  // of the stored BLOB
    bool Saving = false;                   // between StampModifiedBlobs and EndSavingBlobs
    std::int32_t FirstNewBlock = 0;        // of a new chain beside the old one, which is still there; 0: there is none
  };

  TOpenBlob* FindOpen(std::int32_t handle);
  TOpenBlob* FindOpen(const TFieldDesc& desc, const std::uint8_t* record);
  template <class TUse>
  void ForEachBlobField(const TUse& use) const;

  TLocalCursor& cursor_;
  std::vector<TOpenBlob> blobs_;
  bool replacing_ = false;        // the BLOB file notes what SaveBlobs replaces
  std::int32_t last_handle_ = 0;  // handles count down from -1
};
