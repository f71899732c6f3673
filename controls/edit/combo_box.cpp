/*
 * Keeps a combo box's text, its drop-down rows and its field in step. Items are turned into rows
 * only when needed, with history entries mixed in, and a row's text, not its index, links it to
 * the edit. What the user chooses by key, mouse or completion goes through SelectComboItem, which
 * begins the edit, while SetItemIndex and SetComboText set the text without beginning one.
 * DropDown records the text and its modified flag, and CloseUp either restores them or settles the
 * choice. The flags choosing_, typed_ and picked_ tell these paths who changed the text.
 */
#include "controls/edit/combo_box.h"

#include "controls/services/component_places.h"
#include "controls/services/field_texts.h"
#include "controls/services/painting_routines.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"

PUBLISHED(TwwPopupListbox) {}

PUBLISHED(TwwDBCustomComboBox) {
  PROPERTY(ButtonStyle, cbsDownArrow);
  PROPERTY(Style);
  PROPERTY(MapList);
  PROPERTY(AllowClearKey);
  PROPERTY(AutoDropDown, false);
  PROPERTY(ShowMatchText, false);
  PROPERTY(Column1Width, 0);
  PROPERTY(DisableDropDownList, false);
  PROPERTY(DropDownCount);
  PROPERTY(DropDownWidth, 0);
  OBJECT(HistoryList);
  PROPERTY(ItemHeight);
  OBJECT(Items);
  PROPERTY(Sorted);
  PROPERTY(ItemIndex, -1);
  PROPERTY(TwoColumnDisplay, false);
  EVENT(OnAddHistoryItem);
  EVENT(OnDropDown);
  EVENT(OnCloseUp);
  EVENT(OnDrawItem);
  EVENT(OnMeasureItem);
}

PUBLISHED(TwwDBComboBox) {}

namespace {

// The two parts of a line of Items. Without a tab there is only the first.
std::string First(const std::string& line) { return line.substr(0, line.find('\t')); }
std::string Second(const std::string& line) {
  const std::size_t tab = line.find('\t');
  return tab == line.npos ? "" : line.substr(tab + 1);
}

}  // namespace

// --- TwwPopupListbox ----------------------------------------------------------------------------------------

TwwPopupListbox::TwwPopupListbox(TwwDBCustomComboBox* combo) : TDropDownList(combo), combo_(*combo) {
  OnPick = [this] { combo_.PickRow(); };
}

// The rows hold only one part of a line, so the second column is looked up from the first. For
// "No\tFalse" a mapped list shows No, then False; an unmapped one shows False, then No.
void TwwPopupListbox::DrawItem(TCanvas& canvas, int index, const TRect& rect, bool selected) {
  if (combo_.OnDrawItem && combo_.IsOwnerDraw()) {
    const TOwnerDrawState state = selected ? TOwnerDrawState{odSelected} : TOwnerDrawState{};
    Quietly([&] { combo_.OnDrawItem(&combo_, canvas, index, rect, state); });
  } else if (combo_.TwoColumnDisplay()) {
    const std::string& item = Items()[index];
    const int middle = combo_.Column1Width() ? combo_.Column1Width() : ClientWidth() / 2;
    const std::string other = combo_.MapList() ? combo_.MapDisplayToValue(item) : combo_.ValueToDisplayText(item);
    const TTextFlags flags{tfSingleLine, tfVCenter, tfNoPrefix};
    DrawText(canvas, item, {rect.Left + 4, rect.Top, middle - 2, rect.Bottom}, flags);
    DrawText(canvas, other, {middle + 1, rect.Top, rect.Right, rect.Bottom}, flags);
  } else {
    inherited::DrawItem(canvas, index, rect, selected);
  }
  // Draws a line under the last of the newest entries: with 3 of them, under row 2.
  if (index + 1 == combo_.HistoryList().GetMRUCount())
    canvas.FillRect({rect.Left, rect.Bottom - 1, rect.Right, rect.Bottom}, clBtnShadow);
}

// --- Items --------------------------------------------------------------------------------------------------

TwwDBCustomComboBox::TwwDBCustomComboBox(TComponent* owner)
    : TwwDBCustomCombo(owner), list_(*new TwwPopupListbox(this)) {
  items_.SetDuplicates(dupAccept);
  items_.OnChange = {this, &TwwDBCustomComboBox::ItemsChanged};
  list_.OnClick = {this, &TwwDBCustomComboBox::ListClick};
  SetButtonStyle(cbsDownArrow);
  Button().ClicksOnPress = true;
}

