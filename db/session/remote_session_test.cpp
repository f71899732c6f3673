#include <gmock/gmock.h>

#include <random>

#include "db/session/engine_query.h"
#include "db/session/session_testing.h"

// What components do only with a server: round trips, links that break, and replies that lie.

namespace {

using ::testing::ElementsAre;

class TRemoteSessionTest : public TSessionTest {
 protected:
  explicit TRemoteSessionTest(std::int64_t version = ClientVersion) : TSessionTest({"Remote", version}) {}

  static TOwned<TEngineQuery> Query(const std::string& sql, bool live = false) {
    TOwned<TEngineQuery> query(new TEngineQuery(nullptr));
    query->SetDatabaseName("Data");
    query->SetRequestLive(live);
    query->SetSQL(sql);
    return query;
  }
  static std::string Run(const std::string& sql) {
    return ErrorOf([&] { Query(sql)->Open(); });
  }
  void Fill(int count) {
    const auto horses = Open();
    for (int i = 1; i <= count; ++i) Append(*horses, i, "Horse " + std::to_string(i), "Notes " + std::to_string(i));
  }
  int CountRequests(RemoteRequestCode code) {
    return static_cast<int>(std::ranges::count(server->TakeExchanges(), code, &TLoopbackServer::TExchange::Code));
  }

