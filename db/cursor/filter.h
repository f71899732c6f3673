#pragma once

#include <cstdint>
#include <functional>
#include <utility>

#include "db/expression/exp_token.h"

// One filter of a cursor: an expression over the table's columns, or a routine that looks at each record. The cursor
// shows the records that lie in its range and pass all its active filters (TDataCursor::AddFilter).

class TDataCursor;

// True keeps the record, which is given as it is stored. The routine must not add or drop filters of the cursor.
using TFilterCallback = std::function<bool(TDataCursor& cursor, const std::uint8_t* record, int record_no)>;

struct TRecordFilterOptions {
  bool AtEnd = false;             // the filter stands behind those without AtEnd, and tests only what they let pass
  bool Estimate = false;          // GetOptimizeLevel counts keys
  bool LargeRange = false;        // in a query's source GetOptimizeLevel is 0 for what selects most of the table
  bool CaseInsensitive = false;   // texts are equal in any letter case
  bool NoPartialCompare = false;  // Name = 'Sm*' looks for the star itself
};

constexpr std::size_t MaxFilters = 64;  // of a cursor

class TFilter {
 public:
  bool IsActive() const { return active_; }
  bool IsCallback() const { return callback_ != nullptr; }
  const TExpToken* GetExpression() const { return expression_.get(); }
  const TFilterCallback& GetCallback() const { return callback_; }
  const TRecordFilterOptions& Options() const { return options_; }

  // 0: no index serves the expression, 1: one serves part of it, 2: all of it.
  int GetOptimizeLevel() const { return optimize_level_; }

 protected:
  TFilter(TExpTokenPtr prepared_tree, TFilterCallback callback, const TRecordFilterOptions& options)
      : options_(options), expression_(std::move(prepared_tree)), callback_(std::move(callback)) {}
  ~TFilter() = default;

  const TRecordFilterOptions options_;
  TExpTokenPtr expression_;
  TFilterCallback callback_;
  bool active_ = false;
  int optimize_level_ = 0;
};
