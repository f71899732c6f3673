#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/graphics/color.h"
#include "platform/graphics/font.h"

// Formatted text without any window: what the RTF reader fills and the writer takes, what a rich edit shows, a
// grid turns into plain text and a report prints. Distances are twips (1440 an inch), as in RTF. Positions count
// UTF-16 units, and one for the end of each paragraph but the last.

constexpr int TwipsPerPixel = 1440 / TMetrics::PixelsPerInch;
constexpr int MaxTabs = 32;
constexpr char16_t LineBreak = 0x2028;   // a new line inside a paragraph
constexpr char16_t ObjectMark = 0xFFFC;  // stands for a picture or an object
constexpr char16_t HiddenMark = 0x200C;  // stands for hidden words; to the caret a part of the character before it

enum TCharAttribute { caBold, caItalic, caUnderline, caStrikeOut, caProtected, caLink, caSubscript, caSuperscript };
using TCharAttributes = TSet<TCharAttribute>;

struct TCharFormat {
  std::string Face = "Times New Roman";
  int Size = 240;  // 12 points; RTF keeps half points
  TCharAttributes Attributes{};
  TColor Color = clWindowText;  // which is "automatic": the colour of whoever shows the text
  TColor BackColor = clNone;    // of highlighted text
  int Charset = 0;              // as RTF numbers them; kept, and without effect on what the characters are
  int Pitch = 0;                // 1: fixed, 2: variable
  std::string Link{};           // where text with caLink leads, in UTF-8
  bool operator==(const TCharFormat&) const = default;
};

enum TNumbering { nuNone, nuBullet };
enum TParaAlignment { paLeft, paRight, paCenter, paJustify };
enum TTabKind { tkLeftTab, tkCenterTab, tkRightTab };

// LineSpacing is twips with lsAtLeast and lsExactly, twentieths of a line with lsMultiple, and else 0.
enum TLineSpacingRule { lsSingle, lsOneAndAHalf, lsDouble, lsAtLeast, lsExactly, lsMultiple };

struct TParaFormat {
  TNumbering Numbering = nuNone;  // the bullet stands at StartIndent, its text at StartIndent + Offset
  TParaAlignment Alignment = paLeft;
  int StartIndent = 0;  // of the first line, from the left edge
  int Offset = 0;       // of the lines below it, from the first one
  int RightIndent = 0, SpaceBefore = 0, SpaceAfter = 0;
  int LineSpacing = 0, LineSpacingRule = lsSingle;
  std::vector<int> Tabs{};           // at most MaxTabs, rising, from the left edge; behind them one every half inch
  std::vector<TTabKind> TabKinds{};  // one for each; empty: all are tkLeftTab
  bool operator==(const TParaFormat&) const = default;
};

struct TTextRun {
  std::u16string Text{};
  TCharFormat Format{};
  std::string Object{};     // a picture's or object's RTF group, kept byte for byte; Text is then one ObjectMark
  std::u16string Hidden{};  // words that are kept, but neither shown nor found; Text is then one HiddenMark
  bool IsMark() const { return !Object.empty() || !Hidden.empty(); }
  bool operator==(const TTextRun&) const = default;
};
struct TParagraph {
  std::vector<TTextRun> Runs{};  // an empty paragraph has one run without text: its height, and the format to type in
  TParaFormat Format{};
  bool operator==(const TParagraph&) const = default;
};
struct TRichText {
  std::vector<TParagraph> Paragraphs{};
  bool operator==(const TRichText&) const = default;
};

// --- Parts of formats ---------------------------------------------------------------------------------------

enum TFormatPart {
  fpFace,  // with character set and pitch
  fpSize,
  fpBold,
  fpItalic,
  fpUnderline,
  fpStrikeOut,
  fpProtected,
  fpLink,
  fpScript,  // lowered or raised
  fpColor,
  fpBackColor,

  fpNumbering,
  fpAlignment,
  fpStartIndent,
  fpOffset,
  fpRightIndent,
  fpTabs,
  fpSpaceBefore,
  fpSpaceAfter,
  fpLineSpacing  // with its rule
};
using TFormatParts = TSet<TFormatPart>;
constexpr TFormatParts StyleParts{fpBold, fpItalic, fpUnderline, fpStrikeOut};
constexpr TFormatParts CharParts = TFormatParts::FromBits((1u << fpNumbering) - 1);
constexpr TFormatParts ParaParts = TFormatParts::FromBits((2u << fpLineSpacing) - 1) - CharParts;

void CopyParts(const TCharFormat& from, TCharFormat& to, TFormatParts parts);
void CopyParts(const TParaFormat& from, TParaFormat& to, TFormatParts parts);
TFormatParts EqualParts(const TCharFormat& a, const TCharFormat& b);
TFormatParts EqualParts(const TParaFormat& a, const TParaFormat& b);

TCharFormat CharFormatOf(const TFont& font);  // to the nearest half point
TFont FontOf(const TCharFormat& format);      // to the nearest pixel
TFontStyles FontStylesOf(TCharAttributes attributes);
TCharAttributes AttributesOf(TFontStyles styles);

// --- Plain text ---------------------------------------------------------------------------------------------

// CR LF, CR, LF and form feeds end paragraphs. Other control characters but the tab become blanks where they would
// part words, or are left out; half a surrogate pair becomes U+FFFD.
TRichText RichTextOf(std::u16string_view plain, const TCharFormat& format = {});
TRichText RichTextOf(std::string_view plain, const TCharFormat& format = {});  // from Windows-1252

// With CR LF between paragraphs and lines, and without objects and hidden words.
std::u16string WideTextOf(const TRichText& text);
std::string PlainTextOf(const TRichText& text);  // what has no place in Windows-1252 as "?": for display only

int LengthOf(const TParagraph& paragraph);  // without its end
int LengthOf(const TRichText& text);

// The one form of a text, in which the reader gives it: at least one paragraph with at least one run, neighbours of
// one format joined, no empty run beside others.
void Normalize(TParagraph& paragraph);
void Normalize(TRichText& text);
