/*
 * Carries requests to the server over one socket and brings back the replies, surviving a broken
 * connection where that is possible. PerformRequest is the main path: it checks or remakes the
 * connection, sends released requests that are still owed, sends its own, and serves callbacks
 * until the real reply comes. Inside, a failed link travels as TLinkLost, which the outer methods
 * turn into an engine error, a second attempt or a debt. Connect comes before Login and other
 * requests, since a new connection takes up the session that Connect began.
 */
#include "db/remote/remote_link.h"

#include <algorithm>
#include <exception>

#include "db/storage/buffer_codec.h"
#include "db/storage/engine_library.h"
#include "db/values/engine_error.h"
#include "platform/core/clock.h"
#include "platform/core/component.h"

namespace {

// The most that one write sends, and by which a reply's buffer grows at a time. The timeout is
// given anew for each write.
constexpr std::size_t PieceSize = 65536;
constexpr std::int64_t OldestServerVersion = 30300;  // of servers that do not tell their version
constexpr int MostLogins = 3, MostDepth = 16;

bool AsksForPassword(RemoteCallbackCode code) { return code == rcPassword || code == rcQueryPassword; }

std::string Since(std::int64_t start) { return std::to_string(TickCount() - start) + " msecs"; }

}  // namespace

bool IsLinkError(const EEngineError& error) {
  return error.ErrorCode == ENGINE_REMOTECOMMLOST || error.ErrorCode == ENGINE_REMOTECONNECT ||
         error.ErrorCode == ENGINE_REMOTECALLBACKERR;
}

const std::string& TRemoteLink::GetServerName() const {
  return Settings.RemoteHost.empty() ? Settings.RemoteAddress : Settings.RemoteHost;
}

void TRemoteLink::Raise(std::uint16_t code, const std::string& user) const {
  TEngineErrorContext context;
  context.ServerName = GetServerName();
  context.UserName = user;
  RaiseEngineError(code, context);
}

// A handler that fails must not come between a request and its reply, nor must one that asks the server something.
void TRemoteLink::DoTrace(const std::string& line) {
  const TMeanwhile<bool> occupied(occupied_, true);
  if (OnTrace) Reported([&] { OnTrace(line); });
}

int TRemoteLink::TimeoutMilliseconds() const {
  const int seconds = patience_ == paRelease ? std::min(Settings.ReleaseTimeout, Settings.Timeout) : Settings.Timeout;
  // At least one second, and at most so many that the product, 2,000,000,000, still fits an int. A
  // timeout of 0 thus becomes 1000.
  return std::clamp(seconds, 1, 2'000'000) * 1000;
}

// --- Connecting ----------------------------------------------------------------------------------------------------

void TRemoteLink::OpenSocket(const char* what) {
  const std::int64_t start = TickCount();
  const bool by_name = !Settings.RemoteService.empty();
  const std::string service = by_name ? Settings.RemoteService : std::to_string(Settings.RemotePort);
  if (!by_name && (Settings.RemotePort < 1 || Settings.RemotePort > 65535)) Raise(ENGINE_REMOTECONNECT);
  if (!socket_.Connect(GetServerName(), service, TimeoutMilliseconds())) {
    SetSocketLastError(socket_.LastError());
    Raise(ENGINE_REMOTECONNECT);
  }
  // ServeCallback compares this count to see whether a handler's own request has led to a new
  // connection.
  ++connections_;
  if (Settings.RemoteTrace)
    DoTrace(what + std::string(by_name ? " to service " : " to port ") + service + " at host " + GetServerName() +
            " completed in " + Since(start));
}

// The first request of a connection, which is never compressed.
TRemoteMessage TRemoteLink::Greet(TRemoteMessage request) {
  request.PutFlag(Settings.Uncompressed).PutText(GetOSComputerName() + std::to_string(GetOSProcessId()));
  TRemoteMessage reply = Introduce(request.Put<std::int32_t>(GetOSThreadId()), false, ENGINE_REMOTECONNECT);
  // Introduce does not look at the reply's code, so a refusal is dealt with here: the connection
  // is closed before the error is raised.
  if (reply.Code() == ENGINE_NONE) return reply;
  Disconnect();
  Raise(reply.Code());
}

