#pragma once

#include <string>

#include "db/session/engine_table.h"

// A table that can create itself: when its files do not exist yet, OpenUp makes them from the stored FieldDefs and
// IndexDefs, with the New... values in the header.
class TmeEngineTable : public TEngineTable {
  CLASS_OF(TmeEngineTable, TEngineTable)
 public:
  using TEngineTable::TEngineTable;

  // Opens the table. With AutoCreate a missing table is created first, and a table that has lost its indexes gets them
  // back; any other table is opened as it is. 11010: neither the database's folder exists, nor the one above it.
  void OpenUp();
  void AutoCreateTable();

  // Builds the described indexes when the table has lost its own, and answers whether it had. OpenUp calls this.
  // Whoever alters the table before OpenUp has to call it first, since such a table looks like one that never had
  // indexes. `changed_too`: also when described indexes are missing or have other fields, as after the repair of an
  // index file that had lost its definitions. In a table of an older version those on fields that it lacks have to
  // wait. OnRepairLog hears of each record that goes because another one has its key; when it raises, nothing is
  // changed.
  bool RestoreIndexes(bool changed_too = false);

  // Repairs the closed table with the help of the stored definitions, which tell what is in a record and what indexes
  // there are. 8961: the table has other fields. 8965: its index file lacks described indexes, as another table's does.
  void RepairAsDescribed();

  // While a form is designed, switching AutoCreate on takes the definitions and the New... values from the table, and
  // switching it off clears the definitions. With LockStructure they stay as they are.
  bool AutoCreate() const { return auto_create_; }
  void SetAutoCreate(bool value);
  bool LockStructure() const { return lock_structure_; }
  void SetLockStructure(bool value) { lock_structure_ = value; }

  int NewLanguageID() const { return new_.LanguageID; }
  void SetNewLanguageID(int value) { new_.LanguageID = static_cast<std::uint16_t>(value); }
  int NewSortID() const { return new_.SortID; }
  void SetNewSortID(int value) { new_.SortID = static_cast<std::uint16_t>(value); }
  int NewUserMajorVersion() const { return new_.UserMajorVersion; }
  void SetNewUserMajorVersion(int value) { new_.UserMajorVersion = static_cast<std::int16_t>(value); }
  int NewUserMinorVersion() const { return new_.UserMinorVersion; }
  void SetNewUserMinorVersion(int value) { new_.UserMinorVersion = static_cast<std::int16_t>(value); }
  int NewBlobBlockSize() const { return new_.BlobBlockSize; }
  void SetNewBlobBlockSize(int value) { new_.BlobBlockSize = static_cast<std::uint16_t>(value); }
  bool NewEncrypted() const { return new_.Encrypted; }
  void SetNewEncrypted(bool value) { new_.Encrypted = value; }
  // The session has to know the password before OpenUp (TEngineSession::AddPassword), or the user is asked for it.
  const std::string& NewPassword() const { return new_.Password; }
  void SetNewPassword(const std::string& value) { new_.Password = value; }
  const std::string& NewDescription() const { return new_.Description; }
  void SetNewDescription(const std::string& value) { new_.Description = value; }

 private:
  void KeepDefinitions();
  bool IsOlder();

  std::string made_fields_, made_indexes_;  // the stored definitions, which opening replaces by those of the file
  TTableProperties new_{.UserMajorVersion = 1, .Password = {}, .Description = {}, .BlobBlockSize = 512};
  bool auto_create_ = false, lock_structure_ = false;
};
