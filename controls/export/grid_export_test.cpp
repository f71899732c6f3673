/*
 * Checks exports from the outside: a test fills a grid through the fixture, sets its
 * ExportOptions, saves and compares the result with a literal text. Saved gives the text back with
 * bare line feeds, while the stream test sees CR LF. Other tests look at what an export must leave
 * alone, such as the current record and its row, an old file and the folder. The parameterized
 * tests pull the form, data or a column away during an export and expect an exception.
 */
#include "controls/export/export_testing.h"
#include "platform/core/description.h"
#include "platform/ui/clipboard.h"

namespace {

using testing::HasSubstr;
using GridExport = ExportedGrid;
using TextExport = ExportedGrid;

constexpr TwwExportSaveOptions Quoted{esoShowHeader, esoDblQuoteFields};

// --- Text --------------------------------------------------------------------------------------------------

TEST_F(TextExport, PythonReadsBackWhatTheGridShows) {
  // Each delimiter tried below occurs inside one of these texts, along with quotes, an empty text,
  // a line break and two bytes above 0x7F.
  const std::vector<std::string> texts{"plain", "a,b;c",        "say \"hi\"",  "\"",
                                       "",      "two\r\nlines", "Zo\xEB \x80", "=1+1\t"};
  std::vector<TVariants> records;
  for (const std::string& text : texts) records.push_back({text, 1234.5, TVariant::OfDate(EncodeDate(2004, 2, 29))});
  Show({"Notes=ftMemo", "Fee=ftCurrency", "Day=ftDate"}, records, "Notes|9|My~\"notes\"\nFee|9|Fee\nDay|9|Day");
  std::string shown = "#|My \"notes\"|Fee|Day/";
  for (std::size_t i = 0; i < texts.size(); ++i)
    shown += std::to_string(i + 1) + '|' + texts[i] + "|$1,234.50|2/29/2004/";

  // newline='' keeps a line break inside a field as it was written, and strict=True makes the
  // reader raise on bad quoting. Output in cp1252 matches the test's one-byte texts.
  WriteFile(folder + "/read.py", R"(import csv, sys
rows = csv.reader(open('out', newline=''), delimiter=sys.argv[1], strict=True)
open('read', 'wb').write(''.join('|'.join(row) + '/' for row in rows).encode('cp1252'))
)");
  for (const std::string delimiter : {",", ";", "\t"}) {
    options.SetDelimiter(delimiter);
    Saved(wwgetTxt, Quoted + TwwExportSaveOptions{esoShowRecordNo});
    // Stops here on failure: a script that could not start would leave the last round's file to be
    // compared.
    ASSERT_EQ(std::system(("cd '" + folder + "' && python3 read.py '" + delimiter + "'").c_str()), 0);
    EXPECT_EQ(ReadFile(folder + "/read"), shown);
  }
}

TEST_F(TextExport, DelimitedAndFixedWidth) {
  Show({"Horse=ftString 20", "Place=ftInteger", "Judge=ftString 9"}, {{"Midnight Star", 3, "Ann"}, {{}, 12, {}}},
       "Horse|6|Horse\nPlace|2|Pla~ce\nJudge|5|By");
  EXPECT_EQ(Saved(wwgetTxt, Quoted), "\"Horse\",\"Pla ce\",\"By\"\n\"Midnight Star\",\"3\",\"Ann\"\n,\"12\",\n");
  EXPECT_EQ(Saved(wwgetTxt, {}), "Midnight Star,3,Ann\n,12,\n");

  options.SetDelimiter("");
  // An empty delimiter means columns of fixed width. Place is 2 wide but its title has 6
  // characters, so it takes 6. Midnight Star is longer than its 6 and is not cut, which moves the
  // rest of its line.
  EXPECT_EQ(Saved(wwgetTxt, {esoShowHeader}),
            "Horse  Pla ce By   \n"
            "Midnight Star      3 Ann  \n"
            "           12      \n");
  // Quotes widen each column by two, here to 8, 8 and 7, and a null is now written as a quoted
  // empty text.
  EXPECT_EQ(Saved(wwgetTxt, Quoted + TwwExportSaveOptions{esoShowRecordNo}),
            "       # \"Horse\"  \"Pla ce\" \"By\"   \n"
            "     \"1\" \"Midnight Star\"      \"3\" \"Ann\"  \n"
            "     \"2\" \"\"           \"12\" \"\"     \n");

  options.SetDelimiter("--");
  Refuse("Place");
  EXPECT_EQ(Saved(wwgetTxt, {}), "Midnight Star--Ann\n--\n");
  Refuse("Judge");
  EXPECT_EQ(Saved(wwgetTxt, {}), "Midnight Star--3--\n--12--\n");
}

TEST_F(TextExport, ALongMemoIsWhole) {
  const std::string memo(100'000, 'x');
  Show({"Notes=ftMemo"}, {{memo}}, "Notes|9|Notes");
  // EXPECT_EQ would print both texts of over 100,000 characters on a failure.
  EXPECT_TRUE(Saved(wwgetTxt, {}) == memo + '\n');
}

// --- Options -----------------------------------------------------------------------------------------------

TEST_F(GridExport, FormsStoreTheOptions) {
  const TOwned<TForm> other(New<TForm>(nullptr));
  ReadDescription(*other, R"(TForm Other
  TwwDBGrid Plain
  TwwDBGrid Grid ExportOptions.ExportType=wwgetSYLK ExportOptions.Delimiter="" ExportOptions.Options=[esoClipboard]
)");
  TwwExportOptions& plain = static_cast<TwwDBGrid*>(other->FindComponent("Plain"))->ExportOptions();
  // Plain sets nothing in the description, so these are the defaults: 1049 is 1024 + 16 + 8 + 1,
  // four options.
  EXPECT_EQ(plain.Options().Bits(), 1049u);
  EXPECT_EQ(plain.FileName(), "export_test.txt");
  const TwwExportOptions& set = static_cast<TwwDBGrid*>(other->FindComponent("Grid"))->ExportOptions();
  EXPECT_EQ(set.ExportType(), wwgetSYLK);
  EXPECT_EQ(set.Options().Bits(), 4096u);
  const std::string written = WriteDescription(*other);
  EXPECT_THAT(written, HasSubstr("ExportOptions.Delimiter=\"\""));
  EXPECT_EQ(written.find("ExportOptions.Delimiter"), written.rfind("ExportOptions.Delimiter"));
}

// --- The walk ----------------------------------------------------------------------------------------------

TEST_F(GridExport, TheSameRecordIsOnTheSameRowAfterwards) {
  ShowNumbers(60);
  const int last_row = grid->DataLink()->BufferCount() - 1;
  // Each pair goes down and then back up, to have the record on different rows: 40 and last_row
  // end at the top of the rows shown, 59 and 0 on the last record.
  for (const auto& [forward, back] : {std::pair{0, 0}, {2, 0}, {30, 0}, {30, 1}, {40, last_row}, {59, 0}, {59, 3}}) {
    data->First();
    data->MoveBy(forward);
    data->MoveBy(-back);
    const int row = grid->Row(), record = data->RecNo();
    Saved(wwgetTxt, {});
    EXPECT_EQ(std::pair(grid->Row(), data->RecNo()), std::pair(row, record));
    EXPECT_FALSE(data->ControlsDisabled());
    EXPECT_EQ(data->MoveBy(1), record < 60 ? 1 : 0);
  }
}

TEST_F(GridExport, ARecordBeingTypedIsPostedAndStaysCurrent) {
  ShowNumbers(2);
  data->Append();
  data->SetFieldValues("No;Horse", {3, "New"});
  // CheckBrowseMode posts the record before the place is noted, so it is exported and can be
  // returned to.
  EXPECT_EQ(Saved(wwgetTxt, {}), "1,H1\n2,H2\n3,New\n");
  EXPECT_EQ(data->RecNo(), 3);
}

TEST_F(GridExport, SelectedRecordsComeInTheirOrder) {
  ShowNumbers(40);
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgMultiSelect});
  const TwwExportSaveOptions chosen{esoShowHeader, esoSaveSelectedOnly, esoShowRecordNo};
  EXPECT_EQ(Saved(wwgetTxt, chosen), "#,No,Horse\n");
  for (const int record : {35, 2, 17}) {
    data->SetRecNo(record);
    grid->SelectRecord();
  }
  // Chosen as 35, 2, 17 but written in the dataset's order, and # counts the records written.
  // Afterwards 17, chosen last, is current again, though the walk ended on 35.
  EXPECT_EQ(Saved(wwgetTxt, chosen), "#,No,Horse\n1,2,H2\n2,17,H17\n3,35,H35\n");
  EXPECT_EQ(data->RecNo(), 17);
}

