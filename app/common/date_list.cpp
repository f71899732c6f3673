#include "app/common/date_list.h"

#include <algorithm>
#include <cmath>

#include "app/common/data_module.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"

bool GoToNearestDay(TmeEngineTable& table, const std::string& typed) {
  std::string text = typed;  // with dots or dashes, as she may write it in the dialogs
  std::ranges::replace_if(
      text, [](char c) { return c == '.' || c == '-'; }, Locale().DateSeparator);
  if (text.ends_with(Locale().DateSeparator)) text.pop_back();  // the German "24.12."
  const std::optional<TDateTime> day = TryStrToDate(text);
  if (!day || table.IsEmpty()) return false;
  const TControlsDisabled quiet(table);
  const auto go = [&](TDateTime to) {  // returns how far away the nearest one is
    const auto distance = [&] { return std::abs(table.FieldByName("Date").AsDateTime() - to); };
    table.FindNearest({DataModule1->UserTableUserNum->AsInteger(), TVariant::OfDate(to)});
    const double next = distance();
    if (table.MoveBy(-1) != 0 && distance() > next) table.Next();
    return distance();
  };
  const double away = go(*day);
  const bool has_year = std::ranges::count(text, Locale().DateSeparator) == 2;
  // In January "12/24" is last Christmas, and in December "1/16" may be a show that is still to come.
  const int other_year = *day > Today() ? -12 : 12;
  if (!has_year && go(IncMonth(*day, other_year)) >= away) go(*day);
  return true;
}
