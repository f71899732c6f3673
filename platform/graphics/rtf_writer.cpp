#include <algorithm>
#include <map>

#include "platform/core/text.h"
#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rtf.h"

namespace {

void PutWord(std::string& out, std::string_view word, int number) { (out += word) += std::to_string(number); }

void PutByte(std::string& out, int byte) {
  constexpr char digits[] = "0123456789abcdef";
  out += {'\\', '\'', digits[byte >> 4], digits[byte & 15]};
}

// Only a font of character set 0 is sure to be read in the code page that the head names.
void PutText(std::string& out, std::u16string_view text, int charset) {
  for (char16_t before = 0; char16_t c : text) {
    if (c == '\\' || c == '{' || c == '}') {
      out += {'\\', static_cast<char>(c)};
    } else if (c == ' ' && before == ' ') {
      out += "\\u32\\'3f";  // some readers take two plain ones for blanks of another width
    } else if (c >= ' ' && c < 0x7F) {
      out += static_cast<char>(c);
    } else if (c == '\t') {
      out += "\\tab ";
    } else if (c == LineBreak) {
      out += "\\line ";
    } else if (IsControlCharacter(c)) {
      out += ' ';
    } else if (c <= 0xFF && charset == 0) {
      PutByte(out, c);
    } else {
      PutWord(out, "\\u", static_cast<std::int16_t>(c));
      PutByte(out, '?');  // some readers take a plain one for a letter of the word
    }
    before = c;
  }
}

class TWriter {
 public:
  std::string Write(const TRichText& text) {
    for (const TParagraph& paragraph : text.Paragraphs) PutParagraph(paragraph);
    return "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1{\\fonttbl" + font_table_ + "}\r\n{\\colortbl;" + color_table_ +
           "}\r\n" + body_ + "}";
  }

 private:
  int FontNumber(const TCharFormat& format) {
    const auto [entry, fresh] = fonts_.try_emplace({format.Face, format.Charset, format.Pitch}, fonts_.size());
    if (!fresh) return entry->second;
    PutWord(font_table_, "{\\f", entry->second);
    PutWord(font_table_, "\\fnil\\fcharset", format.Charset);
    if (format.Pitch) PutWord(font_table_, "\\fprq", format.Pitch);
    std::string name;
    PutText(name, ToWide(format.Face), format.Charset);
    font_table_ += " " + ReplaceText(name, ";", "\\'3b") + ";}";
    return entry->second;
  }

  int ColorNumber(TColor color) {
    const TColor value = ColorToRGB(color);
    const auto [entry, fresh] = colors_.try_emplace(value, colors_.size() + 1);
    if (!fresh) return entry->second;
    PutWord(color_table_, "\\red", value & 255);
    PutWord(color_table_, "\\green", value >> 8 & 255);
    PutWord(color_table_, "\\blue", value >> 16 & 255);
    color_table_ += ';';
    return entry->second;
  }

  void PutParagraph(const TParagraph& paragraph) {
    PutFormat(paragraph.Format);
    const bool empty = paragraph.Runs.size() == 1 && paragraph.Runs[0].Text.empty();
    for (const TTextRun& run : paragraph.Runs) PutRun(run, empty ? "\\par" : "");  // which has the format of its run
    body_ += empty ? "\r\n" : "\\par\r\n";
  }

  void PutFormat(const TParaFormat& format) {
    constexpr const char* alignments[] = {"", "\\qr", "\\qc", "\\qj"};
    constexpr const char* tab_kinds[] = {"", "\\tqc", "\\tqr"};
    body_ += "\\pard";
    if (format.Numbering == nuBullet)
      body_ += "{\\pntext\\bullet\\tab}{\\*\\pn\\pnlvlblt\\pnindent0{\\pntxtb\\bullet}}";
    body_ += alignments[format.Alignment];
    auto put = [&](std::string_view word, int twips) {
      if (twips) PutWord(body_, word, twips);
    };
    put("\\fi", -format.Offset);
    put("\\li", format.StartIndent + format.Offset);
    put("\\ri", format.RightIndent);
    put("\\sb", format.SpaceBefore);
    put("\\sa", format.SpaceAfter);
    PutLineSpacing(format);
    for (std::size_t i = 0; i < format.Tabs.size(); ++i) {
      if (i < format.TabKinds.size()) body_ += tab_kinds[format.TabKinds[i]];
      PutWord(body_, "\\tx", format.Tabs[i]);
    }
  }

