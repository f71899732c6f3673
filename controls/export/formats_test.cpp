/*
 * Exports small grids as HTML pages and SYLK sheets and compares the output with the text
 * expected. FormatExport prepares two grids that both formats use: one whose controls show numbers
 * as words, and one with grouped columns. The fixtures for the formats pass the options on to
 * Saved and cut single values out of the result with Between. Grid, handlers and options keep
 * their changes from one export to the next within a test, so the order of its steps matters.
 */
#include "controls/edit/check_box.h"
#include "controls/edit/combo_box.h"
#include "controls/edit/radio_group.h"
#include "controls/export/export_testing.h"
#include "platform/core/locale.h"
#include "platform/core/meanwhile.h"
#include "platform/ui/clipboard.h"

namespace {

using testing::HasSubstr;
using testing::Not;
using TTexts = std::vector<std::string>;

// Each text between a `start` and the next `end`.
TTexts Between(const std::string& text, const std::string& start, const std::string& end) {
  TTexts found;
  for (std::size_t at = 0; (at = text.find(start, at)) != std::string::npos;) {
    // The next search starts right behind `start`, not behind `end`, so a line end that closes one
    // text may also open the next. If `end` is missing, the rest of the text is taken.
    at += start.size();
    found.push_back(text.substr(at, text.find(end, at) - at));
  }
  return found;
}

class FormatExport : public ExportedGrid {
 protected:
  // Numbers that two radio groups, two combos and a check box show.
  void ShowChoices() {
    // Both groups show 1 as Walk and 2 as <Trot>, whose brackets an HTML page has to escape.
    for (const char* field : {"Gait", "Lead"}) {
      auto& group = AddControl<TwwRadioGroup>(field);
      group.Items().SetText("Walk\n<Trot>");
      group.Values().SetText("1\n2");
    }
    auto& mapped = AddControl<TwwDBComboBox>("Size");
    // Each line is the text shown, a tab and the value stored. The semicolon in "Horse;E" has a
    // meaning in SYLK, and the value "> could end an HTML attribute.
    mapped.Items().SetText("Pony\t1\nHorse;E\t2\nOther\t\">");
    mapped.SetMapList(true);
    // Without a map list the text is the value itself, so 5 is shown as 5.
    AddControl<TwwDBComboBox>("Age").Items().SetText("4\n5");
    auto& box = AddControl<TwwCheckBox>("Shod");
    box.SetValueChecked("1");
    box.SetValueUnchecked("0");
    box.SetDisplayValueChecked("Shod");
    box.SetDisplayValueUnchecked("Bare");
    Show({"Gait=ftInteger", "Lead=ftInteger", "Size=ftInteger", "Age=ftInteger", "Shod=ftInteger"},
         {{2, 1, 2, 5, 1}, {1, 1, 1, 4, 0}}, "Gait|5|G\nLead|5|L\nSize|5|S\nAge|5|A\nShod|5|S");
  }

