// Slips of the hand: typing goes on after a window has closed, one Enter too many, Escape for "go on".
#include "app/lists/list_editors.h"
#include "app/shows/class_result.h"
#include "app/shows/show_editor.h"
#include "app/shows/shows_testing.h"
#include "app/shows/unsaved_visit.h"
#include "controls/edit/check_box.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "controls/grid/data_grid.h"
#include "platform/core/clock.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/ui/session_end.h"
#include "platform/widgets/tabs.h"

namespace {

// Two Enters, blanks and a yes stand among the letters, so the sentence holds keys that could
// press a button or answer a question, wherever the focus happens to be.
constexpr const char* Sentence = "Daddy took a nice picture of my pony, yes!\rThen Ella and I went to the class. \r";

struct Slips : TShowsTest {
  void SetUp() override {
    TShowsTest::SetUp();
    // Result gives no place, yet such rows read back with place 1. The first visit has Barrels,
    // Poles and Trail on Fox, and cost number 2, which reads as Fuel; the second has just Poles on
    // Fox. The window opens on the later one, Spring Fair, so a test that wants the Autumn Cup
    // calls UserShowTable->First() before it goes in.
    Write(Day(5, 1), 1, {Result(1), Result(2), Result(3)}, {{{"CostNum", 2}, {"Cost", 10}}});
    Write(Day(6, 1), 2, {Result(2)});
    OpenShows();
  }
  // GoogleTest calls this after a failed test too, so a test that broke off behind
  // EndWithoutAsking does not leave the next one with nobody to ask.
  void TearDown() override { ResumeAsking(); }

  static TValues Result(int class_num) { return {{"ClassNum", class_num}, {"DudidNum", 1}, {"NumRiders", 9}}; }
  // The work is registered before the click, because the click returns when the visit has closed.
  // Passing a std::function lets Answer deduce which window it expects; a bare lambda would need
  // the type spelled out.
  static void InVisit(std::function<void(TEditShowForm&)> work) {
    Answer(std::move(work));
    Click(*ShowResultsForm->EditBtn);
  }
  static void ExpectUnsaved(const char* visit) { ExpectMessage(Format(LoadStr(txVisitUnsaved), visit)); }
  static std::string Classes() { return Rows(*DataModule1->VisitResultsTable, "ClassName;DudidName;Place"); }

  // All that is stored, of everybody.
  static std::string Book() {
    std::string book;
    // The rows are read through tables of their own, not through those of DataModule1, so what an
    // open visit holds without having stored it does not count. Tables and fields come in a fixed
    // order, so that two texts can be compared.
    for (const char* name : {"Users", "UserShows", "Results", "UserCosts", "Horses", "Classes", "Judges", "Shows"}) {
      const TOwned<TEngineTable> table(new TEngineTable(nullptr));
      table->SetDatabaseName("DudidData");
      table->SetTableName(name);
      table->Open();
      for (; !table->Eof(); table->Next())
        for (const TField* field : table->Fields()) book += field->AsString() + "|";
    }
    return book;
  }

