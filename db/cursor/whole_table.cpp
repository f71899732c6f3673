#include "db/cursor/whole_table.h"

#include <algorithm>
#include <exception>
#include <list>
#include <vector>

#include "db/storage/engine_error.h"
#include "db/storage/file_list.h"
#include "db/storage/physical_file.h"

TWholeTableChange::TWholeTableChange(TDataTable& table) : table_(table) {
  if (table.InTransaction()) {
    SetOSLastError(0);
    RaiseTableError(ENGINE_OSEACCES, table.GetTableName(), table.GetDatabaseName());
  }
  table_.StartTransaction();
}

TWholeTableChange::~TWholeTableChange() {
  if (committed_) return;
  try {
    table_.Rollback();
  } catch (const std::exception&) {
  }
  table_.SetExclusive(false);  // its close would write what may still be in memory
}

void TWholeTableChange::Commit() {
  CommitTables({&table_}, true, true);
  committed_ = true;
}

// --- Files ---------------------------------------------------------------------------------------------------------

namespace {

std::string WithExtension(const TFileHandler& file, const char* extension) {
  return file.FileName.substr(0, file.FileName.rfind('.')) + extension;
}

void DeleteIfThere(const std::string& name, bool in_memory) {
  if (!EngineFileExists(name, in_memory)) return;
  if (const int result = EngineFileList().DeleteFile(name, in_memory); result < 0)
    RaiseTableError(static_cast<std::uint16_t>(-result), name, {});
}

// False: the disk refuses.
bool CopyContents(TAbstractFile& from, TAbstractFile& to) {
  std::vector<std::uint8_t> buffer(1 << 20);
  int count = 0;
  for (std::int64_t at = 0; (count = from.Read(at, buffer.data(), static_cast<int>(buffer.size()))) > 0; at += count)
    if (!to.Write(at, buffer.data(), count)) return false;
  return count == 0;
}

// A file as the journal of its table sees it. The journal keeps all that lies behind a new size; with the size 0, that
// is everything, and the new contents follow at once.
class TRefilledFile final : public TAbstractFile {
 public:
  TRefilledFile(TAbstractFile& file, TAbstractFile& contents)
      : TAbstractFile(file.Name), file_(file), contents_(contents) {}

  bool SetSize(std::int64_t size) override { return file_.SetSize(size) && CopyContents(contents_, file_); }
  bool Resize(std::int64_t size) { return file_.SetSize(size); }  // and no more

  int Read(std::int64_t position, void* buffer, int count) override { return file_.Read(position, buffer, count); }
  bool Write(std::int64_t position, const void* buffer, int count) override {
    return file_.Write(position, buffer, count);
  }
  std::int64_t GetSize() override { return file_.GetSize(); }
  bool Flush() override { return file_.Flush(); }

  int Open() override { return 0; }
  int CreateFile() override { return 0; }
  void Close() override {}
  int Rename(const std::string&) override { return 0; }
  int Delete() override { return 0; }

 private:
  TAbstractFile& file_;
  TAbstractFile& contents_;
};

// Where no journal is kept: in memory, and in the system's folder for everybody's work files.
void RefillWithoutJournal(std::list<TRefilledFile>& files, const std::string& folder, bool in_memory) {
  struct TSaved : TFileHandler {
    ~TSaved() override {
      Close();
      EngineFileList().DeleteFile(FileName, InMemory);
    }
  };
  std::list<TSaved> saved;
  const auto must = [&](bool done) { if (!done) RaiseTableError(ENGINE_WRITEERR, files.front().Name, folder); };
  for (TRefilledFile& file : files) {
    TSaved& copy = saved.emplace_back();
    copy.FileName = MakeUniqueFileName(folder, ".TMP", in_memory);
    copy.InMemory = in_memory;
    copy.CreateFile();
    must(CopyContents(file, *copy.File()));
  }
  try {
    for (TRefilledFile& file : files) must(file.SetSize(0));
  } catch (const EEngineError&) {
    auto copy = saved.begin();
    for (TRefilledFile& file : files) {
      CopyContents(*copy->File(), file);
      file.Resize(copy->GetSize());
      ++copy;
    }
    throw;
  }
}

}  // namespace

