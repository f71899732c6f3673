#include "spell/spell_form.h"

#include <utility>

#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/ui/refusal.h"
#include "platform/widgets/beside.h"
#include "platform/widgets/dialogs.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"
#include "spell/spell_check.h"

PUBLISHED(TSpellForm) {
  COMPONENT(SentenceView);
  COMPONENT(ChangeEdit);
  COMPONENT(SuggestionList);
  COMPONENT(NoSuggestionsLabel);
  COMPONENT(ChangeBtn);
  COMPONENT(ChangeAllBtn);
  COMPONENT(IgnoreBtn);
  COMPONENT(IgnoreAllBtn);
  COMPONENT(AddBtn);
  COMPONENT(CancelBtn);
  HANDLER(ChangeEditChange);
  HANDLER(ChangeEditEnter);
  HANDLER(SuggestionListClick);
  HANDLER(SuggestionListKeyPress);
  HANDLER(ChangeBtnClick);
  HANDLER(ChangeAllBtnClick);
  HANDLER(IgnoreBtnClick);
  HANDLER(IgnoreAllBtnClick);
  HANDLER(AddBtnClick);
}

PUBLISHED(TSpellAddForm) {
  COMPONENT(MsgLabel);
  COMPONENT(YesBtn);
  COMPONENT(NoBtn);
}

namespace {

constexpr int txNotLearned = 65184;  // %s: why
constexpr int txAddThisWord = 65188;
constexpr int txClickChange = 65190;

// The beginning of the word in which, or behind which, the caret stands.
int StartOfWordAt(std::u16string_view text, int caret) {
  const std::size_t blank = text.substr(0, static_cast<std::size_t>(caret)).find_last_of(u" \t\r\n");
  return blank == text.npos ? 0 : static_cast<int>(blank) + 1;
}

}  // namespace

bool TSpellForm::Check(TCustomSpellDlg& options, TDictionary& dictionary, TCheckedText& text) {
  const TOwned<TSpellForm> form(New<TSpellForm>(nullptr));
  form->options_ = &options;
  form->dictionary_ = &dictionary;
  form->text_ = &text;
  form->caret_ = text.Caret();
  if (!form->FindUnknownWord(options.SpellCheckMode() == cmFromStart ? 0 : StartOfWordAt(text.Text(), form->caret_)))
    return true;
  for (TComponent* component : form->Components()) {
    auto* button = dynamic_cast<TmeFocusImage*>(component);
    if (!button) continue;
    if (!options.ShowGlyphs()) button->SetImages(nullptr);
    button->AnswerOnce();  // the next word is read first
  }
  if (!options.AutoShift()) form->SetPosition(poMainFormCenter);
  form->ShowWord();
  const bool complete = form->ShowModal() == mrOk;
  text.Select(form->caret_, 0);
  return complete;
}

bool TSpellForm::FindUnknownWord(int from) {
  while (const auto word = NextWord(text_->Text(), from, options_->SupportHTML())) {
    word_ = *word;
    from = word_.End();
    if (!options_->Ignores(word_.Text) && !dictionary_->Knows(word_.Text)) return true;
  }
  return false;
}

// Answers where the new word ends, or the old one if the edit has refused: its text may be protected.
int TSpellForm::Change(const std::string& to) {
  const auto behind = std::ssize(text_->Text()) - word_.End();
  text_->Select(word_.Start, word_.End() - word_.Start);
  text_->ReplaceSelection(to);
  const int end = static_cast<int>(std::ssize(text_->Text()) - behind);
  if (caret_ >= word_.End())
    caret_ += end - word_.End();
  else if (caret_ > word_.Start)
    caret_ = end;
  return end;
}

int TSpellForm::ChangeAll(const std::string& to) {
  const TWord first = word_;
  int next = 0;
  text_->AsOneStep([&] {
    int from = next = Change(to);
    while (const auto word = NextWord(text_->Text(), from, options_->SupportHTML())) {
      word_ = *word;
      from = word_.Text == first.Text ? Change(to) : word_.End();
    }
  });
  return next;
}

std::string TSpellForm::EditableWord() const { return ToNarrow(word_.Text).value_or(""); }

