#pragma once

#include <string>

#include "platform/ui/form.h"
#include "spell/dictionary.h"
#include "spell/words.h"

class TCustomRichEdit;
class TCustomSpellDlg;
class TEdit;
class TListBox;
class TfcLabel;
class TmeFocusImage;
class TwwDBRichEdit;

// Asks about one unknown word after the other. The dialog does not open for a text that has none.
class TSpellForm : public TForm {
  CLASS_OF(TSpellForm, TForm)
 public:
  using TForm::TForm;

  // False: cancelled. The caret stands where it was in any case.
  static bool Check(TCustomSpellDlg& options, TDictionary& dictionary, TCustomRichEdit& edit);

  TwwDBRichEdit* SentenceView = nullptr;
  TEdit* ChangeEdit = nullptr;
  TListBox* SuggestionList = nullptr;
  TfcLabel* NoSuggestionsLabel = nullptr;
  TmeFocusImage *ChangeBtn = nullptr, *ChangeAllBtn = nullptr, *IgnoreBtn = nullptr, *IgnoreAllBtn = nullptr,
                *AddBtn = nullptr, *CancelBtn = nullptr;

  void ChangeEditChange(TObject*);
  void SuggestionListClick(TObject*);
  void ChangeBtnClick(TObject*);
  void ChangeAllBtnClick(TObject*);
  void IgnoreBtnClick(TObject*);
  void IgnoreAllBtnClick(TObject*);
  void AddBtnClick(TObject*);

 private:
  bool FindUnknownWord(int from);
  int Change(const std::string& to);
  int ChangeAll(const std::string& to);  // from the word on
  void ShowWord();
  void GoOn(int from);
  std::string EditableWord() const;  // empty where it has letters that ChangeEdit cannot hold

  TCustomSpellDlg* options_ = nullptr;
  TDictionary* dictionary_ = nullptr;
  TCustomRichEdit* edit_ = nullptr;
  TWord word_;
  int caret_ = 0;  // where it stood in the text before the check
};

// The question before a word is learned.
class TSpellAddForm : public TForm {
  CLASS_OF(TSpellAddForm, TForm)
 public:
  using TForm::TForm;

  TfcLabel* MsgLabel = nullptr;
  TmeFocusImage *YesBtn = nullptr, *NoBtn = nullptr;
};
