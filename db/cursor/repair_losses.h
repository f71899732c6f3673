#pragma once

#include <string>

// What a repair of a table could not keep. The repair tells it in its log, so that whoever asks for one learns it
// wherever the table is:
//
//   TRepairLosses lost;
//   table.OnRepairLog = [&](TObject*, const std::string& line) { lost.ReadLine(line); };
//   table.RepairTable();
//   if (lost) ...
//
// The files as they were stand beside the table then (TDataCursor::VerifyRepairTable).
struct TRepairLosses {
  int Records = 0;  // that are gone
  int Blobs = 0;    // texts and pictures of the others that are gone or cut

  explicit operator bool() const { return Records > 0 || Blobs > 0; }

  void ReadLine(const std::string& log_line);  // adds what the line tells, if it is the one
  std::string ToLine() const;
};
