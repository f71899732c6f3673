#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "platform/core/meanwhile.h"

// A filtered cursor shows a set of records, one bit for each record number: those that are not deleted, lie in the
// range and pass each active filter. Moves only look at the bits, and a change of one record changes one bit in each
// set.

// --- The list of filters ---------------------------------------------------------------------------------------------

TLocalFilter& TLocalCursor::AddFilter(TExpTokenPtr prepared_tree, const TRecordFilterOptions& options) {
  CheckFilterLimit();
  if (!prepared_tree) Raise(ENGINE_INVALIDFILTER, {}, {}, "filter expression is invalid");
  return InsertFilter(std::make_unique<TLocalFilter>(*this, std::move(prepared_tree), options));
}

TLocalFilter& TLocalCursor::AddFilter(TFilterCallback callback, const TRecordFilterOptions& options) {
  CheckFilterLimit();
  if (!callback) Raise(ENGINE_INVALIDFILTER, {}, {}, "filter expression is invalid");
  return InsertFilter(std::make_unique<TLocalFilter>(*this, std::move(callback), options));
}

TLocalFilter& TLocalCursor::InsertFilter(std::unique_ptr<TLocalFilter> filter) {
  const auto at_end = [](const std::unique_ptr<TLocalFilter>& other) { return other->options_.AtEnd; };
  const auto place = filter->options_.AtEnd ? filters_.end() : std::find_if(filters_.begin(), filters_.end(), at_end);
  return **filters_.insert(place, std::move(filter));
}

std::size_t TLocalCursor::FindFilter(const TFilter* filter) const {
  const auto is_it = [&](const std::unique_ptr<TLocalFilter>& other) { return other.get() == filter; };
  const auto found = std::find_if(filters_.begin(), filters_.end(), is_it);
  if (found == filters_.end()) Raise(ENGINE_NOSUCHFILTER);
  return static_cast<std::size_t>(found - filters_.begin());
}

// A filter at `place` has changed or gone. Those with AtEnd behind it are to be built anew, because they have only
// tested the records that it let pass.
void TLocalCursor::FilterChangedAt(std::size_t place) {
  for (; place < filters_.size(); ++place)
    if (filters_[place]->options_.AtEnd) filters_[place]->built_ = false;
}

// The filter goes before anything is read, because its routine may be what makes each read fail.
void TLocalCursor::DropFilter(TFilter* filter) {
  if (filter) {
    const std::size_t place = FindFilter(filter);
    const bool was_active = filter->IsActive();
    filters_.erase(filters_.begin() + static_cast<std::ptrdiff_t>(place));
    if (was_active) FilterChangedAt(place);
  } else {
    filters_.clear();
  }
  ShowFiltered();
}

void TLocalCursor::DeactivateFilter(TFilter* filter) {
  if (filter) {
    const std::size_t place = FindFilter(filter);
    if (std::exchange(filters_[place]->active_, false)) FilterChangedAt(place + 1);
  } else {
    for (const auto& each : filters_) each->active_ = false;
  }
  ShowFiltered();
}

// A filter that cannot be computed stays inactive.
void TLocalCursor::ActivateFilter(TFilter* filter) {
  const TReading reading(*this);
  if (filter) FindFilter(filter);
  std::vector<TLocalFilter*> activated;
  for (const auto& each : filters_) {
    if (filter && each.get() != filter) continue;
    if (!std::exchange(each->active_, true)) activated.push_back(each.get());
    each->built_ = false;
  }
  try {
    ShowFiltered();
  } catch (...) {
    for (TLocalFilter* each : activated) each->active_ = false;
    UpdateFilterState();
    throw;
  }
}

void TLocalCursor::ReplaceFilterExpression(TFilter& given, TExpTokenPtr prepared_tree) {
  if (!prepared_tree) return;
  const std::size_t place = FindFilter(&given);
  TLocalFilter& filter = *filters_[place];
  if (!filter.active_ || filter.IsCallback()) Raise(ENGINE_NOSUCHFILTER);
  filter.SetExpression(std::move(prepared_tree));
  filter.built_ = false;
  FilterChangedAt(place + 1);
  ShowFiltered();
}

// Shows what the filters let pass now. After a failure the old sets stay until the next read makes them anew.
void TLocalCursor::ShowFiltered() {
  UpdateFilterState();
  try {
    const TReading reading(*this);
    Attempt([&] {
      BuildFilters();
      CombineFilters();
    });
    Resync();
  } catch (...) {
    LookAnewAtNextRead();
    throw;
  }
}

// --- The sets ------------------------------------------------------------------------------------------------------

void TLocalCursor::UpdateFilterState() {
  const auto active = [](const std::unique_ptr<TLocalFilter>& filter) { return filter->active_; };
  filtered_ = InRecordOrder() || std::any_of(filters_.begin(), filters_.end(), active);
  if (filtered_) return;
  for (TRecordsBitmap* set : {&visible_, &in_range_, &live_}) set->SetSize(0);
}

