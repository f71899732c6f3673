// What the full-window editor's menus, buttons and keys do, and when they can be used.
#include <cmath>

#include "controls/richedit/editor_form.h"
#include "controls/richedit/page_setup_dialog.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/report/printer_form.h"

namespace {

// SaveAsClick leaves out the formats when the user picked the filter at this place.
constexpr int TextFilter = 2;  // of the save dialog

// Gives the character that Ctrl with a letter arrives as: 'B' is 66 and '@' 64, so Ctrl+B is 2.
// Only capital letters are valid here.
constexpr char Control(char letter) { return static_cast<char>(letter - '@'); }

}  // namespace

// --- State -------------------------------------------------------------------------------------------------

void TwwRichEditForm::UpdateToolState() {
  // The commands below end with this call, so menu, buttons and ruler follow the text and not the
  // click. It may come while the form has no edit yet or is being destroyed, when there is nothing
  // to update.
  if (!RichEdit1 || Is(csDestroying)) return;
  const bool writable = !RichEdit1->GetReadOnly(), selected = RichEdit1->HasSelection();
  const bool any_text = RichEdit1->TextLength() > 0;
  const auto enable = [](bool enabled, TMenuItem* item, TControl* button = nullptr) {
    item->SetEnabled(enabled);
    if (button) button->SetEnabled(enabled);
  };
  enable(writable && RichEdit1->CanPaste(), Paste1, PasteButton);
  enable(RichEdit1->CanUndo(), Undo1, UndoButton);
  enable(RichEdit1->CanRedo(), Redo1, RedoButton);
  enable(writable && selected, Cut1, CutButton);
  enable(writable && selected, Clear1);
  enable(selected, Copy1, CopyButton);
  enable(any_text, SelectAll1);
  enable(any_text, Find1, FindButton);
  enable(RichEdit1->HasFindText(), FindNext1);
  enable(writable && any_text, Replace1);
  ShowFormats();
  Ruler->UpdateMarkers();
}

void TwwRichEditForm::ShowFormats() {
  const TTextAttributes text = RichEdit1->SelAttributes();
  const TFontStyles style = text.Style();
  BoldButton->SetDown(style.Has(fsBold));
  ItalicButton->SetDown(style.Has(fsItalic));
  UnderlineButton->SetDown(style.Has(fsUnderline));
  // The highlight colour may be a system colour, so it is turned into RGB before it is compared.
  HighlightButton->SetDown(RichEdit1->GetSelBackColor() == ColorToRGB(RichEdit1->HighlightColor()));

  const std::string name = text.Name();
  FontNameCombo->SetText(name);
  // A font that is not in the list is shown in red.
  FontNameCombo->Font().SetColor(FontNameCombo->Items().IndexOf(name) < 0 ? clRed : clWindowText);
  // Sizes are held in twips, 20 to a point: 210 is shown as 10.5.
  FontSizeCombo->SetText(FloatToStr(RichEdit1->SelFormat().Size / 20.0));

  const TParaFormat paragraph = RichEdit1->SelParagraph();
  BulletButton->SetDown(paragraph.Numbering == nuBullet);
  BulletStyle1->SetChecked(paragraph.Numbering == nuBullet);
  // Indexed by the alignment's own value, so the buttons must stand in the order of
  // TParaAlignment.
  TSpeedButton* const alignments[] = {LeftButton, RightButton, CenterButton, JustifyButton};
  alignments[paragraph.Alignment]->SetDown(true);
}

void TwwRichEditForm::ViewClick(TObject*) { ShowBars(Toolbar1->Checked(), FormatBar1->Checked()); }

// --- File --------------------------------------------------------------------------------------------------

bool TwwRichEditForm::DoesDefault(TwwRTFNotifyEvent TwwCustomRichEdit::*event) {
  // Asks the handler of the edit that the editor was opened for, which can clear the flag to
  // replace the built-in action. Without that edit the built-in action goes ahead.
  bool do_default = true;
  if (SourceEdit) (SourceEdit.Get()->*event)(this, RichEdit1, do_default);
  return do_default;
}

