// Menus over several runs of a program: the usage clock, saved layouts and the dialog that makes them.
#include "controls/chrome/menu_layout.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <random>

#include "controls/chrome/customizer.h"
#include "controls/chrome/menu_bar.h"
#include "controls/chrome/menu_usage.h"
#include "controls/chrome/special_items.h"
#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/core/registry.h"
#include "platform/core/stream.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "platform/widgets/plain_combo.h"

class TMenuHostForm : public TForm {
  CLASS_OF(TMenuHostForm, TForm)
 public:
  using TForm::TForm;
  // Names are joined without a separator, so clicks on Made and then Open leave "MadeOpen".
  void ItemClick(TObject* sender) { clicked += dynamic_cast<TComponent&>(*sender).Name(); }

  TCoolWindowMain* Bar = nullptr;
  std::string clicked;
};

// Publishing is what lets descriptions and stored layouts refer to the handler by name, as
// Host.ItemClick.
PUBLISHED(TMenuHostForm) {
  COMPONENTS(Bar);
  HANDLERS(ItemClick);
}

namespace {

constexpr const char* Host = R"(TMenuHostForm Host 100 100 500 300 ""
  TImageList Pictures Width=32 Height=32 Strip=images
  TCoolWindowMain Bar Align=alTop AutoSize=yes
    TCoolItemMain2000 FileItem Caption="&File"
    TCoolItemMain2000 ViewItem Caption="&View"
)";
// Save starts disabled, so the tests can tell whether a layout or the dialog changes the state of
// an item.
constexpr const char* File = R"(TCoolWindowPopup FileMenu AutoSize=yes CoolItem=Host.FileItem Images=Host.Pictures
  TCoolItem95 Open Caption="&Open" Font=menu ImageIndex=24 OnClick=Host.ItemClick
  TCoolItem95 Save Caption="&Save" ImageIndex=40 Enabled=no OnClick=Host.ItemClick
  TCoolItem95 Recent Caption="&Recent" ImageIndex=30
)";
// Zoom is the one item here that hides, after 1000 ms without use. Open has the same name as an
// item of FileMenu but no handler, so a mix-up of the two shows.
constexpr const char* View = R"(TCoolWindowPopup ViewMenu AutoSize=yes CoolItem=Host.ViewItem
  TCoolItem95 Zoom Caption="&Zoom" HideUnused=yes HideDelay=1000
  TCoolItemSeparator2000 Line
  TCoolItem95 Open Caption="Open &Wide"
  TCoolItemTrigger More
)";
// Hangs from an item of FileMenu, which therefore has to be read first.
constexpr const char* Recent = R"(TCoolWindowPopup RecentMenu AutoSize=yes CoolItem=FileMenu.Recent
  TCoolItem95 Last Caption="&Last"
)";

// An item without a name, such as a separator made in code, adds only the space before it. That is
// why some expected texts end in a space.
std::string Names(const TCoolWindow& window) {
  std::string names;
  for (const TCoolItem* item : window.Items()) names += (names.empty() ? "" : " ") + item->Name();
  return names;
}

// Gives the first match. Where a menu holds two items called Open, the second has to be reached by
// its index.
TCoolItem& ItemOf(const TCoolWindow& window, const std::string& name) {
  for (TCoolItem* item : window.Items())
    if (item->Name() == name) return *item;
  throw EComponentError(window.Name() + " has no " + name);
}

// The eight raw bytes of the double, which is the form in which the store keeps times.
std::string Bytes(double time) { return {reinterpret_cast<const char*>(&time), sizeof time}; }

// A program with a bar and three drop-downs that the application owns.
struct SavedMenus : testing::Test {
  TTestClock clock;
  TOwned<TMenuHostForm> host;
  TOwned<TCoolWindowPopup> file, view, recent;
  TRegistry store;

