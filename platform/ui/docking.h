#pragma once

#include "platform/ui/form.h"

// Controls that change their place: DragKind dkDock lets the user carry one into a dock site or out of it, the calls
// below do the same for the program. Aligned controls keep their Align in the new place.

// Where a control is docked; null outside of dock sites.
TWinControl* HostDockSite(const TControl& control);

// Null takes it out of its parent. False: the site that it would leave refused in OnUnDock.
bool DockControl(TControl& control, TWinControl* site, TPoint at);

// Into a window of its own, with the control exactly there on the screen. One that floats already is moved.
bool FloatControl(TControl& control, TPoint screen);
bool IsFloating(const TControl& control);

// The window of a floating control. Closing it puts the control back where it was before.
class TToolDockForm : public TCustomForm {
  CLASS_OF(TToolDockForm, TCustomForm)
 public:
  explicit TToolDockForm(TComponent* owner);

  TControl* Docked() const { return docked_.Get(); }
  static void Float(TControl& control, TPoint screen);

  void Notification(TComponent* component, TOperation operation) override;

 protected:
  void VisibleChanged() override;
  void AlignControls(TControl* changed, TRect& rest) override;  // follows the control's size
  bool RealignsFor(const TControl&) const override { return true; }

 private:
  TRef<TControl> docked_;
  TRef<TWinControl> home_;
  TRect home_place_;
  bool fitting_ = false;
};
