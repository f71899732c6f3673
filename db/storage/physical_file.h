#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "db/storage/abstract_file.h"

// The file calls of the operating system, in one place. Names are the system's own ("/home/ann/Data/Users.DAT").
// What fails answers false or -1 and leaves the system's error number in GetOSLastError().

// From the engine's name ("\\home\\ann\\Data\\users.dat"), trimmed. When no file has exactly this name, one whose last
// part differs only in letter case is taken. Empty: longer than the engine's 255 characters.
std::string FindOSPath(const std::string& engine_name);

class TOSFile {
 public:
  TOSFile() = default;
  ~TOSFile() { Close(); }
  TOSFile(const TOSFile&) = delete;
  TOSFile& operator=(const TOSFile&) = delete;

  bool Open(const std::string& path, bool writable);
  // Also an existing file, with its contents; `must_be_new`: none, and no link either. Only its owner may read it.
  bool Create(const std::string& path, bool must_be_new);
  void Close();
  bool IsOpen() const { return handle_ >= 0; }

  int Read(std::int64_t position, void* buffer, int count);  // less at the end of the file
  bool Write(std::int64_t position, const void* buffer, int count);
  bool SetSize(std::int64_t size);
  std::int64_t GetSize() const;
  bool Flush();  // down to the disk

  bool IsMarkedReadOnly() const;  // nobody may write it
  bool IsDeleted() const;         // its name is gone

  // Locks against other processes; they end with the handle. A length of 0 is the whole file.
  ESystemLock Lock(ERangeLock kind, std::int64_t offset, std::int64_t length);
  void Unlock(std::int64_t offset, std::int64_t length);

 private:
  int handle_ = -1;
};

bool OSFileExists(const std::string& path);
bool RenameOSFile(const std::string& from, const std::string& to);  // never replaces; also to another disk
bool DeleteOSFile(const std::string& path);
bool FlushOSFolder(const std::string& path_of_file);  // so that the names in it last

// Everyone may make files in it, and delete only their own: the system's folder of temporary files is one.
bool IsFolderOfAll(const std::string& path);

int GetOSThreadId();

// The engine's code for GetOSLastError().
int OSErrorToEngineError();

// For tests: asked before every change of a file, with the number of bytes to write (1 for other changes). It answers
// how many of them are written before it is asked again; 0: the disk is full. It may also end the process.
void SetWriteHook(std::function<int(int count)> hook);

// A file of the disk. While it is open, a lock on one byte far behind every other one says so to other processes:
// shared, or alone when the file is open exclusively, created, renamed or deleted.
class TPhysicalFile : public TAbstractFile {
 public:
  explicit TPhysicalFile(std::string path) : TAbstractFile(std::move(path)) {}  // from FindOSPath
  ~TPhysicalFile() override { Close(); }

  // Read-only when it is marked so, and when it can't be written for another reason. A temporary file that is opened,
  // not created, leaves the disk when it is closed.
  int Open() override;
  int CreateFile() override;
  void Close() override;
  int Rename(const std::string& new_name) override;
  int Delete() override;

  int Read(std::int64_t position, void* buffer, int count) override { return file_.Read(position, buffer, count); }
  bool Write(std::int64_t position, const void* buffer, int count) override {
    return file_.Write(position, buffer, count);
  }
  bool SetSize(std::int64_t size) override { return file_.SetSize(size); }
  std::int64_t GetSize() override { return file_.GetSize(); }
  bool Flush() override { return file_.Flush(); }

 protected:
  ESystemLock SystemLock(ERangeLock kind, std::int64_t offset, std::int64_t length) override;
  void SystemUnlock(std::int64_t offset, std::int64_t length) override;

 private:
  int TakeAlone(TOSFile& file) const;

  TOSFile file_;
  bool delete_on_close_ = false;
};
