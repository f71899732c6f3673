/*
 * Types into a search box tied to a small in-memory table and checks which record the dataset
 * comes to stand on. The fixture holds form, table, data source and box, and collects in results
 * what OnAfterSearch reports. Tests either type and move the test clock past the pause, or call
 * Find, which searches at once. The last suite closes or frees these objects from inside their
 * handlers.
 */
#include "controls/edit/incremental_search.h"

#include <gmock/gmock.h>

#include "controls/services/table_services.h"
#include "platform/core/locale.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "platform/widgets/buttons.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Notes what is asked of its index.
struct TNarrowingTable : TMemoryDataSet, TwwTableServices {
  using TMemoryDataSet::TMemoryDataSet;
  // The position in this list is the key that SearchIndex gets: 0 is Owner, 1 is Horse.
  std::vector<std::string> IndexFields() const override { return {"Owner", "Horse"}; }
  // Refusing to change the index means that a field outside the list, such as Num, has to be found
  // without SearchIndex.
  bool SelectIndexForField(const std::string&) override { return false; }
  bool FindKeyValues(const std::vector<std::string>&) override { return false; }
  bool SearchIndex(const std::string& text, int key) override {
    asked.push_back(text + std::to_string(key));
    return Locate(key ? "Horse" : "Owner", {text}, {loCaseInsensitive, loPartialKey});
  }
  bool NarrowSearch() const override { return true; }
  void CancelSearchRange() override { asked.emplace_back("all"); }
  std::string GetFieldPicture(const std::string&) const override { return ""; }
  std::vector<std::string> asked;
};

struct IncrementalSearch : testing::Test {
  TTestClock clock;
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& horses = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TwwIncrementalSearch& search = *new TwwIncrementalSearch(form.get());
  std::vector<bool> results;

  IncrementalSearch() {
    // Errors left from before are dropped here, and the destructor expects none, so a test that
    // provokes one has to take it itself.
    TakeErrors();
    search.SetParent(form.get());
    search.SetBounds(10, 10, 150, 26);
    search.SetDataSource(&source);
    search.SetSearchField("Horse");
    search.OnAfterSearch = [this](TwwIncrementalSearch*, bool found) { results.push_back(found); };
    Show(horses);
    form->Show();
    search.SetFocus();
  }
  ~IncrementalSearch() override { EXPECT_THAT(TakeErrors(), IsEmpty()); }

  // Star stands there twice, as 2 and 4, so the number tells whether the first match or a later
  // one was found.
  void Show(TMemoryDataSet& table) {
    for (const char* field : {"Num=ftInteger", "Horse=ftString 8", "Owner=ftString 8"})
      table.FieldDefs().Add(TFieldDef::Parse(field));
    table.AddRecord({1, "Thunder", "Cleo"});
    table.AddRecord({2, "Star", "Anna"});
    table.AddRecord({3, "Stella", "Anna"});
    table.AddRecord({4, "Star", "Bea"});
    table.Open();
    source.SetDataSet(&table);
  }
  int Num() { return source.DataSet()->FieldByName("Num").AsInteger(); }
  // Starts at the first record, so a hit further on is the work of the search. The text must not
  // be empty: such a search reports nothing, and results.back() would be an older answer or, with
  // none yet, undefined.
  int Find(const std::string& text) {  // 0: nothing
    source.DataSet()->First();
    search.SetText(text);
    search.SearchDataSet();
    return results.back() ? Num() : 0;
  }
};

