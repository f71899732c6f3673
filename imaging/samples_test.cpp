/*
 * Checks the picture readers against a collection of sample files. The Samples tests compare
 * decoded bitmaps with expected pictures, with a second decoding or with a table of formats, and
 * also feed the readers damaged files and files that claim huge sizes. The Photo test checks how
 * far LoadPhoto may shrink a picture. The bitmap comparisons count differences, so that 0 means
 * equal.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "imaging/photo.h"
#include "imaging/picture_graphic.h"
#include "imaging/samples_testing.h"
#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/picture_testing.h"

namespace {

TBitmap Expected(const TPictureSample& sample) {
  TBitmap picture;  // by the desktop's library
  picture.LoadFromFile(sample.Expected);
  return picture;
}

// Different sizes answer -1, which fails a comparison with 0 just as a count does, and Pixel is
// then not asked beyond the smaller bitmap.
int ColorsThatDiffer(const TBitmap& a, const TBitmap& b, int tolerance) {
  if (a.Width() != b.Width() || a.Height() != b.Height()) return -1;
  int count = 0;
  for (int y = 0; y < a.Height(); ++y)
    for (int x = 0; x < a.Width(); ++x) count += !SameColor(a.Pixel(x, y), b.Pixel(x, y), tolerance);
  return count;
}

// A sample without an expected picture must be refused, and MayBeRefused must be set for it as
// well. One that has both may go either way. Only EInvalidGraphic counts as a refusal; another
// exception fails the test.
TEST(Samples, EachGivesItsPictureOrIsRefused) {
  ASSERT_GE(PictureSamples().size(), 103U);
  for (const TPictureSample& sample : PictureSamples()) {
    try {
      const TBitmap picture =
          sample.Path.empty() ? *ReadPicture(sample.Name, sample.Bytes) : LoadPhoto(sample.Path, 0, 0);
      if (sample.Expected.empty())
        ADD_FAILURE() << sample.Name << " is not refused";
      else
        EXPECT_EQ(ColorsThatDiffer(picture, Expected(sample), sample.Tolerance), 0) << sample.Name;
    } catch (const EInvalidGraphic& error) {
      EXPECT_TRUE(sample.MayBeRefused) << sample.Name << ": " << error.Message();
    }
  }
}

// One reader takes all files of its format in turn, each from the middle of a stream.
TEST(Samples, NothingIsLeftOfTheLastFile) {
  // Keyed by class, so that samples whose names lead to one class share a reader, and state left
  // by one file can show in the next.
  std::map<const TClass*, std::unique_ptr<TGraphic>> readers;
  for (const TPictureSample& sample : PictureSamples()) {
    if (sample.MayBeRefused) continue;
    const TGraphicClass& kind = *FindGraphicClass(sample.Name);
    auto& reader = readers[kind.Class];
    if (!reader) reader = kind.Create();
    // Six bytes of other data come first, to catch a reader that counts offsets from the start of
    // the stream instead of its position.
    TMemoryStream stream("before" + sample.Bytes);
    stream.SetPosition(6);
    reader->LoadFromStream(stream);
    // Only used is a reference; fresh is a copy, which outlives the result of ReadPicture.
    const auto &used = dynamic_cast<const TBitmap&>(*reader), fresh = *ReadPicture(sample.Name, sample.Bytes);
    EXPECT_EQ(Differences(used, fresh), 0) << sample.Name;
    EXPECT_EQ(used.HasAlpha(), fresh.HasAlpha()) << sample.Name;
    EXPECT_EQ(used.TransparentColor(), fresh.TransparentColor()) << sample.Name;
  }
  // A class directly below TPictureGraphic that met no sample above fails, so a new format needs
  // one.
  for (const TClass* reader : RegisteredClasses())
    EXPECT_TRUE(reader->Parent() != &TPictureGraphic::Class() || readers.contains(reader))
        << reader->Name() << " has no sample";
}

TEST(Samples, FormatsOfTheirBitmaps) {
  const std::pair<const char*, TPixelFormat> cases[] = {
      {"png-grey2.png", pf4bit},        {"png-grey-alpha16-adam7.png", pf32bit},
      {"png-rgb16-adam7.png", pf24bit}, {"png-rgba16.png", pf32bit},
      {"tiff-group3.fax", pf1bit},      {"tiff-cmyk.tif", pf24bit},
      {"tiff-rgba-lzw.tif", pf32bit},   {"tga-16.tga", pf15bit},
      {"tga-rgba-rle.tga", pf32bit},    {"pcx-16-planes.pcx", pf4bit},
      {"psd-rgba.psd", pf32bit},        {"psp-v4-mask.psp", pf24bit},
      {"sgi-rgba-rle.rgba", pf32bit},   {"rla-rgba.rla", pf32bit},
      {"pnm-plain.pbm", pf1bit}};
  // The table needs no column for alpha: it is expected with pf32bit and with no other format.
  for (const auto& [name, format] : cases) {
    const auto picture = ReadPicture(name, SampleBytes(name));
    EXPECT_EQ(picture->PixelFormat(), format) << name;
    EXPECT_EQ(picture->HasAlpha(), format == pf32bit) << name;
  }
}

TEST(Samples, TheProgramsOwnPicturesKeepTheirSoftEdges) {
  int soft = 0;
  for (const TResource* resource : ResourcesOfType("PNG")) {
    TBitmap ours, theirs;
    ASSERT_TRUE(FindPicture(resource->Name, ours));
    TMemoryStream stream{std::string(resource->Bytes)};
    theirs.LoadFromStream(stream);
    int wrong = 0;
    for (int y = 0; y < theirs.Height(); y += 5)
      for (int x = 0; x < theirs.Width(); x += 3) {
        wrong += ours.Opacity(x, y) != theirs.Opacity(x, y) || ours.Pixel(x, y) != theirs.Pixel(x, y);
        // Opacities 0 and 255 leave no remainder, so only partly covered pixels count as soft.
        // Without enough of them the comparison would prove little about edges.
        soft += theirs.Opacity(x, y) % 255 != 0;
      }
    EXPECT_EQ(wrong, 0) << resource->Name;
  }
  EXPECT_GT(soft, 100);
}

// tools/fuzz_pictures goes on from here.
TEST(Samples, DamagedOnesEndInAnErrorOrAPicture) {
  int tried = 0, shown = 0;
  for (const TPictureSample& sample : PictureSamples())
    for (std::uint32_t seed = 0; seed < (sample.Bytes.size() > 30000 ? 5U : 60U); ++seed, ++tried)
      shown += SurvivesDamage(sample, seed);
  // Both bounds check the damage itself: of 1000 tries, 101 to 899 must still give a picture, so
  // it is neither too harsh nor without effect.
  EXPECT_GT(shown, tried / 10);
  EXPECT_LT(shown, tried * 9 / 10);
}

// 11000 x 11000 pixels would be allowed, if the file had them.
TEST(Samples, FewBytesGetLittleMemory) {
  const std::string low = LowFirst(11000, 2), high = HighFirst(11000, 2), zeros(2, '\0');
  // Overwrites as many bytes as it is given, so the file keeps its length while its stated size
  // grows.
  const auto changed = [](const char* name, std::size_t at, const std::string& bytes) {
    return std::pair(name, std::string(SampleBytes(name)).replace(at, bytes.size(), bytes));
  };
  // The edits hit the fields that state the size. In the RLA sample, offset 8 gets 0, 11000, 0,
  // 11000, which its reader takes as 11001 x 11001 pixels.
  const std::pair<const char*, std::string> files[] = {
      changed("gif-2-colours.gif", SampleBytes("gif-2-colours.gif").find(',', 19) + 5, low + low),
      changed("png-rgba8.png", 8, PNGChunk("IHDR", zeros + high + zeros + high + "\x08\x06" + zeros + '\0')),
      changed("jpeg-grey.jpg", SampleBytes("jpeg-grey.jpg").find("\xFF\xC0") + 5, high + high),
      changed("tga-rgb-rle.tga", 12, low + low),
      changed("psd-rgb.psd", 14, zeros + high + zeros + high),
      changed("psp-v4-rgb-deflate.psp", 50, low + zeros + low + zeros),
      changed("sgi-rgb-rle.rgb", 6, high + high),
      changed("rla-rgb.rla", 8, zeros + high + zeros + high),
      changed("bmp-24.bmp", 18, LowFirst(5000, 4) + LowFirst(5000, 4)),
      changed("bmp-8-rle.rle", 18, LowFirst(5000, 4) + LowFirst(5000, 4)),
      changed("cut-grey.cut", 0, low + low),
      changed("autodesk.cel", 2, low + low),
      {"a.pcx", changed("pcx-rgb.pcx", 8, low + low).second.replace(66, 2, LowFirst(11002, 2))},
      {"a.ppm", "P6 11000 11000 255\nabc"}};
  for (const auto& [name, bytes] : files) {
    const auto reader = FindGraphicClass(name)->Create();
    TMemoryStream stream(bytes);
    EXPECT_THROW(reader->LoadFromStream(stream), EInvalidGraphic) << name;
    EXPECT_TRUE(reader->Empty()) << name;
  }
}

TEST(Photo, NoSmallerThanItsPlace) {
  const std::string turned = "imaging/samples/jpeg-exif6.jpg";
  const TBitmap whole = LoadPhoto(turned, 0, 0);
  const int width = whole.Width(), height = whole.Height();
  ASSERT_NE(width, height);
  for (const int part : {1, 2, 4, 8}) {
    const TBitmap photo = LoadPhoto(turned, width / part, height / part);
    // Sizes round up: a width of 50 at part 4 asks for 12 and must give (50 + 3) / 4 = 13.
    EXPECT_EQ(photo.Width(), (width + part - 1) / part);
    EXPECT_EQ(photo.Height(), (height + part - 1) / part);
  }
  // The greater need decides: a width of 1 would allow a small picture, but a height over half
  // demands all of it. Asking for more than there is does not enlarge.
  EXPECT_EQ(LoadPhoto(turned, 1, height / 2 + 1).Height(), height);
  EXPECT_EQ(LoadPhoto(turned, 5000, 5000).Height(), height);
  EXPECT_THROW(LoadPhoto("imaging/samples/none.jpg", 10, 10), EFileError);
  EXPECT_THROW(LoadPhoto("imaging/samples/samples.tsv", 10, 10), EInvalidGraphic);
}

}  // namespace
