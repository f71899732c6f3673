#include <gtest/gtest.h>

#include "platform/core/resources.h"
#include "platform/core/stream.h"
#include "platform/graphics/image_list.h"
#include "platform/ui/testing.h"

namespace {

TEST(ImageList, TakesAStripOfTheProgramWithItsFineTwin) {
  const TOwned<TImageList> list(new TImageList(nullptr));
  list->SetWidth(8);
  list->SetHeight(8);
  const auto file = [](int scale) {
    TBitmap strip(16 * scale, 8 * scale);
    strip.Canvas()->FillRect({8 * scale, 0, 16 * scale, 8 * scale}, scale == 2 ? clBlue : clRed);
    TMemoryStream stream;
    strip.SaveToStream(stream);
    return stream.Bytes();
  };
  static const std::string plain = file(1), fine = file(2);
  static const TResource resources[] = {{"BMP", "teststrip", plain}, {"BMP", "teststrip@2x", fine}};
  AddResources(resources);
  list->SetStrip("TestStrip");
  EXPECT_EQ(list->Count(), 2);

  struct TShow : TForm {
    using TForm::TForm;
    const TImageList* list = nullptr;
    void Paint(TCanvas& canvas) override { list->Draw(canvas, 0, 0, 1); }
  };
  TOwned<TShow> form(new TShow(nullptr));
  form->list = list.get();
  EXPECT_EQ(CountPixels(PictureOf(*form), clRed), 64);
  EXPECT_EQ(CountPixels(PictureOf(*form, 2), clBlue), 256);
  EXPECT_THROW(list->SetStrip("nothing"), EResNotFound);
}

}  // namespace
