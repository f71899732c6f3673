/*
 * Works through the users of the program from its menu: adding, renaming, passwords and deleting.
 * The Expect helpers hand over the answer to a dialog first, and the Choose or Click after them
 * brings that dialog up; where two come in a row, the answers stand in the same order. The checks
 * compare the main window, the current row of UserTable, the settings file and the open show
 * window, which have to agree on the current user. Deletions by another copy are played through a
 * second table in the same process.
 */
#include "app/lists/users.h"

#include "app/app_testing.h"
#include "app/common/settings.h"
#include "app/shows/show_results.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "controls/edit/check_box.h"
#include "controls/edit/db_edit.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/ui/window.h"

namespace {

// Selects from the start to the end and deletes, so that old text does not stay in front of the
// new.
void Type(TWinControl& edit, const std::string& text) {
  Click(edit);
  TypeKey(VK_HOME);
  TypeKey(VK_END, {ssShift});
  TypeKey(VK_DELETE);
  TypeText(text);
}

// Answers the name dialog.
void ExpectName(const std::string& name) {
  // The name is captured by value, because the script runs after this function has returned.
  AnswerModal([name](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEditUserNameForm&>(form);
    Type(*dialog.UserName, name);
    TypeKey(VK_RETURN);
  });
}

void ExpectNewPassword(const std::string& password) {
  AnswerModal([password](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEnterNewPasswordForm&>(form);
    Type(*dialog.PasswordEdit, password);
    EXPECT_TRUE(dialog.NoPassword->Checked()) << "who types one wants it";
    TypeKey(VK_RETURN);
  });
}

void ExpectPassword(const std::string& password) {
  AnswerModal([password](TCustomForm& form) {
    Type(*dynamic_cast<TCheckPasswordForm&>(form).PasswordEdit, password);
    TypeKey(VK_RETURN);
  });
}

struct Users : TProgramTest {
  void SetUp() override { Start(); }

