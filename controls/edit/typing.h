#pragma once

#include <string>
#include <string_view>

#include "platform/ui/win_control.h"

// What fields share when someone types into them.

// Says no: a beep, and the reason below the field until the next key or move of the mouse, at most for a few seconds.
void RefuseInput(TWinControl& field, const std::string& reason);

// The character stands in a text; the others are commands.
inline bool IsTextCharacter(char character) { return static_cast<unsigned char>(character) >= ' ' && character != 127; }

bool BeginsWith(std::string_view text, std::string_view start);  // in any letter case
