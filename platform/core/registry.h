#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/core/ini_file.h"

// The user's settings store: a tree of keys, each with typed values, kept in one file of the user's. Paths separate
// keys with "\"; "/" is a character like any other, so a key may hold the name of a file. Names ignore letter case.
// Several programs may use the store at the same time: each adds its own changes to what the others have written.

enum TRegistryRoot { HKEY_CURRENT_USER, HKEY_CLASSES_ROOT, HKEY_LOCAL_MACHINE, HKEY_USERS, HKEY_CURRENT_CONFIG };
enum TRegDataType { rdUnknown, rdString, rdExpandString, rdInteger, rdBinary, rdMultiString };

// The store's file, by default "settings" in ConfigFolder() (files.h). Tests set one of their own, or "" to keep
// everything in memory. Changes not yet written go to the old file first.
void SetRegistryFile(std::string name);

// One key at a time is open; values are read and written there. Changes reach the disk when a key is closed, at most
// once a second, and when the program ends.
class TRegistry {
 public:
  explicit TRegistry(TRegistryRoot root = HKEY_CURRENT_USER) : root_(root) {}
  ~TRegistry();  // closes the key; an error stays unheard, so call CloseKey where it matters
  TRegistry(const TRegistry&) = delete;

  TRegistryRoot RootKey() const { return root_; }
  void SetRootKey(TRegistryRoot root);  // closes the key

  // From the root with "\" in front, else from the open key. False when it is missing and must not be created.
  bool OpenKey(std::string_view key, bool can_create);
  void CloseKey();
  const std::string& CurrentPath() const { return path_; }  // without "\" in front

  bool KeyExists(std::string_view key) const;
  bool ValueExists(std::string_view name) const { return GetDataType(name) != rdUnknown; }
  std::vector<std::string> GetKeyNames() const;
  std::vector<std::string> GetValueNames() const;
  TRegDataType GetDataType(std::string_view name) const;
  int GetDataSize(std::string_view name) const;  // in bytes; -1 when absent

  bool DeleteKey(std::string_view key);  // with everything below it
  bool DeleteValue(std::string_view name);
  void RenameValue(std::string_view from, std::string_view to);  // nothing when `from` is missing or `to` is there

  // Nothing when the value is missing or of another type.
  std::optional<std::string> ReadString(std::string_view name) const;  // also rdExpandString
  std::optional<int> ReadInteger(std::string_view name) const;
  std::optional<std::string> ReadBinaryData(std::string_view name) const;
  std::optional<std::vector<std::string>> ReadMultiString(std::string_view name) const;

  void WriteString(std::string_view name, std::string_view value);
  void WriteExpandString(std::string_view name, std::string_view value);
  void WriteInteger(std::string_view name, int value);
  void WriteBinaryData(std::string_view name, std::string_view bytes);
  void WriteMultiString(std::string_view name, const std::vector<std::string>& texts);

 private:
  std::string Full(std::string_view key) const;
  std::optional<std::string> Data(std::string_view name, TRegDataType type) const;
  void Write(std::string_view name, TRegDataType type, std::string_view data);

  TRegistryRoot root_;
  std::string path_;
};

// The store as an INI file: the key `name` holds one key a section, with texts as values.
class TRegIniFile : public TCustomIniFile {
 public:
  using TCustomIniFile::TCustomIniFile;
  ~TRegIniFile() override;

  std::string ReadString(std::string_view section, std::string_view key, std::string_view otherwise) const override;
  void WriteString(std::string_view section, std::string_view key, std::string_view value) override;
  std::vector<std::string> ReadSections() const override;
  std::vector<std::string> ReadSection(std::string_view section) const override;
  void EraseSection(std::string_view section) override;
  void DeleteKey(std::string_view section, std::string_view key) override;
  void UpdateFile() override;
};
