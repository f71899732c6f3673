/*
 * Drives the list editor windows with typed keys and clicks, then checks their controls and the
 * tables of DataModule1 behind them. A modal window holds up the test until it closes, so the
 * script for it goes in first: AnswerModal and ExpectMessage stand before the key or call that
 * brings the window up, and In() wraps that order for one editor. Rows stay stored between two
 * openings within a test, and several tests build on that. The list of horses starts empty, while
 * the point systems start with three rows.
 */
#include "app/lists/list_editors.h"

#include "app/app_testing.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/resources.h"
#include "platform/ui/action.h"
#include "platform/ui/session_end.h"

namespace {

struct ListEditors : TProgramTest {
  void SetUp() override { Start(); }

  // Opens an editor, works in it and leaves it.
  template <class T>
  static void In(int (*open)(), const std::function<void(T&)>& work) {
    // open() comes back only when the window has closed, so what is to be done in it is handed
    // over beforehand.
    AnswerModal([&](TCustomForm& form) {
      Settle();
      work(dynamic_cast<T&>(form));
      // Work that has closed the window itself gets no further key; otherwise Escape leaves it.
      if (form.ModalResult() == mrNone) TypeKey(VK_ESCAPE);
      EXPECT_EQ(form.ModalResult(), mrCancel);
      // EXPECT_EQ only reports, so the result is set here as well: a window that did not close
      // would otherwise keep the test waiting.
      form.SetModalResult(mrCancel);
    });
    open();
  }
  static void InHorses(const std::function<void(TDudidForm&)>& work) { In(TDudidForm::EditHorses, work); }

