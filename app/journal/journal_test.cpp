#include "app/journal/journal.h"

#include "app/album/album.h"
#include "app/common/settings.h"
#include "app/common/writing_testing.h"
#include "app/journal/unsaved_entry.h"
#include "controls/edit/combo_box.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/lookup_combo.h"
#include "controls/graphic/combos/color_combo.h"
#include "controls/graphic/combos/font_combo.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/clock.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/resources.h"
#include "platform/graphics/rtf.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/window.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/panels.h"

namespace {

struct Journal : TWritingTest {
  void SetUp() override {
    TWritingTest::SetUp();
    Click(*MainForm->JournalBtn);
    ASSERT_TRUE(JournalForm);
  }

  static TDateTime June(int day) { return EncodeDate(2025, 6, day); }
  static void AnswerDate(int day) {
    AnswerModal([day](TCustomForm& form) {
      dynamic_cast<TGetJournalDateForm&>(form).DateEdit->SetDate(June(day));
      TypeKey(VK_RETURN);
    });
  }
  static void Begin(int day, const std::string& text) {
    AnswerDate(day);
    Click(*JournalForm->NewBtn);
    TypeText(text);
  }
  static void Write(int day, const std::string& text) {
    Begin(day, text);
    Click(*JournalForm->SaveBtn);
  }
  static std::string Page() { return JournalForm->DateSelector->Text() + " " + JournalForm->RichEdit->Text(); }
  static std::string Commands() {
    const TJournalForm& form = *JournalForm.Get();
    return Enabled({form.NewBtn, form.EditBtn, form.SpellBtn, form.DelBtn, form.SaveBtn, form.CancelBtn, form.PrintBtn,
                    form.ExitBtn, form.PrevBtn, form.NextBtn});
  }

  void ComeBack() {
    Choose("Users", "Anna");
    ExpectMessage(txEntryUnsaved);
    Click(*MainForm->JournalBtn);
    Settle();
  }

