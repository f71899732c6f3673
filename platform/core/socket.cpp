#include "platform/core/socket.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <memory>

namespace {

// Whoever writes a message waits for its answer next: there is nothing to gather.
void SendAtOnce(int handle) {
  const int on = 1;
  setsockopt(handle, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

// A peer that has vanished without a word is noticed within a minute and a half.
void NoticeItsEnd(int handle) {
  const int on = 1, idle = 30, interval = 10, count = 6;
  setsockopt(handle, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
  setsockopt(handle, IPPROTO_TCP, TCP_KEEPIDLE, &idle, sizeof idle);
  setsockopt(handle, IPPROTO_TCP, TCP_KEEPINTVL, &interval, sizeof interval);
  setsockopt(handle, IPPROTO_TCP, TCP_KEEPCNT, &count, sizeof count);
}

}  // namespace

bool TSocket::Connect(const std::string& host, const std::string& service, int timeout_ms) {
  Close();
  addrinfo wanted{}, *found = nullptr;
  wanted.ai_socktype = SOCK_STREAM;
  error_ = EHOSTUNREACH;
  if (getaddrinfo(host.c_str(), service.c_str(), &wanted, &found) != 0) return false;
  const std::unique_ptr<addrinfo, void (*)(addrinfo*)> addresses(found, freeaddrinfo);
  for (const addrinfo* at = found; at; at = at->ai_next) {
    handle_ = socket(at->ai_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    error_ = handle_ < 0 || connect(handle_, at->ai_addr, at->ai_addrlen) != 0 ? errno : 0;
    socklen_t size = sizeof error_;
    if (error_ == EINPROGRESS && Wait(POLLOUT, timeout_ms)) getsockopt(handle_, SOL_SOCKET, SO_ERROR, &error_, &size);
    if (error_ == 0) {
      SendAtOnce(handle_);
      NoticeItsEnd(handle_);
      return true;
    }
    Close();
  }
  return false;
}

void TSocket::Close() {
  if (IsOpen()) close(std::exchange(handle_, -1));
}

void TSocket::Shutdown() {
  if (IsOpen()) shutdown(handle_, SHUT_RDWR);
}

bool TSocket::Wait(short events, int timeout_ms) {
  if (!IsOpen()) return true;
  pollfd entry{.fd = handle_, .events = events, .revents = 0};
  int ready;
  do ready = poll(&entry, 1, timeout_ms);
  while (ready < 0 && errno == EINTR);
  if (ready == 0 && timeout_ms > 0) error_ = ETIMEDOUT;
  return ready != 0;
}

bool TSocket::WaitForData(int timeout_ms) { return Wait(POLLIN, timeout_ms); }

std::size_t TSocket::Write(const void* data, std::size_t size, int timeout_ms) {
  for (;;) {
    const ssize_t count = send(handle_, data, size, MSG_NOSIGNAL | MSG_DONTWAIT);
    if (count >= 0) return static_cast<std::size_t>(count);
    if (errno != EAGAIN && errno != EINTR) return error_ = errno, 0;
    if (!Wait(POLLOUT, timeout_ms)) return 0;
  }
}

std::size_t TSocket::Read(void* data, std::size_t size, int timeout_ms) {
  for (;;) {
    const ssize_t count = recv(handle_, data, size, MSG_DONTWAIT);
    if (count >= 0) return static_cast<std::size_t>(count);
    if (errno != EAGAIN && errno != EINTR) return error_ = errno, 0;
    if (!Wait(POLLIN, timeout_ms)) return 0;
  }
}

int TSocket::ListenLocally() {
  Close();
  handle_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  auto* const any = reinterpret_cast<sockaddr*>(&address);
  socklen_t size = sizeof address;
  if (bind(handle_, any, size) == 0 && listen(handle_, 16) == 0 && getsockname(handle_, any, &size) == 0)
    return ntohs(address.sin_port);
  error_ = errno;
  Close();
  return 0;
}

TSocket TSocket::Accept() {
  TSocket accepted;
  do accepted.handle_ = accept4(handle_, nullptr, nullptr, SOCK_CLOEXEC);
  while (!accepted.IsOpen() && (errno == EINTR || errno == ECONNABORTED));
  if (accepted.IsOpen()) SendAtOnce(accepted.handle_);
  return accepted;
}

int GetOSProcessId() { return getpid(); }
