#include "spell/spell_check.h"

#include "platform/core/files.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/widgets/dialogs.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/rich_edit.h"
#include "spell/spell_form.h"

PUBLISHED(TCustomSpellDlg) {
  PROPERTY(DictionaryName, "ENGLISH");
  PROPERTY(DictionaryPath, "APPLICATIONPATH");
  PROPERTY(UserDictionary, "USERDCT.TXT");
  PROPERTY(Suggestions, 10);
  PROPERTY(AutoSuggest, true);
  PROPERTY(ConfirmAdd, true);
  PROPERTY(AutoShift, true);
  PROPERTY(ShowCompletedDialog, false);
  PROPERTY(ShowGlyphs, true);
  PROPERTY(SupportHTML, false);
  PROPERTY(SupportRTF2, true);
  PROPERTY(SpellCheckMode, cmFromStart);
  PROPERTY(LabelLanguage, llEnglish);
}
PUBLISHED(TSpellDlg) {}

namespace {

constexpr int txCheckComplete = 65183;

class TCheckedRichEdit : public TCheckedText {
 public:
  explicit TCheckedRichEdit(TCustomRichEdit& edit) : edit_(edit), hid_selection_(edit.HideSelection()) {
    edit.SetHideSelection(false);
  }
  ~TCheckedRichEdit() override { edit_.SetHideSelection(hid_selection_); }

  TWinControl& Control() override { return edit_; }
  std::u16string_view Text() override { return edit_.WideText(); }
  int Caret() override { return edit_.CaretPos(); }
  void Select(int start, int length) override { edit_.SetSelection(start, length); }
  void ReplaceSelection(const std::string& text) override {
    if (!edit_.ReadOnly()) edit_.ReplaceSelection(ToWide(text));
  }
  TRect SelectedLine() override { return edit_.CharRect(edit_.SelStart()); }
  void AsOneStep(const std::function<void()>& changes) override { edit_.AsOneStep(changes); }

 private:
  TCustomRichEdit& edit_;
  const bool hid_selection_;
};

class TCheckedEdit : public TCheckedText {
 public:
  explicit TCheckedEdit(TCustomEdit& edit) : edit_(edit), hid_selection_(edit.HideSelection()) {
    edit.SetHideSelection(false);
  }
  ~TCheckedEdit() override { edit_.SetHideSelection(hid_selection_); }

  TWinControl& Control() override { return edit_; }
  std::u16string_view Text() override { return text_ = ToWide(edit_.Text()); }
  int Caret() override { return edit_.CaretPos(); }
  void Select(int start, int length) override { edit_.SetSelection(start, start + length), edit_.ScrollToCaret(); }
  void ReplaceSelection(const std::string& text) override {
    if (!edit_.ReadOnly()) edit_.ReplaceSelection(text);
  }
  TRect SelectedLine() override {
    TTextState state;
    edit_.TextState(state);
    return state.CaretRect;
  }

 private:
  TCustomEdit& edit_;
  const bool hid_selection_;
  std::u16string text_;
};

}  // namespace

bool TCustomSpellDlg::CheckControl(TWinControl& control) {
  const TBusy busy(&control);
  std::unique_ptr<TCheckedText> text;
  if (auto* rich = dynamic_cast<TCustomRichEdit*>(&control); rich && support_rtf2_)
    text = std::make_unique<TCheckedRichEdit>(*rich);
  else if (auto* plain = dynamic_cast<TCustomEdit*>(&control))
    text = std::make_unique<TCheckedEdit>(*plain);
  if (!text) return false;

  const std::string folder =
      SameText(dictionary_path_, "APPLICATIONPATH") ? ProgramFolder() : IncludeTrailingSeparator(dictionary_path_);
  TDictionary dictionary(folder + dictionary_name_ + ".DCT", folder + user_dictionary_);
  const bool complete = TSpellForm::Check(*this, dictionary, *text);
  if (complete && show_completed_dialog_) ShowMessage(LoadStr(txCheckComplete));
  return complete;
}
