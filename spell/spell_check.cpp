/*
 * Joins the component's settings to one run of the check. CheckControl makes the paths of both
 * dictionary files from them, loads a dictionary for this run alone and hands it with the edit to
 * TSpellForm, which does the asking. The published values repeat the initial ones of the fields in
 * spell_check.h.
 */
#include "spell/spell_check.h"

#include "platform/core/files.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/widgets/dialogs.h"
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

}  // namespace

// False does not always mean cancelled: a control that is no rich edit, or SupportRTF2 off, gives
// it before a dictionary is even read.
bool TCustomSpellDlg::CheckControl(TWinControl& control) {
  auto* edit = dynamic_cast<TCustomRichEdit*>(&control);
  if (!edit || !support_rtf2_) return false;
  const TBusy busy(&control);
  const std::string folder =
      SameText(dictionary_path_, "APPLICATIONPATH") ? ProgramFolder() : IncludeTrailingSeparator(dictionary_path_);
  TDictionary dictionary(folder + dictionary_name_ + ".DCT", folder + user_dictionary_);
  const bool complete = TSpellForm::Check(*this, dictionary, *edit);
  if (complete && show_completed_dialog_) ShowMessage(LoadStr(txCheckComplete));
  return complete;
}
