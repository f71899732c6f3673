#pragma once

#include "platform/widgets/edit.h"

// An edit of several lines, wrapped at its width, with a scroll bar. Enter begins a new line.
class TMemo : public TCustomEdit {
  CLASS_OF(TMemo, TCustomEdit)
 public:
  explicit TMemo(TComponent* owner);

  bool WantTabs() const { return want_tabs_; }  // Tab is text instead of leaving the memo
  void SetWantTabs(bool value) { want_tabs_ = value; }

 protected:
  void Resize() override;
  bool ChildKey(int key, TShiftState shift) override;
  void CharAction(char character) override;

 private:
  bool want_tabs_ = false;
};
