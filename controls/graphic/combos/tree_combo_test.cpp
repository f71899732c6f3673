/*
 * Drives the tree combo and the font combo on a shown form with simulated keys and mouse, and
 * judges them by their text, their tree and a log of close-ups. A fixture template builds the
 * form, the combo and an edit that can take the focus; the derived fixtures add nodes and a table,
 * or a fixed set of font families. Tests move the clock on by hand where scrolling, hints or
 * double clicks depend on time. The log gathers over a test, so an expected string holds the whole
 * run in order.
 */
#include <gmock/gmock.h>

#include "controls/graphic/combos/font_combo.h"
#include "controls/graphic/tree/tree_testing.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/refusal.h"

namespace {

template <class TCombo>
struct TComboTest : testing::Test {
  TTestClock clock;
  std::string log;  // outlives the form, whose end closes an open list
  TOwned<TForm> form{new TForm(nullptr)};
  TCombo& combo = *new TCombo(form.get());
  TfcPopupTreeView& tree = combo.TreeView();
  TEdit& other = *new TEdit(form.get());

  TComboTest() {
    form->SetBounds(20, 20, 400, 300);
    combo.SetParent(form.get());
    combo.SetBounds(10, 10, 200, 26);
    other.SetParent(form.get());
    other.SetBounds(250, 10, 100, 26);
    combo.OnCloseUp = [this](TObject*, bool select) { log += (select ? "take " : "leave ") + combo.Text() + " "; };
    form->Show();
    combo.SetFocus();
  }
  // This body runs before the members are destroyed, so left-over errors are looked for while the
  // form still stands.
  ~TComboTest() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }

  TfcTreeNode& Node(const char* text) { return *tree.Items().FindNode(text); }
  void Keys(std::initializer_list<int> keys) {
    for (int key : keys) TypeKey(key);
  }
  void OpenByMouse() {
    // Keeps this click from joining an earlier one as a double click.
    clock.Advance(1000);
    Click(combo, combo.ClientWidth() - 6, 10);
    Settle();
  }
};

// --- The tree combo -------------------------------------------------------------------------------------------

struct TreeCombo : TComboTest<TfcCustomTreeCombo> {
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());

  TreeCombo() {
    Plant(tree.Items(), Stable);
    combo.SetStyle(csDropDownList);
  }
  void Bar(const char* text) { dynamic_cast<TfcTreeComboTreeNode&>(Node(text)).SetSelectable(false); }
  // Gives the table one record with this value, and connects the combo last, when the table is
  // already open.
  void Bind(const char* value) {
    table.FieldDefs().Add({"Code", ftString, 20});
    table.AddRecord({value});
    table.Open();
    auto* source = new TDataSource(form.get());
    source->SetDataSet(&table);
    combo.SetDataField("Code");
    combo.SetDataSource(source);
  }
};

TEST_F(TreeCombo, OpensExpandedAndEscapeGoesBack) {
  TypeKey(VK_F4);
  EXPECT_TRUE(Node("Pleasure").IsVisible() && !tree.Selected() && tree.TopItem() == &Node("Horses"));
  EXPECT_EQ(tree.ClientHeight(), 8 * tree.ItemHeight());
  // Down twice passes Horses and reaches Biscuit. Page Down later shows Fair in the combo at once,
  // but Escape restores the text before OnCloseUp runs, so the log ends in Biscuit.
  Keys({VK_DOWN, VK_DOWN, VK_RETURN, VK_F4, VK_NEXT});
  EXPECT_EQ(combo.Text(), "Fair");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(log, "take Biscuit leave Biscuit ");
  EXPECT_TRUE(Node("Biscuit").Selected() && combo.ChosenNode() == &Node("Biscuit"));
}

