#pragma once

#include <array>
#include <functional>
#include <string>

#include "db/cursor/local_cursor.h"

// What changes all of a table uses these: whatever fails or is killed, the table is as it was before, or as it is to
// be.

// One change of a table that is open exclusively. Until Commit all of it stays in the caches. Its end without that puts
// everything back; the table then has to be closed. 11013: the table takes part in a transaction.
class TWholeTableChange {
 public:
  explicit TWholeTableChange(TDataTable& table);
  ~TWholeTableChange();
  TWholeTableChange(const TWholeTableChange&) = delete;
  TWholeTableChange& operator=(const TWholeTableChange&) = delete;

  void Commit();

 private:
  TDataTable& table_;
  bool committed_ = false;
};

// The files of a table: BLOBs, indexes, data. Those that are null or not open are not there.
using TTableFiles = std::array<TFileHandler*, 3>;

TTableFiles FilesOf(TDataTable& table);

// Puts copies of what is stored beside the files: changes that wait in a cache are not in them. They take the place of
// older ones.
void CopyFilesAside(const TTableFiles& files, const TExtensions& extensions);

// Puts copies beside the files that nothing is ever written over: "Horses~1.DBK", or the next number that is free.
void KeepFilesAside(const TTableFiles& files);

// Gives the files of a table, which nobody else has open, the contents of another one's: all of them, or none. The
// journal beside the table holds its old contents meanwhile. A BLOB file that is missing is made; one that the other
// table does not have stays, and may be deleted.
void ReplaceContents(const TStorageDirectory& directory, const std::string& table_name, const TTableFiles& files,
                     const TTableFiles& contents);

// A table among the session's temporary ones, or in memory where `model` is. It is gone at the end.
class TWorkTable {
 public:
  explicit TWorkTable(const TLocalCursor& model);
  ~TWorkTable();

  void Make(const TTableDesign& design);
  void Create(const TTableDesign& design);  // and open it for maintenance

  TLocalCursor Cursor;
};

// Tells how far a long operation has come, as often as the session's settings say. It may have several steps, which
// take about the same time.
class TProgress {
 public:
  using TTell = std::function<void(int percent)>;
  TProgress(const TDataSession& session, TTell tell, int steps = 1)
      : tell_(std::move(tell)), steps_(steps), least_(session.GetProgressStepPercent()) {}

  void Done(std::int64_t number, std::int64_t count) {
    const int percent = static_cast<int>((done_ * 100 + number * 100 / count) / steps_);
    if (percent >= told_ + least_ && percent > told_) tell_(told_ = percent);
  }
  void EndStep() { ++done_; }
  void End() {
    if (told_ != 100) tell_(told_ = 100);
  }

 private:
  const TTell tell_;
  const int steps_, least_;
  int done_ = 0, told_ = 0;
};
