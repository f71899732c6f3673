/*
 * Tests that visits, pages, list rows and riders are stored and deleted whole, also while a second
 * copy of the program works on the same book. WriteSpringFair supplies the usual visit, and Stored
 * puts the state of the book into one text that can be compared before and after. Meanwhile lets
 * the second copy do its work at a fixed point between two steps of the first. The last test kills
 * a writing process at one write after another and checks what the next start finds.
 */
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>

#include "app/book/book_testing.h"
#include "app/book/references.h"
#include "app/book/texts.h"
#include "db/cursor/processes_testing.h"
#include "db/storage/abstract_file.h"
#include "db/storage/physical_file.h"
#include "platform/core/clock.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"

namespace {

using TValues = TTestBook::TValues;

class TVisitsTest : public TBookTest {
 protected:
  // Spring Fair with two classes, one of them with three judges, and two equal costs.
  void WriteSpringFair() {
    Write(Day(5, 8), 1,
          {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", 1}, {"JudgeNum3", 2}, {"JudgeNum6", 2}, {"ClassFee", 12.5}},
           {{"ClassNum", 2}, {"DudidNum", 1}, {"JudgeNum1", 3}, {"ClassFee", 10}}},
          {{{"CostNum", 2}, {"Cost", 50}}, {{"CostNum", 2}, {"Cost", 50}}});
  }
  // Counters and numbers of rows in one text: if it is equal before and after, a cancelled or
  // refused change has left no trace in either.
  std::string Stored() {
    return Counters() + std::to_string(Rows("UserShows")) + " visits, " + std::to_string(Rows("Results")) +
           " results, " + std::to_string(Rows("UserCosts")) + " costs, " + std::to_string(Rows("Users")) + " users";
  }
  bool Pick(TDataSet& rows, const char* field, const TVariant& value) { return rows.Locate(field, {value}); }
  // What another copy of the program does with Anna's book.
  void Meanwhile(const std::function<void(TTestBook&)>& work) {
    // The worker drops the sessions it came with and opens the book afresh, as a separate program
    // would. It has to look for Anna itself, since a newly opened book need not stand at her.
    TWorker worker([&] {
      Sessions().CloseAll();
      TTestBook& other = *new TTestBook(folder.Native);
      other.UserTable->FindKey({"Anna"});
      work(other);
    });
    // Waits until the other copy is done, so the order of the two is the same in each run.
    EXPECT_TRUE(worker.Wait());
  }
};

TEST_F(TVisitsTest, ANewVisitIsStoredWithItsCounters) {
  const std::string before = Stored();
  EXPECT_FALSE(book->HasVisit(EncodeDate(2004, 5, 8)));
  book->NewVisit(EncodeDate(2004, 5, 8), 1);
  EXPECT_TRUE(book->VisitTable->FieldByName("OneJudgePerClass").AsBoolean());
  EXPECT_TRUE(book->VisitTable->FieldByName("JudgeNum").IsNull());
  book->VisitResultsTable->Insert();
  // These values come with the new row, before the test has set anything in it.
  EXPECT_EQ(book->VisitResultsTable->FieldValues("Place;NumRiders;ShowNum"), (TVariants{1, 1, 1}));
  book->Set(*book->VisitResultsTable, {{"ClassNum", 1}, {"DudidNum", 2}});
  EXPECT_EQ(book->VisitResultsTable->FieldByName("DudidName").AsString(), "Fox");
  book->VisitResultsTable->Post();
  // The visit exists only in memory, so no counter knows of its horse yet. The refusal comes from
  // the visit being open.
  EXPECT_EQ(ErrorOf([&] { book->DeleteListRow(*book->HorsesTable); }), LoadStr(txBeingUsed));
  // A refused deletion must not leave its transaction open, or the changes that follow would
  // become part of it.
  EXPECT_FALSE(book->Database->InTransaction());
  book->CancelVisit();
  EXPECT_EQ(Stored(), before);

  WriteSpringFair();
  EXPECT_FALSE(book->EditingVisit());
  EXPECT_TRUE(book->HasVisit(EncodeDate(2004, 5, 8)));
  // Horse 1 is in both classes and gives 2. Judge 2 stands twice in one result and counts twice,
  // so the judges are 1 2 1. The two equal costs are two uses of kind 2.
  EXPECT_EQ(Stored(),
            "Horses 2 0; Classes 1 1 0; Judges 1 2 1; Shows 1 0; PointSystems 0 0 0; CostCategories 0 2 0; 1 visits, "
            "2 results, 2 costs, 2 users");
  EXPECT_EQ(Counters(), References());
  EXPECT_EQ(book->UserShowTableDate->Value(), Day(5, 8));
  EXPECT_EQ(book->ResultsTable->RecordCount(), 2);
}

TEST_F(TVisitsTest, AVisitIsStoredInWhateverOrderTheListsAre) {
  // The counters are found by number, which must also work when the table is sorted by something
  // else.
  for (const TSharedList& list : SharedLists) ((*book).*list.Table)->SetIndexName("");  // by name, as windows show them
  WriteSpringFair();
  EXPECT_EQ(Counters(), References());
}

TEST_F(TVisitsTest, ChangesMoveTheCounters) {
  WriteSpringFair();
  const std::string before = Stored();
  // Runs twice: the first time it is cancelled and must leave no trace, the second time it is
  // saved.
  const auto change = [&] {
    book->ChangeVisit();
    EXPECT_TRUE(Pick(*book->VisitResultsTable, "ClassNum", 1));
    book->VisitResultsTable->Edit();
    book->Set(*book->VisitResultsTable, {{"DudidNum", 2}, {"JudgeNum3", TVariant()}, {"PrizeMoney", 20}});
    book->VisitResultsTable->Post();
    EXPECT_TRUE(Pick(*book->VisitResultsTable, "ClassNum", 2));
    book->VisitResultsTable->Delete();
    book->Insert(*book->VisitResultsTable, {{"ClassNum", 3}, {"DudidNum", 1}});
    book->VisitCostsTable->Edit();
    book->Set(*book->VisitCostsTable, {{"CostNum", 3}});
    book->VisitCostsTable->Post();
  };
  change();
  book->CancelVisit();
  EXPECT_EQ(Stored(), before);
  change();
  book->SaveVisit();
  // Horse 2 takes over class 1, and horse 1 moves from the deleted class 2 to the new class 3: 1
  // 1. Judge 2 loses one of two places and judge 3 goes with class 2: 1 1 0. One of the two costs
  // changes from kind 2 to kind 3: 0 1 1.
  EXPECT_EQ(Stored(),
            "Horses 1 1; Classes 1 0 1; Judges 1 1 0; Shows 1 0; PointSystems 0 0 0; CostCategories 0 1 1; 1 visits, "
            "2 results, 2 costs, 2 users");
  EXPECT_EQ(Counters(), References());
  ASSERT_TRUE(Pick(*book->ResultsTable, "ClassNum", 1));
  EXPECT_EQ(book->ResultsTablePrizeMoney->AsCurrency(), TCurrency(20));
  // The fee was not touched by the edit and has to survive it.
  EXPECT_EQ(book->ResultsTableClassFee->AsCurrency(), TCurrency(12.5));
}

TEST_F(TVisitsTest, DeletingTakesResultsCostsAndCounters) {
  const std::string before = Stored();
  WriteSpringFair();
  Write(Day(6, 1), 2, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  // The May visit comes first, so the one in June is left.
  book->UserShowTable->First();
  book->DeleteCurrentVisit();
  // The other tables have to follow to the visit that is now the current one.
  EXPECT_EQ(book->ShowTableShow->AsString(), "Autumn Cup");
  EXPECT_EQ(book->ResultsTable->RecordCount(), 1);
  EXPECT_EQ(Counters(), References());
  book->DeleteCurrentVisit();
  EXPECT_EQ(Stored(), before);
  EXPECT_TRUE(book->UserShowTable->IsEmpty());
}

// Older books have classes of another show under a visit. What is left of them would bring it back at the next start.
TEST_F(TVisitsTest, ADeletedVisitStaysDeleted) {
  Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}, {{"ClassNum", 2}, {"DudidNum", 1}}});
  book->ResultsTable->Edit();
  // One of the two results now names show 2 while the visit itself is still to show 1. Deleting
  // the visit has to take both.
  book->Set(*book->ResultsTable, {{"ShowNum", 2}});
  book->ResultsTable->Post();
  book->DeleteCurrentVisit();
  Open();
  EXPECT_EQ(Rows("UserShows") + Rows("Results"), 0);
  EXPECT_EQ(Counters(), References());
}

