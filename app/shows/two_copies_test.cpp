// Anna writes in this copy of the program while her mother works on the same book in another one, or while the disk is
// full.
#include "app/book/book_testing.h"
#include "app/common/settings.h"
#include "app/lists/list_editors.h"
#include "app/shows/class_result.h"
#include "app/shows/show_editor.h"
#include "app/shows/shows_testing.h"
#include "controls/edit/lookup_combo.h"
#include "controls/grid/data_grid.h"
#include "db/cursor/processes_testing.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/os_file.h"
#include "platform/core/resources.h"
#include "platform/ui/window.h"

namespace {

struct TwoCopies : TShowsTest {
  void SetUp() override {
    TShowsTest::SetUp();
    BeginBook();
    OpenShows();
  }
  void TearDown() override { SetWriteHook(nullptr); }

  // Spring Fair with two classes, and a County Fair that nobody has been to.
  static void BeginBook() {
    TDataModule1& book = *DataModule1;
    while (!book.UserShowTable->IsEmpty()) book.DeleteCurrentVisit();
    book.ShowTable->CancelRange();
    if (!book.ShowTable->Locate("Show", {"County Fair"}))
      Insert(*book.ShowTable, {{"Show", "County Fair"}, {"UsedNum", 0}});
    Write(Day(6, 1), 2, {Result(1), Result(2)}, {{{"CostNum", 2}, {"Cost", 10}}});
  }
  static TValues Result(int class_num) { return {{"ClassNum", class_num}, {"DudidNum", 1}}; }

  // "6/1/2004 Spring Fair: Barrels, Poles; "
  static std::string Book() {
    TDataModule1& book = *DataModule1;
    std::string text;
    for (book.UserShowTable->First(); !book.UserShowTable->Eof(); book.UserShowTable->Next())
      text += book.UserShowTableDate->AsString() + " " + book.ShowTableShow->AsString() + ": " +
              Rows(*book.ResultsTable, "ClassName") + "; ";
    return text;
  }

  // --- The other copy ------------------------------------------------------------------------------------------------
  using TWork = std::function<void(TTestBook&)>;
  static void Meanwhile(const TWork& work) {
    TWorker worker([&] {
      Sessions().CloseAll();
      TTestBook& mother = *new TTestBook(DataDir);
      mother.UserTable->FindKey({"Anna"});
      work(mother);
    });
    EXPECT_TRUE(worker.Wait());
  }
  static void WriteThere(TTestBook& mother, TDateTime day, const TValues& result) {
    mother.NewVisit(day, 1);
    mother.Insert(*mother.VisitResultsTable, result);
    mother.SaveVisit();
  }
  static void AddThere(TTestBook& mother) {
    mother.ChangeVisit();
    mother.Insert(*mother.VisitResultsTable, Result(3));
    mother.SaveVisit();
  }

  // --- The visit editor ----------------------------------------------------------------------------------------------
  // One of its ways out that save the visit.
  struct TWay {
    const char* name;
    bool asks;
    void (*leave)(TEditShowForm&);
  };
  static constexpr TWay Ways[] = {{"Save", false, [](TEditShowForm& form) { Click(*form.OkBtn); }},
                                  {"Cancel", true, [](TEditShowForm& form) { Click(*form.CancelBtn); }},
                                  {"Escape", true, [](TEditShowForm&) { TypeKey(VK_ESCAPE); }},
                                  {"close box", true, [](TEditShowForm& form) { PressCloseBox(form); }}};

