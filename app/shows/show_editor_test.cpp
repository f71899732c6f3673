#include "app/shows/show_editor.h"

#include "app/common/settings.h"
#include "app/lists/list_editors.h"
#include "app/shows/class_result.h"
#include "app/shows/show_cost.h"
#include "app/shows/show_pickers.h"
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
  EXPECT_TRUE(ShowResultsForm->NewBtn->Focused());
  EXPECT_EQ(Visits(), "6/14/2004 2 True");
  EXPECT_EQ(Results(), "Barrels Star 1 1, Trail Star 1 1");
  EXPECT_EQ(Costs(), "Fuel 50, Fuel 50");
  EXPECT_EQ(AllUses(),
            "Fox 0, Star 2; Barrels 1, Poles 0, Trail 1; Fay 1, Gus 0, Hal 0; Autumn Cup 0, Spring Fair 1; "
            "Class Fees 0, Fuel 2, Hay 0; ");
}

TEST_F(ShowEditor, ShowsAllColumnsOnASmallScreen) {
  Locale() = LocaleOf("de_DE");
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"PrizeMoney", 12345.67}, {"ClassFee", 1234.56}, {"ClassPoints", 99.5}}});
  Answer<TEditShowForm>([](TEditShowForm& form) {
    Settle();
    EXPECT_LE(form.Width(), 800);
    TwwDBGrid& grid = *form.ResultGrid;
    int width = 0;
    for (int column = 0; column < grid.FieldCount(); ++column) {
      const std::string text = grid.Fields(column)->DisplayText();
      EXPECT_LE(TextWidth(grid.Font(), text) + 4, grid.ColWidth(column)) << text;
      width += grid.ColWidth(column);
    }
    EXPECT_LE(width, grid.ClientWidth());
    TypeKey(VK_ESCAPE);
  });
  Click(*ShowResultsForm->EditBtn);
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

TEST_F(ShowEditor, AfterADeletionOneGoesOnInTheListOrWithAdd) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}}, {{"ClassNum", 2}}}, {{{"CostNum", 2}, {"Cost", 10}}});
  Answer<TEditShowForm>([](TEditShowForm& form) {
    const auto focus_after_delete = [&] {
      ExpectMessage(txDelete, mbYes);
      TypeKey('D', {ssAlt});
      Settle();
      return form.ActiveControl()->Name();
    };
    EXPECT_EQ(focus_after_delete(), "ResultGrid");
    EXPECT_EQ(focus_after_delete(), "AddClassBtn");
    TypeKey(VK_TAB, {ssCtrl});
    Settle();
    EXPECT_EQ(focus_after_delete(), "AddCostBtn");
    ExpectMessage(txSaveChanges, mbNo);
    TypeKey(VK_ESCAPE);
  });
  Click(*ShowResultsForm->EditBtn);
}

TEST_F(ShowEditor, ShowsNamesThatChangeMeanwhile) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}, {{"ClassNum", 1}, {"DudidNum", 2}}});
  Answer<TEditShowForm>([](TEditShowForm& form) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Answer<TClassForm>([](TClassForm& list) {
        Click(*list.EditBtn);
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

TEST_F(ShowEditor, AsksAboutAChangeThatCouldNotBeSaved) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}}});
  Answer<TEditShowForm>([](TEditShowForm& form) {
    Click(*form.OneJudgePerClassEdit);
    DataModule1->UserShowTable->BeforePost = [](TDataSet*) { DatabaseError("The disk is full"); };
    Click(*form.OkBtn);
    DataModule1->UserShowTable->BeforePost = {};
    EXPECT_EQ(TakeErrors(), std::vector<std::string>{"The disk is full"});
    ExpectMessage(txSaveChanges, mbYes);
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->EditBtn);
  EXPECT_EQ(Visits(), "5/1/2004 1 False");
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
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  TmeEngineTable& users = *DataModule1->UserTable;
  users.Close();
  users.SetReadOnly(true);
  users.Open();
  const std::vector<std::string> refused = {Format(LoadStr(txNotWritten), DataDir)};
  for (TmeFocusImage* button : {ShowResultsForm->NewBtn, ShowResultsForm->EditBtn}) {
    Click(*button);
    EXPECT_EQ(TakeErrors(), refused);
  }
}

