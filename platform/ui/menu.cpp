#include "platform/ui/menu.h"

#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/core/undisturbed.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"
#include "platform/ui/window.h"

PUBLISHED(TMenuItem) {
  PROPERTY(Caption, "");
  PROPERTY(Hint, "");
  PROPERTY(ShortCut, scNone);
  PROPERTY(ImageIndex, -1);
  OBJECT(Bitmap);
  PROPERTY(Enabled, true);
  PROPERTY(Visible, true);
  PROPERTY(Default, false);
  PROPERTY(Break, mbNone);
  PROPERTY(Checked, false);
  PROPERTY(RadioItem, false);
  PROPERTY(GroupIndex, 0);
  PROPERTY(AutoCheck, false);
  PROPERTY(Action, TValue(static_cast<TObject*>(nullptr)));
  EVENT(OnClick);
  EVENT(OnDrawItem);
  EVENT(OnMeasureItem);
}

PUBLISHED(TMenu) {
  PROPERTY(Images, TValue(static_cast<TObject*>(nullptr)));
  EVENT(OnChange);
}

PUBLISHED(TMainMenu) {}

PUBLISHED(TPopupMenu) {
  PROPERTY(Alignment, taLeftJustify);
  PROPERTY(AutoPopup, true);
  EVENT(OnPopup);
}

// --- Items -------------------------------------------------------------------------------------------------

TMenuItem::TMenuItem(TComponent* owner) : TComponent(owner) {}
TMenuItem::~TMenuItem() = default;

TBitmap& TMenuItem::Bitmap() {
  if (!bitmap_) bitmap_ = std::make_unique<TBitmap>();
  return *bitmap_;
}

void TMenuItem::ReleaseBrothers() {
  if (!parent_ || !checked_ || !radio_) return;
  for (const TRef<TMenuItem>& brother : RefsTo(parent_->items_))
    if (brother && brother.Get() != this && brother->radio_ && brother->group_ == group_) brother->SetChecked(false);
}

void TMenuItem::SetChecked(bool value) {
  const TBusy busy(this);
  Set(checked_, value);
  ReleaseBrothers();
}

void TMenuItem::SetRadioItem(bool value) {
  const TBusy busy(this);
  Set(radio_, value);
  ReleaseBrothers();
}

void TMenuItem::SetDefault(bool value) {
  const TBusy busy(this);
  if (value && parent_)
    for (const TRef<TMenuItem>& brother : RefsTo(parent_->items_))
      if (brother && brother.Get() != this) brother->SetDefault(false);
  Set(default_, value);
}

void TMenuItem::SetAction(TAction* action) {
  if (action_) action_->Unlink(this);
  action_ = action;
  if (action_) action_->Link(this);
}

TMenuItem* TMenuItem::operator[](int index) const {
  if (index < 0 || index >= Count()) throw EMenuError("Index Error");
  return items_[static_cast<std::size_t>(index)];
}

int TMenuItem::IndexOf(const TMenuItem* item) const {
  auto found = std::find(items_.begin(), items_.end(), item);
  return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

TMenuItem* TMenuItem::Add(const std::string& caption, TNotifyEvent on_click) {
  auto* item = new TMenuItem(this);
  item->SetCaption(caption);
  item->OnClick = std::move(on_click);
  Add(item);
  return item;
}

void TMenuItem::Insert(int index, TMenuItem* item) {
  if (item->parent_) throw EMenuError("Menu Reinserted");
  if (index < 0 || index > Count()) throw EMenuError("Index Error");
  items_.insert(items_.begin() + index, item);
  item->parent_ = this;
  item->ReleaseBrothers();
  MenuChanged(Count() == 1);
}

void TMenuItem::Delete(int index) {
  TMenuItem* item = (*this)[index];
  items_.erase(items_.begin() + index);
  item->parent_ = nullptr;
  MenuChanged(items_.empty());
}

void TMenuItem::Remove(TMenuItem* item) {
  const int index = IndexOf(item);
  if (index < 0) throw EMenuError("Menu Not Found");
  Delete(index);
}

void TMenuItem::Clear() {
  while (!items_.empty()) items_.back()->Free();  // takes itself out
}

TMenu* TMenuItem::Menu() const {
  const TMenuItem* root = this;
  while (root->parent_) root = root->parent_;
  return root->menu_;
}

std::vector<TMenuItem*> TMenuItem::ShownItems() const {
  std::vector<TMenuItem*> shown;
  for (TMenuItem* item : items_)
    if (item->visible_) shown.push_back(item);
  return shown;
}

void TMenuItem::MenuChanged(bool rebuild) {
  if (parent_) return parent_->MenuChanged(rebuild);
  if (menu_ && !menu_->Is(csDestroying)) menu_->OnChange(menu_);
}

void TMenuItem::Click() {
  if (!enabled_) return;
  if (auto_check_) SetChecked(radio_ || !checked_);  // one of a group stays chosen
  if (OnClick) return OnClick(this);
  if (action_) action_->Execute();
}

void TMenuItem::InitiateAction() {
  if (action_) action_->Update();
}

void TMenuItem::SetParentComponent(TComponent* parent) {
  auto* menu = dynamic_cast<TMenu*>(parent);
  auto* item = menu ? &menu->Items() : dynamic_cast<TMenuItem*>(parent);
  if (!item || item == parent_) return;
  if (parent_) parent_->Remove(this);
  item->Add(this);
}

TComponent* TMenuItem::ParentComponent() const {
  return parent_ && parent_->menu_ ? static_cast<TComponent*>(parent_->menu_) : parent_;
}

void TMenuItem::BeforeDestruction() {
  inherited::BeforeDestruction();
  CloseMenuWith(*this);
  if (parent_) parent_->Remove(this);
  for (TMenuItem* item : std::exchange(items_, {})) {
    item->parent_ = nullptr;
    if (item->Owner() != this && !item->Is(csDestroying) && !(item->Owner() && item->Owner()->Is(csDestroying)))
      item->Free();
  }
}

void TMenuItem::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && component == action_) action_ = nullptr;
}

