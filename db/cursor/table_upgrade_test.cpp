/*
 * Builds a table of notes with the current engine, rewrites its files byte by byte in the layout
 * of an older version, and checks what the upgrade makes of them. Each test first calls
 * CreateNotesWithMore and then MakeOlder, which reads the table just made and overwrites its
 * files, so both must be given the same version. Some tests then damage single bytes on disk
 * before the upgrade starts. Run upgrades through a closed cursor and gathers the messages and
 * finished steps that the tests compare.
 */
#include <fstream>

#include "db/cursor/whole_table_testing.h"
#include "db/storage/scrambled.h"
#include "db/values/value_text.h"

namespace {

using TBytesOf = std::vector<std::uint8_t>;

class Upgrade : public TWholeTableTest {
 protected:
  // Notes with a price and a day. Tables before version 3 had no full-text index.
  void CreateNotesWithMore(int version) {
    // The added fields become numbers 7 and 8, by which the code below and the tests address them.
    TTableDefinition notes = Notes();
    TFieldDesc price = Field("Price", eftBCD), day = Field("Day", eftDate);
    price.Decimals = price.DataDecimals = 2;
    day.Default = "CURRENT_DATE";
    notes.Fields.push_back(price);
    notes.Fields.push_back(day);
    // The definition is replaced as a whole two lines on, so the secondary and the full-text
    // indexes are taken out of it first. The full-text one is put back just for versions above 2.
    const std::vector<TIndexDesc> secondary = notes.Secondary;
    const TIndexDesc text = notes.Text;
    notes = Define(notes.Fields, notes.Primary, secondary);
    // MakeOlder and the tests that damage blobs compute offsets with blocks of 64 bytes. Another
    // size here would make them hit the wrong bytes.
    notes.Properties.BlobBlockSize = 64;
    if (version > 2) notes.Text = text;
    Create(notes, "Notes");
    if (version > 2) {
      const auto cursor = Open("Notes", [](TLocalCursor& c) { c.SetExclusive(true); });
      TTextIndexParams params = cursor->GetTextIndexParams();
      // Together with the 22 usual stop words these make the 522 that the tests expect after an
      // upgrade. The length matters too: one test breaks the link from the first page of the list
      // to the next.
      for (int i = 0; i < 500; ++i) params.StopWords.Add("saddle" + std::to_string(i));  // more than a page
      params.SpaceChars.Add('~');
      cursor->SetTextIndexParams(params);
    }
    const auto cursor = Open("Notes");
    for (int i = 1; i <= 9; ++i) {
      TTestRow row(*cursor);
      row.Set("Number", i).Set("Name", "N" + std::to_string(i)).Set("Age", i % 3);
      // Record 3 goes without a text, so that the upgrade also meets a blob field with nothing in
      // it.
      if (i != 3) Write(*cursor, row, "Text", LongText(i));
      TValueBuffer value{};
      CurrencyToBCD(2, value.data(), SQLTextToCurrency("0.75"));
      cursor->SetTableFieldValue(7, row.Data(), value.data());
      cursor->AppendRecord(row.Data(), true);
    }
    // Leaves a deleted record among the nine. MakeOlder walks the physical records and so carries
    // it over, and the upgrade still reports 9 records.
    TTestRow row = Edit(*cursor, 5);
    cursor->DeleteRecord(row.Data(), true);
  }

