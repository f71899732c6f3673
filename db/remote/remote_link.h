#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "db/remote/message.h"
#include "db/remote/request_codes.h"
#include "db/values/engine_error.h"
#include "platform/core/socket.h"

// Versions count times 10000: 30400 is 3.04.
constexpr std::int64_t ClientVersion = 32700;

// The server could not be asked, or has not been heard again.
bool IsLinkError(const EEngineError& error);

// Where a server is, and how one talks to it.
struct TRemoteSettings {
  std::string RemoteHost, RemoteAddress = "127.0.0.1";  // the address counts when there is no host
  std::string RemoteService;                            // before the port
  int RemotePort = 12005;
  std::string RemoteUser, RemotePassword;
  bool Uncompressed = true;
  bool RemoteTrace = false;

  // Seconds without a sign of the server, after which it counts as gone. See TRemoteLink::Patience.
  int Timeout = 300;
  int ReleaseTimeout = 5;  // where something is only closed or given up; and no longer than Timeout

  // No server gets more than this: bytes of a reply, also when inflated, and callbacks of one request. Only filters may
  // ask as often as there are records.
  std::size_t MostReplySize = 256 << 20;
  int MostCallbacks = 1'000'000, MostFilterCallbacks = 200'000'000;
};

// The connection of a session to its database server (docs/remote_protocol.md). One thread at a time uses it.
//
// A link that breaks is made anew, and the server knows the session again by its number. The request that was under
// way is sent once more if it had not gone out completely, or does no harm when it comes twice. Otherwise nobody knows
// whether the server has done it, and the caller gets 11276. 11280: there is no connection to be had.
class TRemoteLink {
 public:
  explicit TRemoteLink(TRemoteSettings settings) : Settings(std::move(settings)) {}

  // How long the server may be silent: Timeout or ReleaseTimeout. With paEndless a reply may begin as late as it will
  // while the connection stands, since the server may have long work. Change it for the length of a block (TMeanwhile).
  // Within one of paRelease a single new connection is tried: from then on it is paLast.
  enum TPatience { paEndless, paTimeout, paRelease, paLast };
  TPatience Patience = paEndless;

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
  void End();  // no request connects it again

  // Serves one callback, whose code is read already. `answer` is for those that want one: set it first to what shall
  // be said if the program's handler raises.
  using TAnswer = std::optional<TRemoteMessage>;
  using TServe = std::function<void(RemoteCallbackCode code, TRemoteMessage& arguments, TAnswer& answer)>;

  // The reply; an error reply is raised. What `serve` raises is no broken link: the server gets its answer, and the
  // exception passes on when the request has ended. `serve` may send requests of its own where the server waits for an
  // answer. Where it does not, and while OnTrace runs, they raise 11285: their replies would be mixed up.
  TRemoteMessage PerformRequest(const TRemoteMessage& request, const TServe& serve = {});
  TRemoteMessage PerformRequest(const TRemoteMessage& request, const TServe& serve, bool repeatable);

  // Closes, cancels or frees something on the server. It never raises, connects anew for it, or waits longer than
  // ReleaseTimeout: what the server has not heard of it hears first of all when the connection is made again.
  void Release(const TRemoteMessage& request);

  // Raised by each request that may have changed something: what was read ahead before is out of date.
  std::uint32_t GetChangeCount() const { return change_count_; }

 private:
  struct TLinkLost {};

  static bool WaitsForAnswer(RemoteCallbackCode code);
  void CheckConnection();
  bool Stands();
  void Reconnect();
  void Tell(const TRemoteMessage& request);
  void PayDebts();
  void OpenSocket(const char* what);
  TRemoteMessage Greet(TRemoteMessage request);
  bool GetLoginInfo();

  // Where the link fails these disconnect and throw TLinkLost.
  void SendRequest(const TRemoteMessage& request, bool compressed);
  TRemoteMessage ReceiveReply(bool compressed);
  void ReadExactly(char* data, std::size_t size);
  [[noreturn]] void Lose();

  // A request that makes the connection. Raises `lost` where no answer comes.
  TRemoteMessage Introduce(const TRemoteMessage& request, bool compressed, std::uint16_t lost);
  TRemoteMessage ServeUntilReply(const TServe& serve, std::exception_ptr& failure);
  void CheckReplyError(TRemoteMessage& reply) const;
  [[noreturn]] void Raise(std::uint16_t code, const std::string& user = {}) const;
  void DoTrace(const std::string& line);
  int TimeoutMilliseconds() const;

  TSocket socket_;
  std::int32_t session_id_ = 0;
  std::int64_t server_version_ = 0;
  bool begun_ = false, logged_in_ = false;  // begun: the server has a session to come back to
  std::uint32_t connections_ = 0, change_count_ = 0;
  int depth_ = 0;                      // requests under way, one within the other
  bool closed_ = false;                // to requests: the server may be sending
  std::vector<TRemoteMessage> debts_;  // what it has not heard of, in order
};
