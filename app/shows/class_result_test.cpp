#include "app/shows/class_result.h"

#include "app/lists/list_editors.h"
#include "app/shows/shows_testing.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/ui/refusal.h"

namespace {

struct ClassResult : TShowsTest {
  // Opens the dialog for a new result of a new visit, and says how it was answered.
  static bool Edit(bool one_judge, std::function<void(TEditClassInShowForm&)> work) {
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
    for (const TField* field : DataModule1->VisitResultsTable->GetFieldList(fields)) values += field->AsString() + " ";
    return values;
  }
  void TearDown() override { DataModule1->CancelVisit(); }
};

TEST_F(ClassResult, SaysWhatIsMissing) {
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    ExpectMessage(txPickClass);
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
    TypeText("2");
    TypeKey(VK_RETURN);
  }));
  EXPECT_EQ(Result("ClassName;DudidName;Place;NumRiders"), "Trail Fox 2 2 ");
}

TEST_F(ClassResult, FitsASmallScreenWithLargeLetters) {
  Edit(false, [](TEditClassInShowForm& form) {
    form.SetHeight(360);  // 600 pixels at 150 %, without the title and what the desktop keeps
    EXPECT_LE(form.JudgePlaceEdit->BoundsRect().Bottom, form.OkBtn->Top());
    EXPECT_LE(form.OkBtn->BoundsRect().Bottom, form.ClientHeight());
    TypeKey(VK_ESCAPE);
  });
}

TEST_F(ClassResult, OneJudgeFollowsTheClass) {
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    EXPECT_FALSE(form.JudgeSpinEdit->Visible() || form.JudgePlaceEdit->Enabled() || form.JudgePointsEdit->Enabled());
    Type(*form.ClassEdit, "B");
    Type(*form.DudidEdit, "S");
    Type(*form.NumRidersEdit, "9");
    Type(*form.PlaceEdit, "2");
    TypeKey('J', {ssAlt});
    EXPECT_TRUE(form.JudgeEdit->Focused());
    TypeText("G");
    TypeKey(VK_TAB);
    form.ClassPointEdit->SetFocus();
    TypeText("4.5");
    EXPECT_EQ(form.JudgePlaceEdit->Text() + " " + form.JudgePointsEdit->Text(), "2 4.5");
    Click(*form.OkBtn);
  }));
  EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgePoints1;ClassPoints"), "2 2 4.5 4.5 ");

  // Without points for the class there are none from the judge.
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    form.ClassPointEdit->SetFocus();
    form.ClassPointEdit->SelectAll();
    TypeKey(VK_DELETE);
    Click(*form.OkBtn);
  }));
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
    for (int i = 0; i < 2; ++i) {  // a slow hand
      MoveMouse(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 6);
      PressMouse();
      clock.Advance(600);
      ReleaseMouse();
    }
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "3");
    EXPECT_EQ(form.JudgeEdit->Text() + form.JudgePlaceEdit->Text() + form.JudgePointsEdit->Text(), "");
    Type(*form.JudgeEdit, "H");
    Type(*form.JudgePlaceEdit, "1");
    for (int i = 0; i < 5; ++i) Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 20);
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "1");
    EXPECT_EQ(form.JudgeEdit->Text() + " " + form.JudgePlaceEdit->Text() + " " + form.JudgePointsEdit->Text(),
              "Fay 4 7");
    for (int i = 0; i < 9; ++i) Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 6);
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "6");
    form.ClassEdit->SetFocus();
    TypeKey('J', {ssAlt});  // the judges by keyboard
    TypeKey(VK_DOWN);
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "5");
    TypeKey(VK_TAB);
    EXPECT_TRUE(form.JudgeEdit->Focused());
    Click(*form.OkBtn);
  }));
  EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgePoints1;JudgeNum2;JudgeNum3;JudgePlace3;JudgePoints3;JudgeNum6"),
            "1 4 7  3 1   ");

  // The box for one judge was only ticked to see what it does. Not every judge's name is known.
  DataModule1->VisitResultsTable->FieldByName("JudgeNum3").Clear();
  DataModule1->VisitTable->FieldByName("OneJudgePerClass").SetAsBoolean(true);
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    Type(*form.PlaceEdit, "1");
    Type(*form.ClassPointEdit, "9");
    Click(*form.OkBtn);
  }));
  EXPECT_EQ(Result("ClassPoints;JudgeNum1;JudgePlace1;JudgePoints1;JudgePlace3"), "9 1 4 7 1 ");
}

