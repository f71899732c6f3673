#include "platform/widgets/custom_grid.h"

#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/ui/message.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"

PUBLISHED(TCustomGrid) { PROPERTY(BorderStyle, bsSingle); }
PUBLISHED(TInplaceEdit) {
  PROPERTY(TabStop, false);
  PROPERTY(Visible, false);
  PROPERTY(BorderStyle, bsNone);
}

namespace {

constexpr int ScrollInterval = 60;  // milliseconds
constexpr int Grab = 3;             // pixels around a border that take it

// Moves one element of a list; those between close up.
template <class V>
void MoveElement(V& list, int from, int to) {
  const auto value = list[static_cast<std::size_t>(from)];
  list.erase(list.begin() + from);
  list.insert(list.begin() + to, value);
}

int Moved(int place, int from, int to) {
  if (place == from) return to;
  if (from < place && place <= to) return place - 1;
  if (to <= place && place < from) return place + 1;
  return place;
}

}  // namespace

// Scrolls on while a selection is dragged outside a grid. There is one mouse, so there is one of these.
struct TGridScroll {
  TRef<TCustomGrid> Grid;
  TTimer Timer{nullptr};

  static TGridScroll& Get() {
    static TGridScroll& scroll = *new TGridScroll;
    return scroll;
  }
  TGridScroll() {
    Timer.SetInterval(ScrollInterval);
    Timer.SetEnabled(false);
    Timer.OnTimer = [this](TObject*) {
      if (!Grid || Capture() != Grid.Get()) return Start(nullptr);
      const TPoint at = Grid->Mirrored(Grid->ScreenToClient(CursorPos()));
      TGridDrawInfo info;
      Grid->CalcDrawInfo(info);
      TSides directions;
      if (at.X < info.Horz.FixedBoundary) directions += {siLeft};
      if (at.X >= info.Horz.GridExtent) directions += {siRight};
      if (at.Y < info.Vert.FixedBoundary) directions += {siTop};
      if (at.Y >= info.Vert.GridExtent) directions += {siBottom};
      if (!directions.Empty()) Grid->TimedScroll(directions);
    };
  }
  void Start(TCustomGrid* selecting) {
    Grid = selecting;
    Timer.SetEnabled(selecting != nullptr);
  }
};

TCustomGrid::TCustomGrid(TComponent* owner) : TScrollingWinControl(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque, csTakesText});
  col_widths_.assign(5, default_width_);
  row_heights_.assign(5, default_height_);
  tab_stops_.assign(5, true);
  current_ = top_left_ = {1, 1};
  SetColor(clWindow);
  SetTabStop(true);
  SetBorderStyle(bsSingle);
  SetBounds(0, 0, 320, 120);
}

// --- Size and place ----------------------------------------------------------------------------------------

void TCustomGrid::Rearranged() {
  ++rearrangements_;
  EndDragging();
}

void TCustomGrid::SizesChanged() {
  const TBusy busy(this);
  Invalidate();
  UpdateScrollBars();
  MoveTopLeft(top_left_.X, top_left_.Y);  // what is visible may have come to its end
  UpdateEditor();
}

void TCustomGrid::SetCount(bool horizontal, int count) {
  count = std::max(count, 1);
  auto& extents = horizontal ? col_widths_ : row_heights_;
  if (count == static_cast<int>(extents.size())) return;
  extents.resize(static_cast<std::size_t>(count), horizontal ? default_width_ : default_height_);
  if (horizontal) tab_stops_.resize(static_cast<std::size_t>(count), true);
  int& fixed = horizontal ? fixed_cols_ : fixed_rows_;
  fixed = std::min(fixed, count - 1);
  for (TPoint* place : {&current_, &top_left_}) {
    int& at = horizontal ? place->X : place->Y;
    at = std::clamp(at, fixed, count - 1);
  }
  if (horizontal) Rearranged();
  if (GridState == gsRowSizing) EndDragging();
  SizesChanged();
}

