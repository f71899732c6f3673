#include <algorithm>
#include <optional>
#include <unordered_map>

#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rtf.h"
#include "platform/graphics/rtf_paragraphs.h"

namespace {

constexpr std::size_t DeepestGroup = 1000;  // deeper ones share their formats
constexpr std::size_t LongestLink = 4096;

// The address in `HYPERLINK "address" \l "place"`; nothing for any other field.
std::optional<std::string> LinkOf(std::u16string_view instruction) {
  std::vector<std::u16string> words;
  bool quoted = false, open = false;
  for (std::size_t i = 0; i < instruction.size(); ++i) {
    if (instruction[i] == ' ' && !quoted) {
      open = false;
      continue;
    }
    if (!std::exchange(open, true)) words.emplace_back();
    if (quoted && instruction[i] == '\\' && i + 1 < instruction.size())
      words.back() += instruction[++i];
    else if (instruction[i] == '"')
      quoted = !quoted;
    else
      words.back() += instruction[i];
  }
  if (words.empty() || words[0] != u"HYPERLINK") return std::nullopt;
  std::u16string address, place;
  for (std::size_t i = 1; i < words.size(); ++i) {
    const bool has_value = (words[i] == u"\\l" || words[i] == u"\\o" || words[i] == u"\\t") && i + 1 < words.size();
    if (has_value && words[i] == u"\\l") place = u'#' + words[i + 1];
    if (has_value)
      ++i;
    else if (address.empty() && !(words[i].size() == 2 && words[i][0] == '\\'))
      address = words[i];
  }
  return WideToUtf8((address + place).substr(0, LongestLink));
}

// The word in `EQ \o\ad(\s\up 9(guide),word)`: so a word comes with a guide to its sound above it, and has no result.
std::u16string GuidedWord(std::u16string_view instruction) {
  const std::size_t guide = instruction.find(u"\\s\\up", instruction.find(u"EQ "));
  const std::size_t close = instruction.find(u')', guide), end = instruction.rfind(u')');
  if (close >= end || close + 1 == end) return {};
  return std::u16string(instruction.substr(close + 2, end - close - 2));
}

class TReader {
 public:
  TReader(std::string_view bytes, const TCharFormat& plain)
      : bytes_(bytes), plain_(plain), lexer_(bytes), state_(plain, bytes.size()) {
    open_.push_back({0, TRtfParagraphs(state_, text_.Paragraphs)});
  }

  TRichText Read(TRtfResult& result) {
    lexer_.Next();
    for (TRtfToken token; depth_ > 0 && (token = lexer_.Next()).Kind != TRtfToken::End;) Take(token);
    Decode();
    while (InBox()) EndBox();
    const bool ends_in_table = Text().EndText(text_.Paragraphs.empty());
    if (ends_in_table) text_.Paragraphs.push_back({{{u"", plain_}}});  // for what will be written behind the table
    // Programs end their RTF with a line break and a NUL, and some with a brace too many.
    const bool more = bytes_.find_first_not_of(std::string_view("} \t\r\n\x1A\0", 7), lexer_.Position()) != bytes_.npos;
    result = depth_ > 0 || more ? rtfDamaged : rtfWhole;
    return std::move(text_);
  }

 private:
  using TAction = void (*)(TReader&, const TRtfToken&);
  struct TWord {
    TAction Action;
    bool Starred = false;  // is understood behind \* too
  };
  using TWords = std::unordered_map<std::string_view, TWord>;
  static const TWords& Words();
  static void AddGroupWords(TWords& words);
  static void AddCharacterWords(TWords& words);
  static void AddParagraphWords(TWords& words);
  static void AddSignWords(TWords& words);

  TRtfGroup& Group() { return state_.Group(); }
  TRtfCharState& Character() { return state_.Character(); }
  TRtfParaState& Paragraph() { return state_.Paragraph(); }
  TRtfParagraphs& Text() { return open_.back().Paragraphs; }

