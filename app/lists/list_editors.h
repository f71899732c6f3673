#pragma once

#include <optional>
#include <string>

#include "app/lists/name_search.h"
#include "platform/ui/form.h"

class TAction;
class TDataSource;
class TfcImageForm;
class TfcLabel;
class TmeEngineTable;
class TmeFocusImage;
class TwwDBEdit;
class TwwDBGrid;
class TwwDBLookupCombo;
class TwwDBSpinEdit;

// A list in another order for as long as this lives. Without an index it is that of its names, where people look for
// one; the program finds its rows by their numbers, in whose order it stands otherwise.
class TListOrder {
 public:
  explicit TListOrder(TmeEngineTable& list, const std::string& index_name = "");
  ~TListOrder();

 private:
  TmeEngineTable& list_;
  std::string before_;
};

// The editors of the lists that all users share. A name can be deleted while nothing refers to it. Each opens with the
// function of its class, which returns when the editor is closed; the list then stands at the row chosen last. What is
// typed into an empty list is its first name.
//
// All work alike: this class does it, on the table behind DataSource1, which is in the order of its names meanwhile.
// The descendants publish the grid, the name's edit and its label under names of their own.
class TListEditorForm : public TForm {
  CLASS_OF(TListEditorForm, TForm)
 public:
  using TForm::TForm;

  TfcImageForm* fcImageForm1 = nullptr;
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
  void BeginName(char letter);  // as New does, with this letter in the edit

  // Somebody has pressed New beside a field and may type the name at once: the first letter begins it, and Ok behind it
  // leads back there. Tab leads on from the name as from any field: what she types at Ok is for the field behind.
  bool AwaitsNewName = false;
  char TypedOn() const { return typed_on_; }                         // '\0': nothing
  const std::vector<std::int64_t>& Added() const { return added_; }  // numbers of rows

  void DataSetInsert1Execute(TObject*);
  void DataSetInsert1Update(TObject*);
  void DataSetEdit1Execute(TObject*);
  void DataSetEdit1Update(TObject*);
  void DataSetDelete1Execute(TObject*);
  void DataSetDelete1Update(TObject*);
  void DataSetPost1Execute(TObject*);
  void DataSetCancel1Execute(TObject*);
  void DataSource1StateChange(TObject*);

 protected:
  bool DialogKey(int key, TShiftState shift) override;
  bool DialogChar(char letter) override;
  virtual bool HasName() const;                  // the row that is being written
  virtual bool CheckRow() { return true; }       // false: the user has been told what is wrong
  virtual void ShowEditing(bool /*editing*/) {}  // a row is being written, or no longer

 private:
  TmeEngineTable& Table() const;
  bool IsFixed() const;  // the current row is one of the program's own
  int AskAboutRow();     // that is being written: mrYes, mrNo, or mrCancel
  void TakeBackRow();
  void KeepWrittenOver();
  bool HasNothingNew() const;
  bool EndRow();
  bool GoOnBehindName(char typed);
  void ShowRows();
  void FocusList();

  std::vector<std::int64_t> added_;
  std::string listed_;  // a name that she knows to be in the list already
  std::optional<TListOrder> by_name_;
  char typed_on_ = '\0';
  bool adds_names_ = false;  // the first name was begun by its first letter, and so are the others
  TNameSearch search_;
};

class TCostCategoriesForm : public TListEditorForm {
  CLASS_OF(TCostCategoriesForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static void EditCostCategories();
};

class TJudgeForm : public TListEditorForm {
  CLASS_OF(TJudgeForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static void EditJudges();
};

class TDudidForm : public TListEditorForm {
  CLASS_OF(TDudidForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static void EditHorses();
};

class TClassForm : public TListEditorForm {
  CLASS_OF(TClassForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static void EditClasses();
};

// Lists all shows while it is open. Afterwards Shows is limited to the show of the current visit again.
class TShowForm : public TListEditorForm {
  CLASS_OF(TShowForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static void EditShowNames();
  static void AddShowName(char letter = '\0');  // the same for a new name, which this letter has begun
};

// With the points that each place from 1 to 8 gets; they never rise from one place to the next.
class TPointSystemForm : public TListEditorForm {
  CLASS_OF(TPointSystemForm, TListEditorForm)
 public:
  using TListEditorForm::TListEditorForm;
  static void EditPointSystems();

  TwwDBSpinEdit& PlaceEdit(int place) const;  // Place1Edit to Place8Edit

 protected:
  bool HasName() const override;
  bool CheckRow() override;
  void ShowEditing(bool editing) override;
};

// Opens the editor of the list that a combo chooses from, and comes back to the combo. A name that was added is chosen;
// of several the one where the list stood, or else the last.
template <class TEditor>
void ChooseNewName(TwwDBLookupCombo& combo);

// For a name that was typed in the combo and is not listed: adds it and chooses it, if she wants that.
bool OfferNewName(TwwDBLookupCombo& combo);
