#pragma once

#include <optional>
#include <string>

#include "app/book/texts.h"
#include "app/common/date_dialog.h"
#include "app/lists/name_search.h"
#include "app/shows/row_form.h"
#include "app/shows/unsaved_visit.h"
#include "platform/core/datetime.h"
#include "platform/ui/form.h"

class TAction;
class TCanvas;
class TDataSet;
class TDataSource;
class TField;
class TPageControl;
class TfcLabel;
class TmeFocusImage;
class TwwCheckBox;
class TwwDBDateTimePicker;
class TwwDBEdit;
class TwwDBGrid;
class TwwDBLookupCombo;

// One show visit of the current user, with its classes and costs. What is changed here is stored all together, by Save
// or by Yes at the close box, or not at all.
class TEditShowForm : public TForm {
  CLASS_OF(TEditShowForm, TForm)
 public:
  using TForm::TForm;

  // A new visit, whose date and show are asked for first, or the current one. Everything is saved or forgotten when
  // this returns; the answer is false also after Save. What is being written when the program has to end without a
  // question waits for ResumeShow, which opens it again; it does nothing when none is waiting.
  static bool EditShow(bool is_change);
  static void ResumeShow();

  TfcLabel *ShowTitle = nullptr, *DateLabel = nullptr, *NoClassDataLabel = nullptr, *NoCostsDataLabel = nullptr;
  TwwCheckBox* OneJudgePerClassEdit = nullptr;
  TwwDBLookupCombo *JudgeEdit = nullptr, *PointSystemEdit = nullptr;  // hidden
  TPageControl* PageControl1 = nullptr;
  TwwDBGrid *ResultGrid = nullptr, *CostsGrid = nullptr;
  TmeFocusImage *AddClassBtn = nullptr, *AddCostBtn = nullptr, *OkBtn = nullptr, *CancelBtn = nullptr;
  TAction *InsertClass = nullptr, *EditClass = nullptr, *DeleteClass = nullptr, *PostClass = nullptr,
          *CancelClass = nullptr, *InsertCost = nullptr, *EditCost = nullptr, *DeleteCost = nullptr,
          *PostShowCost = nullptr, *CancelShowCost = nullptr, *NewJudgeAction = nullptr,
          *NewPointSystemAction = nullptr;
  TDataSource *ShowDS = nullptr, *ResultDS = nullptr, *CostsDS = nullptr;  // the visit, its results, its costs

  void FormCreate(TObject*);
  void FormKeyDown(TObject*, int& key, TShiftState shift);
  void FormCloseQuery(TObject*, bool& can_close);
  void OkBtnClick(TObject*);
  void CancelBtnClick(TObject*);

  void InsertClassExecute(TObject*);
  void InsertClassUpdate(TObject*);
  void EditClassExecute(TObject*);
  void EditClassUpdate(TObject*);
  void DeleteClassExecute(TObject*);
  void DeleteClassUpdate(TObject*);
  void PostClassExecute(TObject*);
  void CancelClassExecute(TObject*);
  void ResultDSStateChange(TObject*);
  void GridResize(TObject*);
  void ResultGridDblClick(TObject*);
  void ResultGridDrawTitleCell(TObject*, TCanvas& canvas, TField*, const TRect& rect, bool& default_drawing);
  void GridTitleAttributes(TObject* grid, const std::string& field_name, TFont&, TBrush&, TAlignment& alignment);
  void GridBeforePaint(TObject* sender);

  void InsertCostExecute(TObject*);
  void InsertCostUpdate(TObject*);
  void EditCostExecute(TObject*);
  void EditCostUpdate(TObject*);
  void DeleteCostExecute(TObject*);
  void DeleteCostUpdate(TObject*);
  void PostShowCostExecute(TObject*);
  void CancelShowCostExecute(TObject*);
  void CostsGridDblClick(TObject*);

  void NewJudgeActionExecute(TObject*);
  void NewPointSystemActionExecute(TObject*);

  bool DialogKey(int key, TShiftState shift) override;

 private:
  static bool Edit(TUnsavedVisit visit, bool is_new);
  bool Save();             // false: the user has been told why not
  bool HasDayAndShow();    // the same
  bool IsWhole(int page);  // of the classes or of the costs; the same
  void GiveUp();
  TVisitRows Rows();  // as they are now
  void PutAside();
  void KeepSoFar();
  void ForgetUnsaved() { ForgetUnsavedFile(visit_.File); }
  void EndClass(bool accepted);
  void EndCost(bool accepted);
  void UpdateClassesPanel();
  void UpdateCostsPanel();

  TUnsavedVisit visit_;    // as it was when the window opened
  bool taken_up_ = false;  // what waited may lack what its dialogs ask for
};

class TGetShowDateForm : public TDateDialog {
  CLASS_OF(TGetShowDateForm, TDateDialog)
 public:
  using TDateDialog::TDateDialog;

  // A date on which the current user has no visit yet; it begins with `date`, or with today. False: cancelled.
  static bool PickShowDate(TDateTime& date);

  void OkBtnClick(TObject*) override;
};

class TGetShowNameForm : public TForm {
  CLASS_OF(TGetShowNameForm, TForm)
 public:
  using TForm::TForm;

  // False: cancelled. The two are set in any case, to the row where the list stood. Afterwards Shows is limited to the
  // show of the current visit again.
  static bool PickShowName(std::string& show_name, int& show_num);

  TwwDBGrid* ShowGrid = nullptr;
  TmeFocusImage *OkBtn = nullptr, *NewBtn = nullptr, *CancelBtn = nullptr;
  TDataSource* DataSource1 = nullptr;  // on Shows

  void FormCreate(TObject*);
  void FormDestroy(TObject*);
  void OkBtnClick(TObject*);  // a double click in the list does the same
  void NewBtnClick(TObject*);
  void ShowGridKeyPress(TObject*, char& key);

 protected:
  bool DialogChar(char letter) override;

 private:
  void UpdateScrollBar();
  void ListEdited();

  TNameSearch search_;
};

class TEditCategoryInShowForm : public TVisitRowForm {
  CLASS_OF(TEditCategoryInShowForm, TVisitRowForm)
 public:
  using TVisitRowForm::TVisitRowForm;

  static bool EditShowCost();                                             // the current one; true when the user said Ok
  static std::optional<TTextNumber> WhatIsMissing(const TDataSet& cost);  // what Ok would say

  TwwDBLookupCombo* CategoryEdit = nullptr;
  TwwDBEdit* CostEdit = nullptr;
  TmeFocusImage* NewCategoryBtn = nullptr;

  void OkBtnClick(TObject*);
  void NewCategoryBtnClick(TObject*);

 protected:
  std::optional<TTextNumber> Missing(const TDataSet& row) const override { return WhatIsMissing(row); }
};
