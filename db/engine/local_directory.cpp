/*
 * Keeps the open tables of one database and shares each among the cursors that use it. OpenTable
 * finds a table in the list or adds it, and CloseTable drops it when its last user leaves, unless
 * a transaction still holds it. Commit and Rollback work on all tables except temporary ones and
 * then drop those that no cursor has open. Creating, renaming and deleting use a table object of
 * their own that never enters the list.
 */
#include "db/engine/local_directory.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "db/storage/file_list.h"
#include "db/values/engine_error.h"
#include "db/values/text_helpers.h"
#include "platform/core/text.h"

TLocalDirectory::TLocalDirectory(TDataSession& session, std::string path)
    : session_(&session), path_(std::move(path)) {}

TLocalDirectory::~TLocalDirectory() { Close(); }

void TLocalDirectory::Close() {
  // The loop goes through a copy, so a cursor may leave cursors_ while it closes. A failure is
  // swallowed, because the other cursors must still be closed and the destructor comes through
  // here too.
  for (const auto cursors = cursors_; TDirectoryCursor * cursor : cursors) {
    try {
      cursor->CloseCursor(true);
    } catch (const std::exception&) {  // nobody is left to tell
    }
  }
  tables_.clear();  // each rolls its transaction back
  in_transaction_ = false;
  // From now on Session() raises, so no table can be made for a database that outlives its
  // session. A second Close finds nothing left to do.
  session_ = nullptr;
}

TDataSession& TLocalDirectory::Session() const {
  if (!session_) RaiseTableError(ENGINE_OSENOENT, {}, GetName());
  return *session_;
}

// --- Tables --------------------------------------------------------------------------------------------------------

TDataTable* TLocalDirectory::Find(const std::string& name, bool in_memory) const {
  // "Notes" and "Notes.DAT" name the same table, but one in memory and one on the disk may share a
  // name.
  const std::string bare = RemoveFileExt(name, ".DAT");
  for (const auto& table : tables_)
    if (table->IsInMemory() == in_memory && SameText(table->GetTableName(), bare)) return table.get();
  return nullptr;
}

void TLocalDirectory::RaiseInUse(const std::string& name) const {
  RaiseTableError(ENGINE_OSEACCES, RemoveFileExt(name, ".DAT"), GetName());
}

void TLocalDirectory::CheckUnused(const std::string& name, bool in_memory) const {
  if (Find(name, in_memory)) RaiseInUse(name);
}

std::unique_ptr<TDataTable> TLocalDirectory::MakeTable(const std::string& name, const TTableUse& use) {
  Session();  // raises when the session has ended: a table without one has no settings
  auto table = std::make_unique<TDataTable>(*this);
  table->SetTableName(name);
  table->SetInMemory(use.InMemory);
  table->SetTemporary(use.Temporary);
  table->SetExclusive(use.Exclusive);
  table->SetRepairing(use.Repair, use.NewFile);
  return table;
}

TDataTable& TLocalDirectory::OpenTable(const std::string& name, const TTableUse& use) {
  TDataTable* table = Find(name, use.InMemory);
  const bool has_cursors = table && table->OpenCount() > 0;  // a transaction holds tables without any
  // A table with cursors is refused when exclusive use is wanted or already held, the latter shown
  // by a use count above 0. Clones pass, and so does a table that only a transaction holds.
  if (has_cursors && !use.IsClone && (use.Exclusive || table->UseCount() > 0)) RaiseInUse(name);
  if (!table) return AddTable(name, use);
  if (use.Exclusive) table->IncUseCount();
  table->Open();
  return *table;
}

// A table that is opened in a transaction takes locks as any other, also for a cursor that wants it exclusively: the
// transaction keeps it when that cursor closes, and others may open it then.
TDataTable& TLocalDirectory::AddTable(const std::string& name, const TTableUse& use) {
  auto table = MakeTable(name, use);
  const bool in_transaction = in_transaction_ && !use.Temporary;
  if (in_transaction) table->SetExclusive(false);
  // The table enters the list only after opening and joining the transaction have succeeded. If
  // either raises, the table is destroyed and the list is unchanged.
  table->Open();
  // The count marks the exclusive use even where SetExclusive(false) was called above, so
  // OpenTable still turns others away.
  if (use.Exclusive) table->IncUseCount();
  if (in_transaction) table->StartTransaction();
  return *tables_.emplace_back(std::move(table));
}

