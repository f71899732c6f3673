#include <algorithm>
#include <cstring>

#include "db/cursor/local_cursor.h"

// A cursor in the order of an index keeps a copy of the leaf with its current key, and the place of that key in the
// whole index, counted from 1. A range is given by two such places. So every move ends in MoveToShown, which goes to
// the n'th shown record from some place on.

namespace {

constexpr int KeysPerSearch = 100;  // a walk passes so many keys while one record is read and its key found

}  // namespace

// --- Places in the index -------------------------------------------------------------------------------------------

void TLocalCursor::ClearPosition() {
  place_.Page.Clear();
  place_.Entry = place_.PositionNo = place_.RecordNo = 0;
  place_.Standing = csBeforeFirst;
}

// Goes to the next entry (1) or the one before (-1). False: the index ends here.
bool TLocalCursor::Advance(TWalk& at, int direction) {
  at.Entry += direction;
  at.PositionNo += direction;
  if (at.Entry >= 1 && at.Entry <= at.Page->GetEntryCount()) return true;
  const int beside = direction > 0 ? at.Page->GetNextPage() : at.Page->GetPrevPage();
  if (beside == 0) return false;
  TPagePin page = ReadPage(beside);
  at.Pin = std::move(page);
  at.Page = at.Pin.Get();
  if (!at.Page->IsLeaf() || at.Page->GetEntryCount() == 0) table_->Index().RaiseCorrupt(index_no_);
  at.Entry = direction > 0 ? 1 : at.Page->GetEntryCount();
  return true;
}

// Finds the entry at a place in the index: in the cursor's own leaf or beside it, or else from the root down.
TLocalCursor::TWalk TLocalCursor::Seek(int position) {
  if (place_.Entry > 0 && place_.Changes == table_->GetChangeCount()) {
    const int entry = place_.Entry + position - place_.PositionNo;
    TWalk at{.Page = &place_.Page, .Pin = {}, .Entry = entry, .PositionNo = position};
    if (entry >= 1 && entry <= place_.Page.GetEntryCount()) return at;
    // Most moves out of a page lead to the first entry of the next one or the last of the one before.
    const int step = entry == 0 ? -1 : entry == place_.Page.GetEntryCount() + 1 ? 1 : 0;
    at.Entry -= step;
    at.PositionNo -= step;
    if (step != 0 && Advance(at, step)) return at;
  }
  TLeafEntry leaf = table_->Index().FindLeaf(
      *this, [&](const TPage& page, int& entry, int& at) { page.FindPosition(position, entry, at); });
  if (!leaf || leaf.Position != position) table_->Index().RaiseCorrupt(index_no_);
  TWalk at{.Page = leaf.Page.Get(), .Pin = std::move(leaf.Page), .Entry = leaf.Entry, .PositionNo = position};
  return at;
}

void TLocalCursor::Take(const TWalk& at) {
  if (at.Page != &place_.Page) place_.Page.Assign(*at.Page);
  place_.Entry = at.Entry;
  place_.PositionNo = at.PositionNo;
  place_.RecordNo = place_.Page.GetKeyPointer(at.Entry);
  place_.KeyInfo = key_;
  place_.Changes = table_->GetChangeCount();
  place_.Standing = csOnRecord;
}

// The places of all visible records, if walking past hidden ones has cost as much as making this list. Null otherwise.
const std::vector<int>* TLocalCursor::VisiblePlaces() {
  TVisiblePlaces& places = visible_places_;
  const std::uint32_t changes = table_->GetChangeCount();
  if (places.IndexNo != index_no_ || places.Changes != changes || places.Version != visible_version_) {
    places.IndexNo = index_no_;
    places.Changes = changes;
    places.Version = visible_version_;
    places.Positions.clear();
    places.Passed = 0;
  }
  if (places.Positions.empty()) {
    const std::int64_t keys = range_last_ - range_first_ + 1, searches = std::int64_t{filtered_count_} * KeysPerSearch;
    if (places.Passed < std::min(keys, searches)) return nullptr;
    std::vector<int> positions;
    positions.reserve(static_cast<std::size_t>(filtered_count_));
    if (searches < keys) {
      TKeyBuffer key;
      for (int record_no = 0, place = 0; visible_.StepForward(record_no, 1, place);) {
        BuildKey(ReadRecord(record_no)->Data(), key.data());
        const TLeafEntry at = FindLowerBound(key.data());
        if (!at.Equal) table_->Index().RaiseCorrupt(index_no_);
        positions.push_back(at.Position);
      }
      std::sort(positions.begin(), positions.end());
    } else {
      for (TWalk at = Seek(range_first_);;) {
        if (visible_.GetBit(at.Page->GetKeyPointer(at.Entry))) positions.push_back(at.PositionNo);
        if (at.PositionNo == range_last_ || !Advance(at, 1)) break;
      }
    }
    places.Positions = std::move(positions);
  }
  return places.Positions.empty() ? nullptr : &places.Positions;
}