TEST_F(IncrementalSearch, SearchesOnceWhenTheTypingPauses) {
  // Each letter starts the wait afresh: 150 ms after the e nothing has moved, 50 ms later the
  // search runs, so three letters cost one search.
  for (const char* letter : {"s", "t", "e"}) TypeText(letter), clock.Advance(150);
  EXPECT_EQ(Num(), 1);
  clock.Advance(50);
  EXPECT_EQ(Num(), 3);
  // These keys leave the text as it is, so neither the flush nor the clock brings a second result.
  for (const int key : {VK_LEFT, VK_END, VK_F2, VK_SHIFT}) TypeKey(key);
  search.FlushSearch();
  clock.Advance(1000);
  EXPECT_THAT(results, ElementsAre(true));

  search.SetSearchDelay(500);
  TypeText("x");
  clock.Advance(499);
  EXPECT_THAT(results, ElementsAre(true));
  search.FlushSearch();
  EXPECT_THAT(results, ElementsAre(true, false));
  EXPECT_EQ(Num(), 3);

  search.SelectAll();
  TypeKey(VK_DELETE);
  clock.Advance(500);
  EXPECT_EQ(Num(), 1) << "no text: the first record";
  EXPECT_EQ(results.size(), 2u);
  SetClipboardText("Star");
  search.PasteFromClipboard();
  clock.Advance(500);
  EXPECT_EQ(Num(), 2);
  // The search still waiting for "Starx" must go with the text. Had it run on the emptied box, the
  // dataset would have gone to record 1.
  TypeText("x");
  search.Clear();
  clock.Advance(500);
  EXPECT_EQ(Num(), 2) << "what was typed is no longer looked for";
}

TEST_F(IncrementalSearch, FindsTheSameTextAgain) {
  for (const bool completes : {false, true}) {
    search.SetShowMatchText(completes);
    for (const char* text : {"stella", "stella", "t", "t"}) {
      // Record 4 matches neither text, so a search skipped because the text is the same as before
      // would show.
      horses.Last();
      search.SelectAll();
      TypeText(text);
      clock.Advance(200);
      EXPECT_EQ(Num(), *text == 's' ? 3 : 1) << text;
    }
  }
}

TEST_F(IncrementalSearch, HasSearchedBeforeACommandIsGiven) {
  auto& add = *new TButton(form.get());
  add.SetParent(form.get());
  add.SetCaption("&Add");
  add.SetDefault(true);
  std::vector<int> added;
  add.OnClick = [&](TObject*) { added.push_back(Num()); };
  // The clock is not moved, so the key itself has to search first: Enter clicks the button on
  // record 3, Alt+A on record 2, the first Star.
  TypeText("ste");
  TypeKey(VK_RETURN);
  search.SelectAll();
  TypeText("star");
  TypeKey(VK_MENU, {ssAlt});
  TypeKey('A', {ssAlt});
  EXPECT_THAT(added, ElementsAre(3, 2));
}

TEST_F(IncrementalSearch, CompletesTheText) {
  search.SetShowMatchText(true);
  // Record 2 is the first that begins with st. Its own spelling replaces what was typed, and the
  // added "ar" stays selected, so Backspace takes just that away.
  TypeText("st");
  clock.Advance(200);
  EXPECT_EQ(search.Text(), "Star");
  EXPECT_EQ(search.SelText(), "ar");
  TypeKey(VK_BACK);
  clock.Advance(1000);
  EXPECT_EQ(search.Text(), "St");
  TypeText("e");
  clock.Advance(200);
  EXPECT_EQ(search.Text(), "Stella");

  TypeKey(VK_BACK);
  TypeKey('A', {ssCtrl});
  clock.Advance(1000);
  EXPECT_EQ(search.SelText(), "Ste") << "what is typed next takes its place";
  for (const int key : {VK_BACK, VK_DELETE}) {
    search.SetText("");
    TypeText("ste");
    clock.Advance(200);
    TypeKey(key);
    horses.First();
    search.FlushSearch();
    EXPECT_EQ(std::to_string(Num()) + search.Text(), "3Ste") << "searched, but not completed";
  }

  // Erased before the typing has paused: it is searched, and stays erased.
  search.SelectAll();
  TypeText("stax");
  TypeKey(VK_BACK);
  clock.Advance(200);
  EXPECT_EQ(search.Text(), "sta");
  EXPECT_EQ(Num(), 2);
  // The last key counts: once an e is typed after the erasing, the text is completed again.
  TypeKey(VK_BACK);
  TypeText("e");
  clock.Advance(200);
  EXPECT_EQ(search.Text(), "Stella");

  search.SetSearchField("Horse;Owner");
  Find("Star;");
  EXPECT_EQ(search.Text(), "Star;") << "the next part is still to come";
  Find("Star;b");
  EXPECT_EQ(search.Text(), "Star;Bea");
}

