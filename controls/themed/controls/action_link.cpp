#include "controls/themed/controls/action_link.h"

#include "platform/core/published.h"
#include "platform/core/text.h"

TAction* TElActionLink::Action() const { return dynamic_cast<TAction*>(GetProperty(client_, "Action").AsObject); }

bool TElActionLink::IsLinked(std::string_view property) const {
  if (!Action()) return false;
  const TValue own = GetProperty(client_, property), given = GetProperty(*Action(), property);
  return own == (own.Kind == TValue::WideText ? TValue(ToWide(given.AsText)) : given);
}

void TElActionLink::Give(std::string_view property, const TValue& value) { SetProperty(client_, property, value); }

void TElActionLink::Forward(std::string_view property, const TValue& value) {
  const TBusy busy(&client_);
  if (IsLinked(property)) Give(property, value);
}
