#include "app/common/unsaved_files.h"

#include "app/common/settings.h"
#include "platform/core/files.h"
#include "platform/core/text.h"

namespace {

constexpr const char* Prefix = "Unsaved-";

std::string PrefixOf(std::int64_t user_num) { return Prefix + std::to_string(user_num) + "-"; }

// Some ways from one computer to another leave no capitals, or nothing else.
std::vector<std::string> FilesNamed(const std::string& prefix) {
  std::vector<std::string> files;
  for (const std::string& folder : {AppDir, DataDir})
    for (const TFolderEntry& entry : ListFolder(folder))
      if (!entry.Folder && BeginsWith(entry.Name, prefix)) files.push_back(folder + entry.Name);
  return files;
}

// Null: another copy of the program holds it, has just stored it, or nobody may write there.
TUnsavedFile Hold(const std::string& name) {
  try {
    auto file = std::make_shared<TFileStream>(name, fmOpenReadWrite);
    return file->Lock(0, 1) && FileExists(name) ? file : nullptr;
  } catch (const EFileError&) {
    return nullptr;
  }
}

// In its place lies what she has written on another computer, brought by a folder that is kept in step.
bool IsReplaced(TFileStream& file) {
  bool replaced = false;
  Quietly([&] {
    file.Seek(0, soBeginning);
    replaced = file.ReadRest() != ReadFile(file.FileName());
  });
  return replaced;
}

}  // namespace

std::vector<std::string> UnsavedFiles() { return FilesNamed(Prefix); }
std::vector<std::string> UnsavedFiles(std::int64_t user_num) { return FilesNamed(PrefixOf(user_num)); }

TUnsavedFile FindUnsavedFile(std::int64_t user_num, const std::function<bool(const std::string& text)>& read) {
  for (const std::string& name : UnsavedFiles(user_num)) {
    if (ExtractFileExt(name) == ".new") continue;  // being written just now, or when the power failed
    if (TUnsavedFile file = Hold(name); file && read(ReadFile(name))) return file;
  }
  return nullptr;
}

TUnsavedFile WriteUnsavedFile(std::int64_t user_num, const TUnsavedFile& file, const std::string& text) {
  const bool ours = file && !IsReplaced(*file);
  std::string name = ours ? file->FileName() : DataDir + PrefixOf(user_num) + ExtractFileName(TempFileName());
  try {
    if (ours && ReadFile(name) == text) return file;
    WriteFile(name, text);
  } catch (const EFileError&) {  // the book is on a stick that is out: beside the program it waits for it
    WriteFile(name = AppDir + ExtractFileName(name), text);
  }
  return Hold(name);  // another one is in its place now
}

void ForgetUnsavedFile(TUnsavedFile& file) {
  if (!file) return;
  if (IsReplaced(*file)) return file.reset();
  const std::string name = ExtractFileName(file->FileName());
  for (const std::string& folder : {AppDir, DataDir})  // an older one may be on a stick that was out for a while
    Quietly([&] {
      // And what was half written when the power failed. But a synced folder's "conflicted copy" has other words.
      for (const TFolderEntry& entry : ListFolder(folder))
        if (SameText(entry.Name, name) || (BeginsWith(entry.Name, name) && ExtractFileExt(entry.Name) == ".new"))
          DeleteFile(folder + entry.Name);
    });
  file.reset();
}

void DeleteUnsavedFiles(std::int64_t user_num) {
  for (const std::string& file : UnsavedFiles(user_num)) DeleteFile(file);
}
