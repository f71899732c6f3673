/*
 * Keeps a colour, the text that names it and the marked entry of a drop-down list in step. What
 * the user picks goes through Choose, which first asks whether the field may change, then to
 * SetItemIndex and Show; a field's value comes in through DataChange and goes back through
 * UpdateData. Typed text takes the other way: Change looks up the colour that it names. Four flags
 * keep these paths from running into each other while a text is shown, the field is asked, the
 * list opens by typing or the dialog is up. Event handlers may destroy the combo, hence the tests
 * of csDestroying behind calls that can run them.
 */
#include "controls/graphic/combos/color_combo.h"

#include "controls/edit/typing.h"
#include "controls/graphic/base/common.h"
#include "controls/graphic/base/text_pieces.h"
#include "controls/services/field_texts.h"
#include "controls/services/properties_by_name.h"
#include "platform/core/format.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/form.h"
#include "platform/widgets/dialogs.h"

// The values given here equal the initial values of the members in the class, such as 10 for the
// grey step and 16 for the item height; change both together.
PUBLISHED(TfcColorListOptions) {
  PROPERTY(Color, clWindow);
  PROPERTY(ColorWidth, 0);
  OBJECT(Font);
  PROPERTY(GreyScaleIncrement, 10);
  PROPERTY(IntegralHeight, true);
  PROPERTY(ItemHeight, 16);
  PROPERTY(NoneString, "None");
  PROPERTY(Options, TfcColorListBoxOptions{ccoShowStandardColors, ccoShowColorNames}.Bits());
  PROPERTY(SortBy, csoNone);
}

