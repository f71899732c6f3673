/*
 * Fills one map per kind of desktop setting from a scheme's ini and answers lookups in them by id.
 * Loading passes lists of key names through one reader, which pairs each text it finds with an id,
 * and the texts are then parsed into the map of their kind. The getters share one lookup that
 * raises for a missing id. Brushes are made from the colours on demand and kept until the next
 * load or FreeBrushes.
 */
#include "controls/themed/styles/style_metrics.h"

#include "controls/themed/base/settings_store.h"
#include "controls/themed/base/system_tools.h"
#include "platform/core/format.h"

using namespace themed;

namespace {

constexpr std::size_t LongestFace = 31;
constexpr int MostPoints = 1000;

using TKeys = std::initializer_list<const char*>;  // in the order of their ids

// clang-format off
constexpr TKeys ColorKeys = {
    "ScrollBar", "Background", "ActiveCaption", "InactiveCaption", "Menu", "Window", "WindowFrame", "MenuText",
    "WindowText", "CaptionText", "ActiveBorder", "InactiveBorder", "AppWorkspace", "Highlight", "HighlightText",
    "BtnFace", "BtnShadow", "GrayText", "BtnText", "InactiveCaptionText", "BtnHighlight", "DkShadow3D", "Light3D",
    "InfoText", "InfoBk", "ButtonAlternateFace", "HotTracking", "GradientActiveCaption", "GradientInactiveCaption",
    "MenuHilight", "MenuBar"};
constexpr TKeys FontKeys = {
    "CaptionFont", "SmallCaptionFont", "MenuFont", "StatusFont", "MsgBoxFont", "IconTitleFont"};
constexpr TKeys SizeKeys = {
    "BorderWidth", "ScrollbarWidth", "ScrollbarHeight", "CaptionBarWidth", "CaptionBarHeight", "SMCaptionBarWidth",
    "SMCaptionBarHeight", "MenuBarWidth", "MenuBarHeight"};
// clang-format on

// The texts of those keys that the scheme has, by their ids.
std::map<int, std::string> Read(TElIniFile& scheme, int id, TKeys keys) {
  std::map<int, std::string> texts;
  for (const char* key : keys) {
    if (std::string text; scheme.ReadString("\\SysMetrics", key, {}, text)) texts[id] = text;
    // The id moves on for a missing key too: without ScrollBar, Background still gets
    // TMT_SCROLLBAR + 1.
    ++id;
  }
  return texts;
}

// The result refers into the map, so it must not be held across a load.
template <class T>
const T& Defined(const std::map<int, T>& values, int id) {
  const auto found = values.find(id);
  if (found == values.end()) throw EWindowsXPThemeError(Format("System metrics property [%d] is undefined", id));
  return found->second;
}

}  // namespace

void TWindowsXPThemeMetrics::LoadFromIni(TElIniFile& scheme) {
  *this = {};
  for (const auto& [id, text] : Read(scheme, TMT_FLATMENUS, {"FlatMenus"})) bools_[id] = ParseBool(text, false);
  for (const auto& [id, text] : Read(scheme, TMT_SCROLLBAR, ColorKeys)) colors_[id] = ParseColor(text, clBlack);
  // A font that ParseFont rejects stays undefined, whereas a number that cannot be read becomes 0
  // and counts as defined.
  for (const auto& [id, text] : Read(scheme, TMT_CAPTIONFONT, FontKeys))
    if (ThemeFontSpec font; ParseFont(text, font)) fonts_[id] = font;
  for (const auto& [id, text] : Read(scheme, TMT_DPIX, {"DpiX", "DpiY", "MinColorDepth"}))
    ints_[id] = StrToIntDef(text, 0);
  for (const auto& [id, text] : Read(scheme, TMT_SIZINGBORDERWIDTH, SizeKeys)) sizes_[id] = StrToIntDef(text, 0);
  strings_ = Read(scheme, TMT_CSSNAME, {"CssName", "XmlName"});
}

bool TWindowsXPThemeMetrics::GetBool(int id) const { return Defined(bools_, id); }
TColor TWindowsXPThemeMetrics::GetColor(int id) const { return Defined(colors_, id); }
int TWindowsXPThemeMetrics::GetInt(int id) const { return Defined(ints_, id); }
int TWindowsXPThemeMetrics::GetSize(int id) const { return Defined(sizes_, id); }

void TWindowsXPThemeMetrics::GetFont(int id, TFont& font) const {
  const ThemeFontSpec& wanted = Defined(fonts_, id);
  // Changes go to a copy, so the caller's font is untouched if a step raises.
  TFont made = font;
  made.SetName(wanted.Face.substr(0, LongestFace));
  // At 96 pixels per inch, 9 points give -MulDiv(9, 96, 72) = -12. The clamp bounds the result for
  // absurd sizes.
  made.SetHeight(-MulDiv(std::clamp(wanted.Size, -MostPoints, MostPoints), TMetrics::PixelsPerInch, 72));
  made.SetStyle(wanted.Style);
  font = made;
}

std::optional<TBrush> TWindowsXPThemeMetrics::GetColorBrush(int id) const {
  // Tested first because GetColor would raise.
  if (!colors_.contains(id)) return {};
  return brushes_.try_emplace(id, TBrush{GetColor(id)}).first->second;
}
