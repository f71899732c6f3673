#pragma once

#include "controls/themed/base/wide_text.h"
#include "controls/themed/controls/action_link.h"
#include "platform/ui/owner_drawn_item.h"

class TElMenuItem;
class TElMenuLooks;
using TMenuChangeEvent = TEvent<TObject*, TElMenuItem*, bool>;  // the item, null for a root; its entries are new

// Also knows "OnClick", which is linked while the item has none or the same as the action's OnExecute.
class TMenuActionLink : public TElActionLink {
 public:
  explicit TMenuActionLink(TElMenuItem& client);

  bool IsLinked(std::string_view property) const override;
  bool IsOnExecuteLinked() const { return IsLinked("OnClick"); }
  void SetOnExecute(const TNotifyEvent& handler);

 private:
  TElMenuItem& item_;
};

// An entry of a TElMainMenu or TElPopupMenu: wide caption and hint, pictures of its own for the entries below it, and
// groups. Errors are EMenuError.
class TElMenuItem : public TMenuItem, public TOwnerDrawnItem {
  CLASS_OF(TElMenuItem, TMenuItem)
 public:
  explicit TElMenuItem(TComponent* owner);

  TElFString Caption() const;
  void SetCaption(const TElFString& caption);
  TElFString Hint() const;
  void SetHint(const TElFString& hint);
  int HelpContext() const override { return help_context_; }
  void SetHelpContext(int context) { help_context_ = context; }
  int Command() const { return command_; }  // a number that no other item has

  // The item shows what the action has, in place of its own; only in a description do its own settings stay.
  void SetAction(TAction* action);
  TMenuActionLink& ActionLink() { return link_; }

  // For the entries below it, in place of the menu's lists. The second has their masks, white being solid.
  TImageList* SubMenuImages() const { return images_.Get(); }
  void SetSubMenuImages(TImageList* images) { SetList(images_, images); }
  TImageList* AlphaForSubMenuImages() const { return masks_.Get(); }
  void SetAlphaForSubMenuImages(TImageList* masks) { SetList(masks_, masks); }

  // --- The tree ---
  // Groups, 0 to 255, never fall from one entry to the next. An inserted item takes the group before it when that is
  // higher, and lifts the lower ones behind it. So does setting a group, but one that is too low raises.
  void SetGroupIndex(int group);
  void Insert(int index, TMenuItem* item) override;
  void Add(TMenuItem* item) { inherited::Add(item); }
  TElMenuItem* Add(const TElFString& caption, TNotifyEvent on_click = {});  // creates it, owned by this item
  TElMenuItem* Item(int index) const { return dynamic_cast<TElMenuItem*>((*this)[index]); }
  int MenuIndex() const { return Parent() ? Parent()->IndexOf(this) : -1; }
  void SetMenuIndex(int index);  // as near as there is one

  // Shows the entries of another item among its own, by groups; a group that both have is the other's. Null ends that.
  void MergeWith(TElMenuItem* other);
  std::vector<TMenuItem*> MergedItems() const;  // the hidden ones too
  std::vector<TMenuItem*> ShownItems() const override;

  TMenuChangeEvent OnChange;  // of the item or of one below it
  void MenuChanged(bool rebuild) override;
  void Click() override;

  // --- How it looks (menu_drawing.cpp). DrawItem finds the colours of its state in the canvas. ---
  void MeasureItem(TCanvas& canvas, int& width, int& height) override;
  void DrawItem(TCanvas& canvas, const TRect& rect, bool selected) override;
  void DoDrawText(TCanvas& canvas, TElFString caption, unsigned flags, bool selected, TRect& rect);
  TElMenuLooks* Looks() const;  // of the menu that shows it; null outside one of the suite's
  bool IsBarItem() const;

  TSize MeasureEntry(TCanvas& canvas) override;
  void DrawEntry(TCanvas& canvas, const TRect& rect, TEntryState state) override;
  std::string StatusHint() const override { return inherited::Hint(); }
  TMenuLetter FindLetter(char letter, std::span<TMenuItem* const> entries, int selected) const override;
  bool RunsRightToLeft() const override;
  bool IsChosenWith(TMouseButton button) const override;
  TColor BarColor() const override;

  void Loaded() override;
  bool Stores(std::string_view property) const override;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;  // ShortCutText="Ctrl+S"
  void BeforeDestruction() override;  // what fails on the way is shown in a message box

 protected:
  bool AssignTo(TObject& target) const override;  // an action

 private:
  void ActionChange(TAction& action);
  void CheckGroups(int position, int group);
  void SetList(TRef<TImageList>& list, TImageList* value);
  TElMenuItem* Above() const;  // its parent, or the item that it is merged into
  bool IsWithin(const TMenuItem* item) const;

  TMenuActionLink link_{*this};
  TElFString caption_;
  TRef<TImageList> images_, masks_;
  TRef<TElMenuItem> merged_, merged_with_;
  int command_, help_context_ = 0;
  bool was_enabled_ = true;  // at the last change
};
