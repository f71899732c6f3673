#pragma once

#include "platform/core/published.h"

// A second base for a component with an Action that has rules of its own for following it (action.h).
class TActionClient {
 public:
  virtual ~TActionClient() = default;

  // The action has a new `value` for one of the client's properties. `linked`: that still shows the one before, which
  // is when other clients take the new one.
  virtual void FollowAction(const TProperty& property, const TValue& value, bool linked) = 0;
};