PUBLISHED(TfcCustomColorCombo) {
  PROPERTY(AutoDropDown, false);
  PROPERTY(ColorAlignment, taLeftJustify);
  PROPERTY(ColorDialog, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(ColorDialogOptions, TfcColorDialogOptions{cdoPreventFullOpen}.Bits());
  OBJECT(ColorListOptions);
  OBJECT(CustomColors);
  PROPERTY(SelectedColor);
  PROPERTY(Style, csDropDownList);
  PROPERTY(UnboundAlignment, taLeftJustify);
  EVENT(OnAddNewColor);
  EVENT(OnFilterColor);
  EVENT(OnInitColorDialog);
  EVENT(OnCloseColorDialog);
}

PUBLISHED(TfcColorCombo) {}

// Each round skips to the next digit and takes what stands before the next comma. "RGB: 255, 128,
// 0" gives 255, 128 and 0, while "RGB: 1, 2" fails in the third round, where an empty number
// becomes -1. A failure leaves clNullColor in `color`.
bool ParseRGBText(std::string_view text, TColor& color) {
  color = clNullColor;
  if (!text.starts_with("RGB:")) return false;
  int parts[3];
  for (int& part : parts) {
    // Without a digit the search returns npos; the minimum then removes all that is left instead
    // of reaching past the end.
    text.remove_prefix(std::min(text.find_first_of("0123456789"), text.size()));
    const std::string_view number = text.substr(0, text.find(','));
    text.remove_prefix(number.size());
    part = StrToIntDef(Trim(number), -1);
    if (part < 0 || part > 255) return false;
  }
  color = RGB(parts[0], parts[1], parts[2]);
  return true;
}

void TfcColorListOptions::Assign(const TObject& source) {
  if (!dynamic_cast<const TfcColorListOptions*>(&source)) return inherited::Assign(source);
  AssignPublished(*this, source);
}

// Setters that use Change get here only when the value differs. The edit rectangle follows because
// the swatch takes its size from ColorWidth and ItemHeight. Color, IntegralHeight and changes to
// the font do not come here; the list gets them when DropDown passes the options on.
void TfcColorListOptions::Changed() {
  combo_.PassOptionsOn();
  combo_.SetEditRect();
}

// --- The list -----------------------------------------------------------------------------------------------

TfcCustomColorCombo::TfcCustomColorCombo(TComponent* owner) : TfcCustomCombo(owner), list_(*new TfcColorList(this)) {
  list_.SetVisible(false);
  // The list reports to the virtual methods, which raise the combo's own events, so a derived
  // class can step in before the handlers.
  list_.OnAddNewColor = {this, &TfcCustomColorCombo::DoAddNewColor};
  list_.OnFilterColor = {this, &TfcCustomColorCombo::DoFilterColor};
  custom_.OnChange = [this](TObject*) { CustomColorsChanged(); };
  SetStyle(csDropDownList);
  PassOptionsOn();
  SetEditRect();
}

void TfcCustomColorCombo::DoAddNewColor(TObject* list, TColor color, std::string& name, bool& accept) {
  OnAddNewColor(list, color, name, accept);
}

void TfcCustomColorCombo::DoFilterColor(TObject* list, TColor color, const std::string& name, bool& accept) {
  OnFilterColor(list, color, name, accept);
}

// While loading, SetSelectedColor only stores the colour. Text and list catch up here, from the
// field if there is one.
void TfcCustomColorCombo::Loaded() {
  inherited::Loaded();
  Field() ? DataChange() : UpdateSelectedColor();
}

void TfcCustomColorCombo::CreateWnd() {
  inherited::CreateWnd();
  if (OnFilterColor) list_.FilterColors();
}

// The selected colour keeps an entry, also when its own has gone.
void TfcCustomColorCombo::CustomColorsChanged() {
  const TBusy busy(this);
  list_.SetCustomColors(custom_);
  // During loading the choice waits for Loaded.
  if (!Is(csLoading)) list_.SetSelectedColor(selected_);
}

void TfcCustomColorCombo::RefreshColorList() { list_.FillColors(); }

// Runs again at each opening of the list, since UnboundAlignment depends on the field, which may
// have changed since the last time.
void TfcCustomColorCombo::PassOptionsOn() {
  list_.SetAlignment(UnboundAlignment());
  list_.SetColorAlignment(color_alignment_);
  list_.SetColor(options_.Color());
  list_.Font() = options_.Font();
  list_.SetItemHeight(options_.ItemHeight());
  list_.SetIntegralHeight(options_.IntegralHeight());
  list_.SetColorWidth(options_.ColorWidth());
  list_.SetNoneString(options_.NoneString());
  list_.SetGreyScaleIncrement(options_.GreyScaleIncrement());
  list_.SetOptions(options_.Options());
  list_.SetSortBy(options_.SortBy());
}

// --- The choice ---------------------------------------------------------------------------------------------

// Colour, text and the list's entry change together, and only here.
void TfcCustomColorCombo::Show(TChoice choice) {
  selected_ = choice.Color;
  list_.SelectItem(choice.Color == clNullColor ? -1 : list_.IndexOfName(choice.Text));
  Invalidate();
  const TBusy busy(this);
  // The text comes from the colour here, so Change must not look the colour up from the text
  // again.
  const TMeanwhile showing(showing_, true);
  SetText(choice.Text);
}

// The entry of clNone may have no name.
int TfcCustomColorCombo::ItemIndex() const {
  return Text().empty() && selected_ != clNone ? -1 : list_.IndexOfName(Text());
}

// An index too high means the last entry: 9 in a list of 5 becomes 4. An index of -1 passes
// through, and EraseKey clears the choice that way.
void TfcCustomColorCombo::SetItemIndex(int index) {
  index = std::min(index, list_.Count() - 1);
  Show({list_.GetItemColor(index), list_.ItemName(index)});
}

void TfcCustomColorCombo::SetSelectedColor(TColor color) {
  if (std::exchange(selected_, color) != color && !Is(csLoading)) UpdateSelectedColor();
}

void TfcCustomColorCombo::UpdateSelectedColor() {
  const TBusy busy(this);
  list_.SetSelectedColor(selected_);
  // The list may not have taken the colour in. That shows when its hex text, such as "FF8000", is
  // missing from the values of all colours, and the text of the combo then stays as it is.
  const bool refused = selected_ != clNullColor && fcIndexOfListValue(IntToHex(selected_, 6), list_.AllColors()) < 0;
  if (!refused && !Is(csDestroying)) Show({selected_, list_.ItemName(list_.ItemIndex())});
}

// CanEdit comes first, so a field that refuses leaves colour and text untouched. The result is
// also false when a handler has begun to destroy the combo; callers must then leave its members
// alone.
bool TfcCustomColorCombo::Choose(int index) {
  if (!CanEdit() || Is(csDestroying)) return false;
  SetItemIndex(index);
  SetModified(true);
  return !Is(csDestroying);
}

// Takes over what a key has made current in the list.
void TfcCustomColorCombo::FollowList() {
  // When the choice is refused, the mark in the list goes back to the combo's own entry.
  if (list_.ItemIndex() != ItemIndex() && !Choose(list_.ItemIndex()) && !Is(csDestroying))
    list_.SelectItem(ItemIndex());
}

// Entries come before numbers: only a text that names no entry is read as "RGB:", and if that
// fails too the result is clNullColor.
TColor TfcCustomColorCombo::ColorOfName(const std::string& name) {
  TColor color = list_.GetItemColor(name.empty() ? -1 : list_.IndexOfName(name));
  if (color == clNullColor) ParseRGBText(name, color);
  return color;
}

TColor TfcCustomColorCombo::GetColorFromText(int index) {
  if (index >= 0) return list_.GetItemColor(index);
  TColor color;
  return ParseRGBText(Text(), color) ? color : selected_;
}

std::string TfcCustomColorCombo::ColorToName(TColor color) {
  if (color == clNullColor) return "";
  const int index = list_.IndexOfColor(color);
  return index >= 0 ? list_.ItemName(index) : fcColorToRGBText(color);
}

// A text that is typed, erased or pasted means the colour that it names, or none.
void TfcCustomColorCombo::Change() {
  if (!showing_ && !Is(csLoading)) {
    selected_ = ColorOfName(Text());
    // ItemIndex reads selected_ when the text is empty, so the colour must be set before.
    list_.SelectItem(selected_ == clNullColor ? -1 : ItemIndex());
  }
  inherited::Change();
}

void TfcCustomColorCombo::SelectAll() {
  // When typing has just opened the list, the text stays unselected, or the letter that follows
  // would replace all of it. A plain list style selects only where the matched text shows.
  if (Style() == csDropDownList ? ShowMatchText() : !(auto_dropping_ && ShowMatchText())) inherited::SelectAll();
}

// --- Opening and closing ------------------------------------------------------------------------------------

void TfcCustomColorCombo::DropDown() {
  if (in_dialog_ || IsDroppedDown() || LacksField()) return;
  const TBusy busy(this);
  // EndChoice compares with this pair and goes back to it when nothing is taken, so it is kept
  // before filters and handlers run.
  at_drop_down_ = {selected_, Text()};
  if (ButtonStyle() == cbsEllipsis) {
    DoDropDown();
    AskDialog();
  } else {
    // Options and filter come before the inherited call, so that GetItemCount and GetItemSize
    // answer with present values.
    PassOptionsOn();
    list_.FilterColors();
    if (Is(csDestroying)) return;
    inherited::DropDown();
    if (Is(csDestroying)) return;
    list_.SetTopIndex(0);
    // Filtering may have moved or removed entries, so the index is looked up anew.
    list_.SelectItem(selected_ == clNullColor ? -1 : ItemIndex());
  }
  SelectAll();
  DisableEdit();
}

bool TfcCustomColorCombo::EndChoice(bool accept) {
  const TColor color = list_.SelectedColor();
  // Two entries may share a colour under different names; the marked one wins if its colour fits,
  // and only otherwise is the first match by colour used.
  const int index = list_.GetItemColor(list_.ItemIndex()) == color ? list_.ItemIndex() : list_.IndexOfColor(color);
  const bool typed = Style() == csDropDown && Text() != at_drop_down_.Text;  // what the list does not have
  // A listed colour counts only if it differs from the one at opening, an unlisted one only if its
  // text was typed. CanEdit stands last, so that closing without a change does not put the field
  // into edit state. For typed text Change has already set the colour, and only the mark as
  // modified is missing.
  const bool taken = accept && (index < 0 ? typed : color != at_drop_down_.Color) && CanEdit();
  if (!taken)
    Show(at_drop_down_);
  else
    index < 0 ? SetModified(true) : void(Choose(index));
  return taken;
}

// --- The colour dialog --------------------------------------------------------------------------------------

TColorDialog* TfcCustomColorCombo::ColorDialog() const { return static_cast<TColorDialog*>(dialog_.Get()); }
// Nothing else fills dialog_, which is why ColorDialog may cast without a check.
void TfcCustomColorCombo::SetColorDialog(TColorDialog* dialog) { dialog_ = dialog; }

namespace {

// cdoEnabled has no counterpart here, as it only governs the double click.
TOwned<TColorDialog> NewColorDialog(TfcColorDialogOptions options, const TStrings& custom) {
  TOwned<TColorDialog> dialog(new TColorDialog(nullptr));
  for (const auto& [ours, its] : {std::pair{cdoPreventFullOpen, cdPreventFullOpen},
                                  {cdoFullOpen, cdFullOpen},
                                  {cdoSolidColor, cdSolidColor},
                                  {cdoAnyColor, cdAnyColor}})
    if (options.Has(ours)) dialog->SetOptions(dialog->Options() + TColorDialogOptions{its});
  // At most 16 colours go over, renamed by place: "Sky=FF8000" in the first line becomes
  // "ColorA=FF8000", and the sixteenth is ColorP.
  for (int i = 0; i < std::min(custom.Count(), 16); ++i)
    dialog->CustomColors().Add(std::string("Color") + static_cast<char>('A' + i) + "=" + fcListValue(custom, i));
  return dialog;
}

}  // namespace

bool TfcCustomColorCombo::ExecuteColorDialog() {
  const TBusy busy(this);
  // Keeps DropDown from opening anything while the dialog is up.
  const TMeanwhile in_dialog(in_dialog_, true);
  // A dialog made here lives until the method returns; one that was set belongs to somebody else
  // and is only used.
  const TOwned<TColorDialog> own = dialog_ ? nullptr : NewColorDialog(dialog_options_, custom_);
  TColorDialog& dialog = own ? *own : *ColorDialog();
  const TBusy dialog_busy(&dialog);
  dialog.SetColor(selected_);
  OnInitColorDialog(this, &dialog);
  const bool confirmed = dialog.Execute();
  bool accept = confirmed;
  OnCloseColorDialog(this, &dialog, confirmed ? mrOk : mrCancel, accept);
  // A handler can turn a confirmed colour down, but cannot turn a cancelled one into a choice. The
  // result tells only whether the dialog was confirmed, even if the colour was not taken.
  if (accept && confirmed && !Is(csDestroying) && CanEdit()) {
    SetSelectedColor(dialog.Color());
    SetModified(true);
  }
  return confirmed;
}

// The filter says under which name the dialog's colour will show.
void TfcCustomColorCombo::AskDialog() {
  if (!Is(csDestroying)) list_.FilterColors();
  if (!Is(csDestroying)) ExecuteColorDialog();
}

void TfcCustomColorCombo::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button != mbLeft || !shift.Has(ssDouble) || !dialog_options_.Has(cdoEnabled))
    return inherited::MouseDown(button, shift, x, y);
  // The mouse is let go before the dialog runs.
  SetCapture(nullptr);
  if (IsDroppedDown()) CloseUp(false);  // the first click has opened it
  AskDialog();
}

