// What a rider types is what the book keeps, and nothing else.
#include "app/lists/list_editors.h"
#include "app/shows/class_result.h"
#include "app/shows/show_editor.h"
#include "app/shows/shows_testing.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/spin_edit.h"
#include "controls/grid/data_grid.h"
#include "platform/core/locale.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/session_end.h"
#include "platform/widgets/tabs.h"

namespace {

using testing::HasSubstr;

struct Typing : TShowsTest {
  void SetUp() override {
    TShowsTest::SetUp();
    Write(Day(5, 1), 1, {Result(1), Result(2), Result(3)});
    OpenShows();
  }
  void TearDown() override { ResumeAsking(); }

  static TValues Result(int class_num) { return {{"ClassNum", class_num}, {"DudidNum", 1}, {"NumRiders", 9}}; }
  static std::string Horses() { return Uses(*DataModule1->HorsesTable); }
  static bool IsOpen(TCustomForm& form) { return form.ModalResult() == mrNone; }

  static void InHorses(std::function<void(TDudidForm&)> work) {
    Answer<TDudidForm>([work](TDudidForm& form) {
      work(form);
      TypeKey(VK_ESCAPE);
    });
    TDudidForm::EditHorses();
  }
  static void InVisit(std::function<void(TEditShowForm&)> work) {
    Answer(std::move(work));
    Click(*ShowResultsForm->EditBtn);
  }
  // Changes the first class and saves the visit.
  static void InClass(std::function<void(TEditClassInShowForm&)> work) {
    InVisit([work](TEditShowForm& form) {
      Answer(work);
      TypeKey('C', {ssAlt});
      Click(*form.OkBtn);
    });
  }
  static std::string Stored(const char* field) { return DataModule1->ResultsTable->FieldByName(field).AsString(); }

