#pragma once

#include "platform/ui/form.h"

class TfcLabel;
class TmeFocusImage;
class TwwDBDateTimePicker;
class TwwRadioGroup;

// Asks what to print of the journal or of the show results, and prints it. A range is one document, in which each entry
// or visit begins a report of its own. The tables are on their rows again afterwards, also when printing has failed.
class TGetPrintDateForm : public TForm {
  CLASS_OF(TGetPrintDateForm, TForm)
 public:
  enum TMode { pmJournal, pmShows };
  TGetPrintDateForm(TComponent* owner, TMode mode) : TForm(owner), mode_(mode) {}

  static void ChoosePrint(TMode mode);

  TwwRadioGroup *JournalPicker = nullptr, *ShowPicker = nullptr;
  TfcLabel *FromLabel = nullptr, *ToLabel = nullptr;
  TwwDBDateTimePicker *FromDateEdit = nullptr, *ToDateEdit = nullptr;
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;

  void FormCreate(TObject*);
  void JournalPickerClick(TObject*);  // in both groups
  void OkBtnClick(TObject*);

 private:
  enum TChoice { pcJustThis, pcRange, pcPoints, pcMoney, pcClassFees, pcShowCosts };
  TChoice Choice() const;
  bool CheckDates();
  void PrintShows();
  void PrintEntries();

  TMode mode_;
};
