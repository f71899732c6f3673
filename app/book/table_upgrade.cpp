#include <algorithm>
#include <filesystem>
#include <set>

#include "app/book/old_tables.h"
#include "app/book/quiet.h"
#include "app/book/use_counters.h"
#include "db/session/field_types.h"
#include "platform/core/files.h"
#include "platform/core/password.h"
#include "platform/core/text.h"

// Tables of older versions of the program. Their header says which one: 3.0 for all, and a second number that counts
// what has been added to Users, Results and UserShows since.
//
// A new field needs no more than the description of its table, TBook.txt: its line in Fields, its component, and one
// more NewUserMinorVersion, which is what is written today. Older books get the field then.
//
// Where the rows need more than an empty field, one of the functions that ApplyUpgradeFixes calls computes them. Each
// version below is the one that needs its fix: a table that has it is left alone, whatever the next version adds.
//
// First a table gets its new fields, then the rows that need it are computed, and only then does the table say that it
// is up to date. So whatever is cut off is done again at the next start, and doing it twice changes nothing.

namespace {

constexpr int UsersWithHashes = 1, ResultsWithPoints = 4, VisitsWithJudges = 2;

// Also leaves behind what deleted and changed rows have held.
void Rewrite(TmeEngineTable& table, int version) {
  TTableProperties properties;
  properties.UserMajorVersion = 3;
  properties.UserMinorVersion = static_cast<std::int16_t>(version);
  properties.BlobBlockSize = 512;
  table.AlterTable(properties, -1, true);
}

void LoadDefinitions(TmeEngineTable& table) {
  table.RestructureFieldDefs().SetLoaded(false);
  table.RestructureFieldDefs().Update();
  table.RestructureIndexDefs().SetLoaded(false);
  table.RestructureIndexDefs().Update();
}

// To version 3.0, in the format that the engine writes today.
void RebuildTable(TmeEngineTable& table) {
  if (!table.GetExists() || table.UserMajorVersion() >= 3) return;
  table.UpgradeTable();
  LoadDefinitions(table);
  Rewrite(table, 0);
}

// The upgrade deletes results that no visit has (DeleteLeftovers). Those of a damaged one have to wait for a repair.
void CheckVisits(const TmeEngineTable& users, const TmeEngineTable& visits) {
  std::set<std::int64_t> numbers;
  const auto for_each_user = [](const TmeEngineTable& stored, const auto& work) {
    const TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName(stored.DatabaseName());
    table->SetTableName(stored.TableName());
    for (table->Open(); !table->Eof(); table->Next()) work(table->FieldByName("UserNum").AsInteger());
  };
  for_each_user(users, [&](std::int64_t number) { numbers.insert(number); });
  for_each_user(visits, [&](std::int64_t number) {
    if (!numbers.contains(number)) RaiseTableError(ENGINE_FILECORRUPT, visits.TableName(), visits.DatabaseName());
  });
}

// Nor may a damaged day part them from it. Then the index still has the right one.
void CheckDays(TmeEngineTable& stored) {
  if (!stored.GetExists()) return;
  stored.RestoreIndexes();
  const TOwned<TEngineTable> table(new TEngineTable(nullptr));
  table->SetDatabaseName(stored.DatabaseName());
  table->SetTableName(stored.TableName());
  table->Open();
  if (!table->FindField("UserNum") || !table->FindField("Date"))
    RaiseTableError(ENGINE_HEADERCORRUPT, stored.TableName(), stored.DatabaseName());
  std::vector<TVariants> days;
  for (; !table->Eof(); table->Next()) days.push_back(table->FieldValues("UserNum;Date"));
  for (const TVariants& day : days)
    if (!table->FindKey(day)) RaiseTableError(ENGINE_FILECORRUPT, stored.TableName(), stored.DatabaseName());
}

// Adds the fields that the table does not have yet, and gives longer texts their room. The description's are still in
// the components: FieldDefs may have been read from a file since.
void AddFields(TmeEngineTable& table) {
  CheckFields(table);
  TRestructureFieldDefs& defs = table.RestructureFieldDefs();
  bool changed = false;
  // Results had one judge, up to 3.3.
  if (table.FindField("JudgeNum1") && defs.IndexOf("JudgeNum") >= 0) defs.Find("JudgeNum").Name = "JudgeNum1";
  for (const TField* field : table.Fields()) {
    if (field->FieldKind() != fkData) continue;
    if (defs.IndexOf(field->FieldName()) >= 0) {
      TRestructureFieldDef& stored = defs.Find(field->FieldName());
      if (stored.FieldType == ftString && stored.Size < field->Size()) stored.Size = field->Size(), changed = true;
      continue;
    }
    TRestructureFieldDef def;
    def.Name = field->FieldName();
    def.FieldType = field->DataType();
    def.Size = field->Size();
    def.FieldNo = defs.NewFieldNo();
    defs.Add(def);
    changed = true;
  }
  if (changed) Rewrite(table, table.UserMinorVersion());
}

}  // namespace

