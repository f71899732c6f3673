/*
 * Gives the code of a single table file the directory, table and cursor that it asks for, with no
 * real table behind them. TTestTable is directory and table in one, and answers from public fields
 * that a test may set first. TTestCursor follows the order of the records and collects repair
 * lines in its log.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "db/storage/file_list.h"
#include "db/storage/storage_context.h"
#include "db/values/engine_error.h"
#include "db/values/errors_testing.h"

// A table and a cursor as the files of a table see them, for tests of one file at a time.

struct TTestTable : TStorageDirectory, TTableOfFiles {
  const std::string& GetPath() const override { return path; }
  const std::string& GetName() const override { return path; }
  const TStorageSettings& Settings() const override { return settings; }
  std::string GetPrivateDir() const override { return path; }

  TStorageDirectory& Directory() const override { return const_cast<TTestTable&>(*this); }
  const std::string& GetTableName() const override { return name; }
  bool IsExclusive() const override { return true; }
  bool KeepsChanges() const override { return keeps_changes; }
  // Nothing here sets this back to false; a test that looks for a second write has to do so
  // itself.
  void MarkWritten() override { written = true; }
  bool WrittenSinceOpened() const override { return written; }
  bool IsEncrypted() const override { return encrypted; }
  const TFieldDesc* FindFieldDescByNumber(int) const override { return nullptr; }

  std::string path = "\\tmp\\", name = "Test";
  TStorageSettings settings;
  bool keeps_changes = false, written = false, encrypted = false;
};

struct TTestCursor : TStorageCursor {
  int GetIndexNo() const override { return RecordOrder; }
  // All keys count as equal, so a test that depends on their order has to override this.
  int CompareKeys(const std::uint8_t*, const std::uint8_t*, int) const override { return 0; }
  // Calling an empty std::function would throw; without one, no other process has changed
  // anything.
  bool ReadLock() override { return on_read_lock && on_read_lock(); }
  int CountAdjacentRecords(bool, int most) override { return most; }
  void DoRepairLog(const std::string& line) override { log.push_back(line); }

  std::function<bool()> on_read_lock;
  std::vector<std::string> log;
};
