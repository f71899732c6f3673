/*
 * Shows the first pixel layer of the file. The loader checks the signature, takes size, depth and
 * compression from the attribute block, which must come first, and then walks over the blocks
 * behind it. The channels of a layer are unpacked into planes_, and afterwards they are cut to the
 * edges of the picture and converted row by row. Blocks and chunks are readers cut out of their
 * parent, so fields that are left unread do not disturb what follows.
 */
#include "imaging/psp_graphic.h"

#include "imaging/deflate_decoder.h"
#include "imaging/run_length_decoders.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TPSPGraphic) {}

namespace {

constexpr std::string_view Name = "PSP", Signature = "Paint Shop Pro Image File";

enum TBlockKind { bkPalette = 2, bkLayers, bkLayer };
enum TCompression { coNone, coRunLength, coDeflate };
constexpr int PictureBitmap = 0;  // the others are masks and the like

struct TBlock {
  int Kind;
  TByteReader Data;
};

// A rectangle of the picture, in numbers that no file can make overflow.
struct TPlace {
  std::int64_t Left, Top, Width, Height;
};

TPlace ReadPlace(TByteReader& data) {
  std::int64_t edges[4];
  // The edges are signed, so 0xFFFFFFFF is -1. The differences are made in 64 bits: 2147483647 -
  // (-1) is 2147483648 and does not wrap.
  for (std::int64_t& edge : edges) edge = static_cast<std::int32_t>(data.Long());
  return {edges[0], edges[1], edges[2] - edges[0], edges[3] - edges[1]};
}

}  // namespace

class TPSPGraphic::TLoader {
 public:
  TLoader(TPSPGraphic& picture, TByteSpan file) : picture_(picture), converter_(picture.converter_), file_(file) {}
  void Load();

 private:
  std::optional<TBlock> NextBlock(TByteReader& data) const;
  TByteReader Chunk(TByteReader& data, std::size_t size_in_version_3) const;
  void ReadAttributes();
  void ReadPalette(TByteReader data);
  bool ReadLayers(TByteReader data);
  bool ReadLayer(TByteReader data);
  void LoadChannel(TByteReader data);
  TByteBuffer UnpackChannel(TByteSpan packed, std::size_t size) const;
  void PlaceLayer(const TPlace& place);

  TPSPGraphic& picture_;
  TColorManager& converter_;
  TByteReader file_;
  int version_ = 0, compression_ = coNone;
  std::array<TByteBuffer, 3> planes_;
};

void TPSPGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  const TByteBuffer bytes = ReadToEnd(stream);
  TLoader(*this, bytes).Load();
  Changed();
}

void TPSPGraphic::TLoader::Load() {
  TByteReader header = file_.Section(36);
  if (!SameText(header.Text(Signature.size()), Signature)) RaisePictureFault(pfNoSuchFormat, Name);
  version_ = header.At(32).Word();
  if (version_ != 3 && version_ != 4) RaiseNotSupported(ppFileVersion, Name);
  ReadAttributes();
  bool shown = false;
  // Goes on after a layer was shown, so a palette that stands behind the layers still counts.
  while (const auto block = NextBlock(file_)) {
    if (block->Kind == bkPalette) ReadPalette(block->Data);
    if (block->Kind == bkLayers && !shown) shown = ReadLayers(block->Data);
  }
  if (!shown) RaisePictureFault(pfNoSuchFormat, Name);
}

std::optional<TBlock> TPSPGraphic::TLoader::NextBlock(TByteReader& data) const {
  if (data.Rest().empty() || data.Rest()[0] != '~') return {};
  data.Skip(4);
  const int kind = data.Word();
  if (version_ == 3) data.Skip(4);  // the length of its first chunk
  // Taking the section moves data behind the block at once, whatever is read of it later.
  return TBlock{kind, data.Section(data.Long())};
}

// Fields that belong together. From version 4 on they begin with their size, which counts itself.
TByteReader TPSPGraphic::TLoader::Chunk(TByteReader& data, std::size_t size_in_version_3) const {
  // For the attributes, a stored size of 25 gives the same 21 bytes that version 3 has without a
  // size.
  return data.Section(version_ == 3 ? size_in_version_3 : data.Long() - 4);
}

void TPSPGraphic::TLoader::ReadAttributes() {
  auto block = NextBlock(file_);
  if (!block) RaisePictureFault(pfNoSuchFormat, Name);
  TByteReader attributes = Chunk(block->Data, 21);
  const std::uint32_t width = attributes.Long(), height = attributes.Long();
  attributes.Skip(9);  // the resolution and its unit
  compression_ = attributes.Word();
  const int depth = attributes.Word();
  if (depth != 1 && depth != 4 && depth != 8 && depth != 24) RaisePictureFault(pfColorFormat, Name);
  if (compression_ > coDeflate) RaiseNotSupported(ppCompressionScheme, Name);

  picture_.ExpectPixels(depth == 24 ? psRGB : psIndexed, std::min(depth, 8));
  picture_.SetPalette(converter_.MakeGreyPalette(false));
  picture_.SetSizeFromFile(width, height, PixelsIn(std::ssize(file_.Rest()), exDeflate, depth), Name);
}

void TPSPGraphic::TLoader::ReadPalette(TByteReader data) {
  const std::uint32_t count = std::min(Chunk(data, 4).Long(), 256U);
  picture_.SetPalette(
      converter_.MakePalette(data.Take(4 * count), TColorManager::pfQuads8, static_cast<int>(count), true));
}

