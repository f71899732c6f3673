#include "db/cursor/local_cursor.h"

#include "db/cursor/cursor_testing.h"

namespace {

class Cursors : public TCursorTest {
 protected:
  void SetUp() override {
    Create(Horses());
    const auto horses = Open();
    for (int i = 1; i <= 9; ++i) Append(*horses, i, "Star", 10 - i);
  }
};

TEST_F(Cursors, KeepTheirSettingsWhileOpen) {
  const auto horses = Open();
  EXPECT_EQ(CodeOf([&] { horses->SetTableName("Users"); }), ENGINE_TABLEOPEN);
  EXPECT_EQ(CodeOf([&] { horses->SetExclusive(true); }), ENGINE_TABLEOPEN);
  EXPECT_EQ(CodeOf([&] { horses->SetReadOnly(true); }), ENGINE_TABLEOPEN);
  EXPECT_EQ(CodeOf([&] { horses->SetInMemory(true); }), ENGINE_TABLEOPEN);
  EXPECT_FALSE(horses->IsExclusive() || horses->IsReadOnly() || horses->IsInMemory());
  EXPECT_EQ(horses->GetTableName(), "Horses");

  horses->OnUpgradeLog = horses->OnRepairLog = [](TDataCursor&, const std::string&) {};
  horses->CloseCursor();
  horses->CloseCursor();
  EXPECT_TRUE(horses->OnUpgradeLog);
  EXPECT_FALSE(horses->OnRepairLog);
  horses->OpenCursor();
  EXPECT_EQ(Numbers(*horses).size(), 9u);
}

TEST_F(Cursors, AreCloned) {
  const auto horses = Open("Horses", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
  EXPECT_EQ(CodeOf([&] { Open(); }), ENGINE_OSEACCES);
  horses->SetIndexName("ByAge");
  TTestRow from(*horses);
  horses->SetRangeToRecords(from.Set("Age", 3).Data(), 1, nullptr, 0);
  horses->ActivateFilter(&horses->AddFilter([](TDataCursor&, const std::uint8_t*, int n) { return n != 6; }, {}));
  horses->SetToBegin();
  horses->MoveBy(2);
  const std::vector<int> shown = {7, 5, 4, 3, 2, 1};

  const auto clone = horses->Clone();
  EXPECT_EQ(clone->GetPhysicalRecordNumber(), 4);
  EXPECT_EQ(clone->GetIndexName(), "ByAge");
  EXPECT_EQ(Numbers(*clone), shown);
  EXPECT_EQ(horses->GetPhysicalRecordNumber(), 4);
  Append(*clone, 20, "Comet", 5);
  EXPECT_EQ(horses->GetRecordCount(), 6);  // until its next operation
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{7, 5, 20, 4, 3, 2, 1}));
  horses->SetToBegin();
  EXPECT_TRUE(horses->Clone()->IsBOF());
}

TEST_F(Cursors, AskForThePasswordOfAScrambledTable) {
  TTableDefinition definition = Horses();
  definition.Properties.Encrypted = true;
  definition.Properties.Password = "oats";
  definition.Properties.Description = "What they eat";
  Create(definition, "Secret");

  TLocalCursor secret(database);
  secret.SetTableName("Secret");
  EXPECT_EQ(CodeOf([&] { secret.OpenCursor(); }), ENGINE_NOTSUFFTABLERIGHTS);
  EXPECT_FALSE(secret.IsOpen());
  int asked = 0;
  secret.OnPassword = [&](TDataCursor&) {
    session.AddPassword(asked == 0 ? "hay" : "oats");
    return ++asked < 5;
  };
  EXPECT_EQ(secret.GetTableDescription(), "What they eat");
  EXPECT_EQ(asked, 2);
  secret.OpenCursor();
  EXPECT_EQ(secret.GetTablePassword(), "oats");
  EXPECT_EQ(secret.GetTableDescription(), "What they eat");
}

TEST_F(Cursors, OpenTablesThatNobodyMayWriteForReading) {
  for (const char* extension : {".DAT", ".IDX"})
    std::filesystem::permissions(folder.Native + "Horses" + extension, std::filesystem::perms::owner_read);
  const auto horses = Open();
  EXPECT_EQ(Numbers(*horses).size(), 9u);
  EXPECT_TRUE(horses->IsReadOnly());
  EXPECT_EQ(CodeOf([&] { Append(*horses, 20, "Comet", 5); }), ENGINE_OSEACCES);
}

TEST_F(Cursors, AreClosedWhateverFails) {
  const auto horses = Open("Horses", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
  Append(*horses, 20, "Comet", 5);
  SetWriteHook([](int) { return 0; });  // the disk is full
  EXPECT_EQ(CodeOf([&] { horses->CloseCursor(); }), ENGINE_WRITEERR);
  SetWriteHook({});
  EXPECT_FALSE(horses->IsOpen());
  horses->OpenCursor();
  EXPECT_EQ(Numbers(*horses).size(), 9u);
}

// A session may end before its cursors.
TEST_F(Cursors, CloseWithTheirSession) {
  std::unique_ptr<TLocalCursor> horses;
  {
    TDataSession other;
    horses = std::make_unique<TLocalCursor>(other.OpenDatabase("", folder.Path));
    horses->SetTableName("Horses");
    horses->OpenCursor();
  }
  EXPECT_FALSE(horses->IsOpen());
  EXPECT_EQ(CodeOf([&] { horses->OpenCursor(); }), ENGINE_OSENOENT);
}

}  // namespace
