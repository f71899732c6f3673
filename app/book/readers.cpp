#include "app/book/readers.h"

#include <cerrno>
#include <filesystem>

#include "db/storage/abstract_file.h"
#include "platform/core/files.h"
#include "platform/core/text.h"

namespace {

// A line holds a name and blanks. A copy locks the first byte of its line; the lock of the whole book is far behind.
constexpr int LineSize = 64, MaxLines = 64, BookLock = 1 << 20;

std::unique_ptr<TFileStream> OpenFile(const std::string& name) {
  if (LeadsOutside(name)) DeleteFile(name);  // the link, not what it leads to
  if (!FileExists(name)) {
    try {
      return std::make_unique<TFileStream>(name, fmCreateNew);
    } catch (const EFileError&) {  // another copy was faster, or nobody may write here
    }
  }
  try {
    return std::make_unique<TFileStream>(name, fmOpenReadWrite);
  } catch (const EFileError& error) {  // the system's own user has left it here
    if (error.Code != EACCES || !IsOwnFolder(ExtractFilePath(name))) throw;
    DeleteFile(name);
    return std::make_unique<TFileStream>(name, fmCreateNew);
  }
}

}  // namespace

bool IsOwnFolder(const std::string& folder) {
  std::error_code error;  // nobody else may change what is allowed there, not even to the same
  std::filesystem::permissions(folder, std::filesystem::perms::none, std::filesystem::perm_options::add, error);
  return !error;
}

TReaders::TReaders(const std::string& folder) : name_of_file_(IncludeTrailingSeparator(folder) + "Readers.TXT") {
  Open();
}

void TReaders::Open() {
  try {
    file_ = OpenFile(name_of_file_);
  } catch (const EStreamError&) {
    return;
  }
  for (int line = 0; line < MaxLines && line_ < 0; ++line)
    if (file_->Lock(line * LineSize, 1)) line_ = line;
  SetName("");
}

TReaders::~TReaders() = default;

void TReaders::SetName(const std::string& name) {
  if (line_ < 0 || (name == name_ && !name.empty())) return;
  std::error_code error;
  if (std::filesystem::hard_link_count(name_of_file_, error) > 1 && !error) return;  // what has another name may be any
  name_ = name;
  std::string line = name.substr(0, LineSize - 1);
  line.resize(LineSize - 1, ' ');
  line += '\n';
  try {
    file_->Seek(line_ * LineSize, soBeginning);
    file_->Write(line.data(), LineSize);
  } catch (const EStreamError&) {  // a full disk: the name is only a courtesy
  }
}

std::vector<std::string> TReaders::Others() const {
  std::vector<std::string> names;
  for (int line = 0; file_ && line < MaxLines; ++line) {
    if (line == line_) continue;
    if (file_->Lock(line * LineSize, 1)) {
      file_->Unlock(line * LineSize, 1);
      continue;
    }
    std::string name(LineSize, ' ');
    file_->Seek(line * LineSize, soBeginning);
    name.resize(static_cast<std::size_t>(file_->Read(name.data(), LineSize)));
    names.emplace_back(Trim(name));
  }
  return names;
}

bool TReaders::LockBook() {
  if (!file_) Open();  // one may write here by now
  return !file_ || TryPatiently([&] { return file_->Lock(BookLock, 1); });
}

void TReaders::UnlockBook() {
  if (file_) file_->Unlock(BookLock, 1);
}
