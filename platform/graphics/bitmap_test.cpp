#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/core/files.h"
#include "platform/core/resources.h"
#include "platform/graphics/canvas.h"
#include "platform/graphics/image_list.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/picture_testing.h"

namespace {

constexpr TPixelFormat AllFormats[] = {pf1bit, pf4bit, pf8bit, pf15bit, pf16bit, pf24bit, pf32bit};

struct Formats : testing::TestWithParam<TPixelFormat> {};
INSTANTIATE_TEST_SUITE_P(All, Formats, testing::ValuesIn(AllFormats));

TEST_P(Formats, IsWhiteTakesColorsAndKeepsThemWhenItGrows) {
  TBitmap bitmap(5, 3, GetParam());
  EXPECT_EQ(CountPixels(bitmap, clWhite), 15);
  bitmap.SetPixel(4, 2, clBlack);
  bitmap.SetPixel(1, 0, clBlack);
  bitmap.SetSize(11, 4);
  EXPECT_EQ(bitmap.PixelFormat(), GetParam());
  EXPECT_EQ(bitmap.Pixel(4, 2), clBlack);
  EXPECT_EQ(bitmap.Pixel(1, 0), clBlack);
  EXPECT_EQ(CountPixels(bitmap, clWhite), 42);
  EXPECT_EQ(bitmap.Pixel(11, 0), clNone);
}

TEST_P(Formats, IsDrawnOnAndDrawn) {
  TBitmap bitmap(9, 9, GetParam());
  bitmap.Canvas()->FillRect({2, 2, 7, 7}, clBlack);
  EXPECT_EQ(CountPixels(bitmap, clBlack), 25);
  TBitmap target(9, 9);
  target.Canvas()->Draw(0, 0, bitmap);
  EXPECT_EQ(Differences(bitmap, target), 0);
}

TEST_P(Formats, SurvivesAFile) {
  TBitmap bitmap(7, 5, GetParam());
  bitmap.Canvas()->FillRect({1, 1, 3, 4}, clBlack);
  TMemoryStream stream;
  stream.WriteAll("ab");
  bitmap.SaveToStream(stream);
  stream.WriteAll("behind");
  stream.Seek(2, soBeginning);
  TBitmap read;
  read.LoadFromStream(stream);
  EXPECT_EQ(Differences(bitmap, read, 8), 0);
  EXPECT_EQ(stream.ReadRest(), "behind");
}

TEST(Bitmap, RowsAreThoseOfTheFormat) {
  TBitmap nibbles(3, 1, pf4bit);
  const TColor palette[] = {clRed, clLime, clBlue};
  nibbles.SetPalette(palette);
  nibbles.ScanLine(0)[0] = 0x12;
  nibbles.ScanLine(0)[1] = 0x00;
  EXPECT_EQ(nibbles.ScanLine(0).size() % 4, 0u);
  EXPECT_EQ(nibbles.Pixel(0, 0), clLime);
  EXPECT_EQ(nibbles.Pixel(1, 0), clBlue);
  EXPECT_EQ(nibbles.Pixel(2, 0), clRed);

  TBitmap bits(9, 1, pf1bit);
  bits.ScanLine(0)[0] = 0x80;
  EXPECT_EQ(bits.Pixel(0, 0), clWhite);
  EXPECT_EQ(bits.Pixel(1, 0), clBlack);

  for (TPixelFormat format : {pf24bit, pf32bit}) {
    TBitmap bitmap(2, 1, format);
    const auto row = bitmap.ScanLine(0);
    row[0] = 1, row[1] = 2, row[2] = 3;
    EXPECT_EQ(bitmap.Pixel(0, 0), RGB(3, 2, 1));
  }
  EXPECT_THROW(bits.ScanLine(1), EInvalidGraphic);
}

TEST(Bitmap, FewColorsStayExact) {
  TBitmap bitmap(16, 1);
  for (int x = 0; x < 16; ++x) bitmap.SetPixel(x, 0, RGB(x * 3 + 1, 200 - x, x * x));
  const TBitmap before = bitmap;
  bitmap.SetPixelFormat(pf8bit);
  bitmap.SetPixelFormat(pf4bit);
  EXPECT_EQ(Differences(bitmap, before), 0);
  EXPECT_EQ(before.PixelFormat(), pf32bit) << "a copy is not touched";
}

TEST(Bitmap, FourthByteCountsOnlyWhenItIsOpacity) {
  TBitmap bitmap(2, 1);
  const auto row = bitmap.ScanLine(0);
  std::fill(row.begin(), row.end(), 0);  // black, as many files store it: opacity 0
  TBitmap target(2, 1);
  target.Canvas()->Draw(0, 0, bitmap);
  EXPECT_EQ(CountPixels(target, clBlack), 2);

  bitmap.SetHasAlpha(true);
  bitmap.ScanLine(0)[3] = 128;
  target = TBitmap(2, 1);
  target.Canvas()->Draw(0, 0, bitmap);
  EXPECT_TRUE(SameColor(target.Pixel(0, 0), RGB(127, 127, 127), 1));
  EXPECT_EQ(target.Pixel(1, 0), clWhite);

  const std::string file = TempFileName() + ".png";
  bitmap.SaveToFile(file);
  TPicture read;
  read.LoadFromFile(file);
  DeleteFile(file);
  ASSERT_TRUE(read.Bitmap());
  EXPECT_EQ(read.Bitmap()->Opacity(0, 0), 128) << "soft edges survive a PNG";

  TMemoryStream stream;
  bitmap.SaveToStream(stream);
  stream.Seek(0, soBeginning);
  TBitmap windows;
  windows.LoadFromStream(stream);
  EXPECT_EQ(windows.Opacity(0, 0), 128) << "and a Windows bitmap";
}

// The twin shows what the picture was.
TEST(Bitmap, AChangedPictureHasNoFinerTwin) {
  const std::pair<bool, std::function<void(TBitmap&)>> cases[] = {
      {true, [](TBitmap& picture) { picture.SetTransparentColor(clRed); }},
      {true, [](TBitmap& picture) { picture.SetPixelFormat(pf24bit); }},
      {false, [](TBitmap& picture) { picture.SetPixel(0, 0, clRed); }},
      {false, [](TBitmap& picture) { picture.ScanLine(0)[0] = 0; }},
      {false,
       [](TBitmap& picture) {
         picture.Canvas()->FillRect({0, 0, 1, 1}, clRed);
       }},
      {false, [](TBitmap& picture) { picture.SetSize(5, 5); }},
      {false, [](TBitmap& picture) { picture.SetFine(TBitmap(8, 7)); }}};
  for (const auto& [keeps, change] : cases) {
    TBitmap picture(4, 4);
    picture.SetFine(TBitmap(8, 8));
    EXPECT_TRUE(picture.Fine());
    change(picture);
    EXPECT_EQ(picture.Fine() != nullptr, keeps);
  }
}

TEST_P(Formats, ACopyHasWhatHadBeenDrawn) {
  TBitmap bitmap(4, 1, GetParam());
  auto canvas = bitmap.Canvas();
  canvas->FillRect({0, 0, 1, 1}, clBlack);
  const TBitmap copy = bitmap;
  canvas->FillRect({1, 0, 2, 1}, clBlack);
  canvas.reset();
  EXPECT_EQ(CountPixels(copy, clBlack), 1);
  EXPECT_EQ(CountPixels(bitmap, clBlack), 2);

  canvas = bitmap.Canvas();
  const TBitmap other = bitmap;
  bitmap.ScanLine(0);  // asks for pixels of its own, and has them
  canvas->FillRect({2, 0, 3, 1}, clBlack);
  canvas.reset();
  EXPECT_EQ(CountPixels(bitmap, clBlack), 3);

  canvas = bitmap.Canvas();
  bitmap.SetSize(5, 5);
  canvas->FillRect({0, 0, 4, 1}, clBlack);  // on what there was
  canvas.reset();
  EXPECT_EQ(CountPixels(bitmap, clBlack), 3);
}

TBitmap Ball() {  // red on the key colour
  TBitmap ball(8, 8, pf24bit);
  const auto canvas = ball.Canvas();
  canvas->FillRect({0, 0, 8, 8}, clFuchsia);
  canvas->FillRect({2, 2, 6, 6}, clRed);
  return ball;
}

TEST(Bitmap, TransparentColorIsLeftOut) {
  TBitmap ball = Ball();
  ball.SetTransparentColor(clDefault);
  TBitmap target(8, 8);
  target.Canvas()->Draw(0, 0, ball);
  EXPECT_EQ(CountPixels(target, clRed), 16);
  EXPECT_EQ(CountPixels(target, clWhite), 48);
  EXPECT_EQ(CountPixels(ball.Mask(), clBlack), 16);
  EXPECT_EQ(CountPixels(ball.Part({0, 0, 8, 4}).Mask(), clBlack), 8);
  EXPECT_EQ(RegionOf(ball).Bounds(), (TRect{2, 2, 6, 6}));
}

TEST(Canvas, Masks) {
  const TBitmap mask = Ball().Mask(clFuchsia);
  TBitmap target(9, 9), blue(8, 8);
  blue.Canvas()->FillRect({0, 0, 8, 8}, clBlue);
  target.Canvas()->DrawMasked(0, 0, blue, mask);
  EXPECT_EQ(CountPixels(target, clBlue), 16);
  target.Canvas()->InvertRect({2, 2, 6, 6});
  EXPECT_EQ(CountPixels(target, clYellow), 16);
  target.Canvas()->DrawEmbossed(0, 0, mask);
  EXPECT_EQ(CountPixels(target, clBtnShadow), 16);
  EXPECT_EQ(target.Pixel(6, 6), ColorToRGB(clBtnHighlight));
}

TEST(Canvas, CopyModes) {
  const struct {
    TCopyMode Mode;
    int Result;
  } cases[] = {{cmSrcCopy, 0x0F},  {cmSrcPaint, 0x3F},   {cmSrcAnd, 0x03},      {cmSrcInvert, 0x3C},
               {cmSrcErase, 0x0C}, {cmNotSrcCopy, 0xF0}, {cmNotSrcErase, 0xC0}, {cmMergePaint, 0xF3}};
  for (auto [mode, result] : cases) {
    TBitmap source(1, 1), target(1, 1);
    source.SetPixel(0, 0, RGB(0x0F, 0x0F, 0x0F));
    target.SetPixel(0, 0, RGB(0x33, 0x33, 0x33));
    const auto canvas = target.Canvas();
    canvas->CopyMode = mode;
    canvas->Draw(0, 0, source);
    EXPECT_EQ(target.Pixel(0, 0), RGB(result, result, result)) << mode;
  }
}

TEST(Picture, ReadsByExtensionAndStaysWhenThatFails) {
  struct TNoise : TBitmap {
    void LoadFromStream(TStream&) override { SetSize(3, 2); }
  };
  TPicture picture;
  int changes = 0;
  picture.OnChange = [&](TObject*) { ++changes; };
  const std::string file = TempFileName() + ".Noise";
  WriteFile(file, "?");
  EXPECT_THROW(picture.LoadFromFile(file), EInvalidGraphic);
  const TGraphicClass noise{&TIcon::Class(), []() -> std::unique_ptr<TGraphic> { return std::make_unique<TNoise>(); }};
  RegisterFileFormat("noise", "Noise", noise);
  picture.LoadFromFile(file);
  DeleteFile(file);
  EXPECT_EQ(picture.Width(), 3);
  EXPECT_EQ(changes, 1);
  EXPECT_THAT(GraphicFilter(),
              testing::AllOf(testing::StartsWith("All (*.bmp;"), testing::HasSubstr("Noise (*.noise)|*.noise"),
                             testing::Not(testing::HasSubstr("wmf"))));
  EXPECT_THROW(picture.LoadFromFile("/nowhere/a.png"), EFileError);
  EXPECT_EQ(picture.Width(), 3);
  TPicture copy;
  copy.Assign(picture);
  copy.Bitmap()->SetPixel(0, 0, clRed);
  EXPECT_EQ(picture.Bitmap()->Pixel(0, 0), clWhite);
  UnregisterGraphicClass(noise);
  EXPECT_EQ(FindGraphicClass("a.noise"), nullptr);
  RegisterFileFormat("ico", "Icons", GraphicClass<TIcon>());
}

TEST(Picture, PhotoRoundTripAndDamage) {
  TJPEGImage photo;
  photo.Assign(TBitmap(40, 20));
  TMemoryStream stream;
  photo.SaveToStream(stream);
  TMemoryStream cut(stream.Bytes().substr(0, 30));
  EXPECT_THROW(photo.LoadFromStream(cut), EInvalidGraphic);
  EXPECT_EQ(photo.Width(), 40);
  stream.Seek(0, soBeginning);
  TJPEGImage read;
  read.LoadFromStream(stream);
  EXPECT_EQ(CountPixels(read, clWhite, 3), 800);
}

// --- Image lists -------------------------------------------------------------------------------------------

struct ImageList : testing::Test {
  TOwned<TImageList> list{new TImageList(nullptr)};
  int changes = 0;

