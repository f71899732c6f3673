/*
 * Drives a radio group on a shown form with typed keys, clicks and direct calls, and checks which
 * button is chosen, which has the focus and what reaches a bound field. The fixture puts the group
 * between two plain buttons, where Tab comes from and goes to, and gathers the group's events in
 * one string so that their order can be compared. Bind ties the group to a table of one record,
 * for the tests that need a field. A choice gets to the field when the focus leaves or the record
 * is posted, so the tests that read it back do one of these first. One test leaves the fixture
 * aside and looks at the pixels of the bare group box.
 */
#include "controls/edit/radio_group.h"

#include <gtest/gtest.h>

#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"

namespace {

struct RadioGroup : testing::Test {
  // Stands before the form and so outlives it: the group's handlers write here.
  std::string heard;
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TButton& before = *new TButton(form.get());
  TwwRadioGroup& group = *new TwwRadioGroup(form.get());
  TButton& after = *new TButton(form.get());

  RadioGroup() {
    TakeErrors();
    form->SetBounds(0, 0, 300, 200);
    before.SetParent(form.get());
    group.SetParent(form.get());
    group.SetBounds(10, 40, 200, 100);
    after.SetParent(form.get());
    after.SetBounds(10, 150, 60, 25);
    for (const char* item : {"Left", "Centre", "Right", "None"}) group.Items().Add(item);
    form->Show();
    before.SetFocus();
    group.OnClick = [this](TObject*) { heard += "click "; };
    group.OnChange = [this](TObject*) { heard += "change "; };
  }
  ~RadioGroup() override { EXPECT_TRUE(TakeErrors().empty()); }

