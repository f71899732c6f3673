#pragma once

#include "controls/themed/base/settings_store.h"

using TElSoundName = std::string;

// Plays the sounds that the user's scheme gives to the events of a program. The file of an event is the nameless value
// of the key Schemes\Apps\<ApplicationKey>\<event>\<Scheme>: below \AppEvents in the registry, or in a Storage.
class TElSoundMap : public TComponent {
  CLASS_OF(TElSoundMap, TComponent)
 public:
  explicit TElSoundMap(TComponent* owner);

  void Play(const TElSoundName& event);  // returns at once; nothing for an event that has no sound or is disabled
  std::string EventSoundFile(const TElSoundName& event);
  bool IsEventEnabled(const TElSoundName& event);

  bool Mute() const { return mute_; }
  void SetMute(bool value) { mute_ = value; }
  const std::string& ApplicationName() const { return application_name_; }  // is written into the scheme
  void SetApplicationName(const std::string& name);

  // Raise for a name that IsValidRegistryName refuses.
  const std::string& ApplicationKey() const { return application_key_; }
  void SetApplicationKey(const std::string& key);
  const std::string& Scheme() const { return scheme_; }
  void SetScheme(const std::string& scheme);

  TElIniFile* Storage() const { return storage_.Get(); }
  void SetStorage(TElIniFile* storage);
  std::string StoragePath() const { return storage_ || Is(csLoading) ? storage_path_ : ""; }  // in front of Schemes
  void SetStoragePath(const std::string& path) { storage_path_ = storage_ || Is(csLoading) ? path : ""; }

  void Loaded() override;

 private:
  TElIniFile& Store() { return storage_ ? *storage_.Get() : own_; }
  std::string KeyOf(const std::string& below);

  TElIniFile own_{nullptr};
  TRef<TElIniFile> storage_;
  std::string application_name_, application_key_, scheme_ = ".current", storage_path_;
  bool mute_ = false;
};

bool IsValidRegistryName(std::string_view name);  // printable ASCII without "*" and "?"