  // The table as another copy of the program sees it.
  static TOwned<TEngineTable> Other() {
    TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName("DudidData");
    table->SetTableName("Journal");
    table->Open();
    return table;
  }
  static std::string Stored() {  // "1 14 text": user, day and words of each entry
    std::string rows;
    for (const auto table = Other(); !table->Eof(); table->Next())
      rows += table->FieldByName("UserNum").AsString() + " " +
              std::to_string(DecodeDate(table->FieldByName("Date").AsDateTime()).Day) + " " +
              PlainTextOf(ReadRtf(table->FieldByName("Memo").AsString())) + ";";
    return rows;
  }
  static std::vector<TTextRun> StoredRuns() {
    return ReadRtf(DataModule1->JournalTableMemo->AsString()).Paragraphs.at(0).Runs;
  }
};

TEST_F(Journal, EntriesStandInTheOrderOfTheirDates) {
  EXPECT_TRUE(JournalForm->NoDataLabel->Showing());
  EXPECT_EQ(JournalForm->JournalLabel->Caption(), "Anna's ");
  EXPECT_EQ(Commands(), "NewBtn ExitBtn");
  Begin(14, "Dun & Dusted won!");
  EXPECT_EQ(Commands(), "NewBtn SpellBtn SaveBtn CancelBtn");
  EXPECT_TRUE(JournalForm->EditPanel->Showing());
  Click(*JournalForm->SaveBtn);
  EXPECT_FALSE(JournalForm->EditPanel->Showing());
  Write(20, "last");
  Write(2, "first");
  EXPECT_EQ(Page(), "6/2/2025 first");
  EXPECT_EQ(Commands(), "NewBtn EditBtn DelBtn PrintBtn ExitBtn NextBtn");
  Click(*JournalForm->NextBtn);
  EXPECT_EQ(Page(), "6/14/2025 Dun & Dusted won!");

  JournalForm->DateSelector->SetFocus();
  TypeKey(VK_DOWN, {ssAlt});
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  EXPECT_EQ(Page(), "6/20/2025 last");
  TypeText("6/5/2025\r");  // which opens the list
  EXPECT_EQ(Page(), "6/2/2025 first") << "the nearest day";
  for (int i = 0; i < 2; ++i) Click(*JournalForm->NextBtn);
  ExpectMessage(txDelete, mbNo);
  Click(*JournalForm->DelBtn);
  ExpectMessage(txDelete, mbYes);
  Click(*JournalForm->DelBtn);
  EXPECT_EQ(Page(), "6/14/2025 Dun & Dusted won!");
  EXPECT_EQ(Commands(), "NewBtn EditBtn DelBtn PrintBtn ExitBtn PrevBtn");
  Restart();
  EXPECT_EQ(Stored(), "1 2 first;1 14 Dun & Dusted won!;");
}

// Who types slowly sees the nearest page before the date is whole.
TEST_F(Journal, ADateToGoToCanBeTypedSlowly) {
  Write(2, "first");
  Write(20, "last");
  Click(*JournalForm->PrevBtn);
  JournalForm->DateSelector->SetFocus();
  {
    TTestClock clock;
    for (const char* typed : {"6/20", "/20", "25"}) TypeText(typed), clock.Advance(500);
  }
  TypeKey(VK_RETURN);
  EXPECT_EQ(Page(), "6/20/2025 last");
}

// Her eyes are on the paper that she copies from.
TEST_F(Journal, WhoTypesADayWithoutEntryAndWritesOnBeginsThatOne) {
  Write(1, "old");
  Write(14, "Xavier");
  const struct {
    const char* Name;
    std::function<void()> Leave;
  } ways[] = {{"Tab", [] { TypeKey(VK_TAB); }},
              {"Enter and a click", [] { TypeKey(VK_RETURN), Click(*JournalForm->RichEdit); }},
              {"a click", [] { Click(*JournalForm->RichEdit); }}};
  std::string stored = Stored();
  int day = 20;
  for (const auto& [name, leave] : ways) {
    SCOPED_TRACE(name);
    const std::string date = "6/" + std::to_string(++day) + "/2025";
    JournalForm->DateSelector->SetFocus();
    TypeText(date);
    leave();
    EXPECT_EQ(Page(), day == 21 ? "6/14/2025 Xavier" : "6/" + std::to_string(day - 1) + "/2025 We won.");
    TypeText("We won.");
    EXPECT_EQ(Page(), date + " We won.");
    EXPECT_EQ(ShownHint(), "This begins a new entry, for " + date + ".");
    TypeKey('S', {ssAlt});
    EXPECT_EQ(Stored(), stored += "1 " + std::to_string(day) + " We won.;");
  }

  // Who has seen the page that came, and has turned to another one or pressed Change, writes there.
  const auto ask = [] {
    JournalForm->DateSelector->SetFocus();
    TypeText("6/12/2025\r");
    EXPECT_EQ(ShownHint(), "There is nothing on 6/12/2025. This is the nearest day.");
    EXPECT_EQ(Page(), "6/14/2025 Xavier");
  };
  ask();
  Click(*JournalForm->EditBtn);
  TypeText("!");
  EXPECT_EQ(Page(), "6/14/2025 Xavier!");
  ExpectMessage(txSaveChanges, mbNo);
  Click(*JournalForm->CancelBtn);
  ask();
  JournalForm->RichEdit->SetFocus();
  JournalForm->RichEdit->SetSelection(0, 6);  // or marks a word of it
  TypeText("Star");
  EXPECT_EQ(Page(), "6/14/2025 Star");
  ExpectMessage(txSaveChanges, mbNo);
  Click(*JournalForm->CancelBtn);
  ask();
  Click(*JournalForm->PrevBtn);
  Click(*JournalForm->RichEdit);
  TypeKey(VK_END);
  TypeText("er");
  EXPECT_EQ(Page(), "6/1/2025 older");
}

TEST_F(Journal, ADayWithoutItsYearIsOneOfTheYearThatSheReads) {
  for (const TDateTime day : {EncodeDate(2023, 4, 19), EncodeDate(2024, 3, 9), EncodeDate(2024, 4, 20),
                              EncodeDate(2025, 4, 21), EncodeDate(2025, 12, 26), EncodeDate(2026, 1, 3)}) {
    DataModule1->JournalTable->Insert();
    DataModule1->JournalTable->SetFieldValues("UserNum;Date;Memo", {1, TVariant::OfDate(day), "Star"});
    DataModule1->JournalTable->Post();
  }
  const struct {
    const char *Open, *Typed, *Page;
  } cases[] = {{"3/9/2024", "4/20", "4/20/2024"},  {"3/9/2024", "4/19", "4/20/2024"},
               {"4/20/2024", "4/21", "4/20/2024"}, {"1/3/2026", "12/24", "12/26/2025"},
               {"12/26/2025", "1/2", "1/3/2026"},  {"3/9/2024", "4/21/25", "4/21/2025"},
               {"4/21/2025", "1/30", "1/3/2026"}};
  struct : TTestClock {
    TDateTime Now() const override { return EncodeDate(2026, 1, 5); }
  } clock;
  for (const auto& [open, typed, page] : cases)
    for (const bool slowly : {false, true}) {
      SCOPED_TRACE(std::string(typed) + (slowly ? ", slowly" : ""));
      JournalForm->DateSelector->SetFocus();
      TypeText(std::string(open) + "\r");
      ASSERT_EQ(JournalForm->DateSelector->Text(), open);
      for (const char c : std::string_view(typed)) {
        TypeText(std::string(1, c));
        if (slowly) clock.Advance(500);
      }
      TypeKey(VK_RETURN);
      EXPECT_EQ(JournalForm->DateSelector->Text(), page);
    }

  // The list searches in each pause: "4/19/202" is a year, too.
  TypeText("\x1B");
  JournalForm->DateSelector->SetFocus();
  for (const char c : std::string_view("4/19/2023")) TypeText(std::string(1, c)), clock.Advance(500);
  TypeKey(VK_RETURN);
  EXPECT_EQ(ShownHint(), "");
  EXPECT_EQ(JournalForm->DateSelector->Text(), "4/19/2023");
}

// She writes down what was since her newest page, and has a page of the same day a year ago.
TEST_F(Journal, ADayThatIsNotWrittenYetIsNotLastYears) {
  for (const TDateTime day : {EncodeDate(2024, 1, 5), EncodeDate(2024, 11, 20), EncodeDate(2025, 1, 2),
                              EncodeDate(2025, 2, 8), EncodeDate(2025, 12, 26)}) {
    DataModule1->JournalTable->Insert();
    DataModule1->JournalTable->SetFieldValues("UserNum;Date;Memo", {1, TVariant::OfDate(day), "Star"});
    DataModule1->JournalTable->Post();
  }
  const TFixedClock clock(EncodeDate(2026, 3, 30));
  for (const std::string day : {"2/8", "1/2", "3/29"}) {
    JournalForm->DateSelector->SetFocus();
    TypeText((day == "1/2" ? "12/26/2025\r" : "") + day + "\t!");
    EXPECT_EQ(Page(), day + "/2026 !");
    Click(*JournalForm->SaveBtn);
  }
  JournalForm->DateSelector->SetFocus();
  TypeText("11/20/2024\r1/5\t");
  EXPECT_EQ(Page(), "1/5/2024 Star") << "she reads";

  const TFixedClock years_later(EncodeDate(2030, 3, 30));
  JournalForm->DateSelector->SetFocus();
  TypeText("12/26/2025\r1/1\t!");
  EXPECT_EQ(Page(), "1/1/2026 !") << "she copies an old diary";
  Click(*JournalForm->SaveBtn);
  JournalForm->DateSelector->SetFocus();
  TypeText("12/29\t!");
  EXPECT_EQ(Page(), "12/29/2025 !") << "and back";
}

// On the arrow, the blanks between her words would turn on.
TEST_F(Journal, WhoAnswersByEnterAfterAnArrowWritesOnThatPage) {
  for (const int day : {12, 13, 14}) Write(day, "Star");
  Begin(15, "Rain");
  AnswerModal([](TCustomForm&) { TypeKey(VK_RETURN); });
  Click(*JournalForm->PrevBtn);
  Settle();
  TypeText(" and we won");
  EXPECT_EQ(Page(), "6/14/2025 Star and we won");
}

TEST_F(Journal, WhoHasLookedUpLastWinterWritesTodaysPage) {
  for (const TDateTime day : {EncodeDate(2025, 12, 29), EncodeDate(2026, 1, 3), EncodeDate(2026, 12, 28)}) {
    DataModule1->JournalTable->Insert();
    DataModule1->JournalTable->SetFieldValues("UserNum;Date;Memo", {1, TVariant::OfDate(day), "old"});
    DataModule1->JournalTable->Post();
  }
  const TFixedClock clock(EncodeDate(2026, 12, 29));
  JournalForm->DateSelector->SetFocus();
  TypeText("1/3/2026\r12/29\tWe won");
  EXPECT_EQ(Page(), "12/29/2026 We won");
}

// She looks at her paper, and Enter has not gone down.
TEST_F(Journal, AStoryBehindTheDateOfANewEntryGoesIntoIt) {
  const TFixedClock clock(June(20));
  for (const char* typed : {"6/12/2025Star", "6/11Star", "6/10/25A star"}) {
    const std::string date(typed, std::string_view(typed).find_first_of("SA"));
    AnswerModal([&](TCustomForm&) { TypeText(date + typed[date.size()] + typed[date.size() + 1]); });
    Click(*JournalForm->NewBtn);
    TypeText(typed + date.size() + 2);
    EXPECT_EQ(Page(), date.substr(0, 4) + "/2025 " + (typed + date.size()));
    Click(*JournalForm->SaveBtn);
  }
  AnswerModal([&](TCustomForm&) { TypeText("6/9w\r\r"); });
  Click(*JournalForm->NewBtn);
  EXPECT_EQ(Page(), "6/9/2025 ") << "one letter is a slip";
  TypeText("Rain");
  Click(*JournalForm->SaveBtn);
  for (const char* slip : {"w6/7", "June 7", "Saturday 6/7"}) {
    AnswerModal([&](TCustomForm&) { TypeText(std::string(slip) + "\r6/8\r"); });
    Click(*JournalForm->NewBtn);
    EXPECT_EQ(Page(), "6/8/2025 ") << slip;
    Click(*JournalForm->CancelBtn);
  }
  for (const char* story : {"A star", "I'm tired", "Ja, Star"}) {
    const std::string rest = story + 3;
    AnswerModal([&](TCustomForm&) { TypeText({story, 3}); });
    Click(*JournalForm->NewBtn);
    Settle();
    TypeText(rest);
    EXPECT_EQ(Page(), "6/20/2025 " + std::string(story)) << "the day that is offered";
    DataModule1->JournalTable->Cancel();
  }
  for (const char* typed : {"6/8\t", "6/7/2025\t"}) {
    AnswerModal([&](TCustomForm&) { TypeText(std::string(typed) + "A"); });
    Click(*JournalForm->NewBtn);
    TypeText(" cold day");
    EXPECT_EQ(Page(), std::string(typed, 3) + "/2025 A cold day") << "with Tab";
    Click(*JournalForm->SaveBtn);
  }
  AnswerModal([&](TCustomForm& form) {
    TypeText("6/6/25 2 mares");
    EXPECT_EQ(form.ModalResult(), mrNone) << "not of 2002";
    form.SetModalResult(mrCancel);
  });
  Click(*JournalForm->NewBtn);
}

// She has begun with the month's name.
TEST_F(Journal, ADayChosenBehindASlipHasItsStory) {
  const TFixedClock clock(June(20));
  for (const char* slip : {"w", "June"})
    for (const char* on : {"I'm tired", "\rI'm tired"}) {
      AnswerModal([&](TCustomForm& form) {
        TypeText(slip);
        dynamic_cast<TwwDBDateTimePicker&>(Find(form, "DateEdit")).DropDown();
        TypeKey(VK_LEFT);
        TypeKey(VK_RETURN);
        TypeText({on, 2});
      });
      Click(*JournalForm->NewBtn);
      Settle();
      TypeText(on + 2);
      EXPECT_EQ(Page(), "6/19/2025 I'm tired") << slip;
      DataModule1->JournalTable->Cancel();
    }
}

TEST_F(Journal, ASlipBehindADayIsTakenBackAlone) {
  const TFixedClock clock(June(20));
  const auto day_of = [](const char* typed, int key, const char* on) {
    AnswerModal([=](TCustomForm&) {
      TypeText(typed);
      TypeKey(key);
      TypeText(on);
    });
    Click(*JournalForm->NewBtn);
    Settle();
    const std::string page = Page();
    DataModule1->JournalTable->Cancel();
    return page;
  };
  EXPECT_EQ(day_of("6/9w", VK_BACK, "\r"), "6/9/2025 ");
  EXPECT_EQ(day_of("6/1w", VK_BACK, "9\r"), "6/19/2025 ");
  EXPECT_EQ(day_of("6/9w", VK_RETURN, "6/8\r"), "6/8/2025 ") << "typed again";
  EXPECT_EQ(day_of("w", VK_TAB, "R"), "6/20/2025 R");
}

// Enter has not gone down, and one digit is no year.
TEST_F(Journal, AStoryThatBeginsWithADigitIsNoYear) {
  const TFixedClock clock(June(20));
  for (const char* typed : {"6/123rd place", "6/12 3rd place", "6/12 12 riders", "6w/12\rWe rode"}) {
    AnswerModal([&](TCustomForm& form) {
      TypeText(typed);
      EXPECT_EQ(form.ModalResult(), 0) << typed;
      Click(Find(form, "CancelBtn"));
    });
    Click(*JournalForm->NewBtn);
  }
}

// Other programs have a box for each.
TEST_F(Journal, TabLeadsFromTheMonthToTheDay) {
  const TFixedClock clock(June(20));
  for (const char* typed : {"5\t15\tWe won", "05\t16\tWe won"}) {
    AnswerModal([&](TCustomForm&) { TypeText(typed); });
    Click(*JournalForm->NewBtn);
    Settle();
    EXPECT_EQ(Page(), std::string("5/1") + (typed[0] == '5' ? "5" : "6") + "/2025 We won");
    Click(*JournalForm->SaveBtn);
  }
}

// She has read what was a year ago.
TEST_F(Journal, TodaysDateIsTodayUntilThatIsWritten) {
  for (const TDateTime day : {EncodeDate(2026, 1, 5), EncodeDate(2026, 1, 20), EncodeDate(2026, 12, 30)}) {
    DataModule1->JournalTable->Insert();
    DataModule1->JournalTable->SetFieldValues("UserNum;Date;Memo", {1, TVariant::OfDate(day), "old"});
    DataModule1->JournalTable->Post();
  }
  const TFixedClock clock(EncodeDate(2027, 1, 5));
  JournalForm->DateSelector->SetFocus();
  TypeText("1/20/2026\r1/5\t!");
  EXPECT_EQ(Page(), "1/5/2027 !");
}

TEST_F(Journal, WhoComesBackAfterYearsBeginsToday) {
  Write(14, "old");
  const TFixedClock clock(EncodeDate(2027, 6, 20));
  JournalForm->DateSelector->SetFocus();
  TypeText("6/20\t!");
  EXPECT_EQ(Page(), "6/20/2027 !");
}

// She copies the paper journals of two years, and keeps today's page too.
TEST_F(Journal, WhoCopiesOldPagesGoesOnOverNewYear) {
  for (const TDateTime day : {EncodeDate(2025, 1, 1), EncodeDate(2025, 12, 30), EncodeDate(2026, 12, 29)}) {
    DataModule1->JournalTable->Insert();
    DataModule1->JournalTable->SetFieldValues("UserNum;Date;Memo", {1, TVariant::OfDate(day), "old"});
    DataModule1->JournalTable->Post();
  }
  const TFixedClock clock(EncodeDate(2026, 12, 29));
  JournalForm->DateSelector->SetFocus();
  TypeText("12/30/2025\r");
  for (const char* day : {"12/31/2025", "1/1/2026", "1/2/2026", "12/29/2025"}) {
    JournalForm->DateSelector->SetFocus();
    TypeText(std::string(day, std::string_view(day).rfind('/')) + "\t!");
    EXPECT_EQ(Page(), std::string(day) + " !");
    Click(*JournalForm->SaveBtn);
  }
}

// In 2026 she has written nothing yet but today's page.
TEST_F(Journal, FindsLastMarchFromDecember) {
  for (const TDateTime day : {EncodeDate(2025, 3, 15), EncodeDate(2025, 12, 18), EncodeDate(2026, 12, 29)}) {
    DataModule1->JournalTable->Insert();
    DataModule1->JournalTable->SetFieldValues("UserNum;Date;Memo", {1, TVariant::OfDate(day), "old"});
    DataModule1->JournalTable->Post();
  }
  const TFixedClock clock(EncodeDate(2026, 12, 29));
  JournalForm->DateSelector->SetFocus();
  TypeText("3/15\r");
  EXPECT_EQ(Page(), "3/15/2025 old");
}

// The day behind the one that she has just begun, once today has its page; and what she types there is of that year.
TEST_F(Journal, NewOffersTheNextDayToWhoCopiesOldPages) {
  const TFixedClock clock(EncodeDate(2026, 12, 29));
  const std::pair<const char*, const char*> days[] = {
      {"", "12/29/2026"},    {"12/4/2025", "12/4/2025"}, {"", "12/5/2025"},           {"12/7", "12/7/2025"},
      {"12/6", "12/6/2025"}, {"", "12/8/2025"},          {"12/28/2026", "12/28/2026"}};
  for (const auto& [typed, day] : days) {
    AnswerModal([typed](TCustomForm&) { TypeText(std::string(typed) + "\r"); });
    Click(*JournalForm->NewBtn);
    TypeText("!");
    EXPECT_EQ(Page(), std::string(day) + " !");
    Click(*JournalForm->SaveBtn);
  }
  Click(*JournalForm->PrevBtn);
  AnswerModal([](TCustomForm& form) {
    EXPECT_EQ(DateToStr(dynamic_cast<TGetJournalDateForm&>(form).DateEdit->Date()), "12/29/2026") << "she reads";
    TypeKey(VK_ESCAPE);
  });
  Click(*JournalForm->NewBtn);
}

// Also before today has its page, and over an old New Year.
TEST_F(Journal, DaysOfAnOldNotebookNeedTheirYearOnce) {
  const TFixedClock clock(EncodeDate(2026, 12, 30));
  const std::pair<const char*, const char*> days[] = {
      {"11/4/1998", "11/4/1998"}, {"11/5", "11/5/1998"}, {"12/31", "12/31/1998"}, {"1/3", "1/3/1999"},
      {"2/14", "2/14/1999"},      {"", "12/30/2026"},    {"12/28", "12/28/2026"}};
  for (const auto& [typed, day] : days) {
    AnswerModal([typed](TCustomForm&) { TypeText(std::string(typed) + "\r"); });
    Click(*JournalForm->NewBtn);
    TypeText("!");
    EXPECT_EQ(Page(), std::string(day) + " !");
  }
}

// Who types every date also types the one that stands there.
TEST_F(Journal, TodayTypedBehindAnOldPageIsToday) {
  const TFixedClock clock(EncodeDate(2026, 6, 20));
  for (const std::string typed : {"3/5/2019", "6/20", "6/19"}) {
    AnswerModal([&](TCustomForm&) { TypeText(typed + "\r"); });
    Click(*JournalForm->NewBtn);
    TypeText("!");
    EXPECT_EQ(Page(), (typed.size() > 5 ? typed : typed + "/2026") + " !");
  }
}

TEST_F(Journal, FromDecemberSheFindsWhatIsPlannedForJanuary) {
  const TFixedClock clock(EncodeDate(2026, 12, 29));
  for (const TDateTime day : {EncodeDate(2026, 1, 10), EncodeDate(2026, 12, 26), EncodeDate(2027, 1, 12)}) {
    DataModule1->JournalTable->Insert();
    DataModule1->JournalTable->SetFieldValues("UserNum;Date;Memo", {1, TVariant::OfDate(day), "Star"});
    DataModule1->JournalTable->Post();
  }
  for (const char* day : {"1/12/2027", "1/10/2026"}) {
    JournalForm->DateSelector->SetFocus();
    TypeText("12/26/2026\r" + std::string(day).substr(0, 4) + "\r");
    EXPECT_EQ(JournalForm->DateSelector->Text(), day);
  }
}

TEST_F(Journal, ADayThatWasAskedForWaitsWhileSheLooksSomethingUp) {
  Write(14, "one");
  JournalForm->DateSelector->SetFocus();
  TypeText("6/16/2025\r");
  Click(*MainForm->PhotoBtn);
  Click(*MainForm->JournalBtn);
  TypeText("two");
  EXPECT_EQ(Page(), "6/16/2025 two");
}

TEST_F(Journal, AStoryBehindADayIsWrittenOnItsPage) {
  Write(12, "zero");
  Write(14, "one");
  for (const char* typed :
       {"6/16/2025\rWe won", "6/12/2025\r, two", "6/17/2025\r2 mares", "6/14/2025\r3 rides, 1/2 point"}) {
    JournalForm->DateSelector->SetFocus();
    TypeText(typed);
    Click(*JournalForm->SaveBtn);
  }
  EXPECT_EQ(Stored(), "1 12 zero, two;1 14 one3 rides, 1/2 point;1 16 We won;1 17 2 mares;");
}

TEST_F(Journal, AStoryThatTheDateBoxHasRefusedIsStillForTheDayThatWasAskedFor) {
  Write(14, "one");
  JournalForm->DateSelector->SetFocus();
  TypeText("6/16/2025\r1st place");
  Click(*JournalForm->RichEdit);
  TypeText("1st place");
  EXPECT_EQ(Page(), "6/16/2025 1st place");
}

// Her eyes are on the paper that she copies from.
TEST_F(Journal, WhatWasForARefusedDayStandsOnNoOther) {
  Write(14, "one");
  for (const char* slip : {"6/1w5", "q6/15", "6/155", "615", "6/15/205"})
    for (const bool click : {false, true}) {
      JournalForm->DateSelector->SetFocus();
      TypeText(std::string(slip) + (click ? "\r" : "\t"));
      if (click) Click(*JournalForm->RichEdit);
      TypeText("We won");
      EXPECT_EQ(JournalForm->RichEdit->Text(), "one") << slip;
      TypeText("6/14/2025\t");
    }
  JournalForm->DateSelector->SetFocus();
  TypeText("6/1w5\r");
  Click(*JournalForm->RichEdit);
  TypeText("We lost");
  TypeText("6/15/2025\tWe won");
  EXPECT_EQ(Page(), "6/15/2025 We won");
  Click(*JournalForm->SaveBtn);
  JournalForm->DateSelector->SetFocus();
  TypeText("6/1w5\r");
  for (int i = 0; i < 2; ++i) Click(*JournalForm->RichEdit), TypeText("!");
  EXPECT_EQ(Page(), "6/15/2025 We won!") << "who comes back to the page means it";
}

TEST_F(Journal, WhoCorrectsTheDayThatSheAskedForWritesThere) {
  Write(12, "zero");
  Write(14, "one");
  const std::function<void()> ways[] = {[] { TypeText("6/14/2025\t"); },
                                        [] { TypeText("6/14/2025"), Click(*JournalForm->RichEdit); },
                                        [] { TypeKey(VK_DOWN, {ssAlt}), TypeText("\r\t"); }};
  for (const auto& correct : ways) {
    JournalForm->DateSelector->SetFocus();
    TypeText("6/16/2025\r");
    correct();
    TypeText("!");
    Click(*JournalForm->SaveBtn);
  }
  EXPECT_EQ(Stored(), "1 12 zero;1 14 one!!!;");
}

TEST_F(Journal, WhoHasForgottenToSaveAndGoesToAnotherDayIsAsked) {
  Write(13, "zero");
  const auto press = [](TWinControl& way) {
    ExpectMessage(txSaveChanges, mbYes);
    MoveMouse(way, 10, 10);
    ClickMouse();
    Settle();
  };
  Begin(14, "one");
  press(*JournalForm->DateSelector);
  TypeText("6/15/2025\ttwo");
  press(*JournalForm->PrevBtn);
  EXPECT_EQ(Page(), "6/14/2025 one");
  EXPECT_EQ(Stored(), "1 13 zero;1 14 one;1 15 two;");
}

TEST_F(Journal, WhoHasForgottenToSaveBeginsTheNextPageWithoutAQuestion) {
  Begin(13, "one");
  Begin(14, "two");  // from her paper: what she types into a question is lost
  Click(*JournalForm->SaveBtn);
  TypeText("!");
  Begin(15, "three");
  EXPECT_EQ(Page(), "6/15/2025 three");
  EXPECT_EQ(Stored(), "1 13 one;1 14 two!;");
}

TEST_F(Journal, NorBehindALookAtThePhotosInMidPage) {
  Begin(13, "one");
  ExpectMessage(txSaveChanges, mbYes);
  Click(*MainForm->PhotoBtn);
  Click(*MainForm->JournalBtn);
  TypeText("!");
  Begin(14, "two");
  EXPECT_EQ(Page(), "6/14/2025 two");
  EXPECT_EQ(Stored(), "1 13 one!;");
}

// The other one has begun a page of the same day.
TEST_F(Journal, AChangedPageOfAnotherRiderIsAskedAbout) {
  Write(13, "Anna's");
  Choose("Users", "Bob");
  Write(13, "Bob's");
  Choose("Users", "Anna");
  TypeText("x");  // by mistake
  ExpectMessage(txSaveChanges, mbNo);
  AnswerDate(14);
  Click(*JournalForm->NewBtn);
  EXPECT_EQ(Stored(), "1 13 Anna's;2 13 Bob's;");
  Click(*JournalForm->CancelBtn);
}

TEST_F(Journal, ADateIsTakenOnce) {
  Write(14, "one");
  Write(15, "two");
  for (const bool begun : {false, true}) {
    if (begun) Begin(16, "");
    AnswerModal([](TCustomForm& form) {
      auto& dialog = dynamic_cast<TGetJournalDateForm&>(form);
      dialog.DateEdit->SetDate(June(14));
      ExpectMessage(txDateInJournal);
      Click(*dialog.OkBtn);
      EXPECT_TRUE(dialog.DateEdit->Focused());
      TypeKey(VK_ESCAPE);
    });
    Click(*JournalForm->NewBtn);
    EXPECT_EQ(Page(), "6/14/2025 one") << "she has asked for it, and writes on there";
  }

  Begin(16, "mine");
  const auto other = Other();
  other->Insert();
  other->SetFieldValues("UserNum;Date;Memo", {1, TVariant::OfDate(June(16)), "theirs"});
  other->Post();
  ExpectMessage(txDateInJournal);
  AnswerDate(17);
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 one;1 15 two;1 16 theirs;1 17 mine;");
}

// A key beside the first digit, and she looks at her notes.
TEST_F(Journal, SaveBehindARefusedDayTellsThatTheStoryWentNowhere) {
  AnswerModal([](TCustomForm& form) {
    TypeText("w6/16/2025\rWe came home with blue.");
    ExpectMessage("Only digits fit here.");
    TypeKey('S', {ssAlt});
    TypeKey('1', {ssAlt});  // it is still down
    TypeText("2/16/2025\r");
    EXPECT_EQ(form.ModalResult(), mrOk);
    EXPECT_EQ(DateToStr(dynamic_cast<TGetJournalDateForm&>(form).DateEdit->Date()), "12/16/2025");
  });
  Click(*JournalForm->NewBtn);
}

// Nor does the next Alt+N answer a question about its year: both stories would stand on the second day.
TEST_F(Journal, InJanuaryADayOfDecemberWithoutItsYearIsTheLastOne) {
  const TFixedClock clock(EncodeDate(2026, 1, 2));
  for (const auto& [day, story] : {std::pair("12/30\r", "one"), {"12/31\r", "two"}}) {
    AnswerModal([day](TCustomForm&) { TypeText(day); });
    TypeKey('N', {ssAlt});
    TypeText(story);
    TypeKey('S', {ssCtrl});
    EXPECT_EQ(DataModule1->JournalTable->State(), dsBrowse);
  }
  EXPECT_EQ(Page(), "12/31/2025 two");
  JournalForm->PrevBtn->Click();
  EXPECT_EQ(Page(), "12/30/2025 one");
}

TEST_F(Journal, ADayThatIsWeeksAheadIsAskedForWhenItsStoryIsSaved) {
  const TFixedClock march(EncodeDate(2005, 3, 1));
  AnswerModal([](TCustomForm&) { TypeText("12/14\r"); });  // for 2/14
  Click(*JournalForm->NewBtn);
  TypeText("We rode.");
  const std::string question = Format(LoadStr(txStillToCome), "12/14/2005");
  AnswerModal([](TCustomForm& form) {
    TypeKey('N', {ssAlt});  // she has not looked up, and begins the next page
    EXPECT_EQ(form.ModalResult(), 0);
    TypeKey(VK_RETURN);
  });
  AnswerModal([](TCustomForm&) { TypeKey(VK_RETURN); });  // it is no last December either
  ExpectMessage(question, mbCancel);
  AnswerModal([](TCustomForm&) { TypeText("2/14\r"); });
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Page(), "2/14/2005 We rode.");
  EXPECT_EQ(DataModule1->JournalTable->State(), dsBrowse);
}