  // Chooses Anna again after the inherited steps, so that a test can click ShowBtn at once, which
  // is where a waiting visit is offered.
  void EndSession() {
    TShowsTest::EndSession();
    Choose("Users", "Anna");
  }
};

// A slow double click is two clicks: the second one goes to what Save has uncovered.
TEST_F(Slips, SaveOfAVisitDoesNotCoverDelete) {
  InVisit([](TEditShowForm& form) {
    const TmeFocusImage& del = *ShowResultsForm->DelBtn;
    // Both corners are turned into screen coordinates, since the buttons stand in different
    // windows. Save has to begin where Delete ends or to the right of it: with Delete at 100 and
    // 24 wide, at 124 or more.
    EXPECT_GE(form.OkBtn->ClientToScreen({0, 0}).X, del.ClientToScreen({del.Width(), 0}).X);
    Click(*form.CancelBtn);
  });
}

// Reading, just deleted, a list just closed; the mouse rests on the tool bar.
TEST_F(Slips, WhoTypesOnChangesNoVisit) {
  const std::string before = Book();
  const auto type_on = [] { TypeText(Sentence), Settle(); };
  type_on();
  ShowResultsForm->ResultsGrid->SetFocus();
  type_on();
  ExpectMessage(LoadStr(txDeleteShow) + "\nSpring Fair, 6/1/2004", mbNo);
  Click(*ShowResultsForm->DelBtn);
  ShowResultsForm->DateSelector->SetFocus();
  TypeKey(VK_DOWN, {ssAlt});
  TypeKey(VK_ESCAPE);
  type_on();
  Answer<TDudidForm>([&](TDudidForm&) {
    type_on();
    TypeKey(VK_ESCAPE);
  });
  Choose("Utility", "Horses");
  MoveMouse(*MainForm->UserBtn);
  clock.Advance(200);
  type_on();

  EXPECT_EQ(Book(), before);

  ExpectMessage(LoadStr(txDeleteShow) + "\nSpring Fair, 6/1/2004", mbYes);
  Click(*ShowResultsForm->DelBtn);
  // A new copy is taken, for the deletion itself has changed the book. Typing on must now leave
  // the remaining visit alone.
  const std::string rest = Book();
  type_on();
  EXPECT_EQ(Book(), rest);
}

// The blank asks; what is typed on does not answer.
TEST_F(Slips, ASentenceOnTheDeleteButtonDeletesNothing) {
  const std::string before = Book();
  bool asked = false;
  Answer<TMsgForm>([&](TMsgForm& question) {
    // Without this flag the test would also pass if the blank did nothing at all, since the book
    // is unchanged then, too.
    asked = true;
    TypeText("yes, yes");
    if (question.Showing()) TypeKey(VK_ESCAPE);
  });
  ShowResultsForm->DelBtn->SetFocus();
  TypeText(" ");
  Settle();
  EXPECT_TRUE(asked);
  EXPECT_EQ(Book(), before);
}

TEST_F(Slips, AClassBegunByItsFirstLetterTakesACorrectedPlace) {
  InVisit([this](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([this](TEditClassInShowForm& dialog) {
      Settle();
      Type(*dialog.DudidEdit, "S");
      Type(*dialog.PlaceEdit, "12");
      // Two Enters a second apart are both held back, because place 12 is too high here. The 0
      // that follows replaces the 12: added to it, it would make 120, which is higher still, and
      // the dialog would not end with mrOk.
      for (int i = 0; i < 2; ++i) TypeKey(VK_RETURN), clock.Advance(1000);
      EXPECT_TRUE(dialog.PlaceEdit->Focused());
      TypeText("0\r");
      EXPECT_EQ(dialog.ModalResult(), mrOk);
    });
    form.ResultGrid->SetFocus();
    // A letter typed in the grid opens a new class and is already in its first field, which is why
    // the dialog above fills in horse and place but no class.
    TypeText("T");
    Settle();
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

TEST_F(Slips, WhoTypesOnInAVisitLosesNothing) {
  DataModule1->UserShowTable->First();
  const std::string before = Book();
  InVisit([](TEditShowForm& form) {
    const auto in_class = [](std::function<void(TEditClassInShowForm&)> work) { Answer(std::move(work)); };
    in_class([](TEditClassInShowForm& dialog) { Click(*dialog.OkBtn); });
    TypeKey('C', {ssAlt});
    EXPECT_TRUE(form.ResultGrid->Focused());
    TypeText(" ");
    TypeKey(VK_DOWN);
    EXPECT_EQ(DataModule1->VisitResultsTable->FieldByName("ClassName").AsString(), "Poles");

    // One Enter too many opens the next class. When one was held back, the next Alt+A says why.
    in_class([](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassEdit, "T");
      Type(*dialog.DudidEdit, "S");
      Type(*dialog.PlaceEdit, "12");
      TypeKey(VK_RETURN);
      EXPECT_TRUE(dialog.PlaceEdit->Focused());
      ExpectMessage(txPlaceTooHigh);
      TypeKey('A', {ssAlt});
      EXPECT_EQ(dialog.ModalResult(), mrNone);
      TypeText("1\r");
    });
    TypeKey('A', {ssAlt});
    EXPECT_TRUE(form.AddClassBtn->Focused());
    in_class([](TEditClassInShowForm&) { TypeKey(VK_ESCAPE); });
    // This Enter presses Add, which has the focus, and so opens the class registered above; the
    // visit itself must stay open, as mrNone shows.
    TypeKey(VK_RETURN);
    EXPECT_EQ(form.ModalResult(), mrNone);
    EXPECT_EQ(Classes(), "Barrels Fox 1, Poles Fox 1, Trail Fox 1, Trail Star 1");

    // Four rows are left, so this goes round four times, each with a question of its own. The
    // focus must be on Add each time, also when the table has become empty.
    while (!DataModule1->VisitResultsTable->IsEmpty()) {
      ExpectMessage(txDelete, mbYes);
      TypeKey('D', {ssAlt});
      EXPECT_TRUE(form.AddClassBtn->Focused());
    }
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
  EXPECT_EQ(Book(), before);
}

// What follows is another visit: it must not go into the one that is open.
TEST_F(Slips, ADayBehindChangeForNewIsTold) {
  const std::string before = Book();
  InVisit([this](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([this](TEditClassInShowForm&) {
      // The notice is registered in the dialog's work, because it comes up while the dialog is
      // open. The keys that go on, two Enters among them, must not close it; Escape does so once
      // the clock has moved on a second.
      Answer<TMsgForm>([this](TMsgForm& notice) {
        TypeText("Spring\rTrail\tStar\t2\t9\r");
        EXPECT_TRUE(notice.Showing());
        clock.Advance(1000);
        TypeKey(VK_ESCAPE);
      });
      TypeText("/8/2004\r");
      Settle();
      clock.Advance(1000);
      TypeKey(VK_ESCAPE);
    });
    TypeText("6");
    Settle();
    Click(*form.CancelBtn);
  });
  EXPECT_EQ(Book(), before);
}

// The class that has just been added has the mark, and Add the focus.
TEST_F(Slips, AnArrowBehindANewClassMeansTheOneAbove) {
  InVisit([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm&) { TypeText("Trail\tStar\t2\t9\r"); });
    TypeKey('A', {ssAlt});
    ASSERT_TRUE(form.AddClassBtn->Focused());
    // The mark is on Trail, the new last row, so Up leads to Poles and Alt+D deletes that. Trail
    // Star 2 remains.
    TypeKey(VK_UP);
    ExpectMessage(txDelete, mbYes);
    TypeKey('D', {ssAlt});
    EXPECT_EQ(Classes(), "Trail Star 2");
    TypeKey(VK_UP);
    EXPECT_TRUE(form.ResultGrid->Focused());
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

// Alt+A, or the Enter before it, did not go down; or the class that she believes to be in has a name that is not
// listed.
TEST_F(Slips, TheNextClassTakesNoOthersPlace) {
  InVisit([](TEditShowForm& form) {
    for (TWinControl* there : std::initializer_list<TWinControl*>{form.AddClassBtn, form.ResultGrid}) {
      there->SetFocus();
      const std::string before = Classes();
      Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
        TypeText("rail\tStar");
        TypeKey('A', {ssAlt});
        EXPECT_EQ(dialog.ModalResult(), mrOk);
      });
      TypeText("T");
      Settle();
      EXPECT_EQ(Classes(), before + ", Trail Star 1");
    }
    Answer<TEditClassInShowForm>([&](TEditClassInShowForm& dialog) {
      TypeKey('A', {ssAlt});  // once too often
      TypeText("Trial\tStar\t3\t9");
      ExpectMessage(Format(LoadStr(txAddName), "Trial"), mbNo);
      // Refused for the name, the dialog goes back to the class field and keeps the rest, so that
      // correcting Trial is enough. The question comes at Alt+A, not at the Tab behind the name.
      TypeKey('A', {ssAlt});
      EXPECT_TRUE(dialog.ClassEdit->Focused());
      EXPECT_EQ(dialog.PlaceEdit->Text(), "3");
      ExpectMessage(txSaveChanges, mbNo);
      Click(*dialog.CancelBtn);
    });
    TypeKey('A', {ssAlt});
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

// Alt+S lies beside Alt+A, and one Enter too many saves, too.
TEST_F(Slips, WhoTypesOnBehindSaveBeginsTheNextClassOrVisit) {
  Insert(*DataModule1->ClassTable, {{"Class", "1.10m"}, {"UsedNum", 0}});
  InVisit([](TEditShowForm&) { TypeKey('S', {ssAlt}); });
  for (const std::string name : {"Trail", "1.10m"}) {
    AnswerModal([](TCustomForm&) {});  // the visit, which goes on to its next class by itself
    Answer<TEditClassInShowForm>([&](TEditClassInShowForm&) {
      // The first letter is typed in the results window below and the rest here, so T and rail
      // make Trail. Both rounds add to the visit that was saved before: the rows end as 2 1, 3 2,
      // 4 2, which are Poles on Fox, Trail on Star and 1.10m, added last, on Star.
      TypeText(name.substr(1) + "\tStar\t\t9");
      TypeKey('S', {ssAlt});
    });
    TypeText(name.substr(0, 1));
    Settle();
  }
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) {
    TypeText("/8/2004");
    EXPECT_EQ(form.DateEdit->Text(), "6/8/2004");
    Click(*form.CancelBtn);
  });
  // The 1 begins a listed class and has led to a class; 6 begins none of them and leads to the
  // date of a new visit, with the 6 already in it.
  TypeText("6");  // New did not go down
  Settle();
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassNum;DudidNum"), "2 1, 3 2, 4 2");
  TypeText("T6");  // she has looked at another class
  Settle();
}

// Without New, the day only looks for a visit that is not there yet. Last year's show was on nearly the same day.
TEST_F(Slips, TheNameOfAShowBehindAMissingDayBeginsThatVisit) {
  // Fixes today for the rest of the test, because a day typed without a year takes its year from
  // here: 8/15 has to mean 2004, although the book has a visit on 8/16/2003.
  TFixedClock august(EncodeDate(2004, 8, 20));
  Write(EncodeDate(2003, 8, 16), 2, {Result(2)});
  for (const auto& [typed, begun] :
       {std::pair{"6/8/2004", "6/8/2004"}, {"8/15", "8/15/2004"}, {"8/15/03", "8/15/2003"}}) {
    ShowResultsForm->DateSelector->SetFocus();
    TypeText(std::string(typed) + "\r");
    // The day is not found, so no visit opens yet. A second later the letters S, p and ring go to
    // three windows in turn, and must come together as Spring.
    august.Advance(1000);
    Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("p"); });
    Answer<TGetShowNameForm>([](TGetShowNameForm&) { TypeText("ring\r"); });
    Answer<TEditShowForm>([begun](TEditShowForm& form) {
      EXPECT_EQ(form.ShowTitle->Caption() + " " + form.DateLabel->Caption(), std::string("Spring Fair ") + begun);
      Click(*form.CancelBtn);
    });
    TypeText("S");
    Settle();
  }
}

TEST_F(Slips, AltABehindTheNameOfAShowIsForItsFirstClass) {
  // Each round saves its visit, so the next one needs another day: 6/6/2004 to 6/10/2004.
  int day = 6;
  for (const std::string chosen : {"marked", "typed", "new", "arrow", "click"}) {
    Answer<TGetShowDateForm>([&](TGetShowDateForm&) { TypeText("6/" + IntToStr(day++) + "/2004\r"); });
    Answer<TGetShowNameForm>([&](TGetShowNameForm& form) {
      // Alt+N opens the window for a new show, which the function registered further down answers;
      // the return keeps the Alt+A below from being typed here as well.
      if (chosen == "new") return TypeKey('N', {ssAlt}), Settle();
      if (chosen == "typed") TypeText("Spring");  // without Enter
      if (chosen == "arrow") TypeKey(VK_DOWN);
      if (chosen == "click") Click(*form.ShowGrid);
      TypeKey('A', {ssAlt});
    });
    // This answer has to stand between those for the name and the visit, and just in the round in
    // which its window opens.
    if (chosen == "new")
      Answer<TShowForm>([](TShowForm&) {
        TypeText("Winter Classic");
        TypeKey('A', {ssAlt});
      });
    AnswerModal([](TCustomForm&) {});  // the visit
    Answer<TEditClassInShowForm>([](TEditClassInShowForm&) {
      TypeText("Trail\tStar\t\t9");
      TypeKey('S', {ssAlt});
    });
    Click(*ShowResultsForm->NewBtn);
    Settle();
    EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassNum;DudidNum"), "3 2") << chosen;
  }
  EXPECT_TRUE(DataModule1->ShowTable->Locate("Show", {"Winter Classic"}));
}

// The list has opened by itself as she typed; the next keys are for the visit.
TEST_F(Slips, OneEnterBehindTheOnlyJudgeTakesTheClass) {
  InVisit([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      // Tab by Tab: class, horse, place 2, 9 riders, three fields passed over, then G for the
      // judge. Gus is number 2, hence Trail 2 2 below, for place and judge. One Enter has to be
      // enough although the judge's list is open.
      TypeText("Trail\tStar\t2\t9\t\t\t\tG\r");
      EXPECT_EQ(dialog.ModalResult(), mrOk);
    });
    TypeKey('A', {ssAlt});
    TypeKey(VK_TAB, {ssCtrl});
    Answer<TEditCategoryInShowForm>([](TEditCategoryInShowForm&) { TypeText("Fuel\t40\r"); });
    TypeKey('A', {ssAlt});
    EXPECT_THAT(Rows(*DataModule1->VisitResultsTable, "ClassName;Place;JudgeNum1"), testing::EndsWith("Trail 2 2"));
    EXPECT_THAT(Rows(*DataModule1->VisitCostsTable, "Category;Cost"), testing::EndsWith("Fuel 40"));
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

// A hint would have gone before she looks up from her paper.
TEST_F(Slips, AltATellsWhatAClassOrACostHasNotTaken) {
  InVisit([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      // The 3 lands in the field of the horse. It gets a message without an offer to add it, while
      // Miller and Fuel45 below are offered as new names.
      TypeText("\t3");  // one Tab too few
      ExpectMessage("'3' is not in the list.");
      TypeKey('A', {ssAlt});
      EXPECT_EQ(dialog.ModalResult(), mrNone);
      dialog.JudgeEdit->SetFocus();
      TypeText("Miller\t");
      ExpectMessage(Format(LoadStr(txAddName), "Miller"), mbNo);
      TypeKey('A', {ssAlt});
      EXPECT_EQ(dialog.ModalResult(), mrNone);
      // No question comes at this Escape: what was refused does not count as a change to the
      // class.
      TypeKey(VK_ESCAPE);
    });
    TypeKey('C', {ssAlt});
    form.PageControl1->SetActivePageIndex(1);
    Answer<TEditCategoryInShowForm>([](TEditCategoryInShowForm& dialog) {
      TypeText("Fuel45");
      ExpectMessage(Format(LoadStr(txAddName), "Fuel45"), mbNo);
      TypeKey('A', {ssAlt});
      EXPECT_EQ(dialog.ModalResult(), mrNone);
      TypeKey(VK_ESCAPE);
    });
    TypeKey('A', {ssAlt});
    Click(*form.CancelBtn);
  });
}

TEST_F(Slips, EachNameThatIsNotListedIsTold) {
  InVisit([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      TypeText("Brarels\tStxr\t");
      // Each Enter tells of one name, the class before the horse, and puts the focus on that
      // field, so the text typed next replaces the wrong name. The third Enter finds both in
      // order.
      for (const char* name : {"Brarels", "Stxr"}) {
        ExpectMessage(Format(LoadStr(txAddName), name), mbNo);
        TypeKey(VK_RETURN);
        EXPECT_EQ(dialog.ModalResult(), mrNone);
        TypeText(*name == 'B' ? "Barrels\t" : "Star\t");
      }
      TypeKey(VK_RETURN);
      EXPECT_EQ(dialog.ModalResult(), mrOk);
    });
    TypeKey('A', {ssAlt});
    Click(*form.OkBtn);
  });
}