TwwDBCustomComboBox::~TwwDBCustomComboBox() = default;

// The field may be one of the new lines.
void TwwDBCustomComboBox::ItemsChanged(TObject*) {
  // Only marks the rows as stale; BuildList loads them when they are next asked for.
  items_changed_ = true;
  // A mapped text depends on the lines, so it is fetched again, but not over an edit in progress.
  if (map_list_ && Field() && !Modified()) Link().Reset();
}

void TwwDBCustomComboBox::SetTwoColumnDisplay(bool value) {
  two_columns_ = value;
  ItemsChanged(nullptr);
}

// The rows hold the first part of a line with MapList and the second without it, so they must be
// loaded again.
void TwwDBCustomComboBox::SetMapList(bool value) {
  map_list_ = value;
  ItemsChanged(nullptr);
}

void TwwDBCustomComboBox::SetStyle(TComboBoxStyle style) {
  // The button is touched only when csSimple is entered or left; changes between other styles keep
  // its present setting.
  if (style == csSimple || style_ == csSimple) SetShowButton(style != csSimple);
  style_ = style;
  Invalidate();
}

// Compares without regard to case, and the first matching line wins. A text that is not listed
// becomes empty with MapList, but stays itself when there are merely two columns.
std::string TwwDBCustomComboBox::MapDisplayToValue(const std::string& display) const {
  if (!Paired()) return display;
  for (int i = 0; i < items_.Count(); ++i)
    if (SameText(First(items_[i]), display)) return Second(items_[i]);
  return map_list_ ? "" : display;
}

// Unlike the way back, this compares exactly: a stored "true" does not find "Yes\tTrue" and shows
// as empty.
std::string TwwDBCustomComboBox::ValueToDisplayText(const std::string& value) const {
  if (!Paired()) return value;
  for (int i = 0; i < items_.Count(); ++i)
    if (Second(items_[i]) == value) return First(items_[i]);
  return "";
}

bool TwwDBCustomComboBox::GetMappedDisplayText(const std::string& value, std::string& text) {
  if (map_list_) text = ValueToDisplayText(value);
  return map_list_;
}

std::string TwwDBCustomComboBox::GetFieldText() {
  // In csDropDown an emptied text is stored as empty, even if a line with an empty first part
  // would map it to something.
  return style_ == csDropDown && Text().empty() ? "" : MapDisplayToValue(Text());
}

void TwwDBCustomComboBox::BuildList() {
  if (items_changed_ || !list_.Count()) LoadListItems();
}

void TwwDBCustomComboBox::LoadListItems() {
  const TStringsUpdate update(list_.Items());
  // Sorting is off while the lines are added, so that without history row i is line i of Items.
  list_.SetSorted(false);
  list_.Items().Clear();
  for (int i = 0; i < items_.Count(); ++i) {
    const std::string& line = items_[i];
    const bool second = !map_list_ && line.find('\t') != line.npos;
    list_.Items().Add(second ? Second(line) : First(line));
  }
  items_changed_ = false;
  if (!history_.Enabled()) return;
  history_.LoadInto(list_.Items());
  if (Sorted()) list_.SetSorted(true);
  if (!history_.GetMRUCount()) return;
  // Must be off again before the newest entries go on top, or they would be sorted in among the
  // rest.
  list_.SetSorted(false);
  // The newest entry is the last one: from A, B, C with a count of 2, the list begins with C, B.
  for (int i = 0; i < history_.GetMRUCount(); ++i)
    list_.Items().Insert(i, history_.Entries()[history_.Entries().Count() - 1 - i]);
}

// --- The present item ---------------------------------------------------------------------------------------

int TwwDBCustomComboBox::FindListItem(const std::string& text, int start) {
  BuildList();
  const int count = list_.Count();
  for (int i = 0; i < count; ++i)
    if (list_.Items()[i] == text && !start) return i;
  for (int i = 0; i < count; ++i)
    if (const int at = (std::max(start, 0) + i) % count; SameText(list_.Items()[at], text)) return at;
  return -1;
}

