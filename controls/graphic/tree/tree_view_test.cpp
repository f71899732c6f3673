/*
 * Drives a tree view through simulated keys, mouse, menus and a hand-moved clock, and checks what
 * a user or a program would notice: selection, labels, events, scroll place and painted pixels.
 * Each test gets a fresh form with a focused tree and a second control that can take the focus.
 * Handlers and helpers append to a shared log, so one string comparison proves both what happened
 * and in which order. Pictures are checked by counting pixels of a colour or differences, not
 * against stored images. The later tests let handlers delete, move or free what is being worked
 * on.
 */
#include <gmock/gmock.h>

#include <random>

#include "controls/graphic/tree/tree_hint.h"
#include "controls/graphic/tree/tree_testing.h"
#include "platform/core/description.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/edit.h"

namespace {

struct TreeView : testing::Test {
  // Declared before the form, so that it exists first and is destroyed after it.
  TTestClock clock;
  TOwned<TForm> form{new TForm(nullptr)};
  TfcTreeView* tree = nullptr;
  TEdit* other = nullptr;
  std::string log;

  // The nodes are planted before the form shows, and the focus is set after that, so keys go to
  // the tree from the first line of a test.
  TreeView() {
    ReadDescription(*form, R"(TForm Form 20 20 400 300 ""
  TfcTreeView Tree 10 10 220 110 ""
  TEdit Other 250 10 100 26 "")");
    tree = dynamic_cast<TfcTreeView*>(form->FindComponent("Tree"));
    other = dynamic_cast<TEdit*>(form->FindComponent("Other"));
    Plant(tree->Items(), Stable);
    form->Show();
    tree->SetFocus();
  }
  // An error left unclaimed fails the test, even one whose own checks all passed.
  ~TreeView() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }

  // The result of the search is dereferenced, so the text must be that of a node present now.
  // After a rename only the new text will do.
  TfcTreeNode& Node(const char* text) { return *tree->Items().FindNode(text); }
  std::string Selected() { return tree->Selected() ? tree->Selected()->Text() : "-"; }
  void With(TfcTreeViewOptions options) { tree->SetOptions(tree->Options() + options); }
  void ClickOn(const char* text, THitTest part = htOnLabel, TShiftState keys = {}) {
    // A second of pause keeps two calls from joining into a double click. A test that wants one
    // calls ClickMouse() right afterwards.
    clock.Advance(1000);
    MoveMouseTo(Node(text), part);
    ClickMouse(mbLeft, keys);
  }
  TfcTVChangedEvent Note(const char* what) {
    // Only the pointer to the word is captured, so it must outlive the handler, as a string
    // literal does.
    return [this, what](TfcCustomTreeView*, TfcTreeNode* node) { log += what + (node ? node->Text() : "-") + " "; };
  }
  // The order is that of the list itself, which need not be the order of the rows.
  std::string Multi() {
    std::string texts;
    for (TfcTreeNode* node : tree->MultiSelectList()) texts += node->Text() + " ";
    return texts;
  }
  int Pixels(const char* text, TColor color, bool whole_row = false) {
    // The picture includes the border and the node's rectangle does not: 110 pixels of height
    // leave a client height of 108, hence the shift by one pixel each way.
    return CountPixels(PictureOf(*tree), Node(text).DisplayRect(!whole_row).Moved(1, 1), ColorToRGB(color));
  }
  TImageList* Pictures(std::initializer_list<TColor> colors) {
    // The form owns the list, so a test need not free it. A colour's place in the argument is its
    // image index.
    auto* list = new TImageList(form.get());
    for (TColor color : colors) {
      TBitmap cell(16, 16);
      cell.Canvas()->FillRect({0, 0, 16, 16}, color);
      list->Add(cell);
    }
    return list;
  }
  THintWindow* Hint() {
    Settle();
    // The hint window is owned by the tree, so it is found among the tree's components. One that
    // exists but is hidden does not count.
    for (TComponent* part : tree->Components())
      if (auto* hint = dynamic_cast<TfcTreeHintWindow*>(part); hint && hint->Shown()) return hint;
    return nullptr;
  }
};

