#pragma once

#include <cstdint>
#include <string>

#include "db/storage/abstract_file.h"
#include "platform/core/os_file.h"

// The engine's code for GetOSLastError().
int OSErrorToEngineError();

// The file that a name leads to: another one when the name is a link.
std::string FindLinkedFile(const std::string& path);

// A file of the disk. While it is open, a lock on one byte far behind every other one says so to other processes:
// shared, or alone when the file is open exclusively, created, renamed or deleted.
class TPhysicalFile : public TAbstractFile {
 public:
  explicit TPhysicalFile(std::string path) : TAbstractFile(std::move(path)) {}  // from FindOSPath
  ~TPhysicalFile() override { Close(); }

  // Read-only when it is marked so, and when it can't be written for another reason. A temporary file that is opened,
  // not created, leaves the disk when it is closed.
  int Open() override;
  int CreateFile(bool must_be_new) override;
  void Close() override;
  int Rename(const std::string& new_name) override;
  int GiveName(const std::string& new_name) const;  // beside the old one; on some disks a copy has it
  int Delete() override;

  int Read(std::int64_t position, void* buffer, int count) override { return file_.Read(position, buffer, count); }
  bool Write(std::int64_t position, const void* buffer, int count) override {
    return file_.Write(position, buffer, count);
  }
  bool SetSize(std::int64_t size) override { return file_.SetSize(size); }
  std::int64_t GetSize() override { return file_.GetSize(); }
  bool Flush() override { return file_.Flush(); }
  bool IsReplaced() const override { return file_.IsReplaced(Name); }
  bool LockOut(bool on) override;

 protected:
  ESystemLock SystemLock(ERangeLock kind, std::int64_t offset, std::int64_t length) override;
  void SystemUnlock(std::int64_t offset, std::int64_t length) override;

 private:
  int TakeAlone(TOSFile& file) const;

  TOSFile file_;
  bool delete_on_close_ = false;
};
