/*
 * Loads the merged picture, which stands last in the file. The header picks the pixel scheme, and
 * the sections after it are taken in file order, since the length of one tells where the next
 * begins. The channels lie one behind the other but are read side by side, so that a whole row can
 * be converted at a time. Opacity, white that was mixed in and the colour profile are dealt with
 * afterwards, in that order, on the finished pixels.
 */
#include "imaging/psd_graphic.h"

#include "imaging/color_profile.h"
#include "imaging/run_length_decoders.h"
#include "platform/core/published.h"

PUBLISHED(TPSDGraphic) {}

namespace {

constexpr std::string_view Name = "PSD or PDD";
constexpr int LargeDocument = 2;    // a version with other lengths throughout
constexpr int ColorProfile = 1039;  // an image resource

enum TColorMode { cmBitmap, cmGrey, cmIndexed, cmRGB, cmInks, cmMultichannel = 7, cmDuotone, cmLab };
enum TCompression { coNone, coPackBits };

// The rows of one channel, from the top.
class TChannel {
 public:
  TChannel(TByteReader rows, std::optional<TByteReader> packed_sizes, std::size_t row_size)
      : rows_(rows), packed_sizes_(packed_sizes), row_(row_size) {}

  // The result lies in row_ and lasts until the next call. A packed row takes its length from the
  // table, so both readers move on together, and the span is as long as what was decoded.
  std::span<std::uint8_t> NextRow() {
    if (!packed_sizes_) return std::ranges::copy(rows_.Take(row_.size()), row_.data()), row_;
    TByteSpan packed = rows_.Take(packed_sizes_->Word());
    return {row_.data(), TPackbitsRLEDecoder().DecodeNext(packed, row_)};
  }

 private:
  TByteReader rows_;
  std::optional<TByteReader> packed_sizes_;
  TByteBuffer row_;
};

// Works on a copy of the reader, so the caller can still read the same sizes row by row.
std::size_t SumOfWords(TByteReader words) {
  std::size_t sum = 0;
  while (!words.Rest().empty()) sum += words.Word();
  return sum;
}

// The bytes of an image resource; none when it is not there or the section is damaged.
TByteSpan FindResource(TByteReader section, int wanted) {
  try {
    while (section.Text(4) == "8BIM") {
      const int id = section.Word();
      const std::size_t name = section.Byte();
      // A name of 4 letters takes 5 bytes with its length and one more to fill up, so 5 are
      // skipped here; an empty name still skips 1.
      section.Skip(name | 1);  // an even number with its length
      const std::size_t size = section.Long();
      const TByteSpan data = section.Take(size);
      if (id == wanted) return data;
      section.Skip(size % 2);
    }
  } catch (const EReadError&) {
  }
  return {};
}

// Whether the fourth channel of the merged picture is opacity, and not a selection that somebody saved: then the number
// of layers is negative.
bool HasOpacity(TByteSpan section) {
  // A count of -1 is stored as 0xFFFF, so the top bit is the sign. The size test keeps both reads
  // inside the section.
  TByteReader layers(section, boHighFirst);
  return section.size() >= 6 && layers.Long() > 0 && layers.Word() & 0x8000;
}

// Most programs merge the layers on white, some leave the colours as they are. On white none is darker than what of it
// shines through.
bool IsOnWhite(const TBitmap& picture) {
  // On white a colour is at least 255 - alpha, so the darkest one and alpha add up to 255 or more;
  // 254 is let through. At alpha 100, 154 passes and 153 ends the search.
  for (int y = 0; y < picture.Height(); ++y) {
    const TByteSpan row = picture.ScanLine(y);
    for (std::size_t at = 0; at + 4 <= row.size(); at += 4)
      if (std::ranges::min(row.subspan(at, 3)) + row[at + 3] < 254) return false;  // they round
  }
  return true;
}

// Undoes the mixing: at alpha 128, a stored 191 becomes (64 * 255 + 64) / 128 = 128. Alpha 0 would
// divide by zero and 255 has no white in it, so both are left alone. Rounding can bring the sum
// below zero, which then counts as black.
void TakeOffWhite(std::span<std::uint8_t> row) {
  for (std::size_t at = 0; at + 4 <= row.size(); at += 4)
    if (const int alpha = row[at + 3]; alpha > 0 && alpha < 255)
      for (std::uint8_t& color : row.subspan(at, 3))
        color = static_cast<std::uint8_t>(std::max((color + alpha - 255) * 255 + alpha / 2, 0) / alpha);
}

}  // namespace

struct TPSDGraphic::THeader {
  explicit THeader(TByteReader file) {
    if (file.Text(4) != "8BPS" || file.Word() == LargeDocument) RaisePictureFault(pfNoSuchFormat, Name);
    file.Skip(6);
    Channels = file.Word();
    Height = file.Long();
    Width = file.Long();
    Depth = file.Word();
    Mode = file.Word();
  }

