#include "app/shows/class_result.h"

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/lists/list_editors.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/label.h"
#include "platform/core/format.h"
#include "platform/core/published.h"

PUBLISHED(TEditClassInShowForm) {
  COMPONENT(ClassEdit);
  COMPONENT(DudidEdit);
  COMPONENT(PointSystemEdit);
  COMPONENT(JudgeEdit);
  COMPONENT(PlaceEdit);
  COMPONENT(NumRidersEdit);
  COMPONENT(ClassPointEdit);
  COMPONENT(JudgeSpinEdit);
  COMPONENT(JudgePlaceEdit);
  COMPONENT(JudgePointsEdit);
  COMPONENT(PrizeMoneyEdit);
  COMPONENT(ClassFeeEdit);
  COMPONENT(JudgeLabel);
  COMPONENT(JudgeNumLabel);
  COMPONENT(NewClassBtn);
  COMPONENT(NewDudidBtn);
  COMPONENT(NewJudgeBtn);
  COMPONENT(NewPointBtn);
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  COMPONENT(DataSource1);
  HANDLER(FormCreate);
  HANDLER(OkBtnClick);
  HANDLER(NewClassBtnClick);
  HANDLER(NewDudidBtnClick);
  HANDLER(NewJudgeBtnClick);
  HANDLER(NewPointBtnClick);
  HANDLER(JudgeSpinEditChange);
  HANDLER(PlaceEditChange);
  HANDLER(ClassPointEditChange);
}

bool TEditClassInShowForm::EditClassResult() {
  const TOwned<TEditClassInShowForm> form(New<TEditClassInShowForm>(nullptr));
  return form->ShowModal() == mrOk;
}

void TEditClassInShowForm::FormCreate(TObject*) {
  const bool several = !DataModule1->VisitTable->FieldByName("OneJudgePerClass").AsBoolean();
  JudgeSpinEdit->SetEnabled(several);
  JudgeSpinEdit->SetVisible(several);
  JudgePlaceEdit->SetEnabled(several);
  JudgePointsEdit->SetEnabled(several);
  if (!several) JudgeLabel->SetFocusControl(JudgeEdit);
  JudgeSpinEditChange(this);
  CopyToJudge();
}

void TEditClassInShowForm::OkBtnClick(TObject*) {
  const TDataSet& result = *DataModule1->VisitResultsTable;
  if (ClassEdit->GetDisplayValue().empty()) {
    Tell(txPickClass);
    ClassEdit->SetFocus();
  } else if (DudidEdit->GetDisplayValue().empty()) {
    Tell(txPickHorse);
    DudidEdit->SetFocus();
  } else if (result.FieldByName("NumRiders").AsInteger() < result.FieldByName("Place").AsInteger()) {
    Tell(txPlaceAboveRiders);
    PlaceEdit->SetFocus();
  } else {
    CopyToJudge();
    SetModalResult(mrOk);
  }
}

// From a list one comes back to where its names are chosen.
void TEditClassInShowForm::NewClassBtnClick(TObject*) {
  TClassForm::EditClasses();
  ClassEdit->SetFocus();
}

void TEditClassInShowForm::NewDudidBtnClick(TObject*) {
  TDudidForm::EditHorses();
  DudidEdit->SetFocus();
}

void TEditClassInShowForm::NewJudgeBtnClick(TObject*) {
  TJudgeForm::EditJudges();
  JudgeEdit->SetFocus();
}

void TEditClassInShowForm::NewPointBtnClick(TObject*) { TPointSystemForm::EditPointSystems(); }

// --- Judges ----------------------------------------------------------------------------------------------------------

bool TEditClassInShowForm::HasOneJudge() const { return !JudgeSpinEdit->Enabled(); }

void TEditClassInShowForm::CopyToJudge() {
  if (!HasOneJudge()) return;
  const TDataSet& result = *DataModule1->VisitResultsTable;
  result.FieldByName("JudgePlace1").Assign(result.FieldByName("Place"));
  result.FieldByName("JudgePoints1").Assign(result.FieldByName("ClassPoints"));
}

void TEditClassInShowForm::JudgeSpinEditChange(TObject*) {
  const std::string slot = IntToStr(static_cast<int>(JudgeSpinEdit->Value()));
  JudgeNumLabel->SetCaption(slot);
  JudgeEdit->SetDataField("JudgeNum" + slot);
  JudgePlaceEdit->SetDataField("JudgePlace" + slot);
  JudgePointsEdit->SetDataField("JudgePoints" + slot);
}

// While one types; CopyToJudge writes them.
void TEditClassInShowForm::PlaceEditChange(TObject*) {
  if (HasOneJudge()) JudgePlaceEdit->SetText(PlaceEdit->Text());
}

void TEditClassInShowForm::ClassPointEditChange(TObject*) {
  if (HasOneJudge()) JudgePointsEdit->SetText(ClassPointEdit->Text());
}