  // Writes a third class into the stored visit, or the first one into a new one of County Fair on 7/1.
  static void WriteVisit(bool is_new, std::function<void(TEditShowForm&)> work) {
    if (is_new) {
      Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("7/1/2004\r"); });
      Answer<TGetShowNameForm>([](TGetShowNameForm&) { TypeText("county\r"); });
    }
    AnswerModal([work](TCustomForm& window) {
      auto& form = dynamic_cast<TEditShowForm&>(window);
      Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
        Type(*dialog.ClassEdit, "T");
        Type(*dialog.DudidEdit, "S");
        Click(*dialog.OkBtn);
      });
      Click(*form.AddClassBtn);
      work(form);
    });
    Click(is_new ? *ShowResultsForm->NewBtn : *ShowResultsForm->EditBtn);
  }

  // Where the editor has not closed, she presses Save once more.
  static void SaveAgain(
      TEditShowForm& form, const std::function<void()>& before = [] {}) {
    Post(&form, [&form, before] {
      if (form.ModalResult() != mrNone || Screen().ActiveForm() != &form) return SaveAgain(form, before);
      before();
      Click(*form.OkBtn);
      if (form.ModalResult() != mrNone) return;
      ADD_FAILURE() << "it cannot be saved";
      DataModule1->CancelVisit();
      form.SetModalResult(mrCancel);
    });
  }
};

TEST_F(TwoCopies, WhoOnlyLooksIntoTheListBehindNewKeepsHerHorse) {
  Answer<TEditShowForm>([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      const std::string horse = dialog.DudidEdit->Text();
      Answer<TDudidForm>([](TDudidForm& list) {
        Meanwhile([](TTestBook& mother) { mother.Add(*mother.HorsesTable, "Thunder"); });
        Click(*list.ExitBtn);
      });
      Click(*dialog.NewDudidBtn);
      EXPECT_EQ(dialog.DudidEdit->Text(), horse);
      Click(*dialog.CancelBtn);
    });
    Click(Find(form, "EditClassBtn"));
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->EditBtn);
}

TEST_F(TwoCopies, WhatSheWritesIsSavedWhateverTheOtherOneDoes) {
  const auto day = [] {
    ExpectMessage(txShowOnDate);
    Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("7/9/2004\r"); });
  };
  const auto name = [] {
    ExpectMessage(txShowGone);
    Answer<TGetShowNameForm>([](TGetShowNameForm&) { TypeText("autumn\r"); });
  };
  const auto gone = [] { ExpectMessage(txVisitGoneButWritten); };

  const TWork take_day = [](TTestBook& mother) { WriteThere(mother, Day(7, 1), Result(2)); };
  const TWork delete_name = [](TTestBook& mother) {
    mother.ShowTable->CancelRange();
    mother.ShowTable->Locate("Show", {"County Fair"});
    mother.DeleteListRow(*mother.ShowTable);
  };
  const TWork delete_visit = [](TTestBook& mother) { mother.DeleteCurrentVisit(); };
  const struct {
    const char* What;
    bool IsNew;
    std::vector<TWork> Meanwhile;
    std::vector<std::function<void()>> Asked;
    const char* Book;
  } cases[] = {{"takes the day",
                true,
                {take_day},
                {day},
                "6/1/2004 Spring Fair: Barrels, Poles; 7/1/2004 Autumn Cup: Poles; 7/9/2004 County Fair: Trail; "},
               {"deletes the name",
                true,
                {delete_name},
                {name},
                "6/1/2004 Spring Fair: Barrels, Poles; 7/1/2004 Autumn Cup: Trail; "},
               {"takes the day and deletes the name",
                true,
                {take_day, delete_name},
                {day, name},
                "6/1/2004 Spring Fair: Barrels, Poles; 7/1/2004 Autumn Cup: Poles; 7/9/2004 Autumn Cup: Trail; "},
               {"adds a class", false, {AddThere}, {}, "6/1/2004 Spring Fair: Barrels, Poles, Trail, Trail; "},
               {"deletes the visit", false, {delete_visit}, {gone}, "6/1/2004 Spring Fair: Barrels, Poles, Trail; "},
               {"puts another one in its place",
                false,
                {delete_visit, [](TTestBook& mother) { WriteThere(mother, Day(6, 1), Result(2)); }},
                {gone, day},
                "6/1/2004 Autumn Cup: Poles; 7/9/2004 Spring Fair: Barrels, Poles, Trail; "}};
  std::size_t turn = 0;
  for (const auto& one : cases)
    for (int i = 0; i < 2; ++i) {
      const TWay& way = Ways[turn++ % std::size(Ways)];
      SCOPED_TRACE(std::string(one.What) + ", " + way.name);
      WriteVisit(one.IsNew, [&](TEditShowForm& form) {
        for (const TWork& work : one.Meanwhile) Meanwhile(work);
        if (way.asks) ExpectMessage(txSaveChanges, mbYes);
        for (const auto& ask : one.Asked) ask();
        way.leave(form);
        SaveAgain(form);
      });
      EXPECT_EQ(Book(), one.Book);
      EXPECT_FALSE(FindUnsavedVisit(1));
      BeginBook();
    }
}