TEST_F(TreeView, KeysWalkOpenAndClose) {
  // Each step starts where the one before ended. Right first opens Horses and stays there, and
  // only the second press enters it; Left likewise goes from Flat to its parent, but closes Horses
  // when that is open.
  const std::pair<int, const char*> steps[] = {
      {VK_DOWN, "Horses"},  {VK_RIGHT, "Horses"}, {VK_RIGHT, "Biscuit"}, {VK_DOWN, "Star"},
      {VK_DOWN, "Classes"}, {VK_ADD, "Classes"},  {VK_END, "Shows"},     {VK_DOWN, "Shows"},
      {VK_UP, "Flat"},      {VK_LEFT, "Classes"}, {VK_PRIOR, "Biscuit"}, {VK_BACK, "Horses"},
      {VK_NEXT, "Flat"},    {VK_HOME, "Horses"},  {VK_LEFT, "Horses"},   {VK_DOWN, "Classes"}};
  for (auto [key, text] : steps) {
    TypeKey(key);
    ASSERT_EQ(Selected(), text) << key;
    EXPECT_TRUE(tree->ClientRect().Contains(tree->Selected()->DisplayRect(true).TopLeft()));
  }
  TypeText("f");
  EXPECT_EQ(Selected(), "Fences");
  // The x matches nothing but still joins the search text, so Backspace turns "fx" back into "f"
  // and the l makes it "fl". With no search under way, as in the table above, Backspace goes to
  // the parent.
  TypeText("x");
  TypeKey(VK_BACK);
  TypeText("l");
  EXPECT_EQ(Selected(), "Flat");
  TypeKey(VK_TAB);
  EXPECT_TRUE(other->Focused());
}

TEST_F(TreeView, EventsComeInOrderAndMayRefuse) {
  tree->OnChange = Note("change ");
  tree->OnExpanded = Note("open ");
  tree->OnCollapsed = Note("close ");
  tree->OnChanging = [](TfcCustomTreeView*, TfcTreeNode* node, bool& allow) { allow = node->Text() != "Star"; };
  tree->OnExpanding = [](TfcCustomTreeView*, TfcTreeNode* node, bool& allow) { allow = node->Text() != "Shows"; };
  // This opening is refused by OnExpanding, so it leaves no trace in the log, and neither does the
  // refused change to Star.
  ClickOn("Shows", htOnButton);
  ClickOn("Horses", htOnButton);
  ClickOn("Biscuit");
  ClickOn("Star");
  // Biscuit is selected inside the branch that closes, so the selection moves up to Horses, and
  // that is reported before the closing.
  ClickOn("Horses", htOnButton);
  ClickOn("Classes");
  // No time has passed since the click on Classes, so this one completes a double click and opens
  // the node.
  ClickMouse();
  EXPECT_EQ(log, "open Horses change Biscuit change Horses close Horses change Classes open Classes ");
}

TEST_F(TreeView, ChildrenMayComeWhenANodeOpens) {
  // Fair has no children yet. The flag makes it openable, so the first Right fires OnExpanding,
  // which adds Monday, and the second moves into it.
  Node("Fair").SetHasChildren(true);
  tree->SetSelected(&Node("Fair"));
  tree->OnExpanding = [&](TfcCustomTreeView*, TfcTreeNode* node, bool&) { tree->Items().AddChild(node, "Monday"); };
  TypeKey(VK_RIGHT);
  TypeKey(VK_RIGHT);
  EXPECT_EQ(Selected(), "Monday");
}

TEST_F(TreeView, ChangeDelayReportsTheLastOnly) {
  tree->SetChangeDelay(300);
  tree->OnChange = Note("");
  // Each key comes 200 ms after the last, within the delay of 300, so the wait starts afresh:
  // Horses and Classes go unreported and only Shows, where the keys stop, is told.
  for (int i = 0; i < 3; ++i) TypeKey(VK_DOWN), clock.Advance(200);
  EXPECT_EQ(log, "");
  clock.Advance(1000);
  EXPECT_EQ(log, "Shows ");
}