void TRemoteLink::Connect() {
  if (Connected()) return;
  session_id_ = 0;
  OpenSocket("Connection");
  try {
    TRemoteMessage reply = Greet(TRemoteMessage(REQUEST_CONNECTPARAMS).Put<std::int64_t>(ClientVersion));
    session_id_ = reply.Get<std::int32_t>();
    // A parameter starts with a four-byte length, so with fewer bytes left no version follows, as
    // in a reply that holds the session number alone.
    server_version_ = reply.Remaining() >= 4 ? reply.Get<std::int64_t>() : OldestServerVersion;
  } catch (...) {
    Disconnect();
    throw;
  }
  begun_ = true;
}

void TRemoteLink::Reconnect() {
  if (!begun_) Raise(ENGINE_REMOTECOMMLOST);
  OpenSocket("Re-connection");
  Greet(TRemoteMessage(REQUEST_RECONNECT).Put<std::int64_t>(ClientVersion).Put<std::int32_t>(session_id_));
}

// Whether the connection stands. A server says nothing unasked, and no request begins while the server may still be
// sending (occupied_), so anything there is to read now is the end of the connection. When that is found before a
// request goes out, the request can be sent over a new connection without any doubt whether the server has done it.
bool TRemoteLink::Stands() {
  if (Connected() && socket_.WaitForData(0)) Disconnect();
  return Connected();
}

void TRemoteLink::CheckConnection() {
  if (occupied_) Raise(ENGINE_REMOTECALLBACKERR);
  if (Stands()) return;
  // Under paRelease the first call finds may_connect_ true and clears it; a second one raises at
  // once instead of waiting through another attempt.
  if (patience_ == paRelease && !std::exchange(may_connect_, false)) Raise(ENGINE_REMOTECONNECT);
  Reconnect();
}

void TRemoteLink::End() {
  Disconnect();
  begun_ = logged_in_ = false;
  debts_.clear();
}

// --- Letting go ----------------------------------------------------------------------------------------------------

void TRemoteLink::Release(const TRemoteMessage& request) {
  if (!begun_) return;
  if (!occupied_ && Stands()) {
    try {
      // Once a reply has come, whatever its code, the request is done with. A lost link falls
      // through and makes it a debt.
      return Tell(request);
    } catch (const TLinkLost&) {
    }
  }
  debts_.push_back(request);
}

// Sends a request whose result matters to nobody, and reads its reply. A callback that wants an answer gets "no".
void TRemoteLink::Tell(const TRemoteMessage& request) {
  static const TServe say_no = [](RemoteCallbackCode code, TRemoteMessage&, TAnswer& answer) {
    if (WaitsForAnswer(code)) answer.emplace(REQUEST_CALLBACKRESPONSE).PutFlag(false);
  };
  const TWaiting letting_go(*this, paRelease);
  TPending pending{say_no, connections_};
  SendRequest(request, !Settings.Uncompressed);
  try {
    ServeUntilReply(pending);
  } catch (const EEngineError&) {  // the callbacks make no sense, or have no end: the connection is closed
    throw TLinkLost();
  }
}

// When Tell loses the link here, the remaining debts stay in order, and the request that was to
// follow has not gone out, so PerformRequest may try it once more.
void TRemoteLink::PayDebts() {
  while (!debts_.empty()) {
    const TRemoteMessage debt = std::move(debts_.front());
    debts_.erase(debts_.begin());  // before it is sent: a server that always hangs up over it would hear nothing else
    Tell(debt);
  }
}

// --- Logging in and out --------------------------------------------------------------------------------------------

bool TRemoteLink::GetLoginInfo() {
  if (!Settings.RemoteUser.empty() && !Settings.RemotePassword.empty()) return true;
  // OnLogin gets the settings themselves, so what it fills in is what Login sends.
  return OnLogin && OnLogin(Settings.RemoteUser, Settings.RemotePassword);
}

void TRemoteLink::Login() {
  for (int attempt = 0; attempt < MostLogins; ++attempt) {
    if (!GetLoginInfo()) {
      End();
      Abort();
    }
    TRemoteMessage request(REQUEST_LOGIN);
    request.PutText(Settings.RemoteUser.substr(0, 255)).PutText(Settings.RemotePassword.substr(0, 255));
    const std::uint16_t code = Introduce(request, !Settings.Uncompressed, ENGINE_REMOTECOMMLOST).Code();
    if ((logged_in_ = code == ENGINE_NONE)) return;
    if (code != ENGINE_REMOTEINVLOGIN) {
      End();
      Raise(code, Settings.RemoteUser);
    }
    // Emptied so that the next attempt asks OnLogin instead of sending the refused pair again.
    Settings.RemoteUser.clear();
    Settings.RemotePassword.clear();
  }
  End();
  Raise(ENGINE_REMOTEINVLOGIN);
}

