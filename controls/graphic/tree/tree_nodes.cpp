/*
 * Holds what the nodes of a tree view store and keeps the view in step with it. Setters store a
 * value and then have the tree repaint, measure or sort, while place, expansion and selection are
 * left to the tree itself. TfcTreeNodes creates nodes, finds them by index with the help of a
 * cache, and copies whole trees through a stream. Handlers run in the middle of many of these
 * methods and may delete nodes, so such methods hold a TBusy on the tree and a TfcNodeRef on the
 * node.
 */
#include "controls/graphic/tree/tree_nodes.h"

#include "controls/graphic/tree/tree_view.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TfcTreeNode) {}
PUBLISHED(TfcTreeNodes) {}

namespace {

struct TPlace {
  TTreeItem *Parent, *After;
};

// Turns a mode into a parent and the brother to stand behind, where a null After means the first
// place. Among brothers A, B and C, tnaInsert at C gives B, and at A gives null. Without a
// relative the parent is null, the top level; tnaInsertAfter then goes last and tnaInsert first.
TPlace PlaceAt(const TCustomTreeWindow& tree, TTreeItem* relative, TfcNodeAttachMode mode) {
  const bool child = mode == tnaAddChild || mode == tnaAddChildFirst;
  TTreeItem* parent = child || !relative ? relative : relative->ParentItem();
  if (mode == tnaAddFirst || mode == tnaAddChildFirst) return {parent, nullptr};
  if (mode == tnaInsert) return {parent, relative ? relative->PrevItem() : nullptr};
  return {parent, mode == tnaInsertAfter && relative ? relative : tree.LastItem(parent)};
}

}  // namespace

// --- What a node holds ----------------------------------------------------------------------------------------

TfcCustomTreeView& TfcTreeNode::TreeView() const { return owner_.Owner(); }
std::string TfcTreeNode::GetTreeText() const { return TreeView().Text(); }

void TfcTreeNode::SortIn() {
  // Insert sets data and text before the node is in the tree, so adding a node sorts nothing. Nor
  // does reading a stream, node by node.
  if (!InTree() || Deleting() || owner_.reading_) return;
  Parent() ? Parent()->AlphaSort() : TreeView().AlphaSort();
}

void TfcTreeNode::SetText(const std::string& text) {
  const TBusy busy(&TreeView());
  const TfcNodeRef kept = this;
  std::string own = text;  // the hook may change what the caller's refers to
  // Called before the text is stored, so a handler still finds the old one in Text().
  if (TreeView().OnItemChange) TreeView().OnItemChange(&TreeView(), this, own.empty() ? TVariant() : own, ickText);
  text_ = std::move(own);
  TreeView().ItemResized(this);
  if (TreeView().SortsByText()) SortIn();
}

void TfcTreeNode::SetData(int data) {
  data_ = data;
  if (TreeView().SortsByData()) SortIn();
}

void TfcTreeNode::SetImageIndex(int index) {
  const TBusy busy(&TreeView());
  const TfcNodeRef kept = this;
  TreeView().OnItemChange(&TreeView(), this, index, ickImageIndex);
  if (std::exchange(image_, index) != index) TreeView().ItemResized(this);
}

void TfcTreeNode::SetSelectedIndex(int index) {
  if (std::exchange(selected_image_, index) != index) Invalidate();
}

void TfcTreeNode::SetOverlayIndex(int index) {
  if (std::exchange(overlay_, index) != index) Invalidate();
}

void TfcTreeNode::SetStateIndex(int index) {
  // 0 and -1 both mean no state image. A check box takes only -1 and 1: a 3 is ignored and the old
  // index stays.
  if (index == 0) index = -1;
  if (check_kind_ == ckCheckBox && index != -1 && index != 1) return;
  if (std::exchange(state_image_, index) != index) TreeView().ItemResized(this);
}

void TfcTreeNode::SetCheckKind(TfcNodeCheckKind kind) {
  if (std::exchange(check_kind_, kind) == kind) return;
  // The new kind is already stored, and 1 passes the check box's filter. From check box to radio
  // button the index stays 1 and SetStateIndex does nothing, hence the repaint below.
  SetStateIndex(kind == ckNone ? -1 : 1);
  Invalidate();
}