TEST_F(TreeView, AutoExpandKeepsOneBranchOpen) {
  tree->SetAutoExpand(true);
  ClickOn("Horses");
  // Star lies inside Horses, so its selection must not close that branch; Classes lies outside and
  // does.
  ClickOn("Star");
  EXPECT_TRUE(Node("Horses").Expanded());
  ClickOn("Classes");
  EXPECT_TRUE(Node("Classes").Expanded() && !Node("Horses").Expanded());
}

TEST_F(TreeView, RaisedButtonsActAtTheRelease) {
  With({tvoExpandButtons3D});
  MoveMouseTo(Node("Horses"), htOnButton);
  PressMouse();
  // A press on one button and a release over another must toggle neither node.
  MoveMouseTo(Node("Classes"), htOnButton);
  ReleaseMouse();
  EXPECT_FALSE(Node("Horses").Expanded() || Node("Classes").Expanded());
  // The mouse still rests on the button of Classes, so this press and the release below belong to
  // the same button.
  PressMouse();
  EXPECT_FALSE(Node("Classes").Expanded());
  ReleaseMouse();
  EXPECT_TRUE(Node("Classes").Expanded());
}

TEST_F(TreeView, ScrollingKeepsItsPlaceThroughChanges) {
  tree->FullExpand();
  MoveMouse(*tree);
  // One notch moves three rows, past Horses, Biscuit and Star, which brings Classes to the top.
  TurnWheel(-1);
  EXPECT_EQ(tree->TopItem(), &Node("Classes"));
  // A row added above, and below two rows taken away by the collapse, must not shift the top item,
  // nor may a new window handle lose it.
  tree->Items().AddFirst(nullptr, "Barns");
  EXPECT_EQ(tree->TopItem(), &Node("Classes"));
  Node("Horses").Collapse(false);
  tree->SetColor(clYellow);
  tree->RecreateWnd();
  EXPECT_EQ(tree->TopItem(), &Node("Classes"));
  // Still the full 110 less the border, so no horizontal bar is there before the wide label comes.
  EXPECT_EQ(tree->ClientHeight(), 108);
  Node("Hunter").SetText(std::string(60, 'W'));
  EXPECT_LT(tree->ClientHeight(), 108) << "a bar for the wide row";
  const int left = Node("Flat").DisplayRect(true).Left;
  // With Ctrl the arrow scrolls sideways in place of moving the selection, so the label's left
  // edge gets smaller.
  TypeKey(VK_RIGHT, Ctrl);
  EXPECT_LT(Node("Flat").DisplayRect(true).Left, left);
}

TEST_F(TreeView, BoxesByMouseAndSpace) {
  TfcTreeNode& box = Node("Horses");
  box.SetCheckKind(ckCheckBox);
  // Grayed counts only on a checked box: '-' is unchecked, 'x' checked and '/' checked and grayed.
  const auto state = [&] { log += !box.Checked() ? '-' : box.Grayed() ? '/' : 'x'; };
  for (int i = 0; i < 2; ++i) ClickOn("Horses", htOnStateIcon), state();
  With({tvo3StateCheckbox});
  for (int i = 0; i < 3; ++i) ClickOn("Horses", htOnStateIcon), state();
  for (int i = 0; i < 2; ++i) TypeKey(VK_SPACE), state();
  EXPECT_EQ(tree->AccessibleItem(0).Check, cmMixed);
  tree->SetReadOnly(true);
  TypeKey(VK_SPACE), ClickOn("Horses", htOnStateIcon), state();
  // Two states give "x-", three give "x/-", and two presses of Space give "x/". The last '/' shows
  // that neither key nor click changed the read-only box.
  EXPECT_EQ(log, "x-x/-x//");

  tree->SetReadOnly(false);
  box.Expand(false);
  for (const char* name : {"Biscuit", "Star"}) Node(name).SetCheckKind(ckRadioButton);
  // Star is clicked twice because a radio button must stay checked on a second click, and Biscuit
  // must lose its mark to Star.
  for (const char* name : {"Biscuit", "Star", "Star"}) ClickOn(name, htOnStateIcon);
  EXPECT_TRUE(Node("Star").Checked() && !Node("Biscuit").Checked());
}

