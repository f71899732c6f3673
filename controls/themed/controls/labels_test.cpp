#include "controls/themed/controls/labels.h"

#include "controls/themed/controls/controls_testing.h"
#include "controls/themed/controls/popup_button.h"

namespace {

using Label = TThemedTest;

TEST_F(Label, TakesTheSizeOfItsTextUnlessItWraps) {
  Show(R"(  TElHTMLLabel L 10 10 75 50 "<b>abc</b> de" IsHTML=yes)");
  auto& label = Get<TElHTMLLabel>("L");
  EXPECT_EQ(label.BoundsRect(), TRect::Of(10, 10, 62, 16));
  label.SetIsHTML(false);
  EXPECT_EQ(label.Width(), 130);
  label.SetCaption(u"&");
  EXPECT_EQ(label.BoundsRect(), TRect::Of(10, 10, 10, 16));
  label.SetCaption(u"\u03A9\r\n\u03A9&\u03A9");
  EXPECT_EQ(label.BoundsRect(), TRect::Of(10, 10, 20, 32));

  label.SetIsHTML(true);
  label.SetWordWrap(true);
  label.SetCaption(u"abc <a href=x>def</a>");
  label.SetBounds(10, 10, 100, 50);
  EXPECT_TRUE(label.LinkAt({45, 8}));
  label.SetWidth(50);
  EXPECT_TRUE(!label.LinkAt({45, 8}) && label.LinkAt({5, 24}));
  EXPECT_EQ(label.Height(), 50);
}

TEST_F(Label, LinksHaveTheirOwnClickCursorAndMenu) {
  Show(R"(  TElHTMLLabel L 0 0 200 100 "ab<a href=x>cd</a>" IsHTML=yes AutoSize=no Alignment=taCenter Layout=tlCenter
      Cursor=crCross LinkPopupMenu=Links PopupMenu=Plain
  TPopupMenu Links
    TMenuItem Open Caption="Open"
  TPopupMenu Plain
    TMenuItem Copy Caption="Copy")");
  auto& label = Get<TElHTMLLabel>("L");
  label.OnClick = Note("click");
  label.OnLinkClick = [&](TObject*, const TElFString& href) { log += themed::NarrowForShow(href) + " "; };
  EXPECT_GE(CountPixels(Picture(label), {100, 42, 120, 58}, clBlue), 20);
  Click(label, 110, 50), Click(label, 90, 50), Click(label, 30, 8);
  MoveMouse(label, 110, 50), label.Click();
  EXPECT_EQ(TakeLog(), "x click click click ");
  EXPECT_EQ(label.CursorAt({110, 50}), crHandPoint);
  EXPECT_EQ(label.CursorAt({90, 50}), crCross);

  const auto menu_at = [&](int x) {
    AnswerMenu([&](TPopupMenu& menu) { log += menu.Name() + " ", menu.CloseMenu(); });
    MoveMouse(label, x, 50), ClickMouse(mbRight), Settle();
  };
  menu_at(110), menu_at(90);
  Get<TPopupMenu>("Links").Free();
  menu_at(110);
  EXPECT_EQ(TakeLog(), "Links Plain Plain ");
}

TEST_F(Label, TheLettersOfAnEntityAreNoAccelerators) {
  Show(R"(  TElPopupButton B 0 0 200 30 "Salt &amp; &pepper" IsHTML=yes)");
  Get<TElPopupButton>("B").OnClick = Note("click");
  TypeKey('A', {ssAlt});
  EXPECT_EQ(TakeLog(), "");
  TypeKey('P', {ssAlt});
  EXPECT_EQ(TakeLog(), "click ");
  Get<TElPopupButton>("B").SetIsHTML(false);
  TypeKey('A', {ssAlt});
  EXPECT_EQ(TakeLog(), "click ");
}

TEST_F(Label, ShowsItsWideHint) {
  Show(R"(  TElHTMLLabel L 0 0 50 20 "abc" ShowHint=yes Hint="\u03A9\u017C|long")");
  auto& label = Get<TElHTMLLabel>("L");
  EXPECT_EQ(label.TControl::Hint().size(), 7 + 2 * 7 + 5u);
  TTestClock clock;
  MoveMouse(label), clock.Advance(600);
  EXPECT_EQ(UnpackHint(ShownHint()), u"\u03A9\u017C");
  EXPECT_EQ(Application().Hint(), "long");
  MoveMouse(*form);
  label.TControl::SetHint("narrow");
  MoveMouse(label), clock.Advance(600);
  EXPECT_EQ(ShownHint(), "");
  MoveMouse(*form);
  label.SetHint(u"|Only long");
  MoveMouse(label), clock.Advance(600);
  EXPECT_EQ(ShownHint() + Application().Hint(), "Only long");
}

TEST_F(Label, ReadsFromTheRightWhenTheControlDoes) {
  Show(R"(  TElHTMLLabel L 0 0 40 16 "&a..." Font.Color=clRed)");
  auto& label = Get<TElHTMLLabel>("L");
  EXPECT_EQ(PixelOf(label, 5, 13), clRed) << "the line under the letter";
  label.SetBiDiMode(bdRightToLeftReadingOnly);
  EXPECT_TRUE(PixelOf(label, 5, 13) != clRed && PixelOf(label, 35, 13) == clRed);
}

TEST_F(Label, PlainTextIsEmbossedWhenDisabled) {
  Show(R"(  TElHTMLLabel L 0 0 50 40 "&a" AutoSize=no Enabled=no Layout=tlBottom Alignment=taRightJustify Transparent=no
      Color=clRed)");
  auto& label = Get<TElHTMLLabel>("L");
  EXPECT_EQ(PixelOf(label, 45, 37), ColorToRGB(clBtnShadow));
  EXPECT_EQ(PixelOf(label, 45, 38), ColorToRGB(clBtnHighlight));
  EXPECT_EQ(PixelOf(label, 0, 0), clRed);
  auto* named = new TElHTMLLabel(form.get());
  named->SetName("First"), named->SetName("Second");
  EXPECT_EQ(named->Caption(), u"Second");
}

// Its parent's font makes it wider, and whoever hears of that may end the parent.
TEST_F(Label, MayLoseItsParentWhileItIsPutThere) {
  SetTextMeasurer(nullptr);
  auto* panel = new TPanel(form.get());
  panel->SetParent(form.get()), panel->Font().SetSize(30);
  auto* label = new TElHTMLLabel(form.get());
  label->SetCaption(u"Hay");
  label->OnResize = [&](TObject*) { panel->Free(); };
  const TRef<TControl> alive = label;
  label->SetParent(panel);
  EXPECT_FALSE(alive) << "it ends with it";
}

}  // namespace
