#pragma once

#include <string>

// What a blank adds to a date or time that is being typed: the next part of this moment, or the separator before it.
std::string CompleteDateTime(const std::string& text, bool date_only, bool time_only);
