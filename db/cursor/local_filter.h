#pragma once

#include <cstdint>
#include <span>

#include "db/cursor/filter.h"
#include "db/expression/expression_evaluation.h"
#include "db/storage/records_bitmap.h"

class TLocalCursor;

// A filter of a local cursor, with the set of records that it lets pass.
class TLocalFilter final : public TFilter {
 public:
  TLocalFilter(TLocalCursor& cursor, TExpTokenPtr prepared_tree, const TRecordFilterOptions& options);
  TLocalFilter(TLocalCursor& cursor, TFilterCallback callback, const TRecordFilterOptions& options);

 private:
  friend class TLocalCursor;

  void SetExpression(TExpTokenPtr prepared_tree);
  bool TestRecord(const std::uint8_t* record, int record_no);

  // Narrows the candidates to the records that pass, and keeps them as the filter's bitmap.
  void BuildBitmap(TPooledBitmap candidates);

  // The optimiser (filter_optimizer.cpp). These narrow the candidates in `bitmap` to the records for which the node is
  // true.
  void FilterExpression(TRecordsBitmap& bitmap, const TExpToken& node);
  void FilterByAll(TRecordsBitmap& bitmap, std::span<const TExpToken* const> conditions);
  void FilterByAny(TRecordsBitmap& bitmap, const TExpToken& node);
  void FilterByRecords(TRecordsBitmap& bitmap, std::span<const TExpToken* const> conditions);
  void TextSearchScan(TRecordsBitmap& bitmap, const TExpToken& search);
  bool UseIndex(std::int64_t key_bytes, const TRecordsBitmap& candidates) const;

  TLocalCursor& cursor_;
  TExpressionEvaluator evaluator_;

  // The records in the cursor's range that pass. With AtEnd this is known only of records that pass the active filters
  // before this one.
  TPooledBitmap bitmap_ = NewRecordsBitmap();
  bool built_ = false;  // false: the bitmap has to be made
};
