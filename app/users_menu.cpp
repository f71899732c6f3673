#include "app/users_menu.h"

#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"

PUBLISHED(TUsersMenu) {}

namespace {

// Keys tell nothing else of a name.
bool IsLetterOrDigit(int key) { return (key >= 'A' && key <= 'Z') || (key >= '0' && key <= '9'); }

// A letter with an accent comes as the plain one or, where it has a key of its own, not at all.
bool BeginsWith(const TCoolItem& rider, std::string_view typed) {
  for (const char c : UpperCase(StripHotkey(rider.Caption()))) {
    if (typed.empty()) break;
    if (c == typed[0] || PlainLetter(c) == typed[0])
      typed.remove_prefix(1);
    else if (IsLetterOrDigit(c))
      return false;
  }
  return typed.empty();
}

}  // namespace

bool TUsersMenu::HandleInput(const TInput& input) {
  const bool alt = input.Key == VK_MENU || input.Shift == TShiftState{ssAlt};
  if (!Shown()) typed_.clear();
  if (!Shown() || input.Kind != ikKeyDown || !alt || !ListensToKeys(input)) return inherited::HandleInput(input);
  if (input.Key == VK_MENU) return false;  // the letter is still to come
  const auto items = Items();
  const auto is_meant = [&](const TCoolItem* item) { return IsAccel(static_cast<char>(input.Key), item->Caption()); };
  const bool found = !std::exchange(typed_, {}).empty() && GetSelectedItem();
  if (IsLetterOrDigit(input.Key) && std::ranges::any_of(items, is_meant)) return ClickAccelerators(input.Key), true;
  if (found) inherited::KeyAction(VK_RETURN, {});  // or she would write into the book that is still open
  return inherited::HandleInput(input);
}

void TUsersMenu::KeyAction(int key, TShiftState shift) {
  if (key == VK_UP || key == VK_DOWN || key == VK_RETURN) typed_.clear();  // also where it has found nobody
  if (IsLetterOrDigit(key))
    typed_ += static_cast<char>(key);
  else if (key == VK_BACK && !typed_.empty())
    typed_.pop_back();
  else
    return inherited::KeyAction(key, shift);
  SelectAll(false);
  for (TCoolItem* item : Items())
    if (!typed_.empty() && item->RadioItem() && BeginsWith(*item, typed_) && item->SelectByKey(0)) return;
}
