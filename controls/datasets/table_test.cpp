/*
 * Drives the datasets through their public calls and checks what a user would notice: which
 * records show and in what order, where the dataset stands, and what a message or error says. The
 * fixture adds a table of rides, whose calculated fields are looked up among the horses. One
 * dataset is often carried through a whole test, so later steps depend on the record, order and
 * filter that earlier ones have left. Some tests also change global settings such as the locale or
 * the way searches are done.
 */
#include <gmock/gmock.h>

#include "controls/datasets/datasets_testing.h"
#include "controls/datasets/filter_expression.h"
#include "controls/datasets/queries.h"
#include "controls/edit/lookup_combo.h"
#include "controls/services/intl.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/description.h"
#include "platform/core/locale.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct Datasets : TStableTest {
  // Rides of the horses, with the calculated fields HorseName and HorseNotes.
  TwwTable& Rides() {
    const auto made = NewTable("Rides");
    for (const char* field : {"Number=ftInteger", "Horse=ftInteger", "Name=ftString 10"})
      made->FieldDefs().Add(TFieldDef::Parse(field));
    // The name stands before the "=", so the first index, with none, is the primary one.
    for (const char* index : {"=Number ixPrimary ixUnique", "ByHorse=Horse", "ByBoth=Horse;Name ixCaseInsensitive"})
      made->IndexDefs().Add(TIndexDef::Parse(index));
    made->CreateTable();
    made->Open();
    // Horses 2 and 4 have two rides each; horse 99 does not exist, so that a lookup can fail.
    for (const TVariants& ride :
         std::vector<TVariants>{{1, 2, "Trail"}, {2, 4, "Hunter"}, {3, 99, "Trot"}, {4, 2, "Jumper"}, {5, 4, "Trot"}}) {
      made->Append();
      made->SetFieldValues("Number;Horse;Name", ride);
      made->Post();
    }
    TwwTable& rides = Closed("Rides");
    for (const std::string_view name : {"Number", "Horse", "Name", "HorseName", "HorseNotes"}) {
      const bool number = name == "Number" || name == "Horse";
      TField* field = NewField(number ? ftInteger : ftString, owner.get());
      field->SetFieldName(std::string(name));
      if (!number) field->SetSize(30);
      if (name.size() > 6) field->SetFieldKind(fkCalculated);
      field->SetDataSet(&rides);
    }
    // Line by line the links belong to the fields. The table has no field Gone, so its two lines
    // must be dropped together; "Horses.dat" and "horse;number" must lead to the same table and
    // fields as "Horses" and "Horse;Number".
    rides.LookupFields().SetText(
        "Gone;Data;Horses;Fee;\nHorseName;Data;Horses;Name;\nHorseNotes;Data;Horses.dat;Notes;;Number;N");
    rides.LookupLinks().SetText("Name;Name\nHorse;Number\nhorse;number");
    return rides;
  }
  TwwQuery& Query(const std::string& text) {
    auto& query = *new TwwQuery(owner.get());
    query.SetDatabaseName("Data");
    query.SetSQL(text);
    return query;
  }
};

