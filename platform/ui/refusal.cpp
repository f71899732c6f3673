#include "platform/ui/refusal.h"

#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/hint.h"
#include "platform/ui/message.h"
#include "platform/ui/notice.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"

namespace {

constexpr int ReasonTime = 4000;  // milliseconds
constexpr const char* ForeignText = "Only Western European letters and signs can be kept here.";

struct TRefusal {
  TRef<TWinControl> Field;
  std::string Reason;
  bool InRun = false;     // it came with a character, and nothing but characters has come since
  bool StopsRun = false;  // they are refused as well
  bool CutShort = false;  // they were
  std::string Rest;       // the text without them
  bool Begun = false;     // which she had typed: nothing was marked
  bool Passed = false;    // the last key has only gone on from there
  bool Replaced = false;  // another value than what she had typed or pasted stands there
};

std::string TextOf(TWinControl& field) {
  TTextState state;
  return field.TextState(state) ? state.Text : "";
}

// As its field is left, an old value may come back in place of what she typed: that has to be dealt with.
void TakeOldValue(TRefusal& one) {
  const std::string now = one.Field ? TextOf(*one.Field.Get()) : "";
  one.Replaced |= one.CutShort && (one.Begun || now != one.Rest);  // the old one may look like the rest
  one.Rest = now;
}

// A step or a choice from a list has put a value there since.
bool HoldsAnother(const TRefusal& one) {
  return (one.CutShort || one.Replaced) && one.Field && one.Field->Focused() && TextOf(*one.Field.Get()) != one.Rest;
}

bool HoldsValue(const TWinControl& field) {
  const auto* value = dynamic_cast<const TValueField*>(&field);
  return value && value->HoldsValue();
}

// A list that one searches by typing holds none.
bool HoldsText(TWinControl& field) {
  TTextState state;
  return field.TextState(state);
}

// What is left there is no value that anybody has typed. It goes when the field is left.
bool IsRest(const TRefusal& one) { return one.CutShort && one.Field && HoldsValue(*one.Field.Get()); }

bool IsCharacterKey(const TInput& input) {
  const int key = input.Key;
  if (input.Shift.Has(ssCtrl) || input.Shift.Has(ssAlt)) return false;
  return key == VK_SHIFT || key == VK_SPACE || (key >= '0' && key <= 'Z') || (key >= VK_NUMPAD0 && key < VK_F1) ||
         key >= 0xBA;
}

// Where the caret cannot go on, nobody has gone back; a grid even leaves the cell. A value has one line.
bool MovesNoCaret(TWinControl& field, int key) {
  TTextState state;
  if (!field.TextState(state) || state.Caret != state.Anchor) return false;
  if (key == VK_UP || key == VK_DOWN) return HoldsValue(field);
  return key == VK_RIGHT ? state.Caret == static_cast<int>(state.Text.size()) : key != VK_END && state.Caret == 0;
}

// With these one works on a field; the others leave it or its dialog. A value tells itself when Escape takes it back: a
// dialog may only ask whether to save.
bool IsCorrectingKey(const TInput& input) {
  const int key = input.Key;
  if (input.Shift.Has(ssCtrl)) return key >= 'A' && key <= 'Z' && key != 'S';  // that one saves
  return key == VK_BACK || key == VK_DELETE || (key == VK_ESCAPE && !HoldsValue(*input.Target)) ||
         (key >= VK_END && key <= VK_DOWN && !MovesNoCaret(*input.Target, key));
}

bool CoversButton(const TRect& screen, const TControl& around) {
  if (!around.Visible()) return false;
  const TRect place = TRect::Of(0, 0, around.Width(), around.Height());
  const bool pressed = around.Role() == rlButton || around.Role() == rlCheckBox;
  if (pressed && !(place.Moved(around.ClientToScreen({0, 0})) * screen).Empty()) return true;
  const auto* window = dynamic_cast<const TWinControl*>(&around);
  return window && std::any_of(window->Controls().begin(), window->Controls().end(),
                               [&](auto* child) { return CoversButton(screen, *child); });
}

bool CoversList(const TRect& screen) {
  const auto& windows = TWindow::Stack();
  return std::any_of(windows.begin(), windows.end(), [&](auto* one) {
    const TWinControl& root = one->Root();
    return one->Floating() && !root.LetsMouseThrough() && !(root.BoundsRect() * screen).Empty();
  });
}

// Below the line that is typed, or above the field where an open list, a button or a check box stands there: it may be
// what the user looks for next.
TRect PlaceOf(const TRect& reason, TWinControl& field) {
  TTextState state;
  const bool lines = field.TextState(state) && field.Height() > 3 * state.CaretRect.Height();
  const int below = (lines ? state.CaretRect.Bottom : field.Height()) + 2, above = -reason.Height() - 2;
  const TRect usual = reason.Moved(field.ClientToScreen({0, below})),
              other = reason.Moved(field.ClientToScreen({0, above}));
  const TControl* form = TopForm(&field);
  return form && (CoversList(usual) || (CoversButton(usual, *form) && !CoversButton(other, *form))) ? other : usual;
}

// A text that was pasted stands in some reasons.
std::string Shortened(const std::string& reason) {
  constexpr std::size_t most = 200, end = 60;
  return reason.size() <= most ? reason : reason.substr(0, most - end) + "..." + reason.substr(reason.size() - end);
}

// What has not been dealt with yet. One reason shows at a time.
class TRefusals : public TComponent, public TInputObserver {
 public:
  TRefusals() : TComponent(nullptr) {
    timer_.SetEnabled(false);
    timer_.SetInterval(ReasonTime);
    timer_.OnTimer = [this](TObject*) {
      unseen_ = 0;  // whoever looks by now sees what the field holds
      Hide();
    };
    AddInputObserver(this, orMenu);
  }

