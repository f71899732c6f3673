#pragma once

#include "controls/edit/framed_button.h"
#include "platform/graphics/text.h"

// The suite's radio button. It has no field of its own: the group (radio_group.h) builds its buttons from it.
class TwwCustomRadioButton : public TwwFramedButton<TRadioButton> {
  CLASS_OF(TwwCustomRadioButton, TwwFramedButton<TRadioButton>)
 public:
  using TwwFramedButton::TwwFramedButton;

  const std::string& ValueChecked() const { return value_checked_; }  // stored only, like the next one
  void SetValueChecked(const std::string& value) { value_checked_ = value; }
  const std::string& ValueUnchecked() const { return value_unchecked_; }
  void SetValueUnchecked(const std::string& value) { value_unchecked_ = value; }
  TImageList* GlyphImages() const { return glyph_images_; }  // one of them stands before the caption
  void SetGlyphImages(TImageList* images) { SetImageList(glyph_images_, images); }
  bool WordWrap() const { return word_wrap_; }
  void SetWordWrap(bool value) { SetLook(word_wrap_, value); }

  void Notification(TComponent* component, TOperation operation) override;

 protected:
  virtual bool GetShowText() const { return true; }
  virtual TColor GetCaptionColor() const { return clNone; }  // clNone: none of its own
  virtual TColor GetBackgroundColor() const { return clNone; }
  virtual int GetGlyphIndex() const { return 0; }
  virtual bool GetDisplayChecked() const { return Checked(); }
  virtual TRect GetCheckRect() const;  // these from left to right; Sided (framed_button.h) says where they stand
  virtual TRect GetTextRect() const;
  virtual TRect GetGlyphRect() const;

  void PaintBackground(TCanvas& canvas) override;
  void Paint(TCanvas& canvas) override;

 private:
  TTextFlags TextFlags() const;
  bool HasGlyph() const;
  void DrawCheck(TCanvas& canvas);
  void DrawCaption(TCanvas& canvas);

  std::string value_checked_ = "True", value_unchecked_ = "False";
  TImageList* glyph_images_ = nullptr;
  bool word_wrap_ = false;
};

class TwwRadioButton : public TwwCustomRadioButton {
  CLASS_OF(TwwRadioButton, TwwCustomRadioButton)
 public:
  using TwwCustomRadioButton::TwwCustomRadioButton;
};
