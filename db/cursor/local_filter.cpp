#include "db/cursor/local_filter.h"

#include <utility>

#include "db/cursor/local_cursor.h"

TLocalFilter::TLocalFilter(TLocalCursor& cursor, TExpTokenPtr prepared_tree, const TRecordFilterOptions& options)
    : TFilter(std::move(prepared_tree), nullptr, options), cursor_(cursor), evaluator_(cursor.ExpressionContext()) {
  const bool threshold = options_.LargeRange && cursor_.IsQuerySource() && !cursor_.IsQueryResult();
  optimize_level_ = cursor_.GetOptimizeLevel(*expression_, options_.Estimate, threshold);
}

TLocalFilter::TLocalFilter(TLocalCursor& cursor, TFilterCallback callback, const TRecordFilterOptions& options)
    : TFilter(nullptr, std::move(callback), options), cursor_(cursor), evaluator_({}) {}

void TLocalFilter::SetExpression(TExpTokenPtr prepared_tree) {
  expression_ = std::move(prepared_tree);
  optimize_level_ = cursor_.GetOptimizeLevel(*expression_, false, false);
}

bool TLocalFilter::TestRecord(const std::uint8_t* record, int record_no) {
  return callback_ ? callback_(cursor_, record, record_no) : evaluator_.Test(*expression_, record);
}

void TLocalFilter::BuildBitmap(TPooledBitmap candidates) {
  if (callback_) {
    for (int record_no = 0, position = 0; candidates->StepForward(record_no, 1, position);)
      if (!TestRecord(cursor_.ReadRecord(record_no, raNextInFile)->Data(), record_no)) candidates->ClearBit(record_no);
  } else {
    cursor_.GetOptimizeLevel(*expression_, false, false);  // indexes may have come and gone since the last time
    FilterExpression(*candidates, *expression_);
  }
  bitmap_ = std::move(candidates);
  built_ = true;
}
