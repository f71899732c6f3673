/*
 * Ties a combo's text to a tree in a popup panel and to a data field, if it has one. The tree's
 * selection follows mouse and keys, chosen_ is the node that counts as the choice. DropDown notes
 * the node and text it starts from; EndChoice compares with them and takes the new choice or puts
 * the old one back. Keys go through MoveKey to Navigate, characters through TypeAhead to Search.
 * BeginSelectionChange and DoSelectionChange bracket a change; between them TrackSelection copies
 * the tree's selection to the combo. Handlers may destroy the combo, hence the csDestroying tests
 * after calls that can run them.
 */
#include "controls/graphic/combos/tree_combo.h"

#include "controls/edit/typing.h"
#include "controls/graphic/base/drawing.h"
#include "controls/services/field_texts.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TfcTreeComboTreeNode) { PROPERTY(Selectable, true); }
PUBLISHED(TfcPopupPanel) {
  PROPERTY(Visible, false);
  PROPERTY(EdgeColor, clWindowFrame);
}
PUBLISHED(TfcPopupTreeView) {}

PUBLISHED(TfcCustomTreeCombo) { EVENT(OnSelectionChange); }

namespace {

// The scroll timer's pause in milliseconds, and the pixels between image and text, which
// GetLeftIndent reserves and PaintText leaves free.
constexpr int AutoScrollInterval = 50, ImageAir = 3;

}  // namespace

TfcPopupPanel::TfcPopupPanel(TComponent* owner) : TPanel(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
  SetEdgeColor(clWindowFrame);
  SetHeight(100);
  SetVisible(false);
}

// --- TfcPopupTreeView -----------------------------------------------------------------------------------------

TfcPopupTreeView::TfcPopupTreeView(TfcCustomTreeCombo& combo)
    : TfcTreeView(&combo), combo_(combo), scroll_timer_(*new TTimer(this)) {
  SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
  NodeClass = NodeClassOf<TfcTreeComboTreeNode>;
  SetOptions(DefaultPopupOptions);
  SetBorderStyle(bsNone);
  SetScrollBars(ssVertical);  // the list is a whole number of rows high
  scroll_timer_.SetEnabled(false);
  scroll_timer_.SetInterval(AutoScrollInterval);
  scroll_timer_.OnTimer = {this, &TfcPopupTreeView::AutoScroll};
}

void TfcPopupTreeView::Change(TfcTreeNode* node) {
  inherited::Change(node);
  // Outside a bracketed change the selection may move, as it does under the mouse, without
  // touching the combo's text or chosen node.
  if (!TrackSelection || !Selected() || Is(csDestroying)) return;
  combo_.SetChosenNode(Selected());
  combo_.SetText(std::string(Selected()->Text()));
}

void TfcPopupTreeView::Collapse(TfcTreeNode* node) {
  inherited::Collapse(node);
  // With LeavesOnly a node with children is no choice, and collapsing can hide the selected leaf,
  // so nothing stays selected.
  if (combo_.LeavesOnly) SetSelected(nullptr);
}

void TfcPopupTreeView::DoCalcNodeAttributes(TfcTreeNode* node, TfcItemStates state) {
  // Set before the inherited call, so that whatever colours it sets come later and win.
  if (state.Has(isSelected)) {
    Canvas().Brush = {RowColors().Back};
    Canvas().Font.SetColor(RowColors().Text);
  }
  inherited::DoCalcNodeAttributes(node, state);
}

TfcTreeNode* TfcPopupTreeView::PageNode(TfcTreeNode* node, bool down) const {
  // One step more than there are whole rows: a height of 160 with rows of 16 gives 11. The walk
  // stops at the last node it can reach, so the result is never null; the node given must not be
  // null either.
  for (int steps = Height() / ItemHeight() + 1; steps > 0; --steps) {
    TfcTreeNode* next = down ? node->GetNextVisible() : node->GetPrevVisible();
    if (!next) break;
    node = next;
  }
  return node;
}

TfcTreeNode* TfcPopupTreeView::Step(TfcTreeNode* node, int key) {
  // An open list moves over visible nodes only, a closed one also over those in collapsed
  // branches. Up and down give null past the ends, whereas a page key there returns the node
  // itself.
  const bool open = combo_.IsDroppedDown();
  switch (key) {
    case VK_PRIOR:
    case VK_NEXT: return PageNode(node, key == VK_NEXT);
    case VK_HOME: return Items().GetFirstNode();
    case VK_END: return TfcTreeNode::Of(FinalItem(open));
    case VK_UP: return open ? node->GetPrevVisible() : node->GetPrev();
    case VK_DOWN: return open ? node->GetNextVisible() : node->GetNext();
    default: return node;
  }
}

