#include "app/journal/journal.h"

#include <sys/resource.h>

#include <csignal>

#include "app/album/album.h"
#include "app/common/settings.h"
#include "app/common/writing_testing.h"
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
#include "platform/ui/session_end.h"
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
    ExpectMessage(txUnsaved);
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
  EXPECT_EQ(Commands(), "SpellBtn SaveBtn CancelBtn");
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
  TypeKey(VK_DOWN, {ssAlt});
  TypeText("7");
  EXPECT_EQ(Page(), "6/20/2025 last") << "its dates are no text";
  TypeKey(VK_UP);
  TypeKey(VK_UP);
  TypeKey(VK_RETURN);
  EXPECT_EQ(Page(), "6/2/2025 first");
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

TEST_F(Journal, ADateIsTakenOnce) {
  Write(14, "one");
  Write(15, "two");
  AnswerModal([](TCustomForm& form) {
    auto& dialog = dynamic_cast<TGetJournalDateForm&>(form);
    dialog.DateEdit->SetDate(June(14));
    ExpectMessage(txDateInJournal);
    Click(*dialog.OkBtn);
    EXPECT_TRUE(dialog.DateEdit->Focused());
    dialog.DateEdit->SetDate(0);
    Click(*dialog.OkBtn);
    EXPECT_EQ(ShownHint(), "This cannot be left empty.");
    TypeKey(VK_ESCAPE);
  });
  Click(*JournalForm->NewBtn);
  EXPECT_EQ(Page(), "6/15/2025 two");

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

TEST_F(Journal, AnEntryThatAnotherCopyHasDeletedTakesNoOtherAlong) {
  Write(14, "one");
  Write(15, "two");
  Write(16, "three");
  const auto other = Other();
  other->Last();
  other->Delete();
  Click(*JournalForm->EditBtn);
  EXPECT_THAT(TakeErrors(), testing::ElementsAre(LoadStr(txRowChanged)));
  EXPECT_EQ(Page(), "6/15/2025 two");
  other->Delete();
  ExpectMessage(txDelete, mbYes);
  Click(*JournalForm->DelBtn);
  EXPECT_THAT(TakeErrors(), testing::ElementsAre(LoadStr(txRowChanged)));
  EXPECT_EQ(Page(), "6/14/2025 one");
  EXPECT_EQ(Stored(), "1 14 one;");
}

TEST_F(Journal, AnEntryThatAnotherCopyHasChangedIsShownBeforeItGoes) {
  Write(14, "mine");
  const auto other = Other();
  other->Edit();
  other->FieldByName("Memo").SetAsString("theirs");
  other->Post();
  ExpectMessage(txDelete, mbYes);
  Click(*JournalForm->DelBtn);
  EXPECT_THAT(TakeErrors(), testing::ElementsAre(LoadStr(txRowChanged)));
  EXPECT_EQ(Page(), "6/14/2025 theirs");
  ExpectMessage(txDelete, mbYes);
  Click(*JournalForm->DelBtn);
  EXPECT_EQ(Stored(), "");
}

TEST_F(Journal, WritingGoesOnAfterSaveAndWhereAQuestionWasCancelled) {
  Write(14, "Star");
  EXPECT_FALSE(JournalForm->EditPanel->Showing());
  TypeText(" on");  // the blank presses no button
  TypeKey(VK_HOME);
  TypeText("My");
  clock.Advance(30'000);
  Settle();
  TypeText(" ");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(Page(), "6/14/2025 My Star on");
  for (TmeFocusImage* button : {JournalForm->CancelBtn, MainForm->ShowBtn}) {
    AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
    Click(*button);
    TypeText("dear ");
  }
  EXPECT_EQ(Page(), "6/14/2025 My dear dear Star on");
  ExpectMessage(txSaveChanges, mbNo);
  Click(*JournalForm->CancelBtn);
  EXPECT_EQ(Page(), "6/14/2025 Star");
  Click(*JournalForm->EditBtn);
  TypeText("let");
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 Starlet;");
}

TEST_F(Journal, TheFirstWordsOfAllBeginTodaysEntry) {
  TypeText("Star won");
  EXPECT_EQ(Page(), DateToStr(Today()) + " Star won");
}

TEST_F(Journal, ItsTitleFollowsTheRidersName) {
  AnswerModal([](TCustomForm&) {
    TypeKey('A', {ssCtrl});
    TypeText("Anne\r");
  });
  Choose("Users", "Change User");
  EXPECT_EQ(JournalForm->JournalLabel->Caption(), "Anne's ");
}

TEST_F(Journal, TheOnlyEntryLeavesNothingBehind) {
  Begin(14, "cancelled");
  ExpectMessage(txSaveChanges, mbNo);
  TypeKey('L', {ssAlt});  // while the page, which is about to hide, has the focus
  Write(15, "deleted");
  EXPECT_EQ(Stored(), "1 15 deleted;");
  ExpectMessage(txDelete, mbYes);
  TypeKey('D', {ssAlt});
  EXPECT_EQ(Stored(), "");
  EXPECT_TRUE(JournalForm->NoDataLabel->Showing());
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
  Click(*JournalForm->ColorButton);
  TypeKey(VK_HOME);
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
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
  Click(*JournalForm->CancelBtn);  // nothing was written, so nobody asks
  const TTextRun run = StoredRuns().at(0);
  EXPECT_EQ(run.Text, u"Star");
  EXPECT_EQ(run.Format.Size, 14 * 20);
  EXPECT_NE(run.Format.Face, "Liberation Sans");
  EXPECT_EQ(ColorToRGB(run.Format.Color), clMaroon);
}

// Nobody opens the lists, or leaves the page for the mouse.
TEST_F(Journal, FormatsByKeysAlone) {
  Write(14, "Star");
  TypeKey('B', {ssCtrl});  // behind Save
  TypeText(" won");
  const auto format = [] { return StoredRuns().back().Format; };
  for (const char* size : {"14", "9", "24"}) {
    JournalForm->RichEdit->SelectAll();
    JournalForm->FontSizeCombo->SetFocus();
    TypeText(size + std::string("\r"));
    EXPECT_TRUE(JournalForm->RichEdit->Focused());
    EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Size(), StrToInt(size));
  }
  JournalForm->FontNameCombo1->SetFocus();
  TypeKey(VK_DOWN);
  TypeKey(VK_TAB);
  TypeKey('S', {ssCtrl});
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star won");
  EXPECT_EQ(format().Attributes, TCharAttributes{caBold});
  EXPECT_EQ(format().Size, 24 * 20);
  EXPECT_NE(format().Face, "Liberation Sans");
}

TEST_F(Journal, AListOfTheBarHoldsForTheSelectionAndGoesWithThePage) {
  Begin(14, "Star won");
  const auto go_to_sizes = [] {
    JournalForm->RichEdit->SelectAll();
    JournalForm->FontSizeCombo->SetFocus();
  };
  const struct {
    std::vector<int> Keys;
    int Size;
  } cases[] = {{{VK_TAB}, 24},           {{VK_F4, VK_DOWN, VK_UP, VK_ESCAPE}, 24},
               {{VK_F4, VK_RETURN}, 12}, {{VK_DOWN, VK_F4, VK_TAB}, 14},
               {{VK_UP, VK_TAB}, 12},    {{VK_DOWN, VK_UP, VK_TAB}, 12}};
  for (const auto& one : cases) {  // the list shows the size of the first word, which is 12
    JournalForm->RichEdit->SetSelection(4, 4);
    JournalForm->RichEdit->SelAttributes().SetSize(24);
    go_to_sizes();
    for (const int key : one.Keys) TypeKey(key);
    EXPECT_TRUE(JournalForm->RichEdit->Focused()) << &one - cases;
    JournalForm->RichEdit->SetSelection(4, 4);
    EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Size(), one.Size) << &one - cases;
  }
  Click(*JournalForm->SaveBtn);

  for (const bool saves : {false, true}) {
    Click(*JournalForm->EditBtn);
    go_to_sizes();
    TypeText("24");
    saves ? TypeKey('S', {ssCtrl}) : JournalForm->CancelRow();
    EXPECT_FALSE(JournalForm->Writing());
    EXPECT_EQ(StoredRuns()[0].Format.Size, (saves ? 24 : 12) * 20);
  }

  // As pasted from a word processor. Neither list has a line for that, which Enter could choose.
  Click(*JournalForm->EditBtn);
  JournalForm->RichEdit->SelectAll();
  JournalForm->RichEdit->SetSelFont("Nowhere Sans", 13, clNone, {});
  for (TWinControl* list :
       std::initializer_list<TWinControl*>{JournalForm->FontNameCombo1, JournalForm->FontSizeCombo}) {
    list->SetFocus();
    TypeKey(VK_F4);
    TypeKey(VK_RETURN);
  }
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(StoredRuns()[0].Format.Size, 13 * 20);
  EXPECT_EQ(StoredRuns()[0].Format.Face, "Nowhere Sans");

  Click(*JournalForm->EditBtn);
  go_to_sizes();
  TypeText("24");
  TypeKey('B', {ssCtrl});
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Size(), 24);
  go_to_sizes();
  TypeText("9");
  TypeKey(VK_BACK, {ssAlt});
  EXPECT_TRUE(JournalForm->RichEdit->SelAttributes().Style().Has(fsBold)) << "only the last size is taken back";
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Size(), 24);

  go_to_sizes();
  for (const int key : {VK_DOWN, VK_F4, VK_DOWN, VK_ESCAPE}) TypeKey(key);
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Size(), 26) << "what was chosen before the list was opened";
  JournalForm->FontNameCombo1->SetFocus();
  TypeKey(VK_DOWN);
  const std::string font = JournalForm->FontNameCombo1->Text();
  TypeKey(VK_F4);
  Click(*JournalForm->RichEdit);
  EXPECT_EQ(JournalForm->RichEdit->SelAttributes().Name(), font);

  go_to_sizes();
  TypeText("18");
  TypeKey('C', {ssCtrl});
  JournalForm->RichEdit->SetSelection(8, 0);
  TypeKey('V', {ssCtrl});
  go_to_sizes();
  ExpectMessage(txSaveChanges, mbYes);
  EXPECT_TRUE(JournalForm->CloseQuery());
  EXPECT_EQ(StoredRuns().back().Format.Size, 18 * 20) << "of the copy";

  Click(*JournalForm->EditBtn);
  go_to_sizes();
  TypeText("36");
  ExpectMessage(txSaveChanges, mbYes);
  EXPECT_TRUE(JournalForm->CloseQuery());
  EXPECT_EQ(StoredRuns()[0].Format.Size, 36 * 20);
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

