/*
 * Builds small tables of a riders' book with the fields and version numbers of an older program,
 * then opens the folder with TTestBook and checks what the upgrade or the repair has made of them.
 * The fixture writes the tables through a database of its own. A test closes that database, and
 * mostly the sessions too, before it touches the files, damages chosen bytes or files, and then
 * opens or repairs the book. The byte positions rest on one layout: 127 bytes of header, 768 bytes
 * for each field, then the rows.
 */
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstring>

#include "app/book/book_testing.h"
#include "db/cursor/processes_testing.h"
#include "db/storage/physical_file.h"
#include "platform/core/files.h"
#include "platform/core/format.h"

namespace {

// A book that an older version of the program has left: tables with fewer fields.
class TTableUpgradeTest : public ::testing::Test {
 protected:
  // An exception that is merely reported would otherwise pass unseen, so the handler turns each
  // one into a failure of the running test.
  TTableUpgradeTest() {
    SetExceptionHandler([](const std::exception& error) { ADD_FAILURE() << "reported: " << error.what(); });
    database->SetDatabaseName("Old");
    database->SetDirectory(folder.Path);
  }
  // The owner goes first and takes the database with it, then the sessions are closed. The members
  // are destroyed after this body, so the folder goes last, when the fixture's own tables are
  // closed.
  ~TTableUpgradeTest() override {
    owner.reset();
    Sessions().CloseAll();
    SetExceptionHandler(nullptr);
  }

  // Goes straight to the engine and not through TTestBook, so the table gets exactly the fields,
  // indexes and version given here. A field reads "Name=type size options", an index "Name=fields
  // options", where the primary one has no name. Rows are inserted in the order given, which
  // decides their automatic numbers.
  void Make(const char* name, int major, int minor, const std::vector<std::string>& fields,
            const std::vector<std::string>& indexes, const std::vector<TTestBook::TValues>& rows) {
    TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName("Old");
    table->SetTableName(name);
    for (const std::string& field : fields) table->FieldDefs().Add(TFieldDef::Parse(field));
    for (const std::string& index : indexes) table->IndexDefs().Add(TIndexDef::Parse(index));
    TTableProperties properties;
    properties.UserMajorVersion = static_cast<std::int16_t>(major);
    properties.UserMinorVersion = static_cast<std::int16_t>(minor);
    // ARepairReadsTheOldFormat turns block numbers into distances by multiplying with 512, so it
    // must change together with this.
    properties.BlobBlockSize = 512;
    table->CreateTable(properties);
    table->Open();
    for (const auto& row : rows) TTestBook::Insert(*table, row);
  }

  // Anna becomes number 1 and Bob number 2 by the automatic number; visits, results and costs
  // refer to these. Anna's password stands in the file as plain text, which is how the tests can
  // search for it afterwards. There are four fields, so the rows begin at 127 + 4 * 768.
  void MakeUsers(int major, int minor = 0) {
    Make("Users", major, minor,
         {"User=ftString 30 required", "UserNum=ftAutoInc", "Password=ftString 10", "WantPassword=ftBoolean"},
         {"=User ixPrimary ixUnique ixCaseInsensitive"},
         {{{"User", "Anna"}, {"Password", "SADDLE"}, {"WantPassword", true}}, {{"User", "Bob"}}});
  }

  // As of 3.`minor`: the fields came one version after the other.
  void MakeResults(int major, int minor) {
    // Eight fields at minor 0, ten at 1, eleven at 2 and twelve at 3. Tests that damage a row
    // count them to find where the rows begin, such as 127 + 10 * 768 for minor 1.
    std::vector<std::string> fields = {"UserNum=ftInteger", "Date=ftDate",        "AutoInc=ftAutoInc",
                                       "ShowNum=ftInteger", "ClassNum=ftInteger", "DudidNum=ftInteger",
                                       "Place=ftSmallint",  "NumRiders=ftInteger"};
    // Place must stay the fourth value, since the copies below change it by its position. Later
    // values are added behind it.
    TTestBook::TValues row = {{"UserNum", 1}, {"Date", day}, {"ShowNum", 1}, {"Place", 2}};
    if (minor >= 1) {
      fields.insert(fields.end(), {"JudgeNum=ftInteger", "PointSystemNum=ftInteger"});
      row.insert(row.end(), {{"JudgeNum", 5}, {"PointSystemNum", 3}});
    }
    if (minor >= 2) fields.push_back("PrizeMoney=ftCurrency"), row.push_back({"PrizeMoney", 20.5});
    if (minor >= 3) fields.push_back("ClassFee=ftCurrency"), row.push_back({"ClassFee", 12.25});
    // Three results of one rider on one day: places 2, 0 and 9. They differ otherwise just in
    // AutoInc, which keeps the primary key unique.
    auto no_place = row, ninth = row;
    no_place[3].second = 0;
    ninth[3].second = 9;
    Make("Results", major, minor, fields, {"=UserNum;Date;AutoInc ixPrimary ixUnique", "DateIndex=UserNum;Date"},
         {row, no_place, ninth});
  }
  // The one visit to which the three results belong: same rider, same day, same show.
  void MakeVisits() {
    Make("UserShows", 3, 0, {"UserNum=ftInteger", "Date=ftDate", "ShowNum=ftInteger"},
         {"=UserNum;Date ixPrimary ixUnique"}, {{{"UserNum", 1}, {"Date", day}, {"ShowNum", 1}}});
  }

  // CostNum is 2 in each of them, which is the second category where a test makes categories.
  static TTestBook::TValues Cost(int user, const TVariant& date, int show) {
    return {{"UserNum", user}, {"Date", date}, {"ShowNum", show}, {"CostNum", 2}, {"Cost", 7}};
  }
  void MakeCosts(const std::vector<TTestBook::TValues>& rows) {
    Make("UserCosts", 3, 0,
         {"UserNum=ftInteger", "Date=ftDate", "AutoInc=ftAutoInc", "ShowNum=ftInteger", "CostNum=ftInteger",
          "Cost=ftCurrency"},
         {"=UserNum;Date;AutoInc ixPrimary ixUnique", "DateIndex=UserNum;Date"}, rows);
  }

  // Spring Fair becomes number 1, the show of the visit and the results, and Autumn Cup number 2.
  void MakeShows() {
    Make("Shows", 3, 0, {"Show=ftString 30 required", "ShowNum=ftAutoInc", "UsedNum=ftInteger"},
         {"=Show ixPrimary ixUnique ixCaseInsensitive", "ShowIndex=ShowNum"},
         {{{"Show", "Spring Fair"}, {"UsedNum", 1}}, {{"Show", "Autumn Cup"}}});
  }

  // Closes the book. The table is as an engine of version 4 has written it then: only BLOBs were different.
  void InOldFormat(const std::string& name) {
    database->Close();
    Sessions().CloseAll();
    for (const char* extension : {".DAT", ".IDX"}) {
      const std::string file = folder.Native + "/" + name + extension;
      // Byte 8 of a file holds the version of its format. The BLOB file is not touched here, so
      // this suits tables without BLOBs; ARepairReadsTheOldFormat converts those as well.
      WriteFile(file, ReadFile(file).replace(8, 1, 1, 4));
    }
  }

