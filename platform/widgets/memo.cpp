#include "platform/widgets/memo.h"

#include "platform/core/published.h"

PUBLISHED(TCustomMemo) {
  PROPERTY(WordWrap, true);
  PROPERTY(WantReturns, true);
  PROPERTY(ShowVertScrollBar, true);
  PROPERTY(WantTabs, false);
  PROPERTY(AutoSelect, false);
}

PUBLISHED(TMemo) {}

TCustomMemo::TCustomMemo(TComponent* owner) : TCustomEdit(owner) {
  SetMultiLine(true);
  SetWordWrap(true);
  SetWantReturns(true);
  SetShowVertScrollBar(true);
  SetAutoSelect(false);
  lines_.OnChange = {this, &TCustomMemo::LinesEdited};
  SetBounds(0, 0, 185, 89);
}

void TCustomMemo::TextChanged() {
  stale_ = true;
  inherited::TextChanged();
}

TStrings& TCustomMemo::Lines() {
  if (std::exchange(stale_, false)) {
    filling_ = true;
    lines_.SetText(Text());
    filling_ = false;
  }
  return lines_;
}

void TCustomMemo::LinesEdited(TObject*) {
  if (filling_) return;
  std::string text = lines_.Text();
  if (text.ends_with("\r\n")) text.resize(text.size() - 2);
  SetText(text);
  stale_ = false;
}

void TCustomMemo::Resize() {
  inherited::Resize();
  SetEditRect({4, 2, ClientWidth() - 2, ClientHeight() - 2});
}

bool TCustomMemo::ChildKey(int key, TShiftState shift) {
  if (key == VK_TAB && want_tabs_ && !shift.Has(ssCtrl) && !shift.Has(ssShift)) return false;
  return inherited::ChildKey(key, shift);
}

void TCustomMemo::CharAction(char character) {
  if (character != VK_TAB || !want_tabs_) return inherited::CharAction(character);
  if (ReadOnly() || WindowReadOnly()) return Beep();
  ReplaceSelection("\t");
}
