// Typing in a lookup combo, and its keys.
#include "controls/edit/lookup_combo.h"

#include "controls/services/component_places.h"
#include "controls/services/field_texts.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"

namespace {

constexpr int UsualDelay = 200;  // milliseconds

}  // namespace

// --- Typing -------------------------------------------------------------------------------------------------

// The field that people read; its name is known while the table is still closed, too.
std::string TwwDBCustomLookupCombo::DisplayFieldName() const {
  if (const TField* display = list_.DisplayField()) return display->FieldName();
  return std::string(list_.Selected().Count() > 0 ? Split(list_.Selected()[0], '\t')[0] : Split(LookupField(), ';')[0]);
}

void TwwDBCustomLookupCombo::SearchTypedText() {
  search_timer_.SetEnabled(false);
  if (text_state_ != ltTyped) return;
  text_state_ = ltUnknown;
  std::string text(Trim(Text()));
  const TField* display = list_.DisplayField();
  if (display && display->Size() > 0) text = text.substr(0, static_cast<std::size_t>(display->Size()));  // as kept
  const int length = static_cast<int>(text.size());
  const bool completes = show_match_text_ && !erasing_ && CaretPos() == length;
  const auto [record, known] = search_.Read(text, completes);
  if (known && completes && record.Display.size() > text.size()) {
    PutText(record.Display);
    SetSelection(static_cast<int>(record.Display.size()), length);
  }
  if (!known && !InList()) ReturnToPlace();  // "Star" was found on the way to "Starlihgt", who is nobody
  if (known && text_state_ != ltTyped) text_state_ = ltKnown;  // a handler may have typed on
  list_.SetChosen(record);
  list_.TellChosen();
}

void TwwDBCustomLookupCombo::Change() {
  const bool typed = Modified() && !placing_;
  inherited::Change();
  if (typed) TextTyped();
}

void TwwDBCustomLookupCombo::TextTyped() {
  if (!IsTyped() && !IsDroppedDown()) value_.Place = PlaceNow();
  const bool stays = IsDroppedDown() && erasing_ && !Text().empty() && !Options().Has(loSearchOnBackspace);
  const bool leads = stays && text_state_ == ltKnown && !TakesAnyText();  // the marked record begins with what is left
  text_state_ = leads ? ltKnown : ltTyped;
  if (stays) return;
  const bool searches = !Text().empty() && (auto_drop_down_ || show_match_text_);
  if (IsDroppedDown() || (!DataSource() && !searches)) {  // the list and the value follow when the typing pauses
    search_timer_.SetInterval(search_delay_ ? search_delay_ : UsualDelay);
    search_timer_.SetEnabled(true);
    search_timer_.Restart();
  } else if (!Text().empty() && auto_drop_down_ && LookupTable()) {
    DropDown();
  } else if (!Text().empty() && show_match_text_) {
    SearchTypedText();
  }
}

void TwwDBCustomLookupCombo::ForgetTyping() {
  search_timer_.SetEnabled(false);
  text_state_ = ltChosen;
}

// True: there is a choice now. A record on which the table only happened to stand is none.
bool TwwDBCustomLookupCombo::AskNotInList(const std::string& text) {
  const TwwLookupRecord before = list_.ActiveRecord();
  bool accept = true;
  OnNotInList(this, LookupTable(), text, accept);
  if (!accept) return false;
  const bool added = list_.DisplayField() && SearchLookupTable(text, DisplayFieldName(), mtExactMatch, false);
  const TwwLookupRecord now = list_.ActiveRecord();
  if (added || (!TakesAnyText() && now != before && !now.Keys[0].empty()))
    list_.SetChosen(now);
  else if (TakesAnyText() || !DataSource())
    list_.SetChosen(TakesAnyText() ? TwwLookupRecord{{text}, text} : TwwLookupRecord{{}, text});
  else
    return false;
  return true;
}

