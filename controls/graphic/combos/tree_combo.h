#pragma once

#include "controls/graphic/combos/combo_base.h"
#include "controls/graphic/tree/tree_view.h"
#include "platform/widgets/panels.h"

class TfcCustomTreeCombo;

class TfcTreeComboTreeNode : public TfcTreeNode {
  CLASS_OF(TfcTreeComboTreeNode, TfcTreeNode)
 public:
  explicit TfcTreeComboTreeNode(TfcTreeNodes& owner) : TfcTreeNode(owner) { SetSelectedIndex(NoImage); }
  bool Selectable() const { return selectable_; }  // otherwise keys and mouse pass over it
  void SetSelectable(bool value) { selectable_ = value; }

 private:
  bool selectable_ = true;
};

// The window that drops down.
class TfcPopupPanel : public TPanel {
  CLASS_OF(TfcPopupPanel, TPanel)
 public:
  explicit TfcPopupPanel(TComponent* owner);
};

// The tree in it. It never has the focus: its selection follows the mouse, and the keys that the combo hands on.
class TfcPopupTreeView : public TfcTreeView {
  CLASS_OF(TfcPopupTreeView, TfcTreeView)
 public:
  static constexpr TfcTreeViewOptions DefaultPopupOptions = DefaultOptions - TfcTreeViewOptions{tvoExpandOnDblClk};
  explicit TfcPopupTreeView(TfcCustomTreeCombo& combo);  // which owns it
  TfcCustomTreeCombo& Combo() const { return combo_; }

  // Selects the node that an arrow, a page key, Home or End leads to from `start`, or the next one that can be
  // selected. False: there is none. While the list is closed the arrows also go into collapsed nodes.
  bool Navigate(TfcTreeNode* start, int key);
  TfcTreeNode* PageNode(TfcTreeNode* node, bool down) const;

  // While the left button is held above or below the list, the selection runs that way.
  virtual void StartAutoScroll() { scroll_timer_.SetEnabled(true); }
  virtual void StopAutoScroll() { scroll_timer_.SetEnabled(false); }

  bool TrackSelection = false;  // what gets selected becomes the combo's text

 protected:
  void Change(TfcTreeNode* node) override;
  void Collapse(TfcTreeNode* node) override;
  void DoCalcNodeAttributes(TfcTreeNode* node, TfcItemStates state) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  friend class TfcCustomTreeCombo;
  void ForgetMouse();
  TPoint Mouse() const { return ScreenToClient(CursorPos()); }  // also in a drag that began in the combo's window
  TfcTreeNode* Step(TfcTreeNode* node, int key);
  void AutoScroll(TObject*);

  TfcCustomTreeCombo& combo_;
  TTimer& scroll_timer_;
  std::optional<TPoint> last_mouse_;
  bool release_accepts_ = true, pressed_ = false;
};

enum TfcTreeValueSource { tvsText, tvsExtraText, tvsExtraText2 };

// A combo whose list is a tree. Fill TreeView().Items(). Typing goes to the next node that begins so.
class TfcCustomTreeCombo : public TfcCustomCombo {
  CLASS_OF(TfcCustomTreeCombo, TfcCustomCombo)
 public:
  explicit TfcCustomTreeCombo(TComponent* owner) : TfcCustomTreeCombo(owner, PopupTreeOf<TfcPopupTreeView>) {}

  TfcPopupTreeView& TreeView() const { return tree_; }
  TfcPopupPanel& PopupPanel() const { return panel_; }
  TfcTreeNode* ChosenNode() const { return chosen_.Get(); }  // by the user, or by the field's value
  virtual void SetChosenNode(TfcTreeNode* node) { chosen_ = node; }
  virtual void SelectNodeByText(const std::string& text);  // in the tree; none when no node has it
  virtual bool IsNodeSelectable(TfcTreeNode* node);

  bool ExpandAllOnDropDown = true;
  bool LeavesOnly = false;                   // nodes with children cannot be chosen
  TfcTreeValueSource ValueSource = tvsText;  // which text of the chosen node the field holds

  TEvent<TObject*, TfcTreeNode*, bool&> OnCanSelectNode;
  TNotifyEvent OnSelectionChange;  // by the user, also while the list is closed

  void DropDown() override;
  void PaintGridCell(TCanvas& canvas, const TRect& rect, bool highlight) override;
  std::string WhyMisfit() const override;  // no node has the text, and the field holds another one
  void Loaded() override;

 protected:
  // A descendant with a tree of its own class names it here.
  using TCreatePopupTree = TfcPopupTreeView* (*)(TfcCustomTreeCombo&);
  template <class T>
  static TfcPopupTreeView* PopupTreeOf(TfcCustomTreeCombo& combo) {
    return new T(combo);
  }
  TfcCustomTreeCombo(TComponent* owner, TCreatePopupTree create_popup_tree);

  virtual TfcTreeNode* GetFirstSearchNode() { return tree_.Items().GetFirstNode(); }  // where typing begins again
  virtual void ItemChanged(TfcCustomTreeView* tree, TfcTreeNode* node, const TVariant& value, TfcItemChangeKind kind);
  virtual void BeginSelectionChange();
  virtual void DoSelectionChange();
  virtual int ImageIndexOf(const std::string& text);  // -1: none

  TWinControl& GetDropDownControl() override { return tree_; }
  TWinControl& GetDropDownContainer() override { return panel_; }
  int GetItemCount() override { return tree_.Items().Count(); }
  TSize GetItemSize() override;
  bool EndChoice(bool accept) override;
  int GetLeftIndent() override;
  void PaintText(TCanvas& canvas, const TRect& rect, bool highlight, bool grid_cell, const std::string& text) override;
  void DataChange() override;
  void UpdateData() override;
  void Change() override;
  void FontChanged() override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  const std::string& ValueOf(const TfcTreeNode& node) const;
  TfcTreeNode* NodeOfValue(const std::string& value) const;
  std::string TextOfValue(const std::string& value) const;
  void TakeChoice(const TfcNodeRef& node, const std::string& typed);
  void DropChoice();
  void EraseKey(int key);
  bool MoveKey(int key, TShiftState shift);
  TfcTreeNode* Search(const std::string& start_of_text);
  bool TypeAhead(char key);

  TfcPopupPanel& panel_;
  TfcPopupTreeView& tree_;
  TfcNodeRef chosen_, drop_down_node_;  // the second, and its text: what Escape goes back to
  std::string drop_down_text_;
};