TEST_F(TreeView, SeveralNodesAtATime) {
  TfcTVMultiSelectAttributes& multi = tree->MultiSelectAttributes();
  multi.SetEnabled(true);
  ClickOn("Shows", htOnStateIcon);
  // Clicks on the boxes add to the list in the order they are made, while a click on a label below
  // replaces the whole list.
  ClickOn("Horses", htOnStateIcon);
  EXPECT_EQ(Multi(), "Shows Horses ");
  ClickOn("Classes");
  EXPECT_EQ(Multi(), "Classes ");
  EXPECT_TRUE(Node("Classes").Checked() && !Node("Shows").Checked());

  multi.SetMultiSelectCheckbox(false);
  ClickOn("Shows");
  // The range runs from Shows up to Horses. Shows was in the list already and stays first; the
  // others follow in row order.
  ClickOn("Horses", htOnLabel, Shift);
  EXPECT_EQ(Multi(), "Shows Horses Classes ");
  ClickOn("Shows", htOnLabel, Ctrl);
  // Ctrl has taken Shows out of the list. Up moves to Classes without touching the list, and
  // Ctrl+Space then removes Classes, which leaves Horses.
  TypeKey(VK_UP);
  TypeKey(VK_SPACE, Ctrl);
  EXPECT_EQ(Multi(), "Horses ");
  EXPECT_GT(Pixels("Horses", clHighlight), 300);
  Node("Horses").Expand(false);
  ClickOn("Star");
  EXPECT_EQ(Multi(), "Horses ") << "its level takes no part";
  // Deleting a node must take it out of the list too, or the list would hold a dangling pointer.
  Node("Horses").Delete();
  EXPECT_EQ(Multi(), "");
}

TEST_F(TreeView, EditingALabel) {
  With({tvoEditText});
  tree->OnEdited = [](TfcCustomTreeView*, TfcTreeNode*, std::string& text) { text += "!"; };
  tree->OnKeyPress = [](TObject*, char& key) { key = key == '#' ? 0 : key; };
  ClickOn("Shows");
  // The second click on a selected label asks for the editor, which opens only after a wait, as a
  // third could still follow quickly.
  ClickOn("Shows");
  EXPECT_FALSE(tree->IsEditing()) << "it may become a double click";
  clock.Advance(500);
  // OnKeyPress turns '#' into 0, which drops it. The rest replaces the old label as "a b", and
  // OnEdited adds the "!".
  TypeText("a #b");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Selected(), "a b!");
  EXPECT_TRUE(tree->Focused());
  // The typed text is the key's own number. Escape discards its 27 and the label stays "a b!"; Tab
  // keeps its 9, which becomes "9!", and moves the focus on.
  for (int end : {VK_ESCAPE, VK_TAB}) {
    TypeKey(VK_F2);
    TypeText(std::to_string(end));
    TypeKey(end);
    log += Selected() + " ";
  }
  EXPECT_EQ(log, "a b! 9! ");
  EXPECT_TRUE(other->Focused());

  tree->SetSelected(&Node("Star"));
  ASSERT_TRUE(Node("Star").EditText());
  TypeText("Moon");
  Node("Horses").Collapse(false);
  EXPECT_TRUE(Node("Moon!").IsVisible()) << "the edit ends in place of the collapse";
  ASSERT_TRUE(Node("Moon!").EditText());
  // The node being edited goes with its parent, so the editor must close without writing to it and
  // hand the focus back to the tree.
  Node("Horses").Delete();
  EXPECT_TRUE(!tree->IsEditing() && tree->Focused());
  tree->SetReadOnly(true);
  EXPECT_FALSE(Node("Classes").EditText());
}

