/*
 * Checks what file handlers allow, refuse and leave on the disk, using files in a test folder.
 * Handlers of one process share a file object, while a forked child with a list of its own plays
 * another program. Native paths let the tests prepare or inspect a file without the engine. A file
 * that was just created is held alone, so tests that share one close it and open it again first.
 */
#include "db/storage/file_handler.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <vector>

#include "db/storage/file_list.h"
#include "db/storage/physical_file.h"
#include "db/storage/table_testing.h"
#include "db/values/engine_error.h"
#include "db/values/errors_testing.h"

namespace {

class Files : public ::testing::Test {
 protected:
  // The hook belongs to the process and may refer to locals of a test, so it must go even when an
  // assertion ends that test early.
  void TearDown() override { SetWriteHook({}); }

  void Name(TFileHandler& file, const std::string& name) { file.FileName = folder.Path + name; }
  std::string Native(const std::string& name) { return folder.Native + name; }

  // What another process answers.
  static bool Elsewhere(const std::function<bool()>& ask) {
    // The answer travels as the exit status, 1 for yes. With _exit the child skips the exit
    // handlers and buffered output that it inherited, and a child killed by a signal counts as a
    // no.
    const int child = fork();
    if (child == 0) _exit(ask() ? 1 : 0);
    int status = 0;
    waitpid(child, &status, 0);
    return WEXITSTATUS(status) == 1;
  }
  bool OpensElsewhere(const std::string& name, bool exclusive) {
    return Elsewhere([&] {
      // The child's copy of the parent's list would already know the file; a fresh list has to ask
      // the system.
      TFileList others;  // as another program has it
      TAbstractFile* file = nullptr;
      return others.OpenFile(folder.Path + name, false, exclusive, false, file) == 0;
    });
  }

