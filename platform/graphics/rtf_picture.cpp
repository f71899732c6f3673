#include "platform/graphics/rtf_picture.h"

#include <algorithm>
#include <map>

#include "platform/graphics/rich_text.h"
#include "platform/graphics/rtf_tokens.h"

namespace {

constexpr int unknown_size = 32, largest_size = 20000;  // pixels

struct TPictureGroup {
  std::map<std::string_view, int> words;  // the picture's own, and those of an object around it
  std::string data;

  bool Has(std::string_view word) const { return words.contains(word); }
  std::int64_t Number(std::string_view word, int otherwise = 0) const {
    return Has(word) && words.at(word) > 0 ? words.at(word) : otherwise;
  }
};

void AppendHex(std::string_view digits, std::string& data, int& half) {
  for (char c : digits) {
    const int digit = HexDigit(c);
    if (digit < 0) continue;
    if (half >= 0) data += static_cast<char>(half * 16 + digit);
    half = half < 0 ? digit : -1;
  }
}

TPictureGroup ReadPictureGroup(std::string_view group, bool with_data) {
  TPictureGroup picture;
  TRtfLexer lexer(group);
  TRtfToken token;
  while ((token = lexer.Next()).Kind != TRtfToken::End && !token.Is("pict"))
    if (token.Kind == TRtfToken::Word && token.Text.starts_with("obj")) picture.words[token.Text] = token.Number;
  int half = -1;
  while ((token = lexer.Next()).Kind != TRtfToken::End && token.Kind != TRtfToken::Close) {
    if (token.Kind == TRtfToken::Open) lexer.SkipGroup();
    if (token.Kind == TRtfToken::Word) picture.words[token.Text] = token.Number;
    const bool data = token.Kind == TRtfToken::Binary || (token.Kind == TRtfToken::Plain && token.Text.size() > 8);
    if (data && !with_data) break;
    if (token.Kind == TRtfToken::Binary) picture.data += token.Text;
    if (token.Kind == TRtfToken::Plain) AppendHex(token.Text, picture.data, half);
  }
  return picture;
}

// Little-endian; 0 behind the end.
std::uint64_t NumberAt(std::string_view bytes, std::uint64_t at, int size) {
  std::uint64_t number = 0;
  for (int i = size - 1; i >= 0 && at + size <= bytes.size(); --i)
    number = number << 8 | static_cast<unsigned char>(bytes[at + i]);
  return number;
}

std::string_view Piece(std::string_view bytes, std::uint64_t at, std::uint64_t size = std::string_view::npos) {
  return bytes.substr(std::min<std::uint64_t>(at, bytes.size()), size);
}

// A bitmap as it stands in memory, with the 14 bytes before it that make it a file.
std::string BitmapFile(std::string_view dib) {
  constexpr int file_header = 14, core_header = 12, info_header = 40, with_masks = 3;
  const std::uint64_t header = NumberAt(dib, 0, 4), bits = NumberAt(dib, header == core_header ? 10 : 14, 2);
  std::uint64_t colors = header == core_header ? 0 : NumberAt(dib, 32, 4);
  if (!colors && bits <= 8) colors = std::uint64_t{1} << bits;
  const std::uint64_t masks = header == info_header && NumberAt(dib, 16, 4) == with_masks ? 12 : 0;
  const std::uint64_t pixels = file_header + header + masks + colors * (header == core_header ? 3 : 4);
  std::string file = "BM";
  for (std::uint64_t number : {std::uint64_t{dib.size() + file_header}, std::uint64_t{0}, pixels})
    for (int i = 0; i < 4; ++i) file += static_cast<char>(number >> 8 * i);
  return file += dib;
}

std::string BitmapInMetafile(std::string_view bytes) {
  static constexpr std::pair<std::uint64_t, int> parameters_before[] = {{0x0F43, 22}, {0x0B41, 20}, {0x0940, 16}};
  const bool placeable = NumberAt(bytes, 0, 4) == 0x9AC6CDD7;
  for (std::uint64_t at = placeable ? 40 : 18, size; (size = 2 * NumberAt(bytes, at, 4)) >= 6; at += size)
    for (const auto& [function, parameters] : parameters_before)
      if (NumberAt(bytes, at + 4, 2) == function && size > 64)
        return BitmapFile(Piece(Piece(bytes, at, size), 6 + parameters));
  return {};
}

std::string BitmapInEnhancedMetafile(std::string_view bytes) {
  constexpr int stretch_bits = 81;
  for (std::uint64_t at = 0, size; (size = NumberAt(bytes, at + 4, 4)) >= 8; at += size) {
    if (NumberAt(bytes, at, 4) != stretch_bits) continue;
    const std::string_view record = Piece(bytes, at, size);
    auto part = [&](int field) { return Piece(record, NumberAt(record, field, 4), NumberAt(record, field + 4, 4)); };
    return BitmapFile(std::string(part(48)).append(part(56)));
  }
  return {};
}

TBitmap Decode(const char* extension, std::string bytes) {
  const TGraphicClass* reader = FindGraphicClass(extension);
  TBitmap bitmap;
  if (!reader || bytes.empty()) return bitmap;
  try {
    const auto graphic = reader->Create();
    TMemoryStream stream(std::move(bytes));
    graphic->LoadFromStream(stream);
    bitmap.Assign(*graphic);
  } catch (const std::exception&) {
    // The text around it is worth showing without it.
  }
  return bitmap;
}

}  // namespace

TBitmap RtfPicture(std::string_view group) {
  const TPictureGroup picture = ReadPictureGroup(group, true);
  if (picture.Has("pngblip")) return Decode("png", picture.data);
  if (picture.Has("jpegblip")) return Decode("jpg", picture.data);
  if (picture.Has("dibitmap")) return Decode("bmp", BitmapFile(picture.data));
  const bool enhanced = picture.Has("emfblip");
  if (!enhanced && !picture.Has("wmetafile")) return {};
  if (TBitmap played = Decode(enhanced ? "emf" : "wmf", picture.data); !played.Empty()) return played;
  return Decode("bmp", enhanced ? BitmapInEnhancedMetafile(picture.data) : BitmapInMetafile(picture.data));
}

TSize RtfPictureSize(std::string_view group) {
  const TPictureGroup picture = ReadPictureGroup(group, false);
  const bool metafile = picture.Has("wmetafile") || picture.Has("emfblip");  // measures in hundredths of a millimetre
  auto extent = [&](const char* goal, const char* own, const char* object, const char* scale) {
    const std::int64_t natural = metafile ? picture.Number(own) * 1440 / 2540 : picture.Number(own) * kTwipsPerPixel;
    std::int64_t twips = picture.Number(goal) ? picture.Number(goal) : natural ? natural : picture.Number(object);
    if (!twips) return 0;
    twips = twips * std::min<std::int64_t>(picture.Number(scale, 100), 100'000) / 100;
    return static_cast<int>(std::clamp<std::int64_t>((twips + kTwipsPerPixel / 2) / kTwipsPerPixel, 1, largest_size));
  };
  const TSize size{extent("picwgoal", "picw", "objw", "picscalex"), extent("pichgoal", "pich", "objh", "picscaley")};
  if (size.Width && size.Height) return size;
  const TBitmap bitmap = RtfPicture(group);
  if (bitmap.Empty()) return {unknown_size, unknown_size};
  return {std::min(bitmap.Width(), largest_size), std::min(bitmap.Height(), largest_size)};
}
