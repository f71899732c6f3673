#include <algorithm>
#include <random>

#include "db/cursor/notes_testing.h"
#include "db/values/value_conversion.h"

namespace {

// A column and what stands in it. Constants to compare with are these and some more.
struct TColumn {
  const char* Name;
  EngineFieldType Type;
  int Size;
  std::vector<std::string> Values, MoreConstants;

  bool IsQuoted() const { return Type == eftString || Type == eftDate || Type == eftTime || Type == eftTimeStamp; }
};

const std::vector<TColumn>& Columns() {
  static const std::vector<TColumn> columns = {
      {"Name",
       eftString,
       6,
       {"Anna", "anna", "ANNA", "\xC4nna", "Ann", "Annika", "Bea", "Zo\xEB", "Smith", "Smiths", "\xFF\xFE", "a b",
        "City"},
       {"Smithson", "Annikas", "smiths*", "S", "", "*", "An\xDF", std::string(600, 'x'), std::string(600, 'A')}},
      {"City",
       eftString,
       12,
       {"Bern", "bern", "Z\xFCrich", "Zurich", "the horse", "Horse", "STRASSE",
        "stra\xDF"
        "e",
        "Basel 1"},
       {"Bernhard", "ber", "Z\xFCrich am See"}},
      {"Amount", eftInt32, 0, {"-5", "0", "1", "7", "100", "2147483647", "-2147483648"}, {"2.9", "8", "4000000000"}},
      {"Small", eftInt16, 0, {"-300", "0", "2", "32767"}, {"70000", "-1"}},
      {"Units", eftWord, 0, {"0", "9", "40000"}, {"1", "-1"}},
      {"Big", eftInt64, 0, {"-5000000000", "0", "12", "5000000000"}, {"3", "1.5"}},
      {"Price",
       eftFloat,
       0,
       {"-2.5", "0", "0.1", "0.10004", "0.10006", "2.5", "10000000000"},
       {"1", "3.25", "CAST(0.1 AS NUMERIC(9, 2))", "CAST(0 AS NUMERIC(9, 2))", "CAST(2.5 AS NUMERIC(9, 2))"}},
      {"Cost", eftBCD, 0, {"-0.01", "0", "12.5", "99.99"}, {"12.499", "100"}},
      {"Born", eftDate, 0, {"1999-12-31", "2004-02-29", "2004-05-09", "2011-01-01"}, {"2004-03-01"}},
      {"Start", eftTime, 0, {"00:00:00", "10:30:15", "23:59:59"}, {"12:00:00"}},
      {"Posted",
       eftTimeStamp,
       0,
       {"2004-05-09 10:30:15", "2004-05-09 00:00:00", "1999-01-01 12:00:00"},
       {"2004-05-09"}},
      {"Active", eftBoolean, 0, {"True", "False"}, {}}};
  return columns;
}

class TRandom {
 public:
  explicit TRandom(unsigned seed) : random_(seed) {}
  int UpTo(int most) { return std::uniform_int_distribution<int>(0, most)(random_); }
  bool Chance(int one_in) { return UpTo(one_in - 1) == 0; }
  template <class T>
  T Of(const std::vector<T>& items) {
    return items[static_cast<std::size_t>(UpTo(static_cast<int>(items.size()) - 1))];
  }

