#include "platform/widgets/find_dialog.h"

#include "platform/core/published.h"
#include "platform/graphics/rich_characters.h"
#include "platform/ui/application.h"
#include "platform/ui/input.h"
#include "platform/ui/menu.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/rich_edit.h"
#include "platform/widgets/text_menu.h"

// One line of any characters, without formats.
class TFindEdit : public TCustomRichEdit {
  CLASS_OF(TFindEdit, TCustomRichEdit)
 public:
  explicit TFindEdit(TComponent* owner) : TCustomRichEdit(owner) {
    SetWordWrap(false);
    SetWantReturns(false);
  }
  void SetWideText(const std::u16string& text) { Load(RichTextOf(text, DefFormat())); }
  TPopupMenu* ContextMenuAt(TPoint) override { return &TextMenu(); }

 protected:
  bool AcceptInput(TRichText& text) override {
    const std::u16string words = WideTextOf(text);
    const std::u16string line = words.substr(0, words.find_first_of(u"\r\n\v\u2028\uFFFC"));
    text = RichTextOf(line, DefFormat());
    return !line.empty();
  }
  void Enter() override {  // what is typed next replaces the last word
    if (KeyIsDown(VK_TAB) || ShiftState().Has(ssAlt)) SelectAll();
    inherited::Enter();
  }
};

// What the two windows have in common. Their dialog owns them.
class TCustomFindForm : public TForm {
  CLASS_OF(TCustomFindForm, TForm)
 public:
  using TForm::TForm;
  void Fill();

  TFindEdit *FindText = nullptr, *ReplaceText = nullptr;
  TCheckBox *WholeWord = nullptr, *MatchCase = nullptr;
  TButton *FindNextButton = nullptr, *ReplaceButton = nullptr, *ReplaceAllButton = nullptr;

 private:
  TFindDialog& Dialog() const { return static_cast<TFindDialog&>(*Owner()); }
  TReplaceDialog* Replacing() const { return dynamic_cast<TReplaceDialog*>(Owner()); }
  void Run(TFindOptions command);

  void FindTextChange(TObject*);
  void FindNextClick(TObject*) { Run({}); }
  void ReplaceClick(TObject*) { Run({frReplace}); }
  void ReplaceAllClick(TObject*) { Run({frReplaceAll}); }
  void CancelClick(TObject*) { Close(); }
  void FormClose(TObject*, TCloseAction& action);
};

class TFindForm : public TCustomFindForm {
  CLASS_OF(TFindForm, TCustomFindForm)
 public:
  using TCustomFindForm::TCustomFindForm;
};

class TReplaceForm : public TCustomFindForm {
  CLASS_OF(TReplaceForm, TCustomFindForm)
 public:
  using TCustomFindForm::TCustomFindForm;
};

PUBLISHED(TFindEdit) {
  PROPERTY(WantReturns, false);
  PROPERTY(WordWrap, false);
}
PUBLISHED(TCustomFindForm) {
  COMPONENTS(FindText, ReplaceText, WholeWord, MatchCase, FindNextButton, ReplaceButton, ReplaceAllButton);
  HANDLERS(FindTextChange, FindNextClick, ReplaceClick, ReplaceAllClick, CancelClick, FormClose);
}
PUBLISHED(TFindForm) {}
PUBLISHED(TReplaceForm) {}

PUBLISHED(TFindDialog) {
  PROPERTY(Options, 0);
  EVENT(OnShow);
  EVENT(OnFind);
  EVENT(OnClose);
}
PUBLISHED(TReplaceDialog) { EVENT(OnReplace); }

void TCustomFindForm::Fill() {
  FindText->SetWideText(Dialog().WideFindText());
  FindText->SelectAll();
  if (ReplaceText) ReplaceText->SetWideText(Replacing()->WideReplaceText());
  WholeWord->SetChecked(Dialog().Options().Has(frWholeWord));
  MatchCase->SetChecked(Dialog().Options().Has(frMatchCase));
  FindTextChange(nullptr);
  SetActiveControl(FindText);
}

void TCustomFindForm::FindTextChange(TObject*) {
  for (TButton* button : {FindNextButton, ReplaceButton, ReplaceAllButton})
    if (button) button->SetEnabled(FindText->TextLength() > 0);
}

void TCustomFindForm::Run(TFindOptions command) {
  TFindDialog& dialog = Dialog();
  TFindOptions options = command;
  if (WholeWord->Checked()) options += {frWholeWord};
  if (MatchCase->Checked()) options += {frMatchCase};
  dialog.SetOptions(options);
  dialog.SetWideFindText(FindText->WideText());
  if (ReplaceText) Replacing()->SetWideReplaceText(ReplaceText->WideText());
  TBusy busy(&dialog);
  (command.Empty() ? dialog.OnFind : Replacing()->OnReplace)(&dialog);
}

void TCustomFindForm::FormClose(TObject*, TCloseAction& action) {
  action = caFree;
  Dialog().OnClose(&Dialog());
}

TCustomForm* TFindDialog::CreateForm() { return New<TFindForm>(this); }
TCustomForm* TReplaceDialog::CreateForm() { return New<TReplaceForm>(this); }

bool TFindDialog::Execute() {
  if (!form_) form_ = CreateForm();
  static_cast<TCustomFindForm*>(form_.Get())->Fill();
  TRef<TCustomForm> form = form_;
  OnShow(this);
  if (form) form->Show();
  return true;
}

void TFindDialog::CloseDialog() {
  if (form_) form_->Close();
}