TEST_F(Datasets, ConditionsChooseRecords) {
  TwwTable& horses = Horses();
  // Each text comes with the numbers of the records that must show. AND and OR take effect from
  // left to right, so "1 OR 2 AND Clover" leaves 2 alone, and brackets are needed to keep 1. Lines
  // are joined by AND after each has got its brackets. A division by zero accepts no record, and
  // what follows a surplus closing bracket is ignored.
  const std::pair<std::string, std::vector<int>> cases[] = {
      {"Number > 3", {4, 5}},
      {"number >= 2 and Name <> \"Star\"", {2, 3, 5}},
      {"Name = Clover ", {2}},
      {"Number = 1 OR Number = 2 AND Name = \"Clover\"", {2}},
      {"Number = 1 OR (Number = 2 AND Name = \"Clover\")", {1, 2}},
      {"Number < 4 \n\nFee > 0 OR Number = 5", {2, 3}},
      {"Name = Clover\nNumber = 2", {2}},
      {"Fee <= -1.5 OR Fee = 3.5", {1, 3}},
      {"Fee <> 1", {1, 3, 4}},
      {"Born < \"" + DateToStr(EncodeDate(2002, 6, 1)) + "\"", {1, 2}},
      {"(Fee)*(2) > Number", {3, 4}},
      {"(Fee)/(0) > Number", {}},
      {"Number = 2) whatever", {2}},
      {"Name <> \"" + std::string(2000, 'x') + "\" AND Number = 3", {3}},
      {"", {1, 2, 3, 4, 5}}};
  for (const auto& [text, numbers] : cases) {
    horses.wwFilter().SetText(text);
    EXPECT_EQ(Numbers(horses), numbers) << text;
    EXPECT_EQ(horses.IsSequenced(), text.empty());
  }
  horses.wwFilter().SetText("Number > 3");
  horses.Close();
  // Closing has dropped the compiled condition, so Open must make it again from the lines.
  horses.Open();
  EXPECT_FALSE(horses.Locate("Name", {"Clover"}, {loCaseInsensitive}));
  Append(horses, 0, "Hidden");
  EXPECT_THAT(Numbers(horses), ElementsAre(4, 5));
}

TEST_F(Datasets, ABadConditionLeavesTheOldOne) {
  TwwTable& horses = Horses();
  horses.wwFilter().SetText("Number > 3");
  // Each text must fail as a whole and leave "Number > 3" working, so that 4 and 5 still show. A
  // memo field, thousands of open brackets and a value of 70000 letters are among them.
  for (const std::string& text : std::vector<std::string>{
           "Number >", "Number => 1", "(Number = 1", "Number = x", "Name = \"open", "Notes = \"a\"", "Name",
           std::string(5000, '('), "Name = \"" + std::string(70000, 'x') + "\""}) {
    EXPECT_THAT(MessageOf([&] { horses.wwFilter().SetText(text); }), HasSubstr("Fail to set filter"));
    EXPECT_THAT(Numbers(horses), ElementsAre(4, 5)) << text.substr(0, 20);
  }
  EXPECT_THAT(MessageOf([&] { horses.wwFilter().SetText("Fee - 5 > 10"); }, 2),
              HasSubstr("Fee - 5\rField not found in Table. "));

  horses.Close();
  // A closed table takes any text in silence. The message comes with Open, and as there is no
  // older condition to keep, all five records show.
  horses.wwFilter().SetText("Number >");
  EXPECT_THAT(MessageOf([&] { horses.Open(); }), HasSubstr("Fail to set filter"));
  EXPECT_EQ(horses.RecordCount(), 5);
}

TEST_F(Datasets, TheBytesOfACondition) {
  const TwwFilterBuffer expected{1,   0,   63,  0,   3,   0,   10, 0,  52, 0,               // header
                                 2,   0,   0,   0,   5,   0,   0,  0,  28, 0, 14, 0, 0, 0,  // >
                                 5,   0,   0,   0,   14,  0,   0,  0,  6,  0, 4,  0, 7, 0,  // 30
                                 4,   0,   0,   0,   13,  0,   0,  0,  1,  0, 0,  0, 0, 0,  // Number
                                 'N', 'u', 'm', 'b', 'e', 'r', 0,  30, 0,  0, 0};
  EXPECT_EQ(ParsewwFilter("Number > 30", Horses()), expected);
}

