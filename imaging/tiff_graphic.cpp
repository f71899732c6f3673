/*
 * Loads a TIFF picture that is stored in strips. TLoader does the work in stages: the tags decide
 * on sample layout, decoder, colours and profile, and only then are the strips read. Packed and
 * plain strips both end in StoreRow, which takes one row through predictor, alpha, profile and
 * conversion into a line of the picture. A row that the file lacks is skipped, and the loading
 * goes on.
 */
#include "imaging/tiff_graphic.h"

#include <cstring>

#include "imaging/color_profile.h"
#include "imaging/fax_decoder.h"
#include "imaging/lzw_decoder.h"
#include "imaging/run_length_decoders.h"
#include "imaging/tiff_directory.h"
#include "platform/core/published.h"

PUBLISHED(TTIFFGraphic) {}

namespace {

using TRow = TDecoder::TTarget;
using TValues = std::vector<std::uint32_t>;

enum TPhotometric { phWhiteIsZero, phBlackIsZero, phRGB, phPalette, phInks = 5, phYCbCr, phLab = 8 };
enum TCompression { coNone = 1, coHuffman, coGroup3, coLZW = 5, coPackBits = 32773 };
enum TExtraSample { esUnspecified, esMultipliedAlpha, esAlpha };
// A pixel thus takes at most 16 * 16 = 256 bits, which keeps the sizes calculated from samples_
// small.
constexpr std::uint32_t MostSamples = 16;

// --- Rows --------------------------------------------------------------------------------------------------

// The predictor leaves of each sample its difference from the same one of the pixel before. These add them up again.
void AddLeft(TRow row, std::size_t samples) {
  // From left to right, since each sum needs the finished one before it; the first pixel is stored
  // whole. Sums wrap as they did in the encoder: 250 and a difference of 10 give 4.
  for (std::size_t at = samples; at < row.size(); ++at)
    row[at] = static_cast<std::uint8_t>(row[at] + row[at - samples]);
}

// Photos: the sums need not go through memory.
template <std::size_t Samples>
void AddLeft(TRow row) {
  std::uint8_t red = 0, green = 0, blue = 0, alpha = 0;
  // The end is cut to whole pixels, or `!=` would step over it.
  for (std::uint8_t *pixel = row.data(), *end = pixel + row.size() / Samples * Samples; pixel != end;
       pixel += Samples) {
    pixel[0] = red += pixel[0];
    pixel[1] = green += pixel[1];
    pixel[2] = blue += pixel[2];
    if (Samples == 4) pixel[3] = alpha += pixel[3];
  }
}

void AddLeftWords(TRow row, std::size_t samples, TByteOrder order) {
  const std::size_t high = order == boHighFirst ? 0 : 1, low = 1 - high, back = 2 * samples;
  for (std::size_t at = back; at + 2 <= row.size(); at += 2) {
    // The low bytes may carry into the high ones: 0x01F0 and 0x0020 give 1 * 256 + 240 + 32 = 528,
    // which is 0x0210. What exceeds 16 bits is lost with the cast.
    const int sum = (row[at + high] + row[at - back + high]) * 256 + row[at + low] + row[at - back + low];
    row[at + high] = static_cast<std::uint8_t>(sum >> 8);
    row[at + low] = static_cast<std::uint8_t>(sum);
  }
}

// Keeps `kept` bytes of each pixel, from `first` on.
TRow Narrowed(TRow row, std::size_t pixel_size, std::size_t kept, std::size_t first = 0) {
  // Works in place, so the bytes dropped are gone from the caller's row. Going left to right is
  // right because a pixel never moves forward: with 3 of 4 bytes kept, pixel 1 goes from 4 to 3.
  // The two ranges may overlap, hence memmove.
  const std::size_t pixels = row.size() / pixel_size;
  for (std::size_t x = 0; x < pixels; ++x) std::memmove(&row[x * kept], &row[x * pixel_size + first], kept);
  return row.first(pixels * kept);
}

// From a file's values for black and white, or for no and full chroma, to the whole range of a byte.
void StretchYCbCr(TRow row, const TValues& references) {
  for (std::size_t at = 0; at < row.size(); ++at) {
    const bool luma = at % 3 == 0;
    // `references` holds a pair for each of the three samples. With 16 and 235 for luma, 16
    // becomes 0 and 235 becomes 255; with 128 and 240 for chroma, 128 stays and 240 becomes 255. A
    // pair without a range is passed over, as it would divide by 0 or less.
    const double least = references[at % 3 * 2], most = references[at % 3 * 2 + 1];
    if (most <= least) continue;
    const double value = (row[at] - least) * (luma ? 255 : 127) / (most - least) + (luma ? 0 : 128);
    row[at] = static_cast<std::uint8_t>(std::clamp(value + 0.5, 0.0, 255.0));
  }
}

void DivideByAlpha(TRow row) {
  for (std::size_t at = 0; at + 4 <= row.size(); at += 4)
    if (const int alpha = row[at + 3]; alpha > 0 && alpha < 255)
      for (std::uint8_t& color : row.subspan(at, 3))
        color = static_cast<std::uint8_t>(std::min((color * 255 + alpha / 2) / alpha, 255));
}

// The first sample of each pixel by its second.
void DivideGreysByAlpha(TRow row, std::size_t samples, std::size_t bytes, TByteOrder order) {
  const std::uint32_t most = bytes == 2 ? 0xFFFF : 0xFF;
  for (std::size_t at = 0; at + 2 * bytes <= row.size(); at += samples * bytes) {
    TByteReader pixel(row.subspan(at), order);
    const std::uint32_t grey = pixel.Number(bytes), alpha = pixel.Number(bytes);
    if (alpha == 0) continue;
    // Fits into 32 bits even at the most: 65535 * 65535 + 32767 = 4294868992.
    const std::uint32_t level = std::min((grey * most + alpha / 2) / alpha, most);
    for (std::size_t i = 0; i < bytes; ++i)
      row[at + (order == boLowFirst ? i : bytes - 1 - i)] = static_cast<std::uint8_t>(level >> 8 * i);
  }
}

}  // namespace

