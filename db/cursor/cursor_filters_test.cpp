/*
 * Checks which records a cursor shows under its filters, what it does with refused or failing
 * ones, and where it stands after they change. Each test starts with nine horses and a cursor in
 * record order; a filter is added first and hides nothing until it is activated. Most tests
 * compare the numbers of the shown records with a list. The last one makes random changes through
 * several cursors and compares each with a newly opened one.
 */
#include <algorithm>
#include <random>
#include <stdexcept>

#include "db/cursor/notes_testing.h"

namespace {

class Filters : public TNotesTest {
 protected:
  void SetUp() override {
    Create(Horses());
    horses = Open();
    // Odd numbers are Star and even ones Comet. Ages are 0 for 1 and 2, 1 for 3 to 5, 2 for 6 to
    // 8, and 3 for 9; the expected lists follow from this.
    for (int i = 1; i <= 9; ++i) Append(*horses, i, i % 2 ? "Star" : "Comet", i / 3);
    horses->SwitchToIndex(RecordOrder);
  }

  TFilter& Activate(TFilter& filter) {
    horses->ActivateFilter(&filter);
    return filter;
  }
  // Even numbers. It counts what it is asked about.
  TFilterCallback Even() {
    // The count shows which records were offered to the routine, and so whether earlier filters
    // were applied first.
    return [this](TDataCursor&, const std::uint8_t*, int record_no) {
      ++asked;
      return record_no % 2 == 0;
    };
  }
  // Gets a prepared tree by way of a filter that is never activated. The tree is copied because
  // the filter goes with the drop. It needs a free place in the list.
  TExpTokenPtr Tree(const std::string& text) {
    TFilter& filter = horses->AddFilter(text, {});
    TExpTokenPtr tree = CopyExpression(filter.GetExpression());
    horses->DropFilter(&filter);
    return tree;
  }

  std::unique_ptr<TLocalCursor> horses;
  int asked = 0;
};

TEST_F(Filters, ReadConditions) {
  struct TCase {
    const char* Text;
    std::vector<int> Shown;
  };
  const TCase cases[] = {{"Age = 1", {3, 4, 5}},
                         {"Orders.Age = 1", {3, 4, 5}},           // whatever table is named
                         {"Age = 1) OR (Number = 9", {3, 4, 5}},  // the rest is not read
                         {"1 < Age", {6, 7, 8, 9}},
                         {"(1 < Age) AND (Name = 'Star')", {7, 9}},
                         {"Name = 'St*'", {1, 3, 5, 7, 9}},
                         {"Name IS NULL", {}}};
  for (const TCase& test : cases) {
    TFilter& filter = horses->AddFilter(test.Text, {});
    EXPECT_EQ(Numbers(*horses).size(), 9u) << "before it is active";
    // The comma makes sure that the filter is active before the numbers are read.
    EXPECT_EQ(Numbers((Activate(filter), *horses)), test.Shown) << test.Text;
    // Without this the next case would be narrowed by this one too.
    horses->DropFilter(&filter);
  }
}

TEST_F(Filters, RefuseWhatIsNone) {
  const auto message_of = [&](const std::string& text) {
    try {
      horses->AddFilter(text, {});
    } catch (const EEngineError& error) {
      EXPECT_EQ(error.ErrorCode, ENGINE_INVALIDFILTER);
      return error.Message();
    }
    // Reached if nothing was raised; none of the expected messages is in this text, so the check
    // fails.
    return std::string("none");
  };
  const std::string start = "Filter error for the table 'Horses' - ";
  EXPECT_NE(message_of("Age + 1").find(start + "filter expression must be a boolean expression"), std::string::npos);
  EXPECT_NE(message_of("").find(start + "filter expression is invalid"), std::string::npos);
  EXPECT_NE(message_of("Colour = 1").find("'Colour'"), std::string::npos);
  EXPECT_NE(message_of("Age = = 1").find(" in filter expression"), std::string::npos);

  const auto others = Open();
  TFilter& foreign = others->AddFilter("Age = 1", {});
  // Active in its own cursor, so it can only be refused for belonging to another one. The next
  // filter is the opposite: it belongs here but is not active.
  others->ActivateFilter(&foreign);
  TFilter& inactive = horses->AddFilter("Age = 1", {});
  EXPECT_EQ(CodeOf([&] { horses->ActivateFilter(&foreign); }), ENGINE_NOSUCHFILTER);
  EXPECT_EQ(CodeOf([&] { horses->DeactivateFilter(&foreign); }), ENGINE_NOSUCHFILTER);
  EXPECT_EQ(CodeOf([&] { horses->DropFilter(&foreign); }), ENGINE_NOSUCHFILTER);
  EXPECT_EQ(CodeOf([&] { horses->ReplaceFilterExpression(foreign, Tree("Age = 2")); }), ENGINE_NOSUCHFILTER);
  EXPECT_EQ(CodeOf([&] { horses->ReplaceFilterExpression(inactive, Tree("Age = 2")); }), ENGINE_NOSUCHFILTER);

  // With the inactive filter above this makes 64, the most a cursor takes. Inactive ones count
  // too.
  for (int i = 2; i <= 64; ++i) horses->AddFilter(Even(), {});
  // The limit is reported, not the bad text, because it is checked before parsing.
  EXPECT_EQ(CodeOf([&] { horses->AddFilter("nonsense (", {}); }), ENGINE_INTERNALLIMIT);
  EXPECT_EQ(CodeOf([&] { horses->AddFilter(Even(), {}); }), ENGINE_INTERNALLIMIT);
}

// A dataset's routine stands behind its filter text, whichever came first, and is asked about what that lets pass.
TEST_F(Filters, AtTheEndFollowThoseBeforeThem) {
  TFilter& even = Activate(horses->AddFilter(Even(), {.AtEnd = true}));
  // Nothing stands before it yet, so it is asked about all nine records.
  EXPECT_EQ(asked, 9);
  // Added later but placed in front. It passes 3, 4 and 5, of which the routine leaves 4.
  TFilter& age = Activate(horses->AddFilter("Age = 1", {}));
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{4}));
  asked = 0;
  horses->ReplaceFilterExpression(age, Tree("Age = 2"));
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{6, 8}));
  // Age 2 passes 6, 7 and 8, and the routine is asked about just these. The filter that Tree adds
  // and drops was never active, so it causes no further questions.
  EXPECT_EQ(asked, 3);
  horses->DeactivateFilter(&age);
  // The routine's set had been built from three records. It must be built anew from all nine, or 2
  // and 4 would be missing.
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{2, 4, 6, 8}));
  Activate(age);
  // Dropping an active filter after a refresh has to widen the routine's set just as deactivating
  // it did.
  horses->Refresh();
  horses->DropFilter(&age);
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{2, 4, 6, 8}));
  horses->DeactivateFilter(&even);
  EXPECT_EQ(Numbers(*horses).size(), 9u);
  // Null stands for the whole list, here just the routine, as the other filter has been dropped.
  horses->ActivateFilter(nullptr);
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{2, 4, 6, 8}));
  horses->DropFilter(nullptr);
  EXPECT_EQ(Numbers(*horses).size(), 9u);
}

