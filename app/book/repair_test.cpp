// What a repair keeps, whatever was damaged.
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <optional>

#include "app/book/book_testing.h"
#include "app/book/yearly_sum.h"
#include "db/storage/index_page.h"
#include "db/storage/physical_file.h"
#include "platform/core/files.h"

namespace {

struct TRepairTest : TBookTest {
  // The files of the closed book change; then it is opened, and repaired if it says so.
  void After(const std::function<void(const std::string& files)>& damage) {
    losses.clear();
    book.reset();
    Sessions().CloseAll();
    damage(folder.Native);
    book.reset(new TTestBook);
    try {
      book->OpenBook(folder.Native);
    } catch (const std::exception& error) {
      ASSERT_TRUE(TBook::NeedsRepair(error)) << error.what();
      book->RepairAllTables();
      losses = book->RepairLosses();
      book->OpenBook(folder.Native);
    }
  }
  static void Overwrite(const std::string& file, std::size_t at, const std::string& bytes) {
    WriteFile(file, ReadFile(file).replace(at, bytes.size(), bytes));
  }

  std::string losses;  // told after the repair
};

constexpr std::size_t Sector = 512;

std::size_t FirstRow(const std::string& data_file) {
  TDataHeader header;
  header.ReadFrom(reinterpret_cast<const std::uint8_t*>(data_file.data()));
  return DataHeaderSize + header.FieldCount * FieldDescSize;
}

TEST_F(TRepairTest, NoFaultOfIndexesAndTextsCostsRows) {
  for (int day = 1; day <= 9; ++day)
    book->Insert(*book->JournalTable, {{"UserNum", 1}, {"Date", Day(5, day)}, {"Memo", std::string(900, 'a')}});
  book.reset();
  Sessions().CloseAll();
  const TKeptFiles whole(folder.Native);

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
      whole.Restore();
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

// The year's costs show them under number 1, whatever else is lost of the list.
TEST_F(TRepairTest, ClassFeesKeepTheirName) {
  Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"ClassFee", 12.5}}});
  constexpr std::size_t first_sector = 3072, first_row = 127 + 4 * 768, row = 40;
  for (const auto& [at, count] : {std::pair(first_sector, Sector), std::pair(first_row, row)}) {
    After([&](const std::string& files) { Overwrite(files + "CostCategories.DAT", at, std::string(count, '\0')); });
    const TYearlyRows costs(*book, ShowCostsSum);
    EXPECT_EQ(book->ShowCostsQuery->FieldByName("CategoryName").AsString(), "Class Fees") << at;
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

// --- What a repair could not bring back ------------------------------------------------------------------------------

class TLossTest : public TRepairTest {
 protected:
  TLossTest() {
    Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", 2}}, {{"ClassNum", 3}, {"DudidNum", 2}}},
          {{{"CostNum", 3}, {"Cost", 5}}});
    AddPage("diary of Anna");
    GoTo("Bob");
    Write(Day(6, 1), 2, {{{"ClassNum", 2}, {"DudidNum", 2}}});
    AddPage("diary of Bob");
  }
  void AddPage(const std::string& text, int day = 8) {
    book->Insert(*book->JournalTable,
                 {{"UserNum", book->UserTableUserNum->Value()}, {"Date", Day(5, day)}, {"Memo", text}});
  }

  // The book as it is now, and the folder with nothing but that again. Both while the book is closed.
  void KeepBackup() {
    book.reset();
    Sessions().CloseAll();
    backup_.emplace(folder.Native);
  }
  void RestoreBackup() { backup_->Restore(); }

 private:
  std::optional<TKeptFiles> backup_;
};

// Where a copy was cut off, short texts with much room behind them look like blocks of another size.
TEST_F(TLossTest, ACutOffFileOfTextsCostsNoRow) {
  for (int day = 1; day <= 200; ++day)
    book->Insert(*book->JournalTable,
                 {{"UserNum", 1}, {"Date", TVariant::OfDate(EncodeDate(2005, 1, 1) + day)}, {"Memo", "Sunny"}});
  const int rows = Rows("Journal");
  for (const std::size_t part : {2, 4}) {
    After([&](const std::string& files) {
      const std::size_t blocks = static_cast<std::size_t>(FileSize(files + "Journal.BLB")) / 512 - 1;
      std::filesystem::resize_file(files + "Journal.BLB", 512 + blocks / part * 512);
    });
    EXPECT_EQ(Rows("Journal"), rows) << losses;
    EXPECT_TRUE(book->JournalTable->Locate("Memo", {"Sunny"}));
  }
}

