#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "db/remote/message.h"
#include "db/remote/remote_settings.h"
#include "db/remote/request_codes.h"
#include "db/values/engine_error.h"
#include "platform/core/meanwhile.h"
#include "platform/core/socket.h"

// Versions count times 10000: 30400 is 3.04.
constexpr std::int64_t ClientVersion = 32700;

// Whether the server could not be asked, or its answer has not come.
bool IsLinkError(const EEngineError& error);

// The connection of a session to its database server (docs/remote_protocol.md). One thread at a time uses it.
//
// A link that breaks is made anew, and the server knows the session again by its number. The request that was under
// way is sent once more if it had not gone out completely, or does no harm when the server gets it twice. Otherwise
// nobody knows whether the server has done the work, and the caller gets 11276. 11280: no connection can be made.
class TRemoteLink {
 public:
  explicit TRemoteLink(TRemoteSettings settings) : Settings(std::move(settings)) {}

  // How long the server may be silent. Without a TWaiting the patience is paEndless: Timeout holds within a message,
  // but a reply may begin as late as it will while the connection stands, since the server may have long work.
  enum TPatience {
    paEndless,
    paTimeout,  // Timeout everywhere
    paRelease   // ReleaseTimeout everywhere, and at most one new connection is tried in the whole block
  };

  // Another patience for all requests of a block.
  class TWaiting {
   public:
    TWaiting(TRemoteLink& link, TPatience patience)
        : patience_(link.patience_, patience), may_connect_(link.may_connect_, true) {}

   private:
    const TMeanwhile<TPatience> patience_;
    const TMeanwhile<bool> may_connect_;
  };

  TRemoteSettings Settings;
  std::function<void(const std::string& line)> OnTrace;                   // names and sizes, never contents
  std::function<bool(std::string& user, std::string& password)> OnLogin;  // false: give up

  const std::string& GetServerName() const;
  bool Connected() const { return socket_.IsOpen(); }
  bool LoggedIn() const { return logged_in_; }
  std::int32_t ServerSessionID() const { return session_id_; }
  std::int64_t ServerVersion() const { return server_version_; }

  void Connect();
  void Login();   // three tries, then 11287; EAbort when OnLogin gives up
  void Logout();  // if the connection stands; never raises
  void Disconnect() { socket_.Close(); }
  void End();  // disconnects, and no request connects again

  // Serves one callback, whose code is read already. Callbacks that want an answer get `answer`: set it before the
  // program's handler runs to what the server shall hear if that raises, and afterwards to what the handler has said.
  using TAnswer = std::optional<TRemoteMessage>;
  using TServe = std::function<void(RemoteCallbackCode code, TRemoteMessage& arguments, TAnswer& answer)>;

  // Answers the reply; an error reply is raised. What `serve` raises is no broken link: the server gets its answer, and
  // the exception passes on when the request has ended. `serve` may send requests of its own where the server waits for
  // an answer. Where the server does not wait, and while OnTrace runs, they raise 11285: they would take replies that
  // are not theirs. `only_reads`: the request may be sent twice, whatever IsRepeatable says of its code.
  TRemoteMessage PerformRequest(const TRemoteMessage& request, const TServe& serve = {}, bool only_reads = false);

  // Closes, cancels or frees something on the server. This never raises, never connects anew, and waits no longer than
  // ReleaseTimeout. Requests that have not reached the server are the first that it gets over the next connection.
  void Release(const TRemoteMessage& request);

  // Goes up with each request that may have changed something: records that were read ahead before are out of date.
  std::uint32_t GetChangeCount() const { return change_count_; }

 private:
  struct TLinkLost {};

  // A request that has gone out and has no reply yet, with what its callbacks have led to.
  struct TPending {
    const TServe& Serve;
    const std::uint32_t Connection;  // the one over which it went
    int Callbacks = 0, FilterCallbacks = 0;
    bool Refused = false;          // the last question for a password was answered with no
    std::exception_ptr Failure{};  // the first one that a callback has raised
  };

  static bool WaitsForAnswer(RemoteCallbackCode code);
  void CheckConnection();
  bool Stands();
  void Reconnect();
  void Tell(const TRemoteMessage& request);
  void PayDebts();
  void OpenSocket(const char* what);
  TRemoteMessage Greet(TRemoteMessage request);
  bool GetLoginInfo();

  // When the link fails, these four disconnect and throw TLinkLost.
  void SendRequest(const TRemoteMessage& request, bool compressed);
  TRemoteMessage ReceiveReply(bool compressed);
  void ReadExactly(char* data, std::size_t size);
  [[noreturn]] void Lose();

  // Exchanges a greeting or a login, which are not repeated. Raises `lost` when no reply comes.
  TRemoteMessage Introduce(const TRemoteMessage& request, bool compressed, std::uint16_t lost);
  TRemoteMessage ServeUntilReply(TPending& request);  // raises 11285 when the callbacks have no end
  void ServeCallback(TPending& request, TRemoteMessage& callback);
  RemoteCallbackCode AcceptCallback(TPending& request, TRemoteMessage& callback);
  void CheckReplyError(TRemoteMessage& reply) const;
  [[noreturn]] void Raise(std::uint16_t code, const std::string& user = {}) const;
  void DoTrace(const std::string& line);
  int TimeoutMilliseconds() const;

  TSocket socket_;
  std::int32_t session_id_ = 0;
  std::int64_t server_version_ = 0;
  bool begun_ = false, logged_in_ = false;  // begun: the server has a session that a new connection can take up
  TPatience patience_ = paEndless;
  bool may_connect_ = true;  // for paRelease: no new connection has been tried yet
  std::uint32_t connections_ = 0, change_count_ = 0;
  int depth_ = 0;                      // requests under way, one within the other
  bool occupied_ = false;              // no request may begin, since the server may be sending
  std::vector<TRemoteMessage> debts_;  // released requests that have not reached the server, in order
};
