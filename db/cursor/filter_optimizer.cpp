#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <utility>

#include "db/cursor/key_places.h"
#include "db/cursor/local_cursor.h"
#include "db/expression/column_condition.h"
#include "db/values/text_helpers.h"

// A condition on one column selects keys that stand side by side in an index on that column. Two searches find the
// first and the last of them, and so their number before any is read. The other way to answer a condition is to read
// the records that are still in question. Both ways must select the same records, so the keys are chosen as an
// evaluation treats NULLs, texts longer than the field and floats that are no numbers.

namespace {

using TStretch = TKeyPlaces::TStretch;

constexpr double LargeShare = 0.9;  // a condition that selects more of the table is not worth an index

bool IsChain(const TExpToken& node, TExpOperator op) { return node.Kind == etBinary && node.Operator == op; }
bool IsNot(const TExpToken& node) { return node.Kind == etUnary && node.Operator == opNot; }

// The operands of a chain of ANDs or ORs as they are written; of any other node itself.
std::vector<const TExpToken*> OperandsOf(const TExpToken& node, TExpOperator op) {
  std::vector<const TExpToken*> operands;
  const TExpToken* at = &node;
  for (; IsChain(*at, op); at = at->Left.get()) operands.push_back(at->Right.get());
  operands.push_back(at);
  std::reverse(operands.begin(), operands.end());
  return operands;
}

// --- Conditions that an index may serve ----------------------------------------------------------------------------

// What a condition compares, and with what.
struct TComparison {
  const TExpToken* Tested = nullptr;
  std::vector<const TExpToken*> Values;
};

TComparison ComparisonOf(const TExpToken& node) {
  switch (node.Kind) {
    case etUnary:
      if (node.Operator == opIsNull || node.Operator == opIsNotNull) return {node.Left.get(), {}};
      return {};
    case etBinary:
      if (!IsComparison(node.Operator)) return {};
      [[fallthrough]];
    case etPartial: return {node.Left.get(), {node.Right.get()}};
    case etPredicate: {
      const TExpOperator op = node.Operator;
      if (op != opIn && op != opNotIn && op != opBetween && op != opNotBetween) return {};
      TComparison comparison{node.Args[0].get(), {}};
      for (std::size_t i = 1; i < node.Args.size(); ++i) comparison.Values.push_back(node.Args[i].get());
      return comparison;
    }
    default: return {};
  }
}

// Whether keys of the column can be compared with the value as an evaluation compares them.
bool FitsKey(const TExpToken& column, const TExpToken& value, std::uint16_t language_id) {
  if (value.Kind != etConstant) return false;
  const TExpValue constant = value.Value();
  if (constant.IsNull) return true;
  if (constant.Type != column.DataType) return false;
  switch (constant.Type) {
    case eftString: return language_id == 0 || static_cast<int>(constant.Text.size()) < column.DataSize;
    case eftBytes: return static_cast<int>(constant.Text.size()) <= column.DataSize;
    case eftFloat:
    case eftTimeStamp: return !std::isnan(constant.Float);
    case eftDate:
    case eftBoolean:
    case eftInt16:
    case eftInt32:
    case eftBCD:
    case eftTime:
    case eftWord:
    case eftInt64: return true;
    default: return false;
  }
}

// The column whose index can serve the condition. Null: no index can.
const TExpToken* IndexableColumn(const TExpToken& node, const TComparison& comparison, const TLocalCursor& cursor) {
  const std::uint16_t language_id = cursor.LanguageID();
  const TExpToken* column = comparison.Tested;
  if (!column) return nullptr;
  if (node.Kind == etPartial && language_id != 0) return nullptr;  // a language may sort texts that begin alike apart
  if (node.CaseInsensitive && IsCaseFunctionOfColumn(column) && (node.Kind == etPartial || IsUpperFunction(column)))
    column = column->Args[0].get();
  if (column->Kind != etColumn || column->DataType == eftBlob) return nullptr;
  const auto fits = [&](const TExpToken* value) { return FitsKey(*column, *value, language_id); };
  return std::all_of(comparison.Values.begin(), comparison.Values.end(), fits) ? column : nullptr;
}

// Only TEXTSEARCH(words IN column) = True can use the full-text index. Other comparisons ask for records without the
// words.
bool IsIndexedTextSearch(const TLocalCursor& cursor, const TExpToken& node) {
  if (!IsChain(node, opEqual) || !IsTextSearchFunction(node.Left.get()) || cursor.LanguageID() != 0) return false;
  const TExpToken &words = *node.Left->Args[0], &column = *node.Left->Args[1];
  return node.Right->Kind == etConstant && node.Right->Value().AsBoolean() && words.Kind == etConstant &&
         column.Kind == etColumn && cursor.IsTextIndexField(column.FieldNo);
}

// --- Keys of the selected index ------------------------------------------------------------------------------------

class TKeySearch {
 public:
  explicit TKeySearch(TLocalCursor& cursor)
      : cursor_(cursor),
        info_(cursor.KeyInfo()),
        field_(info_.Fields.front()),
        descending_(info_.Desc.Descending || field_.Descending),
        total_(cursor.GetTableRecordCount()),
        nulls_(WithPrefix({NullKeyByte(field_.Descending, cursor.LanguageID())}, 1)) {
    ordered_ = descending_ ? TStretch{0, nulls_.From} : TStretch{nulls_.To, total_};
    if (field_.Desc.Type != eftFloat && field_.Desc.Type != eftTimeStamp) return;
    // Floats that are no numbers stand behind infinity. No comparison finds them.
    constexpr double infinity = std::numeric_limits<double>::infinity();
    const TStretch last = WithValue(&infinity, field_.Size);
    (descending_ ? ordered_.From : ordered_.To) = descending_ ? last.From : last.To;
  }

