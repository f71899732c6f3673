#include "app/shows/show_editor.h"

#include "app/common/settings.h"
#include "app/lists/list_editors.h"
#include "app/shows/class_result.h"
#include "app/shows/shows_testing.h"
#include "controls/edit/check_box.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "controls/grid/data_grid.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/resources.h"
#include "platform/ui/action.h"
#include "platform/widgets/tabs.h"

namespace {

struct ShowEditor : TShowsTest {
  void SetUp() override {
    TShowsTest::SetUp();
    OpenShows();
  }

  // Answers the two questions before a new visit.
  static void Pick(const char* date, int shows_down) {
    Answer<TGetShowDateForm>([=](TGetShowDateForm&) {
      TypeText(date);
      TypeKey(VK_RETURN);
    });
    Answer<TGetShowNameForm>([=](TGetShowNameForm&) {
      TypeKey(VK_HOME, {ssCtrl});
      for (int i = 0; i < shows_down; ++i) TypeKey(VK_DOWN);
      TypeKey(VK_RETURN);
    });
  }
  static void AddClass(TEditShowForm& form, const char* name, const char* horse, const char* judge = "") {
    Answer<TEditClassInShowForm>([=](TEditClassInShowForm& dialog) {
      Type(*dialog.ClassEdit, name);
      Type(*dialog.DudidEdit, horse);
      if (*judge) Type(*dialog.JudgeEdit, judge);
      Click(*dialog.OkBtn);
    });
    form.PageControl1->SetActivePageIndex(0);
    Settle();
    Click(Find(form, "AddClassBtn"));
    Settle();
  }
  static void AddCost(TEditShowForm& form, const char* category, const char* cost) {
    Answer<TEditCategoryInShowForm>([=](TEditCategoryInShowForm& dialog) {
      Type(*dialog.CategoryEdit, category);
      Type(*dialog.CostEdit, cost);
      Click(*dialog.OkBtn);
    });
    form.PageControl1->SetActivePageIndex(1);
    Settle();
    Click(Find(form, "AddCostBtn"));
    Settle();
  }
  static std::string Visits() { return Rows(*DataModule1->UserShowTable, "Date;ShowNum;OneJudgePerClass"); }
  static std::string Results() { return Rows(*DataModule1->ResultsTable, "ClassName;DudidName;Place;NumRiders"); }
  static std::string Costs() { return Rows(*DataModule1->UserCostsTable, "Category;Cost"); }
};

TEST_F(ShowEditor, NewVisit) {
  Pick("6/14/2004", 1);
  Answer<TEditShowForm>([](TEditShowForm& form) {
    EXPECT_EQ(form.Caption(), "Anna's Show Results");
    EXPECT_EQ(form.ShowTitle->Caption(), "Spring Fair");
    EXPECT_EQ(form.DateLabel->Caption(), "6/14/2004");
    EXPECT_TRUE(form.OneJudgePerClassEdit->Checked());
    EXPECT_TRUE(form.NoClassDataLabel->Visible() && form.NoCostsDataLabel->Visible());
    EXPECT_FALSE(form.ResultGrid->Visible() || form.CostsGrid->Visible());
    EXPECT_FALSE(form.EditClass->Enabled() || form.DeleteCost->Enabled());
    ExpectMessage(txNeedClass);
    Click(*form.OkBtn);
    AddClass(form, "B", "S", "F");
    EXPECT_TRUE(form.ResultGrid->Visible());
    EXPECT_TRUE(form.EditClass->Enabled());
    AddClass(form, "T", "S");
    AddCost(form, "Fu", "50");
    AddCost(form, "Fu", "50");
    EXPECT_TRUE(form.CostsGrid->Visible());
    EXPECT_EQ(Uses(*DataModule1->HorsesTable), "Fox 0, Star 0") << "nothing is stored before Save";
    Click(*form.OkBtn);
  });
  Click(*ShowResultsForm->NewBtn);
  EXPECT_EQ(ShowResultsForm->ShowTitleLabel->Caption(), "Spring Fair");
  EXPECT_TRUE(ShowResultsForm->ResultsGrid->Focused());
  EXPECT_EQ(Visits(), "6/14/2004 2 True");
  EXPECT_EQ(Results(), "Barrels Star 1 1, Trail Star 1 1");
  EXPECT_EQ(Costs(), "Fuel 50, Fuel 50");
  EXPECT_EQ(AllUses(),
            "Fox 0, Star 2; Barrels 1, Poles 0, Trail 1; Fay 1, Gus 0, Hal 0; Autumn Cup 0, Spring Fair 1; "
            "Class Fees 0, Fuel 2, Hay 0; ");
}

TEST_F(ShowEditor, ChangesAreStoredTogetherOrNotAtAll) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", 1}, {"JudgeNum3", 2}}, {{"ClassNum", 2}}},
        {{{"CostNum", 2}, {"Cost", 10}}, {{"CostNum", 3}, {"Cost", 20}}}, false);
  const std::string results = Results(), costs = Costs(), uses = AllUses();
  const auto change = [](TEditShowForm& form) {
    form.ResultGrid->SetFocus();
    TypeKey(VK_HOME, {ssCtrl});
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.DudidEdit, "S");
      Click(*dialog.OkBtn);
    });
    DoubleClick(*form.ResultGrid);
    Settle();
    TypeKey(VK_DOWN);
    ExpectMessage(txDelete, mbNo);
    Click(Find(form, "DelClassBtn"));
    EXPECT_EQ(DataModule1->VisitResultsTable->RecordCount(), 2);
    form.ResultGrid->SetFocus();
    TypeKey(VK_END, {ssCtrl});
    ExpectMessage(txDelete, mbYes);
    Click(Find(form, "DelClassBtn"));
    form.PageControl1->SetActivePageIndex(1);
    Settle();
    Answer<TEditCategoryInShowForm>([](TEditCategoryInShowForm& dialog) {
      Type(*dialog.CategoryEdit, "Hay");
      Click(*dialog.OkBtn);
    });
    Click(Find(form, "EditCostBtn"));
    Settle();
    EXPECT_EQ(Rows(*DataModule1->VisitResultsTable, "ClassName;DudidName"), "Barrels Star");
    EXPECT_EQ(Rows(*DataModule1->VisitCostsTable, "Category;Cost"), "Hay 10, Hay 20");
  };

  const struct {
    const char* How;
    std::function<void(TEditShowForm&)> End;
    bool Stored;
  } cases[] = {
      {"Cancel, No", [](TEditShowForm& form) { ExpectMessage(txSaveChanges, mbNo), Click(*form.CancelBtn); }, false},
      {"Escape, No", [](TEditShowForm&) { ExpectMessage(txSaveChanges, mbNo), TypeKey(VK_ESCAPE); }, false},
      {"close box, No", [](TEditShowForm& form) { ExpectMessage(txSaveChanges, mbNo), PressCloseBox(form); }, false},
      {"close box, Yes", [](TEditShowForm& form) { ExpectMessage(txSaveChanges, mbYes), PressCloseBox(form); }, true},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.How);
    Answer<TEditShowForm>([&](TEditShowForm& form) {
      change(form);
      one.End(form);
    });
    Click(*ShowResultsForm->EditBtn);
    EXPECT_FALSE(DataModule1->EditingVisit());
    if (one.Stored) break;
    EXPECT_EQ(Results(), results);
    EXPECT_EQ(Costs(), costs);
    EXPECT_EQ(AllUses(), uses);
  }
  EXPECT_EQ(Results(), "Barrels Star 1 1");
  EXPECT_EQ(Costs(), "Hay 10, Hay 20");
  EXPECT_EQ(AllUses(),
            "Fox 0, Star 1; Barrels 1, Poles 0, Trail 0; Fay 1, Gus 1, Hal 0; Autumn Cup 1, Spring Fair 0; "
            "Class Fees 0, Fuel 0, Hay 2; ");
}

