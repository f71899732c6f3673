#pragma once

#include <cstring>
#include <memory>

#include "db/storage/bytes.h"
#include "db/storage/cache_list.h"
#include "db/storage/field_desc.h"

// One record in memory: cached by its data file, which hands it out pinned (TRecordPin), or a buffer of a cursor's own.
// What a setter changes is written with the table's next flush; whoever writes into Data() itself calls MarkDirty().
class TRecord : public TCacheEntry<TRecord> {
 public:
  explicit TRecord(int size) { SetRecordSize(size); }

  std::uint8_t* Data() { return data_.get(); }
  const std::uint8_t* Data() const { return data_.get(); }
  int GetSize() const { return size_; }

  // Keeps the bytes that both sizes have; new ones are zero.
  void SetRecordSize(int size) {
    if (size > capacity_) {
      const int capacity = (size + 63) / 64 * 64;
      std::unique_ptr<std::uint8_t[]> data(new std::uint8_t[static_cast<std::size_t>(capacity)]());
      if (size_ > 0) std::memcpy(data.get(), data_.get(), static_cast<std::size_t>(size_));
      data_ = std::move(data);
      capacity_ = capacity;
    } else if (size > size_) {
      std::memset(data_.get() + size_, 0, static_cast<std::size_t>(size - size_));
    }
    size_ = size;
  }

  // An active record with its own number, this identity (TDataFile::NextAutoInc) and nothing else.
  void Initialize(std::int32_t identity) {
    std::memset(Data(), 0, static_cast<std::size_t>(size_));
    record::SetLink(Data(), GetNumber());
    record::SetIdentity(Data(), identity);
    MarkDirty();
  }

  bool GetDeleted() const { return record::Status(Data()) != record::Active; }
  std::int32_t GetAutoInc() const { return record::Identity(Data()); }
  void SetAutoInc(std::int32_t value) {
    record::SetIdentity(Data(), value);
    MarkDirty();
  }

  // Takes a whole record, or only its fields. A deleted record stays deleted and keeps its place in the free list.
  void Assign(const std::uint8_t* image) {
    const int kept = GetDeleted() ? AutoIncOffset : 0;
    std::memcpy(Data() + kept, image + kept, static_cast<std::size_t>(size_ - kept));
    if (!GetDeleted()) record::SetLink(Data(), GetNumber());
    MarkDirty();
  }
  void SetFieldData(const std::uint8_t* image) {
    const auto size = static_cast<std::size_t>(size_ - RecordHeaderSize);
    std::memcpy(Data() + RecordHeaderSize, image + RecordHeaderSize, size);
    MarkDirty();
  }

  bool SameData(const std::uint8_t* image) const {
    return std::memcmp(Data(), image, static_cast<std::size_t>(size_)) == 0;
  }

 private:
  std::unique_ptr<std::uint8_t[]> data_;
  int size_ = 0, capacity_ = 0;
};

using TRecordPin = TPin<TRecord>;
