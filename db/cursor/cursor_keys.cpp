#include <algorithm>
#include <cstring>

#include "db/cursor/local_cursor.h"

// --- The current index ---------------------------------------------------------------------------------------------

void TLocalCursor::SelectIndex(int index_no) {
  key_ = index_no == RecordOrder ? nullptr : &shared_->GetKeyInfo(index_no);
  index_no_ = index_no;
}

void TLocalCursor::DefinitionsChanged() {
  language_id_ = static_cast<std::uint16_t>(table_->Data().GetLanguageID());
  sort_id_ = static_cast<std::uint16_t>(table_->Data().GetSortID());
  shared_->DefinitionsChanged();
  SelectIndex(index_no_ == RecordOrder || index_no_ >= DeletedIndex || index_no_ <= GetIndexCount() ? index_no_
                                                                                                    : PrimaryIndex);
}

void TLocalCursor::SetIndexName(const std::string& name) {
  const int index_no = FindIndex(name);
  if (index_no < 0) Raise(ENGINE_INVALIDINDEXNAME, {}, name);
  SwitchToIndex(index_no);
}

void TLocalCursor::SwitchToIndex(int index_no) {
  // A clone may have deleted an index, so that another one now has the number of the current index.
  if (index_no == index_no_ && (!key_ || key_->Desc.Name == GetIndexDesc(index_no).Name)) return;
  const TStanding stood = place_.Standing;
  const int record_no = IsBOF() || IsEOF() ? 0 : place_.RecordNo;
  const std::int32_t identity = record::Identity(record_.data());
  const TReading reading(*this);
  if (table_->ReadLock()) FollowChanges();                // now, because the cursor's place is a key of the old index
  const bool bitmaps_hold = filtered_ && !range_active_;  // without a range they do not depend on the index
  ClearRange();
  SelectIndex(index_no);
  ForgetKey();
  UpdateFilterState();
  if (filtered_ && !bitmaps_hold)
    RecalcBounds();
  else
    Attempt([&] { ComputeRangeBounds(); });
  if (record_no > 0 && record_no <= GetPhysicalRecordCount()) {
    // Following the changes may have moved the cursor off its record, because others had changed the record's old key.
    const TRecordPin record = ReadRecord(record_no);
    if (!record->GetDeleted() && record->GetAutoInc() == identity) {
      std::copy_n(record->Data(), record->GetSize(), record_.begin());
      place_.Standing = stood;
    }
  }
  Resync();
}

// --- Keys ----------------------------------------------------------------------------------------------------------

void TLocalCursor::BuildSystemKey(const std::uint8_t* record, std::uint8_t* key) {
  key[0] = record::Status(record);
  EncodeInt32Key(key + 1, record::Identity(record));
}

void TLocalCursor::SetMinKey(std::uint8_t* key) const { FillKey(key, 0, key_->Desc.Descending); }
void TLocalCursor::SetMaxKey(std::uint8_t* key) const { FillKey(key, 0, !key_->Desc.Descending); }
void TLocalCursor::FillKeyLow(std::uint8_t* key, int length) const { FillKey(key, length, false); }
void TLocalCursor::FillKeyHigh(std::uint8_t* key, int length) const { FillKey(key, length, true); }

// --- Searches ------------------------------------------------------------------------------------------------------

// The first key that is not below `key`: Position is its place, Equal whether it is `key`. Page and Entry lead to it
// only when it is equal. Otherwise they may stop at the key before, when that is the last one of its leaf.
TLeafEntry TLocalCursor::FindLowerBound(const std::uint8_t* key) {
  TLeafEntry at = table_->Index().FindLeaf(*this, [&](const TPage& page, int& entry, int& position) {
    return page.SearchKey(*this, key, true, entry, position);
  });
  if (at && !at.Equal && CompareKeys(at.Page->GetKey(at.Entry), key, at.Page->GetKeySize()) < 0) ++at.Position;
  return at;
}

