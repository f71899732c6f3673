#pragma once

#include "platform/ui/form.h"

class TwwController;

// In which grid, form and controller a component is.

bool IsInGrid(const TControl& control);  // the control's parent is a grid
bool IsInDataInspector(const TControl& control);

// The nearest form or frame among the component and its owners, or null.
TComponent* GetOwnerFormOrFrame(TComponent* component);

// Scales a length that was drawn for 96 pixels an inch.
constexpr int ScaleByPixelsPerInch(int value, int pixels_per_inch) { return value * pixels_per_inch / 96; }

std::vector<TComponent*>* GetControlListProperty(TComponent* controller);  // null for anything that is no controller

// The work of a control's SetController: the control leaves the old controller's list and joins the new one's, which
// may be null. The control itself clears `field` in its Notification when the controller goes.
void AssignController(TwwController*& field, TwwController* controller, TComponent& component);
