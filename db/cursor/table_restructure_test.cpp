/*
 * Builds small tables in a test folder, gives each a changed design through CopyRestructureTable,
 * and compares what can be read afterwards with what was there before. The fixture's Run makes the
 * call and turns the cursor's events into two lists, losses and progress, which the tests then
 * check. A test sets the flags that answer questions about lost data before it calls Run. Later
 * tests break off the work by refusing writes or stopping it at many points, and expect either the
 * old table or the complete new one.
 */
#include <chrono>

#include "db/cursor/whole_table.h"
#include "db/cursor/whole_table_testing.h"
#include "platform/core/text.h"

namespace {

// One question put to OnDataLost. The defaulted comparison lets a test compare whole vectors, so
// the order of the losses counts as well as their number.
struct TLoss {
  TDataLoss Cause;
  std::string Context;
  bool operator==(const TLoss&) const = default;
};

class Restructure : public TWholeTableTest {
 protected:
  // Each call takes a new closed cursor, so handlers never carry over from one run to the next,
  // but losses and progress keep growing until a test clears them. With no_backup false the
  // replaced files stay behind as .DBK, .IBK and .BBK.
  void Run(const TTableDesign& design, bool no_backup = true, const std::string& name = "Notes") {
    const auto cursor = Closed(name);
    // Without a handler nobody can agree to a loss, and the call fails instead: duplicates then
    // end in ENGINE_KEYVIOL.
    if (asks) {
      cursor->OnDataLost = [this](TDataCursor&, TDataLoss cause, const std::string& context, bool& go_on, bool& stop) {
        losses.push_back({cause, context});
        go_on = goes_on;
        stop = stops_asking;
      };
    }
    cursor->OnRestructureProgress = [this](TDataCursor&, int percent) { progress.push_back(percent); };
    cursor->CopyRestructureTable(design, no_backup);
    EXPECT_FALSE(cursor->IsOpen());
  }

  // Adds City as the second field. A field's Number says which old field its values come from; 77
  // belongs to none, so City counts as new and each record gets its default, Rome.
  static TTableDesign WithCity(TTableDesign design) {
    TFieldDesc city = Field("City", eftString, 10);
    city.Number = 77;
    city.Default = "Rome";
    design.Fields.insert(design.Fields.begin() + 1, city);
    return design;
  }

  bool FileExists(const char* name) { return std::filesystem::exists(folder.Native + name); }

