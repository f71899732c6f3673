#include "platform/ui/docking.h"

#include "platform/core/published.h"
#include "platform/ui/message.h"
#include "platform/ui/window.h"

PUBLISHED(TToolDockForm) {}

// --- Dragging ----------------------------------------------------------------------------------------------

namespace {

constexpr int FarEnough = 5;

// The frame that shows where a control would stand.
class TDockOutline : public TWinControl {
 public:
  explicit TDockOutline(TSize size) : TWinControl(nullptr) {
    constexpr int line = 3;
    SetBounds(0, 0, size.Width, size.Height);
    auto region = std::make_shared<TRegion>();
    for (int y = 0; y < size.Height; ++y) {
      const bool whole = y < line || y >= size.Height - line || size.Width <= 2 * line;
      region->AddRun(y, 0, whole ? size.Width : line);
      if (!whole) region->AddRun(y, size.Width - line, size.Width);
    }
    SetRegion(region);
  }
};

// The innermost dock site that feels the mouse there.
TWinControl* SiteIn(TWinControl& parent, TControl& control, TPoint screen) {
  for (auto child = parent.Controls().rbegin(); child != parent.Controls().rend(); ++child)
    if (auto* inner = dynamic_cast<TWinControl*>(*child); inner && inner->Visible() && inner != &control)
      if (TWinControl* site = SiteIn(*inner, control, screen)) return site;
  if (!parent.DockSite()) return nullptr;
  constexpr int around = 10;  // an empty site may have no height at all
  TRect felt = parent.ClientRect().Moved(parent.ClientToScreen({0, 0})).Shrunk(-around);
  bool can_dock = true;
  parent.OnGetSiteInfo(&parent, &control, felt, screen, can_dock);
  return can_dock && felt.Contains(screen) ? &parent : nullptr;
}

}  // namespace

// One control on its way under the mouse. It sees all input before menus and controls do.
struct TDrag : TInputObserver {
  explicit TDrag(TControl* control) : Source(control), Start(CursorPos()), At(Start) { AddInputObserver(this, orMenu); }

  bool Observe(const TInput& input) override;
  bool GoesOn() const;
  void Begin();
  void Move(TPoint screen);
  void MoveDocked(TPoint screen);
  bool Ask(TControl* control, TDragState state);
  void End(bool drop);

  TRef<TControl> Source, Target;
  TRef<TWinControl> Site;
  TPoint Start, At, Grabbed;  // where it was pressed, now; in the control that is docked
  TOwned<TDockOutline> Outline;
  TCursor Cursor = crDefault;
  bool Begun = false, Accepted = false;
};

namespace {
std::shared_ptr<TDrag> drag;
}

// Handlers may open a dialog or end the drag, so after each of them GoesOn is asked.
bool TDrag::Observe(const TInput& input) {
  const std::shared_ptr<TDrag> alive = drag;
  const bool swallow = Begun;
  switch (input.Kind) {
    case ikMouseMove:
      if (!Source || !input.Shift.Has(ssLeft)) return End(false), false;  // released where nobody saw it
      if (!Begun) {
        const TPoint way = input.Screen - Start;
        if (std::abs(way.X) < FarEnough && std::abs(way.Y) < FarEnough) return false;
        Begin();
      }
      if (GoesOn()) Move(input.Screen);
      return true;
    case ikMouseUp:
      if (input.Button == mbLeft) End(Begun);
      return swallow;
    case ikKeyDown:
      if (Begun && input.Key == VK_ESCAPE) End(false);
      return swallow;
    case ikActivated:
    case ikDeactivated: return End(false), false;
    case ikFrame: return false;
    default: return swallow;
  }
}

bool TDrag::GoesOn() const { return drag.get() == this && Source; }

