#include "db/storage/data_table.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "db/storage/file_list.h"
#include "db/values/engine_error.h"
#include "db/values/text_helpers.h"

namespace {

// An exclusive table holds its changes back until they are this many, or its files will have grown by this much. Keys
// in no order change most pages of a small table again and again; all pages of a large one would fill the memory.
constexpr int MaxWaitingChanges = 20'000, MaxWaitingInSmallTable = 50'000;
constexpr std::int64_t MaxWaitingSize = 32 << 20, SmallTable = 128 << 20;

constexpr TExtensions NewExtensions = {".BNW", ".INW", ".DNW"};

}  // namespace

TDataTable::TDataTable(TStorageDirectory& directory)
    : directory_(directory), data_(*this), index_(*this), blob_(*this), locks_(*this, data_, index_, blob_, [this] {
        return CheckForChanges();
      }) {}

TDataTable::~TDataTable() {
  try {
    Rollback();
    open_count_ = std::min(open_count_, 1);
    Close(true);
  } catch (const std::exception&) {  // nobody is left to tell
  }
}

void TDataTable::Raise(int code) const {
  RaiseTableError(static_cast<std::uint16_t>(code), GetTableName(), GetDatabaseName());
}

void TDataTable::SetTableName(const std::string& name) { name_ = RemoveFileExt(name, ".DAT"); }

// --- Files ---------------------------------------------------------------------------------------------------------

std::string TDataTable::PathOf(const std::string& name, const char* extension) const {
  return (IsPathQualified(name) ? name : directory_.GetPath() + name) + extension;
}

std::vector<TFileHandler*> TDataTable::Files() { return {&blob_, &index_, &data_}; }

void TDataTable::SetFileNames() {
  data_.FileName = PathOf(name_, ".DAT");
  index_.FileName = PathOf(name_, ".IDX");
  blob_.FileName = PathOf(name_, ".BLB");
  journaled_ = IsLasting() && writes_.SetTable(directory_.GetPath(), name_);
  for (TFileHandler* file : Files()) {
    file->InMemory = in_memory_;
    file->Exclusive = exclusive_;
    file->Temporary = temporary_;
    file->Writes = journaled_ ? &writes_ : nullptr;
  }
}

void TDataTable::Open() {
  ++open_count_;
  if (opened_) return;
  try {
    SetFileNames();
    OpenFiles();
  } catch (...) {
    CloseFiles();
    writes_.Leave();
    open_count_ = 0;
    throw;
  }
  opened_ = true;
  read_only_ = read_only_attr_ = false;
  for (const TFileHandler* file : Files()) {
    if (!file->IsOpen()) continue;
    read_only_ = read_only_ || file->ReadOnly || file->ReadOnlyAttr;
    read_only_attr_ = read_only_attr_ || file->ReadOnlyAttr;
  }
  if (!exclusive_ && !read_only_attr_) locks_.Begin();
  unsure_ = false;
  SetSaved();
  ++change_count_;
}

// Whether a file has not so much as a header: its making was cut off.
static bool IsEmptyFile(const std::string& name, bool in_memory) {
  TFileHandler file;
  file.FileName = name;
  file.InMemory = in_memory;
  file.Open();
  return file.GetSize() < IndexHeaderSize;
}

void TDataTable::OpenFiles() {
  // A reader's lock of its own: nobody writes the headers while they are read.
  struct TReader : TFileHandler {
    int Slot = 0;
    ~TReader() override { UnlockReadByte(Slot); }
  } reader;
  reader.FileName = index_.FileName;
  if (!exclusive_ && IsLasting() && reader.Exists()) {
    reader.Open();
    if (!reader.LockReadByte(reader.Slot)) Raise(ENGINE_LOCKTIMEOUT);
  }

  index_recreated_ = written_ = false;
  writes_.Recover();
  // In a repair both files may be of another version: then the table is of that version. If only one of them is, its
  // version is damaged.
  forgiving_ = repairing_;
  data_.Open();
  forgiving_ = repairing_ && data_.GetHeader().Version == TableVersion;
  try {
    index_.Open();
  } catch (const EEngineError& error) {
    if (error.ErrorCode != ENGINE_OSENOENT && !IsEmptyFile(index_.FileName, in_memory_)) throw;
    reader.Close();
    index_.Writes = nullptr;
    index_.CreateFile();
    index_.SetLostIndexes(true);
    index_.WriteHeader(true);
    index_.Close();
    index_.Writes = journaled_ ? &writes_ : nullptr;
    index_.Open();
  }
  // The index file counts as made anew also when that was done earlier, by a verification or a program that came no
  // further.
  index_recreated_ =
      index_.HasLostIndexes() && !index_.HasInternalPrimaryIndex() && index_.GetIndexDesc(PrimaryIndex).FieldCount == 0;
  if (HasBlobs()) OpenBlobFile();
  // Whoever had the files until they were ours alone may have been killed since the first look.
  if (exclusive_ && writes_.Recover()) {
    CloseFiles();
    OpenFiles();
  }
}