void TwwRichEditForm::NewClick(TObject*) {
  if (MessageDlg(GlobalIntl().UserMessages().RichEditClearWarning, mtConfirmation, {mrOk, mrCancel}, mrOk) != mrOk)
    return;
  RichEdit1->Clear();
  RichEdit1->SetModified(true);
}

void TwwRichEditForm::LoadClick(TObject*) {
  if (DoesDefault(&TwwCustomRichEdit::OnMenuLoadClick) && OpenDialog1->Execute()) {
    RichEdit1->Lines().LoadFromFile(OpenDialog1->FileName());
    RichEdit1->SetModified(true);  // or Save and Exit would leave it behind
  }
  RichEdit1->SetFocus();
}

void TwwRichEditForm::SaveAsClick(TObject*) {
  if (!DoesDefault(&TwwCustomRichEdit::OnMenuSaveAsClick) || !SaveDialog1->Execute()) return;
  const std::string name = SaveDialog1->FileName();
  // The name is UTF-8; if it cannot be converted for the message, its raw bytes are shown.
  const std::string question = Format("OK to overwrite %s", FromUtf8(name).value_or(name));
  if (FileExists(name) && MessageDlg(question, mtConfirmation, {mrYes, mrNo, mrCancel}, mrYes) != mrYes) return;
  // Switches to plain text for this one save. The old setting returns when the function is left,
  // also by an exception.
  const TMeanwhile plain(RichEdit1->plain_text_, SaveDialog1->FilterIndex() == TextFilter);
  RichEdit1->Lines().SaveToFile(name);
}

void TwwRichEditForm::SaveExitClick(TObject*) {
  if (DoesDefault(&TwwCustomRichEdit::OnMenuSaveAndExitClick)) SetModalResult(mrOk);
}

void TwwRichEditForm::PrintClick(TObject*) {
  const std::string title = SourceEdit ? SourceEdit->PrintJobName() : Caption();
  if (DoesDefault(&TwwCustomRichEdit::OnMenuPrintClick) && ChoosePrinter(Printer(), title)) RichEdit1->Print(title);
}

void TwwRichEditForm::PageSetupClick(TObject*) {
  TOwned<TwwPageSetupDialog> dialog(new TwwPageSetupDialog(nullptr));
  dialog->RichEdit = RichEdit1;
  if (!dialog->Execute()) return;
  // Brings the ruler to the new page width, so it must run before the room between the markers is
  // measured.
  FormResize(this);
  // A narrower page may have brought the right indent too near to the left ones.
  const int room = Ruler->RightMarker.Left() - std::max(Ruler->LeftMarker.Left(), Ruler->FirstLineMarker.Left());
  // The room is measured from whichever left marker is further right. Treating the right marker as
  // if it had been dragged applies the ruler's own limits to it.
  if (RichEdit1->UsePrinterWidth() && room < TwwRulerPanel::LeastText) Ruler->MarkerDragged(&Ruler->RightMarker);
}

// --- Formats -----------------------------------------------------------------------------------------------

void TwwRichEditForm::BoldButtonMouseDown(TObject* button, TMouseButton, TShiftState, int, int) {
  // Runs before the click changes the button, so Down still tells the old state. The click
  // handlers set the opposite of it; whoever clicks a button by code has to set style_was_on_
  // first.
  style_was_on_ = static_cast<TSpeedButton*>(button)->Down();
}

void TwwRichEditForm::ToggleStyle(TFontStyle style) {
  RichEdit1->SetSelFontStyle(style, !style_was_on_);
  UpdateToolState();
}

void TwwRichEditForm::BulletClick(TObject*) {
  RichEdit1->SetSelBullet(!style_was_on_);
  UpdateToolState();
}

// Takes the state from the text, since no mouse press came before, and then goes the button's way.
void TwwRichEditForm::BulletStyleClick(TObject*) {
  style_was_on_ = RichEdit1->SelParagraph().Numbering == nuBullet;
  BulletButton->Click();
}

