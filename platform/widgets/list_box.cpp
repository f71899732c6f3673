#include "platform/widgets/list_box.h"

#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"

PUBLISHED(TCustomListBox) {
  PROPERTY(TabStop, true);
  PROPERTY(ParentColor, false);
  PROPERTY(BorderStyle, bsSingle);
  OBJECT(Items);
  PROPERTY(Sorted, false);
  PROPERTY(ItemHeight, 18);
  PROPERTY(IntegralHeight, false);
  PROPERTY(MultiSelect, false);
  PROPERTY(ExtendedSelect, true);
  PROPERTY(Columns, 0);
  UNSTORED(ItemIndex);
  EVENT(OnDrawItem);
}

PUBLISHED(TListBox) {}

TCustomListBox::TCustomListBox(TComponent* owner) : TScrollingWinControl(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque, csTakesText} -
                  TControlStyle{csAcceptsControls, csClickEvents});
  items_.SetDuplicates(dupAccept);
  items_.OnChange = {this, &TCustomListBox::ItemsChanged};
  SetTabStop(true);
  SetColor(clWindow);
  SetBorderStyle(bsSingle);
  SetBounds(0, 0, 121, 97);
}

// --- Items -------------------------------------------------------------------------------------------------

void TCustomListBox::ItemsChanged(TObject*) {
  if (item_index_ >= Count()) item_index_ = -1;
  selected_.resize(multi_select_ ? static_cast<std::size_t>(Count()) : 0);
  UpdateBar();
  Invalidate();
}

void TCustomListBox::SetSorted(bool value) { items_.SetSorted(value); }

void TCustomListBox::SetItemHeight(int height) {
  if (height < 1 || height == item_height_) return;
  item_height_ = height;
  Resize();
  Invalidate();
}

void TCustomListBox::SetIntegralHeight(bool value) {
  integral_height_ = value;
  Resize();
}

int TCustomListBox::Rows() const { return std::max(1, ClientHeight() / item_height_); }

void TCustomListBox::SetColumns(int count) {
  columns_ = std::max(count, 0);
  SetVertScrollBar({});
  SetHorzScrollBar({});
  UpdateBar();
  Invalidate();
}

void TCustomListBox::UpdateBar() {
  if (columns_) {
    const int rows = std::max(1, (Height() - 2 * ClientArea().Top) / item_height_);  // without the bar
    if (Count() <= rows * columns_) return top_index_ = 0, SetHorzScrollBar({});
    if (!HorzScrollBar().Always) SetHorzScrollBar({0, 1, 0, true});  // it takes its room first
    const int last = (Count() - 1) / Rows(), first = std::clamp(top_index_ / Rows(), 0, last + 1 - columns_);
    top_index_ = first * Rows();
    return SetHorzScrollBar({last, columns_, first, true});
  }
  top_index_ = std::clamp(top_index_, 0, std::max(0, Count() - Rows()));
  SetVertScrollBar({Count() - 1, Rows(), top_index_});
}

void TCustomListBox::Resize() {
  inherited::Resize();
  const int spare = ClientHeight() % item_height_;
  if (integral_height_ && spare && Align() == alNone && ClientHeight() > item_height_)
    return SetBounds(Left(), Top(), Width(), Height() - spare);
  UpdateBar();
}

void TCustomListBox::FontChanged() {
  inherited::FontChanged();
  if (const int height = FontMetrics(Font()).Height; height > item_height_) SetItemHeight(height);
}

void TCustomListBox::EnabledChanged() {
  inherited::EnabledChanged();
  Invalidate();
}

// --- Choice ------------------------------------------------------------------------------------------------

void TCustomListBox::SetItemIndex(int index) {
  if (index != item_index_ || index < 0) typed_.Clear();  // the next letter begins a word
  range_start_ = std::max(0, index);
  SetCurrent(index);
}

void TCustomListBox::SetCurrent(int index) {
  if (index < 0 || index >= Count()) index = -1;
  if (index >= 0 && (index < top_index_ || index >= top_index_ + Page()))
    SetTopIndex(index < top_index_ ? index : index - Page() + (columns_ ? Rows() : 1));
  if (index == item_index_) return;
  InvalidateItem(std::exchange(item_index_, index));
  InvalidateItem(index);
  if (index >= 0) TellItemChosen(index);
}

void TCustomListBox::SetTopIndex(int index) {
  const int before = top_index_;
  top_index_ = index;
  UpdateBar();
  if (top_index_ != before) Invalidate();
}

