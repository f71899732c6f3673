/*
 * Takes a snapshot of a grid's columns when an export begins, and later answers from the live grid
 * what fields, texts and looks they have. The constructor reads the columns, asks the export
 * handler about each, keeps copies of the accepted ones and counts the group spans among them.
 * Later questions pass through Check and find a column again by its field, because handlers may
 * have moved or removed it meanwhile.
 */
#include "controls/export/export_table.h"

namespace {

TwwExportColumn ReadColumn(TwwDBGrid& grid, int place) {
  TField& field = *grid.Fields(place);
  const TwwColumn& shown = grid.GetColumn(place);
  TwwExportColumn column;
  column.Field = &field;
  column.Place = place;
  column.Label = shown.DisplayLabel();
  column.Group = shown.GroupName();
  column.Footer = shown.FooterValue();
  column.Type = field.DataType();
  column.Alignment = field.Alignment();
  column.DisplayWidth = shown.DisplayWidth();
  column.FieldWidth = field.DisplayWidth();
  // Grid columns count the indicator, data columns do not, hence the offset.
  column.PixelWidth = grid.ColWidth(grid.IndicatorOffset() + place);
  column.ControlKind = shown.ControlKind();
  if (column.ControlKind == "CustomEdit") column.Control = shown.Control();
  return column;
}

[[noreturn]] void Changed() { throw EInvalidOperation("The export has stopped: the grid no longer shows its data"); }

}  // namespace

TwwExportTable::TwwExportTable(TwwDBGrid& grid)
    : grid_(&grid),
      dataset_(grid.DataLink()->DataSet()),
      settings_(grid.ExportOptions()),
      options_(settings_.Options()) {
  // Reads all columns before the first handler runs; a place without a field ends the list.
  for (int place = 0; place < grid.FieldCount() && grid.Fields(place); ++place) all_.push_back(ReadColumn(grid, place));
  for (const TwwExportColumn& column : all_) {
    bool accept = true;
    // Both Grid and FieldOf check again here, as the handler for the column before may have closed
    // the dataset.
    Grid().DoExportField(&FieldOf(column), accept);
    if (accept) exported_.push_back(column);
  }
  FindGroups();
}

// A group is a run of neighbours in the grid: a refused column of another group still parts two of the same name.
void TwwExportTable::FindGroups() {
  TwwExportColumn* first = nullptr;
  for (TwwExportColumn& column : exported_) {
    if (column.Group.empty()) continue;
    const auto in_group = [&](const TwwExportColumn& other) { return other.Group == column.Group; };
    // Looks through all_ from the group's first exported column up to this one. If places 1 to 3
    // share a group and 1 is refused, the column at 2 becomes the first and ends with a span of 2.
    if (!first || !std::all_of(all_.begin() + first->Place, all_.begin() + column.Place, in_group)) first = &column;
    ++first->GroupSpan;
  }
}

void TwwExportTable::Check() const {
  // A grid that is gone ends the export by EAbort; one that shows other data raises a message.
  if (!grid_) Abort();
  if (!dataset_ || !grid_->IsDataSetActive() || grid_->DataLink()->DataSet() != dataset_.Get()) Changed();
}

TwwDBGrid& TwwExportTable::Grid() const {
  Check();
  return *grid_.Get();
}

TDataSet& TwwExportTable::DataSet() const {
  Check();
  return *dataset_.Get();
}

int TwwExportTable::PlaceOf(const TwwExportColumn& column) const {
  const TwwDBGrid& grid = Grid();
  if (!column.Field) Changed();
  // Tries the recorded place first and searches only when the column has moved.
  if (grid.Fields(column.Place) == column.Field.Get()) return column.Place;
  for (int place = 0; place < grid.FieldCount(); ++place)
    if (grid.Fields(place) == column.Field.Get()) return place;
  Changed();
}

TwwExportLook TwwExportTable::TitleLook(const TwwExportColumn& column) const {
  TwwDBGrid& grid = Grid();
  TwwExportLook look{grid.TitleFont(), grid.TitleColor(), grid.TitleAlignment()};
  if (!Has(esoDynamicColors)) return look;
  TBrush brush{look.Background};
  const std::string field_name = FieldOf(column).FieldName();
  grid.DoCalcTitleAttributes(field_name, look.Font, brush, look.Alignment);
  look.Background = brush.Color;
  return look;
}

TwwExportLook TwwExportTable::CellLook(const TwwExportColumn& column, TColor background) const {
  TwwDBGrid& grid = Grid();
  TwwExportLook look{grid.Font(), background, column.Alignment};
  if (!Has(esoDynamicColors)) return look;
  TBrush brush{background};
  grid.DoCalcCellColors(&FieldOf(column), {}, false, look.Font, brush);
  look.Background = brush.Color;
  return look;
}
