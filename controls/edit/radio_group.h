#pragma once

#include "controls/edit/radio_button.h"
#include "controls/services/cell_control.h"
#include "controls/services/intl.h"
#include "platform/core/strings.h"
#include "platform/data/field_data_link.h"
#include "platform/widgets/panels.h"

class TwwCustomRadioGroup;

// A group box through which the parent may show.
class TwwCustomTransparentGroupBox : public TCustomGroupBox {
  CLASS_OF(TwwCustomTransparentGroupBox, TCustomGroupBox)
 public:
  using TCustomGroupBox::TCustomGroupBox;
  bool Transparent() const { return transparent_; }
  virtual void SetTransparent(bool value);
  virtual bool IsTransparent() const;  // not in a grid

  // What a transparent box has around it: a bevel, a border of Color, and a bevel.
  TBevelCut BevelOuter() const { return outer_; }
  void SetBevelOuter(TBevelCut bevel) { SetLook(outer_, bevel); }
  TBevelCut BevelInner() const { return inner_; }
  void SetBevelInner(TBevelCut bevel) { SetLook(inner_, bevel); }
  int BevelWidth() const { return bevel_width_; }
  void SetBevelWidth(int width) { SetLook(bevel_width_, width); }
  int BorderWidth() const { return border_width_; }
  void SetBorderWidth(int width) { SetLook(border_width_, width); }

 protected:
  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;

 private:
  template <class T>
  void SetLook(T& member, const T& value) {
    member = value;
    Invalidate();
  }
  TBevelCut outer_ = bvRaised, inner_ = bvNone;
  int bevel_width_ = 1, border_width_ = 0;
  bool transparent_ = false;
};

// The frame of a group's buttons: without borders, unless it is given some.
class TwwRGEditFrame : public TwwEditFrame {
  CLASS_OF(TwwRGEditFrame, TwwEditFrame)
 public:
  explicit TwwRGEditFrame(TComponent* control);
};

class TwwRGWinButtonIndents : public TwwWinButtonIndents {
  CLASS_OF(TwwRGWinButtonIndents, TwwWinButtonIndents)
 public:
  using TwwWinButtonIndents::TwwWinButtonIndents;

 protected:
  void UpdateControl(TWinControl& owner) override;
};

// One button of a group.
class TGroupButton : public TwwRadioButton {
  CLASS_OF(TGroupButton, TwwRadioButton)
 public:
  explicit TGroupButton(TwwCustomRadioGroup* group);
  int Index() const;
  TGroupButton* Neighbour(int arrow) const;  // null: the arrow leads out of the group
  void SetState(TCheckBoxState state) override;

 protected:
  bool GetShowText() const override;
  TColor GetCaptionColor() const override;
  TColor GetBackgroundColor() const override;
  int GetGlyphIndex() const override { return Index(); }
  bool GetDisplayChecked() const override;
  void Toggle() override;
  bool InToggleArea(int x, int y) const override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;
  void KeyAction(int key, TShiftState shift) override;

 private:
  TwwCustomRadioGroup& group_;
};

using TwwCreateRadioButton = TEvent<TwwCustomRadioGroup*, TwwRadioButton*>;

// Radio buttons for the lines of Items, from top to bottom in one or more columns. Tab comes to the chosen one and goes
// on behind the group. The arrows go from button to button; the blank chooses, or the arrows themselves with
// ArrowsModifySelection.
class TwwCustomRadioGroup : public TwwCustomTransparentGroupBox, public TwwCellControl {
  CLASS_OF(TwwCustomRadioGroup, TwwCustomTransparentGroupBox)
 public:
  explicit TwwCustomRadioGroup(TComponent* owner);
  ~TwwCustomRadioGroup() override;

  TStringList& Items() { return items_; }
  int ItemIndex() const { return item_index_; }  // -1: none is chosen
  void SetItemIndex(int index);
  int Columns() const { return columns_; }  // 1 to 16
  void SetColumns(int columns);
  const std::vector<TGroupButton*>& Buttons() const { return buttons_; }

  TwwEditFrame& Frame() { return frame_; }                 // of the group
  TwwRGEditFrame& ButtonFrame() { return button_frame_; }  // of every button
  TwwRGWinButtonIndents& Indents() { return indents_; }
  bool ShowBorder() const { return show_border_; }
  void SetShowBorder(bool value) { Set(show_border_, value); }
  bool ShowGroupCaption() const { return show_caption_; }
  void SetShowGroupCaption(bool value) { Set(show_caption_, value); }
  bool ShowFocusRect() const { return show_focus_rect_; }
  void SetShowFocusRect(bool value) { Set(show_focus_rect_, value); }
  bool TransparentActiveItem() const { return transparent_active_; }
  void SetTransparentActiveItem(bool value) { Set(transparent_active_, value); }
  TImageList* Images() const { return images_; }
  void SetImages(TImageList* images);
  TImageList* GlyphImages() const { return glyph_images_; }  // one for each button
  void SetGlyphImages(TImageList* images);
  bool ShowText() const { return show_text_; }
  void SetShowText(bool value) { Set(show_text_, value); }
  bool WordWrap() const { return word_wrap_; }
  void SetWordWrap(bool value) { Set(word_wrap_, value); }
  TLeftRight Alignment() const { return alignment_; }
  void SetAlignment(TLeftRight alignment) { Set(alignment_, alignment); }
  bool NoSpacing() const { return no_spacing_; }  // the buttons fill the group
  void SetNoSpacing(bool value) { Set(no_spacing_, value); }
  bool ArrowsModifySelection() const { return arrows_choose_; }
  void SetArrowsModifySelection(bool value) { arrows_choose_ = value; }
  TwwController* Controller() const { return frame_.Controller(); }
  void SetController(TwwController* controller) { frame_.SetController(controller); }
  bool DisableThemes() const { return disable_themes_; }  // stored only
  void SetDisableThemes(bool value) { disable_themes_ = value; }

