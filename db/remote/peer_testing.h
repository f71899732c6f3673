#pragma once

#include <functional>
#include <list>
#include <mutex>
#include <string>
#include <thread>

#include "db/remote/message.h"
#include "platform/core/socket.h"

// The server's end of one connection.
class TPeer {
 public:
  struct TGone {};  // thrown when the client has gone; a script throws it to hang up

  explicit TPeer(TSocket socket) : Socket(std::move(socket)) {}

  std::string ReceiveBytes(std::size_t count);
  std::string ReceiveFrame();  // the bytes of a whole message, header included
  TRemoteMessage Receive();
  void SendBytes(std::string_view bytes);
  void Send(const TRemoteMessage& message) { SendBytes(message.Frame(Compressed)); }

  TSocket Socket;
  bool Compressed = false;
};

// Listens on 127.0.0.1 and runs a script for each connection, in a thread of its own. Connections count from 0.
class TScriptedServer {
 public:
  using TScript = std::function<void(TPeer& peer, int connection)>;
  explicit TScriptedServer(TScript script);
  ~TScriptedServer();

  int Port() const { return port_; }
  void HangUp();  // ends all connections

 private:
  const TScript script_;
  TSocket listener_;
  const int port_;
  std::mutex mutex_;
  std::list<TPeer> peers_;
  std::list<std::thread> threads_;
  std::thread accepting_;
};
