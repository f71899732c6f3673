#include <algorithm>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <map>
#include <utility>

#include "db/storage/abstract_file.h"
#include "db/storage/change_journal.h"
#include "db/storage/physical_file.h"
#include "db/storage/table_extensions.h"
#include "db/values/engine_error.h"
#include "platform/core/text.h"

// What the journal does after a crash, and before somebody else relies on the tables (docs/change_journal.md,
// "Mending").

using enum TJournalFile::TState;
using enum TJournalFile::TItemKind;
using enum TJournalFile::TSectionFlags;

namespace {

using TPlace = TJournalFile::TPlace;
using TItem = TJournalFile::TItem;
using TBeginning = TJournalFile::TBeginning;
constexpr int BeginningSize = TJournalFile::BeginningSize;

bool IsOfTable(const std::string& name) {
  const std::size_t dot = std::min(name.rfind('.'), name.size());
  return std::any_of(TableExtensions.begin(), TableExtensions.end(),
                     [&](const char* extension) { return SameFileName(name.substr(dot), extension); });
}

// Opens a file that the journal names, unless it is gone. Nothing but tables, and never outside its folder: a journal
// may come from anybody.
void OpenNamedFile(TOSFile& file, const std::string& folder, const std::string& name) {
  if (!IsOfTable(name) || name.find_first_of("/\\") != name.npos) return;
  const std::string path = FindOSPath(folder + name);
  std::error_code error;
  if (FindLinkedFile(path) != path || !std::filesystem::is_regular_file(path, error)) return;
  if (file.Open(path, true) || GetOSLastError() == ENOENT) return;
  if (!file.Open(path, false)) RaiseTableError(static_cast<std::uint16_t>(OSErrorToEngineError()), path, folder);
}

struct TNamedFile {
  TOSFile File;  // not open: it is gone
  std::int64_t OldSize = 0;
  std::vector<std::pair<TBeginning, TBeginning>> Beginnings = {};  // before and after each change
  bool Restored = false;  // it, or another file of its table, is not the one that was changed
};
using TNamedFiles = std::map<std::string, TNamedFile>;

// The files of a change come first in it.
TNamedFile& FileOf(const TItem& item, TNamedFiles& files, const TJournalFile& journal) {
  const auto found = files.find(item.Name);
  if (found == files.end()) journal.Fail(ENGINE_READERR);
  return found->second;
}

// Whether the change that is under way is one of that table.
bool Names(TJournalFile& journal, const std::string& prefix) {
  bool named = false;
  journal.ForEachItem(journal.ReadHeader().Next, true, [&](const TItem& item) {
    named = named || SameFileName(item.Name.substr(0, prefix.size()), prefix);
    return item.Kind == File;
  });
  return named;
}

// Opens the files that are named there.
std::uint64_t FindFiles(TJournalFile& journal, TPlace place, bool one_change, TNamedFiles& files) {
  const std::uint64_t flags = journal.ForEachItem(place, one_change, [&](const TItem& item) {
    if (item.Kind != File) return false;
    TNamedFile& file = files[item.Name];
    file.OldSize = item.Position;
    auto& [before, after] = file.Beginnings.emplace_back();
    std::copy_n(item.Data, BeginningSize, before.data());
    std::copy_n(item.Data + BeginningSize, BeginningSize, after.data());
    return true;
  });
  for (auto& [name, file] : files) OpenNamedFile(file.File, journal.Folder(), name);
  return flags;
}

// Somebody may have copied a backup over the tables: it is not to be touched.
void FindRestored(TJournalFile& journal, TNamedFiles& files) {
  std::set<std::string> restored;
  const auto table_of = [](const std::string& name) { return LowerCase(name.substr(0, name.rfind('.'))); };
  for (auto& [name, file] : files) {
    if (!file.File.IsOpen()) continue;
    TBeginning now = {};
    if (file.File.Read(0, now.data(), BeginningSize) < 0) journal.Fail(ENGINE_READERR);
    const auto cut_off = [&](const TBeginning& written, const TBeginning& over) {
      const auto at = std::mismatch(now.begin(), now.end(), written.begin()).first;
      return std::equal(at, now.end(), over.begin() + (at - now.begin()));
    };
    const auto known = [&](const auto& change) {  // one or the other, or cut off between them, also while put back
      return cut_off(change.second, change.first) || cut_off(change.first, change.second);
    };
    if (now != TBeginning{} && std::none_of(file.Beginnings.begin(), file.Beginnings.end(), known))
      restored.insert(table_of(name));
  }
  for (auto& [name, file] : files) file.Restored = restored.count(table_of(name)) > 0;
}

// Whether the files hold what all changes have left, where it can't be written again.
bool AreWritten(TJournalFile& journal, TPlace place, TNamedFiles& files) {
  constexpr int PageSize = 4096;
  const auto read = [&](TNamedFile& file, std::int64_t page) {
    std::vector<std::uint8_t> bytes(PageSize);
    if (file.File.Read(page * PageSize, bytes.data(), PageSize) < 0) journal.Fail(ENGINE_READERR);
    return bytes;
  };
  std::map<std::pair<TNamedFile*, std::int64_t>, std::vector<std::uint8_t>> pages;  // as they have to be
  journal.ForEachItem(place, false, [&](const TItem& item) {
    TNamedFile& file = FileOf(item, files, journal);
    if (item.Kind == File || !file.File.IsOpen() || file.Restored) return true;
    const std::uint8_t* data = item.Data + (item.Kind == Change ? item.Size : 0);
    for (int done = 0, count; done < item.Size; done += count) {
      const std::int64_t at = item.Position + done;
      const auto [page, is_new] = pages.try_emplace({&file, at / PageSize});
      if (is_new) page->second = read(file, at / PageSize);
      count = std::min(item.Size - done, PageSize - static_cast<int>(at % PageSize));
      std::copy_n(data + done, count, page->second.begin() + at % PageSize);
    }
    return true;
  });
  return std::all_of(pages.begin(), pages.end(),
                     [&](const auto& page) { return read(*page.first.first, page.first.second) == page.second; });
}

// Writes the old contents of one change, or the new ones of all.
void WriteContents(TJournalFile& journal, TPlace place, bool old, TNamedFiles& files) {
  const auto must = [&](bool done) {
    if (!done) journal.Fail(ENGINE_WRITEERR);
  };
  journal.ForEachItem(place, old, [&](const TItem& item) {
    TNamedFile& file = FileOf(item, files, journal);
    if (!file.File.IsOpen() || file.Restored) return true;
    if (item.Kind == Change || item.Kind == (old ? OldContents : NewContents))
      must(file.File.Write(item.Position, item.Data + (item.Kind == Change && !old ? item.Size : 0), item.Size));
    return true;
  });
  for (auto& [name, file] : files)
    if (old && file.File.IsOpen() && !file.Restored && file.File.GetSize() != file.OldSize)
      must(file.File.SetSize(file.OldSize));
}

}  // namespace

