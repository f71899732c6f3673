/*
 * Keeps passwords and weak references to the databases opened through a session, so that one
 * folder leads to one shared database. Names are first brought to one form with backslashes and
 * the disk's letter case, and then compared by their real paths. The callers own the databases;
 * the session only finds them again and closes those still alive when it ends.
 */
#include "db/engine/data_session.h"

#include <algorithm>
#include <filesystem>

#include "db/engine/local_directory.h"
#include "db/storage/engine_library.h"
#include "db/storage/physical_file.h"
#include "db/values/text_helpers.h"
#include "platform/core/text.h"

namespace {

std::string FolderName(const std::string& folder) { return AddTrailingBackslash(SlashesToBackslashes(folder)); }

// The folder's name in the letter case that it has on the disk. A missing folder keeps the name that was given.
std::string FindFolder(const std::string& folder) {
  const std::string found = FindOSPath(RemoveTrailingBackslashes(folder));
  return found.empty() ? folder : FolderName(found);
}

// The same path for all names of a folder, also for relative ones and those with links or "..".
std::filesystem::path RealPath(std::string folder) {
  // Where only "/" separates folders, std::filesystem would take a backslash for a part of a name.
  std::replace(folder.begin(), folder.end(), '\\', '/');
  std::error_code error;
  const std::filesystem::path path = std::filesystem::absolute(folder, error);
  const std::filesystem::path real = std::filesystem::weakly_canonical(path, error);
  return error ? path : real;
}

// An empty path equals only another empty one; otherwise RealPath would turn it into a folder on
// the disk.
bool IsSameFolder(const std::string& a, const std::string& b) {
  if (a.empty() || b.empty()) return a.empty() && b.empty();  // in memory
  return a == b || RealPath(a) == RealPath(b);
}

}  // namespace

TDataSession::TDataSession() : default_dir_(GetOSCurrentDirectory()), private_dir_(GetOSTempPath()) {}

TDataSession::~TDataSession() {
  for (const auto& database : databases_)
    if (const auto open = database.lock()) open->Close();
}

void TDataSession::SetPrivateDir(const std::string& folder) { private_dir_ = FolderName(folder); }

void TDataSession::AddPassword(const std::string& password) {
  if (!password.empty() && !PasswordExists(password)) passwords_.push_back(password);
}

void TDataSession::RemovePassword(const std::string& password) { std::erase(passwords_, password); }

bool TDataSession::PasswordExists(std::string_view password) const {
  return std::find(passwords_.begin(), passwords_.end(), password) != passwords_.end();
}

std::shared_ptr<TLocalDirectory> TDataSession::OpenDatabase(std::string_view name, const std::string& folder) {
  std::string path = FolderName(folder);
  // The name counts only when no folder is given: "Memory" with a folder is a database on the
  // disk.
  if (path.empty() && !SameText(name, "Memory")) path = default_dir_;
  if (!path.empty()) path = FindFolder(path);

  // With the expired entries gone, lock() in the next loop gives a database that can be used
  // without a test for null.
  std::erase_if(databases_, [](const auto& database) { return database.expired(); });
  for (const auto& database : databases_)
    if (auto open = database.lock(); IsSameFolder(open->GetPath(), path)) return open;
  auto opened = std::make_shared<TLocalDirectory>(*this, path);
  databases_.push_back(opened);
  return opened;
}
