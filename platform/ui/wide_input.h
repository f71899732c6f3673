#pragma once

#include <string>
#include <string_view>

// What a windowed control derives from besides, when it holds characters outside Windows-1252. Every other control
// has them refused before it sees them.
class TWideInput {
 public:
  // In place of KeyPress and CharAction, for a key's or an input method's text with such characters.
  virtual void WideTextInput(std::u16string_view text) = 0;

  // In place of TTextState::Text, for input methods and screen readers.
  virtual const std::u16string& WideText() const = 0;

 protected:
  ~TWideInput() = default;
};

// --- For screen readers, which say what is typed and what the caret passes ---------------------------------
class TControl;
void TellTextReplaced(TControl& control, int position, std::u16string_view removed, std::u16string_view inserted);
void TellSelectionMoved(TControl& control, int anchor, int caret);