bool TfcPopupTreeView::Navigate(TfcTreeNode* start, int key) {
  // Without a selection, most keys act as home, so that down gives the first node and not the
  // second. Page down and end keep their meaning and count from the first node.
  if (!start && key != VK_NEXT && key != VK_END) key = VK_HOME;
  if (!start) start = Items().GetFirstNode();
  const TBusy busy(this);
  // After the first jump the search goes on node by node. If end lands on a heading that cannot be
  // chosen, it goes upwards to the one before, while home goes downwards.
  const int onwards = key == VK_PRIOR || key == VK_END || key == VK_UP ? VK_UP : VK_DOWN;
  for (TfcNodeRef node = start ? Step(start, key) : nullptr; node; node = node ? Step(node.Get(), onwards) : nullptr) {
    // The question can run a handler that deletes the node; the reference is then null, which is
    // tested before the selection and before the next step.
    if (combo_.IsNodeSelectable(node.Get())) return node && SelectItem(node.Get());
    // Back at the selected node, for instance with page up on the first one, there is nothing to
    // reach.
    if (node->Selected()) break;
  }
  return false;
}

void TfcPopupTreeView::ForgetMouse() {
  // Without a last place the first MouseMove only notes where the mouse is, so a list that opens
  // under a resting mouse keeps its selection.
  last_mouse_.reset();
  release_accepts_ = true;
  pressed_ = false;
}

void TfcPopupTreeView::MouseDown(TMouseButton button, TShiftState, int, int) {
  if (button != mbLeft) return;
  pressed_ = true;
  THitTests hits;
  TfcTreeNode* node = TfcTreeNode::Of(ItemAt(Mouse(), &hits));
  // A press on an expand button or outside the client area, such as on the scroll bar, must not
  // choose a row when it is released. MouseUp reads this.
  release_accepts_ = ClientRect().Contains(Mouse()) && !hits.Has(htOnButton);
  if (hits.Has(htOnButton)) return node->SetExpanded(!node->Expanded());
  // A radio button can only be switched on by a click; a check box changes to its other state.
  if (hits.Has(htOnStateIcon) && node->CheckKind() != ckNone)
    return node->SetChecked(node->CheckKind() == ckRadioButton || !node->Checked());
}

void TfcPopupTreeView::MouseMove(TShiftState shift, int, int) {
  const TPoint at = Mouse();
  if (shift.Has(ssLeft) && !Capture() && combo_.IsDroppedDown()) SetCapture(this);  // it may leave the list now
  inherited::MouseMove(shift, at.X, at.Y);
  if (Is(csDestroying) || combo_.IsReadOnly()) return;
  // Selects only after a real movement from a known place; a repeated message with the same
  // position changes nothing.
  const std::optional<TPoint> before = std::exchange(last_mouse_, at);
  if (const TfcNodeRef node = GetNodeAt(at.X, at.Y); before && *before != at && combo_.IsNodeSelectable(node.Get()))
    SetSelected(node.Get());
  // A strip as high as the combo above the list does not scroll. With a combo of 21 and a list of
  // 160, y = -10 is still quiet, while -22 and 160 scroll.
  if (!shift.Has(ssLeft) || (at.Y >= -combo_.Height() && at.Y < Height()) || Is(csDestroying)) return;
  StartAutoScroll();
  // Takes the first step at once instead of after the timer's first pause.
  AutoScroll(this);
}

void TfcPopupTreeView::AutoScroll(TObject*) {
  const TBusy busy(this);
  // MouseUp stops the timer, so a button found released here means that it has not dealt with the
  // release; the present selection is then picked.
  if (!ShiftState().Has(ssLeft)) {
    combo_.SetChosenNode(Selected());
    return combo_.PickRow();
  }
  // Each tick moves by one selectable node. Inside the list the timer runs on without moving
  // anything.
  if (const int y = Mouse().Y; Selected() && (y < 0 || y >= Height())) Navigate(Selected(), y < 0 ? VK_UP : VK_DOWN);
}