  void Note(TWinControl& field, const std::string& reason, bool stops_run, bool pasted = false, bool beeps = true) {
    if (beeps) Beep();
    if (reason.empty() || !field.Focused()) return;
    const bool again = std::ranges::any_of(open_, [&](auto& one) { return one.Field.Get() == &field && one.Replaced; });
    Forget(field);
    unseen_ = typing_ && stops_run && (HoldsValue(field) || !HoldsText(field));
    unseen_in_ = &field;
    const bool stops = typing_ && stops_run;
    TTextState text;
    const bool begun = stops && HoldsValue(field) && field.TextState(text) && text.Caret == text.Anchor;
    open_.push_back({&field, Shortened(reason), typing_, stops, stops, TextOf(field), begun, false, pasted || again});
    Show(field, open_.back().Reason);
  }

  void Type(TWinControl& field, const std::function<void()>& type, bool digit) {
    const auto last = std::find_if(open_.begin(), open_.end(), [&](auto& one) { return one.Field.Get() == &field; });
    if (last != open_.end() && last->StopsRun) {
      Beep();
      last->Replaced |= digit && unseen_ == 1;  // "w2" is a number with a slip, and no word
      if (unseen_ > 0) ++unseen_;
      return Show(field, last->Reason + "\nPress Backspace or an arrow key to type on.");
    }
    const TRef<TWinControl> typed_in(&field);
    const bool anew = last != open_.end() && !last->InRun;
    unseen_ = 0;
    {
      const TMeanwhile typing(typing_, true);
      type();
    }
    const auto refused = [&](auto& one) { return one.Field.Get() == &field && one.InRun; };
    if (anew && typed_in && std::ranges::none_of(open_, refused)) Forget(field);
  }

  std::string ToTell(TWinControl& dialog) {
    // A button may have led back already: to do so again would pass that one over.
    if (!shown_.Field || !dialog.ContainsControl(shown_.Field.Get())) Return(dialog);
    const TRefusal shown = std::exchange(shown_, {});
    return shown.Field && dialog.ContainsControl(shown.Field.Get()) ? shown.Reason : "";
  }