// --- How an item looks -------------------------------------------------------------------------------------

namespace {

constexpr int RowHeight = 24, MarkWidth = 26, TextMargin = 8, LineHeight = 9, ArrowWidth = 18;

TFont MenuFont(const TMenuItem& item) {
  TFont font;
  font.AssignNamed("text");
  if (item.Default()) font.SetStyle({fsBold});
  return font;
}

int PictureWidth(const TMenuItem& item) {
  const TMenu* menu = item.Menu();
  return std::max(MarkWidth, menu && menu->Images() ? menu->Images()->Width() + 8 : 0);
}

}  // namespace

void TMenuItem::MeasureItem(TCanvas& canvas, int& width, int& height) {
  const TMenu* menu = Menu();
  if (caption_ == "-") {
    width = MarkWidth;
    height = LineHeight;
  } else {
    const TFont font = MenuFont(*this);
    height = std::max(RowHeight, FontMetrics(font).Height + 6);
    if (image_index_ >= 0 && menu && menu->Images()) height = std::max(height, menu->Images()->Height() + 4);
    if (bitmap_) height = std::max(height, bitmap_->Height() + 4);
    width = PictureWidth(*this) + CalcText(font, caption_, 0, {tfSingleLine}).Width + TextMargin + ArrowWidth;
    if (short_cut_ != scNone) width += 24 + TextWidth(font, ShortCutToText(short_cut_));
  }
  OnMeasureItem(this, canvas, width, height);
}

void TMenuItem::DrawItem(TCanvas& canvas, const TRect& rect, bool selected) {
  if (OnDrawItem) return OnDrawItem(this, canvas, rect, selected);
  const int marks = PictureWidth(*this);
  if (caption_ == "-") {
    const int y = rect.Top + rect.Height() / 2;
    return canvas.FillRect({rect.Left + 6, y, rect.Right - 6, y + 1}, clBtnShadow);
  }
  selected = selected && enabled_;
  if (selected) canvas.FillRect(rect, clHighlight);
  const TColor color = !enabled_ ? clGrayText : selected ? clHighlightText : clMenuText;

  const TMenu* menu = Menu();
  const TImageList* images = menu ? menu->Images() : nullptr;
  const int middle = rect.Left + marks / 2, center = rect.Top + rect.Height() / 2;
  if (images && image_index_ >= 0 && image_index_ < images->Count()) {
    const TRect place =
        TRect::Of(middle - images->Width() / 2, center - images->Height() / 2, images->Width(), images->Height());
    if (checked_) canvas.FrameRect(place.Shrunk(-2), color);
    images->Draw(canvas, place.Left, place.Top, image_index_, enabled_);
  } else if (bitmap_ && !bitmap_->Empty()) {
    const TBitmap picture = enabled_ ? *bitmap_ : bitmap_->Disabled();
    canvas.Draw(middle - picture.Width() / 2, center - picture.Height() / 2, picture);
  } else if (checked_ && radio_) {
    canvas.Pen.Style = psClear;
    canvas.Brush = {color};
    canvas.Ellipse(TRect::Of(middle - 3, center - 3, 7, 7));
  } else if (checked_) {
    canvas.Pen = {color, 2};
    canvas.Line(middle - 4, center, middle - 1, center + 4);
    canvas.Line(middle - 1, center + 3, middle + 5, center - 4);
  }

  canvas.Font = MenuFont(*this);
  canvas.Font.SetColor(color);
  const TRect text{rect.Left + marks, rect.Top, rect.Right - ArrowWidth, rect.Bottom};
  DrawText(canvas, caption_, text, {tfSingleLine, tfVCenter});
  if (short_cut_ != scNone) DrawText(canvas, ShortCutToText(short_cut_), text, {tfSingleLine, tfVCenter, tfRight});
  if (Count() > 0) DrawArrow(canvas, {rect.Right - ArrowWidth, rect.Top, rect.Right, rect.Bottom}, arRight, color);
}

// --- Menus -------------------------------------------------------------------------------------------------

TMenu::TMenu(TComponent* owner) : TComponent(owner) { SetRoot(new TMenuItem(nullptr)); }

void TMenu::SetRoot(TMenuItem* root) {
  if (root_) {
    root_->menu_ = nullptr;
    root_->Free();
  }
  root_ = root;
  root_->menu_ = this;
}

TMainMenu::TMainMenu(TComponent* owner) : TMenu(owner) {
  if (auto* form = dynamic_cast<TCustomForm*>(owner); form && !form->Menu()) form->SetMenu(this);
}

void TMenu::BeforeDestruction() {
  inherited::BeforeDestruction();
  root_->menu_ = nullptr;
  root_->Free();
  root_ = nullptr;
}

bool TMenu::IsShortCut(int key, TShiftState shift) {
  const TShortCut pressed = ShortCut(key, shift);
  if (pressed == scNone) return false;
  auto find = [&](auto& self, const TMenuItem& parent) -> bool {
    for (TMenuItem* item : parent.ShownItems()) {
      if (item->ShortCut() == pressed) {
        item->InitiateAction();
        if (item->Enabled()) {
          TBusy busy(item);
          return item->Click(), true;
        }
      }
      if (item->Enabled() && self(self, *item)) return true;
    }
    return false;
  };
  return find(find, *root_);
}