void TLocalCursor::RefilterAll() {
  if (refiltering_) return;
  for (const auto& filter : filters_) filter->built_ = false;
  BuildFilters();
}

void TLocalCursor::BuildFilters() {
  if (refiltering_ || !filtered_) return;
  UpdateRangeBounds();
  const TMeanwhile<bool> refiltering(refiltering_, true);
  FindLiveRecords();
  FindRecordsInRange();
  for (const auto& filter : filters_) {
    if (!filter->active_ || filter->built_) continue;
    TPooledBitmap candidates = NewRecordsBitmap();
    candidates->Assign(live_);
    if (range_active_) candidates->AndWith(in_range_);
    for (const auto& before : filters_) {
      if (before == filter || !filter->options_.AtEnd) break;
      if (before->active_) candidates->AndWith(*before->bitmap_);
    }
    filter->BuildBitmap(std::move(candidates));
  }
}

void TLocalCursor::CombineFilters() {
  if (refiltering_ || !filtered_) return;
  visible_.Assign(live_);
  if (range_active_) visible_.AndWith(in_range_);
  for (const auto& filter : filters_)
    if (filter->active_) visible_.AndWith(*filter->bitmap_);
  filtered_count_ = visible_.CountBits();
  ++visible_version_;
}

// The records that are not deleted. Each cursor on the table would find the same ones, so the first leaves them to the
// others until the table changes.
void TLocalCursor::FindLiveRecords() {
  const std::uint32_t changes = table_->GetChangeCount();
  if (shared_->LiveChanges == changes && shared_->Live.Size() == GetPhysicalRecordCount() && writings_ == 0) {
    live_.Assign(shared_->Live);
    return;
  }
  TRecordsBitmap live;
  live.SetSize(GetPhysicalRecordCount());
  if (GetTableRecordCount() < live.Size()) {
    const TOtherIndex selected(*this, DeletedIndex);
    TKeyBuffer low{record::Deleted}, high{record::Deleted};
    FillKeyLow(low.data(), 1);
    FillKeyHigh(high.data(), 1);
    ScanKeyRange(low.data(), high.data(), live);
  }
  live.Invert();
  live_ = std::move(live);
  if (writings_ > 0 || changes != table_->GetChangeCount()) return;
  shared_->Live.Assign(live_);
  shared_->LiveChanges = changes;
}

void TLocalCursor::FindRecordsInRange() {
  TRecordsBitmap in_range;
  if (range_active_) {
    in_range.SetSize(live_.Size());
    in_range.SetAll();
    TKeyPlaces places(index_no_, key_->Desc.KeySize, GetTableRecordCount());
    if (range_first_ > 0) places.Add({range_first_ - 1, range_last_});
    KeepRecordsAt(places, in_range);
  }
  in_range_ = std::move(in_range);
}

// Puts one record right in each set, and the number of visible ones with it.
void TLocalCursor::FilterRecordChanged(int record_no, const std::uint8_t* record) {
  if (!filtered_ || refiltering_) return;
  const TMeanwhile<bool> refiltering(refiltering_, true);
  const int size = std::max(GetPhysicalRecordCount(), record_no);
  const auto set = [&](TRecordsBitmap& bitmap, bool on) {
    bitmap.SetSize(size);
    if (on)
      bitmap.SetBit(record_no);
    else
      bitmap.ClearBit(record_no);
  };
  bool shown = true;
  if (range_active_) {
    TKeyBuffer key;
    BuildKey(record, key.data());
    const int key_size = key_->Desc.KeySize;
    shown = CompareKeys(key.data(), range_start_.data(), key_size) >= 0 &&
            CompareKeys(key.data(), range_end_.data(), key_size) <= 0;
    set(in_range_, shown);
  }
  const bool in_range = shown;
  for (const auto& filter : filters_) {
    if (!filter->active_) continue;
    const bool ask = filter->options_.AtEnd ? shown : in_range;
    const bool passes = ask && filter->TestRecord(record, record_no);
    set(*filter->bitmap_, passes);
    shown = shown && passes;
  }
  set(live_, true);
  filtered_count_ += shown - visible_.GetBit(record_no);
  set(visible_, shown);
  ++visible_version_;
}

void TLocalCursor::FilterRecordDeleted(int record_no) {
  if (!filtered_ || refiltering_) return;
  for (const auto& filter : filters_) filter->bitmap_->ClearBit(record_no);
  in_range_.ClearBit(record_no);
  live_.ClearBit(record_no);
  filtered_count_ -= visible_.GetBit(record_no);
  visible_.ClearBit(record_no);
  ++visible_version_;
}
