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
  if (!Writing()) return;
  const auto style = static_cast<TFontStyle>(dynamic_cast<TComponent&>(*action).Tag());
  RichEdit->SetSelFontStyle(style, !RichEdit->SelAttributes().Style().Has(style));
  BackToText();
}

void TJournalForm::ColorExecute(TObject*) {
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

void TJournalForm::FontNameComboCloseUp(TObject*, bool) {
  if (FontNameCombo1->ClosedByChoice()) RichEdit->SelAttributes().SetName(FontNameCombo1->GetSelectedFontName());
  BackToText();
}

void TJournalForm::FontSizeComboCloseUp(TwwDBComboBox*, bool) {
  if (FontSizeCombo->ClosedByChoice()) RichEdit->SelAttributes().SetSize(StrToIntDef(FontSizeCombo->Text(), 0));
  BackToText();
}

void TJournalForm::EditCutExecute(TObject*) { RichEdit->CutToClipboard(), BackToText(); }
void TJournalForm::EditCopyExecute(TObject*) { RichEdit->CopyToClipboard(); }
void TJournalForm::EditPasteExecute(TObject*) { RichEdit->PasteFromClipboard(), BackToText(); }
void TJournalForm::EditUndoExecute(TObject*) { RichEdit->Undo(), BackToText(); }
void TJournalForm::EditRedoExecute(TObject*) { RichEdit->Redo(), BackToText(); }
