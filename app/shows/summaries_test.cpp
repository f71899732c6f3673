/*
 * Stores visits through DataModule1, opens the summaries by their static functions and checks what
 * the windows show. SetUp adds one show, two classes and a cost category and keeps their numbers,
 * with which Visit then writes results and costs. A summary returns only when it is closed, so
 * each test hands its checks to AnswerModal before it opens the window, and those checks must end
 * by closing it.
 */
#include "app/shows/summaries.h"

#include "app/app_testing.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/locale.h"

namespace {

using TValues = std::vector<std::pair<const char*, TVariant>>;

struct Summaries : TProgramTest {
  void SetUp() override {
    Start();
    Insert(*DataModule1->UserTable, {{"User", "Anna"}});
    // A range could hide the new show once it is posted, and Insert reads the number from the
    // current record.
    DataModule1->ShowTable->CancelRange();
    show = Insert(*DataModule1->ShowTable, {{"Show", "Spring Fair"}});
    barrels = Insert(*DataModule1->ClassTable, {{"Class", "Barrels"}});
    trail = Insert(*DataModule1->ClassTable, {{"Class", "Trail"}});
    fuel = Insert(*DataModule1->CostCategoriesTable, {{"Category", "Fuel"}});
  }

  // Returns the second field of the posted record, which is its number in the lists that SetUp
  // fills. Visit ignores the result for its rows.
  static int Insert(TDataSet& table, const TValues& values) {
    table.Insert();
    for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
    table.Post();
    return static_cast<int>(table.Fields()[1]->AsInteger());
  }
  // The year is fixed at 2004, so all visits of a test add up in the same summary. The rows have
  // to be inserted between NewVisit and SaveVisit, which stores them together.
  void Visit(int month, int day, const std::vector<TValues>& results, const std::vector<TValues>& costs = {}) {
    DataModule1->NewVisit(EncodeDate(2004, month, day), show);
    for (const auto& row : results) Insert(*DataModule1->VisitResultsTable, row);
    for (const auto& row : costs) Insert(*DataModule1->VisitCostsTable, row);
    DataModule1->SaveVisit();
  }

  // What a summary shows: "Spring Fair; Barrels 6, Trail 4.5; Total Show Points 10.5".
  static std::string Read(void (*open)()) {
    std::string text;
    // The handler may hold text by reference, since open() below returns only after the window is
    // closed.
    AnswerModal([&](TCustomForm& form) {
      auto& summary = dynamic_cast<TSummaryForm&>(form);
      Settle();
      text = summary.ShowTitleLabel->Caption() + ";";
      EXPECT_FALSE(summary.ShowTitleLabel->ShowAccelChar()) << "a show may be called R&B";
      EXPECT_EQ(summary.NoDataLabel->Visible(), !summary.Grid->Visible());
      EXPECT_EQ(summary.PrintBtn->Enabled(), summary.Grid->Visible());
      if (summary.Grid->Visible()) {
        TDataSet& rows = *summary.Grid->DataSource()->DataSet();
        // There is no call of First, so this also expects the window to open on its first row.
        // Amounts are read as plain values, such as 1000, whereas the footer is the window's own
        // text, such as $1,234.5.
        for (; !rows.Eof(); rows.Next())
          text += " " + summary.Grid->Fields(1)->DisplayText() + " " + summary.Grid->Fields(2)->AsString() + ",";
        text += " " + summary.Grid->GetColumn(1).FooterValue() + " " + summary.Grid->GetColumn(2).FooterValue();
        EXPECT_EQ(summary.Grid->RowsThatFit(), 13);
        if (summary.Grid->ShowVertScrollBar()) text += " (scrolls)";
      } else {
        text += " " + summary.NoDataLabel->Caption();
      }
      TypeKey(VK_ESCAPE);
    });
    open();
    return text;
  }