void TfcPopupTreeView::MouseUp(TMouseButton button, TShiftState, int, int) {
  if (button != mbLeft) return;
  THitTests hits;
  const TfcNodeRef node = TfcTreeNode::Of(ItemAt(Mouse(), &hits));
  const bool beside = Mouse().X < 0 || Mouse().X >= Width();  // gone through the list, and away from it again
  // Must be worked out before StopAutoScroll, which ends the timer it asks. A release above or
  // below a scrolling list accepts the selection, although no row is under the mouse.
  const bool scrolled = scroll_timer_.Enabled() && !beside && !ClientRect().Contains(Mouse());
  StopAutoScroll();
  // A release counts only if the press was in the list or a drag began at the combo.
  if (!pressed_ && !combo_.DragHasBegun()) return;
  // The exchange sets the flag back for the next press, whatever this release leads to.
  if (!std::exchange(release_accepts_, true) || hits.Has(htOnButton) || hits.Has(htOnStateIcon)) return;
  if (!scrolled && !combo_.IsNodeSelectable(node.Get())) return;
  if (node && !combo_.IsReadOnly()) SetSelected(node.Get());  // the mouse may not have moved since the list opened
  if (Is(csDestroying)) return;
  combo_.SetChosenNode(Selected());
  combo_.PickRow();
}

// --- TfcCustomTreeCombo ---------------------------------------------------------------------------------------

TfcCustomTreeCombo::TfcCustomTreeCombo(TComponent* owner, TCreatePopupTree create_popup_tree)
    : TfcCustomCombo(owner), panel_(*new TfcPopupPanel(this)), tree_(*create_popup_tree(*this)) {
  // The tree comes from the function passed in, so a derived combo can bring its own class, as the
  // font combo does.
  tree_.SetParent(&panel_);
  tree_.SetAlign(alClient);
  tree_.OnItemChange = {this, &TfcCustomTreeCombo::ItemChanged};
}

void TfcCustomTreeCombo::Loaded() {
  inherited::Loaded();
  if (tree_.SortType() == fcstText) tree_.AlphaSort();
}

void TfcCustomTreeCombo::FontChanged() {
  inherited::FontChanged();
  panel_.Font() = Font();
}

// The image beside the text is that of the node with this text.
void TfcCustomTreeCombo::ItemChanged(TfcCustomTreeView*, TfcTreeNode* node, const TVariant& value,
                                     TfcItemChangeKind kind) {
  if (Is(csDestroying) || !tree_.Images() || Text().empty()) return;
  // A change of text also compares the value that comes with it, so a match with either text
  // repaints the combo.
  if (SameText(node->Text(), Text()) || (kind == ickText && SameText(value.AsString(), Text()))) Invalidate();
}

void TfcCustomTreeCombo::SelectNodeByText(const std::string& text) {
  // Several nodes may have the same text, so a selected one that fits is kept. If no node fits,
  // the selection is cleared below.
  if (tree_.Selected() && tree_.Selected()->Text() == text) return;
  tree_.SetSelected(tree_.Items().FindNode(text));
  Invalidate();
}

bool TfcCustomTreeCombo::IsNodeSelectable(TfcTreeNode* node) {
  if (!node || (LeavesOnly && node->HasChildren())) return false;
  const auto* own = dynamic_cast<const TfcTreeComboTreeNode*>(node);
  bool accept = !own || own->Selectable();
  // The handler is asked last and only about a node that has passed the other tests, so it can
  // refuse a node but not admit a heading under LeavesOnly.
  if (accept) OnCanSelectNode(this, node, accept);
  return accept;
}

void TfcCustomTreeCombo::BeginSelectionChange() {
  // Comes before the tracking starts, since going into edit state can show the field's value
  // again, which is no choice of the user.
  if (Field()) Link().Edit();
  tree_.TrackSelection = true;
}

void TfcCustomTreeCombo::DoSelectionChange() {
  // Ended before the handler runs, so that a selection it makes in the tree does not change the
  // combo's text.
  tree_.TrackSelection = false;
  OnSelectionChange(this);
}

// --- Places and painting --------------------------------------------------------------------------------------

TSize TfcCustomTreeCombo::GetItemSize() {
  if (!GetItemCount()) return {};
  if (DropDownWidth()) return {DropDownWidth(), tree_.ItemHeight()};
  int width = 0;
  // Only visible nodes are measured, so collapsed branches do not widen the list. A node without
  // image room gets the image's width added: with Right at 90 and images of 12 it counts as 104.
  for (TfcTreeNode* node = tree_.Items().GetFirstNode(); node; node = node->GetNextVisible()) {
    const bool no_room = tree_.Images() && node->ImageIndex() == TfcTreeNode::NoImageRoom;
    width = std::max(width, node->DisplayRect(true).Right + 2 + (no_room ? tree_.Images()->Width() : 0));
  }
  return {width, tree_.ItemHeight()};
}

