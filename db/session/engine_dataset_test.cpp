/*
 * Drives a table component through the dataset interface and compares what it shows with results
 * worked out independently: literal values, a std::map, a second cursor, or a second table without
 * the indexes. The cases start from a newly made or opened table, fill it, and then move, search,
 * edit or filter. Refused operations are checked twice, for the error they raise and for the state
 * and record they leave behind. Where two cursors stand on one table, a change made through one is
 * expected in the other only after it reads again, which is why Refresh precedes many of the
 * checks.
 */
#include "db/session/engine_dataset.h"

#include <limits>
#include <map>
#include <random>

#include "db/session/session_testing.h"
#include "platform/core/datetime.h"
#include "platform/data/data_link.h"

namespace {

using TEngineDataSetTest = TAnySessionTest;
IN_EVERY_WAY(TEngineDataSetTest);

// One record takes a value for every type and a second is posted with nothing set. After closing
// and opening again, First must show the values and Last must show null in each field, so a
// default such as 0 or "" in place of null is caught.
TEST_P(TEngineDataSetTest, EveryTypeComesBackAsItWasWritten) {
  struct TCase {
    const char* Field;
    TVariant Value;
  };
  // As long as the field is declared, so that a text filling its field completely is covered.
  const std::string long_text(250, 'x');
  // Several values sit at an edge: -32768 is the lowest 16-bit integer and 65535 the highest
  // unsigned one, while 1 << 60 does not fit 32 bits. The strings with a zero byte are given their
  // length, because a plain literal "a\0b" would end after "a".
  const TCase cases[] = {{"S=ftString 250", long_text},
                         {"F=ftFixedChar 5", "ab"},
                         {"Sm=ftSmallint", -32768},
                         {"I=ftInteger", -2147483647},
                         {"W=ftWord", 65535},
                         {"B=ftBoolean", true},
                         {"Fl=ftFloat", 0.1},
                         {"C=ftCurrency", TCurrency(-12.34)},
                         {"Bc=ftBCD 4", TCurrency(1.2345)},
                         {"D=ftDate", TVariant::OfDate(45000)},
                         {"T=ftTime", TVariant::OfDate(0.5)},
                         {"Dt=ftDateTime", TVariant::OfDate(45000.25)},
                         {"By=ftBytes 3", std::string("a\0b", 3)},
                         {"L=ftLargeint", std::int64_t{1} << 60},
                         {"Bl=ftBlob", std::string("\0\xFF", 2)},
                         {"M=ftMemo", std::string(9000, 'm')},
                         {"G=ftGraphic", "picture"}};
  const auto table = NewTable("Types");
  for (const TCase& one : cases) table->FieldDefs().Add(TFieldDef::Parse(one.Field));
  table->CreateTable();
  table->Open();
  const std::vector<TFieldDef> definitions(table->FieldDefs().begin(), table->FieldDefs().end());
  table->Append();
  for (const TCase& one : cases) table->FieldByName(TFieldDef::Parse(one.Field).Name).SetValue(one.Value);
  table->Post();
  table->Append();
  table->Post();
  table->Close();
  table->Open();
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    const TFieldDef def = TFieldDef::Parse(cases[i].Field);
    // The same index is used for both lists, so the definitions must also keep the order in which
    // they were added.
    EXPECT_EQ(definitions[i].ToText(), def.ToText());
    const TField& field = table->FieldByName(def.Name);
    table->First();
    EXPECT_EQ(field.Value(), cases[i].Value) << def.Name << ": " << field.AsString();
    table->Last();
    EXPECT_TRUE(field.IsNull()) << def.Name;
  }
}