  // The file of three results in a whole book of version 3.`minor`, which nobody has open.
  std::string ResultsOf(int minor) {
    MakeUsers(3);
    MakeResults(3, minor);
    MakeVisits();
    database->Close();
    Sessions().CloseAll();
    return folder.Native + "/Results.DAT";
  }

  // Reads the definitions anew, so the names are those that the table has now, in its own order.
  // Check builds the same kind of text from the field objects, and the comparison therefore covers
  // the order too.
  static std::string FieldNames(TmeEngineTable& table) {
    table.RestructureFieldDefs().Update();
    std::string names;
    for (const TRestructureFieldDef& field : table.RestructureFieldDefs()) names += field.Name + " ";
    return names;
  }

  // It does not open before.
  TOwned<TTestBook> Repaired() {
    TOwned<TTestBook> book(new TTestBook);
    try {
      book->OpenBook(folder.Native);
      ADD_FAILURE() << "nobody noticed";
    } catch (const std::exception& error) {
      // An error of another kind is a failure as well: the book must ask for a repair, not just
      // refuse to open.
      EXPECT_TRUE(TBook::NeedsRepair(error)) << error.what();
    }
    book->RepairAllTables();
    book->OpenBook(folder.Native);
    return book;
  }

  // Everything that the upgrade should have made of the book.
  void Check(TTestBook& book, int minor) {
    // `minor` is the version from which Results started, not the one it should have now. It
    // decides which values were there to be kept.
    for (TmeEngineTable* table : {book.ResultsTable, book.UserShowTable, book.UserTable}) {
      EXPECT_EQ(table->UserMajorVersion(), 3) << table->TableName();
      EXPECT_EQ(table->UserMinorVersion(), table->NewUserMinorVersion()) << table->TableName();
      std::string described;
      // Calculated and lookup fields have no place in the file, so they are left out.
      for (const TField* field : table->Fields())
        if (field->FieldKind() == fkData) described += field->FieldName() + " ";
      EXPECT_EQ(FieldNames(*table), described);
    }
    // A failed ASSERT leaves just this method; the test that called it goes on.
    ASSERT_EQ(book.ResultsTable->RecordCount(), 3);
    std::string points;
    for (; !book.ResultsTable->Eof(); book.ResultsTable->Next())
      points += book.ResultsTableClassPoints->AsString() + "/" + book.ResultsTableJudgePlace(1)->AsString() + " ";
    // From minor 1 on, the row with place 2 gives "7/2 ", the one without a place "/ " and the
    // ninth "0/9 ". At minor 0 there was no judge or point system, so nothing can be computed and
    // both fields stay empty in all three rows.
    EXPECT_EQ(points, minor == 0 ? "/ / / " : "7/2 / 0/9 ") << minor;
    // The loop has moved the cursor, but the three rows share these values, so it does not matter
    // on which one it stands.
    EXPECT_EQ(book.ResultsTableJudgeNum(1)->AsInteger(), minor >= 1 ? 5 : 0);
    EXPECT_EQ(book.ResultsTablePrizeMoney->AsCurrency(), TCurrency(minor >= 2 ? 20.5 : 0));
    EXPECT_EQ(book.ResultsTableClassFee->AsCurrency(), TCurrency(minor >= 3 ? 12.25 : 0));
    ASSERT_EQ(book.UserShowTable->RecordCount(), 1);
    EXPECT_TRUE(book.UserShowTableOneJudgePerClass->AsBoolean());
    // The password was stored in capitals and still matches in small letters, although its old
    // field must now be empty.
    EXPECT_TRUE(book.PasswordIs("saddle"));
    EXPECT_TRUE(book.UserTablePassword->IsNull());
  }

  // Names that begin with a digit are those of temporary tables. The search runs over the raw
  // bytes, so a password in a deleted row or an unused part of a file would be found too.
  void ExpectNothingLeft() {
    for (const TFolderEntry& file : ListFolder(folder.Native)) {
      EXPECT_FALSE(std::isdigit(file.Name[0])) << file.Name;
      EXPECT_EQ(ReadFile(folder.Native + "/" + file.Name).find("SADDLE"), std::string::npos) << file.Name;
    }
  }