TEST_F(Datasets, OnFilterSeesTheRecordInQuestion) {
  TwwQuery& query = Query("SELECT * FROM Horses ORDER BY Number");
  query.Prepare();
  int asked = 0;
  query.SetOnFilter([&](TwwQuery* self, bool& accept) {
    // The count shows that an opening asks once for each of the five records, and that going
    // through the two accepted ones afterwards asks nothing more.
    ++asked;
    accept =
        self->GetFilterFieldParam("Notes").Text().starts_with("About St") && !self->GetFilterFieldParam("Fee").IsNull();
  });
  for (int run = 1; run <= 2; ++run) {
    query.Close();
    query.Open();
    EXPECT_THAT(Numbers(query), ElementsAre(1, 4));
    EXPECT_EQ(asked, 5 * run);
  }
  EXPECT_EQ(Screen().Cursor(), crDefault);
  EXPECT_FALSE(query.IsSequenced());
  EXPECT_EQ(ErrorOf([&] { query.GetFilterFieldParam("None"); }), "Field 'None' not found");

  // Without ofoEnabled all records show at once and the current one stays. Putting the option back
  // does not filter again; the Refresh below does.
  query.SetOnFilterOptions({});
  EXPECT_EQ(Number(query), 4) << "stays";
  EXPECT_EQ(query.RecordCount(), 5);
  query.SetOnFilterOptions({ofoEnabled});
  const int usual = GlobalIntl().FilterMemoSize();
  // A size of 8 keeps seven bytes, "About S", which cannot begin with the eight of "About St", so
  // no record is accepted.
  GlobalIntl().SetFilterMemoSize(8);
  query.Refresh();
  GlobalIntl().SetFilterMemoSize(usual);
  EXPECT_THAT(Numbers(query), IsEmpty()) << "seven letters of the memo";
  query.SetOnFilter(nullptr);
  EXPECT_EQ(query.RecordCount(), 5);
}

struct RemoteDatasets : TStableTest {
  RemoteDatasets() : TStableTest({"LAN", ClientVersion}) {}
};

TEST_F(RemoteDatasets, FiltersAndSearchesWorkThroughAServer) {
  TwwTable& horses = Horses("ByName");
  // wwFilter and OnFilter reach the cursor as one test: the first takes away 1, the second 2,
  // which is Clover. The narrowed range then leaves 4 and 5 of the rest.
  horses.wwFilter().SetText("Number > 1");
  horses.SetOnFilter(
      [](TwwTable* self, bool& accept) { accept = self->GetFilterFieldParam("Name").Text() != "Clover"; });
  EXPECT_THAT(Numbers(horses), ElementsAre(3, 4, 5));
  horses.SetNarrowSearch(true);
  EXPECT_TRUE(horses.SearchIndex("st", 0));
  EXPECT_THAT(Numbers(horses), ElementsAre(4, 5));
}

TEST_F(Datasets, EscapeEndsAFilter) {
  TwwTable& horses = Horses();
  // With the five horses there already this makes 250. A filter that accepts nothing must go
  // through them all, long enough for the key to be noticed.
  for (int i = 6; i <= 250; ++i) Append(horses, i, "More");
  auto& form = *new TForm(owner.get());
  form.Show();
  Settle();
  int asked = 0, escapes = 0;
  horses.SetOnFilterOptions({ofoEnabled, ofoShowHourGlass, ofoCancelOnEscape});
  horses.OnFilterEscape = [&](TDataSet*) { ++escapes; };
  // The key has to be under way first, because SetOnFilter starts asking at once and returns only
  // when that is over.
  PressKeyLater(VK_ESCAPE);
  horses.SetOnFilter([&](TwwTable*, bool& accept) {
    // The hourglass comes after the first question, so only that one sees the usual cursor.
    EXPECT_EQ(Screen().Cursor(), asked++ ? crHourGlass : crDefault);
    accept = false;
  });
  // OnFilterEscape is posted, so it is called only once messages are handled.
  Settle();
  // The key ends the filter at the hundredth question; from then on records are accepted unasked,
  // and all 250 show.
  EXPECT_EQ(asked, 100);
  EXPECT_EQ(escapes, 1);
  EXPECT_EQ(horses.RecordCount(), 250);
  EXPECT_FALSE(horses.OnFilterOptions().Has(ofoEnabled));
  EXPECT_EQ(Screen().Cursor(), crDefault);
}

TEST_F(Datasets, MasksAreCheckedBeforeAPost) {
  TwwTable& horses = Horses();
  horses.PictureMasks().Add("Name\t*#\tT\tT");
  std::string invalid;
  horses.OnInvalidValue = [&](TDataSet*, TField* field) { invalid = field->FieldName(); };
  EXPECT_EQ(ErrorOf([&] { Append(horses, 9, "12a"); }), "Invalid characters. Field : Name");
  EXPECT_EQ(invalid, "Name");
  // The failed post leaves the insert open with its values, so the same record can be posted once
  // the check is off.
  EXPECT_EQ(horses.State(), dsInsert);
  horses.SetValidateWithMask(false);
  horses.Post();

  horses.SetValidateWithMask(true);
  // The handler cancels and closes the table in the middle of the check, and the error must still
  // reach the caller.
  horses.OnInvalidValue = [](TDataSet* table, TField*) { table->Cancel(), table->Close(); };
  EXPECT_THAT(ErrorOf([&] { Append(horses, 10, "b"); }), HasSubstr("Invalid characters"));
}

