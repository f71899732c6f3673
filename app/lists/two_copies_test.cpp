// A window stands open here while somebody works on the same book in another copy of the program.
#include <atomic>

#include "app/app_testing.h"
#include "app/book/book_testing.h"
#include "app/common/settings.h"
#include "app/journal/journal.h"
#include "app/lists/list_editors.h"
#include "app/lists/users.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/db_edit.h"
#include "controls/richedit/db_rich_edit.h"
#include "db/cursor/processes_testing.h"

namespace {

struct TwoCopies : TProgramTest {
  using TWork = std::function<void(TTestBook&)>;

  void SetUp() override {
    Start();
    TDataModule1& book = *DataModule1;
    for (const char* name : {"Anna", "Bob"}) Insert(*book.UserTable, {{"User", name}, {"WantPassword", false}});
    for (const char* name : {"Luna", "Star"}) Insert(*book.HorsesTable, {{"Dudid", name}, {"UsedNum", 0}});
    Insert(*book.ClassTable, {{"Class", "Barrels"}, {"UsedNum", 0}});
    Insert(*book.ShowTable, {{"Show", "Spring Fair"}, {"UsedNum", 0}});
  }
  static void Insert(TDataSet& table, const TTestBook::TValues& values) { TTestBook::Insert(table, values); }

  // What is done there while a window stands open here. Nobody is kept waiting.
  struct TOther {
    explicit TOther(const TWork& work)
        : worker([&] {
            while (!*begins) usleep(1000);
            TTestBook& mother = *new TTestBook(DataDir);
            mother.UserTable->FindKey({"Anna"});
            work(mother);
          }) {}
    void Works() {
      *begins = true;
      EXPECT_TRUE(worker.Wait());
    }
    TSharedMemory<std::atomic<bool>> begins;
    TWorker worker;
  };
  std::unique_ptr<TOther> Begin(const TWork& there) {
    Finish();  // another process has no tables of this one
    auto other = std::make_unique<TOther>(there);
    Start();
    Choose("Users", "Anna");
    return other;
  }
  static void Rename(TmeEngineTable& table, const char* field, const char* name) {
    table.Edit();
    table.FieldByName(field).SetAsString(name);
    table.Post();
  }

  static void AddAnna(TTestBook& book) { Insert(*book.UserTable, {{"User", "Anna"}, {"WantPassword", false}}); }

  static std::string Horses() {
    TmeEngineTable& horses = *DataModule1->HorsesTable;
    horses.Refresh();
    std::string all;
    for (horses.First(); !horses.Eof(); horses.Next())
      all += horses.FieldByName("Dudid").AsString() + " " + horses.FieldByName("UsedNum").AsString() + ", ";
    return all;
  }
};

TEST_F(TwoCopies, AHorseLeftInChange) {
  const struct {
    const char* What;
    TWork There;
    bool Told;
    const char* After;
  } cases[] = {{"writes a visit with her",
                [](TTestBook& mother) {
                  mother.NewVisit(EncodeDate(2004, 6, 1), 1);
                  Insert(*mother.VisitResultsTable, {{"ClassNum", 1}, {"DudidNum", 1}});
                  mother.SaveVisit();
                },
                false, "Luna 2 1, Star 0, "},
               {"renames her",
                [](TTestBook& mother) {
                  mother.HorsesTable->FindKey({1});
                  Rename(*mother.HorsesTable, "Dudid", "Lunatic");
                },
                true, "Luna 2 2 1, Star 0, "},
               {"deletes her",
                [](TTestBook& mother) {
                  mother.DeleteCurrentVisit();
                  mother.HorsesTable->FindKey({1});
                  mother.DeleteListRow(*mother.HorsesTable);
                },
                true, "Star 0, Luna 2 2 2 0, "}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.What);
    const auto mother = Begin(one.There);
    AnswerModal([&](TCustomForm& form) {
      TypeText("luna");
      TypeKey('C', {ssAlt});
      mother->Works();
      TypeText(" 2");
      if (one.Told) ExpectMessage(txRowChanged);
      TypeKey(VK_RETURN);
      if (one.Told) TypeKey(VK_RETURN);  // nothing has to be typed twice
      Settle();
      EXPECT_EQ(DataModule1->HorsesTable->State(), dsBrowse);
      TypeKey(VK_ESCAPE);
      EXPECT_EQ(form.ModalResult(), mrCancel);
    });
    Choose("Utility", "Horses");
    EXPECT_EQ(Horses(), one.After);
  }
}