  const TVariant day = TVariant::OfDate(EncodeDate(2001, 5, 8));
  TTestFolder folder;
  TOwned<TComponent> owner{new TComponent(nullptr)};
  // Belongs to `owner` and is deleted with it, so the pointer must be set again whenever `owner`
  // is replaced. It must also stay below `owner`, because members are initialized in the order of
  // their declaration.
  TEngineDatabase* database = new TEngineDatabase(owner.get());
};

TEST_F(TTableUpgradeTest, BringsEveryVersionUpToDate) {
  for (int minor = 0; minor <= 3; ++minor) {
    // Round 0 takes still older tables: Users 1.0 and Results 2.0. The other rounds start from
    // Users 3.0 and Results 3.1 to 3.3.
    MakeUsers(minor == 0 ? 1 : 3);
    MakeResults(minor == 0 ? 2 : 3, minor);
    MakeVisits();
    database->Close();
    {
      // The inner block closes the book before its files are read.
      TOwned<TTestBook> book(new TTestBook(folder.Native));
      Check(*book, minor);
      EXPECT_EQ(book->UserTable->RecordCount(), 2);
    }
    for (const auto& file : std::filesystem::directory_iterator(folder.Native)) {
      const std::string bytes = file.is_regular_file() ? ReadFile(file.path().string()) : "";
      EXPECT_EQ(bytes.find("SADDLE"), std::string::npos) << file.path();
      constexpr std::string_view expected = ".DAT .IDX .BLB .TXT .journal";  // no copies of the old tables
      // The extension just has to occur in the list, so an entry without one passes as well.
      EXPECT_NE(expected.find(file.path().extension().string()), expected.npos) << file.path();
    }
    Sessions().CloseAll();
    // Replacing the owner deletes the old database, so the next lines make another under the same
    // name. The folder is emptied last, after everything in it has been closed; the next round
    // then creates its tables from nothing.
    owner.reset(new TComponent(nullptr));
    database = new TEngineDatabase(owner.get());
    database->SetDatabaseName("Old");
    database->SetDirectory(folder.Path);
    for (const auto& file : std::filesystem::directory_iterator(folder.Native)) std::filesystem::remove_all(file);
  }
}

TEST_F(TTableUpgradeTest, NoPasswordStaysInARepairedBook) {
  MakeUsers(3);
  database->Close();
  Sessions().CloseAll();
  const std::string file = folder.Native + "/Users.DAT", whole = ReadFile(file);
  // Rows is 127 + 4 * 768 = 3199. Each row starts with nine bytes of its own, so Name = 3208 is
  // the first byte of the first field in Anna's row.
  constexpr std::size_t Version = 109, Rows = 127 + 4 * 768, Name = Rows + 9;
  // Each damage comes with the number of riders that must survive it: a header of zeros, another
  // version byte, a spoiled name, rows without header and field descriptions, and a file that ends
  // 20 bytes early. In the fourth nothing tells how to read the rows, so none is left; in the last
  // Bob's row is incomplete and Anna's is whole.
  for (const auto& [damage, rows] : {std::pair{std::string(whole).replace(0, 127, 127, '\0'), 2},
                                     {std::string(whole).replace(Version, 1, 1, '\1'), 2},
                                     {std::string(whole).replace(Name, 1, 1, '\0'), 2},
                                     {"rubbish" + whole.substr(Rows), 0},
                                     {whole.substr(0, whole.size() - 20), 1}}) {
    WriteFile(file, damage);
    WriteFile(folder.Native + "/Changes.journal", "SADDLE");  // of an upgrade that was killed
    TOwned<TTestBook> book(new TTestBook);
    Quietly([&] { book->OpenBook(folder.Native); });
    book->RepairAllTables();
    ExpectNothingLeft();
    EXPECT_EQ(book->UserTable->RecordCount(), rows);
    // Anna is looked up by her number, because one of the damages hits her name. Wherever rows are
    // left, hers is among them and her password must still work.
    EXPECT_EQ(book->UserTable->Locate("UserNum", {1}) && book->PasswordIs("saddle"), rows > 0);
    book.reset();
    Sessions().CloseAll();
    for (const auto& left : std::filesystem::directory_iterator(folder.Native)) std::filesystem::remove_all(left);
  }
}

// Its damaged header says that it has been upgraded, but not to the next version.
TEST_F(TTableUpgradeTest, TheNextVersionLeavesNoPasswordEither) {
  // The header says 3.1, the present version, while the fields are those of 3.0 and the password
  // is still plain text.
  MakeUsers(3, 1);
  database->Close();
  const TOwned<TTestBook> book(new TTestBook);
  // With the present target the table would count as done. A target of 2 makes the opening upgrade
  // it, and it must be set before OpenBook.
  book->UserTable->SetNewUserMinorVersion(2);
  book->OpenBook(folder.Native);
  EXPECT_TRUE(book->PasswordIs("saddle"));
  ExpectNothingLeft();
}

TEST_F(TTableUpgradeTest, FilesFromACdAreMadeWritable) {
  MakeUsers(3);
  MakeResults(3, 1);
  MakeVisits();
  database->Close();
  const TTestFolder elsewhere;  // one of the files is a link, and what it leads to is not the book's
  const std::filesystem::path other = elsewhere.Native + "/UserShows.DAT", link = folder.Native + "/UserShows.DAT";
  // The table moves to the other folder and a link takes its place under the old name.
  std::filesystem::rename(link, other);
  std::filesystem::create_symlink(other, link);
  const std::string before = ReadFile(other.string());
  for (const char* name : {"/Paddora.INI", "/Unsaved-1-JournalForm-1"}) WriteFile(folder.Native + name, "");
  // Setting permissions follows links, so the file in the other folder becomes read-only here too.
  // That is the state which the test expects of it at the end.
  for (const auto& file : std::filesystem::directory_iterator(folder.Native))
    std::filesystem::permissions(file, std::filesystem::perms::owner_read);
  // Without the right to write in the folder no file can be created or replaced there, so the book
  // has to change the folder as well as its files.
  std::filesystem::permissions(folder.Native, std::filesystem::perms::owner_read | std::filesystem::perms::owner_exec);
  const TOwned<TTestBook> book(new TTestBook(folder.Native));
  EXPECT_TRUE(book->CanWrite());
  std::vector<std::filesystem::path> all = {folder.Native};
  for (const auto& file : std::filesystem::directory_iterator(folder.Native)) all.push_back(file);
  for (const auto& path : all)  // the superuser writes anywhere
    EXPECT_NE(status(path).permissions() & std::filesystem::perms::owner_write, std::filesystem::perms::none) << path;
  // The path in the book's folder is writable by now and the file it led to is not. Both can hold
  // only if the link has given way to a file of the book's own.
  EXPECT_EQ(status(other).permissions(), std::filesystem::perms::owner_read);
  EXPECT_TRUE(ReadFile(other.string()) == before);
  Check(*book, 1);
}

// What a rider has typed since is not computed again.
TEST_F(TTableUpgradeTest, TheNextVersionDoesNotRepeatTheOldFixes) {
  MakeUsers(3);
  MakeResults(3, 3);
  MakeVisits();
  database->Close();
  TOwned<TTestBook> book(new TTestBook(folder.Native));
  // The upgrade has computed 7 points for this result and set OneJudgePerClass for the visit. The
  // test changes both, so that a second computation would show.
  book->ResultsTable->Edit();
  book->ResultsTableClassPoints->SetAsFloat(3.5);
  book->ResultsTable->Post();
  book->UserShowTable->Edit();
  book->UserShowTableOneJudgePerClass->SetAsBoolean(false);
  book->UserShowTable->Post();
  book.reset();
  Sessions().CloseAll();
  book.reset(new TTestBook);
  // A new book object is needed, since the target versions must be raised before it opens the
  // folder.
  for (TmeEngineTable* table : {book->ResultsTable, book->UserShowTable}) table->SetNewUserMinorVersion(7);
  book->OpenBook(folder.Native);
  // Neither table goes beyond its target of 7, so the sum is 14 just when both have reached it.
  EXPECT_EQ(book->ResultsTable->UserMinorVersion() + book->UserShowTable->UserMinorVersion(), 14);
  EXPECT_EQ(book->ResultsTableClassPoints->AsFloat(), 3.5);
  EXPECT_FALSE(book->UserShowTableOneJudgePerClass->AsBoolean());
}

// A book of the same version is not upgraded.
TEST_F(TTableUpgradeTest, NewFieldsMakeANewVersion) {
  const TOwned<TTestBook> book(new TTestBook);
  std::string fields;
  // No folder is opened: the versions and field counts come from the descriptions in the program
  // alone. The order is that of the book's components, so moving a table changes the text too.
  for (TComponent* component : book->Components())
    if (const auto* table = dynamic_cast<TmeEngineTable*>(component))
      fields += Format("%s %d.%d: %d\n", table->TableName(), table->NewUserMajorVersion(), table->NewUserMinorVersion(),
                       table->FieldDefs().Count());
  EXPECT_EQ(fields,
            "Users 3.1: 5\nJournal 3.0: 3\nPhotos 3.0: 4\nShows 3.0: 3\nClasses 3.0: 3\nHorses 3.0: 3\n"
            "Judges 3.0: 3\nPointSystems 3.0: 12\nCostCategories 3.0: 4\nUserShows 3.2: 6\nResults 3.4: 30\n"
            "UserCosts 3.0: 6\n")
      << "Riders' books lack the new field. Raise NewUserMinorVersion of its table in TBook.txt, then say it here. A "
         "new table raises that of UserTable.";
}

// The last version is still open in another window.
TEST_F(TTableUpgradeTest, NeedsTheBookForItself) {
  // The folder is empty, so this creates a book of the present version and closes it at once.
  TOwned<TTestBook>(new TTestBook(folder.Native)).reset();
  Sessions().CloseAll();
  // The worker and the test take turns by this number: 1 means that the worker has the book open,
  // 2 that it may close it.
  const TSharedMemory<std::atomic<int>> step;
  const auto wait_for = [&](int value) {
    while (*step < value) usleep(1000);
  };
  TWorker worker([&] {
    const TOwned<TTestBook> last(new TTestBook(folder.Native));
    *step = 1;
    wait_for(2);
  });
  wait_for(1);
  const TOwned<TTestBook> book(new TTestBook);
  // An upgrade is due only because of this raised version, and it is the upgrade that needs the
  // book for itself.
  book->HorsesTable->SetNewUserMinorVersion(book->HorsesTable->NewUserMinorVersion() + 1);
  const auto open = [&] { return ErrorOf([&] { book->OpenBook(folder.Native); }); };
  EXPECT_EQ(open(), "This book is open in another copy of Paddora.\r\nPlease exit that one first.");
  *step = 2;
  // The worker's book is closed when its function ends, so the second attempt must come after
  // this.
  EXPECT_TRUE(worker.Wait());
  EXPECT_EQ(open(), "no error");
}

TEST_F(TTableUpgradeTest, ANewFieldNeedsOnlyItsDescription) {
  TOwned<TTestBook> book(new TTestBook(folder.Native));
  book->Add(*book->HorsesTable, "Star");
  book.reset();
  Sessions().CloseAll();
  book.reset(new TTestBook);
  // The book owns the field and deletes it. Field and version are set before OpenBook, which
  // compares them with the table in the folder; FieldDefs is not touched by hand here.
  TField& color = *new TStringField(book.get());
  color.SetFieldName("TestColor");
  color.SetSize(20);
  color.SetDataSet(book->HorsesTable);
  const int next = book->HorsesTable->NewUserMinorVersion() + 1;
  book->HorsesTable->SetNewUserMinorVersion(next);
  book->OpenBook(folder.Native);
  EXPECT_TRUE(book->HorsesTable->FindField("TestColor"));
  EXPECT_EQ(book->HorsesTable->UserMinorVersion(), next);
  EXPECT_EQ(book->HorsesTableDudid->AsString(), "Star");
}

// A book from before there were costs or judges has fewer tables. None of them was lost.
TEST_F(TTableUpgradeTest, ResultsWithoutAVisitGetOne) {
  MakeUsers(1);
  MakeResults(2, 0);
  // The visit is of May 1, but the three results are of May 8. The upgrade must keep them and add
  // a visit for that day, which makes two.
  Make("UserShows", 2, 0, {"UserNum=ftInteger", "Date=ftDate", "ShowNum=ftInteger"},
       {"=UserNum;Date ixPrimary ixUnique"},
       {{{"UserNum", 1}, {"Date", TVariant::OfDate(EncodeDate(2001, 5, 1))}, {"ShowNum", 1}}});
  database->Close();
  const TOwned<TTestBook> book(new TTestBook(folder.Native));
  // The table shows the rows of a range, such as those of the current visit. Without this the
  // count could miss the others.
  book->ResultsTable->CancelRange();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 3);
  EXPECT_EQ(book->UserShowTable->RecordCount(), 2);
}

