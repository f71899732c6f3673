#include "platform/core/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unicode/normalizer2.h>
#include <unicode/unistr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <functional>
#include <memory>
#include <tuple>
#include <utility>

#include "platform/core/file_in_pieces.h"
#include "platform/core/os_file.h"
#include "platform/core/random.h"
#include "platform/core/text.h"

namespace {

constexpr mode_t FileMode = 0600, FolderMode = 0700;

std::string test_program;

[[noreturn]] void Fail(const std::string& path, int code = errno) { throw EFileError(code, path); }

bool Exists(const std::string& path) {
  struct stat info;
  return lstat(path.c_str(), &info) == 0;
}

void ForEachName(const std::string& folder, const std::function<bool(const dirent&)>& see) {
  DIR* opened = opendir(folder.empty() ? "." : folder.c_str());
  if (!opened) return;
  while (const dirent* entry = readdir(opened))
    if (std::strcmp(entry->d_name, ".") != 0 && std::strcmp(entry->d_name, "..") != 0 && !see(*entry)) break;
  closedir(opened);
}

// The path as it is, or with the names that exist in other letter cases.
std::string Resolve(const std::string& path) {
  if (path.empty() || path == "/" || Exists(path)) return path;
  const std::size_t end = path.find_last_not_of('/');
  if (end == path.npos) return path;
  const std::size_t slash = path.rfind('/', end);
  const std::string folder = slash == path.npos ? "" : Resolve(path.substr(0, slash + 1));
  const std::string name = path.substr(slash + 1, end - slash), folded = FoldedName(name);
  std::string found = name;
  ForEachName(folder, [&](const dirent& entry) {
    if (FoldedName(entry.d_name) != folded) return true;
    found = entry.d_name;
    return false;
  });
  return folder + found + path.substr(end + 1);
}

struct TDescriptor {
  explicit TDescriptor(int file) : File(file) {}
  ~TDescriptor() {
    if (File >= 0) close(File);
  }
  TDescriptor(const TDescriptor&) = delete;
  int File;
};

template <class F>
auto Again(F call) {  // a signal in between is no failure
  decltype(call()) result;
  do result = call();
  while (result < 0 && errno == EINTR);
  return result;
}

// New, renamed and deleted names last only when their folder has reached the disk. Some file systems cannot do that.
void FlushFolderOf(const std::string& path) {
  const std::string folder = ExtractFilePath(path);
  TDescriptor opened(open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (opened.File >= 0) fsync(opened.File);
}

// Without links; empty when there is no such file.
std::string RealPath(const std::string& path) {
  const std::unique_ptr<char, decltype(&std::free)> real(realpath(path.c_str(), nullptr), std::free);
  return real ? real.get() : "";
}

// Lets `write` fill a new file beside `path`, which then takes its place.
void Replace(std::string path, const std::function<void(int)>& write) {
  // A link stays a link, but for those in the program's own folder that may lead anywhere.
  if (!path.starts_with(ProgramFolder()) || !LeadsOutside(path))
    if (const std::string real = RealPath(path); !real.empty()) path = real;
  struct stat before;
  const bool exists = lstat(path.c_str(), &before) == 0 && !S_ISLNK(before.st_mode);
  if (exists && access(path.c_str(), W_OK) != 0) Fail(path);  // a rename would not ask
  const mode_t mode = exists ? before.st_mode & 0777 : FileMode;
  const std::string beside = ExtractFilePath(path) + NewGuid().substr(1, 8) + ".new";  // its own name may be too long
  try {
    TDescriptor file(open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, FileMode));
    if (file.File < 0) Fail(path);
    write(file.File);
    if (exists)
      std::ignore = fchown(file.File, before.st_uid, before.st_gid);  // which only the system's own user may do
    else
      GiveToOwnerOfFolder(file.File, path);
    fchmod(file.File, mode);
    if (fsync(file.File) != 0) Fail(path);
    if (close(std::exchange(file.File, -1)) != 0) Fail(path);
    if (rename(beside.c_str(), path.c_str()) != 0) Fail(path);
  } catch (...) {
    unlink(beside.c_str());
    throw;
  }
  FlushFolderOf(path);
}

void WriteTo(int file, std::string_view bytes, const std::string& path) {
  while (!bytes.empty()) {
    const ssize_t written = Again([&] { return write(file, bytes.data(), bytes.size()); });
    if (written < 0) Fail(path);
    bytes.remove_prefix(static_cast<std::size_t>(written));
  }
}

// Writes into a file that another one has opened and will close.
class TDescriptorWriter : public TStream {
 public:
  TDescriptorWriter(int file, std::string path) : file_(file), path_(std::move(path)) {}
  int Read(void*, int) override { return 0; }
  int Write(const void* buffer, int count) override {
    if (count <= 0) return 0;
    WriteTo(file_, {static_cast<const char*>(buffer), static_cast<std::size_t>(count)}, path_);
    return count;
  }
  std::int64_t Seek(std::int64_t offset, TSeekOrigin origin) override {
    const off_t place = lseek(file_, offset, origin == soBeginning ? SEEK_SET : origin == soEnd ? SEEK_END : SEEK_CUR);
    if (place < 0) Fail(path_);
    return place;
  }

