#pragma once

#include <cstddef>
#include <string>

// Where a server is, and how one talks to it.
struct TRemoteSettings {
  std::string RemoteHost, RemoteAddress = "127.0.0.1";  // the address counts when there is no host
  std::string RemoteService;                            // a name like "http"; the port counts when it is empty
  int RemotePort = 12005;
  std::string RemoteUser, RemotePassword;
  bool Uncompressed = true;
  bool RemoteTrace = false;

  // A server that is silent for so many seconds counts as gone. TRemoteLink::TPatience says which of the two holds.
  int Timeout = 300;
  int ReleaseTimeout = 5;  // where something is only closed or given up; at most Timeout

  // A server that sends more than this is cut off: bytes of a reply, also when inflated, and callbacks of one request.
  // Filters have a limit of their own, since they are asked for each record.
  std::size_t MostReplySize = 256 << 20;
  int MostCallbacks = 1'000'000, MostFilterCallbacks = 200'000'000;
};
