#pragma once

#include <string>
#include <vector>

#include "platform/report/printer.h"

// Takes the place of the desktop's printers for as long as it lives. Printer() is as at the program's start before and
// after it. Every test that prints has one, so that none depends on the machine.
struct TTestPrinters : TPrintSystem {
  explicit TTestPrinters(std::vector<std::string> names = {});  // the first is the default
  ~TTestPrinters() override;

  std::vector<TPrintQueue> Queues() override { return queues; }
  TQueuePaper PaperOf(const std::string&) override { return tray; }
  void Submit(const std::string& queue, const std::string& title, const TPaper& paper, std::string_view pdf) override;

  struct TJob {
    std::string Queue, Title, Paper, Pdf;
  };
  std::vector<TPrintQueue> queues;
  TQueuePaper tray{DMPAPER_LETTER};
  std::string failure;  // why jobs are refused; empty: they are taken
  std::vector<TJob> jobs;
};

// Answers the next TPrinterForm with the PDF file of that name, or with a printer (from 1).
void AnswerPrinter(const std::string& file);
void AnswerPrinter(int index);

// The same for a command that prints reports, whose progress window is left alone.
void AnswerPrintRun(const std::string& file);
void AnswerPrintRun(int index);

// A PDF as another program reads it. Texts are UTF-8, places are points from the page's top left corner.
struct TPdfWord {
  std::string Text;
  double Left, Top, Right, Bottom;
};
struct TPdfPage {
  double Width = 0, Height = 0;
  std::vector<TPdfWord> Words;
  std::vector<std::string> Lines;  // the words of one height from left to right, with one blank between
};
std::vector<TPdfPage> ReadPdf(const std::string& bytes);  // fails the test for a damaged one
