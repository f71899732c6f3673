#pragma once

#include <set>
#include <string>

#include "platform/core/component.h"
#include "platform/core/published.h"

class TWinControl;

enum TSpellCheckMode { cmFromStart, cmFromCursor };
ENUM_NAMES(TSpellCheckMode, cmFromStart, cmFromCursor)
enum TLabelLanguage { llEnglish };  // the only one in which the dialogs are written
ENUM_NAMES(TLabelLanguage, llEnglish)

// Checks the text of a rich edit word by word, and asks about each that the dictionary lacks. A correction keeps the
// word's format and is one step to undo.
class TCustomSpellDlg : public TComponent {
  CLASS_OF(TCustomSpellDlg, TComponent)
 public:
  using TComponent::TComponent;

  // True: the check came to the text's end. Raises EDictionaryNotFound (dictionary.h).
  virtual bool CheckControl(TWinControl& control);

  // Words behind Ignore All are passed over for as long as this component lives, not in one check only.
  bool Ignores(const std::u16string& word) const { return ignored_.contains(word); }
  void Ignore(const std::u16string& word) { ignored_.insert(word); }

  const std::string& DictionaryName() const { return dictionary_name_; }  // the ".DCT" of that name
  void SetDictionaryName(const std::string& value) { dictionary_name_ = value; }
  const std::string& DictionaryPath() const { return dictionary_path_; }  // "APPLICATIONPATH": the program's folder
  void SetDictionaryPath(const std::string& value) { dictionary_path_ = value; }
  const std::string& UserDictionary() const { return user_dictionary_; }  // the learned words, in the same folder
  void SetUserDictionary(const std::string& value) { user_dictionary_ = value; }
  int Suggestions() const { return suggestions_; }  // at most
  void SetSuggestions(int value) { suggestions_ = value; }
  bool AutoSuggest() const { return auto_suggest_; }  // off: none are offered
  void SetAutoSuggest(bool value) { auto_suggest_ = value; }
  bool ConfirmAdd() const { return confirm_add_; }  // asks before it learns a word
  void SetConfirmAdd(bool value) { confirm_add_ = value; }
  bool AutoShift() const { return auto_shift_; }  // the dialog keeps clear of the word
  void SetAutoShift(bool value) { auto_shift_ = value; }
  bool ShowCompletedDialog() const { return show_completed_dialog_; }  // says when it is through
  void SetShowCompletedDialog(bool value) { show_completed_dialog_ = value; }
  bool ShowGlyphs() const { return show_glyphs_; }  // pictures on the buttons
  void SetShowGlyphs(bool value) { show_glyphs_ = value; }
  bool SupportHTML() const { return support_html_; }  // <tags> are passed over
  void SetSupportHTML(bool value) { support_html_ = value; }
  bool SupportRTF2() const { return support_rtf2_; }  // off: nothing is checked
  void SetSupportRTF2(bool value) { support_rtf2_ = value; }
  TSpellCheckMode SpellCheckMode() const { return spell_check_mode_; }
  void SetSpellCheckMode(TSpellCheckMode value) { spell_check_mode_ = value; }
  TLabelLanguage LabelLanguage() const { return label_language_; }
  void SetLabelLanguage(TLabelLanguage value) { label_language_ = value; }

 private:
  std::string dictionary_name_ = "ENGLISH";
  std::string dictionary_path_ = "APPLICATIONPATH";
  std::string user_dictionary_ = "USERDCT.TXT";
  int suggestions_ = 10;
  bool auto_suggest_ = true;
  bool confirm_add_ = true;
  bool auto_shift_ = true;
  bool show_completed_dialog_ = false;
  bool show_glyphs_ = true;
  bool support_html_ = false;
  bool support_rtf2_ = true;
  TSpellCheckMode spell_check_mode_ = cmFromStart;
  TLabelLanguage label_language_ = llEnglish;
  std::set<std::u16string> ignored_;
};

class TSpellDlg : public TCustomSpellDlg {
  CLASS_OF(TSpellDlg, TCustomSpellDlg)
 public:
  using TCustomSpellDlg::TCustomSpellDlg;
};