  // The run is ended first, so that nothing kept in memory from an earlier test gets into the
  // fresh registry.
  void SetUp() override {
    EndMenuRun();
    SetRegistryFile("");
    Start();
    store.OpenKey(MenuRegistryKey(), true);
  }
  // A test that provokes an error has to take it itself, or it fails here.
  void TearDown() override {
    End();
    EXPECT_THAT(TakeErrors(), testing::IsEmpty());
  }
  // Owned by the application, since other drop-downs take no part in saved layouts.
  static TCoolWindowPopup* Menu(const std::string& description) {
    auto* menu = new TCoolWindowPopup(&Application());
    ReadDescription(*menu, description);
    return menu;
  }
  // The order follows the references: the form first, then FileMenu, then RecentMenu, which hangs
  // from an item of it. Activating comes last, because that is when layouts are loaded and must
  // find all the menus.
  void Start(const std::string& more_in_file = "") {
    host.reset(new TMenuHostForm(&Application()));
    ReadDescription(*host, Host);
    file.reset(Menu(File + more_in_file));
    view.reset(Menu(View));
    recent.reset(Menu(Recent));
    host->Show();
    ActiveInput(true);
  }
  // Frees in the reverse order of Start and then ends the run. The registry is kept, so a
  // following Start sees what this run has stored.
  void End() {
    recent.reset(), view.reset(), file.reset(), host.reset();
    EndMenuRun();
  }
  void Restart(const std::string& more_in_file = "") { End(), Start(more_in_file); }

  // The answer is prepared before Execute, which opens the dialog and runs it. The work is done
  // inside the dialog, then OK or Cancel is clicked; the result is that of Execute.
  bool Customize(std::function<void(TCustomizerForm&)> work, int key = VK_RETURN) {
    AnswerModal([=](TCustomForm& form) {
      work(dynamic_cast<TCustomizerForm&>(form));
      Click(dynamic_cast<TControl&>(*form.FindComponent(key == VK_RETURN ? "OKButton" : "CancelButton")));
    });
    return host->Bar->Execute();
  }
  // The click selects the item and gives its list the focus, which the key needs.
  static void Remove(TCustomizerForm& dialog, const std::string& name) {
    Click(ItemOf(*dialog.CoolWindowMenu, name));
    TypeKey(VK_LEFT, {ssCtrl});
  }
  static void Add(TCustomizerForm& dialog, const std::string& name) {
    Click(ItemOf(*dialog.CoolWindowAvail, name));
    TypeKey(VK_RIGHT, {ssCtrl});
  }
  static void NextMenu(TCustomizerForm& dialog) {
    dialog.MainItemsComboBox->SetFocus();
    TypeKey(VK_DOWN);
  }
  // The drag starts at 20, 5 within the control. The target is given on the screen, so that it can
  // lie in another list.
  static void Drag(TControl& from, TPoint screen) { DragMouse(from, {20, 5}, from.ScreenToClient(screen)); }
};

// --- The usage clock ---------------------------------------------------------------------------------------------

TEST_F(SavedMenus, RunTimeAddsUpOverRuns) {
  EXPECT_EQ(store.ReadBinaryData("LastUsed_ViewMenu_Zoom"), Bytes(0));
  EXPECT_TRUE(store.ValueExists("LastUsed_RecentMenu_Last")) << "loaded after the first one that hides";
  EXPECT_FALSE(store.ValueExists("LastUsed_FileMenu_Open")) << "loaded before it";
  clock.Advance(5000);
  ItemOf(*view, "Zoom").Click();
  EXPECT_EQ(store.ReadBinaryData("LastUsed_ViewMenu_Zoom"), Bytes(5000));
  clock.Advance(400);
  End();
  // 5000 ms up to the click and 400 after it.
  EXPECT_EQ(store.ReadBinaryData("~tickcount"), Bytes(5400));
  clock.Advance(1'000'000);  // in which the program does not run
  Start();
  clock.Advance(600);
  // The clock goes on from 5400, so this is 6000 and the last use at 5000 is exactly 1000 ms ago.
  // That is not yet more than the delay; one millisecond later it is.
  EXPECT_FALSE(ItemOf(*view, "Zoom").IsHiddenNow());
  clock.Advance(1);
  EXPECT_TRUE(ItemOf(*view, "Zoom").IsHiddenNow());
  // Sixty days are 5,184,000,000 ms, more than the 4,294,967,295 that 32 bits can hold.
  for (int day = 0; day < 60; ++day) clock.Advance(86'400'000);
  EXPECT_EQ(MenuRunTime(), 6001 + 60 * 86'400'000.0) << "beyond 32 bits";
}

