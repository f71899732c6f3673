#pragma once

#include "platform/ui/message.h"

// What the suite's components tell each other through TControl::Perform.
namespace themed {

constexpr TMessage::TKind SuiteMessage(int number) {
  return static_cast<TMessage::TKind>(TMessage::User + 16 + number);
}

// Every window gets this after a change of style and opens its theme again. Its answer is Handled.
constexpr TMessage::TKind EL_THEMECHANGED = SuiteMessage(0);

// Asks a parent whether it draws with a theme.
constexpr TMessage::TKind ThemeQuery = SuiteMessage(1);
struct TThemeQuery : TMessage {
  TThemeQuery() : TMessage(ThemeQuery) {}
  void* Theme = nullptr;
};

// The background that an image form shares has changed. A control passes this on to its children.
constexpr TMessage::TKind ImageFormChanged = SuiteMessage(2);

// An image form asks its control before it paints there. Handled means that the control paints its background itself.
constexpr TMessage::TKind PaintsOwnBackground = SuiteMessage(3);

// An image form tells its control the area that the background covers. The control may change it.
constexpr TMessage::TKind BackgroundArea = SuiteMessage(4);
struct TBackgroundArea : TMessage {
  explicit TBackgroundArea(const TRect& area) : TMessage(BackgroundArea), Area(area) {}
  TRect Area;
};

// A check box or radio button, the Sender, tells itself and then its parent that its state has changed.
constexpr TMessage::TKind CM_CHANGED = SuiteMessage(5);

// "El - Cancel pulldown menu": a popup button that gets this is neither pressed nor hot any more. It sends this to
// itself when its menu has closed.
constexpr TMessage::TKind CancelPullDownMenu = SuiteMessage(6);

}  // namespace themed
