#include "controls/themed/base/settings_store.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "controls/themed/base/text_forms.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TElIniFile) {
  PROPERTY(BinaryMode);
  PROPERTY(Comment, ";");
  PROPERTY(Delimiter);
  PROPERTY(DivChar, '=');
  PROPERTY(LazyWrite, true);
  PROPERTY(Path, "");
  PROPERTY(Simple, false);
  PROPERTY(RegRoot, rrtHKEY_CURRENT_USER);
  PROPERTY(UseRegistry, false);
  PROPERTY(WarningMessage);
  PROPERTY(TrimSpaces);
  EVENT(OnBeforeLoad);
  EVENT(OnAfterLoad);
  EVENT(OnBeforeSave);
  EVENT(OnAfterSave);
}

namespace {

constexpr std::size_t kDeepest = 512;  // levels of keys: the tree is walked by recursion, and files name its paths

TElIniValue ReadFromRegistry(const TRegistry& registry, const std::string& name) {
  if (auto text = registry.ReadString(name)) return {.Kind = ivkString, .Bytes = *text};
  if (auto number = registry.ReadInteger(name)) return {.Kind = ivkInteger, .Integer = *number};
  if (auto bytes = registry.ReadBinaryData(name)) return {.Kind = ivkBinary, .Bytes = *bytes};
  if (auto lines = registry.ReadMultiString(name)) return {.Kind = ivkMultiString, .Lines = *lines};
  return {};
}

void WriteToRegistry(TRegistry& registry, const std::string& name, const TElIniValue& value) {
  switch (value.Kind) {
    case ivkNone: return;
    case ivkBoolean:
    case ivkInteger: return registry.WriteInteger(name, value.Integer);
    case ivkString: return registry.WriteString(name, value.Bytes);
    case ivkMultiString: return registry.WriteMultiString(name, value.Lines);
    case ivkBinary: return registry.WriteBinaryData(name, value.Bytes);
    case ivkFloat: return registry.WriteBinaryData(name, {reinterpret_cast<const char*>(&value.Float), sizeof(double)});
  }
}

}  // namespace

TElIniEntry* TElIniEntry::FindChild(std::string_view name) const {
  name = Trim(name);
  for (const auto& child : Children)
    if (SameText(Trim(child->Name), name)) return child.get();
  return nullptr;
}

TElIniEntry& TElIniEntry::AddChild(std::string_view name) {
  return *Children.emplace_back(new TElIniEntry{.Name = std::string(name), .Parent = this});
}

void TElIniEntry::SetParent(TElIniEntry& parent) {
  for (const TElIniEntry* above = &parent; above; above = above->Parent)
    if (above == this || !Parent) return;
  auto& brothers = std::exchange(Parent, &parent)->Children;
  const auto place = std::ranges::find(brothers, this, &std::unique_ptr<TElIniEntry>::get);
  std::unique_ptr<TElIniEntry> self = std::move(*place);
  brothers.erase(place);
  parent.Children.push_back(std::move(self));
}

TElIniFile::TElIniFile(TComponent* owner) : TComponent(owner) {}

TElIniFile::~TElIniFile() {
  OnBeforeSave = OnAfterSave = nullptr;  // their form may be gone
  if (lazy_ && modified_) Quietly([&] { Save(); });
}

void TElIniFile::Loaded() {
  inherited::Loaded();
  if (!path_.empty()) Quietly([&] { Load(); });
}

// --- Settings --------------------------------------------------------------------------------------------------------

void TElIniFile::RefuseInRegistry(const char* message) const {
  if (use_registry_) throw EElIniError(message);
}

void TElIniFile::SetPath(const std::string& path) {
  path_ = path;
  if (!use_registry_) return;
  if (path_.ends_with('\\')) path_.pop_back();
  if (!path_.starts_with('\\')) path_.insert(0, 1, '\\');
}

void TElIniFile::SetUseRegistry(bool value) {
  use_registry_ = value;
  if (!value) return;
  std::ranges::replace(current_key_, std::exchange(delimiter_, '\\'), '\\');
  SetPath(path_.empty() ? "\\SOFTWARE" : std::string(path_));
}

