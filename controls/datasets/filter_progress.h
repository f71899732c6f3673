#pragma once

#include <optional>

#include "controls/services/filter_options.h"
#include "platform/ui/application.h"

// What the user has of a long run of a dataset's OnFilter: the hourglass, and a look at the keyboard now and then.
class TwwFilterProgress {
 public:
  explicit TwwFilterProgress(TDataSet& dataset) : dataset_(dataset) {}

  // After each record. True: the user has pressed Escape, and ofoEnabled is off.
  bool RecordTested(bool accepted, TwwOnFilterOptions options);

  void RestoreFilterCursor() { hourglass_.reset(); }

 private:
  TDataSet& dataset_;
  std::optional<TBusyCursor> hourglass_;
  int count_ = 0;
};
