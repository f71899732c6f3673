#pragma once

#include <optional>

#include "app/book/texts.h"
#include "app/shows/row_form.h"

class TDataSet;
class TField;
class TfcLabel;
class TwwDBEdit;
class TwwDBLookupCombo;
class TwwDBSpinEdit;

// One class result of a show visit. Where a class has one judge, the judge's place and points follow those of the
// class; otherwise the user chooses among six judges and writes what each of them gave.
class TEditClassInShowForm : public TVisitRowForm {
  CLASS_OF(TEditClassInShowForm, TVisitRowForm)
 public:
  using TVisitRowForm::TVisitRowForm;

  static bool EditClassResult();  // the current one; true when the user said Ok
  static std::optional<TTextNumber> WhatIsMissing(const TDataSet& result);  // what Ok would say

  TwwDBLookupCombo *ClassEdit = nullptr, *DudidEdit = nullptr, *PointSystemEdit = nullptr, *JudgeEdit = nullptr;
  TwwDBSpinEdit *PlaceEdit = nullptr, *NumRidersEdit = nullptr, *ClassPointEdit = nullptr, *JudgeSpinEdit = nullptr,
                *JudgePlaceEdit = nullptr, *JudgePointsEdit = nullptr;
  TwwDBEdit *PrizeMoneyEdit = nullptr, *ClassFeeEdit = nullptr;
  TfcLabel *JudgeLabel = nullptr, *JudgeNumLabel = nullptr;
  TmeFocusImage *NewClassBtn = nullptr, *NewDudidBtn = nullptr, *NewJudgeBtn = nullptr, *NewPointBtn = nullptr;

  void FormCreate(TObject*);
  void FormResize(TObject*);
  void OkBtnClick(TObject*);
  void NewClassBtnClick(TObject*);
  void NewDudidBtnClick(TObject*);
  void NewJudgeBtnClick(TObject*);
  void NewPointBtnClick(TObject*);
  void JudgeSpinEditChange(TObject*);
  void JudgeSpinEditKeyDown(TObject*, int& key, TShiftState shift);
  void PlaceEditChange(TObject*);
  void ClassPointEditChange(TObject*);
  void DataSource1DataChange(TObject*, TField* field);

 protected:
  std::optional<TTextNumber> Missing(const TDataSet& row) const override { return WhatIsMissing(row); }

 private:
  static bool HasGiven(int judge);
  static bool HasGivenAlone();  // the first judge
  bool HasOneJudge() const;
  void CopyToJudge();            // the place and points of the class
  static double JudgesPoints();  // together
  void FollowJudges(double before);
  int JudgeWithHighPlace() const;
  bool ReturnToJudge();
  bool WritesAnother() const;
  void GoToNextJudge();
  void FollowPlace(const TField& field);
  double SystemPoints(std::int64_t place) const;  // under the result's point system; 0 where it has none

  std::int64_t place_ = 0;  // the place in the class, as it was last
  int height_ = 0;          // for which the rows stand where they do
  bool by_digit_ = false;   // the judge was chosen
};
