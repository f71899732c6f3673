#include "app/book/quiet.h"
#include "app/book/texts.h"
#include "db/storage/table_writes.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/meanwhile.h"
#include "platform/core/resources.h"
#include "platform/data/guards.h"

namespace {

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

// A file with sectors that the disk cannot read is put aside, and one with zeros there takes its place.
void MakeReadable(const std::string& file) {
  TFileStream stream(file, fmOpenRead);
  try {
    stream.ReadRest();
    return;
  } catch (const EStreamError&) {
  }
  constexpr int sector = 512;
  std::string bytes(static_cast<std::size_t>(FileSize(file)), '\0');
  for (std::size_t at = 0; at < bytes.size(); at += sector)
    Quietly([&] {
      stream.Seek(static_cast<std::int64_t>(at), soBeginning);
      stream.Read(&bytes[at], std::min(sector, static_cast<int>(bytes.size() - at)));
    });
  WriteFile(file + ".readable", bytes);  // first, for a full disk takes none
  PutAside(file);
  RenameFile(file + ".readable", file);
}

std::string Listed(const std::vector<std::string>& names) {
  std::string text;
  for (const std::string& name : names) text += (text.empty() ? "" : ", ") + name;
  return text;
}

}  // namespace

bool TBook::NeedsRepair(const std::exception& error) {
  const auto* engine = dynamic_cast<const EEngineError*>(&error);
  return engine && IsDamage(engine->ErrorCode);
}

bool TBook::IsExplained(const std::exception& error) {
  const auto* engine = dynamic_cast<const EEngineError*>(&error);
  return NeedsRepair(error) || (engine && IsBusy(engine->ErrorCode));
}

std::string TBook::DamagedTable(const std::exception& error) {
  const auto* engine = dynamic_cast<const EEngineError*>(&error);
  return engine ? TableOf(*engine) : "";
}

void TBook::SpeakPlainly() {
  EngineErrorWords = [this](std::uint16_t code, const TEngineErrorContext& context) -> std::string {
    if (IsBusy(code)) return BusyWords();
    if (!IsDamage(code)) return "";
    // Damage in the change journal raises nothing, only a disk that fails or was gone.
    if (TableOf(context) == "Changes" || !DirectoryExists(folder_)) return Format(LoadStr(txBookAway), folder_);
    return Format(LoadStr(txTableDamaged), TableOf(context));
  };
}

void TBook::CheckNobodyElse() const {
  if (readers_ && !readers_->Others().empty()) throw EBookBusy(LoadStr(txBookOpenElsewhere));
}

bool TBook::Succeeds(const TmeEngineTable& table, const std::function<void()>& work) const {
  try {
    OrRepair(table, work);
    return true;
  } catch (const EEngineError&) {
    return false;
  }
}

std::string TBook::RepairMark() const { return IncludeTrailingSeparator(folder_) + "Repair.MRK"; }

bool TBook::RepairAllTables() {
  CheckNobodyElse();
  const TQuiet quiet(*this);
  const TPlace place = Place();
  CloseAllTables();
  lost_tables_.clear();
  cut_tables_.clear();
  restored_names_ = false;
  TFirstError errors;  // where one table cannot be repaired, the others are all the same
  const auto attempt = [&](const std::function<void()>& work) { errors([&] { InPlainWords(work); }); };
  attempt([&] {
    WithBookLocked([&] {
      WriteFile(RepairMark(), "");
      for (const std::string& file : Files())
        if (FileExists(file)) MakeReadable(file);
      RepairJournal();
      for (TmeEngineTable* table : Tables()) attempt([&] { RepairTable(*table); });
    });
  });
  attempt([&] {
    OpenAllTables();
    FillUsersMenu();  // with new names in place of lost ones
    GoTo(place);
  });
  errors.Raise();
  return true;
}

// No table opens without the change journal.
void TBook::RepairJournal() {
  TTableWrites journal;
  const auto settle = [&] {
    if (journal.SetTable(Database->Directory(), UserTable->TableName())) journal.Settle();
  };
  if (!Succeeds(*UserTable, settle)) PutAside(IncludeTrailingSeparator(folder_) + "Changes.journal");
}

// The description of the table counts more than its files. If it does not open even then, these go aside, and it begins
// anew.
void TBook::RepairTable(TmeEngineTable& table) {
  bool is_cut = false;
  const auto mend = [&] {
    const TMeanwhile<TDataLostEvent> accepting(table.OnDataLost, [&](auto&&...) { is_cut = true; });
    Succeeds(table, [&] { table.UpgradeTable(false); });  // an older engine may have written it
    table.RepairAsDescribed();
  };
  const bool opens = Succeeds(table, [&] {
    mend();
    OpenTable(table);  // keeps all rows, or raises: a disk may be full while an older table gets its new fields
  });
  table.Close();
  if (opens && is_cut) cut_tables_.push_back(table.TableName());
  if (opens) return;

  bool was_there = false;
  for (const char* extension : {".DAT", ".IDX", ".BLB"}) {
    const std::string file = IncludeTrailingSeparator(folder_) + table.TableName() + extension;
    if (!FileExists(file)) continue;
    PutAside(file);
    was_there = true;
  }
  if (!was_there && IsOlder(UserTable)) return;  // older versions had fewer tables
  lost_tables_.push_back(table.TableName());
  table.AutoCreateTable();
}

std::string TBook::RepairLosses() const {
  std::string text;
  if (!lost_tables_.empty()) text += Format(LoadStr(txTablesLost), Listed(lost_tables_)) + "\r\n";
  if (!cut_tables_.empty()) text += Format(LoadStr(txTablesCut), Listed(cut_tables_)) + "\r\n";
  if (restored_names_) text += LoadStr(txNamesLost) + "\r\n";
  if (text.empty()) return text;
  std::vector<std::string> kept;
  for (const TFolderEntry& entry : ListFolder(folder_))
    if (entry.Name.find('~') != entry.Name.npos || entry.Name.find(".damaged") != entry.Name.npos)
      kept.push_back(entry.Name);
  return kept.empty() ? text : text + Format(LoadStr(txFilesKept), folder_, Listed(kept));
}