// Lives for one call of LoadFromStream and refers to the picture and its converter. The tags are
// read at construction, so the stream must then stand where the TIFF data begin.
class TTIFFGraphic::TLoader {
 public:
  TLoader(TTIFFGraphic& picture, TStream& stream) : picture_(picture), converter_(picture.converter_), tags_(stream) {}
  void Load();

 private:
  void ReadSampleLayout();
  TPixelScheme ChooseScheme();
  void ChooseColors();
  void ChoosePalette();
  void ReadProfile();
  TExpansion ChooseDecoder(int width);
  void ReadStrips();
  void ReadPackedStrip(std::int64_t offset, std::int64_t size, int first_row, int rows);
  void ReadPlainStrip(std::int64_t offset, int first_row, int rows);
  void ReadBytes(std::int64_t offset, std::int64_t count, TByteBuffer& bytes) const;
  void UndoPredictor(TRow row) const;
  void StoreRow(TRow row, int y);
  // Right only after the picture has its size, and samples_ and bits_ are known.
  std::size_t SizeOfRow() const { return RowSize(picture_.Width(), bits_ * static_cast<int>(samples_)); }

  TTIFFGraphic& picture_;
  TColorManager& converter_;
  TTIFFDirectory tags_;
  std::unique_ptr<TPiecewiseDecoder> decoder_;  // none: plain
  // The window into a packed strip and one row of the file; both are reused to spare allocations.
  TByteBuffer strip_, row_;

  std::uint32_t photometric_ = 0;
  int bits_ = 1;
  std::size_t samples_ = 1;
  bool predicted_ = false, reversed_bits_ = false;
  bool alpha_ = false, multiplied_ = false;  // the sample behind the colours is opacity; they are multiplied by it
  TBitmap opacity_;                          // of greys and palettes, as greys
  TColorProfile profile_;
  TValues references_;  // of YCbCr, where they are not the whole range
};

void TTIFFGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  TLoader(*this, stream).Load();
  Changed();
}

void TTIFFGraphic::TLoader::Load() {
  const std::uint32_t width = tags_.TagValue(tagImageWidth, 0), height = tags_.TagValue(tagImageLength, 0);
  // Comes before the width is cast to int.
  CheckPictureSize(width, height, TIFFName);
  // The order matters: the decoder depends on the bits, the size limit on the expansion that the
  // decoder returns, the profile on the scheme and on multiplied_. The picture is turned last,
  // because StoreRow counts lines as the file does.
  ReadSampleLayout();
  const TExpansion expansion = ChooseDecoder(static_cast<int>(width));
  ChooseColors();
  picture_.SetSizeFromFile(width, height, PixelsIn(tags_.Size(), expansion, bits_ * static_cast<int>(samples_)),
                           TIFFName);
  ReadProfile();
  // Pixels of an indexed picture have no room for alpha, so it is collected in a picture of its
  // own, which can be made only once the size is set.
  if (alpha_ && converter_.OutputScheme() == psIndexed) opacity_ = picture_.NewOpacity();
  ReadStrips();
  if (alpha_) picture_.UseAlphaIfAny();
  if (!opacity_.Empty()) picture_.UseOpacity(opacity_);
  picture_.TurnUpright(static_cast<int>(tags_.TagValue(tagOrientation, 1)));
}

