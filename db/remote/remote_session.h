#pragma once

#include <memory>
#include <string>

#include "db/engine/data_session.h"
#include "db/remote/remote_directory.h"

// A session whose databases, and whose table passwords, are with a database server.
//
//   TRemoteSession session(settings);
//   session.Start();
//   auto horses = MakeCursor(session.OpenRemoteDatabase("Stable"));
//
// What is opened in it may outlive it, and raises 11276 from then on.
class TRemoteSession final : public TDataSession {
 public:
  explicit TRemoteSession(TRemoteSettings settings);
  ~TRemoteSession() override { Link().End(); }  // without logging out

  TRemoteLink& Link() const { return databases_->Link; }
  void Start();  // connects, logs in and sends the settings

  void ChangeSettings(const TSessionSettings& settings) override;  // the server has settings of its own
  void AddPassword(const std::string& password) override;
  void RemovePassword(const std::string& password) override;
  void RemoveAllPasswords() override;

  // The server's database: one object for each name, in any letter case, as long as anyone holds it.
  std::shared_ptr<TRemoteDirectory> OpenRemoteDatabase(const std::string& name) {
    return databases_->Open(name, false);
  }

 private:
  void SendSessionParams();

  const std::shared_ptr<TRemoteDatabases> databases_;
  std::string sent_params_;  // the settings that the server has
};
