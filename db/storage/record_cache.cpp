#include <algorithm>

#include "db/storage/data_file.h"
#include "db/storage/scrambled.h"
#include "db/values/engine_error.h"

namespace {

constexpr int GroupSize = 16 << 10;  // a read of so much costs little more than one of a single record
constexpr int MostReadSize = 256 << 10;
constexpr int MostWriteSize = 1 << 20;
constexpr int GrowStep = 4;

// Records that come one after the other are rarely asked for again soon. They take no more of the cache than this,
// which the processor's own cache can hold.
constexpr int PassingSize = 2 << 20;

}  // namespace

std::int64_t TDataFile::RecordPosition(std::int32_t number) const {
  return GetDataStart() + std::int64_t{number - 1} * header_.RecordSize;
}

int TDataFile::CacheCapacity() const {
  const TStorageSettings& settings = table_.Directory().Settings();
  const int size = std::max<int>(header_.RecordSize, 1), group = 1 << group_shift_;
  const int asked = std::min(settings.MaxTableDataBufferSize / size, settings.MaxTableDataBufferCount);
  return std::max({1, asked / group, LeastCacheSize / (size * group + static_cast<int>(sizeof(TRecordGroup)))});
}

void TDataFile::ResetCache() {
  cached_size_ = header_.RecordSize;
  const int size = std::max(cached_size_, 1);
  group_shift_ = std::bit_width(static_cast<unsigned>(std::clamp(GroupSize / size, 1, TRecordGroup::MostRecords))) - 1;
  const int bytes = size << group_shift_;
  records_.Reset(CacheCapacity(), bytes);
  passing_ = std::min(records_.GetCapacity(), std::max(2, PassingSize / bytes));
  statistics_ = {};
  next_ahead_ = -1;
}

void TDataFile::DropCachedRecords() { records_.DropAll(); }

void TDataFile::TrimCache() {
  const int capacity = CacheCapacity();
  if (records_.GetCount() > capacity && !table_.KeepsChanges()) WriteDirtyRecords();
  records_.Trim(capacity);
}

// Sees to it that as many groups can be added without touching what is changed or in use, if possible with at most
// `most` in the cache. Returns how many there will have to be.
int TDataFile::MakeRoom(int count, int most) {
  if (records_.HasRoom(count, most)) return most;
  if (!table_.KeepsChanges() && WriteRecords(false) && records_.HasRoom(count, most)) return most;
  if (!records_.HasRoom(count)) records_.Grow(std::max(count, GrowStep));
  return records_.GetCapacity();
}

TRecordGroup& TDataFile::AddGroup(int group, int most) {
  TRecordGroup& added = records_.Add(group, most);
  added.Present = added.Changed = 0;
  return added;
}

// Reads the record's group and others that may be asked for next. The system call costs more than some more records do.
void TDataFile::ReadWithNeighbours(TStorageCursor& cursor, std::int32_t number, EReadAhead ahead) {
  const int group = GroupOf(number), in_group = 1 << group_shift_, bytes = records_.GetEntrySize();
  const bool backward = ahead == raCursorBackward, goes_on = ahead != raNone && group == next_ahead_;
  const int usual = std::max(1, GroupSize / bytes);
  ahead_groups_ = goes_on ? std::min(ahead_groups_ * 4, std::max(1, MostReadSize / bytes)) : usual;

  int first = group, count = 1;
  if (goes_on) {
    count = std::min({ahead_groups_, std::max(1, passing_ / 2), backward ? group + 1 : LastGroup() - group + 1});
    if (ahead != raNextInFile) {
      const int passed = backward ? in_group - 1 - PlaceOf(number) : PlaceOf(number);
      const int wanted = passed + cursor.CountAdjacentRecords(!backward, count * in_group);
      count = std::clamp((wanted + in_group - 1) / in_group, 1, count);
    }
    if (backward) first = group - count + 1;
  } else if (records_.GetCount() + usual <= records_.GetCapacity()) {
    first = group / usual * usual;  // there is room for all groups around it
    count = std::min(usual, LastGroup() - first + 1);
  }
  next_ahead_ = backward ? first - 1 : first + count;
  const bool all_fit = LastGroup() < records_.GetCapacity();
  ReadGroups(first, count, goes_on && !all_fit ? passing_ : records_.GetCapacity());
}

