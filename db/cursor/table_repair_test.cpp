/*
 * Harms small tables, through a cursor or by writing into their files, and checks what
 * VerifyRepairTable reports, changes and leaves behind. The usual path is to create a table,
 * damage it, call Run once to verify and once to repair, and then look at the log, the losses and
 * the rows. A verification must leave the files as they are, so the repair after it meets the same
 * damage; a verification after the repair returns true when nothing wrong is left. The repair
 * needs the table alone, so cursors opened by a test have to be closed before the next Run.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "db/cursor/whole_table_testing.h"

namespace {

// Keeps what the last Run reported. Each Run clears these members first, so a test has to look at
// them before it calls Run again.
class Repair : public TWholeTableTest {
 protected:
  // Returns whether the table was found sound, which is false also after a repair that succeeded.
  // The lines with the start and end times are checked and then taken out, so a sound table leaves
  // an empty log and log[0] is the first finding.
  bool Run(bool verify_only, bool force = false, const std::string& name = "Notes") {
    const auto cursor = Closed(name);
    log.clear();
    steps.clear();
    lost.clear();
    cursor->OnRepairLog = [this](TDataCursor&, const std::string& line) {
      log.push_back(line);
      constexpr std::string_view losses = "Could not be kept: ";
      // ReportLosses writes this line only when a record or BLOB was lost, so an empty string
      // means that nothing was. The line stays in the log too, where it counts as an entry.
      if (line.starts_with(losses)) lost = line.substr(losses.size());
    };
    cursor->OnRepairProgress = [this](TDataCursor&, const std::string& step, int percent) {
      // A step counts once it reaches 100 percent, so the list shows the finished steps in their
      // order, not each call of the event.
      if (percent == 100) steps.push_back(step);
    };
    const bool sound = cursor->VerifyRepairTable(verify_only, false, force);
    EXPECT_FALSE(cursor->IsOpen());
    EXPECT_GE(log.size(), 2u);
    EXPECT_NE(log.front().find("started at"), std::string::npos);
    EXPECT_NE(log.back().find("completed at"), std::string::npos);
    // These two go only after the checks above. When VerifyRepairTable throws, this point is not
    // reached and the log still has its first line.
    log.erase(log.begin());
    log.pop_back();
    return sound;
  }

  // Changes a table behind the back of the operations that keep it in order.
  void Damage(const std::function<void(TLocalCursor&)>& change) {
    const auto cursor = Closed();
    cursor->OpenForMaintenance();
    change(*cursor);
    cursor->CloseCursor(false);
  }
  // The pin has to live until MarkDirty, which is what gets the changed bytes written when the
  // cursor closes.
  void DamageRecord(int number, const std::function<void(TRecord&)>& change) {
    Damage([&](TLocalCursor& cursor) {
      const TRecordPin record = cursor.ReadRecord(number);
      change(*record);
      record->MarkDirty();
    });
  }

  // Gives an empty string for a file that cannot be opened, so comparing contents also notices a
  // file that has gone.
  std::string Bytes(const char* file) {
    std::ifstream in(folder.Native + file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
  }
  bool HasCopies() { return std::filesystem::exists(folder.Native + "Notes~1.DBK"); }

  using TLog = std::vector<std::string>;
  TLog log, steps;
  std::string lost;
};

TEST_F(Repair, FindsNothingInASoundTable) {
  CreateNotes();
  const std::string before = ContentsNow(), files = Bytes("Notes.DAT") + Bytes("Notes.IDX") + Bytes("Notes.BLB");
  EXPECT_TRUE(Run(true));
  EXPECT_EQ(log, TLog());
  EXPECT_EQ(steps, (TLog{"Verifying headers", "Verifying record and BLOB data"}));
  EXPECT_EQ(Bytes("Notes.DAT") + Bytes("Notes.IDX") + Bytes("Notes.BLB"), files);

  // The second repair forces the index rebuild on a sound table. It still returns true and logs
  // nothing, because CheckIndexes speaks of the indexes only when the rebuild was not asked for.
  // Copies are put aside only if something was wrong, so there are none either.
  EXPECT_TRUE(Run(false));
  EXPECT_TRUE(Run(false, true));
  EXPECT_EQ(log, TLog());
  EXPECT_EQ(steps, (TLog{"Repairing headers", "Repairing record and BLOB data", "Rebuilding indexes"}));
  EXPECT_FALSE(HasCopies());
  EXPECT_EQ(ContentsNow(), before);
  const auto notes = Open("Notes");
  // CheckRecords frees deleted records in the order of their numbers, and each goes to the head of
  // the chain. With 4 and 7 deleted, 4 is put in first and 7 before it, so the header names 7 and
  // 7 links to 4.
  EXPECT_EQ(notes->Table().Data().GetHeader().FirstFreeRecord, 7);
  EXPECT_EQ(record::Link(notes->ReadRecord(7)->Data()), 4);
}

TEST_F(Repair, BuildsWrongIndexesAnew) {
  CreateNotes();
  const std::string before = ContentsNow();
  TKeyBuffer key;
  std::vector<std::string> kept;
  // Each damage is met by a comparison with the records: the number and sum of an index's keys,
  // the record count (3 against 10 active ones) or the words of the text index. The records stay
  // untouched, so the contents must be the same after each repair.
  const std::vector<std::function<void(TLocalCursor&)>> damages = {
      [&](TLocalCursor& cursor) {  // a key is missing
        cursor.SelectIndex(2);
        cursor.BuildKey(cursor.ReadRecord(3)->Data(), key.data());
        cursor.DeleteKey(key.data());
      },
      [&](TLocalCursor& cursor) {  // or stands there for nobody
        cursor.SelectIndex(1);
        cursor.BuildKey(cursor.ReadRecord(3)->Data(), key.data());
        key[1] = 'X';
        cursor.AddKey(key.data(), 3);
      },
      [&](TLocalCursor& cursor) { cursor.Table().Index().SetRecordCount(3); },
      [&](TLocalCursor& cursor) { cursor.Table().Index().SetRootPageNo(TextIndex, 0); },
      [&](TLocalCursor& cursor) { cursor.Table().Index().SetRootPageNo(DeletedIndex, 0); },
  };
  for (std::size_t i = 0; i < damages.size(); ++i) {
    SCOPED_TRACE(i);
    Damage(damages[i]);
    const std::string files = Bytes("Notes.IDX");
    EXPECT_FALSE(Run(true));
    EXPECT_EQ(log, (TLog{"Indexes do not match record data and are invalid"}));
    EXPECT_EQ(Bytes("Notes.IDX"), files);
    EXPECT_FALSE(Run(false));
    EXPECT_EQ(log, (TLog{"Indexes do not match record data and are invalid, starting to fix indexes",
                         "Invalid indexes fixed"}));
    // The copy has to hold the index file as it was before the repair, and a later repair must
    // take the next number instead of writing over it. After the third damage, for example,
    // Notes~1 to Notes~3 hold the three damaged files in turn.
    kept.push_back(files);
    for (std::size_t copy = 0; copy < kept.size(); ++copy)  // of this repair and of those before it
      EXPECT_TRUE(Bytes(("Notes~" + std::to_string(copy + 1) + ".IBK").c_str()) == kept[copy]) << copy;
    EXPECT_EQ(lost, "");
    EXPECT_EQ(ContentsNow(), before);
  }
}

TEST_F(Repair, LeavesNoBlobToTwoRecords) {
  CreateNotes();
  const TFieldDesc text = Open("Notes")->GetTableFieldDesc(5);
  Damage([&](TLocalCursor& cursor) {
    // The nine bytes are the null byte, the number of the first block at +1 and four more bytes at
    // +5, as CheckBlob reads them. Records 6 and 8 now point to the text of record 2.
    for (const int damaged : {6, 8})
      std::copy_n(cursor.ReadRecord(2)->Data() + text.Offset, 9, cursor.ReadRecord(damaged)->Data() + text.Offset);
    for (const int damaged : {6, 8}) cursor.ReadRecord(damaged)->MarkDirty();
  });
  EXPECT_FALSE(Run(true));
  EXPECT_EQ(log[0], "Invalid BLOB offset in BLOB file for physical record # 6");
  EXPECT_FALSE(Run(false));
  // The repair clears the field in 6 and 8 and counts one loss for each. Record 2 keeps its text,
  // so deleting the other two must not free its blocks.
  EXPECT_EQ(lost, "0 records, 2 texts or pictures of others");
  EXPECT_TRUE(Run(true));
  const auto notes = Open("Notes");
  for (const int gone : {6, 8}) {
    TTestRow row = Edit(*notes, gone);
    notes->DeleteRecord(row.Data(), true);
  }
  TTestRow row = Edit(*notes, 2);
  EXPECT_EQ(Read(*notes, row, "Text"), LongText(2)) << "nobody has taken it along";
}

TEST_F(Repair, FindsWordsThatNoRecordHas) {
  CreateNotes();
  const TFieldDesc text = Open("Notes")->GetTableFieldDesc(5);
  // Block 99999 lies behind the last one, so CheckBlob clears the field. The words of that text
  // are still in the index and now belong to no record; the number of entries exceeds the number
  // of words counted, and the index is built anew.
  DamageRecord(1, [&](TRecord& record) { Store<std::int32_t>(record.Data() + text.Offset + 1, 99999); });
  EXPECT_FALSE(Run(false));
  EXPECT_EQ(lost, "0 records, 1 texts or pictures of others");
  const auto notes = Open("Notes");
  notes->ActivateFilter(&notes->AddFilter("TEXTSEARCH('word101' IN Text)", {}));
  EXPECT_EQ(Numbers(*notes), std::vector<int>());
  notes->CloseCursor();

  Damage([&](TLocalCursor& cursor) {
    cursor.SelectIndex(TextIndex);
    // An additional word does not disturb WordsAreRight, which looks from the records to the
    // index. Only the comparison of the entry count in HoldsWords can find it.
    TKeyBuffer key{1, 0, 5, 'X'};
    cursor.AddKey(key.data(), 2);
  });
  EXPECT_FALSE(Run(true));
}

// Zeros in the place of records are none, and neither is what stands behind the last one.
TEST_F(Repair, MakesNoRecordsOfNothing) {
  session.AddPassword("Star");
  for (const bool scrambled : {false, true}) {
    SCOPED_TRACE(scrambled);
    TTableDefinition definition = Notes();
    definition.Primary = {};
    definition.Properties.Encrypted = scrambled;
    definition.Properties.Password = "Star";
    const std::string name = scrambled ? "Secrets" : "Notes";
    Create(definition, name);
    for (int i = 1; i <= 8; ++i) AppendNote(*Open(name), i, "Note" + std::to_string(i));
    // The records begin behind the 127 bytes of the header and six field descriptors of 768 bytes
    // each, at 4735.
    const std::size_t start = 127 + 6 * 768,
                      size = static_cast<std::size_t>(Open(name)->Table().Data().GetRecordSize());
    std::string bytes = Bytes((name + ".DAT").c_str());
    // Skips two records and clears the next three, so 3, 4 and 5 are zeros while 6 to 8 remain.
    std::fill_n(bytes.begin() + static_cast<std::ptrdiff_t>(start + 2 * size), 3 * size, '\0');
    if (!scrambled) {
      using std::filesystem::perms;
      std::ofstream(folder.Native + name + ".DAT", std::ios::binary) << bytes;
      EXPECT_EQ(CodeOf([&] { Numbers(*Open(name)); }), ENGINE_FILECORRUPT);
      const auto notes = Open(name);
      EXPECT_EQ(CodeOf([&] { notes->ActivateFilter(&notes->AddFilter("Number > 0", {})); }), ENGINE_FILECORRUPT);
      notes->CloseCursor();
      std::filesystem::permissions(folder.Native + name + ".DAT", perms::owner_read);  // nobody can repair it
      EXPECT_EQ(Numbers(*Open(name)), (std::vector<int>{1, 2, 0, 0, 0, 6, 7, 8}));
      std::filesystem::permissions(folder.Native + name + ".DAT", perms::owner_read | perms::owner_write);
    }
    // Puts three more records' worth of bytes behind the eighth: two of zeros and one that has a
    // zero only in its first byte.
    std::ofstream(folder.Native + name + ".DAT", std::ios::binary)
        << bytes << std::string(2 * size, '\0') << std::string(1, '\0') << std::string(size - 1, 'x');
    EXPECT_FALSE(Run(false, false, name));
    // None of the six places holds its own number, so StatusOf takes them for deleted. Only those
    // before the end that the header names count as lost: 3, 4 and 5 are below 9, while 9, 10 and
    // 11 are not.
    EXPECT_EQ(lost, "3 records, 0 texts or pictures of others");
    EXPECT_TRUE(Run(true, false, name));
    EXPECT_EQ(Numbers(*Open(name)), (std::vector<int>{1, 2, 6, 7, 8}));
  }
}

// Else a sum would lack the record without a word.
TEST_F(Repair, IsAskedForWhereRubbishStandsInPlaceOfARecord) {
  CreateNotes();
  DamageRecord(3, [](TRecord& record) { std::memset(record.Data(), 'x', static_cast<std::size_t>(record.GetSize())); });
  const auto notes = Open("Notes");
  EXPECT_EQ(CodeOf([&] { notes->ActivateFilter(&notes->AddFilter("ID < 50", {})); }), ENGINE_FILECORRUPT);
}

// Else a page of zeros would hide its records without a word.
TEST_F(Repair, IsAskedForWhereKeysLeadNowhere) {
  CreateNotes();
  std::string bytes = Bytes("Notes.IDX");
  // Starts at the second page, so the header of the index file stays readable and the damage shows
  // only when keys are followed.
  for (std::size_t page = 4096; page < bytes.size(); page += 4096)
    std::fill_n(bytes.begin() + static_cast<std::ptrdiff_t>(page) + 13 + 9, 4096 - 13 - 9, '\0');  // behind one key
  std::ofstream(folder.Native + "Notes.IDX", std::ios::binary) << bytes;
  EXPECT_EQ(CodeOf([&] { Numbers(*Open("Notes")); }), ENGINE_INDEXCORRUPT);
  EXPECT_FALSE(Run(false));
  EXPECT_EQ(Numbers(*Open("Notes")).size(), 10u);
  // Only the status is wrong here: the record still holds its own number, which a deleted one
  // never does. StatusOf therefore makes it active again, and all ten rows come back.
  DamageRecord(3, [=](TRecord& record) { record::SetStatus(record.Data(), record::Deleted); });
  EXPECT_EQ(CodeOf([&] { Numbers(*Open("Notes")); }), ENGINE_FILECORRUPT);
  EXPECT_FALSE(Run(false));
  EXPECT_EQ(Numbers(*Open("Notes")).size(), 10u);
}

TEST_F(Repair, PassesLinksInTheWayOfItsCopies) {
  CreateNotes();
  // The target does not exist, so a check that follows the link would call the name free, and
  // writing to it would create a file elsewhere. The three copies share one number, so if one name
  // is taken, the whole set has to move on to 2.
  std::filesystem::create_symlink("nowhere", folder.Native + "Notes~1.IBK");
  Damage([](TLocalCursor& cursor) { cursor.Table().Index().SetRecordCount(3); });
  EXPECT_FALSE(Run(false));
  EXPECT_TRUE(Run(true));
  EXPECT_TRUE(std::filesystem::exists(folder.Native + "Notes~2.IBK"));
  EXPECT_FALSE(std::filesystem::exists(folder.Native + "Notes~1.BBK")) << "half a copy";
  EXPECT_FALSE(std::filesystem::exists(folder.Native + "nowhere"));
}

// She makes room and tries again. What is left of each attempt would take that room.
TEST_F(Repair, LeavesNoHalfCopiesOnAFullDisk) {
  CreateNotes();
  Damage([](TLocalCursor& cursor) { cursor.Table().Index().SetRecordCount(3); });
  const auto copies = [&] {
    int count = 0;
    for (const char* extension : {".BBK", ".IBK", ".DBK"})
      count += std::filesystem::exists(folder.Native + "Notes~1" + extension);
    return count;
  };
  int failures = 0;
  // Each round lets one more write through than the last. An attempt that fails while copying must
  // leave none of the three files, or the loop ends with one or two and the last check fails. It
  // ends properly when the copies are complete and a later write fails, which is why Run still
  // throws in that round.
  for (; copies() == 0; ++failures) {
    int writes = 0;
    SetWriteHook([&](int count) { return count > 1 && ++writes > failures ? 0 : count; });  // files can be deleted
    EXPECT_THROW(Run(false), EEngineError);
    SetWriteHook({});
  }
  EXPECT_GT(failures, 2);
  EXPECT_EQ(copies(), 3);
}

TEST_F(Repair, GivesUpTheLaterOfTwoRecordsWithOneKey) {
  CreateNotes();
  // The first field's value begins one byte behind the record header, after its null byte. Record
  // 9 gets the ID of record 2.
  DamageRecord(9, [](TRecord& record) { Store<std::int32_t>(record.Data() + RecordHeaderSize + 1, 2); });
  Damage([&](TLocalCursor& cursor) { cursor.Table().Index().SetRootPageNo(PrimaryIndex, 0); });
  const std::string files = Bytes("Notes.DAT") + Bytes("Notes.IDX");
  const auto refusing = Closed();
  // ReportLosses raises the error before the change is committed, so a refusal must leave both
  // files byte for byte as they were.
  refusing->OnDataLost = [](TDataCursor&, TDataLoss, const std::string&, bool& go_on, bool&) { go_on = false; };
  EXPECT_EQ(CodeOf([&] { refusing->VerifyRepairTable(false, false, false); }), ENGINE_FILECORRUPT);
  EXPECT_TRUE(Bytes("Notes.DAT") + Bytes("Notes.IDX") == files);

  EXPECT_FALSE(Run(false));
  // In order: the indexes are wrong, record 9 is given up, the indexes are done, and the losses.
  // The definition of the primary index is sound here, so AllowDuplicates leaves it unique and the
  // record has to go.
  ASSERT_EQ(log.size(), 4u);
  EXPECT_EQ(log[1], "Error rebuilding index keys for physical record # 9, error fixed but physical record deleted");
  EXPECT_EQ(lost, "1 records, 0 texts or pictures of others");
  EXPECT_TRUE(Run(true));
  const auto notes = Open("Notes");
  EXPECT_EQ(Numbers(*notes), (std::vector<int>{1, 2, 3, 5, 6, 8, 10, 11, 12}));
  EXPECT_EQ(notes->Table().Data().GetHeader().FirstFreeRecord, 9);
  // The new note takes the place of record 9, the first free one. Anything left there of the old
  // record would show in the verification below.
  AppendNote(*notes, 20, "New");
  notes->CloseCursor();
  EXPECT_TRUE(Run(true)) << "its BLOBs and words went too";
}

TEST_F(Repair, GivesNewIdentitiesOnlyWhereTheyAreWrong) {
  CreateNotes();
  DamageRecord(2, [](TRecord& record) { record.SetAutoInc(0); });
  DamageRecord(6, [](TRecord& record) { record.SetAutoInc(5); });
  // 40 is higher than the last identity given out. As the record holds its own number, it stays
  // active and keeps 40, and the data file's last identity is raised to it.
  DamageRecord(12, [](TRecord& record) { record.SetAutoInc(40); });
  DamageRecord(7, [](TRecord& record) { record.SetAutoInc(41); });  // a deleted one
  Damage([&](TLocalCursor& cursor) { cursor.Table().Index().SetRootPageNo(DeletedIndex, 0); });
  EXPECT_FALSE(Run(false));
  EXPECT_EQ(log.front(), "Logical record ID for physical record # 2 is invalid, error fixed");
  EXPECT_EQ(log.back(), "Invalid next available record ID (auto-increment), error fixed");
  EXPECT_TRUE(Run(true));
  const auto notes = Open("Notes");
  std::vector<int> identities;
  for (TTestRow row(*notes); notes->GetNextRecord(row.Data()) == ENGINE_NONE;) identities.push_back(row.Identity());
  // Counting goes on from 40. 41 is passed over because deleted record 7 has it, so record 2 gets
  // 42 and record 6 gets 43. Record 5 keeps 5, because both 5 and 6 hold their numbers and the one
  // read first is then the owner.
  EXPECT_EQ(identities, (std::vector<int>{1, 42, 3, 5, 43, 8, 9, 10, 11, 40}));

  // A lost index file does not make identities wrong.
  notes->CloseCursor();
  std::filesystem::remove(folder.Native + "Notes.IDX");
  EXPECT_FALSE(Run(false));
  const auto again = Open("Notes");
  EXPECT_EQ(again->GetRecordCount(), 10);
  EXPECT_EQ(record::Identity(again->ReadRecord(1)->Data()), 1);
}

TEST_F(Repair, LooksAtTheRecordsWhateverTheStopWordsAre) {
  CreateNotes();
  DamageRecord(2, [](TRecord& record) { record.SetAutoInc(0); });
  Damage([](TLocalCursor& cursor) {
    TIndexFile& index = cursor.Table().Index();
    // Loading the text index parameters now fails on a page that holds something else.
    // CheckHeaders has taken its result before that, so even a verification goes on to the records
    // and finds the wrong identity.
    index.SetDataRootPageNo(TextIndex, index.GetRootPageNo(PrimaryIndex));
  });
  EXPECT_FALSE(Run(true));
  EXPECT_THAT(log, testing::IsSupersetOf({"Invalid or corrupt text indexing parameters in index",
                                          "Logical record ID for physical record # 2 is invalid"}));
}

// What the list of free blocks says is worth nothing: a text that is written next must not fall on another one.
TEST_F(Repair, ForgetsAWrongListOfFreeBlocks) {
  CreateNotes();
  const std::string before = ContentsNow();
  std::string header = Bytes("Notes.BLB").substr(0, 512);
  header[9] = 1;  // the first free block belongs to the first note
  header[10] = header[11] = header[12] = 0;
  std::fstream(folder.Native + "Notes.BLB", std::ios::binary | std::ios::in | std::ios::out).write(header.data(), 512);
  // The result is not checked: the free blocks are put together anew whenever every record could
  // be read, whether or not the list was found wrong.
  Run(false);
  {
    const auto notes = Open("Notes");
    // If block 1 were still called free, the BLOBs of this note would fall on those of the first.
    // Deleting the note again leaves exactly the old rows, so the comparison shows any harm to
    // them.
    AppendNote(*notes, 50, "Fifty");
    TTestRow row = Edit(*notes, 50);
    notes->DeleteRecord(row.Data(), true);
  }
  EXPECT_EQ(ContentsNow(), before);
}

TEST_F(Repair, VerifiesWhatHasAWrongHeaderWithoutHarm) {
  CreateNotes();
  const std::string good = Bytes("Notes.DAT");
  // Starts from the good bytes each time, so the damages do not add up.
  const auto put = [&](std::size_t at, const std::string& bytes) {
    std::string bad = good;
    bad.replace(at, bytes.size(), bytes);
    std::ofstream(folder.Native + "Notes.DAT", std::ios::binary) << bad;
  };
  const std::string before = ContentsNow();
  for (const auto& [at, bytes] : std::vector<std::pair<std::size_t, std::string>>{
           {13, std::string("\xFF\xFF\xFF\x7F", 4)},  // 2 billion records
           {21, std::string(2, '\0')},                // of no size
           {21, std::string("\x0A\0", 2)},            // or too short
           {25, std::string(2, '\0')},                // no BLOB fields
           {127 + 768 * 2 + 90, "\xFF\xFF"}}) {       // a field far behind the record
    SCOPED_TRACE(at);
    put(at, bytes);
    // With a damaged header a verification stops before the records, as the header cannot tell
    // where they are. The repair goes on, because by then the header has been put right.
    EXPECT_FALSE(Run(true));
    EXPECT_FALSE(Run(false));
    EXPECT_EQ(ContentsNow(), before);
  }
}

TEST_F(Repair, LeavesTheOldOrTheMendedTableWhereverItIsStopped) {
  CreateNotes();
  const std::string sound = ContentsNow();
  Damage([&](TLocalCursor& cursor) { cursor.Table().Index().SetRootPageNo(2, 0); });
  const std::string before = Bytes("Notes.DAT");
  int old_ones = 0, new_ones = 0;
  StopEverywhere([&] { Run(false); },
                 [&](const std::string& where) {
                   // A true verification means that the stop came after the new files had taken
                   // effect, and then the contents must be whole. Otherwise the old damage must be
                   // the only finding and the data file unchanged. Both counts are checked below,
                   // so that the stops are known to have fallen on either side.
                   if (Run(true)) {
                     ++new_ones;
                     EXPECT_EQ(ContentsNow(), sound) << where;
                   } else {
                     ++old_ones;
                     EXPECT_EQ(log, (TLog{"Indexes do not match record data and are invalid"})) << where;
                     EXPECT_EQ(Bytes("Notes.DAT"), before) << where;
                   }
                 });
  EXPECT_GT(old_ones, 5);
  EXPECT_GT(new_ones, 0);
}

// What keeps a table closed must not keep its repair out, and no record goes because of what the indexes are said to
// be.
TEST_F(Repair, GetsIntoTablesThatDoNotOpen) {
  struct TDamage {
    const char* File;
    std::size_t At;
    std::string Bytes;  // none: the file is gone
    const char* Finding;
  };
  // The index descriptors begin at byte 14 and take 120 bytes each, so the third, ByAge, is at 254
  // and its unique flag at 289.
  constexpr std::size_t by_age = 14 + 2 * 120, first_block = 512;
  const TDamage damages[] = {
      {"Notes.BLB", 0, "", "BLOB file missing or empty, error fixed"},
      {"Notes.BLB", 8, "\7", "Invalid version in BLOB header, error fixed"},
      {"Notes.DAT", 8, "\7", "Invalid version in table header, error fixed"},
      {"Notes.DAT", 103, "\xEE\xEE", "Invalid language in table header, error fixed"},
      {"Notes.IDX", 8, "\7", "Invalid index header, error fixed"},
      {"Notes.IDX", 0, std::string(4096, '\6'), "Invalid index header, error fixed"},
      {"Notes.IDX", 0, std::string(4096, '\5'), "Invalid root page pointer for index Sys Text, error fixed"},
      {"Notes.IDX", by_age + 35, "\1", "Invalid unique flag for index ByAge, error fixed"},
      {"Notes.BLB", first_block + 8, "\xFF\xFF",
       "Invalid block size in BLOB file for physical record # 1, error fixed"},
  };
  for (const TDamage& damage : damages) {
    SCOPED_TRACE(damage.Finding);
    // Two notes share each age, so an index on it that is wrongly called unique would cost one of
    // each pair. The 20 rows at the end show that duplicates were allowed instead.
    CreateNotes(22);  // two of each age
    const std::string path = folder.Native + damage.File;
    // Opening for reading and writing keeps the rest of the file, so only the bytes at the given
    // place change.
    if (damage.Bytes.empty())
      std::filesystem::remove(path);
    else
      std::fstream(path, std::ios::in | std::ios::out | std::ios::binary)
          .seekp(static_cast<std::streamoff>(damage.At))
          .write(damage.Bytes.data(), static_cast<std::streamsize>(damage.Bytes.size()));
    EXPECT_FALSE(Run(true));
    EXPECT_EQ(std::filesystem::exists(path), !damage.Bytes.empty()) << "to verify changes nothing";
    EXPECT_FALSE(Run(false));
    EXPECT_EQ(std::count(log.begin(), log.end(), damage.Finding), 1);
    EXPECT_TRUE(Run(true));
    EXPECT_EQ(Open("Notes")->GetTableRecordCount(), 20);
  }
}

// What is known of how a table was made tells nothing about one of a later version, or about another table.
TEST_F(Repair, BelievesTablesThatHaveOtherFields) {
  constexpr int rows = 1100;  // read with one field, the file of three would have a record where a 4 stands in it
  const TTableDefinition three =
      Define({Field("A", eftInt32), Field("B", eftInt32), Field("C", eftInt32)}, Index("", {2}));
  const auto repair = [&](const TTableDefinition& made_as) {
    TTableDesign design;
    // Only the definition part of the design is set. The cursor keeps a pointer to it, so the
    // design has to outlive the repair.
    static_cast<TTableDefinition&>(design) = made_as;
    const auto cursor = Closed("Three");
    cursor->MadeAs = &design;
    cursor->VerifyRepairTable(false, false, false);
  };
  Create(three, "Three");
  {
    const auto table = Open("Three", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
    for (int row = 1; row <= rows; ++row)
      table->AppendRecord(TTestRow(*table).Set("A", 4).Set("B", row).Set("C", 4).Data(), false);
  }
  // As many fields as the table has, but the first is B instead of A, so HasDescribedFields
  // refuses the description. Its index on field 1 would otherwise be put on A, where each row has
  // 4, and all rows but one would be duplicates.
  repair(Define({Field("B", eftInt32), Field("Name", eftString, 20), Field("C", eftInt32)}, Index("", {1})));
  EXPECT_EQ(Open("Three")->GetTableRecordCount(), rows);

  const std::string file = folder.Native + "Three.DAT";
  // Cuts into the last record, which is then lost: 1099 of 1100 remain. The description has a
  // single field, fewer than the table, so its index is not taken over either.
  std::filesystem::resize_file(file, std::filesystem::file_size(file) - 5);
  repair(Define({Field("A", eftInt32)}, Index("", {1})));
  EXPECT_EQ(Open("Three")->GetTableRecordCount(), rows - 1);
}

// The records take as much room as the descriptor of the field that the table lacks.
TEST_F(Repair, TakesNoOlderTableForAnEmptyOne) {
  // A record of these three fields takes 24 bytes, so the rows together are as long as one field
  // descriptor.
  constexpr int rows = FieldDescSize / 24;
  std::vector<TFieldDesc> fields = {Field("A", eftInt32), Field("B", eftInt32), Field("C", eftString, 3)};
  Create(Define(fields, Index("", {1})), "Old");
  {
    const auto table = Open("Old");
    for (int row = 1; row <= rows; ++row) table->AppendRecord(TTestRow(*table).Set("A", row).Data(), false);
  }
  const std::string file = folder.Native + "Old.DAT";
  // Without its header the file does not say how many fields it has. Its length fits three fields
  // with these rows as well as four fields with no row, and the description given to the repair
  // has four.
  std::fstream(file, std::ios::in | std::ios::out | std::ios::binary) << std::string(DataHeaderSize, '\0');
  fields.push_back(Field("D", eftInt32));
  TTableDesign design;
  static_cast<TTableDefinition&>(design) = Define(fields, Index("", {1}));
  const auto cursor = Closed("Old");
  cursor->MadeAs = &design;
  cursor->VerifyRepairTable(false, false, false);
  EXPECT_EQ(Open("Old")->GetTableRecordCount(), rows);
}

TEST_F(Repair, NeedsTheTableAlone) {
  CreateNotes();
  TLocalCursor shared(database);
  shared.SetTableName("Notes");
  // This cursor did not ask for exclusive use, which is refused before the files are opened.
  EXPECT_EQ(CodeOf([&] { shared.VerifyRepairTable(false, false, false); }), ENGINE_NEEDEXCLACCESS);
  const auto open = Open("Notes");
  // Even a verification cannot share the files with an open cursor.
  EXPECT_EQ(CodeOf([&] { Closed()->VerifyRepairTable(true, false, false); }), ENGINE_OSEACCES);
}

}  // namespace
