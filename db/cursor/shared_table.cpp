#include "db/cursor/shared_table.h"

#include <utility>

#include "db/values/engine_error.h"
#include "db/values/key_encoding.h"

namespace {

constexpr std::size_t MostChanges = 256;  // more are not followed one by one

// Another program may define an index anew. Fields change only under a cursor that has the table alone, and calls
// DefinitionsChanged.
bool SameDefinition(const TIndexDesc& a, const TIndexDesc& b) {
  return a.KeySize == b.KeySize && a.Descending == b.Descending && a.CaseInsensitive == b.CaseInsensitive &&
         a.Unique == b.Unique && a.FieldCount == b.FieldCount && a.FieldDescending == b.FieldDescending &&
         a.FieldNumbers == b.FieldNumbers && a.Name == b.Name;
}

}  // namespace

std::shared_ptr<TSharedTable> TSharedTable::Of(TDataTable& table) {
  auto shared = std::static_pointer_cast<TSharedTable>(table.SharedByCursors.lock());
  if (!shared) table.SharedByCursors = shared = std::make_shared<TSharedTable>(table);
  return shared;
}

const TKeyInfo& TSharedTable::GetKeyInfo(int index_no) {
  const TIndexDesc& desc = table_.Index().GetIndexDesc(index_no);
  const TKeyInfo*& current = current_[static_cast<std::size_t>(index_no)];
  if (current && SameDefinition(current->Desc, desc)) return *current;

  auto info = MakeKeyInfo(index_no, desc, table_.Data().GetFieldDescs(), table_.Data().GetLanguageID());
  if (!info) table_.Index().RaiseCorrupt(index_no);
  infos_.push_back(std::make_unique<TKeyInfo>(std::move(*info)));
  return *(current = infos_.back().get());
}

void TSharedTable::NoteChange(std::uint32_t before, std::uint32_t after, int record_no) {
  if (changes_.size() < MostChanges) {
    changes_.push_back({before, after, record_no});
    next_ = changes_.size() % MostChanges;
    return;
  }
  changes_[next_] = {before, after, record_no};
  next_ = (next_ + 1) % MostChanges;
}

// Goes back from the last change. A change that does not begin where the one before it ended hides unknown ones.
bool TSharedTable::GetChangesSince(std::uint32_t count, std::vector<int>& records) const {
  std::uint32_t at = table_.GetChangeCount();
  for (std::size_t i = 0; at != count; ++i) {
    if (i == changes_.size()) return false;
    const TChange& change = changes_[(next_ + changes_.size() - 1 - i) % changes_.size()];
    if (change.After != at) return false;
    records.push_back(change.RecordNo);
    at = change.Before;
  }
  return true;
}