  std::string Constant(const TColumn& column) {
    if (Chance(12)) return "NULL";
    const bool more = Chance(3) && !column.MoreConstants.empty();
    const std::string value = Of(more ? column.MoreConstants : column.Values);
    return column.IsQuoted() ? "'" + value + "'" : value;
  }
  std::string Condition() {
    const TColumn& column = Of(Columns());
    const std::string name = column.Name;
    const bool text = column.Type == eftString, ordered = column.Type != eftBoolean;
    const std::string order = Of<std::string>({"=", "<>", "<", ">", "<=", ">="});
    switch (UpTo(11)) {
      case 0: return name + (Chance(2) ? " IS NULL" : " IS NOT NULL");
      case 1:
      case 2: {
        std::string list = Constant(column);
        for (int i = UpTo(3); i > 0; --i) list += ", " + Constant(column);
        return name + (Chance(2) ? " IN (" : " NOT IN (") + list + ")";
      }
      case 3:
      case 4:
        if (!ordered) break;
        return name + (Chance(2) ? " BETWEEN " : " NOT BETWEEN ") + Constant(column) + " AND " + Constant(column);
      case 5:
        if (!text) break;
        return name + (Chance(2) ? " LIKE '" : " NOT LIKE '") +
               Of<std::string>({"An%", "a%", "%n%", "Smiths%", "B%n", "_nna", "Smithson%"}) + "'";
      case 6:
        if (!text) break;
        return Of<std::string>({"UPPER", "LOWER"}) + "(" + name + ") " + order + " UPPER('" + Of(column.Values) +
               Of<std::string>({"", "*"}) + "')";
      case 7:
        return "TEXTSEARCH('" +
               Of<std::string>({"horse", "hor*", "the", "the horse", "the*", "", "bern",
                                "stra\xDF"
                                "e",
                                "*"}) +
               "' IN " + Of<std::string>({"City", "Notes"}) + ")" + Of<std::string>({"", " = FALSE", " <> TRUE"});
      case 8:
        return Of<std::string>({"Amount < Small", "Name = City", "1 = 1", "2 < 1", "5 < Amount", "Notes IS NULL",
                                "Notes <> NULL", "Active", "Amount + 1 > Big", "LENGTH(Name) > 4",
                                "Name + 'x' = 'Annax'"});
      default: break;
    }
    return name + " " + (ordered ? order : Chance(2) ? "=" : "<>") + " " + Constant(column);
  }
  std::string Expression(int depth = 3) {
    if (depth == 0 || Chance(3)) return Condition();
    if (Chance(5)) return "NOT (" + Expression(depth - 1) + ")";
    return "(" + Expression(depth - 1) + ")" + (Chance(2) ? " AND " : " OR ") + "(" + Expression(depth - 1) + ")";
  }

 private:
  std::mt19937 random_;
};

class FilterOptimizer : public TNotesTest {
 protected:
  // The columns, a memo, a full-text index over texts if there are indexes at all, and an index on every column.
  static TTableDefinition Definition(const std::function<void(TIndexDesc&)>& index, std::uint16_t language_id) {
    std::vector<TFieldDesc> fields = {Field("Number", eftInt32)};
    for (const TColumn& column : Columns()) {
      fields.push_back(Field(column.Name, column.Type, column.Size));
      if (column.Type == eftBCD) fields.back().Decimals = 2;
    }
    fields.push_back(Field("Notes", eftBlob, 0, estMemo));
    const int notes = static_cast<int>(fields.size());
    std::vector<TIndexDesc> indexes;
    for (int i = 2; index && i < notes; ++i) {
      indexes.push_back(Index(fields[static_cast<std::size_t>(i - 1)].Name.c_str(), {i}));
      index(indexes.back());
    }
    TTableDefinition definition = Define(fields, {}, indexes);
    definition.Properties.LanguageID = language_id;
    if (index) {
      definition.Text.FieldCount = 2;
      definition.Text.FieldNumbers = {3, static_cast<std::uint16_t>(notes)};
    }
    return definition;
  }

  // The same records everywhere, at the same places: some with empty values, some deleted.
  static void Fill(TLocalCursor& cursor, int count) {
    TRandom random(11);
    for (int number = 1; number <= count; ++number) {
      TTestRow row(cursor);
      row.Set("Number", number);
      for (const TColumn& column : Columns()) {
        if (random.Chance(5)) continue;
        const std::string text = random.Of(column.Values);
        const TFieldDesc& field = cursor.GetFieldDescByName(column.Name);
        TValueBuffer value{};
        text.copy(reinterpret_cast<char*>(value.data()), text.size());
        ASSERT_TRUE(
            ConvertFieldValue(eftString, static_cast<int>(text.size()) + 1, value, field.Type, field.DataSize, 2));
        cursor.SetFieldValue(field.Position, row.Data(), value.data());
      }
      if (!random.Chance(5))
        Write(cursor, row, "Notes",
              random.Of<std::string>({"A horse", "the and", "HORSE, the horse!",
                                      "stra\xDF"
                                      "e",
                                      "Bern", " "}));
      cursor.AppendRecord(row.Data(), true);
      if (random.Chance(6)) cursor.DeleteRecord(cursor.GetRecordBuffer(), true);
    }
  }

