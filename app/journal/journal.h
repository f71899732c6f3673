#pragma once

#include "app/common/child_window.h"
#include "app/common/date_dialog.h"

class TField;
class TPanel;
class TSpeedButton;
class TSpellDlg;
class TfcColorCombo;
class TfcFontCombo;
class TfcLabel;
class TwwDBComboBox;
class TwwDBLookupCombo;
class TwwDBRichEdit;

void ShowJournal();  // of the current user, at the earliest entry

// The diary: one entry for each date, one on the page. The format bar (format_bar.cpp) shows while one is written.
class TJournalForm : public TWritingForm {
  CLASS_OF(TJournalForm, TWritingForm)
 public:
  using TWritingForm::TWritingForm;

  TwwDBRichEdit* RichEdit = nullptr;
  TwwDBLookupCombo* DateSelector = nullptr;
  TfcLabel *JournalLabel = nullptr, *NoDataLabel = nullptr;
  TmeFocusImage *SpellBtn = nullptr, *PrintBtn = nullptr;
  TAction *SpellCheck = nullptr, *PrintJournal = nullptr;
  TSpellDlg* SpellDlg = nullptr;

  void FormCreate(TObject*);
  void FormKeyPress(TObject*, char& key);
  void UserSourceDataChange(TObject*, TField*);
  void DataSource1StateChange(TObject*);
  void DataSource1DataChange(TObject*, TField* field);
  void DataSetInsert1Execute(TObject*);
  void DataSetDelete1Execute(TObject*);
  void SpellCheckExecute(TObject*);
  void PrintJournalExecute(TObject*);

  // --- The format bar ------------------------------------------------------------------------------------------
  TPanel* EditPanel = nullptr;
  TfcFontCombo* FontNameCombo1 = nullptr;
  TwwDBComboBox* FontSizeCombo = nullptr;
  TfcColorCombo* fcColorCombo1 = nullptr;
  TSpeedButton *BoldButton = nullptr, *ItalicButton = nullptr, *UnderlineButton = nullptr, *ColorButton = nullptr;
  TAction *EditCut = nullptr, *EditCopy = nullptr, *EditPaste = nullptr, *EditUndo = nullptr, *EditRedo = nullptr;

  void UpdateFormatButtons(TObject* = nullptr);
  void EditPasteUpdate(TObject*);
  void StyleExecute(TObject* action);  // the action's Tag is the TFontStyle
  void ColorExecute(TObject*);
  void ColorComboCloseUp(TObject*, bool);
  void FontNameComboExit(TObject*);
  void FontSizeComboExit(TObject*);
  void FontNameComboCloseUp(TObject*, bool);
  void FontSizeComboCloseUp(TwwDBComboBox*, bool);
  void EditCutExecute(TObject*);
  void EditCopyExecute(TObject*);
  void EditPasteExecute(TObject*);
  void EditUndoExecute(TObject*);
  void EditRedoExecute(TObject*);

 private:
  friend void ShowJournal();
  TwwDBRichEdit& TextEdit() override { return *RichEdit; }
  void NewEntry(TDateTime date);
  void SaveRow() override;
  void BackToText();
};

extern TRef<TJournalForm> JournalForm;  // while it is open

// Asks for the date of a new entry: one that has none yet.
class TGetJournalDateForm : public TDateDialog {
  CLASS_OF(TGetJournalDateForm, TDateDialog)
 public:
  using TDateDialog::TDateDialog;
  static bool Execute(TDateTime& date);

  void OkBtnClick(TObject*) override;
};
