/*
 * Keeps one button for each item, arranges them in columns and ties the chosen one to a dataset
 * field. A change of the items goes through UpdateButtons, which creates or frees buttons, to
 * ArrangeButtons, which sets their looks and bounds. A user's choice starts in
 * TGroupButton::Toggle, which asks CanModify first, and comes by ButtonClick to Click, where the
 * value is stored and the data link told. The other way, DataChange reads the field and
 * SetFieldValue selects the matching button. The flags updating_ and in_set_value_ keep such
 * changes by code from passing for clicks. While the form loads, values are only stored, and
 * Loaded applies them.
 */
#include "controls/edit/radio_group.h"

#include <algorithm>

#include "controls/edit/typing.h"
#include "controls/services/component_places.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/ui/message.h"

PUBLISHED(TwwCustomTransparentGroupBox) { PROPERTY(Transparent, false); }

PUBLISHED(TwwRGEditFrame) {
  PROPERTY(FocusBorders, 0);
  PROPERTY(NonFocusBorders, 0);
}

PUBLISHED(TwwRGWinButtonIndents) {}
PUBLISHED(TGroupButton) {}

PUBLISHED(TwwCustomRadioGroup) {
  PROPERTY(TabStop, true);
  OBJECT(Indents);
  OBJECT(Frame);
  OBJECT(ButtonFrame);
  OBJECT(Items);
  PROPERTY(ItemIndex, -1);
  PROPERTY(Columns, 1);
  PROPERTY(ShowBorder, true);
  PROPERTY(ShowGroupCaption, true);
  PROPERTY(ShowFocusRect, true);
  PROPERTY(TransparentActiveItem, false);
  PROPERTY(Images, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(GlyphImages, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(ShowText, true);
  PROPERTY(WordWrap, false);
  PROPERTY(Alignment, taRightJustify);
  PROPERTY(NoSpacing, false);
  PROPERTY(DisableThemes, false);
  PROPERTY(Controller, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(ArrowsModifySelection, false);
  EVENT(OnCreateRadioButton);
}

PUBLISHED(TwwRadioGroup) {
  OBJECT(Values);
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DataField, "");
  PROPERTY(ReadOnly, false);
  EVENT(OnChange);
}

// --- TwwCustomTransparentGroupBox ---------------------------------------------------------------------------

void TwwCustomTransparentGroupBox::SetTransparent(bool value) {
  transparent_ = value;
  Invalidate();
}

// Inside a grid the background is painted whatever the property says.
bool TwwCustomTransparentGroupBox::IsTransparent() const { return transparent_ && !IsInGrid(*this); }

void TwwCustomTransparentGroupBox::PaintBackground(TCanvas& canvas) {
  if (!IsTransparent()) inherited::PaintBackground(canvas);
}

void TwwCustomTransparentGroupBox::Paint(TCanvas& canvas) {
  inherited::Paint(canvas);
  if (!IsTransparent()) return;
  TRect rect = ClientRect();
  // Each edge drawn returns the rectangle inside it, so the outer bevel, the border and the inner
  // bevel nest in this order. bvNone ends the loop before its first step.
  const auto bevel = [&](TBevelCut cut) {
    for (int i = 0; cut != bvNone && i < bevel_width_; ++i)
      rect = DrawEdge(canvas, rect, cut == bvRaised ? edRaisedInner : edSunkenOuter);
  };
  bevel(outer_);
  for (int i = 0; i < border_width_; ++i, rect = rect.Shrunk(1)) canvas.FrameRect(rect, Color());
  bevel(inner_);
}

// --- Parts of the group -------------------------------------------------------------------------------------

TwwRGEditFrame::TwwRGEditFrame(TComponent* control) : TwwEditFrame(control) {
  SetFocusBorders({});
  SetNonFocusBorders({});
}

void TwwRGWinButtonIndents::UpdateControl(TWinControl& owner) {
  // The cast is unchecked: these indents may only belong to a TwwCustomRadioGroup.
  auto& group = static_cast<TwwCustomRadioGroup&>(owner);
  group.ArrangeButtons();
  group.Invalidate();
}

TGroupButton::TGroupButton(TwwCustomRadioGroup* group) : TwwRadioButton(group), group_(*group) {
  // It stays hidden until ArrangeButtons has given it bounds, or it would show up at a wrong place
  // first.
  SetVisible(false);
  SetParent(group);
  SetEnabled(group->Enabled());
  OnClick = {group, &TwwCustomRadioGroup::ButtonClick};
}

int TGroupButton::Index() const {
  const auto& all = group_.Buttons();
  // A button that is not in the list gets the list's size, one past the last valid index.
  return static_cast<int>(std::find(all.begin(), all.end(), this) - all.begin());
}

TGroupButton* TGroupButton::Neighbour(int arrow) const {
  const int onwards = UseRightToLeftAlignment() ? VK_LEFT : VK_RIGHT;
  // Neighbours go by index, not by place on the screen: right and down both mean the next item,
  // even with several columns. Only left and right swap in a right-to-left layout. There is no
  // wrapping, so the first button has none before it and the last none after it.
  const int next = Index() + (arrow == onwards || arrow == VK_DOWN ? 1 : -1);
  const bool there = next >= 0 && next < static_cast<int>(group_.Buttons().size());
  return there ? group_.Buttons()[static_cast<std::size_t>(next)] : nullptr;
}

bool TGroupButton::GetShowText() const { return group_.ShowText(); }
TColor TGroupButton::GetCaptionColor() const { return group_.button_text_color_; }
TColor TGroupButton::GetBackgroundColor() const { return group_.button_color_; }
// A copy goes by what the group says, which may come from the field, and not by the state of the
// button itself.
bool TGroupButton::GetDisplayChecked() const { return PaintingCopy() ? group_.ShowsChecked(*this) : Checked(); }

// The group is where Tab stops.
void TGroupButton::SetState(TCheckBoxState state) {
  inherited::SetState(state);
  SetTabStop(false);
}

void TGroupButton::Toggle() {
  // This comes before CanModify, so that a click on the checked button neither beeps nor puts the
  // dataset into edit state.
  if (Checked()) return;
  if (!group_.CanModify()) return Beep();
  if (!Is(csDestroying)) inherited::Toggle();  // the dataset's handlers may have changed the items
}

bool TGroupButton::InToggleArea(int x, int y) const {
  constexpr int margin = 3;
  // In a grid only the button and 3 pixels around it react, so a click elsewhere in the cell
  // changes no data. Shrinking by -3 enlarges: a box 13 wide reacts over 19.
  return IsInGrid(group_) ? Sided(GetCheckRect()).Shrunk(-margin).Contains({x, y}) : inherited::InToggleArea(x, y);
}

bool TGroupButton::ChildKey(int key, TShiftState shift) {
  // False leaves the key unhandled here, so that Escape can still arrive in KeyPress, where the
  // group takes the choice back.
  if (group_.TakesKey(key, shift)) return false;
  TCustomForm* form = TopForm(this);
  if (key != VK_TAB || shift.Has(ssCtrl) || shift.Has(ssAlt) || !form) return inherited::ChildKey(key, shift);
  // The search starts from the group and not from this button, so that Tab leaves the whole group
  // instead of visiting its buttons.
  form->SelectNext(&group_, !shift.Has(ssShift));
  return true;
}

void TGroupButton::KeyDown(int& key, TShiftState shift) {
  inherited::KeyDown(key, shift);
  // The handler gets the key by reference. If it sets the key to 0, the focus stays here, because
  // the test below no longer sees Return or F2.
  group_.OnKeyDown(&group_, key, shift);
  const bool leaves = key == VK_RETURN || key == VK_F2;
  if (!leaves || !group_.Parent() || !group_.Parent()->InheritsFrom("TwwDBGrid")) return;
  key = 0;
  group_.Parent()->SetFocus();
}

void TGroupButton::KeyPress(char& key) {
  inherited::KeyPress(key);
  group_.KeyPress(key);
}

void TGroupButton::KeyAction(int key, TShiftState shift) {
  // The four arrow codes are consecutive: left, up, right, down.
  if (key < VK_LEFT || key > VK_DOWN) return inherited::KeyAction(key, shift);
  TGroupButton* button = Neighbour(key);
  if (!button) return;
  button->SetFocus();
  // The focus may be refused, for instance by a handler, and then nothing may be selected either.
  if (button->Focused() && group_.ArrowsModifySelection()) button->Toggle();
}

// --- TwwCustomRadioGroup ------------------------------------------------------------------------------------

TwwCustomRadioGroup::TwwCustomRadioGroup(TComponent* owner) : TwwCustomTransparentGroupBox(owner) {
  SetControlStyle({csDoubleClicks, csReplicatable});
  SetTabStop(true);
  items_.SetDuplicates(dupAccept);
  items_.OnChange = {this, &TwwCustomRadioGroup::ItemsChange};
}

// items_ is destroyed after this body, when a change must no longer call into the group.
TwwCustomRadioGroup::~TwwCustomRadioGroup() { items_.OnChange = nullptr; }

void TwwCustomRadioGroup::ItemsChange(TObject*) {
  if (Is(csLoading)) return;
  // If three items shrink to two, index 2 becomes 1; without any items it becomes -1. This has to
  // precede UpdateButtons, which checks the button at this index.
  item_index_ = std::min(item_index_, items_.Count() - 1);
  UpdateButtons();
  ItemsUpdated();
}

void TwwCustomRadioGroup::UpdateButtons() {
  const auto count = static_cast<std::size_t>(items_.Count());
  while (buttons_.size() > count) {
    TGroupButton* last = buttons_.back();
    // The button leaves the list before it is freed, so nothing that runs meanwhile finds a dying
    // button there.
    buttons_.pop_back();
    last->Free();
  }
  while (buttons_.size() < count) buttons_.push_back(new TGroupButton(this));
  // SetChecked can fire OnClick, and ButtonClick ignores it while this is set.
  updating_ = true;
  for (int i = 0; i < items_.Count(); ++i) {
    TGroupButton& button = *buttons_[static_cast<std::size_t>(i)];
    button.SetCaption(items_[i]);
    button.SetChecked(i == item_index_);
  }
  updating_ = false;
  ArrangeButtons();
  Invalidate();
}

void TwwCustomRadioGroup::SetItemIndex(int index) {
  if (Is(csLoading)) {
    // The buttons may not exist yet, so the index is kept unchecked until Loaded limits it to the
    // items.
    item_index_ = index;
    return;
  }
  // With three buttons, 7 becomes 2 and -5 becomes -1, which means none.
  index = std::clamp(index, -1, static_cast<int>(buttons_.size()) - 1);
  if (index == item_index_) return;
  if (item_index_ >= 0) buttons_[static_cast<std::size_t>(item_index_)]->SetChecked(false);
  // The index changes before the new button is checked, so handlers called from there already read
  // the new one.
  item_index_ = index;
  if (index >= 0) buttons_[static_cast<std::size_t>(index)]->SetChecked(true);
}

void TwwCustomRadioGroup::ButtonClick(TObject* sender) {
  if (updating_) return;
  item_index_ = static_cast<TGroupButton*>(sender)->Index();
  Click();
}

// At least 1, because ArrangeButtons divides by it.
void TwwCustomRadioGroup::SetColumns(int columns) { Set(columns_, std::clamp(columns, 1, 16)); }

void TwwCustomRadioGroup::SetImages(TImageList* images) {
  // This asks for the call of Notification that drops the pointer when the list is freed.
  if (images) images->FreeNotification(this);
  Set(images_, images);
}

void TwwCustomRadioGroup::SetGlyphImages(TImageList* images) {
  if (images) images->FreeNotification(this);
  Set(glyph_images_, images);
}

void TwwCustomRadioGroup::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation != opRemove || Is(csDestroying)) return;
  if (component == images_) SetImages(nullptr);
  if (component == glyph_images_) SetGlyphImages(nullptr);
}

