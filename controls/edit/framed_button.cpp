/*
 * Publishes four pixel offsets and passes each change through one setter, which stores the value
 * and then updates the owner, so that assigning a whole set updates it four times.
 */
#include "controls/edit/framed_button.h"

#include "platform/core/published.h"

PUBLISHED(TwwWinButtonIndents) {
  PROPERTY(ButtonX, 0);
  PROPERTY(ButtonY, 0);
  PROPERTY(TextX, 0);
  PROPERTY(TextY, 0);
}

void TwwWinButtonIndents::Set(int& member, int pixels) {
  member = pixels;
  if (owner_) UpdateControl(*owner_);
}

void TwwWinButtonIndents::Assign(const TObject& source) {
  auto* indents = dynamic_cast<const TwwWinButtonIndents*>(&source);
  if (!indents) return inherited::Assign(source);
  SetButtonX(indents->button_x_);
  SetButtonY(indents->button_y_);
  SetTextX(indents->text_x_);
  SetTextY(indents->text_y_);
}
