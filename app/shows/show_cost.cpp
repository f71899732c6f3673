#include "app/shows/show_cost.h"

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/lists/list_editors.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/db_edit.h"
#include "controls/edit/lookup_combo.h"
#include "platform/core/published.h"
#include "platform/ui/refusal.h"

PUBLISHED(TEditCategoryInShowForm) {
  COMPONENTS(CategoryEdit, CostEdit, OkBtn, CancelBtn);
  HANDLERS(OkBtnClick, NewCategoryBtnClick);
}

bool TEditCategoryInShowForm::EditShowCost() {
  const TOwned<TEditCategoryInShowForm> form(New<TEditCategoryInShowForm>(nullptr));
  return ShowWithLists(*form);
}

void TEditCategoryInShowForm::OkBtnClick(TObject*) {
  if (!OfferNewNames(*this) || !TextsFit(*this)) return;
  if (CategoryEdit->GetDisplayValue().empty()) {
    Tell(txPickClass);
    CategoryEdit->SetFocus();
  } else if (CostEdit->Text().empty()) {
    Tell(txPickCost);
    CostEdit->SetFocus();
  } else if (CategoryEdit->GetDisplayValue() == "Class Fees") {
    Tell(txFeesUnderClasses);
  } else {
    SetModalResult(mrOk);
  }
}

void TEditCategoryInShowForm::NewCategoryBtnClick(TObject*) {
  EditNames(*CategoryEdit, TCostCategoriesForm::EditCostCategories);
}