void TDataTable::OpenBlobFile() {
  const int size = data_.GetBlobBlockSize();
  blob_.SetBlockSize(repairing_ ? std::max(size, LeastBlockSize) : size);
  if (repairing_ && !blob_.Exists()) {
    // The records are still there. With an empty file in its place they can be read, and it shows what is lost.
    TFileHandler empty;
    empty.FileName = blob_.FileName;
    empty.InMemory = in_memory_;
    empty.CreateFile();
    empty.Close();
    blob_made_ = true;
  }
  blob_.Open();
}

void TDataTable::CloseFiles() {
  writes_.Clear();
  locks_.End();
  for (TFileHandler* file : Files()) file->Close();
  if (std::exchange(blob_made_, false) && !written_) EngineFileList().DeleteFile(blob_.FileName, in_memory_);
}

void TDataTable::Close(bool discard) {
  if (!opened_) return;
  if (open_count_ > 0) --open_count_;
  if (open_count_ > 0 || transaction_) return;
  std::exception_ptr failure;
  try {
    if (exclusive_ && !(discard && temporary_)) FlushBuffers();
  } catch (...) {
    failure = std::current_exception();
  }
  CloseFiles();
  writes_.Leave();
  opened_ = index_recreated_ = written_ = false;
  if (failure) std::rethrow_exception(failure);
}

void TDataTable::IncUseCount() {
  if (!EngineFileList().KeepAlone(*data_.File(), true)) Raise(ENGINE_OSEACCES);
  ++use_count_;
}

void TDataTable::CreateTable(const TTableDefinition& definition, const TComplete& complete) {
  SetFileNames();
  writes_.Settle();
  // The files have other names until they are complete: a table that is there can be opened.
  const bool aside = IsLasting();
  const auto files = Files();
  for (std::size_t i = 0; i < files.size(); ++i) {
    files[i]->Writes = nullptr;
    if (aside) files[i]->FileName = PathOf(name_, NewExtensions[i]);
  }
  bool written = false;
  try {
    data_.NewHeader(definition.Properties, definition.Fields);
    index_.CreateFile();
    index_.SetPrimaryIndex(definition.Primary);
    for (const TIndexDesc& index : definition.Secondary) index_.AddSecondaryIndex(index);
    if (definition.Text.FieldCount > 0) {
      TIndexDesc text = index_.GetIndexDesc(TextIndex);
      text.FieldCount = definition.Text.FieldCount;
      text.FieldNumbers = definition.Text.FieldNumbers;
      index_.SetIndexDesc(TextIndex, text);
    }
    if (HasBlobs()) {
      blob_.SetBlockSize(data_.GetBlobBlockSize());
      blob_.CreateFile();
    }
    if (complete) complete(*this);
    WriteCaches({.DataHeader = true, .IndexHeader = true, .BlobHeader = true});
    written = true;
    CloseFiles();
    // An older table goes before the new one gets its name. If the program is killed in between, there is neither.
    if (aside) MoveFiles(name_, TableExtensions);
  } catch (...) {
    const int error = GetOSLastError();
    std::vector<std::string> made;  // a temporary one that could not be is another program's
    for (const TFileHandler* file : files)
      if (written || !temporary_ || file->IsOpen()) made.push_back(file->FileName);
    CloseFiles();
    for (const std::string& file : made) EngineFileList().DeleteFile(file, in_memory_);
    SetOSLastError(error);
    try {
      throw;
    } catch (const EEngineError& failure) {
      // Nobody knows the names that the files have until they are complete.
      const auto is_of = [&](const char* extension) { return failure.TableName.ends_with(extension); };
      if (std::none_of(NewExtensions.begin(), NewExtensions.end(), is_of)) throw;
      RaiseTableError(static_cast<std::uint16_t>(failure.ErrorCode), PathOf(name_, ".DAT"), GetDatabaseName());
    }
  }
}

