#include "controls/themed/controls/html_parser.h"

#include <charconv>
#include <map>
#include <set>

#include "controls/themed/base/string_tools.h"
#include "controls/themed/base/system_tools.h"
#include "controls/themed/base/text_line.h"
#include "platform/core/text.h"
#include "platform/graphics/rich_characters.h"

using namespace themed;

namespace {

constexpr std::size_t None = std::u16string_view::npos;

// The program keeps every font that it has used, with its measures, so one text must not ask for any number of them.
constexpr int LargestFont = 512;
constexpr std::size_t MostFonts = 64;

using TAttributes = std::map<std::string, TElFString>;

std::string Word(std::u16string_view text) { return LowerCase(NarrowForShow(text)); }

std::optional<int> Number(std::string_view text, int base = 10) {
  if (text.starts_with('+')) text.remove_prefix(1);
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
  return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

std::string TextOf(const TAttributes& attributes, const char* name) {
  const auto found = attributes.find(name);
  return found == attributes.end() ? "" : NarrowForShow(found->second);
}

int SizeOf(const TAttributes& attributes, const char* name, int otherwise) {
  return std::clamp(Number(TextOf(attributes, name)).value_or(otherwise), 0, LargestHTMLSize);
}

TColor ColorOf(const std::string& text, TColor otherwise) {
  if (text.starts_with('#')) {
    const auto value = text.size() == 7 ? Number(text.substr(1), 16) : std::nullopt;
    return value && *value >= 0 ? RGB(*value >> 16, *value >> 8 & 255, *value & 255) : otherwise;
  }
  if (!text.empty()) Quietly([&] { otherwise = StringToColor(text.starts_with("cl") ? text : "cl" + text); });
  return otherwise;
}

// 0 for an unknown one.
char32_t Entity(const std::string& name) {
  static const std::map<std::string, char16_t> known = {
      {"nbsp", ' '},  {"amp", '&'},  {"quot", '"'},  {"gt", '>'},    {"lt", '<'},      {"euro", 0x20AC},
      {"sect", 0xA7}, {"reg", 0xAE}, {"copy", 0xA9}, {"para", 0xB6}, {"trade", 0x2122}};
  if (name.starts_with('#')) {
    const int code = Number(name.substr(1)).value_or(' ');
    return code > 0 && code < 0x110000 && (code < 0xD800 || code > 0xDFFF) ? static_cast<char32_t>(code) : 0;
  }
  const auto found = known.find(name);
  return found == known.end() ? 0 : found->second;
}

void AddAttribute(TAttributes& attributes, std::u16string_view token) {
  const std::size_t sign = token.find(u'=');
  if (sign == None) return;
  std::u16string_view value = TrimWide(token.substr(sign + 1));
  if (value.starts_with(u'"') || value.starts_with(u'\'')) {
    const char16_t quote = value.front();
    value.remove_prefix(1);
    if (value.ends_with(quote)) value.remove_suffix(1);
  }
  attributes.emplace(Word(TrimWide(token.substr(0, sign))), value);
}

// Takes them off `rest`, with the closing ">". Nothing when that never comes.
std::optional<TAttributes> ReadAttributes(std::u16string_view& rest) {
  TAttributes attributes;
  char16_t quote = 0;
  for (std::size_t i = 0, start = 0; i < rest.size(); ++i) {
    if (quote || rest[i] == '"' || rest[i] == '\'') quote = !quote ? rest[i] : rest[i] == quote ? u'\0' : quote;
    if (quote || (rest[i] != ' ' && rest[i] != '>')) continue;
    AddAttribute(attributes, rest.substr(start, i - start));
    start = i + 1;
    if (rest[i] == '>') return rest.remove_prefix(start), attributes;
  }
  rest = {};
  return std::nullopt;
}

class THTMLParser {
 public:
  THTMLParser(const TElHTMLData& looks, std::optional<int> wrap_at,
              const std::function<TBitmap*(const TElFString&)>& picture)
      : looks_(looks), wrap_at_(wrap_at), picture_(picture) {
    format_.Style = looks.Style;
    format_.FontHeight = looks.FontHeight;
    format_.FontName = looks.FontName;
    format_.Color = looks.Color;
    format_.BgColor = looks.BgColor;
    AddBreak(hitPara);
  }

  std::vector<TElHTMLItem> Parse(std::u16string_view rest) {
    rest = rest.substr(0, rest.find(u'\0'));
    while (!rest.empty()) {
      const char16_t character = rest.front();
      rest.remove_prefix(1);
      if (character == '<')
        ReadTag(rest);
      else if (character == '\r')
        rest.remove_prefix(rest.starts_with(u'\n'));
      else if (character == '&')
        AppendEntity(rest);
      else
        Append(character);
    }
    Flush();
    if (items_.size() == 1 || items_[1].ItemType == hitPara) items_.erase(items_.begin());
    return std::move(items_);
  }

 private:
  static std::u16string_view TakeUntil(std::u16string_view& rest, std::u16string_view end) {
    const std::u16string_view taken = rest.substr(0, rest.find(end));
    rest.remove_prefix(std::min(rest.size(), taken.size() + end.size()));
    return taken;
  }

  // --- Items ---------------------------------------------------------------------------------------------------------

  TElHTMLItem& Add(THTMLItemType type, TElFString text = {}, int width = 0) {
    TElHTMLItem& item = items_.emplace_back(TElHTMLItem{format_, type, std::move(text), width});
    if (item.IsBreak()) line_ = items_.size() - 1, line_width_ = item.Indent;
    if (!item.IsBreak() && wrap_at_) line_width_ += WidthOfItem(looks_, item);
    return item;
  }

  void AddBreak(THTMLItemType type) {
    const bool keeps_side = type == hitBreak || type == hitSoftBreak;
    const TAlignment side = keeps_side ? items_[line_].Align : taLeftJustify;
    Add(type).Align = side;
  }

  void Flush() {
    if (!run_.empty()) Add(hitText, std::exchange(run_, {}));
  }

  // Removes the last line when a <br> has begun it and nothing stands on it: the list that comes has a line of its own.
  // Also one that holds only blanks, or that was wrapped, when asked. The caller must add a break.
  void DropEmptyLine(bool also_blank_and_wrapped) {
    const THTMLItemType type = items_[line_].ItemType;
    if (type != hitBreak && !(also_blank_and_wrapped && type == hitSoftBreak)) return;
    for (std::size_t i = line_ + 1; i < items_.size(); ++i)
      if (!also_blank_and_wrapped || items_[i].ItemType != hitText || !TrimWide(items_[i].Text).empty()) return;
    items_.resize(line_);
    while (!items_[--line_].IsBreak()) continue;
  }

  void AppendEntity(std::u16string_view& rest) {
    const TEntity entity = EntityAt(rest);
    rest.remove_prefix(entity.Length);
    if (entity.Character < 0x10000) return Append(static_cast<char16_t>(entity.Character));
    Append(static_cast<char16_t>(0xD800 + ((entity.Character - 0x10000) >> 10)));
    Append(static_cast<char16_t>(0xDC00 + (entity.Character & 0x3FF)));
  }

  void Append(char16_t character) {
    if (!character || (character == ' ' && run_.ends_with(u' '))) return;
    run_ += character;
    if (!wrap_at_ || IsHighSurrogate(character) || JoinsPrevious(character)) return;
    if (line_width_ + LineWidth(looks_.FontOf(format_), run_) + 1 <= *wrap_at_) return;
    const std::size_t last = run_.size() - (run_.size() > 1 && IsHighSurrogate(run_[run_.size() - 2]) ? 2 : 1);
    const std::size_t blank = run_.rfind(u' ');
    const bool alone = blank == None && items_.back().IsBreak();
    if (alone && last == 0) return;
    const std::size_t stays = alone ? last : blank + 1;
    TElFString moves = run_.substr(stays);
    run_.resize(stays);
    Flush();
    AddBreak(hitSoftBreak);
    run_ = std::move(moves);
  }

  // --- Tags ----------------------------------------------------------------------------------------------------------

  void ReadTag(std::u16string_view& rest) {
    if (rest.starts_with(u"!--")) return rest.remove_prefix(3), void(TakeUntil(rest, u"-->"));
    const std::size_t end = std::min(rest.find_first_of(u" >"), rest.size());
    const std::string name = Word(rest.substr(0, end));
    rest.remove_prefix(end);
    if (const auto attributes = ReadAttributes(rest)) Tag(name, *attributes);
  }

  void Tag(const std::string& name, const TAttributes& attributes) {
    static const std::map<std::string, TFontStyle> styles = {
        {"b", fsBold}, {"i", fsItalic}, {"u", fsUnderline}, {"strikeout", fsStrikeOut}};
    const bool opens = !name.starts_with('/');
    const std::string tag = opens ? name : name.substr(1);
    if (const auto style = styles.find(tag); style != styles.end()) {
      Flush();
      opens ? format_.Style += {style->second} : format_.Style -= {style->second};
    } else if (tag == "sub" || tag == "sup") {
      Flush();
      (tag == "sub" ? format_.IsSubscript : format_.IsSuperscript) = opens;
    } else if (tag == "a" && (!opens || !attributes.empty())) {
      Flush();
      format_.IsLink = opens;
      format_.LinkRef = opens && attributes.contains("href") ? attributes.at("href") : u"";
    } else if (tag == "font") {
      opens ? OpenFont(attributes) : CloseFont();
    } else if (tag == "p") {
      Paragraph(attributes);
    } else if (tag == "ul") {
      List(opens);
    } else if (name == "li") {
      Flush(), DropEmptyLine(false), AddBreak(hitListItem);
    } else if (name == "br") {
      Flush(), AddBreak(hitBreak);
    } else if (name == "hr") {
      Flush(), AddBreak(hitBreak), Add(hitRule, {}, SizeOf(attributes, "width", 0)), AddBreak(hitBreak);
    } else if (name == "img" && !TextOf(attributes, "src").empty()) {
      Image(attributes);
    }
  }

  int FontHeightOf(const std::string& size) const {
    const int number = std::clamp(Number(size).value_or(looks_.FontHeight), -LargestFont, LargestFont);
    if (!Number(size) || (size[0] != '+' && size[0] != '-')) return number;
    return looks_.FontHeight - MulDiv(number, TMetrics::PixelsPerInch, 72);
  }

  void OpenFont(const TAttributes& attributes) {
    Flush();
    fonts_.push_back(format_);
    format_.Color = ColorOf(TextOf(attributes, "color"), format_.Color);
    format_.BgColor = ColorOf(TextOf(attributes, "bgcolor"), format_.BgColor);
    std::pair face{format_.FontName, format_.FontHeight};
    for (const char* name : {"face", "name"})
      if (attributes.contains(name)) face.first = TextOf(attributes, name);
    if (attributes.contains("size")) face.second = FontHeightOf(TextOf(attributes, "size"));
    if (faces_.size() < MostFonts) faces_.insert(face);
    if (faces_.contains(face)) std::tie(format_.FontName, format_.FontHeight) = face;
  }

  void CloseFont() {
    Flush();
    if (fonts_.empty()) return;
    const TElHTMLFormat& before = fonts_.back();
    format_.FontName = before.FontName, format_.FontHeight = before.FontHeight;
    format_.Color = before.Color, format_.BgColor = before.BgColor;
    fonts_.pop_back();
  }

  void Paragraph(const TAttributes& attributes) {
    Flush();
    if (attributes.contains("indent")) format_.Indent = SizeOf(attributes, "indent", 0);
    const std::string side = LowerCase(TextOf(attributes, "align"));
    Add(hitPara).Align = side == "center" ? taCenter : side == "right" ? taRightJustify : taLeftJustify;
  }

  void List(bool opens) {
    Flush();
    DropEmptyLine(opens);
    const int step = FontMetrics(looks_.FontOf(format_)).MaxCharWidth;
    format_.Indent = std::clamp(format_.Indent + (opens ? step : -step), 0, LargestHTMLSize);
    AddBreak(opens ? hitListStart : hitBreak);
  }

  void Image(const TAttributes& attributes) {
    Flush();
    const TBitmap* picture = picture_(attributes.at("src"));
    const int height = SizeOf(attributes, "height", picture ? picture->Height() : 0);
    Add(hitImage, attributes.at("src"), SizeOf(attributes, "width", picture ? picture->Width() : 0)).Height = height;
  }

  const TElHTMLData& looks_;
  const std::optional<int> wrap_at_;
  const std::function<TBitmap*(const TElFString&)>& picture_;
  std::vector<TElHTMLItem> items_;
  TElHTMLFormat format_;
  TElFString run_;                    // the characters that are no item yet
  std::vector<TElHTMLFormat> fonts_;  // as it was before each open <font>
  std::set<std::pair<std::string, int>> faces_;
  std::size_t line_ = 0;  // the last break
  std::int64_t line_width_ = 0;
};

}  // namespace

std::vector<TElHTMLItem> ParseHTML(std::u16string_view text, const TElHTMLData& looks, std::optional<int> wrap_at,
                                   const std::function<TBitmap*(const TElFString&)>& picture) {
  return THTMLParser(looks, wrap_at, picture).Parse(text);
}

TEntity EntityAt(std::u16string_view rest) {
  constexpr auto in_name = [](char16_t c) {
    return c == '#' || (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
  };
  const auto length = static_cast<std::size_t>(std::ranges::find_if_not(rest, in_name) - rest.begin());
  if (length == 0) return {'&', 0};
  const char32_t character = Entity(Word(rest.substr(0, length)));
  if (length < rest.size() && rest[length] == ';') return {character, length + 1};
  if (character && length == rest.size()) return {character, length};
  return {'&', 0};
}

int WidthOfItem(const TElHTMLData& looks, const TElHTMLItem& item) {
  switch (item.ItemType) {
    case hitText: return std::clamp(LineWidth(looks.FontOf(item), item.Text) + 1, 0, LargestHTMLSize);
    case hitImage:
    case hitRule: return item.Width;
    case hitListItem: return FontMetrics(looks.FontOf(item)).AveCharWidth;
    case hitListStart: return FontMetrics(looks.FontOf(item)).MaxCharWidth;
    default: return 0;
  }
}