TEST_F(TreeCombo, KeysPassOverWhatCannotBeChosen) {
  combo.LeavesOnly = true;
  Bar("Star");
  combo.OnCanSelectNode = [](TObject*, TfcTreeNode* node, bool& accept) { accept = node->Text() != "Fair"; };
  // The comma sends the key before the text is read. With Star barred, the second Down goes from
  // Biscuit to Jumper; with Fair refused, End stops at Pleasure. A key that finds no further node
  // leaves the text alone, as Down at Pleasure does.
  for (int key : {VK_DOWN, VK_DOWN, VK_END, VK_DOWN, VK_UP, VK_HOME, VK_UP}) TypeKey(key), log += combo.Text() + " ";
  EXPECT_EQ(log, "Biscuit Jumper Pleasure Pleasure Hunter Biscuit Biscuit ");
  TypeText("s");
  EXPECT_EQ(combo.Text(), "Biscuit");
  // From Jumper, Down leads to Hunter; from the user's last choice, Biscuit, it would lead to
  // Jumper again.
  combo.SetText("Jumper");
  TypeKey(VK_DOWN);
  EXPECT_EQ(combo.Text(), "Hunter") << "from what the program has set";
}

TEST_F(TreeCombo, TypingCompletes) {
  int changes = 0;
  combo.OnSelectionChange = [&](TObject*) { ++changes; };
  TypeText("fl");
  EXPECT_EQ(combo.Text() + "|" + combo.SelText(), "Flat|at");
  // No node begins with flx, so the x is refused. Backspace shortens the typed part from fl to f,
  // and e makes it fe, which finds Fences.
  TypeText("x");
  TypeKey(VK_BACK);
  TypeText("e");
  EXPECT_EQ(combo.Text() + "|" + combo.SelText(), "Fences|nces") << "round the end";
  EXPECT_EQ(changes, 3);
  // In the list style cut, Delete and paste leave the text alone, until SetAllowClearKey lets
  // Delete empty it.
  combo.SelectAll();
  combo.CutToClipboard();
  TypeKey(VK_DELETE);
  combo.SetSelection(0, 0);
  combo.PasteFromClipboard();
  EXPECT_EQ(combo.Text(), "Fences");
  combo.SetAllowClearKey(true);
  TypeKey(VK_DELETE);
  EXPECT_TRUE(combo.Text().empty() && !tree.Selected());
}

TEST_F(TreeCombo, AFreeTextTypedWithTheListOpenStays) {
  combo.SetStyle(csDropDown);
  TypeKey(VK_F4);
  TypeText("Stirrup");
  TypeKey(VK_RETURN);
  EXPECT_EQ(log, "take Stirrup ");
  EXPECT_EQ(combo.ChosenNode(), nullptr);
}

TEST_F(TreeCombo, ATextWithoutANodeDoesNotEmptyTheField) {
  combo.ValueSource = tvsExtraText;
  combo.SetStyle(csDropDown);
  Node("Star").ExtraText = "H2";
  Bind("H2");
  combo.SelectAll();
  // The combo keeps this text although no node has it, but there is no ExtraText to store for it.
  // So Post throws until Escape brings back Star, and H2 is then still in the field.
  TypeText("Stirrup");
  other.SetFocus();
  EXPECT_EQ(ShownHint(), "'Stirrup' is not in the list.");
  EXPECT_THROW(table.Post(), EDatabaseError);
  EXPECT_FALSE(TextsFit(*form));
  EXPECT_EQ(combo.Text(), "Stirrup");
  TypeKey(VK_ESCAPE);
  table.Post();
  EXPECT_EQ(combo.Field()->AsString() + combo.Text(), "H2Star");
}

TEST_F(TreeCombo, ByMouse) {
  Bar("Horses");
  Node("Star").SetCheckKind(ckCheckBox);
  OpenByMouse();
  // Three clicks that leave the list open: Horses is barred, the state icon toggles the check, and
  // the button collapses Classes.
  for (auto [text, part] : {std::pair{"Horses", htOnLabel}, {"Star", htOnStateIcon}, {"Classes", htOnButton}}) {
    MoveMouseTo(Node(text), part);
    ClickMouse();
  }
  EXPECT_TRUE(combo.IsDroppedDown() && Node("Star").Checked() && !Node("Classes").Expanded());
  MoveMouseTo(Node("Fair"), htOnRight);
  EXPECT_TRUE(Node("Fair").Selected());
  ClickMouse();
  OpenByMouse();
  MoveMouseTo(Node("Hunter"));
  Click(other);
  EXPECT_EQ(log, "take Fair leave Fair ");
}

