#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/core/os_file.h"

// The file "Changes.journal" as docs/change_journal.md draws it: a header, and behind it changes, each in one or more
// sections of items. What goes into a change, and when it is taken back, is in change_journal.h.
//
//   journal.Open(true);
//   TJournalFile::TLock lock(journal);
//   TJournalFile::THeader header = journal.ReadHeader();
//   TJournalFile::TSections sections(journal, header.Next, 0);
//   std::memcpy(sections.Add(TJournalFile::OldContents, 0, position, size, size), old, size);
//   sections.Finish();
//
// Where nothing else is said, what the system refuses is raised.
class TJournalFile {
 public:
  static constexpr std::int64_t FirstSection = 4096;

  // By its first bytes a file shows that it is the one that was changed: in the three headers they have the change
  // counter, and in ".DAT" the time of the last write.
  static constexpr int BeginningSize = 40;
  using TBeginning = std::array<std::uint8_t, BeginningSize>;

  enum TState : std::uint32_t { Over, UnderWay };
  enum TItemKind : std::uint16_t { File = 1, OldContents, NewContents, Change };
  enum TSectionFlags : std::uint64_t { LastOfChange = 1, Logged = 2, Whole = 4 };

  // Where a section begins, and the checksum of the one before it.
  struct TPlace {
    std::int64_t At;
    std::uint64_t Chain;
  };

  struct THeader {
    std::uint32_t State = Over;
    std::uint64_t Sequence = 0;       // of the headers
    std::uint64_t Stamp = 0;          // another one whenever the journal begins anew; 0: there is none
    TPlace Next = {FirstSection, 0};  // for the next change, or of the one under way
    std::uint64_t Run = 0;            // GetDiskRun

    bool IsEmpty() const { return Next.At == FirstSection; }
    void BeginAnew() { Next = {FirstSection, ++Stamp}; }
  };

  struct TItem {
    std::uint16_t Kind;
    std::int64_t Position;
    int Size;
    const std::uint8_t* Data;
    const std::string& Name;  // of the file
  };

  // Keeps the other processes out of the journal. Without `wait` it may not get it.
  class TLock {
   public:
    explicit TLock(TJournalFile& journal, bool wait = true);
    ~TLock();
    TLock(const TLock&) = delete;
    TLock& operator=(const TLock&) = delete;
    explicit operator bool() const { return held_; }

   private:
    TOSFile& file_;
    bool held_ = false;
  };

  // Writes one change. It gathers items in memory, and puts full sections into the file.
  class TSections {
   public:
    TSections(TJournalFile& journal, TPlace place, std::uint64_t flags);

    // Room for `data_size` bytes behind the item's header, until the next call.
    std::uint8_t* Add(std::uint16_t kind, std::size_t file, std::int64_t position, std::size_t size,
                      std::size_t data_size);
    TPlace Finish();  // where the next change begins

   private:
    void EndSection(std::uint64_t flags);

    TJournalFile& journal_;
    std::vector<std::uint8_t>& image_;
    TPlace place_;
    std::uint64_t flags_;
  };

  explicit TJournalFile(const std::string& path);
  const std::string& Path() const { return path_; }
  const std::string& Folder() const { return folder_; }  // with "/" at its end

  bool Open(bool create);  // false: there is none, and none is wanted
  bool IsOpen() const { return file_.IsOpen(); }
  bool IsWritable() const { return writable_; }

  THeader ReadHeader();
  bool WriteHeader(THeader& header);  // false: the system refuses

  // Calls use(item) for the sections from `place` on, as long as they are whole; for one change only, if asked so. It
  // answers whether it wants the rest of the section. The flags of the last section; 0: not even one is whole.
  std::uint64_t ForEachItem(TPlace place, bool one_change, const std::function<bool(const TItem&)>& use);

  std::int64_t GetSize() const { return file_.GetSize(); }
  bool SetSize(std::int64_t size) { return file_.SetSize(size); }
  bool Flush() { return file_.Flush(); }

  // Makes the file larger, ahead of need and with contents: a flush then has only those to write. Answers the new size.
  std::int64_t Grow(std::int64_t used);

  [[noreturn]] void Fail(int code) const;  // the engine error, with the journal's name

 private:
  int Read(std::int64_t at, void* data, std::size_t count);
  void Write(std::int64_t at, const void* data, std::size_t count);

  std::string path_, folder_;
  TOSFile file_;
  bool writable_ = false;
  std::chrono::steady_clock::time_point look_again_ = {};  // whether the file is still there
  std::vector<std::uint8_t> image_;                        // of a section, while it is made
};

// The checksum of a header, and of each section.
std::uint64_t JournalChecksum(const std::uint8_t* data, std::size_t size, std::uint64_t seed);
