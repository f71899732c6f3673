/*
 * Checks the menus on a form: groups, merging, actions, short cuts, keyboard and mouse, sizes and
 * drawn pixels. The fixture builds the form from a description with a bar, an action, a main menu
 * and a popup menu; handlers made by Note write to a log that TakeLog reads and empties.
 * AnswerMenu and AnswerModal must be called before the step that opens a menu or dialog, as what
 * they are given runs while it is open. Expected widths rest on ten pixels for a letter, so File
 * takes 40.
 */
#include "controls/themed/controls/menus.h"

#include "controls/themed/base/tints.h"
#include "controls/themed/controls/controls_testing.h"
#include "controls/themed/styles/theme_testing.h"
#include "platform/core/published.h"
#include "platform/ui/hint.h"
#include "platform/ui/window.h"
#include "platform/widgets/bars.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/dialogs.h"

namespace {

struct ThemedMenus : TThemedTest {
  ThemedMenus() {
    // Paper has both a caption and an action, Save a hint with a letter outside ASCII and a help
    // context; several tests rely on just these.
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
    // Adding may have lifted the group already, and a lower one would raise.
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
  // Writes each shown entry as its caption and group, such as a0b3c3.
  static std::string Shown(const TElMenuItem& parent) {
    std::string all;
    for (const TMenuItem* item : parent.ShownItems()) all += item->Caption() + std::to_string(item->GroupIndex());
    return all;
  }

  TElPopupMenu* popup;
};

// An entry behind group 3 takes 3 and cannot go back to 2. Lifting b to 5 lifts c with it, and
// position 99 is limited to the last one, where a takes 5 as well. The rest raises: an entry that
// has a parent, a root below its own entry, an index past the end and an entry of another menu.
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

TEST_F(ThemedMenus, OneOfARadioGroupStaysChosenWhenItIsChosenAgain) {
  // A plain checked item would be off again after the second click. The cast gives the list one
  // element type.
  for (TMenuItem* item : {new TMenuItem(form.get()), static_cast<TMenuItem*>(new TElMenuItem(form.get()))}) {
    item->SetAutoCheck(true);
    item->SetRadioItem(true);
    for (int i = 0; i < 2; ++i) item->Click();
    EXPECT_TRUE(item->Checked());
  }
}

// Merged x of group 1 takes the place of b, also while it is hidden, and y of group 2 fits in
// before c. A hidden entry is still found by its command, since the search goes through
// MergedItems. Merging in the other direction would make a ring and raises.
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
  // Ending the merged item brings b back.
  other.reset();