// --- What kind of picture ----------------------------------------------------------------------------------

void TTIFFGraphic::TLoader::ReadSampleLayout() {
  samples_ = tags_.TagValue(tagSamplesPerPixel, 1);
  // With a single sample the arrangement of planes makes no difference.
  const bool planes = samples_ > 1 && tags_.TagValue(tagPlanarConfiguration, 1) != 1;
  if (planes || tags_.Has(tagTileWidth)) RaiseNotSupported(ppCompressionScheme, TIFFName);

  const std::uint32_t bits = tags_.TagValue(tagBitsPerSample, 1);
  // Less than a byte is accepted only for a single sample. Pixels of several samples are therefore
  // whole bytes, on which Narrowed and the alpha functions rely.
  const bool known = bits == 8 || bits == 16 || (samples_ == 1 && (bits == 1 || bits == 2 || bits == 4));
  // The tag has a value for each sample, and they must agree. A list that is absent passes both
  // tests.
  const auto other_depth = [&](std::uint32_t one) { return one != bits; };
  const auto signed_or_real = [](std::uint32_t format) { return format != 1 && format != 4; };
  if (!known || samples_ == 0 || samples_ > MostSamples ||
      std::ranges::any_of(tags_.ReadTagValues(tagBitsPerSample), other_depth) ||
      std::ranges::any_of(tags_.ReadTagValues(tagSampleFormat), signed_or_real))
    RaisePictureFault(pfColorFormat, TIFFName);
  bits_ = static_cast<int>(bits);
}

// Sets decoder_, or leaves it empty for plain data, and returns how far such data can expand, for
// the check of the picture's size.
TExpansion TTIFFGraphic::TLoader::ChooseDecoder(int width) {
  const std::uint32_t predictor = tags_.TagValue(tagPredictor, 1);
  predicted_ = predictor == 2;
  // The sums are made of whole bytes or words, so smaller samples cannot have a predictor.
  if (predictor > 2 || (predicted_ && bits_ < 8)) RaiseNotSupported(ppCompressionScheme, TIFFName);
  reversed_bits_ = tags_.TagValue(tagFillOrder, 1) == 2;

  const std::uint32_t options = tags_.TagValue(tagT4Options, 0);
  const bool bilevel = bits_ == 1, one_dimensional = (options & 3) == 0;
  const std::uint32_t compression = tags_.TagValue(tagCompression, 0);
  if (compression == coNone) return exCutOff;
  if (compression == coLZW) return decoder_ = std::make_unique<TTIFFLZWDecoder>(), exLZW;
  if (compression == coPackBits) return decoder_ = std::make_unique<TPackbitsRLEDecoder>(), exRunLength;
  if (compression == coHuffman && bilevel)
    decoder_ = std::make_unique<TCCITTMHDecoder>(options, reversed_bits_, width);
  else if (compression == coGroup3 && bilevel && one_dimensional)
    decoder_ = std::make_unique<TCCITTFax3Decoder>(options, reversed_bits_, width);
  else
    RaiseNotSupported(ppCompressionScheme, TIFFName);
  // ReadBytes would otherwise turn the bits round a second time.
  reversed_bits_ = false;  // these decoders see to it
  return exFax;
}

TPixelScheme TTIFFGraphic::TLoader::ChooseScheme() {
  if (photometric_ == phWhiteIsZero || photometric_ == phBlackIsZero) return psIndexed;
  if (photometric_ == phPalette && bits_ <= 8) return psIndexed;
  // Four or more samples count as psRGBA even if the fourth is no opacity; ChooseColors settles
  // that with alpha_.
  if (photometric_ == phRGB && samples_ >= 3) return samples_ == 3 ? psRGB : psRGBA;
  if (photometric_ == phInks && samples_ >= 4 && tags_.TagValue(tagInkSet, 1) == 1) return psCMYK;
  if (photometric_ == phLab && samples_ >= 3) return psCIELab;
  // An absent tag gives an empty list and is refused like any subsampling.
  if (photometric_ == phYCbCr && samples_ >= 3 && tags_.ReadTagValues(tagYCbCrSubSampling) == TValues{1, 1})
    return psYCbCr;
  RaisePictureFault(pfColorFormat, TIFFName);
}