// So does Enter, or a click on Ok: the next class or cost would stand in place of this one, and nothing tell of it.
TEST_F(Slips, WhatIsTypedOnBehindANameThatIsNotListedTakesNoOthersPlace) {
  InVisit([this](TEditShowForm& form) {
    for (const bool clicked : {false, true}) {
      // Takes the common base of both dialogs, so that a class and a cost go through the same
      // steps. The notice has to outlast the whole next row, its Enter included; the dialog behind
      // it stays open.
      const auto refuse = [&](TVisitRowForm& dialog, const char* typed, const char* next) {
        TypeText(typed);
        Answer<TMsgForm>([&](TMsgForm& notice) {
          TypeText(next);
          EXPECT_TRUE(notice.Showing());
          clock.Advance(1000);
          TypeKey(VK_ESCAPE);
        });
        clicked ? Click(*dialog.OkBtn) : TypeKey(VK_RETURN);
        EXPECT_EQ(dialog.ModalResult(), mrNone);
      };
      form.PageControl1->SetActivePageIndex(0);
      Settle();
      Answer<TEditClassInShowForm>([&](TEditClassInShowForm& dialog) {
        refuse(dialog, "Brarels\tStar\t1\t9\t215", "Trail\tStar\t2\t8\t10\r");
        // The focus is on the refused name. Typing it anew leaves the rest: Barrels with place 1
        // and prize 215, with nothing from the Trail row that was typed into the notice.
        TypeText("Barrels\r\r");
      });
      TypeKey('A', {ssAlt});
      EXPECT_THAT(Rows(*DataModule1->VisitResultsTable, "ClassName;Place;PrizeMoney"),
                  testing::EndsWith("Barrels 1 215"));
      form.PageControl1->SetActivePageIndex(1);
      Settle();
      Answer<TEditCategoryInShowForm>([&](TEditCategoryInShowForm& dialog) {
        refuse(dialog, "Fule\t63", "Hay\t40\r");
        TypeText("Fuel\r\r");
      });
      TypeKey('A', {ssAlt});
      EXPECT_THAT(Rows(*DataModule1->VisitCostsTable, "Category;Cost"), testing::EndsWith("Fuel 63"));
    }
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

// The Enter that opens the next row, without a look, has answered the question.
TEST_F(Slips, ANameThatIsNotListedIsAdded) {
  const std::string name(40, 'x');
  InVisit([&](TEditShowForm& form) {
    Click(*form.OneJudgePerClassEdit);
    // The clock has to move before the Enter, for a question holds back keys that follow too
    // closely on the typing.
    const auto yes = [this](TMsgForm&) { clock.Advance(1000), TypeKey(VK_RETURN); };
    Answer<TEditClassInShowForm>([&](TEditClassInShowForm&) {
      // One answer for each unknown name: the class, the horse Stra, Ida Holm and the judge of 40
      // letters, of which the list keeps 30.
      for (int i = 0; i < 4; ++i) Answer<TMsgForm>(yes);
      TypeText("Walk  Trot\tStra\t1\t9\t215\t\t\tIda Holm\t1\t66");
      TypeText("\tG");  // the next judge
      TypeText(name + "\t2\t64\r");
      Settle();
    });
    TypeKey('A', {ssAlt});
    Settle();
    EXPECT_THAT(Rows(*DataModule1->VisitResultsTable, "ClassName;DudidName;Place;PrizeMoney;JudgePoints1;JudgePoints2"),
                testing::EndsWith("Walk Trot Stra 1 215 66 64"));
    form.PageControl1->SetActivePageIndex(1);
    Settle();
    Answer<TEditCategoryInShowForm>([&](TEditCategoryInShowForm&) {
      Answer<TMsgForm>(yes);
      TypeText("Fule\t63\r");
      Settle();
    });
    TypeKey('A', {ssAlt});
    Settle();
    EXPECT_THAT(Rows(*DataModule1->VisitCostsTable, "Category;Cost"), testing::EndsWith("Fule 63"));
    Click(*form.OkBtn);
  });
  EXPECT_THAT(Rows(*DataModule1->JudgesTable, "Judge"),
              testing::AllOf(testing::HasSubstr("Ida Holm"), testing::EndsWith(" " + name.substr(0, 30))));
}

// The last Enter has only closed the judge's list, or there was one too many.
TEST_F(Slips, AltSInAClassSavesTheVisitWithIt) {
  for (const bool empty : {false, true}) {
    const std::string before = Book();
    InVisit([&](TEditShowForm& form) {
      Answer<TEditClassInShowForm>([&](TEditClassInShowForm&) {
        // With the text, the class must be stored, so the book differs; without it, Alt+S closes
        // the untouched dialog and the visit, and the book stays as it was. The last line of the
        // loop checks both, with empty as the expected answer.
        if (!empty) TypeText("Trail\tStar\t1\t9\t\t15");
        TypeKey('S', {ssAlt});
      });
      TypeKey('A', {ssAlt});
      Settle();
      EXPECT_NE(form.ModalResult(), mrNone);
    });
    EXPECT_EQ(Book() == before, empty);
  }
}

TEST_F(Slips, AltSInACostSavesTheVisitWithIt) {
  InVisit([](TEditShowForm& form) {
    form.PageControl1->SetActivePageIndex(1);
    Settle();
    Answer<TEditCategoryInShowForm>([](TEditCategoryInShowForm&) {
      // No Enter or Tab comes behind the 7.5: Alt+S has to take an amount that is still being
      // typed.
      TypeText("Hay\t7.5");
      TypeKey('S', {ssAlt});
    });
    TypeKey('A', {ssAlt});
    Settle();
    EXPECT_NE(form.ModalResult(), mrNone);
  });
  EXPECT_THAT(Rows(*DataModule1->UserCostsTable, "Cost"), testing::HasSubstr("7.5"));
}

// Not without what was refused, and behind the question that another class over an old one brings.
TEST_F(Slips, AltSInAChangedClassSavesTheVisitToo) {
  InVisit([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      TypeText("Zed");
      TypeKey('S', {ssAlt});
      EXPECT_EQ(dialog.ModalResult(), mrNone);
      EXPECT_TRUE(dialog.ClassEdit->Focused());
      TypeText("Trail\tStar");
      TypeKey('S', {ssAlt});
    });
    // Registered in the order of coming: the refusal of Zed while the dialog stays open, then the
    // question about Poles after the second Alt+S. Yes keeps the old row, so Poles Fox and Trail
    // Star are both saved.
    ExpectMessage(Format(LoadStr(txAddName), "Zed"), mbNo);
    ExpectMessage(Format(LoadStr(txKeepBoth), "Poles, Fox"), mbYes);
    TypeKey('C', {ssAlt});
    Settle();
    EXPECT_NE(form.ModalResult(), mrNone);
  });
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName;DudidName"), "Poles Fox, Trail Star");
}

// A big show has two judges: she takes the tick away, and writes her first class.
TEST_F(Slips, AClassMayBeTypedBehindTheBoxForOneJudge) {
  InVisit([](TEditShowForm& form) {
    Click(*form.OneJudgePerClassEdit);
    const int before = DataModule1->VisitResultsTable->RecordCount();
    Answer<TEditClassInShowForm>([](TEditClassInShowForm&) {
      Settle();
      TypeText("oles\tStar\t2\t7\r");
      Settle();
    });
    // The focus is still on the box. The P has to begin a class there and must leave the tick off.
    TypeText("P");
    Settle();
    EXPECT_EQ(DataModule1->VisitResultsTable->RecordCount(), before + 1);
    EXPECT_FALSE(form.OneJudgePerClassEdit->Checked());
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

TEST_F(Slips, AnAmountThatIsTypedAgainTakesThePlaceOfItsRest) {
  InVisit([](TEditShowForm& form) {
    form.PageControl1->SetActivePageIndex(1);
    Answer<TEditCategoryInShowForm>([](TEditCategoryInShowForm&) {
      // The w is refused and 25 is left in the field. The next 25 must replace it; typed behind
      // it, it would make 2525.
      TypeText("Fuel\t25w");
      ExpectMessage("Only a number fits here.");
      TypeKey('A', {ssAlt});
      TypeText("25\r");
    });
    TypeKey('A', {ssAlt});
    EXPECT_THAT(Rows(*DataModule1->VisitCostsTable, "Category;Cost"), testing::EndsWith("Fuel 25"));
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

TEST_F(Slips, EscapeOnTheQuestionGoesOnAndWithoutAChangeThereIsNone) {
  const std::string before = Book();
  InVisit([](TEditShowForm&) { TypeKey(VK_ESCAPE); });
  InVisit([](TEditShowForm& form) { PressCloseBox(form); });
  InVisit([](TEditShowForm& form) {
    // Two clicks at the same spot count as one: the box had its tick, loses it at the first click,
    // and would have it back if the second one counted.
    Click(*form.OneJudgePerClassEdit, 20, 12);  // its words
    ClickMouse();                               // a hand that taps everything twice
    // Escape on the question leaves the visit open with the change still in it; the Escape further
    // down, answered No, is what ends it.
    AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
    EXPECT_FALSE(form.CloseQuery());
    EXPECT_TRUE(DataModule1->EditingVisit());
    EXPECT_FALSE(form.OneJudgePerClassEdit->Checked());
    form.ResultGrid->SetFocus();
    ExpectMessage(txSaveChanges, mbNo);
    TypeKey(VK_ESCAPE);
  });
  EXPECT_EQ(Book(), before);
}

// A class or a cost. What is left untouched closes at once.
TEST_F(Slips, WhatWasFilledInGoesOnlyAfterAQuestion) {
  // The three ways out: 0 is Escape, 1 the Cancel button, 2 the close box. Each is tried on an
  // untouched and on a filled dialog.
  const auto leave = [](TVisitRowForm& dialog, int way) {
    way == 0 ? TypeKey(VK_ESCAPE) : way == 1 ? Click(*dialog.CancelBtn) : PressCloseBox(dialog);
  };
  const auto go_on = [](TVisitRowForm& dialog) {
    AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
    EXPECT_FALSE(dialog.CloseQuery());
  };
  InVisit([&](TEditShowForm& form) {
    const auto open = [&](std::function<void(TVisitRowForm&)> work) {
      Answer(std::move(work));
      TypeKey('A', {ssAlt});
    };
    for (const bool classes : {true, false}) {
      SCOPED_TRACE(classes ? "a class" : "a cost");
      form.PageControl1->SetActivePageIndex(classes ? 0 : 1);
      Settle();
      TDataSet& rows = classes ? *DataModule1->VisitResultsTable : *DataModule1->VisitCostsTable;
      // The controls are looked up by name, as the work is given the base type of both dialogs.
      const auto fill = [&](TVisitRowForm& dialog) {
        Type(Find<TWinControl>(dialog, classes ? "ClassEdit" : "CategoryEdit"), classes ? "B" : "Hay");
        if (classes) Type(Find<TWinControl>(dialog, "DudidEdit"), "S");
        Type(Find<TWinControl>(dialog, classes ? "PrizeMoneyEdit" : "CostEdit"), "5");
      };
      const int before = rows.RecordCount();
      for (int way = 0; way < 3; ++way) {
        open([&](TVisitRowForm& dialog) { leave(dialog, way); });
        open([&](TVisitRowForm& dialog) {
          fill(dialog);
          go_on(dialog);
          ExpectMessage(txSaveChanges, mbNo);
          leave(dialog, way);
        });
      }
      EXPECT_EQ(rows.RecordCount(), before);
      open([&](TVisitRowForm& dialog) {
        fill(dialog);
        ExpectMessage(txSaveChanges, mbYes);
        leave(dialog, 0);
      });
      EXPECT_EQ(rows.RecordCount(), before + 1);
    }
    Click(*form.OkBtn);
  });
}

// One Escape, in fright: the question that it brings must not find less than she has written.
TEST_F(Slips, EscapeTakesBackACorrectionButNothingThatFillsAnEmptyField) {
  DataModule1->UserShowTable->First();
  InVisit([](TEditShowForm& form) {
    TDataSet& classes = *DataModule1->VisitResultsTable;
    const struct {
      const char *Edit, *Typed, *Field, *Value;
    } cases[] = {{"ClassFeeEdit", "12.50", "ClassFee", "12.5"},
                 {"PlaceEdit", "1", "Place", "1"},
                 {"NumRidersEdit", "7", "NumRiders", "7"}};
    for (const auto& one : cases) {
      Answer<TEditClassInShowForm>([&](TEditClassInShowForm& dialog) {
        Type(*dialog.ClassEdit, "B");
        Type(*dialog.DudidEdit, "S");
        // Class and horse are filled in first, so that Yes has a whole row to keep. The value
        // itself is typed without a Tab, and Escape meets it while it is still being written.
        Find<TWinControl>(dialog, one.Edit).SetFocus();
        TypeText(one.Typed);
        ExpectMessage(txSaveChanges, mbYes);
        TypeKey(VK_ESCAPE);
      });
      TypeKey('A', {ssAlt});
      EXPECT_EQ(classes.FieldByName(one.Field).AsString(), one.Value);
    }
    // The last row added has 7 riders and is still the current one. A 5 typed over the 7 is a
    // correction, which Escape takes back without a question; the prize was empty, so there Escape
    // asks, and Yes keeps 30.
    Answer<TEditClassInShowForm>([&](TEditClassInShowForm& dialog) {
      dialog.NumRidersEdit->SetFocus();
      TypeText("5");
      Settle();
      TypeKey(VK_ESCAPE);
      EXPECT_EQ(dialog.NumRidersEdit->Text(), "7");
      dialog.PrizeMoneyEdit->SetFocus();
      TypeText("30");
      ExpectMessage(txSaveChanges, mbYes);
      TypeKey(VK_ESCAPE);
    });
    Click(Find(form, "EditClassBtn"));
    EXPECT_EQ(classes.FieldByName("PrizeMoney").AsString(), "30");
    Click(*form.OkBtn);
  });
}

// The question comes to a number that she is still typing.
TEST_F(Slips, ANumberIsTypedOnBehindTheQuestion) {
  InVisit([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassEdit, "B");
      Type(*dialog.DudidEdit, "S");
      dialog.PrizeMoneyEdit->SetFocus();
      TypeText("4");
      AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
      EXPECT_FALSE(dialog.CloseQuery());
      // The 5 must go on behind the 4 and make 45; it must not replace it, as typing does after a
      // refusal.
      TypeText("5");
      dialog.PlaceEdit->SetFocus();
      // The w is no number, so even Yes cannot close the dialog: both times it goes back to the
      // place and makes up none. With the 1 the row reads 1 45.
      TypeText("w1");
      for (int i = 0; i < 2; ++i) {
        ExpectMessage(txSaveChanges, mbYes);
        EXPECT_FALSE(dialog.CloseQuery()) << "no place that she has not typed";
        EXPECT_TRUE(dialog.PlaceEdit->Focused());
      }
      TypeText("1\r");
    });
    TypeKey('A', {ssAlt});
    EXPECT_THAT(Rows(*DataModule1->VisitResultsTable, "Place;PrizeMoney"), testing::HasSubstr("1 45"));
    Click(*form.OkBtn);
  });
}

// Who takes it back types on where she was.
TEST_F(Slips, CancelTakesNoFocus) {
  InVisit([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassEdit, "Trail");
      const TWinControl* writing = dialog.ActiveControl();
      ExpectMessage(txSaveChanges, mbNo);
      Click(*dialog.CancelBtn);
      EXPECT_EQ(dialog.ActiveControl(), writing);
    });
    TypeKey('A', {ssAlt});
    Click(*form.CancelBtn);
  });
}

// As one that a log-out has cut off.
TEST_F(Slips, AHalfClassIsCompletedWithoutAQuestion) {
  InVisit([](TEditShowForm& form) {
    TDataSet& classes = *DataModule1->VisitResultsTable;
    const int before = classes.RecordCount();
    classes.First();
    classes.Edit();
    // Emptied straight in the table, past the dialog, to leave a row with a class but no horse.
    for (const char* field : {"DudidNum", "PrizeMoney", "ClassFee"}) classes.FieldByName(field).Clear();
    classes.Post();
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.DudidEdit, "Star");
      Type(*dialog.PlaceEdit, "3");
      // Filling in a missing horse makes no second class, so no question is registered for this Ok
      // and the number of rows stays the same.
      Click(*dialog.OkBtn);
    });
    Click(Find(form, "EditClassBtn"));
    EXPECT_EQ(classes.RecordCount(), before);
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

TEST_F(Slips, AClassWithoutAPlaceIsKeptToo) {
  InVisit([](TEditShowForm& form) {
    TDataSet& classes = *DataModule1->VisitResultsTable;
    const int before = classes.RecordCount();
    classes.First();
    classes.Edit();
    classes.FieldByName("Place").Clear();
    classes.Post();
    // Taken before the dialog opens, since the question names the row as it was.
    const std::string old = TBook::NameOfRow(classes);
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassEdit, "Barrels");
      Type(*dialog.DudidEdit, "Star");
      Click(*dialog.OkBtn);
    });
    ExpectMessage(Format(LoadStr(txKeepBoth), old), mbYes);
    Click(Find(form, "EditClassBtn"));
    EXPECT_EQ(classes.RecordCount(), before + 1);
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

// Change, for one who meant Add.
TEST_F(Slips, AnotherClassOrCostOverAnOldOneLeavesBoth) {
  DataModule1->UserShowTable->First();
  InVisit([](TEditShowForm& form) {
    // Works on the first row each time; First is called here because reading rows for a comparison
    // leaves the table at its end. Without an old name no question may come; with one, Yes keeps
    // the old row and adds the new one at the end, and No overwrites it.
    const auto change = [&](TDataSet& rows, std::vector<std::string> typed, const char* old = nullptr,
                            TMsgButton answer = mbYes) {
      Answer(std::function<void(TVisitRowForm&)>([typed](TVisitRowForm&) {
        for (const std::string& one : typed) TypeText(one), TypeKey(VK_TAB);
        TypeKey(VK_RETURN);
      }));
      if (old) ExpectMessage(Format(LoadStr(txKeepBoth), old), answer);
      rows.First();
      Click(Find(form, &rows == DataModule1->VisitCostsTable ? "EditCostBtn" : "EditClassBtn"));
    };
    TDataSet &classes = *DataModule1->VisitResultsTable, &costs = *DataModule1->VisitCostsTable;
    // The class alone is typed, so Barrels becomes Trail without a question.
    change(classes, {"Trail"});
    EXPECT_EQ(Classes(), "Trail Fox 1, Poles Fox 1, Trail Fox 1") << "a correction";
    change(classes, {"Barrels", "Star"}, "Trail, Fox");
    EXPECT_EQ(Classes(), "Trail Fox 1, Poles Fox 1, Trail Fox 1, Barrels Star 1");
    change(classes, {"Poles", "Star"}, "Trail, Fox", mbNo);
    EXPECT_EQ(Classes(), "Poles Star 1, Poles Fox 1, Trail Fox 1, Barrels Star 1");
    change(classes, {"", "Fox", "", "", "7"});  // the horse and its prize
    EXPECT_EQ(Classes(), "Poles Fox 1, Poles Fox 1, Trail Fox 1, Barrels Star 1") << "a correction";
    // A horse typed with a place asks, while the horse with a prize above did not. This No turns
    // the first row into Poles Star; the two changes after it are answered Yes and make six rows
    // of four.
    change(classes, {"", "Star", "2"}, "Poles, Fox", mbNo);  // the same class on her other horse
    change(classes, {"Barrels", "Star"}, "Poles, Star");     // the same horse in another class, no places yet
    change(classes, {"Poles", "Fox"}, "Poles, Star");        // another horse in the same one
    // Class and horse are typed but are the same as before, so the new place counts as a
    // correction.
    change(classes, {"Poles", "Star", "3"});
    EXPECT_EQ(classes.RecordCount(), 6) << "a correction";
    EXPECT_EQ(Rows(classes, "PrizeMoney"), "7, , , , , ") << "the others have not won it";
    form.PageControl1->SetActivePageIndex(1);
    Settle();
    change(costs, {"Hay", "5"}, "Fuel");
    EXPECT_EQ(Rows(costs, "Category;Cost"), "Fuel 10, Hay 5");
    change(costs, {"", "11"});  // a correction
    // The same category typed again with another amount does ask, unlike the same class and horse
    // above.
    change(costs, {"Fuel", "12"}, "Fuel");
    EXPECT_EQ(Rows(costs, "Category;Cost"), "Fuel 11, Hay 5, Fuel 12") << "there and back";
    Click(*form.OkBtn);
  });
  EXPECT_EQ(DataModule1->ResultsTable->RecordCount(), 6);
}

// As many have ridden there, if she has passed their number; what she has typed is hers, also where it is the same.
TEST_F(Slips, AClassThatIsKeptBesideAnotherIsWhole) {
  InVisit([](TEditShowForm& form) {
    TDataSet& classes = *DataModule1->VisitResultsTable;
    classes.First();
    classes.Edit();
    classes.SetFieldValues("Place;NumRiders;ClassPoints;PrizeMoney;JudgeNum1", {2, 9, 5, 7, 1});
    classes.Post();
    const std::string old = TBook::NameOfRow(classes);
    // The second text repeats place 2 and points 5 of the old row, to show that values count as
    // typed even where they are equal.
    for (const char* typed : {"Barrels\tStar\t3\t\t\t\t4", "Barrels\tStar\t2\t\t\t\t5"}) {
      // The Tabs run over class, horse, place, riders, prize and one more field to the points. In
      // the first round place 3 and points 4 are typed, and the 9 riders come from the old row:
      // Barrels 3 9 4, no prize, then 3 and 4 again for the judge.
      Answer<TEditClassInShowForm>([=](TEditClassInShowForm&) { TypeText(std::string(typed) + "\r"); });
      ExpectMessage(Format(LoadStr(txKeepBoth), old), mbYes);
      classes.First();
      Click(Find(form, "EditClassBtn"));
    }
    EXPECT_EQ(Rows(classes, "ClassName;Place;NumRiders;ClassPoints;PrizeMoney;JudgePlace1;JudgePoints1"),
              "Poles 2 9 5 7  , Barrels 3 9 4  3 4, Barrels 2 9 5  2 5");
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
}

// --- When the program has to end in the middle of a visit ------------------------------------------------------------

// Whatever she has begun with.
TEST_F(Slips, PointsAloneWaitToo) {
  DataModule1->UserShowTable->First();
  InVisit([](TEditShowForm&) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassPointEdit, "4.5");
      // From here on Answer accepts that the dialog has no result, since there is nobody to ask.
      EndWithoutAsking();
    });
    TypeKey('A', {ssAlt});
  });
  EndSession();
  ExpectUnsaved("Autumn Cup, 5/1/2004");
  Answer<TEditShowForm>([](TEditShowForm&) {
    EXPECT_THAT(Rows(*DataModule1->VisitResultsTable, "ClassPoints"), testing::HasSubstr("4.5"));
    ExpectMessage(txSaveChanges, mbNo);
    TypeKey(VK_ESCAPE);
  });
  Click(*MainForm->ShowBtn);
  Settle();
}