bool IsOld(TmeEngineTable* table) {
  return table->GetExists() &&
         (table->UserMajorVersion() < 3 || table->UserMinorVersion() < table->NewUserMinorVersion());
}

void CheckFields(TmeEngineTable& table) {
  LoadDefinitions(table);
  const bool is_older = table.UserMinorVersion() < table.NewUserMinorVersion();
  const auto is_known = [&](const TRestructureFieldDef& def) {
    const TField* field = table.FindField(def.Name);
    if (!field) field = table.FindField(def.Name + "1");  // Results had one judge, up to 3.3
    if (!field && !is_older) return true;  // added later; a field that has lost its name is missed at opening
    if (!def.Min.empty() || !def.Max.empty()) return false;  // none has such limits
    if (!field) return def.FieldType == ftAutoInc;
    return FieldTypeToEngine(def.FieldType) == FieldTypeToEngine(field->DataType());
  };
  const TRestructureFieldDefs& defs = table.RestructureFieldDefs();
  if (!std::all_of(defs.begin(), defs.end(), is_known))
    RaiseTableError(ENGINE_HEADERCORRUPT, table.TableName(), table.DatabaseName());
}

// The engine works in tables whose names are numbers. A copy of the program that was killed has left them here, and
// those of an upgrade hold the old passwords.
void TBook::RemoveWorkFiles() {
  const std::string folder = IncludeTrailingSeparator(folder_);
  try {
    const std::vector<TFolderEntry> entries = ListFolder(folder);  // first: who comes later is not among them
    if (!readers_->Others().empty()) return;
    for (const TFolderEntry& entry : entries) {
      const std::size_t dot = entry.Name.find_first_not_of("0123456789");
      if (entry.Folder || dot == 0 || dot == std::string::npos) continue;
      for (const char* extension : {".DAT", ".IDX", ".BLB", ".TMP"})
        if (entry.Name.substr(dot) == extension) DeleteFile(folder + entry.Name);
    }
  } catch (const EFileError&) {  // a folder that can only be read
  }
}

void TBook::UpgradeTables() {
  old_versions_.clear();
  if (std::ranges::any_of(Tables(), IsOld)) MakeWritable();
  for (TmeEngineTable* table :
       {UserTable, JournalTable, PhotoTable, ResultsTable, ShowTable, ClassTable, UserShowTable, HorsesTable})
    RebuildTable(*table);
  // The copy that the engine keeps has the passwords as they were.
  Quietly([this] { DeleteFile(IncludeTrailingSeparator(folder_) + "Users.DUP"); });
  if (UserTable->GetExists() && UserTable->UserMinorVersion() < UsersWithHashes && !FileExists(RepairMark()))
    for (TmeEngineTable* table : {UserShowTable, ResultsTable, UserCostsTable}) CheckDays(*table);
  for (TmeEngineTable* table : Tables()) {
    if (!table->GetExists() || table->UserMinorVersion() >= table->NewUserMinorVersion()) continue;
    old_versions_[table] = table->UserMinorVersion();
    table->RestoreIndexes();
    if (table == UserShowTable && !FileExists(RepairMark())) CheckVisits(*UserTable, *table);
    AddFields(*table);
  }
}

// Files from a CD or a backup can only be read, and so can their folder, but they are the rider's own now.
void TBook::MakeWritable() const {
  const auto allow = [](const std::string& name) {
    std::error_code error;  // where that fails, the upgrade says so
    std::filesystem::permissions(NativeName(name), std::filesystem::perms::owner_write,
                                 std::filesystem::perm_options::add, error);
  };
  allow(folder_);
  std::vector<std::string> files;
  for (const char* name : {"Changes.journal", "Readers.TXT"}) files.push_back(IncludeTrailingSeparator(folder_) + name);
  for (const TmeEngineTable* table : Tables())
    for (const std::string& file : FilesOf(*table)) files.push_back(file);
  for (const std::string& file : files)
    if (FileExists(file) && !LeadsOutside(file)) allow(file);
  if (readers_ && !readers_->LockBook()) RaiseBusy();  // nobody could do that before
}

bool TBook::IsOlder(const TmeEngineTable& table, int version) const {
  const auto found = old_versions_.find(&table);
  return found != old_versions_.end() && found->second < version;
}

// --- Rows ------------------------------------------------------------------------------------------------------------

