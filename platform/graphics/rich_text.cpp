#include "platform/graphics/rich_text.h"

#include <algorithm>

#include "platform/core/text.h"
#include "platform/graphics/rich_characters.h"

// --- Parts of formats ---------------------------------------------------------------------------------------

namespace {

constexpr struct {
  TFormatPart Part;
  TCharAttributes Attributes;
} AttributeParts[] = {{fpBold, {caBold}},
                      {fpItalic, {caItalic}},
                      {fpUnderline, {caUnderline}},
                      {fpStrikeOut, {caStrikeOut}},
                      {fpProtected, {caProtected}},
                      {fpLink, {caLink}},
                      {fpScript, {caSubscript, caSuperscript}}};

// Calls `visit` with each member of two formats and the part that it belongs to.
template <class A, class B, class F>
void ForCharMembers(A& a, B& b, F visit) {
  visit(fpFace, a.Face, b.Face);
  visit(fpFace, a.Charset, b.Charset);
  visit(fpFace, a.Pitch, b.Pitch);
  visit(fpSize, a.Size, b.Size);
  visit(fpLink, a.Link, b.Link);
  visit(fpColor, a.Color, b.Color);
  visit(fpBackColor, a.BackColor, b.BackColor);
}

template <class A, class B, class F>
void ForParaMembers(A& a, B& b, F visit) {
  visit(fpNumbering, a.Numbering, b.Numbering);
  visit(fpAlignment, a.Alignment, b.Alignment);
  visit(fpStartIndent, a.StartIndent, b.StartIndent);
  visit(fpOffset, a.Offset, b.Offset);
  visit(fpRightIndent, a.RightIndent, b.RightIndent);
  visit(fpTabs, a.Tabs, b.Tabs);
  visit(fpTabs, a.TabKinds, b.TabKinds);
  visit(fpSpaceBefore, a.SpaceBefore, b.SpaceBefore);
  visit(fpSpaceAfter, a.SpaceAfter, b.SpaceAfter);
  visit(fpLineSpacing, a.LineSpacing, b.LineSpacing);
  visit(fpLineSpacing, a.LineSpacingRule, b.LineSpacingRule);
}

auto Copier(TFormatParts parts) {
  return [parts](TFormatPart part, const auto& from, auto& to) {
    if (parts.Has(part)) to = from;
  };
}

auto Comparer(TFormatParts& equal) {
  return [&equal](TFormatPart part, const auto& a, const auto& b) {
    if (a != b) equal -= {part};
  };
}

// The first four attributes are the styles of fonts.
static_assert(int{caBold} == fsBold && int{caItalic} == fsItalic && int{caUnderline} == fsUnderline &&
              int{caStrikeOut} == fsStrikeOut);
constexpr std::uint32_t StyleBits = 15;

}  // namespace

void CopyParts(const TCharFormat& from, TCharFormat& to, TFormatParts parts) {
  ForCharMembers(from, to, Copier(parts));
  for (const auto& [part, attributes] : AttributeParts)
    if (parts.Has(part)) to.Attributes = to.Attributes - attributes + from.Attributes * attributes;
}

void CopyParts(const TParaFormat& from, TParaFormat& to, TFormatParts parts) {
  ForParaMembers(from, to, Copier(parts));
}

TFormatParts EqualParts(const TCharFormat& a, const TCharFormat& b) {
  TFormatParts equal = CharParts;
  ForCharMembers(a, b, Comparer(equal));
  for (const auto& [part, attributes] : AttributeParts)
    if (a.Attributes * attributes != b.Attributes * attributes) equal -= {part};
  return equal;
}

TFormatParts EqualParts(const TParaFormat& a, const TParaFormat& b) {
  TFormatParts equal = ParaParts;
  ForParaMembers(a, b, Comparer(equal));
  return equal;
}

TFontStyles FontStylesOf(TCharAttributes attributes) { return TFontStyles::FromBits(attributes.Bits() & StyleBits); }
TCharAttributes AttributesOf(TFontStyles styles) { return TCharAttributes::FromBits(styles.Bits() & StyleBits); }