// Learns which files are logged, also by other programs.
void TChangeJournal::FindLoggedFiles(const THeader& header) {
  if (std::exchange(known_stamp_, header.Stamp) != header.Stamp) {
    logged_files_.clear();
    known_ = {TJournalFile::FirstSection, header.Stamp};
    grown_ = 0;
  }
  if (known_.At == header.Next.At) return;
  file_.ForEachItem(known_, false, [&](const TItem& item) {
    if (item.Kind == File) logged_files_.insert(item.Name);
    return item.Kind == File;
  });
  known_ = header.Next;
}

bool TChangeJournal::IsLogged(const std::string& prefix, const THeader& header) {
  FindLoggedFiles(header);
  return std::any_of(logged_files_.begin(), logged_files_.end(),
                     [&](const auto& name) { return SameFileName(name.substr(0, prefix.size()), prefix); });
}

// Leaves no change in the journal: what counts is in the tables then, and on the disk.
void TChangeJournal::Settle(THeader& header) {
  const TPlace start = {TJournalFile::FirstSection, header.Stamp};
  TNamedFiles files, changed;
  const bool lost = header.Run != run_;
  const bool known = !lost && header.State == Over && known_stamp_ == header.Stamp && known_.At == header.Next.At;
  if (known)  // all is in the tables: only their names count
    for (const std::string& name : logged_files_) files[name];
  const bool logged = FindFiles(file_, known ? header.Next : start, false, files) & Logged;
  if (lost && logged) {
    // The state is of no use: it was not flushed on its own.
    FindRestored(file_, files);
    if (!file_.IsWritable() && AreWritten(file_, start, files)) return;
    if (file_.IsWritable()) WriteContents(file_, start, false, files);
  } else if (file_.IsWritable() && header.State == UnderWay && (!lost || header.IsEmpty())) {
    if (FindFiles(file_, header.Next, true, changed) & LastOfChange) {
      FindRestored(file_, changed);
      WriteContents(file_, header.Next, true, changed);
    }
  }
  if (!file_.IsWritable()) file_.Fail(ENGINE_OSEACCES);
  for (auto& [name, file] : files)
    if (file.File.IsOpen()) Must(file.File.Flush());
  if (header.Stamp == 0) {  // a new one, and perhaps not the first of its name
    header.Stamp = static_cast<std::uint64_t>(std::chrono::system_clock::now().time_since_epoch().count());
    FlushOSFolder(file_.Path());
  }
  if (lost) header.Stamp += 1 << 20;  // sections of later ones may be on the disk, though no header tells of them
  header.State = Over;
  header.Run = run_;
  header.BeginAnew();
  Must(file_.WriteHeader(header) && file_.WriteHeader(header));
  Must(file_.Flush());
}

bool TChangeJournal::Recover(const std::string& prefix, bool first) {
  bool recovered = false;
  const bool done = TryPatiently([&] {
    std::lock_guard inside(access_);
    if (!file_.Open(false)) return true;
    const auto is_settled = [&](const THeader& header) {
      return header.State == Over && (!first || header.IsEmpty() || (!file_.IsWritable() && header.Run == run_));
    };
    if (is_settled(file_.ReadHeader())) return true;
    if (TJournalFile::TLock lock(file_, false); lock) {
      THeader header = file_.ReadHeader();
      const bool sound = header.State == Over && header.Run == run_;
      if (!sound || (first && IsLogged(prefix, header))) Settle(header);
      recovered = true;
      return true;
    }
    // Whoever writes now has locked all its tables: it is at ours only when it is putting it back.
    if (!first && !Names(file_, prefix)) return true;
    recovered = true;
    return false;
  });
  if (!done) file_.Fail(ENGINE_LOCKTIMEOUT);
  return recovered;
}

void TChangeJournal::Settle() {
  std::lock_guard inside(access_);
  if (!file_.Open(false)) return;
  TJournalFile::TLock lock(file_);
  if (THeader header = file_.ReadHeader(); header.State == UnderWay || !header.IsEmpty()) Settle(header);
}