TEST_F(ClassResult, WhoGoesOnWithANameBehindAJudgeWritesTheNext) {
  EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
    form.ClassEdit->SetFocus();
    TypeText("Trail\tFox\t2\t9\t\t\t\tFay\t4\t7\tHal\t11\t3\t");
    ExpectMessage(txPlaceTooHigh);
    TypeText("G");
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "2");
    EXPECT_EQ(form.JudgeEdit->Text(), "Hal");
    EXPECT_TRUE(form.JudgePlaceEdit->Focused());  // it is not taken yet
    TypeText("1");
    TypeKey(VK_RETURN);
  }));
  EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgePoints1;JudgeNum2;JudgePlace2;JudgePoints2"), "1 4 7 3 1 3 ");
}

TEST_F(ClassResult, NewBehindAJudgeIsForTheNext) {
  for (const auto& [written, stored] :
       std::map<std::string, std::string>{{"4\t7\t", "1 4 7 "}, {"4", "1 4  "}, {"\t7", "1  7 "}}) {
    EXPECT_TRUE(Edit(false, [&](TEditClassInShowForm& form) {
      form.ClassEdit->SetFocus();
      TypeText("Trail\tFox\t2\t9\t\t\t\tFay\t" + written);
      Answer<TJudgeForm>([&](TJudgeForm&) { TypeText("Ida " + stored + "\r"); });
      Click(*form.NewJudgeBtn);
      TypeText("\t1\t3\r");
    }));
    EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgePoints1;JudgePlace2;JudgePoints2"), stored + "1 3 ");
    EXPECT_GT(DataModule1->VisitResultsTable->FieldByName("JudgeNum2").AsInteger(), 3);
    DataModule1->CancelVisit();
  }
}

// Change, for one who meant Add: the other one's points, and what follows from them, must not stay.
TEST_F(ClassResult, AnotherClassOverAnOldOneHasPointsOfItsOwn) {
  struct TCase {
    bool OneJudge;
    std::string Old, Another, Points;
  };
  for (const auto& [one_judge, old, another, points] :
       std::vector<TCase>{{true, "\t3", "\t2\t9\t\t\t3", "3 2 3   "},
                          {false, "\t\tFay\t2\t3", "\t2\t9\t\t\t\tFay\t1\t3", "3 1 3   "},
                          {false, "\t5\tFay\t2\t3", "\t2\t9\t\t\t\tFay\t1\t4", "4 1 4   "},
                          {false, "\t\tFay\t2\t2\tGus\t3\t1", "\t2\t9\t\t\t\tFay\t1\t3\tGus\t1\t3", "6 1 3 3  "}}) {
    SCOPED_TRACE(another);
    const auto type = [](const std::string& text, bool over_another) {
      return [=](TEditClassInShowForm& form) {
        form.ClassEdit->SetFocus();
        TypeText(text);
        if (over_another) ExpectMessage(Format(LoadStr(txKeepBoth), "Trail, Fox"), mbYes);
        Click(*form.OkBtn);
      };
    };
    EXPECT_TRUE(Edit(one_judge, type("Trail\tFox\t2\t9\t\t" + old, false)));
    DataModule1->VisitResultsTable->Post();
    DataModule1->VisitResultsTable->Edit();
    EXPECT_TRUE(Edit(one_judge, type("Poles\tStar" + another, true)));
    EXPECT_EQ(Result("ClassPoints;JudgePlace1;JudgePoints1;JudgePoints2;JudgePoints3"), points);
    DataModule1->CancelVisit();
  }
}

TEST_F(ClassResult, PointsOfTheClassFollowThoseOfItsJudges) {
  const auto enter = [](const std::string& of_class) {
    EXPECT_TRUE(Edit(false, [&](TEditClassInShowForm& form) {
      form.ClassEdit->SetFocus();
      TypeText("Trail\tFox\t2\t9\t\t\t" + of_class + "\tFay\t2\t3.5\tHal\t1\t4\r");
    }));
    return Result("ClassPoints");
  };
  const auto correct = [] {
    EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
      Type(*form.JudgePointsEdit, "2");
      Click(*form.OkBtn);
    }));
    return Result("ClassPoints");
  };
  EXPECT_EQ(enter(""), "7.5 ");
  EXPECT_EQ(correct(), "6 ");
  DataModule1->CancelVisit();
  for (const char* none : {"0", "-"}) {  // not among the places
    EXPECT_EQ(enter(none), "0 ");
    EXPECT_EQ(correct(), "0 ");
    DataModule1->CancelVisit();
  }
  EXPECT_EQ(enter("4"), "4 ");  // a club that counts one judge
  EXPECT_EQ(correct(), "4 ");
}

