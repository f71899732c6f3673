#include "platform/graphics/rtf_tables.h"

#include <algorithm>

#include "platform/core/text.h"
#include "platform/graphics/rich_characters.h"

namespace {

constexpr std::size_t LongestFace = 64;

int CodePageOfCharset(int charset) {
  static constexpr std::pair<int, int> pages[] = {{0, 1252},   {2, 1252},   {77, 10000}, {128, 932},  {129, 949},
                                                  {130, 1361}, {134, 936},  {136, 950},  {161, 1253}, {162, 1254},
                                                  {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251},
                                                  {222, 874},  {238, 1250}, {254, 437},  {255, 850}};
  for (const auto& [one, page] : pages)
    if (one == charset) return page;
  return 0;
}

// One entry of the font table while it is read.
class TFontReader {
 public:
  TFontReader(std::map<int, TRtfTables::TFontEntry>& fonts, int code_page) : fonts_(fonts), code_page_(code_page) {}

  void Take(const TRtfToken& token, std::size_t depth) {
    if (aside_depth_) return TakeAside(token, depth);
    if (token.Kind == TRtfToken::Word) return TakeWord(token, depth);
    if (token.Kind == TRtfToken::Close && depth < depth_) return Finish();
    if (token.Kind == TRtfToken::Byte) Add(static_cast<char>(token.Number));
    if (token.Kind != TRtfToken::Plain) return;
    for (char c : token.Text) c == ';' ? Finish() : Add(c);
  }

  void Finish() {
    if (!std::exchange(open_, false)) return;
    Decode();
    if (!true_name_.empty()) name_ = ToWide(true_name_);
    std::erase_if(name_, IsControlCharacter);
    const std::string name = ToNarrow(name_).value_or("");  // one in another script means nothing to our fonts
    font_.Face = Trim(std::string_view(name).substr(0, LongestFace));
    fonts_[number_] = font_;
  }

 private:
  void TakeWord(const TRtfToken& token, std::size_t depth) {
    if (token.Is("f")) {
      Finish();
      font_ = {}, name_.clear(), bytes_.clear(), true_name_.clear();
      open_ = true, number_ = token.Number, depth_ = depth, skip_ = 0;
    } else if (token.Is("*") || token.Is("panose") || token.Is("falt")) {
      aside_depth_ = depth, is_true_name_ = false;
    } else if (token.Is("fcharset")) {
      font_.Charset = std::clamp(token.Number, 0, 255), font_.CodePage = CodePageOfCharset(font_.Charset);
    } else if (token.Is("cpg")) {
      font_.CodePage = token.Number;
    } else if (token.Is("fprq")) {
      font_.Pitch = std::clamp(token.Number, 0, 2);
    } else if (token.Is("u")) {
      Decode();
      name_ += static_cast<char16_t>(token.Number), skip_ = 1;
    }
  }

  // A group inside an entry. Only \fname counts: "Arial" for "Arial CE".
  void TakeAside(const TRtfToken& token, std::size_t depth) {
    if (depth < aside_depth_) aside_depth_ = 0;
    if (token.Is("fname")) is_true_name_ = true;
    if (token.Kind == TRtfToken::Plain && is_true_name_) true_name_ += token.Text.substr(0, token.Text.find(';'));
  }

  void Add(char byte) {
    if (skip_)
      --skip_;
    else if (static_cast<unsigned char>(byte) >= ' ')
      bytes_ += byte;
  }

  void Decode() { name_ += FromCodePage(std::exchange(bytes_, {}), font_.CodePage ? font_.CodePage : code_page_); }

  std::map<int, TRtfTables::TFontEntry>& fonts_;
  TRtfTables::TFontEntry font_;
  std::u16string name_;
  std::string bytes_, true_name_;
  std::size_t depth_ = 0, aside_depth_ = 0;
  int code_page_, number_ = 0, skip_ = 0;
  bool open_ = false, is_true_name_ = false;
};

}  // namespace

void TRtfTables::ReadFonts(TRtfLexer& lexer, int code_page) {
  TFontReader reader(fonts_, code_page);
  lexer.ReadGroup([&](const TRtfToken& token, std::size_t depth) { reader.Take(token, depth); });
  reader.Finish();
}

void TRtfTables::ReadColors(TRtfLexer& lexer) {
  colors_.clear();
  int red = 0, green = 0, blue = 0;
  bool given = false;
  lexer.ReadGroup([&](const TRtfToken& token, std::size_t) {
    if (int* part = token.Is("red") ? &red : token.Is("green") ? &green : token.Is("blue") ? &blue : nullptr)
      *part = std::clamp(token.Number, 0, 255), given = true;
    if (token.Kind != TRtfToken::Plain) return;
    for (auto ends = std::ranges::count(token.Text, ';'); ends > 0; --ends) {
      colors_.push_back(std::exchange(given, false) ? RGB(red, green, blue) : clNone);
      red = green = blue = 0;
    }
  });
}

void TRtfTables::ReadLists(TRtfLexer& lexer) {
  constexpr int bullet_kind = 23;
  std::vector<bool> levels;
  int id = 0;
  lexer.ReadGroup([&](const TRtfToken& token, std::size_t depth) {
    if (token.Is("listlevel")) levels.push_back(false);
    if ((token.Is("levelnfc") || token.Is("levelnfcn")) && !levels.empty()) levels.back() = token.Number == bullet_kind;
    if (token.Is("listid")) id = token.Number;
    if (token.Kind == TRtfToken::Close && depth == 0 && !levels.empty()) lists_[id] = std::exchange(levels, {});
  });
}

void TRtfTables::ReadListOverrides(TRtfLexer& lexer) {
  int id = 0;
  lexer.ReadGroup([&](const TRtfToken& token, std::size_t) {
    if (token.Is("listid")) id = token.Number;
    if (token.Is("ls")) list_ids_[token.Number] = id;
  });
}

const TRtfTables::TFontEntry& TRtfTables::Font(int number) const {
  static const TFontEntry unknown;
  const auto found = fonts_.find(number);
  return found == fonts_.end() ? unknown : found->second;
}

TColor TRtfTables::Color(int number, TColor automatic) const {
  const bool known = number >= 0 && number < std::ssize(colors_) && colors_[number] != clNone;
  return known ? colors_[number] : automatic;
}

bool TRtfTables::IsBulletList(int number, int level) const {
  const auto id = list_ids_.find(number);
  const auto list = id == list_ids_.end() ? lists_.end() : lists_.find(id->second);
  return list != lists_.end() && level >= 0 && level < std::ssize(list->second) && list->second[level];
}
