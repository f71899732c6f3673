#include "platform/ui/inner_frame.h"

#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"

namespace {

constexpr int Edge = 4, Title = 24, ButtonSize = 16, MinimizedWidth = 180;

struct TButtonPlace {
  TCaptionSign Sign;
  TRect Rect;
};

std::vector<TButtonPlace> ButtonsOf(const TCustomForm& form) {
  std::vector<TButtonPlace> all;
  int right = form.Width() - Edge - 3;
  auto add = [&](TBorderIcon icon, TCaptionSign sign) {
    if (!form.BorderIcons().Has(icon)) return;
    all.push_back({sign, TRect::Of(right - ButtonSize, Edge + (Title - ButtonSize) / 2, ButtonSize, ButtonSize)});
    right -= ButtonSize + 2;
  };
  add(biSystemMenu, snClose);
  add(biMaximize, form.WindowState() == wsMinimized ? snRestore : snMaximize);
  if (form.WindowState() != wsMinimized) add(biMinimize, snMinimize);
  return all;
}

// The sides of the form that a press there moves: one, two that meet, or all of them in the title.
TSides SidesAt(const TCustomForm& form, TPoint at) {
  TSides sides;
  if (form.WindowState() == wsNormal && form.BorderStyle() == bsSizeable) {
    constexpr int corner = 12;
    const bool left = at.X < Edge, top = at.Y < Edge, right = at.X >= form.Width() - Edge,
               bottom = at.Y >= form.Height() - Edge;
    if (left || ((top || bottom) && at.X < corner)) sides += {siLeft};
    if (right || ((top || bottom) && at.X >= form.Width() - corner)) sides += {siRight};
    if (top || ((left || right) && at.Y < corner)) sides += {siTop};
    if (bottom || ((left || right) && at.Y >= form.Height() - corner)) sides += {siBottom};
  }
  return sides.Empty() ? AllSides : sides;
}

}  // namespace

void TCustomForm::OpenInside() {
  auto frame = [](TCustomForm* form) { return form && form->FormStyle() == fsMDIForm; };
  TCustomForm* around = Application().MainForm();
  if (!frame(around)) around = dynamic_cast<TCustomForm*>(Owner());
  if (!frame(around)) throw EInvalidOperation("There is no window for this one to open in");
  const TWindowState state = std::exchange(window_state_, wsNormal);
  SetParent(around);
  SetInnerState(state);
}

std::vector<TCustomForm*> TCustomForm::MDIChildren() const {
  std::vector<TCustomForm*> all;
  for (auto child = Controls().rbegin(); child != Controls().rend(); ++child)
    if (auto* form = dynamic_cast<TCustomForm*>(*child); form && form->IsInside() && form->Visible())
      all.push_back(form);
  return all;
}

TCustomForm* TCustomForm::ActiveMDIChild() const {
  const auto all = MDIChildren();
  return all.empty() ? nullptr : all.front();
}

void TCustomForm::SetInnerState(TWindowState state) {
  if (!frame_) frame_ = std::make_unique<TInnerFrame>();
  if (state == window_state_) return;
  if (window_state_ == wsNormal) frame_->Normal = BoundsRect();
  window_state_ = state;
  SetAlign(state == wsMaximized ? alClient : alNone);
  if (state == wsNormal) {
    const TRect& to = frame_->Normal;
    SetBounds(to.Left, to.Top, to.Width(), to.Height());
  } else if (state == wsMinimized) {
    int left = 0;  // beside those that lie there already
    for (const TControl* other : Parent()->Controls())
      if (auto* form = dynamic_cast<const TCustomForm*>(other);
          form && form != this && form->IsInside() && form->WindowState() == wsMinimized)
        left = std::max(left, form->Left() + form->Width());
    const int height = Title + 2 * Edge;
    SetBounds(left, Parent()->ClientHeight() - height, MinimizedWidth, height);
  }
  Perform(TMessage{TMessage::Resize});  // the frame came or went
  TellInnerForms();
}

// Frames show which one is in front.
void TCustomForm::TellInnerForms() {
  if (!IsInside()) return;
  for (TControl* other : Parent()->Controls()) other->Invalidate();
  TMessage changed{TMessage::InnerFormsChanged};
  Parent()->Broadcast(changed);
}

TRect TCustomForm::ClientArea() const {
  TRect area = inherited::ClientArea();
  if (!HasFrame()) return area;
  area = {area.Left + Edge, area.Top + Edge + Title, area.Right - Edge, area.Bottom - Edge};
  return {area.Left, area.Top, std::max(area.Left, area.Right), std::max(area.Top, area.Bottom)};
}