// Dressage counts the mean; the box for one judge was unticked too late. Or an Enter came before the second judge.
TEST_F(ClassResult, PointsThatWereTypedForOneJudgeStayWhenThereAreSeveral) {
  struct TCase {
    bool OneJudge;
    std::string First, Then, Points;
  };
  for (const auto& [one_judge, first, then, points] :
       std::vector<TCase>{{true, "66.25\tFay", "66.5\tHal\t2\t66", "66.25 66.5 66 "},
                          {true, "\tFay", "66.5\tHal\t2\t66", "132.5 66.5 66 "},
                          {false, "\tFay\t2\t66.5", "\tHal\t2\t66", "132.5 66.5 66 "},
                          {false, "\tFay\t2\t66.5", "67", "67 67  "}}) {
    SCOPED_TRACE(first + then);
    EXPECT_TRUE(Edit(one_judge, [&](TEditClassInShowForm& form) {
      form.ClassEdit->SetFocus();
      TypeText("Trail\tFox\t2\t9\t\t\t" + first + "\r");
    }));
    DataModule1->VisitTable->FieldByName("OneJudgePerClass").SetAsBoolean(false);
    EXPECT_TRUE(Edit(false, [&](TEditClassInShowForm& form) {
      form.JudgePointsEdit->SetFocus();
      TypeText(then + "\r");
    }));
    EXPECT_EQ(Result("ClassPoints;JudgePoints1;JudgePoints2"), points);
    DataModule1->CancelVisit();
  }
}

TEST_F(ClassResult, APlaceThatIsTooHighIsTypedAgainWhereItStands) {
  EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
    form.ClassEdit->SetFocus();
    TypeText("Trail\tFox\t7\t13\t\t\t\tFay\t5\t");
    TypeKey('J', {ssAlt});
    TypeText("2\tGus\t11\t6");
    ExpectMessage(txPlaceTooHigh);
    TypeKey('A', {ssAlt});
    TypeText("0");  // as it says
    TypeKey('A', {ssAlt});
  }));
  EXPECT_EQ(Result("Place;JudgePlace1;JudgePlace2;JudgePoints2"), "7 5 0 6 ");
}

TEST_F(ClassResult, DashesAreNoPlaceNoMoneyAndNoPoints) {
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    form.ClassEdit->SetFocus();
    TypeText("Trail\tFox\t--\t28\t--\t-\t-\tGus\r");
    TypeText("\r");
  }));
  EXPECT_EQ(Result("Place;NumRiders;PrizeMoney;ClassFee;ClassPoints;JudgeNum1"), "0 28 0 0  2 ");
}

TEST_F(ClassResult, EscapeBehindALookAtTheSecondJudgeEndsIt) {
  EXPECT_FALSE(Edit(false, [](TEditClassInShowForm& form) {
    TypeKey('J', {ssAlt});
    TypeText("2");
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "2");
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(form.ModalResult(), mrCancel);
    form.SetModalResult(mrCancel);
  }));
}

// Whoever copies a paper book looks for a name where the alphabet has it, in whatever order they were entered.
TEST_F(ClassResult, ListsStandInTheOrderOfTheirNames) {
  for (const char* name : {"Rosa", "Brandy", "Stargazer", "Apollo", "Stan"})
    Insert(*DataModule1->HorsesTable, {{"Dudid", name}, {"UsedNum", 0}});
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
  EXPECT_EQ(DataModule1->HorsesTable->IndexName(), "DudidNum");
}