TEST_F(GridExport, AGridThatWasNeverShown) {
  // The grid was not shown before, so the export itself must get the columns ready, in the order
  // of the last argument.
  Open({"No=ftInteger", "Horse=ftString 9"}, {{1, "Star"}}, "Horse|8|Name\nNo|4|No");
  EXPECT_EQ(Saved(wwgetTxt, {esoShowHeader}), "Name,No\nStar,1\n");
}

TEST_F(GridExport, ToAStreamAndToTheClipboard) {
  ShowNumbers(2);
  options.SetOptions({});
  TMemoryStream stream;
  options.ExportToStream(&stream);
  EXPECT_EQ(stream.Bytes(), "1,H1\r\n2,H2\r\n");

  AddClipboardData("SYLK", "old");
  options.SetOptions({esoClipboard});
  options.Save();
  EXPECT_EQ(ClipboardText(), stream.Bytes());
  EXPECT_FALSE(ClipboardHas("SYLK"));
  // NewWriter has no case for this type and falls back to the base class, which gives no text.
  options.SetExportType(wwgetXML);
  options.Save();
  EXPECT_EQ(ClipboardText().value_or(""), "");
  EXPECT_TRUE(ListFolder(folder).empty());
}

// --- The file ----------------------------------------------------------------------------------------------

