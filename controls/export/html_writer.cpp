// Writes a page with one table, the grid's fonts and colours in the tags. Every text of the grid passes through
// Escaped.
#include <algorithm>

#include "controls/edit/check_box.h"
#include "controls/edit/combo_box.h"
#include "controls/edit/radio_group.h"
#include "controls/export/export_writer.h"
#include "controls/services/string_routines.h"
#include "imaging/pixel_effects.h"
#include "platform/core/format.h"
#include "platform/core/links.h"
#include "platform/core/text.h"

namespace {

constexpr int TwipsPerInch = 1440;
constexpr int CellMargin = 5;  // pixels that a browser puts around a column

// --- Texts -------------------------------------------------------------------------------------------------

void AppendEscaped(std::string& html, char c) {
  // One pass replaces each character once, so the ampersands of the entities stay. An apostrophe
  // goes through, so attributes with such texts need double quotes.
  switch (c) {
    case '&': html += "&amp;"; break;
    case '<': html += "&lt;"; break;
    case '>': html += "&gt;"; break;
    case '"': html += "&quot;"; break;
    default: html += c;
  }
}

// Characters that are not ASCII are written as numbers: the page names no character set, and on the clipboard it is
// taken for UTF-8.
std::string Escaped(std::string_view text) {
  // Works byte by byte, since the texts hold one byte for a character. The cast matters: where
  // char is signed, 0xEB would be negative and pass for ASCII. In code page 1252 0xEB becomes
  // number 235 and 0x80, the euro sign, 8364.
  std::string html;
  for (const char c : text)
    if (static_cast<unsigned char>(c) < 0x80)
      AppendEscaped(html, c);
    else
      html += "&#" + std::to_string(ToWide({&c, 1})[0]) + ';';
  return html;
}

// A file's name is the system's bytes, mostly UTF-8.
std::string EscapedFileName(const std::string& name) {
  // A UTF-8 name is first turned into one-byte text, or Escaped would number its bytes one by one.
  // Other names keep their bytes, with only the markup characters replaced.
  if (const auto text = FromUtf8(name)) return Escaped(*text);
  std::string html;
  for (const char c : name) AppendEscaped(html, c);
  return html;
}

std::string Styled(std::string html, const TFont& font) {
  const TFontStyles style = font.Style();
  if (style.Has(fsItalic)) html = "<I>" + html + "</I>";
  if (style.Has(fsBold)) html = "<B>" + html + "</B>";
  if (style.Has(fsUnderline)) html = "<U>" + html + "</U>";
  if (style.Has(fsStrikeOut)) html = "<STRIKE>" + html + "</STRIKE>";
  return html;
}

// --- Attributes --------------------------------------------------------------------------------------------

std::string Hex(TColor color) { return IntToHex(ColorToPixel(color), 6); }

std::string ColorAttribute(TColor color) { return "BGCOLOR=#" + Hex(color); }

std::string AlignmentWord(TAlignment alignment) {
  return alignment == taLeftJustify ? "left" : alignment == taRightJustify ? "right" : "center";
}

std::string StyleAttribute(const TFont& font) {
  return "STYLE=\"font-family: " + Escaped(font.Name()) + ";font-size: " + std::to_string(font.Size()) + " pt;color:#" +
         Hex(font.Color()) + ";\"";
}

// The style of a cell whose font is not that of its row; else empty.
std::string OwnStyleAttribute(const TFont& font, const TFont& row) {
  // Bold and the other styles are not compared, because Styled writes them as tags. The result
  // starts with a space, so it can follow a tag's name directly.
  const bool same = font.Name() == row.Name() && font.Size() == row.Size() && font.Color() == row.Color();
  return same ? "" : ' ' + StyleAttribute(font);
}

// --- Controls ----------------------------------------------------------------------------------------------

std::string CheckBoxInput(bool checked) {
  return checked ? R"(<input align="middle" type="checkbox" checked >)" : R"(<INPUT ALIGN="middle" TYPE="checkbox" >)";
}

// The cell's text is the field's, which need not be the one that the box displays for it.
bool IsChecked(const TwwCheckBox& box, const std::string& text) {
  // ValueChecked may hold several values: with "Y;1" the texts y and 1 both count as checked, as
  // case does not matter.
  const auto values = Split(box.ValueChecked(), ';');
  return SameText(text, box.DisplayValueChecked()) ||
         std::any_of(values.begin(), values.end(), [&](std::string_view value) { return SameText(text, value); });
}

std::string RadioInputs(TwwRadioGroup& group, const std::string& text, const std::string& name) {
  std::string html;
  for (int i = 0; i < group.Items().Count(); ++i) {
    const std::string value = group.GetButtonValue(i);
    html += R"(<input align="middle" type="radio" value=")" + Escaped(value) + "\" name=\"" + name + '"' +
            (SameText(text, group.ValueToDisplayText(value)) ? " checked>" : ">") + Escaped(group.Items()[i]) +
            "<BR>\r\n";
  }
  return html;
}