TEST_F(TVisitsTest, DeletingAUserLeavesTheOthers) {
  const auto write = [&] {
    WriteSpringFair();
    book->Insert(*book->JournalTable, {{"UserNum", book->UserTableUserNum->Value()}, {"Date", Day(5, 8)}});
    book->Insert(*book->PhotoTable, {{"UserNum", book->UserTableUserNum->Value()}, {"Photo", "star.jpg"}});
  };
  // Bob gets the same rows as Anna, so that a deletion reaching too far would show in the counters
  // and in the numbers of rows.
  GoTo("Bob");
  write();
  const std::string before = Counters();
  GoTo("Anna");
  write();
  // A second visit, so that deleting the rider has to take more than the current one.
  Write(Day(6, 1), 2, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  book->DeleteCurrentUser();
  EXPECT_EQ(Counters(), before);
  EXPECT_EQ(Counters(), References());
  EXPECT_EQ(book->UserTableUser->AsString(), "Bob");
  // Each digit is the number of rows left in one table: 1 page, 1 photo, 2 results and 2 costs,
  // which are Bob's, make 1122.
  EXPECT_EQ(Rows("Journal") * 1000 + Rows("Photos") * 100 + Rows("Results") * 10 + Rows("UserCosts"), 1122);
  // The tables now show Bob's rows: 1 page and 2 results.
  EXPECT_EQ(book->JournalTable->RecordCount() + book->ResultsTable->RecordCount(), 3);
}

TEST_F(TVisitsTest, ListRowsInUseStay) {
  WriteSpringFair();
  const auto error = [&](TmeEngineTable& list, int number) {
    EXPECT_TRUE(list.FindKey({number}));
    return ErrorOf([&] { book->DeleteListRow(list); });
  };
  EXPECT_EQ(error(*book->HorsesTable, 1), "Cannot Delete, It's being used");
  EXPECT_EQ(error(*book->HorsesTable, 2), "no error");
  EXPECT_EQ(Rows("Horses"), 1);
  // Its counter is 0, as WriteSpringFair uses only kind 2. What keeps this row is that CanDelete
  // is false.
  EXPECT_EQ(error(*book->CostCategoriesTable, 1), LoadStr(txBeingUsed)) << "the program's own";
}

TEST_F(TVisitsTest, AListRowThatAFullDiskKeepsIsStillTheMarkedOne) {
  TmeEngineTable& horses = *book->HorsesTable;
  // Each round lets a later write fail, so that the deletion is broken off at each of its steps in
  // turn.
  for (int full = 1;; ++full) {
    horses.First();
    const std::string first = horses.Fields()[0]->AsString();
    int writes = 0;
    // An answer of 0 means that nothing of this write reaches the disk.
    SetWriteHook([&](int count) { return ++writes == full ? 0 : count; });
    const std::string error = ErrorOf([&] { book->DeleteListRow(horses); });
    SetWriteHook(nullptr);
    // The deletion has needed fewer than `full` writes, so none has failed and there is no later
    // step to try.
    if (error == "no error") break;
    // The bookmark in DeleteListRow is what brings the table back; without it a second try could
    // delete the next horse.
    ASSERT_EQ(horses.Fields()[0]->AsString(), first) << full;
  }
  // One of the two horses is gone, so none of the failed tries has deleted another.
  EXPECT_EQ(Rows("Horses"), 1);
}

// The journal is open beside the show results.
TEST_F(TVisitsTest, WhatIsWrittenElsewhereGoesOn) {
  TDataSet& journal = *book->JournalTable;
  book->Insert(journal, {{"UserNum", book->UserTableUserNum->Value()}, {"Date", Day(5, 8)}, {"Memo", "fog"}});
  // The page stays in edit state while visits and list rows are stored, refused and deleted around
  // it.
  journal.Edit();
  book->Set(journal, {{"Memo", "rain"}});
  WriteSpringFair();
  book->HorsesTable->FindKey({2});
  book->DeleteListRow(*book->HorsesTable);
  book->NewVisit(EncodeDate(2004, 5, 9), 1);
  // There is no class 99, so this save fails and is undone, which must not touch the open page
  // either.
  book->Insert(*book->VisitResultsTable, {{"ClassNum", 99}, {"DudidNum", 2}});
  EXPECT_NE(ErrorOf([&] { book->SaveVisit(); }), "no error");
  book->CancelVisit();
  book->DeleteCurrentVisit();
  ASSERT_EQ(journal.State(), dsEdit);
  book->Set(journal, {{"Memo", journal.FieldByName("Memo").AsString() + " and sun"}});
  journal.Post();
  Open();
  EXPECT_EQ(book->JournalTableMemo->AsString(), "rain and sun");
}

// Another copy of the program works on the same book while Anna writes.
TEST_F(TVisitsTest, OthersChangesMeanwhileStay) {
  WriteSpringFair();
  const auto change = [&](TTestBook& who, int class_num, const TValues& values) {
    ASSERT_TRUE(Pick(*who.VisitResultsTable, "ClassNum", class_num));
    who.VisitResultsTable->Edit();
    who.Set(*who.VisitResultsTable, values);
    who.VisitResultsTable->Post();
  };
  const auto erase = [&](TTestBook& who, int class_num) {
    ASSERT_TRUE(Pick(*who.VisitResultsTable, "ClassNum", class_num));
    who.VisitResultsTable->Delete();
  };
  book->ChangeVisit();
  // The two copies change different fields of the same result, so both changes can be kept.
  change(*book, 1, {{"Place", 2}, {"NumRiders", 9}});
  Meanwhile([&](TTestBook& other) {
    other.ChangeVisit();
    change(other, 1, {{"PrizeMoney", 500}, {"JudgeNum6", 3}});
    change(other, 2, {{"PrizeMoney", 20}});
    // ChangeVisit leaves the visit in edit state, so its fields can be set without another Edit.
    other.Set(*other.VisitTable, {{"OneJudgePerClass", false}});
    other.Insert(*other.VisitResultsTable, {{"ClassNum", 3}, {"DudidNum", 2}});
    other.SaveVisit();
  });
  book->SaveVisit();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 3);
  EXPECT_EQ(book->ResultsTable->FieldByName("ClassName").AsString(), "Barrels") << "the one that she has changed";
  // Place 2 and 9 riders are from this copy, judge 3 and the prize of 500 from the other.
  EXPECT_EQ(book->ResultsTable->FieldValues("Place;NumRiders;JudgeNum6;PrizeMoney"),
            (TVariants{2, 9, 3, TCurrency(500)}));
  // Only the other copy has changed the visit itself, so its value has to stay.
  EXPECT_FALSE(book->UserShowTableOneJudgePerClass->AsBoolean());
  ASSERT_TRUE(Pick(*book->ResultsTable, "ClassNum", 2));
  EXPECT_EQ(book->ResultsTablePrizeMoney->AsCurrency(), TCurrency(20));
  EXPECT_EQ(Counters(), References());

  // What one changes and the other deletes stays. What one deletes and nobody changes goes.
  book->ChangeVisit();
  // Class 1 is changed here and deleted there, so it comes back. Class 2 is deleted here and
  // changed there, so it stays. Class 3 is deleted there and untouched here, so it goes: two
  // results remain.
  change(*book, 1, {{"Place", 3}});
  erase(*book, 2);
  Meanwhile([&](TTestBook& other) {
    other.ChangeVisit();
    erase(other, 1);
    change(other, 2, {{"Place", 4}});
    erase(other, 3);
    other.SaveVisit();
  });
  book->SaveVisit();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 2);
  EXPECT_EQ(book->ResultsTable->FieldValues("ClassNum;Place"), (TVariants{1, 3}));
  ASSERT_TRUE(Pick(*book->ResultsTable, "ClassNum", 2));
  EXPECT_EQ(book->ResultsTablePlace->AsInteger(), 4);
  EXPECT_EQ(Counters(), References());
}

