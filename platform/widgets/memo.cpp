#include "platform/widgets/memo.h"

#include "platform/core/published.h"

PUBLISHED(TMemo) {
  PROPERTY(WordWrap, true);
  PROPERTY(WantReturns, true);
  PROPERTY(ShowVertScrollBar, true);
  PROPERTY(WantTabs, false);
  PROPERTY(AutoSelect, false);
}

TMemo::TMemo(TComponent* owner) : TCustomEdit(owner) {
  SetWordWrap(true);
  SetWantReturns(true);
  SetShowVertScrollBar(true);
  SetAutoSelect(false);
  SetBounds(0, 0, 185, 89);
}

void TMemo::Resize() {
  inherited::Resize();
  SetEditRect({4, 2, ClientWidth() - 2, ClientHeight() - 2});
}

bool TMemo::ChildKey(int key, TShiftState shift) {
  if (key == VK_TAB && want_tabs_ && !shift.Has(ssCtrl) && !shift.Has(ssShift)) return false;
  return inherited::ChildKey(key, shift);
}

void TMemo::CharAction(char character) {
  if (character != VK_TAB || !want_tabs_) return inherited::CharAction(character);
  if (ReadOnly() || WindowReadOnly()) return Beep();
  ReplaceSelection("\t");
}