TEST_F(ShowEditor, ShowsNamesThatChangeMeanwhile) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}, {{"ClassNum", 1}, {"DudidNum", 2}}});
  Answer<TEditShowForm>([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Answer<TClassForm>([](TClassForm& list) {
        Click(*list.EditBtn);
        ExpectMessage(Format(LoadStr(txKeepInShows), list.NameEdit->Text()), mbNo);
        list.NameEdit->SelectAll();
        TypeText("Keyhole");
        Click(*list.OkBtn);
        Click(*list.ExitBtn);
      });
      Click(*dialog.NewClassBtn);
      Click(*dialog.CancelBtn);
    });
    Click(Find(form, "EditClassBtn"));
    Settle();
    const TBitmap after = PictureOf(form);
    DataModule1->VisitResultsTable->Refresh();
    EXPECT_EQ(DataModule1->VisitResultsTable->FieldByName("ClassName").AsString(), "Keyhole");
    EXPECT_EQ(Differences(after, PictureOf(form)), 0);
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->EditBtn);
}

TEST_F(ShowEditor, StaysOpenWhenItCannotSave) {
  Pick("5/1/2004", 0);
  Answer<TEditShowForm>([](TEditShowForm& form) {
    Click(*form.OneJudgePerClassEdit);
    ExpectMessage(txSaveChanges, mbYes);
    ExpectMessage(txNeedClass);
    EXPECT_FALSE(form.CloseQuery());
    Click(*form.OneJudgePerClassEdit);
    AddClass(form, "B", "S");
    DataModule1->UserShowTable->BeforePost = [](TDataSet*) { DatabaseError("The disk is full"); };
    Click(*form.OkBtn);
    EXPECT_EQ(TakeErrors(), std::vector<std::string>{"The disk is full"});
    EXPECT_EQ(form.ModalResult(), 0);
    EXPECT_EQ(DataModule1->VisitResultsTable->RecordCount(), 1);
    DataModule1->UserShowTable->BeforePost = {};
    Click(*form.OkBtn);
  });
  Click(*ShowResultsForm->NewBtn);
  EXPECT_EQ(Visits(), "5/1/2004 1 True");
}

