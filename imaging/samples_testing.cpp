/*
 * Supplies tests with sample pictures and with broken copies of them. The list is read once, on
 * the first call of PictureSamples, and kept until the program ends; SampleBytes searches it by
 * name. SurvivesDamage takes a sample through Damaged and ReadPicture, then weighs the memory of
 * the result against the size of the file. PNGChunk, Deflated and HighFirst assemble parts of a
 * PNG, and Damaged needs the first of them to renew checksums.
 */
#include "imaging/samples_testing.h"

#include <algorithm>
#include <random>
#include <sstream>
#include <stdexcept>

#include <zlib.h>

#include "platform/core/files.h"
#include "platform/graphics/picture.h"

namespace {

const std::string Folder = "imaging/samples/";

std::string Unzipped(const std::string& path) {
  const std::unique_ptr<gzFile_s, decltype(&gzclose)> file(gzopen(path.c_str(), "rb"), &gzclose);
  std::string bytes;
  char block[1 << 16];
  for (int count; (count = gzread(file.get(), block, sizeof block)) > 0;)
    bytes.append(block, static_cast<std::size_t>(count));
  return bytes;
}

// The fields are parted by white space, and a missing tolerance is 0. "a.tga.gz x.png|refuse 2"
// gives the name "a.tga", no path, the expected "imaging/samples/x.png" and MayBeRefused; a bare
// "refuse" leaves Expected empty.
TPictureSample SampleOf(const std::string& line) {
  std::string file, expected;
  int tolerance = 0;
  std::istringstream(line) >> file >> expected >> tolerance;
  const bool zipped = file.ends_with(".gz");
  return {zipped ? ChangeFileExt(file, "") : file,
          zipped ? "" : Folder + file,
          zipped ? Unzipped(Folder + file) : ReadFile(Folder + file),
          expected == "refuse" ? "" : Folder + expected.substr(0, expected.find('|')),
          expected.ends_with("refuse"),
          tolerance};
}

// A chunk has 4 bytes of length, 4 of type, its data and 4 of checksum, and the first one follows
// 8 bytes of signature. The new chunk is as long as the old, which keeps `at` valid. One that
// claims more than is left ends the work.
void MendChecksums(std::string& png) {
  for (std::size_t at = 8; at + 12 <= png.size();) {
    std::size_t length = 0;
    for (std::size_t i = 0; i < 4; ++i) length = length << 8 | static_cast<std::uint8_t>(png[at + i]);
    if (at + 12 + length > png.size()) return;
    png.replace(at, 12 + length, PNGChunk(png.substr(at + 4, 4), png.substr(at + 8, length)));
    at += 12 + length;
  }
}

// Sizes and counts stand near the beginning, in a TIFF often near the end.
std::size_t SomePlace(std::size_t size, std::mt19937& random) {
  // `size` must not be 0, or `random() % reach` would divide by it. One place in four is counted
  // from the end: 5 of 100 bytes becomes 94.
  const std::size_t reaches[] = {32, 128, 1024, size};
  const std::size_t reach = std::min(reaches[random() % 4], size), at = random() % reach;
  return random() % 4 ? at : size - 1 - at;
}

}  // namespace

const std::vector<TPictureSample>& PictureSamples() {
  static const std::vector<TPictureSample> all = [] {
    std::vector<TPictureSample> samples;
    std::istringstream list(ReadFile(Folder + "samples.tsv"));
    for (std::string line; std::getline(list, line);)
      if (!line.empty() && line[0] != '#') samples.push_back(SampleOf(line));
    return samples;
  }();
  return all;
}

const std::string& SampleBytes(std::string_view name) {
  for (const TPictureSample& sample : PictureSamples())
    if (sample.Name == name) return sample.Bytes;
  throw std::logic_error("No sample " + std::string(name));
}

std::unique_ptr<TBitmap> ReadPicture(const std::string& name, std::string bytes) {
  std::unique_ptr<TBitmap> picture(static_cast<TBitmap*>(FindGraphicClass(name)->Create().release()));
  TMemoryStream stream(std::move(bytes));
  picture->LoadFromStream(stream);
  return picture;
}

std::string Damaged(std::string file, std::uint32_t seed) {
  std::mt19937 random(seed);
  // The numbers come straight from the generator, whose sequence the C++ standard fixes; its
  // distributions may differ between libraries. A cut at 0 can empty the file, which ends the loop
  // early.
  for (auto changes = 1 + random() % 4; changes > 0 && !file.empty(); --changes) {
    const std::size_t at = SomePlace(file.size(), random),
                      some = std::min<std::size_t>(1 + random() % 4, file.size() - at);
    switch (random() % 12) {
      case 0: file.resize(at); break;
      case 1: file.erase(at, some); break;
      case 2: file.insert(at, file.substr(SomePlace(file.size(), random), some)); break;
      case 3:
      case 4: file.replace(at, some, some, "\x00\xFF\x7F\x80"[random() % 4]); break;
      case 5:
      case 6: file[at] = static_cast<char>(file[at] ^ 1 << random() % 8); break;
      case 7:
      case 8: file[at] = static_cast<char>(random() % 17); break;
      default: file[at] = static_cast<char>(random());
    }
  }
  // One PNG in eight keeps the checksums as they are, so that their check is tried too.
  if (file.starts_with("\x89PNG") && random() % 8) MendChecksums(file);
  return file;
}

bool SurvivesDamage(const TPictureSample& sample, std::uint32_t seed) {
  const std::string file = Damaged(sample.Bytes, seed);
  std::unique_ptr<TBitmap> picture;
  try {
    picture = ReadPicture(sample.Name, file);
  } catch (const Exception&) {
    return false;
  }
  const std::size_t memory =
      picture->Empty() ? 0 : picture->ScanLine(0).size() * static_cast<std::size_t>(picture->Height());
  // A file of 1000 bytes may take 8388608 + 6000000 bytes.
  if (memory > (8 << 20) + 6000 * file.size())
    throw std::logic_error(sample.Name + " with seed " + std::to_string(seed) + " takes " + std::to_string(memory) +
                           " bytes");
  return true;
}

std::string PNGChunk(std::string_view type, std::string_view data) {
  const std::string body = std::string(type) + std::string(data);
  // The checksum covers the type and the data but not the length.
  const auto check = crc32_z(0, reinterpret_cast<const Bytef*>(body.data()), body.size());
  return HighFirst(static_cast<std::uint32_t>(data.size()), 4) + body + HighFirst(static_cast<std::uint32_t>(check), 4);
}

std::string Deflated(std::string_view bytes) {
  // `size` goes in as the room there is and comes out as the bytes used, hence the cut at the end.
  uLongf size = compressBound(bytes.size());
  std::string packed(size, '\0');
  compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
  return packed.substr(0, size);
}

std::string HighFirst(std::uint32_t value, int size) {
  const std::string bytes = LowFirst(value, size);
  return {bytes.rbegin(), bytes.rend()};
}
