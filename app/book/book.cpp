#include "app/book/book.h"

#include <filesystem>

#include "app/book/quiet.h"
#include "app/book/texts.h"
#include "db/cursor/local_cursor.h"
#include "db/storage/abstract_file.h"
#include "db/values/engine_error.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/data/guards.h"

PUBLISHED(TBook) {
  COMPONENTS(Database, UserTable, JournalTable, PhotoTable, ShowTable, ClassTable, ResultsTable, UserShowTable,
             HorsesTable, JudgesTable, PointSystemsTable, CostCategoriesTable, UserCostsTable, VisitTable,
             VisitResultsTable, VisitCostsTable, PointQuery, PointQuery2, MoneyQuery, ClassFeeQuery, ShowCostsQuery,
             UserTableUser, UserTableUserNum, UserTablePassword, UserTableWantPassword, UserTablePasswordHash,
             JournalTableDate, JournalTableMemo, PhotoTablePhoto, ShowTableShow, ShowTableShowNum, ResultsTableAutoInc,
             ResultsTableDudidNum, ResultsTablePlace, ResultsTableNumRiders, ResultsTablePointSystemNum,
             ResultsTablePrizeMoney, ResultsTableClassFee, ResultsTableClassPoints, ResultsTableDudidName,
             UserShowTableUserNum, UserShowTableDate, UserShowTableShowNum, UserShowTableOneJudgePerClass,
             HorsesTableDudid, JudgesTableJudge, PointSystemsTablePointSystem, PointSystemsTableCanDelete,
             CostCategoriesTableCategory, CostCategoriesTableUsedNum, CostCategoriesTableCanDelete);
  HANDLERS(DatabaseBeforeConnect, UserTableAfterInsert, UserDataSourceDataChange, UserShowDataSourceDataChange,
           UserRowNew, VisitRowNew, PointQueryCalcFields);
}

namespace {

// How long one waits for another copy of the program, in milliseconds. Its changes take a few of them.
constexpr int Patience = 1500;

void Limit(TmeEngineTable& table, const TVariants& start, const TVariants& end) {
  if (table.State() == dsBrowse) table.SetRange(start, end);
}

// What a window has left in a table is stored if it can be.
void FinishEdit(TDataSet& table) {
  try {
    if (table.Active()) table.CheckBrowseMode();
  } catch (const std::exception&) {
    table.Cancel();
    throw;
  }
}

bool MayWrite(const std::string& file) {
  try {
    const TFileStream open(file, fmOpenReadWrite);
    return true;
  } catch (const EFileError&) {
    return false;
  }
}

}  // namespace

TBook::TBook(TComponent* owner) : TComponent(owner) {}
TBook::~TBook() = default;

void TBook::Loaded() {
  inherited::Loaded();
  MakeFields();
  // What is being written outlasts a disk that is taken away.
  for (TMemoryDataSet* table : {VisitTable, VisitResultsTable, VisitCostsTable}) table->DoesWithoutNames = true;
  for (TmeEngineTable* table : Tables()) {
    table->BeforeEdit = {this, &TBook::TableBeforeEdit};
    table->OnEditError = table->OnPostError = table->OnDeleteError = {this, &TBook::TableError};
  }
}

void TBook::MakeFields() {
  for (TmeEngineTable* table : Tables())
    for (int i = 0; i < table->FieldDefs().Count(); ++i) {
      const TFieldDef& def = table->FieldDefs()[i];
      if (table->FindField(def.Name)) continue;
      TField* field = NewField(def.DataType, this);
      field->SetName(table->Name() + def.Name);
      field->SetFieldName(def.Name);
      field->SetSize(def.Size);
      field->SetRequired(def.Required);
      field->SetDataSet(table);
      field->SetIndex(i);
      ClassType().SetComponent(*this, field->Name(), field);
    }
}

void TBook::BeforeDestruction() {
  if (!Database) return;
  ++quiet_;
  CloseAllTables();
  Database->Close();
  EngineErrorWords = {};
}

