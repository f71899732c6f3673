// Does the work of a grid's ExportOptions (controls/grid/export_options.h): goes through the records, and brings the
// output to its file or the clipboard. The formats are in the writers (export_writer.h).
#include <functional>

#include "controls/export/export_writer.h"
#include "platform/core/file_in_pieces.h"
#include "platform/core/files.h"
#include "platform/ui/application.h"

namespace {

using TOutput = std::function<void(const std::string&)>;

std::unique_ptr<TwwExportWriter> NewWriter(const TwwExportTable& table) {
  switch (table.Settings().ExportType()) {
    case wwgetTxt: return NewTextExportWriter(table);
    case wwgetHTML: return NewHTMLExportWriter(table);
    case wwgetSYLK: return NewSYLKExportWriter(table);
    default: return std::make_unique<TwwExportWriter>();
  }
}

// --- The walk ----------------------------------------------------------------------------------------------

void VisitAll(const TwwExportTable& table, const std::function<void()>& visit) {
  for (table.DataSet().First(); !table.DataSet().Eof(); table.DataSet().Next()) {
    const TBookmark record = table.DataSet().Bookmark();
    visit();
    // Events were handled meanwhile, and the user may have scrolled.
    if (table.DataSet().Bookmark() != record || table.DataSet().Eof()) table.DataSet().GotoBookmark(record);
  }
}

void VisitSelected(const TwwExportTable& table, const std::function<void()>& visit) {
  table.Grid().SortSelectedList();
  const std::vector<TBookmark> selected = table.Grid().SelectedBookmarks();
  for (const TBookmark& record : selected) {
    table.DataSet().GotoBookmark(record);
    visit();
  }
}

void Write(const TwwExportTable& table, TwwExportWriter& writer, const TOutput& output) {
  output(writer.Header());
  int records = 0;
  (table.Has(esoSaveSelectedOnly) ? VisitSelected : VisitAll)(table, [&] {
    output(writer.Record(++records));
    Application().ProcessMessages();
  });
  output(writer.Trailer(records));
}

void Export(TwwDBGrid& grid, TStream* stream) {
  if (!grid.IsDataSetActive()) return;
  grid.NeedColumns();
  const TwwExportTable table(grid);
  const auto writer = NewWriter(table);
  if (table.Has(esoClipboard)) {
    std::string all;
    Write(table, *writer, [&](const std::string& piece) { all += piece; });
    return writer->ToClipboard(all);
  }
  if (!stream) throw EInvalidOperation("There is no stream to export to");
  Write(table, *writer, [&](const std::string& piece) { stream->WriteAll(piece); });
}

// --- Saving ------------------------------------------------------------------------------------------------

// At the end of its block, brings the dataset back to its record, and that record to its row of the grid.
class TPlaceKept {
 public:
  TPlaceKept(TwwDBGrid& grid, TDataSet& dataset)
      : grid_(&grid), dataset_(&dataset), record_(dataset.Bookmark()), row_(grid.GetDataRow()) {}
  ~TPlaceKept() {
    Quietly([&] { GoBack(); });  // the record may be gone
  }
  TPlaceKept(const TPlaceKept&) = delete;

 private:
  void GoBack() {
    if (!dataset_ || !dataset_->Active()) return;
    dataset_->GotoBookmark(record_);
    if (grid_ && grid_->DataLink()->DataSet() == dataset_.Get()) grid_->ShowOnDataRow(row_);
  }

  TRef<TwwDBGrid> grid_;
  TRef<TDataSet> dataset_;
  TBookmark record_;
  int row_;
};

void ExportUnseen(TwwDBGrid& grid, TStream* stream) {
  if (!grid.IsDataSetActive()) return;
  const TRef<TwwDBGrid> alive(&grid);
  grid.DataLink()->DataSet()->CheckBrowseMode();  // a new record has no bookmark before it is posted
  if (!alive || !grid.IsDataSetActive()) Abort();
  TDataSet& dataset = *grid.DataLink()->DataSet();
  const TControlsDisabled disabled(dataset);
  const TPlaceKept place(grid, dataset);
  Export(grid, stream);
}

void SaveToFile(TwwDBGrid& grid, const std::string& name) {
  struct TNothingToSave {};
  try {
    WriteFileInPieces(name, [&](TStream& file) {
      ExportUnseen(grid, &file);
      if (file.Position() == 0 && FileExists(name)) throw TNothingToSave();
    });
  } catch (const TNothingToSave&) {
    // The old file stays.
  }
}

class TExporter : public TwwGridExporter {
 public:
  TExporter() { SetGridExporter(this); }

  void Save(TwwDBGrid& grid) const override {
    const TwwExportOptions& settings = grid.ExportOptions();
    if (settings.Options().Has(esoClipboard)) return ExportUnseen(grid, nullptr);
    SaveToFile(grid, settings.FileName());
  }
  void ExportToStream(TwwDBGrid& grid, TStream* stream) const override { Export(grid, stream); }
};

const TExporter Exporter;

}  // namespace
