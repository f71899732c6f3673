#include "db/storage/change_journal.h"

#include <algorithm>
#include <cerrno>
#include <map>
#include <utility>

#include "db/storage/abstract_file.h"
#include "db/storage/differences.h"
#include "db/storage/physical_file.h"
#include "db/values/bytes.h"

using enum TJournalFile::TState;
using enum TJournalFile::TItemKind;
using enum TJournalFile::TSectionFlags;

namespace {

constexpr int BeginningSize = TJournalFile::BeginningSize;
constexpr int TimeAt = 27;  // of the last write, in ".DAT"
constexpr int MaxItemData = 1 << 18;
constexpr std::int64_t MaxLogged = 1 << 20;  // a larger change is cheaper without its new contents

struct TSpan {
  std::int64_t Begin, End;
  bool operator<(const TSpan& other) const { return Begin < other.Begin; }
};

}  // namespace

std::shared_ptr<TChangeJournal> TChangeJournal::Of(const std::string& folder) {
  static std::mutex access;
  static auto& journals = *new std::map<std::string, std::weak_ptr<TChangeJournal>>;  // outlives the sessions
  std::lock_guard inside(access);
  const std::string path = FindOSPath(folder + "Changes.journal");
  auto& known = journals[path];
  auto journal = known.lock();
  if (!journal) known = journal = std::make_shared<TChangeJournal>(path);
  return journal;
}

TChangeJournal::TChangeJournal(const std::string& path) : file_(path), run_(GetDiskRun(file_.Folder())) {}

TChangeJournal::~TChangeJournal() {
  if (!file_.IsOpen() || !file_.IsWritable()) return;
  try {
    THeader header = file_.ReadHeader();
    if (header.State == Over && header.IsEmpty() && file_.GetSize() <= TJournalFile::FirstSection) return;
    TJournalFile::TLock lock(file_);
    header = file_.ReadHeader();
    if (header.State == UnderWay || !header.IsEmpty()) Settle(header);
    file_.SetSize(TJournalFile::FirstSection);  // what was deleted, or a password that was changed, is not to stay here
  } catch (const EEngineError&) {               // whoever opens a table next goes on
  }
}

struct TChangeJournal::TChangedFile {
  TAbstractFile* File;
  TTableWrites* Table;
  std::string Name;
  std::int64_t OldSize, Size, LeastSize;
  TJournalFile::TBeginning Old, New;
  std::vector<TSpan> Written = {};
  bool Disjoint = true;  // nothing is written twice or cut off
};

// What is logged is to be written again over what the disk holds now: so it must hold all that went before. And a copy
// that was made until now must not be taken for this file: it gets another time of its last write.
void TChangeJournal::BeginLogging(TAbstractFile& file, TTableWrites& table, const std::string& name) {
  if (const auto dot = name.rfind('.'); dot != name.npos && SameFileName(name.substr(dot), ".DAT")) {
    std::uint8_t time[8];
    if (file.Read(TimeAt, time, sizeof time) != sizeof time) file_.Fail(ENGINE_READERR);
    Store<std::uint64_t>(time, Load<std::uint64_t>(time) + 1);
    Must(file.Write(TimeAt, time, sizeof time));
    table.Forget();
  }
  Must(file.Flush());
}

std::vector<TChangeJournal::TChangedFile> TChangeJournal::Examine(std::span<TTableWrites* const> tables, bool logged) {
  std::vector<TChangedFile> files;
  for (TTableWrites* table : tables) {
    for (const auto& write : table->writes_) {
      auto changed = std::find_if(files.begin(), files.end(), [&](const auto& f) { return f.File == write.File; });
      if (changed == files.end()) {
        std::string name = write.File->Name;
        if (!name.starts_with(file_.Folder())) {  // its data file is a link, and this one is not
          SetOSLastError(EACCES);
          file_.Fail(ENGINE_OSEACCES);
        }
        name.erase(0, file_.Folder().size());
        // A backup was brought back, or a folder that is kept in step with another computer has another file there now:
        // what is written into this one, nobody would read.
        if (write.File->IsReplaced()) file_.Fail(ENGINE_READERR);
        if (logged && logged_files_.insert(name).second) BeginLogging(*write.File, *table, name);
        const auto known = std::find_if(table->sizes_.begin(), table->sizes_.end(),
                                        [&](const auto& size) { return size.first == write.File; });
        const auto size = known != table->sizes_.end() ? known->second : write.File->GetSize();
        TJournalFile::TBeginning old = {};
        if (const std::uint8_t* saved = table->FindSaved(*write.File, 0, BeginningSize))
          std::copy_n(saved, BeginningSize, old.data());
        else if (size < 0 || write.File->Read(0, old.data(), BeginningSize) < 0)
          file_.Fail(ENGINE_READERR);
        changed = files.insert(files.end(), {write.File, table, std::move(name), size, size, size, old, old});
      }
      if (write.Count < 0) {
        changed->Size = write.Position;
        changed->LeastSize = write.Contents ? 0 : std::min(changed->LeastSize, changed->Size);
        changed->Disjoint = false;
        const auto kept = write.Contents ? 0 : std::min<std::int64_t>(write.Position, BeginningSize);
        std::fill(changed->New.begin() + kept, changed->New.end(), std::uint8_t{0});
        if (write.Contents && write.Contents->Read(0, changed->New.data(), BeginningSize) < 0)
          file_.Fail(ENGINE_READERR);
        continue;
      }
      changed->Written.push_back({write.Position, write.Position + write.Count});
      changed->Size = std::max(changed->Size, write.Position + write.Count);
      if (write.Position < BeginningSize)
        std::copy_n(write.Data, std::min(write.Count, BeginningSize - write.Position),
                    changed->New.begin() + write.Position);
    }
  }
  for (TChangedFile& file : files) {
    std::sort(file.Written.begin(), file.Written.end());
    for (std::size_t at = 1; at < file.Written.size(); ++at)
      file.Disjoint = file.Disjoint && file.Written[at].Begin >= file.Written[at - 1].End;
  }
  return files;
}