void TBook::InsertDefaultRows() {
  const bool no_systems = PointSystemsTable->RecordCount() == 0, no_costs = CostCategoriesTable->RecordCount() == 0;
  if (!no_systems && !no_costs) return;
  const auto insert_system = [&](const char* name, bool can_delete, int first) {
    PointSystemsTable->Append();
    PointSystemsTablePointSystem->SetAsString(name);
    PointSystemsTableCanDelete->SetAsBoolean(can_delete);
    constexpr const char* places[] = {"First", "Second", "Third", "Fourth", "Fifth", "Sixth", "Seventh", "Eigth"};
    for (int place = 0; place < first; ++place)
      PointSystemsTable->FieldByName(places[place]).SetAsInteger(first - place);
    PointSystemsTable->Post();
  };
  Change([&] {
    if (no_systems) {
      insert_system("Points are Not Used", false, 0);  // number 1, on which the yearly sums rely
      insert_system("First Place gets 6 Points", true, 6);
      insert_system("First Place gets 8 Points", true, 8);
    }
    if (no_costs) {
      CostCategoriesTable->Append();
      CostCategoriesTableCategory->SetAsString("Class Fees");  // number 1 too
      CostCategoriesTableUsedNum->SetAsInteger(0);
      CostCategoriesTableCanDelete->SetAsBoolean(false);
      CostCategoriesTable->Post();
    }
  });
}

// Older versions kept the costs of a visit or a user that was deleted, and sometimes results. No window shows them, but
// the year's sums do, and the next visit on that day would have them. Where visits were damaged, nobody knows which of
// them were deleted: only what riders have left who are gone themselves is deleted then.
void TBook::DeleteLeftovers() {
  const bool damaged = FileExists(RepairMark());
  const auto is_gone = [&](const TVariant& user) {
    return user.AsInteger() <= UserTable->LastAutoIncValue() && UserTable->Lookup("UserNum", {user}, "User").empty();
  };
  TUseChanges uses;
  UserShowTable->CancelRange();
  const int last_show = ShowTable->LastAutoIncValue();
  for (TmeEngineTable* table : {UserCostsTable, ResultsTable}) {
    std::vector<TBookmark> rows;
    table->CancelRange();
    for (table->First(); !table->Eof(); table->Next()) {
      const bool has_visit = UserShowTable->FindKey(table->FieldValues("UserNum;Date"));
      if (has_visit) MendShow(*UserShowTable, *table, last_show);
      const bool shows =
          table == ResultsTable || UserShowTableShowNum->Value() == table->FieldByName("ShowNum").Value();
      if (damaged ? is_gone(table->FieldByName("UserNum").Value()) : !has_visit || !shows)
        rows.push_back(table->Bookmark());
    }
    for (const TBookmark& row : rows) {
      table->GotoBookmark(row);
      uses.AddRow(*table, -1);
      table->Delete();
    }
  }
  uses.Write(*this);
}

void TBook::FixOldRows(TmeEngineTable& table, int version, const std::function<void()>& fix_row) {
  if (!IsOlder(table, version)) return;
  Change([&] {
    table.CancelRange();
    for (table.First(); !table.Eof(); table.Next()) fix_row();
  });
}

bool TBook::KeptLeftovers() const { return IsOlder(*UserTable, UsersWithHashes); }

void TBook::UpgradeUsersTable() {
  if (KeptLeftovers()) Change([&] { DeleteLeftovers(); });
  FixOldRows(*UserTable, UsersWithHashes, [&] {
    const std::string password = UserTablePassword->AsString();
    if (!password.empty()) SetPassword(password, UserTableWantPassword->AsBoolean());
  });
}

void TBook::UpgradeResultsTable() {
  FixOldRows(*ResultsTable, ResultsWithPoints, [&] {
    const int place = static_cast<int>(ResultsTablePlace->AsInteger());
    if (ResultsTablePointSystemNum->AsInteger() <= 1 || place <= 0) return;
    if (!PointSystemsTable->FindKey({ResultsTablePointSystemNum->AsInteger()})) return;
    ResultsTable->Edit();
    ResultsTableClassPoints->SetAsInteger(PointsForPlace(place));
    ResultsTableJudgePlace(1)->SetAsInteger(place);
    ResultsTableJudgePoints(1)->SetAsInteger(PointsForPlace(place));
    ResultsTable->Post();
  });
}

void TBook::UpgradeUserShowsTable() {
  FixOldRows(*UserShowTable, VisitsWithJudges, [&] {
    UserShowTable->Edit();
    UserShowTableOneJudgePerClass->SetAsBoolean(true);
    UserShowTable->Post();
  });
}

void TBook::ApplyUpgradeFixes() {
  UpgradeUsersTable();
  UpgradeResultsTable();
  UpgradeUserShowsTable();
  for (TmeEngineTable* table : Tables()) {
    if (!old_versions_.contains(table)) continue;
    table->Close();
    LoadDefinitions(*table);
    Rewrite(*table, table->NewUserMinorVersion());
    table->Open();
  }
}
