#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "db/storage/journal_file.h"
#include "db/storage/table_writes.h"
#include "db/values/engine_error.h"

// How large the journal gets before the tables are flushed. Tests lower it.
inline std::int64_t MostInJournal = 16 << 20;

// Makes each change of a folder's tables one: after a crash, a kill, a power cut or a full disk it is wholly there or
// not at all. A change that has to last through a power cut goes into "Changes.journal" with old and new contents,
// which is flushed; the tables themselves are flushed only now and then. Other changes, and large ones, leave their old
// contents there while they are made. docs/change_journal.md tells more.
//
// A writer locks its tables first, then the journal. Tables use it through TTableWrites.
class TChangeJournal {
 public:
  static std::shared_ptr<TChangeJournal> Of(const std::string& folder);  // one for each folder
  explicit TChangeJournal(const std::string& path);
  ~TChangeJournal();

  // Writes what these tables have waiting, as one change. `flush`: it lasts through a power cut. After a failure, which
  // is raised, the files are as before.
  void Save(std::span<TTableWrites* const> tables, bool flush);

  // Mends what a killed program or a power cut has left half written, for a table that is locked. The names of its
  // files begin with `prefix`: "Users.". `first`: it was just opened, so that changes in the journal that name it are
  // also flushed into the tables. True: there was something, and cached contents may be out of date.
  bool Recover(const std::string& prefix, bool first);

  // The same for all tables: afterwards the journal is empty.
  void Settle();

 private:
  using TPlace = TJournalFile::TPlace;
  using THeader = TJournalFile::THeader;
  using TSections = TJournalFile::TSections;
  struct TChangedFile;

  // Saving (change_journal.cpp).
  std::vector<TChangedFile> Examine(std::span<TTableWrites* const> tables, bool logged);
  void BeginLogging(TAbstractFile& file, TTableWrites& table, const std::string& name);
  void AddOldContents(TSections& sections, std::vector<TChangedFile>& files);
  void AddChanges(TSections& sections, std::span<TTableWrites* const> tables, const std::vector<TChangedFile>& files);
  void AddFiles(TSections& sections, const std::vector<TChangedFile>& files);
  void WriteTables(std::span<TTableWrites* const> tables);
  void SaveLogged(const THeader& header, std::span<TTableWrites* const> tables, const std::vector<TChangedFile>& files);
  void SaveGuarded(THeader& header, std::span<TTableWrites* const> tables, std::vector<TChangedFile>& files,
                   bool flush);
  void EndChange(THeader& after);

  // Mending (journal_mending.cpp).
  void FindLoggedFiles(const THeader& header);
  bool IsLogged(const std::string& prefix, const THeader& header);
  void Settle(THeader& header);

  void Must(bool done) const {
    if (!done) file_.Fail(ENGINE_WRITEERR);
  }

  std::mutex access_;
  TJournalFile file_;
  const std::uint64_t run_;  // of the disk (GetDiskRun)

  std::set<std::string> logged_files_;  // since the journal began anew, as far as it is known
  TPlace known_ = {};
  std::uint64_t known_stamp_ = 0;
  std::int64_t grown_ = 0;  // the file's size, or less
};