// A whole match comes first, so that a typed "No" finds "No" even behind "North". Beginnings are
// then tried behind the newest entries, and those last.
int TwwDBCustomComboBox::FindStart(const std::string& text) {
  if (const int whole = FindListItem(text, 0); whole >= 0) return whole;
  const int count = list_.Count(), first = history_.GetMRUCount();
  for (int i = 0; i < count; ++i)
    if (const int at = (first + i) % count; BeginsWith(list_.Items()[at], text)) return at;
  return -1;
}

// Several lines may show the same text: the one that was chosen counts as long as its text stands there.
int TwwDBCustomComboBox::ItemIndex() const {
  if (IsDroppedDown()) return list_.ItemIndex();
  auto& self = const_cast<TwwDBCustomComboBox&>(*this);  // the list is built when it is first asked
  self.BuildList();
  const std::string& text = Text();
  if (item_index_ >= 0 && item_index_ < list_.Count() && list_.Items()[item_index_] == text) return item_index_;
  // Empty text means no line, except with MapList, where a line may have an empty first part.
  return text.empty() && !map_list_ ? -1 : self.FindListItem(text, 0);
}

void TwwDBCustomComboBox::SetItemIndex(int index) {
  item_index_ = index;
  // The index is kept in item_index_, and Loaded applies it if there is no data source.
  if (Is(csLoading)) return;  // the items may come later
  BuildList();
  list_.SetItemIndex(index);
  if (index == -1) SetText("");
  if (index >= 0 && index < list_.Count()) SetText(list_.Items()[index]);
  Invalidate();
}

void TwwDBCustomComboBox::Loaded() {
  inherited::Loaded();
  if (item_index_ >= 0 && !DataSource()) SetItemIndex(item_index_);
}

void TwwDBCustomComboBox::PutText(const std::string& text) {
  if (text != Text()) ReplaceText(text);
  // Set even when the text is the same, because choosing the present item again counts as an edit.
  SetModifiedFlag(true);
  SelectAll();
}

// Returns false, with text and index unchanged, for a row that does not exist or when editing is
// refused. Index -1 is valid and empties the text.
bool TwwDBCustomComboBox::SelectComboItem(int index) {
  BuildList();
  if (index < -1 || index >= list_.Count()) return false;
  const TMeanwhile quiet(choosing_, true);  // beginning to edit would show the field again
  if (!BeginEdit()) return Beep(), false;
  // Set before the text changes, so that with equal rows ItemIndex gives the chosen one and not
  // the first.
  item_index_ = index;
  list_.SetItemIndex(index);
  PutText(index < 0 ? "" : list_.Items()[index]);
  Invalidate();
  return true;
}

// --- Field --------------------------------------------------------------------------------------------------

void TwwDBCustomComboBox::SetComboText(const std::string& stored) {
  SetText(map_list_ ? ValueToDisplayText(stored) : stored);
  Invalidate();
}

void TwwDBCustomComboBox::DataChange() {
  if (choosing_) return;
  if (!map_list_ || !Field()) return inherited::DataChange();
  // Takes the stored value itself, since that is what the second parts of the lines are compared
  // with.
  SetComboText(Field()->AsString());
}

std::string TwwDBCustomComboBox::WhyMisfit() const {
  // Only a text that was edited and is not empty is held against the list; an untouched one is
  // left to the inherited check, even if its value is not listed.
  if (!map_list_ || !Modified() || Text().empty()) return inherited::WhyMisfit();
  for (int i = 0; i < items_.Count(); ++i)
    if (SameText(First(items_[i]), Text())) return "";
  return WhyNotListed(Text());
}

// --- Opening and closing ------------------------------------------------------------------------------------

void TwwDBCustomComboBox::SetDroppedDown(bool value) {
  if (value != IsDroppedDown()) value ? DropDown() : CloseUp(true);
}

void TwwDBCustomComboBox::SetDisableDropDownList(bool value) {
  disable_list_ = value;
  Button().ClicksOnPress = !value;  // no drag chooses in a dialog
}