std::vector<TmeEngineTable*> TBook::Tables() const {
  std::vector<TmeEngineTable*> tables;
  for (TComponent* component : Components())
    if (auto* table = dynamic_cast<TmeEngineTable*>(component)) tables.push_back(table);
  return tables;
}

std::vector<TmeEngineTable*> TBook::TablesOfUsers() const {
  std::vector<TmeEngineTable*> tables = Tables();
  std::erase_if(tables, [this](auto* table) { return table == UserTable || !table->FindField("UserNum"); });
  return tables;
}

// --- Opening ---------------------------------------------------------------------------------------------------------

void TBook::OpenBook(const std::string& folder) {
  LockPatience = Patience;
  EngineErrorWords = {};  // nobody can choose a repair from a menu yet
  // The book's tables have no passwords: one that asks for it is damaged.
  GetDefaultSession().OnPassword = [](TObject*, bool& again) { again = false; };
  GetDefaultSession().SetStrictChangeDetection(true);  // every copy of the program shows what the others have written
  GetDefaultSession().SetForceBufferFlush(true);       // what is saved outlasts a power cut, also when it is one entry
  GetDefaultSession().SetLockProtocol(lpOptimistic);   // nobody waits for a window that somebody has left open
  CloseAllTables();
  Database->Close();
  folder_ = folder;
  Database->Open();
  GetDefaultSession().SetPrivateDir(folder);
  readers_ = std::make_unique<TReaders>(folder);
  WithBookLocked([&] { OwnFiles(); });            // who starts at the same moment must not open what is being replaced
  readers_ = std::make_unique<TReaders>(folder);  // its own file may be another one now
  RemoveWorkFiles();
  {
    const TQuiet quiet(*this);
    OpenAllTables();
    UserTable->First();
    LimitToUser();  // a damaged row raises here, as any other damage that is found at the start
    FillUsersMenu();
  }
  SpeakPlainly();
}

std::vector<std::string> TBook::Files() const {
  std::vector<std::string> files = {"Changes.journal", "Repair.MRK"};
  for (const TmeEngineTable* table : Tables())
    for (const char* extension : {".DAT", ".IDX", ".BLB"}) files.push_back(table->TableName() + extension);
  files.push_back("Readers.TXT");  // last, for it has the book's lock: who finds a new one finds the others new, too
  for (std::string& file : files) file = NativeName(IncludeTrailingSeparator(folder_) + file);
  return files;
}

// A file that came from somebody else may be a link to anything, or have another name elsewhere, and what is written
// here would stand there too. Nor may a pipe keep its reader waiting for ever. What came from a CD, or was brought back
// by the system's own user, may only be read. So each file becomes the book's own, as far as the folder allows.
void TBook::OwnFiles() const {
  if (!readers_->Others().empty()) return;
  std::error_code error;
  const auto allow = [&](const std::string& name) {
    std::filesystem::permissions(name, std::filesystem::perms::owner_write, std::filesystem::perm_options::add, error);
  };
  const auto is_plain = [](const std::string& name) {
    return is_regular_file(std::filesystem::symlink_status(name)) && std::filesystem::hard_link_count(name) == 1;
  };
  allow(folder_);
  Quietly([&] {  // also the settings, and pages that wait for their rider
    for (const auto& file : std::filesystem::directory_iterator(folder_))
      if (is_plain(file.path())) allow(file.path());
  });
  const bool is_own_folder = IsOwnFolder(folder_);
  for (const std::string& file : Files()) {
    if (std::filesystem::is_symlink(file, error) && !std::filesystem::exists(file, error))  // its disk may just be away
      DatabaseError(Format(LoadStr(txLinkLeadsNowhere), file));
    Quietly([&] {  // where nobody may write, or there is no room
      const auto status = std::filesystem::symlink_status(file);
      if (!exists(status) || is_directory(status)) return;
      if (!FileExists(file)) return void(DeleteFile(file));
      if (MayWrite(file) ? is_plain(file) : !is_own_folder) return;
      CopyFile(file, file + ".own");
      using std::filesystem::perms;  // whoever else was let in goes on
      const perms allowed = std::filesystem::status(file).permissions() & perms::all;
      std::filesystem::permissions(file + ".own", allowed | perms::owner_write, error);
      std::filesystem::rename(file + ".own", file);
    });
  }
}

