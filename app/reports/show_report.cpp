#include "app/reports/show_report.h"

#include "app/common/data_module.h"
#include "app/common/places.h"
#include "platform/core/format.h"
#include "platform/core/published.h"

PUBLISHED(TPrintShowsForm) {
  COMPONENTS(ShowReport, PlaceLabel, DudidLabel, RidersInClassLabel, PointsLabel);
  HANDLERS(PageHeaderBand1BeforePrint, DetailBand1BeforePrint);
}

void TPrintShowsForm::PrintShowResults() {
  const TOwned<TPrintShowsForm> form(New<TPrintShowsForm>(nullptr));
  const TKeptPlace place(*DataModule1->ResultsTable);
  form->ShowReport->Print(VisitTitle("Results", "yyyy-mm-dd"));
}

void TPrintShowsForm::PageHeaderBand1BeforePrint(TObject*, bool&) {
  FillHeader("'s Show Results", DataModule1->UserShowTableDate->AsString());
}

void TPrintShowsForm::DetailBand1BeforePrint(TObject*, bool&) {
  const TDataModule1& book = *DataModule1;
  const std::string horse = book.ResultsTableDudidName->AsString();
  const std::int64_t riders = book.ResultsTableNumRiders->AsInteger();
  const double points = book.ResultsTableClassPoints->AsFloat();
  PlaceLabel->SetCaption(PlaceText(book.ResultsTablePlace->AsInteger()));
  DudidLabel->SetCaption(horse.empty() ? "" : Format("Riding on %s", horse));
  RidersInClassLabel->SetCaption(riders == 1  ? "1 Rider in the Class"
                                 : riders > 1 ? Format("%d Riders in the Class", riders)
                                              : "");
  PointsLabel->SetCaption(points > 0 ? PrintedPoints(points) : "");
}
