/*
 * Runs the page setup as a modal window over a rich edit and the shared Printer(). Execute fills
 * the fields from both, shows the window and writes everything back after OK, so cancelling
 * changes neither. While the window is open, PageChange only redraws the preview from the fields.
 * OKClick keeps it open until the margins are usable, and ApplyPrinterSetup relies on that when it
 * reads the numbers.
 */
#include "controls/richedit/page_setup_dialog.h"

#include <cmath>

#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"
#include "platform/ui/refusal.h"

PUBLISHED(TwwPageSetupDialog) {}

PUBLISHED(TwwPageSetupForm) {
  COMPONENTS(PrinterCombo, PaperCombo, PortraitButton, LandscapeButton, MarginsLabel, LeftEdit, RightEdit, TopEdit,
             BottomEdit, Preview, Page, Margins);
  HANDLERS(PageChange, OKClick);
}

namespace {

constexpr int PreviewSide = 128, LeastText = TwipsPerInch / 2;

// Cuts to three decimals. The 1e-7 makes up for products that fall just short: 1.005 * 1000 is
// 1004.999... in binary and would otherwise become 1.004.
double ToThousandths(double value) { return std::trunc(value * 1000 + 1e-7) / 1000; }

}  // namespace

bool TwwPageSetupDialog::Execute() {
  if (!RichEdit) return false;
  TBusy busy(RichEdit.Get());
  TOwned<TwwPageSetupForm> form(New<TwwPageSetupForm>(nullptr, *RichEdit.Get()));
  form->ReadSetup();
  form->PlaceDialog();
  // The rich edit may be gone by the time the window closes, and the form holds only a plain
  // reference to it.
  if (form->ShowModal() != mrOk || !RichEdit) return false;
  form->ApplyPrinterSetup();
  return true;
}

void TwwPageSetupForm::ReadSetup() {
  for (const std::string& name : Printer().Printers()) PrinterCombo->Items().Add(name);
  PrinterCombo->SetItemIndex(Printer().PrinterIndex());

  const TPaper* own = edit_.UsePrinterWidth() ? FindPaper(edit_.PrintPageSize()) : nullptr;
  // In the order of Papers(), because Paper() uses the combo's index to look up the paper there.
  for (const TPaper& paper : Papers()) PaperCombo->Items().Add(paper.Name);
  PaperCombo->SetText((own ? *own : Printer().Paper()).Name);
  PaperCombo->SetEnabled(edit_.UsePrinterWidth());
  (Printer().Orientation() == poLandscape ? LandscapeButton : PortraitButton)->SetChecked(true);

  if (edit_.MeasurementUnits() == muCentimeters) MarginsLabel->SetCaption("Margins in centimeters");
  const TwwPrintMargins& margins = edit_.PrintMargins();
  LeftEdit->SetText(FloatToStr(ToThousandths(margins.Left())));
  RightEdit->SetText(FloatToStr(ToThousandths(margins.Right())));
  TopEdit->SetText(FloatToStr(ToThousandths(margins.Top())));
  BottomEdit->SetText(FloatToStr(ToThousandths(margins.Bottom())));
  PageChange(this);
}

void TwwPageSetupForm::PlaceDialog() {
  const TRect area = Screen().WorkArea();
  SetPosition(poDesigned);
  SetBounds(area.Left + (area.Width() - Width()) / 2, area.Top + (area.Height() - Height()) / 3, Width(), Height());
}

void TwwPageSetupForm::ApplyPrinterSetup() {
  // Dereferences without a check: OKClick has already refused text that is no number.
  const auto value = [this](const TEdit* field) { return ToThousandths(*edit_.MeasurementNumber(field->Text())); };
  TwwPrintMargins& margins = edit_.PrintMargins();
  margins.SetLeft(value(LeftEdit));
  margins.SetRight(value(RightEdit));
  margins.SetTop(value(TopEdit));
  margins.SetBottom(value(BottomEdit));
  Printer().SetPrinterIndex(PrinterCombo->ItemIndex());
  Printer().SetOrientation(LandscapeButton->Checked() ? poLandscape : poPortrait);
  edit_.SetPrintPageSize(Paper().Code);
  // SetPrintPageSize passes the paper on only for an edit on a form that uses the printer's width;
  // this does it in the other cases too.
  edit_.ApplyPaperSize();
}

const TPaper& TwwPageSetupForm::Paper() const {
  const int index = PaperCombo->ItemIndex();
  return index < 0 ? Printer().Paper() : Papers()[static_cast<std::size_t>(index)];
}

TSize TwwPageSetupForm::SheetTwips() const {
  const auto twips = [](double millimetres) {
    return static_cast<int>(std::lround(millimetres / 25.4 * TwipsPerInch));
  };
  const int width = twips(Paper().Width), height = twips(Paper().Height);
  return LandscapeButton->Checked() ? TSize{height, width} : TSize{width, height};
}

void TwwPageSetupForm::PageChange(TObject*) {
  if (!Margins) return;  // the description is still being read
  const TSize sheet = SheetTwips();
  const int longer = std::max(sheet.Width, sheet.Height);
  // Scales so that the longer side gets 128 pixels, rounded to the nearest: A4 is 11906 by 16838
  // twips and shows as 91 by 128. Clamping first keeps a huge or negative margin within the sheet.
  const auto scaled = [&](int twips) { return (std::clamp(twips, 0, longer) * PreviewSide + longer / 2) / longer; };
  const int width = scaled(sheet.Width), height = scaled(sheet.Height);
  Page->SetBounds((Preview->Width() - width) / 2, (Preview->Height() - height) / 2, width, height);
  const int left = scaled(Twips(LeftEdit)), top = scaled(Twips(TopEdit));
  Margins->SetBounds(left, top, width - left - scaled(Twips(RightEdit)), height - top - scaled(Twips(BottomEdit)));
}

void TwwPageSetupForm::OKClick(TObject*) {
  const auto refuse = [this](TEdit* field, const char* reason) {
    SetModalResult(mrNone);
    field->SetFocus();
    field->SelectAll();
    RefuseInput(*field, reason);
  };
  // Text that is no number counts as -1 and is refused like a negative margin.
  for (TEdit* field : {LeftEdit, RightEdit, TopEdit, BottomEdit})
    if (edit_.MeasurementNumber(field->Text()).value_or(-1) < 0)
      return refuse(field, "A margin is a number from 0 on.");
  const TSize sheet = SheetTwips();
  // Refuses the larger margin of the pair. On a sheet 12240 twips wide, margins of 5760 and 6120
  // leave 360, less than the 720 required, so the right one is selected.
  for (const auto& [one, other, room] :
       {std::tuple(LeftEdit, RightEdit, sheet.Width), {TopEdit, BottomEdit, sheet.Height}})
    if (room - Twips(one) - Twips(other) < LeastText)
      return refuse(Twips(one) >= Twips(other) ? one : other, "These margins leave no room for the text.");
}
