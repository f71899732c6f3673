#include "controls/services/filter_options.h"

#include "platform/ui/shell.h"

TwwOnFilterOptions GetFilterOptionsProperty(const TDataSet& dataset) {
  const TValue options = GetProperty(dataset, "OnFilterOptions");
  if (options.Kind == TValue::Integer) return TwwOnFilterOptions::FromBits(static_cast<unsigned>(options.AsInteger));
  return dataset.Filtered() ? TwwOnFilterOptions{ofoEnabled} : TwwOnFilterOptions();
}

void SetFilterOptionsEnabled(TDataSet& dataset, bool enabled) {
  const TwwOnFilterOptions options = GetFilterOptionsProperty(dataset), on{ofoEnabled};
  SetProperty(dataset, "OnFilterOptions", static_cast<std::int64_t>((enabled ? options + on : options - on).Bits()));
}

bool CheckFilterEscape(TDataSet& dataset) {
  if (!TakeWaitingEscape()) return false;
  SetFilterOptionsEnabled(dataset, false);
  return true;
}
