#include "platform/core/registry.h"

#include <sys/stat.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <thread>

#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

// The file is an INI file: a section for every key, named by its whole path, and values with a letter for their type:
//
//   [HKEY_CURRENT_USER\Software\Paddora]
//   LastUsed_Users=b:0000000000408F40        s text, x text with variables, i integer, b bytes, m several texts

namespace {

constexpr std::string_view Types = " sxibm";  // in the order of TRegDataType
constexpr const char* Roots[] = {"HKEY_CURRENT_USER", "HKEY_CLASSES_ROOT", "HKEY_LOCAL_MACHINE", "HKEY_USERS",
                                 "HKEY_CURRENT_CONFIG"};
constexpr auto Patience = std::chrono::seconds(2);  // with another program that is writing
constexpr auto Pause = std::chrono::seconds(1);     // between two writings, when many keys are opened and closed

std::string Stamp(const std::string& path) {
  struct stat info;
  if (path.empty() || stat(path.c_str(), &info) != 0) return {};
  std::string stamp;
  for (const auto part :
       {static_cast<long>(info.st_ino), static_cast<long>(info.st_size), info.st_mtim.tv_sec, info.st_mtim.tv_nsec})
    (stamp += std::to_string(part)) += ' ';
  return stamp;
}

class TStore {
 public:
  using TChange = std::function<void(TMemIniFile&)>;

  explicit TStore(const std::string& name) : stamp_(Stamp(name)), file_(name) {}
  ~TStore() { FlushInSilence(); }

  const TMemIniFile& File() const { return file_; }

  // Others may have written meanwhile.
  void Refresh() {
    if (changes_.empty() && Stamp(file_.FileName()) != stamp_) Reload();
  }

  void Change(TChange change) {
    change(file_);
    if (!file_.FileName().empty()) changes_.push_back(std::move(change));
  }

  // Writing takes a disk's time, so a series of small changes goes together. The last ones go when the program ends.
  void FlushNowAndThen() {
    if (std::chrono::steady_clock::now() - flushed_ > Pause) Flush();
  }

  void FlushInSilence() noexcept {
    try {
      Flush();
    } catch (const std::exception&) {  // the changes wait for the next time
    }
  }

  void Flush() {
    if (changes_.empty()) return;
    flushed_ = std::chrono::steady_clock::now();
    ForceDirectories(ExtractFilePath(file_.FileName()));
    TFileStream guard(file_.FileName() + ".lock", fmCreate);
    for (auto start = std::chrono::steady_clock::now(); !guard.Lock(0, 1);) {
      if (std::chrono::steady_clock::now() - start > Patience) throw EFileError(EBUSY, file_.FileName());
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    if (Stamp(file_.FileName()) != stamp_) {
      Reload();
      for (const TChange& change : changes_) change(file_);
    }
    file_.UpdateFile();
    changes_.clear();
    stamp_ = Stamp(file_.FileName());
  }

 private:
  void Reload() {
    stamp_ = Stamp(file_.FileName());
    file_.SetText(stamp_.empty() ? "" : ReadFile(file_.FileName()));
  }

  std::string stamp_;
  std::chrono::steady_clock::time_point flushed_{};
  TMemIniFile file_;
  std::vector<TChange> changes_;
};

std::unique_ptr<TStore> store;

TStore& Store() {
  if (!store) store = std::make_unique<TStore>(ConfigFolder() + "settings");
  return *store;
}

bool IsBelow(std::string_view key, std::string_view above) {
  return key.size() > above.size() && key[above.size()] == '\\' && SameText(key.substr(0, above.size()), above);
}

bool HasKey(const std::string& key) {
  if (key.find('\\') == key.npos) return true;  // a root
  for (const std::string& one : Store().File().ReadSections())
    if (SameText(one, key) || IsBelow(one, key)) return true;
  return false;
}

std::vector<std::string> KeysBelow(const std::string& key) {
  std::vector<std::string> names;
  for (const std::string& one : Store().File().ReadSections()) {
    if (!IsBelow(one, key)) continue;
    const std::string_view rest = std::string_view(one).substr(key.size() + 1);
    const std::string_view name = rest.substr(0, rest.find('\\'));
    if (std::none_of(names.begin(), names.end(), [&](auto& old) { return SameText(old, name); }))
      names.emplace_back(name);
  }
  return names;
}

void EraseKey(const std::string& key) {
  Store().Change([key](TMemIniFile& file) {
    for (const std::string& one : file.ReadSections())
      if (SameText(one, key) || IsBelow(one, key)) file.EraseSection(one);
  });
}

TRegDataType TypeOf(std::string_view stored) {
  const std::size_t type = stored.size() > 1 && stored[1] == ':' ? Types.find(stored[0], 1) : Types.npos;
  return type == Types.npos ? rdUnknown : static_cast<TRegDataType>(type);
}

std::string Stored(TRegDataType type, std::string_view data) {
  return std::string(1, Types[static_cast<std::size_t>(type)]) + ':' + std::string(data);
}

std::string ToHex(std::string_view bytes) {
  std::string hex;
  for (unsigned char byte : bytes) hex += IntToHex(byte, 2);
  return hex;
}

std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (; hex.size() >= 2; hex.remove_prefix(2))
    bytes += static_cast<char>(StrToIntDef("$" + std::string(hex.substr(0, 2)), 0));
  return bytes;
}

std::string Trimmed(std::string_view key) {
  while (key.starts_with('\\')) key.remove_prefix(1);
  while (key.ends_with('\\')) key.remove_suffix(1);
  return std::string(key);
}

}  // namespace

