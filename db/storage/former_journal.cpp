/*
 * Undoes a change to tables that was cut off, using the old contents in a journal beside them. The
 * journal is locked and read twice: first to check it and to open the files it names, then to
 * write their old contents back. It is deleted last, so that a write that fails and raises leaves
 * it there for another attempt.
 */
#include "db/storage/former_journal.h"

#include <algorithm>
#include <cerrno>
#include <memory>
#include <vector>

#include "db/storage/abstract_file.h"
#include "db/storage/bytes.h"
#include "db/storage/engine_error.h"
#include "db/storage/physical_file.h"

// A header of 32 bytes: "UNDO", state (4; 1: under way), stamp (8), bytes of all sections (8). Then sections: length
// (8), checksum with the stamp (8), items. An item: kind (4), file (4), position (8), length (8), data. Kind 1 is a
// file, with its old size and its name; 2 old contents; 3 the checksum (8 bytes) of new contents: when all of them are
// found in the files, the change was complete.

namespace {

// Journals store these numbers, so they must not change.
enum TKind : std::uint32_t { File = 1, OldContents, NewChecksum };
constexpr int HeaderSize = 32, SectionHeaderSize = 16, ItemHeaderSize = 24;

class TFormerJournal {
 public:
  TFormerJournal(const std::string& folder, TOSFile& file) : folder_(folder), file_(file) {}

  void PutBack() {
    std::uint8_t header[HeaderSize];
    if (file_.Read(0, header, HeaderSize) < HeaderSize || std::memcmp(header, "UNDO", 4) != 0 || header[4] != 1) return;
    stamp_ = Load<std::uint64_t>(header + 8);
    end_ = HeaderSize + Load<std::int64_t>(header + 16);
    bool all_new = true, checked = false;
    std::vector<std::uint8_t> now;
    const bool whole = ForEachItem([&](auto kind, auto file, auto position, auto size, const std::uint8_t* data) {
      if (kind == File) {
        const std::string name(reinterpret_cast<const char*>(data), size);
        files_.push_back({std::make_unique<TOSFile>(), position});
        // The entry stays even if the file does not open, because items name a file by its place
        // in this list; for this kind the position is the old size.
        OpenNamedFile(*files_.back().File, folder_, name);
      } else if (kind == NewChecksum && files_[file].File->IsOpen()) {
        checked = true;
        // The length comes from the journal, so the file's real size limits the buffer. A file
        // that is too short cannot hold the new contents and fails the comparison of sizes.
        now.resize(std::min(size, static_cast<std::uint64_t>(files_[file].File->GetSize())));
        all_new = all_new && now.size() == size &&
                  files_[file].File->Read(position, now.data(), static_cast<int>(size)) == static_cast<int>(size) &&
                  JournalChecksum(now.data(), size, stamp_) == Load<std::uint64_t>(data);
      }
    });
    // all_new starts as true, so it proves nothing unless at least one checksum was compared.
    if (!whole || (checked && all_new)) return;  // no table was touched yet, or it was over

    const auto must = [&](bool done) { if (!done) Fail(ENGINE_WRITEERR); };
    ForEachItem([&](auto kind, auto file, auto position, auto size, const std::uint8_t* data) {
      if (kind == OldContents && files_[file].File->IsOpen())
        must(files_[file].File->Write(position, data, static_cast<int>(size)));
    });
    // After the contents, this cuts off what the change had appended, and the flush comes before
    // the journal is deleted.
    for (const TNamedFile& file : files_)
      if (file.File->IsOpen()) must(file.File->SetSize(file.Size) && file.File->Flush());
  }

 private:
  struct TNamedFile {
    std::unique_ptr<TOSFile> File;
    std::int64_t Size;
  };

  [[noreturn]] void Fail(int code) const {
    RaiseTableError(static_cast<std::uint16_t>(code), folder_ + "Undo.journal", folder_);
  }

