#include "db/storage/change_journal.h"

#include <strings.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <filesystem>

#include "db/storage/abstract_file.h"
#include "db/storage/differences.h"
#include "db/storage/physical_file.h"
#include "db/values/bytes.h"
#include "db/values/engine_error.h"
#include "platform/core/text.h"

std::uint64_t JournalChecksum(const std::uint8_t* data, std::size_t size, std::uint64_t seed) {
  constexpr std::uint64_t factor = 0x9E3779B97F4A7C15;
  const auto add = [](std::uint64_t& sum, std::uint64_t word) {
    sum = (sum ^ word) * factor;
    sum ^= sum >> 32;
  };
  std::uint64_t sums[4] = {seed, seed + 1, seed + 2, seed ^ size};  // four at a time keep the processor busy
  for (; size >= 32; data += 32, size -= 32)
    for (std::size_t i = 0; i < 4; ++i) add(sums[i], Load<std::uint64_t>(data + 8 * i));
  std::uint8_t rest[32] = {};
  std::memcpy(rest, data, size);
  for (std::size_t i = 0; i < 4; ++i) add(sums[i], Load<std::uint64_t>(rest + 8 * i));
  for (std::size_t i = 1; i < 4; ++i) add(sums[0], sums[i]);
  return sums[0];
}

namespace {

// Opens a file that the journal names. Never one outside its folder: a journal may come from anybody. False: it is
// gone.
bool OpenNamedFile(TOSFile& file, const std::string& folder, const std::string& name) {
  const std::string path = folder + name;
  if (name.find('/') != name.npos || FindLinkedFile(path) != path) return false;
  if (file.Open(path, true)) return true;
  if (GetOSLastError() == ENOENT) return false;
  if (!file.Open(path, false)) RaiseTableError(static_cast<std::uint16_t>(OSErrorToEngineError()), path, folder);
  return true;
}

enum TState : std::uint32_t { Over, UnderWay };
enum TKind : std::uint16_t { File = 1, OldContents, NewContents, Change };
enum TSectionFlags : std::uint64_t { LastOfChange = 1, Logged = 2, Whole = 4 };

constexpr std::uint32_t Magic = 0x474E4843;
constexpr int HeaderSize = 56, SecondHeader = 512, SectionHeaderSize = 24, ItemHeaderSize = 16;
constexpr std::int64_t FirstSection = 4096;
constexpr std::size_t SectionSize = 1 << 20;  // old contents begin a new section when they pass it
constexpr int MaxItemData = 1 << 18;

constexpr std::uint64_t MaxSection = 16 << 20;  // more: it is none
constexpr std::size_t WindowSize = 1 << 16;     // for reading

constexpr std::int64_t MaxLogged = 1 << 20;  // a larger change is cheaper without its new contents
constexpr std::int64_t GrowStep = 1 << 18;   // a flush is faster when the file need not grow

// By its first bytes a file shows that it is the one that was changed: in the three headers they have the change
// counter, and in ".DAT" the time of the last write.
constexpr int BeginningSize = 40, TimeAt = 27;
using TBeginning = std::array<std::uint8_t, BeginningSize>;

struct TSpan {
  std::int64_t begin, end;
  bool operator<(const TSpan& other) const { return begin < other.begin; }
};

}  // namespace

// --- The journal's file --------------------------------------------------------------------------------------------

struct TChangeJournal::THeader {
  std::uint32_t State = Over;
  std::uint64_t Sequence = 0;       // of the headers
  std::uint64_t Stamp = 0;          // another one whenever the journal begins anew; 0: there is none
  TPlace Next = {FirstSection, 0};  // for the next change, or of the one under way
  std::uint64_t Run = 0;            // GetDiskRun

  bool IsEmpty() const { return Next.At == FirstSection; }
  void BeginAnew() { Next = {FirstSection, ++Stamp}; }
};