void TwwCustomRadioGroup::Loaded() {
  inherited::Loaded();
  item_index_ = std::clamp(item_index_, -1, items_.Count() - 1);
  UpdateButtons();
}

bool TwwCustomRadioGroup::Stores(std::string_view property) const {
  return property == "ItemIndex" ? IsItemIndexStored() : inherited::Stores(property);
}

// --- Places -------------------------------------------------------------------------------------------------

bool TwwCustomRadioGroup::HasBorder() const { return show_border_ && !IsInGrid(*this); }

void TwwCustomRadioGroup::ArrangeButtons() {
  if (buttons_.empty() || Is(csLoading) || Is(csDestroying)) return;
  // Rounded up, and filled column by column: five buttons in two columns make (5 + 2 - 1) / 2 = 3
  // rows, with 0 to 2 in the first column and 3 and 4 in the second.
  const int count = static_cast<int>(buttons_.size()), rows = (count + columns_ - 1) / columns_;
  const int line = FontMetrics(Font()).Height, frame = frame_.Enabled() ? 2 : 0;
  const bool border = HasBorder(), own_frames = button_frame_.Enabled();
  const int width = Width() - (border ? 7 : 0) - (own_frames ? 0 : 4) - (no_spacing_ ? frame : 0);
  const int column = no_spacing_ ? width / columns_ : (width - 1) / columns_ - 1 - frame;
  int height = 0, top = 2;
  if (border) {
    const int caption = show_caption_ ? line : 0;
    height = Height() - caption - 5;
    // Half of the pixels that do not divide evenly among the rows goes above the first one.
    top = height % rows / 2 + (show_caption_ ? line + 1 : 2);
  } else {
    height = Height() - (no_spacing_ ? 0 : 3) - frame;
  }
  const int row = height / rows;

  for (int i = 0; i < count; ++i) {
    TGroupButton& button = *buttons_[static_cast<std::size_t>(i)];
    // The copy comes first, since it would overwrite the two settings after it. The handler called
    // by DoCreateRadioButton comes after all looks and can override them, but not the bounds,
    // which are set later.
    button.Frame().CopyFrom(button_frame_, true);
    if (IsInGrid(*this) || IsTransparent()) button.Frame().SetEnabled(true);
    if (IsTransparent()) button.Frame().SetTransparent(true);
    button.SetAlwaysTransparent(transparent_active_ && Transparent());
    button.SetWordWrap(word_wrap_);
    button.SetAlignment(alignment_);
    button.SetImages(images_);
    button.SetGlyphImages(glyph_images_);
    button.SetShowFocusRect(show_focus_rect_);
    button.Indents().Assign(indents_);
    DoCreateRadioButton(&button);
    if (static_cast<int>(buttons_.size()) != count) return;  // its handler has changed the items, and arranged them

    // Integer division gives the column: with three rows and columns 85 wide, button 3 starts at 3
    // / 3 * 85 + 9 = 94 if there is a border and the buttons have no frames.
    const int left = i / rows * column + 9 + (!border && own_frames) - (own_frames ? 4 : 0) - (border ? 0 : 4);
    const bool last_column = no_spacing_ && i >= (columns_ - 1) * rows, last_row = no_spacing_ && i % rows == rows - 1;
    // Without spacing, the last column and row also take the remainder: 101 pixels in two columns
    // give 50 and 51.
    const int room = last_column ? width - (columns_ - 1) * column : column;
    button.SetBounds(UseRightToLeftAlignment() ? ClientWidth() - left - room : left, i % rows * row + top, room,
                     last_row ? height - (rows - 1) * row : row);
    button.SetVisible(true);
  }
}

