#include "platform/ui/doorman.h"

#include <algorithm>
#include <map>

#include "platform/core/clock.h"
#include "platform/ui/refusal.h"

namespace {

// Milliseconds.
constexpr int AtOnce = 80;        // no hand is that quick on purpose
constexpr int Pause = 500;        // she has stopped typing, and looks
constexpr int NextLetter = 2000;  // while one looks for a letter, one has not read a question

constexpr int AnswerKeys[] = {VK_LEFT, VK_RIGHT, VK_RETURN, VK_SPACE};

struct TState {
  struct THeld {
    TRef<TCustomForm> Form;
    TRef<TWinControl> Window;  // a drop-down, or the form
    bool Command = false;      // its repeats write nothing when Ctrl or Alt is let go first
  };
  std::map<int, THeld> Held;  // who got the press

  struct {
    int Key = 0;
    TPressTime Time;
    THeld Front;
  } Stroke;           // the last one that was no repeat
  TPressTime Typed;   // the last one that was for no question
  TPressTime Letter;  // the last one typed at a question
  bool Word = false;  // it followed another one: "n" alone may be for an answer that has no letter
  int Alt = 0;        // the number of its last press

  struct {
    TRef<TWinControl> Target;
    TRef<TControl> Control;  // the plain one in it, if there is one
    TPoint At;
    TMouseButton Button = mbLeft;
    TPressTime Time;
    bool Twice = false;    // it was the second of a double click, or the mouse has left: the next one begins anew
    bool Dropped = false;  // nobody got it, so nobody gets its release
  } Press;

  TRef<TWinControl> LeftIn;  // the control with the focus when another program came in front
  std::int64_t BackSince = 0;
};

TState& State() {
  static TState state;
  return state;
}

TWinControl* FrontWindow() {
  const auto& windows = TWindow::Stack();
  const auto front =
      std::find_if(windows.rbegin(), windows.rend(), [](auto* one) { return !one->Root().LetsMouseThrough(); });
  return front == windows.rend() ? nullptr : &(*front)->Root();
}

TState::THeld Front() { return {TDoorman::InFront(), FrontWindow()}; }

bool Writes(TWinControl& control) {
  TTextState state;
  return control.TextState(state) && !state.ReadOnly;
}

// Rule 3.
bool IsTypedOn(const TCustomForm& question, const TDoorman::TStroke& stroke) {
  TState& state = State();
  if (stroke.Time.Told && !TWindow::Of(question)->IsSeenBy(stroke.Number)) return true;
  const bool goes_on = stroke.Time - state.Letter < NextLetter, in_a_word = goes_on && state.Word;
  if (stroke.Shift.Has(ssAlt)) return in_a_word || (state.Alt && !TWindow::Of(question)->IsSeenBy(state.Alt));
  if (stroke.Key == VK_ESCAPE) return false;
  if (stroke.Text.empty() || stroke.Text[0] <= u' ')
    return in_a_word || std::ranges::find(AnswerKeys, stroke.Key) == std::end(AnswerKeys) ||
           stroke.Time - state.Typed < Pause;
  if (!goes_on && question.LettersPressButtons()) return false;
  TDoorman::NotTaken(stroke.Time);
  return true;
}

// Rule 4.
bool BelongsToStrokeBefore(const TDoorman::TStroke& stroke) {
  TState& state = State();
  const auto first = std::exchange(state.Stroke, {stroke.Key, stroke.Time, Front()});
  const TCustomForm* front = TDoorman::InFront();
  const bool told = stroke.Time.Told && first.Time.Told;
  const bool blind = !front || stroke.Late || !TWindow::Of(*front)->IsSeenBy(stroke.Number);
  const bool again = told && first.Key == stroke.Key && (stroke.Key == VK_RETURN || stroke.Key == VK_ESCAPE);
  const bool trembles = again && stroke.Time - first.Time < AtOnce && first.Front.Window.Get() != FrontWindow();
  const bool impatient = again && blind && first.Front.Form.Get() != front;
  if (trembles || impatient) state.Stroke.Front = first.Front;
  return trembles || impatient;
}

// Rule 5.
bool RepeatCounts(TCustomForm& form, const TDoorman::TStroke& stroke) {
  const auto press = State().Held.find(stroke.Key);
  if (press == State().Held.end() || press->second.Form.Get() != &form) return false;
  const int key = stroke.Key;
  if (stroke.Shift.Has(ssAlt) || key == VK_ESCAPE || (press->second.Command && !stroke.Shift.Has(ssCtrl))) return false;
  if ((key == VK_RETURN || key == VK_SPACE) && !Writes(*TFocus::Of(&form))) return false;
  const TWinControl* front = FrontWindow();
  if (front == press->second.Window.Get()) return true;
  return key != VK_RETURN && front && front->Role() != rlMenu;  // a list that opens while one writes
}

int Between(TPoint a, TPoint b) { return std::max(std::abs(a.X - b.X), std::abs(a.Y - b.Y)); }

// A hand that trembles, or a pen, hardly meets the same spot twice.
bool Follows(const TDoorman::TPress& press) {
  constexpr int same_spot = 10;
  const auto& before = State().Press;
  return press.Button == before.Button && press.Time - before.Time <= TMetrics::DoubleClickTime &&
         Between(press.Screen, before.At) < same_spot;
}

// Rules 6 and 7.
bool BelongsToPressBefore(TWindow& window, const TDoorman::TPress& press) {
  constexpr int astray = 40;
  const auto& before = State().Press;
  const std::int64_t since = press.Time - before.Time;
  if (press.Button == before.Button && press.Time.Told && before.Time.Told && since < AtOnce) return true;
  const TControl* first = before.Control.Get();
  const bool gone = !first || !first->Showing() || !first->Enabled();
  if (!gone && TWindow::Of(*first) == &window) return false;
  const bool strays = gone && since < TMetrics::FirstLook && Between(press.Screen, before.At) < astray;
  return Follows(press) || (strays && press.Button == before.Button);
}

// Rule 9. Only a double click marks it: what she types next belongs to what stands there.
bool OnlyBringsBack(const TWinControl& target) {
  const auto& state = State();
  const auto* value = dynamic_cast<const TValueField*>(&target);
  return value && value->HoldsValue() && state.LeftIn.Get() == &target && state.Press.Control.Get() == &target &&
         (!Application().Active() ||
          TickCount() - state.BackSince < TMetrics::FirstLook);  // the desktop tells in any order
}

}  // namespace