TEST_F(TVisitsTest, WhoeverIsSlowerHearsThatTheSameWasChanged) {
  WriteSpringFair();
  const auto change = [](TTestBook& who, const TValues& values) {
    who.ChangeVisit();
    ASSERT_TRUE(who.VisitResultsTable->Locate("ClassNum", {1}));
    who.VisitResultsTable->Edit();
    who.Set(*who.VisitResultsTable, values);
    who.VisitResultsTable->Post();
  };
  // Against the other copy, only Place is a conflict, 5 here and 3 there. NumRiders becomes 9 in
  // both, which is none, and ClassPoints and PrizeMoney are each changed by one side only.
  change(*book, {{"Place", 5}, {"ClassPoints", 2}, {"NumRiders", 9}});
  Meanwhile([&](TTestBook& other) {
    change(other, {{"Place", 3}, {"PrizeMoney", 30}, {"NumRiders", 9}});
    other.SaveVisit();
  });
  const auto stored = [&] {
    EXPECT_TRUE(Pick(*book->ResultsTable, "ClassNum", 1));
    return book->ResultsTable->FieldValues("Place;PrizeMoney;ClassPoints;NumRiders");
  };
  EXPECT_EQ(ErrorOf([&] { book->SaveVisit(); }), Format(LoadStr(txBothChanged), "Barrels, Star"));
  EXPECT_EQ(book->VisitResultsTable->FieldByName("ClassNum").AsInteger(), 1) << "the one that she is at";
  // The refused save has written nothing: the points, which nobody else has changed, are still
  // empty.
  EXPECT_EQ(stored(), (TVariants{3, TCurrency(30), TVariant(), 9}));
  book->SaveVisit();
  // The second save puts her place of 5 over the 3, but the prize of 30, which she never touched,
  // is kept.
  EXPECT_EQ(stored(), (TVariants{5, TCurrency(30), 2.0, 9}));
}

