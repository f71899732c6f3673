#pragma once

#include "platform/ui/message.h"

// What the suite's components tell each other through TControl::Perform.
namespace themed {

constexpr TMessage::TKind SuiteMessage(int number) {
  return static_cast<TMessage::TKind>(TMessage::User + 16 + number);
}

// To every window after a change of style: open your theme again. Answered with Handled.
constexpr TMessage::TKind EL_THEMECHANGED = SuiteMessage(0);

// To a parent: does it draw with a theme?
constexpr TMessage::TKind ThemeQuery = SuiteMessage(1);
struct TThemeQuery : TMessage {
  TThemeQuery() : TMessage(ThemeQuery) {}
  void* Theme = nullptr;
};

// The background that an image form shares has changed. Controls pass it on to their children.
constexpr TMessage::TKind ImageFormChanged = SuiteMessage(2);

// From an image form to its control, before it paints there. Handled: the control paints its background itself.
constexpr TMessage::TKind PaintsOwnBackground = SuiteMessage(3);

// From an image form to its control, which may change the area that the background covers.
constexpr TMessage::TKind BackgroundArea = SuiteMessage(4);
struct TBackgroundArea : TMessage {
  explicit TBackgroundArea(const TRect& area) : TMessage(BackgroundArea), Area(area) {}
  TRect Area;
};

// From a check box or radio button, the Sender, to itself and then to its parent: its state has changed.
constexpr TMessage::TKind CM_CHANGED = SuiteMessage(5);

// "El - Cancel pulldown menu", to a popup button: whatever was pressed or hot is at rest again. The button sends it to
// itself when its menu has closed.
constexpr TMessage::TKind CancelPullDownMenu = SuiteMessage(6);

}  // namespace themed
