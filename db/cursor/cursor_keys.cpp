#include <algorithm>
#include <cstring>

#include "db/cursor/data_cursor.h"
#include "db/storage/collation.h"
#include "db/storage/text_helpers.h"
#include "platform/core/text.h"

namespace {

using TKeyBuffer = std::array<std::uint8_t, KeyBufferSize>;

// Of a key in the full-text index.
constexpr int WordAt = 3, WordEnd = 64;

int Sign(int order) { return (order > 0) - (order < 0); }

}  // namespace

// --- The current index ---------------------------------------------------------------------------------------------

bool TDataCursor::InRecordOrder() const {
  return index_no_ == RecordOrder || (index_no_ == PrimaryIndex && HasInternalPrimaryIndex());
}

const std::string& TDataCursor::GetIndexName() const {
  static const std::string none;
  return key_ ? key_->Desc.Name : none;
}

void TDataCursor::SelectIndex(int index_no) {
  key_ = index_no == RecordOrder ? nullptr : &shared_->GetKeyInfo(index_no);
  index_no_ = index_no;
}

void TDataCursor::DefinitionsChanged() {
  language_id_ = static_cast<std::uint16_t>(table_->Data().GetLanguageID());
  sort_id_ = static_cast<std::uint16_t>(table_->Data().GetSortID());
  shared_->DefinitionsChanged();
  SelectIndex(index_no_ == RecordOrder || index_no_ >= DeletedIndex || index_no_ <= GetIndexCount() ? index_no_
                                                                                                    : PrimaryIndex);
}

void TDataCursor::SetIndexName(const std::string& name) {
  const int index_no = table_->Index().FindIndex(name);
  if (index_no < 0) Raise(ENGINE_INVALIDINDEXNAME, {}, name);
  SwitchToIndex(index_no);
}

void TDataCursor::SwitchToIndex(int index_no) {
  if (index_no != index_no_) UseIndex(index_no);
}

void TDataCursor::UseIndex(int index_no) {
  const TReading reading(*this);
  const bool bitmaps_hold = filtered_ && !range_active_;  // they know no order
  ClearRange();
  SelectIndex(index_no);
  UpdateFilterState();
  if (filtered_ && !bitmaps_hold)
    RecalcBounds();
  else
    Attempt([&] { ComputeRangeBounds(); });
  Resync();
}

// --- Keys ----------------------------------------------------------------------------------------------------------

void TDataCursor::BuildKey(const std::uint8_t* record, std::uint8_t* key) const { BuildKey(*key_, record, key); }

void TDataCursor::BuildKey(const TKeyInfo& info, const std::uint8_t* record, std::uint8_t* key) const {
  std::memset(key, 0, info.Desc.KeySize);
  for (const TKeyField& field : info.Fields) {
    const std::uint8_t* at = record + field.Desc.Offset;
    if (!field.Desc.IsAutoInc() && *at++ == 0) {
      std::fill_n(key + field.At, field.Size, NullKeyByte(field.Descending, language_id_));
      continue;
    }
    key[field.At] = 1;
    EncodeFieldKey(field.Desc, at, key + field.At, info.Desc.CaseInsensitive, field.Descending, language_id_, sort_id_);
  }
  if (!info.Desc.Unique && !info.Fields.empty()) EncodeInt32Key(key + info.FieldsSize, record::Identity(record));
}

void TDataCursor::BuildSystemKey(const std::uint8_t* record, std::uint8_t* key) {
  key[0] = record::Status(record);
  EncodeInt32Key(key + 1, record::Identity(record));
}

