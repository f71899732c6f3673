/*
 * Keeps settings as typed values under a path of keys, either in a tree of entries in memory or in
 * the registry, as use_registry_ says. Absolute turns a key into a full path, which Walk then
 * follows through the tree and OpenInRegistry opens below path_. The typed reads and writes go
 * through Read and Write, which carry a value tagged with its kind. Edits such as Write and Delete
 * end in Changed for the tree and in ChangedInRegistry for the registry. current_key_ is kept as
 * text, so code that removes or renames keys in the tree must put it right afterwards.
 */
#include "controls/themed/base/settings_store.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "controls/themed/base/text_forms.h"
#include "platform/core/format.h"
#include "platform/core/meanwhile.h"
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

constexpr std::size_t Deepest = 512;  // levels of keys: the tree is walked by recursion, and files name its paths

// The first reader that yields something settles the kind. Booleans and floats never come back as
// such: WriteToRegistry stores them as an integer and as raw bytes, and ReadBool and ReadFloat
// accept those forms.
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

// Indexed by the enumerator, so the table must keep the order of TRegRootType. Its first place,
// for rrtUnknown, falls back to the current user.
TRegistryRoot RootKeyOf(TRegRootType root) {
  constexpr TRegistryRoot roots[] = {HKEY_CURRENT_USER,  HKEY_CLASSES_ROOT, HKEY_CURRENT_USER,
                                     HKEY_LOCAL_MACHINE, HKEY_USERS,        HKEY_CURRENT_CONFIG};
  return roots[root];
}

// Gives one leading backslash and drops one at the end: "Software\App\" becomes "\Software\App".
// Both "" and "\" become "\", which is why OpenInRegistry can tell the root by a length of one.
std::string RegistryPath(std::string path) {
  if (path.ends_with('\\')) path.pop_back();
  return path.starts_with('\\') ? path : '\\' + path;
}

}  // namespace

TElIniFile::TElIniFile(TComponent* owner) : TComponent(owner) { root_.IsKey = true; }

void TElIniFile::SaveWhatIsLeft() {
  if (modified_) Quietly([&] { Save(); });
}

void TElIniFile::BeforeDestruction() {
  SaveWhatIsLeft();
  inherited::BeforeDestruction();
}

// BeforeDestruction has saved a store that Free ends. This saves any other, and what components that ended together
// with the store have written into it since.
TElIniFile::~TElIniFile() {
  OnBeforeSave = OnAfterSave = nullptr;  // the form that has the handlers may be gone
  SaveWhatIsLeft();
}

void TElIniFile::Loaded() {
  if (!Is(csLoading)) return;  // TElSoundMap::Loaded has called this before the form did
  inherited::Loaded();
  // Loading waits until the properties have been streamed in, because SetPath only records the
  // name of a file and reads nothing.
  if (!path_.empty()) Quietly([&] { Load(); });
}

// --- Settings --------------------------------------------------------------------------------------------------------

void TElIniFile::RefuseInRegistry(const char* message) const {
  if (use_registry_) throw EElIniError(message);
}

void TElIniFile::SetPath(const std::string& path) {
  if (!use_registry_)
    path_ = path;
  else if (TRegistry(RootKeyOf(reg_root_)).OpenKey(RegistryPath(path), true))
    path_ = RegistryPath(path);
}

void TElIniFile::SetUseRegistry(bool value) {
  if (std::exchange(use_registry_, value) == value) return;
  // The current key may have been opened in the registry alone, so it is checked against the tree
  // again.
  if (!value) return KeepCurrentKeyInTree();
  // The registry separates keys by backslashes only. The exchange sets the new delimiter and hands
  // the old one to the replacement: with '/' before, "/Colors/Menu" becomes "\Colors\Menu".
  std::ranges::replace(current_key_, std::exchange(delimiter_, '\\'), '\\');
  path_ = RegistryPath(path_.empty() ? "\\SOFTWARE" : path_);
  TRegistry registry;
  OpenInRegistry(registry, {}, true);
}