TEST_F(ClassResult, NewNamesCanBeChosen) {
  EXPECT_FALSE(Edit(true, [](TEditClassInShowForm& form) {
    Type(*form.ClassEdit, "Keyhole");  // not in the list yet
    Answer<TClassForm>([](TClassForm& list) {
      Click(*list.NewBtn);
      TypeText("Keyhole");
      Click(*list.OkBtn);
      Click(*list.ExitBtn);
    });
    Click(*form.NewClassBtn);
    EXPECT_EQ(form.ClassEdit->Text(), "Keyhole");
    EXPECT_TRUE(form.ClassEdit->Focused());
    EXPECT_FALSE(ReturnToRefusal(form)) << "Ok need not be pressed twice";
    Answer<TClassForm>([](TClassForm& list) { Click(*list.ExitBtn); });
    Click(*form.NewClassBtn);
    EXPECT_EQ(form.ClassEdit->Text(), "Keyhole") << "nothing was added";

    const TOwned<TEngineTable> other(new TEngineTable(nullptr));  // of another copy of the program
    other->SetDatabaseName(DataModule1->ClassTable->DatabaseName());
    other->SetTableName(DataModule1->ClassTable->TableName());
    other->Open();
    ASSERT_TRUE(DataModule1->ClassTable->Locate("ClassNum", {3}) && other->FindKey({"Trail"}));
    other->Delete();
    Answer<TClassForm>([](TClassForm& list) { Click(*list.ExitBtn); });
    Click(*form.NewClassBtn);
    EXPECT_EQ(form.ClassEdit->Text(), "Keyhole");
    ExpectMessage(txSaveChanges, mbNo);
    TypeKey(VK_ESCAPE);
  }));
}

// Enter leads back to the class: the blanks of the next names would press buttons in the list, such as Change.
TEST_F(ClassResult, ANewNameCanBeTypedAtOnceAndTheRestOfItsClassBehindIt) {
  EXPECT_FALSE(Edit(true, [](TEditClassInShowForm& form) {
    Type(*form.ClassEdit, "T");
    Answer<TDudidForm>([](TDudidForm&) { TypeText("Sable Isle\r"); });
    Click(*form.NewDudidBtn);
    TypeText("\t3\t9\t50");
    EXPECT_EQ(Result("ClassName;DudidName;Place;NumRiders"), "Trail Sable Isle 3 9 ");
    ExpectMessage(txSaveChanges, mbNo);
    TypeKey(VK_ESCAPE);
  }));
}

// The rest of the class would make horses of its judges, and the next class take this one's place.
TEST_F(ClassResult, WhatIsTypedBehindANewNameAndTabIsForTheNextField) {
  const struct {
    const char *In_list, *Behind, *Result;
  } cases[] = {{"Nova\t\t", "9\t50", "Trail Nova 1 9 50 "},
               {"Sable Isle\t3", "\t9\t50", "Trail Sable Isle 3 9 50 "},
               {"fox\t4", "\t9\t50", "Trail Fox 4 9 50 "},  // which is listed already
               {"Luna\t\r", "\t5\t9\t50", "Trail Luna 5 9 50 "}};
  for (const auto& [in_list, behind, result] : cases)
    EXPECT_FALSE(Edit(true, [&](TEditClassInShowForm& form) {
      TypeText("Trail\t");
      Answer<TDudidForm>([&](TDudidForm&) { TypeText(in_list); });
      Click(*form.NewDudidBtn);
      TypeText(std::string(behind) + "\t");
      EXPECT_EQ(Result("ClassName;DudidName;Place;NumRiders;PrizeMoney"), result);
      ExpectMessage(txSaveChanges, mbNo);
      TypeKey(VK_ESCAPE);
    }));
}

// The list has no place for the second letter: that is told behind Tab as behind Enter.
TEST_F(ClassResult, ANewNameThatIsNotWholeIsToldAlsoBehindTab) {
  for (const char* behind : {"\r", "\t\t", "\t3"})
    EXPECT_FALSE(Edit(true, [&](TEditClassInShowForm& form) {
      Answer<TDudidForm>([&](TDudidForm& list) {
        TypeText("S");
        Compose(u"\u0142");
        TypeText("awa");
        TypeText(behind);
        ASSERT_TRUE(list.NameEdit->Focused()) << behind;
        TypeKey(VK_ESCAPE);
        TypeKey(VK_ESCAPE);
      });
      Click(*form.NewDudidBtn);
      TypeKey(VK_ESCAPE);
    }));
  EXPECT_EQ(Uses(*DataModule1->HorsesTable), "Fox 0, Star 0");
}

TEST_F(ClassResult, ANameThatIsListedInBothWaysIsTheOneThatWasTyped) {
  for (const char* name : {"Lark", "lark"}) Insert(*DataModule1->HorsesTable, {{"Dudid", name}, {"UsedNum", 0}});
  EXPECT_FALSE(Edit(true, [&](TEditClassInShowForm& form) {
    for (const char* name : {"lark", "Lark"}) {
      Answer<TDudidForm>([&](TDudidForm&) { TypeText(std::string(name) + "\r"); });
      Click(*form.NewDudidBtn);
      EXPECT_EQ(Result("DudidName"), std::string(name) + " ");
    }
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  }));
}