std::string SelectInput(TwwDBComboBox& combo, const std::string& text, int number) {
  std::string html = "<Select Name=\"wwCombo" + std::to_string(number) + "\">\r\n";
  for (int i = 0; i < combo.Items().Count(); ++i) {
    const std::string item = combo.Items()[i];
    // An item of a mapped list is the display text, a tab and the stored value: Red, tab, R shows
    // Red with the value R. Without a tab, npos makes substr take the whole item for both.
    const std::size_t tab = combo.MapList() ? item.find('\t') : std::string::npos;
    const std::string display = item.substr(0, tab), value = tab == std::string::npos ? item : item.substr(tab + 1);
    html += "<Option Value=\"" + Escaped(value) + (SameText(text, display) ? "\" selected>" : "\">") +
            Escaped(display) + "\r\n";
  }
  return html + "</Select>\r\n";
}

// --- The page ----------------------------------------------------------------------------------------------

class THTMLWriter : public TwwExportWriter {
 public:
  // Copies the grid's fonts and colours once, so the defaults that cells are compared with stay
  // the same for the whole page. Header, the Records and Trailer must follow in that order, as
  // tags opened in one are closed in another; ToClipboard takes them joined.
  explicit THTMLWriter(const TwwExportTable& table)
      : table_(table),
        font_(table.Grid().Font()),
        title_font_(table.Grid().TitleFont()),
        color_(table.Grid().Color()),
        title_color_(table.Grid().TitleColor()),
        style_(StyleAttribute(font_)),
        title_style_(StyleAttribute(title_font_)) {
    for (const TwwExportColumn& column : table.Columns()) total_width_ += column.PixelWidth + CellMargin;
  }

  std::string Header() override;
  std::string Record(int number) override;
  std::string Trailer(int records) override;
  void ToClipboard(const std::string& output) const override;

 private:
  std::string TableTag() const;
  std::string TitleRow() const;
  std::string ColumnTitleRows() const;
  std::string ColumnTitle(const TwwExportColumn& column, bool upper_row) const;
  std::string Footer() const;
  std::string Cell(const TwwExportColumn& column, int number, TColor background) const;
  std::string Content(const TwwExportColumn& column, int number) const;
  std::string RadioName(const TwwExportColumn& column, int number) const;
  std::string Linked(const TwwExportColumn& column, const std::string& html) const;
  std::string Width(const TwwExportColumn& column) const;

  const TwwExportTable& table_;
  // The fonts must stay above style_ and title_style_: members are initialized in the order of
  // declaration, and those two are made from them.
  const TFont font_, title_font_;
  const TColor color_, title_color_;
  const std::string style_, title_style_;
  int total_width_ = 0;
};

