// Several records chosen at once, with dgMultiSelect.
#include <algorithm>

#include "controls/grid/data_grid.h"
#include "platform/core/text.h"

namespace {

bool Before(TDataSet& dataset, const TBookmark& a, const TBookmark& b) { return dataset.CompareBookmarks(a, b) == -1; }

}  // namespace

// --- The list ----------------------------------------------------------------------------------------------

// A new record may get the place of a deleted one, and would be selected with it.
void TwwDBGrid::ForgetLostRecords() {
  if (selection_.empty()) checked_records_ = -1;
  TDataSet* dataset = DataLink()->Active() ? DataLink()->DataSet() : nullptr;
  if (!dataset || dataset != selection_of_.Get()) {
    selection_.clear();
    anchor_.clear();
    selection_of_ = dataset;
  } else if (dataset->State() == dsBrowse) {
    std::erase_if(selection_, [&](const TBookmark& one) { return !dataset->BookmarkValid(one); });
    if (!anchor_.empty() && !dataset->BookmarkValid(anchor_)) anchor_.clear();
  }
}

// Asking for each record takes long, and most changes only go to another one. Records that come or go show in their
// number; another order or master record takes the first one away with the others.
void TwwDBGrid::CheckSelection() {
  TDataSet* dataset = DataLink()->Active() ? DataLink()->DataSet() : nullptr;
  if (!dataset || dataset != selection_of_.Get() || selection_.empty()) return ForgetLostRecords();
  order_known_ = false;
  if (dataset->State() != dsBrowse) return;
  const int records = dataset->RecordCount();
  if (records == checked_records_ && dataset->BookmarkValid(selection_[0])) return;
  ForgetLostRecords();
  checked_records_ = records;
}

const std::vector<TBookmark>& TwwDBGrid::SelectedBookmarks() {
  ForgetLostRecords();
  return selection_;
}

void TwwDBGrid::SortSelectedList() {
  ForgetLostRecords();
  std::stable_sort(selection_.begin(), selection_.end(),
                   [&](const TBookmark& a, const TBookmark& b) { return Before(*DataLink()->DataSet(), a, b); });
}

// To find one record among thousands.
const std::vector<TBookmark>& TwwDBGrid::OrderedSelection() {
  const auto before = [&](const TBookmark& a, const TBookmark& b) { return Before(*DataLink()->DataSet(), a, b); };
  if (ordered_.size() != selection_.size()) ordered_ = selection_, order_known_ = false;
  if (!std::exchange(order_known_, true) && !std::ranges::is_sorted(ordered_, before))
    std::stable_sort(ordered_.begin(), ordered_.end(), before);
  return ordered_;
}

const TBookmark* TwwDBGrid::FindSelectedBookmark() {
  if (!DataLink()->Active()) return nullptr;
  TDataSet& dataset = *DataLink()->DataSet();
  const TBookmark current = dataset.Bookmark();
  if (current.empty()) return nullptr;
  const std::vector<TBookmark>& all = OrderedSelection();
  const auto found = std::ranges::partition_point(all, [&](auto& one) { return Before(dataset, one, current); });
  return found != all.end() && SameRecord(dataset, *found, current) ? &*found : nullptr;
}

bool TwwDBGrid::IsCurrentRecordSelected() {
  return DataLink()->Active() && DataLink()->DataSet()->State() == dsBrowse && FindSelectedBookmark();
}

void TwwDBGrid::CacheRowSelection() {
  selected_rows_.assign(static_cast<std::size_t>(DataLink()->RecordCount()), false);
  for (std::size_t record = 0; record < selected_rows_.size() && !selection_.empty(); ++record) {
    const TActiveRow reading(*DataLink(), static_cast<int>(record));
    selected_rows_[record] = IsCurrentRecordSelected();
  }
}

bool TwwDBGrid::IsSelectedRow(int data_row) {
  if (!GetDrawCanvas()) CacheRowSelection();  // a frame has just done so
  const auto record = static_cast<std::size_t>(data_row + RecordOffset());
  return data_row >= 0 && record < selected_rows_.size() && selected_rows_[record];
}

bool TwwDBGrid::IsSelectedRecord() {
  return GetDrawCanvas() ? IsSelectedRow(DataLink()->ActiveRecord() - RecordOffset()) : IsCurrentRecordSelected();
}

// --- Choosing ----------------------------------------------------------------------------------------------

bool TwwDBGrid::MaySelect(bool selecting) {
  const TUndisturbed still(this, Rearrangements());
  bool accept = true;
  OnMultiSelectRecord(this, selecting, accept);
  return accept && still;
}

