#pragma once

#include "platform/widgets/find_dialog.h"
#include "platform/widgets/rich_edit.h"

class TwwCustomRichEdit;

// Find and replace as the user of a rich edit does it, with dialogs that stay open beside the text. A round of
// searching begins at the caret, goes on from the start of the text, and ends with a message where it began.
class TRichSearch {
 public:
  explicit TRichSearch(TwwCustomRichEdit& edit);  // which owns the dialogs

  TFindDialog& FindDialog() const { return find_dialog_; }
  TReplaceDialog& ReplaceDialog() const { return replace_dialog_; }
  void Open(TFindDialog& dialog);  // in place of the other one

  const std::u16string& LastText() const { return last_text_; }  // that the user has searched for

  // Selects the next match of the dialog's text; with `replace` it first replaces the one that is selected, and with
  // frReplaceAll it goes on until the round ends.
  void Step(const TFindDialog& dialog, bool replace, std::u16string_view replacement);

 private:
  void Pressed(const TFindDialog& dialog);
  void Closed();
  void KeepDialogsBeside();

  TTextRange Selection() const;
  void BeginRound();
  std::optional<int> NextMatch(std::u16string_view text, int from, TSet<TSearchOption> options);
  bool ReplaceMatch(std::u16string_view replacement);

  TwwCustomRichEdit& edit_;
  TFindDialog& find_dialog_;
  TReplaceDialog& replace_dialog_;
  std::u16string last_text_;
  struct TRound {
    int Start = 0;
    bool Wrapped = false;
    std::u16string Text;  // with the selection that the last step left: any other means a new round
    TTextRange Selection;
  } round_;
  std::optional<bool> hid_selection_;  // before a dialog opened
  TRef<TWinControl> searched_from_;    // what had the focus behind the dialog at the last search
};