  // The numbers of the records that the filter shows, or the error.
  static std::string Shown(TLocalCursor& cursor, const std::string& text, const TRecordFilterOptions& options) {
    std::string shown;
    try {
      TFilter& filter = cursor.AddFilter(text, options);
      cursor.ActivateFilter(&filter);
      for (const int number : Numbers(cursor)) shown += std::to_string(number) + " ";
      EXPECT_EQ(cursor.GetRecordCount(), std::count(shown.begin(), shown.end(), ' '));
      cursor.DropFilter(&filter);
    } catch (const EEngineError& error) {
      shown = error.MessageText;
    }
    return shown;
  }
};

// Their keys begin with NULLs and end with them, whatever the order is.
TEST_F(FilterOptimizer, FindsNothingWhereAllValuesAreMissing) {
  for (const int descending : {0, 1, 2}) {
    TTableDefinition definition = Horses();
    definition.Secondary[1].Descending = descending == 1;
    definition.Secondary[1].FieldDescending[0] = descending == 2;
    Create(definition);
    const auto horses = Open();
    for (int i = 1; i <= 3; ++i) {
      TTestRow row(*horses);
      horses->AppendRecord(row.Set("Number", i).Set("Name", "H").Data(), true);
    }
    for (const char* filter : {"Age < 4", "Age <= 4", "Age > 4", "Age >= 4", "Age = 4", "Number < 3 AND Age < 4"})
      EXPECT_EQ(Shown(*horses, filter, {}), "") << filter << descending;
    EXPECT_EQ(Shown(*horses, "NOT (Age < 4)", {}), "1 2 3 ") << descending;
  }
}

TEST_F(FilterOptimizer, NeverChangesTheAnswer) {
  struct TKind {
    const char* Name;
    std::function<void(TIndexDesc&)> Change;
  };
  const TKind kinds[] = {{"Plain", [](TIndexDesc&) {}},
                         {"FieldDescending", [](TIndexDesc& index) { index.FieldDescending[0] = true; }},
                         {"Descending", [](TIndexDesc& index) { index.Descending = true; }},
                         {"AnyCase", [](TIndexDesc& index) { index.CaseInsensitive = true; }},
                         {"Wide", [](TIndexDesc& index) {
                            index.FieldNumbers[1] = index.FieldNumbers[0] == 2 ? 3 : 2;
                            index.FieldCount = 2;
                            index.FieldDescending[1] = true;
                          }}};
  constexpr int records = 150;
  for (const std::uint16_t language_id : {0, 1031}) {
    const std::string language = std::to_string(language_id);
    std::vector<std::unique_ptr<TLocalCursor>> cursors;
    const auto add = [&](const std::string& name, const std::function<void(TIndexDesc&)>& change) -> TLocalCursor& {
      Create(Definition(change, language_id), name);
      cursors.push_back(Open(name, [](TLocalCursor& cursor) { cursor.SetExclusive(true); }));
      Fill(*cursors.back(), records);
      return *cursors.back();
    };
    add("None" + language, {});
    for (const TKind& kind : kinds) add(kind.Name + language, kind.Change);
    TLocalCursor& later = add("Later" + language, {});
    for (int i = 2; i < later.GetFieldCount(); ++i) later.AddIndex(Index(later.GetFieldDesc(i).Name.c_str(), {i}));
    TLocalCursor& restructured = add("Restructured" + language, {});
    restructured.CloseCursor();
    TTableDesign design;
    static_cast<TTableDefinition&>(design) = Definition(kinds[0].Change, language_id);
    design.AllowNoPrimaryKey = true;
    restructured.CopyRestructureTable(design, true);
    restructured.OpenCursor();
    for (const auto& cursor : cursors) cursor->SwitchToIndex(RecordOrder);

    const unsigned seed = std::random_device()();
    for (unsigned i = 0; i < 3000; ++i) {
      TRandom random(seed + i);
      const TRecordFilterOptions options{.AtEnd = random.Chance(2),
                                         .Estimate = random.Chance(2),
                                         .LargeRange = false,
                                         .CaseInsensitive = random.Chance(3),
                                         .NoPartialCompare = random.Chance(3)};
      const std::string text = random.Expression();
      const std::string expected = Shown(*cursors.front(), text, options);
      for (const auto& cursor : cursors)
        ASSERT_EQ(Shown(*cursor, text, options), expected)
            << text << "\nin " << cursor->GetTableName() << ", seed " << seed + i << ", any case "
            << options.CaseInsensitive << ", no partial compare " << options.NoPartialCompare;
    }
  }
}

TEST_F(FilterOptimizer, KnowsWhatAnIndexServes) {
  TTableDefinition definition = Notes();
  definition.Secondary[1].CaseInsensitive = true;
  definition.Secondary.push_back(Index("ByNameInAnyCase", {3}));
  definition.Secondary.back().CaseInsensitive = true;
  definition.Secondary.back().KeySize = definition.Secondary[0].KeySize + 4;
  definition.Secondary.erase(definition.Secondary.begin());
  Create(definition, "Notes");
  const auto notes = Open("Notes", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
  for (int i = 1; i <= 100; ++i) AppendNote(*notes, i, "Note " + std::to_string(i), false);
  notes->Refresh();

  struct TCase {
    const char* Text;
    int Level;
    int KeyCount;  // with an estimate
  };
  constexpr TCase cases[] = {
      {"Age > 4", 2, 50},
      {"NOT Age > 4", 2, 50},
      {"Age <> 5", 2, 90},
      {"Age IS NULL", 2, 0},
      {"Number IN (3, 3, 7, 500)", 2, 2},
      {"Number BETWEEN 11 AND 20", 2, 10},
      {"Name = 'Note 5'", 0, -1},
      {"UPPER(Name) = UPPER('note 5')", 2, 1},
      {"Name IN ('Note 5', Text)", 0, -1},
      {"Age > 4 AND Text LIKE '%x%'", 1, -1},
      {"Text LIKE '%x%' AND Age > 4", 1, -1},
      {"Age > 4 OR Text LIKE '%x%'", 0, 50},
      {"Age > 4 AND Number < 11", 2, 10},
      {"Age > 4 OR Number < 11", 2, 50},
      {"IF(Age > 4, TRUE, FALSE)", 0, -1},
      {"TEXTSEARCH('word' IN Text)", 2, -1},
      {"TEXTSEARCH('word' IN Text) = FALSE", 0, -1},
  };
  for (const TCase& test : cases) {
    TFilter& filter = notes->AddFilter(test.Text, {.Estimate = true});
    EXPECT_EQ(filter.GetOptimizeLevel(), test.Level) << test.Text;
    EXPECT_EQ(filter.GetExpression()->KeyCount, test.KeyCount) << test.Text;
    notes->DropFilter(&filter);
    EXPECT_EQ(notes->AddFilter(test.Text, {}).GetOptimizeLevel(), test.Level) << test.Text;
    notes->DropFilter(nullptr);
  }

  // A query reads the records themselves rather than almost all keys, unless another condition reads keys anyway.
  for (const auto& [text, level] : {std::pair("Number > 5", 0), {"Number > 10", 2}, {"Number > 5 AND Age = 3", 2}}) {
    TExpTokenPtr tree = CopyExpression(notes->AddFilter(text, {}).GetExpression());
    EXPECT_EQ(notes->GetOptimizeLevel(*tree, true, true), level) << text;
    EXPECT_EQ(tree->OverThreshold, level == 0) << text;
    notes->DropFilter(nullptr);
  }
}

// Such keys do not stand side by side: capitals come between small letters, and some languages join letters.
TEST_F(FilterOptimizer, FindsBeginningsInEveryLanguage) {
  const std::vector<std::string> names = {"Ha",    "hb",   "Hc",    "H",   "\x01Hd", "Gus",    "Ida",
                                          "ida",   "Cora", "Chip",  "cH",  "Aa",     "\xC5se", "Abe",
                                          "\xC6t", "Aet",  "s\xDF", "sss", "",       "L\xB7l"};
  for (const std::uint16_t language_id : {1033, 1029, 1030, 1055}) {  // English, Czech, Danish, Turkish
    std::vector<std::unique_ptr<TLocalCursor>> cursors;
    for (const int kind : {0, 1, 2, 3}) {
      std::vector<TIndexDesc> indexes;
      if (kind > 0) {
        indexes = {Index("ByName", {2})};
        indexes[0].Descending = kind == 2;
        indexes[0].CaseInsensitive = kind == 3;
      }
      TTableDefinition definition = Define({Field("Number", eftInt32), Field("Name", eftString, 8)}, {}, indexes);
      definition.Properties.LanguageID = language_id;
      const std::string name = "Names" + std::to_string(language_id) + std::to_string(kind);
      Create(definition, name);
      TLocalCursor& cursor = *cursors.emplace_back(Open(name, [](TLocalCursor& each) { each.SetExclusive(true); }));
      for (int number = 0; number < 400; ++number) {  // more than a page holds
        TTestRow row(cursor);
        row.Set("Number", number);
        if (const std::string& text = names[number % names.size()]; !text.empty()) row.Set("Name", text);
        cursor.AppendRecord(row.Data(), true);
      }
      cursor.SwitchToIndex(RecordOrder);
    }
    for (const char* beginning : {"H", "h", "C", "Ch", "c", "A", "Ae", "\xC6", "ss", "I", "i", "L", "Z", "!"})
      for (const std::string form : {"Name LIKE '?%'", "Name NOT LIKE '?%'", "Name = '?*'", "Name = '?'"})
        for (const bool any_case : {false, true}) {
          const std::string text = std::string(form).replace(form.find('?'), 1, beginning);
          const std::string expected = Shown(*cursors[0], text, {.CaseInsensitive = any_case});
          for (const auto& cursor : cursors)
            ASSERT_EQ(Shown(*cursor, text, {.CaseInsensitive = any_case}), expected)
                << text << " in " << cursor->GetTableName() << ", any case " << any_case;
        }
  }
}

// Conditions by the thousand, one inside the other, and more than a key can hold.
TEST_F(FilterOptimizer, TakesHostileExpressions) {
  Create(Horses());
  const auto horses = Open("Horses", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
  for (int i = 1; i <= 50; ++i) Append(*horses, i, "Star", i % 10, false);
  horses->Refresh();
  std::string all = "Age >= 3", any = "Age = 3", nested = "Age = 3", list = "Age IN (3";
  for (int i = 0; i < 20000; ++i) {
    all += " AND Number <> " + std::to_string(i % 40 + 10);
    any += i % 2 ? " OR Age = 4" : " OR Number > 49";
    list += ", 4";
  }
  for (int i = 0; i < 200; ++i) nested = "NOT (Number < 0 OR " + nested + ")";
  EXPECT_EQ(Shown(*horses, all, {}), "3 4 5 6 7 8 9 ");
  EXPECT_EQ(Shown(*horses, any, {}), "3 4 13 14 23 24 33 34 43 44 50 ");
  EXPECT_EQ(Shown(*horses, nested, {}), "3 13 23 33 43 ");
  EXPECT_EQ(Shown(*horses, list + ")", {}), "3 4 13 14 23 24 33 34 43 44 ");
  EXPECT_EQ(Shown(*horses, "Name < '" + std::string(100'000, 'Z') + "' AND Age = 0", {}), "10 20 30 40 50 ");
}

}  // namespace
