#include "app/common/date_list.h"

#include <algorithm>
#include <cmath>

#include "app/common/data_module.h"
#include "platform/core/locale.h"

bool GoToNearestDay(TmeEngineTable& table, const std::string& typed) {
  std::string text = typed;  // with dots or dashes, as she may write it in the dialogs
  std::ranges::replace_if(
      text, [](char c) { return c == '.' || c == '-'; }, Locale().DateSeparator);
  const std::optional<TDateTime> day = TryStrToDate(text);
  if (!day || table.IsEmpty()) return false;
  const TControlsDisabled quiet(table);
  const auto distance = [&] { return std::abs(table.FieldByName("Date").AsDateTime() - *day); };
  table.FindNearest({DataModule1->UserTableUserNum->AsInteger(), TVariant::OfDate(*day)});
  const double next = distance();
  if (table.MoveBy(-1) != 0 && distance() > next) table.Next();
  return true;
}
