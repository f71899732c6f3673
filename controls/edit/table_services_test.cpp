// Edits and lookup combos with datasets that know more than others: an indexed table, a query, links of calculated
// fields.
#include "controls/services/table_services.h"

#include <gtest/gtest.h>

#include "controls/edit/lookup_combo.h"
#include "controls/edit/lookup_list.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"

namespace {

// Finds records by its order, as a table with indexes does.
class TIndexedTable : public TMemoryDataSet, public TwwTableServices {
  CLASS_OF(TIndexedTable, TMemoryDataSet)
 public:
  using TMemoryDataSet::TMemoryDataSet;
  bool NarrowSearch() const override { return narrow_; }
  void SetNarrowSearch(bool value) { narrow_ = value; }
  TStringList& PictureMasks() { return masks_; }

  // Splits the order at its semicolons and drops empty pieces: "Owner;Num" gives two names, an
  // empty order gives none.
  std::vector<std::string> IndexFields() const override {
    const std::string order = IndexFieldNames();
    std::vector<std::string> names;
    for (const std::string_view name : Split(order, ';'))
      if (!name.empty()) names.emplace_back(name);
    return names;
  }
  // The master's fields stay in front. With MasterFields "Owner", asking for "Num" sets the order
  // "Owner;Num"; without a master the order is "Num" alone.
  bool SelectIndexForField(const std::string& name) override {
    const std::string master = MasterFields().empty() ? "" : MasterFields() + ";";
    SetIndexFieldNames(master + name);
    return true;
  }
  // A range left by a narrowing search could hide the record that is wanted, so it is lifted
  // before the key is looked for.
  bool FindKeyValues(const std::vector<std::string>& values) override {
    if (narrow_) CancelRange();
    return FindKey(TVariants(values.begin(), values.end()));
  }
  // `key_field_no` counts from 0 within IndexFields and must lie inside it, because the subscript
  // is not checked.
  bool SearchIndex(const std::string& text, int key_field_no) override {
    ++searches;
    const std::string field = IndexFields()[static_cast<std::size_t>(key_field_no)];
    // The upper bound is the text with the highest byte behind it, so names that continue the text
    // fall between the two bounds: "s" is expected to leave Star and Starlight.
    if (narrow_) SetRange({text}, {text + "\xFF"});
    // An empty range answers false without a Locate. Otherwise the first record whose field begins
    // with the text, in either case of letters, becomes the active one.
    return !IsEmpty() && Locate(field, {text}, {loCaseInsensitive, loPartialKey});
  }
  void CancelSearchRange() override { CancelRange(); }
  // An empty answer means that the table has no mask of its own for the field, and the edit may
  // then set one.
  std::string GetFieldPicture(const std::string& name) const override { return name == "Code" ? "##" : ""; }

  // Lets a test tell that the list searched through the index.
  int searches = 0;

 private:
  TStringList masks_;
  bool narrow_ = false;
};
PUBLISHED(TIndexedTable) {
  PROPERTY(NarrowSearch, false);
  OBJECT(PictureMasks);
}

// Says how its calculated fields find their values.
class TLinkedTable : public TMemoryDataSet {
  CLASS_OF(TLinkedTable, TMemoryDataSet)
 public:
  using TMemoryDataSet::TMemoryDataSet;
  TStringList& LookupFields() { return fields_; }
  TStringList& LookupLinks() { return links_; }