int TfcCustomTreeCombo::GetLeftIndent() {
  return inherited::GetLeftIndent() + (tree_.Images() ? tree_.Images()->Width() + ImageAir : 0);
}

int TfcCustomTreeCombo::ImageIndexOf(const std::string& text) {
  const TfcTreeNode* node = tree_.Selected();
  // The selected node is preferred because another with the same text may have a different image.
  // A painted copy may show something else, so it always looks the text up. No node gives -1.
  if (!node || PaintingCopy() || node->Text() != text) node = tree_.Items().FindNode(text);
  return node ? node->ImageIndex() : -1;
}

void TfcCustomTreeCombo::PaintText(TCanvas& canvas, const TRect& rect, bool highlight, bool grid_cell,
                                   const std::string& given) {
  std::string text = given;
  // In a grid cell or a painted copy the given text may be the field's stored value, which is
  // turned into the node's text. grid_cell is asked before PaintingCopy() is followed, as a cell
  // may have no copy.
  if (grid_cell || (PaintingCopy() && Field()))
    text = ValueSource != tvsText              ? TextOfValue(given)
           : grid_cell || PaintingCopy()->Text ? given
                                               : Field()->DisplayText();
  PaintCaption(canvas, rect, highlight, grid_cell, text);
  const TImageList* images = tree_.Images();
  if (!images) return;
  const TRect line = GetTextRect(rect, grid_cell);
  // The image stands in the indent left of the text, centred in height: 12 high in a line of 16,
  // it starts 2 below the top.
  fcDrawImageListImage(*images, ImageIndexOf(text), canvas, line.Left - images->Width() - ImageAir,
                       line.Top + (line.Height() - images->Height()) / 2, dsNormal, Enabled());
}

void TfcCustomTreeCombo::PaintGridCell(TCanvas& canvas, const TRect& rect, bool highlight) {
  PaintText(canvas, rect, highlight, true, Field() ? Field()->Text() : Text());
}

void TfcCustomTreeCombo::Change() {
  Invalidate();  // the image too
  inherited::Change();
}

// --- Field ----------------------------------------------------------------------------------------------------

const std::string& TfcCustomTreeCombo::ValueOf(const TfcTreeNode& node) const {
  // What the field stores for a node; NodeOfValue goes the other way.
  return ValueSource == tvsExtraText ? node.ExtraText : ValueSource == tvsExtraText2 ? node.ExtraText2 : node.Text();
}

// An empty value is no choice, although a heading has the same.
TfcTreeNode* TfcCustomTreeCombo::NodeOfValue(const std::string& value) const {
  // Takes the first match in tree order, in collapsed branches too, and null if there is none.
  TfcTreeNode* node = value.empty() ? nullptr : tree_.Items().GetFirstNode();
  while (node && !SameText(ValueOf(*node), value)) node = node->GetNext();
  return node;
}

std::string TfcCustomTreeCombo::TextOfValue(const std::string& value) const {
  const TfcTreeNode* node = NodeOfValue(value);
  // A value without a node is shown as it is.
  return node ? node->Text() : value;
}

void TfcCustomTreeCombo::DataChange() {
  if (!Field() || ValueSource == tvsText) return inherited::DataChange();
  TakeFieldSize();
  // The node is found by the stored value, not by its text, since only the value tells apart two
  // nodes with one text.
  SetChosenNode(NodeOfValue(Field()->Text()));
  if (!IsDroppedDown()) {  // two nodes may have one text
    // Without tracking, the selection below does not write the text back as though the user had
    // chosen.
    const TMeanwhile quiet(tree_.TrackSelection, false);
    tree_.SetSelected(ChosenNode());
  }
  // Asked again because the selection can run handlers that take the field away.
  if (Field()) SetText(TextOfValue(Field()->Text()));
}

// A value that no node has may stand there as long as nobody changes it.
std::string TfcCustomTreeCombo::WhyMisfit() const {
  const bool free = !Field() || ValueSource == tvsText || chosen_ || Text().empty() || Text() == Field()->Text();
  return free ? "" : WhyNotListed(Text());
}

