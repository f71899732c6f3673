/*
 * Puts the current visit, its show and its rider into short texts. The visit and the rider are the
 * rows on which UserShowTable and UserTable stand, so a caller has to be on the right rows first.
 * VisitTitle joins the show's name, the subject and the date, and RiderTitle puts the rider in
 * front.
 */
#include "app/common/visit_texts.h"

#include "app/common/data_module.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"

namespace {

const char* PlaceSuffix(std::int64_t place) {
  switch (place) {
    case 1: return "st";
    case 2: return "nd";
    case 3: return "rd";
    default: return place >= 4 && place <= 10 ? "th" : "";
  }
}

}  // namespace

// Looks the show up by its number, since the list of shows stands wherever its editor has left it.
std::string VisitShowName() {
  const TVariants name =
      DataModule1->ShowTable->Lookup("ShowNum", {DataModule1->UserShowTableShowNum->AsInteger()}, "Show");
  // No row was found when the list is empty, so a visit whose show is gone has an empty name.
  return name.empty() ? "" : name[0].AsString();
}

std::string VisitYear() { return FormatDateTime("yyyy", DataModule1->UserShowTableDate->AsDateTime()); }

std::string PlaceText(std::int64_t place) { return Format("%d%s Place", place, PlaceSuffix(place)); }
std::string MoneyText(double amount) { return Locale().CurrencyString + FormatFloat("###,###.##", amount); }
// Two decimals stand here even for whole amounts; the pattern in MoneyText drops zeros at the end.
std::string PrintedMoney(double amount) { return Locale().CurrencyString + FloatToFixed(amount, 2, true); }
std::string PrintedPoints(double points) { return FloatToStr(points) + " Points"; }

std::string RiderTitle(const std::string& what) { return DataModule1->UserTableUser->AsString() + " " + what; }

std::string VisitTitle(const std::string& what, const char* date) {
  return RiderTitle(VisitShowName() + " " + what + " " +
                    FormatDateTime(date, DataModule1->UserShowTableDate->AsDateTime()));
}
