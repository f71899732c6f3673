#pragma once

#include "platform/ui/form.h"

class TfcLabel;
class TmeFocusImage;
class TwwDBEdit;
class TwwDBLookupCombo;
class TwwDBSpinEdit;

// One class result of a show visit. Where a class has one judge, the judge's place and points are those of the class;
// otherwise the user chooses among six judges and writes what each of them gave.
class TEditClassInShowForm : public TForm {
  CLASS_OF(TEditClassInShowForm, TForm)
 public:
  using TForm::TForm;

  // The current one, which is in edit or insert state and stays so; true when the user said Ok.
  static bool EditClassResult();

  TwwDBLookupCombo *ClassEdit = nullptr, *DudidEdit = nullptr, *PointSystemEdit = nullptr, *JudgeEdit = nullptr;
  TwwDBSpinEdit *PlaceEdit = nullptr, *NumRidersEdit = nullptr, *ClassPointEdit = nullptr, *JudgeSpinEdit = nullptr,
                *JudgePlaceEdit = nullptr, *JudgePointsEdit = nullptr;
  TwwDBEdit *PrizeMoneyEdit = nullptr, *ClassFeeEdit = nullptr;
  TfcLabel *JudgeLabel = nullptr, *JudgeNumLabel = nullptr;
  TmeFocusImage *NewClassBtn = nullptr, *NewDudidBtn = nullptr, *OkBtn = nullptr, *CancelBtn = nullptr;

  void FormCreate(TObject*);
  void OkBtnClick(TObject*);
  void NewClassBtnClick(TObject*);
  void NewDudidBtnClick(TObject*);
  void NewJudgeBtnClick(TObject*);
  void NewPointBtnClick(TObject*);
  void JudgeSpinEditChange(TObject*);
  void PlaceEditChange(TObject*);
  void ClassPointEditChange(TObject*);

 private:
  bool HasOneJudge() const;
  void CopyToJudge();  // the place and points of the class
};
