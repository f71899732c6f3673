#include "platform/ui/qt_keys.h"

#include <map>

#include "platform/core/text.h"

TShiftState ShiftOf(Qt::KeyboardModifiers keys, Qt::MouseButtons buttons) {
  TShiftState shift;
  if (keys & Qt::ShiftModifier) shift += {ssShift};
  if (keys & Qt::AltModifier) shift += {ssAlt};
  if (keys & Qt::ControlModifier) shift += {ssCtrl};
  if (buttons & Qt::LeftButton) shift += {ssLeft};
  if (buttons & Qt::RightButton) shift += {ssRight};
  if (buttons & Qt::MiddleButton) shift += {ssMiddle};
  return shift;
}

TMouseButton ButtonOf(Qt::MouseButton button) {
  return button == Qt::RightButton ? mbRight : button == Qt::MiddleButton ? mbMiddle : mbLeft;
}

// --- Keys --------------------------------------------------------------------------------------------------

namespace {

int NumberOf(int key, Qt::KeyboardModifiers held) {
  static const std::map<int, int> keys{
      {Qt::Key_Backspace, VK_BACK},  {Qt::Key_Tab, VK_TAB},       {Qt::Key_Backtab, VK_TAB},
      {Qt::Key_Return, VK_RETURN},   {Qt::Key_Enter, VK_RETURN},  {Qt::Key_Shift, VK_SHIFT},
      {Qt::Key_Control, VK_CONTROL}, {Qt::Key_Alt, VK_MENU},      {Qt::Key_Escape, VK_ESCAPE},
      {Qt::Key_PageUp, VK_PRIOR},    {Qt::Key_PageDown, VK_NEXT}, {Qt::Key_End, VK_END},
      {Qt::Key_Home, VK_HOME},       {Qt::Key_Left, VK_LEFT},     {Qt::Key_Up, VK_UP},
      {Qt::Key_Right, VK_RIGHT},     {Qt::Key_Down, VK_DOWN},     {Qt::Key_Insert, VK_INSERT},
      {Qt::Key_Delete, VK_DELETE},   {Qt::Key_Menu, VK_APPS},     {Qt::Key_Semicolon, 0xBA},
      {Qt::Key_Equal, 0xBB},         {Qt::Key_Comma, 0xBC},       {Qt::Key_Minus, 0xBD},
      {Qt::Key_Period, 0xBE},        {Qt::Key_Slash, 0xBF},       {Qt::Key_Plus, 0xBB}};
  static const std::map<int, int> keypad{
      {Qt::Key_Asterisk, VK_ADD - 1}, {Qt::Key_Plus, VK_ADD}, {Qt::Key_Minus, VK_SUBTRACT}};
  if (auto found = keypad.find(key); found != keypad.end() && held & Qt::KeypadModifier) return found->second;
  if (auto found = keys.find(key); found != keys.end()) return found->second;
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return VK_F1 + key - Qt::Key_F1;
  // The toolkit numbers the other signs by their characters, and those are our numbers of End, Left, F12 and the like.
  return key == ' ' || (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z') ? key : 255;
}

std::u16string TextOf(int key, const QKeyEvent& press) {
  const Qt::KeyboardModifiers held = press.modifiers();
  if (held & Qt::ControlModifier && key >= 'A' && key <= 'Z') {
    if (key == 'H' || key == 'J' || key == 'M') return {};  // Backspace and Enter are keys of their own
    return {static_cast<char16_t>(key - 64)};
  }
  if (key == Qt::Key_Delete) return {};
  if (held & Qt::AltModifier && key < 128) return {static_cast<char16_t>(LowerCase(static_cast<char>(key)))};
  const bool sign = key > Qt::Key_Space && key < Qt::Key_Escape;
  if (sign && held & (Qt::ControlModifier | Qt::MetaModifier)) return {};  // Ctrl and + zooms elsewhere
  return press.text().toStdU16String();
}

}  // namespace

TKeyInput TKeyTranslator::Key(const QKeyEvent& event) {
  const int key = LatinKey(event);
  TKeyInput input{
      NumberOf(key, event.modifiers()), ShiftOf(event.modifiers()), {},
      event.type() == QEvent::KeyPress, event.isAutoRepeat(),       static_cast<std::int64_t>(event.timestamp())};
  if (input.Down) {
    const std::u16string text = TextOf(key, event);
    // Only Shift, AltGr and the like come between an accent and its letter, not an arrow or Alt.
    if (text.empty() && input.Key != VK_SHIFT && input.Key != 255) ForgetAccent();
    input.Text = WithAccent(event, text);
    // X tells of a held key as let go and pressed again in the same moment. The toolkit knows that for a repeat, but
    // not when the press reaches it a little later, as on a busy machine. Without a place or a time nobody can tell.
    const bool same_moment = released_at_ && released_at_ == event.timestamp();
    if (same_moment && released_ && released_ == event.nativeScanCode()) input.Repeats = true;
  } else {
    released_ = event.nativeScanCode();
    released_at_ = event.timestamp();
  }
  return input;
}

// The toolkit's number of the key. Buttons and short cuts have Latin letters, so a Cyrillic or Greek one counts as the
// Latin letter that its key has written last, or else as that of an American keyboard.
int TKeyTranslator::LatinKey(const QKeyEvent& event) {
  constexpr quint32 first = 24;  // the keyboard's number of Q
  const int key = event.key();
  const quint32 place = event.nativeScanCode() - first;
  if (place >= letters_.size()) return key;
  if (key >= 'A' && key <= 'Z') letters_[place] = static_cast<char>(key);
  return key > 0xFF && key < Qt::Key_Escape && letters_[place] != ' ' ? letters_[place] : key;
}

// The toolkit joins accents and letters only while the focus takes text. In a list that is searched by letters, and
// when both are typed ahead of their field, the accent comes as a key of its own.
std::u16string TKeyTranslator::WithAccent(const QKeyEvent& press, std::u16string text) {
  constexpr std::u16string_view accents =
      u"\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030A\u030B\u030C\u0327\u0328";
  constexpr std::u16string_view alone = u"`'^~\u00AF\u02D8\u02D9\"\u00B0\u02DD\u02C7\u00B8\u02DB";  // with a blank
  if (const int accent = press.key() - Qt::Key_Dead_Grave; accent >= 0 && accent < static_cast<int>(accents.size())) {
    accent_ = accent;
    return {};
  }
  if (text.empty()) return text;  // Shift
  const auto accent = std::exchange(accent_, std::nullopt);
  if (!accent || text.size() > 1) return text;
  if (text == u" ") return {alone[*accent]};
  const QString whole = QString::fromStdU16String(text + accents[*accent]).normalized(QString::NormalizationForm_C);
  return whole.size() == 1 ? whole.toStdU16String() : text;
}

std::u16string TKeyTranslator::Text(const QInputMethodEvent& event, bool asked) {
  const QString& text = event.commitString();
  unfinished_ = !event.preeditString().isEmpty();
  if (unfinished_) taken_.clear();
  if (text.isEmpty()) return {};
  accent_.reset();
  // The Korean method of IBus hands over the word that it was asked for, and then the same once more, which would land
  // in the next field.
  const bool again = !asked && text == taken_;
  taken_ = asked ? text : QString();
  return again ? std::u16string() : text.toStdU16String();
}