TEST_F(SavedMenus, DamagedTimesCountAsNone) {
  // Not a number, negative, infinite, and three bytes where eight are needed.
  for (const std::string& bytes : {Bytes(NAN), Bytes(-1), Bytes(INFINITY), std::string("abc")}) {
    // The run has to end before the bytes are written, as ending it stores the clock and would
    // replace them.
    End();
    store.WriteBinaryData("~tickcount", bytes);
    store.WriteBinaryData("LastUsed_ViewMenu_Zoom", bytes);
    Start();
    EXPECT_EQ(MenuRunTime(), 0);
    EXPECT_EQ(ItemOf(*view, "Zoom").LastUsed(), 0);
  }
}

TEST_F(SavedMenus, NothingIsWrittenWithoutItemsThatHide) {
  End();
  // SetUp has already run menus with an item that hides, so their entries are removed before the
  // actual test.
  SetRegistryFile("");
  file.reset(Menu("TCoolWindowPopup Plain\n  TCoolItem95 One\n"));
  clock.Advance(10);
  file->Items()[0]->Click();
  EndMenuRun();
  EXPECT_FALSE(store.KeyExists(MenuRegistryKey()));
  SetProgramFile("C:\\A\\B.exe");
  // The backslashes of the program's path become slashes, since in a registry key they would start
  // new levels.
  EXPECT_EQ(MenuRegistryKey(), "\\Software\\VavuRer\\Vero Rodev Uri\\C:/A/B.exe");
  SetProgramFile("");
}

// --- Layouts -----------------------------------------------------------------------------------------------------

TEST_F(SavedMenus, LayoutsAreCutIntoChunks) {
  // Measures the stream with a hint of 300 characters, then lengthens the hint by what is missing.
  // If it measured 700 and 4097 is wanted, the hint gets 300 + 4097 - 700 = 3697 characters.
  auto save_with_size = [&](std::int64_t size) {
    file->SetHint(std::string(300, 'x'));
    TMemoryStream stream;
    WriteComponent(stream, *file);
    file->SetHint(std::string(static_cast<std::size_t>(300 + size - stream.Size()), 'x'));
    host->Bar->SaveState();
  };
  save_with_size(4097);
  EXPECT_EQ(store.ReadInteger("FileMenu.Parts"), 3);
  EXPECT_EQ(store.GetDataSize("FileMenu.3"), 1);
  // Two full chunks and no empty third one: the edge case of the cutting loop.
  save_with_size(4096);
  EXPECT_EQ(store.ReadInteger("FileMenu.Parts"), 2);
  EXPECT_EQ(store.GetDataSize("FileMenu.2"), 2048);
  EXPECT_TRUE(store.ValueExists("RecentMenu.Parts")) << "sub-menus are saved, too";
  const std::string hint = file->Hint();
  Restart();
  EXPECT_EQ(file->Hint(), hint) << "the third chunk is left over and ignored";

  // One byte above the limit. This is reported as an error that names the chunk, and the menu
  // keeps the items of its description.
  store.WriteBinaryData("FileMenu.2", std::string(2049, 'x'));
  Restart();
  EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::HasSubstr("FileMenu.2")));
  EXPECT_EQ(Names(*file), "Open Save Recent");
}

