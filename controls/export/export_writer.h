#pragma once

#include <memory>
#include <string>

#include "controls/export/export_table.h"

// Writes one format: Header, then Record for each record exported, then Trailer. This class itself writes nothing:
// it serves wwgetXML, which has no format.
class TwwExportWriter {
 public:
  virtual ~TwwExportWriter() = default;

  virtual std::string Header() { return {}; }
  virtual std::string Record(int /*number*/) { return {}; }  // the dataset's active record; numbers count from 1
  virtual std::string Trailer(int /*records*/) { return {}; }

  // Puts the whole output on the clipboard, in place of what is there.
  virtual void ToClipboard(const std::string& output) const;

 protected:
  // Puts the output on the clipboard under the format's own name, and `text` beside it for programs that take only
  // text.
  static void ToClipboardAs(const std::string& format, const std::string& output, const std::string& text);
};

std::unique_ptr<TwwExportWriter> NewTextExportWriter(const TwwExportTable& table);  // delimited, or of fixed width
std::unique_ptr<TwwExportWriter> NewHTMLExportWriter(const TwwExportTable& table);  // a page with one table
std::unique_ptr<TwwExportWriter> NewSYLKExportWriter(const TwwExportTable& table);  // a spreadsheet

// Replaces every line end, of whatever system, by `with`.
std::string ReplaceLineEnds(std::string text, std::string_view with);