int TDataCursor::CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int size) const {
  if (!key_ || key_->ByteOrder != 0) return CompareKeyBytes(a, b, size, key_ && key_->ByteOrder < 0);

  const auto compare_texts = [&](int from, int length) {
    const auto room = static_cast<std::size_t>(length);
    return CompareLocaleStrings(language_id_, sort_id_, StoredText(a + from, room), false, 0,
                                StoredText(b + from, room));
  };
  if (index_no_ == TextIndex) {
    if (const int order = CompareKeyBytes(a, b, std::min(size, WordAt))) return order;
    if (size <= WordAt) return 0;
    if (const int order = compare_texts(WordAt, std::min(size, WordEnd) - WordAt)) return order;
    return size <= WordEnd ? 0 : CompareKeyBytes(a + WordEnd, b + WordEnd, size - WordEnd);
  }

  for (const TKeyField& field : key_->Fields) {
    const int length = std::min(field.Size, size - field.At);
    if (length <= 0) return 0;
    const bool descending = key_->Desc.Descending || field.Descending;
    const bool text = field.Desc.Type == eftString && length > 1;
    int order = CompareKeyBytes(a + field.At, b + field.At, text ? 1 : length);
    if (order == 0 && text) order = compare_texts(field.At + 1, length - 1);
    if (order != 0) return descending ? -order : Sign(order);
  }
  const int rest = size - key_->FieldsSize;
  if (rest <= 0) return 0;
  return CompareKeyBytes(a + key_->FieldsSize, b + key_->FieldsSize, rest, key_->Desc.Descending);
}

// The lowest or highest key that begins with the first `length` bytes. Where a language sorts texts, its own lowest and
// highest characters do that, and a descending field of an ascending index has them the other way round.
void TDataCursor::FillKey(std::uint8_t* key, int length, bool high) const {
  const int size = key_->Desc.KeySize;
  const auto fill = [&](int from, int to, std::uint8_t value) {
    if (from = std::max(from, length); from < to) std::memset(key + from, value, static_cast<std::size_t>(to - from));
  };
  const auto byte_of = [](bool highest) { return static_cast<std::uint8_t>(highest ? 0xFF : 0); };
  if (language_id_ == 0 || index_no_ == DeletedIndex) return fill(0, size, byte_of(high));

  const TCharMap& map = GetLanguageCharMap(language_id_, sort_id_);
  const auto char_of = [&](bool highest) { return highest ? map.back() : map.front(); };
  if (index_no_ == TextIndex) {
    fill(0, WordAt, byte_of(high));
    fill(WordAt, WordEnd, char_of(high));
    return fill(WordEnd, size, byte_of(high));
  }
  for (const TKeyField& field : key_->Fields) {
    const bool highest = high != field.Descending;
    fill(field.At, field.At + 1, byte_of(highest));
    fill(field.At + 1, field.At + field.Size, field.Desc.Type == eftString ? char_of(highest) : byte_of(highest));
  }
  fill(key_->FieldsSize, size, byte_of(high));
}

void TDataCursor::SetMinKey(std::uint8_t* key) const { FillKey(key, 0, key_->Desc.Descending); }
void TDataCursor::SetMaxKey(std::uint8_t* key) const { FillKey(key, 0, !key_->Desc.Descending); }
void TDataCursor::FillKeyLow(std::uint8_t* key, int length) const { FillKey(key, length, false); }
void TDataCursor::FillKeyHigh(std::uint8_t* key, int length) const { FillKey(key, length, true); }

int TDataCursor::SegmentsSize(int field_count) const {
  const auto count = std::min(static_cast<std::size_t>(std::max(field_count, 0)), key_->Fields.size());
  return count == 0 ? 0 : key_->Fields[count - 1].At + key_->Fields[count - 1].Size;
}

// --- Searches ------------------------------------------------------------------------------------------------------

TLeafEntry TDataCursor::FindLowerBound(const std::uint8_t* key) {
  TLeafEntry at = table_->Index().FindLeaf(*this, [&](const TPage& page, int& entry, int& position) {
    return page.SearchKey(*this, key, true, entry, position);
  });
  // The last key of its leaf: the next leaf begins with the one that is wanted.
  if (at && !at.Equal && CompareKeys(at.Page->GetKey(at.Entry), key, at.Page->GetKeySize()) < 0) ++at.Position;
  return at;
}

