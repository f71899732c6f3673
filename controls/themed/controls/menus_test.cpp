#include "controls/themed/controls/menus.h"

#include "controls/themed/base/tints.h"
#include "controls/themed/controls/controls_testing.h"
#include "platform/core/published.h"
#include "platform/ui/wide_hint.h"
#include "platform/widgets/bars.h"

namespace {

struct ThemedMenus : TThemedTest {
  ThemedMenus() {
    Show(R"(  TMainMenuBar Bar 0 0 400 24
  TActionList Actions
    TAction Print Caption="&Print" Hint="On paper" Checked=yes
  TElMainMenu Main
    TElMenuItem File Caption="&File"
      TElMenuItem Save Caption="&Save" ShortCutText="Ctrl+Shift+S" Hint="Keeps \u03A9" HelpContext=12
      TElMenuItem Paper Caption="Own" Action=Print
    TElMenuItem Edit Caption="&Edit"
  TElPopupMenu Popup
)");
    popup = &Get<TElPopupMenu>("Popup");
  }
  TElMenuItem& Item(const char* name) { return Get<TElMenuItem>(name); }
  TElMenuItem& Add(const TElFString& caption, int group = 0) {
    TElMenuItem& item = *popup->Items().Add(caption, Note(std::string(caption.begin(), caption.end())));
    item.SetGroupIndex(std::max(group, item.GroupIndex()));
    return item;
  }
  void Popup(std::function<void()> answer) {
    AnswerMenu([&](TPopupMenu&) { answer(); });
    popup->Popup(200, 200);
    Settle();
  }
  static TSize Measured(TElMenuItem& item) {
    TSize size{0, 21};
    item.MeasureItem(*TBitmap(1, 1).Canvas(), size.Width, size.Height);
    return size;
  }
  static TBitmap Drawn(TElMenuItem& item, TEntryState state = mesNormal) {
    const TSize size = item.MeasureEntry(*TBitmap(1, 1).Canvas());
    TBitmap picture(size.Width, size.Height, pf24bit);
    item.DrawEntry(*picture.Canvas(), {0, 0, size.Width, size.Height}, state);
    return picture;
  }
  static int Pixels(const TBitmap& picture, TColor color) { return CountPixels(picture, ColorToRGB(color)); }
  static std::string Shown(const TElMenuItem& parent) {
    std::string all;
    for (const TMenuItem* item : parent.ShownItems()) all += item->Caption() + std::to_string(item->GroupIndex());
    return all;
  }

