// Anna writes in this copy of the program while her mother works on the same book in another one, or while the disk is
// full.
#include "app/book/book_testing.h"
#include "app/common/settings.h"
#include "app/lists/list_editors.h"
#include "app/shows/class_result.h"
#include "app/shows/show_editor.h"
#include "app/shows/show_pickers.h"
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
  // Also runs after a test that stopped halfway, so its full disk does not last into the next one.
  void TearDown() override { SetWriteHook(nullptr); }

  // Spring Fair with two classes, and a County Fair that nobody has been to.
  static void BeginBook() {
    TDataModule1& book = *DataModule1;
    while (!book.UserShowTable->IsEmpty()) book.DeleteCurrentVisit(book.StoredVisit());
    // Locate has to search all shows, not only those within a range.
    book.ShowTable->CancelRange();
    // Some tests call this again after each pass. Only visits are deleted above, so the show may
    // still be there and must not be added twice.
    if (!book.ShowTable->Locate("Show", {"County Fair"}))
      Insert(*book.ShowTable, {{"Show", "County Fair"}, {"UsedNum", 0}});
    // Show 2 is Spring Fair; classes 1 and 2 are Barrels and Poles, and class 3, used further
    // down, is Trail.
    Write(Day(6, 1), 2, {Result(1), Result(2)}, {{{"CostNum", 2}, {"Cost", 10}}});
  }
  static TValues Result(int class_num) { return {{"ClassNum", class_num}, {"DudidNum", 1}}; }

  // "6/1/2004 Spring Fair: Barrels, Poles; "
  static std::string Book() {
    // Show name and results are read at each step for the visit that UserShowTable stands on. The
    // walk leaves that table behind its last visit.
    TDataModule1& book = *DataModule1;
    std::string text;
    for (book.UserShowTable->First(); !book.UserShowTable->Eof(); book.UserShowTable->Next())
      text += book.UserShowTableDate->AsString() + " " + book.ShowTableShow->AsString() + ": " +
              Rows(*book.ResultsTable, "ClassName") + "; ";
    return text;
  }

  // --- The other copy ------------------------------------------------------------------------------------------------
  using TWork = std::function<void(TTestBook&)>;
  // Runs work on a second book over the same directory and waits for its end. To the test it is
  // one finished step between two of Anna's, so the outcome does not depend on timing.
  static void Meanwhile(const TWork& work) {
    TWorker worker([&] {
      // Closed before the second book is made, so that it opens the data for itself.
      Sessions().CloseAll();
      TTestBook& mother = *new TTestBook(DataDir);
      mother.UserTable->FindKey({"Anna"});
      work(mother);
    });
    EXPECT_TRUE(worker.Wait());
  }
  // Adds Trail to the visit on which the other book stands, so that book must have its user and
  // visit chosen already.
  static void AddThere(TTestBook& mother) {
    mother.ChangeVisit();
    mother.Insert(*mother.VisitResultsTable, Result(3));
    mother.SaveVisit();
  }

  // --- The visit editor ----------------------------------------------------------------------------------------------
  // One of its ways out that save the visit.
  struct TWay {
    const char* name;
    // Whether the editor asks txSaveChanges on this way out. The test must then have a Yes ready
    // before it leaves.
    bool asks;
    void (*leave)(TEditShowForm&);
  };
  static constexpr TWay Ways[] = {{"Save", false, [](TEditShowForm& form) { Click(*form.OkBtn); }},
                                  {"Cancel", true, [](TEditShowForm& form) { Click(*form.CancelBtn); }},
                                  {"Escape", true, [](TEditShowForm&) { TypeKey(VK_ESCAPE); }},
                                  {"close box", true, [](TEditShowForm& form) { PressCloseBox(form); }}};

  // Writes a third class into the stored visit, or the first one into a new one of County Fair on 7/1.
  static void WriteVisit(bool is_new, std::function<void(TEditShowForm&)> work) {
    // Only a new visit asks for date and show. All answers are set up here, before the click at
    // the end that brings up the windows.
    if (is_new) {
      Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("7/1/2004\r"); });
      Answer<TGetShowNameForm>([](TGetShowNameForm& form) {
        DataModule1->ShowTable->Locate("Show", {"County Fair"});
        Click(*form.OkBtn);
      });
    }
    AnswerModal([work](TCustomForm& window) {
      auto& form = dynamic_cast<TEditShowForm&>(window);
      // Has to be ready before AddClassBtn is clicked, since the click returns only when the
      // dialog is closed.
      Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
        // One letter is enough for the lookup to complete the entry: T becomes Trail, as the tests
        // read back from the book.
        Type(*dialog.ClassEdit, "T");
        Type(*dialog.DudidEdit, "S");
        Click(*dialog.OkBtn);
      });
      Click(*form.AddClassBtn);
      work(form);
    });
    // Opens the editor and returns when it has closed, so the caller can look at the book right
    // afterwards.
    Click(is_new ? *ShowResultsForm->NewBtn : *ShowResultsForm->EditBtn);
  }

  // Where the editor has not closed, she presses Save once more.
  static void SaveAgain(
      TEditShowForm& form, const std::function<void()>& before = [] {}) {
    // Being posted, this runs after the click or key that is still being handled. While the editor
    // is closing or another window is in front, it posts itself again and looks later.
    Post(&form, [&form, before] {
      if (form.ModalResult() != mrNone || Screen().ActiveForm() != &form) return SaveAgain(form, before);
      // Runs between the failed save and the next one, the moment to check the error or to remove
      // its cause.
      before();
      Click(*form.OkBtn);
      if (form.ModalResult() != mrNone) return;
      ADD_FAILURE() << "it cannot be saved";
      // Gives the visit up and closes the editor; otherwise the modal window would stay open and
      // the test would hang instead of failing.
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
        // The list changes while it is open, but Anna picks nothing from it, so her dialog must
        // keep the horse it had.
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
  for (const TWay& way : Ways)
    for (const bool deletes : {false, true}) {
      SCOPED_TRACE(way.name);
      WriteVisit(false, [&](TEditShowForm& form) {
        // The other copy acts while Anna's third class is entered but not yet saved.
        Meanwhile(deletes ? [](TTestBook& mother) { mother.DeleteCurrentVisit(); } : AddThere);
        if (way.asks) ExpectMessage(txSaveChanges, mbYes);
        way.leave(form);
        // With the visit deleted, the first save reports it and leaves the editor open; the second
        // one writes the visit again.
        if (deletes)
          SaveAgain(form, [] { EXPECT_EQ(TakeErrors(), std::vector<std::string>{LoadStr(txVisitGoneButWritten)}); });
      });
      // If the other copy added its own Trail, both stay, hers and Anna's. If it deleted the
      // visit, Anna's three classes are all there.
      EXPECT_EQ(Book(), std::string("6/1/2004 Spring Fair: Barrels, Poles, Trail") + (deletes ? "; " : ", Trail; "));
      BeginBook();
    }
}

TEST_F(TwoCopies, WhatSheHasChosenAndTheOtherOneDeletesIsNamed) {
  Answer<TEditShowForm>([](TEditShowForm& form) {
    TDataSet& classes = *DataModule1->VisitResultsTable;
    // Edits the row on which VisitResultsTable stands, so the caller moves there first.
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
    // Deletes Hal and Star from the lists after Anna has chosen them but before she saves.
    Meanwhile([](TTestBook& mother) {
      for (TmeEngineTable* list : {mother.JudgesTable, mother.HorsesTable}) {
        list->Locate(list == mother.JudgesTable ? "Judge" : "Dudid", {list == mother.JudgesTable ? "Hal" : "Star"});
        mother.DeleteListRow(*list);
      }
    });
    // The first save names both entries and empties them. The second names the horse alone,
    // because a result may go without a judge but not without a horse.
    for (const char* names : {"Judge (Barrels, Fox), Horse (Poles)", "Horse (Poles)"}) {
      Click(*form.OkBtn);
      EXPECT_EQ(TakeErrors(), std::vector<std::string>{Format(LoadStr(txRowGone), names)});
      EXPECT_EQ(Rows(classes, "ClassName;DudidName"), "Barrels Fox, Poles ");
    }
    change("DudidEdit", "Fox");
    Click(*form.OkBtn);
  });
  Click(*ShowResultsForm->EditBtn);
  // JudgeNum1 is empty in both rows, hence the space after each Fox.
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName;DudidName;JudgeNum1"), "Barrels Fox , Poles Fox ");
}

TEST_F(TwoCopies, AShowIsDeletedWithWhatSheHasSeenOnly) {
  AnswerModal([](TCustomForm& question) {
    // The visit grows while the question is on the screen, so Yes would delete a class that Anna
    // has not seen. The deletion is refused and all three classes remain.
    Meanwhile(AddThere);
    ExpectMessage(LoadStr(txDeleteFailed) + "\n" + LoadStr(txRowChanged));
    Click(*dynamic_cast<TMsgForm&>(question).YesBtn);
  });
  Click(*ShowResultsForm->DelBtn);
  EXPECT_EQ(Book(), "6/1/2004 Spring Fair: Barrels, Poles, Trail; ");
}

TEST_F(TwoCopies, AVisitThatWaitedLeavesWhatTheOtherOneHasWritten) {
  WriteVisit(false, [](TEditShowForm& form) {
    ExpectMessage(txDelete, mbYes);
    DataModule1->VisitResultsTable->First();
    Click(Find(form, "DelClassBtn"));
    // Ends the program's work with the editor still open, so the deleted Barrels and the added
    // Trail wait unsaved.
    EndWithoutAsking();
  });
  EndSession();
  Meanwhile([](TTestBook& mother) {
    mother.ChangeVisit();
    // The last stored row is Poles, which Anna has not touched.
    mother.VisitResultsTable->Last();
    mother.VisitResultsTable->Edit();
    mother.VisitResultsTable->FieldByName("NumRiders").SetAsInteger(9);
    mother.VisitResultsTable->Post();
    mother.SaveVisit();
    AddThere(mother);
  });
  ResumeAsking();
  Choose("Users", "Anna");
  Click(*MainForm->ShowBtn);
  // The message and the editor come up during Settle, not during the click, so they can still be
  // announced here.
  ExpectMessage(Format(LoadStr(txVisitUnsaved), "Spring Fair"));
  Answer<TEditShowForm>([](TEditShowForm& form) { Click(*form.OkBtn); });
  Settle();
  // Each side's work survives: Barrels is gone by Anna's hand, Poles has the other copy's 9
  // riders, and there is one Trail from each. The cost is not doubled either.
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName;NumRiders"), "Poles 9, Trail 1, Trail 1");
  EXPECT_EQ(Rows(*DataModule1->UserCostsTable, "Cost"), "10");
}

// Or this copy has stored it, and ended before its file was deleted.
TEST_F(TwoCopies, ANewVisitThatWaitedIsNotMixedIntoTheStoredOneOfItsDay) {
  WriteVisit(true, [](TEditShowForm&) { EndWithoutAsking(); });
  EndSession();
  Meanwhile([](TTestBook& mother) {
    // Without this, Lookup might miss County Fair, and its first result is used unchecked.
    mother.ShowTable->CancelRange();
    mother.NewVisit(Day(7, 1),
                    static_cast<int>(mother.ShowTable->Lookup("Show", {"County Fair"}, "ShowNum")[0].AsInteger()));
    mother.Insert(*mother.VisitResultsTable, Result(3));
    mother.SaveVisit();
  });
  ResumeAsking();
  Choose("Users", "Anna");
  Click(*MainForm->ShowBtn);
  ExpectMessage(Format(LoadStr(txVisitUnsaved), "County Fair"));
  Answer<TEditShowForm>([](TEditShowForm& form) {
    // Her day and show are stored by now, so saving asks for another date. With 7/2 the two visits
    // stay apart, each with its own Trail.
    ExpectMessage(txShowOnDate);
    Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("7/2/2004\r"); });
    Click(*form.OkBtn);
  });
  Settle();
  EXPECT_EQ(Book(), "6/1/2004 Spring Fair: Barrels, Poles; 7/1/2004 County Fair: Trail; 7/2/2004 County Fair: Trail; ");
}