TEST_F(Journal, WhatIsHalfWrittenAtTheEndOfTheSessionIsNotStoredButWaitsForItsRider) {
  Write(14, "whole");
  Begin(15, "hal");
  TypeKey('B', {ssCtrl});
  clock.Advance(30'000);  // the page is put aside, and nothing else changes
  Settle();
  TypeText("f");
  EndSession();
  EXPECT_EQ(Stored(), "1 14 whole;");
  Choose("Users", "Bob");
  Click(*MainForm->JournalBtn);
  EXPECT_EQ(Commands(), "NewBtn ExitBtn");
  ExpectMessage(txUnsaved);
  Choose("Users", "Anna");
  Settle();
  EXPECT_EQ(Page(), "6/15/2025 half");
  TypeText(" more");

  EndSession();
  ComeBack();
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 whole;1 15 half more;");
  EXPECT_EQ(StoredRuns().at(1).Format.Attributes, TCharAttributes{caBold});
  EXPECT_TRUE(UnsavedFiles().empty());
}

// What was put aside before the disk was full waits.
TEST_F(Journal, TheSessionEndsInOrderOnAFullDisk) {
  Begin(15, "half");
  clock.Advance(30'000);
  Settle();
  TypeText(" more");
  rlimit old{};
  getrlimit(RLIMIT_FSIZE, &old);
  const auto old_handler = std::signal(SIGXFSZ, SIG_IGN);
  const rlimit full{0, old.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  EndWithoutAsking();
  Settle();
  program.reset();
  setrlimit(RLIMIT_FSIZE, &old);
  std::signal(SIGXFSZ, old_handler);
  ResumeAsking();
  Start();
  ComeBack();
  EXPECT_EQ(Page(), "6/15/2025 half");
}

TEST_F(Journal, AnUnsavedChangeReplacesOnlyTheTextThatItWasMadeFrom) {
  Write(14, "Star");
  const auto interrupt = [this](const char* text) {
    Click(*JournalForm->EditBtn);
    TypeText(text);
    EndSession();
  };
  interrupt("");
  EXPECT_TRUE(UnsavedFiles().empty()) << "nothing was changed";
  Choose("Users", "Anna");
  Click(*MainForm->JournalBtn);
  interrupt("ry");
  ComeBack();
  ExpectMessage(txSaveChanges, mbNo);
  Click(*JournalForm->CancelBtn);
  EXPECT_TRUE(UnsavedFiles().empty());
  interrupt("let");
  ComeBack();
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 Starlet;");

  interrupt("s");
  {
    const auto other = Other();
    other->Edit();
    other->FieldByName("Memo").SetAsString("theirs");
    other->Post();
  }
  ComeBack();
  ExpectMessage(txDateInJournal);
  AnswerDate(15);
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 theirs;1 15 Starlets;");
}

TEST_F(Journal, WhatIsWrittenWaitsAlsoWhenAnotherCopySavesThePageMeanwhile) {
  Write(14, "Star");
  Click(*JournalForm->EditBtn);
  TypeText("let");
  {
    const auto other = Other();
    other->Edit();
    other->FieldByName("Memo").SetAsString("theirs");
    other->Post();
  }
  EndSession();
  ComeBack();
  ExpectMessage(txDateInJournal);
  AnswerDate(15);
  Click(*JournalForm->SaveBtn);
  EXPECT_EQ(Stored(), "1 14 theirs;1 15 Starlet;");
}

TEST_F(Journal, AnUnsavedEntryIsDeletedWithItsRider) {
  Begin(14, "secret");
  EndSession();
  ASSERT_EQ(UnsavedFiles().size(), 1u);
  Choose("Users", "Anna");
  ExpectMessage(Format(LoadStr(txDeleteUser), "Anna"), mbYes);
  Choose("Users", "Delete User");
  EXPECT_TRUE(UnsavedFiles().empty());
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
    Click(*JournalForm->SaveBtn);
    EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::StartsWith("Paddora cannot write")));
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

}  // namespace
