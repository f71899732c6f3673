/*
 * Helpers that tell where a control lives, reach properties by name and take colours apart. Grids
 * are recognised by class name and read through published properties, so their types are not
 * needed here. The colour functions build on fcGetColorBytes, except the one for image lists,
 * which has special values to keep.
 */
#include "controls/graphic/base/common.h"

#include "controls/services/component_places.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

namespace {

bool IsInDBGrid(const TControl& control) {
  return control.Parent() && fcIsClass(control.Parent()->ClassType(), "TwwDBGrid");
}

// TControl shows PaintingCopy only to its descendants.
bool IsPaintingCopy(const TControl& control) {
  // A pointer to the protected member, named through a descendant, has the type of a TControl
  // member, so it can be applied to a control of any class.
  struct TDescendant : TControl {
    using TControl::PaintingCopy;
  };
  return (control.*&TDescendant::PaintingCopy)() != nullptr;
}

}  // namespace

// Climbs from the class to its ancestors, so a class derived from the named one counts too.
bool fcIsClass(const TClass& type, std::string_view name) {
  return SameText(type.Name(), name) || (type.Parent() && fcIsClass(*type.Parent(), name));
}

bool fcIsInGrid(const TControl& control) { return IsInGrid(control); }
// IsInDBGrid comes first because it also makes sure that there is a parent to ask.
bool fcIsInFocusedDBGrid(const TControl& control) { return IsInDBGrid(control) && control.Parent()->Focused(); }
bool fcIsInDataInspector(const TControl& control) { return IsInDataInspector(control); }
bool fcIsGridPaintCopy(const TControl& control) { return IsInGrid(control) && IsPaintingCopy(control); }
bool fcIsDataInspectorPaintCopy(const TControl& control) {
  return IsInDataInspector(control) && IsPaintingCopy(control);
}

int fcGetDBGridOptions(const TControl& control) {
  // Only the lowest eight options are passed on. 0 means either that none of them is set or that
  // the parent is no such grid.
  return IsInDBGrid(control) ? static_cast<int>(fcGetOrdProp(*control.Parent(), "Options") & 0xFF) : 0;
}

bool fcIsDesigning(const TControl& control) {
  const TCustomForm* form = ParentForm(&control);
  // The form decides when there is one; a control without a form answers for itself.
  return form ? form->Is(csDesigning) : control.Is(csDesigning);
}

// The intersection drops everything but these three keys, such as pressed mouse buttons.
TShiftState fcGetShiftState() { return ShiftState() * TShiftState{ssShift, ssAlt, ssCtrl}; }

// --- Published properties ---------------------------------------------------------------------------------------

std::int64_t fcGetOrdProp(const TObject& object, std::string_view name) { return GetOrdPropertyByName(&object, name); }
void fcSetOrdProp(TObject& object, std::string_view name, std::int64_t value) { SetProperty(object, name, value); }

std::vector<std::string_view> fcGetBooleanPropNames(const TObject& object) {
  std::vector<std::string_view> names;
  for (const TProperty* property : object.ClassType().Properties())
    if (property->Type->Name == "Boolean") names.push_back(property->Name);
  return names;
}

std::vector<TComponent*>* fcGetControlList(TComponent* controller) { return GetControlListProperty(controller); }

void fcSetController(TwwController*& field, TwwController* controller, TComponent& control) {
  AssignController(field, controller, control);
}

// --- Colours ----------------------------------------------------------------------------------------------------

TfcColorBytes fcGetColorBytes(TColor color) {
  // ColorToRGB first turns a system colour into a real one. Red is the lowest byte: 0x00FF8040
  // gives blue 255, green 128 and red 64.
  const auto byte = [value = ColorToRGB(color)](int shift) { return static_cast<int>(value >> shift & 255); };
  return {byte(24), byte(16), byte(8), byte(0)};
}

int fcMaxColorComponent(TColor color) {
  const TfcColorBytes bytes = fcGetColorBytes(color);
  return std::max({bytes.Red, bytes.Green, bytes.Blue});
}

// Two digits at least for each number: 5, 16 and 0 give 051000.
std::string fcBytesToHex(int first, int second, int third) { return Format("%.2x%.2x%.2x", first, second, third); }

std::string fcColorToRGBText(TColor color) {
  const TfcColorBytes bytes = fcGetColorBytes(color);
  return Format("RGB: %d, %d, %d", bytes.Red, bytes.Green, bytes.Blue);
}

std::uint32_t fcColorToImageListColor(TColor color) {
  // Both special colours must be caught before ColorToRGB, since image lists have values of their
  // own for "none" and "default".
  if (color == clNone) return 0xFFFFFFFF;
  if (color == clDefault) return 0xFF000000;
  return ColorToRGB(color);
}