TEST_F(Slips, AVisitThatWasBeingWrittenAtTheEndOfTheSessionWaitsForItsRider) {
  DataModule1->UserShowTable->First();
  const std::string before = Book();
  InVisit([](TEditShowForm& form) {
    ExpectMessage(txDelete, mbYes);
    // Deletes Barrels, the first row, so that the waiting visit holds a deletion, a change and a
    // half-written class at once.
    TypeKey('D', {ssAlt});
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.PlaceEdit, "2");
      Type(*dialog.PrizeMoneyEdit, "12.5");
      Click(*dialog.OkBtn);
    });
    Click(Find(form, "EditClassBtn"));
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassEdit, "B");
      Type(*dialog.DudidEdit, "S");
      // The Tab in Type has led from the horse to the place. The 12 is left without a Tab or Ok,
      // and has to wait with the rest.
      TypeText("12");  // the place; the number of riders would have come next
      EndWithoutAsking();
    });
    TypeKey('A', {ssAlt});
  });
  EndSession();
  EXPECT_EQ(Book(), before) << "nothing is stored that was not saved";

  // Used for both returns: after the second end of a session the three classes must read the same
  // as after the first. The typed places 2 and 12 stand for the judge as well, while Trail, which
  // was not touched, has no judge's place.
  const auto come_back = [](std::function<void(TEditShowForm&)> work) {
    ExpectUnsaved("Autumn Cup, 5/1/2004");
    Answer<TEditShowForm>([work](TEditShowForm& form) {
      EXPECT_EQ(form.ShowTitle->Caption() + " " + form.DateLabel->Caption(), "Autumn Cup 5/1/2004");
      EXPECT_EQ(Rows(*DataModule1->VisitResultsTable, "ClassName;DudidName;Place;JudgePlace1;PrizeMoney"),
                "Poles Fox 2 2 12.5, Trail Fox 1  , Barrels Star 12 12 ");
      work(form);
    });
    Click(*MainForm->ShowBtn);
    Settle();
    EXPECT_THAT(TakeErrors(), testing::IsEmpty());
  };
  come_back([](TEditShowForm& form) {
    form.PageControl1->SetActivePageIndex(1);
    Settle();
    Answer<TEditCategoryInShowForm>([](TEditCategoryInShowForm& dialog) {
      Type(*dialog.CategoryEdit, "Hay");
      TypeText("7.5");
      EndWithoutAsking();
    });
    Click(Find(form, "AddCostBtn"));
  });
  EndSession();
  come_back([](TEditShowForm& form) {
    ExpectMessage(txPlaceTooHigh);  // as the class's own Ok would say
    Click(*form.OkBtn);
    EXPECT_TRUE(form.ResultGrid->Focused());
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      // The first Ok objects to 12. With 3 typed it objects again, now because of the number of
      // riders, until 14 is typed there.
      for (const TTextNumber told : {txPlaceTooHigh, txPlaceAboveRiders}) {
        ExpectMessage(told);
        Click(*dialog.OkBtn);
        EXPECT_TRUE(dialog.PlaceEdit->Focused());
        TypeText("3");
      }
      Type(*dialog.NumRidersEdit, "14");
      Click(*dialog.OkBtn);
    });
    TypeKey('C', {ssAlt});
    Click(*form.OkBtn);
  });
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName;DudidName;Place;JudgePlace1;PrizeMoney"),
            "Poles Fox 2 2 12.5, Trail Fox 1  , Barrels Star 3 3 ");
  EXPECT_EQ(Rows(*DataModule1->UserCostsTable, "Cost"), "10, 7.5");
  EXPECT_FALSE(FindUnsavedVisit(1));
}

