// How fast a picture of 12 megapixels loads, beside libpng and libtiff, and how much memory that takes.
//
//   picture_bench FOLDER      makes its files there and removes them again
#include <malloc.h>
#include <png.h>
#include <tiffio.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <functional>
#include <random>

#include "imaging/photo.h"
#include "platform/core/files.h"
#include "platform/graphics/picture.h"

namespace {

constexpr int Width = 4000, Height = 3000, RowSize = 3 * Width, Rounds = 5;
constexpr std::size_t PictureSize = std::size_t{RowSize} * Height;
using TPixels = std::unique_ptr<std::uint8_t[]>;  // red, green, blue

TPixels NewPixels() { return TPixels(new std::uint8_t[PictureSize]); }

// Soft shapes with a camera's noise.
TPixels Photo() {
  TPixels pixels = NewPixels();
  std::minstd_rand random(1);
  std::uint8_t* to = pixels.get();
  for (int y = 0; y < Height; ++y)
    for (int x = 0; x < Width; ++x) {
      const double light = 110 + 60 * std::sin(x / 170.0 + std::sin(y / 90.0)) + 25 * std::sin(y / 13.0 + x / 29.0);
      for (int color = 0; color < 3; ++color) *to++ = static_cast<std::uint8_t>(light + 18 * color + random() % 6);
    }
  return pixels;
}

// --- The libraries -----------------------------------------------------------------------------------------

void WritePNG(const std::string& file, const TPixels& pixels) {
  png_image image{nullptr, PNG_IMAGE_VERSION, Width, Height, PNG_FORMAT_RGB, 0, 0, 0, {}};
  png_image_write_to_file(&image, file.c_str(), 0, pixels.get(), RowSize, nullptr);
}

TPixels ReadPNG(const std::string& file) {
  std::FILE* input = std::fopen(file.c_str(), "rb");
  png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  png_init_io(png, input);
  png_read_info(png, info);
  TPixels pixels = NewPixels();
  for (int y = 0; y < Height; ++y) png_read_row(png, &pixels[y * RowSize], nullptr);
  png_destroy_read_struct(&png, &info, nullptr);
  std::fclose(input);
  return pixels;
}

void WriteTIFF(const std::string& file, const TPixels& pixels, int rows_per_strip, int predictor) {
  TIFF* tiff = TIFFOpen(file.c_str(), "w");
  const std::pair<std::uint32_t, int> tags[] = {{TIFFTAG_IMAGEWIDTH, Width},
                                                {TIFFTAG_IMAGELENGTH, Height},
                                                {TIFFTAG_BITSPERSAMPLE, 8},
                                                {TIFFTAG_SAMPLESPERPIXEL, 3},
                                                {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB},
                                                {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG},
                                                {TIFFTAG_COMPRESSION, COMPRESSION_LZW},
                                                {TIFFTAG_PREDICTOR, predictor},
                                                {TIFFTAG_ROWSPERSTRIP, rows_per_strip}};
  for (const auto& [tag, value] : tags) TIFFSetField(tiff, tag, value);
  for (int y = 0; y < Height; ++y) {
    std::vector<std::uint8_t> row(&pixels[y * RowSize], &pixels[y * RowSize] + RowSize);  // the library changes it
    TIFFWriteScanline(tiff, row.data(), static_cast<std::uint32_t>(y), 0);
  }
  TIFFClose(tiff);
}

TPixels ReadTIFF(const std::string& file) {
  TIFF* tiff = TIFFOpen(file.c_str(), "r");
  TPixels pixels = NewPixels();
  std::uint8_t* to = pixels.get();
  for (std::uint32_t strip = 0; strip < TIFFNumberOfStrips(tiff); ++strip)
    to += TIFFReadEncodedStrip(tiff, strip, to, -1);
  TIFFClose(tiff);
  return pixels;
}

// --- Measuring ---------------------------------------------------------------------------------------------

// Of the processor, so that other programs disturb less.
double Milliseconds(const std::function<void()>& work) {
  const std::clock_t start = std::clock();
  work();
  return 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

double Megabytes(const std::string& line_of_status) {
  std::ifstream status("/proc/self/status");
  double kilobytes = 0;
  for (std::string word; status >> word;)
    if (word == line_of_status) status >> kilobytes;
  return kilobytes * 1024 / 1e6;
}

double PeakMegabytes(const std::function<void()>& work) {
  malloc_trim(0);
  std::ofstream("/proc/self/clear_refs") << "5";  // the peak begins anew
  const double before = Megabytes("VmRSS:");
  work();
  return Megabytes("VmHWM:") - before;
}

bool Same(const TBitmap& ours, const TPixels& theirs) {
  for (int y = 0; y < Height; ++y) {
    const auto row = ours.ScanLine(y);
    for (int i = 0; i < RowSize; ++i)
      if (row[static_cast<std::size_t>(i / 3 * 3 + 2 - i % 3)] != theirs[y * RowSize + i]) return false;
  }
  return true;
}

void Compare(const char* title, const std::string& file, TPixels (*library)(const std::string&)) {
  const auto load = [&] { LoadPhoto(file, 0, 0); };
  double ours = 1e9, theirs = 1e9;
  for (int round = 0; round < Rounds; ++round) {
    ours = std::min(ours, Milliseconds(load));
    theirs = std::min(theirs, Milliseconds([&] { library(file); }));
  }
  const double peak = PeakMegabytes(load), allowed = static_cast<double>(PictureSize + FileSize(file)) / 1e6 + 10;
  std::printf("%-30s %7.1f ms %7.1f ms %6.2f %7.1f MB %7.1f MB%s\n", title, ours, theirs, theirs / ours, peak, allowed,
              Same(LoadPhoto(file, 0, 0), library(file)) ? "" : "  THE PICTURES DIFFER");
  DeleteFile(file);
}

void MeasureJPEG(const std::string& file, const std::string& original) {
  TJPEGImage photo;
  photo.Assign(LoadPhoto(original, 0, 0));
  photo.CompressionQuality = 95;
  photo.SaveToFile(file);
  for (const int width : {0, 1600, 800}) {
    double best = 1e9;
    for (int round = 0; round < Rounds; ++round)
      best = std::min(best, Milliseconds([&] { LoadPhoto(file, width, width * 3 / 4); }));
    std::printf("JPEG of %.1f MB for %4d x %4d %7.1f ms\n", static_cast<double>(FileSize(file)) / 1e6,
                width ? width : Width, width ? width * 3 / 4 : Height, best);
  }
  DeleteFile(file);
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return std::fputs("picture_bench FOLDER\n", stderr), 2;
  const std::string name = IncludeTrailingSeparator(arguments[1]) + "picture_bench";
  const TPixels photo = Photo();
  WritePNG(name + ".png", photo);
  MeasureJPEG(name + ".jpg", name + ".png");
  std::printf("%-30s %10s %10s %6s %10s %10s\n", "", "ours", "library", "ratio", "our peak", "allowed");
  Compare("PNG", name + ".png", ReadPNG);
  WriteTIFF(name + ".tif", photo, 16, PREDICTOR_HORIZONTAL);
  Compare("LZW TIFF, predictor, strips", name + ".tif", ReadTIFF);
  WriteTIFF(name + ".tif", photo, Height, PREDICTOR_NONE);
  Compare("LZW TIFF, one strip", name + ".tif", ReadTIFF);
}
