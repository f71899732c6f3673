#pragma once

#include <string>

class TmeEngineTable;

// For the search of a list of days: goes to the current user's row of the day that was typed or, where she has none, of
// the day next to it. False: the text is no date, or she has no row at all; the table stays then.
bool GoToNearestDay(TmeEngineTable& table, const std::string& typed);