void TElIniFile::SetDelimiter(char delimiter) {
  if (delimiter == delimiter_) return;
  RefuseInRegistry("Changing delimiter is not available when using registry.");
  // While Simple, just the leading character is a delimiter and the rest is the name of one key:
  // going from '\' to '/', "\a\b" becomes "/a\b", but "/a/b" on many levels. The tree needs no
  // change, as its entries hold single names.
  std::replace(current_key_.begin(), simple_ ? current_key_.begin() + 1 : current_key_.end(), delimiter_, delimiter);
  delimiter_ = delimiter;
  if (!lazy_ && !root_.Children.empty()) Save();  // an empty one may have a file that it has not read yet
}

struct TElIniFile::TSection {
  std::string Path;
  std::vector<std::pair<std::string, TElIniValue>> Values;
};

// Copies the values, so that the tree can be emptied afterwards. A key comes before its subkeys,
// and the root has the path "". A key without values gets a section too, or it would be lost when
// SetSimple rebuilds the tree.
void TElIniFile::TakeSections(const TElIniEntry& key, const std::string& path, std::vector<TSection>& all) const {
  TSection section{path, {}};
  for (const auto& child : key.Children)
    if (child->Value.Kind != ivkNone) section.Values.emplace_back(child->Name, child->Value);
  all.push_back(std::move(section));
  for (const auto& child : key.Children)
    if (child->IsKey) TakeSections(*child, path + delimiter_ + child->Name, all);
}

// The same keys with the same values, on one level or on many.
void TElIniFile::SetSimple(bool value) {
  if (value == simple_) return;
  std::vector<TSection> all;
  TakeSections(root_, {}, all);
  // Has to change before the Find below, since Walk decides by it whether to split a path. The
  // section "\Colors\Menu" becomes the single key "Colors\Menu" when turned on, and Menu below
  // Colors when turned off.
  simple_ = value;
  if (use_registry_) return;
  // Rebuilding creates keys, which sets modified_. The flag gets its former state back at the end,
  // as the settings themselves are the same.
  const TMeanwhile unchanged(modified_, modified_);
  Empty();
  for (TSection& section : all) {
    TElIniEntry* key = section.Path.empty() ? &root_ : Find(section.Path, true);
    if (!key) continue;
    for (auto& [name, kept] : section.Values) key->ValueNamed(name).Value = std::move(kept);
  }
}

// --- Keys ------------------------------------------------------------------------------------------------------------

std::string TElIniFile::Absolute(Str key) const {
  if (key.empty()) return current_key_;
  // At the root the current key is a lone delimiter, and adding another would double it: "Menu"
  // gives "\Menu" there, but "\Colors\Menu" from "\Colors". With one level of keys, each relative
  // key counts from the root.
  const bool flat = simple_ && !use_registry_, from_root = flat || current_key_.size() == 1;
  std::string path = key[0] == delimiter_ ? key : from_root ? delimiter_ + key : current_key_ + delimiter_ + key;
  // "\Colors\" means "\Colors", except on one level, where the last delimiter belongs to the name.
  // The result starts with the delimiter in each case, and Walk cuts it off unseen.
  if (!flat && path.size() > 1 && path.back() == delimiter_) path.pop_back();
  return path;
}

// Follows the path name by name and reports the last key reached, even on failure, so that OpenKey
// and KeepCurrentKeyInTree can settle there. A path that is too deep reports the root.
TElIniFile::TWalk TElIniFile::Walk(Str key, bool can_create) {
  const std::string path = Absolute(key).substr(1);
  TElIniEntry* at = &root_;
  if (path.empty()) return {at, true};
  // The names are views into `path`, which therefore has to outlive the loop.
  const auto names = simple_ ? std::vector<std::string_view>{path} : Split(path, delimiter_);
  if (names.size() > Deepest) return {at, false};
  for (std::string_view name : names) {
    TElIniEntry* next = at->FindChild(name);
    // A blank name is refused even when creating; keys made earlier on the way stay. Without
    // can_create, an entry that only holds a value counts as missing.
    if (Trim(name).empty() || (!can_create && !(next && next->IsKey))) return {at, false};
    at = next ? next : &at->AddChild(name);
    // One entry can be value and key at once: creating a key where a value has the name turns that
    // entry into a key and leaves its value alone.
    if (!std::exchange(at->IsKey, true)) modified_ = true;
  }
  return {at, true};
}