  void Take(const TRtfToken& token) {
    if (token.Kind == TRtfToken::Plain) return TakeBytes(token.Text);
    if (const char byte = static_cast<char>(token.Number); token.Kind == TRtfToken::Byte) return TakeBytes({&byte, 1});
    Decode();
    const bool starred = std::exchange(starred_, false);
    if (token.Kind == TRtfToken::Open) return Open();
    if (token.Kind == TRtfToken::Close) return Close();
    if (skip_ > 0) {
      --skip_;
    } else if (token.Kind == TRtfToken::Word) {
      const auto word = Words().find(token.Text);
      if (word != Words().end() && (!starred || word->second.Starred))
        word->second.Action(*this, token);
      else if (starred)
        Skip();
    }
  }

  // --- Groups ----------------------------------------------------------------------------------------------
  void Open() {
    skip_ = 0;
    if (++depth_ <= DeepestGroup) state_.Groups.push_back(Group());
    if (std::exchange(skip_next_group_, false)) Skip();
  }

  void Close() {
    if (InBox() && open_.back().Depth == depth_) EndBox();
    skip_ = 0;
    hidden_open_ = false;
    if (depth_-- <= DeepestGroup && state_.Groups.size() > 1) state_.Groups.pop_back();
  }

  // What is no group of its own would take the whole text along.
  template <class F>
  void TakeGroup(F read) {
    if (depth_ > 1) read(), Close();
  }
  void Skip() {
    TakeGroup([&] { lexer_.SkipGroup(); });
  }

  void Divert(TRtfTarget target) {
    if (depth_ >= DeepestGroup) return Skip();
    if (depth_ > 1) Group().Target = target;
  }

  void TakeObject(const TRtfToken& word) {
    if (depth_ > 1) PutObject(word, lexer_.SkipGroup());
  }

  // One with words in it is a text box, of which nothing else is read.
  void TakeShape(const TRtfToken& word) {
    if (depth_ == 1 || !IsShown()) return Skip();
    TRtfToken token;
    for (std::size_t inside = 0; (token = lexer_.Next()).Kind != TRtfToken::End;) {
      if (token.Is("shptxt")) return BeginBox(inside);
      if (token.Kind == TRtfToken::Close && inside-- == 0) break;
      if (token.Kind == TRtfToken::Open) ++inside;
    }
    PutObject(word, token.Kind == TRtfToken::Close);
  }

  // Its paragraphs come in front of the one that it is bound to, as if that had not begun yet.
  void BeginBox(std::size_t groups) {
    while (groups-- > 0) Open();
    open_.push_back({depth_, TRtfParagraphs(state_, text_.Paragraphs)});
    Character() = {}, Paragraph() = {}, Group().Target = tgText;
  }

  void EndBox() {
    Text().EndText(false);
    open_.pop_back();
  }
  bool InBox() const { return open_.size() > 1; }

  bool IsShown() { return Group().Target != tgInstruction && !Character().Hidden && !Character().Deleted; }

  void PutObject(const TRtfToken& word, bool whole) {
    const std::size_t start = static_cast<std::size_t>(word.Text.data() - bytes_.data()) - 1;
    Close();
    if (!whole || !IsShown()) return;
    const bool has_caption = InBox() && word.Is("shp");  // it stands below the picture
    Text().PutObject("{" + std::string(bytes_.substr(start, lexer_.Position() - start)), has_caption);
  }

  void TakeNumbering() {
    bool bullet = false;
    TakeGroup([&] { lexer_.ReadGroup([&](const TRtfToken& token, std::size_t) { bullet |= token.Is("pnlvlblt"); }); });
    Paragraph().Format.Numbering = bullet ? nuBullet : nuNone;
  }

  void BeginFieldResult() {
    const std::u16string instruction = std::exchange(instruction_, {});
    const auto link = LinkOf(instruction);
    link ? state_.SetLink(*link) : Put(GuidedWord(instruction));
  }

  // --- Characters ------------------------------------------------------------------------------------------
  // Bytes wait for whatever ends them: a character may have two, and either may be escaped.
  void TakeBytes(std::string_view bytes) {
    const std::size_t skipped = std::min<std::size_t>(skip_, bytes.size());
    skip_ -= static_cast<int>(skipped);
    undecoded_ += bytes.substr(skipped);
  }