void TBook::DatabaseBeforeConnect(TObject*) {
  // A book may lie elsewhere, behind a link. But a link that came from somebody else may lead to any folder.
  const auto has = [this](const char* name) { return FileExists(IncludeTrailingSeparator(folder_) + name); };
  if (LeadsOutside(folder_.substr(0, folder_.find_last_not_of('/') + 1)) && DirectoryExists(folder_) &&
      !has("Users.DAT") && !has("Readers.TXT") && !ListFolder(folder_).empty())
    DatabaseError(Format(LoadStr(txNoBookThere), folder_));
  ForceDirectories(folder_);
  Database->SetDirectory(folder_);
}

// What becomes of a table when the book is opened:
//
//   sound     It is opened.
//   missing   It is made, with its default rows. But a book that should have it has lost it: that is damage.
//   older     Its header says so. It gets the fields that it lacks. When all tables are open, its rows get the values
//             that these need, and last of all the header gets today's version (table_upgrade.cpp).
//   damaged   Any step raises, here or in a window later. Nothing has gone then, for the book may just be being copied
//             here. The program asks, repairs each table (repair.cpp), and opens them again.
//
// Whatever is cut off is done again at the next start.
void TBook::OpenAllTables() {
  const TQuiet quiet(*this);
  WithBookLocked([&] {
    for (TmeEngineTable* table : Tables())
      OrRepair(*table, [&] {
        if (IsLost(*table)) RaiseTableError(ENGINE_OSENOENT, table->TableName(), folder_);
        OpenTable(*table);
      });
    const bool is_repaired = FileExists(RepairMark()) && CanWrite(), is_older = std::ranges::any_of(Tables(), IsOlder);
    OrRepair(*UserTable, [&] {
      InsertDefaultRows();
      DeleteLeftovers(is_repaired);
      if (is_repaired || is_older) RestoreReferences(is_repaired);
      ApplyUpgradeFixes();  // last: a row without a name could not be stored
    });
    if (is_repaired) DeleteFile(RepairMark());
    if (is_older) FinishUpgrade();
  });
  RemoveWorkFiles();
}

// An index without its rows tells that. A new book has no riders yet, and older versions had fewer tables.
bool TBook::IsLost(TmeEngineTable& table) const {
  if (table.GetExists()) return false;
  if (FileExists(IncludeTrailingSeparator(folder_) + table.TableName() + ".IDX")) return true;
  if (&table == UserTable) return std::ranges::any_of(Tables(), [](auto* other) { return other->GetExists(); });
  return !IsOlder(UserTable) && UserTable->RecordCount() > 0;
}

void TBook::OpenTable(TmeEngineTable& table) {
  if (IsOlder(&table)) UpgradeTable(table);
  table.OpenUp();
  // A folder that is kept in step with another computer may bring back an older copy of a file. Beside a newer one it
  // hides rows, and nobody would hear of it.
  auto* cursor = dynamic_cast<TLocalCursor*>(table.Handle());
  if (cursor && CanWrite() && !cursor->IndexesKnowAllRecords())
    RaiseTableError(ENGINE_INDEXCORRUPT, table.TableName(), table.DatabaseName());
}

// Opening and upgrade may fail in any way on a damaged table. What no other reader and no full disk explains asks for a
// repair, also EBookGone: nobody else deletes rows then.
void TBook::OrRepair(const TmeEngineTable& table, const std::function<void()>& work) const {
  try {
    InPlainWords(work);
  } catch (const EBookError&) {
    throw;
  } catch (const EDatabaseError& error) {
    if (NeedsRepair(error)) throw;
    RaiseTableError(ENGINE_FILECORRUPT, table.TableName(), folder_);
  }
}

