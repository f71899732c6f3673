#include "app/hover_menus.h"

#include "controls/chrome/focus_image.h"
#include "controls/chrome/popup_menu.h"

// The menus themselves see each event first.
THoverMenus::THoverMenus() { AddInputObserver(this, orForm); }

void THoverMenus::Add(TmeFocusImage& button, TCoolWindowPopup& menu) {
  menus_[&button] = &menu;
  button.OnMouseEnter = [this, &button, &menu](TObject*) {
    if (!menu.Shown()) DropDown(button);
  };
  button.OnMouseLeave = [this](TObject*) { CloseLeft(); };  // also when the mouse leaves the program
  menu.OnHide = [&button, color = button.Font().Color(), next = menu.OnHide](TObject* sender) {
    button.Font().SetColor(color);
    next(sender);
  };
}

void THoverMenus::DropDown(TmeFocusImage& button) {
  menus_.at(&button)->PopupAtControl(button, 1, button.Height());
  under_mouse_ = nullptr;  // a window may have closed under it since it moved
  button.Font().SetColor(button.FontFocused().Color());
}

void THoverMenus::CloseLeft() {
  for (const auto& [button, menu] : menus_)
    if (!IsCursorInWindow(*button) && !IsCursorInWindow(*menu)) menu->ClosePopup();
}

bool THoverMenus::Observe(const TInput& input) {
  if (input.Kind != ikMouseMove) return false;
  const TWinControl* before = std::exchange(under_mouse_, input.Target);
  if (before && before != input.Target) CloseLeft();
  return false;
}
