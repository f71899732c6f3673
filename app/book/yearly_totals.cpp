/*
 * Adds up what a user won, earned and paid at one show in one year, and turns places into points.
 * A query is opened for user, show and year, summed into a total of the book and then closed;
 * TYearlyRows ties these three steps to its own lifetime. Each sum leaves its query on the first
 * row, ready for a reader.
 */
#include "app/book/rows.h"
#include "app/book/yearly_sum.h"
#include "platform/core/locale.h"

namespace {

// From the first row to the last, and back to the first one.
template <class T>
T Sum(TEngineQuery& query, const char* field, T (TField::*value)() const) {
  const TControlsDisabled quiet(query);
  T total{};
  const TField& summed = query.FieldByName(field);
  for (query.First(); !query.Eof(); query.Next()) total += (summed.*value)();
  query.First();
  return total;
}

}  // namespace

void TBook::OpenQuery(TEngineQuery& query, int show_num, TDateTime date) {
  query.Params().SetValue("UserNum", UserNum());
  query.Params().SetValue("ShowNum", show_num);
  // Only the year of the date counts: 31 December 2004 picks the year 2004.
  query.Params().SetValue("TheYear", DecodeDate(date).Year);
  query.Prepare();
  query.Open();
}

void TBook::CloseQuery(TEngineQuery& query) {
  query.Close();
  query.SetFiltered(false);  // one that a window has set is not for the next
  query.UnPrepare();
}

void TBook::SumPoints() { PointsTotal = Sum(*PointQuery2, "ClassPoints", &TField::AsFloat); }
void TBook::SumMoney() { MoneyTotal = Sum(*MoneyQuery, "PrizeMoney", &TField::AsCurrency); }
void TBook::SumClassFees() { ClassFeeTotal = Sum(*ClassFeeQuery, "ClassFee", &TField::AsCurrency); }
void TBook::SumShowCosts() { ShowCostsTotal = Sum(*ShowCostsQuery, "Cost", &TField::AsCurrency); }

TYearlyRows::TYearlyRows(TBook& book, const TYearlySum& sum) : book_(book), sum_(sum) {
  try {
    (book.*sum.Open)(static_cast<int>(book.UserShowTableShowNum->AsInteger()), book.UserShowTableDate->AsDateTime());
    (book.*sum.Sum)();
  } catch (...) {
    // No destructor runs for an object whose constructor throws, so a failed open or sum is closed
    // here.
    Close();
    throw;
  }
}

void TYearlyRows::Close() {
  // Runs in the destructor and during the catch above, where a second error must not escape.
  Quietly([this] { (book_.*sum_.Close)(); });
}

int TBook::PointsForPlace(int place) const {
  constexpr const char* places[] = {"First", "Second", "Third", "Fourth", "Fifth", "Sixth", "Seventh", "Eigth"};
  if (place < 1 || place > 8) return 0;
  return static_cast<int>(PointSystemsTable->FieldByName(places[place - 1]).AsInteger());
}

std::string TBook::PointsText(double points) { return points == 1 ? "1 Point" : FloatToStr(points) + " Points"; }

void TBook::PointQueryCalcFields(TDataSet* query) {
  const auto place = static_cast<int>(query->FieldByName("Place").AsInteger());
  // Without a place from 1 to 8 the Points field is left unset, not 0.
  if (place < 1 || place > 8) return;
  // PointsForPlace reads the current row of PointSystemsTable, so the system of this result has to
  // be found first.
  if (FindNumber(*PointSystemsTable, query->FieldByName("PointSystemNum").AsInteger()))
    query->FieldByName("Points").SetAsInteger(PointsForPlace(place));
}

TField* TBook::ResultsTableJudgeNum(int slot) const {
  return &ResultsTable->FieldByName("JudgeNum" + std::to_string(slot));
}
TField* TBook::ResultsTableJudgePlace(int slot) const {
  return &ResultsTable->FieldByName("JudgePlace" + std::to_string(slot));
}
TField* TBook::ResultsTableJudgePoints(int slot) const {
  return &ResultsTable->FieldByName("JudgePoints" + std::to_string(slot));
}