  // Writes the table's files as an engine of that version would have.
  void MakeOlder(int version, const std::string& password = {}) {
    const bool encrypted = !password.empty();
    // Does nothing without a password, so the callers below need not ask. Each call scrambles one
    // run of bytes, and the runs must be cut as the engine cuts them when it reads.
    const auto scramble = [&](TBytesOf& bytes, std::size_t at, std::size_t size) {
      if (encrypted) ScrambleData(&bytes[at], size);
    };
    TBytesOf data, index, blobs;
    {
      // The cursor lives in this inner block, so it is gone before the files are written anew at
      // the end.
      const auto cursor = Closed();
      cursor->OpenForMaintenance();
      TDataTable& table = cursor->Table();
      // Old files refer to a blob block by its byte offset, new ones by its number from 1. Block 3
      // becomes BlobHeaderSize + 2 * 64, that is 128 bytes behind the header. Zero and negative
      // values are no block numbers and stay as they are.
      const auto offset_of = [&](std::int32_t block) { return block > 0 ? BlobHeaderSize + (block - 1) * 64 : block; };

      std::vector<int> places;  // of the fields in an old record
      int size = RecordHeaderSize;
      for (int i = 1; i <= table.Data().GetFieldCount(); ++i) {
        const TFieldDesc& field = table.Data().GetFieldDesc(i);
        // An auto-increment field sits in the record header at a fixed place and adds nothing to
        // the record size. Any other field takes one leading byte plus its data: a blob has 4
        // bytes of data, or 8 in version 4, and a BCD field has 8.
        places.push_back(field.IsAutoInc() ? AutoIncOffset : size);
        if (!field.IsAutoInc())
          size += 1 + (field.IsBlob() ? (version == 4 ? 8 : 4) : field.Type == eftBCD ? 8 : field.DataSize);
      }

      TDataHeader header = table.Data().GetHeader();
      header.Version = static_cast<std::uint8_t>(version);
      header.RecordSize = static_cast<std::uint16_t>(size);
      header.Encrypted = encrypted;
      header.Password = password;
      // The password is scrambled whenever there is one, while the rest of the data header stays
      // plain.
      ScrambleText(header.Password.data(), header.Password.size());
      data.resize(DataHeaderSize);
      header.WriteTo(data.data(), false);

      // Up to version 2 a field description is a shorter record with a layout of its own, filled
      // by hand below. From version 3 on, the current WriteTo serves after the offset and the BCD
      // size are adapted.
      const std::size_t desc_size = version <= 2 ? 265 : 768;
      for (int i = 1; i <= table.Data().GetFieldCount(); ++i) {
        TFieldDesc field = table.Data().GetFieldDesc(i);
        // The older spelling of the default. KeepsEverything expects the upgrade to turn it into
        // CURRENT_DATE.
        if (field.Type == eftDate) field.Default = "date";
        const int place = places[static_cast<std::size_t>(i - 1)];
        TBytesOf desc(desc_size);
        if (version <= 2) {
          Store<std::uint16_t>(&desc[0], static_cast<std::uint16_t>(field.Number));
          StoreShortString(&desc[2], field.Name, 30);
          const std::uint8_t type[] = {field.Type, field.SubType, field.Size, field.Decimals};
          std::copy_n(type, 4, &desc[84]);
          Store<std::uint16_t>(&desc[88], static_cast<std::uint16_t>(place));
          desc[90] = field.Required;
          StoreShortString(&desc[194], field.Default, 50);
        } else {
          field.Offset = static_cast<std::uint16_t>(place);
          if (field.Type == eftBCD) field.DataSize = 8;
          field.WriteTo(desc.data());
          // Puts a value where the upgrade must not take it over from a version 3 table.
          if (version == 3) desc[93] = 2;  // meant nothing then
        }
        data.insert(data.end(), desc.begin(), desc.end());
      }
      // All field descriptions are scrambled as one run, whereas each record further down is a run
      // of its own.
      scramble(data, DataHeaderSize, data.size() - DataHeaderSize);

      for (int number = 1; number <= cursor->GetPhysicalRecordCount(); ++number) {
        const TRecordPin record = cursor->ReadRecord(number);
        TBytesOf old(static_cast<std::size_t>(size));
        // The record header is the same in both layouts and is copied whole. It brings the
        // auto-increment value along, which is why such fields are skipped in the loop.
        std::copy_n(record->Data(), RecordHeaderSize, old.data());
        for (int i = 1; i <= table.Data().GetFieldCount(); ++i) {
          const TFieldDesc& field = table.Data().GetFieldDesc(i);
          if (field.IsAutoInc()) continue;
          const std::uint8_t* from = record->Data() + field.Offset;
          std::uint8_t* to = &old[static_cast<std::size_t>(places[static_cast<std::size_t>(i - 1)])];
          to[0] = from[0];
          if (field.IsBlob()) {
            Store<std::int32_t>(to + 1, offset_of(Load<std::int32_t>(from + 1)));
            // Only version 4 has room for the four bytes that follow the block number. Copying
            // them for an older version would run into the next field.
            if (version == 4) std::copy_n(from + 5, 4, to + 5);
          } else if (field.Type == eftBCD) {
            // The older form of the price is an integer. Every record gets the same one, which has
            // to come out of the upgrade as 0.75.
            Store<std::int64_t>(to + 1, 752);
          } else {
            std::copy_n(from + 1, field.DataSize, to + 1);
          }
        }
        data.insert(data.end(), old.begin(), old.end());
        scramble(data, data.size() - old.size(), old.size());
      }

      // Up to version 2 the index file is built here as a bare header without any pages, so the
      // upgrade has to make the keys anew from the records.
      index.resize(version <= 2 ? 2560 : IndexHeaderSize);
      if (version <= 2) {
        index[13] = static_cast<std::uint8_t>(cursor->GetIndexCount());
        // Index 0 is described as well, so there is one entry more than the count in byte 13.
        // Entries are 76 bytes long and start at 14: index 1 stands at 90, index 2 at 166.
        for (int i = 0; i <= cursor->GetIndexCount(); ++i) {
          const TIndexDesc& desc = cursor->GetIndexDesc(i);
          std::uint8_t* at = &index[14 + static_cast<std::size_t>(i) * 76];
          StoreShortString(at, desc.Name, 30);
          at[31] = static_cast<std::uint8_t>(desc.KeySize);
          at[34] = desc.Unique;
          at[35] = desc.FieldCount;
          std::memcpy(at + 36, desc.FieldNumbers.data(), 32);
          at[68] = 9;  // a root page that nobody will find
        }
      } else {
        // From version 3 on, the present index file is taken over with all its pages, and just the
        // version byte changes. The stop words come along this way.
        index.resize(static_cast<std::size_t>(table.Index().GetSize()));
        table.Index().Read(0, index.data(), static_cast<int>(index.size()));
        index[8] = static_cast<std::uint8_t>(version);
      }
      const std::size_t piece = std::min<std::size_t>(index.size(), PageSize);  // the header is as long as a page
      // Every page is scrambled by itself, starting with the header.
      for (std::size_t at = 0; at < index.size(); at += piece) scramble(index, at, piece);

      blobs.resize(static_cast<std::size_t>(table.Blob().GetSize()));
      table.Blob().Read(0, blobs.data(), static_cast<int>(blobs.size()));
      // Has to run before the bytes in question are scrambled, because it reads the number in
      // place.
      const auto convert = [&](std::size_t at) {
        Store<std::int32_t>(&blobs[at], offset_of(Load<std::int32_t>(&blobs[at])));
      };
      blobs[8] = static_cast<std::uint8_t>(version);
      convert(9);
      convert(13);
      scramble(blobs, 0, BlobHeaderSize);
      // Each block begins with two block numbers, the second being the next block of the same
      // blob. The block header and the data behind it are scrambled as separate runs.
      for (std::size_t block = BlobHeaderSize; block < blobs.size(); block += 64) {
        convert(block);
        convert(block + 4);
        scramble(blobs, block, BlockHeaderSize);
        scramble(blobs, block + BlockHeaderSize, 64 - BlockHeaderSize);
      }
    }
    const auto write = [&](const char* name, const TBytesOf& bytes) {
      std::ofstream(folder.Native + name, std::ios::binary | std::ios::trunc)
          .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    };
    write("Notes.DAT", data);
    write("Notes.IDX", index);
    write("Notes.BLB", blobs);
  }

