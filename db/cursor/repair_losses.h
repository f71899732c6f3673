#pragma once

#include <string>

// What a repair of a table could not keep. The repair writes it as a line into its log, which also comes from a server:
//
//   TRepairLosses lost;
//   table.OnRepairLog = [&](TObject*, const std::string& line) { lost.ReadLine(line); };
//   table.RepairTable();
//   if (lost) ...
//
// Copies of the files as they were then stand beside the table (TDataCursor::VerifyRepairTable).
struct TRepairLosses {
  int Records = 0;
  int Blobs = 0;  // texts and pictures of other records that are lost or cut

  explicit operator bool() const { return Records > 0 || Blobs > 0; }

  void ReadLine(const std::string& log_line);  // adds the losses, if the line is the one with them
  std::string ToLine() const;
};