void TCustomGrid::SetColCount(int count) { SetCount(true, count); }
void TCustomGrid::SetRowCount(int count) { SetCount(false, count); }

void TCustomGrid::SetFixedCols(int count) {
  if (count == fixed_cols_) return;
  if (count < 0 || count >= ColCount())
    throw EInvalidGridOperation("Fixed column count must be less than column count");
  fixed_cols_ = count;
  top_left_.X = count;
  current_.X = std::max(current_.X, count);
  SizesChanged();
}

void TCustomGrid::SetFixedRows(int count) {
  if (count == fixed_rows_) return;
  if (count < 0 || count >= RowCount()) throw EInvalidGridOperation("Fixed row count must be less than row count");
  fixed_rows_ = count;
  top_left_.Y = count;
  current_.Y = std::max(current_.Y, count);
  SizesChanged();
}

void TCustomGrid::SetColWidth(int col, int width) {
  if (col < 0 || col >= ColCount() || std::exchange(col_widths_[static_cast<std::size_t>(col)], width) == width) return;
  const TUndisturbed still(this, rearrangements_);
  SizesChanged();
  if (still) ColWidthsChanged();
}

void TCustomGrid::SetRowHeight(int row, int height) {
  if (row < 0 || row >= RowCount()) return;
  if (std::exchange(row_heights_[static_cast<std::size_t>(row)], height) == height) return;
  SizesChanged();
}

void TCustomGrid::SetDefaultRowHeight(int height) {
  default_height_ = height;
  row_heights_.assign(row_heights_.size(), height);
  SizesChanged();
}

void TCustomGrid::SetOptions(TGridOptions options) {
  Options = options;
  if (!options.Has(goEditing)) HideEditor();
  if (options.Has(goAlwaysShowEditor)) editor_mode_ = true;
  SizesChanged();
}

void TCustomGrid::CalcAxis(TGridAxisDrawInfo& axis, bool horizontal) const {
  const TGridOptions lines =
      horizontal ? TGridOptions{goFixedVertLine, goVertLine} : TGridOptions{goFixedHorzLine, goHorzLine};
  axis.EffectiveLineWidth = (Options * lines).Empty() ? 0 : GridLineWidth;
  axis.Extents = horizontal ? &col_widths_ : &row_heights_;
  axis.FixedCellCount = horizontal ? fixed_cols_ : fixed_rows_;
  axis.GridExtent = horizontal ? ClientWidth() : ClientHeight();
  axis.FirstGridCell = horizontal ? top_left_.X : top_left_.Y;
  axis.FixedBoundary = 0;
  for (int cell = 0; cell < axis.FixedCellCount; ++cell) axis.FixedBoundary += axis.Length(cell);
  axis.GridBoundary = axis.FixedBoundary;
  axis.LastFullVisibleCell = axis.FirstGridCell - 1;
  const int count = static_cast<int>(axis.Extents->size());
  for (int cell = axis.FirstGridCell; cell < count; ++cell) {
    axis.GridBoundary += axis.Length(cell);
    if (axis.GridBoundary > axis.GridExtent + axis.EffectiveLineWidth) {  // the last line may be cut off
      axis.GridBoundary = axis.GridExtent;
      break;
    }
    axis.LastFullVisibleCell = cell;
  }
}

void TCustomGrid::CalcDrawInfo(TGridDrawInfo& info) const {
  CalcAxis(info.Horz, true);
  CalcAxis(info.Vert, false);
}

int TCustomGrid::RowsThatFit() const {
  TGridAxisDrawInfo axis;
  CalcAxis(axis, false);
  const int row = default_height_ + axis.EffectiveLineWidth;
  return std::max(0, axis.GridExtent - axis.FixedBoundary + axis.EffectiveLineWidth) / std::max(row, 1);
}

