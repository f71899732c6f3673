#include "app/book/quiet.h"
#include "app/book/texts.h"
#include "db/cursor/repair_losses.h"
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

// False: damage stops the work. What says nothing about the table, such as a full disk, is raised.
bool Succeeds(const std::function<void()>& work) {
  try {
    work();
    return true;
  } catch (const EDatabaseError& error) {
    if (dynamic_cast<const EEngineError*>(&error) && !TBook::NeedsRepair(error)) throw;
    return false;  // else a field is missing
  }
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

std::string TBook::DamagedTable(const std::exception& error) {
  const auto* engine = dynamic_cast<const EEngineError*>(&error);
  return engine ? TableOf(*engine) : "";
}

void TBook::LeadToRepair() {
  EngineErrorWords = [this](std::uint16_t code, const TEngineErrorContext& context) -> std::string {
    if (!IsDamage(code)) return "";
    // Damage in the change journal raises nothing, only a disk that fails or was gone.
    if (TableOf(context) == "Changes" || !DirectoryExists(folder_)) return Format(LoadStr(txBookAway), folder_);
    return Format(LoadStr(txTableDamaged), TableOf(context));
  };
}

void TBook::CheckNobodyElse() const {
  if (readers_ && !readers_->Others().empty()) throw EBookBusy(LoadStr(txBookOpenElsewhere));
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
  if (!Succeeds(settle)) PutAside(IncludeTrailingSeparator(folder_) + "Changes.journal");
}

// What keeps the engine from the rows goes aside, and they go last: indexes are built anew, and a row without its text
// is still a row. A table without rows is made anew when it is opened.
void TBook::RepairTable(TmeEngineTable& table) {
  TRepairLosses lost;
  const TLogEvent read = [&](TObject*, const std::string& line) { lost.ReadLine(line); };
  const TMeanwhile<TLogEvent> upgrading(table.OnUpgradeLog, read), repairing(table.OnRepairLog, read);
  Succeeds([&] { table.UpgradeTable(false); });  // an older engine may have written it
  bool was_there = false;
  for (const char* extension : {".IDX", ".BLB", ".DAT"}) {
    if (Succeeds([&] { table.RepairAsDescribed(); })) {
      if (lost) cut_tables_.push_back(table.TableName());
      return;
    }
    const std::string file = IncludeTrailingSeparator(folder_) + table.TableName() + extension;
    if (!FileExists(file)) continue;
    PutAside(file);
    was_there = true;
  }
  const auto is_older = [&] { return UserTable->UserMinorVersion() < UserTable->NewUserMinorVersion(); };
  if (!was_there && UserTable->GetExists() && is_older()) return;  // older versions had fewer tables
  lost_tables_.push_back(table.TableName());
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
