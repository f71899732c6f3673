/*
 * Runs the record search against a four-row in-memory table, checking which record ends up active
 * and what state is left behind. The rows are opened in the order they were added, with no index
 * chosen, so an expected number is simply the row's place in the constructor. Most tests go
 * through Find, which folds the search result and the record number into one value. Where a test
 * moves the cursor or sets a handler first, that order matters, because the search starts from the
 * active record and fires the handlers.
 */
#include "controls/services/locate.h"

#include <gtest/gtest.h>

#include "controls/services/index_search.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"

namespace {

class Locating : public testing::Test {
 protected:
  Locating() {
    visits_->FieldDefs().Add({"Horse", ftString, 30});
    visits_->FieldDefs().Add({"Cost", ftFloat});
    visits_->FieldDefs().Add({"Notes", ftMemo});
    visits_->FieldDefs().Add({"Paid", ftBoolean});
    // Horse leads this index and Cost only follows, so it serves a search for Horse but not one
    // for Cost alone.
    visits_->IndexDefs().Add({"ByHorse", "Horse;Cost", {ixCaseInsensitive}});
    visits_->IndexDefs().Add({"ByCost", "Cost", {}});
    visits_->AddRecord({"Bella", 1.5, "a quiet day", true});
    visits_->AddRecord({"bella Donna", 20.0, "{\\rtf1\\ansi A \\b loud\\b0  day\\par}"});
    visits_->AddRecord({"Carlo", 300.0, {}});
    visits_->AddRecord({"Bella", {}, "quiet again"});
    visits_->Open();
  }

  // The number of the record that is active after the search; 0: not found.
  int Find(bool from_first, const char* field, const char* value, TwwLocateMatchType match, bool case_sensitive = false,
           bool use_locate = false) {
    return LocateFieldValue(from_first, *visits_, field, value, match, case_sensitive, use_locate) ? visits_->RecNo()
                                                                                                   : 0;
  }

