// How a grid keeps up with its dataset, and how it moves through it.
//
// One rule for all of these functions: the grid first puts itself in order, and its handlers hear of it last. They may
// raise, go elsewhere, or free the grid. In which order the grid does its own part (rows, scroll bar, editor, what is
// painted) does not matter, unless a comment says so.
#include "controls/grid/cell_expander.h"
#include "controls/grid/grid_notices.h"
#include "controls/services/intl.h"
#include "platform/core/meanwhile.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

// --- What the link hears -----------------------------------------------------------------------------------

void TwwGridDataLink::ActiveChanged() {
  const TBusy busy(&grid_);
  modified_ = false;
  ++grid_.openings_;
  grid_.Rearranged();
  grid_.DataLinkActiveChanged(Active());
}

void TwwGridDataLink::DataSetChanged() {
  modified_ = false;  // first, or the editor keeps its text
  grid_.DataChanged();
}

void TwwGridDataLink::DataSetScrolled(int distance) { grid_.Scroll(distance); }
void TwwGridDataLink::LayoutChanged() { grid_.LayoutChanged(); }

void TwwGridDataLink::EditingChanged() {
  if (grid_.Options().Has(dgMultiSelect)) grid_.Invalidate();  // no record looks selected meanwhile
  if (grid_.IndicatorOffset()) grid_.InvalidateCell(0, grid_.Row());
}

void TwwGridDataLink::RecordChanged(TField* field) {
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  if (!field || !updating_) {
    // First, or the editor keeps its text; as it does when it is another field that has changed.
    if (!field || field == grid_.GetCurrentField()) modified_ = false;
    grid_.RecordChanged(field);
  } else {
    grid_.InvalidateCurrentRow();
  }
  if (field && still && Active() && (DataSet()->State() == dsEdit || DataSet()->State() == dsInsert))
    grid_.DoFieldChanged(field);
}

void TwwGridDataLink::UpdateData() {
  if (!modified_) return;
  TMeanwhile updating(updating_, true);
  grid_.UpdateFieldFromEditor();
  modified_ = false;  // not if it raises: what the field refuses is still under way
}

bool TwwGridDataLink::FocusControl(TField& field) {
  return grid_.SelectColumnOfField(field) && grid_.GetCurrentField() == &field && grid_.AcquireFocus();
}

void TwwGridDataLink::CancelEdits() {
  if (!Active()) return;
  TDataSet& dataset = *DataSet();
  if (modified_) {
    RecordChanged(nullptr);
    if (grid_.InplaceEditor()) grid_.InplaceEditor()->SelectAll();  // what is typed next replaces the text, as before
    return;
  }
  const bool editing = dataset.State() == dsEdit || dataset.State() == dsInsert;
  if (editing && dataset.Modified() &&
      MessageDlg(GlobalIntl().UserMessages().wwDBGridDiscardChanges, mtConfirmation, {mrYes, mrNo}, mrYes) != mrYes)
    return;
  if (Active()) DataSet()->Cancel();
}

// --- Rows --------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::UpdateRowCount() {
  if (counting_rows_) return;
  const TUndisturbed still(this);
  const bool cut = FitRows();
  SyncCurrentRow();  // which may be one of the new ones
  if (cut && still) DoTopRowChanged();
}

// True: the current record stood in a row for which there is no room any more, and other rows show.
bool TwwCustomDBGrid::FitRows() {
  const TMeanwhile counting(counting_rows_, true);
  const int titles = TitleOffset();
  if (RowCount() <= titles) SetRowCount(titles + 1);
  SetFixedRows(titles);
  int records = 0;
  bool cut = false;
  if (link_.Active()) {
    const int room = std::max(RowsThatFit(), 1);
    cut = room < link_.BufferCount() && Row() >= titles + room;
    link_.SetBufferCount(room);
    if (link_.Active()) records = link_.RecordCount() - record_offset_;
  }
  SetRowCount(titles + std::max(records, 1));
  return cut;
}

void TwwCustomDBGrid::SyncCurrentRow() {
  if (!link_.Active()) return;
  const int row = std::min(std::max(RowOf(link_.ActiveRecord()), TitleOffset()), RowCount() - 1);
  if (row != Row()) {
    if (!options_.Has(dgAlwaysShowEditor))
      HideEditor();
    else if (link_.Modified())
      WriteTyped();  // the editor opens anew in the other row
    if (row < RowCount()) MoveColRow(Col(), row, false);
  }
  const TField* field = GetCurrentField();
  if (field && InplaceEditor() && InplaceEditor()->Visible() && !link_.Modified() && field->EditText() != edit_text_)
    InvalidateEditor();
}

