// The journal's bar of fonts, styles and the clipboard's commands.
#include "app/journal/journal.h"
#include "controls/edit/combo_box.h"
#include "controls/graphic/combos/color_combo.h"
#include "controls/graphic/combos/font_combo.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/format.h"
#include "platform/ui/action.h"
#include "platform/widgets/buttons.h"

void TJournalForm::UpdateFormatButtons(TObject*) {
  const TFontStyles style = RichEdit->SelAttributes().Style();
  BoldButton->SetDown(style.Has(fsBold));
  ItalicButton->SetDown(style.Has(fsItalic));
  UnderlineButton->SetDown(style.Has(fsUnderline));
  FontNameCombo1->SetText(RichEdit->SelAttributes().Name());
  FontSizeCombo->SetItemIndex(FontSizeCombo->Items().IndexOf(std::to_string(RichEdit->SelAttributes().Size())));
  for (TCustomEdit* list : std::initializer_list<TCustomEdit*>{FontNameCombo1, FontSizeCombo}) list->SetModified(false);
  EditCut->SetEnabled(Writing() && RichEdit->HasSelection());
  EditCopy->SetEnabled(RichEdit->HasSelection());
  EditUndo->SetEnabled(Writing() && RichEdit->CanUndo());
  EditRedo->SetEnabled(Writing() && RichEdit->CanRedo());
}

// Paste has an update of its own, since other programs fill the clipboard, too.
void TJournalForm::EditPasteUpdate(TObject*) { EditPaste->SetEnabled(Writing() && RichEdit->CanPaste()); }

void TJournalForm::BackToText() {
  if (RichEdit->CanFocus()) RichEdit->SetFocus();
  UpdateFormatButtons();
}

void TJournalForm::StyleExecute(TObject* action) {
  BackToText();  // first what was chosen in a list
  const auto style = static_cast<TFontStyle>(dynamic_cast<TComponent&>(*action).Tag());
  RichEdit->SetSelFontStyle(style, !RichEdit->SelAttributes().Style().Has(style));
  UpdateFormatButtons();
}

void TJournalForm::ColorExecute(TObject*) {
  if (!Writing()) return;
  fcColorCombo1->SetSelectedColor(RichEdit->SelAttributes().Color());
  fcColorCombo1->SetVisible(true);
  fcColorCombo1->SetFocus();
  fcColorCombo1->DropDown();
}

void TJournalForm::ColorComboCloseUp(TObject*, bool) {
  if (fcColorCombo1->ClosedByChoice()) RichEdit->SelAttributes().SetColor(fcColorCombo1->SelectedColor());
  BackToText();
  fcColorCombo1->SetVisible(false);
}

// Keys change the two lists also while they are closed. What was chosen there holds for the text when they are left or
// opened.
void TJournalForm::FontNameComboExit(TObject*) {
  const std::string name = FontNameCombo1->Text();
  if (FontNameCombo1->Modified() && !name.empty()) RichEdit->SelAttributes().SetName(name);
  UpdateFormatButtons();
}

void TJournalForm::FontSizeComboExit(TObject*) {
  const int size = StrToIntDef(FontSizeCombo->Text(), 0);
  if (FontSizeCombo->Modified() && size > 0) RichEdit->SelAttributes().SetSize(size);
  UpdateFormatButtons();
}

// Enter chooses nothing where no line is marked, because the text's own font or size is not listed.
void TJournalForm::FontNameComboCloseUp(TObject*, bool) {
  const std::string name = FontNameCombo1->GetSelectedFontName();
  if (FontNameCombo1->ClosedByChoice() && !name.empty()) RichEdit->SelAttributes().SetName(name);
  UpdateFormatButtons();  // nothing is left for the exit, also where Escape has closed the list
  BackToText();
}

void TJournalForm::FontSizeComboCloseUp(TwwDBComboBox*, bool) {
  const int size = StrToIntDef(FontSizeCombo->Text(), 0);
  if (FontSizeCombo->ClosedByChoice() && size > 0) RichEdit->SelAttributes().SetSize(size);
  UpdateFormatButtons();
  BackToText();
}

void TJournalForm::EditCutExecute(TObject*) { BackToText(), RichEdit->CutToClipboard(); }
void TJournalForm::EditCopyExecute(TObject*) { BackToText(), RichEdit->CopyToClipboard(); }
void TJournalForm::EditPasteExecute(TObject*) { BackToText(), RichEdit->PasteFromClipboard(); }
void TJournalForm::EditUndoExecute(TObject*) { BackToText(), RichEdit->Undo(); }
void TJournalForm::EditRedoExecute(TObject*) { BackToText(), RichEdit->Redo(); }
