#pragma once

#include "platform/core/strings.h"
#include "platform/widgets/edit.h"

// An edit of several lines, wrapped at its width, with a scroll bar. Enter begins a new line.
class TCustomMemo : public TCustomEdit {
  CLASS_OF(TCustomMemo, TCustomEdit)
 public:
  explicit TCustomMemo(TComponent* owner);

  // The lines as they are parted in the text, not as they are wrapped. Changing them changes the text.
  TStrings& Lines();

  bool WantTabs() const { return want_tabs_; }  // Tab is text instead of leaving the memo
  void SetWantTabs(bool value) { want_tabs_ = value; }

 protected:
  void Resize() override;
  void TextChanged() override;
  bool ChildKey(int key, TShiftState shift) override;
  void CharAction(char character) override;

 private:
  void LinesEdited(TObject*);
  TStrings lines_;
  bool want_tabs_ = false, filling_ = false, stale_ = true;
};

class TMemo : public TCustomMemo {
  CLASS_OF(TMemo, TCustomMemo)
 public:
  using TCustomMemo::TCustomMemo;
};
