// The journal's bar of fonts, styles and the clipboard's commands.
#include "app/journal/journal.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/combo_box.h"
#include "controls/edit/lookup_combo.h"
#include "controls/graphic/combos/color_combo.h"
#include "controls/graphic/combos/font_combo.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/graphics/color.h"
#include "platform/ui/action.h"
#include "platform/ui/application.h"
#include "platform/widgets/buttons.h"

void TJournalForm::UpdateFormatButtons(TObject*) {
  const bool searching = RichEdit->FindDialog().Form() || RichEdit->ReplaceDialog().Form();
  if (searching && RichEdit->SelLength() > 0) missing_day_ = 0;  // she means this page
  const TFontStyles style = RichEdit->SelAttributes().Style();
  BoldButton->SetDown(style.Has(fsBold));
  ItalicButton->SetDown(style.Has(fsItalic));
  UnderlineButton->SetDown(style.Has(fsUnderline));
  if (!FontNameCombo1->Focused()) FontNameCombo1->SetText(RichEdit->SelAttributes().Name());
  if (!FontSizeCombo->Focused()) FontSizeCombo->SetText(std::to_string(RichEdit->SelAttributes().Size()));
  EditCut->SetEnabled(Writing() && RichEdit->HasSelection());
  EditCopy->SetEnabled(RichEdit->HasSelection());
  EditUndo->SetEnabled(RichEdit->CanUndo());
  EditRedo->SetEnabled(RichEdit->CanRedo());
}

// Other programs fill the clipboard too. Behind a day that she has just chosen among the dates, it is for that page.
void TJournalForm::EditPasteUpdate(TObject*) {
  EditPaste->SetEnabled((Writing() || chosen_there_) && RichEdit->CanPaste());
}

// On a page that she has not clicked into yet, what she types comes behind the rest.
void TJournalForm::BackToText() {
  if (!Writing() && !caret_set_ && RichEdit->CaretPos() == 0) RichEdit->SetSelection(RichEdit->TextLength(), 0);
  if (RichEdit->CanFocus()) RichEdit->SetFocus();
  UpdateFormatButtons();
}

// A double click would take the style off again, or paste twice. Undo and Redo go on.
void TJournalForm::LetButtonsAnswerOnce() {
  for (TControl* control : EditPanel->Controls()) {
    auto* button = dynamic_cast<TSpeedButton*>(control);
    if (button && button->Action() != EditUndo && button->Action() != EditRedo) button->AnswerOnce();
  }
}

void TJournalForm::LeaveBy(TWinControl& way) {
  Post(this, [this, &way] {
    if (!Settle()) return;
    if (auto* arrow = dynamic_cast<TmeFocusImage*>(&way)) return arrow->Click(), BackToText();
    way.SetFocus();
  });
}

// Nor does it close a list again, or a later click on the text above it: what she types then would replace the marked
// words. The colours open over their button.
bool TJournalForm::Observe(const TInput& input) {
  if (input.Kind != ikMouseDown) return false;
  // Who has forgotten to save goes to another day: its date and its story are not for this page.
  if (Writing() && input.Target == DateSelector->Parent())
    for (TWinControl* way : std::initializer_list<TWinControl*>{DateSelector, PrevBtn, NextBtn})
      if (way->ClientRect().Contains(way->ScreenToClient(input.Screen))) return LeaveBy(*way), true;
  caret_set_ |= input.Target == RichEdit &&
                RichEdit->ClientRect().Contains(RichEdit->ScreenToClient(input.Screen));  // not on its scroll bar
  if (input.Target == FontNameCombo1 || input.Target == FontSizeCombo) {
    const bool open = FontNameCombo1->IsDroppedDown() || FontSizeCombo->IsDroppedDown();
    return input.Shift.Has(ssDouble) || (open && input.Target->Focused() && FindControl(input.Screen) == input.Target);
  }
  return input.Target == fcColorCombo1 && TickCount() - colors_opened_ < TMetrics::DoubleClickTime;
}