void TfcTreeNode::SetChecked(bool value) {
  // Stored before anything else happens, so a handler that sets the same value again returns here.
  if (std::exchange(checked_, value) == value) return;
  TfcCustomTreeView& tree = TreeView();
  const TBusy busy(&tree);
  const TfcNodeRef kept = this;
  Invalidate();
  if (check_kind_ == ckRadioButton) {
    // A radio button that is unchecked stops here: it leaves its brothers alone and does not tell
    // the tree. Choosing another radio button is thus reported once, for the new one.
    if (!value) return;
    // Brothers of any kind are unchecked. A check box among them goes the long way and tells the
    // tree itself, so its handler may delete nodes before the loop ends.
    for (const auto& brother : tree.ChildItems(Parent()))
      if (brother && brother.Get() != this) Of(brother.Get())->SetChecked(false);
  } else if (tree.ShowsMultiSelectBox(this)) {
    SetMultiSelected(value);
  }
  if (kept) tree.DoToggleCheckbox(this);
}

void TfcTreeNode::SetGrayed(bool value) {
  if (std::exchange(grayed_, value) == value) return;
  if (check_kind_ != ckRadioButton || !InTree()) return Invalidate();
  // Writes the field directly, whatever the brother's kind, so that one repaint of the tree serves
  // them all.
  for (TTreeItem* brother = TreeView().FirstItem(Parent()); brother; brother = brother->NextItem())
    Of(brother)->grayed_ = value;
  TreeView().Invalidate();
}

void TfcTreeNode::SetMultiSelected(bool value) {
  if (value != multi_selected_) TreeView().SetNodeMultiSelected(this, value, true);
}

void TfcTreeNode::Assign(const TObject& source) {
  auto* other = dynamic_cast<const TfcTreeNode*>(&source);
  if (!other) return TPersistent::Assign(source);
  const TBusy busy(&TreeView());
  // The source is held as well, since handlers called by the setters may delete it.
  const TfcNodeRef kept = this, kept_source = const_cast<TfcTreeNode*>(other);
  SetText(other->text_);
  SetData(other->data_);
  // Must come before SetStateIndex, because a change of kind resets the state index to 1 or -1.
  SetCheckKind(other->check_kind_);
  ExtraText = other->ExtraText;
  ExtraText2 = other->ExtraText2;
  SetImageIndex(other->image_);
  SetSelectedIndex(other->selected_image_);
  SetStateIndex(other->state_image_);
  SetOverlayIndex(other->overlay_);
  SetFocused(other->Focused());
  SetDropTarget(other->DropTarget());
  SetCut(other->cut_);
  SetHasChildren(other->HasChildren());
  SetChecked(other->checked_);
}

// --- Its place ------------------------------------------------------------------------------------------------

TfcTreeNode* TfcTreeNode::GetNext() const { return Of(TCustomTreeWindow::Following(this)); }
TfcTreeNode* TfcTreeNode::GetPrev() const { return Of(TCustomTreeWindow::Preceding(this)); }

TfcTreeNode* TfcTreeNode::GetNextVisible() const {
  // A node under a collapsed parent has no visible neighbours, so the answer is null.
  return IsVisible() ? Of(TCustomTreeWindow::Following(this, true)) : nullptr;
}

TfcTreeNode* TfcTreeNode::GetPrevVisible() const {
  return IsVisible() ? Of(TCustomTreeWindow::Preceding(this, true)) : nullptr;
}

int TfcTreeNode::Index() const {
  int index = 0;
  for (const TTreeItem* before = PrevItem(); before; before = before->PrevItem()) ++index;
  return index;
}

int TfcTreeNode::AbsoluteIndex() const {
  // Quick only for the node that Item returned last, while the tree is unchanged; for others the
  // nodes above are counted one by one.
  if (owner_.Cached() && owner_.cached_node_ == this) return owner_.cached_index_;
  int index = 0;
  for (const TfcTreeNode* before = GetPrev(); before; before = before->GetPrev()) ++index;
  return index;
}

TfcTreeNode* TfcTreeNode::Item(int index) const {
  TfcTreeNode* child = GetFirstChild();
  for (int i = 0; child && i < index; ++i) child = child->GetNextSibling();
  if (!child) throw ETreeViewError("List index out of bounds (" + std::to_string(index) + ")");
  return child;
}