// Goes to the `count`th shown record from a place on, which is the first itself if it is shown. A negative count goes
// backward. False: there are fewer, and the cursor stays where it is.
bool TLocalCursor::MoveToShown(int from, int count) {
  UpdateRangeBounds();
  if (range_first_ == 0) return false;
  const int direction = count > 0 ? 1 : -1;
  from = count > 0 ? std::max(from, range_first_) : std::min(from, range_last_);
  if (from < range_first_ || from > range_last_) return false;

  if (!filtered_) {
    const std::int64_t target = std::int64_t{from} + count - direction;
    if (target < range_first_ || target > range_last_) return false;
    Take(Seek(static_cast<int>(target)));
    return true;
  }
  const std::vector<int>* places = VisiblePlaces();
  if (!places) {
    int left = count;
    for (TWalk at = Seek(from); !places;) {
      if (!visible_.GetBit(at.Page->GetKeyPointer(at.Entry))) {
        if (++visible_places_.Passed % KeysPerSearch == 0) places = VisiblePlaces();
      } else if ((left -= direction) == 0) {
        Take(at);
        return true;
      }
      if (at.PositionNo == (direction > 0 ? range_last_ : range_first_) || !Advance(at, direction)) return false;
    }
  }
  const auto next = direction > 0 ? std::lower_bound(places->begin(), places->end(), from)
                                  : std::upper_bound(places->begin(), places->end(), from);
  const std::int64_t target = next - places->begin() + std::int64_t{count} - (direction > 0);
  if (target < 0 || target >= static_cast<std::int64_t>(places->size())) return false;
  Take(Seek((*places)[static_cast<std::size_t>(target)]));
  return true;
}

// The place of the current key, from which a step starts. When the key is gone, a step starts beside its gap, so that
// the first key in its direction is the next one.
int TLocalCursor::OwnPosition(int direction) {
  if (place_.Entry == 0 || place_.Changes == table_->GetChangeCount()) return place_.PositionNo;
  const TLeafEntry at = FindLowerBound(CurrentKey());
  return at.Equal || direction < 0 ? at.Position : at.Position - 1;
}

// --- Moves ---------------------------------------------------------------------------------------------------------

// Goes to the `count`th visible record behind `record`, whose place among them is `position`. A negative count goes
// backward. False: there are fewer, and the cursor stays where it is.
bool TLocalCursor::MoveInRecordOrder(int record, int position, int count) {
  const bool found =
      count > 0 ? visible_.StepForward(record, count, position) : visible_.StepBackward(record, -count, position);
  if (!found) return false;
  place_.RecordNo = record;
  place_.PositionNo = position;
  place_.Standing = csOnRecord;
  return true;
}

void TLocalCursor::MoveToFirst() {
  Attempt([&] {
    const bool found =
        GetRecordCount() > 0 && (InRecordOrder() ? MoveInRecordOrder(0, 0, 1) : MoveToShown(range_first_, 1));
    if (!found) ClearPosition();
  });
}

void TLocalCursor::MoveToLast() {
  Attempt([&] {
    const bool found =
        GetRecordCount() > 0 && (InRecordOrder() ? MoveInRecordOrder(visible_.Size() + 1, filtered_count_ + 1, -1)
                                                 : MoveToShown(range_last_, -1));
    if (!found) ClearPosition();
  });
}

void TLocalCursor::GoBeforeFirst() {
  MoveToFirst();
  place_.Standing = csBeforeFirst;
}

void TLocalCursor::GoBehindLast() {
  MoveToLast();
  if (place_.PositionNo != 0) place_.Standing = csBehindLast;
}

