#include "platform/widgets/plain_combo.h"

#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"

PUBLISHED(TComboBox) {
  PROPERTY(Style, csDropDown);
  OBJECT(Items);
  PROPERTY(ItemIndex, -1);
}

namespace {

constexpr int ButtonWidth = 20, TextLeft = 4, MostRows = 8;

}  // namespace

TComboBox::TComboBox(TComponent* owner) : TCustomEdit(owner), list_(*new TDropDownList(this)) {
  SetControlStyle(ControlStyle() - TControlStyle{csClickEvents});
  list_.OnPick = [this] { CloseUp(true); };
  SetBounds(0, 0, 145, 26);
}

void TComboBox::SetStyle(TComboBoxStyle style) {
  CloseUp(false);
  style_ = style;
  SetWindowReadOnly(!Editable());
  if (!Editable()) SetItemIndex(Is(csLoading) ? item_index_ : ItemIndex());
  Resize();
  Invalidate();
}

// --- The present item ---------------------------------------------------------------------------------------

// Several items may have one text: the one that was chosen counts as long as that text shows.
int TComboBox::ItemIndex() const {
  const TStrings& items = list_.Items();
  if (item_index_ >= 0 && item_index_ < items.Count() && items[item_index_] == Text()) return item_index_;
  return Text().empty() ? -1 : items.IndexOf(Text());
}

void TComboBox::SetItemIndex(int index) {
  item_index_ = index;
  if (Is(csLoading)) return;  // the items may come later
  if (index < 0 || index >= list_.Count()) item_index_ = -1;
  list_.SetItemIndex(item_index_);
  ShowText(item_index_ < 0 ? "" : Items()[item_index_]);
}

void TComboBox::SetText(const std::string& text) {
  Editable() || Is(csLoading) ? ShowText(text) : SetItemIndex(Items().IndexOf(text));
}

void TComboBox::ShowText(const std::string& text) {
  const TMeanwhile quiet(quiet_, true);
  inherited::SetText(text);
  Invalidate();
}

void TComboBox::Loaded() {
  inherited::Loaded();
  if (item_index_ >= 0) SetItemIndex(item_index_);
}

void TComboBox::Choose(int index) {
  if (index < 0 || index >= list_.Count() || ReadOnly()) return;
  SetItemIndex(index);
  if (Editable()) SelectAll();
  TellItemChosen(index);
  const TBusy busy(this);
  Click();
  Change();
}

void TComboBox::Change() {
  if (!quiet_) inherited::Change();
}

// --- The list -----------------------------------------------------------------------------------------------

void TComboBox::DropDown() {
  if (DroppedDown() || !list_.Count()) return;
  list_.SetColor(Color());
  list_.SetBiDiMode(BiDiMode());
  list_.Font() = Font();
  list_.SetItemHeight(FontMetrics(Font()).Height + 2);
  list_.SetBounds(0, 0, Width(), std::min(list_.Count(), MostRows) * list_.ItemHeight() + 2 * TMetrics::Border);
  list_.SetItemIndex(ItemIndex());
  drop_down_.Show(list_);
  Invalidate();
}

void TComboBox::CloseUp(bool accept) {
  if (!DroppedDown()) return;
  if (Capture() == &list_) SetCapture(nullptr);
  drop_down_.Hide();
  Invalidate();
  if (accept) Choose(list_.ItemIndex());
}

// Lets the list find the item that a key leads to. While the list is closed, that item is chosen at once.
void TComboBox::SendToList(const std::function<void()>& input) {
  if (!DroppedDown()) list_.SetItemIndex(ItemIndex());
  const int before = list_.ItemIndex();
  input();
  const int now = list_.ItemIndex();
  if (now != before) DroppedDown() ? TellItemChosen(now) : Choose(now);
}

void TComboBox::FocusLost() {
  inherited::FocusLost();
  CloseUp(false);
}

void TComboBox::CancelMode(TControl* sender) {
  if (!drop_down_.Owns(sender)) CloseUp(false);
  inherited::CancelMode(sender);
}

TAccessibleItem TComboBox::AccessibleItem(int index) const {
  const bool chosen = index == (DroppedDown() ? list_.ItemIndex() : ItemIndex());
  return {rlListItem, list_.Items()[index], {}, index, 0, chosen, chosen};
}

// --- Keys ---------------------------------------------------------------------------------------------------

bool TComboBox::ChildKey(int key, TShiftState shift) {
  if (key == VK_UP || key == VK_DOWN) return false;
  if (DroppedDown() && (key == VK_RETURN || key == VK_ESCAPE)) return false;
  if (key == VK_TAB) CloseUp(true);
  return inherited::ChildKey(key, shift);
}

