/*
 * Tests the picture readers, the LZW decoders and the registry of file formats. GIF files are
 * built in memory by TGif, whose pixels go through Pack and Blocks, while JPEG files come from the
 * photo encoder or straight from libjpeg. Load turns such bytes into a picture of the wanted
 * class, so that two classes can read one file and be compared. Damaged copies of good files are
 * fed to the GIF and JPEG readers, which may refuse them with an Exception but must not fail in
 * another way.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <map>
#include <random>

#include <jpeglib.h>

#include "imaging/format_registry.h"
#include "imaging/gif_graphic.h"
#include "imaging/jpeg_graphic.h"
#include "imaging/lzw_decoder.h"
#include "imaging/png_graphic.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/graphics/canvas.h"
#include "platform/graphics/picture_testing.h"

namespace {

// Low byte first, as a GIF stores its sizes: 300 becomes 0x2C 0x01.
std::string Word(int value) { return {static_cast<char>(value & 255), static_cast<char>(value >> 8)}; }

// Packs bytes as LZW does. A table that is full is cleared, or kept to the end.
std::string Pack(std::string_view pixels, int root_bits, bool clears) {
  std::string packed;
  std::uint32_t waiting = 0;
  int bits = 0, width = 0;
  const auto put = [&](int code) {
    waiting |= static_cast<std::uint32_t>(code) << bits;
    for (bits += width; bits >= 8; bits -= 8, waiting >>= 8) packed += static_cast<char>(waiting);
  };
  std::map<std::string, int> table;
  int next = 0;
  const auto clear = [&] {
    table.clear();
    for (int i = 0; i < 1 << root_bits; ++i) table[std::string(1, static_cast<char>(i))] = i;
    // The two codes behind the roots are clear and end. With 8 root bits these are 256 and 257, so
    // the first string gets 258 and codes start with 9 bits.
    next = (1 << root_bits) + 2;
    width = root_bits + 1;
  };
  clear();
  put(1 << root_bits);
  std::string text;
  for (char pixel : pixels) {
    if (table.count(text + pixel)) {
      text += pixel;
      continue;
    }
    put(table[text]);
    if (next < 4096) {
      // A decoder adds each string one code later than this packer. When 512 is given out here,
      // the decoder has just filled 511, and both go on with 10 bits.
      if (next == 1 << width) ++width;
      table[text + pixel] = next++;
    } else if (clears) {
      // The clear code still has the old width; clear() then goes back to the narrow one.
      put(1 << root_bits);
      clear();
    }
    text = std::string(1, pixel);
  }
  put(table[text]);
  // The last string gives the decoder one more entry, so the end code may have to be wider
  // although nothing was added here.
  if (next == 1 << width && width < 12) ++width;
  put((1 << root_bits) + 1);
  return packed + static_cast<char>(waiting);
}

// 300 bytes become blocks of 255 and 45, each behind its length, and a zero that ends them.
std::string Blocks(std::string_view bytes) {
  std::string blocks;
  for (; !bytes.empty(); bytes.remove_prefix(std::min<std::size_t>(bytes.size(), 255)))
    blocks += static_cast<char>(std::min<std::size_t>(bytes.size(), 255)) + std::string(bytes.substr(0, 255));
  return blocks + '\0';
}

struct TGif {
  int width = 4, height = 5, image_width = -1;
  std::string signature = "GIF89a", global, local, before;
  std::string pixels;
  bool interlaced = false, clears = true;

  static int SizeCode(const std::string& palette) {
    // The field stands for 2 << code colours: 12 bytes of palette give 1, 24 give 2 and 768 give
    // 7.
    int code = 0;
    while ((2 << code) * 3 < static_cast<int>(palette.size())) ++code;
    return code;
  }
  std::string Bytes() const {
    std::string file = signature + Word(width) + Word(height);
    file += static_cast<char>(global.empty() ? 0 : 0x80 | SizeCode(global));
    file += std::string(2, '\0') + global + before;
    file += "," + Word(0) + Word(0) + Word(image_width < 0 ? width : image_width) + Word(height);
    file += static_cast<char>((local.empty() ? 0 : 0x80 | SizeCode(local)) | (interlaced ? 0x40 : 0));
    // Pixels are packed with 8 root bits whatever the size of the palette.
    return file + local + '\x08' + Blocks(Pack(pixels, 8, clears)) + ";";
  }
};

template <class T>
T Load(std::string bytes) {
  TMemoryStream stream(std::move(bytes));
  T picture;
  picture.LoadFromStream(stream);
  return picture;
}

// The length is given because the text would otherwise end at its first zero.
const std::string FourColors("\xFF\0\0\0\xFF\0\0\0\xFF\xFF\xFF\xFF", 12);  // red, lime, blue, white

// --- GIF ---------------------------------------------------------------------------------------------------

// The desktop's library reads the same files in its own way.
TEST(Gif, TheProgramsPicturesAreWhatTheyAre) {
  for (const char* name : {"ABOUTPIC", "OPENBOOK", "CLIPBOARD", "PHOTOBOOK"}) {
    TGIFGraphic picture;
    picture.LoadFromResourceName(name);
    EXPECT_EQ(picture.PixelFormat(), pf8bit);
    EXPECT_GT(picture.Width(), 100);
    EXPECT_EQ(Differences(picture, Load<TBitmap>(std::string(LoadResource("GIF", name)))), 0) << name;
  }
  TPNGGraphic icon;
  icon.LoadFromResourceName("PADDORA-256");
  EXPECT_EQ(icon.Width(), 256);
  TGIFGraphic none;
  EXPECT_THROW(none.LoadFromResourceName("NOPICTURE"), EResNotFound);
  EXPECT_TRUE(none.Empty());
}

// Pictures with more strings than the table holds, from encoders that clear it and from those that keep it.
TEST(Gif, FullTables) {
  std::mt19937 random(7);
  TGif file;
  file.width = file.height = 300;
  for (int i = 0; i < 256 * 3; ++i) file.global += static_cast<char>(i * 7);
  // Makes runs of five equal pixels. Index 0 is divisible by 5, so nothing is read before the
  // start.
  for (int i = 0; i < 300 * 300; ++i)
    file.pixels += i % 5 ? file.pixels[static_cast<std::size_t>(i - 1)] : static_cast<char>(random() % 40);
  for (bool clears : {true, false}) {
    file.clears = clears;
    const auto picture = Load<TGIFGraphic>(file.Bytes());
    EXPECT_EQ(Differences(picture, Load<TBitmap>(file.Bytes())), 0) << clears;
    for (int y = 0; y < 300; ++y)
      ASSERT_TRUE(std::equal(file.pixels.begin() + y * 300, file.pixels.begin() + y * 300 + 300,
                             reinterpret_cast<const char*>(std::as_const(picture).ScanLine(y).data())))
          << "row " << y << (clears ? "" : " with a table that is kept");
  }
}

TEST(Gif, HeadersPalettesAndExtensions) {
  TGif file;
  file.signature = "gif87a";
  file.image_width = 0;
  for (int i = 0; i < 256; ++i) file.global += "\x10\x20\x30";
  file.local = FourColors;
  // A comment with a comma in it, and a delay with a transparent colour.
  file.before = std::string("!\xFE") + Blocks("one, two; three!") + "!\xF9" + Blocks(std::string("\1\5\0\0", 4));
  // Colour 2 is blue in the local palette but not in the global one, so the count of blue pixels
  // tells which of them was used.
  file.pixels = std::string(20, '\2');
  const auto picture = Load<TGIFGraphic>(file.Bytes());
  EXPECT_EQ(picture.Width(), 4) << "the screen's width";
  EXPECT_EQ(CountPixels(picture, clBlue), 20);
  EXPECT_EQ(picture.Palette()[4], clBlack) << "nothing of the global palette is left";

  // A screen without an image is no error and gives an empty picture.
  EXPECT_TRUE(Load<TGIFGraphic>(std::string("GIF89a\1\0\1\0\0\0\0;", 14)).Empty());
  // Header and global palette take 13 + 768 = 781 bytes, so the cut falls into the palette.
  EXPECT_THROW(Load<TGIFGraphic>(file.Bytes().substr(0, 700)), EReadError);
  EXPECT_THROW(Load<TGIFGraphic>("GIF"), EReadError);
  try {
    Load<TGIFGraphic>("PNG89a---------");
    ADD_FAILURE();
  } catch (const EInvalidGraphic& error) {
    EXPECT_EQ(error.Message(), "Cannot load image. Invalid or unexpected GIF image format.");
  }
}

TEST(Gif, ClearPartsStayClear) {
  TGif file;
  file.global = FourColors;
  // The flag 1 says that the last byte names the clear colour, here 3, which the last pixel alone
  // has.
  file.before = "!\xF9" + Blocks(std::string("\1\0\0\3", 4));
  file.pixels = std::string(19, '\2') + '\3';
  const auto picture = Load<TGIFGraphic>(file.Bytes());
  EXPECT_TRUE(picture.HasAlpha());
  EXPECT_EQ(picture.Opacity(3, 4), 0);
  EXPECT_EQ(picture.Opacity(2, 4), 255);
  EXPECT_EQ(picture.Pixel(2, 4), clBlue);
}

TEST(Gif, InterlacedRowsAndPicturesCutOff) {
  TGif file;
  file.global = FourColors + std::string(12, '\x77');
  file.interlaced = true;
  for (char row : {0, 1, 2, 3, 4}) file.pixels += std::string(4, row);
  auto picture = Load<TGIFGraphic>(file.Bytes());
  std::string rows;
  for (int y = 0; y < 5; ++y) rows += static_cast<char>('0' + std::as_const(picture).ScanLine(y)[0]);
  EXPECT_EQ(rows, "03241");

  file.interlaced = false;
  const std::string whole = file.Bytes();
  // Loses the two closing bytes and the last ten of the packed pixels; the size and the first
  // pixel must still be right.
  picture = Load<TGIFGraphic>(whole.substr(0, whole.size() - 12));
  EXPECT_EQ(picture.Height(), 5);
  EXPECT_EQ(picture.Pixel(0, 0), clRed);
}

// --- LZW ---------------------------------------------------------------------------------------------------

std::string DecodedText(TDecoder&& decoder, std::string_view packed, std::size_t room) {
  // The dots show which bytes the decoder left alone.
  std::vector<std::uint8_t> target(room, '.');
  TDecoder::TSource from(reinterpret_cast<const std::uint8_t*>(packed.data()), packed.size());
  TDecoder::TTarget to(target);
  decoder.Decode(from, to);
  EXPECT_EQ(to.size(), room);
  return {target.begin(), target.end()};
}

// Codes of 3 bits, the first in the lowest bits of the first byte: 4 clears, 5 ends, 6 is the first string.
std::string Codes3(std::initializer_list<int> codes) {
  std::uint64_t all = 0;
  int at = 0;
  for (int code : codes) all |= static_cast<std::uint64_t>(code) << 3 * at++;
  // Takes the low byte of the number first, as it lies in the memory of a little-endian machine.
  // Four codes are 12 bits and need 2 bytes.
  return {reinterpret_cast<const char*>(&all), (codes.size() * 3 + 7) / 8};
}

TEST(Lzw, CodesOfAGif) {
  const auto decoded = [](std::initializer_list<int> codes, std::size_t room) {
    std::string text = DecodedText(TGIFLZWDecoder(2), Codes3(codes), room);
    for (char& c : text) c = c == '.' ? c : static_cast<char>(c + '0');
    return text;
  };
  EXPECT_EQ(decoded({1, 2, 5}, 4), "12..") << "no clear code at the start";
  // Code 6 is used before the decoder has completed it: 1 followed by its own first byte is 11,
  // which makes 111 with the 1 before it.
  EXPECT_EQ(decoded({4, 1, 6, 5}, 4), "111.") << "a string of the one before and its own first byte";
  EXPECT_EQ(decoded({4, 1, 6, 5}, 2), "11") << "cut where the room ends";
  EXPECT_EQ(decoded({4, 5, 1, 1}, 2), "..");
  // After one pixel the next free entry is 6, so 7 cannot be known.
  EXPECT_THROW(decoded({4, 1, 7}, 4), Exception);
  EXPECT_THROW(decoded({4, 6}, 4), Exception) << "a string before there is one";
  EXPECT_THROW(DecodedText(TGIFLZWDecoder(12), "abc", 4), Exception);
}

TEST(Lzw, StripOfATiff) {
  // 9 bits each, highest first, until entry 510 is there: then 10.
  std::string packed, expected;
  std::uint32_t waiting = 0;
  int bits = 0;
  const auto put = [&](int code, int width) {
    waiting = waiting << width | static_cast<std::uint32_t>(code);
    for (bits += width; bits >= 8; bits -= 8) packed += static_cast<char>(waiting >> (bits - 8));
  };
  put(256, 9);
  // Before code i the highest entry is 256 + i, so 510 is there at i = 254, and that code is the
  // first with 10 bits. From 256 on the bytes repeat, but they are still written as single codes,
  // which a packer may do.
  for (int i = 0; i < 300; ++i) {
    put(i % 256, 258 + i - 1 >= 511 ? 10 : 9);
    expected += static_cast<char>(i % 256);
  }
  put(257, 10);
  // 9 + 254 * 9 + 46 * 10 + 10 = 2765 bits leave 5 over, which move to the top of the last byte.
  packed += static_cast<char>(waiting << (8 - bits));
  EXPECT_EQ(DecodedText(TTIFFLZWDecoder(), packed, 300), expected);
  // The first 9 bits are the clear code 256 and the next 9 are 511, an entry that does not exist
  // yet.
  EXPECT_THROW(DecodedText(TTIFFLZWDecoder(), "\x80\x7F\xFF", 3), Exception);
}

// --- JPEG --------------------------------------------------------------------------------------------------

TBitmap Scene() {  // no two corners alike
  // Three corners are coloured and the fourth stays white, so any turn or mirroring changes the
  // picture.
  TBitmap scene(40, 24);
  const auto canvas = scene.Canvas();
  canvas->FillRect({0, 0, 16, 8}, clRed);
  canvas->FillRect({24, 0, 40, 8}, clBlue);
  canvas->FillRect({0, 16, 16, 24}, clGreen);
  return scene;
}

std::string Photo(const TBitmap& picture) {
  TJPEGImage photo;
  photo.Assign(picture);
  TMemoryStream stream;
  photo.SaveToStream(stream);
  return stream.Bytes();
}

TEST(Jpeg, TurnedAsTheCameraSays) {
  const std::string plain = Photo(Scene());
  EXPECT_EQ(Load<TJPEGGraphic>(plain).Pixel(39, 23), clWhite);
  EXPECT_TRUE(SameColor(Load<TJPEGGraphic>(plain).Pixel(2, 2), clRed, 10));
  // Values 1 to 8 are the orientations of Exif; 9 is out of range, and both readers must treat it
  // alike.
  for (char way = 1; way <= 9; ++way) {
    // A big-endian TIFF with one entry: tag 0x0112, type 3, count 1. The value is a word filled up
    // to four bytes, and a zero offset ends the list.
    const std::string tiff = std::string("MM\0*\0\0\0\x08\0\1\x01\x12\0\3\0\0\0\1\0", 19) + way + std::string(6, '\0');
    const std::string exif = std::string("Exif\0\0", 6) + tiff;
    std::string file = plain;
    // The segment goes right behind the two bytes of the start marker. Its length counts itself: 6
    // + 26 + 2 = 34.
    file.insert(2, "\xFF\xE1" + std::string{'\0', static_cast<char>(exif.size() + 2)} + exif);
    EXPECT_EQ(Differences(Load<TJPEGGraphic>(file), Load<TJPEGImage>(file), 3), 0) << static_cast<int>(way);
  }
}

std::string PrintersPhoto() {  // cyan, magenta, yellow, black, as picture editors save it
  jpeg_compress_struct file{};
  jpeg_error_mgr errors{};
  // libjpeg reports errors through this from the first call on, so it must be set before the
  // compressor is created.
  file.err = jpeg_std_error(&errors);
  jpeg_create_compress(&file);
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  jpeg_mem_dest(&file, &bytes, &size);
  file.image_width = 16;
  file.image_height = 8;
  file.input_components = 4;
  file.in_color_space = JCS_CMYK;
  jpeg_set_defaults(&file);
  jpeg_start_compress(&file, TRUE);
  std::string row;
  for (int x = 0; x < 16; ++x) row += "\xF0\x20\x40\x80";
  for (int y = 0; y < 8; ++y) {
    auto* from = reinterpret_cast<unsigned char*>(row.data());
    jpeg_write_scanlines(&file, &from, 1);
  }
  jpeg_finish_compress(&file);
  std::string result(reinterpret_cast<char*>(bytes), size);
  jpeg_destroy_compress(&file);
  // jpeg_mem_dest got this buffer with malloc and leaves it to the caller.
  std::free(bytes);
  return result;
}

TEST(Jpeg, PrintersColorsAndDamage) {
  // The samples are the light that each ink leaves. The black sample dims the others: 0xF0 * 0x80
  // / 255 is about 0x78. All 16 * 8 = 128 pixels have that colour.
  EXPECT_EQ(CountPixels(Load<TJPEGGraphic>(PrintersPhoto()), RGB(0x78, 0x10, 0x20), 3), 128);
  const std::string photo = Photo(Scene());
  EXPECT_EQ(Load<TJPEGGraphic>(photo.substr(0, photo.size() - 40)).Width(), 40) << "shows what there is";
  for (const std::string& file : {std::string(), photo.substr(0, 30), std::string("GIF89a, no photo")}) {
    try {
      Load<TJPEGGraphic>(file);
      ADD_FAILURE() << file.size();
    } catch (const EInvalidGraphic& error) {
      EXPECT_EQ(error.Message(), "Cannot load image. Invalid or unexpected JPEG image format.");
    }
  }
}

// --- Files that somebody made up ---------------------------------------------------------------------------

template <class T>
void LoadDamaged(const std::string& whole, int rounds) {
  // The seed is fixed, so a failure comes back in the next run.
  std::mt19937 random(1);
  int refused = 0;
  for (int round = 0; round < rounds; ++round) {
    std::string file = whole;
    for (auto changes = 1 + random() % 4; changes > 0; --changes) {
      // Half of the changes go to the header, where sizes and counts are.
      const std::size_t at = random() % (random() % 2 ? std::min<std::size_t>(file.size(), 64) : file.size());
      // One change in four writes 0 or 255, the extremes of a byte.
      file[at] = random() % 4 ? static_cast<char>(random()) : static_cast<char>(random() % 2 * 255);
    }
    if (random() % 8 == 0) file.resize(random() % file.size());
    try {
      const T picture = Load<T>(file);
      EXPECT_LE(std::int64_t{picture.Width()} * picture.Height(), MostPixels);
    } catch (const Exception&) {  // anything else ends the test
      ++refused;
    }
  }
  // Of 3000 files more than 150 must be refused, but not all; otherwise the changes would hardly
  // reach the reader or would let nothing through.
  EXPECT_GT(refused, rounds / 20);
  EXPECT_LT(refused, rounds);
}

TEST(Damaged, GifsEndInAnErrorOrAPicture) {
  TGif file;
  file.global = FourColors;
  file.width = 30;
  file.height = 20;
  for (int i = 0; i < 600; ++i) file.pixels += static_cast<char>(i * i % 4);
  LoadDamaged<TGIFGraphic>(file.Bytes(), 3000);
}

TEST(Damaged, PhotosEndInAnErrorOrAPicture) { LoadDamaged<TJPEGGraphic>(Photo(Scene()), 800); }

// --- Registry ----------------------------------------------------------------------------------------------

struct TFirst : TBitmap {
  CLASS_OF(TFirst, TBitmap)
};
// Derives from TFirst to show that removing the base hides this class as well.
struct TSecond : TFirst {
  CLASS_OF(TSecond, TFirst)
};
PUBLISHED(TFirst) {}
PUBLISHED(TSecond) {}

TEST(Formats, OfTheProgram) {
  const std::string filter = GraphicFilter();
  for (const char* line : {"|Windows bitmaps (*.bmp)|", "|JPG images (*.jpg)|", "|JPEG images (*.jpeg)|",
                           "|Run length encoded Windows bitmaps (*.rle)|", "|CompuServe images (*.gif)|"})
    EXPECT_THAT(filter, testing::HasSubstr(line));
  EXPECT_EQ(filter.find("(*.png)"), filter.rfind("(*.png)"));
  EXPECT_THAT(filter, testing::Not(testing::HasSubstr("| (*"))) << "a format without a name";
  EXPECT_TRUE(filter.ends_with("|All files (*.*)|*.*"));
  EXPECT_EQ(FindGraphicClass("Photo.JPG")->Class, &TJPEGGraphic::Class());
  EXPECT_EQ(FindGraphicClass("a.gif")->Class, &TGIFGraphic::Class());
  EXPECT_EQ(FindGraphicClass("a.emf")->Class->Name(), "TMetafile");
  TPicture picture;
  EXPECT_TRUE(picture.AssignNamed("clipboard")) << "the program's pictures come through the same readers";
}

TEST(Formats, ComeAndGo) {
  TFileFormatList list;
  list.AddFormat("", "Nothing", "", GraphicClass<TFirst>());
  EXPECT_EQ(list.IndexOfClass(GraphicClass<TFirst>()), -1);
  list.AddFormat("one", "Ones", "", GraphicClass<TFirst>());
  list.AddFormat("eins", "", "German ones", GraphicClass<TFirst>());
  // Without a text of its own, this one is shown under the name that the class got with its first
  // extension.
  list.AddFormat("un", "", "", GraphicClass<TFirst>());
  list.AddFormat("two", "Twos", "", GraphicClass<TSecond>());
  for (const char* line : {"|Ones (*.one)|", "|German ones (*.eins)|", "|Ones (*.un)|", "|Twos (*.two)|"})
    EXPECT_THAT(GraphicFilter(), testing::HasSubstr(line));
  try {
    // An extension counts as taken in upper or lower case, and for another class too.
    list.AddFormat("ONE", "", "", GraphicClass<TSecond>());
    ADD_FAILURE();
  } catch (const EInvalidGraphic& error) {
    EXPECT_EQ(error.Message(), "Attempt to register ONE files twice.");
  }
  list.RemoveFormat("eins", GraphicClass<TFirst>());
  list.RemoveFormat("unknown", GraphicClass<TFirst>());
  EXPECT_TRUE(FindGraphicClass("one")) << "the class has others";
  list.RemoveFormat("One", GraphicClass<TFirst>());
  list.RemoveFormat("un", GraphicClass<TFirst>());
  EXPECT_FALSE(FindGraphicClass("one"));
  EXPECT_FALSE(FindGraphicClass("two")) << "goes with the class that it derives from";
  // The entry itself is still in the list, now at the front, though its class is no longer found.
  EXPECT_EQ(list.IndexOfExtension("TWO"), 0);
  list.AddFormat("one", "", "", GraphicClass<TFirst>());
  // An empty extension removes the class with whatever it has.
  list.RemoveFormat("", GraphicClass<TFirst>());
  EXPECT_EQ(list.IndexOfExtension("one"), -1);
  EXPECT_TRUE(FindGraphicClass("bmp"));
}

}  // namespace
