/*
 * Hands the export of a grid to an exporter registered through SetGridExporter. Save and
 * ExportToStream both pass through Run, which throws when none is registered or an export of the
 * same grid is under way. QuoteField prepares single texts according to the options.
 */
#include "controls/grid/export_options.h"

#include "controls/grid/data_grid.h"
#include "controls/services/string_routines.h"
#include "platform/core/files.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

namespace {

// Not owned: the registered object must outlive every export.
const TwwGridExporter* the_exporter = nullptr;

}  // namespace

void SetGridExporter(const TwwGridExporter* exporter) { the_exporter = exporter; }

PUBLISHED(TwwExportOptions) {
  PROPERTY(FileName, "");
  PROPERTY(ExportType, wwgetTxt);
  PROPERTY(Delimiter, ",");
  PROPERTY(Options, StandardOptions.Bits());
  PROPERTY(TitleName, "");
  PROPERTY(OutputWidthinTwips, 0);
  PROPERTY(HTMLBorderWidth, 1);
}

std::string TwwExportOptions::FileName() const {
  // A derived name is never stored in file_name_; while designing, an unset name reads as empty.
  if (!file_name_.empty() || grid_.Is(csDesigning)) return file_name_;
  return ExtractFileBaseName(ProgramFile()) + ".txt";
}

std::string TwwExportOptions::QuoteField(const std::string& text) const {
  const bool fixed_width = type_ == wwgetTxt && delimiter_.empty();
  if (!options_.Has(esoDblQuoteFields) || (text.empty() && !fixed_width)) return text;
  // A text 5" comes out as "5""", but for SYLK as "5"".
  return '"' + (type_ == wwgetSYLK ? text : ReplaceText(text, "\"", "\"\"")) + '"';
}

template <class F>
void TwwExportOptions::Run(F work) {
  if (!the_exporter) throw EInvalidOperation("This program cannot export a grid");
  if (exporting_) throw EInvalidOperation("The grid is being exported already");
  TBusy busy(&grid_);  // these options are a part of it
  // Declared after busy, so the flag is reset first, while the grid is still held busy.
  TMeanwhile exporting(exporting_, true);
  work(*the_exporter);
}

void TwwExportOptions::Save() {
  Run([&](const TwwGridExporter& exporter) { exporter.Save(grid_); });
}

void TwwExportOptions::ExportToStream(TStream* stream) {
  Run([&](const TwwGridExporter& exporter) { exporter.ExportToStream(grid_, stream); });
}
