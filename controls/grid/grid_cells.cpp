// Where cells and titles stand, what they say, and what of it can be heard.
#include "controls/grid/data_grid.h"
#include "controls/services/cell_control.h"
#include "controls/services/field_settings.h"
#include "platform/core/text.h"

// --- Places ------------------------------------------------------------------------------------------------

TRect TwwCustomDBGrid::GetTitleTextRect(int data_col) const {
  TRect rect = GetCellRectFull(IndicatorOffset() + data_col, 0);
  // A grouped title keeps the lower half, because the group's header takes the upper one;
  // GetGroupHeaderRect halves the height in the same way, so the two meet without a gap.
  if (!GroupOf(data_col).empty()) rect.Top += rect.Height() / 2;
  return rect;
}

// Above all neighbours of the same group, also those that are scrolled away.
TRect TwwCustomDBGrid::GetGroupHeaderRect(int data_col) const {
  int first = 0, last = 0;
  return GetGroupHeaderRect(IndicatorOffset() + data_col, first, last, false);
}

// Starts from the cell of col and widens it to both sides while the neighbours have the same
// group. first and last return the outermost columns reached, counted with the indicator; without
// a group both stay at col and the rect is empty.
TRect TwwCustomDBGrid::GetGroupHeaderRect(int col, int& first, int& last, bool visible_only) const {
  first = last = col;
  // line is 1 when column lines are drawn, so a neighbour 60 wide adds 61.
  const int offset = IndicatorOffset(), line = options_.Has(dgColLines);
  const std::string group = GroupOf(col - offset);
  if (group.empty()) return {};
  const int lowest = visible_only ? LeftCol() : offset;
  // The visible range admits one column beyond the visible count, but never passes the grid's last
  // column.
  const int highest = std::min(visible_only ? LeftCol() + VisibleColCount() : ColCount(), ColCount() - 1);
  TRect rect = GetCellRectFull(col, 0);
  // Noted before widening, since adding widths would make the empty rect of a scrolled-away column
  // look real. first and last are still worked out in that case.
  const bool shows = !rect.Empty();
  while (first > lowest && GroupOf(first - 1 - offset) == group) rect.Left -= ColWidth(--first) + line;
  while (last < highest && GroupOf(last + 1 - offset) == group) rect.Right += ColWidth(++last) + line;
  rect.Bottom = rect.Top + rect.Height() / 2;
  return shows ? rect : TRect{};
}

TRect TwwCustomDBGrid::GetCellRectFull(int col, int row) const {
  TRect rect = Mirrored(CellRect(col, row));
  if (rect.Empty()) return rect;
  // The width comes from ColWidth whatever CellRect gave, so the rect may reach past the visible
  // edge. Rows below the titles are cut to the default height; title rows keep theirs.
  rect.Right = rect.Left + ColWidth(col);
  if (row >= TitleOffset()) rect.Bottom = std::min(rect.Bottom, rect.Top + DefaultRowHeight());
  return rect;
}

TColor TwwCustomDBGrid::GetActiveRecordColor() const {
  const TColor color = paint_options_.ActiveRecordColor();
  // clNone means that the active record has no colour of its own.
  return color == clNone ? RowColors().Back : color;
}

int TwwCustomDBGrid::GetFooterBandHeight() const {
  if (!options_.Has(dgShowFooter)) return 0;
  // A footer_height_ of 0 means a height taken from the font: text 13 high gives 19, or 21 with 3D
  // cells.
  return (footer_height_ ? footer_height_ : FontMetrics(const_cast<TwwCustomDBGrid*>(this)->Font()).Height + 6) +
         (options_.Has(dgFooter3DCells) ? 2 : 0);
}

TRect TwwCustomDBGrid::FooterRect() const {
  const TRect inner = InnerRect();
  // In a grid lower than its footer the band starts at 0 instead of above the top.
  return {0, std::max(inner.Bottom - GetFooterBandHeight(), 0), inner.Right, inner.Bottom};
}

// --- Contents ----------------------------------------------------------------------------------------------

bool TwwCustomDBGrid::IsHighlightCell(int, int data_row, TGridDrawState state) {
  // With multiple selection only the selected rows count for data cells; being the active record
  // is not enough.
  if (options_.Has(dgMultiSelect) && !state.Has(gdFixed)) return Enabled() && IsSelectedRow(data_row);
  // An active record colour extends the highlight from the selected cell to the active record's
  // whole row.
  const bool active =
      state.Has(gdSelected) || (data_row == Row() - TitleOffset() && paint_options_.ActiveRecordColor() != clNone);
  return active && Enabled() && (options_.Has(dgAlwaysShowSelection) || (has_focus_ && !ExpandedControlFocused()));
}