// Any sequence of operations shows what a plain list would, whatever links buffer.
TEST_P(TEngineDataSetTest, ItFollowsAModelThroughRandomWork) {
  // The fixed seed gives the same steps in each run, so a step number in a failure message can be
  // reached again. An additional draw anywhere in the loop changes all steps after it.
  std::mt19937 random(7);
  // Gives 0 to end - 1; end must be greater than zero.
  const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
  const auto table = Open();
  const auto other = Open();  // another cursor of the same table changes it too
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(table.get());
  TDataLink grid;
  grid.SetDataSource(source.get());
  // The map is sorted by number as the table is by its key, which lets the position in one stand
  // for RecNo in the other. The second map keeps the model as it was when the transaction began.
  std::map<int, std::string> model, committed;  // names; the notes say the same, at length
  // The notes are 40 copies of the name: "Horse 12" has 8 characters and gives 320. The row check
  // below relies on this factor.
  const auto write = [](TDataSet& data, const std::string& text) {
    data.FieldByName("Name").SetAsString(text);
    std::string notes;
    for (int i = 0; i < 40; ++i) notes += text;
    data.FieldByName("Notes").SetAsString(notes);
  };
  for (int step = 0; step < 4000; ++step) {
    // Only 60 numbers for 4000 steps, so inserts often meet a number that is taken and searches
    // meet both present and absent ones.
    const int number = below(60);
    const std::string name = "Horse " + std::to_string(step);
    switch (below(11)) {
      case 0:
      case 1:
      case 2:
        if (below(2))
          table->Append();
        else
          table->Insert();
        table->FieldByName("Number").SetAsInteger(number);
        write(*table, name);
        if (model.contains(number)) {
          // A refused Post leaves the dataset in dsInsert with the record still pending. It has to
          // be cancelled, or the next step would begin in the middle of an insert.
          ASSERT_EQ(CodeOf([&] { table->Post(); }), ENGINE_KEYVIOL);
          ASSERT_EQ(table->State(), dsInsert);
          table->Cancel();
        } else {
          table->Post();
          model[number] = name;
          ASSERT_EQ(Number(*table), number);
        }
        break;
      case 3:
        // The break leaves only the switch; the comparison with the model below still runs for a
        // number that was not found.
        if (!table->FindKey({number})) break;
        table->Edit();
        write(*table, name);
        if (below(3) == 0) {
          table->Cancel();
        } else {
          table->Post();
          model[number] = name;
        }
        break;
      case 4:
        if (!table->FindKey({number})) break;
        table->Delete();
        model.erase(number);
        break;
      case 5:
        if (model.contains(number)) break;
        other->Append();
        other->FieldByName("Number").SetAsInteger(number);
        write(*other, name);
        other->Post();
        model[number] = name;
        // The record came in through the other cursor, so the table reads again before its rows
        // are compared with the model.
        table->Refresh();
        break;
      // From -4 to 4, which includes not moving at all and moving past either end.
      case 6: table->MoveBy(below(9) - 4); break;
      case 7: grid.SetBufferCount(1 + below(8)); break;
      case 8: below(2) ? table->First() : table->Last(); break;
      case 9:
        // The first visit starts a transaction, and a later one ends it with either outcome
        // equally likely. Commit needs nothing from the saved model, which the next start
        // overwrites; Rollback brings it back and makes the table read again.
        if (!database->InTransaction()) {
          database->StartTransaction();
          committed = model;
        } else if (below(2)) {
          database->Commit();
        } else {
          database->Rollback();
          model = committed;
          table->Refresh();
        }
        break;
      default: table->Refresh();
    }
    ASSERT_EQ(table->RecordCount(), static_cast<int>(model.size()));
    if (table->IsEmpty()) continue;
    // The rows shown follow each other as the records do.
    ASSERT_EQ(grid.RecordCount(), std::min(grid.BufferCount(), static_cast<int>(model.size()))) << step;
    auto at = model.end();
    for (int row = 0; row < grid.RecordCount(); ++row) {
      // While this object lives, the table's fields, Number and RecNo speak of the given row of
      // the grid and not of the current record.
      const TActiveRow reading(grid, row);
      // The first row may be anywhere, so it is looked up in the model. The rows after it must
      // then be the direct successors; a row that is skipped, repeated or left over from a deleted
      // record breaks the comparison.
      if (row == 0) at = model.find(Number(*table));
      ASSERT_NE(at, model.end()) << step;
      ASSERT_EQ(Number(*table), at->first) << step;
      ASSERT_EQ(table->FieldByName("Name").AsString(), at->second) << step;
      ASSERT_EQ(table->FieldByName("Notes").AsString().size(), 40 * at->second.size()) << step;
      // RecNo counts from 1: the first record of the model has distance 0.
      ASSERT_EQ(table->RecNo(), std::distance(model.begin(), at) + 1) << step;
      ++at;
    }
  }
  EXPECT_EQ(Numbers(*table).size(), model.size());
}