TEST_F(Journal, AnEntryThatAnotherCopyHasDeletedTakesNoOtherAlong) {
  Write(14, "one");
  Write(15, "two");
  const auto other = Other();
  other->Last();
  other->Delete();
  ExpectMessage(txDelete, mbYes);
  ExpectMessage(LoadStr(txRowChanged));
  Click(*JournalForm->DelBtn);
  EXPECT_EQ(Page(), "6/14/2025 one");
  EXPECT_EQ(Stored(), "1 14 one;");
  EXPECT_TRUE(JournalForm->NewBtn->Focused());
}

TEST_F(Journal, WhoChangesAnEntryThatAnotherCopyHasDeletedChangesNoOther) {
  const std::function<void()> ways[] = {[] { TypeText("!"); }, [] { TypeKey('B', {ssCtrl}); },
                                        [] { TypeKey('C', {ssAlt}); }, [] { Click(*JournalForm->EditBtn); }};
  Write(14, "one");
  for (const auto& way : ways) {
    Write(15, "two");
    const auto other = Other();
    other->Last();
    other->Delete();
    ExpectMessage(LoadStr(txRowChanged));
    way();
    Settle();
    EXPECT_TRUE(JournalForm->NewBtn->Focused());
    EXPECT_EQ(Stored(), "1 14 one;");
    EXPECT_EQ(DataModule1->JournalTable->State(), dsBrowse);
  }
}

