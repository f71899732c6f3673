#pragma once

#include "platform/core/datetime.h"
#include "platform/ui/form.h"

class TmeFocusImage;
class TwwDBDateTimePicker;

// Asks for the day of something new.
class TDateDialog : public TForm {
  CLASS_OF(TDateDialog, TForm)
 public:
  using TForm::TForm;

  TwwDBDateTimePicker* DateEdit = nullptr;
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;

  virtual void OkBtnClick(TObject*) = 0;  // accepts a day that is free
  bool Choose(TDateTime& date);           // offers `date` first; false: cancelled, and `date` stays
};
