#include <gtest/gtest.h>

#include "platform/graphics/text.h"
#include "platform/ui/scroll.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/panels.h"

namespace {

TBitmap Drawn(bool mirrored, const std::function<void(TCanvas&)>& draw) {
  TBitmap bitmap;
  bitmap.SetSize(60, 20);
  const auto canvas = bitmap.Canvas();
  canvas->FillRect({0, 0, 60, 20}, clWhite);
  canvas->SetMirrored(mirrored);
  draw(*canvas);
  return bitmap;
}

// Whether column x of one picture is column 59 - x of the other, everywhere. Gradients may be rounded.
bool AreMirrored(const TBitmap& one, const TBitmap& other) {
  for (int y = 0; y < 20; ++y)
    for (int x = 0; x < 60; ++x)
      for (int shift : {0, 8, 16})
        if (std::abs(int(one.Pixel(x, y) >> shift & 255) - int(other.Pixel(59 - x, y) >> shift & 255)) > 1)
          return false;
  return true;
}

TEST(RightToLeft, ShapesStandAsInAMirror) {
  const std::pair<const char*, std::function<void(TCanvas&)>> cases[] = {
      {"fill",
       [](TCanvas& c) {
         c.FillRect({3, 2, 17, 9}, clRed);
       }},
      {"frame",
       [](TCanvas& c) {
         c.FrameRect({3, 2, 17, 9}, clRed, 2);
       }},
      {"lines", [](TCanvas& c) { c.Line(2, 3, 20, 3), c.Line(5, 1, 5, 12), c.Line(10, 2, 18, 10); }},
      {"wide line", [](TCanvas& c) { c.Pen.Width = 2, c.Line(5, 1, 5, 12); }},
      {"gradient",
       [](TCanvas& c) {
         c.GradientRect({0, 0, 60, 20}, clRed, clBlue, false);
       }},
      {"part",
       [](TCanvas& c) {
         TCanvas part(c, {10, 0, 30, 20});
         part.FillRect({-5, 0, 4, 9}, clRed);
       }},
      {"clipped", [](TCanvas& c) {
         c.ExcludeClipRect({0, 0, 9, 9}), c.FillRect({3, 2, 17, 14}, clRed);
       }}};
  for (const auto& [name, draw] : cases) {
    SCOPED_TRACE(name);
    EXPECT_TRUE(AreMirrored(Drawn(false, draw), Drawn(true, draw)));
  }
}

TEST(RightToLeft, TextsAreMovedButStayReadable) {
  const TBitmap mirrored = Drawn(true, [](TCanvas& c) { DrawText(c, "Ab", {2, 0, 50, 20}, {tfSingleLine}); });
  const TBitmap plain = Drawn(false, [](TCanvas& c) { DrawText(c, "Ab", {10, 0, 58, 20}, {tfSingleLine, tfRight}); });
  for (int y = 0; y < 20; ++y)
    for (int x = 0; x < 60; ++x) ASSERT_EQ(mirrored.Pixel(x, y), plain.Pixel(x, y)) << x << ' ' << y;
}

TEST(RightToLeft, EditsAndListsBeginAtTheRight) {
  const TOwned<TForm> form(new TForm(nullptr));
  auto& edit = *new TEdit(form.get());
  auto& list = *new TListBox(form.get());
  edit.SetText("Star");
  list.Items().Add("Star");
  for (TWinControl* control : std::initializer_list<TWinControl*>{&edit, &list}) control->SetParent(form.get());
  form->Show();
  for (const bool right : {false, true}) {
    form->SetBiDiMode(right ? bdRightToLeft : bdLeftToRight);
    for (TWinControl* control : std::initializer_list<TWinControl*>{&edit, &list}) {
      const TBitmap picture = PictureOf(*control);
      const int half = control->Width() / 2;
      EXPECT_EQ(CountPixels(picture, {3, 4, half, 18}, clWindow) < (half - 3) * 14, !right) << control->ClassName();
    }
  }
}

TEST(RightToLeft, ComesFromTheParentAndMovesTheScrollBar) {
  TPanel panel(nullptr);
  auto* box = new TScrollBox(&panel);
  box->SetParent(&panel);
  auto* child = new TPanel(&panel);
  child->SetHeight(300);
  child->SetParent(box);
  const TRect before = box->ClientArea();
  panel.SetBiDiMode(bdRightToLeft);
  EXPECT_TRUE(box->UseRightToLeftAlignment());
  EXPECT_EQ(box->SideOf(taLeftJustify), taRightJustify);
  EXPECT_EQ(box->ClientArea().Width(), before.Width());
  EXPECT_GT(box->ClientArea().Left, before.Left);
  box->SetBiDiMode(bdLeftToRight);
  panel.SetBiDiMode(bdRightToLeftNoAlign);
  EXPECT_FALSE(box->IsRightToLeft());
}

}  // namespace