// Nor does a sound table whose texts stand in larger blocks than a new one's.
TEST_F(TLossTest, ARepairKeepsTheSizeOfBlocks) {
  book->CloseAllTables();
  TTableProperties properties = book->JournalTable->Properties();
  properties.BlobBlockSize = 1024;
  book->JournalTable->AlterTable(properties, -1, true);
  book->RepairAllTables();
  EXPECT_EQ(book->RepairLosses(), "");
  EXPECT_EQ(Rows("Journal"), 2);
  GoTo("Bob");
  EXPECT_TRUE(book->JournalTable->Locate("Memo", {"diary of Bob"}));
}

// Without its header a table may be of any version. What a rider has typed since is not computed again.
TEST_F(TLossTest, ALostHeaderChangesNoPlaces) {
  GoTo("Anna");
  Write(Day(7, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"Place", 2}, {"PointSystemNum", 2}, {"JudgePlace1", 5}}});
  After([](const std::string& files) { Overwrite(files + "Results.DAT", 0, std::string(Sector, '\0')); });
  book->ResultsTable->CancelRange();
  EXPECT_TRUE(book->ResultsTable->Locate("Place", {2}));
  EXPECT_EQ(book->ResultsTableJudgePlace(1)->AsInteger(), 5);
  EXPECT_TRUE(book->ResultsTableClassPoints->IsNull());
}

// The disk gives back something else for the first horse, which would have the second one's number.
TEST_F(TLossTest, RubbishTakesNobodysNumber) {
  After([](const std::string& files) {
    const std::string bytes = ReadFile(files + "Horses.DAT");
    Overwrite(files + "Horses.DAT", FirstRow(bytes), {'\0', 'x', 'x', 'x', 'x', '\2', '\0', '\0', '\0'});
  });
  book->RepairAllTables();
  GoTo("Bob");
  EXPECT_EQ(book->ResultsTableDudidName->AsString(), "Fox");
}

// Only the rider is left of the last page.
TEST_F(TLossTest, WhatIsLeftOfARowIsNoEmptyPage) {
  for (const char* photo : {"star.jpg", "fox.jpg"}) book->Insert(*book->PhotoTable, {{"UserNum", 1}, {"Photo", photo}});
  for (const std::string table : {"Journal", "Photos"}) {
    After([&](const std::string& files) {
      const std::string file = files + table + ".DAT", bytes = ReadFile(file);
      const std::size_t behind_rider = 9 + 5, rest = (bytes.size() - FirstRow(bytes)) / 2 - behind_rider;
      Overwrite(file, bytes.size() - rest, std::string(rest, '\0'));
    });
    book->RepairAllTables();  // nothing else is wrong with the photos
    losses += book->RepairLosses();
    EXPECT_EQ(Rows(table.c_str()), 1);
    EXPECT_TRUE(losses.starts_with("Something in \"" + table + "\" could not be read")) << losses;
  }
}

// The engine knows only how many bytes a field takes, the book what it is.
TEST_F(TLossTest, AWrongFieldTypeShutsNobodyOut) {
  constexpr std::size_t Header = 127, Field = 768, Type = 84;
  for (const auto& [table, field, type] : {std::tuple{"Journal", 0, '\0'},
                                           {"Journal", 1, '\x7F'},
                                           {"Journal", 2, '\x07'},
                                           {"Horses", 1, '\x02'},
                                           {"Users", 1, '\x05'}}) {
    SCOPED_TRACE(std::string(table) + " " + std::to_string(field));
    After([&, table = table, field = field, type = type](const std::string& files) {
      std::string bytes = ReadFile(files + table + ".DAT");
      bytes[Header + static_cast<std::size_t>(field) * Field + Type] = type;
      WriteFile(files + table + ".DAT", bytes);
    });
    GoTo("Anna");
    EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Anna");
    EXPECT_EQ(losses, "");
    EXPECT_EQ(Counters(), References());
  }
}

// The table then forgets numbers that its index still has.
TEST_F(TLossTest, ARepairIsAskedForOnce) {
  AddPage("deleted", 20);
  book->JournalTable->Delete();
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Journal.DAT");
    std::fill_n(bytes.begin(), 127, '\0');
    WriteFile(files + "Journal.DAT", bytes);
  });
  book.reset();
  Sessions().CloseAll();
  book.reset(new TTestBook);
  EXPECT_NO_THROW(book->OpenBook(folder.Native));
  EXPECT_EQ(Rows("Journal"), 2);
}

// A damaged byte may let a list go on from any number.
TEST_F(TLossTest, NumbersThatAListHasGivenStay) {
  After([](const std::string& files) {
    constexpr std::size_t HighestByte = 20;  // of the last number
    std::string bytes = ReadFile(files + "Horses.DAT");
    bytes[HighestByte] = 0x5C;
    WriteFile(files + "Horses.DAT", bytes);
  });
  const int horse = book->Add(*book->HorsesTable, "New");
  EXPECT_GT(horse, 1'000'000'000);
  GoTo("Anna");
  Write(Day(7, 1), 1, {{{"ClassNum", 1}, {"DudidNum", horse}}});
  const std::string references = References();
  book->RepairAllTables();
  EXPECT_EQ(References(), references);
}

// A piece of another file may look like the beginning of an old table without fields.
TEST_F(TLossTest, ADamagedBeginningIsNoOldTable) {
  constexpr std::size_t Version = 8, FieldCount = 23;
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Journal.DAT");
    bytes[Version] = 2;
    bytes[FieldCount] = bytes[FieldCount + 1] = 0;
    WriteFile(files + "Journal.DAT", bytes);
  });
  EXPECT_EQ(losses, "");
  EXPECT_EQ(Rows("Journal"), 2);
}

