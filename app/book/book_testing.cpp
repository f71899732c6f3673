#include "app/book/book_testing.h"

#include <map>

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

std::string Written(const std::function<int(const char* list, int number, int used)>& count) {
  std::string text;
  for (const auto& [list, number] : Lists) {
    text += list;
    const auto table = Look(list);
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

}  // namespace

std::string TBookTest::Counters() {
  return Written([](const char*, int, int used) { return used; });
}

std::string TBookTest::References() {
  std::map<std::pair<std::string, int>, int> uses;
  const auto count = [&](const char* name, std::initializer_list<std::pair<const char*, const char*>> fields) {
    const auto table = Look(name);
    for (; !table->Eof(); table->Next())
      for (const auto& [field, list] : fields) ++uses[{list, static_cast<int>(table->FieldByName(field).AsInteger())}];
  };
  count("Results", {{"DudidNum", "Horses"},
                    {"ClassNum", "Classes"},
                    {"JudgeNum1", "Judges"},
                    {"JudgeNum2", "Judges"},
                    {"JudgeNum3", "Judges"},
                    {"JudgeNum4", "Judges"},
                    {"JudgeNum5", "Judges"},
                    {"JudgeNum6", "Judges"}});
  count("UserShows", {{"ShowNum", "Shows"}, {"JudgeNum", "Judges"}, {"PointSystemNum", "PointSystems"}});
  count("UserCosts", {{"CostNum", "CostCategories"}});
  return Written([&](const char* list, int number, int) { return uses[{list, number}]; });
}

int TBookTest::Rows(const char* table) { return Look(table)->RecordCount(); }
