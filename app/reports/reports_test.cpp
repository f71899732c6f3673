/*
 * Prints from a small book through the chooser and reads the pages back from the PDF as lines of
 * text. The fixture stores the names, gives two users their visits, and leaves Anna's June visit
 * of 2004 current. A test first lays down its answers to the windows, with InChooser for the
 * chooser and AnswerPrintRun for the print that follows, and then calls ChoosePrint, which returns
 * only when the chooser has closed. Besides the text, the tests check that tables and queries are
 * afterwards as they were before.
 */
#include <gmock/gmock.h>

#include "app/app_testing.h"
#include "app/common/data_module.h"
#include "app/reports/journal_report.h"
#include "app/reports/print_chooser.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/radio_group.h"
#include "platform/core/files.h"
#include "platform/core/locale.h"
#include "platform/report/printer_testing.h"

namespace {

using testing::ElementsAre;
using TLines = std::vector<std::string>;
using TValues = std::vector<std::pair<const char*, TVariant>>;

TDateTime Day(int month, int day, int year = 2004) { return EncodeDate(year, month, day); }

void Insert(TDataSet& table, const TValues& values) {
  table.Append();
  for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
  table.Post();
}

// Horse 1 is Star, and there are 12 riders in each class, so these two stay the same on every
// printed result. Class 1 is Barrels and 2 is Poles & Flags, in the order in which SetUp inserts
// them.
TValues Result(int class_num, int place, double points, double money, double fee) {
  return {{"ClassNum", class_num}, {"DudidNum", 1},       {"Place", place}, {"NumRiders", 12},
          {"ClassPoints", points}, {"PrizeMoney", money}, {"ClassFee", fee}};
}

// Anna has been to the Spring Fair in April and June and the year before, and to the Autumn Cup in between. Bob has
// been there too. Her June visit is open.
struct Reports : TProgramTest {
  // Repeats the private enum of the form. The values are also the number of times InChooser
  // presses the down key, so their order has to be that of the choices on the form.
  enum TChoice { pcJustThis, pcRange, pcPoints, pcMoney, pcClassFees, pcShowCosts };
  TTestPrinters printers{{"Stable"}};

  void SetUp() override {
    Start();
    TDataModule1& book = *DataModule1;
    for (const char* name : {"Anna", "Bob"}) Insert(*book.UserTable, {{"User", name}, {"WantPassword", false}});
    Insert(*book.HorsesTable, {{"Dudid", "Star"}, {"UsedNum", 0}});
    for (const char* name : {"Barrels", "Poles & Flags"}) Insert(*book.ClassTable, {{"Class", name}, {"UsedNum", 0}});
    for (const char* name : {"Autumn Cup", "Spring Fair"}) Insert(*book.ShowTable, {{"Show", name}, {"UsedNum", 0}});
    Insert(*book.CostCategoriesTable, {{"Category", "Fuel"}, {"UsedNum", 0}});
    // The number is read while the table still stands on the row just inserted, so nothing depends
    // on which numbers the categories get.
    const TValues fuel{{"CostNum", book.CostCategoriesTable->FieldByName("CategoryNum").AsInteger()}, {"Cost", 42.5}};
    Restart();
    // Bob comes first so that Anna is the current user in the tests. The rows that must stay out
    // of her summaries for the Spring Fair of 2004 carry values of their own: 70 for another user,
    // 90 for another year, 80 for another show. One that slipped in would show in the total.
    Choose("Users", "Bob");
    Visit(Day(5, 2), 2, {Result(1, 1, 70, 70, 70)});
    Entry(Day(5, 2), "Secret");
    Choose("Users", "Anna");
    Visit(Day(6, 14, 2003), 2, {Result(1, 1, 90, 90, 90)});
    Visit(Day(4, 12), 2, {Result(1, 2, 5, 1234.5, 10)});
    Visit(Day(5, 1), 1, {Result(2, 1, 80, 80, 80)});
    // Saved last, so this is the visit the tests start from. Two results share a class but not a
    // place, and each of these two has a zero in points or in money.
    Visit(Day(6, 14), 2, {Result(2, 0, 0, 0.25, 7.5), Result(1, 3, 4.525, 20, 10), Result(2, 1, 6, 0, 0)}, {fuel});
  }

  // Results and costs go in between NewVisit and SaveVisit, as details of the visit being edited.
  // Show 1 is the Autumn Cup and show 2 the Spring Fair.
  static void Visit(TDateTime day, int show, const std::vector<TValues>& results,
                    const std::vector<TValues>& costs = {}) {
    DataModule1->NewVisit(day, show);
    for (const TValues& row : results) Insert(*DataModule1->VisitResultsTable, row);
    for (const TValues& row : costs) Insert(*DataModule1->VisitCostsTable, row);
    DataModule1->SaveVisit();
  }
  static void Entry(TDateTime day, const std::string& text) {
    Insert(*DataModule1->JournalTable,
           {{"UserNum", DataModule1->UserTableUserNum->AsInteger()}, {"Date", TVariant::OfDate(day)}, {"Memo", text}});
  }

