#pragma once

#include <optional>
#include <string>

#include "platform/ui/form.h"

class TAction;
class TDataSource;
class TfcLabel;
class TmeEngineTable;
class TmeFocusImage;
class TwwDBEdit;
class TwwDBGrid;
class TwwDBLookupCombo;
class TwwDBSpinEdit;

// Keeps a list in the order of its names, for a window that shows them. Afterwards the list is in the order of its
// numbers again, by which the program finds rows.
class TListOrder {
 public:
  explicit TListOrder(TmeEngineTable& list);
  ~TListOrder();

 private:
  TmeEngineTable& list_;
  std::string before_;
};

// The editors of the lists that all users share. A name can be deleted while nothing refers to it. Each opens with the
// function of its class, which returns when the editor is closed: with the number of the name that was added last, or
// 0. The list then stands at the row chosen last.
//
// All work alike: this class does it, on the table behind DataSource1, which is in the order of its names meanwhile.
// The descendants publish the grid, the name's edit and its label under names of their own.
class TListEditorForm : public TForm {
  CLASS_OF(TListEditorForm, TForm)
 public:
  using TForm::TForm;

  TwwDBGrid* Grid = nullptr;
  TfcLabel *NoDataLabel = nullptr, *NameLabel = nullptr;  // the first is null in the point systems
  TwwDBEdit* NameEdit = nullptr;
  TmeFocusImage *NewBtn = nullptr, *EditBtn = nullptr, *DelBtn = nullptr, *OkBtn = nullptr, *CancelBtn = nullptr,
                *ExitBtn = nullptr;
  TAction *DataSetInsert1 = nullptr, *DataSetEdit1 = nullptr, *DataSetDelete1 = nullptr, *DataSetPost1 = nullptr,
          *DataSetCancel1 = nullptr;
  TDataSource* DataSource1 = nullptr;

  void FormCreate(TObject*);
  void FormDestroy(TObject*);
  void FormCloseQuery(TObject*, bool& can_close);
  void ExitBtnClick(TObject*);
  void GridDblClick(TObject*);

  void DataSetInsert1Execute(TObject*);
  void DataSetInsert1Update(TObject*);
  void DataSetEdit1Execute(TObject*);
  void DataSetEdit1Update(TObject*);
  void DataSetDelete1Execute(TObject*);
  void DataSetDelete1Update(TObject*);
  void DataSetPost1Execute(TObject*);
  void DataSetCancel1Execute(TObject*);
  void DataSource1StateChange(TObject*);

  int Added() const { return added_; }  // the number of the name that was added last; 0: none was

 protected:
  virtual int RowsInGrid() const { return 14; }  // beyond them it has a scroll bar
  virtual bool CheckRow() { return true; }       // false: the user has been told what is wrong
  virtual void ShowEditing(bool /*editing*/) {}  // a row is being written, or no longer

 private:
  TmeEngineTable& Table() const;
  bool IsFixed() const;  // the current row is one of the program's own
  bool Changed() const;  // also where a field cannot hold what was typed there
  void ShowRows();
  void FocusList();

  std::optional<TListOrder> by_name_;
  int added_ = 0;
};

class TCostCategoriesForm : public TListEditorForm {
  CLASS_OF(TCostCategoriesForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static int EditCostCategories();
};

class TJudgeForm : public TListEditorForm {
  CLASS_OF(TJudgeForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static int EditJudges();
};

class TDudidForm : public TListEditorForm {
  CLASS_OF(TDudidForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static int EditHorses();
};

class TClassForm : public TListEditorForm {
  CLASS_OF(TClassForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static int EditClasses();
};

// Lists all shows while it is open. Afterwards Shows is limited to the show of the current visit again.
class TShowForm : public TListEditorForm {
  CLASS_OF(TShowForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static int EditShowNames();
};

// With the points that each place from 1 to 8 gets; they never rise from one place to the next.
class TPointSystemForm : public TListEditorForm {
  CLASS_OF(TPointSystemForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static int EditPointSystems();

  TwwDBSpinEdit& PlaceEdit(int place) const;  // Place1Edit to Place8Edit

 protected:
  int RowsInGrid() const override { return 11; }
  bool CheckRow() override;
  void ShowEditing(bool editing) override;
};

// --- In a dialog whose combos choose from the lists ------------------------------------------------------------------

// Shows the dialog while the lists of its combos are in the order of their names. True: the user said Ok.
bool ShowWithLists(TForm& dialog);

// --- Beside a field that looks a name up in one of the lists ---------------------------------------------------------

// Opens the editor of the field's list. A name that is added there is then chosen in the field.
void EditNames(TwwDBLookupCombo& field, int (*editor)());

// Called by the Ok of the dialog. Where a name was typed that is not in its list, the user is asked whether to add it:
// Yes adds and chooses it, No leads back to the field and returns false.
bool OfferNewNames(const TForm& dialog);