void TSpellForm::ShowWord() {
  text_->Select(word_.Start, word_.End() - word_.Start);
  if (options_->AutoShift()) PlaceBeside(*this, text_->Control(), text_->SelectedLine());

  const TSentence sentence = SentenceAround(text_->Text(), word_);
  const TCharFormat plain = SentenceView->DefFormat();
  TCharFormat marked = plain;
  marked.Attributes += TCharAttributes{caBold};
  marked.Color = StringToColor("red");
  SentenceView->Load(RichTextOf(sentence.Before + word_.Text + sentence.After, plain));
  SentenceView->SetSelection(static_cast<int>(sentence.Before.size()), word_.End() - word_.Start);
  SentenceView->SetSelFormat(marked, {fpBold, fpColor});
  SentenceView->SetSelection(0, 0);

  SuggestionList->Items().Clear();
  for (const std::string& one : dictionary_->Suggest(word_.Text, options_->AutoSuggest() ? options_->Suggestions() : 0))
    SuggestionList->Items().Add(one);
  const bool any = SuggestionList->Count() > 0;
  SuggestionList->SetVisible(any);
  NoSuggestionsLabel->SetVisible(!any);
  ForgetRefusals(*ChangeEdit);
  chosen_ = false;
  ChangeEdit->SetText(any ? SuggestionList->Items().Get(0) : EditableWord());
  ChangeEditChange(this);
  SetActiveControl(any ? static_cast<TWinControl*>(SuggestionList) : IgnoreBtn);
}

void TSpellForm::GoOn(int from) { FindUnknownWord(from) ? ShowWord() : SetModalResult(mrOk); }

void TSpellForm::ChangeEditChange(TObject*) {
  const bool changed = ChangeEdit->Text() != EditableWord();
  ChangeBtn->SetEnabled(changed);
  ChangeAllBtn->SetEnabled(changed);
  ChangeBtn->SetDefault(changed && chosen_);
  IgnoreBtn->SetDefault(!ChangeBtn->Default());  // one Enter too many changes no word unread
}

void TSpellForm::SuggestionListClick(TObject*) {
  if (SuggestionList->ItemIndex() < 0) return;
  chosen_ = true;
  ChangeEdit->SetText(SuggestionList->Items().Get(SuggestionList->ItemIndex()));
  ChangeEditChange(this);
}

// Who types means the right word, not a suggestion that begins alike. Or she writes on at her text and has not seen
// this window: no Enter of hers may put that in the place of a word.
void TSpellForm::SuggestionListKeyPress(TObject*, char& key) {
  constexpr char erase_word = 127;
  if (static_cast<unsigned char>(key) <= ' ' || key == erase_word) return;
  ChangeEdit->SetFocus();
  chosen_ = false;
  ChangeEdit->SetText(std::string(1, std::exchange(key, '\0')));
  ChangeEdit->SetSelection(1, 1);
}

void TSpellForm::ChangeEditEnter(TObject*) {
  chosen_ = true;
  ChangeEditChange(this);
}

bool TSpellForm::DialogKey(int key, TShiftState shift) {
  const bool goes_on = key == VK_RETURN || key == VK_TAB;  // which leads to Change
  if (!goes_on || chosen_ || !ChangeEdit->Focused()) return inherited::DialogKey(key, shift);
  NoteCorrection(*ChangeEdit, LoadStr(txClickChange));
  return true;
}

void TSpellForm::ChangeBtnClick(TObject*) { GoOn(Change(ChangeEdit->Text())); }
void TSpellForm::IgnoreBtnClick(TObject*) { GoOn(word_.End()); }

void TSpellForm::ChangeAllBtnClick(TObject*) { GoOn(ChangeAll(ChangeEdit->Text())); }

void TSpellForm::IgnoreAllBtnClick(TObject*) {
  options_->Ignore(word_.Text);
  GoOn(word_.End());
}

void TSpellForm::AddBtnClick(TObject*) {
  if (options_->ConfirmAdd()) {
    const TOwned<TSpellAddForm> question(New<TSpellAddForm>(this));
    const std::string word = EditableWord();
    question->MsgLabel->SetCaption(word.empty() ? LoadStr(txAddThisWord) : Format(question->MsgLabel->Caption(), word));
    if (question->ShowModal() != mrYes) return;
  }
  try {
    dictionary_->Learn(word_.Text);
  } catch (const EFileError& error) {
    return ShowMessage(Format(LoadStr(txNotLearned), error.what()));
  }
  GoOn(word_.End());
}
