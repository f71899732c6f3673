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
  std::optional<TDateTime> day = TryStrToDate(text);
  if (!day || table.IsEmpty()) return false;
  const TControlsDisabled quiet(table);
  if (*day > Today() && std::ranges::count(text, Locale().DateSeparator) < 2) {
    table.Last();  // in January "12/24" is last Christmas, unless she has written ahead
    if (*day > table.FieldByName("Date").AsDateTime()) day = IncMonth(*day, -12);
  }
  const auto distance = [&] { return std::abs(table.FieldByName("Date").AsDateTime() - *day); };
  table.FindNearest({DataModule1->UserTableUserNum->AsInteger(), TVariant::OfDate(*day)});
  const double next = distance();
  if (table.MoveBy(-1) != 0 && distance() > next) table.Next();
  return true;
}