  TTestFolder folder;
};

TEST_F(Files, AreFoundInAnyLetterCaseAndKeptPrivate) {
  TFileHandler file, again;
  Name(file, "Users.DAT");
  EXPECT_EQ(CodeOf([&] { file.Open(); }), ENGINE_OSENOENT);
  file.CreateFile();
  file.Write(0, "abc", 3);
  struct stat status;
  ASSERT_EQ(stat(Native("Users.DAT").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
  EXPECT_EQ(CodeOf([&] {
              Name(again, "users.dat");
              again.Open();
            }),
            ENGINE_OSEACCES)
      << "whoever creates is alone";
  file.Close();

  file.Open();
  Name(again, "USERS.dat ");
  again.Open();
  EXPECT_EQ(again.File(), file.File());
  char text[4] = {};
  // From position 1 of "abc" 2 bytes are left, so asking for 3 gives "bc"; the zeroed array ends
  // the text.
  EXPECT_EQ(again.Read(1, text, 3, true), 2);
  EXPECT_STREQ(text, "bc");
  EXPECT_EQ(CodeOf([&] { again.Read(1, text, 3); }), ENGINE_READERR);
  EXPECT_EQ(CodeOf([&] { file.DeleteFile(); }), ENGINE_OSEACCES);

  Name(again, std::string(260, 'x'));
  again.Close();
  EXPECT_NE(CodeOf([&] { again.CreateFile(); }), 0) << "a cut name could be another file's";
}

TEST_F(Files, OfAnotherProcessAreNeitherEmptiedNorRemoved) {
  TFileHandler file;
  Name(file, "A.DAT");
  file.CreateFile();
  file.Write(0, "abc", 3);
  file.Close();
  file.Open();
  EXPECT_TRUE(OpensElsewhere("A.DAT", false));
  EXPECT_FALSE(OpensElsewhere("A.DAT", true));
  // The answer is true if one of the three calls succeeds, so the expected false means that each
  // of them was refused.
  EXPECT_FALSE(Elsewhere([&] {
    TFileList others;
    TAbstractFile* made = nullptr;
    return others.CreateFile(folder.Path + "a.dat", false, false, false, made) == 0 ||
           others.DeleteFile(folder.Path + "A.DAT", false) == 0 ||
           others.RenameFile(folder.Path + "A.DAT", false, folder.Path + "B.DAT") == 0;
  }));
  EXPECT_EQ(file.GetSize(), 3);
  file.Close();
  file.Exclusive = true;
  file.Open();
  EXPECT_FALSE(OpensElsewhere("A.DAT", false));
}

TEST_F(Files, AreNeverRenamedOverOthers) {
  for (const char* name : {"A.DAT", "B.DAT"}) std::ofstream(Native(name)) << name;
  TFileHandler file;
  Name(file, "A.DAT");
  EXPECT_NE(CodeOf([&] { file.RenameFile(folder.Path + "B.DAT"); }), 0);
  // To a system that tells letter cases apart b.dat is a free name, but here it stands for B.DAT.
  EXPECT_NE(CodeOf([&] { file.RenameFile(folder.Path + "b.dat"); }), 0);
  file.RenameFile(folder.Path + "C.DAT");
  EXPECT_TRUE(file.Exists());
  EXPECT_FALSE(std::filesystem::exists(Native("A.DAT")));
}

TEST_F(Files, MarkedReadOnlyAreNotWritten) {
  std::ofstream(Native("A.DAT")) << "abc";
  chmod(Native("A.DAT").c_str(), 0444);
  TFileHandler file;
  Name(file, "A.DAT");
  EXPECT_EQ(CodeOf([&] { file.CreateFile(); }), ENGINE_OSEACCES);
  file.Open();
  EXPECT_TRUE(file.ReadOnly && file.ReadOnlyAttr);
  EXPECT_EQ(CodeOf([&] { file.Write(0, "x", 1); }), ENGINE_WRITEERR);
  // Still 3 bytes: the refused CreateFile must not have emptied the file on its way.
  EXPECT_EQ(file.GetSize(), 3);
}

TEST_F(Files, TemporaryOnesVanishAndFollowNoLink) {
  std::ofstream(Native("Victim")) << "precious";
  std::filesystem::create_symlink(Native("Victim"), Native("Trap.TMP"));
  TFileHandler file;
  file.Temporary = true;
  Name(file, "Trap.TMP");
  EXPECT_NE(CodeOf([&] { file.CreateFile(); }), 0);
  // The 8 letters of "precious" are still there; creating through the link would have emptied its
  // target.
  EXPECT_EQ(std::filesystem::file_size(Native("Victim")), 8u);

  file.FileName = MakeUniqueFileName(folder.Path, ".TMP", false);
  file.CreateFile();
  EXPECT_NE(MakeUniqueFileName(folder.Path, ".TMP", false), file.FileName);
  file.Close();
  EXPECT_TRUE(file.Exists());
  file.Open();
  file.Close();
  EXPECT_FALSE(file.Exists());
}

// Somebody has guessed the name of the next one, and put a link there that leads nowhere yet.
TEST_F(Files, WorkFilesAreNewOrNotMade) {
  // Names are tried in a fixed order, so the first free one can be foretold. Once the link stands
  // there, both work files have to move on to later numbers.
  const std::string next = MakeUniqueFileName(folder.Path, ".TMP", false);
  std::filesystem::create_symlink(Native("Victim"), Native(next.substr(next.rfind('\\') + 1)));
  TFileHandler first, second;
  first.CreateWorkFile(folder.Path, ".TMP");
  second.CreateWorkFile(folder.Path, ".TMP");
  first.Write(0, "rows", 4);
  EXPECT_NE(first.FileName, next);
  EXPECT_NE(first.FileName, second.FileName);
  // The target did not exist before, so a write through the link would have made it appear.
  EXPECT_FALSE(std::filesystem::exists(Native("Victim")));

  first.FileName = next;
  EXPECT_NE(CodeOf([&] { first.CreateFile(); }), 0);
  TFileHandler closed;
  closed.CopyTo(folder.Path + "Copy.DAT");
  EXPECT_FALSE(std::filesystem::exists(Native("Copy.DAT")));
}

TEST_F(Files, InMemoryKeepTheirContents) {
  TFileHandler file, disk;
  file.InMemory = true;
  Name(file, "M.DAT");
  Name(disk, "M.DAT");
  EXPECT_EQ(CodeOf([&] { file.Open(); }), ENGINE_OSENOENT);
  file.CreateFile();
  file.Write(5000, "end", 3);
  file.SetSize(5002);
  file.Close();
  file.Open();
  char text[8] = {};
  // The write ends at 5003 and SetSize cuts that to 5002. From 4998 on there are 4 bytes: two
  // zeros from the gap before the text, then "en".
  EXPECT_EQ(file.Read(4998, text, 8, true), 4);
  EXPECT_EQ(std::string(text, 4), std::string("\0\0en", 4));
  EXPECT_FALSE(disk.Exists());
  file.Close();
  file.DeleteFile();
  EXPECT_FALSE(file.Exists());
}

TEST_F(Files, RangesExcludeOthersHereAndElsewhere) {
  TFileHandler file, second;
  Name(file, "L.DAT");
  Name(second, "L.DAT");
  file.CreateFile();
  file.Close();
  file.Open();
  second.Open();
  const auto elsewhere = [&](ERangeLock kind, std::int64_t offset, std::int64_t length) {
    return Elsewhere([&] {
      TFileList others;
      TAbstractFile* opened = nullptr;
      return others.OpenFile(file.FileName, false, false, false, opened) == 0 &&
             opened->LockRange(kind, offset, length);
    });
  };

  constexpr std::int64_t Far = 0xFFFFFF00;
  EXPECT_TRUE(file.LockRange(rlShared, Far, 1));
  EXPECT_TRUE(second.LockRange(rlShared, Far, 1));
  // The 20 bytes from Far - 10 reach to Far + 9 and so take in the byte that both handlers hold
  // for reading.
  EXPECT_FALSE(second.LockRange(rlExclusive, Far - 10, 20));
  EXPECT_TRUE(file.UnlockRange(Far, 1));
  EXPECT_FALSE(elsewhere(rlExclusive, Far - 10, 20)) << "the other reader still holds it";
  EXPECT_TRUE(elsewhere(rlShared, Far, 1));
  // A range is given back as it was locked: 2 bytes do not match the lock of 1, which stays until
  // the next call.
  EXPECT_FALSE(second.UnlockRange(Far, 2));
  EXPECT_TRUE(second.UnlockRange(Far, 1));
  EXPECT_TRUE(elsewhere(rlExclusive, Far - 10, 20)) << "and it went with the process";
  EXPECT_TRUE(second.LockRange(rlExclusive, Far - 10, 20));
  EXPECT_FALSE(file.LockRange(rlExclusive, Far, 1));
  EXPECT_FALSE(elsewhere(rlShared, Far, 1));

  constexpr std::int64_t Records = 0xFF000000;
  for (const int record : {3, 1, 2, 4}) EXPECT_TRUE(file.LockRange(rlExclusive, Records + record, 1));
  // Bytes 3, 4 and 5 are asked for and 5 is missing, so nothing is unlocked: the next call still
  // finds 3, and 4 is still held at the end.
  EXPECT_FALSE(file.UnlockBytes(Records + 3, 3)) << "the last one was not locked";
  EXPECT_TRUE(file.UnlockBytes(Records + 1, 3));
  EXPECT_TRUE(elsewhere(rlExclusive, Records, 4));
  EXPECT_FALSE(elsewhere(rlExclusive, Records + 4, 1));
}

TEST_F(Files, CopiesAreWholeOrGone) {
  TFileHandler file, copy;
  Name(file, "A.IDX");
  Name(copy, "A.IBK");
  file.CreateFile();
  const std::string contents(200'000, 'x');
  file.Write(0, contents.data(), 200'000);

  int writes = 0;
  // Four writes pass whole and the fifth reports 0 bytes, which the copy has to treat as a
  // failure.
  SetWriteHook([&](int count) { return ++writes == 5 ? 0 : count; });
  EXPECT_EQ(CodeOf([&] { file.CopyTo(copy.FileName); }), ENGINE_WRITEERR);
  EXPECT_FALSE(copy.Exists());
  SetWriteHook({});

  std::vector<int> percents;
  file.CopyTo(copy.FileName, 0, [&](int percent) { percents.push_back(percent); });
  // Pieces of 65536 out of 200000 bytes reach 32.8, 65.5 and 98.3 percent, cut to whole numbers;
  // the last 3392 bytes make it 100.
  EXPECT_EQ(percents, (std::vector<int>{32, 65, 98, 100}));
  file.Write(0, "damaged", 7);
  // The file is now 4 bytes longer than its copy, so the comparison below also fails if CopyFrom
  // does not cut the size back.
  file.Write(200'000, "tail", 4);
  file.CopyFrom(copy.FileName);
  std::string read(static_cast<std::size_t>(file.GetSize()), ' ');
  file.Read(0, read.data(), static_cast<int>(read.size()));
  EXPECT_EQ(read, contents);
}

}  // namespace
