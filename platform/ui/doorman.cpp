#include "platform/ui/doorman.h"

#include <map>

namespace {

struct TPresses {
  std::map<int, TRef<TWinControl>> Held;  // the keys that are down, each with the menu or form that got its press

  struct {
    TRef<TControl> Control;
    TPoint At;
    TMouseButton Button = mbLeft;
    TPressTime Time;
    bool Second = false;   // of a double click: the next press begins a new one
    bool Dropped = false;  // the press after this one was dropped, and its release will be
  } Press;                 // the last press that a control got
};

TPresses& Presses() {
  static TPresses presses;
  return presses;
}

// An open menu takes the keys before the form below it.
TWinControl* MenuOrForm() {
  TWinControl* front = TDoorman::InFront();
  for (TWindow* window : TWindow::Stack())
    if (window->Root().Role() == rlMenu) front = &window->Root();
  return front;
}

bool GoesOn(const TKeyInput& repeat, TCustomForm& form) {
  const auto press = Presses().Held.find(repeat.Key);
  if (press == Presses().Held.end() || press->second.Get() != MenuOrForm()) return false;
  if (repeat.Key == VK_ESCAPE || repeat.Shift.Has(ssAlt)) return false;
  TTextState text;
  return (repeat.Key != VK_RETURN && repeat.Key != VK_SPACE) || (TFocus::Of(&form)->TextState(text) && !text.ReadOnly);
}

bool FollowsAtOnce(const TDoorman::TPress& press) {
  constexpr int same_spot = 10;  // a hand that trembles, or a pen, hardly meets the same pixel twice
  const auto& before = Presses().Press;
  return press.Button == before.Button && press.Time - before.Time <= TMetrics::DoubleClickTime &&
         std::abs(press.Screen.X - before.At.X) < same_spot && std::abs(press.Screen.Y - before.At.Y) < same_spot;
}

}  // namespace

// --- Keys --------------------------------------------------------------------------------------------------

TCustomForm* TDoorman::InFront() {
  for (TCustomForm* form : Screen().Forms())
    if (TWindow* window = TWindow::Of(*form); window && form->Showing() && !TFocus::Blocked(*window)) return form;
  return nullptr;
}

TCustomForm* TDoorman::FormFor(const TKeyInput& press, int number) {
  TCustomForm* form = InFront();
  if (!form) return nullptr;
  if (press.Repeats) return GoesOn(press, *form) ? form : nullptr;
  if (form->SafeAnswer() && !TWindow::Of(*form)->IsSeenBy(number)) return nullptr;
  Presses().Held[press.Key] = MenuOrForm();
  return form;
}

// A key that was pressed with Ctrl or Alt is a command. When Ctrl or Alt is let go first, the repeats write no text.
void TDoorman::Release(int key) {
  if (key == VK_CONTROL || key == VK_MENU) return ReleaseKeys();
  Presses().Held.erase(key);
}

void TDoorman::ReleaseKeys() { Presses().Held.clear(); }
bool TDoorman::IsHeld(int key) { return Presses().Held.contains(key); }

// --- The mouse ---------------------------------------------------------------------------------------------

bool TDoorman::Drops(TWindow& window, TInputKind kind, const TPress& press) {
  auto& before = Presses().Press;
  if (kind == ikMouseDown) {
    const TControl* first = before.Control.Get();
    const bool there = first && first->Showing() && first->Enabled() && TWindow::Of(*first) == &window;
    before.Dropped = !there && FollowsAtOnce(press);
  }
  return before.Dropped && (kind == ikMouseDown || kind == ikMouseUp);
}

bool TDoorman::IsSecond(TControl& control, const TPress& press) {
  auto& before = Presses().Press;
  const bool second = !before.Second && before.Control.Get() == &control && FollowsAtOnce(press);
  before = {&control, press.Screen, press.Button, press.Time, second};
  return second;
}

void TDoorman::MouseIsPut(TPoint screen) { Presses().Press.At = screen; }

void TDoorman::Forget() { Presses() = {}; }