TEST_F(Filters, KeepTheCurrentRecord) {
  for (const int index_no : {0, 1, 255}) {
    horses->SwitchToIndex(index_no);
    TTestRow row(*horses);
    horses->SetToBegin();
    // The loop has no body: it ends with the cursor on horse 5, or at the end of the table if
    // there were none.
    while (horses->GetNextRecord(row.Data()) == ENGINE_NONE && row.Int("Number") != 5) {
    }
    TFilter& filter = Activate(horses->AddFilter("Number = 5 OR Number = 8", {}));
    // Horses were added in the order of their numbers, so horse 5 is also physical record 5.
    EXPECT_EQ(horses->GetPhysicalRecordNumber(), 5);
    horses->DropFilter(&filter);
    EXPECT_EQ(horses->GetPhysicalRecordNumber(), 5);
    EXPECT_FALSE(horses->IsBOF() || horses->IsEOF());
  }
}

// A cursor before the first record stays there, even when the record that it shows now lies before the old one.
TEST_F(Filters, KeepTheCursorBeforeTheFirstRecord) {
  for (const int index_no : {0, 255}) {
    horses->SwitchToIndex(index_no);
    TFilter& filter = Activate(horses->AddFilter("Number = 5", {}));
    horses->SetToBegin();
    // Record 3 comes before 5, the only one shown when the cursor was set to the beginning.
    horses->ReplaceFilterExpression(filter, Tree("Number = 3"));
    EXPECT_TRUE(horses->IsBOF());
    EXPECT_FALSE(horses->IsEOF());
    EXPECT_EQ(Rest(*horses), (std::vector<int>{3}));
    horses->DropFilter(&filter);
  }
}

// The cursor stands before 9. The numbers below 4 all lie behind it, also the last of them.
TEST_F(Filters, LeaveTheCursorBehindWhatItHasPassed) {
  for (const int index_no : {0, 255}) {
    horses->SwitchToIndex(index_no);
    TFilter& filter = Activate(horses->AddFilter("Number = 9", {}));
    horses->SetToBegin();
    horses->ReplaceFilterExpression(filter, Tree("Number < 4"));
    EXPECT_EQ(Rest(*horses), (std::vector<int>{}));
    horses->DropFilter(&filter);
  }
}