void TElIniFile::SetDelimiter(char delimiter) {
  if (delimiter == delimiter_) return;
  RefuseInRegistry("Changing delimiter is not available when using registry.");
  std::replace(current_key_.begin(), simple_ ? current_key_.begin() + 1 : current_key_.end(), delimiter_, delimiter);
  delimiter_ = delimiter;
  if (!lazy_) Save();
}

void TElIniFile::SetSimple(bool value) {
  if (value == simple_) return;
  TMemoryStream form;
  SaveToStream(form);
  simple_ = value;
  form.SetPosition(0);
  LoadFromStream(form);
}

// --- Keys ------------------------------------------------------------------------------------------------------------

std::string TElIniFile::Absolute(Str key) const {
  if (key.empty()) return current_key_;
  const bool from_root = (simple_ && !use_registry_) || current_key_.size() == 1;
  std::string path = key[0] == delimiter_ ? key : from_root ? delimiter_ + key : current_key_ + delimiter_ + key;
  if (path.size() > 1 && path.back() == delimiter_) path.pop_back();
  return path;
}

TElIniEntry* TElIniFile::Find(Str key, bool can_create) {
  const std::string path = Absolute(key).substr(1);
  TElIniEntry* at = &root_;
  if (path.empty()) return at;
  const auto names = simple_ ? std::vector<std::string_view>{path} : Split(path, delimiter_);
  if (names.size() > kDeepest) return nullptr;
  for (std::string_view name : names) {
    TElIniEntry* next = at->FindChild(name);
    if (name.empty() || (!can_create && !(next && next->IsKey))) return nullptr;
    at = next ? next : &at->AddChild(name);
    if (!std::exchange(at->IsKey, true)) modified_ = true;
  }
  return at;
}

bool TElIniFile::OpenInRegistry(TRegistry& registry, Str key, bool can_create) const {
  constexpr TRegistryRoot roots[] = {HKEY_CURRENT_USER,  HKEY_CLASSES_ROOT, HKEY_CURRENT_USER,
                                     HKEY_LOCAL_MACHINE, HKEY_USERS,        HKEY_CURRENT_CONFIG};
  registry.SetRootKey(roots[reg_root_]);
  const std::string below = Absolute(key);
  if (below.size() == 1) return registry.OpenKey(path_, can_create);
  return registry.OpenKey(path_.size() == 1 ? below : path_ + below, can_create);
}

bool TElIniFile::OpenKey(Str key, bool can_create) {
  if (key.empty()) return true;
  TRegistry registry;
  if (use_registry_ ? !OpenInRegistry(registry, key, can_create) : !Find(key, can_create)) return false;
  current_key_ = Absolute(key);
  return true;
}

bool TElIniFile::KeyExists(Str key) {
  if (key.empty()) return true;
  TRegistry registry;
  return use_registry_ ? OpenInRegistry(registry, key, false) : Find(key, false) != nullptr;
}

bool TElIniFile::Enumerate(Str key, bool keys, TStrings& names) {
  TRegistry registry;
  const TElIniEntry* entry = use_registry_ ? nullptr : Find(key, true);
  if (use_registry_ ? !OpenInRegistry(registry, key, true) : !entry) return false;
  names.Clear();
  if (entry) {
    for (const auto& child : entry->Children)
      if (child->IsKey == keys) names.Add(child->Name);
    return true;
  }
  for (const std::string& name : keys ? registry.GetKeyNames() : registry.GetValueNames())
    if (keys || name.empty() || !registry.KeyExists(name)) names.Add(name);
  return true;
}

bool TElIniFile::EnumSubKeys(Str key, TStrings& names) { return Enumerate(key, true, names); }
bool TElIniFile::EnumValues(Str key, TStrings& names) { return Enumerate(key, false, names); }

int TElIniFile::SubKeyCount(Str key) {
  TStringList names;
  return EnumSubKeys(key, names) ? names.Count() : -1;
}

bool TElIniFile::Delete(Str key, Str name) {
  if (use_registry_) {
    TRegistry registry;
    if (!name.empty()) return OpenInRegistry(registry, key, false) && ChangedInRegistry(registry.DeleteValue(name));
    const std::string path = Absolute(key);
    const std::size_t last = path.rfind('\\');
    if (path.size() == 1 || !OpenInRegistry(registry, path.substr(0, std::max<std::size_t>(last, 1)), false))
      return false;
    registry.DeleteValue(path.substr(last + 1));
    return ChangedInRegistry(registry.DeleteKey(path.substr(last + 1)));
  }
  TElIniEntry* entry = GetValueEntry(key, name);
  if (!entry) return false;
  std::erase_if(entry->Parent->Children, [&](const auto& child) { return child.get() == entry; });
  while (!Find({}, false)) current_key_.resize(simple_ ? 1 : std::max<std::size_t>(current_key_.rfind(delimiter_), 1));
  return modified_ = true;
}