  void ShowGroups() {
    // B, C and D form the group "Won~all", and "~" parts the lines of a title. The tests refuse B,
    // so that the group has to begin at C and span two columns.
    Show({"A=ftString 9", "B=ftInteger", "C=ftInteger", "D=ftInteger"}, {{"a", 1, 2, 3}},
         "A|6|Horse~Name\nB|4|b|F|Won~all\nC|4|c1~c2|F|Won~all\nD|4|d|F|Won~all");
  }
};

// --- HTML --------------------------------------------------------------------------------------------------

class HTMLExport : public FormatExport {
 protected:
  // With the styles of the two fonts by their names.
  std::string Page(TwwExportSaveOptions chosen) {
    // Shortens the style of the title font to $T and that of the grid font to $F. This relies on
    // the fonts set by ExportedGrid; a handler's other font stays written out.
    const std::string page =
        ReplaceText(Saved(wwgetHTML, chosen), R"(STYLE="font-family: Georgia;font-size: 12 pt;color:#000080;")", "$T");
    return ReplaceText(page, R"(STYLE="font-family: Arial;font-size: 9 pt;color:#000000;")", "$F");
  }
  // Cells of data write SCOPE in capitals and the record number in small letters, so the numbers
  // are left out here.
  TTexts Cells(TwwExportSaveOptions chosen) { return Between(Page(chosen), "SCOPE=\"row\">", "</TD>"); }
  TTexts Widths(TwwExportSaveOptions chosen) { return Between(Page(chosen), " WIDTH=\"", "\""); }
};

TEST_F(HTMLExport, AWholePage) {
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgShowFooter});
  grid->SetFooterColor(clRed);
  grid->SetFooterCellColor(clAqua);
  grid->PaintOptions().SetAlternatingRowColor(RGB(0x12, 0x34, 0xAB));
  Show({"Horse=ftString 9", "Place=ftInteger"}, {{"Star  ", 1}, {{}, 2}}, "Horse|6|Horse~Name\nPlace|4|Place");
  grid->GetColumn(1).SetFooterValue("3");
  options.SetTitleName("Results");
  options.SetHTMLBorderWidth(2);
  // The title spans three columns, the two fields and the record number. The blanks after "Star"
  // are dropped, the empty name becomes &nbsp; and the second record alone takes the alternating
  // colour, which its number cell does not.
  EXPECT_EQ(Page({esoShowHeader, esoShowTitle, esoShowFooter, esoShowRecordNo, esoShowAlternating, esoBestColFit}),
            "<HTML>\n<HEAD>\n<TITLE>" + file + R"(</TITLE>
</HEAD>
<BODY>
<TABLE ALIGN=Center BORDER="2" CELLPADDING="1" CELLSPACING="0" dir="LTR" BGCOLOR=#FFFFFF>
<THEAD>
<TR $T BGCOLOR=#C0C0C0>
<TH colspan="3" scope="colgroup">Results</TH>
</TR>
<TR $T ALIGN=left>
<TD ALIGN="CENTER" $T SCOPE="col" bgcolor=#C0C0C0 RowSpan="2"><B>#</B></TD>
<TD ALIGN="left" SCOPE="col" bgcolor=#C0C0C0 RowSpan="2"><B>Horse<BR>Name</B></TD>
<TD ALIGN="left" SCOPE="col" bgcolor=#C0C0C0 RowSpan="2"><B>Place</B></TD>
</TR>
<TR></TR>
</THEAD>
<TFOOT $T BGCOLOR=#FF0000>
<TD>&nbsp;</TD>
<TD>&nbsp;</TD>
<TD ALIGN=right $F BGCOLOR=#00FFFF>3</TD>
</TFOOT>
<TBODY>
<TR VALIGN="TOP" $F>
<TD WIDTH="0*" NOWRAP ALIGN="right" scope="row" $T BGCOLOR=#C0C0C0>1</TD>
<TD NOWRAP ALIGN="left" WIDTH="0*" SCOPE="row">Star</TD>
<TD NOWRAP ALIGN="right" WIDTH="0*" SCOPE="row">1</TD>
</TR>
<TR VALIGN="TOP" $F>
<TD WIDTH="0*" NOWRAP ALIGN="right" scope="row" $T BGCOLOR=#C0C0C0>2</TD>
<TD NOWRAP ALIGN="left" BGCOLOR=#1234AB WIDTH="0*" SCOPE="row">&nbsp;</TD>
<TD NOWRAP ALIGN="right" BGCOLOR=#1234AB WIDTH="0*" SCOPE="row">2</TD>
</TR>
</TBODY>
</BODY>
</TABLE>
</HTML>
)");

