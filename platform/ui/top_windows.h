#pragma once

#include <vector>

class TWinControl;

// The forms and drop-downs that have a window of the desktop, oldest first. Unlike in Screen().Forms(), those that are
// hidden just now are among them.
std::vector<TWinControl*> TopWindows();