  TKeyPlaces Find(const TExpToken& node, const std::vector<const TExpToken*>& values) const;

 private:
  TStretch WithPrefix(const TKeyBuffer& key, int length) const;
  TStretch WithValue(const void* value, int length) const;
  TStretch EqualTo(const TExpToken& value, int compare_length) const;
  void AddEqual(TKeyPlaces& places, const TExpToken& value, int compare_length = 0) const;
  void AddOrdered(TKeyPlaces& places, TExpOperator op, const TExpToken& value) const;
  void Add(TKeyPlaces& places, TExpOperator op, const TExpToken& value) const {
    op == opEqual ? AddEqual(places, value) : AddOrdered(places, op, value);
  }

  TLocalCursor& cursor_;
  const TKeyInfo& info_;
  const TKeyField& field_;
  const bool descending_;
  const int total_;
  const TStretch nulls_;
  TStretch ordered_;
};

// The keys that begin with the first `length` bytes.
TStretch TKeySearch::WithPrefix(const TKeyBuffer& key, int length) const {
  TKeyBuffer low = key, high = key;
  cursor_.FillKeyLow(low.data(), length);
  cursor_.FillKeyHigh(high.data(), length);
  if (info_.Desc.Descending) std::swap(low, high);
  return {cursor_.CountKeysBefore(low.data(), false), cursor_.CountKeysBefore(high.data(), true)};
}

TStretch TKeySearch::WithValue(const void* value, int length) const {
  TKeyBuffer key{1};
  EncodeFieldKey(field_.Desc, value, key.data(), info_.Desc.CaseInsensitive, field_.Descending, cursor_.LanguageID(),
                 cursor_.SortID());
  return WithPrefix(key, length);
}

// The keys with that value, or with a text that begins with it. An empty stretch stands where the value would belong.
TStretch TKeySearch::EqualTo(const TExpToken& value, int compare_length) const {
  TValueBuffer stored = value.StoredValue();
  if (field_.Desc.Type != eftString) return WithValue(stored.data(), field_.Size);
  const auto size = static_cast<int>(value.Value().Text.size()), room = field_.Desc.DataSize - 1;
  const bool prefix = compare_length > 0 && compare_length <= size;
  if ((prefix ? compare_length : size) <= room)
    return WithValue(stored.data(), prefix ? compare_length + 1 : field_.Size);

  // A text longer than the field belongs right behind the stored text that is its beginning.
  stored[static_cast<std::size_t>(room)] = 0;
  const TStretch beginning = WithValue(stored.data(), field_.Size);
  return descending_ ? TStretch{beginning.From, beginning.From} : TStretch{beginning.To, beginning.To};
}

void TKeySearch::AddEqual(TKeyPlaces& places, const TExpToken& value, int compare_length) const {
  places.Add(value.Value().IsNull ? nulls_ : EqualTo(value, compare_length));
}

// A NULL text is compared as an empty one. Other NULLs are ordered only among themselves.
void TKeySearch::AddOrdered(TKeyPlaces& places, TExpOperator op, const TExpToken& value) const {
  const TExpValue constant = value.Value();
  const bool text = field_.Desc.Type == eftString && constant.IsText();
  if (constant.IsNull && !text) {
    if (CompareExpValues(op, NullExpValue(field_.Desc.Type, field_.Desc.SubType), constant,
                         cursor_.ExpressionContext()))
      places.Add(nulls_);
    return;
  }
  const TStretch equal = EqualTo(value, 0);
  const bool less = op == opLess || op == opLessEqual, or_equal = op == opLessEqual || op == opGreaterEqual;
  places.Add(less != descending_ ? TStretch{ordered_.From, or_equal ? equal.To : equal.From}
                                 : TStretch{or_equal ? equal.From : equal.To, ordered_.To});
  if (text && CompareExpValues(op, {.Type = eftString}, constant, cursor_.ExpressionContext())) places.Add(nulls_);
}

TKeyPlaces TKeySearch::Find(const TExpToken& node, const std::vector<const TExpToken*>& values) const {
  TKeyPlaces places(info_.IndexNo, info_.Desc.KeySize, total_);
  bool others = false;
  switch (node.Operator) {
    case opIsNull:
    case opIsNotNull:
      places.Add(nulls_);
      others = node.Operator == opIsNotNull;
      break;
    case opIn:
    case opNotIn:
      for (const TExpToken* value : values) AddEqual(places, *value);
      others = node.Operator == opNotIn;
      break;
    case opBetween:
    case opNotBetween: {  // these are the keys outside of either bound
      for (const auto& [op, value] : {std::pair(opGreaterEqual, values[0]), std::pair(opLessEqual, values[1])}) {
        TKeyPlaces side(info_.IndexNo, info_.Desc.KeySize, total_);
        AddOrdered(side, op, *value);
        side.Invert();
        for (const TStretch& stretch : side.Stretches()) places.Add(stretch);
      }
      others = node.Operator == opBetween;
      break;
    }
    case opEqual:
    case opNotEqual:
      AddEqual(places, *values[0], node.CompareLength);
      others = node.Operator == opNotEqual;
      break;
    default: AddOrdered(places, node.Operator, *values[0]);
  }
  others ? places.Invert() : places.Arrange();
  return places;
}

}  // namespace

