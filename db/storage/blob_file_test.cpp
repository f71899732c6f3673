/*
 * Texts are stored as chains of 512-byte blocks in an in-memory BLOB file, and the tests compare
 * what comes back, the header's fields, raw bytes and error codes. The fixture gives each test a
 * fresh file, one cursor and a running change number, by which a chain is known to belong to its
 * record. Blocks and header can wait in memory, so tests that look at raw bytes have them written
 * first. The tests of damage patch bytes with Damage, look with Check and mend with Repair, which
 * must be given each BLOB that is to survive.
 */
#include "db/storage/blob_file.h"

#include <gmock/gmock.h>

#include <random>

#include "db/storage/table_files_testing.h"

using testing::ElementsAre;

namespace {

// A block begins with a header of 18 bytes, which leaves 494 for the text: 494 letters fill one
// block, 495 take two.
constexpr int BlockData = 512 - 18;

struct TBlobFileTest : testing::Test {
  TBlobFileTest() {
    file.FileName = "\\memory\\blob_file_test.BLB";
    file.InMemory = true;
    file.CreateFile();
  }
  ~TBlobFileTest() override {
    file.Close();
    EngineFileList().DeleteFile(file.FileName, true);
  }

  // Stores a text as the BLOB that begins at `first`, or as a new one. Every save has a change number of its own.
  struct TBlob {
    std::int32_t First = 0, ChangeNo = 0;
  };
  // First is taken back after the write because it changes: from 0 to a new chain, or to 0 for an
  // empty text. The change number is set before the write, so a Save that raises leaves the blob
  // with a number its blocks do not carry.
  void Save(TBlob& blob, const std::string& text) {
    TBlobBuffer buffer(file, cursor);
    buffer.FirstBlock = blob.First;
    buffer.ChangeNo = blob.ChangeNo = ++change_no;
    buffer.Data = text;
    buffer.WriteData();
    blob.First = buffer.FirstBlock;
  }
  TBlob New(const std::string& text) {
    TBlob blob;
    Save(blob, text);
    return blob;
  }
  std::string Text(const TBlob& blob) {
    TBlobBuffer buffer(file, cursor);
    buffer.FirstBlock = blob.First;
    buffer.ChangeNo = blob.ChangeNo;
    buffer.ReadData();
    return buffer.Data;
  }
  static std::string Letters(char letter, int blocks) {
    return std::string(static_cast<std::size_t>(blocks * BlockData), letter);
  }

  // Whether the file holds this text anywhere.
  bool Holds(const std::string& text) {
    // Changed blocks must reach the file first, or the search would miss text that exists in
    // memory alone.
    Reopen();
    std::string bytes(static_cast<std::size_t>(file.GetSize()), ' ');
    file.Read(0, bytes.data(), static_cast<int>(bytes.size()));
    return bytes.find(text) != bytes.npos;
  }

  void Reopen() {
    file.WriteDirtyBlocks();
    file.WriteHeader(true);
    file.Close();
    file.Open();
  }
  void Damage(int block, int at, std::int32_t value) {
    Reopen();
    // Block 1 lies right behind the 512-byte file header, so offset 14 of block 2 is byte 512 +
    // 512 + 14 = 1038. The first Reopen leaves no changed block that could be written over the
    // value later; the second makes the value be read.
    file.Write(512 + (block - 1) * 512 + at, &value, 4);
    Reopen();
  }

  bool Check(TBlob& blob, bool verify_only) {
    return file.VerifyRepairBlobs(cursor, verify_only, false, 7, blob.ChangeNo, blob.First);
  }
  // As the repair of a table does it.
  void Repair(std::initializer_list<TBlob*> blobs) {
    // The order matters: the header check empties the set of blocks in use, each Check adds those
    // of its chain, and RebuildFreeBlocks frees the others. A BLOB that is not listed loses its
    // blocks.
    Reopen();
    file.VerifyRepairHeader(cursor, false);
    for (TBlob* blob : blobs) Check(*blob, false);
    file.RebuildFreeBlocks(cursor);
    Reopen();
  }