  TwwCreateRadioButton OnCreateRadioButton;  // whenever a button is placed

  virtual bool CanModify() { return true; }          // asked before every choice by the user
  virtual void FlipChildren(bool /*all_levels*/) {}  // for another reading direction: the buttons have turned already
  bool IsTransparent() const override;
  void SetTransparent(bool value) override;

  void SetFocus() override;  // goes to the chosen button
  void SetParent(TWinControl* parent) override;
  void SetEnabled(bool enabled) override;
  void Loaded() override;
  bool Stores(std::string_view property) const override;
  void Notification(TComponent* component, TOperation operation) override;
  bool ShowsInEveryRow() const override { return true; }
  bool KeepsKey(int key, TShiftState shift) const override;  // arrows between buttons

 protected:
  virtual bool IsItemIndexStored() const { return true; }
  virtual void DoCreateRadioButton(TwwRadioButton* button) { OnCreateRadioButton(this, button); }
  bool HasBorder() const;
  virtual TField* GetField() const { return nullptr; }
  virtual bool ShowsChecked(const TGroupButton& button) const { return button.Checked(); }  // while it paints a copy
  virtual bool TakesKey(int, TShiftState) const { return false; }  // that is otherwise the dialog's
  virtual void ItemsUpdated() {}

  void FocusGained() override;
  void Enter() override;
  void Exit() override;
  void Resize() override;
  void FontChanged() override;
  void BiDiModeChanged() override;
  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;
  void AlignControls(TControl*, TRect&) override {}  // the buttons have their places
  bool DialogChar(char character) override;

 private:
  friend class TGroupButton;
  friend class TwwRGWinButtonIndents;
  template <class T>
  void Set(T& member, const T& value) {
    member = value;
    ArrangeButtons();
    Invalidate();
  }
  void ItemsChange(TObject*);
  void UpdateButtons();
  void ArrangeButtons();
  void ButtonClick(TObject* sender);

  TStringList items_;
  std::vector<TGroupButton*> buttons_;
  TwwEditFrame frame_{this};
  TwwRGEditFrame button_frame_{this};
  TwwRGWinButtonIndents indents_{this};
  TImageList *images_ = nullptr, *glyph_images_ = nullptr;
  int item_index_ = -1, columns_ = 1;
  TLeftRight alignment_ = taRightJustify;
  TColor button_color_ = clNone, button_text_color_ = clNone;  // while they stand in a grid's cell
  bool show_border_ = true, show_caption_ = true, show_focus_rect_ = true, transparent_active_ = false,
       show_text_ = true, word_wrap_ = false, no_spacing_ = false, arrows_choose_ = false, disable_themes_ = false,
       updating_ = false;
};

// A radio group for a field, which holds the chosen button's line of Values, or its text where there is none.
class TwwRadioGroup : public TwwCustomRadioGroup {
  CLASS_OF(TwwRadioGroup, TwwCustomRadioGroup)
 public:
  explicit TwwRadioGroup(TComponent* owner);
  ~TwwRadioGroup() override;

  TStringList& Values() { return values_; }
  std::string GetButtonValue(int index) const;
  std::string ValueToDisplayText(const std::string& value) const;  // empty: no button has it
  const std::string& FieldValue() const { return field_value_; }
  void SetFieldValue(const std::string& value);  // chooses the button

  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source) { link_.SetDataSource(source); }
  const std::string& DataField() const { return link_.FieldName(); }
  void SetDataField(const std::string& name) { link_.SetFieldName(name); }
  TField* Field() const { return link_.Field(); }
  TObject* DataLink() override { return &link_; }
  bool ReadOnly() const { return link_.ReadOnly(); }
  void SetReadOnly(bool value) { link_.SetReadOnly(value); }

  TNotifyEvent OnChange;  // the value is another one; after OnClick when the user chose it

  bool CanModify() override;
  void Click() override;
  void Loaded() override;
  bool GetMappedDisplayText(const std::string& value, std::string& text) override;

 protected:
  bool IsItemIndexStored() const override { return !DataSource(); }
  TField* GetField() const override { return Field(); }
  bool ShowsChecked(const TGroupButton& button) const override;
  void Exit() override;
  bool TakesKey(int key, TShiftState shift) const override;
  void ItemsUpdated() override;
  void KeyPress(char& key) override;

 private:
  int FindValue(const std::string& value) const;
  void DataChange(TObject*);
  void UpdateData(TObject*);
  TStringList values_;
  std::string field_value_;
  TFieldDataLink link_{this};
  bool in_set_value_ = false;
};
