// Several records chosen at once, with dgMultiSelect.
#include "controls/grid/data_grid.h"
#include "platform/core/text.h"

// --- What is selected --------------------------------------------------------------------------------------

const std::vector<TBookmark>& TwwDBGrid::SelectedBookmarks() {
  // Bookmarks of records that are gone are dropped before the list is handed out. The caller gets
  // a reference to the grid's own list, which changes with the selection.
  selection_.ForgetLost();
  return selection_.All();
}

// A record being edited or inserted does not count as selected, so UnselectRecord leaves it alone.
bool TwwDBGrid::IsCurrentRecordSelected() {
  return DataLink()->Active() && DataLink()->DataSet()->State() == dsBrowse && selection_.FindActive();
}

bool TwwDBGrid::IsSelectedRow(int data_row) {
  // Outside a frame the rows may have changed since they were last looked up, so this is done anew
  // for each call.
  if (!GetDrawCanvas()) CacheRowSelection();  // a frame has just done so
  return data_row >= 0 && selection_.IsRowSelected(data_row + RecordOffset());
}

// While a frame is drawn, the active record is the one of the row being painted, and the answer
// comes from the rows looked up for that frame. The offset taken off here is added again by
// IsSelectedRow.
bool TwwDBGrid::IsSelectedRecord() {
  return GetDrawCanvas() ? IsSelectedRow(DataLink()->ActiveRecord() - RecordOffset()) : IsCurrentRecordSelected();
}

// --- Choosing ----------------------------------------------------------------------------------------------

bool TwwDBGrid::MaySelect(bool selecting) {
  const TUndisturbed still(this, Rearrangements());
  // Without a handler the answer stays yes. If the handler has rearranged the grid, the answer is
  // no even if it accepted, as the record asked about may no longer be the active one.
  bool accept = true;
  OnMultiSelectRecord(this, selecting, accept);
  return accept && still;
}

void TwwDBGrid::SelectRecord() {
  if (!DataLink()->Active()) return;
  const TUndisturbed still(this, Rearrangements());
  // Posts a record that is being edited. That can run handlers, so the state is checked again
  // before the bookmark is read.
  DataLink()->DataSet()->CheckBrowseMode();
  if (!still) return;
  const TBookmark current = DataLink()->DataSet()->Bookmark();
  // The anchor follows only if a click has set one before; selecting from code does not begin a
  // range.
  if (!selection_.Anchor.empty()) selection_.Anchor = current;
  if (current.empty() || IsCurrentRecordSelected() || !MaySelect(true)) return;
  if (std::ranges::find(selection_.All(), current) != selection_.All().end()) return;  // the handler has
  selection_.Add(current);
  InvalidateCurrentRow();
}

void TwwDBGrid::UnselectRecord() {
  if (!IsCurrentRecordSelected()) return;
  const TBusy busy(this);
  // Copied before the handler is asked, since it may change the list that the entry stands in.
  const TBookmark entry = *selection_.FindActive();
  if (!MaySelect(false)) return;
  selection_.Remove({entry});
  InvalidateCurrentRow();
}

void TwwDBGrid::UnselectAll() {
  const TBusy busy(this);
  bool accept = true;
  OnMultiSelectAllRecords(this, false, accept);
  if (!accept) return;
  selection_.Clear();
  Invalidate();
}

// Both ends belong to the range, and from must not come after to: with 5 and 3, each entry lies
// after 3 or before 5 and none is taken out.
void TwwDBGrid::UnselectRecordRange(TBookmark from, TBookmark to) {
  if (!DataLink()->Active() || from.empty() || to.empty()) return;
  const TUndisturbed still(this, Rearrangements());
  TDataSet& dataset = *DataLink()->DataSet();
  std::vector<TBookmark> gone;
  // Goes through a copy, as a handler may select or unselect meanwhile. What may go is gathered
  // and removed at once.
  for (const TBookmark& entry : std::vector(selection_.All())) {
    if (IsBefore(dataset, to, entry) || IsBefore(dataset, entry, from)) continue;
    if (MaySelect(false)) gone.push_back(entry);
    if (!still) break;
  }
  selection_.Remove(std::move(gone));
  Invalidate();
}