  grid->SetBiDiMode(bdRightToLeft);
  // No record is selected, so one row saying so stands in for the data. It spans the two fields,
  // as the records are not numbered now.
  EXPECT_THAT(Page({esoTransparentGrid, esoSaveSelectedOnly}), HasSubstr(R"( dir="RTL">
<THEAD>
</THEAD>
<TBODY>
<TR BGCOLOR=#C0C0C0><TH colspan=2 scope=colgroup>No Records Selected</TH></TR>
</TBODY>)"));
  // The alternating colour is still set but needs its option. With the colour set to clNone and
  // the grid transparent, no background may be written at all.
  EXPECT_THAT(Page({}), Not(HasSubstr("#1234AB")));
  grid->PaintOptions().SetAlternatingRowColor(clNone);
  EXPECT_THAT(Page({esoShowAlternating, esoTransparentGrid}), Not(HasSubstr("BGCOLOR")));
}

TEST_F(HTMLExport, AGroupSpansItsExportedColumns) {
  ShowGroups();
  Refuse("B");
  // ColSpan is 2, not 3, because B is refused. The group's "~" stays as it is, while the one in
  // the column's title becomes <BR>.
  EXPECT_THAT(Page({esoShowHeader}), HasSubstr(R"(Name</B></TD>
<TD SCOPE="col" bgcolor=#C0C0C0 ALIGN=CENTER ColSpan="2"><B>Won~all</B></TD>
</TR>
<TR $T ALIGN=left>
<TD ALIGN="left" SCOPE="col" bgcolor=#C0C0C0 ><B>c1<BR>c2</B></TD>
<TD ALIGN="left" SCOPE="col" bgcolor=#C0C0C0 ><B>d</B></TD>
</TR>
</THEAD>)"));
}

TEST_F(HTMLExport, NoTextBecomesMarkup) {
  // Closes an attribute and a tag and then opens a script. It goes into the font name, the memo,
  // the column title, the footer and the page title, so that each of these has to be escaped.
  const std::string evil = "\"><script>&";
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgShowFooter});
  grid->Font().SetName(evil);
  Show({"Notes=ftMemo"}, {{evil}, {"Zo\xEB \x80\r\nb\nc"}}, "Notes|6|" + evil + "|F|" + evil);
  grid->GetColumn(0).SetFooterValue(evil);
  options.SetTitleName(evil);
  EXPECT_THAT(Page({esoShowHeader, esoShowTitle, esoShowFooter}), Not(HasSubstr("<script")));
  // The byte EB becomes &#235; and 80 becomes &#8364;, the euro sign, as in code page 1252. A CR
  // LF pair and a lone LF give one <BR> each.
  EXPECT_EQ(Cells({}), (TTexts{"&quot;&gt;&lt;script&gt;&amp;", "Zo&#235; &#8364;<BR>b<BR>c"}));