void TCustomForm::PaintFrame(TCanvas& canvas) {
  if (!HasFrame()) return inherited::PaintFrame(canvas);
  const auto* around = static_cast<const TCustomForm*>(Parent());
  const bool front = around->ActiveMDIChild() == this;
  const TRect all{0, 0, Width(), Height()};
  canvas.FillRect(all, Color());
  canvas.FrameRect(all, clWindowFrame);
  const TRect bar{Edge, Edge, Width() - Edge, Edge + Title};
  canvas.FillRect(bar, front ? clActiveCaption : clInactiveCaption);
  int right = bar.Right;
  const auto buttons = ButtonsOf(*this);
  for (const auto& [sign, rect] : buttons) {
    const bool pressed = frame_ && frame_->Pressed == sign;
    DrawCaptionButton(canvas, rect, sign, pressed ? TLooks{lkPressed} : TLooks{});
    right = rect.Left;
  }
  canvas.Font.AssignNamed("caption");
  canvas.Font.SetColor(front ? clHighlightText : clBtnText);
  DrawText(canvas, Caption(), {bar.Left + 6, bar.Top, right - 4, bar.Bottom},
           {tfSingleLine, tfVCenter, tfNoPrefix, tfEndEllipsis});
  inherited::PaintFrame(canvas);
}

TCursor TCustomForm::CursorAt(TPoint point) const {
  if (!HasFrame() || ClientRect().Contains(point)) return inherited::CursorAt(point);
  const TSides sides = SidesAt(*this, point + ClientArea().TopLeft());
  const bool across = sides.Has(siLeft) || sides.Has(siRight), down = sides.Has(siTop) || sides.Has(siBottom);
  if (sides == AllSides) return crArrow;
  return across && down ? crSizeAll : across ? crSizeWE : crSizeNS;
}

// The form that gets the focus comes in front of the others.
void TCustomForm::FocusChanged(TWinControl* focused) {
  inherited::FocusChanged(focused);
  if (!IsInside() || !focused || !ContainsControl(focused)) return;
  TCustomForm* before = static_cast<TCustomForm*>(Parent())->ActiveMDIChild();
  BringToFront();
  if (before != this) TellInnerForms();
}

bool TCustomForm::FrameMouse(TMessage& m) {
  TInnerFrame& frame = *frame_;
  const TPoint at = TPoint{m.X, m.Y} + ClientArea().TopLeft(), screen = ClientToScreen({m.X, m.Y});
  if (m.Kind == TMessage::MouseDown) {
    TCustomForm* before = static_cast<TCustomForm*>(Parent())->ActiveMDIChild();
    BringToFront();
    if (before != this) TellInnerForms();
    if (!ContainsFocus() && CanFocus()) SetFocus();
    if (m.Button != mbLeft || !HasFrame() || ClientRect().Contains({m.X, m.Y})) return false;
    frame = {frame.Normal, screen, BoundsRect(), SidesAt(*this, at), -1, true};
    for (const auto& [sign, rect] : ButtonsOf(*this))
      if (rect.Contains(at)) frame.Pressed = sign;
    ::SetCapture(this);
    Invalidate();
    if (frame.Pressed >= 0 || frame.Sides != AllSides || !m.Shift.Has(ssDouble)) return true;
    frame.Held = false;
    SetInnerState(window_state_ == wsMinimized ? wsNormal : wsMaximized);
    return true;
  }
  if (!frame.Held || ::Capture() != this) return false;
  if (m.Kind == TMessage::MouseMove) {
    if (frame.Pressed >= 0) return true;
    const TPoint inside = Parent()->ScreenToClient(screen);  // what the mouse holds stays in view
    const TPoint by = screen - frame.Grabbed - inside +
                      TPoint{std::max(std::min(inside.X, Parent()->ClientWidth() - 1), 0),
                             std::max(std::min(inside.Y, Parent()->ClientHeight() - 1), 0)};
    TRect to = frame.Before;
    if (frame.Sides.Has(siLeft)) to.Left += by.X;
    if (frame.Sides.Has(siTop)) to.Top += by.Y;
    if (frame.Sides.Has(siRight)) to.Right += by.X;
    if (frame.Sides.Has(siBottom)) to.Bottom += by.Y;
    if (frame.Sides != AllSides) {
      auto keep = [](int& low, int& high, bool from_low, int least) {
        if (high - low < least) (from_low ? low : high) = from_low ? high - least : low + least;
      };
      keep(to.Left, to.Right, frame.Sides.Has(siLeft), 100);
      keep(to.Top, to.Bottom, frame.Sides.Has(siTop), Title + 2 * Edge);
    }
    SetBounds(to.Left, to.Top, to.Width(), to.Height());
    return true;
  }
  ::SetCapture(nullptr);
  frame.Held = false;
  const int pressed = std::exchange(frame.Pressed, -1);
  Invalidate();
  for (const auto& [sign, rect] : ButtonsOf(*this)) {
    if (sign != pressed || !rect.Contains(at)) continue;
    if (sign == snClose)
      Close();
    else
      SetInnerState(sign == snMaximize ? wsMaximized : sign == snRestore ? wsNormal : wsMinimized);
    break;
  }
  return true;
}

void TCustomForm::WndProc(TMessage& message) {
  const bool mouse =
      message.Kind == TMessage::MouseDown || message.Kind == TMessage::MouseMove || message.Kind == TMessage::MouseUp;
  if (mouse && IsInside() && frame_ && FrameMouse(message)) return;
  inherited::WndProc(message);
}
