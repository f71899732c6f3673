#pragma once

#include "controls/edit/check_box.h"
#include "controls/grid/cell_expander.h"
#include "platform/ui/message.h"

class TwwDBGrid;
class TwwExpandButton;
using TwwCheckVisibleButton = TEvent<TwwExpandButton*, TDataSet*, bool& /*show*/>;

// How many pixels the detail stands off its usual place.
class TwwExpandGridIndents : public TPersistent {
  CLASS_OF(TwwExpandGridIndents, TPersistent)
 public:
  void Assign(const TObject& source) override;

  int X() const { return x_; }
  void SetX(int pixels) { x_ = pixels; }
  int Y() const { return y_; }
  void SetY(int pixels) { y_ = pixels; }

 private:
  int x_ = 0, y_ = 0;
};

// The plus in a grid's column that opens a detail below the record: as a rule another grid, which may have such buttons
// of its own. Checked means open. It never changes its field.
//
//   button->SetGrid(results);
//   shows->ControlType().Add("Date;CustomEdit;" + button->Name());
//
// Ctrl+Right opens it and Ctrl+Left closes it; so does the grid when it goes to another cell, scrolls or is resized.
class TwwExpandButton : public TwwDBCustomCheckBox, public TwwCellExpander {
  CLASS_OF(TwwExpandButton, TwwDBCustomCheckBox)
 public:
  explicit TwwExpandButton(TComponent* owner);

  static constexpr auto DropDownMessage = static_cast<TMessage::TKind>(TMessage::User + 8);  // opens it

  TWinControl* Grid() const { return detail_.Get(); }  // hidden until it is needed
  void SetGrid(TWinControl* detail);
  TwwExpandGridIndents& GridIndents() { return grid_indents_; }
  // A grid opens no higher than its records need. One that gets new ones there goes without it: it does not grow.
  bool AutoShrink() const { return auto_shrink_; }
  void SetAutoShrink(bool value) { auto_shrink_ = value; }
  bool AutoHideExpand() const { return auto_hide_; }  // no plus where the field is null or "0"
  void SetAutoHideExpand(bool value) { SetLook(auto_hide_, value); }
  TAlignment ButtonAlignment() const { return button_alignment_; }
  void SetButtonAlignment(TAlignment alignment) { SetLook(button_alignment_, alignment); }
  TLeftRight TextAlignment() const { return text_alignment_; }
  void SetTextAlignment(TLeftRight alignment) { SetLook(text_alignment_, alignment); }

  // Stored only: the button has one look.
  bool ShowAsButton() const { return show_as_button_; }
  void SetShowAsButton(bool value) { show_as_button_ = value; }

  void Toggle() override;
  void Click() override;  // follows every change of the state
  TCheckBoxState GetDisplayState() const override;
  void WndProc(TMessage& message) override;
  void Notification(TComponent* component, TOperation operation) override;
  void BeforeDestruction() override;

  TWinControl* OpenDetail() const override;
  void SetExpanded(bool expanded) override;
  bool Toggling() const override { return toggling_ || clicking_; }

  TNotifyEvent OnBeforeExpand, OnAfterExpand, OnBeforeCollapse, OnAfterCollapse;
  TwwCheckVisibleButton OnCheckVisibleButton;  // for each record that is painted

 protected:
  virtual void DoBeforeExpand() { OnBeforeExpand(this); }
  virtual void DoAfterExpand() { OnAfterExpand(this); }
  virtual void DoBeforeCollapse() { OnBeforeCollapse(this); }
  virtual void DoAfterCollapse() { OnAfterCollapse(this); }

  void DataChange() override;
  std::string GetDisplayCaption() const override;
  int GetExtraIndent() const override { return 2; }
  bool IsCheckHidden() const override;
  TImageList* GetImages() const override { return Images() ? Images() : signs_; }
  TAlignment GetAlignment() const override;
  TRect GetTextRect() const override;
  TTextFlags GetTextFormat() const override { return {tfSingleLine, tfNoPrefix}; }
  bool ShouldFillBackground() const override;

 private:
  TwwDBGrid* Host() const;  // the grid that it stands in
  bool DetailHasButtons() const;
  void Expand(TwwDBGrid& host);
  void ShowDetail(TwwDBGrid& host);
  void GrowOuterRow(TwwDBGrid& host);
  int MakeRoom(TwwDBGrid& host);
  void Collapse(TwwDBGrid& host);

  TRef<TWinControl> detail_;
  TImageList* signs_;
  TwwExpandGridIndents grid_indents_;
  TAlignment button_alignment_ = taLeftJustify;
  TLeftRight text_alignment_ = taLeftJustify;
  int full_height_ = 0;                         // of the detail, before it first shrank
  int expanded_row_ = -1;                       // that has grown
  int host_height_ = 0, outer_row_height_ = 0;  // to go back to, when the host is a detail itself
  bool auto_shrink_ = true, auto_hide_ = false, show_as_button_ = false, toggling_ = false, clicking_ = false;
};

inline void SetExpandState(TwwExpandButton& button, bool expanded) { button.SetExpanded(expanded); }