std::string THTMLWriter::Header() {
  std::string html = "<HTML>\r\n<HEAD>\r\n<TITLE>" + EscapedFileName(table_.Settings().FileName()) +
                     "</TITLE>\r\n</HEAD>\r\n<BODY>\r\n" + TableTag() + "\r\n<THEAD>\r\n";
  if (table_.Has(esoShowHeader) && table_.Has(esoShowTitle)) html += TitleRow();
  if (table_.Has(esoShowHeader)) html += ColumnTitleRows();
  html += "</THEAD>\r\n";
  // HTML 4 wants TFOOT before TBODY. It can be written before the records because its texts come
  // ready with the columns.
  if (table_.Has(esoShowFooter) && table_.Grid().Options().Has(dgShowFooter)) html += Footer();
  return html + "<TBODY>\r\n";
}

std::string THTMLWriter::TableTag() const {
  return "<TABLE ALIGN=Center BORDER=\"" + std::to_string(table_.Settings().HTMLBorderWidth()) +
         R"(" CELLPADDING="1" CELLSPACING="0" dir=")" + (table_.Grid().IsRightToLeft() ? "RTL\"" : "LTR\"") +
         (table_.Has(esoTransparentGrid) ? "" : ' ' + ColorAttribute(color_)) + '>';
}

std::string THTMLWriter::TitleRow() const {
  return "<TR " + title_style_ + ' ' + ColorAttribute(title_color_) + ">\r\n<TH colspan=\"" +
         std::to_string(table_.ColumnCount()) + R"(" scope="colgroup">)" + Escaped(table_.Settings().TitleName()) +
         "</TH>\r\n</TR>\r\n";
}

// There are always two rows: groups stand above their columns, and the other titles span both rows.
std::string THTMLWriter::ColumnTitleRows() const {
  const std::string row = "<TR " + title_style_ + " ALIGN=" + AlignmentWord(table_.Grid().TitleAlignment()) + ">\r\n";
  std::string upper, lower;
  if (table_.Has(esoShowRecordNo))
    upper = "<TD ALIGN=\"CENTER\" " + title_style_ + " SCOPE=\"col\" bgcolor=#" + Hex(title_color_) +
            " RowSpan=\"2\">" + Styled("#", title_font_) + "</TD>\r\n";
  // Of a group's columns, only the one with a GroupSpan above 0 writes the group's cell. With A
  // alone and B and C in group G, the upper row is A and G, with G two columns wide, and the lower
  // row is B and C.
  for (const TwwExportColumn& column : table_.Columns())
    if (column.Group.empty() || column.GroupSpan > 0) upper += ColumnTitle(column, true);
  for (const TwwExportColumn& column : table_.Columns())
    if (!column.Group.empty()) lower += ColumnTitle(column, false);
  // Without groups an empty second row is still written, since each title above has a RowSpan of
  // 2.
  return row + upper + "</TR>\r\n" + (lower.empty() ? "<TR>" : row + lower) + "</TR>\r\n";
}

std::string THTMLWriter::ColumnTitle(const TwwExportColumn& column, bool upper_row) const {
  const TwwExportLook look = table_.TitleLook(column);
  const std::string start = "<TD" + OwnStyleAttribute(look.Font, title_font_);
  const std::string scope = " SCOPE=\"col\" bgcolor=#" + Hex(look.Background);
  if (upper_row && column.GroupSpan > 0)
    return start + scope + " ALIGN=CENTER ColSpan=\"" + std::to_string(column.GroupSpan) + "\">" +
           Styled(Escaped(column.Group), look.Font) + "</TD>\r\n";
  // The ~ is replaced after escaping, or the BR tag would be escaped too. Pla~ce becomes two
  // lines.
  return start + " ALIGN=\"" + AlignmentWord(look.Alignment) + '"' + scope + (upper_row ? " RowSpan=\"2\">" : " >") +
         Styled(ReplaceText(Escaped(column.Label), "~", "<BR>"), look.Font) + "</TD>\r\n";
}

