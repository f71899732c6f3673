// What the user does in a tree window: mouse, keys, editing a label, dragging.
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/menu.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/text_menu.h"
#include "platform/widgets/tree_window.h"

void TCustomTreeWindow::Choose(TTreeItem* item) {
  const TBusy busy(this);
  const TItemRef<TTreeItem> kept = item, before = selected_;
  if (!item || !SelectItem(item)) return;
  if (style_.Has(twSingleExpand) && before.Get() != item) {
    for (TItemRef<TTreeItem> left = before; left && kept && !item->Within(left.Get()); left = left->parent_)
      ExpandItem(left.Get(), false);
    ExpandItem(kept.Get(), true);
  }
  if (kept.Get() == SelectedItem()) ScrollIntoView(kept.Get());
}

void TCustomTreeWindow::FocusGained() {
  Invalidate();
  if (const int row = RowOf(SelectedItem()); row >= 0) TellItemChosen(row);
}

// --- Mouse --------------------------------------------------------------------------------------------------

void TCustomTreeWindow::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  const bool had_focus = Focused();
  edit_timer_.SetEnabled(false);
  if (TakeFocus() && button == mbLeft) {
    THitTests hits;
    pressed_ = ItemAt({x, y}, &hits);
    if (pressed_) PressItem(pressed_.Get(), hits, shift.Has(ssDouble), had_focus);
  }
  inherited::MouseDown(button, shift, x, y);
}

void TCustomTreeWindow::PressItem(TTreeItem* item, THitTests hits, bool twice, bool had_focus) {
  if (hits.Has(htOnButton)) return ExpandItem(item, !item->expanded_);
  if (!hits.Has(htOnItem) && !style_.Has(twRowSelect)) return;
  if (item != SelectedItem()) return Choose(item);
  if (hits.Has(htOnStateIcon)) return;
  if (style_.Has(twSingleExpand) ? !twice : twice && style_.Has(twDoubleClickOpens))
    return ExpandItem(item, !item->expanded_);
  // The label is edited a little later: this press may be the first half of a double click.
  edit_timer_.SetEnabled(!twice && had_focus && hits.Has(htOnLabel) && style_.Has(twEditLabels));
}

void TCustomTreeWindow::MouseMove(TShiftState shift, int x, int y) {
  if (style_.Has(twHotTrack)) {
    THitTests hits;
    TTreeItem* item = ItemAt({x, y}, &hits);
    Mark(hot_, hits.Has(htOnItem) || style_.Has(twRowSelect) ? item : nullptr);
  }
  inherited::MouseMove(shift, x, y);
}

void TCustomTreeWindow::MouseLeave() {
  Mark(hot_, nullptr);
  inherited::MouseLeave();
}

// --- Keys ---------------------------------------------------------------------------------------------------

bool TCustomTreeWindow::ChildKey(int key, TShiftState shift) {
  if (key >= VK_LEFT && key <= VK_DOWN && !shift.Has(ssAlt)) return false;
  return inherited::ChildKey(key, shift);
}

int TCustomTreeWindow::RowAfterKey(int key) const {
  const int at = RowOf(SelectedItem()), page = std::max(1, PageRows() - 1), bottom = top_ + PageRows() - 1;
  switch (key) {
    case VK_UP: return at - 1;
    case VK_DOWN: return at + 1;
    case VK_PRIOR: return at <= top_ ? at - page : top_;
    case VK_NEXT: return at >= bottom ? at + page : bottom;
    case VK_END: return static_cast<int>(Rows().size()) - 1;
    default: return 0;
  }
}

void TCustomTreeWindow::KeyAction(int key, TShiftState shift) {
  if (Is(csDestroying) || Rows().empty() || shift.Has(ssAlt)) return;
  TTreeItem* item = SelectedItem();
  if (key >= VK_PRIOR && key <= VK_DOWN) typed_.Clear();
  if (key >= VK_LEFT && key <= VK_DOWN && shift.Has(ssCtrl))
    return Scroll(key == VK_UP || key == VK_DOWN, key <= VK_UP ? scLineUp : scLineDown, 0);
  if (key >= VK_PRIOR && key <= VK_DOWN && (!item || (key != VK_LEFT && key != VK_RIGHT)))
    return Choose(RowItem(std::clamp(RowAfterKey(key), 0, static_cast<int>(Rows().size()) - 1)));
  if (!item) return;
  switch (key) {
    case VK_LEFT: return item->expanded_ ? ExpandItem(item, false) : Choose(item->parent_);
    case VK_RIGHT: return item->expanded_ ? Choose(item->FirstItem()) : ExpandItem(item, true);
    case VK_BACK: return typed_.Text().empty() ? Choose(item->parent_) : typed_.TakeBack();
    case VK_ADD:
    case VK_SUBTRACT: return ExpandItem(item, key == VK_ADD);
    case VK_F2: return void(EditLabel(item));
    default: return;
  }
}

