#include "platform/core/os_file.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fstream>
#include <tuple>
#include <vector>

namespace {

std::function<int(int)> write_hook;
std::function<void(const TOSFileChange&)> change_hook;
std::uint64_t tested_disk_run = 0;
thread_local int last_error = 0;

bool Failed() {
  SetOSLastError(errno);
  return false;
}

// How many bytes may be written now; 0: none, and the reason is left.
int Allowed(int count) {
  if (!write_hook) return count;
  const int allowed = std::min(write_hook(count), count);
  if (allowed <= 0) errno = ENOSPC;
  return std::max(allowed, 0);
}

// Answers true, for a call that has gone well.
bool Done(int handle, TOSFileChange::TKind kind, std::int64_t position = 0, const void* data = nullptr,
          std::int64_t count = 0) {
  if (!change_hook) return true;
  char path[4096];
  const auto length = readlink(("/proc/self/fd/" + std::to_string(handle)).c_str(), path, sizeof path);
  change_hook({kind, {path, static_cast<std::size_t>(std::max<ssize_t>(length, 0))}, position, data, count});
  return true;
}

std::string FolderOf(const std::string& path) {
  const auto slash = path.rfind('/');
  if (slash == path.npos) return ".";
  return slash == 0 ? "/" : path.substr(0, slash);
}

bool IsLetter(char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; }
bool HasLetter(const std::string& text) { return std::any_of(text.begin(), text.end(), IsLetter); }

struct flock LockOf(short kind, std::int64_t offset, std::int64_t length) {
  struct flock lock = {};
  lock.l_type = kind;
  lock.l_whence = SEEK_SET;
  lock.l_start = offset;
  lock.l_len = length;
  return lock;
}

bool CopyToOtherDisk(const std::string& from, const std::string& to) {
  TOSFile source, target;
  if (!source.Open(from, false) || !target.Create(to, true)) return false;
  std::vector<std::uint8_t> buffer(1 << 16);
  int count = 0;
  for (std::int64_t at = 0; (count = source.Read(at, buffer.data(), 1 << 16)) > 0; at += count)
    if (!target.Write(at, buffer.data(), count)) break;
  if (count == 0 && target.Flush() && FlushOSFolder(to) && DeleteOSFile(from)) return true;
  const int error = GetOSLastError();
  unlink(to.c_str());
  SetOSLastError(error);
  return false;
}

}  // namespace

void SetOSLastError(int code) { last_error = code; }
int GetOSLastError() { return last_error; }

std::string FindOSPath(const std::string& engine_name) {
  const auto first = engine_name.find_first_not_of(' ');
  if (first == engine_name.npos) return {};
  std::string path = engine_name.substr(first, engine_name.find_last_not_of(' ') - first + 1);
  if (path.size() > 255) {
    SetOSLastError(ENAMETOOLONG);
    return {};
  }
  std::replace(path.begin(), path.end(), '\\', '/');

  const auto slash = path.rfind('/');
  const std::string name = path.substr(slash == path.npos ? 0 : slash + 1);
  // Temporary files have names of digits: theirs need no search.
  if (OSFileExists(path) || !HasLetter(name.substr(0, name.rfind('.')))) return path;
  if (DIR* folder = opendir(FolderOf(path).c_str())) {
    while (const dirent* entry = readdir(folder)) {
      if (!SameFileName(entry->d_name, name)) continue;
      path.replace(path.size() - name.size(), name.size(), entry->d_name);
      break;
    }
    closedir(folder);
  }
  return path;
}

bool SameFileName(std::string_view a, std::string_view b) {
  const auto same = [](char x, char y) { return x == y || (IsLetter(x) && (x | 32) == (y | 32)); };
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), same);
}

bool TOSFile::Open(const std::string& path, bool writable) {
  Close();
  handle_ = open(path.c_str(), (writable ? O_RDWR : O_RDONLY) | O_CLOEXEC);
  return IsOpen() || Failed();
}

bool TOSFile::Create(const std::string& path, bool must_be_new) {
  Close();
  if (!Allowed(1)) return Failed();
  handle_ = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (IsOpen())
    GiveToOwnerOfFolder(handle_, path);
  else if (errno == EEXIST && !must_be_new)
    handle_ = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  return IsOpen() || Failed();
}

void TOSFile::Close() {
  if (IsOpen()) close(handle_);
  handle_ = -1;
}

int TOSFile::Read(std::int64_t position, void* buffer, int count) {
  int done = 0;
  while (done < count) {
    const auto read =
        pread(handle_, static_cast<char*>(buffer) + done, static_cast<std::size_t>(count - done), position + done);
    if (read == 0) break;
    if (read < 0 && errno == EINTR) continue;
    if (read < 0) {
      Failed();
      return -1;
    }
    done += static_cast<int>(read);
  }
  return done;
}

bool TOSFile::Write(std::int64_t position, const void* buffer, int count) {
  // The system may keep what is written at once as one block in memory. Small writes into a large block cost more, and
  // a write that is not aligned as blocks are touches two of them.
  constexpr int AtOnce = 1 << 16;
  for (int done = 0; done < count;) {
    const int allowed = Allowed(std::min(count - done, AtOnce - static_cast<int>((position + done) % AtOnce)));
    if (allowed == 0) return Failed();
    const auto written =
        pwrite(handle_, static_cast<const char*>(buffer) + done, static_cast<std::size_t>(allowed), position + done);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return Failed();
    Done(handle_, TOSFileChange::Written, position + done, static_cast<const char*>(buffer) + done, written);
    done += static_cast<int>(written);
  }
  return true;
}

