#include "platform/graphics/rich_characters.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/ucnv.h>
#include <unicode/unistr.h>

#include <map>

#include "platform/core/text.h"

namespace {

constexpr char16_t Joiner = 0x200D;
constexpr std::size_t LongestCluster = 32;

// Either half of a pair gives the whole character.
UChar32 CodeAt(std::u16string_view text, std::size_t at) {
  if (at > 0 && IsLowSurrogate(text[at]) && IsHighSurrogate(text[at - 1])) --at;
  const bool pair = IsHighSurrogate(text[at]) && at + 1 < text.size() && IsLowSurrogate(text[at + 1]);
  return pair ? U16_GET_SUPPLEMENTARY(text[at], text[at + 1]) : text[at];
}

bool Extends(UChar32 c) {
  if (c < 0x300) return false;
  const int kind = u_getIntPropertyValue(c, UCHAR_GRAPHEME_CLUSTER_BREAK);
  return kind == U_GCB_EXTEND || kind == U_GCB_ZWJ || kind == U_GCB_SPACING_MARK || kind == U_GCB_V || kind == U_GCB_T;
}

bool IsFlagLetter(UChar32 c) { return c >= 0x1F1E6 && c <= 0x1F1FF; }

bool IsClusterEdge(std::u16string_view text, std::size_t at) {
  if (at == 0 || at >= text.size() || text[at] < 0x300) return true;
  const char16_t before = text[at - 1];
  if (IsLowSurrogate(text[at]) && IsHighSurrogate(before)) return false;
  if (before < ' ' || before == 0x2028 || before == 0xFFFC) return true;
  const UChar32 code = CodeAt(text, at);
  if (Extends(code) || (before == Joiner && u_hasBinaryProperty(code, UCHAR_EXTENDED_PICTOGRAPHIC))) return false;
  if (!IsFlagLetter(code)) return true;
  std::size_t letters = 0;  // two make a flag
  while (letters < 64 && at >= 2 * letters + 2 && IsFlagLetter(CodeAt(text, at - 2 * letters - 1))) ++letters;
  return letters % 2 == 0;
}

bool IsWordCode(UChar32 c) { return u_isalnum(c) || c == '_' || c == 0xAD || (U_GET_GC_MASK(c) & U_GC_M_MASK); }

UConverter* ConverterOf(int code_page) {
  static thread_local std::map<int, icu::LocalUConverterPointer> converters;
  if (code_page == 1252 || code_page <= 0 || code_page > 65001 || code_page == 1200 || code_page == 1201)
    return nullptr;
  auto [entry, fresh] = converters.try_emplace(code_page);
  for (const char* family : {"windows-", "cp"}) {
    if (!fresh || entry->second.isValid()) break;
    UErrorCode error = U_ZERO_ERROR;
    entry->second.adoptInstead(ucnv_open((family + std::to_string(code_page)).c_str(), &error));
  }
  return entry->second.getAlias();
}

}  // namespace

void MendSurrogates(std::u16string& text) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] < 0xD800 || text[i] >= 0xE000) continue;
    if (IsHighSurrogate(text[i]) && IsLowSurrogate(text[i + 1]))
      ++i;
    else
      text[i] = 0xFFFD;
  }
}

std::size_t ClusterEnd(std::u16string_view text, std::size_t position) {
  if (position >= text.size()) return text.size();
  std::size_t at = position + 1;
  while (!IsClusterEdge(text, at) && (at - position < LongestCluster || IsLowSurrogate(text[at]))) ++at;
  return at;
}

std::size_t ClusterStart(std::u16string_view text, std::size_t position) {
  if (position == 0) return 0;
  std::size_t at = position - 1;
  while (!IsClusterEdge(text, at) && (position - at < LongestCluster || IsLowSurrogate(text[at]))) --at;
  return at;
}