TEST_P(TEngineDataSetTest, TwoPeopleDoNotEditOneRecord) {
  const auto mine = Open();
  Append(*mine, 1, "Apollo");
  Append(*mine, 2, "Bella");
  const auto yours = Open();
  // Without retries the second Edit reports the lock at once.
  GetDefaultSession().SetLockRetryCount(0);
  mine->First();
  mine->Edit();
  EXPECT_EQ(CodeOf([&] { yours->Edit(); }), ENGINE_RECLOCKFAILED);
  EXPECT_EQ(yours->State(), dsBrowse);
  mine->Cancel();
  yours->Edit();
  yours->FieldByName("Name").SetAsString("Aramis");
  EXPECT_EQ(yours->FieldByName("Name").OldValue(), "Apollo");
  yours->Post();
  EXPECT_EQ(CodeOf([&] { mine->Edit(); }), ENGINE_KEYORRECDELETED);  // what is shown is not what would be edited
  // Reading again brings the other's change into view, after which the same Edit succeeds.
  mine->Refresh();
  mine->Edit();
  EXPECT_EQ(mine->FieldByName("Name").AsString(), "Aramis");
  mine->Cancel();

  yours->Delete();
  EXPECT_EQ(CodeOf([&] { mine->Delete(); }), ENGINE_KEYORRECDELETED);
  // A failed Delete does not move: the deleted record 1 is still shown until Refresh steps on to
  // 2.
  EXPECT_EQ(Number(*mine), 1);
  mine->Refresh();
  EXPECT_EQ(Number(*mine), 2);
  yours->Delete();  // and none is left
  EXPECT_EQ(CodeOf([&] { mine->Edit(); }), ENGINE_KEYORRECDELETED);
  EXPECT_EQ(CodeOf([&] { mine->Delete(); }), ENGINE_KEYORRECDELETED);
  EXPECT_EQ(Number(*mine), 2);
}

TEST_P(TEngineDataSetTest, BookmarksFindTheirRecordAgain) {
  const auto table = Open("ByName");
  // The names run from Y for 1 down to Q for 9, so the order by name is 9, 8, ... 1. First
  // therefore stands on 9, and four steps further is 5.
  for (int i = 1; i <= 9; ++i) Append(*table, i, std::string(1, static_cast<char>('Z' - i)));
  table->First();
  const TBookmark first = table->Bookmark();
  table->MoveBy(4);
  const TBookmark middle = table->Bookmark();
  table->Last();
  EXPECT_EQ(table->CompareBookmarks(first, middle), -1);
  EXPECT_EQ(table->CompareBookmarks(middle, middle), 0);
  // An empty bookmark compares as behind a real one, whichever side it is on.
  EXPECT_EQ(table->CompareBookmarks("", middle), 1);
  EXPECT_EQ(table->CompareBookmarks(middle, ""), -1);
  table->GotoBookmark(middle);
  EXPECT_EQ(Number(*table), 5);
  EXPECT_TRUE(table->BookmarkValid(middle));
  table->Delete();
  EXPECT_FALSE(table->BookmarkValid(middle));
  // After the deletion the next record in name order moves up, which is 4 and not 6.
  EXPECT_EQ(Number(*table), 4);
  EXPECT_EQ(ErrorOf([&] { table->GotoBookmark(middle); }), "Record not found");
  // A change of index keeps the current record, though its place among the others is a new one.
  table->SetIndexName("");
  EXPECT_EQ(Number(*table), 4);
  EXPECT_FALSE(table->BookmarkValid(first));  // of another order
  table->SetRecNo(2);
  EXPECT_EQ(Number(*table), 2);
}

TEST_P(TEngineDataSetTest, ARecordUnderWayKnowsItsNeighbours) {
  const auto table = Open("ByName");
  for (int i = 1; i <= 3; ++i) Append(*table, i, std::string(1, static_cast<char>('A' + i)));
  table->First();
  table->Next();
  table->Edit();
  // The names are B, C and D, so the new name will move record 2 from the middle to the end. The
  // neighbours are asked for before Post and must be those of the old place, 1 and 3.
  table->FieldByName("Name").SetAsString("Zebra");
  const TBookmark before = table->BookmarkBeside(-1), behind = table->BookmarkBeside(1);
  table->Post();
  EXPECT_EQ(Number(*table), 2);
  table->GotoBookmark(behind);
  EXPECT_EQ(Number(*table), 3);
  table->GotoBookmark(before);
  EXPECT_EQ(Number(*table), 1);
  // Record 1 is the first by name and has nothing before it, which an empty bookmark expresses.
  EXPECT_EQ(table->BookmarkBeside(-1), "");
}

