// What a repair keeps, whatever was damaged.
#include <algorithm>
#include <filesystem>
#include <functional>

#include "app/book/book_testing.h"
#include "platform/core/files.h"

namespace {

struct TRepairTest : TBookTest {
  // The files of the closed book change; then it is opened, and repaired if it says so.
  void After(const std::function<void(const std::string& files)>& damage) {
    book.reset();
    Sessions().CloseAll();
    damage(folder.Native);
    book.reset(new TTestBook);
    try {
      book->OpenBook(folder.Native);
    } catch (const std::exception& error) {
      ASSERT_TRUE(TBook::NeedsRepair(error)) << error.what();
      book->RepairAllTables();
      book->OpenBook(folder.Native);
    }
  }
  static void Overwrite(const std::string& file, std::size_t at, const std::string& bytes) {
    WriteFile(file, ReadFile(file).replace(at, bytes.size(), bytes));
  }
};

constexpr std::size_t Sector = 512;

TEST_F(TRepairTest, NoFaultOfIndexesAndTextsCostsRows) {
  for (int day = 1; day <= 9; ++day)
    book->Insert(*book->JournalTable, {{"UserNum", 1}, {"Date", Day(5, day)}, {"Memo", std::string(900, 'a')}});
  book.reset();
  Sessions().CloseAll();
  std::map<std::string, std::string> whole;
  for (const TFolderEntry& entry : ListFolder(folder.Native)) whole[entry.Name] = ReadFile(folder.Native + entry.Name);

  struct TDamage {
    const char* Name;
    std::function<void(const std::string& journal)> Do;
    int Rows = 9;
    std::string Text = std::string(900, 'a');
  };
  const std::string zeros(Sector, '\0');
  const TDamage damages[] = {
      {"no headers",
       [&](auto& journal) { Overwrite(journal + ".DAT", 0, zeros), Overwrite(journal + ".IDX", 0, zeros); }},
      {"no index header, and half a row",
       [&](auto& journal) {
         std::filesystem::resize_file(journal + ".DAT", static_cast<std::uintmax_t>(FileSize(journal + ".DAT")) - 5);
         Overwrite(journal + ".IDX", 0, zeros);
       },
       8},
      {"no texts, and half a row",
       [](auto& journal) {
         std::filesystem::resize_file(journal + ".DAT", static_cast<std::uintmax_t>(FileSize(journal + ".DAT")) - 5);
         WriteFile(journal + ".BLB", "");
       },
       8, ""},
      {"an older version, and no indexes",
       [](auto& journal) { Overwrite(journal + ".DAT", 8, "\4"), DeleteFile(journal + ".IDX"); }},
      {"another size of blocks", [&](auto& journal) {
         Overwrite(journal + ".DAT", 4, {'\0', '\4'});
       }}};
  for (const TDamage& damage : damages) {
    SCOPED_TRACE(damage.Name);
    After([&](const std::string& files) {
      for (const auto& file : std::filesystem::directory_iterator(files)) std::filesystem::remove_all(file);
      for (const auto& [name, bytes] : whole) WriteFile(files + name, bytes);
      damage.Do(files + "Journal");
    });
    EXPECT_EQ(Rows("Journal"), damage.Rows);
    EXPECT_EQ(book->JournalTableMemo->AsString(), damage.Text);
  }
}

// A recovery tool has filled the file up to a whole sector.
TEST_F(TRepairTest, ASingleRowKeepsItsPlace) {
  constexpr std::size_t start = 127 + 4 * 768;
  book->Insert(*book->PhotoTable, {{"UserNum", 1}, {"Photo", "star.jpg"}});
  for (const bool is_second : {false, true}) {
    SCOPED_TRACE(is_second);
    if (is_second) book->Insert(*book->PhotoTable, {{"UserNum", 1}, {"Photo", "fox.jpg"}});
    After([&](const std::string& files) {
      std::string bytes = ReadFile(files + "Photos.DAT");
      const std::size_t lost = is_second ? start + (bytes.size() - start) / 2 : 127;
      bytes.replace(0, lost, lost, '\0').resize((bytes.size() / Sector + 1) * Sector);
      WriteFile(files + "Photos.DAT", bytes);
    });
    EXPECT_EQ(book->PhotoTablePhoto->AsString(), is_second ? "fox.jpg" : "star.jpg");
  }
}

// What is left looks like a table with fewer fields, which no window could show.
TEST_F(TRepairTest, AFileCutOffAmongItsDescriptorsIsMadeAnew) {
  After([](const std::string& files) { std::filesystem::resize_file(files + "Photos.DAT", 127 + 3 * 768); });
  EXPECT_EQ(Rows("Photos"), 0);
}

// Nobody has to look through several of them.
TEST_F(TRepairTest, KeepsOneCopyOfWhatWasThere) {
  std::string damaged;
  After([&](const std::string& files) {
    Overwrite(files + "Horses.DAT", 0, std::string(Sector, '\0'));
    damaged = ReadFile(files + "Horses.DAT");
  });
  EXPECT_EQ(ReadFile(folder.Native + "Horses~1.DBK"), damaged);
  EXPECT_FALSE(FileExists(folder.Native + "Horses~2.DBK"));
}

}  // namespace
