// Files, INI files, the settings store, resources and passwords.
#include "platform/core/files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>

#include "platform/core/ini_file.h"
#include "platform/core/password.h"
#include "platform/core/random.h"
#include "platform/core/registry.h"
#include "platform/core/resources.h"

namespace {

class Files : public testing::Test {
 protected:
  void SetUp() override { ForceDirectories(folder); }
  void TearDown() override {
    SetRegistryFile("");
    std::system(("chmod -R u+w '" + folder + "'; rm -r '" + folder + "'").c_str());
  }
  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    for (const TFolderEntry& entry : ListFolder(folder)) names.push_back(entry.Name + (entry.Folder ? "/" : ""));
    return names;
  }
  const std::string folder = TempFileName() + "/";
};

using Strings = std::vector<std::string>;

TEST_F(Files, NamesFromOtherMachinesAreFound) {
  ForceDirectories(folder + "BitMaps\\Old");
  WriteFile(folder + "BitMaps\\Horse.JPG", "picture");
  EXPECT_EQ(ReadFile(folder + "bitmaps\\horse.jpg"), "picture");
  EXPECT_TRUE(DirectoryExists(folder + "BITMAPS\\OLD\\"));
  EXPECT_FALSE(FileExists(folder + "bitmaps"));
  WriteFile(folder + "bitmaps/HORSE.jpg", "new");
  EXPECT_EQ(ListFolder(folder + "BitMaps").size(), 2u);

  // An exact name comes first, and "\" may be part of one.
  std::ofstream(folder + "a\\b") << "first";
  EXPECT_EQ(ReadFile(folder + "a\\b"), "first");
  WriteFile(folder + "BitMaps/horse.jpg", "small");
  EXPECT_EQ(ReadFile(folder + "BitMaps/horse.jpg"), "small");
}

TEST_F(Files, APipeKeepsNobodyWaiting) {
  const std::string pipe = folder + "Star.jpg";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  alarm(20);
  EXPECT_EQ(ReadFile(pipe), "");
  ASSERT_EQ(symlink("/dev/zero", (folder + "Fox.jpg").c_str()), 0);
  EXPECT_THROW(ReadFile(folder + "Fox.jpg"), EFileError);
  alarm(0);
}

TEST_F(Files, PartsOfNames) {
  EXPECT_EQ(ExtractFilePath("C:\\Data/Users.DAT"), "C:\\Data/");
  EXPECT_EQ(ExtractFileName("\\Data\\Users.DAT"), "Users.DAT");
  EXPECT_EQ(ExtractFileExt("/a.b/c"), "");
  EXPECT_EQ(ChangeFileExt("/a.b/c.jpg", ".pal"), "/a.b/c.pal");
  EXPECT_EQ(ChangeFileExt("/a.b/c", ".pal"), "/a.b/c.pal");
  SetProgramFile("/opt/book/paddora");
  EXPECT_EQ(ProgramFolder(), "/opt/book/");
  SetProgramFile("");
  EXPECT_TRUE(FileExists(ProgramFile()));
}

