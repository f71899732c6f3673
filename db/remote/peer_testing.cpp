/*
 * Plays the server's end of connections, with a thread for each. The accepting thread adds a peer
 * and starts its script, which exchanges messages until it returns or TGone ends it; its socket is
 * then closed under the mutex.
 */
#include "db/remote/peer_testing.h"

#include "db/storage/buffer_codec.h"

namespace {

constexpr int Forever = -1;

}  // namespace

std::string TPeer::ReceiveBytes(std::size_t count) {
  std::string bytes(count, '\0');
  for (std::size_t at = 0; at < count;) {
    const std::size_t read = Socket.Read(&bytes[at], count - at, Forever);
    if (read == 0) throw TGone();
    at += read;
  }
  return bytes;
}

std::string TPeer::ReceiveFrame() {
  // The length counts its own four bytes: 30 leaves 26 to read.
  const std::string length = ReceiveBytes(4);
  return length + ReceiveBytes(Load<std::uint32_t>(length.data()) - 4);
}

TRemoteMessage TPeer::Receive() {
  const std::string frame = ReceiveFrame();
  std::string payload = frame.substr(RemoteMessageHeader::Size);
  if (Compressed) {
    const std::vector<std::uint8_t> plain = DecompressBuffer(payload.data(), payload.size());
    payload.assign(plain.begin(), plain.end());
  }
  return TRemoteMessage(Load<std::uint16_t>(&frame[4]), payload);
}

void TPeer::SendBytes(std::string_view bytes) {
  while (!bytes.empty()) {
    const std::size_t count = Socket.Write(bytes.data(), bytes.size(), Forever);
    if (count == 0) throw TGone();
    bytes.remove_prefix(count);
  }
}

TScriptedServer::TScriptedServer(TScript script) : script_(std::move(script)), port_(listener_.ListenLocally()) {
  accepting_ = std::thread([this] {
    for (int connection = 0;; ++connection) {
      TSocket socket = listener_.Accept();
      if (!socket.IsOpen()) return;
      const std::lock_guard lock(mutex_);
      // The peers are in a list, so this pointer stays valid while more are added.
      threads_.emplace_back([this, connection, peer = &peers_.emplace_back(std::move(socket))] {
        try {
          script_(*peer, connection);
        } catch (const TPeer::TGone&) {
        }
        const std::lock_guard closing(mutex_);
        peer->Socket.Close();
      });
    }
  });
}

TScriptedServer::~TScriptedServer() {
  listener_.Shutdown();
  // After this join no peer or thread is added, so HangUp reaches them all. The threads are joined
  // without the mutex, because each one takes it to close its socket.
  accepting_.join();
  HangUp();
  for (std::thread& thread : threads_) thread.join();
}

void TScriptedServer::HangUp() {
  const std::lock_guard lock(mutex_);
  for (TPeer& peer : peers_) peer.Socket.Shutdown();
}