TEST_F(TreeView, ARightClickIntoTheLabelThatIsBeingTypedIsForItsText) {
  With({tvoEditText});
  auto* menu = new TPopupMenu(form.get());
  menu->Items().Add("Delete");
  tree->SetPopupMenu(menu);
  TfcTreeNode& star = Node("Star");
  ASSERT_TRUE(star.EditText());
  // The answer is set up before the click that opens the menu. Only the editor's own menu offers
  // "Cut"; the tree's has just "Delete".
  AnswerMenu([](TPopupMenu& text) { ChooseItem(text, "Cut"); });
  MoveMouse(tree->ClientToScreen(tree->LabelRect(&star).TopLeft() + TPoint{8, 8}));
  ClickMouse(mbRight);
  Settle();
  // The editor must have outlived the menu for this text to reach the label.
  TypeText("Moon");
  TypeKey(VK_RETURN);
  EXPECT_EQ(star.Text(), "Moon");
}

TEST_F(TreeView, ALabelThatIsBeingTypedIsThereForWhoeverIsPressedMeanwhile) {
  With({tvoEditText});
  TfcTreeNode& star = Node("Star");
  // As the button takes no focus, the editor does not end by losing it, yet the handler must
  // already read the new text.
  auto* tool = new TSpeedButton(form.get());  // takes no focus
  tool->SetParent(form.get());
  tool->SetBounds(250, 50, 100, 26);
  tool->SetCaption("&Save");
  tool->OnClick = [&](TObject*) { log += star.Text() + " "; };
  // Refusing to close keeps the form alive for the final check.
  form->OnCloseQuery = [&](TObject*, bool& may) { log += star.Text(), may = false; };
  ASSERT_TRUE(star.EditText());
  TypeText("Moon");
  Click(*tool);
  ASSERT_TRUE(star.EditText());
  TypeText("Sun");
  // Alt+S is the button's shortcut from its caption, so the same handler runs without a mouse
  // press.
  TypeKey('S', {ssAlt});
  ASSERT_TRUE(star.EditText());
  TypeText("Mars");
  PressCloseBox(*form);
  EXPECT_EQ(log, "Moon Sun Mars");
}

TEST_F(TreeView, DraggingANodeOntoAnother) {
  tree->SetDragMode(dmAutomatic);
  // An empty handler leaves the acceptance flag as it was passed in, and the drop goes ahead.
  tree->OnDragOver = [](TObject*, TObject*, int, int, TDragState, bool&) {};
  // Nothing was selected before, so Selected() is Shows through the press that began the drag. The
  // drop target must still be set here and is cleared only afterwards.
  tree->OnDragDrop = [&](TObject*, TObject*, int, int) { tree->Selected()->MoveTo(tree->DropTarget(), tnaAddChild); };
  DragMouse(*tree, PlaceOf(Node("Shows")), PlaceOf(Node("Horses")));
  Settle();
  EXPECT_EQ(Outline(Node("Horses").GetFirstChild()), "Biscuit Star Shows( Fair )");
  EXPECT_EQ(tree->DropTarget(), nullptr);
  EXPECT_EQ(FindControl(CursorPos() + TPoint{8, 4}), tree) << "the picture is gone";
}

TEST_F(TreeView, LinksOpenOnlyPagesAndLetters) {
  TTestShell shell;
  With({tvoAutoURL});
  for (const char* link :
       {"https://a.example/", "/bin/sh", "file:///bin/sh", "ftp://a.example", "MAILTO:a@b.example"}) {
    Node("Shows").ExtraText = link;
    ClickOn("Shows");
  }
  // The click lands to the right of the label, so the link must not open once more; the exact list
  // below would show a sixth entry or a repeated one.
  ClickOn("Shows", htOnRight);
  EXPECT_THAT(shell.Opened, testing::ElementsAre("https://a.example/", "ftp://a.example", "MAILTO:a@b.example"));
  EXPECT_EQ(tree->CursorAt(PlaceOf(Node("Shows"))), crHandPoint);
  // In the focused tree the selected label is drawn in the selection's colours; the link's blue
  // returns once the focus is elsewhere.
  EXPECT_EQ(Pixels("Shows", clBlue), 0);
  other->SetFocus();
  EXPECT_GT(Pixels("Shows", clBlue), 20);
}