// Who writes down all classes of a show at once goes on with the one that she clicks.
TEST_F(ClassResult, OfSeveralNewNamesTheMarkedOneIsChosen) {
  EXPECT_FALSE(Edit(true, [](TEditClassInShowForm& form) {
    Answer<TClassForm>([](TClassForm& list) {
      for (const char* name : {"Keyhole", "trail", "Egg and Spoon", "Lead Line"}) {
        Click(*list.NewBtn);
        TypeText(name);
      }
      Click(*list.NewBtn);
      Click(*list.CancelBtn);
      EXPECT_EQ(Uses(*DataModule1->ClassTable), "Barrels 0, Egg and Spoon 0, Keyhole 0, Lead Line 0, Poles 0, Trail 0");
      DataModule1->ClassTable->Locate("Class", {"Egg and Spoon"});
      Click(*list.ExitBtn);
    });
    Click(*form.NewClassBtn);
    EXPECT_EQ(form.ClassEdit->Text(), "Egg and Spoon");
    ExpectMessage(txSaveChanges, mbNo);
    TypeKey(VK_ESCAPE);
  }));
}

TEST_F(ClassResult, ARenamedClassShowsInItsRowAtOnce) {
  EXPECT_FALSE(Edit(true, [](TEditClassInShowForm& form) {
    Type(*form.ClassEdit, "B");
    Type(*form.DudidEdit, "S");
    Answer<TClassForm>([](TClassForm& list) {
      DataModule1->ClassTable->Locate("Class", {"Barrels"});
      Click(*list.EditBtn);
      TypeText(" II");
      Click(*list.OkBtn);
      Click(*list.ExitBtn);
    });
    Click(*form.NewClassBtn);
    EXPECT_EQ(form.ClassEdit->Text(), "Barrels II");
    Type(*form.PlaceEdit, "2");
    EXPECT_EQ(Result("ClassName;DudidName;Place"), "Barrels II Star 2 ");
    ExpectMessage(txSaveChanges, mbNo);
    TypeKey(VK_ESCAPE);
  }));
}

// The blank would press Ok, and the list of classes does not show that she is missing.
TEST_F(ClassResult, OneTabTooManyDoesNotLoseTheJudge) {
  Insert(*DataModule1->JudgesTable, {{"Judge", "Ida Holm"}, {"UsedNum", 0}});
  EXPECT_TRUE(Edit(true, [](TEditClassInShowForm& form) {
    TypeText("B\tS\t2\t9\t\t\t4\t\tIda Holm");
    EXPECT_EQ(form.JudgeEdit->Text(), "Ida Holm");
    TypeKey('O', {ssAlt});
  }));
  EXPECT_EQ(Result("Place;ClassPoints;JudgeNum1"), "2 4 4 ");
}

// The list keeps a name shorter: typed once more in full, it would be new again, and could not be added.
TEST_F(ClassResult, ANameThatIsTooLongForTheListIsFoundThereTheNextTime) {
  const std::string typed = "Adult Amateur Hunter Over Fences", kept = typed.substr(0, 30);
  const auto type = [&](TEditClassInShowForm& form) {
    form.ClassEdit->SetFocus();
    TypeText(typed + "\tFox\t");
  };
  EXPECT_TRUE(Edit(true, [&](TEditClassInShowForm& form) {
    type(form);
    ExpectMessage(Format(LoadStr(txAddName), kept), mbYes);
    TypeKey(VK_RETURN);
    Settle();
  }));
  const std::string added = Result("ClassNum");
  DataModule1->CancelVisit();
  EXPECT_TRUE(Edit(true, [&](TEditClassInShowForm& form) {
    type(form);
    EXPECT_EQ(form.ClassEdit->Text(), kept);
    TypeKey(VK_RETURN);
  }));
  EXPECT_EQ(Result("ClassNum"), added);
}

