/*
 * Works the dialog for a class result with keys and clicks, then reads back the row that it has
 * filled in. Edit makes a visit with a new result, hands the open dialog to the test's function
 * and returns whether it ended with Ok. A second Edit in the same test goes on with the same row.
 * Messages are announced with ExpectMessage before the key or click that brings them up. Result
 * then gives the stored fields as one string.
 */
#include "app/shows/class_result.h"

#include "app/lists/list_editors.h"
#include "app/shows/shows_testing.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"

namespace {

struct ClassResult : TShowsTest {
  // Opens the dialog for a new result of a new visit, and says how it was answered.
  static bool Edit(bool one_judge, std::function<void(TEditClassInShowForm&)> work) {
    // While a visit is being edited, one_judge has no effect; a test that wants to change it sets
    // OneJudgePerClass itself.
    if (!DataModule1->EditingVisit()) {
      DataModule1->NewVisit(Day(5, 1), 1);
      DataModule1->VisitTable->FieldByName("OneJudgePerClass").SetAsBoolean(one_judge);
      DataModule1->VisitResultsTable->Insert();
    }
    Answer(std::move(work));
    return TEditClassInShowForm::EditClassResult();
  }
  static std::string Result(const std::string& fields) {
    std::string values;
    // A blank follows each value, so an empty field still shows: 1, 2 and nothing give "1 2  ".
    for (const TField* field : DataModule1->VisitResultsTable->GetFieldList(fields)) values += field->AsString() + " ";
    return values;
  }
  // Edit makes a new visit only when none is being edited, so the one from this test has to end
  // here.
  void TearDown() override { DataModule1->CancelVisit(); }
};

// Each refusal leaves the dialog open with the focus on the field to correct, so the test can go
// on typing there.
TEST_F(ClassResult, SaysWhatIsMissing) {
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    Type(*form.ClassPointEdit, "4.5");
    form.ClassFeeEdit->SetFocus();
    TypeText("12.5");
    ExpectMessage(txPickClass);
    // Enter in the fee field does the same as a click on Ok.
    TypeKey(VK_RETURN);
    EXPECT_TRUE(form.ClassEdit->Focused());
    Type(*form.ClassEdit, "Tr");
    ExpectMessage(txPickHorse);
    Click(*form.OkBtn);
    EXPECT_TRUE(form.DudidEdit->Focused());
    Type(*form.DudidEdit, "F");
    Type(*form.PlaceEdit, "3");
    form.NumRidersEdit->SetFocus();
    TypeText("2");
    ExpectMessage(txPlaceAboveRiders);
    Click(*form.OkBtn);
    EXPECT_TRUE(form.PlaceEdit->Focused());
    TypeText("1");
    form.NumRidersEdit->SetFocus();
    // With the number of riders deleted it counts as 0, which is below place 1.
    TypeKey(VK_DELETE);
    ExpectMessage(txPlaceAboveRiders);
    Click(*form.OkBtn);
    Type(*form.NumRidersEdit, "2");
    form.PlaceEdit->SetFocus();
    TypeText("2");
    TypeKey(VK_RETURN);
  }));
  EXPECT_EQ(Result("ClassName;DudidName;Place;NumRiders;ClassPoints;ClassFee"), "Trail Fox 2 2 4.5 12.5 ");
}

TEST_F(ClassResult, OneJudgeFollowsTheClass) {
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    EXPECT_FALSE(form.JudgeSpinEdit->Visible() || form.JudgePlaceEdit->Enabled() || form.JudgePointsEdit->Enabled());
    Type(*form.ClassEdit, "B");
    Type(*form.DudidEdit, "S");
    Type(*form.NumRidersEdit, "9");
    Type(*form.PlaceEdit, "2");
    // Alt+J goes to the judge's name here, since the spin edit is hidden.
    TypeKey('J', {ssAlt});
    EXPECT_TRUE(form.JudgeEdit->Focused());
    TypeText("G");
    form.ClassPointEdit->SetFocus();
    TypeText("4.5");
    // The grey fields follow the typing before Ok has stored anything.
    EXPECT_EQ(form.JudgePlaceEdit->Text() + " " + form.JudgePointsEdit->Text(), "2 4.5");
    Click(*form.OkBtn);
  }));
  // The first 2 is the judge picked with "G", the second is the place.
  EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgePoints1;ClassPoints"), "2 2 4.5 4.5 ");

  // Without points for the class there are none from the judge.
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    form.ClassPointEdit->SetFocus();
    form.ClassPointEdit->SelectAll();
    TypeKey(VK_DELETE);
    Click(*form.OkBtn);
  }));
  // After "2 " come two more blanks, one for each of the empty points fields.
  EXPECT_EQ(Result("JudgePlace1;JudgePoints1;ClassPoints"), "2   ");
}

