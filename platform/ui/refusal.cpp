#include "platform/ui/refusal.h"

#include "platform/core/format.h"
#include "platform/core/undisturbed.h"
#include "platform/ui/application.h"
#include "platform/ui/hint.h"
#include "platform/ui/message.h"
#include "platform/ui/notice.h"
#include "platform/ui/timer.h"

namespace {

constexpr int ReasonTime = 4000;       // milliseconds
constexpr std::size_t MostText = 300;  // a pasted text stands in some reasons

TRef<THintWindow> shown;  // one reason at a time; it goes with its field

// The reason stands above the field, since lists open below it and most buttons stand there. In a field of several
// lines it stands below the line that is written.
void ShowReason(TWinControl& field, const std::string& reason) {
  HideReason();
  THintWindow& hint = *new THintWindow(&field);
  shown = &hint;
  TTextState state;
  const bool lines = field.TextState(state) && field.Height() > 3 * state.CaretRect.Height();
  const TRect size = hint.CalcHintRect(std::min(Screen().Width() / 2, 400), reason);
  const int top = lines ? state.CaretRect.Bottom + 2 : -size.Height() - 2;
  hint.ActivateHint(size.Moved(field.ClientToScreen({0, top})), reason);
  TellNotice(reason);
  TTimer& timer = *new TTimer(&hint);
  timer.SetInterval(ReasonTime);
  timer.OnTimer = [&hint, &timer](TObject*) { timer.SetEnabled(false), hint.HideHint(); };
}

}  // namespace

void RefuseInput(TWinControl& field, const std::string& reason) {
  Beep();
  if (field.Showing()) ShowReason(field, reason.substr(0, MostText));
}

void HideReason() {
  if (shown) shown->Free();
}

void HideLostReason() {
  const auto* field = shown ? dynamic_cast<const TControl*>(shown->Owner()) : nullptr;
  if (field && !field->Showing()) HideReason();
}

void RefuseForeignText(TWinControl& field) {
  RefuseInput(field, "Only Western European letters and signs can be kept here.");
}

std::string WhyNotLonger(int most) {
  return most == 1 ? "Only one character fits here." : Format("No more than %d characters fit here.", most);
}

bool TextsFit(TWinControl& form) {
  if (auto* field = dynamic_cast<TValueField*>(&form); field && form.CanFocus()) {
    field->EndTyping();
    if (const std::string misfit = field->WhyMisfit(); !misfit.empty()) {
      form.SetFocus();
      RefuseInput(form, misfit);
      return false;
    }
  }
  for (const TRef<TControl>& one : RefsTo(form.Controls()))
    if (auto* inner = dynamic_cast<TWinControl*>(one.Get()); inner && !TextsFit(*inner)) return false;
  return true;
}