void TTIFFGraphic::TLoader::ChooseColors() {
  photometric_ = tags_.TagValue(tagPhotometric, phWhiteIsZero);
  const TPixelScheme scheme = ChooseScheme();
  converter_.InputOptions = {poLabScaledL, poCentredChroma};
  if (tags_.ByteOrder() == boHighFirst) converter_.InputOptions += {poSwapBytes};
  picture_.ExpectPixels(scheme, bits_);
  if (scheme == psIndexed) ChoosePalette();
  const std::uint32_t extra = tags_.TagValue(tagExtraSamples, esUnspecified);
  // Only the first extra sample is looked at, the one directly behind the colours.
  alpha_ =
      (scheme == psRGBA || (scheme == psIndexed && samples_ > 1)) && (extra == esAlpha || extra == esMultipliedAlpha);
  // An index into a palette must not be divided by alpha, and neither is a grey for which 0 is
  // white.
  multiplied_ = alpha_ && extra == esMultipliedAlpha && (scheme == psRGBA || photometric_ == phBlackIsZero);
  if (scheme == psYCbCr && bits_ == 8) references_ = tags_.ReadTagValues(tagReferenceBlackWhite);
  // StretchYCbCr needs exactly six values. The whole range would change nothing, so it is dropped
  // to spare the work.
  if (references_.size() != 6 || references_ == TValues{0, 255, 128, 255, 128, 255}) references_.clear();
}

void TTIFFGraphic::TLoader::ChoosePalette() {
  if (photometric_ != phPalette) return picture_.SetPalette(converter_.MakeGreyPalette(photometric_ == phWhiteIsZero));
  const TValues map = tags_.ReadTagValues(tagColorMap);
  // The map has all reds, then all greens, then all blues. For 4 bits it needs 3 * 16 = 48 values,
  // which gives a count of 16.
  const std::size_t count = map.size() / 3;
  if (count < std::size_t{1} << bits_) RaisePictureFault(pfPalette, TIFFName);
  // Some programs wrote 8 bits where 16 belong.
  const std::uint32_t scale = std::ranges::all_of(map, [](std::uint32_t level) { return level < 256; }) ? 1 : 257;
  TByteBuffer levels;
  for (const std::uint32_t level : map) levels.push_back(static_cast<std::uint8_t>(level / scale));
  TByteReader reader(levels);
  // Values in braces are evaluated from left to right, so the three calls take the planes in the
  // order of the file.
  const TByteSpan planes[] = {reader.Take(count), reader.Take(count), reader.Take(count)};
  picture_.SetPalette(converter_.MakePalette(planes, TColorManager::pfPlanes8, 1 << bits_, false));
}

// Converts the file's own samples: 16 bits tell dark colours apart that are one with 8. Colours that are multiplied by
// alpha wait until they are divided.
void TTIFFGraphic::TLoader::ReadProfile() {
  const TPixelScheme scheme = converter_.InputScheme();
  if (!tags_.Has(tagColorProfile) || (scheme != psRGB && scheme != psRGBA)) return;
  TRowLayout layout{.Alpha = scheme == psRGBA, .Bits = bits_, .Order = tags_.ByteOrder()};
  // StoreRow then converts the finished line of the picture instead of the row of the file, so the
  // layout is that of the line.
  if (multiplied_) layout = {.BlueFirst = true, .Alpha = true};
  try {
    profile_ = {tags_.ReadTagBytes(tagColorProfile), layout};
  } catch (const EReadError&) {
    // The picture is worth showing without it.
  }
}

// --- Its pixels --------------------------------------------------------------------------------------------

void TTIFFGraphic::TLoader::ReadStrips() {
  const TValues offsets = tags_.ReadTagValues(tagStripOffsets), sizes = tags_.ReadTagValues(tagStripByteCounts);
  const auto height = static_cast<std::uint32_t>(picture_.Height());
  // A single strip is taken to hold the whole picture, whatever the tag says.
  const TValues heights = offsets.size() == 1 ? TValues{height} : tags_.ReadTagValues(tagRowsPerStrip);
  if (offsets.empty() || heights.empty() || heights[0] == 0) RaisePictureFault(pfNoSuchFormat, TIFFName);

  std::uint32_t y = 0;
  for (std::size_t i = 0; i < offsets.size() && y < height; ++i) {
    // Mostly one height serves for all strips, so the last value is repeated. A picture of 100
    // rows with 30 in a strip gives 30, 30, 30 and 10.
    const std::uint32_t rows = std::min(heights[std::min(i, heights.size() - 1)], height - y);
    // A size that is missing or 0 is replaced by that of all the data; ReadPackedStrip cuts it
    // down.
    const std::int64_t size = i < sizes.size() && sizes[i] > 0 ? sizes[i] : tags_.Size();
    if (decoder_)
      ReadPackedStrip(offsets[i], size, static_cast<int>(y), static_cast<int>(rows));
    else
      ReadPlainStrip(offsets[i], static_cast<int>(y), static_cast<int>(rows));
    y += rows;
  }
}