// A book from a CD: Save could only say at the end that all was typed for nothing.
TEST_F(ShowEditor, WritesNothingDownInABookThatCanOnlyBeRead) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum2", 1}, {"JudgePlace2", 4}}}, {}, false);
  TmeEngineTable& users = *DataModule1->UserTable;
  users.Close();
  users.SetReadOnly(true);
  users.Open();
  const std::string notice = Format(LoadStr(txNotWritten), DataDir);
  const std::vector<std::string> refused = {notice};
  Click(*ShowResultsForm->NewBtn);
  EXPECT_EQ(TakeErrors(), refused);

  // The second judge's place stands nowhere else.
  ExpectMessage(notice);
  Answer<TEditShowForm>([](TEditShowForm& form) {
    Settle();
    EXPECT_FALSE(form.AddClassBtn->Enabled());
    form.ResultGrid->SetFocus();
    TypeText("Trail");
    Settle();
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& result) {
      result.JudgeSpinEdit->SetFocus();
      TypeKey(VK_UP);
      EXPECT_EQ(result.JudgePlaceEdit->Text(), "4");
      Click(Find(result, "CancelBtn"));
    });
    DoubleClick(*form.ResultGrid);
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->EditBtn);

  TUnsavedVisit waiting;
  waiting.Date = Day(5, 1);
  waiting.ShowNum = 1;
  KeepUnsavedVisit(1, waiting);
  Click(*ShowResultsForm->ExitBtn);
  OpenShows();
  EXPECT_EQ(TakeErrors(), refused);
  EXPECT_TRUE(FindUnsavedVisit(1)) << "it waits on";
}

