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
    if (list.IsDroppedDown()) typed_ = 0, no_date_ = false;
  };
}

bool TDaySearch::Find(TmeEngineTable& table, const std::string& typed) {
  typed_ = 0;
  std::string text = typed;  // with dots or dashes, as she may write it in the dialogs
  std::ranges::replace_if(
      text, [](char c) { return c == '.' || c == '-'; }, Locale().DateSeparator);
  if (text.ends_with(Locale().DateSeparator)) text.pop_back();  // the German "24.12."
  const std::optional<TDateTime> day = TryStrToDate(text);
  no_date_ = !day;
  if (!day || table.IsEmpty()) return false;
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
  // In January "12/24" is last Christmas, and in December "1/16" may be a show that is still to come: the year beside
  // counts where this one has nothing near that day.
  const TDateTime this_year = IncMonth(*day, 12 * (DecodeDate(from_).Year - DecodeDate(*day).Year));
  const TDateTime beside = IncMonth(this_year, this_year > from_ ? -12 : 12);
  // Behind her newest page, up to today, is what she has not written yet; and from December she goes on to January, if
  // it was not years ago, also to a day that is planned there. Visits are only looked up here.
  constexpr int near = 30, weeks = 60, half_a_year = 180;  // days
  if (go(Today()); nearest_ > Today()) table.MoveBy(-1);   // she writes behind no page that is only planned
  const TDateTime newest = row_day();
  const TDateTime latest = *day > Today() ? IncMonth(*day, -12) : *day;
  for (TDateTime one : {this_year, beside}) {
    if (one > newest && one <= Today()) one = latest;  // she may have written nothing for years
    const bool soon = one > from_ && one - from_ <= weeks;
    const bool writes = &table == DataModule1->JournalTable && one <= Today() &&
                        (one > newest || (soon && Today() - one <= half_a_year));
    if ((writes || soon) && (go(one) == 0 || writes)) return true;
  }
  if (const double away = go(this_year); away > near && go(beside) >= away) go(this_year);
  return true;
}

TDateTime TDaySearch::End(TWinControl& list, const TDataSet& table, bool accept) {
  const TDaySearch search = std::exchange(*this, {});
  const bool found = accept && search.typed_ != 0 && table.FieldByName("Date").AsDateTime() == search.nearest_;
  if (!found || search.typed_ == search.nearest_) return 0;
  NoteCorrection(list, Format(LoadStr(txNothingThatDay), DateToStr(search.typed_)));
  return search.typed_;
}
