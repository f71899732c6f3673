// What no sample file has: rare variants and faults, made here byte by byte.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "imaging/samples_testing.h"
#include "imaging/targa_graphic.h"
#include "imaging/tiff_directory.h"
#include "platform/graphics/picture_testing.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

// Lists the pixels in reading order, top row first and left to right, so the matchers below depend
// on where a colour lands as well as on its value. Whatever ReadPicture raises passes through.
std::vector<TColor> Colors(const std::string& name, const std::string& file) {
  const auto picture = ReadPicture(name, file);
  std::vector<TColor> colors;
  for (int y = 0; y < picture->Height(); ++y)
    for (int x = 0; x < picture->Width(); ++x) colors.push_back(picture->Pixel(x, y));
  return colors;
}

// Gives "none" for a file that loads. Only EInvalidGraphic is caught, so another exception, such
// as a read error of the stream, leaves here and fails the test.
std::string FaultOf(const std::string& name, const std::string& file) {
  try {
    ReadPicture(name, file);
  } catch (const EInvalidGraphic& error) {
    return error.Message();
  }
  return "none";
}

TColor Grey(int level) { return RGB(level, level, level); }

// Overwrites as many bytes as it is given, so that the length and the offsets behind them stay the
// same as long as the range lies inside the sample.
std::string Changed(std::string_view sample, std::size_t at, const std::string& bytes) {
  return std::string(SampleBytes(sample)).replace(at, bytes.size(), bytes);
}

// --- PNG ---------------------------------------------------------------------------------------------------

// Two pixels wide and one high.
std::string Png(char depth, char type, const std::string& chunks, char compression = 0) {
  // The two zeros at the end of the header chunk are filter method and interlacing, which is off.
  // They need the s suffix, because a plain literal would end at its first zero.
  return "\x89PNG\r\n\x1A\n" +
         PNGChunk("ihdr", HighFirst(2, 4) + HighFirst(1, 4) + depth + type + compression + "\0\0"s) + chunks +
         PNGChunk("IEND", "");
}

// The zero in front is the row's filter type, none, so the bytes stand for themselves. A row that
// contains zeros must come as a string with the s suffix.
std::string Pixels(const std::string& row) { return PNGChunk("IDAT", Deflated('\0' + row)); }

TEST(Png, Chunks) {
  const std::string pixels = Pixels("\x80\x40"), gamma = PNGChunk("gAMA", HighFirst(100000, 4));
  // Byte 8 is the first data byte, behind the length and the name. Changing it leaves a checksum
  // that no longer fits, which is forgiven in a text chunk but not in the palette of the Faults
  // test.
  const std::string empty = PNGChunk("IDAT", ""), broken_text = PNGChunk("tEXt", "a").replace(8, 1, "b");
  // Pieces of pixel data may be empty, and a gamma that follows the pixels comes too late to
  // change them.
  EXPECT_THAT(Colors("png", Png(8, 0, broken_text + empty + pixels + empty + gamma)), ElementsAre(Grey(128), Grey(64)));
  // 100000 stands for a gamma of 1, so the samples are brightened for a screen of 2.2: 255 * (128
  // / 255) ^ (1 / 2.2) is 186, and 64 becomes 136.
  EXPECT_THAT(Colors("png", Png(8, 0, gamma + pixels)), ElementsAre(Grey(186), Grey(136)));
  // Grey with alpha must not pass through the gamma correction a second time, which would lift 186
  // to 221.
  EXPECT_THAT(Colors("png", Png(8, 4, gamma + Pixels("\x80\xFF\x40\xFF"))), ElementsAre(Grey(186), Grey(136)))
      << "once";
  // No pixel arrives, so both show the background colour. Its samples take two bytes each even at
  // a depth of eight bits.
  EXPECT_THAT(Colors("png", Png(8, 2, PNGChunk("bKGD", "\0\1\0\2\0\3"s) + empty)), testing::Each(RGB(1, 2, 3)));
}

// The first pixel matches the key and the second does not. At two bits a sample, 0x90 holds 2 and
// then 1, and the key is 2. In the last file the key has to match although gamma changes the
// colours that are shown.
TEST(Png, KeyColors) {
  const std::string gamma = PNGChunk("gAMA", HighFirst(100000, 4));
  for (const std::string& file : {Png(8, 0, PNGChunk("tRNS", "\0\x80"s) + Pixels("\x80\x40")),
                                  Png(2, 0, PNGChunk("tRNS", "\0\2"s) + Pixels("\x90")),
                                  Png(8, 2, gamma + PNGChunk("tRNS", "\0a\0b\0c"s) + Pixels("abccba"))}) {
    const auto picture = ReadPicture("png", file);
    EXPECT_EQ(picture->Opacity(0, 0), 0);
    EXPECT_EQ(picture->Opacity(1, 0), 255);
  }
}

