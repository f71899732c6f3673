#include "platform/ui/doorman.h"

#include <map>

namespace {

struct TPresses {
  struct TKey {
    TRef<TWinControl> Receiver;  // the menu or form that got its last press
    bool Down = true;
  };
  std::map<int, TKey> Keys;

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
  const auto press = Presses().Keys.find(repeat.Key);
  if (press == Presses().Keys.end() || press->second.Receiver.Get() != MenuOrForm()) return false;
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
  if (press.Repeats) {
    if (!GoesOn(press, *form)) return nullptr;
    Presses().Keys[press.Key].Down = true;  // the desktop may have told of a release in between
    return form;
  }
  const bool gets_it = !form->SafeAnswer() || TWindow::Of(*form)->IsSeenBy(number);
  Presses().Keys[press.Key] = {gets_it ? MenuOrForm() : nullptr};
  return gets_it ? form : nullptr;
}

// A key that was pressed with Ctrl or Alt is a command. When Ctrl or Alt is let go first, the repeats write no text.
void TDoorman::Release(int key) {
  if (key == VK_CONTROL || key == VK_MENU) return ReleaseKeys();
  Presses().Keys[key].Down = false;
}

void TDoorman::ReleaseKeys() { Presses().Keys.clear(); }
bool TDoorman::IsHeld(int key) {
  const auto press = Presses().Keys.find(key);
  return press != Presses().Keys.end() && press->second.Down;
}

// --- The mouse ---------------------------------------------------------------------------------------------

bool TDoorman::Drops(const TWindow* window, TInputKind kind, const TPress& press) {
  auto& before = Presses().Press;
  if (kind == ikMouseDown) {
    const TControl* first = before.Control.Get();
    const bool there = first && first->Showing() && first->Enabled() && TWindow::Of(*first) == window;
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
