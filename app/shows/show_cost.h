#pragma once

#include "platform/ui/form.h"

class TmeFocusImage;
class TwwDBEdit;
class TwwDBLookupCombo;

// One cost of a show visit.
class TEditCategoryInShowForm : public TForm {
  CLASS_OF(TEditCategoryInShowForm, TForm)
 public:
  using TForm::TForm;

  // The current one, which is in edit or insert state and stays so; true when the user said Ok.
  static bool EditShowCost();

  TwwDBLookupCombo* CategoryEdit = nullptr;
  TwwDBEdit* CostEdit = nullptr;
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;

  void OkBtnClick(TObject*);
  void NewCategoryBtnClick(TObject*);
};
