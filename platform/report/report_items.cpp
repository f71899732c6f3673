#include "platform/core/published.h"
#include "platform/data/dataset.h"
#include "platform/graphics/rich_layout.h"
#include "platform/graphics/rtf.h"
#include "platform/graphics/text.h"
#include "platform/report/report_page.h"

PUBLISHED(TReportItem) {
  PROPERTY(Left);
  PROPERTY(Top);
  PROPERTY(Width);
  PROPERTY(Height);
  OBJECT(Font);
  PROPERTY(Points, 10);
}

PUBLISHED(TReportCustomLabel) { PROPERTY(Alignment, taLeftJustify); }
PUBLISHED(TReportLabel) { PROPERTY(Caption); }
PUBLISHED(TReportDBText) { PROPERTY(DataField); }
PUBLISHED(TReportRichText) { PROPERTY(Text); }

TReportItem::TReportItem(TComponent* owner) : TReportPart(owner) { font_.SetColor(clBlack); }

void TReportCustomLabel::Print(TReportPage& page) {
  const std::string text = PrintedText(page.Report());
  const TRect rect = page.RectOf(*this);
  TCanvas& canvas = page.Run().Printer().Canvas();
  canvas.Font = Font();
  canvas.Font.SetHeight(-Points() * TReportPage::PageResolution / 72);
  const int baseline = (rect.Top + rect.Bottom - canvas.TextHeight()) / 2 + FontMetrics(canvas.Font).Ascent;
  while (canvas.TextWidth(text) > rect.Width() && canvas.Font.Height() < -1)
    canvas.Font.SetHeight(canvas.Font.Height() + 1);
  const int spare = rect.Width() - canvas.TextWidth(text);
  const int indent = alignment_ == taRightJustify ? spare : alignment_ == taCenter ? spare / 2 : 0;
  canvas.TextOut(rect.Left + indent, baseline - FontMetrics(canvas.Font).Ascent, text);
}

std::string TReportDBText::PrintedText(TReport& report) {
  return report.DataSet() ? report.DataSet()->FieldByName(data_field_).DisplayText() : "";
}

void TReportRichText::Print(TReportPage& page) {
  TPrinter& printer = page.Run().Printer();
  TCharFormat plain = CharFormatOf(Font());
  plain.Size = Points() * 20;
  const TPrintResolution of_screen(printer, TMetrics::PixelsPerInch);
  TRect area = page.RectOf(*this);
  area.Bottom = printer.Pixels(page.Bottom());
  const int body_top = printer.Pixels(page.BodyTop());
  TRichLayout layout(ReadRtf(text_, nullptr, plain), area.Width());
  layout.SetMaxPictureHeight((area.Bottom - body_top) * 9 / 10);  // its line has room below it too

  // Empty lines at the end are not worth a page.
  int lines = layout.LineCount();
  while (lines > 0 && layout.LineStart(lines - 1) == layout.LineEnd(lines - 1)) --lines;

  for (int line = 0; line < lines;) {
    const int fitting = std::max(layout.LinesFitting(line, area.Height()), area.Top > body_top ? 0 : 1);
    const int count = std::min(fitting, lines - line);
    printer.Canvas().Font = Font();
    if (count) layout.Draw(printer.Canvas(), area.TopLeft(), line, count);
    page.FlowedTo((area.Top + layout.LineTop(line + count) - layout.LineTop(line)) * 25.4 / TMetrics::PixelsPerInch);
    line += count;
    page.Run().Progress(1.0 * line / lines);
    if (line == lines) break;
    page.NewPage();
    area.Top = printer.Pixels(page.Top());
  }
}
