/*
 * Lets event handlers close, free or restart components while a query, a repair, a password
 * question or a filter is at work, and expects a refusal or an orderly end. Other tests stop,
 * silence or cut off a loopback server during edits and searches, and check that tables can still
 * cancel, close or go on. The last ones free components from their own events and try this with
 * the events of a whole scene. The fixtures fill Horses first. Many tests count the calls of their
 * handler, as one that never ran would prove nothing.
 */
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <future>
#include <thread>

#include "db/remote/remote_session.h"
#include "db/session/auto_table.h"
#include "db/session/engine_query.h"
#include "db/session/session_testing.h"
#include "platform/core/clock.h"
#include "platform/core/published.h"
#include "platform/core/undisturbed.h"

// What handlers do in the middle of the engine's work, and what happens when a program or a server ends there.

namespace {

using ::testing::ElementsAre;

constexpr auto AtWork = "Cannot perform this operation while the database is at work";

class THandlerTest : public TAnySessionTest {
 protected:
  THandlerTest() {
    const auto horses = Open();
    // Thirty horses, so that joining the table with itself gives 900 rows and the progress event
    // has time to come.
    for (int i = 1; i <= 30; ++i) Append(*horses, i, "Horse " + std::to_string(i), "Notes " + std::to_string(i));
  }

  // Each of the ways to end what is at work; they must all be refused.
  void TryToEnd(const std::vector<std::function<void()>>& own) {
    // Counted before anything is tried: the tests read this number to know that their handler ran
    // at all.
    ++calls;
    // The caller passes the ways to end its own object. Those through the database and the session
    // are the same for everybody and follow here.
    for (const auto& end : own) EXPECT_EQ(ErrorOf(end), AtWork);
    EXPECT_EQ(ErrorOf([&] { database->Close(); }), AtWork);
    EXPECT_EQ(ErrorOf([&] { database->Free(); }), AtWork);
    EXPECT_EQ(ErrorOf([&] { GetDefaultSession().SetActive(false); }), AtWork);
    EXPECT_EQ(ErrorOf([&] { GetDefaultSession().Free(); }), AtWork);
  }

