#pragma once

#include "controls/edit/incremental_search.h"
#include "controls/edit/key_combo.h"
#include "controls/grid/data_grid.h"
#include "platform/ui/form.h"
#include "platform/widgets/buttons.h"

class TwwLookupDlg;

enum TwwDBLookupDlgOption {
  opShowOKCancel,   // the two buttons; Enter, a double click and Escape end the dialog without them, too
  opShowSearchBy,   // the choice of an order, for a table that has indexes and no master
  opGroupControls,  // stored only: the search controls always stand together
  opFixFirstColumn,
  opShowStatusBar,  // "Rec # 3 of 15"
  opDisableReorderColumns
};
ENUM_NAMES(TwwDBLookupDlgOption, opShowOKCancel, opShowSearchBy, opGroupControls, opFixFirstColumn, opShowStatusBar,
           opDisableReorderColumns)
using TwwDBLookupDlgOptions = TSet<TwwDBLookupDlgOption>;

using TwwUserButtonEvent = TEvent<TObject*, TDataSet*>;  // the dialog and its table
using TwwOnInitDialogEvent = TEvent<TwwLookupDlg*>;

struct TwwLookupDlgEvents {  // a control that opens the dialog has them as its own
  TwwUserButtonEvent OnUserButton1Click, OnUserButton2Click;
  TwwOnInitDialogEvent OnInitDialog, OnCloseDialog;
  TNotifyEvent OnSortChange;
};

struct TwwLookupDlgSettings : TwwLookupDlgEvents {
  TwwDBLookupDlgOptions Options{opShowOKCancel, opShowSearchBy};
  TwwDBGridOptions GridOptions{dgTitles, dgIndicator, dgColumnResize,        dgColLines,      dgRowLines,
                               dgTabs,   dgRowSelect, dgAlwaysShowSelection, dgConfirmDelete, dgPerfectRowFit};
  TColor GridColor = clWhite;
  TAlignment GridTitleAlignment = taLeftJustify;
  std::string Caption = "Lookup";
  int MaxWidth = 0, MaxHeight = 209;  // 0: as the screen allows
  TCharCase CharCase = ecNormal;
  std::string UserButton1Caption, UserButton2Caption;  // a button without a caption does not show
  std::string SearchText;                              // the dialog searches for it as soon as it shows
  bool UseTFields = true, PictureMaskFromField = false;
};

// Lets the user choose a record of an open table. True: the table stands at that record. The columns are those of
// `selected` (field_settings.h); when it is empty, the table's visible fields. Control types and picture masks are
// those that `control` publishes. What is typed is searched for in the field by which the table is ordered, when that
// field is a column, else in the first column.
bool ExecuteLookupDlg(TComponent& control, const TStrings& selected, TDataSet& table,
                      const TwwLookupDlgSettings& settings);

class TwwLookupDlg : public TForm {
  CLASS_OF(TwwLookupDlg, TForm)
 public:
  using TForm::TForm;

  TDataSource* DataSource = nullptr;
  TwwIncrementalSearch* SearchEdit = nullptr;
  TwwKeyCombo* SearchByCombo = nullptr;
  TwwDBGrid* Grid = nullptr;
  TControl *SearchCharLabel = nullptr, *SearchByLabel = nullptr, *StatusLabel = nullptr;
  TButton *OKBtn = nullptr, *CancelBtn = nullptr, *UserButton1 = nullptr, *UserButton2 = nullptr;

 private:
  friend bool ExecuteLookupDlg(TComponent&, const TStrings&, TDataSet&, const TwwLookupDlgSettings&);
  void SetTexts();
  void SetUpGrid(const TComponent& control, const TStrings& selected);
  void SetUpSearch();
  void ChooseSearchField();
  void Arrange();
  TDataSet* Table() const;  // null once the table is closed

  void FormShow(TObject*);
  void FormKeyDown(TObject*, int& key, TShiftState shift);
  void SearchEditKeyDown(TObject*, int& key, TShiftState shift);
  void DataChange(TObject*, TField*);
  void SortChange(TObject*);
  void GridDblClick(TObject*);
  void GridCalcTitleAttributes(TObject*, const std::string& field, TFont&, TBrush&, TAlignment& alignment);
  void OKBtnClick(TObject*);
  void UserButtonClick(TObject* sender);

  TwwLookupDlgSettings settings_;
};