bool TDataTable::Exists() const { return EngineFileExists(PathOf(name_, ".DAT"), in_memory_); }

void TDataTable::DeleteTable() {
  SetFileNames();
  writes_.Settle();
  data_.DeleteFile();
  for (TFileHandler* file : {static_cast<TFileHandler*>(&index_), static_cast<TFileHandler*>(&blob_)})
    if (file->Exists()) file->DeleteFile();
}

void TDataTable::RenameTable(const std::string& new_name, bool as_backup) {
  SetFileNames();
  writes_.Settle();
  const std::string name = RemoveFileExt(new_name, ".DAT");
  if (!as_backup && EngineFileExists(PathOf(name, ".DAT"), in_memory_))
    RaiseTableError(ENGINE_TABLEEXISTS, name, GetDatabaseName());
  MoveFiles(name, as_backup ? BackupExtensions : TableExtensions);
}

// Gives the closed files new names. ".DAT" makes a table and gets its name in one step; until then the others have both
// names. So whoever is stopped anywhere leaves the whole table, under the old name or under the new one.
void TDataTable::MoveFiles(const std::string& name, const TExtensions& extensions) {
  const auto files = Files();
  const auto target = [&](std::size_t i) { return PathOf(name, extensions[i]); };
  const auto must = [&](int result) {
    if (result < 0) Raise(-result);
  };
  // What has a new name goes, ".DAT" first. But where this table misses a file, the one there may be its own: earlier
  // versions moved the files one by one.
  for (std::size_t i = files.size(); i-- > 0;)
    if (files[i]->Exists() && EngineFileExists(target(i), in_memory_))
      must(EngineFileList().DeleteFile(target(i), in_memory_));

  std::vector<std::size_t> moved;
  try {
    for (std::size_t i = 0; i < files.size(); ++i) {
      if (!files[i]->Exists()) continue;
      if (IsLasting()) {  // what they replace may be deleted next: their contents must be on the disk
        TFileHandler file;
        file.FileName = files[i]->FileName;
        file.Open();
        file.Flush();
      }
      must(files[i] != &data_ && !in_memory_ ? EngineFileList().GiveFileName(files[i]->FileName, target(i))
                                             : EngineFileList().RenameFile(files[i]->FileName, in_memory_, target(i)));
      moved.push_back(i);
    }
  } catch (...) {
    const int error = GetOSLastError();
    for (; !moved.empty(); moved.pop_back()) {
      const std::size_t i = moved.back();
      in_memory_ ? EngineFileList().RenameFile(target(i), true, files[i]->FileName)
                 : EngineFileList().DeleteFile(target(i), false);
    }
    SetOSLastError(error);
    throw;
  }
  if (IsLasting()) FlushOSFolder(FindOSPath(target(files.size() - 1)));
  for (const std::size_t i : moved) {
    if (files[i] != &data_ && !in_memory_) EngineFileList().DeleteFile(files[i]->FileName, false);
    files[i]->FileName = target(i);
  }
}

void TDataTable::EmptyTable() {
  data_.EmptyFile();
  index_.EmptyFile();
  if (HasBlobs()) blob_.EmptyFile();
  DiscardBuffers(true, false);
  FlushBuffers({.DataHeader = true, .IndexHeader = true, .BlobHeader = true});
}

void TDataTable::EmptyIndexFile() {
  index_.EmptyFile();
  index_.DropPages(false);
}

void TDataTable::BackupIndexFile() {
  FlushBuffers();
  index_.CopyTo(PathOf(name_, ".IBK"));
}

void TDataTable::RestoreIndexFile(bool keep_current, bool delete_backup) {
  const std::string backup = PathOf(name_, ".IBK");
  if (!keep_current) {
    index_.DropPages(false);
    index_.CopyFrom(backup);
    index_.ReadHeader();
    FlushBuffers({.IndexHeader = true});
  }
  if (delete_backup && EngineFileExists(backup, in_memory_)) EngineFileList().DeleteFile(backup, in_memory_);
}