  void SetUp() override {
    list->SetWidth(8);
    list->SetHeight(8);
    list->Watch(list.get(), [this](TObject*) { ++changes; });
  }
  static TBitmap Drawn(const TImageList& list, int index, TDrawingStyle style) {
    TBitmap target(8, 8);
    list.Draw(*target.Canvas(), 0, 0, index, style);
    return target;
  }
};

TEST_F(ImageList, ServesTwoThingsOfOneControl) {
  WatchInstead(nullptr, list.get(), list.get(), [this](TObject*) { ++changes; });
  WatchInstead(list.get(), nullptr, list.get(), {});
  list->Add(TBitmap(8, 8));
  EXPECT_EQ(changes, 1) << "it is still used for the other";
}

TEST_F(ImageList, StripsAndStyles) {
  TBitmap strip(20, 8);  // two cells and a rest
  strip.Canvas()->FillRect({0, 0, 20, 8}, clFuchsia);
  strip.Canvas()->FillRect({8, 0, 16, 4}, clRed);
  EXPECT_EQ(list->AddMasked(strip, clFuchsia), 0);
  EXPECT_EQ(list->Count(), 2);
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(CountPixels(Drawn(*list, 0, dsNormal), clWhite), 64);
  EXPECT_EQ(CountPixels(Drawn(*list, 1, dsNormal), clRed), 32);
  EXPECT_EQ(CountPixels(Drawn(*list, 7, dsNormal), clWhite), 64) << "a number outside draws nothing";
  const TBitmap selected = Drawn(*list, 1, dsSelected), disabled = Drawn(*list, 1, dsDisabled);
  EXPECT_EQ(selected.Pixel(0, 7), clWhite);
  EXPECT_TRUE(SameColor(selected.Pixel(0, 0), RGB(0xA7, 0x3F, 0x2D), 2)) << ColorToString(selected.Pixel(0, 0));
  EXPECT_EQ(CountPixels(disabled, clRed, 100), 0);
  EXPECT_EQ(CountPixels(disabled, clWhite), 32);

  EXPECT_EQ(list->GetBitmap(1).Opacity(0, 0), 255);
  EXPECT_EQ(list->GetBitmap(1).Opacity(0, 7), 0);
  EXPECT_TRUE(list->GetBitmap(2).Empty());
  EXPECT_THROW(list->Delete(2), EInvalidOperation);
}

TEST_F(ImageList, AControlThatUsesItTwiceIsTakenOffOnceForEach) {
  list->Watch(list.get(), [this](TObject*) { ++changes; });
  list->Unwatch(list.get());
  list->Add(TBitmap(8, 8));
  EXPECT_EQ(changes, 1);
  list->Unwatch(list.get());
  list->Add(TBitmap(8, 8));
  EXPECT_EQ(changes, 1);
}

}  // namespace
