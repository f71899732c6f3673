// Writes a spreadsheet as SYLK: one record a line, with ";" before each further part of a record.
//
//   ID;PPADDORA;N;E
//   P;PGeneral                    number formats, which count from 0
//   P;FArial;M200;SB              fonts, the same; M: twentieths of a point
//   B;Y41;X8                      rows and columns
//   F;W1 1 12                     width of columns 1 to 1
//   F;P1;SLTRBM1;FG0R;Y2;X4       goes to a cell: its number format, borders, font and alignment
//   C;K2.5                        that cell's value
//   E
//
// Fonts and rows are known only at the end, so everything is kept until Trailer. The format names no character set, and
// a spreadsheet takes it for that of the desktop: UTF-8.
#include <cmath>

#include "controls/edit/check_box.h"
#include "controls/edit/combo_box.h"
#include "controls/edit/radio_group.h"
#include "controls/export/export_writer.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

constexpr std::size_t LongestText = 255;
constexpr char EmptyValue[] = "\"\"";

// A lone ";" would let a text go on as another part of its record (a formula, say), a line end as a record of its own.
std::string Escaped(std::string text, std::size_t longest = std::string::npos) {
  return ReplaceText(ReplaceLineEnds(std::move(text), " ").substr(0, longest), ";", ";;");
}

// One line of a title, counted from 1. A title ends before its first empty line.
std::string TitlePiece(const std::string& title, int line) {
  for (const std::string_view piece : Split(title, '~'))
    if (piece.empty() || --line == 0) return Escaped(std::string(piece));
  return {};
}

std::string TitleValue(const std::string& piece) { return "C;K\"" + piece + "\"\r\n"; }

char AlignmentCode(TAlignment alignment) {
  return alignment == taLeftJustify ? 'L' : alignment == taRightJustify ? 'R' : 'C';
}

std::string CellPlace(int row, int column) {
  return ";Y" + std::to_string(row) + ";X" + std::to_string(column) + "\r\n";
}

std::string StandardFormat(TFieldType type) {
  switch (type) {
    case ftCurrency: return R"~("$"#,##0.00_);;[Red]\("$"#,##0.00\))~";
    case ftDate: return "m/d/yyyy";
    case ftTime: return R"(h:mm\ AM/PM)";
    case ftDateTime: return R"(m/d/yyyy\ h:mm\ AM/PM)";
    default: return "General";
  }
}

bool HasNumberFormat(TFieldType type) {
  return type == ftFloat || type == ftBCD || type == ftCurrency || type == ftDate || type == ftTime ||
         type == ftDateTime;
}

std::string Number(double value) {
  static const TLocale with_point;
  return FloatToStr(value, with_point);
}

std::string FontRecord(const TFont& font) {
  const TFontStyles style = font.Style();
  std::string record = "P;F" + Escaped(font.Name()) + ";M" + std::to_string(font.Size() * 20);
  if (!style.Empty()) record += ";S";
  if (style.Has(fsBold)) record += 'B';
  if (style.Has(fsItalic)) record += 'I';
  if (style.Has(fsUnderline)) record += 'U';
  if (style.Has(fsStrikeOut)) record += 'S';
  return record;
}

// The place of the entry in the list, which a new entry joins at its end.
int IndexIn(std::vector<std::string>& list, const std::string& entry) {
  const auto place = std::find(list.begin(), list.end(), entry) - list.begin();
  if (place == std::ssize(list)) list.push_back(entry);
  return static_cast<int>(place);
}

class TSYLKWriter : public TwwExportWriter {
 public:
  explicit TSYLKWriter(const TwwExportTable& table)
      : table_(table), title_rows_(table.Has(esoShowHeader) ? table.Grid().TitleLines() : 0) {}

  std::string Header() override;
  std::string Record(int number) override;
  std::string Trailer(int records) override;
  void ToClipboard(const std::string& output) const override {
    ToClipboardAs("SYLK", output, FromUtf8(output).value_or(output));
  }

