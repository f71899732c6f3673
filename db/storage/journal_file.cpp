#include "db/storage/journal_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>

#include "db/storage/abstract_file.h"
#include "db/storage/data_file.h"
#include "db/storage/physical_file.h"
#include "db/values/bytes.h"
#include "db/values/engine_error.h"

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

constexpr std::uint32_t Magic = 0x474E4843;
constexpr int HeaderSize = 56, SecondHeader = 512, SectionHeaderSize = 24, ItemHeaderSize = 16;
constexpr std::size_t SectionSize = 1 << 20;  // old contents begin a new section when they pass it

constexpr std::uint64_t MaxSection = 16 << 20;  // more: it is none
constexpr std::size_t WindowSize = 1 << 16;     // for reading
constexpr std::int64_t GrowStep = 1 << 18;      // a flush is faster when the file need not grow
constexpr std::uint32_t MaxFileName = 255;

}  // namespace

TJournalFile::TJournalFile(const std::string& path) : path_(path), folder_(path.substr(0, path.rfind('/') + 1)) {}

void TJournalFile::Fail(int code) const { RaiseTableError(static_cast<std::uint16_t>(code), path_, folder_); }

bool TJournalFile::Open(bool create) {
  // When somebody has deleted it, others go on with a new one. To look before each reading would cost too much.
  if (const auto now = std::chrono::steady_clock::now(); file_.IsOpen() && (create || now >= look_again_)) {
    look_again_ = now + std::chrono::milliseconds(100);
    if (file_.IsDeleted()) file_.Close();
  }
  if (file_.IsOpen() && (writable_ || !create)) return true;
  // Somebody's trap: what a link leads to would be written over, or made.
  if (std::error_code error; std::filesystem::is_symlink(path_, error) && !DeleteOSFile(path_))
    Fail(OSErrorToEngineError());
  // Another user's, perhaps. With nothing in it, it is as good as none; and another copy may just have deleted it.
  const auto is_nothing = [&] {
    std::error_code error;
    return GetOSLastError() == EACCES &&
           (std::filesystem::file_size(path_, error) <= FirstSection || error == std::errc::no_such_file_or_directory);
  };
  writable_ = create ? file_.Create(path_, false) : file_.Open(path_, true);
  if (create && !writable_ && is_nothing()) {
    DeleteOSFile(path_);  // unless another copy of the program has just done so, and made a new one
    writable_ = file_.Create(path_, false);
  }
  if (writable_) return true;
  if (create) Fail(GetOSLastError() == ENOSPC || GetOSLastError() == EDQUOT ? ENGINE_WRITEERR : OSErrorToEngineError());
  if (GetOSLastError() == ENOENT) return false;
  if (file_.Open(path_, false)) return true;
  if (!is_nothing()) Fail(OSErrorToEngineError());
  return false;
}

TJournalFile::THeader TJournalFile::ReadHeader() {
  std::uint8_t bytes[SecondHeader + HeaderSize] = {};
  Read(0, bytes, sizeof bytes);
  THeader header;
  for (const std::uint8_t* at : {bytes, bytes + SecondHeader}) {
    const auto sequence = Load<std::uint64_t>(at + 8);
    const auto next = Load<std::int64_t>(at + 24);
    if (Load<std::uint32_t>(at) != Magic || sequence < header.Sequence || next < FirstSection ||
        next > MaxTableFileSize || Load<std::uint64_t>(at + 48) != JournalChecksum(at, 48, Magic))
      continue;
    header = {Load<std::uint32_t>(at + 4),
              sequence,
              Load<std::uint64_t>(at + 16),
              {next, Load<std::uint64_t>(at + 32)},
              Load<std::uint64_t>(at + 40)};
  }
  return header;
}

// Writes over the older one of the two headers: when it is cut off, the other one holds.
bool TJournalFile::WriteHeader(THeader& header) {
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

int TJournalFile::Read(std::int64_t at, void* data, std::size_t count) {
  const int read = file_.Read(at, data, static_cast<int>(count));
  if (read < 0) Fail(ENGINE_READERR);
  return read;
}

void TJournalFile::Write(std::int64_t at, const void* data, std::size_t count) {
  if (!file_.Write(at, data, static_cast<int>(count))) Fail(ENGINE_WRITEERR);
}

std::uint64_t TJournalFile::ForEachItem(TPlace place, bool one_change, const std::function<bool(const TItem&)>& use) {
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
      if (item_size > size - at || position < 0 || position > MaxTableFileSize ||
          (kind == File ? length > MaxFileName : file >= names.size()))
        Fail(ENGINE_READERR);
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

std::int64_t TJournalFile::Grow(std::int64_t used) {
  if (file_.GetSize() <= used) {
    const std::vector<std::uint8_t> zeros(static_cast<std::size_t>(GrowStep - used % GrowStep));
    file_.Write(used, zeros.data(), static_cast<int>(zeros.size()));
  }
  return file_.GetSize();
}

// --- Lock ----------------------------------------------------------------------------------------------------------

TJournalFile::TLock::TLock(TJournalFile& journal, bool wait) : file_(journal.file_) {
  const auto attempt = [&] { return file_.Lock(rlExclusive, 0, 0) != slHeldByOther; };
  held_ = wait ? TryPatiently(attempt) : attempt();
  if (wait && !held_) journal.Fail(ENGINE_LOCKTIMEOUT);
}

TJournalFile::TLock::~TLock() {
  if (held_) file_.Unlock(0, 0);
}

// --- Sections ------------------------------------------------------------------------------------------------------

TJournalFile::TSections::TSections(TJournalFile& journal, TPlace place, std::uint64_t flags)
    : journal_(journal), image_(journal.image_), place_(place), flags_(flags) {
  image_.assign(SectionHeaderSize, 0);
}

std::uint8_t* TJournalFile::TSections::Add(std::uint16_t kind, std::size_t file, std::int64_t position,
                                           std::size_t size, std::size_t data_size) {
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

TJournalFile::TPlace TJournalFile::TSections::Finish() {
  EndSection(flags_ | LastOfChange);
  return place_;
}

void TJournalFile::TSections::EndSection(std::uint64_t flags) {
  const std::size_t size = image_.size() - SectionHeaderSize;
  const auto sum = JournalChecksum(&image_[SectionHeaderSize], size, place_.Chain + flags);
  Store<std::uint64_t>(&image_[0], size);
  Store<std::uint64_t>(&image_[8], flags);
  Store<std::uint64_t>(&image_[16], sum);
  journal_.Write(place_.At, image_.data(), image_.size());
  place_ = {place_.At + static_cast<std::int64_t>(image_.size()), sum};
  image_.assign(SectionHeaderSize, 0);
}
