#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "db/storage/physical_file.h"

class TAbstractFile;
class TUndoJournal;

// What a table is about to write, until Save lets all of it reach the files, or nothing. The table's files put it here
// and read through it (file_handler.h).
class TTableWrites {
 public:
  // The table's name without an extension, and its folder, with a backslash at its end. False: a folder for the work
  // files of all users, where no journal is kept.
  bool SetTable(const std::string& folder, const std::string& name);

  void Add(TAbstractFile& file, std::int64_t position, const void* data, int count);
  void AddSize(TAbstractFile& file, std::int64_t size);
  bool IsEmpty() const { return writes_.empty(); }
  void Clear();

  // Others may have changed the files: what was written last says no longer what they hold.
  void Forget();

  // The file as it will be.
  int Read(TAbstractFile& file, std::int64_t position, void* buffer, int count) const;
  std::int64_t GetSize(TAbstractFile& file) const;

  // To be called with a lock on the table, before anything is read: puts back what a killed program has left half
  // written. True: there was something, and cached contents may be out of date. Without a journal it costs one call.
  bool Recover();

  // Before files are created, renamed or deleted: nothing in the journal can come back after a power cut.
  void Settle();

 private:
  friend class TUndoJournal;
  friend void SaveWrites(std::span<TTableWrites* const> tables, bool flush);

  struct TWrite {
    TAbstractFile* file;
    std::int64_t position;  // or the new size
    const std::uint8_t* data;
    std::int64_t count;     // -1: a new size
  };
  using TChunks = std::vector<std::vector<std::uint8_t>>;  // never grown beyond their capacity: data stays in place

  std::shared_ptr<TUndoJournal> journal_;
  std::string prefix_;  // of the names of the table's files
  std::vector<TWrite> writes_;
  TChunks chunks_;

  // Headers and the last leaf of an index are written again and again: their old contents and the files' sizes need not
  // be asked for.
  const std::uint8_t* FindSaved(const TAbstractFile& file, std::int64_t position, std::int64_t size) const;
  void KeepSaved(bool disjoint);
  std::vector<TWrite> saved_;
  TChunks saved_chunks_;
  std::vector<std::pair<TAbstractFile*, std::int64_t>> sizes_;
};

// The writes of tables in one folder, as one change. `flush`: down to the disk, so that it lasts through a power cut.
// What fails is raised, 9218 as a rule; the files are then as before and the writes still wait.
void SaveWrites(std::span<TTableWrites* const> tables, bool flush);

// The file "Undo.journal" beside the tables. It holds the old contents of what the change under way writes over. The
// change counts as done when the journal's state says so; until then whoever comes next puts the old contents back.
// Only one process writes with the journal at a time: it has the whole file locked. The file stays when nothing is
// under way, since writing over it is cheaper than making a new one.
//
//   0   4  "UNDO"
//   4   4  state: 0 over; 1 under way; 2 over, but the disk may still hold a 1
//   8   8  stamp: the number of the change
//  16   8  bytes of all sections
//  24   8  zero
//  32      sections: length (8), checksum with the stamp (8), items
//
// An item is a kind (4), a file (4; from 0), a position (8), a length (8) and data:
//   1 file: its size before the change as the position; the data is its name. All files come first.
//   2 old contents
//   3 the checksum (8 bytes) of the new contents. Only in a change that is flushed; when all of them are found in the
//     files, the change was complete. That saves the flush of the last state.
class TUndoJournal : public std::enable_shared_from_this<TUndoJournal> {
 public:
  static std::shared_ptr<TUndoJournal> Of(const std::string& folder);
  explicit TUndoJournal(const std::string& path);

  bool Recover(const std::string& prefix);
  void Settle();
  void Save(std::span<TTableWrites* const> tables, bool flush);

 private:
  struct THeader;
  struct TChangedFile;
  class TItems;
  class TLock;

  bool Open(bool create);
  THeader ReadHeader();
  void SetState(std::uint32_t state);
  bool Names(const std::string& prefix);
  std::int64_t Remember(std::span<TTableWrites* const> tables, bool flush, std::uint64_t stamp, bool& disjoint);
  void PutBack();
  void SetFailed(bool failed);
  template <class TUse>
  bool ForEachItem(const THeader& header, const TUse& use);
  [[noreturn]] void Fail(int code) const;

  std::mutex access_;
  std::string path_, folder_;
  TOSFile file_;
  bool writable_ = false;
  bool failed_ = false;  // the change under way was refused: even if it is complete, it has to go
  std::vector<std::uint8_t> image_;  // of the journal, while it is made
};