  // The table as another copy of the program has it, on its first row.
  TEngineTable& Other(const char* name) {
    auto& table = *new TEngineTable(other.get());
    table.SetDatabaseName("DudidData");
    table.SetTableName(name);
    table.Open();
    return table;
  }
  TOwned<TComponent> other{new TComponent(nullptr)};
};

TEST_F(Typing, EveryCharacterArrivesInTheMiddleOfAName) {
  InHorses([](TDudidForm& form) {
    Click(*form.NewBtn);
    for (int code = ' '; code < 256; ++code) {
      const std::string character(1, static_cast<char>(code));
      if (code == 127 || (ToWide(character)[0] >= 0x80 && ToWide(character)[0] < 0xA0)) continue;
      form.NameEdit->SetText("Mary");
      form.NameEdit->SetSelection(2, 2);
      TypeText(character + "-");
      EXPECT_EQ(form.NameEdit->Text(), "Ma" + character + "-ry");
    }
    form.NameEdit->SelectAll();
    TypeText("Dun & Dusted [100%]\r");
  });
  EXPECT_EQ(Horses(), "Dun & Dusted [100%] 0, Fox 3, Star 0");
}

TEST_F(Typing, UndoBringsBackACommaThatStillCounts) {
  InClass([](TEditClassInShowForm& form) {
    Type(*form.ClassPointEdit, "12,5");
    form.ClassPointEdit->SetFocus();
    TypeText("7,5");
    TypeKey(VK_UP);
    TypeKey('Z', {ssCtrl});
    EXPECT_EQ(form.ClassPointEdit->Text(), "7,5");
    Click(*form.OkBtn);
  });
  EXPECT_EQ(Stored("ClassPoints"), "7.5");
}

TEST_F(Typing, APlaceMayBeWrittenAsOnARibbon) {
  InClass([](TEditClassInShowForm& form) {
    for (const char* place : {"1st", "3rd", "8th", "3\xB0", "4.", "5a", "2ND"}) {
      form.PlaceEdit->SetFocus();
      TypeText(std::string(place) + "\t");
      EXPECT_EQ(form.PlaceEdit->Text(), std::string(place, 1));
    }
    TypeKey(VK_RETURN);
  });
  EXPECT_EQ(Stored("Place"), "2");
}

TEST_F(Typing, WhatIsNoNumberIsRefusedInPlainWords) {
  InClass([](TEditClassInShowForm& form) {
    for (TwwDBCustomEdit* edit :
         std::vector<TwwDBCustomEdit*>{form.ClassPointEdit, form.NumRidersEdit, form.ClassFeeEdit})
      for (const char* text : {"1-", "1+2", "--1", "1.2.", "1..", "1e", "1,2,", ".-"}) {
        edit->SetFocus();
        edit->SelectAll();
        TypeText(text);
        TypeKey(VK_TAB);
        EXPECT_EQ(TakeErrors(), std::vector<std::string>()) << edit->Name() << " " << text;
        edit->SetFocus();
        edit->SelectAll();
        TypeText("9\t");
      }
    Click(*form.OkBtn);
  });
}

TEST_F(Typing, AnAmountTooLongForItsFieldShowsItsFirstDigits) {
  InClass([](TEditClassInShowForm& form) {
    Type(*form.ClassFeeEdit, "100000000000");
    const TBitmap one = PictureOf(*form.ClassFeeEdit);
    Type(*form.ClassFeeEdit, "200000000000");
    EXPECT_GT(Differences(one, PictureOf(*form.ClassFeeEdit)), 0);
    Click(*form.OkBtn);
  });
}

TEST_F(Typing, AnAmountSpoiltInItsMiddleIsRefusedInPlainWords) {
  InClass([](TEditClassInShowForm& form) {
    form.ClassFeeEdit->SetFocus();
    TypeText("12.50");
    TypeKey(VK_LEFT);
    TypeText("5");
    ASSERT_EQ(form.ClassFeeEdit->Text(), "12.550");
    for (int i = 0; i < 2; ++i) Click(*form.OkBtn), TypeKey(VK_RETURN);
    EXPECT_TRUE(IsOpen(form) && form.ClassFeeEdit->Focused());
    EXPECT_EQ(ShownHint(), "Please write the amount like 1250.50.");
    ExpectMessage(txSaveChanges, mbNo);
    Click(*form.CancelBtn);
    EXPECT_FALSE(IsOpen(form));
  });
  EXPECT_EQ(Stored("ClassFee"), "");
}

TEST_F(Typing, AListKeepsPlainLetters) {
  Click(*ShowResultsForm->ResultsGrid, 10, 5);
  TypeText("Derby Cox");
  InHorses([](TDudidForm&) {
    TypeKey(VK_DOWN);
    TypeText("Dusty Casper");
  });
  EXPECT_TRUE(MainForm->Showing() && ShowResultsForm);
  EXPECT_EQ(Horses(), "Fox 3, Star 0");
  EXPECT_EQ(DataModule1->UserShowTable->RecordCount(), 1);
}

TEST_F(Typing, ALetterThatTheBookCannotHoldIsRefusedWithAWord) {
  InHorses([](TDudidForm& form) {
    Click(*form.NewBtn);
    TypeText("Stanis");
    Compose(u"\u0142");
    TypeText("aw\r");
    EXPECT_EQ(form.NameEdit->Text(), "Stanisaw") << "only the letter itself";
    EXPECT_TRUE(form.NameEdit->Focused());
    EXPECT_THAT(ShownHint(), HasSubstr("Western European"));
    SetClipboardWideText(u"K\u0159i\u017E\u00EDk");
    TypeKey('V', {ssCtrl});
    EXPECT_THAT(ShownHint(), HasSubstr("Western European"));
    form.NameEdit->SelectAll();
    TypeKey(VK_DELETE);
    TypeText("Stanislaw\r");
  });
  EXPECT_EQ(Horses(), "Fox 3, Stanislaw 0, Star 0");
}

TEST_F(Typing, NumbersAreStoredAsTheyAreMeant) {
  for (const char* name : {"en_GB", "nl_NL", "pl_PL", "de_DE"})
    for (const std::string sign : {".", ","}) {
      Locale() = LocaleOf(name);
      InClass([&](TEditClassInShowForm& form) {
        Type(*form.PrizeMoneyEdit, "12" + sign + "50");
        form.ClassPointEdit->SetFocus();
        TypeText("4" + sign + "5\r");
        EXPECT_FALSE(IsOpen(form));
      });
      Locale() = {};
      EXPECT_EQ(Stored("PrizeMoney") + " " + Stored("ClassPoints") + " " + Stored("JudgePoints1"), "12.5 4.5 4.5")
          << name;
      InClass([](TEditClassInShowForm& form) {
        Type(*form.PrizeMoneyEdit, "1");
        Type(*form.ClassPointEdit, "0");
        TypeKey(VK_RETURN);
        Click(*form.OkBtn);
      });
      EXPECT_EQ(Stored("ClassPoints") + Stored("JudgePoints1"), "") << "0 is none";
    }
}

TEST_F(Typing, AJudgeGivesHalfPoints) {
  InVisit([](TEditShowForm& form) {
    Click(Find(form, "OneJudgePerClassEdit"), 6, 12);
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      dialog.JudgePointsEdit->SetFocus();
      TypeText("7.5\r");
    });
    TypeKey('C', {ssAlt});
    Click(*form.OkBtn);
  });
  EXPECT_EQ(Stored("JudgePoints1"), "7.5");
}