 private:
  int SYLKFontIndex(const TFont& font) { return IndexIn(fonts_, FontRecord(font)); }
  void ChooseFormats();
  void AddWidths();
  void AddTitleRow(int row);
  void AddGroupTitle(const TwwExportColumn& column, int row, int x);
  void AddColumnTitle(const TwwExportColumn& column, int row, int x);
  void AddCell(const TwwExportColumn& column, int row, int x);
  std::string Value(const TwwExportColumn& column) const;
  std::string IntegerValue(const TwwExportColumn& column) const;
  std::string Quoted(const std::string& text) const;
  int GroupRows() const { return title_rows_ / 2; }

  const TwwExportTable& table_;
  const int title_rows_;
  std::vector<std::string> formats_{"General"}, fonts_;
  std::vector<int> format_of_;  // by data column
  int grid_font_index_ = 0;
  std::string cells_;  // all that follows the "B" record
};

// --- Header ------------------------------------------------------------------------------------------------

std::string TSYLKWriter::Header() {
  SYLKFontIndex(table_.Grid().TitleFont());
  grid_font_index_ = SYLKFontIndex(table_.Grid().Font());
  ChooseFormats();
  cells_ = "F;G;M255\r\n";
  AddWidths();
  for (int row = 1; row <= title_rows_; ++row) AddTitleRow(row);
  cells_ += "\r\n";
  return {};
}

void TSYLKWriter::ChooseFormats() {
  for (const TwwExportColumn& column : table_.AllColumns()) {
    std::string format = StandardFormat(column.Type);
    table_.Grid().DoExportSYLKFormat(&table_.FieldOf(column), format);
    format_of_.push_back(IndexIn(formats_, format));
  }
}

void TSYLKWriter::AddWidths() {
  if (table_.Has(esoShowRecordNo)) cells_ += "F;W1 1 10\r\n";
  int x = table_.NumberColumns();
  for (const TwwExportColumn& column : table_.Columns()) {
    const std::string place = std::to_string(++x) + ' ';
    const int width = table_.Has(esoBestColFit) ? column.FieldWidth : column.DisplayWidth;
    cells_ += "F;W" + place + place + std::to_string(width) + "\r\n";
  }
}

// The titles of groups stand in the upper half of the rows, and always in the first one.
void TSYLKWriter::AddTitleRow(int row) {
  if (table_.Has(esoShowRecordNo))
    cells_ += row == 1 ? "F;SLRTM0;FG0C" + CellPlace(1, 1) + TitleValue("#") : "F;SLRBM0;FG0C" + CellPlace(row, 1);
  int x = table_.NumberColumns();
  for (const TwwExportColumn& column : table_.Columns())
    if (!column.Group.empty() && (row == 1 || row <= GroupRows()))
      AddGroupTitle(column, row, ++x);
    else
      AddColumnTitle(column, row, ++x);
}

void TSYLKWriter::AddGroupTitle(const TwwExportColumn& column, int row, int x) {
  const std::string borders = row == 1 ? "T" : row >= GroupRows() ? "B" : "";
  if (column.GroupSpan > 0)
    cells_ += "F;SL" + borders + "M0;FG0C" + CellPlace(row, x) + TitleValue(TitlePiece(column.Group, row));
  else
    cells_ += "F;S" + borders + "M0;FG0C;X" + std::to_string(x) + "\r\n" + TitleValue("");
}

void TSYLKWriter::AddColumnTitle(const TwwExportColumn& column, int row, int x) {
  const TwwExportLook look = table_.TitleLook(column);
  const int line = column.Group.empty() ? row : row - GroupRows();
  cells_ += std::string("F;SLR") + (line == 1 ? "T" : "") + (row == title_rows_ ? "B" : "") + 'M' +
            std::to_string(SYLKFontIndex(look.Font)) + ";FG0" + AlignmentCode(look.Alignment) + CellPlace(row, x);
  if (const std::string piece = TitlePiece(column.Label, line); !piece.empty()) cells_ += TitleValue(piece);
}

// --- Records -----------------------------------------------------------------------------------------------

