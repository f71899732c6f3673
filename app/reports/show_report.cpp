/*
 * Prints the class results of the current visit: while the report goes through the rows, the band
 * handlers fill the labels from the row the table stands on.
 */
#include "app/reports/show_report.h"

#include "app/common/data_module.h"
#include "app/common/visit_texts.h"
#include "platform/core/format.h"
#include "platform/core/published.h"

PUBLISHED(TPrintShowsForm) {
  COMPONENTS(ShowReport, PlaceLabel, DudidLabel, RidersInClassLabel, PointsLabel);
  HANDLERS(PageHeaderBand1BeforePrint, DetailBand1BeforePrint);
}

void TPrintShowsForm::PrintShowResults() {
  const TOwned<TPrintShowsForm> form(New<TPrintShowsForm>(nullptr));
  // Declared after the form and so destroyed before it; the row comes back also when Print throws.
  const TKeptPlace place(*DataModule1->ResultsTable);
  form->ShowReport->Print(VisitTitle("Results", "yyyy-mm-dd"));
}

void TPrintShowsForm::PageHeaderBand1BeforePrint(TObject*, bool&) {
  FillHeader("'s Show Results", DataModule1->UserShowTableDate->AsString());
}

void TPrintShowsForm::DetailBand1BeforePrint(TObject*, bool&) {
  const TDataModule1& book = *DataModule1;
  const double points = book.ResultsTableClassPoints->AsFloat();
  PlaceLabel->SetCaption(PlaceText(book.ResultsTablePlace->AsInteger()));
  DudidLabel->SetCaption(Format("Riding on %s", book.ResultsTableDudidName->AsString()));
  RidersInClassLabel->SetCaption(Format("%d Riders in the Class", book.ResultsTableNumRiders->AsInteger()));
  // Without points the label is emptied, since it would otherwise still show those of the row
  // before.
  PointsLabel->SetCaption(points > 0 ? PrintedPoints(points) : "");
}
