/*
 * Declares the tree control with its options, events and multiple selection. TfcCustomTreeView
 * sits between the base window, which knows items, and callers, who see nodes: private Item...
 * overrides receive what the window asks and tells, and protected virtual methods fire the
 * matching events. A descendant can thus change behaviour by overriding a method, while a form
 * assigns events. The nodes belong to items_, the settings for several nodes to multi_, and both
 * refer back to the tree. TfcTreeView adds only the published properties.
 */
#pragma once

#include "controls/graphic/base/canvas.h"
#include "controls/graphic/tree/tree_nodes.h"
#include "platform/core/variant.h"
#include "platform/graphics/image_list.h"

class THintWindow;

enum TfcTreeViewOption {
  tvoExpandOnDblClk,
  tvoExpandButtons3D,  // they are push buttons, and act at the release
  tvoFlatCheckBoxes,
  tvoHideSelection,  // without the focus
  tvoRowSelect,
  tvoShowButtons,
  tvoShowLines,
  // Has an effect only together with tvoShowLines or tvoShowButtons.
  tvoShowRoot,
  tvoHotTrack,  // the node under the mouse looks like a link
  tvoAutoURL,   // a node's ExtraText is a link; only pages and letters are opened
  tvoToolTips,  // for texts that the edge cuts off
  // Has no effect while the tree is read-only.
  tvoEditText,
  tvo3StateCheckbox  // unchecked, checked, checked and grayed
};
ENUM_NAMES(TfcTreeViewOption, tvoExpandOnDblClk, tvoExpandButtons3D, tvoFlatCheckBoxes, tvoHideSelection, tvoRowSelect,
           tvoShowButtons, tvoShowLines, tvoShowRoot, tvoHotTrack, tvoAutoURL, tvoToolTips, tvoEditText,
           tvo3StateCheckbox)
using TfcTreeViewOptions = TSet<TfcTreeViewOption>;

enum TfcSortType { fcstNone, fcstData, fcstText, fcstBoth };  // by data only with OnCompare
ENUM_NAMES(TfcSortType, fcstNone, fcstData, fcstText, fcstBoth)

enum TfcItemState {
  isSelected,
  isGrayed,
  isDisabled,
  isChecked,
  isFocused,
  isDefault,
  isHot,
  isFlagged,
  isIndeterminate
};
using TfcItemStates = TSet<TfcItemState>;

// A node has been made and is not in the tree yet, has been deleted, or is about to get that text or image.
enum TfcItemChangeKind { ickCreated, ickDeleted, ickText, ickImageIndex };

// The node is null where there is none. A last argument by reference is the handler's answer.
using TfcTVChangedEvent = TEvent<TfcCustomTreeView*, TfcTreeNode*>;
using TfcTVExpandedEvent = TfcTVChangedEvent;
using TfcToggleCheckboxEvent = TfcTVChangedEvent;
using TfcTVChangingEvent = TEvent<TfcCustomTreeView*, TfcTreeNode*, bool&>;
using TfcTVExpandingEvent = TfcTVChangingEvent;
using TfcTVCollapsingEvent = TfcTVChangingEvent;
using TfcTVEditingEvent = TfcTVChangingEvent;
using TfcTVEditedEvent = TEvent<TfcCustomTreeView*, TfcTreeNode*, std::string&>;
using TfcTVCompareEvent = TEvent<TfcCustomTreeView*, TfcTreeNode*, TfcTreeNode*, int /*data*/, int&>;
using TfcTreeMouseEvent = TEvent<TfcCustomTreeView*, TfcTreeNode*, TMouseButton, TShiftState, int, int>;
using TfcTreeMouseMoveEvent = TEvent<TfcCustomTreeView*, TfcTreeNode*, TShiftState, int, int>;
using TfcCalcNodeAttributesEvent = TEvent<TfcCustomTreeView*, TfcTreeNode*, TfcItemStates>;
using TfcTVDrawTextEvent = TEvent<TfcCustomTreeView*, TfcTreeNode*, const TRect&, TfcItemStates, bool& /*as usual*/>;
using TfcItemChangeEvent = TEvent<TfcCustomTreeView*, TfcTreeNode*, const TVariant&, TfcItemChangeKind>;

