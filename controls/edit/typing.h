#pragma once

#include <string>
#include <string_view>

#include "platform/ui/refusal.h"
#include "platform/ui/win_control.h"

// What fields share when someone types into them.

// The character stands in a text; the others are commands.
inline bool IsTextCharacter(char character) { return static_cast<unsigned char>(character) >= ' ' && character != 127; }

bool BeginsWith(std::string_view text, std::string_view start);  // in any letter case