TEST_F(TVisitsTest, AClassIsSavedWithoutAJudgeWhoWasDeletedMeanwhile) {
  WriteSpringFair();
  // Ivy becomes judge 4, after the three that are there.
  book->Add(*book->JudgesTable, "Ivy");
  book->ChangeVisit();
  // Class 1 comes last, so that it is the current row when the save fails.
  for (const int class_num : {2, 1}) {
    ASSERT_TRUE(Pick(*book->VisitResultsTable, "ClassNum", class_num));
    book->VisitResultsTable->Edit();
    book->Set(*book->VisitResultsTable, {{"JudgeNum2", 4}, {"Place", 3}});
    book->VisitResultsTable->Post();
  }
  // The visit that names Ivy is not saved yet, so her counter is 0 and the other copy may delete
  // her.
  Meanwhile([](TTestBook& other) {
    other.JudgesTable->FindKey({4});
    other.DeleteListRow(*other.JudgesTable);
  });
  // Both results that name her are reported at once, not just the first.
  EXPECT_EQ(ErrorOf([&] { book->SaveVisit(); }),
            Format(LoadStr(txRowGone), "Judge (Barrels, Star), Judge (Poles, Star)"));
  EXPECT_EQ(book->VisitResultsTable->FieldByName("ClassNum").AsInteger(), 1) << "the one that she is at";
  EXPECT_EQ(book->VisitCostsTable->RecNo(), 1);
  // The failed save has taken judge 4 out of both rows, so the same visit can now be stored.
  book->SaveVisit();
  ASSERT_TRUE(Pick(*book->ResultsTable, "ClassNum", 1));
  // Only the deleted judge is missing; the new place and the first judge were kept.
  EXPECT_EQ(book->ResultsTable->FieldValues("Place;JudgeNum1;JudgeNum2"), (TVariants{3, 1, TVariant()}));
  EXPECT_EQ(Counters(), References());
}

