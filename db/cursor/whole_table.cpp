/*
 * Changes a table as a whole: in a transaction of its own, or by building new files elsewhere and
 * putting their contents into the table's files. Work tables are the place to build in, and delete
 * their files when they go. ReplaceContents fills all files through one journal where there is
 * one, and otherwise keeps copies to restore from. Sets of files are handled in the order of
 * FilesOf, which the lists of extensions must share.
 */
#include "db/cursor/whole_table.h"

#include <algorithm>
#include <cerrno>
#include <exception>
#include <list>
#include <span>
#include <vector>

#include "db/storage/file_list.h"
#include "db/storage/physical_file.h"
#include "db/values/engine_error.h"

TWholeTableChange::TWholeTableChange(TDataTable& table) : table_(table) {
  // When this throws, the destructor does not run, so the transaction already under way is not
  // rolled back.
  if (table.InTransaction()) RaiseTableError(ENGINE_OSEACCES, table.GetTableName(), table.GetDatabaseName());
  table_.StartTransaction();
}

TWholeTableChange::~TWholeTableChange() {
  if (committed_) return;
  try {
    table_.Rollback();
  } catch (const std::exception&) {  // the failure that has led here is raised
  }
  DropCachesAtClose(table_);
}

void TWholeTableChange::Commit() {
  CommitTables({&table_}, true, true);
  // Set only after the commit has succeeded. If it throws, the destructor still rolls back.
  committed_ = true;
}

// Only the close of an exclusive table writes: any other one has written at the end of each change.
void DropCachesAtClose(TDataTable& table) { table.SetExclusive(false); }

// --- Files ---------------------------------------------------------------------------------------------------------

namespace {

std::string WithExtension(const TFileHandler& file, const std::string& extension) {
  return file.FileName.substr(0, file.FileName.rfind('.')) + extension;
}

void DeleteIfThere(const std::string& name, bool in_memory) {
  const int result = EngineFileList().DeleteFile(name, in_memory);
  if (result >= 0) return;
  if (-result != ENGINE_OSENOENT) RaiseTableError(static_cast<std::uint16_t>(-result), name, {});
  if (!in_memory) DeleteOSFile(FindOSPath(name));  // a link to a missing file counts as missing, but takes the name
}

struct TRefilledFile {
  TAbstractFile *File, *Contents;
};

// Replaces contents where there is no journal: in memory, and in the system's folder for temporary files.
void RefillWithoutJournal(std::span<const TRefilledFile> files, const std::string& folder, bool in_memory) {
  // Deletes its file when the list goes, whether the refill has worked or not.
  struct TSaved : TFileHandler {
    ~TSaved() override {
      Close();
      EngineFileList().DeleteFile(FileName, InMemory);
    }
  };
  std::list<TSaved> saved;
  const auto must = [&](bool done) {
    if (!done) RaiseTableError(ENGINE_WRITEERR, files.front().File->Name, folder);
  };
  // All files are saved before the first is overwritten, so a failure up to here leaves the table
  // untouched.
  for (const auto& [file, contents] : files) {
    TSaved& copy = saved.emplace_back();
    copy.InMemory = in_memory;
    copy.CreateWorkFile(folder, ".TMP");
    must(CopyFileContents(*file, *copy.File()));
  }
  try {
    for (const auto& [file, contents] : files)
      must(CopyFileContents(*contents, *file) && file->SetSize(contents->GetSize()));
  } catch (const EEngineError&) {
    // The copies stand in the same order as the files. Every file is restored, even one not
    // reached yet, and is set to its old size because the new contents may have been longer.
    auto copy = saved.begin();
    for (const auto& [file, contents] : files) {
      CopyFileContents(*copy->File(), *file);
      file->SetSize(copy->GetSize());
      ++copy;
    }
    throw;
  }
}

}  // namespace

// ReplaceContents and KeepFilesAside index their extensions by this order, and files.back() has to
// be the data file.
TTableFiles FilesOf(TDataTable& table) { return {&table.Blob(), &table.Index(), &table.Data()}; }

static void CopyFile(const TFileHandler& file, const std::string& name) {
  TFileHandler copy;
  copy.FileName = name;
  copy.InMemory = file.InMemory;
  copy.MustBeNew = true;
  copy.CreateFile();
  if (CopyFileContents(*file.File(), *copy.File()) && copy.File()->Flush()) return;
  // Closing and deleting may change the system's last error, and KeepFilesAside decides by it.
  const int error = GetOSLastError();
  copy.Close();
  EngineFileList().DeleteFile(copy.FileName, copy.InMemory);
  SetOSLastError(error);
  RaiseTableError(ENGINE_WRITEERR, copy.FileName, {});
}

void CopyFilesAside(const TTableFiles& files, const TExtensions& extensions) {
  // The data file's copy is deleted first and made last. If the work is cut off, a copy of the
  // data file is never there without the others that belong to it.
  for (std::size_t i = files.size(); i-- > 0;)
    if (files[i]) DeleteIfThere(WithExtension(*files[i], extensions[i]), files[i]->InMemory);
  for (std::size_t i = 0; i < files.size(); ++i)
    if (files[i] && files[i]->IsOpen()) CopyFile(*files[i], WithExtension(*files[i], extensions[i]));
}

