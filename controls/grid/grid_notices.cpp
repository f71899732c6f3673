/*
 * Turns what the grid reports into calls of its handlers and leaves out what they have heard
 * already. Opening a dataset forgets the last record told and marks the footer old; without a
 * window the rest waits until CheckRecord finds the mark waits_for_window_. CheckRecord compares
 * bookmarks, and CheckFooter calls UpdateFooter once the dataset is merely being browsed. Handlers
 * are reached through the grid's own Do methods, where DoCellChanged keeps quiet during HoldCells.
 */
#include "controls/grid/grid_notices.h"

#include "platform/core/meanwhile.h"
#include "platform/ui/application.h"

void TwwCustomDBGrid::TNotices::DataSetOpened() {
  told_record_.clear();
  RecordsRead();
  waits_for_window_ = !grid_.HandleAllocated();
  if (waits_for_window_) return;
  // After closing, entered_col_ is -1, so a dataset that opens again tells of its column even if
  // that is the same one.
  if (entered_col_ != grid_.Col()) EnterColumn();
  Post(&grid_, [&grid = grid_] { grid.UpdateFooterIfChanged(); });  // if nothing has asked for it by then
}

void TwwCustomDBGrid::TNotices::DataSetClosed() {
  told_record_.clear();
  entered_col_ = -1;
  waits_for_window_ = false;
}

// --- Columns and records -----------------------------------------------------------------------------------

bool TwwCustomDBGrid::TNotices::LeaveColumn() {
  // A handler of OnColExit that moves on by itself comes through here again; it gets its way
  // without a second call.
  if (leaving_) return true;
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  const TMeanwhile leaving(leaving_, true);
  const int before = grid_.Col();
  grid_.DoColExit();
  return still && grid_.Col() == before;
}

void TwwCustomDBGrid::TNotices::EnterColumn() {
  entered_col_ = grid_.Col();
  grid_.DoColEnter();
}

void TwwCustomDBGrid::TNotices::CheckRecord() {
  const TUndisturbed still(&grid_);
  bool another = false;
  if (grid_.link_.Active() && (grid_.OnRowChanged || grid_.OnCellChanged || grid_.OnUpdateFooter)) {
    const TBookmark now = grid_.link_.DataSet()->Bookmark();
    // Stores the new bookmark before a handler runs, so that a nested check finds nothing new.
    another = IsNews(now, std::exchange(told_record_, now));
  }
  if (another) grid_.DoRowChanged();
  // The mark is cleared as it is read, so EnterColumn cannot lead here a second time.
  if (!still || !std::exchange(waits_for_window_, false)) return;
  const TMeanwhile hold(HoldCells, HoldCells || another);  // it has just heard of this cell
  EnterColumn();
  UpdateFooter();
}

// A new record has no bookmark yet.
bool TwwCustomDBGrid::TNotices::IsNews(const TBookmark& record, const TBookmark& before) const {
  TDataSet& dataset = *grid_.link_.DataSet();
  if (before.empty()) return true;
  if (record.empty()) return dataset.State() == dsInsert;
  // A bookmark that is no longer valid, as after its record was deleted, counts as another record.
  return !dataset.BookmarkValid(before) || !IsSameRecord(dataset, record, before);
}

// --- Footer ------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::TNotices::RecordsRead() {
  if (footer_ != fsUpdating) footer_ = fsOld;  // a handler that adds up may walk through the records
}

void TwwCustomDBGrid::TNotices::CheckFooter() {
  if (footer_ != fsOld || waits_for_window_ || !grid_.OnUpdateFooter || !grid_.HandleAllocated()) return;
  if (grid_.link_.Active() && grid_.link_.DataSet()->State() == dsBrowse) UpdateFooter();
}

void TwwCustomDBGrid::TNotices::UpdateFooter() {
  if (!grid_.link_.Active() || grid_.Is(csDestroying)) return;
  const TBusy busy(&grid_);
  {
    const TMeanwhile updating(footer_, fsUpdating);
    const int row = grid_.GetDataRow();
    try {
      grid_.DoUpdateFooter();
      grid_.ShowOnDataRow(row);  // coming back to its record, the handler may have brought that into another row
    } catch (const std::exception& error) {
      Application().HandleException(error);  // the records show, also when their total cannot be told
    }
  }
  // Must follow the block, whose end puts the former state back into footer_. It is set after a
  // failure too, or a failing handler would be called over and over.
  footer_ = fsRight;
}

// --- What descendants may override -------------------------------------------------------------------------

void TwwCustomDBGrid::CheckRecordChanged() {
  if (Is(csDestroying)) return;
  const TBusy busy(this);
  notices_->CheckRecord();
  HideCellHint();
}

void TwwCustomDBGrid::UpdateFooterIfChanged() { notices_->CheckFooter(); }

void TwwCustomDBGrid::DoColEnter() {
  OnColEnter(this);
  DoCellChanged();
}

void TwwCustomDBGrid::DoRowChanged() {
  OnRowChanged(this);
  DoCellChanged();
}

void TwwCustomDBGrid::DoCellChanged() {
  if (!notices_->HoldCells && !Is(csDestroying)) OnCellChanged(this);
}

void TwwCustomDBGrid::DoTopRowChanged() {
  if (!group_field_.empty()) Invalidate();
  ++notices_->TopRowsTold;
  OnTopRowChanged(this);
}
