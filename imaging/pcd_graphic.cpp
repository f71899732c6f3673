/*
 * Finds one picture of fixed size in an image pack and stores it upright in a 24-bit bitmap.
 * LoadFromStream checks the signature, reads how far the picture is turned, sizes the bitmap to
 * suit, then walks through the pixels two rows at a time. Such a pair has brightness for both rows
 * but colour at half the width and height, which Between fills in. The converter turns the three
 * planes into a row of colours, and PlaceRow puts it where the turn wants it. Offsets count from
 * the stream's position at the call.
 */
#include "imaging/pcd_graphic.h"

#include "platform/core/published.h"

PUBLISHED(TPCDGraphic) {}

namespace {

constexpr int PhotoWidth = 768, PhotoHeight = 512;
constexpr std::int64_t SignatureAt = 2048, AttributesAt = 194635, PackAttributesAt = 3586, PixelsAt = 0x30000;

using TFullRow = std::array<std::uint8_t, PhotoWidth>;
using THalfRow = std::array<std::uint8_t, PhotoWidth / 2>;

struct TRowPair {
  TFullRow Luma[2];
  THalfRow Chroma[2];  // blue and red, of every other pixel of the first row
};

// The row halfway between two, at twice their width. A stored row is the one between itself and itself.
TFullRow Between(const THalfRow& upper, const THalfRow& lower) {
  TFullRow row;
  for (std::size_t x = 0; x < row.size(); ++x) {
    // Even places hit a stored sample, odd ones lie between two: x = 4 takes sample 2 twice, x = 5
    // takes 2 and 3. The last, x = 767, would need sample 384, so it repeats 383.
    const std::size_t left = x / 2, right = std::min((x + 1) / 2, upper.size() - 1);
    row[x] = static_cast<std::uint8_t>((upper[left] + upper[right] + lower[left] + lower[right]) / 4);
  }
  return row;
}

// How often the stored picture must be turned to the left.
int ReadQuarterTurns(TStream& stream, std::int64_t start) {
  for (const std::int64_t offset : {AttributesAt, PackAttributesAt}) {
    stream.SetPosition(start + offset);
    // The first place whose two low bits are not zero decides; a zero there sends the search on.
    if (const int turns = stream.ReadValue<std::uint8_t>() & 3) return turns;
  }
  return 0;
}

}  // namespace

void TPCDGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  const std::int64_t start = stream.Position();
  stream.SetPosition(start + SignatureAt);
  if (stream.ReadBytes(7) != "PCD_IPI") RaisePictureFault(pfNoSuchFormat, "PCD");
  const int turns = ReadQuarterTurns(stream, start);
  ExpectPixels(psYCbCr, 8);
  SetSize(turns % 2 ? PhotoHeight : PhotoWidth, turns % 2 ? PhotoWidth : PhotoHeight);

  stream.SetPosition(start + PixelsAt);
  TByteBuffer colors(3 * PhotoWidth);
  auto next = stream.ReadValue<TRowPair>();
  for (int y = 0; y < PhotoHeight; y += 2) {
    const TRowPair pair = next;
    // The last pair has no successor, so next stays equal to it and row 511 takes its colours from
    // that pair alone.
    if (y + 2 < PhotoHeight) next = stream.ReadValue<TRowPair>();
    for (const int second : {0, 1}) {
      const TRowPair& below = second ? next : pair;
      const TFullRow blue = Between(pair.Chroma[0], below.Chroma[0]), red = Between(pair.Chroma[1], below.Chroma[1]);
      const TByteSpan planes[] = {pair.Luma[second], blue, red};
      converter_.ConvertPixels(planes, colors, PhotoWidth);
      PlaceRow(colors, y + second, turns);
    }
  }
  Changed();
}

void TPCDGraphic::PlaceRow(TByteSpan colors, int stored_row, int quarter_turns) {
  if (quarter_turns == 0) return void(std::ranges::copy(colors, ScanLine(stored_row).data()));
  // For one turn to the left, stored column 767 of row 0 lands at 0, 0 and column 0 at 0, 767.
  const int from_bottom = PhotoHeight - 1 - stored_row;
  for (int column = 0; column < PhotoWidth; ++column) {
    const int from_right = PhotoWidth - 1 - column;
    const TPoint to = quarter_turns == 1   ? TPoint{stored_row, from_right}
                      : quarter_turns == 2 ? TPoint{from_right, from_bottom}
                                           : TPoint{from_bottom, column};
    std::copy_n(colors.data() + 3 * column, 3, ScanLine(to.Y).data() + 3 * to.X);
  }
}
