#pragma once

#include <map>

#include "platform/ui/input.h"

class TCoolWindowPopup;
class TmeFocusImage;

// The drop-down menus of a tool bar. Each opens when the mouse comes over its button, and closes when the mouse goes
// elsewhere than into the menu. Until then its button stays lit.
class THoverMenus : private TInputObserver {
 public:
  THoverMenus();
  void Add(TmeFocusImage& button, TCoolWindowPopup& menu);
  void DropDown(TmeFocusImage& button);  // its menu, below it

 private:
  bool Observe(const TInput& input) override;
  void CloseLeft();  // those from which the mouse has gone

  std::map<TmeFocusImage*, TCoolWindowPopup*> menus_;
  const TWinControl* under_mouse_ = nullptr;  // a menu opened by a key stays while the mouse only trembles there
};
