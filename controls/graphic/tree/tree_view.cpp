/*
 * Carries out what the tree does apart from painting: settings, streaming, sorting, multiple
 * selection, mouse, keys and the hint for cut-off texts. The base window reports what happens to
 * an item through the Item... methods, which find its node and pass it to overridable methods that
 * fire the events. Multiple selection is kept twice, as a flag in the node and as the list
 * multi_selected_, and the two must change together. Handlers may delete nodes or the tree itself,
 * so many methods hold a node by TfcNodeRef across an event and then test it, or csDestroying,
 * again.
 */
#include "controls/graphic/tree/tree_view.h"

#include "controls/graphic/tree/tree_hint.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/shell.h"

// The values given here equal the initial values of the fields in the class; change both together.
PUBLISHED(TfcTVMultiSelectAttributes) {
  PROPERTY(Enabled, false);
  PROPERTY(AutoUnselect, true);
  PROPERTY(MultiSelectLevel, 0);
  PROPERTY(MultiSelectCheckbox, true);
}

PUBLISHED(TfcCustomTreeView) {}

PUBLISHED(TfcTreeView) {
  PROPERTY(DisableThemes, false);
  PROPERTY(AutoExpand, false);
  PROPERTY(ChangeDelay, 0);
  PROPERTY(LineColor, clBtnShadow);
  PROPERTY(InactiveFocusColor, clBtnFace);
  PROPERTY(Images, TValue(static_cast<TObject*>(nullptr)));
  OBJECT(MultiSelectAttributes);
  PROPERTY(Options, DefaultOptions.Bits());
  OBJECT(Items);
  PROPERTY(UsePaintBuffering, false);
  PROPERTY(ReadOnly, false);
  PROPERTY(RightClickSelects, false);
  PROPERTY(SortType, fcstNone);
  PROPERTY(StateImages, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(StreamExpandedNode, false);
  EVENT(OnChange);
  EVENT(OnChanging);
  EVENT(OnCollapsing);
  EVENT(OnCollapsed);
  EVENT(OnExpanding);
  EVENT(OnExpanded);
  EVENT(OnCompare);
  EVENT(OnDblClick);
  EVENT(OnDeletion);
  EVENT(OnEditing);
  EVENT(OnEdited);
  EVENT(OnGetImageIndex);
  EVENT(OnGetSelectedIndex);
  EVENT(OnMouseDown);
  EVENT(OnMouseUp);
  EVENT(OnMouseMove);
  EVENT(OnToggleCheckbox);
  EVENT(OnCalcNodeAttributes);
  EVENT(OnDrawText);
}

namespace {

// A hint stays for at most 17 ticks of 250 ms, which is 4250 ms.
constexpr int HintStep = 250, HintSteps = 17;

}  // namespace

// --- TfcTVMultiSelectAttributes -------------------------------------------------------------------------------

void TfcTVMultiSelectAttributes::SetEnabled(bool value) {
  if (std::exchange(enabled_, value) == value) return;
  // The test of value keeps the loop from running when the selection is turned on. Turning it off
  // clears state 1 only at the levels that took part, and leaves nodes with a CheckKind alone.
  for (TfcTreeNode* node = tree_.Items().GetFirstNode(); node && !value; node = node->GetNext())
    if (node->CheckKind() == ckNone && node->StateIndex() == 1 && tree_.LevelAllowed(node->Level()))
      node->SetStateIndex(-1);
  tree_.Invalidate();
}

void TfcTVMultiSelectAttributes::SetMultiSelectLevel(int level) {
  if (level == level_) return;
  // A level of 0 or more shuts out the other levels, so the selection is emptied first: going from
  // 0 to 1, the selected top nodes could not stay. Going to -1 keeps it, because every level is
  // then allowed.
  if (level >= 0) tree_.UnselectAll();
  level_ = level;
  level >= 0 ? ResetBoxes() : tree_.Invalidate();
}

void TfcTVMultiSelectAttributes::SetMultiSelectCheckbox(bool value) {
  // Turning the boxes on needs only a repaint; turning them off also has to clear the states they
  // leave behind.
  if (std::exchange(checkbox_, value) != value) value ? tree_.Invalidate() : ResetBoxes();
}

// Clears the boxes of the nodes that may have had one for the multiple selection and have none now. A box that a node
// has of its own (CheckKind) is not touched.
void TfcTVMultiSelectAttributes::ResetBoxes() {
  const TfcNodesUpdate update(tree_.Items());
  for (TfcNodeRef node = tree_.Items().GetFirstNode(); node; node = node->GetNext()) {
    // One comparison serves both cases. With checkbox_ true it skips the allowed levels, which
    // keep their boxes, and resets the others. With checkbox_ false it skips the others and resets
    // the allowed levels, which have just lost theirs.
    if (node->CheckKind() != ckNone || (checkbox_ == tree_.LevelAllowed(node->Level()))) continue;
    node->SetStateIndex(-1);
    node->SetChecked(false);
  }
}

void TfcTVMultiSelectAttributes::Assign(const TObject& source) {
  auto* other = dynamic_cast<const TfcTVMultiSelectAttributes*>(&source);
  if (!other) return inherited::Assign(source);
  SetEnabled(other->enabled_);
  SetMultiSelectCheckbox(other->checkbox_);
  SetMultiSelectLevel(other->level_);
}

// --- Settings -------------------------------------------------------------------------------------------------

TfcCustomTreeView::TfcCustomTreeView(TComponent* owner)
    : TCustomTreeWindow(owner), change_timer_(*new TTimer(this)), hint_timer_(*new TTimer(this)) {
  change_timer_.SetEnabled(false);
  change_timer_.SetInterval(0);
  // Fires once for each rest: the timer is stopped first, and changed_ is emptied before Change
  // runs, so a handler that selects another node can start a new wait. Change gets null if the
  // remembered node has gone meanwhile.
  change_timer_.OnTimer = [this](TObject*) {
    const TBusy busy(this);
    CancelPendingChange();
    Change(std::exchange(changed_, {}).Get());
  };
  hint_timer_.SetEnabled(false);
  hint_timer_.SetInterval(HintStep);
  hint_timer_.OnTimer = {this, &TfcCustomTreeView::HintTick};
}

// Builds the window's style afresh from options_, read_only_ and auto_expand_, so their setters
// may be called in any order. Some options count only together with others: the root column needs
// lines or buttons, and editing needs a tree that is not read-only.
void TfcCustomTreeView::ApplyOptions() {
  TTreeStyle style;
  if (options_.Has(tvoShowButtons)) style += {twButtons};
  if (options_.Has(tvoShowRoot) && (options_.Has(tvoShowLines) || options_.Has(tvoShowButtons)))
    style += {twRootColumn};
  if (options_.Has(tvoRowSelect)) style += {twRowSelect};
  if (options_.Has(tvoHotTrack)) style += {twHotTrack};
  if (options_.Has(tvoEditText) && !read_only_) style += {twEditLabels};
  if (options_.Has(tvoExpandOnDblClk)) style += {twDoubleClickOpens};
  if (auto_expand_) style += {twSingleExpand};
  SetTreeStyle(style);
  Invalidate();
}

void TfcCustomTreeView::SetImageList(TRef<TImageList>& place, TImageList* list) {
  // Has to come before the assignment, since it needs the old list from place to stop watching it.
  // The new list is watched because a change in it can alter the size of the rows.
  WatchInstead(place.Get(), list, this, [this](TObject*) { MeasuresChanged(); });
  place = list;
  MeasuresChanged();
}

void TfcCustomTreeView::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  // Any image list that goes leads to new measures, whether the tree used it or not; that costs
  // little and spares a comparison with references that may already be empty.
  if (operation == opRemove && dynamic_cast<TImageList*>(component)) MeasuresChanged();
}

