/*
 * Stands between a table and the engine's list of files. Open and Create get a file object from
 * EngineFileList, the calls for reading, writing and locking work through it, and Close gives it
 * back. With Writes set, changes go to that object instead of the file, and Read and GetSize ask
 * it as long as it holds some, so the owner sees its own pending changes. Most failures are raised
 * with the file's name, but Create returns a negative code and the locks return false.
 */
#include "db/storage/file_handler.h"

#include <algorithm>
#include <cerrno>
#include <random>
#include <vector>

#include "db/storage/file_list.h"
#include "db/storage/table_writes.h"
#include "db/values/engine_error.h"

TFileHandler::~TFileHandler() { TFileHandler::Close(); }

void TFileHandler::Raise(int code) const { RaiseTableError(static_cast<std::uint16_t>(code), FileName, {}); }

void TFileHandler::Open() {
  if (IsOpen()) return;
  TAbstractFile* file = nullptr;
  if (const int result = EngineFileList().OpenFile(FileName, InMemory, Exclusive, Temporary, file); result < 0)
    Raise(-result);
  file_ = file;
  ReadOnly = file->ReadOnly;
  ReadOnlyAttr = file->ReadOnlyAttr;
}

int TFileHandler::Create() {
  TFileHandler::Close();
  TAbstractFile* file = nullptr;
  // A temporary file has to be new, so it can't take over one that exists.
  const int result = EngineFileList().CreateFile(FileName, InMemory, Temporary, MustBeNew || Temporary, file);
  if (result < 0) return result;
  file_ = file;
  ReadOnly = ReadOnlyAttr = false;
  return 0;
}

void TFileHandler::CreateFile() {
  if (const int result = Create(); result < 0) Raise(-result);
}

void TFileHandler::CreateWorkFile(const std::string& folder, const std::string& extension) {
  MustBeNew = true;
  for (int attempts = 0;; ++attempts) {
    FileName = MakeUniqueFileName(folder, extension, InMemory);
    const int result = Create();
    if (result >= 0) return;
    // Only a name already taken is worth another try; other errors are raised at once, and so is
    // the 101st collision in a row.
    if (GetOSLastError() != EEXIST || attempts == 100) Raise(-result);  // another program may have been faster
  }
}

void TFileHandler::Close() {
  if (IsOpen()) EngineFileList().CloseFile(file_);
  file_ = nullptr;
}

void TFileHandler::DeleteFile() {
  if (const int result = EngineFileList().DeleteFile(FileName, InMemory); result < 0) Raise(-result);
}

void TFileHandler::RenameFile(const std::string& new_name) {
  // FileName changes only after success, so a failed renaming leaves the handler with the name
  // that is still valid.
  if (const int result = EngineFileList().RenameFile(FileName, InMemory, new_name); result < 0) Raise(-result);
  FileName = new_name;
}

bool TFileHandler::Exists() const { return EngineFileExists(FileName, InMemory); }

namespace {

void CopyContents(TFileHandler& from, TFileHandler& to, int step, const TFileHandler::TCopyProgress& progress) {
  constexpr int Block = 65536;
  std::vector<std::uint8_t> buffer(Block);
  const std::int64_t total = from.GetSize();
  int reported = 0;
  for (std::int64_t at = 0; at < total;) {
    const int count = static_cast<int>(std::min<std::int64_t>(Block, total - at));
    from.Read(at, buffer.data(), count);
    to.Write(at, buffer.data(), count);
    at += count;
    const int percent = static_cast<int>(at * 100 / total);
    // With step 10 and 1,000,000 bytes, the first block makes 6 percent and is passed over, the
    // second makes 13 and is reported, and the next report comes at 26. An empty file never enters
    // the loop, so nothing is divided by zero.
    if (!progress || reported + step > percent) continue;
    progress(percent);
    reported = percent;
  }
}

}  // namespace