  bool Return(TWinControl& dialog) {
    const auto first = std::find_if(open_.begin(), open_.end(), [&](auto& one) {
      return one.Field && dialog.ContainsControl(one.Field.Get()) && one.Field->CanFocus();
    });
    if (first == open_.end()) return false;
    TRefusal refusal = *first;
    open_.erase(first);
    led_back_ = true;
    refusal.Field->SetFocus();
    TakeOldValue(refusal);
    std::string reason = refusal.Reason;
    if (refusal.Replaced && refusal.Field && HoldsValue(*refusal.Field.Get())) {
      reason += "\nPlease type it again.";  // what stands there may look right
      refusal.InRun = refusal.StopsRun = false;
      open_.insert(open_.begin(), refusal);
    }
    // A text that has lost a sign is written on: marked, it would go with the next letter.
    if (TWinControl* text = refusal.Field.Get();
        text && refusal.Reason == ForeignText && !HoldsValue(*text) && GetProperty(*text, "AutoSelect").AsInteger) {
      TMessage to_end{TMessage::KeyDown};
      to_end.Key = VK_END;
      text->Perform(to_end);
    }
    if (refusal.Field) Show(*refusal.Field.Get(), reason);
    shown_ = refusal;
    return true;
  }

  bool IsCutShort(const TWinControl& field) const {
    return std::any_of(open_.begin(), open_.end(),
                       [&](auto& one) { return one.Field.Get() == &field && one.CutShort && !HoldsAnother(one); });
  }

  void Forget(const TControl& control) {
    unseen_ = 0;
    const auto* around = dynamic_cast<const TWinControl*>(&control);
    if (!around) return;
    std::erase_if(open_, [&](auto& one) { return !one.Field || around->ContainsControl(one.Field.Get()); });
    if (!around->ContainsControl(shown_at_)) return;
    // The editor of a grid's cell goes as it is left: then the reason stays with the grid.
    TWinControl* grid = shown_at_ == around && !around->Visible() ? around->Parent() : nullptr;
    if (!grid || !grid->TabStop() || !grid->Showing()) return Hide();
    shown_at_ = grid;
    grid->FreeNotification(this);
  }

  bool Observe(const TInput& input) override {
    if (input.Kind == ikMouseUp || input.Kind == ikKeyUp) return false;
    if (input.Kind != ikMouseMove) typing_ = false;  // the letter before has opened the window that this is for
    // The first press of a double click has led back to a field: the second would take what nobody has typed there.
    if (input.Kind != ikMouseMove && std::exchange(led_back_, false) && input.Shift.Has(ssDouble)) return true;
    const bool key = input.Kind == ikKeyDown;
    const bool goes_back = input.Kind == ikMouseDown && input.Target->Role() != rlButton;
    if (goes_back || (key && (IsCharacterKey(input) || IsCorrectingKey(input)))) shown_ = {};
    const bool in_run = std::any_of(open_.begin(), open_.end(), [](auto& one) { return one.InRun; });
    if (key && in_run && IsCharacterKey(input)) return false;
    // A moving mouse is on its way to something that may lie below; a hand that trembles is not.
    const TPoint moved = input.Screen - mouse_;
    if (input.Kind != ikMouseMove || std::abs(moved.X) > 15 || std::abs(moved.Y) > 15) Hide();
    if (!key && input.Kind != ikMouseDown) return false;
    const bool takes_back = TakesBack(input);
    for (TRefusal& one : open_) {
      one.InRun = one.StopsRun = false;
      if (std::exchange(one.Passed, false) && one.Field) one.Rest = TextOf(*one.Field.Get());
      if (one.Field && !one.Field->Focused()) TakeOldValue(one), one.Passed = key;
    }
    std::erase_if(open_, HoldsAnother);
    if (open_.empty()) return takes_back;
    const bool corrects = !key || IsCorrectingKey(input);
    std::erase_if(open_, [&](TRefusal& one) {
      if (one.Field.Get() != input.Target) return false;
      one.Passed = IsRest(one) && key && input.Key == VK_RIGHT;
      return corrects && !one.Passed && !(one.Replaced && unseen_ > 0);
    });
    for (const TRefusal& one : open_)
      if (IsRest(one) && one.Field->Focused())
        Post(one.Field.Get(), [this, field = one.Field.Get()] { Remind(*field); });
    return takes_back;
  }

