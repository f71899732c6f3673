/*
 * Drives a menu bar with simulated mouse, key and window input inside a shown form, then checks
 * which drop-downs are shown, which item is selected and what has been run. Every test starts from
 * the same fixture: two items with drop-downs, a third that runs a command directly, and an edit
 * that has the focus. Handlers write to a shared log, so a test can prove both that a command ran
 * and that it ran once. Text arriving in the edit shows that the bar has let go of the keys.
 */
#include "controls/chrome/menu_bar.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/panels.h"

namespace {

using testing::ElementsAre;

// Three items on a bar; File and View have a drop-down with two entries each.
struct MenuBar : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TCoolWindowMain* bar = new TCoolWindowMain(form.get());
  TEdit* edit = new TEdit(form.get());
  TCoolItemMain2000* items[3] = {};
  TCoolWindowPopup* menus[3] = {};
  std::vector<std::string> log;

  void SetUp() override {
    form->SetBounds(100, 100, 500, 300);
    bar->SetParent(form.get());
    bar->SetAlign(alTop);
    bar->SetAutoSize(true);
    edit->SetParent(form.get());
    edit->SetBounds(10, 200, 200, 26);
    const char* captions[] = {"&File", "&View", "&Run"};
    for (int i = 0; i < 3; ++i) {
      items[i] = new TCoolItemMain2000(form.get());
      items[i]->SetCaption(captions[i]);
      bar->AddItem(items[i]);
      if (i == 2) continue;
      menus[i] = new TCoolWindowPopup(form.get());
      menus[i]->SetAutoSize(true);
      menus[i]->SetCoolItem(items[i]);
      for (const char* caption : {"&Open", "&Close"}) {
        auto* item = new TCoolItem95(form.get());
        item->SetCaption(caption);
        // The number of the menu comes before the caption, since both menus have the same entries:
        // "&Open" in the second one is logged as "1Open".
        item->OnClick = [this, item, i](TObject*) { log.push_back(std::to_string(i) + StripHotkey(item->Caption())); };
        menus[i]->AddItem(item);
      }
    }
    items[2]->OnClick = [this](TObject*) { log.push_back("run"); };
    form->Show();
    // The focus must be outside the bar at the start, or the tests that type text could not tell
    // who received the keys.
    edit->SetFocus();
  }
  // Nothing may come between press and release: only an Alt that was alone begins or ends menu
  // mode.
  void TapAlt() {
    PressKey(VK_MENU, {ssAlt});
    ReleaseKey(VK_MENU);
  }
};

TEST_F(MenuBar, MouseOpensAndSwitches) {
  MoveMouse(*items[0]);
  EXPECT_FALSE(menus[0]->Shown()) << "not before a press";
  PressMouse();
  ReleaseMouse();
  EXPECT_TRUE(bar->Shown() && menus[0]->Shown());
  // The drop-down hangs from the lower left corner of its item, compared in screen coordinates
  // because it is a window of its own.
  EXPECT_EQ(menus[0]->BoundsRect().TopLeft(), items[0]->ClientToScreen({0, items[0]->Height()}));
  MoveMouse(*items[1]);
  EXPECT_TRUE(menus[1]->Shown() && !menus[0]->Shown());
  MoveMouse(*menus[1]->Items()[0]);
  EXPECT_TRUE(items[1]->Selected());
  ClickMouse();
  EXPECT_THAT(log, ElementsAre("1Open"));
  EXPECT_FALSE(bar->Shown() || menus[1]->Shown());
  Click(*items[0]);
  Click(*items[0]);
  EXPECT_FALSE(bar->Shown() || menus[0]->Shown()) << "a second press closes it";
}

// The mouse of a finger is there all of a sudden.
TEST_F(MenuBar, OnePressOpensAnotherMenu) {
  Click(*items[0]);
  const TPoint at = items[1]->ClientToScreen({10, 10});
  // The press is sent directly, without a move before it, so the switch can't come from hovering.
  // The event needs the point twice: relative to the form's window and on the screen.
  MouseInput(*TWindow::Of(*form), {ikMouseDown, at - form->BoundsRect().TopLeft(), at, mbLeft, {ssLeft}});
  EXPECT_TRUE(menus[1]->Shown() && !menus[0]->Shown());
  Click(*items[1]);
  EXPECT_FALSE(bar->Shown() || menus[1]->Shown());
  // Alt leaves the bar in keyboard mode with no drop-down open, and a press must still open one
  // from there.
  TapAlt();
  Click(*items[1]);
  EXPECT_TRUE(menus[1]->Shown()) << "also after Alt";
}

