/*
 * Keeps typed entries between runs, as one registry value or as one section of an INI file.
 * LoadInto replaces the entries with what is stored and merges them into the caller's strings; it
 * also marks the list as loaded, which is what makes the destructor save. The newest entry stands
 * last, so a limit drops entries from the front.
 */
#include "controls/edit/history_list.h"

#include <algorithm>

#include "controls/services/intl.h"
#include "platform/core/files.h"
#include "platform/core/ini_file.h"
#include "platform/core/published.h"
#include "platform/core/registry.h"
#include "platform/data/database.h"

PUBLISHED(TwwHistoryList) {
  PROPERTY(Section, "");
  PROPERTY(FileName, "");
  PROPERTY(MaxSize, -1);
  PROPERTY(StorageType, stIniFile);
  PROPERTY(Enabled, false);
  PROPERTY(MRUEnabled, false);
  PROPERTY(MRUMaxSize, 2);
}

namespace {

// A name without a folder lies with the user's settings.
std::string PathOf(const std::string& name) { return ExtractFilePath(name).empty() ? ConfigFolder() + name : name; }

}  // namespace

TwwHistoryList::TwwHistoryList(TComponent* owner) : owner_(owner) { entries_.SetDuplicates(dupAccept); }

TwwHistoryList::~TwwHistoryList() {
  if (loaded_) Reported([this] { Save(); });
}

std::string TwwHistoryList::FileName() const {
  if (!file_name_.empty()) return file_name_;
  if (const std::string& shared = GlobalIntl().IniFileName(); !shared.empty()) return shared;
  if (storage_ != stIniFile || !owner_) return "";
  // The name is cut at its first dot: "my.app.exe" gives "my.ini", and a name without a dot stays
  // whole.
  const std::string program = ExtractFileName(ProgramFile());
  return program.substr(0, program.find('.')) + ".ini";
}

int TwwHistoryList::GetMRUCount() const {
  return enabled_ && mru_enabled_ ? std::clamp(mru_max_size_, 0, entries_.Count()) : 0;
}

void TwwHistoryList::LoadInto(TStrings& strings) {
  if (Stored() && storage_ == stRegistry) {
    TRegistry registry;
    registry.OpenKey("\\" + FileName(), true);
    entries_.SetText(registry.ReadBinaryData(section_).value_or(""));
    registry.CloseKey();
  } else if (Stored()) {
    const TMemIniFile file(PathOf(FileName()));
    entries_.Clear();
    for (const std::string& key : file.ReadSection(section_)) entries_.Add(file.ReadString(section_, key, ""));
  }
  loaded_ = loaded_ || Stored();
  for (int i = 0; i < entries_.Count(); ++i)
    if (strings.IndexOf(entries_[i]) < 0) strings.Add(entries_[i]);
}

void TwwHistoryList::Save() {
  if (!Stored()) return;
  // With six entries and a limit of 4, `first` is 2, and the entries at 2 to 5 are saved. Only the
  // registry branch also deletes the older ones from memory.
  const int first = max_size_ > 0 ? std::max(entries_.Count() - max_size_, 0) : 0;
  if (storage_ == stRegistry) {
    for (int i = 0; i < first; ++i) entries_.Delete(0);
    TRegistry registry;
    registry.OpenKey("\\" + FileName(), true);
    registry.WriteBinaryData(section_, entries_.Text());
    return registry.CloseKey();
  }
  TMemIniFile file(PathOf(FileName()));
  // Keys are places in the list, so a save of 2 to 5 after one of 0 to 3 would otherwise leave 0
  // and 1 behind.
  file.EraseSection(section_);
  for (int i = first; i < entries_.Count(); ++i) file.WriteString(section_, std::to_string(i), entries_[i]);
  file.UpdateFile();
}