// Several nodes at a time: by their boxes, or with Ctrl, Shift and Ctrl+Space.
class TfcTVMultiSelectAttributes : public TPersistent {
  CLASS_OF(TfcTVMultiSelectAttributes, TPersistent)
 public:
  // Keeps only the reference, as the tree is still under construction when it makes this member.
  explicit TfcTVMultiSelectAttributes(TfcCustomTreeView& tree) : tree_(tree) {}

  bool Enabled() const { return enabled_; }
  void SetEnabled(bool value);
  bool AutoUnselect() const { return auto_unselect_; }  // a plain click unselects the others
  void SetAutoUnselect(bool value) { auto_unselect_ = value; }
  int MultiSelectLevel() const { return level_; }  // of the nodes that take part; -1: all do
  void SetMultiSelectLevel(int level);
  // With boxes, the selection of a node is also shown as its check, and Space works it; without
  // them, Ctrl+Space does.
  bool MultiSelectCheckbox() const { return checkbox_; }
  void SetMultiSelectCheckbox(bool value);
  void Assign(const TObject& source) override;

 private:
  // To be called after checkbox_ or level_ has its new value, since it compares the nodes with the
  // settings now in force.
  void ResetBoxes();
  TfcCustomTreeView& tree_;
  // Level 0 is the top level, so at first only nodes without a parent take part.
  int level_ = 0;
  bool enabled_ = false, auto_unselect_ = true, checkbox_ = true;
};

// A tree of texts with images, check boxes and radio buttons. In a description its nodes are Items.StreamVersion and
// Items.Data.
class TfcCustomTreeView : public TCustomTreeWindow {
  CLASS_OF(TfcCustomTreeView, TCustomTreeWindow)
 public:
  explicit TfcCustomTreeView(TComponent* owner);

  // --- Nodes --------------------------------------------------------------------------------------------------
  TfcTreeNodes& Items() { return items_; }
  // The nodes object stays the same one, so a reference from Items() remains good.
  void SetItems(const TfcTreeNodes& items) { items_.Assign(items); }
  // Makes the nodes for CreateNode. Set it to NodeClassOf of a class derived from TfcTreeNode
  // before nodes are added; those that exist already keep their class.
  TfcTreeNode* (*NodeClass)(TfcTreeNodes&) = NodeClassOf<TfcTreeNode>;
  template <class T>
  static TfcTreeNode* NodeClassOf(TfcTreeNodes& owner) {
    // T needs a constructor that takes the TfcTreeNodes.
    return new T(owner);
  }

  // Null when nothing is selected.
  TfcTreeNode* Selected() const { return TfcTreeNode::Of(SelectedItem()); }
  void SetSelected(TfcTreeNode* node) { SelectItem(node); }
  TfcTreeNode* TopItem() const { return TfcTreeNode::Of(TopRowItem()); }
  void SetTopItem(TfcTreeNode* node) { ScrollToTop(node); }
  TfcTreeNode* DropTarget() const { return TfcTreeNode::Of(DropItem()); }
  void SetDropTarget(TfcTreeNode* node) { SetDropItem(node); }
  TfcTreeNode* GetNodeAt(int x, int y) const { return TfcTreeNode::Of(ItemAt({x, y})); }  // anywhere in its row
  // Answers what lies at a point in client coordinates, possibly several parts at once; a caller
  // tests for the one it wants with Has.
  THitTests GetHitTestInfoAt(int x, int y) const;
  void FullExpand();

  TfcSortType SortType() const { return sort_type_; }  // sorts now, and when a node's text or data is changed
  void SetSortType(TfcSortType type);
  void AlphaSort();  // all levels, by Compare
  // Without a compare it falls back on Compare, which gets data too. The sort type is left as it
  // is.
  void CustomSort(const TfcSortProc& compare, int data) { SortChildren(nullptr, compare, data); }  // the top level