TLocalCursor::TKeyRange TLocalCursor::FindKeyRange(const std::uint8_t* low, const std::uint8_t* high) {
  return Attempt([&]() -> TKeyRange {
    const int size = key_->Desc.KeySize;
    if (CompareKeys(low, high, size) > 0) return {};
    const TLeafEntry first = FindLowerBound(low);
    if (!first) return {};
    TLeafEntry last = table_->Index().FindLeaf(
        *this, [&](const TPage& page, int& entry, int& position) { page.FindLastPos(*this, high, entry, position); });
    if (last && CompareKeys(last.Page->GetKey(last.Entry), high, size) > 0) --last.Position;
    return first.Position > last.Position ? TKeyRange{} : TKeyRange{first.Position, last.Position};
  });
}

bool TLocalCursor::IndexesKnowAllRecords() {
  const TReading reading(*this);
  return Attempt([&] {
    const TOtherIndex selected(*this, DeletedIndex);
    TKeyBuffer low, high;
    SetMinKey(low.data());
    SetMaxKey(high.data());
    return FindKeyRange(low.data(), high.data()).Count() == GetPhysicalRecordCount() && IndexesKnowNewestRecord();
  });
}

// An index of an older copy may have the right number of keys, but not that of the newest record.
bool TLocalCursor::IndexesKnowNewestRecord() {
  const std::int32_t newest = table_->Data().GetLastAutoInc();
  TKeyBuffer key;
  for (const std::uint8_t status : {record::Active, record::Deleted}) {
    key[0] = status;
    EncodeInt32Key(&key[1], newest);
    const TLeafEntry at = FindLowerBound(key.data());
    if (!at.Equal) continue;
    const TRecordPin record = ReadRecord(at.Page->GetKeyPointer(at.Entry));
    if (record->GetAutoInc() != newest || record->GetDeleted() != (status == record::Deleted)) return false;
    for (int i = HasInternalPrimaryIndex() ? 1 : 0; i <= GetIndexCount() && !record->GetDeleted(); ++i) {
      const TOtherIndex selected(*this, i);
      BuildKey(record->Data(), key.data());
      if (!KeyExists(key.data(), record->GetNumber())) return false;
    }
    return true;
  }
  // No index knows the newest record. That is right when a restructuring has left it out, as it does with deleted ones.
  for (int number = 1; number <= GetPhysicalRecordCount(); ++number)
    if (ReadRecord(number, raNextInFile)->GetAutoInc() == newest) return false;
  return true;
}

TPagePin TLocalCursor::ReadPage(int page_no) {
  TPagePin page;
  while (!table_->Index().ReadPage(*this, page_no, page)) {
  }
  return page;
}

void TLocalCursor::ScanKeyRange(const std::uint8_t* low, const std::uint8_t* high, TRecordsBitmap& bitmap) {
  Attempt([&] {
    if (CompareKeys(low, high, key_->Desc.KeySize) > 0) return;
    TLeafEntry at = table_->Index().FindLeaf(*this, [&](const TPage& page, int& entry, int& position) {
      return page.SearchKey(*this, low, true, entry, position);
    });
    if (!at) return;
    if (!at.Equal && CompareKeys(at.Page->GetKey(at.Entry), low, key_->Desc.KeySize) < 0) ++at.Entry;
    for (int pages = table_->Index().GetPageCount(); at.Page->AddRangeToBitmap(*this, high, at.Entry, bitmap);) {
      const int next = at.Page->GetNextPage();
      if (next == 0) return;
      if (--pages < 0) table_->Index().RaiseCorrupt(index_no_);  // the chain runs in a circle
      at.Page = ReadPage(next);
      at.Entry = 1;
    }
  });
}

// Goes to the record with that key, and returns whether it is shown. Without one a `nearest` search goes to the first
// shown record behind, or else behind the last record; an exact one stays.
bool TLocalCursor::FindPosition(const std::uint8_t* key, bool nearest) {
  return Attempt([&] {
    if (GetRecordCount() == 0) {
      ClearPosition();
      return false;
    }
    const TLeafEntry at = FindLowerBound(key);
    if (!at) table_->Index().RaiseCorrupt(index_no_);
    const bool shown = at.Equal && (filtered_ ? visible_.GetBit(at.Page->GetKeyPointer(at.Entry))
                                              : at.Position >= range_first_ && at.Position <= range_last_);
    if (shown)
      Take({.Page = at.Page.Get(), .Pin = {}, .Entry = at.Entry, .PositionNo = at.Position});
    else if (nearest && !MoveToShown(at.Position, 1))
      GoBehindLast();
    return shown;
  });
}

