/*
 * Finds the sound file of an event in a store and plays it, and keeps the application's name in
 * the same place. Store() chooses between the Storage that was assigned and the map's own registry
 * store, and KeyOf builds the keys for either. While a form is loading, nothing is written; Loaded
 * does that once all properties are known.
 */
#include "controls/themed/base/sound_map.h"

#include <algorithm>

#include "controls/themed/base/system_tools.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TElSoundMap) {
  PROPERTY(Mute);
  PROPERTY(ApplicationKey, "");
  PROPERTY(ApplicationName, "");
  PROPERTY(Scheme, ".current");
  PROPERTY(StoragePath, "");
  PROPERTY(Storage, TValue(static_cast<TObject*>(nullptr)));
}

// An empty name passes, since it has no character to refuse.
bool IsValidRegistryName(std::string_view name) {
  return std::ranges::all_of(name, [](unsigned char c) { return c >= 32 && c <= 127 && c != '*' && c != '?'; });
}

TElSoundMap::TElSoundMap(TComponent* owner) : TComponent(owner) {
  own_.SetPath("\\AppEvents");
  own_.SetUseRegistry(true);
}

// With the path \Sounds and the key App this gives \Sounds\Schemes\Apps\App, followed by below.
std::string TElSoundMap::KeyOf(const std::string& below) {
  return StoragePath() + Store().Delimiter() + "Schemes\\Apps\\" + application_key_ + below;
}

std::string TElSoundMap::EventSoundFile(const TElSoundName& event) {
  std::string file;
  Store().ReadString(KeyOf("\\" + event + "\\" + scheme_), {}, {}, file);
  return file;
}

// A missing value counts as enabled, because the default for Disabled is false.
bool TElSoundMap::IsEventEnabled(const TElSoundName& event) {
  bool disabled = false;
  Store().ReadBool(KeyOf("\\" + event), "Disabled", false, disabled);
  return !disabled;
}

void TElSoundMap::Play(const TElSoundName& event) {
  if (mute_ || event.empty()) return;
  const std::string file(Trim(EventSoundFile(event)));
  if (!file.empty() && IsEventEnabled(event)) themed::PlaySoundFile(file);
}

void TElSoundMap::SetApplicationName(const std::string& name) {
  // While loading, the key and the storage may not be set yet, so Loaded writes the name.
  if (std::exchange(application_name_, name) != name && !Is(csLoading)) Store().WriteString(KeyOf({}), {}, name);
}

void TElSoundMap::SetApplicationKey(const std::string& key) {
  if (!IsValidRegistryName(key)) throw Exception("Key name contains invalid characters");
  application_key_ = key;
}

void TElSoundMap::SetScheme(const std::string& scheme) {
  if (!IsValidRegistryName(scheme)) throw Exception("Scheme name contains invalid characters");
  scheme_ = scheme;
}

void TElSoundMap::SetStorage(TElIniFile* storage) {
  // StoragePath is asked before storage_ changes, so a path counts only if there was a storage or
  // the form is loading.
  storage_path_ = storage ? StoragePath() : "";
  storage_ = storage;
}

void TElSoundMap::Loaded() {
  inherited::Loaded();
  // During loading a path is accepted before its storage is known; if none came, it is dropped
  // here.
  if (!storage_) storage_path_.clear();
  if (application_name_.empty()) return;
  if (storage_) storage_->Loaded();  // reads its file before the map writes, wherever it stands in the form
  std::string known;
  // A name that is there already is not written again, so opening a form does not change the
  // storage.
  if (!Store().ReadString(KeyOf({}), {}, {}, known) || known != application_name_)
    Store().WriteString(KeyOf({}), {}, application_name_);
}