void TDrag::Begin() {
  Begun = true;
  TBusy busy(Source.Get());
  SetCapture(nullptr);  // the control gets no release, so there is no click
  Source->Perform(TMessage{TMessage::CancelMode});
  if (!GoesOn()) return;
  Cursor = Screen().Cursor();
  const TPoint corner = Source->ClientToScreen({0, 0}) - Source->ClientArea().TopLeft();
  Grabbed = Start - corner;
  if (Source->DragKind() == dkDock) Outline.reset(new TDockOutline({Source->Width(), Source->Height()}));
  Source->StartDrag();
}

bool TDrag::Ask(TControl* control, TDragState state) {
  if (!control || !Source) return false;
  TBusy busy(control);
  bool accept = false;
  const TPoint inside = control->ScreenToClient(At);
  control->DragOver(Source.Get(), inside.X, inside.Y, state, accept);
  return accept;
}

void TDrag::Move(TPoint screen) {
  At = screen;
  if (!Source) return End(false);
  if (Outline) return MoveDocked(screen);
  TControl* over = FindControl(screen);
  const bool same = over == Target.Get();
  if (!same) Ask(Target.Get(), dsDragLeave);
  Target = over;
  Accepted = Ask(over, same ? dsDragMove : dsDragEnter);
  if (GoesOn()) Screen().SetCursor(Accepted ? Source->DragCursor() : crNo);
}

void TDrag::MoveDocked(TPoint screen) {
  TWinControl* over = nullptr;
  const auto& windows = TWindow::Stack();
  for (auto window = windows.rbegin(); window != windows.rend() && !over; ++window) {
    TWinControl& root = (*window)->Root();
    if (&root != Outline.get() && !TFocus::Blocked(**window)) over = SiteIn(root, *Source.Get(), screen);
  }
  if (over && !Source->CanDock(over)) over = nullptr;
  auto ask = [&](TWinControl* control, TDragState state) {
    bool accept = control != nullptr;
    if (!control) return accept;
    const TPoint inside = control->ScreenToClient(screen);
    control->OnDockOver(control, Source.Get(), inside.X, inside.Y, state, accept);
    return accept;
  };
  const bool same = over == Site.Get();
  if (!same) ask(Site.Get(), dsDragLeave);
  Site = over;
  const bool docks = ask(over, same ? dsDragMove : dsDragEnter);
  if (!GoesOn()) return;
  if (!docks) Site = nullptr;
  Accepted = docks || Source->CanDock(nullptr);
  Outline->SetColor(docks ? clHighlight : clWindowFrame);
  Outline->ShowFloating(screen - Grabbed);
  Screen().SetCursor(Accepted ? Source->DragCursor() : crNo);
}

void TDrag::End(bool drop) {
  if (drag.get() != this) return;
  const std::shared_ptr<TDrag> alive = std::move(drag);
  RemoveInputObserver(this);
  if (!Begun) return;
  Outline.reset();
  Screen().SetCursor(Cursor);
  if (!Source) return;
  TBusy busy(Source.Get());
  drop = drop && Accepted;
  const TPoint corner = At - Grabbed;
  if (Source->DragKind() == dkDock) {
    if (drop && Site)
      drop = DockControl(*Source.Get(), Site.Get(), Site->ScreenToClient(corner));
    else if (drop)
      drop = FloatControl(*Source.Get(), corner);
    if (Source) Source->OnEndDock(Source.Get(), drop ? Site.Get() : nullptr, At.X, At.Y);
    return;
  }
  TControl* taker = drop ? Target.Get() : nullptr;
  if (!taker) Ask(Target.Get(), dsDragLeave);
  const TPoint inside = taker ? taker->ScreenToClient(At) : At;
  if (taker) {
    TBusy also(taker);
    taker->DragDrop(Source.Get(), inside.X, inside.Y);
  }
  if (Source) Source->OnEndDrag(Source.Get(), Target && taker ? taker : nullptr, inside.X, inside.Y);
}

