#pragma once

#include <string>
#include <vector>

#include "platform/graphics/color.h"
#include "platform/graphics/font.h"

// Formatted text without any window: what the RTF reader fills and the writer takes, what a rich edit shows, a
// grid turns into plain text and a report prints. Distances are twips (1440 an inch), as in RTF.

enum TCharAttribute { caBold, caItalic, caUnderline, caStrikeOut, caProtected, caLink };
using TCharAttributes = TSet<TCharAttribute>;

struct TCharFormat {
  std::string Face = "Times New Roman";
  int Size = 240;  // 12 points
  TCharAttributes Attributes;
  TColor Color = clWindowText;
  TColor BackColor = clNone;  // of highlighted text
  bool operator==(const TCharFormat&) const = default;
};

enum TNumbering { nuNone, nuBullet };
enum TParaAlignment { paLeft, paRight, paCenter, paJustify };

struct TParaFormat {
  TNumbering Numbering = nuNone;
  TParaAlignment Alignment = paLeft;
  int StartIndent = 0;  // of the first line, from the left edge
  int Offset = 0;       // of the lines below it, from the first one
  int RightIndent = 0, SpaceBefore = 0, SpaceAfter = 0;
  int LineSpacing = 0, LineSpacingRule = 0;
  std::vector<int> Tabs;  // at most 32, from the left edge
  bool operator==(const TParaFormat&) const = default;
};

struct TTextRun {
  std::u16string Text;
  TCharFormat Format;
  std::string Object;  // a picture's or object's RTF group, kept byte for byte; Text is then one U+FFFC
};
struct TParagraph {
  std::vector<TTextRun> Runs;
  TParaFormat Format;
};
struct TRichText {
  std::vector<TParagraph> Paragraphs;
};
