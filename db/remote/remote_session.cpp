#include "db/remote/remote_session.h"

#include "db/remote/remote_directory.h"
#include "platform/core/meanwhile.h"

TRemoteSession::TRemoteSession(TRemoteSettings settings)
    : databases_(std::make_shared<TRemoteDatabases>(std::move(settings))), link_(&databases_->Link) {}

void TRemoteSession::Start() {
  const TMeanwhile<TRemoteLink::TPatience> in_time(link_->Patience, TRemoteLink::paTimeout);
  link_->Connect();
  link_->Login();
  sent_params_.clear();
  SendSessionParams();
}

void TRemoteSession::SettingsChanged() {
  if (link_->LoggedIn()) SendSessionParams();
}

TRemoteMessage TRemoteSession::SessionParams() const {
  TRemoteMessage request(REQUEST_SESSIONPARAMS);
  request.PutFlag(Settings.ForceBufferFlush).PutFlag(Settings.StrictChangeDetection);
  request.Put<std::uint8_t>(std::clamp(Settings.LockRetryCount, 0, 255));
  request.Put<std::uint16_t>(std::clamp(Settings.LockWaitTime, 0, 65535));
  if (link_->ServerVersion() >= 30400) request.Put<std::uint8_t>(Settings.LockProtocol);
  return request.Put<std::uint16_t>(Settings.ProgressSteps);
}

// Sends the settings, unless the server has just these already.
void TRemoteSession::SendSessionParams() {
  const TRemoteMessage request = SessionParams();
  if (request.Payload() == sent_params_) return;
  sent_params_.clear();
  link_->PerformRequest(request);
  sent_params_ = request.Payload();
}

void TRemoteSession::AddPassword(const std::string& password) {
  link_->PerformRequest(TRemoteMessage(REQUEST_ADDPASSWORD).PutText(password));
}

void TRemoteSession::RemovePassword(const std::string& password) {
  link_->PerformRequest(TRemoteMessage(REQUEST_DELPASSWORD).PutText(password));
}

void TRemoteSession::RemoveAllPasswords() { link_->PerformRequest(TRemoteMessage(REQUEST_DELALLPASSWORDS)); }

std::shared_ptr<TRemoteDirectory> TRemoteSession::OpenRemoteDatabase(const std::string& name) {
  return databases_->Open(name, false);
}
