/*
 * Finds and replaces text for a rich edit and its two dialogs. A button press goes through
 * Pressed, which notes the text and the focus, to the edit's FindNext or ReplaceNext and from
 * there to Step, which does the work for both. Repeated steps form a round: it starts at the
 * caret, turns once from the end to the beginning and is over when it gets back to its start. A
 * round goes on only while the text sought and the selection are those that the last step left.
 */
#include "controls/richedit/find.h"

#include "controls/richedit/custom_rich_edit.h"
#include "platform/core/text.h"
#include "platform/core/undisturbed.h"
#include "platform/ui/notice.h"
#include "platform/widgets/beside.h"

namespace {

std::string LineAround(const std::u16string& text, int position) {
  const auto at = static_cast<std::size_t>(position);
  const std::size_t start = text.rfind(u'\n', at) + 1;  // 0 without one
  return PlainTextOf(RichTextOf(std::u16string_view(text).substr(start, text.find(u'\n', at) - start)));
}

}  // namespace

// --- The dialogs -------------------------------------------------------------------------------------------

TRichSearch::TRichSearch(TwwCustomRichEdit& edit)
    : edit_(edit), find_dialog_(*new TFindDialog(&edit)), replace_dialog_(*new TReplaceDialog(&edit)) {
  for (TFindDialog* dialog : {&find_dialog_, static_cast<TFindDialog*>(&replace_dialog_)}) {
    dialog->OnShow = [this](TObject*) { KeepDialogsBeside(); };
    dialog->OnFind = [this, dialog](TObject*) {
      // FindNext reads the find dialog, so what was ticked in the replace dialog has to be copied
      // there first.
      find_dialog_.SetOptions(dialog->Options());
      Pressed(*dialog);
      edit_.FindNext();
    };
    dialog->OnClose = [this](TObject*) { Closed(); };
  }
  replace_dialog_.OnReplace = [this](TObject*) {
    Pressed(replace_dialog_);
    edit_.ReplaceNext();
  };
}

void TRichSearch::Open(TFindDialog& dialog) {
  (&dialog == &find_dialog_ ? replace_dialog_ : find_dialog_).CloseDialog();
  const std::u16string selected = edit_.SelText();
  // Line breaks and object marks can't be sought, so a selection with one of them gives way to the
  // last text.
  const bool usable = !selected.empty() && selected.find_first_of(u"\n\u2028\uFFFC") == selected.npos;
  dialog.SetWideFindText(usable ? selected : last_text_);
  BeginRound();
  // Kept only once. On a second opening the selection is already shown, and storing that would
  // lose the user's own setting.
  if (!hid_selection_) hid_selection_ = edit_.HideSelection();
  edit_.SetHideSelection(false);
  dialog.Execute();
}

void TRichSearch::Pressed(const TFindDialog& dialog) {
  last_text_ = dialog.WideFindText();
  TCustomForm* form = TopForm(&edit_);
  searched_from_ = form && form->ActiveControl() ? form->ActiveControl() : form;
}

void TRichSearch::Closed() {
  if (hid_selection_) edit_.SetHideSelection(*std::exchange(hid_selection_, {}));
  // What is typed next belongs to the match, unless the user has gone elsewhere since.
  const TRef<TWinControl> from = std::exchange(searched_from_, {});
  if (!from || !edit_.CanFocus()) return;
  const TWinControl* now = TopForm(&edit_)->ActiveControl();
  // The focus returns to the text only if it is nowhere or still where it was when the button was
  // pressed.
  if (!now || now == from.Get()) edit_.SetFocus();
}

void TRichSearch::KeepDialogsBeside() {
  for (TCustomForm* form : {find_dialog_.Form(), replace_dialog_.Form()})
    if (form) PlaceBeside(*form, edit_, edit_.CharRect(edit_.SelStart()));
}

// --- A round -----------------------------------------------------------------------------------------------

TTextRange TRichSearch::Selection() const { return {edit_.SelStart(), edit_.SelLength()}; }
void TRichSearch::BeginRound() { round_ = {edit_.SelStart(), false, {}, {}}; }

// Turns to the beginning once per round and then accepts only matches before its start. Seeking
// "one" in "one two one" from 4 gives 8, then 0 after the turn; the next search finds 8 again,
// which is not below 4, and ends the round.
std::optional<int> TRichSearch::NextMatch(std::u16string_view text, int from, TSet<TSearchOption> options) {
  std::optional<int> match = edit_.FindText(text, from, -1, options);
  if (!match && !std::exchange(round_.Wrapped, true)) match = edit_.FindText(text, 0, -1, options);
  return match && round_.Wrapped && *match >= round_.Start ? std::nullopt : match;
}

