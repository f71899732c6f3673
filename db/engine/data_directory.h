#pragma once

#include <string>

// An open database, of this computer (local_directory.h) or of a server (db/remote). Its transactions cover all its
// tables at once. It stays open as long as a shared_ptr to it is held.
class TDataDirectory {
 public:
  virtual ~TDataDirectory() = default;

  virtual const std::string& GetName() const = 0;  // in messages: the folder, or the name that the server knows
  virtual const std::string& GetPath() const = 0;  // empty in memory and on a server
  virtual bool TableExists(const std::string& name, bool in_memory) const = 0;

  // Does nothing when a transaction is open. A failure leaves no table in a transaction.
  virtual void StartTransaction() = 0;
  bool InTransaction() const { return in_transaction_; }

  // Writes the changes of all tables, or none. With `end_transaction` off the transaction goes on. After a failure the
  // transaction is still open, with all its changes, and can be committed again or rolled back.
  virtual void Commit(bool end_transaction, bool force_flush) = 0;
  virtual void Rollback() = 0;

 protected:
  bool in_transaction_ = false;
};
