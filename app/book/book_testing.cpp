/*
 * Reads the stored rows of the open book through tables of its own and compares what they say of
 * each other. Counters and References both go through Written and so have the same form: one gives
 * the stored UsedNum, the other the uses found by ForEachReference. Equal texts therefore mean
 * that the counters are right. Orphans looks for numbers and keys that lead to no row, and
 * TKeptFiles holds a folder's files in memory.
 */
#include "app/book/book_testing.h"

#include <set>

#include "platform/core/files.h"

namespace {

// All rows of a table, past every range.
TOwned<TEngineTable> Look(const char* name) {
  TOwned<TEngineTable> table(new TEngineTable(nullptr));
  table->SetDatabaseName("DudidData");
  table->SetTableName(name);
  table->Open();
  table->Refresh();  // sees what other programs have done
  return table;
}

constexpr std::pair<const char*, const char*> Lists[] = {{"Horses", "DudidNum"},
                                                         {"Classes", "ClassNum"},
                                                         {"Judges", "JudgeNum"},
                                                         {"Shows", "ShowNum"},
                                                         {"PointSystems", "PointSystemNum"},
                                                         {"CostCategories", "CategoryNum"}};

// Asks count about each row of each list and writes down its answer, so callers decide whether the
// stored number, a counted one or nothing is of interest.
std::string Written(const std::function<int(const char* list, int number, int used)>& count) {
  std::string text;
  for (const auto& [list, number] : Lists) {
    text += list;
    const auto table = Look(list);
    // The map sorts by number, so the text does not depend on the order in which the table gives
    // its rows.
    std::map<int, int> rows;
    for (; !table->Eof(); table->Next()) {
      const auto key = static_cast<int>(table->FieldByName(number).AsInteger());
      rows[key] = count(list, key, static_cast<int>(table->FieldByName("UsedNum").AsInteger()));
    }
    for (const auto& [key, used] : rows) text += " " + std::to_string(used);
    text += "; ";
  }
  return text;
}

// Passes on a number of 0 as well; what that means is left to visit.
void ForEachReference(const std::function<void(const std::string& from, const char* list, int number)>& visit) {
  const auto walk = [&](const char* name, std::initializer_list<std::pair<const char*, const char*>> fields) {
    for (const auto table = Look(name); !table->Eof(); table->Next())
      for (const auto& [field, list] : fields)
        visit(std::string(name) + "." + field, list, static_cast<int>(table->FieldByName(field).AsInteger()));
  };
  walk("Results", {{"DudidNum", "Horses"},
                   {"ClassNum", "Classes"},
                   {"JudgeNum1", "Judges"},
                   {"JudgeNum2", "Judges"},
                   {"JudgeNum3", "Judges"},
                   {"JudgeNum4", "Judges"},
                   {"JudgeNum5", "Judges"},
                   {"JudgeNum6", "Judges"}});
  walk("UserShows", {{"ShowNum", "Shows"}, {"JudgeNum", "Judges"}, {"PointSystemNum", "PointSystems"}});
  walk("UserCosts", {{"CostNum", "CostCategories"}});
}

std::set<std::string> KeysOf(const char* name, const char* fields) {
  std::set<std::string> keys;
  for (const auto table = Look(name); !table->Eof(); table->Next()) {
    std::string key;
    // Joins the fields with blanks, so user 1 becomes \" 1\". Keys from two tables can be compared
    // when both are asked for the same fields.
    for (const TField* field : table->GetFieldList(fields)) key += " " + field->AsString();
    keys.insert(key);
  }
  return keys;
}

}  // namespace

TKeptFiles::TKeptFiles(const std::string& folder) : folder_(IncludeTrailingSeparator(folder)) {
  for (const TFolderEntry& file : ListFolder(folder_))
    if (!file.Folder) files_[file.Name] = ReadFile(folder_ + file.Name);
}

void TKeptFiles::Restore() const {
  // Files made since then have to go too, or they would mix with the old ones. Folders stay.
  for (const TFolderEntry& file : ListFolder(folder_))
    if (!file.Folder) DeleteFile(folder_ + file.Name);
  for (const auto& [name, bytes] : files_) WriteFile(folder_ + name, bytes);
}

std::string Counters() {
  return Written([](const char*, int, int used) { return used; });
}

std::string References() {
  std::map<std::pair<std::string, int>, int> uses;
  ForEachReference([&](const std::string&, const char* list, int number) { ++uses[{list, number}]; });
  // A row that nothing refers to gets 0 from the map. Uses of a number that is in no list are
  // counted but not written, as Written asks only about existing rows.
  return Written([&](const char* list, int number, int) { return uses[{list, number}]; });
}

std::string Orphans() {
  std::set<std::pair<std::string, int>> rows;
  // Used only to walk through the lists; the text of zeros is thrown away.
  Written([&](const char* list, int number, int) { return rows.insert({list, number}), 0; });
  std::string text;
  ForEachReference([&](const std::string& from, const char* list, int number) {
    // A number of 0 or less refers to nothing and is no orphan.
    if (number > 0 && !rows.contains({list, number})) text += from + " " + std::to_string(number) + "; ";
  });
  const auto belong = [&](const char* owner, const char* fields, std::initializer_list<const char*> names) {
    const auto keys = KeysOf(owner, fields);
    for (const char* name : names)
      for (const std::string& key : KeysOf(name, fields))
        if (!keys.contains(key)) text += std::string(name) + key + "; ";
  };
  belong("Users", "UserNum", {"Journal", "Photos", "UserShows"});
  // A visit has no number of its own: user, day and show together tell which one a result or cost
  // belongs to.
  belong("UserShows", "UserNum;Date;ShowNum", {"Results", "UserCosts"});
  return text;
}

// Counts the rows of all users, where the book's own tables show those of the current one.
int TBookTest::Rows(const char* table) { return Look(table)->RecordCount(); }
