// Turning the pages of a long journal and of an album of large photos: from the click until the page is painted.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <random>

#include "app/album/album.h"
#include "app/app_testing.h"
#include "app/common/picture_files.h"
#include "app/common/settings.h"
#include "app/journal/journal.h"
#include "controls/chrome/focus_image.h"
#include "platform/core/files.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/rtf.h"

namespace {

double ResidentMegabytes() {
  double size = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> size >> resident;
  return resident * 4096 / 1e6;
}

void Turn(const char* what, TWinControl& window, TControl& next, int pages) {
  std::vector<double> times;
  double early = 0;
  for (int page = 1; page < pages; ++page) {
    const auto start = std::chrono::steady_clock::now();
    Click(next);
    PictureOf(window);
    times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    if (page == 5) early = ResidentMegabytes();
  }
  std::sort(times.begin(), times.end());
  std::printf("%s: %.1f ms a page, %.1f at worst; memory %.0f MB after five, %.0f MB after all\n", what,
              times[times.size() / 2], times.back(), early, ResidentMegabytes());
}

// Soft colours with a camera's noise, which makes a file of several megabytes.
void WritePhoto(const std::string& file) {
  TJPEGImage photo;
  photo.Assign(TBitmap(4000, 3000));
  std::minstd_rand noise;
  for (int y = 0; y < photo.Height(); ++y) {
    const std::span row = photo.ScanLine(y);
    for (int x = 0; x < 4 * photo.Width(); ++x) row[x] = x % 4 == 3 ? 255 : (x / 130 + y / 30 + noise() % 24) & 255;
  }
  photo.SaveToFile(file);
}

struct TPages : TProgramTest {
  void TestBody() override {
    constexpr int entries = 10'000, photos = 40;
    Start();
    TBook& book = *DataModule1;
    const auto add = [](TDataSet& table, const char* fields, const TVariants& values) {
      table.Insert();
      table.SetFieldValues(fields, values);
      table.Post();
    };
    add(*book.UserTable, "User;WantPassword", {"Anna", false});
    std::string words;
    while (words.size() < 2000) words += "Star was so good in the ring, and we came home with blue. ";
    WritePhoto(PictureDir + "0.jpg");
    book.Database->StartTransaction();
    for (int i = 0; i < entries; ++i)
      add(*book.JournalTable, "UserNum;Date;Memo",
          {1, TVariant::OfDate(30'000 + i), WriteRtf(RichTextOf(std::to_string(i) + words))});
    for (int i = 0; i < photos; ++i) {
      const std::string file = PictureDir + std::to_string(i) + ".jpg";
      CopyFile(PictureDir + "0.jpg", file);
      add(*book.PhotoTable, "UserNum;Photo", {1, StoredPictureName(file)});
    }
    book.Database->Commit();
    Restart();

    Click(*MainForm->JournalBtn);
    Turn("10,000 entries", *JournalForm.Get(), *JournalForm->NextBtn, entries);
    Click(*MainForm->PhotoBtn);
    std::printf("a photo has %.1f MB\n", static_cast<double>(FileSize(PictureDir + "0.jpg")) / 1e6);
    Turn("40 photos of 12 megapixels", *PhotoAlbumForm.Get(), *PhotoAlbumForm->NextBtn, photos);
  }
};

}  // namespace

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  TApplication application(argc, argv);
  PrepareTests();
  TPages().TestBody();
}