void TfcTreeNode::MoveTo(TfcTreeNode* destination, TfcNodeAttachMode mode) {
  // A destination in another tree, or one no longer in this tree, is ignored.
  if (destination && !owner_.GetNode(destination)) return;
  const auto [parent, after] = PlaceAt(TreeView(), destination, mode);
  // Inserting before the next brother: with A followed by B, moving A before B gives A as its own
  // predecessor, so it already stands there.
  if (mode == tnaInsert && after == this) return;
  const TBusy busy(&TreeView());
  const TfcNodeRef kept = this;
  if (!TreeView().MoveItem(this, parent, after)) return;
  // Only after the move, since OpenAlone does nothing for a parent without children.
  if (parent) Of(parent)->Expand(false);
  Invalidate();
  // A collapsed node further up must not hide the selection.
  if (TfcTreeNode* chosen = TreeView().Selected(); chosen && chosen->Within(this) && !chosen->IsVisible())
    chosen->MakeVisible();
}

void TfcTreeNode::CustomSort(const TfcSortProc& compare, int data) { TreeView().SortChildren(this, compare, data); }

void TfcTreeNode::Delete() { TreeView().DeleteItem(this); }

// --- How it shows ---------------------------------------------------------------------------------------------

void TfcTreeNode::OpenAlone(bool expand) {
  if (Deleting() || Expanded() == expand || !HasChildren()) return;
  TfcCustomTreeView& tree = TreeView();
  const TfcNodeRef kept = this;
  // The tree may refuse, or its handler may delete the node; either way the state stays as it was.
  if (!tree.ItemExpanding(this, expand) || !kept) return;
  // Told before the state is set.
  tree.ItemExpanded(this, expand);
  tree.SetItemExpanded(this, expand);
}

void TfcTreeNode::Open(bool expand, bool recurse) {
  const TBusy busy(&TreeView());
  if (!recurse) return OpenAlone(expand);
  const TfcNodesUpdate update(owner_);
  const TfcNodeRef kept = this;
  for (TfcNodeRef node = this; node && kept;) {
    node->OpenAlone(expand);
    // The next node is looked up only after this one has opened, so children that a handler adds
    // while it expands are visited too. A node that was deleted or moved out of the branch ends
    // the walk.
    node = node && node->Within(this) ? Of(TCustomTreeWindow::Following(node.Get(), false, this)) : nullptr;
  }
}

void TfcTreeNode::SetHasChildren(bool value) { TreeView().PromiseChildren(this, value); }

bool TfcTreeNode::Selected() const { return TreeView().SelectedItem() == this; }
bool TfcTreeNode::Focused() const { return TreeView().FocusedItem() == this; }
bool TfcTreeNode::DropTarget() const { return TreeView().DropItem() == this; }

void TfcTreeNode::SetSelected(bool value) {
  // The comparison keeps SetSelected(false) on an unselected node from clearing the selection of
  // another. Focus and drop target below follow the same rule.
  if (value != Selected()) TreeView().SelectItem(value ? this : nullptr);
}

void TfcTreeNode::SetFocused(bool value) {
  if (value != Focused()) TreeView().SetFocusedItem(value ? this : nullptr);
}

void TfcTreeNode::SetDropTarget(bool value) {
  if (value != DropTarget()) TreeView().SetDropItem(value ? this : nullptr);
}

void TfcTreeNode::SetCut(bool value) {
  if (std::exchange(cut_, value) != value) Invalidate();
}

void TfcTreeNode::MakeVisible() { TreeView().ScrollIntoView(this); }
bool TfcTreeNode::EditText() { return TreeView().EditLabel(this); }
void TfcTreeNode::EndEdit(bool cancel) { TreeView().EndEdit(cancel); }
void TfcTreeNode::Invalidate() { TreeView().InvalidateItem(this); }

TRect TfcTreeNode::DisplayRect(bool text_only) const {
  return text_only ? TreeView().LabelRect(this) : TreeView().RowRect(this);
}

// --- TfcTreeNodes ---------------------------------------------------------------------------------------------

TfcNodesUpdate::TfcNodesUpdate(TfcTreeNodes& nodes) : busy_(&nodes.Owner()), nodes_(nodes) { nodes.BeginUpdate(); }

