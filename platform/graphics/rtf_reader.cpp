#include <algorithm>
#include <optional>
#include <unordered_map>

#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rtf.h"
#include "platform/graphics/rtf_rows.h"
#include "platform/graphics/rtf_tables.h"

namespace {

constexpr std::size_t DeepestGroup = 1000;  // deeper ones share their formats
constexpr std::size_t LongestLink = 4096;

enum TTarget { tgText, tgListMark, tgInstruction };

// As the words give it: numbers of the tables' entries.
struct TCharState {
  int Font = -1;  // the default one
  int Size = 240, Color = -1, BackColor = 0;
  TCharAttributes Attributes;
  // Words that are written from the right have a size, bold and italic of their own (\afs, \ab, \ai).
  bool FromRight = false;
  int RightSize = 0;
  TCharAttributes RightAttributes;
  bool Hidden = false, Deleted = false;
  bool operator==(const TCharState&) const = default;
};

struct TParaState {
  TParaFormat Format;  // without indents and line spacing, which are put together from:
  int Left = 0, First = 0, Spacing = 0;
  bool Multiple = false, InTable = false;
  int List = 0, Level = 0;
  TTabKind NextTab = tkLeftTab;
};

// What a closing brace restores.
struct TGroup {
  TCharState Character;
  TParaState Paragraph;
  TTarget Target = tgText;
  int Substitutes = 1;  // how many characters follow \u for those who cannot read it
  int Link = -1;
};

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

bool LooksLikeBullet(std::u16string_view mark) {
  const std::size_t first = mark.find_first_not_of(u" \t");
  if (first == mark.npos || first != mark.find_last_not_of(u" \t")) return false;
  return mark[first] == 'o' || KindAt(mark, first) == ckSign;
}

// The paragraph that is being read, and the table that it belongs to.
class TOpenText {
 protected:
  TParagraph paragraph_;
  TParaState last_paragraph_;  // as it was at the last run: the text may end without \par
  TCharState run_state_;
  int run_link_ = -1;
  TTarget run_target_ = tgText;
  std::vector<TTextRun> list_mark_;
  std::u16string gaps_;                     // ends of cells, and of paragraphs in them, that no words have followed yet
  std::optional<TParaState> first_cell_;    // of the row that has begun: the whole row takes its format
  bool in_row_ = false;                     // its \row is still to come
  TRtfRows rows_;                           // of the table that is being read
  std::vector<int> edges_;                  // of its cells
  std::vector<TParaAlignment> alignments_;  // of those read so far
};

class TReader : TOpenText {
 public:
  TReader(std::string_view bytes, const TCharFormat& plain)
      : bytes_(bytes), plain_(plain), lexer_(bytes), link_room_(8 * bytes.size()) {}

  TRichText Read(TRtfResult& result) {
    lexer_.Next();
    for (TRtfToken token; depth_ > 0 && (token = lexer_.Next()).Kind != TRtfToken::End;) Take(token);
    Decode();
    while (!boxes_.empty()) EndBox();
    EndText();
    if (text_.Paragraphs.empty()) Finish(Group().Paragraph);
    const bool table = rows_.HasManyCells();
    rows_.Finish(text_.Paragraphs);
    if (table) text_.Paragraphs.push_back({{{u"", plain_}}});  // what is written behind it is none of its last cell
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

  TGroup& Group() { return groups_.back(); }
  TCharState& Character() { return Group().Character; }
  TParaState& Paragraph() { return Group().Paragraph; }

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
    if (++depth_ <= DeepestGroup) groups_.push_back(Group());
    if (std::exchange(skip_next_group_, false)) Skip();
  }

  void Close() {
    if (!boxes_.empty() && boxes_.back().Depth == depth_) EndBox();
    skip_ = 0;
    hidden_open_ = false;
    if (depth_-- <= DeepestGroup && groups_.size() > 1) groups_.pop_back();
  }

