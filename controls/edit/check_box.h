#pragma once

#include "controls/edit/framed_button.h"
#include "controls/services/cell_control.h"
#include "controls/services/intl.h"
#include "platform/data/field_data_link.h"
#include "platform/graphics/text.h"

// The suite's check box, without a field.
class TwwCustomCheckBox : public TwwFramedButton<TCustomCheckBox>, public TwwCellControl {
  CLASS_OF(TwwCustomCheckBox, TwwFramedButton<TCustomCheckBox>)
 public:
  using TwwFramedButton::TwwFramedButton;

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

  bool ShowText() const { return show_text_; }
  void SetShowText(bool value) { SetLook(show_text_, value); }
  bool CenterTextVertically() const { return center_text_; }
  void SetCenterTextVertically(bool value) { SetLook(center_text_, value); }
  TwwController* Controller() const { return frame_.Controller(); }
  void SetController(TwwController* controller) { frame_.SetController(controller); }
  bool DisableThemes() const { return disable_themes_; }  // stored only
  void SetDisableThemes(bool value) { disable_themes_ = value; }

  // What the present record shows; a grid asks it for its cells.
  virtual TCheckBoxState GetDisplayState() const { return State(); }

  void SetState(TCheckBoxState state) override;
  void Loaded() override;
  bool Stores(std::string_view property) const override;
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
  virtual TRect GetCheckRect() const;  // both from left to right; Sided (framed_button.h) says where they stand
  virtual TRect GetTextRect() const;
  bool BoxedImage = false;  // images stand on white, in a black line

  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;
  bool InToggleArea(int x, int y) const override;

 private:
  void DrawCheck(TCanvas& canvas);
  void DrawCaption(TCanvas& canvas, bool highlighted);
  std::string DisplayValue(TCheckBoxState state) const;  // none for a grayed one

  std::string value_checked_ = "True", value_unchecked_ = "False", display_checked_, display_unchecked_;
  TCheckBoxState null_state_ = cbUnchecked;
  bool dynamic_caption_ = false, show_text_ = true, center_text_ = true, disable_themes_ = false;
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
  bool Modified() const { return link_.IsModified(); }  // by the user, and not in the field yet
  bool ReadOnly() const { return link_.ReadOnly(); }
  void SetReadOnly(bool value) { link_.SetReadOnly(value); }

  TCheckBoxState GetDisplayState() const override;
  bool UseRightToLeftAlignment() const override;  // not for a number, date or time

 protected:
  void Toggle() override;
  void DataChange() override;
  TField* GetField() const override { return Field(); }
  void Exit() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  void UpdateData(TObject*);
  TFieldDataLink link_{this};
};

class TwwCheckBox : public TwwDBCustomCheckBox {
  CLASS_OF(TwwCheckBox, TwwDBCustomCheckBox)
 public:
  using TwwDBCustomCheckBox::TwwDBCustomCheckBox;
};
