#include "db/cursor/busy_table_testing.h"
#include "db/cursor/cursor_testing.h"

namespace {

class Keys : public TCursorTest {
 protected:
  // The numbers of records that a search by name leads to: -1 when it was not found, and the record reached.
  struct TFound {
    bool Found;
    int Number;
    bool operator==(const TFound&) const = default;
    friend void PrintTo(const TFound& f, std::ostream* out) { *out << (f.Found ? "found " : "not found ") << f.Number; }
  };
  static TFound Find(TLocalCursor& cursor, const std::string& name, const TLocalCursor::TSearch& search) {
    TTestRow wanted(cursor), found(cursor);
    wanted.Set("Name", name);
    const bool is_it = cursor.FindRecord(wanted.Data(), search, found.Data());
    return {is_it, found.Int("Number")};
  }
};

TEST_F(Keys, AreFound) {
  TTableDefinition definition = Horses();
  TIndexDesc backward = Index("Backward", {2});
  backward.Descending = true;
  backward.KeySize = definition.Secondary[0].KeySize;
  definition.Secondary.push_back(backward);
  Create(definition);
  const auto horses = Open();
  const char* names[] = {"Ajax", "Bella", "Bella", "Belle", "Cleo", "Zorro"};
  for (int i = 0; i < 6; ++i) Append(*horses, i + 1, names[i], i);

  struct TCase {
    const char* Index;
    const char* Name;
    TLocalCursor::TSearch Search;
    TFound Found;
  };
  const TCase cases[] = {
      {"ByName", "Bella", {}, {true, 2}},
      {"ByName", "Bell", {}, {false, 2}},
      {"ByName", "Bell", {.PartialLength = 4, .Nearest = true}, {true, 2}},
      {"ByName", "Belle", {.PartialLength = 5, .Nearest = true}, {true, 4}},
      {"ByName", "D", {.Nearest = true}, {false, 6}},
      {"ByName", "Zz", {.Nearest = true}, {false, 6}},
      {"ByName", "Zorro, who was a very long name", {.PartialLength = 31, .Nearest = true}, {false, 6}},
      {"Backward", "Bella", {}, {true, 3}},
      {"Backward", "Bell", {.PartialLength = 4, .Nearest = true}, {true, 4}},
      {"Backward", "D", {.Nearest = true}, {false, 5}},
  };
  for (const TCase& test : cases) {
    SCOPED_TRACE(std::string(test.Index) + " " + test.Name);
    horses->SetIndexName(test.Index);
    horses->SetToBegin();
    std::string name = test.Name;
    name.resize(std::min<std::size_t>(name.size(), 21));
    EXPECT_EQ(Find(*horses, name, test.Search), test.Found);
    EXPECT_FALSE(horses->IsEOF());
  }

  // A whole key of a unique index moves the cursor only when it is there.
  horses->SetIndexName("");
  horses->SetToRecordNumber(3);
  TTestRow wanted(*horses);
  EXPECT_FALSE(horses->FindRecord(wanted.Set("Number", 17).Data(), {}));
  EXPECT_EQ(horses->GetRecordNumber(), 3);
  EXPECT_TRUE(horses->FindRecord(wanted.Set("Number", 5).Data(), {}));
  EXPECT_EQ(horses->GetRecordNumber(), 5);
  EXPECT_EQ(CodeOf([&] { horses->SetIndexName("ByColour"); }), ENGINE_INVALIDINDEXNAME);
}

TEST_F(Keys, LimitARange) {
  TTableDefinition definition = Horses();
  TIndexDesc backward = Index("Backward", {3, 1});
  backward.Descending = true;
  backward.KeySize = 14;
  definition.Secondary.push_back(backward);
  TIndexDesc mixed = backward;  // ages ascend, numbers descend
  mixed.Name = "Mixed";
  mixed.Descending = false;
  mixed.FieldDescending[1] = true;
  definition.Secondary.push_back(mixed);
  Create(definition);
  const auto horses = Open();
  for (int i = 1; i <= 9; ++i) Append(*horses, i, "Star", (i + 2) / 3);  // ages 1, 1, 1, 2, 2, 2, 3, 3, 3

  using TNumbers = std::vector<int>;
  struct TCase {
    const char* Index;
    int From, To;
    TNumbers Shown;
  };
  const TCase cases[] = {
      {"ByAge", 2, 2, {4, 5, 6}},
      {"ByAge", 2, 0, {4, 5, 6, 7, 8, 9}},
      {"ByAge", 0, 1, {1, 2, 3}},
      {"ByAge", 3, 1, {}},
      {"ByAge", 4, 9, {}},
      {"Backward", 3, 2, {9, 8, 7, 6, 5, 4}},
      {"Backward", 2, 0, {6, 5, 4, 3, 2, 1}},
      {"Backward", 0, 3, {9, 8, 7}},
      {"Backward", 1, 3, {}},
      {"Mixed", 2, 2, {6, 5, 4}},
  };
  for (const TCase& test : cases) {
    SCOPED_TRACE(std::string(test.Index) + " " + std::to_string(test.From) + " " + std::to_string(test.To));
    horses->SetIndexName(test.Index);
    TTestRow from(*horses), to(*horses);
    from.Set("Age", test.From), to.Set("Age", test.To);
    horses->SetRangeToRecords(test.From ? from.Data() : nullptr, 1, test.To ? to.Data() : nullptr, 1);
    EXPECT_EQ(horses->GetRecordCount(), static_cast<int>(test.Shown.size()));
    EXPECT_EQ(Numbers(*horses), test.Shown);
    horses->ResetRange();
    EXPECT_EQ(horses->GetRecordCount(), 9);
    if (test.Shown.empty()) {
      EXPECT_EQ(Rest(*horses).size(), 9u) << "a cursor that had no record stands before the first one";
    }
  }
}

void ShowAge(TLocalCursor& horses, int age) {
  TTestRow edge(horses);
  edge.Set("Age", age);
  horses.SetRangeToRecords(edge.Data(), 1, edge.Data(), 1);
}

// Somebody is writing. When the table can be read again, it shows the range that was asked for, not the one before.
TEST_F(Keys, LimitARangeAlsoOfABusyTable) {
  session.ChangeSettings({{.StrictChangeDetection = true}});
  Create(Horses());
  const auto horses = Open();
  for (int age = 1; age <= 3; ++age) Append(*horses, age, "Star", age);
  horses->SetIndexName("ByAge");
  ShowAge(*horses, 1);
  {
    const TBusyTable busy(folder.Path, "Horses");
    EXPECT_EQ(CodeOf([&] { ShowAge(*horses, 2); }), ENGINE_LOCKTIMEOUT);
  }
  EXPECT_EQ(Numbers(*horses), std::vector<int>{2});
}

// What keeps one range from being read is not told of the next one.
TEST_F(Keys, LimitARangeAfterOneThatFailed) {
  Create(Horses());
  const auto horses = Open();
  for (int age = 1; age <= 3; ++age) Append(*horses, age, "Star", age);
  horses->SetIndexName("ByAge");
  ShowAge(*horses, 1);
  horses->ActivateFilter(&horses->AddFilter(
      [](TDataCursor&, const std::uint8_t*, int record_no) {
        if (record_no == 2) throw std::runtime_error("no more");
        return true;
      },
      {}));
  EXPECT_THROW(ShowAge(*horses, 2), std::runtime_error);
  ShowAge(*horses, 3);
  EXPECT_EQ(Numbers(*horses), std::vector<int>{3});
}

// As the people of that country sort, in any direction.
TEST_F(Keys, FollowALanguage) {
  TTableDefinition definition = Horses();
  definition.Properties.LanguageID = 0x0407;
  TIndexDesc backward = Index("Backward", {2});
  backward.Descending = true;
  backward.KeySize = definition.Secondary[0].KeySize;
  definition.Secondary.push_back(backward);
  Create(definition);
  const auto horses = Open();
  const char* names[] = {"Zora", "\xC4rger", "arm", "Arm", "Bj\xF6rn", "Bjorg"};
  for (int i = 0; i < 6; ++i) Append(*horses, i + 1, names[i], i);
  horses->SetIndexName("ByName");
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{2, 3, 4, 6, 5, 1}));
  EXPECT_EQ(Find(*horses, "Bj", {.PartialLength = 2, .Nearest = true}), (TFound{true, 6}));
  TTestRow from(*horses), to(*horses);
  from.Set("Name", "a"), to.Set("Name", "B");
  horses->SetRangeToRecords(from.Data(), 1, to.Data(), 1);
  EXPECT_EQ(horses->GetRecordCount(), 3);
  horses->SetIndexName("Backward");
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{1, 5, 6, 4, 3, 2}));
}

}  // namespace
