// The tree window's structure, states and places. Mouse, keys, editing and dragging are in tree_window_input.cpp.
#include "platform/widgets/tree_window.h"

#include <list>

#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"

PUBLISHED(TCustomTreeWindow) {
  PROPERTY(BorderStyle, bsSingle);
  PROPERTY(TabStop, true);
  PROPERTY(ParentColor, false);
  PROPERTY(Indent);
}

namespace {

constexpr int LeftMargin = 2, LeastIndent = 15, LabelAir = 4, SidewaysStep = 16;

TTreeItem* Deepest(TTreeItem* item, bool visible_only) {
  while (item && item->LastItem() && (item->Expanded() || !visible_only)) item = item->LastItem();
  return item;
}

}  // namespace

int TTreeItem::Level() const {
  int level = 0;
  for (const TTreeItem* item = parent_; item; item = item->parent_) ++level;
  return level;
}

bool TTreeItem::Within(const TTreeItem* item) const {
  for (const TTreeItem* above = this; above; above = above->parent_)
    if (above == item) return true;
  return false;
}

bool TTreeItem::IsVisible() const {
  for (const TTreeItem* item = parent_; item; item = item->parent_)
    if (!item->expanded_) return false;
  return InTree();
}

TCustomTreeWindow::TCustomTreeWindow(TComponent* owner) : TScrollingWinControl(owner), edit_timer_(*new TTimer(this)) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque, csTakesText} -
                  TControlStyle{csAcceptsControls, csCaptureMouse});
  edit_timer_.SetEnabled(false);
  edit_timer_.SetInterval(TMetrics::DoubleClickTime);
  edit_timer_.OnTimer = [this](TObject*) {
    edit_timer_.SetEnabled(false);
    if (Focused() && pressed_.Get() == SelectedItem() && !ShiftState().Has(ssLeft)) EditLabel(pressed_.Get());
  };
  SetTabStop(true);
  SetColor(clWindow);
  SetBorderStyle(bsSingle);
  SetBounds(0, 0, 121, 97);
}

TCustomTreeWindow::~TCustomTreeWindow() {
  for (TTreeItem* item = FinalItem(); item;) {
    TTreeItem* before = Preceding(item);
    Unlink(item);
    item->window_ = nullptr;
    item->deleting_ = item->gone_ = true;
    std::exchange(item, before)->Release();
  }
}

// --- Structure ----------------------------------------------------------------------------------------------

std::vector<TItemRef<TTreeItem>> TCustomTreeWindow::ChildItems(const TTreeItem* parent) const {
  TRefs items;
  items.reserve(static_cast<std::size_t>(ChildrenOf(parent).Count));
  for (TTreeItem* item = FirstItem(parent); item; item = item->next_) items.emplace_back(item);
  return items;
}

TTreeItem* TCustomTreeWindow::Following(const TTreeItem* item, bool visible_only, const TTreeItem* within) {
  if (item->children_.First && (item->expanded_ || !visible_only)) return item->children_.First;
  while (item != within && !item->next_ && item->parent_) item = item->parent_;
  return item == within ? nullptr : item->next_;
}

TTreeItem* TCustomTreeWindow::Preceding(const TTreeItem* item, bool visible_only) {
  return item->prev_ ? Deepest(item->prev_, visible_only) : item->parent_;
}

TTreeItem* TCustomTreeWindow::FinalItem(bool visible_only) const { return Deepest(roots_.Last, visible_only); }

bool TCustomTreeWindow::IsPlace(const TTreeItem* parent, const TTreeItem* after) const {
  return (!parent || Holds(parent)) && (!after || (after->window_ == this && after->parent_ == parent));
}

void TCustomTreeWindow::Link(TTreeItem* item, TTreeItem* parent, TTreeItem* after) {
  TTreeItem::TChildren& brothers = ChildrenOf(parent);
  item->parent_ = parent;
  item->prev_ = after;
  item->next_ = std::exchange(after ? after->next_ : brothers.First, item);
  (item->next_ ? item->next_->prev_ : brothers.Last) = item;
  ++brothers.Count;
  ++changes_;
}