TEST_F(SavedMenus, ItemsComeBackWithHandlersAndSubmenus) {
  // Owned by the form and not by the menu, unlike the separator below, so that loading is tried
  // with both.
  auto* made = new TCoolItem2000(host.get());
  made->SetName("Made");
  made->SetCaption("Made at run time");
  made->SetEnabled(false);
  made->OnClick = {host.get(), &TMenuHostForm::ItemClick};
  file->AddItem(made);
  file->AddItem(new TCoolItemSeparator2000(file.get()));
  // Open goes from index 0 to 3, behind Made and before the separator.
  file->MoveItem(0, 3);
  ItemOf(*file, "Open").SetCaption("Renamed");
  host->Bar->SaveState();
  // Changed after saving, so the layout still says disabled when it is loaded.
  ItemOf(*file, "Save").SetEnabled(true);
  host->Bar->LoadState();
  EXPECT_EQ(Names(*file), "Save Recent Made Open ") << "none twice, whoever owns them";
  EXPECT_EQ(&ItemOf(*file, "Made"), made);
  EXPECT_TRUE(ItemOf(*file, "Save").Enabled()) << "that is the program's business";

  // The new run has no Made and no separator of its own, so both are created from the layout. Made
  // therefore takes the stored state and is disabled.
  Restart();
  ASSERT_EQ(Names(*file), "Save Recent Made Open ");
  EXPECT_EQ(ItemOf(*file, "Open").Caption(), "Renamed");
  EXPECT_FALSE(ItemOf(*file, "Made").Enabled());
  EXPECT_EQ(recent->CoolItem(), &ItemOf(*file, "Recent"));
  EXPECT_EQ(ItemOf(*file, "Open").Top(), ItemOf(*file, "Made").BoundsRect().Bottom);
  // Click runs the handler even though Made is disabled. The handler was found again by its stored
  // name.
  ItemOf(*file, "Made").Click();
  ItemOf(*file, "Open").Click();
  EXPECT_EQ(host->clicked, "MadeOpen");
}

TEST_F(SavedMenus, OnlyTheFirstActivationLoads) {
  host->Bar->SaveState();
  // Differs from what was saved, so another load would show by putting Open back in front.
  file->MoveItem(0, 2);
  ActiveInput(true);
  EXPECT_EQ(Names(*file), "Save Recent Open");
  for (bool automatic : {false, true}) {
    const TOwned<TCoolWindowMain> bar(new TCoolWindowMain(nullptr));
    bar->SetAutoSaveState(automatic);
    // Moves the item, and with it FileMenu, to the new bar. This bar has not been activated yet,
    // so whether it loads depends on AutoSaveState alone.
    bar->AddItem(file->CoolItem());
    ActiveInput(true);
    EXPECT_EQ(Names(*file), automatic ? "Open Save Recent" : "Save Recent Open");
    // Gives the item back before the bar is freed at the end of the pass.
    host->Bar->AddItem(file->CoolItem());
  }
}

