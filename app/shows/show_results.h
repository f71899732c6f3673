#pragma once

#include <string>
#include <vector>

#include "app/common/date_list.h"
#include "platform/core/variant.h"
#include "platform/ui/form.h"

class TAction;
class TDataSet;
class TDataSource;
class TField;
class TImage;
class TfcImageForm;
class TfcLabel;
class TmeFocusImage;
class TwwDBGrid;
class TwwDBLookupCombo;

// The current user's show visits, an open book inside the main window: the classes of a visit on the left page, the
// story of the chosen one on the right. There is one such window at most.
class TShowResultsForm : public TForm {
  CLASS_OF(TShowResultsForm, TForm)
 public:
  using TForm::TForm;
  ~TShowResultsForm() override;

  static void OpenShowResults();  // on the latest visit

  TfcImageForm* fcImageForm1 = nullptr;
  TfcLabel *ShowTitleLabel = nullptr, *ShowResultsLabel = nullptr, *GridLabel = nullptr, *NoDataLabel = nullptr,
           *ResultsLabel = nullptr;
  TwwDBGrid* ResultsGrid = nullptr;
  TImage* RibbonImage = nullptr;
  TwwDBLookupCombo* DateSelector = nullptr;
  TmeFocusImage *PrevBtn = nullptr, *NextBtn = nullptr, *NewBtn = nullptr, *EditBtn = nullptr, *DelBtn = nullptr,
                *PrintBtn = nullptr, *PointBtn = nullptr, *FeesBtn = nullptr, *MoneyBtn = nullptr, *CostsBtn = nullptr,
                *ExitBtn = nullptr;
  TAction *DataSetInsert1 = nullptr, *DataSetEdit1 = nullptr, *DataSetDelete1 = nullptr, *DataSetPost1 = nullptr,
          *DataSetCancel1 = nullptr, *PrintShow = nullptr, *CalcPoints = nullptr, *CalcMoney = nullptr,
          *CalcFees = nullptr, *CalcShowCosts = nullptr;
  TDataSource *DataSource1 = nullptr, *DataSource2 = nullptr;  // UserShows, Results

  void FormCreate(TObject*);
  void FormClose(TObject*, TCloseAction& action);
  void ExitBtnClick(TObject*);
  void PrevBtnClick(TObject* sender);  // the next visit when the sender's Tag is 1
  void ResultsGridDblClick(TObject*);
  void ResultsGridResize(TObject*);
  void ResultsLabelResize(TObject*);
  void TellStory(TObject*);  // the right page, to those who do not see it
  void DateSelectorBeforeDropDown(TObject*);
  void DateSelectorPerformCustomSearch(TObject*, TDataSet*, const std::string& field, const std::string& value,
                                       bool stored_key, bool& found);
  void DateSelectorCloseUp(TObject*, TDataSet* visits, TDataSet*, bool accept);
  void DataSource1DataChange(TObject*, TField* field);
  void DataSource1StateChange(TObject*);
  void DataSource2DataChange(TObject*, TField* field);
  void ListStateChange(TObject* source);  // a name may have changed, of the user or in one of the shared lists

  void DataSetInsert1Execute(TObject*);
  void DataSetEdit1Execute(TObject*);
  void DataSetDelete1Execute(TObject*);
  void PrintShowExecute(TObject*);
  void CalcPointsExecute(TObject*);
  void CalcMoneyExecute(TObject*);
  void CalcFeesExecute(TObject*);
  void CalcShowCostsExecute(TObject*);

  // The visit editor's two ways out: the visit is stored and becomes the current one, or it is forgotten.
  void DataSetPost1Execute(TObject*);
  void DataSetCancel1Execute(TObject*);

  void VisitSaved();
  void FocusClasses();  // there typing, a blank or an Enter too many does nothing

 private:
  void EditVisit(void (*edit)());
  void ShowVisit();
  void UpdateCommands();
  std::string Story() const;   // what the right page says about the current result
  std::string Judges() const;  // their part of the story

  TDaySearch day_search_;
  std::vector<TVariants> seen_;  // the visit's results and costs, as they were read last
  std::string story_;            // as it was told last
  bool telling_ = false;
  std::string typed_day_, missing_day_;  // she has just asked for that one
  bool saved_ = false;                   // just now, and she has not looked at another class or visit
  int count_ = 0;                        // how many visits there were when the buttons were set
};

extern TShowResultsForm* ShowResultsForm;  // null while the window is not open
