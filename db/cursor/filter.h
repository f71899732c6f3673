#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "db/expression/exp_token.h"
#include "db/expression/expression_evaluation.h"
#include "db/storage/records_bitmap.h"

// One filter of a cursor: an expression over the table's columns, or a routine that looks at each record. The cursor
// shows the records that lie in its range and pass all its active filters (TDataCursor::AddFilter).

class TDataCursor;

// True keeps the record, which is as stored. It must not add or drop filters of the cursor.
using TFilterCallback = std::function<bool(TDataCursor& cursor, const std::uint8_t* record, int record_no)>;

struct TRecordFilterOptions {
  bool AtEnd = false;             // stays behind the filters without it, and asks only about what they let pass
  bool Estimate = false;          // GetOptimizeLevel counts keys
  bool LargeRange = false;        // of a query's source: GetOptimizeLevel is 0 for what selects most of the table
  bool CaseInsensitive = false;   // texts equal in any letter case
  bool NoPartialCompare = false;  // Name = 'Sm*' looks for the star itself
};

class TFilter {
 public:
  TFilter(TDataCursor& cursor, TExpTokenPtr prepared_tree, const TRecordFilterOptions& options);
  TFilter(TDataCursor& cursor, TFilterCallback callback, const TRecordFilterOptions& options);

  bool IsActive() const { return active_; }
  bool IsCallback() const { return callback_ != nullptr; }
  const TExpToken* GetExpression() const { return expression_.get(); }
  const TFilterCallback& GetCallback() const { return callback_; }
  const TRecordFilterOptions& Options() const { return options_; }

  // 0: no index serves the expression, 1: one serves part of it, 2: all of it.
  int GetOptimizeLevel() const { return optimize_level_; }

 private:
  friend class TDataCursor;

  void SetExpression(TExpTokenPtr prepared_tree);
  bool TestRecord(const std::uint8_t* record, int record_no);

  // Narrows the candidates to the records that pass, which are its bitmap from then on.
  void BuildBitmap(TPooledBitmap candidates);

  // The optimiser (filter_optimizer.cpp): each leaves of the candidates in `bitmap` those for which the node is true.
  void FilterExpression(TRecordsBitmap& bitmap, const TExpToken& node);
  void FilterByAll(TRecordsBitmap& bitmap, std::span<const TExpToken* const> conditions);
  void FilterByAny(TRecordsBitmap& bitmap, const TExpToken& node);
  void FilterByRecords(TRecordsBitmap& bitmap, std::span<const TExpToken* const> conditions);
  void TextSearchScan(TRecordsBitmap& bitmap, const TExpToken& search);
  bool UseIndex(std::int64_t key_bytes, const TRecordsBitmap& candidates) const;

  TDataCursor& cursor_;
  const TRecordFilterOptions options_;
  TExpTokenPtr expression_;
  TFilterCallback callback_;
  TExpressionEvaluator evaluator_;

  // Of the records in the cursor's range those that pass. With AtEnd it only counts for records that pass the active
  // filters before this one.
  TPooledBitmap bitmap_ = NewRecordsBitmap();
  bool active_ = false;
  bool built_ = false;  // false: the bitmap has to be made
  int optimize_level_ = 0;
};