  static void Add(TListEditorForm& form, const std::string& name) {
    Click(*form.NewBtn);
    TypeText(name);
    TypeKey(VK_RETURN);
    Settle();
  }
  // Gives the first field of each row with a comma behind it, in the order of the index in use. It
  // moves the table's own cursor and leaves it behind the last row, so a caller that needs a
  // current row has to go there again.
  static std::string Names(TDataSet& list) {
    std::string names;
    const TControlsDisabled quiet(list);
    for (list.First(); !list.Eof(); list.Next()) names += list.Fields()[0]->AsString() + ",";
    return names;
  }
  TmeEngineTable& Horses() { return *DataModule1->HorsesTable; }
};

// All six in the same way: New, Change and Delete with the keyboard.
TEST_F(ListEditors, WorkAlike) {
  const struct {
    int (*open)();
    TmeEngineTable* table;
    const char* title;
  } editors[] = {{TCostCategoriesForm::EditCostCategories, DataModule1->CostCategoriesTable, "Cost Categories"},
                 {TPointSystemForm::EditPointSystems, DataModule1->PointSystemsTable, "Point Systems"},
                 {TJudgeForm::EditJudges, DataModule1->JudgesTable, "Judges"},
                 {TDudidForm::EditHorses, DataModule1->HorsesTable, "Horses"},
                 {TClassForm::EditClasses, DataModule1->ClassTable, "Show Classes"},
                 {TShowForm::EditShowNames, DataModule1->ShowTable, "Show Names"}};
  for (const auto& editor : editors) {
    SCOPED_TRACE(editor.title);
    // The editor lists by name while it is open; the index found here has to be back when it
    // closes.
    const std::string number_index = editor.table->IndexName();
    // Some of these tables have rows from the start, so the counts below are relative to this one.
    const int before = editor.table->RecordCount();
    In<TListEditorForm>(editor.open, [&](TListEditorForm& form) {
      EXPECT_EQ(Find<TfcLabel>(form, "TitleLabel").Caption(), editor.title);
      EXPECT_FALSE(form.NameEdit->Visible());
      // Beta goes in first, so that the order by name found below cannot come from the order of
      // entry.
      for (const char* name : {"Beta", "Alpha"}) {
        TypeKey('N', {ssAlt});
        Settle();
        EXPECT_TRUE(form.NameEdit->Focused());
        EXPECT_FALSE(form.Grid->Enabled());
        EXPECT_FALSE(form.ExitBtn->Enabled());
        TypeText(name);
        TypeKey(VK_RETURN);
        Settle();
        EXPECT_EQ(editor.table->State(), dsBrowse);
        EXPECT_EQ(editor.table->Fields()[0]->AsString(), name);
        EXPECT_EQ(editor.table->FieldByName("UsedNum").Value(), TVariant(0));
        EXPECT_TRUE(form.Grid->Visible());
        EXPECT_TRUE(form.Grid->Focused());
      }
      TypeKey('C', {ssAlt});
      Settle();
      TypeText("Alphabet");  // in place of the old name
      TypeKey(VK_RETURN);
      Settle();
      // The 14 characters are "Alphabet," with 9 and "Beta," with 5; rows the table had before may
      // follow them.
      EXPECT_EQ(Names(*editor.table).substr(0, 14), "Alphabet,Beta,");
      // Names has left the cursor behind the last row, and the deletion is meant for Alphabet.
      editor.table->First();
      Settle();
      ExpectMessage(txDelete, mbNo);
      TypeKey('D', {ssAlt});
      EXPECT_EQ(editor.table->RecordCount(), before + 2);
      Settle();
      ExpectMessage(txDelete, mbYes);
      TypeKey('D', {ssAlt});
      EXPECT_EQ(editor.table->RecordCount(), before + 1);
      EXPECT_EQ(Names(*editor.table).substr(0, 5), "Beta,");
    });
    EXPECT_EQ(editor.table->IndexName(), number_index);
    EXPECT_EQ(editor.table->State(), dsBrowse);
  }
}

TEST_F(ListEditors, RefuseNamesThatAreMissingOrThere) {
  InHorses([&](TDudidForm& form) {
    EXPECT_TRUE(form.NoDataLabel->Visible());
    EXPECT_FALSE(form.Grid->Visible());
    Add(form, "Ruby Red");
    EXPECT_FALSE(form.NoDataLabel->Visible());
    // Blanks around a name do not count: three of them are no name, and "  Ruby Red " is the Ruby
    // Red that is there.
    for (const auto& [name, why] : {std::pair{"", txNeedName},
                                    {"   ", txNeedName},
                                    {"Ruby Red", txDuplicateRecord},
                                    {"  Ruby Red ", txDuplicateRecord}}) {
      Click(*form.NewBtn);
      TypeText(name);
      ExpectMessage(why);
      Click(*form.OkBtn);
      EXPECT_EQ(Horses().State(), dsInsert);
      EXPECT_TRUE(form.NameEdit->Focused());
      TypeKey(VK_ESCAPE);
      Settle();
      EXPECT_EQ(Horses().State(), dsBrowse);
      EXPECT_EQ(form.ModalResult(), mrNone) << "Escape cancels the row, not the window";
    }
    DoubleClick(*form.Grid);
    EXPECT_EQ(Horses().State(), dsEdit);
    TypeText("Reddish\r");
  });
  EXPECT_EQ(Names(Horses()), "Reddish,");
}

TEST_F(ListEditors, AnEmptyListHasTheFocusOnNew) {
  InHorses([&](TDudidForm& form) {
    Add(form, "Ruby");
    ExpectMessage(txDelete, mbYes);
    Click(*form.DelBtn);
    EXPECT_TRUE(form.NewBtn->Focused());
    Click(*form.NewBtn);
    TypeKey(VK_ESCAPE);
    EXPECT_TRUE(form.NewBtn->Focused());
  });
}

TEST_F(ListEditors, KeepWhatIsUsed) {
  InHorses([&](TDudidForm& form) {
    Add(form, "Ruby");
    // From here on the horse counts as used, so Delete brings a refusal in place of the question.
    DataModule1->AdjustDudidUse(1);
    Settle();
    ExpectMessage(txBeingUsed);
    Click(*form.DelBtn);
  });
  EXPECT_EQ(Horses().RecordCount(), 1);
}

TEST_F(ListEditors, DeleteNothingWhileAVisitIsWritten) {
  InHorses([&](TDudidForm& form) { Add(form, "Ruby"); });
  DataModule1->NewVisit(EncodeDate(2004, 5, 1), 1);
  InHorses([&](TDudidForm& form) {
    EXPECT_FALSE(form.DelBtn->Enabled());
    // Called past the disabled button, the action itself has to refuse too.
    form.DataSetDelete1Execute(nullptr);
    Add(form, "Opal");
  });
  // Cancelling takes back the visit alone: Opal, added meanwhile, stays.
  DataModule1->CancelVisit();
  EXPECT_EQ(Names(Horses()), "Ruby,Opal,");
}

TEST_F(ListEditors, KeepTheProgramsOwnRows) {
  const auto check = [&](TListEditorForm& form, const std::string& own) {
    TDataSet& list = *form.DataSource1->DataSet();
    // The controls are left on here, unlike in Names, since the buttons have to follow each row.
    for (list.First(); !list.Eof(); list.Next()) {
      Settle();
      EXPECT_EQ(form.EditBtn->Enabled(), list.Fields()[0]->AsString() != own);
      EXPECT_EQ(form.DelBtn->Enabled(), list.Fields()[0]->AsString() != own);
    }
  };
  In<TListEditorForm>(TCostCategoriesForm::EditCostCategories,
                      [&](TListEditorForm& form) { check(form, "Class Fees"); });
  In<TListEditorForm>(TPointSystemForm::EditPointSystems,
                      [&](TListEditorForm& form) { check(form, "Points are Not Used"); });
}

TEST_F(ListEditors, ScrollOnlyWhenTheyMust) {
  const auto check = [](int (*open)(), int fit) {
    // The second opening finds the rows of the first and adds one: 14 horses fit without a scroll
    // bar, and the fifteenth brings it.
    for (const int rows : {fit, fit + 1})
      In<TListEditorForm>(open, [&](TListEditorForm& form) {
        TDataSet& list = *form.DataSource1->DataSet();
        EXPECT_FALSE(form.Grid->ShowVertScrollBar()) << "when it opens";
        while (list.RecordCount() < rows) Add(form, "Name " + std::to_string(list.RecordCount()));
        EXPECT_EQ(form.Grid->ShowVertScrollBar(), rows > fit);
        EXPECT_EQ(form.Grid->RowsThatFit(), fit);
      });
  };
  check(TDudidForm::EditHorses, 14);
  check(TPointSystemForm::EditPointSystems, 11);
}

TEST_F(ListEditors, AskBeforeClosingWithChanges) {
  // Writes one new name, closes the window by its box and gives the stored names. Without an
  // answer no question is expected; refused means that Yes meets a name that is there.
  const auto close = [&](const char* typed, std::optional<TMsgButton> answer, bool refused = false) {
    InHorses([&](TDudidForm& form) {
      Click(*form.NewBtn);
      TypeText(typed);
      if (answer) ExpectMessage(txSaveChanges, *answer);
      if (refused) ExpectMessage(txDuplicateRecord);
      PressCloseBox(form);
    });
    EXPECT_EQ(Horses().State(), dsBrowse);
    EXPECT_EQ(Horses().IndexName(), "DudidNum");
    return Names(Horses());
  };
  EXPECT_EQ(close("", {}), "");
  EXPECT_EQ(close("Ruby", mbNo), "");
  EXPECT_EQ(close("Ruby", mbYes), "Ruby,");
  EXPECT_EQ(close("Ruby", mbYes, true), "Ruby,");
  InHorses([&](TDudidForm& form) {
    Click(*form.NewBtn);
    TypeText("Pearl");
    // What is typed at the question must not get into the name, and Escape there leaves the row
    // open, so that Return still stores Pearl.
    AnswerModal([](TCustomForm&) { TypeText("now"), TypeKey(VK_ESCAPE); });
    EXPECT_FALSE(form.CloseQuery()) << "she goes on";
    TypeKey(VK_RETURN);
  });
  EXPECT_EQ(Names(Horses()), "Ruby,Pearl,");
  InHorses([&](TDudidForm& form) {
    Add(form, "Opal");
    Click(*form.EditBtn);
    PressCloseBox(form);
  });
}

TEST_F(ListEditors, AnEndOfTheSessionDuringTheQuestionStoresNothing) {
  AnswerModal([](TCustomForm& form) {
    TypeKey('N', {ssAlt});
    TypeText("Ruby");
    AnswerModal([](TCustomForm&) { EndWithoutAsking(); });
    PressCloseBox(form);
  });
  TDudidForm::EditHorses();
  Settle();
  // The names are read after a new start, so that they come from what was stored.
  program.reset();
  ResumeAsking();
  Start();
  EXPECT_EQ(Names(Horses()), "");
}

// The visit on screen is at its own show again when the list of all shows closes.
TEST_F(ListEditors, LeaveTheCurrentShowAsItWas) {
  DataModule1->UserTable->Insert();
  DataModule1->UserTableUser->SetAsString("Anna");
  DataModule1->UserTable->Post();
  int show = 0;
  In<TShowForm>(TShowForm::EditShowNames, [&](TShowForm& form) {
    Add(form, "Autumn Cup");
    Add(form, "Spring Fair");
    show = static_cast<int>(DataModule1->ShowTableShowNum->AsInteger());
  });
  DataModule1->NewVisit(EncodeDate(2004, 5, 1), show);
  DataModule1->VisitResultsTable->Append();
  DataModule1->VisitResultsTable->Post();
  DataModule1->SaveVisit();
  // With a visit on screen the table holds only the show of that visit; the editor lists them all
  // and puts the restriction back.
  EXPECT_EQ(Names(*DataModule1->ShowTable), "Spring Fair,");
  In<TShowForm>(TShowForm::EditShowNames,
                [&](TShowForm& form) { EXPECT_EQ(Names(*form.DataSource1->DataSet()), "Autumn Cup,Spring Fair,"); });
  EXPECT_EQ(Names(*DataModule1->ShowTable), "Spring Fair,");
}

// --- Point systems ---------------------------------------------------------------------------------------------------

TEST_F(ListEditors, PointsNeverRise) {
  In<TPointSystemForm>(TPointSystemForm::EditPointSystems, [&](TPointSystemForm& form) {
    EXPECT_TRUE(Find(form, "Place1PointLabel").Visible());
    EXPECT_FALSE(form.PlaceEdit(1).Visible());
    Click(*form.NewBtn);
    TypeText("Fair");
    EXPECT_FALSE(Find(form, "Place1PointLabel").Visible());
    // Tab leads from the name to place 1 and on to place 8. The 9 for the third place is more than
    // the 8 before it, so Return is refused there.
    for (const char* points : {"10", "8", "9", "6", "5", "4", "3", "2"}) {
      TypeKey(VK_TAB);
      TypeText(points);
    }
    ExpectMessage(txPointsTooHigh);
    TypeKey(VK_RETURN);
    EXPECT_TRUE(form.PlaceEdit(3).Focused());
    // Down makes 8 of the 9, and the same points as the place before are allowed.
    TypeKey(VK_DOWN);
    TypeKey(VK_RETURN);
    Settle();
    EXPECT_EQ(DataModule1->PointSystemsTable->State(), dsBrowse);
    EXPECT_EQ(Find<TfcLabel>(form, "Place3PointLabel").Caption(), "8");
  });
  // Three systems are there from the start, so the new one has number 4; PointsForPlace reads the
  // row this finds.
  ASSERT_TRUE(DataModule1->PointSystemsTable->FindKey({4}));
  EXPECT_EQ(DataModule1->PointsForPlace(3), 8);
  EXPECT_EQ(DataModule1->PointsForPlace(8), 2);
}

TEST_F(ListEditors, PointsThatDoNotFitAreMended) {
  const std::function<void(TPointSystemForm&)> ways[] = {
      [](auto&) { TypeKey(VK_RETURN); }, [](auto&) { TypeText("\t\r"); }, [](auto&) { TypeKey('O', {ssAlt}); },
      [](auto& form) { Click(*form.OkBtn); }};
  const TField& points = DataModule1->PointSystemsTable->FieldByName("Eigth");
  for (const auto& ok : ways) {
    In<TPointSystemForm>(TPointSystemForm::EditPointSystems, [&](TPointSystemForm& form) {
      Click(*form.NewBtn);
      // The position of the way in the array, 0 to 3, keeps the names apart, or the second round
      // would be refused as a duplicate.
      TypeText("Fair " + std::to_string(&ok - ways));
      form.PlaceEdit(8).SetFocus();
      TypeText("-1");
      ok(form);
      Settle();
      EXPECT_EQ(DataModule1->PointSystemsTable->State(), dsInsert) << &ok - ways;
      EXPECT_TRUE(form.PlaceEdit(8).Focused());
      EXPECT_EQ(form.PlaceEdit(8).Text(), "-1") << "and no 0 that nobody has typed";
      EXPECT_EQ(ShownHint(), "The smallest number here is 0.");
      TypeText("0\r");
      Settle();
      EXPECT_EQ(DataModule1->PointSystemsTable->State(), dsBrowse);
      EXPECT_EQ(points.AsString(), "0");
    });
  }
}

TEST_F(ListEditors, PointsAloneAreAChange) {
  In<TPointSystemForm>(TPointSystemForm::EditPointSystems, [&](TPointSystemForm& form) {
    Click(*form.NewBtn);
    Click(form.PlaceEdit(1));
    TypeText("5");
    // The name is still empty, so the 5 alone has to bring the question up.
    Click(form.PlaceEdit(2));
    ExpectMessage(txSaveChanges, mbNo);
    PressCloseBox(form);
  });
  EXPECT_EQ(DataModule1->PointSystemsTable->RecordCount(), 3);
}

}  // namespace
