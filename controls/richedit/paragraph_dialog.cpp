/*
 * Shows the format of the selected paragraphs in a modal window and sends back what the user
 * changed. ReadParagraph keeps the exact format in format_ and the text of each field in shown_;
 * after OK, WriteParagraph compares the fields with shown_ to choose the parts to set.
 * ApplyParagraphTexts has to come before ReadParagraph, since it fills the lists in which that
 * selects. OKClick holds the window open while a changed measurement can't be used.
 */
#include "controls/richedit/paragraph_dialog.h"

#include "platform/core/locale.h"
#include "platform/core/published.h"

PUBLISHED(TwwRichParagraphDialog) {
  COMPONENTS(IndentationLabel, LeftLabel, RightLabel, FirstLineLabel, AlignmentLabel, SpacingLabel, BeforeLabel,
             AfterLabel, LineSpacingLabel, AtLabel, LeftEdit, RightEdit, FirstLineEdit, BeforeParagraphEdit,
             AfterParagraphEdit, WithinParagraphEdit, AlignmentCombo, LineSpacingComboBox, OKBtn, CancelBtn);
  HANDLERS(OKClick, LineSpacingComboBoxClick, LineSpacingComboBoxChange, WithinParagraphEditKeyPress);
}

bool ShowParagraphDialog(TwwCustomRichEdit& edit) {
  TBusy busy(&edit);
  TOwned<TwwRichParagraphDialog> dialog(New<TwwRichParagraphDialog>(nullptr, edit));
  dialog->ApplyParagraphTexts();
  dialog->ReadParagraph();
  // OK counts for nothing if the edit is being destroyed, since WriteParagraph would still call
  // it.
  if (dialog->ShowModal() != mrOk || edit.Is(csDestroying)) return false;
  dialog->WriteParagraph();
  return true;
}

void TwwRichParagraphDialog::ApplyParagraphTexts() {
  const TwwRichEditParagraphDlg& texts = GlobalIntl().RichEdit().ParagraphDialog();
  SetHelpContext(texts.HelpContext());
  SetCaption(texts.ParagraphDlgCaption);
  OKBtn->SetCaption(GlobalIntl().BtnOKCaption());
  CancelBtn->SetCaption(GlobalIntl().BtnCancelCaption());
  IndentationLabel->SetCaption(texts.IndentationGroupBoxCaption);
  LeftLabel->SetCaption(texts.LeftEditCaption);
  RightLabel->SetCaption(texts.RightEditCaption);
  FirstLineLabel->SetCaption(texts.FirstLineEditCaption);
  AlignmentLabel->SetCaption(texts.AlignmentCaption);
  SpacingLabel->SetCaption(texts.SpacingGroupCaption);
  BeforeLabel->SetCaption(texts.BeforeParagraphCaption);
  AfterLabel->SetCaption(texts.AfterParagraphCaption);
  LineSpacingLabel->SetCaption(texts.WithinParagraphCaption);
  AtLabel->SetCaption(texts.WithinParagraphAtCaption);

  SetShowHint(edit_.EditorOptions().Has(reoShowHints));
  LeftEdit->SetHint(texts.LeftEditHint);
  RightEdit->SetHint(texts.RightEditHint);
  FirstLineEdit->SetHint(texts.FirstLineEditHint);
  AlignmentCombo->SetHint(texts.AlignmentHint);

  for (const std::string& name : {texts.AlignLeft, texts.AlignCenter, texts.AlignRight})
    AlignmentCombo->Items().Add(name);
  if (edit_.EditorOptions().Has(reoShowJustifyButton)) AlignmentCombo->Items().Add(texts.AlignJustify);
  // The order is that of the line spacing rules: ReadParagraph uses a rule as the index of its
  // item, and WriteParagraph sends the index back as the rule. An empty text falls back to the
  // English name.
  const std::pair<const std::string&, const char*> spacings[] = {
      {texts.SpacingSingle, "Single"},    {texts.Spacing1_5, "1.5 Lines"},   {texts.SpacingDouble, "Double"},
      {texts.SpacingAtLeast, "At least"}, {texts.SpacingExactly, "Exactly"}, {texts.SpacingMultiple, "Multiple"}};
  for (const auto& [name, standard] : spacings) LineSpacingComboBox->Items().Add(name.empty() ? standard : name);
}