  // Reads in many ways, and tells what it has seen.
  std::string Read() {
    std::string seen;
    const auto walk = [&](TDataSet& rows) {
      int most = 20;  // a server may have records without end
      for (rows.First(); !rows.Eof() && most-- > 0; rows.Next())
        for (TField* field : rows.Fields()) seen += field->AsString() + ",";
    };
    const auto horses = Open("ByName");
    walk(*horses);
    seen += horses->FindKey({"Horse 2"}) ? horses->FieldByName("Notes").AsString() : "none";
    horses->SetRange({"Horse 2"}, {"Horse 3"});
    horses->SetOnFilterRecord([](TDataSet* rows, bool& accept) { accept = Number(*rows) != 3; });
    horses->SetFilter("Number > 1");
    horses->SetFiltered(true);
    walk(*horses);
    for (const auto& query : {Query("SELECT Name, Number * 2 + 1 FROM Horses WHERE Number < 3", true),
                              Query("SELECT MAX(Number), AVG(Number) FROM Horses")}) {
      query->Open();
      walk(*query);
    }
    return seen;
  }
};

TEST_F(TRemoteSessionTest, AWalkCostsOneRoundTripForEachBlock) {
  Fill(100);
  const auto horses = Open();
  horses->SetReadAhead(25);
  server->TakeExchanges();
  EXPECT_EQ(Numbers(*horses).size(), 100u);
  const auto exchanges = server->TakeExchanges();
  EXPECT_EQ(std::ranges::count(exchanges, REQUEST_GETNEXTRECORD, &TLoopbackServer::TExchange::Code), 5);  // and the end
  EXPECT_LE(exchanges.size(), 8u);
}

TEST_F(TRemoteSessionTest, WhatCameAheadGoesWithAChangeOfTheSession) {
  Fill(5);
  const auto horses = Open(), other = Open();
  horses->SetReadAhead(10);
  horses->First();
  ASSERT_TRUE(other->FindKey({2}));
  other->Delete();
  horses->Next();
  EXPECT_EQ(Number(*horses), 3);
  horses->Edit();  // the server has gone on to the end meanwhile
  horses->FieldByName("Name").SetAsString("Third");
  horses->Post();
  EXPECT_EQ(other->Lookup("Name", {"Third"}, "Number").at(0).AsString(), "3");
}

TEST_F(TRemoteSessionTest, ReadsGoOnWhereverTheLinkBreaks) {
  Fill(3);
  const std::string whole = Read();
  for (const auto how : {TLoopbackServer::bkBeforeWork, TLoopbackServer::bkAfterWork, TLoopbackServer::bkWithinReply}) {
    int skip = 0;
    do {
      server->BreakAt(skip++, how);
      ASSERT_EQ(Read(), whole) << "request " << skip << ", break " << how;
    } while (server->HasBroken());
    EXPECT_GT(skip, 50);
  }
}

TEST_F(TRemoteSessionTest, NoChangeIsDoneTwice) {
  const auto horses = Open();
  Append(*horses, 1, "One");
  const auto query = Query("UPDATE Horses SET Number = Number + 1");
  query->Prepare();
  int number = 1;
  for (const auto how : {TLoopbackServer::bkBeforeWork, TLoopbackServer::bkAfterWork, TLoopbackServer::bkWithinReply}) {
    server->BreakAt(0, how);
    EXPECT_EQ(CodeOf([&] { query->Open(); }), ENGINE_REMOTECOMMLOST);
    number += how != TLoopbackServer::bkBeforeWork;
    EXPECT_THAT(Numbers(*horses), ElementsAre(number));
  }

  horses->Append();
  horses->FieldByName("Number").SetAsInteger(10);
  horses->UpdateCursorPos();
  server->TakeExchanges();
  server->BreakAt(0, TLoopbackServer::bkAfterWork);
  EXPECT_EQ(CodeOf([&] { horses->Post(); }), ENGINE_REMOTECOMMLOST);
  EXPECT_EQ(CountRequests(REQUEST_APPENDRECORD), 1);
  horses->Cancel();
  EXPECT_THAT(Numbers(*horses), ElementsAre(number, 10));
}

TEST_F(TRemoteSessionTest, ALinkThatBrokeWhileNobodyAskedCostsNoChange) {
  const auto horses = Open();
  server->BreakAt(0, TLoopbackServer::bkAfterWork);
  database->StartTransaction();
  Append(*horses, 1, "One");
  server->HangUp();
  database->Commit();
  EXPECT_THAT(Numbers(*Open()), ElementsAre(1));
}

TEST_F(TRemoteSessionTest, EverythingClosesWhenTheServerIsGone) {
  Fill(2);
  const auto horses = Open();
  const auto query = Query("SELECT * FROM Horses");
  query->Open();
  server.reset();
  EXPECT_EQ(CodeOf([&] { horses->Last(); }), ENGINE_REMOTECONNECT);
  GetDefaultSession().SetActive(false);
  EXPECT_FALSE(horses->Active() || query->Active());
}

TEST_F(TRemoteSessionTest, AHandlerThatRaisesIsNoBrokenLink) {
  Fill(30);
  const auto query = Query("UPDATE Horses SET Fee = 5");
  query->OnQueryProgress = [](TObject*, int, bool&) { throw Exception("Enough"); };
  server->TakeExchanges();
  EXPECT_EQ(ErrorOf([&] { query->Open(); }), "Enough");
  EXPECT_EQ(CountRequests(REQUEST_EXECUTESTMT), 1);
  const auto changed = Query("SELECT COUNT(*) AS Number FROM Horses WHERE Fee = 5");
  changed->Open();
  EXPECT_LT(Number(*changed), 30);  // the server was told to stop
}

TEST_F(TRemoteSessionTest, ScriptsBeginAndEndTransactions) {
  Run("START TRANSACTION; INSERT INTO Horses (Number) VALUES (1)");
  EXPECT_TRUE(database->InTransaction());
  Run("ROLLBACK");
  EXPECT_FALSE(database->InTransaction());
  EXPECT_THAT(Numbers(*Open()), ElementsAre());
}

TEST_F(TRemoteSessionTest, TheServerAsksForPasswordsAndNoTraceShowsOne) {
  auto table = NewTable("Secrets");
  table->FieldDefs().Add(TFieldDef::Parse("Number=ftInteger"));
  table->CreateTable({.Encrypted = true, .Password = "carrot", .Description = ""});
  TEngineSession& session = GetDefaultSession();
  session.SetActive(false);

  std::string trace;
  int logins = 0, asked = 0;
  session.SetRemoteTrace(true);
  session.OnRemoteTrace = [&](TObject*, const std::string& line) { trace += line + "\n"; };
  session.SetRemotePassword("");
  session.OnRemoteLogin = [&](TObject*, std::string& user, std::string& password, bool&) {
    user = TLoopbackServer::User;
    password = ++logins == 1 ? "straw" : TLoopbackServer::Password;
  };
  session.OnPassword = [&](TObject*, bool& again) {
    again = ++asked > 1;
    if (again) session.AddPassword("carrot");
  };
  EXPECT_EQ(CodeOf([&] { table->Open(); }), ENGINE_NOTSUFFTABLERIGHTS);
  table->Open();
  session.RemoveAllPasswords();
  Query("SELECT * FROM Secrets")->Open();
  session.SetActive(false);
  EXPECT_EQ(logins, 2);
  EXPECT_EQ(asked, 3);
  EXPECT_THAT(trace, testing::HasSubstr("REQUEST_ADDPASSWORD"));
  for (const char* secret : {"carrot", "straw", TLoopbackServer::Password}) EXPECT_EQ(trace.find(secret), trace.npos);
}

// --- A server that lies: what an honest one has answered, with something changed
// ----------------------------------------

class THostileServerTest : public ::testing::WithParamInterface<int>, public TRemoteSessionTest {
 protected:
  THostileServerTest() : TRemoteSessionTest(GetParam()) {}