  // Only lays down the answer; the chooser appears later, in ChoosePrint. That is why the lambda
  // copies its captures. With `after`, the caller checks the outcome and has to close the form
  // itself.
  static void InChooser(TChoice choice, TDateTime from, TDateTime to,
                        std::function<void(TGetPrintDateForm&)> after = {}) {
    AnswerModal([=](TCustomForm& shown) {
      auto& form = dynamic_cast<TGetPrintDateForm&>(shown);
      for (int i = 0; i < choice; ++i) TypeKey(VK_DOWN);
      // The dates can be edited for a range alone.
      EXPECT_EQ(form.ToDateEdit->Enabled(), choice == pcRange);
      if (choice == pcRange) form.FromDateEdit->SetDate(from), form.ToDateEdit->SetDate(to);
      TypeKey(VK_RETURN);
      if (after) return after(form);
      EXPECT_EQ(form.ModalResult(), mrOk);
      // If the print was refused, the expectation above has failed already; closing the form lets
      // ChoosePrint return instead of waiting for an answer that never comes.
      if (!form.ModalResult()) form.Close();
    });
  }

  // The lines of each page.
  std::vector<TLines> Print(TGetPrintDateForm::TMode mode, TChoice choice, TDateTime from = 0, TDateTime to = 0) {
    const std::string file = folder + "printed.pdf";
    // A file left by an earlier print in the same test would otherwise be read as the result of
    // this one.
    DeleteFile(file);
    InChooser(choice, from, to);
    AnswerPrintRun(file);
    TGetPrintDateForm::ChoosePrint(mode);
    EXPECT_THAT(TakeErrors(), testing::IsEmpty());
    std::vector<TLines> pages;
    for (const TPdfPage& page : ReadPdf(ReadFile(file))) pages.push_back(page.Lines);
    return pages;
  }
  // For the choices that fit on one page. at() throws when nothing was printed, which ends the
  // test there.
  TLines Page(TChoice choice) {
    const std::vector<TLines> pages = Print(TGetPrintDateForm::pmShows, choice);
    EXPECT_EQ(pages.size(), 1u);
    return pages.at(0);
  }
};

TEST_F(Reports, TheYearsSummariesAddUp) {
  // Barrels has 5 + 4.525 = 9.525, Poles & Flags 6, together 15.525. The June result with no
  // points is not listed, just as the one with no money is missing from the next report.
  EXPECT_THAT(Page(pcPoints),
              ElementsAre("Anna's Points for", "Spring Fair", "2004", "Barrels 4/12/2004 2nd Place 5 Points",
                          "Barrels 6/14/2004 3rd Place 4.525 Points", "Total for this Class 9.525 Points",
                          "Poles & Flags 6/14/2004 1st Place 6 Points", "Total for this Class 6 Points",
                          "Total for whole year 15.525 Points"));
  EXPECT_THAT(Page(pcMoney),
              ElementsAre("Anna's Money for", "Spring Fair", "2004", "Barrels 4/12/2004 2nd Place $1,234.50",
                          "Barrels 6/14/2004 3rd Place $20.00", "Total Prize Money for this Class $1,254.50",
                          "Poles & Flags 6/14/2004 0 Place $0.25", "Total Prize Money for this Class $0.25",
                          "Total Prize Money for whole year $1,254.75"));
  // 10 + 10 + 7.50 = 27.50. The show costs below carry this sum as a single row, and with the fuel
  // it makes 27.50 + 42.50 = 70.00.
  EXPECT_THAT(Page(pcClassFees), ElementsAre("Anna's Class Fees for", "Spring Fair", "2004", "Barrels 4/12/2004 $10.00",
                                             "Barrels 6/14/2004 $10.00", "Poles & Flags 6/14/2004 $7.50",
                                             "$27.50 Total Class Fees for Show"));
  EXPECT_THAT(Page(pcShowCosts), ElementsAre("Anna's Show Costs for", "Spring Fair", "2004", "Class Fees $27.50",
                                             "Fuel $42.50", "$70.00 Total Costs for this Show"));
  // The summaries opened these queries themselves, so they have to close them too.
  EXPECT_FALSE(DataModule1->PointQuery2->Active());
  EXPECT_FALSE(DataModule1->ShowCostsQuery->Active());
}

TEST_F(Reports, TheSignOfTheMoneyStandsInFrontInEveryCountry) {
  Locale() = LocaleOf("de_DE.UTF-8");
  // Date, decimal comma and thousands point follow the country; the sign keeps its place.
  EXPECT_THAT(Page(pcMoney), testing::IsSupersetOf({"Barrels 12.04.2004 2nd Place €1.234,50",
                                                    "Total Prize Money for whole year €1.254,75"}));
}

TEST_F(Reports, ASummaryWithoutRowsStillPrints) {
  // Its only result has no money, so the report has no rows. The header and the year's total are
  // printed all the same, without a total for a class.
  Visit(Day(1, 1, 2005), 1, {Result(1, 0, 0, 0, 0)});
  EXPECT_THAT(Page(pcMoney),
              ElementsAre("Anna's Money for", "Autumn Cup", "2005", "Total Prize Money for whole year $0.00"));
}

TEST_F(Reports, TheShowIsTheVisitsWhereverTheListOfShowsStands) {
  // The range is lifted so that FindKey can reach show 1, the Autumn Cup, while the visit remains
  // one to the Spring Fair.
  DataModule1->ShowTable->CancelRange();
  ASSERT_TRUE(DataModule1->ShowTable->FindKey({1}));
  EXPECT_THAT(Page(pcPoints), testing::IsSupersetOf({"Spring Fair", "Total for whole year 15.525 Points"}));
}

TEST_F(Reports, AVisitPrintsItsResultsAndKeepsItsRow) {
  // The report runs through all three results, so a row in the middle shows whether it really
  // comes back.
  DataModule1->ResultsTable->SetRecNo(2);
  const char* riding = "Riding on Star 12 Riders in the Class";
  EXPECT_THAT(Page(pcJustThis),
              ElementsAre("Anna's Show Results", "Spring Fair", "6/14/2004", "0 Place Poles & Flags", riding,
                          "3rd Place Barrels 4.525 Points", riding, "1st Place Poles & Flags 6 Points", riding));
  EXPECT_EQ(DataModule1->ResultsTable->RecNo(), 2);
}

TEST_F(Reports, ARangePrintsEachVisitWithItsOwnAndComesBack) {
  DataModule1->ResultsTable->SetRecNo(2);
  const char* riding = "Riding on Star 12 Riders in the Class";
  // The range ends the day before the June visit. Bob's visit of 5/2 lies within it and must not
  // appear.
  EXPECT_THAT(
      Print(TGetPrintDateForm::pmShows, pcRange, Day(4, 12), Day(6, 13)),
      ElementsAre(
          TLines{"Anna's Show Results", "Spring Fair", "4/12/2004", "2nd Place Barrels 5 Points", riding},
          TLines{"Anna's Show Results", "Autumn Cup", "5/1/2004", "1st Place Poles & Flags 80 Points", riding}));
  // Both ends belong to the range, so a single day is enough to find its visit.
  EXPECT_EQ(Print(TGetPrintDateForm::pmShows, pcRange, Day(5, 1), Day(5, 1)).size(), 1u);
  // Going from visit to visit moves the visits, the show and the results along with them, so each
  // of the three is checked.
  EXPECT_EQ(DataModule1->UserShowTableDate->AsDateTime(), Day(6, 14));
  EXPECT_EQ(DataModule1->ShowTableShow->AsString(), "Spring Fair");
  EXPECT_EQ(DataModule1->ResultsTable->RecordCount(), 3);
  EXPECT_EQ(DataModule1->ResultsTable->RecNo(), 2);
}

TEST_F(Reports, ARangeThatIsEmptyOrTurnedRoundPrintsNothing) {
  for (const auto mode : {TGetPrintDateForm::pmShows, TGetPrintDateForm::pmJournal}) {
    // Anna has neither visits nor entries in these months. The refusal leaves the chooser open
    // with no result, and Escape closes it.
    InChooser(pcRange, Day(7, 1), Day(12, 31), [](TGetPrintDateForm& form) {
      EXPECT_EQ(form.ModalResult(), mrNone);
      TypeKey(VK_ESCAPE);
    });
    ExpectMessage("There is nothing to Print between these Dates");
    TGetPrintDateForm::ChoosePrint(mode);
  }

  const TDateTime none = 0;
  // An empty To date counts as lying before a From date, and two empty dates are refused as well.
  // An empty From date together with a To date is accepted, as the next test shows.
  for (const auto& [from, to] : {std::pair{Day(5, 2), Day(5, 1)}, {Day(5, 2), none}, {none, none}}) {
    InChooser(pcRange, from, to, [](TGetPrintDateForm& form) {
      EXPECT_EQ(form.ModalResult(), mrNone);
      EXPECT_TRUE(form.FromDateEdit->Focused());
      TypeKey(VK_ESCAPE);
    });
    ExpectMessage("The From Date cannot be after the To Date");
    TGetPrintDateForm::ChoosePrint(TGetPrintDateForm::pmShows);
  }
  EXPECT_TRUE(printers.jobs.empty());
}

TEST_F(Reports, ARangeWithoutFromBeginsWithTheFirst) {
  InChooser(pcRange, 0, Day(4, 12));
  AnswerPrintRun(1);
  TGetPrintDateForm::ChoosePrint(TGetPrintDateForm::pmShows);
  ASSERT_EQ(printers.jobs.size(), 1u);
  // Without a From date the title names just the end. The two pages are the visits of June 2003
  // and of 4/12/2004, the last day included.
  EXPECT_EQ(printers.jobs[0].Title, "Anna Show Results to 2004-04-12");
  EXPECT_EQ(ReadPdf(printers.jobs[0].Pdf).size(), 2u);
}

TEST_F(Reports, AFailedPrintSaysWhyAndLeavesTheTablesAsTheyWere) {
  printers.failure = "Stable is out of paper.";
  for (const TChoice choice : {pcRange, pcPoints}) {
    // After a failed print the chooser is still open, so Escape has to close it.
    InChooser(choice, Day(1, 1), Day(5, 1), [](TGetPrintDateForm&) { TypeKey(VK_ESCAPE); });
    AnswerPrintRun(1);
    TGetPrintDateForm::ChoosePrint(TGetPrintDateForm::pmShows);
    EXPECT_THAT(TakeErrors(), ElementsAre(printers.failure));
  }
  // The range had moved on to other visits when the printing failed. Visit, controls and query
  // must be restored on the way out of the error too.
  EXPECT_EQ(DataModule1->ResultsTable->FieldByName("Date").AsDateTime(), Day(6, 14));
  EXPECT_FALSE(DataModule1->UserShowTable->ControlsDisabled());
  EXPECT_FALSE(DataModule1->ResultsTable->ControlsDisabled());
  EXPECT_FALSE(DataModule1->PointQuery2->Active());
}

TEST_F(Reports, JournalEntriesPrintAloneAndInRanges) {
  std::string story = R"({\rtf1\ansi{\fonttbl{\f0 Arial;}}\fs24 )";
  TLines lines;
  // Each paragraph is half bold and half plain, and there are enough of them to fill more than two
  // pages.
  for (int i = 1; i <= 120; ++i) {
    story += "{\\b Jump} " + std::to_string(i) + "\\par ";
    lines.push_back("Jump " + std::to_string(i));
  }
  Entry(Day(5, 3), story + "}");
  Entry(Day(5, 9), "Later");
  // Inserted last, so this is the current entry although its date is the earliest. The byte EB is
  // the letter ë in the Windows code page, and the PDF gives it back as UTF-8.
  Entry(Day(5, 1), "Plain words\r\nof Zo\xEB");
  EXPECT_THAT(Print(TGetPrintDateForm::pmJournal, pcJustThis),
              ElementsAre(TLines{"Anna's Journal", "5/1/2004", "Plain words", "of Zoë"}));

  // Leaves out the entries of 5/1 and 5/9. Bob's entry of 5/2 falls into the range but belongs to
  // another user.
  const std::vector<TLines> pages = Print(TGetPrintDateForm::pmJournal, pcRange, Day(5, 2), Day(5, 8));
  EXPECT_EQ(pages.size(), 3u);
  TLines printed;
  for (const TLines& page : pages) {
    EXPECT_EQ(page.at(0) + " " + page.at(1), "Anna's Journal 5/3/2004");
    // The first two lines of a page are its header. What remains, put together, must be the 120
    // lines in order, with none lost or repeated where a page ends.
    printed.insert(printed.end(), page.begin() + 2, page.end());
  }
  EXPECT_EQ(printed, lines);
  EXPECT_EQ(DataModule1->JournalTableDate->AsDateTime(), Day(5, 1));
}

TEST_F(Reports, AnEntryThatAnotherCopyHasDeletedIsNotPrinted) {
  Entry(Day(5, 1), "Star");
  Entry(Day(5, 3), "Fox");
  // A second table on the same file stands in for the other copy of the program. It finds the
  // current entry by its key and deletes it behind the back of JournalTable, which still shows it.
  const TOwned<TEngineTable> other(new TEngineTable(nullptr));
  other->SetDatabaseName("DudidData");
  other->SetTableName("Journal");
  other->Open();
  ASSERT_TRUE(other->FindKey(DataModule1->JournalTable->FieldValues("UserNum;Date")));
  other->Delete();
  EXPECT_THROW(PrintJournal(), EBookGone);
  // The table has moved to the entry that is left, and that one must not be printed in place of
  // the deleted one.
  EXPECT_EQ(DataModule1->JournalTableMemo->AsString(), "Star");
  EXPECT_TRUE(printers.jobs.empty());
}

}  // namespace
