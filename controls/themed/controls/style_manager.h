#pragma once

#include "controls/themed/base/settings_store.h"
#include "controls/themed/controls/change_link.h"

class TControl;

// Named sets of property values for controls. A style is a key of the store:
//
//   [(Default)]                    for everybody
//   Font.Color=clNavy              one level of settings objects; never a component that is referred to
//   [TElPopupButton]               for a class
//   Color|TColor=clYellow          only where the property's type has that name
//   [.Warning]                     for controls that name it
//   InheritsFrom=TElPopupButton    without this line, from (Default)
//
// A value that fits no property is left out without a word.
class TElStyleManager : public TComponent, public TChangeLinks<TElStyleManager> {
  CLASS_OF(TElStyleManager, TComponent)
 public:
  explicit TElStyleManager(TComponent* owner);

  // Change it between these two: the last EndUpdate has all controls take their styles anew.
  TElIniFile& Store() { return store_; }
  void BeginUpdate() { ++updating_; }
  void EndUpdate();
  TNotifyEvent OnChange;

  // Without a name: (Default) alone. Else the style of the control's class with all that it inherits, and for a name
  // that begins with "." that style over it.
  void ApplyStyle(TObject& control, const std::string& style_name);
  void ApplyStyleKey(TObject& control, const std::string& key_name);  // that key's own values

  void Loaded() override;
  void BeforeDestruction() override;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;  // "Style": the store
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;

 protected:
  virtual void Changed();
  bool AssignTo(TObject& target) const override;

 private:
  using TValues = std::vector<std::pair<std::string, TElIniValue>>;
  void ImportStyle(std::string style, TStringList& visited, TValues& values);
  void CopyValues(const std::string& style, TValues& values);
  void Apply(TObject& control, const TValues& values);
  std::string Saved() const;
  void Restore(const std::string& saved);

  mutable TElIniFile store_{nullptr};
  std::vector<const TObject*> styling_;  // a style may itself set StyleName
  int updating_ = 0;
};

using TElStyleMgrChangeLink = TChangeLink<TElStyleManager>;

// A control's StyleManager and StyleName.
class TStyleChoice {
 public:
  explicit TStyleChoice(TControl& control);

  TElStyleManager* Manager() const { return link_.Sender; }
  void SetManager(TElStyleManager* manager);
  const std::string& Name() const { return name_; }
  void SetName(const std::string& name);
  void Apply();

 private:
  TControl& control_;
  TElStyleMgrChangeLink link_;
  std::string name_;
};
