// Which columns a grid has, how wide they are, and how high its rows.
#include "controls/grid/grid_proportions.h"
#include "controls/grid/pressed_title.h"
#include "controls/services/field_settings.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"

namespace {

constexpr int TitleMargin = 6;  // above and below titles
constexpr int MostColumns = 16380;
constexpr int MostLayouts = 3;         // one after the other, when handlers ask for another in the middle of each
constexpr int MostCharacters = 10000;  // in a column's width, which may have been edited by hand

}  // namespace

// --- The layout --------------------------------------------------------------------------------------------

int TwwCustomDBGrid::DataColumns() const { return use_fields_ || FieldCount() > 0 ? FieldCount() : selected_.Count(); }

// While layout_lock_ is held, a call does no more than set layout_again_, and a layout in progress
// then runs again. With MostLayouts at 3, handlers that ask each time get three layouts; what they
// ask for during the third is dropped.
void TwwCustomDBGrid::LayoutChanged() {
  if (Is(csLoading) || Is(csDestroying) || !HandleAllocated()) return;
  if (layout_lock_ > 0) {
    layout_again_ = true;
    return;
  }
  // Handlers that run inside a layout may destroy the grid, so still comes first in the loop's
  // condition, before a member is read.
  const TUndisturbed still(this);
  const int fixed = TCustomGrid::FixedCols();
  int layouts = 0;
  do {
    layout_again_ = false;
    LayOut();
  } while (still && layout_again_ && ++layouts < MostLayouts);
  if (!still) return;
  SyncCurrentRow();
  link_cell_ = {-1, -1};
  Invalidate();
  // The current column goes back to the first data column if the number of fixed columns has
  // changed; without such a change this line leaves it alone.
  if (options_.Has(dgFixedEditable) && FixedDataCols() > 0 && TCustomGrid::FixedCols() != fixed) SetCurrentDataCol(0);
}

// The order counts: the field map decides how many columns there are, and the column count limits
// the fixed ones. The lock turns a LayoutChanged from in here into a mark for the caller's loop.
void TwwCustomDBGrid::LayOut() {
  TMeanwhile locked(layout_lock_, layout_lock_ + 1);
  SetShowHorzScrollBar(show_horz_bar_);
  UpdateRowHeights();
  link_.ClearFieldMap();
  if (link_.Active()) UpdateColumnList();
  const int offset = IndicatorOffset();
  // One data column remains even with nothing to show: with an indicator and no columns the count
  // is 2.
  SetColCount(offset + std::max(DataColumns(), 1));
  const int fixed = offset + FixedDataCols();
  // At least one column must be left that can scroll. With an indicator, two fixed data columns
  // and three columns in all, fixed would be 3 and leave none, so the indicator alone stays fixed.
  SetFixedCols(fixed < ColCount() ? fixed : offset);
  if (offset) {
    SetColWidth(0, indicator_width_);
    SetTabStops(0, false);
    if (Col() == 0) MoveColRow(1, Row(), false);
  }
  TryHideCustomControl();
  PlaceBar();
  UpdateRowCount();
  if (Is(csDestroying)) return;
  UpdateColumnWidths();
  UpdateRowCount();  // the horizontal scroll bar may have come or gone
  UpdateFooterIfChanged();
}

void TwwCustomDBGrid::Rearranged() {
  inherited::Rearranged();
  pressed_title_->Cancel();
}