void TLocalCursor::Step(int count) {
  if (count == 0) return;
  count = std::max(count, -INT32_MAX);
  Attempt([&] {
    if (GetRecordCount() == 0) return ClearPosition();
    bool moved = false;
    const int unread = place_.Standing == csInGap && count > 0;
    if (InRecordOrder()) {
      int position = place_.PositionNo;
      // A record that was deleted or hidden has lost its place to the next one.
      if (!visible_.GetBit(place_.RecordNo)) position = visible_.CountBitsBefore(place_.RecordNo) + (count < 0);
      moved = MoveInRecordOrder(place_.RecordNo - unread, position - unread, count);
    } else {
      const int from = OwnPosition(count) - unread;
      moved = MoveToShown(count > 0 ? from + 1 : from - 1, count);
    }
    if (!moved) count < 0 ? GoBeforeFirst() : GoBehindLast();
  });
}

void TLocalCursor::MoveBy(int count) {
  const TReading reading(*this);
  Step(count);
  FetchCurrentRecord(count > 0);
}

void TLocalCursor::SetToBegin() {
  const TReading reading(*this);
  GoBeforeFirst();
  FetchCurrentRecord();
}

void TLocalCursor::SetToEnd() {
  const TReading reading(*this);
  GoBehindLast();
  FetchCurrentRecord(false);
}

bool TLocalCursor::SetToRecordNumber(int number) {
  const TReading reading(*this);
  Attempt([&] {
    MoveToFirst();
    if (place_.PositionNo == 0) return;  // there is none
    if (number < GetRecordNumber()) return GoBeforeFirst();
    const std::int64_t place = std::int64_t{range_first_} + number - 1;
    const bool found = InRecordOrder() ? MoveInRecordOrder(0, 0, number)
                                       : place <= range_last_ && MoveToShown(static_cast<int>(place), 1);
    if (!found) GoBehindLast();
  });
  FetchCurrentRecord();
  return GetRecordNumber() == number && place_.Standing == csOnRecord;
}

// Goes to the first visible record from this one on, or else behind the last one.
void TLocalCursor::PositionOnPhysicalRecord(int record) {
  if (GetRecordCount() == 0) return ClearPosition();
  record = std::max(record, 1);
  if (!MoveInRecordOrder(record - 1, visible_.CountBitsBefore(record), 1)) GoBehindLast();
}

EngineErrorCode TLocalCursor::SetToCursor(TDataCursor& given) {
  auto& other = dynamic_cast<TLocalCursor&>(given);
  const TReading reading(*this);
  const int record = other.GetPhysicalRecordNumber();
  if (record == 0) return ENGINE_RECNOTFOUND;
  bool found = false;
  if (InRecordOrder()) {
    found = visible_.GetBit(record);
    if (found) PositionOnPhysicalRecord(record);
  } else {
    TKeyBuffer key;
    BuildKey(other.record_.data(), key.data());
    found = FindPosition(key.data(), false);
  }
  if (!found) return ENGINE_RECNOTFOUND;
  FetchCurrentRecord();
  return ENGINE_NONE;
}

// --- Reading -------------------------------------------------------------------------------------------------------

TRecordPin TLocalCursor::ReadRecord(int record_no, EReadAhead ahead) {
  TRecordPin record;
  while (!(record = table_->Data().ReadRecord(*this, record_no, ahead))) {
  }
  return record;
}

bool TLocalCursor::IsLost(const std::uint8_t* record) const {
  const bool has_status = record::Status(record) <= record::Deleted;
  if ((has_status && record::Identity(record) != 0) || table_->IsReadOnly()) return false;
  const int size = table_->Data().GetRecordSize();
  return !has_status || std::all_of(record + RecordHeaderSize, record + size, [](int byte) { return byte == 0; });
}

void TLocalCursor::FetchCurrentRecord(bool forward) {
  Attempt([&] {
    const int number = GetPhysicalRecordNumber();
    if (number == 0) {
      if (!InRecordOrder() && place_.Entry != 0) Raise(ENGINE_INDEXCORRUPT);  // the key leads to no record
      std::fill(record_.begin(), record_.end(), 0);
    } else {
      if (!InRecordOrder() && place_.Entry < place_.Page.GetEntryCount())
        table_->Data().ExpectRecord(place_.Page.GetKeyPointer(place_.Entry + 1));
      const TRecordPin record = ReadRecord(number, forward ? raCursorForward : raCursorBackward);
      // While the cursor follows changes, others may have deleted the record just now. Reposition then looks again.
      if ((record->GetDeleted() && !following_ && !table_->IsReadOnly()) || IsLost(record->Data()))
        Raise(ENGINE_FILECORRUPT);
      std::memcpy(record_.data(), record->Data(), static_cast<std::size_t>(record->GetSize()));
    }
  });
  if (has_computed_fields_) CalcComputedFields(record_.data());
}

