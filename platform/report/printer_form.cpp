#include "platform/report/printer_form.h"

#include <cstdlib>

#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/image_list.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TPrinterForm) {
  COMPONENTS(PrinterList, NoPrinterLabel, PrintButton, CancelButton);
  HANDLERS(FormCreate, PrinterListClick, PrinterListDrawItem, PrinterListDblClick, PrintButtonClick);
}

namespace {

constexpr int MostRows = 5, PictureSize = 32, PrinterImage = 25;

// A title may hold what a file's name may not, as the slashes of a date.
std::string FileNameOf(const std::string& title) {
  std::string name(Trim(title));
  std::ranges::replace_if(
      name, [](unsigned char c) { return c < ' ' || std::string_view("/\\:*?\"<>|").find(c) != std::string::npos; },
      '-');
  name.erase(0, name.find_first_not_of('.'));
  return ToUtf8(name.empty() ? "Document" : name) + ".pdf";
}

std::string last_folder;

// Where the last one went; at first among the user's documents, never beside the program's data.
std::string PdfFolder() {
  if (DirectoryExists(last_folder)) return last_folder;
  const char* home = std::getenv("HOME");
  const std::string folder = IncludeTrailingSeparator(home ? home : "");
  return DirectoryExists(folder + "Documents") ? folder + "Documents" : folder;
}

// Who names it after a day types slashes, too: those that lead to no folder.
std::string WithoutSlashes(std::string name) {
  for (std::size_t i = name.size(); i-- > 0 && !DirectoryExists(name.substr(0, i + 1));)
    if (name[i] == '/') name[i] = '-';
  return name;
}

// A name without the ending gets it, so that nothing but a PDF is ever written over. If there is one of that name, or
// there cannot be any, one is asked about it again.
std::optional<std::string> ChoosePdf(const std::string& title) {
  std::string folder = PdfFolder(), suggested = FileNameOf(title);
  for (;;) {
    auto name = ChooseFileToSave({"Save as PDF", folder, suggested, "PDF files (*.pdf)|*.pdf", "pdf"});
    if (!name) return name;
    const bool is_pdf = SameText(ExtractFileExt(*name), ".pdf");
    if (!is_pdf) *name += ".pdf";
    const std::string fitting = WithoutSlashes(*name);
    if (fitting == *name && (is_pdf || !FileExists(*name))) return name;
    folder = ExtractFilePath(fitting);
    suggested = ExtractFileName(fitting);
  }
}

}  // namespace

TBitmap PrinterPicture(bool file) {
  TBitmap picture;
  if (file) return FindPicture("pdf", picture), picture;
  TImageList images(nullptr);
  images.SetWidth(PictureSize);
  images.SetHeight(PictureSize);
  images.SetStrip("images");
  return images.GetBitmap(PrinterImage);
}

bool ChoosePrinter(TPrinter& printer, const std::string& title) {
  {
    const TBusyCursor busy;
    printer.Refresh();
    printer.HasPrinters();  // looking for those of the network takes a moment
  }
  return TOwned<TPrinterForm>(New<TPrinterForm>(nullptr, printer, title))->ShowModal() == mrOk;
}

void TPrinterForm::FormCreate(TObject*) {
  SetCaption(Application().Title());
  for (const std::string& caption : printer_.Printers()) PrinterList->Items().Add(caption);
  PrinterList->Items().Put(TPrinter::PdfFile, "PDF file, to keep or to send");
  const int row = PrinterList->ItemHeight(), rows = std::min(PrinterList->Count(), MostRows);
  const int more = std::max(rows, 2) * row - PrinterList->ClientHeight();
  PrinterList->SetClientHeight(rows * row);
  NoPrinterLabel->SetVisible(!printer_.HasPrinters());
  for (TButton* button : {PrintButton, CancelButton}) button->SetTop(button->Top() + more);
  SetHeight(Height() + more);
  PrinterList->SetItemIndex(printer_.PrinterIndex());
  PrinterListClick(this);
}

void TPrinterForm::PrinterListClick(TObject*) {
  PrintButton->SetCaption(PrinterList->ItemIndex() == TPrinter::PdfFile ? "&Save..." : "&Print");
}

void TPrinterForm::PrinterListDrawItem(TObject*, TCanvas& canvas, int index, const TRect& rect, TOwnerDrawState) {
  canvas.Draw(rect.Left + 4, rect.Top + (rect.Height() - PictureSize) / 2,
              index == TPrinter::PdfFile ? file_picture_ : printer_picture_);
  DrawText(canvas, PrinterList->Items()[index], {rect.Left + 44, rect.Top, rect.Right - 4, rect.Bottom},
           {tfSingleLine, tfVCenter, tfNoPrefix, tfEndEllipsis});
}

void TPrinterForm::PrinterListDblClick(TObject*) { PrintButton->Click(); }

void TPrinterForm::PrintButtonClick(TObject*) {
  if (PrinterList->ItemIndex() == TPrinter::PdfFile) {
    const auto name = ChoosePdf(title_);
    if (!name) return;
    printer_.SetFileName(*name);
    last_folder = ExtractFilePath(*name);
  } else {
    printer_.SetPrinterIndex(PrinterList->ItemIndex());
  }
  SetModalResult(mrOk);
}
