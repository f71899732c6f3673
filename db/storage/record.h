#pragma once

#include <cstring>
#include <memory>
#include <utility>

#include "db/storage/cache_list.h"
#include "db/values/bytes.h"
#include "db/values/field_desc.h"

// Records that stand side by side in the file, as the cache of a data file keeps them. They take no more memory than in
// the file, and a walk finds the next one where the processor already looks for it.
class TRecordGroup : public TCacheEntry<TRecordGroup> {
 public:
  static constexpr int MostRecords = 64;

  explicit TRecordGroup(int size) : Bytes(new std::uint8_t[static_cast<std::size_t>(size)]) {}

  bool Has(int place) const { return Present >> place & 1; }

  const std::unique_ptr<std::uint8_t[]> Bytes;
  std::uint64_t Present = 0;  // one bit for each record that is here
  std::uint64_t Changed = 0;  // and not written yet
};

// One record of the cache, as long as a TRecordPin holds it. What a setter changes is written with the table's next
// flush; whoever writes into Data() itself calls MarkDirty().
class TRecord {
 public:
  TRecord() = default;
  TRecord(TRecordGroup& group, int place, std::int32_t number, int size)
      : group_(&group),
        data_(&group.Bytes[static_cast<std::size_t>(place) * static_cast<std::size_t>(size)]),
        number_(number),
        size_(size),
        place_(place) {}

  std::int32_t GetNumber() const { return number_; }
  std::uint8_t* Data() { return data_; }
  const std::uint8_t* Data() const { return data_; }
  int GetSize() const { return size_; }

  void MarkDirty() {
    group_->Changed |= std::uint64_t{1} << place_;
    group_->MarkDirty();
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
  friend class TDataFile;

  TRecordGroup* group_ = nullptr;
  std::uint8_t* data_ = nullptr;
  std::int32_t number_ = 0;
  int size_ = 0, place_ = 0;
};

// Holds a cached record, or nothing.
class TRecordPin {
 public:
  TRecordPin() = default;
  TRecordPin(TRecordGroup& group, int place, std::int32_t number, int size)
      : pin_(&group), record_(group, place, number, size) {}

  void Release() { pin_.Release(); }

  explicit operator bool() const { return static_cast<bool>(pin_); }
  TRecord* operator->() const { return &record_; }
  TRecord& operator*() const { return record_; }

 private:
  TPin<TRecordGroup> pin_;
  mutable TRecord record_;
};