// Somebody has brought back the riders of years ago alone.
TEST_F(TTableUpgradeTest, NobodyTakesOverTheBookOfALaterRider) {
  MakeUsers(3);
  database->Close();
  const std::string data = folder.Native + "/Users.DAT", index = folder.Native + "/Users.IDX";
  const std::string old_data = ReadFile(data), old_index = ReadFile(index);
  // With the old riders out of the way, the folder gets a new book in which Carol is number 3 and
  // has a page in the journal.
  for (const std::string& file : {data, index}) DeleteFile(file);
  {
    const TOwned<TTestBook> book(new TTestBook(folder.Native));
    for (const char* name : {"Anna", "Bob", "Carol"}) book->AddUser(name);
    TTestBook::Insert(*book->JournalTable, {{"UserNum", 3}, {"Date", day}, {"Memo", "Carol's"}});
  }
  // The old table knows two riders, so the next one added would get number 3, and Carol's journal
  // with it.
  WriteFile(data, old_data);
  WriteFile(index, old_index);
  WriteFile(folder.Native + "/Users.DUP", "SADDLE");  // what the engine keeps of a table in an older format
  const TOwned<TTestBook> book(new TTestBook(folder.Native));
  // Number 3 must be taken, and a rider with a made-up name now holds it for the rows that still
  // refer to it.
  EXPECT_EQ(book->UserTable->LastAutoIncValue(), 3);
  EXPECT_TRUE(book->UserTable->FindKey({"Rider 3"}));
  ExpectNothingLeft();
}

// One damaged sector, and nothing that the engine of those days has written well may go with it.
TEST_F(TTableUpgradeTest, ARepairReadsTheOldFormat) {
  MakeUsers(2);
  // 2000 characters need several blocks of 512 bytes, so the links from block to block are put to
  // the test as well.
  Make("Journal", 2, 0, {"UserNum=ftInteger", "Date=ftDate", "Memo=ftMemo"},
       {"=UserNum;Date ixPrimary ixUnique ixCaseInsensitive", "DateIndex=Date"},
       {{{"UserNum", 1}, {"Date", day}, {"Memo", std::string(2000, 'x')}}});
  database->Close();
  // Version 4 names places in the BLOB file by their distance from the beginning.
  const auto to_distance = [](std::string& bytes, std::size_t at) {
    std::int32_t block = 0;
    std::memcpy(&block, &bytes[at], 4);
    if (block > 0) block *= 512;
    std::memcpy(&bytes[at], &block, 4);
  };
  const std::string journal = folder.Native + "/Journal", users = folder.Native + "/Users";
  std::string data = ReadFile(journal + ".DAT"), blobs = ReadFile(journal + ".BLB");
  // The reference to the memo in the first row: header, three field descriptions, nine bytes of
  // the row's own, five each for UserNum and Date, and one byte before the value. That is 2451.
  to_distance(data, 127 + 3 * 768 + 9 + 5 + 5 + 1);
  // Two places stand in the header of the BLOB file, and two more at the start of each block after
  // it.
  for (const std::size_t at : {9, 13}) to_distance(blobs, at);
  for (std::size_t block = 512; block < blobs.size(); block += 512)
    for (const std::size_t at : {block, block + 4}) to_distance(blobs, at);
  WriteFile(journal + ".DAT", data.replace(8, 1, 1, 4));
  WriteFile(journal + ".BLB", blobs.replace(8, 1, 1, 4));
  WriteFile(journal + ".IDX", ReadFile(journal + ".IDX").replace(8, 1, 1, 4));
  // Covers the header and the first 385 bytes of the description of the first field.
  WriteFile(users + ".DAT", ReadFile(users + ".DAT").replace(0, 512, 512, '\0'));

  const TOwned<TTestBook> book(new TTestBook);
  EXPECT_NE(ErrorOf([&] { book->OpenBook(folder.Native); }), "no error");
  book->RepairAllTables();
  book->JournalTable->CancelRange();
  ASSERT_EQ(book->JournalTable->RecordCount(), 1);
  EXPECT_EQ(book->JournalTable->FieldByName("Memo").AsString(), std::string(2000, 'x'));
}