TEST_F(GridExport, NothingToExportMakesAnEmptyFileButEmptiesNone) {
  // No dataset is open, so nothing is written. A new file is still made, but one that exists keeps
  // its contents.
  EXPECT_EQ(Saved(wwgetHTML, Quoted), "");
  WriteFile(file, "precious");
  EXPECT_EQ(Saved(wwgetHTML, Quoted), "precious");
  ShowNumbers(3);
  int visited = 0;
  data->AfterScroll = [&](TDataSet*) { visited = std::max(visited, data->RecNo()); };
  EXPECT_EQ(Saved(wwgetXML, Quoted), "precious");
  EXPECT_EQ(visited, 3);
  data->AfterScroll = nullptr;
  data->Close();
  EXPECT_EQ(Saved(wwgetTxt, Quoted), "precious");
  EXPECT_EQ(ListFolder(folder).size(), 1u);
}

TEST_F(GridExport, AFailureLeavesFileAndDataSetAsTheyWere) {
  ShowNumbers(40);
  data->MoveBy(3);
  WriteFile(file, "precious");
  data->FieldByName("No").OnGetText = [](TField* field, std::string&, bool) {
    if (field->AsInteger() == 35) throw EConvertError("no text");
  };
  EXPECT_THROW(options.Save(), EConvertError);
  EXPECT_EQ(ReadFile(file), "precious");
  EXPECT_EQ(ListFolder(folder).size(), 1u);
  EXPECT_EQ(std::pair(data->RecNo(), grid->GetDataRow()), std::pair(4, 3));
  EXPECT_FALSE(data->ControlsDisabled());
}