  TPixelScheme Scheme() const {
    const bool bytes = Depth == 8 || Depth == 16;
    if (Channels >= 1 && ((Mode == cmBitmap && Depth == 1) || (Mode == cmIndexed && Depth == 8))) return psIndexed;
    if (Channels >= 1 && bytes && (Mode == cmGrey || Mode == cmDuotone)) return psIndexed;
    // A channel after the third makes this RGBA; whether it is opacity is settled later, by the
    // layer section.
    if (Channels >= 3 && bytes && (Mode == cmRGB || Mode == cmMultichannel)) return Channels == 3 ? psRGB : psRGBA;
    if (Channels >= 3 && bytes && Mode == cmLab) return psCIELab;
    if (Channels >= 4 && bytes && Mode == cmInks) return psCMYK;
    RaisePictureFault(pfColorFormat, Name);
  }

  std::uint32_t Width, Height;
  int Channels, Depth, Mode;
};

void TPSDGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  const TByteBuffer bytes = ReadToEnd(stream);
  TByteReader file(bytes, boHighFirst);
  const THeader header(file.Section(26));
  converter_.InputOptions = {poSwapBytes, poLabScaledL, poLabOffsetAB};
  ExpectPixels(header.Scheme(), header.Depth);
  ChoosePalette(header, file.Take(file.Long()));
  const TByteReader resources = file.Section(file.Long());
  const bool alpha = HasOpacity(file.Take(file.Long()));

  const int compression = file.Word();
  if (compression != coNone && compression != coPackBits) RaiseNotSupported(ppCompressionScheme, Name);
  const bool packed = compression == coPackBits;
  const int bits = header.Depth * converter_.InputSamplesPerPixel();
  SetSizeFromFile(header.Width, header.Height, PixelsIn(std::ssize(file.Rest()), packed ? exRunLength : exNone, bits),
                  Name);
  // A picture with a palette has no room for opacity in its pixels, so the second channel goes to
  // a bitmap of its own.
  TBitmap opacity = alpha && PixelFormat() == pf8bit && header.Channels > 1 ? NewOpacity() : TBitmap();
  ReadRows(header, file, packed, opacity);
  if (alpha) UseAlphaIfAny();
  if (!opacity.Empty()) UseOpacity(opacity);
  if (HasAlpha() && IsOnWhite(*this))
    for (int y = 0; y < Height(); ++y) TakeOffWhite(ScanLine(y));

  const TPixelScheme scheme = converter_.InputScheme();
  if (scheme != psRGB && scheme != psRGBA) return Changed();
  // Comes after TakeOffWhite, so that the profile is applied to colours without the white.
  const TColorProfile profile(FindResource(resources, ColorProfile), {.BlueFirst = true, .Alpha = scheme == psRGBA});
  for (int y = 0; y < Height() && profile.Converts(); ++y) profile.Convert(ScanLine(y));
  Changed();
}

void TPSDGraphic::ChoosePalette(const THeader& header, TByteSpan color_data) {
  if (PixelFormat() > pf8bit) return;
  if (header.Mode != cmIndexed) return SetPalette(converter_.MakeGreyPalette(header.Mode == cmBitmap));
  // The table holds the reds, then the greens, then the blues: 768 bytes give three planes of 256.
  const std::size_t count = std::min<std::size_t>(color_data.size() / 3, 256);
  if (count == 0) RaisePictureFault(pfPalette, Name);
  TByteReader table(color_data);
  const TByteSpan planes[] = {table.Take(count), table.Take(count), table.Take(count)};
  SetPalette(converter_.MakePalette(planes, TColorManager::pfPlanes8, static_cast<int>(count), false));
}

// Channel follows channel; the sizes of all packed rows stand before the first.
void TPSDGraphic::ReadRows(const THeader& header, TByteReader& file, bool packed, TBitmap& opacity) {
  const std::size_t row_size = RowSize(header.Width, header.Depth), height = header.Height;
  // Covers all channels of the file, also those that are not shown, as the pixels start behind the
  // whole table. With 4 channels of 100 rows that is 800 bytes, 200 for each channel.
  TByteReader all_sizes = file.Section(packed ? 2 * height * static_cast<std::size_t>(header.Channels) : 0);
  std::vector<TChannel> channels;
  const int samples = converter_.InputSamplesPerPixel(), count = opacity.Empty() ? samples : samples + 1;
  for (int i = 0; i < count; ++i) {
    const auto sizes = packed ? std::optional(all_sizes.Section(2 * height)) : std::nullopt;
    channels.emplace_back(file.Section(sizes ? SumOfWords(*sizes) : row_size * height), sizes, row_size);
  }

  std::vector<TByteSpan> planes(channels.size());
  for (int y = 0; y < Height(); ++y) {
    for (std::size_t i = 0; i < channels.size(); ++i) {
      const auto row = channels[i].NextRow();
      if (header.Mode == cmInks)  // stored as the light that is left
        for (std::uint8_t& byte : row) byte = static_cast<std::uint8_t>(~byte);
      planes[i] = row;
    }
    converter_.ConvertPixels(std::span(planes).first(static_cast<std::size_t>(samples)), ScanLine(y), Width());
    if (!opacity.Empty()) converter_.ConvertPixels(planes.back(), opacity.ScanLine(y), Width());
  }
}
