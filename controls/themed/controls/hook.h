#pragma once

#include "platform/ui/control.h"
#include "platform/ui/message.h"

using TElHookEvent = TEvent<TObject*, TMessage&, bool&>;  // set the last to keep it from the others

// Watches every message of a control that it does not own. Of several hooks on one control the newest comes first: all
// OnBeforeProcess, then the control itself unless one of them took the message, then all OnAfterProcess.
class TElHook : public TComponent {
  CLASS_OF(TElHook, TComponent)
 public:
  using TComponent::TComponent;

  bool Active() const { return active_; }  // may be set before there is a control
  void SetActive(bool value);
  TControl* Control() const { return control_; }  // taking it away, or its end, switches the hook off
  void SetControl(TControl* control);
  bool DesignActive() const { return design_active_; }  // also watches while its form is being designed
  void SetDesignActive(bool value);

  TElHookEvent OnBeforeProcess, OnAfterProcess;

  void Notification(TComponent* component, TOperation operation) override;
  void BeforeDestruction() override;
  ~TElHook() override;

 protected:
  virtual void DoBeforeProcess(TMessage& message, bool& handled) { OnBeforeProcess(this, message, handled); }
  virtual void DoAfterProcess(TMessage& message, bool& handled) { OnAfterProcess(this, message, handled); }

 private:
  struct TCtlHook;
  void Attach();
  void Detach();

  TControl* control_ = nullptr;
  std::shared_ptr<TCtlHook> attached_;
  bool active_ = false, design_active_ = false;
};
