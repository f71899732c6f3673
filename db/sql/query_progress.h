#pragma once

#include "db/sql/joined_rows.h"

// Tells the caller of a statement how far a query has come, as often as the session's settings say, and learns whether
// it shall stop. What is done by then stays.
class TQueryProgress {
 public:
  TQueryProgress(TJoinedRows& query, int count) : query_(query), count_(count), step_(query.GetProgressStepPercent()) {}

  // One more record. False: stop.
  bool Next() {
    const int percent = count_ > 0 ? static_cast<int>(std::int64_t{100} * ++done_ / count_) : 0;
    if (percent > told_ && percent >= told_ + step_ && percent <= 100) Tell(percent);
    return !abort_;
  }
  void End() {
    if (told_ != 100) Tell(100);
  }

 private:
  void Tell(int percent) { query_.ReportProgress(told_ = percent, abort_); }

  TJoinedRows& query_;
  const int count_, step_;
  int done_ = 0, told_ = 0;
  bool abort_ = false;
};