TDataCursor::TKeyRange TDataCursor::FindKeyRange(const std::uint8_t* low, const std::uint8_t* high) {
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

TPagePin TDataCursor::ReadPage(int page_no) {
  TPagePin page;
  while (!table_->Index().ReadPage(*this, page_no, page)) {
  }
  return page;
}

void TDataCursor::ScanKeyRange(const std::uint8_t* low, const std::uint8_t* high, TRecordsBitmap& bitmap) {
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

// The first shown record whose key is not below this one; failing that the last one, at the end. An exact search leaves
// the position alone when it fails.
bool TDataCursor::FindPosition(const std::uint8_t* key, bool nearest, bool keep_crack) {
  return Attempt([&] {
    if (GetRecordCount() == 0) {
      ClearPosition();
      return false;
    }
    const bool was_at_begin = at_begin_, was_at_end = at_end_ && !at_begin_;
    const TLeafEntry at = FindLowerBound(key);
    if (!at) table_->Index().RaiseCorrupt(index_no_);
    const bool shown = at.Equal && (filtered_ ? visible_.GetBit(at.Page->GetKeyPointer(at.Entry))
                                              : at.Position >= range_first_ && at.Position <= range_last_);
    if (shown) {
      Take({.Page = at.Page.Get(), .Pin = {}, .Entry = at.Entry, .PositionNo = at.Position});
    } else {
      if (!nearest) return false;
      if (!MoveToShown(at.Position, 1)) {
        MoveToLast();
        at_end_ = true;
      }
    }
    // Whoever stood before the first record or behind the last one stays there, if it is still the first or last.
    const int to_edge = keep_crack && was_at_begin ? -1 : keep_crack && was_at_end ? 1 : 0;
    if (to_edge != 0) {
      at_begin_ = at_end_ = false;
      Step(to_edge);
      if (!at_begin_ && !at_end_) Step(-to_edge);
    }
    return shown;
  });
}

bool TDataCursor::FindRecord(const std::uint8_t* values, const TSearch& search, std::uint8_t* found) {
  if (InRecordOrder() || !values) return false;
  TKeyBuffer key;
  BuildKey(values, key.data());
  return FindKey(key.data(), search, found);
}

bool TDataCursor::FindKey(const std::uint8_t* key, const TSearch& search, std::uint8_t* found) {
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
    bool is_it = FindPosition(wanted.data(), some || search.Nearest, false);
    if (some) is_it = GetRecordCount() > 0 && CurrentKey() && CompareKeys(CurrentKey(), wanted.data(), length) == 0;
    if (at_end_ && !at_begin_) MoveToLast();
    FetchCurrentRecord();
    return is_it;
  });
  if (found) std::memcpy(found, record_.data(), record_.size());
  return hit;
}

// --- The range -----------------------------------------------------------------------------------------------------

void TDataCursor::ClearRange() {
  range_active_ = false;
  range_start_.fill(0);
  range_end_.fill(0xFF);
}

void TDataCursor::SetRange(const std::uint8_t* start_key, int start_field_count, const std::uint8_t* end_key,
                           int end_field_count) {
  if (InRecordOrder()) return;
  const auto limit = [&](const std::uint8_t* key, int field_count, bool end) {
    const bool high = end != key_->Desc.Descending;
    const int all = static_cast<int>(key_->Fields.size());
    TKeyBuffer edge{};
    if (!key) {
      FillKey(edge.data(), 0, high);
      return edge;
    }
    std::memcpy(edge.data(), key, key_->Desc.KeySize);
    const int fields = field_count <= 0 ? all : std::min(field_count, all);
    if (fields < all || !key_->Desc.Unique) FillKey(edge.data(), SegmentsSize(fields), high);
    return edge;
  };
  const TReading reading(*this);
  const TKeyBuffer start = limit(start_key, start_field_count, false), end = limit(end_key, end_field_count, true);
  range_start_ = start;
  range_end_ = end;
  range_active_ = true;
  RecalcBounds();
  Resync();
}

void TDataCursor::SetRangeToRecords(const std::uint8_t* start_values, int start_field_count,
                                    const std::uint8_t* end_values, int end_field_count) {
  if (InRecordOrder()) return;
  TKeyBuffer start, end;
  if (start_values) BuildKey(start_values, start.data());
  if (end_values) BuildKey(end_values, end.data());
  SetRange(start_values ? start.data() : nullptr, start_field_count, end_values ? end.data() : nullptr,
           end_field_count);
}

void TDataCursor::ResetRange() {
  if (InRecordOrder()) return;
  const TReading reading(*this);
  ClearRange();
  RecalcBounds();
  Resync();
}

void TDataCursor::ComputeRangeBounds() {
  if (refiltering_) return;
  const int count = GetTableRecordCount();
  TKeyRange range{count > 0 ? 1 : 0, count};
  if (range_active_ && !InRecordOrder()) range = FindKeyRange(range_start_.data(), range_end_.data());
  range_first_ = range.First;
  range_last_ = range.Last;
  range_changes_ = table_->GetChangeCount();
}
