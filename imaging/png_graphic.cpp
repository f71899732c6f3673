/*
 * Reads a PNG from a stream into a TPNGGraphic. The loader walks the chunks in file order and
 * gathers palette, gamma, profile, key and background until the first IDAT chunk. Then it fixes
 * the pixel format, sizes the picture and takes row after row through the inflater, the filters,
 * the profile and the converter. Rows are converted as they arrive, so the settings must be known
 * before them. Separate opacity is applied once the rows are in, and turning the picture upright
 * comes last.
 */
#include "imaging/png_graphic.h"

#include <zlib.h>

#include "imaging/color_profile.h"
#include "imaging/deflate_decoder.h"
#include "imaging/png_filters.h"
#include "imaging/upright.h"
#include "platform/core/published.h"

PUBLISHED(TPNGGraphic) {}

namespace {

constexpr std::string_view Name = "PNG", Signature = "\x89PNG\r\n\x1A\n";

enum TColorType { ctGrey = 0, ctRGB = 2, ctIndexed = 3, ctGreyAlpha = 4, ctRGBA = 6 };

// The mask must agree with the column numbers: its highest bit is column 0, so 0x22 marks columns
// 2 and 6, as FirstColumn 2 and ColumnStep 4 do.
struct TPass {
  int FirstRow, RowStep, FirstColumn, ColumnStep;
  std::uint8_t Mask;  // its columns among eight
};
constexpr TPass Whole[] = {{0, 1, 0, 1, 0xFF}};
constexpr TPass Adam7[] = {{0, 8, 0, 8, 0x80}, {0, 8, 4, 8, 0x08}, {4, 8, 0, 4, 0x88}, {0, 4, 2, 4, 0x22},
                           {2, 4, 0, 2, 0xAA}, {0, 2, 1, 2, 0x55}, {1, 2, 0, 1, 0xFF}};

// Behind a text that ends with a zero and a compression method. Its first number is its size.
TByteBuffer UnpackedProfile(TByteSpan chunk) {
  constexpr std::uint32_t largest = 1 << 23;
  const auto name_end = std::ranges::find(chunk, 0);
  if (chunk.end() - name_end < 2) return {};
  const TByteSpan packed(name_end + 2, chunk.end());
  const auto unpack = [packed](std::uint32_t size) {
    TByteBuffer bytes(size);
    uLongf room = size;
    uncompress(bytes.data(), &room, packed.data(), packed.size());
    return bytes;
  };
  // Unpacks twice: first with room for four bytes, which tell the size, then with that size, up to
  // 8 MiB. The result of uncompress is not looked at, since it reports an error whenever the room
  // is too small, as it is in the first run.
  return unpack(std::min(TByteReader(unpack(4), boHighFirst).Long(), largest));
}

// The chunks of a file, one at a time: after Start, either Load or Skip. A file that is cut off in or behind its pixels
// ends as if nothing were missing: who needs more of them asks whether it IsCutOff.
class TChunks {
 public:
  // Built before the signature is read, so its bytes are taken off in advance.
  explicit TChunks(TStream& stream) : stream_(stream), left_(BytesLeft(stream) - std::ssize(Signature)) {}

  void Start() {
    // type_ still names the chunk before this one. Once that was an IDAT, a file without room for
    // another chunk header gets a made-up IEND.
    pixels_seen_ |= Is("IDAT");
    if (pixels_seen_ && left_ < 8) {
      cut_off_ = true;
      length_ = 0;
      std::copy_n("IEND", 4, type_);
      return;
    }
    length_ = ReverseLong(stream_.ReadValue<std::uint32_t>());
    stream_.ReadBuffer(type_, sizeof type_);
    left_ -= 8;
  }
  bool Is(std::string_view type) const {
    return std::equal(type.begin(), type.end(), type_,
                      [](char a, Bytef b) { return (a | LowerCase) == (b | LowerCase); });
  }
  bool Critical() const { return !(type_[0] & LowerCase); }
  std::uint32_t Length() const { return length_; }
  bool IsCutOff() const { return cut_off_; }