TEST_F(ShowEditor, AsksForADayWithoutVisit) {
  const TFixedClock today(Day(12, 31));
  Write(Day(5, 1), 1, {{{"ClassNum", 1}}});
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) {
    EXPECT_EQ(form.DateEdit->Date(), Day(12, 31));
    TypeText("5/1/04");
    ExpectMessage(txShowOnDate);
    Click(*form.OkBtn);
    EXPECT_EQ(form.ModalResult(), 0);
    form.DateEdit->SetDate(0);
    Click(*form.OkBtn);
    EXPECT_EQ(form.ModalResult(), 0);
    EXPECT_TRUE(form.DateEdit->Focused());
    TypeKey(VK_ESCAPE);
  });
  Click(*ShowResultsForm->NewBtn);
  EXPECT_EQ(Visits(), "5/1/2004 1 True");
}

// She still writes the old year. Who copies last winter's slips answers Yes, and is not asked about other months.
TEST_F(ShowEditor, InJanuaryLastJanuaryIsAskedAbout) {
  const TFixedClock january(EncodeDate(2005, 1, 17));
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) {
    TypeText("1/16/2004");
    ExpectMessage(Format(LoadStr(txLastJanuary), "1/16/2004"), mbCancel);
    Click(*form.OkBtn);
    EXPECT_EQ(form.ModalResult(), 0);
    EXPECT_EQ(form.DateEdit->Date(), EncodeDate(2005, 1, 16));
    for (const TDateTime day : {EncodeDate(2004, 1, 18), EncodeDate(2004, 12, 12), EncodeDate(2003, 1, 16)}) {
      form.DateEdit->SetDate(day);
      form.SetModalResult(0);
      Click(*form.OkBtn);
      EXPECT_EQ(form.ModalResult(), mrOk) << DateToStr(day);
    }
    form.DateEdit->SetDate(EncodeDate(2004, 1, 16));
    form.SetModalResult(0);
    ExpectMessage(Format(LoadStr(txLastJanuary), "1/16/2004"), mbYes);
    Click(*form.OkBtn);
    EXPECT_EQ(form.ModalResult(), mrOk);
    TypeKey(VK_ESCAPE);
  });
  Click(*ShowResultsForm->NewBtn);
}

// Without their year, last winter's slips would count in this year's totals.
TEST_F(ShowEditor, NobodyHasRiddenAtAShowThatIsStillToCome) {
  const TFixedClock january(EncodeDate(2005, 1, 3));
  const auto write = [](const char* day, const char* place, const std::function<void()>& asked) {
    Pick(day, 1);
    Answer<TEditShowForm>([=](TEditShowForm& form) {
      Answer<TEditClassInShowForm>([=](TEditClassInShowForm& dialog) {
        Type(*dialog.ClassEdit, "T");
        Type(*dialog.DudidEdit, "S");
        if (*place) Type(*dialog.PlaceEdit, place), Type(*dialog.NumRidersEdit, "9");
        Click(*dialog.OkBtn);
      });
      Click(Find(form, "AddClassBtn"));
      asked();
      Click(*form.OkBtn);
    });
    Click(*ShowResultsForm->NewBtn);
  };
  write("1/17", "2", [] {
    Answer<TMsgForm>([](TMsgForm& question) {
      EXPECT_EQ(question.MsgLabel->Caption(), Format(LoadStr(txStillToCome), "1/17/2005"));
      TypeKey('N', {ssAlt});  // she has not looked up, and begins the next visit
      EXPECT_EQ(question.ModalResult(), 0);
      Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("1/17/04\r"); });
      TypeKey(VK_RETURN);
    });
  });
  EXPECT_EQ(Visits(), "1/17/2004 2 True");
  EXPECT_EQ(Results(), "Trail Star 2 9");
  write("1/16", "", [] {});  // she has only paid the fee
  EXPECT_EQ(Visits(), "1/17/2004 2 True, 1/16/2005 2 True");
  write("1/18", "0", [] {  // not placed
    ExpectMessage(Format(LoadStr(txStillToCome), "1/18/2005"), mbCancel);
    Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeKey(VK_RETURN); });
    ExpectMessage(Format(LoadStr(txStillToCome), "1/18/2005"), mbCancel);  // once more
    Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("1/18/04\r"); });
  });
  EXPECT_EQ(Visits(), "1/17/2004 2 True, 1/18/2004 2 True, 1/16/2005 2 True");
  const TFixedClock june(EncodeDate(2005, 6, 20));
  write("6/24", "1", [] {  // for 6/14
    ExpectMessage(Format(LoadStr(txStillToCome), "6/24/2005"), mbCancel);
    Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("6/14\r"); });
  });
  EXPECT_EQ(Visits(), "1/17/2004 2 True, 1/18/2004 2 True, 1/16/2005 2 True, 6/14/2005 2 True");
}