  TOwned<TMemoryDataSet> visits_{new TMemoryDataSet(nullptr)};
};

TEST_F(Locating, FirstRecordThatMatches) {
  // Both settings must agree. With true, values that CanLocate accepts go to the dataset's own
  // Locate; the others, such as empty ones or text from the middle, are scanned regardless.
  for (const bool use_locate : {false, true}) {
    const auto find = [&](const char* field, const char* value, TwwLocateMatchType match, bool case_sensitive = false) {
      return Find(true, field, value, match, case_sensitive, use_locate);
    };
    EXPECT_EQ(find("Horse", "BELLA", mtExactMatch), 1);
    EXPECT_EQ(find("Horse", "bella", mtPartialMatchStart, true), 2);
    EXPECT_EQ(find("Horse", "LLA d", mtPartialMatchAny), 2);
    // An exact match on a float compares numbers, so 20.00 finds 20. The partial match below
    // compares text, so 3 finds 300.
    EXPECT_EQ(find("Cost", "20.00", mtExactMatch), 2);
    EXPECT_EQ(find("Cost", "3", mtPartialMatchStart), 3);
    EXPECT_EQ(find("Cost", "", mtExactMatch), 4);
    EXPECT_EQ(find("Cost", "abc", mtExactMatch), 0);
    EXPECT_EQ(find("Horse", "", mtPartialMatchAny), 0);
    EXPECT_EQ(find("Notes", "a loud day", mtExactMatch), 2);
    // The letters occur only in the markup of record 2, which is stripped before the comparison.
    EXPECT_EQ(find("Notes", "rtf", mtPartialMatchAny), 0);
    EXPECT_EQ(find("Paid", "1", mtExactMatch), 0) << "the text is True";
  }
}

TEST_F(Locating, ASumIsFoundAsItReads) {
  // The new record is still being edited when the search starts; CheckBrowseMode ends that before
  // anything is compared.
  visits_->Append();
  visits_->FieldByName("Cost").SetAsFloat(0.1 + 0.2);
  EXPECT_EQ(Find(true, "Cost", "0.30", mtExactMatch), 5);
}

TEST_F(Locating, NextRecordThatMatches) {
  // Starts at record 1 and passes record 2, whose longer text is no whole match. The second call
  // runs off the end and returns to 4.
  EXPECT_EQ(Find(false, "Horse", "bella", mtExactMatch), 4);
  EXPECT_EQ(Find(false, "Horse", "bella", mtExactMatch), 0);
  EXPECT_EQ(visits_->RecNo(), 4);
}

TEST_F(Locating, ControlsHearOnlyOfTheOutcome) {
  TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(visits_.get());
  visits_->Next();
  int changes = 0;
  source->OnDataChange = [&](TObject*, TField*) { ++changes; };
  EXPECT_EQ(Find(true, "Horse", "nobody", mtExactMatch), 0);
  EXPECT_EQ(visits_->RecNo(), 2);
  EXPECT_LE(changes, 1);
  EXPECT_EQ(Screen().Cursor(), crDefault);
  EXPECT_FALSE(visits_->ControlsDisabled());
}

TEST_F(Locating, AHandlerThatRaisesLeavesEverythingInOrder) {
  visits_->Last();
  // Set after Last, so only the search fires it: records 1 and 2 pass, record 3 raises, and
  // TReturn's destructor goes back to 4 during unwinding.
  visits_->AfterScroll = [this](TDataSet*) {
    if (visits_->RecNo() == 3) DatabaseError("no further");
  };
  EXPECT_THROW(Find(true, "Horse", "nobody", mtExactMatch), EDatabaseError);
  EXPECT_EQ(visits_->RecNo(), 4);
  EXPECT_FALSE(visits_->ControlsDisabled());
  EXPECT_EQ(Screen().Cursor(), crDefault);
}

TEST_F(Locating, AHandlerThatFiltersAnewEndsTheSearch) {
  bool filtering = false;
  visits_->AfterScroll = [&](TDataSet*) {
    // Changing the filter can scroll again, so the flag stops the handler from calling itself
    // without end.
    if (std::exchange(filtering, true)) return;
    visits_->SetFiltered(!visits_->Filtered());
    filtering = false;
  };
  EXPECT_EQ(Find(true, "Horse", "nobody", mtPartialMatchAny), 0);
}

TEST_F(Locating, MissingFields) {
  std::string message;
  // Must be in place before the search, whose message box would otherwise wait for an answer.
  AnswerModal([&](TCustomForm& box) {
    for (const TComponent* part : box.Components())
      if (auto* control = dynamic_cast<const TControl*>(part)) message += control->Caption();
    box.SetModalResult(mrOk);
  });
  EXPECT_EQ(Find(true, "Rider", "x", mtExactMatch), 0);
  EXPECT_NE(message.find("Field Rider not found."), message.npos) << message;
  EXPECT_THROW(FindFieldValue(*visits_, "x", "Rider", mtExactMatch, false), EDatabaseError);
}

TEST_F(Locating, StaysAtARecordWithThatText) {
  visits_->Last();
  // Record 1 matches too, but the active record's text is compared first, so the cursor stays at
  // 4.
  EXPECT_TRUE(FindFieldValue(*visits_, "BELLA", "Horse", mtExactMatch, false));
  EXPECT_EQ(visits_->RecNo(), 4);
  EXPECT_TRUE(FindFieldValue(*visits_, "carlo", "Horse", mtExactMatch, false));
  EXPECT_EQ(visits_->RecNo(), 3);
}

TEST_F(Locating, IndexForFields) {
  EXPECT_FALSE(FieldsMapToIndex(*visits_, "Horse", false));
  SetIndexForFields(*visits_, "Horse");
  EXPECT_EQ(visits_->IndexName(), "ByHorse");
  EXPECT_TRUE(FieldsMapToIndex(*visits_, "horse", false));
  EXPECT_TRUE(FieldsMapToIndex(*visits_, "Horse;Cost", false));
  EXPECT_FALSE(FieldsMapToIndex(*visits_, "Horse", true));
  EXPECT_FALSE(FieldsMapToIndex(*visits_, "Cost", false));
  // No index covers Notes, so the current one stays in use.
  SetIndexForFields(*visits_, "Notes");
  EXPECT_EQ(visits_->IndexName(), "ByHorse");
  SetIndexForFields(*visits_, "Cost");
  EXPECT_TRUE(FieldsMapToIndex(*visits_, "Cost", false));
}

}  // namespace
