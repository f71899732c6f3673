#include "platform/ui/hint.h"
#include "platform/ui/menu.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"

#include "platform/core/published.h"

// What happens for every control of the program without its doing: hints, short cuts of menus and actions, and
// context menus. It is asked last, so open menus and lists keep it quiet.
struct TAttendant : TInputObserver {
  TAttendant() : Timer(new TTimer(nullptr)) {
    Timer->SetEnabled(false);
    Timer->OnTimer = [this](TObject*) { Window && Window->Shown() ? Cancel() : Show(); };
  }

  bool Observe(const TInput& input) override;

  // --- Hints ---------------------------------------------------------------------------------------------------
  void Track(TControl* control, TPoint screen);
  void Show();
  void Cancel();

  // --- Keys and context menus ------------------------------------------------------------------------------------
  static bool ShortCutTook(TWinControl* target, int key, TShiftState shift);
  static bool ContextMenu(TControl* control, TPoint screen);
  static bool Help(const TControl* control);

  TOwned<TTimer> Timer;  // until the hint shows, then until it goes
  TOwned<THintWindow> Window;
  const TClass* MadeOf = nullptr;
  bool Answered = false;   // the last right click
  TRef<TControl> Control;  // the one under the mouse, and the hint that it or one around it has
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
      if (TWindow::HintOf(*from, from->ScreenToClient(screen), text)) break;
      text.clear();
    }
  if (now == Control.Get() && text == Hint) return;
  Cancel();
  Control = now;
  Hint = text;
  Application().SetHint(GetLongHint(from && UnpackHint(from->Hint()) ? from->Hint() : Hint));  // packed ones come short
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

bool TAttendant::ShortCutTook(TWinControl* target, int key, TShiftState shift) {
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

// The menu opens when the click has been dealt with; until it closes, nothing behind this call goes on.
bool TAttendant::ContextMenu(TControl* control, TPoint screen) {
  for (TControl* around = control; around; around = around->Parent()) {
    bool handled = false;
    if (around->OnContextPopup) around->OnContextPopup(around, around->ScreenToClient(screen), handled);
    if (handled) return true;
    auto* source = dynamic_cast<TContextMenuSource*>(around);
    TPopupMenu* menu = source ? source->ContextMenuAt(around->ScreenToClient(screen)) : nullptr;
    if (!menu) menu = around->PopupMenu();
    if (!menu) continue;
    if (!menu->AutoPopup() || !around->Enabled()) return false;
    menu->SetPopupComponent(around);
    Post(menu, [menu, screen] { menu->Popup(screen.X, screen.Y); });
    return true;
  }
  return false;
}

bool TAttendant::Help(const TControl* control) {
  while (control && !control->HelpContext()) control = control->Parent();
  return control && Application().HelpContext(control->HelpContext());
}

// What is typed or clicked ahead, before the program had time for anything else, finds each command as it is by then.
void UpdateActions() {
  for (TActionList* list : std::vector(TActionList::All())) {
    const auto& now = TActionList::All();
    if (std::find(now.begin(), now.end(), list) == now.end()) continue;
    auto* control = dynamic_cast<TControl*>(list->Owner());
    if (!control || control->Showing()) Guarded([&] { list->UpdateActions(); });
  }
}

bool TAttendant::Observe(const TInput& input) {
  if (input.Kind == ikKeyDown) UpdateActions();
  if (input.Target && input.Target->Is(csDestroying)) return false;  // ended by an update, or by who was asked before
  switch (input.Kind) {
    case ikMouseMove: return Track(ControlAt(input.Target, input.Screen), input.Screen), false;
    case ikMouseUp:
      if (input.Button == mbRight) Answered = ContextMenu(ControlAt(input.Target, input.Screen), input.Screen);
      return false;
    case ikKeyUp: return false;
    case ikKeyDown:
      Cancel();
      if (!input.Target) return false;
      if (input.Key == VK_APPS || (input.Key == VK_F10 && input.Shift.Has(ssShift)))
        if (ContextMenu(input.Target, input.Target->ClientToScreen({8, std::min(input.Target->ClientHeight(), 24)})))
          return true;
      if (!IsForText(input) && ShortCutTook(input.Target, input.Key, input.Shift)) return true;
      return input.Key == VK_F1 && Help(input.Target);
    default: Cancel(); return false;
  }
}

void SetHintWindowClass(const TClass& hint_window) { hint_class = &hint_window; }

bool ContextMenuAnswered() { return attendant && attendant->Answered; }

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

// --- Actions -----------------------------------------------------------------------------------------------

void RunIdle() {
  static bool running = false;
  if (std::exchange(running, true)) return;
  UpdateActions();
  Guarded([] { Application().OnIdle(&Application()); });
  running = false;
}