void TfcCustomTreeView::Loaded() {
  inherited::Loaded();
  if (Is(csDesigning)) FullExpand();
}

// OnDeletion is where a caller frees what Data stands for. A form that ends hears nothing more.
void TfcCustomTreeView::BeforeDestruction() {
  // The nodes go now, while the object is still whole. As a member, items_ is destroyed only after
  // the parts of derived classes, when their overrides of Delete could no longer be called.
  if (HandleAllocated() && !(Owner() && Owner()->Is(csDestroying))) items_.Clear();
  inherited::BeforeDestruction();
}

bool TfcCustomTreeView::ReadUnpublished(std::string_view name, const TValue& value) {
  // The version has to be known before Items.Data is read, and WriteUnpublished puts it first. The
  // comma makes the answer true for version 0 as well.
  if (SameText(name, "Items.StreamVersion")) return stream_version_ = static_cast<int>(value.AsInteger), true;
  if (!SameText(name, "Items.Data")) return inherited::ReadUnpublished(name, value);
  TMemoryStream stream(value.AsText);
  items_.ReadData(stream);
  return true;
}

std::vector<std::pair<std::string, TValue>> TfcCustomTreeView::WriteUnpublished() const {
  auto all = inherited::WriteUnpublished();
  TMemoryStream stream;
  items_.WriteData(stream);
  all.emplace_back("Items.StreamVersion", 1);
  all.emplace_back("Items.Data", stream.Bytes());
  return all;
}

