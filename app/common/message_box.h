#pragma once

#include <string>

#include "app/book/texts.h"
#include "platform/core/datetime.h"
#include "platform/ui/form.h"

class TfcLabel;
class TmeFocusImage;

enum TMsgButton { mbYes, mbNo, mbOk, mbCancel, mbAbort };
using TMsgButtons = TSet<TMsgButton>;

// Every question and notice of the program.
//
//   if (Ask(txDelete)) ...          Tell(txNameRequired);          Tell(error.what());
bool Ask(const std::string& question);  // Yes and No; the close box and Escape are No
bool Ask(TTextNumber question);

// The answer that destroys never stands in front, and what is typed on by somebody who has not read the question leads
// to none (platform/ui/doorman.h): it takes Alt with its letter, an arrow key or the mouse.

// Whether something goes: a row, a picture, a rider with all she has.
bool AskToDelete(const std::string& question);
bool AskToDelete(TTextNumber question = txDelete);

// "Do you want to save your changes?" mrYes, mrNo, or mrCancel: Escape and the close box mean "go on", nothing is lost.
int AskToSave();

// Asks about a day that is still to come. There is no No: the Alt+N of her next page would press it. Offer the same day
// again if she does not mean it, not the one a year before: it lends its year to the "6/14" that she types there.
bool MeansDayToCome(TDateTime date);
bool MeansDay(TDateTime date);  // for a new page: asks only if it is weeks ahead, the other days she means

void Tell(const std::string& notice);  // Ok. What is typed on must not reach the field that the notice is about
void Tell(TTextNumber notice);

void SaveSettingsOrTell();  // says why they could not be saved

class TMsgForm : public TForm {
  CLASS_OF(TMsgForm, TForm)
 public:
  using TForm::TForm;

  // Answers mrYes, mrNo, mrOk, mrCancel or mrAbort; the close box answers mrCancel. At most two buttons show: Yes or
  // Ok, and No, Cancel or Abort, the first of each that is asked for. `destroys`: the answer by which something is
  // lost, mrYes or mrNo. Escape presses the negative button unless it is that one.
  static int ShowMsg(const std::string& text, TMsgButtons buttons, TModalResult destroys = mrNone);

  TfcLabel* MsgLabel = nullptr;
  TmeFocusImage *OkBtn = nullptr, *YesBtn = nullptr, *CancelBtn = nullptr, *NoBtn = nullptr, *AbortBtn = nullptr;

  void OkBtnClick(TObject*);      // Ok and Yes
  void CancelBtnClick(TObject*);  // Cancel, No and Abort

 protected:
  bool DialogKey(int key, TShiftState shift) override;

 private:
  void ShowText(const std::string& text);
  void ShowButtons(TModalResult destroys);

  TMsgButtons buttons_;
};