// The next judge's first key would forget what this one's fields have refused.
TEST_F(ClassResult, ARefusedValueHoldsTheNextJudgeBack) {
  EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
    const auto next_judge = [&] { TypeKey('J', {ssAlt}), TypeKey(VK_UP); };
    Type(*form.ClassEdit, "B");
    Type(*form.DudidEdit, "S");
    Type(*form.JudgeEdit, "Fxy");
    ExpectMessage(Format(LoadStr(txAddName), "Fxy"), mbNo);
    next_judge();
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "1");
    EXPECT_TRUE(form.JudgeEdit->Focused());
    Type(*form.JudgeEdit, "F");
    Type(*form.JudgePlaceEdit, "12");
    next_judge();
    EXPECT_EQ(form.JudgeNumLabel->Caption() + form.JudgeEdit->Text(), "1Fay");
    EXPECT_TRUE(form.JudgePlaceEdit->Focused());
    EXPECT_EQ(ShownHint(), "Enter a number up to 8, or 0 if you did not place.");
    TypeText("2");
    next_judge();
    EXPECT_EQ(form.JudgeNumLabel->Caption() + form.JudgeEdit->Text(), "2");
    TypeText("4");
    EXPECT_EQ(form.JudgeNumLabel->Caption(), "4");
    TypeKey(VK_RETURN);
  }));
  EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgeNum2"), "1 2  ");
}

// Change, for one who meant Add.
TEST_F(ClassResult, TheNextJudgeOfAnotherClassIsNotWrittenOverTheFirst) {
  for (const bool by_arrow : {false, true}) {
    const auto type = [&](const std::string& names, int place) {
      return [=](TEditClassInShowForm& form) {
        form.ClassEdit->SetFocus();
        TypeText(names + "\t2\t9\t\t\t\tFay\t" + std::to_string(place) + "\t" + std::to_string(place + 1));
        TypeKey('J', {ssAlt});
        if (by_arrow) TypeKey(VK_UP);
        TypeText("Gus\t" + std::to_string(place) + "\t4");
        if (place > 1) ExpectMessage(Format(LoadStr(txKeepBoth), "Trail, Fox"), mbYes);
        TypeKey(VK_RETURN);
      };
    };
    EXPECT_TRUE(Edit(false, type("Trail\tFox", 1)));
    DataModule1->VisitResultsTable->Post();
    DataModule1->VisitResultsTable->Edit();
    EXPECT_TRUE(Edit(false, type("Poles\tStar", 3)));
    EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgeNum2;JudgePlace2;JudgeNum3;ClassPoints"), "1 3 2 3  8 ") << by_arrow;
    DataModule1->CancelVisit();
  }
}

// Change, for one who meant Add.
TEST_F(ClassResult, AnotherClassOverAnOldOneHasJudgesOfItsOwn) {
  const auto type = [](const std::string& text) {
    return [=](TEditClassInShowForm& form) {
      form.ClassEdit->SetFocus();
      TypeText(text);
      if (text.starts_with("Poles")) ExpectMessage(Format(LoadStr(txKeepBoth), "Trail, Fox"), mbYes);
      Click(*form.OkBtn);
    };
  };
  EXPECT_TRUE(Edit(false, type("Trail\tFox\t2\t9\t\t\t\tFay\t2\t3\tGus\t3\t1")));
  DataModule1->VisitResultsTable->Post();
  DataModule1->VisitResultsTable->Edit();
  EXPECT_TRUE(Edit(false, type("Poles\tStar\t1\t9\t\t\t5\tGus\t1\t4")));
  EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgePoints1;JudgeNum2;JudgePlace2;JudgePoints2"), "2 1 4    ");
}

// Change, for one who meant Add.
TEST_F(ClassResult, NewNamesOfAnotherClassKeepItsJudges) {
  for (const bool by_new : {true, false}) {  // the next judge; the class is new in both
    EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
      form.ClassEdit->SetFocus();
      TypeText("Trail\tFox\t2\t9\t\t\t\tFay\t2\t3\r");
    }));
    DataModule1->VisitResultsTable->Post();
    DataModule1->VisitResultsTable->Edit();
    EXPECT_TRUE(Edit(false, [&](TEditClassInShowForm& form) {
      Answer<TClassForm>([&](TClassForm&) { TypeText(by_new ? "Hunt\r" : "Pairs\r"); });
      Click(*form.NewClassBtn);
      TypeText("\tStar\t1\t9\t\t\t\tFay\t2\t3");
      if (by_new) {
        Answer<TJudgeForm>([](TJudgeForm&) { TypeText("Ida\r"); });
        Click(*form.NewJudgeBtn);
      } else {
        TypeKey('J', {ssAlt});
        TypeText("Gus");
      }
      TypeText("\t4\t5");
      ExpectMessage(Format(LoadStr(txKeepBoth), "Trail, Fox"), mbYes);
      Click(*form.OkBtn);
    }));
    EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgePoints1;JudgePlace2;JudgePoints2;ClassPoints"), "1 2 3 4 5 8 ")
        << by_new;
    DataModule1->CancelVisit();
  }
}

