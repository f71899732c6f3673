#include "controls/themed/styles/resource_module.h"

#include <cstring>

#include "controls/themed/base/stream_tools.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

namespace {

constexpr std::uint32_t Indirect = 0x80000000;  // of a name: it is a text. Of a target: it is another directory
constexpr int LongestSide = 16384;

std::string_view Piece(std::string_view bytes, std::size_t at, std::size_t size) {
  if (at > bytes.size() || size > bytes.size() - at) throw EReadError("The module is damaged");
  return bytes.substr(at, size);
}

template <class T = std::uint32_t>
T NumberAt(std::string_view bytes, std::size_t at) {
  T value;
  return std::memcpy(&value, Piece(bytes, at, sizeof value).data(), sizeof value), value;
}

// --- Directories -----------------------------------------------------------------------------------------------------

bool IsNamed(std::string_view tree, std::uint32_t entry_name, std::string_view name) {
  if (!(entry_name & Indirect)) return name == "#" + IntToStr(entry_name);
  const std::size_t at = entry_name & ~Indirect;
  if (NumberAt<std::uint16_t>(tree, at) != name.size()) return false;
  const std::optional<std::string> narrow = ToNarrow(themed::WideOfBytes(Piece(tree, at + 2, 2 * name.size())));
  return narrow && SameText(*narrow, name);
}

// What the entry of that name points to, or without a name the first entry.
std::optional<std::uint32_t> TargetIn(std::string_view tree, std::size_t directory,
                                      std::optional<std::string_view> name) {
  const int count = NumberAt<std::uint16_t>(tree, directory + 12) + NumberAt<std::uint16_t>(tree, directory + 14);
  for (std::size_t entry = directory + 16, end = entry + 8 * static_cast<std::size_t>(count); entry < end; entry += 8)
    if (!name || IsNamed(tree, NumberAt(tree, entry), *name)) return NumberAt(tree, entry + 4);
  return {};
}

// --- Bitmaps ---------------------------------------------------------------------------------------------------------

struct TBitmapHead {
  std::int64_t Width, Height;
  bool TopDown;
  int Bits;
  std::uint32_t Compression;
  std::size_t PixelsAt;
};

TBitmapHead HeadOf(std::string_view bitmap) {
  const std::size_t size = NumberAt(bitmap, 0);
  if (size == 12) {  // the oldest form, with 3 bytes a colour
    const int bits = NumberAt<std::uint16_t>(bitmap, 10);
    return {NumberAt<std::uint16_t>(bitmap, 4), NumberAt<std::uint16_t>(bitmap, 6), false, bits, 0,
            size + (bits <= 8 ? 3u << bits : 0)};
  }
  if (size < 40) throw EReadError("The head of the bitmap is too short");
  const std::int64_t height = NumberAt<std::int32_t>(bitmap, 8);
  const int bits = NumberAt<std::uint16_t>(bitmap, 14);
  const std::uint32_t compression = NumberAt(bitmap, 16), used = NumberAt(bitmap, 32);
  const std::size_t colors = used ? used : bits <= 8 ? 1u << bits : 0, masks = compression == 3 && size == 40 ? 3 : 0;
  return {NumberAt<std::int32_t>(bitmap, 4), std::abs(height), height < 0, bits, compression,
          size + 4 * (colors + masks)};
}

// Readers of bitmap files take the fourth byte of this form for unused; a style keeps its soft edges in it.
TBitmap WithFourthBytes(const TBitmapHead& head, std::string_view pixels) {
  TBitmap bitmap(static_cast<int>(head.Width), static_cast<int>(head.Height));
  bitmap.SetHasAlpha(true);
  bool any_opacity = false;
  for (int y = 0; y < bitmap.Height(); ++y) {
    const std::span<std::uint8_t> row = bitmap.ScanLine(head.TopDown ? y : bitmap.Height() - 1 - y);
    std::memcpy(row.data(), pixels.data() + static_cast<std::size_t>(y) * row.size(), row.size());
    for (std::size_t i = 3; i < row.size(); i += 4) any_opacity |= row[i] != 0;
  }
  bitmap.SetHasAlpha(any_opacity);
  return bitmap;
}

TBitmap Decode(const TBitmapHead& head, std::string_view resource) {
  const bool packed = head.Compression == 1 || head.Compression == 2;
  const auto size = static_cast<std::size_t>(packed ? 0 : (head.Width * head.Bits + 31) / 32 * 4 * head.Height);
  const std::string_view pixels = Piece(resource, head.PixelsAt, size);
  if (head.Bits == 32 && head.Compression == 0) return WithFourthBytes(head, pixels);

  constexpr std::size_t file_head = 14;  // all that a resource lacks of a file
  TMemoryStream file;
  file.WriteAll("BM");
  for (const std::size_t number : {file_head + resource.size(), std::size_t{0}, file_head + head.PixelsAt})
    file.WriteValue(static_cast<std::uint32_t>(number));
  file.WriteAll(resource);
  file.SetPosition(0);
  TBitmap bitmap;
  bitmap.LoadFromStream(file);
  bitmap.SetPixelFormat(pf32bit);
  return bitmap;
}

}  // namespace

