#include "app/common/settings.h"

#include "platform/core/files.h"

std::string AppDir, DataDir, PictureDir, VersionText;
bool SoundOn = true;
std::unique_ptr<TMemIniFile> SettingsFile;

namespace {

// The settings as they were when memory and disk last agreed.
std::string agreed;

TMemIniFile FromText(const std::string& text) {
  TMemIniFile settings("");
  settings.SetText(text);
  return settings;
}

// Does to `target` what made `after` out of `before`.
void Repeat(const TCustomIniFile& before, const TCustomIniFile& after, TCustomIniFile& target) {
  for (const std::string& section : before.ReadSections()) {
    if (!after.SectionExists(section)) target.EraseSection(section);
    for (const std::string& key : before.ReadSection(section))
      if (!after.ValueExists(section, key)) target.DeleteKey(section, key);
  }
  for (const std::string& section : after.ReadSections())
    for (const auto& [key, value] : after.ReadSectionValues(section))
      if (!before.ValueExists(section, key) || before.ReadString(section, key, "") != value)
        target.WriteString(section, key, value);
}

std::string FileName() { return DataDir + "Paddora.INI"; }

bool CanRead(const std::string& file) {
  if (LeadsOutside(file)) return false;  // a link may have come with somebody else's book
  constexpr int most = 10'000'000;       // bytes; a larger file is none of settings, and takes long to read
  try {
    // A file that was cut off by a crash may hold nothing but zeros. Settings have none.
    return !FileExists(file) || (TFileStream(file, fmOpenRead).Size() < most && ReadFile(file).find('\0') == file.npos);
  } catch (const EStreamError&) {
    return false;
  }
}

}  // namespace

void FindFolders() {
  AppDir = ProgramFolder();
  DataDir = AppDir + "Data/";
  PictureDir = AppDir + "BitMaps/";
}

void CreateSettingsFile() {
  SettingsFile = std::make_unique<TMemIniFile>("");
  agreed.clear();
  SoundOn = true;
  if (!CanRead(FileName())) throw EStreamError(FileName() + ": damaged");
  SettingsFile = std::make_unique<TMemIniFile>(FileName());
  agreed = SettingsFile->Text();
  SoundOn = SettingsFile->ReadBool("DudidSound", "Use", true);
}

void SyncSettings() {
  if (!SettingsFile) return;
  const bool changed = SettingsFile->Text() != agreed;
  if (!CanRead(FileName())) {
    if (!changed) return;
    PutAside(FileName());
  }
  auto both = std::make_unique<TMemIniFile>(FileName());
  if (changed) {
    Repeat(FromText(agreed), *SettingsFile, *both);
    both->UpdateFile();
  }
  agreed = both->Text();
  SettingsFile = std::move(both);
}
