#pragma once

#include "controls/graphic/labels/text_effects.h"
#include "platform/data/field_data_link.h"
#include "platform/ui/win_control.h"

// The caption of every window: text without a window of its own, with the effects that TextOptions say. It can lead
// to another control by its accelerator, and is a link when it has an OnClick.
class TfcCustomLabel : public TGraphicControl {
  CLASS_OF(TfcCustomLabel, TGraphicControl)
 public:
  explicit TfcCustomLabel(TComponent* owner);

  bool AutoSize() const { return auto_size_; }  // the size is that of the text; a right-justified one grows to the left
  virtual void SetAutoSize(bool value);
  bool Transparent() const { return !ControlStyle().Has(csOpaque); }  // without it, Color lies behind the text
  void SetTransparent(bool value);
  TfcCaptionText& TextOptions() { return text_options_; }
  bool ShowAccelChar() const { return text_options_.Options().Has(toShowAccel); }  // as in TLabel
  void SetShowAccelChar(bool value) {
    const TfcTextOptions accel{toShowAccel}, others = text_options_.Options() - accel;
    text_options_.SetOptions(value ? others + accel : others);
  }

  TWinControl* FocusControl() const { return focus_control_.Get(); }
  void SetFocusControl(TWinControl* control) { focus_control_ = control; }

  TRole Role() const override { return rlLabel; }
  void Loaded() override;
  void SetBounds(int left, int top, int width, int height) override;

 protected:
  virtual std::string GetLabelText() const { return Caption(); }  // what is painted
  virtual bool GetTextEnabled() const { return Enabled(); }
  virtual void AdjustBounds();
  virtual void DoMouseEnter() { inherited::MouseEnter(); }
  virtual void DoMouseLeave() { inherited::MouseLeave(); }

  void MouseEnter() override { DoMouseEnter(); }
  void MouseLeave() override { DoMouseLeave(); }
  void Paint(TCanvas& canvas) override;
  void TextChanged() override;
  void FontChanged() override;
  void EnabledChanged() override { Invalidate(); }
  bool DialogChar(char character) override;

 private:
  TfcCaptionText text_options_;
  TRef<TWinControl> focus_control_;
  int room_ = 0;  // the width that it was given, in which its words wrap
  bool auto_size_ = true, adjusting_ = false;
};

// With a field, the caption is the field's text.
class TfcDBCustomLabel : public TfcCustomLabel {
  CLASS_OF(TfcDBCustomLabel, TfcCustomLabel)
 public:
  explicit TfcDBCustomLabel(TComponent* owner);

  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source);
  const std::string& DataField() const { return link_.FieldName(); }
  void SetDataField(const std::string& name) { link_.SetFieldName(name); }
  TObject* DataLink() override { return &link_; }

  bool UseRightToLeftAlignment() const override;  // not for a number, date or time
  void SetAutoSize(bool value) override;          // raises EDatabaseError in a grid of controls

 protected:
  std::string GetLabelText() const override;

 private:
  void DataChange(TObject*);
  std::string GetFieldText() const;

  TFieldDataLink link_{this};
};

class TfcLabel : public TfcDBCustomLabel {
  CLASS_OF(TfcLabel, TfcDBCustomLabel)
 public:
  using TfcDBCustomLabel::TfcDBCustomLabel;
};