// --- Places of keys ------------------------------------------------------------------------------------------------

int TLocalCursor::CountKeysBefore(const std::uint8_t* key, bool and_equal) {
  const TLeafEntry at = FindLowerBound(key);
  return at ? at.Position - 1 + (at.Equal && and_equal) : 0;
}

void TLocalCursor::ForKeysAt(TKeyPlaces::TStretch stretch, const TLeafVisit& visit) {
  if (stretch.From >= stretch.To) return;
  TLeafEntry at = table_->Index().FindLeaf(*this, [&](const TPage& page, int& entry, int& position) {
    page.FindPosition(stretch.From + 1, entry, position);
  });
  if (!at || at.Position != stretch.From + 1) table_->Index().RaiseCorrupt(index_no_);
  for (int left = stretch.To - stretch.From;; at.Page = ReadPage(at.Page->GetNextPage()), at.Entry = 1) {
    const int last = std::min(at.Page->GetEntryCount(), at.Entry + left - 1);
    if (last < at.Entry || !at.Page->IsLeaf()) table_->Index().RaiseCorrupt(index_no_);
    visit(*at.Page, at.Entry, last);
    if ((left -= last - at.Entry + 1) == 0) return;
  }
}

void TLocalCursor::AddRecordsAt(const TKeyPlaces& places, TRecordsBitmap& bitmap) {
  const TOtherIndex selected(*this, places.IndexNo());
  const TLeafVisit add = [&](const TPage& page, int first, int last) {
    for (int entry = first; entry <= last; ++entry)
      if (!bitmap.SetBit(page.GetKeyPointer(entry))) table_->Index().RaiseCorrupt(index_no_);
  };
  Attempt([&] {
    for (const TStretch& stretch : places.Stretches()) ForKeysAt(stretch, add);
  });
}

