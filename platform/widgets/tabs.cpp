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

PUBLISHED(TTabSheet) {
  PROPERTY(TabVisible, true);
  UNSTORED(PageIndex);
  EVENT(OnShow);
  EVENT(OnHide);
}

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

std::vector<TTabSheet*> TPageControl::Tabs() const {
  std::vector<TTabSheet*> tabs;
  std::copy_if(pages_.begin(), pages_.end(), std::back_inserter(tabs), [](auto* page) { return page->TabVisible(); });
  return tabs;
}

TRect TPageControl::ClientArea() const {
  const bool tabs = std::any_of(pages_.begin(), pages_.end(), [](auto* page) { return page->TabVisible(); });
  return tabs ? TRect{1, TabHeight, std::max(1, Width() - 1), std::max(TabHeight, Height() - 1)}
              : TRect{0, 0, Width(), Height()};
}

TRect TPageControl::TabRect(const TTabSheet* wanted) const {
  int left = 0;
  const TFont& font = const_cast<TPageControl*>(this)->Font();
  for (const TTabSheet* page : Tabs()) {
    const int width = CalcText(font, page->Caption(), 0, {tfSingleLine}).Width + AroundText;
    if (page == wanted)
      return page == active_ ? TRect::Of(left, 0, width, TabHeight) : TRect::Of(left, Lower, width, TabHeight - Lower);
    left += width - 1;  // neighbours share a line
  }
  return {};
}

void TPageControl::TabsChanged() {
  Invalidate();
  TMessage resize{TMessage::Resize};
  Perform(resize);
}

// --- Pages -------------------------------------------------------------------------------------------------

void TPageControl::AddPage(TTabSheet* page) {
  pages_.push_back(page);
  page->SetAlign(alClient);
  if (!active_ && page->TabVisible())
    SetActivePage(page);
  else
    page->SetVisible(false);
  TabsChanged();
}

void TPageControl::RemovePage(TTabSheet* page) {
  std::erase(pages_, page);
  if (active_ == page) {
    active_ = nullptr;
    const auto tabs = Tabs();
    SetActivePage(tabs.empty() ? nullptr : tabs.front());
  }
  if (!Is(csDestroying)) TabsChanged();
}

void TPageControl::SetActivePage(TTabSheet* page) {
  if (page == active_ || (page && page->control_ != this)) return;
  TTabSheet* before = std::exchange(active_, page);
  if (page) {
    page->SetVisible(true);
    page->BringToFront();
    page->OnShow(page);
  }
  if (before && before->control_ == this) {
    before->SetVisible(false);
    before->OnHide(before);
  }
  Invalidate();
  if (page && Focused()) TellItemChosen(page->PageIndex());
}

int TPageControl::ActivePageIndex() const { return active_ ? active_->PageIndex() : -1; }

void TPageControl::SetActivePageIndex(int index) {
  SetActivePage(index >= 0 && index < PageCount() ? Page(index) : nullptr);
}

// What the user does: with the focus on the old page it has to be left first, which may be refused.
bool TPageControl::Choose(TTabSheet* page) {
  if (!page || page == active_ || !page->Enabled()) return false;
  bool allowed = true;
  OnChanging(this, allowed);
  if (!allowed) return false;
  const bool inside = active_ && active_->ContainsFocus();
  if (inside) {
    SetFocus();
    if (!Focused()) return false;
  }
  SetActivePage(page);
  if (inside) page->SelectNext(nullptr, true);
  OnChange(this);
  return true;
}

void TPageControl::SelectNextPage(bool forward) {
  auto tabs = Tabs();
  std::erase_if(tabs, [&](auto* page) { return page != active_ && !page->Enabled(); });
  if (tabs.empty()) return;
  const auto at = static_cast<std::size_t>(std::find(tabs.begin(), tabs.end(), active_) - tabs.begin());
  Choose(at == tabs.size() ? tabs.front() : tabs[(at + (forward ? 1 : tabs.size() - 1)) % tabs.size()]);
}