// The description knows the indexes. By those of the visits, a rider would have one result a day.
TEST_F(TTableUpgradeTest, NoOldIndexTakesRowsAlong) {
  MakeUsers(3);
  MakeResults(3, 3);
  MakeVisits();
  for (const char* table : {"Users", "Results", "UserShows"}) InOldFormat(table);
  const TKeptFiles old(folder.Native);
  // The index of the visits is unique by rider and day, so it would let one of the three results
  // through. The second is cut off within its header, the third is all zeros. Check fails if a
  // result is missing.
  for (const std::string& index : {old["UserShows.IDX"], old["Results.IDX"].substr(0, 100), std::string(4096, '\0')}) {
    SCOPED_TRACE(index.size());
    // The round before has upgraded the tables, so each one starts again from the kept files in
    // the old format.
    old.Restore();
    WriteFile(folder.Native + "/Results.IDX", index);
    Check(*TOwned<TTestBook>(new TTestBook(folder.Native)), 3);
    Sessions().CloseAll();
  }
}

TEST_F(TTableUpgradeTest, NothingOldGoesWithoutAWord) {
  MakeUsers(3);
  MakeResults(3, 3);
  MakeVisits();
  InOldFormat("Results");
  const std::string file = folder.Native + "/Results.DAT";
  // The last row loses its end. The two before it are whole and must be kept, and the loss must be
  // told.
  WriteFile(file, ReadFile(file).substr(0, FileSize(file) - 20));
  const TOwned<TTestBook> book = Repaired();
  const std::string losses = book->RepairLosses();
  EXPECT_TRUE(losses.starts_with("Something in \"Results\" could")) << losses;
  book->ResultsTable->CancelRange();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 2);
}

TEST_F(TTableUpgradeTest, OfTwoOldRowsWithOneKeyNoneGoesWithoutAWord) {
  MakeUsers(3);
  // Without an index the engine accepts Star twice. The present description allows a name once, so
  // one of the two has to go, and Star and Fox remain.
  Make("Horses", 3, 0, {"Dudid=ftString 30", "DudidNum=ftAutoInc", "UsedNum=ftInteger"}, {},
       {{{"Dudid", "Star"}}, {{"Dudid", "Star"}}, {{"Dudid", "Fox"}}});
  InOldFormat("Horses");
  const TOwned<TTestBook> book = Repaired();
  const std::string losses = book->RepairLosses();
  EXPECT_TRUE(losses.starts_with("Something in \"Horses\" could")) << losses;
  EXPECT_EQ(book->HorsesTable->RecordCount(), 2);
}

// The field comes after the old indexes have been made anew.
TEST_F(TTableUpgradeTest, ANewIndexMayStandOnANewField) {
  MakeUsers(3);
  MakeResults(3, 3);
  MakeVisits();
  InOldFormat("Results");
  const TKeptFiles old(folder.Native);
  // Once through the upgrade alone, and once through a repair followed by an opening. Both must
  // add the field before they build the index on it.
  for (const bool is_damaged : {false, true}) {
    SCOPED_TRACE(is_damaged);
    old.Restore();
    const TOwned<TTestBook> book(new TTestBook);
    TField& color = *new TStringField(book.get());
    color.SetFieldName("TestColor");
    color.SetSize(20);
    color.SetDataSet(book->ResultsTable);
    // The field object alone is not enough here: the index refers to a field by name, so the
    // definitions get both, before the book is opened.
    book->ResultsTable->FieldDefs().Add(TFieldDef::Parse("TestColor=ftString 20"));
    book->ResultsTable->IndexDefs().Add(TIndexDef::Parse("ColorIndex=TestColor"));
    book->ResultsTable->SetNewUserMinorVersion(book->ResultsTable->NewUserMinorVersion() + 1);
    if (is_damaged) {
      // Damage in another table is enough to ask for a repair, which then also handles Results in
      // its old format.
      DeleteFile(folder.Native + "/UserShows.DAT");
      EXPECT_NE(ErrorOf([&] { book->OpenBook(folder.Native); }), "no error");
      book->RepairAllTables();
    }
    book->OpenBook(folder.Native);
    book->ResultsTable->CancelRange();
    // Counting by the new index shows that it exists and holds the three rows, although TestColor
    // is empty in each.
    book->ResultsTable->SetIndexName("ColorIndex");
    EXPECT_EQ(book->ResultsTable->RecordCount(), 3);
    Sessions().CloseAll();
  }
}

// One file of an old disk could not be copied. The texts are still there.
TEST_F(TTableUpgradeTest, ATableWithoutItsRowsIsLost) {
  MakeUsers(3);
  MakeVisits();
  Make("Journal", 3, 0, {"UserNum=ftInteger", "Date=ftDate", "Memo=ftMemo"},
       {"=UserNum;Date ixPrimary ixUnique ixCaseInsensitive", "DateIndex=Date"},
       {{{"UserNum", 1}, {"Date", day}, {"Memo", "Star won."}}});
  database->Close();
  Sessions().CloseAll();
  // The index and the BLOB file remain, but without the rows nothing tells to whom or to which day
  // a text belongs.
  DeleteFile(folder.Native + "/Journal.DAT");
  const std::string losses = Repaired()->RepairLosses();
  EXPECT_TRUE(losses.starts_with("Nothing in \"Journal\" could")) << losses;
  EXPECT_NE(ReadFile(folder.Native + "/Journal.BLB.damaged").find("Star won."), std::string::npos);
}

// Older versions kept them when a visit or its rider was deleted.
TEST_F(TTableUpgradeTest, CostsWithoutAVisitGo) {
  MakeUsers(3);
  MakeVisits();
  MakeShows();
  // Fuel becomes number 2 and claims four uses, one for each cost made below.
  Make("CostCategories", 3, 0,
       {"Category=ftString 30", "CategoryNum=ftAutoInc", "UsedNum=ftInteger", "CanDelete=ftBoolean"},
       {"=Category ixPrimary ixUnique", "CategoryNum=CategoryNum"},
       {{{"Category", "Class Fees"}}, {{"Category", "Fuel"}, {"UsedNum", 4}}});
  // The first one matches the visit. The others differ from it in the show, in the day, and in a
  // rider who does not exist.
  MakeCosts({Cost(1, day, 1), Cost(1, day, 2), Cost(1, TVariant::OfDate(EncodeDate(2001, 5, 1)), 1), Cost(7, day, 1)});
  database->Close();
  const TOwned<TTestBook> book(new TTestBook(folder.Native));
  book->UserCostsTable->CancelRange();
  EXPECT_EQ(book->UserCostsTable->RecordCount(), 1);
  // The counter must follow the deleted costs, from 4 down to 1.
  EXPECT_EQ(book->Used(*book->CostCategoriesTable, 2), 1);
}