TEST_F(TVisitsTest, AVisitThatIsGoneOrAnotherOneIsNotMixedWithIt) {
  const auto error = [&] { return ErrorOf([&] { book->SaveVisit(); }); };
  const std::string gone = LoadStr(txVisitGoneButWritten);
  WriteSpringFair();
  book->ChangeVisit();
  book->Insert(*book->VisitResultsTable, {{"ClassNum", 3}, {"DudidNum", 2}});
  // The date is taken again, but by a visit to show 2 with a class of its own.
  Meanwhile([](TTestBook& other) {
    other.DeleteCurrentVisit();
    other.NewVisit(EncodeDate(2004, 5, 8), 2);
    other.Insert(*other.VisitResultsTable, {{"ClassNum", 3}, {"DudidNum", 1}});
    other.SaveVisit();
  });
  std::string before = Stored();
  // The first try finds another show under this date and turns the visit into a new one. The
  // second try therefore wants to insert it and finds the date taken.
  EXPECT_EQ(error(), gone);
  EXPECT_EQ(error(), "you already have a show on this date");
  EXPECT_EQ(Stored() + Orphans(), before);
  // Two classes of the Spring Fair and the one that was added.
  EXPECT_EQ(book->VisitResultsTable->RecordCount(), 3) << "all that was written is still there";

  // The other one goes, and so does the horse that Anna has chosen.
  book->Add(*book->HorsesTable, "Ace");
  book->VisitResultsTable->Edit();
  // Ace is horse 3. The current row is still the class that was added last.
  book->Set(*book->VisitResultsTable, {{"DudidNum", 3}});
  Meanwhile([](TTestBook& other) {
    other.HorsesTable->FindKey({3});
    other.DeleteListRow(*other.HorsesTable);
    other.DeleteCurrentVisit();
  });
  before = Stored();
  // A result cannot do without its horse, so nothing is cleared and saving again would fail in the
  // same way. The message names the class only, as the horse has no name any more.
  EXPECT_EQ(error(), Format(LoadStr(txRowGone), "Horse (Trail)"));
  EXPECT_EQ(Stored(), before);
  ASSERT_TRUE(Pick(*book->VisitResultsTable, "DudidNum", 3));
  book->VisitResultsTable->Delete();
  book->SaveVisit();
  // Two results and two costs: the visit was stored anew with the rows that the other copy had
  // deleted.
  EXPECT_EQ(book->ResultsTable->RecordCount() * 10 + book->UserCostsTable->RecordCount(), 22);
  EXPECT_EQ(book->ShowTableShow->AsString(), "Spring Fair");
  EXPECT_EQ(Counters(), References());
  EXPECT_EQ(Orphans(), "");

  // And the rider herself.
  book->ChangeVisit();
  Meanwhile([](TTestBook& other) { other.DeleteCurrentUser(); });
  EXPECT_EQ(error(), "This user was deleted in another copy of Paddora meanwhile.");
  // The rider is gone, but what was entered stays open in memory.
  EXPECT_TRUE(book->EditingVisit());
  EXPECT_EQ(Orphans(), "");
}

// The book is copied for friends. What its rider has deleted is none of their business.
TEST_F(TVisitsTest, WhatWasDeletedCannotBeReadInTheFiles) {
  book->Insert(*book->JournalTable, {{"UserNum", 1}, {"Date", Day(5, 8)}, {"Memo", "private page"}});
  book->Insert(*book->PhotoTable, {{"UserNum", 1}, {"Photo", "private.jpg"}, {"Desc", "private photo"}});
  book->Add(*book->HorsesTable, "private horse");
  // Each table still stands at the row that was just added, so these are the ones deleted.
  for (TmeEngineTable* table : {book->JournalTable, book->PhotoTable, book->HorsesTable}) table->Delete();
  book->AddUser("private rider");
  book->DeleteCurrentUser();
  // The book and its sessions are closed first, so that the files are read in their final state.
  book.reset();
  Sessions().CloseAll();
  // Looks through each file in the folder, so a remnant in an index or a file for long texts
  // counts as well.
  for (const auto& file : std::filesystem::directory_iterator(folder.Native))
    EXPECT_EQ(LowerCase(ReadFile(file.path().string())).find("private"), std::string::npos) << file.path();
}

TEST_F(TVisitsTest, AVisitCanBeDeletedWhenItsClassIsGone) {
  WriteSpringFair();
  book->ClassTable->FindKey({2});
  // Deletes straight from the table, because DeleteListRow would refuse a class in use.
  book->ClassTable->Delete();  // as a damaged disk may
  // The counter of class 2 can no longer be lowered; such a missing row must not stop the
  // deletion.
  book->DeleteCurrentVisit();
  EXPECT_EQ(Rows("Results") + Rows("UserShows"), 0);
}

// Nobody deletes what another copy of the program has added since the question.
TEST_F(TVisitsTest, AVisitIsDeletedAsItWasSeen) {
  const std::pair<const char*, std::function<void(TTestBook&)>> changes[] = {
      {"a class",
       [](TTestBook& other) {
         other.Insert(*other.VisitResultsTable, {{"ClassNum", 3}, {"DudidNum", 2}});
       }},
      {"a cost",
       [](TTestBook& other) {
         other.Insert(*other.VisitCostsTable, {{"CostNum", 3}, {"Cost", 5}});
       }},
      {"a place", [](TTestBook& other) {
         other.VisitResultsTable->Edit();
         other.Set(*other.VisitResultsTable, {{"NumRiders", 9}});
       }}};
  WriteSpringFair();
  for (const auto& [what, change] : changes) {
    SCOPED_TRACE(what);
    // Read anew in each round, since the change of the round before is part of the visit by now.
    const auto seen = book->StoredVisit();
    Meanwhile([&, change = change](TTestBook& other) {
      other.ChangeVisit();
      change(other);
      other.SaveVisit();
    });
    const std::string before = Stored();
    EXPECT_EQ(ErrorOf([&] { book->DeleteCurrentVisit(seen); }), LoadStr(txRowChanged));
    // Neither the visit nor the other copy's addition may be gone after the refusal.
    EXPECT_EQ(Stored(), before);
  }
  book->DeleteCurrentVisit();
  EXPECT_EQ(Rows("UserShows") + Rows("Results") + Rows("UserCosts"), 0);
}