TElIniEntry* TElIniFile::Find(Str key, bool can_create) {
  const TWalk walk = Walk(key, can_create);
  return walk.Arrived ? walk.Reached : nullptr;
}

void TElIniFile::MoveTo(const TElIniEntry& key) {
  current_key_.clear();
  // Climbs from the key to the root, putting each name in front: "\Menu", then "\Colors\Menu". The
  // root has no parent and adds nothing, so its empty path is made a lone delimiter below.
  for (const TElIniEntry* at = &key; at->Parent; at = at->Parent) current_key_.insert(0, delimiter_ + at->Name);
  if (current_key_.empty()) current_key_ += delimiter_;
}

// Where the current key is gone, the nearest one above it takes its place.
void TElIniFile::KeepCurrentKeyInTree() {
  if (const TWalk walk = Walk({}, false); !walk.Arrived) MoveTo(*walk.Reached);
}

bool TElIniFile::OpenInRegistry(TRegistry& registry, Str key, bool can_create) const {
  registry.SetRootKey(RootKeyOf(reg_root_));
  const std::string below = Absolute(key);
  // Three cases keep backslashes from doubling: the root of the store is path_ itself, a path_ of
  // "\" adds nothing, and otherwise "\SOFTWARE\App" and "\Colors" make "\SOFTWARE\App\Colors".
  if (below.size() == 1) return registry.OpenKey(path_, can_create);
  return registry.OpenKey(path_.size() == 1 ? below : path_ + below, can_create);
}

bool TElIniFile::OpenKey(Str key, bool can_create) {
  if (key.empty()) return true;
  if (use_registry_) {
    // Opened only to learn whether the key is there, or to create it. No handle is kept; later
    // calls open the key again from the text in current_key_.
    if (TRegistry registry; !OpenInRegistry(registry, key, can_create)) return false;
  } else if (const TWalk walk = Walk(key, can_create); !walk.Arrived) {
    return MoveTo(*walk.Reached), false;
  }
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
  const TMeanwhile reading(modified_, modified_);  // a key that is created here need not be saved
  const TElIniEntry* entry = use_registry_ ? nullptr : Find(key, true);
  // On failure `names` keeps what it had, since it is cleared only after this.
  if (use_registry_ ? !OpenInRegistry(registry, key, true) : !entry) return false;
  names.Clear();
  if (entry) {
    for (const auto& child : entry->Children)
      if (child->IsKey == keys) names.Add(child->Name);
    return true;
  }
  // A value that shares its name with a subkey is left out of the values, as in the tree, where
  // such an entry is listed as a key only. The unnamed value is listed regardless.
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
    // A key is deleted from its parent: "\Colors\Menu" opens "\Colors" and deletes "Menu". For
    // "\Colors" the last backslash is at 0, and the maximum of 1 keeps "\" as the parent. The root
    // of the store is refused.
    if (path.size() == 1 || !OpenInRegistry(registry, path.substr(0, std::max<std::size_t>(last, 1)), false))
      return false;
    // In the tree a value and a key of one name are the same entry and go together, so the value
    // goes here too. Only the result for the key counts.
    registry.DeleteValue(path.substr(last + 1));
    return ChangedInRegistry(registry.DeleteKey(path.substr(last + 1)));
  }
  TElIniEntry* entry = GetValueEntry(key, name);
  if (!entry) return false;
  entry->Leave();
  KeepCurrentKeyInTree();
  return Changed(), true;
}