int TCustomGrid::VisibleColCount() const {
  TGridAxisDrawInfo axis;
  CalcAxis(axis, true);
  return axis.LastFullVisibleCell - axis.FirstGridCell + 1;
}

int TCustomGrid::VisibleRowCount() const {
  TGridAxisDrawInfo axis;
  CalcAxis(axis, false);
  return axis.LastFullVisibleCell - axis.FirstGridCell + 1;
}

// --- Scrolling ---------------------------------------------------------------------------------------------

// The first scrolled cell with which `last` still shows wholly, at the end; `last` itself where there is no such room.
static int FirstCellWith(const TGridAxisDrawInfo& axis, int last) {
  int left = axis.GridExtent + axis.EffectiveLineWidth - axis.FixedBoundary, first = last + 1;
  while (first > axis.FixedCellCount) {
    left -= axis.Length(first - 1);
    if (left < 0) break;
    --first;
  }
  return std::min(first, last);
}

int TCustomGrid::FirstCellAtEnd(bool horizontal) const {
  TGridAxisDrawInfo axis;
  CalcAxis(axis, horizontal);
  return FirstCellWith(axis, static_cast<int>(axis.Extents->size()) - 1);
}

void TCustomGrid::UpdateScrollBars() {
  const int most = FirstCellAtEnd(true) - fixed_cols_, position = top_left_.X - fixed_cols_;
  // With right-to-left alignment the first columns are at the right end of the bar.
  SetHorzScrollBar({ColCount() - fixed_cols_ - 1, ColCount() - fixed_cols_ - most,
                    UseRightToLeftAlignment() ? most - position : position});
}

void TCustomGrid::MoveTopLeft(int col, int row) {
  const TPoint to{std::clamp(col, fixed_cols_, FirstCellAtEnd(true)),
                  std::clamp(row, fixed_rows_, FirstCellAtEnd(false))};
  if (to == top_left_) return;
  const TUndisturbed still(this);
  top_left_ = to;
  Invalidate();
  UpdateScrollBars();
  UpdateEditor();
  if (still) TopLeftChanged();
}

void TCustomGrid::ScrollIntoView(int col, int row) {
  auto place = [&](bool horizontal, int cell) {
    TGridAxisDrawInfo axis;
    CalcAxis(axis, horizontal);
    if (cell < axis.FixedCellCount) return axis.FirstGridCell;
    if (cell <= axis.FirstGridCell) return cell;
    return cell <= axis.LastFullVisibleCell ? axis.FirstGridCell : FirstCellWith(axis, cell);
  };
  MoveTopLeft(place(true, col), place(false, row));
}

void TCustomGrid::Scroll(bool vertical, TScrollCode code, int position) {
  const int page = std::max(1, vertical ? VisibleRowCount() : VisibleColCount());
  const int fixed = vertical ? fixed_rows_ : fixed_cols_, now = vertical ? top_left_.Y : top_left_.X;
  const bool mirrored = !vertical && UseRightToLeftAlignment();
  const int on = mirrored ? -1 : 1;
  if (mirrored) position = HorzScrollBar().Max - HorzScrollBar().Page + 1 - position;
  const int to = code == scLineUp     ? now - on
                 : code == scLineDown ? now + on
                 : code == scPageUp   ? now - on * page
                 : code == scPageDown ? now + on * page
                                      : fixed + position;
  MoveTopLeft(vertical ? top_left_.X : to, vertical ? to : top_left_.Y);
}

void TCustomGrid::TimedScroll(TSides directions) {
  MoveTopLeft(top_left_.X + directions.Has(siRight) - directions.Has(siLeft),
              top_left_.Y + directions.Has(siBottom) - directions.Has(siTop));
  const TPoint at = ScreenToClient(CursorPos());
  SelectTo(at.X, at.Y);
}

void TCustomGrid::Resize() {
  inherited::Resize();
  SizesChanged();
}

void TCustomGrid::VisibleChanged() {
  inherited::VisibleChanged();
  UpdateEditor();
}

