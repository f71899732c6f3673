#pragma once

#include <functional>
#include <string>

class TControl;
class TWinControl;

// Nothing is stored that was not typed, and nothing typed is dropped without a word.
//
// A field that does not take something as it was typed says so here: a beep, and the reason below the field. Until the
// user has gone back to it with a key or the mouse, the next button that would accept its dialog leads there instead.

// A refused character takes those that follow it along, up to the next key that is no character: without it they would
// make another value.
void RefuseInput(TWinControl& field, const std::string& reason);

// The old value has come back in place of one that was refused: it is to be typed again.
void RefuseValue(TWinControl& field, const std::string& reason);

// What was pasted has no place there. A number with something around it is to be typed then, as after a slip.
void RefusePaste(TWinControl& field, const std::string& reason);

// The field holds something else than was typed: a limit, the month's last day. Typing goes on.
void NoteCorrection(TWinControl& field, const std::string& reason);

// Nothing is wrong, and no beep calls who does not look.
void NoteQuietly(TWinControl& field, const std::string& remark);

// For a character outside Windows-1252, typed or pasted. In a text it stops only itself.
void RefuseForeignText(TWinControl& field);

// A field that holds one value, a number or a date, derives from this besides.
class TValueField {
 public:
  virtual bool HoldsValue() const = 0;
  virtual bool IsTyped() const { return false; }           // it is hers already
  virtual bool TakesRefusedBack() const { return false; }  // Backspace after a refused character comes to the field

 protected:
  ~TValueField() = default;
};

// Whether a typed character was refused there, with all that followed it, and the user has not gone back to it: what
// is left of a value is none that anybody has typed. The field takes its old one again when it is left.
bool IsCutShort(const TWinControl& field);

// The program has put something else into the field, or everything in the control goes.
void ForgetRefusals(const TControl& control);

// For what accepts a dialog, or goes on from some of its fields (`dialog` may be one of them). True: everything has to
// stay as it is, and the field has the focus and shows its reason again. Once for each refusal; but where an old
// value stands in the place of one that was cut short, until that is typed again or taken out.
bool ReturnToRefusal(TWinControl& dialog);

// The same for where she may not look at the field: gives the reason for a notice, also when a button has led back
// there already and nothing was typed since. Empty: there is none.
std::string RefusalToTell(TWinControl& dialog);

// --- For the layer only ------------------------------------------------------------------------------------
// Around every character of a text.
void TypeUnlessRefused(TWinControl& field, const std::function<void()>& type, bool digit = false);
