#pragma once

#include <memory>

#include "imaging/byte_reader.h"

// How the samples of a row of colours lie.
struct TRowLayout {
  bool BlueFirst = false, Alpha = false;
  int Bits = 8;  // or 16
  TByteOrder Order = boHighFirst;
};

// The colour profile that a picture file brings along. Colours that were made for another kind of screen, as Display P3
// and Adobe RGB are, become those of sRGB, which everything here is painted in.
class TColorProfile {
 public:
  TColorProfile() = default;

  // From the bytes of an ICC profile. One that is damaged, is not about red, green and blue, or is sRGB's own converts
  // nothing, and the picture is read as if it had none.
  TColorProfile(TByteSpan icc, const TRowLayout& layout);

  bool Converts() const { return transform_ != nullptr; }
  void Convert(std::span<std::uint8_t> row) const;

 private:
  std::shared_ptr<void> transform_;  // the library's
  std::size_t pixel_size_ = 3;
};