TEST_F(TwoCopies, WhatSheHasChosenAndTheOtherOneDeletesIsNamed) {
  Answer<TEditShowForm>([](TEditShowForm& form) {
    TDataSet& classes = *DataModule1->VisitResultsTable;
    const auto change = [&](const char* edit, const char* text) {
      Answer<TEditClassInShowForm>([=](TEditClassInShowForm& dialog) {
        Type(Find<TWinControl>(dialog, edit), text);
        Click(*dialog.OkBtn);
      });
      Click(Find(form, "EditClassBtn"));
    };
    classes.First();
    change("JudgeEdit", "Hal");
    classes.Last();
    change("DudidEdit", "Star");
    Meanwhile([](TTestBook& mother) {
      for (TmeEngineTable* list : {mother.JudgesTable, mother.HorsesTable}) {
        list->Locate(list == mother.JudgesTable ? "Judge" : "Dudid", {list == mother.JudgesTable ? "Hal" : "Star"});
        mother.DeleteListRow(*list);
      }
    });
    const auto gone = [](const char* names) { ExpectMessage(Format(LoadStr(txRowGone), names)); };
    gone("Judge (Barrels, Fox), Horse (Poles)");
    Click(*form.OkBtn);
    EXPECT_EQ(Rows(classes, "ClassName;DudidName"), "Barrels Fox, Poles ");
    gone("Horse (Poles)");
    Click(*form.OkBtn);
    change("DudidEdit", "Fox");
    Click(*form.OkBtn);
  });
  Click(*ShowResultsForm->EditBtn);
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName;DudidName;JudgeNum1"), "Barrels Fox , Poles Fox ");
}

TEST_F(TwoCopies, AFullDiskClosesNoWindow) {
  for (const TWay& way : Ways) {
    SCOPED_TRACE(way.name);
    WriteVisit(true, [&](TEditShowForm& form) {
      SetWriteHook([](int) { return 0; });
      if (way.asks) ExpectMessage(txSaveChanges, mbYes);
      way.leave(form);
      SaveAgain(form, [] {
        EXPECT_EQ(TakeErrors(), std::vector<std::string>{Format(LoadStr(txNotWritten), DataDir)});
        SetWriteHook(nullptr);
      });
    });
    EXPECT_EQ(Book(), "6/1/2004 Spring Fair: Barrels, Poles; 7/1/2004 County Fair: Trail; ");
    BeginBook();
  }
}

TEST_F(TwoCopies, AVisitThatWaitsIsOfferedInOneOfThem) {
  DataModule1->ChangeVisit();
  TUnsavedVisit visit{Day(6, 1), 2, "Spring Fair", WrittenRows(), {}, {}};
  DataModule1->VisitResultsTable->Delete();
  visit.After = WrittenRows();
  DataModule1->CancelVisit();
  KeepUnsavedVisit(1, visit);
  Click(*ShowResultsForm->ExitBtn);
  {
    const std::optional<TUnsavedVisit> taken = FindUnsavedVisit(1);
    ASSERT_TRUE(taken);
    OpenShows();
    Click(*ShowResultsForm->ExitBtn);
  }
  ExpectMessage(Format(LoadStr(txVisitUnsaved), "Spring Fair, 6/1/2004"));
  Answer<TEditShowForm>([](TEditShowForm& form) { Click(*form.OkBtn); });
  OpenShows();
  EXPECT_EQ(Book(), "6/1/2004 Spring Fair: Barrels; ");
}

