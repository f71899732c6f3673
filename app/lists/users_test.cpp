#include "app/lists/users.h"

#include "app/app_testing.h"
#include "app/common/settings.h"
#include "app/journal/journal.h"
#include "app/shows/show_results.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "controls/edit/check_box.h"
#include "controls/edit/db_edit.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/ui/window.h"

namespace {

void Type(TWinControl& edit, const std::string& text) {
  Click(edit);
  TypeKey(VK_HOME);
  TypeKey(VK_END, {ssShift});
  TypeKey(VK_DELETE);
  TypeText(text);
}

// Answers the name dialog.
void ExpectName(const std::string& name) {
  AnswerModal([name](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEditUserNameForm&>(form);
    Type(*dialog.UserName, name);
    TypeKey(VK_RETURN);
  });
}

// A first one asks back.
void ExpectNewPassword(const std::string& password) {
  AnswerModal([password](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEnterNewPasswordForm&>(form);
    Type(*dialog.PasswordEdit, password);
    EXPECT_TRUE(dialog.NoPassword->Checked()) << "who types one wants it";
    if (!DataModule1->HasPassword()) ExpectMessage(txSetPassword, mbYes);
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
  std::string Names() {
    std::string names;
    TmeEngineTable& users = *DataModule1->UserTable;
    const TControlsDisabled quiet(users);
    const TBookmark place = users.Bookmark();
    for (users.First(); !users.Eof(); users.Next()) names += DataModule1->UserTableUser->AsString() + " ";
    if (!place.empty()) users.GotoBookmark(place);
    return names;
  }
  // Another copy of the program gives her another name, or none.
  static void RenameInAnotherCopy(const char* name, const char* new_name) {
    const TOwned<TEditUserNameForm> other(New<TEditUserNameForm>(nullptr));
    other->UserTable->Open();
    ASSERT_TRUE(other->UserTable->FindKey({name}));
    if (!new_name) return other->UserTable->Delete();
    other->UserTable->Edit();
    other->UserTable->FieldByName("User").SetAsString(new_name);
    other->UserTable->Post();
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
        {"", txNameRequired}, {" \xA0 ", txNameRequired}, {"aNNA", txNameExists}};
    for (const auto& [name, why] : refused) {
      Type(*dialog.UserName, name);
      ExpectMessage(why);
      TypeKey(VK_RETURN);
      EXPECT_TRUE(dialog.UserName->Focused());
    }
    ExpectMessage(txNameExists);
    Click(*dialog.OkBtn);
    TypeText(" 2");
    EXPECT_EQ(dialog.UserName->Text(), "aNNA 2");
    TypeText("\x1B\x1B");
  });
  Choose("Users", "Add User");
  EXPECT_EQ(Names(), "Anna ");
}

TEST_F(Users, AreRenamedWithTheirSettings) {
  Add("Bob");
  Add("Anna");
  SettingsFile->WriteInteger("TShowResultsForm-Anna", "Left", 30);
  SettingsFile->WriteInteger("TGetPrintDateForm-Anna", "Choice", 2);  // as a later version may have it
  SettingsFile->WriteString("TMainForm", "Anna", "horse.png");
  AnswerModal([](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEditUserNameForm&>(form);
    TypeText("bel");
    EXPECT_EQ(dialog.UserName->Text(), "Annabel") << "who meant Add User replaces no name";
    Type(*dialog.UserName, "Anna");
    ExpectMessage(txNothingChanged);
    Click(*dialog.OkBtn);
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
  EXPECT_EQ(SettingsFile->ReadInteger("TShowResultsForm-Zoe", "Left", 0), 30);
  EXPECT_EQ(SettingsFile->ReadInteger("TGetPrintDateForm-Zoe", "Choice", 0), 2);
  EXPECT_EQ(SettingsFile->ReadString("TMainForm", "Zoe", ""), "horse.png");
  EXPECT_FALSE(SettingsFile->SectionExists("TShowResultsForm-Anna"));
  EXPECT_FALSE(SettingsFile->ValueExists("TMainForm", "Anna"));
  SettingsFile->DeleteKey("TMainForm", "Zoe");
  Choose("Users", "Bob");
  Choose("Users", "Zoe");
  EXPECT_EQ(MainForm->CurrentUser, "Zoe");
}

TEST_F(Users, MayHaveAnAmpersandInTheirName) {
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
  TCoolItem95& item = *MainForm->CurrentUserItem;
  ExpectName("Zoe ");
  Choose("Users", "Change User");
  EXPECT_EQ(MainForm->Caption(), "Zoe's Paddora");
  item.Click();
  ExpectMessage("Delete Zoe's Journal, Photos and Shows?", mbYes);
  Choose("Users", "Delete User");
  EXPECT_FALSE(item.Visible());
}

TEST_F(Users, TypeTheirNameOnceOnAFullDisk) {
  Add("Anna");
  struct TRefusing {
    void Refuse(TDataSet*) { DatabaseError("The disk is full"); }
  } refusing;
  for (const char* command : {"Add User", "Change User"}) {
    DataModule1->UserTable->BeforePost = {&refusing, &TRefusing::Refuse};
    const std::string before = MainForm->CurrentUser;
    AnswerModal([&](TCustomForm& form) {
      TypeText("Bob");
      ExpectMessage("The disk is full");
      TypeKey(VK_RETURN);
      EXPECT_EQ(form.ModalResult(), mrNone);
      EXPECT_EQ(DataModule1->UserTable->State(), dsBrowse);
      EXPECT_EQ(DataModule1->UserTableUser->AsString(), before);
      EXPECT_EQ(MainForm->CurrentUser, before);
      DataModule1->UserTable->BeforePost = {};
      TypeText("by\r");
    });
    Choose("Users", command);
  }
  EXPECT_EQ(MainForm->CurrentUser, "BobbyBobby");
  EXPECT_EQ(Names(), "Anna BobbyBobby ");
}

// --- Passwords -------------------------------------------------------------------------------------------------------

// She means Classes, which stands right below it, and has her eyes on the keys.
TEST_F(Users, GetNoPasswordByWritingOn) {
  Add("Bob");
  const std::function<void()> ways[] = {[this] { Choose("Utility", "Password"); },
                                        [] { Click(Find(*MainForm, "UtilityBtn")), TypeText("p"); }};
  for (const auto& open : ways) {
    AnswerModal([](TCustomForm& form) {
      AnswerModal([](TCustomForm& question) {
        EXPECT_EQ(Find(question, "MsgLabel").Caption(), LoadStr(txSetPassword));
        TypeText("Jumper");
        TypeKey(VK_ESCAPE);
      });
      TypeText("Hunter\r");
      AnswerModal([](TCustomForm&) { TypeKey(VK_RETURN); });
      TypeText("Pleasure\r");
      EXPECT_EQ(form.ModalResult(), mrNone);
      TypeKey(VK_RETURN);
      EXPECT_EQ(form.ModalResult(), mrOk) << "and not the same question again";
    });
    open();
    EXPECT_FALSE(DataModule1->HasPassword());
  }
}

TEST_F(Users, KeepTheirBookWithAPassword) {
  Add("Bob");
  AnswerModal([](TCustomForm& form) {
    TypeText("Whoa Nelly and more\r");
    EXPECT_EQ(form.ModalResult(), mrNone);
    EXPECT_EQ(ShownHint(), "No more than 10 characters fit here.");
    const TControl& box = *dynamic_cast<TEnterNewPasswordForm&>(form).NoPassword;
    const TRect reason = TWindow::Stack().back()->Root().BoundsRect();
    EXPECT_FALSE(reason.Contains(box.ClientToScreen({10, 10}))) << "it covers what she may look for next";
    ExpectMessage(txSetPassword, mbYes);
    TypeKey(VK_RETURN);
  });
  Choose("Utility", "Password");
  Add("Anna");
  Click(*MainForm->ShowBtn);
  const auto shown = [] { return ShowResultsForm ? ShowResultsForm->ShowResultsLabel->Caption() : "nothing"; };

  AnswerModal([](TCustomForm& form) {
    auto& dialog = dynamic_cast<TCheckPasswordForm&>(form);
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

// A child looks at the keys: she does not see that the third try was the last one.
TEST_F(Users, WriteNoPasswordOnThePageOfAnother) {
  Add("Bob");
  ExpectNewPassword("Whoa");
  Choose("Utility", "Password");
  Add("Anna");
  Click(*MainForm->JournalBtn);
  AnswerModal([](TCustomForm&) { TypeKey(VK_RETURN); });
  Click(*JournalForm->NewBtn);
  TypeText("Star");
  PressKey('S', {ssCtrl}), ReleaseKey('S');

  for (const bool by_enter : {true, false}) {  // or by Alt+J, which leads on to the journal
    AnswerModal([by_enter](TCustomForm&) {
      for (int i = 0; i < 3; ++i) {
        ExpectMessage(txWrongPassword);
        TypeText("nelly");
        by_enter ? TypeKey(VK_RETURN) : TypeKey('J', {ssAlt});
      }
    });
    Choose("Users", "Bob");
    Settle();
    TypeText("whoa\r");
    EXPECT_EQ(JournalForm->RichEdit->Text(), "Star");
  }

  Click(*JournalForm->RichEdit);
  Click(*MainForm->UserBtn);
  RenameInAnotherCopy("Bob", nullptr);
  ExpectMessage(txUserGone);
  Choose("Users", "Bob");
  TypeText("whoa\r");
  EXPECT_EQ(JournalForm->RichEdit->Text(), "Star");
}

// What another copy of the program does meanwhile.
TEST_F(Users, MayBeGoneFromAnotherCopy) {
  for (const char* name : {"Bob", "Carl", "Anna"}) Add(name);
  Click(*MainForm->UserBtn);
  RenameInAnotherCopy("Carl", nullptr);
  ExpectMessage(txUserGone);
  Choose("Users", "Carl");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");

  Choose("Users", "Bob");
  ExpectNewPassword("Secret");
  Choose("Utility", "Password");
  Choose("Users", "Anna");
  Click(*MainForm->ShowBtn);
  AnswerModal([&](TCustomForm&) {
    RenameInAnotherCopy("Anna", nullptr);
    TypeKey(VK_ESCAPE);
  });
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "") << "not Bob, whose password is missing";
  EXPECT_FALSE(ShowResultsForm);
  EXPECT_FALSE(CanChange());
}

TEST_F(Users, AreListedAsAnotherCopyHasLeftThem) {
  const auto listed = [] {
    std::string names;
    for (TCoolItem* item : MainForm->UserDropDown->Items())
      if (item->RadioItem() && item->Visible()) names += item->Caption() + (item->Checked() ? "* " : " ");
    return names;
  };
  for (const char* name : {"Anna", "Carl", "Bob"}) Add(name);
  Click(*MainForm->ShowBtn);
  RenameInAnotherCopy("Bob", "Robert");
  RenameInAnotherCopy("Carl", nullptr);
  const TOwned<TEditUserNameForm> other(New<TEditUserNameForm>(nullptr));
  other->UserTable->Open();
  other->UserTable->Insert();
  other->UserTable->FieldByName("User").SetAsString("Zoe");
  other->UserTable->Post();
  Click(*MainForm->UserBtn);
  EXPECT_EQ(listed(), "Anna Robert* Zoe ");
  EXPECT_EQ(MainForm->Caption(), "Robert's Paddora");
  Choose("Users", "Zoe");
  EXPECT_EQ(ShowResultsForm->ShowResultsLabel->Caption(), "Zoe's ");
}

TEST_F(Users, WhoAreGoneLeaveNobodyInTheirPlace) {
  Add("Zoe");
  for (const std::string command : {"Delete User", "Change User", "Password"}) {
    SCOPED_TRACE(command);
    Add("Anna");
    Click(*MainForm->ShowBtn);
    RenameInAnotherCopy("Anna", nullptr);
    if (command == "Delete User") ExpectMessage(Format(LoadStr(txDeleteUser), "Anna"), mbYes);
    if (command == "Change User") ExpectName("Annie");
    ExpectMessage(txUserGone);
    Choose(command == "Password" ? "Utility" : "Users", command);
    EXPECT_EQ(MainForm->CurrentUser, "");
    EXPECT_FALSE(ShowResultsForm);
    EXPECT_FALSE(CanChange());
    EXPECT_EQ(DataModule1->UserTable->RecordCount(), 1);
  }
}

TEST_F(Users, WhoAreGoneHandTheirWindowsToNobody) {
  for (const char* name : {"Zoe", "Anna"}) Add(name);
  Click(*MainForm->ShowBtn);
  RenameInAnotherCopy("Anna", nullptr);
  DataModule1->UserTable->Refresh();
  EXPECT_EQ(MainForm->CurrentUser, "");
  EXPECT_FALSE(ShowResultsForm);
}

TEST_F(Users, AreTheSameUnderANameFromAnotherCopy) {
  for (const char* name : {"Bob", "Anna"}) Add(name);
  RenameInAnotherCopy("Anna", "Zoe");
  ExpectMessage(Format(LoadStr(txDeleteUser), "Zoe"), mbYes);
  Choose("Users", "Delete User");
  EXPECT_EQ(Names(), "Bob ");
}

TEST_F(Users, NeedEverySignOfTheirPassword) {
  Add("Anna");
  ExpectNewPassword("pony$7");
  Choose("Utility", "Password");
  EXPECT_TRUE(DataModule1->PasswordIs("pony$7"));
  EXPECT_FALSE(DataModule1->PasswordIs("$7"));
}

TEST_F(Users, ArePromptedForAPasswordOnlyIfTheyWantOne) {
  MainForm->UsePasswords = true;
  ExpectName("Anna");
  AnswerModal([](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEnterNewPasswordForm&>(form);
    EXPECT_TRUE(dialog.NoPassword->Checked());
    ExpectMessage(txPasswordMissing);
    Click(*dialog.OkBtn);
    EXPECT_TRUE(dialog.PasswordEdit->Focused());
    TypeText("abc");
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
  AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
  Choose("Utility", "Password");
  EXPECT_TRUE(DataModule1->HasPassword()) << "nobody changes it who does not know it";
  ExpectPassword("SECRET");
  AnswerModal([](TCustomForm& form) {
    Click(*dynamic_cast<TEnterNewPasswordForm&>(form).NoPassword);
    TypeKey(VK_RETURN);
  });
  Choose("Utility", "Password");
  Choose("Users", "Anna");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
}

// She uses the mouse for buttons and the keyboard for words.
TEST_F(Users, TypeThePasswordRightBehindItsTick) {
  Add("Anna");
  AnswerModal([](TCustomForm& form) {
    auto& dialog = dynamic_cast<TEnterNewPasswordForm&>(form);
    Click(*dialog.NoPassword);
    TypeText("pony");
    EXPECT_EQ(dialog.PasswordEdit->Text(), "pony");
    ExpectMessage(txSetPassword, mbYes);
    TypeKey(VK_RETURN);
  });
  Choose("Utility", "Password");
  EXPECT_TRUE(DataModule1->PasswordIs("pony"));
}

// --- Deleting --------------------------------------------------------------------------------------------------------

TEST_F(Users, AreDeletedWithTheirSettings) {
  Add("Anna");
  Add("Bob");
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