TEST(Png, Faults) {
  const std::string pixels = Pixels("ab");
  // A palette must be there for type 3 and hold a multiple of three bytes. The row of one byte
  // where two are due is reported as extra data. The capital M of "Must" marks a chunk as
  // critical, so it cannot be skipped.
  const std::pair<std::string, const char*> cases[] = {
      {"GIF89a and more", "Cannot load image. Invalid or unexpected PNG image format."},
      {Png(8, 0, ""), "Cannot load image. Invalid or unexpected PNG image format."},
      {Png(8, 0, pixels, 1), "Cannot load image. The compression scheme is not supported for PNG files."},
      {Png(4, 2, pixels), "Invalid color format in PNG file."},
      {Png(8, 3, PNGChunk("PLTE", "abcd") + pixels), "Cannot load image. Palette in PNG file is invalid."},
      {Png(8, 3, pixels), "Cannot load image. Palette in PNG file is invalid."},
      {Png(8, 3, PNGChunk("PLTE", "abc").replace(8, 1, "b")), "Cannot load image. CRC error found in PNG file."},
      {Png(8, 0, PNGChunk("IDAT", "nonsense")), "Cannot load image. Compression error found in PNG file."},
      {Png(8, 0, Pixels("a")), "Cannot load image. Extra compressed data found in PNG file."},
      {Png(8, 0, pixels + PNGChunk("Must", "")), "Cannot load PNG image. Unexpected but critical chunk detected."}};
  for (const auto& [file, fault] : cases) EXPECT_EQ(FaultOf("png", file), fault);
}

// Loading may stop caring about the file once both pixels are unpacked. Cutting 20 bytes removes
// the end chunk (12), the checksum of the pixel chunk (4) and that of the packed data (4).
TEST(Png, AllPixelsAreEnough) {
  const std::string pixels = Deflated("\0\x80\x40"s);
  EXPECT_THAT(Colors("png", Png(8, 0, PNGChunk("IDAT", pixels + "surplus"))), ElementsAre(Grey(128), Grey(64)));
  const std::string file = Png(8, 0, PNGChunk("IDAT", pixels));
  for (std::size_t missing = 4; missing <= 20; ++missing)  // up to both checks behind the pixels
    EXPECT_THAT(Colors("png", file.substr(0, file.size() - missing)), ElementsAre(Grey(128), Grey(64))) << missing;
  // Three bytes more than the loop allows are part of the packed pixels themselves, so the picture
  // is incomplete.
  EXPECT_THROW(Colors("png", file.substr(0, file.size() - 23)), EReadError);
  // Five bytes are too few for both pixels. With the 12 bytes of the end chunk gone, the file
  // stops just where the next chunk should begin.
  const std::string half = Png(8, 0, PNGChunk("IDAT", pixels.substr(0, 5)));
  EXPECT_THROW(Colors("png", half.substr(0, half.size() - 12)), EReadError) << "between two pieces of the pixels";
}

// Opacity comes from a sample of its own or from the palette's table. In the last case two bits a
// pixel make 0x20 the entries 0 and 2, whose opacities are 0x10 and 0x30, that is 16 and 48.
TEST(Png, ClearGreysAndPaletteColors) {
  const std::string palette = PNGChunk("PLTE", "abcdefghi");
  const struct {
    std::string File;
    int Opacity[2];
    TColor Color;
  } cases[] = {{Png(8, 4, Pixels("\x80\xFF\x40\x20")), {255, 32}, Grey(64)},
               {Png(16, 4, Pixels("\x80\0\0\0\x40\x40\xFF\xFF"s)), {0, 255}, Grey(64)},
               {Png(8, 3, palette + PNGChunk("tRNS", "\0\x80"s) + Pixels("\0\1"s)), {0, 128}, RGB('d', 'e', 'f')},
               {Png(2, 3, palette + PNGChunk("tRNS", "\x10\xFF\x30") + Pixels("\x20")), {16, 48}, RGB('g', 'h', 'i')}};
  for (const auto& [file, opacity, color] : cases) {
    const auto picture = ReadPicture("png", file);
    EXPECT_EQ(picture->PixelFormat(), pf32bit);
    EXPECT_EQ(picture->Pixel(1, 0), color);
    for (int x : {0, 1}) EXPECT_EQ(picture->Opacity(x, 0), opacity[x]);
  }
  // A picture without a clear pixel stays at eight bits. In the second file only entry 0 is clear,
  // but the pixels use 2 and 1, which lie beyond the table and therefore count as opaque.
  for (const std::string& solid :
       {Png(8, 4, Pixels("\x80\xFF\x40\xFF")), Png(8, 3, palette + PNGChunk("tRNS", "\0"s) + Pixels("\2\1"))})
    EXPECT_EQ(ReadPicture("png", solid)->PixelFormat(), pf8bit);
}

// --- TIFF --------------------------------------------------------------------------------------------------

using TTags = std::map<int, std::vector<std::uint32_t>>;

