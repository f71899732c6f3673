#pragma once

#include <string>

#include "platform/ui/form.h"

class TAction;
class TField;
class TImage;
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

  static void OpenShowResults();  // on the earliest visit

  TfcLabel *ShowTitleLabel = nullptr, *ShowResultsLabel = nullptr, *GridLabel = nullptr, *NoDataLabel = nullptr,
           *ResultsLabel = nullptr;
  TwwDBGrid* ResultsGrid = nullptr;
  TImage* RibbonImage = nullptr;
  TwwDBLookupCombo* DateSelector = nullptr;
  TmeFocusImage *PrevBtn = nullptr, *NextBtn = nullptr, *NewBtn = nullptr, *EditBtn = nullptr, *DelBtn = nullptr,
                *PrintBtn = nullptr, *PointBtn = nullptr, *FeesBtn = nullptr, *MoneyBtn = nullptr, *CostsBtn = nullptr,
                *ExitBtn = nullptr;
  TAction *DataSetInsert1 = nullptr, *DataSetEdit1 = nullptr, *DataSetDelete1 = nullptr, *DataSetPost1 = nullptr,
          *DataSetCancel1 = nullptr, *PrintShow = nullptr, *CalcPoints = nullptr, *CalcMoney = nullptr;

  void FormCreate(TObject*);
  void FormClose(TObject*, TCloseAction& action);
  void ExitBtnClick(TObject*);
  void PrevBtnClick(TObject* sender);  // the next visit when the sender's Tag is 1
  void ResultsGridDblClick(TObject*);
  void ResultsGridResize(TObject*);
  void DataSource1DataChange(TObject*, TField* field);  // of the visits
  void DataSource1StateChange(TObject*);
  void TellStory(TObject*);
  void DataSource2DataChange(TObject*, TField* field);  // of the current visit's results
  void ListStateChange(TObject* source);                // of the users and the shared lists, whose names show here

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

 private:
  void ShowVisit();
  void UpdateCommands();
  std::string Story() const;   // what the right page says about the current result
  std::string Judges() const;  // their part of the story
};

extern TRef<TShowResultsForm> ShowResultsForm;  // while it is open
