#include "app/reports/print_chooser.h"

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/common/visit_texts.h"
#include "app/reports/journal_report.h"
#include "app/reports/show_report.h"
#include "app/reports/summary_reports.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/radio_group.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/report/print_run.h"
#include "platform/ui/refusal.h"

PUBLISHED(TGetPrintDateForm) {
  COMPONENTS(JournalPicker, ShowPicker, FromLabel, ToLabel, FromDateEdit, ToDateEdit, OkBtn, CancelBtn);
  HANDLERS(FormCreate, JournalPickerClick, OkBtnClick);
}

namespace {

// The current user's rows from one day to another, of a table whose key is user and date.
void ForEachDay(TmeEngineTable& table, TDateTime from, TDateTime to, const std::function<void()>& work) {
  const std::int64_t user = DataModule1->UserTableUserNum->AsInteger();
  const TField &row_user = table.FieldByName("UserNum"), &day = table.FieldByName("Date");
  table.FindNearest({user, TVariant::OfDate(from)});
  for (; !table.Eof() && row_user.AsInteger() == user && day.AsDateTime() >= from && day.AsDateTime() <= to;
       table.Next())
    work();
}

void PrintRange(const std::string& what, TmeEngineTable& table, TDateTime from, TDateTime to,
                const std::function<void()>& print) {
  const TKeptPlace place(table);
  int reports = 0;
  ForEachDay(table, from, to, [&] { ++reports; });
  if (!reports) {
    Tell(txNothingToPrint);
    Abort();  // the chooser stays open, for other dates
  }
  const std::string since = from == 0 ? "" : FormatDateTime(" yyyy-mm-dd", from);
  const std::string title = RiderTitle(what + since + " to" + FormatDateTime(" yyyy-mm-dd", to));
  TPrintRun::Run(title, reports, [&](TPrintRun&) { ForEachDay(table, from, to, print); });
}

}  // namespace

void TGetPrintDateForm::ChoosePrint(TMode mode) {
  const TOwned<TGetPrintDateForm> form(New<TGetPrintDateForm>(nullptr, mode));
  form->ShowModal();
}

void TGetPrintDateForm::FormCreate(TObject*) {
  JournalPicker->SetVisible(mode_ == pmJournal);
  ShowPicker->SetVisible(mode_ != pmJournal);
  FromDateEdit->SetDate(Today());
  ToDateEdit->SetDate(Today());
}

TGetPrintDateForm::TChoice TGetPrintDateForm::Choice() const {
  return static_cast<TChoice>((mode_ == pmJournal ? JournalPicker : ShowPicker)->ItemIndex());
}

void TGetPrintDateForm::JournalPickerClick(TObject*) {
  if (Is(csLoading)) return;
  for (TControl* control : std::initializer_list<TControl*>{FromLabel, FromDateEdit, ToLabel, ToDateEdit})
    control->SetEnabled(Choice() == pcRange);
}

bool TGetPrintDateForm::CheckDates() {
  if (!TextsFit(*this)) return false;
  if (ToDateEdit->Date() != 0 && ToDateEdit->Date() >= FromDateEdit->Date()) return true;
  Tell(txDatesSwapped);
  FromDateEdit->SetFocus();
  return false;
}

void TGetPrintDateForm::OkBtnClick(TObject*) {
  if (Choice() == pcRange && !CheckDates()) return;
  if (mode_ == pmJournal)
    PrintEntries();
  else
    PrintShows();
  SetModalResult(mrOk);
}

void TGetPrintDateForm::PrintEntries() {
  if (Choice() == pcJustThis) return TPrintJournalForm::PrintJournalEntry();
  PrintRange("Journal", *DataModule1->JournalTable, FromDateEdit->Date(), ToDateEdit->Date(),
             TPrintJournalForm::PrintJournalEntry);
}

void TGetPrintDateForm::PrintShows() {
  switch (Choice()) {
    case pcJustThis: return TPrintShowsForm::PrintShowResults();
    case pcPoints: return TPrintPointsForm::PrintPoints(true);
    case pcMoney: return TPrintMoneyForm::PrintMoney(true);
    case pcClassFees: return TPrintClassFeesForm::PrintClassFees(true);
    case pcShowCosts: return TPrintShowCostsForm::PrintShowCosts(true);
    case pcRange: break;
  }
  // The result comes back last: its row is only there again once the visit is, and has set its ranges.
  const TKeptPlace result(*DataModule1->ResultsTable);
  PrintRange("Show Results", *DataModule1->UserShowTable, FromDateEdit->Date(), ToDateEdit->Date(), [] {
    DataModule1->UserShowDataSourceDataChange(nullptr, nullptr);
    TPrintShowsForm::PrintShowResults();
  });
}
