#pragma once

#include <string>
#include <vector>

#include "controls/grid/data_grid.h"

// A column of the grid as it was when the export began.
struct TwwExportColumn {
  TRef<TField> Field;
  int Place = 0;  // its data column
  std::string Label, Group, Footer;
  TFieldType Type = ftUnknown;
  TAlignment Alignment = taLeftJustify;
  int DisplayWidth = 0, FieldWidth = 0;  // characters: in the grid, and as the field itself asks
  int PixelWidth = 0;
  std::string ControlKind;
  TRef<TWinControl> Control;  // of the kind "CustomEdit"
  int GroupSpan = 0;          // for the first exported column of a group: how many of the group are exported
};

struct TwwExportLook {
  TFont Font;
  TColor Background;
  TAlignment Alignment;
};

// What one export reads of its grid. Handlers run between any two calls and may change anything. The columns are
// therefore copies, and whatever needs the grid or a field calls Check first.
class TwwExportTable {
 public:
  // Asks OnExportField for each column. The grid's link must be active, and the grid be kept by a TBusy.
  explicit TwwExportTable(TwwDBGrid& grid);

  const TwwExportOptions& Settings() const { return settings_; }
  bool Has(TwwExportSaveOption option) const { return options_.Has(option); }

  const std::vector<TwwExportColumn>& Columns() const { return exported_; }
  const std::vector<TwwExportColumn>& AllColumns() const { return all_; }  // also those that OnExportField refused
  int NumberColumns() const { return Has(esoShowRecordNo); }               // 1 when the records are numbered, else 0
  int ColumnCount() const { return static_cast<int>(all_.size()) + NumberColumns(); }

  // Raises EAbort when the grid has ended, EInvalidOperation when it no longer shows the open dataset.
  void Check() const;
  TwwDBGrid& Grid() const;
  TDataSet& DataSet() const;

  // These also raise when the grid has lost the column. Keep neither answer across another call: the user may move the
  // column meanwhile.
  int PlaceOf(const TwwExportColumn& column) const;
  TField& FieldOf(const TwwExportColumn& column) const { return *Grid().Fields(PlaceOf(column)); }

  // The column's text in the active record.
  std::string TextOf(const TwwExportColumn& column) const { return Grid().GetCellDisplayText(PlaceOf(column)); }

  // Font, colour and alignment from the grid's settings and, with esoDynamicColors, from its handlers.
  TwwExportLook TitleLook(const TwwExportColumn& column) const;
  TwwExportLook CellLook(const TwwExportColumn& column, TColor background) const;

 private:
  void FindGroups();

  TRef<TwwDBGrid> grid_;
  TRef<TDataSet> dataset_;
  const TwwExportOptions& settings_;
  TwwExportSaveOptions options_;
  std::vector<TwwExportColumn> all_, exported_;
};
