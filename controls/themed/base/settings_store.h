#pragma once

#include <functional>
#include <string>

#include "controls/themed/base/settings_entry.h"
#include "platform/core/registry.h"
#include "platform/core/stream.h"
#include "platform/core/strings.h"

struct EElIniError : Exception {
  using Exception::Exception;
};

enum TRegRootType {
  rrtUnknown,
  rrtHKEY_CLASSES_ROOT,
  rrtHKEY_CURRENT_USER,
  rrtHKEY_LOCAL_MACHINE,
  rrtHKEY_USERS,
  rrtHKEY_CURRENT_CONFIG
};
ENUM_NAMES(TRegRootType, rrtUnknown, rrtHKEY_CLASSES_ROOT, rrtHKEY_CURRENT_USER, rrtHKEY_LOCAL_MACHINE, rrtHKEY_USERS,
           rrtHKEY_CURRENT_CONFIG)

// A tree of keys with typed values: in memory, from where it goes to a file or stream as INI text or in binary, or in
// the user's registry below Path. A `key` is a path from the root ("\Colors\Menu"), from the current key ("Menu"), or
// empty for the current key itself. Only OpenKey moves the current key.
class TElIniFile : public TComponent {
  CLASS_OF(TElIniFile, TComponent)
 public:
  using Str = const std::string&;
  explicit TElIniFile(TComponent* owner);
  ~TElIniFile() override;  // saves what has changed, if it can

  // --- Keys ---
  bool OpenKey(Str key, bool can_create);  // a failure ends at the last key on the way; in the registry, where it was
  const std::string& CurrentKey() const { return current_key_; }
  bool KeyExists(Str key);
  bool EnumSubKeys(Str key, TStrings& names);  // these three create the key
  bool EnumValues(Str key, TStrings& names);
  int SubKeyCount(Str key);        // -1 when it cannot be opened
  bool Delete(Str key, Str name);  // without a name the key itself
  virtual bool ClearKey(Str key);
  virtual bool RenameValue(Str key, Str name, Str new_name);

  // In the registry these raise EElIniError.
  void Clear();
  virtual bool RenameKey(Str key, Str new_name);
  virtual TElIniEntry* GetValueEntry(Str key, Str name);  // without a name the key's own; null for the root
  TElIniEntry* CreateValue(Str key, Str name);
  virtual void SetValueType(Str key, Str name, TElIniValueKind kind);

  // --- Values ---
  // Writing creates the key. Reading answers false, and gives `otherwise`, for what is missing or of a kind that does
  // not fit. A number that is read out of a string is given, and the answer is false all the same.
  TElIniValueKind GetValueType(Str key, Str name) { return Read(key, name).Kind; }
  bool CopyValue(Str source_key, Str name, Str dest_key);  // a relative `dest_key` counts from the source

  bool WriteString(Str key, Str name, const std::string& value);
  bool WriteInteger(Str key, Str name, int value);
  bool WriteFloat(Str key, Str name, double value);
  bool WriteBool(Str key, Str name, bool value);  // the last three are refused while Simple
  bool WriteBinary(Str key, Str name, const std::string& bytes);
  bool WriteMultiString(Str key, Str name, const TStrings& lines);

  bool ReadString(Str key, Str name, const std::string& otherwise, std::string& value);  // of any kind
  bool ReadInteger(Str key, Str name, int otherwise, int& value);
  bool ReadFloat(Str key, Str name, double otherwise, double& value);
  bool ReadBool(Str key, Str name, bool otherwise, bool& value);
  // `size` is the room in the buffer, and becomes that of the value. With too little nothing is copied: false.
  bool ReadBinary(Str key, Str name, int& size, void* buffer);
  bool ReadMultiString(Str key, Str name, TStrings& lines);