// A wrong bit in a visit's show takes none of its costs along.
TEST_F(TTableUpgradeTest, CostsOfADamagedVisitStay) {
  MakeUsers(3);
  MakeResults(3, 1);
  // A single bit turns show 1 into 3, a number that no show has. The results still say 1, from
  // which the visit can be corrected; then the cost of show 1 belongs to it again and the one of
  // show 2 does not.
  Make("UserShows", 3, 0, {"UserNum=ftInteger", "Date=ftDate", "ShowNum=ftInteger"},
       {"=UserNum;Date ixPrimary ixUnique"}, {{{"UserNum", 1}, {"Date", day}, {"ShowNum", 3}}});
  MakeShows();
  MakeCosts({Cost(1, day, 1), Cost(1, day, 2)});
  database->Close();
  const TOwned<TTestBook> book(new TTestBook(folder.Native));
  book->UserCostsTable->CancelRange();
  EXPECT_EQ(book->UserCostsTable->RecordCount(), 1);
  EXPECT_EQ(book->UserShowTableShowNum->AsInteger(), 1);
}

// Nothing is damaged then.
TEST_F(TTableUpgradeTest, AFullDiskAsksForNoRepair) {
  MakeUsers(3);
  MakeResults(3, 1);
  MakeVisits();
  database->Close();
  int failures = 0;
  // The disk is full from write 1 on, then from write 24, 47 and so on, until the upgrade gets by
  // with fewer writes. Each round goes on with what the failed one has left behind, so a broken
  // state would show in the next.
  for (int full = 1;; full += 23, ++failures) {
    int writes = 0;
    TOwned<TTestBook> book(new TTestBook);
    // Zero means that nothing of this write reaches the disk. From the chosen write on, none does.
    SetWriteHook([&](int count) { return ++writes >= full ? 0 : count; });
    const std::string error = ErrorOf([&] { book->OpenBook(folder.Native); });
    // Removed before the book is closed, so that closing it can write again.
    SetWriteHook(nullptr);
    book.reset();
    Sessions().CloseAll();
    if (error == "no error") break;
    ASSERT_TRUE(error.starts_with("Paddora cannot write to")) << full << ": " << error;
  }
  // Makes sure that the upgrade was really stopped at several points and did not succeed at once.
  EXPECT_GT(failures, 3);
  Check(*TOwned<TTestBook>(new TTestBook(folder.Native)), 1);
}

// Rows that do not fit into memory are written while they get their new fields. Once the disk has no room for them, and
// a moment later it has.
TEST_F(TTableUpgradeTest, ARepairTakesNoRowForDamagedWhenTheDiskIsFull) {
  // Enough rows to make the temporary copy grow into a file, which is what the write hook below
  // waits for.
  constexpr int rows = 12000;
  MakeUsers(3);
  Make("Results", 3, 0,
       {"UserNum=ftInteger", "Date=ftDate", "AutoInc=ftAutoInc", "ShowNum=ftInteger", "ClassNum=ftInteger",
        "DudidNum=ftInteger", "Place=ftSmallint", "NumRiders=ftInteger"},
       {"=UserNum;Date;AutoInc ixPrimary ixUnique", "DateIndex=UserNum;Date"},
       std::vector(rows, TTestBook::TValues{{"UserNum", 1}, {"Date", day}, {"ShowNum", 1}}));
  database->Close();
  Sessions().CloseAll();
  const TOwned<TTestBook> book(new TTestBook);
  // This is the only damage. Results is whole, so a row missing from it at the end was lost by the
  // repair itself.
  WriteFile(folder.Native + "/Journal.DAT", "rubbish");
  EXPECT_NE(ErrorOf([&] { book->OpenBook(folder.Native); }), "no error");

  // A temporary table has a name that begins with a digit. One of more than 100,000 bytes must be
  // the copy of the many results.
  const auto is_copying = [&] {
    return std::ranges::any_of(std::filesystem::directory_iterator(folder.Native), [](const auto& file) {
      return std::isdigit(file.path().filename().native()[0]) && file.file_size() > 100'000;
    });
  };
  bool is_full = false;
  // Fails exactly one write, the first while the copy is large. It sets is_full, and from then on
  // everything passes.
  SetWriteHook([&](int count) { return is_full || !is_copying() ? count : (is_full = true, 0); });
  const std::string error = ErrorOf([&] { book->RepairAllTables(); });
  SetWriteHook({});
  // Without this the test could pass although no write had failed.
  EXPECT_TRUE(is_full);
  EXPECT_TRUE(error.starts_with("Paddora cannot write to")) << error;
  book->ResultsTable->CancelRange();
  EXPECT_EQ(book->ResultsTable->RecordCount(), rows);
}

// Later versions have more tables, but the journal was there.
TEST_F(TTableUpgradeTest, ARepairMissesOnlyWhatWasThere) {
  MakeUsers(3);
  MakeVisits();
  database->Close();
  Sessions().CloseAll();
  // None of the helpers has made a journal. This file alone says that there was one, and nothing
  // in it can be read.
  WriteFile(folder.Native + "/Journal.DAT", "rubbish");
  const std::string losses = Repaired()->RepairLosses();
  EXPECT_TRUE(losses.starts_with("Nothing in \"Journal\" could")) << losses;
}

// Horses look like an older list of costs, with one field less.
TEST_F(TTableUpgradeTest, AnotherTablesRowsDoNotPassForOldOnes) {
  MakeUsers(3);
  // The types, sizes and order are those of the first three fields of CostCategories. Just the
  // names tell that these rows are horses.
  Make("CostCategories", 2, 0, {"Dudid=ftString 30", "DudidNum=ftAutoInc", "UsedNum=ftInteger"},
       {"=Dudid ixPrimary ixUnique"}, {{{"Dudid", "Star"}}});
  database->Close();
  const std::string losses = Repaired()->RepairLosses();
  EXPECT_TRUE(losses.starts_with("Nothing in \"CostCategories\" could")) << losses;
}

// What is left of Results would pass for that of an older version, with nothing in it.
TEST_F(TTableUpgradeTest, ATableCutOffAmongItsFieldsIsToldAsLost) {
  const std::string file = ResultsOf(2);
  // Keeps the header and three of the eleven field descriptions, and no row.
  WriteFile(file, ReadFile(file).substr(0, 127 + 3 * 768));
  const std::string losses = Repaired()->RepairLosses();
  EXPECT_TRUE(losses.starts_with("Nothing in \"Results\" could")) << losses;
  EXPECT_TRUE(FileExists(file + ".damaged"));
}