TEST_F(Typing, TheClassDialogStaysOpenForWhatItDidNotTake) {
  const struct {
    const char *Edit, *Typed, *Reason;
  } cases[] = {{"PlaceEdit", "12", "Enter a number up to 8, or 0 if you did not place."},
               {"PlaceEdit", "out", "or 0 if you did not place."},
               {"NumRidersEdit", "120", "No more than 2 characters"},
               {"ClassPointEdit", "0.2", "The smallest number here is 0.5."},
               {"ClassFeeEdit", ".", "Only a number fits here."},
               {"ClassFeeEdit", "12 50", "more than one way"},
               {"ClassFeeEdit", "99999999999999999999", "No more than 12 characters"},
               {"PrizeMoneyEdit", "1,2,3", "more than one way"}};
  for (const auto& one : cases)
    for (const bool clicked : {false, true})
      InClass([&](TEditClassInShowForm& form) {
        Type(*form.JudgeEdit, "F");  // which fits, and is worth a question
        auto& edit = Find<TWinControl>(form, one.Edit);
        edit.SetFocus();
        TypeText(one.Typed);
        clicked ? Click(*form.OkBtn) : TypeKey(VK_RETURN);
        EXPECT_TRUE(IsOpen(form) && edit.Focused()) << one.Typed;
        EXPECT_THAT(ShownHint(), HasSubstr(one.Reason));
        ExpectMessage(txSaveChanges, mbNo);
        Click(*form.CancelBtn);
      });
  EXPECT_EQ(ShownHint(), "") << "it has gone with its dialog";
}

// With the eyes on her list she types all of a class, whatever has been wrong. Nothing takes the place of what she
// typed.
TEST_F(Typing, APlaceThatIsNotAmongTheEightWaitsUntilItIsMended) {
  const char* reason = "Enter a number up to 8, or 0 if you did not place.";
  const auto hold = [&](TEditClassInShowForm& form, TwwDBSpinEdit& edit, const char* text) {
    for (const bool clicked : {false, true, false}) {
      clicked ? Click(*form.OkBtn) : TypeKey(VK_RETURN);
      EXPECT_TRUE(IsOpen(form) && edit.Focused());
      EXPECT_EQ(edit.Text().substr(0, static_cast<std::size_t>(edit.SelLength())), text) << "marked";
      EXPECT_EQ(ShownHint(), reason);
      TypeKey(VK_TAB);  // which mends nothing
    }
    edit.SetFocus();
  };
  InVisit([&](TEditShowForm& visit) {
    Click(Find(visit, "OneJudgePerClassEdit"), 6, 12);
    Answer<TEditClassInShowForm>([&](TEditClassInShowForm& form) {
      form.PlaceEdit->SetFocus();
      TypeText("12\t30\t5\t10\t");
      EXPECT_EQ(form.PlaceEdit->Text() + " " + form.NumRidersEdit->Text(), "12 30");
      hold(form, *form.PlaceEdit, "12");
      TypeText("0");
      form.JudgePlaceEdit->SetFocus();
      TypeText("11\t");
      hold(form, *form.JudgePlaceEdit, "11");
      TypeText("0\r");
    });
    TypeKey('C', {ssAlt});
    Click(*visit.OkBtn);
  });
  EXPECT_EQ(Stored("Place") + " " + Stored("NumRiders") + " " + Stored("PrizeMoney") + " " + Stored("ClassFee") + " " +
                Stored("JudgePlace1"),
            "0 30 5 10 0");
}

TEST_F(Typing, ADateCanBeTypedAgain) {
  Answer<TGetShowDateForm>([](TGetShowDateForm& form) {
    TypeText("2/30/2004\r");
    EXPECT_TRUE(IsOpen(form));
    ExpectMessage(txShowOnDate);
    TypeText("5/1/2004\r");
    TypeText("5/2/2004");
    EXPECT_EQ(form.DateEdit->Text(), "5/2/2004");
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->NewBtn);
}

TEST_F(Typing, AShowBehindARefusedDateIsNoneOfToday) {
  for (const auto& [country, day] : {std::pair{"en_US", "17/5/2004"},
                                     {"en_US", "5/17/2004r."},
                                     {"sv_SE", "5-17"},  // lacks its year
                                     {"sv_SE", "17/5"}})
    for (const char* on : {"\r", "\t\r", "\r\r", " "}) {
      Locale() = LocaleOf(country);
      bool open = false;
      Answer<TGetShowDateForm>([&, typed = std::string(day) + on + "Spring"](TGetShowDateForm& form) {
        TypeText(typed);
        open = IsOpen(form);
        if (open) Click(*form.CancelBtn);
      });
      Click(*ShowResultsForm->NewBtn);
      Locale() = {};
      EXPECT_TRUE(open) << day << ", " << std::string(on).size() << " keys";
    }
}

TEST_F(Typing, AShowBehindTheDateIsLookedFor) {
  Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("5/2/2004Sp"); });
  Answer<TGetShowNameForm>([](TGetShowNameForm& form) {
    TypeText("ring");
    EXPECT_EQ(DataModule1->ShowTableShow->AsString(), "Spring Fair");
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->NewBtn);
}