  // --- Files and streams (settings_forms.cpp) ---
  // In the registry these do nothing and answer false. A damaged binary form raises EElIniError. Save replaces the file
  // at Path whole; one that Load could not read it puts aside before.
  bool Load();
  bool Save();
  bool LoadFromStream(TStream& stream);
  void SaveToStream(TStream& stream);
  bool Modified() const { return modified_; }
  TNotifyEvent OnBeforeLoad, OnAfterLoad, OnBeforeSave, OnAfterSave;

  // --- Settings ---
  const std::string& Path() const { return path_; }  // the file, or the key below RegRoot, which is created
  void SetPath(const std::string& path);
  bool BinaryMode() const { return binary_; }
  void SetBinaryMode(bool value) { binary_ = value; }
  bool LazyWrite() const { return lazy_; }  // off: every change is saved at once
  void SetLazyWrite(bool value) { lazy_ = value; }
  bool Simple() const { return simple_; }  // one level of keys, whose names may hold the delimiter
  void SetSimple(bool value);
  bool UseRegistry() const { return use_registry_; }
  void SetUseRegistry(bool value);
  TRegRootType RegRoot() const { return reg_root_; }
  void SetRegRoot(TRegRootType root) { reg_root_ = root == rrtUnknown ? reg_root_ : root; }
  char Delimiter() const { return delimiter_; }
  void SetDelimiter(char delimiter);

  // Of the text form.
  const std::string& Comment() const { return comment_; }
  void SetComment(const std::string& prefix) { comment_ = prefix; }
  char DivChar() const { return div_char_; }
  void SetDivChar(char divider) { div_char_ = divider; }
  const std::string& WarningMessage() const { return warning_; }
  void SetWarningMessage(const std::string& text) { warning_ = text; }
  bool TrimSpaces() const { return trim_; }
  void SetTrimSpaces(bool value) { trim_ = value; }

  void Loaded() override;
  void BeforeDestruction() override;

 protected:
  virtual void ParseLine(std::string_view line, std::string& name, bool& has_divider, std::string& value);
  virtual void DoBeforeLoad() { OnBeforeLoad(this); }
  virtual void DoAfterLoad() { OnAfterLoad(this); }
  virtual void DoBeforeSave() { OnBeforeSave(this); }
  virtual void DoAfterSave() { OnAfterSave(this); }

 private:
  std::string Absolute(Str key) const;
  struct TWalk {
    TElIniEntry* Reached;
    bool Arrived;
  };
  TWalk Walk(Str key, bool can_create);
  TElIniEntry* Find(Str key, bool can_create);
  void MoveTo(const TElIniEntry& key);
  void KeepCurrentKeyInTree();
  bool OpenInRegistry(TRegistry& registry, Str key, bool can_create) const;
  bool Enumerate(Str key, bool keys, TStrings& names);
  TElIniValue Read(Str key, Str name);
  bool Write(Str key, Str name, TElIniValue value);
  void Changed();
  void SaveWhatIsLeft();
  bool ChangedInRegistry(bool done) const;
  void RefuseInRegistry(const char* message) const;
  void Empty();
  struct TSection;
  void TakeSections(const TElIniEntry& key, const std::string& path, std::vector<TSection>& all) const;

  void ReplaceFile();
  bool LoadWith(const std::function<std::string()>& read);
  void ReadForm(const std::string& bytes);
  void ParseText(const std::string& text);
  void ParseValue(std::string_view line, const std::string& unnamed, TElIniEntry& section);
  void ReadBinaryForm(TStream& stream);
  std::string WrittenForm();
  void WriteTextForm(TStream& stream, const TElIniEntry& key, const std::string& path) const;
  void WriteBinaryForm(TStream& stream, const TElIniEntry& key, const std::string& path) const;

  TElIniEntry root_;
  std::string unread_;  // the file that Load could not read
  std::string current_key_ = "\\", path_, comment_ = ";", warning_ = "Automatically generated file. DO NOT MODIFY!!!";
  TRegRootType reg_root_ = rrtHKEY_CURRENT_USER;
  char delimiter_ = '\\', div_char_ = '=';
  bool binary_ = false, lazy_ = true, simple_ = false, use_registry_ = false, trim_ = false, modified_ = false;
};