TEST_P(TEngineDataSetTest, WritingIsRefusedOutsideOfAnEdit) {
  const auto table = Open();
  Append(*table, 1, "Apollo");
  TField& name = table->FieldByName("Name");
  EXPECT_EQ(ErrorOf([&] { name.SetAsString("x"); }), "Table is not in edit or insert mode.");
  table->Edit();
  name.SetReadOnly(true);
  EXPECT_EQ(ErrorOf([&] { name.SetAsString("x"); }), "Field Name cannot be modified.");
  // The read-only rule holds for the old value as well, and even while the record is being edited.
  EXPECT_EQ(ErrorOf([&] { table->SetStateFieldValue(dsOldValue, name, "x"); }), "Field Name cannot be modified.");
  table->Cancel();
  EXPECT_EQ(name.AsString(), "Apollo");
}

TEST_P(TEngineDataSetTest, FiltersHideWhatTheyRefuse) {
  const auto table = Open();
  // Odd numbers are named "Odd" and even ones "Even"; only record 4 has a note, which the last
  // part of the test looks for.
  for (int i = 1; i <= 10; ++i) Append(*table, i, i % 2 ? "Odd" : "Even", i == 4 ? "four" : "");
  table->SetFilter("Name = 'odd'");
  table->SetFiltered(true);
  // The stored name is "Odd", so the filter text 'odd' matches nothing until case is ignored.
  EXPECT_TRUE(Numbers(*table).empty());
  table->SetFilterOptions({foCaseInsensitive});
  EXPECT_EQ(Numbers(*table), (std::vector{1, 3, 5, 7, 9}));
  EXPECT_FALSE(table->IsSequenced());
  // The handler adds to the filter text and does not replace it: the text leaves 1, 3, 5, 7, 9 and
  // the handler drops 1 and 3.
  table->SetOnFilterRecord([&](TDataSet* data, bool& accept) { accept = Number(*data) > 4; });
  EXPECT_EQ(Numbers(*table), (std::vector{5, 7, 9}));
  EXPECT_NE(CodeOf([&] { table->SetFilter("Name ="); }), 0);
  // A filter text that cannot be parsed raises an error and the former one stays in force.
  EXPECT_EQ(Numbers(*table), (std::vector{5, 7, 9}));
  table->SetFiltered(false);
  EXPECT_EQ(table->RecordCount(), 10);

  // Searching uses them all the same.
  EXPECT_TRUE(table->FindFirst());
  EXPECT_EQ(Number(*table), 5);
  EXPECT_TRUE(table->FindNext());
  EXPECT_TRUE(table->FindNext());
  // A search without a result returns false and stays on the record it started from, here 9.
  EXPECT_FALSE(table->FindNext());
  EXPECT_EQ(Number(*table), 9);
  EXPECT_TRUE(table->FindPrior());
  EXPECT_EQ(Number(*table), 7);
  // Prior is an ordinary step and sees all records, so it goes from 7 to 6, which the filter would
  // refuse. FindNext then searches on from there.
  table->Prior();
  EXPECT_EQ(Number(*table), 6);
  EXPECT_TRUE(table->FindNext());
  EXPECT_EQ(Number(*table), 7);

  // A handler reads BLOBs, and what it raises leaves the record as it was judged.
  int reported = 0;
  static int* count;
  count = &reported;
  SetExceptionHandler([](const std::exception&) { ++*count; });
  // The filter text has to go first, since it would refuse record 4, whose name is "Even".
  table->SetFilter("");
  table->SetOnFilterRecord([&](TDataSet* data, bool& accept) {
    accept = data->FieldByName("Notes").AsString() == "four";
    // The verdict is already set when this is raised. The record must stay accepted, and the
    // exception must reach the handler that counts.
    if (accept) DatabaseError("found");
  });
  table->SetFiltered(true);
  EXPECT_EQ(Numbers(*table), std::vector{4});
  EXPECT_GT(reported, 0);
  // Filtered and the filter handler outlast closing, so the reopened table shows the same single
  // record.
  table->Close();
  table->Open();
  EXPECT_EQ(Numbers(*table), std::vector{4});
}