void TDataTable::CheckHeaders() {
  struct TLock {  // others may be about to write
    TDataTable& Table;
    const bool WasHeld = Table.locks_.State() == TTableLocks::lsReading;
    explicit TLock(TDataTable& table) : Table(table) { Table.ReadLock(); }
    ~TLock() {
      if (!WasHeld) Table.ReadUnlock();
    }
  } lock(*this);
  data_.CheckHeader();
  if (!index_recreated_) index_.CheckHeader();
  if (HasBlobs()) blob_.CheckHeader();
}

TDataTable::THeadersOK TDataTable::VerifyRepairHeaders(TStorageCursor& cursor, bool verify_only) {
  THeadersOK ok;
  ok.Data = data_.VerifyRepairHeader(cursor, verify_only);
  ok.Index = index_.VerifyRepairHeader(cursor, verify_only);
  ok.Blob = !HasBlobs() || blob_.VerifyRepairHeader(cursor, verify_only);
  if (HasBlobs() && !verify_only) data_.SetBlobBlockSize(blob_.GetBlockSize());
  return ok;
}

// --- Caches --------------------------------------------------------------------------------------------------------

bool TDataTable::KeepsChanges() const { return transaction_ || locks_.State() == TTableLocks::lsWriting || journaled_; }

// The data header is written with everything else: its change counter alone then tells others that something is new.
void TDataTable::WriteCaches(const TFlush& what) {
  bool written = data_.WriteDirtyRecords();
  written = data_.WriteDescriptors() || written;
  written = index_.WriteDirtyPages(false) || written;
  written = index_.WriteHeader(what.IndexHeader) || written;
  if (HasBlobs()) {
    written = blob_.WriteDirtyBlocks() || written;
    written = blob_.WriteHeader(what.BlobHeader) || written;
  }
  data_.WriteHeader(what.DataHeader || written);
}

void TDataTable::TrimCaches() {
  data_.TrimCache();
  index_.TrimPageCaches();
  if (HasBlobs()) blob_.TrimCache();
}

void TDataTable::MarkHeaders(const TFlush& what) {
  if (what.DataHeader) data_.MarkHeaderChanged();
  if (what.IndexHeader) index_.MarkHeaderChanged();
  if (what.BlobHeader && HasBlobs()) blob_.MarkHeaderChanged();
  ++change_count_;
}

void TDataTable::DropWrites() {
  writes_.Clear();
  DiscardBuffers(false, true);
}

std::int64_t TDataTable::GetContentSize() {
  return std::int64_t{data_.GetPhysicalRecordCount()} * data_.GetRecordSize() +
         std::int64_t{index_.GetPageCount()} * PageSize +
         (HasBlobs() ? std::int64_t{blob_.GetLastBlockNo()} * blob_.GetBlockSize() : 0);
}

void TDataTable::SetSaved() {
  saved_size_ = GetContentSize();
  waiting_changes_ = 0;
}

void TDataTable::FlushBuffers(const TFlush& what) {
  if (!opened_ || read_only_) return;
  flushed_ = true;
  if (transaction_) return MarkHeaders(what);
  const bool force = what.ForceFlush || directory_.Settings().ForceBufferFlush;
  try {
    WriteCaches(what);
    if (journaled_) {
      TTableWrites* const writes[] = {&writes_};
      SaveWrites(writes, force);
    } else if (force && !temporary_) {
      for (TFileHandler* file : Files()) file->Flush();
    }
  } catch (...) {
    unsure_ = true;
    if (!exclusive_) DropWrites();
    throw;
  }
  ++change_count_;
  SetSaved();
  if (what.Trim) TrimCaches();
}

void TDataTable::MarkHeadersChanged(bool data, bool index, bool blob) {
  MarkHeaders({.DataHeader = data, .IndexHeader = index, .BlobHeader = blob});
  if (!exclusive_ || transaction_ || !journaled_) return;
  const std::int64_t size = GetContentSize();
  const int most = size <= SmallTable ? MaxWaitingInSmallTable : MaxWaitingChanges;
  if (++waiting_changes_ >= most || size - saved_size_ >= MaxWaitingSize) FlushBuffers({.Trim = true});
}

void TDataTable::DiscardBuffers(bool trim, bool reread) {
  data_.DropCachedRecords();
  index_.DropPages(false);
  if (HasBlobs()) blob_.DropCachedBlocks();
  if (trim) TrimCaches();
  if (reread) {
    data_.ReadHeader();
    data_.ReadDescriptors();
    index_.ReadHeader();
    if (HasBlobs()) blob_.ReadHeader();
  }
  ++change_count_;
}

