#pragma once

#include "platform/widgets/edit.h"

struct EDBEditError : Exception {
  using Exception::Exception;
};

// An edit mask: one character of text a position, and fixed ones between them. An empty mask passes everything.
//
//   "!(999) 000-0000;1;_"
//
// The parts between semicolons are the mask, whether the fixed characters belong to the stored text (not with 0), and
// what shows where nothing has been typed yet (else "_"). In the mask, where the capital or 0 must be filled:
//   L l  a letter            A a  a letter or digit      C c  any character
//   0 9  a digit             #    a digit or sign
//   : /  the separators of times and dates               _    a blank
//   >    capitals from here on; < small letters; <> as typed
//   !    at the start: what is not filled stands in front
//   \    the next character is a fixed one
// Every other character is fixed.
class TEditMask {
 public:
  explicit TEditMask(const std::string& mask);

  struct TPosition {
    char Kind;  // one of "LlAaCc09#", or 0 for a fixed character
    char Fixed;
    TCharCase Case;
  };
  const std::vector<TPosition>& Positions() const { return positions_; }
  int Size() const { return static_cast<int>(positions_.size()); }
  char Blank() const { return blank_; }
  bool IsFixed(int position) const { return !positions_[static_cast<std::size_t>(position)].Kind; }

  // The character in the position's letter case, or nothing where it does not fit.
  bool Accept(int position, char& character) const;

  std::string Empty() const;                                     // as shown before anything is typed
  std::string Format(const std::string& stored) const;           // the shown text for a stored one
  std::string Store(const std::string& shown) const;             // and back
  int FirstMissing(const std::string& shown) const;              // -1: complete
  std::string Clear(std::string shown, int from, int to) const;  // the open places there are blank again

  // A text as it is shown, with the characters from From up to To selected; where both are the same, the caret is
  // there.
  struct TShown {
    std::string Text;
    int From, To;
    bool operator==(const TShown&) const = default;
  };

  // Types a character over the selection. It goes to the next open place; the caret then passes the fixed characters
  // behind that. A sign that is typed for one just passed changes nothing. One that does not fit the next open place
  // leads behind the next fixed character like it: "6/" in "99/99" goes on at the second 9. False: it fits nowhere, and
  // nothing has changed.
  bool Type(TShown& shown, char character) const;

 private:
  int NextOpen(int position) const;  // the first open place from there on

  std::vector<TPosition> positions_;
  char blank_ = '_';
  bool saves_fixed_ = true, from_right_ = false;
};

// An edit whose text follows an edit mask. With an empty one it is a plain edit.
//
// With a mask the edit itself takes every character in KeyPress and sets it to 0, and Delete in KeyDown; it asks
// EditCanModify before the text changes. Escape calls Reset.
class TCustomMaskEdit : public TCustomEdit {
  CLASS_OF(TCustomMaskEdit, TCustomEdit)
 public:
  using TCustomEdit::TCustomEdit;
  ~TCustomMaskEdit() override;

  const std::string& EditMask() const { return mask_text_; }
  void SetEditMask(const std::string& mask);
  bool IsMasked() const { return mask_ != nullptr; }
  const TEditMask* Mask() const { return mask_.get(); }  // null without one

  // The text as it is stored; with a mask that keeps its fixed characters out, without them and without blanks.
  const std::string& Text() const;
  void SetText(const std::string& text) override;
  const std::string& EditText() const { return TCustomEdit::Text(); }  // as it is shown
  void SetEditText(const std::string& text);

  virtual void ValidateEdit();  // raises EDBEditError for an incomplete text, with the caret where something is missing
  virtual void Reset();         // the text as it was at entering

 protected:
  virtual bool EditCanModify() { return true; }

  void DoCut() override;
  void DoPaste() override;
  void Enter() override;
  void Exit() override;  // validates a changed text
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  bool MayChange();
  void PutShown(const std::string& shown, int caret);
  bool PutChars(std::string_view typed);  // false: one did not fit, and those behind it are not there
  void ClearRange(int from, int to, int caret);
  int PreviousOpen(int position) const;  // -1: none before it

  std::string mask_text_, entered_;
  std::unique_ptr<TEditMask> mask_;
  mutable std::string stored_;
};