TEST_F(TreeCombo, AHandThatTremblesAtTheListsEdgeChoosesNothing) {
  // A press this near the lower edge has the list opening right beneath the mouse. The release
  // after a move of one pixel inside it must not count as a choice; the later full click does.
  MoveMouse(combo, 50, combo.ClientHeight() - 2);
  PressMouse();
  Settle();
  MoveMouse(tree, 50, 2);
  MoveMouse(tree, 50, 3);
  ReleaseMouse();
  EXPECT_TRUE(combo.IsDroppedDown());
  MoveMouseTo(Node("Star"));
  ClickMouse();
  EXPECT_EQ(log, "take Star ");
}

TEST_F(TreeCombo, ADragBelowTheListScrollsAndItsReleaseChooses) {
  MoveMouse(combo, combo.ClientWidth() - 6, 10);
  PressMouse();
  Settle();
  MoveMouseTo(Node("Biscuit"));
  MoveMouseTo(Node("Star"));
  MoveMouseTo(Node("Hunter"));
  // Below the tree with the button held, the selection runs on from Hunter as the clock advances,
  // and the release takes the node reached.
  MoveMouse(tree, 20, tree.Height() + 10);
  clock.Advance(100);
  ReleaseMouse();
  EXPECT_EQ(log, "take Shows ");
  clock.Advance(TMetrics::DoubleClickTime);

  MoveMouse(combo, combo.ClientWidth() - 6, 10);
  PressMouse();
  Settle();
  MoveMouseTo(Node("Star"));
  MoveMouseTo(Node("Hunter"));
  // Now the mouse is beyond the right edge too, and the release takes nothing: the log gains only
  // a leave, with Shows kept.
  MoveMouse(tree, tree.Width() + 20, tree.Height() + 10);
  clock.Advance(100);
  ReleaseMouse();
  Click(other);
  EXPECT_EQ(log, "take Shows leave Shows ") << "away from it again";
}

TEST_F(TreeCombo, AFieldHoldsTheExtraText) {
  combo.ValueSource = tvsExtraText;
  Node("Star").ExtraText = "H2";
  Node("Jumper").ExtraText = "C1";
  Bind("h2");
  EXPECT_EQ(combo.Text(), "Star");
  OpenByMouse();
  MoveMouseTo(Node("Jumper"));
  ClickMouse();
  table.Post();
  EXPECT_EQ(combo.Field()->AsString() + combo.Text(), "C1Jumper");
  Keys({VK_F4, VK_UP, VK_ESCAPE});
  table.Post();
  EXPECT_EQ(combo.Field()->AsString(), "C1");
}

TEST_F(TreeCombo, ACopyForACellShowsTheNodesText) {
  combo.ValueSource = tvsExtraText;
  Node("Star").ExtraText = "H2";
  Bind("");
  const auto cell = [&](const std::string& value) {
    TBitmap picture(100, 20);
    combo.PaintCopy(*picture.Canvas(), {0, 0, 100, 20}, {&value});
    return picture;
  };
  // H2 is painted as Star, its node's text. The values Star and H3 belong to no node and are
  // painted as they stand.
  EXPECT_EQ(Differences(cell("H2"), cell("Star")), 0);
  EXPECT_GT(Differences(cell("H2"), cell("H3")), 0);
}

TEST_F(TreeCombo, AValueThatNoNodeHasSurvivesACancelledChoice) {
  combo.ValueSource = tvsExtraText2;
  Bind("old");
  // There is no node to go back to here, so Escape has to restore the text itself, or Post would
  // lose the value.
  Keys({VK_F4, VK_DOWN, VK_ESCAPE});
  table.Post();
  EXPECT_EQ(combo.Field()->AsString(), "old");
  combo.DataSource()->SetAutoEdit(false);
  Keys({VK_DOWN, VK_F4, VK_DOWN, VK_RETURN});
  EXPECT_EQ(combo.Text(), "old");
}