  // Run looks at asks once, when it sets up the cursor. The other two are read at each question,
  // as the answers given back to the engine.
  bool asks = false, goes_on = true, stops_asking = false;
  std::vector<TLoss> losses;
  std::vector<int> progress;
};

TEST_F(Restructure, KeepsAllValuesWhenFieldsComeGoAndMove) {
  CreateNotes();
  const std::string before = ContentsNow();
  Run(WithCity(DesignOf()), false);
  EXPECT_EQ(ContentsNow(), before);
  EXPECT_EQ(progress.back(), 100);
  EXPECT_TRUE(NoWorkIsLeft());
  {
    const auto notes = Open("Notes");
    // The table has room for 12 records, two of them deleted. A copy takes only the 10 live ones
    // along.
    EXPECT_EQ(notes->GetPhysicalRecordCount(), 10) << "without the deleted ones";
    TTestRow row(*notes);
    EXPECT_EQ(notes->GetNextRecord(row.Data()), ENGINE_NONE);
    EXPECT_EQ(row.Text("City"), "Rome");
    EXPECT_EQ(notes->GetTableFieldNumber("City"), 2);
    // The fields behind City move up by one and are numbered anew by position: the old field 2 is
    // now 3, and the 77 is gone.
    EXPECT_EQ(notes->GetTableFieldDesc(3).Number, 3);
    EXPECT_EQ(notes->GetLastAutoInc(), 12);
    EXPECT_TRUE(notes->GetTextIndexParams().StopWords.Count() > 0);
  }

  // The old table is its backup.
  for (const char* extension : {".DAT", ".IDX", ".BLB"}) {
    std::string backup = extension;
    // Under the usual extensions and another name the backup can be opened like any other table.
    // The cursor above is closed by now, because its block has ended.
    backup = backup == ".DAT" ? ".DBK" : backup == ".IDX" ? ".IBK" : ".BBK";
    std::filesystem::rename(folder.Native + "Notes" + backup, folder.Native + "Old" + extension);
  }
  EXPECT_EQ(ContentsNow("Old"), before);

  // And back again; the field that goes is a loss for every record.
  asks = true;
  TTableDesign design = DesignOf();
  design.Fields.erase(design.Fields.begin() + 1);
  Run(design);
  // Ten equal elements: City holds Rome in each of the 10 records, so dropping it is asked about
  // once for each.
  EXPECT_EQ(losses, std::vector<TLoss>(10, {dlFieldDropped, "City"}));
  EXPECT_EQ(ContentsNow(), before);
  // The renaming above took the first backup away, so a file found here could only come from this
  // run.
  EXPECT_FALSE(FileExists("Notes.DBK"));
}

TEST_F(Restructure, LeavesEmptyValuesEmptyUnlessOneIsRequired) {
  Create(Define({Field("Number", eftInt32), Field("Day", eftDate), Field("Name", eftString, 10)}, Index("", {1})),
         "Days");
  {
    const auto days = Open("Days");
    TTestRow row(*days);
    days->AppendRecord(row.Set("Number", 1).Data(), true);
  }
  // The only record has neither Day nor Name. A new default alone does not fill an old empty
  // value, so Day stays null; Name becomes required as well, and there the default steps in.
  TTableDesign design = DesignOf("Days");
  design.Fields[1].Default = "CURRENT_DATE";
  design.Fields[2].Default = "Nobody";
  design.Fields[2].Required = true;
  Run(design, true, "Days");
  const auto days = Open("Days");
  TTestRow row(*days);
  ASSERT_EQ(days->GetNextRecord(row.Data()), ENGINE_NONE);
  EXPECT_TRUE(row.IsNull("Day"));
  EXPECT_EQ(row.Text("Name"), "Nobody");
}

TEST_F(Restructure, LooksAtEachBrokenCheck) {
  Create(Define({Field("Number", eftInt32), Field("Place", eftInt32), Field("Riders", eftInt32)}, Index("", {1})),
         "Results");
  {
    const auto results = Closed("Results");
    results->OpenCursor();
    TTestRow row(*results);
    results->AppendRecord(row.Set("Number", 1).Set("Riders", 77).Data(), true);
    // The checks go straight into the stored field descriptors after the record is in. The table
    // then holds a record that breaks two of them: Place is empty though required, and 77 riders
    // are more than 10.
    TWholeTableChange change(results->Table());
    TFieldDesc place = results->GetTableFieldDesc(2), riders = results->GetTableFieldDesc(3);
    place.Required = true;
    riders.Maximum = "10";
    results->Table().Data().SetFieldDesc(2, place);
    results->Table().Data().SetFieldDesc(3, riders);
    change.Commit();
  }
  TTableDesign design = DesignOf("Results");
  design.KeepAllRecords = true;
  TFieldDesc judge = Field("Judge", eftInt32);
  // The table has three fields, so 4 marks a new one. It is required and has no default, which
  // leaves nothing to put into the existing record.
  judge.Number = 4;
  judge.Required = true;
  design.Fields.push_back(judge);
  EXPECT_EQ(CodeOf([&] { Run(design, true, "Results"); }), ENGINE_REQDERR) << "no record has a judge";
  design.Fields.pop_back();
  // Judge is already gone, so this takes out Place and its broken check. Riders keeps its maximum
  // of 10, and the record with 77 must still survive.
  design.Fields.erase(design.Fields.begin() + 1);
  Run(design, true, "Results");
  EXPECT_EQ(Open("Results")->GetTableRecordCount(), 1) << "the riders were too many before";
}

TEST_F(Restructure, ConvertsValuesAndTellsWhatIsLost) {
  Create(Define({Field("Number", eftInt32), Field("Name", eftString, 20), Field("Age", eftInt32),
                 Field("Text", eftBlob, 0, estMemo)},
                Index("", {1})),
         "Horses");
  {
    const auto horses = Open();
    for (const char* name : {"12", "Bella", ""}) {
      TTestRow row(*horses);
      row.Set("Number", horses->GetTableRecordCount() + 1).Set("Age", 70);
      // For the third horse Name and Text stay null, which is not the same as an empty text: null
      // converts to null and loses nothing.
      if (*name) row.Set("Name", std::string(name));
      if (*name) Write(*horses, row, "Text", name);
      horses->AppendRecord(row.Data(), true);
    }
  }
  TTableDesign design = DesignOf("Horses");
  design.Fields[1] = Field("Name", eftInt32);
  // A newly made field does not know its origin. The number ties it to the old field, even where
  // name and type both change, as from Age to Years.
  design.Fields[1].Number = 2;
  design.Fields[2] = Field("Years", eftString, 1);
  design.Fields[2].Number = 3;
  design.Fields[3] = Field("Text", eftString, 4);
  design.Fields[3].Number = 4;
  asks = true;
  Run(design, true, "Horses");
  // Losses come record by record and carry the old field names. Age 70 does not fit into one
  // character and is cut to 7 in all three records. Only Bella is no number and is longer than
  // four characters, so the second record adds Name and Text.
  EXPECT_EQ(losses, (std::vector<TLoss>{{dlConversion, "Age"},
                                        {dlConversion, "Name"},
                                        {dlConversion, "Age"},
                                        {dlConversion, "Text"},
                                        {dlConversion, "Age"}}));
  EXPECT_FALSE(FileExists("Horses.BLB")) << "no BLOBs any more";
  const auto horses = Open();
  TTestRow row(*horses);
  std::vector<int> names;
  std::vector<std::string> texts;
  while (horses->GetNextRecord(row.Data()) == ENGINE_NONE) {
    names.push_back(row.IsNull("Name") ? -1 : row.Int("Name"));
    EXPECT_EQ(row.Text("Years"), "7");
    texts.push_back(row.Text("Text"));
  }
  // 12 converts, Bella becomes 0 after the agreed loss, and -1 stands for the null of the third
  // horse.
  EXPECT_EQ(names, (std::vector<int>{12, 0, -1}));
  EXPECT_EQ(texts, (std::vector<std::string>{"12", "Bell", ""}));
}

TEST_F(Restructure, TextsBecomeMemos) {
  Create(Horses());
  {
    const auto horses = Open();
    Append(*horses, 1, "Bella", 7);
    Append(*horses, 2, "Star of the South", 7);
  }
  TTableDesign design = DesignOf("Horses");
  const int number = design.Fields[1].Number;
  design.Fields[1] = Field("Name", eftBlob, 0, estMemo);
  // Keeps the link to the old Name field, so that its strings are carried into the memo.
  design.Fields[1].Number = number;
  design.Secondary.clear();
  asks = true;
  Run(design, true, "Horses");
  EXPECT_TRUE(losses.empty());
  const auto horses = Open();
  TTestRow row(*horses);
  std::vector<std::string> names;
  while (horses->GetNextRecord(row.Data()) == ENGINE_NONE) names.push_back(Read(*horses, row, "Name"));
  EXPECT_EQ(names, (std::vector<std::string>{"Bella", "Star of the South"}));
}

// With two unique indexes a record that repeats only what another duplicate had may stay.
TEST_F(Restructure, TakesDuplicatesOutOnlyWhenSomeoneAgrees) {
  Create(Horses());
  {
    const auto horses = Open();
    int number = 0;
    // With both indexes unique, 2 repeats the name A and 4 repeats B, so both go. Record 3 shares
    // its age only with 2, which is gone, and stays. Record 5 repeats age 1 of record 1 and goes.
    // That leaves 1 and 3.
    for (const auto& [name, age] : {std::pair{"A", 1}, {"A", 2}, {"B", 2}, {"B", 3}, {"C", 1}})
      Append(*horses, ++number, name, age);
  }
  const auto contents = [&] { return Numbers(*Open()); };
  const std::vector<int> all = contents();
  // The first round changes nothing but indexes; the second also adds a field, so that the records
  // have to be rewritten. Both ways must take out the same records.
  for (const bool by_copy : {false, true}) {
    TTableDesign design = DesignOf("Horses");
    design.Secondary[0].Unique = design.Secondary[1].Unique = true;
    if (by_copy) design = WithCity(design);
    SCOPED_TRACE(by_copy);

    asks = false;
    EXPECT_EQ(CodeOf([&] { Run(design, true, "Horses"); }), ENGINE_KEYVIOL);
    EXPECT_EQ(contents(), all);
    asks = true;
    // A refusal is no error: Run returns normally, and the table stays as it was.
    goes_on = false;
    Run(design, true, "Horses");
    EXPECT_EQ(contents(), all);
    EXPECT_TRUE(Closed("Horses")->VerifyRepairTable(true, false, false));
    EXPECT_FALSE(FileExists("Horses.IBK"));

    // The refused run has left its question in the list, too.
    losses.clear();
    goes_on = true;
    Run(design, false, "Horses");
    EXPECT_EQ(losses,
              (std::vector<TLoss>{{dlDuplicateKey, "ByName"}, {dlDuplicateKey, "ByName"}, {dlDuplicateKey, "ByAge"}}));
    EXPECT_EQ(contents(), (std::vector<int>{1, 3}));
    EXPECT_TRUE(Closed("Horses")->VerifyRepairTable(true, false, false));
    EXPECT_TRUE(FileExists("Horses.IBK"));
    EXPECT_TRUE(FileExists("Horses.DBK")) << "with the records that went";
    // Otherwise the next round would find this backup where it expects none after a refusal.
    std::filesystem::remove(folder.Native + "Horses.IBK");

    // The agreed run left two records and unique indexes. The next round needs all five records
    // and the plain definitions again.
    Create(Horses());
    const auto horses = Open();
    int number = 0;
    for (const auto& [name, age] : {std::pair{"A", 1}, {"A", 2}, {"B", 2}, {"B", 3}, {"C", 1}})
      Append(*horses, ++number, name, age);
  }
}

TEST_F(Restructure, TakesTextsAndWordsOfDuplicatesAlong) {
  CreateNotes();
  TTableDesign design = DesignOf();
  design.Secondary[1].Unique = true;  // the ages 1 and 2 are there twice
  asks = true;
  Run(design);
  EXPECT_EQ(losses.size(), 2u);
  EXPECT_TRUE(Closed()->VerifyRepairTable(true, false, false));
  const auto notes = Open("Notes");
  EXPECT_EQ(notes->GetRecordCount(), 8);
  // Every record brings 31 words, so 8 records make 248. Words left over from the two that went
  // would raise the count.
  EXPECT_EQ(CountWords(*notes), 8 * 31);
}

TEST_F(Restructure, WaitsForTheEndOfATransaction) {
  CreateNotes();
  const std::string before = ContentsNow();
  TTableDesign design = DesignOf();
  database->StartTransaction();
  EXPECT_EQ(CodeOf([&] { Run(WithCity(design)); }), ENGINE_OSEACCES);
  // Even a design that equals the table is refused while the transaction runs.
  EXPECT_EQ(CodeOf([&] { Run(design); }), ENGINE_OSEACCES);
  EXPECT_EQ(CodeOf([&] { Closed()->VerifyRepairTable(false, false, false); }), ENGINE_OSEACCES);
  database->Rollback();
  EXPECT_EQ(ContentsNow(), before);
}

// The system's folder for everybody's work files has no journal.
TEST_F(Restructure, PutsTheTableBackWithoutAJournal) {
  CreateNotes();
  // Open to everybody, but with the sticky bit: this gives the test folder the permissions of such
  // a shared folder.
  std::filesystem::permissions(folder.Native, std::filesystem::perms::all | std::filesystem::perms::sticky_bit);
  const std::string before = ContentsNow();
  const TTableDesign design = WithCity(DesignOf());
  // Each round refuses just one write, the first, then the second and so on, and lets the later
  // ones through, so that putting the table back can work. The loop ends when a run succeeds
  // before it reaches the chosen write, or when the new table is in place.
  for (int stop = 1;; ++stop) {
    int writes = 0;
    SetWriteHook([&](int count) { return ++writes == stop ? 0 : count; });
    const int code = CodeOf([&] { Run(design); });
    // The hook refers to variables of this round and must be gone before they are.
    SetWriteHook({});
    // ContentsNow gives the same text with and without City, so this holds for the old table and
    // for the new one.
    ASSERT_EQ(ContentsNow(), before) << stop;
    if (code == 0 && writes < stop) break;
    if (Open("Notes")->GetFieldCount() == 7) break;  // only the tidying up was refused
  }
  EXPECT_EQ(Open("Notes")->GetFieldCount(), 7);
}

TEST_F(Restructure, DropsRecordsThatBreakANewCheck) {
  Create(Horses());
  // The cursor lives as long as the loop, and is closed before the design is read and Run begins.
  for (const auto horses = Open(); const int number : {1, 2, 3}) Append(*horses, number, "H", number);
  TTableDesign design = DesignOf("Horses");
  // The ages are 1, 2 and 3, so only the first record falls below the new minimum, and there is
  // one question.
  design.Fields[2].Minimum = "2";
  asks = stops_asking = true;
  Run(design, true, "Horses");
  EXPECT_EQ(losses, (std::vector<TLoss>{{dlValueCheck, "Age"}}));
  EXPECT_EQ(Numbers(*Open()), (std::vector<int>{2, 3}));
}

// A disk that is full for a while must not make the table shorter.
TEST_F(Restructure, FailsWhenRecordsCannotBeWritten) {
  CreateNotes();
  const std::string before = ContentsNow();
  const TTableDesign design = WithCity(DesignOf());
  int writes = 0;
  // The first 20 writes succeed and all later ones fail, so trying again does not help.
  SetWriteHook([&](int count) { return ++writes > 20 ? 0 : count; });
  EXPECT_EQ(CodeOf([&] { Run(design); }), ENGINE_WRITEERR);
  SetWriteHook({});
  EXPECT_EQ(ContentsNow(), before);
}

TEST_F(Restructure, WritesNamesAndPropertiesInPlace) {
  CreateNotes();
  const std::string before = ContentsNow();
  TTableDesign design = DesignOf();
  design.Fields[3].Name = "Years";
  design.Fields[3].Description = "How old";
  design.Secondary[1].Name = "ByYears";
  design.Secondary[1].FieldDescending[0] = true;  // alone no change
  design.Properties.Description = "All notes";
  design.Properties.UserMajorVersion = 7;
  Run(design, false);
  EXPECT_TRUE(progress.empty()) << "no record was read";
  EXPECT_FALSE(FileExists("Notes.DBK") || FileExists("Notes.IBK"));
  EXPECT_EQ(Closed()->GetTableDescription(), "All notes");
  {
    const auto notes = Open("Notes");
    EXPECT_TRUE(notes->IndexExists("ByYears"));
    EXPECT_EQ(notes->GetTableFieldDesc(4).Description, "How old");
    // Still 12 places, with the two deleted records among them: a copy would have left 10.
    EXPECT_EQ(notes->GetPhysicalRecordCount(), 12);
    EXPECT_FALSE(notes->GetIndexDesc(2).FieldDescending[0]);
  }
  design = DesignOf();
  design.Fields[3].Name = "Age";
  // Taking over the 5 would hand out numbers again that are already in use, so the counter stays
  // at 12.
  design.LastAutoInc = 5;  // below what records have
  Run(design);
  EXPECT_EQ(ContentsNow(), before);
  EXPECT_EQ(Open("Notes")->GetLastAutoInc(), 12);
}

TEST_F(Restructure, ChangesIndexesAndFullText) {
  CreateNotes();
  TTableDesign design = DesignOf();
  design.Secondary[0].Unique = false;
  design.Secondary[1] = Index("ByBoth", {4, 2});
  design.Secondary.push_back(Index("Third", {2}));
  design.Text.FieldNumbers = {5};
  design.StopWords = {"word100"};
  Run(design);
  {
    const auto notes = Open("Notes");
    EXPECT_EQ(notes->GetIndexCount(), 3);
    notes->SetIndexName("Third");
    // The new index must lead to all 10 live records.
    EXPECT_EQ(Numbers(*notes).size(), 10u);
    EXPECT_EQ(notes->GetTextIndexParams().StopWords.Count(), 1);
  }
  EXPECT_TRUE(Closed()->VerifyRepairTable(true, false, false));

  // Fewer again, and no primary key.
  design = DesignOf();
  design.Secondary.resize(1);
  // A primary index without fields makes the engine use an internal one.
  design.Primary = {};
  Run(design);
  EXPECT_TRUE(Closed()->VerifyRepairTable(true, false, false));
  EXPECT_TRUE(Open("Notes")->HasInternalPrimaryIndex());
}

// Whoever knows the definitions of a table that has lost its index file gives them back to it.
TEST_F(Restructure, BringsLostIndexesBack) {
  CreateNotes();
  const std::string before = ContentsNow();
  // Must be read before the index file goes, because the index definitions are stored there.
  const TTableDesign design = DesignOf();
  std::filesystem::remove(folder.Native + "Notes.IDX");
  Run(design);
  EXPECT_EQ(ContentsNow(), before);
}

TEST_F(Restructure, ScramblesAndUnscrambles) {
  CreateNotes();
  const std::string before = ContentsNow();
  TTableDesign design = DesignOf();
  design.Properties.Encrypted = true;
  design.Properties.Password = "Secret";
  Run(design);
  EXPECT_FALSE(session.PasswordExists("Secret")) << "it was only lent";
  EXPECT_EQ(CodeOf([&] { Open("Notes"); }), ENGINE_NOTSUFFTABLERIGHTS);
  session.AddPassword("Secret");
  EXPECT_EQ(ContentsNow(), before);
  // Reading the design needs the password as well, so it has to be in the session by now.
  design = DesignOf();
  design.Properties.Encrypted = false;
  design.Properties.BlobBlockSize = 512;
  Run(design);
  session.RemovePassword("Secret");
  EXPECT_EQ(ContentsNow(), before);
}

TEST_F(Restructure, WorksInMemory) {
  const auto make = [&] {
    auto cursor = Closed("Mem");
    cursor->SetInMemory(true);
    return cursor;
  };
  database->CreateTable("Mem", {.InMemory = true}, Horses());
  {
    const auto horses = make();
    horses->OpenCursor();
    for (const int number : {1, 2, 3}) Append(*horses, number, "H", number);
  }
  TTableDesign design;
  // Fills only the part that a design shares with a plain definition; what a design adds keeps its
  // initial values.
  static_cast<TTableDefinition&>(design) = Horses();
  make()->CopyRestructureTable(WithCity(design), true);
  design.Secondary.pop_back();
  const auto horses = make();
  horses->OpenCursor();
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{1, 2, 3}));
  EXPECT_EQ(horses->GetFieldCount(), 4);
  // Field 2 is City, since the restructuring put it behind the first field.
  horses->AddIndex(Index("ByCity", {2}));
  horses->DeleteIndex("ByAge");
  horses->CloseCursor();
  EXPECT_TRUE(make()->VerifyRepairTable(false, false, true));
  make()->RenameTable("Memory");
  // Another cursor did the renaming, so this one still has the old name and must be told the new
  // one before it opens.
  horses->SetTableName("Memory");
  horses->OpenCursor();
  horses->SetIndexName("ByCity");
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{1, 2, 3}));
  horses->EmptyTable();
  EXPECT_EQ(horses->GetRecordCount(), 0);
  horses->CloseCursor();
  horses->DeleteTable();
  EXPECT_FALSE(database->TableExists("Memory", true));
}

