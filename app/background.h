#pragma once

#include "platform/ui/form.h"

class TmeFocusImage;
class TwwRadioGroup;

// Asks whether the main window shows the program's own picture or one of the user's.
class TGetBackgroundForm : public TForm {
  CLASS_OF(TGetBackgroundForm, TForm)
 public:
  using TForm::TForm;

  TwwRadioGroup* BackType = nullptr;  // 0: the program's, 1: the user's
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;
};
