#include "app/shows/row_form.h"

#include "app/common/message_box.h"
#include "controls/chrome/focus_image.h"
#include "platform/core/published.h"
#include "platform/data/data_source.h"
#include "platform/data/dataset.h"
#include "platform/ui/session_end.h"

PUBLISHED(TVisitRowForm) {
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  COMPONENT(DataSource1);
  HANDLER(FormCloseQuery);
}

bool TVisitRowForm::EditRow() {
  before_ = Values();
  return ShowModal() == mrOk;
}

TVariants TVisitRowForm::Values() const {
  TVariants values;
  for (const TField* field : DataSource1->DataSet()->Fields())
    if (field->FieldKind() == fkData) values.push_back(field->Value());
  return values;
}

// Writes what is being typed into the row, also when nobody can be asked any more.
bool TVisitRowForm::Changed() {
  try {
    DataSource1->DataSet()->DataEvent(deUpdateRecord);
  } catch (const Exception&) {
    return true;  // it does not fit
  }
  return Values() != before_;
}

// Not by way of the Cancel button: who goes on types where she was.
bool TVisitRowForm::DialogKey(int key, TShiftState shift) {
  if (key == VK_ESCAPE && shift.Empty()) return Close(), true;
  return inherited::DialogKey(key, shift);
}

void TVisitRowForm::FormCloseQuery(TObject*, bool& can_close) {
  if (ModalResult() == mrOk || !Changed() || NobodyToAsk()) return;
  const int answer = AskToSave();
  if (answer == mrYes) OkBtn->Click();  // which says what is missing
  can_close = answer == mrNo || ModalResult() == mrOk;
}