// --- Field --------------------------------------------------------------------------------------------------

bool TfcCustomColorCombo::IsIntegerField() const { return Field() && Field()->DataType() == ftInteger; }

TLeftRight TfcCustomColorCombo::UnboundAlignment() const {
  if (!Field()) return alignment_;
  // An integer field shows names instead of digits, so its own alignment is not used.
  return Field()->DataType() == ftString ? Field()->Alignment() : taLeftJustify;
}

// Going into edit state shows the field again, which would take back what is being chosen.
bool TfcCustomColorCombo::CanEdit() {
  // DataChange returns at once while this is set.
  const TMeanwhile asking(asking_, true);
  return inherited::CanEdit();
}

// False leaves `text` alone, so callers put their fallback there first. A value that is no number
// counts as no colour and gives an empty name.
bool TfcCustomColorCombo::GetMappedDisplayText(const std::string& value, std::string& text) {
  if (!IsIntegerField()) return false;
  text = ColorToName(static_cast<TColor>(StrToIntDef(value, static_cast<int>(clNullColor))));
  return true;
}

void TfcCustomColorCombo::DataChange() {
  if (asking_) return;
  if (!IsIntegerField()) return inherited::DataChange();
  // Null must not be read as a number, because 0 is black.
  const TColor color = Field()->IsNull() ? clNullColor : static_cast<TColor>(Field()->AsInteger());
  Show({color, ColorToName(color)});
}