  bool StreamExpandedNode() const { return stream_expanded_; }  // reading expands what was expanded
  void SetStreamExpandedNode(bool value) { stream_expanded_ = value; }
  int StreamVersion() const { return stream_version_; }  // of what is read next; 0 at first
  void SetStreamVersion(int version) { stream_version_ = version; }

  // --- Several nodes at a time ----------------------------------------------------------------------------------
  TfcTVMultiSelectAttributes& MultiSelectAttributes() { return multi_; }
  // The list itself, not a copy: selecting, unselecting or deleting a node changes it. Copy it
  // before a loop that does any of these.
  const std::vector<TfcTreeNode*>& MultiSelectList() const { return multi_selected_; }  // in the order of selecting
  // A node given as keep is selected as well, if its level takes part, even if it was not before.
  void UnselectAll(TfcTreeNode* keep = nullptr);
  bool LevelAllowed(int level) const { return multi_.MultiSelectLevel() == -1 || multi_.MultiSelectLevel() == level; }

  // --- Looks and behaviour ----------------------------------------------------------------------------------------
  static constexpr TfcTreeViewOptions DefaultOptions{tvoExpandOnDblClk, tvoHideSelection, tvoShowButtons,
                                                     tvoShowLines,      tvoShowRoot,      tvoToolTips};
  TfcTreeViewOptions Options() const { return options_; }
  // Replaces the whole set; to add one option, start from Options().
  void SetOptions(TfcTreeViewOptions options) { options_ = options, ApplyOptions(); }
  bool AutoExpand() const { return auto_expand_; }  // what the user selects opens, what she leaves closes
  void SetAutoExpand(bool value) { auto_expand_ = value, ApplyOptions(); }
  // Concerns the user only: clicks on boxes, Space and the editing of labels. The methods of the
  // tree and its nodes are not held back by the checks made for it here.
  bool ReadOnly() const { return read_only_; }  // the user changes neither boxes nor texts
  void SetReadOnly(bool value) { read_only_ = value, ApplyOptions(); }
  bool RightClickSelects() const { return right_click_selects_; }
  void SetRightClickSelects(bool value) { right_click_selects_ = value; }
  // Kept as the interval of the timer and nowhere else; 0 means that OnChange comes at once,
  // without the timer.
  int ChangeDelay() const { return change_timer_.Interval(); }  // milliseconds of rest before OnChange
  void SetChangeDelay(int milliseconds) { change_timer_.SetInterval(milliseconds); }
  TColor LineColor() const { return line_color_; }
  void SetLineColor(TColor color) { line_color_ = color, Invalidate(); }
  TColor InactiveFocusColor() const { return inactive_color_; }  // of the selection without the focus
  void SetInactiveFocusColor(TColor color) { inactive_color_ = color, Invalidate(); }
  TImageList* Images() const { return images_.Get(); }
  // The tree refers to the list and does not own it. It watches the list for changes and measures
  // its rows again when the list changes or goes.
  void SetImages(TImageList* images) { SetImageList(images_, images); }
  TImageList* StateImages() const { return state_images_.Get(); }  // from 1; a list of one is emptied
  void SetStateImages(TImageList* images) { SetImageList(state_images_, images); }
  bool DisableThemes() const { return disable_themes_; }  // these two are stored only
  void SetDisableThemes(bool value) { disable_themes_ = value; }
  bool UsePaintBuffering() const { return paint_buffering_; }
  void SetUsePaintBuffering(bool value) { paint_buffering_ = value; }

