#pragma once

#include <vector>

#include "db/storage/abstract_file.h"

// A file in memory. It keeps its contents when it is closed, until it is deleted or the program ends.
class TMemoryFile : public TAbstractFile {
 public:
  using TAbstractFile::TAbstractFile;

  int Open() override { return 0; }
  int CreateFile(bool must_be_new) override;
  void Close() override {}
  int Rename(const std::string& new_name) override;
  int Delete() override { return 0; }

  int Read(std::int64_t position, void* buffer, int count) override;
  bool Write(std::int64_t position, const void* buffer, int count) override;
  bool SetSize(std::int64_t size) override;
  std::int64_t GetSize() override;
  bool Flush() override { return true; }

 private:
  std::recursive_mutex access_;
  std::vector<std::uint8_t> data_;
};