// Adds the old contents of all that is written over or cut off.
void TChangeJournal::AddOldContents(TSections& sections, std::vector<TChangedFile>& files) {
  for (std::size_t i = 0; i < files.size(); ++i) {
    TChangedFile& changed = files[i];
    auto& written = changed.Written;
    if (changed.LeastSize < changed.OldSize) {
      written.push_back({changed.LeastSize, changed.OldSize});
      std::sort(written.begin(), written.end());
    }
    std::int64_t done = 0;
    for (const TSpan& span : written) {
      const auto end = std::min(span.End, changed.OldSize);
      for (std::int64_t at = std::max(span.Begin, done); at < end;) {
        const int size = static_cast<int>(std::min<std::int64_t>(end - at, MaxItemData));
        const auto count = static_cast<std::size_t>(size);
        std::uint8_t* old = sections.Add(OldContents, i, at, count, count);
        if (const std::uint8_t* saved = changed.Table->FindSaved(*changed.File, at, size))
          std::memcpy(old, saved, count);
        else if (changed.File->Read(at, old, size) != size)
          file_.Fail(ENGINE_READERR);
        at += size;
      }
      done = std::max(done, end);
    }
  }
}

// Adds old and new contents where they differ, in the order of the writes.
void TChangeJournal::AddChanges(TSections& sections, std::span<TTableWrites* const> tables,
                                const std::vector<TChangedFile>& files) {
  std::vector<std::uint8_t> buffer;
  std::size_t i = 0;
  for (const TTableWrites* table : tables) {
    for (const auto& write : table->writes_) {
      while (files[i].File != write.File) i = (i + 1) % files.size();
      const TChangedFile& changed = files[i];
      const auto over = std::clamp<std::int64_t>(changed.OldSize - write.Position, 0, write.Count);
      const int size = static_cast<int>(over);
      const auto add = [&](int from, int to, const std::uint8_t* old) {
        const auto count = static_cast<std::size_t>(to - from);
        std::uint8_t* data = sections.Add(Change, i, write.Position + from, count, 2 * count);
        std::memcpy(data, old, count);
        std::memcpy(data + count, write.Data + from, count);
      };
      const std::uint8_t* old = over == 0 ? nullptr : table->FindSaved(*write.File, write.Position, over);
      if (over > 0 && !old) {
        buffer.resize(std::max(buffer.size(), static_cast<std::size_t>(over)));
        if (write.File->Read(write.Position, buffer.data(), size) != size) file_.Fail(ENGINE_READERR);
        old = buffer.data();
      }
      const auto whole = changed.Disjoint ? std::clamp<std::int64_t>(BeginningSize - write.Position, 0, over) : over;
      ForEachDifference(old, write.Data, size, static_cast<int>(whole),
                        [&](int from, int to) { add(from, to, old + from); });
      if (write.Count == over) continue;
      const auto count = static_cast<std::size_t>(write.Count - over);
      std::memcpy(sections.Add(NewContents, i, write.Position + over, count, count), write.Data + over, count);
    }
  }
}

void TChangeJournal::WriteTables(std::span<TTableWrites* const> tables) {
  for (const TTableWrites* table : tables) {
    for (const auto& write : table->writes_) {
      bool done = true;
      if (write.Count >= 0)
        done = write.File->Write(write.Position, write.Data, static_cast<int>(write.Count));
      else
        done =
            (!write.Contents || CopyFileContents(*write.Contents, *write.File)) && write.File->SetSize(write.Position);
      if (!done) RaiseTableError(ENGINE_WRITEERR, write.File->Name, file_.Folder());
    }
  }
}