// --- Choice ------------------------------------------------------------------------------------------------

TRect TCustomGrid::Selection() const {
  if (Options.Has(goRowSelect)) return {fixed_cols_, current_.Y, ColCount(), current_.Y + 1};
  return {current_.X, current_.Y, current_.X + 1, current_.Y + 1};
}

void TCustomGrid::MoveColRow(int col, int row, bool show) {
  if (col < 0 || row < 0 || col >= ColCount() || row >= RowCount())
    throw EInvalidGridOperation("Grid index out of range");
  const TRect before = Selection();
  const bool moved = current_ != TPoint{col, row};
  const TUndisturbed still(this, rearrangements_);
  if (moved) HideEditor();
  if (!still || row >= RowCount()) return;
  current_ = {col, row};
  if (show) ScrollIntoView(col, row);
  if (!still) return;
  if (moved) {
    InvalidateCells(before);
    InvalidateCells(Selection());
  }
  UpdateEditor();
  if (moved) TellItemChosen(row * ColCount() + col);
}

void TCustomGrid::MoveColumn(int from, int to) {
  if (from == to || std::min(from, to) < 0 || std::max(from, to) >= ColCount()) return;
  Rearranged();
  const TUndisturbed still(this, rearrangements_);
  MoveElement(col_widths_, from, to);
  MoveElement(tab_stops_, from, to);
  current_.X = Moved(current_.X, from, to);
  SizesChanged();
  if (still) ColumnMoved(from, to);
}

// --- Cells in pixels ---------------------------------------------------------------------------------------

namespace {

// Where a cell begins and ends on one axis; nothing when it is scrolled away.
std::pair<int, int> Span(const TGridAxisDrawInfo& axis, int cell) {
  const int first = cell < axis.FixedCellCount ? 0 : axis.FirstGridCell;
  int at = cell < axis.FixedCellCount ? 0 : axis.FixedBoundary;
  if (cell < first || cell >= static_cast<int>(axis.Extents->size())) return {0, 0};
  for (int i = first; i < cell && at < axis.GridExtent; ++i) at += axis.Length(i);
  const int end = std::min(at + std::max(axis.GetExtent(cell), 0), axis.GridExtent);
  return at < end ? std::pair{at, end} : std::pair{0, 0};
}

int CellAt(const TGridAxisDrawInfo& axis, int at) {
  if (at < 0 || at >= axis.GridExtent) return -1;
  const bool fixed = at < axis.FixedBoundary;
  int end = fixed ? 0 : axis.FixedBoundary;
  const int count = fixed ? axis.FixedCellCount : static_cast<int>(axis.Extents->size());
  for (int cell = fixed ? 0 : axis.FirstGridCell; cell < count; ++cell) {
    end += axis.Length(cell);
    if (at < end) return cell;
  }
  return -1;
}

}  // namespace

TRect TCustomGrid::Mirrored(const TRect& rect) const {
  const int width = ClientArea().Width();
  return UseRightToLeftAlignment() ? TRect{width - rect.Right, rect.Top, width - rect.Left, rect.Bottom} : rect;
}

TPoint TCustomGrid::Mirrored(TPoint point) const {
  return UseRightToLeftAlignment() ? TPoint{ClientArea().Width() - 1 - point.X, point.Y} : point;
}

TRect TCustomGrid::CellRect(int col, int row) const {
  TGridDrawInfo info;
  CalcDrawInfo(info);
  const auto [left, right] = Span(info.Horz, col);
  const auto [top, bottom] = Span(info.Vert, row);
  const TRect rect{left, top, right, bottom};
  return rect.Empty() ? TRect{} : Mirrored(rect);
}

TPoint TCustomGrid::MouseCoord(int x, int y) const {
  TGridDrawInfo info;
  CalcDrawInfo(info);
  const TPoint cell{CellAt(info.Horz, Mirrored(TPoint{x, y}).X), CellAt(info.Vert, y)};
  return cell.X < 0 || cell.Y < 0 ? TPoint{-1, -1} : cell;
}