TEST_F(MenuBar, PressDragAndLetGo) {
  MoveMouse(*items[0]);
  // The button stays down until the end, so the release over an entry is what runs it.
  PressMouse();
  MoveMouse(*items[1]);
  EXPECT_TRUE(menus[1]->Shown());
  MoveMouse(*menus[1]->Items()[0]);
  MoveMouse(*menus[1]->Items()[1]);
  EXPECT_TRUE(menus[1]->Items()[1]->Selected());
  ReleaseMouse();
  EXPECT_THAT(log, ElementsAre("1Close"));
  EXPECT_FALSE(bar->Shown() || menus[1]->Shown());
}

TEST_F(MenuBar, KeysFromAltOn) {
  TapAlt();
  EXPECT_TRUE(bar->Shown() && items[0]->Selected());
  // With no drop-down open, the arrow only moves the selection along the bar.
  TypeKey(VK_RIGHT);
  EXPECT_TRUE(items[1]->Selected() && !menus[1]->Shown());
  TypeKey(VK_DOWN);
  EXPECT_TRUE(menus[1]->Shown() && menus[1]->Items()[0]->Selected());
  // With a drop-down open, the same kind of arrow key closes it and opens its neighbour's.
  TypeKey(VK_LEFT);
  EXPECT_TRUE(menus[0]->Shown() && !menus[1]->Shown()) << "the one beside it opens";
  // The neighbour opened with its first entry selected, so one step down reaches the second and
  // Return logs "0Close".
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  EXPECT_THAT(log, ElementsAre("0Close"));
  EXPECT_FALSE(bar->Shown());
  TypeText("x");
  EXPECT_EQ(edit->Text(), "x") << "the keys are the text's again";
}

TEST_F(MenuBar, AKeyRunsTheActionToo) {
  auto* action = new TAction(form.get());
  action->OnExecute = [this](TObject*) { log.push_back("action"); };
  // This item has both an action and a drop-down; opening it by key must run the action exactly
  // once and still show the menu.
  items[0]->SetAction(action);
  TapAlt();
  TypeKey(VK_DOWN);
  EXPECT_THAT(log, ElementsAre("action"));
  EXPECT_TRUE(menus[0]->Shown());
}

TEST_F(MenuBar, WhatEndsMenuMode) {
  TapAlt();
  TypeKey(VK_ESCAPE);
  EXPECT_FALSE(bar->Shown());
  TapAlt();
  TapAlt();
  EXPECT_FALSE(bar->Shown()) << "the second tap";
  TapAlt();
  // Left from the first item wraps round to the last, which has no drop-down, so Return runs it
  // and ends the mode.
  TypeKey(VK_LEFT);
  EXPECT_TRUE(items[2]->Selected());
  TypeKey(VK_RETURN);
  EXPECT_THAT(log, ElementsAre("run"));
  EXPECT_FALSE(bar->Shown());

  TapAlt();
  bool pressed = false;
  // The flag would be set if the press that ends menu mode were also passed on to the edit.
  edit->OnMouseDown = [&](TObject*, TMouseButton, TShiftState, int, int) { pressed = true; };
  Click(*edit);
  EXPECT_FALSE(bar->Shown() || pressed) << "the press ends it and does nothing else";
  TapAlt();
  EXPECT_FALSE(bar->Shown()) << "that was the Alt of a mode that is over";
  TapAlt();
  EXPECT_TRUE(bar->Shown());
  // The letter comes from "&Run" and works without Alt while the mode is on. The log then holds
  // two entries, one from Return above and one from here.
  TypeText("r");
  EXPECT_EQ(log.size(), 2u);
  EXPECT_FALSE(bar->Shown()) << "a command by its letter";

  // The program loses and regains the front between press and release, so the release must not
  // count as a tap.
  PressKey(VK_MENU, {ssAlt});
  ActiveInput(false);
  ActiveInput(true);
  ReleaseKey(VK_MENU);
  EXPECT_FALSE(bar->Shown()) << "that Alt went through the windows of the desktop";
}