// Keeps the other processes out of the journal.
class TChangeJournal::TLock {
 public:
  explicit TLock(TChangeJournal& journal, bool wait = true) : file_(journal.file_) {
    const auto attempt = [&] { return file_.Lock(rlExclusive, 0, 0) != slHeldByOther; };
    held_ = wait ? TryPatiently(attempt) : attempt();
    if (wait && !held_) journal.Fail(ENGINE_LOCKTIMEOUT);
  }
  ~TLock() {
    if (held_) file_.Unlock(0, 0);
  }
  TLock(const TLock&) = delete;
  TLock& operator=(const TLock&) = delete;
  explicit operator bool() const { return held_; }

 private:
  TOSFile& file_;
  bool held_ = false;
};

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

TChangeJournal::TChangeJournal(const std::string& path)
    : path_(path), folder_(path.substr(0, path.rfind('/') + 1)), run_(GetDiskRun(folder_)) {}

TChangeJournal::~TChangeJournal() {
  if (!file_.IsOpen() || !writable_) return;
  try {
    THeader header = ReadHeader();
    if (header.State == Over && header.IsEmpty() && file_.GetSize() <= FirstSection) return;
    TLock lock(*this);
    header = ReadHeader();
    if (header.State == UnderWay || !header.IsEmpty()) Settle(header);
    file_.SetSize(FirstSection);   // what was deleted, or a password that was changed, is not to stay here
  } catch (const EEngineError&) {  // whoever opens a table next goes on
  }
}

void TChangeJournal::Fail(int code) const { RaiseTableError(static_cast<std::uint16_t>(code), path_, folder_); }

// False: there is none, and none is wanted.
bool TChangeJournal::Open(bool create) {
  // When somebody has deleted it, others go on with a new one. To look before each reading would cost too much.
  if (const auto now = std::chrono::steady_clock::now(); file_.IsOpen() && (create || now >= look_again_)) {
    look_again_ = now + std::chrono::milliseconds(100);
    if (file_.IsDeleted()) file_.Close();
  }
  if (file_.IsOpen() && (writable_ || !create)) return true;
  if (FindLinkedFile(path_) != path_) {  // somebody's trap: it would be written over
    SetOSLastError(EACCES);
    Fail(ENGINE_OSEACCES);
  }
  writable_ = create ? file_.Create(path_, false) : file_.Open(path_, true);
  if (writable_) return true;
  if (create) Fail(GetOSLastError() == ENOSPC || GetOSLastError() == EDQUOT ? ENGINE_WRITEERR : OSErrorToEngineError());
  if (GetOSLastError() == ENOENT) return false;
  if (file_.Open(path_, false)) return true;
  // Another user's, perhaps. With nothing in it, it is as good as none.
  std::error_code error;
  if (GetOSLastError() != EACCES || std::filesystem::file_size(path_, error) > FirstSection)
    Fail(OSErrorToEngineError());
  return false;
}

TChangeJournal::THeader TChangeJournal::ReadHeader() {
  std::uint8_t bytes[SecondHeader + HeaderSize] = {};
  Read(0, bytes, sizeof bytes);
  THeader header;
  for (const std::uint8_t* at : {bytes, bytes + SecondHeader}) {
    const auto sequence = Load<std::uint64_t>(at + 8);
    if (Load<std::uint32_t>(at) != Magic || sequence < header.Sequence ||
        Load<std::uint64_t>(at + 48) != JournalChecksum(at, 48, Magic))
      continue;
    header = {Load<std::uint32_t>(at + 4),
              sequence,
              Load<std::uint64_t>(at + 16),
              {Load<std::int64_t>(at + 24), Load<std::uint64_t>(at + 32)},
              Load<std::uint64_t>(at + 40)};
  }
  return header;
}

