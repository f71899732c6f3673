/*
 * Tests panels and some parts from around them: the frame of a field, a button in a group and a
 * dotted line. Many checks look at pixels, either in a picture of a whole form or on a small
 * bitmap, since borders, frames and transparency are a matter of what gets painted. Every test
 * makes its own controls and shares nothing with the others.
 */
#include "controls/graphic/labels/panel.h"

#include <gtest/gtest.h>

#include "controls/graphic/base/canvas.h"
#include "controls/graphic/combos/color_combo.h"
#include "controls/services/intl.h"
#include "platform/core/description.h"
#include "platform/ui/action.h"
#include "platform/ui/testing.h"

namespace {

TEST(Panel, ShowsItsParentItsFrameOrJustALine) {
  TOwned<TForm> form(new TForm(nullptr));
  ReadDescription(*form, R"(TForm Form 0 0 300 100 "" Color=clLime
  TEdit Outside 200 10 60 26 ""
  TfcPanel Line 150 0 1 100 "" BevelOuter=bvNone BorderStyle=bsSingle Color=clBlack
  TfcPanel Panel 0 0 100 100 "" Color=clRed Frame.NonFocusColor=clBlue
    TEdit Inside 10 20 60 26 "")");
  form->Show();
  auto& panel = dynamic_cast<TfcPanel&>(*form->FindComponent("Panel"));
  const auto at = [&](int x, int y) { return PictureOf(*form).Pixel(x, y); };
  // The line is 1 by 100 and the strip around it is 3 wide, so a count of 100 also shows that it
  // is no wider.
  EXPECT_EQ(CountPixels(PictureOf(*form), {149, 0, 152, 100}, clBlack), 100);
  EXPECT_EQ(at(50, 80), clRed);
  EXPECT_NE(at(0, 50), clRed);
  panel.Frame().SetEnabled(true);
  EXPECT_EQ(at(0, 50), clBlue) << "no bevel, and a line only below";
  EXPECT_NE(at(50, 99), clBlue);
  // Tab takes the focus from Outside to Inside, and the panel goes back from NonFocusColor to its
  // own red.
  TypeKey(VK_TAB);
  EXPECT_EQ(at(50, 80), clRed);
  EXPECT_NE(at(0, 50), clRed);
  panel.SetTransparent(true);
  EXPECT_EQ(at(50, 80), clLime);

  panel.SetAutoSize(true);
  // The edit is 60 by 26 and gets an edge of 1 on each side.
  EXPECT_EQ(panel.BoundsRect(), (TRect{0, 0, 62, 28}));
  panel.Controls()[0]->SetWidth(80);
  EXPECT_EQ(panel.Width(), 82);
}

TEST(Frame, TakesItsSettingsFromEitherSuite) {
  TwwEditFrame theirs(nullptr);
  theirs.SetFocusStyle(efsFrameBump);
  theirs.SetNonFocusColor(clRed);
  TfcEditFrame ours(nullptr);
  ours.Assign(theirs);
  EXPECT_EQ(ours.FocusStyle(), efsFrameBump);
  EXPECT_EQ(ours.NonFocusColor(), clNone) << "it is not enabled";
  EXPECT_THROW(ours.Assign(TFont()), EConvertError);

  const TOwned<TfcColorCombo> combo(new TfcColorCombo(nullptr));
  TOwned<TwwController> first(new TwwController(nullptr)), second(new TwwController(nullptr));
  // The colour is passed on this time, as the source frame is enabled now.
  theirs.SetEnabled(true);
  second->Frame().Assign(theirs);
  combo->SetController(first.get());
  combo->SetController(second.get());
  // The second controller replaces the first, which must drop the combo from its list.
  EXPECT_TRUE(first->ControlList().empty());
  EXPECT_EQ(combo->Frame().NonFocusColor(), clRed);
  EXPECT_EQ(combo->BorderStyle(), bsNone);
  second.reset();
  EXPECT_EQ(combo->Controller(), nullptr);
}

TEST(Frame, IsDrawnForTheStateThatIsAskedFor) {
  const TOwned<TfcPanel> panel(new TfcPanel(nullptr));
  panel->SetBounds(0, 0, 20, 10);
  panel->Frame().SetFocusStyle(efsFrameSingle);
  panel->Frame().SetNonFocusStyle(efsFrameSingle);
  panel->Frame().SetTransparent(true);
  const auto covered = [&](bool focused) {
    // The paper is larger than the 20 by 10 panel, so a line beyond its bounds would show.
    TBitmap paper(30, 30);
    TfcEditFrame::DrawFrameEdge(*panel, panel->Frame(), *paper.Canvas(), focused);
    return RegionOf(paper, clWhite).Bounds();
  };
  EXPECT_EQ(covered(true), (TRect{0, 0, 20, 10}));
  EXPECT_EQ(covered(false), (TRect{0, 9, 18, 10})) << "transparent and open at the right, it is shorter";
}

TEST(ComboButton, ThatItsGroupReleasesUnchecksItsAction) {
  const TOwned<TForm> form(new TForm(nullptr));
  ReadDescription(*form, R"(TForm Form 0 0 100 50 ""
  TAction Walk Checked=yes
  TfcComboButton First 0 0 22 23 "" GroupIndex=1 Action=Walk
  TfcComboButton Second 30 0 22 23 "" GroupIndex=1)");
  form->Show();
  auto& first = dynamic_cast<TfcComboButton&>(*form->FindComponent("First"));
  ASSERT_TRUE(first.Down());
  Click(dynamic_cast<TControl&>(*form->FindComponent("Second")));
  EXPECT_FALSE(first.Down() || first.Action()->Checked());
}

TEST(TreeCanvas, DotsEveryOtherPixel) {
  TBitmap paper(12, 12);
  {
    // The inner block lets go of both canvases before the bitmap is counted.
    const auto whole = paper.Canvas();
    TfcCanvas canvas(*whole);
    canvas.Pen.Color = clRed;
    canvas.DottedLine({1, 10}, {1, 2});
  }
  // From 10 up to 2 there are 9 pixels; every other one, with both ends, makes 5.
  EXPECT_EQ(CountPixels(paper, clRed), 5);
  EXPECT_EQ(paper.Pixel(1, 2), clRed);
}

}  // namespace