  int calls = 0;
};
IN_EVERY_WAY(THandlerTest);

TEST_P(THandlerTest, AStatementOutlivesItsHandler) {
  const TOwned<TEngineQuery> query(new TEngineQuery(nullptr));
  query->SetDatabaseName("Data");
  query->SetSQL("SELECT A.Number FROM Horses A, Horses B");
  query->OnQueryProgress = [&](TObject*, int, bool&) {
    EXPECT_EQ(ErrorOf([&] { database->StartTransaction(); }), AtWork);
    TryToEnd({[&] { query->SetSQL("SELECT * FROM Horses"); }, [&] { query->SQL().SetText("SELECT * FROM Horses"); },
              [&] { query->UnPrepare(); }, [&] { query->InitFieldDefs(); }, [&] { query->Free(); }});
    // The query is in the middle of opening, which is refused with a message of its own.
    EXPECT_EQ(ErrorOf([&] { query->Open(); }), "Cannot open a dataset that is being opened");
    const auto other = Open();  // the rest of the database serves as always
    EXPECT_EQ(Number(*other), 1);
  };
  query->Open();
  EXPECT_GT(calls, 0);
  EXPECT_EQ(query->RecordCount(), 900);
  query->Close();
  // Had one of the refused texts been taken over, this would now give 30 rows and not 900.
  query->Open();
  EXPECT_EQ(query->RecordCount(), 900);  // the text is the one that ran
}

TEST_P(THandlerTest, AStatementKeepsItsTransaction) {
  // Each call gives a query of its own, so the statements in the handler run beside the update and
  // not through it.
  const auto query = [&](const std::string& database_name, const std::string& sql) {
    TOwned<TEngineQuery> made(new TEngineQuery(nullptr));
    made->SetDatabaseName(database_name);
    made->SetSQL(sql);
    return made;
  };
  std::vector<std::string> names{"Data"};
  if (!server) names.push_back(folder.Path);  // another database of the same folder, and thus the same transaction
  const auto update = query("Data", "UPDATE Horses SET Fee = Number");
  update->OnQueryProgress = [&](TObject*, int percent, bool&) {
    ++calls;
    for (const std::string& name : names) {
      // Any of these would end the transaction that the update is working in, or begin another
      // within it.
      for (const char* sql : {"ROLLBACK", "COMMIT", "START TRANSACTION"})
        EXPECT_EQ(ErrorOf([&] { query(name, sql)->Open(); }), AtWork) << sql;
      if (server) continue;  // which parses these
      // Here the COMMIT stands inside a longer text, at the end of an UPDATE or after a first
      // statement, so a look at the first word would not find it.
      for (const char* sql : {"UPDATE Horses SET Born = NULL COMMIT INTERVAL 1", "DROP TABLE IF EXISTS None; COMMIT"})
        EXPECT_EQ(ErrorOf([&] { query(name, sql)->Open(); }), AtWork) << sql;
    }
    // Gives up in the second half, when part of the records already have their new Fee.
    if (percent > 50) throw Exception("Enough");
  };
  EXPECT_EQ(ErrorOf([&] { update->Open(); }), "Enough");
  EXPECT_GT(calls, 0);
  if (!server) {
    EXPECT_TRUE(Open()->FieldByName("Fee").IsNull()) << "it is taken back whole";
  }
}

TEST_P(THandlerTest, WorkOnAWholeTableOutlivesItsHandlers) {
  auto table = NewTable("Horses");
  // One handler serves the three events: repairing, restructuring and the question about lost
  // data.
  const auto try_it = [&] { TryToEnd({[&] { table->Free(); }, [&] { table->Open(); }}); };
  table->OnRepairProgress = [&](TObject*, const std::string&, int) { try_it(); };
  table->OnRestructureProgress = [&](TObject*, int) { try_it(); };
  table->OnDataLost = [&](TObject*, TDataLossCause, const std::string&, bool&, bool&) { try_it(); };
  EXPECT_TRUE(table->RepairTable());
  // Reads the count and sets it back to 0, so that the check after AlterTable speaks for the
  // restructuring alone.
  EXPECT_GT(std::exchange(calls, 0), 0);
  table->RestructureFieldDefs().Update();
  // Without a changed definition AlterTable might have nothing to do, and no progress to report.
  table->RestructureFieldDefs().Find("Name").Size = 40;
  table->AlterTable(table->Properties());
  EXPECT_GT(calls, 0);
  EXPECT_EQ(Numbers(*Open()).size(), 30u);
}

TEST_P(THandlerTest, AQuestionForAPasswordOutlivesItsHandler) {
  auto table = NewTable("Secrets");
  table->FieldDefs().Add(TFieldDef::Parse("Number=ftInteger"));
  table->CreateTable({.Encrypted = true, .Password = "carrot", .Description = ""});
  TEngineSession& session = GetDefaultSession();
  // The session must forget the password with which the table was made, or Open would not have to
  // ask.
  session.RemoveAllPasswords();
  session.OnPassword = [&](TObject*, bool& again) {
    TryToEnd({[&] { table->Free(); }});
    session.AddPassword("carrot");
    // Asks for another try with the password just added. One call is expected in all, so that try
    // must succeed.
    again = true;
  };
  table->Open();
  EXPECT_EQ(calls, 1);
}

TEST_P(THandlerTest, AFilterOutlivesItsHandler) {
  constexpr auto computing = "Cannot perform this operation while a record is computed";
  const auto horses = Open();
  horses->SetOnFilterRecord([&](TDataSet*, bool&) {
    // Only the first record tries to end things. The handler never touches its bool argument, so
    // all 30 records stay in.
    if (calls++ > 0) return;
    for (const std::function<void()>& end : std::vector<std::function<void()>>{
             [&] { horses->Free(); }, [&] { database->Free(); }, [&] { GetDefaultSession().Free(); }})
      EXPECT_EQ(ErrorOf(end), computing);
  });
  horses->SetFiltered(true);
  EXPECT_EQ(horses->RecordCount(), 30);
}

// --- Only with a server ----------------------------------------------------------------------------------------------

class TServerHandlerTest : public TSessionTest {
 protected:
  // The version is a parameter so that the tests of broken links can run the same fixture with
  // more than one.
  explicit TServerHandlerTest(std::int64_t version = ClientVersion) : TSessionTest({"Remote", version}) {
    const auto horses = Open();
    for (int i = 1; i <= 6; ++i) Append(*horses, i, "Horse " + std::to_string(i), "Notes " + std::to_string(i));
  }

  // Two tables with typed text close; it is told that this is lost.
  void CloseWithout(const std::function<void()>& lose_server) {
    const auto edited = Open(), added = Open();
    edited->Edit();
    edited->FieldByName("Notes").SetAsString("typed");
    added->Append();
    added->FieldByName("Number").SetAsInteger(7);
    lose_server();
    // The handler below captures nothing, so its counter has to be static, and is set back for
    // each use.
    static int told;
    told = 0;
    SetExceptionHandler([](const std::exception& error) {
      // Counts only a lost connection. Another engine error adds nothing, and an exception of
      // another kind makes the cast throw.
      told += dynamic_cast<const EEngineError&>(error).ErrorCode == ENGINE_REMOTECONNECT;
    });
    // The two tables close in different ways: edited by itself, added along with its database.
    // Each has typed text to lose and tells it once, which makes two.
    edited->Close();
    database->Close();
    EXPECT_FALSE(edited->Active() || added->Active());
    EXPECT_EQ(told, 2);
  }

  // Works only when the default session is a remote one; otherwise the cast throws.
  TRemoteSettings& Settings() { return dynamic_cast<TRemoteSession&>(GetDefaultSession().Session()).Link().Settings; }

