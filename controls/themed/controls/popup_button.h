#pragma once

#include "controls/themed/base/drawing.h"
#include "controls/themed/base/messages.h"
#include "controls/themed/base/sound_map.h"
#include "controls/themed/controls/button_control.h"
#include "controls/themed/controls/glyph.h"

enum TPopupPlace { ppDown, ppRight, ppTop };
ENUM_NAMES(TPopupPlace, ppDown, ppRight, ppTop)

// The suite's push button: with a picture, latching alone or in a group, with a menu that drops from it or from an
// arrow at its side. Left as it comes it has the program's look; a colour, a background or a kind of frame of its own
// give it a face with light and shadow.
class TCustomElPopupButton : public TWithHTML<TElButtonControl> {
  CLASS_OF(TCustomElPopupButton, TWithHTML<TElButtonControl>)
 public:
  explicit TCustomElPopupButton(TComponent* owner);

  // --- Clicks --------------------------------------------------------------------------------------------------------
  void Click() override { DoClick(false); }
  virtual void DoClick(bool arrow);  // the form's result, the sound, the event, then the menu
  virtual void SimulateClick();      // and shows itself pressed for a moment

  bool Default() const { return default_; }  // answers Enter, unless another button has the focus
  void SetDefault(bool value) { Change(default_, value); }
  bool Cancel() const { return cancel_; }
  void SetCancel(bool value) { cancel_ = value; }
  int ModalResult() const { return modal_result_; }
  void SetModalResult(int result) { modal_result_ = result; }

  // --- Staying down --------------------------------------------------------------------------------------------------
  // Only a switch or a member of a group does. Buttons of one parent with the same GroupIndex release each other.
  bool Down() const { return down_; }
  void SetDown(bool value);
  bool Checked() const override { return down_; }
  void SetChecked(bool value) override { SetDown(value); }
  int GroupIndex() const { return group_; }
  void SetGroupIndex(int group) { group_ = group, KeepDownOnlyWhatMay(), ReleaseGroup(); }
  bool AllowAllUp() const { return allow_all_up_; }
  void SetAllowAllUp(bool value) { allow_all_up_ = value, ReleaseGroup(); }
  bool IsSwitch() const { return is_switch_; }
  void SetIsSwitch(bool value) { Change(is_switch_, value), KeepDownOnlyWhatMay(); }
  TElButtonState State() const;

  // --- Menu ----------------------------------------------------------------------------------------------------------
  TPopupMenu* PullDownMenu() const { return menu_.Get(); }
  void SetPullDownMenu(TPopupMenu* menu);
  TPopupPlace PopupPlace() const { return popup_place_; }
  void SetPopupPlace(TPopupPlace place) { popup_place_ = place; }
  bool DisableAutoPopup() const { return no_auto_popup_; }  // follows whether there is a menu
  void SetDisableAutoPopup(bool value) { no_auto_popup_ = value; }
  bool UseArrow() const { return use_arrow_; }  // then only the arrow, and Alt+Down, open the menu
  virtual void SetUseArrow(bool value) { Change(use_arrow_, value); }
  virtual int GetArrowWidth() const;
  TNotifyEvent OnArrowClick;

  // --- Picture -------------------------------------------------------------------------------------------------------
  TBitmap& Glyph() { return glyph_.Glyph(); }
  int NumGlyphs() const { return glyph_.NumGlyphs(); }
  void SetNumGlyphs(int count);
  TIcon& Icon() { return glyph_.Icon(); }
  bool UseIcon() const { return glyph_.UseIcon; }
  void SetUseIcon(bool value) { Change(glyph_.UseIcon, value); }
  bool UseImageList() const { return glyph_.UseImageList; }  // follows whether there are Images
  void SetUseImageList(bool value);
  int ImageIndex() const { return glyph_.ImageIndex(); }
  void SetImageIndex(int index) { glyph_.SetImageIndex(index), Invalidate(); }