// Another copy of the program deletes the rider at the very moment.
TEST_F(TVisitsTest, NoPageIsStoredForARiderWhoIsGone) {
  // Shared by both processes: 1 means that the other copy has its book open, 2 that the page is
  // about to be posted.
  const TSharedMemory<std::atomic<int>> step;
  const auto wait_for = [&](int value) {
    while (*step < value) usleep(1000);
  };
  TWorker worker([&] {
    Sessions().CloseAll();
    TTestBook& other = *new TTestBook(folder.Native);
    other.UserTable->FindKey({"Anna"});
    // The test waits for the worker in the middle of PostRow. If the worker in turn waited long
    // for the book, neither would get on, so it has to give up soon.
    LockPatience = 50;
    *step = 1;
    wait_for(2);
    // Either side may win here, so the errors of both are ignored. What counts is that no page is
    // left without its rider.
    ErrorOf([&] { other.DeleteCurrentUser(); });
  });
  wait_for(1);
  // Called from within PostRow, which places the deletion between the start of the posting and the
  // writing of the row.
  book->JournalTable->BeforePost = [&](TDataSet*) {
    *step = 2;
    EXPECT_TRUE(worker.Wait());
  };
  book->JournalTable->Insert();
  book->Set(*book->JournalTable, {{"UserNum", 1}, {"Date", Day(5, 8)}, {"Memo", "rain"}});
  ErrorOf([&] { book->PostRow(*book->JournalTable); });
  EXPECT_EQ(Orphans(), "");
}

// Something happens just before its next change begins.
struct TInterruptedBook : TTestBook {
  using TTestBook::TTestBook;
  std::string Reader() const override {
    // The exchange empties Interruption before the work starts, so it runs once, even if the work
    // or a later change asks for the reader again.
    if (const auto work = std::exchange(Interruption, nullptr)) work();
    return Name;
  }
  // Mutable, because Reader is const and still has to clear it.
  mutable std::function<void()> Interruption;
};

TEST_F(TVisitsTest, NoHorseIsDeletedThatIsJustBeingUsed) {
  book.reset();
  auto* interrupted = new TInterruptedBook(folder.Native);
  book.reset(interrupted);
  // Horse 2 is unused when the deletion is asked for; the other copy puts it into a class only as
  // the change begins.
  book->HorsesTable->FindKey({2});
  interrupted->Interruption = [&] {
    Meanwhile([](TTestBook& other) {
      other.NewVisit(EncodeDate(2004, 5, 8), 1);
      other.Insert(*other.VisitResultsTable, {{"ClassNum", 1}, {"DudidNum", 2}});
      other.SaveVisit();
    });
  };
  // This holds because DeleteListRow reads the row again inside its change and then sees a counter
  // of 1.
  EXPECT_EQ(ErrorOf([&] { book->DeleteListRow(*book->HorsesTable); }), LoadStr(txBeingUsed));
  EXPECT_EQ(Orphans(), "");
}

