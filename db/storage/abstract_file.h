#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/core/os_file.h"

// How long a busy file is waited for, in milliseconds. Tests shorten it.
inline int LockPatience = 98'300;

// Tries until it succeeds, at least every 3 milliseconds. False: LockPatience is over.
template <class TTry>
bool TryPatiently(const TTry& attempt) {
  using namespace std::chrono;
  if (attempt()) return true;
  const auto end = steady_clock::now() + milliseconds(LockPatience);
  for (microseconds pause(50); steady_clock::now() < end; pause = std::min(pause * 2, microseconds(3000))) {
    std::this_thread::sleep_for(pause);
    if (attempt()) return true;
  }
  return false;
}

// Copies all that a file holds to the beginning of another one; both are TAbstractFile or TOSFile. False: the system
// refuses.
template <class TFrom, class TTo>
bool CopyFileContents(TFrom& from, TTo& to) {
  std::vector<std::uint8_t> buffer(1 << 20);
  int count = 0;
  for (std::int64_t at = 0; (count = from.Read(at, buffer.data(), static_cast<int>(buffer.size()))) > 0; at += count)
    if (!to.Write(at, buffer.data(), count)) return false;
  return count == 0;
}

// One file of this process, shared by everyone in it who has the file open: a file of the disk (physical_file.h) or of
// the memory (memory_file.h). Only TFileList makes them and counts their openers.
// Results below 0 are engine codes with a minus sign.
class TAbstractFile {
 public:
  explicit TAbstractFile(std::string name) : Name(std::move(name)) {}
  virtual ~TAbstractFile() = default;
  TAbstractFile(const TAbstractFile&) = delete;
  TAbstractFile& operator=(const TAbstractFile&) = delete;

  // Open and CreateFile are for the first opener; the next ones get the file as it is.
  virtual int Open() = 0;
  virtual int CreateFile(bool must_be_new) = 0;  // empty, whatever it held; `must_be_new`: none is taken, and no link
  virtual void Close() = 0;                      // after the last opener
  virtual int Rename(const std::string& new_name) = 0;
  virtual int Delete() = 0;

  // Reading and writing name their position, so that several threads can read at once. Read answers the count done:
  // less at the end of the file; -1 when the system refuses.
  virtual int Read(std::int64_t position, void* buffer, int count) = 0;
  virtual bool Write(std::int64_t position, const void* buffer, int count) = 0;
  virtual bool SetSize(std::int64_t size) = 0;
  virtual std::int64_t GetSize() = 0;                // -1 when the system refuses
  virtual bool Flush() = 0;                          // down to the disk
  virtual bool IsReplaced() const { return false; }  // another file has its name now, or it was deleted

  // Keeps other processes from opening it while it is open, or lets them again. False: one has it open already.
  virtual bool LockOut(bool) { return true; }

  // Tries once. A range is refused while any other holds a part of it, in this process or another one, except that
  // readers share. Ranges may lie far behind the end of the file.
  bool LockRange(ERangeLock kind, std::int64_t offset, std::int64_t length);
  bool UnlockRange(std::int64_t offset, std::int64_t length);  // false: nobody here holds exactly this range
  // Bytes beside each other that were locked one by one, and exclusively. False: not all of them were.
  bool UnlockBytes(std::int64_t offset, std::int64_t count);
  // Tries LockRange again and again until LockPatience is over.
  bool WaitForRange(ERangeLock kind, std::int64_t offset, std::int64_t length);

  std::string Name;
  int Openers = 0;
  bool Exclusive = false, Temporary = false;
  bool Alone = false;  // kept so by TFileList::KeepAlone
  bool ReadOnly = false, ReadOnlyAttr = false;

 protected:
  virtual ESystemLock SystemLock(ERangeLock, std::int64_t, std::int64_t) { return slTaken; }
  virtual void SystemUnlock(std::int64_t, std::int64_t) {}

 private:
  struct THeldRange {
    ERangeLock Kind;
    std::int64_t Length;
  };
  using THeldRanges = std::multimap<std::int64_t, THeldRange>;  // by offset
  ESystemLock TryLock(ERangeLock kind, std::int64_t offset, std::int64_t length);

  std::mutex held_access_;
  THeldRanges held_bytes_;   // a transaction may lock thousands of records
  THeldRanges held_ranges_;  // longer ones: few
};