// Over the older one of the two: when it is cut off, the other one holds.
bool TChangeJournal::WriteHeader(THeader& header) {
  ++header.Sequence;
  std::uint8_t bytes[HeaderSize];
  Store<std::uint32_t>(bytes, Magic);
  Store<std::uint32_t>(bytes + 4, header.State);
  Store<std::uint64_t>(bytes + 8, header.Sequence);
  Store<std::uint64_t>(bytes + 16, header.Stamp);
  Store<std::int64_t>(bytes + 24, header.Next.At);
  Store<std::uint64_t>(bytes + 32, header.Next.Chain);
  Store<std::uint64_t>(bytes + 40, header.Run);
  Store<std::uint64_t>(bytes + 48, JournalChecksum(bytes, 48, Magic));
  if (file_.Write(static_cast<std::int64_t>(header.Sequence % 2 * SecondHeader), bytes, HeaderSize)) return true;
  --header.Sequence;
  return false;
}

int TChangeJournal::Read(std::int64_t at, void* data, std::size_t count) {
  const int read = file_.Read(at, data, static_cast<int>(count));
  if (read < 0) Fail(ENGINE_READERR);
  return read;
}

void TChangeJournal::Write(std::int64_t at, const void* data, std::size_t count) {
  if (!file_.Write(at, data, static_cast<int>(count))) Fail(ENGINE_WRITEERR);
}

struct TChangeJournal::TItem {
  std::uint16_t Kind;
  std::int64_t Position;
  int Size;
  const std::uint8_t* Data;
  const std::string& Name;  // of the file
};

// Calls use(item) for the sections from `place` on, as long as they are whole; for one change only, if asked so. It
// answers whether it wants the rest of the section. The flags of the last section; 0: not even one is whole.
template <class TUse>
std::uint64_t TChangeJournal::ForEachItem(TPlace place, bool one_change, const TUse& use) {
  std::uint64_t last_flags = 0;
  std::vector<std::uint8_t> window;  // of the file: sections are small, and many
  std::int64_t window_at = place.At;
  const auto read = [&](std::int64_t at, std::uint64_t size) -> const std::uint8_t* {
    if (at + static_cast<std::int64_t>(size) > window_at + static_cast<std::int64_t>(window.size())) {
      window.resize(std::max<std::size_t>(size, WindowSize));
      window.resize(static_cast<std::size_t>(Read(at, window.data(), window.size())));
      window_at = at;
    }
    return size <= window.size() ? &window[static_cast<std::size_t>(at - window_at)] : nullptr;
  };
  std::vector<std::string> names;
  while (const std::uint8_t* start = read(place.At, SectionHeaderSize)) {
    const auto size = Load<std::uint64_t>(start), flags = Load<std::uint64_t>(start + 8);
    const auto expected = Load<std::uint64_t>(start + 16);
    place.At += SectionHeaderSize;
    if (size == 0 || size > MaxSection) break;
    const std::uint8_t* section = read(place.At, size);
    if (!section) break;
    const auto sum = JournalChecksum(section, size, place.Chain + flags);
    if (sum != expected) break;
    place = {place.At + static_cast<std::int64_t>(size), sum};
    last_flags = flags | Whole;
    for (std::size_t at = 0; at < size;) {
      const std::uint8_t* item = &section[at];
      if (size - at < ItemHeaderSize) Fail(ENGINE_READERR);
      const auto kind = Load<std::uint16_t>(item + 4), file = Load<std::uint16_t>(item + 6);
      const auto length = Load<std::uint32_t>(item);
      const std::uint8_t* data = item + ItemHeaderSize;
      const std::uint64_t item_size =
          ItemHeaderSize + std::uint64_t{length} * (kind == Change ? 2 : 1) + (kind == File ? 2 * BeginningSize : 0);
      const auto position = Load<std::int64_t>(item + 8);
      if (item_size > size - at || position < 0 || (kind != File && file >= names.size())) Fail(ENGINE_READERR);
      if (kind == File) {
        names.resize(std::max<std::size_t>(names.size(), file + 1));
        names[file].assign(reinterpret_cast<const char*>(data) + 2 * BeginningSize, length);
      }
      if (!use(TItem{kind, position, static_cast<int>(length), data, names[file]})) break;
      at += item_size;
    }
    if (one_change && (flags & LastOfChange)) break;
  }
  return last_flags;
}

