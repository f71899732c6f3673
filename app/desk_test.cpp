// Menus, books and the keys at the rider's own desk: who writes on finds the caret where it was, and every button can
// be reached on a small screen.
#include "app/album/album.h"
#include "app/common/writing_testing.h"
#include "app/journal/journal.h"
#include "app/lists/users.h"
#include "app/shows/show_editor.h"
#include "app/shows/shows_testing.h"
#include "controls/chrome/menu_bar.h"
#include "controls/chrome/popup_menu.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"

namespace {

struct Desk : TWritingTest {
  struct TKeyPress {
    int Key;
    TShiftState Shift = {};
  };
  static TWinControl& FrontBook() {
    for (auto child = MainForm->Controls().rbegin(); child != MainForm->Controls().rend(); ++child)
      if (auto* book = dynamic_cast<TForm*>(*child); book && book->Visible()) return *book;
    throw EComponentError("No book is open");
  }
  static bool MenuOpen() {
    return MainForm->UserDropDown->Shown() || MainForm->UtilityDropDown->Shown() || MainForm->HelpDropDown->Shown();
  }
  static int Riders() { return DataModule1->UserTable->RecordCount(); }

  // Every way through the menus that ends without a command, or in a window that is closed again.
  template <class Check>
  void AfterEachMenu(Check&& check) {
    const TShiftState alt{ssAlt};
    const std::vector<TKeyPress> ways[] = {{{'U', alt}, {VK_ESCAPE}},
                                           {{'T', alt}, {VK_ESCAPE}},
                                           {{'H', alt}, {VK_DOWN}, {VK_ESCAPE}},
                                           {{'T', alt}, {'H'}},
                                           {{'H', alt}, {'A'}}};
    for (std::size_t way = 0; way < std::size(ways); ++way) {
      const bool dialog = ways[way].back().Key != VK_ESCAPE;
      if (dialog) AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
      for (const TKeyPress& press : ways[way]) TypeKey(press.Key, press.Shift);
      Settle();
      EXPECT_FALSE(MenuOpen()) << way;
      check(way);
    }
    for (TmeFocusImage* button : {MainForm->UserBtn, MainForm->UtilityBtn, MainForm->HelpBtn}) {
      Click(*button);
      EXPECT_TRUE(MenuOpen());
      Click(*MainForm, 3, MainForm->ClientHeight() - 3);
      Settle();
      EXPECT_FALSE(MenuOpen());
      check(std::size(ways));
    }
    MoveMouse({700, 700});
  }
};

// The first word after a blank was a command once: "Daisy et" deleted the rider, "Pia qui" gave her a password.
TEST_F(Desk, WhoWritesOnAfterAMenuWritesInTheBook) {
  Click(*MainForm->JournalBtn);
  AnswerModal([](TCustomForm&) { TypeKey(VK_RETURN); });
  TypeKey('N', {ssAlt});
  TypeText("Zoe");
  std::string written = "Zoe";
  AfterEachMenu([&](std::size_t way) {
    TypeText(" Daisy et pony\r");
    written += " Daisy et pony\r\n";
    EXPECT_EQ(JournalForm->RichEdit->Text(), written) << way;
  });
  TypeKey('S', {ssAlt});
  Settle();
  EXPECT_EQ(DataModule1->JournalTable->State(), dsBrowse);

  Click(*MainForm->PhotoBtn);
  TypeKey('N', {ssAlt});
  auto& words = Find<TwwDBRichEdit>(*PhotoAlbumForm.Get(), "wwDBRichEdit1");
  words.SetFocus();
  written.clear();
  AfterEachMenu([&](std::size_t way) {
    TypeText(" pia qui");
    written += " pia qui";
    EXPECT_EQ(words.Text(), written) << way;
  });
  ExpectMessage(txSaveChanges, mbNo);
  Click(*MainForm->ShowBtn);
  ASSERT_TRUE(ShowResultsForm);
  AfterEachMenu([&](std::size_t way) {
    TypeText("daisy et pia");
    EXPECT_TRUE(ShowResultsForm && !MenuOpen()) << way;
  });
  EXPECT_EQ(Riders(), 2);
  EXPECT_FALSE(DataModule1->HasPassword());
}

// A letter of the tool bar is none of a book's, so it leads there from every book.
TEST_F(Desk, LettersLeadFromBookToBook) {
  const std::pair<char, const char*> ways[] = {{'J', "TJournalForm"},     {'B', "TPhotoAlbumForm"},
                                               {'R', "TShowResultsForm"}, {'B', "TPhotoAlbumForm"},
                                               {'J', "TJournalForm"},     {'R', "TShowResultsForm"}};
  for (const auto& [letter, book] : ways) {
    TypeKey(letter, {ssAlt});
    Settle();
    EXPECT_EQ(FrontBook().ClassName(), std::string_view(book));
  }
}

TEST_F(Desk, EveryButtonOfABookFitsASmallScreen) {
  MainForm->SetWindowState(wsNormal);
  MainForm->SetConstraints({});
  for (TmeFocusImage* button : {MainForm->JournalBtn, MainForm->PhotoBtn, MainForm->ShowBtn}) {
    MainForm->SetBounds(0, 0, 1280, 800);
    Click(*button);
    TWinControl& book = FrontBook();
    const TRect whole = book.BoundsRect();
    const TBitmap looks = PictureOf(book);
    for (const int height : {560, 430, 394, 360}) {
      MainForm->SetBounds(0, 0, 853, height);
      Settle();
      const TRect room{0, MainForm->CoolWindowMain1->Height(), 853, height};
      EXPECT_EQ(book.BoundsRect() * room, book.BoundsRect()) << book.ClassName() << " at " << height;
      for (TControl* control : book.Controls())
        if (control->Role() == rlButton && control->Visible()) {
          EXPECT_EQ(control->BoundsRect() * book.ClientRect(), control->BoundsRect())
              << control->Name() << " " << height;
        }
    }
    book.SetTop(-100);
    EXPECT_EQ(book.Top(), MainForm->CoolWindowMain1->Height()) << "the tool bar stays free";
    MainForm->SetBounds(0, 0, 1280, 800);
    EXPECT_EQ(book.BoundsRect(), whole);
    EXPECT_EQ(Differences(looks, PictureOf(book)), 0) << book.ClassName();
  }
}

TEST_F(Desk, HelpThatFindsNoBrowserSaysWhereThePageLies) {
  WriteFile(folder + "paddora.html", "<html></html>");
  shell.CanOpen = false;
  ExpectMessage(Format(LoadStr(txNoBrowser), folder + "paddora.html"));
  Choose("Help", "Help File");
}

struct DeskAtAShow : TShowsTest {};

TEST_F(DeskAtAShow, AVisitStaysInItsWindowWhenAnotherCopyHasDeletedTheRider) {
  Write(Day(5, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  OpenShows();
  Answer<TEditShowForm>([](TEditShowForm& form) {
    const TOwned<TEditUserNameForm> other(New<TEditUserNameForm>(nullptr));
    other->UserTable->Open();
    other->UserTable->Delete();
    for (int i = 0; i < 2; ++i) {  // the windows behind close the first time
      Click(*form.OkBtn);
      EXPECT_THAT(TakeErrors(), testing::ElementsAre(LoadStr(txUserGone)));
    }
    Click(*form.CancelBtn);
  });
  Click(*ShowResultsForm->EditBtn);
}

}  // namespace
