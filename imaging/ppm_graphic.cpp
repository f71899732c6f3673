/*
 * Reads the six portable formats, P1 to P6, into a palette or an RGB picture. TPortableMap parses
 * the header in its constructor and then hands out rows from the top, unpacked or scaled where the
 * stored form is not what the converter expects. All reading goes through one view of the bytes
 * that shrinks from the front, so the order of the calls must be the order of the file.
 */
#include "imaging/ppm_graphic.h"

#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TPPMGraphic) {}

namespace {

constexpr std::string_view Name = "PBM, PGM or PPM";

// The header is read at once; then row after row comes as one bit a pixel, or 8 bits a sample.
class TPortableMap {
 public:
  explicit TPortableMap(TByteSpan bytes);

  int Width() const { return width_; }
  int Height() const { return height_; }
  // Kinds 1 to 3 are written in digits and 4 to 6 in bytes. Both groups go from bitmap over grey
  // to colour, so 3 and 6 have three samples.
  int Samples() const { return kind_ % 3 == 0 ? 3 : 1; }
  int Bits() const { return kind_ % 3 == 1 ? 1 : 8; }
  TByteSpan NextRow();

 private:
  bool Plain() const { return kind_ <= 3; }
  std::size_t StoredRowSize() const { return RowSize(width_, Samples() * (most_ > 255 ? 16 : Bits())); }
  TByteSpan Take(std::size_t count);
  char PeekChar() const { return rest_.empty() ? '\0' : static_cast<char>(rest_[0]); }
  char ReadChar() { return static_cast<char>(Take(1)[0]); }
  void SkipComment();
  int ReadDigit();
  int ReadNumber();
  void SkipLastBlank();
  std::uint8_t Scaled(int value) const {
    // The added half rounds to the nearest: with a maximum of 15, a 7 becomes (1785 + 7) / 15 =
    // 119.
    return static_cast<std::uint8_t>((std::min(value, most_) * 255 + most_ / 2) / most_);
  }

  TByteSpan rest_;
  int kind_, width_, height_, most_ = 1;
  TByteBuffer row_;
};

TPortableMap::TPortableMap(TByteSpan bytes) : rest_(bytes) {
  if (ReadChar() != 'P') RaisePictureFault(pfNoSuchFormat, Name);
  kind_ = ReadChar() - '0';
  if (kind_ < 1 || kind_ > 6) RaisePictureFault(pfNoSuchFormat, Name);
  width_ = ReadNumber();
  height_ = ReadNumber();
  if (Bits() > 1) most_ = ReadNumber();
  if (most_ < 1 || most_ > 0xFFFF) RaisePictureFault(pfColorFormat, Name);
  CheckPictureSize(width_, height_, Name);
  if (!Plain()) SkipLastBlank();
  // This is the least that a kind can take: digits need a byte or more for a sample, 16-bit
  // samples need two.
  if (rest_.size() < RowSize(width_, Samples() * Bits()) * static_cast<std::size_t>(height_))
    RaisePictureFault(pfReadFault, "PPM");
}

TByteSpan TPortableMap::Take(std::size_t count) {
  if (count > rest_.size()) RaisePictureFault(pfReadFault, "PPM");
  const TByteSpan bytes = rest_.first(count);
  rest_ = rest_.subspan(count);
  return bytes;
}

void TPortableMap::SkipComment() {
  while (PeekChar() != '\n' && PeekChar() != '\r') ReadChar();
}

int TPortableMap::ReadDigit() {
  for (;;) {
    const char c = ReadChar();
    if (IsDigit(c)) return c - '0';
    if (c == '#') SkipComment();
  }
}

int TPortableMap::ReadNumber() {
  // Stops the growth before an int overflows, as one more digit gives 1,000,000,009 at most.
  constexpr int too_large = 100'000'000;
  int value = ReadDigit();
  while (IsDigit(PeekChar())) value = std::min(value * 10 + ReadChar() - '0', too_large);
  return value;
}

// One stands between the header and the bytes. CR LF is one, unless the pixels would be too few without that LF.
void TPortableMap::SkipLastBlank() {
  if (PeekChar() == '#') SkipComment();
  // With one row of two 8-bit grey pixels, three bytes after the CR mean that the LF is skipped;
  // with two bytes it is a pixel.
  if (ReadChar() == '\r' && PeekChar() == '\n' && rest_.size() > StoredRowSize() * static_cast<std::size_t>(height_))
    ReadChar();
}

// The row points into the file or into row_, which the next call overwrites.
TByteSpan TPortableMap::NextRow() {
  const TByteSpan stored = Plain() ? TByteSpan() : Take(StoredRowSize());
  if (!Plain() && (Bits() == 1 || most_ == 255)) return stored;
  row_.assign(RowSize(width_, Samples() * Bits()), 0);
  if (Bits() == 1) {
    // Digits may stand without blanks between them, so a single one is read for a pixel. Pixel 10
    // goes to bit 5 of byte 1.
    for (int x = 0; x < width_; ++x)
      row_[static_cast<std::size_t>(x / 8)] |= static_cast<std::uint8_t>((ReadDigit() & 1) << (7 - x % 8));
    return row_;
  }
  for (std::size_t i = 0; i < row_.size(); ++i)
    row_[i] = Scaled(Plain() ? ReadNumber() : most_ > 255 ? stored[2 * i] << 8 | stored[2 * i + 1] : stored[i]);
  return row_;
}

}  // namespace

void TPPMGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  const TByteBuffer bytes = ReadToEnd(stream);
  TPortableMap map(bytes);
  ExpectPixels(map.Samples() == 3 ? psRGB : psIndexed, map.Bits());
  SetPalette(converter_.MakeGreyPalette(map.Bits() == 1));
  SetSizeFromFile(map.Width(), map.Height(), PixelsIn(std::ssize(bytes), exNone, map.Samples() * map.Bits()), Name);
  for (int y = 0; y < Height(); ++y) converter_.ConvertPixels(map.NextRow(), ScanLine(y), Width());
  Changed();
}
