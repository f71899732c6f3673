/*
 * Brings the changes of a folder's tables into the files as a whole, or undoes them. TTableWrites
 * gathers the writes and SaveWrites passes them to TUndoJournal::Save, which first has Remember
 * copy the old contents into the journal file, then changes the tables, then marks the change as
 * over. Where the journal still says UnderWay, the next Save, Recover or Settle that gets the lock
 * calls PutBack. Within the process access_ guards the journal, between processes TLock does, and
 * the state is acted upon only once it has been read under that lock.
 */
#include "db/storage/undo_journal.h"

#include <strings.h>

#include <algorithm>
#include <cerrno>
#include <map>
#include <set>

#include "db/storage/abstract_file.h"
#include "db/storage/bytes.h"
#include "db/storage/engine_error.h"
#include "db/storage/physical_file.h"

namespace {

enum TState : std::uint32_t { Over, UnderWay, OverUnflushed };
// An item is kind, file number, position and length, then data. For File the position is the old
// size and the data is the name. For NewChecksum the length is that of the range in the table,
// while the data is an 8-byte sum.
enum TKind : std::uint32_t { File = 1, OldContents, NewChecksum };

constexpr std::uint32_t Magic = 0x4F444E55;
constexpr int HeaderSize = 32, SectionHeaderSize = 16, ItemHeaderSize = 24;
constexpr std::size_t SectionSize = 1 << 20;  // a section ends with the item that passes it
constexpr std::int64_t MaxItemData = 1 << 18;
constexpr std::int64_t KeptSize = 1 << 22;    // the journal is cut when a large change has passed
constexpr std::size_t SavedSize = 1 << 16;    // of a table's last writes, to be kept in memory

// The seed is the stamp of the change, so a section left over from an earlier change doesn't pass
// for one of this. The size goes into one of the sums because the rest is padded with zeros: 5
// bytes, and the same 5 with three zeros behind them, would otherwise give the same words.
std::uint64_t Checksum(const std::uint8_t* data, std::size_t size, std::uint64_t seed) {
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

struct TSpan {
  std::int64_t begin, end;
  bool operator<(const TSpan& other) const { return begin < other.begin; }
};

}  // namespace

// --- What a table writes -----------------------------------------------------------------------------------

bool TTableWrites::SetTable(const std::string& folder, const std::string& name) {
  journal_ = IsFolderOfAll(FindOSPath(folder)) ? nullptr : TUndoJournal::Of(folder);
  prefix_ = name + ".";
  return journal_ != nullptr;
}

// A chunk is reserved once and never outgrown, which keeps earlier pointers into it good. The
// first is small, since KeepSaved keeps nothing once there is a second.
void TTableWrites::Add(TAbstractFile& file, std::int64_t position, const void* data, int count) {
  const auto* bytes = static_cast<TConstBytes>(data);
  const auto size = static_cast<std::size_t>(count);
  if (chunks_.empty() || chunks_.back().capacity() - chunks_.back().size() < size) {
    chunks_.emplace_back();
    chunks_.back().reserve(std::max(size, chunks_.size() == 1 ? SavedSize : SectionSize));
  }
  auto& chunk = chunks_.back();
  chunk.insert(chunk.end(), bytes, bytes + count);
  const std::uint8_t* at = chunk.data() + chunk.size() - size;
  if (!writes_.empty()) {
    TWrite& last = writes_.back();
    if (last.file == &file && last.position + last.count == position && last.count >= 0 &&
        last.data + last.count == at) {
      last.count += count;
      return;
    }
  }
  writes_.push_back({&file, position, at, count});
}

void TTableWrites::AddSize(TAbstractFile& file, std::int64_t size) { writes_.push_back({&file, size, nullptr, -1}); }

void TTableWrites::Clear() {
  writes_.clear();
  if (chunks_.size() > 1) chunks_.resize(1);
  if (!chunks_.empty()) chunks_[0].clear();
}

void TTableWrites::Forget() {
  saved_.clear();
  sizes_.clear();
}

const std::uint8_t* TTableWrites::FindSaved(const TAbstractFile& file, std::int64_t position,
                                            std::int64_t size) const {
  for (const TWrite& write : saved_)
    if (write.file == &file && write.position <= position && write.position + write.count >= position + size)
      return write.data + (position - write.position);
  return nullptr;
}

void TTableWrites::KeepSaved(bool disjoint) {
  saved_.clear();
  if (!disjoint || chunks_.size() > 1) return;
  saved_.swap(writes_);
  saved_chunks_.swap(chunks_);
}

std::int64_t TTableWrites::GetSize(TAbstractFile& file) const {
  std::int64_t size = file.GetSize();
  for (const TWrite& write : writes_) {
    if (write.file != &file) continue;
    size = write.count < 0 ? write.position : std::max(size, write.position + write.count);
  }
  return size;
}

// Lays the waiting writes over what the file holds now, in the order they were added. The result
// counts against the future size: with 5,000 bytes on the disk and a write of 1,000 at 6,000, a
// read of 4,096 at 4,096 returns 2,904, with zeros from 5,000 to 6,000.
int TTableWrites::Read(TAbstractFile& file, std::int64_t position, void* buffer, int count) const {
  auto* out = static_cast<TBytes>(buffer);
  const int read = file.Read(position, buffer, count);
  if (read < 0) return read;
  std::memset(out + read, 0, static_cast<std::size_t>(count - read));
  for (const TWrite& write : writes_) {
    if (write.file != &file) continue;
    if (write.count < 0) {  // what lies behind a new size is gone
      const auto kept = std::clamp<std::int64_t>(write.position - position, 0, count);
      std::memset(out + kept, 0, static_cast<std::size_t>(count - kept));
      continue;
    }
    const auto begin = std::max(position, write.position);
    const auto end = std::min(position + count, write.position + write.count);
    if (begin < end)
      std::memcpy(out + (begin - position), write.data + (begin - write.position),
                  static_cast<std::size_t>(end - begin));
  }
  return static_cast<int>(std::clamp<std::int64_t>(GetSize(file) - position, 0, count));
}

bool TTableWrites::Recover() { return journal_ && journal_->Recover(prefix_); }
void TTableWrites::Settle() { if (journal_) journal_->Settle(); }

void SaveWrites(std::span<TTableWrites* const> tables, bool flush) {
  std::vector<TTableWrites*> waiting;
  for (TTableWrites* table : tables)
    if (!table->IsEmpty()) waiting.push_back(table);
  if (waiting.empty()) return;
  try {
    waiting.front()->journal_->Save(waiting, flush);
  } catch (...) {
    // Remember may already have noted the sizes that the files were to get, so these must go. The
    // writes themselves stay for another try.
    for (TTableWrites* table : waiting) table->Forget();
    throw;
  }
  for (TTableWrites* table : waiting) table->Clear();
}

// --- The journal -------------------------------------------------------------------------------------------

struct TUndoJournal::THeader {
  std::uint32_t State = Over;
  std::uint64_t Stamp = 0;
  std::int64_t Size = 0;
};

struct TUndoJournal::TChangedFile {
  TAbstractFile* File;
  TTableWrites* Table;
  std::int64_t OldSize, Size, LeastSize;
  std::vector<TSpan> Written;
};

// Puts items into the image, and full sections into the file.
class TUndoJournal::TItems {
 public:
  TItems(TUndoJournal& journal, std::uint64_t stamp) : journal_(journal), image_(journal.image_), stamp_(stamp) {
    image_.assign(HeaderSize, 0);
    BeginSection();
  }

