// What a rider types is what the book keeps, and nothing else.
#include "app/lists/list_editors.h"
#include "app/shows/class_result.h"
#include "app/shows/show_editor.h"
#include "app/shows/show_pickers.h"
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
    EXPECT_THAT(ShownHint(), HasSubstr("Western European"));
    TypeText("aw");
    EXPECT_EQ(form.NameEdit->Text(), "Stanisaw") << "only the letter itself";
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
  for (const char* name : {"en_GB", "nl_NL", "pl_PL", "de_DE"}) {
    Locale() = LocaleOf(name);
    const char sign = Locale().DecimalSeparator;
    InClass([&](TEditClassInShowForm& form) {
      Type(*form.PrizeMoneyEdit, std::string("12") + sign + "50");
      form.ClassPointEdit->SetFocus();
      TypeText("100\t");
      EXPECT_THAT(ShownHint(), HasSubstr(std::string("Enter 0 to 99") + sign + "5"));
      form.ClassPointEdit->SetFocus();
      TypeText(std::string("4") + sign + "5\r");
      EXPECT_FALSE(IsOpen(form));
    });
    Locale() = {};
    EXPECT_EQ(Stored("PrizeMoney") + " " + Stored("ClassPoints") + " " + Stored("JudgePoints1"), "12.5 4.5 4.5")
        << name;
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

// Something is typed into one field of the class dialog, Tab goes on, and Ok is chosen. What the field cannot hold
// stands there as it was typed, and the dialog stays open.
TEST_F(Typing, NothingIsStoredThatWasNotTyped) {
  const struct {
    const char *Edit, *Typed, *Left, *Reason, *Stored;
  } cases[] = {{"PlaceEdit", "12", "12", "Enter a number up to 8, or 0 if you did not place.", nullptr},
               {"PlaceEdit", "-1", "-1", "Enter a number up to 8, or 0 if you did not place.", nullptr},
               {"PlaceEdit", "3.5", "3.5", "Enter a number up to 8, or 0 if you did not place.", nullptr},
               {"PlaceEdit", "3/8", "3/8", "Enter a number up to 8, or 0 if you did not place.", nullptr},
               {"PlaceEdit", "out", "1", "Enter a number up to 8, or 0 if you did not place.", "1"},
               {"PlaceEdit", "3rd", "3", "Enter a number up to 8, or 0 if you did not place.", "3"},
               {"NumRidersEdit", "120", "120", "The largest number here is 99.", nullptr},
               {"NumRidersEdit", "0", "0", "The smallest number here is 1.", nullptr},
               {"ClassPointEdit", "100", "100", "Enter 0 to 99.5, or nothing for no points.", nullptr},
               {"ClassPointEdit", "1,5", "1,5", "Enter 0 to 99.5, or nothing for no points.", nullptr},
               {"ClassPointEdit", "0", "0", "", "0"},
               {"ClassFeeEdit", "12.345", "12.345", "Please write the amount like 1250.50.", nullptr},
               {"ClassFeeEdit", "12,50", "12,50", "Only a number fits here.", nullptr},
               {"ClassFeeEdit", "12:50", "12:50", "Only a number fits here.", nullptr},
               {"ClassFeeEdit", "2*50", "2*50", "Only a number fits here.", nullptr},
               {"ClassFeeEdit", "-5", "-5", "Please write the amount like 1250.50.", nullptr},
               {"ClassFeeEdit", ".", ".", "Only a number fits here.", nullptr},
               {"ClassFeeEdit", "free", "", "That character does not fit here.", ""},
               {"ClassFeeEdit", "$15", "$15.00", "", "15"},
               {"PrizeMoneyEdit", "^12 dollars", "", "Only a number fits here.", ""},
               {"PrizeMoneyEdit", "1,250", "$1,250.00", "", "1250"},
               {"PrizeMoneyEdit", "^ 1 500", "$1,500.00", "", "1500"},
               {"PrizeMoneyEdit", "2 500", "$2,500.00", "", "2500"},
               {"PrizeMoneyEdit", " ", "$2,500.00", "Only a number fits here.", "2500"},
               {"PrizeMoneyEdit", "1,2,3", "1,2,3", "Only a number fits here.", nullptr},
               {"PrizeMoneyEdit", "^12.345", "12.345", "Please write the amount like 1250.50.", nullptr}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.Typed);
    std::string field, before;
    InClass([&](TEditClassInShowForm& form) {
      auto& edit = dynamic_cast<TwwDBCustomEdit&>(Find<TWinControl>(form, one.Edit));
      field = edit.DataField();
      before = edit.Field()->AsString();
      edit.SetFocus();
      edit.SelectAll();
      SetClipboardText(one.Typed + 1);
      *one.Typed == '^' ? TypeKey('V', {ssCtrl}) : TypeText(one.Typed);
      TypeKey(VK_TAB);
      EXPECT_FALSE(edit.Focused());
      EXPECT_EQ(edit.Text(), one.Left);
      EXPECT_THAT(ShownHint(), HasSubstr(one.Reason));
      Click(*form.OkBtn);
      EXPECT_EQ(IsOpen(form), !one.Stored);
      EXPECT_EQ(edit.Focused(), !one.Stored);
      if (!IsOpen(form)) return;
      EXPECT_EQ(edit.Text(), one.Left);
      TypeKey(VK_RETURN);
      EXPECT_TRUE(IsOpen(form));
      Click(*form.CancelBtn);
    });
    EXPECT_EQ(Stored(field.c_str()), one.Stored ? one.Stored : before);
  }
}

