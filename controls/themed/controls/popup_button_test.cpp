#include "controls/themed/controls/popup_button.h"

#include "controls/themed/controls/check_items.h"
#include "controls/themed/controls/controls_testing.h"
#include "controls/themed/controls/menus.h"
#include "controls/themed/styles/theme_testing.h"

namespace {

struct PopupButton : TThemedTest {
  TElPopupButton& Button(const char* name = "A") { return Get<TElPopupButton>(name); }
  TElPopupButton& One(const std::string& properties, const std::string& others = "") {
    Show("  TElPopupButton A 50 100 80 30 " + properties + "\n" + others);
    Button().OnClick = Note("click");
    Button().OnArrowClick = Note("arrow");
    return Button();
  }
  TRect Where(TColor color) {
    const TBitmap picture = Picture(Button());
    TRect all;
    for (int y = 0; y < picture.Height(); ++y)
      for (int x = 0; x < picture.Width(); ++x)
        if (SameColor(picture.Pixel(x, y), color, 2)) all = all + TRect::Of(x, y, 1, 1);
    return all;
  }
  const std::string menu = "  TPopupMenu Menu\n    TMenuItem One Caption=\"One\"\n    TMenuItem Two Caption=\"Two\"";
};

TEST_F(PopupButton, ClicksWhenReleasedOverItAndSoundsSo) {
  TTestSounds sounds;
  auto& button = One(R"(DownSound="down" UpSound="up" ClickSound="click" ModalResult=6)");
  button.SetSoundMap(&sounds.map);
  MoveMouse(button), PressMouse();
  EXPECT_EQ(button.State(), ebsDown);
  MoveMouse(button, 200, 5);
  EXPECT_EQ(button.State(), ebsUp);
  ReleaseMouse(), RightClick(button);
  EXPECT_EQ(TakeLog() + sounds.Heard(), "down up ");
  Click(button);
  EXPECT_EQ(TakeLog() + sounds.Heard(), "click down up click ");
  EXPECT_EQ(form->ModalResult(), mrYes);

  button.SetIsSwitch(true);
  sounds.scheme.WriteBool("\\Schemes\\Apps\\Test\\click", "Disabled", true);
  Click(button);
  EXPECT_TRUE(button.Down() && button.State() == ebsDown);
  EXPECT_EQ(sounds.Heard(), "down down ");  // the press, and that it stays
  TypeKey(VK_SPACE);
  EXPECT_FALSE(button.Down());
  EXPECT_EQ(sounds.Heard(), "up ");
  button.OnClick = [&](TObject*) { button.Free(); };
  Click(button);
}

TEST_F(PopupButton, OneOfAGroupStaysDown) {
  auto& a =
      One("GroupIndex=1 Down=yes", "  TElPopupButton B 0 0 40 25 GroupIndex=1\n  TElPopupButton C 50 0 40 25 Down=yes");
  auto& b = Button("B");
  EXPECT_TRUE(a.State() == ebsExclusive && !Button("C").Down());
  Click(b), Click(b);
  EXPECT_TRUE(b.Down() && !a.Down());
  a.SetAllowAllUp(true);
  MoveMouse(*form), Click(b);
  EXPECT_FALSE(b.Down() || a.Down());
  a.SimulateClick();
  EXPECT_TRUE(a.Down());
  EXPECT_EQ(TakeLog(), "click ");
}

TEST_F(PopupButton, Keys) {
  auto& a = One(R"("&Go" Default=yes)",
                "  TElPopupButton B 0 0 40 25 Cancel=yes\n  TButton C 50 0 40 25\n  TEdit E 0 50 40 25");
  Button("B").OnClick = Note("b");
  Get<TButton>("C").OnClick = Note("c");
  for (const char* name : {"E", "B", "C"}) Get<TWinControl>(name).SetFocus(), TypeKey(VK_RETURN);
  a.SetFocus(), TypeKey(VK_ESCAPE), PressKey(VK_SPACE);
  EXPECT_EQ(TakeLog(), "click b c b ");
  EXPECT_EQ(a.State(), ebsDown);
  TypeKey(VK_TAB), a.SetFocus(), ReleaseKey(VK_SPACE);
  EXPECT_EQ(TakeLog(), "");
  TMessage letter(TMessage::DialogChar);
  letter.Character = 'g';
  a.SetEnabled(false), form->Perform(letter), a.SetEnabled(true), form->Perform(letter);
  EXPECT_EQ(TakeLog(), "click ");
}

TEST_F(PopupButton, AKeySoundsItsReleaseAndLatchesNoGroup) {
  TTestSounds sounds;
  auto& button = One(R"(GroupIndex=1 DownSound="down" UpSound="up")");
  button.SetSoundMap(&sounds.map), button.SetFocus();
  TypeKey(VK_RETURN), TypeKey(VK_SPACE);
  EXPECT_EQ(TakeLog() + sounds.Heard(), "click click up down up ");
  PressKey(VK_SPACE), ReleaseKey(VK_SPACE, {ssShift}), ReleaseKey(VK_SHIFT);
  EXPECT_TRUE(TakeLog().empty() && button.State() == ebsUp);
}

TEST_F(PopupButton, TheCancelMessageEndsAPress) {
  auto& button = One("");
  MoveMouse(button), PressMouse();
  TMessage cancel(themed::CancelPullDownMenu);
  button.Perform(cancel);
  EXPECT_EQ(button.State(), ebsUp);
  ReleaseMouse();
  EXPECT_EQ(TakeLog(), "");
}

TEST_F(PopupButton, DropsItsMenu) {
  auto& button = One("PullDownMenu=Menu", menu);
  const TPoint corner = button.ClientToScreen({});
  for (auto [place, at] : {std::pair{ppDown, TPoint{-1, 30}}, {ppRight, {80, -1}}, {ppTop, {-1, -50}}}) {
    button.SetPopupPlace(place);
    AnswerMenu([&, at = at](TPopupMenu& open) {
      EXPECT_EQ(open.PopupPoint(), corner + at);
      EXPECT_EQ(open.PopupComponent(), &button);
      EXPECT_EQ(button.State(), ebsDown);
      log += "menu ", open.CloseMenu();
    });
    Click(button);
    EXPECT_EQ(TakeLog(), "click menu ");
    EXPECT_EQ(button.State(), ebsUp);
  }
  Get<TPopupMenu>("Menu").Free();
  EXPECT_TRUE(button.DisableAutoPopup());
  Click(button);
}

TEST_F(PopupButton, ItsMenuStandsAndIsChosenAlikeWhateverItsSettings) {
  auto& button =
      One("PullDownMenu=Menu", "  TElPopupMenu Menu TrackButton=tbLeftButton\n    TElMenuItem One Caption=\"One\"");
  auto& own = Get<TElPopupMenu>("Menu");
  Get<TElMenuItem>("One").OnClick = Note("one");
  form->SetLeft(300);
  const TPoint corner = button.ClientToScreen({-1, 30});
  for (auto [alignment, mode] :
       {std::pair{taCenter, bdLeftToRight}, {taRightJustify, bdLeftToRight}, {taLeftJustify, bdRightToLeft}}) {
    own.SetAlignment(alignment), own.SetBiDiMode(mode);
    AnswerMenu([&](TPopupMenu&) {
      const TControl* window = FindControl(corner + TPoint{10, 10});
      EXPECT_TRUE(window && window->ClientToScreen({}) == corner);
      MoveMouse(corner + TPoint{10, 10}), ClickMouse(mbRight), own.CloseMenu();
    });
    Click(button), Settle();
    EXPECT_EQ(TakeLog(), "click one ");
    EXPECT_EQ(own.Alignment(), alignment);
  }
}

TEST_F(PopupButton, ItsLinkGivesOnlyWhatIsStillTheActions) {
  auto& button = One(R"("Own" IsSwitch=yes Action=Act)", R"(  TAction Act Caption="Go" Hint="Far" ImageIndex=2)");
  TElButtonActionLink& link = button.ActionLink();
  button.SetImageIndex(7);
  EXPECT_TRUE(link.IsCheckedLinked() && link.IsImageIndexLinked() && link.IsHintLinked() && !link.IsCaptionLinked());
  link.SetChecked(true), link.SetImageIndex(3), link.SetHint("Near"), link.SetCaption("Stop");
  EXPECT_TRUE(button.Down() && button.ImageIndex() == 3 && button.Hint() == u"Near" && button.Caption() == u"Own");
  link.SetChecked(false);
  EXPECT_TRUE(button.Down() && TakeLog().empty());
}

TEST_F(PopupButton, WithAnArrowOnlyThatOpensTheMenu) {
  auto& button = One("PullDownMenu=Menu UseArrow=yes", menu);
  Click(button, 10, 10);
  for (int i = 0; i < 2; ++i) {
    AnswerMenu([&](TPopupMenu&) {
      EXPECT_EQ(button.State(), ebsArrowDown);
      ReleaseMouse(), PressMouse();  // on the arrow again
    });
    MoveMouse(button, 70, 10), PressMouse(), ReleaseMouse();
  }
  Get<TMenuItem>("Two").OnClick = Note("two");
  ChooseFromMenu("Two");
  TypeKey(VK_DOWN, {ssAlt}), Settle();
  EXPECT_EQ(TakeLog(), "click arrow arrow arrow two ");
  button.SetPullDownMenu(nullptr);
  Click(button, 70, 10);
  EXPECT_EQ(TakeLog(), "arrow ");
  EXPECT_EQ(button.State(), ebsUp);
  button.SetGroupIndex(1);
  Click(button, 70, 10);
  EXPECT_TRUE(button.Down()) << "the arrow is a part of it";
}

TEST_F(PopupButton, ALinkIsClickedInItsPlace) {
  auto& button = One(R"("ab<a href=x>cd</a>" IsHTML=yes)");
  button.OnLinkClick = [&](TObject*, const TElFString&) { log += "link "; };
  Picture(button);
  Click(button, 50, 15), Click(button, 25, 15);
  EXPECT_EQ(TakeLog(), "link click ");
}

TEST_F(PopupButton, FollowsItsAction) {
  auto& button = One(R"("Own" IsSwitch=yes ShowHint=yes)",
                     R"(  TAction Act Caption="Save" Hint="Keep|it" ShortCut=Ctrl+S ImageIndex=2)");
  auto& action = Get<TAction>("Act");
  action.OnExecute = Note("execute");
  button.OnClick = nullptr;
  button.SetAction(&action);
  EXPECT_EQ(button.Caption(), u"Save");
  action.SetCaption("Store"), action.SetChecked(true);
  EXPECT_TRUE(button.Caption() == u"Store" && button.Down() && button.ImageIndex() == 2);
  TTestClock clock;
  MoveMouse(button), clock.Advance(600);
  EXPECT_EQ(UnpackHint(ShownHint()), u"Keep (Ctrl+S)");
  Click(button);
  EXPECT_EQ(TakeLog(), "execute ");
}

TEST_F(PopupButton, AlwaysShowsThePictureOfItsAction) {
  auto& button =
      One(R"("A" ImageIndex=7 IsSwitch=yes Down=yes Action=Act)", R"(  TAction Act Caption="Go" ImageIndex=2)");
  EXPECT_TRUE(button.Caption() == u"Go" && button.ImageIndex() == 2 && !button.Down());
  button.SetImageIndex(7), button.SetCaption(u"Own");
  Get<TAction>("Act").SetImageIndex(3), Get<TAction>("Act").SetCaption("Stop");
  EXPECT_TRUE(button.Caption() == u"Own" && button.ImageIndex() == 3);
}

TEST_F(PopupButton, ADescriptionsPicturesCount) {
  auto& button = One("NumGlyphs=2 Glyph=tip Images=List", "  TImageList List");
  EXPECT_TRUE(button.NumGlyphs() == 2 && button.UseImageList());
  button.SetUseImageList(false), button.Glyph() = Strip(8, {clRed, clLime, clBlue}), button.SetNumGlyphs(1);
  TForm copy(nullptr);
  ReadDescription(copy, WriteDescription(*form));
  auto& read = dynamic_cast<TElPopupButton&>(*copy.FindComponent("A"));
  EXPECT_TRUE(read.Images() && !read.UseImageList() && read.NumGlyphs() == 1);
  EXPECT_EQ(Differences(read.Glyph(), button.Glyph()), 0);
}

TEST_F(PopupButton, StaysDownOnlyAsASwitchOrInAGroup) {
  auto& button = One("IsSwitch=yes Down=yes");
  button.SetIsSwitch(false);
  EXPECT_EQ(button.State(), ebsUp);
  button.SetGroupIndex(1), button.SetDown(true), button.SetGroupIndex(0);
  EXPECT_EQ(button.State(), ebsUp);
}

TEST_F(PopupButton, IsNotPressedOnceItsHandlerHasDisabledIt) {
  auto& button = One("");
  button.OnMouseDown = [&](TObject*, TMouseButton, TShiftState, int, int) { button.SetEnabled(false); };
  Click(button);
  EXPECT_EQ(TakeLog(), "");
}

TEST_F(PopupButton, IsNotClickedWhenItOrItsPanelIsGreyedOrHiddenMeanwhile) {
  Show(R"(  TPanel Panel 0 0 200 200
    TElPopupButton A 0 0 80 30
    TElCheckBox B 0 40 80 30 CheckSound="click"
    TButton C 0 80 80 30
    TSpeedButton D 0 120 80 30)");
  TTestSounds sounds;
  Get<TElCheckBox>("B").SetSoundMap(&sounds.map);
  for (const char* name : {"A", "B", "C", "D"}) {
    auto& button = Get<TControl>(name);
    button.OnClick = Note(name);
    for (TControl* changed : {&button, &Get<TControl>("Panel")})
      for (const char* property : {"Enabled", "Visible"}) {
        MoveMouse(button), PressMouse();
        SetProperty(*changed, property, false), ReleaseMouse(), SetProperty(*changed, property, true);
      }
    EXPECT_EQ(TakeLog() + sounds.Heard(), "") << name;
    Click(button);
    EXPECT_NE(TakeLog() + sounds.Heard(), "");
  }
}

TEST_F(PopupButton, ALongCaptionEndsInDotsBeforeTheArrow) {
  auto& button = One("UseArrow=yes Font.Color=clRed");
  const TRect arrow{80 - 13, 0, 80, 30}, text{2, 0, 66, 30};
  const TBitmap empty = Picture(button);
  button.SetCaption(u"MMMMMMMMMMMMMMMMMMMMM");
  EXPECT_EQ(Differences(Picture(button).Part(arrow), empty.Part(arrow)), 0);
  button.SetCaption(u"M                    ");
  EXPECT_GT(CountPixels(Picture(button), text, clRed, 100), 0) << "its beginning shows, not its middle";
}

TEST_F(PopupButton, StoresOnlyWhatCounts) {
  auto& button =
      One(R"("\u03A9" ImageIsAlphaBlended=yes DoubleBuffered=yes MoneyFlatDownColor=clRed Margin=-5 NumGlyphs=9)");
  EXPECT_TRUE(button.Margin() == -1 && button.NumGlyphs() == 4);
  std::string text = WriteDescription(*form);
  EXPECT_TRUE(text.find("MoneyFlat") == text.npos && text.find("ShadowBtn") == text.npos) << text;
  button.SetMoneyFlat(true), button.SetHint(u"\u03A3");
  TForm copy(nullptr);
  ReadDescription(copy, WriteDescription(*form));
  auto& read = dynamic_cast<TElPopupButton&>(*copy.FindComponent("A"));
  EXPECT_TRUE(read.Caption() == u"\u03A9" && read.Hint() == u"\u03A3" && read.MoneyFlatDownColor() == clRed);
}

TEST_F(PopupButton, Frames) {
  auto& button = One("TabStop=no Color=clGray");
  const auto shades = themed::ShadesOf(clGray);
  EXPECT_EQ(PixelOf(button, 0, 0), shades.Highlight);
  EXPECT_EQ(PixelOf(button, 79, 29), shades.Shadow);
  button.SetOldStyled(true);
  EXPECT_EQ(PixelOf(button, 79, 29), button.ShadowBtnDkShadow());
  button.SetShadowsUseCustom(true), button.SetShadowBtnHighlight(clRed);
  EXPECT_EQ(PixelOf(button, 0, 0), clRed);
  button.SetDefault(true), button.SetDrawDefaultFrame(true);
  EXPECT_EQ(PixelOf(button, 1, 1), clRed);
  button.SetDefault(false), button.SetFlat(true);
  EXPECT_TRUE(PixelOf(button, 0, 0) == clGray && !button.OldStyled());
  MoveMouse(button);
  EXPECT_EQ(PixelOf(button, 0, 0), clRed);
  button.SetMoneyFlat(true), button.SetMoneyFlatActiveColor(clLime), button.SetTransparent(true);
  EXPECT_TRUE(PixelOf(button, 0, 0) == clLime && PixelOf(button, 5, 5) == clTeal);

  button.SetMoneyFlat(false), button.SetTransparent(false), button.SetFlat(false);
  button.Background() = Strip(40, {clBlue}), button.DownBackground() = Strip(40, {clNavy});
  EXPECT_EQ(PixelOf(button, 0, 0), clBlue);
  PressMouse();
  EXPECT_EQ(PixelOf(button, 0, 0), clNavy);
  ReleaseMouse(), button.SetBackgroundDrawBorder(true);
  EXPECT_EQ(PixelOf(button, 0, 0), clRed);
}

// --- The picture -----------------------------------------------------------------------------------------------------

TEST_F(PopupButton, AStripHasAPictureForEachState) {
  auto& button = One("GroupIndex=1 TabStop=no");
  for (auto [width, count] : {std::pair{32, 2}, {40, 2}, {80, 1}, {64, 4}}) {
    button.Glyph() = TBitmap(width, 16);
    EXPECT_EQ(button.NumGlyphs(), count);
  }
  button.Glyph() = Strip(16, {clRed, clLime, clBlue, clAqua});
  EXPECT_EQ(Where(clRed), TRect::Of(32, 7, 16, 16));
  EXPECT_TRUE(Where(clOlive).Empty());
  MoveMouse(button), PressMouse();
  EXPECT_EQ(Where(clBlue), TRect::Of(32, 7, 16, 16));
  ReleaseMouse();
  EXPECT_EQ(Where(clAqua), TRect::Of(33, 8, 16, 16));
  button.SetEnabled(false);
  EXPECT_FALSE(Where(clLime).Empty());
  button.Glyph() = Strip(16, {clRed});
  EXPECT_EQ(PixelOf(button, 40, 15), ColorToRGB(clBtnShadow));
  button.Free();
  EXPECT_TRUE(TElGlyphCache::Empty());
}

TEST_F(PopupButton, EachLookHasItsImageList) {
  auto& button = One("ImageIndex=0 TabStop=no");
  button.SetImages(List({clRed})), button.SetHotImages(List({clLime}));
  button.SetDownImages(List({clBlue})), button.SetDisabledImages(List({clAqua}));
  EXPECT_EQ(PixelOf(button, 40, 15), clRed);
  MoveMouse(button);
  EXPECT_EQ(PixelOf(button, 40, 15), clLime);
  button.SetAlphaForHotImages(List({clBlack}));
  EXPECT_EQ(PixelOf(button, 40, 15), clWhite);
  PressMouse();
  EXPECT_EQ(PixelOf(button, 40, 15), clBlue);
  ReleaseMouse(), button.SetEnabled(false);
  EXPECT_EQ(PixelOf(button, 40, 15), clAqua);
  button.Images()->Free();
  EXPECT_FALSE(button.UseImageList());
  button.Icon().Assign(Strip(8, {clFuchsia})), button.SetUseIcon(true);
  EXPECT_EQ(Where(clFuchsia), TRect::Of(36, 11, 8, 8));
}

TEST_F(PopupButton, AGlyphTellsEveryNewSource) {
  TElButtonGlyph glyph;
  glyph.OnChange = Note("new");
  TImageList* list = List({clRed});
  for (int i = 0; i < 2; ++i) glyph.SetImages(list), glyph.SetAlphaImages(list), glyph.SetImageIndex(0);
  EXPECT_EQ(TakeLog(), "new new new ");
}

TEST_F(PopupButton, PictureAndCaptionShareTheRoom) {
  const struct {
    TButtonLayout Layout;
    int Margin, Spacing;
    TPoint Picture, Text;
  } cases[] = {{blGlyphLeft, -1, 4, {30, 22}, {50, 22}},
               {blGlyphLeft, -1, -1, {21, 22}, {58, 22}},
               {blGlyphRight, 10, -1, {74, 22}, {27, 22}},
               {blGlyphTop, 2, 3, {42, 2}, {40, 21}},
               {blGlyphBottom, 2, 3, {42, 42}, {40, 23}}};
  TElButtonGlyph glyph, second;
  glyph.Glyph() = Strip(16, {clRed});
  TElGlyphFace face;
  face.Client = {0, 0, 100, 60}, face.Caption = u"  ";
  for (const auto& one : cases) {
    TBitmap picture(100, 60);
    face.Layout = one.Layout, face.Margin = one.Margin, face.Spacing = one.Spacing;
    EXPECT_EQ(glyph.Draw(*picture.Canvas(), face).Shrunk(1).TopLeft(), one.Text);
    EXPECT_EQ(RegionOf(picture, clWhite).Bounds().TopLeft(), one.Picture);
  }
  second.Glyph() = Strip(16, {clBlue});
  EXPECT_EQ(second.CreateButtonGlyph(ebsDown), 1);
  glyph.Glyph() = Strip(32, {clRed});
  EXPECT_EQ(second.CreateButtonGlyph(ebsDisabled), 0);

  TBitmap picture(100, 25);
  face = {}, face.Client = {0, 0, 100, 25};
  glyph.Draw(*picture.Canvas(), face);
  EXPECT_TRUE(glyph.Scaled());
  EXPECT_EQ(RegionOf(picture, clWhite).Bounds(), TRect::Of(38, 1, 23, 23));
}

// --- With a visual style ---------------------------------------------------------------------------------------------

TEST_F(PopupButton, AsksTheStyleForItsPartsAndStates) {
  auto& button = One(R"("Go" UseArrow=yes)", "  TEdit E 0 0 40 25");
  Get<TWinControl>("E").SetFocus();
  const TBitmap classic = Picture(button);
  TFakeThemes themes;
  TellThemeChanged();
  const auto asked = [&] {
    Settle(), themes.drawn.clear(), Picture(button);
    return themes.drawn.at(1) + ", " + themes.drawn.at(2) + ", " + themes.drawn.back();
  };
  EXPECT_EQ(asked(), "BUTTON 1 1, COMBOBOX 1 1, text Go 1 1");
  EXPECT_EQ(button.GetArrowWidth(), 17);
  button.SetFocus();
  EXPECT_EQ(asked(), "BUTTON 1 5, COMBOBOX 1 1, text Go 1 5");
  MoveMouse(button, 70, 5), PressMouse();
  EXPECT_EQ(asked(), "BUTTON 1 2, COMBOBOX 1 3, text Go 1 2");
  ReleaseMouse(), MoveMouse(button), PressMouse();
  EXPECT_EQ(asked(), "BUTTON 1 3, COMBOBOX 1 2, text Go 1 3");
  ReleaseMouse(), MoveMouse(*form), button.SetEnabled(false), button.Font().SetColor(clRed);
  EXPECT_EQ(asked(), "BUTTON 1 4, COMBOBOX 1 4, COMBOBOX 1 4");  // a font of its own is not the style's to draw

  button.SetEnabled(true), button.SetParentFont(true), button.SetUseXPThemes(false);
  EXPECT_EQ(themes.OpenHandles(), 0);
  EXPECT_EQ(Differences(Picture(button), classic), 0);
  button.SetUseXPThemes(true), button.RecreateWnd();
  EXPECT_EQ(themes.OpenHandles(), 2);
  button.Free();
  EXPECT_EQ(themes.OpenHandles(), 0);
}

TEST_F(PopupButton, HasAFrameAroundItsClientArea) {
  auto& button = One("BevelKind=bkTile BorderWidth=1 BevelEdges=[beLeft beTop]");
  EXPECT_EQ(button.ClientArea(), (TRect{3, 3, 79, 29}));
  EXPECT_EQ(PixelOf(button, 0, 9), ColorToRGB(clBtnShadow));
  TFakeThemes themes;
  TellThemeChanged();
  EXPECT_EQ(PixelOf(button, 2, 9), TFakeThemes::ColorOf(0, 0));
  EXPECT_EQ(themes.drawn.at(0), "edge 6");
  EXPECT_TRUE(DrawsThemed(&button) && !DrawsThemed(form.get()));
}

}  // namespace