TEST_F(Datasets, NumbersFitTheirMaskInEveryCountry) {
  TwwTable& horses = Horses();
  // Both masks allow one or two digits behind the point. 12.25 fits, 12.255 does not, and that
  // must hold in German too, where the text has a comma.
  for (const char* mask : {"*#[.#[#]]", "*#[;.#[#]]"}) {
    horses.PictureMasks().SetText(std::string("Fee\t") + mask + "\tT\tT");
    for (const char* country : {"en_US", "de_DE"}) {
      Locale() = LocaleOf(country);
      horses.Edit();
      horses.FieldByName("Fee").SetAsFloat(12.25);
      EXPECT_NO_THROW(horses.Post()) << country;
      horses.Edit();
      horses.FieldByName("Fee").SetAsFloat(12.255);
      EXPECT_THROW(horses.Post(), EDatabaseError) << country;
      horses.Cancel();
    }
  }
  Locale() = TLocale();
}

TEST_F(Datasets, CalculatedFieldsComeFromOtherTables) {
  TwwTable& rides = Rides();
  rides.Open();
  EXPECT_THAT(rides.FieldValues("HorseName;HorseNotes"), ElementsAre("Clover", "About Clover"));
  EXPECT_EQ(rides.GetLookupTableList().Count(), 1);
  EXPECT_EQ(rides.LookupLinks()[0], "Horse;Number") << "the lines of the field that is gone went together";
  EXPECT_EQ(FindLookupFieldValue(rides.FieldByName("HorseNotes")).AsString(), "About Clover");
  rides.MoveBy(2);
  EXPECT_EQ(rides.FieldByName("HorseName").AsString(), "") << "99 is nobody";
  rides.Edit();
  rides.FieldByName("Horse").SetAsInteger(3);
  EXPECT_EQ(rides.FieldByName("HorseName").AsString(), "biscuit");

  TwwTable& horses = Horses("ByName");
  std::string link;
  // The field is named in other letters than its own; the call moves horses to the record found
  // and gives back the linking field.
  EXPECT_TRUE(FindLookupRecord(rides, horses, "horsename", link));
  EXPECT_EQ(Number(horses), 3);
  EXPECT_EQ(link, "Horse");
  rides.Close();
  EXPECT_EQ(rides.GetLookupTableList().Count(), 0);

  rides.SetOnFilter(
      [](TwwTable* self, bool& accept) { accept = self->GetFilterFieldParam("HorseName").Text() == "Star"; });
  rides.Open();
  EXPECT_THAT(Numbers(rides), ElementsAre(2, 5));
  rides.Close();
  rides.SetOnFilter(nullptr);

  rides.LookupFields().Put(0, "HorseName;Data;Missing;Name;");
  rides.LookupLinks().Put(1, "Rider;Number");
  rides.Open();
  EXPECT_TRUE(rides.FieldByName("HorseName").Visible());
  EXPECT_FALSE(rides.FieldByName("HorseNotes").Visible());
  rides.LookupLinks().Put(1, "Horse;Number");
  rides.Refresh();
  database->Close();
  EXPECT_FALSE(rides.Active());
}

TEST_F(Datasets, OnFilterSeesLookupFields) {
  TwwTable &rides = Rides(), &horses = Horses("ByName");
  TField& name = *NewField(ftString, owner.get());
  name.SetFieldName("Found");
  name.SetSize(30);
  name.SetFieldKind(fkLookup);
  name.SetKeyFields("Horse");
  name.SetLookupDataSet(&horses);
  name.SetLookupKeyFields("Number");
  name.SetLookupResultField("Name");
  name.SetDataSet(&rides);
  rides.SetOnFilter([](TwwTable* self, bool& accept) { accept = self->GetFilterFieldParam("Found").Text() == "Star"; });
  rides.Open();
  EXPECT_THAT(Numbers(rides), ElementsAre(2, 5));
  EXPECT_EQ(FindLookupFieldValue(name).AsString(), "Star");
  // A lookup has to move horses, which would end the edit, so the value is null as long as the
  // edit lasts.
  horses.Edit();
  EXPECT_TRUE(FindLookupFieldValue(name).IsNull()) << "nobody's edit ends";
  EXPECT_EQ(horses.State(), dsEdit);
}