void TCustomTreeWindow::Unlink(TTreeItem* item) {
  TTreeItem::TChildren& brothers = ChildrenOf(item->parent_);
  (item->prev_ ? item->prev_->next_ : brothers.First) = item->next_;
  (item->next_ ? item->next_->prev_ : brothers.Last) = item->prev_;
  item->parent_ = item->next_ = item->prev_ = nullptr;
  --brothers.Count;
  ++changes_;
}

bool TCustomTreeWindow::InsertItem(TTreeItem* item, TTreeItem* parent, TTreeItem* after) {
  if (item->window_ || item->deleting_ || !IsPlace(parent, after)) return false;
  RowsChanged();
  item->window_ = this;
  ++item->users_;
  ++count_;
  Link(item, parent, after);
  return true;
}

bool TCustomTreeWindow::MoveItem(TTreeItem* item, TTreeItem* parent, TTreeItem* after) {
  if (!Holds(item) || !IsPlace(parent, after) || (parent && parent->Within(item))) return false;
  if (after == item) return true;
  RowsChanged();
  TTreeItem* left = item->parent_;
  Unlink(item);
  Link(item, parent, after);
  if (left && !left->Count()) left->expanded_ = left->promises_children_ = false;
  return true;
}

// All items are marked first, so that no handler adds to them or moves one away. A handler that raises does not stop
// the others.
void TCustomTreeWindow::Remove(TTreeItem* first, const TTreeItem* within) {
  TRefs doomed;
  for (TTreeItem* item = first; item; item = Following(item, false, within)) {
    item->deleting_ = true;
    doomed.emplace_back(item);
  }
  if (edited_ && edited_->deleting_) EndEdit(true);
  std::exception_ptr failure;
  for (; !doomed.empty(); doomed.pop_back()) {
    TTreeItem* item = doomed.back().Get();
    try {
      if (item && !std::exchange(item->reported_, true)) ItemDeleted(item);
    } catch (...) {
      if (!failure) failure = std::current_exception();
    }
    if (!doomed.back()) continue;  // a handler has deleted a parent of it
    RowsChanged();
    TTreeItem* parent = item->parent_;
    Unlink(item);
    if (parent && !parent->Count()) parent->expanded_ = parent->promises_children_ = false;
    item->window_ = nullptr;
    item->gone_ = true;
    --item->users_;
    --count_;
  }
  if (failure) std::rethrow_exception(failure);
}

void TCustomTreeWindow::DeleteItem(TTreeItem* item) {
  if (!Holds(item)) return;
  const TBusy busy(this);
  const bool selected = selected_ && selected_->Within(item);
  const TItemRef<TTreeItem> neighbour = item->next_ ? item->next_ : item->prev_ ? item->prev_ : item->parent_;
  Remove(item, item);
  if (!selected || selected_ || Is(csDestroying)) return;
  if (!Holds(neighbour.Get()) || !SelectItem(neighbour.Get())) ItemChanged(nullptr);
}

void TCustomTreeWindow::DeleteAllItems() {
  const TBusy busy(this);
  selected_ = {};
  Remove(roots_.First, nullptr);
  top_ = left_ = 0;
}

// A list's merge sort stays within its bounds whatever the comparison answers.
void TCustomTreeWindow::SortItems(TTreeItem* parent, const std::function<bool(TTreeItem*, TTreeItem*)>& before) {
  if (ChildrenOf(parent).Count < 2) return;
  const TBusy busy(this);
  const TRefs children = ChildItems(parent);
  std::list<TTreeItem*> order;
  for (const auto& child : children) order.push_back(child.Get());
  order.sort([&](TTreeItem* a, TTreeItem* b) { return !a->gone_ && !b->gone_ && before(a, b); });
  RowsChanged();
  keep_at_top_ = {};
  for (TTreeItem* item : order) {
    if (item->gone_ || item->parent_ != parent) continue;
    Unlink(item);
    Link(item, parent, LastItem(parent));
  }
}

// --- States -------------------------------------------------------------------------------------------------

void TCustomTreeWindow::Mark(TItemRef<TTreeItem>& mark, TTreeItem* item) {
  if (mark.Get() == item) return;
  InvalidateItem(mark.Get());
  mark = item;
  InvalidateItem(item);
}