void TfcCustomColorCombo::UpdateData() {
  TField* field = Field();
  if (!field) return;
  if (const std::string misfit = WhyMisfit(); !misfit.empty()) DatabaseError(misfit);
  if (IsIntegerField() ? selected_ == clNullColor : Text().empty()) {
    if (!field->IsNull()) field->Clear();
  } else if (!IsIntegerField()) {
    inherited::UpdateData();
  } else if (field->IsNull() || field->AsInteger() != static_cast<int>(selected_)) {
    field->SetAsInteger(static_cast<int>(selected_));
  }
}

std::string TfcCustomColorCombo::WhyMisfit() const {
  // An empty text is no misfit: it makes the field null. Fields that hold names take any text.
  const bool names_none = IsIntegerField() && selected_ == clNullColor && !Text().empty();
  return names_none ? WhyNotListed(Text()) : "";
}

// --- Keys ---------------------------------------------------------------------------------------------------

bool TfcCustomColorCombo::MovesInList(int key) const {
  if (key == VK_HOME || key == VK_END) return IsDroppedDown() || !ShowMatchText();
  if (key == VK_LEFT || key == VK_RIGHT) return !IsDroppedDown() && !ShowMatchText();
  // The range also spans End, Home, Left and Right, which have been dealt with above; what remains
  // is Page Up, Page Down, Up and Down.
  return key >= VK_PRIOR && key <= VK_DOWN;
}

