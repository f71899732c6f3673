#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "db/storage/table_writes.h"
#include "platform/core/os_file.h"

// How large the journal gets before the tables are flushed. Tests lower it.
inline std::int64_t MostInJournal = 16 << 20;

// The file "Changes.journal" beside the tables: docs/change_journal.md tells how it works and what is in it. A change
// that has to last through a power cut is written there with old and new contents and flushed; the tables themselves
// are flushed only now and then. Other changes, and large ones, leave their old contents there while they are made.
//
// Whoever writes has the journal locked, after his tables.
class TChangeJournal {
 public:
  static std::shared_ptr<TChangeJournal> Of(const std::string& folder);  // one for each folder
  explicit TChangeJournal(const std::string& path);
  ~TChangeJournal();

  bool Recover(const std::string& prefix, bool first);
  void Settle();
  void Save(std::span<TTableWrites* const> tables, bool flush);

 private:
  // Where a section begins, and the checksum of the one before it.
  struct TPlace {
    std::int64_t At;
    std::uint64_t Chain;
  };
  struct THeader;
  struct TChangedFile;
  struct TNamedFile;
  struct TItem;
  class TSections;
  class TLock;
  using TNamedFiles = std::map<std::string, TNamedFile>;

  bool Open(bool create);
  THeader ReadHeader();
  bool WriteHeader(THeader& header);
  int Read(std::int64_t at, void* data, std::size_t count);
  void Write(std::int64_t at, const void* data, std::size_t count);
  [[noreturn]] void Fail(int code) const;

  std::vector<TChangedFile> Examine(std::span<TTableWrites* const> tables, bool logged);
  void FindLoggedFiles(const THeader& header);
  bool IsLogged(const std::string& prefix, const THeader& header);
  void BeginLogging(TAbstractFile& file, TTableWrites& table, const std::string& name);
  void AddOldContents(TSections& sections, std::vector<TChangedFile>& files);
  void AddChanges(TSections& sections, std::span<TTableWrites* const> tables, const std::vector<TChangedFile>& files);
  void Grow(std::int64_t used);
  void WriteTables(std::span<TTableWrites* const> tables);

  template <class TUse>
  std::uint64_t ForEachItem(TPlace place, bool one_change, const TUse& use);
  bool Names(const std::string& prefix);
  std::uint64_t FindFiles(TPlace place, bool one_change, TNamedFiles& files);
  void FindRestored(TNamedFiles& files);
  bool AreWritten(TPlace place, TNamedFiles& files);
  void WriteContents(TPlace place, bool old, TNamedFiles& files);
  void Settle(THeader& header);

  std::mutex access_;
  std::string path_, folder_;
  TOSFile file_;
  bool writable_ = false;
  std::chrono::steady_clock::time_point look_again_ = {};  // whether the file is still there
  std::uint64_t run_;
  std::vector<std::uint8_t> image_;  // of a section, while it is made

  std::set<std::string> logged_files_;  // since the journal began anew, as far as it is known
  TPlace known_ = {};
  std::uint64_t known_stamp_ = 0;
  std::int64_t grown_ = 0;  // the file's size, or less

  std::uint64_t last_own_header_ = 0;
  int times_of_others_ = 0;  // raised when others have written since
};

// Of the header and of each section.
std::uint64_t JournalChecksum(const std::uint8_t* data, std::size_t size, std::uint64_t seed);