TEST_F(Journal, KeepsItsEntryWhenTheRiderIsRenamed) {
  Begin(14, "still here");
  AnswerModal([](TCustomForm&) { TypeKey('A', {ssCtrl}), TypeText("Annie"), TypeKey(VK_RETURN); });
  Choose("Users", "Change User");
  EXPECT_EQ(JournalForm->JournalLabel->Caption(), "Annie's ");
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 still here;");
}

TEST_F(Journal, TypingBeginsAChangeAndCancelTakesItBack) {
  Write(14, "Star");
  JournalForm->RichEdit->SetFocus();
  TypeKey('C', {ssCtrl});
  EXPECT_FALSE(JournalForm->EditPanel->Showing());
  TypeKey(VK_END);
  TypeText("let");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(Page(), "6/14/2025 Starlet");
  ExpectMessage(txSaveChanges, mbNo);
  Click(*JournalForm->CancelBtn);
  EXPECT_EQ(Page(), "6/14/2025 Star");
  Begin(15, "never");
  AnswerModal([](TCustomForm&) { TypeText("now"), TypeKey(VK_ESCAPE); });
  TypeKey('L', {ssAlt});
  EXPECT_EQ(Page(), "6/15/2025 never");
  AnswerModal([](TCustomForm&) { TypeKey(VK_RIGHT), TypeKey(VK_RETURN); });
  TypeKey('L', {ssAlt});
  EXPECT_EQ(Page(), "6/14/2025 Star");
  EXPECT_EQ(Stored(), "1 14 Star;");
}

// Whatever the hands did just before: the words reach the page in view, and no button or menu takes any of them.
TEST_F(Journal, ASentenceChangesOnlyThePageThatItWasMeantFor) {
  Write(13, "old");
  Write(14, "");
  const struct {
    const char *Name, *Mark;  // what is typed before
    std::function<void()> Before;
  } states[] = {
      {"reading", "", [] { Click(*JournalForm->RichEdit); }},
      {"saved by mouse", "!", [] { TypeText("!"), Click(*JournalForm->SaveBtn); }},
      {"all marked, and saved by key", "!", [] { TypeText("!"), TypeKey('A', {ssCtrl}), TypeKey('S', {ssCtrl}); }},
      {"Change", "", [] { TypeKey('A', {ssCtrl}), TypeKey('C', {ssAlt}); }},
      {"not deleted", "", [] { ExpectMessage(txDelete, mbNo), Click(*JournalForm->DelBtn); }},
      {"Enter twice on Delete", "",
       [] {
         JournalForm->DelBtn->SetFocus();
         AnswerModal([](TCustomForm&) { TypeKey(VK_RETURN); });
         TypeKey(VK_RETURN);
       }},
      {"turned to, and not deleted", "",
       [] {
         for (TControl* button : {JournalForm->PrevBtn, JournalForm->NextBtn}) Click(*button);
         ExpectMessage(txDelete, mbNo);
         Click(*JournalForm->DelBtn);
       }},
      {"not cancelled", "!",
       [] {
         TypeText("!");
         AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
         TypeKey('L', {ssAlt});
       }},
      {"opened anew", "", [] { Click(*JournalForm->ExitBtn), Click(*MainForm->JournalBtn); }},
      {"turned to", "", [] { Click(*JournalForm->PrevBtn), Click(*JournalForm->NextBtn); }},
      {"a menu closed", "", [] { TypeKey('U', {ssAlt}), TypeKey(VK_ESCAPE); }},
      {"a dialog closed", "",
       [this] { AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); }), Choose("Utility", "Horses"); }},
      {"the mouse rests on a menu", "", [this] { MoveMouse(*MainForm->UserBtn), clock.Advance(200); }},
  };
  std::string written = JournalForm->RichEdit->Text();
  for (const auto& state : states) {
    SCOPED_TRACE(state.Name);
    state.Before();
    written += state.Mark;
    TypeText("Daddy took 2 pictures of my pony, yes. ");
    TypeKey(VK_RETURN);
    TypeText("And Ella too");
    written += "Daddy took 2 pictures of my pony, yes. \r\nAnd Ella too";
    ASSERT_TRUE(JournalForm);
    EXPECT_EQ(Page(), "6/14/2025 " + written);
    TypeKey('S', {ssCtrl});
  }
  MoveMouse(*JournalForm->RichEdit);
  EXPECT_EQ(PlainTextOf(ReadRtf(DataModule1->JournalTableMemo->AsString())), written);
  EXPECT_THAT(Stored(), testing::StartsWith("1 13 old;1 14 "));
  EXPECT_EQ(DataModule1->UserTable->RecordCount(), 2);

  ExpectMessage(txDelete, mbYes);
  Click(*JournalForm->DelBtn);
  TypeText("Daddy");
  AnswerModal([](TCustomForm&) { TypeText("took a picture"), TypeKey(VK_ESCAPE); });
  TypeText(" ");
  EXPECT_EQ(Stored(), "1 13 old;");
}