void TBook::CloseAllTables() {
  const TQuiet quiet(*this);
  for (TmeEngineTable* table : Tables()) table->Close();
}

void TBook::FillUsersMenu() {
  const TQuiet quiet(*this);
  for (UserTable->First(); !UserTable->Eof(); UserTable->Next()) {
    // Without a name there was never anybody.
    if (UserTableUser->IsNull() && CanWrite()) RaiseTableError(ENGINE_FILECORRUPT, UserTable->TableName(), folder_);
    if (Window) Window->ListUser();
  }
  UserTable->First();
}

bool TBook::AllTablesInBrowseMode() const {
  if (editing_visit_) return false;
  for (const TmeEngineTable* table : Tables())
    if (table->State() != dsBrowse) return false;
  return true;
}

void TBook::UserTableAfterInsert(TDataSet*) { UserTableWantPassword->SetAsBoolean(true); }
void TBook::UserRowNew(TDataSet* row) { row->FieldByName("UserNum").SetAsInteger(user_num_); }

// --- The current user and visit --------------------------------------------------------------------------------------

void TBook::UserDataSourceDataChange(TObject*, TField* field) {
  if (field || quiet_ > 0 || UserTable->State() != dsBrowse || UserNum() == user_num_) return;
  // Where another copy of the program has deleted the user, the next one must not take over the windows.
  if (user_num_ != 0 && UserTable->Lookup("UserNum", {user_num_}, "User").empty()) ReaderGone();
  LimitToUser();
}

void TBook::UserShowDataSourceDataChange(TObject*, TField* field) {
  if (!field && quiet_ == 0) LimitToVisit();
}

void TBook::LimitToUser() {
  if (UserTable->State() != dsBrowse) return;
  const int before = std::exchange(user_num_, UserNum());
  if (before != user_num_)
    for (TmeEngineTable* table : TablesOfUsers()) FinishEdit(*table);
  TFirstError errors;  // where one table is damaged, the others still show nobody else's rows
  {
    const TMeanwhile quiet(quiet_, quiet_ + 1);
    for (TmeEngineTable* table : TablesOfUsers())
      if (table != ResultsTable && table != UserCostsTable)  // they show one visit
        errors([&] { Limit(*table, {user_num_}, {user_num_}); });
  }
  errors([&] { LimitToVisit(); });
  errors.Raise();
}

void TBook::LimitToVisit() {
  if (UserShowTable->State() != dsBrowse) return;
  const TVariants visit = {UserShowTableUserNum->AsInteger(), TVariant::OfDate(UserShowTableDate->AsDateTime())};
  TFirstError errors;
  errors([&] { Limit(*ResultsTable, visit, visit); });
  errors([&] { Limit(*UserCostsTable, visit, visit); });
  const TVariants show = {UserShowTableShowNum->AsInteger()};
  if (ShowTable->IndexName() == "ShowIndex") errors([&] { Limit(*ShowTable, show, show); });  // else a window lists all
  errors.Raise();
}

TBook::TPlace TBook::Place() const {
  TPlace place;
  if (UserTable->Active()) place.User = UserNum();
  if (UserShowTable->Active()) place.Visit = UserShowTableDate->AsDateTime();
  return place;
}

void TBook::GoTo(const TPlace& place) {
  // Where another copy of the program has deleted the user, the next one must not take over the windows.
  if (place.User != 0 && !FindUser(place.User)) ReaderGone();
  LimitToUser();
  UserShowTable->FindKey({user_num_, TVariant::OfDate(place.Visit)});
}

// --- Changes ---------------------------------------------------------------------------------------------------------

TBook::TQuiet::TQuiet(TBook& book) : book_(book) {
  ++book_.quiet_;
  for (TmeEngineTable* table : book_.Tables()) tables_.emplace_back(*table);
}