TEST_F(Slips, WhenTheDesktopGoesTheVisitWaitsForItsRider) {
  Answer<TEditShowForm>([](TEditShowForm& form) {
    Click(*form.OneJudgePerClassEdit);
    // A death test: std::exit runs in a child process, which leaves the waiting visit behind, and
    // the test itself goes on with its window open. Its own Cancel and No do not remove what the
    // child has left, as the check below shows.
    EXPECT_EXIT(std::exit(1), testing::ExitedWithCode(1), "");
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->EditBtn);
  EXPECT_TRUE(FindUnsavedVisit(1));

  // What she gives up is not offered again.
  Click(*ShowResultsForm->ExitBtn);
  ExpectUnsaved("Spring Fair, 6/1/2004");
  Answer<TEditShowForm>([](TEditShowForm& form) {
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
  // Opening the window offers the visit; once she has said No to saving it, what was waiting is
  // gone.
  OpenShows();
  EXPECT_FALSE(FindUnsavedVisit(1));
}

TEST_F(Slips, APowerCutTakesNoClassOfAVisit) {
  InVisit([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassEdit, "B");
      Type(*dialog.DudidEdit, "S");
      Type(*dialog.PlaceEdit, "2");
      Type(*dialog.NumRidersEdit, "14");
      Click(*dialog.OkBtn);
    });
    TypeKey('A', {ssAlt});
    // Asserted, not expected, because the next line reads the first of these files. The class is
    // on disk once its own Ok is clicked, before the visit is saved.
    ASSERT_EQ(UnsavedFiles().size(), 1u);
    EXPECT_THAT(ReadFile(UnsavedFiles()[0]), testing::HasSubstr("A R 0 ClassNum 1"));
    ExpectMessage(txDelete, mbYes);
    // With the new class deleted, the visit is again as it is stored, so there is nothing left to
    // keep a file for.
    TypeKey('D', {ssAlt});
    EXPECT_TRUE(UnsavedFiles().empty()) << "and brings none back";
    Click(*form.OkBtn);
  });
  EXPECT_TRUE(UnsavedFiles().empty());
}