void TCustomGrid::InvalidateCells(const TRect& cells) {
  TGridDrawInfo info;
  CalcDrawInfo(info);
  auto visible = [](const TGridAxisDrawInfo& axis, int from, int to) {  // the scrolled ones of them
    from = std::max(from, from < axis.FixedCellCount ? 0 : axis.FirstGridCell);
    to = std::min(to, static_cast<int>(axis.Extents->size()));
    const int start = Span(axis, from).first;
    int end = start;
    for (int cell = from; cell < to; ++cell) {
      const auto span = Span(axis, cell);
      if (span.second == 0 && axis.GetExtent(cell) > 0 && cell >= axis.FixedCellCount) break;
      end = std::max(end, span.second + axis.EffectiveLineWidth);
    }
    return std::pair{start, end};
  };
  const auto [left, right] = visible(info.Horz, cells.Left, cells.Right);
  const auto [top, bottom] = visible(info.Vert, cells.Top, cells.Bottom);
  if (right > left && bottom > top) Invalidate(Mirrored(TRect{left, top, right, bottom}));
}

void TCustomGrid::InvalidateCell(int col, int row) { InvalidateCells({col, row, col + 1, row + 1}); }

void TCustomGrid::InvalidateRow(int row) {
  TGridAxisDrawInfo axis;
  CalcAxis(axis, false);
  if (const auto [top, bottom] = Span(axis, row); bottom)
    Invalidate(Mirrored(TRect{0, top, ClientWidth(), bottom + axis.EffectiveLineWidth}));
}

// --- Sizing and choosing with the mouse ----------------------------------------------------------------------

void TCustomGrid::CalcSizingState(int x, int y, TGridState& state, int& index, int& position, int& offset) const {
  state = gsNormal;
  x = Mirrored(TPoint{x, y}).X;
  TGridDrawInfo info;
  CalcDrawInfo(info);
  auto find = [&](const TGridAxisDrawInfo& axis, int at, TGridState found) {
    int border = 0;
    for (int cell = 0; cell < static_cast<int>(axis.Extents->size()) && border < axis.GridExtent; ++cell) {
      if (cell == axis.FixedCellCount) cell = axis.FirstGridCell;
      border += axis.Length(cell);
      if (std::abs(border - at) > Grab || border > axis.GridExtent + Grab) continue;
      state = found;
      index = cell;
      position = border;
      offset = border - at;
      return;
    }
  };
  if (Options.Has(goColSizing) && y < info.Vert.FixedBoundary) find(info.Horz, x, gsColSizing);
  if (state == gsNormal && Options.Has(goRowSizing) && x < info.Horz.FixedBoundary) find(info.Vert, y, gsRowSizing);
}

bool TCustomGrid::Sizing(int x, int y) const {
  TGridState state;
  int index, position, offset;
  CalcSizingState(x, y, state, index, position, offset);
  return state != gsNormal;
}

TCursor TCustomGrid::CursorAt(TPoint at) const {
  TGridState state = GridState;
  int index, position, offset;
  if (state == gsNormal && ClientRect().Contains(at)) CalcSizingState(at.X, at.Y, state, index, position, offset);
  return state == gsColSizing ? crHSplit : state == gsRowSizing ? crVSplit : inherited::CursorAt(at);
}

// What marks the border being dragged; empty when none is.
TRect TCustomGrid::SizingLine() const {
  if (GridState == gsColSizing) return {SizingPos - 1, 0, SizingPos + 1, ClientHeight()};
  if (GridState == gsRowSizing) return {0, SizingPos - 1, ClientWidth(), SizingPos + 1};
  return {};
}

void TCustomGrid::InvalidateSizingLine() {
  if (const TRect line = SizingLine(); !line.Empty()) Invalidate(Mirrored(line));
}