std::string THTMLWriter::Footer() const {
  const TwwDBGrid& grid = table_.Grid();
  const std::string blank = "<TD>&nbsp;</TD>\r\n";
  std::string html = "<TFOOT " + title_style_ + ' ' + ColorAttribute(grid.FooterColor()) + ">\r\n";
  if (table_.Has(esoShowRecordNo)) html += blank;
  // A column without a footer still gets a cell, or those after it would move under the wrong
  // columns. Filled cells override the style and colour set on TFOOT.
  for (const TwwExportColumn& column : table_.Columns())
    html += column.Footer.empty()
                ? blank
                : "<TD ALIGN=" + AlignmentWord(column.Alignment) + ' ' + style_ + ' ' +
                      ColorAttribute(grid.FooterCellColor()) + '>' + Escaped(column.Footer) + "</TD>\r\n";
  return html + "</TFOOT>\r\n";
}

std::string THTMLWriter::Record(int number) {
  // Writes the dataset's current record, so the caller must move there first. The row carries the
  // usual style, and a cell adds its own only where it differs.
  std::string html = "<TR VALIGN=\"TOP\" " + style_ + ">\r\n";
  if (table_.Has(esoShowRecordNo))
    html += R"(<TD WIDTH="0*" NOWRAP ALIGN="right" scope="row" )" + title_style_ + ' ' + ColorAttribute(title_color_) +
            '>' + std::to_string(number) + "</TD>\r\n";
  const TColor other = table_.Grid().PaintOptions().AlternatingRowColor();
  // Numbers start at 1, so records 2, 4 and so on get the other colour, unless it is clNone.
  const bool alternate = table_.Has(esoShowAlternating) && number % 2 == 0 && other != clNone;
  for (const TwwExportColumn& column : table_.Columns()) html += Cell(column, number, alternate ? other : color_);
  html += "</TR>\r\n";
  return html;
}

std::string THTMLWriter::Cell(const TwwExportColumn& column, int number, TColor background) const {
  // The order counts: Content returns escaped HTML, Linked puts the link around it, and Styled
  // sets its tags outside both.
  std::string content = Content(column, number);
  if (column.ControlKind == "URL-Link" && table_.Has(esoEmbedURL)) content = Linked(column, content);
  const TwwExportLook look = table_.CellLook(column, background);
  std::string html = "<TD NOWRAP";
  if (column.ControlKind != "CheckBox") html += " ALIGN=\"" + AlignmentWord(column.Alignment) + '"';
  html += OwnStyleAttribute(look.Font, font_);
  // Compared with the table's colour and not the row's: the TR tag has no colour, so in an
  // alternate row each cell must name it.
  if (look.Background != color_) html += ' ' + ColorAttribute(look.Background);
  html += " WIDTH=\"" + Width(column) + R"(" SCOPE="row">)";
  html += Styled(ReplaceLineEnds(std::move(content), "<BR>"), look.Font);
  html += "</TD>\r\n";
  return html;
}

std::string THTMLWriter::Content(const TwwExportColumn& column, int number) const {
  const std::string shown = table_.TextOf(column);
  const std::string text(TrimRightChars(shown, " "));
  if (table_.Has(esoAddControls)) {
    std::string checked, unchecked;
    if (table_.Grid().GetCheckBoxValues(table_.PlaceOf(column), checked, unchecked))
      return CheckBoxInput(SameText(text, checked));
    TWinControl* control = column.Control.Get();
    if (auto* group = dynamic_cast<TwwRadioGroup*>(control))
      return RadioInputs(*group, text, RadioName(column, number));
    if (auto* box = dynamic_cast<TwwCheckBox*>(control)) return CheckBoxInput(IsChecked(*box, text));
    if (auto* combo = dynamic_cast<TwwDBComboBox*>(control)) return SelectInput(*combo, text, number);
    // A control of another kind leaves an empty text empty, without the hard space below.
    if (control) return Escaped(text);
  }
  return text.empty() ? "&nbsp;" : Escaped(text);
}

// Radio buttons of one name switch each other off, so each column has its own: "radio7" in a record's first such
// column, then "radio7_2"...
std::string THTMLWriter::RadioName(const TwwExportColumn& column, int number) const {
  // Counts the radio columns up to and including this one. The end &column + 1 is valid only if
  // column is an element of Columns(), so a copy must not be passed. In record 7 the second such
  // column has place 2 and gets radio7_2.
  const auto place = std::count_if(table_.Columns().data(), &column + 1, [](const TwwExportColumn& one) {
    return dynamic_cast<TwwRadioGroup*>(one.Control.Get()) != nullptr;
  });
  return "radio" + std::to_string(number) + (place > 1 ? '_' + std::to_string(place) : "");
}

