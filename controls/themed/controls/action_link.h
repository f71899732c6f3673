#pragma once

#include "platform/ui/action.h"

// What ties a component of the suite to its Action. A property is linked for as long as it has the action's value;
// without an action none is. The setters change only what is linked, as a change of the action does.
class TElActionLink {
 public:
  explicit TElActionLink(TComponent& client) : client_(client) {}  // it publishes "Action"
  virtual ~TElActionLink() = default;

  TAction* Action() const;
  virtual bool IsLinked(std::string_view property) const;  // by the name that the action has for it

  bool IsCaptionLinked() const { return IsLinked("Caption"); }
  bool IsCheckedLinked() const { return IsLinked("Checked"); }
  bool IsEnabledLinked() const { return IsLinked("Enabled"); }
  bool IsHintLinked() const { return IsLinked("Hint"); }
  bool IsImageIndexLinked() const { return IsLinked("ImageIndex"); }
  bool IsShortCutLinked() const { return IsLinked("ShortCut"); }
  bool IsVisibleLinked() const { return IsLinked("Visible"); }

  void SetCaption(const std::string& caption) { Forward("Caption", caption); }
  void SetChecked(bool value) { Forward("Checked", value); }
  void SetEnabled(bool value) { Forward("Enabled", value); }
  void SetHelpContext(int context) { Forward("HelpContext", context); }
  void SetHint(const std::string& hint) { Forward("Hint", hint); }
  void SetImageIndex(int index) { Forward("ImageIndex", index); }
  void SetShortCut(TShortCut short_cut) { Forward("ShortCut", short_cut); }
  void SetVisible(bool value) { Forward("Visible", value); }

 private:
  void Forward(std::string_view property, const TValue& value);

  TComponent& client_;
};