  // The file name is UTF-8, unlike the field texts: two bytes give the one character 235.
  options.SetFileName("<b>\xC3\xAB");
  TMemoryStream stream;
  options.ExportToStream(&stream);
  EXPECT_THAT(stream.Bytes(), HasSubstr("<TITLE>&lt;b&gt;&#235;</TITLE>"));
}

TEST_F(HTMLExport, Links) {
  // Text before "#" is shown and the rest is the address; without "#" the value serves as both.
  // Addresses that would run a script or carry data give plain text, even with capitals, a leading
  // blank or a tab inside the word.
  const std::pair<const char*, const char*> cases[] = {
      {"Club#http://a.org/?x=1&y=\"", R"(<A href="http://a.org/?x=1&amp;y=&quot;">Club</A>)"},
      {"ann@a.org", R"(<A href="MailTo:ann@a.org">ann@a.org</A>)"},
      {"a.b@a.org", R"(<A href="a.b@a.org">a.b@a.org</A>)"},
      {"mailto:a@a.org", R"(<A href="mailto:a@a.org">mailto:a@a.org</A>)"},
      {"Ann#ann@a.org", R"(<A href="ann@a.org">Ann</A>)"},
      {"Win#JavaScript:alert(1)", "Win"},
      {"Win# java\tscript:alert(1)", "Win"},
      {"Win#data:text/html,x", "Win"}};
  std::vector<TVariants> records;
  TTexts expected;
  for (const auto& [value, cell] : cases) records.push_back({value}), expected.push_back(cell);
  grid->ControlType().Add("Page;URL-Link");
  Show({"Page=ftString 40"}, records, "Page|9|Page");
  EXPECT_EQ(Cells({esoEmbedURL}), expected);
  // Without esoEmbedURL just the shown part remains, with no link.
  EXPECT_EQ(Cells({})[0], "Club");
}

TEST_F(HTMLExport, Controls) {
  const std::string checked = R"(<input align="middle" type="checkbox" checked >)";
  const std::string unchecked = R"(<INPUT ALIGN="middle" TYPE="checkbox" >)";
  ShowChoices();
  const TTexts cells = Cells({esoAddControls});
  // Two records of five columns, row by row: cell 5 is Gait of the second record. The assertion
  // stops the test here, because the subscripts below need all ten cells.
  ASSERT_EQ(cells.size(), 10u);
  EXPECT_EQ(cells[0], R"(<input align="middle" type="radio" value="1" name="radio1">Walk<BR><BR>)"
                      R"(<input align="middle" type="radio" value="2" name="radio1" checked>&lt;Trot&gt;<BR><BR>)");
  // The names must differ by record and by group, or the buttons of one page would switch each
  // other off. Lead of record 1 is "radio1_2" and Gait of record 2 is "radio2".
  EXPECT_EQ(Between(cells[1] + cells[5], "name=", ">"),
            (TTexts{"\"radio1_2\" checked", "\"radio1_2\"", "\"radio2\" checked", "\"radio2\""}));
  EXPECT_EQ(cells[2], R"(<Select Name="wwCombo1"><BR><Option Value="1">Pony<BR><Option Value="2" selected>Horse;E<BR>)"
                      R"(<Option Value="&quot;&gt;">Other<BR></Select><BR>)");
  EXPECT_THAT(cells[3], HasSubstr(R"(<Option Value="4">4<BR><Option Value="5" selected>5<BR>)"));
  EXPECT_EQ((TTexts{cells[4], cells[9]}), (TTexts{checked, unchecked}));
  EXPECT_EQ(Cells({})[2], "Horse;E");

  // Replaces all the control lines: Age alone is now a check box, checked for 5 and unchecked for
  // 4. Cell 8 is Age of the second record, which is 4.
  grid->ControlType().SetText("Age;CheckBox;5;4");
  grid->LayoutChanged();
  EXPECT_THAT(Page({esoAddControls, esoBestColFit}), HasSubstr(R"(<TD NOWRAP WIDTH="0*" SCOPE="row">)" + checked));
  EXPECT_EQ(Cells({esoAddControls})[8], unchecked);
}

TEST_F(HTMLExport, WidthsAndTheHandlersColors) {
  Show({"Horse=ftString 9", "Notes=ftMemo"}, {{"Star", "n"}}, "Horse|6|H\nNotes|20|N");
  // Grid column 0 is the indicator, so the two fields stand at 1 and 2.
  const int first = grid->ColWidth(1), second = grid->ColWidth(2);
  EXPECT_EQ(Widths({}), (TTexts{std::to_string(first), std::to_string(second)}));
  // The best fit leaves the width of Horse to the browser, but the memo keeps its width in pixels.
  EXPECT_EQ(Widths({esoBestColFit}), (TTexts{"0*", std::to_string(second)}));
  // With 15 twips to a pixel this asks for twice the sum in brackets, and each column is expected
  // to double.
  options.SetOutputWidthinTwips(2 * 15 * (first + second + 10));
  EXPECT_EQ(Widths({}), (TTexts{std::to_string(2 * first), std::to_string(2 * second)}));

  grid->OnCalcCellColors = [](TObject*, TField* field, TGridDrawState, bool, TFont& font, TBrush& brush) {
    if (field->FieldName() != "Horse") return;
    SetFont(font, "Arial", 9, {fsBold, fsItalic, fsUnderline, fsStrikeOut}, clRed);
    brush.Color = clYellow;
  };
  grid->OnCalcTitleAttributes = [](TObject*, const std::string& field, TFont& font, TBrush& brush, TAlignment& side) {
    // Arial 9 in black is the style that Page shortens to $F, and lime is written as #00FF00. The
    // font is not bold, so the title loses its <B>.
    if (field == "Notes") SetFont(font, "Arial", 9, {}, clBlack), brush.Color = clLime, side = taCenter;
  };
  const std::string page = Page({esoShowHeader, esoDynamicColors, esoBestColFit});
  EXPECT_THAT(page, HasSubstr(R"(<TD $F ALIGN="center" SCOPE="col" bgcolor=#00FF00 RowSpan="2">N</TD>)"));
  EXPECT_THAT(page, HasSubstr(R"(color:#FF0000;" BGCOLOR=#FFFF00 WIDTH="0*" SCOPE="row">)"
                              "<STRIKE><U><B><I>Star</I></B></U></STRIKE></TD>"));
  // The handler returns early for Notes, so its cell has no style tags.
  EXPECT_EQ(Cells({esoDynamicColors})[1], "n");
  // Both handlers are still set; without esoDynamicColors their colours must not appear.
  EXPECT_THAT(Page({esoShowHeader}), Not(testing::AnyOf(HasSubstr("#00FF00"), HasSubstr("#FFFF00"))));
}

TEST_F(HTMLExport, TheClipboardsHeaderSaysWhereThePageIs) {
  ShowNumbers(2);
  // Writes the file that the clipboard's content is compared with below.
  Page({});
  options.SetOptions({esoClipboard});
  options.Save();
  const std::string all = ClipboardData("HTML Format");
  const auto offset = [&](const std::string& name) {
    // Reads the number behind a header's name. It must have ten digits, so that the header keeps
    // its length whatever the offsets are.
    const std::string digits = Between(all, '\n' + name + ':', "\r").at(0);
    EXPECT_EQ(digits.size(), 10u);
    return std::stoul(digits);
  };
  EXPECT_TRUE(all.starts_with("Version:0.9\r\nStartHTML:"));
  EXPECT_EQ(offset("StartHTML"), all.find("<!--StartFragment-->"));
  EXPECT_EQ(offset("EndHTML"), all.size());
  // Fragment and Selection mark the same bytes: a line end and then the page just as the file has
  // it.
  for (const std::string part : {"Fragment", "Selection"})
    EXPECT_EQ(all.substr(offset("Start" + part), offset("End" + part) - offset("Start" + part)),
              "\r\n" + ReadFile(file));
  EXPECT_EQ(ClipboardText(), all);
}

// --- SYLK --------------------------------------------------------------------------------------------------

class SYLKExport : public FormatExport {
 protected:
  TTexts Values(TwwExportSaveOptions chosen) { return Between(Saved(wwgetSYLK, chosen), "\nC;K", "\n"); }
};

TEST_F(SYLKExport, AWholeSheet) {
  TLocale with_comma;
  // The desktop's decimal comma must not reach the sheet: 12.5 is written with a point.
  with_comma.DecimalSeparator = ',';
  const TMeanwhile locale(Locale(), with_comma);
  Show({"Horse=ftString 9", "Fee=ftCurrency", "At=ftTime", "Day=ftDate", "Paid=ftBoolean"},
       {{"Star", 12.5, TVariant::OfDate(0.75), TVariant::OfDate(38046), true}},
       "Horse|6|Ho;rse\nFee|7|Fee\nAt|5|At\nDay|8|Day\nPaid|4|");
  // At is refused, yet its time format stays in the list, so Day keeps format P3. X6 likewise
  // counts all five fields and the record number.
  Refuse("At");
  const TwwExportSaveOptions chosen{esoShowHeader, esoDblQuoteFields, esoShowRecordNo};
  // Font heights are in twentieths of a point: M240 is 12 points and M180 is 9. The semicolon in
  // the title is doubled, and the empty title of Paid gets a format line but no value.
  EXPECT_EQ(Saved(wwgetSYLK, chosen), R"~(ID;PPADDORA;N;E
P;PGeneral
P;P"$"#,##0.00_);;[Red]\("$"#,##0.00\)
P;Ph:mm\ AM/PM
P;Pm/d/yyyy
P;FGeorgia;M240;SB
P;FArial;M180
B;Y2;X6
F;G;M255
F;W1 1 10
F;W2 2 6
F;W3 3 7
F;W4 4 8
F;W5 5 4
F;SLRTM0;FG0C;Y1;X1
C;K"#"
F;SLRTBM0;FG0L;Y1;X2
C;K"Ho;;rse"
F;SLRTBM0;FG0L;Y1;X3
C;K"Fee"
F;SLRTBM0;FG0L;Y1;X4
C;K"Day"
F;SLRTBM0;FG0L;Y1;X5

F;SLRTBM1;FG0L;Y2;X1
C;K1
F;SLTRBM1;FG0L;Y2;X2
C;K"Star"
F;P1;SLTRBM1;FG0R;Y2;X3
C;K12.5
F;P3;SLTRBM1;FG0L;Y2;X4
C;K38046
F;SLTRBM1;FG0L;Y2;X5
C;K"TRUE"
E)~");

  options.SetOptions(chosen + TwwExportSaveOptions{esoClipboard});
  options.Save();
  EXPECT_EQ(ClipboardData("SYLK"), ReadFile(file));
  EXPECT_EQ(ClipboardText(), ReadFile(file));
  grid->OnExportField = nullptr;
  // With the handler gone the time is back, as 0.75 of a day. Without esoDblQuoteFields the texts
  // stand bare.
  EXPECT_EQ(Values({}), (TTexts{"Star", "12.5", "0.75", "38046", "TRUE"}));
  // No record is selected, so the sheet has 0 rows. The best fit takes the field's own 9
  // characters in place of the grid's 6.
  EXPECT_THAT(Saved(wwgetSYLK, {esoSaveSelectedOnly, esoBestColFit}), HasSubstr("\nB;Y0;X5\nF;G;M255\nF;W1 1 9\n"));
}

TEST_F(SYLKExport, GroupsStandAboveTheirColumns) {
  // Four title lines give four rows: the group's title fills rows 1 and 2, the titles below it
  // rows 3 and 4, and the data starts in row 5. The ungrouped Horse starts at the top and leaves
  // its last two rows without a value.
  grid->SetTitleLines(4);
  ShowGroups();
  Refuse("B");
  EXPECT_THAT(Saved(wwgetSYLK, {esoShowHeader}), HasSubstr(R"(
F;SLRTM0;FG0L;Y1;X1
C;K"Horse"
F;SLTM0;FG0C;Y1;X2
C;K"Won"
F;STM0;FG0C;X3
C;K""
F;SLRM0;FG0L;Y2;X1
C;K"Name"
F;SLBM0;FG0C;Y2;X2
C;K"all"
F;SBM0;FG0C;X3
C;K""
F;SLRM0;FG0L;Y3;X1
F;SLRTM0;FG0L;Y3;X2
C;K"c1"
F;SLRTM0;FG0L;Y3;X3
C;K"d"
F;SLRBM0;FG0L;Y4;X1
F;SLRBM0;FG0L;Y4;X2
C;K"c2"
F;SLRBM0;FG0L;Y4;X3

F;SLTRBM1;FG0L;Y5;X1
)"));
}

TEST_F(SYLKExport, ATextStaysInItsCell) {
  // A cell holds 255 characters: 254 and the semicolon fit, and "tail" is cut off. Doubling comes
  // after the cut, so the doubled semicolon does not count.
  const std::string long_text(254, 'x');
  Show({"Notes=ftMemo"}, {{"a\";E1+1"}, {"a\r\nb\nC;E1\rd"}, {long_text + ";tail"}, {TVariant()}}, "Notes|6|Notes");
  // Line ends of each kind become one blank, since a real one would begin a new SYLK record. The
  // quote inside the text stays single, and an empty memo gives an empty text.
  EXPECT_EQ(Values({esoDblQuoteFields}),
            (TTexts{"\"a\";;E1+1\"", "\"a b C;;E1 d\"", '"' + long_text + ";;\"", "\"\""}));
}

TEST_F(SYLKExport, AccentsAreThoseOfTheDesktop) {
  Show({"Horse=ftString 9"}, {{"Caf\xE9 \x80"}}, "Horse|6|Horse");
  // The file is UTF-8: E9 becomes two bytes and the euro sign three. The plain text on the
  // clipboard keeps the single bytes.
  EXPECT_EQ(Values({esoDblQuoteFields}), (TTexts{"\"Caf\xC3\xA9 \xE2\x82\xAC\""}));
  options.SetOptions({esoDblQuoteFields, esoClipboard});
  options.Save();
  EXPECT_EQ(ClipboardData("SYLK"), ReadFile(file));
  EXPECT_THAT(ClipboardText().value_or(""), HasSubstr("Caf\xE9 \x80"));
}

TEST_F(SYLKExport, AWholeNumberIsItselfOrAText) {
  TLocale german;
  german.DecimalSeparator = ',', german.ThousandSeparator = '.';
  const TMeanwhile locale(Locale(), german);
  Show({"Points=ftInteger"}, {{1234}, {-5}}, "Points|6|Points");
  auto& points = dynamic_cast<TNumericField&>(*grid->Fields(0));
  // This format changes just the look of the digits, so the sheet gets the value 1234 and not a
  // text with German separators.
  points.SetDisplayFormat("#,##0.0");
  EXPECT_EQ(Values({esoDblQuoteFields}), (TTexts{"1234", "-5"}));
  // A format that adds words cannot be kept as a number, so the cell holds the shown text in
  // quotes.
  points.SetDisplayFormat("\"No \"0");
  EXPECT_EQ(Values({esoDblQuoteFields})[0], "\"No 1234\"");
}

TEST_F(SYLKExport, AmountsCanBeAddedUp) {
  Show({"Fee=ftCurrency", "Price=ftBCD 2"}, {{12.5, -0.05}}, "Fee|6|Fee\nPrice|6|Price");
  // Amounts stay bare numbers even when texts are quoted, because a quoted one would be a text to
  // the spreadsheet.
  EXPECT_EQ(Values({esoDblQuoteFields}), (TTexts{"12.5", "-0.05"}));
  grid->OnExportSYLKFormat = [](TwwDBGrid*, TField*, std::string& format) { format = "0.00"; };
  // Both cells refer to the format the handler gave, which stands as P1.
  EXPECT_EQ(Between(Saved(wwgetSYLK, {}), "\nF;P1;SLTRBM", ";").size(), 2u);
}

TEST_F(SYLKExport, NumbersThatControlsShow) {
  ShowChoices();
  EXPECT_EQ(Values({esoDblQuoteFields}), (TTexts{"2", "1", "2", "5", "1", "1", "1", "1", "4", "0"}));
  // With controls the cells hold what the user sees, as quoted texts. Age stays a number, because
  // its combo shows the value itself.
  EXPECT_EQ(Values({esoDblQuoteFields, esoAddControls}),
            (TTexts{"\"<Trot>\"", "\"Walk\"", "\"Horse;;E\"", "5", "\"Shod\"", "\"Walk\"", "\"Walk\"", "\"Pony\"", "4",
                    "\"Bare\""}));
}

TEST_F(SYLKExport, TheHandlersFontsAndFormats) {
  // Makes the grid's two fonts equal, to see how the fonts are then numbered.
  grid->Font() = grid->TitleFont();
  Show({"Score=ftFloat"}, {{1.5}, {2.5}, {3.5}}, "Score|6|Score");
  // The handler's format is written as it stands: its semicolons are not doubled.
  grid->OnExportSYLKFormat = [](TwwDBGrid*, TField*, std::string& format) { format = "0.0;;B;Y"; };
  grid->OnCalcCellColors = [](TObject*, TField* field, TGridDrawState, bool, TFont& font, TBrush&) {
    // The new style replaces bold, so the font ends in SIUS without a B. 2.5 has an exact binary
    // form, so comparing it with == works.
    if (field->AsFloat() == 2.5) font.SetStyle({fsItalic, fsUnderline, fsStrikeOut});
  };
  const std::string sheet = Saved(wwgetSYLK, {esoDynamicColors});
  // The equal fonts are both listed but count as one, number 0. The handler's font for the second
  // record is therefore number 1, although it stands third.
  EXPECT_THAT(sheet, HasSubstr("\nP;P0.0;;B;Y\nP;FGeorgia;M240;SB\nP;FGeorgia;M240;SIUS\nB;Y3;X1\n"));
  EXPECT_EQ(Between(sheet, "\nF;P1;SLTRBM", ";"), (TTexts{"0", "1", "0"}));
}

}  // namespace