// With the eyes on her list she types all of a class, whatever has been wrong. Nothing takes the place of what she
// typed.
TEST_F(Typing, APlaceThatIsNotAmongTheEightWaitsUntilItIsMended) {
  const auto hold = [](TEditClassInShowForm& form, TwwDBSpinEdit& edit, const char* text, const char* reason) {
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
      hold(form, *form.PlaceEdit, "12", "Enter a number up to 8, or 0 if you did not place.");
      TypeText("0");
      form.JudgePlaceEdit->SetFocus();
      TypeText("11\t");
      hold(form, *form.JudgePlaceEdit, "11", "The largest number here is 8.");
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
    for (const char* no_date : {"2/30/2004", "12/2025", "6/45", "14/6", "6/31", "5/18/202"}) {
      TypeText(no_date);
      TypeKey(VK_TAB);
      EXPECT_EQ(form.DateEdit->Text(), no_date);
      Click(*form.OkBtn);
      EXPECT_TRUE(IsOpen(form) && form.DateEdit->Focused()) << no_date;
      EXPECT_EQ(form.DateEdit->Text(), no_date);
    }
    ExpectMessage(txShowOnDate);
    TypeText("5/1/2004\r");
    TypeText("5/2/2004");
    EXPECT_EQ(form.DateEdit->Text(), "5/2/2004");
    Click(*form.CancelBtn);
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
  EXPECT_FALSE(DataModule1->EditingVisit());
}

TEST_F(Typing, WhatAnotherCopyHasTakenAwayIsSaidInPlainWords) {
  Write(Day(6, 1), 2, {Result(1)});
  Write(Day(7, 1), 2, {Result(2)});
  DataModule1->UserShowTable->First();
  TEngineTable& visits = Other("UserShows");
  visits.Delete();
  Click(*ShowResultsForm->EditBtn);
  EXPECT_EQ(TakeErrors(), std::vector<std::string>{LoadStr(txRowChanged)});
  visits.Delete();
  ExpectMessage(txDeleteShow, mbYes);
  ExpectMessage(LoadStr(txDeleteFailed) + "\n" + LoadStr(txRowChanged));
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
    Click(*form.OkBtn);
    EXPECT_EQ(TakeErrors(), std::vector<std::string>{LoadStr(txUserGone)});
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
