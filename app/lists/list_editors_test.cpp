#include "app/lists/list_editors.h"

#include "app/app_testing.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/ui/action.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/session_end.h"

namespace {

struct ListEditors : TProgramTest {
  void SetUp() override { Start(); }

  // Opens an editor, works in it and leaves it.
  template <class T>
  static void In(void (*open)(), const std::function<void(T&)>& work) {
    AnswerModal([&](TCustomForm& form) {
      Settle();
      work(dynamic_cast<T&>(form));
      if (form.ModalResult() == mrNone) TypeKey(VK_ESCAPE);
      EXPECT_EQ(form.ModalResult(), mrCancel);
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
    void (*open)();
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
    const std::string number_index = editor.table->IndexName();
    const int before = editor.table->RecordCount();
    In<TListEditorForm>(editor.open, [&](TListEditorForm& form) {
      EXPECT_EQ(Find<TfcLabel>(form, "TitleLabel").Caption(), editor.title);
      EXPECT_FALSE(form.NameEdit->Visible());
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
      TypeText("bet");  // behind the old name
      TypeKey(VK_RETURN);
      Settle();
      EXPECT_EQ(Names(*editor.table).substr(0, 14), "Alphabet,Beta,");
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
    Add(form, "Ruby  Red");
    EXPECT_FALSE(form.NoDataLabel->Visible());
    for (const auto& [name, why] : {std::pair{"", txNeedName},
                                    {"   ", txNeedName},
                                    {"\xA0", txNeedName},
                                    {"Ruby Red", txDuplicateRecord},
                                    {"Ruby\xA0Red", txDuplicateRecord},
                                    {"  Ruby   Red", txDuplicateRecord}}) {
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
    TypeText("dihs");
    TypeKey(VK_ESCAPE);
    TypeText("di");
    TypeKey(VK_TAB), TypeKey(VK_TAB, {ssShift});
    TypeText("sh");
    TypeKey(VK_RETURN);
  });
  EXPECT_EQ(Names(Horses()), "Ruby Reddish,");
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

// The blank of a name would press New, and what stands before it would be lost.
TEST_F(ListEditors, WhatIsTypedIntoAnEmptyListAreItsNames) {
  InHorses([&](TDudidForm& form) {
    EXPECT_TRUE(form.NewBtn->Focused());
    for (const char* name : {"Silver Star\r", "Luna\r", "Silver\r"}) TypeText(name), Settle();
  });
  EXPECT_EQ(Names(Horses()), "Silver Star,Luna,Silver,");
  InHorses([&](TDudidForm&) {
    TypeText("Silver S");
    EXPECT_EQ(Horses().State(), dsBrowse) << "from then on they look for one";
    EXPECT_EQ(Horses().Fields()[0]->AsString(), "Silver Star");
  });
}

// After the New beside a field, when the list has no names yet and when it has some.
TEST_F(ListEditors, ANewNameMayBePastedAtOnce) {
  for (const char* name : {"Spring Fair", "Autumn Cup"}) {
    SetClipboardText(name);
    In<TShowForm>([] { TShowForm::AddShowName(); },
                  [](TShowForm&) {
                    TypeKey('V', {ssCtrl});
                    TypeKey(VK_RETURN);
                    Settle();
                  });
  }
  EXPECT_EQ(DataModule1->ShowTable->LastAutoIncValue(), 2);
}

// Many people double-click everything.
TEST_F(ListEditors, NewLeadsFromOneNameToTheNext) {
  InHorses([](TDudidForm& form) {
    Click(*form.NewBtn);
    for (const char* name : {"Rex", "Max"}) TypeText(name), TypeKey('N', {ssAlt});
    TypeText("Luna\r");
  });
  EXPECT_EQ(Names(Horses()), "Rex,Max,Luna,");
}

TEST_F(ListEditors, AltELeavesTheListAlsoWhereEnterWasMissed) {
  const std::pair<char, const char*> steps[] = {{'N', "Rex"}, {'N', ""}, {'N', "Rex"}, {'C', " the Great"}, {'C', ""}};
  for (const auto& [command, typed] : steps)
    InHorses([&](TDudidForm& form) {
      const bool listed = command == 'N' && !Horses().IsEmpty() && *typed;
      TypeKey(command, {ssAlt});
      TypeText(typed);
      if (listed) ExpectMessage(txDuplicateRecord), TypeKey('E', {ssAlt});
      if (command == 'C' && *typed) ExpectMessage(txSaveChanges, mbYes);  // she may have meant New
      TypeKey('E', {ssAlt});
      EXPECT_NE(form.ModalResult(), mrNone) << typed;
    });
  EXPECT_EQ(Names(Horses()), "Rex the Great,");
}

// Change was pressed for New, and New afterwards.
TEST_F(ListEditors, NewKeepsTheChangeOfAnOldNameOnlyWhenAsked) {
  for (const TMsgButton answer : {mbNo, mbYes})
    InHorses([&](TDudidForm& form) {
      if (Horses().IsEmpty()) Add(form, "Major");
      TypeKey('C', {ssAlt});
      TypeText("Nova");
      ExpectMessage(txSaveChanges, answer);
      TypeKey('N', {ssAlt});
      TypeText(answer == mbNo ? "Nova\r" : "Luna\r");
    });
  EXPECT_EQ(Names(Horses()), "Major,NovaNova,Luna,");
  InHorses([&](TDudidForm& form) {
    Horses().Locate("Dudid", {"Major"});
    TypeKey('C', {ssAlt});
    form.NameEdit->SelectAll();
    TypeText("Luna");
    ExpectMessage(txSaveChanges, mbYes);
    ExpectMessage(txDuplicateRecord);
    TypeKey('N', {ssAlt});
    EXPECT_EQ(form.NameEdit->Text(), "Luna") << "what cannot be saved stays as it was typed";
    TypeText("!\r");
  });
  EXPECT_EQ(Names(Horses()), "Luna!,NovaNova,Luna,");
}

// Twenty names are entered, and one is there already.
TEST_F(ListEditors, TheNextNameTakesThePlaceOfOneThatIsThere) {
  InHorses([&](TDudidForm& form) {
    for (const char* name : {"Luna", "Luna"}) {
      if (Horses().RecordCount() == 1) ExpectMessage(txDuplicateRecord);
      Add(form, name);
    }
    TypeText("Nova\r");
    ExpectMessage(txDuplicateRecord);
    for (const char* name : {"Luna", "Star"}) Add(form, name);
  });
  EXPECT_EQ(Names(Horses()), "Luna,Nova,Star,");
  InHorses([&](TDudidForm& form) {  // it is there, but gets another name, and then it is not
    ExpectMessage(txDuplicateRecord);
    Add(form, "Star");
    Click(*form.CancelBtn);
    Click(*form.EditBtn);
    TypeText(" Dust\r");
    Click(*form.NewBtn);
    TypeText("Star");
    Add(form, "Rex");
  });
  EXPECT_EQ(Names(Horses()), "Luna,Nova,Star Dust,Star,Rex,");
}

TEST_F(ListEditors, WhereANewNameIsAwaitedADoubleClickChangesNone) {
  In<TShowForm>(TShowForm::EditShowNames, [](TShowForm& form) { Add(form, "Harvest Show"); });
  In<TShowForm>([] { TShowForm::AddShowName(); },
                [](TShowForm& form) {
                  DoubleClick(*form.Grid);
                  TypeText("Autumn Cup\r");
                  Settle();
                  EXPECT_EQ(Names(*form.DataSource1->DataSet()), "Autumn Cup,Harvest Show,");
                });
}

// Hands make slips and go on with the mouse or the arrows.
TEST_F(ListEditors, ANameIsFoundHoweverItIsTyped) {
  InHorses([&](TDudidForm& form) {
    for (const char* name : {"Lark", "Pepper", "Sable", "Sally", "Spot", "lark"}) Add(form, name);
    const auto expect = [&](const char* name) {
      EXPECT_EQ(Horses().Fields()[0]->AsString(), name);
      clock.Advance(3000);
    };
    TypeText("sa\bp");
    expect("Spot");
    TypeText("sax");
    clock.Advance(3000);  // to read why not
    TypeText("\bl");
    expect("Sally");
    TypeText("saxx\b\bl");  // one for each
    expect("Sally");
    TypeText("s");
    TypeKey(VK_DOWN);
    TypeText("l");
    expect("Lark");
    TypeText("s");
    Click(*form.Grid, 20, 8);
    TypeText("p");
    expect("Pepper");
    TypeText("x");
    TypeKey(VK_UP);
    TypeText("s");
    expect("Sable");
    TypeText("Lark");
    expect("Lark");
    TypeText("lark");  // another one
    expect("lark");
  });
}

TEST_F(ListEditors, KeepWhatIsUsed) {
  InHorses([&](TDudidForm& form) {
    Add(form, "Amber");
    Add(form, "Ruby");
    DataModule1->AdjustDudidUse(1);
    Settle();
    TypeText("ru");
    ExpectMessage(txBeingUsed);
    Click(*form.DelBtn);
    TypeText("am");  // the next one, at once
    EXPECT_EQ(Horses().Fields()[0]->AsString(), "Amber");
  });
  EXPECT_EQ(Horses().RecordCount(), 2);
}

// Change was pressed for New, and what stood before the new name was taken away; or a new horse comes for a sold one.
TEST_F(ListEditors, ANewNameOverOneThatIsUsedLeavesItToItsShows) {
  const struct {
    const char *old, *name;
    bool used, asks;
    TMsgButton answer;
    const char* names;
  } cases[] = {{"Biscuit", "Toffee", true, true, mbYes, "Biscuit,Toffee,"},
               {"Biscuit", "Toffee", true, true, mbNo, "Toffee,"},
               {"Biscuit", "Toffee", false, false, mbYes, "Toffee,"},
               {"Otley Show", "Thirsk Show", true, true, mbYes, "Otley Show,Thirsk Show,"},
               {"Mr Sykes", "Miss Booth", true, true, mbYes, "Mr Sykes,Miss Booth,"},
               {"Novice 2025", "Novice 2026", true, true, mbYes, "Novice 2025,Novice 2026,"},
               {"Poles 6 ft", "Poles 60 ft", true, false, mbYes, "Poles 60 ft,"},
               {"Biscit", "Biscuit", true, false, mbYes, "Biscuit,"},
               {"ruby", "Ruby Red Rose", true, false, mbYes, "Ruby Red Rose,"},
               {"Nerrylegs", "Merrylegs", true, false, mbYes, "Merrylegs,"}};
  for (const auto& [old, name, used, asks, answer, names] : cases) {
    SCOPED_TRACE(std::string(old) + " " + name);
    while (!Horses().IsEmpty()) Horses().Delete();
    InHorses([&](TDudidForm& form) {
      Add(form, old);
      const std::int64_t number = Horses().Fields()[1]->AsInteger();
      if (used) DataModule1->AdjustDudidUse(number);
      Settle();
      Click(*form.EditBtn);
      form.NameEdit->SelectAll();
      TypeText(name);
      if (asks) ExpectMessage(Format(LoadStr(txKeepInShows), old), answer);
      Click(*form.OkBtn);
      EXPECT_EQ(Horses().Fields()[0]->AsString(), name);
      EXPECT_EQ(Horses().Fields()[1]->AsInteger() == number, !asks || answer == mbNo);
    });
    EXPECT_EQ(Names(Horses()), names);
  }
}

TEST_F(ListEditors, DeleteNothingWhileAVisitIsWritten) {
  InHorses([&](TDudidForm& form) { Add(form, "Ruby"); });
  DataModule1->NewVisit(EncodeDate(2004, 5, 1), 1);
  InHorses([&](TDudidForm& form) {
    EXPECT_FALSE(form.DelBtn->Enabled());
    form.DataSetDelete1Execute(nullptr);
    Add(form, "Opal");
  });
  DataModule1->CancelVisit();
  EXPECT_EQ(Names(Horses()), "Ruby,Opal,");
}

TEST_F(ListEditors, KeepTheProgramsOwnRows) {
  const auto check = [&](TListEditorForm& form, const std::string& own) {
    TDataSet& list = *form.DataSource1->DataSet();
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
  InHorses([&](TDudidForm& form) {
    for (int i = 1; i <= 15; ++i) {
      Add(form, "Horse " + std::to_string(i));
      EXPECT_EQ(form.Grid->ShowVertScrollBar(), i > 14);
    }
    EXPECT_EQ(form.Grid->RowsThatFit(), 14);
  });
  In<TPointSystemForm>(TPointSystemForm::EditPointSystems, [&](TPointSystemForm& form) {
    for (int i = 4; i <= 12; ++i) {
      Add(form, "System " + std::to_string(i));
      EXPECT_EQ(form.Grid->ShowVertScrollBar(), i > 11);
    }
    EXPECT_EQ(form.Grid->RowsThatFit(), 11);
  });
}

TEST_F(ListEditors, AskBeforeClosingWithChanges) {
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
    for (const char* points : {"10", "8", "9", "6", "5", "4", "3", "2"}) {
      TypeKey(VK_TAB);
      TypeText(points);
    }
    ExpectMessage(txPointsTooHigh);
    TypeKey(VK_RETURN);
    EXPECT_TRUE(form.PlaceEdit(3).Focused());
    TypeKey(VK_DOWN);
    TypeKey(VK_RETURN);
    Settle();
    EXPECT_EQ(DataModule1->PointSystemsTable->State(), dsBrowse);
    EXPECT_EQ(Find<TfcLabel>(form, "Place3PointLabel").Caption(), "8");
  });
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
    Click(form.PlaceEdit(2));
    ExpectMessage(txSaveChanges, mbNo);
    PressCloseBox(form);
  });
  EXPECT_EQ(DataModule1->PointSystemsTable->RecordCount(), 3);
}

}  // namespace