void TwwDBGrid::SelectRecord() {
  if (!DataLink()->Active()) return;
  const TUndisturbed still(this, Rearrangements());
  DataLink()->DataSet()->CheckBrowseMode();
  if (!still) return;
  const TBookmark current = DataLink()->DataSet()->Bookmark();
  if (!anchor_.empty()) anchor_ = current;
  if (current.empty() || IsCurrentRecordSelected() || !MaySelect(true)) return;
  if (std::ranges::find(selection_, current) != selection_.end()) return;  // the handler has
  selection_.push_back(current);
  const auto before = [&](auto& one) { return Before(*DataLink()->DataSet(), one, current); };
  ordered_.insert(std::ranges::partition_point(ordered_, before), current);
  InvalidateCurrentRow();
}

void TwwDBGrid::UnselectRecord() {
  if (!IsCurrentRecordSelected()) return;
  const TBusy busy(this);
  const TBookmark entry = *FindSelectedBookmark();
  if (!MaySelect(false)) return;
  std::erase(selection_, entry);
  std::erase(ordered_, entry);
  InvalidateCurrentRow();
}

void TwwDBGrid::UnselectAll() {
  const TBusy busy(this);
  bool accept = true;
  OnMultiSelectAllRecords(this, false, accept);
  if (!accept) return;
  selection_.clear();
  Invalidate();
}

void TwwDBGrid::UnselectRecordRange(TBookmark from, TBookmark to) {
  if (!DataLink()->Active() || from.empty() || to.empty()) return;
  const TUndisturbed still(this, Rearrangements());
  TDataSet& dataset = *DataLink()->DataSet();
  std::vector<TBookmark> gone;
  for (const TBookmark& entry : std::vector(selection_)) {
    if (Before(dataset, to, entry) || Before(dataset, entry, from)) continue;
    if (MaySelect(false)) gone.push_back(entry);
    if (!still) break;
  }
  std::ranges::sort(gone);
  std::erase_if(selection_, [&](const TBookmark& one) { return std::ranges::binary_search(gone, one); });
  ordered_.clear();
  Invalidate();
}

void TwwDBGrid::SelectRecordRange(TBookmark from, TBookmark to) {
  if (!DataLink()->Active() || from.empty() || to.empty()) return;
  const TUndisturbed still(this, Rearrangements());
  TDataSet& dataset = *DataLink()->DataSet();
  const TControlsDisabled quiet(dataset);
  const int data_row = GetDataRow();
  const bool forward = Before(dataset, from, to);
  const TBookmark first = forward ? from : to, last = forward ? to : from;
  UnselectRecordRange(first, last);
  if (!still) return;
  std::vector<TBookmark> kept = selection_;  // among them those that a handler would not let go
  std::ranges::sort(kept);
  for (dataset.GotoBookmark(first); still; dataset.Next()) {
    const TBookmark current = dataset.Bookmark();
    if (dataset.Eof() || Before(dataset, last, current)) break;
    if (!std::ranges::binary_search(kept, current) && MaySelect(true)) selection_.push_back(current);
    if (!still || !SameRecord(dataset, dataset.Bookmark(), current)) return;  // the handler has gone elsewhere
    if (!Before(dataset, current, last)) break;
  }
  if (still) dataset.GotoBookmark(from);
  if (still) ShowOnDataRow(data_row);
}

// --- What the user does ------------------------------------------------------------------------------------

void TwwDBGrid::ToggleSelection() { IsSelectedRecord() ? UnselectRecord() : SelectRecord(); }

void TwwDBGrid::SelectByClick(int data_col, TMouseButton button, TShiftState shift) {
  if (!Options().Has(dgMultiSelect) || IsSelectedCheckBoxColumn(data_col)) return;
  const TUndisturbed still(this, Rearrangements());
  const TBookmark anchor = anchor_;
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
  anchor_ = DataLink()->DataSet()->Bookmark();
  if (shift.Has(ssShift) && !anchor.empty() && DataLink()->DataSet()->BookmarkValid(anchor))
    SelectRecordRange(anchor_, anchor);
}

bool TwwCustomDBGrid::IsSelectedCheckBoxColumn(int data_col) const {
  const TField* field = Fields(data_col);
  std::string checked, unchecked;
  return field && field->Calculated() && SameText(field->FieldName(), "selected") &&
         GetCheckBoxValues(data_col, checked, unchecked);
}