void TLocalDirectory::CloseTable(TDataTable& table, bool discard) {
  const auto found = std::find_if(tables_.begin(), tables_.end(), [&](const auto& t) { return t.get() == &table; });
  if (found == tables_.end()) RaiseTableError(ENGINE_OSENOENT, {}, GetName());
  table.DecUseCount();  // 0 stays 0: only exclusive uses were counted
  // With another user or an open transaction the table stays in the list, and only this use of it
  // ends.
  if (table.OpenCount() > 1 || table.InTransaction()) return table.Close(discard);
  // The table leaves the list before it closes, so a failing Close cannot leave it there. `last`
  // keeps the object alive until the function ends.
  const std::unique_ptr<TDataTable> last = std::move(*found);
  tables_.erase(found);
  last->Close(discard);
}

void TLocalDirectory::CreateTable(const std::string& name, const TTableUse& use, const TTableDefinition& definition,
                                  const TDataTable::TComplete& complete) {
  CheckUnused(name, use.InMemory);
  // CheckUnused knows only the open tables; TableExists also looks for the file, so a temporary
  // table does not replace an existing one.
  if (use.Temporary && TableExists(name, use.InMemory))
    RaiseTableError(ENGINE_TABLEEXISTS, RemoveFileExt(name, ".DAT"), GetName());
  MakeTable(name, {.InMemory = use.InMemory, .Temporary = use.Temporary, .Exclusive = true})
      ->CreateTable(definition, complete);
}

void TLocalDirectory::RenameTable(const std::string& name, const std::string& new_name, bool as_backup,
                                  bool in_memory) {
  CheckUnused(name, in_memory);
  MakeTable(name, {.InMemory = in_memory})->RenameTable(new_name, as_backup);
}

void TLocalDirectory::DeleteTable(const std::string& name, bool in_memory) {
  CheckUnused(name, in_memory);
  MakeTable(name, {.InMemory = in_memory})->DeleteTable();
}

bool TLocalDirectory::TableExists(const std::string& name, bool in_memory) const {
  return Find(name, in_memory) || EngineFileExists(path_ + ForceFileExt(name, ".DAT", ".DAT"), in_memory);
}

std::string TLocalDirectory::GetTempTableName(bool in_memory) const {
  return ExtractBareFileName(MakeUniqueFileName(path_, ".DAT", in_memory), ".DAT");
}

// --- Transactions --------------------------------------------------------------------------------------------------

std::vector<TDataTable*> TLocalDirectory::TablesOfTransactions() const {
  std::vector<TDataTable*> tables;
  for (const auto& table : tables_)
    if (!table->IsTemporary()) tables.push_back(table.get());
  return tables;
}

void TLocalDirectory::StartTransaction() {
  if (in_transaction_) return;
  StartTransactions(TablesOfTransactions());
  // Set last: if StartTransactions raises, the database does not count as being in a transaction.
  in_transaction_ = true;
}

void TLocalDirectory::Commit(bool end_transaction, bool force_flush) {
  // If this raises, the flag stays set and no table is dropped, so the caller can commit again or
  // roll back.
  CommitTables(TablesOfTransactions(), end_transaction, force_flush);
  if (!end_transaction) return;
  in_transaction_ = false;
  CloseUnused();
}

void TLocalDirectory::Rollback() {
  in_transaction_ = false;
  std::exception_ptr failure;
  // One failure does not stop the others: if the first and third of three tables fail, the second
  // is still rolled back, and the third's error is raised after the cleanup.
  for (TDataTable* table : TablesOfTransactions()) {
    try {
      table->Rollback();
    } catch (const std::exception&) {
      failure = std::current_exception();
    }
  }
  CloseUnused();
  if (failure) std::rethrow_exception(failure);
}

// Tables that only the transaction has held open are closed.
void TLocalDirectory::CloseUnused() {
  std::erase_if(tables_, [](const auto& table) { return table->OpenCount() == 0; });
}
