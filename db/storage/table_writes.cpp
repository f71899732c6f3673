/*
 * Gathers a table's changes in memory until SaveWrites hands them to the journal of the table's
 * folder. Add, AddSize and AddContents append to writes_ in call order, with the bytes of Add
 * copied into chunks_. GetSize and Read go through that list over the file as it stands, so a
 * later entry prevails over an earlier one. Files are held as plain pointers and must outlive
 * their waiting writes.
 */
#include "db/storage/table_writes.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "db/storage/abstract_file.h"
#include "db/storage/change_journal.h"
#include "db/storage/physical_file.h"
#include "db/values/text_helpers.h"

namespace {

constexpr std::size_t FirstChunk = 1 << 16, NextChunk = 1 << 20;  // the last writes are kept when they fit in the first

}  // namespace

bool TTableWrites::SetTable(const std::string& folder, const std::string& name) {
  // A linked table is followed to its real file first, and folder and prefix both come from that
  // path: /data/orders.DAT gives the folder /data/ and the prefix "orders.", dot included.
  const std::string data = FindLinkedFile(FindOSPath((IsPathQualified(name) ? name : folder + name) + ".DAT"));
  const auto name_at = data.rfind('/') + 1;
  const std::string real_folder = data.substr(0, name_at);
  journal_ = IsFolderOfAll(real_folder) ? nullptr : TChangeJournal::Of(real_folder);
  prefix_ = data.substr(name_at, data.rfind('.') + 1 - name_at);
  looked_ = false;
  return journal_ != nullptr;
}

void TTableWrites::Leave() {
  Clear();
  Forget();
  journal_.reset();
}

// Copies the bytes to where they stay put: a chunk is reserved once, and a new one begun when the
// rest is too small, so the pointers in writes_ hold. With 60,000 bytes in a first chunk of
// 65,536, another 8,000 open a second.
const std::uint8_t* TTableWrites::Keep(const void* data, int count) {
  const auto* bytes = static_cast<const std::uint8_t*>(data);
  const auto size = static_cast<std::size_t>(count);
  if (chunks_.empty() || chunks_.back().capacity() - chunks_.back().size() < size) {
    const bool first = chunks_.empty();
    chunks_.push_back(first ? std::vector<std::uint8_t>() : std::move(spare_chunk_));
    chunks_.back().reserve(std::max(size, first ? FirstChunk : NextChunk));
  }
  auto& chunk = chunks_.back();
  chunk.insert(chunk.end(), bytes, bytes + count);
  return chunk.data() + chunk.size() - size;
}

void TTableWrites::Add(TAbstractFile& file, std::int64_t position, const void* data, int count) {
  // The journal knows a file by how it begins before and after a change, and takes any other beginning for that of a
  // restored backup. So a header is written once, also when an older one waits since a save has failed.
  if (position == 0)
    std::erase_if(writes_, [&](const TWrite& write) {
      return write.File == &file && write.Position == 0 && write.Count >= 0 && write.Count <= count;
    });
  const std::uint8_t* at = Keep(data, count);
  if (!writes_.empty()) {
    TWrite& last = writes_.back();
    // Merging needs neighbours both in the file and in memory, since a TWrite has a single
    // pointer: 4,096 bytes at 8,192 and as many at 12,288 become one write of 8,192, unless the
    // second lot began a new chunk.
    const bool goes_on =
        last.File == &file && last.Position + last.Count == position && last.Count >= 0 && last.Data + last.Count == at;
    if (goes_on && last.Position > 0) {  // a header stands alone
      last.Count += count;
      return;
    }
  }
  writes_.push_back({&file, position, at, count});
}

void TTableWrites::AddSize(TAbstractFile& file, std::int64_t size) { writes_.push_back({&file, size, nullptr, -1}); }

void TTableWrites::AddContents(TAbstractFile& file, TAbstractFile& contents) {
  // The size is taken now, but `contents` is only pointed to: it must live and stay as it is until
  // the save.
  writes_.push_back({&file, contents.GetSize(), nullptr, -1, &contents});
}

void TTableWrites::Clear() {
  writes_.clear();
  if (chunks_.size() > 1) {
    spare_chunk_ = std::move(chunks_[1]);
    spare_chunk_.clear();
    if (spare_chunk_.capacity() > NextChunk) spare_chunk_ = {};
    chunks_.resize(1);
  }
  if (!chunks_.empty()) chunks_[0].clear();
}

void TTableWrites::Forget() {
  saved_.clear();
  sizes_.clear();
}

const std::uint8_t* TTableWrites::FindSaved(const TAbstractFile& file, std::int64_t position, std::int64_t size) const {
  for (const TWrite& write : saved_)
    if (write.File == &file && write.Position <= position && write.Position + write.Count >= position + size)
      return write.Data + (position - write.Position);
  return nullptr;
}

void TTableWrites::KeepSaved(bool disjoint) {
  saved_.clear();
  // Bytes written twice or cut off would make saved_ differ from the files. The swaps below belong
  // together, since the saved writes point into the saved chunks.
  if (!disjoint || chunks_.size() > 1) return;
  saved_.swap(writes_);
  saved_chunks_.swap(chunks_);
}

std::int64_t TTableWrites::GetSize(TAbstractFile& file) const {
  std::int64_t size = file.GetSize();
  for (const TWrite& write : writes_) {
    if (write.File != &file) continue;
    size = write.Count < 0 ? write.Position : std::max(size, write.Position + write.Count);
  }
  return size;
}

int TTableWrites::Read(TAbstractFile& file, std::int64_t position, void* buffer, int count) const {
  auto* out = static_cast<std::uint8_t*>(buffer);
  const int read = file.Read(position, buffer, count);
  if (read < 0) return read;
  std::memset(out + read, 0, static_cast<std::size_t>(count - read));
  for (const TWrite& write : writes_) {
    if (write.File != &file) continue;
    if (write.Count < 0) {  // what lies behind a new size is gone
      // With a new size of 5,000, a read of 4,096 bytes at 4,096 keeps 904 and gets zeros behind
      // them, until a later write in the list fills them.
      const auto kept = std::clamp<std::int64_t>(write.Position - position, 0, count);
      std::memset(out + kept, 0, static_cast<std::size_t>(count - kept));
      continue;
    }
    const auto begin = std::max(position, write.Position);
    const auto end = std::min(position + count, write.Position + write.Count);
    if (begin < end)
      std::memcpy(out + (begin - position), write.Data + (begin - write.Position),
                  static_cast<std::size_t>(end - begin));
  }
  return static_cast<int>(std::clamp<std::int64_t>(GetSize(file) - position, 0, count));
}

bool TTableWrites::Recover() { return journal_ && journal_->Recover(prefix_, !std::exchange(looked_, true)); }

void TTableWrites::Settle() {
  if (journal_) journal_->Settle();
  Leave();
}

// Tables with the same journal go into one Save. Each group is cleared as soon as it is saved, so
// when a later one raises, the earlier ones are done and the rest still waits.
void SaveWrites(std::span<TTableWrites* const> tables, bool flush) {
  std::vector<TTableWrites*> waiting;
  for (TTableWrites* table : tables)
    if (!table->IsEmpty()) waiting.push_back(table);
  while (!waiting.empty()) {
    const auto journal = waiting.front()->journal_;
    const auto others = std::stable_partition(waiting.begin(), waiting.end(),
                                              [&](const auto* table) { return table->journal_ == journal; });
    const std::span together(waiting.begin(), others);
    journal->Save(together, flush);
    for (TTableWrites* table : together) table->Clear();
    waiting.erase(waiting.begin(), others);
  }
}
