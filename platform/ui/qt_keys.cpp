#include "platform/ui/qt_keys.h"

#include <QtCore/QCoreApplication>
#include <QtCore/QPointer>
#include <QtCore/QTimer>
#include <QtGui/QGuiApplication>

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

// The toolkit's number of the key. A Cyrillic or Greek letter counts as the Latin one of the same key, since the
// letters of buttons and short cuts are Latin: the last one that the key has written, or else that of an American
// keyboard.
int LatinKeyOf(const QKeyEvent& event) {
  static std::string letters = "QWERTYUIOP    ASDFGHJKL     ZXCVBNM";
  constexpr quint32 first = 24;  // the keyboard's number of Q
  const int key = event.key();
  const quint32 place = event.nativeScanCode() - first;
  if (place >= letters.size()) return key;
  if (key >= 'A' && key <= 'Z') letters[place] = static_cast<char>(key);
  return key > 0xFF && key < Qt::Key_Escape && letters[place] != ' ' ? letters[place] : key;
}

std::u16string PlainTextOf(const QKeyEvent& event) {
  const int key = LatinKeyOf(event);
  if (event.modifiers() & Qt::ControlModifier && key >= 'A' && key <= 'Z') {
    if (key == 'H' || key == 'J' || key == 'M') return {};  // Backspace and Enter are keys of their own
    return {static_cast<char16_t>(key - 64)};
  }
  if (key == Qt::Key_Delete) return {};
  if (event.modifiers() & Qt::AltModifier && key < 128)
    return {static_cast<char16_t>(LowerCase(static_cast<char>(key)))};
  const bool sign = key > Qt::Key_Space && key < Qt::Key_Escape;
  if (sign && event.modifiers() & (Qt::ControlModifier | Qt::MetaModifier)) return {};  // Ctrl and + zooms elsewhere
  return event.text().toStdU16String();
}

}  // namespace

int KeyOf(const QKeyEvent& event) {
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
  const int key = LatinKeyOf(event);
  if (auto found = keypad.find(key); found != keypad.end() && event.modifiers() & Qt::KeypadModifier)
    return found->second;
  if (auto found = keys.find(key); found != keys.end()) return found->second;
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return VK_F1 + key - Qt::Key_F1;
  // The toolkit numbers the other signs by their characters, and those are our numbers of End, Left, F12 and the like.
  return key == ' ' || (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z') ? key : 255;
}

// The toolkit composes letters with accents only while the focus takes text. An accent that is typed ahead of that
// comes as a key of its own, and waits here for its letter.
std::u16string TextOf(const QKeyEvent& key) {
  constexpr std::u16string_view accents =
      u"\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030A\u030B\u030C\u0327\u0328";
  constexpr std::u16string_view alone = u"`'^~\u00AF\u02D8\u02D9\"\u00B0\u02DD\u02C7\u00B8\u02DB";  // with a blank
  constexpr quint64 soon = 2000;                                                                    // milliseconds
  static std::optional<std::size_t> waiting;
  static quint64 pressed_at = 0;
  if (const int accent = key.key() - Qt::Key_Dead_Grave; accent >= 0 && accent < static_cast<int>(accents.size())) {
    waiting = accent;
    pressed_at = key.timestamp();
    return {};
  }
  const std::u16string text = PlainTextOf(key);
  if (text.empty()) return text;  // Shift
  const auto accent = std::exchange(waiting, std::nullopt);
  if (!accent || text.size() > 1 || key.timestamp() > pressed_at + soon) return text;
  if (text == u" ") return {alone[*accent]};
  const QString whole = QString::fromStdU16String(text + accents[*accent]).normalized(QString::NormalizationForm_C);
  return whole.size() == 1 ? whole.toStdU16String() : text;
}

bool IsCommand(const QKeyEvent& key) {
  const int code = KeyOf(key);
  return key.modifiers() & (Qt::ControlModifier | Qt::AltModifier) && code && (code < VK_SHIFT || code > VK_MENU);
}

// --- Held keys ---------------------------------------------------------------------------------------------

namespace {

class TWaitingRelease {
 public:
  bool Takes(QWindow& window, QKeyEvent& key, bool& repeats) {
    if (key.isAutoRepeat()) return false;
    if (key.type() == QEvent::KeyPress && release_ && key.timestamp() == release_->timestamp() &&
        key.nativeScanCode() == release_->nativeScanCode()) {
      release_.reset();
      repeats = true;
      return false;
    }
    Send();
    if (key.type() == QEvent::KeyPress) {
      pressed_ = key.nativeScanCode();
      pressed_at_ = key.timestamp();
      return false;
    }
    constexpr quint64 shortest_hold = 100;  // milliseconds; no desktop repeats a key sooner
    const bool tapped = key.nativeScanCode() == pressed_ && key.timestamp() < pressed_at_ + shortest_hold;
    if (tapped || key.timestamp() == 0) return false;
    release_.reset(key.clone());
    window_ = &window;
    constexpr int moment = 10;  // milliseconds
    QTimer::singleShot(moment, qGuiApp, [this, time = key.timestamp()] {
      if (release_ && release_->timestamp() == time) Send();
    });
    return true;
  }

 private:
  void Send() {
    const auto release = std::exchange(release_, nullptr);
    if (!release || !window_) return;
    release->setTimestamp(0);
    QCoreApplication::sendEvent(window_, release.get());
  }
  quint32 pressed_ = 0;
  quint64 pressed_at_ = 0;
  std::unique_ptr<QKeyEvent> release_;
  QPointer<QWindow> window_;
};

}  // namespace

bool WaitsForNextKey(QWindow& window, QKeyEvent& key, bool& repeats) {
  static TWaitingRelease waiting;
  return waiting.Takes(window, key, repeats);
}
