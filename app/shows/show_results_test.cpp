#include "app/shows/show_results.h"

#include "app/lists/list_editors.h"
#include "app/shows/shows_testing.h"
#include "app/shows/summaries.h"
#include "controls/edit/lookup_combo.h"
#include "controls/grid/data_grid.h"
#include "db/storage/data_file.h"
#include "platform/core/clock.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/resources.h"
#include "platform/widgets/panels.h"

namespace {

struct ShowResults : TShowsTest {
  // The buttons that can be used now.
  static std::string Buttons() {
    Settle();
    std::string names;
    const TShowResultsForm& form = *ShowResultsForm.Get();
    for (TmeFocusImage* button : {form.PrevBtn, form.NextBtn, form.NewBtn, form.EditBtn, form.DelBtn, form.PrintBtn,
                                  form.PointBtn, form.FeesBtn, form.MoneyBtn, form.CostsBtn, form.ExitBtn})
      if (button->Enabled()) names += button->Name() + " ";
    return names;
  }
  static std::string Shown() { return ShowResultsForm->ShowTitleLabel->Caption() + " " + DateShown(); }
  static std::string DateShown() { return ShowResultsForm->DateSelector->Text(); }
};

TEST_F(ShowResults, StayInReachWhenTheMainWindowShrinks) {
  MainForm->SetWindowState(wsNormal);
  MainForm->SetBounds(0, 0, 1800, 1000);
  OpenShows();
  MainForm->SetBounds(0, 0, 760, 520);
  EXPECT_LE(ShowResultsForm->BoundsRect().Right, MainForm->ClientWidth());
  EXPECT_LE(ShowResultsForm->BoundsRect().Bottom, MainForm->ClientHeight());
}

// The fourth class of Anna's first visit is rubbish, and her second visit's first two are; so is the first class of
// Bob.
TEST_F(ShowResults, OpenAndCloseWhereClassesAreDamaged) {
  for (const int day : {1, 2}) Write(Day(2, day), 1, std::vector(5, TValues{{"ClassNum", 1}}));
  Choose("Users", "Bob");
  Write(Day(2, 1), 1, std::vector(5, TValues{{"ClassNum", 1}}));
  Finish();
  const std::string file = folder + "Data/Results.DAT";
  std::string bytes = ReadFile(file);
  TDataHeader header;
  header.ReadFrom(reinterpret_cast<const std::uint8_t*>(bytes.data()));
  const std::size_t row = header.RecordSize, first = bytes.size() - 15 * row;
  for (const int damaged : {3, 5, 6, 10}) bytes.replace(first + damaged * row, row, row, 'x');
  WriteFile(file, bytes);
  Start();
  Choose("Users", "Anna");
  for (int i = 0; i < 2; ++i) {
    OpenShows();
    EXPECT_EQ(Shown(), "Autumn Cup 2/1/2004");
    EXPECT_EQ(ShowResultsForm->ResultsGrid->DataLink()->RecordCount(), 3);
    EXPECT_EQ(ShowResultsForm->ResultsGrid->Row(), 0) << "beside its story";
    EXPECT_TRUE(ShowResultsForm->ContainsFocus());
    Click(*ShowResultsForm->NextBtn);
    EXPECT_TRUE(ShowResultsForm->NoDataLabel->Visible());
    EXPECT_THAT(TakeErrors(), testing::Each(testing::HasSubstr("Repair Data")));
    Click(*ShowResultsForm->ExitBtn);
    Settle();
    EXPECT_THAT(TakeErrors(), testing::IsEmpty()) << "once is enough";
  }
  Choose("Users", "Bob");
  OpenShows();
  EXPECT_TRUE(ShowResultsForm->ContainsFocus());
  EXPECT_THAT(TakeErrors(), testing::Each(testing::HasSubstr("Repair Data")));
}

TEST_F(ShowResults, EmptyBook) {
  OpenShows();
  const TShowResultsForm& form = *ShowResultsForm.Get();
  EXPECT_EQ(Buttons(), "NewBtn FeesBtn CostsBtn ExitBtn ");
  EXPECT_TRUE(form.NoDataLabel->Visible());
  EXPECT_FALSE(form.ResultsGrid->Visible() || form.GridLabel->Visible() || form.RibbonImage->Visible());
  EXPECT_EQ(form.ResultsLabel->Caption(), "");
  EXPECT_EQ(Shown(), " ");
  EXPECT_EQ(form.ShowResultsLabel->Caption(), "Anna's ");
  for (TmeFocusImage* button : {form.FeesBtn, form.CostsBtn}) {
    Answer<TSummaryForm>([](TSummaryForm& summary) {
      EXPECT_TRUE(summary.NoDataLabel->Visible());
      TypeKey(VK_ESCAPE);
    });
    Click(*button);
  }
}

TEST_F(ShowResults, TellsTheStoryOfAClass) {
  const TVariant none;
  const struct {
    TValues Row;
    bool OneJudge;
    bool Ribbon;
    const char* Story;
  } cases[] = {
      {{{"Place", 1},
        {"NumRiders", 12},
        {"ClassPoints", 6},
        {"DudidNum", 2},
        {"JudgeNum1", 1},
        {"JudgeNum2", 2},
        {"PrizeMoney", 25},
        {"ClassFee", 10}},
       true,
       true,
       "I came in 1st Place\r\rI got 6 Points\r\rI was Riding Star\r\rThere were 12 Riders in the Class\r\r"
       "The Judge for this Class was\rFay\r\rI won $25 in Prize Money\r\rThe Class Fee was $10"},
      {{{"Place", 0}, {"NumRiders", 1}, {"ClassPoints", 1}, {"PrizeMoney", 1234.5}, {"ClassFee", 0.5}},
       true,
       false,
       "I did not Place\r\rI got 1 Point\r\rThere were 1 Riders in the Class\r\rI won $1,234.5 in Prize Money\r\r"
       "The Class Fee was $.5"},
      {{{"Place", 2}, {"NumRiders", 0}, {"JudgeNum1", 3}, {"JudgeNum3", 2}},
       false,
       true,
       "I came in 2nd Place\r\rJudges Hal, Gus"},
      {{{"Place", 3}, {"NumRiders", 0}, {"JudgeNum6", 2}},
       false,
       true,
       "I came in 3rd Place\r\rThe Judge for this Class was\rGus"},
      {{{"Place", 4}, {"NumRiders", 0}, {"ClassPoints", 0.5}}, false, true, "I came in 4th Place\r\rI got 0.5 Points"},
      {{{"Place", none}, {"NumRiders", none}}, true, false, ""},
  };
  int day = 0;
  for (const auto& one : cases) Write(Day(5, ++day), 1, {one.Row}, {}, one.OneJudge);
  OpenShows();
  DataModule1->UserShowTable->First();
  for (const auto& one : cases) {
    EXPECT_EQ(ShowResultsForm->ResultsLabel->Caption(), one.Story);
    EXPECT_EQ(ShowResultsForm->RibbonImage->Visible(), one.Ribbon) << one.Story;
    Click(*ShowResultsForm->NextBtn);
  }
}

TEST_F(ShowResults, GoesFromVisitToVisit) {
  Write(Day(6, 14), 2, {{{"ClassNum", 1}}});
  Write(Day(9, 3), 1, {{{"ClassNum", 2}}, {{"ClassNum", 3}}});
  Write(Day(5, 1), 1, {{{"ClassNum", 3}}});
  OpenShows();
  const TShowResultsForm& form = *ShowResultsForm.Get();
  const std::string others = "NewBtn EditBtn DelBtn PrintBtn PointBtn FeesBtn MoneyBtn CostsBtn ExitBtn ";
  EXPECT_EQ(Shown(), "Autumn Cup 5/1/2004") << "the earliest one";
  EXPECT_EQ(Buttons(), "NextBtn " + others);
  Click(*form.NextBtn);
  EXPECT_EQ(Shown(), "Spring Fair 6/14/2004");
  EXPECT_EQ(Buttons(), "PrevBtn NextBtn " + others);
  Click(*form.NextBtn);
  EXPECT_EQ(Shown(), "Autumn Cup 9/3/2004");
  EXPECT_EQ(Buttons(), "PrevBtn " + others);
  EXPECT_TRUE(form.ContainsFocus()) << "though its button is grey now";
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName"), "Poles, Trail");
  Click(*form.PrevBtn);
  EXPECT_EQ(DateShown(), "6/14/2004");

  // From the list of dates, with keys and with the mouse.
  form.DateSelector->SetFocus();
  TypeKey(VK_DOWN, {ssAlt});
  TypeKey(VK_UP);
  TypeKey(VK_RETURN);
  EXPECT_EQ(Shown(), "Autumn Cup 5/1/2004");
  TypeKey(VK_DOWN, {ssAlt});
  TypeText("9\r");
  EXPECT_EQ(DateShown(), "5/1/2004") << "the day of the visit, whatever is typed";
  Click(*form.DateSelector, form.DateSelector->Width() - 10, 10);
  const TPoint third = form.DateSelector->ClientToScreen({20, form.DateSelector->Height() + 2 * 18 + 9});
  MoveMouse(third);
  ClickMouse();
  Settle();
  EXPECT_EQ(Shown(), "Autumn Cup 9/3/2004");
  EXPECT_EQ(Buttons(), "PrevBtn " + others);
}

TEST_F(ShowResults, ScrollsFromTheTwelfthClass) {
  std::vector<TValues> classes(11, {{"ClassNum", 1}});
  Write(Day(5, 1), 1, classes);
  classes.push_back(classes[0]);
  Write(Day(5, 2), 1, classes);
  DataModule1->UserShowTable->First();  // as when the rider opens her book: the window changes no row then
  OpenShows();
  EXPECT_FALSE(ShowResultsForm->ResultsGrid->ShowVertScrollBar());
  Click(*ShowResultsForm->NextBtn);
  EXPECT_TRUE(ShowResultsForm->ResultsGrid->ShowVertScrollBar());

  Write(Day(4, 30), 1, {});
  OpenShows();
  Click(*ShowResultsForm->NextBtn);
  EXPECT_FALSE(ShowResultsForm->ResultsGrid->ShowVertScrollBar()) << "behind a visit without classes";

  // Or before, where fewer fit.
  MainForm->SetWindowState(wsNormal);
  MainForm->SetBounds(0, 0, 800, 440);
  EXPECT_TRUE(ShowResultsForm->ResultsGrid->ShowVertScrollBar());
}

TEST_F(ShowResults, DeletesAVisitWithAllThatBelongsToIt) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  const std::string uses = AllUses();
  Write(Day(6, 1), 2,
        {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", 1}, {"JudgeNum6", 3}},
         {{"ClassNum", 2}, {"DudidNum", 2}, {"JudgeNum1", 1}}},
        {{{"CostNum", 2}, {"Cost", 50}}, {{"CostNum", 2}, {"Cost", 50}}}, false);
  OpenShows();
  DataModule1->UserShowTable->Last();
  ExpectMessage(txDeleteShow, mbNo);
  Click(*ShowResultsForm->DelBtn);
  EXPECT_EQ(Shown(), "Spring Fair 6/1/2004");