// --- Writing a change ----------------------------------------------------------------------------------------------

struct TChangeJournal::TChangedFile {
  TAbstractFile* File;
  TTableWrites* Table;
  std::string Name;
  std::int64_t OldSize, Size, LeastSize;
  TBeginning Old, New;
  std::vector<TSpan> Written = {};
  bool Disjoint = true;  // nothing is written twice or cut off
};

// Puts items into the image, and full sections into the file.
class TChangeJournal::TSections {
 public:
  TSections(TChangeJournal& journal, TPlace place, std::uint64_t flags)
      : journal_(journal), image_(journal.image_), place_(place), flags_(flags) {
    image_.assign(SectionHeaderSize, 0);
  }

  // Room for `data_size` bytes behind the item's header.
  std::uint8_t* Add(std::uint16_t kind, std::size_t file, std::int64_t position, std::size_t size,
                    std::size_t data_size) {
    if (!(flags_ & Logged) && image_.size() > SectionSize) EndSection(flags_);
    const std::size_t at = image_.size();
    image_.resize(at + ItemHeaderSize + data_size);
    std::uint8_t* item = &image_[at];
    Store<std::uint32_t>(item, static_cast<std::uint32_t>(size));
    Store<std::uint16_t>(item + 4, kind);
    Store<std::uint16_t>(item + 6, static_cast<std::uint16_t>(file));
    Store<std::int64_t>(item + 8, position);
    return item + ItemHeaderSize;
  }

  TPlace Finish() {
    EndSection(flags_ | LastOfChange);
    return place_;
  }

 private:
  void EndSection(std::uint64_t flags) {
    const std::size_t size = image_.size() - SectionHeaderSize;
    const auto sum = JournalChecksum(&image_[SectionHeaderSize], size, place_.Chain + flags);
    Store<std::uint64_t>(&image_[0], size);
    Store<std::uint64_t>(&image_[8], flags);
    Store<std::uint64_t>(&image_[16], sum);
    journal_.Write(place_.At, image_.data(), image_.size());
    place_ = {place_.At + static_cast<std::int64_t>(image_.size()), sum};
    image_.assign(SectionHeaderSize, 0);
  }

  TChangeJournal& journal_;
  std::vector<std::uint8_t>& image_;
  TPlace place_;
  std::uint64_t flags_;
};

// Also those that other programs have logged.
void TChangeJournal::FindLoggedFiles(const THeader& header) {
  if (std::exchange(known_stamp_, header.Stamp) != header.Stamp) {
    logged_files_.clear();
    known_ = {FirstSection, header.Stamp};
    grown_ = 0;
  }
  if (known_.At == header.Next.At) return;
  ForEachItem(known_, false, [&](const TItem& item) {
    if (item.Kind == File) logged_files_.insert(item.Name);
    return item.Kind == File;
  });
  known_ = header.Next;
}

bool TChangeJournal::IsLogged(const std::string& prefix, const THeader& header) {
  FindLoggedFiles(header);
  return std::any_of(logged_files_.begin(), logged_files_.end(),
                     [&](const auto& name) { return strncasecmp(name.c_str(), prefix.c_str(), prefix.size()) == 0; });
}

// What is logged is to be written again over what the disk holds now: so it must hold all that went before. And a copy
// that was made until now must not be taken for this file: it gets another time of its last write.
void TChangeJournal::BeginLogging(TAbstractFile& file, TTableWrites& table, const std::string& name) {
  if (const auto dot = name.rfind('.'); dot != name.npos && strcasecmp(name.c_str() + dot, ".DAT") == 0) {
    std::uint8_t time[8];
    if (file.Read(TimeAt, time, sizeof time) != sizeof time) Fail(ENGINE_READERR);
    Store<std::uint64_t>(time, Load<std::uint64_t>(time) + 1);
    if (!file.Write(TimeAt, time, sizeof time)) Fail(ENGINE_WRITEERR);
    table.Forget();
  }
  if (!file.Flush()) Fail(ENGINE_WRITEERR);
}