void TCustomGrid::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  const bool focused = ContainsFocus();
  const bool editing = focused && Options.Has(goAlwaysShowEditor);  // the editor would take the focus back
  if (!editing && !TakeFocus() && CanFocus()) return;               // whoever has the focus keeps it
  if (button != mbLeft) return inherited::MouseDown(button, shift, x, y);
  CalcSizingState(x, y, GridState, SizingIndex, SizingPos, SizingOfs);
  const TPoint cell = MouseCoord(x, y);
  if (GridState != gsNormal) {
    InvalidateSizingLine();
  } else if (cell.X >= fixed_cols_ && cell.Y >= fixed_rows_) {
    if (Options.Has(goEditing) && cell == current_ && focused && !shift.Has(ssDouble)) {
      ShowEditor();
    } else {
      GridState = gsSelecting;
      if (const TUndisturbed still(this, rearrangements_); cell != current_ && SelectCell(cell.X, cell.Y) && still)
        MoveColRow(cell.X, cell.Y, true);
      if (GridState == gsSelecting && Capture() == this) TGridScroll::Get().Start(this);
    }
  }
  inherited::MouseDown(button, shift, x, y);
}

void TCustomGrid::SelectTo(int x, int y) {
  TGridDrawInfo info;
  CalcDrawInfo(info);
  const auto inside = [](const TGridAxisDrawInfo& axis, int at) {
    return std::clamp(at, axis.FixedBoundary, std::max(axis.FixedBoundary, axis.GridBoundary - 1));
  };
  const TPoint at = Mirrored(TPoint{inside(info.Horz, Mirrored(TPoint{x, y}).X), inside(info.Vert, y)});
  const TPoint cell = MouseCoord(at.X, at.Y);
  const TUndisturbed still(this, rearrangements_);
  if (cell.X < 0 || cell == current_ || !SelectCell(cell.X, cell.Y) || !still) return;
  MoveColRow(cell.X, cell.Y, false);
}

void TCustomGrid::MouseMove(TShiftState shift, int x, int y) {
  const bool held = shift.Has(ssLeft) && Capture() == this;
  if (held && (GridState == gsColSizing || GridState == gsRowSizing)) {
    InvalidateSizingLine();
    const bool column = GridState == gsColSizing;
    const TRect cell = Mirrored(column ? CellRect(SizingIndex, 0) : CellRect(0, SizingIndex));
    SizingPos = std::max((column ? Mirrored(TPoint{x, y}).X : y) + SizingOfs, (column ? cell.Left : cell.Top) + 1);
    InvalidateSizingLine();
  } else if (held && GridState == gsSelecting) {
    SelectTo(x, y);
  }
  inherited::MouseMove(shift, x, y);
}

void TCustomGrid::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) {
    InvalidateSizingLine();
    TGridScroll::Get().Start(nullptr);
    const TGridState state = std::exchange(GridState, gsNormal);
    TGridDrawInfo info;
    CalcDrawInfo(info);
    if (state == gsColSizing)
      SetColWidth(SizingIndex,
                  std::max(1, SizingPos - Mirrored(CellRect(SizingIndex, 0)).Left - info.Horz.EffectiveLineWidth));
    if (state == gsRowSizing)
      SetRowHeight(SizingIndex, std::max(1, SizingPos - CellRect(0, SizingIndex).Top - info.Vert.EffectiveLineWidth));
    SizingIndex = -1;
  }
  inherited::MouseUp(button, shift, x, y);
}

void TCustomGrid::CancelMode(TControl* sender) {
  inherited::CancelMode(sender);
  if (!sender || !ContainsControl(sender)) EndDragging();
}

void TCustomGrid::EndDragging() {
  InvalidateSizingLine();
  GridState = gsNormal;
  SizingIndex = -1;
  if (TGridScroll::Get().Grid.Get() == this) TGridScroll::Get().Start(nullptr);
}

// --- Keys --------------------------------------------------------------------------------------------------