// A disk gives back a sector of something else.
TEST_F(TLossTest, WhatStandsInPlaceOfRowsIsToldAndHarmsNoWindow) {
  for (int day = 1; day <= 28; ++day) Write(Day(2, day), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"ClassFee", -5}}});
  const auto fees = [&] {
    const TOwned<TEngineTable> results(new TEngineTable(nullptr));
    results->SetDatabaseName(book->ResultsTable->DatabaseName());
    results->SetTableName("Results");
    double sum = 0;
    for (results->Open(); !results->Eof(); results->Next()) sum += results->FieldByName("ClassFee").AsFloat();
    return sum;
  };
  EXPECT_EQ(fees(), -140);
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Results.DAT");
    for (std::size_t at = bytes.size() - 1024; at < bytes.size() - 512; ++at)
      bytes[at] = static_cast<char>(0x5C + at % 7);
    WriteFile(files + "Results.DAT", bytes);
  });
  book->RepairAllTables();
  losses += book->RepairLosses();
  EXPECT_NE(losses.find("Results"), std::string::npos) << losses;
  EXPECT_GT(fees(), -141);
  EXPECT_LT(fees(), -100);
}

// One class of the second visit and all of the third are rubbish.
TEST_F(TLossTest, ADamagedVisitShowsNoOthersClassesAndLeavesTheWayToARepair) {
  GoTo("Anna");
  const TTestBook::TValues result = {{"ClassNum", 1}, {"DudidNum", 1}};
  for (const int day : {1, 2, 3, 4}) Write(Day(2, day), 1, TRowList(day == 2 ? 2 : 1, result));
  After([](const std::string& files) {
    const std::string bytes = ReadFile(files + "Results.DAT");
    TDataHeader header;
    header.ReadFrom(reinterpret_cast<const std::uint8_t*>(bytes.data()));
    const std::size_t row = header.RecordSize;
    Overwrite(files + "Results.DAT", bytes.size() - 3 * row, std::string(2 * row, 'x'));
  });
  GoTo("Anna");
  book->UserShowTable->FindKey({1, Day(2, 2)});
  EXPECT_FALSE(book->ResultsTable->IsEmpty());
  EXPECT_THROW(book->ChangeVisit(), EDatabaseError);
  EXPECT_FALSE(book->EditingVisit());
  EXPECT_THROW(book->UserShowTable->FindKey({1, Day(2, 3)}), EDatabaseError);
  EXPECT_TRUE(book->ResultsTable->IsEmpty());
}

// No window could add it up. Any other number can be seen and put right.
TEST_F(TLossTest, AnAmountThatNobodyCanHaveTypedGoesWithAWord) {
  Write(Day(2, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"NumRiders", -3}, {"PrizeMoney", 2e12}}});
  book->RepairAllTables();
  EXPECT_EQ(book->RepairLosses(), "Something in \"Results\" could not be read any more and is lost.\r\n");
  EXPECT_TRUE(book->ResultsTablePrizeMoney->IsNull());
  EXPECT_EQ(book->ResultsTableNumRiders->AsInteger(), -3);
}

