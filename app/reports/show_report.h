#pragma once

#include "app/reports/report_form.h"

// The class results of one visit.
class TPrintShowsForm : public TReportForm {
  CLASS_OF(TPrintShowsForm, TReportForm)
 public:
  using TReportForm::TReportForm;

  static void PrintShowResults();  // those of the current visit

  TReport* ShowReport = nullptr;
  TReportLabel *PlaceLabel = nullptr, *DudidLabel = nullptr, *RidersInClassLabel = nullptr, *PointsLabel = nullptr;

  void PageHeaderBand1BeforePrint(TObject*, bool&);
  void DetailBand1BeforePrint(TObject*, bool&);
};