// --- Keys --------------------------------------------------------------------------------------------------

TCustomForm* TDoorman::InFront() {
  for (TCustomForm* form : Screen().Forms())
    if (TWindow* window = TWindow::Of(*form); window && form->Showing() && !TFocus::Blocked(*window)) return form;
  return nullptr;
}

TCustomForm* TDoorman::FormFor(const TStroke& stroke) {
  TCustomForm* form = InFront();
  if (!form) return nullptr;
  if (stroke.Key == VK_MENU && !stroke.Repeats) State().Alt = stroke.Number;
  if (stroke.Repeats) return RepeatCounts(*form, stroke) ? form : nullptr;
  if (stroke.Key < VK_SHIFT || stroke.Key > VK_MENU) {
    if (BelongsToStrokeBefore(stroke)) return nullptr;
    TWinControl* answer = form->SafeAnswer();
    const bool typed_on = answer && IsTypedOn(*form, stroke);
    if (answer && !typed_on) State().Typed = State().Letter = {};  // she has read it
    const bool looks_for_answer = answer && stroke.Key == VK_TAB;
    if (stroke.Time.Told && (typed_on || !answer) && !looks_for_answer) State().Typed = stroke.Time;
    if (typed_on && answer->CanFocus()) answer->SetFocus();
    if (typed_on) return nullptr;
  }
  auto& held = State().Held[stroke.Key] = Front();
  held.Command = stroke.Shift.Has(ssCtrl) || stroke.Shift.Has(ssAlt);
  return form;
}

bool TDoorman::IsForDialog(const TStroke& stroke) { return !stroke.Repeats && !BelongsToStrokeBefore(stroke); }

// Rule 10, which the open menu follows.
bool TDoorman::Writes(const TStroke& stroke) {
  return !stroke.Shift.Has(ssAlt) && !stroke.Text.empty() && stroke.Text[0] >= u' ';
}

void TDoorman::NotTaken(TPressTime time) {
  State().Word = time - State().Letter < NextLetter;
  State().Letter = time;
}

void TDoorman::Release(int key) { State().Held.erase(key); }
void TDoorman::ReleaseKeys() { State().Held.clear(); }
void TDoorman::Forget() { State() = {}; }
bool TDoorman::IsHeld(int key) { return State().Held.contains(key); }

// --- The mouse ---------------------------------------------------------------------------------------------

bool TDoorman::Drops(TWindow& window, TInputKind kind, const TPress& press, bool held) {
  auto& before = State().Press;
  if (kind == ikMouseDown) {
    before.Dropped = BelongsToPressBefore(window, press);
    if (before.Dropped) before.Time = press.Time;
  }
  return before.Dropped && kind != ikMouseWheel && (held || kind != ikMouseMove);
}

TDoorman::TClick TDoorman::Count(TWinControl& target, TControl& control, const TPress& press) {
  auto& before = State().Press;
  const bool follows = Follows(press) && before.Target.Get() == &target;
  const bool twice = follows && !before.Twice;
  before = {&target, &control, press.Screen, press.Button, press.Time, twice, false};
  const bool answered = follows && control.ControlStyle().Has(csAnswersOnce);
  return {twice, !answered && (twice || !OnlyBringsBack(target))};
}

void TDoorman::MouseIsAt(TPoint screen) {
  constexpr int beside = 20, elsewhere = 40;
  auto& press = State().Press;
  const int moved = Between(screen, press.At);
  if (moved >= beside) press.Twice = true;
  if (moved >= elsewhere) press.Time = {};
}

void TDoorman::MouseIsPut(TPoint screen) { State().Press.At = screen; }

void TDoorman::ProgramIsActive(bool active) {
  if (active)
    State().BackSince = TickCount();
  else if (TCustomForm* form = Screen().ActiveForm())
    State().LeftIn = TFocus::Of(form);
}
