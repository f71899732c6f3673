#include "platform/ui/docking.h"

#include "platform/core/published.h"
#include "platform/ui/message.h"
#include "platform/ui/window.h"

PUBLISHED(TToolDockForm) {}

// --- Dragging ----------------------------------------------------------------------------------------------

namespace {

constexpr int far_enough = 5;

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
  explicit TDrag(TControl* control) : source(control), start(CursorPos()), at(start) { AddInputObserver(this, orMenu); }

  bool Observe(const TInput& input) override;
  bool GoesOn() const;
  void Begin();
  void Move(TPoint screen);
  void MoveDocked(TPoint screen);
  bool Ask(TControl* control, TDragState state);
  void End(bool drop);

  TRef<TControl> source, target;
  TRef<TWinControl> site;
  TPoint start, at, grabbed;  // where it was pressed, now; in the control that is docked
  TOwned<TDockOutline> outline;
  TCursor cursor = crDefault;
  bool begun = false, accepted = false;
};

namespace {
std::shared_ptr<TDrag> drag;
}

// Handlers may wait for the user or end the drag: whoever has asked one looks whether it still goes on.
bool TDrag::Observe(const TInput& input) {
  const std::shared_ptr<TDrag> alive = drag;
  const bool swallow = begun;
  switch (input.Kind) {
    case ikMouseMove:
      if (!source || !input.Shift.Has(ssLeft)) return End(false), false;  // released where nobody saw it
      if (!begun) {
        const TPoint way = input.Screen - start;
        if (std::abs(way.X) < far_enough && std::abs(way.Y) < far_enough) return false;
        Begin();
      }
      if (GoesOn()) Move(input.Screen);
      return true;
    case ikMouseUp:
      if (input.Button == mbLeft) End(begun);
      return swallow;
    case ikKeyDown:
      if (begun && input.Key == VK_ESCAPE) End(false);
      return swallow;
    case ikActivated:
    case ikDeactivated: return End(false), false;
    case ikFrame: return false;
    default: return swallow;
  }
}

bool TDrag::GoesOn() const { return drag.get() == this && source; }

void TDrag::Begin() {
  begun = true;
  TBusy busy(source.Get());
  SetCapture(nullptr);  // the control gets no release, so there is no click
  TMessage cancel{TMessage::CancelMode};
  source->Perform(cancel);
  if (!GoesOn()) return;
  cursor = Screen().Cursor();
  const TPoint corner = source->ClientToScreen({0, 0}) - source->ClientArea().TopLeft();
  grabbed = start - corner;
  if (source->DragKind() == dkDock) outline.reset(new TDockOutline({source->Width(), source->Height()}));
  source->StartDrag();
}

bool TDrag::Ask(TControl* control, TDragState state) {
  if (!control || !source) return false;
  TBusy busy(control);
  bool accept = false;
  const TPoint inside = control->ScreenToClient(at);
  control->DragOver(source.Get(), inside.X, inside.Y, state, accept);
  return accept;
}

void TDrag::Move(TPoint screen) {
  at = screen;
  if (!source) return End(false);
  if (outline) return MoveDocked(screen);
  TControl* over = FindControl(screen);
  const bool same = over == target.Get();
  if (!same) Ask(target.Get(), dsDragLeave);
  target = over;
  accepted = Ask(over, same ? dsDragMove : dsDragEnter);
  if (GoesOn()) Screen().SetCursor(accepted ? source->DragCursor() : crNo);
}

void TDrag::MoveDocked(TPoint screen) {
  TWinControl* over = nullptr;
  const auto& windows = TWindow::Stack();
  for (auto window = windows.rbegin(); window != windows.rend() && !over; ++window) {
    TWinControl& root = (*window)->Root();
    if (&root != outline.get() && !TFocus::Blocked(**window)) over = SiteIn(root, *source.Get(), screen);
  }
  if (over && !source->CanDock(over)) over = nullptr;
  auto ask = [&](TWinControl* control, TDragState state) {
    bool accept = control != nullptr;
    if (!control) return accept;
    const TPoint inside = control->ScreenToClient(screen);
    control->OnDockOver(control, source.Get(), inside.X, inside.Y, state, accept);
    return accept;
  };
  const bool same = over == site.Get();
  if (!same) ask(site.Get(), dsDragLeave);
  site = over;
  const bool docks = ask(over, same ? dsDragMove : dsDragEnter);
  if (!GoesOn()) return;
  if (!docks) site = nullptr;
  accepted = docks || source->CanDock(nullptr);
  outline->SetColor(docks ? clHighlight : clWindowFrame);
  outline->ShowFloating(screen - grabbed);
  Screen().SetCursor(accepted ? source->DragCursor() : crNo);
}

void TDrag::End(bool drop) {
  if (drag.get() != this) return;
  const std::shared_ptr<TDrag> alive = std::move(drag);
  RemoveInputObserver(this);
  if (!begun) return;
  outline.reset();
  Screen().SetCursor(cursor);
  if (!source) return;
  TBusy busy(source.Get());
  drop = drop && accepted;
  const TPoint corner = at - grabbed;
  if (source->DragKind() == dkDock) {
    if (drop && site)
      drop = DockControl(*source.Get(), site.Get(), site->ScreenToClient(corner));
    else if (drop)
      drop = FloatControl(*source.Get(), corner);
    if (source) source->OnEndDock(source.Get(), drop ? site.Get() : nullptr, at.X, at.Y);
    return;
  }
  TControl* taker = drop ? target.Get() : nullptr;
  if (!taker) Ask(target.Get(), dsDragLeave);
  const TPoint inside = taker ? taker->ScreenToClient(at) : at;
  if (taker) {
    TBusy also(taker);
    taker->DragDrop(source.Get(), inside.X, inside.Y);
  }
  if (source) source->OnEndDrag(source.Get(), target && taker ? taker : nullptr, inside.X, inside.Y);
}

void TControl::BeginDrag(bool immediate) {
  if (drag && drag->begun) return;
  drag = std::make_shared<TDrag>(this);
  const std::shared_ptr<TDrag> alive = drag;
  if (immediate) alive->Begin();
}

bool TControl::Dragging() const { return drag && drag->begun && drag->source.Get() == this; }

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