// Two greys side by side, unless the tags say otherwise; one without values is left out.
std::string Tiff(TTags tags, const std::string& pixels = "\x10\x20") {
  // insert leaves tags alone that are there already, so the caller's values win over these. The
  // strip begins at 8, right behind the file header.
  tags.insert({{tagImageWidth, {2}},
               {tagImageLength, {1}},
               {tagBitsPerSample, {8}},
               {tagCompression, {1}},
               {tagPhotometric, {1}},
               {tagStripOffsets, {8}}});
  // This has to follow the insert, or the default would return for a tag that the caller wants
  // left out.
  std::erase_if(tags, [](const auto& tag) { return tag.second.empty(); });
  std::string data = pixels, directory = HighFirst(static_cast<std::uint32_t>(tags.size()), 2);
  // The map hands out the tags in ascending order, as a TIFF directory needs them.
  for (const auto& [tag, values] : tags) {
    std::string field;
    // Values are written as 16-bit numbers, so they must stay below 65536.
    for (const std::uint32_t value : values) field += HighFirst(value, 2);
    // A field has room for four bytes. Three or more values move behind the pixels, and their
    // offset takes their place; it is worked out before data grows, so it points at their first
    // byte.
    if (field.size() > 4) data += std::exchange(field, HighFirst(static_cast<std::uint32_t>(8 + data.size()), 4));
    // One value fills the first two bytes of the field, and zeros follow.
    field.resize(4);
    directory += HighFirst(static_cast<std::uint32_t>(tag), 2) + HighFirst(3, 2) +
                 HighFirst(static_cast<std::uint32_t>(values.size()), 4) + field;
  }
  return "MM\0*"s + HighFirst(static_cast<std::uint32_t>(8 + data.size()), 4) + data + directory;
}

TEST(Tiff, RareVariants) {
  // Fill order 2 puts the lowest bit first: 0x10 is read backwards as 0x08, and 0x20 as 0x04.
  EXPECT_THAT(Colors("tif", Tiff({{tagFillOrder, {2}}})), ElementsAre(Grey(8), Grey(4)));
  // Turned to the left, the row becomes a column with the right pixel on top.
  EXPECT_THAT(Colors("tif", Tiff({{tagOrientation, {8}}})), ElementsAre(Grey(32), Grey(16)));
  // The predictor adds whole 16-bit numbers: 0x10F0 + 0x10F0 is 0x21E0, whose high byte is 33.
  // Adding byte by byte would lose the carry and give 32.
  EXPECT_THAT(Colors("tif", Tiff({{tagBitsPerSample, {16}}, {tagPredictor, {2}}}, "\x10\xF0\x10\xF0")),
              ElementsAre(Grey(16), Grey(33)));
  // Strips are found by their offsets and not by their order in the file. The first row lies at 9
  // and the second at 8; the third offset has no row left to fill.
  EXPECT_THAT(
      Colors("tif",
             Tiff({{tagStripOffsets, {9, 8, 8}}, {tagRowsPerStrip, {1}}, {tagImageWidth, {1}}, {tagImageLength, {2}}})),
      ElementsAre(Grey(32), Grey(16)));
  // The code byte 1 announces two plain bytes but only one follows, so the second pixel stays
  // white.
  EXPECT_THAT(Colors("tif", Tiff({{tagCompression, {32773}}, {tagStripByteCounts, {2}}}, "\1\x10"s)),
              ElementsAre(Grey(16), clWhite));
  EXPECT_THAT(Colors("tif", Tiff({{tagPhotometric, {2}}, {tagSamplesPerPixel, {4}}, {tagExtraSamples, {1}}},
                                 "\x33\0\0\x33\0\0\xFF\xFF"s)),
              ElementsAre(clRed, clBlue))
      << "colours multiplied by alpha";
  // Greys are divided by their alpha as well: 0x11 * 255 / 0x33 is 85, while full alpha leaves 32
  // as it is.
  EXPECT_THAT(Colors("tif", Tiff({{tagSamplesPerPixel, {2}}, {tagExtraSamples, {1}}}, "\x11\x33\x20\xFF")),
              ElementsAre(Grey(85), Grey(32)));
  // 0x1000 of 0x2000 is half, or 127. The second pixel has alpha 0 and must come out black without
  // a division by it.
  EXPECT_THAT(Colors("tif", Tiff({{tagSamplesPerPixel, {2}}, {tagExtraSamples, {1}}, {tagBitsPerSample, {16}}},
                                 "\x10\0\x20\0\0\0\0\0"s)),
              ElementsAre(Grey(127), clBlack));
  // The fifth sample of each pixel is no ink and must not shift the next pixel. Full magenta and
  // yellow make red, full cyan and magenta make blue.
  EXPECT_THAT(Colors("tif", Tiff({{tagPhotometric, {5}}, {tagSamplesPerPixel, {5}}}, "\0\xFF\xFF\0a\xFF\xFF\0\0a"s)),
              ElementsAre(clRed, clBlue));
  // The reference values stretch the range 16 to 235 to full black and white. Without them 0x10
  // would stay a dark grey. Chroma of 0x80 is neutral.
  EXPECT_THAT(Colors("tif", Tiff({{tagPhotometric, {6}},
                                  {tagSamplesPerPixel, {3}},
                                  {tagYCbCrSubSampling, {1, 1}},
                                  {tagReferenceBlackWhite, {16, 235, 128, 240, 128, 240}}},
                                 "\x10\x80\x80\xEB\x80\x80")),
              ElementsAre(clBlack, clWhite));
}

