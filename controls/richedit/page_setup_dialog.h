#pragma once

#include "controls/richedit/custom_rich_edit.h"
#include "platform/report/printer.h"
#include "platform/widgets/panels.h"
#include "platform/widgets/plain_combo.h"

// Printer, paper and orientation of Printer(), and the margins and paper of a rich edit. The paper can be chosen only
// while that uses the printer's width.
class TwwPageSetupDialog : public TCommonDialog {
  CLASS_OF(TwwPageSetupDialog, TCommonDialog)
 public:
  using TCommonDialog::TCommonDialog;
  bool Execute() override;

  TRef<TwwCustomRichEdit> RichEdit;
};

// Its window.
class TwwPageSetupForm : public TForm {
  CLASS_OF(TwwPageSetupForm, TForm)
 public:
  TwwPageSetupForm(TComponent* owner, TwwCustomRichEdit& edit) : TForm(owner), edit_(edit) {}

  void ReadSetup();
  void PlaceDialog();  // in the middle of the screen's width, with a third of the room above it
  void ApplyPrinterSetup();

  TComboBox *PrinterCombo = nullptr, *PaperCombo = nullptr;
  TRadioButton *PortraitButton = nullptr, *LandscapeButton = nullptr;
  TLabel* MarginsLabel = nullptr;
  TEdit *LeftEdit = nullptr, *RightEdit = nullptr, *TopEdit = nullptr, *BottomEdit = nullptr;
  TPanel *Preview = nullptr, *Page = nullptr, *Margins = nullptr;

 private:
  void PageChange(TObject*);
  void OKClick(TObject*);

  const TPaper& Paper() const;
  TSize SheetTwips() const;  // as it is turned
  int Twips(const TEdit* margin) const {
    return edit_.UnitsToTwips(edit_.MeasurementNumber(margin->Text()).value_or(0));
  }

  TwwCustomRichEdit& edit_;
};
