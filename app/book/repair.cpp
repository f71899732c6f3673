#include <algorithm>
#include <filesystem>
#include <iterator>
#include <list>
#include <map>
#include <set>

#include "app/book/old_tables.h"
#include "app/book/quiet.h"
#include "app/book/texts.h"
#include "db/cursor/repair_losses.h"
#include "db/storage/blob_file.h"
#include "db/storage/data_file.h"
#include "db/storage/index_file.h"
#include "db/storage/index_page.h"
#include "db/values/engine_error.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/meanwhile.h"
#include "platform/core/resources.h"

namespace {

// The engine would repair a table without fields, too.
bool HasFields(const std::string& file) {
  std::uint8_t stored[DataHeaderSize];
  if (TFileStream(file, fmOpenRead).Read(stored, DataHeaderSize) < DataHeaderSize) return false;
  TDataHeader header;
  header.ReadFrom(stored);
  return header.FieldCount > 0 && header.RecordSize > 0;
}

TDataHeader HeaderOf(const std::string& file) {
  std::uint8_t stored[DataHeaderSize] = {};
  TFileStream(file, fmOpenRead).Read(stored, DataHeaderSize);
  TDataHeader header;
  header.ReadFrom(stored);
  return header;
}

// An older engine wrote it: all three files say so, for a damaged header may hold anything.
bool IsInOldFormat(const std::vector<std::string>& files) {
  const auto is_old = [](const std::string& file) {
    std::uint8_t begin[9] = {};
    if (FileExists(file)) TFileStream(file, fmOpenRead).Read(begin, sizeof begin);
    return begin[8] < TableVersion;
  };
  return FileExists(files[0]) && HeaderOf(files[0]).FieldCount > 0 && std::ranges::all_of(files, is_old);
}

// It ends before its last record does. When the indexes are damaged too, the engine does not know what that was.
bool IsCutShort(const std::string& file) {
  const TDataHeader header = HeaderOf(file);
  const std::int64_t records = std::max(header.NextRecordNo - 1, 0);
  return FileSize(file) < DataHeaderSize + header.FieldCount * FieldDescSize + records * header.RecordSize;
}

// A free name beside it: an earlier copy may hold rows that are nowhere else.
std::string NameForDamaged(const std::string& file) {
  std::string copy = file + ".damaged";
  for (int i = 2; FileExists(copy) || DirectoryExists(copy); ++i) copy = file + ".damaged" + std::to_string(i);
  return copy;
}

void KeepDamaged(const std::string& file) { CopyFile(file, NameForDamaged(file)); }

// A disk that fails gives nothing of a sector that it cannot read, and so no copy of the file. It goes aside as it is,
// and one with zeros there takes its place.
void MakeReadable(const std::string& file) {
  TFileStream stream(file, fmOpenRead);  // where nobody may, nothing is damaged
  try {
    stream.ReadRest();
    return;
  } catch (const EStreamError&) {
  }
  constexpr std::int64_t sector = 512;
  std::string bytes(static_cast<std::size_t>(FileSize(file)), '\0');
  for (std::int64_t at = 0, size = FileSize(file); at < size; at += sector)
    Quietly([&] {
      stream.Seek(at, soBeginning);
      stream.Read(bytes.data() + at, static_cast<int>(std::min(sector, size - at)));
    });
  const std::string readable = file + ".readable";
  WriteFile(readable, bytes);  // first, for a full disk takes none
  RenameFile(file, NameForDamaged(file));
  RenameFile(readable, file);
}

// What stands in the place of a file: a folder, or a pipe, which keeps its reader waiting for ever.
bool IsNoFile(const std::string& name) {
  std::error_code error;
  return !FileExists(name) && std::filesystem::exists(NativeName(name), error);
}

// A file of such a table without rows.
std::string NewTable(TmeEngineTable& table, const std::string& folder, const char* file = ".DAT") {
  struct TName {
    TmeEngineTable& Table;
    const std::string Name = Table.TableName();
    ~TName() { Table.SetTableName(Name); }
  } const name{table};
  table.SetTableName(name.Name + "~new");
  for (const char* extension : {".DAT", ".IDX", ".BLB"})  // of a repair that was cut off
    DeleteFile(folder + table.TableName() + extension);
  table.AutoCreateTable();
  const std::string bytes = ReadFile(folder + table.TableName() + file);
  table.DeleteTable();
  return bytes;
}

// An index file with another primary key is that of another table. The engine would take rows for duplicates.
bool IsOfAnotherTable(std::string index, TmeEngineTable& table, const std::string& folder) {
  const auto key_of = [](std::string& bytes) {
    bytes.resize(IndexHeaderSize);
    TIndexHeader header;
    header.ReadFrom(bytes.data());
    return header.Descs[PrimaryIndex].FieldNumbers;
  };
  const auto key = key_of(index);
  std::string own = key[0] == 0 ? "" : NewTable(table, folder, ".IDX");
  return !own.empty() && key != key_of(own);
}

// What a record with the first `count` fields of this data file takes.
int SizeOfFields(const std::string& bytes, int count) {
  int size = RecordHeaderSize;
  for (int i = 0; i < count; ++i) {
    TFieldDesc field;
    field.ReadFrom(reinterpret_cast<const std::uint8_t*>(bytes.data()) + DataHeaderSize + i * FieldDescSize);
    if (!field.IsAutoInc()) size += field.DataSize + 1;
  }
  return size;
}

enum TOutcome { roSound, roMended, roCut };  // cut: rows or texts are gone now

TOutcome Repair(TmeEngineTable& table) {
  TRepairLosses lost;
  const TMeanwhile<TLogEvent> listening(table.OnRepairLog,
                                        [&](TObject*, const std::string& line) { lost.ReadLine(line); });
  const bool sound = table.RepairTable();
  return lost ? roCut : sound ? roSound : roMended;
}

// The copies that repairs have left in the folder.
std::set<std::string> KeptFiles(const std::string& folder) {
  std::set<std::string> names;
  for (const TFolderEntry& entry : ListFolder(folder))
    if (!entry.Folder && (entry.Name.find('~') != entry.Name.npos || entry.Name.find(".damaged") != entry.Name.npos))
      names.insert(entry.Name);
  return names;
}

std::string Listed(const std::vector<std::string>& names) {
  std::string text;
  for (const std::string& name : names) text += (text.empty() ? "" : ", ") + name;
  return text;
}

// While it is repaired, a file that is a link to elsewhere is a copy of what is there.
class TUnlinked {
 public:
  explicit TUnlinked(const std::string& file) : file_(file), link_(file + ".link") {
    DeleteFile(link_);
    RenameFile(file_, link_);
    CopyFile(link_, file_);
  }
  void LinkAgain() {
    DeleteFile(file_);
    RenameFile(link_, file_);
  }
  void ForgetLink() { DeleteFile(link_); }