TEST_F(TreeView, ColoursOfTheSelection) {
  TypeKey(VK_DOWN);
  EXPECT_GT(Pixels("Horses", clHighlight), 300);
  other->SetFocus();
  EXPECT_EQ(Pixels("Horses", clHighlight) + Pixels("Horses", clBtnFace), 0);
  // This replaces the whole option set, not just adds to it, so the selection now stays visible
  // without the focus, across the full row.
  tree->SetOptions({tvoRowSelect});
  EXPECT_GT(Pixels("Horses", clBtnFace, true), 3000);
  // A selection in the tree's own background colour could not be seen, so gray takes its place.
  tree->SetInactiveFocusColor(tree->Color());
  EXPECT_GT(Pixels("Horses", clGray, true), 3000);
  // The brush set for Shows must not carry over to other rows, which the count of zero for Classes
  // confirms.
  tree->OnCalcNodeAttributes = [&](TfcCustomTreeView*, TfcTreeNode* node, TfcItemStates) {
    if (node->Text() == "Shows") tree->Canvas().Brush = {clRed};
  };
  EXPECT_GT(Pixels("Shows", clRed), 300);
  EXPECT_EQ(Pixels("Classes", clRed), 0);
}

TEST_F(TreeView, ImagesTakeTheirRoom) {
  const int plain = Node("Shows").DisplayRect(true).Left;
  tree->SetImages(Pictures({clRed, clLime}));
  tree->SetStateImages(Pictures({clBlack, clAqua}));
  With({tvoRowSelect});
  Node("Horses").SetSelectedIndex(1);
  // Classes shows its ordinary image 0 in red and state image 1 in aqua, 16 by 16 pixels each, so
  // 256 + 256 = 512.
  Node("Classes").SetStateIndex(1);
  Node("Shows").SetImageIndex(-2);
  TypeKey(VK_DOWN);
  EXPECT_EQ(Pixels("Horses", clLime, true), 256);
  EXPECT_EQ(Pixels("Classes", clRed, true) + Pixels("Classes", clAqua, true), 512);
  // An image index of -2 gives up the image's room as well: 16 pixels and a gap of one.
  EXPECT_EQ(Node("Shows").DisplayRect(true).Left, Node("Horses").DisplayRect(true).Left - 17);
  tree->StateImages()->Delete(1);
  PictureOf(*tree);
  EXPECT_EQ(tree->StateImages()->Count(), 0);
  // The list is freed while the tree still uses it. The tree must let go of it and move the labels
  // back; Horses and Shows are on one level, so the place measured on Shows holds for both.
  tree->Images()->Free();
  EXPECT_EQ(Node("Horses").DisplayRect(true).Left, plain);
}

TEST_F(TreeView, ATextThatIsCutOffGetsAHintWhichLetsClicksThrough) {
  Node("Classes").SetText("Short Stirrup Equitation over Fences and on the Flat");
  // Item counts closed branches too: Horses 0, Biscuit 1, Star 2, Classes 3.
  TfcTreeNode& wide = *tree->Items().Item(3);
  MoveMouseTo(Node("Horses"));
  EXPECT_FALSE(Hint());
  MoveMouseTo(wide);
  ASSERT_TRUE(Hint());
  EXPECT_EQ(Hint()->Caption(), wide.Text());
  // The hint lies over the label and must pass both presses on, so that they select the node and,
  // as a double click, open it.
  ClickMouse();
  ClickMouse();
  EXPECT_TRUE(wide.Selected() && wide.Expanded());
  // Sixteen ticks of 250 ms leave the hint up, and the seventeenth takes it away although the
  // mouse has not moved.
  clock.Advance(16 * 250);
  EXPECT_TRUE(Hint());
  clock.Advance(250);
  EXPECT_FALSE(Hint());
  MoveMouseTo(Node("Horses"));
  MoveMouseTo(wide);
  // This point is on the form but outside the tree, so the next tick must find the mouse gone.
  MoveMouse(*form, 300, 200);
  clock.Advance(250);
  EXPECT_FALSE(Hint());
}