 private:
  int file_;
  std::string path_;
};

void CopyBytes(const std::string& from, const std::string& to) {
  TDescriptor source(open(from.c_str(), O_RDONLY | O_CLOEXEC));
  if (source.File < 0) Fail(from);
  Replace(to, [&](int target) {
    std::string block(1 << 16, '\0');
    for (;;) {
      const ssize_t got = Again([&] { return read(source.File, block.data(), block.size()); });
      if (got < 0) Fail(from);
      if (got == 0) return;
      WriteTo(target, std::string_view(block).substr(0, static_cast<std::size_t>(got)), to);
    }
  });
}

}  // namespace

EFileError::EFileError(int code, const std::string& path)
    : EStreamError(path + ": " + std::strerror(code)), Code(code), Path(path) {}

// --- Names ---------------------------------------------------------------------------------------------------------

std::string ExtractFilePath(std::string_view name) {
  const std::size_t slash = name.find_last_of("/\\");
  return std::string(name.substr(0, slash == name.npos ? 0 : slash + 1));
}

std::string ExtractFileName(std::string_view name) { return std::string(name.substr(name.find_last_of("/\\") + 1)); }

std::string ExtractFileExt(std::string_view name) {
  const std::size_t dot = name.find_last_of("./\\");
  return dot == name.npos || name[dot] != '.' ? "" : std::string(name.substr(dot));
}

std::string ChangeFileExt(std::string_view name, std::string_view extension) {
  return std::string(name.substr(0, name.size() - ExtractFileExt(name).size())) + std::string(extension);
}

std::string IncludeTrailingSeparator(std::string_view folder) {
  std::string result(folder);
  if (!result.empty() && result.back() != '/' && result.back() != '\\') result += '/';
  return result;
}

std::string FoldedName(std::string_view name) {
  const icu::UnicodeString text = icu::UnicodeString::fromUTF8({name.data(), static_cast<int>(name.size())});
  std::string folded;
  if (text.indexOf(u'\uFFFD') >= 0) {  // letters of another character set: only plain ones are known to have a case
    for (const char c : name) folded += c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
    return folded;
  }
  UErrorCode error = U_ZERO_ERROR;
  icu::Normalizer2::getNFCInstance(error)->normalize(icu::UnicodeString(text).foldCase(), error).toUTF8String(folded);
  return folded;
}

std::string NativeName(std::string_view name) {
  std::string path(name);
  if (Exists(path)) return path;  // "\" may be part of a name here
  std::replace(path.begin(), path.end(), '\\', '/');
  return Resolve(path);
}

// --- Where things are ------------------------------------------------------------------------------------------------

std::string ProgramFile() {
  if (!test_program.empty()) return test_program;
  char path[4096];
  const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
  if (length < 0) Fail("/proc/self/exe");
  return std::string(path, static_cast<std::size_t>(length));
}

std::string ProgramFolder() { return ExtractFilePath(ProgramFile()); }

void SetProgramFile(std::string name) { test_program = std::move(name); }

std::string TempFolder() {
  const char* set = std::getenv("TMPDIR");
  return IncludeTrailingSeparator(set && *set ? set : "/tmp");
}

std::string ConfigFolder() {
  const char *set = std::getenv("XDG_CONFIG_HOME"), *home = std::getenv("HOME");
  if (set && *set == '/') return IncludeTrailingSeparator(set) + "paddora/";
  return IncludeTrailingSeparator(home && *home ? home : "/") + ".config/paddora/";
}

// --- Files and folders -----------------------------------------------------------------------------------------------

bool FileExists(const std::string& name) {
  struct stat info;
  return stat(NativeName(name).c_str(), &info) == 0 && S_ISREG(info.st_mode);
}