// --- What the window asks and tells ---------------------------------------------------------------------------

bool TfcCustomTreeView::Ask(const TfcTVChangingEvent& event, TfcTreeNode* node) {
  // Starts as true, so without a handler the step is allowed; a handler refuses by setting it to
  // false.
  bool allowed = true;
  event(this, node, allowed);
  return allowed;
}

// Ends the edit of a selected node within this one and answers true if there was such an edit.
// CanExpand and CanCollapse then refuse, so that step only ends the edit and the node neither
// opens nor closes.
bool TfcCustomTreeView::EndsEditBelow(TfcTreeNode* node) {
  if (!IsEditing() || !Selected() || !Selected()->Within(node)) return false;
  EndEdit(false);
  return true;
}

void TfcCustomTreeView::ItemChanged(TTreeItem* item) {
  // Without a delay the change is told at once. With one, each new selection starts the wait
  // again: with 300 ms and selections at 0, 100 and 200 ms, Change runs once, at about 500 ms,
  // with the last node.
  if (!ChangeDelay()) return Change(TfcTreeNode::Of(item));
  changed_ = TfcTreeNode::Of(item);
  change_timer_.SetEnabled(true);
  change_timer_.Restart();
}

bool TfcCustomTreeView::ItemExpanding(TTreeItem* item, bool expand) {
  return expand ? CanExpand(TfcTreeNode::Of(item)) : CanCollapse(TfcTreeNode::Of(item));
}

void TfcCustomTreeView::ItemExpanded(TTreeItem* item, bool expand) {
  expand ? Expand(TfcTreeNode::Of(item)) : Collapse(TfcTreeNode::Of(item));
}

// Takes the node out of everything that points to it before the event is fired. multi_selected_
// holds plain pointers, so a node left in it would dangle. The deletion of any node also drops a
// change that is still waiting.
void TfcCustomTreeView::ItemDeleted(TTreeItem* item) {
  TfcTreeNode* node = TfcTreeNode::Of(item);
  CancelPendingChange();
  if (node == hinted_.Get()) HideNodeHint();
  if (node->multi_selected_) Unlist(node);
  Delete(node);
}

void TfcCustomTreeView::Delete(TfcTreeNode* node) {
  OnDeletion(this, node);
  OnItemChange(this, node, TVariant(), ickDeleted);
}

void TfcCustomTreeView::Edit(TfcTreeNode* node, std::string text) {
  const TBusy busy(this);
  // The handler gets the text by reference and may alter it; what it leaves is stored, unless it
  // took the node out of the tree.
  OnEdited(this, node, text);
  if (node->InTree()) node->SetText(text);
}

THitTests TfcCustomTreeView::GetHitTestInfoAt(int x, int y) const {
  THitTests hits;
  ItemAt({x, y}, &hits);
  return hits;
}

// --- All nodes ------------------------------------------------------------------------------------------------

void TfcCustomTreeView::FullExpand() {
  const TfcNodesUpdate update(items_);
  for (TfcNodeRef node = items_.GetFirstNode(); node; node = node->GetNext()) node->OpenAlone(true);
}

int TfcCustomTreeView::Compare(TfcTreeNode* first, TfcTreeNode* second, int data) {
  // An assigned OnCompare replaces the comparison of texts altogether, even for fcstText. A
  // handler that leaves order at 0 calls the two nodes equal.
  if (!OnCompare) return CompareStr(first->Text(), second->Text());
  int order = 0;
  OnCompare(this, first, second, data, order);
  return order;
}

void TfcCustomTreeView::SortChildren(TfcTreeNode* parent, const TfcSortProc& compare, int data) {
  SortItems(parent, [&](TTreeItem* a, TTreeItem* b) {
    TfcTreeNode *first = TfcTreeNode::Of(a), *second = TfcTreeNode::Of(b);
    // Turns an order of below, equal to or above 0 into the "comes before" that SortItems wants.
    // Both compare and Compare must therefore be consistent: if a comes before b, then b must not
    // come before a.
    return (compare ? compare(first, second, data) : Compare(first, second, data)) < 0;
  });
}