  TElMenuItem &root = popup->Items(), &entry = *dynamic_cast<TElMenuItem*>(root[0]), &deep = *entry.Add(u"deep");
  TOwned<TElMenuItem> host(new TElMenuItem(nullptr));
  // From here entry stands in two places, below root and merged into host, and both count when a
  // ring is looked for.
  host->MergeWith(&entry);
  EXPECT_THROW(entry.Add(&root), EMenuError) << "a merged item still stands below its parent";
  EXPECT_THROW(deep.MergeWith(&root), EMenuError);
  host.reset(), deep.Free();
  EXPECT_EQ(Shown(popup->Items()), "a0b1c3");
}

TEST_F(ThemedMenus, ItemsFollowTheirAction) {
  TAction& print = Get<TAction>("Print");
  print.OnExecute = Note("print");
  // The description gives Paper a caption of its own, which stays; what it does not give comes
  // from the action.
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
  // Found once only: the action stores the hint and the linked item leaves it out.
  EXPECT_EQ(text.find("On paper"), text.rfind("On paper")) << text;
  EXPECT_EQ(dynamic_cast<TElMenuItem&>(*copy.FindComponent("Save")).Hint(), u"Keeps \u03A9");
  print.Assign(Item("Save"));
  EXPECT_TRUE(print.Caption() == "&Save" && print.HelpContext() == 12);
}

TEST_F(ThemedMenus, EachPropertyIsLinkedUntilTheItemHasItsOwn) {
  const std::tuple<const char*, TValue, TValue> cases[] = {{"Caption", "first", "own"},
                                                           {"Hint", "first", "own"},
                                                           {"ImageIndex", 1, 2},
                                                           {"HelpContext", 1, 2},
                                                           {"ShortCut", 65, 66}};
  TAction& print = Get<TAction>("Print");
  TElMenuItem& item = Add(u"");
  item.SetAction(&print);
  for (const auto& [name, first, own] : cases) {
    const TValue at_first = GetProperty(print, name), shown = GetProperty(item, name);
    SetProperty(print, name, first);
    EXPECT_FALSE(item.Stores(name) || GetProperty(item, name) == shown) << name;
    // Its own value ends the link, so putting the action back no longer reaches the item.
    SetProperty(item, name, own);
    const TValue kept = GetProperty(item, name);
    SetProperty(print, name, at_first);
    EXPECT_TRUE(item.Stores(name) && GetProperty(item, name) == kept) << name;
  }
}

TEST_F(ThemedMenus, TheLinkTellsAndGivesWhatIsLinked) {
  using L = TMenuActionLink;
  const std::tuple<const char*, bool (L::*)() const, void (*)(L&)> cases[] = {
      {"Caption", &L::IsCaptionLinked, [](L& link) { link.SetCaption("new"); }},
      {"Hint", &L::IsHintLinked, [](L& link) { link.SetHint("new"); }},
      {"Checked", &L::IsCheckedLinked, [](L& link) { link.SetChecked(false); }},
      {"Enabled", &L::IsEnabledLinked, [](L& link) { link.SetEnabled(false); }},
      {"Visible", &L::IsVisibleLinked, [](L& link) { link.SetVisible(false); }},
      {"ImageIndex", &L::IsImageIndexLinked, [](L& link) { link.SetImageIndex(4); }},
      {"ShortCut", &L::IsShortCutLinked, [](L& link) { link.SetShortCut(TextToShortCut("F2")); }},
      {"OnClick", &L::IsOnExecuteLinked, [](L& link) { link.SetOnExecute([](TObject*) {}); }}};
  // Each link is asked three times: without an action, with one, and after it was given a value
  // that differs from the action's, which ends the link.
  for (const auto& [name, linked, give] : cases) {
    TElMenuItem& item = Add(u"");
    EXPECT_FALSE((item.ActionLink().*linked)()) << name;
    item.SetAction(&Get<TAction>("Print"));
    EXPECT_TRUE((item.ActionLink().*linked)() && !item.Stores(name)) << name;
    give(item.ActionLink());
    EXPECT_TRUE(!(item.ActionLink().*linked)() && item.Stores(name)) << name;
  }
  // Paper has ended this link already, so the link passes nothing on.
  Item("Paper").ActionLink().SetCaption("new");
  EXPECT_EQ(Item("Paper").Caption(), u"Own");
}

// Offers handlers that a description can name. Shared logs the sender, which shows whether the
// item or its action made the call.
class TFormWithHandlers : public TForm {
  CLASS_OF(TFormWithHandlers, TForm)
 public:
  TFormWithHandlers() : TForm(nullptr) {}
  void Shared(TObject* sender) { log += "shared:" + static_cast<TComponent*>(sender)->Name() + " "; }
  void Other(TObject*) { log += "other "; }
  std::string log;
};
PUBLISHED(TFormWithHandlers) { HANDLERS(Shared, Other); }

TEST_F(ThemedMenus, ADescribedHandlerThatIsTheActionsCountsAsLinked) {
  TFormWithHandlers own;
  // The menu comes before the action it names. Same has the action's handler, so Loaded drops it
  // and the action runs with itself as sender; Differs keeps its own.
  ReadDescription(own, R"(TFormWithHandlers Own
  TElPopupMenu Menu
    TElMenuItem Same Action=Act OnClick=Shared
    TElMenuItem Differs Action=Act OnClick=Other
  TAction Act OnExecute=Shared
)");
  const TElMenuItem& root = dynamic_cast<TElPopupMenu&>(*own.FindComponent("Menu")).Items();
  root[0]->Click(), root[1]->Click();
  EXPECT_EQ(std::exchange(own.log, {}), "shared:Act other ");
  const std::string text = WriteDescription(own);
  EXPECT_TRUE(text.find("OnClick=Shared") == text.npos && text.find("OnClick=Other") != text.npos) << text;
  // Same follows the new handler because it kept no copy of the old one.
  root[0]->Action()->OnExecute = Note("later");
  root[0]->Click(), root[1]->Click();
  EXPECT_EQ(TakeLog() + own.log, "later other ");
}

// Rows are 24 high and entries 58 wide: File spans 2 to 60, Edit begins a second row, and Help
// goes on there from 60 to 118.
TEST_F(ThemedMenus, ABreakBeginsANewRowInTheBar) {
  auto& bar = Get<TMainMenuBar>("Bar");
  Item("File").SetBreak(mbBreak);
  EXPECT_EQ(bar.Height(), 24) << "the first entry has no row to leave";
  Item("Edit").SetBreak(mbBarBreak);
  Item("Edit").Add(u"below");
  Get<TElMainMenu>("Main").Items().Add(u"Help");
  EXPECT_EQ(bar.Height(), 48);
  EXPECT_EQ(bar.EntryRect(0), (TRect{2, 0, 60, 24}));
  EXPECT_EQ(bar.EntryRect(1), (TRect{2, 24, 60, 48}));
  EXPECT_EQ(bar.EntryRect(2), (TRect{60, 24, 118, 48}));
  // Clicks at heights 14 and 38 hit the two rows, and each menu must open at the lower edge of its
  // own row.
  for (const int y : {24, 48}) {
    AnswerMenu([&](TPopupMenu& open) {
      EXPECT_EQ(open.PopupPoint(), bar.ClientToScreen({2, y}));
      log += open.Items().ShownItems()[0]->Caption() + " ", open.CloseMenu();
    });
    Click(bar, 10, y - 10), Settle();
  }
  EXPECT_EQ(TakeLog(), "&Save below ");

  TForm copy(nullptr);
  ReadDescription(copy, WriteDescription(*form));
  EXPECT_EQ(dynamic_cast<TMainMenuBar&>(*copy.FindComponent("Bar")).EntryRect(1).Bottom, 48);
  Get<TElMainMenu>("Main").SetRightToLeft(true);
  // Mirrored in the width of 400: 400 less 60 and less 2.
  EXPECT_EQ(bar.EntryRect(1), (TRect{340, 24, 398, 48}));
  Item("Edit").SetVisible(false);
  EXPECT_EQ(bar.Height(), 24);
}

TEST_F(ThemedMenus, TheBarOfAPlainMenuHasRowsToo) {
  auto* plain = new TMainMenu(form.get());
  plain->Items().Add("a"), plain->Items().Add("b")->SetBreak(mbBreak);
  form->SetMenu(plain);
  Get<TMainMenuBar>("Bar").Invalidate();
  PictureOf(*form), Settle();
  EXPECT_EQ(Get<TMainMenuBar>("Bar").EntryRect(1).TopLeft(), (TPoint{2, 24}));
  EXPECT_EQ(Get<TMainMenuBar>("Bar").Height(), 48);
}

TEST_F(ThemedMenus, FromRightToLeftTheDotsStandBeforeTheWord) {
  TElMenuItem& item = Add(u"&Open...");
  const auto underline = [&] {
    TBitmap picture(200, 20);
    TRect rect{0, 0, 200, 20};
    // Only the underline is drawn, so its left edge tells where the O stands. From the right, the
    // four letters take the last 40 of 200 pixels and the dots lie before them.
    item.DoDrawText(*picture.Canvas(), item.Caption(), themed::DT_PREFIXONLY, false, rect);
    return RegionOf(picture, clWhite).Bounds().Left;
  };
  EXPECT_EQ(underline(), 0);
  popup->SetRightToLeft(true);
  EXPECT_EQ(underline(), 200 - 40);
}

TEST_F(ThemedMenus, ItemsTellTheirChanges) {
  TElMenuItem &a = Add(u"a"), &b = Add(u"b");
  a.SetDefault(true);
  a.OnChange = [&](TObject*, TElMenuItem*, bool rebuild) { log += rebuild ? "rebuild " : "redraw "; };
  // Setting the default again tells nothing. Greying a single entry is a redraw, and a loses its
  // default to b, which is a rebuild.
  a.SetDefault(true), a.SetEnabled(false), b.SetDefault(true);
  EXPECT_EQ(TakeLog(), "redraw rebuild ");
  a.Add(u"below"), log.clear(), a.SetEnabled(true);
  EXPECT_EQ(TakeLog(), "rebuild ");
}

TEST_F(ThemedMenus, AChangeMayEndAllItems) {
  TAction& print = Get<TAction>("Print");
  const std::function<void(TElMenuItem&)> changes[] = {
      [](auto& item) { item.SetChecked(false); }, [](auto& item) { item.SetRadioItem(true); },
      [](auto& item) { item.SetDefault(true); },  [](auto& item) { item.SetGroupIndex(2); },
      [](auto& item) { item.SetMenuIndex(1); },   [&](auto&) { print.SetCaption("New"); }};
  for (const auto& change : changes) {
    TElMenuItem& first = Add(u"a");
    first.SetAction(&print), Add(u"b").SetAction(&print);
    // The handler removes itself and then all entries while the change is still running.
    popup->OnChange = [&](TObject*) { popup->OnChange = nullptr, popup->Items().Clear(); };
    change(first);
    // One may be left: SetMenuIndex has taken the entry out when the handler clears the rest, and
    // then puts it back.
    EXPECT_LE(popup->Items().Count(), 1);
    popup->Items().Clear();
  }
}

TEST_F(ThemedMenus, EndingTellsWhatFailedAndGoesOn) {
  static std::string box;
  const auto before = std::exchange(TApplication::ErrorBox, [](const std::string& text) { box = text; });
  TRef<TElMenuItem> save = &Item("Save");
  // Removing File tells the menu, whose handler raises. The failure is shown with the name of its
  // step, and Save is freed all the same.
  Get<TElMainMenu>("Main").OnChange = [](TObject*) { throw Exception("no"); };
  Item("File").Free();
  TApplication::ErrorBox = before;
  EXPECT_EQ(box, "Removal from parent failed: no");
  EXPECT_TRUE(!save && Get<TElMainMenu>("Main").Items().Count() == 1);
}

TEST_F(ThemedMenus, AShortCutClicksItsWayDown) {
  // An exception on the way is handed to the application, and Save below is still clicked.
  Item("File").OnClick = [&](TObject*) { log += "file ", throw Exception("oops"); };
  Item("Save").OnClick = Note("save");
  TypeKey('S', {ssCtrl, ssShift});
  EXPECT_EQ(TakeLog(), "file save ");
  EXPECT_EQ(TakeErrors(), std::vector<std::string>{"oops"});

  // File replaces the entry that was looked for; the path is looked up again, and the new one is
  // clicked instead.
  Item("File").OnClick = [&](TObject*) {
    Item("File").Clear();
    Item("File").Add(u"new", Note("new"))->SetShortCut(ShortCut('S', {ssCtrl, ssShift}));
  };
  TypeKey('S', {ssCtrl, ssShift});
  Item("File").SetEnabled(false);
  // A disabled item on the way uses up the key without a click, so only the log of the earlier
  // press is left.
  EXPECT_TRUE(Get<TElMainMenu>("Main").IsShortCut('S', {ssCtrl, ssShift}));
  EXPECT_EQ(TakeLog(), "new ");
}

TEST_F(ThemedMenus, AnUpdateMayEndTheFormBeforeItsShortCutsAreAsked) {
  Get<TAction>("Print").OnUpdate = [&](TObject*) {
    // Released first, so that the form is freed once even if the handler is called again.
    if (form) form.release()->Free();
  };
  PressKey('S', {ssCtrl, ssShift});
  EXPECT_TRUE(TakeErrors().empty());
}

TEST_F(ThemedMenus, AChangeOrTheMouseMayEndTheForm) {
  const auto end = [&](auto&&...) {
    if (form) form.release()->Free();
  };
  Add(u"Hay"), popup->OnChange = end;
  Post(popup, [&] { popup->Items().Clear(); }), Settle();
  form.reset(new TForm(nullptr)), Show("  TMainMenuBar Bar 0 0 400 24\n  TElMainMenu Main\n    TElMenuItem File\n");
  Get<TMainMenuBar>("Bar").OnMouseMove = end;
  MoveMouse(Get<TMainMenuBar>("Bar"));
  EXPECT_TRUE(!form && TakeErrors().empty());
}

TEST_F(ThemedMenus, LettersChooseSelectOrClose) {
  Add(u"&Fa"), Add(u"&Fb"), Add(u"&Gone").SetEnabled(false), Add(u"Plain"), Add(u"&Ha").SetEnabled(false), Add(u"&Hb");
  Add(u"&Ta"), Add(u"&Tb"), Add(u"&Tc");
  // Repeating a letter goes through its entries and wraps round: two Fs stand on &Fb, three on &Fa
  // again. A disabled &Gone closes the menu without a click, Q fits nothing and leaves it open,
  // and H passes over &Ha to choose &Hb at once. VK_NUMPAD0 + 8 is 104, the code of a small h, and
  // must not count as that letter.
  const std::pair<std::vector<int>, const char*> cases[] = {{{'F', VK_RETURN}, "&Fa "},
                                                            {{'F', 'F', VK_RETURN}, "&Fb "},
                                                            {{'F', 'F', 'F', VK_RETURN}, "&Fa "},
                                                            {{'T', 'T', VK_RETURN}, "&Tb "},
                                                            {{'T', 'T', 'T', 'T', VK_RETURN}, "&Ta "},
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

TEST_F(ThemedMenus, TheBarFindsLettersAsAMenuDoes) {
  TElMenuItem& root = Get<TElMainMenu>("Main").Items();
  for (const TElFString caption : {u"&Exit", u"&Find", u"Window", u"Tools"})
    root.Add(caption, Note(std::string(caption.begin(), caption.end())));
  Item("Edit").OnClick = Note("&Edit"), Item("File").SetEnabled(false);
  auto* button = new TButton(form.get());
  button->SetCaption("&Try"), button->OnClick = Note("button"), button->SetTop(100), button->SetParent(form.get());
  // F passes over the disabled File, E goes from Edit to Exit and back, W finds Window by its
  // first letter, and for T the button's mark wins over the unmarked Tools.
  for (char letter : {'F', 'E', 'E', 'E', 'W', 'T'}) TypeKey(letter, {ssAlt}), Settle();
  EXPECT_EQ(TakeLog(), "&Find &Edit &Exit &Edit Window button ");
}

TEST_F(ThemedMenus, ABarBreakDrawsALineBetweenTheColumns) {
  Add(u"a");
  TElMenuItem& second = Add(u"b");
  // Only mbBarBreak draws the line, 24 pixels for the height of one entry.
  for (auto [kind, line] : {std::pair{mbBreak, 0}, {mbBarBreak, 24}}) {
    second.SetBreak(kind);
    Popup([&, line = line] {
      EXPECT_EQ(Pixels(PictureOf(dynamic_cast<TWinControl&>(*FindControl({205, 205}))), clBtnShadow), line);
      popup->CloseMenu();
    });
  }
}

TEST_F(ThemedMenus, ADialogThatComesUpClosesThem) {
  Add(u"Hay");
  AnswerModal([&](TCustomForm& dialog) {
    // By the time the dialog answers, the menu that was open before it must be closed.
    log += popup->IsOpen() ? "covered " : "free ";
    dialog.SetModalResult(mrOk);
  });
  Popup([] { ShowMessage("Feeding time"); });
  EXPECT_EQ(TakeLog(), "free ");
}

TEST_F(ThemedMenus, GoWithTheirWindow) {
  Add(u"Hay");
  Popup([&] {
    form->Hide();
    EXPECT_FALSE(popup->IsOpen());
    popup->CloseMenu();
  });
}

TEST_F(ThemedMenus, WhereAPopupOpensAndWhichButtonChooses) {
  Add(u"a");
  auto click = [&](int x, TMouseButton button) {
    Popup([&] { MoveMouse({x, 212}), ClickMouse(button), popup->CloseMenu(); });
    return TakeLog();
  };
  // The menu opens at 200, so 210 lies on an entry. RightToLeft leaves it there; the direction of
  // the form makes it open to the left, where 190 hits.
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
    // Down selects Save, which puts its hint in the application. F1 asks for its help page, 12,
    // and S chooses it.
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

TEST_F(ThemedMenus, TheBarIsPaleWhileAnotherFormIsInFront) {
  TFakeThemes themes;
  themed::ThemeService.IsAppThemed = [] { return true; };
  auto& bar = Get<TMainMenuBar>("Bar");
  int paints = 0;
  // Counts paintings, so that a change of the front form is seen to paint the bar once, neither
  // more nor less.
  bar.SetWindowProc([&](TMessage& message) {
    paints += message.Kind == TMessage::Paint;
    bar.WndProc(message);
  });
  const auto looks_pale = [&] {
    bar.Update();
    EXPECT_EQ(std::exchange(paints, 0), 1);
    const bool pale = Pixels(Picture(bar), clBtnShadow) > 0;
    return paints = 0, pale;
  };
  bar.Invalidate();
  EXPECT_FALSE(looks_pale());
  TOwned<TForm> other{new TForm(nullptr)};
  other->Show();  // by the program: the user does nothing
  EXPECT_TRUE(looks_pale());
  other->Hide();
  EXPECT_FALSE(looks_pale());
  // The procedure refers to locals of this test and has to go before they do.
  bar.SetWindowProc({});
}

TEST_F(ThemedMenus, TheBarGoesOnWithOnePressAndLeavesArrowsToSubmenus) {
  auto& bar = Get<TMainMenuBar>("Bar");
  Item("Edit").Add(u"Cut");
  Item("Save").Add(u"Copy", Note("copy"));
  const TPoint edit = bar.ClientToScreen(bar.EntryRect(1).TopLeft() + TPoint{9, 9});
  // The answers are used in turn: the first for the menu of File, the next for that of Edit, which
  // opens from a single press without a move before it. A second press on Edit closes it.
  AnswerMenu([&](TPopupMenu&) {  // the mouse of a finger has not moved there before
    MouseInput(*TWindow::Of(*form), {ikMouseDown, edit - form->BoundsRect().TopLeft(), edit, mbLeft, {ssLeft}});
  });
  AnswerMenu([&](TPopupMenu& menu) {
    EXPECT_TRUE(bar.AccessibleItem(1).Selected);
    MoveMouse(edit), ClickMouse();
    EXPECT_FALSE(menu.IsOpen());
  });
  Click(bar, 10, 10), Settle();
  AnswerMenu([](TPopupMenu&) {
    // Right opens the entries below Save and Left closes them; neither moves on along the bar, so
    // Return hits Copy.
    TypeKey(VK_DOWN), TypeKey(VK_RIGHT), TypeKey(VK_LEFT), TypeKey(VK_RIGHT), TypeKey(VK_RETURN);
  });
  Click(bar, 10, 10), Settle();
  EXPECT_EQ(TakeLog(), "copy ");
}

TEST_F(ThemedMenus, ACommandInTheBarRunsWhenItIsPressedNotWhenItIsPassed) {
  auto& bar = Get<TMainMenuBar>("Bar");
  Item("Edit").OnClick = Note("edit");
  Get<TElMainMenu>("Main").Items().Add(u"Help")->Add(u"About");
  const TPoint edit = bar.ClientToScreen(bar.EntryRect(1).TopLeft() + TPoint{9, 9});
  AnswerMenu([&](TPopupMenu& menu) {
    // Edit has no entries: passing it with the mouse leaves the menu of File open, and the right
    // arrow goes on to Help. Only the press runs it.
    MoveMouse(edit);
    EXPECT_TRUE(menu.IsOpen());
    TypeKey(VK_RIGHT);
  });
  AnswerMenu([&](TPopupMenu&) {
    EXPECT_TRUE(bar.AccessibleItem(2).Selected);
    EXPECT_EQ(TakeLog(), "");
    ClickMouse();
  });
  Click(bar, 10, 10), Settle();
  EXPECT_EQ(TakeLog(), "edit ");
}

TEST_F(ThemedMenus, Sizes) {
  TElMenuItem &item = Add(u"&Abc"), &line = Add(u"-");
  // Three letters of ten between margins of 15; the mark for the underline takes no room.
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
  // The picture counts with its width of 7, and the last 1 is what OnMeasureItem adds.
  EXPECT_EQ(Measured(item).Width, 23 + 7 + 31 + 15 + 1);
  EXPECT_TRUE(log.starts_with("TElPopupMenu"));
}

TEST_F(ThemedMenus, MarksStandAtTheirEndOfTheEntry) {
  SetTextMeasurer(nullptr);
  const struct {
    std::function<void(TElMenuItem&)> Set;
    bool AtTheEnd;
  } marks[] = {{[](auto& item) { item.SetChecked(true); }, false},
               {[](auto& item) { item.SetRadioItem(true), item.SetChecked(true); }, false},
               {[](auto& item) { item.SetShortCut(TextToShortCut("F2")); }, true},
               {[](auto& item) { item.Add(u"below"); }, true}};
  const auto drawn = [](TElMenuItem& item) {
    TBitmap picture(200, 24, pf24bit);
    item.DrawEntry(*picture.Canvas(), {0, 0, 200, 24}, mesNormal);
    return picture;
  };
  for (const TDrawStyle style : {tdsNormal, tdsOfficeXP, tdsWindowsXP})
    for (const bool from_right : {false, true})
      for (const auto& mark : marks) {
        popup->SetDrawStyle(style), popup->SetRightToLeft(from_right);
        TElMenuItem& item = Add(u"");
        const TBitmap plain = drawn(item);
        mark.Set(item);
        const TBitmap marked = drawn(item);
        const TRect left{0, 0, 70, 24}, right{130, 0, 200, 24}, middle{70, 0, 130, 24};
        // Check marks stand at the beginning, short cuts and the sign for entries below at the
        // end, and RightToLeft swaps the two. A short cut from the right is true against true, so
        // the left part must differ.
        const bool at_right = mark.AtTheEnd != from_right;
        EXPECT_GT(Differences(marked.Part(at_right ? right : left), plain.Part(at_right ? right : left)), 5);
        EXPECT_EQ(Differences(marked.Part(at_right ? left : right), plain.Part(at_right ? left : right)), 0);
        EXPECT_EQ(Differences(marked.Part(middle), plain.Part(middle)), 0);
      }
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
  // The picture starts at 4, 3; when selected, it moves up and left by one and shows a shadow.
  EXPECT_TRUE(flat.Pixel(0, 0) == ColorToRGB(clBtnFace) && flat.Pixel(4, 3) == clRed && flat.Pixel(3, 2) != clRed);
  EXPECT_TRUE(lifted.Pixel(3, 2) == clRed && lifted.Pixel(20, 19) == ColorToRGB(clBtnShadow));
  popup->SetRightToLeft(true);
  EXPECT_EQ(Drawn(item).Pixel(flat.Width() - 5, 5), clRed);
  popup->SetAlphaForImages(List({clBlack}));
  EXPECT_EQ(Pixels(Drawn(item), clRed), 0);
  // The root's own list replaces both lists of the menu, so the black masks no longer count.
  popup->Items().SetSubMenuImages(List({clBlue}));
  EXPECT_GT(Pixels(Drawn(item), clBlue), 200);
  item.SetEnabled(false);
  EXPECT_TRUE(Pixels(Drawn(item), clBlue) == 0 && Pixels(Drawn(item), clBtnShadow) > 200);
  // With both lists gone the item's own bitmap is drawn.
  popup->Items().SubMenuImages()->Free(), popup->Images()->Free();
  item.Bitmap().Assign(Strip(8, {clLime}));
  EXPECT_TRUE(Pixels(Drawn(item), clLime) == 63 && Pixels(Drawn(item), clOlive) == 0);

  item.OnDrawItem = [](TObject*, TCanvas&, const TRect&, bool) {};
  EXPECT_EQ(Pixels(Drawn(item), clLime), 0);
}

}  // namespace
