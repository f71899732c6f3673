#include "app/book/quiet.h"
#include "db/storage/blob_file.h"
#include "db/storage/data_file.h"
#include "db/storage/engine_error.h"
#include "db/storage/index_page.h"
#include "platform/core/files.h"

namespace {

// The engine would repair a table without fields, too.
bool HasFields(const std::string& file) {
  std::uint8_t stored[DataHeaderSize];
  if (TFileStream(file, fmOpenRead).Read(stored, DataHeaderSize) < DataHeaderSize) return false;
  TDataHeader header;
  header.ReadFrom(stored);
  return header.FieldCount > 0 && header.RecordSize > 0;
}

// A copy beside it, under a name that is free: an earlier one may hold rows that are nowhere else.
void KeepDamaged(const std::string& file) {
  std::string copy = file + ".damaged";
  for (int i = 2; FileExists(copy); ++i) copy = file + ".damaged" + std::to_string(i);
  CopyFile(file, copy);
}

// The data file of such a table without rows.
std::string NewTable(TmeEngineTable& table, const std::string& folder) {
  struct TName {
    TmeEngineTable& table;
    const std::string name = table.TableName();
    ~TName() { table.SetTableName(name); }
  } const name{table};
  table.SetTableName(name.name + "~new");
  table.AutoCreateTable();
  const std::string bytes = ReadFile(folder + table.TableName() + ".DAT");
  table.DeleteTable();
  return bytes;
}

}  // namespace

bool TBook::NeedsRepair(const std::exception& error) {
  switch (const auto* engine = dynamic_cast<const EEngineError*>(&error); engine ? engine->ErrorCode : 0) {
    case ENGINE_HEADERCORRUPT:
    case ENGINE_FILECORRUPT:
    case ENGINE_MEMOCORRUPT:
    case ENGINE_INDEXCORRUPT:
    case ENGINE_READERR:             // a file has been cut off
    case ENGINE_OSENOENT:            // one of a table's files is missing
    case ENGINE_OLDVERSION:          // its header holds anything
    case ENGINE_NOTSUFFTABLERIGHTS:  // the same: the book's tables have no passwords
      return true;
    default: return false;
  }
}

// Some errors name the table, others its file.
std::string TBook::DamagedTable(const std::exception& error) {
  const auto* engine = dynamic_cast<const EEngineError*>(&error);
  if (!engine) return "";
  const std::string& name = engine->TableName;
  const std::size_t begin = name.find_last_of("\\/") + 1;  // 0 without a folder
  return name.substr(begin, name.find('.', begin) - begin);
}

bool TBook::RepairAllTables() {
  const TQuiet quiet(*this);
  const TPlace place = Place();
  std::exception_ptr failure;  // the first one: the other tables are repaired all the same
  const auto attempt = [&](const std::function<void()>& work) {
    try {
      work();
    } catch (const std::exception&) {
      if (!failure) failure = std::current_exception();
    }
  };
  lost_tables_.clear();
  CloseAllTables();
  attempt([&] {
    WithBookLocked([&] {
      for (TmeEngineTable* table : Tables()) attempt([&] { InPlainWords([&] { RepairTable(*table); }); });
    });
  });
  attempt([&] {
    OpenAllTables();
    GoTo(place);
  });
  if (failure) std::rethrow_exception(failure);
  return true;
}

std::vector<std::string> TBook::FilesWithoutData(const TmeEngineTable& table) const {
  const std::string name = IncludeTrailingSeparator(folder_) + table.TableName();
  std::vector<std::string> files;
  if (FileExists(name + ".DAT")) return files;
  // Without rows they are this small: the table was being made when the program was killed.
  for (const auto& [extension, empty] : {std::pair{".IDX", 2 * PageSize}, {".BLB", BlobHeaderSize}})
    if (FileExists(name + extension) && FileSize(name + extension) > empty) files.push_back(name + extension);
  return files;
}

void TBook::RepairTable(TmeEngineTable& table) {
  const std::string file = IncludeTrailingSeparator(folder_) + table.TableName() + ".DAT";
  const std::vector<std::string> left = FilesWithoutData(table);
  for (const std::string& other : left) {
    KeepDamaged(other);
    DeleteFile(other);
  }
  if (!left.empty()) lost_tables_.push_back(table.TableName());
  if (!FileExists(file)) return;  // it is made anew when it is opened
  if (HasFields(file)) {
    try {
      table.RepairTable();
      return;
    } catch (const EEngineError& error) {
      if (!NeedsRepair(error)) throw;
    }
  }
  const bool was_empty = RestoreBeginning(table, file);
  table.RepairTable();
  table.Open();
  if (table.RecordCount() == 0 && !was_empty) lost_tables_.push_back(table.TableName());
  table.Close();
}

// What a data file begins with, its header and the descriptors of its fields, is the same in every table of the kind.
bool TBook::RestoreBeginning(TmeEngineTable& table, const std::string& file) {
  if (readers_ && !readers_->Others().empty()) RaiseBusy();
  const std::string damaged = ReadFile(file);
  KeepDamaged(file);
  std::string bytes = NewTable(table, ExtractFilePath(file));
  auto* stored = reinterpret_cast<std::uint8_t*>(bytes.data());
  TDataHeader header;
  header.ReadFrom(stored);

  const std::size_t begin = bytes.size(), row = header.RecordSize;
  const std::size_t rest = damaged.size() > begin ? damaged.size() - begin : 0;
  const auto fields_of = [=](std::string_view whole) { return whole.substr(DataHeaderSize, begin - DataHeaderSize); };
  // Rows of an earlier version have another size. They would only be misread.
  if (rest >= row && (rest % row == 0 || fields_of(damaged) == fields_of(bytes))) {
    header.NextRecordNo = static_cast<std::int32_t>(rest / row) + 1;
    header.WriteTo(stored, true);
    bytes += damaged.substr(begin, rest / row * row);
  }
  WriteFile(file, bytes);
  return damaged.size() == begin;
}
