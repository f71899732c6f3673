#pragma once

#include "platform/core/stream.h"
#include "platform/widgets/tree_window.h"

class TfcCustomTreeView;
class TfcTreeNode;
class TfcTreeNodes;

struct ETreeViewError : Exception {
  using Exception::Exception;
};

enum TfcNodeCheckKind { ckNone, ckCheckBox, ckRadioButton };

// Where a node goes: last or first among the brothers of another, last or first below it, before or behind it.
enum TfcNodeAttachMode { tnaAdd, tnaAddFirst, tnaAddChild, tnaAddChildFirst, tnaInsert, tnaInsertAfter };

using TfcNodeRef = TItemRef<TfcTreeNode>;                                      // hold one across a handler
using TfcSortProc = std::function<int(TfcTreeNode*, TfcTreeNode*, int data)>;  // below, at or above 0

// One line of a tree view. Made by TfcTreeNodes, of the tree's NodeClass; ends with Delete or with the tree.
class TfcTreeNode : public TTreeItem {
  CLASS_OF(TfcTreeNode, TPersistent)
 public:
  explicit TfcTreeNode(TfcTreeNodes& owner) : owner_(owner) {}

  TfcTreeNodes& Owner() const { return owner_; }
  TfcCustomTreeView& TreeView() const;
  virtual std::string GetTreeText() const;  // the control's own Text

  // --- What it holds ------------------------------------------------------------------------------------------
  const std::string& Text() const { return text_; }
  void SetText(const std::string& text);  // a tree that is sorted by text sorts it in
  int Data() const { return data_; }      // the caller's
  void SetData(int data);
  std::string ExtraText, ExtraText2;  // the first is the link of tvoAutoURL; a tree combo can store either

  static constexpr int NoImage = -1, NoImageRoom = -2;
  int ImageIndex() const { return image_; }
  void SetImageIndex(int index);
  int SelectedIndex() const { return selected_image_; }  // outside the list: ImageIndex
  void SetSelectedIndex(int index);
  int OverlayIndex() const { return overlay_; }
  void SetOverlayIndex(int index);
  int StateIndex() const { return state_image_; }  // -1 or from 1; 1 keeps the room for a box
  void SetStateIndex(int index);

  TfcNodeCheckKind CheckKind() const { return check_kind_; }
  void SetCheckKind(TfcNodeCheckKind kind);
  bool Checked() const { return checked_; }
  void SetChecked(bool value);  // a radio button unchecks all its brothers
  bool Grayed() const { return grayed_; }
  void SetGrayed(bool value);  // a radio button takes its brothers along
  bool MultiSelected() const { return multi_selected_; }
  void SetMultiSelected(bool value);

  void Assign(const TObject& source) override;  // without the children

  // --- Its place; null where there is no such node --------------------------------------------------------------
  TfcTreeNode* Parent() const { return Of(ParentItem()); }
  TfcTreeNode* GetNextSibling() const { return Of(NextItem()); }
  TfcTreeNode* GetPrevSibling() const { return Of(PrevItem()); }
  TfcTreeNode* GetFirstChild() const { return Of(FirstItem()); }
  TfcTreeNode* GetLastChild() const { return Of(LastItem()); }
  TfcTreeNode* GetNextChild(const TfcTreeNode* child) const { return child ? child->GetNextSibling() : nullptr; }
  TfcTreeNode* GetNext() const;  // from top to bottom, as if all were expanded
  TfcTreeNode* GetPrev() const;
  TfcTreeNode* GetNextVisible() const;
  TfcTreeNode* GetPrevVisible() const;
  int Index() const;  // among its brothers
  int AbsoluteIndex() const;
  int IndexOf(const TfcTreeNode* child) const { return child && child->Parent() == this ? child->Index() : -1; }
  bool HasAsParent(const TfcTreeNode* node) const { return !node || (node != this && Within(node)); }
  TfcTreeNode* Item(int index) const;  // raises ETreeViewError behind the last child

  // Takes its children along, and expands the new parent. Nothing happens for a place below itself.
  virtual void MoveTo(TfcTreeNode* destination, TfcNodeAttachMode mode);
  void AlphaSort() { CustomSort(nullptr, 0); }            // its children
  void CustomSort(const TfcSortProc& compare, int data);  // without one, by the tree's Compare
  void Delete();

