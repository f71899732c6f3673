#include "app/reports/journal_report.h"

#include "app/common/data_module.h"
#include "app/common/visit_texts.h"
#include "app/reports/print_chooser.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"

PUBLISHED(TPrintJournalForm) {
  COMPONENTS(JournalReport, TextEdit);
  HANDLERS(PageHeaderBand1BeforePrint);
}

void PrintJournal() {
  DataModule1->Reread(*DataModule1->JournalTable);
  TGetPrintDateForm::ChoosePrint(TGetPrintDateForm::pmJournal);
}

void TPrintJournalForm::PrintJournalEntry() {
  const TOwned<TPrintJournalForm> form(New<TPrintJournalForm>(nullptr));
  form->TextEdit->SetText(DataModule1->JournalTableMemo->AsString());
  const TDateTime day = DataModule1->JournalTableDate->AsDateTime();
  form->JournalReport->Print(RiderTitle("Journal " + FormatDateTime("yyyy-mm-dd", day)));
}

void TPrintJournalForm::PageHeaderBand1BeforePrint(TObject*, bool&) {
  FillHeader("'s Journal", DataModule1->JournalTableDate->AsString());
}
