#pragma once

#include <string>

#include "db/session/engine_table.h"

// A table that knows how it was made: OpenUp creates its files from the stored FieldDefs and IndexDefs, with the New...
// values in the header. So its fields and indexes are known also when a file has lost them.
class TmeEngineTable : public TEngineTable {
  CLASS_OF(TmeEngineTable, TEngineTable)
 public:
  using TEngineTable::TEngineTable;

  // Opens the table. With AutoCreate a missing table is created first, and one that has lost its indexes gets them
  // back; any other table is opened as it is. 11010: neither the database's folder exists, nor the one above it. 9729:
  // two records have the same key, and only a repair may drop one.
  void OpenUp();
  void AutoCreateTable();

  // Gives the closed table other fields, the described indexes and these properties, as AlterTable does:
  //
  //   table.ReadFields().Add(...);
  //   table.AlterAsDescribed(table.Properties());
  //
  // Indexes on fields that it lacks have to wait.
  TRestructureFieldDefs& ReadFields();  // those of the file
  void AlterAsDescribed(const TTableProperties& properties);

  // Repairs the closed table, and believes the description more than its files. Whether it is this table at all shows
  // when it opens.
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

  void DefChanged() override;

 private:
  void TakeDescription();
  bool HasLostIndexes();

  std::string made_fields_, made_indexes_;  // as the program has set them; opening replaces them by those of the file
  TTableProperties new_{.UserMajorVersion = 1, .Password = {}, .Description = {}, .BlobBlockSize = 512};
  bool auto_create_ = false, lock_structure_ = false;
};
