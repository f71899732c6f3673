#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

class TAbstractFile;
class TChangeJournal;

// What a table is about to write, until SaveWrites lets all of it reach the files, or nothing. The table's files put it
// here and read through it (file_handler.h).
class TTableWrites {
 public:
  TTableWrites() = default;
  TTableWrites(const TTableWrites&) = delete;
  TTableWrites& operator=(const TTableWrites&) = delete;

  // The table's name without an extension, and its folder, with a backslash at its end. False: a folder for the work
  // files of all users, where no journal is kept. A table that is only linked there has the journal of its real folder.
  bool SetTable(const std::string& folder, const std::string& name);

  // The table is closed. The last one of a folder leaves all changes in the files, and none in the journal.
  void Leave();

  void Add(TAbstractFile& file, std::int64_t position, const void* data, int count);
  void AddSize(TAbstractFile& file, std::int64_t size);
  void AddContents(TAbstractFile& file, TAbstractFile& contents);  // in place of all that the file holds
  bool IsEmpty() const { return writes_.empty(); }
  void Clear();

  // Others have changed the files: what was written last says no longer what they hold. Whoever takes a lock on the
  // table notices it (TDataTable::CheckForChanges). What the journal itself changes, it forgets itself.
  void Forget();

  // The file as it will be.
  int Read(TAbstractFile& file, std::int64_t position, void* buffer, int count) const;
  std::int64_t GetSize(TAbstractFile& file) const;

  // To be called with a lock on the table, before anything is read: mends what a killed program or a power cut has left
  // half written. True: there was something, and cached contents may be out of date. Mostly it costs one call; the
  // first one after SetTable also brings the journal's changes into the files for good.
  bool Recover();

  // To be called before files of a closed table are created, renamed or deleted: nothing in the journal can come back
  // after a power cut.
  void Settle();

 private:
  friend class TChangeJournal;
  friend void SaveWrites(std::span<TTableWrites* const> tables, bool flush);

  struct TWrite {
    TAbstractFile* File;
    std::int64_t Position;  // or the new size
    const std::uint8_t* Data;
    std::int64_t Count;  // -1: a new size
    TAbstractFile* Contents = nullptr;
  };
  using TChunks = std::vector<std::vector<std::uint8_t>>;  // never grown beyond their capacity: data stays in place

  const std::uint8_t* Keep(const void* data, int count);

  std::shared_ptr<TChangeJournal> journal_;
  std::string prefix_;   // of the names of the table's files
  bool looked_ = false;  // Recover was called since SetTable
  std::vector<TWrite> writes_;
  TChunks chunks_;
  std::vector<std::uint8_t> spare_chunk_;  // fresh memory costs as much as copying does

  // Headers and the last leaf of an index are written again and again. What was written last is kept, with the files'
  // sizes, so that the journal need not ask for it: a single post takes a quarter less of the processor's time.
  const std::uint8_t* FindSaved(const TAbstractFile& file, std::int64_t position, std::int64_t size) const;
  void KeepSaved(bool disjoint);
  std::vector<TWrite> saved_;
  TChunks saved_chunks_;
  std::vector<std::pair<TAbstractFile*, std::int64_t>> sizes_;
};

// The writes of tables in one folder, as one change (a table that is linked from elsewhere is one of its own). `flush`:
// it lasts through a power cut.
// What fails is raised, 9218 as a rule; the files are then as before and the writes still wait.
void SaveWrites(std::span<TTableWrites* const> tables, bool flush);
