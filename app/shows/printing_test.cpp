/*
 * Prints the show results and the four summaries to a test printer and compares lines of the PDF
 * with what was stored. SetUp writes the show before it opens the list. AnswerPrintRun comes
 * before the click that leads to the printing.
 */
#include "app/shows/shows_testing.h"
#include "app/shows/summaries.h"
#include "controls/grid/data_grid.h"
#include "platform/report/printer_testing.h"

namespace {

struct Printing : TShowsTest {
  TTestPrinters printers{{"Stable"}};

  void SetUp() override {
    TShowsTest::SetUp();
    // Stored three times, this gives the totals below: 3 x 3 = 9 points, 3 x 20 = $60.00 and 3 x 5
    // = $15.00 in fees. The cost of 1 brings the costs to $16.00.
    const TValues result{{"ClassNum", 1}, {"DudidNum", 1}, {"ClassPoints", 3}, {"PrizeMoney", 20}, {"ClassFee", 5}};
    Write(Day(6, 14), 2, {result, result, result}, {{{"CostNum", 2}, {"Cost", 1}}});
    OpenShows();
  }
  std::vector<std::string> LastPage() { return ReadPdf(printers.jobs.at(printers.jobs.size() - 1).Pdf).back().Lines; }
};

TEST_F(Printing, TheShowResultsPrintTheirVisit) {
  AnswerModal([](TCustomForm&) { TypeKey(VK_RETURN); });
  AnswerPrintRun(1);
  Click(*ShowResultsForm->PrintBtn);
  EXPECT_EQ(LastPage().at(2), "6/14/2004");
  EXPECT_EQ(printers.jobs[0].Title, "Anna Spring Fair Results 2004-06-14");
}

TEST_F(Printing, EachSummaryPrintsItselfAndKeepsItsRow) {
  for (const auto& [button, total] : {std::pair{ShowResultsForm->PointBtn, "Total for whole year 9 Points"},
                                      {ShowResultsForm->MoneyBtn, "Total Prize Money for whole year $60.00"},
                                      {ShowResultsForm->FeesBtn, "$15.00 Total Class Fees for Show"},
                                      {ShowResultsForm->CostsBtn, "$16.00 Total Costs for this Show"}}) {
    Answer<TSummaryForm>([](TSummaryForm& form) {
      TDataSet& rows = *form.Grid->DataSource()->DataSet();
      // Printing starts from the second row, so a print that left the grid on another one would
      // show.
      rows.Next();
      Click(*form.PrintBtn);
      EXPECT_EQ(rows.RecNo(), 2);
      EXPECT_FALSE(rows.ControlsDisabled());
      form.Close();
    });
    AnswerPrintRun(1);
    Click(*button);
    EXPECT_EQ(LastPage().back(), total);
  }
}

}  // namespace
