#pragma once

#include <optional>

#include "controls/services/filter_options.h"
#include "platform/ui/application.h"

// Shows the hourglass while a dataset's OnFilter takes long, and looks for an Escape now and then.
class TwwFilterProgress {
 public:
  explicit TwwFilterProgress(TDataSet& dataset) : dataset_(dataset) {}

  // To be called after each record. True: the user has pressed Escape, and ofoEnabled is off.
  bool RecordTested(bool accepted, TwwOnFilterOptions options);

  void RestoreFilterCursor() { hourglass_.reset(); }

 private:
  TDataSet& dataset_;
  std::optional<TBusyCursor> hourglass_;
  int count_ = 0;
};