std::vector<TChangeJournal::TChangedFile> TChangeJournal::Examine(std::span<TTableWrites* const> tables, bool logged) {
  std::vector<TChangedFile> files;
  for (TTableWrites* table : tables) {
    for (const auto& write : table->writes_) {
      auto changed = std::find_if(files.begin(), files.end(), [&](const auto& f) { return f.File == write.file; });
      if (changed == files.end()) {
        std::string name = write.file->Name;
        if (name.compare(0, folder_.size(), folder_) != 0) {  // its data file is a link, and this one is not
          SetOSLastError(EACCES);
          Fail(ENGINE_OSEACCES);
        }
        name.erase(0, folder_.size());
        if (logged && logged_files_.insert(name).second) BeginLogging(*write.file, *table, name);
        const auto known = std::find_if(table->sizes_.begin(), table->sizes_.end(),
                                        [&](const auto& size) { return size.first == write.file; });
        const auto size = known != table->sizes_.end() ? known->second : write.file->GetSize();
        TBeginning old = {};
        if (const std::uint8_t* saved = table->FindSaved(*write.file, 0, BeginningSize))
          std::copy_n(saved, BeginningSize, old.data());
        else if (size < 0 || write.file->Read(0, old.data(), BeginningSize) < 0)
          Fail(ENGINE_READERR);
        changed = files.insert(files.end(), {write.file, table, std::move(name), size, size, size, old, old});
      }
      if (write.count < 0) {
        changed->Size = write.position;
        changed->LeastSize = write.contents ? 0 : std::min(changed->LeastSize, changed->Size);
        changed->Disjoint = false;
        const auto kept = write.contents ? 0 : std::min<std::int64_t>(write.position, BeginningSize);
        std::fill(changed->New.begin() + kept, changed->New.end(), std::uint8_t{0});
        if (write.contents && write.contents->Read(0, changed->New.data(), BeginningSize) < 0) Fail(ENGINE_READERR);
        continue;
      }
      changed->Written.push_back({write.position, write.position + write.count});
      changed->Size = std::max(changed->Size, write.position + write.count);
      if (write.position < BeginningSize)
        std::copy_n(write.data, std::min(write.count, BeginningSize - write.position),
                    changed->New.begin() + write.position);
    }
  }
  for (TChangedFile& file : files) {
    std::sort(file.Written.begin(), file.Written.end());
    for (std::size_t at = 1; at < file.Written.size(); ++at)
      file.Disjoint = file.Disjoint && file.Written[at].begin >= file.Written[at - 1].end;
  }
  return files;
}

// Of all that is written over or cut off.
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
      const auto end = std::min(span.end, changed.OldSize);
      for (std::int64_t at = std::max(span.begin, done); at < end;) {
        const int size = static_cast<int>(std::min<std::int64_t>(end - at, MaxItemData));
        const auto count = static_cast<std::size_t>(size);
        std::uint8_t* old = sections.Add(OldContents, i, at, count, count);
        if (const std::uint8_t* saved = changed.Table->FindSaved(*changed.File, at, size))
          std::memcpy(old, saved, count);
        else if (changed.File->Read(at, old, size) != size)
          Fail(ENGINE_READERR);
        at += size;
      }
      done = std::max(done, end);
    }
  }
}

