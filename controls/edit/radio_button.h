#pragma once

#include "controls/edit/check_box.h"

// The suite's radio button. It has no field of its own: the group (radio_group.h) builds its buttons from it.
class TwwCustomRadioButton : public TRadioButton {
  CLASS_OF(TwwCustomRadioButton, TRadioButton)
 public:
  explicit TwwCustomRadioButton(TComponent* owner);

  TwwEditFrame& Frame() { return frame_; }
  TwwWinButtonIndents& Indents() { return indents_; }
  bool AlwaysTransparent() const { return always_transparent_; }  // a transparent frame with the focus, too
  void SetAlwaysTransparent(bool value) { always_transparent_ = value, Invalidate(); }
  const std::string& ValueChecked() const { return value_checked_; }  // stored only, like the next one
  void SetValueChecked(const std::string& value) { value_checked_ = value; }
  const std::string& ValueUnchecked() const { return value_unchecked_; }
  void SetValueUnchecked(const std::string& value) { value_unchecked_ = value; }
  bool ShowFocusRect() const { return show_focus_rect_; }
  void SetShowFocusRect(bool value) { show_focus_rect_ = value, Invalidate(); }
  TImageList* Images() const { return images_; }  // unchecked, checked; in place of the circle
  void SetImages(TImageList* images);
  TImageList* GlyphImages() const { return glyph_images_; }  // one of them stands before the caption
  void SetGlyphImages(TImageList* images);
  bool WordWrap() const { return word_wrap_; }
  void SetWordWrap(bool value) { word_wrap_ = value, Invalidate(); }

  void Notification(TComponent* component, TOperation operation) override;

 protected:
  virtual bool GetShowText() const { return true; }
  virtual TColor GetCaptionColor() const { return clNone; }  // clNone: none of its own
  virtual TColor GetBackgroundColor() const { return clNone; }
  virtual int GetGlyphIndex() const { return 0; }
  virtual bool GetDisplayChecked() const { return Checked(); }
  virtual TRect GetCheckRect() const;
  virtual TRect GetTextRect() const;
  virtual TRect GetGlyphRect() const;

  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;
  void MouseEnter() override;
  void MouseLeave() override;
  void FocusGained() override;
  void FocusLost() override;

 private:
  TTextFlags TextFlags() const;
  bool HasGlyph() const;
  void DrawCheck(TCanvas& canvas);
  void DrawCaption(TCanvas& canvas);

  TwwEditFrame frame_{this};
  TwwWinButtonIndents indents_{this};
  std::string value_checked_ = "True", value_unchecked_ = "False";
  TImageList *images_ = nullptr, *glyph_images_ = nullptr;
  bool always_transparent_ = false, show_focus_rect_ = true, word_wrap_ = false;
};

class TwwRadioButton : public TwwCustomRadioButton {
  CLASS_OF(TwwRadioButton, TwwCustomRadioButton)
 public:
  using TwwCustomRadioButton::TwwCustomRadioButton;
};
