#pragma once

#include <string>

#include "controls/themed/styles/theme_service.h"

class TThemeManager;

// The functions of a theme library, answered by the one manager that is active. Nothing here raises: what goes wrong,
// and every call while no manager is active, gives E_FAIL, 0, false or nothing. Controls hear of none of this: a
// program switches its style with activation.h.
namespace themed {

// All but IsThemeBackgroundPartiallyTransparent, which is null. IsAppThemed is always true. Closing a theme of the
// active manager keeps it for the next one who asks; closing any other frees it.
const TThemeFunctions& EmulatedFunctions();

TThemeManager* CreateThemeManager(const std::string& file_name);  // null when the file is no visual style
HRESULT FreeThemeManager(TThemeManager* manager);                 // the active one is deactivated first

// An empty scheme is the style's first one. The manager that was active is deactivated, unless this one fails.
HRESULT ActivateThemeManager(TThemeManager* manager, std::u16string_view scheme);
void DeactivateThemeManager();
TThemeManager* GetActiveThemeManager();

}  // namespace themed