// Where no text is written, Backspace and Delete take away everything, or one letter of what was matched.
void TfcCustomColorCombo::EraseKey(int& key) {
  const int length = static_cast<int>(Text().size());
  // With "Green" shown and "Gre" matched, Backspace moves the start of the selection from 3 to 2,
  // so "Gr" stays matched. Everything goes only if clearing is allowed and the key is Delete or
  // the whole text is selected.
  const bool clears = !ShowMatchText() || (AllowClearKey() && (key == VK_DELETE || SelLength() == length));
  key = 0;
  if (clears && (length || selected_ != clNullColor))
    Choose(-1);
  else if (SelStart() > 0)
    SetSelection(length, SelStart() - 1);
}

void TfcCustomColorCombo::KeyDown(int& key, TShiftState shift) {
  // VK_APPS lies between '0' and VK_F1 and would count as writing; `command` takes it out again.
  const bool writes = key == VK_SPACE || (key >= '0' && key < VK_F1) || key > 145;
  const bool command = shift.Has(ssAlt) || shift.Has(ssCtrl) || key == VK_APPS;
  if (writes && !command && auto_drop_down_ && ButtonStyle() != cbsEllipsis) {
    // Tells SelectAll, which DropDown calls, that a letter is on its way.
    const TMeanwhile dropping(auto_dropping_, true);
    DropDown();
  }
  if (Is(csDestroying)) return void(key = 0);
  if (key == VK_RETURN && IsDroppedDown()) list_.SelectItem(list_.ItemIndex());  // also one that the mouse is on
  inherited::KeyDown(key, shift);
  if (Is(csDestroying)) return;
  if ((key == VK_BACK || key == VK_DELETE) && (Style() == csDropDownList || !ShowMatchText())) return EraseKey(key);
  if (!MovesInList(key) || shift.Has(ssShift) || IsReadOnly()) return;
  // The list gets the key and the caller sees 0, so it is not handled twice.
  list_.HandleKey(std::exchange(key, 0), {});
  FollowList();
  SelectAll();
}

// Goes on from the present entry to the first whose name begins with the text as it would be.
void TfcCustomColorCombo::MatchTyped(char& key) {
  const auto start = static_cast<std::size_t>(SelStart());
  // The key replaces the selected rest of the last match: "Green" with "een" selected and an "e"
  // gives "Gre".
  const std::string typed = std::string(Text()).replace(start, static_cast<std::size_t>(SelLength()), 1, key);
  const int count = list_.Count(), first = std::max(ItemIndex(), 0);
  for (int i = 0; i < count; ++i) {
    // Starting at the present entry keeps it while it still fits. With 5 entries and a start at 3
    // the order is 3, 4, 0, 1, 2; an empty list never gets to the division.
    const int index = (first + i) % count;
    if (!BeginsWith(list_.ItemName(index), typed)) continue;
    key = 0;
    // The rest of the name is selected, ready to be replaced by the next letter.
    if (Choose(index)) SetSelection(static_cast<int>(Text().size()), static_cast<int>(typed.size()));
    return;
  }
  // Without a match a plain list drops the letter; an editable combo lets it through if the field
  // may change.
  if (Style() == csDropDownList || !CanEdit()) key = 0;
}