void TwwCustomRadioGroup::SetParent(TWinControl* parent) {
  inherited::SetParent(parent);
  ArrangeButtons();
}

void TwwCustomRadioGroup::SetEnabled(bool enabled) {
  inherited::SetEnabled(enabled);
  // The buttons keep a state of their own, so they have to follow the group.
  for (TGroupButton* button : buttons_) button->SetEnabled(enabled);
}

void TwwCustomRadioGroup::Resize() {
  inherited::Resize();
  ArrangeButtons();
}

void TwwCustomRadioGroup::BiDiModeChanged() {
  inherited::BiDiModeChanged();
  ArrangeButtons();
}

void TwwCustomRadioGroup::FontChanged() {
  inherited::FontChanged();
  ArrangeButtons();
}

// --- Focus and painting -------------------------------------------------------------------------------------

bool TwwCustomRadioGroup::KeepsKey(int key, TShiftState shift) const {
  // Only plain arrows, and only while the focused button has a neighbour that way; at either end
  // the key is not kept.
  if (key < VK_LEFT || key > VK_DOWN || !shift.Empty()) return false;
  return std::any_of(buttons_.begin(), buttons_.end(),
                     [key](const TGroupButton* button) { return button->Focused() && button->Neighbour(key); });
}

void TwwCustomRadioGroup::SetFocus() {
  if (buttons_.empty()) return inherited::SetFocus();
  // The focus goes to the chosen button, or to the first if none is chosen.
  buttons_[static_cast<std::size_t>(std::max(item_index_, 0))]->SetFocus();
}