TEST_F(Slips, WhenTheDesktopGoesTheClassWaitsAlong) {
  for (const bool begun : {false, true}) {
    InVisit([=](TEditShowForm& form) {
      Click(*form.OneJudgePerClassEdit);
      Answer<TEditClassInShowForm>([=](TEditClassInShowForm& dialog) {
        if (begun) Type(*dialog.ClassEdit, "B");
        // A judge's place alone makes no row: the visit waits with as many rows as it had, and
        // with one more if a class was typed. The click on the box is a change of its own, so a
        // visit waits in both rounds.
        Type(*dialog.JudgePlaceEdit, "4");
        dialog.ClassFeeEdit->SetFocus();
        TypeText("1,");  // which is no amount yet
        EXPECT_EXIT(std::exit(1), testing::ExitedWithCode(1), "");
        ExpectMessage(txSaveChanges, mbNo);
        Click(*dialog.CancelBtn);
      });
      TypeKey('A', {ssAlt});
      ExpectMessage(txSaveChanges, mbNo);
      Click(*form.CancelBtn);
    });
    const std::optional<TUnsavedVisit> visit = FindUnsavedVisit(1);
    ASSERT_TRUE(visit);
    EXPECT_EQ(visit->After.size(), visit->Before.size() + begun);
    if (begun) {
      const auto is_new = [](const TVisitRow& row) { return row.Table == 'R' && row.Number == 0; };
      const auto row = std::ranges::find_if(visit->After, is_new);
      ASSERT_NE(row, visit->After.end());
      EXPECT_EQ(row->Values.at("JudgePlace1"), 4);
      // "1," cannot be read as an amount, so the row must go without a fee and still keep its
      // other values.
      EXPECT_FALSE(row->Values.contains("ClassFee"));
    }
    // Clears what the child process of this round has left, so that the next round finds its own
    // visit.
    DeleteUnsavedFiles(1);
  }
}

