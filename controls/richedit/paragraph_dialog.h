/*
 * Declares the paragraph dialog, whose methods run in the order ApplyParagraphTexts,
 * ReadParagraph, the modal window, WriteParagraph. What ReadParagraph found stays in format_ and
 * shown_ until the end, and Changed and Twips compare the fields with it.
 */
#pragma once

#include <map>

#include "controls/edit/combo_box.h"
#include "controls/richedit/custom_rich_edit.h"
#include "platform/widgets/panels.h"
#include "platform/widgets/plain_combo.h"

// Indents, alignment and spacing of the selected paragraphs. What shows is rounded, so only what the user changes is
// written back. True: closed with OK.
bool ShowParagraphDialog(TwwCustomRichEdit& edit);

class TwwRichParagraphDialog : public TForm {
  CLASS_OF(TwwRichParagraphDialog, TForm)
 public:
  TwwRichParagraphDialog(TComponent* owner, TwwCustomRichEdit& edit) : TForm(owner), edit_(edit) {}

  void ApplyParagraphTexts();
  void ReadParagraph();
  void WriteParagraph();

  TLabel *IndentationLabel = nullptr, *LeftLabel = nullptr, *RightLabel = nullptr, *FirstLineLabel = nullptr,
         *AlignmentLabel = nullptr, *SpacingLabel = nullptr, *BeforeLabel = nullptr, *AfterLabel = nullptr,
         *LineSpacingLabel = nullptr, *AtLabel = nullptr;
  TEdit *LeftEdit = nullptr, *RightEdit = nullptr, *FirstLineEdit = nullptr, *BeforeParagraphEdit = nullptr,
        *AfterParagraphEdit = nullptr, *WithinParagraphEdit = nullptr;
  TwwDBComboBox* AlignmentCombo = nullptr;
  TComboBox* LineSpacingComboBox = nullptr;
  TButton *OKBtn = nullptr, *CancelBtn = nullptr;

 private:
  void OKClick(TObject*);
  // A value belongs to the rule it was entered for, so picking from the list empties it;
  // LineSpacingComboBoxChange supplies the one that the new rule starts with.
  void LineSpacingComboBoxClick(TObject*) { WithinParagraphEdit->SetText(""); }
  void LineSpacingComboBoxChange(TObject*);
  void WithinParagraphEditKeyPress(TObject*, char& key);

  bool Changed(const TCustomEdit* field) const { return field->Text() != shown_.at(field); }
  // Takes the unrounded value for an untouched field, so that changing one indent doesn't shift
  // the other by a rounding error.
  int Twips(const TEdit* field, int exact) const {
    return Changed(field) ? edit_.MeasurementToTwips(field->Text()) : exact;
  }
  int LineSpacing() const;

  TwwCustomRichEdit& edit_;
  TParaFormat format_;
  std::map<const TCustomEdit*, std::string> shown_;  // when it opened
};
