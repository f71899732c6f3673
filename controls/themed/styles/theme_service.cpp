/*
 * Binds the global function table to what the ThemeLibrary hook returns, empties it again, and
 * opens and closes theme handles through it. A private flag records that the table was filled from
 * a library; only then does a further load return at once and FreeThemeLibrary clear the table.
 */
#include "controls/themed/styles/theme_service.h"

#include <utility>

#include "controls/themed/base/system_tools.h"

namespace themed {

namespace {

bool ThemeLibraryInitialised = false;

}  // namespace

void LoadThemeLibrary() {
  if (ThemeLibraryInitialised || !IsWinXPOrLater || !ThemeLibrary) return;
  const std::optional<TThemeFunctions> functions = ThemeLibrary();
  if (!functions) return;
  ThemeService = *functions;
  ThemesAvailable = ThemeLibraryInitialised = true;
}

void FreeThemeLibrary() {
  if (ThemeLibraryInitialised) ThemeService = {};
  ThemesAvailable = ThemeLibraryInitialised = false;
}

HRESULT GetThemePartSizeByClass(std::u16string_view class_name, TCanvas* canvas, int part, int state, const TRect* rect,
                                TThemeSize kind, TSize& size) {
  TThemeHandle theme;
  theme.Open(nullptr, class_name);
  // Null both when no themes are available and when the class is unknown.
  if (!theme.Get()) return E_NOTIMPL;
  return ThemeService.GetThemePartSize(theme.Get(), canvas, part, state, rect, kind, size);
}

void TThemeHandle::Open(TWinControl* window, std::u16string_view class_name) {
  Close();
  if (ThemesAvailable && ThemeService.OpenThemeData) handle_ = ThemeService.OpenThemeData(window, class_name);
}

void TThemeHandle::Close() {
  // The member is cleared first, so a second Close does nothing. Once themes are gone, the handle
  // is dropped without a call.
  const HTHEME handle = std::exchange(handle_, nullptr);
  if (handle && ThemesAvailable && ThemeService.CloseThemeData) ThemeService.CloseThemeData(handle);
}

}  // namespace themed
