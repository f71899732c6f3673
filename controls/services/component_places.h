#pragma once

#include "platform/ui/form.h"

class TwwController;

// Where a component is: in which grid, form and controller.

bool IsInGrid(const TControl& control);  // its parent is one
bool IsInDataInspector(const TControl& control);
TCustomForm* GetOwnerForm(TComponent* component);        // the first among itself and its owners
TComponent* GetOwnerFormOrFrame(TComponent* component);  // or the frame that comes before it

// A length that was drawn for 96 pixels an inch.
constexpr int ScaleByPixelsPerInch(int value, int pixels_per_inch) { return value * pixels_per_inch / 96; }

std::vector<TComponent*>* GetControlListProperty(TComponent* controller);  // null for anything that is no controller

// For a control's SetController: leaves the old controller's list and joins the new one's. Null: none. The control
// clears `field` in its Notification when the controller goes.
void AssignController(TwwController*& field, TwwController* controller, TComponent& component);