TEST_F(TwoCopies, ADialogForANewPassword) {
  const auto mother = Begin([](TTestBook& book) { book.SetPassword("mama", true); });
  AnswerModal([&](TCustomForm&) {
    mother->Works();
    ExpectMessage(txSetPassword, mbYes);
    ExpectMessage(txRowChanged);
    TypeText("pony\r");
  });
  Choose("Utility", "Password");
  EXPECT_TRUE(DataModule1->PasswordIs("mama"));
}

// Whose book is to open. Another copy gives her one while she is asked for it.
TEST_F(TwoCopies, APasswordThatIsWanted) {
  TDataSet& users = *DataModule1->UserTable;
  ASSERT_TRUE(users.Locate("User", {"Bob"}));
  users.Edit();
  users.FieldByName("WantPassword").SetAsBoolean(true);
  users.Post();
  const auto mother = Begin([](TTestBook& book) {
    book.UserTable->FindKey({"Bob"});
    book.SetPassword("mama", true);
  });
  AnswerModal([&](TCustomForm&) {
    mother->Works();
    ExpectMessage(txSetPassword, mbYes);
    ExpectMessage(txRowChanged);
    AnswerModal([](TCustomForm& form) {
      EXPECT_TRUE(dynamic_cast<TCheckPasswordForm*>(&form));
      TypeKey(VK_ESCAPE);
    });
    TypeText("pony\r");
  });
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
}

// Her settings go with the name that she has got there.
TEST_F(TwoCopies, ANewNameForTheReader) {
  const auto mother = Begin([](TTestBook& book) { Rename(*book.UserTable, "User", "Annie"); });
  SettingsFile->WriteString("TMainForm", "Anna", "horse.png");
  SyncSettings();
  AnswerModal([&](TCustomForm& form) {
    mother->Works();
    TMemIniFile settings(DataDir + "Paddora.INI");
    settings.DeleteKey("TMainForm", "Anna");
    settings.WriteString("TMainForm", "Annie", "pony.png");
    settings.UpdateFile();
    ExpectMessage(txRowChanged);
    TypeText("bel\r");
    EXPECT_EQ(MainForm->Caption(), "Annie's Paddora");
    EXPECT_EQ(form.ModalResult(), mrNone) << "nothing has to be typed twice";
    TypeKey(VK_RETURN);
  });
  Choose("Users", "Change User");
  EXPECT_EQ(MainForm->CurrentUser, "Annabel");
  EXPECT_EQ(SettingsFile->ReadString("TMainForm", "Annabel", ""), "pony.png");
  EXPECT_EQ(SettingsFile->ReadSection("TMainForm").size(), 1u);
}

TEST_F(TwoCopies, ABackgroundUnderTheReadersNewName) {
  const auto mother = Begin([](TTestBook& book) { Rename(*book.UserTable, "User", "Annie"); });
  mother->Works();
  AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
  Choose("Utility", "Background");
  EXPECT_EQ(MainForm->CurrentUser, "Annie");
}

// It goes to the one who has written it, and to nobody else of the same name.
TEST_F(TwoCopies, AnUnsavedPage) {
  const auto write = [this](TOther& mother) {
    Click(*MainForm->JournalBtn);
    AnswerModal([](TCustomForm&) { TypeKey(VK_RETURN); });
    Click(*JournalForm->NewBtn);
    TypeText("Star won.");
    mother.Works();
  };
  const auto entries = [](int user) {
    return DataModule1->FindUser(user) ? DataModule1->JournalTable->RecordCount() : -1;
  };
  auto mother = Begin([](TTestBook& book) {
    Rename(*book.UserTable, "User", "Annie");
    AddAnna(book);
  });
  write(*mother);
  ExpectMessage(txSaveChanges, mbYes);
  Choose("Users", "Anna");
  EXPECT_EQ(DataModule1->UserTableUserNum->AsInteger(), 3);
  EXPECT_EQ(entries(1), 1);
  EXPECT_EQ(entries(3), 0);

  mother = Begin([](TTestBook& book) {
    book.DeleteCurrentUser();
    AddAnna(book);
  });
  write(*mother);
  ExpectMessage(txSaveChanges, mbYes);
  ExpectMessage(txUserGone);
  Choose("Users", "Anna");
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star won.") << "it can still be copied";
  ExpectMessage(txSaveChanges, mbNo);
  Choose("Users", "Anna");
  EXPECT_EQ(DataModule1->UserTableUserNum->AsInteger(), 4);
  EXPECT_EQ(entries(4), 0);
}

}  // namespace