// Who has one horse passes it with Tab.
TEST_F(ClassResult, AnotherClassOfTheSameHorseKeepsItsJudges) {
  const std::string old = "Trail\tFox\t2\t9\t\t\t\tFay\t2\t3\tGus\t3\t1\tFay\t1\t2\r";
  for (const bool by_new : {true, false}) {
    EXPECT_TRUE(Edit(false, [&](TEditClassInShowForm& form) {
      form.ClassEdit->SetFocus();
      TypeText(old);
    }));
    DataModule1->VisitResultsTable->Post();
    DataModule1->VisitResultsTable->Edit();
    EXPECT_TRUE(Edit(false, [&](TEditClassInShowForm& form) {
      form.ClassEdit->SetFocus();
      TypeText("Poles\t\t1\t9\t\t\t\t\t1\t4");
      if (by_new) {
        Answer<TJudgeForm>([](TJudgeForm&) { TypeText("Ida\r"); });
        Click(*form.NewJudgeBtn);
      } else {
        TypeText("\tGus");
      }
      TypeText("\t4\t5");
      ExpectMessage(Format(LoadStr(txKeepBoth), "Trail, Fox"), mbYes);
      Click(*form.OkBtn);
    }));
    EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgePoints1;JudgePlace2;JudgePoints2;JudgeNum3;ClassPoints"),
              "1 1 4 4 5  9 ")
        << by_new;
    DataModule1->CancelVisit();
  }
}

// New has asked about his name; the next one is typed at once.
TEST_F(ClassResult, AJudgeThatNewHasAddedIsNotWrittenOver) {
  EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
    form.ClassEdit->SetFocus();
    TypeText("Trail\tFox\t2\t9\t\t\t\tEve\t4\t7");
    ExpectMessage(Format(LoadStr(txAddName), "Eve"), mbYes);
    Click(*form.NewJudgeBtn);
    TypeText("Gus\t1\t3\r");
  }));
  EXPECT_EQ(Result("JudgePlace1;JudgePoints1;JudgeNum2;JudgePlace2;JudgePoints2;ClassPoints"), "4 7 2 1 3 10 ");
}

// Whichever way she goes on to the next one: his name would take the place of the new one's.
TEST_F(ClassResult, ANewJudgeIsAddedBeforeTheNextOneIsWritten) {
  using TForm = TEditClassInShowForm;
  const std::map<std::string, std::function<void(TForm&)>> ways = {
      {"a letter at the arrows", [](TForm&) { TypeKey('J', {ssAlt}), TypeText("G"); }},
      {"the arrow key", [](TForm&) { TypeKey('J', {ssAlt}), TypeKey(VK_UP); }},
      {"the arrow", [](TForm& form) { Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 6); }},
      {"New", [](TForm& form) {
         Click(*form.NewJudgeBtn);
         EXPECT_EQ(form.JudgeNumLabel->Caption() + form.JudgeEdit->Text(), "1New") << "it was for him";
         Answer<TJudgeForm>([](TJudgeForm&) { TypeKey(VK_ESCAPE); });
         Click(*form.NewJudgeBtn);
       }}};
  for (const auto& [way, go_on] : ways) {
    SCOPED_TRACE(way);
    EXPECT_TRUE(Edit(false, [&](TForm& form) {
      form.ClassEdit->SetFocus();
      TypeText("Trail\tFox\t2\t9\t\t\t\t" + way + "\t4\t7");
      ExpectMessage(Format(LoadStr(txAddName), way), mbYes);
      go_on(form);
      EXPECT_EQ(form.JudgeNumLabel->Caption() + form.JudgeEdit->Text(), "2");
      TypeText("Gus\t1\t3\r");
    }));
    EXPECT_EQ(Result("JudgePlace1;JudgePoints1;JudgeNum2;JudgePlace2;JudgePoints2;ClassPoints"), "4 7 2 1 3 10 ");
    EXPECT_GT(DataModule1->VisitResultsTable->FieldByName("JudgeNum1").AsInteger(), 3);
    DataModule1->CancelVisit();
  }
}

