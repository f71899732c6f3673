#include <algorithm>
#include <cstring>

#include "db/cursor/data_cursor.h"
#include "db/values/collation.h"
#include "db/values/text_helpers.h"
#include "platform/core/text.h"

// How the keys of the current index are made and compared.

namespace {

int Sign(int order) { return (order > 0) - (order < 0); }

}  // namespace

const std::string& TDataCursor::GetIndexName() const {
  static const std::string none;
  return key_ ? key_->Desc.Name : none;
}

void TDataCursor::BuildKey(const std::uint8_t* record, std::uint8_t* key) const { BuildKey(*key_, record, key); }

void TDataCursor::BuildKey(const TKeyInfo& info, const std::uint8_t* record, std::uint8_t* key) const {
  std::memset(key, 0, info.Desc.KeySize);
  for (const TKeyField& field : info.Fields) {
    const std::uint8_t* at = record + field.Desc.Offset;
    if (!field.Desc.IsAutoInc() && *at++ == 0) {
      EncodeNullKey(field.Desc, key + field.At, field.Descending, language_id_);
      continue;
    }
    key[field.At] = 1;
    EncodeFieldKey(field.Desc, at, key + field.At, info.Desc.CaseInsensitive, field.Descending, language_id_, sort_id_);
  }
  if (!info.Desc.Unique && !info.Fields.empty()) EncodeInt32Key(key + info.FieldsSize, record::Identity(record));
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

// Makes the lowest or highest key that begins with the first `length` bytes of `key`. In a table with a language its
// lowest or highest character fills texts, and a descending field of an ascending index takes the other one.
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

int TDataCursor::SegmentsSize(int field_count) const {
  const auto count = std::min(static_cast<std::size_t>(std::max(field_count, 0)), key_->Fields.size());
  return count == 0 ? 0 : key_->Fields[count - 1].At + key_->Fields[count - 1].Size;
}

bool TDataCursor::FindRecord(const std::uint8_t* values, const TSearch& search, std::uint8_t* found) {
  if (InRecordOrder() || !values) return false;
  TKeyBuffer key;
  BuildKey(values, key.data());
  return FindKey(key.data(), search, found);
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

int TDataCursor::CompareBookmarks(const std::uint8_t* a, const std::uint8_t* b) const {
  if (!InRecordOrder()) return CompareKeys(a, b, key_->Desc.KeySize);
  const auto x = Load<std::int32_t>(a), y = Load<std::int32_t>(b);
  return (x > y) - (x < y);
}

int TDataCursor::FindIndex(std::string_view name) const {
  for (int i = 0; i <= GetIndexCount(); ++i)
    if (SameText(Trim(GetIndexDesc(i).Name), Trim(name))) return i;
  return -1;
}
