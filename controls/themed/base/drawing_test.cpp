/*
 * Checks the drawing routines by the pixels they leave. Most tests hand a drawing routine to
 * Drawn, which turns a small lime picture into rows of letters, so that an expected text can be
 * read as the picture itself. Blends, adjusted rectangles, colour scales, key data and the search
 * through owners are compared as plain values instead. The tests build their own pictures; the
 * global IsWin2000OrLater is switched by one of them and set back there.
 */
#include "controls/themed/base/drawing.h"

#include <gtest/gtest.h>

#include <functional>

#include "controls/themed/base/system_tools.h"
#include "platform/graphics/picture_testing.h"
#include "platform/ui/form.h"

using namespace themed;

namespace {

// What is drawn on lime, a letter for each pixel and "|" behind each row.
std::string Drawn(int width, int height, const std::function<void(TCanvas&, TRect)>& draw) {
  TBitmap picture(width, height);
  picture.Canvas()->FillRect({0, 0, width, height}, clLime);
  draw(*picture.Canvas(), {0, 0, width, height});
  // The first match wins, so where two system colours have the same RGB value the earlier letter
  // is shown. A colour without a letter becomes "?", as blended ones may.
  const std::pair<TColor, char> letters[] = {{clLime, '.'},       {clBtnHighlight, 'W'}, {clBtnShadow, 's'},
                                             {cl3DDkShadow, 'd'}, {clBtnFace, 'f'},      {clRed, 'r'},
                                             {clBlue, 'b'},       {clBtnText, 't'},      {cl3DLight, 'l'}};
  std::string text;
  for (int y = 0; y < height; ++y, text += '|')
    for (int x = 0; x < width; ++x) {
      const auto found =
          std::ranges::find(letters, picture.Pixel(x, y), [](auto one) { return ColorToRGB(one.first); });
      text += found == std::end(letters) ? '?' : found->second;
    }
  return text;
}

TEST(Drawing, Colours) {
  // Red lies halfway between black and white, hence 126 of 252. Black has no hue and gets 168.
  // Fuchsia is 300 of 360 degrees, and 300 * 252 / 360 = 210.
  EXPECT_EQ(ColorToHLS(clRed), (THLS{0, 126, 252}));
  EXPECT_EQ(ColorToHLS(clBlack), (THLS{168, 0, 0}));
  EXPECT_EQ(ColorToHLS(clFuchsia), (THLS{210, 126, 252}));
  // The odd step changes all three channels along the way. 253 values for each part make fewer
  // triples than there are colours, so the way back cannot be exact for all of them.
  for (int value = 0; value < 0x1000000; value += 9973) {
    const auto color = static_cast<TColor>(value);
    EXPECT_TRUE(SameColor(HLSToColor(ColorToHLS(color)), color, 5)) << value;
  }
  // Halves are rounded up: 100 + 155 / 2 = 177.5 gives 178, and below 101 / 2 = 50.5 gives 51. A
  // negative percentage counts as 0.
  EXPECT_EQ(LightenColor(RGB(0, 100, 255), 50), RGB(128, 178, 255));
  EXPECT_EQ(DarkenColor(RGB(0, 101, 255), 50), RGB(0, 51, 128));
  EXPECT_EQ(DarkenColor(clWhite, -5), clBlack);
}

TEST(Drawing, GradientBandsBelongToTheWholeArea) {
  TBitmap picture(10, 1);
  // Without this GradientFillRect blends smoothly and there are no bands to count. Three bands
  // over ten pixels take 3, 4 and 3, the middle one in the colour halfway.
  IsWin2000OrLater = false;
  GradientFillRect(*picture.Canvas(), {0, 0, 10, 1}, clBlack, RGB(200, 0, 0), 3, false);
  IsWin2000OrLater = true;
  EXPECT_EQ(CountPixels(picture, {3, 0, 7, 1}, RGB(100, 0, 0)), 4);
  EXPECT_EQ(CountPixels(picture, clBlack), 3);

  const auto share = [](int steps) {
    return Drawn(5, 1, [=](TCanvas& c, TRect) {
      // Canvas column 1 is column 8 of the area. Two bands of 20 columns meet at 10, which is
      // canvas column 3, so the share has two red and two blue pixels.
      GradientFillClipped(c, {1, 0, 5, 1}, {0, 0, 20, 1}, {7, 0}, clRed, clBlue, steps, false);
    });
  };
  EXPECT_EQ(share(2), ".rrbb|");
  EXPECT_EQ(share(1), ".rrrr|");
  EXPECT_EQ(share(0), ".....|");
}

TEST(Drawing, Edges) {
  const auto edge = [](unsigned kind, unsigned flags) {
    return Drawn(5, 5, [=](TCanvas& c, TRect r) { DrawEdgeEx(c, r, kind, flags); });
  };
  // 10 is both sunken rings and 5 below both raised ones. The right and bottom lines are drawn
  // over the corners they share with the top and left.
  EXPECT_EQ(edge(10, BF_RECT), "ssssW|sddfW|sd.fW|sfffW|WWWWW|");
  EXPECT_EQ(edge(5, BF_RECT | BF_MIDDLE), "ffffd|fWWsd|fWfsd|fsssd|ddddd|");
  EXPECT_EQ(edge(1, BF_LEFT | BF_BOTTOM | BF_FLAT), "s....|s....|s....|s....|sssss|");
  TBitmap paper(9, 9);
  TRect rect{0, 0, 9, 9};
  DrawEdgeEx(*paper.Canvas(), rect, 5, BF_TOP | BF_RIGHT | BF_ADJUST);
  // Two rings along the top and right move just those sides by 2; the sides without a line stay at
  // 0 and 9.
  EXPECT_EQ(rect, (TRect{0, 2, 7, 9}));
}

TEST(Drawing, DiagonalEdges) {
  const auto edge = [](int width, unsigned kind, unsigned flags) {
    return Drawn(width, 4, [=](TCanvas& c, TRect r) { DrawEdgeEx(c, r, kind, flags | BF_DIAGONAL); });
  };
  // The line runs up to the top right corner, and the second ring lies at its right hand, which is
  // below it.
  EXPECT_EQ(edge(4, 10, BF_TOP | BF_RIGHT), "...s|..sd|.sd.|sd..|");
  EXPECT_EQ(edge(4, 10, BF_TOP | BF_LEFT | BF_MIDDLE), "sdff|.sdf|..sd|...s|");
  EXPECT_EQ(edge(4, 5, BF_BOTTOM | BF_LEFT | BF_MIDDLE), "ffsd|fsd.|sd..|d...|");
  EXPECT_EQ(edge(4, BDR_RAISEDINNER, BF_BOTTOM | BF_RIGHT), "s...|.s..|..s.|...s|");
  // Where width and height differ, the line takes steps: two columns for each row here, two rows
  // for each column in the next check.
  EXPECT_EQ(edge(8, 10, BF_TOP | BF_LEFT), "ssdd....|..ssdd..|....ssdd|......ss|");
  EXPECT_EQ(edge(2, BDR_SUNKENOUTER, BF_TOP | BF_LEFT), "s.|s.|.s|.s|");
  TBitmap paper(9, 9);
  TRect rect{0, 0, 9, 9};
  DrawEdgeEx(*paper.Canvas(), rect, 5, BF_DIAGONAL | BF_BOTTOM | BF_LEFT | BF_ADJUST);
  EXPECT_EQ(rect, (TRect{0, 0, 7, 9}));
}

TEST(Drawing, BevelsAndBorders) {
  const auto bevel = [](bool strong, bool down, bool single) {
    return Drawn(4, 4, [=](TCanvas& c, TRect r) { DrawBevel(c, r, strong, down, clBtnFace, single); });
  };
  EXPECT_EQ(bevel(true, false, false), "WWWd|Wfsd|Wssd|dddd|");
  EXPECT_EQ(bevel(false, false, false), "WWWs|Wffs|Wffs|ssss|");
  EXPECT_EQ(bevel(true, true, false), "sssW|sdfW|sffW|WWWW|");
  EXPECT_EQ(bevel(true, true, true), "sssW|s..W|s..W|WWWW|");
  // Red itself has a lightness of 126, so its dark shade has half of that.
  EXPECT_EQ(ColorToHLS(ShadesOf(clRed).Dark).Lightness, 63);

  // In the order of TElFlatBorderType, which the loop below uses as the index. The empty place is
  // fbtRaised, whose sides are four pixels wide and do not fit into 5 by 5.
  const char* const borders[] = {"ssssW|srrrW|sr.rW|srrrW|WWWWW|",
                                 "ssssW|sddfW|sd.fW|sfffW|WWWWW|",
                                 "ddddf|dffff|df.ff|dffff|fffff|",
                                 "ssssW|sfffW|sf.fW|sfffW|WWWWW|",
                                 nullptr,
                                 "WWWWs|Wfffs|Wf.fs|Wfffs|sssss|",
                                 "ffffs|ffffs|ff.fs|ffffs|sssss|",
                                 "ffffs|fssfs|fs.fs|ffffs|sssss|",
                                 "WWWWs|WssWs|Ws.Ws|WWWWs|sssss|",
                                 "ssssW|sffsW|sW.sW|ssssW|WWWWW|",
                                 "ffffs|ffffs|ff.fs|ffffs|sssss|",
                                 "rrrrr|rrrrr|rr.rr|rrrrr|ddddd|",
                                 "ddddd|drrrd|dr.rd|drrrd|ddddd|",
                                 "rrrrr|rrrrr|rr.rr|rrrrr|rrrrr|",
                                 "bbbbb|brrrb|br.rb|brrrb|bbbbb|"};
  const auto border = [](int size, int style) {
    return Drawn(size, size, [=](TCanvas& c, TRect r) {
      DrawBorderStyle(c, r, clBlue, clRed, AllSides, static_cast<TElFlatBorderType>(style));
    });
  };
  for (int style = 0; style < 15; ++style)
    if (borders[style]) {
      EXPECT_EQ(border(5, style), borders[style]) << style;
    }
  // A row is nine letters and a "|", so 40 is the start of the middle row: four pixels of border,
  // the untouched centre and four more.
  EXPECT_EQ(border(9, fbtRaised).substr(40, 9), "fWsr.rWsd");
  EXPECT_EQ(Drawn(4, 4, [](TCanvas& c, TRect r) { DrawFlatFrameAll(c, r, clRed, true); }), "sssW|stlW|sllW|WWWW|");
}

TEST(Drawing, Arrows) {
  const auto arrow = [](int width, int height, TArrow direction, bool enabled) {
    return Drawn(width, height, [=](TCanvas& c, TRect r) { DrawArrow(c, direction, r, enabled, clRed); });
  };
  EXPECT_EQ(arrow(9, 4, arDown, true), ".rrrrrrr.|..rrrrr..|...rrr...|....r....|");
  EXPECT_EQ(arrow(4, 7, arLeft, true), "...r|..rr|.rrr|rrrr|.rrr|..rr|...r|");
  // The highlight is a copy one pixel right and down, under the shadow. What shows of it is its
  // lowest row, whose last pixel falls outside the picture.
  EXPECT_EQ(arrow(7, 5, arUp, false), "...s...|..sss..|.sssss.|sssssss|.WWWWWW|");
  EXPECT_EQ(arrow(2, 7, arRight, true).find('r'), std::string::npos);
}

TEST(Drawing, Copies) {
  TBitmap source(3, 1, pf24bit), mask(3, 1, pf24bit);
  source.SetPixel(0, 0, clRed), source.SetPixel(1, 0, clBlue), source.SetPixel(2, 0, clRed);
  // The other two pixels are left as they are: the test counts on a new bitmap being white, and so
  // solid as a mask.
  mask.SetPixel(0, 0, clBlack);
  const TRect all{0, 0, 3, 1};
  EXPECT_EQ(Drawn(3, 1,
                  [&](TCanvas& c, TRect) {
                    DrawTransparentBitmapEx(c, source, 1, 0, {1, 0, 3, 1}, clBlue);
                  }),
            "..r|");
  EXPECT_EQ(Drawn(3, 1, [&](TCanvas& c, TRect r) { AlphaCopyRectMasked(c, r, source, all, mask, 255); }), ".br|");

  TBitmap soft = TBitmap::Clear(2, 2);
  EXPECT_TRUE(IsOpaqueBitmap(soft) && IsOpaqueBitmap(source) && IsOpaqueBitmap(TBitmap()));
  // Byte 7 is the fourth byte of the second pixel. One such byte makes the bitmap speak of
  // opacity, and below just that pixel is drawn, though `alpha` is 0.
  soft.ScanLine(1)[7] = 255;
  EXPECT_FALSE(IsOpaqueBitmap(soft));
  EXPECT_EQ(Drawn(2, 2, [&](TCanvas& c, TRect r) { AlphaCopyRect(c, r, soft, r, 0, false); }), "..|.?|");
}

TEST(Drawing, BlendsCountIn256ths) {
  const TBitmap white(1, 1);
  const TRect all{0, 0, 1, 1};
  TBitmap mask(1, 1);
  mask.SetPixel(0, 0, RGB(0, 0, 100));
  const auto blended = [&](const std::function<void(TCanvas&, TRect)>& draw) {
    TBitmap paper(6, 3);
    paper.Canvas()->FillRect({0, 0, 6, 3}, RGB(0, 99, 255));
    {
      const auto whole = paper.Canvas();
      // This canvas covers columns 2 to 4 of the paper and has its own corner there. The target
      // reaches far beyond both its sides, so missing clipping would show at column 1.
      TCanvas part(*whole, {2, 1, 5, 3});
      draw(part, {-9, 0, 9, 1});
    }
    EXPECT_EQ(paper.Pixel(1, 1), RGB(0, 99, 255)) << "outside the canvas";
    EXPECT_EQ(paper.Pixel(2, 1), paper.Pixel(4, 1));
    return paper.Pixel(2, 1);
  };
  // Fractions are cut off: for 128, 255 / 2 gives 127 and (255 + 99) / 2 gives 177.
  for (const auto& [alpha, color] :
       {std::pair{0, RGB(0, 99, 255)}, {128, RGB(127, 177, 255)}, {255, RGB(254, 254, 255)}})
    EXPECT_EQ(blended([&, a = alpha](TCanvas& c, TRect r) { AlphaCopyRect(c, r, white, all, a, true); }), color);
  // White laid over blue 255 could not lower it; 229 shows that the opacity has darkened the
  // source.
  EXPECT_EQ(blended([&](TCanvas& c, TRect r) { AlphaCopyRectMasked(c, r, white, all, mask, 127); }), RGB(24, 104, 229));

  TBitmap clear = TBitmap::Clear(1, 1);
  AlphaCopyRect(*clear.Canvas(), all, white, all, 128, true);
  // The canvas's own fourth byte is blended too, from 0 up to the alpha.
  EXPECT_EQ(clear.Opacity(0, 0), 128);
}

TEST(Drawing, OnlyAltIsInTheKeyData) {
  // Bit 29 is where Windows key messages tell that Alt is held.
  EXPECT_EQ(KeyDataForShiftState({ssAlt, ssShift}), 0x20000000u);
  EXPECT_EQ(KeyDataForShiftState({ssCtrl, ssShift}), 0u);
}

TEST(Drawing, Owners) {
  TForm form(nullptr);
  TComponent alone(nullptr);
  auto* inner = new TComponent(new TComponent(&form));
  EXPECT_EQ(GetOwnerFormOrFrame(inner), &form);
  EXPECT_EQ(GetOwnerForm(&alone), nullptr);
  EXPECT_THROW(GetOwnerFormOrFrame(&alone), EInvalidOperation);
}

}  // namespace