std::optional<TResourceModule> TResourceModule::Open(const std::string& file_name) {
  try {
    return FileExists(file_name) ? FromBytes(ReadFile(file_name)) : std::nullopt;
  } catch (const EFileError&) {
    return {};
  }
}

std::optional<TResourceModule> TResourceModule::FromBytes(std::string bytes) {
  TResourceModule module;
  module.bytes_ = std::move(bytes);
  try {
    module.ReadHeaders();
  } catch (const EReadError&) {
    return {};
  }
  return module;
}

void TResourceModule::ReadHeaders() {
  constexpr std::uint16_t with_32_bits = 0x10B, with_64_bits = 0x20B;
  const std::size_t head = NumberAt(bytes_, 0x3C), more = head + 24;
  const std::size_t more_size = NumberAt<std::uint16_t>(bytes_, head + 20);
  const std::string_view optional = Piece(bytes_, more, more_size);
  const auto kind = NumberAt<std::uint16_t>(optional, 0);
  if (!bytes_.starts_with("MZ") || NumberAt(bytes_, head) != 0x4550 || (kind != with_32_bits && kind != with_64_bits))
    throw EReadError("This is no module");

  const std::size_t tables = kind == with_32_bits ? 96 : 112;
  if (NumberAt(optional, tables - 4) > 2) directory_ = NumberAt(optional, tables + 2 * 8);
  for (std::size_t i = 0, count = NumberAt<std::uint16_t>(bytes_, head + 6); i < count; ++i) {
    const std::string_view section = Piece(bytes_, more + more_size + 40 * i, 40);
    sections_.push_back({NumberAt(section, 12), NumberAt(section, 16), NumberAt(section, 20)});
  }
}

std::string_view TResourceModule::BytesFrom(std::uint32_t address) const {
  for (const TSection& section : sections_) {
    if (address < section.Address || address - section.Address >= section.Size) continue;
    const std::uint32_t inside = address - section.Address;
    const std::size_t start = std::size_t{section.Offset} + inside;
    if (start <= bytes_.size()) return std::string_view(bytes_).substr(start, section.Size - inside);
  }
  return {};
}

std::optional<std::string_view> TResourceModule::FindResource(std::string_view type, std::string_view name) const {
  if (directory_ == 0) return {};
  const std::string_view tree = BytesFrom(directory_);
  try {
    std::optional<std::uint32_t> target = Indirect;
    for (const auto level : {std::optional(type), std::optional(name), std::optional<std::string_view>()}) {
      if (!target || !(*target & Indirect)) return {};
      target = TargetIn(tree, *target & ~Indirect, level);
    }
    if (!target || *target & Indirect) return {};
    return Piece(BytesFrom(NumberAt(tree, *target)), 0, NumberAt(tree, *target + 4));
  } catch (const EReadError&) {
    return {};
  }
}

std::string_view TResourceModule::LoadResource(std::string_view type, std::string_view name) const {
  const std::optional<std::string_view> bytes = FindResource(type, name);
  if (!bytes) throw EResNotFound(Format("Resource %s not found", name));
  return *bytes;
}

TBitmap TResourceModule::LoadBitmap(const std::string& name) {
  if (const auto known = bitmaps_.find(name); known != bitmaps_.end()) return known->second;
  const std::string_view resource = LoadResource("#2", name);
  try {
    const TBitmapHead head = HeadOf(resource);
    if (std::min(head.Width, head.Height) < 1 || std::max(head.Width, head.Height) > LongestSide ||
        head.Width * head.Height > pixels_left_)
      throw EReadError("The size of the bitmap is impossible");
    const TBitmap& bitmap = bitmaps_.emplace(name, Decode(head, resource)).first->second;
    pixels_left_ -= head.Width * head.Height;
    return bitmap;
  } catch (const EReadError& error) {
    throw EInvalidGraphic(error.Message());
  }
}