bool TwwCustomDBGrid::IsRichTextColumn(int data_col) const {
  const auto* field = dynamic_cast<const TBlobField*>(Fields(data_col));
  if (!field) return false;
  std::string kind, parameters;
  GetFieldControlType(field->FieldName(), kind, parameters);
  return SameText(kind, "RichEdit") || IsRichTextField(field, false);
}

bool TwwCustomDBGrid::IsMemoCell(int data_col) const {
  const auto* field = dynamic_cast<const TBlobField*>(Fields(data_col));
  if (!field) return false;
  const TFieldType type = field->DataType();
  return type == ftMemo || type == ftFmtMemo || type == ftOraBlob || type == ftOraClob || IsRichTextColumn(data_col);
}

std::string TwwCustomDBGrid::GetCellDisplayText(int data_col) {
  const TField* field = Fields(data_col);
  return field ? field->DisplayText() : std::string();
}

TAlignment TwwCustomDBGrid::GetCellAlignment(int data_col) {
  const TField* field = Fields(data_col);
  if (!field) return taLeftJustify;
  // A control may show another field in place of the column's own; then that field decides the
  // alignment. A column without a control leaves the pointer null.
  const auto* control = dynamic_cast<const TwwCellControl*>(GetColumn(data_col).Control());
  const TField* mapped = control ? control->GetMappedField() : nullptr;
  return (mapped ? mapped : field)->Alignment();
}

TAlignment TwwCustomDBGrid::GetFieldAlignment(const std::string& field_name) {
  // The first column with this name wins; an unknown name falls back to the left.
  for (int i = 0; i < FieldCount(); ++i)
    if (SameText(ColumnField(i), field_name)) return GetCellAlignment(i);
  return taLeftJustify;
}

// What a cell or a hint shows of a text: a memo may be longer than there is ever room for.
std::string TwwCustomDBGrid::ShownText(int data_col) { return GetCellDisplayText(data_col).substr(0, 2000); }

// A word that stands for a number stands where words do.
TAlignment TwwCustomDBGrid::ShownAlignment(int data_col) {
  const TAlignment alignment = GetCellAlignment(data_col);
  auto* edit = dynamic_cast<TwwCellControl*>(dynamic_cast<TCustomEdit*>(GetColumn(data_col).Control()));
  if (alignment == taLeftJustify || !edit || edit->GetMappedField()) return alignment;
  std::string text;
  // The field is not null here: without one GetCellAlignment gives taLeftJustify, and the check
  // above has returned.
  return edit->GetMappedDisplayText(Fields(data_col)->AsString(), text) ? taLeftJustify : alignment;
}

// Reads a field of the record that lies step rows from the active one. Only records in the link's
// buffer can be reached, so -1 on the first buffered row returns false even if the dataset goes on
// above. value is changed only on success.
bool TwwCustomDBGrid::Neighbour(const std::string& field_name, int step, std::string& value) {
  const int row = link_.ActiveRecord() + step;
  if (!link_.Active() || row < 0 || row >= link_.RecordCount()) return false;
  const TField* field = link_.DataSet()->FindField(field_name);
  if (!field) return false;
  // Points the link at the other row while the field is read; the dataset itself does not move.
  TActiveRow active(link_, row);
  value = field->AsString();
  return true;
}

// --- Screen readers ----------------------------------------------------------------------------------------

std::string TwwCustomDBGrid::AccessibleText(int col, int row) const {
  auto& self = const_cast<TwwCustomDBGrid&>(*this);
  // A negative record means a title row, a negative data_col the indicator.
  const int data_col = col - IndicatorOffset(), record = RecordAt(row);
  if (data_col < 0) return {};
  if (record < 0) return ReplaceText(ColumnTitle(data_col), "~", " ");
  if (!link_.Active() || record >= link_.RecordCount()) return {};
  // Needs the link changeable for a moment, hence the const_cast; the text is read while the row
  // is active.
  TActiveRow active(self.link_, record);
  return self.GetCellDisplayText(data_col);
}

void TwwCustomDBGrid::ChooseAccessibleItem(int index) {
  // Cells are numbered row by row, with titles and indicator included: in five columns, index 12
  // is column 2 of row 2.
  const TPoint cell{index % ColCount(), index / ColCount()};
  if (!link_.Active() || cell.Y < TitleOffset() || RecordAt(cell.Y) >= link_.RecordCount()) return;
  const TUndisturbed still(this, Rearrangements());
  // Taken before the column changes, since that move may rearrange the rows and cell.Y could then
  // stand for another record. The jump to the record follows only if still holds.
  const TBookmark record = RecordInRow(cell.Y);
  if (!options_.Has(dgRowSelect) && cell.X >= IndicatorOffset()) MoveToDataCol(cell.X - IndicatorOffset());
  if (still) GoToRecord(record, cell.Y);
}
