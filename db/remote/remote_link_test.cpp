/*
 * Tests the link against a scripted server, whose function plays the server's side of each
 * connection and is told the connection's number, 0 for the first. At gives the settings that lead
 * there, and Welcome takes the greeting, which begins a session on connection 0 and takes up
 * session 77 on later ones. After that a script answers, cuts off, lies or stays silent, and the
 * test checks which error comes out or what the server has received.
 */
#include "db/remote/remote_link.h"

#include <gmock/gmock.h>

#include <atomic>

#include "db/remote/peer_testing.h"
#include "db/remote/remote_session.h"
#include "db/storage/engine_library.h"
#include "db/values/engine_error.h"
#include "db/values/errors_testing.h"
#include "platform/core/clock.h"

namespace {

using namespace std::string_literals;

// User and password are both set, so a login goes out without asking OnLogin. Compression is off
// unless asked for, which lets a test compare plain bytes.
TRemoteSettings At(const TScriptedServer& server, bool compressed = false) {
  TRemoteSettings settings;
  settings.RemotePort = server.Port();
  settings.RemoteUser = "ann";
  settings.RemotePassword = "hay";
  settings.Uncompressed = !compressed;
  return settings;
}

// Takes the first request of a connection.
void Welcome(TPeer& peer, int connection) {
  TRemoteMessage greeting = peer.Receive();
  EXPECT_EQ(greeting.Code(), connection == 0 ? REQUEST_CONNECTPARAMS : REQUEST_RECONNECT);
  EXPECT_EQ(greeting.Get<std::int64_t>(), 32700);
  if (connection > 0) {
    EXPECT_EQ(greeting.Get<std::int32_t>(), 77);
  }
  const bool uncompressed = greeting.GetFlag();
  EXPECT_EQ(greeting.GetText(), GetOSComputerName() + std::to_string(GetOSProcessId()));
  greeting.Get<std::int32_t>();
  EXPECT_EQ(greeting.Remaining(), 0u);
  // The session number goes back without a version, so the link takes the server for 30300.
  peer.Send(connection == 0 ? TRemoteMessage().Put<std::int32_t>(77) : TRemoteMessage());
  // Switched after the reply, because the greeting and its answer travel uncompressed whatever has
  // been agreed.
  peer.Compressed = !uncompressed;
}

TRemoteMessage Callback(RemoteCallbackCode code) {
  return TRemoteMessage(ENGINE_REMOTECALLBACK).Put<std::uint16_t>(code);
}

TEST(RemoteLink, ASessionSendsTheseBytes) {
  std::atomic<bool> ended = false;
  const TScriptedServer server([&](TPeer& peer, int connection) {
    Welcome(peer, connection);
    for (const std::string& frame :
         {"\x18\0\0\0\x01\0\x0E\0\0\0\x03\0\0\0ann\x03\0\0\0hay"s,
          // No lock protocol for a server that tells no version.
          "\x25\0\0\0\x03\0\x1B\0\0\0\x01\0\0\0\0\x01\0\0\0\0\x01\0\0\0\x0F\x02\0\0\0\x64\0\x02\0\0\0\x14\0"s,
          "\x25\0\0\0\x03\0\x1B\0\0\0\x01\0\0\0\0\x01\0\0\0\0\x01\0\0\0\x0F\x02\0\0\0\x07\0\x02\0\0\0\x14\0"s,
          "\x0A\0\0\0\x09\0\0\0\0\0"s}) {
      EXPECT_EQ(peer.ReceiveFrame(), frame);
      peer.SendBytes("\x0A\0\0\0\0\0\0\0\0\0"s);
    }
    EXPECT_EQ(peer.ReceiveFrame(), "\x0A\0\0\0\x02\0\0\0\0\0"s);
    // Lets the test wait until the logout has arrived, since the link sends it without awaiting a
    // reply.
    ended = true;
    ended.notify_all();
  });
  TRemoteSession session(At(server));
  std::vector<std::string> trace;
  session.Link().Settings.RemoteTrace = true;
  session.Link().OnTrace = [&](const std::string& line) { trace.push_back(line); };
  session.Start();
  EXPECT_EQ(session.Link().ServerVersion(), 30300);
  TSessionSettings settings;
  settings.LockProtocol = lpOptimistic;
  session.ChangeSettings(settings);  // nothing that it could be told
  settings.LockWaitTime = 7;
  session.ChangeSettings(settings);
  session.RemoveAllPasswords();
  session.Link().Logout();
  ended.wait(false);
  // Logout has ended the session, so the next request raises instead of connecting anew.
  EXPECT_EQ(CodeOf([&] { session.RemoveAllPasswords(); }), ENGINE_REMOTECOMMLOST);

  EXPECT_THAT(trace.at(0),
              testing::MatchesRegex("Connection to port [0-9]+ at host 127.0.0.1 completed in [0-9]+ msecs"));
  EXPECT_THAT(trace.at(3),
              testing::MatchesRegex("Send request - Code: REQUEST_LOGIN Size: 24 Total Time: [0-9]+ msecs"));
  EXPECT_THAT(trace.at(4),
              testing::MatchesRegex("Receive reply - Code: ENGINE_NONE Size: 10 Total Time: [0-9]+ msecs"));
}

TEST(RemoteLink, OverTheInternetEvenNothingIsCompressed) {
  const std::string large(200'000, 'x');
  const TScriptedServer server([&](TPeer& peer, int connection) {
    Welcome(peer, connection);
    EXPECT_EQ(peer.ReceiveFrame(), "\x12\0\0\0\x09\0\x08\0\0\0\x78\xDA\x03\0\0\0\0\x01"s);
    peer.Send(TRemoteMessage().PutText(large));
  });
  TRemoteLink link(At(server, true));
  link.Connect();
  EXPECT_EQ(link.PerformRequest(TRemoteMessage(REQUEST_DELALLPASSWORDS)).GetParam(), large);
}

TEST(RemoteLink, AnErrorComesWithItsTexts) {
  const TScriptedServer server([&](TPeer& peer, int connection) {
    Welcome(peer, connection);
    peer.Receive();
    TRemoteMessage error(ENGINE_KEYVIOL);
    // In the order in which the link reads them. The server's name is not among them: it comes
    // from the client's settings.
    for (const char* text : {"user", "database", "table", "field", "index", "message"}) error.PutText(text);
    peer.Send(error);
  });
  TRemoteLink link(At(server));
  link.Connect();
  try {
    link.PerformRequest(TRemoteMessage(REQUEST_APPENDRECORD));
    FAIL();
  } catch (const EEngineError& e) {
    EXPECT_EQ(e.ErrorCode, ENGINE_KEYVIOL);
    EXPECT_THAT(
        (std::vector{e.ServerName, e.UserName, e.DatabaseName, e.TableName, e.FieldName, e.IndexName, e.MessageText}),
        testing::ElementsAre("127.0.0.1", "user", "database", "table", "field", "index", "message"));
  }
}

TEST(RemoteLink, ThreeLoginsMayFail) {
  std::atomic<int> logins = 0;
  const TScriptedServer server([&](TPeer& peer, int) {
    // Each connection is greeted as the first, because a failed login ends the session and the
    // next Connect begins a new one.
    Welcome(peer, 0);
    for (;; peer.Send(TRemoteMessage(ENGINE_REMOTEINVLOGIN))) logins += peer.Receive().Code() == REQUEST_LOGIN;
  });
  TRemoteLink link(At(server));
  // The refused pair must have been cleared before this is asked. The first attempt uses ann and
  // hay, the other two the empty texts left here.
  link.OnLogin = [](std::string& user, std::string& password) { return user.empty() && password.empty(); };
  link.Connect();
  EXPECT_EQ(CodeOf([&] { link.Login(); }), ENGINE_REMOTEINVLOGIN);
  EXPECT_EQ(logins, 3);
  EXPECT_FALSE(link.Connected());

  // The third refusal has emptied the settings again, so this is asked at once, and its no becomes
  // EAbort.
  link.OnLogin = [](std::string&, std::string&) { return false; };
  link.Connect();
  EXPECT_THROW(link.Login(), EAbort);
  EXPECT_FALSE(link.Connected());
}

TEST(RemoteLink, NobodyThereOrNobodyWhoWantsIt) {
  TRemoteSettings settings;
  {
    const TScriptedServer server([](TPeer& peer, int) {
      peer.Receive();
      peer.Send(TRemoteMessage(ENGINE_REMOTEMAXCONNECT));
    });
    settings = At(server);
    EXPECT_EQ(CodeOf([&] { TRemoteLink(settings).Connect(); }), ENGINE_REMOTEMAXCONNECT);
  }
  settings.RemotePort = 1;  // another test may listen at the last one by now
  EXPECT_EQ(CodeOf([&] { TRemoteLink(settings).Connect(); }), ENGINE_REMOTECONNECT);
  EXPECT_THAT([&] { TRemoteLink(settings).Connect(); },
              testing::ThrowsMessage<EEngineError>(testing::HasSubstr("'127.0.0.1' cannot be established")));
}

TEST(RemoteLink, AReadIsRepeatedOnceAndAChangeNever) {
  const std::string reply = TRemoteMessage().PutText("answer").Frame(false);
  // The reply is cut at every length short of the whole, within the header as well as in the
  // payload. One broken reply costs a read a second request, and two make it fail; a commit is
  // sent once and fails at the first break.
  for (std::size_t cut = 0; cut < reply.size(); ++cut)
    for (const auto& [code, breaks, error, requests] : {std::tuple{REQUEST_REFRESH, 1, ENGINE_NONE, 2},
                                                        {REQUEST_REFRESH, 2, ENGINE_REMOTECOMMLOST, 2},
                                                        {REQUEST_COMMITTXN, 1, ENGINE_REMOTECOMMLOST, 1}}) {
      std::atomic<int> received = 0;
      const TScriptedServer server([&, whole_from = breaks](TPeer& peer, int connection) {
        Welcome(peer, connection);
        EXPECT_EQ(peer.Receive().GetText(), "question");
        ++received;
        peer.SendBytes(connection < whole_from ? reply.substr(0, cut) : reply);
      });
      TRemoteLink link(At(server));
      link.Connect();
      const TRemoteMessage request = TRemoteMessage(code).PutText("question");
      EXPECT_EQ(CodeOf([&] { EXPECT_EQ(link.PerformRequest(request).GetText(), "answer"); }), error);
      EXPECT_EQ(received, requests);
    }
}

TEST(RemoteLink, AChangeThatHadNotGoneOutWholeIsSentAgain) {
  // Twelve megabytes cannot all go out while the server takes 100 bytes and leaves, so the link
  // knows that the change has not been carried out and sends it again.
  const TRemoteMessage request =
      TRemoteMessage(REQUEST_APPENDRECORD).PutText(std::string(12 << 20, 'x'));  // no buffer holds it
  const TScriptedServer server([&](TPeer& peer, int connection) {
    Welcome(peer, connection);
    if (connection == 0) return void(peer.ReceiveBytes(100));
    peer.Send(TRemoteMessage().PutFlag(peer.Receive().Payload() == request.Payload()));
  });
  TRemoteLink link(At(server));
  link.Connect();
  EXPECT_TRUE(link.PerformRequest(request).GetFlag());
}

TEST(RemoteLink, LengthsThatLieEndTheConnection) {
  const auto header = [](std::int32_t total, std::int32_t payload) {
    std::string stored(RemoteMessageHeader::Size, '\0');
    RemoteMessageHeader{total, 0, payload}.WriteTo(stored.data());
    return stored;
  };
  // Two megabytes of zeros pack into little, and exceed the limit of one megabyte when unpacked.
  const std::string bomb = TRemoteMessage(0, std::string(2 << 20, '\0')).Frame(true);
  // The first two pairs agree but have negative payloads; the next three do not add up; the sixth
  // adds up but promises too much; the seventh has true lengths and a payload that does not
  // unpack.
  for (const std::string& reply : {header(0, -10), header(-1, -11), header(INT32_MIN, INT32_MAX), header(10, 4),
                                   header(14, 0), header(INT32_MAX, INT32_MAX - 10), header(14, 4) + "junk", bomb}) {
    const TScriptedServer server([&](TPeer& peer, int connection) {
      Welcome(peer, connection);
      for (;; peer.SendBytes(reply)) peer.Receive();
    });
    TRemoteLink link(At(server, true));
    link.Settings.MostReplySize = 1 << 20;
    link.Connect();
    EXPECT_EQ(CodeOf([&] { link.PerformRequest(TRemoteMessage(REQUEST_REFRESH)); }), ENGINE_REMOTECOMMLOST);
    EXPECT_FALSE(link.Connected());
  }
}

TEST(RemoteLink, ParametersThatLieAreRefused) {
  // No length at all, a length cut short, more promised than there is, a length of all ones, and
  // five bytes where the integer takes four.
  for (const std::string& payload : {""s, "\x04\0\0"s, "\x04\0\0\0abc"s, "\xFF\xFF\xFF\xFFxxxx"s, "\x05\0\0\0xxxxx"s})
    EXPECT_EQ(CodeOf([&] { TRemoteMessage(0, payload).Get<std::int32_t>(); }), ENGINE_UNCOMPRESS);
}

TEST(RemoteLink, CallbacksComeToAnEnd) {
  const TScriptedServer server([](TPeer& peer, int connection) {
    Welcome(peer, connection);
    while (peer.Receive().Code() == REQUEST_ADDPASSWORD) peer.Send(Callback(rcPassword));
    for (;;) peer.Send(Callback(rcIndexProgress));
  });
  TRemoteLink link(At(server));
  link.Settings.MostCallbacks = 1000;
  link.Connect();
  int served = 0;
  EXPECT_EQ(CodeOf([&] { link.PerformRequest(TRemoteMessage(REQUEST_REFRESH), [&](auto&&...) { ++served; }); }),
            ENGINE_REMOTECALLBACKERR);
  // The 1001st callback ends the connection before the handler is called.
  EXPECT_EQ(served, 1000);

  // One within the other: each request of the handler is answered with the next.
  const TRemoteLink::TServe again = [&](auto&&...) { link.PerformRequest(TRemoteMessage(REQUEST_ADDPASSWORD), again); };
  // rcPassword waits for an answer, so the handler may send requests. The link allows sixteen, one
  // within the other; the next one disconnects, and so each level passes the exception on at once.
  EXPECT_EQ(CodeOf([&] { link.PerformRequest(TRemoteMessage(REQUEST_ADDPASSWORD), again); }), ENGINE_REMOTECALLBACKERR);
}

TEST(RemoteLink, NobodyIsAskedForAPasswordForEver) {
  const TScriptedServer server([](TPeer& peer, int connection) {
    Welcome(peer, connection);
    peer.Receive();
    for (;;) {
      peer.Send(Callback(rcPassword));
      peer.Receive();
    }
  });
  TRemoteLink link(At(server));
  link.Connect();
  int asked = 0;
  EXPECT_EQ(CodeOf([&] {
              link.PerformRequest(TRemoteMessage(REQUEST_OPENCURSOR), [&](auto, auto&, auto& answer) {
                // Yes, yes, then no. The server's fourth question follows a refusal and closes the
                // connection before the handler runs, so the count stays at 3.
                answer.emplace(REQUEST_CALLBACKRESPONSE).PutFlag(++asked < 3);
              });
            }),
            ENGINE_REMOTECALLBACKERR);
  EXPECT_EQ(asked, 3);
}

TEST(RemoteLink, ASilentServerIsNotWaitedForAtTheBeginningAndTheEnd) {
  const TScriptedServer server([](TPeer& peer, int connection) {
    if (connection == 0) Welcome(peer, connection);
    for (;;) peer.Receive();
  });
  TRemoteLink link(At(server));
  link.Settings.Timeout = 1;
  link.Connect();
  const std::int64_t start = TickCount();
  // The first loses the link after a second and becomes a debt; the others find no connection and
  // join it without waiting. A hundred waits would far exceed the twenty seconds allowed below.
  for (int i = 0; i < 100; ++i) link.Release(TRemoteMessage(REQUEST_CLOSECURSOR));  // one of them waits
  EXPECT_EQ(CodeOf([&] { link.PerformRequest(TRemoteMessage(REQUEST_REFRESH)); }), ENGINE_REMOTECONNECT);
  link.Logout();
  EXPECT_LT(TickCount() - start, 20'000);
}

TEST(RemoteLink, AServerThatLetsSomebodyInAndFallsSilentIsNotWaitedFor) {
  // The silence begins either at the login or, with that answered, at the request that follows it.
  for (const bool answers_login : {false, true}) {
    const TScriptedServer server([=](TPeer& peer, int connection) {
      Welcome(peer, connection);
      if (peer.Receive().Code() == REQUEST_LOGIN && answers_login) peer.Send(TRemoteMessage());
      for (;;) peer.Receive();
    });
    TRemoteSettings settings = At(server);
    settings.Timeout = 1;
    TRemoteSession session(settings);
    EXPECT_EQ(CodeOf([&] { session.Start(); }), ENGINE_REMOTECOMMLOST);
  }
}

TEST(RemoteLink, LettingGoNeverRaisesWhateverTheServerSays) {
  // A callback with one byte for its code, two without a readable code, and an error without its
  // texts. The first three close the connection, while the last leaves it standing.
  for (const TRemoteMessage& reply :
       {TRemoteMessage(ENGINE_REMOTECALLBACK).Put<std::uint8_t>(1), TRemoteMessage(ENGINE_REMOTECALLBACK),
        TRemoteMessage(ENGINE_REMOTECALLBACK, "x"), TRemoteMessage(ENGINE_KEYVIOL, "x")}) {
    const TScriptedServer server([&](TPeer& peer, int connection) {
      Welcome(peer, connection);
      for (;;) {
        const bool lets_go = peer.Receive().Code() == REQUEST_CLOSECURSOR;
        // Only the first connection answers badly, so that a request owed after it can be
        // delivered and the refresh gets through.
        peer.Send(lets_go && connection == 0 ? reply : TRemoteMessage());
      }
    });
    TRemoteLink link(At(server));
    link.Connect();
    EXPECT_NO_THROW(link.Release(TRemoteMessage(REQUEST_CLOSECURSOR)));
    EXPECT_NO_THROW(link.PerformRequest(TRemoteMessage(REQUEST_REFRESH)));
  }
}

TEST(RemoteLink, WhatAServerHasNotHeardItHearsOverTheNextConnection) {
  std::vector<std::uint16_t> heard;
  TScriptedServer server([&](TPeer& peer, int connection) {
    Welcome(peer, connection);
    for (;;) {
      const std::uint16_t code = peer.Receive().Code();
      // The first connection takes one request and ends without a reply, so that release becomes a
      // debt; the second release finds no connection and follows it.
      if (connection == 0) return;
      heard.push_back(code);
      // The refused release counts as delivered: its error is dropped, and it is not sent again
      // before the second refresh.
      peer.Send(TRemoteMessage(code == REQUEST_FREECURSOR ? ENGINE_REMOTEINVREQUEST : ENGINE_NONE));
    }
  });
  TRemoteLink link(At(server));
  link.Connect();
  link.Release(TRemoteMessage(REQUEST_CANCELRECORD));
  link.Release(TRemoteMessage(REQUEST_FREECURSOR));
  link.PerformRequest(TRemoteMessage(REQUEST_REFRESH));
  link.PerformRequest(TRemoteMessage(REQUEST_REFRESH));
  EXPECT_EQ(heard,
            (std::vector<std::uint16_t>{REQUEST_CANCELRECORD, REQUEST_FREECURSOR, REQUEST_REFRESH, REQUEST_REFRESH}));
}

}  // namespace