std::string TSYLKWriter::Record(int number) {
  const int row = title_rows_ + number;
  if (table_.Has(esoShowRecordNo))
    cells_ += "F;SLRTBM" + std::to_string(grid_font_index_) + ";FG0L" + CellPlace(row, 1) + "C;K" +
              std::to_string(number) + "\r\n";
  int x = table_.NumberColumns();
  for (const TwwExportColumn& column : table_.Columns()) AddCell(column, row, ++x);
  return {};
}

void TSYLKWriter::AddCell(const TwwExportColumn& column, int row, int x) {
  const TwwExportLook look = table_.CellLook(column, table_.Grid().Color());
  cells_ += 'F';
  if (HasNumberFormat(column.Type)) cells_ += ";P" + std::to_string(format_of_[static_cast<std::size_t>(column.Place)]);
  cells_ += ";SLTRBM" + std::to_string(SYLKFontIndex(look.Font)) + ";FG0" + AlignmentCode(column.Alignment);
  cells_ += CellPlace(row, x);
  cells_ += "C;K" + Value(column) + "\r\n";
}

std::string TSYLKWriter::Value(const TwwExportColumn& column) const {
  const TField& field = table_.FieldOf(column);
  if (field.IsNull()) return EmptyValue;
  switch (column.Type) {
    case ftSmallint:
    case ftInteger:
    case ftWord:
    case ftLargeint: return IntegerValue(column);
    case ftBoolean: return Quoted(field.AsBoolean() ? "TRUE" : "FALSE");
    case ftFloat:
    case ftBCD:
    case ftCurrency: return Number(field.AsFloat());
    case ftDateTime: return Number(field.AsDateTime());
    case ftTime: return Number(std::fmod(field.AsDateTime(), 1));
    case ftDate: return std::to_string(static_cast<std::int64_t>(field.AsDateTime()));
    default: return Quoted(table_.TextOf(column));
  }
}

// A number that a control shows as a choice is written as that choice with esoAddControls, else as the number.
std::string TSYLKWriter::IntegerValue(const TwwExportColumn& column) const {
  const std::string text = table_.TextOf(column);
  const std::int64_t value = table_.FieldOf(column).AsInteger();
  const bool as_shown = table_.Has(esoAddControls);
  TWinControl* control = column.Control.Get();
  if (auto* combo = dynamic_cast<TwwDBComboBox*>(control))
    return as_shown && combo->MapList() ? Quoted(text) : std::to_string(value);
  if (auto* box = dynamic_cast<TwwCheckBox*>(control))
    return as_shown ? Quoted(value == 1 ? box->DisplayValueChecked() : box->DisplayValueUnchecked())
                    : std::to_string(value);
  if (dynamic_cast<TwwRadioGroup*>(control)) return as_shown ? Quoted(text) : std::to_string(value);
  // A spreadsheet would read "1.234" as a fraction and "1st" as some other number.
  const auto shown = TryStrToFloat(ReplaceText(text, std::string(1, Locale().ThousandSeparator), ""));
  return shown == static_cast<double>(value) ? std::to_string(value) : Quoted(text);
}

std::string TSYLKWriter::Quoted(const std::string& text) const {
  return text.empty() ? EmptyValue : table_.Settings().QuoteField(Escaped(text, LongestText));
}

// --- The whole ---------------------------------------------------------------------------------------------

std::string TSYLKWriter::Trailer(int records) {
  std::string head = "ID;PPADDORA;N;E\r\n";
  for (const std::string& format : formats_) head += "P;P" + format + "\r\n";
  for (const std::string& font : fonts_) head += font + "\r\n";
  head += 'B' + CellPlace(records + table_.Has(esoShowHeader), table_.ColumnCount());
  cells_.insert(0, head);
  cells_ += 'E';
  return ToUtf8(cells_);
}

}  // namespace

std::unique_ptr<TwwExportWriter> NewSYLKExportWriter(const TwwExportTable& table) {
  return std::make_unique<TSYLKWriter>(table);
}
