#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "app/common/unsaved_files.h"
#include "platform/core/variant.h"

// A row of the visit that is being written: of the visit itself ('V'), of its results ('R') or of its costs ('C').
struct TVisitRow {
  char Table = 'V';
  int Number = 0;                          // the AutoInc of the stored row; 0: a new one
  std::map<std::string, TVariant> Values;  // by field; those without a value are missing
  bool operator==(const TVisitRow&) const = default;
};
using TVisitRows = std::vector<TVisitRow>;

TVisitRows WrittenRows();  // as they are now

// A visit that was being written when the program had to end: it waits in a file (app/common/unsaved_files.h) until its
// rider opens her show results. The file's first line is "Show", day, number and name of the show. Then comes row after
// row: Before ('B') or After ('A'), its table and number, and the fields with their values, numbers or "texts".
struct TUnsavedVisit {
  TDateTime Date = 0;
  int ShowNum = 0;
  std::string Show;
  TVisitRows Before, After;  // as it was opened, and as it was left
  TUnsavedFile File;
};

// All of these raise EFileError.
TUnsavedFile KeepUnsavedVisit(std::int64_t user_num, const TUnsavedVisit& visit);  // in its File, or in a new one
std::optional<TUnsavedVisit> FindUnsavedVisit(std::int64_t user_num);              // one of hers; its file stays

// Writes into the visit that is being written now what had been changed; what another copy of the program has changed
// in it meanwhile stays. Into a new visit it writes all.
void RepeatChanges(const TUnsavedVisit& visit, bool is_new);