  void PutLineSpacing(const TParaFormat& format) {
    auto put = [&](int twips, bool multiple) { PutWord(body_, "\\sl", twips), PutWord(body_, "\\slmult", multiple); };
    const int spacing = std::max(format.LineSpacing, 0);  // in RTF the sign tells the rule
    switch (format.LineSpacingRule) {
      case lsOneAndAHalf: return put(360, true);
      case lsDouble: return put(480, true);
      case lsAtLeast: return put(spacing, false);
      case lsExactly: return put(-spacing, false);
      case lsMultiple: return put(spacing * 12, true);
    }
  }

  // Raised letters are a group of their own: some readers lose what follows them up to the end of one.
  void PutRun(const TTextRun& run, std::string_view end) {
    const bool link = run.Format.Attributes.Has(caLink) && !run.Text.empty();
    const bool raised = run.Format.Attributes.Has(caSuperscript);
    if (link) {
      body_ += "{\\field{\\*\\fldinst{HYPERLINK \"";
      PutText(body_, Utf8ToWide(ReplaceText(ReplaceText(run.Format.Link, "\\", "\\\\"), "\"", "\\\"")), -1);
      body_ += "\"}}{\\fldrslt{";
    }
    if (raised) body_ += '{';
    PutFormat(run.Format, run.Text);
    if (!run.Hidden.empty()) {
      body_ += "{\\v ";
      PutText(body_, run.Hidden, run.Format.Charset);
      body_ += '}';
    } else if (!run.Object.empty()) {
      body_ += run.Object;
    } else {
      PutText(body_, run.Text, run.Format.Charset);
    }
    body_ += end;
    if (raised) body_ += '}';
    if (link) body_ += "}}}";
  }

  void PutFormat(const TCharFormat& format, std::u16string_view text) {
    static constexpr std::pair<TCharAttribute, const char*> attributes[] = {
        {caBold, "\\b"},           {caItalic, "\\i"},          {caUnderline, "\\ul"},
        {caStrikeOut, "\\strike"}, {caProtected, "\\protect"}, {caSubscript, "\\sub"},
        {caSuperscript, "\\super"}};
    const int half_points = std::max((format.Size + 5) / 10, 1);
    PutWord(body_, "\\plain\\f", FontNumber(format));
    PutWord(body_, "\\fs", half_points);
    for (const auto& [attribute, word] : attributes)
      if (format.Attributes.Has(attribute)) body_ += word;
    if (format.Color != clWindowText) PutWord(body_, "\\cf", ColorNumber(format.Color));
    if (format.BackColor != clNone) PutWord(body_, "\\highlight", ColorNumber(format.BackColor));
    if (std::ranges::any_of(text, IsRightToLeftLetter)) {  // Hebrew and Arabic letters have these of their own
      PutWord(body_, "\\rtlch\\afs", half_points);
      if (format.Attributes.Has(caBold)) body_ += "\\ab";
      if (format.Attributes.Has(caItalic)) body_ += "\\ai";
      body_ += "\\ltrch";
    }
    body_ += ' ';
  }

  std::string font_table_, color_table_, body_;
  std::map<std::tuple<std::string, int, int>, int> fonts_;
  std::map<TColor, int> colors_;
};

}  // namespace

std::string WriteRtf(const TRichText& text) { return TWriter().Write(text); }
