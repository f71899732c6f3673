#pragma once

#include "platform/core/exceptions.h"

// A control cannot take what it is given: a text, one more node.
struct EOutOfResources : Exception {
  using Exception::Exception;
};
