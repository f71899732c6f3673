#include "platform/report/printer_testing.h"

#include <gtest/gtest.h>

#include <sstream>

#include "platform/core/files.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"
#include "platform/report/printer_form.h"
#include "platform/ui/testing.h"
#include "platform/widgets/dialogs.h"

namespace {

void RenewPrinter() {
  std::destroy_at(&Printer());
  std::construct_at(&Printer());
}

double Attribute(const std::string& tag, const std::string& name) {
  const std::size_t start = tag.find(name + "=\"") + name.size() + 2;
  return StrToFloat(tag.substr(start, tag.find('"', start) - start), TLocale());
}

std::string Content(const std::string& tag) {
  const std::size_t start = tag.find('>') + 1;
  std::string text = tag.substr(start, tag.rfind('<') - start);
  for (auto [code, sign] : {std::pair{"&apos;", "'"}, {"&quot;", "\""}, {"&lt;", "<"}, {"&gt;", ">"}, {"&amp;", "&"}})
    text = ReplaceText(text, code, sign);
  return text;
}

void FindLines(TPdfPage& page) {
  std::vector<TPdfWord> words = page.Words;
  std::ranges::sort(words, {}, &TPdfWord::Bottom);
  for (auto first = words.begin(); first != words.end();) {
    const auto end = std::find_if(first, words.end(), [&](auto& word) { return word.Bottom > first->Bottom + 4; });
    std::ranges::sort(first, end, {}, &TPdfWord::Left);
    std::string& line = page.Lines.emplace_back();
    for (; first != end; ++first) line += (line.empty() ? "" : " ") + first->Text;
  }
}

}  // namespace

TTestPrinters::TTestPrinters(std::vector<std::string> names) {
  for (const std::string& name : names) queues.push_back({name, name, queues.empty()});
  SetPrintSystem(this);
  RenewPrinter();
}

TTestPrinters::~TTestPrinters() {
  SetPrintSystem(nullptr);
  RenewPrinter();
}

void TTestPrinters::Submit(const std::string& queue, const std::string& title, const TPaper& paper,
                           std::string_view pdf) {
  if (!failure.empty()) throw EPrinter(failure);
  jobs.push_back({queue, title, paper.Name, std::string(pdf)});
}

void AnswerPrinter(const std::string& file) {
  AnswerDialog(file);
  AnswerPrinter(TPrinter::PdfFile);
}

void AnswerPrinter(int index) {
  AnswerModal([index](TCustomForm& shown) {
    auto& form = dynamic_cast<TPrinterForm&>(shown);
    form.PrinterList->ChooseAccessibleItem(index);
    Click(*form.PrintButton);
  });
}

void AnswerPrintRun(const std::string& file) {
  AnswerDialog(file);
  AnswerPrintRun(TPrinter::PdfFile);
}

void AnswerPrintRun(int index) {
  AnswerPrinter(index);
  AnswerModal([](TCustomForm& form) { ASSERT_EQ(form.ClassName(), "TReportProgressForm"); });
}

std::vector<TPdfPage> ReadPdf(const std::string& bytes) {
  const std::string name = TempFileName();
  WriteFile(name, bytes);
  EXPECT_EQ(std::system(("pdftotext -bbox -enc UTF-8 '" + name + "' '" + name + ".html' 2>/dev/null").c_str()), 0);
  std::istringstream tags(FileExists(name + ".html") ? ReadFile(name + ".html") : "");
  DeleteFile(name);
  DeleteFile(name + ".html");

  std::vector<TPdfPage> pages;
  for (std::string tag; std::getline(tags, tag);) {
    if (tag.find("<page ") != tag.npos) pages.push_back({Attribute(tag, "width"), Attribute(tag, "height"), {}, {}});
    if (tag.find("<word ") != tag.npos)
      pages.back().Words.push_back({Content(tag), Attribute(tag, "xMin"), Attribute(tag, "yMin"),
                                    Attribute(tag, "xMax"), Attribute(tag, "yMax")});
  }
  for (TPdfPage& page : pages) FindLines(page);
  return pages;
}