// What was typed becomes the record that it names. A text that names none stays, without a value. False: the program
// has refused it, and the record before is back.
bool TwwDBCustomLookupCombo::TakeTyped() {
  if (!IsTyped()) return true;
  SearchTypedText();
  const std::string text = Text();
  const bool known = text_state_ == ltKnown;
  ForgetTyping();
  search_.ShowAllRecords();
  if (known || (!text.empty() && OnNotInList && AskNotInList(text))) {
    PutText(list_.Chosen().Display);
  } else if (text.empty() || OnNotInList) {
    Restore();
    return text.empty();
  } else {
    text_state_ = ltRefused;
    ReturnToPlace();
  }
  return true;
}

std::string TwwDBCustomLookupCombo::WhyMisfit() const { return NotListed().empty() ? "" : WhyNotListed(Text()); }

// --- Keys ---------------------------------------------------------------------------------------------------

bool TwwDBCustomLookupCombo::ChildKey(int key, TShiftState shift) {
  if (key == VK_TAB) CloseUp(true);
  if (MayPressButton(key, shift) && !DataSource()) SearchTypedText();
  return Is(csDestroying) || inherited::ChildKey(key, shift);
}

// OnKeyDown hears of every key first, also of those that open and close the list.
void TwwDBCustomLookupCombo::KeyDown(int& key, TShiftState shift) {
  erasing_ = key == VK_BACK || key == VK_DELETE;
  const bool clears = erasing_ && style_ == csDropDownList && !IsDroppedDown();
  if (clears && !allow_clear_key_) key = 0;
  if (key) TwwDBCustomEdit::KeyDown(key, shift);
  if (!key || Is(csDestroying)) return;
  if (clears) {
    key = 0;
    if (!Text().empty() && !ReadOnly()) Take({});
    return;
  }
  const bool page = key == VK_PRIOR || key == VK_NEXT, arrow = key == VK_UP || key == VK_DOWN;
  if (page && shift.Has(ssAlt) && !IsDroppedDown()) {  // as Alt and the arrows
    key = 0;
    return DropDown();
  }
  // Enter takes the marked row in place of a refused text, which stays when the list is only looked at.
  const bool takes_marked = key == VK_RETURN && IsDroppedDown() && !GetLookupValue().empty();
  if (takes_marked && text_state_ == ltRefused) text_state_ = ltChosen;
  HandleDropDownKeys(key, shift);
  const bool plain = (shift * TShiftState{ssAlt, ssCtrl}).Empty();
  if (plain && (page || arrow) && IsDroppedDown()) GoOn(std::exchange(key, 0));
}

// From the record that is marked or was typed last.
void TwwDBCustomLookupCombo::GoOn(int key) {
  SearchTypedText();
  list_.HandleKey(key);
}

void TwwDBCustomLookupCombo::KeyPress(char& key) {
  if (IsTextCharacter(key)) erasing_ = false;
  if (!IsTextCharacter(key) || (IsTextEditable() && (DataSource() || !ReadOnly()))) return inherited::KeyPress(key);
  // A combo that only chooses: a letter may open its list, but is no text.
  TWinControl::KeyPress(key);
  const bool typed = IsTextCharacter(key) && !IsDroppedDown();
  key = 0;
  if (typed) auto_drop_down_ ? DropDown() : RefuseText();
}

void TwwDBCustomLookupCombo::RefuseText() {
  if (CanChoose()) RefuseInput(*this, "Choose from the list: Alt and Down open it.");
}

// --- Clipboard ----------------------------------------------------------------------------------------------

void TwwDBCustomLookupCombo::DoCut() {
  if (style_ != csDropDownList || IsDroppedDown()) return inherited::DoCut();
  if (!allow_clear_key_) return RefuseText();
  if (ReadOnly() || Text().empty() || SelText() != Text()) return;
  CopyToClipboard();
  Take({});
}

void TwwDBCustomLookupCombo::DoPaste() { CanTypeText() ? inherited::DoPaste() : RefuseText(); }

// Half-typed texts are no steps of a combo that only chooses.
void TwwDBCustomLookupCombo::DoUndo() {
  if (CanTypeText()) return inherited::DoUndo();
  if (Modified()) Reset();
}
