#include "controls/themed/controls/hook.h"

#include <algorithm>

#include "platform/core/published.h"

PUBLISHED(TElHook) {
  PROPERTY(Active);
  PROPERTY(DesignActive);
  PROPERTY(Control);
  EVENT(OnBeforeProcess);
  EVENT(OnAfterProcess);
}

// The hooks of one control, which share one place in its WindowProc.
struct TElHook::TCtlHook {
  TRef<TComponent> Control;
  TControl::TWindowProc Former;
  std::vector<TElHook*> Hooks;

  static std::shared_ptr<TCtlHook> Of(TControl* control) {
    static std::vector<std::weak_ptr<TCtlHook>> all;
    std::erase_if(all, [](const auto& one) { return one.expired() || one.lock()->Hooks.empty(); });
    for (const auto& one : all)
      if (one.lock()->Control.Get() == control) return one.lock();
    auto record = std::make_shared<TCtlHook>(TCtlHook{control, control->WindowProc(), {}});
    control->SetWindowProc([record, control](TMessage& message) { record->HookWndProc(*control, message); });
    all.push_back(record);
    return record;
  }

  bool Offer(void (TElHook::*process)(TMessage&, bool&), TMessage& message) const {
    const std::vector<TRef<TElHook>> newest_first(Hooks.rbegin(), Hooks.rend());
    bool handled = false;
    for (const TRef<TElHook>& hook : newest_first) {
      if (handled || !hook || hook->attached_.get() != this) continue;
      TBusy busy(hook.Get());
      (hook.Get()->*process)(message, handled);
    }
    return handled;
  }

  void HookWndProc(TControl& target, TMessage& message) const {
    if (!Offer(&TElHook::DoBeforeProcess, message)) Former ? Former(message) : target.WndProc(message);
    Offer(&TElHook::DoAfterProcess, message);
  }
};

TElHook::~TElHook() { Detach(); }

void TElHook::Attach() {
  const bool designing = Is(csDesigning) || (Owner() && Owner()->Is(csDesigning));
  if (!active_ || !control_ || (designing && !design_active_)) return Detach();
  if (attached_) return;
  attached_ = TCtlHook::Of(control_);
  attached_->Hooks.push_back(this);
}

void TElHook::Detach() {
  const std::shared_ptr<TCtlHook> record = std::move(attached_);
  if (!record) return;
  std::erase(record->Hooks, this);
  const bool control_stays = record->Control && !record->Control->Is(csDestroying);
  if (record->Hooks.empty() && control_stays) control_->SetWindowProc(record->Former);
}

void TElHook::SetActive(bool value) { active_ = value, Attach(); }
void TElHook::SetDesignActive(bool value) { design_active_ = value, Attach(); }

void TElHook::SetControl(TControl* control) {
  if (control == control_) return;
  Detach();
  control_ = control;
  if (control) control->FreeNotification(this);
  SetActive(active_ && control);
}

void TElHook::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && component == control_) SetControl(nullptr);
}

void TElHook::BeforeDestruction() {
  SetControl(nullptr);
  inherited::BeforeDestruction();
}