void TCustomGrid::CharAction(char character) {
  if (!Options.Has(goEditing)) return;
  if (character == VK_RETURN) return SetEditorMode(!editor_mode_);
  if (character != VK_BACK && static_cast<unsigned char>(character) < ' ') return;
  ShowEditor();
  if (!editor_ || !editor_->Visible()) return;
  editor_->SelectAll();  // what is typed takes the place of the cell's text
  TypeCharacter(*editor_, character);
}

// --- In-cell editor ----------------------------------------------------------------------------------------

TInplaceEdit* TCustomGrid::CreateEditor() { return new TInplaceEdit(*this); }

bool TCustomGrid::CanEditShow() const {
  return Options.Has(goEditing) && !Options.Has(goRowSelect) && editor_mode_ && HandleAllocated() && Showing() &&
         (Options.Has(goAlwaysShowEditor) || ContainsFocus()) && !Is(csDestroying);
}

void TCustomGrid::UpdateEditor() {
  if (!CanEditShow()) {
    if (editor_ && editor_->Visible()) HideEditor();
    return;
  }
  if (!editor_) {
    editor_ = CreateEditor();
    editor_->SetParent(this);
  }
  const TUndisturbed still(this, rearrangements_);
  if (!editor_->Visible()) editor_->UpdateContents();
  if (!still) return;
  const TRect cell = CellRect(Col(), Row());
  if (cell.Empty()) return editor_->Place({-10, -10, -9, -9});  // scrolled away it keeps its text and the focus
  editor_->Place(cell);
  editor_->SetVisible(true);
  if (Focused() && editor_->CanFocus()) editor_->SetFocus();
}

void TCustomGrid::HideEditor() {
  const TBusy busy(this);
  const bool opens_again = editor_mode_ && Options.Has(goAlwaysShowEditor);
  editor_mode_ = false;  // at once, or FocusGained would give the focus back to the editor
  if (editor_ && editor_->Visible()) {
    if (!leaving_ && editor_->Focused()) SetFocus();
    editor_->SetVisible(false);
    InvalidateCell(Col(), Row());
  }
  editor_mode_ = opens_again;  // with the next UpdateEditor
}

void TCustomGrid::ShowEditor() {
  editor_mode_ = true;
  UpdateEditor();
}

void TCustomGrid::SetEditorMode(bool value) {
  if (value)
    ShowEditor();
  else
    HideEditor();
}

void TCustomGrid::InvalidateEditor() {
  const TBusy busy(this);
  if (editor_ && editor_->Visible()) editor_->UpdateContents();
  InvalidateCell(Col(), Row());
}

void TCustomGrid::FocusGained() {
  InvalidateCells(Selection());
  if (editor_mode_ && Focused()) UpdateEditor();  // which gets the focus
}

void TCustomGrid::FocusLost() { InvalidateCells(Selection()); }

void TCustomGrid::Exit() {
  const TMeanwhile leaving(leaving_, true);
  inherited::Exit();
  HideEditor();
  InvalidateCells(Selection());
}

// --- Screen reader -----------------------------------------------------------------------------------------

TAccessibleItem TCustomGrid::AccessibleItem(int index) const {
  const TPoint cell{index % ColCount(), index / ColCount()};
  const bool fixed = cell.X < fixed_cols_ || cell.Y < fixed_rows_;
  std::string text = AccessibleText(cell.X, cell.Y);
  // A row that is read as a whole says what its numbers are.
  if (Options.Has(goRowSelect) && fixed_rows_ > 0 && !fixed && cell.X > fixed_cols_ && !text.empty())
    text = AccessibleText(cell.X, 0) + " " + text;
  return {cell.Y < fixed_rows_ ? rlLabel : rlCell, std::move(text), CellRect(cell.X, cell.Y), cell.Y, cell.X,
          !fixed && Selection().Contains(cell),    cell == current_};
}

// --- TInplaceEdit ------------------------------------------------------------------------------------------