// --- Painting and events -----------------------------------------------------------------------------------

void TPageControl::PaintFrame(TCanvas& canvas) {
  canvas.FillRect({0, 0, Width(), TabHeight - 1}, Color());
  canvas.FrameRect({0, TabHeight - 1, Width(), Height()}, clBtnShadow);
  for (const TTabSheet* page : Tabs()) {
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
  for (TTabSheet* page : Tabs()) {
    if (!TabRect(page).Contains(at)) continue;
    if (page == active_) {
      TakeFocus();
    } else {
      Choose(page);
    }
    return;
  }
}

bool TPageControl::ChildKey(int key, TShiftState shift) {
  if ((key == VK_LEFT || key == VK_RIGHT) && shift.Empty()) return false;
  return inherited::ChildKey(key, shift);
}

void TPageControl::KeyAction(int key, TShiftState) {
  if (key == VK_LEFT || key == VK_RIGHT) SelectNextPage(key == VK_RIGHT);
}

bool TPageControl::DialogKey(int key, TShiftState shift) {
  if (inherited::DialogKey(key, shift)) return true;
  if (key != VK_TAB || !shift.Has(ssCtrl) || !ContainsFocus()) return false;
  SelectNextPage(!shift.Has(ssShift));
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
  for (TTabSheet* page : Tabs()) {
    if (page != active_ && IsAccel(character, page->Caption())) return Choose(page), true;
  }
  return false;
}

int TPageControl::AccessibleItemCount() const { return static_cast<int>(Tabs().size()); }

TAccessibleItem TPageControl::AccessibleItem(int index) const {
  const TTabSheet* page = Tabs()[static_cast<std::size_t>(index)];
  const bool open = page == active_;
  return {rlTab, StripHotkey(page->Caption()), TabRect(page).Moved(TPoint{} - ClientArea().TopLeft()), 0, index, open,
          open};
}

void TPageControl::ChooseAccessibleItem(int index) { Choose(Tabs()[static_cast<std::size_t>(index)]); }

// --- TTabSheet ---------------------------------------------------------------------------------------------

TTabSheet::TTabSheet(TComponent* owner) : TCustomControl(owner) {}

void TTabSheet::BeforeDestruction() {
  if (TPageControl* control = std::exchange(control_, nullptr)) control->RemovePage(this);
  inherited::BeforeDestruction();
}

void TTabSheet::SetPageControl(TPageControl* control) { SetParent(control); }

void TTabSheet::SetParent(TWinControl* parent) {
  if (parent == Parent()) return;
  if (TPageControl* before = std::exchange(control_, nullptr)) before->RemovePage(this);
  inherited::SetParent(parent);
  control_ = dynamic_cast<TPageControl*>(parent);
  if (control_) control_->AddPage(this);
}

int TTabSheet::PageIndex() const {
  if (!control_) return -1;
  const auto& pages = control_->pages_;
  return static_cast<int>(std::find(pages.begin(), pages.end(), this) - pages.begin());
}

void TTabSheet::SetPageIndex(int index) {
  if (!control_) return;
  auto& pages = control_->pages_;
  std::erase(pages, this);
  pages.insert(pages.begin() + std::clamp(index, 0, static_cast<int>(pages.size())), this);
  control_->Invalidate();
}

void TTabSheet::SetTabVisible(bool value) {
  if (std::exchange(tab_visible_, value) == value || !control_) return;
  if (value && !control_->active_) control_->SetActivePage(this);
  if (!value && control_->active_ == this) {
    const auto tabs = control_->Tabs();
    control_->SetActivePage(tabs.empty() ? nullptr : tabs.front());
  }
  control_->TabsChanged();
}

void TTabSheet::TextChanged() {
  inherited::TextChanged();
  if (control_) control_->Invalidate();
}
