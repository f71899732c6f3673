#pragma once

#include <functional>
#include <string>

#include "db/values/engine_error.h"

// The code that the action raises; 0 when it raises nothing.
inline int CodeOf(const std::function<void()>& action) {
  try {
    action();
  } catch (const EEngineError& error) {
    return error.ErrorCode;
  }
  return 0;
}

// The message, or that nothing was raised.
inline std::string ErrorOf(const std::function<void()>& action) {
  try {
    action();
  } catch (const std::exception& error) {
    return error.what();
  }
  return "no error";
}
