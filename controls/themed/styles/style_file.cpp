/*
 * Opens a visual-style module and turns its text resources into settings. LoadTheme reads the
 * file's description and its scheme names; SetColorScheme finds the text of one scheme, loads it
 * into scheme_ini_ and fills metrics_ from it. Themes are made from these, so a switch of scheme
 * frees the ones that exist. Text and name lists all come through ReadText, which needs an open
 * module.
 */
#include "controls/themed/styles/style_file.h"

#include "controls/themed/base/stream_tools.h"
#include "controls/themed/base/system_tools.h"
#include "controls/themed/styles/style_classes.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/graphics/rich_characters.h"

using namespace themed;

// --- Resources -------------------------------------------------------------------------------------------------------

std::u16string TWindowsXPThemeManager::ReadText(std::string_view type, std::string_view name) const {
  if (!module_) throw EResNotFound(Format("Resource %s not found", name));
  return WideOfBytes(module_->LoadResource(type, name));
}

TThemeManager::TNames TWindowsXPThemeManager::ReadNames(std::string_view type) const {
  const std::u16string list = ReadText(type, "#1");
  TNames names;
  // Each name ends with a zero, and an empty name ends the list: "Tan", 0, "Pine", 0, 0 is read at
  // 0 and 4 and stops at 9. Without the closing zeros the string's own terminator ends the last
  // name.
  for (std::size_t at = 0; at < list.size() && list[at] != 0; at += names.back().size() + 1)
    names.emplace_back(&list[at]);
  return names;
}

void TWindowsXPThemeManager::ReadIni(std::string_view name, TElIniFile& store,
                                     std::string (&encode)(std::u16string_view)) const {
  std::u16string text = ReadText("TEXTFILE", name);
  // A byte order mark would otherwise stand before the first section's bracket.
  if (text.starts_with(u'\uFEFF')) text.erase(0, 1);
  TMemoryStream stream(encode(text));
  store.LoadFromStream(stream);
}

// --- The file and its schemes ----------------------------------------------------------------------------------------

void TWindowsXPThemeManager::LoadTheme(const std::string& file_name) {
  module_ = TResourceModule::Open(file_name);
  if (!module_) throw EThemeError(Format("Invalid theme file name [%s]", file_name));
  ReadIni("THEMES_INI", theme_ini_, WideToUtf8);
  // Cleared first, so that no names of the former file are left if reading the new ones raises.
  color_schemes_.clear();
  color_schemes_ = ReadNames("COLORNAMES");
  TThemeManager::LoadTheme(file_name);
}

void TWindowsXPThemeManager::UnloadTheme() {
  // Goes first, while the module and the settings that the themes were made from still exist.
  TThemeManager::UnloadTheme();
  scheme_ini_.Clear();
  theme_ini_.Clear();
  module_.reset();
}

void TWindowsXPThemeManager::SetColorScheme(Text scheme) {
  if (scheme.empty() && !color_schemes_.empty()) scheme = color_schemes_.front();
  const auto listed = std::ranges::find(color_schemes_, scheme);
  if (!scheme.empty() && listed == color_schemes_.end()) throw UnknownColorScheme(scheme);
  const std::int64_t index = scheme.empty() ? -1 : listed - color_schemes_.begin();

  const TNames texts = ReadNames("FILERESNAMES");
  // Texts are listed scheme by scheme, one for each size: with 3 sizes the second scheme starts at
  // entry 1 * 3 = 3. Without scheme names the index is -1, and NameAt refuses a negative entry.
  const std::int64_t entry = texts.empty() ? 0 : index * std::ssize(ReadNames("SIZENAMES"));
  if (entry >= std::ssize(texts)) throw EWindowsXPThemeError("Cannot find an appropriate scheme section");
  scheme_ini_.SetBinaryMode(false);
  scheme_ini_.SetSimple(true);
  ReadIni(NarrowForShow(NameAt(texts, entry)), scheme_ini_, NarrowForShow);

  // Waits until the new text has been read, so a scheme that cannot be found frees nothing.
  ClearThemes();
  metrics_.LoadFromIni(scheme_ini_);
  TThemeManager::SetColorScheme(scheme);
}

std::unique_ptr<TTheme> TWindowsXPThemeManager::CreateTheme(Text class_name) {
  return CreateClassTheme(NarrowForShow(class_name), this);
}

// --- What it says of itself ------------------------------------------------------------------------------------------

std::u16string TWindowsXPThemeManager::GetDisplayName() {
  std::string name;
  if (!theme_ini_.ReadString("Documentation", "DisplayName", {}, name))
    throw EWindowsXPThemeError("No display name for this theme");
  return Utf8ToWide(name);
}

std::u16string TWindowsXPThemeManager::GetColorSchemeDisplayName(Text scheme) {
  std::string name;
  // A missing entry is no error here, unlike in GetDisplayName: the name just stays empty.
  theme_ini_.ReadString("ColorScheme." + WideToUtf8(scheme), "DisplayName", {}, name);
  return Utf8ToWide(Trim(name));
}

void TWindowsXPThemeManager::GetThemeDocumentationProperty(Text, Text property, Buffer value) {
  if (value.empty()) throw EWindowsXPThemeError("Invalid function parameter");
  std::string text;
  if (!theme_ini_.ReadString("Documentation", WideToUtf8(property), {}, text))
    throw EWindowsXPThemeError(Format("Documenation property [%s] is undefined", NarrowForShow(property)));
  CopyToBuffer(value, Utf8ToWide(text));
}

TColor TWindowsXPThemeManager::GetThemeSysColor(HTHEME theme, int id) {
  return theme ? TThemeManager::GetThemeSysColor(theme, id) : metrics_.GetColor(id);
}

std::optional<TBrush> TWindowsXPThemeManager::GetThemeSysColorBrush(HTHEME theme, int id) {
  return theme ? TThemeManager::GetThemeSysColorBrush(theme, id) : metrics_.GetColorBrush(id);
}