  // Valid until the next one is loaded.
  TByteSpan Load() {
    if (!Read()) RaisePictureFault(pfCRC, Name);
    return {data_.data(), length_};
  }
  TByteSpan LoadNotes() {  // damage is no reason to refuse the picture
    // Added in 64 bits: a length close to 4 GiB would otherwise wrap to a small number and pass.
    if (std::int64_t{length_} + 4 > left_) return Skip(), TByteSpan();
    const bool sound = Read();
    return {data_.data(), sound ? length_ : 0};
  }
  void Skip() {
    stream_.Seek(std::int64_t{length_} + 4, soCurrent);
    left_ -= std::int64_t{length_} + 4;
  }

 private:
  static constexpr int LowerCase = 0x20;

  bool Read() {
    // With a length of 1000 and 600 bytes left, the chunk shrinks to 600 and the file counts as
    // cut off. Then 600 is less than the 604 with the check, so the data are taken unchecked.
    // Other chunks must be there in full.
    if (Is("IDAT") && left_ < length_) length_ = static_cast<std::uint32_t>(left_), cut_off_ = true;
    const std::int64_t with_check = std::int64_t{length_} + 4;
    const std::int64_t count = Is("IDAT") ? std::min(with_check, left_) : with_check;
    if (count > left_) RaiseReadError();
    if (with_check > std::ssize(data_)) {
      data_ = TByteBuffer();  // never two at once
      data_.resize(static_cast<std::size_t>(with_check));
    }
    stream_.ReadBuffer(data_.data(), count);
    left_ -= count;
    return count < with_check || crc32(crc32(0, type_, sizeof type_), data_.data(), length_) ==
                                     TByteReader(data_, boHighFirst).At(length_).Long();
  }

  TStream& stream_;
  std::int64_t left_;  // counted, since asking a file takes as long as a chunk
  std::uint32_t length_ = 0;
  Bytef type_[4] = {};
  bool pixels_seen_ = false, cut_off_ = false;
  TByteBuffer data_;
};

}  // namespace

class TPNGGraphic::TLoader {
 public:
  TLoader(TPNGGraphic& picture, TStream& stream)
      : picture_(picture), converter_(picture.converter_), stream_(stream), chunks_(stream) {}
  void Load();

 private:
  void ReadHeader();
  bool ReadSetting();
  void ReadPalette();
  void ReadGamma();
  void ReadProfile();
  void ConfigureFormat();
  void ApplyKeyColor();
  void ReadImage();
  bool ReadPass(const TPass& pass);
  bool FetchRow(TDecoder::TTarget row);
  void StoreRow(TByteSpan row, std::span<std::uint8_t> target, int width, std::uint8_t mask);
  void ApplyOpacity();
  void FillFrom(int first_row);
  int BitsPerPixel() const {
    return depth_ * (type_ == ctRGBA ? 4 : type_ == ctRGB ? 3 : type_ == ctGreyAlpha ? 2 : 1);
  }

  TPNGGraphic& picture_;
  // The picture's own, so options that are changed here outlast the loader.
  TColorManager& converter_;
  TStream& stream_;
  TChunks chunks_;
  TLZ77Decoder inflater_{TLZ77Decoder::PartialFlush};
  TByteSpan input_;  // what the inflater has not used of the last IDAT chunk

  std::uint32_t width_ = 0, height_ = 0;
  int depth_ = 0, type_ = 0;
  bool interlaced_ = false, has_palette_ = false;
  TByteBuffer key_, background_;  // as the chunks have them
  TColorProfile profile_;
  TByteBuffer converted_;  // a row in the screen's colours
  TBitmap opacity_;        // of greys, as greys
  int orientation_ = 1;
};

void TPNGGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  TLoader(*this, stream).Load();
  Changed();
}

void TPNGGraphic::TLoader::Load() {
  ReadHeader();
  for (chunks_.Start(); !chunks_.Is("IEND"); chunks_.Start()) {
    // ReadImage returns with the chunk behind the pixels already started, so this round must go on
    // to handle it: another Start would take its contents for a header. A second run of IDAT
    // chunks finds the picture filled and raises as a critical chunk.
    if (chunks_.Is("IDAT") && picture_.Empty()) {
      ReadImage();
      if (chunks_.Is("IEND")) break;
    }
    if (chunks_.Is("eXIf")) {
      const TByteSpan notes = chunks_.LoadNotes();
      orientation_ = OrientationIn({reinterpret_cast<const char*>(notes.data()), notes.size()});
      continue;
    }
    if (picture_.Empty() && ReadSetting()) continue;
    if (chunks_.Critical()) RaisePictureFault(pfCriticalChunk, Name);
    chunks_.Skip();
  }
  chunks_.Skip();
  if (picture_.Empty()) RaisePictureFault(pfNoSuchFormat, Name);
  picture_.TurnUpright(orientation_);
}

