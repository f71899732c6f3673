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
#include "platform/core/resources.h"
#include "platform/ui/application.h"
#include "platform/ui/refusal.h"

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
  HANDLER(FormCreate);
  HANDLER(FormResize);
  HANDLER(OkBtnClick);
  HANDLER(NewClassBtnClick);
  HANDLER(NewDudidBtnClick);
  HANDLER(NewJudgeBtnClick);
  HANDLER(NewPointBtnClick);
  HANDLER(JudgeSpinEditChange);
  HANDLER(JudgeSpinEditKeyDown);
  HANDLER(PlaceEditChange);
  HANDLER(ClassPointEditChange);
  HANDLER(DataSource1DataChange);
}

namespace {

constexpr int MostPlaces = 8;

// "2nd", "1er", "2.", "2°", as on a ribbon: what stands behind the number says nothing more.
void PassOrdinalEnding(TObject* sender, int& key, TShiftState shift) {
  constexpr int point = 0xBE, other_sign = 255;
  const auto& place = dynamic_cast<TwwDBSpinEdit&>(*sender);
  const bool ending = (key >= 'A' && key <= 'Z' &&
                       std::string_view("STNDRHEMAO").find(static_cast<char>(key)) != std::string_view::npos) ||
                      key == point || key == other_sign;
  const bool behind = place.SelLength() == 0 && place.SelStart() > 0;
  if (ending && behind && !shift.Has(ssCtrl) && !shift.Has(ssAlt)) key = 0;
}

bool BeginsName(int key, TShiftState shift) {
  return key >= 'A' && (key <= 'Z' || key >= 0xBA) && !shift.Has(ssCtrl) && !shift.Has(ssAlt);
}

}  // namespace

bool TEditClassInShowForm::EditClassResult() {
  const TDataModule1& book = *DataModule1;
  const TListOrder classes(*book.ClassTable), horses(*book.HorsesTable), judges(*book.JudgesTable);
  const TOwned<TEditClassInShowForm> form(New<TEditClassInShowForm>(nullptr));
  const double judges_points = JudgesPoints();
  const bool alone = HasGivenAlone();
  if (!form->EditRow("ClassNum;DudidNum;Place")) return false;
  // Who unticks the box for one judge late writes his points over those of the class, which he had got.
  const bool had_copy = alone && !HasGivenAlone() && form->HasTyped("JudgePoints1");
  form->FollowJudges(had_copy ? 0 : judges_points);
  return true;
}

void TEditClassInShowForm::FormCreate(TObject*) {
  const bool several = !DataModule1->VisitTable->FieldByName("OneJudgePerClass").AsBoolean();
  JudgeSpinEdit->SetEnabled(several);
  JudgeSpinEdit->SetVisible(several);
  JudgeSpinEdit->OnExit = [this](TObject*) { by_digit_ = false; };
  for (TControl* arrow : JudgeSpinEdit->Controls())  // one press, one judge, however long it lasts
    if (auto* button = dynamic_cast<TwwTimerSpeedButton*>(arrow)) button->AllowTimer = false;
  JudgePlaceEdit->SetEnabled(several);
  JudgePointsEdit->SetEnabled(several);
  for (TwwDBSpinEdit* place : {PlaceEdit, JudgePlaceEdit}) {
    place->SetMaxValue(MostPlaces);
    place->SetLimitReason(LoadStr(txPlaceTooHigh));
    place->OnKeyDown = PassOrdinalEnding;
  }
  for (TwwDBCustomEdit* edit : std::initializer_list<TwwDBCustomEdit*>{PlaceEdit, JudgePlaceEdit, PrizeMoneyEdit,
                                                                       ClassFeeEdit, ClassPointEdit, JudgePointsEdit})
    edit->OnKeyPress = [edit](TObject*, char& key) {  // "-" or "--": so results have it for no place, money or points
      if (key != '-' || edit->SelText() != edit->Text()) return;
      key = 0;
      edit->ReplaceSelection("0");
      edit->SelectAll();
    };
  // The next judge's name, or one Tab too many before the only one's: a blank in it would press Ok.
  OkBtn->OnKeyDown = [this, several](TObject*, int& key, TShiftState shift) {
    if (!BeginsName(key, shift) || (!several && !JudgeEdit->Text().empty())) return;
    const bool refused = HasRefused();
    if (!OkBtn->Focused()) key = 0;  // the rest of it has gone to the question
    if (!refused) several ? GoToNextJudge() : JudgeEdit->SetFocus();
  };
  // A day and Enter: who has pressed Change for New would go on to write that visit into this one.
  ClassEdit->OnCloseUp = [this](TObject*, TDataSet*, TDataSet*, bool) {
    Post(this, [this] {
      if (ClassEdit->Focused() && !ClassEdit->NotListed().empty() && !HasRefusedName(*ClassEdit)) HasRefused();
    });
  };
  if (several) ClassPointEdit->SetMinValue(0), ClassPointEdit->SetZeroIsEmpty(false);  // empty: its judges' points
  if (!several) JudgeLabel->SetFocusControl(JudgeEdit);
  JudgeEdit->EnterGoesOn = !several;  // nothing is left to type: what comes next is for the visit
  place_ = DataModule1->VisitResultsTable->FieldByName("Place").AsInteger();
  height_ = ClientHeight();
  CopyToJudge();
}

