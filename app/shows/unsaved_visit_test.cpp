#include "app/shows/unsaved_visit.h"

#include "app/common/unsaved_files.h"
#include "app/shows/shows_testing.h"
#include "platform/core/files.h"

namespace {

struct UnsavedVisit : TShowsTest {
  void SetUp() override {
    TShowsTest::SetUp();
    for (TMemoryDataSet* rows : {DataModule1->VisitResultsTable, DataModule1->VisitCostsTable})
      rows->FieldDefs().Add({"Remark", ftString, 60});  // as a later version may have it
    Write(Day(5, 1), 1, {Result(1), Result(2), Result(3)}, {{{"CostNum", 2}, {"Cost", 10.25}}});
  }
  void TearDown() override { DataModule1->CancelVisit(); }

  static TValues Result(int class_num) { return {{"ClassNum", class_num}, {"DudidNum", 1}}; }
  static void Change(TDataSet& rows, const char* field, const TVariant& value) {
    rows.Edit();
    rows.FieldByName(field).SetValue(value);
    rows.Post();
  }
  static std::string Results() { return Rows(*DataModule1->VisitResultsTable, "ClassName;PrizeMoney;Remark"); }
};

TEST_F(UnsavedVisit, WaitsWithItsNumbersAndTextsAndMixesWithWhatOthersChange) {
  DataModule1->ChangeVisit();
  TUnsavedVisit visit{Day(5, 1), 1, "Autumn Cup", WrittenRows(), {}, {}};
  TDataSet& results = *DataModule1->VisitResultsTable;
  results.First();
  const std::string remark = "\"Mud\" on A\\B 12\nand 5 more";
  Change(results, "Remark", remark);
  Change(results, "PrizeMoney", 12345.67);
  Change(*DataModule1->VisitCostsTable, "Remark", "");
  visit.After = WrittenRows();
  KeepUnsavedVisit(1, visit);
  DataModule1->CancelVisit();

  // Another copy of the program has the riders of the first class, deletes the second, and corrects the third.
  DataModule1->ChangeVisit();
  results.First();
  Change(results, "NumRiders", 7);
  results.Locate("ClassNum", {2});
  results.Delete();
  results.Last();
  Change(results, "PrizeMoney", 5);
  DataModule1->SaveVisit();

  const std::optional<TUnsavedVisit> found = FindUnsavedVisit(1);
  ASSERT_TRUE(found);
  EXPECT_EQ(found->Before, visit.Before);
  EXPECT_EQ(found->After, visit.After);
  DataModule1->ChangeVisit();
  RepeatChanges(*found, false);
  EXPECT_EQ(Results(), "Barrels 12345.67 " + remark + ", Trail 5 ");
  EXPECT_EQ(Rows(results, "NumRiders"), "7, 1");
}

// The other copy's window was open already, so that nothing was offered there.
TEST_F(UnsavedVisit, LeavesWhatWasSavedLater) {
  TDataSet& results = *DataModule1->VisitResultsTable;
  const auto prize = [&](int class_num, int money) {
    results.Locate("ClassNum", {class_num});
    Change(results, "PrizeMoney", money);
  };
  DataModule1->ChangeVisit();
  TUnsavedVisit visit{Day(5, 1), 1, "Autumn Cup", WrittenRows(), {}, {}};
  prize(1, 201);
  prize(2, 202);
  results.Locate("ClassNum", {3});
  results.Delete();
  visit.After = WrittenRows();
  KeepUnsavedVisit(1, visit);
  DataModule1->CancelVisit();

  DataModule1->ChangeVisit();
  prize(1, 301);
  prize(3, 303);
  DataModule1->SaveVisit();

  DataModule1->ChangeVisit();
  RepeatChanges(*FindUnsavedVisit(1), false);
  EXPECT_EQ(Results(), "Barrels 301 , Poles 202 , Trail 303 ");
}

// The program was killed right behind Save, or she has written it again in another copy.
TEST_F(UnsavedVisit, WritesNothingTwice) {
  DataModule1->ChangeVisit();
  TUnsavedVisit visit{Day(5, 1), 1, "Autumn Cup", {WrittenRows()[0]}, WrittenRows(), {}};
  for (TVisitRow& row : visit.After) row.Number = 0;  // all of it was new
  visit.After[1].Values["PrizeMoney"] = 5;
  KeepUnsavedVisit(1, visit);

  RepeatChanges(*FindUnsavedVisit(1), false);
  EXPECT_EQ(Results(), "Barrels  , Poles  , Trail  , Barrels 5 ");
  EXPECT_EQ(DataModule1->VisitCostsTable->RecordCount(), 1);
}

TEST_F(UnsavedVisit, IsNotOfferedWhileItsFileIsWritten) {
  const std::string text = "Show 38108 1 Autumn Cup\n";
  TUnsavedFile file = WriteUnsavedFile(1, {}, text);
  WriteFile(file->FileName() + ".12345678.new", text);  // and the power fails
  EXPECT_FALSE(FindUnsavedVisit(1));
  ForgetUnsavedFile(file);
  EXPECT_TRUE(UnsavedFiles().empty());
}

// What earlier versions have put aside waits on.
TEST_F(UnsavedVisit, ReadsTheFilesOfEarlierVersions) {
  WriteUnsavedFile(1, {},
                   "Show 38108 1 Autumn Cup 2\n"
                   "B V 0 OneJudgePerClass 1\n"
                   "B R 1 ClassNum 1 DudidNum 1 NumRiders 1 Place 1\n"
                   "A V 0 OneJudgePerClass 0\n"
                   "A R 1 ClassNum 1 DudidNum 1 NumRiders 1 Place 1 PrizeMoney 12.5\n"
                   "A R 0 ClassNum 3\n");
  const std::optional<TUnsavedVisit> found = FindUnsavedVisit(1);
  ASSERT_TRUE(found);
  EXPECT_EQ(found->Show, "Autumn Cup 2");
  EXPECT_EQ(found->Date, Day(5, 1));
  const TVisitRows after = {
      {'V', 0, {{"OneJudgePerClass", 0}}},
      {'R', 1, {{"ClassNum", 1}, {"DudidNum", 1}, {"NumRiders", 1}, {"Place", 1}, {"PrizeMoney", 12.5}}},
      {'R', 0, {{"ClassNum", 3}}}};
  EXPECT_EQ(found->After, after);
  EXPECT_EQ(found->Before.size(), 2u);
}

}  // namespace
