#include "platform/widgets/list_box.h"

#include <gtest/gtest.h>

#include "platform/ui/testing.h"

namespace {

struct List : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TListBox* list = nullptr;
  std::string clicks;
  void SetUp() override {
    list = new TListBox(form.get());
    list->SetParent(form.get());
    list->SetBounds(10, 10, 120, 4 * 18 + 2);
    for (const char* name : {"Biscuit", "Clover", "Cocoa", "Domino", "Star", "Thunder"}) list->Items().Add(name);
    list->OnClick = [this](TObject*) { clicks += std::to_string(list->ItemIndex()); };
    form->Show();
    list->SetFocus();
  }
};

TEST_F(List, KeysMoveAndReport) {
  for (int key : {VK_DOWN, VK_DOWN, VK_NEXT, VK_END, VK_UP, VK_HOME, VK_HOME}) TypeKey(key);
  EXPECT_EQ(clicks, "013540") << "what changes nothing reports nothing";
  TypeKey(VK_END);
  EXPECT_EQ(list->TopIndex(), 2);
}

TEST_F(List, CodeChoosesSilently) {
  list->SetItemIndex(5);
  EXPECT_EQ(list->SelectString(-1, "STA"), 4);
  EXPECT_EQ(list->SelectString(4, "c"), 1) << "round the end";
  EXPECT_EQ(list->SelectString(1, "c"), 2);
  EXPECT_EQ(list->SelectString(2, "nobody"), -1);
  EXPECT_EQ(list->ItemIndex(), 2);
  EXPECT_EQ(clicks, "");
}

TEST_F(List, TypedLettersSearch) {
  TTestClock clock;
  TypeText("c");
  TypeText("c");
  clock.Advance(2000);
  TypeText("co");
  EXPECT_EQ(clicks, "1212") << "the next with the letter, and from there on to the word";
  clock.Advance(2000);
  TypeText("st");
  EXPECT_EQ(list->ItemIndex(), 4);
}

TEST_F(List, TheThumbStaysWhereItIsHeld) {
  TTestClock clock;
  for (int i = 0; i < 40; ++i) list->Items().Add("Horse");
  list->SetHeight(200);
  const int bar = list->ClientWidth() + 7;
  MoveMouse(*list, bar, TMetrics::ScrollBar + 5);
  PressMouse();
  MoveMouse(*list, bar, 190);
  const int top = list->TopIndex();
  EXPECT_GT(top, 30);
  clock.Advance(2000);
  ReleaseMouse();
  EXPECT_EQ(list->TopIndex(), top);
}

TEST_F(List, MousePressDragAndRelease) {
  MoveMouse(*list, 20, 5);
  PressMouse();
  EXPECT_EQ(list->ItemIndex(), 0);
  MoveMouse(*list, 20, 40);
  EXPECT_EQ(list->ItemIndex(), 2);
  EXPECT_EQ(clicks, "");
  ReleaseMouse();
  EXPECT_EQ(clicks, "2");
  EXPECT_EQ(list->ItemAtPos({20, 71}), 3);
  EXPECT_EQ(list->ItemAtPos({20, 72}), -1);
}

TEST_F(List, DropDownWorksWithoutFocus) {
  auto* edit = new TListBox(form.get());  // whoever has the focus meanwhile
  edit->SetParent(form.get());
  edit->SetFocus();
  auto* drop = new TListBox(form.get());
  for (const char* name : {"One", "Two", "Three"}) drop->Items().Add(name);
  drop->SetBounds(0, 0, 100, 3 * 18 + 2);
  int chosen = -1;
  drop->OnMouseUp = [&](TObject*, TMouseButton, TShiftState, int, int) { chosen = drop->ItemIndex(); };
  drop->ShowFloating({300, 200});
  drop->HandleKey(VK_DOWN, {});
  EXPECT_EQ(drop->ItemIndex(), 0);
  EXPECT_EQ(PictureOf(*drop).Pixel(90, 10), ColorToRGB(clHighlight)) << "as if it had the focus";
  MoveMouse({350, 200 + 30});
  ClickMouse();
  EXPECT_EQ(chosen, 1);
  EXPECT_TRUE(edit->Focused());
}

TEST_F(List, SeveralRowsWithCtrlAndShift) {
  list->SetMultiSelect(true);
  auto chosen = [&] {
    std::string rows;
    for (int i = 0; i < list->Count(); ++i)
      if (list->Selected(i)) rows += std::to_string(i);
    return rows;
  };
  auto click = [&](int row, TShiftState keys) {
    MoveMouse(*list, 20, row * 18 + 5);
    ClickMouse(mbLeft, keys);
  };
  click(0, {});
  click(2, Ctrl);
  EXPECT_EQ(chosen(), "02");
  click(0, Ctrl);
  EXPECT_EQ(chosen(), "2");
  click(1, {});
  click(3, Shift);
  EXPECT_EQ(chosen(), "123");
  TypeKey(VK_UP, Shift);
  EXPECT_EQ(chosen(), "12");
}

TEST_F(List, SortedAndOwnerDrawn) {
  list->Items().Add("Amber");
  list->SetSorted(true);
  EXPECT_EQ(list->Items()[0], "Amber");
  std::string drawn;
  list->OnDrawItem = [&](TObject*, TCanvas&, int index, const TRect& rect, TOwnerDrawState state) {
    drawn += std::to_string(index) + (state.Has(odSelected) ? "*" : "");
    EXPECT_EQ(rect.Height(), 18);
  };
  list->SetItemIndex(1);
  PictureOf(*list);
  EXPECT_EQ(drawn, "01*23") << "only what shows";
}

TEST_F(List, LosesItsChoiceWithTheRow) {
  list->SetItemIndex(5);
  list->Items().Delete(5);
  EXPECT_EQ(list->ItemIndex(), -1);
  list->Items().Clear();
  TypeKey(VK_DOWN);
  TypeText("a");
  EXPECT_EQ(list->ItemIndex(), -1);
}

}  // namespace