void TwwCustomRadioGroup::FocusGained() {
  inherited::FocusGained();
  if (!buttons_.empty()) SetFocus();  // it was the form's first control
}

void TwwCustomRadioGroup::Enter() {
  inherited::Enter();
  frame_.SetFocused(true);
}

void TwwCustomRadioGroup::Exit() {
  inherited::Exit();
  frame_.SetFocused(false);
}

bool TwwCustomRadioGroup::DialogChar(char character) {
  if (!IsAccel(character, Caption()) || !Showing() || !CanFocus()) return TWinControl::DialogChar(character);
  SetFocus();
  return true;
}

void TwwCustomRadioGroup::SetTransparent(bool value) {
  inherited::SetTransparent(value);
  // The buttons' frames get their transparency only in ArrangeButtons.
  ArrangeButtons();
}

bool TwwCustomRadioGroup::IsTransparent() const {
  // A transparent frame makes the group transparent too, but only until it has the focus.
  return inherited::IsTransparent() || (frame_.IsTransparentFrameActive() && !frame_.Focused());
}

void TwwCustomRadioGroup::PaintBackground(TCanvas& canvas) {
  inherited::PaintBackground(canvas);
  if (frame_.Enabled() && !frame_.Transparent() && !frame_.Focused() && frame_.NonFocusColor() != clNone)
    canvas.FillRect(ClientRect(), frame_.NonFocusColor());
}

