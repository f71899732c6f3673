#pragma once

#include <array>
#include <functional>
#include <string>

#include "db/cursor/local_cursor.h"

// The operations that change all of a table use these. Whatever fails, and wherever the program is killed, the table is
// either as it was before or as it is to be.

// A change of a table that is open exclusively. Until Commit the change stays in the caches. If this object ends
// without Commit, the caches are dropped, and the table must be closed. 11013: the table takes part in a transaction.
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

// The table closes without writing what its caches still hold.
void DropCachesAtClose(TDataTable& table);

// The files of a table: BLOBs, indexes, data. A null or closed one is left out.
using TTableFiles = std::array<TFileHandler*, 3>;

TTableFiles FilesOf(TDataTable& table);

// Puts copies beside the files, in the place of older ones. A copy has what the file has, without the changes that wait
// in a cache.
void CopyFilesAside(const TTableFiles& files, const TExtensions& extensions);

// Puts copies beside the files that nothing ever replaces: "Horses~1.DBK", or the next free number.
void KeepFilesAside(const TTableFiles& files);

// Gives the files of a table the contents of those of another table, all or none. Nobody else may have the table open.
// The journal beside the table holds the old contents meanwhile. A missing BLOB file is made. One that the other table
// does not have stays, for the caller to delete.
void ReplaceContents(const TStorageDirectory& directory, const std::string& table_name, const TTableFiles& files,
                     const TTableFiles& contents);

// A table for the length of a block: in the session's folder for temporary ones, or in memory when `model` is there.
class TWorkTable {
 public:
  explicit TWorkTable(const TLocalCursor& model);
  ~TWorkTable();

  void Create(const TTableDesign& design);  // also opens it for maintenance

  TLocalCursor Cursor;
};

// Reports how far a long operation has come, as often as the session's settings say. The operation may have several
// steps of about the same length.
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
