#include "platform/graphics/color.h"

#include <charconv>

#include "platform/core/exceptions.h"
#include "platform/core/text.h"

namespace {

struct TNamed {
  std::string_view Name;
  TColor Color;
  std::string_view Look = {};  // a system colour's value, which is one of the look's own
};

// The plain colours, the system's, and the look's own.
constexpr TNamed Names[] = {{"clBlack", clBlack},
                            {"clMaroon", clMaroon},
                            {"clGreen", clGreen},
                            {"clOlive", clOlive},
                            {"clNavy", clNavy},
                            {"clPurple", clPurple},
                            {"clTeal", clTeal},
                            {"clGray", clGray},
                            {"clSilver", clSilver},
                            {"clRed", clRed},
                            {"clLime", clLime},
                            {"clYellow", clYellow},
                            {"clBlue", clBlue},
                            {"clFuchsia", clFuchsia},
                            {"clAqua", clAqua},
                            {"clWhite", clWhite},
                            {"clScrollBar", clScrollBar, "shade"},
                            {"clBackground", clBackground, "window"},
                            {"clActiveCaption", clActiveCaption, "hide"},
                            {"clInactiveCaption", clInactiveCaption, "line"},
                            {"clMenu", clMenu, "parchment"},
                            {"clWindow", clWindow, "white"},
                            {"clWindowFrame", clWindowFrame, "leather"},
                            {"clMenuText", clMenuText, "darkleather"},
                            {"clWindowText", clWindowText, "ink"},
                            {"clCaptionText", clCaptionText, "white"},
                            {"clActiveBorder", clActiveBorder, "line"},
                            {"clInactiveBorder", clInactiveBorder, "line"},
                            {"clAppWorkSpace", clAppWorkSpace, "window"},
                            {"clHighlight", clHighlight, "green"},
                            {"clHighlightText", clHighlightText, "white"},
                            {"clBtnFace", clBtnFace, "window"},
                            {"clBtnShadow", clBtnShadow, "line"},
                            {"clGrayText", clGrayText, "grey"},
                            {"clBtnText", clBtnText, "darkleather"},
                            {"clInactiveCaptionText", clInactiveCaptionText, "white"},
                            {"clBtnHighlight", clBtnHighlight, "white"},
                            {"cl3DDkShadow", cl3DDkShadow, "leather"},
                            {"cl3DLight", cl3DLight, "shade"},
                            {"clInfoText", clInfoText, "ink"},
                            {"clInfoBk", clInfoBk, "white"},
                            {"clNone", clNone},
                            {"clDefault", clDefault},
                            // The look's own.
                            {"leather", RGB(0x7A, 0x4A, 0x2B)},
                            {"darkleather", RGB(0x4E, 0x2E, 0x1A)},
                            {"hide", RGB(0x75, 0x47, 0x2A)},
                            {"tan", RGB(0xC0, 0x8A, 0x55)},
                            {"brass", RGB(0xC9, 0xA2, 0x4B)},
                            {"sky", RGB(0x7F, 0xA8, 0xC9)},
                            {"blue", RGB(0x1F, 0x5F, 0xA8)},
                            {"gold", RGB(0xEB, 0xCF, 0x86)},
                            {"parchment", RGB(0xFB, 0xF5, 0xE6)},
                            {"shade", RGB(0xEA, 0xDF, 0xC8)},
                            {"window", RGB(0xEF, 0xE6, 0xD2)},
                            {"white", clWhite},
                            {"ink", RGB(0x2E, 0x2A, 0x26)},
                            {"line", RGB(0xA9, 0x85, 0x58)},
                            {"grey", RGB(0xA4, 0x93, 0x7A)},
                            {"green", RGB(0x4F, 0x7F, 0x5B)},
                            {"pine", RGB(0x3A, 0x65, 0x46)},
                            {"red", RGB(0xC2, 0x3B, 0x3B)}};

constexpr std::size_t PlainColors = 16, SystemColors = clSystemColorsEnd - clScrollBar;

constexpr bool SystemColorsComplete() {
  for (std::size_t i = 0; i < SystemColors; ++i)
    if (Names[PlainColors + i].Color != clScrollBar + i || Names[PlainColors + i].Look.empty()) return false;
  return true;
}
static_assert(SystemColorsComplete(), "each system colour of color.h has a line in Names, in the same order");

TSystemColors own_colors = nullptr;

const TNamed* Find(std::string_view name) {
  for (const TNamed& one : Names)
    if (SameText(one.Name, name)) return &one;
  return nullptr;
}

bool Parse(std::string_view word, std::int64_t& value) {
  if (const TNamed* named = Find(word)) return value = named->Color, true;
  if (word.size() < 2 || (word[0] != '#' && word[0] != '$')) return false;
  std::uint32_t number = 0;
  const char* end = word.data() + word.size();
  if (std::from_chars(word.data() + 1, end, number, 16).ptr != end) return false;
  value =
      word[0] == '$' ? number : static_cast<std::uint32_t>(RGB(number >> 16 & 255, number >> 8 & 255, number & 255));
  return true;
}

}  // namespace

TColor ColorToRGB(TColor color) {
  static TColor table[SystemColors];
  if (color < clScrollBar) return color;
  if (own_colors) return own_colors(color);
  if (table[0] == 0)
    for (std::size_t i = 0; i < std::size(table); ++i) table[i] = Find(Names[PlainColors + i].Look)->Color;
  const std::size_t index = color - clScrollBar;
  return index < std::size(table) ? table[index] : clBlack;
}

TColor StringToColor(std::string_view text) {
  std::int64_t value = 0;
  if (!Parse(text, value)) throw EConvertError("\"" + std::string(text) + "\" is not a colour");
  return static_cast<TColor>(value);
}

std::string ColorToString(TColor color) {
  for (const TNamed& one : Names)
    if (one.Color == color) return std::string(one.Name);
  char text[16];
  std::snprintf(text, sizeof text, "$%08X", static_cast<unsigned>(color));
  return text;
}

std::vector<std::string_view> ColorNames() {
  std::vector<std::string_view> all;
  for (std::size_t i = 0; i < PlainColors + SystemColors; ++i) all.push_back(Names[i].Name);
  return all;
}

TOrdinalNames NamesOf(TColor) {
  return {"TColor", "", Parse, [](std::int64_t value) { return ColorToString(static_cast<TColor>(value)); }};
}

void SetSystemColors(TSystemColors colors) { own_colors = colors; }
