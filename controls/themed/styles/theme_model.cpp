/*
 * Carries the default behaviour of themes and managers. A manager makes a theme when its class is
 * first asked for and owns it through plain pointers in a map; a theme that is freed otherwise
 * reports through OnDestroy and is taken off that map. The addresses of living themes are kept in
 * one set for the whole program, so a handle can be checked before it is followed. The system's
 * own values are fixed here, except the colours, which go through routines that an active style
 * can answer.
 */
#include "controls/themed/styles/theme_model.h"

#include <set>

#include "controls/themed/base/system_tools.h"
#include "controls/themed/styles/system_colors.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/ui/message.h"
#include "platform/ui/win_control.h"

using namespace themed;

namespace {

// The values are the numbers of the texts that LoadStr fetches, so a new one belongs at the end:
// inserted earlier, it would shift those behind it, such as sColor at 65253.
enum TComplaint { sPart = 65250, sColorScheme, sBool, sColor, sFont, sInt, sSize, sString };

EThemeError Unknown(TComplaint what, int id) { return EThemeError(Format(LoadStr(what), id)); }

// The place of an id among those of its kind.
int Among(int id, int first, int last, TComplaint what) {
  if (id < first || id > last) throw Unknown(what, id);
  return id - first;
}

int ColorIndexOf(int id) {
  // Ids 1601 to 1631 become indexes 0 to 30. The alternate face, 1626, is taken as 1616 first and
  // so gives 15, not 25.
  return Among(id == TMT_BUTTONALTERNATEFACE ? TMT_BTNFACE : id, TMT_SCROLLBAR, TMT_MENUBAR, sColor);
}

TTheme& Asked(HTHEME theme, TComplaint what, int id) {
  if (!IsTheme(theme)) throw Unknown(what, id);
  return *static_cast<TTheme*>(theme);
}

// Never freed: a style that is followed ends only with the program's last static object.
std::set<const void*>& LivingThemes() {
  static auto& themes = *new std::set<const void*>;
  return themes;
}

}  // namespace

bool themed::IsTheme(const void* handle) { return LivingThemes().contains(handle); }

void themed::CopyToBuffer(std::span<char16_t> buffer, std::u16string_view text) {
  // `copy` returns how many characters it took, which is where the zero goes: "Saddlery" into 6
  // places leaves "Saddl" and a zero at 5. Without the test, size() - 1 would wrap for an empty
  // buffer.
  if (!buffer.empty()) buffer[text.copy(buffer.data(), buffer.size() - 1)] = 0;
}

EThemeError themed::UnknownColorScheme(std::u16string_view scheme) {
  return EThemeError(Format(LoadStr(sColorScheme), NarrowForShow(scheme)));
}

// --- A theme ---------------------------------------------------------------------------------------------------------

TTheme::TTheme(TThemeManager* manager) : manager_(manager) { LivingThemes().insert(this); }

TTheme::~TTheme() {
  // Comes first, so the handler still meets a theme that has its parts and that IsTheme accepts.
  Quietly([&] { DoDestroy(); });
  TTheme::ClearParts();
  LivingThemes().erase(this);
}

TThemePart* TTheme::GetPart(int id) {
  for (const auto& [own_id, part] : parts_)
    if (own_id == id) return part.get();
  return nullptr;
}

TThemePart& TTheme::Part(int id) {
  TThemePart* part = GetPart(id);
  if (!part) throw Unknown(sPart, id);
  return *part;
}

bool TTheme::GetThemeSysBool(int id) {
  if (id != TMT_FLATMENUS) throw Unknown(sBool, id);
  return true;
}

TColor TTheme::GetThemeSysColor(int id) { return GetSysColor(ColorIndexOf(id)); }
std::optional<TBrush> TTheme::GetThemeSysColorBrush(int id) { return GetSysColorBrush(ColorIndexOf(id)); }

// Ids 801 and 802 are bold. Only the colour of `font` survives, and a wrong id raises before
// anything is changed.
void TTheme::GetThemeSysFont(int id, TFont& font) {
  const bool of_caption = Among(id, TMT_CAPTIONFONT, TMT_ICONTITLEFONT, sFont) < 2;
  TFont own;
  own.SetColor(font.Color());
  if (of_caption) own.SetStyle({fsBold});
  font = own;
}

void TTheme::GetThemeSysInt(int id, int& value) {
  constexpr int values[] = {TMetrics::PixelsPerInch, TMetrics::PixelsPerInch, 32};
  value = values[Among(id, TMT_DPIX, TMT_MINCOLORDEPTH, sInt)];
}

int TTheme::GetThemeSysSize(int id) {
  constexpr int bar = TMetrics::ScrollBar, caption = 24, small = 18, menu = 24;
  // One size for each id from 1201 to 1209, in order: 1204 has index 3 and gives 24.
  constexpr int sizes[] = {TMetrics::Border, bar, bar, caption, caption, small, small, menu, menu};
  return sizes[Among(id, TMT_SIZINGBORDERWIDTH, TMT_MENUBARHEIGHT, sSize)];
}

