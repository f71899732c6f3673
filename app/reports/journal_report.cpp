#include "app/reports/journal_report.h"

#include "app/book/texts.h"
#include "app/common/data_module.h"
#include "app/reports/print_chooser.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"

PUBLISHED(TPrintJournalForm) {
  COMPONENT(JournalReport);
  COMPONENT(TextEdit);
  HANDLER(PageHeaderBand1BeforePrint);
}

void PrintJournal() {
  DataModule1->RereadUser();
  TmeEngineTable& entries = *DataModule1->JournalTable;
  if (!entries.FindKey(entries.FieldValues("UserNum;Date"))) {
    entries.Refresh();
    throw EBookGone(LoadStr(txRowChanged));
  }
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