TEST_F(MenuBar, AltWithALetter) {
  PressKey(VK_MENU, {ssAlt});
  // The letter opens the drop-down while Alt is still held; letting go of Alt afterwards must not
  // close it again.
  TypeKey('V', {ssAlt});
  ReleaseKey(VK_MENU);
  EXPECT_TRUE(menus[1]->Shown() && menus[1]->Items()[0]->Selected());
  TypeKey(VK_ESCAPE);
  TypeKey(VK_ESCAPE);
  // The letter of a disabled item neither opens its menu nor begins menu mode.
  items[1]->SetEnabled(false);
  PressKey(VK_MENU, {ssAlt});
  TypeKey('V', {ssAlt});
  ReleaseKey(VK_MENU);
  EXPECT_FALSE(menus[1]->Shown() || bar->Shown());
}

// The main window's bar holds only buttons: a tap on Alt must not take the keys away from the text.
TEST_F(MenuBar, NoModeWithoutItems) {
  for (TCoolItem* item : items) item->SetEnabled(false);
  TapAlt();
  TypeText("on");
  // Enabled but hidden is no better than disabled: the bar still has nothing to choose. Both
  // halves of the text must reach the edit to make "only".
  items[0]->SetEnabled(true);
  items[0]->SetVisible(false);
  TapAlt();
  TypeText("ly");
  EXPECT_EQ(edit->Text(), "only");
}

TEST_F(MenuBar, Layout) {
  EXPECT_EQ(items[1]->Left(), items[0]->Width());
  // By default the inner edge is raised and there is no outer one, which costs one pixel at the
  // top and one at the bottom.
  EXPECT_EQ(bar->Height(), items[0]->Height() + 2) << "with its edges";
  EXPECT_EQ(bar->Width(), 500);
  // With both edges drawn the border is two pixels thick, and limited to the bottom it takes
  // nothing from the other three sides.
  bar->SetEdgeOuter(esLowered);
  bar->SetEdgeBorders({ebBottom});
  EXPECT_EQ(bar->ClientArea(), (TRect{0, 0, 500, bar->Height() - 2}));
  // Upright, the items are stacked and share one width.
  bar->SetAlign(alLeft);
  EXPECT_EQ(items[1]->Left(), 0);
  EXPECT_EQ(items[1]->Top(), items[0]->Height());
  EXPECT_EQ(items[1]->Width(), items[0]->Width());
  // Going through the top makes the bar 500 wide again, so the move to the right has to place it
  // by its new, narrow width.
  bar->SetAlign(alTop);
  bar->SetAlign(alRight);
  EXPECT_EQ(bar->BoundsRect(), (TRect{500 - bar->Width(), 0, 500, 300})) << "at the edge, though it became narrow";
}

TEST_F(MenuBar, ToolButtons) {
  auto* button = new TCoolToolButton(form.get());
  button->SetFlat(true);
  bar->AddItem(button);
  button->SetBounds(300, 0, 22, 22);
  int clicks = 0;
  button->OnClick = [&](TObject*) { ++clicks; };
  Click(*button);
  // The button is 22 wide, so letting go at 80 is outside it and gives no click.
  DragMouse(*button, {5, 5}, {80, 5});
  button->SetButtonStyle(cbsDivider);
  Click(*button);
  EXPECT_EQ(clicks, 1) << "released beside it, and a line is no button";
  EXPECT_EQ(button->BoundsRect(), TRect::Of(300, 0, 22, 22));
}

TEST_F(MenuBar, ToolButtonsPlaceTheirPicture) {
  auto* button = new TCoolToolButton(form.get());
  bar->AddItem(button);
  button->SetBounds(200, 0, 80, 60);
  button->SetCaption("Go");
  TBitmap red(10, 10);
  red.Canvas()->FillRect({0, 0, 10, 10}, clRed);
  // White doesn't occur in the picture, so no red pixel is taken for transparent.
  red.SetTransparentColor(clWhite);
  button->Glyph() = red;
  // The points lie halfway along each side of the 80 by 60 button and 9 or 10 pixels in: {70, 30}
  // is 10 from the right edge.
  const std::pair<TButtonLayout, TPoint> places[] = {
      {blGlyphLeft, {9, 30}}, {blGlyphRight, {70, 30}}, {blGlyphTop, {40, 9}}, {blGlyphBottom, {40, 50}}};
  for (const auto& [layout, at] : places) {
    button->SetLayout(layout);
    const TPoint corner = button->ClientToScreen({0, 0}) - form->ClientToScreen({0, 0});
    EXPECT_EQ(PictureOf(*form).Pixel(corner.X + at.X, corner.Y + at.Y), clRed) << layout;
  }
}