TEST_F(TreeView, AScreenReaderFindsTheVisibleRows) {
  // Selecting Star opens Horses, which makes five rows: Horses, Biscuit, Star, Classes and Shows.
  // Levels count from 0, so Star is on level 1.
  tree->SetSelected(&Node("Star"));
  ASSERT_EQ(tree->AccessibleItemCount(), 5);
  const TAccessibleItem item = tree->AccessibleItem(2);
  EXPECT_TRUE(item.Text == "Star" && item.Role == rlTreeItem && item.Selected && item.Focused);
  EXPECT_EQ(tree->AccessibleItem(2).Level, 1);
  EXPECT_TRUE(tree->AccessibleItem(0).Expanded && tree->AccessibleItem(3).Expandable &&
              !tree->AccessibleItem(3).Expanded);
  tree->ChooseAccessibleItem(4);
  EXPECT_EQ(Selected(), "Shows");
}

TEST_F(TreeView, EachOfTheseShows) {
  tree->SetImages(Pictures({clRed, clLime}));
  tree->Images()->Overlay(1, 1);
  Node("Shows").SetCheckKind(ckCheckBox);
  // The changes add up, and each is compared with the picture just before it. So the line colour
  // comes before the lines are switched off, and the check box was set up before the loop.
  const std::function<void()> changes[] = {
      [&] { With({tvoFlatCheckBoxes}); },
      [&] { With({tvoExpandButtons3D}); },
      [&] { With({tvoHotTrack}), MoveMouseTo(Node("Classes")); },
      [&] { Node("Shows").SetGrayed(true); },
      [&] { Node("Horses").SetCut(true); },
      [&] { Node("Classes").SetOverlayIndex(0); },
      [&] { Node("Horses").SetDropTarget(true); },
      [&] { tree->SetLineColor(clBlue); },
      [&] { tree->SetIndent(30); },
      [&] { tree->SetOptions(tree->Options() - TfcTreeViewOptions{tvoShowLines}); },
      [&] { tree->OnGetImageIndex = [](TfcCustomTreeView*, TfcTreeNode* node) { node->SetImageIndex(1); }; },
      [&] { tree->OnDrawText = [](auto*, auto*, const TRect&, TfcItemStates, bool& usual) { usual = false; }; }};
  for (const auto& change : changes) {
    const TBitmap before = PictureOf(*tree);
    change();
    EXPECT_GT(Differences(before, PictureOf(*tree)), 0) << &change - changes;
  }
}

TEST_F(TreeView, TheRightButtonSelectsOnlyWhenAsked) {
  // The handler hears of the node under the mouse in both rounds; only the selection after the
  // colon depends on the setting.
  tree->OnMouseDown = [&](auto*, TfcTreeNode* node, TMouseButton, TShiftState, int, int) { log += node->Text(); };
  MoveMouseTo(Node("Shows"));
  for (bool selects : {false, true}) {
    tree->SetRightClickSelects(selects);
    ClickMouse(mbRight);
    log += ":" + Selected() + " ";
  }
  EXPECT_EQ(log, "Shows:- Shows:Shows ");
}

