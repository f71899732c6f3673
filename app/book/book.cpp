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
  COMPONENT(Database);
  COMPONENT(UserTable);
  COMPONENT(JournalTable);
  COMPONENT(PhotoTable);
  COMPONENT(ShowTable);
  COMPONENT(ClassTable);
  COMPONENT(ResultsTable);
  COMPONENT(UserShowTable);
  COMPONENT(HorsesTable);
  COMPONENT(JudgesTable);
  COMPONENT(PointSystemsTable);
  COMPONENT(CostCategoriesTable);
  COMPONENT(UserCostsTable);
  COMPONENT(VisitTable);
  COMPONENT(VisitResultsTable);
  COMPONENT(VisitCostsTable);
  COMPONENT(PointQuery);
  COMPONENT(PointQuery2);
  COMPONENT(MoneyQuery);
  COMPONENT(ClassFeeQuery);
  COMPONENT(ShowCostsQuery);
  COMPONENT(UserDataSource);
  COMPONENT(JournalDataSource);
  COMPONENT(UserShowDataSource);
  COMPONENT(UserTableUser);
  COMPONENT(UserTableUserNum);
  COMPONENT(UserTablePassword);
  COMPONENT(UserTableWantPassword);
  COMPONENT(UserTablePasswordHash);
  COMPONENT(JournalTableUserNum);
  COMPONENT(JournalTableDate);
  COMPONENT(JournalTableMemo);
  COMPONENT(PhotoTableUserNum);
  COMPONENT(PhotoTableDesc);
  COMPONENT(PhotoTablePhoto);
  COMPONENT(ShowTableShow);
  COMPONENT(ShowTableShowNum);
  COMPONENT(ResultsTableAutoInc);
  COMPONENT(ResultsTableDudidNum);
  COMPONENT(ResultsTablePlace);
  COMPONENT(ResultsTableNumRiders);
  COMPONENT(ResultsTablePointSystemNum);
  COMPONENT(ResultsTablePrizeMoney);
  COMPONENT(ResultsTableClassFee);
  COMPONENT(ResultsTableClassPoints);
  COMPONENT(ResultsTableClassName);
  COMPONENT(ResultsTableDudidName);
  COMPONENT(UserShowTableUserNum);
  COMPONENT(UserShowTableDate);
  COMPONENT(UserShowTableShowNum);
  COMPONENT(UserShowTableOneJudgePerClass);
  COMPONENT(HorsesTableDudid);
  COMPONENT(JudgesTableJudge);
  COMPONENT(PointSystemsTablePointSystem);
  COMPONENT(PointSystemsTableCanDelete);
  COMPONENT(CostCategoriesTableCategory);
  COMPONENT(CostCategoriesTableUsedNum);
  COMPONENT(CostCategoriesTableCanDelete);
  HANDLER(DatabaseBeforeConnect);
  HANDLER(UserTableAfterInsert);
  HANDLER(UserDataSourceDataChange);
  HANDLER(UserShowDataSourceDataChange);
  HANDLER(VisitRowNew);
  HANDLER(PointQueryCalcFields);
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

}  // namespace

TBook::TBook(TComponent* owner) : TComponent(owner) {}
TBook::~TBook() = default;