TEST_F(TVisitsTest, TheCountersFollowAWholeSeason) {
  const auto cost = [&](const char* name) {
    EXPECT_TRUE(book->CostCategoriesTable->Locate("Category", {name}));
    return static_cast<int>(book->CostCategoriesTable->FieldByName("CategoryNum").AsInteger());
  };
  // The numbers of these kinds are looked up by name, so the test does not depend on the order in
  // which the book lists them.
  const int fuel = cost("Fuel"), hay = cost("Hay");
  const auto show = [&](const char* when, const char* expected) {
    EXPECT_EQ(Counters(), References());
    // Compares only as much as `expected` has, so the kinds of cost at the end can be left out and
    // are checked separately below.
    EXPECT_EQ(Counters().substr(0, std::strlen(expected)), expected) << when;
  };
  Write(Day(5, 8), 1,
        {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", 1}},
         {{"ClassNum", 2}, {"DudidNum", 1}, {"JudgeNum1", 1}, {"JudgeNum2", 2}}},
        {{{"CostNum", fuel}}});
  show("1", "Horses 2 0; Classes 1 1 0; Judges 2 1 0; Shows 1 0; ");
  GoTo("Bob");
  Write(Day(5, 8), 1, {{{"ClassNum", 3}, {"DudidNum", 2}, {"JudgeNum1", 3}, {"JudgeNum6", 3}}},
        {{{"CostNum", hay}}, {{"CostNum", hay}}});
  // Bob's one class adds a use to horse 2, class 3 and show 1, and two to judge 3, who stands in
  // it twice.
  show("2", "Horses 2 1; Classes 1 1 1; Judges 2 1 2; Shows 2 0; ");
  GoTo("Anna");
  book->NewVisit(EncodeDate(2004, 9, 1), 2);
  // The visit itself can name a judge and a point system, and these count like those in a class:
  // judge 2 goes from 1 to 2.
  book->Set(*book->VisitTable, {{"JudgeNum", 2}, {"PointSystemNum", 1}});
  book->Insert(*book->VisitResultsTable, {{"ClassNum", 1}, {"DudidNum", 2}});
  book->SaveVisit();
  show("3", "Horses 2 2; Classes 2 1 1; Judges 2 2 2; Shows 2 1; PointSystems 1");
  EXPECT_TRUE(book->UserShowTable->FindKey({1, Day(5, 8)}));
  book->ChangeVisit();
  EXPECT_TRUE(Pick(*book->VisitResultsTable, "ClassNum", 1));
  book->VisitResultsTable->Edit();
  book->Set(*book->VisitResultsTable, {{"DudidNum", 2}, {"JudgeNum1", TVariant()}});
  book->VisitResultsTable->Post();
  EXPECT_TRUE(Pick(*book->VisitResultsTable, "ClassNum", 2));
  book->VisitResultsTable->Delete();
  book->Insert(*book->VisitResultsTable, {{"ClassNum", 3}, {"DudidNum", 1}});
  book->SaveVisit();
  // Horse 2 gains class 1, while horse 1 loses classes 1 and 2 and gains class 3: from 2 2 to 1 3.
  // Judge 1 loses both uses, and judge 2 loses the one in class 2.
  show("4", "Horses 1 3; Classes 2 0 2; Judges 0 1 2; Shows 2 1; PointSystems 1");
  for (int i = 1; i < 5; ++i) {
    book->JournalTable->Insert();
    book->Set(*book->JournalTable, {{"Date", Day(5, i)}, {"Memo", "x"}});
    book->PostRow(*book->JournalTable);
    book->PhotoTable->Insert();
    book->Set(*book->PhotoTable, {{"Photo", "x.png"}});
    book->PostRow(*book->PhotoTable);
  }
  // Pages and photos refer to no shared list, so the counters stay as they were.
  show("5", "Horses 1 3; Classes 2 0 2; Judges 0 1 2; Shows 2 1; PointSystems 1");
  GoTo("Bob");
  book->DeleteCurrentUser();
  show("6", "Horses 1 2; Classes 2 0 1; Judges 0 1 0; Shows 1 1; PointSystems 1");
  GoTo("Anna");
  EXPECT_TRUE(book->UserShowTable->FindKey({1, Day(9, 1)}));
  book->DeleteCurrentVisit();
  show("7", "Horses 1 1; Classes 1 0 1; Judges 0 0 0; Shows 1 0; PointSystems 0");
  // Fuel is still used once by Anna's May visit; both uses of hay have gone with Bob. So 1 * 10 +
  // 0 is 10.
  EXPECT_EQ(book->Used(*book->CostCategoriesTable, fuel) * 10 + book->Used(*book->CostCategoriesTable, hay), 10);
  const std::string before = Counters();
  // Repairing an undamaged book must change no counter and report no loss.
  book->RepairAllTables();
  EXPECT_EQ(Counters(), before);
  EXPECT_EQ(book->RepairLosses(), "");
  GoTo("Anna");
  book->DeleteCurrentUser();
  show("8", "Horses 0 0; Classes 0 0 0; Judges 0 0 0; Shows 0 0; PointSystems 0");
  // No digit but 0 is left, which also covers the kinds of cost that `show` has not compared.
  EXPECT_EQ(Counters().find_first_of("123456789"), std::string::npos);
}

TEST_F(TVisitsTest, NoVisitIsDeletedThatIsJustBeingChanged) {
  WriteSpringFair();
  book.reset();
  auto* interrupted = new TInterruptedBook(folder.Native);
  book.reset(interrupted);
  GoTo("Anna");
  const auto seen = book->StoredVisit();
  // The other copy saves after the deletion has been called with `seen`, so a comparison made
  // before the change began would miss it.
  interrupted->Interruption = [&] {
    Meanwhile([](TTestBook& other) {
      other.ChangeVisit();
      other.Set(*other.VisitTable, {{"JudgeNum", 3}});
      other.SaveVisit();
    });
  };
  EXPECT_EQ(ErrorOf([&] { book->DeleteCurrentVisit(seen); }), LoadStr(txRowChanged));
  EXPECT_EQ(Rows("UserShows"), 1);
  EXPECT_EQ(Counters(), References());
}

