#include "platform/widgets/tabs.h"

#include "platform/core/published.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"
#include "platform/ui/message.h"

PUBLISHED(TPageControl) {
  PROPERTY(TabStop, true);
  PROPERTY(ActivePage, TValue(static_cast<TObject*>(nullptr)));
  EVENT(OnChange);
  EVENT(OnChanging);
}

PUBLISHED(TTabSheet) {}

namespace {

constexpr int TabHeight = 29, Lower = 3, AroundText = 40;  // a closed tab begins lower and ends at the page

}  // namespace

TPageControl::TPageControl(TComponent* owner) : TCustomControl(owner) {
  SetControlStyle(ControlStyle() - TControlStyle{csClickEvents, csDoubleClicks});
  SetTabStop(true);
  SetBounds(0, 0, 289, 193);
}

void TPageControl::BeforeDestruction() {
  for (TTabSheet* page : std::exchange(pages_, {})) page->control_ = nullptr;
  active_ = nullptr;
  inherited::BeforeDestruction();
}

TRect TPageControl::ClientArea() const {
  return {1, TabHeight, std::max(1, Width() - 1), std::max(TabHeight, Height() - 1)};
}

TRect TPageControl::TabRect(const TTabSheet* wanted) const {
  int left = 0;
  const TFont& font = const_cast<TPageControl*>(this)->Font();
  for (const TTabSheet* page : pages_) {
    const int width = CalcText(font, page->Caption(), 0, {tfSingleLine}).Width + AroundText;
    if (page == wanted)
      return page == active_ ? TRect::Of(left, 0, width, TabHeight) : TRect::Of(left, Lower, width, TabHeight - Lower);
    left += width - 1;  // neighbours share a line
  }
  return {};
}

// --- Pages -------------------------------------------------------------------------------------------------

void TPageControl::AddPage(TTabSheet* page) {
  pages_.push_back(page);
  page->SetAlign(alClient);
  active_ ? page->SetVisible(false) : SetActivePage(page);
  Invalidate();
}

void TPageControl::RemovePage(TTabSheet* page) {
  std::erase(pages_, page);
  if (active_ == page) {
    active_ = nullptr;
    SetActivePageIndex(0);
  }
  Invalidate();
}

void TPageControl::SetActivePage(TTabSheet* page) {
  if (page == active_ || (page && page->control_ != this)) return;
  TTabSheet* before = std::exchange(active_, page);
  if (page) {
    page->SetVisible(true);
    page->BringToFront();
  }
  if (before && before->control_ == this) before->SetVisible(false);
  Invalidate();
  if (page && Focused()) TellItemChosen(ActivePageIndex());
}

int TPageControl::ActivePageIndex() const {
  return active_ ? static_cast<int>(std::find(pages_.begin(), pages_.end(), active_) - pages_.begin()) : -1;
}

void TPageControl::SetActivePageIndex(int index) {
  SetActivePage(index >= 0 && index < PageCount() ? Page(index) : nullptr);
}

// What the user does: with the focus on the old page it has to be left first, which may be refused.
void TPageControl::Choose(TTabSheet* page) {
  if (page == active_ || !page->Enabled()) return;
  bool allowed = true;
  OnChanging(this, allowed);
  if (!allowed) return;
  const bool inside = active_ && active_->ContainsFocus();
  if (inside) {
    SetFocus();
    if (!Focused()) return;
  }
  SetActivePage(page);
  if (inside) page->SelectNext(nullptr, true);
  OnChange(this);
}

void TPageControl::ChooseNext(bool forward) {
  const int count = PageCount(), step = forward ? 1 : count - 1;
  int next = ActivePageIndex();
  for (int i = 0; i < count; ++i)
    if (next = (next + step) % count; Page(next)->Enabled()) return Choose(Page(next));
}

// --- Painting and events -----------------------------------------------------------------------------------

void TPageControl::PaintFrame(TCanvas& canvas) {
  canvas.FillRect({0, 0, Width(), TabHeight - 1}, Color());
  canvas.FrameRect({0, TabHeight - 1, Width(), Height()}, clBtnShadow);
  for (const TTabSheet* page : pages_) {
    const TRect rect = TabRect(page);
    if (!canvas.Visible(rect)) continue;
    DrawTab(canvas, rect, page == active_ ? TLooks{lkChecked} : TLooks{});
    canvas.Font = Font();
    canvas.Font.SetColor(!page->Enabled() || !Enabled()   ? TColor{clGrayText}
                         : Font().Color() == clWindowText ? TColor{clBtnText}
                                                          : Font().Color());
    DrawText(canvas, page->Caption(), rect, {tfSingleLine, tfCenter, tfVCenter});
    if (page == active_ && Focused()) DrawFocusRect(canvas, rect.Shrunk(4), canvas.Font.Color());
  }
}

void TPageControl::FontChanged() {
  inherited::FontChanged();
  Invalidate();
}

void TPageControl::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  if (button != mbLeft) return;
  const TPoint at = TPoint{x, y} + ClientArea().TopLeft();
  for (TTabSheet* page : pages_)
    if (TabRect(page).Contains(at)) return page == active_ ? void(TakeFocus()) : Choose(page);
}

bool TPageControl::ChildKey(int key, TShiftState shift) {
  if ((key == VK_LEFT || key == VK_RIGHT) && shift.Empty()) return false;
  return inherited::ChildKey(key, shift);
}

void TPageControl::KeyAction(int key, TShiftState) {
  if (key == VK_LEFT || key == VK_RIGHT) ChooseNext(key == VK_RIGHT);
}

bool TPageControl::DialogKey(int key, TShiftState shift) {
  if (inherited::DialogKey(key, shift)) return true;
  if (key != VK_TAB || !shift.Has(ssCtrl) || !ContainsFocus()) return false;
  ChooseNext(!shift.Has(ssShift));
  return true;
}

bool TPageControl::DialogChar(char character) {
  if (!Showing()) return false;
  if (active_) {
    TMessage message{TMessage::DialogChar};
    message.Character = character;
    active_->Perform(message);
    if (message.Handled) return true;
  }
  for (TTabSheet* page : pages_)
    if (page != active_ && IsAccel(character, page->Caption())) return Choose(page), true;
  return false;
}

TAccessibleItem TPageControl::AccessibleItem(int index) const {
  const TTabSheet* page = Page(index);
  const bool open = page == active_;
  return {rlTab, StripHotkey(page->Caption()), TabRect(page).Moved(TPoint{} - ClientArea().TopLeft()), 0, index, open,
          open};
}

// --- TTabSheet ---------------------------------------------------------------------------------------------

TTabSheet::TTabSheet(TComponent* owner) : TCustomControl(owner) {}

void TTabSheet::BeforeDestruction() {
  if (TPageControl* control = std::exchange(control_, nullptr)) control->RemovePage(this);
  inherited::BeforeDestruction();
}

void TTabSheet::SetParent(TWinControl* parent) {
  if (parent == Parent()) return;
  if (TPageControl* before = std::exchange(control_, nullptr)) before->RemovePage(this);
  inherited::SetParent(parent);
  control_ = dynamic_cast<TPageControl*>(parent);
  if (control_) control_->AddPage(this);
}

void TTabSheet::TextChanged() {
  inherited::TextChanged();
  if (control_) control_->Invalidate();
}
