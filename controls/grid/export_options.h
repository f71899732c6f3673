#pragma once

#include <string>

#include "platform/core/component.h"
#include "platform/core/names.h"

class TStream;
class TwwDBGrid;

enum TwwGridExportType { wwgetTxt, wwgetHTML, wwgetSYLK, wwgetXML };  // the last one has no format: it writes nothing
ENUM_NAMES(TwwGridExportType, wwgetTxt, wwgetHTML, wwgetSYLK, wwgetXML)

enum TwwExportSaveOption {
  esoShowHeader,        // the titles of the columns
  esoShowFooter,        // HTML, while the grid shows one
  esoDynamicColors,     // HTML and SYLK ask OnCalcCellColors and OnCalcTitleAttributes
  esoShowTitle,         // HTML: TitleName above the header
  esoDblQuoteFields,    // see QuoteField
  esoSaveSelectedOnly,  // in the dataset's order
  esoAddControls,       // HTML: check boxes, radio buttons and lists. SYLK: their texts in place of stored numbers
  esoBestColFit,        // HTML: the browser chooses the widths. SYLK: the fields' own
  esoShowRecordNo,      // a first column that counts from 1
  esoEmbedURL,          // HTML: "URL-Link" cells are links
  esoShowAlternating,   // HTML: the grid's colour of every second row
  esoTransparentGrid,   // HTML: without the grid's colour
  esoClipboard          // in place of the file
};
ENUM_NAMES(TwwExportSaveOption, esoShowHeader, esoShowFooter, esoDynamicColors, esoShowTitle, esoDblQuoteFields,
           esoSaveSelectedOnly, esoAddControls, esoBestColFit, esoShowRecordNo, esoEmbedURL, esoShowAlternating,
           esoTransparentGrid, esoClipboard)
using TwwExportSaveOptions = TSet<TwwExportSaveOption>;

// How a grid writes its records, as it shows them, to a file or the clipboard.
//
//   grid->ExportOptions().SetFileName("results.csv");
//   grid->ExportOptions().Save();
//
// The work is done by controls/export; in a program without that room exporting raises EInvalidOperation.
class TwwExportOptions : public TPersistent {
  CLASS_OF(TwwExportOptions, TPersistent)
 public:
  static constexpr TwwExportSaveOptions StandardOptions{esoShowHeader, esoShowTitle, esoDblQuoteFields,
                                                        esoShowAlternating};

  explicit TwwExportOptions(TwwDBGrid& grid) : grid_(grid) {}

  std::string FileName() const;  // unless set: the program's name with ".txt", whatever the type
  void SetFileName(const std::string& name) { file_name_ = name; }
  TwwGridExportType ExportType() const { return type_; }
  void SetExportType(TwwGridExportType type) { type_ = type; }
  const std::string& Delimiter() const { return delimiter_; }  // between texts; empty: columns of fixed width
  void SetDelimiter(const std::string& delimiter) { delimiter_ = delimiter; }
  TwwExportSaveOptions Options() const { return options_; }
  void SetOptions(TwwExportSaveOptions options) { options_ = options; }

  // Only HTML has these.
  const std::string& TitleName() const { return title_; }
  void SetTitleName(const std::string& title) { title_ = title; }
  int OutputWidthinTwips() const { return width_; }  // all columns together; 0: as in the grid
  void SetOutputWidthinTwips(int width) { width_ = width; }
  int HTMLBorderWidth() const { return border_; }
  void SetHTMLBorderWidth(int width) { border_ = width; }

  // The text as it is written. With esoDblQuoteFields it stands between double quotes, and those inside are doubled
  // (but for SYLK, whose readers take them as they stand). An empty text gets quotes only in columns of fixed width.
  virtual std::string QuoteField(const std::string& text) const;

  // Exports, and afterwards shows the same record on the same row. An existing file is replaced only by a whole export
  // that is not empty.
  //
  // The program goes on handling events after each record. When the grid ends meanwhile, the export ends with EAbort;
  // when its dataset closes or an exported column goes, and for a second export of the grid, with EInvalidOperation.
  virtual void Save();

  // Exports into a stream, and leaves the dataset at the last record exported. With esoClipboard the stream may be
  // null.
  void ExportToStream(TStream* stream);

 private:
  template <class F>
  void Run(F work);

  TwwDBGrid& grid_;
  std::string file_name_, delimiter_ = ",", title_;
  TwwExportSaveOptions options_ = StandardOptions;
  TwwGridExportType type_ = wwgetTxt;
  int width_ = 0, border_ = 1;
  bool exporting_ = false;
};

// What the options ask of controls/export, which announces itself when the program starts.
class TwwGridExporter {
 public:
  virtual ~TwwGridExporter() = default;
  virtual void Save(TwwDBGrid& grid) const = 0;
  virtual void ExportToStream(TwwDBGrid& grid, TStream* stream) const = 0;
};
void SetGridExporter(const TwwGridExporter* exporter);
