#include "db/session/auto_table.h"

#include <algorithm>
#include <utility>

#include "db/session/engine_database.h"
#include "db/values/text_helpers.h"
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
    TakeDescription();
    if (!GetExists()) {
      AutoCreateTable();
    } else if (HasLostIndexes()) {
      const TMeanwhile<TDataLostEvent> nobody(OnDataLost, {});  // a repair asks, and keeps the files as they were
      ReadFields();
      AlterAsDescribed(Properties());
    }
  }
  Open();
}

// When the index file is lost, the engine goes on with an empty one.
bool TmeEngineTable::HasLostIndexes() {
  bool lost = false;
  if (!made_indexes_.empty()) WithCursor(dbfTable, [&](const TDataCursor& table) { lost = table.HasLostIndexes(); });
  return lost;
}

// FieldDefs and IndexDefs as they are stored with the component. Opening replaces them by those of the file.
void TmeEngineTable::TakeDescription() {
  if (!StoreDefs()) return;  // nobody has described the table: they are empty, or as a file had them
  const bool is_new = made_fields_.empty();
  const std::string fields = is_new ? FieldDefs().Lines() : made_fields_;
  const std::string indexes = is_new ? IndexDefs().Lines() : made_indexes_;
  FieldDefs().SetLines(fields);
  IndexDefs().SetLines(indexes);
  made_fields_ = fields;  // the program has changed nothing
  made_indexes_ = indexes;
}

void TmeEngineTable::DefChanged() {
  inherited::DefChanged();
  made_fields_.clear();  // the program defines another table
  made_indexes_.clear();
}

void TmeEngineTable::AutoCreateTable() {
  TakeDescription();
  const TDatabaseUse use(*this, dbfTable);
  const std::string& folder = Database()->Directory();
  const bool is_folder = !Database()->IsTemporary() || IsPathQualified(DatabaseName());  // not a misspelt name
  if (is_folder && !folder.empty() && !DirectoryExists(folder)) {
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

TRestructureFieldDefs& TmeEngineTable::ReadFields() {
  RestructureFieldDefs().Update();
  return RestructureFieldDefs();
}

void TmeEngineTable::AlterAsDescribed(const TTableProperties& properties) {
  TakeDescription();
  const auto is_there = [&](std::string_view field) { return RestructureFieldDefs().IndexOf(field) >= 0; };
  RestructureIndexDefs().Clear();
  for (const TIndexDef& def : IndexDefs())
    if (std::ranges::all_of(SplitNames(def.Fields), is_there))
      RestructureIndexDefs().Add({.Name = def.Name, .Fields = def.Fields, .Options = def.Options});
  AlterTable(properties, -1, true);
}

void TmeEngineTable::RepairAsDescribed() {
  TakeDescription();
  if (!StoreDefs() || FieldDefs().Count() == 0) return void(RepairTable());
  const TTableDesign made_as = NewDesign(new_);
  RepairTable(false, &made_as);
}