void TfcCustomTreeView::AlphaSort() {
  const TBusy busy(this);
  SortChildren(nullptr, nullptr, 0);
  // A node's children are sorted before the walk goes down to them, so it meets them in their new
  // order. A single child needs no sorting.
  for (TfcNodeRef node = items_.GetFirstNode(); node; node = node->GetNext())
    if (node->Count() > 1) node->AlphaSort();
}

void TfcCustomTreeView::SetSortType(TfcSortType type) {
  // Sorts only if the type is a new one and there is something to sort by; fcstData without
  // OnCompare leaves the order as it is.
  if (std::exchange(sort_type_, type) != type && (SortsByText() || SortsByData())) AlphaSort();
}

// --- Several nodes at a time ----------------------------------------------------------------------------------

bool TfcCustomTreeView::ShowsMultiSelectBox(const TfcTreeNode* node) const {
  return multi_.Enabled() && multi_.MultiSelectCheckbox() && LevelAllowed(node->Level());
}

// The search begins at the end, where the nodes stand that are deleted first.
void TfcCustomTreeView::Unlist(TfcTreeNode* node) {
  node->multi_selected_ = false;
  // The node must be in the list, or the position would lie before its beginning; callers check
  // multi_selected_ first. base() of a reverse iterator stands one place behind the element found:
  // in A B C, finding B gives C, and one less is B.
  multi_selected_.erase(std::find(multi_selected_.rbegin(), multi_selected_.rend(), node).base() - 1);
}

// Ignores nodes outside the tree, nodes being deleted and levels that take no part. The list and
// the flag change only if the value is new, so a node is never listed twice, but the box is set in
// any case, so that it agrees with the selection.
void TfcCustomTreeView::SetNodeMultiSelected(TfcTreeNode* node, bool value, bool redraw) {
  if (!node->InTree() || node->Deleting() || !LevelAllowed(node->Level())) return;
  if (value != node->multi_selected_) {
    value ? multi_selected_.push_back(node) : Unlist(node);
    node->multi_selected_ = value;
    if (redraw) InvalidateNode(node);
  }
  if (multi_.MultiSelectCheckbox()) node->SetChecked(value);
}

void TfcCustomTreeView::UnselectAll(TfcTreeNode* keep) {
  const TBusy busy(this);
  if (keep) keep->SetMultiSelected(true);
  std::vector<TfcNodeRef> others;
  // The list and the flags are settled first and the boxes come afterwards, so whatever SetChecked
  // sets off finds the new selection complete. The references in others let the last loop pass
  // over nodes that were deleted on the way.
  std::erase_if(multi_selected_, [&](TfcTreeNode* node) {
    if (node != keep) others.emplace_back(node)->multi_selected_ = false;
    return node != keep;
  });
  if (!others.empty()) Invalidate();
  for (const TfcNodeRef& node : others)
    if (node && multi_.MultiSelectCheckbox()) node->SetChecked(false);
}

void TfcCustomTreeView::SelectRange(TfcTreeNode* from, TfcTreeNode* to) {
  // Both ends must be children of the same parent, or the walk would miss its end. After the swap
  // it runs forward: from 3 to 1 it takes the indexes 1, 2 and 3. The nodes are gathered before
  // the first is selected, as selecting may change the tree.
  if (from->Index() > to->Index()) std::swap(from, to);
  std::vector<TfcNodeRef> range;
  for (TfcTreeNode* node = from; node != to->GetNextSibling(); node = node->GetNextSibling()) range.emplace_back(node);
  for (const TfcNodeRef& node : range)
    if (node) node->SetMultiSelected(true);
}

void TfcCustomTreeView::MultiSelectByMouse(TfcTreeNode* node, TShiftState shift) {
  // Asked anew each time, because unselecting may have deleted the anchor. With AutoUnselect a
  // plain click leaves just the node selected; Shift takes the stretch from the anchor instead.
  // Ctrl keeps the others: alone it toggles the node, with Shift it adds the stretch.
  const auto ranges = [&] { return shift.Has(ssShift) && anchor_ && anchor_->Parent() == node->Parent(); };
  if (!shift.Has(ssCtrl) && multi_.AutoUnselect()) {
    if (ranges())
      UnselectAll(anchor_.Get());
    else if (LevelAllowed(node->Level()))
      UnselectAll();
  }
  if (!node->InTree()) return;
  if (ranges())
    SelectRange(anchor_.Get(), node);
  else if (!shift.Has(ssShift) && (multi_.AutoUnselect() || shift.Has(ssCtrl)))
    node->SetMultiSelected(!node->MultiSelected());
  SetSelected(node);
}

