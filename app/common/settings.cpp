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

}  // namespace

void FindFolders() {
  AppDir = ProgramFolder();
  DataDir = AppDir + "Data/";
  PictureDir = AppDir + "BitMaps/";
}

void CreateSettingsFile() {
  const std::string name = DataDir + "Paddora.INI";
  SettingsFile = std::make_unique<TMemIniFile>("");
  agreed.clear();
  SoundOn = true;
  // A file that was cut off by a crash may hold nothing but zeros. Settings have none.
  if (FileExists(name) && ReadFile(name).find('\0') != std::string::npos) throw EStreamError(name + ": damaged");
  SettingsFile = std::make_unique<TMemIniFile>(name);
  agreed = SettingsFile->Text();
  SoundOn = SettingsFile->ReadBool("DudidSound", "Use", true);
}

void SaveSettings() {
  if (!SettingsFile || SettingsFile->FileName().empty()) return;
  const std::string mine = SettingsFile->Text();
  if (mine == agreed) return;
  auto both = std::make_unique<TMemIniFile>(SettingsFile->FileName());
  Repeat(FromText(agreed), *SettingsFile, *both);
  both->UpdateFile();
  agreed = both->Text();
  SettingsFile->SetText(agreed);
}