TEST(Tiff, OnlyWhatTheFileCallsOpacityIsIt) {
  // 0 leaves the meaning of the extra sample open, 1 is alpha already multiplied into the colours,
  // and 2 is alpha kept apart from them. With 0, the second pixel stays opaque although its extra
  // sample is 0.
  for (const std::uint32_t extra : {0, 1, 2}) {
    const TTags greys{{tagSamplesPerPixel, {2}}, {tagExtraSamples, {extra}}},
        colors{{tagPhotometric, {2}}, {tagSamplesPerPixel, {4}}, {tagExtraSamples, {extra}}};
    for (const auto& picture : {ReadPicture("tif", Tiff(greys, "\x10\xFF\0\0"s)),
                                ReadPicture("tif", Tiff(colors, "\x10\x10\x10\xFF\0\0\0\0"s))}) {
      EXPECT_EQ(picture->Pixel(0, 0), Grey(16));
      EXPECT_EQ(picture->Opacity(0, 0), 255);
      EXPECT_EQ(picture->Opacity(1, 0), extra ? 0 : 255) << extra;
    }
  }
}

TEST(Tiff, ColorMapsWithNumbersOfEightBits) {
  // The map holds 256 reds, then the greens, then the blues, so 512 + 0x20 is the blue of entry
  // 32. Its numbers normally span 16 bits. None here exceeds 255, so they must be taken as eight
  // bits; their high bytes alone would make both pixels black.
  TTags tags{{tagPhotometric, {3}}, {tagColorMap, std::vector<std::uint32_t>(3 * 256)}};
  tags[tagColorMap][0x10] = 255;
  tags[tagColorMap][512 + 0x20] = 128;
  EXPECT_THAT(Colors("tif", Tiff(tags)), ElementsAre(clRed, RGB(0, 0, 128)));
}

TEST(Tiff, AStripOfMoreThanAMegabyte) {
  constexpr std::uint32_t side = 1280;
  std::string pixels, packed;
  // 251 divides neither the row length nor the run length, so a row or run that lands in the wrong
  // place shows up in the comparison.
  for (std::uint32_t i = 0; i < side * side; ++i) pixels += static_cast<char>(i % 251);
  // The code byte 0x63 is 99 and announces 100 plain bytes. The 1,638,400 pixels divide evenly
  // into such runs, so the last one is complete too.
  for (std::size_t at = 0; at < pixels.size(); at += 100) packed += '\x63' + pixels.substr(at, 100);
  const auto picture =
      ReadPicture("tif", Tiff({{tagImageWidth, {side}}, {tagImageLength, {side}}, {tagCompression, {32773}}}, packed));
  std::string read;
  // Taking side bytes from each row relies on the picture having eight bits a pixel.
  for (int y = 0; y < picture->Height(); ++y) read.append(reinterpret_cast<char*>(picture->ScanLine(y).data()), side);
  // EXPECT_EQ would print both strings, more than a megabyte each, on a failure.
  EXPECT_TRUE(read == pixels);
}

TEST(Tiff, WhatIsNotRead) {
  const char *packing = "Cannot load image. The compression scheme is not supported for TIF/TIFF files.",
             *colors = "Invalid color format in TIF/TIFF file.",
             *format = "Cannot load image. Invalid or unexpected TIF/TIFF image format.";
  // An empty list removes a tag that Tiff would otherwise add. RGB with a single sample, samples
  // of unequal depth and a palette picture without a colour map are refused as well. The last case
  // claims 121 million pixels but brings two bytes.
  const std::pair<TTags, const char*> cases[] = {
      {{{tagCompression, {}}}, packing},
      {{{tagCompression, {3}}}, packing},
      {{{tagPredictor, {3}}}, packing},
      {{{tagSampleFormat, {3}}, {tagBitsPerSample, {16}}}, colors},
      {{{tagBitsPerSample, {12}}}, colors},
      {{{tagPhotometric, {4}}}, colors},
      {{{tagPhotometric, {2}}}, colors},
      {{{tagPhotometric, {2}}, {tagSamplesPerPixel, {3}}, {tagBitsPerSample, {8, 16, 8}}}, colors},
      {{{tagPhotometric, {3}}}, "Cannot load image. Palette in TIF/TIFF file is invalid."},
      {{{tagImageWidth, {0}}}, format},
      {{{tagStripOffsets, {}}}, format},
      {{{tagImageWidth, {11000}}, {tagImageLength, {11000}}, {tagCompression, {5}}}, format}};
  for (const auto& [tags, fault] : cases) EXPECT_EQ(FaultOf("tif", Tiff(tags)), fault) << tags.begin()->first;
}

