/*
 * Assigns a named picture, and turns the inherited mask round to suit fcDrawMaskedBitmap.
 */
#include "controls/graphic/base/effect_bitmap.h"

#include "platform/core/published.h"
#include "platform/graphics/picture.h"

PUBLISHED(TfcBitmap) {}

bool TfcBitmap::AssignNamed(std::string_view picture) {
  TBitmap bitmap;
  // An unknown name leaves the present picture untouched.
  return FindPicture(picture, bitmap) && (Assign(bitmap), true);
}

TBitmap TfcBitmap::GetMask() const { return inherited::GetMask().Mask(clBlack); }