// The first row from one on, and round the end, that begins with the text.
int TCustomTreeWindow::FindRow(std::string_view text, int from) const {
  const auto& rows = Rows();
  for (std::size_t i = 0, count = rows.size(); i < count; ++i) {
    const std::size_t row = (static_cast<std::size_t>(from) + i) % count;
    if (BeginsWith(ItemText(rows[row]), text)) return static_cast<int>(row);
  }
  return -1;
}

void TCustomTreeWindow::CharAction(char character) {
  if (static_cast<unsigned char>(character) < ' ' || Is(csDestroying)) return;
  if (typed_.Text().empty() && (character == '+' || character == '-'))
    return ExpandItem(SelectedItem(), character == '+');
  Choose(RowItem(typed_.Search(character, RowOf(SelectedItem()),
                               [this](const std::string& text, int from) { return FindRow(text, from); })));
}

// --- Editing a label ----------------------------------------------------------------------------------------

// The tree's handlers hear its keys first. A right click is for the text, not for the item.
class TCustomTreeWindow::TLabelEdit : public TEdit {
 public:
  explicit TLabelEdit(TCustomTreeWindow& tree) : TEdit(&tree), tree_(tree) {
    SetVisible(false);
    SetTabStop(false);
    SetParent(&tree);
  }

  void Cover(const TRect& label) {
    label_ = label;
    Fit();
  }
  TPopupMenu* ContextMenuAt(TPoint) override { return &TextMenu(); }

 protected:
  bool ChildKey(int key, TShiftState shift) override {
    return key != VK_RETURN && key != VK_ESCAPE && TEdit::ChildKey(key, shift);
  }
  void KeyDown(int& key, TShiftState shift) override {
    tree_.TWinControl::KeyDown(key, shift);
    if (key == VK_RETURN || key == VK_ESCAPE) return tree_.EndEdit(std::exchange(key, 0) == VK_ESCAPE);
    if (shift.Has(ssAlt) && key != VK_MENU) tree_.EndEdit(false);  // the button that it presses needs the new name
  }
  void KeyPress(char& key) override { tree_.TWinControl::KeyPress(key); }
  void KeyUp(int& key, TShiftState shift) override { tree_.TWinControl::KeyUp(key, shift); }
  void Change() override { Fit(); }
  void CancelMode(TControl* sender) override {
    TEdit::CancelMode(sender);
    if (sender && !tree_.ContainsControl(sender)) tree_.EndEdit(false);  // pressed elsewhere, or the form closes
  }
  void Exit() override {
    Post(this, [this] { SetVisible(tree_.IsEditing()); });  // not in the middle of the focus's move
    tree_.FinishEdit(false);
  }

 private:
  void Fit() {
    constexpr int least = 60, air = 24;
    const int left = std::clamp(label_.Left - 4, 0, std::max(0, tree_.ClientWidth() - least));
    const int width = std::min(std::max(TextWidth(Font(), Text()) + air, least), tree_.ClientWidth() - left);
    const int height = label_.Height() + 4;
    SetBounds(left, std::clamp(label_.Top - 2, 0, std::max(0, tree_.ClientHeight() - height)), width, height);
  }

  TCustomTreeWindow& tree_;
  TRect label_;
};