TEST_F(Typing, TheFirstShowOfABookCanStandBehindTheDate) {
  TmeEngineTable& shows = *DataModule1->ShowTable;
  for (shows.CancelRange(); !shows.IsEmpty();) shows.Delete();
  Answer<TGetShowDateForm>([](TGetShowDateForm&) { TypeText("5/2/2004Sp"); });
  AnswerModal([](TCustomForm&) {});  // the list of shows, which is empty
  Answer<TShowForm>([](TShowForm& form) {
    Settle();
    TypeText("ring Fair");
    EXPECT_EQ(form.NameEdit->Text(), "Spring Fair");
    TypeKey('E', {ssAlt});
    PressKeyLater(VK_ESCAPE);
  });
  Click(*ShowResultsForm->NewBtn);
}

TEST_F(Typing, TheVisitEditorOpensOnTheChosenClassAndEscapeAsks) {
  DataModule1->ResultsTable->Last();
  InVisit([](TEditShowForm& form) {
    EXPECT_EQ(DataModule1->VisitResultsTable->FieldByName("ClassName").AsString(), "Trail");
    EXPECT_TRUE(form.ResultGrid->Focused());
    TypeKey(VK_UP);
    ExpectMessage(txDelete, mbYes);
    TypeKey('D', {ssAlt});
    TypeKey(VK_TAB, {ssCtrl});
    EXPECT_EQ(form.PageControl1->ActivePageIndex(), 1);
    ExpectMessage(txSaveChanges, mbYes);
    TypeKey(VK_ESCAPE);
  });
  EXPECT_EQ(Rows(*DataModule1->ResultsTable, "ClassName"), "Barrels, Trail");
}

TEST_F(Typing, SaveTwiceSavesOnce) {
  InVisit([](TEditShowForm& form) { DoubleClick(*form.OkBtn); });
  InVisit([](TEditShowForm&) { TypeText("\r\r"); });
  EXPECT_FALSE(DataModule1->EditingVisit());
}

TEST_F(Typing, WhatAnotherCopyHasTakenAwayIsSaidInPlainWords) {
  Write(Day(6, 1), 2, {Result(1)});
  Write(Day(7, 1), 2, {Result(2)});
  DataModule1->UserShowTable->First();
  TEngineTable& visits = Other("UserShows");
  visits.Delete();
  ExpectMessage(LoadStr(txVisitGone));
  Click(*ShowResultsForm->EditBtn);
  visits.Delete();
  ExpectMessage(LoadStr(txDeleteShow) + "\nSpring Fair, 6/1/2004", mbYes);
  ExpectMessage(LoadStr(txVisitGone));
  Click(*ShowResultsForm->DelBtn);
  EXPECT_EQ(Rows(*DataModule1->UserShowTable, "Date"), "7/1/2004");

  InHorses([&](TDudidForm& form) {
    TypeKey(VK_HOME, {ssCtrl});
    Other("Horses").Delete();
    ExpectMessage(LoadStr(txRowChanged));
    Click(*form.EditBtn);
  });
  EXPECT_EQ(Horses(), "Star 0");

  InVisit([&](TEditShowForm& form) {
    Other("Users").Delete();
    ExpectMessage(txUserGone);
    Click(*form.OkBtn);
    EXPECT_TRUE(IsOpen(form)) << "she can still read what she has written";
    Click(*form.CancelBtn);
  });
  EXPECT_FALSE(ShowResultsForm);
  EXPECT_EQ(MainForm->CurrentUser, "");
}

TEST_F(Typing, TheEndOfTheSessionStoresNothingHalfWritten) {
  InVisit([](TEditShowForm&) {
    Answer<TEditClassInShowForm>([](TEditClassInShowForm& dialog) {
      Type(*dialog.PrizeMoneyEdit, "500");
      dialog.ClassFeeEdit->SetFocus();
      TypeText("1,");
      EndWithoutAsking();
    });
    TypeKey('C', {ssAlt});
  });
  EXPECT_FALSE(DataModule1->EditingVisit());
  EXPECT_EQ(Stored("PrizeMoney"), "");
}

}  // namespace
