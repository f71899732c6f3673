#pragma once

#include <map>

#include "imaging/byte_reader.h"

constexpr std::string_view TIFFName = "TIF/TIFF";

enum TTIFFTag : std::uint16_t {
  tagImageWidth = 256,
  tagImageLength = 257,
  tagBitsPerSample = 258,
  tagCompression = 259,
  tagPhotometric = 262,
  tagFillOrder = 266,
  tagStripOffsets = 273,
  tagOrientation = 274,
  tagSamplesPerPixel = 277,
  tagRowsPerStrip = 278,
  tagStripByteCounts = 279,
  tagPlanarConfiguration = 284,
  tagT4Options = 292,
  tagPredictor = 317,
  tagColorMap = 320,
  tagTileWidth = 322,
  tagInkSet = 332,
  tagExtraSamples = 338,
  tagSampleFormat = 339,
  tagYCbCrSubSampling = 530,
  tagReferenceBlackWhite = 532,
  tagColorProfile = 34675
};

// The tags of the first picture of the TIFF data that begin at a stream's position. Raises EInvalidGraphic for what is
// no TIFF, EReadError for values that lie beyond the end.
class TTIFFDirectory {
 public:
  explicit TTIFFDirectory(TStream& stream);

  TByteOrder ByteOrder() const { return order_; }
  std::int64_t Size() const { return size_; }  // of the data

  bool Has(TTIFFTag tag) const { return entries_.contains(tag); }
  std::uint32_t TagValue(TTIFFTag tag, std::uint32_t absent) const;  // the first
  std::vector<std::uint32_t> ReadTagValues(TTIFFTag tag) const;  // fractions rounded; none of a type that is no number
  TByteBuffer ReadTagBytes(TTIFFTag tag) const;                  // as they are stored

  // As many of the bytes as there are.
  void ReadUpTo(std::int64_t offset, std::int64_t count, TByteBuffer& bytes) const;

 private:
  struct TTagEntry {
    std::uint16_t FieldType;
    std::uint32_t ValueCount;
    TByteBuffer ValueField;  // the values where they fit into four bytes, else their offset
  };
  TByteBuffer Read(std::int64_t offset, std::int64_t count) const;

  TStream& stream_;
  std::int64_t origin_, size_;
  TByteOrder order_ = boLowFirst;
  std::map<std::uint16_t, TTagEntry> entries_;
};
