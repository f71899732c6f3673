/*
 * Answers whether a value is among the rows of a sub-select. BindSubSelectColumn gives the outer
 * expression the number and type of the only column, ReadValues copies that column into a sorted
 * list, and Contains searches the list. ReadValues must have run before Contains, and again after
 * each execution, because the list doesn't follow the table.
 */
#include <algorithm>
#include <cstring>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/sql/data_query.h"
#include "db/sql/stored_values.h"
#include "db/values/engine_error.h"

namespace {

// The number of the only column's field: in the table of a live result, otherwise in the result.
int FieldNoOf(const TDataQuery& query) {
  const TResultField& field = query.ResultFields.front();
  return query.LiveResult ? field.SourceFieldNo : field.ResultFieldNo;
}

}  // namespace

bool TDataQuery::BindSubSelectColumn(TExpToken& node) {
  // The count is tested first, as FieldNoOf needs a column to look at. Number 0 means that no
  // field stands behind the column.
  if (ResultFields.size() != 1 || FieldNoOf(*this) == 0) return false;
  node.FieldNo = static_cast<std::uint16_t>(FieldNoOf(*this));
  ResultFields.front().Result.GiveTo(node);
  return true;
}

void TDataQuery::ReadValues() {
  // Drops the values of the last execution together with the memory that holds their texts.
  values_ = std::make_unique<TValues>();
  TExpToken column;
  column.Kind = etColumn;
  column.FieldNo = static_cast<std::uint16_t>(FieldNoOf(*this));
  const TColumnValueProc column_value = ResultCursor->ExpressionContext().ColumnValue;
  std::vector<std::uint8_t> record = RecordOf(*ResultCursor);
  ResultCursor->SetToBegin();
  while (ResultCursor->GetNextRecord(record.data()) == ENGINE_NONE) {
    TExpValue value = column_value(column, record.data(), values_->Memory);
    // NULL has no place in the order, so it is only noted and `Sorted` stays free of it.
    if (value.IsNull) {
      values_->HasNull = true;
      continue;
    }
    // The text may lie in `record`, which the next row overwrites, so its bytes move to memory
    // that lives as long as the list.
    if (!value.Text.empty()) {
      auto* const kept = static_cast<char*>(values_->Memory.allocate(value.Text.size(), 1));
      std::memcpy(kept, value.Text.data(), value.Text.size());
      value.Text = {kept, value.Text.size()};
    }
    values_->Sorted.push_back(value);
  }
  std::stable_sort(values_->Sorted.begin(), values_->Sorted.end(), [&](const TExpValue& a, const TExpValue& b) {
    return CompareExpValues(opLess, a, b, ConstantContext());
  });
}

bool TDataQuery::Contains(const TExpValue& value) {
  if (value.IsNull) return values_->HasNull;
  const TExpressionContext context = ConstantContext();
  // Finds the first value that is not less, which may still be a greater one: among 3, 5, 7, 9 the
  // search for 4.5 stops at 5, and the test for equality rejects it. This needs the same
  // comparison as the sort.
  const auto found = std::lower_bound(
      values_->Sorted.begin(), values_->Sorted.end(), value,
      [&](const TExpValue& kept, const TExpValue& sought) { return CompareExpValues(opLess, kept, sought, context); });
  return found != values_->Sorted.end() && CompareExpValues(opEqual, *found, value, context);
}