  // Three tables in which nothing was typed, while the server takes what comes and answers nothing.
  void EndInSilence(const std::function<void(TDataSet&)>& end) {
    const auto added = Open(), edited = Open(), reading = Open();
    // The three leave the server different things to release: a new record, an edit of record 3
    // and a read in blocks.
    added->Append();
    edited->FindKey({3});
    edited->Edit();
    reading->SetBlockReadSize(2);
    Settings().ReleaseTimeout = 1;
    server->FallSilent();
    const std::int64_t start = TickCount();
    for (TDataSet* table : {added.get(), edited.get(), reading.get()}) end(*table);
    EXPECT_LT(TickCount() - start, 9'000);  // five times the second
    // When `end` closes the tables there is nothing more to see. After Cancel the appended table
    // stands on its last record, 6, and the other one on the record it was editing.
    if (!added->Active()) return;
    EXPECT_EQ(Number(*added), 6);
    EXPECT_EQ(Number(*edited), 3);
  }
};

TEST_F(TServerHandlerTest, ATraceMovesAndEndsNothing) {
  const auto horses = Open(), other = Open();
  TEngineSession& session = GetDefaultSession();
  int lines = 0;
  session.OnRemoteTrace = [&](TObject*, const std::string&) {
    ++lines;
    for (const std::function<void()>& end :
         std::vector<std::function<void()>>{[&] { horses->Close(); }, [&] { horses->Free(); },
                                            [&] { database->Close(); }, [&] { session.SetActive(false); }})
      EXPECT_EQ(ErrorOf(end), AtWork);
    // The other table uses the same connection, on which a call is under way, so its request is
    // refused and not sent in between.
    EXPECT_EQ(CodeOf([&] { other->Refresh(); }), ENGINE_REMOTECALLBACKERR);
  };
  session.SetRemoteTrace(true);
  EXPECT_THAT(Numbers(*horses), ElementsAre(1, 2, 3, 4, 5, 6));
  EXPECT_GT(lines, 0);
  session.SetRemoteTrace(false);
  // With the trace off, the table that was refused above reads as usual; the refusal left nothing
  // behind.
  EXPECT_THAT(Numbers(*other), ElementsAre(1, 2, 3, 4, 5, 6));
}

// The server goes on sending while such a handler runs.
TEST_F(TServerHandlerTest, AHandlerThatReadsTakesNobodysReply) {
  auto rides = NewTable("Rides");
  rides->FieldDefs().Add(TFieldDef::Parse("Number=ftInteger"));
  rides->CreateTable();
  {
    rides->Open();
    // Fifty records with the same number, so that the unique index added below cannot be built and
    // AlterTable ends in a key violation.
    for (int i = 0; i < 50; ++i) rides->Append(), rides->FieldByName("Number").SetAsInteger(7), rides->Post();
    rides->Close();
  }
  const auto horses = Open();
  // Whether the server is still sending when the handler makes its call is a matter of timing, so
  // a single pass would show little.
  for (int i = 0; i < 5; ++i) {
    rides->RestructureFieldDefs().Update();
    rides->RestructureIndexDefs().Clear();
    rides->RestructureIndexDefs().Add({.Name = "Once", .Fields = "Number", .Options = {ixUnique}});
    int refused = 0;
    rides->OnRestructureProgress = [&](TObject*, int) {
      // A request from here would have to share the line with the replies to AlterTable, and could
      // take one of them for its own. It must be refused each time.
      refused += CodeOf([&] { horses->Refresh(); }) == ENGINE_REMOTECALLBACKERR;
    };
    EXPECT_EQ(CodeOf([&] { rides->AlterTable(rides->Properties()); }), ENGINE_KEYVIOL);
    EXPECT_GT(refused, 0);
    // The records come back whole only if the replies on the connection are still in step with the
    // requests.
    EXPECT_THAT(Numbers(*horses), ElementsAre(1, 2, 3, 4, 5, 6));
  }
}

TEST_F(TServerHandlerTest, AnEditCanBeGivenUpWhenTheServerHasGone) {
  const auto horses = Open(), added = Open();
  horses->FindKey({3});
  horses->Edit();
  horses->FieldByName("Name").SetAsString("Changed");
  added->Append();
  added->FieldByName("Notes").SetAsString("Much");
  server.reset();
  // The failed Post leaves the edit open, so that the user can still decide what becomes of it.
  EXPECT_EQ(CodeOf([&] { horses->Post(); }), ENGINE_REMOTECONNECT);
  // No server is left to ask, so "Horse 3" has to come from what the table itself still holds.
  horses->Cancel();
  EXPECT_EQ(horses->State(), dsBrowse);
  EXPECT_EQ(horses->FieldByName("Name").AsString(), "Horse 3");
  added->Cancel();
  EXPECT_EQ(added->State(), dsBrowse);
  EXPECT_EQ(Number(*added), 6);  // an empty table would take the next edit for a new record
  // Giving up an edit works without the server, but beginning one does not.
  EXPECT_EQ(CodeOf([&] { horses->Edit(); }), ENGINE_REMOTECONNECT);
}

TEST_F(TServerHandlerTest, AnEditThatWasOnlyBegunKeepsNothingOpen) {
  const auto horses = Open(), reading = Open();
  horses->Edit();
  reading->SetBlockReadSize(2);
  server.reset();
  // Nothing was typed, so nothing is lost: this must neither throw nor leave a table open.
  database->Close();
  EXPECT_FALSE(horses->Active() || reading->Active());
  GetDefaultSession().SetActive(false);
  GetDefaultSession().SetRemotePort(12005);
}

TEST_F(TServerHandlerTest, WhatNobodyCanTakeIsToldAndClosed) {
  CloseWithout([&] { server.reset(); });
}

TEST_F(TServerHandlerTest, ASilentServerHoldsUpNoCancel) {
  EndInSilence([](TDataSet& table) { table.Cancel(); });
}

TEST_F(TServerHandlerTest, ASilentServerHoldsUpNoClose) {
  EndInSilence([](TDataSet& table) { table.Close(); });
}

// They are read again when the table that they follow gives up an edit, or closes.
TEST_F(TServerHandlerTest, ASilentServerIsNotWaitedForByDetails) {
  const auto master = Open(), detail = NewTable("Horses");
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(master.get());
  detail->SetMasterFields("Number");
  detail->SetMasterSource(source.get());
  detail->Open();
  master->Append();
  Settings().ReleaseTimeout = 1;
  server->FallSilent();
  const std::int64_t start = TickCount();
  // The cancel of the master makes the detail read again, and that read fails. The error comes
  // through, but the master has given up its new record and stands on 6.
  EXPECT_EQ(CodeOf([&] { master->Cancel(); }), ENGINE_REMOTECONNECT);
  EXPECT_EQ(Number(*master), 6);
  // The same with Close: it reports the failure of the detail, and the master is closed
  // nevertheless.
  EXPECT_EQ(CodeOf([&] { master->Close(); }), ENGINE_REMOTECONNECT);
  EXPECT_FALSE(master->Active());
  // The silent server may cost a few timeouts, but the whole must come to an end within 20
  // seconds.
  EXPECT_LT(TickCount() - start, 20'000);
}

// Nobody knows whether it was stored. When no new connection can be had either, the table closes.
TEST_F(TServerHandlerTest, WhatIsPostedIntoSilenceStaysTyped) {
  const auto horses = Open();
  horses->Edit();
  horses->FieldByName("Name").SetAsString("Typed");
  Settings().Timeout = 1;
  server->FallSilent();
  // Close stores the edit first. No answer comes within the second allowed, so it throws, and the
  // table stays open with the typed text.
  EXPECT_EQ(CodeOf([&] { horses->Close(); }), ENGINE_REMOTECOMMLOST);
  EXPECT_EQ(horses->FieldByName("Name").AsString(), "Typed");
  static int told;
  told = 0;
  SetExceptionHandler([](const std::exception&) { ++told; });
  // On the second try the text is given up: the loss goes to the exception handler once, and Close
  // itself does not throw.
  horses->Close();
  EXPECT_FALSE(horses->Active());
  EXPECT_EQ(told, 1);
}

// What a server has not heard of it hears when the link stands again: nobody is locked out.
TEST_F(TServerHandlerTest, ALockIsGivenBackOverTheNextConnection) {
  const auto horses = Open();
  horses->Edit();
  // The connection ends while the record is locked, so the Cancel that follows cannot tell the
  // server to release it.
  server->HangUp();
  horses->Cancel();
  EXPECT_EQ(Number(*horses), 1);
  // Needs the server and so brings the connection back, and with it the release that was still
  // owed.
  horses->Refresh();
  const TOwned<TEngineSession> local(new TEngineSession(nullptr));
  local->SetSessionName("Local");
  const TOwned<TEngineTable> other(new TEngineTable(nullptr));
  other->SetSessionName("Local");
  other->SetDatabaseName(folder.Path);
  other->SetTableName("Horses");
  other->Open();
  // A local session on the same folder takes the same first record. It could not edit and post it
  // if the lock were still held.
  other->Edit();
  other->FieldByName("Name").SetAsString("Free");
  other->Post();
}

// --- Links that break ------------------------------------------------------------------------------------------------

class TBrokenLinkTest : public ::testing::WithParamInterface<int>, public TServerHandlerTest {
 protected:
  // The parameter of the test is the client version handed to the session.
  TBrokenLinkTest() : TServerHandlerTest(GetParam()) {}

  // Has the link break at each request of the work in turn, before and after the server has done it.
  void AtEachRequest(const std::function<void()>& work) {
    for (const auto how :
         {TLoopbackServer::bkBeforeWork, TLoopbackServer::bkAfterWork, TLoopbackServer::bkWithinReply}) {
      // If the work makes three requests, the passes 0, 1 and 2 each break one of them and pass 3
      // runs unbroken, which ends the loop. The work is therefore called many times and has to
      // leave things so that it can start again. The limit of 200 stops work whose requests never
      // run out.
      for (int skip = 0; skip < 200; ++skip) {
        SCOPED_TRACE("request " + std::to_string(skip) + ", break " + std::to_string(how));
        server->BreakAt(skip, how);
        work();
        // After a failure further passes would only repeat it.
        if (!server->HasBroken() || HasFailure()) break;
      }
      // Turns breaking off before the next kind, and for whatever the test does afterwards.
      server->BreakAt(-1, how);
    }
  }
};
INSTANTIATE_TEST_SUITE_P(, TBrokenLinkTest, ::testing::Values(32700, 30800));

TEST_P(TBrokenLinkTest, NoFilterStaysBehind) {
  const auto horses = Open();
  AtEachRequest([&] {
    EXPECT_TRUE(horses->Locate("Number;Name", {2, "Horse 2"}));
    EXPECT_TRUE(horses->Locate("Name", {"Horse 3"}, {loCaseInsensitive}));
    EXPECT_EQ(Number(*horses), 3);
    horses->SetFilter("Number > 3");
    horses->SetFiltered(true);
    // If a break left the first filter in force beside the second, no number could pass both and
    // the table would be empty. Only 1 and 2 may show.
    horses->SetFilter("Number < 3");
    EXPECT_THAT(Numbers(*horses), ElementsAre(1, 2));
    // Ends without a filter and with all six records, which is the state that the next pass starts
    // from.
    horses->SetFiltered(false);
    EXPECT_THAT(Numbers(*horses), ElementsAre(1, 2, 3, 4, 5, 6));
  });
}

TEST_P(TBrokenLinkTest, ASearchPassesOverNoRecord) {
  const auto horses = Open();
  // The filter is set but not switched on. FindNext and FindPrior go by it, while First still
  // leads to record 1.
  horses->SetFilter("Number > 3");
  AtEachRequest([&] {
    horses->First();
    // If the link breaks after the server has moved but before its reply arrives, a plain
    // repetition would move twice and pass over 5.
    for (const int number : {4, 5, 6}) {
      EXPECT_TRUE(horses->FindNext());
      EXPECT_EQ(Number(*horses), number);
    }
    EXPECT_FALSE(horses->FindNext());
    // The failed search stayed on 6, so the one backwards finds 5.
    EXPECT_TRUE(horses->FindPrior());
    EXPECT_EQ(Number(*horses), 5);
  });
}

TEST_P(TBrokenLinkTest, AMemoIsTheOldOrTheNewOne) {
  const auto horses = Open();
  int turn = 0;
  std::string stored = "Notes 1";
  AtEachRequest([&] {
    horses->First();
    // A hundred equal letters, another letter in each pass, so that the old text, the new one and
    // a mixture of both can be told apart.
    const std::string text(100, static_cast<char>('a' + turn++ % 26));
    bool posted = false;
    try {
      horses->Edit();
      horses->FieldByName("Notes").SetAsString(text);
      EXPECT_EQ(horses->FieldByName("Notes").AsString(), text);
      horses->Post();
      posted = true;
    } catch (const EEngineError& error) {
      // A lost link is the only error allowed here. Cancel then makes the table show what is
      // really stored.
      EXPECT_EQ(error.ErrorCode, ENGINE_REMOTECOMMLOST);
      horses->Cancel();
    }
    const std::string now = horses->FieldByName("Notes").AsString();
    // After a successful Post only the new text will do. After a failed one either will, because
    // the server may have stored it before the link broke; a part of one or the other will not.
    EXPECT_TRUE(now == text || (!posted && now == stored)) << now;
    // Remembers what was found, not what was written: after a failed Post they may differ.
    stored = now;
  });
}

// --- Others ----------------------------------------------------------------------------------------------------------

// Whoever still uses a component of this kind after its end finds nothing usable in its memory.
template <class T>
class TPoisoned : public T {
 public:
  using T::T;
  // Each type has one static block, so no two components of the same poisoned type may live at the
  // same time. The block is never returned, and so can be read even after the component has ended.
  static void* operator new(std::size_t) {
    alignas(std::max_align_t) static char memory[sizeof(TPoisoned)];
    return memory;
  }
  // Overwrites the whole object and releases nothing, so a later use meets these bytes and not the
  // old values.
  static void operator delete(void* memory, std::size_t size) { std::memset(memory, 0x5A, size); }
};

TEST_F(TSessionTest, AHandlerMayFreeItsComponent) {
  const auto free = [](TDataSet* sender) { sender->Free(); };
  const auto make = [](auto* dataset) {
    dataset->SetDatabaseName("Data");
    return dataset;
  };
  const auto query = [&] {
    auto* made = make(new TPoisoned<TEngineQuery>(nullptr));
    made->SetSQL("SELECT * FROM Horses");
    // Disconnect, SetSQL and a change of the text each close the query, and so free it in the
    // middle of that very call. The call must return without touching its object again.
    made->AfterClose = free;
    made->Open();
    return made;
  };
  query()->Disconnect();
  query()->SetSQL("SELECT Name FROM Horses");
  query()->SQL().SetText("SELECT Name FROM Horses");

  auto* table = make(new TPoisoned<TmeEngineTable>(nullptr));
  table->SetTableName("Horses");
  table->AfterOpen = free;
  table->OpenUp();

  auto* session = new TPoisoned<TEngineSession>(nullptr);
  session->SetSessionName("Starting");
  // The session is gone when its startup event returns, so SetActive must answer with an error and
  // not go on starting it.
  session->OnStartup = [](TObject* sender) { dynamic_cast<TEngineSession*>(sender)->Free(); };
  EXPECT_EQ(ErrorOf([&] { session->SetActive(true); }), "Cannot perform this operation on an inactive session.");

  session = new TPoisoned<TEngineSession>(nullptr);
  session->SetSessionName("Stopping");
  const TOwned<TEngineTable> other(new TEngineTable(nullptr));
  other->SetSessionName("Stopping");
  other->SetDatabaseName(folder.Path);
  other->SetTableName("Horses");
  other->Open();
  // Stopping the session closes the table, whose handler then frees the session that is being
  // stopped.
  other->AfterClose = [&](TDataSet*) { session->Free(); };
  session->SetActive(false);
  EXPECT_EQ(Sessions().FindSession("Stopping"), nullptr);

  table = make(new TPoisoned<TmeEngineTable>(nullptr));
  table->SetTableName("Horses");
  // Closed so that the next Open has to connect first; BeforeConnect then frees the very table
  // that asked for it.
  database->Close();
  database->BeforeConnect = [&](TObject*) { table->Free(); };
  EXPECT_EQ(ErrorOf([&] { table->Open(); }), "Cannot perform this operation on a closed dataset");
  // Has to be taken off, as it still refers to the freed table and would free it again at the next
  // connection.
  database->BeforeConnect = nullptr;
  database->Close();

  // The query frees itself when it closes. Here it does so while its database is ending.
  query();
  database->Free();  // closes it
  EXPECT_EQ(GetDefaultSession().FindDatabase("Data"), nullptr);
}

TEST_F(TSessionTest, AValueGoesIntoNoOtherRecord) {
  const auto horses = Open();
  for (int i = 1; i <= 2; ++i) Append(*horses, i, "Horse " + std::to_string(i));
  horses->First();
  horses->Edit();
  TField& name = horses->FieldByName("Name");
  // Runs while the value is on its way into the field. It gives up the edit and begins another on
  // record 2.
  name.OnValidate = [&](TField*) { horses->Cancel(), horses->Next(), horses->Edit(); };
  // The table is in edit mode again by now, but on another record. The value was meant for the
  // edit that has ended, so it is refused and record 2 keeps its name.
  EXPECT_EQ(ErrorOf([&] { name.SetAsString("Typed"); }), "Table is not in edit or insert mode.");
  EXPECT_EQ(Number(*horses), 2);
  EXPECT_EQ(name.AsString(), "Horse 2");
}

// A table with its fields, a query and a source, in a session of their own.
struct TScene {
  explicit TScene(const std::string& folder) {
    session->SetSessionName("Own");
    database->SetSessionName("Own");
    database->SetDatabaseName("Mine");
    database->SetDirectory(folder);
    for (TEngineDBDataSet* dataset : std::initializer_list<TEngineDBDataSet*>{table.Get(), query.Get()}) {
      dataset->SetSessionName("Own");
      dataset->SetDatabaseName("Mine");
    }
    table->SetTableName("Horses");
    query->SetSQL("SELECT Number, Name FROM Horses");
    source->SetDataSet(table.Get());
    const std::pair<TField*, const char*> fields[] = {
        {number.Get(), "Number"}, {name.Get(), "Name"}, {notes.Get(), "Notes"}};
    for (const auto& [field, of] : fields) {
      // The fields are made by hand and tied to the table before it opens, so their events can be
      // set in advance.
      field->SetFieldName(of);
      field->SetDataSet(table.Get());
    }
    name->SetSize(30);
  }
  ~TScene() {
    // These references turn null when a component ends, so one that went along with another is not
    // freed a second time.
    for (const TRef<TComponent>& one : RefsTo(All()))
      if (one) one->Free();
  }

  std::vector<TComponent*> All() const {
    // The order is fixed, because the big test below picks components by their place. Those that
    // have ended are left out, so a place is only reliable in a fresh scene.
    std::vector<TComponent*> all{source.Get(), name.Get(),  notes.Get(),    number.Get(),
                                 table.Get(),  query.Get(), database.Get(), session.Get()};
    std::erase(all, nullptr);
    return all;
  }

  void Use() const {
    // One call at a time: the component may end in it.
    const auto call = [](const auto& component, const auto& work) {
      try {
        if (component) work(*component.Get());
      } catch (const std::exception&) {  // it was closed meanwhile
      }
    };
    const auto type = [&](const std::string& text) {
      call(table, [](auto& one) { one.Edit(); });
      // SetText and Text are the ways of a control, and so reach the events for setting and
      // getting text.
      for (const auto& field : {name, notes}) call(field, [&](auto& one) { one.SetText(text); });
      call(name, [](auto& one) { one.Text(); });
    };
    const auto add = [&](int key) {
      call(table, [](auto& one) { one.Append(); });
      call(number, [&](auto& one) { one.SetAsInteger(key); });
      call(table, [](auto& one) { one.Post(); });
    };
    call(session, [](auto& one) { one.GetPassword(); });
    call(table, [](auto& one) { one.Open(); });
    call(table, [](auto& one) { one.Next(); });
    type("Cancelled");
    call(table, [](auto& one) { one.Cancel(); });
    type("Posted");
    call(table, [](auto& one) { one.Post(); });
    // Typed text ends in several ways: cancelled, posted, stored by a move to another record and,
    // further down, left to Close.
    type("Left");
    call(table, [](auto& one) { one.Prior(); });
    // The number 2 is taken, so Post fails and leads to the event for errors. The Cancel after it
    // gives up the record.
    add(2);  // there is one
    call(table, [](auto& one) { one.Cancel(); });
    add(9);
    call(table, [](auto& one) { one.Delete(); });
    call(table, [](auto& one) { one.Refresh(); });
    call(table, [](auto& one) { one.FindKey({3}); });
    call(table, [](auto& one) { one.Locate("Notes", {"Notes"}); });
    call(table, [](auto& one) { one.Lookup("Number", {4}, "Name"); });
    call(table, [](auto& one) { one.SetRange({2}, {3}); });
    call(table, [](auto& one) { one.SetIndexName("ByName"); });
    call(table, [](auto& one) { one.SetFiltered(true); });
    call(table, [](auto& one) { one.FindNext(); });
    type("Closed");
    call(table, [](auto& one) { one.Close(); });
    call(query, [](auto& one) { one.Open(); });
    call(query, [](auto& one) { one.SetSQL("SELECT Name FROM Horses"); });
    call(query, [](auto& one) { one.Open(); });
    call(database, [](auto& one) { one.Close(); });
    call(session, [](auto& one) { one.SetActive(false); });
    // Starts the session once more, so that events of its start can also come after everything
    // else has been closed.
    call(session, [](auto& one) { one.SetActive(true); });
  }

  // These references do not keep their components alive: a handler may free any of them, and the
  // destructor takes care of the rest.
  TRef<TEngineSession> session = new TEngineSession(nullptr);
  TRef<TEngineDatabase> database = new TEngineDatabase(nullptr);
  TRef<TEngineTable> table = new TEngineTable(nullptr);
  TRef<TEngineQuery> query = new TEngineQuery(nullptr);
  TRef<TDataSource> source = new TDataSource(nullptr);
  TRef<TField> number = new TIntegerField(nullptr), name = new TStringField(nullptr), notes = new TMemoField(nullptr);
};

// A property takes only an event of its own type.
template <class... Events>
bool Arm(TObject& object, const TProperty& event, const std::function<void()>& call) {
  // Makes a handler of each event type in turn. One of the wrong type does not stay in the
  // property, so reading it back tells whether the right type was found. If none fits, the answer
  // is false and the test names the event.
  for (const TAnyEvent& handler : {TAnyEvent(Events([call](auto&&...) { call(); }))...}) {
    event.Set(object, handler);
    if (event.Get(object).AsEvent) return true;
  }
  return false;
}

// Every event of everything in the scene comes with a handler that ends or closes something, at its first call and at
// its last one. Most of what can go wrong here only the sanitizers see. CASES=1 names each case.
TEST_F(TSessionTest, AnyHandlerMayEndAnything) {
  // Errors reported to the handler are expected here and are ignored.
  SetExceptionHandler([](const std::exception&) {});
  // Strikes that free nothing. The last one leaves the table open again and in an edit that the
  // interrupted call knows nothing about.
  const std::vector<std::function<void(TEngineTable&)>> closings{
      [](auto& table) { table.Close(); }, [](auto& table) { table.Cancel(); },
      [](auto& table) { table.Close(), table.Open(), table.Edit(); }};

  // Answers how often the event came. The handler strikes at call number `at`, from 1.
  const auto run = [&](std::size_t component, const TProperty& event, std::size_t strike, int at) {
    {
      const auto horses = Open();
      // An earlier run may have changed or deleted records, so any of the horses 1 to 4 that is
      // missing is put back.
      for (int i = 1; i <= 4; ++i)
        if (!horses->FindKey({i})) Append(*horses, i, "Horse " + std::to_string(i), "Notes");
    }
    int calls = 0;
    const TScene scene(folder.Path);
    std::vector<std::function<void()>> strikes;
    // The first strikes each free one component, in the order of All(); the closings follow. With
    // eight components, strike 4 frees the table and strike 8 is its Close.
    for (const TRef<TComponent>& one : RefsTo(scene.All())) strikes.emplace_back([one] { one ? one->Free() : void(); });
    for (const auto& closing : closings)
      strikes.emplace_back([&] { scene.table ? closing(*scene.table.Get()) : void(); });
    const auto call = [&] {
      // The count begins at 1, so with `at` 0 the handler never strikes and the run only counts.
      if (++calls == at) strikes[strike]();
    };
    EXPECT_TRUE(
        (Arm<TNotifyEvent, TDataSetNotifyEvent, TDataSetErrorEvent, TFilterRecordEvent, TFieldNotifyEvent,
             TFieldGetTextEvent, TFieldSetTextEvent, TDataChangeEvent, TEnginePasswordEvent, TLoginEvent, TTraceEvent,
             TProgressEvent, TSteppedProgressEvent, TLogEvent, TDataLostEvent, TQueryProgressEvent>(
            *scene.All()[component], event, call)))
        << event.Name;
    scene.Use();
    return calls;
  };
  int came = 0;
  const std::size_t components = TScene(folder.Path).All().size();
  for (std::size_t component = 0; component < components; ++component)
    for (const TProperty* event : TScene(folder.Path).All()[component]->ClassType().Properties()) {
      if (event->Type->Kind != pkEvent) continue;
      // A run without a strike tells how often the event comes. Events that the script never
      // raises are not tried any further.
      const int calls = run(component, *event, 0, 0);
      came += calls > 0;
      for (std::size_t strike = 0; calls > 0 && strike < components + closings.size(); ++strike)
        for (const int at : {1, calls}) {
          if (getenv("CASES"))
            std::cerr << component << "." << event->Name << ", strike " << strike << " at " << at << std::endl;
          run(component, *event, strike, at);
          // Whatever was freed or closed, and in whatever order, the scene must be gone
          // completely: its session is no longer registered.
          ASSERT_EQ(Sessions().FindSession("Own"), nullptr);
        }
    }
  // Guards the test itself. If the script stopped raising events, the loops would have nothing to
  // try and would pass.
  EXPECT_GT(came, 30);
}

// A server that takes a connection and says nothing.
TEST_F(TSessionTest, OneSessionsWaitingHoldsUpNoOther) {
  std::promise<void> connected;
  // Tells that the connection has been taken, then only reads. The client's attempt to start gets
  // no answer.
  const TScriptedServer silent([&](TPeer& peer, int) {
    connected.set_value();
    peer.Receive();
    peer.Receive();
  });
  auto waiting = std::async(std::launch::async, [&] {
    const TOwned<TEngineSession> session(new TEngineSession(nullptr));
    session->SetSessionName("Waiting");
    session->SetSessionType(stRemote);
    session->SetRemotePort(silent.Port());
    return CodeOf([&] { session->SetActive(true); });
  });
  // Only now is the first session known to be waiting, so the second really works beside it.
  connected.get_future().wait();
  auto working = std::async(std::launch::async, [&] {
    const TOwned<TEngineSession> session(new TEngineSession(nullptr));
    session->SetSessionName("Working");
    TOwned<TEngineTable> table(new TEngineTable(nullptr));
    table->SetSessionName("Working");
    table->SetDatabaseName(folder.Path);
    table->SetTableName("Horses");
    table->Open();
    table->Close();
  });
  // With a common lock held during the wait, the second session could not finish, and this limit
  // turns the standstill into a failure.
  EXPECT_EQ(working.wait_for(std::chrono::seconds(20)), std::future_status::ready);
  // Ends the wait of the first session; without it the next line would not return.
  const_cast<TScriptedServer&>(silent).HangUp();
  EXPECT_EQ(waiting.get(), ENGINE_REMOTECONNECT);
}

TEST_F(TSessionTest, ThreadsMakeTheirDatabasesAtTheSameTime) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([i] {
      const TOwned<TEngineSession> session(new TEngineSession(nullptr));
      session->SetSessionName("Thread " + std::to_string(i));
      // The four threads make and end 12,000 databases in all, so that the common lists are
      // changed from several sides at once.
      for (int made = 0; made < 3000; ++made) {
        const TOwned<TEngineDatabase> database(new TEngineDatabase(nullptr));
        database->SetDatabaseName("A database with a long name " + std::to_string(i));
        database->SetSessionName(session->SessionName());
      }
    });
  for (std::thread& thread : threads) thread.join();
  // Only the database of the fixture may be left in the default session.
  EXPECT_THAT(GetDefaultSession().Databases(), ElementsAre(database));
}

// The toolkit does so when it loses its screen.
TEST_F(TSessionTest, AnEndInTheMiddleStoresNothing) {
  {
    const auto horses = Open();
    Append(*horses, 1, "Clover", "A long story");
  }
  // Closed before the fork, so that parent and child do not share an open database.
  database->Close();
  const pid_t child = fork();
  if (child == 0) {
    // Released from its owner on purpose: the table is never freed and is still in an edit when
    // the process ends.
    TEngineTable& edited = *Open().release();
    edited.Edit();
    edited.FieldByName("Name").SetAsString("oops");
    edited.FieldByName("Notes").SetAsString("oops");
    TEngineTable& added = *Open().release();
    added.Append();
    added.FieldByName("Number").SetAsInteger(2);
    TEngineTable& stored = *Open().release();
    Append(stored, 3, "Posted");
    // An ordinary exit still runs the cleanup of static objects. That cleanup must not store what
    // was only typed.
    std::exit(1);
  }
  int status = 0;
  ASSERT_EQ(waitpid(child, &status, 0), child);
  EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 1);
  const auto horses = Open();
  // Number 3 was posted and is there; number 2 was only typed. The first horse keeps its old name
  // and its old memo.
  EXPECT_THAT(Numbers(*horses), ElementsAre(1, 3));
  horses->First();
  EXPECT_EQ(horses->FieldByName("Name").AsString(), "Clover");
  EXPECT_EQ(horses->FieldByName("Notes").AsString(), "A long story");
}

}  // namespace
