/*
 * Exercises TDataFile on files in memory and on the disk: the bytes of the format, reuse of freed
 * records, identities, the cache, and the refusal and mending of damaged headers. The fixtures
 * create a table with the fields of SomeFields, and the tests drive it through small helpers that
 * append, read, free, write and reopen. Changes stay in the cache until they are written, so a
 * test that inspects or damages the file writes first. The test table and cursor steer the cache
 * and imitate other processes.
 */
#include "db/storage/data_file.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <random>

#include "db/storage/table_files_testing.h"

using testing::ElementsAre;

namespace {

// SetFieldDataSize comes last because it works from the type and size set above it. The offset is
// left to the caller, and NewHeader needs both.
TFieldDesc Field(int number, const char* name, EngineFieldType type, int size = 0, EngineFieldSubType sub = estNone) {
  TFieldDesc field;
  field.Number = number;
  field.Name = name;
  field.Type = type;
  field.SubType = sub;
  field.Size = static_cast<std::uint8_t>(size);
  SetFieldDataSize(field);
  return field;
}

// Id (the identity), Points at 9, Name at 14: records of 26 bytes.
std::vector<TFieldDesc> SomeFields() {
  std::vector<TFieldDesc> fields = {Field(1, "Id", eftInt32, 0, estAutoInc), Field(2, "Points", eftInt32),
                                    Field(3, "Name", eftString, 10)};
  // The first 5 bytes belong to the record itself. Id takes 4 bytes from 5, Points one byte and 4
  // of value from 9, Name one byte and 11 of text from 14, which ends the record at 26.
  fields[0].Offset = 5;
  fields[1].Offset = 9;
  fields[2].Offset = 14;
  return fields;
}

constexpr int RecordSize = 26;
// 127 + 3 * 768 = 2431. This and RecordSize must follow any change to SomeFields, since the tests
// compute file positions from them.
constexpr int DataStart = 127 + 3 * 768;

struct TDataFileTest : testing::Test {
  TDataFileTest() {
    file.FileName = "\\memory\\data_file_test.DAT";
    file.InMemory = true;
    file.NewHeader({}, SomeFields());
  }
  ~TDataFileTest() override {
    // A file in memory outlives Close, which is what lets Reopen find it again, so it has to be
    // deleted by name.
    file.Close();
    EngineFileList().DeleteFile(file.FileName, true);
  }

  // Takes a record, gives it the next identity and stores Points: the byte at 9 is set to 1, the
  // value follows at 10. The pin is released on return, so the cache may then write the record out
  // and drop it.
  int Append(int points, bool reuse = true) {
    TRecordPin record = file.AllocRecord(cursor, reuse);
    record->Initialize(file.NextAutoInc());
    Store<std::uint8_t>(record->Data() + 9, 1);
    Store<std::int32_t>(record->Data() + 10, points);
    return record->GetNumber();
  }
  // The pin lasts until the end of the statement, long enough for Load to copy the value.
  int Points(int number) { return Load<std::int32_t>(file.ReadRecord(cursor, number)->Data() + 10); }
  void Free(int number) { file.FreeRecord(*file.ReadRecord(cursor, number), true); }

  void Write() {
    file.WriteDirtyRecords();
    file.WriteHeader(true);
    file.WriteDescriptors();
  }
  void Reopen() {
    // Close drops whatever is cached, so everything must be written before it.
    Write();
    file.Close();
    file.Open();
  }
  // Reads the file and not the cache: changes that are not yet written do not show.
  std::vector<std::uint8_t> Bytes() {
    std::vector<std::uint8_t> bytes(static_cast<std::size_t>(file.GetSize()));
    file.Read(0, bytes.data(), static_cast<int>(bytes.size()));
    return bytes;
  }

