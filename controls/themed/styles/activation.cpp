#include "controls/themed/styles/activation.h"

#include <array>
#include <bit>

#include "controls/themed/base/messages.h"
#include "controls/themed/base/system_tools.h"
#include "controls/themed/styles/emulation.h"
#include "controls/themed/styles/system_colors.h"
#include "controls/themed/styles/theme_model.h"
#include "platform/core/meanwhile.h"
#include "platform/ui/application.h"
#include "platform/ui/shell.h"

namespace themed {

namespace {

// --- The table -------------------------------------------------------------------------------------------------------

TThemeFunctions saved_functions{};
bool SavedThemesAvailable = false, installed = false;

void InstallThemeEmulation() {
  if (std::exchange(installed, true)) return;
  SavedThemesAvailable = std::exchange(ThemesAvailable, true);
  saved_functions = std::exchange(ThemeService, EmulatedFunctions());
  ThemeService.IsThemeBackgroundPartiallyTransparent = saved_functions.IsThemeBackgroundPartiallyTransparent;
}

// CloseThemeData goes back last. Where there was no function before, the emulated one stays; without a manager it only
// fails.
void RestoreThemeFunctions() {
  if (!installed) return;
  using TEntries = std::array<void (*)(), sizeof(TThemeFunctions) / sizeof(void (*)())>;  // the table has nothing else
  const auto before = std::bit_cast<TEntries>(saved_functions);
  auto entries = std::bit_cast<TEntries>(EmulatedFunctions());
  for (std::size_t i = 0; i < entries.size(); ++i)
    if (before[i]) entries[i] = before[i];
  ThemeService = std::bit_cast<TThemeFunctions>(entries);
  ThemeService.CloseThemeData = EmulatedFunctions().CloseThemeData;
}

void RestoreCloseThemeData() {
  if (!std::exchange(installed, false)) return;
  if (saved_functions.CloseThemeData) ThemeService.CloseThemeData = saved_functions.CloseThemeData;
  ThemesAvailable = SavedThemesAvailable;
}

// --- Colours ---------------------------------------------------------------------------------------------------------

std::array<TColor, SystemColorCount> captured_colors;
TColor (*saved_get_color)(int) = nullptr;
std::optional<TBrush> (*saved_get_brush)(int) = nullptr;

int ColorIdOf(int index) { return TMT_SCROLLBAR + index == TMT_BUTTONALTERNATEFACE ? 0 : TMT_SCROLLBAR + index; }

TColor ThemedGetSysColor(int index) {
  if (index < 0 || index >= SystemColorCount) return clBlack;
  if (!ThemeService.GetThemeSysColorBrush(nullptr, ColorIdOf(index))) return captured_colors[index];
  return ThemeService.GetThemeSysColor(nullptr, ColorIdOf(index));
}

std::optional<TBrush> ThemedGetSysColorBrush(int index) {
  if (index < 0 || index >= SystemColorCount) return {};
  return ThemeService.GetThemeSysColorBrush(nullptr, ColorIdOf(index)).value_or(TBrush{captured_colors[index]});
}

void HookSystemColors() {
  if (saved_get_color) return;
  for (int index = 0; index < SystemColorCount; ++index) captured_colors[index] = GetSysColor(index);
  PatchWithJump(&GetSysColor, ThemedGetSysColor, &saved_get_color);
  PatchWithJump(&GetSysColorBrush, ThemedGetSysColorBrush, &saved_get_brush);
  SetSystemColors([](TColor color) { return GetSysColor(static_cast<int>(color - clScrollBar)); });
}

void UnhookSystemColors() {
  if (!saved_get_color) return;
  SetSystemColors(nullptr);
  RestorePatch(&GetSysColor, saved_get_color);
  RestorePatch(&GetSysColorBrush, saved_get_brush);
}

// --- Windows ---------------------------------------------------------------------------------------------------------

void Gather(TWinControl& window, std::vector<TRef<TWinControl>>& all) {
  all.emplace_back(&window);
  for (TControl* child : window.Controls())
    if (auto* windowed = dynamic_cast<TWinControl*>(child)) Gather(*windowed, all);
}

// Any of them may free or move the others, and one that fails must not leave the rest with a style that is gone.
template <class Visit>
void ForEachWindow(Visit visit) {
  std::vector<TRef<TWinControl>> all;
  for (TWinControl* top : TopWindows())
    if (!top->Parent()) Gather(*top, all);
  for (const TRef<TWinControl>& window : all) {
    try {
      if (window.Get()) visit(*window.Get());
    } catch (const std::exception& error) {
      Application().HandleException(error);
    }
  }
}

void BroadcastChange() {
  BroadcastThemeMessage(EL_THEMECHANGED);
  BroadcastThemeMessage(TMessage::SystemColorsChanged);
  ForEachWindow([](TWinControl& window) { window.Invalidate(); });  // frames too
  BroadcastThemeMessage(TMessage::ColorChanged);
}

bool following = false, StoppingFollow = false;
TThemeManager* followed = nullptr;  // the one that FollowSystemTheme made; nobody else releases it

}  // namespace

void BroadcastThemeMessage(TMessage::TKind kind) {
  ForEachWindow([&](TWinControl& window) {
    TMessage message(kind);
    window.Perform(message);
  });
}

// --- Managers --------------------------------------------------------------------------------------------------------

TThemeManager* NewThemeManager(const std::string& file_name) { return CreateThemeManager(file_name); }
TThemeManager* ActiveThemeManager() { return GetActiveThemeManager(); }

HRESULT ReleaseThemeManager(TThemeManager* manager) {
  if (!manager) return S_OK;
  if (manager == followed) followed = nullptr;
  if (manager == ActiveThemeManager()) DeactivateTheme();
  return FreeThemeManager(manager);
}

HRESULT ActivateTheme(TThemeManager* manager, std::u16string_view scheme) {
  TThemeManager* const before = ActiveThemeManager();
  const HRESULT result = ActivateThemeManager(manager, scheme);
  if (Failed(result)) return result;
  InstallThemeEmulation();
  HookSystemColors();
  if (before != manager) ReleaseThemeManager(before);
  BroadcastChange();
  following = false;
  return result;
}

void DeactivateTheme() {
  UnhookSystemColors();
  RestoreThemeFunctions();
  DeactivateThemeManager();
  BroadcastChange();  // the controls close their handles, which only the emulation knows
  RestoreCloseThemeData();
  if (IsWinXPOrLater && !StoppingFollow) FollowSystemTheme();
}

// --- The desktop's own style -----------------------------------------------------------------------------------------

bool FollowingSystemTheme() { return following && ActiveThemeManager(); }

void FollowSystemTheme() {
  if (following || !ThemeService.IsThemeActive || !ThemeService.IsThemeActive()) return;
  std::array<char16_t, 1024> file{};
  std::array<char16_t, 100> scheme{};
  if (!ThemeService.GetCurrentThemeName || Failed(ThemeService.GetCurrentThemeName(file, scheme, {}))) return;
  TThemeManager* const manager = NewThemeManager(std::string(file.begin(), std::ranges::find(file, 0)));
  if (!manager) return;
  const bool failed = Failed(ActivateTheme(manager, {scheme.begin(), std::ranges::find(scheme, 0)}));
  ReleaseThemeManager(failed ? manager : std::exchange(followed, manager));
  following = true;
}

void StopFollowingSystemTheme() {
  if (!std::exchange(following, false)) return;
  const TMeanwhile stopping(StoppingFollow, true);
  ReleaseThemeManager(followed);
}

namespace {
TElThemeWatcher watcher;
}

TElThemeWatcher& ThemeWatcher() { return watcher; }

}  // namespace themed

using namespace themed;

TElThemeWatcher::TElThemeWatcher() {
  LoadThemeLibrary();
  following = StoppingFollow = false;
  if (IsWinXPOrLater) FollowSystemTheme();
}

TElThemeWatcher::~TElThemeWatcher() {
  if (IsWinXPOrLater) StopFollowingSystemTheme();
  if (followed != ActiveThemeManager()) ReleaseThemeManager(followed);
  following = false;
  FreeThemeLibrary();
}

void TElThemeWatcher::ThemeChanged() {
  if (following) {
    StopFollowingSystemTheme();
    FollowSystemTheme();
    following = true;  // also where the new style cannot be had: the one after it is tried again
  }
  BroadcastChange();
}
