/*
 * Keeps the selection twice, once as it was made and once in the dataset's order, so that finding
 * the active record is a binary search. Adding and removing change both lists; a change of the
 * data only marks the order as doubtful, and the next search puts it right. The dataset compares
 * the bookmarks, so it must be open whenever there is something to compare. For painting, NoteRows
 * looks up the buffered rows once and IsRowSelected answers from that snapshot.
 */
#include "controls/grid/selected_records.h"

#include <algorithm>

bool IsSameRecord(TDataSet& dataset, const TBookmark& a, const TBookmark& b) {
  const int order = dataset.CompareBookmarks(a, b);
  // A pair that compares as 2 is the same record too, and IsBefore puts neither of them first.
  return order == 0 || order == 2;
}

bool IsBefore(TDataSet& dataset, const TBookmark& a, const TBookmark& b) {
  return dataset.CompareBookmarks(a, b) == -1;
}

// --- The list ----------------------------------------------------------------------------------------------

void TwwSelectedRecords::Add(const TBookmark& record) {
  const auto before = [&](const TBookmark& one) { return IsBefore(*DataSet(), one, record); };
  // Duplicates are not looked for: a record added twice is kept twice, so ask FindActive first.
  ordered_.insert(sorted_ ? std::ranges::partition_point(ordered_, before) : ordered_.end(), record);
  all_.push_back(record);
}

void TwwSelectedRecords::Remove(std::vector<TBookmark> records) {
  std::ranges::sort(records);
  // Erasing keeps the order of the rest, so sorted_ stays as it is.
  for (auto* list : {&all_, &ordered_})
    std::erase_if(*list, [&](const TBookmark& one) { return std::ranges::binary_search(records, one); });
}

void TwwSelectedRecords::Clear() {
  all_.clear();
  ordered_.clear();
}

const std::vector<TBookmark>& TwwSelectedRecords::Ordered() {
  const auto before = [&](const TBookmark& a, const TBookmark& b) { return IsBefore(*DataSet(), a, b); };
  // A list that is still in order costs one pass and no sort.
  if (!std::exchange(sorted_, true) && !std::ranges::is_sorted(ordered_, before))
    std::stable_sort(ordered_.begin(), ordered_.end(), before);
  return ordered_;
}

void TwwSelectedRecords::Sort() {
  ForgetLost();
  if (!all_.empty()) all_ = Ordered();
}

const TBookmark* TwwSelectedRecords::FindActive() {
  TDataSet* dataset = DataSet();
  const TBookmark active = dataset ? dataset->Bookmark() : TBookmark();
  if (active.empty()) return nullptr;
  const std::vector<TBookmark>& all = Ordered();
  const auto found = std::ranges::partition_point(all, [&](auto& one) { return IsBefore(*dataset, one, active); });
  // The pointer leads into ordered_, so it holds only until the selection changes or is sorted
  // again.
  return found != all.end() && IsSameRecord(*dataset, *found, active) ? &*found : nullptr;
}

// --- Records that are gone ---------------------------------------------------------------------------------

// A new record may get the place of a deleted one, and would be selected with it.
void TwwSelectedRecords::ForgetLost() {
  TDataSet* dataset = DataSet();
  // No count matches -1, so the next DataChanged with a selection asks for every record.
  if (all_.empty()) records_ = -1;
  if (!dataset || dataset != of_.Get()) {
    Clear();
    Anchor.clear();
    of_ = dataset;
  } else if (dataset->State() == dsBrowse) {
    std::vector<TBookmark> lost;
    std::ranges::copy_if(all_, std::back_inserter(lost), [&](auto& one) { return !dataset->BookmarkValid(one); });
    if (!lost.empty()) Remove(std::move(lost));
    if (!Anchor.empty() && !dataset->BookmarkValid(Anchor)) Anchor.clear();
  }
}

// Asking for each record takes long, and most changes only go to another one. Records that come or go show in their
// number; another order or master record takes the first one away with the others.
void TwwSelectedRecords::DataChanged() {
  TDataSet* dataset = DataSet();
  if (!dataset || dataset != of_.Get() || all_.empty()) return ForgetLost();
  sorted_ = false;
  if (dataset->State() != dsBrowse) return;
  const int records = dataset->RecordCount();
  if (records == records_ && dataset->BookmarkValid(all_[0])) return;
  ForgetLost();
  records_ = records;
}

// --- Rows --------------------------------------------------------------------------------------------------

void TwwSelectedRecords::NoteRows() {
  rows_.assign(static_cast<std::size_t>(link_.RecordCount()), false);
  // With nothing selected the rows stay false and none is made active.
  for (std::size_t record = 0; record < rows_.size() && !all_.empty(); ++record) {
    const TActiveRow reading(link_, static_cast<int>(record));
    rows_[record] = link_.DataSet()->State() == dsBrowse && FindActive();
  }
}

bool TwwSelectedRecords::IsRowSelected(int record) const {
  return record >= 0 && record < static_cast<int>(rows_.size()) && rows_[static_cast<std::size_t>(record)];
}