TEST_F(Datasets, SearchesByIndex) {
  TwwTable& horses = Horses();
  EXPECT_FALSE(horses.SelectIndexForField("Fee"));
  EXPECT_EQ(horses.GetIndexNameForFields("Nam"), "?");
  EXPECT_TRUE(horses.SearchIndex("3", 0));
  // One text is no number and the other is too large for an integer; neither may move the table
  // from record 3.
  for (const char* text : {"12a", "99999999999"}) EXPECT_FALSE(horses.SearchIndex(text, 0));
  EXPECT_FALSE(horses.FindKeyValues({"x"}));
  EXPECT_EQ(Number(horses), 3);
  EXPECT_THAT(MessageOf([&] { horses.FindKeyValues({"1", "2"}); }), HasSubstr("too many lookup values"));
  // The key asked for is the one being edited, so the edit goes on. Moving would end it.
  horses.Edit();
  horses.FieldByName("Notes").SetAsString("Being written");
  EXPECT_TRUE(horses.FindKeyValues({"3"}));
  EXPECT_EQ(horses.FieldByName("Notes").AsString(), "Being written");
  horses.Cancel();

  ASSERT_TRUE(horses.SelectIndexForField("Born"));
  EXPECT_TRUE(horses.SearchIndex(DateToStr(EncodeDate(2004, 1, 1)), 0));
  EXPECT_EQ(Number(horses), 4);

  ASSERT_TRUE(horses.SelectIndexForField("name"));
  EXPECT_EQ(horses.GetFirstIndexFieldName(), "Name");
  const bool usual = GlobalIntl().UseLocateMethodForSearch();
  // The usual setting comes second, so it is in force again after the loop.
  for (const bool locate : {!usual, usual}) {
    GlobalIntl().SetUseLocateMethodForSearch(locate);
    EXPECT_TRUE(horses.SearchIndex("STARL", 0));
    EXPECT_EQ(Number(horses), 1);
    // "!" sorts before the letters, so the key after "c!" is Clover, number 2. FindNearest goes
    // there; Locate finds nothing and stays at 1.
    EXPECT_FALSE(horses.SearchIndex("c!", 0));
    EXPECT_EQ(Number(horses), locate ? 1 : 2) << "or the nearest";
  }

  // This letter sorts behind "z" in the table's order, as the last place of 6 shows, so the
  // narrowed range must reach further than "stz".
  Append(horses, 6, "St\xE4rke");
  horses.SetNarrowSearch(true);
  EXPECT_TRUE(horses.SearchIndex("st", 0));
  EXPECT_THAT(Numbers(horses), ElementsAre(4, 1, 5, 6));
  EXPECT_FALSE(horses.SearchIndex("x", 0));
  // The range for "x" is empty; it must be cancelled before the key can be found, and then all six
  // show.
  EXPECT_TRUE(horses.FindKeyValues({"CLOVER"}));
  EXPECT_EQ(horses.RecordCount(), 6);
}