// --- Targa -------------------------------------------------------------------------------------------------

TEST(Targa, WritesWhatItReads) {
  for (const char* name :
       {"pcx-bilevel.pcx", "pcx-16-planes.pcx", "pcx-256.pcx", "tga-16.tga", "tga-rgb-rle.tga", "png-rgba8.png"})
    for (const bool compressed : {true, false}) {
      TTargaGraphic picture, again;
      picture.Assign(*ReadPicture(name, SampleBytes(name)));
      TMemoryStream stream;
      picture.WriteTarga(stream, compressed);
      // Byte 2 is the image type: 1 with a palette and 2 with full colours, and 8 more when
      // packed. A packed palette picture therefore has 9.
      EXPECT_EQ(stream.Bytes()[2], (picture.PixelFormat() <= pf8bit ? 1 : 2) + 8 * compressed);
      // The loader must stop right at the end of the picture. A reader that takes too much would
      // swallow part of this word, and ReadRest would return less.
      stream.WriteAll("behind");
      stream.SetPosition(0);
      again.LoadFromStream(stream);
      EXPECT_EQ(Differences(picture, again), 0) << name;
      EXPECT_EQ(picture.HasAlpha(), again.HasAlpha()) << name;
      EXPECT_EQ(stream.ReadRest(), "behind") << name;
    }
  TTargaGraphic picture;
  TMemoryStream stream;
  // A picture without pixels writes nothing at all, not even a header.
  picture.SaveToStream(stream);
  EXPECT_EQ(stream.Size(), 0);
  picture.Assign(TBitmap(1, 1, pf16bit));
  picture.SetPixel(0, 0, clLime);
  picture.SaveToStream(stream);
  EXPECT_THAT(Colors("tga", stream.Bytes()), ElementsAre(clLime));
}

TEST(Targa, DirectionsAndFaults) {
  const auto file = [](char type, char depth, char descriptor, const std::string& pixels) {
    // The nine zeros cover the description of the colour map and the origin, which brings the
    // header to 18 bytes.
    return "\0\0"s + type + std::string(9, '\0') + LowFirst(2, 2) + LowFirst(1, 2) + depth + descriptor + pixels;
  };
  // Descriptor 0x10 stores rows from right to left, and colours come blue first. The bytes 1, 2, 3
  // are therefore the right pixel, RGB(3, 2, 1).
  EXPECT_THAT(Colors("tga", file(2, 24, 0x10, "\1\2\3\4\5\6")), ElementsAre(RGB(6, 5, 4), RGB(3, 2, 1)));
  EXPECT_EQ(ReadPicture("tga", file(2, 32, 0, "abc\0def\0"s))->Opacity(0, 0), 255) << "fourth bytes that nobody filled";
  // The replaced bytes announce a map of two entries with eight bits each. 0x10 and 0x20 then are
  // the map, and the pixels 1 and 0 pick them in reverse.
  EXPECT_THAT(Colors("tga", file(1, 8, 0, "\x10\x20\1\0"s).replace(1, 7, "\1\1\0\0\2\0\x08"s)),
              ElementsAre(Grey(32), Grey(16)))
      << "a colour map of greys";
  EXPECT_EQ(FaultOf("tga", file(2, 24, 0, "abcde")), "Cannot load image. Invalid or unexpected Targa image format.");
  EXPECT_EQ(FaultOf("tga", file(32, 24, 0, "abcdef")), "Cannot load image. Invalid or unexpected Targa image format.");
  EXPECT_EQ(FaultOf("tga", file(3, 1, 0, "a")), "Invalid color format in Targa file.");
}

// --- Windows bitmaps and icons -----------------------------------------------------------------------------

std::string BareBitmap(std::uint32_t width, std::uint32_t height, std::uint32_t bits, const std::string& rest) {
  // The bit count is two bytes long. Writing it in 26 also zeroes the remaining 24 bytes of the
  // 40-byte header, so compression is 0, meaning plain pixels.
  return LowFirst(40, 4) + LowFirst(width, 4) + LowFirst(height, 4) + LowFirst(1, 2) + LowFirst(bits, 26) + rest;
}

TEST(WindowsBitmap, WithoutItsFileHeaderOrCutOff) {
  // The first 14 bytes are the file header. Without them the place of the pixels has to follow
  // from the header that remains.
  for (const char* name : {"bmp-24.bmp", "bmp-32.bmp", "bmp-8-rle.rle"})
    EXPECT_EQ(Colors("dib", SampleBytes(name).substr(14)), Colors(name, SampleBytes(name))) << name;
  // Rows are stored from the bottom up and padded to four bytes. The one row present is thus the
  // lowest, and the two missing above it stay white.
  EXPECT_THAT(Colors("dib", BareBitmap(1, 3, 24, "\1\2\3\0"s)), ElementsAre(clWhite, clWhite, RGB(3, 2, 1)));
}