void TwwRichParagraphDialog::ReadParagraph() {
  TFormatParts uniform;
  format_ = edit_.SelParagraph(&uniform);
  const auto rounded = [this](int twips, int steps = 0) {
    return edit_.FormatMeasurementRounded(steps, edit_.TwipsToMeasurement(twips));
  };
  // StartIndent is where the first line begins, and Offset is how far the other lines lie from it.
  // The fields show the left indent of those other lines and the first line relative to it: with
  // 360 and 360, left is 720 and the first line -360.
  LeftEdit->SetText(rounded(format_.StartIndent + format_.Offset));
  FirstLineEdit->SetText(rounded(-format_.Offset));
  RightEdit->SetText(rounded(format_.RightIndent));

  const TwwRichEditParagraphDlg& texts = GlobalIntl().RichEdit().ParagraphDialog();
  // Indexed by the alignment's value, which orders right before center, unlike the combo's items.
  // That is why the combo is set by text and not by index.
  const std::string alignments[] = {texts.AlignLeft, texts.AlignRight, texts.AlignCenter, texts.AlignJustify};
  if (uniform.Has(fpAlignment)) AlignmentCombo->SetText(alignments[format_.Alignment]);  // else any choice is a change

  const bool spacing = edit_.RichEditVersion() >= 2;
  // -1 leaves the combo without a choice when the selected paragraphs differ, and WriteParagraph
  // then leaves their line spacing alone unless the user picks a rule.
  const int rule = !spacing ? lsSingle : uniform.Has(fpLineSpacing) ? format_.LineSpacingRule : -1;
  BeforeParagraphEdit->SetText(spacing ? rounded(format_.SpaceBefore, 100) : "0");
  AfterParagraphEdit->SetText(spacing ? rounded(format_.SpaceAfter, 100) : "0");
  LineSpacingComboBox->SetItemIndex(rule);
  // A multiple is stored in twentieths of a line, so 30 shows as 1.5; the next two rules store
  // twips.
  if (rule == lsMultiple) WithinParagraphEdit->SetText(FloatToStr(format_.LineSpacing / 20.0));
  if (rule == lsAtLeast || rule == lsExactly) WithinParagraphEdit->SetText(rounded(format_.LineSpacing, 100));

  using TFields = std::initializer_list<TCustomEdit*>;
  const TFields spacing_fields{BeforeParagraphEdit, AfterParagraphEdit, LineSpacingComboBox, WithinParagraphEdit};
  // Recorded only after all texts are set. Changed looks fields up with at(), which throws for a
  // field that neither of these two lists has.
  for (TCustomEdit* field : spacing_fields) field->SetEnabled(spacing), shown_[field] = field->Text();
  for (TCustomEdit* field : TFields{LeftEdit, FirstLineEdit, RightEdit, AlignmentCombo}) shown_[field] = field->Text();
}

int TwwRichParagraphDialog::LineSpacing() const {
  const std::optional<double> value = edit_.MeasurementNumber(WithinParagraphEdit->Text());
  if (LineSpacingComboBox->ItemIndex() != lsMultiple) return edit_.UnitsToTwips(value.value_or(0));
  // Back to twentieths: 1.5 gives 30, and an empty field counts as one line. The 1e-7 keeps a
  // product just below a whole number from losing one.
  return static_cast<int>(value.value_or(1) * 20 + 1e-7);
}

void TwwRichParagraphDialog::WriteParagraph() {
  TwwParagraphParts parts;
  if (Changed(AlignmentCombo)) parts += {rpoAlignment};
  // Offset and start indent both follow from these two fields, so a change in either sets both.
  if (Changed(LeftEdit) || Changed(FirstLineEdit)) parts += {rpoOffset, rpoStartIndent};
  if (Changed(RightEdit)) parts += {rpoRightIndent};
  if (Changed(BeforeParagraphEdit)) parts += {rpoSpaceBefore};
  if (Changed(AfterParagraphEdit)) parts += {rpoSpaceAfter};
  const int rule = LineSpacingComboBox->ItemIndex();
  if (rule >= 0 && (Changed(LineSpacingComboBox) || Changed(WithinParagraphEdit))) parts += {rpoLineSpacing};
  if (parts.Empty()) return;
  // A field that wasn't touched gives its exact value instead of its rounded text. With left 720
  // and first line -360 the offset becomes 360 and the start indent 360, the reverse of
  // ReadParagraph; std::min keeps the offset from exceeding the left indent. The zeros given for
  // the right indent and the spaces stand for parts that are not in the set.
  const int left = Twips(LeftEdit, format_.StartIndent + format_.Offset), first = Twips(FirstLineEdit, -format_.Offset);
  edit_.SetParagraphFormat(parts, AlignmentCombo->Text(), false, std::min(-first, left), Twips(RightEdit, 0),
                           first + left, {}, Twips(BeforeParagraphEdit, 0), Twips(AfterParagraphEdit, 0), LineSpacing(),
                           rule);
}

void TwwRichParagraphDialog::OKClick(TObject*) {
  for (TEdit* field :
       {LeftEdit, FirstLineEdit, RightEdit, BeforeParagraphEdit, AfterParagraphEdit, WithinParagraphEdit}) {
    // Untouched fields hold what the dialog wrote itself. The line spacing value may be empty, as
    // it is for the rules that need none.
    if (!Changed(field) || (field == WithinParagraphEdit && field->Text().empty())) continue;
    const std::optional<double> value = edit_.MeasurementNumber(field->Text());
    if (value && std::abs(edit_.UnitsToTwips(*value)) <= MaxMeasurement) continue;
    // Keeps the window open, with the first field that failed selected for retyping.
    SetModalResult(mrNone);
    field->SetFocus();
    return field->SelectAll();
  }
}

void TwwRichParagraphDialog::LineSpacingComboBoxChange(TObject*) {
  const int rule = LineSpacingComboBox->ItemIndex();
  // A line counts as a sixth of an inch, cut to hundredths: 0.16 in inches.
  const double one_line = static_cast<int>(edit_.UnitsPerInch() / 6 * 100) / 100.0;
  WithinParagraphEdit->SetText(rule == lsMultiple ? "1" : rule >= lsAtLeast ? edit_.FormatMeasurement(one_line) : "");
}

void TwwRichParagraphDialog::WithinParagraphEditKeyPress(TObject*, char& key) {
  // Typing a value under a rule that takes none, or with no rule chosen, means a multiple. Keys
  // below the space, such as Backspace, don't switch the rule.
  if (key >= ' ' && LineSpacingComboBox->ItemIndex() < lsAtLeast) LineSpacingComboBox->SetItemIndex(lsMultiple);
}