bool TElIniFile::ClearKey(Str key) {
  if (use_registry_) {
    TRegistry registry;
    if (!OpenInRegistry(registry, key, false)) return false;
    for (const std::string& name : registry.GetKeyNames()) registry.DeleteKey(name);
    for (const std::string& name : registry.GetValueNames()) registry.DeleteValue(name);
    return ChangedInRegistry(true);
  }
  // Null for the root as well, so in the tree only Clear empties everything.
  TElIniEntry* entry = GetValueEntry(key, {});
  if (!entry) return false;
  entry->ClearChildren();
  KeepCurrentKeyInTree();
  return Changed(), true;
}

void TElIniFile::Empty() {
  root_.ClearChildren();
  current_key_.assign(1, delimiter_);
}

void TElIniFile::Clear() {
  RefuseInRegistry("Clearing the whole registry is not allowed. Use ClearKey instead.");
  Empty();
  Changed();
}

bool TElIniFile::RenameKey(Str key, Str new_name) {
  RefuseInRegistry("Key can not be renamed when using registry.");
  return RenameValue(key, {}, new_name);
}

bool TElIniFile::RenameValue(Str key, Str name, Str new_name) {
  if (use_registry_) {
    TRegistry registry;
    if (!OpenInRegistry(registry, key, false) || !registry.ValueExists(name) || registry.ValueExists(new_name))
      return false;
    return registry.RenameValue(name, new_name), ChangedInRegistry(true);
  }
  // The current key is held as an entry before the rename, because its path in text may contain
  // the old name. MoveTo then rebuilds it: with Colors renamed to Theme, "\Colors\Menu" becomes
  // "\Theme\Menu".
  TElIniEntry *entry = GetValueEntry(key, name), *current = Walk({}, false).Reached;
  if (!entry || new_name.empty() || new_name.find(delimiter_) != new_name.npos || entry->Parent->FindChild(new_name))
    return false;
  entry->Rename(new_name);
  MoveTo(*current);
  return Changed(), true;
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
  TElIniEntry& entry = parent->ValueNamed(name);
  // An existing value is cleared, not kept. Nothing is saved here even when writing is not lazy,
  // as the entry is still to be filled; Write and SetValueType call Changed once it is.
  entry.ClearValue();
  modified_ = true;
  return &entry;
}

void TElIniFile::SetValueType(Str key, Str name, TElIniValueKind kind) {
  RefuseInRegistry("SetValueType method is not available when using registry.");
  if (TElIniEntry* entry = CreateValue(key, name)) entry->Value.Kind = kind, Changed();
}

// --- Values ----------------------------------------------------------------------------------------------------------

void TElIniFile::Changed() {
  modified_ = true;
  if (!lazy_) Save();
}

// Leaves modified_ alone, as no file waits to be saved, and passes `done` back so that callers can
// end with it.
bool TElIniFile::ChangedInRegistry(bool done) const {
  if (done && !lazy_) TRegIniFile(path_).UpdateFile();
  return done;
}

TElIniValue TElIniFile::Read(Str key, Str name) {
  TRegistry registry;
  if (use_registry_) return OpenInRegistry(registry, key, false) ? ReadFromRegistry(registry, name) : TElIniValue{};
  const TElIniEntry* entry = Find(key, false);
  // Without a name a key answers with its own value. The root has none, so there a child with an
  // empty name is looked up.
  if (entry && (!name.empty() || entry == &root_)) entry = entry->FindChild(name);
  return entry ? entry->Value : TElIniValue{};
}

bool TElIniFile::Write(Str key, Str name, TElIniValue value) {
  if (use_registry_) {
    TRegistry registry;
    return OpenInRegistry(registry, key, true) && (WriteToRegistry(registry, name, value), ChangedInRegistry(true));
  }
  // Checked before CreateValue, which would already have created the key and cleared the old
  // value.
  if (simple_ && (value.Kind == ivkBoolean || value.Kind == ivkBinary || value.Kind == ivkMultiString)) return false;
  TElIniEntry* entry = CreateValue(key, name);
  if (!entry) return false;
  entry->Value = std::move(value);
  return Changed(), true;
}