TEST_F(TwoCopies, NobodyPrintsTheShowOfARiderWhoIsGone) {
  Meanwhile([](TTestBook& mother) { mother.DeleteCurrentUser(); });
  Click(*ShowResultsForm->PrintBtn);
  EXPECT_EQ(TakeErrors(), std::vector<std::string>{LoadStr(txUserGone)});
  EXPECT_FALSE(ShowResultsForm);
}

// As with a page and a photo: what has been saved meanwhile is looked at first.
TEST_F(TwoCopies, AShowIsDeletedWithWhatSheHasSeenOnly) {
  const struct {
    const char* What;
    TWork Meanwhile;
    bool Goes;
  } cases[] = {{"adds a class", AddThere, false},
               {"adds a cost",
                [](TTestBook& mother) {
                  mother.ChangeVisit();
                  mother.Insert(*mother.VisitCostsTable, {{"CostNum", 3}, {"Cost", 5}});
                  mother.SaveVisit();
                },
                false},
               {"corrects a place",
                [](TTestBook& mother) {
                  mother.ChangeVisit();
                  mother.VisitResultsTable->Edit();
                  mother.Set(*mother.VisitResultsTable, {{"NumRiders", 9}});
                  mother.SaveVisit();
                },
                false},
               {"writes another visit", [](TTestBook& mother) { WriteThere(mother, Day(5, 1), Result(1)); }, true}};
  const auto press_delete = [](const std::function<void()>& meanwhile) {
    AnswerModal([meanwhile](TCustomForm& question) {
      meanwhile();
      Click(*dynamic_cast<TMsgForm&>(question).YesBtn);
    });
    Click(*ShowResultsForm->DelBtn);
  };
  const auto is_there = [] { return DataModule1->HasVisit(Day(6, 1)); };
  for (const auto& one : cases)
    for (const bool asked : {false, true}) {
      SCOPED_TRACE(std::string(one.What) + (asked ? " while the question is open" : " before the question"));
      DataModule1->UserShowTable->Last();
      if (!asked) Meanwhile(one.Meanwhile);
      const auto act = [&] {
        if (asked) Meanwhile(one.Meanwhile);
        if (!one.Goes) ExpectMessage(txRowChanged);
      };
      press_delete(act);
      EXPECT_EQ(is_there(), !one.Goes);
      if (!one.Goes) press_delete([] {});
      EXPECT_FALSE(is_there()) << "she has seen it now";
      BeginBook();
    }
}

// It lay behind hers.
TEST_F(TwoCopies, AWindowThatComesBackShowsWhatIsNew) {
  const auto come_back = [](const TWork& meanwhile) {
    ActiveInput(false);
    Meanwhile(meanwhile);
    ActiveInput(true);
    Settle();
  };
  EXPECT_FALSE(ShowResultsForm->NextBtn->Enabled());
  come_back([](TTestBook& mother) { WriteThere(mother, Day(7, 1), Result(2)); });
  EXPECT_EQ(ShowResultsForm->ShowTitleLabel->Caption(), "Spring Fair") << "nothing changes under her hands";
  EXPECT_TRUE(ShowResultsForm->NextBtn->Enabled());
  for (int i = 0; i < 2; ++i) Click(*ShowResultsForm->NextBtn), clock.Advance(1000);  // the first reads the list anew
  EXPECT_EQ(DataModule1->UserShowTableDate->AsDateTime(), Day(7, 1));
}

}  // namespace
