#pragma once

#include "platform/ui/application.h"

// The main window.
class TMainForm : public TForm {
  CLASS_OF(TMainForm, TForm)
 public:
  using TForm::TForm;
};
