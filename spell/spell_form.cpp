/*
 * Runs the dialog over a rich edit. Check looks for the first unknown word before it shows
 * anything; from then on the buttons deal with word_ and call GoOn with the place to search from,
 * which shows the next word or closes the dialog with mrOk. Places are offsets in the edit's wide
 * text and shift with every correction, so Change and ChangeAll answer where the search may go on,
 * and Change also moves caret_ along.
 */
#include "spell/spell_form.h"

#include <utility>

#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/widgets/beside.h"
#include "platform/widgets/dialogs.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"
#include "spell/spell_check.h"

PUBLISHED(TSpellForm) {
  COMPONENTS(SentenceView, ChangeEdit, SuggestionList, NoSuggestionsLabel, ChangeBtn, ChangeAllBtn, IgnoreBtn,
             IgnoreAllBtn, AddBtn, CancelBtn);
  HANDLERS(ChangeEditChange, SuggestionListClick, ChangeBtnClick, ChangeAllBtnClick, IgnoreBtnClick, IgnoreAllBtnClick,
           AddBtnClick);
}

PUBLISHED(TSpellAddForm) { COMPONENTS(MsgLabel, YesBtn, NoBtn); }

namespace {

constexpr int txNotLearned = 65184;  // %s: why
constexpr int txAddThisWord = 65188;

// The beginning of the word in which, or behind which, the caret stands.
int StartOfWordAt(std::u16string_view text, int caret) {
  // With the caret at 10 in "teh big hrose" the last blank before it is at 7, so the word begins
  // at 8. Without a blank before the caret it is the text's beginning.
  const std::size_t blank = text.substr(0, static_cast<std::size_t>(caret)).find_last_of(u" \t\r\n");
  return blank == text.npos ? 0 : static_cast<int>(blank) + 1;
}

}  // namespace

bool TSpellForm::Check(TCustomSpellDlg& options, TDictionary& dictionary, TCustomRichEdit& edit) {
  const TOwned<TSpellForm> form(New<TSpellForm>(nullptr));
  form->options_ = &options;
  form->dictionary_ = &dictionary;
  form->edit_ = &edit;
  form->caret_ = edit.CaretPos();
  if (!form->FindUnknownWord(options.SpellCheckMode() == cmFromStart ? 0
                                                                     : StartOfWordAt(edit.WideText(), form->caret_)))
    return true;
  for (TComponent* component : form->Components()) {
    auto* button = dynamic_cast<TmeFocusImage*>(component);
    if (button && !options.ShowGlyphs()) button->SetImages(nullptr);
  }
  if (!options.AutoShift()) form->SetPosition(poMainFormCenter);
  form->ShowWord();
  // GoOn sets mrOk when no unknown word is left. Any other result counts as cancelled.
  const bool complete = form->ShowModal() == mrOk;
  // ShowWord has selected one word after the other, so the caret has to be put back, at the place
  // that Change has kept up to date.
  edit.SetSelection(form->caret_, 0);
  return complete;
}

// word_ moves over the known words too. After false it holds the last word passed, not one to ask
// about.
bool TSpellForm::FindUnknownWord(int from) {
  while (const auto word = NextWord(edit_->WideText(), from, options_->SupportHTML())) {
    word_ = *word;
    from = word_.End();
    if (!options_->Ignores(word_.Text) && !dictionary_->Knows(word_.Text)) return true;
  }
  return false;
}

// Answers where the new word ends, or the old one if the edit has refused: its text may be protected.
int TSpellForm::Change(const std::string& to) {
  // What stands behind the word stays as long as it was, whether the edit takes the new text or
  // not, so the new end can be counted from the text's end. For "hrose" at 3 to 8 in a text of 20
  // that is 12; with "mare" the text has 19, and the word ends at 7.
  const auto behind = std::ssize(edit_->WideText()) - word_.End();
  edit_->SetSelection(word_.Start, word_.End() - word_.Start);
  if (!edit_->ReadOnly()) edit_->ReplaceSelection(ToWide(to));
  const int end = static_cast<int>(std::ssize(edit_->WideText()) - behind);
  // A caret behind the word moves with the text, one inside it goes to the new end, and one at its
  // start or before it stays.
  if (caret_ >= word_.End())
    caret_ += end - word_.End();
  else if (caret_ > word_.Start)
    caret_ = end;
  return end;
}