  void Add(const std::string& name) {
    ExpectName(name);
    Choose("Users", "Add User");
  }
  // Walks the program's own table, whose current row is the open user, and so returns to that row
  // by a bookmark; an empty table has none.
  std::string Names() {
    std::string names;
    TmeEngineTable& users = *DataModule1->UserTable;
    const TControlsDisabled quiet(users);
    const TBookmark place = users.Bookmark();
    for (users.First(); !users.Eof(); users.Next()) names += DataModule1->UserTableUser->AsString() + " ";
    if (!place.empty()) users.GotoBookmark(place);
    return names;
  }
  static void DeleteInAnotherCopy(const char* name) {
    // The dialog is never shown: its UserTable is a second cursor on Users, so the program's table
    // does not learn of the deletion until it reads again.
    const TOwned<TEditUserNameForm> other(New<TEditUserNameForm>(nullptr));
    other->UserTable->Open();
    ASSERT_TRUE(other->UserTable->FindKey({name}));
    other->UserTable->Delete();
  }
  // Commands that need a user.
  bool CanChange() { return MainForm->ChangeUserMenu->Enabled(); }
};

TEST_F(Users, AreAddedAndOpened) {
  EXPECT_FALSE(CanChange());
  Add("Anna");
  EXPECT_EQ(MainForm->Caption(), "Anna's Paddora");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  EXPECT_TRUE(CanChange());
  Add("Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Bob");
  Choose("Users", "Anna");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  EXPECT_EQ(DataModule1->UserTableUser->AsString(), "Anna");
  // Two users have been added and one chosen again, yet only one item may keep the mark.
  int checked = 0;
  for (TCoolItem* item : MainForm->UserDropDown->Items()) checked += item->Checked();
  EXPECT_EQ(checked, 1);
  EXPECT_TRUE(MainForm->CurrentUserItem->Checked());
  EXPECT_EQ(Names(), "Anna Bob ");
}

TEST_F(Users, HaveNamesOfTheirOwn) {
  Add("Anna");
  AnswerModal([](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEditUserNameForm&>(form);
    const std::pair<const char*, TTextNumber> refused[] = {
        {"", txNameRequired}, {"  ", txNameRequired}, {"aNNA", txNameExists}};
    for (const auto& [name, why] : refused) {
      Type(*dialog.UserName, name);
      ExpectMessage(why);
      TypeKey(VK_RETURN);
      EXPECT_TRUE(dialog.UserName->Focused());
    }
    TypeText("\x1B\x1B");
  });
  Choose("Users", "Add User");
  EXPECT_EQ(Names(), "Anna ");
}

TEST_F(Users, AreRenamedWithTheirBackground) {
  Add("Bob");
  Add("Anna");
  // The background is stored under the user's name, so it has to move along with each new name:
  // Anna, ANNA, Zoe.
  SettingsFile->WriteString("TMainForm", "Anna", "horse.png");
  AnswerModal([](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEditUserNameForm&>(form);
    EXPECT_EQ(dialog.UserName->SelText(), "Anna") << "what is typed takes the old name's place";
    Type(*dialog.UserName, "Anna");
    ExpectMessage(txNothingChanged);
    Click(*dialog.OkBtn);
    // Another letter case of Bob's name is taken, while ANNA below is Anna's own name and goes
    // through.
    Type(*dialog.UserName, "bob");
    ExpectMessage(txNameExists);
    Click(*dialog.OkBtn);
    Type(*dialog.UserName, "ANNA");
    Click(*dialog.OkBtn);
  });
  Choose("Users", "Change User");
  EXPECT_EQ(MainForm->Caption(), "ANNA's Paddora");
  Click(*MainForm->ShowBtn);
  ExpectName("Zoe");
  Choose("Users", "Change User");
  EXPECT_EQ(ShowResultsForm->ShowResultsLabel->Caption(), "Zoe's ");
  EXPECT_EQ(Names(), "Bob Zoe ");
  EXPECT_EQ(MainForm->CurrentUser, "Zoe");
  EXPECT_EQ(SettingsFile->ReadString("TMainForm", "Zoe", ""), "horse.png");
  EXPECT_FALSE(SettingsFile->ValueExists("TMainForm", "Anna"));
  SettingsFile->DeleteKey("TMainForm", "Zoe");
  Choose("Users", "Bob");
  Choose("Users", "Zoe");
  EXPECT_EQ(MainForm->CurrentUser, "Zoe");
}

TEST_F(Users, MayHaveAnAmpersandInTheirName) {
  // In a menu caption an ampersand marks the shortcut letter, so the name has to be found there
  // and shown in messages as it was typed.
  Add("Tom & Jerry");
  EXPECT_EQ(MainForm->CurrentUser, "Tom & Jerry");
  ExpectName("R&B");
  Choose("Users", "Change User");
  Add("Anna");
  Choose("Users", "R&B");
  EXPECT_EQ(MainForm->CurrentUser, "R&B");
  ExpectMessage("Delete R&B's Journal, Photos and Shows?", mbYes);
  Choose("Users", "Delete User");
  EXPECT_FALSE(MainForm->CurrentUserItem->Visible());
  EXPECT_EQ(Names(), "Anna ");
}

TEST_F(Users, LeaveTheMenuAlsoAfterABlankBehindTheirNewName) {
  Add("Anna");
  // Kept by reference, so that the last check looks at the same item after the user is gone.
  TCoolItem95& item = *MainForm->CurrentUserItem;
  ExpectName("Zoe ");
  Choose("Users", "Change User");
  EXPECT_EQ(MainForm->Caption(), "Zoe's Paddora");
  item.Click();
  ExpectMessage("Delete Zoe's Journal, Photos and Shows?", mbYes);
  Choose("Users", "Delete User");
  EXPECT_FALSE(item.Visible());
}

TEST_F(Users, StayAsTheyWereWhenANameCannotBeStored) {
  Add("Anna");
  struct TRefusing {
    void Refuse(TDataSet*) { DatabaseError("The disk is full"); }
  } refusing;
  // The error comes from inside Post, after the dialog has accepted the name, so both commands
  // have to undo the row they had begun.
  DataModule1->UserTable->BeforePost = {&refusing, &TRefusing::Refuse};
  for (const char* command : {"Add User", "Change User"}) {
    ExpectName("Bob");
    ExpectMessage("The disk is full");
    Choose("Users", command);
    EXPECT_EQ(DataModule1->UserTable->State(), dsBrowse);
    EXPECT_EQ(MainForm->CurrentUser, "Anna");
    EXPECT_EQ(Names(), "Anna ");
  }
  // The handler points to the local object above and must not outlive it.
  DataModule1->UserTable->BeforePost = {};
}

// --- Passwords -------------------------------------------------------------------------------------------------------

TEST_F(Users, KeepTheirBookWithAPassword) {
  Add("Bob");
  AnswerModal([](TCustomForm& form) {
    // "Whoa Nelly" has 4 + 1 + 5 = 10 characters; the rest finds no room.
    TypeText("Whoa Nelly and more");
    EXPECT_EQ(ShownHint(), "No more than 10 characters fit here.");
    const TControl& box = *dynamic_cast<TEnterNewPasswordForm&>(form).NoPassword;
    // The topmost window is the hint just shown, and a point within the check box must not lie
    // under it.
    const TRect reason = TWindow::Stack().back()->Root().BoundsRect();
    EXPECT_FALSE(reason.Contains(box.ClientToScreen({10, 10}))) << "it covers what she may look for next";
    TypeKey(VK_RETURN);
  });
  Choose("Utility", "Password");
  Add("Anna");
  Click(*MainForm->ShowBtn);
  const auto shown = [] { return ShowResultsForm ? ShowResultsForm->ShowResultsLabel->Caption() : "nothing"; };

  AnswerModal([](TCustomForm& form) {
    auto& dialog = dynamic_cast<TCheckPasswordForm&>(form);
    // The third wrong password closes the dialog by itself, so no key follows. The last one lacks
    // a single letter.
    for (const char* wrong : {"", "nelly", "whoa nell"}) {
      TypeText(wrong);
      ExpectMessage(txWrongPassword);
      TypeKey(VK_RETURN);
      EXPECT_EQ(dialog.PasswordEdit->Text(), "");
    }
  });
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  EXPECT_EQ(DataModule1->UserTableUser->AsString(), "Anna");
  EXPECT_EQ(shown(), "Anna's ");

  AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");

  ExpectPassword("whoa nelly");  // ten characters count, in any letter case
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Bob");
  EXPECT_EQ(shown(), "Bob's ");
}

// What another copy of the program does meanwhile.
TEST_F(Users, MayBeGoneFromAnotherCopy) {
  for (const char* name : {"Bob", "Carl", "Anna"}) Add(name);
  Click(*MainForm->UserBtn);
  DeleteInAnotherCopy("Carl");
  ExpectMessage(txUserGone);
  Choose("Users", "Carl");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  for (TCoolItem* item : MainForm->UserDropDown->Items()) EXPECT_FALSE(item->Visible() && item->Caption() == "Carl");

  Choose("Users", "Bob");
  ExpectNewPassword("Secret");
  Choose("Utility", "Password");
  Choose("Users", "Anna");
  Click(*MainForm->ShowBtn);
  // Anna goes while the question for Bob's password is open. After Escape there is no book to
  // return to, and Bob's must not open instead.
  AnswerModal([&](TCustomForm&) {
    DeleteInAnotherCopy("Anna");
    TypeKey(VK_ESCAPE);
  });
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "") << "not Bob, whose password is missing";
  EXPECT_FALSE(ShowResultsForm);
  EXPECT_FALSE(CanChange());
}

