#pragma once

#include <string>

#include "platform/ui/form.h"

class TAction;
class TCanvas;
class TField;
class TPageControl;
class TfcLabel;
class TmeFocusImage;
class TwwCheckBox;
class TwwDBGrid;
class TUnsavedWork;

// One show visit of the current user, with its classes and costs. What is changed here is stored all together, by Save
// or by Yes at the close box, or not at all.
class TEditShowForm : public TForm {
  CLASS_OF(TEditShowForm, TForm)
 public:
  using TForm::TForm;

  // Writes a new visit, whose date and show are asked for first, or the current one. The caller forgets what was not
  // saved.
  static void EditShow(bool is_change);
  static void ResumeShow();  // a visit that was being written when the program had to end

  TfcLabel *ShowTitle = nullptr, *DateLabel = nullptr, *NoClassDataLabel = nullptr, *NoCostsDataLabel = nullptr;
  TwwCheckBox* OneJudgePerClassEdit = nullptr;
  TPageControl* PageControl1 = nullptr;
  TwwDBGrid *ResultGrid = nullptr, *CostsGrid = nullptr;
  TmeFocusImage *AddClassBtn = nullptr, *AddCostBtn = nullptr, *OkBtn = nullptr, *CancelBtn = nullptr;
  TAction *InsertClass = nullptr, *EditClass = nullptr, *DeleteClass = nullptr, *PostClass = nullptr,
          *CancelClass = nullptr, *InsertCost = nullptr, *EditCost = nullptr, *DeleteCost = nullptr;

  void FormCreate(TObject*);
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
  void ResultGridDblClick(TObject*);
  void ResultGridDrawTitleCell(TObject*, TCanvas& canvas, TField*, const TRect& rect, bool& default_drawing);
  void GridTitleAttributes(TObject* grid, const std::string& field_name, TFont&, TBrush&, TAlignment& alignment);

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

 private:
  static void Edit(const std::string& show, TUnsavedWork& unsaved, bool changed = false);
  bool Changed() const;
  bool Save();  // false: the user has been told why not
  bool HasDayAndShow();
  void EndClass(bool accepted);
  void EndCost(bool accepted);
  void UpdateClassesPanel();
  void UpdateCostsPanel();

  bool rows_changed_ = false;  // a class or a cost
};
