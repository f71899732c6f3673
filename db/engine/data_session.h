#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "db/storage/storage_context.h"

class TLocalDirectory;

// How a record is kept from two people who edit it: locked when the editing begins, or compared when it is posted.
enum TLockProtocol : std::uint8_t { lpPessimistic, lpOptimistic };

struct TSessionSettings : TStorageSettings {
  int ProgressSteps = 20;  // how often a long operation reports
  TLockProtocol LockProtocol = lpPessimistic;
};

// Settings, table passwords and open databases that belong together. One thread at a time uses a session and all that
// is opened in it. It should outlive its databases and cursors; when it does not, it closes them first.
class TDataSession {
 public:
  TDataSession();
  virtual ~TDataSession();
  TDataSession(const TDataSession&) = delete;
  TDataSession& operator=(const TDataSession&) = delete;

  TSessionSettings Settings;         // the sizes of buffers count for tables that are opened from then on
  virtual void SettingsChanged() {}  // call it after a change: a server wants to know
  int GetProgressStepPercent() const { return Settings.ProgressSteps == 0 ? 100 : 100 / Settings.ProgressSteps; }

  // The folder of temporary tables and files: at first the system's. Empty: the folder in which the program was
  // started.
  void SetPrivateDir(const std::string& folder);
  const std::string& GetPrivateDir() const { return private_dir_.empty() ? default_dir_ : private_dir_; }

  // Passwords open scrambled tables. Letter case matters.
  virtual void AddPassword(const std::string& password);
  virtual void RemovePassword(const std::string& password);
  virtual void RemoveAllPasswords() { passwords_.clear(); }
  bool PasswordExists(std::string_view password) const;

  // The database in that folder; without one "Memory", in any letter case, is the database in memory, and every other
  // name the folder in which the program was started. A folder has one database in a session, whatever it is called:
  // it stays open as long as anyone holds it. Whether the folder exists shows when a table is opened.
  std::shared_ptr<TLocalDirectory> OpenDatabase(std::string_view name, const std::string& folder = {});

 private:
  std::string default_dir_, private_dir_;
  std::vector<std::string> passwords_;
  std::vector<std::weak_ptr<TLocalDirectory>> databases_;
};