// --- The font combo -------------------------------------------------------------------------------------------

struct TKnownFonts : TfcFontCombo {
  using TfcFontCombo::TfcFontCombo;
  std::vector<TFamily> Families() const override {
    return {{"Serif", cftTrueType}, {"Arial", cftTrueType}, {"", cftTrueType},
            {"Fixed", cftRaster},   {"Apple", cftVector},   {"Line", cftDevice}};
  }
};

struct FontCombo : TComboTest<TKnownFonts> {
  std::string Lines() { return Outline(tree.Items().GetFirstNode()); }
  void Choose(const char* typed) {
    TypeKey(VK_F4);
    TypeText(typed);
    TypeKey(VK_RETURN);
  }
};

TEST_F(FontCombo, ReadsTheFamiliesAlsoWhenItHearsTooLateOfPreLoad) {
  combo.SetPreLoad(true);
  TypeText("ar");
  EXPECT_EQ(combo.GetSelectedFontName(), "Arial");
}

TEST_F(FontCombo, ReadsTheFamiliesWhenTheyAreNeeded) {
  // Gone is not among the families, yet it stays in the recent fonts. Until a key needs the
  // families, the tree holds just these two lines.
  combo.RecentFonts().SetCommaText("Line,Gone");
  combo.OnAddFont = [](TfcCustomFontCombo*, const std::string&, TfcComboFontType type, const TFont&,
                       const TFontMetrics&, bool& accept) { accept = type != cftRaster; };
  EXPECT_EQ(Lines() + combo.GetSelectedFontName(), "Line Gone");
  // Reading the families must put back the cursor it found, not the default one.
  const TBusyCursor cursor(crCross);
  TypeText("ar");
  EXPECT_EQ(Screen().Cursor(), crCross);
  EXPECT_EQ(Lines(), "Line Gone Apple Arial Line Serif");
  EXPECT_EQ(combo.GetSelectedFontName() + "|" + combo.SelText(), "Arial|ial");
  for (int i = 0; i < 6; ++i) log += std::to_string(tree.Items().Item(i)->ImageIndex()) + " ";
  // Line gives 1 in both places, Arial and Serif 0, and Apple, a vector font, -1. Gone, whose type
  // is not known, gets 0.
  EXPECT_EQ(log, "1 0 -1 0 1 0 ");
}

TEST_F(FontCombo, ChoicesGoToTheTop) {
  combo.SetMaxMRU(3);
  // The recent fonts grow to Line Fixed Serif. The second s moves Serif up instead of adding it
  // twice, and Arial then pushes out Fixed, which leaves Arial Serif Line.
  for (const char* typed : {"s", "f", "l", "s", "ar"}) Choose(typed);
  EXPECT_EQ(Lines(), "Arial Serif Line Apple Arial Fixed Line Serif");
  EXPECT_EQ(tree.Selected(), tree.Items().Item(0));
  TypeKey(VK_F4);
  TypeText("l");
  EXPECT_EQ(tree.Selected(), tree.Items().Item(6)) << "typing passes over the recent ones";
  TypeKey(VK_ESCAPE);
  combo.SetSorted(false);
  combo.SetSorted(true);
  // A maximum of 2 drops Line. With -1 the two that are left stay, but no choice is added, so
  // Fixed does not join them.
  combo.SetMaxMRU(2);
  combo.SetMaxMRU(-1);
  Choose("f");
  EXPECT_EQ(Lines(), "Arial Serif Apple Arial Fixed Line Serif");
}

TEST_F(FontCombo, TellsAChoiceFromALook) {
  for (const auto& [key, choice] : {std::pair(VK_F4, false), {VK_TAB, false}, {VK_ESCAPE, false}, {VK_RETURN, true}}) {
    combo.SetText("Serif");
    // Needed on each round, because Tab moves the focus away.
    combo.SetFocus();
    Keys({VK_F4, key});
    EXPECT_EQ(combo.ClosedByChoice(), choice) << key;
  }
}

