// A finer screen: twice the pixels, the same layout.
#include <gtest/gtest.h>

#include "controls/graphic/forms/horse_form_testing.h"
#include "platform/ui/testing.h"

namespace {

TEST(Scale, TwiceThePixelsSameLayout) {
  TOwned<THorseForm> form(New<THorseForm>(nullptr));
  form->Show();
  form->CancelButton->SetFocus();
  const TBitmap plain = PictureOf(*form), fine = PictureOf(*form, 2);
  ASSERT_EQ(fine.Width(), 800);
  ASSERT_EQ(fine.Height(), 464);

  // Frames stand at exactly twice the place, and letters have detail that a stretched picture would lack.
  int edges = 0, detail = 0;
  for (int y = 0; y < 232; ++y)
    for (int x = 0; x < 400; ++x) {
      const TColor one = fine.Pixel(2 * x, 2 * y);
      const bool even = one == fine.Pixel(2 * x + 1, 2 * y) && one == fine.Pixel(2 * x, 2 * y + 1) &&
                        one == fine.Pixel(2 * x + 1, 2 * y + 1);
      detail += !even;
      if (plain.Pixel(x, y) != StringToColor("line")) continue;
      ++edges;
      EXPECT_EQ(one, plain.Pixel(x, y)) << x << "," << y;
    }
  EXPECT_GT(edges, 1000);
  EXPECT_GT(detail, 2000);

  // Every column of text begins and ends in the same place.
  auto column_has_ink = [](const TBitmap& picture, int x, int top, int bottom) {
    for (int y = top; y < bottom; ++y)
      if ((picture.Pixel(x, y) & 255) < 140) return true;
    return false;
  };
  for (int x = 20; x < 100; ++x) {
    if (!column_has_ink(plain, x, 54, 70)) continue;
    bool near = false;
    for (int fx = 2 * x - 2; fx < 2 * x + 4; ++fx) near = near || column_has_ink(fine, fx, 108, 140);
    EXPECT_TRUE(near) << "column " << x;
  }
}

}  // namespace