  // What is no group of its own would take the whole text along.
  template <class F>
  void TakeGroup(F read) {
    if (depth_ > 1) read(), Close();
  }
  void Skip() {
    TakeGroup([&] { lexer_.SkipGroup(); });
  }

  void Divert(TTarget target) {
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
    boxes_.push_back({depth_, std::exchange(static_cast<TOpenText&>(*this), {})});
    Character() = {}, Paragraph() = {}, Group().Target = tgText;
  }

  void EndBox() {
    EndText();
    rows_.Finish(text_.Paragraphs);
    static_cast<TOpenText&>(*this) = std::move(boxes_.back().Outside);
    boxes_.pop_back();
  }

  bool IsShown() { return Group().Target != tgInstruction && !Character().Hidden && !Character().Deleted; }

  void PutObject(const TRtfToken& word, bool whole) {
    const std::size_t start = static_cast<std::size_t>(word.Text.data() - bytes_.data()) - 1;
    Close();
    if (!whole || !IsShown()) return;
    PutCellGaps();
    Runs().push_back({{ObjectMark}, Format(), "{" + std::string(bytes_.substr(start, lexer_.Position() - start))});
    last_paragraph_ = Paragraph();
    if (!boxes_.empty() && word.Is("shp")) gaps_ += LineBreak;  // a caption stands below its picture
  }

  void TakeNumbering() {
    bool bullet = false;
    TakeGroup([&] { lexer_.ReadGroup([&](const TRtfToken& token, std::size_t) { bullet |= token.Is("pnlvlblt"); }); });
    Paragraph().Format.Numbering = bullet ? nuBullet : nuNone;
  }

  void BeginFieldResult() {
    const std::u16string instruction = std::exchange(instruction_, {});
    const auto link = LinkOf(instruction);
    if (!link) return Put(GuidedWord(instruction));
    Group().Link = static_cast<int>(links_.size());
    links_.push_back(*link);
  }

  // --- Characters ------------------------------------------------------------------------------------------
  const TRtfTables::TFontEntry& Font() { return tables_.Font(Character().Font < 0 ? default_font_ : Character().Font); }

  // Bytes wait for whatever ends them: a character may have two, and either may be escaped.
  void TakeBytes(std::string_view bytes) {
    const std::size_t skipped = std::min<std::size_t>(skip_, bytes.size());
    skip_ -= static_cast<int>(skipped);
    undecoded_ += bytes.substr(skipped);
  }

  void Decode() {
    if (undecoded_.empty()) return;
    const bool ascii = std::ranges::all_of(undecoded_, [](char c) { return static_cast<unsigned char>(c) < 128; });
    std::u16string text = ascii ? std::u16string(undecoded_.begin(), undecoded_.end())
                                : FromCodePage(undecoded_, Font().CodePage ? Font().CodePage : code_page_);
    if (!ascii && Font().Charset == SymbolCharset) std::ranges::replace(text, u'\u00B7', u'\u2022');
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
    if (Character().Hidden) return PutHidden(text);
    PutCellGaps();
    Run().Text += text;
  }

  // What is hidden in one go gets one mark.
  void PutHidden(std::u16string_view text) {
    std::vector<TTextRun>& runs = Runs();
    if (!std::exchange(hidden_open_, true) || runs.empty() || runs.back().Hidden.empty()) {
      runs.push_back({{HiddenMark}, Format()});
      last_paragraph_ = Paragraph();
    }
    runs.back().Hidden += text;
  }

  void PutCellGaps() {
    if (gaps_.empty() || Group().Target != tgText) return;
    std::u16string gap = std::exchange(gaps_, {});
    if (const std::u16string mark = ListMark(); !mark.empty())  // of this cell, and so no mark of the row
      gap += LooksLikeBullet(mark) ? u"\u2022\t" : mark, list_mark_.clear();
    Runs().push_back(MarkAsText(std::move(gap), Format()));
    run_target_ = tgListMark;  // the words behind it have a run of their own
    last_paragraph_ = Paragraph();
  }

  std::vector<TTextRun>& Runs() { return Group().Target == tgListMark ? list_mark_ : paragraph_.Runs; }