void TPNGGraphic::TLoader::ReadHeader() {
  if (stream_.ReadBytes(std::ssize(Signature)) != Signature) RaisePictureFault(pfNoSuchFormat, Name);
  chunks_.Start();
  if (!chunks_.Is("IHDR") || chunks_.Length() < 13) RaisePictureFault(pfNoSuchFormat, Name);
  TByteReader header(chunks_.Load(), boHighFirst);
  width_ = header.Long();
  height_ = header.Long();
  depth_ = header.Byte();
  type_ = header.Byte();
  if (width_ == 0 || height_ == 0) RaisePictureFault(pfNoSuchFormat, Name);
  if (header.Byte() != 0) RaiseNotSupported(ppCompressionScheme, Name);
  header.Skip(1);  // the filter method
  interlaced_ = header.Byte() == 1;
  converter_.InputOptions = {poSwapBytes};
}

// False for a chunk that says nothing about how the pixels look.
bool TPNGGraphic::TLoader::ReadSetting() {
  // Copied, since the span from Load ends with the next chunk, while these bytes are needed when
  // the pixels come.
  const auto keep = [this](TByteBuffer& bytes) {
    const TByteSpan data = chunks_.Load();
    bytes.assign(data.begin(), data.end());
  };
  if (chunks_.Is("PLTE"))
    ReadPalette();
  else if (chunks_.Is("gAMA"))
    ReadGamma();
  else if (chunks_.Is("iCCP"))
    ReadProfile();
  else if (chunks_.Is("bKGD"))
    keep(background_);
  else if (chunks_.Is("tRNS"))
    keep(key_);
  else
    return false;
  return true;
}

void TPNGGraphic::TLoader::ReadPalette() {
  if (chunks_.Length() % 3 != 0) RaisePictureFault(pfPalette, Name);
  const TByteSpan data = chunks_.Load();
  if (type_ != ctIndexed) return;
  TByteBuffer colors(data.begin(), data.end());
  // The pixels are indexes, which StoreRow leaves unconverted, so the profile is applied to the
  // entries. One that came later would not reach them.
  profile_.Convert(colors);
  ConfigureFormat();
  picture_.SetPalette(
      converter_.MakePalette(colors, TColorManager::pfTriples8, static_cast<int>(colors.size() / 3), false));
  has_palette_ = !colors.empty();
}

void TPNGGraphic::TLoader::ReadGamma() {
  TByteReader data(chunks_.Load(), boHighFirst);
  // The file has it times 100000, so 45455 means 0.45455. Zero or a chunk that is too short
  // changes nothing.
  const std::uint32_t gamma = data.Rest().size() < 4 ? 0 : data.Long();
  if (gamma > 0 && !profile_.Converts()) picture_.CorrectGamma(gamma / 100000.0);
}

// Says more than the gamma, which may stand before or behind it.
void TPNGGraphic::TLoader::ReadProfile() {
  const TByteBuffer profile = UnpackedProfile(chunks_.LoadNotes());
  if (type_ != ctRGB && type_ != ctRGBA && type_ != ctIndexed) return;
  profile_ = {profile, {.Alpha = type_ == ctRGBA, .Bits = type_ == ctIndexed ? 8 : depth_}};
  if (profile_.Converts()) converter_.OutputOptions -= {poGamma};
}