 private:
  std::string file_, link_;
};

// Older versions kept the riders' passwords in plain letters. A copy of their table is all that may be left of them,
// but those need not stay. `whole`: a new such table, which has a field for hashes behind the old ones.
void BlankPasswords(const std::string& file, const std::string& whole) {
  const auto* stored = reinterpret_cast<const std::uint8_t*>(whole.data());
  TDataHeader header;
  header.ReadFrom(stored);
  std::map<std::string, TFieldDesc> fields;
  for (std::size_t i = 0; i < header.FieldCount; ++i) {
    TFieldDesc field;
    field.ReadFrom(stored + DataHeaderSize + i * FieldDescSize);
    fields[field.Name] = field;
  }
  const TFieldDesc& hash = fields["PasswordHash"];
  const std::size_t begin = DataHeaderSize + static_cast<std::size_t>(hash.Number - 1) * FieldDescSize;
  const std::size_t row = hash.Offset, size = fields["Password"].DataSize + 1u;
  std::string bytes = ReadFile(file);
  const std::string_view head = std::string_view(bytes).substr(0, whole.size());
  if (head.find("WantPassword") == head.npos || head.find("PasswordHash") != head.npos) return;
  for (std::size_t at = begin + fields["Password"].Offset; at + size <= bytes.size(); at += row)
    std::fill_n(bytes.begin() + static_cast<std::ptrdiff_t>(at), size, '\0');
  WriteFile(file, bytes);
}

bool IsDamage(int code) {
  switch (code) {
    case ENGINE_HEADERCORRUPT:
    case ENGINE_FILECORRUPT:
    case ENGINE_MEMOCORRUPT:
    case ENGINE_INDEXCORRUPT:
    case ENGINE_READERR:             // a file has been cut off
    case ENGINE_ENDOFBLOB:           // a text is shorter than it should be
    case ENGINE_INVALIDBLOBOFFSET:   // a row names a text where none can be
    case ENGINE_INVALIDINDEXNAME:    // it has lost the definition of an index
    case ENGINE_OSENOENT:            // one of a table's files is missing
    case ENGINE_OLDVERSION:          // its header holds anything
    case ENGINE_CANNOTLOADLDDRV:     // the same: the book's tables have no language
    case ENGINE_NOTSUFFTABLERIGHTS:  // nor passwords
      return true;
    default: return false;
  }
}

// Some errors name the table, others its file.
std::string TableOf(const TEngineErrorContext& context) {
  const std::string& name = context.TableName;
  const std::size_t begin = name.find_last_of("\\/") + 1;  // 0 without a folder
  return name.substr(begin, name.find('.', begin) - begin);
}

}  // namespace