void TwwCustomRadioGroup::Paint(TCanvas& canvas) {
  if (PaintingCopy()) {
    // The buttons are controls of their own, so a copy of the group has to paint them itself.
    for (TGroupButton* button : buttons_) button->PaintCopy(canvas, button->BoundsRect());
    return;
  }
  const bool in_cell = PaintCurrentCell(*this, GetField(), canvas, ClientRect());
  // The buttons read these two colours when they paint, so that they match the current grid cell.
  // clNone gives them back their own.
  button_color_ = in_cell ? canvas.Brush.Color : TColor{clNone};
  button_text_color_ = in_cell ? canvas.Font.Color() : TColor{clNone};
  if (!HasBorder()) return frame_.PaintEdge(canvas);
  if (Caption().empty()) return;
  if (show_caption_)
    TCustomGroupBox::Paint(canvas);
  else
    canvas.FrameRect(ClientRect(), FrameColor());
}

// --- TwwRadioGroup ------------------------------------------------------------------------------------------

TwwRadioGroup::TwwRadioGroup(TComponent* owner) : TwwCustomRadioGroup(owner) {
  values_.SetDuplicates(dupAccept);
  // Changed values can make another button match the field, so the field is read again.
  values_.OnChange = {this, &TwwRadioGroup::DataChange};
  link_.OnDataChange = {this, &TwwRadioGroup::DataChange};
  link_.OnUpdateData = {this, &TwwRadioGroup::UpdateData};
  FocusWhenAsked(link_, *this);
}

