#include <algorithm>
#include <utility>

#include "db/cursor/data_cursor.h"
#include "db/expression/expression_preparation.h"
#include "db/expression/expression_types.h"
#include "platform/core/text.h"

// What a filtered cursor shows is a set of record numbers, one bit each: the live records, of them those in the range,
// of these the ones that each filter lets pass. Moves only look at the bits, and a change of one record changes one bit
// in each set.

namespace {

constexpr std::size_t MaxFilters = 64;
constexpr const char* FilterContext = "filter expression";

struct TRefiltering {
  explicit TRefiltering(bool& f) : flag(f) { flag = true; }
  ~TRefiltering() { flag = false; }
  bool& flag;
};

// A comparison that stands alone, perhaps under NOTs, gets its column on the left, where an index can serve it.
void NormalizeFilter(TExpToken& tree) {
  TExpToken* node = &tree;
  while (node->Kind == etUnary) node = node->Left.get();
  if (node->Kind == etBinary && IsComparison(node->Operator) && !ContainsColumn(node->Left.get()) &&
      ContainsColumn(node->Right.get()))
    SwapOperands(*node);
}

// Column IS NULL: whoever asks no more does not want a long BLOB to be read.
bool IsTestedForNull(const TExpToken& column) {
  const TExpToken* test = column.Parent;
  return test && test->Kind == etBinary && (test->Operator == opEqual || test->Operator == opNotEqual) &&
         test->Right->Kind == etConstant && test->Right->IsNull;
}

}  // namespace

// --- Expressions over the table ------------------------------------------------------------------------------------

TExpressionContext TDataCursor::ExpressionContext() {
  return {.ColumnValue = [this](const TExpToken& column, const void* record,
                                std::pmr::memory_resource& memory) { return GetColumnValue(column, record, memory); },
          .Table = this,
          .LanguageID = language_id_,
          .SortID = sort_id_};
}

bool TDataCursor::ResolveColumn(TExpToken& column) {
  const TFieldDesc* field = FindTableFieldDesc(column.ColumnName);
  for (const TFieldDesc& shown : fields_)  // a query may have given it another name
    if (!field && !shown.Computed && SameText(shown.Name, column.ColumnName)) field = GetOriginFieldDesc(shown.Name);
  if (!field) return false;
  column.FieldNo = static_cast<std::uint16_t>(field->Position);
  column.DataType = field->Type;
  column.SubType = field->SubType;
  column.DataSize = field->DataSize;
  column.Scale = field->Decimals;
  column.TableName.clear();
  return true;
}

TExpValue TDataCursor::GetColumnValue(const TExpToken& column, const void* record, std::pmr::memory_resource& memory) {
  const TFieldDesc& field = GetTableFieldDesc(column.FieldNo);
  const auto* const image = static_cast<const std::uint8_t*>(record);
  const std::uint8_t* at = image + field.Offset;
  if (!field.IsAutoInc() && *at++ == 0) return NullExpValue(field.Type, field.SubType, field.Decimals);
  if (field.IsBlob()) {
    TExpValue value{.Type = field.Type, .SubType = field.SubType};
    if (!IsTestedForNull(column)) value.Text = ReadBlobContents(field, image, memory);
    return value;
  }
  return LoadExpValue(field.Type, field.SubType, field.Decimals, at, field.DataSize);
}

TExpTokenPtr TDataCursor::PrepareFilter(std::string_view text, const TRecordFilterOptions& options) {
  parser_.ErrorCode = ENGINE_INVALIDFILTER;
  parser_.TableName = table_name_;
  parser_.Context = FilterContext;
  parser_.SetText(text);
  parser_.NextToken();
  const TExpTokenPtr tree = parser_.ParseExpression(pfExtendedPredicates);
  parser_.ClearText();

  TExpressionCheck check;
  check.ErrorCode = ENGINE_INVALIDFILTER;
  check.TableName = table_name_;
  check.Context = FilterContext;
  check.ResolveColumn = [this](TExpToken& column) { return ResolveColumn(column); };
  check.WrapBooleans = check.ResolveStrings = true;
  CheckExpressionTypes(*tree, check);
  if (tree->DataType != eftBoolean)
    Raise(ENGINE_INVALIDFILTER, {}, {}, "filter expression must be a boolean expression");
  NormalizeFilter(*tree);
  return PrepareExpression(*tree, ExpressionContext(),
                           {.NoPartialCompare = options.NoPartialCompare, .CaseInsensitive = options.CaseInsensitive});
}

// --- The list of filters -------------------------------------------------------------------------------------------

TFilter& TDataCursor::AddFilter(std::string_view text, const TRecordFilterOptions& options) {
  if (filters_.size() >= MaxFilters) Raise(ENGINE_INTERNALLIMIT);
  return AddFilter(text.empty() ? nullptr : PrepareFilter(text, options), options);
}

TFilter& TDataCursor::AddFilter(TExpTokenPtr prepared_tree, const TRecordFilterOptions& options) {
  if (filters_.size() >= MaxFilters) Raise(ENGINE_INTERNALLIMIT);
  if (!prepared_tree) Raise(ENGINE_INVALIDFILTER, {}, {}, "filter expression is invalid");
  return InsertFilter(std::make_unique<TFilter>(*this, std::move(prepared_tree), options));
}

TFilter& TDataCursor::AddFilter(TFilterCallback callback, const TRecordFilterOptions& options) {
  if (filters_.size() >= MaxFilters) Raise(ENGINE_INTERNALLIMIT);
  if (!callback) Raise(ENGINE_INVALIDFILTER, {}, {}, "filter expression is invalid");
  return InsertFilter(std::make_unique<TFilter>(*this, std::move(callback), options));
}