void TJournalForm::StyleExecute(TObject* action) {
  RichEdit->GoBehindPicture();
  if (!ReadyToWrite()) return;
  const auto style = static_cast<TFontStyle>(dynamic_cast<TComponent&>(*action).Tag());
  RichEdit->SetSelFontStyle(style, !RichEdit->SelAttributes().Style().Has(style));
  BackToText();
}

void TJournalForm::ColorExecute(TObject*) {
  if (!ReadyToWrite()) return;
  const TColor color = RichEdit->SelAttributes().Color();
  fcColorCombo1->SetSelectedColor(color == clWindowText ? clBlack : color);  // the nearest that has a name
  fcColorCombo1->SetVisible(true);
  fcColorCombo1->SetFocus();
  fcColorCombo1->DropDown();
  colors_opened_ = TickCount();
}

void TJournalForm::ColorComboCloseUp(TObject*, bool) {
  const TColor color = fcColorCombo1->SelectedColor();
  if (fcColorCombo1->ClosedByChoice())
    RichEdit->SelAttributes().SetColor(color == clBlack ? TColor{clWindowText} : color);  // as the other words
  BackToText();
  fcColorCombo1->SetVisible(false);
}

// Keys choose in a closed combo too. What is passed on the way through an open list is not chosen yet.
void TJournalForm::FontNameComboChange(TObject*) {
  const std::string name = FontNameCombo1->GetSelectedFontName();
  if (!FontNameCombo1->IsDroppedDown() && !name.empty() && name != RichEdit->SelAttributes().Name())
    RichEdit->SelAttributes().SetName(name);
}

void TJournalForm::FontSizeComboChange(TObject*) {
  const int size = StrToIntDef(FontSizeCombo->Text(), 0);
  constexpr int smallest = 8;  // below it there may be a digit to come
  if (FontSizeCombo->Focused() && !FontSizeCombo->IsDroppedDown() && size >= smallest &&
      size != RichEdit->SelAttributes().Size())
    RichEdit->SelAttributes().SetSize(size);
}

// The number that she types takes the place of the one that stands there.
void TJournalForm::FontSizeComboClick(TObject*) { FontSizeCombo->SelectAll(); }

// Enter takes any number, and leads back to the page.
void TJournalForm::FontSizeComboKeyDown(TObject*, int& key, TShiftState) {
  if (key == VK_RETURN && !FontSizeCombo->IsDroppedDown()) key = 0, FontSizeComboCloseUp(FontSizeCombo, true);
}

void TJournalForm::FontNameComboCloseUp(TObject*, bool) {
  const std::string name = FontNameCombo1->GetSelectedFontName();
  if (FontNameCombo1->ClosedByChoice() && !name.empty()) RichEdit->SelAttributes().SetName(name);
  if (!KeyIsDown(VK_TAB)) BackToText();  // Tab leads to the size
}

void TJournalForm::FontSizeComboCloseUp(TwwDBComboBox*, bool) {
  const int size = StrToIntDef(FontSizeCombo->Text(), 0);
  if (FontSizeCombo->ClosedByChoice() && size > 0) RichEdit->SelAttributes().SetSize(size);
  BackToText();
}

void TJournalForm::EditCutExecute(TObject*) { RichEdit->CutToClipboard(), BackToText(); }
void TJournalForm::EditCopyExecute(TObject*) { RichEdit->CopyToClipboard(); }
void TJournalForm::EditPasteExecute(TObject*) { BackToText(), RichEdit->PasteFromClipboard(); }

void TJournalForm::EditUndoExecute(TObject*) {
  if (ReadyToWrite()) RichEdit->Undo(), BackToText();
}

void TJournalForm::EditRedoExecute(TObject*) {
  if (ReadyToWrite()) RichEdit->Redo(), BackToText();
}
