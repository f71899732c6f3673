#pragma once

#include <string>

#include "controls/chrome/popup_menu.h"

// The riders, below the commands about them. What is typed here is a rider's name and leads to her: "Daisy" must not
// delete whose book is open. So the commands have their letters with Alt only.
class TUsersMenu : public TCoolWindowPopup {
  CLASS_OF(TUsersMenu, TCoolWindowPopup)
 public:
  using TCoolWindowPopup::TCoolWindowPopup;

 protected:
  bool HandleInput(const TInput& input) override;
  void KeyAction(int key, TShiftState shift) override;

 private:
  std::string typed_;  // since the menu has opened, or an arrow key has led elsewhere
};
