#pragma once

#include "controls/chrome/focus_image.h"
#include "controls/edit/db_edit.h"
#include "controls/graphic/labels/label.h"
#include "platform/ui/form.h"
#include "platform/widgets/panels.h"

// A dialog as the application writes it: members for what its code uses, handlers that the description names.
class THorseForm : public TForm {
  CLASS_OF(THorseForm, TForm)
 public:
  using TForm::TForm;

  TwwDBEdit *NameEdit = nullptr, *BreedEdit = nullptr, *MoneyEdit = nullptr;
  TmeFocusImage *OkButton = nullptr, *CancelButton = nullptr;
  TPanel* Details = nullptr;

  std::string log;  // what the handlers saw

 private:
  void FormCreate(TObject*) { log += "create "; }
  void OkClick(TObject*) { log += "ok "; }
  void NameExit(TObject*) { log += "exit "; }
  void NameEnter(TObject*) { log += "enter "; }
  void LabelClick(TObject*) { log += "label "; }
};