TInplaceEdit::TInplaceEdit(TCustomGrid& grid) : TCustomMaskEdit(&grid), grid_(grid) {
  SetBorderStyle(bsNone);
  SetTabStop(false);
  SetVisible(false);
}

void TInplaceEdit::UpdateContents() {
  const TMeanwhile filling(filling_, true);
  SetText("");
  SetEditMask(grid_.GetEditMask(grid_.Col(), grid_.Row()));
  before_ = grid_.GetEditText(grid_.Col(), grid_.Row());
  SetText(before_);
  SetMaxLength(grid_.GetEditLimit());
  SelectAll();
}

void TInplaceEdit::Reset() {
  if (Modified()) SetText(before_);
  SelectAll();
}

void TInplaceEdit::BoundsChanged() { SetEditRect({2, 2, ClientWidth() - 2, ClientHeight()}); }

void TInplaceEdit::Place(const TRect& cell) {
  SetBounds(cell.Left, cell.Top, cell.Width(), cell.Height());
  BoundsChanged();
}

bool TInplaceEdit::EditCanModify() { return grid_.CanEditModify(); }

void TInplaceEdit::Change() {
  inherited::Change();
  if (!filling_) grid_.SetEditText(grid_.Col(), grid_.Row(), Text());
}

void TInplaceEdit::DoCut() {
  if (grid_.CanEditModify()) inherited::DoCut();
}

void TInplaceEdit::DoPaste() {
  if (grid_.CanEditModify()) inherited::DoPaste();
}

void TInplaceEdit::DblClick() { grid_.DblClick(); }

bool TInplaceEdit::ChildKey(int key, TShiftState shift) { return grid_.ChildKey(key, shift); }

bool TInplaceEdit::MouseWheel(TShiftState, int, TPoint) { return false; }  // the grid scrolls

// Keys that leave the cell are the grid's: all that go up and down, and to the sides once the text has no use for them.
bool TInplaceEdit::IsGridKey(int key, TShiftState shift) {
  const bool all = SelLength() == static_cast<int>(EditText().size()) && !shift.Has(ssShift);
  const bool at_start = SelStart() == 0 && SelLength() == 0,
             at_end = CaretPos() == static_cast<int>(EditText().size()) && SelLength() == 0;
  const bool vertical = key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT || key == VK_TAB;
  const bool sideways = (key == VK_LEFT && (all || at_start)) || (key == VK_RIGHT && (all || at_end)) ||
                        ((key == VK_HOME || key == VK_END) && all);
  return (vertical && !MultiLine()) || key == VK_TAB || (sideways && !shift.Has(ssShift));
}

void TInplaceEdit::KeyDown(int& key, TShiftState shift) {
  if (IsGridKey(key, shift)) {
    TMessage message{TMessage::KeyDown};
    message.Key = key;
    message.Shift = shift;
    grid_.Perform(message);
    key = 0;
    return;
  }
  if (key == VK_F2) {
    if (SelLength())
      Deselect();
    else
      SelectAll();
    key = 0;
    return;
  }
  inherited::KeyDown(key, shift);
  if (key == VK_DELETE && !grid_.CanEditModify()) key = 0;
}

void TInplaceEdit::KeyPress(char& key) {
  if (key == VK_RETURN && !WantReturns()) {
    key = 0;
    if (!grid_.Options.Has(goAlwaysShowEditor)) return grid_.HideEditor();
    return SelectAll();
  }
  if (key == VK_ESCAPE) {
    key = 0;
    Reset();
    return grid_.HideEditor();
  }
  if (key == VK_TAB) key = 0;
  const bool text = static_cast<unsigned char>(key) >= ' ';
  if (text && !grid_.CanEditAcceptKey(key)) {
    key = 0;
    return Beep();
  }
  if ((text || key == VK_BACK) && !grid_.CanEditModify()) key = 0;
  if (key) inherited::KeyPress(key);
}
