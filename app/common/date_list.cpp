#include "app/common/date_list.h"

#include <algorithm>
#include <cmath>

#include "app/book/texts.h"
#include "app/common/data_module.h"
#include "controls/edit/lookup_combo.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/resources.h"
#include "platform/ui/refusal.h"

void TDaySearch::Follow(TwwDBLookupCombo& list) {
  list.OnChange = [this, &list](TObject*) {
    if (list.IsDroppedDown()) typed_ = 0, no_date_ = slip_ = false;
  };
}

bool TDaySearch::Find(TmeEngineTable& table, const std::string& typed) {
  typed_ = 0;
  // With dots, dashes or slashes, as she may write it in the dialogs. Where the year comes first, "3/6" may be a
  // Swede's 3rd of June.
  const std::string_view signs = Locale().ShortDateFormat.starts_with('y') ? ".-" : ".-/";
  std::string text = typed;
  std::ranges::replace_if(
      text, [signs](char c) { return signs.find(c) != signs.npos; }, Locale().DateSeparator);
  if (text.ends_with(Locale().DateSeparator)) text.pop_back();    // the German "24.12."
  text.erase(0, text.find_first_not_of(Locale().DateSeparator));  // left from a sentence that was refused there
  const std::optional<TDateTime> day = TryStrToDate(text);
  no_date_ = !day || *day < 0;  // "12/27/205" lacks a digit
  const std::size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
  const bool begins_with_day = digits > 0 && text[digits] == Locale().DateSeparator;  // "12/28We rode"
  const auto letters = std::ranges::count_if(text, [](unsigned char c) { return std::isalpha(c); });
  slip_ = no_date_ && (begins_with_day || (letters < 2 && text.find_first_of("0123456789") != std::string::npos));
  if (no_date_ || table.IsEmpty()) return false;
  const TControlsDisabled quiet(table);
  const auto row_day = [&] { return table.FieldByName("Date").AsDateTime(); };
  const auto go = [&](TDateTime to) {  // returns how far away the nearest one is
    const auto distance = [&] { return std::abs(row_day() - to); };
    table.FindNearest({DataModule1->UserTableUserNum->AsInteger(), TVariant::OfDate(to)});
    const double next = distance();
    if (table.MoveBy(-1) != 0 && distance() > next) table.Next();
    typed_ = to;
    nearest_ = row_day();
    return distance();
  };
  if (from_ == 0) from_ = row_day();
  if (std::ranges::count(text, Locale().DateSeparator) == 2) {
    go(*day);
    if (table.FieldByName("Date").DisplayText().starts_with(text))
      typed_ = nearest_;  // the rest of its year may follow
    return true;
  }
  // In January "12/24" is last Christmas, and in December "1/16" may be a show that is still to come: the years beside
  // the one that she reads count, too, the nearest day first.
  constexpr int near = 30, weeks = 60;  // days
  const TDateTime this_year = IncMonth(*day, 12 * (DecodeDate(from_).Year - DecodeDate(*day).Year));
  std::array years = {this_year, IncMonth(this_year, -12), IncMonth(this_year, 12)};
  const auto away = [this](TDateTime one) { return std::abs(one - from_); };
  std::ranges::sort(years, {}, away);
  // In the journal a day around the open page, or behind her newest one, is one that she may not have written yet; and
  // from December she finds what is planned for January. Visits are only looked up here.
  const bool writes = &table == DataModule1->JournalTable;
  if (go(Today()); nearest_ > Today()) table.MoveBy(-1);  // she writes behind no page that is only planned
  const TDateTime newest = row_day();
  if (writes && *day == Today() && newest < *day) return go(*day), true;  // she has read what was a year ago
  for (TDateTime one : years) {
    const bool around = away(one) <= near, unwritten = one > newest && one <= Today();
    if (unwritten && !around)  // she may have written nothing for years
      one = *day > Today() ? IncMonth(*day, -12) : *day;
    if (writes && one <= Today() && (unwritten || around)) return go(one), true;
    const bool past = one <= Today() && (one <= from_ || one == this_year);
    const int show = !writes && past ? 2 : 0;  // days: it stands under its first one
    if ((!writes || (one > from_ && one - from_ <= weeks)) && go(one) <= show && nearest_ <= one) return true;
  }
  if (!writes) return go(*day > Today() + weeks ? IncMonth(*day, -12) : *day), true;  // as New takes it
  if (go(this_year) > near) go(std::ranges::min(years, {}, go));
  return true;
}

TDateTime TDaySearch::End(TWinControl& list, const TDataSet& table, bool accept) {
  const TDaySearch search = std::exchange(*this, {});
  const bool found = accept && search.typed_ != 0 && table.FieldByName("Date").AsDateTime() == search.nearest_;
  if (!found || search.typed_ == search.nearest_) return 0;
  NoteCorrection(list, Format(LoadStr(txNothingThatDay), DateToStr(search.typed_)));
  return search.typed_;
}