bool TBook::NeedsRepair(const std::exception& error) {
  const auto* engine = dynamic_cast<const EEngineError*>(&error);
  return engine && IsDamage(engine->ErrorCode);
}

std::string TBook::DamagedTable(const std::exception& error) {
  const auto* engine = dynamic_cast<const EEngineError*>(&error);
  return engine ? TableOf(*engine) : "";
}

void TBook::LeadToRepair() {
  led_to_repair_ = false;
  EngineErrorWords = [this](std::uint16_t code, const TEngineErrorContext& context) -> std::string {
    if (!IsDamage(code)) return "";
    // Every table asks the change journal first. Damage in it raises nothing: only a disk does that fails or was gone,
    // even when it is back.
    const std::string table = TableOf(context);
    if (table == "Changes" || !DirectoryExists(folder_)) {
      is_away_ = true;
      return Format(LoadStr(txBookAway), folder_);
    }
    led_to_repair_ = true;
    return Format(LoadStr(txTableDamaged), table);
  };
}

void TBook::CheckNobodyElse() const {
  if (readers_ && !readers_->Others().empty()) throw EBookBusy(LoadStr(txBookOpenElsewhere));
}

bool TBook::RepairAllTables() {
  CheckNobodyElse();
  const TQuiet quiet(*this);
  const TPlace place = Place();
  std::exception_ptr failure;  // the first one: the other tables are repaired all the same
  const auto attempt = [&](const std::function<void()>& work) {
    try {
      InPlainWords(work);
    } catch (const std::exception&) {
      if (!failure) failure = std::current_exception();
    }
  };
  if (AllTablesInBrowseMode()) missing_tables_.clear();  // those of an earlier one
  lost_tables_.clear();
  cut_tables_.clear();
  restored_rows_ = false;
  CloseAllTables();
  const std::set<std::string> before = KeptFiles(folder_);
  std::string new_users;
  attempt([&] {
    const std::string folder = IncludeTrailingSeparator(folder_), journal = folder + "Changes.journal";
    try {
      new_users = NewTable(*UserTable, folder);
    } catch (const EEngineError& error) {
      if (!NeedsRepair(error) || DamagedTable(error) != "Changes") throw;
      RenameFile(journal, NameForDamaged(journal));  // the disk cannot read it any more, and no table opens without it
      new_users = NewTable(*UserTable, folder);
    }
  });
  attempt([&] {
    WithBookLocked([&] {
      WriteFile(RepairMark(), "");
      for (TmeEngineTable* table : Tables()) {
        attempt([&] { RepairTable(*table); });
      }
    });
  });
  attempt([&] {
    OpenAllTables();
    GoTo(place);
  });
  kept_files_.clear();
  std::ranges::set_difference(KeptFiles(folder_), before, std::back_inserter(kept_files_));
  for (const std::string& name : new_users.empty() ? std::vector<std::string>() : kept_files_)
    if (name.starts_with(UserTable->TableName() + ".DAT") || name.starts_with(UserTable->TableName() + "~"))
      Quietly([&] { BlankPasswords(IncludeTrailingSeparator(folder_) + name, new_users); });  // some can't be read
  if (failure) std::rethrow_exception(failure);
  led_to_repair_ = is_away_ = false;
  return true;
}