  // Returns where the item's data goes, already zeroed. The place holds only until the next Add,
  // which may move the image or write it out. The size is checked before an item is added, so a
  // section exceeds SectionSize by one item at most, which is what ForEachItem allows for.
  std::uint8_t* Add(std::uint32_t kind, std::uint32_t file, std::int64_t position, std::int64_t size) {
    if (image_.size() > SectionSize) {
      EndSection();
      WriteImage();
      BeginSection();
    }
    const std::size_t at = image_.size();
    image_.resize(at + ItemHeaderSize + static_cast<std::size_t>(size));
    std::uint8_t* item = &image_[at];
    Store<std::uint32_t>(item, kind);
    Store<std::uint32_t>(item + 4, file);
    Store<std::int64_t>(item + 8, position);
    Store<std::int64_t>(item + 16, size);
    return item + ItemHeaderSize;
  }

  // The header last, since it makes the journal count; with the sections in one write when they are few. Their size.
  std::int64_t Finish() {
    EndSection();
    // Taken before WriteImage moves written_. For one file with a name of 5 bytes and one old
    // piece of 4,096 it is 32 + 16 + 29 + 4,120 = 4,197, and the header names the 4,165 behind
    // itself.
    const std::int64_t size = written_ + static_cast<std::int64_t>(image_.size());
    std::uint8_t header[HeaderSize] = {};
    Store<std::uint32_t>(header, Magic);
    Store<std::uint32_t>(header + 4, UnderWay);
    Store<std::uint64_t>(header + 8, stamp_);
    Store<std::int64_t>(header + 16, size - HeaderSize);
    if (written_ == 0) {
      std::memcpy(image_.data(), header, HeaderSize);
      Write(0, image_.data(), image_.size());
    } else {
      WriteImage();
      Write(0, header, HeaderSize);
    }
    return size;
  }