void TFileHandler::CopyTo(const std::string& destination, int step, const TCopyProgress& progress) {
  if (!IsOpen()) return;
  TFileHandler target;
  target.FileName = destination;
  target.InMemory = InMemory;
  target.CreateFile();
  try {
    CopyContents(*this, target, step, progress);
  } catch (...) {
    // Half a copy is worse than none: it is closed and deleted, and the caller gets the first
    // error.
    target.Close();
    EngineFileList().DeleteFile(destination, InMemory);
    throw;
  }
}

void TFileHandler::CopyFrom(const std::string& source, int step, const TCopyProgress& progress) {
  TFileHandler origin;
  origin.FileName = source;
  origin.InMemory = InMemory;
  origin.Exclusive = true;
  origin.Open();
  // Emptied only after the source has been opened, so a missing source leaves the old contents in
  // place.
  SetSize(0);
  CopyContents(origin, *this, step, progress);
}

int TFileHandler::Read(std::int64_t position, void* buffer, int count, bool allow_short) {
  if (!IsOpen()) Raise(ENGINE_READERR);
  const bool patched = Writes && !Writes->IsEmpty();
  const int read = patched ? Writes->Read(*file_, position, buffer, count) : file_->Read(position, buffer, count);
  if (read < 0 || (read < count && !allow_short)) Raise(ENGINE_READERR);
  return read;
}

void TFileHandler::Write(std::int64_t position, const void* buffer, int count) {
  if (!IsOpen()) Raise(ENGINE_WRITEERR);
  if (Writes) return Writes->Add(*file_, position, buffer, count);
  if (!file_->Write(position, buffer, count)) Raise(ENGINE_WRITEERR);
}

void TFileHandler::SetSize(std::int64_t size) {
  if (!IsOpen()) Raise(ENGINE_WRITEERR);
  if (Writes) return Writes->AddSize(*file_, size);
  if (!file_->SetSize(size)) Raise(ENGINE_WRITEERR);
}

std::int64_t TFileHandler::GetSize() {
  if (!IsOpen()) return 0;
  const std::int64_t size = Writes && !Writes->IsEmpty() ? Writes->GetSize(*file_) : file_->GetSize();
  if (size < 0) Raise(ENGINE_READERR);
  return size;
}

void TFileHandler::Flush() {
  if (IsOpen() && !Writes && !file_->Flush()) Raise(ENGINE_WRITEERR);
}

bool TFileHandler::LockRange(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  return IsOpen() && file_->LockRange(kind, offset, length);
}

bool TFileHandler::WaitForRange(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  return IsOpen() && file_->WaitForRange(kind, offset, length);
}

bool TFileHandler::UnlockRange(std::int64_t offset, std::int64_t length) {
  return IsOpen() && file_->UnlockRange(offset, length);
}

bool TFileHandler::UnlockBytes(std::int64_t offset, std::int64_t count) {
  return IsOpen() && file_->UnlockBytes(offset, count);
}

// --- Readers and the writer ----------------------------------------------------------------------------------------

namespace {

// Far behind the end of the file: slot s is the byte ReadBytesEnd - s, from 1 to 65535.
constexpr std::int64_t ReadBytesEnd = 0xFFFFFFFF, ReadBytesCount = 65536;

}  // namespace

bool TFileHandler::LockReadByte(int& slot) {
  static thread_local std::minstd_rand random{std::random_device{}()};
  // Readers take shared locks, so two that draw the same slot don't hinder each other. The caller
  // has to keep the slot, as UnlockReadByte needs it to find the byte again.
  slot = std::uniform_int_distribution<int>(1, ReadBytesCount - 1)(random);
  return WaitForRange(rlShared, ReadBytesEnd - slot, 1);
}

bool TFileHandler::UnlockReadByte(int slot) { return UnlockRange(ReadBytesEnd - slot, 1); }

// Covers the bytes from ReadBytesEnd - 65536 to ReadBytesEnd - 1, and so each slot a reader can
// draw, 65535 down to 1. Being exclusive, it can't be had while another program's reader holds one
// of them.
bool TFileHandler::LockAllReadBytes() { return LockRange(rlExclusive, ReadBytesEnd - ReadBytesCount, ReadBytesCount); }

bool TFileHandler::UnlockAllReadBytes() { return UnlockRange(ReadBytesEnd - ReadBytesCount, ReadBytesCount); }
