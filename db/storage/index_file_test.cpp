/*
 * Tests how an index file stores its header and leaves, accepts or refuses definitions, caches
 * pages and copes with damaged bytes. The fixture gives each test a fresh index over a small
 * table; keys go from Key and AddKeys into File, and the resulting bytes are compared or changed
 * by hand. The order of steps matters in places: pages and header are written before raw bytes are
 * examined, and the cache is dropped or the file reopened before changed bytes can be noticed. The
 * cursor carries the number of the index worked on, so tests with several indexes set it before
 * they add keys.
 */
#include "db/storage/index_file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <random>

#include "db/storage/data_file.h"
#include "db/storage/index_testing.h"
#include "db/storage/records_bitmap.h"
#include "db/storage/scrambled.h"
#include "db/values/engine_error.h"
#include "db/values/errors_testing.h"

namespace {

// The key size is given by hand, as nothing here derives it. A number field takes 5 bytes, the
// name field 12, and keys that need not be unique take 4 more, so the fields {2, 1} come to 12 + 5
// + 4 = 21.
TIndexDesc MakeDesc(const std::string& name, std::initializer_list<std::uint16_t> fields, int key_size) {
  TIndexDesc desc;
  desc.Name = name;
  desc.FieldCount = static_cast<std::uint8_t>(fields.size());
  std::copy(fields.begin(), fields.end(), desc.FieldNumbers.begin());
  desc.KeySize = static_cast<std::uint16_t>(key_size);
  return desc;
}

// A table of a number, a name of 10 characters and a memo, with a primary key.
class IndexFile : public testing::Test {
 protected:
  // The fields have to be there first, since SetPrimaryIndex looks them up to refuse blobs. Each
  // test thus begins with a primary index already defined.
  void SetUp() override {
    Index.Table.AddField(1, eftInt32);
    Index.Table.AddField(2, eftString, 10);
    Index.Table.AddField(3, eftBlob, 0, estMemo);
    File.SetPrimaryIndex(MakeDesc("", {1}, 5));
  }

  // A leading 1, then four bytes that sort as the number does, so 5 becomes 1, 128, 0, 0, 5. The
  // rest is 0, which lets the same array serve as a 16-byte key of a secondary index.
  std::array<std::uint8_t, 16> Key(int value) {
    std::array<std::uint8_t, 16> key{1};
    EncodeInt32Key(&key[1], value);
    return key;
  }
  void AddKeys(int from, int to) {
    // The number is both key and record number, so a lookup can ask for either. The keys go to the
    // index that the cursor names.
    for (int i = from; i <= to; ++i) File.AddKey(Index.Cursor, Key(i).data(), i);
  }

