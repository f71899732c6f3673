#pragma once

#include <functional>
#include <string>

#include "platform/ui/form.h"
#include "spell/dictionary.h"
#include "spell/words.h"

class TCustomSpellDlg;
class TEdit;
class TListBox;
class TfcLabel;
class TmeFocusImage;
class TwwDBRichEdit;

// What the check needs of the edit whose text it goes through.
class TCheckedText {
 public:
  virtual ~TCheckedText() = default;
  virtual TWinControl& Control() = 0;
  virtual std::u16string_view Text() = 0;  // good until the next call
  virtual int Caret() = 0;
  virtual void Select(int start, int length) = 0;
  virtual void ReplaceSelection(const std::string& text) = 0;                  // may refuse
  virtual TRect SelectedLine() = 0;                                            // in the control's client area
  virtual void AsOneStep(const std::function<void()>& changes) { changes(); }  // to undo
};

// Asks about one unknown word after the other. It does not open for a text that has none.
class TSpellForm : public TForm {
  CLASS_OF(TSpellForm, TForm)
 public:
  using TForm::TForm;

  // False: cancelled. The caret stands where it was, so that she writes on there.
  static bool Check(TCustomSpellDlg& options, TDictionary& dictionary, TCheckedText& text);

  TwwDBRichEdit* SentenceView = nullptr;
  TEdit* ChangeEdit = nullptr;
  TListBox* SuggestionList = nullptr;
  TfcLabel* NoSuggestionsLabel = nullptr;
  TmeFocusImage *ChangeBtn = nullptr, *ChangeAllBtn = nullptr, *IgnoreBtn = nullptr, *IgnoreAllBtn = nullptr,
                *AddBtn = nullptr, *CancelBtn = nullptr;

  void ChangeEditChange(TObject*);
  void ChangeEditEnter(TObject*);
  void SuggestionListClick(TObject*);
  void SuggestionListKeyPress(TObject*, char& key);
  void ChangeBtnClick(TObject*);
  void ChangeAllBtnClick(TObject*);
  void IgnoreBtnClick(TObject*);
  void IgnoreAllBtnClick(TObject*);
  void AddBtnClick(TObject*);

 protected:
  bool DialogKey(int key, TShiftState shift) override;

 private:
  bool FindUnknownWord(int from);
  int Change(const std::string& to);
  int ChangeAll(const std::string& to);  // from the word on
  void ShowWord();
  void GoOn(int from);
  std::string EditableWord() const;  // empty where it has letters that ChangeEdit cannot hold

  TCustomSpellDlg* options_ = nullptr;
  TDictionary* dictionary_ = nullptr;
  TCheckedText* text_ = nullptr;
  TWord word_;
  int caret_ = 0;        // where the user had it
  bool chosen_ = false;  // what stands in ChangeEdit: a suggestion that she went to, or words of her own
};

// The question before a word is learned.
class TSpellAddForm : public TForm {
  CLASS_OF(TSpellAddForm, TForm)
 public:
  using TForm::TForm;

  TfcLabel* MsgLabel = nullptr;
  TmeFocusImage *YesBtn = nullptr, *NoBtn = nullptr;
};
