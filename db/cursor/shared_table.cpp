#include "db/cursor/shared_table.h"

#include <map>
#include <mutex>

#include "db/values/engine_error.h"
#include "db/values/key_encoding.h"

namespace {

constexpr std::size_t MostChanges = 256;  // that are followed one by one

bool SameDefinition(const TIndexDesc& a, const TIndexDesc& b) {
  return a.KeySize == b.KeySize && a.Descending == b.Descending && a.CaseInsensitive == b.CaseInsensitive &&
         a.Unique == b.Unique && a.FieldCount == b.FieldCount && a.FieldDescending == b.FieldDescending &&
         a.FieldNumbers == b.FieldNumbers && a.Name == b.Name;
}

}  // namespace

std::shared_ptr<TSharedTable> TSharedTable::Of(TDataTable& table) {
  static std::mutex mutex;
  static auto& tables = *new std::map<TDataTable*, std::weak_ptr<TSharedTable>>;  // outlives the sessions
  const std::lock_guard lock(mutex);
  std::erase_if(tables, [](const auto& entry) { return entry.second.expired(); });
  std::weak_ptr<TSharedTable>& shared = tables[&table];
  auto found = shared.lock();
  if (!found) shared = found = std::make_shared<TSharedTable>(table);
  return found;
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

// From the last change back: each has to begin where the one before it ended.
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