TEST_F(ShowEditor, AsksOnlyAboutChangesAndEscapeThereGoesOn) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}}});
  const auto open = [](std::function<void(TEditShowForm&)> work) {
    Answer(std::move(work));
    Click(*ShowResultsForm->EditBtn);
  };
  open([](TEditShowForm&) { TypeKey(VK_ESCAPE); });
  open([](TEditShowForm& form) { PressCloseBox(form); });
  open([](TEditShowForm& form) {
    Click(*form.OneJudgePerClassEdit);
    AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
    EXPECT_FALSE(form.CloseQuery());
    EXPECT_TRUE(DataModule1->EditingVisit());
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
  EXPECT_EQ(Visits(), "5/1/2004 1 True");
}

TEST_F(ShowEditor, AVisitThatWasBeingWrittenAtTheEndOfTheSessionWaitsForItsRider) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}, {{"ClassNum", 2}, {"DudidNum", 1}}});
  const auto end = [this](TEditShowForm& form, const char* name) {
    AddClass(form, name, "S");
    AddCost(form, "Hay", "7.55");
    EndWithoutAsking();
  };
  const auto come_back = [this](std::function<void(TEditShowForm&)> work) {
    EndSession();
    ResumeAsking();
    Choose("Users", "Anna");
    Click(*MainForm->ShowBtn);
    ExpectMessage(Format(LoadStr(txVisitUnsaved), "Autumn Cup"));
    Answer(std::move(work));
    Settle();
  };
  Answer<TEditShowForm>([&](TEditShowForm& form) {
    ExpectMessage(txDelete, mbYes);
    Click(Find(form, "DelClassBtn"));
    end(form, "T");
  });
  Click(*ShowResultsForm->EditBtn);
  come_back([](TEditShowForm& form) { Click(*form.OkBtn); });
  EXPECT_EQ(Results(), "Barrels Fox 1 1, Trail Star 1 1");
  EXPECT_EQ(Costs(), "Hay 7.55");

  Pick("6/1/2004", 0);
  Answer<TEditShowForm>([&](TEditShowForm& form) { end(form, "B"); });
  Click(*ShowResultsForm->NewBtn);
  come_back([](TEditShowForm& form) {
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
  EXPECT_EQ(Visits(), "5/1/2004 1 True");
  EXPECT_TRUE(UnsavedFiles().empty());
}

TEST_F(ShowEditor, TheClassesSoFarAreKeptEveryHalfMinuteAlsoWhileTheNextOneIsOpen) {
  Pick("6/1/2004", 0);
  Answer<TEditShowForm>([&](TEditShowForm& form) {
    AddClass(form, "B", "S");
    Answer<TEditClassInShowForm>([&](TEditClassInShowForm& dialog) {
      clock.Advance(30'000);
      Settle();
      ASSERT_EQ(UnsavedFiles().size(), 1u);
      const TMemIniFile kept(UnsavedFiles()[0]);
      EXPECT_EQ(kept.ReadInteger("VisitResultsTable 0", "ClassNum", 0), 1);
      EXPECT_FALSE(kept.SectionExists("VisitResultsTable 1"));
      Click(*dialog.CancelBtn);
    });
    Click(Find(form, "AddClassBtn"));
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->NewBtn);
  EXPECT_TRUE(UnsavedFiles().empty());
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
    EXPECT_EQ(ShownHint(), "This cannot be left empty.");
    EXPECT_EQ(form.ModalResult(), 0);
    EXPECT_TRUE(form.DateEdit->Focused());
    TypeKey(VK_ESCAPE);
  });
  Click(*ShowResultsForm->NewBtn);
  EXPECT_EQ(Visits(), "5/1/2004 1 True");
}

TEST_F(ShowEditor, AsksForAShow) {
  Write(Day(5, 1), 2, {{{"ClassNum", 1}}});
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) { Click(*form.OkBtn); });
  Answer<TGetShowNameForm>([](TGetShowNameForm& form) {
    EXPECT_EQ(Rows(*DataModule1->ShowTable, "Show"), "Autumn Cup, Spring Fair");
    Answer<TShowForm>([](TShowForm& list) {
      Click(*list.NewBtn);
      TypeText("Summer Cup");
      Click(*list.OkBtn);
      Click(*list.ExitBtn);
    });
    Click(*form.NewBtn);
    EXPECT_EQ(DataModule1->ShowTableShow->AsString(), "Summer Cup");
    TTestClock clock;
    for (const auto& [typed, show] :
         {std::pair{"a", "Autumn Cup"}, {"spring", "Spring Fair"}, {"u", "Spring Fair"}, {"SZ\bU", "Summer Cup"}}) {
      clock.Advance(2 * TMetrics::SearchPause);
      TypeText(typed);
      EXPECT_EQ(DataModule1->ShowTableShow->AsString(), show) << typed;
    }
    TypeText("z");
    EXPECT_THAT(ShownHint(), testing::HasSubstr("is not in the list"));
    const std::function<void()> others[] = {[] { TypeKey(VK_HOME); }, [&] { Click(*form.ShowGrid, 30, 30); }};
    for (const auto& other : others) {
      TypeText("a");
      other();
      TypeText("su");
      EXPECT_EQ(DataModule1->ShowTableShow->AsString(), "Summer Cup") << "a new word";
    }
    Answer<TEditShowForm>([](TEditShowForm& editor) {
      EXPECT_EQ(editor.ShowTitle->Caption(), "Summer Cup");
      Click(*editor.CancelBtn);
    });
    DoubleClick(*form.ShowGrid);
  });
  Click(*ShowResultsForm->NewBtn);
  EXPECT_EQ(Rows(*DataModule1->ShowTable, "Show"), "Spring Fair") << "only that of the visit";
  EXPECT_EQ(ShowResultsForm->ShowTitleLabel->Caption(), "Spring Fair");
}

TEST_F(ShowEditor, ACostThatIsRefusedKeepsWhatWasTyped) {
  DataModule1->NewVisit(Day(5, 1), 1);
  DataModule1->VisitCostsTable->Insert();
  Answer<TEditCategoryInShowForm>([](TEditCategoryInShowForm& form) {
    form.CostEdit->SetFocus();
    TypeText("12.5");
    ExpectMessage(txPickClass);
    TypeKey(VK_RETURN);
    Type(*form.CategoryEdit, "Vet");
    ExpectMessage(Format(LoadStr(txAddName), "Vet"), mbYes);
    form.OkBtnClick(&form);
  });
  EXPECT_TRUE(TEditCategoryInShowForm::EditShowCost());
  EXPECT_EQ(Rows(*DataModule1->VisitCostsTable, "Category;Cost"), "Vet 12.5");
  DataModule1->CancelVisit();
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
