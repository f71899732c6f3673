#include "controls/graphic/combos/color_list.h"

#include <gmock/gmock.h>

#include "platform/ui/testing.h"

namespace {

struct ColorList : testing::Test {
  TOwned<TForm> form{new TForm(nullptr)};
  TfcColorList& list = *new TfcColorList(form.get());

  ColorList() {
    form->SetBounds(0, 0, 300, 300);
    list.SetParent(form.get());
    list.SetBounds(10, 10, 150, 130);
    form->Show();
  }
  ~ColorList() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }
  std::string Names() {
    std::string names;
    for (int i = 0; i < list.Count(); ++i) names += (i ? " " : "") + list.ItemName(i);
    return names;
  }
  void Add(TfcColorListBoxOptions options) { list.SetOptions(list.Options() + options); }
};

TEST_F(ColorList, SortsInEachOfItsOrders) {
  const std::pair<TfcSortByOption, const char*> orders[] = {
      {csoByRGB, "Yellow Olive Green Lime Teal Aqua Blue Navy Fuchsia Purple Red Maroon Black Gray Silver White"},
      {csoByName, "Aqua Black Blue Fuchsia Gray Green Lime Maroon Navy Olive Purple Red Silver Teal White Yellow"},
      {csoNone, "Black Maroon Green Olive Navy Purple Teal Gray Silver Red Lime Yellow Blue Fuchsia Aqua White"}};
  list.SetSelectedColor(clNavy);
  for (const auto& [order, names] : orders) {
    list.SetSortBy(order);
    EXPECT_EQ(Names(), names);
    EXPECT_EQ(list.Items()[list.ItemIndex()], "Navy=800000");
  }
  list.SetSortBy(csoByIntensity);
  EXPECT_THAT(Names(), testing::MatchesRegex("((Maroon|Green|Navy) ){3}.* Black Gray Silver White"));

  list.SetSortBy(csoByName);
  Add({ccoShowSystemColors, ccoShowColorNone, ccoGroupSystemColors});
  ASSERT_EQ(list.Count(), 42);
  EXPECT_EQ(list.Items()[0], "=1FFFFFFF");
  EXPECT_EQ(list.AccessibleItem(0).Text, "None");
  EXPECT_EQ(list.AccessibleItem(16).Text, "Yellow");
  EXPECT_EQ(list.Items()[41], "WindowText=80000008");
}

TEST_F(ColorList, LeavesOutCustomColoursThatAreTakenOrMalformed) {
  Add({ccoShowCustomColors});
  list.CustomColors().SetText("RED=010203\nRuby=0000FF\nBay= 2A4B8C \nOdd=12xx\nBare\nHuge=123456789AB");
  EXPECT_THAT(Names(), testing::EndsWith("White Bay"));
  EXPECT_EQ(list.GetItemColor(16), 0x2A4B8Cu);
  list.SetTopIndex(99);
  EXPECT_GT(CountPixels(PictureOf(list), static_cast<TColor>(0x2A4B8C)), 100);
}

TEST_F(ColorList, GivesAnUnlistedColourAnEntryThatStays) {
  list.SetSelectedColor(RGB(255, 128, 0));
  Add({ccoShowGreyScale});
  list.SetGreyScaleIncrement(0);
  list.SetGreyScaleIncrement(256);
  EXPECT_EQ(list.Items()[list.ItemIndex()], "RGB: 255, 128, 0=0080FF");
  EXPECT_EQ(list.Items()[17], "Grey1=0a0a0a") << "black is there already";
  EXPECT_EQ(list.Count(), 42);
  list.SetSelectedColor(RGB(10, 10, 10));
  EXPECT_EQ(list.ItemName(list.ItemIndex()), "RGB: 10, 10, 10");

  list.OnAddNewColor = [](TObject*, TColor color, std::string& name, bool& accept) {
    if (color == RGB(1, 2, 3)) name = "Dun";
    accept = color != RGB(1, 1, 2);
  };
  list.SetSelectedColor(RGB(1, 1, 2));
  EXPECT_EQ(list.SelectedColor(), clNullColor);
  list.SetSelectedColor(RGB(1, 2, 3));
  list.FillColors();
  EXPECT_EQ(list.ItemName(list.ItemIndex()), "Dun");
  list.SetSelectedColor(clNullColor);
  EXPECT_EQ(list.ItemIndex(), -1);
}

TEST_F(ColorList, IsChosenFromByKeyAndMouse) {
  list.OnFilterColor = [](TObject*, TColor color, const std::string&, bool& accept) { accept = color != clMaroon; };
  list.FilterColors();
  int clicks = 0;
  list.OnClick = [&](TObject*) { ++clicks; };
  Click(list, 40, 20);
  EXPECT_EQ(list.SelectedColor(), clGreen);
  TypeKey(VK_DOWN);
  EXPECT_EQ(list.SelectedColor(), clOlive);
  TypeText("bl");
  EXPECT_EQ(list.SelectedColor(), clLime) << "letters do not add up";
  EXPECT_EQ(clicks, 4);
}

TEST_F(ColorList, PlacesSwatchAndName) {
  list.SetColorWidth(20);
  const auto maroon_in = [&](int left, int right) {
    return CountPixels(PictureOf(list), TRect{left, 16, right, 32}.Moved(1, 1), clMaroon);
  };
  const int width = list.ClientWidth();
  EXPECT_EQ(maroon_in(2, 22), 18 * 10);
  list.SetColorAlignment(taRightJustify);
  EXPECT_EQ(maroon_in(width - 22, width - 2), 18 * 10);
  list.SetOptions({ccoShowStandardColors});
  EXPECT_EQ(maroon_in(0, width), (width - 6) * 10);
}

TEST_F(ColorList, StandsInColumns) {
  list.SetBounds(10, 10, 202, 4 * 16 + 2 + TMetrics::ScrollBar);
  list.SetColumns(2);
  Click(list, 150, 20);
  EXPECT_EQ(list.SelectedColor(), clPurple);
  TypeKey(VK_RIGHT);
  EXPECT_EQ(list.SelectedColor(), clRed);
  EXPECT_EQ(list.TopIndex(), 4);
  EXPECT_EQ(list.ItemRect(9), TRect::Of(100, 16, 100, 16));
  EXPECT_GT(CountPixels(PictureOf(list), {100, 48, 200, 66}, clYellow), 100);
  list.SetColumns(4);
  EXPECT_EQ(list.TopIndex(), 0);
  EXPECT_EQ(list.ClientHeight(), list.Height() - 2) << "all fit, so there is no bar";

  list.SetMultiSelect(true);
  list.SetExtendedSelect(false);
  for (const int y : {4, 20, 36, 20}) Click(list, 5, y);
  TypeKey(VK_END);
  for (int i = 0; i < list.Count(); ++i) EXPECT_EQ(list.Selected(i), i == 0 || i == 2) << i;
}

}  // namespace