 private:
  void BeginSection() {
    section_ = image_.size();
    image_.resize(section_ + SectionHeaderSize);
  }
  void EndSection() {
    std::uint8_t* section = &image_[section_];
    const std::size_t size = image_.size() - section_ - SectionHeaderSize;
    Store<std::uint64_t>(section, size);
    Store<std::uint64_t>(section + 8, Checksum(section + SectionHeaderSize, size, stamp_));
  }
  void WriteImage() {
    // The header's place is skipped in the file: what stands there says that the earlier change is
    // over, and has to until all sections are written.
    const std::size_t header = written_ == 0 ? HeaderSize : 0;
    Write(written_ + static_cast<std::int64_t>(header), image_.data() + header, image_.size() - header);
    written_ += static_cast<std::int64_t>(image_.size());
    image_.clear();
  }
  void Write(std::int64_t at, const void* data, std::size_t count) {
    if (!journal_.file_.Write(at, data, static_cast<int>(count))) journal_.Fail(ENGINE_WRITEERR);
  }

  TUndoJournal& journal_;
  std::vector<std::uint8_t>& image_;
  std::uint64_t stamp_;
  std::size_t section_ = 0;
  std::int64_t written_ = 0;
};

// Keeps the other processes out of the journal.
class TUndoJournal::TLock {
 public:
  explicit TLock(TUndoJournal& journal, bool wait = true) : file_(journal.file_) {
    const auto attempt = [&] { return file_.Lock(rlExclusive, 0, 0) != slHeldByOther; };
    held_ = wait ? TryPatiently(attempt) : attempt();
  }
  ~TLock() { if (held_) file_.Unlock(0, 0); }
  TLock(const TLock&) = delete;
  TLock& operator=(const TLock&) = delete;
  explicit operator bool() const { return held_; }