TEST_F(ShowEditor, AsksForAShow) {
  Write(Day(5, 1), 2, {{{"ClassNum", 1}}});
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) { Click(*form.OkBtn); });
  Answer<TGetShowNameForm>([](TGetShowNameForm& form) {
    EXPECT_EQ(Rows(*DataModule1->ShowTable, "Show"), "Autumn Cup, Spring Fair");
    Answer<TShowForm>([](TShowForm& list) {
      Click(*list.NewBtn);
      TypeText("Harvest Cup");
      Click(*list.OkBtn);
      Click(*list.ExitBtn);
    });
    Click(*form.NewBtn);
    EXPECT_EQ(DataModule1->ShowTableShow->AsString(), "Harvest Cup");
    Answer<TEditShowForm>([](TEditShowForm& editor) {
      EXPECT_EQ(editor.ShowTitle->Caption(), "Harvest Cup");
      Click(*editor.CancelBtn);
    });
    DoubleClick(*form.ShowGrid);
  });
  Click(*ShowResultsForm->NewBtn);
  EXPECT_EQ(Rows(*DataModule1->ShowTable, "Show"), "Spring Fair") << "only that of the visit";
  EXPECT_EQ(ShowResultsForm->ShowTitleLabel->Caption(), "Spring Fair");
}

// Who types it blindly does not get the list's first one.
TEST_F(ShowEditor, AShowIsChosenByTypingItsName) {
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) { Click(*form.OkBtn); });
  Answer<TGetShowNameForm>([this](TGetShowNameForm& form) {
    TypeText("Winter\r");
    EXPECT_EQ(form.ModalResult(), 0);
    EXPECT_EQ(ShownHint(), "'W' is not in the list.");
    TypeText("\r");  // she has not looked up
    EXPECT_EQ(form.ModalResult(), 0);
    Compose(u"\u0421"), TypeText("\r");  // a Cyrillic keyboard
    EXPECT_EQ(form.ModalResult(), 0);
    TypeText("Winter");
    for (int i = 0; i < 2; ++i) clock.Advance(1000), Click(*form.OkBtn);
    EXPECT_EQ(form.ModalResult(), 0);
    TypeText("spring f\r");
  });
  for (int i = 0; i < 2; ++i) ExpectMessage("'W' is not in the list.");
  Answer<TEditShowForm>([](TEditShowForm& editor) {
    EXPECT_EQ(editor.ShowTitle->Caption(), "Spring Fair");
    Click(*editor.CancelBtn);
  });
  Click(*ShowResultsForm->NewBtn);
}

// The list has kept only its beginning, here without the blank that was the last letter to fit.
TEST_F(ShowEditor, AShowWithALongNameIsChosenByTypingAllOfIt) {
  const std::string kept = "Cape Breton Agricultural Show";
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) { Click(*form.OkBtn); });
  Answer<TGetShowNameForm>([&](TGetShowNameForm&) {
    Answer<TShowForm>([&](TShowForm&) { TypeText(kept + "\r"); });
    TypeKey('N', {ssAlt});
    Answer<TEditShowForm>([&](TEditShowForm& editor) {
      EXPECT_EQ(editor.ShowTitle->Caption(), kept);
      Click(*editor.CancelBtn);
    });
    TypeText(kept + " in Sydney\r");
  });
  Click(*ShowResultsForm->NewBtn);
}

