#pragma once

#include "app/reports/report_form.h"

// What the journal's Print button does: asks for the current entry or a range of them, then for the printer, and
// prints. The journal table is on the same entry afterwards. Raises EBookGone when another copy of the program has
// deleted the entry or its rider, and EPrinter with the reason when printing fails.
void PrintJournal();

class TPrintJournalForm : public TReportForm {
  CLASS_OF(TPrintJournalForm, TReportForm)
 public:
  using TReportForm::TReportForm;

  static void PrintJournalEntry();  // the current one

  TReport* JournalReport = nullptr;
  TReportRichText* TextEdit = nullptr;

  void PageHeaderBand1BeforePrint(TObject*, bool&);
};