void TTheme::GetThemeSysString(int id, Buffer text) {
  if (id < TMT_CSSNAME || id > TMT_XMLNAME || text.empty()) throw Unknown(sString, id);
  CopyToBuffer(text, {});
}

// --- The manager -----------------------------------------------------------------------------------------------------

const std::u16string& TThemeManager::NameAt(const TNames& names, std::int64_t index) {
  if (index < 0 || index >= std::ssize(names))
    throw EStringListError(Format("List index [%d] out of bounds...", index));
  return names[static_cast<std::size_t>(index)];
}

void TThemeManager::UnloadTheme() {
  ClearThemes();
  color_schemes_.clear();
  file_name_.clear();
}

void TThemeManager::SetColorScheme(Text scheme) {
  if (!scheme.empty() && std::ranges::count(color_schemes_, scheme) == 0) throw UnknownColorScheme(scheme);
  color_scheme_ = std::u16string(scheme);
}

// A null from CreateTheme is not remembered, so the next call asks it again.
TTheme* TThemeManager::GetTheme(Text class_name) {
  if (const auto listed = themes_.find(std::u16string(class_name)); listed != themes_.end()) return listed->second;
  std::unique_ptr<TTheme> made = CreateTheme(class_name);
  TTheme* const theme = made.get();
  AddTheme(class_name, std::move(made));
  return theme;
}

void TThemeManager::AddTheme(Text class_name, std::unique_ptr<TTheme> theme) {
  if (!theme) return;
  theme->OnDestroy = {this, &TThemeManager::RemoveTheme};
  TTheme*& place = themes_[std::u16string(class_name)];
  // The new theme is in place before the old one is deleted. The old one's destructor calls
  // RemoveTheme, which would otherwise erase the very entry that `place` refers to.
  delete std::exchange(place, theme.release());
}

int TThemeManager::IndexOfTheme(const TTheme* theme) const {
  const auto listed = std::ranges::find_if(themes_, [&](const auto& entry) { return entry.second == theme; });
  return listed == themes_.end() ? -1 : static_cast<int>(std::distance(themes_.begin(), listed));
}

void TThemeManager::RemoveTheme(TObject* theme) {
  std::erase_if(themes_, [&](const auto& entry) { return entry.second == theme; });
}

void TThemeManager::ClearThemes() {
  // The map is emptied first, so nothing that a destructor runs finds half-deleted themes in it.
  // IsTheme is asked each time because deleting one theme may already have freed another.
  for (const auto& [name, theme] : std::exchange(themes_, {})) {
    if (!IsTheme(theme)) continue;
    theme->manager_ = nullptr;
    theme->OnDestroy = nullptr;
    delete theme;
  }
}

void TThemeManager::DrawThemeParentBackground(TWinControl* window, TCanvas& canvas, const TRect* rect) {
  TWinControl* const parent = window ? window->Parent() : nullptr;
  if (!parent) return;
  // For a window at (10, 20) in its parent and no `rect`, `origin` is (10, 20) and the canvas
  // moves by (-10, -20).
  const TPoint origin = parent->ScreenToClient(window->ClientToScreen(rect ? rect->TopLeft() : TPoint{}));
  TCanvas moved(canvas, parent->ClientRect().Moved(-origin.X, -origin.Y));
  TMessage message(TMessage::PaintBackground);
  message.Canvas = &moved;
  parent->Perform(message);
}

void TThemeManager::GetCurrentThemeName(Buffer file_name, Buffer color_scheme, Buffer size_name) {
  std::u16string bytes;
  // Unsigned, or a byte such as 0xC3 would become 0xFFC3 where char is signed.
  for (const unsigned char byte : file_name_) bytes += byte;
  CopyToBuffer(file_name, bytes);
  CopyToBuffer(color_scheme, color_scheme_);
  CopyToBuffer(size_name, {});
}

void TThemeManager::GetThemeDocumentationProperty(Text, Text property, Buffer value) {
  if (!property.empty()) CopyToBuffer(value, {});
}

bool TThemeManager::GetThemeSysBool(HTHEME theme, int id) { return Asked(theme, sBool, id).GetThemeSysBool(id); }
TColor TThemeManager::GetThemeSysColor(HTHEME theme, int id) { return Asked(theme, sColor, id).GetThemeSysColor(id); }
int TThemeManager::GetThemeSysSize(HTHEME theme, int id) { return Asked(theme, sSize, id).GetThemeSysSize(id); }

std::optional<TBrush> TThemeManager::GetThemeSysColorBrush(HTHEME theme, int id) {
  return Asked(theme, sColor, id).GetThemeSysColorBrush(id);
}

// For a handle that is none, Asked raises first and `font` stays as it was.
void TThemeManager::GetThemeSysFont(HTHEME theme, int id, TFont& font) {
  Asked(theme, sFont, id).GetThemeSysFont(id, font);
}

void TThemeManager::GetThemeSysInt(HTHEME theme, int id, int& value) {
  Asked(theme, sInt, id).GetThemeSysInt(id, value);
}

void TThemeManager::GetThemeSysString(HTHEME theme, int id, Buffer text) {
  Asked(theme, sString, id).GetThemeSysString(id, text);
}
