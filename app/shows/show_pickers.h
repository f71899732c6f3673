#pragma once

#include <string>

#include "app/common/date_dialog.h"
#include "platform/core/datetime.h"
#include "platform/ui/form.h"
#include "platform/widgets/typed_word.h"

class TmeFocusImage;
class TwwDBGrid;

// The two questions before a new show visit.

class TGetShowDateForm : public TDateDialog {
  CLASS_OF(TGetShowDateForm, TDateDialog)
 public:
  using TDateDialog::TDateDialog;

  static bool PickShowDate(TDateTime& date);  // on which the current user has no visit yet; false: cancelled

  void OkBtnClick(TObject*) override;
};

class TGetShowNameForm : public TForm {
  CLASS_OF(TGetShowNameForm, TForm)
 public:
  using TForm::TForm;

  // False: cancelled. The two are set in any case, to the row where the list stood. Afterwards Shows is limited to the
  // show of the current visit again.
  static bool PickShowName(std::string& show_name, int& show_num);

  TwwDBGrid* ShowGrid = nullptr;
  TmeFocusImage *OkBtn = nullptr, *NewBtn = nullptr, *CancelBtn = nullptr;

  void FormCreate(TObject*);
  void FormDestroy(TObject*);
  void OkBtnClick(TObject*);  // a double click in the list does the same
  void NewBtnClick(TObject*);
  void ShowGridKeyPress(TObject*, char& key);  // goes to the first name that begins with what is typed
  void ShowGridKeyDown(TObject*, int& key, TShiftState);
  void ShowGridMouseDown(TObject*, TMouseButton, TShiftState, int, int) { typed_.Clear(); }

 private:
  void ShowRows();

  TTypedWord typed_;
};
