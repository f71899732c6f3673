/*
 * Counts the tested records: a rejected one can bring up the hourglass, and each hundredth looks
 * for Escape.
 */
#include "controls/datasets/filter_progress.h"

namespace {

constexpr int RecordsPerLook = 100;

}  // namespace

bool TwwFilterProgress::RecordTested(bool accepted, TwwOnFilterOptions options) {
  if (!accepted && options.Has(ofoShowHourGlass) && !hourglass_ && Screen().Cursor() != crHourGlass) {
    hourglass_.emplace();
    // Posted, so the hourglass goes once control is back at the message loop.
    Post(&dataset_, [this] { RestoreFilterCursor(); });  // a search that finds nothing ends without any event
  }
  if (!options.Has(ofoCancelOnEscape)) return false;
  count_ = (count_ + 1) % RecordsPerLook;
  return count_ == 0 && CheckFilterEscape(dataset_);
}
