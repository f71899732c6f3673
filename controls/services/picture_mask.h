#pragma once

#include <string>

// Picture masks say what a text may look like, character by character:
//
//   #  a digit                     [..]  may be there or not
//   ?  a letter                    {..}  belongs together
//   &  a letter, made a capital    ,     or: {Yes,No}
//   ~  a letter, made small        *     any number of times the next one: *#
//   !  anything, made a capital    *3    three times
//   @  anything                    ;     the next one stands for itself: ;#
//
// Every other character stands for itself, in any letter case. A blank typed at the end stands for it as well.
// "###-####" is a telephone number, "*#[.#[#]]" an amount of money.

enum TPictureMatchResult {
  pmrComplete,
  pmrIncomplete,        // a beginning
  pmrEmpty,             // of an empty text
  pmrError,             // does not fit
  pmrSyntax,            // the mask itself is wrong
  pmrAmbiguous,         // complete, but more may follow; never answered
  pmrIncompleteNoFill,  // the same with a beginning; never answered
};

class TwwPictureValidator {
 public:
  // `auto_fill` holds for IsValidInput only.
  explicit TwwPictureValidator(std::string mask, bool auto_fill = false);
  virtual ~TwwPictureValidator() = default;

  bool Valid() const { return valid_; }  // the mask is well-formed; an empty one is not

  // May this stand while one types? Only pmrError is refused. Changes the text like Picture.
  virtual bool IsValidInput(std::string& text, bool suppress_fill = false) const;

  // Is this text complete, or empty?
  virtual bool IsValid(std::string text) const;

  // Gives letters their case and the mask's own characters their form. `auto_fill` adds those that must come next:
  // "555" becomes "555-".
  virtual TPictureMatchResult Picture(std::string& text, bool auto_fill) const;

 private:
  std::string mask_;
  bool auto_fill_, valid_;
};