  void Work() {
    Read();
    const auto horses = Open();
    horses->Locate("Name", {"Horse 2"}, {loCaseInsensitive});
    horses->SetBlockReadSize(2);
    horses->SetBlockReadSize(0);
    try {
      horses->SetIndexName("ByName");
    } catch (const EEngineError&) {  // the user is told, and reads on
    }
    horses->First();
    horses->Next();
    horses->SetCopyOnAppend(true);
    horses->Append();
    horses->FieldByName("Notes").SetAsString("More");
    horses->Cancel();
  }

  static TRemoteMessage Changed(TRemoteMessage honest, std::mt19937& random) {
    std::vector<std::string> params;
    while (honest.Remaining() > 0) params.emplace_back(honest.GetParam());
    if (params.empty()) params.emplace_back();
    const std::size_t which = random() % params.size();
    std::string& param = params[which];
    constexpr std::int32_t numbers[] = {0, 1, -1, 31, 255, 256, 65535, INT32_MAX, INT32_MIN};
    const std::size_t used = param.size() == FieldDescSize ? 94 : std::min<std::size_t>(param.size(), 380);
    const std::size_t at = used == 0 ? 0 : param.size() == FieldDescSize ? 82 + random() % 12 : random() % used;
    switch (param.empty() ? 0 : random() % 8) {
      case 0: param.resize(random() % 1000, '\x7F'); break;
      case 1: params.resize(which); break;
      case 2:
      case 3:
      case 4:
        std::memcpy(&param[at], &numbers[random() % std::size(numbers)], std::min<std::size_t>(4, param.size() - at));
        break;
      default: param[at] = static_cast<char>(random() % 2 ? random() : random() % 20);
    }
    TRemoteMessage changed(honest.Code());
    for (const std::string& each : params) changed.PutText(each);
    return changed;
  }
};
INSTANTIATE_TEST_SUITE_P(, THostileServerTest, ::testing::Values(32700, 30800));

TEST_P(THostileServerTest, ItGetsErrorsAndNoMemory) {
  Fill(3);
  TEngineSession& session = GetDefaultSession();
  session.SetActive(false);
  server->TakeExchanges();
  Work();
  session.SetActive(false);
  const auto honest = server->TakeExchanges();

  // Requests get the answers of their kind in turn. Large ones are the likelier to be changed.
  std::vector<double> weights;
  for (const auto& exchange : honest) weights.push_back(std::sqrt(exchange.Replies.front().Payload().size()));
  std::mutex mutex;
  std::vector<TLoopbackServer::TExchange> script;
  std::size_t next = 0;
  const TScriptedServer liar([&](TPeer& peer, int) {
    peer.Receive();
    peer.Send(TRemoteMessage().Put<std::int32_t>(1).Put<std::int64_t>(GetParam()));
    for (;;) {
      const std::uint16_t code = peer.Receive().Code();
      if (code == REQUEST_CALLBACKRESPONSE) continue;
      if (code == REQUEST_LOGOUT) return;
      const std::lock_guard lock(mutex);
      std::size_t at = next;
      while (at < script.size() && script[at].Code != code) ++at;
      if (at == script.size()) {
        peer.Send(TRemoteMessage());
        continue;
      }
      next = at + 1;
      for (const TRemoteMessage& reply : script[at].Replies) peer.Send(reply);
    }
  });
  session.SetRemotePort(liar.Port());
  SetExceptionHandler([](const std::exception&) {});

  std::mt19937 random(::testing::UnitTest::GetInstance()->random_seed() * GTEST_FLAG_GET(shuffle));
  std::discrete_distribution<std::size_t> pick(weights.begin(), weights.end());
  int refused = 0;
  constexpr int rounds = 150;
  for (int round = 0; round < rounds; ++round) {
    {
      const std::lock_guard lock(mutex);
      script = honest;
      next = 0;
      auto& replies = script[pick(random)].Replies;
      TRemoteMessage& reply = replies[random() % replies.size()];
      if (round > 0) reply = Changed(reply, random);
    }
    try {
      Work();
    } catch (const Exception& error) {
      ASSERT_GT(round, 0) << error.what();
      ++refused;
    }
    session.SetActive(false);
  }
  EXPECT_GT(refused, rounds / 10);
}

}  // namespace