void TComboBox::KeyDown(int& key, TShiftState shift) {
  if (shift.Has(ssAlt) ? key == VK_UP || key == VK_DOWN : key == VK_F4)
    DroppedDown() ? CloseUp(true) : DropDown();
  else if (DroppedDown() && (key == VK_RETURN || key == VK_ESCAPE))
    CloseUp(key == VK_RETURN);
  else
    return inherited::KeyDown(key, shift);
  key = 0;
}

void TComboBox::KeyAction(int key, TShiftState shift) {
  const bool vertical = key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT;
  if (Editable() && !vertical) return inherited::KeyAction(key, shift);
  SendToList([&] { list_.HandleKey(key, {}); });
}

void TComboBox::CharAction(char character) {
  if (!Editable()) return SendToList([&] { list_.HandleChar(character); });
  const TBusy busy(this);
  const std::string before = Text();
  inherited::CharAction(character);
  if (!DroppedDown() || Text() == before) return;
  // The open list shows the first item that begins as what is typed. Enter keeps the text all the same.
  if (const int found = list_.SelectString(-1, Text()); found >= 0) list_.SetTopIndex(found);
  list_.SetItemIndex(ItemIndex());
}

// --- Mouse --------------------------------------------------------------------------------------------------

TCursor TComboBox::CursorAt(TPoint point) const {
  return Editable() && !ButtonRect().Contains(point) ? inherited::CursorAt(point) : crArrow;
}

void TComboBox::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (Editable() && !ButtonRect().Contains({x, y})) {
    CloseUp(false);
    return inherited::MouseDown(button, shift, x, y);
  }
  if (TakeFocus() && button == mbLeft) DroppedDown() ? CloseUp(false) : DropDown();
  TWinControl::MouseDown(button, shift, x, y);
}

// The press that has opened the list may end on a row.
void TComboBox::FollowPress(bool released) {
  if (!drop_down_.DragHasBegun()) return;
  const int row = list_.ItemAtPos(list_.ScreenToClient(CursorPos()));
  list_.SetItemIndex(row < 0 ? ItemIndex() : row);
  if (released && row >= 0) CloseUp(true);
}

void TComboBox::MouseMove(TShiftState shift, int x, int y) {
  const bool over = (Editable() ? ButtonRect() : ClientRect()).Contains({x, y});
  if (std::exchange(over_button_, over) != over) Invalidate();
  Editable() && !DroppedDown() ? inherited::MouseMove(shift, x, y) : TWinControl::MouseMove(shift, x, y);
  if (shift.Has(ssLeft)) FollowPress(false);
}

void TComboBox::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  Editable() ? inherited::MouseUp(button, shift, x, y) : TWinControl::MouseUp(button, shift, x, y);
  if (button == mbLeft) FollowPress(true);
}

void TComboBox::MouseLeave() {
  over_button_ = false;
  inherited::MouseLeave();
}

// --- Painting -----------------------------------------------------------------------------------------------

TRect TComboBox::ButtonRect() const {
  const TRect around = ClientRect().Shrunk(BorderStyle() == bsNone ? 0 : -1);
  return {around.Right - ButtonWidth, around.Top, around.Right, around.Bottom};
}

void TComboBox::Resize() {
  inherited::Resize();
  const int top = (ClientHeight() - FontMetrics(Font()).Height) / 2;
  SetEditRect({TextLeft, top, ClientWidth() - ButtonRect().Width() - 1, ClientHeight()});
}

void TComboBox::FontChanged() {
  inherited::FontChanged();
  Resize();
}

void TComboBox::PaintButton(TCanvas& canvas, const TRect& rect) {
  const TLooks looks = !Enabled() ? TLooks{lkDisabled} : over_button_ ? TLooks{lkHot} : TLooks{};
  DrawComboButton(canvas, rect, looks);
}

void TComboBox::PaintBorder(TCanvas& canvas) {
  inherited::PaintBorder(canvas);
  if (!Focused()) PaintButton(canvas, ButtonRect().Moved(ClientArea().TopLeft()));
}

void TComboBox::Paint(TCanvas& canvas) {
  PaintButton(canvas, ButtonRect());
  if (!Enabled()) canvas.Font.SetColor(clGrayText);
  if (Editable()) return PaintText(canvas);
  if (Focused() && !DroppedDown()) {
    canvas.FillRect({2, 2, ButtonRect().Left - 2, ClientHeight() - 2}, RowColors().Back);
    canvas.Font.SetColor(RowColors().Text);
  }
  if (ItemIndex() >= 0) DrawText(canvas, Text(), EditRect(), {tfSingleLine, tfNoPrefix, tfEndEllipsis});
}
