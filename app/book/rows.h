#pragma once

#include <string>
#include <vector>

#include "db/session/engine_table.h"

// Calls `work` on each row that the table shows, once, also when that deletes it or moves it to another place.
template <class F>
void ForEachRow(TDataSet& table, F work) {
  std::vector<TBookmark> rows;
  for (table.First(); !table.Eof(); table.Next()) rows.push_back(table.Bookmark());
  for (const TBookmark& row : rows) {
    table.GotoBookmark(row);
    work();
  }
}

// While one lives, new rows get the numbers that are written into them.
struct TOwnNumbers {
  explicit TOwnNumbers(const TEngineTable& table) : Table(*table.Handle()) { Table.SetSuppressAutoInc(true); }
  ~TOwnNumbers() { Table.SetSuppressAutoInc(false); }
  TDataCursor& Table;
};

// Goes to the row of a shared list that has this number, in whatever order a window shows the list.
inline bool FindNumber(TDataSet& list, std::int64_t number) {
  return list.Locate(list.Fields()[1]->FieldName(), {number});
}

inline int NumberOf(const TDataSet& row, const char* field) {
  return static_cast<int>(row.FieldByName(field).AsInteger());
}

// Writes into the current row what differs between `before` and `after`, in all but its own number and its use counter.
// False: another copy of the program has changed the same to something else; `before` is then what it has written.
bool WriteChanges(TDataSet& row, TVariants& before, const TVariants& after);

// What a row consists of besides its own number and its use counter: "UserNum;Date;ShowNum".
std::string FieldsOf(const TDataSet& row);

// A result or a cost by the names that it looks up: "Barrels, Fox".
std::string NameOfRow(const TDataSet& row);
