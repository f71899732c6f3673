/*
 * Fills the header labels that the reports share, and puts a dataset back on its row once a report
 * has gone through it.
 */
#include "app/reports/report_form.h"

#include "app/common/data_module.h"
#include "app/common/visit_texts.h"
#include "platform/core/published.h"

PUBLISHED(TReportForm) { COMPONENTS(UserLabel, ShowLabel, DateLabel); }

void TReportForm::FillHeader(const std::string& behind_user, const std::string& date) {
  UserLabel->SetCaption(DataModule1->UserTableUser->AsString() + behind_user);
  if (ShowLabel) ShowLabel->SetCaption(VisitShowName());
  DateLabel->SetCaption(date);
}

// The body runs before quiet_ is destroyed, so the controls are still off while the row is
// restored.
TKeptPlace::~TKeptPlace() {
  // Another copy of the program may have deleted the row meanwhile.
  if (!row_.empty()) Quietly([&] { dataset_.GotoBookmark(row_); });
}