void TRemoteLink::Logout() {
  try {
    // No reply is awaited: End closes the socket right after, and also forgets the session and its
    // debts.
    if (!occupied_ && Stands()) SendRequest(TRemoteMessage(REQUEST_LOGOUT), !Settings.Uncompressed);
  } catch (const TLinkLost&) {
  }
  End();
}

// --- Messages ------------------------------------------------------------------------------------------------------

void TRemoteLink::Lose() {
  SetSocketLastError(socket_.LastError());
  Disconnect();
  throw TLinkLost();
}

void TRemoteLink::SendRequest(const TRemoteMessage& request, bool compressed) {
  const std::string frame = request.Frame(compressed);
  const std::int64_t start = TickCount();
  for (std::size_t sent = 0; sent < frame.size();) {
    const std::size_t count =
        socket_.Write(&frame[sent], std::min(frame.size() - sent, PieceSize), TimeoutMilliseconds());
    if (count == 0) Lose();
    sent += count;
  }
  if (Settings.RemoteTrace)
    DoTrace("Send request - Code: " + std::string(RequestCodeName(request.Code())) +
            " Size: " + std::to_string(frame.size()) + " Total Time: " + Since(start));
}

void TRemoteLink::ReadExactly(char* data, std::size_t size) {
  for (std::size_t read = 0; read < size;) {
    const std::size_t count = socket_.Read(data + read, size - read, TimeoutMilliseconds());
    if (count == 0) Lose();
    read += count;
  }
}

TRemoteMessage TRemoteLink::ReceiveReply(bool compressed) {
  const std::int64_t start = TickCount();
  // Under paEndless a timeout just starts the next wait; otherwise it ends the connection. Once
  // the first bytes are there, ReadExactly applies the timeout to each read.
  while (!socket_.WaitForData(TimeoutMilliseconds()))
    if (patience_ != paEndless) Lose();
  char stored[RemoteMessageHeader::Size];
  ReadExactly(stored, sizeof stored);
  RemoteMessageHeader header;
  header.ReadFrom(stored);
  const auto size = static_cast<std::size_t>(header.PayloadLength);
  // The sum is taken in 64 bits, since a payload length near INT32_MAX would overflow 32. A
  // negative length can match its total, as -10 and 0 do, but turns into a huge size and fails the
  // limit.
  if (std::int64_t{header.PayloadLength} + RemoteMessageHeader::Size != header.TotalLength ||
      size > Settings.MostReplySize)
    Lose();

  std::string payload;  // grows with what comes, not with what is promised
  while (payload.size() < size) {
    const std::size_t at = payload.size(), count = std::min(size - at, PieceSize);
    payload.resize(at + count);
    ReadExactly(&payload[at], count);
  }
  // Taken before unpacking, so the trace shows the time of waiting and transfer, while its size is
  // that of the unpacked message.
  const std::string time = Since(start);
  if (compressed) {
    try {
      // The limit holds again for the unpacked size, since a small payload can grow far beyond it.
      const std::vector<std::uint8_t> plain = DecompressBuffer(payload.data(), size, Settings.MostReplySize);
      payload.assign(plain.begin(), plain.end());
    } catch (const EEngineError&) {
      Lose();
    }
  }
  if (Settings.RemoteTrace)
    DoTrace("Receive reply - Code: " + std::string(header.Code == 0 ? "ENGINE_NONE" : ErrorCodeName(header.Code)) +
            " Size: " + std::to_string(payload.size() + RemoteMessageHeader::Size) + " Total Time: " + time);
  return TRemoteMessage(header.Code, std::move(payload));
}

TRemoteMessage TRemoteLink::Introduce(const TRemoteMessage& request, bool compressed, std::uint16_t lost) {
  // The order of the enumerators counts here: max turns paEndless into paTimeout and leaves
  // paRelease, so a greeting or login is not waited for without end.
  const TWaiting in_time(*this, std::max(patience_, paTimeout));
  try {
    SendRequest(request, compressed);
    return ReceiveReply(compressed);
  } catch (const TLinkLost&) {
    Raise(lost);
  }
}

// --- Requests ------------------------------------------------------------------------------------------------------