  int show = 0, barrels = 0, trail = 0, fuel = 0;
};

TEST_F(Summaries, AddUpTheYear) {
  Visit(4, 12,
        {{{"ClassNum", barrels}, {"ClassPoints", 6}, {"PrizeMoney", 1000}, {"ClassFee", 12.5}},
         {{"ClassNum", trail}, {"ClassPoints", 4.7}}},
        {{{"CostNum", fuel}, {"Cost", 50}}, {{"CostNum", fuel}, {"Cost", 50}}});
  // Has no points, so this visit adds a row to the money and the fees but none to the points,
  // which stay at 6 + 4.7 = 10.7.
  Visit(6, 14, {{{"ClassNum", barrels}, {"ClassFee", 10}, {"PrizeMoney", 234.5}}});
  EXPECT_EQ(Read(TCalcPointsForm::ShowPointsSummary), "Spring Fair; Barrels 6, Trail 4.7, Total Show Points 10.7");
  EXPECT_EQ(Read(TCalcMoneyForm::ShowMoneySummary),
            "Spring Fair; Barrels 1000, Barrels 234.5, Total Show Money $1,234.5");
  EXPECT_EQ(Read(TCalcClassFeesForm::ShowClassFeesSummary),
            "Spring Fair; Barrels 12.5, Barrels 10, Total Show Class Fees $22.5");
  // The fees of both visits make one row, 12.5 + 10 = 22.5. Costs keep a row each even when
  // category and amount are the same: 22.5 + 50 + 50 = 122.5.
  EXPECT_EQ(Read(TCalcShowCostsForm::ShowShowCostsSummary),
            "Spring Fair; Class Fees 22.5, Fuel 50, Fuel 50, Total Show Costs $122.5");
}

// In some countries its sign is one letter, in others it is three.
TEST_F(Summaries, HaveRoomForTheMoneyOfEveryCountry) {
  // No costs are entered, so the one row of the costs summary is the class fees, with the same
  // long amount.
  Visit(12, 31, {{{"ClassNum", barrels}, {"PrizeMoney", 12345.67}, {"ClassFee", 12345.67}}});
  for (const char* country : {"en_US", "de_DE", "de_CH"}) {
    // Set before the window opens, so that row and footer are both written in the manner of that
    // country.
    Locale() = LocaleOf(country);
    for (const auto open : {TCalcMoneyForm::ShowMoneySummary, TCalcClassFeesForm::ShowClassFeesSummary,
                            TCalcShowCostsForm::ShowShowCostsSummary}) {
      AnswerModal([](TCustomForm& form) {
        Settle();
        TwwDBGrid& grid = *dynamic_cast<TSummaryForm&>(form).Grid;
        // The footer can be wider than the row above it, so both are measured, with 4 to spare
        // beside the text.
        for (const std::string& text : {grid.Fields(2)->DisplayText(), grid.GetColumn(2).FooterValue()})
          EXPECT_LE(TextWidth(grid.Font(), text) + 4, grid.ColWidth(2)) << text;
        form.Close();
      });
      open();
    }
  }
}

TEST_F(Summaries, ShowALongNameInFullUnderTheMouse) {
  const std::string name = "WORKING HUNTER OVER FENCES 3FT";
  const int hunter = Insert(*DataModule1->ClassTable, {{"Class", name}});
  Visit(4, 12, {{{"ClassNum", hunter}, {"ClassPoints", 3}, {"PrizeMoney", 20}, {"ClassFee", 10}}});
  // The costs summary is left out because its rows name categories and the sum of the fees, not
  // classes.
  for (const auto open : {TCalcPointsForm::ShowPointsSummary, TCalcMoneyForm::ShowMoneySummary,
                          TCalcClassFeesForm::ShowClassFeesSummary}) {
    AnswerModal([&](TCustomForm& form) {
      Settle();
      TwwDBGrid& grid = *dynamic_cast<TSummaryForm&>(form).Grid;
      // Points just inside the first row's name cell, 5 from its corner in both directions.
      MoveMouse(grid.ClientToScreen(grid.CellRect(1, 0).TopLeft()) + TPoint{5, 5});
      EXPECT_EQ(ShownHint(), name) << form.ClassName();
      form.Close();
    });
    open();
  }
}

TEST_F(Summaries, SayThatThereIsNothing) {
  // A class without points, prize money or fee gives no row in any summary, so all four show their
  // notice.
  Visit(4, 12, {{{"ClassNum", barrels}}});
  EXPECT_EQ(Read(TCalcPointsForm::ShowPointsSummary), "Spring Fair; No Points\r\nHave been earned yet\r\n");
  EXPECT_EQ(Read(TCalcMoneyForm::ShowMoneySummary), "Spring Fair; No Prize Money\r\nHas been earned yet\r\n");
  EXPECT_EQ(Read(TCalcClassFeesForm::ShowClassFeesSummary), "Spring Fair; No Class Fees\r\nHave been entered yet\r\n");
  EXPECT_EQ(Read(TCalcShowCostsForm::ShowShowCostsSummary), "Spring Fair; No Show Costs\r\nHave been entered yet\r\n");
}

TEST_F(Summaries, ScrollBeyondThirteenRows) {
  const auto visit = [&](int day, std::size_t classes) {
    // Repeats one class, which works because each result has a row of its own.
    Visit(4, day, std::vector<TValues>(classes, {{"ClassNum", barrels}, {"ClassPoints", 1}}));
    return Read(TCalcPointsForm::ShowPointsSummary);
  };
  EXPECT_EQ(visit(1, 13).find("(scrolls)"), std::string::npos);
  // The second visit brings only one class, but the rows of the year count together: 13 + 1 = 14,
  // one more than fits.
  EXPECT_NE(visit(2, 1).find("(scrolls)"), std::string::npos);
}

}  // namespace