// Nor is half a name stored in the list behind New.
TEST_F(Slips, WhenTheDesktopGoesAHorseKeepsItsName) {
  // Reads through a table of its own, so that a name still being typed in the open list shows up
  // just if it has been stored.
  const auto horses = [] {
    const TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName("DudidData");
    table->SetTableName("Horses");
    table->Open();
    return Rows(*table, "Dudid");
  };
  const std::string before = horses();
  InVisit([&](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([&](TEditClassInShowForm& dialog) {
      Answer<TDudidForm>([&](TDudidForm& list) {
        TypeText("Nov");
        EXPECT_EXIT(std::exit(1), testing::ExitedWithCode(1), "");
        EXPECT_EQ(horses(), before);
        Click(*list.CancelBtn);
        Click(*list.ExitBtn);
      });
      Click(*dialog.NewDudidBtn);
      Click(*dialog.CancelBtn);
    });
    TypeKey('A', {ssAlt});
    Click(*form.CancelBtn);
  });
}

TEST_F(Slips, AWaitingVisitThatWasTakenBackDoesNotReturn) {
  // Each call turns the tick round. The first leaves the box empty, which differs from the stored
  // visit and waits in one file; the second, on the visit that came back, puts the tick in again,
  // so nothing differs and no file is left.
  const auto tick_and_end = [](TEditShowForm& form) {
    Click(*form.OneJudgePerClassEdit);
    EndWithoutAsking();
  };
  InVisit(tick_and_end);
  EndSession();
  EXPECT_EQ(UnsavedFiles().size(), 1u);
  ExpectUnsaved("Spring Fair, 6/1/2004");
  Answer<TEditShowForm>(tick_and_end);
  Click(*MainForm->ShowBtn);
  Settle();
  EndSession();
  EXPECT_TRUE(UnsavedFiles().empty());
}