// Every other line of a diary begins like these.
TEST_F(Journal, ALineMayBeginWithANumber) {
  Write(13, "old.");
  Write(14, "new.");
  for (const char* line : {" 3/4 hour trot", " 30 min", "- Bella", " (lame)"}) {
    Click(*JournalForm->ExitBtn), Click(*MainForm->JournalBtn);
    TypeText(line), TypeKey('S', {ssCtrl});
    Click(*JournalForm->PrevBtn);
    TypeText(line), TypeKey('S', {ssCtrl});
  }
  EXPECT_EQ(Stored(), "1 13 old. 3/4 hour trot 30 min- Bella (lame);1 14 new. 3/4 hour trot 30 min- Bella (lame);");
}

TEST_F(Journal, APageThatWasOnlyReadIsWrittenOnAtItsEnd) {
  std::string lines;
  for (int line = 0; line < 60; ++line) lines += "x\r";
  Write(13, lines);
  Write(14, "new");
  TypeKey('A', {ssCtrl}), TypeKey('C', {ssCtrl});
  Click(*JournalForm->PrevBtn);
  TypeKey(VK_DELETE);
  EXPECT_EQ(JournalForm->RichEdit->TextLength(), 120);
  TypeKey('S', {ssCtrl});
  Click(*JournalForm->NextBtn), Click(*JournalForm->PrevBtn);
  TypeKey('V', {ssCtrl});
  EXPECT_TRUE(JournalForm->RichEdit->Text().ends_with("new"));
  TypeKey('S', {ssCtrl});
  Click(*JournalForm->NextBtn), Click(*JournalForm->PrevBtn);
  TwwDBRichEdit& page = *JournalForm->RichEdit;
  Click(page, page.Width() - 5, page.Height() / 2);  // its scroll bar
  TypeText("!");
  EXPECT_TRUE(page.Text().ends_with("new!"));
}

TEST_F(Journal, ALookAtThePhotosLeadsBackToThePage) {
  for (int day = 12; day < 15; ++day) Write(day, "Eva rode in mid-sen");
  for (const char* day : {"13", "12"}) {  // the first page, too
    Click(*JournalForm->PrevBtn);
    Click(*MainForm->PhotoBtn);
    Click(*MainForm->JournalBtn);
    TypeText("tence.");
    EXPECT_EQ(Page(), "6/" + std::string(day) + "/2025 Eva rode in mid-sentence.");
    TypeKey('S', {ssCtrl});
  }
  Click(*JournalForm->ExitBtn);
  Click(*MainForm->JournalBtn);
  EXPECT_EQ(Page(), "6/14/2025 Eva rode in mid-sen") << "she was done";

  Choose("Users", "Bob");
  Write(13, "mine");
  Choose("Users", "Anna");
  Click(*JournalForm->PrevBtn);
  EXPECT_EQ(Page(), "6/13/2025 Eva rode in mid-sentence.");
  Choose("Users", "Bob");
  EXPECT_EQ(Page(), "6/13/2025 mine") << "nobody comes back to another one's page";
}

TEST_F(Journal, InTheMiddleOfAPageSheWritesOnWhereSheWas) {
  Write(14, "It was.\rLuna won.");
  TwwDBRichEdit& page = *JournalForm->RichEdit;
  page.SetSelection(6, 0);
  Click(*JournalForm->EditBtn);
  TypeText(" ho");
  ExpectMessage(txSaveChanges, mbYes);
  Click(*MainForm->PhotoBtn);
  Click(*MainForm->JournalBtn);
  TypeText("t");
  EXPECT_EQ(Page(), "6/14/2025 It was hot.\r\nLuna won.");
  TypeKey('S', {ssCtrl});
  JournalForm->RichEdit->SetSelection(12, 4);  // found
  Click(*JournalForm->EditBtn);
  TypeText(" has");
  EXPECT_EQ(Page(), "6/14/2025 It was hot.\r\nLuna has won.");
  EndSession();
  ComeBack();
  TypeText(" not");
  EXPECT_EQ(Page(), "6/14/2025 It was hot.\r\nLuna has not won.");
}

// She clicks into an old entry, reads on with the wheel, and presses Change where she sees the slip.
TEST_F(Journal, ChangeLeavesInViewWhatSheHasScrolledTo) {
  std::string text;
  for (int i = 0; i < 60; ++i) text += "Luna won.\r";
  Write(14, text + "End");
  Write(15, "Star");
  Click(*JournalForm->PrevBtn);
  TwwDBRichEdit& page = *JournalForm->RichEdit;
  const auto place = [&](int position) { return page.ClientToScreen({0, page.CharRect(position).Top}).Y; };
  Click(page, 40, 30);
  TurnWheel(-3);
  const int line = page.FirstVisibleChar(), seen = place(line);
  ASSERT_GT(line, 0);
  Click(*JournalForm->EditBtn);
  EXPECT_EQ(place(line), seen);
  TypeText("s");
  EXPECT_TRUE(page.Text().ends_with("\r\nEnds")) << "without a click it comes behind the rest";
  EXPECT_GT(page.FirstVisibleChar(), line);
}

TEST_F(Journal, TheJournalAgainLeavesHerWhereSheWrites) {
  Write(13, "Star won the class.");
  JournalForm->RichEdit->SetSelection(4, 0);
  Click(*MainForm->PhotoBtn);
  Click(*MainForm->JournalBtn);
  Write(14, "Luna too.");
  Click(*MainForm->JournalBtn);
  TypeText(" Cake!");
  EXPECT_EQ(Page(), "6/14/2025 Luna too. Cake!");
}

TEST_F(Journal, WhoOnlyReadsErasesNothing) {
  Write(14, "Star won.");
  Click(*JournalForm->ExitBtn);
  Click(*MainForm->JournalBtn);
  TypeText("\b\b");
  EXPECT_EQ(Page(), "6/14/2025 Star won.");
  TypeText(" Again");
  EXPECT_EQ(Page(), "6/14/2025 Star won. Again");
}

TEST_F(Journal, WhereNothingWasChangedNoQuestionComes) {
  Write(14, "Star");
  Click(*JournalForm->EditBtn);
  Click(*JournalForm->CancelBtn);
  Begin(15, "");
  Click(*MainForm->ShowBtn);
  EXPECT_FALSE(JournalForm);
  EXPECT_EQ(Stored(), "1 14 Star;");
}

TEST_F(Journal, TheArrowsFindTheirWayWhenAnotherCopyHasDeletedEntries) {
  for (const int day : {11, 12, 13, 14, 15}) Write(day, "x");
  for (const int day : {14, 13}) {
    Click(*JournalForm->PrevBtn);
    EXPECT_EQ(Page(), "6/" + std::to_string(day) + "/2025 x");
  }
  const auto other = Other();
  other->Delete();
  other->Delete();
  Click(*JournalForm->PrevBtn);
  EXPECT_EQ(Page(), "6/13/2025 x");
  EXPECT_EQ(Commands(), "NewBtn EditBtn DelBtn PrintBtn ExitBtn NextBtn");
  Click(*JournalForm->NextBtn);
  Click(*JournalForm->NextBtn);
  EXPECT_EQ(Commands(), "NewBtn EditBtn DelBtn PrintBtn ExitBtn PrevBtn");
}

TEST_F(Journal, ErasingBeginsWithTheTextThatAnotherCopyHasWritten) {
  Write(14, "Star");
  const auto other = Other();
  other->Edit();
  other->FieldByName("Memo").SetAsString("Luna");
  other->Post();
  JournalForm->RichEdit->SetFocus();
  TypeKey(VK_HOME);
  ExpectMessage(LoadStr(txRowChanged));
  TypeKey(VK_DELETE);
  EXPECT_EQ(Page(), "6/14/2025 Luna");
  TypeKey(VK_HOME);
  TypeKey(VK_DELETE);
  EXPECT_EQ(Page(), "6/14/2025 una");
}

TEST_F(Journal, APageOfARiderWhoWasDeletedElsewhereStaysOpen) {
  Begin(14, "Dear diary");
  {
    const TOwned<TEngineTable> users(new TEngineTable(nullptr));
    users->SetDatabaseName("DudidData");
    users->SetTableName("Users");
    users->Open();
    users->Delete();
  }
  ExpectMessage(LoadStr(txUserGone));
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Page(), "6/14/2025 Dear diary");
  EXPECT_EQ(Stored(), "");
  ExpectMessage(txSaveChanges, mbNo);
  Click(*JournalForm->CancelBtn);
}

TEST_F(Journal, FindSearchesThePageAndChangesNothing) {
  Write(14, "navicular or navicular");
  TypeKey('F', {ssCtrl});
  TypeText("navi");
  TypeKey(VK_RETURN);
  EXPECT_EQ(JournalForm->RichEdit->SelStart(), 0);
  TypeKey(VK_ESCAPE);
  TypeKey(VK_F1 + 2);
  EXPECT_EQ(JournalForm->RichEdit->SelStart(), 13);
  JournalForm->DateSelector->SetFocus();
  TypeKey('C', {ssCtrl, ssShift});  // the colour of nothing that is being written
  EXPECT_FALSE(JournalForm->EditPanel->Showing());
}

TEST_F(Journal, WhatIsTypedAfterFindReplacesTheWordFound) {
  Write(14, "a mere, mere pony");
  JournalForm->DateSelector->SetFocus();
  TypeKey('F', {ssCtrl});
  TypeText("mere");
  TypeKey(VK_RETURN);
  TypeKey(VK_ESCAPE);
  TypeText("mare");
  EXPECT_EQ(Page(), "6/14/2025 a mare, mere pony");
  TypeKey('S', {ssCtrl});
  JournalForm->DateSelector->SetFocus();
  TypeKey(VK_F1 + 2);
  TypeText("old");
  EXPECT_EQ(Page(), "6/14/2025 a mare, old pony");
}