void TDataFile::ReadGroups(int first, int count, int most) {
  most = MakeRoom(count, most);  // may write, so it comes before the read
  const auto size = static_cast<std::size_t>(cached_size_);
  const std::int32_t from = FirstIn(first);
  const int in_group = 1 << group_shift_, records = std::min(count << group_shift_, header_.NextRecordNo - from);
  buffer_.resize(std::max(buffer_.size(), size * static_cast<std::size_t>(records)));
  // New records that are not written yet may lie behind the end of the file.
  const int read = Read(RecordPosition(from), buffer_.data(), static_cast<int>(size) * records, true);
  ++statistics_.Reads;

  const int whole = read / cached_size_;
  for (int done = 0, at = first; done < whole; done += in_group, ++at) {
    TRecordGroup* group = records_.Find(at);
    if (!group) group = &AddGroup(at, most);
    for (int place = 0; place < std::min(in_group, whole - done); ++place) {
      if (group->Has(place)) continue;
      std::uint8_t* stored = &buffer_[size * static_cast<std::size_t>(done + place)];
      if (header_.Encrypted) ScrambleData(stored, size);
      std::uint8_t* data = DataIn(*group, place);
      std::memcpy(data, stored, size);
      if (record::Status(data) == record::Active) record::SetLink(data, from + done + place);
      group->Present |= std::uint64_t{1} << place;
    }
  }
}

TRecordPin TDataFile::ReadRecord(TStorageCursor& cursor, std::int32_t number, EReadAhead ahead) {
  const auto find = [&] {
    TRecordGroup* group = records_.Find(GroupOf(number));
    return group && group->Has(PlaceOf(number)) ? group : nullptr;
  };
  if (TRecordGroup* cached = find()) {
    ++statistics_.Hits;
    return Pin(*cached, number);
  }
  if (!table_.Directory().Settings().StrictChangeDetection && cursor.ReadLock()) return {};
  if (number < 1 || number >= header_.NextRecordNo || header_.RecordSize < RecordHeaderSize) Fail(ENGINE_FILECORRUPT);

  ReadWithNeighbours(cursor, number, ahead);
  TRecordGroup* group = find();
  if (!group) Fail(ENGINE_FILECORRUPT);
  return Pin(*group, number);
}

bool TDataFile::WriteDirtyRecords() { return WriteRecords(true); }

// Who holds a record while room is made may still change it. When the table is written, nothing that is changed may be
// held; but one beside it in its group may.
bool TDataFile::WriteRecords(bool held_too) {
  std::vector<TRecordPin> changed;
  for (TRecordGroup* group : records_.Changed(held_too))
    for (std::uint64_t left = group->Changed; left != 0; left &= left - 1)
      changed.push_back(Pin(*group, FirstIn(group->GetNumber()) + std::countr_zero(left)));
  const auto size = static_cast<std::size_t>(cached_size_);
  WriteNeighbours(
      changed, size, MostWriteSize, buffer_,
      [&](const TRecord& record, std::uint8_t* bytes) {
        std::memcpy(bytes, record.Data(), size);
        if (header_.Encrypted) ScrambleData(bytes, size);
      },
      [&](const TRecord& first, const std::uint8_t* bytes, int count) {
        Write(RecordPosition(first.GetNumber()), bytes, count);
        table_.MarkWritten();
        ++statistics_.Writes;
      },
      [&](TRecord& record) {
        record.group_->Changed &= ~(std::uint64_t{1} << record.place_);
        if (record.group_->Changed == 0) records_.Written(*record.group_);
      });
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
  TRecordGroup* group = records_.Find(GroupOf(number));
  if (!group) group = &AddGroup(GroupOf(number), MakeRoom(1, passing_));
  group->Present |= std::uint64_t{1} << PlaceOf(number);
  TRecordPin record = Pin(*group, number);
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