TEST_F(TwoCopies, ANewVisitWhoseDayAndShowTheOtherOneTakesGetsOthers) {
  WriteVisit(true, [](TEditShowForm& form) {
    Meanwhile([](TTestBook& mother) {
      // Takes the same day for Spring Fair, not County Fair; the day alone is enough to make
      // Anna's save ask for another.
      mother.NewVisit(Day(7, 1), 2);
      mother.Insert(*mother.VisitResultsTable, Result(1));
      mother.SaveVisit();
      mother.ShowTable->CancelRange();
      mother.ShowTable->Locate("Show", {"County Fair"});
      // Anna's visit is not stored yet, so in the book nobody has been to County Fair.
      mother.DeleteListRow(*mother.ShowTable);
    });
    ExpectMessage(txShowOnDate);
    Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("7/2/2004\r"); });
    ExpectMessage(Format(LoadStr(txRowGone), "County Fair"));
    Answer<TGetShowNameForm>([](TGetShowNameForm& dialog) {
      DataModule1->ShowTable->Locate("Show", {"Autumn Cup"});
      Click(*dialog.OkBtn);
    });
    // One click leads through both questions, first the date and then the show, and saves as 7/2
    // Autumn Cup.
    Click(*form.OkBtn);
  });
  EXPECT_EQ(Book(),
            "6/1/2004 Spring Fair: Barrels, Poles; 7/1/2004 Spring Fair: Barrels; 7/2/2004 Autumn Cup: Trail; ");
}

TEST_F(TwoCopies, AFullDiskClosesNoWindow) {
  for (const TWay& way : Ways) {
    SCOPED_TRACE(way.name);
    WriteVisit(true, [&](TEditShowForm& form) {
      // Reports 0 written for each write, as a full disk would. It is set only after the class has
      // been entered, so just the saving meets it.
      SetWriteHook([](int) { return 0; });
      if (way.asks) ExpectMessage(txSaveChanges, mbYes);
      way.leave(form);
      SaveAgain(form, [] {
        // The error names the directory. The hook is removed after this check, so the second save
        // succeeds with nothing typed again.
        EXPECT_EQ(TakeErrors(), std::vector<std::string>{Format(LoadStr(txNotWritten), DataDir)});
        SetWriteHook(nullptr);
      });
    });
    EXPECT_EQ(Book(), "6/1/2004 Spring Fair: Barrels, Poles; 7/1/2004 County Fair: Trail; ");
    // Removes the visit of 7/1, so that the next way out can enter the same day and show.
    BeginBook();
  }
}

}  // namespace
