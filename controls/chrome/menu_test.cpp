/*
 * Drives popup menus through simulated mouse moves, clicks, keys and clock steps, and compares
 * what they do with the expected outcome. Most tests share a fixture with one form, a menu of
 * three items, a text field and a button. Handlers for clicks and for hiding write words to a
 * common log in the order they run, so a test can check order as well as outcome. Taking the log
 * empties it, so each check covers what happened since the one before. Further tests look at
 * drawing, layout, dragging, docking, reading from descriptions and handlers that throw.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "controls/chrome/focus_image.h"
#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "platform/core/description.h"
#include "platform/core/published.h"
#include "platform/ui/docking.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "platform/widgets/dialogs.h"
#include "platform/widgets/edit.h"

namespace {

using testing::ElementsAre;

// Members are initialised in the order they stand here: main must come before menu, edit and
// button, whose initialisers pass it on as owner. The handlers set below capture this and write to
// log.
struct Menu : testing::Test {
  // Declared first, so it exists before the controls are created and outlasts main. Tests move
  // time with Advance, which lets them probe a limit to the millisecond.
  TTestClock clock;
  TOwned<TForm> main{New<TForm>(nullptr)};
  TCoolWindowPopup* menu = new TCoolWindowPopup(main.get());
  TEdit* edit = new TEdit(main.get());
  TmeFocusImage* button = new TmeFocusImage(main.get());
  std::vector<std::string> log;

  void SetUp() override {
    main->SetBounds(100, 100, 800, 500);
    edit->SetParent(main.get());
    edit->SetBounds(500, 300, 200, 26);
    button->SetCaption("&Utility");
    button->OnClick = [this](TObject*) { log.push_back("button"); };
    menu->SetAutoSize(true);
    menu->OnHide = [this](TObject*) { log.push_back("hide"); };
    // These three are items 0, 1 and 2 in the tests. The & marks the letter that chooses an item:
    // H, P and W.
    for (const char* caption : {"&Horses", "&Password", "Setup &Wizard"}) Add(*menu, caption);
    main->Show();
    button->SetFocus();
    MoveMouse({850, 550});  // it rested elsewhere in the test before, which may have ended with a key
  }
  template <class T = TCoolItem95>
  T* Add(TCoolWindow& to, const std::string& caption) {
    auto* item = new T(main.get());
    item->SetCaption(caption);
    // The caption is read when the click comes, not when the item is added. The word " open" is
    // put behind it if the item's window is still shown at that moment: an ordinary choice logs
    // "Horses" because the menu has closed first, a click in a torn-off menu logs "Horses open".
    item->OnClick = [this, item](TObject*) {
      log.push_back(StripHotkey(item->Caption()) + (item->GetPopupWindow()->Shown() ? " open" : ""));
    };
    to.AddItem(item);
    return item;
  }
  // Returns an empty menu that hangs below the item; the caller fills it. It gets no OnHide
  // handler, so a "hide" in the log comes from the main menu alone.
  TCoolWindowPopup* AddBelow(TCoolItem* item) {
    auto* below = new TCoolWindowPopup(main.get());
    below->SetAutoSize(true);
    below->SetCoolItem(item);
    return below;
  }
  TCoolItem* Item(int index) const { return menu->Items()[static_cast<std::size_t>(index)]; }
  // Gives an empty string when nothing is selected, so tests can compare without asking for null
  // first.
  std::string Selected() const {
    return menu->GetSelectedItem() ? StripHotkey(menu->GetSelectedItem()->Caption()) : "";
  }
  // Hands out the entries and leaves an empty log behind. Some tests call it just to drop what has
  // gathered so far.
  std::vector<std::string> Log() { return std::exchange(log, {}); }
};

TEST_F(Menu, StandsWhereItIsPut) {
  menu->PopupAtControl(*button, 0, 20);
  EXPECT_EQ(menu->BoundsRect().TopLeft(), button->ClientToScreen({0, 20}));
  // Asked for 10 pixels from the right and 5 from the bottom, the menu does not fit. It is pushed
  // back until its edges meet those of the screen.
  menu->Popup(Screen().Width() - 10, Screen().Height() - 5);
  EXPECT_EQ(menu->BoundsRect().Right, Screen().Width());
  EXPECT_EQ(menu->BoundsRect().Bottom, Screen().Height());
  EXPECT_TRUE(button->Focused());
  EXPECT_FALSE(IsCursorInWindow(*menu));
  MoveMouse(menu->BoundsRect().TopLeft());
  EXPECT_TRUE(IsCursorInWindow(*menu)) << "its frame, too";
}

// The log must read "hide" before "Password": the menu is gone by the time the item's handler
// runs. Closing it a second time does not call OnHide again, and a click on a disabled item
// neither closes the menu nor logs anything.
TEST_F(Menu, ChoosingClosesFirst) {
  menu->Popup(300, 200);
  Click(*Item(1));
  EXPECT_THAT(Log(), ElementsAre("hide", "Password"));
  menu->ClosePopup();
  EXPECT_THAT(Log(), ElementsAre()) << "it is closed already";
  Item(1)->SetEnabled(false);
  menu->Popup(300, 200);
  Click(*Item(1));
  EXPECT_TRUE(menu->Shown());
  EXPECT_THAT(Log(), ElementsAre());
}

// Each case opens the menu afresh, acts, and compares the whole log. Where the input is said to
// arrive, "button" must follow "hide": the press or key closes the menu and still reaches its
// target.
TEST_F(Menu, WhatClosesIt) {
  const struct {
    const char* What;
    std::function<void()> Act;
    std::vector<std::string> Log;
  } cases[] = {{"a press elsewhere, which arrives", [&] { Click(*button); }, {"hide", "button"}},
               {"the wheel", [&] { MoveMouse(*edit), TurnWheel(1); }, {"hide"}},
               {"Escape", [&] { TypeKey(VK_ESCAPE); }, {"hide"}},
               {"a key with Alt, which arrives", [&] { TypeKey('U', {ssAlt}); }, {"hide", "button"}},
               {"another window",
                [&] {
                  // This form ends with the lambda, so the checks run when the other window is
                  // already gone. The menu must not have come back.
                  TOwned<TForm> other(New<TForm>(nullptr));
                  other->Show();
                  MoveMouse({5, 5});
                },
                {"hide"}}};
  for (const auto& one : cases) {
    menu->Popup(500, 200);
    one.Act();
    EXPECT_FALSE(menu->Shown()) << one.What;
    EXPECT_EQ(Log(), one.Log) << one.What;
  }
  menu->Popup(500, 200);
  MoveMouse(*Item(0));
  TurnWheel(1);
  Click(*menu, -2, -2);  // its frame
  EXPECT_TRUE(menu->Shown()) << "nothing inside closes it";
}

TEST_F(Menu, ClosesWhenAnotherWindowComesInFront) {
  // main is shown after other so that it is in front when the menu opens. The second Show of other
  // then brings a window forward that existed all along, unlike the new one in the table above.
  const TOwned<TForm> other(New<TForm>(nullptr));
  other->Show();
  main->Show();
  menu->Popup(300, 200);
  other->Show();
  EXPECT_FALSE(menu->Shown());
}

// A press in another program tells us nothing: there a menu must not wait for it.
TEST_F(Menu, GoesWithTheMouseWhileAnotherProgramIsInFront) {
  for (const bool in_front : {true, false}) {
    ActiveInput(in_front);
    menu->Popup(500, 200);
    MoveMouse(*Item(0));
    // The edit field lies in the menu's own form, so leaving the menu for it closes nothing in
    // either pass. The later move to {5, 5} is outside the form, which begins at 100, 100, and
    // there the two passes differ.
    MoveMouse(*edit);
    EXPECT_TRUE(menu->Shown());
    MoveMouse(*Item(0));
    MoveMouse({5, 5});
    EXPECT_EQ(menu->Shown(), in_front);
    menu->ClosePopup();
  }
  // The setting is shared with the tests that follow, so it is put back.
  ActiveInput(true);
}

// The button opens it for the mouse, and again for a click: without going in between.
TEST_F(Menu, StaysForTheButtonThatOpensIt) {
  button->OnMouseEnter = [&](TObject*) { menu->PopupAtControl(*button, 0, 32); };
  // Entering the button opens the menu, then the click runs the button's own handler and closes
  // the menu, hence "button" before "hide".
  MoveMouse(*button);
  Click(*button);
  Settle();
  EXPECT_THAT(Log(), ElementsAre("button", "hide")) << "this click does not open it";
  MoveMouse(*edit);
  // The press lands on the button but the release on item 1, so that item is chosen and the button
  // logs no click.
  MoveMouse(*button), PressMouse();
  MoveMouse(*Item(0)), MoveMouse(*Item(1)), ReleaseMouse();
  Settle();
  EXPECT_THAT(Log(), ElementsAre("hide", "Password")) << "pressed, dragged and let go";
  // Now entering and clicking both open the menu. The first click asks for it while it is already
  // open, and the empty log shows that it was not hidden and shown again in between.
  button->OnClick = button->OnMouseEnter;
  MoveMouse(*edit);
  Click(*button);
  Settle();
  EXPECT_TRUE(menu->Shown());
  EXPECT_THAT(Log(), ElementsAre());
  Click(*button);
  Settle();
  EXPECT_THAT(Log(), ElementsAre("hide")) << "the next click closes it";
  // The menu is closed at this point. The two presses of a double click must not cancel each other
  // out, so it ends up open.
  DoubleClick(*button);
  Settle();
  EXPECT_TRUE(menu->Shown());
  Click(*edit);
  EXPECT_THAT(Log(), ElementsAre("hide"));
}

TEST_F(Menu, ArrowKeys) {
  menu->AddItem(new TCoolItemSeparator2000(main.get()));
  menu->MoveItem(3, 1);  // Horses, a line, Password, Setup Wizard
  Item(2)->SetVisible(false);
  menu->Popup(300, 200);
  std::vector<std::string> seen;
  // Down goes to Horses, then past the line and the invisible Password to Setup Wizard, then round
  // to Horses. Up goes round the other way to Setup Wizard and back to Horses.
  for (int key : {VK_DOWN, VK_DOWN, VK_DOWN, VK_UP, VK_UP}) {
    TypeKey(key);
    seen.push_back(Selected());
  }
  EXPECT_THAT(seen, ElementsAre("Horses", "Setup Wizard", "Horses", "Setup Wizard", "Horses"));
  TypeKey(VK_RETURN);
  EXPECT_THAT(Log(), ElementsAre("hide", "Horses"));
  menu->Popup(300, 200);
  // A newly opened menu has nothing selected, so Up starts from the last item.
  TypeKey(VK_UP);
  EXPECT_EQ(Selected(), "Setup Wizard");
}

TEST_F(Menu, MarkedLetters) {
  Add(*menu, "&Print");
  Item(0)->SetEnabled(false);
  menu->Popup(300, 200);
  TypeKey('H');
  TypeKey(VK_F1);  // has the number of a "p"
  EXPECT_THAT(Log(), ElementsAre()) << "Horses is disabled";
  // P is marked in both Password and Print. One key press hides the menu once and then runs both
  // items in their order.
  TypeText("p");
  EXPECT_THAT(Log(), ElementsAre("hide", "Password", "Print"));
}

// A menu that came up while the mouse passed must not take what is being written for commands.
TEST_F(Menu, WritingGoesOn) {
  button->OnMouseEnter = [this](TObject*) { menu->PopupAtControl(*button, 0, 20); };
  edit->SetFocus();
  MoveMouse(*button);
  ASSERT_TRUE(menu->Shown());
  // The letters h and p are marked in the menu, yet they go to the text field, which has the
  // focus. Left also moves the caret there: from behind "happy" to before the y, so "!" gives
  // "happ!y". Escape is the key that the menu does take.
  TypeText("happy");
  TypeKey(VK_LEFT);
  TypeText("!");
  EXPECT_EQ(edit->Text(), "happ!y");
  EXPECT_THAT(Log(), ElementsAre());
  TypeKey(VK_ESCAPE);
  EXPECT_FALSE(menu->Shown());
}

TEST_F(Menu, ByKeysFromTheText) {
  button->OnClick = [this](TObject*) { menu->PopupAtControl(*button, 0, 20); };
  edit->SetFocus();
  // Unlike in the test before, the menu is opened by a key while the field has the focus. Now the
  // arrow and the letter p belong to the menu.
  TypeKey('U', {ssAlt});
  TypeKey(VK_DOWN);
  EXPECT_EQ(Selected(), "Horses");
  TypeText("p");
  EXPECT_THAT(Log(), ElementsAre("hide", "Password"));
}

TEST_F(Menu, KeysAndMouseTakeTurns) {
  MoveMouse({320, 250});
  TypeKey(VK_SHIFT);
  menu->Popup(300, 200);
  // A move to the point where the mouse already is counts as no move and selects nothing.
  MoveMouse({320, 250});
  EXPECT_EQ(Selected(), "") << "the menu opened under a resting mouse";
  TypeKey(VK_DOWN);
  MoveMouse(*Item(1));
  EXPECT_EQ(Selected(), "Password");
  TypeKey(VK_DOWN);
  EXPECT_EQ(Selected(), "Setup Wizard");
  // The mouse stays inside item 1 and enters nothing new, but a real move within the item is
  // enough to take the selection back from the keys.
  MoveMouse(*Item(1), 3, 3);
  EXPECT_EQ(Selected(), "Password") << "it had not left";
}

TEST_F(Menu, HintsAndHelp) {
  std::vector<std::string> seen;
  // These handlers sit on the shared application object and refer to the local vector, so they are
  // cleared before the test ends.
  Application().OnHint = [&](TObject*) { seen.push_back(Application().Hint()); };
  Application().OnHelp = [&](TObject*, int page, bool&) { seen.push_back("page " + std::to_string(page)); };
  // The part behind the bar becomes the application's hint when the item is selected. Item 1 has
  // no hint, so moving on to it reports an empty text, and F1 then asks for its page 7.
  Item(0)->SetHint("Horses|Everything about them");
  Item(1)->SetHelpContext(7);
  menu->Popup(300, 200);
  TypeKey(VK_DOWN);
  TypeKey(VK_DOWN);
  TypeKey(VK_F1);
  Application().OnHint = {};
  Application().OnHelp = {};
  EXPECT_THAT(seen, ElementsAre("Everything about them", "", "page 7"));
}

TEST_F(Menu, ShortCuts) {
  Item(0)->SetShortCut(TextToShortCut("Ctrl+H"));
  // Both items claim Ctrl+H. The first enabled one gets it, so Horses answers until it is disabled
  // and Password after that.
  Item(1)->SetShortCut(TextToShortCut("Ctrl+H"));
  TypeKey('H', {ssCtrl});
  EXPECT_THAT(Log(), ElementsAre("Horses")) << "while the menu is closed";
  Item(0)->SetEnabled(false);
  TypeKey('H', {ssCtrl});
  EXPECT_THAT(Log(), ElementsAre("Password"));
  // Runs while the question is open and has to set a result, which ends it. The shortcut is tried
  // from the dialog and from a form that the dialog owns; neither may reach the menu.
  AnswerModal([](TCustomForm& question) {
    TypeKey('H', {ssCtrl});
    New<TForm>(&question)->Show();  // a tool of the dialog's own
    TypeKey('H', {ssCtrl});
    question.SetModalResult(mrYes);
  });
  MessageDlg("Delete Star?", mtConfirmation, {mrYes, mrNo});
  EXPECT_THAT(Log(), ElementsAre()) << "they would change what the question is about";
  // With another form named as its parent, the menu no longer hears shortcuts typed in main.
  menu->SetParentFormName("Other");
  TypeKey('H', {ssCtrl});
  EXPECT_THAT(Log(), ElementsAre());
}

TEST_F(Menu, DeleteIsNoShortCutWhereOneWrites) {
  auto* plain = new TMainMenu(main.get());
  main->SetMenu(plain);
  plain->Items().Add("Remove", [this](TObject*) { log.push_back("Remove"); })->SetShortCut(TextToShortCut("Del"));
  plain->Items().Add("Next", [this](TObject*) { log.push_back("Next"); })->SetShortCut(TextToShortCut("PgDn"));
  // In the first pass Del belongs to Remove in the main menu. The last line of the loop gives it
  // to Horses too, so the second pass shows that the popup menu's item comes before the main
  // menu's. In both passes Delete in the text field just turns "Star" into "tar".
  for (const char* command : {"Remove", "Horses"}) {
    edit->SetText("Star");
    edit->SetFocus();
    TypeKey(VK_HOME);
    TypeKey(VK_DELETE);
    EXPECT_EQ(edit->Text(), "tar");
    EXPECT_THAT(Log(), ElementsAre());
    TypeKey(VK_NEXT);
    EXPECT_THAT(Log(), ElementsAre("Next")) << "a text of one line has no pages";
    button->SetFocus();
    TypeKey(VK_DELETE);
    EXPECT_THAT(Log(), ElementsAre(command));
    Item(0)->SetShortCut(TextToShortCut("Del"));
  }
}

TEST_F(Menu, BelowAnItem) {
  TCoolWindowPopup* below = AddBelow(Item(1));
  Add(*below, "&First");
  menu->Popup(300, 200);
  MoveMouse(*Item(1));
  // A menu below an item opens after the mouse has rested there for 500 milliseconds: at 499 it is
  // still closed, one more opens it.
  clock.Advance(499);
  EXPECT_FALSE(below->Shown());
  clock.Advance(1);
  ASSERT_TRUE(below->Shown());
  // The menu's frame is 3 pixels wide. Starting 3 above the item puts the first entry level with
  // it.
  EXPECT_EQ(below->BoundsRect().TopLeft(), Item(1)->ClientToScreen({Item(1)->Width(), -3}));

  // Crossing item 2 selects it for a moment. The lower menu stays because the mouse reaches it
  // before the 400 milliseconds for closing are over, and the selection goes back to the item it
  // hangs below.
  MoveMouse(*Item(2));  // on the way there
  EXPECT_EQ(Selected(), "Setup Wizard");
  MoveMouse(*below);
  clock.Advance(1000);
  EXPECT_TRUE(below->Shown());
  EXPECT_EQ(Selected(), "Password") << "as before";
  MoveMouse(*Item(0));
  clock.Advance(399);
  EXPECT_TRUE(below->Shown());
  clock.Advance(1);
  EXPECT_FALSE(below->Shown());

  Click(*Item(1));
  EXPECT_TRUE(below->Shown() && menu->Shown()) << "at once with a click";
  // Drops the entries so far, among them the click on item 1 just made.
  Log();
  Click(*below->Items()[0]);
  EXPECT_FALSE(below->Shown() || menu->Shown());
  EXPECT_THAT(Log(), ElementsAre("hide", "First"));
}

TEST_F(Menu, BelowAnItemOfAClosedMenuNothingOpens) {
  TCoolWindowPopup* below = AddBelow(Item(0));
  Add(*below, "Hay");
  menu->Popup(300, 200);
  MoveMouse(*Item(0));
  // Closing must also end the wait of 500 milliseconds that the mouse began on the item; otherwise
  // the lower menu would open on its own.
  TypeKey(VK_ESCAPE);
  clock.Advance(500);
  EXPECT_FALSE(below->Shown());
}

TEST_F(Menu, AClickGoesOnToTheMenuOfAnotherItem) {
  TCoolWindowPopup *first = AddBelow(Item(0)), *second = AddBelow(Item(2));
  Add(*first, "&First");
  TCoolItem* only = Add(*second, "&Second");
  menu->Popup(300, 200);
  Click(*Item(0));
  Click(*Item(2));
  // The second menu opens with the click, while the first may take its 400 milliseconds to close.
  clock.Advance(400);
  EXPECT_TRUE(second->Shown() && !first->Shown());
  EXPECT_EQ(Selected(), "Setup Wizard");
  menu->ClosePopup();
  // With its one item invisible the lower menu has nothing to show, so the click opens nothing and
  // leaves the upper menu as it is.
  only->SetVisible(false);
  menu->Popup(300, 200);
  Click(*Item(2));
  EXPECT_TRUE(menu->Shown() && !second->Shown()) << "no empty frame";
}

TEST_F(Menu, BelowAnItemByKeys) {
  TCoolWindowPopup* below = AddBelow(Item(0));
  Add(*below, "&First");
  // Flush with the right edge of the screen, so the lower menu has to open at the left. The check
  // allows an overlap of 6 pixels, the width of two frames.
  menu->Popup(Screen().Width() - menu->Width(), 200);
  MoveMouse({5, 5});
  TypeKey(VK_DOWN);
  TypeKey(VK_RIGHT);
  ASSERT_TRUE(below->Shown());
  EXPECT_TRUE(below->Items()[0]->Selected()) << "the first entry";
  EXPECT_LE(below->BoundsRect().Right, menu->BoundsRect().Left + 6) << "no room at the right";
  TypeKey(VK_LEFT);
  EXPECT_FALSE(below->Shown());
  EXPECT_TRUE(menu->Shown());
  Log();
  TypeKey(VK_RIGHT);
  TypeKey(VK_RETURN);
  // Right opens the lower menu and also runs the click handler of Horses, while the menu is still
  // shown. Return then closes everything and runs First.
  EXPECT_THAT(Log(), ElementsAre("Horses open", "hide", "First")) << "an item hears that its menu opens";
}

TEST_F(Menu, ADisabledItemKeepsItsMenuClosed) {
  TCoolWindowPopup* below = AddBelow(Item(0));
  Item(0)->SetEnabled(false);
  menu->Popup(300, 200);
  TypeKey(VK_DOWN);
  TypeKey(VK_RIGHT);
  TypeKey(VK_RETURN);
  EXPECT_FALSE(below->Shown());
  // When the lower menu is freed, the item must forget it and keep no name or pointer to it.
  below->Free();
  EXPECT_EQ(Item(0)->CoolWindowPopupName(), nullptr);
}

TEST_F(Menu, RightToLeft) {
  main->SetBiDiMode(bdRightToLeft);
  TCoolWindowPopup* below = AddBelow(Item(0));
  Add(*below, "&First");
  menu->Popup(400, 200);
  const TBitmap picture = PictureOf(*menu);
  // Item bounds count from inside the frame but the picture includes it, so they are moved by 3 in
  // both directions.
  const TRect first = Item(0)->BoundsRect().Moved(3, 3);
  const TColor text = ColorToRGB(clMenuText);
  EXPECT_GT(CountPixels(picture, {first.Left, first.Top, first.Left + 20, first.Bottom}, text), 0) << "the arrow";
  EXPECT_EQ(CountPixels(picture, {first.Right - 20, first.Top, first.Right, first.Bottom}, text), 0) << "no picture";
  // The keys are mirrored with the text: Left opens the lower menu and Right closes it. At x = 0
  // there is no room at the left, so it opens at the right instead.
  TypeKey(VK_DOWN);
  TypeKey(VK_LEFT);
  ASSERT_TRUE(below->Shown());
  EXPECT_LE(below->BoundsRect().Right, menu->BoundsRect().Left + 6);
  TypeKey(VK_RIGHT);
  EXPECT_FALSE(below->Shown());
  menu->Popup(0, 200);
  TypeKey(VK_DOWN);
  TypeKey(VK_LEFT);
  EXPECT_GE(below->BoundsRect().Left, menu->BoundsRect().Right - 6) << "no room at the left";
}

TEST_F(Menu, ItemsAreDraggedToAnotherPlace) {
  auto* other = new TCoolWindowPopup(main.get());
  other->SetAutoSize(true);
  Add(*other, "Shows");
  for (TCoolItem* item : menu->Items()) item->SetDragMode(dmAutomatic);
  other->Items()[0]->SetDragMode(dmAutomatic);
  menu->Popup(300, 200);
  other->Popup(600, 200);
  auto drag = [](TCoolItem* from, TCoolItem* to) {
    MoveMouse(*from);
    PressMouse();
    MoveMouse(*to);
    MoveMouse(*to);
    ReleaseMouse();
  };
  // Shortens each caption to two letters and a space, so the order of a menu fits into one string.
  auto captions = [](TCoolWindow* window) {
    std::string all;
    for (TCoolItem* item : window->Items()) all += StripHotkey(item->Caption()).substr(0, 2) + " ";
    return all;
  };
  // The dragged item takes the place of the one it is dropped on and the others move up: Ho Pa Se
  // becomes Pa Se Ho. Dropped on an item of another menu, it changes menus and stands before that
  // item.
  drag(Item(0), Item(2));
  EXPECT_EQ(captions(menu), "Pa Se Ho ");
  drag(Item(2), Item(0));
  EXPECT_EQ(captions(menu), "Ho Pa Se ");
  drag(Item(1), other->Items()[0]);
  EXPECT_EQ(captions(menu) + captions(other), "Ho Se Pa Sh ");
  EXPECT_TRUE(menu->Shown());
  EXPECT_THAT(Log(), ElementsAre()) << "nothing was chosen";
}

// Three levels: menu holds item 0, below hangs there and holds inside, and deep hangs below that.
// Any step that would make a ring must be refused or must cut a link, since a walk upwards would
// never end.
TEST_F(Menu, NeverHangsBelowItself) {
  TCoolWindowPopup* below = AddBelow(Item(0));
  TCoolItem* inside = Add(*below, "Inside");
  TCoolWindowPopup* deep = AddBelow(inside);
  Add(*deep, "Deep");
  for (TCoolWindow* window : {static_cast<TCoolWindow*>(menu), static_cast<TCoolWindow*>(below)})
    for (TCoolItem* item : window->Items()) item->SetDragMode(dmAutomatic);
  menu->Popup(300, 200);
  Item(0)->OpenMenu();
  MoveMouse(*Item(0));
  PressMouse();
  MoveMouse(*inside);
  MoveMouse(*inside);
  ReleaseMouse();
  EXPECT_EQ(Item(0)->Parent(), menu) << "dragged into its own menu";
  TypeKey(VK_ESCAPE);

  TCoolItem* first = Item(0);
  // Moving the item by code is allowed, but deep lies beneath the very menu that hangs below this
  // item. So that link is cut and below is left without an item. Item(0) is Password from here on.
  first->SetParent(deep);
  EXPECT_EQ(below->CoolItem(), nullptr);
  // Now menu hangs below an item of below, so below cannot hang below an item of menu. The last
  // check walks up from deep and has to come to an end.
  menu->SetCoolItem(inside);
  below->SetCoolItem(Item(0));
  EXPECT_EQ(below->CoolItem(), nullptr) << "it is above that menu";
  EXPECT_EQ(deep->GetOwningMenuBar(), nullptr);
}

TEST_F(Menu, BelowAnItemThatIsPutAside) {
  TCoolWindowPopup* below = AddBelow(Item(0));
  Add(*below, "Seldom")->SetHidden(true);
  auto* trigger = new TCoolItemTrigger(main.get());
  below->AddItem(trigger);
  // The item has no window now but still has its menu, which must open and expand at the place it
  // was given and not look for the item's position.
  Item(0)->SetParent(nullptr);
  below->Popup(300, 200);
  Click(*trigger);
  EXPECT_TRUE(below->Shown() && below->Items()[0]->Visible());
  EXPECT_EQ(below->BoundsRect().TopLeft(), (TPoint{300, 200}));
  below->ClosePopup();
  below->Popup(300, 200);
  EXPECT_FALSE(below->Items()[0]->Visible()) << "it begins short again";
  below->ClosePopup();
}

TEST_F(Menu, IsTornOff) {
  menu->SetDockable(true);
  menu->Popup(300, 200);
  // The point {50, -2} is on the frame above the items. The drag goes 100 pixels right and 100
  // down, so the floating window lands at 400, 300 from 300, 200.
  DragMouse(*menu, {50, -2}, {150, 98});
  ASSERT_TRUE(IsFloating(*menu));
  EXPECT_EQ(menu->Parent()->ClassName(), "TCoolDockForm");
  EXPECT_EQ(menu->Parent()->BoundsRect().TopLeft(), (TPoint{400, 300}));
  EXPECT_THAT(Log(), ElementsAre("hide"));
  // A floating menu stays open when an item is chosen: the log has "Horses open" and no "hide".
  // The p typed afterwards is marked in Password but goes to the text field.
  Click(*Item(0));
  Click(*edit);
  TypeText("ps");
  EXPECT_THAT(Log(), ElementsAre("Horses open"));
  EXPECT_EQ(edit->Text(), "ps") << "it listens only while one works in it";
  PressCloseBox(*static_cast<TCustomForm*>(menu->Parent()));
  Settle();
  EXPECT_FALSE(menu->Shown() || menu->Parent());
  menu->Popup(300, 200);
  Click(*Item(1));
  EXPECT_THAT(Log(), ElementsAre("hide", "Password")) << "a drop-down again";

  menu->Popup(300, 200);
  DragMouse(*menu, {50, -2}, {150, 98});
  ASSERT_TRUE(IsFloating(*menu));
  main->Hide();
  MoveMouse(*menu);
  EXPECT_FALSE(menu->Shown() || menu->Parent()) << "it goes with its form";
}

// A run of hidden items looks like one sunken block: only its first and last item have an edge.
TEST_F(Menu, HiddenItemsAreOneBlock) {
  for (const char* caption : {"a", "b", "c"}) Add<TCoolItem2000>(*menu, caption)->SetHidden(true);
  THookList::All().ShowHiddenItems = true;
  menu->Popup(300, 200);
  const TBitmap picture = PictureOf(*menu);
  std::string edges;
  // Items 3 to 5 are the hidden ones. Each adds two words: whether its top row is in the shadow
  // colour, and whether a stretch of its bottom row is free of the face colour, which means an
  // edge is drawn there.
  for (int i = 3; i < 6; ++i) {
    const TRect rect = Item(i)->BoundsRect().Moved(3, 3);
    edges += picture.Pixel(rect.Left + 50, rect.Top) == ColorToRGB(clBtnShadow) ? "top " : "- ";
    const int face =
        CountPixels(picture, {rect.Right - 60, rect.Bottom - 1, rect.Right - 20, rect.Bottom}, ColorToRGB(clBtnFace));
    edges += face == 0 ? "bottom " : "- ";
  }
  EXPECT_EQ(edges, "top - - - - bottom ");
  menu->ClosePopup();
}

// The highlight begins behind the sign.
TEST_F(Menu, ASelectedItemShowsThatItIsChecked) {
  auto* item = Add<TCoolItem2000>(*menu, "Saddle");
  item->SetChecked(true);
  menu->Popup(300, 200);
  item->SetSelected(true);
  const TRect at = item->BoundsRect().Moved(3, 3);
  EXPECT_GT(CountPixels(PictureOf(*menu), {at.Left, at.Top, at.Left + 24, at.Bottom}, ColorToRGB(clMenuText)), 5);
}

TEST_F(Menu, SharesItsStateWithAnAction) {
  TAction action(main.get());
  action.SetImageIndex(4);
  action.SetHelpContext(3);
  Item(0)->SetAction(&action);
  EXPECT_EQ(Item(0)->ImageIndex(), 4);
  EXPECT_EQ(Item(0)->HelpContext(), 3);
  // A value that comes from the action is not written with the item. Once the item has 5 of its
  // own against the action's 3, it is.
  EXPECT_FALSE(Item(0)->Stores("HelpContext"));
  Item(0)->SetHelpContext(5);
  EXPECT_TRUE(Item(0)->Stores("HelpContext"));
  Item(0)->SetChecked(true);
  action.Assign(*Item(0));
  EXPECT_TRUE(action.Checked());
  EXPECT_EQ(action.HelpContext(), 5);
  // The action is a local variable and ends before the items do, so the item lets go of it first.
  Item(0)->SetAction(nullptr);
}

TEST_F(Menu, Layout) {
  // Fixed text sizes make the numbers below the same on every machine.
  TFixedMeasurer measurer(8, 18);
  SetTextMeasurer(&measurer);
  TImageList images(nullptr);
  images.SetWidth(32);
  images.SetHeight(32);
  images.Add(TBitmap(32, 32));
  menu->SetImages(&images);
  for (TCoolItem* item : menu->Items()) item->SetImageIndex(0);
  auto* line = new TCoolItemSeparator2000(main.get());
  menu->AddItem(line);
  auto* last = Add(*menu, "Zoe");
  // "Setup Wizard" has 12 letters at 8 pixels, and with 24, 32 for the picture and 8 more that
  // makes 160. Three rows of 34 put the line at 102, and its height of 8 puts the next item at
  // 110.
  EXPECT_EQ(Item(1)->BoundsRect(), TRect::Of(0, 34, 12 * 8 + 24 + 32 + 8, 34)) << "as wide as \"Setup Wizard\"";
  EXPECT_EQ(line->BoundsRect().Top, 102);
  EXPECT_EQ(line->Height(), 8);
  EXPECT_EQ(last->Top(), 110);
  EXPECT_EQ(menu->Height(), last->Top() + last->Height() + 6);
  Item(0)->SetAutoAdjust(false);
  // This item ends at 40 + 20 = 60, where the next one has to begin. With a measured height of 50
  // that one ends at 110.
  Item(0)->SetBounds(0, 40, 50, 20);
  Item(1)->UpdateDimensions();
  EXPECT_EQ(Item(1)->Top(), 60) << "behind one that keeps its place";
  Item(1)->OnMeasure = [](TObject*, TItemDimensions& size) { size.ItemHeight = 50; };
  Item(1)->UpdateDimensions();
  EXPECT_EQ(Item(2)->Top(), 110);
  // The image list and the measurer are locals, so both are taken out of use before they end.
  menu->SetImages(nullptr);
  SetTextMeasurer(nullptr);
}

TEST_F(Menu, RadioItems) {
  for (int i = 0; i < 3; ++i) {
    Item(i)->SetRadioItem(i != 2);
    Item(i)->SetGroupIndex(1);
    // Checking item 1 switches item 0 off, as both are radio items of group 1. Item 2 is in the
    // group too but is no radio item, so it leaves item 1 alone.
    Item(i)->SetChecked(true);
  }
  EXPECT_FALSE(Item(0)->Checked());
  EXPECT_TRUE(Item(1)->Checked() && Item(2)->Checked()) << "one is no radio item";
  auto* other = Add(*menu, "other group");
  other->SetRadioItem(true);
  other->SetChecked(true);
  EXPECT_TRUE(Item(1)->Checked());
  // Entering a group while checked counts like being checked in it, so item 1 goes off.
  other->SetGroupIndex(1);
  EXPECT_FALSE(Item(1)->Checked());
}

TEST_F(Menu, SelectedFontFollows) {
  TCoolItem* item = Item(0);
  item->Font().SetHeight(-30);
  EXPECT_EQ(item->SelectedFont().Height(), -30);
  EXPECT_EQ(item->SelectedFont().Color(), clHighlightText);
  EXPECT_TRUE(item->FontsMatch());
  // Until now the selected font has taken its height from the normal one. Its first change of its
  // own ends that, so it keeps -30 when the normal font goes to -20.
  item->SelectedFont().SetColor(clRed);
  item->Font().SetHeight(-20);
  EXPECT_EQ(item->SelectedFont().Height(), -30);
  EXPECT_FALSE(item->FontsMatch());
}

TEST_F(Menu, HiddenItems) {
  auto* trigger = new TCoolItemTrigger(main.get());
  menu->AddItem(trigger);
  Item(0)->SetHidden(true);
  // This item is hidden only after it has gone unused for the delay of 1000 milliseconds, so it is
  // still there the first time the menu opens.
  Item(1)->SetHideUnused(true);
  Item(1)->SetHideDelay(1000);
  menu->Popup(300, 200);
  EXPECT_FALSE(Item(0)->Visible());
  EXPECT_TRUE(Item(1)->Visible() && trigger->Visible());
  menu->ClosePopup();
  clock.Advance(1001);
  menu->Popup(300, 200);
  EXPECT_FALSE(Item(1)->Visible()) << "nobody has used it";
  // Resting on the trigger for 800 milliseconds shows the hidden items, and the trigger goes
  // because nothing is left to expand.
  MoveMouse(*trigger);
  clock.Advance(800);
  EXPECT_TRUE(menu->Shown() && Item(0)->Visible() && Item(1)->Visible());
  EXPECT_FALSE(trigger->Visible());
  Click(*Item(1));
  menu->Popup(300, 200);
  EXPECT_TRUE(Item(1)->Visible()) << "used again";
  EXPECT_FALSE(Item(0)->Visible()) << "a new menu begins short";
}

// What the program has made invisible and what the menu hides for a while are two things.
TEST_F(Menu, HiddenItemsComeBackAndInvisibleOnesStayAway) {
  menu->AddItem(new TCoolItemTrigger(main.get()));
  auto* line = new TCoolItemSeparator2000(main.get());
  menu->AddItem(line);
  // Gives one sign for each item: the three commands, the trigger and the line. The switch is set
  // before the menu opens, since it decides what appears, and the menu is closed again for the
  // next call.
  const auto shown = [&](bool expanded = false) {
    THookList::All().ShowHiddenItems = expanded;
    menu->Popup(300, 200);
    std::string all;
    for (TCoolItem* item : menu->Items()) all += item->Visible() ? '+' : '-';
    menu->ClosePopup();
    return all;
  };
  Item(0)->SetHidden(true);
  line->SetSeparatorStyle(ss2000Hidden);
  // Horses and the line are hidden for now, so the trigger is there to bring them back.
  EXPECT_EQ(shown(), "-+++-");
  Item(0)->SetVisible(false);
  EXPECT_EQ(shown(true), "-++-+") << "no command that the program has taken away";
  line->SetSeparatorStyle(ss2000);
  EXPECT_EQ(shown(), "-++-+") << "nothing is left to expand";
  Item(0)->SetVisible(true);
  // Horses may be seen again but is still marked as hidden, so it stays away and the trigger
  // returns. Its Visible property reads true all the same.
  EXPECT_EQ(shown(), "-++++");
  EXPECT_EQ(GetProperty(*Item(0), "Visible"), TValue(true)) << "so it is written";
  Item(0)->SetHidden(false);
  EXPECT_EQ(shown(), "+++-+");
}

TEST_F(Menu, KeysGoOnIntoHiddenItems) {
  menu->AddItem(new TCoolItemTrigger(main.get()));
  Item(1)->SetHidden(true);
  Item(2)->SetHidden(true);
  menu->Popup(300, 200);
  TypeKey(VK_DOWN);
  // Horses and the trigger are all that can be seen. The second Down opens the hidden part and
  // goes to its first item instead of stopping at the trigger.
  TypeKey(VK_DOWN);
  EXPECT_EQ(Selected(), "Password");
  menu->ClosePopup();
}

TEST_F(Menu, Scrollers) {
  for (int i = 0; i < 20; ++i) Add(*menu, "Horse " + std::to_string(i));
  auto* up = new TCoolItemScroller(main.get());
  up->SetScrollingType(stUp);
  auto* down = new TCoolItemScroller(main.get());
  menu->AddItem(up);
  menu->AddItem(down);
  menu->SetConstraints({0, 0, 0, 200});
  Item(20)->SetCaption("Another horse");
  menu->Popup(300, 200);
  EXPECT_EQ(down->Top() + down->Height(), menu->ClientHeight());
  const int first = Item(0)->Top();
  MoveMouse(*down);
  // While the mouse rests on the scroller the list moves 18 pixels every 200 milliseconds. A
  // hundred further steps are more than the list needs, so they show that it stops with its last
  // item just above the scroller.
  clock.Advance(200);
  EXPECT_EQ(Item(0)->Top(), first - 18);
  clock.Advance(200 * 100);
  TCoolItem* last = Item(22);
  EXPECT_EQ(last->Top() + last->Height(), down->Top()) << "and no further";
  MoveMouse({5, 5});
  // Down selects the first item and Up goes round to the last. Each time the list scrolls so far
  // that the selected one is clear of the scrollers.
  TypeKey(VK_DOWN);
  EXPECT_EQ(Item(0)->Top(), up->Height()) << "the selected one is in view";
  TypeKey(VK_UP);
  EXPECT_EQ(last->Top() + last->Height(), down->Top());
}

TEST_F(Menu, NamesAndParents) {
  TCoolItem95 first(nullptr);
  TOwned<TForm> owner(New<TForm>(nullptr));
  std::vector<std::string> names;
  for (int i = 0; i < 3; ++i) {
    auto* item = new TCoolItem95(owner.get());
    // A name already taken in the same owner gets an "a" at its end until it is free.
    item->SetName("Item1");
    names.push_back(item->Name());
  }
  EXPECT_THAT(names, ElementsAre("Item1", "Item1a", "Item1aa"));
  // Returns the text of the error, or an empty string if the parent was accepted.
  auto message = [](TControl& control, TWinControl* parent) {
    try {
      control.SetParent(parent);
    } catch (const EInvalidOperation& error) {
      return error.Message();
    }
    return std::string();
  };
  auto* item = new TCoolItem95(owner.get());
  EXPECT_EQ(message(*item, owner.get()), "Parent of TCoolItem95 must be TCoolWindow or its descendant");
  auto* button = new TCoolToolButton(owner.get());
  EXPECT_EQ(message(*button, menu), "Parent of TCoolToolButton must be TCoolWindowMain or its descendant");
  item->SetNumGlyphs(4);
  EXPECT_EQ(item->NumGlyphs(), 2);
}

TEST_F(Menu, FromADescription) {
  TOwned<TForm> form(New<TForm>(nullptr));
  form->SetName("Main");
  ReadDescription(*form, R"(TForm Main 0 0 300 200 ""
  TCoolWindowPopup UserDropDown AutoSize=yes Visible=no RadioGlyph=radio
    TCoolItem95 AddUserMenu 0 0 130 34 "&Add User" Font=menu HideDelay=259200000
    TCoolItemSeparator2000 MenuSeparator
    TCoolItem95 ZoeMenu 0 42 130 34 "Zoe" Font=menu RadioItem=yes Checked=yes GroupIndex=1
)");
  auto* popup = dynamic_cast<TCoolWindowPopup*>(form->FindComponent("UserDropDown"));
  ASSERT_EQ(popup->Items().size(), 3u);
  // The form owns the menu but is not its parent, so the menu takes no place among the form's
  // controls.
  EXPECT_EQ(popup->Parent(), nullptr);
  EXPECT_TRUE(popup->Items()[2]->Checked());
  EXPECT_FALSE(popup->RadioGlyph().Empty());
  popup->Popup(0, 0);
  EXPECT_EQ(popup->Width(), popup->Items()[0]->Width() + 6);
}

// Stores the number of items when OnCreate runs. A tag of 1 proves that the items were read from
// the description before the handler was called.
class TLunchMenu : public TCoolWindowPopup {
  CLASS_OF(TLunchMenu, TCoolWindowPopup)
 public:
  using TCoolWindowPopup::TCoolWindowPopup;
  void Created(TObject*) { SetTag(static_cast<int>(Items().size())); }
};
// Makes the handler known by name, which lets the description refer to it with OnCreate=Created.
PUBLISHED(TLunchMenu) { HANDLERS(Created); }

// Has no description registered under its class name, so creating it with New must fail with
// EResNotFound.
class TDinnerMenu : public TCoolWindowPopup {
  CLASS_OF(TDinnerMenu, TCoolWindowPopup)
 public:
  using TCoolWindowPopup::TCoolWindowPopup;
};
PUBLISHED(TDinnerMenu) {}

TEST_F(Menu, WithADescriptionOfItsOwn) {
  AddDescription("TLunchMenu", "TLunchMenu LunchMenu OnCreate=Created\n  TCoolItem95 Hay 0 0 100 30 \"&Hay\"\n");
  auto* lunch = New<TLunchMenu>(main.get());
  EXPECT_EQ(lunch->Tag(), 1);
  // An error raised while the menu is destroyed must not come out of Free; it ends up in the list
  // that TakeErrors empties.
  lunch->OnDestroy = [](TObject*) { throw Exception("hungry"); };
  lunch->Free();
  EXPECT_THAT(TakeErrors(), ElementsAre("hungry"));
  EXPECT_THROW(New<TDinnerMenu>(main.get()), EResNotFound);
}

// The program puts long lists into columns.
TEST_F(Menu, TakesTheSizeOfPlacedItems) {
  // Item 2 goes to the right of item 0, which makes two columns with two rows in the first.
  // FitItems takes the menu's size from these places and does not stack the items again.
  Item(2)->SetBounds(Item(0)->Width(), 0, Item(0)->Width(), Item(0)->Height());
  menu->FitItems();
  menu->Popup(300, 200);
  EXPECT_EQ(menu->ClientWidth(), 2 * Item(0)->Width());
  EXPECT_EQ(menu->ClientHeight(), 2 * Item(0)->Height());
}

TEST_F(Menu, AHandlerThatRaisesCostsOneLayout) {
  const int before = menu->Width();
  menu->OnCanResize = [](TObject*, int&, int&, bool&) { throw Exception("not now"); };
  // The error reaches the caller of SetCaption. The layout must not stay locked after it: the next
  // change of caption has to widen the menu as usual.
  EXPECT_THROW(Item(0)->SetCaption("&Horses and riders"), Exception);
  menu->OnCanResize = {};
  Item(0)->SetCaption("&Horses, riders and judges");
  EXPECT_GT(menu->Width(), before);
}

TEST_F(Menu, EndsWhileOpen) {
  menu->Popup(300, 200);
  // The menu is freed while the click on its own item is still being handled. From then on menu
  // and Item() must not be used, and later keys and clicks must not go to the dead popup.
  Item(0)->OnClick = [this](TObject*) { menu->Free(); };
  Click(*Item(0));
  EXPECT_EQ(THookList::All().ActivePopup(), nullptr);
  auto* second = new TCoolWindowPopup(main.get());
  second->Popup(0, 0);
  second->Free();
  EXPECT_EQ(THookList::All().ActivePopup(), nullptr);
  TypeKey(VK_DOWN);
  Click(*button);
  EXPECT_EQ(log.back(), "button");
}

TEST_F(Menu, OnHideThatRaisesClosesAllTheSame) {
  menu->OnHide = [](TObject*) { throw Exception("no"); };
  menu->Popup(300, 200);
  TypeKey(VK_ESCAPE);
  EXPECT_THAT(TakeErrors(), ElementsAre("no"));
  EXPECT_FALSE(menu->Shown());
}

TEST(MenuDrawing, Bitmaps) {
  TBitmap wide(10, 4);
  wide.SetPixel(0, 0, clRed);
  // The red pixel goes from the top left to the top right, so 0 means one quarter turn clockwise.
  // 3 means four of them, which gives the first picture again.
  const TBitmap turned = RotateBitmap(wide, 0);
  EXPECT_EQ(turned.Width(), 4);
  EXPECT_EQ(turned.Height(), 10);
  EXPECT_EQ(turned.Pixel(3, 0), clRed);
  EXPECT_EQ(Differences(RotateBitmap(wide, 3), wide), 0) << "once around";
  EXPECT_EQ(InvertColor(RGB(255, 0, 0)), RGB(0, 255, 255));
  TGlyph glyph;
  // The number of cells is worked out from the size of the picture, here 16 high: 64 wide gives 4
  // and 32 gives 2. At 80 there would be five squares, and the picture counts as a single one.
  const struct { int Width, Cells; } cases[] = {{64, 4}, {50, 4}, {80, 1}, {32, 2}};
  for (const auto& one : cases) {
    glyph.Bitmap() = TBitmap(one.Width, 16);
    EXPECT_EQ(glyph.NumGlyphs(), one.Cells) << one.Width;
  }
}

}  // namespace