TEST_F(GridExport, AFileThatCannotBeMadeRaisesBeforeAnythingIsExported) {
  ShowNumbers(2);
  // Fails the test if a field is asked for, which would mean that the export began before the file
  // was opened.
  grid->OnExportField = [](TwwDBGrid*, TField*, bool&) { ADD_FAILURE(); };
  for (const std::string& name : {folder + "/missing/out", folder}) {
    options.SetFileName(name);
    EXPECT_THROW(options.Save(), EFileError);
  }
}

// --- What happens meanwhile --------------------------------------------------------------------------------

TEST_F(GridExport, ScrollingAndMovingColumnsMeanwhileChangeNothing) {
  ShowNumbers(3);
  // Posted, so it runs in ProcessMessages between two records. The walk returns to its record
  // after Last, the columns keep the order they had at the start, and a second Save during the
  // first raises.
  Post(form.get(), [&] {
    data->Last();
    grid->Selected().SetText("Horse\t8\tHorse\nNo\t4\tNo");
    EXPECT_THROW(options.Save(), EInvalidOperation);
  });
  EXPECT_EQ(Saved(wwgetTxt, {}), "1,H1\n2,H2\n3,H3\n");
  EXPECT_EQ(grid->Fields(0)->FieldName(), "Horse");
}

enum TMoment { AskedForField, AskedForFormat, AskedForTitle, AskedForColors, Scrolled, BetweenRecords, Moments };
enum TDeed { FreeForm, CloseData, FreeData, DropSource, DropColumn, Deeds };

class DisturbedExport : public ExportedGrid, public testing::WithParamInterface<std::tuple<int, int, bool>> {
 protected:
  void Disturb() {
    // Events can come for each cell or record, but form and data may be gone after the first time.
    if (std::exchange(done, true)) return;
    switch (std::get<1>(GetParam())) {
      case FreeForm: return form.reset();
      case CloseData: return data->Close();
      case FreeData: return data.reset();
      case DropSource: return grid->SetDataSource(nullptr);
      default: return grid->Selected().SetText("No\t4\tNo");
    }
  }
  bool done = false;
};

TEST_P(DisturbedExport, StopsAndKeepsTheOldFile) {
  const auto [moment, deed, html] = GetParam();
  ShowNumbers(3);
  WriteFile(file, "precious");
  const auto disturb = [this](auto&&...) { Disturb(); };
  if (moment == AskedForField) grid->OnExportField = disturb;
  if (moment == AskedForFormat) grid->OnExportSYLKFormat = disturb;
  if (moment == AskedForTitle) grid->OnCalcTitleAttributes = disturb;
  if (moment == AskedForColors) grid->OnCalcCellColors = disturb;
  if (moment == Scrolled) data->AfterScroll = disturb;
  if (moment == BetweenRecords) Post(form.get(), disturb);
  // OnExportSYLKFormat belongs to SYLK, so that moment runs with it whatever html says.
  options.SetExportType(html && moment != AskedForFormat ? wwgetHTML : wwgetSYLK);
  options.SetOptions({esoShowHeader, esoDynamicColors});
  // A grid freed with its form ends the export with the silent EAbort; the other deeds leave the
  // grid alive and raise an error.
  if (deed == FreeForm)
    EXPECT_THROW(options.Save(), EAbort);
  else
    EXPECT_THROW(options.Save(), EInvalidOperation);
  EXPECT_EQ(ReadFile(file), "precious");
  EXPECT_FALSE(data && data->ControlsDisabled());
}
// 6 moments by 5 deeds by 2 values of html make 60 cases.
INSTANTIATE_TEST_SUITE_P(, DisturbedExport,
                         testing::Combine(testing::Range<int>(0, Moments), testing::Range<int>(0, Deeds),
                                          testing::Bool()));

}  // namespace
