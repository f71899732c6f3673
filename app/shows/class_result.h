#pragma once

#include "platform/ui/form.h"

class TDataSource;
class TField;
class TfcLabel;
class TmeFocusImage;
class TwwDBEdit;
class TwwDBLookupCombo;
class TwwDBSpinEdit;

// One class result of a show visit. Where a class has one judge, the judge's place and points follow those of the
// class; otherwise the user chooses among six judges and writes what each of them gave.
class TEditClassInShowForm : public TForm {
  CLASS_OF(TEditClassInShowForm, TForm)
 public:
  using TForm::TForm;

  // Edits the current result of the visit that is being written. It is in edit or insert state and stays so: true when
  // the user said Ok.
  static bool EditClassResult();

  TwwDBLookupCombo *ClassEdit = nullptr, *DudidEdit = nullptr, *PointSystemEdit = nullptr, *JudgeEdit = nullptr;
  TwwDBSpinEdit *PlaceEdit = nullptr, *NumRidersEdit = nullptr, *ClassPointEdit = nullptr, *JudgeSpinEdit = nullptr,
                *JudgePlaceEdit = nullptr, *JudgePointsEdit = nullptr;
  TwwDBEdit *PrizeMoneyEdit = nullptr, *ClassFeeEdit = nullptr;
  TfcLabel *JudgeLabel = nullptr, *JudgeNumLabel = nullptr;
  TmeFocusImage *NewClassBtn = nullptr, *NewDudidBtn = nullptr, *NewJudgeBtn = nullptr, *NewPointBtn = nullptr,
                *OkBtn = nullptr, *CancelBtn = nullptr;
  TDataSource* DataSource1 = nullptr;  // the visit's results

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

 private:
  bool HasOneJudge() const;
  void CopyToJudge();  // the place and points of the class
  bool ReturnToJudge();
  double SystemPoints(std::int64_t place) const;  // under the result's point system; 0 where it has none

  std::int64_t place_ = 0;  // the place in the class, as it was last
  int height_ = 0;          // for which the rows stand where they do
};
