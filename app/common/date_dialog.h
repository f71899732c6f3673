#pragma once

#include <string>

#include "platform/core/datetime.h"
#include "platform/ui/form.h"

class TmeFocusImage;
class TwwDBDateTimePicker;

// Asks for the day of something new, and for nothing else. Who writes words behind the date has missed Enter: they go
// to what comes next.
class TDateDialog : public TForm {
  CLASS_OF(TDateDialog, TForm)
 public:
  using TForm::TForm;

  TwwDBDateTimePicker* DateEdit = nullptr;
  TmeFocusImage *OkBtn = nullptr, *CancelBtn = nullptr;

  virtual void OkBtnClick(TObject*) = 0;  // the day has to be free

 protected:
  bool DialogChar(char letter) override;
  bool Choose(TDateTime& date);  // begins with that one; false: cancelled, and `date` stays

 private:
  void DateEditKeyPress(char& key);
  void GoOn();  // to what the words are for

  std::string typed_, words_;
  std::string for_next_;      // words that were meant: one letter may be a slip
  TDateTime day_ = 0;         // before the words
  bool only_letters_ = true;  // since the window has come: the day that is offered holds, or one from the calendar
};
