#pragma once

#include <string>

#include "platform/data/dataset.h"
#include "platform/report/report.h"
#include "platform/ui/form.h"

// Holds one of the book's reports for the length of a print; it is never shown.
class TReportForm : public TForm {
  CLASS_OF(TReportForm, TForm)
 public:
  using TForm::TForm;

  TReportLabel *UserLabel = nullptr, *ShowLabel = nullptr, *DateLabel = nullptr;  // the journal has no show

 protected:
  void FillHeader(const std::string& behind_user, const std::string& date);
};

// Keeps a dataset's controls from following it while a report goes through the rows, and returns it to its row at the
// end.
class TKeptPlace {
 public:
  explicit TKeptPlace(TDataSet& dataset) : quiet_(dataset), dataset_(dataset), row_(dataset.Bookmark()) {}
  ~TKeptPlace();

 private:
  TControlsDisabled quiet_;
  TDataSet& dataset_;
  TBookmark row_;
};
