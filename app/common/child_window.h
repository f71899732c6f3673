#pragma once

#include "app/common/unsaved_files.h"
#include "platform/ui/form.h"

class TCustomRichEdit;
class TDataSource;
class TField;

// A window inside the main one in which a rider writes rows of one table, one at a time: the journal, the album.
class TWritingForm : public TForm {
  CLASS_OF(TWritingForm, TForm)
 public:
  using TForm::TForm;

  TDataSource* DataSource1 = nullptr;

  void FormCloseQuery(TObject*, bool& can_close) { can_close = Settle(); }
  void FormClose(TObject*, TCloseAction& action);
  void ExitBtnClick(TObject*);

  bool Writing() const;

  // Gives it up without a question.
  virtual void CancelRow() = 0;

  // What is being written cannot be saved before the book is repaired. It is taken up when the window opens again.
  void WaitForRepair();

 protected:
  void Open();                                    // in its place, with the focus
  bool Differs(const TField* but_for = nullptr);  // a field of what is being written, from what is stored
  virtual bool Changed() { return Differs(); }    // only then it needs a question
  virtual void SaveRow() = 0;                     // says what keeps it from that
  virtual void WriteOn() {}  // the focus goes back to what is being written, away from the button that asked

  // What is being written when the program has to end waits in a file (app/common/unsaved_files.h) for the next time
  // that she opens the window. The end may be sudden: PutAside asks the tables nothing. It is called now and then while
  // she writes, too, for the power may fail.
  virtual void PutAside() = 0;
  virtual void TakeUpUnsaved() = 0;
  void PutAsideOrForget();  // what is given up: nobody could be asked about it, or she has decided
  void ForgetUnsaved() { ForgetUnsavedFile(unsaved_file_); }

  // Asks whether to save what is being written. False: it is still being written, with every word of it, since she goes
  // on or it cannot be saved.
  bool Settle();

  // False: it failed, and the rider has been told why. Another copy of the program may have deleted her: then the
  // window is gone too.
  bool NewRow();
  bool EditRow();
  bool DeleteRow();
  bool PostRow();  // the text stays open then, so that it can be copied

  // Delete, cut, paste, undo and redo: they change the text without a character.
  static bool ChangesText(const TCustomRichEdit& text, int key, TShiftState shift);

  TUnsavedFile unsaved_file_;  // where what is being written was taken up from, or put aside
};
