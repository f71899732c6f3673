#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/graphics/color.h"
#include "platform/graphics/rtf_tokens.h"

constexpr int SymbolCharset = 2;

// What the head of an RTF text defines for its body. Each Read takes the rest of its table's group.
class TRtfTables {
 public:
  struct TFontEntry {
    std::string Face;  // empty: not given
    int Charset = 0, Pitch = 0;
    int CodePage = 0;  // 0: the text's
  };

  void ReadFonts(TRtfLexer& lexer, int code_page);
  void ReadColors(TRtfLexer& lexer);
  void ReadLists(TRtfLexer& lexer);
  void ReadListOverrides(TRtfLexer& lexer);

  const TFontEntry& Font(int number) const;
  TColor Color(int number, TColor automatic) const;
  bool IsBulletList(int number, int level) const;  // of \ls and \ilvl

 private:
  std::map<int, TFontEntry> fonts_;
  std::vector<TColor> colors_;              // clNone: automatic
  std::map<int, std::vector<bool>> lists_;  // by their ids: which levels have bullets
  std::map<int, int> list_ids_;             // by \ls
};