// Nor does a rider come back with her costs where something else was damaged at that time. But the visit of somebody
// who is there may be what was lost, so its cost stays.
TEST_F(TTableUpgradeTest, CostsOfADeletedRiderGoAlsoAfterARepair) {
  MakeUsers(3);
  MakeResults(3, 1);
  MakeVisits();
  // One cost with its visit, one of Anna's without a visit, and one of Bob's, who is deleted next.
  MakeCosts({Cost(1, day, 1), Cost(1, TVariant::OfDate(EncodeDate(2002, 5, 1)), 1), Cost(2, day, 1)});
  {
    // Deletes through the engine and not the book, so that Bob's cost stays behind.
    const TOwned<TEngineTable> users(new TEngineTable(nullptr));
    users->SetDatabaseName("Old");
    users->SetTableName("Users");
    users->Open();
    ASSERT_TRUE(users->FindKey({"Bob"}));
    users->Delete();
  }
  database->Close();
  Sessions().CloseAll();
  const std::string file = folder.Native + "/Results.IDX";
  // Spoils the second 4096 bytes of an index that has nothing to do with riders or costs, which is
  // enough to ask for a repair.
  WriteFile(file, ReadFile(file).replace(4096, 4096, 4096, '\x7F'));
  TOwned<TTestBook> book(new TTestBook);
  EXPECT_NE(ErrorOf([&] { book->OpenBook(folder.Native); }), "no error");
  // The second repair must come to the same result: Bob stays away, and Anna's cost without a
  // visit is not dropped as a leftover this time.
  for (int repairs = 0; repairs < 2; ++repairs) {
    book->RepairAllTables();
    EXPECT_EQ(book->UserTable->RecordCount(), 1) << repairs;
    book->UserCostsTable->CancelRange();
    EXPECT_EQ(book->UserCostsTable->RecordCount(), 2) << repairs;
  }
}

// They are no leftovers.
TEST_F(TTableUpgradeTest, ResultsOfADamagedVisitStay) {
  MakeUsers(3);
  MakeResults(3, 1);
  // The visit carries a rider's number that nobody has. The results still name rider 1, so a visit
  // of hers must be there for them afterwards.
  Make("UserShows", 3, 0, {"UserNum=ftInteger", "Date=ftDate", "ShowNum=ftInteger"},
       {"=UserNum;Date ixPrimary ixUnique"}, {{{"UserNum", 0x55555555}, {"Date", day}, {"ShowNum", 1}}});
  database->Close();
  const TOwned<TTestBook> book(new TTestBook(folder.Native));
  book->ResultsTable->CancelRange();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 3);
  book->UserShowTable->CancelRange();
  EXPECT_TRUE(book->UserShowTable->FindKey({1, day}));
}

// A record without a number stops the upgrade, which knows nothing of damage.
TEST_F(TTableUpgradeTest, WhatStopsItAsksForARepair) {
  const std::string file = ResultsOf(1);
  // Ten field descriptions come before the rows, and the record's number takes bytes 5 to 8 of a
  // row. This clears it in the first result.
  WriteFile(file, ReadFile(file).replace(127 + 10 * 768 + 5, 4, 4, '\0'));
  const TOwned<TTestBook> book = Repaired();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 3);
}

// Nor does a record go that only looks deleted.
TEST_F(TTableUpgradeTest, ADamagedStatusAsksForARepair) {
  const std::string file = ResultsOf(1);
  const std::string bytes = ReadFile(file);
  // The three rows have one length, so a third of what follows the descriptions is one row. A row
  // begins with its status, which makes `second` the status of the second one.
  const std::size_t start = 127 + 10 * 768, second = start + (bytes.size() - start) / 3;
  WriteFile(file, std::string(bytes).replace(second, 1, "x"));
  EXPECT_EQ(Repaired()->ResultsTable->RecordCount(), 3);
}

// The disk has lost a write, and gives back the first sector as it was before the upgrade.
TEST_F(TTableUpgradeTest, AnOldHeaderOverNewRowsCostsNone) {
  const std::string file = ResultsOf(1), sector = ReadFile(file).substr(0, 512);
  // Upgrades the file after its old first sector has been kept. The temporary book is gone at the
  // end of the line.
  TOwned<TTestBook>(new TTestBook)->OpenBook(folder.Native);
  Sessions().CloseAll();
  // The header and the start of the first field's description are old again, while the rows
  // already have the new layout.
  WriteFile(file, ReadFile(file).replace(0, sector.size(), sector));
  const TOwned<TTestBook> book = Repaired();
  book->ResultsTable->CancelRange();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 3);
  // Reading the rows by the old layout could give the right count with wrong values, so a value is
  // checked too.
  EXPECT_EQ(book->ResultsTablePlace->AsInteger(), 2);
}

// Nor can the use of a show be counted when its record's number was damaged.
TEST_F(TTableUpgradeTest, WhatStopsItsCountersAsksForARepair) {
  MakeUsers(3);
  MakeResults(3, 1);
  MakeVisits();
  MakeShows();
  database->Close();
  Sessions().CloseAll();
  const std::string file = folder.Native + "/Shows.DAT";
  // Clears the record's number in the first row, Spring Fair, to which the visit refers.
  WriteFile(file, ReadFile(file).replace(127 + 3 * 768 + 5, 4, 4, '\0'));
  const TOwned<TTestBook> book = Repaired();
  EXPECT_EQ(book->UserShowTableShowNum->AsInteger(), 1);
}

