#pragma once

#include <string>

class TWinControl;

// How a field refuses what it cannot hold.
//
// A character that cannot belong into a field, as a letter in a number, changes nothing there: the field calls
// RefuseInput. A text that the field cannot hold (12 where 8 is the most, half a date) stays as it was typed. The field
// tells why when it is left, and raises when its record is posted; an Ok button asks TextsFit first.

// Beeps, and shows the reason at the field for some seconds.
void RefuseInput(TWinControl& field, const std::string& reason);

// Takes the reason away. A dialog does so when it opens, since the reason would stand in front of it.
void HideReason();
void HideLostReason();  // only if its field has gone out of sight

// For a character outside Windows-1252, typed or pasted.
void RefuseForeignText(TWinControl& field);

std::string WhyNotLonger(int most);  // the reason why a field takes no more characters

// A field that cannot hold every text derives from this besides.
class TValueField {
 public:
  virtual bool HoldsValue() const = 0;  // a number or a date, for which nobody needs an input method

  // Makes of what was typed the value that it stands for. May search, ask the program and open dialogs. WhyMisfit is
  // the question after it: why the field cannot hold the text that it shows; empty: it can.
  virtual void EndTyping() {}
  virtual std::string WhyMisfit() const { return ""; }

 protected:
  ~TValueField() = default;
};

// Whether all fields in `form`, and `form` itself, can hold what they show. The first one that cannot gets the focus
// and tells why.
bool TextsFit(TWinControl& form);