void TwwRichEditForm::AlignClick(TObject* button) {
  const TParaAlignment alignment = button == LeftButton     ? paLeft
                                   : button == CenterButton ? paCenter
                                   : button == RightButton  ? paRight
                                                            : paJustify;
  // Only the alignment is applied; the other members of the format are defaults and must not reach
  // the paragraph.
  RichEdit1->SetSelParagraph({.Alignment = alignment}, {fpAlignment});
  UpdateToolState();
}

void TwwRichEditForm::HighlightClick(TObject*) {
  // Relies on Down as it is after the click, unlike the style buttons, which use the state from
  // before it.
  RichEdit1->SetSelBackColor(HighlightButton->Down() ? RichEdit1->HighlightColor() : NoHighlight);
  UpdateToolState();
}

void TwwRichEditForm::ColorClick(TObject*) {
  // The point just below the button's lower left corner.
  const TPoint corner = ColorButton->ClientToScreen({-1, ColorButton->Height()});
  PopupMenu1->Popup(corner.X, corner.Y);
}

void TwwRichEditForm::ColorItemClick(TObject* item) {
  RichEdit1->SelAttributes().SetColor(static_cast<TColor>(static_cast<TMenuItem*>(item)->Tag()));
  UpdateToolState();
}

void TwwRichEditForm::SetSelFontName(const std::string& name) {
  TFormatParts uniform;
  // Nothing is done if the whole selection has this font already. The face alone does not prove
  // that: in a mixed selection it may belong to one part only, so it must also be uniform.
  if (name.empty() || (RichEdit1->SelFormat(&uniform).Face == name && uniform.Has(fpFace))) return;
  RichEdit1->SetSelFormat({.Face = name, .Charset = RichEdit1->GetCharsetOfFont(name)}, {fpFace});
}

void TwwRichEditForm::FontNameComboCloseUp(TwwDBComboBox* combo, bool) {
  if (!combo->ClosedByChoice()) return;
  SetSelFontName(std::string(FontNameCombo->Text()));
  RichEdit1->SetFocus();
  UpdateToolState();
}

void TwwRichEditForm::FontSizeComboCloseUp(TwwDBComboBox* combo, bool) {
  if (!combo->ClosedByChoice() || FontSizeCombo->Text().empty()) return;
  // Rounds to half points within 1 to 1638: 10.3 gives 20.6, then 21, and is stored as 210 twips,
  // which is 10.5 points.
  const double half_points = std::clamp(StrToFloat(FontSizeCombo->Text()), 1.0, 1638.0) * 2;
  RichEdit1->SetSelFormat({.Size = static_cast<int>(std::lround(half_points)) * 10}, {fpSize});
  RichEdit1->SetFocus();
  UpdateToolState();
}

// --- Keys --------------------------------------------------------------------------------------------------

// Enter takes a name or a size that was typed.
void TwwRichEditForm::ComboKeyDown(TObject* sender, int& key, TShiftState) {
  auto* combo = static_cast<TwwDBComboBox*>(sender);
  // While the list is open, Return belongs to it. Otherwise the key is used up here and handled as
  // if the list had closed with a choice.
  if (key != VK_RETURN || combo->IsDroppedDown()) return;
  key = 0;
  combo->OnCloseUp(combo, true);
}

void TwwRichEditForm::FormKeyPress(TObject*, char& key) {
  const bool read_only = RichEdit1->GetReadOnly();
  // Escape closes an editor that cannot change anything or has the option for it; otherwise it
  // takes back a step.
  if (key == VK_ESCAPE) {
    key = 0;
    return read_only || Options().Has(reoCloseOnEscape) ? Close() : UndoClick(this);
  }
  if (read_only || !ShiftState().Has(ssCtrl)) return;
  const std::tuple<char, TFontStyle, TSpeedButton*> styles[] = {
      {'B', fsBold, BoldButton}, {'I', fsItalic, ItalicButton}, {'U', fsUnderline, UnderlineButton}};
  for (const auto& [letter, style, button] : styles) {
    if (key != Control(letter) || KeyIsDown(VK_TAB)) continue;  // Ctrl+I and Tab are one character
    key = 0;
    // A key has no mouse press before it, so the old state is read from the text before the button
    // is clicked.
    style_was_on_ = RichEdit1->SelAttributes().Style().Has(style);
    button->Click();
  }
}
