#pragma once

#include <string>

#include "controls/edit/lookup_list.h"
#include "controls/services/locate.h"
#include "platform/core/meanwhile.h"

class TwwDBCustomLookupCombo;
class TwwTableServices;

// What a typed text says.
struct TwwLookupReading {
  TwwLookupRecord Record;  // what the list marks then
  bool Known = false;      // the text means it; else the text names nobody, and the record is the combo's value
};

// From a typed text, or from a stored key, to a record of the lookup table. Which record is meant, and in which way it
// is searched for, is decided here; the combo only shows the answer.
//
// No search leaves the table as it was. There is one cursor for everybody: the open list shows what stands around it,
// and other controls show its record. A table with indexes (table_services.h) also gets another order, and may leave
// records out.
class TwwLookupSearch {
 public:
  explicit TwwLookupSearch(TwwDBCustomLookupCombo& combo) : combo_(combo) {}

  // The text means the record of that name. Of several it is the combo's value, else the one in just these letters.
  // While a list is open, or would open or complete the text by itself, a name need not be finished: the first record
  // that begins so is meant. `completes`: that is so also where people type keys, and any text may be one.
  TwwLookupReading Read(const std::string& text, bool completes);

  // Makes the first record active whose field has that text, or begins with it. `stored_key`: the text is what the
  // field stores, not what somebody types.
  bool Find(const std::string& value, const std::string& field, TwwLocateMatchType match, bool stored_key);

  void ShowInOrder();     // of what people read, where OrderByDisplay and the table's indexes allow it
  void ShowAllRecords();  // also those that a search has left out

  // What the combo itself does to the table, or has done in a dialog, is no news to it. It hears nothing of the table
  // while UnderWay holds, and searches nothing in it: in searches, and in such `work`.
  bool UnderWay() const { return under_way_; }
  template <class TWork>
  void Unheard(TWork work) {
    const TMeanwhile under_way(under_way_, true);
    work();
  }

 private:
  bool FindName(const std::string& name, TwwLookupRecord& record);
  TwwTableServices* IndexedTable() const;
  bool IsInOrderOf(const std::string& field) const;
  bool FindByIndex(const std::string& value, const std::string& field, TwwLocateMatchType match);
  bool FindAsWritten(const std::string& value, const std::string& field);
  std::string TextOf(const std::string& field) const;

  TwwDBCustomLookupCombo& combo_;
  bool under_way_ = false;
};