TFilter& TDataCursor::InsertFilter(std::unique_ptr<TFilter> filter) {
  const auto at_end = [](const std::unique_ptr<TFilter>& other) { return other->options_.AtEnd; };
  const auto place = filter->options_.AtEnd ? filters_.end() : std::find_if(filters_.begin(), filters_.end(), at_end);
  return **filters_.insert(place, std::move(filter));
}

std::size_t TDataCursor::FindFilter(const TFilter* filter) const {
  const auto is_it = [&](const std::unique_ptr<TFilter>& other) { return other.get() == filter; };
  const auto found = std::find_if(filters_.begin(), filters_.end(), is_it);
  if (found == filters_.end()) Raise(ENGINE_NOSUCHFILTER);
  return static_cast<std::size_t>(found - filters_.begin());
}

// Filters at the end have only asked about what this one let pass.
void TDataCursor::FilterChangedAt(std::size_t place) {
  for (; place < filters_.size(); ++place)
    if (filters_[place]->options_.AtEnd) filters_[place]->built_ = false;
}

// A filter goes before anything is read: its routine may be what keeps the cursor from reading.
void TDataCursor::DropFilter(TFilter* filter) {
  if (filter) {
    const std::size_t place = FindFilter(filter);
    const bool was_active = filter->active_;
    filters_.erase(filters_.begin() + static_cast<std::ptrdiff_t>(place));
    if (was_active) FilterChangedAt(place);
  } else {
    filters_.clear();
  }
  ShowFiltered();
}

void TDataCursor::DeactivateFilter(TFilter* filter) {
  if (filter) {
    const std::size_t place = FindFilter(filter);
    if (std::exchange(filter->active_, false)) FilterChangedAt(place + 1);
  } else {
    for (const auto& each : filters_) each->active_ = false;
  }
  ShowFiltered();
}

// One that cannot be computed stays inactive.
void TDataCursor::ActivateFilter(TFilter* filter) {
  const TReading reading(*this);
  if (filter) FindFilter(filter);
  std::vector<TFilter*> activated;
  for (const auto& each : filters_) {
    if (filter && each.get() != filter) continue;
    if (!std::exchange(each->active_, true)) activated.push_back(each.get());
    each->built_ = false;
  }
  try {
    ShowFiltered();
  } catch (...) {
    for (TFilter* each : activated) each->active_ = false;
    UpdateFilterState();
    throw;
  }
}

void TDataCursor::ReplaceFilterExpression(TFilter& filter, TExpTokenPtr prepared_tree) {
  if (!prepared_tree) return;
  const std::size_t place = FindFilter(&filter);
  if (!filter.active_ || filter.IsCallback()) Raise(ENGINE_NOSUCHFILTER);
  filter.SetExpression(std::move(prepared_tree));
  filter.built_ = false;
  FilterChangedAt(place + 1);
  ShowFiltered();
}

// What fails leaves the old sets, which are made anew at the next read.
void TDataCursor::ShowFiltered() {
  UpdateFilterState();
  try {
    const TReading reading(*this);
    Attempt([&] {
      BuildFilters();
      CombineFilters();
    });
    Resync();
  } catch (...) {
    seen_changes_ = 0;
    throw;
  }
}

// --- The sets ------------------------------------------------------------------------------------------------------

void TDataCursor::UpdateFilterState() {
  const auto active = [](const std::unique_ptr<TFilter>& filter) { return filter->active_; };
  filtered_ = InRecordOrder() || std::any_of(filters_.begin(), filters_.end(), active);
  if (filtered_) return;
  for (TRecordsBitmap* set : {&visible_, &in_range_, &live_}) set->SetSize(0);
}

void TDataCursor::RefilterAll() {
  if (refiltering_) return;
  for (const auto& filter : filters_) filter->built_ = false;
  BuildFilters();
}

void TDataCursor::BuildFilters() {
  if (refiltering_ || !filtered_) return;
  UpdateRangeBounds();
  const TRefiltering refiltering(refiltering_);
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

void TDataCursor::CombineFilters() {
  if (refiltering_ || !filtered_) return;
  visible_.Assign(live_);
  if (range_active_) visible_.AndWith(in_range_);
  for (const auto& filter : filters_)
    if (filter->active_) visible_.AndWith(*filter->bitmap_);
  filtered_count_ = visible_.CountBits();
  ++visible_version_;
}

void TDataCursor::FindLiveRecords() {
  const std::uint32_t changes = table_->GetChangeCount();
  if (shared_->LiveChanges == changes && shared_->Live.Size() == GetPhysicalRecordCount() && writings_ == 0) {
    live_.Assign(shared_->Live);
    return;
  }
  TRecordsBitmap live;
  live.SetSize(GetPhysicalRecordCount());
  if (GetTableRecordCount() < live.Size()) {
    const TOtherIndex selected(*this, DeletedIndex);
    std::array<std::uint8_t, KeyBufferSize> low{record::Deleted}, high{record::Deleted};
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

void TDataCursor::FindRecordsInRange() {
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

void TDataCursor::FilterRecordChanged(int record_no, const std::uint8_t* record) {
  if (!filtered_ || refiltering_) return;
  const TRefiltering refiltering(refiltering_);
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
    std::array<std::uint8_t, KeyBufferSize> key;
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

void TDataCursor::FilterRecordDeleted(int record_no) {
  if (!filtered_ || refiltering_) return;
  for (const auto& filter : filters_) filter->bitmap_->ClearBit(record_no);
  in_range_.ClearBit(record_no);
  live_.ClearBit(record_no);
  filtered_count_ -= visible_.GetBit(record_no);
  visible_.ClearBit(record_no);
  ++visible_version_;
}
