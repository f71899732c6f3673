/*
 * Feeds small hand-made inputs to the run-length, fax and deflate decoders and to the colour
 * manager's conversions from other colour spaces. Most decoder tests go through Decoded, which
 * runs a fresh decoder once and returns the whole target, so that bytes nobody wrote show up as
 * dots. The deflate test calls its decoder directly, because there the order of the calls and the
 * state between them matter.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "imaging/color_manager.h"
#include "imaging/deflate_decoder.h"
#include "imaging/fax_decoder.h"
#include "imaging/run_length_decoders.h"
#include "imaging/samples_testing.h"

namespace {

using namespace std::string_literals;
using TBytes = std::vector<std::uint8_t>;

// Only a view: the string has to outlive it.
TDecoder::TSource BytesOf(const std::string& text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

std::string Decoded(TDecoder&& decoder, const std::string& packed, std::size_t room) {
  const TBytes exact(packed.begin(), packed.end());  // the sanitizers see one byte too many
  TBytes target(room, '.');
  TDecoder::TSource from(exact);
  TDecoder::TTarget to(target);
  decoder.Decode(from, to);
  return {target.begin(), target.end()};
}

TEST(RunLengths, PacketsOfEachFormat) {
  // \202 has the high bit set and 2 below it, which is a run of 2 + 1 pixels; \001 announces two
  // pixels as they are. The last dot is room that the data did not fill.
  EXPECT_EQ(Decoded(TTargaRLEDecoder(24), "\202abc\001defghi", 16), "abcabcabcdefghi.");
  // A depth of 12 bits leaves the target alone.
  EXPECT_EQ(Decoded(TTargaRLEDecoder(12), "\202abc", 3), "...");
  // \376 is -2, a run of 3; \200 stands for nothing and is passed over.
  EXPECT_EQ(Decoded(TPackbitsRLEDecoder(), "\376a\200\002bcd", 7), "aaabcd.");
  // \300 is a run of no bytes, and \377 one of 63, cut to the two that still fit.
  EXPECT_EQ(Decoded(TPCXRLEDecoder(), "\303a\300bc\377d", 6), "aaacdd");
  // The \0 ends the row, so the run of e after it is not unpacked.
  EXPECT_EQ(Decoded(TSGIRLEDecoder(1), "\203abc\003d\0\003e"s, 7), "abcddd.");
  EXPECT_EQ(Decoded(TSGIRLEDecoder(2), "\0\201ab\0\002cd"s, 7), "abcdcd.") << "without its end mark";
  // The two question marks stand where a row has its length, which the decoder passes over.
  EXPECT_EQ(Decoded(TCUTRLEDecoder(), "??\203a\003bcd\0\203e"s, 7), "aaabcd.");
  EXPECT_EQ(Decoded(TPSPRLEDecoder(), "\203a\200?\003bcd", 7), "aaabcd.");
  EXPECT_EQ(Decoded(TRLADecoder(), "\002a\375bcd", 7), "aaabcd.");
  EXPECT_EQ(Decoded(TRLADecoder(), "\200ab", 4), "ab..") << "a packet that the source cuts";
  EXPECT_EQ(Decoded(TTargaRLEDecoder(32), "\202ab", 4), "....");
}

TEST(RunLengths, TargaEncodes) {
  const auto encoded = [](int bits, const std::string& pixels) {
    // Twice the pixels' size is enough even if each one-byte pixel gets a count byte of its own.
    TBytes target(2 * pixels.size());
    target.resize(TTargaRLEDecoder(bits).Encode(BytesOf(pixels), target));
    return std::string(target.begin(), target.end());
  };
  EXPECT_EQ(encoded(16, "AaAaAaBbEe"), "\202Aa\0Bb\0Ee"s);
  // A packet holds 128 pixels at most: 300 is 128 + 128 + 44, and \253 is 128 + 43.
  EXPECT_EQ(encoded(8, std::string(300, 'x')), "\377x\377x\253x");
  EXPECT_EQ(encoded(8, "abcdd"), "\002abc\201d");
}

TEST(Fax, RowsAndTheirEnds) {
  // 0xB6 is 1011 0110: 1011 is a white run of 4, 011 a black run of 4, and the last bit is left
  // over.
  EXPECT_EQ(Decoded(TCCITTMHDecoder(0, false, 8), "\xB6", 1), "\x0F") << "both runs in the last byte";
  // 0x6D is 0xB6 with its bits in reverse order. The second row starts at a new byte, and the
  // third, for which there are no data, comes out white.
  EXPECT_EQ(Decoded(TCCITTMHDecoder(0, true, 8), "\x6D\x6D", 3), "\x0F\x0F\0"s);
  EXPECT_EQ(Decoded(TCCITTMHDecoder(0, false, 68), "\xDB\xE0", 9), std::string(8, '\0') + "\x30") << "64 + 2, then 2";
  EXPECT_EQ(Decoded(TCCITTMHDecoder(0, false, 6), "\xB6", 1), "\x0C") << "a run beyond the row is cut";
  // Fill bits, a row that an end-of-line code cuts short, and one that begins black.
  EXPECT_EQ(Decoded(TCCITTFax3Decoder(0, false, 8), "\0\0\0\0\x01\x7C\0\x01\x35\x14"s, 2), "\x30\xFF");
}

TEST(Deflate, InPiecesAndDamaged) {
  const std::string text = "one two three, one two three", packed = Deflated(text);
  TBytes result(text.size());
  TDecoder::TTarget room(result);
  TLZ77Decoder decoder(TLZ77Decoder::PartialFlush);
  // There is no zlib state to end before StartDecoding has run.
  EXPECT_THROW(decoder.FinishDecoding(), Exception);
  decoder.StartDecoding();
  TDecoder::TSource first = BytesOf(packed).first(9), second = BytesOf(packed).subspan(9);
  decoder.Decode(first, room);
  EXPECT_EQ(decoder.InflateResult(), 0);
  // Decode has moved `room` past what it wrote, so the second call goes on where the first
  // stopped.
  EXPECT_EQ(decoder.AvailOut(), room.size());
  decoder.Decode(second, room);
  EXPECT_EQ(decoder.InflateResult(), 1);
  EXPECT_EQ(decoder.AvailIn(), 0U);
  decoder.FinishDecoding();
  EXPECT_EQ(std::string(result.begin(), result.end()), text);

  TDecoder::TSource nonsense = BytesOf(text);
  room = result;
  decoder.StartDecoding();
  decoder.Decode(nonsense, room);
  // Plain text has no valid zlib header. Decode does not raise for that; the caller has to look at
  // InflateResult, where -3 is zlib's data error.
  EXPECT_EQ(decoder.InflateResult(), -3);
}

TEST(ColorSpaces, ToRedGreenAndBlue) {
  struct TCase {
    TPixelScheme Scheme;
    int Bits;
    TPixelOptions Options;
    TBytes Pixel, Color;
  };
  // In the 16-bit ink case 0xFF00 leaves 255 of 65535 light, and 255 / 257 is 0; 0x00FF leaves
  // 65280, which gives 254.
  const TCase cases[] = {
      {psCMYK, 8, {}, {255, 0, 0, 0}, {0, 255, 255}},
      {psCMYK, 8, {}, {128, 0, 255, 128}, {63, 127, 0}},
      {psCMYK, 16, {poSwapBytes}, {255, 0, 0, 255, 0, 0, 0, 0}, {0, 254, 255}},
      {psCIELab, 8, {}, {100, 0, 0}, {255, 255, 255}},
      {psCIELab, 8, {}, {0, 0, 0}, {0, 0, 0}},
      {psCIELab, 8, {poLabScaledL, poLabOffsetAB}, {128, 128, 128}, {119, 119, 119}},  // not 47: the screen's curve
      {psCIELab, 16, {poLabScaledL, poLabOffsetAB}, {128, 128, 0, 128, 0, 128}, {119, 119, 119}},
      {psYCbCr, 8, {}, {188, 156, 137}, {255, 255, 255}},
      {psYCbCr, 8, {}, {128, 128, 128}, {157, 194, 112}},
      {psYCbCr, 8, {poCentredChroma}, {76, 85, 255}, {254, 0, 0}},
      {psYCbCr, 16, {}, {255, 255, 156, 156, 137, 137}, {255, 255, 255}},  // brighter than white stays white
  };
  for (const TCase& one : cases) {
    TColorManager manager;
    manager.InputOptions = one.Options;
    manager.SetUpForBitmap(one.Scheme, one.Bits);
    TBytes reversed(3), second(8, 9);
    manager.ConvertPixels(TColorManager::TPlane(one.Pixel), reversed, 1);
    EXPECT_EQ(TBytes(reversed.rbegin(), reversed.rend()), one.Color) << &one - cases;
    manager.SetOutputScheme(psRGBA);
    // 0x40 skips target pixel 0, so the one source pixel goes to pixel 1; its alpha keeps the 9.
    manager.ConvertPixels(TColorManager::TPlane(one.Pixel), second, 2, 0x40);
    EXPECT_EQ(second, (TBytes{9, 9, 9, 9, one.Color[0], one.Color[1], one.Color[2], 9})) << &one - cases;
  }
}

}  // namespace