int TCustomListBox::ItemAtPos(TPoint point) const {
  if (!ClientRect().Contains(point)) return -1;
  if (columns_ && point.Y / item_height_ >= Rows()) return -1;
  const int index = top_index_ + point.X / ColumnWidth() * Rows() + point.Y / item_height_;
  return index < Count() ? index : -1;
}

TRect TCustomListBox::ItemRect(int index) const {
  if (columns_) {
    const int column = index / Rows() - top_index_ / Rows();
    return TRect::Of(column * ColumnWidth(), index % Rows() * item_height_, ColumnWidth(), item_height_);
  }
  return TRect::Of(0, (index - top_index_) * item_height_, ClientWidth(), item_height_);
}

void TCustomListBox::InvalidateItem(int index) {
  if (index >= 0) Invalidate(ItemRect(index) * ClientRect());
}

// The first item from one on, and round the end, that begins with the text.
int TCustomListBox::Find(std::string_view text, int from) const {
  for (int i = 0; i < Count(); ++i) {
    const int index = (from + i) % Count();
    if (BeginsWith(items_[index], text)) return index;
  }
  return -1;
}

int TCustomListBox::SelectString(int start, std::string_view text) {
  const int found = Find(text, std::max(start, -1) + 1);
  if (found >= 0) SetItemIndex(found);
  return found;
}

void TCustomListBox::SetMultiSelect(bool value) {
  multi_select_ = value;
  selected_.assign(value ? static_cast<std::size_t>(Count()) : 0, false);
  Invalidate();
}

bool TCustomListBox::Selected(int index) const {
  if (!multi_select_) return index >= 0 && index == item_index_;
  return index >= 0 && index < Count() && selected_[static_cast<std::size_t>(index)];
}

void TCustomListBox::SetSelected(int index, bool value) {
  if (index < 0 || index >= Count()) throw EInvalidOperation("There is no row " + std::to_string(index));
  if (!multi_select_) return SetItemIndex(value ? index : item_index_ == index ? -1 : item_index_);
  selected_[static_cast<std::size_t>(index)] = value;
  InvalidateItem(index);
}

// With Ctrl one row is added or taken away, with Shift all rows from the last single one are taken.
void TCustomListBox::Choose(int index, TShiftState shift) {
  if (index < 0 || index >= Count()) return;
  if (multi_select_) {
    const int from = shift.Has(ssShift) ? std::clamp(range_start_, 0, Count() - 1) : index;
    if (!shift.Has(ssCtrl)) selected_.assign(selected_.size(), false);
    for (int i = std::min(from, index); i <= std::max(from, index); ++i)
      selected_[static_cast<std::size_t>(i)] = !shift.Has(ssCtrl) || shift.Has(ssShift) || !Selected(i);
    Invalidate();
  }
  if (!shift.Has(ssShift)) range_start_ = index;
  SetCurrent(index);
}

// --- Painting ----------------------------------------------------------------------------------------------

bool TCustomListBox::Active() const { return !Parent() || Focused(); }

void TCustomListBox::Paint(TCanvas& canvas) {
  const TRect clip = canvas.ClipRect();
  const int first = top_index_ + (columns_ ? 0 : std::max(0, clip.Top) / item_height_);
  for (int index = first; index < Count(); ++index) {
    const TRect rect = ItemRect(index);
    if (columns_ ? rect.Left >= ClientWidth() : rect.Top >= std::min(clip.Bottom, ClientHeight())) break;
    const bool selected = Selected(index);
    TCanvas row(canvas, rect);
    const TRowColors colors = selected ? RowColors(Active(), Font().Color()) : TRowColors{Color(), Font().Color()};
    row.Brush = {colors.Back};
    row.Font = Font();
    row.Font.SetColor(Enabled() ? colors.Text : TColor{clGrayText});
    const TRect inside{0, 0, rect.Width(), rect.Height()};
    row.FillRect(inside);
    if (OnDrawItem) {
      TOwnerDrawState state;
      if (selected) state += {odSelected};
      if (!Enabled()) state += {odDisabled, odGrayed};
      if (index == item_index_ && Active()) state += {odFocused};
      OnDrawItem(this, row, index, inside, state);
    } else {
      DrawItem(row, index, inside, selected);
    }
    if (multi_select_ && index == item_index_ && Active()) DrawFocusRect(row, inside, row.Font.Color());
  }
}