// Names the files of a change, which come first in it.
void TChangeJournal::AddFiles(TSections& sections, const std::vector<TChangedFile>& files) {
  for (std::size_t i = 0; i < files.size(); ++i) {
    const TChangedFile& file = files[i];
    std::uint8_t* data = sections.Add(File, i, file.OldSize, file.Name.size(), 2 * BeginningSize + file.Name.size());
    std::copy_n(file.Old.data(), BeginningSize, data);
    std::copy_n(file.New.data(), BeginningSize, data + BeginningSize);
    std::memcpy(data + 2 * BeginningSize, file.Name.data(), file.Name.size());
  }
}

// Old and new contents go behind the changes that are in the journal already. It is flushed, and the tables are not.
void TChangeJournal::SaveLogged(const THeader& header, std::span<TTableWrites* const> tables,
                                const std::vector<TChangedFile>& files) {
  TSections sections(file_, header.Next, Logged);
  AddFiles(sections, files);
  AddChanges(sections, tables, files);
  const TPlace end = sections.Finish();
  if (end.At > grown_) grown_ = file_.Grow(end.At);
  Must(file_.Flush());

  WriteTables(tables);
  THeader after = header;
  after.Next = known_ = end;
  EndChange(after);
}

// Only old contents go into the journal, and the next change is written over them. With `flush` journal and tables are
// flushed.
void TChangeJournal::SaveGuarded(THeader& header, std::span<TTableWrites* const> tables,
                                 std::vector<TChangedFile>& files, bool flush) {
  TSections sections(file_, header.Next, 0);
  AddFiles(sections, files);
  AddOldContents(sections, files);
  const TPlace end = sections.Finish();
  if (flush) Must(file_.Flush());

  WriteTables(tables);
  THeader after = header;
  if (flush) {
    for (const TChangedFile& file : files)
      if (!file.File->Flush()) RaiseTableError(ENGINE_WRITEERR, file.File->Name, file_.Folder());
    after.BeginAnew();
  }
  EndChange(after);
  if (flush && !file_.Flush()) {
    // After a power cut the change may count as under way, and be taken back. So it fails, and is taken back now. Where
    // the journal does not even take that, the change stays: it is complete.
    header.Sequence = after.Sequence;
    Must(!file_.WriteHeader(header));
  }
  if (end.At > MostInJournal) file_.SetSize(TJournalFile::FirstSection);
}

void TChangeJournal::EndChange(THeader& after) {
  after.State = Over;
  Must(file_.WriteHeader(after));
  file_.WriteHeader(after);  // over the one that says under way: else damage to the first would take the change back
}

void TChangeJournal::Save(std::span<TTableWrites* const> tables, bool flush) {
  std::lock_guard inside(access_);
  file_.Open(true);
  TJournalFile::TLock lock(file_);
  THeader header = file_.ReadHeader();
  const auto settle = [&] {  // which may write into the tables
    for (TTableWrites* table : tables) table->Forget();
    Settle(header);
  };

  std::int64_t size = 0;
  for (const TTableWrites* table : tables)
    for (const auto& write : table->writes_) size += write.Count < 0 ? MaxLogged + 1 : write.Count;
  // With changes in the journal, no other one may pass it by; and a table that got ahead of the journal on the disk
  // could not be told from a restored one.
  const bool logged = size <= MaxLogged && (flush || !header.IsEmpty());
  if (header.State == UnderWay || header.Run != run_ ||
      header.Next.At > (logged ? MostInJournal : TJournalFile::FirstSection))
    settle();
  if (header.IsEmpty()) header.BeginAnew();
  if (logged) FindLoggedFiles(header);

  header.State = UnderWay;
  std::vector<TChangedFile> files;
  try {
    Must(file_.WriteHeader(header));
    files = Examine(tables, logged);
    logged ? SaveLogged(header, tables, files) : SaveGuarded(header, tables, files, flush);
  } catch (...) {
    // A disk that refuses this too leaves the journal to whoever comes next.
    const int error = GetOSLastError();
    try {
      settle();
    } catch (const EEngineError&) {
    }
    SetOSLastError(error);
    throw;
  }
  bool disjoint = true;
  for (TTableWrites* table : tables) table->sizes_.clear();
  for (const TChangedFile& file : files) {
    file.Table->sizes_.emplace_back(file.File, file.Size);
    disjoint = disjoint && file.Disjoint;
  }
  for (TTableWrites* table : tables) table->KeepSaved(disjoint);
}