int TLocalCursor::CountAdjacentRecords(bool forward, int most) {
  if (GetPhysicalRecordNumber() == 0) return 1;
  if (!InRecordOrder()) return place_.Page.CountConsecutiveRecords(most, forward, place_.Entry);
  int count = 1;
  while (count < most && visible_.GetBit(place_.RecordNo + (forward ? count : -count))) ++count;
  return count;
}

EngineErrorCode TLocalCursor::GetNextRecord(std::uint8_t* buffer) {
  const TReading reading(*this);
  IsBOF() ? MoveToFirst() : Step(1);
  if (IsEOF()) {
    if (buffer) ClearRecordBuffer(buffer);
    return ENGINE_EOF;
  }
  FetchCurrentRecord();
  if (buffer) std::memcpy(buffer, record_.data(), record_.size());
  return ENGINE_NONE;
}

EngineErrorCode TLocalCursor::GetPriorRecord(std::uint8_t* buffer) {
  const TReading reading(*this);
  IsEOF() ? MoveToLast() : Step(-1);
  if (IsBOF()) {
    if (buffer) ClearRecordBuffer(buffer);
    return ENGINE_BOF;
  }
  FetchCurrentRecord(false);
  if (buffer) std::memcpy(buffer, record_.data(), record_.size());
  return ENGINE_NONE;
}

EngineErrorCode TLocalCursor::ReadRecordBlock(int& count, std::uint8_t* buffers) {
  const TReading reading(*this);
  for (int i = 0; i < count; ++i, buffers += record_size_) {
    const EngineErrorCode result = GetNextRecord(buffers);
    if (result == ENGINE_NONE) continue;
    count = i;
    return result;
  }
  return ENGINE_NONE;
}

// --- Numbers and counts --------------------------------------------------------------------------------------------

int TLocalCursor::GetRecordNumber() const {
  if (InRecordOrder()) return place_.PositionNo;
  return place_.PositionNo <= 0 ? 0 : place_.PositionNo - range_first_ + 1;
}

int TLocalCursor::GetTableRecordCount() { return table_->Index().GetRecordCount(); }

int TLocalCursor::GetRecordCount() {
  if (filtered_) return filtered_count_;
  UpdateRangeBounds();
  return TKeyRange{range_first_, range_last_}.Count();
}

// --- After changes -------------------------------------------------------------------------------------------------

// Goes to the record of a bookmark, or else to the first one behind, for a cursor that `stood` so at that record. An
// edge is kept if no record is shown beyond it.
void TLocalCursor::GoBackTo(const std::uint8_t* bookmark, TStanding stood) {
  bool found = false;
  if (InRecordOrder()) {
    const auto record = Load<std::int32_t>(bookmark);
    PositionOnPhysicalRecord(record);
    found = place_.RecordNo == record;
  } else {
    found = FindPosition(bookmark, true);
  }
  if (stood == csBeforeFirst || stood == csBehindLast) {
    const int beyond = stood == csBeforeFirst ? -1 : 1;
    const TStanding reached = place_.Standing;
    Step(beyond);
    if (place_.Standing == stood) return;
    Step(-beyond);
    place_.Standing = reached;
  }
  if (place_.Standing == csOnRecord && (!found || stood == csInGap)) place_.Standing = csInGap;
}

void TLocalCursor::Resync() {
  Attempt([&] {
    if (place_.Standing == csBeforeFirst && place_.PositionNo == 0) return GoBeforeFirst();  // it had no record
    TKeyBuffer bookmark;
    if (InRecordOrder())
      Store<std::int32_t>(bookmark.data(), record::Link(record_.data()));
    else
      BuildKey(record_.data(), bookmark.data());
    GoBackTo(bookmark.data(), place_.Standing);
  });
  FetchCurrentRecord();
}

void TLocalCursor::RecalcBounds() {
  Attempt([&] {
    ComputeRangeBounds();
    if (!filtered_) return;
    RefilterAll();
    CombineFilters();
  });
}

// The cursor is about to go to the appended record, and leaves the edge where it may have stood.
void TLocalCursor::RecalcBoundsAfterAppend(int record_no, const std::uint8_t* record) {
  ComputeRangeBounds();
  if (filtered_) FilterRecordChanged(record_no, record);
  place_.Standing = csOnRecord;
}

void TLocalCursor::RecalcBoundsAfterDelete(int record_no) {
  ComputeRangeBounds();
  if (filtered_) FilterRecordDeleted(record_no);
}