TEST_F(TLossTest, ARepairLeavesNoReferenceToNothing) {
  Write(Day(2, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", -7}}});
  book->RepairAllTables();
  EXPECT_EQ(Orphans(), "");
}

// The riders' names have got a highest value, above which nobody is stored.
TEST_F(TLossTest, ADamagedLimitKeepsNobodyOut) {
  After([](const std::string& files) {
    WriteFile(files + "Users.DAT", ReadFile(files + "Users.DAT").replace(127 + 144, 64, 64, '\x01'));
  });
  book->RepairAllTables();
  book->AddUser("Carl");
  EXPECT_EQ(Rows("Users"), 3);
}

// A later version of the program may have added a field. Who goes back to this one keeps all rows.
TEST_F(TLossTest, ARepairKeepsWhatALaterVersionHasAdded) {
  TmeEngineTable& horses = *book->HorsesTable;
  const int rows = Rows("Horses");
  horses.Close();
  TRestructureFieldDefs& defs = horses.RestructureFieldDefs();
  defs.Update();
  TRestructureFieldDef def;
  def.Name = "Colour";
  def.FieldType = ftString;
  def.Size = 20;
  def.FieldNo = defs.NewFieldNo();
  defs.Add(def);
  horses.RestructureIndexDefs().Update();
  TTableProperties properties = horses.Properties();
  ++properties.UserMinorVersion;
  horses.AlterTable(properties, -1, true);
  book->RepairAllTables();
  EXPECT_EQ(book->RepairLosses(), "");
  EXPECT_EQ(Rows("Horses"), rows);
  EXPECT_GE(horses.FieldDefs().IndexOf("Colour"), 0);
}

// What the indexes are called, and what they are of, stands in their own file only.
TEST_F(TLossTest, DamagedIndexesGetTheirDefinitionsBack) {
  constexpr std::size_t Definitions = 14, Definition = 120, Fields = 54;
  const std::pair<std::size_t, std::size_t> damages[] = {
      {Definitions + Definition + 3, 1}, {Definitions + Definition + Fields, 1}, {100, 500}, {0, 4096}};
  KeepBackup();
  for (const char* name : {"Horses", "Shows", "Results", "Journal", "CostCategories"}) {
    for (const auto& [at, count] : damages) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(at));
      After([&, at = at, count = count](const std::string& files) {
        RestoreBackup();
        WriteFile(files + name + ".IDX", ReadFile(files + name + ".IDX").replace(at, count, count, '\x01'));
      });
      EXPECT_TRUE(book->RepairAllTables());
      EXPECT_EQ(Orphans(), "");
      EXPECT_EQ(Counters(), References());
      GoTo("Bob");
      EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Bob");
      EXPECT_EQ(book->ResultsTableDudidName->AsString(), "Fox");
      EXPECT_EQ(book->ShowTableShow->AsString(), "Autumn Cup");
    }
  }
}

// A sector of zeros, and bits that have turned over.
TEST_F(TLossTest, DamagedRowsShutNobodyOut) {
  KeepBackup();
  After([&](const std::string& files) {
    std::string bytes = ReadFile(files + "Users.DAT");
    const std::size_t row = FirstRow(bytes), size = (bytes.size() - row) / 2;
    WriteFile(files + "Users.DAT", bytes.replace(row, size, size, '\0'));
  });
  EXPECT_EQ(book->Listed, (std::vector<std::string>{"Bob", "Rider 1"}));
  EXPECT_NE(losses, "");

  // Behind 9 bytes come the rider and the day, each with its null byte.
  for (const std::string name : {"Journal", "UserShows", "Results", "UserCosts"}) {
    for (const std::size_t at : {9u, 13u, 14u, 18u}) {
      SCOPED_TRACE(name + " " + std::to_string(at));
      After([&](const std::string& files) {
        RestoreBackup();
        std::string bytes = ReadFile(files + name + ".DAT");
        bytes[FirstRow(bytes) + at] ^= at == 9 || at == 14 ? '\x01' : '\x80';
        WriteFile(files + name + ".DAT", bytes);
      });
      EXPECT_TRUE(book->RepairAllTables());
      EXPECT_EQ(Orphans(), "");
      EXPECT_EQ(Counters(), References());
      EXPECT_EQ(Rows("Journal") * 100 + Rows("Results") * 10 + Rows("UserCosts"), 231);
    }
  }
}

// A window shows only what has a rider and a day.
TEST_F(TLossTest, WhatHasLostItsRiderOrItsDayIsFoundAgain) {
  constexpr std::size_t NoRider = 9, NoDay = 14, FarAway = 18;  // null bytes, and the highest one of the day
  KeepBackup();
  for (const std::size_t at : {NoRider, NoDay, FarAway}) {
    SCOPED_TRACE(at);
    After([&](const std::string& files) {
      RestoreBackup();
      std::string bytes = ReadFile(files + "Journal.DAT");
      bytes[FirstRow(bytes) + at] ^= at == FarAway ? '\x80' : '\x01';
      WriteFile(files + "Journal.DAT", bytes);
    });
    book->RepairAllTables();
    GoTo(at == NoRider ? "Unknown Rider" : "Anna");
    EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Anna");
    EXPECT_EQ(book->JournalTableDate->AsString(), at == NoRider ? "5/8/2004" : "1/1/1900");
  }
}

// By those of the visits, a rider would have one result a day.
TEST_F(TLossTest, AnotherTablesIndexesTakeNoRowsAlong) {
  After([](const std::string& files) { WriteFile(files + "Results.IDX", ReadFile(files + "UserShows.IDX")); });
  EXPECT_EQ(Rows("Results"), 3);
  EXPECT_EQ(losses, "");
}