// One person deletes records while another one, with or without a grid, walks over them.
TEST_P(TEngineDataSetTest, DeletedRecordsTakeNoOthersAlong) {
  std::vector<int> all;
  for (int i = 1; i <= 30; ++i) all.push_back(i);
  const auto other = Open();
  for (const std::string index : {"", "ByName"}) {
    for (const int rows : {0, 1, 5}) {
      for (const bool forward : {true, false}) {
        SCOPED_TRACE(index + " " + std::to_string(rows) + " rows" + (forward ? "" : ", backward"));
        // Each run deletes 20 of the 30 records, so the missing ones are put back before the next.
        // The names are all alike, which leaves the order by name full of ties.
        for (const int number : all)
          if (!other->Locate("Number", {number}, {})) Append(*other, number, "Star");
        other->First();
        const auto table = Open(index);
        const TOwned<TDataSource> source(new TDataSource(nullptr));
        source->SetDataSet(table.get());
        TDataLink grid;
        if (rows > 0) {
          grid.SetDataSource(source.get());
          grid.SetBufferCount(rows);
        }
        std::vector<int> met;
        forward ? table->First() : table->Last();
        while (forward ? !table->Eof() : !table->Bof()) {
          const int number = Number(*table);
          met.push_back(number);
          // Two of every three records met are deleted right under the reader: the 1st and 2nd go,
          // the 3rd stays. The reader's next step thus starts mostly from a record that no longer
          // exists.
          if (met.size() % 3 != 0) {
            ASSERT_TRUE(other->Locate("Number", {number}, {}));
            other->Delete();
          }
          if (met.size() % 5 == 0) table->UpdateCursorPos();
          forward ? table->Next() : table->Prior();
        }
        // The order depends on index and direction and is not what matters here. Sorted, the list
        // equals 1 to 30 only if no record was skipped and none was met twice.
        std::sort(met.begin(), met.end());
        EXPECT_EQ(met, all);
      }
    }
  }
}

// The same record is found with an index that begins with the fields and without any.
TEST_P(TEngineDataSetTest, LocateNeedsNoIndex) {
  const auto table = Open();
  for (int i = 1; i <= 300; ++i) {
    table->Append();
    const std::string name = "Horse " + std::to_string(i);
    // The fee is a whole-number division, so records 20 to 23 share the fee 5, while each birth
    // date belongs to one record.
    table->SetFieldValues("Number;Name;Born;Fee", {i, name, TVariant::OfDate(40000 + i), i / 4});
    table->Post();
  }
  Append(*table, 301, "");
  struct TCase {
    const char* Fields;
    TVariants Values;
    TLocateOptions Options;
    int Found;
  };
  // Found is the number of the expected record, or 0 for none. A space at the end is ignored in a
  // whole-value search ("Horse 20 ") but counts in a partial one ("Hors " finds nothing). With
  // several fields loPartialKey applies to the last: 22 with "Horse 2" finds "Horse 22". The
  // number 2.9 is not cut to 2, and null and "" both find the record with the empty name.
  const TCase cases[] = {{"Number", {"17"}, {}, 17},
                         {"Number", {"no number"}, {}, 0},
                         {"Name", {"Horse 20"}, {}, 20},
                         {"Name", {"horse 20"}, {}, 0},
                         {"Name", {"horse 20"}, {loCaseInsensitive}, 20},
                         {"Name", {"horse 29"}, {loCaseInsensitive, loPartialKey}, 29},
                         {"Name", {"Horse 29"}, {loPartialKey}, 29},
                         {"Name", {"Horse 29*"}, {loPartialKey}, 29},
                         {"Name", {"Horse 299x"}, {loPartialKey}, 0},
                         {"Name", {TVariant()}, {}, 301},
                         {"Name", {""}, {}, 301},
                         {"Number", {2.9}, {}, 0},
                         {"Name", {"Horse 20 "}, {}, 20},
                         {"Name", {"horse 20 "}, {loCaseInsensitive}, 20},
                         {"Name", {"Horse "}, {loPartialKey}, 1},
                         {"Name", {"horse "}, {loCaseInsensitive, loPartialKey}, 1},
                         {"Name", {"Hors "}, {loPartialKey}, 0},
                         {"Born", {TVariant::OfDate(40123)}, {}, 123},
                         {"Fee", {TCurrency(5)}, {}, 20},
                         {"Fee;Name", {5, "Horse 22"}, {}, 22},
                         {"Fee;Name", {5, "Horse 30"}, {}, 0},
                         {"Number;Name", {22, "Horse 2"}, {loPartialKey}, 22}};
  for (const char* index : {"", "ByName", "ByBorn"}) {
    table->SetIndexName(index);
    for (const TCase& one : cases) {
      const std::string what = std::string(index) + ": " + one.Fields + " = " + one.Values.back().AsString();
      table->First();
      // Which record is first depends on the index, so it is read here and not assumed.
      const int before = Number(*table);
      const TVariants looked_up = table->Lookup(one.Fields, one.Values, "Number");
      EXPECT_EQ(Number(*table), before) << what;
      ASSERT_EQ(table->Locate(one.Fields, one.Values, one.Options), one.Found != 0) << what;
      // A search that fails must leave the table where it was.
      EXPECT_EQ(Number(*table), one.Found ? one.Found : before) << what;
      // Lookup takes no options, so its answer can be compared only where the case has none.
      if (one.Options.Empty()) {
        EXPECT_EQ(looked_up, one.Found ? TVariants{one.Found} : TVariants{}) << what;
      }
      // A full count shows that the search left no range or filter behind.
      EXPECT_EQ(table->RecordCount(), 301) << what;
    }
  }
  EXPECT_EQ(ErrorOf([&] { table->Locate("Colour", {"red"}); }), "Field 'Colour' not found");
}

