// The database without any window: a program of one file that uses nothing of this project but db/.
// It keeps a table in a folder of its own, and ends with 0 when it finds in it what it has put there.

#include <stdlib.h>

#include <filesystem>
#include <iostream>

#include "db/cursor/local_cursor.h"

namespace {

TTableDesign Horses() {
  TTableDesign horses;
  horses.Fields.resize(2);
  horses.Fields[0].Name = "Name";
  horses.Fields[0].Type = eftString;
  horses.Fields[0].Size = 20;
  horses.Fields[1].Name = "Wins";
  horses.Fields[1].Type = eftInt32;
  for (std::size_t i = 0; i < horses.Fields.size(); ++i) horses.Fields[i].Number = static_cast<int>(i) + 1;
  horses.Primary.Unique = true;
  horses.Primary.FieldCount = 1;
  horses.Primary.FieldNumbers[0] = 1;
  return horses;
}

int Run(const std::string& folder) {
  TDataSession session;
  TLocalCursor horses(session.OpenDatabase("", folder));
  horses.SetTableName("Horses");
  horses.SetExclusive(true);
  horses.CreateTable(Horses(), false);
  horses.OpenCursor();

  std::vector<std::uint8_t> record(static_cast<std::size_t>(horses.GetRecordBufferSize()));
  for (const std::string name : {"Star", "Comet", "Moon"}) {
    horses.InitDefaults(record.data());
    TValueBuffer value{};
    name.copy(reinterpret_cast<char*>(value.data()), name.size());
    horses.SetFieldValue(1, record.data(), value.data());
    const int wins = static_cast<int>(name.size());
    horses.SetFieldValue(2, record.data(), &wins);
    horses.AppendRecord(record.data(), true);
  }

  horses.ActivateFilter(&horses.AddFilter("Wins < 5", {}));
  std::string found;
  horses.SetToBegin();
  for (TValueBuffer value; horses.GetNextRecord(record.data()) == ENGINE_NONE;) {
    horses.GetFieldValue(1, record.data(), value.data());
    found += reinterpret_cast<const char*>(value.data()) + std::string(" ");
  }
  std::cout << "Fewer than 5 wins: " << found << "\n";
  return found == "Moon Star " ? 0 : 1;
}

}  // namespace

int main() {
  std::string folder = (std::filesystem::temp_directory_path() / "horses_XXXXXX").string();
  if (!mkdtemp(folder.data())) return 1;
  int result = 1;
  try {
    result = Run(folder);
  } catch (const std::exception& error) {
    std::cout << error.what() << "\n";
  }
  std::filesystem::remove_all(folder);
  return result;
}