// Rows have lost their riders, and so has the book.
TEST_F(TLossTest, ASecondRepairChangesNothing) {
  GoTo("Anna");
  Write(Day(5, 20), 1,
        {{{"ClassNum", 1}, {"DudidNum", 1}},
         {{"ClassNum", 2}, {"DudidNum", 1}},
         {{"ClassNum", 3}, {"DudidNum", 1}},
         {{"ClassNum", 1}, {"DudidNum", 2}},
         {{"ClassNum", 2}, {"DudidNum", 2}},
         {{"ClassNum", 3}, {"DudidNum", 2}}});
  After([](const std::string& files) {
    for (const char* name : {"Journal", "UserShows"}) {
      std::string bytes = ReadFile(files + name + std::string(".DAT"));
      bytes[FirstRow(bytes) + 9] ^= '\x01';
      WriteFile(files + name + std::string(".DAT"), bytes);
    }
    WriteFile(files + "Users.DAT", "rubbish");
  });
  book->AddUser("New");
  for (int i = 0; i < 2; ++i) {
    const std::string before = Counters() + std::to_string(Rows("Users"));
    book->RepairAllTables();
    EXPECT_EQ(before, Counters() + std::to_string(Rows("Users")));
    EXPECT_EQ(book->RepairLosses(), "");
  }
}

// The number of a show stands in a visit and in its classes. One of the two is still right.
TEST_F(TLossTest, ADamagedNumberOfAShowComesBack) {
  KeepBackup();
  for (const auto& [name, at] : {std::pair{"UserShows", 20u}, {"Results", 25u}, {"UserCosts", 25u}}) {
    SCOPED_TRACE(name);
    After([&, name = name, at = at](const std::string& files) {
      RestoreBackup();
      std::string bytes = ReadFile(files + name + ".DAT");
      bytes[FirstRow(bytes) + at] ^= '\x40';
      WriteFile(files + name + ".DAT", bytes);
    });
    EXPECT_NE(Orphans(), "");
    book->RepairAllTables();
    EXPECT_EQ(Orphans(), "");
    EXPECT_EQ(Rows("Shows"), 2);
  }
}

// The first rider's only photo lies between those of others, where no start looks but to show it.
TEST_F(TLossTest, ADamagedPhotoAsksForARepairAtTheStart) {
  for (const char* name : {"Aaron", "Zoe"}) book->AddUser(name);
  for (const int user : {1, 3, 4}) book->Insert(*book->PhotoTable, {{"UserNum", user}, {"Photo", "star.jpg"}});
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Photos.DAT");
    const std::size_t row = FirstRow(bytes), size = (bytes.size() - row) / 3;
    WriteFile(files + "Photos.DAT", bytes.replace(row + size, size, size, '\0'));
  });
  EXPECT_NE(losses, "");
  EXPECT_EQ(book->Listed, (std::vector<std::string>{"Aaron", "Anna", "Bob", "Zoe"})) << "nobody twice";
}

// Whatever becomes of a list, nobody else's results, visits or diary get its next name.
TEST_F(TLossTest, WhatIsStillInUseKeepsItsNumber) {
  const std::function<void(const std::string&)> damages[] = {
      [](const std::string& file) { WriteFile(file + ".DAT", std::string(3000, 'x')); },
      [](const std::string& file) { WriteFile(file + ".DAT", ""); },
      [](const std::string& file) { DeleteFile(file + ".DAT"); },
      [](const std::string& file) { WriteFile(file + ".DAT", std::string(200, '\0')), DeleteFile(file + ".IDX"); },
      [](const std::string& file) {
        for (const char* extension : {".DAT", ".IDX", ".BLB"}) DeleteFile(file + extension);
      }};
  KeepBackup();
  for (const char* name :
       {"Horses", "Classes", "Judges", "Shows", "PointSystems", "CostCategories", "Users", "UserShows"}) {
    for (const auto& damage : damages) {
      SCOPED_TRACE(name);
      After([&](const std::string& files) {
        RestoreBackup();
        damage(files + name);
      });
      EXPECT_EQ(Orphans(), "");
      EXPECT_EQ(Counters(), References());
      EXPECT_EQ(Rows("UserShows") * 10 + Rows("Users"), 22);
      EXPECT_EQ(book->PointSystemsTable->RecordCount(), 3);
    }
  }
}