TEST_P(TEngineDataSetTest, LocateComparesBytes) {
  for (const char* type : {"ftBytes", "ftVarBytes"}) {
    const auto table = NewTable(type);
    table->FieldDefs().Add(TFieldDef::Parse(std::string("Chip=") + type + " 3"));
    table->CreateTable();
    table->Open();
    // The two values differ only in their last byte, so finding the second one takes a comparison
    // of all three.
    for (const char* chip : {"abc", "abd"}) {
      table->Append();
      table->Fields()[0]->SetValue(chip);
      table->Post();
    }
    EXPECT_FALSE(table->Locate("Chip", {"xyz"})) << type;
    table->First();
    EXPECT_TRUE(table->Locate("Chip", {"abd"})) << type;
    EXPECT_EQ(table->RecNo(), 2) << type;
  }
}

TEST_P(TEngineDataSetTest, BlocksReadWhatStepsRead) {
  const auto table = Open();
  for (int i = 1; i <= 25; ++i) Append(*table, i, "Horse");
  // Blocks of one record, blocks that do not divide the 25 records evenly, blocks that do, one
  // that holds exactly all of them, and two sizes larger than the table.
  for (int size : {1, 4, 5, 25, 26, std::numeric_limits<int>::max()}) {
    table->First();
    table->SetBlockReadSize(size);
    EXPECT_EQ(table->State(), dsBlockRead);
    std::vector<int> numbers;
    for (; !table->Eof(); table->Next()) numbers.push_back(Number(*table));
    EXPECT_EQ(numbers.size(), 25u) << size;
    EXPECT_TRUE(std::is_sorted(numbers.begin(), numbers.end()));
    // Running into the end leaves the last record current, both in block reading and after it.
    EXPECT_EQ(Number(*table), 25) << size;
    table->SetBlockReadSize(0);
    EXPECT_EQ(table->State(), dsBrowse);
    EXPECT_EQ(Number(*table), 25) << size;

    table->First();
    table->SetBlockReadSize(size);
    table->Next();
    table->Next();
    table->SetBlockReadSize(0);
    EXPECT_EQ(Number(*table), 3) << size;  // where the reader was, not where the block ends

    // What changes a record ends the reading and changes the one that was read.
    table->SetBlockReadSize(size);
    table->Next();
    table->Edit();
    EXPECT_EQ(Number(*table), 4) << size;
    table->Cancel();
  }
}