bool TPSPGraphic::TLoader::ReadLayers(TByteReader data) {
  for (auto block = NextBlock(data); block && block->Kind == bkLayer; block = NextBlock(data))
    if (ReadLayer(block->Data)) return true;
  return false;
}

// False for a layer that is not made of pixels.
bool TPSPGraphic::TLoader::ReadLayer(TByteReader data) {
  // Version 3 keeps 256 bytes for the name, while in version 4 a word tells its length.
  TByteReader layer = Chunk(data, 256 + 115);
  layer.Skip(version_ == 3 ? 256 : layer.Word());  // its name
  // Type 0 is taken in version 3, and 0 or 1 in version 4; after any other, ReadLayers tries the
  // next layer.
  if (layer.Byte() > (version_ == 3 ? 0 : 1)) return false;
  // The order matters, as both calls move the same reader. The second rectangle counts from the
  // corner of the first: a left edge of 10 and one of 5 place it at 15.
  const TPlace whole = ReadPlace(layer), saved = ReadPlace(layer);

  for (int channels = Chunk(data, 4).At(2).Word(); channels > 0; --channels) {
    const auto block = NextBlock(data);
    if (!block) RaiseReadError();
    LoadChannel(block->Data);
  }
  // Of a layer, only the rectangle that has something in it is saved.
  if (saved.Width > 0 && saved.Height > 0)
    PlaceLayer({whole.Left + saved.Left, whole.Top + saved.Top, saved.Width, saved.Height});
  else
    PlaceLayer({0, 0, picture_.Width(), picture_.Height()});
  return true;
}

void TPSPGraphic::TLoader::LoadChannel(TByteReader data) {
  TByteReader channel = Chunk(data, 12);
  const std::uint32_t packed_size = channel.Long(), size = channel.Long();
  const std::size_t bitmap = channel.Word(), color = channel.Word();
  // Colours 0 and 1 both mean the first plane, 2 and 3 the other two. A mask is passed over and
  // leaves the planes as they were.
  if (bitmap != PictureBitmap || color > planes_.size()) return;
  planes_[color == 0 ? 0 : color - 1] = UnpackChannel(data.Take(packed_size), size);
}

TByteBuffer TPSPGraphic::TLoader::UnpackChannel(TByteSpan packed, std::size_t size) const {
  if (compression_ == coNone) return {packed.begin(), packed.end()};
  const std::size_t expansion = compression_ == coDeflate ? exDeflate : exRunLength;
  // The stated size alone could ask for far too much memory, so the room is also limited by what
  // the packed bytes can give and by the largest picture.
  TByteBuffer plane(std::min({size, packed.size() * expansion, static_cast<std::size_t>(MostPixels)}));
  TDecoder::TTarget room(plane);
  if (compression_ == coRunLength) {
    // PlaceLayer works out the row length from the size of the plane, so no unfilled tail may
    // stay.
    plane.resize(TPSPRLEDecoder().DecodeNext(packed, room));
    return plane;
  }
  TLZ77Decoder inflater(TLZ77Decoder::FinishFlush);
  inflater.StartDecoding();
  inflater.Decode(packed, room);
  inflater.FinishDecoding();
  // A stream without its end is accepted when the room is full, since nothing more would fit.
  if (inflater.InflateResult() != TLZ77Decoder::StreamEnd && !room.empty()) RaisePictureFault(pfCompression, Name);
  plane.resize(plane.size() - room.size());
  return plane;
}

// Rows may be filled up to any size: a plane's length tells.
void TPSPGraphic::TLoader::PlaceLayer(const TPlace& place) {
  // With 10 rows, a plane of 120 bytes has rows of 12, of which a layer 10 pixels wide at 8 bits
  // uses 10.
  const int bits = converter_.InputBitsPerSample();
  const auto samples = static_cast<std::size_t>(converter_.InputSamplesPerPixel()),
             height = static_cast<std::size_t>(place.Height);
  for (std::size_t i = 0; i < samples; ++i)
    if (planes_[i].size() / height < RowSize(place.Width, bits)) RaisePictureFault(pfNoSuchFormat, Name);
  // Rows are converted from and to whole bytes: at 4 bits a left edge of 2 is one byte, but 3
  // would start in the middle of one.
  if (place.Left * bits % 8 != 0) RaisePictureFault(pfNoSuchFormat, Name);

  // Cuts the layer to the picture. With a left edge of -4, a width of 10 and a picture 5 wide,
  // columns 0 to 4 are drawn, starting with the fifth pixel of the stored row.
  const std::int64_t left = std::max<std::int64_t>(place.Left, 0), top = std::max<std::int64_t>(place.Top, 0);
  const std::int64_t right = std::min<std::int64_t>(place.Left + place.Width, picture_.Width());
  const std::int64_t bottom = std::min<std::int64_t>(place.Top + place.Height, picture_.Height());
  std::vector<TByteSpan> rows(samples);
  for (std::int64_t y = top; y < bottom && left < right; ++y) {
    for (std::size_t i = 0; i < samples; ++i)
      rows[i] = TByteSpan(planes_[i])
                    .subspan(planes_[i].size() / height * static_cast<std::size_t>(y - place.Top) +
                             RowSize(left - place.Left, bits));
    // In the picture the samples of a pixel stand side by side, so with three 8-bit samples column
    // 2 starts at byte 6.
    const auto line = picture_.ScanLine(static_cast<int>(y)).subspan(RowSize(left, bits) * samples);
    converter_.ConvertPixels(rows, line, static_cast<int>(right - left));
  }
}