TEST_F(Filters, ThatFailCanBeTurnedOff) {
  // The routine holds this by reference, so the test can break and mend it while the filter stays
  // in the list.
  bool fail = true;
  TFilter& filter = horses->AddFilter(
      [&](TDataCursor&, const std::uint8_t*, int record_no) {
        // Records up to 3 are answered first, so the failure comes in the middle of building the
        // set.
        if (fail && record_no > 3) throw std::runtime_error("a routine's own fault");
        return record_no > 2;
      },
      {});
  EXPECT_THROW(horses->ActivateFilter(&filter), std::runtime_error);
  // A failed activation is taken back, and the cursor shows all records as before.
  EXPECT_FALSE(filter.IsActive());
  EXPECT_EQ(Numbers(*horses).size(), 9u);

  fail = false;
  Activate(filter);
  // Records 3 to 9 pass.
  EXPECT_EQ(Numbers(*horses).size(), 7u);
  fail = true;
  // Unlike a failed activation, a failed refresh leaves the filter active. Turning it off must
  // then work without asking the routine again.
  EXPECT_THROW(horses->Refresh(), std::runtime_error);
  horses->DeactivateFilter(&filter);
  EXPECT_EQ(Numbers(*horses).size(), 9u);
}

// Cursors that follow every change by one bit show what one shows that looks at the whole table.
TEST_F(Filters, FollowEveryChange) {
  struct TView {
    int IndexNo;
    const char* Text;
    bool Range, Routine;
  };
  // The views mix orders, ranges, filter texts and routines, since each of these keeps its own set
  // of bits. An empty text means no text filter.
  constexpr TView views[] = {{255, "Age > 1", false, false},
                             {2, "Name = 'Star'", true, true},
                             {1, "Number < 60 AND NOT Age = 2", false, true},
                             {255, "", false, true},
                             {2, "", true, false},
                             {0, "Name = 'Comet' OR Age IN (1, 4)", false, false}};
  const auto open = [&](const TView& view) {
    auto cursor = Open();
    cursor->SwitchToIndex(view.IndexNo);
    if (view.Range) {
      TTestRow from(*cursor), to(*cursor);
      // Only the first key field counts, so the range takes in ages 1 to 3, both ends included.
      cursor->SetRangeToRecords(from.Set("Age", 1).Data(), 1, to.Set("Age", 3).Data(), 1);
    }
    const auto routine = [](TDataCursor&, const std::uint8_t* record, int) { return record::Identity(record) % 3 > 0; };
    // The routine is added before the text on purpose: AtEnd must still place it behind.
    if (view.Routine) cursor->ActivateFilter(&cursor->AddFilter(routine, {.AtEnd = true}));
    if (*view.Text) cursor->ActivateFilter(&cursor->AddFilter(view.Text, {}));
    return cursor;
  };
  std::vector<std::unique_ptr<TLocalCursor>> cursors;
  for (const TView& view : views) cursors.push_back(open(view));

  // The seed differs from run to run and is printed on failure, so that a failing run can be
  // repeated with it.
  const unsigned seed = std::random_device()();
  std::mt19937 random(seed);
  // Both ends are possible: upto(5) gives one of six values, one for each cursor.
  const auto upto = [&](int most) { return std::uniform_int_distribution<int>(0, most)(random); };
  for (int step = 0, next = 10; step < 400; ++step) {
    TLocalCursor& writer = *cursors[static_cast<std::size_t>(upto(5))];
    TTestRow row(writer);
    writer.SetToBegin();
    // Moves 1 to 11 records on from the beginning, which may pass the end of a filtered view. Then
    // no record is found and one is appended instead.
    writer.MoveBy(upto(10) + 1);
    const bool found = writer.GetCurrentRecord(row.Data(), false) == ENGINE_NONE;
    // 2 and 3 append, 1 modifies and 0 deletes, so the table tends to grow.
    if (const int what = upto(3); what > 1 || !found) {
      Append(writer, next++, upto(1) ? "Star" : "Comet", upto(5));
    } else if (writer.GetCurrentRecord(row.Data(), true); what == 1) {
      // The new age and name can carry a record into or out of the views' ranges and filters, also
      // those of the cursor that writes it.
      writer.ModifyRecord(row.Set("Age", upto(5)).Set("Name", upto(1) ? "Star" : "Moon").Data(), true, true);
    } else {
      writer.DeleteRecord(row.Data(), true);
    }
    for (std::size_t i = 0; i < cursors.size(); ++i) {
      // Skipped about one time in four, so that a cursor sometimes has several changes to catch up
      // with at once.
      if (upto(3) == 0) continue;  // it will follow later
      // The new cursor builds its sets from the whole table, while the old one has followed the
      // changes.
      ASSERT_EQ(Numbers(*cursors[i]), Numbers(*open(views[i])))
          << "view " << i << " at step " << step << ", seed " << seed;
      // The count is kept by adding and subtracting single records, so one wrong step would show
      // here even if the right records are shown.
      ASSERT_EQ(cursors[i]->GetRecordCount(), static_cast<int>(Numbers(*cursors[i]).size()));
    }
  }
}

}  // namespace
