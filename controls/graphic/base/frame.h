#pragma once

#include "controls/edit/combo_button.h"

// Frame and button of this suite's fields. They look and behave as those of the edit suite, whose headers describe
// them; here is only what differs.

using TfcEditFrameEnabledType = TwwEditFrameEnabledType;
using TfcEditFrameEnabledSet = TwwEditFrameEnabledSet;
using TfcEditFocusStyle = TwwEditFocusStyle;
using TfcComboButtonStyle = TwwComboButtonStyle;
using TfcButtonEffects = TwwButtonEffects;

class TfcEditFrame : public TwwEditFrame {
  CLASS_OF(TfcEditFrame, TwwEditFrame)
 public:
  using TwwEditFrame::TwwEditFrame;

  // Stored only: what lies behind a transparent control is always painted anew.
  bool TransparentClearsBackground = false;

  // From a frame of either suite. Of one that is not enabled only FocusStyle, Enabled and Transparent.
  void Assign(const TObject& source) override;

  // Around any control's client area, as it is with or without the focus. PaintEdge draws it as it is just now.
  static void DrawFrameEdge(const TControl& control, const TwwEditFrame& frame, TCanvas& canvas, bool focused);
};

// A speed button, 22 x 23 at first.
class TfcComboButton : public TwwComboButton {
  CLASS_OF(TfcComboButton, TwwComboButton)
 public:
  explicit TfcComboButton(TComponent* owner);
};

// The button of a combo. A drag that leaves it lets it go, so that the list below gets the mouse.
class TfcDropDownButton : public TwwFieldButton {
  CLASS_OF(TfcDropDownButton, TwwFieldButton)
 public:
  using TwwFieldButton::TwwFieldButton;

 protected:
  void MouseMove(TShiftState shift, int x, int y) override;
};
