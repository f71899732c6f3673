#pragma once

#include <string>
#include <vector>

#include "controls/services/locate.h"
#include "platform/data/dataset.h"

class TwwDBCustomLookupCombo;
class TwwTableServices;

// How a lookup combo finds records in its lookup table, and what that does to the table, at which others may look
// besides: it moves; where it has indexes (table_services.h) it also gets another order and may leave records out.
class TwwLookupSearch {
 public:
  explicit TwwLookupSearch(TwwDBCustomLookupCombo& combo) : combo_(combo) {}

  // While this holds, whatever the table tells comes from the search itself.
  bool UnderWay() const { return under_way_; }

  // Makes the first record active whose field has that text, or begins with it. `stored_key`: the text is what the
  // field stores, not what somebody types.
  bool Find(const std::string& value, const std::string& field, TwwLocateMatchType match, bool stored_key);

  bool IsInOrderOf(const std::string& field) const;  // an index orders the table by it
  void ShowInOrder();     // of what people read, where OrderByDisplay and the table's indexes allow it
  void ShowAllRecords();  // also those that a search has left out

  // Without a field the table's active record is the value. So before the user goes through the table its place is
  // remembered, once; then the table either returns there or keeps the new one.
  void RememberPlace();
  void ReturnToPlace();
  void KeepNewPlace() { place_.clear(); }

 private:
  TwwTableServices* IndexedTable() const;
  bool FindByIndex(const std::string& value, const std::string& field, TwwLocateMatchType match);

  TwwDBCustomLookupCombo& combo_;
  TBookmark place_;
  bool under_way_ = false;
};
