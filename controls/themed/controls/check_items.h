#pragma once

#include "controls/themed/base/sound_map.h"
#include "controls/themed/controls/button_control.h"
#include "platform/widgets/buttons.h"

// A box with a caption beside it. OnClick comes when the user changes it, never when the program does.
class TElCheckItem : public TWithHTML<TElButtonControl> {
  CLASS_OF(TElCheckItem, TWithHTML<TElButtonControl>)
 public:
  explicit TElCheckItem(TComponent* owner);

  TLeftRight CheckAlignment() const { return alignment_; }  // taRightJustify: the text stands right of the box
  void SetCheckAlignment(TLeftRight alignment) { Change(alignment_, alignment); }
  bool AutoSize() const { return auto_size_; }  // from when it has a window
  void SetAutoSize(bool value) { auto_size_ = value, AdjustBounds(); }
  bool EndEllipsis() const { return end_ellipsis_; }
  void SetEndEllipsis(bool value) { Change(end_ellipsis_, value); }
  bool Flat() const { return flat_; }  // except while it is hot, focused or pressed
  void SetFlat(bool value) { Change(flat_, value); }
  bool FlatAlways() const { return flat_always_; }  // then too
  void SetFlatAlways(bool value) { Change(flat_always_, value); }
  bool HandleDialogKeys() const { return dialog_keys_; }  // Enter and Escape come to OnKeyDown, not to the form
  void SetHandleDialogKeys(bool value) { dialog_keys_ = value; }

  // Pictures in place of the box, the strip before the list. Six of them: unchecked, checked and grayed, each followed
  // by its look when disabled or pressed.
  TBitmap& Glyph() { return glyph_; }
  bool UseCustomGlyphs() const { return use_glyph_; }
  void SetUseCustomGlyphs(bool value) { use_glyph_ = value, AdjustBounds(); }
  TImageList* Images() const { return lists_[0].Get(); }
  void SetImages(TImageList* list);
  TImageList* AlphaForImages() const { return lists_[1].Get(); }
  void SetAlphaForImages(TImageList* list) { SetList(lists_[1], list); }
  bool UseImageList() const { return use_list_; }  // follows whether there are Images, and is never on without
  void SetUseImageList(bool value) { use_list_ = value && (Images() || Is(csLoading)), AdjustBounds(); }

  TElSoundMap* SoundMap() const { return sounds_.Get(); }
  void SetSoundMap(TElSoundMap* map) { sounds_ = map; }
  const TElSoundName& CheckSound() const { return sound_; }
  void SetCheckSound(const TElSoundName& name) { sound_ = name; }

  void SetUseXPThemes(bool value) override;
  void Click() override;
  void WndProc(TMessage& message) override;
  void Loaded() override;
  void Notification(TComponent* component, TOperation operation) override;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;

 protected:
  virtual void Toggle() = 0;  // what a click does to the state
  virtual TCheckBoxState ShownState() const = 0;
  virtual void DrawFlatFrame(TCanvas& canvas, const TRect& box, TColor fill, TColor money_flat) = 0;
  virtual void DrawGlyph(TCanvas& canvas, const TRect& box, const TRect& frame);
  virtual void GlyphChanged(TObject*) { AdjustBounds(); }
  virtual int CalcLineHeight(bool multi_line);
  bool Pressed() const { return pressed_; }
  void TellChanged();

  void Paint(TCanvas& canvas) override;
  TRect TextRect() const override { return text_rect_; }
  void HTMLChanged() override { AdjustBounds(); }
  void CreateThemeHandle() override;
  void CreateWnd() override;
  void TextChanged() override;
  void FontChanged() override;

  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseEnter() override;
  void MouseLeave() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;
  void FocusGained() override { Invalidate(); }
  void FocusLost() override { Invalidate(); }

 private:
  bool IsRadio() const { return Role() == rlRadioButton; }
  int ThemePart() const { return IsRadio() ? themed::BP_RADIOBUTTON : themed::BP_CHECKBOX; }
  int ThemeState() const;
  bool UsesGlyph() const { return use_glyph_ && !glyph_.Empty() && !IsThemeApplied(); }
  bool UsesList() const { return use_list_ && Images() && !IsThemeApplied(); }
  TSize PictureSize() const;
  TSize TextSize(bool multi_line);
  void AdjustBounds();
  void PaintBox(TCanvas& canvas, const TRect& box);
  int PaintText(TCanvas& canvas, int left, int right);
  void PlayCheckSound();

  TBitmap glyph_;
  std::array<TRef<TImageList>, 2> lists_;
  TRef<TElSoundMap> sounds_;
  TElSoundName sound_;
  TRect text_rect_;
  TLeftRight alignment_ = taRightJustify;
  bool auto_size_ = true, end_ellipsis_ = false, flat_ = false, flat_always_ = false, dialog_keys_ = false;
  bool use_glyph_ = false, use_list_ = false, hot_ = false, pressed_ = false;
};

class TElCheckBox : public TElCheckItem {
  CLASS_OF(TElCheckBox, TElCheckItem)
 public:
  using TElCheckItem::TElCheckItem;

  bool Checked() const override { return state_ == cbChecked; }
  void SetChecked(bool value) override { SetState(value ? cbChecked : cbUnchecked); }
  TCheckBoxState State() const { return state_; }
  void SetState(TCheckBoxState state);  // cbGrayed only with AllowGrayed
  bool AllowGrayed() const { return allow_grayed_; }
  void SetAllowGrayed(bool value);
  void Toggle() override;  // unchecked, grayed where allowed, checked
  void Loaded() override;

  TRole Role() const override { return rlCheckBox; }
  TCheckMark CheckMark() const override { return state_ == cbGrayed ? cmMixed : Checked() ? cmOn : cmOff; }

 protected:
  TCheckBoxState ShownState() const override { return state_; }
  void DrawFlatFrame(TCanvas& canvas, const TRect& box, TColor fill, TColor money_flat) override;

 private:
  TCheckBoxState state_ = cbUnchecked;
  bool allow_grayed_ = false;
};

// Of the radio buttons of one parent one is checked. The focus checks the one that it comes to, and the arrow keys take
// it to the others.
class TElRadioButton : public TElCheckItem {
  CLASS_OF(TElRadioButton, TElCheckItem)
 public:
  using TElCheckItem::TElCheckItem;

  bool Checked() const override { return checked_; }
  void SetChecked(bool value) override;
  void Loaded() override;

  TRole Role() const override { return rlRadioButton; }
  TCheckMark CheckMark() const override { return checked_ ? cmOn : cmOff; }

 protected:
  void Toggle() override { Check(true); }
  TCheckBoxState ShownState() const override { return checked_ ? cbChecked : cbUnchecked; }
  void DrawFlatFrame(TCanvas& canvas, const TRect& box, TColor fill, TColor money_flat) override;
  void DoEnter() override;
  bool ChildKey(int key, TShiftState shift) override;

 private:
  bool Check(bool value);
  std::vector<TElRadioButton*> Group() const;
  bool checked_ = false;
};