TEST_F(Datasets, AnIndexThatRunsBackwardsFindsBeginnings) {
  TwwTable& horses = Closed("Backwards");
  for (const char* field : {"Number=ftInteger", "Name=ftString 10"}) horses.FieldDefs().Add(TFieldDef::Parse(field));
  for (const char* index : {"=Number ixPrimary ixUnique", "Down=Name ixDescending ixCaseInsensitive"})
    horses.IndexDefs().Add(TIndexDef::Parse(index));
  horses.CreateTable();
  horses.SetIndexName("Down");
  horses.Open();
  // The numbers run from 1 for Starlight to 5 for Zed. The index gives Zed, Starlight, Star,
  // Clover, biscuit, so the first beginning with "sta" is 1, not 4.
  for (const char* name : {"Starlight", "Clover", "biscuit", "Star", "Zed"})
    Append(horses, horses.RecordCount() + 1, name);
  const bool usual = GlobalIntl().UseLocateMethodForSearch();
  for (const bool locate : {!usual, usual}) {
    GlobalIntl().SetUseLocateMethodForSearch(locate);
    for (const auto& [text, number] : {std::pair("sta", 1), {"b", 3}, {"clover", 2}}) {
      EXPECT_TRUE(horses.SearchIndex(text, 0)) << text;
      EXPECT_EQ(Number(horses), number) << text;
    }
  }
  horses.SetNarrowSearch(true);
  EXPECT_TRUE(horses.SearchIndex("sta", 0));
  EXPECT_THAT(Numbers(horses), ElementsAre(1, 4));
}

TEST_F(Datasets, ALookupLineOfSixPartsNamesTheFieldOfItsIndex) {
  // The first ride is called Trail, so the link by name leads to this horse and not to Clover, its
  // horse by number.
  Append(Horses(), 6, "Trail", "Found by name");
  TwwTable& rides = Rides();
  rides.LookupFields().SetText("HorseNotes;Data;Horses.dat;Notes;Name;N");
  rides.LookupLinks().SetText("Name;Name");
  rides.Open();
  EXPECT_EQ(rides.FieldByName("HorseNotes").AsString(), "Found by name");
}

TEST_F(Datasets, ADetailStaysWithItsMaster) {
  TwwTable &horses = Horses(), &rides = Rides();
  auto& source = *new TDataSource(owner.get());
  source.SetDataSet(&horses);
  horses.FindKeyValues({"2"});
  rides.SetIndexName("ByHorse");
  rides.SetMasterFields("Number");
  rides.SetMasterSource(&source);
  rides.Open();
  // The order changes to the index on "Horse;Name", so horse 2 shows Jumper before Trail.
  ASSERT_TRUE(rides.SelectIndexForField("Name"));
  EXPECT_THAT(Numbers(rides), ElementsAre(4, 1));
  rides.SetNarrowSearch(true);
  EXPECT_FALSE(rides.SearchIndex("h", 1));
  EXPECT_TRUE(rides.SearchIndex("tr", 1));
  EXPECT_THAT(Numbers(rides), ElementsAre(1));
  rides.CancelSearchRange();
  EXPECT_EQ(Number(rides), 1);
  EXPECT_THAT(Numbers(rides), ElementsAre(4, 1));
}

TEST_F(Datasets, TheFieldOfTheOrderIsSearchedByKey) {
  TwwTable& horses = Horses("ByName");  // biscuit, Clover, Star, Starlight, Stz..
  // Fifty records lie between Clover and Star. Going through them one by one would scroll far more
  // often than the limit below allows.
  for (int i = 10; i < 60; ++i) Append(horses, i, "Many");
  int scrolls = 0;
  horses.AfterScroll = [&](TDataSet*) { ++scrolls; };
  const auto next = [&](const char* text) {
    return LocateFieldValue(false, horses, "Name", text, mtPartialMatchStart, false);
  };
  horses.First();
  // Each call looks on from the record after the current one: Star first, then Starlight.
  for (const int number : {4, 1}) {
    EXPECT_TRUE(next("star"));
    EXPECT_EQ(Number(horses), number);
  }
  for (const char* text : {"star", "clo", "zz"}) {
    EXPECT_FALSE(next(text));
    EXPECT_EQ(Number(horses), 1) << text;
  }
  EXPECT_TRUE(horses.SearchFieldValue("STAR", "Name", mtExactMatch, false));
  EXPECT_EQ(Number(horses), 4);
  EXPECT_LT(scrolls, 15);
  for (const char* order : {"ByName", ""}) {
    horses.SetIndexName(order);
    // An exact match counts the blank at the end, with the index on the name and without it.
    EXPECT_FALSE(horses.SearchFieldValue("Clover ", "Name", mtExactMatch, false)) << order;
    for (const bool use_locate : {false, true})
      EXPECT_FALSE(LocateFieldValue(true, horses, "Name", "Sta*", mtPartialMatchStart, false, use_locate)) << order;
  }
}