void TwwCustomDBGrid::SetDataRow(int data_row) {
  const int record = data_row + record_offset_;
  if (!link_.Active() || record == link_.ActiveRecord()) return;
  const TUndisturbed still(this, openings_);
  TDataSet& dataset = *link_.DataSet();
  dataset.CheckBrowseMode();  // what was typed belongs to the record that is left
  if (!still || data_row < 0 || record >= link_.RecordCount()) return;
  link_.SetActiveRecord(record);
  dataset.UpdateCursorPos();
  dataset.Resync({});  // the other controls of the dataset follow
}

void TwwCustomDBGrid::ShowOnDataRow(int data_row) {
  const int record = std::clamp(data_row + record_offset_, 0, link_.BufferCount() - 1);
  if (!link_.Active() || record == link_.ActiveRecord()) return;
  const TUndisturbed still(this, openings_);
  TDataSet& dataset = *link_.DataSet();
  dataset.CheckBrowseMode();
  if (!still) return;
  // The cursor stays at the record, and only the active row becomes another. Resync then reads that record into it.
  dataset.UpdateCursorPos();
  link_.SetActiveRecord(record);
  dataset.Resync({});
}

bool TwwCustomDBGrid::ShrinkHeightToRows() {
  const int line = HasFixedRowLines();
  int height = Height() - ClientHeight();
  for (int row = 0; row < RowCount(); ++row) height += RowHeight(row) + line;
  if (height >= Height()) return false;
  SetHeight(height);
  return true;
}

void TwwCustomDBGrid::UpdateScrollBar() {
  if (!show_vert_bar_ || !bar_ || !HandleAllocated()) return;
  const int page = std::max(RowsThatFit(), 1);
  const TScrollRange nothing{page - 1, page, 0, true};
  if (!link_.Active() || link_.DataSet()->IsEmpty()) return bar_->SetVertScrollBar(nothing);
  TDataSet& dataset = *link_.DataSet();
  if (!dataset.IsSequenced() && link_.RecordCount() < page) return bar_->SetVertScrollBar(nothing);
  if (!dataset.IsSequenced()) {  // all one knows is whether it is at an end
    const int position = dataset.Bof() ? 0 : dataset.Eof() ? 4 : 2;
    return bar_->SetVertScrollBar({4, 1, position, true});
  }
  const int count = dataset.RecordCount();
  if (count <= page) return bar_->SetVertScrollBar(nothing);
  const int position = dataset.State() < dsInsert ? dataset.RecNo() - 1 : bar_->VertScrollBar().Position;
  bar_->SetVertScrollBar({count + page - 2, page, position, true});
}

// --- A detail below the record -----------------------------------------------------------------------------

void TwwCustomDBGrid::SetRecordOffset(int offset) {
  const TBusy busy(this);
  parity_ ^= (offset - record_offset_) & 1;  // each record keeps its colour
  record_offset_ = offset;
  UpdateRowCount();
  Invalidate();
}

bool TwwCustomDBGrid::IsExpandButtonOpen() const { return GetExpandButton() && GetExpandButton()->OpenDetail(); }

bool TwwCustomDBGrid::ExpandedControlFocused() const {
  return IsExpandButtonOpen() && GetExpandButton()->OpenDetail()->ContainsFocus();
}

void TwwCustomDBGrid::CloseExpandButtons() {
  if (!IsExpandButtonOpen() || GetExpandButton()->Toggling() || Is(csDestroying)) return;
  try {
    GetExpandButton()->SetExpanded(false);
  } catch (const Exception&) {
    // A handler wants it open; that does not stop what the grid is doing.
  }
}

// --- Changes -----------------------------------------------------------------------------------------------

// For what happens without the user: it goes on also when a text that cannot be written keeps him in its control.
bool TwwCustomDBGrid::TryHideCustomControl() {
  try {
    HideCustomControl();
    return true;
  } catch (const Exception&) {
    return false;  // he is told when he wants to go himself
  }
}

void TwwCustomDBGrid::DataLinkActiveChanged(bool active) {
  if (Is(csDestroying)) return;
  const TUndisturbed still(this, openings_);
  if (!active) {
    HideEditor();
    TryHideCustomControl();
  }
  LayoutChanged();
  if (!still) return;
  UpdateScrollBar();
  if (active) parity_ = 0;
  active ? notices_->DataSetOpened() : notices_->DataSetClosed();
}