  // Needs all three: multiple selection enabled, boxes wanted and the node's level taking part.
  bool ShowsMultiSelectBox(const TfcTreeNode* node) const;
  // A box of the node's own counts at any level, whether or not multiple selection is enabled.
  bool ShowsCheckBox(const TfcTreeNode* node) const { return node->CheckKind() != ckNone || ShowsMultiSelectBox(node); }
  bool ShowsStateImage(const TfcTreeNode* node) const;
  // False without an image list, and for nodes whose index says that they leave no room for an
  // image.
  bool HasImage(const TfcTreeNode* node) const { return images_ && node->ImageIndex() != TfcTreeNode::NoImageRoom; }
  // The node must not be null. Any ExtraText counts as a link here; what can be opened is decided
  // only at the click.
  bool IsLink(const TfcTreeNode* node) const { return options_.Has(tvoAutoURL) && !node->ExtraText.empty(); }
  void InvalidateNode(TfcTreeNode* node) { InvalidateItem(node); }
  void InvalidateAll() { Invalidate(); }
  TfcCanvas& Canvas() const;  // for OnCalcNodeAttributes and OnDrawText; raises EInvalidOperation at other times
  // May be called when no hint is up. The tree calls it before an edit, before a 3D button is
  // tracked and when the hinted node is deleted.
  virtual void HideNodeHint();

  // --- Events -------------------------------------------------------------------------------------------------
  TfcTVChangingEvent OnChanging, OnExpanding, OnCollapsing, OnEditing;
  // Told afterwards, except for OnDeletion, whose node can still be read. OnChange may come later
  // than the selection, by ChangeDelay.
  TfcTVChangedEvent OnChange, OnExpanded, OnCollapsed, OnDeletion, OnToggleCheckbox;
  TfcTVChangedEvent OnGetImageIndex, OnGetSelectedIndex;  // before the image is painted
  TfcTVEditedEvent OnEdited;
  // Once assigned, it decides every sort that goes through Compare, by text as well. fcstData does
  // nothing without it.
  TfcTVCompareEvent OnCompare;
  // OnDblClick follows the OnMouseDown of the same press. Neither comes if the tree does not have
  // the focus after the press.
  TfcTreeMouseEvent OnMouseDown, OnMouseUp, OnDblClick;
  TfcTreeMouseMoveEvent OnMouseMove;
  TfcCalcNodeAttributesEvent OnCalcNodeAttributes;  // may change font and brush of Canvas()
  TfcTVDrawTextEvent OnDrawText;
  TfcItemChangeEvent OnItemChange;  // not published

  TCursor CursorAt(TPoint point) const override;
  // Takes Items.StreamVersion and Items.Data, in that order, as WriteUnpublished gives them; other
  // names go to the inherited method.
  bool ReadUnpublished(std::string_view name, const TValue& value) override;
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;
  void Loaded() override;
  void BeforeDestruction() override;
  void Notification(TComponent* component, TOperation operation) override;

 protected:
  // --- To override: each calls its event ----------------------------------------------------------------------
  virtual TfcTreeNode* CreateNode() { return NodeClass(items_); }
  virtual bool CanChange(TfcTreeNode* node) { return Ask(OnChanging, node); }
  virtual void Change(TfcTreeNode* node) { OnChange(this, node); }
  // The order matters: OnExpanding is asked first, and an edit is ended only if the handler
  // agrees. If an edit was ended, the answer is no.
  virtual bool CanExpand(TfcTreeNode* node) { return Ask(OnExpanding, node) && !EndsEditBelow(node); }
  virtual void Expand(TfcTreeNode* node) { OnExpanded(this, node); }
  virtual bool CanCollapse(TfcTreeNode* node) { return Ask(OnCollapsing, node) && !EndsEditBelow(node); }
  virtual void Collapse(TfcTreeNode* node) { OnCollapsed(this, node); }
  virtual bool CanEdit(TfcTreeNode* node) { return Ask(OnEditing, node); }
  virtual void Edit(TfcTreeNode* node, std::string text);
  // An override has to call this one, or OnDeletion does not come and what Data stands for is not
  // freed.
  virtual void Delete(TfcTreeNode* node);
  virtual void DoToggleCheckbox(TfcTreeNode* node) { OnToggleCheckbox(this, node); }
  virtual int Compare(TfcTreeNode* first, TfcTreeNode* second, int data);
  // With redraw false the caller sees to the repaint. An override that skips this one leaves the
  // list, the flag and the box as they were.
  virtual void SetNodeMultiSelected(TfcTreeNode* node, bool value, bool redraw);
  virtual bool QueryFlag() const { return false; }  // for descendants: the tree itself never asks
  virtual void TrackExpandButton(int x, int y);     // from the press to the release

