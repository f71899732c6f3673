#pragma once

#include "app/book/yearly_sum.h"
#include "app/reports/report_form.h"

// What the current user earned and paid at the current visit's show in that year. With `open_query` each opens and
// closes its query of the data module; without, the query is open and summed already, and keeps its row.
class TSummaryReportForm : public TReportForm {
  CLASS_OF(TSummaryReportForm, TReportForm)
 public:
  using TReportForm::TReportForm;

  // Descendants publish these under names of their own. Only points and money have the last two.
  TReport* Report = nullptr;
  TReportLabel *NameLabel = nullptr, *ValueLabel = nullptr, *YearTotalLabel = nullptr, *PlaceLabel = nullptr,
               *ClassTotalLabel = nullptr;

  void PageHeaderBand1BeforePrint(TObject*, bool&);
  void DetailBand1BeforePrint(TObject*, bool&);
  void ChildBand1BeforePrint(TObject*, bool& print_band);
  void SummaryBand1BeforePrint(TObject*, bool&);

 protected:
  struct TSummary {
    const char* What;  // "Points"
    const TYearlySum& Sum;
    const char *NameField, *ValueField;
    std::string (*Text)(double value);
    const char *ClassTotal, *YearTotal;  // %s: the text of the value
  };
  template <class T>
  static void Print(const TSummary& summary, bool open_query);

 private:
  void PrintRows();
  const TSummary* summary_ = nullptr;
  std::string class_name_;
  double value_ = 0, class_total_ = 0;
};

class TPrintPointsForm : public TSummaryReportForm {
  CLASS_OF(TPrintPointsForm, TSummaryReportForm)
 public:
  using TSummaryReportForm::TSummaryReportForm;
  static void PrintPoints(bool open_query);
};

class TPrintMoneyForm : public TSummaryReportForm {
  CLASS_OF(TPrintMoneyForm, TSummaryReportForm)
 public:
  using TSummaryReportForm::TSummaryReportForm;
  static void PrintMoney(bool open_query);
};

class TPrintClassFeesForm : public TSummaryReportForm {
  CLASS_OF(TPrintClassFeesForm, TSummaryReportForm)
 public:
  using TSummaryReportForm::TSummaryReportForm;
  static void PrintClassFees(bool open_query);
};

class TPrintShowCostsForm : public TSummaryReportForm {
  CLASS_OF(TPrintShowCostsForm, TSummaryReportForm)
 public:
  using TSummaryReportForm::TSummaryReportForm;
  static void PrintShowCosts(bool open_query);
};