TEST(WindowsBitmap, WhiteOfSixteenBits) {
  const std::string masks = LowFirst(0xF800, 4) + LowFirst(0x7E0, 4) + LowFirst(0x1F, 4);
  // The low half is the first pixel. In 0x021F, five bits a colour, green is 16 of 31: 16 * 255 /
  // 31 rounds to 132.
  EXPECT_THAT(Colors("dib", BareBitmap(2, 1, 16, LowFirst(0x021F7FFF, 4))), ElementsAre(clWhite, RGB(0, 132, 255)));
  // Compression 3, at byte 16, says that masks follow the header. These give green six bits, so
  // 0x041F has 32 of 63, which rounds to 130.
  EXPECT_THAT(Colors("dib", BareBitmap(2, 1, 16, masks + LowFirst(0x041FFFFF, 4)).replace(16, 1, "\3")),
              ElementsAre(clWhite, RGB(0, 130, 255)));
}

TEST(Icon, TheLargestPictureWithTheMostColors) {
  const auto icon = [](const std::vector<std::pair<char, std::string>>& pictures) {
    std::string head = "\0\0\1\0"s + LowFirst(static_cast<std::uint32_t>(pictures.size()), 2), data;
    for (const auto& [width, picture] : pictures) {
      // The entries give a bit count of 0, so the choice by colours has to rest on the pictures'
      // own headers. An offset counts from the start of the file: 6 bytes of header, 16 for each
      // entry, then the pictures before this one.
      head += width + "\1\0\0\1\0\0\0"s + LowFirst(static_cast<std::uint32_t>(picture.size()), 4) +
              LowFirst(static_cast<std::uint32_t>(6 + 16 * pictures.size() + data.size()), 4);
      data += picture;
    }
    return head + data;
  };
  const std::string mask = LowFirst(0x40, 4);  // leaves out the second pixel
  // A bitmap in an icon counts the rows of its mask in its height, so 2 means one visible row.
  const std::string small = BareBitmap(1, 2, 32, "abc\xFF" + mask), few = BareBitmap(2, 2, 1, LowFirst(0, 12) + mask);
  // The fourth bytes are all zero and hold no alpha, so the mask decides which pixel is clear.
  const std::string without_alpha = BareBitmap(2, 2, 32, "\1\2\3\0\4\5\6\0"s + mask);
  // The 32-bit picture lies between two of the same width with fewer colours, so neither the first
  // nor the last entry can win by its position.
  const auto picture = ReadPicture("ico", icon({{1, small}, {2, few}, {2, without_alpha}, {2, few}}));
  EXPECT_EQ(picture->Pixel(0, 0), RGB(3, 2, 1));
  EXPECT_EQ(picture->Opacity(0, 0), 255);
  EXPECT_EQ(picture->Opacity(1, 0), 0);

  std::string with_rows_of_mask = icon({{2, without_alpha}});
  // Byte 7 is the height in the first entry. Here it counts the mask row too, yet the picture must
  // still come out one row high.
  with_rows_of_mask[7] = 2;
  EXPECT_EQ(ReadPicture("ico", with_rows_of_mask)->Height(), 1);

  const std::string& png = SampleBytes("png-rgba8.png");
  // A width of 0 stands for 256, so the PNG beats the picture two pixels wide.
  EXPECT_EQ(Colors("ico", icon({{2, few}, {0, png}})), Colors("png", png));
  // The chunk has the length of the sample's own header chunk and a matching checksum, so it is
  // the size of 5000 by 5000 that gets refused.
  const std::string huge = PNGChunk("IHDR", HighFirst(5000, 4) + HighFirst(5000, 4) + "\x08\x06\0\0\0"s);
  EXPECT_THAT(FaultOf("ico", icon({{0, std::string(png).replace(8, huge.size(), huge)}})), HasSubstr("too large"));
  EXPECT_NE(FaultOf("ico", icon({})), "none");
}

// --- The others --------------------------------------------------------------------------------------------

