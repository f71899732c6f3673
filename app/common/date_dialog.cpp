#include "app/common/date_dialog.h"

#include <algorithm>
#include <regex>

#include "app/common/message_box.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/date_time_picker.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/message.h"
#include "platform/ui/refusal.h"

PUBLISHED(TDateDialog) {
  COMPONENT(DateEdit);
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  HANDLER(OkBtnClick);
}

namespace {

// "June 21" and "Sunday 6/21" are no stories.
bool MayBeDay(const std::string& words) {
  const auto begins = [begun = LowerCase(Trim(words))](auto& name) { return LowerCase(name).starts_with(begun); };
  return std::ranges::any_of(Locale().LongMonthNames, begins) || std::ranges::any_of(Locale().LongDayNames, begins);
}

}  // namespace

bool TDateDialog::Choose(TDateTime& date) {
  constexpr int weeks = 60;  // days
  DateEdit->SetLooksBack(weeks);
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
    if (only_letters_) ForgetRefusals(*DateEdit);  // the day that shows holds
    words_ = std::exchange(key, '\0');
    GoOn();
  };
  if (ShowModal() != mrOk) return false;
  date = DateEdit->Date();
  TypeLater(for_next_);
  return true;
}

// Alt+S behind a story, or Alt+A behind a show's name: she believes that the day is in, and nobody has got them.
bool TDateDialog::DialogChar(char letter) {
  if (inherited::DialogChar(letter)) return true;
  if (IsDigit(letter)) return TypeCharacter(*DateEdit, letter), true;  // Alt was still down behind New
  const std::string refused = RefusalToTell(*this);
  if (!refused.empty()) Tell(refused);
  return !refused.empty();
}

// One letter may be a slip: the next digit is refused with it.
void TDateDialog::DateEditKeyPress(char& key) {
  // One digit is no year: "12/27" and "3rd place" are no day of 2003.
  static const std::regex day_typed(
      "[0-9]{1,2}[-./][0-9]{1,2}([-./][0-9]{2}|[^0-9]+[0-9]{4})?[^0-9]*|[0-9]{4}([-./][0-9]{1,2}){2}[^0-9]*");
  static const std::regex all_typed("[0-9]+[-./][0-9]+[-./][0-9]{2,}");
  constexpr const char* reason = "Only digits fit here.";
  const bool marked = DateEdit->SelLength() == static_cast<int>(DateEdit->Text().size());
  const TDateTime day = DateEdit->Date();
  if (marked || DateEdit->ComesBack()) {  // another one stands there: a refused one has gone, or the calendar had it
    typed_.clear();
    if (!only_letters_ || day != day_) words_.clear();
  }
  if (key == VK_BACK && !words_.empty()) return words_.pop_back(), void(key = 0);  // the slip, and no digit
  const unsigned char c = key;
  const bool of_date = std::string_view("0123456789-./").find(key) != std::string_view::npos;
  const bool writes = std::isalpha(c) || c >= 0xC0 || (c >= ' ' && !of_date && !words_.empty());
  if (!writes) {
    only_letters_ = false;
    typed_ = c < ' ' ? "" : typed_ + key;
    if (!std::exchange(words_, "").empty() && c > ' ') key = 0, RefuseValue(*DateEdit, reason);
    return;
  }
  if (!only_letters_ && !std::regex_match(typed_, day_typed)) return;
  if (words_.empty()) day_ = day;
  words_ += key;
  if (words_.size() < 2 && std::regex_match(typed_, all_typed)) return;  // the field passes it over
  key = 0;
  if (words_.size() < 2 || (only_letters_ && MayBeDay(words_))) return NoteCorrection(*DateEdit, reason);
  ForgetRefusals(*DateEdit);
  GoOn();
}

void TDateDialog::GoOn() {
  for_next_ = std::exchange(words_, "");
  OkBtn->Click();
  if (ModalResult() != mrOk) for_next_.clear();
}