  TTextRun& Run() {
    std::vector<TTextRun>& runs = Runs();
    if (runs.empty() || runs.back().IsMark() || run_state_ != Character() || run_link_ != Group().Link ||
        run_target_ != Group().Target) {
      runs.push_back({u"", Format()});
      run_state_ = Character(), run_link_ = Group().Link, run_target_ = Group().Target;
      last_paragraph_ = Paragraph();
    }
    return runs.back();
  }

  TCharFormat Format() {
    const TCharState& state = Character();
    TCharFormat format;
    format.Face = Font().Face.empty() ? plain_.Face : Font().Face;
    format.Charset = Font().Charset, format.Pitch = Font().Pitch;
    format.Size = state.FromRight && state.RightSize ? state.RightSize : state.Size;
    format.Attributes = state.FromRight ? state.Attributes + state.RightAttributes : state.Attributes;
    format.Color = tables_.Color(state.Color, clWindowText);
    format.BackColor = state.BackColor ? tables_.Color(state.BackColor, clNone) : clNone;
    // Each run has its own copy of the address: countless runs in a long one must not eat the memory.
    if (const int link = Group().Link; link >= 0 && links_[link].size() <= link_room_) {
      format.Attributes += {caLink};
      format.Link = links_[link];
      link_room_ -= format.Link.size();
    }
    return format;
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

  // Some programs write the whole entry of a list where its mark should be, up to the end of its paragraph or cell.
  void TakeMarkAsText() {
    if (Group().Target != tgListMark) return;
    for (TGroup& group : groups_)
      if (group.Target == tgListMark) group.Target = tgText;
    std::vector<TTextRun> entry = std::exchange(list_mark_, {});
    if (!entry.empty()) PutCellGaps();
    std::ranges::move(entry, std::back_inserter(paragraph_.Runs));
  }

  // Nothing for one of blanks alone: some programs put it before each heading.
  std::u16string ListMark() const {
    std::u16string text;
    for (const TTextRun& run : list_mark_)
      if (!run.IsMark()) text += run.Text;
    return text.find_first_not_of(u" \t") == text.npos ? u"" : text.substr(text.find_first_not_of(' '));
  }

  static TTextRun MarkAsText(std::u16string mark, const TCharFormat& format) {
    TTextRun run{std::move(mark), format};
    CopyParts({}, run.Format, StyleParts + TFormatParts{fpLink, fpScript, fpBackColor});
    return run;
  }

  // A bullet belongs to the paragraph's format, a number to its text.
  TNumbering TakeMark(const TParaState& state) {
    const std::u16string mark = ListMark();
    list_mark_.clear();
    if (tables_.IsBulletList(state.List, state.Level) || LooksLikeBullet(mark)) return nuBullet;
    std::vector<TTextRun>& runs = paragraph_.Runs;
    if (state.Format.Numbering == nuNone && !mark.empty()) {
      if (runs.empty()) runs.push_back({u"", Format()});
      runs.insert(runs.begin(), MarkAsText(mark, runs[0].Format));
    }
    return state.Format.Numbering;
  }

  // A cell, or a paragraph in it.
  void EndInRow(char16_t end) {
    TakeMarkAsText();
    if (!first_cell_)
      first_cell_ = Paragraph(), first_cell_->Format.Numbering = TakeMark(Paragraph());
    else if (!list_mark_.empty())
      PutCellGaps(), list_mark_.clear();
    gaps_ += end;
  }

  void EndCell() {
    EndInRow(TRtfRows::CellEnd);
    if (alignments_.size() <= MaxTabs) alignments_.push_back(Paragraph().Format.Alignment);
  }

  void EndRow() {
    EndParagraph(false);
    in_row_ = false;
    gaps_.clear();
    if (paragraph_.Runs.empty()) first_cell_.reset(), alignments_.clear();
  }

  void EndParagraph(bool even_empty) {
    TakeMarkAsText();
    if (Group().Target != tgText || (!even_empty && paragraph_.Runs.empty())) return;
    if (even_empty && in_row_ && Paragraph().InTable) return EndInRow(LineBreak);
    Finish(Paragraph());
  }

  // It may end without the end of its paragraph, or be cut off anywhere.
  void EndText() {
    if (first_cell_) TakeMarkAsText();
    if (!paragraph_.Runs.empty() || !ListMark().empty()) Finish(last_paragraph_);
  }

  void Finish(const TParaState& last_cell) {
    if (first_cell_ && !list_mark_.empty()) {
      PutCellGaps();
      std::ranges::move(std::exchange(list_mark_, {}), std::back_inserter(paragraph_.Runs));  // one behind its words
    }
    if (first_cell_)
      rows_.Add({text_.Paragraphs.size(), edges_, std::exchange(alignments_, {})});
    else if (!last_cell.InTable)
      rows_.Finish(text_.Paragraphs);
    const TParaState state = first_cell_.value_or(last_cell);
    TParaFormat& format = paragraph_.Format = state.Format;
    format.StartIndent = state.Left + state.First;
    format.Offset = -state.First;
    if (const int lines = (state.Spacing + 6) / 12; state.Multiple && lines > 0)
      format.LineSpacingRule = lsMultiple, format.LineSpacing = lines;
    else if (state.Spacing)
      format.LineSpacingRule = state.Spacing < 0 ? lsExactly : lsAtLeast, format.LineSpacing = std::abs(state.Spacing);
    if (!std::exchange(first_cell_, {})) format.Numbering = TakeMark(state);

    std::vector<TTextRun>& runs = paragraph_.Runs;
    if (runs.empty()) runs.push_back({u"", Format()});
    Normalize(paragraph_);
    for (TTextRun& run : runs) MendSurrogates(run.Text), MendSurrogates(run.Hidden);
    text_.Paragraphs.push_back(std::exchange(paragraph_, {}));
    list_mark_.clear();
    gaps_.clear();
  }

  std::string_view bytes_;
  const TCharFormat& plain_;  // whose font text has that names none
  TRtfLexer lexer_;
  TRtfTables tables_;
  std::vector<TGroup> groups_{1};
  std::size_t depth_ = 1;
  int code_page_ = 1252, default_font_ = 0;
  int skip_ = 0;  // substitutes that are still to come
  bool starred_ = false, skip_next_group_ = false, hidden_open_ = false;

  TRichText text_;
  struct TBox {
    std::size_t Depth;  // of its group
    TOpenText Outside;
  };
  std::vector<TBox> boxes_;  // text boxes, one inside the other
  std::string undecoded_;
  std::u16string instruction_;
  std::vector<std::string> links_;
  std::size_t link_room_;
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
  for (const char* name : {"listtext", "pntext"}) words[name] = DOES(r.list_mark_.clear(), r.Divert(tgListMark));
  words["*"] = DOES(r.starred_ = true);
  words["fonttbl"] = DOES(r.TakeGroup([&] { r.tables_.ReadFonts(r.lexer_, r.code_page_); }));
  words["colortbl"] = DOES(r.TakeGroup([&] { r.tables_.ReadColors(r.lexer_); }));
  words["listtable"] = DOES(r.TakeGroup([&] { r.tables_.ReadLists(r.lexer_); }));
  words["listoverridetable"] = DOES(r.TakeGroup([&] { r.tables_.ReadListOverrides(r.lexer_); }));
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
  words["deff"] = DOES(r.default_font_ = t.Number);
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
  words["par"] = DOES(r.EndParagraph(true));
  words["sect"] = words["page"] = words["column"] = DOES(r.EndParagraph(false));
  words["trowd"] = DOES(r.edges_.clear(), r.in_row_ = true);
  words["cellx"] = DOES(if (r.edges_.size() <= MaxTabs) r.edges_.push_back(Distance(t)));
  words["intbl"] = DOES(r.Paragraph().InTable = true);
  words["row"] = DOES(r.EndRow());
  words["cell"] = words["nestcell"] = DOES(r.EndCell());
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
