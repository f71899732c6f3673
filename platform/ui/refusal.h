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

// The field holds something else than was typed: a limit, the month's last day. Typing goes on.
void NoteCorrection(TWinControl& field, const std::string& reason);

// For a character outside Windows-1252, typed or pasted.
void RefuseForeignText(TWinControl& field);

// For what accepts a dialog. True, once for each refusal: the dialog has to stay open, and the field has the focus and
// shows its reason again.
bool ReturnToRefusal(TWinControl& dialog);

// --- For the layer only ------------------------------------------------------------------------------------
void TypeUnlessRefused(TWinControl& field, const std::function<void()>& type);  // around every character of a text
void ForgetRefusals(const TControl& control);                                   // of it and all that is in it
