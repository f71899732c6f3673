#pragma once

#include <string>
#include <string_view>

// What the engine asks of the computer and of itself, once for the process.

// Folders in the engine's form, with a backslash at their end.
std::string GetOSCurrentDirectory();
std::string GetOSTempPath();
std::string GetOSComputerName();  // at most 15 characters

// "3.00" for 5, the version that tables have now; empty for a version that never was.
std::string_view TableVersionText(int version);