void TwwDBCustomComboBox::DropDown() {
  if (IsDroppedDown() || style_ == csSimple) return;
  if (OnDropDown) {
    // Loaded before the event so that the handler finds the rows, and again below because it may
    // have changed Items.
    LoadListItems();
    OnDropDown(this);
  }
  if (disable_list_) return;
  LoadListItems();
  if (!list_.Count()) return;

  list_.SetColor(Color());
  list_.SetBiDiMode(BiDiMode());
  list_.Font() = Font();
  list_.SetItemHeight(item_height_ ? item_height_ : FontMetrics(Font()).Height + 2);
  // With the default of 8, 3 lines give 3 rows and 20 give 8; a count of 0 or less still gives 1.
  const int rows = std::clamp(list_.Count(), 1, std::max(drop_down_count_, 1));
  // An explicit width goes first; otherwise a first column of 100 makes a list of 150.
  const int width = drop_down_width_ ? drop_down_width_ : column1_width_ ? column1_width_ * 3 / 2 : Width();
  list_.SetBounds(0, 0, width, rows * list_.ItemHeight() + 2 * TMetrics::Border);
  // What CloseUp needs to take everything back; it must be noted before the list opens and the
  // user can change the text.
  text_at_drop_down_ = Text();
  modified_at_drop_down_ = Modified();
  typed_ = false;
  list_.SetItemIndex(Text().empty() ? -1 : FindListItem(Text(), 0));
  drop_down_.Show(list_);
  SelectAll();
  Invalidate();
}

bool TwwDBCustomComboBox::DragChooses() {
  if (!drop_down_.DragHasBegun()) return false;
  const int row = list_.ItemAtPos(list_.ScreenToClient(CursorPos()));
  // Off the rows, the mark goes back to the line of the present text, and the drag counts as no
  // pick.
  list_.SetItemIndex(row < 0 ? FindListItem(Text(), 0) : row);
  return picked_ = row >= 0;
}

void TwwDBCustomComboBox::PickRow() {
  // Must come before CloseUp, which reads and clears it.
  picked_ = true;
  CloseUp(true);
}

void TwwDBCustomComboBox::CloseUp(bool accept) {
  // Cleared even if the list is closed already, so that an old pick cannot count at a later
  // closing.
  const bool picked = std::exchange(picked_, false) && accept;
  if (!IsDroppedDown()) return;
  if (Capture() == &list_) SetCapture(nullptr);
  // Read before the list is hidden and its mark removed below.
  const int chosen = list_.ItemIndex();
  drop_down_.Hide();
  list_.SetItemIndex(-1);  // the next letter begins a word
  Invalidate();
  if (!accept && Text() != text_at_drop_down_) {
    PutText(text_at_drop_down_);
    // PutText has set the modified flag, so the old one goes back after it.
    SetModified(modified_at_drop_down_);
  }
  // A text of one's own stays, whatever line it led to, unless that is picked.
  const bool own_text = typed_ && CanTypeText() && !picked;
  // With "No" typed in csDropDown and "North" marked by it, Tab leaves "No", while Enter or a
  // click picks "North".
  if (accept && chosen >= 0 && !own_text && list_.Items()[chosen] != Text() && !ReadOnly()) SelectComboItem(chosen);
  by_choice_ = picked || (accept && Text() != text_at_drop_down_);
  if (accept && Text() != text_at_drop_down_) RememberText();
  if (Focused() && !own_text) SelectAll();
  // The event is typed for TwwDBComboBox, so other descendants do not raise it. It comes last,
  // when the text and ClosedByChoice are settled.
  if (auto* combo = dynamic_cast<TwwDBComboBox*>(this)) OnCloseUp(combo, accept);
}

// The user went through the open list with the keys.
void TwwDBCustomComboBox::ListClick(TObject*) {
  // From here the marked row counts again, not the text typed before it.
  typed_ = false;
  if (FieldTakesText() && list_.ItemIndex() >= 0) SelectComboItem(list_.ItemIndex());
}

void TwwDBCustomComboBox::CancelMode(TControl* sender) {
  if (!drop_down_.Owns(sender)) CloseUp(true);
  inherited::CancelMode(sender);
}

void TwwDBCustomComboBox::FocusLost() {
  inherited::FocusLost();
  CloseUp(true);
  RememberText();
}

void TwwDBCustomComboBox::Enter() {
  inherited::Enter();
  // Loads without asking items_changed_, because remembering a text changes the entries without
  // setting it.
  if (history_.Enabled()) LoadListItems();
}

void TwwDBCustomComboBox::Reset() {
  inherited::Reset();
  // The chosen line belonged to the dropped text; ItemIndex now searches by text again.
  item_index_ = -1;
  Invalidate();
}

// --- History ------------------------------------------------------------------------------------------------

void TwwDBCustomComboBox::RememberText() {
  if (!history_.Enabled() || !Modified()) return;
  AddHistoryItem(Text(), true);
  history_.Save();
}

