#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/core/description.h"
#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/data/data_source.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/hint.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/panels.h"

namespace {

using testing::ElementsAre;

// --- Hints -------------------------------------------------------------------------------------------------

struct Hints : testing::Test {
  TTestClock clock;
  TOwned<TForm> form{New<TForm>(nullptr)};
  TPanel *panel = new TPanel(form.get()), *plain = new TPanel(form.get());

  void SetUp() override {
    form->SetBounds(100, 100, 400, 300);
    panel->SetParent(form.get());
    panel->SetBounds(10, 10, 100, 40);
    panel->SetHint("Next photo\r\nof this show|Goes to the next photo");
    panel->SetShowHint(true);
    plain->SetParent(form.get());
    plain->SetBounds(10, 60, 100, 40);
    plain->SetHint("not shown");
    form->Show();
    MoveMouse({5, 5});
  }
};

TEST_F(Hints, ComeAfterThePauseAndGoWithTheMouse) {
  MoveMouse(*panel);
  clock.Advance(Application().HintPause - 1);
  EXPECT_EQ(ShownHint(), "");
  clock.Advance(1);
  EXPECT_EQ(ShownHint(), "Next photo\r\nof this show");
  EXPECT_EQ(Application().Hint(), "Goes to the next photo");
  MoveMouse(*panel, 20, 20);
  EXPECT_NE(ShownHint(), "") << "it stays while the mouse is in the control";
  MoveMouse(*plain);
  EXPECT_EQ(ShownHint(), "");
  clock.Advance(10'000);
  EXPECT_EQ(ShownHint(), "");

  MoveMouse(*panel);
  clock.Advance(Application().HintPause + Application().HintHidePause);
  EXPECT_EQ(ShownHint(), "") << "it has been there long enough";

  Application().HintPause = 0;
  MoveMouse(*plain);
  MoveMouse(*panel);
  EXPECT_NE(ShownHint(), "");
  PressMouse();
  EXPECT_EQ(ShownHint(), "");
  ReleaseMouse();
  Application().HintPause = 500;
}

TEST_F(Hints, NoneWhileAListIsOpenOrTheyAreOff) {
  TOwned<TPanel> list(new TPanel(nullptr));
  list->SetBounds(0, 0, 50, 50);
  list->ShowFloating({300, 300});
  MoveMouse(*panel);
  clock.Advance(1000);
  EXPECT_EQ(ShownHint(), "");
  list->HideFloating();
  MoveMouse(*plain);
  Application().ShowHint = false;
  MoveMouse(*panel);
  clock.Advance(1000);
  EXPECT_EQ(ShownHint(), "");
  Application().ShowHint = true;
}

// --- Actions -----------------------------------------------------------------------------------------------

TEST(Actions, GiveTheirControlsWhatTheseHaveNotSetThemselves) {
  TOwned<TForm> form(New<TForm>(nullptr));
  ReadDescription(*form, R"(
TForm Form 0 0 300 200 "Actions"
  TActionList Commands
    TAction Bold Caption="&Bold" ShortCut=Ctrl+B Enabled=no Hint="Thick letters"
  TPanel First 0 0 50 50 Action=Bold
  TPanel Second 60 0 50 50 "Own" Action=Bold
  TPopupMenu Menu
    TMenuItem Item Action=Bold
)");
  auto* bold = dynamic_cast<TAction*>(form->FindComponent("Bold"));
  auto* first = dynamic_cast<TPanel*>(form->FindComponent("First"));
  auto* second = dynamic_cast<TPanel*>(form->FindComponent("Second"));
  auto* item = dynamic_cast<TMenuItem*>(form->FindComponent("Item"));
  ASSERT_TRUE(bold && first && second && item);
  EXPECT_EQ(first->Caption(), "&Bold");
  EXPECT_FALSE(first->Enabled());
  EXPECT_EQ(second->Caption(), "Own");
  EXPECT_EQ(ShortCutToText(item->ShortCut()), "Ctrl+B");

  int executed = 0;
  bool selection = false;
  bold->OnExecute = [&](TObject*) { ++executed; };
  bold->OnUpdate = [&](TObject*) { bold->SetEnabled(selection); };
  form->Show();
  TypeKey('B', {ssCtrl});
  EXPECT_EQ(executed, 0);
  selection = true;
  Settle();
  EXPECT_TRUE(first->Enabled() && item->Enabled()) << "brought up to date when all events were dealt with";
  TypeKey('B', {ssCtrl});
  Click(*first);
  EXPECT_EQ(executed, 2);
  bold->SetCaption("&Thick");
  EXPECT_EQ(first->Caption(), "&Thick");
  EXPECT_EQ(second->Caption(), "Own");
  first->Free();
  bold->SetCaption("later");
}

TEST(Actions, AreUpToDateForWhatIsTypedOrClickedAhead) {
  TOwned<TForm> form(New<TForm>(nullptr));
  ReadDescription(*form, R"(
TForm Form 0 0 300 200 ""
  TActionList Commands
    TAction Save Caption="&Save" Enabled=no
  TButton Button 0 0 90 30 Action=Save
)");
  auto* save = dynamic_cast<TAction*>(form->FindComponent("Save"));
  int saved = 0;
  save->OnExecute = [&](TObject*) { ++saved; };
  save->OnUpdate = [&](TObject*) { save->SetEnabled(true); };
  form->Show();
  TypeKey('S', {ssAlt});  // before the program has had time for anything
  EXPECT_EQ(saved, 1);
  save->SetEnabled(false);
  Click(dynamic_cast<TControl&>(*form->FindComponent("Button")));
  EXPECT_EQ(saved, 2);
  save->OnUpdate = {};
  save->SetEnabled(false);
  Click(dynamic_cast<TControl&>(*form->FindComponent("Button")));
  EXPECT_EQ(saved, 2);
}

// --- Posts, errors -----------------------------------------------------------------------------------------

TEST(Application, F1OpensTheNearestHelp) {
  TOwned<TForm> form(New<TForm>(nullptr));
  auto* edit = new TEdit(form.get());
  edit->SetParent(form.get());
  form->Show();
  edit->SetFocus();
  std::vector<int> pages;
  Application().OnHelp = [&](TObject*, int page, bool&) { pages.push_back(page); };
  TypeKey(VK_F1);
  form->SetHelpContext(3);
  TypeKey(VK_F1);
  edit->SetHelpContext(4);
  TypeKey(VK_F1);
  Application().OnHelp = {};
  EXPECT_THAT(pages, testing::ElementsAre(3, 4));
}

TEST(Application, PostedCallsRunInOrderAlsoBelowADialog) {
  TOwned<TForm> form(New<TForm>(nullptr)), dialog(New<TForm>(nullptr));
  std::string log;
  AnswerModal([&](TCustomForm& open) {
    log += "(";
    Post(&open, [&] { open.SetModalResult(mrOk); });
  });
  Post(form.get(), [&] { dialog->ShowModal(), log += ")"; });
  Post(form.get(), [&] { log += "2"; });
  {
    TOwned<TForm> gone(New<TForm>(nullptr));
    Post(gone.get(), [&] { log += "never"; });
  }
  Post(form.get(), [&] { throw EInvalidOperation("in a post"); });
  Settle();
  EXPECT_EQ(log, "2()") << "the dialog must not hold up the others";
  EXPECT_THAT(TakeErrors(), ElementsAre("in a post"));
}

TEST(Application, ReleaseEndsTheFormLater) {
  TRef<TForm> form = New<TForm>(nullptr);
  form->Show();
  form->Release();
  EXPECT_TRUE(form);
  Settle();
  EXPECT_FALSE(form);
}

TEST(Application, ErrorsWithoutAHandlerShowInABox) {
  const auto handler = std::exchange(Application().OnException, {});
  std::string text;
  AnswerModal([&](TCustomForm& box) {
    text = GetProperty(*box.FindComponent("Message"), "Caption").AsText;
    TypeKey(VK_ESCAPE);
  });
  Application().HandleException(EInvalidOperation("No picture to Save!"));
  Application().HandleException(EAbort("silent"));
  Application().OnException = handler;
  EXPECT_EQ(text, "No picture to Save!");
}

// --- Clipboard and desktop ---------------------------------------------------------------------------------

TEST(Clipboard, TextAndOtherFormatsTogether) {
  SetClipboardText("Fran\xE7ois");
  AddClipboardData("Rich Text Format", "{\\rtf1 a}");
  AddClipboardData("HTML Format", "Version:0.9\r\nStartHTML:1\r\n<b>a</b>");
  AddClipboardData("My own", std::string_view("\0\1", 2));
  EXPECT_EQ(ClipboardText(), "Fran\xE7ois");
  EXPECT_EQ(ClipboardData("Rich Text Format"), "{\\rtf1 a}");
  EXPECT_EQ(ClipboardData("HTML Format").substr(0, 8), "Version:");
  EXPECT_EQ(ClipboardData("My own"), std::string("\0\1", 2));
  EXPECT_TRUE(ClipboardHas("HTML Format") && ClipboardHas("My own") && ClipboardHas("Text"));
  EXPECT_FALSE(ClipboardHas("SYLK"));

  TBitmap bitmap(3, 2);
  bitmap.SetPixel(1, 1, clRed);
  SetClipboardBitmap(bitmap);
  EXPECT_EQ(Differences(ClipboardBitmap(), bitmap), 0);
  EXPECT_FALSE(ClipboardHas("Text"));
  EXPECT_EQ(ClipboardText(), "");
}

TEST(Shell, OpensOnlyWhatIsALink) {
  TTestShell shell;
  const struct {
    const char* Link;
    const char* Opened;  // null: refused
  } cases[] = {{"http://horses.example/a?b=c", "http://horses.example/a?b=c"},
               {" www.horses.example ", "https://www.horses.example"},
               {"www.horses.example:8080", "https://www.horses.example:8080"},
               {"rider@horses.example", "mailto:rider@horses.example"},
               {"MAILTO:rider@horses.example", "MAILTO:rider@horses.example"},
               {"file:///etc/passwd", nullptr},
               {"javascript:alert(1)", nullptr},
               {"ms-help:a.b", nullptr},
               {"/usr/bin/true", nullptr},
               {"\\\\server\\share.x", nullptr},
               {"", nullptr}};
  for (auto [link, opened] : cases) {
    shell.Opened.clear();
    EXPECT_EQ(OpenLink(link), opened != nullptr) << link;
    EXPECT_EQ(shell.Opened, opened ? std::vector<std::string>{opened} : std::vector<std::string>{}) << link;
  }
  EXPECT_FALSE(OpenDocument("/nowhere/paddora.html"));
  EXPECT_TRUE(OpenDocument(TempFolder()));
  PlaySound("RIFF");
  EXPECT_THAT(shell.Played, ElementsAre("RIFF"));
}

}  // namespace