  void Notification(TComponent* component, TOperation operation) override {
    TComponent::Notification(component, operation);
    if (operation == opRemove && component == shown_at_) Hide();
  }

 private:
  // A hand that has slipped presses Backspace once for each wrong sign, also for those that were refused and never came
  // into the field. "12.x", Backspace, "50" is 12.50, and not 1250.
  bool TakesBack(const TInput& input) {
    const bool back = input.Kind == ikKeyDown && input.Key == VK_BACK && input.Shift.Empty() && unseen_ > 0 &&
                      input.Target == unseen_in_;
    unseen_ = back ? unseen_ - 1 : 0;
    const auto* value = back ? dynamic_cast<const TValueField*>(input.Target) : nullptr;
    return back && (unseen_ > 0 || (value && !value->TakesRefusedBack()));  // a list takes it back itself
  }

  // A rest has gone since its field was left: the reason shows once more, but on the way to a button, which leads back.
  void Remind(TWinControl& field) {
    const TWinControl* now = Screen().ActiveControl();
    if (!now || now->Role() == rlButton || now == &field || TopForm(now) != TopForm(&field) || shown_at_) return;
    for (const TRefusal& one : std::vector(open_))
      if (one.Field.Get() == &field && IsRest(one)) Show(field, one.Reason);
  }

  void Show(TWinControl& field, const std::string& reason) {
    const TRect size = window_.CalcHintRect(std::min(Screen().Width() / 2, 400), reason);
    window_.ActivateHint(PlaceOf(size, field), reason);
    TellNotice(reason);
    shown_at_ = &field;
    field.FreeNotification(this);
    mouse_ = CursorPos();
    timer_.SetEnabled(true);
  }

  void Hide() {
    if (!std::exchange(shown_at_, nullptr)) return;
    timer_.SetEnabled(false);
    window_.HideHint();
  }

  std::vector<TRefusal> open_;
  TRefusal shown_;  // a button has led back to it, and nothing was typed since
  THintWindow window_{nullptr};
  TWinControl* shown_at_ = nullptr;
  TPoint mouse_;
  TTimer timer_{nullptr};
  bool typing_ = false, led_back_ = false;
  int unseen_ = 0;                          // characters that were refused since the last one that was taken
  const TWinControl* unseen_in_ = nullptr;  // only compared
};

TRefusals* refusals = nullptr;  // from the first character or refusal on

TRefusals& Refusals() { return *(refusals ? refusals : refusals = new TRefusals); }

}  // namespace

void RefuseInput(TWinControl& field, const std::string& reason) { Refusals().Note(field, reason, true); }
void RefuseValue(TWinControl& field, const std::string& reason) { Refusals().Note(field, reason, true, true); }
void RefusePaste(TWinControl& field, const std::string& reason) {
  const std::u16string pasted = ClipboardWideText();
  const auto* value = dynamic_cast<const TValueField*>(&field);
  const bool number = HoldsValue(field) && !value->IsTyped() &&
                      std::ranges::any_of(pasted, [](char16_t c) { return c >= '0' && c <= '9'; });
  Refusals().Note(field, reason, true, number);
}
void NoteCorrection(TWinControl& field, const std::string& reason) { Refusals().Note(field, reason, false); }
void NoteQuietly(TWinControl& field, const std::string& remark) { Refusals().Note(field, remark, false, false, false); }

void RefuseForeignText(TWinControl& field) {
  Refusals().Note(field, ForeignText, HoldsValue(field) || !HoldsText(field));
}

bool IsCutShort(const TWinControl& field) { return refusals && refusals->IsCutShort(field); }

std::string RefusalToTell(TWinControl& dialog) { return refusals ? refusals->ToTell(dialog) : ""; }
bool ReturnToRefusal(TWinControl& dialog) { return refusals && refusals->Return(dialog); }
void TypeUnlessRefused(TWinControl& field, const std::function<void()>& type, bool digit) {
  Refusals().Type(field, type, digit);
}

void ForgetRefusals(const TControl& control) {
  if (refusals) refusals->Forget(control);
}
