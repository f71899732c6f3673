#include <algorithm>
#include <filesystem>
#include <regex>

#include "app/book/quiet.h"
#include "app/book/rows.h"
#include "platform/core/files.h"

// Tables of older versions of the program. Their header says which one: 3.0 for all, and a second number that counts
// what has been added to Users, Results and UserShows since.
//
// A new field needs no more than the description of its table, TBook.txt: its word in Fields, and one more
// NewUserMinorVersion, which is what is written today. Older books get the field then.
//
// Where the rows need more than an empty field, one of the functions that ApplyUpgradeFixes calls computes them. Each
// version below is the one that needs its fix: a table that has it is left alone, whatever the next version adds.
//
// First a table gets its new fields, then the rows that need it are computed, and only then does the table say that it
// is up to date. So whatever is cut off is done again at the next start, and doing it twice changes nothing.

namespace {

constexpr int UsersWithHashes = 1, ResultsWithPoints = 4, VisitsWithJudges = 2;

TTableProperties OfVersion(int minor) {
  TTableProperties properties;
  properties.UserMajorVersion = 3;
  properties.UserMinorVersion = static_cast<std::int16_t>(minor);
  properties.BlobBlockSize = 512;
  return properties;
}

// Adds the fields that the table does not have yet. The description's are still in the components: FieldDefs may have
// been read from a file since.
void AddFields(const TmeEngineTable& table, TRestructureFieldDefs& defs) {
  // Results had one judge, up to 3.3.
  if (table.FindField("JudgeNum1") && defs.IndexOf("JudgeNum") >= 0) defs.Find("JudgeNum").Name = "JudgeNum1";
  // A damaged name would hide what the field holds, a password in plain letters too.
  for (const TRestructureFieldDef& def : std::as_const(defs))
    if (!table.FindField(def.Name)) RaiseTableError(ENGINE_HEADERCORRUPT, table.TableName(), table.DatabaseName());
  for (const TField* field : table.Fields()) {
    if (field->FieldKind() != fkData || defs.IndexOf(field->FieldName()) >= 0) continue;
    defs.Add({.Name = field->FieldName(),
              .FieldType = field->DataType(),
              .Size = field->Size(),
              .FieldNo = defs.NewFieldNo()});
  }
}

}  // namespace

// The engine works in tables whose names are numbers. A copy of the program that was killed has left them here, and
// those of an upgrade hold the riders' passwords in plain letters, as older versions kept them. So may what upgrades
// and repairs keep of the riders' table and of the change journal, however damaged: none of that stays. Neither does
// what was being put in the place of a file ("0A1B2C3D.new"), which may be half a page of a rider.
void TBook::RemoveWorkFiles() const {
  static const std::regex work_file(
      "[0-9]+\\.(DAT|IDX|BLB|TMP)|Users(~[0-9]+)?\\.([DI]BK|[DI]UP|(DAT|IDX)\\.damaged[0-9]*)|"
      "Changes\\.journal\\.damaged[0-9]*|[0-9A-F]{8}\\.new",
      std::regex::icase);
  const std::string folder = IncludeTrailingSeparator(folder_);
  try {
    const std::vector<TFolderEntry> entries = ListFolder(folder);  // first: who comes later is not among them
    if (!readers_ || !readers_->Others().empty()) return;
    for (const TFolderEntry& entry : entries)
      if (!entry.Folder && std::regex_match(entry.Name, work_file)) DeleteFile(folder + entry.Name);
  } catch (const EFileError&) {  // a folder that can only be read
  }
}

bool TBook::IsOlder(TmeEngineTable* table) {
  if (!table->GetExists()) return false;
  const TTableProperties stored = table->Properties();
  return std::pair<int, int>(stored.UserMajorVersion, stored.UserMinorVersion) <
         std::pair(table->NewUserMajorVersion(), table->NewUserMinorVersion());
}

void TBook::UpgradeTable(TmeEngineTable& table) {
  try {
    const int version = table.UserMajorVersion() < 3 ? 0 : table.UserMinorVersion();
    table.UpgradeTable(false);  // an older engine may have written it
    TRestructureFieldDefs& fields = table.ReadFields();
    if (version < table.NewUserMinorVersion()) AddFields(table, fields);  // else it lacks one only if it is damaged
    table.AlterAsDescribed(OfVersion(version));
  } catch (const EEngineError& error) {
    if (error.ErrorCode == ENGINE_OSEACCES) CheckNobodyElse();  // an upgrade needs the book for itself
    throw;
  }
}

