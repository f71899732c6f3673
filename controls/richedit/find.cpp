// Find and replace in a rich edit.
#include "controls/richedit/custom_rich_edit.h"
#include "platform/core/text.h"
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

void TwwCustomRichEdit::ExecuteFindDialog() { OpenFindDialog(*find_dialog_, *replace_dialog_); }
void TwwCustomRichEdit::ExecuteReplaceDialog() { OpenFindDialog(*replace_dialog_, *find_dialog_); }

void TwwCustomRichEdit::OpenFindDialog(TFindDialog& dialog, TFindDialog& other) {
  other.CloseDialog();
  const std::u16string selected = SelText();
  const bool usable = !selected.empty() && selected.find_first_of(u"\n\u2028\uFFFC") == selected.npos;
  dialog.SetWideFindText(usable ? selected : last_search_);
  BeginRound();
  if (!hid_selection_) hid_selection_ = HideSelection();
  SetHideSelection(false);
  dialog.Execute();
}

void TwwCustomRichEdit::FindDialogClose(TObject*) {
  if (hid_selection_) SetHideSelection(*std::exchange(hid_selection_, {}));
  // What is typed next belongs to the match, unless the user has gone elsewhere since.
  const TRef<TWinControl> from = std::exchange(searched_from_, {});
  if (!from || !CanFocus()) return;
  const TWinControl* now = TopForm(this)->ActiveControl();
  if (!now || now == from.Get()) SetFocus();
}

void TwwCustomRichEdit::NoteWhereSearched() {
  TCustomForm* form = TopForm(this);
  searched_from_ = form && form->ActiveControl() ? form->ActiveControl() : form;
}

void TwwCustomRichEdit::KeepDialogsBeside() {
  for (TCustomForm* form : {find_dialog_->Form(), replace_dialog_->Form()})
    if (form) PlaceBeside(*form, *this, CharRect(SelStart()));
}

void TwwCustomRichEdit::FindDialogFind(TObject* sender) {
  const auto& dialog = static_cast<TFindDialog&>(*sender);
  last_search_ = dialog.WideFindText();
  find_dialog_->SetOptions(dialog.Options());
  NoteWhereSearched();
  FindNext();
}

void TwwCustomRichEdit::ReplaceDialogReplace(TObject*) {
  last_search_ = replace_dialog_->WideFindText();
  NoteWhereSearched();
  ReplaceNext();
}

void TwwCustomRichEdit::FindNext() {
  if (HasFindText()) find_dialog_->SetWideFindText(last_search_);
  FindAndReplace(*find_dialog_, false, u"");
}

void TwwCustomRichEdit::ReplaceNext() { FindAndReplace(*replace_dialog_, true, replace_dialog_->WideReplaceText()); }

// --- A round -----------------------------------------------------------------------------------------------

void TwwCustomRichEdit::BeginRound() { round_ = {SelStart(), false, {}, {}}; }

std::optional<int> TwwCustomRichEdit::NextMatch(std::u16string_view text, int from, TSet<TSearchOption> options) {
  std::optional<int> match = FindText(text, from, -1, options);
  if (!match && !std::exchange(round_.Wrapped, true)) match = FindText(text, 0, -1, options);
  return match && round_.Wrapped && *match >= round_.Start ? std::nullopt : match;
}

// Replaces the match as the user's own change, with the caret behind it. False: refused, and the user was told.
bool TwwCustomRichEdit::ReplaceMatch(std::u16string_view replacement) {
  const TTextRange match{SelStart(), SelLength()};
  const int before = TextLength();
  TRichText text = RichTextOf(replacement);
  const bool fits = !MaxLength() || before - match.Length + std::ssize(replacement) <= MaxLength();
  if (!fits || !CanChange() || match != TTextRange{SelStart(), SelLength()}) return Beep(), false;
  if (!AcceptInput(text)) return false;
  ReplaceSelection(replacement);
  const int grown = TextLength() - before;
  if (round_.Wrapped) round_.Start += grown;
  SetSelection(match.End() + grown, 0);  // also behind protected text that stayed
  return true;
}

void TwwCustomRichEdit::FindAndReplace(TFindDialog& dialog, bool replace, const std::u16string& replacement) {
  const std::u16string text = dialog.WideFindText();
  if (text.empty()) return;
  TSet<TSearchOption> options;
  if (dialog.Options().Has(frMatchCase)) options += {soMatchCase};
  if (dialog.Options().Has(frWholeWord)) options += {soWholeWord};
  const bool all = replace && dialog.Options().Has(frReplaceAll);
  const int length = static_cast<int>(text.size());
  if (all || text != round_.Text || round_.Selection != TTextRange{SelStart(), SelLength()}) BeginRound();

  TBusy busy(this);
  bool ended = false;
  AsOneStep([&] {
    do {
      const bool on_match = SelLength() == length && FindText(text, SelStart(), -1, options) == SelStart();
      if (on_match && replace && !ReplaceMatch(replacement)) return;
      const std::optional<int> match = NextMatch(text, SelStart() + (on_match && !replace), options);
      ended = !match;
      if (match) SetSelection(*match, length);
    } while (all && !ended && !Is(csDestroying));
  });
  if (Is(csDestroying)) return;
  round_.Text = text;
  round_.Selection = {SelStart(), SelLength()};
  if (!ended) {
    if (!Focused()) TellNotice(LineAround(WideText(), SelStart()));  // the focus is in the dialog
    return KeepDialogsBeside();
  }
  BeginRound();
  MessageDlg(GlobalIntl().UserMessages().LocateNoMoreMatches, mtInformation, {mrOk});
}

// --- For programs ------------------------------------------------------------------------------------------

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
  return FindText(ToWide(text), std::min(start, start + length), std::abs(length), options).value_or(-1);
}