TEST_F(Journal, TheSearchGoesOnInOtherPagesAndEndsInTheText) {
  for (const int day : {14, 15}) Write(day, "a mere, mere pony");
  TypeKey('F', {ssCtrl});
  TypeText("mere");
  Click(*JournalForm->PrevBtn);
  TypeKey(VK_RETURN);
  TypeKey(VK_ESCAPE);
  TypeText("mare");
  EXPECT_EQ(Page(), "6/14/2025 a mare, mere pony");
  TypeKey('S', {ssCtrl});
  TypeKey('F', {ssCtrl});
  TypeKey(VK_RETURN);
  TypeKey(VK_ESCAPE);
  TypeKey('F', {ssCtrl});
  Click(*JournalForm->NextBtn);
  TypeKey(VK_ESCAPE);
  TypeText("!");
  EXPECT_EQ(Page(), "6/15/2025 a mere, mere pony!") << "the page has the keys";
  TypeKey('S', {ssCtrl});
  TypeKey('F', {ssCtrl});
  JournalForm->DateSelector->SetFocus();  // she goes elsewhere, and closes it later
  JournalForm->RichEdit->FindDialog().CloseDialog();
  EXPECT_TRUE(JournalForm->DateSelector->Focused());
}

TEST_F(Journal, WhenTheDesktopGoesThePageWaitsForItsRider) {
  Write(14, "whole");
  Begin(15, "half");
  EXPECT_EXIT(std::exit(1), testing::ExitedWithCode(1), "");
  const auto entry = FindUnsavedEntry(1);
  ASSERT_TRUE(entry);
  EXPECT_EQ(PlainTextOf(ReadRtf(entry->Text)), "half");
  EXPECT_EQ(Stored(), "1 14 whole;");
}

TEST_F(Journal, TheFirstWordInAnEmptyOneIsNotLost) {
  AnswerModal([](TCustomForm&) { TypeText("oday she jumped."); });
  TypeText("T");
  Settle();
  Click(*JournalForm->SaveBtn);
  EXPECT_THAT(Stored(), testing::EndsWith("Today she jumped.;"));
}

TEST_F(Journal, TheOnlyEntryLeavesNothingBehind) {
  Begin(14, "cancelled");
  ExpectMessage(txSaveChanges, mbNo);
  TypeKey('L', {ssAlt});  // while the page, which is about to hide, has the focus
  EXPECT_THAT(TakeErrors(), testing::IsEmpty());
  Write(15, "deleted");
  EXPECT_EQ(Stored(), "1 15 deleted;");
  ExpectMessage(txDelete, mbYes);
  TypeKey('D', {ssAlt});
  EXPECT_TRUE(JournalForm->NewBtn->Focused());
  Write(16, "kept");
  EXPECT_EQ(Stored(), "1 16 kept;");
}

TEST_F(Journal, KeysAndButtonsSwitchStylesOnAndOff) {
  Begin(14, "a ");
  TypeKey('B', {ssCtrl});
  EXPECT_TRUE(JournalForm->BoldButton->Down());
  TypeText("blue");
  TypeKey('B', {ssCtrl});
  Click(*JournalForm->ItalicButton);
  TypeKey('U', {ssCtrl});
  TypeText(" one");
  Click(*JournalForm->ItalicButton);
  EXPECT_FALSE(JournalForm->ItalicButton->Down());
  TypeText("!");
  Click(*JournalForm->SaveBtn);
  std::vector<std::pair<std::u16string, TCharAttributes>> runs;
  for (const TTextRun& run : StoredRuns()) runs.emplace_back(run.Text, run.Format.Attributes);
  EXPECT_EQ(runs, (decltype(runs){
                      {u"a ", {}}, {u"blue", {caBold}}, {u" one", {caItalic, caUnderline}}, {u"!", {caUnderline}}}));
}

TEST_F(Journal, ADoubleClickInTheBarDoesOneThing) {
  Begin(14, "Star");
  JournalForm->RichEdit->SelectAll();
  DoubleClick(*JournalForm->BoldButton);
  EXPECT_TRUE(JournalForm->BoldButton->Down());
  DoubleClick(*JournalForm->ColorButton);
  EXPECT_TRUE(JournalForm->fcColorCombo1->IsDroppedDown());
  TypeKey(VK_ESCAPE);
  DoubleClick(*JournalForm->FontSizeCombo);
  Click(*JournalForm->FontSizeCombo);  // into the number, to type another one
  TypeText("13");                      // which is not in the list
  TypeKey(VK_RETURN);
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Size(), 13);
  EXPECT_EQ(JournalForm->FontSizeCombo->Text(), "13");
  EXPECT_TRUE(JournalForm->RichEdit->Focused());
  DoubleClick(*JournalForm->FontNameCombo1);
  Settle();
  Click(*JournalForm->FontNameCombo1);
  TypeText("Comic N");
  TypeKey(VK_RETURN);
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Name(), "Comic Neue");
  Click(*JournalForm->FontNameCombo1);
  TypeText("Comic N");
  TypeKey(VK_TAB);
  EXPECT_TRUE(JournalForm->FontSizeCombo->Focused()) << "the size comes next";
  DoubleClick(Find(*JournalForm.Get(), "CutButton"));
  Settle();
  DoubleClick(Find(*JournalForm.Get(), "PasteButton"));
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star");
  DoubleClick(Find(*JournalForm.Get(), "UndoButton"));
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star") << "before it was cut";
}

TEST_F(Journal, FontSizeColourAndUndoFromTheBar) {
  Begin(14, "Star");
  EXPECT_EQ(JournalForm->FontNameCombo1->Text(), "Liberation Sans");
  EXPECT_EQ(JournalForm->FontSizeCombo->Text(), "12");
  JournalForm->RichEdit->SelectAll();
  const auto pick_next = [](TWinControl& combo) {
    combo.SetFocus();
    TypeKey(VK_DOWN, {ssAlt});
    TypeKey(VK_DOWN);
    TypeKey(VK_RETURN);
    EXPECT_TRUE(JournalForm->RichEdit->Focused());
  };
  pick_next(*JournalForm->FontSizeCombo);
  pick_next(*JournalForm->FontNameCombo1);
  for (const int key : {VK_DOWN, VK_HOME}) {  // another color, and back
    Click(*JournalForm->ColorButton);
    TypeKey(key);
    TypeKey(VK_RETURN);
    EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Color() == clWindowText, key == VK_HOME);
  }
  Click(*JournalForm->ColorButton);
  EXPECT_EQ(JournalForm->fcColorCombo1->Text(), "Black");
  TypeKey(VK_DOWN);
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  const TColor colour = JournalForm->fcColorCombo1->SelectedColor();
  EXPECT_FALSE(JournalForm->fcColorCombo1->Visible());

  JournalForm->RichEdit->SelectAll();
  Click(Find(*JournalForm.Get(), "CutButton"));
  EXPECT_EQ(JournalForm->RichEdit->Text(), "");
  TypeKey(VK_BACK, {ssAlt});
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star");
  TypeKey(VK_BACK, {ssAlt, ssShift});
  Settle();
  Click(Find(*JournalForm.Get(), "PasteButton"));
  Click(*JournalForm->SaveBtn);
  Begin(15, "");
  EXPECT_EQ(JournalForm->FontNameCombo1->Text(), "Liberation Sans");
  EXPECT_EQ(JournalForm->FontSizeCombo->Text(), "12");
  Click(*JournalForm->CancelBtn);
  const TTextRun run = StoredRuns().at(0);
  EXPECT_EQ(run.Text, u"Star");
  EXPECT_EQ(run.Format.Size, 14 * 20);
  EXPECT_NE(run.Format.Face, "Liberation Sans");
  EXPECT_EQ(ColorToRGB(run.Format.Color), ColorToRGB(colour));
}

TEST_F(Journal, GoingBackAsFarAsItGoesErasesNothing) {
  Write(14, "Star");
  for (TControl* button : {JournalForm->NewBtn, JournalForm->CancelBtn}) {  // from here on nothing can be undone
    if (button == JournalForm->NewBtn) AnswerDate(15);
    Click(*button);
  }
  Click(*JournalForm->EditBtn);
  TypeText("s");
  for (int i = 0; i < 4; ++i) TypeKey(VK_BACK, {ssAlt});
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star");
  for (int i = 0; i < 4; ++i) TypeKey(VK_BACK, {ssAlt, ssShift});
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Stars");
}

// She saves out of habit, and sees only then what a slip has replaced.
TEST_F(Journal, UndoReachesBehindSaveButNotIntoAnotherEntry) {
  Write(13, "");
  Write(14, "A whole paragraph");
  for (const auto& [key, shift] : {std::pair<int, TShiftState>('Z', {ssCtrl}), {VK_BACK, {ssAlt}}}) {
    TypeKey(VK_HOME);
    TypeKey(VK_END, {ssShift});
    TypeText("x");
    TypeKey('S', {ssCtrl});
    EXPECT_EQ(Stored(), "1 13 ;1 14 x;");
    TypeKey(key, shift);
    EXPECT_EQ(Page(), "6/14/2025 A whole paragraph");
    EXPECT_TRUE(JournalForm->EditPanel->Showing());
    TypeKey('S', {ssCtrl});
  }
  ExpectMessage(txSaveChanges, mbNo);
  TypeText("y");
  Click(*JournalForm->CancelBtn);
  JournalForm->RichEdit->SetFocus();
  TypeKey('Z', {ssCtrl});
  EXPECT_EQ(Page(), "6/14/2025 A whole paragraphy");
  TypeText("!");
  EXPECT_EQ(Page(), "6/14/2025 A whole paragraphy!") << "nothing was marked";
  TypeKey('A', {ssCtrl});
  TypeKey(VK_DELETE);
  TypeKey('S', {ssCtrl});
  Click(*JournalForm->PrevBtn);  // which is as empty
  JournalForm->RichEdit->SetFocus();
  TypeKey('Z', {ssCtrl});
  EXPECT_EQ(Page(), "6/13/2025 ");
  EXPECT_FALSE(JournalForm->EditPanel->Showing());
}

