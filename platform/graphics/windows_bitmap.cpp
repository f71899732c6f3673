#include "platform/graphics/windows_bitmap.h"

#include <algorithm>

namespace {

constexpr std::uint64_t FileHeader = 14, CoreHeader = 12, InfoHeader = 40;  // sizes
constexpr std::uint64_t IconHeader = 6, IconEntry = 16;

// Behind the header, the masks of the colours and the palette.
std::uint64_t StartOfPixels(std::string_view bare) {
  constexpr int with_masks = 3;
  const std::uint64_t header = LowFirstAt(bare, 0, 4), bits = BitsOfBareBitmap(bare);
  std::uint64_t colors = header == CoreHeader ? 0 : LowFirstAt(bare, 32, 4);
  if (!colors && bits <= 8) colors = std::uint64_t{1} << bits;
  const std::uint64_t masks = header == InfoHeader && LowFirstAt(bare, 16, 4) == with_masks ? 12 : 0;
  return header + masks + colors * (header == CoreHeader ? 3 : 4);
}

// An icon of 32 bits whose fourth bytes nobody filled has its shape in the mask that follows them, where the desktop's
// library does not look for it.
void FillUnusedAlpha(std::string& bare) {
  constexpr std::uint64_t largest = 256;
  const std::uint64_t width = LowFirstAt(bare, 4, 4), height = LowFirstAt(bare, 8, 4) / 2;  // it counts the mask's rows
  if (BitsOfBareBitmap(bare) != 32 || width > largest || height > largest) return;
  const std::uint64_t pixels = StartOfPixels(bare), mask = pixels + 4 * width * height,
                      mask_row = (width + 31) / 32 * 4;
  if (mask > bare.size()) return;
  for (std::uint64_t at = pixels + 3; at < mask; at += 4)
    if (bare[at] != 0) return;
  for (std::uint64_t y = 0; y < height; ++y)
    for (std::uint64_t x = 0; x < width; ++x)
      if (!(LowFirstAt(bare, mask + y * mask_row + x / 8, 1) & 0x80 >> x % 8))
        bare[pixels + 4 * (y * width + x) + 3] = '\xFF';
}

}  // namespace

std::uint64_t LowFirstAt(std::string_view bytes, std::uint64_t at, int size) {
  std::uint64_t number = 0;
  for (int i = size - 1; i >= 0 && at + size <= bytes.size(); --i)
    number = number << 8 | static_cast<unsigned char>(bytes[at + i]);
  return number;
}

std::string LowFirst(std::uint64_t number, int size) {
  std::string bytes;
  for (; size > 0; --size, number >>= 8) bytes += static_cast<char>(number);
  return bytes;
}

bool IsBareBitmap(std::string_view bytes) {
  constexpr std::uint64_t headers[] = {CoreHeader, InfoHeader, 52, 56, 64, 108, 124};
  return std::ranges::count(headers, LowFirstAt(bytes, 0, 4)) > 0;
}

std::uint64_t BitsOfBareBitmap(std::string_view bare) {
  return LowFirstAt(bare, LowFirstAt(bare, 0, 4) == CoreHeader ? 10 : 14, 2);
}

std::string BitmapFile(std::string_view bare) {
  std::string file = "BM" + LowFirst(FileHeader + bare.size(), 4) + LowFirst(0, 4);
  return file.append(LowFirst(FileHeader + StartOfPixels(bare), 4)).append(bare);
}

std::string BestOfIcon(std::string_view file) {
  std::string_view best_entry, best;
  std::pair<std::uint64_t, std::uint64_t> best_rank;
  const std::uint64_t end = std::min<std::uint64_t>(IconHeader + LowFirstAt(file, 4, 2) * IconEntry, file.size());
  for (std::uint64_t at = IconHeader; at + IconEntry <= end; at += IconEntry) {
    const std::string_view entry = file.substr(at, IconEntry);
    const std::string_view picture = file.substr(std::min<std::uint64_t>(LowFirstAt(entry, 12, 4), file.size()));
    const std::uint64_t width = entry[0] ? LowFirstAt(entry, 0, 1) : 256;
    const std::pair rank(width, IsBareBitmap(picture) ? BitsOfBareBitmap(picture) : 32);
    if (!picture.empty() && rank > best_rank) best_entry = entry, best = picture, best_rank = rank;
  }
  std::string picture(best);
  if (!IsBareBitmap(picture)) return picture.starts_with("\x89PNG") ? picture : std::string();
  FillUnusedAlpha(picture);
  // Some programs count the mask's rows in the directory too; the picture itself always does.
  std::string size;
  if (LowFirstAt(picture, 0, 4) != CoreHeader)
    size = {static_cast<char>(LowFirstAt(picture, 4, 4)), static_cast<char>(LowFirstAt(picture, 8, 4) / 2)};
  std::string icon(file.substr(0, 4));
  return icon.append("\1\0", 2).append(size).append(best_entry.substr(size.size(), 12 - size.size())) +
         LowFirst(IconHeader + IconEntry, 4) + picture;
}
