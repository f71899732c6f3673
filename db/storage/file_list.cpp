/*
 * Keeps one object for each file that the process has open and counts its openers, so that
 * handlers with the same name meet in it. Names become keys first, and an object is found by its
 * key and its kind, on the disk or in memory. A disk file leaves the list at its last close, while
 * one in memory stays until it is deleted. The public methods hold the mutex for their whole run;
 * the private ones count on the caller holding it.
 */
#include "db/storage/file_list.h"

#include <algorithm>
#include <filesystem>

#include "db/storage/memory_file.h"
#include "db/storage/physical_file.h"
#include "db/values/engine_error.h"
#include "db/values/text_helpers.h"
#include "platform/core/text.h"

namespace {

// The name under which a file stands in the list: on the disk its real one, whatever letter case was asked for.
std::string KeyOf(const std::string& name, bool in_memory) {
  // An empty key is a failure. Callers that return a code take it from the system's last error, so
  // no other system call may come between.
  return in_memory ? std::string(StrTrimChar(name)) : FindOSPath(name);
}

}  // namespace

// Disk keys already have the real spelling and are compared exactly, while for names in memory the
// letter case is ignored here.
TAbstractFile* TFileList::Find(const std::string& key, bool in_memory) {
  for (const auto& file : files_) {
    if ((dynamic_cast<TMemoryFile*>(file.get()) != nullptr) != in_memory) continue;
    if (in_memory ? SameText(file->Name, key) : file->Name == key) return file.get();
  }
  return nullptr;
}

// The list owns its files, so this also destroys the object, and pointers to it are no longer
// good.
void TFileList::Remove(const TAbstractFile* file) {
  std::erase_if(files_, [&](const auto& listed) { return listed.get() == file; });
}

int TFileList::OpenFile(const std::string& name, bool in_memory, bool exclusive, bool temporary, TAbstractFile*& file) {
  std::lock_guard access(access_);
  std::string key = KeyOf(name, in_memory);
  if (key.empty()) return -OSErrorToEngineError();
  if (!in_memory && !temporary) key = FindLinkedFile(key);  // the journal lies beside the real file
  TAbstractFile* listed = Find(key, in_memory);
  if (!listed && in_memory) return -ENGINE_OSENOENT;
  // Further openers share the object without opening it again. Who wants it alone is refused, and
  // so is everybody while somebody has it alone.
  if (listed && listed->Openers > 0) {
    if (exclusive || listed->Exclusive || listed->Alone) return -ENGINE_OSEACCES;
  } else {
    // Owns a new object until it has opened; if that fails, the return destroys it and the list
    // stays as it was.
    std::unique_ptr<TAbstractFile> made;
    if (!listed) made = std::make_unique<TPhysicalFile>(key);
    TAbstractFile& opened = listed ? *listed : *made;
    // A file in memory comes back with the object of its earlier openers, so their marks are set
    // anew.
    opened.Exclusive = exclusive;
    opened.Temporary = temporary;
    opened.Alone = false;
    if (const int result = opened.Open(); result < 0) return result;
    listed = &opened;
    if (made) files_.push_back(std::move(made));
  }
  ++listed->Openers;
  file = listed;
  return 0;
}

int TFileList::CreateFile(const std::string& name, bool in_memory, bool temporary, bool must_be_new,
                          TAbstractFile*& file) {
  std::lock_guard access(access_);
  const std::string key = KeyOf(name, in_memory);
  if (key.empty()) return -OSErrorToEngineError();
  TAbstractFile* listed = Find(key, in_memory);
  if (listed && listed->Openers > 0) return -ENGINE_OSEACCES;
  std::unique_ptr<TAbstractFile> made;
  if (!listed && in_memory) made = std::make_unique<TMemoryFile>(key);
  if (!listed && !in_memory) made = std::make_unique<TPhysicalFile>(key);
  TAbstractFile& created = listed ? *listed : *made;
  // Holds whatever the caller wants, until the creator closes the file: OpenFile gives
  // -ENGINE_OSEACCES meanwhile.
  created.Exclusive = true;
  created.Temporary = temporary;
  if (const int result = created.CreateFile(must_be_new); result < 0) return result;
  created.Openers = 1;
  file = &created;
  if (made) files_.push_back(std::move(made));
  return 0;
}