// On a small screen its rows stand closer together.
void TEditClassInShowForm::FormResize(TObject*) {
  if (!height_ || height_ == ClientHeight()) return;
  for (TControl* one : Controls())
    if (!one->Anchors().Has(akBottom)) one->SetTop(one->Top() * ClientHeight() / height_);
  height_ = ClientHeight();
}

std::optional<TTextNumber> TEditClassInShowForm::WhatIsMissing(const TDataSet& result) {
  const auto number = [&](const std::string& field) { return result.FieldByName(field).AsInteger(); };
  std::int64_t highest = number("Place");
  for (int judge = 1; judge <= 6; ++judge) highest = std::max(highest, number("JudgePlace" + IntToStr(judge)));
  if (result.FieldByName("ClassName").AsString().empty()) return txPickClass;
  if (result.FieldByName("DudidName").AsString().empty()) return txPickHorse;
  if (highest > MostPlaces) return txPlaceTooHigh;
  if (number("NumRiders") < number("Place")) return txPlaceAboveRiders;
  return {};
}

void TEditClassInShowForm::OkBtnClick(TObject*) {
  const std::optional<TTextNumber> missing = WhatIsMissing(*DataModule1->VisitResultsTable);
  if (!missing) return SetModalResult(mrOk);
  Tell(*missing);
  if (missing == txPickClass)
    ClassEdit->SetFocus();
  else if (missing == txPickHorse)
    DudidEdit->SetFocus();
  else if (const int judge = missing == txPlaceTooHigh ? JudgeWithHighPlace() : 0)
    JudgeSpinEdit->SetValue(judge), JudgePlaceEdit->SetFocus();
  else
    PlaceEdit->SetFocus();
}

void TEditClassInShowForm::NewClassBtnClick(TObject*) { ChooseNewName<TClassForm>(*ClassEdit); }
void TEditClassInShowForm::NewDudidBtnClick(TObject*) { ChooseNewName<TDudidForm>(*DudidEdit); }

// Behind a judge's place or points it is for the next one, as a name that is typed there. One that is not listed yet is
// what it was pressed for.
void TEditClassInShowForm::NewJudgeBtnClick(TObject*) {
  const bool another =
      WritesAnother() && (HasTyped(JudgePlaceEdit->DataField()) || HasTyped(JudgePointsEdit->DataField()));
  const bool adds = JudgeSpinEdit->Enabled() && (another || DataModule1->VisitResultsTable->State() == dsInsert);
  if (adds && !(JudgePlaceEdit->Text() + JudgePointsEdit->Text()).empty()) {
    const bool named = !JudgeEdit->Text().empty();
    if (ReturnToJudge()) return;
    if (!named && !JudgeEdit->Text().empty()) return OkBtn->SetFocus();  // a name typed now is the next one's
    if (named) GoToNextJudge();
  }
  ChooseNewName<TJudgeForm>(*JudgeEdit);
}

void TEditClassInShowForm::NewPointBtnClick(TObject*) { TPointSystemForm::EditPointSystems(); }

// --- Judges ----------------------------------------------------------------------------------------------------------

// A name, a place or points.
bool TEditClassInShowForm::HasGiven(int judge) {
  for (const std::string given : {"JudgeNum", "JudgePlace", "JudgePoints"})
    if (DataModule1->VisitResultsTable->FieldByName(given + IntToStr(judge)).AsFloat() > 0) return true;
  return false;
}

bool TEditClassInShowForm::HasGivenAlone() {
  for (int other = 2; other <= 6; ++other)
    if (HasGiven(other)) return false;
  return true;
}

// One whose placing is the class's. What several have given stays, when the box for one judge is ticked later.
bool TEditClassInShowForm::HasOneJudge() const { return !JudgeSpinEdit->Enabled() && HasGivenAlone(); }

void TEditClassInShowForm::CopyToJudge() {
  if (!HasOneJudge()) return;
  const TDataSet& result = *DataModule1->VisitResultsTable;
  result.FieldByName("JudgePlace1").Assign(result.FieldByName("Place"));
  result.FieldByName("JudgePoints1").Assign(result.FieldByName("ClassPoints"));
}

double TEditClassInShowForm::JudgesPoints() {
  double sum = 0;
  for (int judge = 1; judge <= 6; ++judge)
    sum += DataModule1->VisitResultsTable->FieldByName("JudgePoints" + IntToStr(judge)).AsFloat();
  return sum;
}

// The year counts the points of the class alone: left empty, they are what its judges gave together, and stay so when a
// judge's are corrected. What she has typed there herself is hers.
void TEditClassInShowForm::FollowJudges(double before) {
  TField& points = DataModule1->VisitResultsTable->FieldByName("ClassPoints");
  const bool follow = points.IsNull() || (before > 0 && points.AsFloat() == before && !HasTyped("ClassPoints"));
  if (const double now = JudgesPoints(); follow && now > 0 && JudgeSpinEdit->Enabled()) points.SetAsFloat(now);
}