  void Decode() {
    if (undecoded_.empty()) return;
    const TRtfTables::TFontEntry& font = state_.Font();
    const bool ascii = std::ranges::all_of(undecoded_, [](char c) { return static_cast<unsigned char>(c) < 128; });
    std::u16string text = ascii ? std::u16string(undecoded_.begin(), undecoded_.end())
                                : FromCodePage(undecoded_, font.CodePage ? font.CodePage : code_page_);
    if (!ascii && font.Charset == SymbolCharset) std::ranges::replace(text, u'\u00B7', u'\u2022');
    undecoded_.clear();
    Put(std::move(text));
  }

  void TakeUnicode(int number) {
    if (number > 0xFFFF && number <= 0x10FFFF)
      Put({static_cast<char16_t>(0xD7C0 + (number >> 10)), static_cast<char16_t>(0xDC00 + (number & 0x3FF))});
    else
      Put({static_cast<char16_t>(number)});
    skip_ = Group().Substitutes;
  }

  void Put(std::u16string text) {
    for (char16_t& c : text)
      if (c == '\n' || c == '\v' || c == '\f' || c == 0x2029) c = LineBreak;
    std::erase_if(text, [](char16_t c) { return (IsControlCharacter(c) && c != '\t') || c == ObjectMark; });
    if (Group().Target == tgInstruction) instruction_ += text;
    if (Group().Target == tgInstruction || Character().Deleted || text.empty()) return;
    if (Character().Hidden) return Text().PutHidden(text, std::exchange(hidden_open_, true));
    Text().Put(text);
  }

  static void Set(TCharAttributes& attributes, TCharAttribute attribute, bool on) {
    on ? attributes += {attribute} : attributes -= {attribute};
  }
  void SetAttribute(TCharAttribute attribute, bool on) { Set(Character().Attributes, attribute, on); }

  void SetScript(TCharAttributes script) {
    Character().Attributes = Character().Attributes - TCharAttributes{caSubscript, caSuperscript} + script;
  }

  // --- Paragraphs ------------------------------------------------------------------------------------------
  void AddTab(int place) {
    TParaFormat& format = Paragraph().Format;
    const TTabKind kind = std::exchange(Paragraph().NextTab, tkLeftTab);
    const auto behind = std::ranges::lower_bound(format.Tabs, place);
    if (format.Tabs.size() == MaxTabs || (behind != format.Tabs.end() && *behind == place)) return;
    if (kind != tkLeftTab || !format.TabKinds.empty()) {
      format.TabKinds.resize(format.Tabs.size(), tkLeftTab);
      format.TabKinds.insert(format.TabKinds.begin() + (behind - format.Tabs.begin()), kind);
    }
    format.Tabs.insert(behind, place);
  }

  std::string_view bytes_;
  const TCharFormat& plain_;
  TRtfLexer lexer_;
  TRtfState state_;
  std::size_t depth_ = 1;
  int code_page_ = 1252;
  int skip_ = 0;  // substitutes that are still to come
  bool starred_ = false, skip_next_group_ = false, hidden_open_ = false;