TEST_F(Users, WhoAreGoneLeaveNobodyInTheirPlace) {
  Add("Zoe");
  // Anna is added again in each round, and Zoe is the neighbour on whom the cursor could come to
  // rest: she must stay stored but not be opened.
  for (const std::string command : {"Delete User", "Change User"}) {
    SCOPED_TRACE(command);
    Add("Anna");
    Click(*MainForm->ShowBtn);
    DeleteInAnotherCopy("Anna");
    // The question or the dialog comes up as usual, and only then is the user found to be gone.
    if (command == "Delete User") ExpectMessage(Format(LoadStr(txDeleteUser), "Anna"), mbYes);
    if (command == "Change User") ExpectName("Annie");
    ExpectMessage(txUserGone);
    Choose("Users", command);
    EXPECT_EQ(MainForm->CurrentUser, "");
    EXPECT_FALSE(ShowResultsForm);
    EXPECT_FALSE(CanChange());
    EXPECT_EQ(DataModule1->UserTable->RecordCount(), 1);
  }
}

TEST_F(Users, WhoAreGoneHandTheirWindowsToNobody) {
  for (const char* name : {"Zoe", "Anna"}) Add(name);
  Click(*MainForm->ShowBtn);
  DeleteInAnotherCopy("Anna");
  // No command is given here: reading the table again is enough to close the book.
  DataModule1->UserTable->Refresh();
  EXPECT_EQ(MainForm->CurrentUser, "");
  EXPECT_FALSE(ShowResultsForm);
}

TEST_F(Users, NeedEverySignOfTheirPassword) {
  Add("Anna");
  ExpectNewPassword("pony$7");
  Choose("Utility", "Password");
  EXPECT_TRUE(DataModule1->PasswordIs("pony$7"));
  // The end of the password alone must not pass for the whole.
  EXPECT_FALSE(DataModule1->PasswordIs("$7"));
}