TEST_P(TEngineDataSetTest, ComputedFieldsHaveTheirPlaceInEachRecord) {
  const auto breeds = Open();
  Append(*breeds, 1, "Arab");
  Append(*breeds, 2, "Pony");
  // The form owns the table and its fields and frees them. It is declared after breeds and so goes
  // first, while the data set that the lookup field refers to still exists.
  const TOwned<TComponent> form(new TComponent(nullptr));
  auto* table = new TEngineTable(form.get());
  table->SetDatabaseName("Data");
  table->SetTableName("Horses");
  const auto add = [&](TField* field, const char* name, TFieldKind kind) {
    field->SetFieldName(name);
    field->SetFieldKind(kind);
    field->SetDataSet(table);
    return field;
  };
  add(new TIntegerField(form.get()), "Number", fkData);
  add(new TIntegerField(form.get()), "Twice", fkCalculated);
  TField* breed = add(new TStringField(form.get()), "Breed", fkLookup);
  breed->SetSize(30);
  breed->SetLookupDataSet(breeds.get());
  breed->SetKeyFields("Number");
  breed->SetLookupKeyFields("Number");
  breed->SetLookupResultField("Name");
  table->OnCalcFields = [](TDataSet* data) { data->FieldByName("Twice").SetAsInteger(2 * Number(*data)); };
  table->Open();
  EXPECT_THROW(breed->SetSize(200), EDatabaseError);  // its place is as large as it was
  const auto check = [&](const char* when) {
    EXPECT_EQ(table->FieldValues("Number;Twice;Breed"), (TVariants{2, 4, "Pony"})) << when;
  };
  table->Last();
  check("browsing");
  // The computed fields are worked out for record 1 although the table stands on record 2.
  EXPECT_EQ(table->Lookup("Number", {1}, "Twice;Breed"), (TVariants{2, "Arab"}));
  table->First();
  table->SetBlockReadSize(1);
  table->Next();
  check("in blocks");
  table->SetBlockReadSize(0);
  // The handler accepts a record only if its calculated field is empty, so a count of 2 means that
  // it was empty for both.
  table->SetOnFilterRecord([](TDataSet* data, bool& accept) { accept = data->FieldByName("Twice").IsNull(); });
  table->SetFiltered(true);
  EXPECT_EQ(table->RecordCount(), 2);  // a filter sees none of them
}

TEST_P(TEngineDataSetTest, ACopyTakesEverythingAlong) {
  const auto table = Open();
  Append(*table, 1, "Apollo", "a long story");
  Append(*table, 3, "Bella");
  table->First();
  table->SetCopyOnAppend(true);
  table->Insert();
  EXPECT_EQ(table->FieldByName("Name").AsString(), "Apollo");
  EXPECT_EQ(table->FieldByName("Notes").AsString(), "a long story");
  // The copy brings the key along too, and posting it unchanged would violate the primary key.
  table->FieldByName("Number").SetAsInteger(2);
  table->Post();
  table->First();
  table->FieldByName("Notes").AsString();
  // The note of the original is changed after the copy was made. The copy in record 2 must still
  // have the old text, so the two may not share one BLOB.
  table->Edit();
  table->FieldByName("Notes").SetAsString("another one");
  table->Post();
  table->Next();
  EXPECT_EQ(Number(*table), 2);
  EXPECT_EQ(table->FieldByName("Notes").AsString(), "a long story");
}

// A descendant may let people type a key.
class TKeyEditor : public TEngineTable {
 public:
  using TEngineTable::TEngineTable;
  void SetKey(int number) {
    // The present key is put aside before SetKeyFields overwrites it. In dsSetKey the fields then
    // show the key and no longer the record.
    GetKeyBuffer(kiSave) = GetKeyBuffer(kiLookup);
    SetKeyFields(kiLookup, {number});
    SetState(dsSetKey);
  }
  bool IsKeySet() { return GetKeyBuffer(kiLookup).Modified; }
};

TEST_P(TEngineDataSetTest, AKeyIsWrittenLikeARecord) {
  const TOwned<TKeyEditor> table(new TKeyEditor(nullptr));
  table->SetDatabaseName("Data");
  table->SetTableName("Horses");
  table->Open();
  Append(*table, 1, "Apollo");
  table->SetKey(7);
  EXPECT_EQ(Number(*table), 7);
  EXPECT_EQ(ErrorOf([&] { table->FieldByName("Name").SetAsString("x"); }), "Field Name is not in the current index.");
  table->FieldByName("Number").SetAsInteger(8);
  // Post in this state finishes the key and writes no record: the table is back on record 1, and
  // the count at the end is still 1.
  table->Post();
  EXPECT_EQ(table->State(), dsBrowse);
  EXPECT_TRUE(table->IsKeySet());
  EXPECT_EQ(Number(*table), 1);
  table->FindKey({1});
  table->SetKey(9);
  table->Cancel();
  EXPECT_EQ(table->State(), dsBrowse);
  EXPECT_EQ(table->RecordCount(), 1);
}