  // When it fails, all is as before.
  DataModule1->UserShowTable->BeforeDelete = [](TDataSet*) { DatabaseError("The disk is full"); };
  ExpectMessage(txDeleteShow, mbYes);
  ExpectMessage("Delete Failed\nThe disk is full");
  Click(*ShowResultsForm->DelBtn);
  DataModule1->UserShowTable->BeforeDelete = {};
  EXPECT_EQ(Shown(), "Spring Fair 6/1/2004");
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName"), "Barrels, Poles");

  ExpectMessage(txDeleteShow, mbYes);
  Click(*ShowResultsForm->DelBtn);
  EXPECT_EQ(Shown(), "Autumn Cup 5/1/2004");
  EXPECT_EQ(Buttons(), "NewBtn EditBtn DelBtn PrintBtn PointBtn FeesBtn MoneyBtn CostsBtn ExitBtn ");
  EXPECT_EQ(AllUses(), uses);
  DataModule1->UserCostsTable->CancelRange();
  EXPECT_EQ(DataModule1->UserCostsTable->RecordCount(), 0);

  ExpectMessage(txDeleteShow, mbYes);
  Click(*ShowResultsForm->DelBtn);
  EXPECT_TRUE(ShowResultsForm->NoDataLabel->Visible());
  EXPECT_EQ(Buttons(), "NewBtn FeesBtn CostsBtn ExitBtn ");
  EXPECT_EQ(Shown(), " ");
}

