#include "app/book/quiet.h"
#include "platform/core/files.h"
#include "platform/core/password.h"
#include "platform/core/text.h"

// Tables of older versions of the program. Their header says which one: 3.0 for all, and a second number that counts
// what has been added to Users, Results and UserShows since.
//
// First a table gets its new fields, then the rows that need it are computed, and only then does the table say that it
// is up to date. So whatever is cut off is done again at the next start, and doing it twice changes nothing.

namespace {

constexpr int UsersVersion = 1, ResultsVersion = 4, UserShowsVersion = 2;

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

// Adds the fields that the table does not have yet. True: its rows are to be computed.
struct TNewField {
  std::string Name;
  TFieldType Type;
  int Size = 0;
};
bool AddFields(TmeEngineTable& table, int version, const std::vector<TNewField>& fields) {
  RebuildTable(table);
  if (!table.GetExists() || table.UserMinorVersion() >= version) return false;
  LoadDefinitions(table);
  TRestructureFieldDefs& defs = table.RestructureFieldDefs();
  const int old_count = defs.Count();
  if (defs.IndexOf("JudgeNum") >= 0 && fields.front().Name == "JudgeNum1") defs.Find("JudgeNum").Name = "JudgeNum1";
  for (const TNewField& field : fields) {
    if (defs.IndexOf(field.Name) >= 0) continue;
    TRestructureFieldDef def;
    def.Name = field.Name;
    def.FieldType = field.Type;
    def.Size = field.Size;
    def.FieldNo = defs.NewFieldNo();
    defs.Add(def);
  }
  if (defs.Count() > old_count) Rewrite(table, table.UserMinorVersion());
  return true;
}

}  // namespace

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
  UpgradeUsersTable();
  RebuildTable(*JournalTable);
  RebuildTable(*PhotoTable);
  UpgradeResultsTable();
  RebuildTable(*ShowTable);
  RebuildTable(*ClassTable);
  UpgradeUserShowsTable();
  RebuildTable(*HorsesTable);
}

void TBook::UpgradeUsersTable() { fix_users_ = AddFields(*UserTable, UsersVersion, {{"PasswordHash", ftString, 128}}); }

void TBook::UpgradeResultsTable() {
  std::vector<TNewField> fields = {
      {"JudgeNum1", ftInteger}, {"PointSystemNum", ftInteger}, {"PrizeMoney", ftCurrency}, {"ClassFee", ftCurrency}};
  const auto add = [&](const char* name, TFieldType type, int first) {
    for (int slot = first; slot <= 6; ++slot) fields.push_back({name + std::to_string(slot), type});
  };
  add("JudgeNum", ftInteger, 2);
  add("JudgePlace", ftInteger, 1);
  add("JudgePoints", ftFloat, 1);
  fields.push_back({"ClassPoints", ftFloat});
  fix_results_ = AddFields(*ResultsTable, ResultsVersion, fields);
}

void TBook::UpgradeUserShowsTable() {
  fix_user_shows_ =
      AddFields(*UserShowTable, UserShowsVersion,
                {{"JudgeNum", ftInteger}, {"PointSystemNum", ftInteger}, {"OneJudgePerClass", ftBoolean}});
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

void TBook::ApplyUpgradeFixes() {
  const auto fix = [&](bool pending, TmeEngineTable& table, int version, const std::function<void()>& fix_row) {
    if (!pending) return;
    Change([&] {
      table.CancelRange();
      for (table.First(); !table.Eof(); table.Next()) fix_row();
    });
    table.Close();
    LoadDefinitions(table);
    Rewrite(table, version);
    table.Open();
  };
  fix(fix_users_, *UserTable, UsersVersion, [&] {
    const std::string password = UserTablePassword->AsString();
    if (!password.empty()) SetPassword(password, UserTableWantPassword->AsBoolean());
  });
  fix(fix_results_, *ResultsTable, ResultsVersion, [&] {
    const int place = static_cast<int>(ResultsTablePlace->AsInteger());
    if (ResultsTablePointSystemNum->AsInteger() <= 1 || place <= 0) return;
    if (!PointSystemsTable->FindKey({ResultsTablePointSystemNum->AsInteger()})) return;
    ResultsTable->Edit();
    ResultsTableClassPoints->SetAsInteger(PointsForPlace(place));
    ResultsTableJudgePlace(1)->SetAsInteger(place);
    ResultsTableJudgePoints(1)->SetAsInteger(PointsForPlace(place));
    ResultsTable->Post();
  });
  fix(fix_user_shows_, *UserShowTable, UserShowsVersion, [&] {
    UserShowTable->Edit();
    UserShowTableOneJudgePerClass->SetAsBoolean(true);
    UserShowTable->Post();
  });
}
