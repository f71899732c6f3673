#include "platform/ui/qt_keyboard.h"

#include <QtGui/qguiapplication_platform.h>
#include <xcb/xproto.h>
#include <QtCore/QAbstractNativeEventFilter>
#include <QtGui/QGuiApplication>
#include <QtWidgets/QWidget>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string_view>
#include <utility>

#include "platform/ui/qt_window.h"

void TKeyboard::Ask(QWindow& window) {
  wanted_ = desktop_.Holder() == &window ? nullptr : &window;
  desktop_.Ask(window);
}

void TKeyboard::Want(QWindow& window) {
  // To ask for what it has brings one more answer, and two windows would take the keyboard from each other for ever.
  if (!wanted_ && desktop_.Holder() == &window) return;
  if (!IsElsewhere()) Ask(window);
}

void TKeyboard::Clicked() {
  QWindow* front = desktop_.InFront();
  if (front && desktop_.Holder() != front) Ask(*front);
}

bool TKeyboard::Came(QWindow& window, QWindow* dialog) {
  came_once_ = true;
  QWindow* wanted = dialog ? dialog : std::exchange(wanted_, nullptr);
  if (!wanted || wanted == &window) return true;
  desktop_.Ask(*wanted);
  return false;
}

void TKeyboard::Gone(QWindow& window) {
  const bool comes = wanted_ == &window;
  if (comes) wanted_ = nullptr;
  if ((!comes && desktop_.Holder() != &window) || IsElsewhere()) return;
  if (QWindow* next = desktop_.InFront()) {
    Ask(*next);
    desktop_.Give(*next);
  }
}

void TKeyboard::Lost() {
  QWindow* front = desktop_.NobodyHasIt() ? desktop_.InFront() : nullptr;
  if (front) Ask(*front);
}

namespace {

// Null off-screen.
xcb_connection_t* Server() {
  const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  return x11 ? x11->connection() : nullptr;
}

template <class T>
using TReply = std::unique_ptr<T, decltype(&std::free)>;

// The window that gets the keys, of whatever program.
xcb_window_t FocusOf(xcb_connection_t* server) {
  const TReply<xcb_get_input_focus_reply_t> focus(
      xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr), std::free);
  return focus ? focus->focus : xcb_window_t{XCB_INPUT_FOCUS_POINTER_ROOT};
}

// None without a window manager.
xcb_window_t WindowOfManager(xcb_connection_t* server) {
  constexpr std::string_view name = "_NET_SUPPORTING_WM_CHECK";
  const TReply<xcb_intern_atom_reply_t> atom(
      xcb_intern_atom_reply(server, xcb_intern_atom(server, true, name.size(), name.data()), nullptr), std::free);
  const xcb_window_t desktop = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
  const TReply<xcb_get_property_reply_t> window(
      xcb_get_property_reply(server,
                             xcb_get_property(server, false, desktop, atom ? atom->atom : xcb_atom_t{XCB_ATOM_NONE},
                                              XCB_ATOM_WINDOW, 0, 1),
                             nullptr),
      std::free);
  const bool told = window && xcb_get_property_value_length(window.get()) == sizeof(xcb_window_t);
  return told ? *static_cast<const xcb_window_t*>(xcb_get_property_value(window.get())) : xcb_window_t{XCB_WINDOW_NONE};
}

struct TRealDesktop : TKeyboard::TDesktop {
  QWindow* Holder() const override { return QGuiApplication::focusWindow(); }

  QWindow* InFront() const override {
    if (DesktopAsks()) return DesktopDialog->windowHandle();
    TCustomForm* form = Screen().ActiveForm();
    return form ? &TWindow::Of(*form)->System() : nullptr;
  }

  // Asks the X server, which knows it at once: the toolkit and the window manager may not have heard of it yet.
  bool AnotherProgramIsInFront() const override {
    xcb_connection_t* server = Server();
    if (!server) return false;
    const xcb_setup_t& own = *xcb_get_setup(server);
    const auto program_of = [&](xcb_window_t window) { return window & ~own.resource_id_mask; };
    const xcb_window_t program = program_of(FocusOf(server));  // none for the desktop itself
    // The window manager keeps the keys in a window of its own while it gives them to nobody.
    return program && program != own.resource_id_base && program != program_of(WindowOfManager(server));
  }

  // On a Wayland desktop, a window that the X server does not know may have it.
  bool NobodyHasIt() const override {
    xcb_connection_t* server = qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") ? Server() : nullptr;
    return server && FocusOf(server) == XCB_INPUT_FOCUS_NONE;
  }

  void Ask(QWindow& window) override { window.requestActivate(); }

  void Give(QWindow& window) override {
    if (xcb_connection_t* server = Server())
      xcb_set_input_focus(server, XCB_INPUT_FOCUS_PARENT, static_cast<xcb_window_t>(window.winId()), XCB_CURRENT_TIME);
  }
};

// The toolkit drops the keys that still come for one of its windows when that has ended: the desktop's own dialogs, and
// the lists in them. They go to the form in front.
class TLateKeys : public QAbstractNativeEventFilter {
 public:
  TLateKeys() { qGuiApp->installNativeEventFilter(this); }

  bool nativeEventFilter(const QByteArray& kind, void* message, qintptr*) override {
    if (kind != "xcb_generic_event_t") return false;
    auto& key = *static_cast<xcb_key_press_event_t*>(message);  // a release has the same form
    const int type = key.response_type & 0x7F;                  // the rest says who sent it
    if (type != XCB_KEY_PRESS && type != XCB_KEY_RELEASE) return false;
    const auto gets_it = [&](QWindow* window) { return window->handle() && window->winId() == key.event; };
    TCustomForm* form = Screen().ActiveForm();
    if (form && std::ranges::none_of(QGuiApplication::allWindows(), gets_it))
      key.event = static_cast<xcb_window_t>(TWindow::Of(*form)->System().winId());
    return false;
  }
};

}  // namespace

TKeyboard& Keyboard() {
  static TRealDesktop desktop;
  static TKeyboard keyboard(desktop);
  static TLateKeys late_keys;
  return keyboard;
}