// Nothing but its arrows shows of the edit that chooses a judge. Whatever else is typed there, he stays the one.
TEST_F(ClassResult, OnlyAStepOrADigitChoosesAnotherJudge) {
  EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
    const auto next_judge = [&] { Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 6); };
    Type(*form.ClassEdit, "B");
    Type(*form.DudidEdit, "S");
    Type(*form.JudgeEdit, "F");
    next_judge();
    TypeText("Gus\t1");  // his name and the place he gave
    TypeKey('J', {ssAlt});
    TypeText("43H");
    for (const char* typed : {"9", "\b"}) {
      next_judge();
      TypeText("3");
      TypeText(typed);
      Type(*form.JudgePointsEdit, "5");
      EXPECT_EQ(form.JudgeNumLabel->Caption() + form.JudgeEdit->Text(), "3Hal") << typed;
    }
    next_judge();
    TypeKey(VK_RETURN);
  }));
  EXPECT_EQ(Result("JudgeNum1;JudgeNum2;JudgePlace2;JudgeNum3;JudgePoints3;JudgeNum4"), "1 2 1 3 5  ");
}

TEST_F(ClassResult, TheLowerArrowPressedForTheUpperOneLosesNoJudge) {
  EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
    Type(*form.ClassEdit, "B");
    Type(*form.DudidEdit, "S");
    Type(*form.JudgeEdit, "F");
    for (const char* next : {"Gus\t1", "Hal\t3"}) {
      Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 20);
      TypeText(next);
    }
    TypeKey('J', {ssAlt});
    TypeText("1Hal\t");  // that one was wrong
    TypeKey('J', {ssAlt});
    TypeText("1\t\t2");
    TypeKey('J', {ssAlt});
    TypeText("Gus\t4");
    TypeKey(VK_RETURN);
  }));
  EXPECT_EQ(Result("JudgeNum1;JudgePlace1;JudgeNum2;JudgePlace2;JudgeNum3;JudgePlace3;JudgeNum4;JudgePlace4"),
            "3 2 2 1 3 3 2 4 ");
}

TEST_F(ClassResult, AJudgeShownByAnArrowIsCorrected) {
  EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
    Type(*form.ClassEdit, "B");
    Type(*form.DudidEdit, "S");
    Type(*form.JudgeEdit, "F");
    Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 6);
    TypeText("Gus\t1\r");
  }));
  DataModule1->VisitResultsTable->Post();
  DataModule1->VisitResultsTable->Edit();
  EXPECT_TRUE(Edit(false, [](TEditClassInShowForm& form) {
    Click(*form.JudgeSpinEdit, form.JudgeSpinEdit->Width() - 8, 6);
    TypeText("Hal\t2\r");
  }));
  EXPECT_EQ(Result("JudgeNum1;JudgeNum2;JudgePlace2;JudgeNum3"), "1 3 2  ");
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

TEST_F(ClassResult, PointsOfAPointSystemFollowThePlace) {
  const auto place = [](const char* text) {
    EXPECT_TRUE(Edit(true, [=](TEditClassInShowForm& form) {
      Type(*form.ClassEdit, "B");
      Type(*form.DudidEdit, "S");
      Type(*form.NumRidersEdit, "9");
      Type(*form.PlaceEdit, text);
      Click(*form.OkBtn);
    }));
    return Result("ClassPoints;JudgePoints1");
  };
  DataModule1->NewVisit(Day(5, 1), 1);
  DataModule1->VisitResultsTable->Insert();
  EXPECT_EQ(place("2"), "  ") << "without a system";
  ASSERT_TRUE(DataModule1->PointSystemsTable->Locate("PointSystem", {"First Place gets 6 Points"}));
  DataModule1->VisitResultsTable->FieldByName("PointSystemNum")
      .Assign(DataModule1->PointSystemsTable->FieldByName("PointSystemNum"));
  DataModule1->VisitResultsTable->FieldByName("ClassPoints").SetAsFloat(5);  // as the upgrade has computed them
  EXPECT_EQ(place("1"), "6 6 ");
  EXPECT_EQ(place("2"), "5 5 ");
  DataModule1->VisitResultsTable->FieldByName("ClassPoints").SetAsFloat(7.5);
  EXPECT_EQ(place("3"), "7.5 7.5 ") << "her own";
}

}  // namespace
