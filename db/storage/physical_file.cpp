/*
 * Opens, creates, renames, links and deletes a disk file while a lock on the byte at SharingByte
 * tells other processes about it. Reads, writes and range locks then go through the same handle. A
 * failed call leaves its reason in the system's last error, from which OSErrorToEngineError makes
 * the code that is returned negated, so cleanup in between has to save that error first.
 */
#include "db/storage/physical_file.h"

#include <cerrno>
#include <filesystem>

#include "db/values/engine_error.h"

namespace {

constexpr std::int64_t SharingByte = std::int64_t{1} << 40;

// Sets the error again, so that the returned code and a later GetOSLastError agree, whatever was
// called since.
int Refused(int error) {
  SetOSLastError(error);
  return -OSErrorToEngineError();
}

}  // namespace

int OSErrorToEngineError() {
  switch (GetOSLastError()) {
    case ENOENT:
    case ENOTDIR: return ENGINE_OSENOENT;
    case EMFILE:
    case ENFILE: return ENGINE_OSEMFILE;
    case EACCES:
    case EPERM:
    case EROFS:
    case EAGAIN:
    case EBUSY:
    case ETXTBSY: return ENGINE_OSEACCES;
    case EBADF: return ENGINE_OSEBADF;
    case ENOMEM: return ENGINE_OSENOMEM;
    case ENODEV:
    case ENXIO: return ENGINE_OSENODEV;
    case EXDEV: return ENGINE_OSENOTSAM;
    default: return ENGINE_OSUNKNOWN;
  }
}

// A path that is no link, is missing, or is a link that leads nowhere comes back unchanged.
std::string FindLinkedFile(const std::string& path) {
  std::error_code error;
  if (!std::filesystem::is_symlink(path, error)) return path;
  const std::string file = std::filesystem::canonical(path, error).string();
  return error ? path : file;
}

// --- TPhysicalFile -------------------------------------------------------------------------------------------------

int TPhysicalFile::Open() {
  // A file can lose its name after it was opened and before the lock is taken. The handle then
  // belongs to a file that nobody else can find, so the loop opens Name again and gets either the
  // new file or an error.
  for (;;) {
    const bool writable = file_.Open(Name, true);
    if (!writable && !file_.Open(Name, false)) return -OSErrorToEngineError();
    ReadOnlyAttr = file_.IsMarkedReadOnly();
    ReadOnly = ReadOnlyAttr || !writable;
    if (writable && ReadOnly && !file_.Open(Name, false)) return -OSErrorToEngineError();
    if (file_.Lock(Exclusive && !ReadOnly ? rlExclusive : rlShared, SharingByte, 1) != slTaken) {
      const int error = GetOSLastError();
      file_.Close();
      return Refused(error);
    }
    if (!file_.IsDeleted()) break;  // else whoever held it until now has deleted it
  }
  delete_on_close_ = Temporary;
  return 0;
}

int TPhysicalFile::TakeAlone(TOSFile& file) const {
  if (file.IsMarkedReadOnly()) return Refused(EACCES);
  return file.Lock(rlExclusive, SharingByte, 1) == slTaken ? 0 : -OSErrorToEngineError();
}

// A read-only file reports success and keeps its shared lock.
bool TPhysicalFile::LockOut(bool on) {
  return ReadOnly || file_.Lock(on ? rlExclusive : rlShared, SharingByte, 1) == slTaken;
}

int TPhysicalFile::CreateFile(bool must_be_new) {
  ReadOnly = ReadOnlyAttr = delete_on_close_ = false;
  int result = 0;
  do {
    if (!file_.Create(Name, must_be_new)) return -OSErrorToEngineError();
    result = TakeAlone(file_);
  } while (result == 0 && file_.IsDeleted());
  // Emptied only now: without must_be_new this may be a file that another process has open, and
  // its contents must stay when the lock is refused.
  if (result == 0 && !file_.SetSize(0)) result = -OSErrorToEngineError();
  if (result < 0) {
    if (must_be_new) DeleteOSFile(Name);  // this call has made it
    file_.Close();
  }
  return result;
}

void TPhysicalFile::Close() {
  if (!file_.IsOpen()) return;
  // Has to come before file_.Close(), which gives up the lock.
  if (delete_on_close_) DeleteOSFile(Name);
  file_.Close();
}

int TPhysicalFile::Rename(const std::string& new_name) {
  TOSFile file;
  if (!file.Open(Name, true)) return -OSErrorToEngineError();
  if (const int result = TakeAlone(file)) return result;
  if (!RenameOSFile(Name, new_name)) return -OSErrorToEngineError();
  Name = new_name;
  return 0;
}

int TPhysicalFile::GiveName(const std::string& new_name) const {
  TOSFile file;
  if (!file.Open(Name, true)) return -OSErrorToEngineError();
  if (const int result = TakeAlone(file)) return result;
  std::error_code error;
  std::filesystem::create_hard_link(Name, new_name, error);
  if (!error) return 0;
  // A name that is taken is refused. Other failures, such as a disk without hard links, lead to a
  // copy.
  if (error == std::errc::file_exists) return Refused(EEXIST);

  TOSFile copy;
  if (!copy.Create(new_name, true)) return -OSErrorToEngineError();
  if (CopyFileContents(file, copy) && copy.Flush()) return 0;
  const int code = GetOSLastError();
  DeleteOSFile(new_name);
  return Refused(code);
}

int TPhysicalFile::Delete() {
  TOSFile file;
  if (!file.Open(Name, true)) return -OSErrorToEngineError();
  if (const int result = TakeAlone(file)) return result;
  return DeleteOSFile(Name) ? 0 : -OSErrorToEngineError();
}

ESystemLock TPhysicalFile::SystemLock(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  return Exclusive ? slTaken : file_.Lock(kind, offset, length);  // exclusive: no other process has it open
}

void TPhysicalFile::SystemUnlock(std::int64_t offset, std::int64_t length) {
  if (!Exclusive) file_.Unlock(offset, length);
}