bool TElIniFile::CopyValue(Str source_key, Str name, Str dest_key) {
  const std::string before = current_key_;
  TElIniValue value;
  // Opening the source may create it, which should not count as a change. The guard ends with this
  // statement, so the Write below does mark the store as modified.
  if (const TMeanwhile reading(modified_, modified_); OpenKey(source_key, true)) value = Read({}, name);
  // Must be resolved while the source is still the current key: from "\A", "B" gives "\A\B". Only
  // then is the former key restored, also after a failed OpenKey, which moves it.
  const std::string target = Absolute(dest_key);
  current_key_ = before;
  return value.Kind != ivkNone && Write(target, name, std::move(value));
}

bool TElIniFile::WriteString(Str key, Str name, const std::string& value) {
  return Write(key, name, {.Kind = ivkString, .Bytes = value});
}

bool TElIniFile::WriteInteger(Str key, Str name, int value) { return Write(key, name, {ivkInteger, value}); }
bool TElIniFile::WriteBool(Str key, Str name, bool value) { return Write(key, name, {ivkBoolean, value}); }
// The members are filled by position, so the 0 stands for Integer.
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
  value = found.Kind == ivkNone ? otherwise : found.AsText();
  return found.Kind != ivkNone;
}

bool TElIniFile::ReadInteger(Str key, Str name, int otherwise, int& value) {
  const TElIniValue found = Read(key, name);
  if (found.Kind == ivkInteger || found.Kind == ivkBoolean) return value = found.Integer, true;
  // Halves go to the even neighbour under the default rounding mode: 2.5 gives 2, 3.5 gives 4. The
  // range is tested before the cast, which is undefined for a number that does not fit; NaN fails
  // both comparisons.
  const double whole = std::nearbyint(found.Float);
  if (found.Kind == ivkFloat && whole >= std::numeric_limits<int>::min() && whole <= std::numeric_limits<int>::max())
    return value = static_cast<int>(whole), true;
  value = found.Kind == ivkString && !use_registry_ ? StrToIntDef(found.Bytes, otherwise) : otherwise;
  return false;
}

bool TElIniFile::ReadBool(Str key, Str name, bool otherwise, bool& value) {
  const TElIniValue found = Read(key, name);
  // Neither text nor floats are converted; any integer but 0 is true.
  const bool fits = found.Kind == ivkInteger || found.Kind == ivkBoolean;
  value = fits ? found.Integer != 0 : otherwise;
  return fits;
}

bool TElIniFile::ReadFloat(Str key, Str name, double otherwise, double& value) {
  const TElIniValue found = Read(key, name);
  value = otherwise;
  // WriteToRegistry stores a float as its raw bytes, so only binary data of exactly that size is
  // taken. memcpy returns its destination, which is not null and so makes the whole condition
  // true.
  if (use_registry_)
    return found.Kind == ivkBinary && found.Bytes.size() == sizeof value &&
           std::memcpy(&value, found.Bytes.data(), sizeof value);
  if (found.Kind == ivkFloat) return value = found.Float, true;
  if (found.Kind == ivkInteger) return value = found.Integer, true;
  if (found.Kind == ivkString) value = themed::ValFloatPoint(found.Bytes).value_or(otherwise);
  return false;
}

bool TElIniFile::ReadBinary(Str key, Str name, int& size, void* buffer) {
  const TElIniValue found = Read(key, name);
  if (found.Kind != ivkBinary) return false;
  // Stores the real size and compares the former one in a single step. With room for 4 and a value
  // of 10 bytes, `size` becomes 10 and the answer is false, so the caller can try again with a
  // larger buffer.
  if (std::exchange(size, static_cast<int>(found.Bytes.size())) < std::ssize(found.Bytes)) return false;
  std::ranges::copy(found.Bytes, static_cast<char*>(buffer));
  return true;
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
