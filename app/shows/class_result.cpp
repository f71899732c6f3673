/*
 * Lets the user fill in the current row of VisitResultsTable. FormCreate reads OneJudgePerClass
 * and keeps the answer as the enabled state of JudgeSpinEdit, which HasOneJudge asks for later.
 * With one judge, CopyToJudge stores the place and points of the class as those of judge 1, on
 * opening and again on Ok. With several, JudgeSpinEdit binds the same three edits to the numbered
 * fields of one judge after the other.
 */
#include "app/shows/class_result.h"

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/lists/list_editors.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/ui/refusal.h"

PUBLISHED(TEditClassInShowForm) {
  COMPONENTS(ClassEdit, DudidEdit, PointSystemEdit, JudgeEdit, PlaceEdit, NumRidersEdit, ClassPointEdit, JudgeSpinEdit,
             JudgePlaceEdit, JudgePointsEdit, PrizeMoneyEdit, ClassFeeEdit, JudgeLabel, JudgeNumLabel, NewClassBtn,
             NewDudidBtn, OkBtn, CancelBtn);
  HANDLERS(FormCreate, OkBtnClick, NewClassBtnClick, NewDudidBtnClick, NewJudgeBtnClick, NewPointBtnClick,
           JudgeSpinEditChange, PlaceEditChange, ClassPointEditChange);
}

bool TEditClassInShowForm::EditClassResult() {
  const TOwned<TEditClassInShowForm> form(New<TEditClassInShowForm>(nullptr));
  return ShowWithLists(*form);
}

void TEditClassInShowForm::FormCreate(TObject*) {
  const bool several = !DataModule1->VisitTable->FieldByName("OneJudgePerClass").AsBoolean();
  // This must come before CopyToJudge, which does nothing while JudgeSpinEdit is enabled.
  for (TControl* edit : {JudgeSpinEdit, JudgePlaceEdit, JudgePointsEdit}) edit->SetEnabled(several);
  JudgeSpinEdit->SetVisible(several);
  // JudgeSpinEdit is hidden then, so the label's Alt key has to lead to the judge's name instead.
  if (!several) JudgeLabel->SetFocusControl(JudgeEdit);
  CopyToJudge();
}

void TEditClassInShowForm::OkBtnClick(TObject*) {
  // New names are offered first: one that is added on a yes counts as picked in the checks below.
  if (!OfferNewNames(*this) || !TextsFit(*this)) return;
  const auto refuse = [](TTextNumber why, TWinControl& edit) { Tell(why), edit.SetFocus(); };
  if (ClassEdit->GetDisplayValue().empty()) return refuse(txPickClass, *ClassEdit);
  if (DudidEdit->GetDisplayValue().empty()) return refuse(txPickHorse, *DudidEdit);
  // As many riders as the place are enough: place 2 of 2 passes, 3 of 2 does not. An empty number
  // of riders reads as 0, so place 1 is refused.
  if (NumRidersEdit->Field()->AsInteger() < PlaceEdit->Field()->AsInteger())
    return refuse(txPlaceAboveRiders, *PlaceEdit);
  // Place and points may have been changed since FormCreate copied them.
  CopyToJudge();
  SetModalResult(mrOk);
}

void TEditClassInShowForm::NewClassBtnClick(TObject*) { EditNames(*ClassEdit, TClassForm::EditClasses); }
void TEditClassInShowForm::NewDudidBtnClick(TObject*) { EditNames(*DudidEdit, TDudidForm::EditHorses); }
void TEditClassInShowForm::NewJudgeBtnClick(TObject*) { EditNames(*JudgeEdit, TJudgeForm::EditJudges); }
void TEditClassInShowForm::NewPointBtnClick(TObject*) {
  EditNames(*PointSystemEdit, TPointSystemForm::EditPointSystems);
}

// --- Judges ----------------------------------------------------------------------------------------------------------

bool TEditClassInShowForm::HasOneJudge() const { return !JudgeSpinEdit->Enabled(); }

void TEditClassInShowForm::CopyToJudge() {
  if (!HasOneJudge()) return;
  const TDataSet& result = *DataModule1->VisitResultsTable;
  result.FieldByName("JudgePlace1").Assign(result.FieldByName("Place"));
  result.FieldByName("JudgePoints1").Assign(result.FieldByName("ClassPoints"));
}

// The fields show the next judge only when they can hold what was typed for this one.
void TEditClassInShowForm::JudgeSpinEditChange(TObject*) {
  const std::string slot = IntToStr(static_cast<int>(JudgeSpinEdit->CheckValue(JudgeSpinEdit->Value())));
  // Nothing is bound anew for the judge already shown. This also ends the matter if setting the
  // number back below calls the handler again.
  if (slot == JudgeNumLabel->Caption()) return;
  // JudgeNumLabel still has the number of the judge whose fields are shown, so the spin edit can
  // go back to it.
  for (TWinControl* edit : std::initializer_list<TWinControl*>{JudgeEdit, JudgePlaceEdit, JudgePointsEdit})
    if (!TextsFit(*edit)) return JudgeSpinEdit->SetValue(StrToInt(JudgeNumLabel->Caption()));
  JudgeNumLabel->SetCaption(slot);
  // With slot "3" the edits write to JudgeNum3, JudgePlace3 and JudgePoints3.
  JudgeEdit->SetDataField("JudgeNum" + slot);
  JudgePlaceEdit->SetDataField("JudgePlace" + slot);
  JudgePointsEdit->SetDataField("JudgePoints" + slot);
}

// The judge's grey fields show what is typed for the class; CopyToJudge stores it.
void TEditClassInShowForm::PlaceEditChange(TObject*) {
  if (HasOneJudge()) JudgePlaceEdit->SetText(PlaceEdit->Text());
}

void TEditClassInShowForm::ClassPointEditChange(TObject*) {
  if (HasOneJudge()) JudgePointsEdit->SetText(ClassPointEdit->Text());
}