void TwwDBCustomComboBox::AddHistoryItem(const std::string& text, bool to_history) {
  // Trailing blanks go: "Oslo  " becomes "Oslo". If there is nothing but blanks, npos + 1 wraps to
  // 0 and the value is empty.
  const std::string value = text.substr(0, text.find_last_not_of(" \t") + 1);
  if (value.empty()) return;
  TStringList& entries = history_.Entries();
  const int known = entries.IndexOf(value);
  bool accept = true;
  // The handler is asked only about texts that are new to the entries, and can refuse them through
  // accept.
  if (known < 0) OnAddHistoryItem(this, value, accept);
  if (!accept) return;
  if (to_history) {
    // A known text moves to the end, which makes it the newest.
    if (known >= 0) entries.Delete(known);
    entries.Add(value);
  }
  // An empty list is left so, since BuildList would otherwise take this one row for the loaded
  // list.
  if (list_.Count() && list_.Items().IndexOf(value) < 0) list_.Items().Add(value);
}

void TwwDBCustomComboBox::RemoveHistoryItem(const std::string& value, bool from_history) {
  auto remove = [&](TStrings& from) {
    if (const int at = from.IndexOf(value); at >= 0) from.Delete(at);
  };
  if (from_history) remove(history_.Entries());
  remove(list_.Items());
}

void TwwDBCustomComboBox::ClearHistory() {
  history_.Entries().Clear();
  history_.Save();
  // The rows still contain the old entries until they are loaded again.
  items_changed_ = true;
}

// --- Keys ---------------------------------------------------------------------------------------------------

bool TwwDBCustomComboBox::ChildKey(int key, TShiftState shift) {
  if (key == VK_TAB && IsDroppedDown()) {
    CloseUp(true);
    if (Is(csDestroying) || !Focused()) return true;  // a handler has moved the focus already
  }
  if (key == VK_RETURN && !IsDroppedDown()) RememberText();  // it may close the dialog
  return inherited::ChildKey(key, shift);
}

void TwwDBCustomComboBox::KeyDown(int& key, TShiftState shift) {
  const bool plain = (shift * TShiftState{ssAlt, ssCtrl}).Empty();
  if (key == VK_RETURN && !shift.Has(ssAlt)) {
    if (IsDroppedDown()) {
      // The open list uses Enter up, so it does not reach the inherited handling.
      key = 0;
      return PickRow();
    }
    by_choice_ = true;
  }
  if (auto_drop_down_ && !IsDroppedDown() && plain && IsTextEditKey(key) && key != VK_BACK && key != VK_DELETE &&
      !ReadOnly()) {
    const int start = SelStart(), end = start + SelLength();
    DropDown();
    SetSelection(start, end);  // the character joins what was typed before it
  }
  inherited::KeyDown(key, shift);

  const bool up_down = key == VK_UP || key == VK_DOWN;
  if (IsDroppedDown() && plain && (up_down || key == VK_PRIOR || key == VK_NEXT)) {
    // The key is zeroed as it is handed on, so that it moves the list's mark and not the edit's
    // caret.
    list_.HandleKey(std::exchange(key, 0), {});
  } else if (!IsDroppedDown() && plain && up_down && !IsInGrid(*this)) {
    // ItemIndex also builds the list, so the count below is valid. There is no wrapping: from -1,
    // Down goes to 0 and Up to -2, which is ignored.
    const int next = ItemIndex() + (key == VK_DOWN ? 1 : -1);
    key = 0;
    if (next >= 0 && next < list_.Count()) SelectComboItem(next);
  } else if ((key == VK_DELETE || key == VK_BACK) && style_ == csDropDownList) {
    // With ShowMatchText the text can be partly selected, and then the keys do not clear it.
    const bool all = !IsTextEditable() || SelLength() == static_cast<int>(Text().size());
    if (allow_clear_key_ && all) {
      key = 0;
      if (!Text().empty()) SelectComboItem(-1);
    } else if (key == VK_DELETE) {
      key = 0;
    }
  }
}

