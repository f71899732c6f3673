#include "app/reports/report_form.h"

#include "app/common/data_module.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"

PUBLISHED(TReportForm) { COMPONENTS(UserLabel, ShowLabel, DateLabel); }

void TReportForm::FillHeader(const std::string& behind_user, const std::string& date) {
  UserLabel->SetCaption(DataModule1->UserTableUser->AsString() + behind_user);
  if (ShowLabel) ShowLabel->SetCaption(VisitShowName());
  DateLabel->SetCaption(date);
}

// Looks the show up by its number, since the list of shows stands wherever its editor has left it.
std::string VisitShowName() {
  const TVariants name =
      DataModule1->ShowTable->Lookup("ShowNum", {DataModule1->UserShowTableShowNum->AsInteger()}, "Show");
  return name.empty() ? "" : name[0].AsString();
}

std::string VisitYear() { return FormatDateTime("yyyy", DataModule1->UserShowTableDate->AsDateTime()); }
std::string RiderTitle(const std::string& what) { return DataModule1->UserTableUser->AsString() + " " + what; }

std::string VisitTitle(const std::string& what, const char* date) {
  return RiderTitle(VisitShowName() + " " + what + " " +
                    FormatDateTime(date, DataModule1->UserShowTableDate->AsDateTime()));
}

std::string PrintedPoints(double points) { return FloatToStr(points) + " Points"; }
std::string PrintedMoney(double amount) { return FormatMoney(amount); }

TKeptPlace::~TKeptPlace() {
  // Another copy of the program may have deleted the row meanwhile.
  if (!row_.empty()) Quietly([&] { dataset_.GotoBookmark(row_); });
}
