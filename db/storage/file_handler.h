#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "db/storage/abstract_file.h"
#include "db/storage/table_writes.h"

// One file of a table: the base of its data, index and BLOB file. The table sets the name and the flags, then opens or
// creates it. Handlers with the same name share one file of the system, its size and its locked ranges.
//
// Names are the engine's: "\\home\\ann\\Data\\Users.DAT". The last part is found in any letter case.
// Every failure is an EEngineError with the file's name as its table.
class TFileHandler {
 public:
  TFileHandler() = default;
  virtual ~TFileHandler();
  TFileHandler(const TFileHandler&) = delete;
  TFileHandler& operator=(const TFileHandler&) = delete;

  std::string FileName;
  bool InMemory = false;
  bool Exclusive = false;
  bool Temporary = false;  // leaves the disk at the last close after the one that ended its creation
  bool MustBeNew = false;  // CreateFile takes no file that is there, and follows no link; nor does it when Temporary

  // Answers of Open.
  bool ReadOnly = false;      // for reading only, whatever the reason
  bool ReadOnlyAttr = false;  // marked so: nobody writes it, so that nobody needs locks

  virtual void Open();        // nothing when open; 11010: missing, 11013: in use or not allowed
  virtual void Close();       // nothing when closed; never raises
  virtual void CreateFile();  // empty, whatever was there, and open
  // A work file, empty and open: it gets a name that nobody has in this folder, which has a backslash at its end.
  void CreateWorkFile(const std::string& folder, const std::string& extension);
  bool IsOpen() const { return file_ != nullptr; }

  // These want a closed file. Renaming never replaces another file.
  void DeleteFile();
  void RenameFile(const std::string& new_name);
  bool Exists() const;

  // The whole file, if it is open, to or from another one, in memory when this one is; `progress` gets a percentage at
  // every further `step`. A copy that fails is removed.
  using TCopyProgress = std::function<void(int percent)>;
  void CopyTo(const std::string& destination, int step = 100, const TCopyProgress& progress = {});
  void CopyFrom(const std::string& source, int step = 100, const TCopyProgress& progress = {});

  // Fewer bytes than asked for raise 9217, unless the end of the file may be passed: then the count read.
  int Read(std::int64_t position, void* buffer, int count, bool allow_short = false);

  // Raise 9218. While its table saves, a write is only remembered: the table lets all of them reach its files, or none
  // (table_writes.h). Reads and GetSize already see them.
  void Write(std::int64_t position, const void* buffer, int count);
  void SetSize(std::int64_t size);
  std::int64_t GetSize();
  void Flush();  // down to the disk; nothing when closed

  // Byte ranges, mostly far behind the end of the file; false: refused. WaitForRange tries for LockPatience.
  bool LockRange(ERangeLock kind, std::int64_t offset, std::int64_t length);
  bool WaitForRange(ERangeLock kind, std::int64_t offset, std::int64_t length);
  bool UnlockRange(std::int64_t offset, std::int64_t length);
  bool UnlockBytes(std::int64_t offset, std::int64_t count);  // beside each other, locked one by one and exclusively

  // Readers of a table hold a byte each, far behind the end of ".IDX" and ".BLB", and its writer holds all of them,
  // alone (table_locks.h). LockReadByte waits for LockPatience. LockAllReadBytes tries once, because a writer needs
  // those of several files together and must not keep some while it waits for others.
  bool LockReadByte(int& slot);
  bool UnlockReadByte(int slot);
  bool LockAllReadBytes();
  bool UnlockAllReadBytes();

  // Where writes are remembered. The table sets it; null: they go straight into the file.
  TTableWrites* Writes = nullptr;

  TAbstractFile* File() const { return file_; }  // null when closed

 private:
  [[noreturn]] void Raise(int code) const;
  int Create();

  TAbstractFile* file_ = nullptr;
};
