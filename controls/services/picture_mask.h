#pragma once

#include <string>

// Picture masks say what a text may look like, character by character:
//
//   #  a digit                     [..]  this may be missing
//   ?  a letter                    {..}  a group
//   &  a letter, made a capital    ,     parts alternatives: {Yes,No}
//   ~  a letter, made small        *     repeats what follows any number of times: *#
//   !  anything, made a capital    *3    repeats it three times
//   @  anything                    ;     makes the next character stand for itself: ;#
//
// Every other character stands for itself, in any letter case. At the end of a text a blank may be typed in its place.
// "###-####" is a telephone number, "*#[.#[#]]" an amount of money.

enum TPictureMatchResult {
  pmrComplete,
  pmrIncomplete,        // the text fits so far
  pmrEmpty,             // there is no text
  pmrError,             // the text does not fit
  pmrSyntax,            // the mask itself is wrong
  pmrAmbiguous,         // complete, but more may follow; Picture answers pmrComplete instead
  pmrIncompleteNoFill,  // incomplete behind an optional part, where nothing is filled in; answered as pmrIncomplete
};

class TwwPictureValidator {
 public:
  // `auto_fill` holds for IsValidInput only.
  explicit TwwPictureValidator(std::string mask, bool auto_fill = false);
  virtual ~TwwPictureValidator() = default;

  bool Valid() const { return valid_; }  // the mask is well-formed; an empty one is not

  // The text may stand while one types: anything but pmrError. Changes the text like Picture.
  virtual bool IsValidInput(std::string& text, bool suppress_fill = false) const;

  // The text is complete, or empty.
  virtual bool IsValid(std::string text) const;

  // Matches the text, and gives its letters the case and the form that the mask has for them. `auto_fill` adds the
  // mask's own characters that must come next: "555" becomes "555-".
  virtual TPictureMatchResult Picture(std::string& text, bool auto_fill) const;

 private:
  std::string mask_;
  bool auto_fill_, valid_;
};
