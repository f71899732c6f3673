/*
 * Decides whether a query forms one group, checks and evaluates its HAVING condition, and folds
 * values into aggregate accumulators. CheckHavingCondition binds the names in the condition while
 * the aggregate calls still stand in it. ReplaceHavingAggregates then turns those calls into plain
 * columns of the result. From then on EvaluateHaving needs only a result record, which it reads
 * through ResultCursor.
 */
#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/expression/expression_types.h"
#include "db/sql/conditions.h"
#include "db/sql/data_query.h"
#include "db/values/value_text.h"

namespace {

bool IsAggregateCall(const TExpToken& node) { return node.Kind == etFunction && IsAggregate(node.Operator); }

}  // namespace

// --- Which queries are one group -----------------------------------------------------------------------------------

bool TDataQuery::AllColumnsAggregate() const {
  // A constant such as the 5 in SELECT COUNT(*), 5 doesn't split the group, but a bare column X
  // does. The Aggregate test comes first because SUM(X + 1) is marked as an expression too, and
  // contains a column.
  return std::all_of(ResultFields.begin(), ResultFields.end(), [](const TResultField& field) {
    return field.Aggregate != akNone || (field.IsExpression && !ContainsColumn(field.Expression.get()));
  });
}

bool TDataQuery::IsSingleTableCountStar() const {
  return SourceTables.size() == 1 && ResultFields.size() == 1 && ResultFields.front().CountAll;
}

// --- HAVING --------------------------------------------------------------------------------------------------------

// The argument of an aggregate function is a column of the source tables, any other one of the result.
bool TDataQuery::BindResultColumn(TExpToken& column) {
  // In ABS(SUM(X)) the walk up from X meets SUM, so X is sought in the source tables. In Total >
  // 100 it meets no aggregate, so Total must be a result column.
  for (const TExpToken* above = column.Parent; above; above = above->Parent)
    if (IsAggregateCall(*above)) return BindSourceColumn(column);
  const TResultField* const field = FindResultColumn(true, column.TableName, column.ColumnName);
  if (!field) return false;
  column.FieldNo = static_cast<std::uint16_t>(field->ResultFieldNo);
  field->Result.GiveTo(column);
  return true;
}

void TDataQuery::CheckHavingCondition() {
  TExpressionCheck check = CheckIn("HAVING clause");
  check.ResolveColumn = [this](TExpToken& column) { return BindResultColumn(column); };
  CheckCondition(*HavingCondition, std::move(check));
}

void TDataQuery::ReplaceHavingAggregates() {
  ForEachNode(*HavingCondition, [this](TExpToken& node) {
    if (!IsAggregateCall(node)) return;
    const TResultField* const field = FindAggregateColumn(node);
    // The aggregate must also stand in the select list, since its value is read from the result
    // record and not computed here.
    if (!field) RaiseSQLError("Expression in HAVING clause not found in source columns");
    // The node is rewritten in place, so whatever stands above it in the tree stays valid:
    // ABS(SUM(X)) becomes ABS of a result column.
    node.Args.clear();
    node.Kind = etColumn;
    node.Operator = opNone;
    node.ColumnName = field->Caption;
    node.FieldNo = static_cast<std::uint16_t>(field->ResultFieldNo);
    field->Result.GiveTo(node);
  });
}

TExpressionContext TDataQuery::ResultRecordContext() {
  return {.ColumnValue =
              [this](const TExpToken& column, const void* record, std::pmr::memory_resource& memory) {
                return ReadResultColumnValue(column, record, memory);
              },
          .LanguageID = LanguageID,
          .SortID = SortID};
}

TExpValue TDataQuery::ReadResultColumnValue(const TExpToken& column, const void* record,
                                            std::pmr::memory_resource& memory) {
  return ResultCursor->ExpressionContext().ColumnValue(column, record, memory);
}

bool TDataQuery::EvaluateHaving(const std::uint8_t* record) {
  // Built for the first record and kept for the later ones. The condition must have its final form
  // by then. ResultCursor is looked up again at each column read, so it must be set before this
  // call.
  if (!having_test_) having_test_ = std::make_unique<TExpressionEvaluator>(ResultRecordContext());
  return having_test_->Test(*HavingCondition, record);
}

// --- Accumulators --------------------------------------------------------------------------------------------------

namespace {

// Folds one value into the accumulator. When that is NULL its bytes are not read: a minimum or
// maximum takes the value itself, and a sum starts from zero. Kinds other than akMin and akMax
// add.
template <class T>
void Accumulate(TAggregateKind kind, bool is_null, void* accumulator, T value) {
  const T old = is_null ? T{} : Load<T>(accumulator);
  T result = old;
  if (kind == akMin) {
    result = is_null || value < old ? value : old;
  } else if (kind == akMax) {
    result = is_null || value > old ? value : old;
  } else if constexpr (std::is_integral_v<T>) {  // what does not fit wraps round
    using TBits = std::make_unsigned_t<T>;
    // The addition is done on the unsigned type because signed overflow is undefined in C++. For
    // 32 bits, 2147483647 + 1 gives -2147483648.
    result = static_cast<T>(static_cast<TBits>(old) + static_cast<TBits>(value));
  } else {
    result = old + value;
  }
  Store<T>(accumulator, result);
}

}  // namespace

void AccumulateAggregate(TAggregateKind kind, EngineFieldType type, bool accumulator_is_null, void* accumulator,
                         const void* value, int scale) {
  const auto accumulate = [&](auto number) { Accumulate(kind, accumulator_is_null, accumulator, number); };
  // Adds 1 for each call and never looks at the value. The accumulator of a count is 32 bits wide
  // whatever the type of the column.
  if (kind == akCount) return Accumulate<std::int32_t>(akSum, accumulator_is_null, accumulator, 1);
  switch (type) {
    case eftDate:
    case eftTime:
      // An average sums dates and times in 64 bits, so its accumulator must have eight bytes. The
      // other kinds use four.
      if (kind == akAvg) return accumulate(std::int64_t{Load<std::int32_t>(value)});
      [[fallthrough]];
    case eftInt32: return accumulate(Load<std::int32_t>(value));
    case eftInt16: return accumulate(Load<std::int16_t>(value));
    case eftWord: return accumulate(Load<std::uint16_t>(value));
    case eftInt64: return accumulate(Load<std::int64_t>(value));
    case eftFloat:
    case eftTimeStamp: return accumulate(Load<double>(value));
    case eftBCD: {
      // BCD is summed as whole currency units and written back with the given scale, so no binary
      // fraction rounds the sum.
      std::int64_t units = accumulator_is_null ? 0 : BCDToCurrency(accumulator).Units();
      Accumulate(kind, accumulator_is_null, &units, BCDToCurrency(value).Units());
      return CurrencyToBCD(scale, accumulator, TCurrency::OfUnits(units));
    }
    default: return;
  }
}
