#include "platform/graphics/rtf_picture.h"

#include <algorithm>
#include <map>

#include "platform/graphics/picture.h"
#include "platform/graphics/rich_text.h"
#include "platform/graphics/rtf_tokens.h"
#include "platform/graphics/windows_bitmap.h"

namespace {

constexpr int UnknownSize = 32, LargestSize = 20000;  // pixels

struct TPictureGroup {
  std::map<std::string_view, int> Words;  // the picture's own, and those of an object around it
  std::string Data;

  bool Has(std::string_view word) const { return Words.contains(word); }
  std::int64_t Number(std::string_view word, int otherwise = 0) const {
    return Has(word) && Words.at(word) > 0 ? Words.at(word) : otherwise;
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
    if (token.Kind == TRtfToken::Word && token.Text.starts_with("obj")) picture.Words[token.Text] = token.Number;
  int half = -1;
  while ((token = lexer.Next()).Kind != TRtfToken::End && token.Kind != TRtfToken::Close) {
    if (token.Kind == TRtfToken::Open) lexer.SkipGroup();
    if (token.Kind == TRtfToken::Word) picture.Words[token.Text] = token.Number;
    const bool data = token.Kind == TRtfToken::Binary || (token.Kind == TRtfToken::Plain && token.Text.size() > 8);
    if (data && !with_data) break;
    if (token.Kind == TRtfToken::Binary) picture.Data += token.Text;
    if (token.Kind == TRtfToken::Plain) AppendHex(token.Text, picture.Data, half);
  }
  return picture;
}

std::string_view Piece(std::string_view bytes, std::uint64_t at, std::uint64_t size = std::string_view::npos) {
  return bytes.substr(std::min<std::uint64_t>(at, bytes.size()), size);
}

std::string BitmapInMetafile(std::string_view bytes) {
  static constexpr std::pair<std::uint64_t, int> parameters_before[] = {{0x0F43, 22}, {0x0B41, 20}, {0x0940, 16}};
  const bool placeable = LowFirstAt(bytes, 0, 4) == 0x9AC6CDD7;
  for (std::uint64_t at = placeable ? 40 : 18, size; (size = 2 * LowFirstAt(bytes, at, 4)) >= 6; at += size)
    for (const auto& [function, parameters] : parameters_before)
      if (LowFirstAt(bytes, at + 4, 2) == function && size > 64)
        return BitmapFile(Piece(Piece(bytes, at, size), 6 + parameters));
  return {};
}

std::string BitmapInEnhancedMetafile(std::string_view bytes) {
  constexpr int stretch_bits = 81;
  for (std::uint64_t at = 0, size; (size = LowFirstAt(bytes, at + 4, 4)) >= 8; at += size) {
    if (LowFirstAt(bytes, at, 4) != stretch_bits) continue;
    const std::string_view record = Piece(bytes, at, size);
    auto part = [&](int field) {
      return Piece(record, LowFirstAt(record, field, 4), LowFirstAt(record, field + 4, 4));
    };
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
  if (picture.Has("pngblip")) return Decode("png", picture.Data);
  if (picture.Has("jpegblip")) return Decode("jpg", picture.Data);
  if (picture.Has("dibitmap")) return Decode("bmp", BitmapFile(picture.Data));
  const bool enhanced = picture.Has("emfblip");
  if (!enhanced && !picture.Has("wmetafile")) return {};
  if (TBitmap played = Decode(enhanced ? "emf" : "wmf", picture.Data); !played.Empty()) return played;
  return Decode("bmp", enhanced ? BitmapInEnhancedMetafile(picture.Data) : BitmapInMetafile(picture.Data));
}

TSize RtfPictureSize(std::string_view group) {
  const TPictureGroup picture = ReadPictureGroup(group, false);
  const bool metafile = picture.Has("wmetafile") || picture.Has("emfblip");  // measures in hundredths of a millimetre
  auto extent = [&](const char* goal, const char* own, const char* object, const char* scale) {
    const std::int64_t natural = metafile ? picture.Number(own) * 1440 / 2540 : picture.Number(own) * TwipsPerPixel;
    std::int64_t twips = picture.Number(goal) ? picture.Number(goal) : natural ? natural : picture.Number(object);
    if (!twips) return 0;
    twips = twips * std::min<std::int64_t>(picture.Number(scale, 100), 100'000) / 100;
    return static_cast<int>(std::clamp<std::int64_t>((twips + TwipsPerPixel / 2) / TwipsPerPixel, 1, LargestSize));
  };
  const TSize size{extent("picwgoal", "picw", "objw", "picscalex"), extent("pichgoal", "pich", "objh", "picscaley")};
  if (size.Width && size.Height) return size;
  const TBitmap bitmap = RtfPicture(group);
  if (bitmap.Empty()) return {UnknownSize, UnknownSize};
  return {std::min(bitmap.Width(), LargestSize), std::min(bitmap.Height(), LargestSize)};
}