TEST(Pcx, WhereThePaletteComesFrom) {
  const auto file = [](char version, char bits, const std::string& pixels) {
    // The columns run from 10 to 11, both included, which makes two pixels. Each four-byte number
    // also sets the row behind it to 0.
    std::string header = "\xCD"s + version + '\0' + bits + LowFirst(10, 4) + LowFirst(11, 4);
    header.resize(128);
    return header.replace(16, 6, "\1\2\3\4\5\6").replace(65, 2, "\1\2") + pixels;
  };
  EXPECT_THAT(Colors("scr", file(5, 8, "\x10\x20")), ElementsAre(Grey(16), Grey(32)));
  // Two bits a pixel split 0x10 into entries 0 and 1 of the header's palette.
  EXPECT_THAT(Colors("scr", file(5, 2, "\x10?")), ElementsAre(RGB(1, 2, 3), RGB(4, 5, 6)));
  // Version 3 has no palette of its own, so the header's colours are ignored and the nibbles 1 and
  // 9 pick from the standard sixteen.
  EXPECT_THAT(Colors("scr", file(3, 4, "\x19?")), ElementsAre(clMaroon, clRed));
  EXPECT_THAT(Colors("scr", file(5, 8, "\x10\x20").replace(4, 6, "\xFF\xFF\0\0\0\0"s)), ElementsAre(Grey(16), Grey(32)))
      << "from column -1 to column 0";
  EXPECT_EQ(FaultOf("pcx", "other"), "Cannot load image. Invalid or unexpected PCX or SCR image format.");
}

TEST(Photoshop, Modes) {
  const auto file = [](std::uint32_t depth, std::uint32_t mode, const std::string& pixels) {
    // "inks" is the colour data of the mode, preceded by its length, and has to be skipped. The
    // eight zeros are two empty sections.
    return "8BPS\0\1\0\0\0\0\0\0\0\1"s + HighFirst(1, 4) + HighFirst(2, 4) + HighFirst(depth, 2) + HighFirst(mode, 2) +
           HighFirst(4, 4) + "inks" + std::string(8, '\0') + pixels;
  };
  EXPECT_THAT(Colors("psd", file(8, 8, "\0\0\x10\x20"s)), ElementsAre(Grey(16), Grey(32))) << "duotone";
  // A set bit is black here, so 0x80 gives black and then white.
  EXPECT_THAT(Colors("psd", file(1, 0, "\0\0\x80"s)), ElementsAre(clBlack, clWhite));
  // Packed rows begin with a table of their lengths, here a single 4. 0xFF repeats the next byte
  // twice, which makes the samples 0x1010 and 0x2020.
  EXPECT_THAT(Colors("psd", file(16, 1, "\0\1\0\4\xFF\x10\xFF\x20"s)), ElementsAre(Grey(16), Grey(32)));
  EXPECT_EQ(FaultOf("psd", file(32, 1, "\0\0abcdefgh"s)), "Invalid color format in PSD or PDD file.");
  EXPECT_THAT(FaultOf("psd", file(8, 1, "\0\2ab"s)), HasSubstr("compression scheme"));
}

TEST(Photoshop, ASavedSelectionHidesNothing) {
  for (const bool selection : {true, false})
    for (const int colors : {1, 3}) {
      // The layer count is 1 or, as 0xFFFF, -1. Only a negative count says that the first channel
      // behind the colours is the opacity of the whole picture; otherwise it is a saved selection.
      const std::string layers = HighFirst(2, 4) + (selection ? "\0\1"s : "\xFF\xFF"s);
      std::string file = "8BPS\0\1\0\0\0\0\0\0\0"s + static_cast<char>(colors + 1) + HighFirst(1, 4) + HighFirst(2, 4) +
                         HighFirst(8, 2) + HighFirst(static_cast<std::uint32_t>(colors), 2) + std::string(8, '\0') +
                         HighFirst(6, 4) + layers + "\0\0"s;
      for (int i = 0; i < colors; ++i) file += "\x10\x20";
      const auto picture = ReadPicture("psd", file + "\xFF\0"s);
      EXPECT_EQ(picture->Pixel(1, 0), Grey(32));
      EXPECT_EQ(picture->Opacity(0, 0), 255);
      EXPECT_EQ(picture->Opacity(1, 0), selection ? 255 : 0) << colors;
    }
}

TEST(PaintShop, LayersAndVersions) {
  const auto chunk = [](const std::string& fields) {
    // The length of a chunk includes its own four bytes, whereas that of a block counts only the
    // data behind its header.
    return LowFirst(static_cast<std::uint32_t>(fields.size() + 4), 4) + fields;
  };
  const auto block = [](std::uint32_t kind, const std::string& data) {
    return "~BK\0"s + LowFirst(kind, 2) + LowFirst(static_cast<std::uint32_t>(data.size()), 4) + data;
  };
  const auto layer = [&](char type, std::uint32_t left, const std::string& pixel) {
    const std::string place = LowFirst(left, 8) + LowFirst(left + 1, 4) + LowFirst(1, 4);
    return block(4, chunk("\0\0"s + type + std::string(16, '\0') + place + std::string(82, '\0')) + chunk("\1\0\1\0"s) +
                        block(5, chunk(LowFirst(1, 4) + LowFirst(1, 8)) + pixel));
  };
  const std::string start = SampleBytes("psp-v4-mask.psp").substr(0, 36) +
                            block(0, chunk(LowFirst(2, 4) + LowFirst(1, 15) + LowFirst(8, 23)));
  // The layer of type 2 is passed over, so column 0 stays white. The other layer starts at column
  // 1 and must be put there. With nothing but a type 2 layer, as in the next check, the file is
  // refused.
  EXPECT_THAT(Colors("psp", start + block(3, layer(2, 0, "\x10") + layer(1, 1, "\x20"))),
              ElementsAre(clWhite, Grey(32)));
  EXPECT_EQ(FaultOf("psp", start + block(3, layer(2, 0, "\x10"))),
            "Cannot load image. Invalid or unexpected PSP image format.");
  EXPECT_EQ(FaultOf("psp", Changed("psp-v4-mask.psp", 32, "\5")),
            "Cannot load image. File versions other than 3 or 4 are not supported for PSP files.");
}