bool DirectoryExists(const std::string& name) {
  struct stat info;
  return stat(NativeName(name).c_str(), &info) == 0 && S_ISDIR(info.st_mode);
}

bool SameFile(const std::string& a, const std::string& b) {
  struct stat one, other;
  return stat(NativeName(a).c_str(), &one) == 0 && stat(NativeName(b).c_str(), &other) == 0 &&
         one.st_dev == other.st_dev && one.st_ino == other.st_ino;
}

bool LeadsOutside(const std::string& name) {
  const std::string path = NativeName(name), folder = ExtractFilePath(path);
  struct stat info;
  if (lstat(path.c_str(), &info) != 0 || !S_ISLNK(info.st_mode)) return false;
  const std::string real = RealPath(path);
  return !real.starts_with(IncludeTrailingSeparator(RealPath(folder.empty() ? "." : folder))) ||
         SameFile(ExtractFilePath(real), ProgramFolder());
}

std::int64_t FileSize(const std::string& name) {
  struct stat info;
  if (stat(NativeName(name).c_str(), &info) != 0) Fail(name);
  return info.st_size;
}

TDateTime FileTime(const std::string& name) {
  struct stat info;
  if (stat(NativeName(name).c_str(), &info) != 0) Fail(name);
  std::tm local{};
  localtime_r(&info.st_mtime, &local);
  return EncodeDate(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday) +
         EncodeTime(local.tm_hour, local.tm_min, std::min(local.tm_sec, 59));
}

bool DeleteFile(const std::string& name) {
  const std::string path = NativeName(name);
  if (unlink(path.c_str()) != 0) {
    if (errno == ENOENT) return false;
    Fail(name);
  }
  FlushFolderOf(path);
  return true;
}

void RenameFile(const std::string& from, const std::string& to) {
  const std::string old_path = NativeName(from);
  std::string new_path = NativeName(to);
  if (Exists(new_path)) {
    // Only the letter case changes: the name as it was asked for.
    if (!SameFile(old_path, new_path)) Fail(to, EEXIST);
    new_path = ExtractFilePath(new_path) + ExtractFileName(to);
  }
  if (old_path == new_path) return;
  if (renameat2(AT_FDCWD, old_path.c_str(), AT_FDCWD, new_path.c_str(), RENAME_NOREPLACE) != 0) {
    if (errno == EXDEV) {
      CopyBytes(old_path, new_path);
      if (unlink(old_path.c_str()) != 0) Fail(from);
    } else if (errno != EINVAL || Exists(new_path) || rename(old_path.c_str(), new_path.c_str()) != 0) {
      Fail(errno == EEXIST ? to : from);
    }
  }
  FlushFolderOf(old_path);
  FlushFolderOf(new_path);
}

std::string PutAside(const std::string& name) {
  const std::string damaged = name + ".damaged";
  std::string free = damaged;
  for (int number = 2; Exists(NativeName(free)); ++number) free = damaged + std::to_string(number);
  RenameFile(name, free);
  return free;
}

void CopyFile(const std::string& from, const std::string& to) {
  if (!SameFile(from, to)) CopyBytes(NativeName(from), NativeName(to));
}

void ForceDirectories(const std::string& folder) {
  std::string path = NativeName(folder);
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  if (path.empty() || DirectoryExists(path)) return;
  if (const std::string above = ExtractFilePath(path); !above.empty()) ForceDirectories(above);
  if (mkdir(path.c_str(), FolderMode) == 0)
    GiveToOwnerOfFolder(TDescriptor(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC)).File, path);
  else if (errno != EEXIST || !DirectoryExists(path))
    Fail(folder);
  FlushFolderOf(path);
}

void RemoveDirectory(const std::string& folder) {
  if (rmdir(NativeName(folder).c_str()) != 0) Fail(folder);
}

std::vector<TFolderEntry> ListFolder(const std::string& folder) {
  const std::string path = IncludeTrailingSeparator(NativeName(folder));
  if (!DirectoryExists(path.empty() ? "." : path)) Fail(folder, ENOENT);
  std::vector<TFolderEntry> entries;
  ForEachName(path, [&](const dirent& entry) {
    struct stat info;
    const bool is_folder = stat((path + entry.d_name).c_str(), &info) == 0 && S_ISDIR(info.st_mode);
    entries.push_back({entry.d_name, is_folder});
    return true;
  });
  std::sort(entries.begin(), entries.end(), [](auto& a, auto& b) { return CompareStr(a.Name, b.Name) < 0; });
  return entries;
}