bool TCustomTreeWindow::EditLabel(TTreeItem* item) {
  if (!Holds(item) || !style_.Has(twEditLabels) || Dragging() || !Showing() || !CanFocus()) return false;
  const TBusy busy(this);
  const TItemRef<TTreeItem> kept = item;
  edit_timer_.SetEnabled(false);
  EndEdit(false);
  if (!kept || !ItemEditing(item)) return false;
  ScrollIntoView(item);
  if (Is(csDestroying) || RowOf(kept.Get()) < 0) return false;
  if (!editor_) editor_ = new TLabelEdit(*this);
  editor_->SetText(ItemText(item));
  static_cast<TLabelEdit*>(editor_)->Cover(LabelRect(item));
  editor_->SetVisible(true);
  editor_->SetFocus();
  editor_->SelectAll();
  edited_ = editor_->Focused() ? kept.Get() : nullptr;
  editor_->SetVisible(IsEditing());
  InvalidateItem(kept.Get());
  return IsEditing();
}

void TCustomTreeWindow::EndEdit(bool cancel) {
  if (!IsEditing()) return;
  const TBusy busy(this);
  const TItemRef<TTreeItem> item = std::exchange(edited_, {});
  if (editor_->Focused() && CanFocus()) SetFocus();
  editor_->SetVisible(false);
  edited_ = item;
  FinishEdit(cancel);
}

void TCustomTreeWindow::FinishEdit(bool cancel) {
  const TItemRef<TTreeItem> item = std::exchange(edited_, {});
  InvalidateItem(item.Get());
  if (item && !cancel && !Is(csDestroying)) ItemEdited(item.Get(), editor_->Text());
}

// --- Dragging -----------------------------------------------------------------------------------------------

// The picture of the dragged item, which goes with the mouse. Where the mouse is it has a notch, so that the mouse
// finds what lies below.
class TCustomTreeWindow::TDragPicture : public TWinControl, TInputObserver {
 public:
  TDragPicture(TCustomTreeWindow& tree, TTreeItem* item) : TWinControl(&tree), tree_(tree), item_(item) {
    SetBounds(0, 0, tree.IconWidth(item) + tree.LabelWidth(item), tree.ItemHeight());
    SetColor(tree.Color());
    auto shape = std::make_shared<TRegion>();
    for (int y = 0; y < Height(); ++y) shape->AddRun(y, y <= HotSpot.Y ? HotSpot.X + 1 : 0, Width());
    SetRegion(shape);
    SetOpacity(70);
    ShowFloating(CursorPos() - HotSpot);
    AddInputObserver(this, orMenu);
  }

 protected:
  void Paint(TCanvas& canvas) override {
    if (item_) tree_.PaintDragPicture(canvas, item_.Get());
  }

 private:
  static constexpr TPoint HotSpot{2, 2};

  bool Observe(const TInput& input) override {
    if (input.Kind == ikMouseMove && tree_.Dragging()) ShowFloating(input.Screen - HotSpot);
    if (input.Kind == ikMouseUp && input.Button == mbLeft) HideFloating();
    Post(this, [this] {
      if (!tree_.Dragging()) Free();
    });
    return false;
  }

  TCustomTreeWindow& tree_;
  TItemRef<TTreeItem> item_;
};

void TCustomTreeWindow::PaintDragPicture(TCanvas& canvas, TTreeItem* item) {
  canvas.Font = Font();
  canvas.TextOut(IconWidth(item) + 2, (ItemHeight() - canvas.TextHeight()) / 2, ItemText(item));
}

void TCustomTreeWindow::BeginAutoDrag() {
  THitTests hits;
  ItemAt(ScreenToClient(CursorPos()), &hits);
  if (DragKind() == dkDock || hits.Has(htOnLabel) || hits.Has(htOnIcon)) inherited::BeginAutoDrag();
}

void TCustomTreeWindow::StartDrag() {
  edit_timer_.SetEnabled(false);
  inherited::StartDrag();
  if (DragKind() == dkDrag && Dragging() && selected_) new TDragPicture(*this, SelectedItem());
}

void TCustomTreeWindow::DragOver(TControl* source, int x, int y, TDragState state, bool& accept) {
  inherited::DragOver(source, x, y, state, accept);
  TTreeItem* item = state == dsDragLeave ? nullptr : ItemAt({x, y});
  if (item != DropItem()) SetDropItem(item);
}

void TCustomTreeWindow::DragDrop(TControl* source, int x, int y) {
  try {
    inherited::DragDrop(source, x, y);
  } catch (...) {
    SetDropItem(nullptr);
    throw;
  }
  SetDropItem(nullptr);
}
