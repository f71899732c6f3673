#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "db/remote/loopback_testing.h"
#include "db/session/engine_database.h"
#include "db/session/engine_table.h"
#include "db/storage/table_testing.h"
#include "db/values/errors_testing.h"

// How the default session gets at its tables.
struct TSessionWay {
  const char* Name = "Local";
  std::int64_t ServerVersion = 0;  // 0: there is no server
  TRemoteType RemoteType = rtLAN;
};
inline void PrintTo(const TSessionWay& way, std::ostream* out) { *out << way.Name; }

// A database in a folder of its own, with the table "Horses".
class TSessionTest : public ::testing::Test {
 protected:
  explicit TSessionTest(const TSessionWay& way = {})
      : owner(new TComponent(nullptr)), database(new TEngineDatabase(owner.get())) {
    GetDefaultSession().SetPrivateDir(folder.Path);
    if (way.ServerVersion != 0) UseServer(way);
    SetExceptionHandler([](const std::exception& error) { ADD_FAILURE() << "reported: " << error.what(); });
    database->SetDatabaseName("Data");
    database->SetDirectory(folder.Path);
    const auto table = NewTable("Horses");
    for (const char* field :
         {"Number=ftInteger", "Name=ftString 30", "Born=ftDate", "Fee=ftCurrency", "Notes=ftMemo", "Mark=ftAutoInc"})
      table->FieldDefs().Add(TFieldDef::Parse(field));
    for (const char* index : {"=Number ixPrimary ixUnique", "ByName=Name ixCaseInsensitive", "ByBorn=Born"})
      table->IndexDefs().Add(TIndexDef::Parse(index));
    table->CreateTable();
  }
  ~TSessionTest() override {
    owner.reset();
    Sessions().CloseAll();
    SetExceptionHandler(nullptr);
  }

  void UseServer(const TSessionWay& way) {
    server = std::make_unique<TLoopbackServer>(way.ServerVersion);
    TEngineSession& session = GetDefaultSession();
    session.SetActive(false);
    session.SetSessionType(stRemote);
    session.SetRemoteType(way.RemoteType);
    session.SetRemotePort(server->Port());
    session.SetRemoteUser(TLoopbackServer::User);
    session.SetRemotePassword(TLoopbackServer::Password);
    database->SetRemoteDatabase(folder.Path);
  }

  TOwned<TEngineTable> NewTable(const std::string& name) {
    TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName("Data");
    table->SetTableName(name);
    return table;
  }
  TOwned<TEngineTable> Open(const std::string& index = "") {
    auto table = NewTable("Horses");
    table->SetIndexName(index);
    table->Open();
    return table;
  }

  static void Append(TDataSet& table, int number, const std::string& name, const std::string& notes = "") {
    table.Append();
    table.FieldByName("Number").SetAsInteger(number);
    table.FieldByName("Name").SetAsString(name);
    if (!notes.empty()) table.FieldByName("Notes").SetAsString(notes);
    table.Post();
  }

  static int Number(const TDataSet& table) { return static_cast<int>(table.FieldByName("Number").AsInteger()); }
  static std::vector<int> Numbers(TDataSet& table) {
    std::vector<int> numbers;
    for (table.First(); !table.Eof(); table.Next()) numbers.push_back(Number(table));
    return numbers;
  }

  TTestFolder folder;
  std::unique_ptr<TLoopbackServer> server;
  TOwned<TComponent> owner;
  TEngineDatabase* database;
};

// For tests that give the same answers on the files and through a server: TEST_P, and IN_EVERY_WAY once for the suite.
class TAnySessionTest : public ::testing::WithParamInterface<TSessionWay>, public TSessionTest {
 protected:
  TAnySessionTest() : TSessionTest(GetParam()) {}
};

// The old server keeps the contents of BLOBs to itself, and has a result only when the statement has run.
#define IN_EVERY_WAY(suite)                                                                                   \
  INSTANTIATE_TEST_SUITE_P(                                                                                   \
      , suite,                                                                                                \
      ::testing::Values(TSessionWay{}, TSessionWay{"LAN", ClientVersion},                                     \
                        TSessionWay{"Internet", ClientVersion, rtInternet}, TSessionWay{"OldServer", 30800}), \
      ::testing::PrintToStringParamName())