void TfcCustomColorCombo::KeyPress(char& key) {
  if (!ShowMatchText() && IsTextCharacter(key) && !IsReadOnly()) {
    list_.HandleChar(key);
    FollowList();
  }
  if (!Is(csDestroying)) inherited::KeyPress(key);
  const bool erases = key == VK_BACK || key == 127;
  // In the plain list style KeyDown has already done the erasing, so its character must not act a
  // second time.
  if (Is(csDestroying) || !ShowMatchText() || key == VK_RETURN || (erases && Style() == csDropDownList)) key = 0;
  if (IsTextCharacter(key)) MatchTyped(key);
}

// Where one only chooses, what is pasted must be the name of an entry.
void TfcCustomColorCombo::DoPaste() {
  if (Style() != csDropDownList) return inherited::DoPaste();
  const std::string name(Trim(ClipboardText().value_or("")));
  const int index = name.empty() ? -1 : list_.IndexOfName(name);
  // An empty clipboard, an unknown name and a refusal by the field all end in the same beep.
  if (index < 0 || !Choose(index)) Beep();
}

// --- Places and painting ------------------------------------------------------------------------------------

TSize TfcCustomColorCombo::SwatchSize() const {
  // With an item height of 16, a client height of 21 and a margin of 2 the side is 12. A
  // ColorWidth of 0 gives 12 by 12, one of 30 gives 30 by 12.
  const int side = std::min(options_.ItemHeight(), ClientHeight()) - 2 * list_.ColorMargin();
  return {options_.ColorWidth() ? options_.ColorWidth() : side, side};
}

TRect TfcCustomColorCombo::GetEditRect() {
  TRect rect = inherited::GetEditRect();
  if (color_alignment_ == taRightJustify) rect.Right -= GetColorAreaWidth();
  // A wide swatch still leaves 10 pixels for the text.
  rect.Right = std::max(rect.Right, rect.Left + 10);
  return rect;
}

TRect TfcCustomColorCombo::GetTextRect(const TRect& rect, bool grid_cell) {
  TRect text = inherited::GetTextRect(rect, grid_cell);
  // GetEditRect makes this room for the control itself, so it is taken off here only for grid
  // cells and painted copies.
  if (color_alignment_ == taRightJustify && (grid_cell || PaintingCopy())) text.Right -= GetColorAreaWidth();
  return text;
}

void TfcCustomColorCombo::DrawColorSwatch(TCanvas& canvas, const TRect& rect, bool highlight, TColor color) {
  const TColor outline = !Enabled() ? clGrayText : highlight ? clHighlightText : clWindowText;
  fcDrawSwatch(canvas, rect, color, outline, options_.Options().Has(ccoShowColorNames));
}

void TfcCustomColorCombo::PaintText(TCanvas& canvas, const TRect& rect, bool highlight, bool grid_cell,
                                    const std::string& text) {
  std::string name = text;
  const TPaintCopy* copy = PaintingCopy();
  if (copy && !copy->Text) GetMappedDisplayText(text, name);
  const bool marked = PaintCaption(canvas, rect, highlight, grid_cell, name, UnboundAlignment());
  const TRect line = GetTextRect(rect, grid_cell);
  const auto [width, height] = SwatchSize();
  // With a swatch 12 wide and a margin of 2 the colour area is 15: text from 15 on puts the swatch
  // at 0, text that ends at 85 puts it at 87.
  const int left =
      color_alignment_ == taRightJustify ? line.Right + list_.ColorMargin() : line.Left - GetColorAreaWidth();
  const TRect swatch = TRect::Of(left, (line.Top + line.Bottom - height) / 2, width, height);
  // selected_ belongs to the current record; a cell or a copy may show another, so its colour
  // comes from the name.
  DrawColorSwatch(canvas, swatch, marked, copy || grid_cell ? ColorOfName(name) : selected_);
}

void TfcCustomColorCombo::PaintGridCell(TCanvas& canvas, const TRect& rect, bool highlight) {
  std::string name = Field() ? Field()->Text() : Text();
  // For an integer field the number is replaced by the colour's name; otherwise the field's own
  // text stays.
  if (Field()) GetMappedDisplayText(Field()->AsString(), name);
  PaintText(canvas, rect, highlight, true, name);
}
