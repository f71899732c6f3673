#pragma once

#include <string>

#include "controls/themed/styles/theme_service.h"
#include "platform/ui/message.h"

class TThemeManager;

// Switches the whole program to a visual style, and back:
//
//   TThemeManager* style = themed::NewThemeManager(file_name);
//   if (style) themed::ActivateTheme(style, u"");
//   ...
//   themed::ReleaseThemeManager(style);
//
// While one is active the suite's controls are drawn from it, and the system's colours are its own for all controls.
// Nothing here raises.
namespace themed {

TThemeManager* NewThemeManager(const std::string& file_name);  // null when the file is no visual style
HRESULT ReleaseThemeManager(TThemeManager* manager);           // frees it; the active one is deactivated first
TThemeManager* ActiveThemeManager();

// An empty scheme is the style's first one. Another manager that was active is released. After a failure all is as it
// was.
HRESULT ActivateTheme(TThemeManager* manager, std::u16string_view scheme);

// Back to the theme library's style, or without one to the classic look. The manager stays alive.
void DeactivateTheme();

// Activates the file that the theme library names as its current one, if it does, and whenever that changes.
void FollowSystemTheme();
void StopFollowingSystemTheme();
bool FollowingSystemTheme();

// To every windowed control in every window, hidden ones too: once, and to parents before their children.
void BroadcastThemeMessage(TMessage::TKind kind);

}  // namespace themed

// Binds the theme library and follows its style for as long as it lives. One does from the program's start to its end.
class TElThemeWatcher {
 public:
  TElThemeWatcher();
  ~TElThemeWatcher();
  TElThemeWatcher(const TElThemeWatcher&) = delete;

  void ThemeChanged();  // for whoever learns that the desktop has another style
};

namespace themed {
TElThemeWatcher& ThemeWatcher();
}
