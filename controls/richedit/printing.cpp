// A rich edit on paper.
#include "controls/richedit/custom_rich_edit.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/data/field.h"
#include "platform/report/printer.h"
#include "platform/ui/application.h"

PUBLISHED(TwwPrintMargins) {
  PROPERTY(Top);
  PROPERTY(Bottom);
  PROPERTY(Left);
  PROPERTY(Right);
}

PUBLISHED(TwwRTFHeaderFooter) {
  PROPERTY(VertMargin);
  PROPERTY(LeftText, "");
  PROPERTY(CenterText, "");
  PROPERTY(RightText, "");
  OBJECT(Font);
  PROPERTY(LineSeparator, false);
}

void TwwPrintMargins::Assign(const TObject& source) {
  if (dynamic_cast<const TwwPrintMargins*>(&source)) AssignPublished(*this, source);
}

void TwwRTFHeaderFooter::Assign(const TObject& source) {
  // Other kinds of objects go to the base class, whereas TwwPrintMargins ignores them.
  if (!dynamic_cast<const TwwRTFHeaderFooter*>(&source)) return inherited::Assign(source);
  AssignPublished(*this, source);
}

namespace {

// The footer's band is 720 twips high, half an inch or 48 pixels at 96 dpi.
constexpr int FooterHeight = 720 / TwipsPerPixel, SeparatorGap = 2;

// Multiplies before it divides, to keep the fraction: 300 pixels at 600 dpi are 720 twips.
int SheetTwips(int printer_pixels) { return printer_pixels * TwipsPerInch / Printer().Resolution(); }

// Ends with the block: the text in it is private.
struct TTemporaryFile {
  // Name has its initializer and is set before this body runs. When writing fails, the destructor
  // won't run for the unfinished object, so the file is deleted here.
  explicit TTemporaryFile(std::string_view bytes) {
    TFileStream file(Name, fmCreateNew);
    try {
      file.WriteAll(bytes);
    } catch (const EStreamError&) {
      DeleteFile(Name);
      throw;
    }
  }
  ~TTemporaryFile() {
    Quietly([this] { DeleteFile(Name); });
  }
  const std::string Name = TempFileName() + ".rtf";
};

}  // namespace

// --- The page ----------------------------------------------------------------------------------------------

bool TwwCustomRichEdit::UsePrinterWidth() const { return edit_width_ == rewPrinterSize && Printer().HasPrinters(); }

void TwwCustomRichEdit::ApplyPaperSize() { Printer().SetPaperSize(print_page_size_); }

void TwwCustomRichEdit::SetPrintPageSize(int code) {
  print_page_size_ = code;
  // The code is kept in any case, and Print applies it later; the printer and the layout change at
  // once only for an edit on a form that uses the printer's width.
  if (!ParentForm(this) || !UsePrinterWidth()) return;
  ApplyPaperSize();
  UpdateFormattingRect();
}

void TwwCustomRichEdit::SetEditWidth(TwwRichEditWidth width) {
  edit_width_ = width;
  UpdateFormattingRect();
}

double TwwCustomRichEdit::PageTextInches() const {
  return static_cast<double>(PrintArea().Width()) / TMetrics::PixelsPerInch;
}

// In twips from the corner of the printable area, while margins count from the edge of the sheet.
// If printing can begin 360 twips in, a margin of 1440 gives 1080, and a margin below 360 gives 0.
// The far sides are clamped to no less than the near ones, so the rectangle never turns inside
// out.
TRect TwwCustomRichEdit::GetPrintMarginRect() const {
  const TRect reach = Printer().PrintableRect();
  const int x = SheetTwips(reach.Left), y = SheetTwips(reach.Top);
  const int width = SheetTwips(reach.Width()), height = SheetTwips(reach.Height());
  const int left = std::clamp(UnitsToTwips(print_margins_.Left()) - x, 0, width);
  const int top = std::clamp(UnitsToTwips(print_margins_.Top()) - y, 0, height);
  return {left, top,
          std::clamp(SheetTwips(Printer().PageWidth()) - UnitsToTwips(print_margins_.Right()) - x, left, width),
          std::clamp(SheetTwips(Printer().PageHeight()) - UnitsToTwips(print_margins_.Bottom()) - y, top, height)};
}

// In pixels at 96 dpi from the sheet's corner. Margins that leave no room would give a page for every letter.
TRect TwwCustomRichEdit::PrintArea() const {
  // A rectangle that has been set replaces the margins altogether.
  if (!page_rect_.Empty()) return page_rect_;
  const TRect reach = Printer().PrintableRect();
  TRect twips = GetPrintMarginRect();
  // Below 360 twips, a quarter of an inch, the whole printable width is used. This has to precede
  // the move, because 0 here means the edge of the printable area.
  if (twips.Width() < TwipsPerInch / 4) twips.Left = 0, twips.Right = SheetTwips(reach.Width());
  if (twips.Height() < TwipsPerInch / 4) twips.Top = 0, twips.Bottom = SheetTwips(reach.Height());
  twips = twips.Moved(SheetTwips(reach.Left), SheetTwips(reach.Top));
  return {twips.Left / TwipsPerPixel, twips.Top / TwipsPerPixel, twips.Right / TwipsPerPixel,
          twips.Bottom / TwipsPerPixel};
}