  // --- To override: painting (tree_painting.cpp); `rect` is the text's ------------------------------------------
  virtual void PaintBegin();
  virtual void PaintEnd() {}
  virtual void BeforeDrawItem(TfcTreeNode*, const TRect&, TfcItemStates) {}
  virtual void DrawItem(TfcTreeNode* node, const TRect& rect, TfcItemStates state);
  virtual void AfterDrawItem(TfcTreeNode*) {}
  virtual void GetImageIndex(TfcTreeNode* node) { OnGetImageIndex(this, node); }
  virtual void GetSelectedIndex(TfcTreeNode* node) { OnGetSelectedIndex(this, node); }
  virtual void DoCalcNodeAttributes(TfcTreeNode* node, TfcItemStates state) { OnCalcNodeAttributes(this, node, state); }
  virtual void DoDrawText(TfcTreeNode* node, const TRect& rect, TfcItemStates state, bool& default_drawing) {
    OnDrawText(this, node, rect, state, default_drawing);
  }
  virtual std::string GetDisplayText(TfcTreeNode* node) { return node->Text(); }
  // PressNode asks this to see where a click counts, but ApplyOptions reads the option itself, so
  // an override does not change the style of the window.
  virtual bool IsRowSelect() const { return options_.Has(tvoRowSelect); }
  // The two rectangles are intersected, so a row that shows only in part is in view.
  virtual bool IsNodeInView(const TfcTreeNode* node) const { return !(RowRect(node) * ClientRect()).Empty(); }
  // Has to return a new window each time, because HideNodeHint frees the one it gets.
  virtual THintWindow* CreateNodeHintWindow(TfcTreeNode* node);

  void Paint(TCanvas& canvas) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void KeyDown(int& key, TShiftState shift) override;

 private:
  friend class TfcTreeNode;
  friend class TfcTreeNodes;

  const std::string& ItemText(const TTreeItem* item) const override { return TfcTreeNode::Of(item)->Text(); }
  int StateIconWidth(const TTreeItem* item) const override;
  int IconWidth(const TTreeItem* item) const override;
  int IconHeight() const override;
  TCheckMark ItemCheckMark(const TTreeItem* item) const override;
  void PaintItem(TCanvas& canvas, TTreeItem* item) override;
  void PaintDragPicture(TCanvas& canvas, TTreeItem* item) override;
  // From here on the window's questions and reports are passed to the virtual methods above, so a
  // descendant overrides those and not these.
  bool ItemChanging(TTreeItem* item) override { return CanChange(TfcTreeNode::Of(item)); }
  void ItemChanged(TTreeItem* item) override;
  bool ItemExpanding(TTreeItem* item, bool expand) override;
  void ItemExpanded(TTreeItem* item, bool expand) override;
  void ItemDeleted(TTreeItem* item) override;
  // The hint goes first, since it lies over the label that is about to be edited.
  bool ItemEditing(TTreeItem* item) override { return HideNodeHint(), CanEdit(TfcTreeNode::Of(item)); }
  void ItemEdited(TTreeItem* item, std::string text) override { Edit(TfcTreeNode::Of(item), std::move(text)); }