void TRemoteLink::CheckReplyError(TRemoteMessage& reply) const {
  if (reply.Code() == ENGINE_NONE) return;
  TEngineErrorContext context;
  context.ServerName = GetServerName();
  // This is the order of the texts in the reply; another one would mix up the names.
  for (std::string* text : {&context.UserName, &context.DatabaseName, &context.TableName, &context.FieldName,
                            &context.IndexName, &context.MessageText})
    *text = reply.GetText();
  RaiseEngineError(reply.Code(), context);
}

bool TRemoteLink::WaitsForAnswer(RemoteCallbackCode code) {
  return code == rcPassword || code == rcFilter || code == rcDataLost || code == rcQueryPassword ||
         code == rcQueryProgress;
}

TRemoteMessage TRemoteLink::ServeUntilReply(TPending& request) {
  for (;;) {
    TRemoteMessage reply = ReceiveReply(!Settings.Uncompressed);
    if (reply.Code() != ENGINE_REMOTECALLBACK) return reply;
    ServeCallback(request, reply);
  }
}

// Answers the callback's code. The connection ends when nobody knows whether the server waits for an answer, when
// nobody serves callbacks here, and when they come without end.
RemoteCallbackCode TRemoteLink::AcceptCallback(TPending& request, TRemoteMessage& callback) {
  try {
    const auto code = static_cast<RemoteCallbackCode>(callback.Get<std::uint16_t>());
    const bool filters = code == rcFilter;
    // Counted before the handler runs: with a limit of 1000, the 1001st callback ends the
    // connection unserved. Filter callbacks have a count and a limit of their own.
    const int count = filters ? ++request.FilterCallbacks : ++request.Callbacks;
    const int most = filters ? Settings.MostFilterCallbacks : Settings.MostCallbacks;
    const bool asks_again = request.Refused && AsksForPassword(code);
    if (!request.Serve || count > most || asks_again) Raise(ENGINE_REMOTECALLBACKERR);
    return code;
  } catch (const EEngineError&) {
    Disconnect();
    throw;
  }
}

void TRemoteLink::ServeCallback(TPending& request, TRemoteMessage& callback) {
  const RemoteCallbackCode code = AcceptCallback(request, callback);
  TAnswer answer;
  try {
    const TMeanwhile<bool> occupied(occupied_, !WaitsForAnswer(code));
    request.Serve(code, callback, answer);
  } catch (...) {
    if (!Connected()) throw;
    // The exception is kept while the server still gets its answer, so that the exchange stays in
    // step, and PerformRequest raises it after the reply. Later failures do not replace the first.
    if (!request.Failure) request.Failure = std::current_exception();
  }
  // The flag is read from a copy, which leaves the answer itself untouched. After a no, another
  // question for a password ends the connection in AcceptCallback.
  if (AsksForPassword(code)) request.Refused = answer && !TRemoteMessage(*answer).GetFlag();
  // The link broke under a request of the handler. Nobody waits for this answer over the new connection.
  if (request.Connection != connections_) throw TLinkLost();
  if (answer) SendRequest(*answer, !Settings.Uncompressed);
}

TRemoteMessage TRemoteLink::PerformRequest(const TRemoteMessage& request, const TServe& serve, bool only_reads) {
  if (depth_ >= MostDepth) {
    Disconnect();
    Raise(ENGINE_REMOTECALLBACKERR);
  }
  const TMeanwhile<int> nested(depth_, depth_ + 1);
  const bool repeatable = only_reads || IsRepeatable(static_cast<RemoteRequestCode>(request.Code()));
  // Counted before sending, and once however often the request goes out: even one that fails may
  // have changed something.
  if (!repeatable) ++change_count_;
  for (bool retried = false;; retried = true) {
    CheckConnection();
    // Made anew for each attempt and after CheckConnection, so that it holds the number of the
    // connection now in use and fresh callback counts.
    TPending pending{serve, connections_};
    bool sent = false;
    try {
      PayDebts();
      SendRequest(request, !Settings.Uncompressed);
      sent = true;
      TRemoteMessage reply = ServeUntilReply(pending);
      // The program's own exception goes before an error reply, which may be no more than its
      // consequence.
      if (pending.Failure) std::rethrow_exception(pending.Failure);
      CheckReplyError(reply);
      return reply;
    } catch (const TLinkLost&) {
      if (pending.Failure) std::rethrow_exception(pending.Failure);
      // A loss before the whole request was out, also while paying debts, allows one more attempt.
      // After that a repeatable request still gets it, while a change raises, since the server may
      // have carried it out.
      if (retried || (sent && !repeatable)) Raise(ENGINE_REMOTECOMMLOST);
    }
  }
}
