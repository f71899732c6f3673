#include "app/common/date_dialog.h"

#include <regex>

#include "controls/chrome/focus_image.h"
#include "controls/edit/date_time_picker.h"
#include "platform/core/published.h"
#include "platform/ui/message.h"
#include "platform/ui/refusal.h"

PUBLISHED(TDateDialog) {
  COMPONENT(DateEdit);
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  HANDLER(OkBtnClick);
}

bool TDateDialog::Choose(TDateTime& date) {
  DateEdit->SetDate(date);
  DateEdit->OnKeyPress = [this](TObject*, char& key) { DateEditKeyPress(key); };
  OkBtn->OnKeyPress = [this](TObject*, char& key) {  // she has gone on from the date with Tab
    if (static_cast<unsigned char>(key) <= ' ') return;
    if (std::isdigit(key) && !typed_.empty() && typed_.size() <= 2) {  // "6", Tab, "15" is no story of June 30
      DateEdit->SetFocus();
      for (const char c : std::exchange(typed_, "") + '/' + std::exchange(key, '\0')) TypeCharacter(*DateEdit, c);
      return;
    }
    typed_.clear();
    words_ = std::exchange(key, '\0');
    GoOn();
  };
  if (ShowModal() != mrOk) return false;
  date = DateEdit->Date();
  if (words_.size() > 1 || typed_.empty()) TypeLater(words_);
  return true;
}

// One letter may be a slip: the next digit is refused with it.
void TDateDialog::DateEditKeyPress(char& key) {
  // One digit is no year: "12/27" and "3rd place" are no day of 2003.
  static const std::regex day_typed(
      "[0-9]{1,2}[-./][0-9]{1,2}([-./][0-9]{2}|[^0-9]+[0-9]{4})?[^0-9]*|[0-9]{4}([-./][0-9]{1,2}){2}[^0-9]*");
  static const std::regex all_typed("[0-9]+[-./][0-9]+[-./][0-9]{2,}");
  constexpr const char* reason = "Only digits fit here.";
  const unsigned char c = key;
  const bool writes = std::isalpha(c) || c >= 0xC0 || (c == ' ' && !words_.empty());
  if (!writes) {
    typed_ = c < ' ' ? "" : typed_ + key;
    if (!std::exchange(words_, "").empty() && c > ' ') key = 0, RefuseInput(*DateEdit, reason);
    return;
  }
  if (!std::regex_match(typed_, day_typed)) return;
  if (words_.empty()) day_ = DateEdit->Date();
  words_ += key;
  if (words_.size() < 2 && std::regex_match(typed_, all_typed)) return;  // the field passes it over
  key = 0;
  if (words_.size() < 2) return NoteCorrection(*DateEdit, reason);
  ForgetRefusals(*DateEdit);
  DateEdit->SetDate(day_);
  GoOn();
}

void TDateDialog::GoOn() {
  OkBtn->Click();
  if (ModalResult() != mrOk) words_.clear();
}
