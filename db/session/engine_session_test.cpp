/*
 * Drives engine sessions, and the databases and tables opened in them, through their public calls
 * and compares the results and exact error texts. The cases go from finding, naming and
 * configuring sessions over passwords, database names and transactions to what happens to open
 * tables when their database or session ends. Much of the state is shared: the default session,
 * the list of sessions and the dialog functions belong to the process, so a test has to mind what
 * it leaves in them. The fixtures supply a folder and a database named "Data", which the tests
 * close, rename or free as they need.
 */
#include "db/session/engine_session.h"

#include "db/engine/local_directory.h"
#include "db/session/session_testing.h"
#include "platform/core/description.h"
#include "platform/core/text.h"

namespace {

// The session is owned before it gets its name, so when a duplicate name raises, the unfinished
// session is freed with the exception.
TOwned<TEngineSession> NewSession(const std::string& name, TComponent* owner = nullptr) {
  TOwned<TEngineSession> session(new TEngineSession(owner));
  session->SetSessionName(name);
  return session;
}

TEST_F(TSessionTest, SessionsAreFoundByTheirNames) {
  EXPECT_EQ(GetDefaultSession().SessionName(), "Default");
  EXPECT_TRUE(GetDefaultSession().IsDefault());
  const auto other = NewSession("Other");
  EXPECT_FALSE(other->IsDefault());
  EXPECT_EQ(&Sessions().GetSession("OTHER"), other.get());
  EXPECT_EQ(Sessions().FindSession(""), &GetDefaultSession());
  EXPECT_EQ(ErrorOf([&] { Sessions().GetSession("None"); }), "Session name None is not valid.");
  // Letter case does not make a name different, so "other" collides with the living "Other".
  EXPECT_EQ(ErrorOf([&] { NewSession("other"); }), "Session name other already exists.");
  // An empty name is accepted here and refused when the session starts.
  const auto unnamed = NewSession("");
  EXPECT_EQ(ErrorOf([&] { unnamed->SetActive(true); }), "Session name is missing.");
}

TEST_F(TSessionTest, SettingsReachTheEngine) {
  const auto session = NewSession("Other");
  // While the session is inactive, Change has no engine session to tell and just stores the value;
  // the checks after SetActive prove that starting hands the stored settings over.
  session->SetMaxTableDataBufferSize(99999);
  session->SetLockRetryCount(3);
  // The range is 0 to 100, so 101 is dropped and the 20 from before is still there below.
  session->SetProgressSteps(101);
  session->SetPrivateDir(folder.Path);
  session->SetActive(true);
  EXPECT_EQ(session->Session().Settings().MaxTableDataBufferSize, 99999);
  EXPECT_EQ(session->Session().Settings().LockRetryCount, 3);
  EXPECT_EQ(session->Session().Settings().ProgressSteps, 20);
  EXPECT_EQ(session->Session().GetPrivateDir(), folder.Path);
  // Now the session is active, and the same kind of setter must reach the engine at once.
  session->SetLockProtocol(lpOptimistic);
  EXPECT_EQ(session->Session().Settings().LockProtocol, lpOptimistic);
  // SetRemote checks for an inactive session before it assigns, so the refused host is not stored.
  EXPECT_EQ(ErrorOf([&] { session->SetRemoteHost("server"); }), "Cannot perform this operation on an active session.");
  session->SetActive(false);
  session->SetRemotePort(1);  // nobody listens there
  session->SetSessionType(stRemote);
  // A start that fails must leave the session inactive, not half started.
  EXPECT_EQ(CodeOf([&] { session->SetActive(true); }), ENGINE_REMOTECONNECT);
  EXPECT_FALSE(session->Active());
}

TEST_F(TSessionTest, AnAutomaticNameGoesToAllOfTheOwner) {
  const TOwned<TComponent> form(new TComponent(nullptr));
  // The form owns these three and frees them, hence the plain pointers. The database and the table
  // exist before the session gets its automatic name, so the name has to be brought to them.
  auto* data = new TEngineDatabase(form.get());
  auto* table = new TEngineTable(form.get());
  auto* session = new TEngineSession(form.get());
  session->SetName("Session");
  session->SetAutoSessionName(true);
  const std::string name = session->SessionName();
  EXPECT_EQ(name, "Session_1");
  EXPECT_EQ(data->SessionName(), name);
  EXPECT_EQ(data->Session(), session);
  EXPECT_EQ(table->SessionName(), name);
  // A table made after the naming takes the automatic name from its owner too.
  EXPECT_EQ((new TEngineTable(form.get()))->SessionName(), name);
  session->SetName("Mine");
  // Renaming the component changes the text but keeps the number: Session_1 becomes Mine_1.
  EXPECT_EQ(table->SessionName(), "Mine_1");
  EXPECT_EQ(ErrorOf([&] { session->SetSessionName("x"); }),
            "Cannot perform this operation on the active auto-session.");
  // The constructor itself raises, because one owner cannot have a second session beside an
  // automatic one.
  EXPECT_EQ(ErrorOf([&] { new TEngineSession(form.get()); }), "This auto-session already exists.");
  session->Free();
  EXPECT_EQ(data->Session(), &GetDefaultSession());
}

TEST_F(TSessionTest, PasswordsAreAskedFor) {
  TEngineSession& session = GetDefaultSession();
  // With neither a handler nor a dialog function the answer is no.
  EXPECT_FALSE(session.GetPassword());
  ShowPasswordDialog = [](TEngineSession& asking) {
    asking.AddPassword("secret");
    return true;
  };
  EXPECT_TRUE(session.GetPassword());
  // The pointer is global to the process; left set, it would answer for later tests as well.
  ShowPasswordDialog = nullptr;
  EXPECT_TRUE(session.Session().PasswordExists("secret"));
  // The handler adds no password; its flag alone makes the result true.
  session.OnPassword = [](TObject*, bool& again) { again = true; };
  EXPECT_TRUE(session.GetPassword());
  session.RemoveAllPasswords();
  EXPECT_FALSE(session.Session().PasswordExists("secret"));
}

TEST_F(TSessionTest, DatabaseNamesAreCheckedWhenTheyAreGiven) {
  const TOwned<TEngineDatabase> other(new TEngineDatabase(nullptr));
  EXPECT_EQ(ErrorOf([&] { other->Open(); }), "Database name is missing.");
  EXPECT_EQ(ErrorOf([&] { other->SetDatabaseName("c:/data"); }), "Database name c:\\data is not valid.");
  EXPECT_EQ(ErrorOf([&] { other->SetDatabaseName("DATA"); }), "Database name DATA already exists.");
  database->Open();
  EXPECT_EQ(ErrorOf([&] { database->SetDirectory("elsewhere"); }),
            "Cannot perform this operation on an open database.");
  const auto table = NewTable("Horses");
  // An unknown session name is accepted when set and reported when the table opens.
  table->SetSessionName("None");
  EXPECT_EQ(ErrorOf([&] { table->Open(); }), "Session name None is not valid.");
}

TEST_F(TSessionTest, ASharedDatabaseOutlivesItsLender) {
  database->SetHandleShared(true);
  database->Open();
  const TOwned<TEngineDatabase> other(new TEngineDatabase(nullptr));
  // Sharing is switched on before the name is given, since "Data" is already taken in this
  // session. No directory is set: the handle comes from the database that is already open.
  other->SetHandleShared(true);
  other->SetDatabaseName("Data");
  other->Open();
  EXPECT_EQ(other->Handle(), database->Handle());
  database->Close();
  EXPECT_TRUE(other->Handle()->TableExists("Horses", false));
}

TEST_F(TSessionTest, AFolderOrMemoryIsADatabaseForAsLongAsItIsUsed) {
  TEngineSession& session = GetDefaultSession();
  // Databases that the session makes itself now go away with their last user, which the null after
  // Close relies on.
  session.SetKeepConnections(false);
  for (const std::string& name : {folder.Native, std::string("Memory")}) {
    const TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetDatabaseName(name);
    table->SetTableName("Numbers");
    table->FieldDefs().Add(TFieldDef::Parse("Number=ftInteger"));
    table->CreateTable();
    table->Open();
    ASSERT_NE(session.FindDatabase(table->DatabaseName()), nullptr);
    EXPECT_EQ(table->Database()->Handle()->GetPath(), name == "Memory" ? "" : folder.Path);
    table->Close();
    EXPECT_EQ(session.FindDatabase(table->DatabaseName()), nullptr);
    if (name == "Memory") table->DeleteTable();  // it would outlive this test
  }
  // The folder's table stays on disk after its temporary database has gone, and is found through
  // the fixture's database.
  EXPECT_TRUE(NewTable("Numbers")->GetExists());
}

using TTransactionTest = TAnySessionTest;
IN_EVERY_WAY(TTransactionTest);

TEST_P(TTransactionTest, TransactionsKeepAllOrNothing) {
  database->Close();
  EXPECT_EQ(ErrorOf([&] { database->StartTransaction(); }), "Cannot perform this operation on a closed database.");
  // Opening the table opens its database again, so the next errors are about the missing
  // transaction and not about a closed database.
  const auto table = Open();
  EXPECT_EQ(ErrorOf([&] { database->Commit(); }), "Database Data has no active transaction.");
  EXPECT_EQ(ErrorOf([&] { database->Rollback(); }), "Database Data has no active transaction.");
  database->StartTransaction();
  EXPECT_EQ(ErrorOf([&] { database->StartTransaction(); }), "Database Data already has an active transaction.");
  Append(*table, 1, "Apollo");
  database->Commit();
  database->StartTransaction();
  Append(*table, 2, "Bella");
  EXPECT_TRUE(database->InTransaction());
  database->Rollback();
  EXPECT_FALSE(database->InTransaction());
  // Record 2 was rolled back, so rereading has to leave 1 alone.
  table->Refresh();
  EXPECT_EQ(Numbers(*table), std::vector{1});

  // Datasets may come and go in it.
  database->StartTransaction();
  Append(*table, 3, "Cora");
  table->Close();
  table->Open();
  // The reopened table sees record 3 before it is committed, as it belongs to the same
  // transaction.
  EXPECT_EQ(Numbers(*table), (std::vector{1, 3}));
  database->Commit();
  EXPECT_EQ(Numbers(*table), (std::vector{1, 3}));
}

// Whatever comes first: a table may be opened before the reading of its database has ended.
TEST_F(TSessionTest, AFormOpensWhatItDescribes) {
  database->Close();
  // Frees the name "Data" for the database in the description, which would otherwise collide with
  // this one.
  database->SetDatabaseName("Other");
  const TOwned<TComponent> form(new TComponent(nullptr));
  const std::string path = ReplaceText(folder.Native, "\\", "/");
  ReadDescription(*form,
                  "TComponent Form\n"
                  "  TEngineTable Horses DatabaseName=\"Data\" TableName=\"Horses\" Active=yes\n"
                  "  TEngineDatabase Database Connected=yes DatabaseName=\"Data\" Directory=\"" +
                      path +
                      "\"\n"
                      "  TEngineSession Session SessionName=\"Mine\" LockProtocol=lpOptimistic Active=yes\n");
  auto* data = dynamic_cast<TEngineDatabase*>(form->FindComponent("Database"));
  auto* session = dynamic_cast<TEngineSession*>(form->FindComponent("Session"));
  const auto* horses = dynamic_cast<TEngineTable*>(form->FindComponent("Horses"));
  EXPECT_TRUE(horses->Active());
  EXPECT_TRUE(data->Connected());
  // The table is described before its database; the same pointer shows that it waited for this one
  // and did not get another.
  EXPECT_EQ(horses->Database(), data);
  EXPECT_TRUE(session->Active());
  EXPECT_EQ(session->Session().Settings().LockProtocol, lpOptimistic);
}

TEST_F(TSessionTest, WhatEndsClosesWhatIsOpenInIt) {
  const auto table = Open();
  table->Append();
  table->FieldByName("Number").SetAsInteger(5);
  database->Close();
  EXPECT_FALSE(table->Active());
  table->Open();
  EXPECT_EQ(Numbers(*table), std::vector{5});  // closing has posted it
  GetDefaultSession().SetActive(false);
  EXPECT_FALSE(table->Active());
  EXPECT_FALSE(database->Connected());

  // A record that cannot be posted does not keep the database from ending.
  table->Open();
  table->Append();
  // Number 5 is stored already, so posting this record violates the key. An explicit Close reports
  // that and leaves the database open, while Free ends it regardless.
  table->FieldByName("Number").SetAsInteger(5);
  EXPECT_EQ(CodeOf([&] { database->Close(); }), ENGINE_KEYVIOL);
  EXPECT_TRUE(database->Connected());
  SetExceptionHandler([](const std::exception&) {});
  database->Free();
  EXPECT_FALSE(table->Active());
  EXPECT_EQ(table->Database(), nullptr);
}

TEST_F(TSessionTest, ARecordThatCannotBePostedOutlivesNoSession) {
  // Stored through the default session, so that the 5 appended in the other session is a
  // duplicate.
  Append(*Open(), 5, "Clover");
  const TOwned<TEngineDatabase> data(new TEngineDatabase(nullptr));
  auto session = NewSession("Other");
  data->SetSessionName("Other");
  data->SetDatabaseName("Mine");
  data->SetDirectory(folder.Path);
  const auto table = NewTable("Horses");
  table->SetSessionName("Other");
  table->SetDatabaseName("Mine");
  table->Open();
  table->Append();
  table->FieldByName("Number").SetAsInteger(5);
  // Static, so that the lambda can count without a capture.
  static int told = 0;
  SetExceptionHandler([](const std::exception&) { ++told; });
  session.reset();
  EXPECT_EQ(told, 1);
  EXPECT_FALSE(table->Active());
  EXPECT_FALSE(data->Connected());
  // Cancelling after the session has gone must do no harm; the count of 1 then shows that the
  // duplicate was never stored.
  table->Cancel();
  EXPECT_EQ(Open()->RecordCount(), 1);
}

TEST_F(TSessionTest, NoHandlerKeepsADatasetOpenInASessionThatHasEnded) {
  SetExceptionHandler([](const std::exception&) {});
  const auto table = NewTable("Horses");
  // Each pass lets one event abort while the session is being destroyed. The table must end up
  // closed and without a database both times, because its session no longer exists.
  for (TDataSetNotifyEvent TDataSet::*event : {&TDataSet::BeforeCancel, &TDataSet::BeforeClose}) {
    auto session = NewSession("Other");
    table->SetSessionName("Other");
    table->SetDatabaseName(folder.Path);
    table->Open();
    table->Append();  // without a number it cannot be posted
    table->FieldByName("Name").SetAsString("Clover");
    (*table).*event = [](TDataSet*) { Abort(); };
    session.reset();
    EXPECT_FALSE(table->Active());
    EXPECT_EQ(table->Database(), nullptr);
    EXPECT_THROW(table->First(), EDatabaseError);
    (*table).*event = {};
  }
}

}  // namespace