  // A list for each look, Images standing in for those that are missing, and a list of masks for each of them.
  TImageList* Images() const { return lists_[PlainList].Get(); }
  void SetImages(TImageList* list);
  TImageList* HotImages() const { return lists_[HotList].Get(); }
  void SetHotImages(TImageList* list) { SetList(lists_[HotList], list); }
  TImageList* DownImages() const { return lists_[DownList].Get(); }
  void SetDownImages(TImageList* list) { SetList(lists_[DownList], list); }
  TImageList* DisabledImages() const { return lists_[DisabledList].Get(); }
  void SetDisabledImages(TImageList* list) { SetList(lists_[DisabledList], list); }
  TImageList* AlphaForImages() const { return lists_[FirstMask + PlainList].Get(); }
  void SetAlphaForImages(TImageList* list) { SetList(lists_[FirstMask + PlainList], list); }
  TImageList* AlphaForHotImages() const { return lists_[FirstMask + HotList].Get(); }
  void SetAlphaForHotImages(TImageList* list) { SetList(lists_[FirstMask + HotList], list); }
  TImageList* AlphaForDownImages() const { return lists_[FirstMask + DownList].Get(); }
  void SetAlphaForDownImages(TImageList* list) { SetList(lists_[FirstMask + DownList], list); }
  TImageList* AlphaForDisabledImages() const { return lists_[FirstMask + DisabledList].Get(); }
  void SetAlphaForDisabledImages(TImageList* list) { SetList(lists_[FirstMask + DisabledList], list); }

  // --- Layout --------------------------------------------------------------------------------------------------------
  TButtonLayout Layout() const { return face_.Layout; }
  void SetLayout(TButtonLayout layout) { Change(face_.Layout, layout); }
  int Margin() const { return face_.Margin; }  // -1: in the middle; less is ignored
  void SetMargin(int margin) { Change(face_.Margin, margin < -1 ? face_.Margin : margin); }
  int Spacing() const { return face_.Spacing; }
  void SetSpacing(int spacing) { Change(face_.Spacing, spacing); }
  TAlignment Alignment() const { return face_.Alignment; }  // of the lines of a caption that has several
  void SetAlignment(TAlignment alignment) { Change(face_.Alignment, alignment); }
  bool AdjustSpaceForGlyph() const { return keep_off_frame_; }
  void SetAdjustSpaceForGlyph(bool value) { Change(keep_off_frame_, value); }
  bool ShowGlyph() const { return face_.ShowGlyph; }
  void SetShowGlyph(bool value) { Change(face_.ShowGlyph, value); }
  bool ShowText() const { return face_.ShowText; }
  void SetShowText(bool value) { Change(face_.ShowText, value); }
  bool ShowFocus() const { return show_focus_; }
  void SetShowFocus(bool value) { Change(show_focus_, value); }

  // --- Face and frame ------------------------------------------------------------------------------------------------
  TBitmap& Background() { return background_; }
  TBitmap& DownBackground() { return down_background_; }
  bool BackgroundDrawBorder() const { return border_on_background_; }
  void SetBackgroundDrawBorder(bool value) { Change(border_on_background_, value); }
  bool ShowBorder() const { return show_border_; }
  void SetShowBorder(bool value) { Change(show_border_, value); }
  bool DrawDefaultFrame() const { return default_frame_; }  // one line more around the Default button
  void SetDrawDefaultFrame(bool value) { Change(default_frame_, value); }
  bool DrawFocusFrame() const { return focus_frame_; }  // and around the focused one
  void SetDrawFocusFrame(bool value) { Change(focus_frame_, value); }
  bool Flat() const { return flat_; }  // a frame only while it is hot, focused or down
  virtual void SetFlat(bool value);
  bool ThinFrame() const { return thin_; }
  void SetThinFrame(bool value);
  bool OldStyled() const { return old_styled_; }  // never while Flat; ThinFrame switches it off
  void SetOldStyled(bool value) { Change(old_styled_, value && !flat_); }

  bool ShadowFollowsColor() const { return shadow_follows_; }
  void SetShadowFollowsColor(bool value) { Change(shadow_follows_, value); }
  bool ShadowsUseCustom() const { return custom_shadows_; }  // else every new Color sets these three
  void SetShadowsUseCustom(bool value) { Change(custom_shadows_, value); }
  TColor ShadowBtnHighlight() const { return shades_.Highlight; }
  void SetShadowBtnHighlight(TColor color) { Change(shades_.Highlight, color); }
  TColor ShadowBtnShadow() const { return shades_.Shadow; }
  void SetShadowBtnShadow(TColor color) { Change(shades_.Shadow, color); }
  TColor ShadowBtnDkShadow() const { return shades_.Dark; }
  void SetShadowBtnDkShadow(TColor color) { Change(shades_.Dark, color); }

