#pragma once

#include <string_view>

class TControl;

// A screen reader says it at once, wherever the focus is: what stands beside the control that one works in.
void TellNotice(std::string_view notice);

void TellTicked(TControl& box);  // or no longer