void TControl::BeginDrag(bool immediate) {
  if (drag && drag->Begun) return;
  drag = std::make_shared<TDrag>(this);
  const std::shared_ptr<TDrag> alive = drag;
  if (immediate) alive->Begin();
}

bool TControl::Dragging() const { return drag && drag->Begun && drag->Source.Get() == this; }

void TControl::DragOver(TControl* source, int x, int y, TDragState state, bool& accept) {
  accept = static_cast<bool>(OnDragOver);
  OnDragOver(this, source, x, y, state, accept);
}

// --- Docking -----------------------------------------------------------------------------------------------

const TClass& TControl::FloatingDockSiteClass() const { return TToolDockForm::Class(); }

bool IsFloating(const TControl& control) {
  auto* form = dynamic_cast<const TToolDockForm*>(control.Parent());
  return form && form->Docked() == &control;
}

TWinControl* HostDockSite(const TControl& control) {
  return control.Parent() && (control.Parent()->DockSite() || IsFloating(control)) ? control.Parent() : nullptr;
}

namespace {

bool MayLeave(TControl& control, TWinControl* site) {
  bool allowed = true;
  if (TWinControl* from = HostDockSite(control)) from->OnUnDock(from, &control, site, allowed);
  return allowed;
}

}  // namespace

bool DockControl(TControl& control, TWinControl* site, TPoint at) {
  if (site == control.Parent()) {
    if (control.Align() == alNone) control.SetBounds(at.X, at.Y, control.Width(), control.Height());
    return true;
  }
  if (!MayLeave(control, site)) return false;
  TRef<TToolDockForm> window(dynamic_cast<TToolDockForm*>(control.Parent()));
  control.SetParent(site);
  control.SetBounds(at.X, at.Y, control.Width(), control.Height());
  if (site) site->OnDockDrop(site, &control, at.X, at.Y);
  if (window) window->Release();
  return true;
}

bool FloatControl(TControl& control, TPoint screen) {
  if (IsFloating(control)) {
    const TPoint by = screen - control.ClientToScreen({0, 0}) + control.ClientArea().TopLeft();
    TWinControl* form = control.Parent();
    form->SetBounds(form->Left() + by.X, form->Top() + by.Y, form->Width(), form->Height());
    return true;
  }
  if (!MayLeave(control, nullptr)) return false;
  TToolDockForm::Float(control, screen);
  return true;
}

TToolDockForm::TToolDockForm(TComponent* owner) : TCustomForm(owner) {
  SetBorderStyle(bsToolWindow);
  SetFormStyle(fsStayOnTop);
}

void TToolDockForm::Float(TControl& control, TPoint screen) {
  auto* form = dynamic_cast<TToolDockForm*>(control.FloatingDockSiteClass().Create(&Application()));
  form->home_ = control.Parent();
  form->home_place_ = control.BoundsRect();
  form->docked_ = &control;
  form->FreeNotification(&control);
  form->SetCaption(control.Caption());
  form->SetBounds(screen.X, screen.Y, control.Width(), control.Height());
  control.SetParent(form);
  control.SetVisible(true);
  form->Show();
}

void TToolDockForm::AlignControls(TControl* changed, TRect& rest) {
  if (docked_ && docked_->Parent() == this && !std::exchange(fitting_, true)) {
    docked_->SetBounds(0, 0, docked_->Width(), docked_->Height());
    SetBounds(Left(), Top(), docked_->Width(), docked_->Height());
    fitting_ = false;
  }
  inherited::AlignControls(changed, rest);
}

void TToolDockForm::VisibleChanged() {
  inherited::VisibleChanged();
  if (Visible() || !docked_ || docked_->Parent() != this || docked_->Is(csDestroying)) return;
  if (home_ && home_->Is(csDestroying)) return;
  const TRect place = home_place_;
  DockControl(*docked_.Get(), home_.Get(), place.TopLeft());
}

void TToolDockForm::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && !docked_ && !Is(csDestroying)) Release();  // it has ended
}