// In the order of a language "star" stands between "S" and "Starlight".
TEST_P(TEngineDataSetTest, ALanguageHidesNoBeginning) {
  const auto table = NewTable("Names");
  table->FieldDefs().Add(TFieldDef::Parse("Number=ftInteger"));
  table->FieldDefs().Add(TFieldDef::Parse("Name=ftString 20"));
  table->IndexDefs().Add(TIndexDef::Parse("ByName=Name"));
  table->CreateTable({.LanguageID = 1033, .Password = "", .Description = ""});
  table->SetIndexName("ByName");
  table->Open();
  int number = 0;
  for (const char* name : {"bay", "Bob", "Clover", "star", "Starlight"}) Append(*table, ++number, name);
  // "S" must find "Starlight" (5) although "star" (4) stands between them in the index and does
  // not match with case respected. A search that stopped at the first entry without a match would
  // miss it.
  for (const auto& [text, found] : {std::pair{"S", 5}, {"B", 2}, {"s", 4}, {"St", 5}, {"x", 0}}) {
    EXPECT_EQ(table->Locate("Name", {text}, {loPartialKey}), found != 0) << text;
    if (found) {
      EXPECT_EQ(Number(*table), found) << text;
    }
  }
}

// Two tables with the same records answer alike, whichever indexes they have.
TEST_F(TSessionTest, LocateFindsTheSameInEveryLanguage) {
  std::mt19937 random(5);
  const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
  const auto text = [&](int most) {
    std::string made;
    // The length is 0 to most, so empty texts occur. The literal has 15 characters, among them a
    // space, punctuation and both cases, and the bound of below must follow its length.
    for (int i = below(most + 1); i > 0; --i) made += "aAbB \xE4\xC4-'.*%sS\xDF"[below(15)];
    return made;
  };
  for (const std::uint16_t language : {0, 1033, 1029}) {
    std::vector<TOwned<TEngineTable>> tables;
    // Both tables have the primary key on Number; only the second also has indexes that begin with
    // the fields searched below.
    for (const bool indexed : {false, true}) {
      auto& table = *tables.emplace_back(NewTable("T" + std::to_string(language) + (indexed ? "Indexed" : "")));
      table.FieldDefs().SetLines("Number=ftInteger\nA=ftString 6\nB=ftFixedChar 6\nC=ftInteger\n");
      table.IndexDefs().SetLines("=Number ixPrimary ixUnique\n");
      if (indexed)
        for (const char* index : {"ByA=A", "ByAB=A;B ixCaseInsensitive", "ByB=B", "ByCA=C;A"})
          table.IndexDefs().Add(TIndexDef::Parse(index));
      table.CreateTable({.LanguageID = language, .Password = "", .Description = ""});
      table.Open();
    }
    for (int i = 0; i < 60; ++i) {
      const TVariants values = {i, text(4), text(3), below(4)};
      for (const auto& table : tables) table->Append(), table->SetFieldValues("Number;A;B;C", values), table->Post();
    }
    for (int i = 0; i < 1000; ++i) {
      const std::pair<const char*, TVariants> searches[] = {{"A", {text(3)}},
                                                            {"B", {text(2)}},
                                                            {"A;B", {text(2), text(2)}},
                                                            {"C", {below(5)}},
                                                            {"C;A", {below(4), text(2)}}};
      const auto& [fields, values] = searches[below(std::size(searches))];
      TLocateOptions options;
      if (below(2)) options += {loPartialKey};
      if (below(2)) options += {loCaseInsensitive};
      // Only whether something was found is compared. The record itself may differ, since an index
      // can lead to another of several matches.
      ASSERT_EQ(tables[0]->Locate(fields, values, options), tables[1]->Locate(fields, values, options))
          << language << " " << fields << " " << values.back().AsString() << (options.Has(loPartialKey) ? "..." : "")
          << (options.Has(loCaseInsensitive) ? " in any case" : "");
    }
  }
}

TEST_P(TEngineDataSetTest, AFractionIsNoWholeNumber) {
  const auto table = Open();
  for (int i = 1; i <= 6; ++i) Append(*table, i, "Horse");
  // Rounding or cutting 3.5 would find a record 4 or 3.
  EXPECT_FALSE(table->FindKey({3.5}));
  EXPECT_TRUE(table->FindKey({3.0}));
  // GotoKey searches again with the key that the last FindKey left, which is 3.
  EXPECT_TRUE(table->GotoKey());
  EXPECT_EQ(Number(*table), 3);
  // Without an exact match the next greater key is taken.
  table->FindNearest({3.2});
  EXPECT_EQ(Number(*table), 4);
  // The limits are compared as fractions. Cut to whole numbers they would let 1 in, and rounded
  // they would let 5 in.
  table->SetRange({1.9}, {4.9});
  EXPECT_EQ(Numbers(*table), (std::vector{2, 3, 4}));
}

}  // namespace