// A folder that is kept in step with another computer brings back an older copy of a table, or of one of its files.
TEST_F(TLossTest, AnOlderCopyOfAFileHidesNothing) {
  book.reset();
  Sessions().CloseAll();
  const TKeptFiles old(folder.Native);
  Open();
  book->AddUser("Carl");
  for (TmeEngineTable* list : {book->HorsesTable, book->ClassTable, book->JudgesTable, book->ShowTable})
    book->Add(*list, "Newest");
  GoTo("Carl");
  AddPage("diary of Carl");
  Write(Day(7, 1), 3, {{{"ClassNum", 4}, {"DudidNum", 3}, {"JudgeNum1", 4}}});
  book.reset();
  Sessions().CloseAll();
  const TKeptFiles now(folder.Native);

  for (const char* name : {"Users", "Horses", "Classes", "Judges", "Shows", "UserShows", "Results", "Journal"}) {
    for (const bool whole : {false, true}) {
      if (whole && (name == std::string("Results") || name == std::string("Journal"))) continue;  // nothing tells
      SCOPED_TRACE(std::string(name) + (whole ? "" : ".IDX"));
      After([&](const std::string& files) {
        now.Restore();
        for (const char* extension : {".DAT", ".IDX"})
          if (whole || extension == std::string(".IDX"))
            WriteFile(files + name + extension, old[std::string(name) + extension]);
      });
      if (whole) book->RepairAllTables();
      EXPECT_EQ(Orphans(), "");
      EXPECT_EQ(Counters(), References());
      EXPECT_EQ(Rows("Users") * 100 + Rows("Results") * 10 + Rows("Journal"), 343);
    }
  }
}

// The highest bit of the first horse's counter, which is the last thing in its row, has turned over.
TEST_F(TLossTest, AnyCounterIsCountedAnew) {
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Horses.DAT");
    const std::size_t first = FirstRow(bytes), size = (bytes.size() - first) / 2;
    bytes[first + size - 1] ^= '\x80';
    WriteFile(files + "Horses.DAT", bytes);
  });
  book->RepairAllTables();
  EXPECT_EQ(Counters(), References());
}

TEST_F(TLossTest, ADamagedPageShowsNobodyAnotherOnesBook) {
  for (const auto& [user, photo] : {std::pair(1, "anna.jpg"), {2, "bob.jpg"}})
    for (int i = 0; i < 60; ++i) book->Insert(*book->PhotoTable, {{"UserNum", user}, {"Photo", photo}});
  After([&](const std::string& files) {
    std::string bytes = ReadFile(files + "Photos.DAT");
    std::fill_n(bytes.begin() + static_cast<std::ptrdiff_t>(bytes.find("bob.jpg") / 4096 * 4096), 4096, '\0');
    WriteFile(files + "Photos.DAT", bytes);
  });
  book->RepairAllTables();
  for (const char* user : {"Bob", "Anna"}) {
    GoTo(user);
    for (TmeEngineTable* table : {book->JournalTable, book->PhotoTable, book->UserShowTable, book->ResultsTable})
      EXPECT_TRUE(table->IsEmpty() || table->FieldByName("UserNum").Value() == book->UserTableUserNum->Value())
          << user << ": " << table->TableName();
  }
}

// The stick was pulled out too early.
TEST_F(TLossTest, ACopyThatBrokeOffSaysWhatIsMissing) {
  After([](const std::string& files) {
    for (const TFolderEntry& entry : ListFolder(files))
      if (!entry.Folder && entry.Name > "Judges") DeleteFile(files + entry.Name);
  });
  for (const char* part : {"PointSystems", "Results", "UserShows", "Users"})
    EXPECT_NE(book->RepairLosses().find(part), std::string::npos) << part;
  EXPECT_EQ(book->RepairLosses().find("Journal"), std::string::npos);
  After([](const std::string&) {});
  EXPECT_EQ(book->RepairLosses(), "");

  After([](const std::string& files) {  // in the middle of a file, which leads to a repair
    for (const TFolderEntry& entry : ListFolder(files))
      if (!entry.Folder && entry.Name > "Shows.DAT") DeleteFile(files + entry.Name);
    WriteFile(files + "Shows.DAT", ReadFile(files + "Shows.DAT").substr(0, 300));
  });
  for (const char* part : {"UserShows", "Users"}) EXPECT_NE(losses.find(part), std::string::npos) << losses;
}

TEST_F(TLossTest, LostNamesAreNumbersThatCanBeChanged) {
  book->Insert(*book->PhotoTable, {{"UserNum", 4}, {"Photo", "star.jpg"}});  // of somebody who has nothing else
  After([](const std::string& files) {
    WriteFile(files + "Unsaved-5-JournalForm-1", "a page of somebody who had no other");
    WriteFile(files + "Users.DAT", "rubbish");
    WriteFile(files + "Horses.DAT", "rubbish");
  });
  EXPECT_EQ(book->Listed, (std::vector<std::string>{"Rider 1", "Rider 2", "Rider 4", "Rider 5"}));
  EXPECT_EQ(losses,
            "Nothing in \"Users, Horses\" could be read any more, so it begins anew.\r\n"
            "Some names were lost. Others stand in their place, such as \"Horse 1\", \"Rider 1\" or \"Unknown Rider\". "
            "Please give them their names again.\r\nThe files from before are kept in\r\n" +
                folder.Native + "\r\nHorses.DAT.damaged, Horses.IDX.damaged");
  GoTo("Rider 1");
  EXPECT_FALSE(book->HasPassword() || book->UserTableWantPassword->AsBoolean());
  EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Anna");
  EXPECT_EQ(book->ResultsTableDudidName->AsString(), "Horse 1");
  book->AddUser("Carl");
  EXPECT_EQ(book->UserTableUserNum->AsInteger(), 6);
  EXPECT_EQ(book->JournalTable->RecordCount(), 0);
  EXPECT_EQ(book->Add(*book->HorsesTable, "Newcomer"), 3);
}