TEST_F(Users, ArePromptedForAPasswordOnlyIfTheyWantOne) {
  MainForm->UsePasswords = true;
  ExpectName("Anna");
  // With UsePasswords on, the dialog for a first password follows the one for the name, so its
  // script is second.
  AnswerModal([](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEnterNewPasswordForm&>(form);
    EXPECT_TRUE(dialog.NoPassword->Checked());
    ExpectMessage(txPasswordMissing);
    Click(*dialog.OkBtn);
    EXPECT_TRUE(dialog.PasswordEdit->Focused());
    TypeText("abc");
    // Taking the tick off empties the field; setting it again leaves a password wanted but
    // missing, which is why choosing Anna below asks for a new one.
    Click(*dialog.NoPassword);
    EXPECT_EQ(dialog.PasswordEdit->Text(), "");
    Click(*dialog.NoPassword);
    TypeKey(VK_ESCAPE);
  });
  Choose("Users", "Add User");
  EXPECT_EQ(MainForm->CurrentUser, "Anna") << "opened without one, too";
  ExpectNewPassword("Secret");
  Choose("Users", "Anna");
  ExpectPassword("SECRET");
  Choose("Users", "Anna");
  // The present password is asked before a new one can be set, and Escape there changes nothing.
  AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
  Choose("Utility", "Password");
  EXPECT_TRUE(DataModule1->HasPassword()) << "nobody changes it who does not know it";
  ExpectPassword("SECRET");
  AnswerModal([](TCustomForm& form) {
    Click(*dynamic_cast<TEnterNewPasswordForm&>(form).NoPassword);
    TypeKey(VK_RETURN);
  });
  Choose("Utility", "Password");
  // No script stands ready any more: without a password the book opens at once.
  Choose("Users", "Anna");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
}

// --- Deleting --------------------------------------------------------------------------------------------------------

TEST_F(Users, AreDeletedWithTheirSettings) {
  Add("Anna");
  Add("Bob");
  // One setting is in a section that ends in the user's name, the other under the name as its key;
  // both kinds must go, and Anna's stay.
  SettingsFile->WriteInteger("TShowResultsForm-Bob", "Left", 30);
  SettingsFile->WriteString("TMainForm", "Bob", "horse.png");
  SettingsFile->WriteString("TMainForm", "Anna", "pony.png");
  const std::string question = Format(LoadStr(txDeleteUser), "Bob");
  ExpectMessage(question, mbNo);
  Choose("Users", "Delete User");
  EXPECT_EQ(Names(), "Anna Bob ");
  ExpectMessage(question, mbYes);
  Choose("Users", "Delete User");
  EXPECT_EQ(Names(), "Anna ");
  EXPECT_EQ(MainForm->Caption(), "Paddora");
  EXPECT_EQ(MainForm->CurrentUser, "");
  EXPECT_FALSE(CanChange());
  EXPECT_FALSE(MainForm->PasswordMenu->Enabled());
  EXPECT_FALSE(MainForm->CurrentUserItem->Visible());
  EXPECT_FALSE(SettingsFile->SectionExists("TShowResultsForm-Bob"));
  EXPECT_EQ(SettingsFile->ReadSection("TMainForm"), std::vector<std::string>{"Anna"});
}

TEST_F(Users, LeaveNobodyElsesBookOpen) {
  Add("Anna");
  Add("Bob");
  // Anna is still in the table when Bob goes, and the show window must close instead of going over
  // to her.
  Click(*MainForm->ShowBtn);
  ASSERT_TRUE(ShowResultsForm);
  ExpectMessage(Format(LoadStr(txDeleteUser), "Bob"), mbYes);
  Choose("Users", "Delete User");
  EXPECT_FALSE(ShowResultsForm);
  EXPECT_EQ(MainForm->CurrentUser, "");
}

TEST_F(Users, StayWhenTheyCannotBeDeleted) {
  Add("Anna");
  struct TRefusing {
    void Refuse(TDataSet*) { DatabaseError("The disk is full"); }
  } refusing;
  DataModule1->UserTable->BeforeDelete = {&refusing, &TRefusing::Refuse};
  ExpectMessage(Format(LoadStr(txDeleteUser), "Anna"), mbYes);
  ExpectMessage("Delete Failed\nThe disk is full");
  Choose("Users", "Delete User");
  DataModule1->UserTable->BeforeDelete = {};
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  EXPECT_TRUE(CanChange());
  EXPECT_EQ(Names(), "Anna ");
}

}  // namespace