// --- Mouse and keys -------------------------------------------------------------------------------------------

void TfcCustomTreeView::ToggleBox(TfcTreeNode* node) {
  // A radio button can only be checked here, not unchecked. With tvo3StateCheckbox a box goes from
  // unchecked to checked, then to checked and grayed, where only the gray is set, and then to
  // unchecked, where both are cleared.
  const bool radio = node->CheckKind() == ckRadioButton;
  const bool gray = !radio && options_.Has(tvo3StateCheckbox) && node->Checked() && !node->Grayed();
  node->SetGrayed(gray);
  if (!gray) node->SetChecked(radio || !node->Checked());
}

void TfcCustomTreeView::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  THitTests hits;
  // The node, the hits and was_selected are taken before the inherited method, which may select
  // the node or scroll the tree. A press on a 3D button goes to tracking instead and sends no
  // OnMouseDown.
  const TfcNodeRef node = TfcTreeNode::Of(ItemAt({x, y}, &hits));
  if (button == mbLeft && hits.Has(htOnButton) && options_.Has(tvoExpandButtons3D)) return TrackExpandButton(x, y);
  const bool was_selected = node && node->Selected();
  inherited::MouseDown(button, shift, x, y);
  if (Is(csDestroying) || !Focused()) return;
  if (button == mbRight && right_click_selects_ && node) SetSelected(node.Get());
  OnMouseDown(this, node.Get(), button, shift, x, y);
  if (shift.Has(ssDouble) && !Is(csDestroying)) OnDblClick(this, node.Get(), button, shift, x, y);
  if (!node || Is(csDestroying)) return;
  // The second press of a double click does not toggle the box or selection again, and the right
  // button counts only if it selects.
  if (button == mbLeft ? !shift.Has(ssDouble) : button != mbRight || right_click_selects_)
    PressNode(node.Get(), hits, shift, was_selected && button == mbLeft);
}

void TfcCustomTreeView::PressNode(TfcTreeNode* node, THitTests hits, TShiftState shift, bool was_selected) {
  if (hits.Has(htOnLabel) && was_selected && options_.Has(tvoEditText)) {
    HideNodeHint();
    if (images_ && !HasImage(node)) EditLabel(node);
  }
  // A click on the box ends here, so it neither runs the selection by mouse nor moves the anchor.
  if (hits.Has(htOnStateIcon) && ShowsCheckBox(node) && !read_only_) return ToggleBox(node);
  if (!multi_.Enabled() || !node->InTree()) return;
  if (IsRowSelect() ? hits.Has(htOnItem) || hits.Has(htOnRight) : hits.Has(htOnLabel) || hits.Has(htOnIcon))
    MultiSelectByMouse(node, shift);
  // Shift leaves the anchor in place, so several Shift clicks in a row all measure from the same
  // node.
  if (!shift.Has(ssShift)) anchor_ = node;
}

void TfcCustomTreeView::TrackExpandButton(int x, int y) {
  tracked_ = GetNodeAt(x, y);
  // Without the focus there is no tracking, so the node noted above is forgotten again. The
  // capture taken below brings the moves and the release here even from outside the window.
  if (!TakeFocus()) return void(tracked_ = {});
  HideNodeHint();
  tracked_down_ = true;
  SetCapture(this);
  InvalidateNode(tracked_.Get());
}

bool TfcCustomTreeView::OverTrackedButton(int x, int y) const {
  THitTests hits;
  return Capture() == this && ItemAt({x, y}, &hits) == tracked_.Get() && hits.Has(htOnButton);
}

void TfcCustomTreeView::ReleaseExpandButton(int x, int y) {
  THitTests hits;
  // Tracking ends before anything else happens, so handlers of the expanding find no button
  // pressed. The button acts only if it was still down and the release is on that same button.
  const TfcNodeRef node = std::exchange(tracked_, {});
  InvalidateNode(node.Get());
  if (!std::exchange(tracked_down_, false) || ItemAt({x, y}, &hits) != node.Get() || !hits.Has(htOnButton)) return;
  const bool expand = !node->Expanded();
  if (!expand && auto_expand_) SetSelected(node.Get());
  node->SetExpanded(expand);
}

