#include <algorithm>

#include "db/storage/data_file.h"
#include "db/storage/engine_error.h"
#include "db/storage/scrambled.h"

namespace {

constexpr int ReadSize = 16 << 10;  // one that goes on where the last one ended is larger
constexpr int MostReadSize = 256 << 10;
constexpr int MostWriteSize = 1 << 20;
constexpr int GrowStep = 64;

// Records that come one after the other are rarely asked for again soon. They take no more of the cache than this,
// which the processor's own cache can hold.
constexpr int PassingSize = 2 << 20;

}  // namespace

std::int64_t TDataFile::RecordPosition(std::int32_t number) const {
  return GetDataStart() + std::int64_t{number - 1} * header_.RecordSize;
}

int TDataFile::CacheCapacity() const {
  const TStorageSettings& settings = table_.Directory().Settings();
  const int size = std::max<int>(header_.RecordSize, 1);
  const int asked = std::min(settings.MaxTableDataBufferSize / size, settings.MaxTableDataBufferCount);
  return std::max({1, asked, LeastCacheSize / (size + static_cast<int>(sizeof(TRecord)))});
}

void TDataFile::ResetCache() {
  records_.Reset(CacheCapacity(), header_.RecordSize);
  passing_ = std::min(records_.GetCapacity(), PassingSize / (header_.RecordSize + static_cast<int>(sizeof(TRecord))));
  statistics_ = {};
  next_ahead_ = 0;
}

void TDataFile::DropCachedRecords() { records_.DropAll(); }

void TDataFile::TrimCache() {
  const int capacity = CacheCapacity();
  if (records_.GetCount() > capacity && !table_.KeepsChanges()) WriteDirtyRecords();
  records_.Trim(capacity);
}

// Sees to it that as many records can be added without touching what is changed or in use, if possible with at most
// `most` in the cache. Returns how many there will have to be.
int TDataFile::MakeRoom(int count, int most) {
  if (records_.HasRoom(count, most)) return most;
  if (!table_.KeepsChanges() && WriteDirtyRecords() && records_.HasRoom(count, most)) return most;
  if (!records_.HasRoom(count)) records_.Grow(std::max(count, GrowStep));
  return records_.GetCapacity();
}

// Reads `number` and others that may be asked for next. The system call costs more than some more records do.
void TDataFile::ReadWithNeighbours(TStorageCursor& cursor, std::int32_t number, EReadAhead ahead) {
  const bool goes_on = ahead != raNone && number == next_ahead_;
  ahead_size_ = goes_on ? std::min(ahead_size_ * 4, MostReadSize) : ReadSize;
  const int usual = std::max(1, ahead_size_ / header_.RecordSize);  // records in one read

  std::int32_t first = number;
  int count = 1;
  if (!goes_on && records_.GetCount() + usual <= records_.GetCapacity()) {
    first = (number - 1) / usual * usual + 1;  // there is room for all records around it
    count = std::min(usual, header_.NextRecordNo - first);
  } else if (goes_on) {
    const bool backward = ahead == raCursorBackward;
    const int most = std::min({usual, std::max(1, passing_ / 2),
                               backward ? number : header_.NextRecordNo - number});
    count = ahead == raNextInFile ? most : std::clamp(cursor.CountAdjacentRecords(!backward, most), 1, most);
    if (backward) first = number - count + 1;
  }
  next_ahead_ = ahead == raCursorBackward ? first - 1 : first + count;
  const bool all_fit = header_.NextRecordNo <= records_.GetCapacity();
  ReadRun(first, count, goes_on && !all_fit ? passing_ : records_.GetCapacity());
}

void TDataFile::ReadRun(std::int32_t first, int count, int most) {
  most = MakeRoom(count, most);  // may write, so it comes before the read
  const auto size = static_cast<std::size_t>(header_.RecordSize);
  if (buffer_.size() < size * static_cast<std::size_t>(count)) buffer_.resize(size * static_cast<std::size_t>(count));
  // New records that are not written yet may lie behind the end of the file.
  const int read = Read(RecordPosition(first), buffer_.data(), static_cast<int>(size) * count, true);
  ++statistics_.Reads;

  const int whole = read / header_.RecordSize;
  for (int i = 0; i < whole; ++i) {
    if (count > 1 && records_.Find(first + i)) continue;
    std::uint8_t* stored = &buffer_[size * static_cast<std::size_t>(i)];
    if (header_.Encrypted) ScrambleData(stored, size);
    std::uint8_t* data = records_.Add(first + i, most).Data();
    std::memcpy(data, stored, size);
    if (record::Status(data) == record::Active) record::SetLink(data, first + i);
  }
}