bool TOSFile::SetSize(std::int64_t size) {
  return Allowed(1) && ftruncate(handle_, size) == 0 ? Done(handle_, TOSFileChange::Resized, size) : Failed();
}

// Here and below only what is needed: whoever asks for the times of a file makes its next flush slower.
std::int64_t TOSFile::GetSize() const {
  struct statx status;
  if (statx(handle_, "", AT_EMPTY_PATH, STATX_SIZE, &status) == 0) return static_cast<std::int64_t>(status.stx_size);
  Failed();
  return -1;
}

bool TOSFile::Flush() {
  return Allowed(1) && fdatasync(handle_) == 0 ? Done(handle_, TOSFileChange::Flushed) : Failed();
}

bool TOSFile::IsMarkedReadOnly() const {
  struct stat status;
  return fstat(handle_, &status) == 0 && (status.st_mode & 0222) == 0;
}

bool TOSFile::IsDeleted() const {
  struct statx status;
  return statx(handle_, "", AT_EMPTY_PATH, STATX_NLINK, &status) == 0 && status.stx_nlink == 0;
}

bool TOSFile::IsReplaced(const std::string& path) const {
  struct statx own, there;
  if (statx(handle_, "", AT_EMPTY_PATH, STATX_INO | STATX_NLINK, &own) != 0) return true;
  if (statx(AT_FDCWD, path.c_str(), 0, STATX_INO, &there) != 0)
    return own.stx_nlink == 0;  // else its folder has another name now
  return own.stx_ino != there.stx_ino || own.stx_dev_major != there.stx_dev_major ||
         own.stx_dev_minor != there.stx_dev_minor;
}

ESystemLock TOSFile::Lock(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  auto lock = LockOf(kind == rlExclusive ? F_WRLCK : F_RDLCK, offset, length);
  if (fcntl(handle_, F_OFD_SETLK, &lock) == 0) return slTaken;
  Failed();
  return errno == EAGAIN || errno == EACCES ? slHeldByOther : slImpossible;
}

void TOSFile::Unlock(std::int64_t offset, std::int64_t length) {
  auto lock = LockOf(F_UNLCK, offset, length);
  fcntl(handle_, F_OFD_SETLK, &lock);
}

bool OSFileExists(const std::string& path) { return access(path.c_str(), F_OK) == 0; }

bool RenameOSFile(const std::string& from, const std::string& to) {
  if (!Allowed(1)) return Failed();
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  if (errno == EXDEV) return CopyToOtherDisk(from, to);
  if (errno != EINVAL && errno != ENOSYS) return Failed();
  // A file system without this kind of renaming, and perhaps without links.
  if (link(from.c_str(), to.c_str()) == 0) return unlink(from.c_str()) == 0 || Failed();
  return (errno != EEXIST && !OSFileExists(to) && rename(from.c_str(), to.c_str()) == 0) || Failed();
}

bool DeleteOSFile(const std::string& path) { return (Allowed(1) && unlink(path.c_str()) == 0) || Failed(); }

bool FlushOSFolder(const std::string& path_of_file) {
  const int folder = open(FolderOf(path_of_file).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0) return Failed();
  const bool done = fsync(folder) == 0 || errno == EINVAL ? Done(folder, TOSFileChange::Flushed) : Failed();
  close(folder);
  return done;
}

void GiveToOwnerOfFolder(int made, const std::string& path) {
  if (struct stat folder; geteuid() == 0 && stat(FolderOf(path).c_str(), &folder) == 0)
    std::ignore = fchown(made, folder.st_uid, folder.st_gid);
}

bool IsFolderOfAll(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && (status.st_mode & (S_ISVTX | S_IWOTH)) == (S_ISVTX | S_IWOTH);
}

std::uint64_t GetDiskRun(const std::string& path) {
  if (tested_disk_run != 0) return tested_disk_run;
  std::string run;
  std::ifstream("/proc/sys/kernel/random/boot_id") >> run;
  struct stat status;
  if (stat(path.c_str(), &status) == 0) {
    // The number that a disk gets when it is plugged in. A partition stands in the folder of its disk.
    const std::string device =
        "/sys/dev/block/" + std::to_string(major(status.st_dev)) + ":" + std::to_string(minor(status.st_dev));
    std::string plugged;
    if (std::ifstream(device + "/diskseq") >> plugged || std::ifstream(device + "/../diskseq") >> plugged)
      run += plugged;
  }
  std::uint64_t number = 0xCBF29CE484222325;
  for (const char c : run) number = (number ^ static_cast<std::uint8_t>(c)) * 0x100000001B3;
  return number | 1;
}

int GetOSThreadId() { return gettid(); }

void SetWriteHook(std::function<int(int count)> hook) { write_hook = std::move(hook); }
void SetChangeHook(std::function<void(const TOSFileChange&)> hook) { change_hook = std::move(hook); }
void SetDiskRun(std::uint64_t number) { tested_disk_run = number; }