TEST_F(SavedMenus, NamesInStreamsFindHandlersAndItems) {
  TCoolItem* item = file->CoolItem();
  EXPECT_THAT(WriteDescription(*file), testing::HasSubstr("CoolItemRef=\"Host.Bar.FileItem\""));
  EXPECT_THAT(WriteDescription(*file), testing::HasSubstr("BindedMethods=(\"OnClick=Host.ItemClick\")"));
  // Only the second entry can be bound, and its component is found although the case differs.
  // Caption is no event, Gone does not exist, Host has no method after it, and the empty text has
  // no equals sign.
  file.reset(Menu(R"(TCoolWindowPopup Late CoolItemRef="Host.Bar.FileItem"
  TCoolItem95 One BindedMethods=("Caption=Host.ItemClick" "OnClick=host.ItemClick" "OnClick=Gone.Click" "OnPaint=Host" "")
)"));
  recent.reset(Menu("TCoolWindowPopup Lost CoolItemRef=\"Host.Pictures\"\n"));
  // Reading only notes the path; the link is made by the next activation.
  EXPECT_EQ(file->CoolItem(), nullptr);
  ActiveInput(true);
  EXPECT_EQ(file->CoolItem(), item);
  EXPECT_EQ(recent->CoolItem(), nullptr) << "that is no item";
  file->Items()[0]->Click();
  EXPECT_EQ(host->clicked, "One");
}

TEST_F(SavedMenus, DamagedLayoutChangesNothing) {
  // Saved in another order than the menu has afterwards, so that a load which wrongly succeeds can
  // be seen.
  file->MoveItem(0, 2);
  host->Bar->SaveState();
  file->MoveItem(2, 0);
  const std::string whole = *store.ReadBinaryData("FileMenu.1"), before = WriteDescription(*file);
  auto load = [&](const std::string& bytes) {
    store.WriteBinaryData("FileMenu.1", bytes);
    return LoadWindowLayout(*file, MenuRegistryKey(), "FileMenu");
  };
  std::string other_class = whole;
  // Replaces the length byte and the 11 letters of the class name. The new length 0x0F is 15, that
  // of TCoolToolButton, so the stream stays readable and only the trial build can refuse it.
  other_class.replace(whole.rfind("TCoolItem95") - 1, 12, "\x0FTCoolToolButton");
  EXPECT_FALSE(load(other_class)) << "it cannot stand in a drop-down";
  for (std::size_t size = 0; size < whole.size(); ++size) EXPECT_FALSE(load(whole.substr(0, size))) << size;
  // With 2 the second chunk is missing, 0 and -1 read nothing, and INT_MAX must stop at the first
  // gap instead of counting on.
  for (int parts : {2, 0, -1, INT_MAX}) {
    store.WriteInteger("FileMenu.Parts", parts);
    EXPECT_FALSE(load(whole)) << parts;
  }
  EXPECT_EQ(WriteDescription(*file), before);
  store.WriteInteger("FileMenu.Parts", 1);
  // The same bytes with the right count do load, so the refusals above were due to the damage.
  EXPECT_TRUE(load(whole));
  EXPECT_EQ(Names(*file), "Save Recent Open");
}

// A layout may be damaged in a way that still makes sense. --gtest_random_seed tries other damage.
TEST_F(SavedMenus, NoDamageLosesAnItem) {
  host->Bar->SaveState();
  const std::string whole = *store.ReadBinaryData("FileMenu.1");
  const auto items = file->Items();
  // References that become empty when an item is freed, so a loss is noticed without touching
  // freed memory.
  const std::vector<TRef<TCoolItem>> own(items.begin(), items.end());
  std::mt19937 random(static_cast<unsigned>(GTEST_FLAG_GET(random_seed)));
  for (std::size_t at = 0; at < whole.size(); ++at) {
    std::string bytes = whole;
    // Two times in three a single bit is flipped; otherwise the byte is changed by a random
    // pattern.
    bytes[at] ^= static_cast<char>(random() % 3 ? 1u << random() % 8 : random());
    store.WriteBinaryData("FileMenu.1", bytes);
    // A refused layout is covered by the test above. Here only those matter that are accepted in
    // spite of the damage.
    if (!LoadWindowLayout(*file, MenuRegistryKey(), "FileMenu")) continue;
    for (const auto& item : own) {
      ASSERT_TRUE(item) << at;
      if (item->Parent() != file.get()) {
        EXPECT_THAT(ItemsSetAside(), testing::Contains(item.Get())) << at;
      }
    }
    // Whatever was accepted must leave a window that has finished loading and can still be
    // painted.
    EXPECT_FALSE(file->Is(csLoading));
    EXPECT_FALSE(PictureOf(*file).Empty()) << at;
  }
}

// --- The dialog --------------------------------------------------------------------------------------------------

TEST_F(SavedMenus, NothingToCustomize) {
  file->SetCoolItem(nullptr);
  TCoolItem* item = view->CoolItem();
  auto* of_the_form = new TCoolWindowPopup(host.get());
  of_the_form->SetName("OfTheForm");
  // The item now opens a menu of the form instead of ViewMenu. With FileMenu detached as well, the
  // bar leads to no drop-down of the application.
  of_the_form->SetCoolItem(item);
  EXPECT_FALSE(host->Bar->Execute());
  EXPECT_EQ(recent->CoolItem(), &ItemOf(*file, "Recent"));
  EXPECT_FALSE(THookList::All().ShowHiddenItems || THookList::All().CustomizerActive);
  host->Bar->SaveState();
  EXPECT_FALSE(store.ValueExists("OfTheForm.Parts"));
}

TEST_F(SavedMenus, KeysSelectAndMove) {
  // Both items share a shortcut and Last has a handler, so Ctrl+O in the dialog would leave a
  // trace in clicked if it ran a command.
  ItemOf(*file, "Open").SetShortCut(ShortCut('O', {ssCtrl}));
  ItemOf(*recent, "Last").SetShortCut(ShortCut('O', {ssCtrl}));
  ItemOf(*recent, "Last").OnClick = {host.get(), &TMenuHostForm::ItemClick};
  AnswerModal([&](TCustomForm& form) {
    auto& dialog = dynamic_cast<TCustomizerForm&>(form);
    TCoolWindowCustomizer& list = *dialog.CoolWindowMenu;
    // Gives the states in the order add, remove, up, down, once pending updates are done.
    auto enabled = [&] {
      Settle();
      return std::vector{dialog.AddAction->Enabled(), dialog.RemoveAction->Enabled(), dialog.UpAction->Enabled(),
                         dialog.DownAction->Enabled()};
    };
    MoveMouse(ItemOf(list, "Open"));
    EXPECT_THAT(enabled(), testing::Each(false)) << "the mouse selects nothing by itself";
    ClickMouse();
    // Open stands first in its list, so it can be removed or moved down but not up.
    EXPECT_THAT(enabled(), testing::ElementsAre(false, true, false, true));
    TypeKey('O', {ssCtrl});
    TypeKey(VK_UP);
    // Going up from the first item wraps round to the last.
    EXPECT_TRUE(ItemOf(list, "Recent").Selected());
    EXPECT_THAT(enabled(), testing::ElementsAre(false, true, true, false));
    // Recent is last, so moving it down does nothing. The two moves up then take it past Save and
    // past Open.
    TypeKey(VK_DOWN, {ssCtrl});
    TypeKey(VK_UP, {ssCtrl});
    TypeKey(VK_UP, {ssCtrl});
    EXPECT_EQ(Names(list), "Recent Open Save");
    // The selection goes from Recent to Open, which then moves behind Save: Recent Save Open.
    TypeKey(VK_DOWN);
    TypeKey(VK_DOWN, {ssCtrl});
    Click(list, 50, list.Height() - 5);
    EXPECT_EQ(list.GetSelectedItem(), nullptr);
    TypeKey(VK_RETURN);
  });
  EXPECT_TRUE(host->Bar->Execute());
  EXPECT_EQ(host->clicked, "");
  EXPECT_EQ(Names(*file), "Recent Save Open");
  EXPECT_FALSE(ItemOf(*file, "Save").Enabled());
  // The dialog needs items that can be dragged and placed differently; in the menu they must be as
  // before.
  EXPECT_EQ(ItemOf(*file, "Open").DragMode(), dmManual);
  EXPECT_EQ(ItemOf(*file, "Recent").BoundsRect().TopLeft(), (TPoint{0, 0}));
  EXPECT_EQ(recent->CoolItem(), &ItemOf(*file, "Recent"));
}

TEST_F(SavedMenus, DraggingWithinAndBetweenLists) {
  Customize([](TCustomizerForm& dialog) {
    TCoolWindowCustomizer &list = *dialog.CoolWindowMenu, &pool = *dialog.CoolWindowAvail;
    // Dropped in the lower part of Save, it lands behind it. The last drag aims at the upper part
    // of Open and lands before it.
    Drag(ItemOf(list, "Open"), ItemOf(list, "Save").ClientToScreen({20, 20}));
    EXPECT_EQ(Names(list), "Save Open Recent");
    Drag(ItemOf(list, "Recent"), pool.ClientToScreen({50, 200}));
    Drag(ItemOf(list, "Save"), pool.ClientToScreen({50, 200}));
    EXPECT_EQ(Names(pool), "Recent Save");
    Drag(ItemOf(pool, "Recent"), ItemOf(list, "Open").ClientToScreen({20, 5}));
  });
  EXPECT_EQ(Names(*file), "Recent Open");
}

TEST_F(SavedMenus, ItemFollowsAnActionThatChangesMeanwhile) {
  auto& action = *new TAction(host.get());
  action.OnExecute = [](TObject*) {};
  TCoolItem& item = ItemOf(*file, "Open");
  item.SetAction(&action);
  // Tries both values, so the item cannot pass by simply getting back the state it had when the
  // dialog opened.
  for (const bool enabled : {false, true}) {
    Customize([&](TCustomizerForm&) { action.SetEnabled(enabled); });
    EXPECT_EQ(item.Enabled(), enabled);
  }
}

TEST_F(SavedMenus, CancelLeavesAllAsItWas) {
  // Accepted, so there is a saved list of available items that the cancelled dialog could spoil.
  Customize([](TCustomizerForm& dialog) { Remove(dialog, "Open"); });
  const std::string before = WriteDescription(*file) + WriteDescription(*view) + WriteDescription(*recent);
  const auto saved = store.ReadBinaryData("~avail.1");
  EXPECT_FALSE(Customize(
      [](TCustomizerForm& dialog) {
        Remove(dialog, "Save");
        Remove(dialog, "Recent");
        NextMenu(dialog);
        Add(dialog, "Open");
        Add(dialog, "Save");
        Remove(dialog, "Line");
        // The list starts as Zoom Line Open, without the trigger. Two items are added at the end
        // and Line is taken out.
        EXPECT_EQ(Names(*dialog.CoolWindowMenu), "Zoom Open Open Save");
      },
      VK_ESCAPE));
  EXPECT_EQ(WriteDescription(*file) + WriteDescription(*view) + WriteDescription(*recent), before);
  EXPECT_EQ(store.ReadBinaryData("~avail.1"), saved);
  Customize([](TCustomizerForm& dialog) { EXPECT_EQ(Names(*dialog.CoolWindowAvail), "Open"); });
}

TEST_F(SavedMenus, ItemsWanderBetweenMenusAndRuns) {
  // 2000 ms without use are more than Zoom's delay of 1000, so it is hidden in the menu when the
  // dialog opens.
  clock.Advance(2000);
  view->UpdateHiddenItems();
  Customize([](TCustomizerForm& dialog) {
    Remove(dialog, "Open");
    Remove(dialog, "Save");
    NextMenu(dialog);
    EXPECT_TRUE(ItemOf(*dialog.CoolWindowMenu, "Zoom").Visible()) << "though nobody uses it";
    Add(dialog, "Open");
  });
  for (int run = 0; run < 2; ++run) {
    EXPECT_EQ(Names(*file), "Recent");
    ASSERT_EQ(Names(*view), "Zoom Line Open Open More");
    // Index 3 is the second Open. The first one is ViewMenu's own and has no handler, so it would
    // leave clicked empty.
    view->Items()[3]->Click();
    EXPECT_EQ(host->clicked, "Open") << "the one that came from the other menu";
    // No saved layout names Print, so it is set aside and later offered in the dialog behind Save.
    Restart("  TCoolItem95 Print Caption=\"New in this version\"\n");
  }
  Customize([](TCustomizerForm& dialog) {
    EXPECT_EQ(Names(*dialog.CoolWindowAvail), "Save Print");
    Add(dialog, "Save");
  });
  EXPECT_EQ(Names(*file), "Recent Save");
  EXPECT_FALSE(ItemOf(*file, "Save").Enabled()) << "the way through the list enables nothing";

  // ViewMenu falls back to its description and the list is lost. FileMenu's layout is still whole
  // and does not name Open, so that item is set aside and offered again.
  store.WriteBinaryData("~avail.1", "damaged");
  store.WriteBinaryData("ViewMenu.1", "damaged");
  Restart();
  Customize([](TCustomizerForm& dialog) { EXPECT_EQ(Names(*dialog.CoolWindowAvail), "Open"); });
}

TEST_F(SavedMenus, ItemFromTheSavedListOutlivesTheDialog) {
  Restart("  TCoolItem95 Extra Caption=\"Extra\" OnClick=Host.ItemClick\n");
  Customize([](TCustomizerForm& dialog) { Remove(dialog, "Extra"); });
  // From here on the description has no Extra. It exists only in the saved list, and the dialog
  // has to create it from there.
  Restart();
  Customize([](TCustomizerForm& dialog) { Add(dialog, "Extra"); });
  ItemOf(*file, "Extra").Click();
  EXPECT_EQ(host->clicked, "Extra");
  Restart();
  EXPECT_EQ(Names(*file), "Open Save Recent Extra");
}

TEST_F(SavedMenus, LongListScrolls) {
  std::string more;
  for (int i = 0; i < 5; ++i)
    more += "  TCoolItem95 N" + std::to_string(i) + " Caption=\"Number\" ImageIndex=" + std::to_string(i) + "\n";
  // Eight items are too many for the box; after two are removed, the remaining six fit.
  Restart(more);
  Customize([](TCustomizerForm& dialog) {
    TCoolWindowCustomizer& list = *dialog.CoolWindowMenu;
    TScrollBox& box = *dialog.CoolPopupPanel;
    MoveMouse(ItemOf(list, "Save"));
    TurnWheel(-1);
    EXPECT_LT(list.Top(), 0);
    list.SetFocus();
    // Down and then up wraps round to N4 at the end, which has to be scrolled into view.
    TypeKey(VK_DOWN);
    TypeKey(VK_UP);
    EXPECT_LE(list.Top() + ItemOf(list, "N4").BoundsRect().Bottom, box.ClientHeight());
    EXPECT_EQ(list.Width(), box.ClientWidth());
    Remove(dialog, "N4");
    Remove(dialog, "N3");
    EXPECT_EQ(list.BoundsRect(), box.ClientRect());
    EXPECT_EQ(box.ClientWidth(), box.Width() - 2) << "no scroll bar";
    EXPECT_EQ(ItemOf(list, "Open").BoundsRect(), TRect::Of(1, 1, list.Width() - 2, 34));
  });
}

TEST_F(SavedMenus, ProgramMayFreeMenusMeanwhile) {
  Customize([&](TCustomizerForm& dialog) {
    Remove(dialog, "Open");
    // Open is in the list of available items at this moment. Freeing the form below goes further
    // still, as the bar on it is the one whose Execute is running.
    file.reset();
    NextMenu(dialog);
    host.reset();
  });
  EXPECT_EQ(Names(*view), "Zoom Line Open More");
}

// --- Sizes -------------------------------------------------------------------------------------------------------

TEST_F(SavedMenus, HandlersLimitTheSize) {
  // The text for About is accepted without an error but does not replace the fixed one.
  ReadDescription(*view, "TCoolWindowPopup ViewMenu About=\"x\"\n  TCoolItem95 Other About=\"x\"\n");
  EXPECT_EQ(GetProperty(*view, "About").AsText, MenusAbout);
  ASSERT_TRUE(FindProperty(*view, "OnConstrainedResize") && FindProperty(*host->Bar, "OnCanResize"));
  // Setting the height alone also widens the window to 300, while the 200 asked for is cut to 40.
  view->OnConstrainedResize = [](TObject*, int& least_width, int&, int&, int& most_height) {
    least_width = 300, most_height = 40;
  };
  view->SetHeight(200);
  EXPECT_EQ(view->Width(), 300);
  EXPECT_EQ(view->Height(), 40);

  TCoolWindowMain& bar = *host->Bar;
  bar.SetAutoSize(false);
  // The decision is made on the height asked for, before it is rounded down. 57 is allowed and
  // becomes 50; 120 is refused, so 50 stays.
  bar.OnCanResize = [](TObject*, int&, int& height, bool& resize) { resize = height < 100, height -= height % 10; };
  bar.SetHeight(57);
  bar.SetHeight(120);
  EXPECT_EQ(bar.Height(), 50);
}

}  // namespace
