#pragma once

#include <memory>
#include <string>

#include "controls/export/export_table.h"

// One format. The output is Header, a Record for each one exported, and Trailer; this class itself writes nothing.
class TwwExportWriter {
 public:
  virtual ~TwwExportWriter() = default;

  virtual std::string Header() { return {}; }
  virtual std::string Record(int /*number*/) { return {}; }  // the dataset's active one; they count from 1
  virtual std::string Trailer(int /*records*/) { return {}; }

  // Replaces what is on the clipboard by the whole output.
  virtual void ToClipboard(const std::string& output) const;

 protected:
  // The output under the format's own name, and beside it as text.
  static void ToClipboardAs(const std::string& format, const std::string& output, const std::string& text);
};

std::unique_ptr<TwwExportWriter> NewTextExportWriter(const TwwExportTable& table);  // delimited, or of fixed width
std::unique_ptr<TwwExportWriter> NewHTMLExportWriter(const TwwExportTable& table);  // a page with one table
std::unique_ptr<TwwExportWriter> NewSYLKExportWriter(const TwwExportTable& table);  // a spreadsheet

// A text in which every line end, of whatever system, is `with`.
std::string ReplaceLineEnds(std::string text, std::string_view with);
