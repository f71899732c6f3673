/*
 * Types into a combo tied to a table of two horses and checks that the entries, the text and the
 * table's index agree. The fixture opens the table before it ties the combo to the source, then
 * gives the combo the focus so that keys reach it. Other tests swap in datasets that sort by any
 * field or offer no orders, and the last suite closes or frees the objects from inside handlers.
 */
#include "controls/edit/key_combo.h"

#include <gmock/gmock.h>

#include "controls/grid/data_grid.h"
#include "platform/core/published.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Sorts by any field.
class TClientDataSet : public TMemoryDataSet {
  // The combo asks for this class by the name TClientDataSet, so it must be registered under
  // exactly that name.
  CLASS_OF(TClientDataSet, TMemoryDataSet)
 public:
  using TMemoryDataSet::TMemoryDataSet;
};
PUBLISHED(TClientDataSet) {}

// Publishes nothing of its orders.
struct TUnorderedDataSet : TMemoryDataSet {
  using TMemoryDataSet::TMemoryDataSet;
  // Passing for a plain TDataSet, it shows no IndexDefs to a lookup by name, though it inherits
  // them.
  const TClass& ClassType() const override { return TDataSet::Class(); }
};

struct KeyCombo : testing::Test {
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& horses = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TwwKeyCombo& combo = *new TwwKeyCombo(form.get());

  KeyCombo() {
    TakeErrors();
    form->SetBounds(100, 100, 300, 300);
    combo.SetParent(form.get());
    combo.SetBounds(10, 10, 150, 26);
    // The first has no name. HorseBorn and ByHorse share the entry Horse, ByBorn and BornAnyCase
    // the entry "Born in".
    for (const char* index : {"=Num ixPrimary", "HorseBorn=Horse;Born", "ByHorse=Horse", "Back=Horse ixDescending",
                              "ByBorn=Born", "BornAnyCase=Born;Horse ixCaseInsensitive"})
      horses.IndexDefs().Add(TIndexDef::Parse(index));
    Show(horses);
    combo.SetDataSource(&source);
    form->Show();
    combo.SetFocus();
  }
  ~KeyCombo() override { EXPECT_THAT(TakeErrors(), IsEmpty()); }

  void Show(TMemoryDataSet& table) {
    for (const char* field : {"Num=ftInteger", "Horse=ftString 20", "Born=ftInteger", "Photo=ftGraphic"})
      table.FieldDefs().Add(TFieldDef::Parse(field));
    table.AddRecord({1, "Thunder", 2001});
    table.AddRecord({2, "Biscuit", 2005});
    table.Open();
    // The list takes its entries from the labels, so this one is set before the source, and
    // through it the combo, gets the table.
    table.FieldByName("Born").SetDisplayLabel("Born~in");
    source.SetDataSet(&table);
  }
  std::string Entries() { return ReplaceText(combo.Items().Text(), "\r\n", "|"); }
};

TEST_F(KeyCombo, ListsAndChoosesOrdersByTheirFirstField) {
  EXPECT_EQ(Entries(), "Num|Horse|Horse - Desc|Born in|");
  EXPECT_EQ(combo.Text(), "Num");
  std::vector<std::string> chosen;
  combo.OnChange = [&](TObject*) { chosen.push_back(horses.IndexName()); };
  // Down from Num: Horse leads to ByHorse, which has a single field, the backward entry to Back,
  // and "Born in" to BornAnyCase, which ignores case. The n goes back to Num, the index without a
  // name.
  for (int i = 0; i < 3; ++i) TypeKey(VK_DOWN);
  TypeText("n");
  EXPECT_THAT(chosen, ElementsAre("ByHorse", "Back", "BornAnyCase", ""));

  std::vector<bool> closed;
  combo.OnCloseUp = [&](TwwKeyCombo*, bool select) { closed.push_back(select); };
  TypeKey(VK_F4);
  // The open list completes this to "Horse - Desc" and sets Back at once. Escape restores the
  // order from before, and OnCloseUp gets false.
  TypeText("horse -");
  EXPECT_EQ(horses.IndexName(), "Back");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(horses.IndexName(), "");
  TypeKey(VK_F4);
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  EXPECT_EQ(horses.IndexName(), "ByHorse");
  EXPECT_FALSE(combo.ShowMatchText());
  EXPECT_THAT(closed, ElementsAre(false, true));
}

