#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "db/storage/storage_context.h"

class TLocalDirectory;

// What keeps two edits of one record apart: a lock from the beginning of the first, or a comparison when each is
// posted.
enum TLockProtocol : std::uint8_t { lpPessimistic, lpOptimistic };

struct TSessionSettings : TStorageSettings {
  int ProgressSteps = 20;  // how often a long operation reports
  TLockProtocol LockProtocol = lpPessimistic;
};

// Settings, table passwords and open databases that belong together. One thread at a time uses a session and all that
// is opened in it. A session should outlive its databases and cursors; one that ends earlier closes them.
class TDataSession {
 public:
  TDataSession();
  virtual ~TDataSession();
  TDataSession(const TDataSession&) = delete;
  TDataSession& operator=(const TDataSession&) = delete;

  // New sizes of buffers count for tables that are opened later.
  virtual void ChangeSettings(const TSessionSettings& settings) { settings_ = settings; }
  const TSessionSettings& Settings() const { return settings_; }
  int GetProgressStepPercent() const { return settings_.ProgressSteps == 0 ? 100 : 100 / settings_.ProgressSteps; }

  // The folder of temporary tables and files, at first the system's. An empty name stands for the folder in which the
  // program was started.
  void SetPrivateDir(const std::string& folder);
  const std::string& GetPrivateDir() const { return private_dir_.empty() ? default_dir_ : private_dir_; }

  // Passwords open scrambled tables. Letter case matters.
  virtual void AddPassword(const std::string& password);
  virtual void RemovePassword(const std::string& password);
  virtual void RemoveAllPasswords() { passwords_.clear(); }
  bool PasswordExists(std::string_view password) const;

  // Returns the database in `folder`. Without a folder "Memory", in any letter case, is the database in memory, and
  // every other name stands for the folder in which the program was started. A session has one database for a folder,
  // whatever names it was opened by. A folder that does not exist is noticed when a table is opened.
  std::shared_ptr<TLocalDirectory> OpenDatabase(std::string_view name, const std::string& folder = {});

 private:
  TSessionSettings settings_;
  std::string default_dir_, private_dir_;
  std::vector<std::string> passwords_;
  std::vector<std::weak_ptr<TLocalDirectory>> databases_;
};

// For the length of a block the session knows this password, so that nobody is asked for it. An empty one is none.
class TLentPassword {
 public:
  TLentPassword(TDataSession& session, const std::string& password)
      : session_(session), password_(session.PasswordExists(password) ? "" : password) {
    if (!password_.empty()) session_.AddPassword(password_);
  }
  ~TLentPassword() {
    if (!password_.empty()) session_.RemovePassword(password_);
  }
  TLentPassword(const TLentPassword&) = delete;
  TLentPassword& operator=(const TLentPassword&) = delete;

 private:
  TDataSession& session_;
  const std::string password_;
};