void TwwCustomDBGrid::DataChanged() {
  if (!HandleAllocated() || IgnoreDataChanges) return;
  notices_->RecordsRead();
  UpdateFooterIfChanged();  // before the rest, for whoever adds up walks through the records
  if (!link_.Active() || Is(csDestroying)) return;
  const TDataSetState state = link_.DataSet()->State();
  if (state == dsBrowse || (state == dsInsert && !link_.DataSet()->IsEmpty())) TryHideCustomControl();
  UpdateRowCount();
  UpdateScrollBar();
  if (!SkipEditorRefresh) InvalidateEditor();
  Invalidate();
  CheckRecordChanged();
}

void TwwCustomDBGrid::Scroll(int distance) {
  if (!HandleAllocated() || !link_.Active()) return;
  clicked_col_ = -1;  // a second press would be for another record
  CloseExpandButtons();
  InvalidateCurrentRow();  // the one that was, and then the one that is
  UpdateRowCount();
  InvalidateCurrentRow();
  UpdateScrollBar();
  HideEditor();
  TryHideCustomControl();  // what is typed next replaces a text here, too
  if (distance != 0) {
    if (std::abs(distance) <= VisibleRowCount()) parity_ ^= distance & 1;
    Invalidate();
    DoTopRowChanged();
    TellItemChosen(Row() * ColCount() + Col());
  }
  if (options_.Has(dgAlwaysShowEditor) && !UsesCellControl(Col(), Row()) && !IsMemoCell(GetCurrentDataCol()))
    ShowCellEditor();
  CheckRecordChanged();
}

void TwwCustomDBGrid::RecordChanged(TField* field) {
  if (!HandleAllocated()) return;
  InvalidateCurrentRow();
  const TField* current = GetCurrentField();
  if (!current || (field && field != current) || current->EditText() == edit_text_) return;
  InvalidateEditor();
  if (InplaceEditor()) InplaceEditor()->Deselect();
}

void TwwCustomDBGrid::InvalidateFooter() {
  if (options_.Has(dgShowFooter)) Invalidate(FooterRect());
}

// --- Moving ------------------------------------------------------------------------------------------------

// What is being typed into a control over a cell counts too: it is written first, as whenever a record is left.
bool TwwCustomDBGrid::UntouchedInsert() {
  TDataSet& dataset = *link_.DataSet();
  if (dataset.State() != dsInsert || dataset.Modified() || link_.Modified()) return false;
  if (Focused() || !CustomControlVisible()) return true;
  const TUndisturbed still(this, openings_);
  dataset.DataEvent(deUpdateRecord);
  if (!still) Abort();
  return dataset.State() == dsInsert && !dataset.Modified();
}

// Empty for a new record, and where there is none.
TBookmark TwwCustomDBGrid::RecordInRow(int row) {
  const int record = RecordAt(row);
  if (!link_.Active() || record < 0 || record >= link_.RecordCount()) return {};
  const TActiveRow reading(link_, record);
  return link_.DataSet()->Bookmark();
}

// Where a record that was in `row` is now; none: out of view, or gone.
std::optional<int> TwwCustomDBGrid::RowOfRecord(const TBookmark& record, int row) {
  const auto shows = [&](int other) {
    const TBookmark found = RecordInRow(other);
    return !found.empty() && IsSameRecord(*link_.DataSet(), found, record);
  };
  if (record.empty() || shows(row)) return row;
  for (int i = TitleOffset(); i < RowOf(link_.RecordCount()); ++i)
    if (shows(i)) return i;
  return {};
}

// Ends what is under way first: that may take away, add or move a record, and the rows with it. False: another record
// is active now, for this one has gone, or a handler went elsewhere.
bool TwwCustomDBGrid::GoToRecord(const TBookmark& record, int row) {
  const TUndisturbed still(this, openings_);
  TDataSet& dataset = *link_.DataSet();
  if (!record.empty()) dataset.CheckBrowseMode();
  if (!still) return false;
  if (const std::optional<int> now = RowOfRecord(record, row)) {
    link_.MoveBy(*now - RowOf(link_.ActiveRecord()));
  } else if (dataset.BookmarkValid(record)) {
    dataset.GotoBookmark(record);
    if (still) ShowOnDataRow(row - TitleOffset());
  }
  return still && (record.empty() || IsSameRecord(dataset, dataset.Bookmark(), record));
}

// Goes on by so many of the records that one sees. The record under way may leave its place or the list when it ends,
// so the way is counted from its neighbour.
void TwwCustomDBGrid::MoveRecords(int distance) {
  TDataSet& dataset = *link_.DataSet();
  const bool editing = dataset.State() == dsEdit || dataset.State() == dsInsert;
  if (distance == 0 || !editing) return void(link_.MoveBy(distance));
  const int direction = distance > 0 ? 1 : -1;
  const TBookmark next = dataset.BookmarkBeside(direction);
  if (next.empty()) return direction > 0 ? dataset.Last() : dataset.First();
  if (GoToRecord(next, RowOf(link_.ActiveRecord() + direction))) link_.MoveBy(distance - direction);
}