 private:
  TStringList fields_, links_;
};
PUBLISHED(TLinkedTable) {
  OBJECT(LookupFields);
  OBJECT(LookupLinks);
}

// A query that can be edited, and one that asks for the records of a master.
class TwwQuery : public TMemoryDataSet {
  CLASS_OF(TwwQuery, TMemoryDataSet)
 public:
  using TMemoryDataSet::TMemoryDataSet;
  bool RequestLive() const { return true; }
  void SetRequestLive(bool) {}
};
PUBLISHED(TwwQuery) { PROPERTY(RequestLive, true); }

// The form owns the components, so the references are never deleted here, and `form` has to be
// declared before them. `horses` starts open with five records; `results` has its fields but stays
// closed, so that a test can add records or field objects first.
struct TableServices : testing::Test {
  TTestClock clock;
  TOwned<TForm> form{new TForm(nullptr)};
  TIndexedTable& horses = *new TIndexedTable(form.get());
  TLinkedTable& results = *new TLinkedTable(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TwwDBLookupCombo& combo = *new TwwDBLookupCombo(form.get());

  TableServices() {
    // Drops errors left from before, so that the destructor judges this test alone.
    TakeErrors();
    form->SetBounds(100, 100, 400, 400);
    combo.SetParent(form.get());
    combo.SetBounds(10, 30, 220, 26);
    horses.FieldDefs().Add({"Owner", ftInteger});
    horses.FieldDefs().Add({"Num", ftInteger});
    horses.FieldDefs().Add({"Horse", ftString, 30});
    horses.AddRecord({1, 1, "Thunder"});
    horses.AddRecord({1, 2, "Star"});
    horses.AddRecord({2, 3, "Biscuit"});
    horses.AddRecord({1, 4, "Starlight"});
    horses.AddRecord({1, 5, "Domino"});
    horses.Open();
    results.FieldDefs().Add({"Owner", ftInteger});
    results.FieldDefs().Add({"Num", ftInteger});
    results.FieldDefs().Add({"Code", ftString, 5});
    source.SetDataSet(&results);
  }
  ~TableServices() override { EXPECT_TRUE(TakeErrors().empty()); }

  // Shows the Horse whose Num stands in `field`, and writes the Num of the chosen horse back.
  // Records of `results` are added before this call, which opens the dataset and gives the combo
  // the focus.
  void Bind(const char* field) {
    results.Open();
    combo.SetUseTFields(false);
    combo.Selected().Add("Horse\t25\tHorse");
    combo.SetLookupTable(&horses);
    combo.SetLookupField("Num");
    combo.SetDataSource(&source);
    combo.SetDataField(field);
    combo.SetStyle(csDropDownList);
    combo.SetAutoDropDown(true);
    form->Show();
    combo.SetFocus();
    Settle();
  }
  // The list is a component of the combo. Asking for it before it exists raises, which fails the
  // test in place of using a null pointer.
  TwwPopupGrid& List() {
    for (TComponent* one : combo.Components())
      if (auto* list = dynamic_cast<TwwPopupGrid*>(one)) return *list;
    throw EInvalidOperation("no list");
  }
};

TEST_F(TableServices, AnOpenListStandsInTheOrderOfItsNames) {
  results.AddRecord({1, 3, {}});
  Bind("Num");
  EXPECT_EQ(combo.Text(), "Biscuit");
  EXPECT_EQ(horses.IndexFieldNames(), "Num");
  // Without this option the opened list keeps the order by Num; with it, the list is sorted by
  // Horse, the column that people see.
  combo.SetOrderByDisplay(false);
  TypeKey(VK_F4);
  EXPECT_EQ(horses.IndexFieldNames(), "Num");
  TypeKey(VK_ESCAPE);
  combo.SetOrderByDisplay(true);
  TypeKey(VK_F4);
  EXPECT_EQ(horses.IndexFieldNames(), "Horse");
  // By name, Domino follows Biscuit. By number it would have been Starlight, number 4 after 3.
  TypeKey(VK_DOWN);
  EXPECT_EQ(List().Chosen().Display, "Domino");
  // Both Star (2) and Starlight (4) begin so; in the order of names Star comes first.
  TypeText("star");
  clock.Advance(200);
  EXPECT_GT(horses.searches, 0);
  TypeKey(VK_RETURN);
  EXPECT_EQ(results.FieldByName("Num").AsInteger(), 2) << "and not Starlight";
}

TEST_F(TableServices, ASearchMayNarrowTheList) {
  horses.SetNarrowSearch(true);
  // With this option, taking a character back is expected to search again with the shorter text.
  combo.SetOptions({loSearchOnBackspace});
  results.AddRecord({1, 3, {}});
  Bind("Num");
  TypeKey(VK_F4);
  const int height = List().Height();
  TypeText("s");
  clock.Advance(200);
  EXPECT_EQ(horses.RecordCount(), 2);
  EXPECT_EQ(List().Height(), height) << "the others may come back";
  // No horse begins with "sx", so SearchIndex finds its range empty and answers false. The whole
  // list is expected back, not an empty one.
  TypeText("x");
  clock.Advance(200);
  EXPECT_EQ(horses.RecordCount(), 5) << "nothing begins so";
  // Back to "s" and its two horses; the next Backspace leaves no text, and all five return.
  TypeKey(VK_BACK);
  clock.Advance(200);
  EXPECT_EQ(horses.RecordCount(), 2);
  TypeKey(VK_BACK);
  clock.Advance(200);
  EXPECT_EQ(horses.RecordCount(), 5);
  // Enter follows with no step of the clock, so the choice may not depend on a search that is
  // still waiting. Thunder is number 1, and the range must be gone afterwards.
  TypeText("th");
  TypeKey(VK_RETURN);
  EXPECT_EQ(results.FieldByName("Num").AsInteger(), 1);
  EXPECT_EQ(horses.RecordCount(), 5);
}

// The same number means another horse for another owner.
TEST_F(TableServices, ADetailTableFollowsItsMaster) {
  // Number 1 is now Thunder for owner 1 and Moonlight for owner 2, so a search by Num alone could
  // show the wrong one.
  horses.AddRecord({2, 1, "Moonlight"});
  results.AddRecord({1, 1, {}});
  results.AddRecord({2, 1, {}});
  results.Open();
  horses.SetIndexFieldNames("Owner;Num");
  horses.SetMasterFields("Owner");
  horses.SetMasterSource(&source);
  Bind("Num");
  EXPECT_EQ(combo.Text(), "Thunder");
  results.Next();
  EXPECT_EQ(combo.Text(), "Moonlight");
  results.Prior();
  EXPECT_EQ(combo.Text(), "Thunder");
  // Moves the lookup table itself to Domino, the last of owner 1's horses by number. The combo
  // must keep the text of its own record.
  horses.Last();
  EXPECT_EQ(horses.FieldByName("Horse").AsString() + ", " + combo.Text(), "Domino, Thunder") << "anybody may move it";
  TypeText("do");
  TypeKey(VK_RETURN);
  EXPECT_EQ(results.FieldByName("Num").AsInteger(), 5);
  // The choice writes Num and leaves the master field as it was.
  EXPECT_EQ(results.FieldByName("Owner").AsInteger(), 1);
}

// Unlike TIndexedTable, this dataset offers no TwwTableServices, so the combo has to manage with
// what a plain dataset can do.
TEST_F(TableServices, AQueryAsksForItsMaster) {
  auto& query = *new TwwQuery(form.get());
  query.FieldDefs().Add({"Owner", ftInteger});
  query.FieldDefs().Add({"Num", ftInteger});
  query.FieldDefs().Add({"Horse", ftString, 30});
  int number = 0;
  for (const char* name : {"Thunder", "Star", "Starlight"}) query.AddRecord({1, ++number, name});
  query.Open();
  results.AddRecord({1, 3, {}});
  Bind("Num");
  combo.SetLookupTable(&query);
  EXPECT_EQ(combo.Text(), "Starlight");
  TypeText("star");
  TypeKey(VK_RETURN);
  EXPECT_EQ(results.FieldByName("Num").AsInteger(), 2);
  // Ends the edit begun by the choice, so that the next checks start from dsBrowse.
  results.Post();

  // Without a master, opening the list leaves the record alone. Once the query depends on
  // `source`, opening it must first put `results` into edit state.
  TypeKey(VK_F4);
  EXPECT_EQ(results.State(), dsBrowse);
  TypeKey(VK_ESCAPE);
  query.SetIndexFieldNames("Owner");
  query.SetMasterFields("Owner");
  query.SetMasterSource(&source);
  TypeKey(VK_F4);
  EXPECT_EQ(results.State(), dsEdit) << "before the list is read";
  TypeText("th");
  TypeKey(VK_RETURN);
  EXPECT_EQ(results.FieldByName("Num").AsInteger(), 1);
}

// People see the name; what is chosen goes into the linked field.
TEST_F(TableServices, ACalculatedFieldIsLinked) {
  // Field objects made by hand have to be there before the dataset is opened. Code gets none, as
  // this test does not use it.
  for (const char* name : {"Owner", "Num"}) {
    auto* field = new TIntegerField(&results);
    field->SetFieldName(name);
    field->SetDataSet(&results);
  }
  auto* name = new TStringField(&results);
  name->SetFieldName("HorseName");
  name->SetFieldKind(fkCalculated);
  name->SetSize(30);
  name->SetDataSet(&results);
  // A line of LookupFields belongs to the line of LookupLinks at the same place. The pair for
  // "Other" comes first, so the combo has to find HorseName's link on the second line.
  results.LookupFields().Add("Other;Book;Horses;Owner;");
  results.LookupLinks().Add("Owner;Owner");
  results.LookupFields().Add("HorseName;Book;Horses;Horse;ByNumber");
  results.LookupLinks().Add("Num;Num");
  results.OnCalcFields = [&](TDataSet*) {
    // Lookup may find no horse for the number; the answer is then empty and the name blank.
    const TVariants found = horses.Lookup("Num", {results.FieldByName("Num").Value()}, "Horse");
    name->SetAsString(found.empty() ? "" : found[0].AsString());
  };
  results.AddRecord({1, 3, {}});
  results.Open();
  combo.SetLookupTable(&horses);
  combo.SetDataSource(&source);
  combo.SetDataField("HorseName");
  combo.SetStyle(csDropDownList);
  combo.SetAutoDropDown(true);
  // Nobody has set the lookup field: it comes from the link "Num;Num".
  EXPECT_EQ(combo.LookupField(), "Num");
  form->Show();
  combo.SetFocus();
  EXPECT_EQ(combo.Text(), "Biscuit");
  TypeText("th");
  TypeKey(VK_RETURN);
  // Choosing Thunder writes 1 into Num, and the calculated name follows from that.
  EXPECT_EQ(results.FieldByName("Num").AsInteger(), 1);
  EXPECT_EQ(combo.Text(), "Thunder");
  results.Post();
  EXPECT_EQ(combo.Text(), "Thunder");
}

TEST_F(TableServices, ATablesOwnPictureMaskHolds) {
  auto& edit = *new TwwDBEdit(form.get());
  TDataSource& of_horses = *new TDataSource(form.get());
  of_horses.SetDataSet(&horses);
  edit.SetDataSource(&of_horses);
  edit.SetDataField("Code");
  EXPECT_EQ(edit.Picture().PictureMask(), "##");
  std::string said;
  // Has to be in place before the mask is set, since that call opens the message box. It gathers
  // the captions of the box's controls and answers OK.
  AnswerModal([&](TCustomForm& box) {
    for (TComponent* one : box.Components())
      if (auto* control = dynamic_cast<TControl*>(one)) said += control->Caption();
    box.SetModalResult(mrOk);
  });
  edit.Picture().SetPictureMask("&&");
  EXPECT_NE(said.find("already defined"), std::string::npos) << said;
  EXPECT_EQ(edit.Picture().PictureMask(), "##");
  // The table gives no picture for Horse, so a mask set in the edit is taken.
  edit.SetDataField("Horse");
  edit.Picture().SetPictureMask("&*?");
  EXPECT_EQ(edit.Picture().PictureMask(), "&*?");
  const std::string name = edit.DataField();
  // The line holds the field's name, its mask and two flags, parted by tabs. Setting the mask must
  // keep the flags, and switching AutoFill off must turn only the first one from T to F.
  horses.PictureMasks().SetText(name + "\t##\tT\tF");
  edit.Picture().SetPictureMask("&&");
  edit.Picture().SetAutoFill(false);
  EXPECT_EQ(horses.PictureMasks()[0], name + "\t&&\tF\tF") << "each setting stays when the other one changes";
}

}  // namespace
