// What a photo of 12 megapixels costs in the picture view. Run it on an idle machine.
#include <malloc.h>

#include <chrono>
#include <cstdio>

#include "controls/graphic/labels/imager.h"
#include "platform/ui/testing.h"

namespace {

template <class F>
void Report(const char* what, F&& run) {
  const auto heap = [] { return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6; };
  const double before = heap();
  const auto start = std::chrono::steady_clock::now();
  run();
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  std::printf("%-36s %7.1f ms %+7.1f MB\n", what, time.count(), heap() - before);
}

}  // namespace

int main(int argc, char** argv) {
  TApplication application(argc, argv);
  PrepareTests();
  TBitmap photo(4000, 3000);
  for (int y = 0; y < photo.Height(); ++y)
    for (int i = y; std::uint8_t & byte : photo.ScanLine(y)) byte = static_cast<std::uint8_t>(++i / 7);
  const TOwned<TForm> form(new TForm(nullptr));
  form->SetBounds(0, 0, 581, 319);
  auto& view = *new TfcImager(form.get());
  view.SetParent(form.get());
  view.SetAlign(alClient);
  view.SetSmoothStretching(true);
  view.SetDrawStyle(dsProportionalCenter);
  PictureOf(*form);

  Report("a new photo, painted", [&] { view.SetPicture(photo), PictureOf(*form); });
  Report("painted again", [&] { PictureOf(*form); });
  Report("at another size", [&] { form->SetHeight(400), PictureOf(*form); });
  Report("on a screen twice as fine", [&] { PictureOf(*form, 2); });
  Report("painted again", [&] { PictureOf(*form, 2); });
  Report("at its own size", [&] { view.SetDrawStyle(dsCenter), PictureOf(*form); });
  Report("painted again", [&] { PictureOf(*form); });
  Report("that on a screen twice as fine", [&] { PictureOf(*form, 2); });
}
