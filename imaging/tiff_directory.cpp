/*
 * Reads the directory of a TIFF into a map from tag to entry and fetches the values when they are
 * asked for. An entry keeps its last four bytes as they stand, because only type and count tell
 * whether they are values or an offset. Later calls go back to the stream, so it must outlive the
 * object, and its position changes with them. Offsets count from where the stream stood at
 * construction.
 */
#include "imaging/tiff_directory.h"

#include "imaging/picture_graphic.h"

namespace {

enum TFieldType {
  ftByte = 1,
  ftAscii,
  ftShort,
  ftLong,
  ftRational,
  ftSignedByte,
  ftUndefined,
  ftSignedShort,
  ftSignedLong
};

// An unknown type has size 0, so ReadTagBytes finds no bytes and ReadTagValues never loops over
// values without length.
std::size_t SizeOf(int field_type) {
  switch (field_type) {
    case ftByte:
    case ftAscii:
    case ftSignedByte:
    case ftUndefined: return 1;
    case ftShort:
    case ftSignedShort: return 2;
    case ftLong:
    case ftSignedLong: return 4;
    case ftRational: return 8;
    default: return 0;
  }
}

// Rounds to the nearest: 7/2 gives (7 + 1) / 2 = 4. The sum needs the 64 bits. A denominator of 0
// gives 0.
std::uint32_t ReadFraction(TByteReader& values) {
  const std::uint64_t numerator = values.Long(), denominator = values.Long();
  return denominator ? static_cast<std::uint32_t>((numerator + denominator / 2) / denominator) : 0;
}

}  // namespace

TTIFFDirectory::TTIFFDirectory(TStream& stream)
    : stream_(stream), origin_(stream.Position()), size_(BytesLeft(stream)) {
  const TByteBuffer header = Read(0, 8);
  if (TByteReader(header).Text(2) == "MM") order_ = boHighFirst;
  if (TByteReader(header, order_).At(2).Word() != 42) RaisePictureFault(pfNoSuchFormat, TIFFName);

  const std::int64_t offset = TByteReader(header, order_).At(4).Long();
  const int count = TByteReader(Read(offset, 2), order_).Word();
  // An entry takes 2 bytes for the tag, 2 for the type, 4 for the count and 4 for the field.
  const TByteBuffer table = Read(offset + 2, count * 12);
  for (TByteReader entry(table, order_); !entry.Rest().empty();) {
    const std::uint16_t tag = entry.Word(), type = entry.Word();
    const std::uint32_t values = entry.Long();
    const TByteSpan field = entry.Take(4);
    // Of entries with the same tag the first is kept.
    entries_.try_emplace(tag, TTagEntry{type, values, {field.begin(), field.end()}});
  }
}

TByteBuffer TTIFFDirectory::Read(std::int64_t offset, std::int64_t count) const {
  stream_.SetPosition(origin_ + offset);
  return ReadExactly(stream_, count);
}

void TTIFFDirectory::ReadUpTo(std::int64_t offset, std::int64_t count, TByteBuffer& bytes) const {
  // An offset behind the end gives no bytes instead of an exception, unlike Read.
  const auto size = static_cast<std::size_t>(std::clamp<std::int64_t>(size_ - offset, 0, count));
  if (size > bytes.capacity()) bytes = TByteBuffer();  // never two at once
  bytes.resize(size);
  stream_.SetPosition(origin_ + offset);
  stream_.ReadBuffer(bytes.data(), std::ssize(bytes));
}

TByteBuffer TTIFFDirectory::ReadTagBytes(TTIFFTag tag) const {
  if (!Has(tag)) return {};
  const TTagEntry& entry = entries_.at(tag);
  const auto size = static_cast<std::int64_t>(SizeOf(entry.FieldType)) * entry.ValueCount;
  // Two shorts fit into the field; three take 6 bytes and lie at an offset.
  if (size <= 4) return {entry.ValueField.begin(), entry.ValueField.begin() + size};
  return Read(TByteReader(entry.ValueField, order_).Long(), size);
}

std::vector<std::uint32_t> TTIFFDirectory::ReadTagValues(TTIFFTag tag) const {
  const TByteBuffer bytes = ReadTagBytes(tag);
  if (bytes.empty()) return {};
  const int type = entries_.at(tag).FieldType;
  if (type == ftUndefined) return {};
  std::vector<std::uint32_t> values;
  for (TByteReader reader(bytes, order_); !reader.Rest().empty();)
    values.push_back(type == ftRational ? ReadFraction(reader) : reader.Number(SizeOf(type)));
  return values;
}

// An empty list counts as absent, whether the tag is missing or its type gives no numbers.
std::uint32_t TTIFFDirectory::TagValue(TTIFFTag tag, std::uint32_t absent) const {
  const std::vector<std::uint32_t> values = ReadTagValues(tag);
  return values.empty() ? absent : values[0];
}
