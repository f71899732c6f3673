#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "db/session/auto_table.h"
#include "db/session/session_testing.h"
#include "db/storage/physical_file.h"
#include "platform/core/files.h"

namespace {

std::vector<std::string> Files(const TTestFolder& folder, const std::string& name) {
  std::vector<std::string> files;
  for (const auto& entry : std::filesystem::directory_iterator(folder.Native))
    if (entry.path().stem() == name) files.push_back(entry.path().extension());
  std::sort(files.begin(), files.end());
  return files;
}

class TTableMaintenanceTest : public TAnySessionTest {
 protected:
  TOwned<TEngineTable> Defined(const std::vector<const char*>& fields, const std::vector<const char*>& indexes) {
    auto table = NewTable("Made");
    for (const char* field : fields) table->FieldDefs().Add(TFieldDef::Parse(field));
    for (const char* index : indexes) table->IndexDefs().Add(TIndexDef::Parse(index));
    return table;
  }
  std::string Stored(TEngineTable& table) {
    const auto other = NewTable(table.TableName());
    other->FieldDefs().Update();
    other->IndexDefs().Update();
    return other->FieldDefs().Lines() + other->IndexDefs().Lines();
  }
};
IN_EVERY_WAY(TTableMaintenanceTest);

TEST_P(TTableMaintenanceTest, TablesAreMadeAsDefined) {
  struct TCase {
    std::vector<const char*> Indexes;
    const char* Stored;
  };
  const TCase cases[] = {{{"B=Name", "=Number ixPrimary ixUnique", "C=Number ixDescending"},
                          "=Number ixPrimary ixUnique\nB=Name\nC=Number ixDescending\n"},
                         {{"B=Name;Number ixUnique ixCaseInsensitive"}, "B=Name;Number ixUnique ixCaseInsensitive\n"},
                         {{}, ""}};
  for (const TCase& one : cases) {
    const auto table = Defined({"Number=ftAutoInc", "Name=ftString 20 required"}, one.Indexes);
    table->CreateTable();
    EXPECT_EQ(Stored(*table), std::string("Number=ftAutoInc\nName=ftString 20 required\n") + one.Stored);
    EXPECT_EQ(CodeOf([&] { table->CreateTable(); }), ENGINE_TABLEEXISTS);
    EXPECT_EQ(table->UserMajorVersion(), 1);
    EXPECT_EQ(table->BlobBlockSize(), 512);
    table->DeleteTable();
    EXPECT_FALSE(table->GetExists());
  }
  const auto wrong = Defined({"Number=ftInteger"}, {"=Nmber ixPrimary"});
  EXPECT_EQ(ErrorOf([&] { wrong->CreateTable(); }), "Field 'Nmber' not found");
  EXPECT_EQ(Files(folder, "Made"), std::vector<std::string>());
  EXPECT_TRUE(wrong->DBFlags().Empty());
}

TEST_P(TTableMaintenanceTest, FieldsOfTheComponentServeAsDefinitions) {
  const auto horses = Open();
  const auto table = NewTable("Made");
  const TOwned<TStringField> name(new TStringField(nullptr)), shown(new TStringField(nullptr));
  name->SetFieldName("Name");
  name->SetSize(12);
  name->SetDataSet(table.get());
  shown->SetFieldName("Shown");
  shown->SetFieldKind(fkCalculated);
  shown->SetDataSet(table.get());
  table->CreateTable();
  EXPECT_EQ(Stored(*table), "Name=ftString 12\n");
}

TEST_P(TTableMaintenanceTest, ValuesMoveWithTheirFields) {
  const auto table = Open();
  const auto notes = [](int i) { return std::string(600, static_cast<char>('a' + i)); };
  for (int i = 1; i <= 3; ++i) Append(*table, i, "Horse " + std::to_string(i), notes(i));
  EXPECT_EQ(ErrorOf([&] { table->AlterTable({}); }), "Cannot perform this operation on an open dataset");
  table->Close();

  auto& fields = table->RestructureFieldDefs();
  auto& indexes = table->RestructureIndexDefs();
  fields.Update();
  indexes.Update();
  EXPECT_TRUE(fields.Loaded());
  fields.Find("Fee").Name = "Price";
  fields.Delete(fields.IndexOf("Mark"));  // the last one: a new field must not take over its values
  fields.Add({.Name = "Colour", .FieldType = ftInteger, .Default = "7", .FieldNo = fields.NewFieldNo()});
  EXPECT_FALSE(fields.Loaded());
  indexes.Delete(indexes.IndexOf("ByBorn"));
  indexes.Add({.Name = "ByColour", .Fields = "Colour;Number", .Compression = 1});
  TTableProperties properties = table->Properties();
  properties.UserMajorVersion = 3;
  properties.UserMinorVersion = 4;
  properties.Description = "Of the stable";
  table->AlterTable(properties, 50);
  EXPECT_EQ(Files(folder, "Horses"), (std::vector<std::string>{".BBK", ".BLB", ".DAT", ".DBK", ".IBK", ".IDX"}));
  EXPECT_EQ(Stored(*table),
            "Number=ftInteger\nName=ftString 30\nBorn=ftDate\nPrice=ftCurrency\nNotes=ftMemo\nColour=ftInteger\n"
            "=Number ixPrimary ixUnique\nByName=Name ixCaseInsensitive\nByColour=Colour;Number\n");
  EXPECT_EQ(table->UserMajorVersion(), 3);
  EXPECT_EQ(table->UserMinorVersion(), 4);
  EXPECT_EQ(table->Description(), "Of the stable");
  EXPECT_EQ(table->LastAutoIncValue(), 50);

  // Once more, by the same lists.
  fields.Find("Notes").Name = "Remarks";
  fields.Delete(fields.IndexOf("Born"));
  table->AlterTable(properties, -1, true);
  fields.Add({.Name = "Mare", .FieldType = ftBoolean, .FieldNo = fields.NewFieldNo()});
  table->AlterTable(properties, -1, true);
  EXPECT_EQ(table->LastAutoIncValue(), 50);
  table->SetIndexName("ByColour");
  table->Open();
  for (int i = 1; i <= 3; ++i, table->Next()) {
    EXPECT_EQ(Number(*table), i);
    EXPECT_EQ(table->FieldByName("Name").AsString(), "Horse " + std::to_string(i));
    EXPECT_EQ(table->FieldByName("Remarks").AsString(), notes(i));
    EXPECT_EQ(table->FieldByName("Colour").AsInteger(), 7);
    EXPECT_TRUE(table->FieldByName("Mare").IsNull());
  }
  EXPECT_TRUE(table->Eof());
}

TEST_P(TTableMaintenanceTest, PropertiesAloneKeepTheStructure) {
  const auto table = Open();
  Append(*table, 1, "Apollo");
  table->Close();
  const std::string before = Stored(*table);
  table->AlterTable({.UserMajorVersion = 2, .Password = {}, .Description = {}, .BlobBlockSize = 128});
  EXPECT_EQ(Stored(*table), before);
  EXPECT_EQ(table->BlobBlockSize(), 128);
  table->Open();
  EXPECT_EQ(Number(*table), 1);
}

TEST_P(TTableMaintenanceTest, IndexesThatNobodyHasTouchedStay) {
  const auto table = NewTable("Horses");
  auto& fields = table->RestructureFieldDefs();
  const auto add_field = [&](const char* name) {
    fields.Add({.Name = name, .FieldType = ftInteger, .FieldNo = fields.NewFieldNo()});
    table->AlterTable(table->Properties(), -1, true);
  };
  fields.Update();
  fields.Find("Born").Name = "Birthday";
  add_field("Owner");
  EXPECT_THAT(Stored(*table), testing::EndsWith("Owner=ftInteger\n=Number ixPrimary ixUnique\n"
                                                "ByName=Name ixCaseInsensitive\nByBorn=Birthday\n"));

  // Another table is none of what was said about the first one.
  const auto made = Defined({"A=ftInteger", "B=ftInteger"}, {"=A ixPrimary ixUnique", "ByB=B"});
  made->CreateTable();
  const std::string before = Stored(*made);
  table->SetTableName("Made");
  table->AlterTable(table->Properties(), -1, true);
  EXPECT_EQ(Stored(*table), before);
  fields.Update();
  add_field("C");
  EXPECT_EQ(Stored(*table), "A=ftInteger\nB=ftInteger\nC=ftInteger\n=A ixPrimary ixUnique\nByB=B\n");

  table->RestructureIndexDefs().Clear();
  add_field("D");
  const std::string plain = "A=ftInteger\nB=ftInteger\nC=ftInteger\nD=ftInteger\n";
  EXPECT_EQ(Stored(*table), plain);

  // Whoever only takes indexes away has changed no field.
  table->RestructureIndexDefs().Add({.Name = "ByB", .Fields = "B"});
  table->AlterTable(table->Properties(), -1, true);
  EXPECT_EQ(Stored(*table), plain + "ByB=B\n");
  table->RestructureIndexDefs().Delete(0);
  table->AlterTable(table->Properties(), -1, true);
  EXPECT_EQ(Stored(*table), plain);
}

TEST_P(TTableMaintenanceTest, LossesAreAskedFor) {
  const auto table = Open();
  Append(*table, 1, "Apollo");
  Append(*table, 2, "Apollo");
  table->Close();
  table->RestructureFieldDefs().Update();
  table->RestructureIndexDefs().Update();
  table->RestructureIndexDefs()[1].Options += {ixUnique};
  EXPECT_EQ(CodeOf([&] { table->AlterTable(table->Properties()); }), ENGINE_KEYVIOL);
  std::string context;
  bool accept = false;
  table->OnDataLost = [&](TObject*, TDataLossCause cause, const std::string& what, bool& go_on, bool&) {
    EXPECT_EQ(cause, dlDuplicateKey);
    context = what;
    go_on = accept;
  };
  table->AlterTable(table->Properties());
  EXPECT_EQ(context, "ByName");
  table->Open();
  EXPECT_EQ(table->RecordCount(), 2);
  table->Close();
  accept = true;
  table->AlterTable(table->Properties());
  table->Open();
  EXPECT_EQ(table->RecordCount(), 1);
}

TEST_P(TTableMaintenanceTest, AfterARefusalValuesStillMoveWithTheirFields) {
  const auto table = Open();
  for (const int number : {1, 2}) {
    table->Append();
    table->SetFieldValues("Number;Name;Fee", {number, "Apollo", 10 * number});
    table->Post();
  }
  table->Close();
  table->OnDataLost = [](TObject*, TDataLossCause cause, const std::string&, bool& go_on, bool&) {
    go_on = cause != dlDuplicateKey;
  };
  TRestructureIndexDefs& indexes = table->RestructureIndexDefs();
  table->RestructureFieldDefs().Update();
  indexes.Update();
  indexes.Delete(indexes.IndexOf("ByBorn"));
  table->RestructureFieldDefs().Delete(table->RestructureFieldDefs().IndexOf("Born"));
  indexes.Add({.Name = "Once", .Fields = "Name", .Options = {ixUnique}});
  table->AlterTable(table->Properties(), -1, true);
  indexes.Delete(indexes.IndexOf("Once"));
  table->AlterTable(table->Properties(), -1, true);
  table->Open();
  EXPECT_FALSE(table->FindField("Born"));
  EXPECT_EQ(table->FieldValues("Number;Name;Fee"), (TVariants{1, "Apollo", TCurrency(10)}));
}

// Others may alter a table after its structure was loaded.
TEST_P(TTableMaintenanceTest, AListThatNobodyChangedTakesNoFieldAway) {
  const auto table = NewTable("Horses"), other = NewTable("Horses");
  table->RestructureFieldDefs().Update();
  table->RestructureIndexDefs().Update();
  other->RestructureFieldDefs().Update();
  other->RestructureFieldDefs().Add({.Name = "Email", .FieldType = ftString, .Size = 60, .FieldNo = 99});
  other->AlterTable(other->Properties(), -1, true);
  const std::string before = Stored(*table);
  EXPECT_THAT(before, testing::HasSubstr("Email"));
  table->AlterTable(table->Properties(), -1, true);
  EXPECT_EQ(Stored(*table), before);
  table->RestructureFieldDefs().Update();
  EXPECT_GE(table->RestructureFieldDefs().IndexOf("Email"), 0);
  table->RestructureFieldDefs().Insert(0, {.Name = "First", .FieldType = ftInteger, .FieldNo = 99});
  table->AlterTable(table->Properties(), -1, true);
  EXPECT_EQ(Stored(*table), "First=ftInteger\n" + before);
}

TEST_P(TTableMaintenanceTest, NothingIsLostWhereNobodyIsAsked) {
  const auto table = Open();
  Append(*table, 70000, "Apollo", "A long story");
  table->Close();
  const auto alter = [&](const std::function<void(TRestructureFieldDefs&)>& change) {
    table->RestructureFieldDefs().Update();
    table->RestructureIndexDefs().Update();
    change(table->RestructureFieldDefs());
    return ErrorOf([&] { table->AlterTable(table->Properties()); });
  };
  const std::string refused = " has values that do not fit its new definition";
  EXPECT_EQ(alter([](auto& fields) { fields.Find("Number").FieldType = ftSmallint; }), "Field 'Number'" + refused);
  EXPECT_EQ(alter([](auto& fields) { fields.Find("Name").Size = 5; }), "Field 'Name'" + refused);
  EXPECT_NE(alter([](auto& fields) { fields.Find("Born").Required = true; }), "no error");
  table->Open();
  EXPECT_EQ(table->FieldValues("Number;Name;Notes"), (TVariants{70000, "Apollo", "A long story"}));
  table->Close();
  EXPECT_EQ(alter([](auto& fields) { fields.Delete(fields.IndexOf("Notes")); }), "no error");
  table->Open();
  EXPECT_EQ(table->FieldValues("Number;Name"), (TVariants{70000, "Apollo"}));
}

TEST_P(TTableMaintenanceTest, DefinitionsAreChecked) {
  const auto table = NewTable("Horses");
  auto& fields = table->RestructureFieldDefs();
  fields.Update();
  struct TCase {
    TRestructureFieldDef Field;
    const char* Error;
  };
  const auto field = [](const char* name, TFieldType type, int size) {
    TRestructureFieldDef def;
    def.Name = name;
    def.FieldType = type;
    def.Size = size;
    return def;
  };
  const TCase cases[] = {
      {field("", ftInteger, 0), "Field name missing"},  {field("name", ftInteger, 0), "Duplicate field name 'name'"},
      {field("A", ftString, 0), "Invalid field size"},  {field("A", ftString, 251), "Invalid field size"},
      {field("A", ftInteger, 4), "Invalid field size"}, {field("A", ftBCD, 33), "Invalid field size"},
      {field("A", ftString, 250), "no error"},          {field("B", ftBCD, 32), "no error"}};
  for (const TCase& one : cases) EXPECT_EQ(ErrorOf([&] { fields.Add(one.Field); }), one.Error);
  EXPECT_EQ(fields.Count(), 8);
  EXPECT_EQ(ErrorOf([&] { fields.Find("Colour"); }), "Field 'Colour' not found");
  fields.Update();
  EXPECT_EQ(fields.Count(), 6);
  table->RestructureIndexDefs().Update();
  EXPECT_EQ(ErrorOf([&] { table->RestructureIndexDefs().Add({.Name = "byname"}); }), "Duplicate index name 'byname'");
}

TEST_P(TTableMaintenanceTest, RepairsSayWhatTheyFind) {
  const auto table = Open();
  for (int i = 0; i < 500; ++i) Append(*table, i, "Horse");
  EXPECT_EQ(ErrorOf([&] { table->RepairTable(); }), "Cannot perform this operation on an open dataset");
  table->Close();
  int steps = 0;
  std::string log;
  table->OnRepairProgress = [&](TObject* sender, const std::string&, int) { steps += sender == table.get(); };
  table->OnRepairLog = [&](TObject*, const std::string& line) { log += line + "\n"; };
  EXPECT_TRUE(table->RepairTable());
  EXPECT_GT(steps, 0);
  {
    TOSFile file;  // a key of the index
    ASSERT_TRUE(file.Open(folder.Native + "Horses.IDX", true));
    const std::string noise(64, '\x55');
    ASSERT_TRUE(file.Write(file.GetSize() / 2, noise.data(), 64));
  }
  log.clear();
  EXPECT_FALSE(table->RepairTable());
  EXPECT_FALSE(log.empty());
  EXPECT_TRUE(table->RepairTable());
  table->Open();
  EXPECT_EQ(table->RecordCount(), 500);
  const auto other = NewTable("Horses");
  EXPECT_EQ(CodeOf([&] { other->RepairTable(); }), ENGINE_OSEACCES);
  table->Close();
  other->UpgradeTable();  // has nothing to do
  EXPECT_TRUE(other->DBFlags().Empty());
}

// --- Tables that make themselves -------------------------------------------------------------------------------------

class TAutoTableTest : public TSessionTest {
 protected:
  TOwned<TmeEngineTable> Auto(const std::string& index = "") {
    TOwned<TmeEngineTable> table(new TmeEngineTable(nullptr));
    table->SetDatabaseName("Data");
    table->SetTableName("Users");
    table->SetAutoCreate(true);
    table->SetIndexName(index);
    table->SetNewUserMajorVersion(3);
    table->SetNewUserMinorVersion(4);
    table->SetNewBlobBlockSize(128);
    table->FieldDefs().SetLines("User=ftString 30 required\nUserNum=ftAutoInc\n");
    table->IndexDefs().SetLines("=User ixPrimary ixUnique ixCaseInsensitive\nByNum=UserNum\n");
    return table;
  }
  static void AppendUser(TDataSet& table, const char* name) {
    table.Append();
    table.FieldByName("User").SetAsString(name);
    table.Post();
  }
};

TEST_F(TAutoTableTest, AMissingTableIsCreatedOnce) {
  const auto table = Auto("ByNum");
  table->OpenUp();
  EXPECT_EQ(table->UserMajorVersion(), 3);
  EXPECT_EQ(table->UserMinorVersion(), 4);
  EXPECT_EQ(table->BlobBlockSize(), 128);
  AppendUser(*table, "Zoe");
  AppendUser(*table, "Anna");
  EXPECT_EQ(Files(folder, "Users"), (std::vector<std::string>{".DAT", ".IDX"}));
  table->Close();

  // One with other definitions stays as it is.
  const auto other = Auto();
  other->FieldDefs().SetLines("Cow=ftString 30\n");
  other->IndexDefs().SetLines("=Cow ixPrimary\n");
  other->SetNewUserMajorVersion(9);
  other->OpenUp();
  EXPECT_EQ(other->UserMajorVersion(), 3);
  EXPECT_EQ(other->FieldByName("User").AsString(), "Anna");

  const auto missing = Auto();
  missing->SetTableName("Cows");
  missing->SetAutoCreate(false);
  EXPECT_EQ(CodeOf([&] { missing->OpenUp(); }), ENGINE_OSENOENT);
  EXPECT_FALSE(missing->GetExists());
}

// A program that is killed while it makes its tables starts the next time.
TEST_F(TAutoTableTest, AKilledCreationIsDoneAgain) {
  int killed = 0;
  for (int allowed = 0, ended = 0; !ended; ++allowed, ++killed) {
    const int child = fork();
    if (child == 0) {
      int left = allowed;
      SetWriteHook([&](int count) { return left-- > 0 ? count : (_exit(0), 0); });
      Auto()->OpenUp();
      _exit(1);
    }
    waitpid(child, &ended, 0);
    const auto table = Auto("ByNum");
    ASSERT_EQ(ErrorOf([&] { table->OpenUp(); }), "no error") << allowed;
    ASSERT_EQ(table->UserMinorVersion(), 4) << allowed;
    ASSERT_EQ(table->FieldCount(), 2) << allowed;
    table->Close();
    table->DeleteTable();
  }
  EXPECT_GT(killed, 5);
}

TEST_F(TAutoTableTest, ItsFolderIsCreatedToo) {
  const auto table = Auto();
  table->SetDatabaseName(folder.Path + "New");
  table->OpenUp();
  EXPECT_TRUE(std::filesystem::exists(folder.Native + "New/Users.DAT"));
  const auto lost = Auto();
  lost->SetDatabaseName(folder.Path + "No\\Such");
  EXPECT_EQ(CodeOf([&] { lost->OpenUp(); }), ENGINE_OSENOENT);
  EXPECT_FALSE(std::filesystem::exists(folder.Native + "No"));
  lost->SetDatabaseName("Dtaa");  // misspelt
  EXPECT_EQ(CodeOf([&] { lost->OpenUp(); }), ENGINE_OSENOENT);
  EXPECT_FALSE(std::filesystem::exists("Dtaa"));
}

TEST_F(TAutoTableTest, OneComponentMakesDifferentTables) {
  const auto table = Auto();
  table->OpenUp();
  table->Close();
  table->SetTableName("Cows");
  table->FieldDefs().SetLines("Cow=ftString 30\n");
  table->IndexDefs().SetLines("=Cow ixPrimary\n");
  table->OpenUp();
  EXPECT_EQ(table->FieldDefs().Lines(), "Cow=ftString 30\n");
  EXPECT_TRUE(table->FindField("Cow"));
  table->Close();
  table->SetTableName("Calves");
  table->IndexDefs().SetLines("");
  table->OpenUp();
  EXPECT_EQ(table->IndexDefs().Lines(), "");
}

TEST_F(TAutoTableTest, ATableThatNeverHadIndexesIsOpenedAsItIs) {
  const auto plain = NewTable("Users");
  plain->FieldDefs().SetLines("Other=ftInteger\n");
  plain->CreateTable();
  plain->RepairTable();
  const auto users = Auto();
  users->OpenUp();
  EXPECT_EQ(users->Fields().at(0)->FieldName(), "Other");
  users->IndexDefs().Update();
  EXPECT_EQ(users->IndexDefs().IndexOf("ByNum"), -1);
}

// Only new checks are a reason to refuse a new structure.
TEST_F(TAutoTableTest, ARecordThatBrokeItsCheckBeforeStays) {
  const auto users = Auto();
  users->OpenUp();
  for (const char* name : {"Anna", "Bea"}) AppendUser(*users, name);
  users->Close();
  const std::string data = folder.Native + "Users.DAT";
  WriteFile(data, ReplaceText(ReadFile(data),
                              "\x01"
                              "Anna",
                              std::string(5, '\0')));
  auto& fields = users->RestructureFieldDefs();
  fields.Update();
  users->RestructureIndexDefs().Update();
  fields.Add({.Name = "Age", .FieldType = ftInteger, .FieldNo = fields.NewFieldNo()});
  users->AlterTable(users->Properties(), -1, true);
  users->Open();
  EXPECT_EQ(users->RecordCount(), 2);
}

TEST_F(TAutoTableTest, OfTwoRecordsWithOneKeyNoneGoesUnasked) {
  enum { FileLost, FileLostAndRepaired, RootPageWrong };
  for (const auto damage : {FileLost, FileLostAndRepaired, RootPageWrong}) {
    auto users = Auto();
    users->OpenUp();
    for (const char* name : {"Anna", "Anne", "Bea"}) AppendUser(*users, name);
    users->Close();
    const std::string data = folder.Native + "Users.DAT", index = folder.Native + "Users.IDX";
    WriteFile(data, ReplaceText(ReadFile(data), "Anne", "Anna"));
    if (damage == RootPageWrong) {
      TIndexHeader header;
      std::string bytes = ReadFile(index);
      header.ReadFrom(bytes.data());
      header.Descs[1].RootPage = 9999;
      header.WriteTo(bytes.data());
      WriteFile(index, bytes);
    } else {
      DeleteFile(index);
    }
    if (damage != FileLost) NewTable("Users")->RepairTable();

    users = Auto();
    users->OnDataLost = [](auto&&...) {};  // would let it go
    EXPECT_EQ(CodeOf([&] { users->OpenUp(); }), ENGINE_KEYVIOL) << damage;
    users->RepairAsDescribed();
    users->OpenUp();
    EXPECT_EQ(users->RecordCount(), 2);
    EXPECT_EQ(users->FieldByName("UserNum").AsInteger(), 1) << "the earlier one stays";
    EXPECT_EQ(CodeOf([&] { AppendUser(*users, "Bea"); }), ENGINE_KEYVIOL) << "it has its key";
    EXPECT_TRUE(FileExists(folder.Native + "Users~" + std::to_string(2 * damage + 1) + ".DBK")) << "with both";
    users->Cancel();
    users->Close();
    users->DeleteTable();
  }
}

TEST_F(TAutoTableTest, MakingLostIndexesMayBeCutOffAnywhere) {
  auto users = Auto();
  users->OpenUp();
  for (const char* name : {"Anna", "Bea"}) AppendUser(*users, name);
  users->Close();
  for (int allowed = 0, left = -1; left < 0; ++allowed) {
    DeleteFile(folder.Native + "Users.IDX");
    left = allowed;
    SetWriteHook([&](int count) { return --left >= 0 ? count : 0; });
    ErrorOf([&] { Auto()->OpenUp(); });
    SetWriteHook(nullptr);
    users = Auto("ByNum");
    ASSERT_EQ(ErrorOf([&] { users->OpenUp(); }), "no error") << allowed;
    EXPECT_TRUE(users->FindKey({2})) << allowed;
    users->Close();
  }
}

// Such a file may be there since a program was killed in the middle of its work.
TEST_F(TAutoTableTest, ARepairIsStoppedByNoWorkFile) {
  const auto users = Auto();
  users->OpenUp();
  AppendUser(*users, "Anna");
  users->Close();
  WriteFile(folder.Native + "0.DAT", "left");
  users->RepairAsDescribed();
  EXPECT_EQ(ReadFile(folder.Native + "0.DAT"), "left");
  users->Open();
  EXPECT_EQ(users->RecordCount(), 1);
}

TEST_F(TAutoTableTest, ARepairKeepsTheRecordsOfATableFromBeforeItsFirstMemo) {
  const auto older = Auto();
  older->OpenUp();
  AppendUser(*older, "Anna");
  older->Close();
  const auto users = Auto();
  users->SetNewUserMinorVersion(5);
  users->FieldDefs().SetLines("User=ftString 30 required\nUserNum=ftAutoInc\nNotes=ftMemo\n");
  users->RepairAsDescribed();
  users->Open();
  EXPECT_EQ(users->RecordCount(), 1);
}

// Read with more fields or with less, the file would have a record where the number 4 stands in it.
TEST_F(TAutoTableTest, ARepairTakesNoNumberForARecord) {
  constexpr int rows = 1450;
  const auto make = [&](int fields) {
    auto table = Auto();
    std::string lines;
    for (int i = 1; i <= fields; ++i) lines += "Number" + std::to_string(i) + "=ftInteger\n";
    table->FieldDefs().SetLines(lines);
    table->IndexDefs().Clear();
    return table;
  };
  for (const auto& [stored, described, header] : {std::tuple(1, 2, true), {1, 2, false}, {3, 1, true}}) {
    SCOPED_TRACE(std::to_string(stored) + (header ? "" : " without a header"));
    const auto table = make(stored), other = make(described);
    table->OpenUp();
    for (int row = 0; row < rows; ++row) {
      table->Append();
      for (TField* field : table->Fields()) field->SetAsInteger(4);
      table->Post();
    }
    table->Close();
    const std::string file = folder.Native + "Users.DAT";
    if (!header) WriteFile(file, ReadFile(file).replace(0, 127, 127, '\0'));
    other->RepairAsDescribed();
    other->Open();
    EXPECT_EQ(other->RecordCount(), rows);
    other->Close();
    other->DeleteTable();
  }
}

TEST_F(TAutoTableTest, ARepairNeedsNoDescription) {
  const auto users = Auto();
  users->OpenUp();
  AppendUser(*users, "Anna");
  users->Close();
  const TOwned<TmeEngineTable> plain(new TmeEngineTable(nullptr));
  plain->SetDatabaseName("Data");
  plain->SetTableName("Users");
  plain->SetAutoCreate(true);
  for (int times = 0; times < 2; ++times) {  // the second time it knows the fields of the file
    plain->RepairAsDescribed();
    plain->OpenUp();
    EXPECT_EQ(plain->FieldByName("User").AsString(), "Anna");
    plain->Close();
  }
  plain->IndexDefs().Update();
  EXPECT_EQ(plain->IndexDefs().Count(), 2);
}

// Whether the component would make the table scrambled or plain.
TEST_F(TAutoTableTest, ARepairKeepsTheRecordsOfAScrambledTable) {
  GetDefaultSession().AddPassword("Secret");
  const auto scrambled = Auto(), plain = Auto();
  scrambled->SetNewEncrypted(true);
  scrambled->SetNewPassword("Secret");
  scrambled->OpenUp();
  scrambled->Close();
  scrambled->RepairAsDescribed();  // an empty one
  scrambled->Open();
  AppendUser(*scrambled, "Anna");
  scrambled->Close();
  for (const auto& users : {scrambled.get(), plain.get()}) {
    users->RepairAsDescribed();
    users->Open();
    EXPECT_EQ(users->RecordCount(), 1);
    users->Close();
  }
}

TEST_F(TAutoTableTest, ARepairBringsKeyCountsBack) {
  const auto users = Auto();
  users->OpenUp();
  for (int i = 0; i < 400; ++i) AppendUser(*users, std::to_string(1000 + i).c_str());
  users->Close();
  std::string bytes = ReadFile(folder.Native + "Users.IDX");
  bytes[114] = 1;
  WriteFile(folder.Native + "Users.IDX", bytes);
  EXPECT_FALSE(users->RepairTable());
  EXPECT_TRUE(users->RepairTable());
  users->Open();
  users->Last();
  EXPECT_EQ(users->RecNo(), 400);
}

TEST_F(TAutoTableTest, LostIndexesComeBack) {
  const auto users = Auto();
  users->OpenUp();
  AppendUser(*users, "Anna");
  AppendUser(*users, "Bea");
  users->Close();
  enum { Nothing, Opened, Repaired };
  for (const auto meanwhile : {Nothing, Opened, Repaired}) {
    std::filesystem::remove(folder.Native + "Users.IDX");
    const auto other = NewTable("Users");
    if (meanwhile == Opened) other->Open();
    if (meanwhile == Repaired) other->RepairTable();
    other->Close();
    const auto again = Auto("ByNum");
    again->OpenUp();
    EXPECT_TRUE(again->FindKey({2}));
    EXPECT_EQ(again->FieldByName("User").AsString(), "Bea");
    again->SetIndexName("");
    EXPECT_TRUE(again->FindKey({"anna"}));
    EXPECT_EQ(again->UserMinorVersion(), 4);
    again->Close();
    EXPECT_TRUE(again->RepairTable());
  }
}

}  // namespace
