#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/graphics/bitmap.h"
#include "platform/graphics/windows_bitmap.h"

// The files in imaging/samples, as its samples.tsv lists them, and what can be made of them by damage.
struct TPictureSample {
  std::string Name;      // without ".gz"
  std::string Path;      // empty where only the bytes can be loaded
  std::string Bytes;     // unpacked
  std::string Expected;  // the path of the picture that it must give; empty: it must be refused
  bool MayBeRefused;
  int Tolerance;
};
const std::vector<TPictureSample>& PictureSamples();
const std::string& SampleBytes(std::string_view name);

// By the reader of the name's extension.
std::unique_ptr<TBitmap> ReadPicture(const std::string& name, std::string bytes);

// The same seed damages a file in the same way. A PNG mostly gets checksums that fit, or nothing behind them would be
// tried.
std::string Damaged(std::string file, std::uint32_t seed);

// Loads a damaged copy; false when the reader raised an Exception. Raises std::logic_error for a picture that is
// larger than so few bytes may claim.
bool SurvivesDamage(const TPictureSample& sample, std::uint32_t seed);

std::string PNGChunk(std::string_view type, std::string_view data);
std::string Deflated(std::string_view bytes);
std::string HighFirst(std::uint32_t value, int size);
