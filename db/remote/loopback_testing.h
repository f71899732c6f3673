#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "db/remote/peer_testing.h"
#include "db/remote/remote_link.h"

// A database server for tests, which does each request with local cursors and statements. A database's name is
// "Memory", or its folder from the root.
class TLoopbackServer {
 public:
  static constexpr const char *User = "rider", *Password = "oats and hay";

  explicit TLoopbackServer(std::int64_t version = ClientVersion);
  ~TLoopbackServer();

  int Port() const { return server_->Port(); }
  TRemoteSettings ClientSettings(bool compressed = false) const;

  // The link breaks once, at the request that comes after `skip` others.
  enum TBreak { bkBeforeWork, bkAfterWork, bkWithinReply };
  void BreakAt(int skip, TBreak how);
  bool HasBroken();
  void HangUp() { server_->HangUp(); }
  void FallSilent() { silent_ = true; }  // from now on requests are taken and not answered

  // The requests since the last call: their codes, and all that was sent back.
  struct TExchange {
    std::uint16_t Code;
    std::vector<TRemoteMessage> Replies;  // callbacks first
  };
  std::vector<TExchange> TakeExchanges();

 private:
  class TServedSession;
  void Serve(TPeer& peer);

  const std::int64_t version_;
  std::mutex mutex_;
  std::vector<std::unique_ptr<TServedSession>> sessions_;
  std::vector<TExchange> exchanges_;
  int break_in_ = -1;
  TBreak break_ = bkBeforeWork;
  std::atomic<bool> silent_ = false;
  std::unique_ptr<TScriptedServer> server_;
};
