#pragma once

#include <optional>

#include "app/book/texts.h"
#include "app/common/unsaved_files.h"
#include "platform/ui/form.h"

class TAction;
class TDataSet;
class TDataSource;
class TmeFocusImage;
class TwwDBRichEdit;

// A window inside the main one in which a rider writes rows of one table, one at a time: the journal, the album.
class TWritingForm : public TForm {
  CLASS_OF(TWritingForm, TForm)
 public:
  using TForm::TForm;

  TDataSource* DataSource1 = nullptr;
  TmeFocusImage *NewBtn = nullptr, *EditBtn = nullptr, *DelBtn = nullptr, *SaveBtn = nullptr, *CancelBtn = nullptr,
                *ExitBtn = nullptr, *PrevBtn = nullptr, *NextBtn = nullptr;
  TAction *DataSetInsert1 = nullptr, *DataSetEdit1 = nullptr, *DataSetDelete1 = nullptr, *DataSetPost1 = nullptr,
          *DataSetCancel1 = nullptr;

  // Asks whether to save what has been written. The window stays open with all of it when saving fails, or when the
  // rider answers neither Yes nor No.
  void FormCloseQuery(TObject*, bool& can_close);
  void FormClose(TObject*, TCloseAction& action);
  void DataSetEdit1Execute(TObject*);
  void DataSetPost1Execute(TObject*) { SaveRow(); }
  void DataSetCancel1Execute(TObject*);  // asks the same
  void PrevBtnClick(TObject* sender);
  void ExitBtnClick(TObject*) { Close(); }
  void TextKeyPress(TObject*, char& key);  // drops Escape, which would take back all that was written

  bool Writing() const;
  virtual void CancelRow();  // gives up what is being written, without a question
  void PutAside();           // what is being written waits until the window is opened again; raises EFileError

 protected:
  virtual TwwDBRichEdit& TextEdit() = 0;  // in which the rider writes

  void Open();  // shows the window in its place, with what waits from another time
  TDataSet& Rows() const;
  void NewRow();
  virtual void SaveRow();                // raises the reason when the row cannot be stored
  bool DeleteRow(TTextNumber question);  // false: the answer was No
  void EnableCommands();

 private:
  void InRow(void (TDataSet::*command)());
  bool Changed();  // true: something was written since the edit began
  void WriteOn();  // puts the caret behind the text
  void WriteUnsaved(TMemIniFile& rows);
  void TakeUpUnsaved();
  bool FindRow(const TMemIniFile& rows);  // goes to the one that holds what they have under "Before"

  std::optional<TUnsavedWork> unsaved_;  // while the window is open
};