// Old and new contents where they differ, in the order of the writes.
void TChangeJournal::AddChanges(TSections& sections, std::span<TTableWrites* const> tables,
                                const std::vector<TChangedFile>& files) {
  std::vector<std::uint8_t> buffer;
  std::size_t i = 0;
  for (const TTableWrites* table : tables) {
    for (const auto& write : table->writes_) {
      while (files[i].File != write.file) i = (i + 1) % files.size();
      const TChangedFile& changed = files[i];
      const auto over = std::clamp<std::int64_t>(changed.OldSize - write.position, 0, write.count);
      const int size = static_cast<int>(over);
      const auto add = [&](int from, int to, const std::uint8_t* old) {
        const auto count = static_cast<std::size_t>(to - from);
        std::uint8_t* data = sections.Add(Change, i, write.position + from, count, 2 * count);
        std::memcpy(data, old, count);
        std::memcpy(data + count, write.data + from, count);
      };
      if (!write.old.empty() && changed.Disjoint && over == write.count) {
        for (const TOldPart& part : write.old) add(part.At, part.At + part.Count, part.Bytes);
        continue;
      }
      const std::uint8_t* old = over == 0 ? nullptr : table->FindSaved(*write.file, write.position, over);
      if (over > 0 && !old) {
        buffer.resize(std::max(buffer.size(), static_cast<std::size_t>(over)));
        if (write.file->Read(write.position, buffer.data(), size) != size) Fail(ENGINE_READERR);
        old = buffer.data();
      }
      const auto whole = changed.Disjoint ? std::clamp<std::int64_t>(BeginningSize - write.position, 0, over) : over;
      ForEachDifference(old, write.data, size, static_cast<int>(whole),
                        [&](int from, int to) { add(from, to, old + from); });
      if (write.count == over) continue;
      const auto count = static_cast<std::size_t>(write.count - over);
      std::memcpy(sections.Add(NewContents, i, write.position + over, count, count), write.data + over, count);
    }
  }
}

// Ahead of need, and with contents: a flush then has only those to write.
void TChangeJournal::Grow(std::int64_t used) {
  if (file_.GetSize() <= used) {
    const std::vector<std::uint8_t> zeros(static_cast<std::size_t>(GrowStep - used % GrowStep));
    file_.Write(used, zeros.data(), static_cast<int>(zeros.size()));
  }
  grown_ = file_.GetSize();
}

void TChangeJournal::WriteTables(std::span<TTableWrites* const> tables) {
  std::vector<std::uint8_t> buffer;
  for (const TTableWrites* table : tables) {
    for (const auto& write : table->writes_) {
      bool done = true;
      if (write.count >= 0) {
        done = write.file->Write(write.position, write.data, static_cast<int>(write.count));
      } else {
        if (write.contents) buffer.resize(SectionSize);
        for (std::int64_t at = 0; write.contents && done && at < write.position;) {
          const int count = write.contents->Read(at, buffer.data(), static_cast<int>(buffer.size()));
          done = count > 0 && write.file->Write(at, buffer.data(), count);
          at += count;
        }
        done = done && write.file->SetSize(write.position);
      }
      if (!done) RaiseTableError(ENGINE_WRITEERR, write.file->Name, folder_);
    }
  }
}