TEST_F(IncrementalSearch, FindsByFieldsAndLetterCase) {
  horses.IndexDefs().Add(TIndexDef::Parse("Exact=Owner;Num"));
  horses.IndexDefs().Add(TIndexDef::Parse("AnyCase=Owner;Num ixCaseInsensitive"));
  // Found is the Num of the record, 0 for none. Exact tells b from B and AnyCase does not;
  // wwcsAutoDetect follows that, the other settings override it. With two fields, "star;b" passes
  // over record 2, Star of Anna, and ends at 4, Star of Bea.
  const struct {
    const char *Index, *Fields;
    TwwSearchCaseSensitivity Sensitivity;
    const char* Text;
    int Found;
  } cases[] = {{"", "", wwcsAutoDetect, "3", 3},
               {"", "Num", wwcsAutoDetect, "x", 0},
               {"", "Horse", wwcsCaseSensitive, "ste", 0},
               {"Exact", "", wwcsAutoDetect, "b", 0},
               {"Exact", "", wwcsAutoDetect, "B", 4},
               {"Exact", "", wwcsCaseInsensitive, "b", 4},
               {"AnyCase", "", wwcsAutoDetect, "b", 4},
               {"AnyCase", "", wwcsCaseSensitive, "b", 0},
               {"", "Horse;Owner", wwcsAutoDetect, "star;b", 4},
               {"", "Horse;Owner", wwcsAutoDetect, "Ste;", 3},
               {"", "Horse;Num", wwcsAutoDetect, "Star;x", 0}};
  for (const auto& one : cases) {
    horses.SetIndexName(one.Index);
    search.SetSearchField(one.Fields);
    search.SetCaseSensitivity(one.Sensitivity);
    EXPECT_EQ(Find(one.Text), one.Found) << one.Index << " " << one.Fields << " " << one.Text;
  }
  search.SetSearchField("");
  horses.SetIndexName("Exact");
  EXPECT_EQ(search.GetSearchFieldName(), "Owner");
  horses.Close();
  EXPECT_EQ(search.GetSearchFieldName(), "");
}

TEST_F(IncrementalSearch, AsksTheIndexOfATableThatHasOne) {
  auto& table = *new TNarrowingTable(form.get());
  Show(table);
  search.SetShowMatchText(true);
  TypeText("ste");
  // This is enough here, while the plain table is still waiting after 150 ms.
  clock.Advance(100);
  EXPECT_EQ(search.Text(), "Stella");
  search.SelectAll();
  TypeKey(VK_BACK);
  search.SetSearchField("");
  EXPECT_EQ(Find("b"), 4);
  EXPECT_EQ(search.Text(), "Bea");
  search.SetSearchField("Num");
  EXPECT_EQ(Find("2"), 2);
  search.SetSearchField("Horse");
  search.SetCaseSensitivity(wwcsCaseSensitive);
  EXPECT_EQ(Find("ste"), 0);
  // Two searches went to the index, ste on Horse and b on Owner, with the range given up in
  // between. SearchIndex ignores case and would have found Stella for the case-sensitive ste, so
  // the 0 above shows that it was not asked.
  EXPECT_THAT(table.asked, ElementsAre("ste1", "all", "b0"));
}