std::string TBook::RepairMark() const { return IncludeTrailingSeparator(folder_) + "Repair.MRK"; }

std::string TBook::RepairLosses() const {
  std::string text;
  const auto add = [&](int number, const std::vector<std::string>& names) {
    if (!names.empty()) text += Format(LoadStr(number), Listed(names)) + "\r\n";
  };
  add(txTablesMissing, missing_tables_);
  add(txTablesLost, lost_tables_);
  add(txTablesCut, cut_tables_);
  if (restored_rows_) text += LoadStr(txNamesLost) + "\r\n";
  if (!text.empty() && !kept_files_.empty()) text += Format(LoadStr(txFilesKept), folder_, Listed(kept_files_));
  return text;
}

std::vector<std::string> TBook::FilesOf(const TmeEngineTable& table) const {
  std::vector<std::string> files;
  for (const char* extension : {".DAT", ".IDX", ".BLB"})
    files.push_back(IncludeTrailingSeparator(folder_) + table.TableName() + extension);
  return files;
}

std::vector<std::string> TBook::FilesWithoutData(const TmeEngineTable& table) const {
  const std::string name = IncludeTrailingSeparator(folder_) + table.TableName();
  std::vector<std::string> files;
  if (FileExists(name + ".DAT")) return files;
  // Without rows they are this small: the table was being made when the program was killed.
  for (const auto& [extension, empty] : {std::pair{".IDX", 2 * PageSize}, {".BLB", BlobHeaderSize}})
    if (FileExists(name + extension) && (FileSize(name + extension) > empty || LeadsOutside(name + extension)))
      files.push_back(name + extension);
  return files;
}

// Where indexes are missing the engine makes new ones, whatever file that may be.
void TBook::CheckFiles() const {
  for (const TmeEngineTable* table : Tables()) {
    for (const std::string& file : FilesOf(*table)) {
      if (IsNoFile(file)) RaiseTableError(ENGINE_FILECORRUPT, table->TableName(), folder_);
      if (!LeadsOutside(file)) continue;
      if (!FileExists(file)) DatabaseError(Format(LoadStr(txLinkLeadsNowhere), file));
      std::string begin(2 * PageSize, '\0');
      TFileStream(file, fmOpenRead).Read(begin.data(), 2 * PageSize);
      if (file.ends_with(".IDX") && begin.find("Sys Deleted") == begin.npos)
        RaiseTableError(ENGINE_INDEXCORRUPT, table->TableName(), folder_);
    }
  }
}

// A copy of the book broke off, or is still under way: nothing may be made anew before she knows. Older versions had
// fewer tables, and without rows they were just being made.
void TBook::CheckForLostTables() {
  const std::vector<std::string> missing = MissingTables();
  const auto has_rows = [this](const TmeEngineTable* table) {
    const std::vector<std::string> files = FilesOf(*table);
    return (FileExists(files[0]) && HeaderOf(files[0]).NextRecordNo > 1) ||
           (FileExists(files[1]) && FileSize(files[1]) > 2 * PageSize);
  };
  if (missing.empty() || std::ranges::none_of(Tables(), has_rows)) return;
  missing_tables_ = missing;  // also when the version of a damaged one cannot be read
  if (std::ranges::none_of(Tables(), IsOld)) RaiseTableError(ENGINE_OSENOENT, missing.front(), folder_);
  missing_tables_.clear();
}

void TBook::RepairTable(TmeEngineTable& table) {
  std::list<TUnlinked> unlinked;
  for (const std::string& file : FilesOf(table)) {
    if (IsNoFile(file)) RenameFile(file, NameForDamaged(file));
    if (LeadsOutside(file)) unlinked.emplace_back(file);
    if (FileExists(file)) MakeReadable(file);
  }
  // The repair knows only the present format, in which sound old texts look like damaged ones.
  if (IsInOldFormat(FilesOf(table))) Quietly([&] { table.UpgradeTable(); });
  const bool sound = RepairFiles(table);
  for (TUnlinked& file : unlinked) {
    if (sound)
      file.LinkAgain();
    else
      file.ForgetLink();
  }
}