TEST(PhotoCD, TurnedNotMirrored) {
  const char* name = "pcd-landscape.pcd";
  const auto plain = ReadPicture(name, SampleBytes(name));
  // 1 turns the picture to the left, 2 by half a turn, and 3 below to the right. The number is set
  // at one of two places in the file.
  const auto left = ReadPicture(name, Changed(name, 194635, "\1")),
             half = ReadPicture(name, Changed(name, 194635, "\2"));
  const auto right = ReadPicture(name, Changed(name, 3586, "\3"));
  // Steps of 73 and 59 end exactly on row 511 and column 767, so the edges are compared too. A
  // mirrored picture would have the right size but fail here.
  for (int y = 0; y < 512; y += 73)
    for (int x = 0; x < 768; x += 59) {
      ASSERT_EQ(left->Pixel(y, 767 - x), plain->Pixel(x, y));
      ASSERT_EQ(half->Pixel(767 - x, 511 - y), plain->Pixel(x, y));
      ASSERT_EQ(right->Pixel(511 - y, x), plain->Pixel(x, y));
    }
  EXPECT_THROW(ReadPicture(name, SampleBytes(name).substr(0, 700000)), EReadError);
}

TEST(Sgi, PlainRowsOfTwoBytes) {
  std::string header = "\x01\xDA\0\2\0\2\0\1\0\2\0\1"s;
  header.resize(512);
  // Rows are stored from the bottom up, so the second one is on top.
  EXPECT_THAT(Colors("bw", header + "\x10\x10\x20\x20"), ElementsAre(Grey(32), Grey(16)));
  // Byte 11 is the number of channels, and two are refused.
  EXPECT_EQ(FaultOf("bw", header.replace(11, 1, "\2")), "Invalid color format in sgi, bw or rgb(a) file.");
}

TEST(Wavefront, DepthsAndGamma) {
  const auto file = [](char bits, const std::string& gamma, const std::string& channel) {
    std::string header(740, '\0');
    header[21] = 1, header[659] = bits;
    // The head is 740 bytes long and is followed by the offset of the only row. That takes four
    // bytes, so the row starts at 744.
    return header.replace(28, gamma.size(), gamma) + HighFirst(744, 4) +
           HighFirst(static_cast<std::uint32_t>(channel.size()), 2) + channel;
  };
  // A gamma that cannot be read as a number changes nothing. Each byte follows a zero that stands
  // for a run of one, and the high byte 0x40 comes before the low one.
  EXPECT_THAT(Colors("rla", file(16, "no number", "\0\x40\0\x10"s)), ElementsAre(Grey(64)));
  // The exponent is 1.1 / 2.2, a square root: 255 * (64 / 255) ^ 0.5 rounds to 128.
  EXPECT_THAT(Colors("rla", file(8, "1.1", "\0\x40"s)), ElementsAre(Grey(128)));
  EXPECT_EQ(FaultOf("rla", Changed("rla-rgb.rla", 580, "XYZ")), "Invalid color format in RLA file.");
}

TEST(PortableMap, HeadersAndScales) {
  // The 9 belongs to the comment, which ends with its line, so the height is 1 and the highest
  // value 15. The grey 1 becomes 255 / 15 = 17.
  EXPECT_THAT(Colors("pgm", "P2 2 # 9 wide\n1 15 1 15"), ElementsAre(Grey(17), clWhite));
  // 2000 exceeds the highest value of 1000 and is cut to it.
  EXPECT_THAT(Colors("ppm", "P3 1 1 1000 1000 0 2000\n"), ElementsAre(clFuchsia));
  // Just one blank ends the header. The line feed and space behind it are already samples, so
  // skipping further white space would lose them.
  EXPECT_THAT(Colors("ppm", "P6 1 1 255 \n 1"), ElementsAre(RGB('\n', ' ', '1')));
  EXPECT_THAT(Colors("pgm", "P5\r2 1\r255\r\n\x20"), ElementsAre(Grey(10), Grey(32))) << "lines end in CR alone";
  EXPECT_EQ(FaultOf("pgm", "P5 2 1 255\na"), "Stream read error in PPM file.");
  EXPECT_EQ(FaultOf("ppm", "P7\nWIDTH 1"), "Cannot load image. Invalid or unexpected PBM, PGM or PPM image format.");
}

}  // namespace