TCharacterKind KindAt(std::u16string_view text, std::size_t position) {
  if (position >= text.size() || text[position] == '\n' || text[position] == 0x2028) return ckBreak;
  const UChar32 code = CodeAt(text, position);
  if (u_isUWhiteSpace(code)) return ckBlank;
  if (code >= 0xFE00 && code <= 0xFE0F) return ckSign;  // chooses the looks of an emoji
  if (IsWordCode(code)) return ckWord;
  const bool apostrophe = (code == '\'' || code == 0x2019) && position > 0 && position + 1 < text.size();
  return apostrophe && IsWordCode(CodeAt(text, position - 1)) && IsWordCode(CodeAt(text, position + 1)) ? ckWord
                                                                                                        : ckSign;
}

char16_t FoldCase(char16_t c) { return static_cast<char16_t>(u_foldCase(c, U_FOLD_CASE_DEFAULT)); }
bool JoinsPrevious(char16_t c) { return Extends(c); }

bool NeedsShaping(char16_t c) {
  return (c >= 0x590 && c < 0x1C80) || (c >= 0xA800 && c < 0xAC00) || (c >= 0xD800 && c < 0xE000) ||
         (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF) || Extends(c) ||
         (c >= 0x2300 && u_hasBinaryProperty(c, UCHAR_EMOJI));
}

bool HasEmoji(std::u16string_view text) {
  for (std::size_t at = 0; at < text.size(); ++at)
    if (text[at] >= 0x2300 && (text[at] == 0xFE0F || u_hasBinaryProperty(CodeAt(text, at), UCHAR_EMOJI))) return true;
  return false;
}

bool IsRightToLeftLetter(char16_t c) {
  if (c < 0x590) return false;
  const UCharDirection direction = u_charDirection(c);
  return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

bool IsNeutral(char16_t c) {
  const UCharDirection direction = u_charDirection(c);
  return c != 0xFFFC && (direction == U_WHITE_SPACE_NEUTRAL || direction == U_OTHER_NEUTRAL ||
                         direction == U_COMMON_NUMBER_SEPARATOR || direction == U_EUROPEAN_NUMBER_SEPARATOR ||
                         direction == U_DIR_NON_SPACING_MARK || direction == U_BOUNDARY_NEUTRAL);
}

bool IsIdeograph(char16_t c) { return c >= 0x2E80 && u_getIntPropertyValue(c, UCHAR_LINE_BREAK) == U_LB_IDEOGRAPHIC; }

std::u16string Simplified(std::u16string_view text) {
  UErrorCode error = U_ZERO_ERROR;
  const icu::UnicodeString given(text.data(), static_cast<int>(text.size()));
  const icu::UnicodeString joined = icu::Normalizer2::getNFCInstance(error)->normalize(given, error);
  std::u16string simple(joined.getBuffer(), static_cast<std::size_t>(joined.length()));
  const auto blank = [](char16_t c) { return (c >= 0x2000 && c <= 0x200A) || c == 0x202F || c == 0x3000; };
  std::ranges::replace_if(simple, blank, u' ');
  return simple;
}

std::u16string FromCodePage(std::string_view bytes, int code_page) {
  UConverter* converter = ConverterOf(code_page);
  if (!converter) return ToWide(bytes);
  std::u16string text(2 * bytes.size(), u'\0');
  UErrorCode error = U_ZERO_ERROR;
  const int length = ucnv_toUChars(converter, text.data(), static_cast<int>(text.size()), bytes.data(),
                                   static_cast<int>(bytes.size()), &error);
  if (U_FAILURE(error)) return ToWide(bytes);
  text.resize(static_cast<std::size_t>(length));
  return text;
}

std::string WideToUtf8(std::u16string_view text) {
  std::string utf8;
  return icu::UnicodeString(text.data(), static_cast<int>(text.size())).toUTF8String(utf8);
}

std::u16string Utf8ToWide(std::string_view text) {
  const auto wide = icu::UnicodeString::fromUTF8({text.data(), static_cast<int>(text.size())});
  return {wide.getBuffer(), static_cast<std::size_t>(wide.length())};
}