void TfcCustomTreeView::MouseMove(TShiftState shift, int x, int y) {
  if (tracked_) {
    tracked_down_ = OverTrackedButton(x, y);
    InvalidateNode(tracked_.Get());
    // While the button holds the mouse, neither OnMouseMove nor a hint comes. If the capture was
    // lost, tracking ends and the move is treated like any other.
    if (Capture() == this) return;
    tracked_ = {};
  }
  inherited::MouseMove(shift, x, y);
  const TfcNodeRef node = GetNodeAt(x, y);
  OnMouseMove(this, node.Get(), shift, x, y);
  if (options_.Has(tvoToolTips) && node && !Is(csDestroying)) ShowNodeHint(node.Get());
}

TfcTreeNode* TfcCustomTreeView::LinkAt(TPoint point) const {
  THitTests hits;
  TfcTreeNode* node = options_.Has(tvoAutoURL) ? TfcTreeNode::Of(ItemAt(point, &hits)) : nullptr;
  // The hits are tested first because IsLink reads the node: without tvoAutoURL hits stays empty
  // and node is null.
  return hits.Has(htOnItem) && IsLink(node) ? node : nullptr;
}

TCursor TfcCustomTreeView::CursorAt(TPoint point) const {
  return LinkAt(point) ? crHandPoint : inherited::CursorAt(point);
}

void TfcCustomTreeView::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft && tracked_) ReleaseExpandButton(x, y);
  if (!Is(csDestroying)) OnMouseUp(this, GetNodeAt(x, y), button, shift, x, y);
  // Looked up after OnMouseUp, since the handler may have changed the nodes or the tree may be
  // ending.
  const TfcTreeNode* link = button == mbLeft && !Is(csDestroying) ? LinkAt({x, y}) : nullptr;
  if (!link) return;
  const TBusyCursor hourglass;
  OpenLink(link->ExtraText);  // pages and letters only, whoever wrote the text
}

void TfcCustomTreeView::KeyDown(int& key, TShiftState shift) {
  inherited::KeyDown(key, shift);
  const TfcNodeRef node = Selected();
  if (key != VK_SPACE || !node || IsEditing() || Is(csDestroying)) return;
  // Space works the box, except where multiple selection goes without boxes at this node's level:
  // there Ctrl+Space toggles the selection and plain Space is left alone. Setting key to 0 marks
  // it as used, even if a read-only tree changes nothing.
  if (!multi_.Enabled() || multi_.MultiSelectCheckbox() || !LevelAllowed(node->Level())) {
    key = 0;
    if (!read_only_) ToggleBox(node.Get());
  } else if (shift.Has(ssCtrl)) {
    key = 0;
    node->SetMultiSelected(!node->MultiSelected());
  }
}

// --- The hint for a text that is cut off ------------------------------------------------------------------------

THintWindow* TfcCustomTreeView::CreateNodeHintWindow(TfcTreeNode* node) { return new TfcTreeHintWindow(*node); }

void TfcCustomTreeView::ShowNodeHint(TfcTreeNode* node) {
  // hinted_ outlives the hint window, so a hint that has timed out does not come back while the
  // mouse stays on the same node. Another node clears it, even one that needs no hint.
  if (node == EditedItem() || node == hinted_.Get()) return;
  HideNodeHint();
  hinted_ = {};
  const TRect text = LabelRect(node);
  const int width = TextWidth(Font(), node->Text());
  // A text is cut off if it reaches into the last 4 pixels: in a client width of 200, a text from
  // 150 gets a hint at a width of 47 but not of 46.
  if (Capture() || text.Left + width <= ClientWidth() - 4) return;
  hinted_ = node;
  hint_window_ = CreateNodeHintWindow(node);
  const TPoint corner = ClientToScreen({text.Left - 1, text.Top - 1});
  hint_window_->ActivateHint(TRect::Of(corner.X, corner.Y, width + 6, FontMetrics(Font()).Height + 4), node->Text());
  hint_timer_.SetEnabled(true);
}

void TfcCustomTreeView::HintTick(TObject*) {
  // Asked by timer, because no MouseMove comes once the mouse has left the window. Forgetting the
  // node lets its hint show again on return.
  const bool outside = !ClientRect().Contains(ScreenToClient(CursorPos())) || !Showing();
  if (outside) hinted_ = {};
  if (outside || ++hint_ticks_ >= HintSteps) HideNodeHint();
}

void TfcCustomTreeView::HideNodeHint() {
  hint_ticks_ = 0;
  hint_timer_.SetEnabled(false);
  THintWindow* window = hint_window_.Get();
  if (!window) return;
  // Emptied before the window is hidden and freed, so a second call on the way finds nothing and
  // cannot free it twice.
  hint_window_ = nullptr;
  window->HideHint();
  Post(window, [window] { window->Free(); });  // the event under way may have come through it
}
