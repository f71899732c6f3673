#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "db/storage/abstract_file.h"

// The files that this process has open, one object for each, and the files in memory, open or not. Names are the
// engine's. Results are 0 or an engine code with a minus sign: -11010 there is none, -11013 in use or not allowed, or
// what the system said.
class TFileList {
 public:
  int OpenFile(const std::string& name, bool in_memory, bool exclusive, bool temporary, TAbstractFile*& file);
  int CreateFile(const std::string& name, bool in_memory, bool temporary, bool must_be_new, TAbstractFile*& file);
  int CloseFile(TAbstractFile* file);

  // Keeps everybody else from opening a file that one has open, or lets them again. False: others have it open too.
  bool KeepAlone(TAbstractFile& file, bool on);

  // These want a file that nobody has open. A disk file is never renamed over another one.
  int RenameFile(const std::string& name, bool in_memory, const std::string& new_name);
  int DeleteFile(const std::string& name, bool in_memory);

  // A second name for a file of the disk, which is complete under both.
  int GiveFileName(const std::string& name, const std::string& new_name);

  bool FileExists(const std::string& name, bool in_memory);

 private:
  TAbstractFile* Find(const std::string& name, bool in_memory);
  void Remove(const TAbstractFile* file);

  std::mutex access_;
  std::vector<std::unique_ptr<TAbstractFile>> files_;
};

TFileList& EngineFileList();

inline bool EngineFileExists(const std::string& name, bool in_memory) {
  return EngineFileList().FileExists(name, in_memory);
}

// The name of a work file that does not exist yet, in a folder with a backslash at its end. `extension` has its dot.
std::string MakeUniqueFileName(const std::string& folder, const std::string& extension, bool in_memory);