// Raises for a pair of type and depth that is not listed, such as indexed with 16 bits. Grey
// counts as indexed, by way of the grey palette that ReadImage sets.
void TPNGGraphic::TLoader::ConfigureFormat() {
  const bool packed = depth_ == 1 || depth_ == 2 || depth_ == 4, bytes = depth_ == 8 || depth_ == 16;
  if (type_ == ctGrey && (packed || bytes)) return picture_.ExpectPixels(psIndexed, depth_);
  if (type_ == ctIndexed && (packed || depth_ == 8)) return picture_.ExpectPixels(psIndexed, depth_);
  if (type_ == ctGreyAlpha && bytes) return picture_.ExpectPixels(psGreyAlpha, depth_);
  if (type_ == ctRGB && bytes) return picture_.ExpectPixels(psRGB, depth_);
  if (type_ == ctRGBA && bytes) return picture_.ExpectPixels(psRGBA, depth_);
  RaisePictureFault(pfColorFormat, Name);
}

// The key goes the way of the pixels, so that it is the colour that they get.
void TPNGGraphic::TLoader::ApplyKeyColor() {
  const std::size_t samples = type_ == ctRGB ? 3 : 1;
  if ((type_ != ctGrey && type_ != ctRGB) || key_.size() < 2 * samples) return;
  TByteBuffer pixel;
  for (std::size_t i = 0; i < samples; ++i) {
    if (depth_ == 16) pixel.push_back(key_[2 * i]);
    // Each key sample has two bytes, the high one first. Below 8 bits the value moves to the top
    // of the byte, where a packed row has its first pixel: 3 at depth 2 becomes 192.
    pixel.push_back(static_cast<std::uint8_t>(key_[2 * i + 1] << std::max(8 - depth_, 0)));
  }
  // Cut from the picture to get its format, so that must already have its size and palette.
  TBitmap sample = picture_.Part({0, 0, 1, 1});
  StoreRow(pixel, sample.ScanLine(0), 1, 0xFF);
  picture_.SetTransparentColor(sample.Pixel(0, 0));
}

// With the background colour, if the file has one for its colours.
void TPNGGraphic::TLoader::FillFrom(int first_row) {
  if ((type_ != ctRGB && type_ != ctRGBA) || background_.size() < 6) return;
  TByteReader samples(background_, boHighFirst);
  std::uint8_t pixel[4] = {0, 0, 0, 255};
  // Red comes first in the file but third in a row. Dividing by 257 brings 16 bits to 8: 65535
  // gives 255 and 32896 gives 128.
  for (int i : {2, 1, 0}) pixel[i] = static_cast<std::uint8_t>(samples.Word() / (depth_ == 16 ? 257 : 1));
  const std::size_t size = type_ == ctRGBA ? 4 : 3;
  for (int y = first_row; y < picture_.Height(); ++y) {
    const auto row = picture_.ScanLine(y);
    for (std::size_t x = 0; x < width_; ++x) std::copy_n(pixel, size, &row[x * size]);
  }
}

// Ends with the chunk behind the run of IDAT chunks started.
void TPNGGraphic::TLoader::ReadImage() {
  ConfigureFormat();
  if (type_ == ctIndexed && !has_palette_) RaisePictureFault(pfPalette, Name);
  // Has to come before poGamma is dropped, as the palette carries the correction for greys.
  if (type_ == ctGrey || type_ == ctGreyAlpha) picture_.SetPalette(converter_.MakeGreyPalette(false));
  if (picture_.PixelFormat() <= pf8bit) converter_.OutputOptions -= {poGamma};  // the palette has it
  picture_.SetHasAlpha(type_ == ctRGBA);
  picture_.SetSizeFromFile(width_, height_, PixelsIn(BytesLeft(stream_), exDeflate, BitsPerPixel()), Name);
  ApplyKeyColor();
  if (type_ == ctGreyAlpha) opacity_ = picture_.NewOpacity();
  // Missing pixels of an interlaced picture are scattered, so the background goes in first and the
  // passes write over it. Otherwise ReadPass fills from the first missing row down.
  if (interlaced_) FillFrom(0);

  inflater_.StartDecoding();
  for (const TPass& pass : interlaced_ ? std::span<const TPass>(Adam7) : std::span<const TPass>(Whole))
    if (!ReadPass(pass)) break;
  inflater_.FinishDecoding();
  // The rows can be complete before the chunks are. The rest is loaded rather than skipped, so
  // that its checks are still tested.
  for (; chunks_.Is("IDAT"); chunks_.Start()) chunks_.Load();
  ApplyOpacity();
}