std::string THTMLWriter::Linked(const TwwExportColumn& column, const std::string& html) const {
  std::string display, url;
  // The link is made from the field's own text, not from the text shown. MailTo is added before
  // the check, so IsHarmlessLink judges the link as it will be written; if it refuses, the cell
  // keeps its text without a link.
  table_.Grid().SplitURLLink(table_.FieldOf(column).AsString(), display, url);
  if (SameText(display, url) && IsBareMailAddress(url)) url = "MailTo:" + url;
  return IsHarmlessLink(url) ? "<A href=\"" + Escaped(url) + "\">" + html + "</A>" : html;
}

std::string THTMLWriter::Width(const TwwExportColumn& column) const {
  if (table_.Has(esoBestColFit)) {
    // 0* asks the browser for the least width that holds the contents. Shown memos and rich text
    // get their width in pixels instead.
    const bool memo = column.Type == ftMemo && table_.Grid().MemoAttributes().Has(mGridShow);
    return memo || column.ControlKind == "RichEdit" ? std::to_string(column.PixelWidth) : "0*";
  }
  const std::int64_t twips = table_.Settings().OutputWidthinTwips();
  if (twips == 0) return std::to_string(column.PixelWidth);
  // At 96 pixels per inch 14400 twips are 960 pixels. Columns of 95 and 195 make 300 with their
  // margins, and get 304 and 624. Dividing last keeps the rounding small, and the 64-bit twips
  // keep the product from overflowing an int.
  return std::to_string(column.PixelWidth * twips * TMetrics::PixelsPerInch / TwipsPerInch / total_width_);
}

std::string THTMLWriter::Trailer(int records) {
  std::string html;
  if (table_.Has(esoSaveSelectedOnly) && records == 0)
    html = "<TR " + ColorAttribute(title_color_) + "><TH colspan=" + std::to_string(table_.ColumnCount()) +
           " scope=colgroup>No Records Selected</TH></TR>\r\n";
  return html + "</TBODY>\r\n</BODY>\r\n</TABLE>\r\n</HTML>\r\n";
}

// --- The clipboard -----------------------------------------------------------------------------------------

// Says where the page and its fragment lie, in bytes from the header's own beginning. The header always has the same
// length.
std::string ClipboardHeader(std::size_t page, std::size_t page_end, std::size_t fragment, std::size_t fragment_end) {
  // %.10d fills up with zeros to ten digits, so a header made with zeros already has the final
  // length.
  return Format(
      "Version:0.9\r\nStartHTML:%.10d\r\nEndHTML:%.10d\r\nStartFragment:%.10d\r\nEndFragment:%.10d\r\n"
      "StartSelection:%.10d\r\nEndSelection:%.10d\r\n",
      page, page_end, fragment, fragment_end, fragment, fragment_end);
}

void THTMLWriter::ToClipboard(const std::string& output) const {
  const std::string start = "<!--StartFragment-->", end = "<!--EndFragment-->";
  const std::string body = start + "\r\n" + output + end;
  // The header is made once to measure it, 157 bytes, and again with the offsets. For 1000 bytes
  // of output the body has 1040: page is 157, page_end 1197, and the fragment lies between its
  // marks from 177 to 1179.
  const std::size_t page = ClipboardHeader(0, 0, 0, 0).size(), page_end = page + body.size();
  const std::string block = ClipboardHeader(page, page_end, page + start.size(), page_end - end.size()) + body;
  ToClipboardAs("HTML Format", block, block);
}

}  // namespace

std::unique_ptr<TwwExportWriter> NewHTMLExportWriter(const TwwExportTable& table) {
  return std::make_unique<THTMLWriter>(table);
}