void SetRegistryFile(std::string name) {
  if (store) store->Flush();
  store = std::make_unique<TStore>(name);
}

// --- TRegistry -------------------------------------------------------------------------------------------------------

TRegistry::~TRegistry() {
  try {
    Store().FlushNowAndThen();
  } catch (const std::exception&) {  // the changes wait for the next time
  }
}

void TRegistry::SetRootKey(TRegistryRoot root) {
  CloseKey();
  root_ = root;
}

std::string TRegistry::Full(std::string_view key) const {
  std::string full = Roots[root_];
  if (!key.starts_with('\\') && !path_.empty()) full += '\\' + path_;
  const std::string rest = Trimmed(key);
  return rest.empty() ? full : full + '\\' + rest;
}

bool TRegistry::OpenKey(std::string_view key, bool can_create) {
  try {
    Store().Refresh();
  } catch (const EFileError&) {
    return false;
  }
  const std::string full = Full(key);
  if (!HasKey(full)) {
    if (!can_create || full.find("\\\\") != full.npos) return false;
    Store().Change([full](TMemIniFile& file) { file.AddSection(full); });
  }
  path_ = Trimmed(std::string_view(full).substr(std::string_view(Roots[root_]).size()));
  return true;
}

void TRegistry::CloseKey() {
  path_.clear();
  Store().FlushNowAndThen();
}

bool TRegistry::KeyExists(std::string_view key) const { return HasKey(Full(key)); }

std::vector<std::string> TRegistry::GetKeyNames() const { return KeysBelow(Full("")); }

std::vector<std::string> TRegistry::GetValueNames() const { return Store().File().ReadSection(Full("")); }

TRegDataType TRegistry::GetDataType(std::string_view name) const {
  return TypeOf(Store().File().ReadString(Full(""), name, ""));
}

int TRegistry::GetDataSize(std::string_view name) const {
  const std::string stored = Store().File().ReadString(Full(""), name, "");
  switch (TypeOf(stored)) {
    case rdUnknown: return -1;
    case rdInteger: return 4;
    case rdBinary: return static_cast<int>(stored.size() - 2) / 2;
    default: return static_cast<int>(stored.size() - 2);
  }
}

bool TRegistry::DeleteKey(std::string_view key) {
  const std::string full = Full(key);
  if (full == Roots[root_] || !HasKey(full)) return false;
  const std::string above = full.substr(0, full.rfind('\\'));
  EraseKey(full);
  if (!HasKey(above))
    Store().Change([above](TMemIniFile& file) { file.AddSection(above); });  // it was there through it
  return true;
}

bool TRegistry::DeleteValue(std::string_view name) {
  if (!ValueExists(name)) return false;
  Store().Change([full = Full(""), name = std::string(name)](TMemIniFile& file) { file.DeleteKey(full, name); });
  return true;
}

