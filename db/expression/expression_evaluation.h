#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory_resource>

#include "db/expression/exp_token.h"

// The value of a checked tree for one record.
//
// NULL has rules of its own here. NULL = NULL is true. For NOT, AND and OR a NULL is false. Orderings and joins of
// texts take it for an empty text. Any other ordering against NULL is false, but for >= and <= of two columns that are
// both NULL. Arithmetic with NULL gives NULL, and so do a division by zero and a conversion that fails: evaluation
// raises nothing of its own. AND and OR look at their right side first.

// Reads a column of `record`, which is what the caller of the evaluation gave. The value's Text lies in the record, or
// in `memory`.
using TColumnValueProc =
    std::function<TExpValue(const TExpToken& column, const void* record, std::pmr::memory_resource& memory)>;

struct TExpressionContext {
  TColumnValueProc ColumnValue;       // empty: the expression may hold no columns
  TExpressionTable* Table = nullptr;  // searches the texts of columns without a SourceTable
  std::uint16_t LanguageID = 0, SortID = 0;
};

// The memory for the texts that one evaluation reads and makes. More than half a gigabyte raises 11016.
class TExpressionMemory final : public std::pmr::memory_resource {
 private:
  void* do_allocate(std::size_t size, std::size_t alignment) override;
  void do_deallocate(void* memory, std::size_t size, std::size_t alignment) override;
  bool do_is_equal(const std::pmr::memory_resource& other) const noexcept override { return this == &other; }

  std::size_t taken_ = 0;
};

// Evaluates trees for many records one after another. Numbers, dates and short texts cost no memory.
class TExpressionEvaluator {
 public:
  explicit TExpressionEvaluator(TExpressionContext context) : context_(std::move(context)) {}
  TExpressionEvaluator(const TExpressionEvaluator&) = delete;
  TExpressionEvaluator& operator=(const TExpressionEvaluator&) = delete;

  // The value's Text lasts until the next call, at most as long as tree and record.
  TExpValue Evaluate(const TExpToken& tree, const void* record);
  bool Test(const TExpToken& condition, const void* record) { return Evaluate(condition, record).AsBoolean(); }

 private:
  const TExpressionContext context_;
  alignas(std::max_align_t) std::byte room_[1024];
  TExpressionMemory more_;
  std::pmr::monotonic_buffer_resource memory_{room_, sizeof room_, &more_};
};

// Evaluates a tree once; its value becomes a constant of its own.
TExpTokenPtr EvaluateExpression(const TExpToken& tree, const void* record, const TExpressionContext& context);

// Whether one of the six comparisons holds for values in this order. A float that is no number is in none.
constexpr bool ComparisonHolds(TExpOperator op, std::partial_ordering order) {
  switch (op) {
    case opEqual: return order == 0;
    case opNotEqual: return order != 0;
    case opGreater: return order > 0;
    case opLess: return order < 0;
    case opGreaterEqual: return order >= 0;
    case opLessEqual: return order <= 0;
    default: return false;
  }
}

// `a` op `b` for one of the six comparisons, in the language of the context.
bool CompareExpValues(TExpOperator op, const TExpValue& a, const TExpValue& b, const TExpressionContext& context);
