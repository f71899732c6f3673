#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// The file calls of the operating system, in one place. Names are the system's own ("/home/ann/Data/Users.DAT").
// What fails answers false or -1 and leaves the system's error number in GetOSLastError().
void SetOSLastError(int code);  // of this thread
int GetOSLastError();

// A range that readers share, or one that its holder has alone.
enum ERangeLock : std::uint8_t { rlShared, rlExclusive };

// What the system says to a lock. Impossible: a file open for reading only can't be locked exclusively.
enum ESystemLock : std::uint8_t { slTaken, slHeldByOther, slImpossible };

// From the engine's name ("\\home\\ann\\Data\\users.dat"), trimmed. When no file has exactly this name, one whose last
// part differs only in letter case is taken. Empty: longer than the engine's 255 characters.
std::string FindOSPath(const std::string& engine_name);

// Whether names differ only in the cases of English letters. Not strcasecmp: on a Turkish desktop, i and I are two.
bool SameFileName(std::string_view a, std::string_view b);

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

  bool IsMarkedReadOnly() const;                   // nobody may write it
  bool IsDeleted() const;                          // its name is gone
  bool IsReplaced(const std::string& path) const;  // whoever opens that gets another file, or it was deleted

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

// What the system's own user makes in somebody's folder becomes that one's, who could not open it otherwise. `made` is
// the new file or folder, open. For all other users this does nothing.
void GiveToOwnerOfFolder(int made, const std::string& path);

// Everyone may make files in it, and delete only their own: the system's folder of temporary files is one.
bool IsFolderOfAll(const std::string& path);

// Another number when the file's disk may have lost what was not flushed: after a new start of the system, and when the
// disk was taken out meanwhile. Never 0.
std::uint64_t GetDiskRun(const std::string& path);

int GetOSThreadId();

// For tests: asked before every change of a file, with the number of bytes to write (1 for other changes). It answers
// how many of them are written before it is asked again; 0: the disk is full. It may also end the process.
void SetWriteHook(std::function<int(int count)> hook);

// For tests of power cuts: told of each change that was made, so that they can say what would be on the disk.
struct TOSFileChange {
  enum TKind { Written, Resized, Flushed } Kind;
  std::string Path;
  std::int64_t Position;  // or the new size
  const void* Data;
  std::int64_t Count;
};
void SetChangeHook(std::function<void(const TOSFileChange&)> hook);
void SetDiskRun(std::uint64_t number);  // 0: as it is