void TwwCustomDBGrid::UpdateRowHeights() {
  CloseExpandButtons();
  const int line = HasFixedRowLines();
  // A font 13 high with row lines gives 16; at 150 percent the row becomes 24.
  SetDefaultRowHeight((FontMetrics(Font()).Height + 2 + line) * row_height_percent_ / 100);
  int title = DefaultRowHeight();
  if (TitleOffset()) {
    int lines = title_lines_;
    for (int i = 0; i < selected_.Count(); ++i)  // a common title stands above the columns' own
      if (!GetSelectedPart(selected_, i, spGroup).empty()) lines = std::max(lines, 2);
    // Two title lines of 13 make 32 with row lines and 33 without, since the missing line's pixel
    // is added to the title.
    title = FontMetrics(title_font_).Height * lines + TitleMargin + !line;
    if (indicator_button_ && IndicatorOffset()) title = std::max(title, indicator_button_->Height()) + 1 - 2 * line;
  }
  // Without titles row 0 is an ordinary row, and title still holds the default height here.
  SetRowHeight(0, title);
}

void TwwCustomDBGrid::UpdateColumnList() {
  TDataSet* dataset = link_.DataSet();
  if (!dataset) return;
  if (use_fields_) {
    for (const TField* field : dataset->Fields())
      if (field->Visible()) link_.AddFieldMapping(field->FieldName());
  } else {
    // SelectedEdited returns at once while this is set, so the lines dropped below do not count as
    // an edit of the list.
    TMeanwhile editing(editing_selected_, true);
    for (int line = 0; line < selected_.Count();) {
      if (link_.AddFieldMapping(GetSelectedPart(selected_, line, spFieldName)))
        ++line;
      else
        selected_.Delete(line);  // the dataset has no such field
    }
  }
}

void TwwCustomDBGrid::UpdateColumns() {
  std::vector<std::string> names;
  for (int i = 0; i < DataColumns(); ++i) names.push_back(ColumnField(i));
  if (columns_.Show(names)) Rearranged();
  if (FieldCount() > 0) columns_.ForgetHidden();
  for (int i = 0; i < columns_.Count(); ++i) {
    TwwColumn& column = columns_.At(i);
    column.line_ = i;
    GetFieldControlType(ColumnField(i), column.kind_, column.parameters_);  // the column may know it in other letters
    // Kind and parameters have just been read anew, so a control found for the former kind must
    // not stay with the column.
    column.control_ = nullptr;
    column.always_show_ = false;
  }
}

std::string TwwCustomDBGrid::ColumnField(int data_col) const {
  if (const TField* field = Fields(data_col)) return field->FieldName();
  return data_col >= 0 && data_col < selected_.Count() && !FieldCount()
             ? GetSelectedPart(selected_, data_col, spFieldName)
             : std::string();
}

std::string TwwCustomDBGrid::ColumnTitle(int data_col) const { return columns_.At(data_col).DisplayLabel(); }
std::string TwwCustomDBGrid::GroupOf(int data_col) const { return columns_.At(data_col).GroupName(); }

int TwwCustomDBGrid::ColumnWidth(int data_col) {
  const TwwColumn& column = GetColumn(data_col);
  if (column.Empty()) return DefaultColWidth();
  // A display width of 10 with a "0" of 7 pixels gives 70 plus the margin. The upper limit keeps a
  // mistyped width from making the product overflow.
  int width = std::min(column.DisplayWidth(), MostCharacters) * TextWidth(Font(), "0") + CellMargin;
  if (!options_.Has(dgTitles) || options_.Has(dgNoLimitColSize) || UseProportionalColResize()) return width;
  const std::string title = column.DisplayLabel();
  // A title breaks at each tilde, and its widest line counts: "Net~Amount" needs room for
  // "Amount", not for both words side by side.
  for (const std::string_view line : Split(title, '~'))
    width = std::max(width, TextWidth(title_font_, line) + CellMargin);
  return width;
}