bool TCustomTreeWindow::SelectItem(TTreeItem* item) {
  if (item && !Holds(item)) return false;
  if (item == SelectedItem()) return true;
  const TBusy busy(this);
  const TItemRef<TTreeItem> kept = item;
  if (!ItemChanging(item)) return false;
  EndEdit(false);
  if (item) ScrollIntoView(item);
  if (Is(csDestroying) || (item && !Holds(item))) return false;
  Mark(selected_, item);
  Mark(focused_, item);
  const bool drops_down = !TopForm(this);  // the keys are its own, without the focus
  if (const int row = item && (Focused() || drops_down) && !stale_ ? RowOf(item) : -1; row >= 0) TellItemChosen(row);
  ItemChanged(item);
  return true;
}

void TCustomTreeWindow::PromiseChildren(TTreeItem* item, bool promise) {
  item->promises_children_ = promise;
  InvalidateItem(item);
}

void TCustomTreeWindow::ExpandItem(TTreeItem* item, bool expand) {
  if (!Holds(item) || item->expanded_ == expand || !item->HasChildren()) return;
  const TBusy busy(this);
  const TItemRef<TTreeItem> kept = item;
  if (!ItemExpanding(item, expand)) return;
  SetItemExpanded(item, expand);
  if (kept && item->expanded_ == expand && !Is(csDestroying)) ItemExpanded(item, expand);
}

void TCustomTreeWindow::SetItemExpanded(TTreeItem* item, bool expand) {
  if (!Holds(item) || item->expanded_ == expand || (expand && !item->Count())) return;
  if (updates_) RowsChanged();
  item->expanded_ = expand;
  if (!stale_ && item->IsVisible()) SpliceRows(item);
  if (!expand && selected_ && selected_->Within(item)) SelectItem(item);
}

bool TCustomTreeWindow::ExpandParents(TTreeItem* item) {
  if (!Holds(item)) return false;
  const TItemRef<TTreeItem> kept = item;
  TRefs closed;
  for (TTreeItem* parent = item->parent_; parent; parent = parent->parent_)
    if (!parent->expanded_) closed.emplace_back(parent);
  for (; !closed.empty(); closed.pop_back()) ExpandItem(closed.back().Get(), true);
  return kept && item->IsVisible();
}

void TCustomTreeWindow::SetTreeStyle(TTreeStyle style) {
  if (std::exchange(style_, style) == style) return;
  if (!style.Has(twHotTrack)) hot_ = {};
  if (!style.Has(twEditLabels)) EndEdit(true);
  MeasuresChanged();
}

// --- Rows ---------------------------------------------------------------------------------------------------

// To be called before the change, while the rows still say which item stands at the top.
void TCustomTreeWindow::RowsChanged() {
  if (stale_) return;
  keep_at_top_ = top_ > 0 ? RowItem(top_) : nullptr;
  stale_ = true;
  Invalidate();
  if (!HandleAllocated() || std::exchange(count_posted_, true)) return;
  Post(this, [this] {
    count_posted_ = false;
    Rows();
  });
}

const std::vector<TTreeItem*>& TCustomTreeWindow::Rows() const {
  while (stale_) const_cast<TCustomTreeWindow*>(this)->CountRows();  // a bar that comes calls OnResize
  return rows_;
}

void TCustomTreeWindow::CountRows() {
  stale_ = false;
  rows_.clear();
  for (TTreeItem* item = roots_.First; item; item = Following(item, true)) {
    item->row_ = static_cast<int>(rows_.size());
    rows_.push_back(item);
  }
  if (const int row = RowOf(std::exchange(keep_at_top_, {}).Get()); row >= 0) top_ = row;
  MeasuresChanged();
  if (const auto item = std::exchange(reveal_, {}); item && item->IsVisible()) ScrollIntoView(item.Get());
}

// Puts in or takes out the rows below an item that has opened or closed.
void TCustomTreeWindow::SpliceRows(TTreeItem* item) {
  const int row = RowOf(item);
  std::vector<TTreeItem*> below;
  for (TTreeItem* next = item->children_.First; next; next = Following(next, true, item)) {
    next->row_ = row + 1 + static_cast<int>(below.size());
    below.push_back(next);
  }
  const int count = static_cast<int>(below.size());
  const auto place = rows_.begin() + row + 1;
  if (item->expanded_)
    rows_.insert(place, below.begin(), below.end());
  else
    rows_.erase(place, place + count);
  if (row < top_) top_ = item->expanded_ ? top_ + count : std::max(row, top_ - count);
  MeasuresChanged();
}

