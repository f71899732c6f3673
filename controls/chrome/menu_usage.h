#pragma once

#include <string>

// The clock by which menu items that nobody uses hide: it counts the milliseconds in which the program ran, over all
// its runs. It is kept in the user's settings store, beside the time at which each item was last used:
//
//   ~tickcount        the run time of all earlier runs    8 bytes, a double
//   LastUsed_<path>   an item's last click                the same
//
// A store that cannot be read or written, or a value that is no such time, counts as empty.

std::string MenuRegistryKey();  // one for each program file; saved layouts stand there too (menu_layout.h)

double MenuRunTime();    // now
double StoredRunTime();  // when this run began

// From the first item with HideUnused that is loaded, items keep their times and the run is added to the clock. Until
// then nothing is written.
bool HideUnusedInUse();
void UseHideUnused();

double LoadLastUsed(const std::string& item_path);  // an item without a time gets StoredRunTime, which is written
void SaveLastUsed(const std::string& item_path, double time);

// Happens by itself when the application ends. Whoever asks for the time afterwards begins the next run.
void EndMenuRun();
