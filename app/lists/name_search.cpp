#include "app/lists/name_search.h"

#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/data/dataset.h"
#include "platform/ui/refusal.h"

bool BeginsName(char key, const TDataSet& names) {
  return static_cast<unsigned char>(key) > ' ' && names.State() == dsBrowse && names.IsEmpty();
}

void TNameSearch::Type(char key, TWinControl& list, TDataSet& names) {
  constexpr int pause = 2000;  // milliseconds, after which another name begins
  if (static_cast<unsigned char>(key) < ' ' || names.IsEmpty()) return;
  const std::int64_t now = TickCount();
  if (now - last_ > pause) typed_.clear();
  last_ = now;
  typed_ += key;
  if (names.Locate(names.Fields()[0]->FieldName(), {typed_}, {loCaseInsensitive, loPartialKey})) return;
  RefuseInput(list, Format("'%s' is not in the list.", typed_));
  typed_.clear();
}