void TwwDBCustomComboBox::KeyPress(char& key) {
  const bool text = IsTextCharacter(key);
  if (!text && key != VK_BACK) return inherited::KeyPress(key);

  if (!IsTextEditable()) {
    // Goes past the edit's own handling, and the key is read only afterwards, because this call
    // may change or clear it.
    TWinControl::KeyPress(key);
    const char typed = std::exchange(key, '\0');
    if ((IsTextCharacter(typed) || typed == VK_BACK) && !IsEditBlocked() && !ReadOnly()) GoToTyped(typed);
    return;
  }
  if (key == VK_BACK && style_ == csDropDownList) {  // the text stays an item's: only its open rest grows
    key = 0;
    // With "North" shown and "th" selected, Backspace selects "rth": the typed part shrinks to
    // "No" and the text stays whole.
    const int start = std::max(SelStart() - 1, 0);
    return SetSelection(static_cast<int>(Text().size()), start);
  }
  inherited::KeyPress(key);
  // A key that the inherited call has cleared is used up and must not complete anything.
  if (key && text && Completes()) CompleteText(key);
}

void TwwDBCustomComboBox::GoToTyped(char typed) {
  const int before = ItemIndex();
  // The closed list has no mark of its own, so it gets the present line to search from.
  if (!IsDroppedDown()) list_.SetItemIndex(before);
  if (IsOwnerDraw() && IsDroppedDown()) {
    // Keeps ListClick from choosing the row as well; it is chosen once, at the end.
    const TMeanwhile unreported(list_.OnClick, TNotifyEvent());
    list_.HandleChar(typed);
  } else if (list_.SelectString(before, {&typed, 1}) < 0) {
    return;
  }
  if (list_.ItemIndex() != before) SelectComboItem(list_.ItemIndex());
}

// Adds the rest of the first item that begins so, selected, so that typing goes on over it.
void TwwDBCustomComboBox::CompleteText(char& key) {
  std::string typed = Text();
  const auto start = static_cast<std::size_t>(SelStart()), length = static_cast<std::size_t>(SelLength());
  const bool at_end = start + length == typed.size();
  // Builds the text as it would be after the key: "Nor" with "th" selected behind it and a w typed
  // gives "Norw".
  typed.replace(start, length, 1, key);
  const int found = at_end || map_list_ ? FindStart(typed) : -1;
  if (found >= 0 && at_end) {
    key = 0;
    // Copied, because SelectComboItem may load the rows again.
    const std::string item = list_.Items()[found];
    if (!SelectComboItem(found)) return;
    typed_ = false;
    // For "Norw" and the item "Norway" this selects from 6 back to 4, so the next letter replaces
    // "ay".
    return SetSelection(static_cast<int>(item.size()), static_cast<int>(typed.size()));
  }
  // The key goes in as typed if something begins so, or if the style accepts any text. Only
  // csDropDownList and mapped lists refuse it.
  if (found >= 0 || (style_ != csDropDownList && !map_list_)) return;
  key = 0;
  RefuseInput(*this, "Nothing in the list begins like that.");
}

// The open list follows what is typed, erased or pasted.
void TwwDBCustomComboBox::Change() {
  inherited::Change();
  // While SelectComboItem puts a text in, the row is known already and must not count as typed.
  if (!IsDroppedDown() || choosing_) return;
  typed_ = true;
  list_.SetItemIndex(Text().empty() ? -1 : FindStart(Text()));
}

void TwwDBCustomComboBox::DoCut() {
  // Styles that take only items cannot lose part of a text, so cutting takes all or, without
  // AllowClearKey, nothing.
  if (style_ != csDropDownList && !IsOwnerDraw()) return inherited::DoCut();
  if (!allow_clear_key_ || Text().empty()) return;
  SelectAll();  // all of it goes
  CopyToClipboard();
  SelectComboItem(-1);
}

void TwwDBCustomComboBox::DoPaste() {
  if (style_ != csDropDownList && !IsOwnerDraw()) inherited::DoPaste();
}

// --- Painting -----------------------------------------------------------------------------------------------

void TwwDBCustomComboBox::DrawEditText(TCanvas& canvas, const TRect& rect, const std::string& text) {
  if (!IsOwnerDraw() || !OnDrawItem) return inherited::DrawEditText(canvas, rect, text);
  // The handler gets a canvas of its own for the text area, so its rectangle starts at 0, 0.
  TCanvas part(canvas, rect);
  // A copy may show another record's text, so its line is found from that text and not from the
  // combo's present item.
  const int index = PaintingCopy() ? FindListItem(text, 0) : ItemIndex();
  Quietly([&] { OnDrawItem(this, part, index, {0, 0, rect.Width(), rect.Height()}, {odFocused}); });
}