TEST_F(TreeView, HandlersThatDeleteAndMoveAtRandomDoNoHarm) {
  // A fixed seed repeats the same sequence of numbers in each run, so a failing step can be found
  // again.
  std::mt19937 random(9);
  TfcTreeNodes& nodes = tree->Items();
  const auto below = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  const auto meddle = [&](auto&&...) {
    // The count is tested first because below(0) would divide by zero. Beyond that, about one call
    // in five does something.
    if (!nodes.Count() || below(5)) return;
    TfcTreeNode *node = nodes.Item(below(nodes.Count())), *second = nodes.Item(below(nodes.Count()));
    switch (below(4)) {
      case 0: return node->Delete();
      // Both nodes are drawn independently, so a node may be asked to move to itself or into its
      // own branch.
      case 1: return node->MoveTo(second, static_cast<TfcNodeAttachMode>(below(6)));
      case 2: return node->SetSelected(true);
      default: return node->Collapse(false);
    }
  };
  tree->OnChanging = tree->OnExpanding = tree->OnCollapsing = tree->OnEditing = meddle;
  tree->OnChange = tree->OnExpanded = tree->OnCollapsed = tree->OnDeletion = tree->OnToggleCheckbox = meddle;
  tree->OnMouseDown = tree->OnMouseUp = meddle;
  tree->OnEdited = meddle;
  tree->OnCalcNodeAttributes = meddle;
  tree->MultiSelectAttributes().SetMultiSelectLevel(-1);
  With({tvoEditText, tvoHotTrack});
  constexpr int keys[] = {VK_UP, VK_DOWN, VK_LEFT, VK_RIGHT, VK_END, VK_NEXT, VK_SPACE, VK_F2, VK_RETURN, 'S'};
  for (int step = 0; step < 2000; ++step) {
    // The handlers keep deleting, so the tree is refilled before it runs empty.
    if (nodes.Count() < 8) Plant(nodes, Stable);
    if (step % 100 == 0) {
      tree->SetAutoExpand(below(2));
      tree->MultiSelectAttributes().SetEnabled(below(2));
      tree->SetOptions(below(2) ? tree->Options() + TfcTreeViewOptions{tvoExpandButtons3D}
                                : tree->Options() - TfcTreeViewOptions{tvoExpandButtons3D});
    }
    MoveMouse(*tree, below(120), below(100));
    // The bound of 10 must match the number of keys in the array.
    below(2) ? TypeKey(keys[below(10)]) : ClickMouse(mbLeft, below(3) ? TShiftState{} : Shift);
    // Painting runs OnCalcNodeAttributes, so nodes also disappear in the middle of a paint.
    if (step % 10 == 0) PictureOf(*tree);
    int count = 0;
    // Walking the links must meet as many nodes as the collection counts, which a half-done move
    // or delete would upset.
    for (TfcTreeNode* node = nodes.GetFirstNode(); node; node = node->GetNext()) ++count;
    ASSERT_EQ(count, nodes.Count()) << step;
    for (TfcTreeNode* node : tree->MultiSelectList()) ASSERT_TRUE(node->InTree() && node->MultiSelected()) << step;
  }
  // OnDeletion is still set, so the handler goes on meddling while the tree is taken down.
  tree->Free();
}

TEST_F(TreeView, ASelectedNodeIsAskedForBothImages) {
  tree->SetSelected(&Node("Shows"));
  tree->OnGetImageIndex = [](TfcCustomTreeView*, TfcTreeNode* node) { node->SetImageIndex(1); };
  // A selected index of -1 falls back on the ordinary image, so the lime image 1 is painted only
  // if both handlers were asked.
  tree->OnGetSelectedIndex = [](TfcCustomTreeView*, TfcTreeNode* node) { node->SetSelectedIndex(-1); };
  With({tvoRowSelect});
  tree->SetImages(Pictures({clRed, clLime}));
  EXPECT_EQ(Pixels("Shows", clLime, true), 256);
}

TEST_F(TreeView, TellsOfItsNodesWhenItIsFreed) {
  tree->Items().Clear();
  Plant(tree->Items(), "Horses( Star )");
  // Set after clearing and planting, so the log holds just what freeing reports: the child first,
  // then its parent.
  tree->OnDeletion = Note("");
  tree->Free();
  EXPECT_EQ(log, "Star Horses ");
}

TEST_F(TreeView, AHandlerMayFreeTheTree) {
  tree->SetAutoExpand(true);
  tree->MultiSelectAttributes().SetEnabled(true);
  tree->OnChange = [](TfcCustomTreeView* sender, TfcTreeNode*) { sender->Free(); };
  ClickOn("Shows");
  // The pointer held by the fixture dangles by now, so the form is asked by name.
  EXPECT_EQ(form->FindComponent("Tree"), nullptr);
}

}  // namespace