// Replaces the match as the user's own change, with the caret behind it. False: refused, and the user was told.
bool TRichSearch::ReplaceMatch(std::u16string_view replacement) {
  const TTextRange match = Selection();
  const int before = edit_.TextLength();
  TRichText text = RichTextOf(replacement);
  // A MaxLength of 0 is no limit. Otherwise the length afterwards counts: 10 characters less a
  // match of 3 plus a replacement of 5 are 12, too many for a limit of 10.
  const bool fits = !edit_.MaxLength() || before - match.Length + std::ssize(replacement) <= edit_.MaxLength();
  // CanChange may bring in other text, so the selection is compared again before it is
  // overwritten.
  if (!fits || !edit_.CanChange() || match != Selection()) return Beep(), false;
  if (!edit_.AcceptInput(text)) return false;
  edit_.ReplaceSelection(replacement);
  const int grown = edit_.TextLength() - before;
  // After the turn the match lies before the start, which moves with the text: replacing "one" by
  // "three" shifts it by 2.
  if (round_.Wrapped) round_.Start += grown;
  edit_.SetSelection(match.End() + grown, 0);  // also behind protected text that stayed
  return true;
}

void TRichSearch::Step(const TFindDialog& dialog, bool replace, std::u16string_view replacement) {
  const std::u16string text = dialog.WideFindText();
  if (text.empty()) return;
  TSet<TSearchOption> options;
  if (dialog.Options().Has(frMatchCase)) options += {soMatchCase};
  if (dialog.Options().Has(frWholeWord)) options += {soWholeWord};
  const bool all = replace && dialog.Options().Has(frReplaceAll);
  const int length = static_cast<int>(text.size());
  if (all || text != round_.Text || round_.Selection != Selection()) BeginRound();

  const TUndisturbed still(&edit_);
  bool ended = false;
  edit_.AsOneStep([&] {
    do {
      const int start = edit_.SelStart();
      // A selection of the right length is not enough. It must also be a match under the present
      // options, such as case and whole words.
      const bool on_match = edit_.SelLength() == length && edit_.FindText(text, start, -1, options) == start;
      // Leaves only the inner function. As the round has not ended, no message about missing
      // matches follows a refusal.
      if (on_match && replace && !ReplaceMatch(replacement)) return;
      // One further on from a match that stays, or it would be found again. After a replacement
      // the caret is already behind the new text, so that is not searched and a replacement
      // containing the text sought can't loop.
      const std::optional<int> match = NextMatch(text, edit_.SelStart() + (on_match && !replace), options);
      ended = !match;
      if (match) edit_.SetSelection(*match, length);
    } while (all && !ended && still);
  });
  // Handlers run by the changes may have disturbed the control, and then nothing of it may be
  // touched any more.
  if (!still) return;
  round_.Text = text;
  round_.Selection = Selection();
  if (!ended) {
    if (!edit_.Focused()) TellNotice(LineAround(edit_.WideText(), edit_.SelStart()));  // the focus is in the dialog
    return KeepDialogsBeside();
  }
  // The next press starts afresh from the caret instead of ending at once.
  BeginRound();
  MessageDlg(GlobalIntl().UserMessages().LocateNoMoreMatches, mtInformation, {mrOk});
}

// --- The rich edit's own -----------------------------------------------------------------------------------

void TwwCustomRichEdit::ExecuteFindDialog() { search_->Open(FindDialog()); }
void TwwCustomRichEdit::ExecuteReplaceDialog() { search_->Open(ReplaceDialog()); }

void TwwCustomRichEdit::FindNext() {
  if (HasFindText()) FindDialog().SetWideFindText(search_->LastText());
  FindAndReplace(FindDialog(), false, u"");
}

void TwwCustomRichEdit::ReplaceNext() { FindAndReplace(ReplaceDialog(), true, ReplaceDialog().WideReplaceText()); }

void TwwCustomRichEdit::FindAndReplace(TFindDialog& dialog, bool replace, const std::u16string& replacement) {
  search_->Step(dialog, replace, replacement);
}

bool TwwCustomRichEdit::ReplaceText(const std::string& text, const std::string& replace_with,
                                    TSet<TSearchOption> options) {
  const std::optional<int> match = FindText(ToWide(text), SelStart(), -1, options);
  if (!match) return false;
  TBusy busy(this);
  SetSelection(*match, static_cast<int>(text.size()));
  ReplaceSelection(ToWide(replace_with));
  return true;
}

int TwwCustomRichEdit::SearchText(const std::string& text, int start, int length, TSet<TSearchOption> options) {
  options += {soBackward};
  // A negative length reaches back from the start: 10 with -4 searches the four characters from 6.
  // Without a match the result is -1.
  return FindText(ToWide(text), std::min(start, start + length), std::abs(length), options).value_or(-1);
}