TBook::TQuiet::~TQuiet() {
  const auto limit = [&] { book_.LimitToUser(); };
  if (book_.quiet_ == 1) {
    if (std::uncaught_exceptions() > 0)
      Quietly(limit);
    else
      Reported(limit);
  }
  tables_.clear();
  --book_.quiet_;
}

void TBook::WithBookLocked(const std::function<void()>& work) {
  struct TLock {
    TReaders* Readers;
    ~TLock() {
      if (Readers) Readers->UnlockBook();
    }
  };
  if (readers_ && !readers_->LockBook()) RaiseBusy();
  const TLock lock{readers_.get()};
  InPlainWords(work);
}

void TBook::Change(const std::function<void()>& work) {
  CheckCanWrite();
  const TQuiet quiet(*this);
  const TPlace place = Place();
  if (readers_) readers_->SetName(Reader());
  std::vector<TmeEngineTable*> tables = Tables();  // but not those in which somebody is writing
  std::erase_if(tables, [](const TmeEngineTable* table) { return table->State() != dsBrowse; });
  try {
    InPlainWords([&] {
      Database->StartTransaction();
      work();
      Database->Commit();
    });
  } catch (...) {
    for (TmeEngineTable* table : tables) Quietly([&] { table->Cancel(); });
    if (Database->InTransaction()) Quietly([&] { Database->Rollback(); });
    for (TmeEngineTable* table : tables) Quietly([&] { table->Refresh(); });
    Quietly([&] { GoTo(place); });
    throw;
  }
}

bool TBook::IsBusy(int code) {
  return code == ENGINE_LOCKED || code == ENGINE_LOCKTIMEOUT || code == ENGINE_RECLOCKFAILED ||
         code == ENGINE_NEEDEXCLACCESS;
}

void TBook::Explain(const std::exception& error) const {
  const auto* engine = dynamic_cast<const EEngineError*>(&error);
  if (engine && IsBusy(engine->ErrorCode)) RaiseBusy();
  switch (engine ? engine->ErrorCode : 0) {
    case ENGINE_OSEACCES:
      if (readers_ && !readers_->Others().empty()) RaiseBusy();
      [[fallthrough]];
    case ENGINE_WRITEERR:
    case ENGINE_OSUNKNOWN:  // no room for another file
    case ENGINE_FILENOACCESS: RaiseNotWritten();
    case ENGINE_OSEMFILE:  // the system has no more files or memory to give, which says nothing about the table
    case ENGINE_OSENOMEM: throw EBookError(error.what());
    case ENGINE_KEYORRECDELETED:
    case ENGINE_NOCURRREC:
    case ENGINE_BOF:
    case ENGINE_EOF: throw EBookGone(LoadStr(txRowChanged));
    default: return;
  }
}

// A visit goes into many tables, and one that cannot be written would refuse it at the end.
bool TBook::CanWrite() const {
  return std::ranges::all_of(Tables(), [](auto* table) { return !table->Active() || table->CanModify(); });
}

void TBook::CheckCanWrite() const {
  if (!CanWrite()) RaiseNotWritten();
}

void TBook::RaiseNotWritten() const { throw EBookError(Format(LoadStr(txNotWritten), folder_)); }

void TBook::RaiseBusy() const { throw EBookBusy(BusyWords()); }

std::string TBook::BusyWords() const {
  std::string names;
  for (const std::string& name : readers_ ? readers_->Others() : std::vector<std::string>()) {
    if (name == Reader()) return LoadStr(txBookBusy);  // the own name would tell nothing
    if (!name.empty()) names += (names.empty() ? "" : ", ") + name;
  }
  return names.empty() ? LoadStr(txBookBusy) : Format(LoadStr(txBookBusyWith), names);
}

void TBook::InPlainWords(const std::function<void()>& work) const {
  try {
    work();
  } catch (const EEngineError& error) {
    Explain(error);
    throw;
  }
}

void TBook::TableBeforeEdit(TDataSet*) {
  if (readers_) readers_->SetName(Reader());
}

void TBook::TableError(TDataSet*, EDatabaseError& error, TDataAction&) { Explain(error); }