TEST_F(Journal, AStyleKeyGoesOnAfterSave) {
  Begin(14, "She was ");
  TypeKey('S', {ssCtrl});
  TypeKey('I', {ssCtrl});
  TypeText("very");
  TypeKey('I', {ssCtrl});
  TypeText(" tired");
  TypeKey('S', {ssCtrl});
  TypeKey(VK_LEFT, {ssCtrl, ssShift});
  for (const char key : {'B', 'U'}) TypeKey(key, {ssCtrl}), TypeKey('S', {ssCtrl}), TypeKey(VK_LEFT, {ssCtrl, ssShift});
  std::vector<std::pair<std::u16string, TCharAttributes>> runs;
  for (const TTextRun& run : StoredRuns()) runs.emplace_back(run.Text, run.Format.Attributes);
  EXPECT_EQ(runs,
            (decltype(runs){{u"She was ", {}}, {u"very", {caItalic}}, {u" ", {}}, {u"tired", {caBold, caUnderline}}}));
}

// Whose lines begin with a tab, or have two columns.
TEST_F(Journal, ATabBehindSaveStandsInHerText) {
  Write(13, "old");
  Begin(14, "Bread");
  TypeKey('S', {ssCtrl});
  TypeText("\t2.50");
  EXPECT_EQ(Page(), "6/14/2025 Bread\t2.50");
  TypeKey('S', {ssCtrl});
  Click(*JournalForm->PrevBtn);
  TypeKey(VK_TAB);
  EXPECT_EQ(Page(), "6/13/2025 old");
  EXPECT_FALSE(JournalForm->RichEdit->Focused()) << "she reads";
}

// The first line of the page would take its place, and her next words.
TEST_F(Journal, AButtonOfTheBarOnWhichTheMouseRestsStaysBehindSave) {
  Begin(14, "Monday\rWe rode ");
  MoveMouse(*JournalForm->BoldButton);
  TypeKey('S', {ssCtrl});
  ClickMouse();
  Settle();
  TypeText("out");
  EXPECT_EQ(Page(), "6/14/2025 Monday\r\nWe rode out");
  EXPECT_TRUE(JournalForm->BoldButton->Down());
  TypeKey(VK_HOME, {ssCtrl});
  MoveMouse(*JournalForm->FontSizeCombo);
  TypeKey('S', {ssCtrl});
  Click(*JournalForm->FontSizeCombo);
  TypeText("18\rOn ");
  EXPECT_EQ(Page(), "6/14/2025 On Monday\r\nWe rode out");
  MoveMouse(*JournalForm->RichEdit);
  TypeKey('S', {ssCtrl});
  EXPECT_FALSE(JournalForm->EditPanel->Showing());
}

TEST_F(Journal, AClosedComboChoosesByKeyAndEscapeChoosesNothing) {
  Begin(14, "Star");
  JournalForm->RichEdit->SelectAll();
  const TCharFormat before = JournalForm->RichEdit->SelFormat();
  for (TWinControl* combo :
       std::initializer_list<TWinControl*>{JournalForm->FontNameCombo1, JournalForm->FontSizeCombo}) {
    combo->SetFocus();
    TypeKey(VK_DOWN, {ssAlt});
    TypeKey(VK_DOWN);
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(JournalForm->RichEdit->SelFormat(), before) << combo->Name();
  }
  JournalForm->FontSizeCombo->SetFocus();
  TypeKey(VK_DOWN);
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Size(), 14);
  {
    TTestClock clock;
    TypeText("18");
    clock.Advance(2000);  // to see that it is wrong
    TypeKey(VK_BACK);
    TypeText("6");
    EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Size(), 16);
  }
  JournalForm->FontNameCombo1->SetFocus();
  TypeText("Comic N");
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Name(), "Comic Neue");
}

TEST_F(Journal, TheBarShowsWhatThePagesMenuHasChosen) {
  Begin(14, "Star ");
  for (const bool bold : {true, false}) {
    ChooseFromMenu("Bold");
    RightClick(*JournalForm->RichEdit);
    Settle();
    EXPECT_EQ(JournalForm->BoldButton->Down(), bold);
  }
}

TEST_F(Journal, AClickIntoTheTextTakesWhatWasChosenByKeyInAnOpenList) {
  Begin(14, "Star");
  const auto choose = [&](const char* typed) {
    TypeText(typed);
    Click(*JournalForm->RichEdit);
    JournalForm->RichEdit->SelectAll();
  };
  JournalForm->RichEdit->SelectAll();
  JournalForm->FontNameCombo1->SetFocus();
  JournalForm->FontNameCombo1->DropDown();
  choose("Comic N");
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Name(), "Comic Neue");
  TypeKey('C', {ssCtrl, ssShift});
  choose("r");
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Color(), clRed);
}

TEST_F(Journal, WhatIsHalfWrittenAtTheEndOfTheSessionIsNotStoredButWaitsForItsRider) {
  Write(14, "whole");
  Begin(15, "hal");
  TypeKey('B', {ssCtrl});
  TypeText("f");
  EndSession();
  EXPECT_EQ(Stored(), "1 14 whole;");
  Choose("Users", "Bob");
  Click(*MainForm->JournalBtn);
  EXPECT_EQ(Commands(), "NewBtn ExitBtn");
  ExpectMessage(txEntryUnsaved);
  Choose("Users", "Anna");
  Settle();
  EXPECT_EQ(Page(), "6/15/2025 half");
  TypeText(" more");

  EndSession();
  ComeBack();
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 whole;1 15 half more;");
  EXPECT_EQ(StoredRuns().at(1).Format.Attributes, TCharAttributes{caBold});
  EXPECT_FALSE(FindUnsavedEntry(1));
}