// The program is killed while it upgrades; the next start does what is left.
TEST_F(TTableUpgradeTest, GoesOnWhereItWasKilled) {
  MakeUsers(3);
  MakeResults(3, 1);
  MakeVisits();
  database->Close();
  int kills = 0;
  // The first attempt is killed at write 20, the next at write 57 and so on. The folder is not
  // restored in between, so each child continues from what the last one left.
  for (int stop = 20;; stop += 37, ++kills) {
    // The child inherits what is open at the fork, so the test must hold no session at that
    // moment.
    Sessions().CloseAll();
    const int child = fork();
    if (child == 0) {
      int writes = 0;
      // The hook runs before the write, so the chosen one no longer happens. SIGKILL cannot be
      // caught, so no destructor runs and nothing is tidied up.
      SetWriteHook([&](int count) {
        if (++writes == stop) raise(SIGKILL);
        return count;
      });
      // Not deleted, and followed by _exit: the child must not run the destructors of the fixture
      // that it shares with the test.
      new TTestBook(folder.Native);
      SetWriteHook(nullptr);
      _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    // False for a child that was killed by the signal. The first one that gets to the end stops
    // the loop.
    if (WIFEXITED(status)) break;
  }
  EXPECT_GT(kills, 3);
  TOwned<TTestBook> book(new TTestBook(folder.Native));
  Check(*book, 1);
  ExpectNothingLeft();
}

TEST_F(TTableUpgradeTest, LeavesNoPasswordWhileTheBookIsOpen) {
  MakeUsers(3);
  database->Close();
  WriteFile(folder.Native + "/59980.DAT", "SADDLE");  // of a copy that was killed
  const TOwned<TTestBook> book(new TTestBook(folder.Native));
  EXPECT_TRUE(book->PasswordIs("saddle"));
  ExpectNothingLeft();

  WriteFile(folder.Native + "/59980.DAT", "in use");
  // With somebody else in the folder, nobody can tell whose temporary table it is, so a second
  // opening must leave it alone.
  const TReaders other(folder.Native);
  book->OpenBook(folder.Native);
  EXPECT_TRUE(FileExists(folder.Native + "/59980.DAT")) << "it may be the other copy's";
}

// What a damaged disk has taken of the visits must not take their results along, nor their costs.
TEST_F(TTableUpgradeTest, DamageIsMendedFirst) {
  constexpr std::size_t Header = 127, Field = 768, Name = 2;
  for (const bool names : {false, true}) {
    SCOPED_TRACE(names);
    MakeUsers(3);
    MakeResults(3, 3);
    MakeVisits();
    MakeCosts({Cost(1, day, 1)});
    database->Close();
    Sessions().CloseAll();
    const std::string file = folder.Native + "/UserShows.DAT";
    std::string bytes = ReadFile(file);
    // Either the name in the third field's description, from 127 + 2 * 768 + 2 = 1665, or the
    // first 24 bytes of the rows. These are the whole visit: nine bytes of the row's own and five
    // for each of three fields.
    const std::size_t from = names ? Header + 2 * Field + Name : Header + 3 * Field, count = names ? 8 : 24;
    WriteFile(file, bytes.replace(from, count, count, names ? '\x03' : '\0'));
    TOwned<TTestBook> book(new TTestBook);
    // The two damages are noticed in different ways, and each has its own error code.
    EXPECT_EQ(CodeOf([&] { book->OpenBook(folder.Native); }), names ? ENGINE_HEADERCORRUPT : ENGINE_FILECORRUPT);
    book->RepairAllTables();
    Check(*book, 3);
    book->UserCostsTable->CancelRange();
    EXPECT_EQ(book->UserCostsTable->RecordCount(), 1);
    // Where the row itself was wiped out, the show can only have come back from the results and
    // costs that still name it.
    EXPECT_EQ(book->UserShowTableShowNum->AsInteger(), 1);
    book.reset();
    Sessions().CloseAll();
    owner.reset(new TComponent(nullptr));
    database = new TEngineDatabase(owner.get());
    database->SetDatabaseName("Old");
    database->SetDirectory(folder.Path);
    for (const auto& left : std::filesystem::directory_iterator(folder.Native)) std::filesystem::remove_all(left);
  }
}

// The riders' table says that WantPassword is a number. It has the same size, so the engine finds no fault. Nor does it
// when their names get a highest value, above which nobody is stored.
TEST_F(TTableUpgradeTest, AFieldOfAnotherTypeIsMendedFirst) {
  MakeUsers(3);
  MakeResults(3, 1);
  MakeVisits();
  database->Close();
  Sessions().CloseAll();
  const std::string file = folder.Native + "/Users.DAT", whole = ReadFile(file);
  std::string bytes = whole;
  // The description of the first field, User, holds the highest value here. Names such as Anna are
  // above a value made of bytes 1.
  std::fill_n(bytes.begin() + 127 + 144, 64, '\x01');
  WriteFile(file, bytes);
  Check(*Repaired(), 1);
  Sessions().CloseAll();
  // Starts again from the undamaged file, so that the wrong type is the one damage in the second
  // half.
  bytes = whole;
  bytes[127 + 3 * 768 + 84] = eftInt16;
  WriteFile(file, bytes);
  const TOwned<TTestBook> book = Repaired();
  Check(*book, 1);
}

// The program is killed when the table has its new fields, but its rows are as they were. Then the header is lost.
TEST_F(TTableUpgradeTest, AHalfUpgradedTableIsNotTakenForANewOne) {
  // The header still says 3.0 and the password is plain text, but PasswordHash is already there
  // and empty.
  Make("Users", 3, 0,
       {"User=ftString 30 required", "UserNum=ftAutoInc", "Password=ftString 10", "WantPassword=ftBoolean",
        "PasswordHash=ftString 128"},
       {"=User ixPrimary ixUnique ixCaseInsensitive"},
       {{{"User", "Anna"}, {"Password", "SADDLE"}, {"WantPassword", true}}});
  database->Close();
  Sessions().CloseAll();
  const std::string file = folder.Native + "/Users.DAT";
  // The version is gone with the header. What remains are the five fields of the present version,
  // by which the table could pass for one that is finished.
  WriteFile(file, ReadFile(file).replace(0, 127, 127, '\0'));
  EXPECT_TRUE(Repaired()->PasswordIs("saddle"));
  ExpectNothingLeft();
}

// The upgrade would add another field of that name, and leave the passwords where they are.
TEST_F(TTableUpgradeTest, ADamagedFieldNameIsMendedFirst) {
  MakeUsers(3);
  MakeResults(3, 1);
  MakeVisits();
  database->Close();
  Sessions().CloseAll();
  const std::string file = folder.Native + "/Users.DAT";
  // Changes one letter in the name of the third field, Password.
  WriteFile(file, ReadFile(file).replace(127 + 2 * 768 + 4, 1, "x"));
  Check(*Repaired(), 1);
  ExpectNothingLeft();
}

// An upgrade would take them for tables that never had any.
TEST_F(TTableUpgradeTest, LostIndexesComeBackFirst) {
  MakeUsers(3);
  const auto on = [](int day) { return TVariant::OfDate(EncodeDate(2001, 5, day)); };
  // Two results on two days, each with a visit of its own, so that no row has a reason to go.
  Make("Results", 3, 3,
       {"UserNum=ftInteger", "Date=ftDate", "AutoInc=ftAutoInc", "ShowNum=ftInteger", "ClassNum=ftInteger",
        "DudidNum=ftInteger", "Place=ftSmallint", "NumRiders=ftInteger", "JudgeNum=ftInteger"},
       {"=UserNum;Date;AutoInc ixPrimary ixUnique", "DateIndex=UserNum;Date"},
       {{{"UserNum", 1}, {"Date", on(1)}, {"ShowNum", 1}}, {{"UserNum", 1}, {"Date", on(2)}, {"ShowNum", 1}}});
  Make("UserShows", 3, 0, {"UserNum=ftInteger", "Date=ftDate", "ShowNum=ftInteger"},
       {"=UserNum;Date ixPrimary ixUnique"},
       {{{"UserNum", 1}, {"Date", on(1)}, {"ShowNum", 1}}, {{"UserNum", 1}, {"Date", on(2)}, {"ShowNum", 1}}});
  database->Close();
  Sessions().CloseAll();
  // One index is missing and the other unreadable. Neither needs RepairAllTables: opening the book
  // must build both again from the rows.
  DeleteFile(folder.Native + "/UserShows.IDX");
  WriteFile(folder.Native + "/Results.IDX", "rubbish");
  const TOwned<TTestBook> book(new TTestBook);
  book->OpenBook(folder.Native);
  for (TmeEngineTable* table : {book->UserShowTable, book->ResultsTable}) {
    table->CancelRange();
    EXPECT_EQ(table->RecordCount(), 2);
  }
  // The count alone does not prove the order of the index; finding the second visit by its key
  // needs a working one.
  EXPECT_TRUE(book->UserShowTable->FindKey({1, on(2)}));
}

}  // namespace