void TBook::Loaded() {
  inherited::Loaded();
  // What is being written outlasts a disk that is taken away.
  for (TMemoryDataSet* table : {VisitTable, VisitResultsTable, VisitCostsTable}) table->DoesWithoutNames = true;
  for (TmeEngineTable* table : Tables()) {
    table->BeforeEdit = {this, &TBook::TableBeforeEdit};
    table->OnEditError = table->OnPostError = table->OnDeleteError = {this, &TBook::TableError};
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

// --- Opening ---------------------------------------------------------------------------------------------------------

void TBook::OpenBook(const std::string& folder) {
  LockPatience = Patience;
  EngineErrorWords = {};  // nobody can choose a repair from a menu yet
  // The book's tables have no passwords: one that asks for it is damaged.
  GetDefaultSession().OnPassword = [](TObject*, bool& again) { again = false; };
  GetDefaultSession().SetStrictChangeDetection(true);  // every copy of the program shows what the others have written
  GetDefaultSession().SetForceBufferFlush(true);       // what is saved outlasts a power cut, also when it is one entry
  CloseAllTables();
  Database->Close();
  folder_ = folder;
  Database->Open();
  GetDefaultSession().SetPrivateDir(folder);
  readers_ = std::make_unique<TReaders>(folder);
  PartFiles();
  RemoveWorkFiles();
  {
    const TQuiet quiet(*this);
    OpenAllTables();
    FillUsersMenu();
    LimitToUser();  // a damaged row raises here, as any other damage that is found at the start
  }
  LeadToRepair();
}

// What is written into a file stands under all its names, and the other one may be a backup's, or that of any file out
// of which an archive has made this one.
void TBook::PartFiles() {
  if (!readers_->Others().empty()) return;
  bool parted = false;
  for (const TFolderEntry& entry : ListFolder(folder_)) {
    const std::string file = IncludeTrailingSeparator(folder_) + entry.Name;
    Quietly([&] {  // where nobody may write, or there is no room
      if (!is_regular_file(std::filesystem::symlink_status(file)) || std::filesystem::hard_link_count(file) == 1)
        return;
      WriteFile(file, ReadFile(file));
      parted = true;
    });
  }
  if (parted) readers_ = std::make_unique<TReaders>(folder_);  // its own file may be another one now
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

// An upgrade may fail in any way on a damaged table. Then this says which one that is.
static void FindDamage(const TEngineDatabase& database, const std::vector<TmeEngineTable*>& tables) {
  const auto directory = GetDefaultSession().Session().OpenDatabase("", database.Directory());
  for (TmeEngineTable* table : tables) {
    TLocalCursor cursor(directory);
    cursor.SetTableName(table->TableName());
    cursor.SetExclusive(true);
    if (table->GetExists() && !cursor.VerifyRepairTable(true, false, false))
      RaiseTableError(ENGINE_FILECORRUPT, table->TableName(), database.Directory());
  }
}

// A folder that is kept in step with another computer may bring back an older copy of a file. Beside a newer one it
// hides rows, and nobody would hear of it.
static void CheckRows(const TmeEngineTable& table) {
  auto* cursor = dynamic_cast<TLocalCursor*>(table.Handle());
  if (cursor && !cursor->IndexesKnowAllRecords())
    RaiseTableError(ENGINE_INDEXCORRUPT, table.TableName(), table.DatabaseName());
}

void TBook::OpenAllTables() {
  const TQuiet quiet(*this);
  WithBookLocked([&] {
    CheckFiles();
    const bool repaired = FileExists(RepairMark()), restore = repaired || !MissingTables().empty();
    if (!repaired) CheckForLostTables();
    try {
      UpgradeTables();
      for (TmeEngineTable* table : Tables()) {
        OpenTable(*table);
        if (!repaired && CanWrite()) CheckRows(*table);
      }
      InsertDefaultRows();
      if (CanWrite() && (restore || (!KeptLeftovers() && NewestAreMissing()))) RestoreLostRows();
      ApplyUpgradeFixes();
      if (CanWrite() && KeptLeftovers() && NewestAreMissing()) RestoreLostRows();  // what is left is nobody's leftover
    } catch (const EDatabaseError& error) {
      if (old_versions_.empty() || repaired || NeedsRepair(error)) throw;
      CheckNobodyElse();  // an older program that was left open keeps the tables as they are
      CloseAllTables();
      FindDamage(*Database, Tables());
      throw;
    }
    if (repaired && CanWrite()) DeleteFile(RepairMark());
    if (!KeptLeftovers()) return;
    CloseAllTables();  // which empties the change journal: it has seen the passwords as they were
    for (TmeEngineTable* table : Tables()) OpenTable(*table);
  });
}

// A table may have lost its fields.
void TBook::OpenTable(TmeEngineTable& table) {
  if (!FilesWithoutData(table).empty()) RaiseTableError(ENGINE_OSENOENT, table.TableName(), folder_);
  try {
    table.OpenUp();
  } catch (const EEngineError&) {
    throw;
  } catch (const EDatabaseError&) {
    RaiseTableError(ENGINE_HEADERCORRUPT, table.TableName(), table.DatabaseName());
  }
}

void TBook::CloseAllTables() {
  const TQuiet quiet(*this);
  for (TmeEngineTable* table : Tables()) table->Close();
}

void TBook::FillUsersMenu() {
  const TQuiet quiet(*this);
  // A damaged table raises here, before anybody is listed. Without a name there was never anybody.
  for (UserTable->First(); !UserTable->Eof(); UserTable->Next())
    if (UserTableUser->IsNull() && CanWrite()) RaiseTableError(ENGINE_FILECORRUPT, UserTable->TableName(), folder_);
  for (UserTable->First(); !UserTable->Eof(); UserTable->Next()) ListUser();
  UserTable->First();
}

bool TBook::AllTablesInBrowseMode() const {
  if (editing_visit_) return false;
  for (const TmeEngineTable* table : Tables())
    if (table->State() != dsBrowse) return false;
  return true;
}

void TBook::UserTableAfterInsert(TDataSet*) { UserTableWantPassword->SetAsBoolean(true); }

// --- The current user and visit --------------------------------------------------------------------------------------

void TBook::UserDataSourceDataChange(TObject*, TField* field) {
  if (field || quiet_ > 0 || UserTable->State() != dsBrowse || UserNum() == user_num_) return;
  if (user_num_ != 0 && UserTable->Lookup("UserNum", {user_num_}, "User").empty()) {
    LoseUser();  // the table has slid to her neighbour, who must not take over her windows
    return LimitToUser();
  }
  CloseWindows(true);  // what is written in them belongs to the user before
  LimitToUser();
  ReopenWindows();
}

void TBook::UserShowDataSourceDataChange(TObject*, TField* field) {
  if (!field && quiet_ == 0) LimitToVisit();
}

void TBook::LimitToUser() {
  if (UserTable->State() != dsBrowse) return;
  const int before = std::exchange(user_num_, UserNum());
  if (before != user_num_)
    for (TmeEngineTable* table : {JournalTable, PhotoTable}) FinishEdit(*table);
  TFirstError errors;  // where one table is damaged, the others still show nobody else's rows
  {
    const TMeanwhile quiet(quiet_, quiet_ + 1);
    const TVariant last_day = TVariant::OfDate(EncodeDate(9999, 12, 31));
    errors([&] { Limit(*JournalTable, {user_num_}, {user_num_, last_day}); });
    errors([&] { Limit(*PhotoTable, {user_num_}, {user_num_}); });
    errors([&] { Limit(*UserShowTable, {user_num_}, {user_num_}); });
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
  // Where another copy of the program has deleted the user, the next one must not take over her windows.
  if (place.User != 0 && !FindUser(place.User)) LoseUser();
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

void TBook::Explain(const std::exception& error) const {
  if (NeedsRepair(error) && !DirectoryExists(folder_)) DatabaseError(Format(LoadStr(txBookAway), folder_));
  switch (const auto* engine = dynamic_cast<const EEngineError*>(&error); engine ? engine->ErrorCode : 0) {
    case ENGINE_LOCKED:
    case ENGINE_LOCKTIMEOUT:
    case ENGINE_RECLOCKFAILED:
    case ENGINE_NEEDEXCLACCESS: RaiseBusy();
    case ENGINE_OSEACCES:
      if (readers_ && !readers_->Others().empty()) RaiseBusy();
      [[fallthrough]];
    case ENGINE_WRITEERR:
    case ENGINE_FILENOACCESS: RaiseNotWritten();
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

void TBook::RaiseNotWritten() const { DatabaseError(Format(LoadStr(txNotWritten), folder_)); }

void TBook::RaiseBusy() const {
  std::string names;
  for (const std::string& name : readers_ ? readers_->Others() : std::vector<std::string>()) {
    if (name == Reader()) throw EBookBusy(LoadStr(txBookBusy));  // her own name would tell her nothing
    if (!name.empty()) names += (names.empty() ? "" : ", ") + name;
  }
  throw EBookBusy(names.empty() ? LoadStr(txBookBusy) : Format(LoadStr(txBookBusyWith), names));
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