void TfcCustomTreeCombo::UpdateData() {
  if (!Field() || ValueSource == tvsText) return inherited::UpdateData();
  // Raises the error before the field is touched.
  if (const std::string misfit = WhyMisfit(); !misfit.empty()) DatabaseError(misfit);
  // Without this, an unlisted value that nobody changed would be replaced by an empty one below.
  if (!chosen_ && Text() == Field()->Text()) return;
  // Without a node only an empty text gets this far, so the field is emptied.
  const std::string value = chosen_ ? ValueOf(*chosen_.Get()) : "";
  if (Field()->Text() != value) Field()->SetText(value);
}

// --- Opening and closing --------------------------------------------------------------------------------------

void TfcCustomTreeCombo::DropDown() {
  if (LacksField() || IsDroppedDown()) return;
  const TBusy busy(this);
  tree_.TrackSelection = false;
  tree_.ForgetMouse();
  // Brings the tree into line with the text. What is selected now is noted below as the state that
  // DropChoice restores and EndChoice compares with.
  SelectNodeByText(Text());
  drop_down_node_ = tree_.Selected();
  drop_down_text_ = Text();
  SetChosenNode(drop_down_node_.Get());
  if (ExpandAllOnDropDown) tree_.FullExpand();
  if (Is(csDestroying)) return;
  inherited::DropDown();
  // The inherited call may have left the list closed, and the rest needs an open one.
  if (!IsDroppedDown()) return;
  tree_.SetTopItem(tree_.Items().GetFirstNode());  // now that the list has its size
  if (chosen_) chosen_->MakeVisible();
  SelectAll();
}

void TfcCustomTreeCombo::TakeChoice(const TfcNodeRef& node, const std::string& typed) {
  BeginSelectionChange();
  // Switched off again at once, since this method sets node and text itself.
  tree_.TrackSelection = false;
  tree_.SetSelected(node.Get());  // the dataset's going into edit state has shown the field's value again
  SetChosenNode(node.Get());
  // If the node is gone or there was none, the typed text is kept.
  SetText(node ? node->Text() : typed);
  SetModified(true);
  DoSelectionChange();
}

void TfcCustomTreeCombo::DropChoice() {
  tree_.SetSelected(drop_down_node_.Get());
  SetChosenNode(drop_down_node_.Get());
  // Text that matched no node at opening comes back from the noted copy.
  SetText(tree_.Selected() ? std::string(tree_.Selected()->Text()) : drop_down_text_);
}

bool TfcCustomTreeCombo::EndChoice(bool accept) {
  tree_.StopAutoScroll();
  tree_.HideNodeHint();
  // Node and text are copied first, because TakeChoice changes both members before it has
  // finished.
  const TfcNodeRef node = chosen_;
  const std::string typed = Text();
  // Another node with the same text is a change too, since its value may differ.
  const bool changed = node.Get() != drop_down_node_.Get() || typed != drop_down_text_;
  // CanEdit is asked only if there is something to accept. In all other cases the state from the
  // opening is restored.
  const bool taken = accept && changed && CanEdit();
  taken ? TakeChoice(node, typed) : DropChoice();
  return taken;
}

// --- Keys -----------------------------------------------------------------------------------------------------

// Where one only chooses, these keys empty the combo or take back the last typed character.
void TfcCustomTreeCombo::EraseKey(int key) {
  const int length = static_cast<int>(Text().size());
  // Clears when the whole text is selected. In a closed combo delete clears as well, and so does
  // backspace if no matching text is shown.
  const bool clears = SelLength() == length || (!IsDroppedDown() && (key == VK_DELETE || !ShowMatchText()));
  if (AllowClearKey() && clears) {
    if (CanEdit()) TakeChoice({}, "");
  } else if (ShowMatchText() && SelStart() > 0) {
    // Selects one character more from the end. With Ari typed of Arial, the start goes from 3 to 2
    // and ial is selected, so the next character replaces that.
    SetSelection(length, SelStart() - 1);
  }
}