  TTestTable table;
  TTestCursor cursor;
  TBlobFile file{table};
  std::int32_t change_no = 100;
};

TEST_F(TBlobFileTest, WritesTheDocumentedBytes) {
  New(std::string(BlockData, 'a'));
  EXPECT_EQ(file.GetLastBlockNo(), 1);
  New(std::string(BlockData + 1, 'b'));
  EXPECT_EQ(file.GetLastBlockNo(), 3);
  file.WriteDirtyBlocks();
  file.WriteHeader(false);
  std::vector<std::uint8_t> bytes(static_cast<std::size_t>(file.GetSize()));
  file.Read(0, bytes.data(), static_cast<int>(bytes.size()));
  ASSERT_EQ(bytes.size(), 4 * 512u);
  // Byte 9 starts the number of the first free block, here 0, and byte 13 the next block number, 4
  // after three blocks.
  EXPECT_THAT(std::vector(&bytes[0], &bytes[18]), ElementsAre(1, 0, 0, 0, 0, 0, 0, 0, 5, 0, 0, 0, 0, 4, 0, 0, 0, 1));
  // Block 2 has no previous block, goes on in block 3, uses 0x01EE = 494 bytes, belongs to change
  // 102 and gives the whole text's size, 0x01EF = 495.
  EXPECT_THAT(std::vector(&bytes[1024], &bytes[1043]),
              ElementsAre(0, 0, 0, 0, 3, 0, 0, 0, 0xEE, 1, 102, 0, 0, 0, 0xEF, 1, 0, 0, 'b'));
  // The second block of the chain points back to 2 and holds the one byte left over. Its total
  // size is 0, as the first block carries that.
  EXPECT_THAT(std::vector(&bytes[1536], &bytes[1556]),
              ElementsAre(2, 0, 0, 0, 0, 0, 0, 0, 1, 0, 102, 0, 0, 0, 0, 0, 0, 0, 'b', 0));
}

TEST_F(TBlobFileTest, ChainsShrinkAndGrowWithTheFreeList) {
  TBlob blob = New(Letters('a', 3));
  // Block 1 is kept; 2 and 3 become free, with the one freed last in front.
  Save(blob, "short");
  EXPECT_EQ(file.GetHeader().FirstFreeBlock, 3);
  EXPECT_EQ(Text(blob), "short");
  // This takes block 1, both free blocks and a new one, number 4, so the free list is empty again.
  Save(blob, Letters('b', 4));
  EXPECT_EQ(Text(blob), Letters('b', 4));
  EXPECT_EQ(file.GetLastBlockNo(), 4);
  EXPECT_EQ(file.GetHeader().FirstFreeBlock, 0);
  Save(blob, "");
  EXPECT_EQ(blob.First, 0);
  EXPECT_EQ(Text(blob), "");
  EXPECT_EQ(New("x").First, 4);
}

TEST_F(TBlobFileTest, ForgetsWhatWasDeleted) {
  TBlob diary = New(Letters('a', 3) + "My secret"), other = New("Another text with a long secret at its end");
  EXPECT_TRUE(Holds("My secret"));
  file.FreeChain(cursor, diary.First, false, diary.ChangeNo);
  EXPECT_FALSE(Holds("My secret") || Holds("aaa"));

  Save(other, "Another text");
  EXPECT_FALSE(Holds("secret"));
  TBlobBuffer buffer(file, cursor);
  buffer.FirstBlock = other.First;
  buffer.ChangeNo = ++change_no;
  buffer.Data = "Another";
  EXPECT_TRUE(buffer.ReplaceData(other.ChangeNo));
  EXPECT_FALSE(Holds(" text"));
}

TEST_F(TBlobFileTest, PutsBackWhatWasReplaced) {
  const std::string text = Letters('a', 2) + "end";
  const TBlob blob = New(text);
  Reopen();
  const auto replace = [&](std::int32_t owner, const std::string& data) {
    TBlobBuffer buffer(file, cursor);
    buffer.FirstBlock = blob.First;
    buffer.ChangeNo = ++change_no;
    buffer.Data = data;
    return buffer.ReplaceData(owner);
  };
  file.ForgetReplaced();
  // A replacement has to need as many blocks as the chain has and to name its present owner. The
  // text takes three blocks, so four, one, and three with a wrong owner are refused.
  EXPECT_FALSE(replace(blob.ChangeNo, Letters('b', 4)));
  EXPECT_FALSE(replace(blob.ChangeNo, "short"));
  EXPECT_FALSE(replace(blob.ChangeNo + 1, Letters('b', 3)));
  EXPECT_EQ(Text(blob), text);

  std::string changed = text;
  // Position 3 lies in the first block and 600 in the second, at 600 - 494 = 106.
  changed[3] = changed[600] = 'b';
  EXPECT_TRUE(replace(blob.ChangeNo, changed));
  EXPECT_EQ(Text({blob.First, change_no}), changed);
  changed.pop_back();
  EXPECT_TRUE(replace(change_no, changed));
  EXPECT_EQ(Text({blob.First, change_no}), changed);
  // Two replacements have been written by now. PutBack must reach behind both, to the first text
  // and its change number.
  file.WriteDirtyBlocks();
  file.PutBack(cursor);
  Reopen();
  EXPECT_EQ(Text(blob), text);
}

TEST_F(TBlobFileTest, MovesLongTextsInFewCalls) {
  std::vector<TBlob> blobs;
  // 8192 bytes take 17 blocks, so the 50 texts fill 850 neighbouring blocks, which must go out in
  // a single write.
  for (int i = 0; i < 50; ++i) blobs.push_back(New(std::string(8192, static_cast<char>('0' + i))));
  file.WriteDirtyBlocks();
  EXPECT_EQ(file.GetStatistics().Writes, 1);
  Reopen();
  for (int i = 0; i < 50; ++i)
    EXPECT_EQ(Text(blobs[static_cast<std::size_t>(i)]), std::string(8192, static_cast<char>('0' + i)));
  EXPECT_LE(file.GetStatistics().Reads, 51);
}

TEST_F(TBlobFileTest, LoadsAnewWhenTheTableHasChanged) {
  const TBlob blob = New(Letters('a', 40));
  Reopen();
  int locks = 0;
  cursor.on_read_lock = [&] {
    // Returning true tells the reader that the table has changed. The blocks it has gathered may
    // be stale, so it starts again, which shows in further locks.
    if (++locks != 2) return false;  // in the middle of the chain
    file.DropCachedBlocks();
    return true;
  };
  EXPECT_EQ(Text(blob), Letters('a', 40));
  EXPECT_GT(locks, 2);
}

TEST_F(TBlobFileTest, RefusesWhatAnotherUserHasWritten) {
  TBlob blob = New("mine");
  const TBlob before = blob;
  Save(blob, "theirs");
  EXPECT_EQ(CodeOf([&] { Text(before); }), 8708);
}

TEST_F(TBlobFileTest, WritesNothingWhileChangesAreKept) {
  // The 300 changed blocks exceed what the cache is meant to hold, yet they must stay in memory:
  // the file keeps the 512 bytes of its header.
  file.LeastCacheSize = 0;
  table.settings.MaxTableBlobBufferSize = 0;
  Reopen();
  table.keeps_changes = true;
  const TBlob blob = New(Letters('a', 300));
  EXPECT_EQ(Text(blob), Letters('a', 300));
  EXPECT_EQ(file.GetSize(), 512);
}

TEST_F(TBlobFileTest, ScramblesAllOfIt) {
  table.encrypted = true;
  const TBlob blob = New(Letters('a', 3));
  Reopen();
  file.CheckHeader();
  std::string bytes(static_cast<std::size_t>(file.GetSize()), 0);
  file.Read(0, bytes.data(), static_cast<int>(bytes.size()));
  EXPECT_EQ(bytes.find("aa"), bytes.npos);
  EXPECT_EQ(Text(blob), Letters('a', 3));
}

TEST_F(TBlobFileTest, RefusesBlocksWithoutRoomForData) {
  for (int size : {1, 18, 63}) EXPECT_EQ(CodeOf([&] { file.SetBlockSize(size); }), 8961);
  file.SetBlockSize(64);
}

// --- Damaged chains ------------------------------------------------------------------------------------------

TEST_F(TBlobFileTest, AChainInACircleNeitherHangsNorIsFreed) {
  for (const int back_to : {1, 2, 3}) {
    TBlob blob = New(Letters('a', 3));
    // The last of the three blocks gets a link to the first, the second or itself.
    Damage(blob.First + 2, 4, blob.First + back_to - 1);
    EXPECT_EQ(CodeOf([&] { Save(blob, "new text"); }), 8963);
    EXPECT_EQ(CodeOf([&] { Save(blob, ""); }), 8963);
    EXPECT_EQ(file.GetHeader().FirstFreeBlock, 0);
    // Each round uses three numbers, one for New and two for the Saves that fail. The second round
    // ends at 106, and 101 + 5 / 3 * 3 gives 104.
    blob.ChangeNo = 101 + (change_no - 101) / 3 * 3;  // that of the first save
    EXPECT_FALSE(Check(blob, true));
    EXPECT_EQ(cursor.log.back(), "Recursive intra-block pointer in BLOB file for physical record # 7");
    EXPECT_EQ(Text(blob), Letters('a', 3));  // nothing behind its end is looked at
  }
}

// At is an offset in the block: 4 is the next block, 8 the used bytes, 10 the change number and 14
// the total size.
struct TDamagedChain {
  const char* Name;
  int Block, At;
  std::int32_t Value;
  int LoadError;  // 0: it still loads
  const char* Finding;
  int Left;  // blocks of three
};

struct TDamagedChainTest : TBlobFileTest, testing::WithParamInterface<TDamagedChain> {};

// Used bytes take two bytes but Damage writes four, so 101 << 16 | 5 sets them to 5 and puts the
// low half of change number 101 back. A broken link costs the blocks behind it; a wrong size costs
// none.
INSTANTIATE_TEST_SUITE_P(
    , TDamagedChainTest,
    testing::Values(TDamagedChain{"Owner", 1, 10, 5, 8708, "Invalid BLOB offset", 0},
                    TDamagedChain{"LaterOwner", 2, 10, 5, 8708, "Invalid intra-block pointer", 1},
                    TDamagedChain{"NoSize", 1, 14, 0, 8711, "BLOB size mismatch", 3},
                    TDamagedChain{"NegativeSize", 1, 14, -7, 8963, "BLOB size mismatch", 3},
                    TDamagedChain{"HugeSize", 1, 14, INT32_MAX, 8963, "BLOB size mismatch", 3},
                    TDamagedChain{"LargerSize", 1, 14, 3 * BlockData + 9, 8711, "BLOB size mismatch", 3},
                    TDamagedChain{"SmallerSize", 1, 14, 9, 8711, "BLOB size mismatch", 3},
                    TDamagedChain{"Pointer", 2, 4, 9, 8963, "Invalid intra-block pointer", 2},
                    TDamagedChain{"NegativePointer", 2, 4, -9, 8963, "Invalid intra-block pointer", 2},
                    TDamagedChain{"ItsOwnNumber", 2, 4, 2, 8963, "Recursive intra-block pointer", 2},
                    TDamagedChain{"Used", 2, 8, 101 << 16 | 5, 8711, "Invalid block size", 3},
                    TDamagedChain{"LastUsed", 3, 8, 101 << 16 | 5, 8711, "BLOB size mismatch", 3},
                    TDamagedChain{"End", 2, 4, 0, 8711, "BLOB size mismatch", 2}),
    [](const auto& info) { return info.param.Name; });

TEST_P(TDamagedChainTest, IsReportedAndMended) {
  const TDamagedChain& damage = GetParam();
  TBlob blob = New(Letters('a', 3)), other = New("another one");
  Damage(damage.Block, damage.At, damage.Value);
  EXPECT_EQ(CodeOf([&] { Text(blob); }), damage.LoadError);
  EXPECT_FALSE(Check(blob, true));
  const std::string line = std::string(damage.Finding) + " in BLOB file for physical record # 7";
  EXPECT_EQ(cursor.log.front(), line);
  cursor.log.clear();
  Repair({&blob, &other});
  EXPECT_EQ(cursor.log.front(), line + ", error fixed");
  EXPECT_EQ(Text(blob), Letters('a', damage.Left));
  // A loss may be counted although three blocks are left, hence the lower bound: LargerSize leaves
  // 1491 - 988 = 503 bytes for a last block that is full with 494.
  EXPECT_GE(file.GetLosses(), damage.Left < 3);
  EXPECT_EQ(Text(other), "another one");
  EXPECT_TRUE(Check(blob, true));
}

// Both sizes fit into the last block. Whatever stands in it belongs to the text, and zeros do not.
TEST_F(TBlobFileTest, RepairAddsNoZerosToAText) {
  TBlob blob = New("Star won.");
  // The text has 9 bytes. A size of 60 would add zeros and one of 4 would cut off " won.", so 9
  // must win each time.
  for (const auto& [place, size] : {std::pair{14, 60}, {14, 4}, {8, 101 << 16 | 60}, {8, 101 << 16 | 4}}) {
    Damage(1, place, size);
    Repair({&blob});
    EXPECT_EQ(Text(blob), "Star won.") << place << " " << size;
  }
}

TEST_F(TBlobFileTest, RepairGivesNoTextToTwoRecords) {
  TBlob deleted = New("deleted"), owned = New("owned");
  TBlob first_thief{deleted.First, 900}, second_thief = owned;
  Save(deleted, "");
  // The BLOB checked first keeps the blocks, so owned has to come before second_thief. The first
  // thief fails because the freed block does not carry change 900.
  Repair({&first_thief, &owned, &second_thief});
  EXPECT_EQ(first_thief.First, 0);
  EXPECT_EQ(second_thief.First, 0);
  EXPECT_EQ(Text(owned), "owned");
}

// The program died after it had written the blocks and before the header: the list still names blocks that are in use.
TEST_F(TBlobFileTest, RepairBuildsTheFreeListAnew) {
  TBlob a = New(Letters('a', 2)), b = New(Letters('b', 2)), c = New("c");
  Save(a, "");
  const std::int32_t stale = file.GetHeader().FirstFreeBlock;
  Reopen();
  TBlob d = New(Letters('d', 2));
  file.WriteDirtyBlocks();
  // The blocks of d were taken from the free list, but the header read back here dates from before
  // that and still offers them.
  file.ReadHeader();
  ASSERT_EQ(file.GetHeader().FirstFreeBlock, stale);
  Save(c, "");
  Repair({&b, &d});
  EXPECT_EQ(file.GetHeader().FirstFreeBlock, 5);  // only that of c
  New(Letters('e', 3));
  EXPECT_EQ(Text(b), Letters('b', 2));
  EXPECT_EQ(Text(d), Letters('d', 2));
}

TEST_F(TBlobFileTest, RepairsItsHeader) {
  New(Letters('a', 2));
  Reopen();
  const std::int32_t wrong = 9;
  file.Write(9, &wrong, 4);
  file.Write(13, &wrong, 4);
  file.Write(file.GetSize(), "stray", 5);
  // Reopen would write the sound header over the wrong numbers, so it is not used here.
  file.Close();
  file.Open();
  EXPECT_EQ(CodeOf([&] { file.CheckHeader(); }), 8961);
  EXPECT_FALSE(file.VerifyRepairHeader(cursor, true));
  EXPECT_THAT(cursor.log,
              ElementsAre("BLOB blocks not aligned on even block size boundaries",
                          "Physical BLOB block count not correct", "Invalid free BLOB block pointer in header"));
  EXPECT_FALSE(file.VerifyRepairHeader(cursor, false));
  Reopen();
  file.CheckHeader();
  EXPECT_TRUE(file.VerifyRepairHeader(cursor, true));
  EXPECT_EQ(file.GetLastBlockNo(), 2);
}

// Whatever bytes headers and links hold: an engine error or a text, in bounded time.
TEST_F(TBlobFileTest, SurvivesAnyBytes) {
  std::vector<TBlob> blobs;
  for (int i = 0; i < 6; ++i) blobs.push_back(New(Letters('a', 1 + i)));
  Save(blobs[2], "");
  Reopen();
  std::vector<std::uint8_t> sound(static_cast<std::size_t>(file.GetSize()));
  file.Read(0, sound.data(), static_cast<int>(sound.size()));
  std::mt19937 random(11);
  for (int round = 0; round < 2000; ++round) {
    std::vector<std::uint8_t> bytes = sound;
    // The 21 blocks and the file header make 22 pieces of 512 bytes. Values below 24 are near the
    // real block numbers, so many wrong links still name a block.
    for (int i = 0; i < 6; ++i)
      bytes[random() % (sound.size() / 512) * 512 + random() % 18] = static_cast<std::uint8_t>(random() % 24);
    file.Close();
    TFileHandler raw;
    raw.FileName = file.FileName;
    raw.InMemory = true;
    raw.CreateFile();
    raw.Write(0, bytes.data(), static_cast<int>(bytes.size()));
    raw.Close();
    if (CodeOf([&] { file.Open(); }) != 0) continue;
    const bool usable = CodeOf([&] { file.CheckHeader(); }) == 0;
    std::vector<TBlob> damaged = blobs;
    for (TBlob& blob : damaged) {
      CodeOf([&] { Text(blob); });
      CodeOf([&] { Check(blob, true); });
      if (usable && random() % 4 == 0) CodeOf([&] { Save(blob, Letters('b', static_cast<int>(random() % 8))); });
    }
    if (CodeOf([&] { Repair({&damaged[0], &damaged[1], &damaged[3], &damaged[4], &damaged[5]}); }) != 0) continue;
    // This BLOB was deleted and is not given to Repair. A Save above may have begun a new chain
    // for it, whose blocks are free by now.
    damaged.erase(damaged.begin() + 2);
    for (TBlob& blob : damaged) EXPECT_EQ(CodeOf([&] { Text(blob); }), 0) << round;
  }
}

}  // namespace
