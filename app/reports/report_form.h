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

std::string VisitShowName();  // the show of the current visit
std::string VisitYear();      // in which it was

// The titles of printed documents become the names of their files: no two riders, shows or days have the same.
std::string RiderTitle(const std::string& what);                             // "Anna Journal 2025-06-14"
std::string VisitTitle(const std::string& what, const char* date = "yyyy");  // "Anna Spring Fair Points 2025"

std::string PrintedPoints(double points);  // "4.5 Points"
std::string PrintedMoney(double amount);   // "$1,234.50"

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