void TwwDBGrid::SelectRecordRange(TBookmark from, TBookmark to) {
  if (!DataLink()->Active() || from.empty() || to.empty()) return;
  const TUndisturbed still(this, Rearrangements());
  TDataSet& dataset = *DataLink()->DataSet();
  const TControlsDisabled quiet(dataset);
  const int data_row = GetDataRow();
  // The ends may come in either order. From 7 to 4 the loop runs through 4, 5, 6 and 7, and the
  // dataset then goes back to 7.
  const bool forward = IsBefore(dataset, from, to);
  const TBookmark first = forward ? from : to, last = forward ? to : from;
  UnselectRecordRange(first, last);
  if (!still) return;
  std::vector<TBookmark> kept = selection_.All();  // among them those that a handler would not let go
  // Sorted by value for the binary search below, which has nothing to do with the order of the
  // records.
  std::ranges::sort(kept);
  selection_.ExpectMany();
  for (dataset.GotoBookmark(first); still; dataset.Next()) {
    const TBookmark current = dataset.Bookmark();
    // The second test ends the loop if the last record itself is not met, as when a handler has
    // deleted it.
    if (dataset.Eof() || IsBefore(dataset, last, current)) break;
    if (!std::ranges::binary_search(kept, current) && MaySelect(true)) selection_.Add(current);
    if (!still || !IsSameRecord(dataset, dataset.Bookmark(), current)) return;  // the handler has gone elsewhere
    // Leaves before a step past the last record, which would only read one more.
    if (!IsBefore(dataset, current, last)) break;
  }
  if (still) dataset.GotoBookmark(from);
  // The walk may have shifted the rows, so the record is put back into the row where it stood.
  if (still) ShowOnDataRow(data_row);
}

// --- What the user does ------------------------------------------------------------------------------------

void TwwDBGrid::ToggleSelection() { IsSelectedRecord() ? UnselectRecord() : SelectRecord(); }

void TwwDBGrid::SelectByClick(int data_col, TMouseButton button, TShiftState shift) {
  if (!Options().Has(dgMultiSelect) || IsSelectedCheckBoxColumn(data_col)) return;
  const TUndisturbed still(this, Rearrangements());
  // Kept aside, since selecting the clicked record moves the anchor to it.
  const TBookmark anchor = selection_.Anchor;
  const bool toggles = shift.Has(ssCtrl) || shift.Has(ssShift), alone = MultiSelectOptions().Has(msoAutoUnselect);
  if (!toggles && DataLink()->Editing()) return;  // its row is being written: to mark it would post it
  if (toggles) {
    ToggleSelection();
  } else if (alone && button == mbLeft) {
    UnselectAll();
    if (still) SelectRecord();
  }
  if (!still || !(toggles || alone) || !MultiSelectOptions().Has(msoShiftSelect)) return;
  DataLink()->DataSet()->CheckBrowseMode();
  if (!still) return;
  // The clicked record becomes the anchor for the next click. With Shift, the range to the old
  // anchor is then selected, the clicked record included, even if it was just toggled off.
  selection_.Anchor = DataLink()->DataSet()->Bookmark();
  // The record of the old anchor may have been deleted since, and a range needs both ends.
  if (shift.Has(ssShift) && !anchor.empty() && DataLink()->DataSet()->BookmarkValid(anchor))
    SelectRecordRange(selection_.Anchor, anchor);
}

// Such a column is a calculated field named "selected", in any case, that is shown as a check box.
// SelectByClick leaves clicks on it alone.
bool TwwCustomDBGrid::IsSelectedCheckBoxColumn(int data_col) const {
  const TField* field = Fields(data_col);
  std::string checked, unchecked;
  return field && field->Calculated() && SameText(field->FieldName(), "selected") &&
         GetCheckBoxValues(data_col, checked, unchecked);
}
