#pragma once

#include <string>
#include <vector>

#include "platform/graphics/rich_text.h"
#include "platform/graphics/rtf_tables.h"

// What the words of an RTF text have set so far, for its reader and the paragraphs that it makes.

// As the words give it: numbers of the tables' entries.
struct TRtfCharState {
  int Font = -1;  // the default one
  int Size = 240, Color = -1, BackColor = 0;
  TCharAttributes Attributes;
  // Words that are written from the right have a size, bold and italic of their own (\afs, \ab, \ai).
  bool FromRight = false;
  int RightSize = 0;
  TCharAttributes RightAttributes;
  bool Hidden = false, Deleted = false;
  bool operator==(const TRtfCharState&) const = default;
};

struct TRtfParaState {
  TParaFormat Format;  // without indents and line spacing, which are put together from:
  int Left = 0, First = 0, Spacing = 0;
  bool Multiple = false, InTable = false;
  int List = 0, Level = 0;
  TTabKind NextTab = tkLeftTab;
};

enum TRtfTarget { tgText, tgListMark, tgInstruction };

// What a closing brace restores.
struct TRtfGroup {
  TRtfCharState Character;
  TRtfParaState Paragraph;
  TRtfTarget Target = tgText;
  int Substitutes = 1;  // how many characters follow \u for those who cannot read it
  int Link = -1;
};

class TRtfState {
 public:
  // `plain` has the font of text that names none; `size`: of the whole RTF.
  TRtfState(const TCharFormat& plain, std::size_t size) : plain_(plain), link_room_(8 * size) {}

  TRtfTables Tables;
  int DefaultFont = 0;
  std::vector<TRtfGroup> Groups{1};  // each stands in the one before it

  TRtfGroup& Group() { return Groups.back(); }
  TRtfCharState& Character() { return Group().Character; }
  TRtfParaState& Paragraph() { return Group().Paragraph; }
  const TRtfTables::TFontEntry& Font() { return Tables.Font(Character().Font < 0 ? DefaultFont : Character().Font); }

  void SetLink(const std::string& address);  // of the group
  TCharFormat Format();                      // of a run that begins here

 private:
  const TCharFormat& plain_;
  std::vector<std::string> links_;
  std::size_t link_room_;
};