int TSpellForm::ChangeAll(const std::string& to) {
  // A copy, because the loop below moves word_ on.
  const TWord first = word_;
  int next = 0;
  edit_->AsOneStep([&] {
    // Each search starts behind the text just put in, so a replacement that contains the old word
    // is not changed again. `next` stays at the end of the first one: other unknown words between
    // the changed ones are still to be asked about.
    int from = next = Change(to);
    while (const auto word = NextWord(edit_->WideText(), from, options_->SupportHTML())) {
      word_ = *word;
      // Compared letter for letter, so the same word in other capitals is left for a question of
      // its own.
      from = word_.Text == first.Text ? Change(to) : word_.End();
    }
  });
  return next;
}

std::string TSpellForm::EditableWord() const { return ToNarrow(word_.Text).value_or(""); }

void TSpellForm::ShowWord() {
  edit_->SetSelection(word_.Start, word_.End() - word_.Start);
  if (options_->AutoShift()) PlaceBeside(*this, *edit_, edit_->CharRect(word_.Start));

  const TSentence sentence = SentenceAround(edit_->WideText(), word_);
  const TCharFormat plain = SentenceView->DefFormat();
  TCharFormat marked = plain;
  marked.Attributes += TCharAttributes{caBold};
  marked.Color = StringToColor("red");
  SentenceView->Load(RichTextOf(sentence.Before + word_.Text + sentence.After, plain));
  // Before includes the "..." of a cut sentence, so its length is where the word begins in the
  // view.
  SentenceView->SetSelection(static_cast<int>(sentence.Before.size()), word_.End() - word_.Start);
  SentenceView->SetSelFormat(marked, {fpBold, fpColor});
  SentenceView->SetSelection(0, 0);

  SuggestionList->Items().Clear();
  for (const std::string& one : dictionary_->Suggest(word_.Text, options_->AutoSuggest() ? options_->Suggestions() : 0))
    SuggestionList->Items().Add(one);
  const bool any = SuggestionList->Count() > 0;
  SuggestionList->SetVisible(any);
  NoSuggestionsLabel->SetVisible(!any);
  ChangeEdit->SetText(any ? SuggestionList->Items().Get(0) : EditableWord());
  // The buttons depend on word_ as well as on the field, so they are set anew even if the field's
  // text is the same as for the last word.
  ChangeEditChange(this);
  ChangeEdit->SelectAll();
  SetActiveControl(ChangeEdit);
}

void TSpellForm::GoOn(int from) { FindUnknownWord(from) ? ShowWord() : SetModalResult(mrOk); }

// Enter goes to Change once the field differs from the word, and to Ignore until then. A word that
// the field cannot hold counts as empty here, so an empty field leaves Change disabled.
void TSpellForm::ChangeEditChange(TObject*) {
  const bool changed = ChangeEdit->Text() != EditableWord();
  ChangeBtn->SetEnabled(changed);
  ChangeAllBtn->SetEnabled(changed);
  ChangeBtn->SetDefault(changed);
  IgnoreBtn->SetDefault(!changed);
}

void TSpellForm::SuggestionListClick(TObject*) {
  if (SuggestionList->ItemIndex() < 0) return;
  ChangeEdit->SetText(SuggestionList->Items().Get(SuggestionList->ItemIndex()));
}

void TSpellForm::ChangeBtnClick(TObject*) { GoOn(Change(ChangeEdit->Text())); }
void TSpellForm::IgnoreBtnClick(TObject*) { GoOn(word_.End()); }

void TSpellForm::ChangeAllBtnClick(TObject*) { GoOn(ChangeAll(ChangeEdit->Text())); }

void TSpellForm::IgnoreAllBtnClick(TObject*) {
  // Has to come before GoOn, or the search would stop at the next place where the same word
  // stands.
  options_->Ignore(word_.Text);
  GoOn(word_.End());
}

void TSpellForm::AddBtnClick(TObject*) {
  if (options_->ConfirmAdd()) {
    const TOwned<TSpellAddForm> question(New<TSpellAddForm>(this));
    const std::string word = EditableWord();
    // The label's caption is itself the format that takes the word. A word that cannot be written
    // there gets the general question instead.
    question->MsgLabel->SetCaption(word.empty() ? LoadStr(txAddThisWord) : Format(question->MsgLabel->Caption(), word));
    if (question->ShowModal() != mrYes) return;
  }
  try {
    dictionary_->Learn(word_.Text);
  } catch (const EFileError& error) {
    // No GoOn here: the dialog stays at the word, and another button can still be chosen for it.
    return ShowMessage(Format(LoadStr(txNotLearned), error.what()));
  }
  GoOn(word_.End());
}
