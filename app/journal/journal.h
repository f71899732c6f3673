#pragma once

#include <optional>

#include "app/common/child_window.h"
#include "app/common/date_dialog.h"
#include "app/common/date_list.h"
#include "platform/core/datetime.h"
#include "platform/ui/input.h"

class TAction;
class TDataSet;
class TField;
class TPanel;
class TSpeedButton;
class TSpellDlg;
class TfcColorCombo;
class TfcFontCombo;
class TfcLabel;
class TmeFocusImage;
class TwwDBComboBox;
class TwwDBDateTimePicker;
class TwwDBLookupCombo;
class TwwDBRichEdit;

// Opens the current user's journal at her newest entry, or at one that the program's end has kept her from saving.
void ShowJournal();

// The diary: one entry for each date, one on the page. The format bar (format_bar.cpp) shows while one is written.
class TJournalForm : public TWritingForm, private TInputObserver {
  CLASS_OF(TJournalForm, TWritingForm)
 public:
  using TWritingForm::TWritingForm;

  TwwDBRichEdit* RichEdit = nullptr;
  TwwDBLookupCombo* DateSelector = nullptr;
  TfcLabel *JournalLabel = nullptr, *NoDataLabel = nullptr;
  TmeFocusImage *NewBtn = nullptr, *EditBtn = nullptr, *SpellBtn = nullptr, *DelBtn = nullptr, *SaveBtn = nullptr,
                *CancelBtn = nullptr, *PrintBtn = nullptr, *ExitBtn = nullptr, *PrevBtn = nullptr, *NextBtn = nullptr;
  TAction *DataSetInsert1 = nullptr, *DataSetEdit1 = nullptr, *DataSetDelete1 = nullptr, *DataSetPost1 = nullptr,
          *DataSetCancel1 = nullptr, *SpellCheck = nullptr, *PrintJournal = nullptr;
  TSpellDlg* SpellDlg = nullptr;

  void FormCreate(TObject*);
  void UserSourceStateChange(TObject*);
  void DataSource1StateChange(TObject*);
  void DataSource1DataChange(TObject*, TField* field);
  void FormClose(TObject* sender, TCloseAction& action);
  void DataSetInsert1Execute(TObject*);
  void EditBtnClick(TObject*);  // she writes on at the end
  void DataSetPost1Execute(TObject*) { SaveRow(); }
  void DataSetCancel1Execute(TObject*) { Settle(); }
  void DataSetDelete1Execute(TObject*);
  void ExitBtnClick(TObject* sender);
  void PrevBtnClick(TObject* sender);
  void DateSelectorPerformCustomSearch(TObject*, TDataSet*, const std::string& field, const std::string& value,
                                       bool stored_key, bool& found);
  void DateSelectorCloseUp(TObject*, TDataSet* entries, TDataSet*, bool accept);
  void RichEditKeyDown(TObject*, int& key, TShiftState shift);
  void RichEditKeyPress(TObject*, char& key);
  void FindExecute(TObject*);
  void FindNextExecute(TObject*);
  void SpellCheckExecute(TObject*);
  void PrintJournalExecute(TObject*);
  void CancelRow() override;

  // --- The format bar ------------------------------------------------------------------------------------------
  TPanel* EditPanel = nullptr;
  TfcFontCombo* FontNameCombo1 = nullptr;
  TwwDBComboBox* FontSizeCombo = nullptr;
  TfcColorCombo* fcColorCombo1 = nullptr;
  TSpeedButton *BoldButton = nullptr, *ItalicButton = nullptr, *UnderlineButton = nullptr, *ColorButton = nullptr;
  TAction *EditCut = nullptr, *EditCopy = nullptr, *EditPaste = nullptr, *EditUndo = nullptr, *EditRedo = nullptr;

  void UpdateFormatButtons(TObject* = nullptr);
  void EditPasteUpdate(TObject*);
  void StyleExecute(TObject* action);  // its Tag is the TFontStyle
  void ColorExecute(TObject*);
  void ColorComboCloseUp(TObject*, bool select);
  void FontNameComboChange(TObject*);
  void FontSizeComboChange(TObject*);
  void FontSizeComboClick(TObject*);
  void FontSizeComboKeyDown(TObject*, int& key, TShiftState shift);
  void FontNameComboCloseUp(TObject*, bool select);
  void FontSizeComboCloseUp(TwwDBComboBox*, bool select);
  void EditCutExecute(TObject*);
  void EditCopyExecute(TObject*);
  void EditPasteExecute(TObject*);
  void EditUndoExecute(TObject*);
  void EditRedoExecute(TObject*);

 private:
  friend void ShowJournal();
  void LetButtonsAnswerOnce();
  void LeaveBy(TWinControl& way);  // is grey while she writes
  bool Observe(const TInput& input) override;
  bool Changed() override;
  void SaveRow() override;
  bool SettleDate();  // of a new entry, before it is stored; false: she goes on writing
  void WriteOn() override { BackToText(); }
  std::string PageText() const;
  void NoteWhatIsStored();
  bool BeginEntry(TDateTime date);
  bool ReadyToWrite();
  bool BeginChange();
  void GoOn();
  void ShowOrHideEditor();
  void UpdateNavButtons();
  void BackToText();
  void PutAside() override;
  void TakeUpUnsaved() override;

  // FingerprintOf the stored text that is being changed; 0: a new entry. Nothing while none is written.
  std::optional<std::uint64_t> stored_;
  TDaySearch day_search_;
  bool caret_set_ = false;              // she has clicked into the page or moved the caret there since it came
  TDateTime missing_day_ = 0;           // she has asked for it, has no entry there, and has not turned the page since
  bool chosen_there_ = false;           // a day, with the focus still in the box of dates
  bool slipped_ = false;                // a date that she has typed was refused, and she has not turned the page since
  std::int64_t colors_opened_ = -1000;  // when she last asked for them
  int entries_ = 0;                     // when they were last counted
};

extern TRef<TJournalForm> JournalForm;  // while it is open

// Asks for the date of a new entry: one that has none yet.
class TGetJournalDateForm : public TDateDialog {
  CLASS_OF(TGetJournalDateForm, TDateDialog)
 public:
  using TDateDialog::TDateDialog;
  // Begins with that one. A day without its year is the one near `copied`, if that is not 0. False: `date` is the last
  // that was refused, or 0.
  static bool Execute(TDateTime& date, TDateTime copied = 0);

  void OkBtnClick(TObject*) override;

 private:
  TDateTime taken_ = 0;  // she has asked for it, and has an entry there
};