TEST_F(Restructure, LeavesTheOldOrTheNewTableWhereverItIsStopped) {
  CreateNotes();
  const std::string before = ContentsNow();
  TTableDesign other_indexes = DesignOf();
  other_indexes.Secondary[0].CaseInsensitive = true;
  TTableDesign other_names = DesignOf();
  other_names.Properties.Description = "New";
  // The three designs take different ways: a new field needs the records copied, a changed letter
  // case needs the index built again, and a description is only written in place.
  for (const TTableDesign& design : {WithCity(DesignOf()), other_indexes, other_names}) {
    int old_ones = 0, new_ones = 0;
    StopEverywhere([&] { Run(design, false); },
                   [&](const std::string& where) {
                     EXPECT_EQ(CodeOf([&] { Closed()->GetDataHeader(); }), 0) << where;
                     EXPECT_EQ(ContentsNow(), before) << where;
                     const auto notes = Open("Notes");
                     // One sign for each design: a seventh field, the index without letter case,
                     // or the new description.
                     const bool is_new = notes->GetFieldCount() > 6 || notes->GetIndexDesc(1).CaseInsensitive ||
                                         notes->GetTableDescription() == "New";
                     ++(is_new ? new_ones : old_ones);
                   });
    // Both counts are needed: they show that stops fell before the new table took over and also
    // after it.
    EXPECT_GT(old_ones, 5);
    EXPECT_GT(new_ones, 0);
  }

  // Its first BLOBs.
  Create(Horses());
  for (const auto horses = Open(); const int number : {1, 2, 3}) Append(*horses, number, "H", number);
  TTableDesign with_text = DesignOf("Horses");
  // The table had no BLOB field before, so the new table brings a BLOB file that replaces no old
  // one.
  with_text.Fields.push_back(Field("Text", eftBlob, 0, estMemo));
  with_text.Fields.back().Number = 4;
  StopEverywhere([&] { Run(with_text, true, "Horses"); },
                 [&](const std::string& where) {
                   EXPECT_EQ(Numbers(*Open()), (std::vector<int>{1, 2, 3})) << where;
                   EXPECT_TRUE(Closed("Horses")->VerifyRepairTable(true, false, false)) << where;
                 });
}

}  // namespace