  TElPopupMenu* popup;
};

TEST_F(ThemedMenus, GroupsNeverFall) {
  TElMenuItem &a = Add(u"a"), &b = Add(u"b", 3), &c = Add(u"c"), &root = popup->Items();
  EXPECT_EQ(Shown(root), "a0b3c3");
  EXPECT_THROW(c.SetGroupIndex(2), EMenuError);
  b.SetGroupIndex(5);
  EXPECT_EQ(Shown(root), "a0b5c5");
  a.SetMenuIndex(99);
  EXPECT_EQ(Shown(root), "b5c5a5");
  EXPECT_THROW(root.Add(&a), EMenuError);
  EXPECT_THROW(a.Add(&root), EMenuError);
  EXPECT_THROW(root.Item(5), EMenuError);
  EXPECT_THROW(root.Remove(&Item("File")), EMenuError);
}

TEST_F(ThemedMenus, AMergedGroupReplacesItsTwin) {
  Add(u"a"), Add(u"b", 1), Add(u"c", 3);
  TOwned<TElMenuItem> other(new TElMenuItem(nullptr));
  other->Add(u"x")->SetGroupIndex(1), other->Add(u"y")->SetGroupIndex(2);
  popup->Items().MergeWith(other.get());
  EXPECT_EQ(Shown(popup->Items()), "a0x1y2c3");
  popup->OnChange = Note("changed");
  other->Item(0)->SetVisible(false);
  EXPECT_EQ(TakeLog() + Shown(popup->Items()), "changed a0y2c3");
  EXPECT_EQ(popup->FindItem(other->Item(0)->Command(), fkCommand), other->Item(0));
  EXPECT_THROW(other->MergeWith(&popup->Items()), EMenuError);
  other.reset();
  EXPECT_EQ(Shown(popup->Items()), "a0b1c3");
}

TEST_F(ThemedMenus, ItemsFollowTheirAction) {
  TAction& print = Get<TAction>("Print");
  print.OnExecute = Note("print");
  EXPECT_TRUE(Item("Paper").Caption() == u"Own" && Item("Paper").Checked() && Item("Paper").Hint() == u"On paper");
  TElMenuItem& item = Add(u"mine");
  item.SetAction(&print);
  print.SetCaption("Now");
  EXPECT_TRUE(item.Caption() == u"Now" && Item("Paper").Caption() == u"Own");
  item.Click();
  item.OnClick = Note("own");
  EXPECT_TRUE(popup->DispatchCommand(item.Command()));
  EXPECT_EQ(TakeLog(), "print own ");

  TForm copy(nullptr);
  const std::string text = WriteDescription(*form);
  ReadDescription(copy, text);
  EXPECT_EQ(text.find("On paper"), text.rfind("On paper")) << text;
  EXPECT_EQ(dynamic_cast<TElMenuItem&>(*copy.FindComponent("Save")).Hint(), u"Keeps \u03A9");
  print.Assign(Item("Save"));
  EXPECT_TRUE(print.Caption() == "&Save" && print.HelpContext() == 12);
}

TEST_F(ThemedMenus, EndingTellsWhatFailedAndGoesOn) {
  static std::string box;
  const auto before = std::exchange(TApplication::ErrorBox, [](const std::string& text) { box = text; });
  TRef<TElMenuItem> save = &Item("Save");
  Get<TElMainMenu>("Main").OnChange = [](TObject*) { throw Exception("no"); };
  Item("File").Free();
  TApplication::ErrorBox = before;
  EXPECT_EQ(box, "Removal from parent failed: no");
  EXPECT_TRUE(!save && Get<TElMainMenu>("Main").Items().Count() == 1);
}

TEST_F(ThemedMenus, AShortCutClicksItsWayDown) {
  Item("File").OnClick = [&](TObject*) { log += "file ", throw Exception("oops"); };
  Item("Save").OnClick = Note("save");
  TypeKey('S', {ssCtrl, ssShift});
  EXPECT_EQ(TakeLog(), "file save ");
  EXPECT_EQ(TakeErrors(), std::vector<std::string>{"oops"});

  Item("File").OnClick = [&](TObject*) {
    Item("File").Clear();
    Item("File").Add(u"new", Note("new"))->SetShortCut(ShortCut('S', {ssCtrl, ssShift}));
  };
  TypeKey('S', {ssCtrl, ssShift});
  Item("File").SetEnabled(false);
  EXPECT_TRUE(Get<TElMainMenu>("Main").IsShortCut('S', {ssCtrl, ssShift}));
  EXPECT_EQ(TakeLog(), "new ");
}

TEST_F(ThemedMenus, LettersChooseSelectOrClose) {
  Add(u"&Fa"), Add(u"&Fb"), Add(u"&Gone").SetEnabled(false), Add(u"Plain"), Add(u"&Ha").SetEnabled(false), Add(u"&Hb");
  const std::pair<std::vector<int>, const char*> cases[] = {{{'F', VK_RETURN}, "&Fa "},
                                                            {{'F', 'F', VK_RETURN}, "&Fb "},
                                                            {{'F', 'F', 'F', VK_RETURN}, "&Fa "},
                                                            {{'G'}, ""},
                                                            {{'Q', 'P'}, "Plain "},
                                                            {{'H'}, "&Hb "},
                                                            {{VK_NUMPAD0 + 8, VK_ESCAPE}, ""}};
  for (const auto& [keys, chosen] : cases) {
    Popup([&] {
      for (int key : keys) TypeKey(key);
    });
    EXPECT_EQ(TakeLog(), chosen);
  }
}

TEST_F(ThemedMenus, WhereAPopupOpensAndWhichButtonChooses) {
  Add(u"a");
  auto click = [&](int x, TMouseButton button) {
    Popup([&] { MoveMouse({x, 212}), ClickMouse(button), popup->CloseMenu(); });
    return TakeLog();
  };
  EXPECT_EQ(click(210, mbRight), "a ");
  popup->SetTrackButton(tbLeftButton), popup->SetRightToLeft(true);
  EXPECT_EQ(click(210, mbRight), "");
  EXPECT_EQ(click(210, mbLeft), "a ");
  form->SetBiDiMode(bdRightToLeft);
  EXPECT_EQ(click(190, mbLeft), "a ");
}

TEST_F(ThemedMenus, TheBarShowsItsFormsMenu) {
  auto& bar = Get<TMainMenuBar>("Bar");
  auto& main = Get<TElMainMenu>("Main");
  EXPECT_EQ(bar.EntryRect(0).Width(), 40 + 18);
  main.SetDrawStyle(tdsWindowsXP);
  MoveMouse(bar, 10, 10);
  EXPECT_TRUE(PixelOf(bar, 4, 2) == ColorToRGB(clHighlight) && PixelOf(bar, 300, 2) == ColorToRGB(clBtnFace));

  Application().OnHelp = [&](TObject*, int page, bool&) { log += std::to_string(page) + " "; };
  Item("Save").OnClick = Note("save");
  AnswerMenu([&](TPopupMenu&) {
    TypeKey(VK_DOWN);
    EXPECT_EQ(UnpackHint(Application().Hint()), u"Keeps \u03A9");
    TypeKey(VK_F1), TypeKey('S');
  });
  ClickMouse(), Settle();
  Application().OnHelp = nullptr;
  EXPECT_EQ(TakeLog(), "12 save ");
  main.SetRightToLeft(true);
  EXPECT_EQ(bar.EntryRect(0).Right, 398);
}

TEST_F(ThemedMenus, Sizes) {
  TElMenuItem &item = Add(u"&Abc"), &line = Add(u"-");
  EXPECT_EQ(Measured(item), (TSize{15 + 30 + 15, 24}));
  EXPECT_EQ(Measured(line).Height, 10);
  item.SetShortCut(TextToShortCut("F2")), item.SetChecked(true);
  EXPECT_EQ(Measured(item).Width, 15 + 16 + 60 + 15 + 16);
  popup->SetImages(List({clRed})), item.SetImageIndex(0);
  EXPECT_EQ(Measured(item), (TSize{16 + 60 + 15, 19}));
  popup->SetDrawStyle(tdsOfficeXP);
  EXPECT_EQ(Measured(item), (TSize{23 + 60 + 15, 23}));
  EXPECT_EQ(Measured(line).Height, 5);
  popup->SetIsHTML(true);
  EXPECT_EQ(Measured(item).Width, 23 + 60 + 15 + 2) << "the underlined letter and the rest: a pixel more for each run";
  item.OnMeasureItem = [](TObject*, TCanvas&, int& width, int&) { ++width; };
  popup->OnImageNeeded = [&](TObject* sender, const TElFString&, TBitmap*&) { log += sender->ClassName(); };
  item.SetCaption(u"<img src=\"a\" width=7 height=7>");
  EXPECT_EQ(Measured(item).Width, 23 + 7 + 31 + 15 + 1);
  EXPECT_TRUE(log.starts_with("TElPopupMenu"));
}

TEST_F(ThemedMenus, Looks) {
  TElMenuItem& item = Add(u"Abc");
  const std::tuple<TDrawStyle, TColor, TColor> faces[] = {
      {tdsNormal, clMenu, clHighlight},
      {tdsWindowsXP, clWindow, clHighlight},
      {tdsOfficeXP, themed::tints::LightenColor(clBtnFace, 80), themed::tints::LightenColor(clHighlight, 70)}};
  for (const auto& [style, normal, selected] : faces) {
    popup->SetDrawStyle(style);
    EXPECT_EQ(Drawn(item).Pixel(60, 1), ColorToRGB(normal)) << style;
    EXPECT_EQ(Drawn(item, mesSelected).Pixel(60, 1), ColorToRGB(selected)) << style;
  }

  popup->SetImages(List({clRed})), item.SetImageIndex(0);
  const TBitmap flat = Drawn(item), lifted = Drawn(item, mesSelected);
  EXPECT_TRUE(flat.Pixel(0, 0) == ColorToRGB(clBtnFace) && flat.Pixel(4, 3) == clRed && flat.Pixel(3, 2) != clRed);
  EXPECT_TRUE(lifted.Pixel(3, 2) == clRed && lifted.Pixel(20, 19) == ColorToRGB(clBtnShadow));
  popup->SetRightToLeft(true);
  EXPECT_EQ(Drawn(item).Pixel(flat.Width() - 5, 5), clRed);
  popup->SetAlphaForImages(List({clBlack}));
  EXPECT_EQ(Pixels(Drawn(item), clRed), 0);
  popup->Items().SetSubMenuImages(List({clBlue}));
  EXPECT_GT(Pixels(Drawn(item), clBlue), 200);
  item.SetEnabled(false);
  EXPECT_TRUE(Pixels(Drawn(item), clBlue) == 0 && Pixels(Drawn(item), clBtnShadow) > 200);
  popup->Items().SubMenuImages()->Free(), popup->Images()->Free();
  item.Bitmap().Assign(Strip(8, {clLime}));
  EXPECT_TRUE(Pixels(Drawn(item), clLime) == 63 && Pixels(Drawn(item), clOlive) == 0);

  item.OnDrawItem = [](TObject*, TCanvas&, const TRect&, bool) {};
  EXPECT_EQ(Pixels(Drawn(item), clLime), 0);
}

}  // namespace
