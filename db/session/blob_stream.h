#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/values/engine_error.h"
#include "platform/core/component.h"
#include "platform/core/stream.h"
#include "platform/data/dataset.h"

class TEngineDataSet;

// The contents of one BLOB field of the active record. TEngineDataSet::CreateBlobStream makes it.
//
// What is written is stored with the record. Streams of a field that follow each other in one edit work on the same
// contents. A stream opened with bmWrite empties them first, and puts them back when the engine refuses what is
// written. When a writing stream ends, the dataset says that the field has changed.
//
// The stream closes when its record is no longer the active one, when the edit ends in which it was opened, and with
// the dataset. Nothing is read or written then.
class TEngineBlobStream : public TStream {
 public:
  // Writing raises when the dataset is not being edited or the field is read-only. Without a record the stream is
  // empty and takes nothing.
  TEngineBlobStream(TEngineDataSet& dataset, TBlobField& field, TBlobStreamMode mode);
  ~TEngineBlobStream() override;

  int Read(void* buffer, int count) override;
  int Write(const void* buffer, int count) override;
  std::int64_t Seek(std::int64_t offset, TSeekOrigin origin) override;  // also behind the end: a write fills the gap
  void SetSize(std::int64_t size) override;
  void Truncate();  // at the position

 private:
  void OpenToRead();
  bool HasCursor() const;
  bool IsOpen() const;
  bool KeepsHandle() const;
  int GetBlobSize();
  void PutBack();
  void SetModified();
  void CheckResult(EngineErrorCode code) const;

  TRef<TEngineDataSet> dataset_;
  TRef<TBlobField> field_;
  std::uint8_t* record_ = nullptr;  // the record buffer in which the BLOB is open
  std::vector<std::uint8_t> copy_;  // that buffer, where the stream only reads
  std::string bookmark_;            // of the record that is read; empty when only the edit's end closes the stream
  std::uint32_t opening_, edit_;    // the dataset's counts when the stream was made
  int field_no_;
  int position_ = 0;
  bool opened_ = false, modified_ = false, emptied_ = false;
  std::optional<std::string> before_;  // contents of the edit under way that the stream has emptied
};
