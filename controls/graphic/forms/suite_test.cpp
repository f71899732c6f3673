/*
 * Works the controls of one form together, by keys, by mouse, and by writing the form out and
 * reading it back. The key and the mouse test take different ways to the same choices, which
 * ExpectChosen checks; only the tree node differs and is passed in. The fixture's destructor also
 * fails a test that has left errors behind.
 */
#include <gmock/gmock.h>

#include "controls/graphic/combos/color_combo.h"
#include "controls/graphic/combos/font_combo.h"
#include "controls/graphic/labels/imager.h"
#include "platform/core/description.h"
#include "platform/ui/testing.h"

namespace {

// One form with every control of the suite.
struct GraphicSuite : testing::Test {
  // Declared before the form, so it is still there while the form is destroyed.
  TTestClock clock;
  TOwned<TForm> form{new TForm(nullptr)};
  int turns = 0;

  GraphicSuite() {
    ReadDescription(*form, R"(TForm Book 20 20 726 450 ""
  TfcImageForm Shape 0 0 726 450 "" Picture=openbook
  TfcLabel Title 40 30 100 20 "&Coat" FocusControl=Colour Transparent=yes
  TfcColorCombo Colour 40 56 150 26 "" TabOrder=0
  TfcFontCombo Type 200 56 150 26 "" TabOrder=1
  TfcColorList Colours 40 100 150 130 "" TabOrder=2
  TfcTreeView Tree 200 100 150 130 "" TabOrder=3
  TfcPanel Panel 390 56 280 200 "" TabOrder=4 Frame.Enabled=yes Transparent=yes
    TfcImager Photo 10 10 260 150 "" Picture=openbook DrawStyle=dsProportionalCenter TabStop=yes
    TfcComboButton Turn 10 170 60 23 "&Turn")");
    TfcTreeNodes& nodes = The<TfcTreeView>("Tree").Items();
    nodes.AddChild(nodes.Add(nullptr, "Horses"), "Star");
    nodes.Add(nullptr, "Shows");
    The<TControl>("Turn").OnClick = [this](TObject*) { ++turns; };
    form->Show();
  }
  ~GraphicSuite() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }

  template <class T>
  T& The(const char* name) {
    // The cast is to a reference, so a control of another class raises std::bad_cast.
    return dynamic_cast<T&>(*form->FindComponent(name));
  }
  void ClickAt(TControl& control, int x, int y) {
    // Lets time pass, so that one click and the next are not taken for a double click.
    clock.Advance(1000);
    Click(control, x, y);
    Settle();
  }
  void ExpectChosen(const char* node) {
    EXPECT_EQ(The<TfcColorCombo>("Colour").SelectedColor(), clMaroon);
    auto& type = The<TfcFontCombo>("Type");
    EXPECT_NE(type.Text(), "");
    EXPECT_EQ(type.GetSelectedFontName(), type.Text());
    EXPECT_FALSE(type.IsDroppedDown());
    EXPECT_EQ(The<TfcColorList>("Colours").SelectedColor(), clGreen);
    ASSERT_TRUE(The<TfcTreeView>("Tree").Selected());
    EXPECT_EQ(The<TfcTreeView>("Tree").Selected()->Text(), node);
    EXPECT_TRUE(The<TfcImager>("Photo").Focused());
    EXPECT_EQ(turns, 1);
  }
};

TEST_F(GraphicSuite, IsWorkedByKeys) {
  The<TfcTreeView>("Tree").SetFocus();
  // The C belongs to the label "&Coat", which hands the focus to Colour.
  TypeKey('C', {ssAlt});
  TypeText("m");
  // The Tabs follow TabOrder: from Colour to Type, and after the list there on to Colours.
  for (const int key : {VK_TAB, VK_F4, VK_DOWN, VK_DOWN, VK_TAB}) TypeKey(key);
  TypeText("g");
  // Right opens Horses, so Down reaches its child Star; the last Tab goes on to Photo.
  for (const int key : {VK_TAB, VK_HOME, VK_RIGHT, VK_DOWN, VK_TAB}) TypeKey(key);
  // Presses the button without taking the focus, which ExpectChosen still wants on Photo.
  TypeKey('T', {ssAlt});
  ExpectChosen("Star");
}

TEST_F(GraphicSuite, IsWorkedByMouse) {
  auto& colour = The<TfcColorCombo>("Colour");
  auto& type = The<TfcFontCombo>("Type");
  ClickAt(colour, 138, 10);
  ClickAt(colour.ListBox(), 40, 20);
  ClickAt(type, 138, 10);
  ClickAt(type.TreeView(), 40, 8);
  ClickAt(The<TControl>("Colours"), 40, 36);
  // Nothing has opened Horses here, so the second row is Shows.
  ClickAt(The<TControl>("Tree"), 40, 26);
  ClickAt(The<TControl>("Photo"), 100, 70);
  ClickAt(The<TControl>("Turn"), 10, 10);
  ExpectChosen("Shows");
  // The point lies below the panel, on the bare picture. The form goes from 20, 20 by 30 and 20.
  DragMouse(*form, {500, 330}, {530, 350});
  EXPECT_EQ(form->BoundsRect().TopLeft(), (TPoint{50, 40}));
}

TEST_F(GraphicSuite, ComesBackFromItsDescription) {
  The<TfcColorCombo>("Colour").SetSelectedColor(RGB(1, 2, 3));
  The<TfcColorList>("Colours").SetSelectedColor(clTeal);
  const std::string written = WriteDescription(*form);
  const TOwned<TForm> again(new TForm(nullptr));
  ReadDescription(*again, written);
  // Both texts are compared whole, so a property lost or changed on the way shows up.
  EXPECT_EQ(WriteDescription(*again), written);
  EXPECT_EQ(dynamic_cast<TControl&>(*again->FindComponent("Colour")).Text(), "RGB: 1, 2, 3");
}

}  // namespace