// Reads either these keys or all others, whichever are fewer.
void TLocalCursor::KeepRecordsAt(const TKeyPlaces& places, TRecordsBitmap& bitmap) {
  const TPooledBitmap found = NewRecordsBitmap();
  found->SetSize(bitmap.Size());
  if (places.Count() <= places.CountOthers()) {
    AddRecordsAt(places, *found);
  } else {
    TKeyPlaces others = places;
    others.Invert();
    AddRecordsAt(others, *found);
    found->Invert();
  }
  bitmap.AndWith(*found);
}

// --- Levels --------------------------------------------------------------------------------------------------------

// Selects the first index that begins with the field. An index on a text must treat letter case as asked for, unless
// `any_case` is set.
bool TLocalCursor::SelectIndexForField(int field_no, bool case_insensitive, bool any_case) {
  const TFieldDesc& field = GetTableFieldDesc(field_no);
  for (int i = HasInternalPrimaryIndex() ? 1 : PrimaryIndex; i <= GetIndexCount(); ++i) {
    const TIndexDesc& index = GetIndexDesc(i);
    if (index.FieldCount == 0 || index.FieldNumbers[0] != field.Number || index.NoKeyCounts) continue;
    if (!any_case && field.Type == eftString && index.CaseInsensitive != case_insensitive) continue;
    SelectIndex(i);
    return true;
  }
  return false;
}

namespace {

bool SelectIndexFor(TLocalCursor& cursor, const TExpToken& condition, const TComparison& comparison) {
  const TExpToken* column = IndexableColumn(condition, comparison, cursor);
  const auto is_null = [](const TExpToken* value) { return value->Value().IsNull; };
  return column && cursor.SelectIndexForField(column->FieldNo, condition.CaseInsensitive,
                                              std::all_of(comparison.Values.begin(), comparison.Values.end(), is_null));
}

class TGrading {
 public:
  TGrading(TLocalCursor& cursor, bool estimate, bool threshold)
      : cursor_(cursor), estimate_(estimate), threshold_(threshold) {}

  void Grade(TExpToken& node) const;

 private:
  void GradeCondition(TExpToken& node) const;
  void Combine(TExpToken& node) const;