TTableFiles FilesOf(TDataTable& table) { return {&table.Blob(), &table.Index(), &table.Data()}; }

void CopyFilesAside(const TTableFiles& files, const TExtensions& extensions) {
  for (std::size_t i = files.size(); i-- > 0;)
    if (files[i]) DeleteIfThere(WithExtension(*files[i], extensions[i]), files[i]->InMemory);
  for (std::size_t i = 0; i < files.size(); ++i) {
    if (!files[i] || !files[i]->IsOpen()) continue;
    TFileHandler copy;
    copy.FileName = WithExtension(*files[i], extensions[i]);
    copy.InMemory = files[i]->InMemory;
    copy.CreateFile();
    if (CopyContents(*files[i]->File(), *copy.File()) && copy.File()->Flush()) continue;
    const int error = GetOSLastError();
    copy.Close();
    EngineFileList().DeleteFile(copy.FileName, copy.InMemory);
    SetOSLastError(error);
    RaiseTableError(ENGINE_WRITEERR, copy.FileName, {});
  }
}

void ReplaceContents(const TStorageDirectory& directory, const std::string& table_name, const TTableFiles& files,
                     const TTableFiles& contents) {
  const bool in_memory = files.back()->InMemory;
  std::list<TRefilledFile> refilled;
  std::list<TFileHandler> made;
  try {
    for (std::size_t i = 0; i < files.size(); ++i) {
      if (!contents[i]->IsOpen()) continue;
      TFileHandler* file = files[i];
      if (!file->IsOpen()) {
        file = &made.emplace_back();
        file->FileName = WithExtension(*files.back(), TableExtensions[i]);
        file->InMemory = in_memory;
        file->CreateFile();
        if (!in_memory) FlushOSFolder(FindOSPath(file->FileName));  // the data file will count on it
      }
      refilled.emplace_back(*file->File(), *contents[i]->File());
    }
    TTableWrites writes;
    if (in_memory || !writes.SetTable(directory.GetPath(), table_name))
      return RefillWithoutJournal(refilled, directory.GetPath(), in_memory);
    for (TRefilledFile& file : refilled) writes.AddSize(file, 0);
    TTableWrites* const all[] = {&writes};
    SaveWrites(all, true);
  } catch (...) {
    const int error = GetOSLastError();
    for (TFileHandler& file : made) {
      file.Close();
      EngineFileList().DeleteFile(file.FileName, in_memory);
    }
    SetOSLastError(error);
    throw;
  }
}

// --- Work tables ---------------------------------------------------------------------------------------------------

TWorkTable::TWorkTable(const TDataCursor& model)
    : Cursor(model.IsInMemory() ? model.Directory()
                                : model.Directory()->Session().OpenDatabase(
                                      "", model.Directory()->Session().GetPrivateDir())) {
  Cursor.SetExclusive(true);
  Cursor.SetTemporary(true);
  Cursor.SetInMemory(model.IsInMemory());
  Cursor.SetTableName(Cursor.Directory()->GetTempTableName(model.IsInMemory()));
}

TWorkTable::~TWorkTable() {
  try {
    Cursor.CloseCursor(true);
  } catch (const std::exception&) {
  }
  for (const char* extension : TableExtensions)  // what is not there, or can't go, is in nobody's way
    EngineFileList().DeleteFile(Cursor.Directory()->GetPath() + Cursor.GetTableName() + extension, Cursor.IsInMemory());
}

void TWorkTable::Create(const TTableDesign& design) {
  for (int attempts = 0;; ++attempts) {
    try {
      Cursor.CreateTable(design, false);
      break;
    } catch (const EEngineError& error) {  // another program may have been faster
      if (error.ErrorCode != ENGINE_TABLEEXISTS || attempts == 100) throw;
    }
    Cursor.SetTableName(Cursor.Directory()->GetTempTableName(Cursor.IsInMemory()));
  }
  Cursor.OpenForMaintenance();
}