void TwwCustomDBGrid::MoveToNextRecord() {
  if (!link_.Active()) return;
  TDataSet& dataset = *link_.DataSet();
  if (UntouchedInsert()) {
    if (!dataset.Eof()) dataset.Cancel();  // the empty record at the end stays
    return;
  }
  const TUndisturbed still(this, openings_);
  const bool adds = CanAddRecord() && dataset.BookmarkBeside(1).empty();  // the last one may move when it ends
  MoveRecords(1);
  if (!still || !adds) return;
  HideCustomControl();
  if (still) dataset.Append();
}

void TwwCustomDBGrid::MoveToPriorRecord() {
  if (!link_.Active()) return;
  if (UntouchedInsert() && link_.DataSet()->Eof())
    link_.DataSet()->Cancel();
  else
    MoveRecords(-1);
}

void TwwCustomDBGrid::Scroll(bool vertical, TScrollCode code, int position) {
  if (!vertical) {
    HideCustomControl();
    inherited::Scroll(vertical, code, position);
    return ShowCustomControl();
  }
  if (code == scPosition) UpdateScrollBar();  // a thumb that leads nowhere goes back to where the records are
  if (code == scEndScroll || code == scTrack || !AcquireFocus() || !link_.Active()) return;
  TDataSet& dataset = *link_.DataSet();
  const int page = std::max(RowsThatFit(), 1);
  switch (code) {
    case scLineUp: return MoveToPriorRecord();
    case scLineDown:  // adds no record at the end, as a key does
      if (!UntouchedInsert()) return MoveRecords(1);
      return dataset.Eof() ? void() : dataset.Cancel();
    case scPageUp: return MoveRecords(-page);
    case scPageDown: return MoveRecords(page);
    case scTop: return dataset.First();
    case scBottom: return dataset.Last();
    default: break;
  }
  if (!dataset.IsSequenced())
    return position == 0   ? dataset.First()
           : position == 1 ? MoveRecords(-page)
           : position == 3 ? MoveRecords(page)
           : position == 4 ? dataset.Last()
                           : void();
  GoToThumb(position + 1);
}

void TwwCustomDBGrid::GoToThumb(int number) {
  const TUndisturbed still(this, openings_);
  TDataSet& dataset = *link_.DataSet();
  dataset.CheckBrowseMode();
  if (!still) return;
  const int before = dataset.RecNo();
  const unsigned told = notices_->TopRowsTold;
  number <= 1 ? dataset.First() : number >= dataset.RecordCount() ? dataset.Last() : dataset.SetRecNo(number);
  if (still && notices_->TopRowsTold == told && dataset.RecNo() != before) DoTopRowChanged();
}

bool TwwCustomDBGrid::MouseWheel(TShiftState, int notches, TPoint) {
  if (link_.Active()) MoveRecords(-notches);
  return true;
}

// A selection that is dragged outside takes the dataset along.
void TwwCustomDBGrid::TimedScroll(TSides directions) {
  if (link_.Active()) {
    if (directions.Has(siTop)) MoveRecords(-link_.ActiveRecord() - 1);
    if (directions.Has(siBottom)) MoveRecords(link_.RecordCount() - link_.ActiveRecord());
    directions -= {siTop, siBottom};
  }
  inherited::TimedScroll(directions);
}

void TwwCustomDBGrid::Resize() {
  const TBusy busy(this);
  CloseExpandButtons();
  FollowWidth();
  inherited::Resize();
  PlaceBar();
  if (indicator_button_) indicator_button_->SetLeft(0);  // in a right-to-left grid it follows the right edge
  if (layout_lock_ > 0 || !HandleAllocated() || Is(csDestroying)) return;
  TryHideCustomControl();
  if (!link_.Modified()) HideEditor();  // a text under way stays
  if (DataColumns() == 1 && !UseProportionalColResize()) UpdateColumnWidths();
  UpdateRowCount();
  UpdateScrollBar();
  Invalidate();
  ShowCustomControl();
}

void TwwCustomDBGrid::TopLeftChanged() {
  HideCellHint();
  CloseExpandButtons();
  inherited::TopLeftChanged();
  Invalidate();
  if (!Is(csDestroying)) OnLeftColChanged(this, LeftCol());
}