TEST_F(Datasets, ABlankBetweenTwoWordsIsSearchedFor) {
  TwwTable& horses = Horses("ByName");
  Append(horses, 10, "Mary Ann");
  Append(horses, 11, "Maryann");
  for (const bool narrow : {false, true}) {
    horses.SetNarrowSearch(narrow);
    for (const char* text : {"Mary", "Mary ", "Mary A"}) {
      horses.First();
      EXPECT_TRUE(horses.SearchIndex(text, 0)) << text;
      EXPECT_EQ(Number(horses), 10) << text;
    }
    Append(horses, 12 + narrow, "Mary");  // does not begin with what is typed next
    for (const bool by_locate : {false, true}) {
      GlobalIntl().SetUseLocateMethodForSearch(by_locate);
      EXPECT_TRUE(horses.SearchIndex("mary ", 0)) << narrow;
      EXPECT_EQ(Number(horses), 10) << narrow;
    }
    // The plain "Mary" must go, because the next round expects the first loop to end at 10.
    horses.CancelSearchRange();
    horses.FindKey({"Mary"});
    horses.Delete();
  }
}

TEST_F(Datasets, AnAccentThatDoesNotCountHidesNobody) {
  const auto made = NewTable("Riders");
  made->FieldDefs().Add(TFieldDef::Parse("Name=ftString 10"));
  made->IndexDefs().Add(TIndexDef::Parse("ByName=Name ixCaseInsensitive"));
  TTableProperties properties;
  properties.LanguageID = 1033;
  made->CreateTable(properties);
  TwwTable& riders = Closed("Riders");
  riders.SetIndexName("ByName");
  riders.Open();
  for (const char* name : {"\xC9", "Ella", "Max"})
    riders.Append(), riders.SetFieldValues("Name", {name}), riders.Post();
  for (const bool by_locate : {false, true}) {
    GlobalIntl().SetUseLocateMethodForSearch(by_locate);
    // "e" stops at the accented letter, which must count as a match; "el" has to get past it to
    // Ella.
    for (const char* text : {"e", "el"}) EXPECT_TRUE(riders.SearchIndex(text, 0)) << text << by_locate;
    EXPECT_FALSE(riders.SearchIndex("n", 0));
  }
}

TEST_F(Datasets, ParametersAreFoundByName) {
  auto &first = *new TwwQuery(owner.get()), &second = *new TwwQuery(owner.get());
  for (TwwQuery* query : {&first, &second}) {
    query->SetDatabaseName("Data");
    query->SetSQL("SELECT * FROM Horses WHERE Number = :Num");
  }
  first.Params().SetValue("Num", 2);
  ASSERT_TRUE(AssignParamsProperty(second, *GetParamsProperty(&first)));
  // The parameters have been copied: the 3 set now does not reach the second query, which still
  // finds number 2.
  first.Params().SetValue("Num", 3);
  second.Open();
  EXPECT_EQ(second.FieldByName("Name").AsString(), "Clover");
  EXPECT_FALSE(AssignParamsProperty(Horses(), first.Params()));
}

TEST_F(Datasets, AQueryInPlaceOfTheTable) {
  TwwTable& horses = Horses();
  horses.Query().SetText("SELECT Number, Name FROM Horses\nWHERE Number > 1 ORDER BY Number DESC");
  EXPECT_FALSE(horses.Active());
  EXPECT_EQ(horses.TableName(), "");
  horses.FieldDefs().Update();
  EXPECT_EQ(horses.FieldDefs().Count(), 2);
  horses.wwFilter().SetText("Number < 5");
  horses.Open();
  EXPECT_THAT(Numbers(horses), ElementsAre(4, 3, 2));
  EXPECT_FALSE(horses.SelectIndexForField("Name"));
  EXPECT_TRUE(horses.Locate("Name", {"Clover"}));
  EXPECT_FALSE(horses.CanModify());  // it is a copy, and changes would go with it
  EXPECT_EQ(ErrorOf([&] { horses.Edit(); }), "Cannot modify a read-only dataset");
  // The database closes the inner query, whose BeforeClose closes the table.
  database->Close();
  EXPECT_FALSE(horses.Active());

  horses.Query().SetText("Query \nHorses | Name |");
  EXPECT_EQ(ErrorOf([&] { horses.Open(); }), TwwQBE::NotAvailable);
  horses.Query().SetText("SELECT nothing");
  EXPECT_NE(CodeOf([&] { horses.Open(); }), 0);
  // The name deletes the query's lines, so the table opens again with all its six fields.
  horses.SetTableName("Horses");
  horses.Open();
  EXPECT_EQ(horses.FieldCount(), 6);
}