  TTestIndex Index;
  // Tests go on using this reference after Index.Reopen, so it relies on that object staying in
  // place.
  TIndexFile& File = Index.File;
};

// --- What the file holds -------------------------------------------------------------------------------------------

TEST_F(IndexFile, StoresTheHeader) {
  File.AddSecondaryIndex(MakeDesc("ByName", {2, 1}, 21));
  File.SetRecordCount(7);
  AddKeys(1, 1);
  File.WriteDirtyPages(false);
  // The second call finds nothing changed and writes nothing, which also keeps the change counter
  // at the 1 expected below.
  EXPECT_TRUE(File.WriteHeader(false));
  EXPECT_FALSE(File.WriteHeader(false));
  const auto bytes = Index.Bytes();
  // One page for the header and one for the root leaf with the single key.
  ASSERT_EQ(bytes.size(), 8192u);
  // In order: change counter 1, four zero bytes, version 5, next page number 2, one secondary
  // index and, at offset 14, the empty name of the primary index.
  const std::uint8_t start[] = {1, 0, 0, 0, 0, 0, 0, 0, 5, 2, 0, 0, 0, 1, 0};
  EXPECT_TRUE(std::equal(std::begin(start), std::end(start), bytes.begin()));
  const auto* descs = &bytes[14];
  EXPECT_EQ(Load<std::uint16_t>(descs + 31), 5);  // primary: key size, unique, one field, root page 1
  EXPECT_EQ(descs[35], 1);
  EXPECT_EQ(descs[37], 1);
  EXPECT_EQ(Load<std::int32_t>(descs + 86), 1);
  // Definitions are 120 bytes apart: slot 0 is the primary index, 1 to 30 are the secondary ones,
  // 31 and 32 the system indexes.
  EXPECT_EQ(LoadShortString(descs + 120, 30), "ByName");
  EXPECT_EQ(LoadShortString(descs + 31 * 120, 30), "Sys Deleted");
  EXPECT_EQ(Load<std::uint16_t>(descs + 31 * 120 + 31), 5);
  EXPECT_EQ(LoadShortString(descs + 32 * 120, 30), "Sys Text");
  EXPECT_EQ(Load<std::uint16_t>(descs + 32 * 120 + 31), 68);
  EXPECT_EQ(descs[32 * 120 + 36], 3);
  // The definitions end here: 14 + 33 * 120 = 3974.
  EXPECT_EQ(Load<std::int32_t>(&bytes[3974]), 7);
  EXPECT_EQ(bytes[3978], 0);
}

TEST_F(IndexFile, StoresLeavesInFourWays) {
  // Entries is what follows the page header of 13 bytes. With ecDupByte an entry begins with the
  // number of leading bytes shared with the key before it, with ecTrailByte with the number of
  // zero bytes left out, and with ecFull with both. The second key shares 01 'A' with the first,
  // so its count is 2 and its bytes are stored from 'B' on.
  struct TCase {
    EIndexCompression Compression;
    bool Unique;
    std::vector<std::uint8_t> Entries;
  };
  // Two keys of 8 bytes: 01 'A' 0 0 | 80 0 0 5 and 01 'A' 'B' 0 | 80 0 0 6, with records 7 and 8.
  const TCase cases[] = {
      {ecNone, true, {1, 65, 0, 0, 128, 0, 0, 5, 7, 0, 0, 0, 1, 65, 66, 0, 128, 0, 0, 6, 8, 0, 0, 0}},
      {ecDupByte, true, {0, 1, 65, 0, 0, 128, 0, 0, 5, 7, 0, 0, 0, 2, 66, 0, 128, 0, 0, 6, 8, 0, 0, 0}},
      {ecTrailByte, false, {2, 1, 65, 128, 0, 0, 5, 7, 0, 0, 0, 1, 1, 65, 66, 128, 0, 0, 6, 8, 0, 0, 0}},
      {ecFull, false, {0, 2, 1, 65, 128, 0, 0, 5, 7, 0, 0, 0, 2, 1, 66, 128, 0, 0, 6, 8, 0, 0, 0}},
      {ecFull, true, {0, 0, 1, 65, 0, 0, 128, 0, 0, 5, 7, 0, 0, 0, 2, 0, 66, 0, 128, 0, 0, 6, 8, 0, 0, 0}}};
  // Where keys need not be unique, the last four bytes stand apart, and the zeros left out are
  // those just before them: two in the first key, one in the second. In a unique key only zeros at
  // the very end would count, and both keys end in something else.
  const std::uint8_t first[] = {1, 65, 0, 0, 128, 0, 0, 5}, second[] = {1, 65, 66, 0, 128, 0, 0, 6};
  for (const TCase& c : cases) {
    TTestIndex index;
    index.Define(8, c.Compression, c.Unique);
    // The greater key goes in first, so adding the other one in front of it means that it must be
    // compressed again against its new neighbour.
    index.File.AddKey(index.Cursor, second, 8);
    index.File.AddKey(index.Cursor, first, 7);
    index.File.WriteDirtyPages(false);
    const auto bytes = index.Bytes();
    std::vector<std::uint8_t> page = {ptRootLeaf, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    // Only compressed pages store the size of their entries. The two entries of ecFull without
    // uniqueness take 12 + 11 = 23 bytes, for example, which fits into the low byte.
    if (c.Compression != ecNone) page[11] = static_cast<std::uint8_t>(c.Entries.size());
    page.insert(page.end(), c.Entries.begin(), c.Entries.end());
    page.resize(PageSize);
    EXPECT_TRUE(std::equal(page.begin(), page.end(), bytes.begin() + PageSize))
        << "compression " << c.Compression << (c.Unique ? " unique" : "");
  }
}

// An entry takes 5 bytes of key and 4 of record number, so 500 of them do not fit into one page of
// 4096 bytes. That is why page 1 is expected to be a plain leaf and no longer the root.
TEST_F(IndexFile, OfAScrambledTableShowsNothing) {
  Index.Table.Encrypted = true;
  AddKeys(1, 500);
  Index.Reopen();
  EXPECT_TRUE(File.KeyExists(Index.Cursor, Key(321).data(), 321));
  auto bytes = Index.Bytes();
  EXPECT_NE(bytes[8], TableVersion);
  // Scrambling twice gives back the original, so the same call undoes it. Header and pages are
  // scrambled each on their own, hence one call for each.
  ScrambleData(&bytes[0], PageSize);
  EXPECT_EQ(bytes[8], TableVersion);
  ScrambleData(&bytes[PageSize], PageSize);
  EXPECT_EQ(bytes[PageSize], ptLeaf);
}

// --- Definitions ---------------------------------------------------------------------------------------------------

TEST_F(IndexFile, RefusesDefinitions) {
  // SetUp has defined a primary index, so another one is refused whatever its fields are.
  EXPECT_EQ(CodeOf([&] { File.SetPrimaryIndex(MakeDesc("", {2}, 12)); }), ENGINE_PRIMARYKEYREDEFINE);
  File.AddSecondaryIndex(MakeDesc("ByName", {2}, 16));
  // In turn: no name, a name that begins with a digit, one that differs only in case and a
  // trailing space, and a memo as key field.
  const std::pair<TIndexDesc, int> cases[] = {{MakeDesc("", {2}, 16), ENGINE_INDEXNAMEREQUIRED},
                                              {MakeDesc("2nd", {2}, 16), ENGINE_INVALIDINDEXNAME},
                                              {MakeDesc("BYNAME ", {2}, 16), ENGINE_INDEXEXISTS},
                                              {MakeDesc("Notes", {3}, 16), ENGINE_SEARCHCOLREQD}};
  for (const auto& [desc, code] : cases) EXPECT_EQ(CodeOf([&] { File.AddSecondaryIndex(desc); }), code) << desc.Name;
  TIndexDesc wide = MakeDesc("Wide", {2}, 16);
  // One more than a key may have. The count is checked before the field numbers are read, so no
  // seventeenth one is looked for.
  wide.FieldCount = 17;
  EXPECT_EQ(CodeOf([&] { File.AddSecondaryIndex(wide); }), ENGINE_INDEXLIMIT);
  // Together with ByName these make 30 secondary indexes, the most a header holds.
  for (int i = 2; i <= 30; ++i) File.AddSecondaryIndex(MakeDesc("I" + std::to_string(i), {2}, 16));
  EXPECT_EQ(CodeOf([&] { File.AddSecondaryIndex(MakeDesc("More", {2}, 16)); }), ENGINE_INDEXLIMIT);
  EXPECT_EQ(File.GetIndexCount(), 30);
  File.CheckHeader();
}

// Deleting A moves the definition of B, root page included, from slot 2 to slot 1. B is filled
// first, so the two have different roots in the same file.
TEST_F(IndexFile, IndexesBehindADeletedOneMoveDownWithTheirPages) {
  for (const char* name : {"A", "B"}) File.AddSecondaryIndex(MakeDesc(name, {2}, 16));
  Index.Cursor.IndexNo = 2;
  AddKeys(1, 700);
  Index.Cursor.IndexNo = 1;
  AddKeys(1, 700);
  // The pages are freed while slot 1 still belongs to A, since its definition is what leads to
  // them.
  File.FreeIndexPages(Index.Cursor);
  File.DeleteIndex(1, true);
  EXPECT_EQ(File.FindIndex("b"), 1);
  // The cursor still says index 1, which is B by now.
  EXPECT_TRUE(File.KeyExists(Index.Cursor, Key(650).data(), 650));
  File.AddSecondaryIndex(MakeDesc("C", {2}, 16));
  // A new index must begin without free pages, or it would hand out pages that another index owns.
  EXPECT_EQ(File.GetIndexDesc(2).FreePage, 0);
}

TEST_F(IndexFile, ATemporaryIndexIsNeverStored) {
  TIndexDesc temporary = MakeDesc("Work", {2}, 16);
  temporary.Temporary = true;
  File.AddSecondaryIndex(temporary);
  File.AddSecondaryIndex(MakeDesc("ByName", {2}, 16));
  const int pages = File.GetPageCount();
  Index.Cursor.IndexNo = 1;
  AddKeys(1, 800);
  // Keys of a temporary index go to a file of their own, so the index file gets no new pages from
  // them.
  EXPECT_EQ(File.GetPageCount(), pages);

  File.WriteDirtyPages(true);  // as a transaction begins
  AddKeys(801, 1000);
  File.DropPages(true);  // and is rolled back
  // Key 800 was there when the transaction began, while 801 was added within it.
  EXPECT_TRUE(File.KeyExists(Index.Cursor, Key(800).data()));
  EXPECT_FALSE(File.KeyExists(Index.Cursor, Key(801).data()));

  File.WriteHeader(true);
  TIndexHeader stored;
  // In the file ByName takes slot 1, as the temporary index leaves no gap.
  stored.ReadFrom(Index.Bytes().data());
  EXPECT_EQ(stored.IndexCount, 1);
  EXPECT_EQ(stored.Descs[1].Name, "ByName");
  // Reading the header puts the temporary index back in its old place, so ByName is number 2 again
  // and the keys of index 1 can still be found.
  File.ReadHeader();
  EXPECT_EQ(File.FindIndex("ByName"), 2);
  EXPECT_TRUE(File.KeyExists(Index.Cursor, Key(5).data()));
  Index.Reopen();
  EXPECT_EQ(File.GetIndexCount(), 1);
}

// Each line: what is done to a sound header, and what a verification says.
TEST_F(IndexFile, VerifiesAndRepairsTheHeader) {
  // Damage changes one thing in a sound header. Line is the first line logged by a verification,
  // and Fixed is what a repair adds to it. Both are empty where the header is unsound but nothing
  // is logged.
  struct TCase {
    void (*Damage)(TIndexHeader&);
    std::string Line, Fixed;
  };
  const TCase cases[] = {
      {[](TIndexHeader& h) { h.Descs[1].Name = "1st"; }, "Invalid index name for index 1st", ", error fixed"},
      {[](TIndexHeader& h) { h.Descs[2].Name = "byname"; }, "Duplicate index name for index byname", ", error fixed"},
      {[](TIndexHeader& h) { h.Descs[0].Name = "X"; }, "", ""},
      {[](TIndexHeader& h) {
         // The bad number stands before a good one, so a repair has to move field 2 to the front.
         // What is left then agrees with the stored key size of 16 and the field count of 1.
         h.Descs[1].FieldNumbers = {9, 2};
       },
       "Invalid field number 9 in index ByName", ", error fixed and field removed from index"},
      {[](TIndexHeader& h) {
         // A 0 ends the list only when nothing but zeros follows. Here field 2 does, so the 0
         // counts as a wrong number.
         h.Descs[1].FieldNumbers = {0, 2};
       },
       "Invalid field number 0 in index ByName", ", error fixed and field removed from index"},
      {[](TIndexHeader& h) { h.InternalPrimaryIndex = true; }, "Invalid internal primary index flag in header",
       ", error fixed"},
      {[](TIndexHeader& h) { h.Descs[0].FieldNumbers = {}; }, "Invalid internal primary index flag in header",
       ", error fixed"},
      {[](TIndexHeader& h) { h.Descs[1].FieldNumbers = {}; }, "Invalid key size of 0 for index ByName",
       ", error fixed and index removed"},
      {[](TIndexHeader& h) { h.Descs[2].KeySize = 65535; }, "Invalid key size of 65535 for index Other",
       ", error fixed"},
      {[](TIndexHeader& h) { h.Descs[1].FieldCount = 200; }, "Invalid key field count of 200 for index ByName",
       ", error fixed"},
      {[](TIndexHeader& h) { h.Descs[0].RootPage = 99; }, "Invalid root page pointer for index ", ", error fixed"},
      {[](TIndexHeader& h) { h.Descs[1].FreePage = -1; }, "Invalid free page pointer for index ByName",
       ", error fixed"},
      {[](TIndexHeader& h) { h.Descs[32].DataRootPage = 5; }, "Invalid data root page pointer for index Sys Text",
       ", error fixed"},
      {[](TIndexHeader& h) { h.NextPageNo = -5; }, "", ""},
      {[](TIndexHeader& h) { h.Descs[2].Compression = static_cast<EIndexCompression>(77); }, "", ""},
      {[](TIndexHeader& h) { h.Descs[31].KeySize = 600; }, "", ""}};
  File.AddSecondaryIndex(MakeDesc("ByName", {2}, 16));
  File.AddSecondaryIndex(MakeDesc("Other", {2}, 16));
  File.WriteHeader(true);
  File.CheckHeader();
  EXPECT_TRUE(File.VerifyRepairHeader(Index.Cursor, true));
  for (const TCase& c : cases) {
    TIndexHeader header;
    header.ReadFrom(Index.Bytes().data());
    const TIndexHeader sound = header;
    c.Damage(header);
    std::uint8_t stored[IndexHeaderSize];
    header.WriteTo(stored);
    File.Write(0, stored, IndexHeaderSize);
    // Reading accepts these headers, as it looks only at the version and the index count, which no
    // case touches.
    File.ReadHeader();
    const auto lines = [&](bool verify_only) {
      Index.Cursor.Log.clear();
      // False in both modes, since a repair, too, tells what it found and not what it left.
      EXPECT_FALSE(File.VerifyRepairHeader(Index.Cursor, verify_only)) << c.Line;
      // One damage may cause several lines, and only the first is compared. With the fields 9 and
      // 2, a verification also finds the field count of 1 wrong.
      return Index.Cursor.Log.empty() ? std::string() : Index.Cursor.Log[0];
    };
    EXPECT_EQ(CodeOf([&] { File.CheckHeader(); }), ENGINE_HEADERCORRUPT) << c.Line;
    EXPECT_EQ(lines(true), c.Line);
    // The same check once more, because a verification alone must not have mended anything.
    EXPECT_EQ(CodeOf([&] { File.CheckHeader(); }), ENGINE_HEADERCORRUPT) << c.Line;
    EXPECT_EQ(lines(false), c.Line + c.Fixed);
    File.EmptyFile();  // as the repair goes on: all indexes are built anew
    EXPECT_EQ(CodeOf([&] { File.CheckHeader(); }), 0) << c.Line;
    // The next case reads its header from the file, so the sound one has to be put back.
    sound.WriteTo(stored);
    File.Write(0, stored, IndexHeaderSize);
  }
}

TEST_F(IndexFile, RefusesToOpenWhatItCannotRead) {
  File.WriteHeader(true);
  File.Close();
  const std::pair<int, int> cases[] = {{8, ENGINE_OLDVERSION}, {13, ENGINE_HEADERCORRUPT}};  // version; index count
  for (const auto& [at, code] : cases) {
    // Opened under the same name, the handler reaches the bytes of the closed file in memory, so
    // one byte can be changed without the index file knowing.
    TFileHandler raw;
    raw.FileName = File.FileName;
    raw.InMemory = true;
    raw.Open();
    std::uint8_t old = 0;
    // Wrong in both places: it is not the version, and it is one more than the 30 secondary
    // indexes allowed.
    const std::uint8_t damaged = 31;
    // The old byte is put back at the end of the round, so each case has a single wrong byte and
    // the last Open succeeds.
    raw.Read(at, &old, 1);
    raw.Write(at, &damaged, 1);
    raw.Close();
    EXPECT_EQ(CodeOf([&] { File.Open(); }), code);
    EXPECT_FALSE(File.IsOpen());
    raw.Open();
    raw.Write(at, &old, 1);
  }
  File.Open();
}

// --- The cache -----------------------------------------------------------------------------------------------------

TEST_F(IndexFile, APinnedPageOutlivesTheCache) {
  // A pin holds a page just as the cache does. Dropping the cache gives up only its own hold, so
  // the page can still be read and changed.
  AddKeys(1, 5);
  TPagePin page;
  bool retry = false;
  ASSERT_TRUE(File.GetRootPage(Index.Cursor, page, retry));
  File.DropPages(false);
  EXPECT_EQ(page->GetEntryCount(), 5);
  page->SetNextPage(1);
}

TEST_F(IndexFile, BeginsAnewWhenTheTableHasChanged) {
  AddKeys(1, 1000);
  Index.Reopen();
  Index.Cursor.Changes = 2;
  TPagePin page;
  // No page is handed out once the table is found to have changed: the pin stays empty, and the
  // way down from the root has to begin again.
  EXPECT_FALSE(File.ReadPage(Index.Cursor, 1, page));
  EXPECT_FALSE(page);
  // FindLeaf begins again by itself. The keys are 1 to 1000, so 777 is also the position, counted
  // across the leaves.
  const TLeafEntry at = File.FindLeaf(Index.Cursor, [&](const TPage& leaf, int& entry, int& position) {
    return leaf.SearchKey(Index.Cursor, Key(777).data(), false, entry, position);
  });
  EXPECT_EQ(at.Position, 777);
}

TEST_F(IndexFile, ChangesWaitInTheCacheWhileTheTableKeepsThem) {
  File.WriteHeader(true);
  // From here on, dirty pages have to stay in the cache, even if it grows beyond its usual size.
  Index.Table.Keeps = true;
  const auto size = File.GetSize();
  std::array<std::uint8_t, 600> key{1};
  // Uncompressed, an entry takes 522 + 4 bytes, so 7 fit into a page and 16000 keys need at least
  // 2286 leaves.
  Index.Define(522);
  for (int i = 0; i < 16000; ++i) {  // more pages than the cache holds otherwise
    EncodeInt32Key(&key[1], i);
    File.AddKey(Index.Cursor, key.data(), i + 1);
  }
  ASSERT_GT(File.GetPageCount(), 2200);
  // The page count includes pages that exist only in the cache, so it has grown while the file has
  // not.
  EXPECT_EQ(File.GetSize(), size);
  Index.Table.Keeps = false;
  EXPECT_TRUE(File.WriteDirtyPages(false));
  EXPECT_FALSE(File.WriteDirtyPages(false));
  File.TrimPageCaches();
  EXPECT_TRUE(File.KeyExists(Index.Cursor, key.data(), 16000));
}

TEST_F(IndexFile, WhatCouldNotBeWrittenIsStillToBeWritten) {
  TTestIndexTable table;
  TTestIndexCursor cursor;
  TIndexFile file(table);
  const std::string path = testing::TempDir() + "index_full.IDX";
  file.FileName = path;
  // The engine gets the path with backslashes, and the plain form is kept for removing the file at
  // the end.
  std::replace(file.FileName.begin(), file.FileName.end(), '/', '\\');
  file.CreateFile();
  TIndexDesc desc;
  desc.KeySize = 5;
  desc.Unique = true;
  file.SetIndexDesc(PrimaryIndex, desc);
  file.WriteHeader(true);
  for (int i = 1; i <= 2000; ++i) file.AddKey(cursor, Key(i).data(), i);

  rlimit old{};
  getrlimit(RLIMIT_FSIZE, &old);
  // This leaves room for the header and page 1, while 2000 entries of 9 bytes need at least five
  // leaves, so writing must fail on the way.
  const rlimit full{8192, old.rlim_max};
  // By default this signal ends the process. When it is ignored, the write fails with an error
  // that the engine can report.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  const int error = CodeOf([&] { file.WriteDirtyPages(false); });
  // Limit and handler are restored before anything is expected, so neither the second attempt nor
  // other tests are held to them.
  setrlimit(RLIMIT_FSIZE, &old);
  std::signal(SIGXFSZ, handler);
  EXPECT_EQ(error, ENGINE_WRITEERR);

  // True means that pages were still waiting: a failed write must not mark them as written.
  EXPECT_TRUE(file.WriteDirtyPages(false));
  file.WriteHeader(true);
  file.Close();
  file.Open();
  for (int i = 1; i <= 2000; ++i) EXPECT_TRUE(file.KeyExists(cursor, Key(i).data(), i));
  file.Close();
  std::filesystem::remove(path);
}

TEST_F(IndexFile, ReadersShareAndAWriterIsAlone) {
  // A setting shared by all tests: lowered so that the locks refused below are given up soon, and
  // put back at the end.
  LockPatience = 5;
  int first = 0, second = 0;
  // Each reader is told its byte through the argument and gives back that same one. Two can thus
  // read at once, while a writer needs all the bytes and gets none until both are done.
  EXPECT_TRUE(File.LockReadByte(first));
  EXPECT_TRUE(File.LockReadByte(second));
  EXPECT_FALSE(File.LockAllReadBytes());
  EXPECT_TRUE(File.UnlockReadByte(first));
  EXPECT_TRUE(File.UnlockReadByte(second));
  EXPECT_TRUE(File.LockAllReadBytes());
  EXPECT_FALSE(File.LockReadByte(first));
  EXPECT_TRUE(File.UnlockAllReadBytes());
  EXPECT_FALSE(File.UnlockAllReadBytes());
  LockPatience = 98'300;
}

// --- Damaged files -------------------------------------------------------------------------------------------------

TEST_F(IndexFile, OnlyAllocatingMakesTheFileLonger) {
  AddKeys(1, 3);
  TPagePin page;
  // Page 0 is the header and page 1 the only page there is. Other numbers must raise an error and
  // not be taken for new pages.
  for (const int number : {-1, 0, 2, 3, 1 << 30})
    EXPECT_EQ(CodeOf([&] { File.ReadPage(Index.Cursor, number, page); }), ENGINE_INDEXCORRUPT);
  EXPECT_EQ(File.GetPageCount(), 1);
}

TEST_F(IndexFile, AListOfFreePagesThatLeadsToAPageInUseIsGivenUp) {
  AddKeys(1, 1000);
  for (const bool cached : {true, false}) {
    TIndexHeader header;
    Index.Reopen();
    header.ReadFrom(Index.Bytes().data());
    // Page 2 is in use, so the list now leads to live keys. One round has that page in the cache,
    // the other only in the file.
    header.Descs[0].FreePage = 2;
    std::uint8_t stored[IndexHeaderSize];
    header.WriteTo(stored);
    File.Write(0, stored, IndexHeaderSize);
    File.ReadHeader();
    TPagePin page;
    if (cached) File.ReadPage(Index.Cursor, 2, page);
    const int pages = File.GetPageCount();
    // Handing out page 2 would destroy its keys, so a new page is added at the end. The list is
    // emptied, or the next call would come upon the same page.
    EXPECT_EQ(File.AllocPage(Index.Cursor)->GetPageNo(), pages + 1);
    EXPECT_EQ(File.GetIndexDesc(0).FreePage, 0);
  }
}

// Everything that is done with an index, on files with a few wrong bytes: engine errors at most, and no endless loops.
TEST_F(IndexFile, DamageRaisesErrorsAndNothingElse) {
  struct TKind {
    int KeySize;
    EIndexCompression Compression;
    bool Unique;
  };
  // The seed is fixed and the sequence of mt19937 is standardised, so a failing round can be
  // repeated.
  std::mt19937 random(20);
  int errors = 0;
  for (const TKind& kind : {TKind{9, ecNone, false},
                            {60, ecDupByte, true},
                            {60, ecTrailByte, false},
                            {60, ecFull, false},
                            {300, ecFull, true}}) {
    TTestIndex index;
    index.Define(kind.KeySize, kind.Compression, kind.Unique);
    index.Table.AddField(1, eftInt32);
    std::array<std::uint8_t, KeyBufferSize> key{1};
    // Returns the shared buffer, so a key holds only until the next call. Where keys need not be
    // unique, the number also fills their last four bytes.
    const auto make = [&](int number) {
      EncodeInt32Key(&key[1], number);
      if (!kind.Unique) EncodeInt32Key(&key[static_cast<std::size_t>(kind.KeySize - 4)], number);
      return key.data();
    };
    for (int i = 1; i <= 900; ++i) index.File.AddKey(index.Cursor, make(i * 3), i);
    for (int i = 1; i <= 900; i += 5) index.File.RemoveKey(index.Cursor, make(i * 3));
    index.File.WriteDirtyPages(false);
    index.File.WriteHeader(true);
    // Each round starts from this copy, so damage does not add up.
    const auto sound = index.Bytes();

    for (int round = 0; round < 600; ++round) {
      auto bytes = sound;
      for (int i = static_cast<int>(random() % 4); i >= 0; --i) {
        // Headers of pages and the beginning of the file are hit more often than keys.
        std::size_t at = random() % bytes.size();
        // Half of the hits are moved to the first 40 bytes of their page: 9000 lies in the page at
        // 8192 and becomes something from 8192 to 8231.
        if (random() % 2) at = at / PageSize * PageSize + random() % 40;
        // One time in four a single bit is flipped, otherwise a random byte is stored. The shift
        // binds tighter than the ^.
        bytes[at] = static_cast<std::uint8_t>(random() % 4 ? random() : bytes[at] ^ 1 << random() % 8);
      }
      index.File.SetSize(0);
      index.File.Write(0, bytes.data(), static_cast<int>(bytes.size()));
      // Pages cached in the round before would hide the damage.
      index.File.DropPages(false);
      const auto attempt = [&](const auto& action) { errors += CodeOf(action) != 0; };
      // If this raises, the header of the round before stays in memory and the steps below go on
      // with it.
      attempt([&] { index.File.ReadHeader(); });
      attempt([&] { index.File.CheckHeader(); });
      attempt([&] { index.File.VerifyRepairHeader(index.Cursor, true); });
      for (int i = 0; i < 6; ++i) {
        const int number = static_cast<int>(random() % 2800);
        // Stays empty if FindLeaf raises, which is why it is tested before its page is used.
        TLeafEntry at;
        attempt([&] { index.File.KeyExists(index.Cursor, make(number)); });
        attempt([&] {
          at = index.File.FindLeaf(index.Cursor, [&](const TPage& page, int& entry, int& position) {
            page.FindPosition(number, entry, position);
          });
        });
        attempt([&] {
          TRecordsBitmap records;
          records.SetSize(900);
          int entry = 1;
          if (at) at.Page->AddRangeToBitmap(index.Cursor, make(2700), entry, records);
        });
        attempt([&] { index.File.AddKey(index.Cursor, make(number), 1); });
        attempt([&] { index.File.RemoveKey(index.Cursor, make(number + 1)); });
      }
      attempt([&] { index.File.WriteDirtyPages(false); });
      attempt([&] { index.File.FreeIndexPages(index.Cursor); });
      attempt([&] { index.File.VerifyRepairHeader(index.Cursor, false); });
    }
  }
  // With few errors, the damage would have missed what the engine checks, and the rounds would
  // prove little.
  EXPECT_GT(errors, 500);
}

}  // namespace