TEST_F(MenuBar, ToolButtonsByKeys) {
  auto* button = new TCoolToolButton(form.get());
  button->OnClick = [this](TObject*) { log.push_back("tool"); };
  bar->AddItem(button);
  TapAlt();
  // The added button is now the last item, which Left reaches from the first by wrapping round.
  TypeKey(VK_LEFT);
  EXPECT_TRUE(button->Selected());
  TypeKey(VK_RETURN);
  EXPECT_THAT(log, ElementsAre("tool"));
  EXPECT_FALSE(bar->Shown());
}

TEST_F(MenuBar, RightToLeft) {
  form->SetBiDiMode(bdRightToLeft);
  EXPECT_EQ(items[0]->BoundsRect().Right, bar->ClientWidth());
  EXPECT_EQ(items[1]->BoundsRect().Right, items[0]->Left());
  TapAlt();
  // Mirrored, Left leads to the second item; unmirrored it would wrap to the last.
  TypeKey(VK_LEFT);
  EXPECT_TRUE(items[1]->Selected());
  TypeKey(VK_DOWN);
  EXPECT_EQ(menus[1]->BoundsRect().Right, items[1]->ClientToScreen({items[1]->Width(), 0}).X);
  // Without alignment the bar shrinks to its visible items, so with the third one hidden the
  // second starts at 0.
  bar->SetAlign(alNone);
  items[2]->SetVisible(false);
  EXPECT_EQ(items[1]->Left(), 0) << "as wide as its items";
  EXPECT_EQ(items[0]->BoundsRect().Right, bar->ClientWidth());
}

// The buttons of a maximized window inside the form.
TEST_F(MenuBar, CaptionButtons) {
  form->SetFormStyle(fsMDIForm);
  auto* inner = New<TForm>(form.get());
  inner->SetFormStyle(fsMDIChild);
  inner->SetBounds(20, 50, 200, 100);
  inner->Show();
  auto buttons = [&] {
    std::vector<TCoolCaptionButton*> all;
    for (TControl* control : bar->Controls())
      if (auto* button = dynamic_cast<TCoolCaptionButton*>(control); button && button->Visible()) all.push_back(button);
    return all;
  };
  EXPECT_TRUE(buttons().empty());
  inner->SetWindowState(wsMaximized);
  ASSERT_EQ(buttons().size(), 3u);
  const int end = bar->ClientWidth();
  // Traced from the end of the bar, the left edges are at -51, -35 and -19, so they stand 16
  // apart.
  for (int i = 0; i < 3; ++i) EXPECT_EQ(buttons()[static_cast<std::size_t>(i)]->Left(), end - (3 - i) * 14 - 9 + 2 * i);
  // The middle button brings back the bounds from before maximizing, and the last one below hides
  // the window. The list is built anew for each step because the set of visible buttons changes.
  Click(*buttons()[1]);
  EXPECT_EQ(inner->BoundsRect(), TRect::Of(20, 50, 200, 100));
  EXPECT_TRUE(buttons().empty());
  inner->SetWindowState(wsMaximized);
  Click(*buttons()[2]);
  EXPECT_FALSE(inner->Visible());
  EXPECT_TRUE(buttons().empty());
}

// Carried to a dock site at the side it stands upright, and floating it keeps its menus.
TEST_F(MenuBar, DocksAndFloats) {
  auto* side = new TPanel(form.get());
  side->SetParent(form.get());
  side->SetAlign(alLeft);
  side->SetWidth(80);
  side->SetDockSite(true);
  bar->SetDragMode(dmAutomatic);
  bar->SetDragKind(dkDock);
  // The drag ends at x 40, the middle of the panel, which is 80 wide.
  DragMouse(*bar, {400, 5}, {40, 150});
  EXPECT_EQ(bar->Parent(), side);
  EXPECT_EQ(items[1]->Top(), items[0]->Height());
  // Away from the side, the items return to one row, and their drop-downs must still open and run
  // commands from the new window.
  FloatControl(*bar, {700, 400});
  ASSERT_TRUE(IsFloating(*bar));
  EXPECT_EQ(items[1]->Top(), 0);
  Click(*items[1]);
  EXPECT_TRUE(menus[1]->Shown());
  Click(*menus[1]->Items()[0]);
  EXPECT_THAT(log, ElementsAre("1Open"));
}

}  // namespace