void TCustomListBox::DrawItem(TCanvas& canvas, int index, const TRect& rect, bool) {
  TTextFlags flags{tfSingleLine, tfVCenter, tfNoPrefix};
  const bool right = UseRightToLeftAlignment();
  if (right) flags += {tfRight};
  DrawText(canvas, items_[index], {rect.Left + (right ? 2 : 4), rect.Top, rect.Right - (right ? 4 : 2), rect.Bottom},
           flags);
}

// --- Mouse and keys ----------------------------------------------------------------------------------------

void TCustomListBox::Scroll(bool, TScrollCode code, int position) {
  const int line = columns_ ? Rows() : 1;
  SetTopIndex(code == scLineUp     ? top_index_ - line
              : code == scLineDown ? top_index_ + line
              : code == scPageUp   ? top_index_ - Page()
              : code == scPageDown ? top_index_ + Page()
                                   : position * line);
  Invalidate();
}

void TCustomListBox::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  const bool floating = !Parent();
  const bool chosen = shift.Has(ssDouble) && !multi_select_;  // OnDblClick may have brought other rows meanwhile
  if (button == mbLeft && !chosen && (TakeFocus() || floating)) {
    const int index = ItemAtPos({x, y});
    pressed_ = index >= 0;
    Choose(index, extended_select_ ? shift : TShiftState{ssCtrl});
  }
  inherited::MouseDown(button, shift, x, y);
}

void TCustomListBox::MouseMove(TShiftState shift, int x, int y) {
  if (pressed_ && shift.Has(ssLeft) && Count() && (extended_select_ || !multi_select_)) {
    const int row = top_index_ + (y < 0 ? -1 : std::min(y, ClientHeight()) / item_height_);
    const int index = columns_ ? ItemAtPos({x, y}) : std::clamp(row, 0, Count() - 1);
    if (index != item_index_) Choose(index, multi_select_ ? TShiftState{ssShift} : TShiftState{});
  }
  inherited::MouseMove(shift, x, y);
}

void TCustomListBox::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft && std::exchange(pressed_, false)) Click();
  inherited::MouseUp(button, shift, x, y);
}

bool TCustomListBox::ChildKey(int key, TShiftState shift) {
  if (key >= VK_LEFT && key <= VK_DOWN && !shift.Has(ssAlt)) return false;
  return inherited::ChildKey(key, shift);
}

void TCustomListBox::KeyAction(int key, TShiftState shift) {
  if (!Count()) return;
  const int last = Count() - 1, page = std::max(1, Page() - 1), at = item_index_;
  const int step = columns_ && (key == VK_LEFT || key == VK_RIGHT) ? Rows() : 1;
  int to;
  switch (key) {
    case VK_UP:
    case VK_LEFT: to = at < 0 ? 0 : at - step; break;
    case VK_DOWN:
    case VK_RIGHT: to = at < 0 ? 0 : at + step; break;
    case VK_PRIOR: to = at <= top_index_ ? at - page : top_index_; break;
    case VK_NEXT: to = at >= top_index_ + Page() - 1 ? at + page : top_index_ + Page() - 1; break;
    case VK_HOME: to = 0; break;
    case VK_END: to = last; break;
    case VK_SPACE:
      if (!multi_select_ || at < 0) return;
      Choose(at, {ssCtrl});
      return Click();
    default: return;
  }
  to = std::clamp(to, 0, last);
  if (to == at) return;
  extended_select_ ? Choose(to, shift - TShiftState{ssCtrl}) : SetItemIndex(to);
  Click();
}

void TCustomListBox::CharAction(char character) {
  if (character == VK_BACK) typed_.TakeBack();
  if (static_cast<unsigned char>(character) < ' ' || !Count()) return;
  const int found =
      typed_.Search(character, item_index_, [this](const std::string& text, int from) { return Find(text, from); });
  if (found < 0 || found == item_index_) return;
  Choose(found, {});
  Click();
}

// --- Screen reader -----------------------------------------------------------------------------------------

TAccessibleItem TCustomListBox::AccessibleItem(int index) const {
  const TRect rect = ItemRect(index) * ClientRect();
  return {rlListItem, items_[index], rect.Empty() ? TRect{} : rect, index, 0, Selected(index), index == item_index_};
}

void TCustomListBox::ChooseAccessibleItem(int index) {
  Choose(index, {});
  Click();
}
