// Writes plain text: a line for the titles and one for each record, the values with a delimiter between them or padded
// to columns of fixed width. Files are UTF-8, which is what programs take such a file for.
#include "controls/export/export_writer.h"
#include "platform/core/text.h"

namespace {

constexpr int NumberWidth = 8;

std::string Padded(const std::string& text, int width, TAlignment alignment) {
  const std::string blanks(static_cast<std::size_t>(std::max(width - static_cast<int>(text.size()), 0)), ' ');
  return alignment == taLeftJustify ? text + blanks : blanks + text;
}

class TTextWriter : public TwwExportWriter {
 public:
  explicit TTextWriter(const TwwExportTable& table) : table_(table), delimiter_(table.Settings().Delimiter()) {}

  std::string Header() override {
    if (!table_.Has(esoShowHeader)) return {};
    std::string line = NumberCell(FixedWidth() ? "#" : Quoted("#"));
    for (const TwwExportColumn& column : table_.Columns()) line += Cell(column, ReplaceText(column.Label, "~", " "));
    return Line(line);
  }

  std::string Record(int number) override {
    std::string line = NumberCell(Quoted(std::to_string(number)));
    for (const TwwExportColumn& column : table_.Columns()) line += Cell(column, table_.TextOf(column));
    return Line(line);
  }

 private:
  std::string Line(const std::string& text) const {
    return (table_.Has(esoClipboard) ? text : ToUtf8(text)) + "\r\n";  // the clipboard converts by itself
  }
  bool FixedWidth() const { return delimiter_.empty(); }
  std::string Quoted(const std::string& text) const { return table_.Settings().QuoteField(text); }

  std::string NumberCell(const std::string& text) const {
    if (!table_.Has(esoShowRecordNo)) return {};
    return FixedWidth() ? Padded(text, NumberWidth, taRightJustify) + ' ' : text + delimiter_;
  }

  // Every column but the grid's last one has a delimiter or blank behind it, also when the last one is not exported.
  std::string Cell(const TwwExportColumn& column, const std::string& text) const {
    const bool last = column.Place == table_.AllColumns().back().Place;
    if (!FixedWidth()) return last ? Quoted(text) : Quoted(text) + delimiter_;
    const int quotes = table_.Has(esoDblQuoteFields) ? 2 : 0;
    const int width = std::max(column.DisplayWidth, static_cast<int>(column.Label.size())) + quotes;
    return Padded(Quoted(text), width, column.Alignment) + (last ? "" : " ");
  }

  const TwwExportTable& table_;
  const std::string delimiter_;
};

}  // namespace

std::unique_ptr<TwwExportWriter> NewTextExportWriter(const TwwExportTable& table) {
  return std::make_unique<TTextWriter>(table);
}