bool TBook::RepairFiles(TmeEngineTable& table) {
  const std::string file = IncludeTrailingSeparator(folder_) + table.TableName() + ".DAT";
  const std::vector<std::string> left = FilesWithoutData(table);
  for (const std::string& other : left) {
    KeepDamaged(other);
    DeleteFile(other);
  }
  if (!left.empty()) lost_tables_.push_back(table.TableName());
  if (!FileExists(file)) return false;  // it is made anew when it is opened
  if (const std::string index = FilesOf(table)[1];
      FileExists(index) && IsOfAnotherTable(ReadFile(index), table, ExtractFilePath(file))) {
    KeepDamaged(index);
    DeleteFile(index);
  }
  bool cut = false;
  if (HasFields(file)) {
    try {
      const bool cut_short = IsCutShort(file);
      TOutcome outcome = Repair(table);
      cut = outcome == roCut;
      if (table.RestoreIndexes(true) && outcome == roSound) outcome = roMended;
      CheckFields(table);  // the engine may have taken a field for one of another type
      if (table.UserMinorVersion() >= table.NewUserMinorVersion()) {  // older ones still lack fields
        OpenTable(table);
        table.Close();
      }
      if (cut || cut_short) cut_tables_.push_back(table.TableName());
      return outcome == roSound;
    } catch (const EDatabaseError& error) {  // the engine's, or a field is missing
      if (dynamic_cast<const EEngineError*>(&error) && !NeedsRepair(error)) throw;
    }
  }
  const bool was_empty = RestoreBeginning(table, file);
  cut |= Repair(table) == roCut;
  table.RestoreIndexes(true);
  bool empty = HeaderOf(file).NextRecordNo <= 1;
  if (table.UserMinorVersion() >= table.NewUserMinorVersion()) {
    table.OpenUp();
    empty = table.RecordCount() == 0;
  }
  const bool lost = empty && !was_empty;
  if (lost || cut) (lost ? lost_tables_ : cut_tables_).push_back(table.TableName());
  table.Close();
  return false;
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

  // Older versions had the first of these fields. Then the table says that it is the oldest, and gets the others.
  if (TDataHeader found; table.NewUserMinorVersion() > 0 && damaged.size() >= DataHeaderSize) {
    found.ReadFrom(reinterpret_cast<const std::uint8_t*>(damaged.data()));
    if (found.FieldCount < header.FieldCount && found.RecordSize == SizeOfFields(bytes, found.FieldCount)) {
      bytes.resize(DataHeaderSize + found.FieldCount * FieldDescSize);
      header.FieldCount = found.FieldCount;
      header.RecordSize = found.RecordSize;
      header.UserMinorVersion = 0;
      header.WriteTo(stored, true);
    }
  }
  const std::size_t begin = bytes.size(), row = header.RecordSize;
  const std::size_t rest = damaged.size() > begin ? damaged.size() - begin : 0;
  const auto fields_of = [=](std::string_view whole) { return whole.substr(DataHeaderSize, begin - DataHeaderSize); };
  // Rows of an earlier version have another size. They would only be misread. But where one names itself in its place
  // they are right, also when the file was cut, or filled up to a whole sector.
  const auto names_itself = [&](std::size_t number) {
    const auto* at = reinterpret_cast<const std::uint8_t*>(damaged.data()) + begin + (number - 1) * row;
    return record::Status(at) == record::Active && record::Link(at) == static_cast<std::int32_t>(number);
  };
  bool fits = rest % row == 0 || fields_of(damaged) == fields_of(bytes);
  for (std::size_t number = 1; !fits && number <= rest / row; ++number) fits = names_itself(number);
  if (rest >= row && fits) {
    header.NextRecordNo = static_cast<std::int32_t>(rest / row) + 1;
    header.WriteTo(stored, true);
    bytes += damaged.substr(begin, rest / row * row);
  }
  WriteFile(file, bytes);
  return damaged.size() == begin;
}
