#include "db/session/auto_table.h"

#include <utility>

#include "db/session/engine_session.h"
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
    if (made_fields_.empty()) made_fields_ = FieldDefs().Lines();
    if (!GetExists())
      AutoCreateTable();
    else
      RestoreIndexes();
  }
  Open();
}

void TmeEngineTable::AutoCreateTable() {
  if (!made_fields_.empty()) FieldDefs().SetLines(made_fields_);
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

// When the index file is lost, the engine goes on with an empty one. What the indexes were is known here.
void TmeEngineTable::RestoreIndexes() {
  if (IndexDefs().Count() == 0) return;
  bool lost = false;
  WithCursor(dbfTable, [&](const TDataCursor& table) { lost = table.HasLostIndexes(); });
  if (!lost) return;
  RestructureFieldDefs().Update();
  RestructureIndexDefs().Clear();
  for (const TIndexDef& def : IndexDefs())
    RestructureIndexDefs().Add({.Name = def.Name, .Fields = def.Fields, .Options = def.Options});
  try {
    AlterTable(Properties(), -1, true);
  } catch (const EEngineError& error) {
    if (error.ErrorCode != ENGINE_KEYVIOL) throw;
    // As in a repair: of two records with one key the later one goes, and the files as they were are kept.
    const TMeanwhile<decltype(OnDataLost)> accepting(OnDataLost,
                                                     OnDataLost ? OnDataLost : decltype(OnDataLost)([](auto&&...) {}));
    AlterTable(Properties(), -1, false);
  }
}