TEST_F(Slips, ANewVisitThatWaitedGetsAnotherDateWhereItsOwnIsTaken) {
  Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("7/1/2004\r"); });
  // Enter alone takes the show that is marked, Spring Fair, as the message after the session
  // confirms.
  Answer<TGetShowNameForm>([](TGetShowNameForm&) { TypeText("\r"); });
  Answer<TEditShowForm>([](TEditShowForm& form) {
    Click(*form.OneJudgePerClassEdit);
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassEdit, "B");
      Type(*dialog.DudidEdit, "S");
      Click(*dialog.OkBtn);
    });
    TypeKey('A', {ssAlt});
    EndWithoutAsking();
  });
  Click(*ShowResultsForm->NewBtn);
  EndSession();
  // Another visit takes the day while the first one waits. Ok on the waiting visit must then tell
  // of it and ask for another date before it saves.
  Write(Day(7, 1), 1, {Result(3)});
  ExpectUnsaved("Spring Fair, 7/1/2004");
  Answer<TEditShowForm>([](TEditShowForm& form) {
    ExpectMessage(txShowOnDate);
    Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("7/2/2004\r"); });
    Click(*form.OkBtn);
  });
  Click(*MainForm->ShowBtn);
  Settle();
  EXPECT_THAT(TakeErrors(), testing::IsEmpty());
  EXPECT_EQ(Rows(*DataModule1->UserShowTable, "Date;ShowNum;OneJudgePerClass"),
            "5/1/2004 1 True, 6/1/2004 2 True, 7/1/2004 1 True, 7/2/2004 2 False");
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName;DudidName"), "Barrels Star");
}

// --- Two copies of the program ---------------------------------------------------------------------------------------

TEST_F(Slips, TheArrowsReachEveryVisitWhateverAnotherCopyDeletes) {
  for (int day = 2; day <= 4; ++day) Write(Day(6, day), 1, {Result(1)});
  DataModule1->UserShowTable->First();
  for (int i = 0; i < 2; ++i) Click(*ShowResultsForm->NextBtn);
  const TOwned<TEngineTable> other(new TEngineTable(nullptr));
  other->SetDatabaseName("DudidData");
  other->SetTableName("UserShows");
  other->Open();
  // The window stands on 6/2, two steps behind 5/1, when the other table deletes its first two
  // rows, 5/1 and 6/1. Delete moves on to the next row by itself, so no step is needed between.
  // Prev then has nowhere to go and must be disabled.
  for (int i = 0; i < 2; ++i) other->Delete();
  Click(*ShowResultsForm->PrevBtn);
  EXPECT_EQ(ShowResultsForm->DateSelector->Text(), "6/2/2004");
  EXPECT_FALSE(ShowResultsForm->PrevBtn->Enabled());
  for (int i = 0; i < 2; ++i) Click(*ShowResultsForm->NextBtn);
  EXPECT_EQ(ShowResultsForm->DateSelector->Text(), "6/4/2004");
  EXPECT_FALSE(ShowResultsForm->NextBtn->Enabled());
}

}  // namespace
