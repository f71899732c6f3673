/*
 * Turns effect settings into a list of bitmap operations and runs them over a copy of a picture. A
 * setter that alters a value reaches Changed through Tell, and OnChange then fires unless an
 * update is open. Render first brings the picture to the wanted size, then applies what Effects
 * lists for the settings of that moment.
 */
#include "controls/graphic/base/bitmap_options.h"

#include "controls/graphic/base/common.h"
#include "controls/graphic/base/drawing.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/published.h"

PUBLISHED(TfcEffectSettings) {}

PUBLISHED(TfcAlphaBlend) {
  OBJECT(Bitmap);
  PROPERTY(Amount);
  PROPERTY(Transparent);
}

PUBLISHED(TfcRotate) {
  PROPERTY(CenterX);
  PROPERTY(CenterY);
  PROPERTY(Angle);
}

PUBLISHED(TfcWave) {
  PROPERTY(XDiv);
  PROPERTY(YDiv);
  PROPERTY(Ratio);
  PROPERTY(Wrap);
}

PUBLISHED(TfcBitmapOptions) {
  OBJECT(AlphaBlend);
  PROPERTY(Color);
  PROPERTY(Contrast);
  PROPERTY(Embossed);
  PROPERTY(TintColor);
  PROPERTY(GaussianBlur);
  PROPERTY(GrayScale);
  PROPERTY(HorizontallyFlipped);
  PROPERTY(Inverted);
  PROPERTY(Lightness);
  OBJECT(Rotation);
  PROPERTY(Saturation);
  PROPERTY(Sharpen);
  PROPERTY(Sponge);
  PROPERTY(VerticallyFlipped);
  OBJECT(Wave);
}

void TfcEffectSettings::Tell() { options_.Changed(); }

// Only an object of exactly the same class is copied here. The update around the copy holds back a
// notice for each property; EndUpdate then sends one, even if no value differed.
void TfcEffectSettings::Assign(const TObject& source) {
  if (&source.ClassType() != &ClassType()) return inherited::Assign(source);
  options_.BeginUpdate();
  AssignPublished(*this, source);
  options_.EndUpdate();
}

// The count lets updates nest: an inner EndUpdate leaves it at 1 or more, so only the outermost
// one notifies.
void TfcBitmapOptions::Changed() {
  if (updating_ < 1) OnChange(this);
}

// The order of the calls is the order of application, and another order would give another
// picture.
std::vector<std::function<void(TfcBitmap&)>> TfcBitmapOptions::Effects() {
  std::vector<std::function<void(TfcBitmap&)>> effects;
  const auto when = [&](bool on, auto effect, auto... arguments) {
    // Arguments are captured by value, except the blend picture, which std::cref passes without a
    // copy. The list must therefore not outlive these options.
    if (on) effects.push_back([=](TfcBitmap& bitmap) { (bitmap.*effect)(arguments...); });
  };
  const TfcColorBytes color = fcSplitColor(color_), tint = fcSplitColor(tint_);
  when(gray_, &TfcBitmap::GrayScale);
  when(lightness_ != 0, &TfcBitmap::Lightness, lightness_);
  when(blend_.Amount() && !blend_.Bitmap().Empty(), &TfcBitmap::AlphaBlend, std::cref(blend_.Bitmap()), blend_.Amount(),
       true);
  when(color_ != clNone, &TfcBitmap::Colorize, color.Red, color.Green, color.Blue);
  // Half of each part is added: a tint with red 200 adds 100.
  when(tint_ != clNone, &TfcBitmap::AddColor, tint.Red / 2, tint.Green / 2, tint.Blue / 2);
  when(sponge_ != 0, &TfcBitmap::Sponge, sponge_);
  // Off is -1 here, so 0 is an amount that is applied.
  when(saturation_ != -1, &TfcBitmap::Saturation, saturation_);
  when(blur_ != 0, &TfcBitmap::GaussianBlur, blur_);
  when(embossed_, &TfcBitmap::Emboss);
  when(inverted_, &TfcBitmap::Invert);
  when(contrast_ != 0, &TfcBitmap::Contrast, contrast_);
  when(sharpen_ != 0, &TfcBitmap::Sharpen, sharpen_);
  when(mirrored_, &TfcBitmap::Flip, true);
  when(upside_down_, &TfcBitmap::Flip, false);
  when(wave_.XDiv() && wave_.YDiv() && wave_.Ratio(), &TfcBitmap::Wave, wave_.XDiv(), wave_.YDiv(), wave_.Ratio(),
       wave_.Wrap());
  when(rotation_.Angle() != 0, &TfcBitmap::Rotate, TPoint{rotation_.CenterX(), rotation_.CenterY()}, rotation_.Angle());
  return effects;
}

bool TfcBitmapOptions::HasEffects() { return !Effects().empty(); }

void TfcBitmapOptions::Render(const TGraphic& picture, TSize size, TfcBitmap& target) {
  if (picture.Width() == size.Width && picture.Height() == size.Height) {
    target.Assign(picture);
  } else if (Tile) {
    target.SetSize(size.Width, size.Height);
    fcTileGraphic(picture, *target.Canvas(), {0, 0, size.Width, size.Height});
  } else {
    target.Assign(picture);
    target.LoadFromBitmap(target.Stretched(size.Width, size.Height, target.SmoothStretching));
  }
  // Effects run after the resizing, so a rotation centre counts in pixels of the target: for a
  // picture 100 wide shown at 200, X 100 is the middle.
  for (const auto& effect : Effects()) effect(target);
}
