// What keys do in a lookup combo, and how it finds the record that is typed.
#include "controls/edit/lookup_combo.h"

#include "controls/services/component_places.h"
#include "controls/services/field_texts.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"

namespace {

constexpr int UsualDelay = 200;  // milliseconds

}  // namespace

// --- Searching ----------------------------------------------------------------------------------------------

// The field that people read; its name is known while the table is still closed, too.
std::string TwwDBCustomLookupCombo::DisplayFieldName() const {
  if (const TField* display = list_.DisplayField()) return display->FieldName();
  return std::string(list_.Selected().Count() > 0 ? Split(list_.Selected()[0], '\t')[0] : Split(LookupField(), ';')[0]);
}

// The record of that name, or where it may be unfinished, the first one that begins so.
bool TwwDBCustomLookupCombo::FindTyped(const std::string& text, TwwLookupRecord& record) {
  if (text.empty() || (!search_options_.Has(ssoEnabled) && !OnPerformCustomSearch)) return false;
  const std::string name = DisplayFieldName();
  // A better one may stand behind the first that was found, unless the names are in order.
  const auto take_better = [&] {
    if (OnPerformCustomSearch || search_.IsInOrderOf(name)) return;
    if (SearchLookupTable(text, name, mtExactMatch, false)) record = list_.ActiveRecord();
  };
  if (SameText(text, saved_.Display)) {  // others may have the same name
    record = saved_;
    list_.SetChosen(record);
    list_.LocateLookupRecord();
  } else {
    const bool unfinished = IsDroppedDown() || opening_ || auto_drop_down_ || show_match_text_;
    if (!SearchLookupTable(text, name, unfinished ? mtPartialMatchStart : mtExactMatch, false)) return false;
    record = list_.ActiveRecord();
    if (unfinished && !SameText(record.Display, text)) take_better();  // "Star" is Star, not Starlight before it
  }
  if (record.Display == text || !SameText(record.Display, text)) return true;
  const TMeanwhile as_written(search_options_, TwwSeqSearchOptions{ssoEnabled, ssoCaseSensitive});
  take_better();  // "Pole bending" is not Pole Bending where the list has both
  return true;
}

void TwwDBCustomLookupCombo::SearchTypedText() {
  search_timer_.SetEnabled(false);
  if (text_state_ != ltTyped) return;
  text_state_ = ltUnknown;
  const TField* display = list_.DisplayField();
  const bool limited = display && display->Size() > 0;  // the table has kept no more of it
  const std::string text(
      Trim(Text()).substr(0, limited ? static_cast<std::size_t>(display->Size()) : std::string::npos));
  if (text.empty()) search_.ShowAllRecords();
  TwwLookupRecord record;
  bool found = FindTyped(text, record);
  const bool completes = found && show_match_text_ && !erasing_ && CaretPos() == static_cast<int>(text.size());
  if (completes && record.Display.size() > text.size()) {
    PutText(record.Display);
    SetSelection(static_cast<int>(record.Display.size()), static_cast<int>(text.size()));
  } else if (TakesAnyText() && !SameText(record.Display, text)) {
    record = {{text}, text};  // the list only shows what is near
    found = false;
  } else if (!found && !(text.empty() && MayBeEmpty())) {
    record = saved_;
    // "Star" was found on the way to "Starlihgt", who is nobody.
    if (!IsDroppedDown() && !opening_) search_.ReturnToPlace(), search_.RememberPlace();
  }
  if (found && text_state_ != ltTyped) text_state_ = ltFound;  // a handler may have typed on
  list_.SetChosen(record);
  list_.TellChosen();
}

// --- Typing -------------------------------------------------------------------------------------------------

void TwwDBCustomLookupCombo::Change() {
  const bool typed = Modified() && !placing_;
  inherited::Change();
  if (typed) TextTyped();
}

void TwwDBCustomLookupCombo::TextTyped() {
  search_.RememberPlace();
  const bool stays = IsDroppedDown() && erasing_ && !Text().empty() && !Options().Has(loSearchOnBackspace);
  const bool leads = stays && text_state_ == ltFound && !TakesAnyText();  // the marked record begins with what is left
  text_state_ = leads ? ltFound : ltTyped;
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
  {
    const TMeanwhile asking(in_dialog_, true);
    OnNotInList(this, LookupTable(), text, accept);
  }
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
  const bool known = text.empty() ? MayBeEmpty() : text_state_ == ltFound || (TakesAnyText() && !OnNotInList);
  ForgetTyping();
  search_.ShowAllRecords();
  if (known || (!text.empty() && OnNotInList && AskNotInList(text))) {
    PutText(list_.Chosen().Display);
  } else if (text.empty() || OnNotInList) {
    Restore();
    return text.empty();
  } else {
    text_state_ = ltRefused;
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

void TwwDBCustomLookupCombo::KeyDown(int& key, TShiftState shift) {
  const bool plain = (shift * TShiftState{ssAlt, ssCtrl}).Empty(), list_only = style_ == csDropDownList;
  if (shift.Has(ssAlt) && (key == VK_PRIOR || key == VK_NEXT) && !IsDroppedDown()) {  // as Alt and the arrows
    key = 0;
    return DropDown();
  }
  erasing_ = key == VK_BACK || key == VK_DELETE;
  if (erasing_ && list_only && !IsDroppedDown() && !allow_clear_key_) {
    key = 0;
    return;
  }
  // Enter takes the marked row in place of a refused text, which stays when the list is only looked at.
  const bool takes_marked = key == VK_RETURN && IsDroppedDown() && !GetLookupValue().empty();
  if (takes_marked && text_state_ == ltRefused) text_state_ = ltChosen;
  inherited::KeyDown(key, shift);
  if (erasing_ && key && list_only && !IsDroppedDown()) {
    key = 0;
    if (!Text().empty() && !ReadOnly()) Take({});
    return;
  }
  const bool moves = key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT;
  if (plain && moves && IsDroppedDown()) GoOn(std::exchange(key, 0));
}

// From the record that is marked or was typed last.
void TwwDBCustomLookupCombo::GoOn(int key) {
  search_.RememberPlace();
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
