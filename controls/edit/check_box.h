#pragma once

#include "controls/edit/edit_frame.h"
#include "controls/grid/cell_control.h"
#include "controls/grid/intl.h"
#include "platform/data/field_data_link.h"
#include "platform/ui/buttons.h"
#include "platform/ui/image_list.h"
#include "platform/ui/text.h"

// How many pixels the box and the text of a check box or radio button stand off their usual places.
class TwwWinButtonIndents : public TPersistent {
  CLASS_OF(TwwWinButtonIndents, TPersistent)
 public:
  explicit TwwWinButtonIndents(TComponent* owner) : owner_(dynamic_cast<TWinControl*>(owner)) {}

  int ButtonX() const { return button_x_; }
  void SetButtonX(int pixels) { Set(button_x_, pixels); }
  int ButtonY() const { return button_y_; }
  void SetButtonY(int pixels) { Set(button_y_, pixels); }
  int TextX() const { return text_x_; }
  void SetTextX(int pixels) { Set(text_x_, pixels); }
  int TextY() const { return text_y_; }
  void SetTextY(int pixels) { Set(text_y_, pixels); }
  void Assign(const TObject& source) override;

 protected:
  virtual void UpdateControl(TWinControl& owner) { owner.Invalidate(); }

 private:
  void Set(int& member, int pixels);
  TWinControl* owner_;
  int button_x_ = 0, button_y_ = 0, text_x_ = 0, text_y_ = 0;
};

// For a control over the current cell of a grid that has the focus: fills it in the cell's colours, leaves these in the
// canvas, and answers true. Does nothing anywhere else.
bool PaintCurrentCell(TWinControl& control, TField* field, TCanvas& canvas);

// The suite's check box, without a field.
class TwwCustomCheckBox : public TCustomCheckBox, public TwwCellControl {
  CLASS_OF(TwwCustomCheckBox, TCustomCheckBox)
 public:
  explicit TwwCustomCheckBox(TComponent* owner);

  TwwEditFrame& Frame() { return frame_; }
  TwwWinButtonIndents& Indents() { return indents_; }
  bool AlwaysTransparent() const { return always_transparent_; }  // a transparent frame with the focus, too
  void SetAlwaysTransparent(bool value) { always_transparent_ = value, Invalidate(); }

  // Texts of a field, parted by ";", in any letter case. The first one is written.
  const std::string& ValueChecked() const { return value_checked_; }
  void SetValueChecked(const std::string& values);
  const std::string& ValueUnchecked() const { return value_unchecked_; }
  void SetValueUnchecked(const std::string& values);
  const std::string& DisplayValueChecked() const {
    return display_checked_.empty() ? value_checked_ : display_checked_;
  }
  void SetDisplayValueChecked(const std::string& text);
  const std::string& DisplayValueUnchecked() const {
    return display_unchecked_.empty() ? value_unchecked_ : display_unchecked_;
  }
  void SetDisplayValueUnchecked(const std::string& text);
  bool DynamicCaption() const { return dynamic_caption_; }  // the caption is the display value
  void SetDynamicCaption(bool value);
  TCheckBoxState NullAndBlankState() const { return null_state_; }  // of a field without value, or another one
  void SetNullAndBlankState(TCheckBoxState state);

  TImageList* Images() const { return images_; }  // unchecked, checked, grayed; in place of the box
  void SetImages(TImageList* images);
  bool ShowFocusRect() const { return show_focus_rect_; }
  void SetShowFocusRect(bool value) { show_focus_rect_ = value, Invalidate(); }
  bool ShowText() const { return show_text_; }
  void SetShowText(bool value) { show_text_ = value, Invalidate(); }
  bool CenterTextVertically() const { return center_text_; }
  void SetCenterTextVertically(bool value) { center_text_ = value, Invalidate(); }
  TwwController* Controller() const { return controller_; }
  void SetController(TwwController* controller);
  bool DisableThemes() const { return disable_themes_; }  // stored only
  void SetDisableThemes(bool value) { disable_themes_ = value; }

  // What the present record shows; a grid asks it for its cells.
  virtual TCheckBoxState GetDisplayState() const { return State(); }
  bool Modified() const { return modified_; }  // by the user, since the record was read

  void SetState(TCheckBoxState state) override;
  void Loaded() override;
  bool Stores(std::string_view property) const override;
  void Notification(TComponent* component, TOperation operation) override;
  bool ShowsInEveryRow() const override { return true; }

 protected:
  virtual void DataChange() {}
  virtual TField* GetField() const { return nullptr; }
  virtual std::string GetDisplayCaption() const;
  virtual int GetExtraIndent() const { return 0; }
  virtual bool IsCheckHidden() const { return false; }
  virtual TImageList* GetImages() const { return images_; }
  virtual TAlignment GetAlignment() const { return Alignment(); }
  virtual TTextFlags GetTextFormat() const { return {tfSingleLine}; }
  virtual bool ShouldFillBackground() const { return true; }
  virtual TRect GetCheckRect() const;
  TRect GetTextRect() const;
  void SetModified(bool value) { modified_ = value; }

  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;
  bool InToggleArea(int x, int y) const override;
  void MouseEnter() override;
  void MouseLeave() override;
  void FocusGained() override;
  void FocusLost() override;

 private:
  void DrawCheck(TCanvas& canvas);
  void DrawCaption(TCanvas& canvas, bool highlighted);

  TwwEditFrame frame_{this};
  TwwWinButtonIndents indents_{this};
  std::string value_checked_ = "True", value_unchecked_ = "False", display_checked_, display_unchecked_;
  TImageList* images_ = nullptr;
  TwwController* controller_ = nullptr;
  TCheckBoxState null_state_ = cbUnchecked;
  bool always_transparent_ = false, dynamic_caption_ = false, show_focus_rect_ = true, show_text_ = true,
       center_text_ = true, disable_themes_ = false, modified_ = false;
};

// A check box for a field. A grayed one stands for no value.
class TwwDBCustomCheckBox : public TwwCustomCheckBox {
  CLASS_OF(TwwDBCustomCheckBox, TwwCustomCheckBox)
 public:
  explicit TwwDBCustomCheckBox(TComponent* owner);

  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source) { link_.SetDataSource(source); }
  const std::string& DataField() const { return link_.FieldName(); }
  void SetDataField(const std::string& name) { link_.SetFieldName(name); }
  TField* Field() const { return link_.Field(); }
  TObject* DataLink() override { return &link_; }
  bool ReadOnly() const { return link_.ReadOnly(); }
  void SetReadOnly(bool value) { link_.SetReadOnly(value); }

  TCheckBoxState GetDisplayState() const override;

 protected:
  void Toggle() override;
  void DataChange() override;
  TField* GetField() const override { return Field(); }
  void Exit() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  void LinkDataChange(TObject*) { DataChange(); }
  void UpdateData(TObject*);
  void FocusControl(TObject*);
  TFieldDataLink link_{this};
};

class TwwCheckBox : public TwwDBCustomCheckBox {
  CLASS_OF(TwwCheckBox, TwwDBCustomCheckBox)
 public:
  using TwwDBCustomCheckBox::TwwDBCustomCheckBox;
};
