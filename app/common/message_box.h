#pragma once

#include <string>

#include "app/book/texts.h"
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

// An answer by which something is lost is never the one that Enter or Escape gives. Neither Tab nor a plain letter
// leads to it: it takes Left or Right, the mouse, or Alt+Y for Yes. No has no letter then, since Alt+N means New in the
// windows behind: whoever pressed it twice would throw away what was written.

// Whether something goes: a row, a picture, a rider with the whole book.
bool AskToDelete(const std::string& question);
bool AskToDelete(TTextNumber question = txDelete);

// "Do you want to save your changes?" mrYes, mrNo, or mrCancel: Escape and the close box leave everything as it is.
int AskToSave();

void Tell(const std::string& notice);  // Ok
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
