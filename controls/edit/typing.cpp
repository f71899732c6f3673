#include "controls/edit/typing.h"

#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/hint.h"
#include "platform/ui/timer.h"

namespace {

constexpr int reason_time = 4000;  // milliseconds

// One reason shows at a time.
struct TReason : TInputObserver {
  TReason() {
    timer.SetEnabled(false);
    timer.SetInterval(reason_time);
    timer.OnTimer = [this](TObject*) { Hide(); };
  }

  void Show(TWinControl& field, const std::string& reason) {
    const TRect size = window.CalcHintRect(std::min(Screen().Width() / 2, 400), reason);
    window.ActivateHint(size.Moved(field.ClientToScreen({0, field.Height() + 2})), reason);
    mouse = CursorPos();
    AddInputObserver(this, orForm);
    timer.SetEnabled(true);
    timer.Restart();
  }

  void Hide() {
    timer.SetEnabled(false);
    window.HideHint();
    RemoveInputObserver(this);
  }

  // A moving mouse is on its way to something that may lie below.
  bool Observe(const TInput& input) override {
    const bool still = input.Kind == ikMouseMove && input.Screen == mouse;
    if (!still && input.Kind != ikMouseUp && input.Kind != ikKeyUp) Hide();
    return false;
  }

  THintWindow window{nullptr};
  TPoint mouse;
  TTimer timer{nullptr};
};

}  // namespace

void RefuseInput(TWinControl& field, const std::string& reason) {
  Beep();
  if (reason.empty() || !field.Focused()) return;
  static TReason& shown = *new TReason;
  shown.Hide();
  shown.Show(field, reason);
}

bool BeginsWith(std::string_view text, std::string_view start) {
  return text.size() >= start.size() && SameText(text.substr(0, start.size()), start);
}
