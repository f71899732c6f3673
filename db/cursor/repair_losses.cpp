/*
 * Writes the losses of a repair as a log line and reads them back, with one format for both
 * directions.
 */
#include "db/cursor/repair_losses.h"

#include <cstdio>

namespace {

constexpr const char* Line = "Could not be kept: %d records, %d texts or pictures of others";

}  // namespace

void TRepairLosses::ReadLine(const std::string& log_line) {
  int records = 0, blobs = 0;
  // Other log lines do not yield both numbers and add nothing.
  if (std::sscanf(log_line.c_str(), Line, &records, &blobs) != 2) return;
  Records += records;
  Blobs += blobs;
}

std::string TRepairLosses::ToLine() const {
  char line[128];
  std::snprintf(line, sizeof line, Line, Records, Blobs);
  return line;
}
