#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/core/datetime.h"
#include "platform/core/stream.h"

// Files for everyone above the database, which has a layer of its own.
//
// Names are the system's own bytes, passed on untouched. "\" separates folders like "/". A name that does not exist as
// it is written is looked for in other letter cases, since folders come from other machines. New folders and files are
// for their owner only. What goes wrong raises EFileError, whose text can be shown as it is.
struct EFileError : EStreamError {
  EFileError(int code, const std::string& path);
  int Code;  // errno
  std::string Path;
};

// --- Names ---------------------------------------------------------------------------------------------------------

std::string ExtractFilePath(std::string_view name);  // the folder, with its last separator
std::string ExtractFileName(std::string_view name);
std::string ExtractFileExt(std::string_view name);  // ".gif"; empty when there is none
std::string ChangeFileExt(std::string_view name, std::string_view extension);
std::string IncludeTrailingSeparator(std::string_view folder);  // "" stays ""

// A copy of a book that was on another system may have names in another case, and their accents apart from the letters.
// Names that are the same when they are folded find the same file.
std::string FoldedName(std::string_view name);

// The name as the system knows it: with "/", and in the letter case of the file if there is one.
std::string NativeName(std::string_view name);

// --- Where things are ------------------------------------------------------------------------------------------------

// The program's file, and its folder with the last separator: the data stands beside it. A test puts its own in front;
// an empty name is the real one again.
std::string ProgramFile();
std::string ProgramFolder();
void SetProgramFile(std::string name);

std::string TempFolder();    // with the last separator
std::string ConfigFolder();  // the user's settings: XDG_CONFIG_HOME or ~/.config, with "paddora/" behind it

// --- Files and folders -----------------------------------------------------------------------------------------------

bool FileExists(const std::string& name);  // a file, neither a folder nor a pipe
bool DirectoryExists(const std::string& name);
bool SameFile(const std::string& a, const std::string& b);  // one file, however it is written

// A link to a file that is not in its folder or below, lies beside the program, or is missing. A folder that came from
// somebody else may hold links to anything, so the program's own files are never written through one: it gives way to a
// new file.
bool LeadsOutside(const std::string& name);

std::int64_t FileSize(const std::string& name);
TDateTime FileTime(const std::string& name);  // of the last change, local

bool DeleteFile(const std::string& name);                         // false: there was none
void RenameFile(const std::string& from, const std::string& to);  // never over another file

// Renames a damaged file to a free name beside it: NAME.damaged, NAME.damaged2 and so on. Answers that name.
std::string PutAside(const std::string& name);

// Over another file too, which is whole at every moment. A file copied to itself stays as it is.
void CopyFile(const std::string& from, const std::string& to);

void ForceDirectories(const std::string& folder);  // with all that are missing above it
void RemoveDirectory(const std::string& folder);   // an empty one

struct TFolderEntry {
  std::string Name;
  bool Folder;
};
std::vector<TFolderEntry> ListFolder(const std::string& folder);  // by name; without "." and ".."

// Names in the folder that differ only in their letter case, one behind the other. On the machine that they came from
// they were one, and here it is chance which of them is opened.
std::vector<std::string> FindTwins(const std::string& folder);

std::string ReadFile(const std::string& name);

// The file holds either the old bytes or the new ones, whatever happens meanwhile: they are written beside it, flushed
// to the disk and put in its place.
void WriteFile(const std::string& name, std::string_view bytes);

// A name in the folder (default: the temporary one) that nobody uses, without an extension.
std::string TempFileName(const std::string& folder = {});

// --- Open files ------------------------------------------------------------------------------------------------------

enum TFileMode {
  fmOpenRead,
  fmOpenWrite,
  fmOpenReadWrite,
  fmCreate,     // emptied when it is there already
  fmCreateNew,  // raises EFileError when it is there already
};

class TFileStream : public TStream {
 public:
  TFileStream(const std::string& name, TFileMode mode);
  ~TFileStream() override;
  TFileStream(const TFileStream&) = delete;

  const std::string& FileName() const { return name_; }

  int Read(void* buffer, int count) override;
  int Write(const void* buffer, int count) override;
  std::int64_t Seek(std::int64_t offset, TSeekOrigin origin) override;
  void SetSize(std::int64_t size) override;
  void Flush();  // to the disk

  // Bytes that no other open file may lock meanwhile, also beyond the end; in this program or another one. False:
  // taken. A lock goes when the file is closed or the program ends. A shared one allows other shared ones.
  bool Lock(std::int64_t offset, std::int64_t length, bool shared = false);
  void Unlock(std::int64_t offset, std::int64_t length);

 private:
  std::string name_;
  int file_;
};