TEST_F(KeyCombo, FollowsTheDataSetWithoutChangingItsOrder) {
  horses.SetIndexName("HorseBorn");
  EXPECT_EQ(combo.Text(), "Horse");
  EXPECT_EQ(horses.IndexName(), "HorseBorn") << "though the entry leads to ByHorse";
  horses.SetIndexFieldNames("born");
  EXPECT_EQ(combo.ItemIndex(), 3);
  horses.FieldByName("Born").SetDisplayLabel("Year");
  // The refresh brings the news: "Born in" names no field any more, so the list is built anew.
  horses.Refresh();
  EXPECT_EQ(combo.Text(), "Year");
  source.Free();
  EXPECT_EQ(combo.DataSource(), nullptr);
}

TEST_F(KeyCombo, LeavesOutWhatDoesNotShow) {
  horses.FieldByName("Num").SetVisible(false);
  combo.FillIndexList(nullptr);
  EXPECT_EQ(Entries(), "Horse|Horse - Desc|Born in|");
  // The records are still in the order of Num, which is no longer listed.
  EXPECT_EQ(combo.Text(), "");
  auto& grid = *new TwwDBGrid(form.get());
  grid.Selected().Add("Horse\t10\tHorse");
  combo.FillIndexList(&grid);
  // Born is still Visible, so building the list anew would bring it back.
  horses.Edit();
  horses.Post();
  EXPECT_EQ(Entries(), "Horse|Horse - Desc|") << "a post keeps the list";

  horses.SetMasterSource(new TDataSource(form.get()));
  combo.FillIndexList(nullptr);
  EXPECT_EQ(Entries(), "");
}

TEST_F(KeyCombo, ListsAllIndexesByName) {
  horses.SetIndexName("HorseBorn");
  combo.SetShowAllIndexes(true);
  EXPECT_EQ(Entries(), "PrimaryKey|HorseBorn|ByHorse|Back|ByBorn|BornAnyCase|");
  EXPECT_EQ(combo.ItemIndex(), 1);
  TypeKey(VK_UP);
  EXPECT_EQ(horses.IndexName(), "");
  combo.SetItemIndex(4);
  EXPECT_EQ(horses.IndexName(), "ByBorn");
}

TEST_F(KeyCombo, ListsTheFieldsOfADataSetThatSortsByAny) {
  auto& client = *new TClientDataSet(form.get());
  client.SetIndexFieldNames("Born;Num");
  Show(client);
  combo.FillIndexList(nullptr);
  EXPECT_EQ(Entries(), "Num|Horse|Born in|");
  EXPECT_EQ(combo.Text(), "Born in");
  TypeKey(VK_UP);
  EXPECT_EQ(client.IndexFieldNames(), "Horse");
}

TEST_F(KeyCombo, ShowsTheOldOrderWhenTheNewOneFails) {
  // Changing the order posts the pending record first, and BeforePost makes that fail.
  horses.Edit();
  horses.FieldByName("Horse").SetAsString("Comet");
  horses.BeforePost = [](TDataSet*) { DatabaseError("not now"); };
  TypeKey(VK_DOWN);
  EXPECT_THAT(TakeErrors(), ElementsAre("not now"));
  EXPECT_EQ(combo.Text(), "Num");
  horses.Cancel();
}

TEST_F(KeyCombo, RefusesADataSetWithoutOrders) {
  auto& other = *new TDataSource(form.get());
  other.SetDataSet(new TUnorderedDataSet(form.get()));
  bool warned = false;
  AnswerModal([&](TCustomForm& box) { warned = true, box.SetModalResult(mrOk); });
  combo.SetDataSource(&other);
  EXPECT_TRUE(warned);
  EXPECT_EQ(combo.DataSource(), &source);
}

// Which event, and what its handler does. The sanitizers are the judge.
struct KeyComboHandlers : KeyCombo, testing::WithParamInterface<std::tuple<int, int>> {};

TEST_P(KeyComboHandlers, MayCloseOrFreeAnything) {
  const auto [event, deed] = GetParam();
  bool done = false;
  // Deed 0 closes the table, 1 frees it, 2 frees the source, 3 the combo. It happens once, however
  // often the handler is called, since the objects may be gone afterwards.
  auto act = [&, deed = deed](auto...) {
    if (std::exchange(done, true)) return;
    deed == 0 ? horses.Close() : deed == 1 ? horses.Free() : deed == 2 ? source.Free() : combo.Free();
  };
  if (event == 0) combo.OnChange = act;
  if (event == 1) combo.OnDropDown = act;
  if (event == 2) combo.OnCloseUp = act;
  if (event == 3) source.OnDataChange = act;
  // F4 opens the list, Down chooses, Return closes it, and the last Down comes when the deed is
  // done.
  for (const int key : {VK_F4, VK_DOWN, VK_RETURN, VK_DOWN}) TypeKey(key);
  EXPECT_TRUE(done);
}
INSTANTIATE_TEST_SUITE_P(Each, KeyComboHandlers, testing::Combine(testing::Range(0, 4), testing::Range(0, 4)));

}  // namespace
