#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "app/book/book.h"
#include "db/storage/table_testing.h"
#include "db/values/engine_error.h"
#include "db/values/errors_testing.h"
#include "platform/core/description.h"

// A book whose window only says what it was told.
class TTestBook : public TBook, private TBookWindow {
 public:
  explicit TTestBook(const std::string& folder) : TTestBook() { OpenBook(folder); }
  TTestBook() : TBook(nullptr) {
    ReadDescriptionOf(*this);
    Window = this;
  }

  bool Gone = false;  // its reader
  std::string Name = "Anna";
  std::vector<std::string> Listed;

  // --- What windows do -----------------------------------------------------------------------------------------------
  void AddUser(const std::string& name) {
    UserTable->Append();
    UserTableUser->SetAsString(name);
    UserTable->Post();
  }
  static int Add(TmeEngineTable& list, const std::string& name) {
    const std::string number_index = list.IndexName();
    list.SetIndexName("");
    list.Append();
    list.Fields()[0]->SetAsString(name);
    list.FieldByName("UsedNum").SetAsInteger(0);
    list.Post();
    list.SetIndexName(number_index);
    return static_cast<int>(list.Fields()[1]->AsInteger());
  }

  // Fields by name: Set(*VisitResultsTable, {{"ClassNum", 3}, {"PrizeMoney", 12.5}}).
  using TValues = std::vector<std::pair<const char*, TVariant>>;
  static void Set(TDataSet& row, const TValues& values) {
    for (const auto& [field, value] : values) row.FieldByName(field).SetValue(value);
  }
  static void Insert(TDataSet& table, const TValues& values) {
    table.Append();
    Set(table, values);
    table.Post();
  }

  using TBook::DeleteCurrentVisit;
  void DeleteCurrentVisit() { DeleteCurrentVisit(StoredVisit()); }

  int Used(TmeEngineTable& list, int number) {
    if (&list == ShowTable) list.CancelRange();
    return list.FindKey({number}) ? static_cast<int>(list.FieldByName("UsedNum").AsInteger()) : -99;
  }

 private:
  std::string Reader() const override { return Name; }
  void ReaderGone() override { Gone = true; }
  void ListUser() override {
    std::erase(Listed, UserTableUser->AsString());
    Listed.push_back(UserTableUser->AsString());
  }
};

// Everything that the open book counts, as "Horses 1 0; Classes 2 0 0; ...", and the same counted from the rows that
// refer to it.
std::string Counters();
std::string References();

// The stored rows that name a user, a visit or a row of a list which is not there: "Results.DudidNum 7; ".
std::string Orphans();

// The files of a closed book, which Restore puts in the place of all that is there by then.
class TKeptFiles {
 public:
  explicit TKeptFiles(const std::string& folder);
  void Restore() const;
  const std::string& operator[](const std::string& name) const { return files_.at(name); }

 private:
  std::string folder_;
  std::map<std::string, std::string> files_;
};

// Anna and Bob with the lists that their visits need; Anna's book is open.
class TBookTest : public ::testing::Test {
 protected:
  TBookTest() {
    SetExceptionHandler([](const std::exception& error) { ADD_FAILURE() << "reported: " << error.what(); });
    Open();
    for (const char* name : {"Anna", "Bob"}) book->AddUser(name);
    for (const char* name : {"Star", "Fox"}) book->Add(*book->HorsesTable, name);
    for (const char* name : {"Barrels", "Poles", "Trail"}) book->Add(*book->ClassTable, name);
    for (const char* name : {"Fay", "Gus", "Hal"}) book->Add(*book->JudgesTable, name);
    for (const char* name : {"Spring Fair", "Autumn Cup"}) book->Add(*book->ShowTable, name);
    for (const char* name : {"Fuel", "Hay"}) book->Add(*book->CostCategoriesTable, name);
    GoTo("Anna");
  }
  ~TBookTest() override {
    book.reset();
    Sessions().CloseAll();
    SetExceptionHandler(nullptr);
  }

  void Open() {
    book.reset();
    book.reset(new TTestBook(folder.Native));
  }
  void GoTo(const std::string& user) { ASSERT_TRUE(book->UserTable->FindKey({user})) << user; }

  static TVariant Day(int month, int day, int year = 2004) { return TVariant::OfDate(EncodeDate(year, month, day)); }

  // A visit of the current user with these results and costs.
  using TRowList = std::vector<TTestBook::TValues>;
  void Write(const TVariant& day, int show, const TRowList& results, const TRowList& costs = {}) {
    book->NewVisit(day.AsDateTime(), show);
    for (const auto& row : results) book->Insert(*book->VisitResultsTable, row);
    for (const auto& row : costs) book->Insert(*book->VisitCostsTable, row);
    book->SaveVisit();
  }

  int Rows(const char* table);

  TTestFolder folder;
  TOwned<TTestBook> book;
};