TEST_F(Files, WritingKeepsTheOldFileUntilTheNewOneIsWhole) {
  const std::string name = folder + "a", link = folder + "link";
  WriteFile(name, "old");
  struct stat info;
  ASSERT_EQ(stat(name.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0600u);
  ASSERT_EQ(symlink("a", link.c_str()), 0);
  ASSERT_EQ(chmod(name.c_str(), 0640), 0);
  const uid_t owner = geteuid() == 0 ? 65534 : geteuid();  // the system's own user writes in a rider's file
  ASSERT_EQ(chown(name.c_str(), owner, getegid()), 0);
  WriteFile(link, "new");
  EXPECT_EQ(ReadFile(name), "new");
  EXPECT_TRUE(SameFile(name, link));
  ASSERT_EQ(stat(name.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0640u);
  EXPECT_EQ(info.st_uid, owner);
  CopyFile(name, link);  // to itself: not emptied
  EXPECT_EQ(ReadFile(name), "new");
  EXPECT_THROW(WriteFile(folder + "none/x", "y"), EFileError);
  EXPECT_THROW(CopyFile(folder + "none", name), EFileError);
  EXPECT_THROW(CopyFile(folder, name), EFileError);  // which can be opened, but not read
  EXPECT_EQ(ReadFile(name), "new");
  EXPECT_EQ(Names(), (Strings{"a", "link"}));  // nothing half written stays behind
}

TEST_F(Files, WhatTheSystemsOwnUserMakesBelongsToTheOwnerOfTheFolder) {
  if (geteuid() != 0) GTEST_SKIP() << "only the system's own user makes files for others";
  constexpr uid_t owner = 65534;
  ASSERT_EQ(chown(folder.c_str(), owner, owner), 0);
  ForceDirectories(folder + "new/Data");
  WriteFile(folder + "new/Data/settings", "1");
  TFileStream(folder + "new/Data/lock", fmCreate);
  for (const char* name : {"new", "new/Data", "new/Data/settings", "new/Data/lock"}) {
    struct stat info {};
    ASSERT_EQ(stat((folder + name).c_str(), &info), 0);
    EXPECT_EQ(info.st_uid, owner) << name;
  }
}

// In the program's own folder, which may have come from anybody.
TEST_F(Files, NothingIsWrittenThroughLinksToElsewhere) {
  ForceDirectories(folder + "program");
  ForceDirectories(folder + "program/below");
  WriteFile(folder + "theirs", "old");
  WriteFile(folder + "program/below/mine", "old");
  const std::string out = folder + "program/out", in = folder + "program/in", nowhere = folder + "program/nowhere",
                    program = folder + "program/paddora", beside = folder + "program/beside";
  WriteFile(program, "old");
  ASSERT_EQ(symlink("paddora", beside.c_str()), 0);
  ASSERT_EQ(symlink((folder + "theirs").c_str(), out.c_str()), 0);
  ASSERT_EQ(symlink("below/mine", in.c_str()), 0);
  ASSERT_EQ(symlink((folder + "none").c_str(), nowhere.c_str()), 0);
  EXPECT_TRUE(LeadsOutside(out) && LeadsOutside(nowhere));
  EXPECT_FALSE(LeadsOutside(in) || LeadsOutside(folder + "theirs") || LeadsOutside(folder + "missing"));
  SetProgramFile(program);
  for (const std::string& file : {out, in, nowhere, beside}) WriteFile(file, "new");
  SetProgramFile("");
  EXPECT_EQ(ReadFile(program), "old");
  EXPECT_EQ(ReadFile(folder + "theirs") + ReadFile(out) + ReadFile(folder + "program/below/mine"), "oldnewnew");
  EXPECT_FALSE(FileExists(folder + "none"));
}

TEST_F(Files, TwinsDifferOnlyInTheirLetterCase) {
  for (const char* name : {"Users.DAT", "Users.IDX", "users.dat", "USERS.DAT", "Users", "B", "b2"})
    std::ofstream(folder + name) << name;
  std::vector<std::string> twins = FindTwins(folder);
  std::sort(twins.begin(), twins.end());
  EXPECT_EQ(twins, (Strings{"USERS.DAT", "Users.DAT", "users.dat"}));
}

// Other systems write accents apart from their letters.
TEST_F(Files, ANameIsFoundHoweverItIsWritten) {
  std::ofstream(folder + "Jose\u0301.png") << "1";
  std::ofstream(folder + "\xC9.png") << "2";  // of an older system
  EXPECT_EQ(ReadFile(folder + "JOS\u00C9.png"), "1");
  EXPECT_FALSE(FileExists(folder + "\xCB.png"));
}

TEST_F(Files, PuttingAsideKeepsWhatIsThere) {
  for (const char* damaged : {"a.damaged", "a.damaged2", "a.damaged3"}) {
    WriteFile(folder + "a", damaged);
    EXPECT_EQ(PutAside(folder + "a"), folder + damaged);
    EXPECT_EQ(ReadFile(folder + damaged), damaged);
  }
  EXPECT_EQ(Names().size(), 3u);
}

TEST_F(Files, RenamingNeverReplaces) {
  WriteFile(folder + "a", "1");
  WriteFile(folder + "b", "2");
  try {
    RenameFile(folder + "a", folder + "b");
    FAIL();
  } catch (const EFileError& error) {
    EXPECT_EQ(error.Code, EEXIST);
    EXPECT_EQ(error.Message(), folder + "b: File exists");
  }
  RenameFile(folder + "a", folder + "A");  // only the letter case
  EXPECT_EQ(Names(), (Strings{"A", "b"}));
  EXPECT_TRUE(DeleteFile(folder + "B"));
  EXPECT_FALSE(DeleteFile(folder + "B"));
  EXPECT_THROW(RenameFile(folder + "b", folder + "c"), EFileError);
}

TEST_F(Files, LocksHoldAgainstOtherOpenFiles) {
  TFileStream one(folder + "a", fmCreate), other(folder + "a", fmOpenReadWrite), reader(folder + "a", fmOpenRead);
  constexpr std::int64_t far = std::int64_t{1} << 40;
  EXPECT_TRUE(one.Lock(far, 10));
  EXPECT_FALSE(other.Lock(far + 9, 1));
  EXPECT_TRUE(other.Lock(far + 10, 1));
  EXPECT_FALSE(reader.Lock(far, 1, true));
  one.Unlock(far, 10);
  EXPECT_TRUE(reader.Lock(far, 1, true));
  EXPECT_TRUE(one.Lock(far, 1, true));
  one.WriteAll("12345");
  one.SetSize(2);
  one.Flush();
  EXPECT_EQ(reader.ReadRest(), "12");
  EXPECT_THROW(TFileStream(folder + "a", fmCreateNew), EFileError);
  EXPECT_THROW(TFileStream(folder, fmOpenRead), EFileError);
}

TEST_F(Files, StreamsRefuseWrongCounts) {
  TMemoryStream stream("abc");
  EXPECT_THROW(stream.ReadBytes(1 << 30), EReadError);
  EXPECT_THROW(stream.ReadBytes(-1), EReadError);
  EXPECT_THROW(stream.ReadValue<int>(), EReadError);
  TFileStream file(folder + "a", fmCreate);
  stream.SetPosition(1);
  file.CopyFrom(stream);
  EXPECT_EQ(ReadFile(folder + "a"), "bc");
}

TEST_F(Files, IniKeepsOrderAndIgnoresLetterCase) {
  const std::string name = folder + "Data/Paddora.INI";
  WriteFile(folder + "old", "");
  TMemIniFile file(name);
  EXPECT_TRUE(file.ReadBool("DudidSound", "Use", true));
  file.WriteBool("DudidSound", "Use", false);
  file.WriteString("TMainForm", "Zoe", "\xFFhorse.jpg");
  file.WriteInteger("TMainForm", "Anna", 5);
  file.WriteFloat("TMainForm", "Height", 1.5);
  file.WriteDate("TMainForm", "Born", EncodeDate(2004, 2, 29) + 0.5);
  file.WriteString("tmainform", "ZOE", "\xFFpony.jpg");
  EXPECT_FALSE(FileExists(name));
  file.UpdateFile();
  EXPECT_EQ(ReadFile(name),
            "[DudidSound]\r\nUse=0\r\n\r\n"
            "[TMainForm]\r\nZoe=\xFFpony.jpg\r\nAnna=5\r\nHeight=1.5\r\nBorn=2004-02-29 12:00:00\r\n\r\n");

  TMemIniFile again(name);
  EXPECT_FALSE(again.ReadBool("dudidsound", "use", true));
  EXPECT_EQ(again.ReadFloat("TMainForm", "Height", 0), 1.5);
  EXPECT_EQ(again.ReadDate("TMainForm", "Born", 0), EncodeDate(2004, 2, 29) + 0.5);
  EXPECT_EQ(again.ReadInteger("TMainForm", "Zoe", 7), 7);
  again.DeleteKey("TMainForm", "anna");
  again.EraseSection("DUDIDSOUND");
  EXPECT_EQ(again.ReadSections(), Strings{"TMainForm"});
  EXPECT_EQ(again.ReadSection("TMainForm"), (Strings{"Zoe", "Height", "Born"}));
  EXPECT_FALSE(again.SectionExists("DudidSound"));
}

TEST_F(Files, AnyNameIsAnIniKey) {
  const std::string names[] = {
      "Anna", "A=B", "[x]", ";note", "100%", "%41", " blank ", "a\r\nb=c", "", "\xC4nne", std::string(1, '\0')};
  TMemIniFile file("");
  for (const std::string& name : names) {
    file.WriteString("TJournalForm-" + name, name, name);
    file.WriteString("Users", name, "x" + name);
  }
  TMemIniFile copy("");
  copy.SetText(file.Text());
  EXPECT_EQ(copy.ReadSection("Users"), Strings(std::begin(names), std::end(names)));
  for (const std::string& name : names) {
    EXPECT_EQ(copy.ReadString("TJournalForm-" + name, name, "?"), name);
    EXPECT_EQ(copy.ReadString("Users", name, "?"), "x" + name);
  }
  EXPECT_EQ(copy.ReadSections().size(), std::size(names) + 1);

  // Files of earlier versions: remarks, blanks, and percent signs that mean themselves.
  copy.SetText("; remark\n[ 50% off ]\n Key = 1 \n100%Fun=%41\nKey=2\nnothing\n");
  EXPECT_EQ(copy.ReadInteger(" 50% off ", "Key", 0), 1);
  EXPECT_EQ(copy.ReadString(" 50% off ", "100%Fun", ""), "%41");
}

TEST_F(Files, AnUnreadableIniFileIsNotWipedOut) {
  const std::string name = folder + "x.ini";
  ForceDirectories(name + "/sub");
  EXPECT_THROW(TMemIniFile(name).UpdateFile(), EFileError);
  EXPECT_TRUE(DirectoryExists(name + "/sub"));
}

TEST_F(Files, RegistryKeepsTypedValuesByKey) {
  const std::string store = folder + "config/settings";
  SetRegistryFile(store);
  const std::string key = "\\Software\\Menus\\/home/anna/paddora";
  const std::string bytes("\0\xFF=\r\n", 5);
  {
    TRegistry registry;
    EXPECT_FALSE(registry.OpenKey(key, false));
    ASSERT_TRUE(registry.OpenKey(key, true));
    EXPECT_EQ(registry.CurrentPath(), key.substr(1));
    registry.WriteInteger("Main.Parts", -2);
    registry.WriteBinaryData("~avail.1", bytes);
    registry.WriteString("text", " a=b\r\n");
    registry.WriteMultiString("many", {"", "two"});
    registry.RenameValue("text", "Name");
  }
  SetRegistryFile(store);  // read again from the disk
  TRegistry registry;
  ASSERT_TRUE(registry.OpenKey("\\SOFTWARE", false));
  EXPECT_EQ(registry.GetKeyNames(), Strings{"Menus"});
  ASSERT_TRUE(registry.OpenKey("menus\\/HOME/anna/paddora\\", false));
  EXPECT_EQ(registry.GetValueNames(), (Strings{"Main.Parts", "~avail.1", "many", "Name"}));
  EXPECT_EQ(registry.ReadInteger("main.parts"), -2);
  EXPECT_EQ(registry.ReadBinaryData("~avail.1"), bytes);
  EXPECT_EQ(registry.GetDataSize("~avail.1"), 5);
  EXPECT_EQ(registry.ReadString("Name"), " a=b\r\n");
  EXPECT_EQ(registry.ReadMultiString("many"), (Strings{"", "two"}));
  EXPECT_EQ(registry.ReadInteger("Name"), std::nullopt);
  EXPECT_EQ(registry.ReadString("absent"), std::nullopt);
  EXPECT_TRUE(registry.DeleteKey("\\Software\\Menus"));
  EXPECT_FALSE(registry.KeyExists(key));
  EXPECT_FALSE(registry.DeleteKey("\\"));
}

TEST_F(Files, TwoProgramsShareTheRegistry) {
  const std::string store = folder + "settings";
  SetRegistryFile(store);
  TRegistry registry;
  registry.OpenKey("\\Software\\A", true);
  registry.WriteString("mine", "1");
  WriteFile(store, "[HKEY_CURRENT_USER\\Software\\B]\r\nother=s:2\r\n");  // the other one was faster
  registry.CloseKey();
  SetRegistryFile(store);
  EXPECT_TRUE(registry.OpenKey("\\Software\\A", false));
  EXPECT_EQ(registry.ReadString("mine"), "1");
  EXPECT_TRUE(registry.OpenKey("\\Software\\B", false));
  EXPECT_EQ(registry.ReadString("other"), "2");
}

TEST_F(Files, TheRegistryServesAsIniFile) {
  SetRegistryFile(folder + "settings");
  TRegIniFile file("Software\\Grids");
  file.WriteString("Form1Grid1", "ClassPoints", "5;;ClassPoints;;F");
  file.WriteBool("Form1Grid2", "x", true);
  EXPECT_EQ(file.ReadSections(), (Strings{"Form1Grid1", "Form1Grid2"}));
  EXPECT_TRUE(file.ReadBool("Form1Grid2", "X", false));
  file.EraseSection("form1grid1");
  EXPECT_FALSE(file.SectionExists("Form1Grid1"));
  EXPECT_EQ(file.ReadString("Form1Grid1", "ClassPoints", "gone"), "gone");
}

TEST(Resources, FoundByTypeAndName) {
  EXPECT_EQ(LoadResource("gif", "AboutPic").substr(0, 3), "GIF");
  EXPECT_EQ(LoadResource("PNG", "IMAGES@2X").substr(1, 3), "PNG");
  EXPECT_THROW(LoadResource("GIF", "None"), EResNotFound);
  EXPECT_EQ(LoadStr(65072), "Your Name is Required");
  EXPECT_EQ(LoadStr(10006).substr(0, 31), "You can jump right to a photo b");
  EXPECT_NE(LoadStr(65083).find("memory!\r\nClose"), std::string::npos);
  EXPECT_EQ(LoadStr(1), "");
}

TEST(Passwords, OnlyTheRightOneMatches) {
  const std::string hash = HashPassword("SECRET"), other = HashPassword("SECRET");
  EXPECT_NE(hash, other);
  EXPECT_EQ(hash.find("SECRET"), std::string::npos);
  EXPECT_LE(hash.size(), 128u);
  EXPECT_TRUE(PasswordMatches("SECRET", hash));
  EXPECT_TRUE(PasswordMatches("SECRET", other));
  EXPECT_FALSE(PasswordMatches("secret", hash));
  EXPECT_FALSE(PasswordMatches("", hash));
  for (const char* damaged : {"", "*0", "SECRET", "$y$"}) EXPECT_FALSE(PasswordMatches("SECRET", damaged)) << damaged;
  EXPECT_TRUE(PasswordMatches("", HashPassword("")));
}

TEST(Random, IdsAreNew) {
  const std::string id = NewGuid();
  EXPECT_EQ(id.size(), 38u);
  EXPECT_EQ(id[15], '4');
  EXPECT_NE(id, NewGuid());
  for (int i = 0; i < 100; ++i) EXPECT_LT(Random(3), 3u);
}

}  // namespace