bool TLocalCursor::FindKey(const std::uint8_t* key, const TSearch& search, std::uint8_t* found) {
  if (InRecordOrder() || !key) return false;
  const TReading reading(*this);
  const int all = static_cast<int>(key_->Fields.size());
  const int fields = std::clamp(search.FieldCount, 0, all);
  const bool some = (fields > 0 && fields < all) || !key_->Desc.Unique || (fields == 0 && search.PartialLength > 0);

  TKeyBuffer wanted{};
  std::memcpy(wanted.data(), key, key_->Desc.KeySize);
  int length = key_->Desc.KeySize;
  if (some) {
    length = SegmentsSize(fields == 0 && search.PartialLength == 0 ? all : fields);
    if (search.PartialLength > 0) length = std::min(length + 1 + search.PartialLength, SegmentsSize(fields + 1));
    FillKey(wanted.data(), length, key_->Desc.Descending);
  }
  const bool hit = Attempt([&] {
    bool is_it = FindPosition(wanted.data(), some || search.Nearest);
    if (some) is_it = GetRecordCount() > 0 && CurrentKey() && CompareKeys(CurrentKey(), wanted.data(), length) == 0;
    if (place_.Standing == csBehindLast) MoveToLast();
    FetchCurrentRecord();
    return is_it;
  });
  if (found) std::memcpy(found, record_.data(), record_.size());
  return hit;
}

// --- The range -----------------------------------------------------------------------------------------------------

void TLocalCursor::ClearRange() {
  range_active_ = false;
  range_start_.fill(0);
  range_end_.fill(0xFF);
}

// Shows a range, which is set before anything is read: the old one may be what makes each read fail. After a failure
// the new one holds from the next read on, for nobody has asked for the rows of the old one.
void TLocalCursor::ShowRange() {
  try {
    if (TableChanged()) LookAnewAtNextRead();  // single changes would go into the filters' sets of the old range
    const TReading reading(*this);
    RecalcBounds();
    Resync();
  } catch (...) {
    LookAnewAtNextRead();
    throw;
  }
}

void TLocalCursor::SetRange(const std::uint8_t* start_key, int start_field_count, const std::uint8_t* end_key,
                            int end_field_count) {
  if (InRecordOrder()) return;
  const auto limit = [&](const std::uint8_t* key, int field_count, bool end) {
    const bool high = end != key_->Desc.Descending;
    const int all = static_cast<int>(key_->Fields.size());
    // The bytes behind the key count when a temporary index cannot stay unique: its keys get longer then.
    TKeyBuffer edge;
    edge.fill(high ? 0xFF : 0);
    if (!key) {
      FillKey(edge.data(), 0, high);
      return edge;
    }
    std::memcpy(edge.data(), key, key_->Desc.KeySize);
    const int fields = field_count <= 0 ? all : std::min(field_count, all);
    if (fields < all || !key_->Desc.Unique) FillKey(edge.data(), SegmentsSize(fields), high);
    return edge;
  };
  range_start_ = limit(start_key, start_field_count, false);
  range_end_ = limit(end_key, end_field_count, true);
  range_active_ = true;
  ShowRange();
}

void TLocalCursor::ResetRange() {
  if (InRecordOrder()) return;
  ClearRange();
  ShowRange();
}

void TLocalCursor::ComputeRangeBounds() {
  if (refiltering_) return;
  const int count = GetTableRecordCount();
  TKeyRange range{count > 0 ? 1 : 0, count};
  if (range_active_ && !InRecordOrder()) range = FindKeyRange(range_start_.data(), range_end_.data());
  range_first_ = range.First;
  range_last_ = range.Last;
  range_changes_ = table_->GetChangeCount();
}
