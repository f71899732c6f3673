#pragma once

#include "platform/core/strings.h"

enum TwwStorageType { stRegistry, stIniFile };
ENUM_NAMES(TwwStorageType, stRegistry, stIniFile)

// What was typed into a combo box before, kept from one run of the program to the next: in the user's settings store as
// one value of lines, or in an INI file as one section whose keys are numbers.
class TwwHistoryList : public TPersistent {
  CLASS_OF(TwwHistoryList, TPersistent)
 public:
  explicit TwwHistoryList(TComponent* owner);
  ~TwwHistoryList() override;  // saves what was loaded; an error is reported, not raised

  bool Enabled() const { return enabled_; }
  void SetEnabled(bool value) { enabled_ = value; }
  const std::string& Section() const { return section_; }  // also the value's name in the store
  void SetSection(const std::string& section) { section_ = section; }
  std::string FileName() const;  // or the store's key; unless set, the suite's file, or the program's name and ".ini"
  void SetFileName(const std::string& name) { file_name_ = name; }
  int MaxSize() const { return max_size_; }  // the newest ones that are saved; 0 or less: all
  void SetMaxSize(int size) { max_size_ = size; }
  TwwStorageType StorageType() const { return storage_; }
  void SetStorageType(TwwStorageType type) { storage_ = type; }
  bool MRUEnabled() const { return mru_enabled_; }  // the newest ones stand at the top of the list, too
  void SetMRUEnabled(bool value) { mru_enabled_ = value; }
  int MRUMaxSize() const { return mru_max_size_; }
  void SetMRUMaxSize(int size) { mru_max_size_ = size; }

  TStringList& Entries() { return entries_; }  // the newest last
  int GetMRUCount() const;

  // Reads the history and adds to `strings` what is not in it. Without a section or a file name nothing is read or
  // saved, and the entries last as long as the list.
  void LoadInto(TStrings& strings);
  void Save();

 private:
  bool Stored() const { return !section_.empty() && !FileName().empty(); }
  TComponent* owner_;
  TStringList entries_;
  std::string section_, file_name_;
  int max_size_ = -1, mru_max_size_ = 2;
  TwwStorageType storage_ = stIniFile;
  bool enabled_ = false, mru_enabled_ = false, loaded_ = false;
};
