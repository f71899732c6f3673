/*
 * Turns the calls on a session into requests over one link to the server. Start connects, logs in
 * and only then sends the settings; later changes go out at once, but only while logged in. The
 * payload last sent is kept, so that unchanged settings cost no request.
 */
#include "db/remote/remote_session.h"

TRemoteSession::TRemoteSession(TRemoteSettings settings)
    : databases_(std::make_shared<TRemoteDatabases>(std::move(settings))) {}

void TRemoteSession::Start() {
  const TRemoteLink::TWaiting in_time(Link(), TRemoteLink::paTimeout);
  Link().Connect();
  Link().Login();
  // Without this, a second Start with unchanged settings would send nothing after the new login.
  sent_params_.clear();
  SendSessionParams();
}

void TRemoteSession::ChangeSettings(const TSessionSettings& settings) {
  TDataSession::ChangeSettings(settings);
  if (Link().LoggedIn()) SendSessionParams();
}

// Sends the settings, unless the server has them already.
void TRemoteSession::SendSessionParams() {
  TRemoteMessage request(REQUEST_SESSIONPARAMS);
  request.PutFlag(Settings().ForceBufferFlush).PutFlag(Settings().StrictChangeDetection);
  // Clamped before it is narrowed: 300 goes out as 255, where a bare cast would make it 44.
  request.Put<std::uint8_t>(std::clamp(Settings().LockRetryCount, 0, 255));
  request.Put<std::uint16_t>(std::clamp(Settings().LockWaitTime, 0, 65535));
  if (Link().ServerVersion() >= 30400) request.Put<std::uint8_t>(Settings().LockProtocol);
  request.Put<std::uint16_t>(Settings().ProgressSteps);
  if (request.Payload() == sent_params_) return;
  // Emptied first, so that after a request that throws the next call sends the settings again.
  sent_params_.clear();
  Link().PerformRequest(request);
  sent_params_ = request.Payload();
}

void TRemoteSession::AddPassword(const std::string& password) {
  Link().PerformRequest(TRemoteMessage(REQUEST_ADDPASSWORD).PutText(password));
}

void TRemoteSession::RemovePassword(const std::string& password) {
  Link().PerformRequest(TRemoteMessage(REQUEST_DELPASSWORD).PutText(password));
}

void TRemoteSession::RemoveAllPasswords() { Link().PerformRequest(TRemoteMessage(REQUEST_DELALLPASSWORDS)); }
