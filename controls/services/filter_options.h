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

TwwOnFilterOptions GetFilterOptionsProperty(const TDataSet& dataset);  // without the property: as Filtered says
void SetFilterOptionsEnabled(TDataSet& dataset, bool enabled);

// Asked now and then while records are filtered: has the user pressed Escape? Then the filter is off. Other keys wait.
bool CheckFilterEscape(TDataSet& dataset);

// The values of a record that is not the active one, by field name.
using TwwParamGetter = std::function<TParam(const std::string& field_name)>;
inline TParam InvokeParamGetter(const TwwParamGetter& getter, const std::string& field_name) {
  return getter ? getter(field_name) : TParam();
}
