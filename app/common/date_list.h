#pragma once

#include <string>

#include "platform/core/datetime.h"

class TDataSet;
class TmeEngineTable;
class TWinControl;
class TwwDBLookupCombo;

// The search of a list of days, the current user's rows of a table: what is typed there leads to the row of that day
// or, where she has none, of the day next to it. A day without its year is one of the year that she is reading.
class TDaySearch {
 public:
  // Before the list is used. It does not search for the row where it stands already, so what was found for the
  // beginning of a date must not count for all of it.
  void Follow(TwwDBLookupCombo& list);

  // For OnPerformCustomSearch, also while she is still typing. False: the text is no date, or she has no row at all;
  // the table stays then.
  bool Find(TmeEngineTable& table, const std::string& typed);

  bool IsNoDate() const { return no_date_; }  // what was typed last
  bool IsSlip() const { return slip_; }       // and is no story either

  // For OnCloseUp. Where she has no row of the day that was typed, the list says so, and this returns that day;
  // otherwise 0.
  TDateTime End(TWinControl& list, const TDataSet& table, bool accept);

 private:
  TDateTime from_ = 0;                 // the page that was open before she typed
  TDateTime typed_ = 0, nearest_ = 0;  // the day, and that of the row which was found for it
  bool no_date_ = false, slip_ = false;
};