  TLocalCursor& cursor_;
  const bool estimate_, threshold_;
};

void TGrading::Grade(TExpToken& node) const {
  std::vector<TExpToken*> chain;
  TExpToken* at = &node;
  for (; IsChain(*at, opAnd) || IsChain(*at, opOr); at = at->Left.get()) chain.push_back(at);
  GradeCondition(*at);
  for (; !chain.empty(); chain.pop_back()) {
    Grade(*chain.back()->Right);
    Combine(*chain.back());
  }
}

void TGrading::GradeCondition(TExpToken& node) const {
  node.OptimizeLevel = 0;
  node.OverThreshold = false;
  node.KeyCount = node.KeyCost = -1;
  if (IsNot(node)) {
    Grade(*node.Left);
    node.OptimizeLevel = node.Left->OptimizeLevel;
    node.KeyCount = node.Left->KeyCount;
    node.KeyCost = node.Left->KeyCost;
    return;
  }
  if (IsIndexedTextSearch(cursor_, node)) {
    node.OptimizeLevel = 2;
    return;
  }
  const TComparison comparison = ComparisonOf(node);
  const TLocalCursor::TOtherIndex selected(cursor_);
  if (!SelectIndexFor(cursor_, node, comparison)) return;
  node.OptimizeLevel = 2;
  if (!estimate_) return;
  const TKeyPlaces keys = TKeySearch(cursor_).Find(node, comparison.Values);
  node.KeyCount = keys.Count();
  node.KeyCost = static_cast<int>(std::min<std::int64_t>(keys.BytesOf(node.KeyCount), std::numeric_limits<int>::max()));
  node.OverThreshold = threshold_ && node.KeyCount > static_cast<int>(LargeShare * cursor_.GetTableRecordCount());
  if (node.OverThreshold) node.OptimizeLevel = 0;
}

void TGrading::Combine(TExpToken& node) const {
  TExpToken &left = *node.Left, &right = *node.Right;
  const bool is_and = node.Operator == opAnd;
  node.KeyCount = is_and ? std::min(left.KeyCount, right.KeyCount) : std::max(left.KeyCount, right.KeyCount);
  const std::int64_t cost = std::int64_t{left.KeyCost} + right.KeyCost;
  node.KeyCost = left.KeyCost < 0 || right.KeyCost < 0
                     ? -1
                     : static_cast<int>(std::min<std::int64_t>(cost, std::numeric_limits<int>::max()));
  node.OverThreshold = false;
  // A condition that selects too much for an index of its own is still worth one beside another that an index serves.
  for (TExpToken* side : {&left, &right}) {
    const TExpToken& other = side == &left ? right : left;
    if (!side->OverThreshold || other.OptimizeLevel != 2) continue;
    side->OptimizeLevel = 2;
    side->OverThreshold = false;
  }
  const int both = left.OptimizeLevel + right.OptimizeLevel;
  node.OptimizeLevel = both == 4 ? 2 : is_and && both > 0 ? 1 : 0;
}

}  // namespace

int TLocalCursor::GetOptimizeLevel(TExpToken& tree, bool estimate, bool threshold) {
  const TGrading grading(*this, estimate, threshold);
  if (!estimate) {
    grading.Grade(tree);
    return tree.OptimizeLevel;
  }
  const TReading reading(*this);
  Attempt([&] { grading.Grade(tree); });
  return tree.OptimizeLevel;
}

std::optional<TKeyPlaces> TLocalCursor::FindKeysFor(const TExpToken& condition) {
  const TComparison comparison = ComparisonOf(condition);
  const TOtherIndex selected(*this);
  if (!SelectIndexFor(*this, condition, comparison)) return std::nullopt;
  return Attempt([&] { return TKeySearch(*this).Find(condition, comparison.Values); });
}

// --- Filtering -----------------------------------------------------------------------------------------------------

// Whether reading so many bytes of keys costs less than reading the records that are left.
bool TLocalFilter::UseIndex(std::int64_t key_bytes, const TRecordsBitmap& candidates) const {
  return key_bytes <= std::int64_t{candidates.CountBits()} * cursor_.Table().Data().GetRecordSize();
}

void TLocalFilter::FilterExpression(TRecordsBitmap& bitmap, const TExpToken& node) {
  if (node.OptimizeLevel > 0 && IsNot(node)) {
    const TPooledBitmap without = NewRecordsBitmap();
    without->Assign(bitmap);
    FilterExpression(*without, *node.Left);
    without->Invert();
    bitmap.AndWith(*without);
  } else if (node.OptimizeLevel > 0 && IsChain(node, opOr)) {
    FilterByAny(bitmap, node);
  } else {
    FilterByAll(bitmap, OperandsOf(node, opAnd));
  }
}