TEST_F(ShowResults, FollowsNamesThatChange) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 2}}});
  OpenShows();
  const auto rename = [](auto& form, const char* name) {
    Click(*form.EditBtn);
    form.NameEdit->SelectAll();
    TypeText(name);
    Click(*form.OkBtn);
    Click(*form.ExitBtn);
  };
  Answer<TDudidForm>([&](TDudidForm& form) {
    TypeKey(VK_END, {ssCtrl});
    rename(form, "Comet");
  });
  Choose("Utility", "Horses");
  Answer<TClassForm>([&](TClassForm& form) { rename(form, "Keyhole"); });
  Choose("Utility", "Classes");
  Answer<TShowForm>([&](TShowForm& form) { rename(form, "Harvest Cup"); });
  Choose("Utility", "Shows");
  EXPECT_THAT(ShowResultsForm->ResultsLabel->Caption(), testing::HasSubstr("I was Riding Comet"));
  EXPECT_EQ(ShowResultsForm->ResultsGrid->Fields(0)->AsString(), "Keyhole");
  EXPECT_EQ(ShowResultsForm->ShowTitleLabel->Caption(), "Harvest Cup");

  Click(*ShowResultsForm->ExitBtn);
  Settle();
  Answer<TClassForm>([&](TClassForm& form) { rename(form, "Barrels"); });
  Choose("Utility", "Classes");
  OpenShows();
  EXPECT_EQ(ShowResultsForm->ResultsGrid->Fields(0)->AsString(), "Barrels") << "while the window was closed";
}

// The window's letters come before those of the tool bar around it.
TEST_F(ShowResults, CommandsWithTheKeyboard) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}}, {{"ClassNum", 2}}});
  OpenShows();
  const auto close = [](TCustomForm&) { TypeKey(VK_ESCAPE); };
  Answer<TCalcPointsForm>(close);
  TypeKey('O', {ssAlt});
  Answer<TCalcMoneyForm>(close);
  TypeKey('M', {ssAlt});
  Answer<TCalcClassFeesForm>(close);
  TypeKey('L', {ssAlt});
  Answer<TCalcShowCostsForm>(close);
  TypeKey('S', {ssAlt});
  AnswerModal([](TCustomForm& form) {
    EXPECT_EQ(std::string(form.ClassName()), "TGetPrintDateForm");
    PressCloseBox(form);
  });
  TypeKey('P', {ssAlt});
  ShowResultsForm->ResultsGrid->SetFocus();
  TypeKey(VK_DOWN);
  EXPECT_EQ(DataModule1->ResultsTable->FieldByName("ClassName").AsString(), "Poles");
  TypeKey('E', {ssAlt});
  Settle();
  EXPECT_FALSE(ShowResultsForm);
  EXPECT_TRUE(MainForm->Showing());
}

}  // namespace