void TwwCustomDBGrid::UpdateColumnWidths() {
  // With the lock held, ColWidthsChanged does not take the widths set here for the user's and
  // store them again.
  TMeanwhile locked(layout_lock_, layout_lock_ + 1);
  UpdateColumns();
  const int offset = IndicatorOffset(), count = DataColumns();
  const TUndisturbed still(this, Rearrangements());
  if (UseProportionalColResize()) proportions_->Note();  // before the columns get the widths of Selected
  for (int i = 0; i < count && offset + i < ColCount(); ++i) {
    SetColWidth(offset + i, ColumnWidth(i));
    if (!still) return;
    // Tab stops where something can be written: a column without a field has none, and a
    // calculated field has one only with edit_calculated_.
    const TField* field = Fields(i);
    SetTabStops(offset + i,
                field && !field->ReadOnly() && !GetColumn(i).ReadOnly() && (edit_calculated_ || !field->Calculated()));
  }
  if (UseProportionalColResize()) return ResizeColumnsProportionally();
  // A list of one column fills its grid.
  if (count != 1) return;
  TGridDrawInfo info;
  CalcDrawInfo(info);
  // With 300 pixels inside and fixed columns up to 12, the column gets 288, unless it is wider
  // already.
  SetColWidth(offset, std::max(ColWidth(offset), ClientWidth() - info.Horz.FixedBoundary));
}

// --- Columns -----------------------------------------------------------------------------------------------

// While there are no fields to show, the lines say which columns there will be.
TwwColumn& TwwCustomDBGrid::GetColumn(int data_col) const {
  const bool to_come = columns_.Count() == 0 && FieldCount() == 0 && data_col >= 0 && data_col < selected_.Count();
  return to_come ? columns_.ToCome(GetSelectedPart(selected_, data_col, spFieldName)) : columns_.At(data_col);
}

TwwColumn& TwwCustomDBGrid::GetColumnByFieldName(std::string_view field_name) const {
  return columns_.OfField(field_name);
}

const TStrings& TwwCustomDBGrid::GetControlTypeList() const {
  auto& self = const_cast<TwwCustomDBGrid&>(*this);
  return *GetControlTypeProperty(GetControlTypeSource(self, link_.DataSet()));
}

void TwwCustomDBGrid::GetFieldControlType(const std::string& field_name, std::string& kind,
                                          std::string& parameters) const {
  auto& self = const_cast<TwwCustomDBGrid&>(*this);
  const TControlTypeEntry entry = GetControlTypeEntry(GetControlTypeSource(self, link_.DataSet()), field_name);
  kind = entry.Kind;
  parameters = entry.Parameters;
}

bool TwwCustomDBGrid::GetCheckBoxValues(int data_col, std::string& checked, std::string& unchecked) const {
  const TwwColumn& column = GetColumn(data_col);
  if (column.ControlKind() != "CheckBox") return false;
  const auto values = Split(column.ControlParameters(), ';');
  // Parameters "Y;N" mean Y for checked and N for unchecked. With fewer than two values the
  // caller's strings stay as they were.
  if (values.size() < 2) return false;
  checked = values[0];
  unchecked = values[1];
  return true;
}

void TwwCustomDBGrid::AutoSizeColumn(int data_col) {
  const int zero = TextWidth(Font(), "0");
  TwwColumn& column = GetColumn(data_col);
  if (column.Empty() || !link_.Active() || zero <= 0) return;
  int wide = 0;
  // Measures the records that the link holds now, not the whole dataset; a longer text further
  // down is not seen.
  for (int row = 0; row < link_.RecordCount(); ++row) {
    TActiveRow active(link_, row);
    wide = std::max(wide, TextWidth(Font(), GetCellDisplayText(data_col)) + CellMargin);
  }
  const int now = ColWidth(IndicatorOffset() + data_col);
  // A column may shrink freely but not grow past half the grid: in a grid 400 wide, growing to 201
  // is refused.
  if (now < wide && Width() / 2 < std::max(now, wide)) return;
  // Rounded up, so that the widest text fits: 45 pixels of text with a "0" of 7 become 7
  // characters, which is 49 pixels. An empty column keeps one character.
  column.SetDisplayWidth(std::max((wide - CellMargin + zero - 1) / zero, 1));
}

// --- What the user changes ---------------------------------------------------------------------------------