// The conditions with the fewest keys come first. Those that no index answers, or none faster than the records would,
// are tested at last, all in one pass over the records that are left.
void TLocalFilter::FilterByAll(TRecordsBitmap& bitmap, std::span<const TExpToken* const> conditions) {
  struct TServed {
    const TExpToken* Condition;
    TKeyPlaces Keys;
    std::int64_t Cost() const { return Keys.BytesOf(std::min(Keys.Count(), Keys.CountOthers())); }
  };
  std::vector<TServed> served;
  std::vector<const TExpToken*> nested, tests;
  for (const TExpToken* condition : conditions) {
    const bool is_nested = IsNot(*condition) || IsChain(*condition, opAnd) || IsChain(*condition, opOr);
    if (!ContainsColumn(condition)) {
      if (!evaluator_.Test(*condition, nullptr)) return bitmap.ClearAll();
    } else if (condition->OptimizeLevel == 0) {
      tests.push_back(condition);
    } else if (is_nested || IsIndexedTextSearch(cursor_, *condition)) {
      nested.push_back(condition);
    } else if (auto keys = cursor_.FindKeysFor(*condition)) {
      served.push_back({condition, std::move(*keys)});
    } else {
      tests.push_back(condition);
    }
  }
  std::stable_sort(served.begin(), served.end(),
                   [](const TServed& a, const TServed& b) { return a.Cost() < b.Cost(); });
  for (const TServed& each : served)
    UseIndex(each.Cost(), bitmap) ? cursor_.KeepRecordsAt(each.Keys, bitmap) : tests.push_back(each.Condition);
  for (const TExpToken* condition : nested)
    IsTextSearchFunction(condition->Left.get()) ? TextSearchScan(bitmap, *condition->Left)
                                                : FilterExpression(bitmap, *condition);
  if (!tests.empty()) FilterByRecords(bitmap, tests);
}

// Answers a chain of ORs of which indexes serve every operand.
void TLocalFilter::FilterByAny(TRecordsBitmap& bitmap, const TExpToken& node) {
  std::vector<TKeyPlaces> served;
  std::vector<const TExpToken*> others;
  std::int64_t cost = 0;
  for (const TExpToken* condition : OperandsOf(node, opOr)) {
    if (auto keys = cursor_.FindKeysFor(*condition)) {
      cost += keys->BytesOf(keys->Count());
      served.push_back(std::move(*keys));
    } else {
      others.push_back(condition);
    }
  }
  const TExpToken* const whole = &node;
  if (!UseIndex(cost, bitmap)) return FilterByRecords(bitmap, {&whole, 1});

  const TPooledBitmap found = NewRecordsBitmap(), part = NewRecordsBitmap();
  found->SetSize(bitmap.Size());
  for (const TKeyPlaces& keys : served) cursor_.AddRecordsAt(keys, *found);
  for (const TExpToken* condition : others) {
    part->Assign(bitmap);
    FilterExpression(*part, *condition);
    found->OrWith(*part);
  }
  bitmap.AndWith(*found);
}

namespace {

// Reads one record after the other. Those that the cache holds side by side are read in place, without a pin, because a
// pin takes longer than a simple condition.
class TRecordReader {
 public:
  // `evaluates`: expressions are evaluated between two reads. They may read other records, so that a place in the cache
  // is good for one record only. They may also read BLOBs, which can empty the cache.
  TRecordReader(TLocalCursor& cursor, bool evaluates)
      : cursor_(cursor),
        data_(cursor.Table().Data()),
        size_(data_.GetRecordSize()),
        evaluates_(evaluates),
        in_place_(!evaluates || !cursor.Table().HasBlobs()) {}