  // --- Sounds --------------------------------------------------------------------------------------------------------
  TElSoundMap* SoundMap() const { return sounds_.Get(); }
  void SetSoundMap(TElSoundMap* map) { sounds_ = map; }
  const TElSoundName& DownSound() const { return down_sound_; }
  void SetDownSound(const TElSoundName& name) { down_sound_ = name; }
  const TElSoundName& UpSound() const { return up_sound_; }
  void SetUpSound(const TElSoundName& name) { up_sound_ = name; }
  const TElSoundName& ClickSound() const { return click_sound_; }
  void SetClickSound(const TElSoundName& name) { click_sound_ = name; }
  const TElSoundName& ArrowClickSound() const { return arrow_sound_; }
  void SetArrowClickSound(const TElSoundName& name) { arrow_sound_ = name; }

  TRole Role() const override { return rlButton; }
  void WndProc(TMessage& message) override;
  void Loaded() override;
  void Notification(TComponent* component, TOperation operation) override;
  bool Stores(std::string_view property) const override;

 protected:
  void Paint(TCanvas& canvas) override;
  TRect TextRect() const override { return text_rect_; }
  void CreateThemeHandle() override;
  void FreeThemeHandle() override;
  void ActionChange(TAction& action, bool check_defaults) override;

  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseEnter() override;
  void MouseLeave() override;
  void DblClick() override;  // only while it is down
  bool ChildKey(int key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;
  void KeyUp(int& key, TShiftState shift) override;
  bool DialogKey(int key, TShiftState shift) override;
  void FocusGained() override { Invalidate(); }
  void FocusLost() override;
  void EnabledChanged() override;
  void ColorChanged() override;

 private:
  static constexpr std::size_t PlainList = 0, HotList = 1, DownList = 2, DisabledList = 3, FirstMask = 4;
  enum TPart { ptNone, ptButton, ptArrow, ptLink };

  void Play(const TElSoundName& sound);
  void KeepDownOnlyWhatMay();
  void ReleaseGroup();
  void OpenMenu();
  void Hold(TPart part);
  void Release();
  void ClickByKey();
  void LetGo();
  void Hover(TPart part) { Change(hot_, part); }
  TPart PartAt(int x, int y, int arrow_width) const;
  TPart PartToPress(int x, int y) const { return PartAt(x, y, flat_ ? 11 : 15); }

  // popup_button_paint.cpp
  bool LooksPressed() const { return State() == ebsDown || State() == ebsExclusive || (down_ && is_switch_); }
  bool Hot() const { return hot_ != ptNone && Usable(); }
  bool Framed() const { return (default_ && default_frame_) || (Focused() && focus_frame_); }
  bool HasOwnLook() const;
  int ThemeState() const;
  void PaintThemed(TCanvas& canvas, const TRect& button, const TRect& arrow);
  void PaintPlain(TCanvas& canvas, const TRect& arrow);
  void PaintFace(TCanvas& canvas);
  void PaintBevels(TCanvas& canvas, TRect button, TRect arrow);
  void PaintContent(TCanvas& canvas, TRect area, int arrow_width);

  TElButtonGlyph glyph_;
  TElGlyphFace face_;
  std::array<TRef<TImageList>, 2 * FirstMask> lists_;
  TBitmap background_, down_background_;
  themed::TThemeHandle combo_theme_;
  themed::TBevelShades shades_ = themed::ShadesOf(ColorToRGB(clBtnFace));
  TRef<TPopupMenu> menu_;
  TRef<TElSoundMap> sounds_;
  TElSoundName down_sound_, up_sound_, click_sound_, arrow_sound_;
  TRect text_rect_;
  TPopupPlace popup_place_ = ppDown;
  int modal_result_ = 0, group_ = 0;
  // What a description says of NumGlyphs holds over the shape of its Glyph, and of UseImageList over its Images,
  // whichever comes first.
  int described_glyphs_ = 0;
  bool described_use_ = false;
  TPart hot_ = ptNone, held_ = ptNone;  // under the mouse; shown pressed
  TPart tracking_ = ptNone;             // where the left button went down, while it is held
  bool space_held_ = false, has_menu_ = false;
  bool default_ = false, cancel_ = false, down_ = false, allow_all_up_ = false, is_switch_ = false;
  bool no_auto_popup_ = false, use_arrow_ = false, keep_off_frame_ = true, show_focus_ = true, show_border_ = true;
  bool border_on_background_ = false, default_frame_ = false, focus_frame_ = false, flat_ = false, thin_ = false;
  bool old_styled_ = false, shadow_follows_ = true, custom_shadows_ = false;
};

// Takes the focus when it is pressed, unless it is no TabStop.
class TElPopupButton : public TCustomElPopupButton {
  CLASS_OF(TElPopupButton, TCustomElPopupButton)
 public:
  using TCustomElPopupButton::TCustomElPopupButton;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;

 protected:
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
};
