#include "controls/edit/typing.h"

#include "platform/core/text.h"

bool BeginsWith(std::string_view text, std::string_view start) {
  return text.size() >= start.size() && SameText(text.substr(0, start.size()), start);
}