  const std::uint8_t* Read(int record_no) {
    if (in_place_ && (evaluates_ || record_no - first_ >= count_))
      records_ = data_.PeekRecords(first_ = record_no, count_);
    place_ = record_no - first_;
    if (count_ > 0) return records_ + place_ * size_;
    pin_.Release();
    pin_ = cursor_.ReadRecord(record_no, raNextInFile);
    return pin_->Data();
  }

  // The record that the processor should begin to fetch now, for it takes about eight records until it is there. Null
  // when that record is not at hand.
  const std::uint8_t* Expected() const {
    constexpr std::ptrdiff_t Ahead = 8;
    return place_ + Ahead < count_ ? records_ + (place_ + Ahead) * size_ : nullptr;
  }

 private:
  TLocalCursor& cursor_;
  TDataFile& data_;
  const std::ptrdiff_t size_;
  const bool evaluates_, in_place_;
  const std::uint8_t* records_ = nullptr;  // count_ of them in the cache, from number first_ on
  int first_ = 0, count_ = 0;
  std::ptrdiff_t place_ = 0;  // of the last one that was read
  TRecordPin pin_;
};

}  // namespace

void TLocalFilter::FilterByRecords(TRecordsBitmap& bitmap, std::span<const TExpToken* const> conditions) {
  std::vector<TColumnCondition> simple;
  std::vector<const TExpToken*> others;
  const TExpressionContext context = cursor_.ExpressionContext();
  for (const TExpToken* condition : conditions) {
    const TExpToken* column = condition->Left.get();
    auto test = column && column->Kind == etColumn
                    ? TColumnCondition::Of(*condition, cursor_.GetTableFieldDesc(column->FieldNo), context)
                    : std::nullopt;
    test ? simple.push_back(*test) : others.push_back(condition);
  }

  TRecordReader reader(cursor_, !others.empty());
  for (int record_no = 0, position = 0; bitmap.StepForward(record_no, 1, position);) {
    const std::uint8_t* const record = reader.Read(record_no);
    if (const std::uint8_t* const expected = simple.empty() ? nullptr : reader.Expected())
      simple.front().Expect(expected);
    const auto holds = [&](const TExpToken* condition) { return evaluator_.Test(*condition, record); };
    if (std::all_of(simple.begin(), simple.end(), [&](const auto& condition) { return condition.Holds(record); }) &&
        std::all_of(others.begin(), others.end(), holds))
      continue;
    if (cursor_.IsLost(record)) cursor_.Raise(ENGINE_FILECORRUPT);  // or a sum would silently lack the lost record
    bitmap.ClearBit(record_no);
  }
}

// Answers as TDataCursor::TextSearch does: stop words are passed over, and a search for nothing else finds nothing.
void TLocalFilter::TextSearchScan(TRecordsBitmap& bitmap, const TExpToken& search) {
  const TLanguageStringList words = cursor_.ExtractWords(search.Args[0]->Value().Text, true);
  if (words.Count() == 0) return;
  const TLanguageStringList& stop_words = cursor_.GetTextIndexParams().StopWords;
  const TLocalCursor::TOtherIndex selected(cursor_, TextIndex);
  const TPooledBitmap found = NewRecordsBitmap();
  bool any = false;
  for (int i = 0, place = 0; i < words.Count(); ++i) {
    std::string word = words[i];
    const bool prefix = word.ends_with('*');
    if (!prefix && stop_words.Find(word, place)) continue;
    if (prefix) word.pop_back();
    any = true;
    TKeyBuffer low = cursor_.BuildWordKey(search.Args[1]->FieldNo, word), high = low;
    const int length = prefix ? WordAt + static_cast<int>(word.size()) : WordEnd;
    cursor_.FillKeyLow(low.data(), length);
    cursor_.FillKeyHigh(high.data(), length);
    found->SetSize(0);
    found->SetSize(bitmap.Size());
    cursor_.ScanKeyRange(low.data(), high.data(), *found);
    bitmap.AndWith(*found);
  }
  if (!any) bitmap.ClearAll();
}
