/*
 * Runs the dialog modally and hands its day back to the caller only when it was closed with mrOk.
 */
#include "app/common/date_dialog.h"

#include "controls/chrome/focus_image.h"
#include "controls/edit/date_time_picker.h"
#include "platform/core/published.h"

PUBLISHED(TDateDialog) {
  COMPONENTS(DateEdit, OkBtn, CancelBtn);
  HANDLERS(OkBtnClick);
}

bool TDateDialog::Choose(TDateTime& date) {
  DateEdit->SetDate(date);
  if (ShowModal() != mrOk) return false;
  date = DateEdit->Date();
  return true;
}
