#pragma once

#include "platform/ui/form.h"

class TDataSource;

// A window inside the main one in which a rider writes rows of one table, one at a time: the journal, the album.
class TWritingForm : public TForm {
  CLASS_OF(TWritingForm, TForm)
 public:
  using TForm::TForm;

  TDataSource* DataSource1 = nullptr;

  // Asks about what is being written. The window stays, with all of it, when it is to be saved and cannot be.
  void FormCloseQuery(TObject*, bool& can_close);
  void FormClose(TObject*, TCloseAction& action);
  void ExitBtnClick(TObject*);

  // Gives it up without a question.
  virtual void CancelRow() = 0;

 protected:
  void Open();  // in its place, with the focus
  bool Writing() const;
  virtual void SaveRow() = 0;  // says what keeps it from that

  // False: it failed, and the rider has been told why. Another copy of the program may have deleted her: then the
  // window is gone too.
  bool NewRow();
  bool EditRow();
  bool DeleteRow();
  bool PostRow();

  // After commands have been enabled and disabled: the focus may have been on one that has gone grey.
  void KeepFocus(bool had_it);
};