// --- Rows ------------------------------------------------------------------------------------------------------------

void TBook::InsertDefaultRows() {
  // The year's costs show the class fees under number 1. A bad sector may have taken that row alone.
  const bool no_systems = PointSystemsTable->RecordCount() == 0;
  const bool no_fees = CostCategoriesTable->Lookup("CategoryNum", {1}, "Category").empty() && CanWrite();
  if (!no_systems && !no_fees) return;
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
    if (no_fees) {
      constexpr const char* name = "Class Fees";
      if (CostCategoriesTable->Locate("Category", {name})) CostCategoriesTable->Delete();  // under another number
      const TOwnNumbers own_numbers(*CostCategoriesTable);
      CostCategoriesTable->Append();
      CostCategoriesTableCategory->SetAsString(name);
      CostCategoriesTable->FieldByName("CategoryNum").SetAsInteger(1);
      CostCategoriesTableUsedNum->SetAsInteger(0);
      CostCategoriesTableCanDelete->SetAsBoolean(false);
      CostCategoriesTable->Post();
    }
  });
}

// Older versions kept the costs of a visit or a user that was deleted. No window shows them, but the year's sums do,
// and the next visit on that day would have them. After a repair nobody knows which visits were deleted and which are
// lost: then only the costs of users who are gone are deleted.
void TBook::DeleteLeftovers(bool is_repaired) {
  if (UserTable->UserMinorVersion() >= UsersWithHashes) return;
  const auto delete_leftover = [&] {
    const TVariants visit = UserCostsTable->FieldValues("UserNum;Date;ShowNum");
    const auto knows_visit = [&](TmeEngineTable* table) {
      return !table->Lookup("UserNum;Date;ShowNum", visit, "UserNum").empty();
    };
    const bool may_be_lost = is_repaired && !UserTable->Lookup("UserNum", {visit[0]}, "User").empty();
    if (!knows_visit(UserShowTable) && !knows_visit(ResultsTable) && !may_be_lost) UserCostsTable->Delete();
  };
  Change([&] {
    for (TmeEngineTable* table : {UserShowTable, ResultsTable, UserCostsTable}) table->CancelRange();
    ForEachRow(*UserCostsTable, delete_leftover);
  });
}

void TBook::FixOldRows(TmeEngineTable& table, int version, const std::function<void()>& fix_row) {
  if (table.UserMinorVersion() >= version) return;
  OrRepair(table, [&] {
    Change([&] {
      table.CancelRange();
      ForEachRow(table, fix_row);
    });
  });
}

// From whatever version: a damaged header may tell a wrong one, and no password stays in plain letters.
void TBook::UpgradeUsersTable() {
  FixOldRows(*UserTable, UserTable->NewUserMinorVersion(), [&] {
    const std::string password = UserTablePassword->AsString();
    if (!password.empty()) SetPassword(password, UserTableWantPassword->AsBoolean());
  });
}

void TBook::UpgradeResultsTable() {
  FixOldRows(*ResultsTable, ResultsWithPoints, [&] {
    const int place = static_cast<int>(ResultsTablePlace->AsInteger());
    const TField* const new_fields[] = {ResultsTableClassPoints, ResultsTableJudgePlace(1), ResultsTableJudgePoints(1)};
    const auto is_filled = [](const TField* field) { return !field->IsNull(); };
    if (std::ranges::any_of(new_fields, is_filled)) return;  // by a rider; the version in the header was damaged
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
    if (!UserShowTableOneJudgePerClass->IsNull()) return;
    UserShowTable->Edit();
    UserShowTableOneJudgePerClass->SetAsBoolean(true);
    UserShowTable->Post();
  });
}

void TBook::ApplyUpgradeFixes() {
  UpgradeUsersTable();
  UpgradeResultsTable();
  UpgradeUserShowsTable();
}

void TBook::FinishUpgrade() {
  for (TmeEngineTable* table : Tables()) {
    if (!IsOlder(table)) continue;
    table->Close();
    table->ReadFields();
    table->AlterAsDescribed(OfVersion(table->NewUserMinorVersion()));
  }
  CloseAllTables();  // which empties the change journal: it has seen the passwords as they were
  for (TmeEngineTable* table : Tables()) table->OpenUp();
}