// Who is asked to delete what is no longer there deletes nothing else.
TEST_F(TVisitsTest, WhatIsGoneTakesNothingWithIt) {
  WriteSpringFair();
  Write(Day(6, 1), 2, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  // Both copies stand at the May visit; the one in June is what a careless deletion would take
  // instead.
  book->UserShowTable->First();
  Meanwhile([](TTestBook& other) {
    other.UserShowTable->First();
    other.DeleteCurrentVisit();
  });
  std::string before = Stored();
  // The row is gone, so the deletion has to fail and not move on to the next visit.
  EXPECT_NE(ErrorOf([&] { book->DeleteCurrentVisit(); }), "no error");
  EXPECT_EQ(Stored(), before);
  Meanwhile([](TTestBook& other) { other.DeleteCurrentUser(); });
  before = Stored();
  // The same for riders: Bob, who is left, must not be deleted in Anna's place.
  EXPECT_NE(ErrorOf([&] { book->DeleteCurrentUser(); }), "no error");
  EXPECT_EQ(Stored(), before);
}

// Both have the same page open. Nobody waits, and whoever is slower hears of it and loses nothing.
TEST_F(TVisitsTest, APageIsWrittenInTwoCopies) {
  TmeEngineTable& journal = *book->JournalTable;
  const auto begin = [&](const char* text) {
    journal.Edit();
    book->Set(journal, {{"Memo", text}});
  };
  const auto error = [&] { return ErrorOf([&] { book->PostRow(journal); }); };
  book->Insert(journal, {{"UserNum", 1}, {"Date", Day(5, 8)}, {"Memo", "rain"}});
  begin("sun");
  Meanwhile([](TTestBook& other) {
    other.JournalTable->Edit();
    other.Set(*other.JournalTable, {{"Memo", "snow"}});
    other.PostRow(*other.JournalTable);
  });
  // The first try is refused because "snow" has been stored since "sun" was begun, and her own
  // text stays in the open edit.
  EXPECT_EQ(error(), LoadStr(txWrittenMeanwhile));
  EXPECT_EQ(journal.State(), dsEdit);
  EXPECT_EQ(book->JournalTableMemo->AsString(), "sun");
  // Posting once more counts as the decision to overwrite, so this try goes through.
  EXPECT_EQ(error(), "no error");
  EXPECT_EQ(book->JournalTableMemo->AsString(), "sun");

  begin("fog");
  Meanwhile([](TTestBook& other) { other.JournalTable->Delete(); });
  EXPECT_EQ(error(), LoadStr(txWrittenMeanwhile));
  // The page was deleted elsewhere, so the second try stores it again, and there is one page and
  // not none.
  EXPECT_EQ(error(), "no error");
  EXPECT_EQ(Rows("Journal"), 1);

  begin("hail");  // nobody could open such a page, and no deletion would remove it
  Meanwhile([](TTestBook& other) { other.DeleteCurrentUser(); });
  EXPECT_EQ(error(), LoadStr(txUserGone));
  EXPECT_EQ(book->JournalTableMemo->AsString(), "hail");
  journal.Cancel();
  // Bob is the one user left and no page is stored: 1 * 10 + 0.
  EXPECT_EQ(Rows("Users") * 10 + Rows("Journal"), 10);
}

// A program that is killed while it writes leaves all of a change or nothing.
TEST_F(TVisitsTest, KilledAtAnyWriteTheBookIsWhole) {
  WriteSpringFair();
  // A second visit makes deleting the rider differ from deleting the current visit, and gives it
  // more to write.
  Write(Day(6, 1), 2, {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", 2}}}, {{{"CostNum", 3}, {"Cost", 5}}});
  const std::function<void(TTestBook&)> changes[] = {
      [](TTestBook& other) {
        other.ChangeVisit();
        other.Insert(*other.VisitResultsTable, {{"ClassNum", 3}, {"DudidNum", 2}, {"JudgeNum1", 1}});
        other.SaveVisit();
      },
      [](TTestBook& other) { other.DeleteCurrentVisit(); }, [](TTestBook& other) { other.DeleteCurrentUser(); }};
  const std::string files = folder.Native;
  const TTestFolder copied;
  const std::string& backup = copied.Native;
  // Closed before copying, so that the copy is a complete book from which each round can start.
  book.reset();
  Sessions().CloseAll();
  std::filesystem::copy(files, backup, std::filesystem::copy_options::recursive);
  const auto restore = [&] {
    for (const auto& file : std::filesystem::directory_iterator(files)) std::filesystem::remove_all(file);
    std::filesystem::copy(backup, files, std::filesystem::copy_options::recursive);
  };
  for (const auto& change : changes) {
    book.reset();
    Sessions().CloseAll();
    restore();
    Open();
    const std::string before = Stored();
    std::string after;
    int seen_before = 0, seen_after = 0;
    // The first twelve writes are tried one by one, then each fifth: 11, 12, 17, 22. That keeps
    // the number of rounds low for long changes.
    for (int stop = 1;; stop += stop < 12 ? 1 : 5) {
      book.reset();
      Sessions().CloseAll();
      restore();
      // The sessions are closed at this point, so the child opens the files itself and shares none
      // with the test.
      const int child = fork();
      if (child == 0) {
        TTestBook& other = *new TTestBook(folder.Native);
        other.UserTable->FindKey({"Anna"});
        int writes = 0;
        SetWriteHook([&](int count) {
          // Killed from inside the hook, the child can neither clean up nor finish the write it
          // was about to make.
          if (++writes == stop) raise(SIGKILL);
          return count;
        });
        change(other);
        SetWriteHook(nullptr);
        // Leaves at once, without running the rest of the test program in the child.
        _exit(0);
      }
      int status = 0;
      waitpid(child, &status, 0);
      // Opening the book has to deal with whatever the killed child has left half done.
      Open();
      const std::string now = Stored();
      EXPECT_EQ(Counters(), References()) << "killed at write " << stop;
      (now == before ? seen_before : seen_after)++;
      if (now != before) {
        // The first state that differs from `before` is taken as the finished one; each later
        // round must show either the old state or exactly this one.
        if (after.empty()) after = now;
        EXPECT_EQ(now, after) << "killed at write " << stop;
      }
      // The child ended by itself, so the change needed fewer than `stop` writes and there is
      // nothing left to interrupt.
      if (WIFEXITED(status)) break;
    }
    // At least one kill must have come early enough to leave the old state, or the rounds would
    // have proved nothing about undoing a change.
    EXPECT_GT(seen_before, 0);
    EXPECT_GT(seen_after, 0);
    EXPECT_NE(before, after);
  }
}

}  // namespace