void KeepFilesAside(const TTableFiles& files) {
  const auto name = [&](std::size_t i, int number) {
    return WithExtension(*files[i], "~" + std::to_string(number) + BackupExtensions[i]);
  };
  const auto is_taken = [&](int number) {
    for (std::size_t i = 0; i < files.size(); ++i)
      if (EngineFileExists(name(i, number), files[i]->InMemory)) return true;
    return false;
  };
  // One number serves the whole set: if any one of its names is taken, as with "Notes~1", all
  // files move on to number 2.
  for (int number = 1;; ++number) {
    if (is_taken(number)) continue;
    std::size_t i = 0;
    try {
      for (; i < files.size(); ++i)
        if (files[i]->IsOpen()) CopyFile(*files[i], name(i, number));
      // Reached only when every open file has been copied under this number.
      return;
    } catch (const EEngineError&) {
      const int error = GetOSLastError();
      while (i-- > 0) EngineFileList().DeleteFile(name(i, number), files[i]->InMemory);  // else they fill a full disk
      SetOSLastError(error);
      if (error != EEXIST) throw;  // a link to a missing file has the name: the next number may be free
    }
  }
}

void ReplaceContents(const TStorageDirectory& directory, const std::string& table_name, const TTableFiles& files,
                     const TTableFiles& contents) {
  const bool in_memory = files.back()->InMemory;
  std::vector<TRefilledFile> refilled;
  // A list, because refilled points to files owned by these handlers, which must stay in place as
  // more are added.
  std::list<TFileHandler> made;
  try {
    for (std::size_t i = 0; i < files.size(); ++i) {
      // A file without new contents is left as it is.
      if (!contents[i]->IsOpen()) continue;
      TFileHandler* file = files[i];
      if (!file->IsOpen()) {
        file = &made.emplace_back();
        file->FileName = WithExtension(*files.back(), TableExtensions[i]);
        file->InMemory = in_memory;
        DeleteIfThere(file->FileName, in_memory);  // one may be left of another table, whose renaming was cut off
        file->CreateFile();
        if (!in_memory) FlushOSFolder(FindOSPath(file->FileName));  // the new data file needs it
      }
      refilled.push_back({file->File(), contents[i]->File()});
    }
    TTableWrites writes;
    // The files made above may be new and empty here, and the way without a journal saves and
    // restores them like the rest.
    if (in_memory || !writes.SetTable(directory.GetPath(), table_name))
      return RefillWithoutJournal(refilled, directory.GetPath(), in_memory);
    for (const auto& [file, new_contents] : refilled) writes.AddContents(*file, *new_contents);
    TTableWrites* const all[] = {&writes};
    // Nothing is written to the table's files before all new contents have been collected, so they
    // are replaced together.
    SaveWrites(all, true);
  } catch (...) {
    const int error = GetOSLastError();
    // Files that did not exist before are removed again, so a failed change does not leave the
    // table with an extra one.
    for (TFileHandler& file : made) {
      file.Close();
      EngineFileList().DeleteFile(file.FileName, in_memory);
    }
    SetOSLastError(error);
    throw;
  }
}

// --- Work tables ---------------------------------------------------------------------------------------------------

TWorkTable::TWorkTable(const TLocalCursor& model)
    : Cursor(model.IsInMemory()
                 ? model.Directory()
                 : model.Directory()->Session().OpenDatabase("", model.Directory()->Session().GetPrivateDir())) {
  Cursor.SetExclusive(true);
  Cursor.SetTemporary(true);
  Cursor.SetInMemory(model.IsInMemory());
  // On disk the work table lives in the session's private directory, in memory in the model's own.
  Cursor.SetTableName(Cursor.Directory()->GetTempTableName(model.IsInMemory()));
}

TWorkTable::~TWorkTable() {
  try {
    // An exception must not leave a destructor, and the files are to be deleted in any case.
    Cursor.CloseCursor(true);
  } catch (const std::exception&) {
  }
  for (const char* extension : TableExtensions)  // a file that cannot be deleted is in nobody's way
    EngineFileList().DeleteFile(Cursor.Directory()->GetPath() + Cursor.GetTableName() + extension, Cursor.IsInMemory());
}

void TWorkTable::Create(const TTableDesign& design) {
  for (int attempts = 0;; ++attempts) {
    try {
      Cursor.CreateTable(design, false);
      break;
    } catch (const EEngineError& error) {  // another program may have taken the name
      // Other errors are raised at once. A taken name is replaced by a fresh one up to 100 times,
      // and the 101st clash is raised.
      if (error.ErrorCode != ENGINE_TABLEEXISTS || attempts == 100) throw;
    }
    Cursor.SetTableName(Cursor.Directory()->GetTempTableName(Cursor.IsInMemory()));
  }
  // The caller gets the table open and ready to be filled.
  Cursor.OpenForMaintenance();
}