 private:
  TOSFile& file_;
  bool held_ = false;
};

// One object per path in this process, so that the tables of a folder share access_ and failed_.
// The map holds weak pointers: the journal goes with the last table that uses it, unless SetFailed
// keeps it.
std::shared_ptr<TUndoJournal> TUndoJournal::Of(const std::string& folder) {
  static std::mutex access;
  static std::map<std::string, std::weak_ptr<TUndoJournal>> journals;
  std::lock_guard inside(access);
  const std::string path = FindOSPath(folder + "Undo.journal");
  auto& known = journals[path];
  auto journal = known.lock();
  if (!journal) known = journal = std::make_shared<TUndoJournal>(path);
  return journal;
}

TUndoJournal::TUndoJournal(const std::string& path)
    : path_(path), folder_(path.substr(0, path.rfind('/') + 1)) {}

void TUndoJournal::Fail(int code) const {
  RaiseTableError(static_cast<std::uint16_t>(code), path_, folder_);
}

// False: there is none, and none is wanted.
bool TUndoJournal::Open(bool create) {
  // A deleted journal that is still open would take writes that nobody finds under its name.
  if (create && file_.IsOpen() && file_.IsDeleted()) file_.Close();
  if (file_.IsOpen() && (writable_ || !create)) return true;
  writable_ = create ? file_.Create(path_, false) : file_.Open(path_, true);
  if (writable_) return true;
  if (create) Fail(GetOSLastError() == ENOSPC || GetOSLastError() == EDQUOT ? ENGINE_WRITEERR : OSErrorToEngineError());
  // Read-only is enough to see whether a change is under way; PutBack then refuses with
  // ENGINE_OSEACCES.
  return GetOSLastError() != ENOENT && file_.Open(path_, false);
}

TUndoJournal::THeader TUndoJournal::ReadHeader() {
  std::uint8_t bytes[HeaderSize];
  if (file_.Read(0, bytes, HeaderSize) < HeaderSize || Load<std::uint32_t>(bytes) != Magic) return {};
  return {Load<std::uint32_t>(bytes + 4), Load<std::uint64_t>(bytes + 8), Load<std::int64_t>(bytes + 16)};
}

void TUndoJournal::SetState(std::uint32_t state) {
  if (!file_.Write(4, &state, sizeof state)) Fail(ENGINE_WRITEERR);
}

// Calls use(kind, file, position, size, data). False: the journal was cut off while it was made, or `use` said so.
template <class TUse>
bool TUndoJournal::ForEachItem(const THeader& header, const TUse& use) {
  std::vector<std::uint8_t> section;
  std::uint8_t start[SectionHeaderSize];
  for (std::int64_t at = HeaderSize, end = HeaderSize + header.Size; at < end;) {
    if (file_.Read(at, start, SectionHeaderSize) < SectionHeaderSize) return false;
    const auto size = Load<std::uint64_t>(start);
    at += SectionHeaderSize;
    if (size > static_cast<std::uint64_t>(end - at) || size > SectionSize + MaxItemData + ItemHeaderSize) return false;
    section.resize(size);
    if (file_.Read(at, section.data(), static_cast<int>(size)) < static_cast<int>(size)) return false;
    // A section is checked as a whole before its items are used, but by then those of earlier
    // sections have been. That is why PutBack goes through once without writing.
    if (Checksum(section.data(), size, header.Stamp) != Load<std::uint64_t>(start + 8)) return false;
    for (std::size_t item = 0; item < size;) {
      const std::uint8_t* bytes = &section[item];
      const auto kind = Load<std::uint32_t>(bytes);
      const auto length = Load<std::int64_t>(bytes + 16);
      if (!use(kind, Load<std::uint32_t>(bytes + 4), Load<std::int64_t>(bytes + 8), length, bytes + ItemHeaderSize))
        return false;
      // The length of a checksum item tells how much of the table it covers, not how far the next
      // item is.
      item += ItemHeaderSize + static_cast<std::size_t>(kind == NewChecksum ? 8 : length);
    }
    at += static_cast<std::int64_t>(size);
  }
  return true;
}

bool TUndoJournal::Names(const std::string& prefix) {
  bool named = false;
  ForEachItem(ReadHeader(), [&](auto kind, auto, auto, auto size, const std::uint8_t* data) {
    const std::string name(reinterpret_cast<const char*>(data), kind == File ? static_cast<std::size_t>(size) : 0);
    named = named || strncasecmp(name.c_str(), prefix.c_str(), prefix.size()) == 0;
    return kind == File;
  });
  return named;
}

bool TUndoJournal::Recover(const std::string& prefix) {
  bool recovered = false;
  const bool done = TryPatiently([&] {
    std::lock_guard inside(access_);
    if (!Open(false) || ReadHeader().State != UnderWay) return true;
    // Doesn't wait, since a change that leaves this table alone needn't hold it up.
    if (TLock lock(*this, false); lock) {
      // Read again under the lock, as the holder may have finished meanwhile. The answer is true
      // either way, because the files may have changed since the first look.
      if (ReadHeader().State == UnderWay) PutBack();
      recovered = true;
      return true;
    }
    // Whoever writes now has locked all its tables: it is at ours only when it is putting it back.
    if (!Names(prefix)) return true;
    recovered = true;
    return false;
  });
  if (!done) Fail(ENGINE_LOCKTIMEOUT);
  return recovered;
}

void TUndoJournal::Settle() {
  std::lock_guard inside(access_);
  if (!Open(false)) return;
  TLock lock(*this);
  if (!lock) Fail(ENGINE_LOCKTIMEOUT);
  if (ReadHeader().State == UnderWay) PutBack();
  // OverUnflushed may not have reached the disk, which could then still say UnderWay and bring old
  // contents into files that have been replaced since. PutBack ends with a flushed Over, so
  // nothing is left to do after it.
  if (ReadHeader().State != OverUnflushed) return;
  SetState(Over);
  if (!file_.Flush()) Fail(ENGINE_WRITEERR);
}

// All tables may be closed before the disk lets the change be put back: this process goes on knowing that it has to go.
void TUndoJournal::SetFailed(bool failed) {
  static std::mutex access;
  static std::set<std::shared_ptr<TUndoJournal>> journals;
  if (failed_ == failed) return;
  std::lock_guard inside(access);
  failed_ = failed;
  if (failed)
    journals.insert(shared_from_this());
  else
    journals.erase(shared_from_this());
}

// Needs access_, the lock and a header that says UnderWay. The first pass opens the files, finds
// out whether the journal is whole and compares the new contents with their sums; the second
// writes the old contents back.
void TUndoJournal::PutBack() {
  if (!writable_) Fail(ENGINE_OSEACCES);
  const THeader header = ReadHeader();
  struct TTarget { std::unique_ptr<TOSFile> File; std::int64_t Size; };
  std::vector<TTarget> targets;  // without a file: it is gone

  bool all_new = true, checked = false;
  std::vector<std::uint8_t> now;
  const bool complete = ForEachItem(header, [&](auto kind, auto file, auto position, auto size, const auto* data) {
    if (kind == File) {
      const std::string name(reinterpret_cast<const char*>(data), static_cast<std::size_t>(size));
      auto opened = std::make_unique<TOSFile>();
      if (!opened->Open(name[0] == '/' ? name : folder_ + name, true)) {
        if (GetOSLastError() != ENOENT) Fail(OSErrorToEngineError());
        opened.reset();
      }
      // Remember numbers the files in the order of their File items, so the index here is the
      // number that later items carry. A file that is gone must therefore keep its place.
      targets.push_back({std::move(opened), position});
    } else if (kind == NewChecksum && all_new && targets[file].File) {
      checked = true;
      now.resize(static_cast<std::size_t>(size));
      all_new = targets[file].File->Read(position, now.data(), static_cast<int>(size)) == size &&
                Checksum(now.data(), now.size(), header.Stamp) == Load<std::uint64_t>(data);
    }
    return true;
  });

  // With `flush` the journal is on the disk before a table changes, so a power cut that leaves it
  // incomplete leaves nothing to undo. A change whose sums all match has arrived and stays.
  // Without sums, or after a save that failed in this process, the old contents go back.
  if (complete && (failed_ || !checked || !all_new)) {
    const auto must = [&](bool done) { if (!done) Fail(ENGINE_WRITEERR); };
    ForEachItem(header, [&](auto kind, auto file, auto position, auto size, const auto* data) {
      if (kind == OldContents && targets[file].File)
        must(targets[file].File->Write(position, data, static_cast<int>(size)));
      return true;
    });
    // Comes after the contents, which may have lengthened a file again. One that had 8,192 bytes
    // and was grown to 12,288 is cut back to 8,192.
    for (const auto& target : targets)
      if (target.File && target.File->GetSize() != target.Size) must(target.File->SetSize(target.Size));
    for (const auto& target : targets)
      if (target.File) must(target.File->Flush());
  }
  // Not before the files are flushed: a power cut could otherwise leave them half restored, with a
  // journal that no longer asks for it.
  SetState(Over);
  if (!file_.Flush()) Fail(ENGINE_WRITEERR);
  SetFailed(false);
}

// Writes the journal of the change and returns its size. `disjoint`: nothing is written twice or cut off.
std::int64_t TUndoJournal::Remember(std::span<TTableWrites* const> tables, bool flush, std::uint64_t stamp,
                                    bool& disjoint) {
  disjoint = true;
  std::vector<TChangedFile> files;
  for (TTableWrites* table : tables) {
    for (const auto& write : table->writes_) {
      auto changed = std::find_if(files.begin(), files.end(), [&](const auto& f) { return f.File == write.file; });
      if (changed == files.end()) {
        const auto known = std::find_if(table->sizes_.begin(), table->sizes_.end(),
                                        [&](const auto& size) { return size.first == write.file; });
        const auto size = known != table->sizes_.end() ? known->second : write.file->GetSize();
        if (size < 0) Fail(ENGINE_READERR);
        changed = files.insert(files.end(), {write.file, table, size, size, size, {}});
      }
      if (write.count < 0) {
        changed->Size = write.position;
        changed->LeastSize = std::min(changed->LeastSize, changed->Size);
        disjoint = false;
      } else {
        changed->Written.push_back({write.position, write.position + write.count});
        changed->Size = std::max(changed->Size, write.position + write.count);
      }
    }
  }

  TItems items(*this, stamp);
  for (std::uint32_t i = 0; i < files.size(); ++i) {
    std::string name = files[i].File->Name;
    if (name.compare(0, folder_.size(), folder_) == 0) name.erase(0, folder_.size());
    std::memcpy(items.Add(File, i, files[i].OldSize, static_cast<std::int64_t>(name.size())), name.data(),
                name.size());
  }
  for (std::uint32_t i = 0; i < files.size(); ++i) {
    TChangedFile& changed = files[i];
    auto& written = changed.Written;
    std::sort(written.begin(), written.end());
    for (std::size_t at = 1; at < written.size(); ++at)
      disjoint = disjoint && written[at].begin >= written[at - 1].end;
    // What is cut off is lost without being written, so it joins the spans. For a file of 10,000
    // cut to 6,000, with a write from 5,000 to 7,000, these are 5,000 to 7,000 and 6,000 to
    // 10,000. The order by begin and `done` let the second start at 7,000, so no byte is stored
    // twice.
    if (changed.LeastSize < changed.OldSize) {
      written.push_back({changed.LeastSize, changed.OldSize});
      std::sort(written.begin(), written.end());
    }
    std::int64_t done = 0;
    for (const TSpan& span : written) {
      // Behind the old size there is nothing to remember; PutBack removes it by setting the size.
      const auto end = std::min(span.end, changed.OldSize);
      for (std::int64_t at = std::max(span.begin, done); at < end;) {
        const int size = static_cast<int>(std::min(end - at, MaxItemData));
        std::uint8_t* old = items.Add(OldContents, i, at, size);
        if (const std::uint8_t* saved = changed.Table->FindSaved(*changed.File, at, size))
          std::memcpy(old, saved, static_cast<std::size_t>(size));
        else if (changed.File->Read(at, old, size) != size)
          Fail(ENGINE_READERR);
        at += size;
      }
      done = std::max(done, end);
    }
  }
  // Sums can show that a change has arrived only when no write covers another and no size is set.
  // Otherwise there are none, and PutBack undoes the change.
  if (flush && disjoint) {
    for (const TTableWrites* table : tables) {
      for (const auto& write : table->writes_) {
        std::uint32_t file = 0;
        while (files[file].File != write.file) ++file;
        std::uint8_t* sum = items.Add(NewChecksum, file, write.position, 8);
        // Puts the length of the range in place of the 8 that Add stored. The section's own
        // checksum is made later, in EndSection, and so covers it.
        Store<std::int64_t>(sum - 8, write.count);
        Store<std::uint64_t>(sum, Checksum(write.data, static_cast<std::size_t>(write.count), stamp));
      }
    }
  }
  for (TTableWrites* table : tables) table->sizes_.clear();
  // Noted before the files have these sizes, which is why a failed save has to be followed by
  // Forget.
  for (const TChangedFile& changed : files) changed.Table->sizes_.emplace_back(changed.File, changed.Size);
  return items.Finish();
}

void TUndoJournal::Save(std::span<TTableWrites* const> tables, bool flush) {
  std::lock_guard inside(access_);
  Open(true);
  TLock lock(*this);
  if (!lock) Fail(ENGINE_LOCKTIMEOUT);
  THeader header = ReadHeader();
  if (header.State == UnderWay) PutBack();
  // The last change was flushed. Were the disk still to say that it is under way when later ones have reached the
  // files, it would be put back over them.
  if (header.State == OverUnflushed && !flush && !file_.Flush()) Fail(ENGINE_WRITEERR);

  bool disjoint = false;
  std::int64_t size = 0;
  try {
    size = Remember(tables, flush, header.Stamp + 1, disjoint);
    // The journal must be on the disk before the first table changes, or a power cut could leave
    // new contents with no old ones to put back.
    if (flush && !file_.Flush()) Fail(ENGINE_WRITEERR);
    if (flush && header.Stamp == 0) FlushOSFolder(path_);  // the journal is new
  } catch (...) {
    // No table has changed, and nothing may come back from here: neither this change nor the one before it.
    const int error = GetOSLastError();
    // An empty journal reads as Over with stamp 0, so a half-written one isn't taken for a change.
    // The error was fetched first because these calls may replace it.
    file_.SetSize(0);
    file_.Flush();
    SetOSLastError(error);
    throw;
  }

  try {
    std::vector<TAbstractFile*> changed;
    for (const TTableWrites* table : tables) {
      for (const auto& write : table->writes_) {
        const bool done = write.count < 0 ? write.file->SetSize(write.position)
                                          : write.file->Write(write.position, write.data,
                                                              static_cast<int>(write.count));
        if (!done) RaiseTableError(ENGINE_WRITEERR, write.file->Name, folder_);
        if (changed.empty() || changed.back() != write.file) changed.push_back(write.file);
      }
    }
    if (flush) {
      std::sort(changed.begin(), changed.end());
      changed.erase(std::unique(changed.begin(), changed.end()), changed.end());
      for (TAbstractFile* file : changed)
        if (!file->Flush()) RaiseTableError(ENGINE_WRITEERR, file->Name, folder_);
    }
    if (flush && disjoint) {
      // All new contents in the files say as much as this state: the change is done even if it can't be written.
      constexpr std::uint32_t state = OverUnflushed;
      // Left unflushed: after a power cut the disk may say UnderWay, and PutBack then finds all
      // sums right and leaves the tables alone. The flush is made up for by the next Save or by
      // Settle.
      file_.Write(4, &state, sizeof state);
    } else {
      // Here no sums vouch for the change, and PutBack would undo it if the disk went on saying
      // UnderWay. So with `flush` this state is flushed too.
      SetState(Over);
      if (flush && !file_.Flush()) Fail(ENGINE_WRITEERR);
    }
  } catch (...) {
    // A disk that refuses this too leaves the journal to whoever comes next.
    const int error = GetOSLastError();
    // Set first, so that PutBack doesn't take the change for complete: after a failed flush the
    // files may read back as new although the disk lacks the contents.
    SetFailed(true);
    try {
      // The failure may have come after Over was written, in the flush that follows it.
      SetState(UnderWay);
      PutBack();
    } catch (const EEngineError&) {
    }
    SetOSLastError(error);
    throw;
  }
  // The header stays for its stamp, from which the next change counts on.
  if (size > KeptSize) file_.SetSize(HeaderSize);
  for (TTableWrites* table : tables) table->KeepSaved(disjoint);
}
