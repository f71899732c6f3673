// A disk that fails: one sector of a file cannot be read.
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

#include "app/book/book_testing.h"
#include "platform/core/files.h"

namespace {

// The failing sector: the inode of its file and the byte at which it starts. A File of 0 means
// that nothing fails. The inode stays with the file when it is renamed, and a new file under the
// old name is not hit.
struct {
  ino_t File = 0;
  off_t From = 0;
} bad_sector;

bool IsUnreadable(int file, off_t from, std::size_t count) {
  struct stat status {};
  if (!bad_sector.File || fstat(file, &status) || status.st_ino != bad_sector.File) return false;
  // Both ranges exclude their ends. With From at 2048, a read of 1024 bytes from 1536 reaches into
  // the sector and fails, while 512 bytes from 1536 stop just before it and pass.
  return from < bad_sector.From + 512 && from + static_cast<off_t>(count) > bad_sector.From;
}

}  // namespace

// In place of the system's own: all that this program reads passes here.
extern "C" ssize_t read(int file, void* buffer, std::size_t count) {
  // read() is given no offset, so lseek by 0 asks for the current one without moving it.
  if (bad_sector.File && IsUnreadable(file, lseek(file, 0, SEEK_CUR), count)) return errno = EIO, -1;
  return syscall(SYS_read, file, buffer, count);
}

extern "C" ssize_t pread(int file, void* buffer, std::size_t count, off_t from) {
  if (IsUnreadable(file, from, count)) return errno = EIO, -1;
  return syscall(SYS_pread64, file, buffer, count, from);
}

namespace {

struct Unreadable : TBookTest {
  // Later tests in the same process must read normally again.
  ~Unreadable() override { bad_sector = {}; }
  void MakeUnreadable(const std::string& name, off_t from) {
    struct stat status {};
    ASSERT_EQ(stat((folder.Native + name).c_str(), &status), 0);
    ASSERT_GT(status.st_size, from);
    bad_sector = {status.st_ino, from};
  }
};

// Also when the first try finds the disk full.
TEST_F(Unreadable, ASectorCostsNoMoreThanItHeld) {
  for (int day = 1; day <= 28; ++day)
    book->Insert(*book->JournalTable,
                 {{"UserNum", 1}, {"Date", Day(5, day)}, {"Memo", std::to_string(day) + std::string(1000, 'a')}});
  for (const char* name : {"Journal.BLB", "Journal.DAT", "Journal.IDX"}) {
    SCOPED_TRACE(name);
    book.reset();
    Sessions().CloseAll();
    MakeUnreadable(name, 2048);
    const ino_t damaged = bad_sector.File;
    // Without this, a write beyond the size limit would kill the process instead of failing with
    // an error.
    signal(SIGXFSZ, SIG_IGN);
    rlimit old{}, full{};
    getrlimit(RLIMIT_FSIZE, &old);
    // One byte less than the file has, so that a copy of the same length cannot be completed.
    full = {static_cast<rlim_t>(FileSize(folder.Native + name)) - 1, old.rlim_max};
    for (const rlimit& limit : {full, old}) {
      book.reset(new TTestBook);
      Quietly([&] { book->OpenBook(folder.Native); });  // asks for the repair, if it had to read the sector
      setrlimit(RLIMIT_FSIZE, &limit);
      Quietly([&] { book->RepairAllTables(); });
      setrlimit(RLIMIT_FSIZE, &old);
      book.reset();
      Sessions().CloseAll();
    }
    Open();
    EXPECT_GE(Rows("Journal"), 22);
    struct stat kept {};
    EXPECT_EQ(stat((folder.Native + name + ".damaged").c_str(), &kept), 0);
    // The same inode shows that the damaged file itself was put aside, not a copy of it.
    EXPECT_EQ(kept.st_ino, damaged);
  }
}

}  // namespace