TEST_F(ClassResult, SixJudges) {
  EXPECT_TRUE(Edit(false, [&](TEditClassInShowForm& form) {
    Type(*form.ClassEdit, "B");
    Type(*form.DudidEdit, "S");
    Type(*form.JudgeEdit, "F");
    Type(*form.JudgePlaceEdit, "4");
    form.JudgePointsEdit->SetFocus();
    TypeText("7");
    // A click at height 6 counts up and one at height 20 counts down, so two of these lead from
    // judge 1 to 3.
    for (int i = 0; i < 2; ++i) Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 6);
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "3");
    EXPECT_EQ(form.JudgeEdit->Text() + form.JudgePlaceEdit->Text() + form.JudgePointsEdit->Text(), "");
    Type(*form.JudgeEdit, "H");
    Type(*form.JudgePlaceEdit, "1");
    // Five steps down from 3 end at 1 and, further on, nine up from 1 end at 6: the number stops
    // at either end and does not go round.
    for (int i = 0; i < 5; ++i) Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 20);
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "1");
    EXPECT_EQ(form.JudgeEdit->Text() + " " + form.JudgePlaceEdit->Text() + " " + form.JudgePointsEdit->Text(),
              "Fay 4 7");
    for (int i = 0; i < 9; ++i) Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 6);
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "6");
    form.ClassEdit->SetFocus();
    TypeKey('J', {ssAlt});  // the judges by keyboard
    // With several judges Alt+J goes to the spin edit, where Down leads from 6 to 5.
    TypeKey(VK_DOWN);
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "5");
    TypeKey(VK_TAB);
    EXPECT_TRUE(form.JudgeEdit->Focused());
    Click(*form.OkBtn);
  }));
  // Judge 2 was only passed and judge 6 only looked at, so both stay empty; judge 3 has a name and
  // a place but no points.
  EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgePoints1;JudgeNum2;JudgeNum3;JudgePlace3;JudgePoints3;JudgeNum6"),
            "1 4 7  3 1   ");

  // With one judge a class, the first one's place and points are those of the class at once.
  DataModule1->VisitTable->FieldByName("OneJudgePerClass").SetAsBoolean(true);
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) { Click(*form.OkBtn); }));
  // The 4 and 7 of judge 1 have given way to place 1 and the empty points of the class. Judge 3
  // keeps the place 1 typed before.
  EXPECT_EQ(Result("Place;ClassPoints;JudgePlace1;JudgePoints1;JudgePlace3"), "1  1  1 ");
}

// Whoever copies a paper book looks for a name where the alphabet has it, in whatever order they were entered.
TEST_F(ClassResult, ListsStandInTheOrderOfTheirNames) {
  for (const char* name : {"Rosa", "Brandy", "Stargazer", "Apollo", "Stan"})
    Insert(*DataModule1->HorsesTable, {{"Dudid", name}, {"UsedNum", 0}});
  // Collects the names from the present one on, until the key no longer changes the text, which is
  // the end of the list.
  const auto list = [](TwwDBLookupCombo& combo, int key) {
    std::string names;
    for (std::string last; last != combo.Text(); TypeKey(key)) names += (last = combo.Text()) + " ";
    return names;
  };
  EXPECT_TRUE(Edit(true, [&](TEditClassInShowForm& form) {
    Type(*form.ClassEdit, "Tr");
    form.DudidEdit->SetFocus();
    TypeKey(VK_F4);
    TypeKey(VK_DOWN);
    EXPECT_EQ(list(*form.DudidEdit, VK_DOWN), "Apollo Brandy Fox Rosa Stan Star Stargazer ");
    TypeKey(VK_ESCAPE);
    TypeText("st");
    TypeKey(VK_DOWN);
    EXPECT_EQ(form.DudidEdit->Text(), "Star") << "the first one that begins so is Stan";
    TypeKey(VK_RETURN);
    TypeKey(VK_F4);
    EXPECT_EQ(list(*form.DudidEdit, VK_UP), "Star Stan Rosa Fox Brandy Apollo ") << "from the one that is chosen";
    TypeKey(VK_ESCAPE);
    Click(*form.OkBtn);
  }));
  EXPECT_EQ(Result("DudidName"), "Star ");
  // Showing the names in order must not leave the table itself on another index.
  EXPECT_EQ(DataModule1->HorsesTable->IndexName(), "DudidNum");
}