// The tables are sound, but no file of theirs can be opened.
TEST_F(TLossTest, ARepairThatGetsNoMoreFilesTakesNothingForLost) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "the sanitizers need files themselves";
#endif
  rlimit before{};
  getrlimit(RLIMIT_NOFILE, &before);
  for (rlim_t room = 1; room <= 8; ++room) {
    book->CloseAllTables();
    const int first = open("/dev/null", O_RDONLY);
    close(first);
    const rlimit few = {static_cast<rlim_t>(first) + room, before.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    const std::string error = ErrorOf([&] { book->RepairAllTables(); });
    setrlimit(RLIMIT_NOFILE, &before);
    EXPECT_NE(error, "no error") << room;
    EXPECT_EQ(book->RepairLosses(), "") << room;
    Open();
    EXPECT_EQ(Rows("Journal"), 2) << room;
  }
}

// Whenever the program is killed in a repair, the next start does what is left of it.
TEST_F(TLossTest, ARepairThatIsCutOffLosesNoNumber) {
  KeepBackup();
  int kills = 0;
  for (int stop = 1;; stop += 3 + stop / 3, ++kills) {
    book.reset();
    Sessions().CloseAll();
    RestoreBackup();
    for (const char* name : {"Horses.DAT", "Users.DAT"}) WriteFile(folder.Native + name, std::string(3000, 'x'));
    const int child = fork();
    if (child == 0) {
      TTestBook& other = *new TTestBook;
      ErrorOf([&] { other.OpenBook(folder.Native); });
      int writes = 0;
      SetWriteHook([&](int count) {
        if (++writes == stop) raise(SIGKILL);
        return count;
      });
      other.RepairAllTables();
      _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    After([](const std::string&) {});
    ASSERT_EQ(Orphans(), "") << stop;
    ASSERT_EQ(Counters(), References()) << stop;
    ASSERT_EQ(Rows("Users"), 2) << stop;
    if (WIFEXITED(status)) break;
  }
  EXPECT_GT(kills, 5);
}

TEST_F(TLossTest, CutTextsAreToldWithTheirCopies) {
  const std::string page(4000, 'a');
  for (int day = 9; day < 12; ++day) AddPage(page, day);
  std::string first;
  After([&](const std::string& files) {
    const std::string texts = ReadFile(files + "Journal.BLB");
    first = texts.substr(0, texts.size() / 2);
    WriteFile(files + "Journal.BLB", first);
  });
  const std::string cut = "Something in \"Journal\" could not be read any more and is lost.\r\n";
  EXPECT_TRUE(losses.starts_with(cut) && losses.find("Journal~1.BBK") != losses.npos) << losses;
  book->RepairAllTables();
  EXPECT_EQ(book->RepairLosses(), "") << "nothing new";

  After([&](const std::string& files) {
    std::string texts = ReadFile(files + "Journal.BLB");
    std::fill(texts.begin() + 1000, texts.begin() + 4000, '\xFF');
    WriteFile(files + "Journal.BLB", texts);
  });
  book->RepairAllTables();
  losses = book->RepairLosses();
  EXPECT_TRUE(losses.starts_with(cut) && losses.find("Journal~2.BBK") != losses.npos) << losses;
  EXPECT_EQ(ReadFile(folder.Native + "Journal~1.BBK"), first) << "the first copies stay";
}

TEST_F(TLossTest, ATextWithoutItsLengthAsksForARepair) {
  After([](const std::string& files) {
    constexpr std::size_t Length = 512 + 14;  // of the first text
    WriteFile(files + "Journal.BLB", ReadFile(files + "Journal.BLB").replace(Length, 1, 1, '\0'));
  });
  GoTo("Anna");
  try {
    book->JournalTableMemo->AsString();
    ADD_FAILURE() << "nobody noticed";
  } catch (const std::exception& error) {
    EXPECT_TRUE(TBook::NeedsRepair(error)) << error.what();
  }
  book->RepairAllTables();
  EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Anna");
}

// Results keep the number of a point system that was deleted.
TEST_F(TLossTest, WhatWasDeletedIsNotLost) {
  Write(Day(7, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"PointSystemNum", 3}}});
  ASSERT_TRUE(book->PointSystemsTable->FindKey({3}));
  book->DeleteListRow(*book->PointSystemsTable);
  book->RepairAllTables();
  EXPECT_EQ(book->RepairLosses(), "");
  EXPECT_EQ(book->PointSystemsTable->RecordCount(), 2);
}

