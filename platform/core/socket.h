#pragma once

#include <cstddef>
#include <string>
#include <utility>

// One TCP connection. Nothing raises: a failure is answered, and LastError has the system's number for it.
class TSocket {
 public:
  TSocket() = default;
  ~TSocket() { Close(); }
  TSocket(TSocket&& other) noexcept : handle_(std::exchange(other.handle_, -1)) {}

  // `host`: a name or an address. `service`: a name or a port number.
  bool Connect(const std::string& host, const std::string& service, int timeout_ms);
  bool IsOpen() const { return handle_ >= 0; }
  void Close();
  void Shutdown();  // ends the connection, and with it the waiting of another thread

  // True when Read would not wait: there are bytes, or the connection has ended.
  bool WaitForData(int timeout_ms);

  // They answer how many bytes have gone or come, perhaps fewer than `size`. 0: the connection has ended, or the time.
  std::size_t Write(const void* data, std::size_t size, int timeout_ms);
  std::size_t Read(void* data, std::size_t size, int timeout_ms);

  int LastError() const { return error_; }

  // Waits for connections of this computer alone, on a free port, which it answers; 0: it can't.
  int ListenLocally();
  TSocket Accept();  // not open after a Shutdown

 private:
  bool Wait(short events, int timeout_ms);

  int handle_ = -1, error_ = 0;
};

int GetOSProcessId();  // by which a program names itself to a peer