// --- Printing ----------------------------------------------------------------------------------------------

void TwwCustomRichEdit::PrintBand(bool header, const TRect& area, int page) {
  // Needs the 96 dpi resolution that Print sets, since the margin is converted with PixelsPerInch.
  // On a page 1056 pixels high with a margin of half an inch, the footer runs from 960 to 1008.
  TwwRTFHeaderFooter& band = header ? print_header_ : print_footer_;
  const int margin = static_cast<int>(band.VertMargin() * TMetrics::PixelsPerInch);
  const int foot = Printer().PageHeight() - margin;
  const TRect rect =
      header ? TRect{area.Left, margin, area.Right, area.Top} : TRect{area.Left, foot - FooterHeight, area.Right, foot};
  Printer().Canvas().Font = band.Font();
  // Copies, so that a handler can change the texts for one page without touching the stored ones.
  std::string left = band.LeftText(), center = band.CenterText(), right = band.RightText();
  bool do_default = true;
  try {
    header ? DoPrintHeader(rect, page, left, center, right, do_default)
           : DoPrintFooter(rect, page, left, center, right, do_default);
  } catch (const Exception&) {
    // A handler that fails costs this band, not the print job.
    return;
  }
  if (!do_default) return;

  TCanvas& canvas = Printer().Canvas();
  const int height = canvas.TextHeight(), top = header ? rect.Top : rect.Bottom - height;
  canvas.TextOut(rect.Left, top, left);
  canvas.TextOut((rect.Left + rect.Right - canvas.TextWidth(center)) / 2, top, center);
  canvas.TextOut(rect.Right - canvas.TextWidth(right), top, right);
  // The line lies on the side towards the page's text: under the header, above the footer.
  const int line = header ? top + height + SeparatorGap : top - SeparatorGap;
  if (band.LineSeparator()) canvas.FillRect({rect.Left, line, rect.Right, line + 1}, clBlack);
}

void TwwCustomRichEdit::Print(const std::string& caption) {
  TBusy busy(this);
  TBusyCursor hourglass;
  // The paper comes first, as the area and the page breaks below are measured on it.
  if (UsePrinterWidth()) ApplyPaperSize();
  const TPrintResolution of_screen(Printer(), TMetrics::PixelsPerInch);
  const TRect area = PrintArea();
  // While the text isn't loaded into the control, what the field holds is printed instead.
  const auto* field = IsLoaded() ? nullptr : dynamic_cast<TBlobField*>(GetField());
  TRichLayout layout(field ? ReadBytes(field->AsString()) : RichText(), area.Width());
  layout.SetMaxPictureHeight(area.Height());

  std::vector<int> starts;  // of the pages; an empty last line gets none of its own
  // A first pass without a canvas finds where the pages begin, so the page count is known before
  // any band is drawn. If FormatRange returns 1200 and then 2000 for 2000 characters, the starts
  // are 0 and 1200. An empty text still gets one page.
  for (int start = 0; starts.empty() || start < layout.Document().Length();) {
    starts.push_back(start);
    start = layout.FormatRange(nullptr, area, start);
  }
  page_count_ = static_cast<int>(starts.size());

  TPrintJob job(Printer(), caption);
  for (const int start : starts) {
    // Only the first page starts at 0, and the job opens that one itself.
    if (start > 0) Printer().NewPage();
    PrintBand(true, area, Printer().PageNumber());
    PrintBand(false, area, Printer().PageNumber());
    // The bands may have left another colour on the canvas.
    Printer().Canvas().Font.SetColor(clBlack);
    layout.FormatRange(&Printer().Canvas(), area, start);
  }
  job.Finish();
}

bool TwwCustomRichEdit::PrintViaWord(const std::string& file_name) {
  const std::unique_ptr<TAutomationObject> word =
      CreateAutomationObject ? CreateAutomationObject("Word.Basic") : nullptr;
  if (!word) {
    MessageDlg(GlobalIntl().UserMessages().RichEditMSWordNotFound, mtInformation, {mrOk});
    return false;
  }
  TBusyCursor hourglass;
  // Filled inside the try, so that a failure to write the file closes the word processor too. It
  // is destroyed after close() has run, when the document is no longer open there.
  std::optional<TTemporaryFile> text;
  const auto close = [&] {
    // Each command is guarded separately: a failing FileClose must not prevent FileExit.
    Quietly([&] { word->Call("FileClose", "2"); });  // without saving
    Quietly([&] { word->Call("FileExit"); });
  };
  try {
    text.emplace(WriteRtf(RichText()));
    // With a file name, that document is opened and the text inserted into it; without one, the
    // text is the document.
    word->Call("FileOpen", file_name.empty() ? text->Name : file_name);
    if (!file_name.empty()) word->Call("InsertFile", text->Name);
    word->Call("StartOfDocument");
    word->Call("AppMinimize");
    word->Call("FilePrint", "0");  // and waits for it
  } catch (...) {
    close();
    throw;
  }
  close();
  return true;
}