TRecordPin TDataFile::ReadRecord(TStorageCursor& cursor, std::int32_t number, EReadAhead ahead) {
  if (TRecord* cached = records_.Find(number)) {
    ++statistics_.Hits;
    return TRecordPin(cached);
  }
  if (!table_.Directory().Settings().StrictChangeDetection && cursor.ReadLock()) return {};
  if (number < 1 || number >= header_.NextRecordNo || header_.RecordSize < RecordHeaderSize) Fail(ENGINE_FILECORRUPT);

  ReadWithNeighbours(cursor, number, ahead);
  TRecord* record = records_.Find(number);
  if (!record) Fail(ENGINE_FILECORRUPT);
  return TRecordPin(record);
}

bool TDataFile::WriteDirtyRecords() {
  const std::vector<TRecord*>& changed = records_.Changed();
  const auto size = static_cast<std::size_t>(header_.RecordSize);
  const std::size_t most = std::max<std::size_t>(1, MostWriteSize / std::max<std::size_t>(1, size));
  for (std::size_t i = 0, end; i < changed.size(); i = end) {
    end = i + 1;
    while (end < changed.size() && end - i < most && changed[end]->GetNumber() == changed[end - 1]->GetNumber() + 1)
      ++end;
    if (buffer_.size() < size * (end - i)) buffer_.resize(size * (end - i));
    for (std::size_t k = i; k < end; ++k) {
      std::uint8_t* stored = &buffer_[size * (k - i)];
      std::memcpy(stored, changed[k]->Data(), size);
      if (header_.Encrypted) ScrambleData(stored, size);
    }
    Write(RecordPosition(changed[i]->GetNumber()), buffer_.data(), static_cast<int>(size * (end - i)));
    table_.MarkWritten();
    ++statistics_.Writes;
    for (std::size_t k = i; k < end; ++k) records_.Written(*changed[k]);
  }
  return !changed.empty();
}

void TDataFile::SetFirstFreeRecord(std::int32_t number) {
  if (number == header_.FirstFreeRecord) return;
  header_.FirstFreeRecord = number;
  header_changed_ = true;
}

// The head of a damaged list may be a record that is in use, or none at all: the list is forgotten then.
std::int32_t TDataFile::GetNewRecordNo(TStorageCursor& cursor, bool reuse) {
  if (!reuse || header_.FirstFreeRecord == 0) return header_.NextRecordNo;
  const std::int32_t free = header_.FirstFreeRecord;
  if (free > 0 && free < header_.NextRecordNo) {
    TRecordPin record = ReadRecord(cursor, free);
    if (!record) return GetNewRecordNo(cursor, reuse);
    if (record->GetDeleted()) return free;
  }
  SetFirstFreeRecord(0);
  return header_.NextRecordNo;
}

TRecordPin TDataFile::AllocRecord(TStorageCursor& cursor, bool reuse) {
  const std::int32_t number = GetNewRecordNo(cursor, reuse);
  if (number != header_.NextRecordNo) {
    TRecordPin record = ReadRecord(cursor, number);
    if (!record) return AllocRecord(cursor, reuse);
    SetFirstFreeRecord(record::Link(record->Data()));
    return record;
  }

  if (number < 1 || number > MaxRecords || RecordPosition(number) + header_.RecordSize > MaxTableFileSize)
    Fail(ENGINE_TABLEFULL);
  if (header_.RecordSize < RecordHeaderSize) Fail(ENGINE_FILECORRUPT);
  TRecordPin record(&records_.Add(number, MakeRoom(1, passing_)));
  std::memset(record->Data(), 0, header_.RecordSize);
  record::SetLink(record->Data(), number);
  record->MarkDirty();
  if (!reuse) SetFirstFreeRecord(0);
  ++header_.NextRecordNo;
  header_changed_ = true;
  return record;
}

void TDataFile::FreeRecord(TRecord& record, bool reuse) {
  const std::int32_t next = reuse ? header_.FirstFreeRecord : 0;
  record::SetStatus(record.Data(), record::Deleted);
  record::SetLink(record.Data(), next == record.GetNumber() ? 0 : next);
  record.MarkDirty();
  SetFirstFreeRecord(record.GetNumber());
}
