#include "app/common/date_list.h"

#include <cmath>

#include "app/common/data_module.h"
#include "platform/core/locale.h"

bool GoToNearestDay(TmeEngineTable& table, const std::string& typed) {
  const std::optional<TDateTime> day = TryStrToDate(typed);
  if (!day || table.IsEmpty()) return false;
  const TControlsDisabled quiet(table);
  const auto distance = [&] { return std::abs(table.FieldByName("Date").AsDateTime() - *day); };
  table.FindNearest({DataModule1->UserTableUserNum->AsInteger(), TVariant::OfDate(*day)});
  const double next = distance();
  if (table.MoveBy(-1) != 0 && distance() > next) table.Next();
  return true;
}