int TFileList::CloseFile(TAbstractFile* file) {
  std::lock_guard access(access_);
  // Searched by address before it is used, so that a pointer which is not listed gives an error
  // instead of being followed.
  const auto found = std::find_if(files_.begin(), files_.end(), [&](const auto& f) { return f.get() == file; });
  if (found == files_.end() || file->Openers == 0) return -ENGINE_OSENOENT;
  if (--file->Openers > 0) return 0;
  file->Close();
  // Contents in memory live in the object, which therefore stays listed for the next opening.
  if (!dynamic_cast<TMemoryFile*>(file)) files_.erase(found);
  return 0;
}

// The mark changes after LockOut has agreed, so that both stay in step. An exclusively opened file
// already has what is asked for.
bool TFileList::KeepAlone(TAbstractFile& file, bool on) {
  std::lock_guard access(access_);
  if (file.Exclusive || file.Alone == on) return true;
  if ((on && file.Openers > 1) || !file.LockOut(on)) return false;
  file.Alone = on;
  return true;
}

int TFileList::RenameFile(const std::string& name, bool in_memory, const std::string& new_name) {
  std::lock_guard access(access_);
  const std::string key = KeyOf(name, in_memory), new_key = KeyOf(new_name, in_memory);
  if (key.empty() || new_key.empty()) return -OSErrorToEngineError();
  TAbstractFile* listed = Find(key, in_memory);
  if (listed && listed->Openers > 0) return -ENGINE_OSEACCES;
  // A disk file without openers is not listed, so a passing object does the work.
  if (!in_memory) return TPhysicalFile(key).Rename(new_key);
  return listed ? listed->Rename(new_key) : -ENGINE_OSENOENT;
}

int TFileList::GiveFileName(const std::string& name, const std::string& new_name) {
  std::lock_guard access(access_);
  const std::string key = KeyOf(name, false), new_key = KeyOf(new_name, false);
  if (key.empty() || new_key.empty()) return -OSErrorToEngineError();
  const TAbstractFile* listed = Find(key, false);
  return listed && listed->Openers > 0 ? -ENGINE_OSEACCES : TPhysicalFile(key).GiveName(new_key);
}

int TFileList::DeleteFile(const std::string& name, bool in_memory) {
  std::lock_guard access(access_);
  const std::string key = KeyOf(name, in_memory);
  if (key.empty()) return -OSErrorToEngineError();
  TAbstractFile* listed = Find(key, in_memory);
  if (listed && listed->Openers > 0) return -ENGINE_OSEACCES;
  if (!in_memory) return TPhysicalFile(key).Delete();
  if (!listed) return -ENGINE_OSENOENT;
  Remove(listed);
  return 0;
}

bool TFileList::FileExists(const std::string& name, bool in_memory) {
  std::lock_guard access(access_);
  const std::string key = KeyOf(name, in_memory);
  if (key.empty()) return false;
  return in_memory ? Find(key, true) != nullptr : OSFileExists(key);
}

TFileList& EngineFileList() {
  static TFileList& list = *new TFileList;  // never ends: sessions close their tables as the program does
  return list;
}

// A link counts also when it leads nowhere yet: somebody may have put it there.
static bool IsLink(const std::string& name) {
  std::error_code error;
  return std::filesystem::is_symlink(FindOSPath(name), error);
}

// Up to five digits of the thread's number come first, then a counter: thread 1234567 tries
// 123450, then 123451. Thread 1234599 would try the same names, and none is reserved here, so
// whoever creates the file must insist on a new one. After 65536 taken names it raises
// ENGINE_OSEMFILE.
std::string MakeUniqueFileName(const std::string& folder, const std::string& extension, bool in_memory) {
  const std::string digits = std::to_string(GetOSThreadId()).substr(0, 5);
  for (int number = 0; number <= 0xFFFF; ++number) {
    const std::string name = folder + digits + std::to_string(number) + extension;
    if (!EngineFileExists(name, in_memory) && !IsLink(name)) return name;
  }
  RaiseTableError(ENGINE_OSEMFILE, folder, {});
}
