#pragma once

#include <functional>
#include <string>

#include "platform/core/published.h"
#include "platform/data/dataset.h"
#include "platform/data/params.h"

// A dataset that asks the program about each record publishes OnFilterOptions.

enum TwwOnFilterOption { ofoEnabled, ofoShowHourGlass, ofoCancelOnEscape };
ENUM_NAMES(TwwOnFilterOption, ofoEnabled, ofoShowHourGlass, ofoCancelOnEscape)
using TwwOnFilterOptions = TSet<TwwOnFilterOption>;

// A dataset without the property has ofoEnabled while it is Filtered.
TwwOnFilterOptions GetFilterOptionsProperty(const TDataSet& dataset);
void SetFilterOptionsEnabled(TDataSet& dataset, bool enabled);

// Switches the filter off when the user has pressed Escape, and says so. To be called now and then while records are
// filtered. Other keys wait until the filtering is over.
bool CheckFilterEscape(TDataSet& dataset);

// The values of a record that is not the active one, by field name.
using TwwParamGetter = std::function<TParam(const std::string& field_name)>;
inline TParam InvokeParamGetter(const TwwParamGetter& getter, const std::string& field_name) {
  return getter ? getter(field_name) : TParam();
}
