#include "imaging/pcd_graphic.h"

#include "platform/core/published.h"

PUBLISHED(TPCDGraphic) {}

namespace {

constexpr int kWidth = 768, kHeight = 512;
constexpr std::int64_t kSignatureAt = 2048, kAttributesAt = 194635, kPackAttributesAt = 3586, kPixelsAt = 0x30000;

using TFullRow = std::array<std::uint8_t, kWidth>;
using THalfRow = std::array<std::uint8_t, kWidth / 2>;

struct TRowPair {
  TFullRow luma[2];
  THalfRow chroma[2];  // blue and red, of every other pixel of the first row
};

// The row halfway between two, at twice their width. A stored row is the one between itself and itself.
TFullRow Between(const THalfRow& upper, const THalfRow& lower) {
  TFullRow row;
  for (std::size_t x = 0; x < row.size(); ++x) {
    const std::size_t left = x / 2, right = std::min((x + 1) / 2, upper.size() - 1);
    row[x] = static_cast<std::uint8_t>((upper[left] + upper[right] + lower[left] + lower[right]) / 4);
  }
  return row;
}

// How often the stored picture must be turned to the left.
int ReadQuarterTurns(TStream& stream, std::int64_t start) {
  for (const std::int64_t offset : {kAttributesAt, kPackAttributesAt}) {
    stream.SetPosition(start + offset);
    if (const int turns = stream.ReadValue<std::uint8_t>() & 3) return turns;
  }
  return 0;
}

}  // namespace

void TPCDGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  const std::int64_t start = stream.Position();
  stream.SetPosition(start + kSignatureAt);
  if (stream.ReadBytes(7) != "PCD_IPI") RaisePictureFault(pfNoSuchFormat, "PCD");
  const int turns = ReadQuarterTurns(stream, start);
  ExpectPixels(psYCbCr, 8);
  SetSize(turns % 2 ? kHeight : kWidth, turns % 2 ? kWidth : kHeight);

  stream.SetPosition(start + kPixelsAt);
  TByteBuffer colors(3 * kWidth);
  auto next = stream.ReadValue<TRowPair>();
  for (int y = 0; y < kHeight; y += 2) {
    const TRowPair pair = next;
    if (y + 2 < kHeight) next = stream.ReadValue<TRowPair>();
    for (const int second : {0, 1}) {
      const TRowPair& below = second ? next : pair;
      const TFullRow blue = Between(pair.chroma[0], below.chroma[0]), red = Between(pair.chroma[1], below.chroma[1]);
      const TByteSpan planes[] = {pair.luma[second], blue, red};
      converter_.ConvertPixels(planes, colors, kWidth);
      PlaceRow(colors, y + second, turns);
    }
  }
  Changed();
}

void TPCDGraphic::PlaceRow(TByteSpan colors, int stored_row, int quarter_turns) {
  if (quarter_turns == 0) return void(std::ranges::copy(colors, ScanLine(stored_row).data()));
  const int from_bottom = kHeight - 1 - stored_row;
  for (int column = 0; column < kWidth; ++column) {
    const int from_right = kWidth - 1 - column;
    const TPoint to = quarter_turns == 1   ? TPoint{stored_row, from_right}
                      : quarter_turns == 2 ? TPoint{from_right, from_bottom}
                                           : TPoint{from_bottom, column};
    std::copy_n(colors.data() + 3 * column, 3, ScanLine(to.Y).data() + 3 * to.X);
  }
}