TCharFormat CharFormatOf(const TFont& font) {
  // A positive height counts the room for accents in, about an eighth.
  const int twips = (font.Height() < 0 ? -font.Height() : font.Height() * 7 / 8) * TwipsPerPixel;
  return {font.Name(), std::max((twips + 5) / 10 * 10, 20), AttributesOf(font.Style()), font.Color()};
}

TFont FontOf(const TCharFormat& format) {
  TFont font;
  font.SetName(format.Face);
  font.SetHeight(-std::max((format.Size + TwipsPerPixel / 2) / TwipsPerPixel, 1));
  font.SetStyle(FontStylesOf(format.Attributes));
  font.SetColor(format.Color);
  return font;
}

// --- Plain text ---------------------------------------------------------------------------------------------

TRichText RichTextOf(std::u16string_view plain, const TCharFormat& format) {
  TRichText text;
  std::u16string line;
  auto end_paragraph = [&] {
    MendSurrogates(line);
    text.Paragraphs.emplace_back().Runs.push_back({std::exchange(line, {}), format});
  };
  for (std::size_t i = 0; i < plain.size(); ++i) {
    const char16_t c = plain[i];
    if (c == '\n' && i > 0 && plain[i - 1] == '\r') continue;
    if (c == '\r' || c == '\n' || c == '\f' || c == 0x85 || c == 0x2029) {
      end_paragraph();
    } else if (c == '\v') {
      line += LineBreak;
    } else if (c == '\t' || (!IsControlCharacter(c) && c != ObjectMark)) {
      line += c;
    } else if (!line.empty() && KindAt(line, line.size() - 1) == ckWord && KindAt(plain, i + 1) == ckWord) {
      line += ' ';
    }
  }
  end_paragraph();
  return text;
}

TRichText RichTextOf(std::string_view plain, const TCharFormat& format) { return RichTextOf(ToWide(plain), format); }

std::u16string WideTextOf(const TRichText& text) {
  std::u16string plain;
  for (const TParagraph& paragraph : text.Paragraphs) {
    if (&paragraph != &text.Paragraphs.front()) plain += u"\r\n";
    for (const TTextRun& run : paragraph.Runs) {
      if (run.IsMark()) continue;
      for (char16_t c : run.Text) c == LineBreak ? plain += u"\r\n" : plain += c;
    }
  }
  return plain;
}

std::string PlainTextOf(const TRichText& text) {
  const std::u16string wide = WideTextOf(text);
  if (auto whole = ToNarrow(wide)) return *whole;
  std::string plain;
  for (const char16_t& c : wide)
    if (!IsLowSurrogate(c)) plain += ToNarrow({&c, 1}).value_or(c == 0x2011 ? "-" : "?");
  return plain;
}

int LengthOf(const TParagraph& paragraph) {
  std::size_t length = 0;
  for (const TTextRun& run : paragraph.Runs) length += run.Text.size();
  return static_cast<int>(length);
}

int LengthOf(const TRichText& text) {
  int length = 0;
  for (const TParagraph& paragraph : text.Paragraphs) length += LengthOf(paragraph) + 1;
  return std::max(length - 1, 0);
}

void Normalize(TParagraph& paragraph) {
  std::vector<TTextRun>& runs = paragraph.Runs;
  std::size_t kept = 0;
  for (TTextRun& run : runs) {
    if (run.Text.empty()) continue;
    TTextRun* last = kept ? &runs[kept - 1] : nullptr;
    if (last && !last->IsMark() && !run.IsMark() && last->Format == run.Format)
      last->Text += run.Text;
    else if (TTextRun& place = runs[kept++]; &place != &run)
      place = std::move(run);
  }
  runs.resize(std::max<std::size_t>(kept, 1));
  if (kept) return;
  runs[0].Object.clear();
  runs[0].Hidden.clear();
  CopyParts({}, runs[0].Format, {fpLink});
}

void Normalize(TRichText& text) {
  if (text.Paragraphs.empty()) text.Paragraphs.emplace_back();
  for (TParagraph& paragraph : text.Paragraphs) Normalize(paragraph);
}
