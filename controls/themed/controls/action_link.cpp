/*
 * Reads the action from the client's "Action" property at each call, so no pointer is kept here;
 * without an action nothing is linked or forwarded.
 */
#include "controls/themed/controls/action_link.h"

#include "platform/core/published.h"

TAction* TElActionLink::Action() const { return dynamic_cast<TAction*>(GetProperty(client_, "Action").AsObject); }

bool TElActionLink::IsLinked(std::string_view property) const {
  return Action() && ClientShows(client_, property, GetProperty(*Action(), property));
}

void TElActionLink::Forward(std::string_view property, const TValue& value) {
  if (Action()) GiveToClient(client_, property, GetProperty(*Action(), property), value);
}
