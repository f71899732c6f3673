#include "db/session/auto_table.h"

#include <algorithm>
#include <utility>

#include "db/cursor/repair_losses.h"
#include "db/session/engine_database.h"
#include "db/session/field_types.h"
#include "platform/core/files.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"

PUBLISHED(TmeEngineTable) {
  PROPERTY(AutoCreate, false);
  PROPERTY(LockStructure, false);
  PROPERTY(NewLanguageID, 0);
  PROPERTY(NewSortID, 0);
  PROPERTY(NewUserMajorVersion, 1);
  PROPERTY(NewUserMinorVersion, 0);
  PROPERTY(NewBlobBlockSize, 512);
  PROPERTY(NewEncrypted, false);
  PROPERTY(NewPassword, "");
  PROPERTY(NewDescription, "");
}

void TmeEngineTable::SetAutoCreate(bool value) {
  if (value == std::exchange(auto_create_, value)) return;
  if (!Is(csDesigning) || Is(csLoading) || lock_structure_ || (value && !GetExists())) return;
  FieldDefs().Clear();
  IndexDefs().Clear();
  DataEvent(dePropertyChange);
  if (!value) return;
  IndexDefs().Update();  // and with them the fields
  new_ = Properties();
}

void TmeEngineTable::OpenUp() {
  if (Active()) return;
  const TDatabaseUse use(*this, dbfTable);
  if (auto_create_) {
    KeepDefinitions();
    if (!GetExists())
      AutoCreateTable();
    else
      RestoreIndexes();
  }
  Open();
}

void TmeEngineTable::KeepDefinitions() {
  if (!made_fields_.empty()) return;
  made_fields_ = FieldDefs().Lines();
  made_indexes_ = IndexDefs().Lines();
}

void TmeEngineTable::AutoCreateTable() {
  if (!made_fields_.empty()) {
    FieldDefs().SetLines(made_fields_);
    IndexDefs().SetLines(made_indexes_);
  }
  const TDatabaseUse use(*this, dbfTable);
  if (const std::string& folder = Database()->Directory(); !folder.empty() && !DirectoryExists(folder)) {
    const std::string parent = ExtractFilePath(folder.substr(0, folder.find_last_not_of('\\') + 1));
    bool made = parent.empty() || DirectoryExists(parent);
    try {
      if (made) ForceDirectories(folder);
    } catch (const Exception&) {  // not there either
      made = false;
    }
    if (!made) RaiseTableError(ENGINE_OSENOENT, TableName(), folder);
  }
  CreateTable(new_);
}

// Whether the table has all these indexes, on the same fields. The primary one may have any name.
static bool HasIndexes(const TDataCursor& table, const TIndexDefs& defs) {
  const std::vector<TRestructureIndexDef> indexes = ReadIndexes(table, [&](int number) {
    for (int i = 1; i <= table.GetFieldCount(); ++i)
      if (table.GetFieldDesc(i).Number == number) return table.GetFieldDesc(i).Name;
    return std::string();
  });
  return std::all_of(defs.begin(), defs.end(), [&](const TIndexDef& def) {
    return std::any_of(indexes.begin(), indexes.end(), [&](const TRestructureIndexDef& index) {
      const bool same_place =
          def.Options.Has(ixPrimary) ? index.Options.Has(ixPrimary) : SameText(index.Name, def.Name);
      return same_place && SameText(index.Fields, def.Fields);
    });
  });
}

// Such a table may lack some of the described fields: an upgrade adds them. A later one has more.
bool TmeEngineTable::IsOlder() {
  return std::pair(UserMajorVersion(), UserMinorVersion()) < std::pair(NewUserMajorVersion(), NewUserMinorVersion());
}

void TmeEngineTable::RepairAsDescribed() {
  KeepDefinitions();
  // By the unique indexes of another table, records would be duplicates.
  IndexDefs().SetLines(made_indexes_);
  bool has_others = false;
  Quietly([&] {  // what cannot be opened is damaged
    WithCursor(dbfTable, [&](const TDataCursor& table) {
      has_others = !table.HasLostIndexes() && !HasIndexes(table, IndexDefs());
    });
  });
  if (has_others) RaiseTableError(ENGINE_INDEXCORRUPT, TableName(), DatabaseName());
  FieldDefs().SetLines(made_fields_);
  TTableDesign made_as;
  made_as.Properties = new_;
  made_as.Fields = ToFieldDescs(FieldDefs());
  made_as.AllowNoPrimaryKey = true;
  RepairTable(false, &made_as);
  FieldDefs().SetLines(made_fields_);
  RestructureFieldDefs().SetLoaded(false);
  RestructureFieldDefs().Update();
  const auto is_there = [&](const TFieldDef& def) { return RestructureFieldDefs().IndexOf(def.Name) >= 0; };
  const auto known = std::count_if(FieldDefs().begin(), FieldDefs().end(), is_there);
  if (known < (IsOlder() ? std::min(FieldDefs().Count(), RestructureFieldDefs().Count()) : FieldDefs().Count()))
    RaiseTableError(ENGINE_HEADERCORRUPT, TableName(), DatabaseName());
  RestoreIndexes(true);
}

// When the index file is lost, the engine goes on with an empty one. The component still has the definitions.
bool TmeEngineTable::RestoreIndexes(bool changed_too) {
  KeepDefinitions();
  if (made_indexes_.empty()) return false;
  IndexDefs().SetLines(made_indexes_);
  bool lost = false;
  WithCursor(dbfTable, [&](const TDataCursor& table) {
    lost = table.HasLostIndexes() || (changed_too && !HasIndexes(table, IndexDefs()));
  });
  if (!lost) return false;
  RestructureFieldDefs().SetLoaded(false);
  RestructureFieldDefs().Update();
  RestructureIndexDefs().Clear();
  const auto is_there = [&](std::string_view field) { return RestructureFieldDefs().IndexOf(field) >= 0; };
  for (const TIndexDef& def : IndexDefs())
    if (!IsOlder() || std::ranges::all_of(SplitNames(def.Fields), is_there))
      RestructureIndexDefs().Add({.Name = def.Name, .Fields = def.Fields, .Options = def.Options});
  try {
    AlterTable(Properties(), -1, true);
  } catch (const EEngineError& error) {
    if (error.ErrorCode != ENGINE_KEYVIOL) throw;
    // As in a repair: of two records with one key the later one goes, the log tells it, and the files as they were are
    // kept.
    const TDataLostEvent tell = [&](auto&&...) {
      if (OnRepairLog) OnRepairLog(this, TRepairLosses{.Records = 1}.ToLine());
    };
    const TMeanwhile<TDataLostEvent> accepting(OnDataLost, OnDataLost ? OnDataLost : tell);
    AlterTable(Properties(), -1, false);
  }
  return true;
}
