#pragma once

#include <array>

// How the files of a table end: BLOBs, indexes, data.
using TExtensions = std::array<const char*, 3>;
constexpr TExtensions TableExtensions = {".BLB", ".IDX", ".DAT"}, BackupExtensions = {".BBK", ".IBK", ".DBK"};