bool TfcCustomTreeCombo::MoveKey(int key, TShiftState shift) {
  const bool open = IsDroppedDown(), arrow = key == VK_UP || key == VK_DOWN;
  // In an open list home and end need the control key; without it they are left to the text.
  const bool to_end = (key == VK_HOME || key == VK_END) && (shift.Has(ssCtrl) || !open);
  if ((!arrow && !to_end && key != VK_PRIOR && key != VK_NEXT) || !GetItemCount()) return false;
  // A closed combo with an editable text gives up only the arrow keys for moving through the list.
  if (!open && !arrow && Style() != csDropDownList) return false;
  // The key counts as dealt with although nothing moves.
  if (!CanEdit()) return true;
  if (!open) SelectNodeByText(Text());  // the program may have set it
  BeginSelectionChange();
  if (tree_.Navigate(tree_.Selected(), key) && !Is(csDestroying)) SetModified(true);
  if (Is(csDestroying)) return true;
  SelectAll();
  // Also ends the tracking that BeginSelectionChange started.
  DoSelectionChange();
  return true;
}

void TfcCustomTreeCombo::KeyDown(int& key, TShiftState shift) {
  inherited::KeyDown(key, shift);
  // The inherited method may have used up the key by setting it to 0.
  if (!key || Is(csDestroying) || IsReadOnly()) return;
  // The key is set to 0 while its old value is passed on, so the edit does not delete anything
  // itself.
  if ((key == VK_BACK || key == VK_DELETE) && Style() == csDropDownList) return EraseKey(std::exchange(key, 0));
  if (MoveKey(key, shift)) key = 0;
}

// The search goes from the selected node to the end, then on from the first one that counts.
TfcTreeNode* TfcCustomTreeCombo::Search(const std::string& start_of_text) {
  // Compares the beginning of each text and skips nodes that cannot be selected. The reference
  // becomes null if the handler that is asked deletes the node.
  const auto search = [&](TfcNodeRef node, const TfcTreeNode* end) -> TfcTreeNode* {
    for (; node && node.Get() != end; node = node->GetNext())
      if (SameText(std::string_view(node->Text()).substr(0, start_of_text.size()), start_of_text))
        if (IsNodeSelectable(node.Get()) && node) return node.Get();
    return nullptr;
  };
  const TfcNodeRef first = GetFirstSearchNode();
  if (!first) return nullptr;
  // A selected node before the first searchable one, such as a recent font, does not count as the
  // start. The start itself is tried too, so a further letter that still fits Arial stays there.
  const TfcNodeRef start = tree_.Selected() && tree_.Selected()->Index() >= first->Index() ? tree_.Selected() : first;
  TfcTreeNode* found = search(start, nullptr);
  return found ? found : search(first, start.Get());
}

// True: the character has been dealt with.
bool TfcCustomTreeCombo::TypeAhead(char key) {
  std::string typed = Text();
  // Works out the text as it would be with the selection replaced: Arial with ial selected and c
  // typed gives Arc.
  typed.replace(static_cast<std::size_t>(SelStart()), static_cast<std::size_t>(SelLength()), 1, key);
  const TfcNodeRef node = Search(typed);
  if (Is(csDestroying)) return true;
  // In a pure list a character that fits no node is swallowed, and text and selection stay.
  if (!node && Style() == csDropDownList) return true;
  if (!CanEdit()) return true;
  // Compared before the chosen node is replaced below.
  const bool other = node.Get() != ChosenNode();
  tree_.SetSelected(node.Get());
  SetChosenNode(node.Get());
  // Lets the edit insert the character itself; the old node is no longer chosen.
  if (!node) return false;
  const std::string before = Text();
  SetText(ShowMatchText() ? std::string(node->Text()) : typed);
  // Selects the part that was added: after Ar, Arial is shown with the characters from 2 to 5
  // selected, and the next one typed replaces them.
  SetSelection(static_cast<int>(typed.size()), static_cast<int>(Text().size()));
  // The same node with the same text is no change and is not reported.
  if (Is(csDestroying) || (Text() == before && !other)) return true;
  SetModified(true);
  DoSelectionChange();
  return true;
}

void TfcCustomTreeCombo::KeyPress(char& key) {
  // The control characters of Ctrl+A and Ctrl+C, which do not alter the text and may pass in a
  // pure list.
  constexpr char select_all = 1, copy = 3;
  inherited::KeyPress(key);
  if (Is(csDestroying)) return void(key = 0);
  if (IsTextCharacter(key) && GetItemCount() && (IsDroppedDown() || ShowMatchText()) && TypeAhead(key)) key = 0;
  // Return never reaches the edit, and in a pure list neither does any character but those two.
  if (key == VK_RETURN || (Style() == csDropDownList && key != select_all && key != copy)) key = 0;
}