bool TElIniFile::ClearKey(Str key) {
  if (use_registry_) {
    TRegistry registry;
    if (!OpenInRegistry(registry, key, false)) return false;
    for (const std::string& name : registry.GetKeyNames()) registry.DeleteKey(name);
    for (const std::string& name : registry.GetValueNames()) registry.DeleteValue(name);
    return ChangedInRegistry(true);
  }
  TElIniEntry* entry = GetValueEntry(key, {});
  if (!entry) return false;
  entry->Children.clear();
  if (!Find({}, false)) current_key_ = Absolute(key);
  return Changed(), true;
}

void TElIniFile::Empty() {
  root_.Children.clear();
  current_key_.assign(1, delimiter_);
}

void TElIniFile::Clear() {
  RefuseInRegistry("Clearing the whole registry is not allowed. Use ClearKey instead.");
  Empty();
  modified_ = true;
}

bool TElIniFile::RenameKey(Str key, Str new_name) {
  RefuseInRegistry("Key can not be renamed when using registry.");
  return RenameValue(key, {}, new_name);
}

bool TElIniFile::RenameValue(Str key, Str name, Str new_name) {
  if (use_registry_) {
    TRegistry registry;
    return OpenInRegistry(registry, key, false) && (registry.RenameValue(name, new_name), ChangedInRegistry(true));
  }
  TElIniEntry *entry = GetValueEntry(key, name), *current = Find({}, false);
  if (!entry || new_name.empty() || new_name.find(delimiter_) != new_name.npos || entry->Parent->FindChild(new_name))
    return false;
  entry->Name = new_name;
  current_key_.clear();
  for (; current && current->Parent; current = current->Parent) current_key_.insert(0, delimiter_ + current->Name);
  if (current_key_.empty()) current_key_ += delimiter_;
  return modified_ = true;
}

TElIniEntry* TElIniFile::GetValueEntry(Str key, Str name) {
  RefuseInRegistry("GetValueEntry method is not available when using registry.");
  TElIniEntry* entry = Find(key, false);
  if (!entry) return nullptr;
  return !name.empty() ? entry->FindChild(name) : entry == &root_ ? nullptr : entry;
}

TElIniEntry* TElIniFile::CreateValue(Str key, Str name) {
  RefuseInRegistry("CreateValue method is not available when using registry.");
  TElIniEntry* parent = Find(key, true);
  if (!parent) return nullptr;
  TElIniEntry* entry = GetValueEntry(key, name);
  if (!entry) entry = parent->FindChild(name);  // the root has no value of its own
  if (!entry) entry = &parent->AddChild(name);
  entry->ClearValue();
  modified_ = true;
  return entry;
}

void TElIniFile::SetValueType(Str key, Str name, TElIniValueKind kind) {
  RefuseInRegistry("SetValueType method is not available when using registry.");
  if (TElIniEntry* entry = CreateValue(key, name)) entry->Value.Kind = kind;
}

// --- Values ----------------------------------------------------------------------------------------------------------

void TElIniFile::Changed() {
  modified_ = true;
  if (!lazy_) Save();
}

bool TElIniFile::ChangedInRegistry(bool done) const {
  if (done && !lazy_) TRegIniFile(path_).UpdateFile();
  return done;
}

TElIniValue TElIniFile::Read(Str key, Str name) {
  TRegistry registry;
  if (use_registry_) return OpenInRegistry(registry, key, false) ? ReadFromRegistry(registry, name) : TElIniValue{};
  const TElIniEntry* entry = GetValueEntry(key, name);
  return entry ? entry->Value : TElIniValue{};
}

bool TElIniFile::Write(Str key, Str name, TElIniValue value) {
  if (use_registry_) {
    TRegistry registry;
    return OpenInRegistry(registry, key, true) && (WriteToRegistry(registry, name, value), ChangedInRegistry(true));
  }
  if (simple_ && (value.Kind == ivkBoolean || value.Kind == ivkBinary || value.Kind == ivkMultiString)) return false;
  TElIniEntry* entry = CreateValue(key, name);
  if (!entry) return false;
  entry->Value = std::move(value);
  return Changed(), true;
}