// Called whenever a lock was taken. What a killed program has left half written is put back before anything is read.
bool TDataTable::CheckForChanges() {
  unsure_ = writes_.Recover() || unsure_ || data_.RefreshHeader();
  if (!unsure_) return false;
  ++others_changes_;
  writes_.Forget();
  DiscardBuffers(false, true);
  unsure_ = false;  // if a header could not be read, the next lock tries again
  return true;
}

// --- Locks and transactions ----------------------------------------------------------------------------------------

bool TDataTable::WriteLock() {
  if (locks_.State() != TTableLocks::lsWriting) flushed_ = false;
  return locks_.WriteLock();
}

void TDataTable::WriteUnlock() {
  if (locks_.State() != TTableLocks::lsWriting) return;
  if (!flushed_) {
    // The operation has failed before its flush. When it had changed nothing, the caches are good.
    try {
      if (journaled_) WriteCaches({});
      if (!journaled_ || !writes_.IsEmpty()) DropWrites();
    } catch (const std::exception&) {
      unsure_ = true;
    }
  }
  locks_.WriteUnlock();
}

void TDataTable::StartTransaction() {
  if (transaction_ || read_only_ || !opened_) return;
  if (exclusive_) FlushBuffers();
  index_.WriteDirtyPages(true);
  locks_.BeginTransactionLock();
  transaction_ = true;
}

void TDataTable::EndTransaction() {
  transaction_ = false;
  locks_.EndTransactionLock();
  // Others may open the files again, unless a cursor still has the table to itself.
  if (use_count_ == 0) EngineFileList().KeepAlone(*data_.File(), false);
}

void TDataTable::Rollback() {
  if (!transaction_) return;
  std::exception_ptr failure;
  try {
    writes_.Clear();
    DiscardBuffers(true, true);
    index_.DropPages(true);
    ++others_changes_;  // temporary indexes are as before the transaction, and may not know what others did before it
  } catch (...) {
    unsure_ = true;
    failure = std::current_exception();
  }
  EndTransaction();
  if (failure) std::rethrow_exception(failure);
}

void StartTransactions(std::vector<TDataTable*> tables) {
  // Tables are locked in one order everywhere, so that two programs never wait for each other.
  const auto by_name = [](const TDataTable* a, const TDataTable* b) { return a->GetTableName() < b->GetTableName(); };
  std::sort(tables.begin(), tables.end(), by_name);
  std::size_t started = 0;
  try {
    for (; started < tables.size(); ++started) tables[started]->StartTransaction();
  } catch (...) {
    while (started > 0) tables[--started]->Rollback();
    throw;
  }
}

void CommitTables(const std::vector<TDataTable*>& all, bool end_transaction, bool force_flush) {
  std::vector<TDataTable*> tables;
  for (TDataTable* table : all)
    if (table->transaction_) tables.push_back(table);
  if (tables.empty()) return;

  // All tables at once: whoever holds some while it waits for others may wait for somebody who does the same.
  const TDataTable* busy = nullptr;
  const auto try_lock = [&] {
    for (std::size_t locked = 0; locked < tables.size(); ++locked) {
      if (tables[locked]->locks_.LockForCommit()) continue;
      busy = tables[locked];
      while (locked > 0) tables[--locked]->locks_.EndCommit(false);
      return false;
    }
    return true;
  };
  if (!TryPatiently(try_lock)) busy->Raise(ENGINE_LOCKTIMEOUT);

  try {
    std::vector<TTableWrites*> writes;
    for (TDataTable* table : tables) {
      table->WriteCaches({});
      table->index_.WriteDirtyPages(true);
      if (table->journaled_) writes.push_back(&table->writes_);
    }
    SaveWrites(writes, force_flush || tables.front()->directory_.Settings().ForceBufferFlush);
  } catch (...) {
    // The changes still wait, in what the tables are about to write: for another try, or for the rollback.
    for (TDataTable* table : tables) {
      table->locks_.EndCommit(false);
      table->unsure_ = true;
    }
    throw;
  }

  for (TDataTable* table : tables) {
    ++table->change_count_;
    table->SetSaved();
    if (end_transaction) {
      table->TrimCaches();
      table->EndTransaction();
    } else {
      table->locks_.EndCommit(true);
    }
  }
}