// Typed first, it was not there; then it was entered, and Enter means it.
TEST_F(ShowEditor, AShowThatWasMissingIsChosenOnceItIsEntered) {
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) { Click(*form.OkBtn); });
  Answer<TGetShowNameForm>([](TGetShowNameForm& form) {
    TypeText("Har");
    Answer<TShowForm>([](TShowForm&) { TypeKey(VK_ESCAPE); });
    TypeKey('N', {ssAlt});
    TypeKey(VK_RETURN);
    EXPECT_EQ(form.ModalResult(), 0) << "none was entered";
    TypeText("Har");
    Answer<TShowForm>([](TShowForm&) { TypeText("Harvest Cup\r"); });
    TypeKey('N', {ssAlt});
    TypeKey(VK_ESCAPE);  // as in the wizard, where the list has stayed
    EXPECT_EQ(form.ModalResult(), 0);
    Answer<TEditShowForm>([](TEditShowForm& editor) {
      EXPECT_EQ(editor.ShowTitle->Caption(), "Harvest Cup");
      Click(*editor.CancelBtn);
    });
    TypeKey(VK_RETURN);
  });
  Click(*ShowResultsForm->NewBtn);
}

TEST_F(ShowEditor, AShowThatIsEnteredOnceMoreIsChosen) {
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) { Click(*form.OkBtn); });
  Answer<TGetShowNameForm>([](TGetShowNameForm& form) {
    Answer<TShowForm>([](TShowForm&) { TypeText("spring fair\r"); });
    Click(*form.NewBtn);
    EXPECT_EQ(DataModule1->ShowTableShow->AsString(), "Spring Fair");
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->NewBtn);
}

TEST_F(ShowEditor, TheFirstShowIsTypedAtOnce) {
  TmeEngineTable& shows = *DataModule1->ShowTable;
  for (shows.CancelRange(); !shows.IsEmpty();) shows.Delete();
  for (const bool from_new : {false, true}) {
    Answer<TGetShowDateForm>([](TGetShowDateForm& form) { Click(*form.OkBtn); });
    Answer<TGetShowNameForm>([&](TGetShowNameForm& form) {
      if (from_new) Click(*form.OkBtn);  // there is nothing to choose yet
      EXPECT_EQ(form.NewBtn->Focused(), from_new);
      Answer<TShowForm>([](TShowForm& list) {
        Settle();
        TypeText("pring Fair\r");
        Settle();
        Click(*list.ExitBtn);
      });
      TypeText("S");
      Answer<TEditShowForm>([](TEditShowForm& editor) {
        EXPECT_EQ(editor.ShowTitle->Caption(), "Spring Fair");
        Click(*editor.CancelBtn);
      });
      TypeText("\r");
    });
    Click(*ShowResultsForm->NewBtn);
    for (shows.CancelRange(); !shows.IsEmpty();) shows.Delete();
  }
}

TEST_F(ShowEditor, AsksForACost) {
  DataModule1->NewVisit(Day(5, 1), 1);
  DataModule1->VisitCostsTable->Insert();
  Answer<TEditCategoryInShowForm>([](TEditCategoryInShowForm& form) {
    ExpectMessage(txPickClass);
    Click(*form.OkBtn);
    EXPECT_TRUE(form.CategoryEdit->Focused());
    Type(*form.CategoryEdit, "Cl");
    ExpectMessage(txPickCost);
    Click(*form.OkBtn);
    EXPECT_TRUE(form.CostEdit->Focused());
    TypeText("12.345x");
    EXPECT_EQ(form.CostEdit->Text(), "12.34");
    TypeKey(VK_RETURN);
    EXPECT_TRUE(form.CostEdit->Focused());
    EXPECT_EQ(form.CostEdit->Text(), "") << "12.34 is not what was typed";
    TypeText("12.34");
    ExpectMessage(txFeesUnderClasses);
    TypeKey(VK_RETURN);
    Type(*form.CategoryEdit, "H");
    Click(*form.OkBtn);
  });
  EXPECT_TRUE(TEditCategoryInShowForm::EditShowCost());
  EXPECT_EQ(DataModule1->VisitCostsTable->FieldByName("Category").AsString(), "Hay");
  EXPECT_EQ(DataModule1->VisitCostsTable->FieldByName("Cost").AsFloat(), 12.34);
  DataModule1->CancelVisit();
}

}  // namespace