// No index tells what stood where the file ends now.
TEST_F(TLossTest, ALostRecordIsToldAlsoWithoutIndexes) {
  After([](const std::string& files) {
    WriteFile(files + "Journal.DAT", ReadFile(files + "Journal.DAT").substr(0, FileSize(files + "Journal.DAT") - 5));
    const std::string index = ReadFile(files + "Journal.IDX");
    WriteFile(files + "Journal.IDX", index.substr(0, PageSize) + std::string(index.size() - PageSize, '\x5A'));
  });
  EXPECT_EQ(Rows("Journal"), 1);
  EXPECT_TRUE(losses.starts_with("Something in \"Journal\" could not be read any more and is lost.")) << losses;
}

// The index of so many riders has several pages, and the menu is half filled when a damaged one comes.
TEST_F(TLossTest, EachRiderIsListedOnce) {
  for (int i = 0; i < 300; ++i) book->AddUser("Rider" + std::to_string(1000 + i));
  book.reset();
  Sessions().CloseAll();
  const std::string whole = ReadFile(folder.Native + "Users.IDX");
  for (std::size_t page = 2 * PageSize; page < whole.size(); page += PageSize) {
    After([&](const std::string& files) {
      WriteFile(files + "Users.IDX", std::string(whole).replace(page, PageSize, PageSize, '\x5A'));
    });
    EXPECT_EQ(book->Listed.size(), 302u) << page;
  }
}

// A table that has lost its beginning is written anew: not while somebody reads in it.
TEST_F(TLossTest, NothingIsWrittenAnewUnderAnotherCopy) {
  std::string damaged;
  book.reset();
  Sessions().CloseAll();
  damaged = ReadFile(folder.Native + "Journal.DAT").replace(0, 127, 127, '\0');
  WriteFile(folder.Native + "Journal.DAT", damaged);
  TReaders other(folder.Native);
  other.SetName("Zoe");
  book.reset(new TTestBook);
  EXPECT_NE(ErrorOf([&] { book->OpenBook(folder.Native); }), "no error");
  EXPECT_EQ(ErrorOf([&] { book->RepairAllTables(); }),
            "This book is open in another copy of Paddora.\r\nPlease exit that one first.");
  EXPECT_TRUE(ReadFile(folder.Native + "Journal.DAT") == damaged);
}

// A book from a friend may hold links to anything.
TEST_F(TLossTest, WhatLinksLeadToStaysAsItIs) {
  const TTestFolder elsewhere;
  const std::string& other = elsewhere.Native;
  const std::string text(3000, 'x');
  int day = 8;
  for (const char* name :
       {"Judges.DAT", "Judges.IDX", "Journal.BLB", "Journal.IDX", "Readers.TXT", "Changes.journal"}) {
    SCOPED_TRACE(name);
    for (const auto& [size, hard] : {std::pair{3000u, false}, {5u, false}, {3000u, true}}) {
      After([&, size = size, hard = hard](const std::string& files) {
        WriteFile(other + "text", text.substr(0, size));
        DeleteFile(files + name);
        if (hard)
          std::filesystem::create_hard_link(other + "text", files + name);
        else
          std::filesystem::create_symlink(other + "text", files + name);
      });
      book->Add(*book->JudgesTable, "Ivy " + std::to_string(++day));
      AddPage("a new page", day);
      EXPECT_TRUE(ReadFile(other + "text") == text.substr(0, size));
      EXPECT_FALSE(std::filesystem::is_symlink(folder.Native + name));
      EXPECT_EQ(Orphans(), "");
    }
  }
}

// The texts may lie on a disk that is not connected just now.
TEST_F(TLossTest, ALinkThatLeadsNowhereWaits) {
  book.reset();
  Sessions().CloseAll();
  const std::string texts = folder.Native + "Journal.BLB";
  RenameFile(texts, texts + "2");
  std::filesystem::create_symlink("/nowhere/Journal.BLB", texts);
  book.reset(new TTestBook);
  EXPECT_EQ(ErrorOf([&] { book->OpenBook(folder.Native); }), texts + " is a link to a file that is not there.");
  std::filesystem::rename(texts + "2", texts);
  EXPECT_EQ(ErrorOf([&] { book->OpenBook(folder.Native); }), "no error");
}

// Nor does a pipe in the place of a file keep anybody waiting for ever.
TEST_F(TLossTest, APipeIsNoFile) {
  KeepBackup();
  for (const char* name : {"Horses.DAT", "Horses.IDX", "Journal.BLB", "Changes.journal", "Readers.TXT", "Repair.MRK"}) {
    SCOPED_TRACE(name);
    After([&](const std::string& files) {
      RestoreBackup();
      DeleteFile(files + name);
      mkfifo((files + name).c_str(), 0600);
    });
    EXPECT_EQ(Orphans(), "");
  }
}

}  // namespace