  // Gives the items to `use` in their order and returns false at the first damage. Earlier items
  // have been handed over by then, so tables may be written only after a full pass has returned
  // true.
  template <class TUse>
  bool ForEachItem(const TUse& use) {
    std::vector<std::uint8_t> section;
    std::uint8_t start[SectionHeaderSize];
    // `at` passes the section's header inside the loop and its items here: with 100 bytes of items
    // it goes from 32 to 48 to 148.
    for (std::int64_t at = HeaderSize; at < end_; at += static_cast<std::int64_t>(section.size())) {
      if (file_.Read(at, start, SectionHeaderSize) < SectionHeaderSize) return false;
      at += SectionHeaderSize;
      const auto size = Load<std::uint64_t>(start);
      // `at` is compared first, because a negative rest would become a huge unsigned number. The
      // limit of 2 MiB also keeps the size within an int.
      if (at > end_ || size > static_cast<std::uint64_t>(end_ - at) || size > (2 << 20)) return false;
      section.resize(size);
      if (file_.Read(at, section.data(), static_cast<int>(size)) < static_cast<int>(size)) return false;
      if (JournalChecksum(section.data(), size, stamp_) != Load<std::uint64_t>(start + 8)) return false;
      for (std::size_t item = 0; item < size;) {
        const std::uint8_t* bytes = &section[item];
        if (size - item < ItemHeaderSize) return false;
        const auto kind = Load<std::uint32_t>(bytes), file = Load<std::uint32_t>(bytes + 4);
        const auto length = Load<std::uint64_t>(bytes + 16);
        const auto room = size - item - ItemHeaderSize;
        // The length of a checksum item counts bytes in the table: for 4096 of them the journal
        // holds just 24 + 8. Items of other kinds than File must name a file that came before
        // them.
        if (room < (kind == NewChecksum ? 8 : length) || (kind != File && file >= files_.size())) return false;
        use(kind, file, Load<std::int64_t>(bytes + 8), length, bytes + ItemHeaderSize);
        item += ItemHeaderSize + (kind == NewChecksum ? 8 : length);
      }
    }
    return true;
  }

  const std::string& folder_;
  TOSFile& file_;
  std::uint64_t stamp_ = 0;
  std::int64_t end_ = 0;
  std::vector<TNamedFile> files_;
};

}  // namespace

void PutBackFormerJournal(const std::string& folder) {
  const std::string path = folder + "Undo.journal";
  TOSFile file;
  if (!OSFileExists(path) || !file.Open(path, true)) return;
  // While this process waited, the holder of the lock may have finished the work and deleted the
  // journal.
  if (!TryPatiently([&] { return file.Lock(rlExclusive, 0, 0) != slHeldByOther; }) || file.IsDeleted()) return;
  TFormerJournal(folder, file).PutBack();
  DeleteOSFile(path);
}

bool OpenNamedFile(TOSFile& file, const std::string& folder, const std::string& name) {
  const std::string path = folder + name;
  // A slash could lead out of the folder, and so could a link, which shows when the resolved path
  // differs.
  if (name.find('/') != name.npos || FindLinkedFile(path) != path) return false;
  if (file.Open(path, true)) return true;
  // Just a missing file counts as gone. Another failure gets a second try and then raises, because
  // PutBack skips files that are not open.
  if (GetOSLastError() == ENOENT) return false;
  if (!file.Open(path, false)) RaiseTableError(static_cast<std::uint16_t>(OSErrorToEngineError()), path, folder);
  return true;
}

// Results are compared with stored ones, so the arithmetic has to stay as it is.
std::uint64_t JournalChecksum(const std::uint8_t* data, std::size_t size, std::uint64_t seed) {
  constexpr std::uint64_t factor = 0x9E3779B97F4A7C15;
  const auto add = [](std::uint64_t& sum, std::uint64_t word) {
    sum = (sum ^ word) * factor;
    sum ^= sum >> 32;
  };
  // The size goes into the fourth sum because the tail is filled up with zeros: it tells data
  // apart that differ just in zeros at the end.
  std::uint64_t sums[4] = {seed, seed + 1, seed + 2, seed ^ size};  // four at a time keep the processor busy
  // 70 bytes take two rounds here and leave 6 for the last block; after 64 that block is all zeros
  // and still added.
  for (; size >= 32; data += 32, size -= 32)
    for (std::size_t i = 0; i < 4; ++i) add(sums[i], Load<std::uint64_t>(data + 8 * i));
  std::uint8_t rest[32] = {};
  std::memcpy(rest, data, size);
  for (std::size_t i = 0; i < 4; ++i) add(sums[i], Load<std::uint64_t>(rest + 8 * i));
  for (std::size_t i = 1; i < 4; ++i) add(sums[0], sums[i]);
  return sums[0];
}