void TRegistry::RenameValue(std::string_view from, std::string_view to) {
  if (!ValueExists(from) || ValueExists(to)) return;
  const std::string stored = Store().File().ReadString(Full(""), from, "");
  Write(to, TypeOf(stored), std::string_view(stored).substr(2));
  DeleteValue(from);
}

std::optional<std::string> TRegistry::Data(std::string_view name, TRegDataType type) const {
  const std::string stored = Store().File().ReadString(Full(""), name, "");
  if (TypeOf(stored) != type) return {};
  return stored.substr(2);
}

std::optional<std::string> TRegistry::ReadString(std::string_view name) const {
  const auto text = Data(name, rdString);
  return text ? text : Data(name, rdExpandString);
}

std::optional<int> TRegistry::ReadInteger(std::string_view name) const {
  const auto text = Data(name, rdInteger);
  if (!text) return {};
  return StrToIntDef(*text, 0);
}

std::optional<std::string> TRegistry::ReadBinaryData(std::string_view name) const {
  const auto hex = Data(name, rdBinary);
  if (!hex) return {};
  return FromHex(*hex);
}

std::optional<std::vector<std::string>> TRegistry::ReadMultiString(std::string_view name) const {
  const auto all = Data(name, rdMultiString);
  if (!all) return {};
  std::vector<std::string> texts;
  for (std::string_view text : Split(*all, '\0')) texts.emplace_back(text);
  texts.pop_back();  // behind the last zero
  return texts;
}

void TRegistry::Write(std::string_view name, TRegDataType type, std::string_view data) {
  Store().Change([full = Full(""), name = std::string(name), stored = Stored(type, data)](TMemIniFile& file) {
    file.WriteString(full, name, stored);
  });
}

void TRegistry::WriteString(std::string_view name, std::string_view value) { Write(name, rdString, value); }
void TRegistry::WriteExpandString(std::string_view name, std::string_view value) { Write(name, rdExpandString, value); }
void TRegistry::WriteInteger(std::string_view name, int value) { Write(name, rdInteger, IntToStr(value)); }
void TRegistry::WriteBinaryData(std::string_view name, std::string_view bytes) { Write(name, rdBinary, ToHex(bytes)); }

void TRegistry::WriteMultiString(std::string_view name, const std::vector<std::string>& texts) {
  std::string all;
  for (const std::string& text : texts) (all += text) += '\0';
  Write(name, rdMultiString, all);
}

// --- TRegIniFile -----------------------------------------------------------------------------------------------------

namespace {

std::string KeyOf(const TRegIniFile& file, std::string_view section) {
  std::string key = std::string(Roots[HKEY_CURRENT_USER]) + '\\' + Trimmed(file.FileName());
  return section.empty() ? key : key + '\\' + std::string(section);
}

}  // namespace

TRegIniFile::~TRegIniFile() { Store().FlushInSilence(); }

std::string TRegIniFile::ReadString(std::string_view section, std::string_view key, std::string_view otherwise) const {
  const std::string stored = Store().File().ReadString(KeyOf(*this, section), key, "");
  const TRegDataType type = TypeOf(stored);
  return type == rdString || type == rdExpandString || type == rdInteger ? stored.substr(2) : std::string(otherwise);
}

void TRegIniFile::WriteString(std::string_view section, std::string_view key, std::string_view value) {
  Store().Change([full = KeyOf(*this, section), key = std::string(key), stored = Stored(rdString, value)](auto& file) {
    file.WriteString(full, key, stored);
  });
}

std::vector<std::string> TRegIniFile::ReadSections() const { return KeysBelow(KeyOf(*this, "")); }

std::vector<std::string> TRegIniFile::ReadSection(std::string_view section) const {
  return Store().File().ReadSection(KeyOf(*this, section));
}

void TRegIniFile::EraseSection(std::string_view section) { EraseKey(KeyOf(*this, section)); }

void TRegIniFile::DeleteKey(std::string_view section, std::string_view key) {
  Store().Change([full = KeyOf(*this, section), key = std::string(key)](auto& file) { file.DeleteKey(full, key); });
}

void TRegIniFile::UpdateFile() { Store().Flush(); }
