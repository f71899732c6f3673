#include "platform/core/published.h"
#include "platform/core/undisturbed.h"
#include "platform/ui/hint.h"
#include "platform/ui/menu.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"

// Gives every control its hints, the short cuts of menus and actions, context menus and the help, without its doing. Of
// the observers it is asked last, so open menus and lists keep it quiet.
struct TAttendant : TInputObserver {
  TAttendant() : Timer(new TTimer(nullptr)) {
    Timer->SetEnabled(false);
    Timer->OnTimer = [this](TObject*) { Window && Window->Shown() ? Cancel() : Show(); };
  }

  bool Observe(const TInput& input) override;

  void Track(TControl* control, TPoint screen);
  void Show();
  void Cancel();

  TOwned<TTimer> Timer;  // until the hint shows, then until it goes
  TOwned<THintWindow> Window;
  const TClass* MadeOf = nullptr;
  TRef<TControl> Control;  // under the mouse; Hint is its own or that of a control around it
  std::string Hint;
  TPoint At;
};

namespace {

TAttendant* attendant = nullptr;
const TClass* hint_class = nullptr;

TControl* ControlAt(TWinControl* target, TPoint screen) {
  TControl* child = target->ControlAtPos(target->ScreenToClient(screen), true);
  return child ? child : target;
}

// Drop-downs keep the controls outside of them from showing hints.
bool Covered(const TControl& control) {
  const TWindow* own = TWindow::Of(control);
  const auto& stack = TWindow::Stack();
  return std::any_of(stack.begin(), stack.end(), [&](TWindow* one) {
    return one->Floating() && one != own && !dynamic_cast<THintWindow*>(&one->Root());
  });
}

}  // namespace

void TAttendant::Track(TControl* now, TPoint screen) {
  At = screen;
  std::string text;
  TControl* from = now;
  if (Application().ShowHint && now && !Capture())
    for (; from; from = from->Parent()) {
      text = from->Hint();
      if (from->CanShowHint(from->ScreenToClient(screen), text)) break;
      text.clear();
    }
  if (now == Control.Get() && text == Hint) return;
  Cancel();
  Control = now;
  Hint = text;
  // A themed control answers only the short half of its packed hint. The long one stands in its property.
  Application().SetHint(GetLongHint(from && UnpackHint(from->Hint()) ? from->Hint() : Hint));
  if (GetShortHint(Hint).empty()) return;
  if (Application().HintPause <= 0) return Show();
  Timer->SetInterval(Application().HintPause);
  Timer->SetEnabled(true);
}

void TAttendant::Show() {
  Timer->SetEnabled(false);
  const std::string text = GetShortHint(Hint);
  if (!Control || !Control->Showing() || text.empty() || !Application().ShowHint || Covered(*Control.Get())) return;
  const TClass* type = hint_class ? hint_class : &THintWindow::Class();
  if (type != MadeOf) {
    Window.reset(dynamic_cast<THintWindow*>(type->Create(nullptr)));
    MadeOf = type;
  }
  if (!Window) return;
  const TRect size = Window->CalcHintRect(std::min(Screen().Width() / 2, 400), text);
  const int below = At.Y + 20;
  const bool fits = below + size.Height() <= Screen().AreaAt(At).Bottom;
  Window->ActivateHint(size.Moved(At.X, fits ? below : At.Y - size.Height() - 4), text);
  Timer->SetInterval(std::max(Application().HintHidePause, 1));
  Timer->SetEnabled(true);
}

void TAttendant::Cancel() {
  Timer->SetEnabled(false);
  if (Window) Window->HideHint();
}

// --- Keys and context menus --------------------------------------------------------------------------------

namespace {

bool ShortCutTook(TWinControl* target, int key, TShiftState shift) {
  if (ShortCut(key, shift) == scNone) return false;
  for (TControl* around = target; around; around = around->Parent()) {
    if (around->PopupMenu() && around->PopupMenu()->IsShortCut(key, shift)) return true;
    auto* form = dynamic_cast<TCustomForm*>(around);
    if (!form) continue;
    if (form->Menu() && form->Menu()->IsShortCut(key, shift)) return true;
    for (TActionList* list : std::vector(TActionList::All()))
      if (list->Owner() == form && list->IsShortCut(key, shift)) return true;
  }
  return false;
}

// The menu opens when the event has been dealt with: Popup returns only when it has closed. False: there is none.
bool OpenContextMenu(TControl* control, TPoint screen) {
  for (TControl* around = control; around; around = around->Parent()) {
    bool handled = false;
    if (around->OnContextPopup) around->OnContextPopup(around, around->ScreenToClient(screen), handled);
    if (handled) return true;
    TPopupMenu* menu = around->ContextMenuAt(around->ScreenToClient(screen));
    if (!menu) continue;
    if (!menu->AutoPopup() || !around->Enabled()) return false;
    menu->SetPopupComponent(around);
    Post(menu, [menu, screen] { menu->Popup(screen.X, screen.Y); });
    return true;
  }
  return false;
}

// Below the caret, or else near the control's corner.
TPoint MenuPlaceOf(TWinControl& control) {
  TTextState state;
  if (!control.TextState(state)) return control.ClientToScreen({8, std::min(control.ClientHeight(), 24)});
  return control.ClientToScreen({state.CaretRect.Left, state.CaretRect.Bottom});
}

bool OpenHelp(const TControl* control) {
  while (control && !control->HelpContext()) control = control->Parent();
  return control && Application().HelpContext(control->HelpContext());
}

}  // namespace

// Runs before each key and press too: what is typed ahead comes before the program has had time for RunIdle.
void UpdateActions() {
  for (const TRef<TActionList>& list : RefsTo(TActionList::All())) {
    const auto* control = list ? dynamic_cast<TControl*>(list->Owner()) : nullptr;
    if (list && (!control || control->Showing())) Guarded([&] { list->UpdateActions(); });
  }
}

// An update may open a dialog, whose own pauses must not begin with the same update again.
void RunIdle() {
  static bool running = false;
  if (std::exchange(running, true)) return;
  UpdateActions();
  running = false;
}

bool TAttendant::Observe(const TInput& input) {
  if (input.Kind == ikKeyDown) UpdateActions();
  if (input.Target && input.Target->Is(csDestroying)) return false;  // an update or another observer has ended it
  switch (input.Kind) {
    case ikMouseMove: return Track(ControlAt(input.Target, input.Screen), input.Screen), false;
    case ikMouseUp:
      if (input.Button == mbRight) OpenContextMenu(ControlAt(input.Target, input.Screen), input.Screen);
      return false;
    case ikKeyUp: return false;
    case ikKeyDown:
      Cancel();
      if (!input.Target) return false;
      if (input.Key == VK_APPS || (input.Key == VK_F10 && input.Shift.Has(ssShift)))  // not every keyboard has both
        if (OpenContextMenu(input.Target, MenuPlaceOf(*input.Target))) return true;
      if (!IsForText(input) && ShortCutTook(input.Target, input.Key, input.Shift)) return true;
      return input.Key == VK_F1 && OpenHelp(input.Target);
    default: Cancel(); return false;
  }
}

void SetHintWindowClass(const TClass& hint_window) { hint_class = &hint_window; }

void TApplication::CancelHint() {
  if (attendant) attendant->Cancel();
}

void StartAttendant() {
  attendant = new TAttendant;
  AddInputObserver(attendant, orForm);
}

void StopAttendant() { delete std::exchange(attendant, nullptr); }

void AttendMouseLeft() {
  if (attendant) attendant->Track(nullptr, CursorPos());
}
