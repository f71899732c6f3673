#pragma once

#include "platform/report/printer.h"
#include "platform/ui/form.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/panels.h"

// Asks where the pages go, and for the PDF file also for its name, which is `title` at first. False: cancelled, and the
// printer is as it was.
bool ChoosePrinter(TPrinter& printer, const std::string& title);

// The picture of a printer, or of a PDF file.
TBitmap PrinterPicture(bool file);

class TPrinterForm : public TForm {
  CLASS_OF(TPrinterForm, TForm)
 public:
  TPrinterForm(TComponent* owner, TPrinter& printer, std::string title)
      : TForm(owner), printer_(printer), title_(std::move(title)) {}

  TListBox* PrinterList = nullptr;
  TLabel* NoPrinterLabel = nullptr;
  TButton *PrintButton = nullptr, *CancelButton = nullptr;

 private:
  void FormCreate(TObject*);
  void PrinterListClick(TObject*);
  void PrinterListDrawItem(TObject*, TCanvas& canvas, int index, const TRect& rect, TOwnerDrawState);
  void PrinterListDblClick(TObject*);
  void PrintButtonClick(TObject*);

  TPrinter& printer_;
  std::string title_;
  TBitmap file_picture_ = PrinterPicture(true), printer_picture_ = PrinterPicture(false);
};