  // --- How it shows -------------------------------------------------------------------------------------------
  void SetExpanded(bool value) { Open(value, false); }
  void Expand(bool recurse) { Open(true, recurse); }  // asks and tells the tree, then opens
  void Collapse(bool recurse) { Open(false, recurse); }
  void SetHasChildren(bool value);  // shows a button, so that OnExpanding can add them
  bool Selected() const;
  void SetSelected(bool value);
  bool Focused() const;
  void SetFocused(bool value);
  bool DropTarget() const;
  void SetDropTarget(bool value);
  bool Cut() const { return cut_; }  // its image is pale
  void SetCut(bool value);
  void MakeVisible();
  bool EditText();
  void EndEdit(bool cancel);
  TRect DisplayRect(bool text_only) const;  // empty while a parent is collapsed
  virtual void Invalidate();

  // --- In a stream, with its children (tree_stream.cpp) -----------------------------------------------------------
  static constexpr int StoredSize = 294;
  virtual int GetRecordSize() const;  // more for a class that publishes Booleans: they are stored too
  virtual void ReadData(TStream& stream);
  virtual void WriteData(TStream& stream) const;
  int StoredRecordSize() const { return stored_record_size_; }

  static TfcTreeNode* Of(TTreeItem* item) { return static_cast<TfcTreeNode*>(item); }
  static const TfcTreeNode* Of(const TTreeItem* item) { return static_cast<const TfcTreeNode*>(item); }

 private:
  friend class TfcCustomTreeView;
  void Open(bool expand, bool recurse);
  void OpenAlone(bool expand);
  void SortIn();
  void ReadFlags(TStream& stream);

  TfcTreeNodes& owner_;
  std::string text_;
  int data_ = 0, image_ = 0, selected_image_ = 0, overlay_ = -1, state_image_ = -1, stored_record_size_ = 0;
  TfcNodeCheckKind check_kind_ = ckNone;
  bool checked_ = false, grayed_ = false, multi_selected_ = false, cut_ = false;
};

// All nodes of one tree view.
class TfcTreeNodes : public TPersistent {
  CLASS_OF(TfcTreeNodes, TPersistent)
 public:
  explicit TfcTreeNodes(TfcCustomTreeView& owner) : owner_(owner) {}
  TfcCustomTreeView& Owner() const { return owner_; }

  int Count() const;
  TfcTreeNode* GetFirstNode() const;
  TfcTreeNode* GetNode(TTreeItem* item) const;         // null for one that is not in this tree
  TfcTreeNode* Item(int index) const;                  // in GetNext's order; one step for the index beside the last one
  TfcTreeNode* FindNode(std::string_view text) const;  // the first with that text, in any letter case

  // A null brother or parent means the top level. They sort nothing. A brother or parent of another tree, or one that
  // is being deleted, raises EOutOfResources.
  TfcTreeNode* Add(TfcTreeNode* sibling, const std::string& text) { return AddObject(sibling, text, 0); }
  TfcTreeNode* AddFirst(TfcTreeNode* sibling, const std::string& text) { return AddObjectFirst(sibling, text, 0); }
  TfcTreeNode* AddChild(TfcTreeNode* parent, const std::string& text) { return AddChildObject(parent, text, 0); }
  TfcTreeNode* AddObject(TfcTreeNode* sibling, const std::string& text, int data);
  TfcTreeNode* AddObjectFirst(TfcTreeNode* sibling, const std::string& text, int data);
  TfcTreeNode* AddChildObject(TfcTreeNode* parent, const std::string& text, int data);

  void Delete(TfcTreeNode* node) { node->Delete(); }
  void Clear();  // OnDeletion for each, from the last; no OnChange
  void BeginUpdate();
  void EndUpdate();
  void Assign(const TObject& source) override;  // copies of another tree's nodes; selects the first

  // The stream of tree_stream.cpp, in the tree's StreamVersion. A damaged one raises EReadError; the nodes that have
  // been read until then stay.
  void ReadData(TStream& stream);
  void WriteData(TStream& stream) const;

 private:
  friend class TfcTreeNode;
  TfcTreeNode* Insert(TfcTreeNode* relative, TfcNodeAttachMode mode, const std::string& text, int data);
  bool Cached() const;

  TfcCustomTreeView& owner_;
  mutable TfcTreeNode* cached_node_ = nullptr;  // of the last Item, good until the structure changes
  mutable int cached_index_ = 0;
  mutable std::uint64_t cached_at_ = 0;
  bool reading_ = false;
};

// Nothing is painted for the length of a block.
class TfcNodesUpdate {
 public:
  explicit TfcNodesUpdate(TfcTreeNodes& nodes);
  ~TfcNodesUpdate() { nodes_.EndUpdate(); }

 private:
  TBusy busy_;
  TfcTreeNodes& nodes_;
};
