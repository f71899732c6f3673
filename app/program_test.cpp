// The program from its start to its end, as one who sits at the desk drives it.
#include "app/program.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <set>

#include "app/app_testing.h"
#include "app/common/settings.h"
#include "app/journal/journal.h"
#include "app/shows/show_results.h"
#include "app/welcome/about.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/popup_menu.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "db/values/engine_error.h"
#include "db/values/errors_testing.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/resources.h"
#include "platform/graphics/text.h"
#include "platform/widgets/buttons.h"

namespace {

using testing::ElementsAre;

struct Program : TProgramTest {
  // The drop-down menus that are open.
  std::string Open() {
    std::string names;
    for (const char* name : {"UserDropDown", "UtilityDropDown", "HelpDropDown"})
      if (Find<TCoolWindowPopup>(*MainForm, name).Shown()) names += name;
    return names;
  }
  void AddUser(const std::string& name) {
    DataModule1->UserTable->Insert();
    DataModule1->UserTableUser->SetAsString(name);
    DataModule1->UserTableWantPassword->SetAsBoolean(false);
    DataModule1->UserTable->Post();
    MainForm->AddUserItem();
  }
  static void Write(const std::string& entry) {
    DataModule1->JournalTable->Append();
    DataModule1->JournalTableDate->SetAsDateTime(EncodeDate(2025, 6, 14));
    DataModule1->JournalTableMemo->SetAsString(entry);
    DataModule1->JournalTable->Post();
  }
};

// --- Start and end -----------------------------------------------------------------------------------------------

TEST_F(Program, SplashGoesByItselfAndKeepsKeysAway) {
  ForceDirectories(folder + "Data");
  WriteFile(folder + "Data/Paddora.INI", "[Wizard]\r\nWizardRan=1\r\n\r\n[Tips]\r\nShowTips=0\r\n");
  program = std::make_unique<TProgram>();
  MainForm->Show();
  ASSERT_TRUE(AboutForm);
  EXPECT_EQ(VersionText, "Version 2.5");
  EXPECT_THAT(shell.Played, ElementsAre(LoadResource("WAVE", "VarizGallop")));
  TypeKey('H', {ssAlt});
  TypeKey(VK_RETURN);
  EXPECT_EQ(Open(), "");
  Choose("Help", "About");
  clock.Advance(999);
  EXPECT_TRUE(AboutForm);
  clock.Advance(1);
  EXPECT_FALSE(AboutForm);
  TypeKey('H', {ssAlt});
  EXPECT_EQ(Open(), "HelpDropDown");
  TypeKey(VK_ESCAPE);
  EXPECT_TRUE(DirectoryExists(folder + "Data"));
}

TEST_F(Program, SplashLeavesItsKeysToADialogThatOpenedMeanwhile) {
  program = std::make_unique<TProgram>();
  MainForm->ShowTips = false, MainForm->WizardRan = true;
  MainForm->Show();
  AnswerModal([&](TCustomForm& form) {
    ASSERT_TRUE(AboutForm);
    clock.Advance(1000);
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(form.ModalResult(), mrCancel);
    form.SetModalResult(mrCancel);
  });
  Choose("Utility", "Horses");
}

TEST_F(Program, SplashGoesWithAClick) {
  program = std::make_unique<TProgram>();
  Click(*AboutForm->VersionLabel);
  EXPECT_FALSE(AboutForm);
}

TEST_F(Program, StartsWithItsMenusClosed) {
  Start();
  Settle();
  EXPECT_EQ(Open(), "");
  EXPECT_EQ(CursorPos(), (TPoint{700, 700}));
}

TEST_F(Program, StaysSilentWhenTheSettingsSaySo) {
  ForceDirectories(folder + "Data");
  WriteFile(folder + "Data/Paddora.INI", "[DudidSound]\r\nUse=0\r\n");
  Start();
  EXPECT_THAT(shell.Played, ElementsAre());
}

TEST_F(Program, OpensTheOnlyUser) {
  Start();
  AddUser("Anna");
  Restart();
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  AddUser("Bob");
  Restart();
  EXPECT_EQ(MainForm->CurrentUser, "");
}

TEST_F(Program, TakesOverSettingsOfEarlierVersions) {
  ForceDirectories(folder + "Data");
  WriteFile(folder + "Data/Paddora.INI",
            "[TJournalForm-Anna]\r\nNormalPos=10,20,300,400\r\nZoom=2\r\n[TMainForm]\r\nNormalPos=horse.gif\r\n");
  Start();
  EXPECT_EQ(ReadFile(folder + "Data/Paddora.INI"),
            "[TJournalForm-Anna]\r\nZoom=2\r\nLeft=10\r\nTop=20\r\nWidth=300\r\nHeight=400\r\n\r\n"
            "[TMainForm]\r\nNormalPos=horse.gif\r\n\r\n");
}

TEST_F(Program, ShowsYearsWithFourDigits) {
  for (const auto& [before, after] : {std::pair{"dd/mm/yy", "dd/mm/yyyy"}, {"m/d/yyyy", "m/d/yyyy"}}) {
    FindFolders();
    CreateSettingsFile();
    Locale().ShortDateFormat = before;
    const TOwned<TMainForm> form(New<TMainForm>(nullptr));
    EXPECT_EQ(Locale().ShortDateFormat, after);
  }
}

// --- Bad input ---------------------------------------------------------------------------------------------------

TEST_F(Program, SaysWhyTheBookCannotBeOpened) {
  WriteFile(folder + "Data", "a file where the folder should be");
  AnswerModal([&](TCustomForm& form) {
    const std::string text = dynamic_cast<TMsgForm&>(form).MsgLabel->Caption();
    EXPECT_THAT(text, testing::StartsWith("Your book could not be opened."));
    TypeKey(VK_RETURN);
  });
  program = std::make_unique<TProgram>();
  EXPECT_FALSE(program->Ready());
  EXPECT_EQ(ReadFile(folder + "Data"), "a file where the folder should be");
  program.reset();
  DeleteFile(folder + "Data");
  std::filesystem::create_directory_symlink(folder + "stick", folder + "Data");
  ExpectMessage(Format(LoadStr(txBookNotOpened), Format(LoadStr(txBookAway), folder + "Data/")));
  program = std::make_unique<TProgram>();
  EXPECT_FALSE(program->Ready());
}

TEST_F(Program, OffersToRepairADamagedTable) {
  Start();
  AddUser("Anna");
  AddUser("Bob");
  Finish();
  const std::string table = folder + "Data/Users.DAT", whole = ReadFile(table);
  const std::string damaged = whole.substr(0, whole.size() - 10);  // the end of the last row is missing
  WriteFile(table, damaged);
  const auto answer = [](TMsgButton button) {
    AnswerModal([button](TCustomForm& form) {
      auto& box = dynamic_cast<TMsgForm&>(form);
      EXPECT_THAT(box.MsgLabel->Caption(), testing::StartsWith("Your book is damaged."));
      Click(button == mbYes ? *box.YesBtn : *box.NoBtn);
    });
  };
  answer(mbNo);
  program = std::make_unique<TProgram>();
  EXPECT_FALSE(program->Ready());
  program.reset();
  EXPECT_EQ(ReadFile(table), damaged);
  answer(mbYes);
  AnswerModal([](TCustomForm& form) {
    EXPECT_THAT(Find(form, "MsgLabel").Caption(), testing::HasSubstr("Something in \"Users\""));
    TypeKey(VK_RETURN);
  });
  Start();
  EXPECT_EQ(DataModule1->UserTable->RecordCount(), 1);
  EXPECT_EQ(DataModule1->UserTableUser->AsString(), "Anna");
}

// As one who may read the folder and no more; whoever runs the tests may do anything.
TEST_F(Program, SaysThatTheBookCanOnlyBeRead) {
  if (geteuid() != 0) GTEST_SKIP() << "only the superuser can act as somebody else";
  Start();
  AddUser("Anna");
  Write("Star won");
  Finish();
  const std::string before = ReadFile(folder + "Data/Users.DAT");
  using std::filesystem::perms;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    std::filesystem::permissions(entry, entry.is_directory() ? perms(0555) : perms(0444));
  std::filesystem::permissions(folder, perms(0555));
  ASSERT_EQ(seteuid(65534), 0);
  ExpectMessage(Format(LoadStr(txBookReadOnly), folder + "Data/"));
  Start();
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  for (const char* command : {"Add User", "Change User"}) {
    Choose("Users", command);
    EXPECT_EQ(TakeErrors(), std::vector<std::string>{Format(LoadStr(txNotWritten), folder + "Data/")});
  }
  Click(*MainForm->JournalBtn);
  for (TmeFocusImage* button : {JournalForm->NewBtn, JournalForm->EditBtn, JournalForm->DelBtn}) {
    Click(*button);
    EXPECT_EQ(TakeErrors(), std::vector<std::string>{Format(LoadStr(txNotWritten), folder + "Data/")});
  }
  Finish();
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_EQ(ReadFile(folder + "Data/Users.DAT"), before);
  for (const char* name : {"", "Data"}) std::filesystem::permissions(folder + name, perms(0700));
}

// One table was brought back from last year's CD, another one by the system's own user, who has also tried the program.
TEST_F(Program, WritesAgainWhatCouldOnlyBeRead) {
  Start();
  AddUser("Anna");
  Finish();
  const std::string data = folder + "Data/";
  std::filesystem::permissions(data + "Results.DAT", std::filesystem::perms(0444));
  const bool is_root = geteuid() == 0;
  if (is_root) {
    std::filesystem::permissions(data + "Journal.DAT", std::filesystem::perms(0644));
    const std::set<std::string> left = {"Journal.DAT", "Changes.journal", "Readers.TXT"};
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
      ASSERT_TRUE(left.contains(entry.path().filename()) || chown(entry.path().c_str(), 65534, 65534) == 0);
    ASSERT_TRUE(chown(folder.c_str(), 65534, 65534) == 0 && seteuid(65534) == 0);
  }
  Start();
  EXPECT_TRUE(DataModule1->CanWrite());
  Write("Star won");
  Finish();
  ASSERT_TRUE(!is_root || seteuid(0) == 0);
}

// As a backup is brought back, or a folder is kept in step with another computer.
TEST_F(Program, WritesNothingIntoFilesThatOthersHaveReplaced) {
  Start();
  AddUser("Anna");
  Choose("Users", "Anna");
  const std::string data = folder + "Data/";
  for (const char* table : {"Journal.DAT", "Journal.IDX", "Journal.BLB"}) {
    const std::string contents = ReadFile(data + table);
    DeleteFile(data + table);
    WriteFile(data + table, contents);
  }
  TmeEngineTable& journal = *DataModule1->JournalTable;
  journal.Insert();
  DataModule1->JournalTable->FieldByName("UserNum").SetAsInteger(1);
  DataModule1->JournalTableDate->SetAsDateTime(EncodeDate(2024, 5, 4));
  EXPECT_EQ(ErrorOf([&] { journal.Post(); }), Format(LoadStr(txBookAway), data));
  EXPECT_EQ(journal.State(), dsInsert) << "what she has written stays";
  journal.Cancel();
}

// A stick that was pulled out, or a network that is gone: nothing is damaged.
TEST_F(Program, SaysThatTheBookCannotBeReached) {
  Start();
  const std::string data = folder + "Data/", text = Format(LoadStr(txBookAway), data);
  const auto report = [&](const std::string& file) {
    try {
      RaiseTableError(ENGINE_READERR, data + file, data);
    } catch (const EEngineError& error) {
      ExpectMessage(text);
      TProgram::Report(error);
    }
  };
  report("Changes.journal");  // it is there again
  std::filesystem::rename(data, folder + "Away");
  report("Users.DAT");
  std::filesystem::rename(folder + "Away", data);
}

// Also where a window only reads.
TEST_F(Program, SaysThatAnotherCopyIsWriting) {
  Start();
  ExpectMessage(LoadStr(txBookBusy));
  try {
    RaiseTableError(ENGINE_LOCKTIMEOUT, "Journal", folder + "Data/");
  } catch (const EEngineError& error) {
    TProgram::Report(error);
  }
}

// It can be put aside then, and waits for the next start.
TEST_F(Program, TakesWhatIsWrittenWhileTheBookIsAway) {
  Start();
  AddUser("Anna");
  const std::string table = folder + "Data/Journal.DAT", whole = ReadFile(table);
  DataModule1->JournalTable->Append();
  std::filesystem::resize_file(table, 0);
  DataModule1->JournalTableMemo->SetAsString("Star won");
  EXPECT_EQ(DataModule1->JournalTableMemo->AsString(), "Star won");
  TFileStream(table, fmOpenWrite).Write(whole.data(), static_cast<int>(whole.size()));
  DataModule1->JournalTable->Cancel();
}

TEST_F(Program, StartsWithDamagedSettings) {
  ForceDirectories(folder + "Data");
  const std::string file = folder + "Data/Paddora.INI", zeros(100, '\0');
  WriteFile(file, zeros);
  ExpectMessage(Format(LoadStr(txSettingsDamaged), file));
  Start();
  Finish();
  EXPECT_EQ(ReadFile(file), zeros);
}

TEST_F(Program, SaysThatSettingsAreNotSaved) {
  Start();
  SettingsFile->WriteBool("Tips", "ShowTips", false);
  ForceDirectories(folder + "Data/Paddora.INI");
  AnswerModal([](TCustomForm& form) {
    auto& box = dynamic_cast<TMsgForm&>(form);
    EXPECT_THAT(box.MsgLabel->Caption(), testing::StartsWith("Your settings could not be saved."));
    Click(*box.OkBtn);
  });
  Finish();
}

// --- Menus -------------------------------------------------------------------------------------------------------

TEST_F(Program, MenusFollowTheMouse) {
  Start();
  MoveMouse(*MainForm->UserBtn);
  EXPECT_EQ(Open(), "UserDropDown");
  for (const char* menu : {"UserDropDown", ""}) {  // the first click keeps what the mouse has opened
    Click(*MainForm->UserBtn);
    Settle();
    EXPECT_EQ(Open(), menu);
  }
  DoubleClick(*MainForm->UserBtn);
  Settle();
  EXPECT_EQ(Open(), "UserDropDown");
  MoveMouse(*MainForm->HelpBtn);
  EXPECT_EQ(Open(), "HelpDropDown");
  MoveMouse(*MainForm->UtilityBtn);
  EXPECT_EQ(Open(), "UtilityDropDown");
  MoveMouse(*MainForm->UtilityDropDown);
  EXPECT_EQ(Open(), "UtilityDropDown");
  const TColor lit = MainForm->UtilityBtn->FontFocused().Color();
  EXPECT_EQ(MainForm->UtilityBtn->Font().Color(), lit);
  EXPECT_NE(MainForm->HelpBtn->Font().Color(), lit);
  MoveMouse(*MainForm->TitleLabel);
  EXPECT_EQ(Open(), "");
  EXPECT_NE(MainForm->UtilityBtn->Font().Color(), lit);
  for (const TPoint elsewhere : {TPoint{-9, -9}, MainForm->JournalBtn->ClientToScreen({9, 9})}) {
    MoveMouse(*MainForm->UserBtn);
    EXPECT_EQ(Open(), "UserDropDown");
    MoveMouse(elsewhere);
    EXPECT_EQ(Open(), "");
  }
}

// Every command with the keyboard alone: Alt and a letter for the menu, a letter for the command.
TEST_F(Program, MenusFollowTheKeyboard) {
  Start();
  for (TmeFocusImage* button : {MainForm->UserBtn, MainForm->UtilityBtn, MainForm->HelpBtn}) {
    const char key = UpperCase(Accelerator(button->Caption()));
    TypeKey(key, {ssAlt});
    auto* menu = THookList::All().ActivePopup();
    ASSERT_NE(menu, nullptr) << button->Caption();
    std::string letters;
    for (TCoolItem* item : menu->Items()) {
      if (!item->Visible() || !Accelerator(item->Caption())) continue;
      const char letter = Accelerator(item->Caption());
      EXPECT_EQ(letters.find(letter), letters.npos) << item->Caption() << " shares its letter";
      letters += letter;
    }
    EXPECT_FALSE(letters.empty());
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(Open(), "");
  }
  AnswerModal([](TCustomForm& tip) { Click(Find(tip, "OkBtn")); });
  const TPoint background = MainForm->ClientToScreen({9, 99});
  MoveMouse(background);
  TypeKey('H', {ssAlt});
  MoveMouse(background + TPoint{1, 0});  // somebody touches the table
  TypeKey('I');
  Settle();
}

TEST_F(Program, UsersMenuHasColumns) {
  Start();
  for (int i = 1; i <= 39; ++i) AddUser("Rider " + std::to_string(100 + i));
  Click(*MainForm->UserBtn);
  const TRect menu = MainForm->UserDropDown->BoundsRect();
  EXPECT_LE(menu.Bottom, Screen().WorkArea().Bottom);
  std::vector<TRect> places;
  for (TCoolItem* item : MainForm->UserDropDown->Items()) {
    if (!item->Visible()) continue;
    EXPECT_EQ(MainForm->UserDropDown->ClientRect() * item->BoundsRect(), item->BoundsRect()) << item->Caption();
    for (const TRect& other : places) EXPECT_TRUE((item->BoundsRect() * other).Empty()) << item->Caption();
    places.push_back(item->BoundsRect());
  }
  EXPECT_EQ(places.size(), 43u);
  EXPECT_EQ(places.back().Height(), places.front().Height());

  // The rest stands in one column again.
  TypeKey(VK_ESCAPE);
  for (int i = 4; i <= 39; ++i) MainForm->RemoveUserItem("Rider " + std::to_string(100 + i));
  Click(*MainForm->UserBtn);
  for (TCoolItem* item : MainForm->UserDropDown->Items())
    EXPECT_TRUE(!item->Visible() || item->Left() == places.front().Left) << item->Caption();
  EXPECT_EQ(MainForm->UserDropDown->ClientWidth(), places.front().Width());
}

// --- Windows inside ----------------------------------------------------------------------------------------------

TEST_F(Program, LeadsToAUserFirst) {
  Start();
  AnswerModal([](TCustomForm& form) {
    EXPECT_EQ(form.ClassName(), "TEditUserNameForm");
    TypeText("Bob");
    TypeKey(VK_RETURN);
  });
  Click(*MainForm->ShowBtn);
  Settle();
  EXPECT_EQ(MainForm->CurrentUser, "Bob");
  EXPECT_TRUE(ShowResultsForm);
  AddUser("Anna");
  Restart();

  Click(*MainForm->ShowBtn);
  EXPECT_EQ(Open(), "UserDropDown");
  TypeKey(VK_ESCAPE);
  Choose("Users", "Anna");
  EXPECT_FALSE(ShowResultsForm) << "the wish went with the menu";

  Restart();
  Click(*MainForm->ShowBtn);
  Choose("Users", "Anna");
  ASSERT_TRUE(ShowResultsForm);
  EXPECT_EQ(ShowResultsForm->Parent(), MainForm);
  EXPECT_EQ(ShowResultsForm->ShowResultsLabel->Caption(), "Anna's ");
  Choose("Users", "Bob");
  ASSERT_TRUE(ShowResultsForm);
  EXPECT_EQ(ShowResultsForm->ShowResultsLabel->Caption(), "Bob's ");
}

// --- Commands ----------------------------------------------------------------------------------------------------

TEST_F(Program, AboutBoxClosesWithAnyKey) {
  Start();
  for (const int key : {int{VK_ESCAPE}, int{VK_RETURN}, int{'X'}}) {
    AnswerModal([key](TCustomForm& form) {
      EXPECT_TRUE(dynamic_cast<TAboutForm&>(form).OkBtn->Visible());
      TypeKey(key);
    });
    Choose("Help", "About");
    EXPECT_FALSE(AboutForm);
  }
}

TEST_F(Program, RepairsOnRequest) {
  Start();
  ExpectMessage(txRepairData, mbNo);
  Choose("Utility", "Repair Data");
  AddUser("Anna");
  ExpectMessage(txRepairData, mbYes);
  ExpectMessage(txRepairComplete);
  Choose("Utility", "Repair Data");
  EXPECT_EQ(DataModule1->UserTable->RecordCount(), 1);
  DataModule1->UserTable->Edit();
  ExpectMessage(txRepairData, mbYes);
  ExpectMessage(txSaveOrCancel);
  Choose("Utility", "Repair Data");
  DataModule1->UserTable->Cancel();
}

TEST_F(Program, ARepairShowsLostNamesAsTheyAreNow) {
  Start();
  AddUser("Dora");  // of whom there is nothing but the name
  for (const char* name : {"Anna", "Bob"}) {
    AddUser(name);
    Choose("Users", name);
    Write("Star won");
  }
  WriteFile(folder + "Data/Users.DAT", "rubbish");
  ExpectMessage(txRepairData, mbYes);
  AnswerModal([](TCustomForm& losses) { Click(Find(losses, "OkBtn")); });
  Choose("Utility", "Repair Data");
  EXPECT_EQ(MainForm->Caption(), "Rider 3's Paddora");
  for (const TCoolItem* item : MainForm->UserDropDown->Items())
    EXPECT_FALSE(item->Visible() && item->Caption() == "Dora");
  AnswerModal([](TCustomForm&) {
    TypeKey('A', {ssCtrl});
    TypeText("Bob\r");
  });
  Choose("Users", "Change User");
  EXPECT_EQ(MainForm->Caption(), "Bob's Paddora");
  Choose("Users", "Rider 2");
  EXPECT_EQ(MainForm->CurrentUser, "Rider 2");
}

// Both books stay as they are until she has said which is hers.
TEST_F(Program, OpensNothingWhereThereAreTwoBooks) {
  Start();
  AddUser("Anna");
  Finish();
  for (const std::string twin : {"DATA/", "Data/USERS.DAT/"}) {
    std::filesystem::create_directory(folder + twin);
    AnswerModal([&](TCustomForm& form) {
      EXPECT_THAT(Find(form, "MsgLabel").Caption(), testing::HasSubstr("differ only in small and capital letters"));
      TypeKey(VK_RETURN);
    });
    program = std::make_unique<TProgram>();
    EXPECT_FALSE(program->Ready()) << twin;
    program.reset();
    std::filesystem::remove_all(folder + twin);
  }
  Start();
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
}

TEST_F(Program, AForgottenPasswordGoesWithALineInTheSettings) {
  Start();
  AddUser("Zo\xEB");
  DataModule1->SetPassword("secret", true);
  Finish();
  const std::string file = folder + "Data/Paddora.INI";
  WriteFile(file, "[Passwords]\nForgotten = zo\xC3\xAB \n");  // from an editor of today
  Start();
  EXPECT_EQ(MainForm->CurrentUser, "Zo\xEB") << "nobody has asked for it";
  EXPECT_EQ(ReadFile(file).find("Forgotten"), std::string::npos);
  DataModule1->SetPassword("secret", true);
  Finish();
  WriteFile(file, ReadFile(file) + "[Passwords]\nForgotten=Joe\n");
  ExpectMessage(Format(LoadStr(txNobodyOfThatName), "Joe"));
  AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
  Start();
  EXPECT_EQ(MainForm->CurrentUser, "");
}

TEST_F(Program, UpgradeTellsTheVersion) {
  Start();
  ExpectMessage(Format(LoadStr(65180), VersionText));
  Choose("Utility", "Upgrade");
}

TEST_F(Program, OnlyWhatNobodyForesawGetsIntoTheLog) {
  Start();
  const std::string log = folder + "Data/Failures.LOG";
  ExpectMessage("Not today");
  TProgram::Report(EDatabaseError("Not today"));
  EXPECT_FALSE(FileExists(log));

  AnswerModal([&](TCustomForm& form) {
    EXPECT_EQ(Find<TwwDBRichEdit>(form, "CauseView").Text(), "a rider's secret");
    EXPECT_EQ(Find(form, "LogEdit").Text(), log);
    TypeKey(VK_ESCAPE);
  });
  TProgram::Report(std::logic_error("a rider's secret"));
  EXPECT_THAT(ReadFile(log),
              testing::AllOf(testing::HasSubstr("Paddora " + VersionText), testing::Not(testing::HasSubstr("secret"))));

  WriteFile(folder + "Data/Failures.NEW", "");  // as a crash leaves it
  AnswerModal([](TCustomForm& form) { Click(Find(form, "OkBtn")); });
  Restart();
  Restart();  // and is told once
}

TEST_F(Program, OpensPagesThatHaveAnAddress) {
  Start();
  ExpectMessage(txNoSite);
  Choose("Help", "Web Page");
  ExpectMessage("The help file is missing.\r\n" + folder + "paddora.html");
  Choose("Help", "Help File");
  WriteFile(folder + "paddora.html", "");
  Choose("Help", "Help File");
  Choose("Help", "Tutorials");
  WriteFile(folder + "paddora.chm", "");
  PressKey(VK_F1);
  RepeatKey(VK_F1);  // held: one page is enough
  ReleaseKey(VK_F1);
  EXPECT_THAT(std::exchange(shell.Opened, {}),
              ElementsAre(folder + "paddora.html", folder + "paddora.html#tutorial", folder + "paddora.chm"));

  static const TResource addresses[] = {
      {"STRINGS", "test links", "65140 www.example.org\n65141 social.example.org/p\n"}};
  AddResources(addresses);
  for (const char* item : {"Web Page", "Tutorials", "Email Us", "Facebook"}) Choose("Help", item);
  EXPECT_THAT(shell.Opened, ElementsAre("https://www.example.org/?Paddora",
                                        "https://www.example.org/Paddora/PaddoraTutorial.htm?Paddora",
                                        "https://www.example.org/ContactUs.htm", "https://social.example.org/p"));
}

}  // namespace