TwwRadioGroup::~TwwRadioGroup() { values_.OnChange = nullptr; }

std::string TwwRadioGroup::GetButtonValue(int index) const {
  auto& self = const_cast<TwwRadioGroup&>(*this);
  // An empty value falls back to the item's text: with items Yes and No and the values Y and an
  // empty one, the buttons stand for Y and No.
  if (index >= 0 && index < values_.Count() && !values_[index].empty()) return values_[index];
  return index >= 0 && index < self.Items().Count() ? self.Items()[index] : "";
}

int TwwRadioGroup::FindValue(const std::string& value) const {
  const int count = const_cast<TwwRadioGroup&>(*this).Items().Count();
  for (int i = 0; i < count; ++i)
    if (GetButtonValue(i) == value) return i;
  return -1;
}

std::string TwwRadioGroup::ValueToDisplayText(const std::string& value) const {
  const int index = FindValue(value);
  return index < 0 ? "" : const_cast<TwwRadioGroup&>(*this).Items()[index];
}

bool TwwRadioGroup::GetMappedDisplayText(const std::string& value, std::string& text) {
  text = ValueToDisplayText(value);
  return true;
}

void TwwRadioGroup::SetFieldValue(const std::string& value) {
  {
    const TMeanwhile setting(in_set_value_, true);
    SetItemIndex(FindValue(value));
  }
  if (std::exchange(field_value_, value) != value) OnChange(this);
}

void TwwRadioGroup::DataChange(TObject*) {
  if (!DataSource() || Is(csDestroying) || Is(csLoading)) return;
  const TField* field = Field();
  SetFieldValue(field ? field->Text() : "");
}

void TwwRadioGroup::ItemsUpdated() {
  if (!DataSource()) return;
  field_value_.clear();  // its button may be another one now
  DataChange(nullptr);
}

void TwwRadioGroup::UpdateData(TObject*) { Field()->SetText(field_value_); }

bool TwwRadioGroup::CanModify() {
  if (ReadOnly()) return false;
  return !DataSource() || !link_.DataSet() || link_.Edit();
}

void TwwRadioGroup::Click() {
  if (in_set_value_) return;
  if (link_.Editing()) link_.Modified();
  const std::string chosen = ItemIndex() < 0 ? field_value_ : GetButtonValue(ItemIndex());
  const bool other = std::exchange(field_value_, chosen) != chosen;  // a handler of OnClick may post it
  inherited::Click();
  if (other && field_value_ == chosen && !Is(csDestroying)) OnChange(this);
}

void TwwRadioGroup::Loaded() {
  inherited::Loaded();
  if (!DataSource() && ItemIndex() >= 0) field_value_ = GetButtonValue(ItemIndex());
  DataChange(nullptr);
}

bool TwwRadioGroup::ShowsChecked(const TGroupButton& button) const {
  return Field() ? Field()->Text() == GetButtonValue(button.Index()) : button.Checked();
}

void TwwRadioGroup::Exit() {
  link_.UpdateRecord();
  inherited::Exit();
}

// Escape takes back what was chosen; the next one is the dialog's.
bool TwwRadioGroup::TakesKey(int key, TShiftState shift) const {
  return key == VK_ESCAPE && shift.Empty() && link_.IsModified();
}

void TwwRadioGroup::KeyPress(char& key) {
  inherited::KeyPress(key);
  if (key != VK_ESCAPE || !link_.IsModified()) return;
  link_.Reset();
  key = 0;
}
