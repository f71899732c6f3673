// Photos as telephones, browsers and messengers leave them.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <lcms2.h>

#include <filesystem>

#include "imaging/format_registry.h"
#include "imaging/photo.h"
#include "imaging/samples_testing.h"
#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/graphics/canvas.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/picture_testing.h"

namespace {

using namespace std::string_literals;

// A Gamma of 0 stands for the curve of sRGB; a value above 0 is a plain power.
struct TScreen {
  cmsCIExyYTRIPLE Colors;
  double Gamma;
};
const TScreen DisplayP3{{{0.680, 0.320, 1}, {0.265, 0.690, 1}, {0.150, 0.060, 1}}, 0},
    AdobeRGB{{{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}}, 2.2},
    SRGB{{{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}}, 0}, Linear{SRGB.Colors, 1};

// Builds an RGB colour profile in memory from a screen's primaries and curve, with the white point
// D65, for the sample files below to carry.
std::string ProfileOf(const TScreen& screen) {
  const cmsCIExyY white{0.3127, 0.3290, 1};
  // In the order that lcms2 wants for its curve type 4: exponent, factor and offset of the upper
  // part, slope of the straight part, and the input at which the two meet.
  const double srgb[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
  cmsToneCurve* curve =
      screen.Gamma > 0 ? cmsBuildGamma(nullptr, screen.Gamma) : cmsBuildParametricToneCurve(nullptr, 4, srgb);
  // All three channels share one curve, so it is freed once, not three times.
  cmsToneCurve* const curves[] = {curve, curve, curve};
  void* profile = cmsCreateRGBProfile(&white, &screen.Colors, curves);
  std::uint32_t size = 0;
  // Without a buffer the call only reports the size; the second one fills the string made to that
  // size.
  cmsSaveProfileToMem(profile, nullptr, &size);
  std::string bytes(size, '\0');
  cmsSaveProfileToMem(profile, bytes.data(), &size);
  cmsCloseProfile(profile);
  cmsFreeToneCurve(curve);
  return bytes;
}

// Red, green, blue, as a TColor has red in its lowest byte. For 16 bits the byte is doubled: 184
// becomes 184 x 257, the same share of the full range, so deep files must show the same colour.
std::string Samples(TColor color, int bits = 8) {
  std::string samples;
  for (int shift : {0, 8, 16})
    samples += std::string(static_cast<std::size_t>(bits / 8), static_cast<char>(color >> shift));
  return samples;
}

// A PNG of a single pixel. The extra chunks go between header and data, where profile, gamma and
// palette belong, and the zero before the row says that it is not filtered.
std::string Png(char bits, char type, const std::string& chunks, const std::string& row) {
  return "\x89PNG\r\n\x1A\n" + PNGChunk("IHDR", HighFirst(1, 4) + HighFirst(1, 4) + bits + type + "\0\0\0"s) + chunks +
         PNGChunk("IDAT", Deflated('\0' + row)) + PNGChunk("IEND", "");
}

std::string Jpeg(const TBitmap& picture) {
  TJPEGImage photo;
  photo.Assign(picture);
  // Loss from compression must stay below the small tolerance with which colours are compared.
  photo.CompressionQuality = 100;
  TMemoryStream stream;
  photo.SaveToStream(stream);
  return stream.Bytes();
}

std::string WithProfile(std::string jpeg, const std::string& profile) {
  // Behind the name and its zero stand the part's number and the count of parts, here 1 of 1. The
  // profile must therefore fit one segment, whose two-byte length counts itself as well.
  const std::string notes = "ICC_PROFILE\0\1\1"s + profile;
  // The segment goes right behind the two bytes that start a JPEG.
  return jpeg.insert(2, "\xFF\xE2" + HighFirst(static_cast<std::uint32_t>(notes.size() + 2), 2) + notes);
}

std::string Jpeg(const std::string& profile, TColor color) {
  TBitmap picture(16, 16);
  picture.Canvas()->FillRect({0, 0, 16, 16}, color);
  return WithProfile(Jpeg(picture), profile);
}

std::string Photoshop(const std::string& profile, TColor color) {
  const auto size = static_cast<std::uint32_t>(profile.size());
  // Resource 1039 holds the profile. Its own length leaves out the byte that fills it up to an
  // even size, while the length of the whole section counts it.
  const std::string resource = "8BIM\x04\x0F\0\0"s + HighFirst(size, 4) + profile + std::string(size % 2, '\0');
  // One pixel of three channels, stored uncompressed plane by plane, which for a single pixel is
  // the same as red, green, blue in turn.
  return "8BPS\0\1\0\0\0\0\0\0\0\3"s + HighFirst(1, 4) + HighFirst(1, 4) + HighFirst(8, 2) + HighFirst(3, 2) +
         HighFirst(0, 4) + HighFirst(static_cast<std::uint32_t>(resource.size()), 4) + resource + HighFirst(0, 4) +
         "\0\0"s + Samples(color);
}

std::string Tiff(const std::string& profile, TColor color) {
  const auto entry = [](std::uint32_t tag, std::uint32_t type, std::uint32_t count, std::uint32_t value) {
    return LowFirst(tag, 2) + LowFirst(type, 2) + LowFirst(count, 4) + LowFirst(value, 4);
  };
  const auto size = static_cast<std::uint32_t>(profile.size());
  // The pixel is at 8 with a byte of filler, the profile at 12, and the directory behind it at 12
  // + size. The directory's eight entries point back to the first two, by tags 273 and 34675.
  return "II*\0"s + LowFirst(12 + size, 4) + Samples(color) + '\0' + profile + LowFirst(8, 2) + entry(256, 3, 1, 1) +
         entry(257, 3, 1, 1) + entry(258, 3, 1, 8) + entry(259, 3, 1, 1) + entry(262, 3, 1, 2) + entry(273, 4, 1, 8) +
         entry(277, 3, 1, 3) + entry(34675, 7, size, 12);
}

TEST(Photo, ColorsOfOtherScreens) {
  // Stored is what the file holds, Right what must be seen once the profile is applied. On the
  // linear screen 55 is 0.216 of full light, for which the sRGB curve has 128. The last case is
  // sRGB itself and must come out unchanged.
  const struct {
    TScreen Screen;
    TColor Stored, Right;
  } cases[] = {{DisplayP3, RGB(184, 50, 49), RGB(200, 30, 40)}, {DisplayP3, RGB(141, 88, 53), RGB(150, 85, 45)},
               {DisplayP3, RGB(96, 134, 62), RGB(85, 135, 50)}, {AdobeRGB, RGB(171, 35, 44), RGB(200, 30, 40)},
               {AdobeRGB, RGB(134, 86, 51), RGB(150, 85, 45)},  {Linear, RGB(55, 128, 255), RGB(128, 188, 255)},
               {SRGB, RGB(184, 50, 49), RGB(184, 50, 49)}};
  for (const auto& [screen, stored, right] : cases) {
    const std::string profile = ProfileOf(screen), chunk = PNGChunk("iCCP", "its name\0\0"s + Deflated(profile)),
                      less = stored == right ? "" : PNGChunk("gAMA", HighFirst(100000, 4));  // says less than it
    // The gamma chunk stands before the profile in the first file and behind it in the next two,
    // so that the order cannot decide which of them counts.
    const std::pair<const char*, std::string> files[] = {
        {"a.png", Png(8, 2, less + chunk, Samples(stored))},
        {"deep.png", Png(16, 6, chunk + less, Samples(stored, 16) + "\xFF\xFF")},
        {"palette.png", Png(8, 3, chunk + less + PNGChunk("PLTE", Samples(stored)), "\0"s)},
        {"a.jpg", Jpeg(profile, stored)},
        {"a.psd", Photoshop(profile, stored)},
        {"a.tif", Tiff(profile, stored)}};
    for (const auto& [name, file] : files) {
      // A difference of 2 is let pass, for rounding and for the JPEG.
      const TColor shown = ReadPicture(name, file)->Pixel(0, 0);
      EXPECT_TRUE(SameColor(shown, right, 2)) << name << std::hex << " shows " << shown << " for " << right;
    }
  }
}

TEST(Photo, ProfilesOfInksAreIgnored) {
  const std::string &inks = SampleBytes("jpeg-cmyk.jpg"), screen = ProfileOf(DisplayP3);
  const auto plain = ReadPicture("a.jpg", inks);
  // Bytes 16 to 19 of a profile name its colour space. One profile is for RGB and does not suit a
  // picture in inks, the other claims to be for inks; neither may change a pixel.
  for (const std::string& profile : {screen, std::string(screen).replace(16, 4, "CMYK")})
    EXPECT_EQ(Differences(*ReadPicture("a.jpg", WithProfile(inks, profile)), *plain), 0);
}

TEST(Photo, DamagedProfilesAreIgnored) {
  const std::string sound = ProfileOf(DisplayP3);
  for (std::uint32_t seed = 0; seed < 200; ++seed) {
    // Seed 0 stands for something that was never a profile; the others damage a real one, each in
    // a way that can be repeated from the number in the failure message.
    const std::string profile = seed ? Damaged(sound, seed) : "no profile";
    // The first PNG has a proper chunk around the bad profile, the second puts the bytes in raw,
    // so that the chunk itself makes no sense either.
    for (const std::string& file : {Png(8, 2, PNGChunk("iCCP", "a\0\0"s + Deflated(profile)), "abc"),
                                    Png(8, 2, PNGChunk("iCCP", profile), "abc")})
      EXPECT_EQ(ReadPicture("a.png", file)->Width(), 1) << seed;
    EXPECT_EQ(ReadPicture("a.tif", Tiff(profile, clRed))->Width(), 1) << seed;
    // Sizes alone are compared, because a damaged profile may still be readable and shift the
    // colours.
    EXPECT_EQ(ReadPicture("a.jpg", Jpeg(profile, clRed))->Width(), 16) << seed;
  }
  // With no profile at all to apply, the colour must be the stored one.
  EXPECT_TRUE(SameColor(ReadPicture("a.jpg", Jpeg("no profile", clRed))->Pixel(0, 0), clRed, 2));
}

// No pixels follow the first few, but they need not for this.
TEST(Photo, OfTwoHundredMegapixelsIsReadAtAHalf) {
  std::string file = SampleBytes("jpeg-grey.jpg") + std::string(1 << 19, '\0');
  // Behind the marker come two bytes of length and one of sample depth, so the four bytes at 5 are
  // the height and then the width.
  file.replace(file.find("\xFF\xC0") + 5, 4, HighFirst(12240, 2) + HighFirst(16320, 2));
  const auto photo = ReadPicture("a.jpg", file);
  // Half of 16320 x 12240: about 50 million pixels instead of 200 million, though the caller asked
  // for no reduction.
  EXPECT_EQ(photo->Width(), 8160);
  EXPECT_EQ(photo->Height(), 6120);
}

TEST(Photo, WhoIsTooLargeIsToldSo) {
  // CheckPictureSize faults a file as too short for its size before it refuses a picture as too
  // large, and with another exception, hence the long filler.
  const std::string wide = HighFirst(20000, 4), high = HighFirst(10000, 4), some(2 << 20, '\0');
  const auto tag = [](std::uint32_t number, std::uint32_t value) {
    return HighFirst(number, 2) + HighFirst(4, 2) + HighFirst(1, 4) + HighFirst(value, 4);
  };
  // The bitmap's last header field is written 26 bytes wide: two for the 24 bits of a pixel and 24
  // zeros for the rest of the 40-byte header. The PBM has its pixels in full, 200 million bits in
  // 25 million bytes.
  const std::pair<const char*, std::string> files[] = {
      {"a.png", "\x89PNG\r\n\x1A\n" + PNGChunk("IHDR", wide + high + "\x08\0\0\0\0"s) + PNGChunk("IDAT", some)},
      {"a.tif", "MM\0*\0\0\0\x08\0\6"s + tag(256, 20000) + tag(257, 10000) + tag(258, 8) + tag(259, 5) + tag(262, 1) +
                    tag(273, 99) + some},
      {"a.bmp", "BM" + LowFirst(0, 8) + LowFirst(54, 4) + LowFirst(40, 4) + LowFirst(20000, 4) + LowFirst(10000, 4) +
                    LowFirst(1, 2) + LowFirst(24, 26) + some},
      {"a.pbm", "P4 20000 10000 " + std::string(25'000'000, '\0')}};
  for (const auto& [name, file] : files) try {
      ReadPicture(name, file);
      ADD_FAILURE() << name;
    } catch (const ERefusedPicture& error) {
      EXPECT_THAT(error.Message(), testing::HasSubstr("too large to be shown here (20000 x 10000 dots)")) << name;
    }
}

TEST(Photo, OrientationOfAPng) {
  // A TIFF directory with one entry, tag 0x0112 for orientation, with the value 6: to be turned a
  // quarter clockwise.
  const std::string turned = "MM\0*\0\0\0\x08\0\1\x01\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0"s;
  const std::string notes = PNGChunk("eXIf", turned), clear = PNGChunk("tRNS", "\0\xFF"s);
  // Two pixels side by side, the left black and transparent, the right red and solid. Turned, they
  // stand above each other with red below, so the opacity has to move along with the colours.
  const std::string two = "\x89PNG\r\n\x1A\n" + PNGChunk("IHDR", HighFirst(2, 4) + HighFirst(1, 4) + "\x08\3\0\0\0"s) +
                          PNGChunk("PLTE", "\0\0\0\xFF\0\0"s),
                    pixels = PNGChunk("IDAT", Deflated("\0\0\1"s));
  // The orientation comes before the pixels in one file and after them in the other, which also
  // lacks its end chunk.
  for (const std::string& file : {two + notes + clear + pixels + PNGChunk("IEND", ""), two + clear + pixels + notes}) {
    const auto picture = ReadPicture("a.png", file);
    ASSERT_EQ(picture->Height(), 2);
    EXPECT_EQ(picture->Pixel(0, 1), clRed);
    EXPECT_EQ(picture->Opacity(0, 0), 0);
    EXPECT_EQ(picture->Opacity(0, 1), 255);
  }
}

// Gives each test a folder of its own and removes it with all that was written there.
struct Files : testing::Test {
  Files() { ForceDirectories(folder); }
  ~Files() override { std::filesystem::remove_all(folder); }
  std::string Write(const std::string& name, const std::string& bytes) const {
    WriteFile(folder + name, bytes);
    return folder + name;
  }
  // Members are set before the constructor's body runs, so the folder has its name when
  // ForceDirectories asks for it.
  const std::string folder = IncludeTrailingSeparator(TempFileName());
};

TEST_F(Files, AreReadAsWhatTheyAre) {
  const char* const samples[] = {"jpeg-grey.jpg",     "png-rgba8.png", "gif-big.gif",
                                 "tiff-rgba-lzw.tif", "psd-rgb.psd",   "bmp-24.bmp"};
  for (const char* sample : samples)
    for (const char* name : {"a.jpg", "a.png", "a.gif", "a.tif", "a.bmp", "a.pcx", "a.tga", "a.jpg.part", "a"}) {
      // Names that are wrong, unfinished or without an ending must not matter: the result has to
      // equal the sample read under its own name.
      const TBitmap photo = LoadPhoto(Write(name, SampleBytes(sample)), 0, 0);
      EXPECT_EQ(Differences(photo, *ReadPicture(sample, SampleBytes(sample))), 0) << sample << " as " << name;
    }
  // Two formats that are known by their first bytes but have no reader; the message should suggest
  // JPEG. The first literal is split because the f of ftyp would otherwise be taken as another
  // digit of \x18.
  for (const auto& [name, start] : {std::pair("a.heic",
                                              "\0\0\0\x18"
                                              "ftypheic"s),
                                    {"a.jpg", "RIFF\1\2\3\4WEBPVP8 "s}})
    try {
      TPicture().LoadFromFile(Write(name, start + std::string(99, 'x')));
      ADD_FAILURE() << name;
    } catch (const ERefusedPicture& error) {
      EXPECT_THAT(error.Message(), testing::HasSubstr("as JPEG")) << name;
    }
  EXPECT_THROW(TPicture().LoadFromFile(Write("a.txt", "Star")), EInvalidGraphic);
  EXPECT_THROW(TPicture().LoadFromFile(Write("a.jpg", "Star")), EInvalidGraphic);
}

// A format that got a reader.
struct TNewcomer : TBitmap {
  CLASS_OF(TNewcomer, TBitmap)
  void LoadFromStream(TStream&) override { SetSize(7, 1); }
};
PUBLISHED(TNewcomer) {}

// A program that keeps picture files in its tables has no names for them.
TEST(Photo, FromBytesAlone) {
  for (const char* sample :
       {"jpeg-exif6.jpg", "png-grey16.png", "gif-transparent.gif", "tiff-rgba-lzw.tif", "psd-rgb.psd", "bmp-24.bmp"}) {
    TPicture picture;
    // Tables may hand over more bytes than the file had, so two zeros at the end must do no harm.
    picture.AssignDescribed(SampleBytes(sample) + std::string(2, '\0'));
    EXPECT_EQ(Differences(*picture.Bitmap(), *ReadPicture(sample, SampleBytes(sample))), 0) << sample;
  }
  const std::string webp = "RIFF\1\2\3\4WEBPVP8 and more";
  EXPECT_THROW(TPicture().AssignDescribed(webp), ERefusedPicture);
  {
    // The format is known for as long as this list lives. The same bytes are refused before the
    // block and again after it.
    TFileFormatList one_more;
    one_more.AddFormat("webp", "WebP images", "", GraphicClass<TNewcomer>());
    TPicture picture;
    picture.AssignDescribed(webp);
    // TNewcomer makes itself 7 wide whatever it reads, so this width proves that it was chosen,
    // here by the bytes and below in spite of a .jpg name.
    EXPECT_EQ(picture.Width(), 7);
    const std::string file = TempFileName() + ".jpg";
    WriteFile(file, webp);
    EXPECT_EQ(LoadPhoto(file, 0, 0).Width(), 7);
    DeleteFile(file);
  }
  EXPECT_THROW(TPicture().AssignDescribed(webp), ERefusedPicture);
}

TEST_F(Files, AreNotWrittenByThoseWhoCannot) {
  for (const char* sample : {"tiff-rgba-lzw.tif", "gif-big.gif", "psd-rgb.psd", "pcx-rgb.pcx", "ico-sizes.ico"}) {
    const std::string file = Write(sample, SampleBytes(sample));
    const auto picture = LoadGraphic(file);
    // The refusal has to come before the file is opened for writing, or the original would be
    // lost; hence the comparison of its bytes, and the check that no empty new file is left.
    EXPECT_THROW(picture->SaveToFile(file), EInvalidOperation) << sample;
    EXPECT_EQ(ReadFile(file), SampleBytes(sample));
    EXPECT_THROW(picture->SaveToFile(folder + "new" + ExtractFileExt(file)), EInvalidOperation) << sample;
    EXPECT_FALSE(FileExists(folder + "new" + ExtractFileExt(file)));
    // A PNG can be written from pictures whose own format cannot.
    picture->SaveToFile(folder + "copy.png");
    EXPECT_EQ(LoadPhoto(folder + "copy.png", 0, 0).Width(), picture->Width()) << sample;
  }
  const auto targa = LoadGraphic(Write("a.tga", SampleBytes("tga-rgb.tga")));  // nothing in it says what it is
  for (const char* name : {"copy.tga", "copy.png"}) {
    targa->SaveToFile(folder + name);
    EXPECT_EQ(Differences(LoadPhoto(folder + name, 0, 0), dynamic_cast<TBitmap&>(*targa)), 0) << name;
  }
  // Endings other than its own and .png are refused rather than filled with data of another
  // format.
  for (const char* name : {"new.bmp", "new.jpg", "new.gif"})
    EXPECT_THROW(targa->SaveToFile(folder + name), EInvalidOperation) << name;
}

}  // namespace