TEST_F(IncrementalSearch, AHandlerSearchesInItsPlace) {
  std::string asked;
  search.OnPerformCustomSearch = [&](TObject*, TDataSet* table, const std::string& field, const std::string& value,
                                     bool, bool& found) {
    asked = field + "=" + value;
    table->Open();
    table->Last();
    found = true;
  };
  EXPECT_EQ(Find("Thunderstorm"), 4);
  // Horse holds 8 characters, so the handler gets the first 8 of 12.
  EXPECT_EQ(asked, "Horse=Thunders");
  // The handler opens the table itself and goes to record 4, whose Star then completes the s.
  horses.Close();
  search.SetShowMatchText(true);
  search.Clear();
  TypeText("s");
  clock.Advance(200);
  EXPECT_EQ(search.Text(), "Star");
}

TEST_F(IncrementalSearch, TypesThroughAPictureMask) {
  search.SetPictureMask("&*?");
  TypeText("st");
  EXPECT_EQ(search.Text(), "St");
  TypeText("1");
  EXPECT_EQ(search.Text(), "St");
  EXPECT_THAT(ShownHint(), HasSubstr("does not fit"));
  clock.Advance(200);
  EXPECT_EQ(Num(), 2);
}

TEST_F(IncrementalSearch, SaysWhenThereIsNothingToSearch) {
  std::string said;
  auto note = [&](TCustomForm& box) {
    for (const TComponent* part : box.Components())
      if (auto* control = dynamic_cast<const TControl*>(part)) said += control->Caption();
    box.SetModalResult(mrOk);
  };
  search.SetName("Finder");
  source.SetDataSet(nullptr);
  AnswerModal(note);
  TypeText("s");
  EXPECT_THAT(said, HasSubstr("Dataset not defined for DataSource"));
  // The link drops the freed source, hence the other message. The reference must not be used after
  // this.
  source.Free();
  AnswerModal(note);
  TypeText("t");
  EXPECT_THAT(said, HasSubstr("DataSource not defined - object Finder"));
}

TEST_F(IncrementalSearch, AMaskedNumberIsTypedWithTheDecimalSignOfTheCountry) {
  // The locale outlives the test, so the default is put back at the end. The mask has a point, the
  // typed number a comma; without its ",5" the search would have stopped at 12.0.
  Locale() = LocaleOf("de_DE");
  auto& fees = *new TMemoryDataSet(form.get());
  fees.FieldDefs().Add({"Fee", ftFloat});
  for (const double fee : {8.5, 12.0, 12.5}) fees.AddRecord({fee});
  fees.Open();
  source.SetDataSet(&fees);
  search.SetSearchField("Fee");
  search.SetPictureMask("*#[.#[#]]");
  TypeText("12,5");
  clock.Advance(1000);
  EXPECT_EQ(fees.FieldByName("Fee").AsFloat(), 12.5);
  Locale() = TLocale();
}

// Which event, and what its handler does. The sanitizers are the judge.
struct SearchHandlers : IncrementalSearch, testing::WithParamInterface<std::tuple<int, int>> {};

TEST_P(SearchHandlers, MayCloseOrFreeAnything) {
  const auto [event, deed] = GetParam();
  bool done = false;
  // Deed 0 closes the table, 1 frees it, 2 frees the source, 3 the search box. A handler can be
  // called again, so exchange lets the deed happen once; a second Free would hit a freed object.
  auto act = [&, deed = deed](auto...) {
    if (std::exchange(done, true)) return;
    deed == 0 ? horses.Close() : deed == 1 ? horses.Free() : deed == 2 ? source.Free() : search.Free();
  };
  search.SetShowMatchText(true);
  TypeText("st");
  // Set after the typing, so the handlers run in the midst of the search: completing to Star sets
  // off OnChange, moving to record 2 sets off AfterScroll.
  if (event == 0) search.OnAfterSearch = act;
  if (event == 1) search.OnChange = act;
  if (event == 2) horses.AfterScroll = act;
  if (event == 3)
    search.OnPerformCustomSearch = [&](TObject*, TDataSet*, auto&, auto&, bool, bool& found) { found = true, act(); };
  clock.Advance(200);
  EXPECT_TRUE(done);
}
INSTANTIATE_TEST_SUITE_P(Each, SearchHandlers, testing::Combine(testing::Range(0, 4), testing::Range(0, 4)));

}  // namespace