// The rows behind a splice are not numbered anew. They are looked for from the last one found, which is near.
int TCustomTreeWindow::RowOf(const TTreeItem* item) const {
  const auto& rows = Rows();
  if (!item || item->window_ != this) return -1;
  const int count = static_cast<int>(rows.size());
  if (item->row_ < count && rows[static_cast<std::size_t>(item->row_)] == item) return item->row_;
  if (!item->IsVisible()) return -1;
  const auto from = rows.begin() + std::clamp(last_found_ - 1, 0, count);
  auto found = std::find(from, rows.end(), item);
  if (found == rows.end()) found = std::find(rows.begin(), from, item);
  return last_found_ = item->row_ = static_cast<int>(found - rows.begin());
}

TTreeItem* TCustomTreeWindow::RowItem(int row) const {
  const auto& rows = Rows();
  if (row < 0 || row >= static_cast<int>(rows.size())) return nullptr;
  TTreeItem* item = rows[static_cast<std::size_t>(row)];
  item->row_ = row;
  return item;
}

void TCustomTreeWindow::BeginItemsUpdate() {
  if (updates_++ == 0) LockUpdates();
}

void TCustomTreeWindow::EndItemsUpdate() {
  if (updates_ > 0 && --updates_ == 0) UnlockUpdates();
}

// --- Places -------------------------------------------------------------------------------------------------

void TCustomTreeWindow::SetIndent(int pixels) {
  indent_ = std::max(pixels, LeastIndent);
  MeasuresChanged();
}

int TCustomTreeWindow::ItemHeight() const {
  return std::max(FontMetrics(const_cast<TCustomTreeWindow*>(this)->Font()).Height + 2, IconHeight());
}

int TCustomTreeWindow::PageRows() const { return std::max(1, ClientHeight() / ItemHeight()); }

int TCustomTreeWindow::IndentEnd(const TTreeItem* item) const {
  return LeftMargin + indent_ * (item->Level() + style_.Has(twRootColumn)) - left_;
}

int TCustomTreeWindow::LabelWidth(const TTreeItem* item) const {
  return TextWidth(const_cast<TCustomTreeWindow*>(this)->Font(), ItemText(item)) + LabelAir;
}

TRect TCustomTreeWindow::RowRect(const TTreeItem* item) const {
  const int row = RowOf(item);
  return row < 0 ? TRect{} : TRect::Of(0, (row - top_) * ItemHeight(), ClientWidth(), ItemHeight());
}

TRect TCustomTreeWindow::LabelRect(const TTreeItem* item) const {
  const TRect row = RowRect(item);
  return row.Height() ? TRect::Of(LabelLeft(item), row.Top, LabelWidth(item), row.Height()) : TRect{};
}

TTreeItem* TCustomTreeWindow::ItemAt(TPoint point, THitTests* hits) const {
  THitTests unwanted;
  THitTests& found = hits ? *hits : unwanted;
  found = {};
  Rows();
  if (point.Y < 0) found += {htAbove};
  if (point.Y >= ClientHeight()) found += {htBelow};
  if (point.X < 0) found += {htToLeft};
  if (point.X >= ClientWidth()) found += {htToRight};
  if (!found.Empty()) return nullptr;
  TTreeItem* item = RowItem(top_ + point.Y / ItemHeight());
  if (!item) return found = {htNowhere}, nullptr;
  const int icons = IndentEnd(item), label = LabelLeft(item);
  if (point.X < icons) {
    const bool button = style_.Has(twButtons) && item->HasChildren() && (item->parent_ || style_.Has(twRootColumn));
    found = {button && point.X >= icons - indent_ ? htOnButton : htOnIndent};
  } else if (point.X >= label + LabelWidth(item)) {
    found = {htOnRight};
  } else {
    found = {htOnItem, point.X >= label                          ? htOnLabel
                       : point.X >= icons + StateIconWidth(item) ? htOnIcon
                                                                 : htOnStateIcon};
  }
  return item;
}

void TCustomTreeWindow::InvalidateItem(const TTreeItem* item) {
  if (item && !stale_ && !updates_) Invalidate(RowRect(item) * ClientRect());
}

void TCustomTreeWindow::ItemResized(const TTreeItem* item) {
  if (stale_ || !item->InTree() || (RowRect(item) * ClientRect()).Empty()) return;
  InvalidateItem(item);
  UpdateBars();
}