void TTIFFGraphic::TLoader::ReadBytes(std::int64_t offset, std::int64_t count, TByteBuffer& bytes) const {
  tags_.ReadUpTo(offset, count, bytes);
  if (reversed_bits_) std::ranges::transform(bytes, bytes.begin(), ReversedBits);
}

void TTIFFGraphic::TLoader::ReadPlainStrip(std::int64_t offset, int first_row, int rows) {
  const auto size = static_cast<std::int64_t>(SizeOfRow());
  for (int i = 0; i < rows; ++i) {
    // Past the end of the data row_ comes back short or empty, and StoreRow copes with both.
    ReadBytes(offset + i * size, size, row_);
    StoreRow(row_, first_row + i);
  }
}

// A strip may be the whole picture, so it passes through a window that always holds enough for the next row.
void TTIFFGraphic::TLoader::ReadPackedStrip(std::int64_t offset, std::int64_t size, int first_row, int rows) {
  // No encoder needs more. Without a limit, each of a million strips could claim the whole file.
  const std::int64_t most_for_a_row = static_cast<std::int64_t>(SizeOfRow()) * 8 + 128;
  // A row of 100 bytes may take 928, so a strip of 10 such rows ends after 9280 at the latest, or
  // earlier with its own size or the data.
  const std::int64_t end = std::min(offset + std::min(size, rows * most_for_a_row), tags_.Size());
  const std::int64_t window = std::max<std::int64_t>(2 * most_for_a_row, 1 << 20);
  row_.resize(SizeOfRow());
  // Strips are packed independently, so nothing may carry over from the one before.
  decoder_->Restart();
  TByteSpan packed;  // ends at `offset`
  for (int y = first_row; y < first_row + rows; ++y) {
    if (std::ssize(packed) < most_for_a_row && offset < end) {
      // Goes back over the bytes not yet decoded and reads them again with what follows: with 200
      // left and `offset` at 5000 it reads from 4800. The window is at least twice most_for_a_row,
      // so new bytes come with each refill. `packed` must be set anew, because strip_ may have
      // moved.
      offset -= std::ssize(packed);
      ReadBytes(offset, std::min(window, end - offset), strip_);
      offset += std::ssize(strip_);
      packed = strip_;
    }
    StoreRow({row_.data(), decoder_->DecodeNext(packed, row_)}, y);
  }
}

// ChooseDecoder has made sure that the samples have 8 or 16 bits. The general loop would do for 3
// and 4 samples too, only slower.
void TTIFFGraphic::TLoader::UndoPredictor(TRow row) const {
  if (bits_ == 16) return AddLeftWords(row, samples_, tags_.ByteOrder());
  if (samples_ == 3) return AddLeft<3>(row);
  if (samples_ == 4) return AddLeft<4>(row);
  AddLeft(row, samples_);
}

// The steps depend on their order. The predictor comes first, as it spans all samples of the file.
// Greys are divided and opacity is taken out while alpha still stands beside the colour, and only
// then are the surplus samples dropped.
void TTIFFGraphic::TLoader::StoreRow(TRow row, int y) {
  if (row.empty()) return;
  if (predicted_) UndoPredictor(row);
  const auto used = static_cast<std::size_t>(converter_.InputSamplesPerPixel()), bytes = RowSize(1, bits_);
  if (multiplied_ && used == 1) DivideGreysByAlpha(row, samples_, bytes, tags_.ByteOrder());
  if (!opacity_.Empty()) {
    // A copy, because Narrowed overwrites its row and the colours are still needed. G0 A0 G1 A1
    // gives A0 A1 here, and `row` becomes G0 G1 below.
    TByteBuffer alpha(row.begin(), row.end());
    converter_.ConvertPixels(Narrowed(alpha, samples_ * bytes, bytes, bytes), opacity_.ScanLine(y), picture_.Width());
  }
  if (samples_ > used) row = Narrowed(row, samples_ * bytes, used * bytes);
  if (!references_.empty()) StretchYCbCr(row, references_);
  if (!multiplied_) profile_.Convert(row);
  const TRow line = picture_.ScanLine(y);
  converter_.ConvertPixels(TByteSpan(row), line, picture_.Width());
  // Colours multiplied by alpha are divided in the finished line, and the profile must see them
  // after that. Greys were divided before the conversion.
  if (!multiplied_ || used == 1) return;
  DivideByAlpha(line);
  profile_.Convert(line);
}
