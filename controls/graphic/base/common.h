#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/control.h"

class TwwController;

// What the controls of this folder share about classes, properties, numbers and colours. Texts and lists are in
// text_pieces.h, pictures in drawing.h. What nobody calls here is for programs built on these controls.

constexpr std::string_view fcVersion = "4000.01";

// --- Who hosts the control: suites know each other's classes by name --------------------------------------------

bool fcIsClass(const TClass& type, std::string_view name);  // it or an ancestor, in any letter case
bool fcIsInGrid(const TControl& control);                   // "TCustomGrid"
inline bool fcParentIsGrid(const TControl& control) { return fcIsInGrid(control); }
bool fcIsInFocusedDBGrid(const TControl& control);  // "TwwDBGrid" with the focus
bool fcIsInDataInspector(const TControl& control);  // "TwwDataInspector"
bool fcIsGridPaintCopy(const TControl& control);    // it is painting a copy of itself for such a parent
bool fcIsDataInspectorPaintCopy(const TControl& control);
int fcGetDBGridOptions(const TControl& control);  // the first eight of the grid's Options, one bit each; 0 elsewhere
bool fcIsDesigning(const TControl& control);      // its form is being designed, or itself when it has none

// --- The desktop ------------------------------------------------------------------------------------------------

TShiftState fcGetShiftState();  // the keys that are held now, without the mouse's buttons

// No control is the desktop's: none has its theme or a version of its library, and every parent paints under its
// children without being asked to.
inline bool fcThemesActive(const TControl&) { return false; }
inline int fcGetComCtlVersion() { return 0; }
inline void fcClearClipChildren(TWinControl&) {}

// --- Published properties ---------------------------------------------------------------------------------------

std::int64_t fcGetOrdProp(const TObject& object, std::string_view name);        // 0 when there is no such property,
void fcSetOrdProp(TObject& object, std::string_view name, std::int64_t value);  // and nothing happens

// Those of type Boolean, in the order of their tables.
std::vector<std::string_view> fcGetBooleanPropNames(const TObject& object);

std::vector<TComponent*>* fcGetControlList(TComponent* controller);  // null for anything that is no controller

// `field` becomes the controller, or null; the control leaves the old one's list, joins the new one's and hears of its
// end.
void fcSetController(TwwController*& field, TwwController* controller, TComponent& control);

// --- Numbers ----------------------------------------------------------------------------------------------------

constexpr int fcMin(int a, int b) { return std::min(a, b); }
constexpr int fcMax(int a, int b) { return std::max(a, b); }
constexpr int fcIfInt(bool flag, int a, int b) { return flag ? a : b; }
constexpr void fcSetFlag(bool on, unsigned& flags, unsigned mask) { flags = on ? flags | mask : flags & ~mask; }
constexpr void fcSetPoint(TPoint& point, int x, int y) { point = {x, y}; }
inline int fcRectWidth(const TRect& rect) { return rect.Width(); }
inline int fcRectHeight(const TRect& rect) { return rect.Height(); }

// --- Colours; those of the system count with their present value ------------------------------------------------

struct TfcColorBytes {
  int High, Blue, Green, Red;
};
TfcColorBytes fcGetColorBytes(TColor color);
int fcMaxColorComponent(TColor color);
std::string fcBytesToHex(int first, int second, int third);  // six digits, small letters
std::string fcColorToRGBText(TColor color);                  // "RGB: 255, 0, 0"
std::uint32_t fcColorToImageListColor(TColor color);         // clNone is 0xFFFFFFFF, clDefault 0xFF000000