TEST_F(ClassResult, NewNamesCanBeChosen) {
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    Answer<TClassForm>([](TClassForm& list) {
      Click(*list.NewBtn);
      TypeText("Keyhole");
      Click(*list.OkBtn);
      // Moves the list away from the new class and renames another one, yet ClassEdit is to get
      // Keyhole, the name that was added.
      DataModule1->ClassTable->Locate("Class", {"Poles"});
      Click(*list.EditBtn);
      TypeText("Pole Bending");
      Click(*list.OkBtn);
      Click(*list.ExitBtn);
    });
    Click(*form.NewClassBtn);
    EXPECT_TRUE(form.ClassEdit->Focused());
    EXPECT_EQ(form.ClassEdit->Text(), "Keyhole");
    TypeText("\tStar\t");
    // Leaving the list of horses without a new one must not undo the choice of Star.
    Answer<TDudidForm>([](TDudidForm& list) { Click(*list.ExitBtn); });
    Click(*form.NewDudidBtn);
    Click(*form.OkBtn);
  }));
  EXPECT_EQ(Result("ClassName;DudidName"), "Keyhole Star ") << "nothing was added to the horses";
}

TEST_F(ClassResult, OffersToAddNamesThatAreNotListed) {
  const auto question = [](const char* name) { return Format(LoadStr(txAddName), name); };
  EXPECT_TRUE(Edit(true, [&](TEditClassInShowForm& form) {
    Type(*form.ClassEdit, "Kehole");
    Type(*form.DudidEdit, "Ruby");
    Type(*form.JudgeEdit, "Ida ");
    Type(*form.ClassFeeEdit, "12.5");
    // The no stops OkBtnClick at the class, so there is no question about Ruby or Ida yet.
    ExpectMessage(question("Kehole"), mbNo);
    form.OkBtnClick(&form);
    EXPECT_TRUE(form.ClassEdit->Focused());
    Type(*form.ClassEdit, "Working Hunter Over Fences 3 ft and more");
    // This is cut to 30 characters.
    EXPECT_EQ(form.ClassEdit->NotListed(), "Working Hunter Over Fences 3 f") << "as long as the list can hold";
    Type(*form.ClassEdit, "Keyhole");
    ExpectMessage(question("Keyhole"), mbYes);
    ExpectMessage(question("Ruby"), mbYes);
    // The question has the name without the blank typed after it.
    ExpectMessage(question("Ida"), mbYes);
    form.OkBtnClick(&form);
  }));
  // "F", "G" and "H" pick judges 1, 2 and 3 in the other tests, so Ida, added here, is number 4.
  EXPECT_EQ(Result("ClassName;DudidName;JudgeNum1;ClassFee"), "Keyhole Ruby 4 12.5 ");
  EXPECT_EQ(Uses(*DataModule1->HorsesTable), "Fox 0, Ruby 0, Star 0");
}

TEST_F(ClassResult, TakesAListedNameWithBlanksAroundIt) {
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    Type(*form.ClassEdit, "Barrels ");
    Type(*form.DudidEdit, " star");
    TypeKey(VK_RETURN);
  }));
  EXPECT_EQ(Result("ClassName;DudidName"), "Barrels Star ");
}

TEST_F(ClassResult, WhatDoesNotFitHoldsTheNextJudgeBack) {
  EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
    // This takes the focus to the spin edit, so a refusal has to bring it back to the field that
    // does not fit.
    const auto next_judge = [&] { TypeKey('J', {ssAlt}), TypeKey(VK_UP); };
    Type(*form.ClassEdit, "B");
    Type(*form.DudidEdit, "S");
    Type(*form.JudgeEdit, "Fxy");
    next_judge();
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "1");
    EXPECT_TRUE(form.JudgeEdit->Focused());
    Type(*form.JudgeEdit, "F");
    Type(*form.JudgePlaceEdit, "12");
    next_judge();
    // The name fits by now and has become Fay, but place 12 is over the limit of 8 and keeps judge
    // 1 in view.
    EXPECT_EQ(form.JudgeNumLabel->Caption() + form.JudgeEdit->Text(), "1Fay");
    EXPECT_TRUE(form.JudgePlaceEdit->Focused());
    EXPECT_EQ(ShownHint(), "The largest number here is 8.");
    TypeText("2");
    next_judge();
    EXPECT_EQ(form.JudgeNumLabel->Caption() + form.JudgeEdit->Text(), "2");
    TypeKey(VK_RETURN);
  }));
  // Judge 2 was shown with nothing typed, so JudgeNum2 stays empty.
  EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgeNum2"), "1 2  ");
}

TEST_F(ClassResult, TabLeadsPastTheNewButtons) {
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    TypeText("B\t");
    EXPECT_TRUE(form.DudidEdit->Focused());
    TypeText("S\t");
    EXPECT_TRUE(form.PlaceEdit->Focused());
    form.JudgeEdit->SetFocus();
    TypeText("F\t\r");
  }));
  EXPECT_EQ(Result("ClassName;DudidName;JudgeNum1"), "Barrels Star 1 ");
}

}  // namespace