TEST_F(Datasets, WhatHasNoEngineSaysSo) {
  const TOwned<TForm> form(new TForm(nullptr));
  ReadDescription(
      *form,
      "TForm Main\n"
      "  TwwStoredProc Proc DatabaseName=Data StoredProcName=Sum\n"
      "  TwwTable Table DatabaseName=Data TableName=Horses Active=yes wwFilter=(\"Number = 2\")\n"
      "  TwwQBE Example DatabaseName=Data AnswerTable=\":Data:answer.db\" QBE=(\"Query\" \"a | ~Cust_1~x, b\")\n");
  // The description has Active before wwFilter, and the condition must hold all the same.
  EXPECT_THAT(Numbers(dynamic_cast<TDataSet&>(*form->FindComponent("Table"))), ElementsAre(2));
  EXPECT_EQ(ErrorOf([&] { SetProperty(*form->FindComponent("Proc"), "Active", true); }), TwwStoredProc::NotAvailable);
  auto& example = dynamic_cast<TwwQBE&>(*form->FindComponent("Example"));
  EXPECT_EQ(example.GetQBEText(), "Query\r\na |   , b");
  // ":Data:" names the database, so the path lies in its directory; an unknown name gives none.
  EXPECT_THAT(example.GetAnswerPath().value(),
              testing::AllOf(testing::StartsWith(database->Directory()), testing::EndsWith("\\answer.db")));
  example.SetAnswerTable(":None:answer.db");
  EXPECT_FALSE(example.GetAnswerPath());
  int code = 0;
  example.OnError = [&](TwwQBE*, int error) { code = error; };
  EXPECT_EQ(ErrorOf([&] { example.Open(); }), TwwQBE::NotAvailable);
  EXPECT_NE(code, 0);
}

TEST_F(Datasets, ALookupComboWritesTheLinksOfACalculatedField) {
  TTestClock clock;
  TwwTable &rides = Rides(), &horses = Horses();
  rides.Open();
  horses.SetNarrowSearch(true);
  auto& form = *new TForm(owner.get());
  auto& source = *new TDataSource(&form);
  source.SetDataSet(&rides);
  auto& combo = *new TwwDBLookupCombo(&form);
  combo.SetParent(&form);
  combo.SetLookupTable(&horses);
  combo.SetDataField("HorseName");
  combo.SetDataSource(&source);
  combo.SetAutoDropDown(true);
  form.Show();
  combo.SetFocus();
  EXPECT_EQ(combo.Text(), "Clover");
  TypeText("star");
  clock.Advance(300);
  // Star and Starlight are left. Down goes to the second, and Return writes its number to the link
  // field Horse, from which HorseName follows.
  EXPECT_EQ(horses.RecordCount(), 2);
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  EXPECT_THAT(rides.FieldValues("Horse;HorseName"), ElementsAre(1, "Starlight"));
  EXPECT_EQ(horses.RecordCount(), 5);

  // Without a field Escape brings the table back, whatever order and records a search has given it.
  combo.SetDataSource(nullptr);
  combo.Selected().Add("Name\t20\tName");
  combo.SetShowMatchText(true);
  for (const bool opens : {true, false}) {
    combo.SetAutoDropDown(opens);
    horses.SetIndexName("");
    combo.SetLookupValue("2");
    TypeText("star");
    clock.Advance(300);
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(combo.Text(), "Clover");
    EXPECT_EQ(Number(horses), 2) << opens;
    EXPECT_EQ(horses.RecordCount(), 5) << opens;
  }
}

}  // namespace