std::vector<std::string> FindTwins(const std::string& folder) {
  std::vector<std::string> twins;
  if (!DirectoryExists(folder)) return twins;
  const std::vector<TFolderEntry> entries = ListFolder(folder);  // where they stand side by side
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const bool before = i > 0 && FoldedName(entries[i - 1].Name) == FoldedName(entries[i].Name);
    const bool behind = i + 1 < entries.size() && FoldedName(entries[i + 1].Name) == FoldedName(entries[i].Name);
    if (before || behind) twins.push_back(entries[i].Name);
  }
  return twins;
}

std::string ReadFile(const std::string& name) { return TFileStream(name, fmOpenRead).ReadRest(); }

void WriteFile(const std::string& name, std::string_view bytes) {
  const std::string path = NativeName(name);
  Replace(path, [&](int file) { WriteTo(file, bytes, path); });
}

void WriteFileInPieces(const std::string& name, const std::function<void(TStream&)>& write) {
  const std::string path = NativeName(name);
  if (DirectoryExists(path)) Fail(path, EISDIR);
  Replace(path, [&](int file) {
    TDescriptorWriter stream(file, path);
    write(stream);
  });
}

std::string TempFileName(const std::string& folder) {
  return (folder.empty() ? TempFolder() : IncludeTrailingSeparator(folder)) + LowerCase(NewGuid().substr(1, 36));
}

// --- Open files ------------------------------------------------------------------------------------------------------

TFileStream::TFileStream(const std::string& name, TFileMode mode) : name_(name) {
  // A pipe that came with somebody's folder would keep its reader waiting for ever.
  const int flags = mode == fmOpenRead    ? O_RDONLY | O_NONBLOCK
                    : mode == fmOpenWrite ? O_WRONLY
                    : mode == fmCreate    ? O_RDWR | O_CREAT | O_TRUNC
                    : mode == fmCreateNew ? O_RDWR | O_CREAT | O_EXCL
                                          : O_RDWR;
  const std::string path = NativeName(name);
  const bool is_new = (flags & O_CREAT) && !Exists(path);
  file_ = open(path.c_str(), flags | O_CLOEXEC, FileMode);
  if (file_ < 0) Fail(name);
  if (is_new) GiveToOwnerOfFolder(file_, path);
  struct stat info;
  if (fstat(file_, &info) == 0 && (S_ISDIR(info.st_mode) || S_ISCHR(info.st_mode))) {  // such a device has no end
    close(file_);
    Fail(name, S_ISDIR(info.st_mode) ? EISDIR : ENODEV);
  }
}

TFileStream::~TFileStream() { close(file_); }

int TFileStream::Read(void* buffer, int count) {
  if (count <= 0) return 0;
  const ssize_t got = Again([&] { return read(file_, buffer, static_cast<std::size_t>(count)); });
  if (got < 0) Fail(name_);
  return static_cast<int>(got);
}

int TFileStream::Write(const void* buffer, int count) {
  if (count <= 0) return 0;
  const ssize_t written = Again([&] { return write(file_, buffer, static_cast<std::size_t>(count)); });
  if (written < 0) Fail(name_);
  return static_cast<int>(written);
}

std::int64_t TFileStream::Seek(std::int64_t offset, TSeekOrigin origin) {
  const off_t position = lseek(file_, offset, origin == soBeginning ? SEEK_SET : origin == soEnd ? SEEK_END : SEEK_CUR);
  if (position < 0) Fail(name_);
  return position;
}

void TFileStream::SetSize(std::int64_t size) {
  if (Again([&] { return ftruncate(file_, size); }) != 0) Fail(name_);
  if (Position() > size) Seek(size, soBeginning);
}

void TFileStream::Flush() {
  if (fsync(file_) != 0) Fail(name_);
}

bool TFileStream::Lock(std::int64_t offset, std::int64_t length, bool shared) {
  struct flock range {};
  range.l_type = shared ? F_RDLCK : F_WRLCK;
  range.l_whence = SEEK_SET;
  range.l_start = offset;
  range.l_len = length;
  if (Again([&] { return fcntl(file_, F_OFD_SETLK, &range); }) == 0) return true;
  if (errno != EAGAIN && errno != EACCES) Fail(name_);
  return false;
}

void TFileStream::Unlock(std::int64_t offset, std::int64_t length) {
  struct flock range {};
  range.l_type = F_UNLCK;
  range.l_whence = SEEK_SET;
  range.l_start = offset;
  range.l_len = length;
  if (fcntl(file_, F_OFD_SETLK, &range) != 0) Fail(name_);
}