TEST_F(FontCombo, AChoiceInTheClosedListIsNotedWhenItIsLeft) {
  // The keys pass Apple and Arial and stop at Fixed. Just the font that is there when the focus
  // leaves is noted.
  Keys({VK_DOWN, VK_DOWN, VK_DOWN});
  EXPECT_EQ(combo.RecentFonts().Count(), 0);
  other.SetFocus();
  EXPECT_EQ(combo.RecentFonts().CommaText(), "Fixed");
  combo.SetFocus();
  combo.SetText("Serif");
  Keys({VK_F4, VK_UP, VK_ESCAPE, VK_TAB});
  EXPECT_EQ(combo.RecentFonts().CommaText(), "Fixed") << "she has chosen nothing";
}

TEST_F(FontCombo, ShowsTheSignsWithoutTheirBackground) {
  Choose("s");
  TypeKey(VK_F4);
  for (double scale : {1, 2})
    for (TWinControl* part : std::initializer_list<TWinControl*>{&combo, &tree})
      EXPECT_EQ(CountPixels(PictureOf(*part, scale), clFuchsia, 40), 0) << scale;
  const TBitmap list = PictureOf(tree);
  // A sign is there when not all 224 pixels of the field are white. Row 0 is the recent Serif, so
  // rows 1 to 4 are Apple, Arial, Fixed and Line.
  const auto sign = [&](int row) { return CountPixels(list, TRect::Of(0, row * 18 + 2, 16, 14), clWhite) < 16 * 14; };
  EXPECT_TRUE(!sign(1) && sign(2) && !sign(3) && sign(4)) << "vector, scalable, raster, printer";
  EXPECT_EQ(CountPixels(list, {0, 16, 100, 19}, ColorToRGB(clBtnShadow)), 200) << "the lines under the recent ones";
}

TEST_F(FontCombo, TheHintShowsTheFontUnderTheMouse) {
  OpenByMouse();
  MoveMouseTo(Node("Apple"));
  MoveMouseTo(Node("Arial"));
  EXPECT_FALSE(combo.FontHint().Shown());
  clock.Advance(Application().HintPause);
  ASSERT_TRUE(combo.FontHint().Shown());
  EXPECT_EQ(combo.FontHint().Font().Name() + std::to_string(combo.FontHint().Font().Size()), "Arial12");
  combo.SetImmediateHints(true);
  combo.OnGenerateFontHint = [](TfcCustomFontCombo*, const std::string&, std::string& hint, TFont&) { hint += "!"; };
  MoveMouse(tree.ClientToScreen(PlaceOf(Node("Line")) + TPoint{10, 0}));  // where the first hint is
  EXPECT_TRUE(combo.FontHint().Shown());
  EXPECT_EQ(combo.FontHint().Caption(), "Line!");
  ClickMouse();
  EXPECT_EQ(log, "take Line ");
  EXPECT_FALSE(combo.FontHint().Shown());
}

TEST_F(FontCombo, TheCloseUpHandlerMayMoveTheFocusOrFreeIt) {
  // The combo loses the focus in the middle of closing and must still note the choice, once: one
  // Serif comes from this handler, the other from the recent fonts.
  combo.OnCloseUp = [&](TObject*, bool) { log += combo.GetSelectedFontName(), other.SetFocus(); };
  Choose("s");
  EXPECT_EQ(log + combo.RecentFonts().CommaText(), "SerifSerif");
  combo.SetFocus();
  // After this, combo and tree refer to destroyed objects, so the test ends by looking at the form
  // alone, where the edit is left.
  combo.OnCloseUp = [&](TObject*, bool) { combo.Free(); };
  OpenByMouse();
  MoveMouseTo(Node("Line"));
  ClickMouse();
  EXPECT_EQ(form->Controls().size(), 1u);
}

}  // namespace