  bool Ask(const TfcTVChangingEvent& event, TfcTreeNode* node);
  bool EndsEditBelow(TfcTreeNode* node);
  void ApplyOptions();
  void SetImageList(TRef<TImageList>& place, TImageList* list);
  bool SortsByText() const { return sort_type_ == fcstText || sort_type_ == fcstBoth; }
  // Data has no order of its own, so it takes a handler to compare it.
  bool SortsByData() const { return (sort_type_ == fcstData || sort_type_ == fcstBoth) && OnCompare; }
  void SortChildren(TfcTreeNode* parent, const TfcSortProc& compare, int data);
  // Stops only the timer. changed_ keeps its node, which the next ItemChanged overwrites before
  // the timer runs again.
  void CancelPendingChange() { change_timer_.SetEnabled(false); }
  // For nodes that are in multi_selected_ only; it does not look whether they are.
  void Unlist(TfcTreeNode* node);

  void ToggleBox(TfcTreeNode* node);
  // was_selected tells whether the node was selected before this press, which by now may have
  // selected it.
  void PressNode(TfcTreeNode* node, THitTests hits, TShiftState shift, bool was_selected);
  void MultiSelectByMouse(TfcTreeNode* node, TShiftState shift);
  // Both nodes must have the same parent; their order does not matter.
  void SelectRange(TfcTreeNode* from, TfcTreeNode* to);
  bool OverTrackedButton(int x, int y) const;
  void ReleaseExpandButton(int x, int y);
  TfcTreeNode* LinkAt(TPoint point) const;
  void ShowNodeHint(TfcTreeNode* node);
  void HintTick(TObject*);

  // Without state images the boxes take 16 pixels.
  int StateWidth() const { return state_images_ ? state_images_->Width() : 16; }
  TRect ButtonArea(const TfcTreeNode* node, const TRect& text) const;
  bool ShowsAsSelected(const TfcTreeNode* node) const;
  void SetNodeColors(TfcTreeNode* node, TfcItemStates state);
  TRect BackgroundRect(const TfcTreeNode* node, const TRect& text) const;
  void DrawLines(const TfcTreeNode* node, const TRect& area);
  void DrawExpandButton(const TfcTreeNode* node, const TRect& area);
  void DrawImages(const TfcTreeNode* node, const TRect& area);
  void DrawBox(const TfcTreeNode* node, const TRect& area);

  // Both members get the tree before it is complete, so their constructors may keep the reference
  // but not use what is declared further down.
  TfcTreeNodes items_{*this};
  TfcTVMultiSelectAttributes multi_{*this};
  // Plain pointers in the order of selecting. A node is in here exactly when its own
  // multi_selected_ is true, and ItemDeleted takes it out before it goes.
  std::vector<TfcTreeNode*> multi_selected_;
  // In this order: where a Shift range starts, the node that waits for OnChange, the one whose 3D
  // button is pressed, and the one whose hint was shown last.
  TfcNodeRef anchor_, changed_, tracked_, hinted_;
  TRef<TImageList> images_, state_images_;
  TRef<THintWindow> hint_window_;
  // Components owned by the tree, which frees them, so there is no delete for them.
  TTimer &change_timer_, &hint_timer_;
  TfcCanvas* canvas_ = nullptr;
  TfcTreeViewOptions options_ = DefaultOptions;
  TfcSortType sort_type_ = fcstNone;
  TColor line_color_ = clBtnShadow, inactive_color_ = clBtnFace;
  // Ticks since the hint came up, set back to 0 by HideNodeHint.
  int stream_version_ = 0, hint_ticks_ = 0;
  bool auto_expand_ = false, read_only_ = false, right_click_selects_ = false, stream_expanded_ = false;
  // tracked_down_ is true while the mouse is over the button it pressed; sliding off and back
  // changes it, and the release acts only if it is true.
  bool disable_themes_ = false, paint_buffering_ = false, tracked_down_ = false;
};

// The tree for forms: it adds no behaviour and only publishes properties and events. Derive from
// TfcCustomTreeView instead to publish a different choice.
class TfcTreeView : public TfcCustomTreeView {
  CLASS_OF(TfcTreeView, TfcCustomTreeView)
 public:
  using TfcCustomTreeView::TfcCustomTreeView;
};