void TChangeJournal::Save(std::span<TTableWrites* const> tables, bool flush) {
  std::lock_guard inside(access_);
  Open(true);
  TLock lock(*this);
  THeader header = ReadHeader();
  if (header.Sequence != last_own_header_) ++times_of_others_;
  for (TTableWrites* table : tables)
    if (std::exchange(table->times_of_others_, times_of_others_) != times_of_others_) table->Forget();

  std::int64_t size = 0;
  for (const TTableWrites* table : tables)
    for (const auto& write : table->writes_) size += write.count < 0 ? MaxLogged + 1 : write.count;
  // With changes in the journal, no other one may pass it by; and a table that got ahead of the journal on the disk
  // could not be told from a restored one.
  const bool logged = size <= MaxLogged && (flush || !header.IsEmpty());
  flush = flush || logged;
  if (header.State == UnderWay || header.Run != run_ || header.Next.At > (logged ? MostInJournal : FirstSection))
    Settle(header);
  if (header.IsEmpty()) header.BeginAnew();
  if (logged) FindLoggedFiles(header);

  header.State = UnderWay;
  std::vector<TChangedFile> files;
  const auto must = [&](bool done) {
    if (!done) Fail(ENGINE_WRITEERR);
  };
  try {
    must(WriteHeader(header));
    files = Examine(tables, logged);
    TSections sections(*this, header.Next, logged ? std::uint64_t{Logged} : 0);
    for (std::size_t i = 0; i < files.size(); ++i) {
      const TChangedFile& file = files[i];
      std::uint8_t* data = sections.Add(File, i, file.OldSize, file.Name.size(), 2 * BeginningSize + file.Name.size());
      std::copy_n(file.Old.data(), BeginningSize, data);
      std::copy_n(file.New.data(), BeginningSize, data + BeginningSize);
      std::memcpy(data + 2 * BeginningSize, file.Name.data(), file.Name.size());
    }
    logged ? AddChanges(sections, tables, files) : AddOldContents(sections, files);
    const TPlace end = sections.Finish();
    if (logged && end.At > grown_) Grow(end.At);
    if (flush) must(file_.Flush());

    WriteTables(tables);
    THeader after = header;
    after.State = Over;
    if (logged) after.Next = known_ = end;
    if (!logged && flush) {
      for (const TChangedFile& file : files)
        if (!file.File->Flush()) RaiseTableError(ENGINE_WRITEERR, file.File->Name, folder_);
      after.BeginAnew();
    }
    must(WriteHeader(after));
    WriteHeader(after);  // and over the one that says under way: else damage to the first would take the change back
    if (!logged && flush && !file_.Flush()) {
      // The disk may still say that it is under way. If that can't be said here, the change stays: it is complete.
      header.Sequence = after.Sequence;
      must(!WriteHeader(header));
    }
    if (!logged && end.At > MostInJournal) file_.SetSize(FirstSection);
    last_own_header_ = after.Sequence;
  } catch (...) {
    // A disk that refuses this too leaves the journal to whoever comes next.
    const int error = GetOSLastError();
    try {
      Settle(header);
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

// --- Mending -------------------------------------------------------------------------------------------------------

struct TChangeJournal::TNamedFile {
  TOSFile File;  // not open: it is gone
  std::int64_t OldSize = 0;
  std::vector<std::pair<TBeginning, TBeginning>> Beginnings = {};  // before and after each change
  bool Restored = false;  // it, or another file of its table, is not the one that was changed
};

bool TChangeJournal::Names(const std::string& prefix) {
  bool named = false;
  ForEachItem(ReadHeader().Next, true, [&](const TItem& item) {
    named = named || strncasecmp(item.Name.c_str(), prefix.c_str(), prefix.size()) == 0;
    return item.Kind == File;
  });
  return named;
}

// Opens the files that are named there.
std::uint64_t TChangeJournal::FindFiles(TPlace place, bool one_change, TNamedFiles& files) {
  const std::uint64_t flags = ForEachItem(place, one_change, [&](const TItem& item) {
    if (item.Kind != File) return false;
    TNamedFile& file = files[item.Name];
    file.OldSize = item.Position;
    auto& [before, after] = file.Beginnings.emplace_back();
    std::copy_n(item.Data, BeginningSize, before.data());
    std::copy_n(item.Data + BeginningSize, BeginningSize, after.data());
    return true;
  });
  for (auto& [name, file] : files) OpenNamedFile(file.File, folder_, name);
  return flags;
}

// Somebody may have copied a backup over the tables: it is not to be touched.
void TChangeJournal::FindRestored(TNamedFiles& files) {
  std::set<std::string> restored;
  const auto table_of = [](const std::string& name) { return LowerCase(name.substr(0, name.rfind('.'))); };
  for (auto& [name, file] : files) {
    if (!file.File.IsOpen()) continue;
    TBeginning now = {};
    if (file.File.Read(0, now.data(), BeginningSize) < 0) Fail(ENGINE_READERR);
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
bool TChangeJournal::AreWritten(TPlace place, TNamedFiles& files) {
  constexpr int PageSize = 4096;
  const auto read = [&](TNamedFile& file, std::int64_t page) {
    std::vector<std::uint8_t> bytes(PageSize);
    if (file.File.Read(page * PageSize, bytes.data(), PageSize) < 0) Fail(ENGINE_READERR);
    return bytes;
  };
  std::map<std::pair<TNamedFile*, std::int64_t>, std::vector<std::uint8_t>> pages;  // as they have to be
  ForEachItem(place, false, [&](const TItem& item) {
    TNamedFile& file = files.at(item.Name);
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

// The old contents of one change, or the new ones of all.
void TChangeJournal::WriteContents(TPlace place, bool old, TNamedFiles& files) {
  const auto must = [&](bool done) {
    if (!done) Fail(ENGINE_WRITEERR);
  };
  ForEachItem(place, old, [&](const TItem& item) {
    TNamedFile& file = files.at(item.Name);
    if (!file.File.IsOpen() || file.Restored) return true;
    if (item.Kind == Change || item.Kind == (old ? OldContents : NewContents))
      must(file.File.Write(item.Position, item.Data + (item.Kind == Change && !old ? item.Size : 0), item.Size));
    return true;
  });
  for (auto& [name, file] : files)
    if (old && file.File.IsOpen() && !file.Restored && file.File.GetSize() != file.OldSize)
      must(file.File.SetSize(file.OldSize));
}

// Leaves no change in the journal: what counts is in the tables then, and on the disk.
void TChangeJournal::Settle(THeader& header) {
  const TPlace start = {FirstSection, header.Stamp};
  TNamedFiles files, changed;
  const bool lost = header.Run != run_;
  const bool known = !lost && header.State == Over && known_stamp_ == header.Stamp && known_.At == header.Next.At;
  if (known)  // all is in the tables: only their names count
    for (const std::string& name : logged_files_) files[name];
  const bool logged = FindFiles(known ? header.Next : start, false, files) & Logged;
  if (lost && logged) {
    // The state is of no use: it was not flushed on its own.
    FindRestored(files);
    if (!writable_ && AreWritten(start, files)) return;
    if (writable_) WriteContents(start, false, files);
  } else if (writable_ && header.State == UnderWay && (!lost || header.IsEmpty())) {
    if (FindFiles(header.Next, true, changed) & LastOfChange) {
      FindRestored(changed);
      WriteContents(header.Next, true, changed);
    }
  }
  if (!writable_) Fail(ENGINE_OSEACCES);
  const auto must = [&](bool done) {
    if (!done) Fail(ENGINE_WRITEERR);
  };
  for (auto& [name, file] : files)
    if (file.File.IsOpen()) must(file.File.Flush());
  if (header.Stamp == 0) {  // a new one, and perhaps not the first of its name
    header.Stamp = static_cast<std::uint64_t>(std::chrono::system_clock::now().time_since_epoch().count());
    FlushOSFolder(path_);
  }
  if (lost) header.Stamp += 1 << 20;  // sections of later ones may be on the disk, though no header tells of them
  header.State = Over;
  header.Run = run_;
  header.BeginAnew();
  must(WriteHeader(header) && WriteHeader(header));
  must(file_.Flush());
}

bool TChangeJournal::Recover(const std::string& prefix, bool first) {
  bool recovered = false;
  const bool done = TryPatiently([&] {
    std::lock_guard inside(access_);
    if (!Open(false)) return true;
    const auto is_settled = [&](const THeader& header) {
      return header.State == Over && (!first || header.IsEmpty() || (!writable_ && header.Run == run_));
    };
    if (is_settled(ReadHeader())) return true;
    if (TLock lock(*this, false); lock) {
      THeader header = ReadHeader();
      const bool sound = header.State == Over && header.Run == run_;
      if (!sound || (first && IsLogged(prefix, header))) Settle(header);
      recovered = true;
      return true;
    }
    // Whoever writes now has locked all its tables: it is at ours only when it is putting it back.
    if (!first && !Names(prefix)) return true;
    recovered = true;
    return false;
  });
  if (!done) Fail(ENGINE_LOCKTIMEOUT);
  return recovered;
}

void TChangeJournal::Settle() {
  std::lock_guard inside(access_);
  if (!Open(false)) return;
  TLock lock(*this);
  if (THeader header = ReadHeader(); header.State == UnderWay || !header.IsEmpty()) Settle(header);
}
