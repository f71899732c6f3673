#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/core/datetime.h"

// Settings by section and key. Names ignore letter case and keep their order. What is missing, or is no such value,
// reads as the default given. Numbers are stored with a point and dates as 2004-02-29 or 2004-02-29 18:30:00, whatever
// the locale; Booleans as 1 and 0. One interface, so that a control can keep its settings in a file or in the user's
// settings store (registry.h).
class TCustomIniFile {
 public:
  explicit TCustomIniFile(std::string name) : name_(std::move(name)) {}
  virtual ~TCustomIniFile() = default;
  const std::string& FileName() const { return name_; }

  virtual std::string ReadString(std::string_view section, std::string_view key, std::string_view otherwise) const = 0;
  virtual void WriteString(std::string_view section, std::string_view key, std::string_view value) = 0;
  virtual std::vector<std::string> ReadSections() const = 0;
  virtual std::vector<std::string> ReadSection(std::string_view section) const = 0;  // its keys
  virtual void EraseSection(std::string_view section) = 0;
  virtual void DeleteKey(std::string_view section, std::string_view key) = 0;

  // Makes the changes last. Raises when that fails; they are kept then, and the next call tries again.
  virtual void UpdateFile() = 0;

  int ReadInteger(std::string_view section, std::string_view key, int otherwise) const;
  bool ReadBool(std::string_view section, std::string_view key, bool otherwise) const;
  double ReadFloat(std::string_view section, std::string_view key, double otherwise) const;
  TDateTime ReadDate(std::string_view section, std::string_view key, TDateTime otherwise) const;
  void WriteInteger(std::string_view section, std::string_view key, int value);
  void WriteBool(std::string_view section, std::string_view key, bool value);
  void WriteFloat(std::string_view section, std::string_view key, double value);
  void WriteDate(std::string_view section, std::string_view key, TDateTime value);

  bool SectionExists(std::string_view section) const;
  bool ValueExists(std::string_view section, std::string_view key) const;
  std::vector<std::pair<std::string, std::string>> ReadSectionValues(std::string_view section) const;

 private:
  std::string name_;
};

// An INI file in memory. Nothing reaches the disk before UpdateFile, which writes the whole file: it holds either the
// old settings or the new ones.
//
// Any text can be a key, a section or a value. What would break the line is written as % and two digits: in keys the
// characters "=", "[", ";" and "%", and line ends everywhere; plain names stand as they are. Bytes are never converted.
// A missing file is an empty one; a file that is there and cannot be read raises EFileError, or the next UpdateFile
// would wipe it out. An empty name: in memory only.
class TMemIniFile : public TCustomIniFile {
 public:
  explicit TMemIniFile(std::string name);

  std::string ReadString(std::string_view section, std::string_view key, std::string_view otherwise) const override;
  void WriteString(std::string_view section, std::string_view key, std::string_view value) override;
  std::vector<std::string> ReadSections() const override;
  std::vector<std::string> ReadSection(std::string_view section) const override;
  void EraseSection(std::string_view section) override;
  void DeleteKey(std::string_view section, std::string_view key) override;
  void UpdateFile() override;

  void AddSection(std::string_view section);  // an empty one, unless it is there
  void Clear();

  // The text of the whole file.
  std::string Text() const;
  void SetText(std::string_view text);

 private:
  struct TKey {
    std::string Name, Value;
  };
  struct TSection {
    std::string Name;
    std::vector<TKey> Keys;
  };
  const TSection* Find(std::string_view section) const;
  TSection& Need(std::string_view section);

  std::vector<TSection> sections_;
};