void TCustomTreeWindow::MeasuresChanged() {
  widest_ = 0;
  Invalidate();
  UpdateBars();
}

// --- Scrolling ----------------------------------------------------------------------------------------------

void TCustomTreeWindow::UpdateBars() {
  if (stale_ || placing_bars_) return;
  const TMeanwhile placing(placing_bars_, true);
  const int wanted_top = top_;
  for (int pass = 0; pass < 3 && !stale_; ++pass) {  // a bar takes room, which may call for the other one
    const TRect before = ClientArea();
    const int count = static_cast<int>(rows_.size());
    top_ = std::clamp(wanted_top, 0, std::max(0, count - PageRows()));
    for (int row = top_, end = std::min(count, top_ + PageRows() + 1); row < end; ++row)
      widest_ = std::max(widest_, left_ + LabelLeft(RowItem(row)) + LabelWidth(RowItem(row)));
    left_ = std::clamp(left_, 0, std::max(0, widest_ - ClientWidth()));
    SetVertScrollBar({count - 1, PageRows(), top_});
    SetHorzScrollBar({widest_ - 1, std::max(1, ClientWidth()), left_});
    if (ClientArea() == before) break;
  }
}

void TCustomTreeWindow::ScrollTo(int top, int left) {
  if (top == top_ && left == left_) return;
  top_ = top;
  left_ = left;
  UpdateBars();
  Invalidate();
  EndEdit(false);
}

TTreeItem* TCustomTreeWindow::TopRowItem() const { return Rows().empty() ? nullptr : RowItem(top_); }

void TCustomTreeWindow::ScrollToTop(TTreeItem* item) {
  const TBusy busy(this);
  if (ExpandParents(item)) ScrollTo(RowOf(item), left_);
}

void TCustomTreeWindow::ScrollIntoView(TTreeItem* item) {
  const TBusy busy(this);
  const TItemRef<TTreeItem> kept = item;
  if (!ExpandParents(item)) return;
  if (stale_) return void(reveal_ = item);
  for (int pass = 0; pass < 2; ++pass)  // the bar that a wide row brings may cover it
    if (const int row = RowOf(item); row >= 0) ScrollTo(std::clamp(top_, row - PageRows() + 1, row), left_);
}

void TCustomTreeWindow::Scroll(bool vertical, TScrollCode code, int position) {
  Rows();
  const int now = vertical ? top_ : left_, line = vertical ? 1 : SidewaysStep;
  const int page = vertical ? PageRows() : ClientWidth();
  if (code == scEndScroll) return;
  if (code == scLineUp || code == scLineDown) position = now + (code == scLineUp ? -line : line);
  if (code == scPageUp || code == scPageDown) position = now + (code == scPageUp ? -page : page);
  vertical ? ScrollTo(position, left_) : ScrollTo(top_, position);
}

void TCustomTreeWindow::CreateWnd() {
  inherited::CreateWnd();
  Rows();
}

void TCustomTreeWindow::Resize() {
  inherited::Resize();
  UpdateBars();
}

void TCustomTreeWindow::FontChanged() {
  inherited::FontChanged();
  MeasuresChanged();
}

void TCustomTreeWindow::Paint(TCanvas& canvas) {
  Rows();
  const TRect clip = canvas.ClipRect() * ClientRect();
  const int height = ItemHeight();
  for (int row = top_ + clip.Top / height; (row - top_) * height < clip.Bottom && !Is(csDestroying); ++row) {
    const TItemRef<TTreeItem> item = RowItem(row);
    if (!item) break;
    PaintItem(canvas, item.Get());
  }
}

// --- Screen reader ------------------------------------------------------------------------------------------

TAccessibleItem TCustomTreeWindow::AccessibleItem(int index) const {
  const TTreeItem* item = RowItem(index);
  if (!item) return {};
  const TRect rect = RowRect(item) * ClientRect();
  TAccessibleItem row{rlTreeItem, ItemText(item), rect.Empty() ? TRect{} : rect, index};
  row.Selected = item == SelectedItem();
  row.Focused = item == FocusedItem();
  row.Expandable = item->HasChildren();
  row.Expanded = item->Expanded();
  row.Check = ItemCheckMark(item);
  row.Level = item->Level();
  return row;
}