  TRichText text_;
  struct TOpenText {
    std::size_t Depth;  // of its group
    TRtfParagraphs Paragraphs;
  };
  std::vector<TOpenText> open_;  // the text itself, then text boxes, one inside the other
  std::string undecoded_;
  std::u16string instruction_;
};

// --- What each word does ------------------------------------------------------------------------------------

#define DOES(...)                                                                         \
  {                                                                                       \
    []([[maybe_unused]] TReader& r, [[maybe_unused]] const TRtfToken& t) { __VA_ARGS__; } \
  }

int Distance(const TRtfToken& token) {
  constexpr int farthest = 2 * 31680;  // twips
  return std::clamp(token.Number, -farthest, farthest);
}
int SizeOf(const TRtfToken& token) { return token.Number > 0 ? std::min(token.Number, 3276) * 10 : 240; }

void TReader::AddGroupWords(TWords& words) {
  for (const char* name :
       {"stylesheet",   "info",       "header",     "headerl", "headerr", "headerf",  "footer", "footerl", "footerr",
        "footerf",      "footnote",   "nonshppict", "xe",      "tc",      "txe",      "revtbl", "filetbl", "template",
        "nonesttables", "annotation", "ftnsep",     "ftnsepc", "aftnsep", "aftnsepc", "sp",     "shprslt"})
    words[name] = DOES(r.Skip());
  for (const char* name : {"pict", "object", "shpgrp"}) words[name] = DOES(r.TakeObject(t));
  words["shp"] = DOES(r.TakeShape(t));
  for (const char* name : {"listtext", "pntext"}) words[name] = DOES(r.Text().BeginListMark(), r.Divert(tgListMark));
  words["*"] = DOES(r.starred_ = true);
  words["fonttbl"] = DOES(r.TakeGroup([&] { r.state_.Tables.ReadFonts(r.lexer_, r.code_page_); }));
  words["colortbl"] = DOES(r.TakeGroup([&] { r.state_.Tables.ReadColors(r.lexer_); }));
  words["listtable"] = DOES(r.TakeGroup([&] { r.state_.Tables.ReadLists(r.lexer_); }));
  words["listoverridetable"] = DOES(r.TakeGroup([&] { r.state_.Tables.ReadListOverrides(r.lexer_); }));
  words["pn"] = DOES(r.TakeNumbering());
  words["fldinst"] = DOES(r.Divert(tgInstruction));
  words["field"] = DOES(if (r.Group().Target != tgInstruction) r.instruction_.clear());
  words["fldrslt"] = DOES(if (r.Group().Target != tgInstruction) r.BeginFieldResult());
  words["upr"] = DOES(r.skip_next_group_ = true);  // the same comes again in \ud, with all its characters
  words["ud"] = words["shppict"] = DOES();
  for (const char* name : {"listtable", "listoverridetable", "pn", "fldinst", "fldrslt", "ud", "shppict"})
    words[name].Starred = true;

  words["ansicpg"] = DOES(r.code_page_ = t.Number);
  words["mac"] = DOES(r.code_page_ = 10000);
  words["pc"] = DOES(r.code_page_ = 437);
  words["pca"] = DOES(r.code_page_ = 850);
  words["deff"] = DOES(r.state_.DefaultFont = t.Number);
}

void TReader::AddCharacterWords(TWords& words) {
  words["plain"] = DOES(r.Character() = {});
  words["f"] = DOES(r.Character().Font = t.Number);
  words["fs"] = DOES(r.Character().Size = SizeOf(t));
  words["cf"] = DOES(r.Character().Color = t.Number);
  words["highlight"] = words["cb"] = words["chcbpat"] = DOES(r.Character().BackColor = t.Number);
  words["b"] = DOES(r.SetAttribute(caBold, t.On()));
  words["i"] = DOES(r.SetAttribute(caItalic, t.On()));
  words["ltrch"] = DOES(r.Character().FromRight = false);
  words["rtlch"] = DOES(r.Character().FromRight = true);
  words["afs"] = DOES(r.Character().RightSize = SizeOf(t));
  words["ab"] = DOES(Set(r.Character().RightAttributes, caBold, t.On()));
  words["ai"] = DOES(Set(r.Character().RightAttributes, caItalic, t.On()));
  for (const char* name : {"ul", "uld", "uldash", "uldashd", "uldashdd", "uldb", "ulhair", "ulhwave", "ulldash", "ulth",
                           "ulthd", "ulthdash", "ulthdashd", "ulthdashdd", "ulthldash", "ululdbwave", "ulw", "ulwave"})
    words[name] = DOES(r.SetAttribute(caUnderline, t.On()));
  words["ulnone"] = DOES(r.SetAttribute(caUnderline, false));
  words["strike"] = words["striked"] = DOES(r.SetAttribute(caStrikeOut, t.On()));
  words["protect"] = DOES(r.SetAttribute(caProtected, t.On()));
  words["sub"] = words["dn"] = DOES(r.SetScript(t.On() ? TCharAttributes{caSubscript} : TCharAttributes{}));
  words["super"] = words["up"] = DOES(r.SetScript(t.On() ? TCharAttributes{caSuperscript} : TCharAttributes{}));
  words["nosupersub"] = DOES(r.SetScript({}));
  words["v"] = DOES(r.Character().Hidden = t.On());
  words["deleted"] = DOES(r.Character().Deleted = t.On());
  words["uc"] = DOES(r.Group().Substitutes = std::clamp(t.Number, 0, 8));
  words["u"] = DOES(r.TakeUnicode(t.Number));
}

void TReader::AddParagraphWords(TWords& words) {
  words["par"] = DOES(r.Text().EndParagraph(true));
  words["sect"] = words["page"] = words["column"] = DOES(r.Text().EndParagraph(false));
  words["trowd"] = DOES(r.Text().BeginRow());
  words["cellx"] = DOES(r.Text().AddCellEdge(Distance(t)));
  words["intbl"] = DOES(r.Paragraph().InTable = true);
  words["row"] = DOES(r.Text().EndRow());
  words["cell"] = words["nestcell"] = DOES(r.Text().EndCell());
  words["pard"] = DOES(r.Paragraph() = {});
  words["ql"] = DOES(r.Paragraph().Format.Alignment = paLeft);
  words["qr"] = DOES(r.Paragraph().Format.Alignment = paRight);
  words["qc"] = DOES(r.Paragraph().Format.Alignment = paCenter);
  words["qj"] = words["qd"] = DOES(r.Paragraph().Format.Alignment = paJustify);
  words["li"] = DOES(r.Paragraph().Left = Distance(t));
  words["fi"] = DOES(r.Paragraph().First = Distance(t));
  words["ri"] = DOES(r.Paragraph().Format.RightIndent = Distance(t));
  words["sb"] = DOES(r.Paragraph().Format.SpaceBefore = Distance(t));
  words["sa"] = DOES(r.Paragraph().Format.SpaceAfter = Distance(t));
  words["sl"] = DOES(r.Paragraph().Spacing = Distance(t));
  words["slmult"] = DOES(r.Paragraph().Multiple = t.On());
  words["tx"] = DOES(r.AddTab(Distance(t)));
  words["tqc"] = DOES(r.Paragraph().NextTab = tkCenterTab);
  words["tqr"] = words["tqdec"] = DOES(r.Paragraph().NextTab = tkRightTab);
  words["ls"] = DOES(r.Paragraph().List = t.Number);
  words["ilvl"] = DOES(r.Paragraph().Level = t.Number);
}

void TReader::AddSignWords(TWords& words) {
  static const std::unordered_map<std::string_view, char16_t> signs{
      {"tab", '\t'},       {"\t", '\t'},          {"line", LineBreak},   {"emdash", 0x2014},  {"endash", 0x2013},
      {"emspace", 0x2003}, {"enspace", 0x2002},   {"qmspace", 0x2005},   {"bullet", 0x2022},  {"lquote", 0x2018},
      {"rquote", 0x2019},  {"ldblquote", 0x201C}, {"rdblquote", 0x201D}, {"~", 0xA0},         {"-", 0xAD},
      {"_", 0x2011},       {"zwj", 0x200D},       {"zwnj", 0x200C},      {"ltrmark", 0x200E}, {"rtlmark", 0x200F},
      {"zwbo", 0x200B}};
  for (const auto& sign : signs) words[sign.first] = DOES(r.Put({signs.at(t.Text)}));
}

#undef DOES

const TReader::TWords& TReader::Words() {
  static const TWords all = [] {
    TWords words;
    AddGroupWords(words);
    AddCharacterWords(words);
    AddParagraphWords(words);
    AddSignWords(words);
    return words;
  }();
  return all;
}

}  // namespace

bool IsRtf(std::string_view bytes) { return bytes.starts_with("{\\rtf"); }

TRichText ReadRtf(std::string_view bytes, TRtfResult* result, const TCharFormat& plain) {
  TRtfResult unasked;
  TRtfResult& outcome = result ? *result : unasked;
  outcome = rtfNotRtf;
  return IsRtf(bytes) ? TReader(bytes, plain).Read(outcome) : RichTextOf(bytes, plain);
}