int TfcTreeNodes::Count() const { return owner_.ItemCount(); }
TfcTreeNode* TfcTreeNodes::GetFirstNode() const { return TfcTreeNode::Of(owner_.FirstItem()); }
void TfcTreeNodes::BeginUpdate() { owner_.BeginItemsUpdate(); }
void TfcTreeNodes::EndUpdate() { owner_.EndItemsUpdate(); }

TfcTreeNode* TfcTreeNodes::GetNode(TTreeItem* item) const {
  // A null item passes through the cast and gives null, so callers need not test for it.
  auto* node = dynamic_cast<TfcTreeNode*>(item);
  return node && node->InTree() && &node->Owner() == this ? node : nullptr;
}

// The cached node is a plain pointer, so it may be used only while the tree's change count is the
// one stored with it.
bool TfcTreeNodes::Cached() const { return cached_node_ && cached_at_ == owner_.Changes(); }

TfcTreeNode* TfcTreeNodes::Item(int index) const {
  if (index < 0 || index >= Count()) throw ETreeViewError("Invalid index");
  // Starts from the top when that is nearer. With 100 cached, index 40 is 60 steps away and
  // restarts, while 60 is 40 steps away and walks back.
  if (!Cached() || index < std::abs(index - cached_index_)) {
    cached_node_ = GetFirstNode();
    cached_index_ = 0;
    cached_at_ = owner_.Changes();
  }
  // Node and index move together, as AbsoluteIndex relies on the pair.
  for (; cached_index_ < index; ++cached_index_) cached_node_ = cached_node_->GetNext();
  for (; cached_index_ > index; --cached_index_) cached_node_ = cached_node_->GetPrev();
  return cached_node_;
}

TfcTreeNode* TfcTreeNodes::FindNode(std::string_view text) const {
  TfcTreeNode* node = GetFirstNode();
  while (node && !SameText(node->Text(), text)) node = node->GetNext();
  return node;
}

TfcTreeNode* TfcTreeNodes::AddObject(TfcTreeNode* sibling, const std::string& text, int data) {
  return Insert(sibling, tnaAdd, text, data);
}

TfcTreeNode* TfcTreeNodes::AddObjectFirst(TfcTreeNode* sibling, const std::string& text, int data) {
  return Insert(sibling, tnaAddFirst, text, data);
}

TfcTreeNode* TfcTreeNodes::AddChildObject(TfcTreeNode* parent, const std::string& text, int data) {
  return Insert(parent, tnaAddChild, text, data);
}

TfcTreeNode* TfcTreeNodes::Insert(TfcTreeNode* relative, TfcNodeAttachMode mode, const std::string& text, int data) {
  const TBusy busy(&owner_);
  // The relative is held because the hooks below run before the new node has its place.
  const TfcNodeRef kept = relative, node = owner_.CreateNode();
  owner_.OnItemChange(&owner_, node.Get(), TVariant(), ickCreated);
  node->SetData(data);
  node->SetText(text);
  owner_.CancelPendingChange();
  // Worked out after the hooks, which may have moved or deleted brothers; the relative is checked
  // again for the same reason.
  const auto [parent, after] = PlaceAt(owner_, relative, mode);
  if ((relative && !GetNode(relative)) || !owner_.InsertItem(node.Get(), parent, after))
    throw EOutOfResources("Unable to insert an item");
  // 1 keeps room for the multi-select box, -1 takes none.
  node->SetStateIndex(owner_.ShowsMultiSelectBox(node.Get()) ? 1 : -1);
  return node.Get();
}

void TfcTreeNodes::Clear() {
  const TfcNodesUpdate update(*this);
  owner_.DeleteAllItems();
}

void TfcTreeNodes::Assign(const TObject& source) {
  auto* other = dynamic_cast<const TfcTreeNodes*>(&source);
  if (!other) return inherited::Assign(source);
  const TBusy busy(&owner_);
  TMemoryStream stream;
  other->WriteData(stream);  // first: it may be this one
  // Writing left the position at the end.
  stream.SetPosition(0);
  owner_.SetStreamVersion(1);
  ReadData(stream);
  owner_.SetSelected(GetFirstNode());
}
