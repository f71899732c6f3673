#pragma once

#include <string_view>

class TControl;

// Has a screen reader say at once what has appeared beside the control with the focus.
void TellNotice(std::string_view notice);

void TellTicked(TControl& box);  // its tick has come or gone
