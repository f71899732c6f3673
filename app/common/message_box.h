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

// In the others letters press only with Alt, and a blank or Enter soon after a letter presses nothing: it is written on
// by somebody who has not read the question. Once a key has moved the focus to another button, it answers again.

// For what nobody is to do by a slip: No has the focus.
bool AskTwice(const std::string& question);

// Before a row is deleted. What is typed on must not say Yes: the first character moves the focus to No, and after a
// blank or Enter on the Delete button it begins there.
bool AskToDelete(const std::string& question);
bool AskToDelete(TTextNumber question = txDelete);

// "Do you want to save your changes?" mrYes, mrNo, or mrCancel: Escape and the close box mean "go on", nothing is lost.
int AskToSave();
void Tell(const std::string& notice);  // Ok. What is typed on must not reach the field that the notice is about
void Tell(TTextNumber notice);

void SaveSettingsOrTell();  // says why they could not be saved

class TMsgForm : public TForm {
  CLASS_OF(TMsgForm, TForm)
 public:
  using TForm::TForm;

  // Answers mrYes, mrNo, mrOk, mrCancel or mrAbort; the close box answers mrCancel. At most two buttons show: Yes or
  // Ok, and No, Cancel or Abort, the first of each that is asked for.
  static int ShowMsg(const std::string& text, TMsgButtons buttons) { return ShowMsg(text, buttons, mbEscapes); }

  TfcLabel* MsgLabel = nullptr;
  TmeFocusImage *OkBtn = nullptr, *YesBtn = nullptr, *CancelBtn = nullptr, *NoBtn = nullptr, *AbortBtn = nullptr;

  void OkBtnClick(TObject*);      // Ok and Yes
  void CancelBtnClick(TObject*);  // Cancel, No and Abort
  void FormKeyPress(TObject*, char& key);

 protected:
  bool DialogKey(int key, TShiftState shift) override;

 private:
  friend bool AskTwice(const std::string& question);
  friend bool AskToDelete(const std::string& question);
  friend int AskToSave();
  friend void Tell(const std::string& notice);
  // Escape presses the negative button, but not with mbGoesOn. Plain letters press buttons with mbEscapes only. No has
  // the focus as soon as something is typed, or from the beginning.
  enum TCaution { mbEscapes, mbNoWhenTyped, mbNoFirst, mbGoesOn };
  static int ShowMsg(const std::string& text, TMsgButtons buttons, TCaution caution);
  void ShowText(const std::string& text);
  void ShowButtons();
  bool WritesOn() const;

  static constexpr std::int64_t WritingPause = 2000;  // milliseconds
  static constexpr std::int64_t QuickEnter = 400;     // the second of two was not meant for what the first brought up
  std::int64_t last_letter_ = -WritingPause;          // when it was ignored
  bool no_when_typed_ = false;
  TMsgButtons buttons_;
};
