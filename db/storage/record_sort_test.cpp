/*
 * Checks the sort of a table file by adding small records, sorting them and reading back what the
 * file then holds. Each test runs twice, with memory for all its records and with so little that
 * larger inputs go through runs and a merge; both must give the same rows. Sort also checks the
 * record count and the file size, and Rows the numbering.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <random>

#include "db/storage/data_file.h"
#include "db/storage/table_files_testing.h"
#include "db/storage/table_testing.h"

using testing::ElementsAre;

namespace {

// A result table: Name, Points and Sum.
struct TRecordSortTest : testing::TestWithParam<int> {
  TRecordSortTest() {
    table.path = folder.Path;
    file.FileName = table.path + "result.DAT";
    Create(0);
  }
  // The file is closed and deleted first, so whatever is still in the folder was left by a sort.
  ~TRecordSortTest() override {
    file.Close();
    file.DeleteFile();
    EXPECT_TRUE(std::filesystem::is_empty(folder.Native)) << "a work file is left";
  }

  void Create(std::uint16_t language_id) {
    file.Close();
    // Each field takes one byte for whether it has a value, then its data. Name starts at 9,
    // Points at 19 and Sum at 24, and a record has 29 bytes.
    int offset = 9;
    for (int i = 0; i < 3; ++i) {
      TFieldDesc& field = fields[static_cast<std::size_t>(i)];
      field.Number = i + 1;
      field.Name = std::string("F") + static_cast<char>('1' + i);
      field.Type = i == 0 ? eftString : eftInt32;
      field.Size = i == 0 ? 8 : 0;
      field.Offset = static_cast<std::uint16_t>(offset);
      SetFieldDataSize(field);
      offset += field.DataSize + 1;
    }
    TTableProperties properties;
    properties.LanguageID = language_id;
    file.NewHeader(properties, fields);
  }

  void Add(const std::string& name, int points) {
    TRecordPin record = file.AllocRecord(cursor, false);
    record->Initialize(file.NextAutoInc());
    // Initialize has zeroed the record, so an empty name stays a field without a value.
    if (!name.empty()) {
      record->Data()[9] = 1;
      std::memcpy(record->Data() + 10, name.data(), name.size());
    }
    record->Data()[19] = record->Data()[24] = 1;
    SetInt(record->Data(), 20, points);
    // Sum starts as a copy of Points. After grouping, Points still shows which record began the
    // group, and Sum what was added.
    SetInt(record->Data(), 25, points);
  }

  static int Int(const std::uint8_t* record, int at) { return Load<std::int32_t>(record + at); }
  static void SetInt(std::uint8_t* record, int at, int value) { Store<std::int32_t>(record + at, value); }

  // "name points sum" of every record; checks numbers and identities on the way.
  std::vector<std::string> Rows() {
    std::vector<std::string> rows;
    for (int i = 1; i <= file.GetPhysicalRecordCount(); ++i) {
      // The sort has dropped the cache, so this reads what it wrote.
      const TRecordPin record = file.ReadRecord(cursor, i);
      const std::uint8_t* data = record->Data();
      EXPECT_EQ(record::Link(data), i);
      EXPECT_EQ(record->GetAutoInc(), i);
      rows.push_back(reinterpret_cast<const char*>(data + 10) + std::string(" ") + std::to_string(Int(data, 20)) + " " +
                     std::to_string(Int(data, 25)));
    }
    return rows;
  }

  std::vector<TFieldDesc> By(std::initializer_list<int> numbers) {  // negative: descending
    std::vector<TFieldDesc> keys;
    for (int number : numbers) {
      keys.push_back(fields[static_cast<std::size_t>(std::abs(number) - 1)]);
      keys.back().SortDescending = number < 0;
    }
    return keys;
  }

  int Sort(std::initializer_list<int> numbers, TRecordSort sort = {}) {
    const std::vector<TFieldDesc> keys = By(numbers);
    sort.Fields = keys;
    // With 300 bytes at most five records fit at a time: each takes 29 bytes, an item of 16 and a
    // key of at least 8.
    file.SortMemory = GetParam();
    const int count = file.SortRecords(sort);
    EXPECT_EQ(count, file.GetPhysicalRecordCount());
    EXPECT_EQ(file.GetSize(), file.GetDataStart() + count * file.GetRecordSize());
    return count;
  }

  static TRecordSort Grouping() {
    TRecordSort sort;
    sort.Aggregate = [](bool first, const std::uint8_t* source, std::uint8_t* target) {
      // The first record of a group already has its own points in Sum, so only later ones are
      // added.
      if (!first) SetInt(target, 25, Int(target, 25) + Int(source, 25));
    };
    return sort;
  }

  TTestFolder folder;
  TTestTable table;
  TTestCursor cursor;
  std::vector<TFieldDesc> fields = std::vector<TFieldDesc>(3);
  TDataFile file{table};
};

// In memory, and through runs of a few records.
INSTANTIATE_TEST_SUITE_P(, TRecordSortTest, testing::Values(1 << 20, 300),
                         [](const auto& info) { return info.param > 1000 ? "InMemory" : "Merging"; });

TEST_P(TRecordSortTest, SortsByFieldsAndKeepsEqualOnesInOrder) {
  int sum = 0;
  for (const char* name : {"b", "", "a", "c", "b", "a", "ab", "", "c", "b"}) Add(name, sum++ / 3);
  Sort({1, -2});
  EXPECT_THAT(Rows(),
              ElementsAre(" 2 2", " 0 0", "a 1 1", "a 0 0", "ab 2 2", "b 3 3", "b 1 1", "b 0 0", "c 2 2", "c 1 1"));
  // Points are no key here. They still descend within a name because the first sort gave out new
  // identities in that order.
  Sort({-1});
  EXPECT_THAT(Rows(),
              ElementsAre("c 2 2", "c 1 1", "b 3 3", "b 1 1", "b 0 0", "ab 2 2", "a 1 1", "a 0 0", " 2 2", " 0 0"));
}

TEST_P(TRecordSortTest, AgreesWithAStableSort) {
  std::mt19937 random(3);
  std::vector<std::string> expected;
  for (int i = 0; i < 5000; ++i) {
    // There are only 52 possible names for 5000 records, so many are equal and their order is put
    // to the test.
    const std::string name(1 + random() % 2, static_cast<char>('a' + random() % 26));
    Add(name, i);
    expected.push_back(name + " " + std::to_string(i) + " " + std::to_string(i));
  }
  std::ranges::stable_sort(expected, {}, [](const std::string& row) { return row.substr(0, row.find(' ')); });
  Sort({1});
  EXPECT_EQ(Rows(), expected);
}

TEST_P(TRecordSortTest, KeepsOneOfEqualRecords) {
  for (const char* name : {"b", "a", "b", "a", "A"}) Add(name, 1);
  TRecordSort sort;
  sort.Distinct = true;
  Sort({1, 2}, sort);
  EXPECT_THAT(Rows(), ElementsAre("A 1 1", "a 1 1", "b 1 1"));
  // "A" and "a" are now equal. "A" remains, as the first sort put it in front and gave it the
  // lower identity.
  sort.CaseInsensitive = true;
  Sort({1, 2}, sort);
  EXPECT_THAT(Rows(), ElementsAre("A 1 1", "b 1 1"));
}

TEST_P(TRecordSortTest, MergesGroupsAndDropsThoseThatHavingRefuses) {
  // The remainders 1, 2 and 0 give b, c and a, so each name gets three records; a has 3 + 6 + 9 =
  // 18.
  for (int i = 1; i <= 9; ++i) Add(std::string(1, "abc"[i % 3]), i);
  TRecordSort sort = Grouping();
  int finalized = 0;
  sort.Finalize = [&](std::uint8_t*) { ++finalized; };
  sort.Having = [](const std::uint8_t* record) { return Int(record, 25) != 12; };  // b: 1 + 4 + 7
  Sort({1}, sort);
  EXPECT_THAT(Rows(), ElementsAre("a 3 18", "c 2 15"));
  // The refused group is finalized too, since Having is asked afterwards.
  EXPECT_EQ(finalized, 3);
}

TEST_P(TRecordSortTest, ALimitCountsCompleteGroups) {
  for (int i = 1; i <= 9; ++i) Add(std::string(1, "abc"[i % 3]), i);
  TRecordSort sort = Grouping();
  sort.Having = [](const std::uint8_t* record) { return Int(record, 25) != 18; };  // a
  // The refused a does not use up the limit. b is complete when the first c arrives, and the sort
  // stops there.
  sort.Limit = 1;
  Sort({1}, sort);
  EXPECT_THAT(Rows(), ElementsAre("b 1 12"));
}

TEST_P(TRecordSortTest, ALimitKeepsTheFirst) {
  for (int i = 9; i >= 1; --i) Add("x", i);
  TRecordSort sort;
  sort.Limit = 3;
  Sort({2}, sort);
  EXPECT_THAT(Rows(), ElementsAre("x 1 1", "x 2 2", "x 3 3"));
}

TEST_P(TRecordSortTest, TextsOfALanguageStandInItsOrder) {
  Create(0x0407);  // German
  // By bytes, "apart" and "\xC4pfel" would both come after "Zelt".
  for (const char* name : {"Zelt", "\xC4pfel", "Birne", "apart", ""}) Add(name, 1);
  Sort({1});
  EXPECT_THAT(Rows(), ElementsAre(" 1 1", "apart 1 1", "\xC4pfel 1 1", "Birne 1 1", "Zelt 1 1"));
  Sort({-1});
  EXPECT_THAT(Rows(), ElementsAre("Zelt 1 1", "Birne 1 1", "\xC4pfel 1 1", "apart 1 1", " 1 1"));
}

// No record is taken, so only the part of the file before the records remains.
TEST_P(TRecordSortTest, AnEmptyTableStaysEmpty) { EXPECT_EQ(Sort({1}), 0); }

}  // namespace