bool TElIniFile::CopyValue(Str source_key, Str name, Str dest_key) {
  const std::string before = current_key_;
  if (!OpenKey(source_key, true)) return false;
  const std::string target = Absolute(dest_key);
  TElIniValue value = Read({}, name);
  current_key_ = before;
  return value.Kind != ivkNone && Write(target, name, std::move(value));
}

bool TElIniFile::WriteString(Str key, Str name, const std::string& value) {
  return Write(key, name, {.Kind = ivkString, .Bytes = value});
}

bool TElIniFile::WriteInteger(Str key, Str name, int value) { return Write(key, name, {ivkInteger, value}); }
bool TElIniFile::WriteBool(Str key, Str name, bool value) { return Write(key, name, {ivkBoolean, value}); }
bool TElIniFile::WriteFloat(Str key, Str name, double value) { return Write(key, name, {ivkFloat, 0, value}); }

bool TElIniFile::WriteBinary(Str key, Str name, const std::string& bytes) {
  return Write(key, name, {.Kind = ivkBinary, .Bytes = bytes});
}

bool TElIniFile::WriteMultiString(Str key, Str name, const TStrings& lines) {
  TElIniValue value{ivkMultiString};
  for (int i = 0; i < lines.Count(); ++i) value.Lines.push_back(lines[i]);
  return Write(key, name, std::move(value));
}

bool TElIniFile::ReadString(Str key, Str name, const std::string& otherwise, std::string& value) {
  const TElIniValue found = Read(key, name);
  switch (found.Kind) {
    case ivkString: return value = found.Bytes, true;
    case ivkInteger: return value = IntToStr(found.Integer), true;
    case ivkBoolean: return value = found.Integer ? "true" : "false", true;
    case ivkBinary: return value = themed::DataToHexText(found.Bytes), true;
    case ivkMultiString:
      value.clear();
      for (const std::string& line : found.Lines) value += line + "\r\n";
      return true;
    default: return value = otherwise, false;
  }
}

bool TElIniFile::ReadInteger(Str key, Str name, int otherwise, int& value) {
  const TElIniValue found = Read(key, name);
  if (found.Kind == ivkInteger || found.Kind == ivkBoolean) return value = found.Integer, true;
  if (found.Kind == ivkFloat && std::abs(found.Float) < 2147483647.0)
    return value = static_cast<int>(std::nearbyint(found.Float)), true;
  value = found.Kind == ivkString && !use_registry_ ? StrToIntDef(found.Bytes, otherwise) : otherwise;
  return false;
}

bool TElIniFile::ReadBool(Str key, Str name, bool otherwise, bool& value) {
  const TElIniValue found = Read(key, name);
  const bool fits = found.Kind == ivkInteger || found.Kind == ivkBoolean;
  value = fits ? found.Integer != 0 : otherwise;
  return fits;
}

bool TElIniFile::ReadFloat(Str key, Str name, double otherwise, double& value) {
  const TElIniValue found = Read(key, name);
  value = otherwise;
  if (use_registry_)
    return found.Kind == ivkBinary && found.Bytes.size() == sizeof value &&
           std::memcpy(&value, found.Bytes.data(), sizeof value);
  if (found.Kind == ivkFloat) return value = found.Float, true;
  if (found.Kind == ivkInteger) return value = found.Integer, true;
  if (found.Kind == ivkString) value = themed::ValFloatPoint(found.Bytes).value_or(otherwise);
  return false;
}

bool TElIniFile::ReadBinary(Str key, Str name, std::string& bytes) {
  TElIniValue found = Read(key, name);
  return found.Kind == ivkBinary && (bytes = std::move(found.Bytes), true);
}

bool TElIniFile::ReadMultiString(Str key, Str name, TStrings& lines) {
  const TElIniValue found = Read(key, name);
  if (found.Kind == ivkString && !use_registry_) return lines.SetText(found.Bytes), true;
  if (found.Kind != ivkMultiString) return false;
  TStringsUpdate update(lines);
  lines.Clear();
  for (const std::string& line : found.Lines) lines.Add(line);
  return true;
}