// 0 when it is the place in the class itself.
int TEditClassInShowForm::JudgeWithHighPlace() const {
  const TDataSet& result = *DataModule1->VisitResultsTable;
  if (result.FieldByName("Place").AsInteger() > MostPlaces) return 0;
  int judge = 1;
  while (result.FieldByName("JudgePlace" + IntToStr(judge)).AsInteger() <= MostPlaces) ++judge;
  return judge;
}

// What the fields of a judge did not take would be forgotten with the next judge's first key.
bool TEditClassInShowForm::ReturnToJudge() {
  return HasRefused(*JudgeEdit) || ReturnToRefusal(*JudgePlaceEdit) || ReturnToRefusal(*JudgePointsEdit);
}

void TEditClassInShowForm::JudgeSpinEditChange(TObject*) {
  const std::string slot = IntToStr(static_cast<int>(JudgeSpinEdit->CheckValue(JudgeSpinEdit->Value())));
  if (slot == JudgeNumLabel->Caption()) return;
  if (ReturnToJudge()) return JudgeSpinEdit->SetValue(StrToInt(JudgeNumLabel->Caption()));
  by_digit_ = false;
  JudgeNumLabel->SetCaption(slot);
  JudgeEdit->SetDataField("JudgeNum" + slot);
  JudgePlaceEdit->SetDataField("JudgePlace" + slot);
  JudgePointsEdit->SetDataField("JudgePoints" + slot);
}

// Change, for one who meant Add: its judges are not hers. Who has one horse only passes it, and goes on to a judge.
bool TEditClassInShowForm::WritesAnother() const {
  const bool judged = HasNamed(JudgeEdit->DataField()) || HasNamed(JudgePlaceEdit->DataField()) ||
                      HasNamed(JudgePointsEdit->DataField());
  return DataModule1->VisitResultsTable->State() == dsEdit && HasNamed("ClassNum") && (judged || HasNamed("DudidNum"));
}

// Who writes on behind a judge's points begins the next one.
void TEditClassInShowForm::GoToNextJudge() {
  const bool another = WritesAnother();
  int judge = another ? StrToInt(JudgeNumLabel->Caption()) + 1 : 1;
  while (judge <= 6 && !another && HasGiven(judge)) ++judge;
  if (judge > 6) return;
  JudgeSpinEdit->SetValue(judge);
  JudgeEdit->SetFocus();
}

// Nothing but its arrows shows. A digit chooses a judge, too; a letter begins his name. Without a digit, one who has a
// name was not meant in a new class: the arrows are small, and the lower one does nothing at the first judge.
void TEditClassInShowForm::JudgeSpinEditKeyDown(TObject*, int& key, TShiftState shift) {
  if (shift.Has(ssCtrl) || shift.Has(ssAlt)) return;
  if (key >= '1' && key <= '6') {
    JudgeSpinEdit->SelectAll();
    JudgeSpinEdit->ReplaceSelection({static_cast<char>(std::exchange(key, 0))});
    by_digit_ = true;
  } else if (BeginsName(key, shift)) {
    const bool refused = ReturnToJudge();
    if (!JudgeSpinEdit->Focused()) key = 0;  // the rest of it has gone to the question
    if (refused) return;
    const bool begins =
        DataModule1->VisitResultsTable->State() == dsInsert || (WritesAnother() && HasNamed(JudgeEdit->DataField()));
    const bool corrects = by_digit_ || !begins;
    corrects || JudgeEdit->Text().empty() ? JudgeEdit->SetFocus() : GoToNextJudge();
  }
}

// While one types; the row gets them with those of the class.
void TEditClassInShowForm::PlaceEditChange(TObject*) {
  if (HasOneJudge()) JudgePlaceEdit->SetText(PlaceEdit->Text());
}

void TEditClassInShowForm::ClassPointEditChange(TObject*) {
  if (HasOneJudge()) JudgePointsEdit->SetText(ClassPointEdit->Text());
}

// --- Points ----------------------------------------------------------------------------------------------------------

double TEditClassInShowForm::SystemPoints(std::int64_t place) const {
  const TVariant system = DataModule1->VisitResultsTable->FieldByName("PointSystemNum").Value();
  if (system.IsNull() || !DataModule1->PointSystemsTable->FindKey({system})) return 0;
  return DataModule1->PointsForPlace(static_cast<int>(place));
}

void TEditClassInShowForm::DataSource1DataChange(TObject*, TField* field) {
  if (!field) return;
  if (field->FieldName() == "Place") FollowPlace(*field);
  if (field->FieldName() == "Place" || field->FieldName() == "ClassPoints") CopyToJudge();
}

// Points that the point system has given follow the place; others are the rider's own.
void TEditClassInShowForm::FollowPlace(const TField& field) {
  if (field.AsInteger() == place_) return;
  const double before = SystemPoints(std::exchange(place_, field.AsInteger())), now = SystemPoints(place_);
  TField& points = field.DataSet()->FieldByName("ClassPoints");
  if (before != now && points.AsFloat() == before) points.SetValue(now > 0 ? TVariant(now) : TVariant());
}