void TPNGGraphic::TLoader::ApplyOpacity() {
  if (type_ == ctIndexed && !key_.empty()) {
    // The opacity is the picture's own indexes with another palette, where grey i is the opacity
    // of entry i. With the key bytes 0 and 128, index 0 vanishes, 1 is half there, and those
    // without a byte stay at 255.
    TByteBuffer levels(3 * 256, 255);
    for (std::size_t i = 0; i < std::min<std::size_t>(key_.size(), 256); ++i) std::fill_n(&levels[3 * i], 3, key_[i]);
    opacity_ = picture_;
    opacity_.SetPalette(converter_.MakePalette(levels, TColorManager::pfTriples8, 256, false));
  }
  if (!opacity_.Empty()) picture_.UseOpacity(opacity_);
}

// False when the data end before the pass does.
bool TPNGGraphic::TLoader::ReadPass(const TPass& pass) {
  const int width = picture_.Width();
  // The file has no rows for a pass without columns, not even filter numbers, so nothing may be
  // fetched.
  if (pass.FirstColumn >= width) return true;
  // Rounded up: for width 10, first column 2 and step 4 it is (10 - 2 + 3) / 4 = 2, the columns 2
  // and 6.
  const std::size_t size = RowSize((width - pass.FirstColumn + pass.ColumnStep - 1) / pass.ColumnStep, BitsPerPixel());
  // New for each pass, because the filters count the row above its first one as zeros. Swapping
  // then hands each unfiltered row on as the next one's `above`.
  TByteBuffer row(1 + size + UnfilterSlack), above(row.size());  // each behind the number of its filter
  for (int y = pass.FirstRow; y < picture_.Height(); y += pass.RowStep, row.swap(above)) {
    if (!FetchRow({row.data(), 1 + size})) {
      if (!interlaced_) FillFrom(y);
      return false;
    }
    // The distance to the left neighbour is in whole bytes, at least one: 1 for a pixel of 2 bits,
    // 6 for one of 48.
    Unfilter(row[0], &row[1], &above[1], RowSize(1, BitsPerPixel()), size);
    const TByteSpan pixels(&row[1], size);
    StoreRow(pixels, picture_.ScanLine(y), width, pass.Mask);
    // Grey and opacity alternate, so the same conversion, begun one sample later, picks the
    // opacities. That is one byte at depth 8 and two at 16.
    if (type_ == ctGreyAlpha)
      converter_.ConvertPixels(pixels.subspan(RowSize(1, depth_)), opacity_.ScanLine(y), width, pass.Mask);
  }
  return true;
}

// The row itself stays as it is, for the filter of the next one.
void TPNGGraphic::TLoader::StoreRow(TByteSpan row, std::span<std::uint8_t> target, int width, std::uint8_t mask) {
  if (profile_.Converts() && type_ != ctIndexed) {
    converted_.assign(row.begin(), row.end());
    profile_.Convert(converted_);
    row = converted_;
  }
  converter_.ConvertPixels(row, target, width, mask);
}

bool TPNGGraphic::TLoader::FetchRow(TDecoder::TTarget row) {
  for (;;) {
    // The first call has no input yet: it ends starved, which is no fault while input_ is empty,
    // and the loop goes on to load a chunk.
    inflater_.Decode(input_, row);
    const int result = inflater_.InflateResult();
    if (result == TLZ77Decoder::StreamEnd) {
      if (!row.empty()) RaisePictureFault(pfExtraData, Name);  // behind the last row they do no harm
    } else if (result != TLZ77Decoder::MadeProgress && !(result == TLZ77Decoder::Starved && input_.empty())) {
      RaisePictureFault(pfCompression, Name);
    }
    if (row.empty()) return true;
    // Must be asked before the chunk's type, since a cut off file may show the made-up IEND. That
    // would look like data that merely end early, for which the caller fills the rest instead of
    // raising.
    if (chunks_.IsCutOff()) RaiseReadError();
    if (!chunks_.Is("IDAT")) return false;
    input_ = chunks_.Load();
    // Reads just the next header and leaves the loaded data alone, so input_ stays valid, and the
    // type tells whether more pixels follow.
    chunks_.Start();
  }
}