  TTestTable table;
  TTestCursor cursor;
  TDataFile file{table};
};

TEST_F(TDataFileTest, WritesTheDocumentedBytes) {
  Append(7);
  Write();
  const std::vector<std::uint8_t> bytes = Bytes();
  ASSERT_EQ(bytes.size(), DataStart + RecordSize);
  EXPECT_EQ(Load<std::int32_t>(&bytes[0]), 1);   // change count
  EXPECT_EQ(bytes[8], 5);                        // version
  EXPECT_EQ(Load<std::int32_t>(&bytes[13]), 2);  // next record
  EXPECT_EQ(Load<std::int32_t>(&bytes[17]), 1);  // last identity
  EXPECT_EQ(Load<std::uint16_t>(&bytes[21]), RecordSize);
  EXPECT_EQ(Load<std::uint16_t>(&bytes[23]), 3);
  EXPECT_EQ(Load<std::int64_t>(&bytes[116]), 32700);
  EXPECT_EQ(LoadShortString(&bytes[127 + 768 + 2], 30), "Points");
  // Stops before Name. Byte 9 is the 1 that Append stores, and bytes 10 to 13 hold the 7, lowest
  // byte first.
  const std::vector<std::uint8_t> record(&bytes[DataStart], &bytes[DataStart] + 14);
  EXPECT_THAT(record, ElementsAre(0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 7, 0, 0, 0));
}

TEST_F(TDataFileTest, ANewTableIsSoundAndKeepsItsRecords) {
  EXPECT_EQ(file.GetFieldIndex("nAME"), 3);
  Write();
  EXPECT_EQ(file.GetSize(), DataStart);
  file.CheckHeader();
  EXPECT_TRUE(file.VerifyRepairHeader(cursor, true));
  for (int i = 1; i <= 1000; ++i) Append(i * i);
  Reopen();
  file.CheckHeader();
  for (int i = 1; i <= 1000; ++i) ASSERT_EQ(Points(i), i * i);
}

// Freeing 5 and then 9 makes the list 9, 5, and the link in record 9 names 5. The list survives
// reopening, so the next records are 9 and 5, then 11 behind the ten that exist.
TEST_F(TDataFileTest, GivesFreedRecordsOutAgainLastOneFirst) {
  for (int i = 0; i < 10; ++i) Append(i);
  Free(5);
  Free(9);
  EXPECT_EQ(record::Link(file.ReadRecord(cursor, 9)->Data()), 5);
  Reopen();
  EXPECT_THAT((std::vector{Append(0), Append(0), Append(0)}), ElementsAre(9, 5, 11));
  Free(3);
  EXPECT_EQ(Append(0, false), 12);  // with the internal primary index
  // Record 3 is not given out even though reuse is allowed again: the allocation without reuse has
  // given up the list.
  EXPECT_EQ(Append(0), 13);
}

TEST_F(TDataFileTest, ADeletedRecordStaysDeletedWhateverIsWrittenOverIt) {
  Append(1);
  // The pin ends with this statement, so the bytes are copied before any other record is read or
  // changed.
  const std::uint8_t* data = file.ReadRecord(cursor, 1)->Data();
  const std::vector<std::uint8_t> image(data, data + RecordSize);
  Free(1);
  file.ReadRecord(cursor, 1)->Assign(image.data());
  EXPECT_TRUE(file.ReadRecord(cursor, 1)->GetDeleted());
  EXPECT_EQ(Append(2), 1);
}

// Record 1 heads the free list but is marked active behind its back. Allocation must notice this
// and extend the file, or it would overwrite a living record.
TEST_F(TDataFileTest, ForgetsAFreeListThatHoldsALivingRecord) {
  Append(1);
  Append(2);
  Free(1);
  record::SetStatus(file.ReadRecord(cursor, 1)->Data(), record::Active);
  EXPECT_EQ(Append(3), 3);
  EXPECT_EQ(Points(1), 1);
}

TEST_F(TDataFileTest, OnlyAllocRecordExtendsTheFile) {
  Append(1);
  // With one record, 2 is the number that the next new record would take. Reading it is an error
  // and must not create it.
  for (int number : {0, -1, 2, 3, INT32_MAX}) EXPECT_EQ(CodeOf([&] { file.ReadRecord(cursor, number); }), 8962);
  EXPECT_EQ(file.GetPhysicalRecordCount(), 1);
}

TEST_F(TDataFileTest, IsFullBeforeItsLimits) {
  Write();
  // Byte 13 holds the next record number. With 26 bytes a record, 153846060 records end at
  // 3999999991; one more would end at 4000000017, beyond MaxTableFileSize.
  for (const std::int32_t next : {200'000'001, 153'846'061}) {  // of records, of bytes
    file.Write(13, &next, 4);
    file.ReadHeader();
    EXPECT_EQ(CodeOf([&] { file.AllocRecord(cursor, true); }), 9479);
  }
}

TEST_F(TDataFileTest, IdentitiesStartAgainAtOne) {
  file.SetLastAutoInc(INT32_MAX);
  // Peeking takes nothing, so NextAutoInc still gives the same 1.
  EXPECT_EQ(file.PeekAutoInc(), 1);
  EXPECT_EQ(file.NextAutoInc(), 1);
}

TEST_F(TDataFileTest, WritesNeighboursInOneCallAndReadsAhead) {
  for (int i = 1; i <= 1000; ++i) Append(i);
  Write();
  EXPECT_EQ(file.GetStatistics().Writes, 1);
  file.DropCachedRecords();
  // Reading forward fetches neighbours along with each record asked for. The way back then finds
  // all 1000 in the cache, so fewer than 8 reads serve both loops.
  for (int i = 1; i <= 1000; ++i) EXPECT_EQ(file.ReadRecord(cursor, i, raCursorForward)->GetNumber(), i);
  for (int i = 1000; i >= 1; --i) file.ReadRecord(cursor, i);
  EXPECT_LT(file.GetStatistics().Reads, 8);
}

// A pin on record 1 must not keep its changed neighbour from being written. The second call finds
// nothing left to write.
TEST_F(TDataFileTest, WritesAChangeBesideARecordThatIsHeld) {
  Append(1);
  Append(2);
  Write();
  const TRecordPin held = file.ReadRecord(cursor, 1);
  TRecordPin changed = file.ReadRecord(cursor, 2);
  Store<std::int32_t>(changed->Data() + 10, 7);
  changed->MarkDirty();
  changed.Release();
  EXPECT_TRUE(file.WriteDirtyRecords());
  EXPECT_FALSE(file.WriteDirtyRecords());
  file.DropCachedRecords();
  EXPECT_EQ(Points(2), 7);
}

struct TSmallCacheTest : TDataFileTest {
  TSmallCacheTest() {
    // LeastCacheSize would otherwise hold the cache at 128 MB, and the small setting below would
    // have no effect.
    file.LeastCacheSize = 0;
    table.settings.MaxTableDataBufferCount = 4;
    Reopen();
  }
};

TEST_F(TSmallCacheTest, NeverLosesWhatIsChangedOrInUse) {
  for (int i = 1; i <= 200; ++i) Append(i);  // the cache writes some to make room
  std::vector<TRecordPin> held;
  for (int i = 1; i <= 100; ++i) {
    // The pins pile up, so up to 100 changed records are in use at once, more than the small cache
    // is meant for. None may be dropped to make room for the reads that follow.
    held.push_back(file.ReadRecord(cursor, i, raNextInFile));
    Store<std::int32_t>(held.back()->Data() + 10, -i);
    held.back()->MarkDirty();
  }
  for (int i = 101; i <= 200; ++i) EXPECT_EQ(Points(i), i);
  held.clear();
  Reopen();
  for (int i = 1; i <= 200; ++i) ASSERT_EQ(Points(i), i <= 100 ? -i : i);
}

TEST_F(TSmallCacheTest, GrowsInsteadOfWritingWhileChangesAreKept) {
  // While the table keeps its changes, making room by writing is forbidden: all 500 records must
  // stay in the cache and the file must not grow.
  table.keeps_changes = true;
  const std::int64_t size = file.GetSize();
  for (int i = 1; i <= 500; ++i) Append(i);
  for (int i = 1; i <= 500; ++i) ASSERT_EQ(Points(i), i);
  EXPECT_EQ(file.GetSize(), size);
  file.DropCachedRecords();  // a rollback
  // Dropping the records leaves the header in memory still counting 500. Reading it from the file
  // brings the count back to 0.
  file.ReadHeader();
  EXPECT_EQ(file.GetPhysicalRecordCount(), 0);
}

TEST_F(TDataFileTest, ADroppedRecordLivesUntilItsLastRelease) {
  Append(1);
  Write();
  TRecordPin first = file.ReadRecord(cursor, 1);
  // Another process changes the table while the next record is looked for.
  Append(2);
  Write();
  // Record 2 must not be cached, or the read below would need no lock and the callback would not
  // run.
  file.DropCachedRecords();
  cursor.on_read_lock = [this] {
    file.DropCachedRecords();
    cursor.on_read_lock = {};
    return true;
  };
  // The caches were dropped while the lock was being taken, so the read gives an empty pin and the
  // caller would have to start anew.
  EXPECT_FALSE(file.ReadRecord(cursor, 2));
  EXPECT_EQ(Load<std::int32_t>(first->Data() + 10), 1);
  // The record has left the cache and lives only through this pin. Marking it dirty therefore
  // brings nothing to the file.
  first->MarkDirty();
  first.Release();
  EXPECT_FALSE(file.WriteDirtyRecords());
  EXPECT_EQ(Points(1), 1);
}

// --- On the disk ---------------------------------------------------------------------------------------------

struct TDiskFileTest : testing::Test {
  TDiskFileTest() {
    file.FileName = MakeUniqueFileName("\\tmp\\", ".DAT", false);
    file.NewHeader({}, SomeFields());
  }
  ~TDiskFileTest() override {
    file.Close();
    EngineFileList().DeleteFile(file.FileName, false);
  }
  TTestTable table;
  TTestCursor cursor;
  TDataFile file{table};
};

TEST_F(TDiskFileTest, RecordsStayChangedWhenTheDiskIsFull) {
  // Header and descriptors fill the file up to DataStart beforehand, so that only the record runs
  // into the limit.
  file.WriteHeader(true);
  file.WriteDescriptors();
  file.AllocRecord(cursor, true)->Initialize(1);

  rlimit old{};
  getrlimit(RLIMIT_FSIZE, &old);
  // Exceeding the limit raises SIGXFSZ, which by default ends the process. Ignored, it leaves the
  // write to fail with an error.
  const auto old_handler = std::signal(SIGXFSZ, SIG_IGN);
  // Only the soft limit is lowered; the hard one stays, so the old value can be set again.
  const rlimit full{DataStart, old.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  const int code = CodeOf([&] { file.WriteDirtyRecords(); });
  setrlimit(RLIMIT_FSIZE, &old);
  std::signal(SIGXFSZ, old_handler);

  EXPECT_EQ(code, 9218);
  // The failed write left the record marked as changed, so a second attempt still finds it and
  // succeeds.
  EXPECT_TRUE(file.WriteDirtyRecords());
  EXPECT_EQ(file.GetSize(), DataStart + RecordSize);
}

TEST_F(TDiskFileTest, OthersSeeAChangeOnce) {
  file.WriteHeader(true);
  file.WriteDescriptors();
  file.Close();
  file.Open();
  TDataFile other(table);
  other.FileName = file.FileName;
  other.Open();
  EXPECT_FALSE(other.RefreshHeader());
  EXPECT_FALSE(file.WriteHeader(false));
  EXPECT_TRUE(file.WriteHeader(true));
  // The forced write raised the change counter. Refreshing takes the new header over, so the next
  // call sees no difference.
  EXPECT_TRUE(other.RefreshHeader());
  EXPECT_FALSE(other.RefreshHeader());
}

TEST(TScrambledFileTest, HidesItsTextsAndGivesThemBack) {
  TTestTable table;
  TTestCursor cursor;
  TDataFile file(table);
  file.InMemory = true;
  file.FileName = "\\memory\\scrambled.DAT";
  TTableProperties properties;
  // Longer than MaxPassword: the first 15 characters are kept, "a password that".
  properties.Password = "a password that is too long";
  properties.Description = "Diary";
  properties.Encrypted = true;
  file.NewHeader(properties, SomeFields());
  TRecordPin record = file.AllocRecord(cursor, true);
  record->Initialize(1);
  std::memcpy(record->Data() + 15, "Bella", 5);
  record.Release();
  file.WriteDirtyRecords();
  file.WriteHeader(true);
  file.WriteDescriptors();

  std::string bytes(static_cast<std::size_t>(file.GetSize()), 0);
  file.Read(0, bytes.data(), static_cast<int>(bytes.size()));
  for (const char* text : {"password", "Diary", "Points", "Bella"}) EXPECT_EQ(bytes.find(text), bytes.npos) << text;

  file.Close();
  file.Open();
  file.CheckHeader();
  EXPECT_EQ(file.GetPassword(), "a password that");
  EXPECT_EQ(file.GetDescription(), "Diary");
  EXPECT_EQ(file.GetFieldIndex("points"), 2);
  EXPECT_STREQ(reinterpret_cast<const char*>(file.ReadRecord(cursor, 1)->Data() + 15), "Bella");
  file.Close();
  EngineFileList().DeleteFile(file.FileName, true);
}

// --- Damaged headers -----------------------------------------------------------------------------------------

struct TDamage {
  const char* Name;
  int At;  // in the file
  std::string Bytes;
  std::string Finding;  // without ", error fixed"
  bool CanBeFixed = true;
};

struct TDamagedHeaderTest : TDataFileTest, testing::WithParamInterface<TDamage> {};

constexpr int Second = 127 + 768, Third = 127 + 2 * 768;

// Each case overwrites a few bytes of a table with three records. "\7" at 13 claims 6 records
// instead of 3, and "\4nAmE" is a length byte and a name that differs from the third field's only
// in case. A zero byte needs the explicit length 1, since a plain literal would end before it.
INSTANTIATE_TEST_SUITE_P(
    , TDamagedHeaderTest,
    testing::Values(
        TDamage{"BlankName", Second + 2, {"\0", 1}, "Invalid field name (blank) for field # 2 in table header"},
        TDamage{"DigitFirst", Second + 3, "5", "Invalid field name (first character) for field 5oints in table header"},
        TDamage{"SameName", Second + 2, "\4nAmE", "Invalid field name (duplicate) for field nAmE in table header"},
        TDamage{"LongName", Third + 2, std::string("\x1F") + std::string(31, 'x'),
                "Invalid field name (too long) for field xxxxxxxxxxxxxxxxxxxxxxxxxxxxxx in table header"},
        TDamage{"SizeOfNumber", Second + 86, "\7", "Invalid field length for field Points in table header"},
        TDamage{"Default", Second + 196, "\1x", "Invalid default value for field Points in table header"},
        TDamage{"Minimum", Second + 94, "\1x", "Invalid minimum value for field Points in table header"},
        TDamage{"Decimals", Second + 87, "\2", "Invalid field decimals for field Points in table header"},
        TDamage{"Offset", Second + 90, "\1", "Invalid field offset for field Points in table header"},
        TDamage{"Number", Second, "\7", "Invalid field number for field Points in table header"},
        TDamage{"RecordSize", 21, {"\0", 1}, "Invalid physical record length in table header"},
        TDamage{"NextRecord", 13, "\7", "Physical record count not correct"},
        TDamage{"FreeRecord", 9, "\7", "Invalid next free record pointer"}),
    [](const auto& info) { return info.param.Name; });

TEST_P(TDamagedHeaderTest, IsRefusedReportedAndMended) {
  for (int i = 1; i <= 3; ++i) Append(i);
  Write();
  // This goes straight to the file, past the header in memory. Closing and opening makes the
  // damage take effect.
  file.Write(GetParam().At, GetParam().Bytes.data(), static_cast<int>(GetParam().Bytes.size()));
  file.Close();
  file.Open();
  EXPECT_EQ(CodeOf([&] { file.CheckHeader(); }), 8961);
  EXPECT_FALSE(file.VerifyRepairHeader(cursor, true));
  EXPECT_THAT(cursor.log, testing::Contains(GetParam().Finding));
  cursor.log.clear();
  // A repair also returns false when it has mended everything: the result tells whether errors
  // were found.
  EXPECT_FALSE(file.VerifyRepairHeader(cursor, false));
  EXPECT_THAT(cursor.log, testing::Contains(GetParam().Finding + ", error fixed"));
  Reopen();
  file.CheckHeader();
  for (int i = 1; i <= 3; ++i) EXPECT_EQ(Points(i), i);
}

TEST_F(TDataFileTest, RepairCutsHalfARecordOff) {
  for (int i = 1; i <= 10; ++i) Append(i);
  Write();
  file.Write(file.GetSize(), "stray", 5);
  EXPECT_FALSE(file.VerifyRepairHeader(cursor, true));
  EXPECT_FALSE(file.VerifyRepairHeader(cursor, false));
  EXPECT_THAT(cursor.log, ElementsAre("Physical records not aligned on even record size boundaries",
                                      "Physical records not aligned on even record size boundaries, error fixed"));
  EXPECT_EQ(file.GetSize(), DataStart + 10 * RecordSize);
  file.CheckHeader();
}

// The changed type and size describe a Points of 8 bytes, which would reach into Name. The records
// cannot be read by that, so the repair must refuse and leave both header and descriptors unmarked
// as changed.
TEST_F(TDataFileTest, RepairDoesNotTakeRecordsApartByADamagedDescriptor) {
  for (int i = 1; i <= 10; ++i) Append(i);
  Write();
  const std::uint8_t type = eftFloat, size = 8;
  file.Write(Second + 84, &type, 1);
  file.Write(Second + 88, &size, 1);
  file.Close();
  file.Open();
  const std::vector<std::uint8_t> before = Bytes();
  EXPECT_EQ(CodeOf([&] { file.VerifyRepairHeader(cursor, false); }), 8961);
  EXPECT_FALSE(file.WriteHeader(false));
  EXPECT_FALSE(file.WriteDescriptors());
  EXPECT_EQ(Bytes(), before);
}

// Whatever bytes a header holds: an engine error, or a table that can be read.
TEST_F(TDataFileTest, SurvivesAnyHeader) {
  for (int i = 1; i <= 20; ++i) Append(i);
  Write();
  const std::vector<std::uint8_t> sound = Bytes();
  file.Close();
  // The fixed seed makes the rounds repeat from run to run.
  std::mt19937 random(7);
  int opened = 0;
  for (int round = 0; round < 3000; ++round) {
    std::vector<std::uint8_t> bytes = sound;
    for (int i = 0; i < 3; ++i)
      bytes[random() % (random() % 2 ? 127 : DataStart)] = static_cast<std::uint8_t>(random() % 4 ? random() : 0);
    TFileHandler raw;
    raw.FileName = file.FileName;
    raw.InMemory = true;
    raw.CreateFile();
    raw.Write(0, bytes.data(), static_cast<int>(bytes.size()));
    raw.Close();
    const auto use = [&] {
      // A damaged header may claim a huge number of records. The limit of 25 keeps rounds short
      // and still reaches past the 20 that exist.
      const int count = std::min(file.GetPhysicalRecordCount(), 25);
      for (int i = 1; i <= count; ++i) file.ReadRecord(cursor, i, raCursorForward);
      Append(1);
      Write();
    };
    CodeOf([&] { file.Open(); });
    if (file.IsOpen()) {
      ++opened;
      CodeOf([&] { file.CheckHeader(); });
      CodeOf(use);
      CodeOf([&] { file.VerifyRepairHeader(cursor, true); });
      CodeOf([&] { file.VerifyRepairHeader(cursor, false); });
      CodeOf(use);
    }
    file.Close();
  }
  // Guards against a test that passes because Open refuses nearly every file and the rest is never
  // tried.
  EXPECT_GT(opened, 1000);
  file.Open();
}

}  // namespace