TEST_F(Journal, APowerCutTakesNoMoreThanTheLastHalfMinute) {
  Click(*JournalForm->ExitBtn);
  TTestClock clock;
  Click(*MainForm->JournalBtn);
  Begin(15, "Star");
  clock.Advance(30'000);
  ASSERT_EQ(UnsavedFiles().size(), 1u);
  const std::string file = UnsavedFiles()[0], text = ReadFile(file);
  EXPECT_THAT(text, testing::HasSubstr("Star"));
  EXPECT_EQ(Page(), "6/15/2025 Star");
  Click(*JournalForm->SaveBtn);
  clock.Advance(30'000);
  EXPECT_TRUE(UnsavedFiles().empty());

  WriteFile(file, text);  // it failed before that file had gone
  Click(*JournalForm->ExitBtn);
  Click(*MainForm->JournalBtn);
  Settle();
  EXPECT_TRUE(UnsavedFiles().empty());
  EXPECT_EQ(Stored(), "1 15 Star;");
}

// Whoever logged out in the middle of it may have a newer program by the next morning.
TEST_F(Journal, AnEntryThatWaitsSinceAnEarlierVersionComesBackWhole) {
  EndSession();
  WriteFile(DataDir + "Unsaved-1-earlier", "45823 0 4\n{\\rtf1\\ansi\\fs24 Star\\par}");
  ComeBack();
  EXPECT_EQ(Page(), "6/15/2025 Star");
}

TEST_F(Journal, AnUnsavedChangeReplacesOnlyTheTextThatItWasMadeFrom) {
  Write(13, "other");
  Write(14, "Star");
  Click(*JournalForm->EditBtn);
  EndSession();
  EXPECT_FALSE(FindUnsavedEntry(1)) << "nothing was changed";
  Choose("Users", "Anna");
  Click(*MainForm->JournalBtn);
  EXPECT_EQ(Page(), "6/14/2025 Star");
  const auto interrupt = [this](const char* text) {
    Click(*JournalForm->EditBtn);
    TypeKey(VK_END);
    TypeText(text);
    EndSession();
  };
  interrupt("ry");
  ComeBack();
  TypeKey('Z', {ssCtrl});
  EXPECT_EQ(Page(), "6/14/2025 Starry") << "what came back is no step of hers";
  for (int i = 0; i < 2; ++i) TypeKey(VK_BACK);
  EndSession();
  EXPECT_FALSE(FindUnsavedEntry(1)) << "she has taken it back";
  Choose("Users", "Anna");
  Click(*MainForm->JournalBtn);
  interrupt("ry");
  ComeBack();
  ExpectMessage(txSaveChanges, mbNo);
  Click(*JournalForm->CancelBtn);
  EXPECT_FALSE(FindUnsavedEntry(1));
  interrupt("let");
  ComeBack();
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 13 other;1 14 Starlet;");

  interrupt("s");
  ComeBack();
  TypeKey('A', {ssCtrl});
  TypeText(" ");
  EndSession();
  EXPECT_FALSE(FindUnsavedEntry(1))
      << "a blank in the place of the entry is nothing to keep, nor what was there before";
  Choose("Users", "Anna");
  Click(*MainForm->JournalBtn);

  interrupt("s");
  {
    const auto other = Other();
    other->Last();
    other->Edit();
    other->FieldByName("Memo").SetAsString("theirs");
    other->Post();
  }
  ComeBack();
  ExpectMessage(txDateInJournal);
  AnswerDate(15);
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 13 other;1 14 theirs;1 15 Starlets;");
}

TEST_F(Journal, AWaitingEntryIsOfferedInOneCopyOfTheProgram) {
  Write(14, "Star");
  Click(*JournalForm->EditBtn);
  TypeText("s");
  EndSession();
  Choose("Users", "Anna");
  {
    const auto taken = FindUnsavedEntry(1);
    ASSERT_TRUE(taken);
    Click(*MainForm->JournalBtn);
    Settle();
    EXPECT_EQ(Page(), "6/14/2025 Star");
    Click(*JournalForm->ExitBtn);
  }
  ExpectMessage(txEntryUnsaved);
  Click(*MainForm->JournalBtn);
  Settle();
  EXPECT_EQ(Page(), "6/14/2025 Stars");
  EXPECT_FALSE(FindUnsavedEntry(1)) << "while she writes on";
  Click(*JournalForm->SaveBtn);
  EXPECT_TRUE(UnsavedFiles().empty());
}

TEST_F(Journal, AnUnsavedEntryIsDeletedWithItsRider) {
  Begin(14, "secret");
  EndSession();
  ASSERT_TRUE(FindUnsavedEntry(1));
  Choose("Users", "Anna");
  ExpectMessage(Format(LoadStr(txDeleteUser), "Anna"), mbYes);
  Choose("Users", "Delete User");
  EXPECT_FALSE(FindUnsavedEntry(1));
}

TEST_F(Journal, AnEntryStaysWithItsRider) {
  Begin(14, "Anna's");
  ExpectMessage(txSaveChanges, mbYes);
  Choose("Users", "Bob");
  ASSERT_TRUE(JournalForm);
  EXPECT_EQ(JournalForm->JournalLabel->Caption(), "Bob's ");
  EXPECT_TRUE(JournalForm->NoDataLabel->Showing());
  Begin(14, "dropped");
  ExpectMessage(txSaveChanges, mbNo);
  Click(*MainForm->PhotoBtn);
  EXPECT_FALSE(JournalForm);
  EXPECT_TRUE(PhotoAlbumForm);
  EXPECT_EQ(Stored(), "1 14 Anna's;");
}

TEST_F(Journal, WhatCannotBeSavedStaysOnThePage) {
  Begin(14, "not a word lost");
  {
    const TFullDisk full;
    ExpectMessageLike("Paddora cannot write");
    Click(*JournalForm->SaveBtn);
    const std::function<void()> ways_out[] = {[&] { Choose("Users", "Bob"); }, [&] { Choose("Users", "Add User"); },
                                              [] { Click(*MainForm->ShowBtn); }, [] { Click(*MainForm->ExitBtn); },
                                              [] { PressCloseBox(*MainForm); }};
    for (const auto& leave : ways_out) {
      ExpectMessage(txSaveChanges, mbYes);
      ExpectMessageLike("Paddora cannot write");
      leave();
      ASSERT_TRUE(JournalForm);
      EXPECT_EQ(Page(), "6/14/2025 not a word lost");
      EXPECT_EQ(MainForm->CurrentUser, "Anna");
    }
  }
  AnswerModal(PressCloseBox);  // is no answer
  Click(*MainForm->ShowBtn);
  ExpectMessage(txSaveOrCancel);
  Choose("Utility", "Upgrade");
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 not a word lost;");
}

TEST_F(Journal, SpellingNeedsItsDictionary) {
  Begin(14, "I braded it");
  ExpectMessage(txNoDictionary);
  Click(*JournalForm->SpellBtn);
  CopyFile("resources/English.DCT", folder + "English.DCT");
  AnswerModal([](TCustomForm& form) {
    Find(form, "ChangeEdit").SetText("braided");
    TypeKey('C', {ssAlt});
  });
  Click(*JournalForm->SpellBtn);
  TypeKey('Z', {ssCtrl});
  EXPECT_EQ(JournalForm->RichEdit->Text(), "I braded it");
  TypeKey('Y', {ssCtrl});
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 I braided it;");
}

// By a key or by the menu.
TEST_F(Journal, WhatIsPastedAfterAskingForAnotherDayIsForThatDay) {
  Write(14, "Star won");
  SetClipboardText("Rain");
  const auto go = [](const char* day) {
    JournalForm->DateSelector->SetFocus();
    TypeText(day);
    TypeKey(VK_RETURN);
    Settle();
  };
  go("6/20/2025");
  Click(*JournalForm->RichEdit);
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(Page(), "6/20/2025 Rain");
  Click(*JournalForm->SaveBtn);
  go("6/22/2025");
  ChooseFromMenu("Paste");
  RightClick(*JournalForm->RichEdit);
  Settle();
  EXPECT_EQ(Page(), "6/22/2025 Rain");
  Click(*JournalForm->SaveBtn);
  go("6/23/2025");
  TypeKey('V', {ssCtrl});  // without a look at where the caret is
  Click(*JournalForm->SaveBtn);
  go("6/20/2025");
  TypeKey('V', {ssCtrl});
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 Star won;1 20 RainRain;1 22 Rain;1 23 Rain;");
  go("6/16/2025");  // and corrects the page that she sees
  JournalForm->RichEdit->SetFocus();
  JournalForm->RichEdit->SetSelection(0, 4);
  ChooseFromMenu("Bold");
  const TRect word = JournalForm->RichEdit->CharRect(2);
  MoveMouse(*JournalForm->RichEdit, word.Left + 2, word.Top + 4);
  ClickMouse(mbRight);
  Settle();
  EXPECT_EQ(Page(), "6/14/2025 Star won");
}

// Who searches in the page that came in place of a day without an entry means that page.
TEST_F(Journal, WhatIsWrittenBehindAFoundWordStaysInItsPage) {
  Write(14, "Star won");
  JournalForm->DateSelector->SetFocus();
  TypeText("6/20/2025\r");
  Settle();
  JournalForm->RichEdit->SetFocus();
  JournalForm->RichEdit->ExecuteFindDialog();  // as the page's own menu does
  Settle();
  TypeText("won\r");
  TypeKey(VK_ESCAPE);
  TypeKey(VK_END);
  TypeText(" twice");
  EXPECT_EQ(Page(), "6/14/2025 Star won twice");
  Click(*JournalForm->SaveBtn);
  JournalForm->DateSelector->SetFocus();
  TypeText("6/20/2025\t");
  TypeKey(VK_F4 - 1);  // Find Next opens no window
  TypeKey(VK_RIGHT);
  TypeText("!");
  EXPECT_EQ(Page(), "6/14/2025 Star won! twice");
}

// She has copied the whole page, and begins the next one with it.
TEST_F(Journal, WhoAsksForADayReplacesNothingThatWasMarkedBefore) {
  Write(14, "Star won");
  for (const char* keys : {"6/14/2025\t", "6/20/2025\t"}) {
    JournalForm->RichEdit->SetFocus();
    TypeKey('A', {ssCtrl});
    JournalForm->DateSelector->SetFocus();
    TypeText(keys);
    TypeText("!");
    Click(*JournalForm->SaveBtn);
  }
  EXPECT_EQ(Stored(), "1 14 Star won!;1 20 !;");
}

// The list has searched for the year 257 meanwhile.
TEST_F(Journal, ADigitTooManyInADateCanBeTakenBackAfterALook) {
  for (const int day : {2, 14, 20}) Write(day, "Star");
  JournalForm->DateSelector->SetFocus();
  TypeText("6/14/257");
  clock.Advance(900);
  TypeKey(VK_BACK);
  TypeText("\t!");
  EXPECT_EQ(Page(), "6/14/2025 Star!");
}

// A hand that stops behind the first digit of the day.
TEST_F(Journal, TheDayOfTheOpenPageIsFoundHoweverSlowlyItIsTyped) {
  for (const int day : {14, 28}) Write(day, "Star");
  for (const int pause : {450, 0, 700, 1500}) {
    JournalForm->DateSelector->SetFocus();
    TypeText("6/14/2025\r");
    Settle();
    JournalForm->DateSelector->SetFocus();
    TypeText("6/1");
    clock.Advance(pause);
    Settle();
    for (const char c : std::string("4/2025")) TypeText({&c, 1}), clock.Advance(90);
    TypeKey(VK_RETURN);
    Settle();
    JournalForm->RichEdit->SetFocus();
    TypeText("!");
    EXPECT_EQ(Page().substr(0, 9), "6/14/2025") << pause;
    Click(*JournalForm->SaveBtn);
  }
}

// A click on a picture marks it, and is no correction of this page.
TEST_F(Journal, APictureThatWasClickedKeepsTheDayThatWasAskedFor) {
  Begin(14, "Star");
  AddClipboardData("Rich Text Format", "{\\rtf1 {\\pict\\picwgoal3000\\pichgoal1500 00}}");
  TypeKey('V', {ssCtrl});
  Click(*JournalForm->SaveBtn);
  const std::function<void()> ways[] = {[] { ClickMouse(); }, [] { ClickMouse(), TypeKey('B', {ssCtrl}); },
                                        [] { ChooseFromMenu("Bold"), ClickMouse(mbRight), Settle(); }};
  for (const auto& click : ways) {
    JournalForm->DateSelector->SetFocus();
    TypeText("6/20/2025\r");
    Settle();
    const TRect picture = JournalForm->RichEdit->CharRect(4);
    MoveMouse(*JournalForm->RichEdit, picture.Left + 10, picture.Top + 10);
    clock.Advance(2000);
    click();
    TypeText("Rain");
    EXPECT_EQ(Page(), "6/20/2025 Rain");
    ExpectMessage(txSaveChanges, mbNo);
    Click(*JournalForm->CancelBtn);
  }
}

// She looks into another window, while another copy of the program is at work.
TEST_F(Journal, WhatSheHasBegunOutlivesAnotherWindow) {
  const auto add = [](int day) {
    const auto other = Other();
    other->Insert();
    other->SetFieldValues("UserNum;Date;Memo", {2, TVariant::OfDate(June(day)), "theirs"});
    other->Post();
  };
  for (const int day : {14, 20}) Write(day, "Star");
  JournalForm->DateSelector->SetFocus();
  TypeText("6/22/2025\r");
  ActiveInput(false);
  add(1);
  ActiveInput(true);
  JournalForm->RichEdit->SetFocus();
  TypeText("Rain");
  EXPECT_EQ(Page(), "6/22/2025 Rain") << "the day that she has asked for";
  Click(*JournalForm->SaveBtn);

  Click(*JournalForm->PrevBtn);
  AnswerModal([&](TCustomForm& question) {
    ActiveInput(false);
    const auto other = Other();
    other->Locate("UserNum;Date", {1, TVariant::OfDate(June(20))});
    other->Delete();
    for (const int day : {2, 3}) add(day);
    ActiveInput(true);
    ExpectMessage(LoadStr(txRowChanged));
    Click(Find(question, "YesBtn"));
  });
  Click(*JournalForm->DelBtn);
  EXPECT_EQ(Stored(), "1 14 Star;1 22 Rain;2 1 theirs;2 2 theirs;2 3 theirs;") << "no other goes in its place";
}

}  // namespace