  void Bind(const char* value) {
    table.FieldDefs().Add({"Side", ftString, 10});
    table.AddRecord({value});
    table.Open();
    source.SetDataSet(&table);
    group.SetDataSource(&source);
    group.SetDataField("Side");
  }
  TGroupButton& Button(int index) { return *group.Buttons()[static_cast<std::size_t>(index)]; }
};

TEST_F(RadioGroup, KeepsItsIndexAndColumnsInRange) {
  group.SetItemIndex(10);
  EXPECT_EQ(group.ItemIndex(), 3);
  // A choice made by code raises OnClick too, and before OnChange.
  EXPECT_EQ(heard, "click change ");
  group.SetItemIndex(-5);
  EXPECT_EQ(group.ItemIndex(), -1);
  EXPECT_FALSE(Button(3).Checked());
  group.SetItemIndex(3);
  // The chosen line itself goes, and the index falls back to the new last button.
  group.Items().Delete(3);
  EXPECT_EQ(group.ItemIndex(), 2);
  EXPECT_TRUE(Button(2).Checked());
  for (const auto& [set, got] : {std::pair(0, 1), std::pair(-3, 1), std::pair(40, 16), std::pair(3, 3)}) {
    group.SetColumns(set);
    EXPECT_EQ(group.Columns(), got);
  }
}

TEST_F(RadioGroup, FillsColumnsFromTheTop) {
  // Seven items in three columns need three rows: 0 to 2, 3 to 5, and 6 alone at the top of the
  // last column.
  for (const char* item : {"5", "6", "7"}) group.Items().Add(item);
  group.SetColumns(3);
  EXPECT_EQ(Button(0).Left(), Button(2).Left());
  EXPECT_LT(Button(2).Left(), Button(3).Left());
  EXPECT_EQ(Button(6).Top(), Button(0).Top());
  EXPECT_GT(Button(6).Left(), Button(5).Left());
  for (const TGroupButton* button : group.Buttons()) {
    EXPECT_GT(button->Height(), 15);
    EXPECT_LE(button->Left() + button->Width(), group.Width());
  }
}

TEST_F(RadioGroup, TabGoesThroughItAsOne) {
  group.SetItemIndex(1);
  TypeKey(VK_TAB);
  EXPECT_TRUE(Button(1).Focused());
  TypeKey(VK_TAB);
  EXPECT_TRUE(after.Focused());
  TypeKey(VK_TAB, Shift);
  EXPECT_TRUE(Button(1).Focused());
  TypeKey(VK_TAB, Shift);
  EXPECT_TRUE(before.Focused());
}

TEST_F(RadioGroup, MayBeTheFirstControlOfAForm) {
  form->Hide();
  group.SetItemIndex(2);
  form->SetActiveControl(&group);
  form->Show();
  EXPECT_TRUE(Button(2).Focused());
}

TEST_F(RadioGroup, ArrowsWalkAndTheBlankChooses) {
  group.SetFocus();
  TypeKey(VK_UP);
  EXPECT_TRUE(Button(0).Focused()) << "no way round";
  // With nothing chosen the focus began at button 0. In a single column Down and Right each lead
  // one button on, so it is now at 2.
  TypeKey(VK_DOWN);
  TypeKey(VK_RIGHT);
  EXPECT_EQ(group.ItemIndex(), -1);
  TypeKey(VK_SPACE);
  EXPECT_EQ(group.ItemIndex(), 2);
  EXPECT_EQ(heard, "click change ");
  group.SetArrowsModifySelection(true);
  TypeKey(VK_UP);
  EXPECT_EQ(group.ItemIndex(), 1);
  Click(Button(3));
  EXPECT_EQ(group.ItemIndex(), 3);
}

TEST_F(RadioGroup, StoresValues) {
  group.Values().Add("L");
  group.Values().Add("");
  group.Values().Add("R");
  Bind("R");
  EXPECT_EQ(group.ItemIndex(), 2);
  // A value that comes from the field raises OnChange alone.
  EXPECT_EQ(heard, "change ");
  EXPECT_EQ(group.ValueToDisplayText("L"), "Left");
  EXPECT_EQ(group.ValueToDisplayText("Left"), "");
  Click(Button(1));
  after.SetFocus();
  TField& field = table.FieldByName("Side");
  EXPECT_EQ(field.AsString(), "Centre");
  heard.clear();
  field.SetAsString("other");
  EXPECT_EQ(group.ItemIndex(), -1);
  EXPECT_EQ(heard, "change ");
  field.SetAsString("other");
  EXPECT_EQ(heard, "change ");
}

TEST_F(RadioGroup, AsksBeforeItChanges) {
  Bind("Left");
  source.SetAutoEdit(false);
  Click(Button(2));
  EXPECT_EQ(group.ItemIndex(), 0);
  source.SetAutoEdit(true);
  group.SetReadOnly(true);
  Click(Button(2));
  EXPECT_EQ(group.ItemIndex(), 0);
  group.SetReadOnly(false);
  Click(Button(2));
  EXPECT_EQ(group.ItemIndex(), 2);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(group.ItemIndex(), 0);

  table.FieldByName("Side").OnValidate = [](TField*) { throw EDatabaseError("no"); };
  Click(Button(2));
  // Leaving writes the choice, so the exception of OnValidate comes out of SetFocus and the focus
  // stays. Escape drops the choice, and the same call goes through.
  EXPECT_THROW(after.SetFocus(), EDatabaseError);
  EXPECT_TRUE(group.ContainsFocus());
  TypeKey(VK_ESCAPE);
  after.SetFocus();
  EXPECT_TRUE(after.Focused());
}

TEST_F(RadioGroup, AHandlerMayPostTheChoice) {
  Bind("Left");
  group.OnClick = [this](TObject*) { table.Post(); };
  Click(Button(2));
  EXPECT_EQ(table.FieldByName("Side").AsString(), "Right");
  EXPECT_EQ(group.ItemIndex(), 2);
  group.SetItemIndex(-1);
  table.Refresh();
  EXPECT_EQ(group.ItemIndex(), 2) << "what is stored shows";
}

// What the dataset's handlers leave of the group is all that is looked at again.
TEST_F(RadioGroup, BearsItemsThatChangeUnderAClick) {
  Bind("Left");
  const auto clear = [this] { group.Items().Clear(); };
  // Runs while the click is still being handled, and takes the clicked button's own line away.
  table.BeforeEdit = [&](TDataSet*) { clear(); };
  Click(Button(2));
  EXPECT_EQ(group.ItemIndex(), -1);
  table.Cancel();
  table.BeforeEdit = nullptr;
  int made = 0;
  group.OnCreateRadioButton = [&](TwwCustomRadioGroup*, TwwRadioButton*) {
    // Deletes "One" while the buttons are still being placed; "Two" and "Three" have to remain.
    if (++made == 2) group.Items().Delete(0);
  };
  group.Items().SetCommaText("One,Two,Three");
  EXPECT_EQ(group.Buttons().size(), 2u);
}

TEST(TransparentGroupBox, HasItsBevelsWhereItIsTransparent) {
  TOwned<TForm> form(new TForm(nullptr));
  auto& box = *new TwwCustomTransparentGroupBox(form.get());
  box.SetParent(form.get());
  box.SetBounds(0, 0, 60, 40);
  box.SetColor(clYellow);
  box.SetBorderWidth(2);
  box.SetBevelInner(bvLowered);
  const auto at = [&](int x) { return PictureOf(*form).Pixel(x, 20); };
  EXPECT_EQ(at(1), clYellow);
  EXPECT_FALSE(SameColor(at(0), clBtnHighlight));
  box.SetTransparent(true);
  // From the left: one pixel of raised outer bevel, two of border, one of lowered inner bevel,
  // then the form shows through at 4.
  const TColor from_left[] = {clBtnHighlight, clYellow, clYellow, clBtnShadow, form->Color()};
  for (int x = 0; x < 5; ++x) EXPECT_TRUE(SameColor(at(x), from_left[x])) << x;
  EXPECT_TRUE(SameColor(at(59), clBtnShadow));
}

TEST_F(RadioGroup, DrawsABorderOnlyAroundACaption) {
  // Half way down the left edge, well below the caption's line.
  auto edge = [&] { return SameColor(PictureOf(group).Pixel(0, 60), clBtnShadow); };
  EXPECT_FALSE(edge());
  group.SetCaption("Side");
  EXPECT_TRUE(edge());
  group.SetShowBorder(false);
  EXPECT_FALSE(edge());
}

}  // namespace