  void Run() {
    const auto cursor = Closed();
    // The log holds the messages of the last run only, but steps keeps growing until a test clears
    // it.
    log.clear();
    cursor->OnUpgradeLog = [this](TDataCursor&, const std::string& line) { log.push_back(line); };
    cursor->OnUpgradeProgress = [this](TDataCursor&, const std::string& step, int percent) {
      // A step is noted when it reports 100 percent, so steps lists the finished ones in their
      // order.
      if (percent == 100) steps.push_back(step);
    };
    cursor->UpgradeTable();
  }

  std::vector<std::string> log, steps;
};

TEST_F(Upgrade, KeepsEverything) {
  for (const int version : {0, 2, 3, 4}) {
    SCOPED_TRACE(version);
    CreateNotesWithMore(version);
    const std::string before = ContentsNow();
    // Read before the files are rewritten, since the old table cannot be opened any more.
    const std::int32_t change_no = Open("Notes")->Table().Data().GetHeader().LastBlobChangeNo;
    MakeOlder(version);
    // An ordinary open must refuse the old table, which also proves that MakeOlder has changed it.
    EXPECT_EQ(CodeOf([&] { Open("Notes"); }), ENGINE_OLDVERSION);
    steps.clear();
    Run();
    ASSERT_EQ(log.size(), 9u);
    EXPECT_EQ(log[1], "Field definitions of Notes upgraded to latest table version 3.00");
    EXPECT_EQ(log[2], "9 records of Notes upgraded to latest table version 3.00");
    EXPECT_EQ(log[3], std::string(version <= 2 ? "Index definitions" : "Index header") +
                          " of Notes upgraded to latest table version 3.00");
    EXPECT_EQ(log[6].substr(0, 32), "Repair of table Notes started at");
    EXPECT_EQ(steps.front(), "Upgrading field definitions for Notes");
    EXPECT_EQ(steps.back(), "Rebuilding indexes");

    EXPECT_EQ(ContentsNow(), before);
    EXPECT_TRUE(NoWorkIsLeft());
    // The files from before the upgrade must still be there under these extensions.
    for (const char* old : {"Notes.DUP", "Notes.IUP", "Notes.BUP"})
      EXPECT_TRUE(std::filesystem::exists(folder.Native + old));
    {
      const auto notes = Open("Notes");
      EXPECT_EQ(notes->GetTableFieldDesc(8).Default, "CURRENT_DATE");
      // Version 4 records carry the four bytes after the block offset, so the last change number
      // has to survive. For the other versions 18 is expected.
      EXPECT_EQ(notes->Table().Data().GetHeader().LastBlobChangeNo, version == 4 ? change_no : 18);
      // Without a full-text index in the old table the upgrade falls back on the 22 usual stop
      // words, and the added space character is not there either.
      EXPECT_EQ(notes->GetTextIndexParams().StopWords.Count(), version <= 2 ? 22 : 522);
      EXPECT_EQ(notes->GetTextIndexParams().SpaceChars.Has('~'), version > 2);
      TTestRow row(*notes);
      notes->GetNextRecord(row.Data());
      TValueBuffer value{};
      EXPECT_TRUE(notes->GetTableFieldValue(7, row.Data(), value.data()));
      EXPECT_EQ(CurrencyToSQLText(BCDToCurrency(value.data())), "0.75");
      // The upgraded table must also take new records, and the check below has to hold with this
      // one in it.
      AppendNote(*notes, 100, "New");
    }
    EXPECT_TRUE(Closed()->VerifyRepairTable(true, false, false));

    // A second upgrade must stop at once, with this single message.
    Run();
    EXPECT_EQ(log,
              (std::vector<std::string>{"Notes is already at the highest table version of 3.00, upgrade aborted"}));
  }
}

TEST_F(Upgrade, OfAScrambledTableNeedsItsPassword) {
  CreateNotesWithMore(3);
  const std::string before = ContentsNow();
  MakeOlder(3, "Secret");
  // The refused attempt must leave the files as they were, since the same files are upgraded right
  // after it.
  EXPECT_EQ(CodeOf([&] { Run(); }), ENGINE_NOTSUFFTABLERIGHTS);
  session.AddPassword("Secret");
  Run();
  EXPECT_EQ(ContentsNow(), before);
  EXPECT_EQ(Open("Notes")->GetTextIndexParams().StopWords.Count(), 522);
}

TEST_F(Upgrade, WorksInMemory) {
  CreateNotesWithMore(3);
  const std::string before = Contents(*Open("Notes"));
  MakeOlder(3);
  for (const char* name : {"Notes.DAT", "Notes.IDX", "Notes.BLB"}) {
    std::ifstream file(folder.Native + name, std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(file), {});
    TFileHandler copy;
    copy.FileName = folder.Path + name;
    copy.InMemory = true;
    copy.CreateFile();
    copy.Write(0, bytes.data(), static_cast<int>(bytes.size()));
    copy.Close();
    // With the files gone from the disk, the upgrade can succeed only with the copies in memory.
    std::filesystem::remove(folder.Native + name);
  }
  const auto notes = Closed();
  notes->SetInMemory(true);
  notes->UpgradeTable();
  notes->OpenCursor();
  EXPECT_EQ(Contents(*notes), before);
  EXPECT_EQ(notes->GetTextIndexParams().StopWords.Count(), 522);
  notes->CloseCursor();
  notes->DeleteTable();
}

TEST_F(Upgrade, TakesTheUsualStopWordsForDamagedOnes) {
  // Tries a small, a large and a negative page number as the link to the next page of the stop
  // words.
  for (const std::int32_t next : {1, 1000, -1}) {
    SCOPED_TRACE(next);
    CreateNotesWithMore(4);
    MakeOlder(4);
    std::fstream file(folder.Native + "Notes.IDX", std::ios::binary | std::ios::in | std::ios::out);
    std::int32_t first = 0;
    // MakeOlder was given no password, so the header is plain and the first page of the list can
    // be read from it directly.
    file.seekg(14 + TextIndex * 120 + 96);
    file.read(reinterpret_cast<char*>(&first), 4);
    // The header is as long as a page, so page n starts at n * PageSize. This seek is also what a
    // std::fstream needs between reading and writing.
    file.seekp(first * PageSize + 7);
    file.write(reinterpret_cast<const char*>(&next), 4);
    file.close();
    Run();
    EXPECT_EQ(std::count(log.begin(), log.end(), "Invalid or corrupt text indexing parameters in index, error fixed"),
              1);
    // The whole list is given up: none of the 500 added words may remain, not even those on the
    // intact first page.
    EXPECT_EQ(Open("Notes")->GetTextIndexParams().StopWords.Count(), 22);
    ContentsNow();
  }
}

TEST_F(Upgrade, KeepsWhatStandsBeforeALostSector) {
  constexpr int BlockSize = 64, DataSize = BlockSize - BlockHeaderSize;
  // Counted from 0. With block 2 lost, the first two blocks of data must remain; with block 0
  // lost, nothing does.
  for (const int lost : {0, 2}) {  // blocks of the first text
    SCOPED_TRACE(lost);
    CreateNotesWithMore(2);
    MakeOlder(2);
    // The stream is a temporary, closed at the end of this statement, so the zeros are in the file
    // before the upgrade opens it.
    std::fstream(folder.Native + "Notes.BLB", std::ios::binary | std::ios::in | std::ios::out)
        .seekp(BlobHeaderSize + lost * BlockSize)
        .write(std::string(BlockSize, '\0').data(), BlockSize);
    Run();
    EXPECT_EQ(std::count(log.begin(), log.end(), "Could not be kept: 0 records, 1 texts or pictures of others"), 1);
    const auto notes = Open("Notes");
    TTestRow row = Edit(*notes, 1);
    EXPECT_EQ(Read(*notes, row, "Text"), LongText(1).substr(0, static_cast<std::size_t>(lost * DataSize)));
  }
}

// No engine writes one, but it lacks nothing.
TEST_F(Upgrade, TakesAnEmptyTextWithABlockForSound) {
  CreateNotesWithMore(4);
  MakeOlder(4);
  // The first text keeps its block, but the block now claims no successor, no used bytes and a
  // size of 0.
  std::fstream file(folder.Native + "Notes.BLB", std::ios::binary | std::ios::in | std::ios::out);
  const char none[4] = {};
  file.seekp(BlobHeaderSize + 4).write(none, 4);   // the next block
  file.seekp(BlobHeaderSize + 8).write(none, 2);   // the bytes used
  file.seekp(BlobHeaderSize + 14).write(none, 4);  // the size
  // Brings the buffered bytes into the file before the upgrade reads it.
  file.close();
  Run();
  EXPECT_EQ(std::count_if(log.begin(), log.end(), [](auto& line) { return line.starts_with("Could not be kept"); }), 0);
  const auto notes = Open("Notes");
  TTestRow row = Edit(*notes, 1);
  EXPECT_EQ(Read(*notes, row, "Text"), "");
}

TEST_F(Upgrade, LeavesTheOldOrTheNewTableWhereverItIsStopped) {
  CreateNotesWithMore(2);
  const std::string before = ContentsNow();
  MakeOlder(2);
  int old_ones = 0, new_ones = 0;
  StopEverywhere([&] { Run(); },
                 [&](const std::string& where) {
                   // The version in the data header tells which table the stop has left. An old
                   // one must still upgrade in full, and a new one must be complete as it is.
                   const bool is_old = Closed()->GetDataHeader().Version == 2;
                   ++(is_old ? old_ones : new_ones);
                   if (is_old) Run();
                   EXPECT_EQ(ContentsNow(), before) << where;
                 });
  // Shows that the stops fell on both sides of the switch; otherwise one of the two cases would go
  // untested.
  EXPECT_GT(old_ones, 20);
  EXPECT_GT(new_ones, 0);
}

}  // namespace
