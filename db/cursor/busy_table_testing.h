#pragma once

#include "db/cursor/local_cursor.h"
#include "platform/core/meanwhile.h"

// Somebody else is writing in a table, and nobody waits for him.
class TBusyTable {
 public:
  TBusyTable(const std::string& folder, const std::string& name) : writer_(session_.OpenDatabase("", folder)) {
    writer_.SetTableName(name);
    writer_.OpenCursor();
    writer_.Table().WriteLock();
  }

 private:
  const TMeanwhile<int> patience_{LockPatience, 0};
  TDataSession session_;
  TLocalCursor writer_;
};
