/*
 * Puts table designs through creating, renaming, emptying, sorting and deleting, and checks the
 * error codes, the completed descriptions and what is left on disk. Creating, renaming and
 * deleting are called on a cursor that is not open, as the engine demands, and the result is then
 * looked at through one opened afresh. Emptying and sorting need an open cursor that has the table
 * to itself.
 */
#include "db/cursor/whole_table_testing.h"

namespace {

class Definitions : public TWholeTableTest {
 protected:
  static TTableDesign Design() {
    TTableDesign design;
    // Assigns the base part alone; what TTableDesign adds to it keeps its defaults.
    static_cast<TTableDefinition&>(design) = Notes();
    return design;
  }
  // A design is checked before the table is looked for, so a case gets its own error and not
  // ENGINE_TABLEEXISTS, even if one before it had made the table.
  int CodeOfCreating(const std::function<void(TTableDesign&)>& change) {
    TTableDesign design = Design();
    change(design);
    return CodeOf([&] { Closed()->CreateTable(design, false); });
  }
};

TEST_F(Definitions, AreRefusedWhenTheyMakeNoTable) {
  struct TCase {
    int Code;
    std::function<void(TTableDesign&)> Change;
  };
  // Where a change breaks two rules, the order of the checks decides: 31 indexes named X also
  // clash by name, but their number is looked at first. The names of 31 and 30 letters clash
  // because the longer one is cut. The swapped numbers still differ, which is enough for
  // CheckFieldDefs, and are refused in DesignToCreate.
  const std::vector<TCase> cases = {
      {ENGINE_INVALIDPASSWORD, [](auto& d) { d.Properties.Encrypted = true; }},
      {ENGINE_INVALIDPASSWORD,
       [](auto& d) { d.Properties.Encrypted = true, d.Properties.Password = "0123456789abcdef"; }},
      {ENGINE_CANNOTLOADLDDRV, [](auto& d) { d.Properties.LanguageID = 0x3FF; }},
      {ENGINE_BLOBLIMIT, [](auto& d) { d.Properties.BlobBlockSize = 63; }},
      {ENGINE_INVALIDFIELDNAME, [](auto& d) { d.Fields[1].Name = " "; }},
      {ENGINE_INVALIDFIELDNAME, [](auto& d) { d.Fields[1].Name = "1st"; }},
      {ENGINE_INVALIDFIELDNAME, [](auto& d) { d.Fields[1].Name = " name"; }},
      {ENGINE_INVALIDFIELDNAME,
       [](auto& d) { d.Fields[1].Name = std::string(31, 'a'), d.Fields[2].Name = std::string(30, 'a'); }},
      {ENGINE_INVALIDFLDTYPE, [](auto& d) { d.Fields[1].Number = 1; }},
      {ENGINE_INVALIDFLDTYPE, [](auto& d) { std::swap(d.Fields[1].Number, d.Fields[3].Number); }},
      {ENGINE_INVALIDFLDTYPE, [](auto& d) { d.Fields[1].Type = eftNone; }},
      {ENGINE_INVALIDFLDTYPE, [](auto& d) { d.Fields[2].Size = 0; }},
      {ENGINE_INVALIDFLDTYPE, [](auto& d) { d.Fields[2].Size = 251; }},
      {ENGINE_INVALIDFLDTYPE, [](auto& d) { d.Fields[3].Computed = true; }},
      {ENGINE_INVALIDVCHKSTRUCT, [](auto& d) { d.Fields[3].Minimum = "old"; }},
      {ENGINE_INDEXLIMIT, [](auto& d) { d.Secondary.resize(31, Index("X", {1})); }},
      {ENGINE_INVALIDINDEXNAME, [](auto& d) { d.Secondary[0].Name = "!"; }},
      {ENGINE_INDEXEXISTS, [](auto& d) { d.Secondary[0].Name = " byage "; }},
      {ENGINE_INVALIDIDXDESC, [](auto& d) { d.Secondary[0].FieldNumbers = {9}; }},
      {ENGINE_INVALIDIDXDESC,
       [](auto& d) {
         d.Secondary[0].FieldNumbers = {2, 0, 3};
       }},
      {ENGINE_INVALIDIDXDESC,
       [](auto& d) {
         // Since an empty key is allowed here, the gap has to be noticed before the 0 is taken for
         // the end, or field 2 would be dropped silently.
         d.Primary.FieldNumbers = {0, 2}, d.AllowNoPrimaryKey = true;
       }},
      {ENGINE_SEARCHCOLREQD, [](auto& d) { d.Secondary[0].FieldNumbers = {5}; }},
      {ENGINE_INVALIDKEY, [](auto& d) { d.Secondary[0].FieldNumbers = {}; }},
      {ENGINE_INVALIDKEY, [](auto& d) { d.Primary.FieldNumbers = {}; }},
      {ENGINE_SEARCHCOLREQD, [](auto& d) { d.Text.FieldNumbers = {2}; }},
  };
  for (std::size_t i = 0; i < cases.size(); ++i) EXPECT_EQ(CodeOfCreating(cases[i].Change), cases[i].Code) << i;
  EXPECT_FALSE(database->TableExists("Notes", false));
}

TEST_F(Definitions, AreCompletedAndStored) {
  TTableDesign design = Design();
  design.Fields[1].Size = 77;  // of a number
  design.Fields[1].Offset = 1;
  design.Primary = {};
  design.AllowNoPrimaryKey = true;
  // These replace the usual stop words, and the repeated one is stored once, hence the count of 2
  // below.
  design.StopWords = {"horse", "the", "horse"};
  design.IncludeChars.Add('-');
  Closed()->CreateTable(design, false);
  const auto notes = Open("Notes");
  EXPECT_TRUE(notes->HasInternalPrimaryIndex());
  EXPECT_EQ(notes->GetTableFieldDesc(2).Size, 0);
  // The offset of 1 given above is overwritten. Field 2 starts right behind the record header
  // because field 1, an auto-increment one, takes no room of its own.
  EXPECT_EQ(notes->GetTableFieldDesc(2).Offset, RecordHeaderSize);
  EXPECT_EQ(notes->GetIndexDesc(1).KeySize, 22);
  EXPECT_EQ(notes->GetIndexDesc(2).KeySize, 5 + 4);
  EXPECT_EQ(notes->GetTextIndexParams().StopWords.Count(), 2);
  EXPECT_TRUE(notes->GetTextIndexParams().IncludeChars.Has('-'));
  EXPECT_FALSE(notes->GetTextIndexParams().SpaceChars.IsEmpty());
}

TEST_F(Definitions, TablesAreRenamedAndDeletedWithTheirPassword) {
  TTableDesign design = Design();
  design.Properties.Encrypted = true;
  design.Properties.Password = "Secret";
  session.AddPassword("Secret");
  Closed()->CreateTable(design, false);
  session.RemovePassword("Secret");
  Closed()->CreateTable(design, true);  // nothing of the old one is read
  session.AddPassword("Secret");
  AppendNote(*Open("Notes"), 1, "One");
  EXPECT_EQ(CodeOf([&] { Closed()->CreateTable(design, false); }), ENGINE_TABLEEXISTS);

  session.RemovePassword("Secret");
  // CheckPassword reads the header, which fails without the password. It passes over
  // ENGINE_READERR alone, so this error stops the call before the directory is asked to rename.
  EXPECT_EQ(CodeOf([&] { Closed()->RenameTable("Other"); }), ENGINE_NOTSUFFTABLERIGHTS);
  EXPECT_EQ(CodeOf([&] { Closed()->DeleteTable(); }), ENGINE_NOTSUFFTABLERIGHTS);

  session.AddPassword("Secret");
  EXPECT_EQ(Open("Notes")->GetRecordCount(), 1);
  Closed()->RenameTable("Other");
  EXPECT_FALSE(database->TableExists("Notes", false));
  Closed("Other")->RenameToBackup();
  EXPECT_TRUE(std::filesystem::exists(folder.Native + "Other.DBK"));
  Closed()->CreateTable(Design(), false);
  Closed()->CreateTable(Design(), true);
  Closed()->DeleteTable();
  EXPECT_FALSE(database->TableExists("Notes", false));
}

// Wherever the renaming stops, just one of the two names may exist, with its contents unchanged. A
// table still under its old name is renamed again, which must work in spite of what the stopped
// attempt left behind.
TEST_F(Definitions, ARenamingIsDoneOrNotWhereverItIsStopped) {
  CreateNotes();
  const std::string before = ContentsNow();
  int old_ones = 0, new_ones = 0;
  StopEverywhere([&] { Closed()->RenameTable("Other"); },
                 [&](const std::string& where) {
                   const bool is_old = database->TableExists("Notes", false);
                   ++(is_old ? old_ones : new_ones);
                   EXPECT_NE(is_old, database->TableExists("Other", false)) << where;
                   EXPECT_EQ(ContentsNow(is_old ? "Notes" : "Other"), before) << where;
                   if (is_old) Closed()->RenameTable("Other");
                   EXPECT_EQ(ContentsNow("Other"), before) << where;
                 });
  // Both outcomes have to occur several times, or the stops would have missed one side of the
  // moment at which the new name takes effect.
  EXPECT_GT(old_ones, 3);
  EXPECT_GT(new_ones, 3);

  // Earlier versions moved the files one by one.
  std::filesystem::rename(folder.Native + "Notes.BLB", folder.Native + "Other.BLB");
  // One file already bears the new name and the others the old one; the renaming has to accept
  // that and lose nothing.
  Closed()->RenameTable("Other");
  EXPECT_EQ(ContentsNow("Other"), before);
}

TEST_F(Definitions, EmptyingKeepsThemAll) {
  TTableDesign design = Design();
  design.StopWords = {"horse"};
  Closed()->CreateTable(design, false);
  {
    const auto notes = Open("Notes");
    for (int i = 1; i <= 5; ++i) AppendNote(*notes, i, "N" + std::to_string(i));
    // EmptyTable asks for exclusive access before it changes anything.
    EXPECT_EQ(CodeOf([&] { notes->EmptyTable(); }), ENGINE_NEEDEXCLACCESS);
  }
  {
    const auto notes = Closed();
    notes->OpenCursor();
    notes->EmptyTable();
    EXPECT_EQ(notes->GetRecordCount(), 0);
    EXPECT_TRUE(notes->IsBOF() && notes->IsEOF());
    AppendNote(*notes, 7, "Seven");
    EXPECT_EQ(Numbers(*notes), std::vector<int>{7});
  }
  EXPECT_TRUE(Closed()->VerifyRepairTable(true, false, false));
  // The one word is the design's. EmptyTable loads the text parameters before it empties the index
  // file, and they are written back when the cursor closes, which is why the block above had to
  // end first.
  EXPECT_EQ(Open("Notes")->GetTextIndexParams().StopWords.Count(), 1);
}

TEST_F(Definitions, ResultTablesAreSorted) {
  TTableDesign design;
  static_cast<TTableDefinition&>(design) = Horses();
  // SortRecords returns at once if the table has an index or a primary key of its own, so both are
  // taken away.
  design.Primary = {};
  design.Secondary.clear();
  design.AllowNoPrimaryKey = true;
  for (const bool distinct : {false, true}) {
    TLocalCursor result(database);
    result.SetTableName("Result");
    result.SetExclusive(true);
    result.SetTemporary(true);
    result.CreateTable(design, false);
    result.OpenCursor();
    for (const int number : {3, 1, 2, 1}) Append(result, number, "H", number);
    const TFieldDesc by[] = {result.GetTableFieldDesc(1)};
    TRecordSort sort;
    sort.Fields = by;
    sort.Distinct = distinct;
    // Without Distinct the count stays at 4, and the system index can be kept if the identities
    // already ran from 1 to 4. With it, one of the two records numbered 1 goes, and the index is
    // rebuilt for 3.
    result.SortRecords(sort);
    EXPECT_EQ(Numbers(result), distinct ? (std::vector<int>{1, 2, 3}) : (std::vector<int>{1, 1, 2, 3}));
    EXPECT_EQ(result.GetRecordCount(), distinct ? 3 : 4);
    Append(result, 9, "Last", 9);
    EXPECT_EQ(Numbers(result).back(), 9);
  }
}

}  // namespace
