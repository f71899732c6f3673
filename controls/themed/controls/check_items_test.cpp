/*
 * Drives the check box and the radio button as a user would and compares what they report, paint
 * and measure. Each test shows a form from a description, sends it mouse and key input, and checks
 * states, bounds, pixels or the log. Handlers add words to that shared log and TakeLog empties it,
 * so words not yet taken count in the next comparison.
 */
#include "controls/themed/controls/check_items.h"

#include "controls/themed/controls/controls_testing.h"
#include "controls/themed/styles/theme_testing.h"

namespace {

struct CheckItems : TThemedTest {
  // OnClick is set after the form is shown, so nothing that happens while the properties are read
  // gets into the log. Ok is the default button, for the test of Enter.
  TElCheckBox& Box(const std::string& properties) {
    Show("  TButton Ok 200 0 40 25 Default=yes\n  TElCheckBox A 10 10 60 17 " + properties);
    Get<TElCheckBox>("A").OnClick = Note("click");
    return Get<TElCheckBox>("A");
  }
};

TEST_F(CheckItems, ClicksGoRoundTheStates) {
  TTestSounds sounds;
  auto& box = Box(R"("abc" CheckSound="click")");
  box.SetSoundMap(&sounds.map);
  box.SetState(cbGrayed), box.SetChecked(true);
  EXPECT_EQ(TakeLog(), "");
  // Two clicks give two words in the log and two sounds. They take the box from checked to
  // unchecked and back, which is why the first blank below gives cbUnchecked.
  DoubleClick(box);
  EXPECT_EQ(TakeLog() + sounds.Heard(), "click click click click ");
  // The mouse is released below the box, and that is no click.
  DragMouse(box, {5, 5}, {5, 60});
  EXPECT_EQ(TakeLog() + sounds.Heard(), "");
  box.SetAllowGrayed(true);
  for (TCheckBoxState state : {cbUnchecked, cbGrayed, cbChecked, cbUnchecked, cbGrayed}) {
    TypeKey(VK_SPACE);
    EXPECT_EQ(box.State(), state);
  }
  // The fifth blank left the box grayed, a state it cannot keep once AllowGrayed is off.
  box.SetAllowGrayed(false);
  EXPECT_EQ(box.State(), cbUnchecked);
}

TEST_F(CheckItems, AHeldBlankIsOneClick) {
  auto& box = Box(R"("Show tips")");
  box.SetFocus();
  PressKey(VK_SPACE);
  for (int i = 0; i < 4; ++i) RepeatKey(VK_SPACE);
  ReleaseKey(VK_SPACE);
  EXPECT_EQ(TakeLog(), "click ");
  EXPECT_TRUE(box.Checked());
}

// State is named before AllowGrayed, so whether grayed may stay can be settled only when all
// properties are read. Without AllowGrayed the box ends up unchecked.
TEST_F(CheckItems, ADescriptionMayNameTheStateFirst) {
  EXPECT_EQ(Box("State=cbGrayed AllowGrayed=yes").State(), cbGrayed);
  TForm other(nullptr);
  ReadDescription(other, "TForm Other\n  TElCheckBox A State=cbGrayed");
  EXPECT_EQ(dynamic_cast<TElCheckBox&>(*other.FindComponent("A")).State(), cbUnchecked);
}

TEST_F(CheckItems, IsNotLeftPressedByAClickThatRaises) {
  auto& box = Box("Flat=yes FlatAlways=yes");
  box.OnClick = [](TObject*) { throw Exception("no"); };
  Click(box);
  EXPECT_EQ(TakeErrors().size(), 1u);
  // A box held down has clBtnFace at this pixel, as FlatLooks checks, so clWindow means that the
  // press has ended in spite of the exception.
  EXPECT_EQ(PixelOf(box, 1, 5), ColorToRGB(clWindow));
}

TEST_F(CheckItems, AnActionChecksARadioButtonWithoutANotice) {
  Show("  TElRadioButton A 0 0 60 17 Action=Act TabStop=no\n  TAction Act");
  auto& radio = Get<TElRadioButton>("A");
  radio.SetWindowProc([&](TMessage& message) {
    if (message.Kind == themed::CM_CHANGED) log += "changed ";
    radio.WndProc(message);
  });
  Get<TAction>("Act").SetChecked(true);
  EXPECT_TRUE(radio.Checked());
  EXPECT_EQ(TakeLog(), "");
  // Set directly and not through the action, the button does tell of its change, once for the two
  // calls.
  radio.SetChecked(false), radio.SetChecked(true);
  EXPECT_EQ(TakeLog(), "changed ");
}

TEST_F(CheckItems, LinksAndDialogKeys) {
  auto& box = Box(R"("a<a href=x>b</a>" IsHTML=yes)");
  box.OnLinkClick = [&](TObject*, const TElFString&) { log += "link "; };
  box.OnKeyDown = [&](TObject*, int& key, TShiftState) { log += key == VK_RETURN ? "key " : ""; };
  Get<TButton>("Ok").OnClick = Note("ok");
  Picture(box);
  // The second character, which is the link, takes in x = 35. Such a click follows the link and
  // leaves the state alone.
  Click(box, 35, 9);
  EXPECT_FALSE(box.Checked());
  // The blank clicks the box, the first Enter goes to the default button, and with
  // HandleDialogKeys on the second Enter comes to OnKeyDown instead.
  box.SetFocus(), TypeKey(VK_SPACE), TypeKey(VK_RETURN), box.SetHandleDialogKeys(true), TypeKey(VK_RETURN);
  EXPECT_EQ(TakeLog(), "link click ok key ");
}

TEST_F(CheckItems, FitsItsBoxAndText) {
  auto& box = Box(R"("&abc" Alignment=taLeftJustify Color=clGray)");
  // Three characters take 30 and the box with its gaps 22, together 52. The & takes no room.
  EXPECT_EQ(box.BoundsRect(), TRect::Of(10, 10, 52, 18));
  // The box is 13 wide and stands at the right end, from 39 to 51, with 45 as its middle. Right to
  // left it changes sides, and its middle is 6.
  EXPECT_EQ(PixelOf(box, 45, 9), clWhite);
  box.SetBiDiMode(bdRightToLeft);
  EXPECT_EQ(PixelOf(box, 6, 9), clWhite);
  box.SetTextDrawType(tdtRaised), box.SetCaption(u"a\r\nb\r\nc");
  EXPECT_EQ(box.BoundsRect(), TRect::Of(10, 10, 32, 52));
  // The box keeps to the first of the three lines: at half the height, 26, there is only
  // background.
  EXPECT_TRUE(PixelOf(box, 6, 9) == clWhite && PixelOf(box, 6, 26) == clGray);
  box.SetAutoSize(false), box.SetCaption(u"");
  EXPECT_EQ(box.Height(), 52);
}

TEST_F(CheckItems, FlatLooks) {
  auto& box = Box("Flat=yes");
  const auto flat = [&] { return PixelOf(box, 0, 5) == ColorToRGB(clBtnShadow) && PixelOf(box, 12, 5) == clWhite; };
  EXPECT_TRUE(flat());
  MoveMouse(box);
  EXPECT_FALSE(flat());
  box.SetFlatAlways(true), PressMouse();
  EXPECT_TRUE(flat());
  EXPECT_EQ(PixelOf(box, 1, 5), ColorToRGB(clBtnFace));
  box.SetMoneyFlat(true), box.SetMoneyFlatDownColor(clRed);
  // The frame of the 13 by 13 box is one pixel thick: 169 less the 121 inside makes 48.
  EXPECT_EQ(CountPixels(Picture(box), clRed), 48);
  ReleaseMouse();
}

TEST_F(CheckItems, PicturesOfItsOwn) {
  auto& box = Box("Checked=yes Transparent=yes UseImageList=yes");
  // Without Images the wish is not kept. SetImages turns the property on by itself.
  EXPECT_FALSE(box.UseImageList());
  box.SetImages(List({clRed, clMaroon, clLime, clGreen, clBlue, clNavy}));
  EXPECT_EQ(PixelOf(box, 8, 8), clLime);
  // Black in the alpha picture lets the teal form through. This list has three pictures, so the
  // fourth one, for checked and disabled, is drawn solid.
  box.SetAlphaForImages(List({clWhite, clWhite, clBlack}));
  EXPECT_EQ(PixelOf(box, 8, 8), clTeal);
  box.SetEnabled(false);
  EXPECT_EQ(PixelOf(box, 8, 8), clGreen);
  box.Glyph() = Strip(20, {clRed, clRed, clRed, clAqua, clRed, clRed});
  box.SetUseCustomGlyphs(true);
  EXPECT_EQ(box.Height(), 24);
  // A cell has 400 pixels, less the corner pixel that Strip marks to be left out.
  EXPECT_EQ(CountPixels(Picture(box), clAqua), 399);
  box.Images()->Free();
  EXPECT_FALSE(box.UseImageList());
}

TEST_F(CheckItems, OneRadioButtonOfAParentIsChecked) {
  Show(R"(  TElRadioButton A 0 0 60 17 "a" Checked=yes
  TElRadioButton B 0 30 60 17 "b" MoneyFlat=yes MoneyFlatInactiveColor=clRed
  TElRadioButton C 0 60 60 17 "c" Enabled=no
  TPanel P 100 0 100 100
    TElRadioButton D 0 0 60 17 "d" Checked=yes)");
  const auto checked = [&] {
    std::string all;
    for (const char* name : {"A", "B", "C", "D"}) all += Get<TElRadioButton>(name).Checked() ? name : "";
    return all;
  };
  auto& b = Get<TElRadioButton>("B");
  b.OnClick = Note("b");
  EXPECT_FALSE(b.TabStop()) << "Tab checks nothing in passing";
  EXPECT_EQ(CountPixels(Picture(b), clRed), 32);
  Click(b);
  // D has the panel as its parent, so it stays checked whatever happens among A, B and C.
  EXPECT_EQ(checked() + TakeLog(), "BDb ");
  EXPECT_TRUE(b.TabStop() && !Get<TElRadioButton>("A").TabStop());
  // C is disabled, so Down passes it and goes round to A, and Up goes the same way back to B.
  TypeKey(VK_DOWN);
  EXPECT_EQ(checked(), "AD");
  TypeKey(VK_UP);
  // The log was not taken after Down, so a single b also shows that losing the check gives no
  // click.
  EXPECT_EQ(checked() + TakeLog(), "BDb ");
}

TEST_F(CheckItems, AsksTheStyleForItsPartsAndStates) {
  TFakeThemes themes;
  auto& box = Box(R"("abc" AllowGrayed=yes)");
  const auto asked = [&](TControl& control) {
    // Counted from the end, the last entry is the text and the one before it the box; what is
    // drawn behind the control comes earlier.
    Settle(), themes.drawn.clear(), Picture(control);
    return themes.drawn.at(themes.drawn.size() - 2) + ", " + themes.drawn.back();
  };
  EXPECT_EQ(box.BoundsRect(), TRect::Of(10, 10, 56, 19));
  EXPECT_EQ(CountPixels(Picture(box), TFakeThemes::ColorOf(3, 1)), 17 * 15);
  EXPECT_EQ(PixelOf(box, 50, 1), clTeal);
  box.SetChecked(true), MoveMouse(box);
  // States go in fours, normal, hot, pressed and disabled: unchecked from 1, checked from 5,
  // grayed from 9. So checked and hot is 6, grayed and disabled 12.
  EXPECT_EQ(asked(box), "BUTTON 3 6, text abc 3 6");
  PressMouse();
  EXPECT_EQ(asked(box), "BUTTON 3 7, text abc 3 7");
  // The button is still held, so the pressed look stays while the mouse is outside.
  MoveMouse(box, 5, 60);
  EXPECT_EQ(asked(box), "BUTTON 3 7, text abc 3 7");
  ReleaseMouse(), box.SetUseXPThemes(false);
  // The box is 13 wide without the style and 17 with it, hence 52 against 56.
  EXPECT_EQ(box.Width(), 52);
  box.SetUseXPThemes(true), box.SetState(cbGrayed), box.SetEnabled(false);
  EXPECT_EQ(asked(box), "BUTTON 3 12, text abc 3 12 grayed");
  box.SetCaption(u"<u> </u>"), box.SetIsHTML(true);
  // A blank shows nothing but its underline, a row of 10 pixels.
  EXPECT_EQ(CountPixels(Picture(box), clFuchsia), 10);

  auto* radio = new TElRadioButton(form.get());
  radio->SetTop(100), radio->SetParent(form.get()), radio->SetChecked(true);
  EXPECT_EQ(asked(*radio), "BUTTON 2 5, text  2 5");
}

}  // namespace