void TwwCustomDBGrid::ColWidthsChanged() {
  inherited::ColWidthsChanged();
  if (layout_lock_ == 0 && StoreColumnWidths && link_.Active() && HandleAllocated()) StoreWidths();
}

void TwwCustomDBGrid::StoreWidths() {
  // Lets a column that just misses a whole character count as having it. With a "0" of 10, round
  // is 2: 78 pixels beside the margin are stored as 8 characters, 77 as 7.
  const int zero = std::max(TextWidth(Font(), "0"), 1), round = std::max(0, zero / 2 - 3);
  {
    // Both marks must be gone before LayoutChanged below: under the lock it would not lay out, and
    // the columns would not snap to the whole characters stored here.
    TMeanwhile locked(layout_lock_, layout_lock_ + 1);
    TMeanwhile editing(editing_selected_, true);
    for (int i = 0; i < DataColumns(); ++i) {
      const int width = std::max((ColWidth(IndicatorOffset() + i) + round - CellMargin) / zero, 1);
      if (use_fields_) {
        if (TField* field = Fields(i)) field->SetDisplayWidth(width);
      } else if (i < selected_.Count()) {
        SetSelectedWidth(selected_, i, width);
      }
    }
  }
  LayoutChanged();
}

void TwwCustomDBGrid::ColumnMoved(int from, int to) {
  // What is typed is written while the column still has its old place.
  WriteTyped();
  inherited::ColumnMoved(from, to);
  // From here on these are data columns, without the indicator, and OnColumnMoved gets them so.
  from -= IndicatorOffset();
  to -= IndicatorOffset();
  if (use_fields_) {
    TField *moved = Fields(from), *target = Fields(to);
    if (moved && target) moved->SetIndex(target->Index());  // the dataset tells of it
  } else if (from < selected_.Count() && to < selected_.Count()) {
    TMeanwhile editing(editing_selected_, true);
    selected_.Move(from, to);
  }
  LayoutChanged();
  InvalidateFooter();
  if (!Is(csDestroying)) OnColumnMoved(this, from, to);
}

void TwwCustomDBGrid::SelectedEdited(TObject*) {
  if (editing_selected_ || Is(csLoading)) return;
  const TBusy busy(this);
  // Typed text is written before the layout, which may put another field into the column it was
  // typed in.
  WriteTyped();
  SelectedChanged();
}

void TwwCustomDBGrid::SelectedChanged() {
  ForgetProportions();
  LayoutChanged();
}

// Replaces the lines without a layout, as SelectedEdited ignores the change; a caller that wants
// the columns to follow has to ask for it.
void TwwCustomDBGrid::WriteSelected(const TStrings& lines) {
  TMeanwhile editing(editing_selected_, true);
  selected_.SetText(lines.Text());
}

// --- The link's columns ------------------------------------------------------------------------------------

TwwGridDataLink::TwwGridDataLink(TwwCustomDBGrid& grid) : TDataLink(&grid), grid_(grid) { SetVisualControl(true); }

TField* TwwGridDataLink::GetMappedField(int column) const {
  if (column < 0 || column >= FieldCount() || !DataSet()) return nullptr;
  const std::vector<TField*>& fields = DataSet()->Fields();
  const int place = map_[static_cast<std::size_t>(column)];
  // The map holds indexes, not pointers. If the dataset has lost fields since the last layout, an
  // index beyond its list gives no field instead of a read past the end.
  return place < static_cast<int>(fields.size()) ? fields[static_cast<std::size_t>(place)] : nullptr;
}

bool TwwGridDataLink::AddFieldMapping(const std::string& field_name) {
  const TField* field = DataSet() ? DataSet()->FindField(field_name) : nullptr;
  if (!field) return false;
  if (FieldCount() >= MostColumns) throw EInvalidGridOperation("Grid requested to display more than 256 columns");
  // The index is the one of this moment. When fields change places the map has to be built again,
  // as LayOut does after ClearFieldMap.
  map_.push_back(field->Index());
  return true;
}
