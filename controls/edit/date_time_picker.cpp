// A date picker's value, field, look and calendar. Its keys are in date_time_picker_keys.cpp.
#include "controls/edit/date_time_picker.h"

#include "controls/edit/typing.h"
#include "controls/services/date_text.h"
#include "controls/services/field_texts.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/message.h"

PUBLISHED(TwwCalendarOptions) {
  PROPERTY(Alignment, wwdtaLeft);
  OBJECT(Colors);
  OBJECT(Font);
  PROPERTY(Options, TwwMonthOptions{mdoDayState}.Bits());
  OBJECT(PopupYearOptions);
  PROPERTY(FirstDayOfWeek, wwdowLocaleDefault);
}

PUBLISHED(TwwPopupCalendar) {}

PUBLISHED(TwwDTInterval) {
  PROPERTY(MinutesInterval, 1);
  PROPERTY(RoundMinutes, false);
}

PUBLISHED(TwwDBCustomDateTimePicker) {
  PROPERTY(AutoFillDateAndTime, false);
  PROPERTY(AutoSize, true);
  OBJECT(ButtonEffects);
  OBJECT(ButtonGlyph);
  PROPERTY(ButtonStyle, cbsDownArrow);
  PROPERTY(ButtonWidth, 0);
  OBJECT(CalendarAttributes);
  PROPERTY(Controller, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DataField, "");
  PROPERTY(UnboundDataType, wwDTEdtDateTime);
  PROPERTY(DateFormat, dfShort);
  PROPERTY(DisplayFormat, "");
  PROPERTY(DisableThemes, false);
  // Has no fixed value beside it, as the constructor takes the first one from GlobalIntl().
  PROPERTY(Epoch);
  OBJECT(Frame);
  PROPERTY(DevoVirev, false);
  PROPERTY(ImeMode, "");
  PROPERTY(ImeName, "");
  OBJECT(Interval);
  PROPERTY(MaxDate, 0.0);
  PROPERTY(MinDate, 0.0);
  PROPERTY(ReadOnly, false);
  PROPERTY(ShowButton, true);
  PROPERTY(Date, 0.0);
  PROPERTY(Time, 0.0);
  EVENT(OnCalcBoldDay);
  EVENT(OnCloseUp);
  EVENT(OnDropDown);
}

PUBLISHED(TwwDBDateTimePicker) {}

namespace {

// What was last copied out of a picker: long dates are no text that one could read back.
struct TCopied {
  // Compared with a pasted text in ReadText. A Value without a day means that the text has to be
  // read like any other.
  std::string Text;
  TDateTime Value = 0;
};
// One for all pickers of the program, so a long date copied in one can be pasted into another. It
// is made at first use and not destroyed, so it outlives every picker.
TCopied& Copied() {
  static TCopied& copied = *new TCopied;
  return copied;
}

}  // namespace

TwwDBCustomDateTimePicker::TwwDBCustomDateTimePicker(TComponent* owner)
    : TwwFramedEdit(owner), button_(*new TwwFieldButton(this, frame_)), epoch_(GlobalIntl().DefaultEpochYear()) {
  button_.OnClick = {this, &TwwDBCustomDateTimePicker::ButtonClick};
  // A lambda, so that drawing reaches the virtual DrawButton of a descendant.
  button_.OnDraw = [this](TCanvas& canvas, const TRect& rect, TLooks looks, bool& default_draw) {
    DrawButton(canvas, rect, looks, default_draw);
  };
  link_.OnDataChange = {this, &TwwDBCustomDateTimePicker::DataChange};
  link_.OnUpdateData = {this, &TwwDBCustomDateTimePicker::UpdateData};
  FocusWhenAsked(link_, *this);
  SetButton(button_);
}

TwwDBCustomDateTimePicker::~TwwDBCustomDateTimePicker() = default;

bool TwwDBCustomDateTimePicker::Stores(std::string_view property) const {
  if (property == "ButtonGlyph") return ButtonStyle() == cbsCustom;
  // With a field the value belongs to the record, not to the form.
  if (property == "Date" || property == "Time") return !Field();
  return inherited::Stores(property);
}

void TwwDBCustomDateTimePicker::Loaded() {
  inherited::Loaded();
  if (Field()) link_.Reset();  // a stored Date is no news for it
  TextTypeChanged();
}

// --- Format -------------------------------------------------------------------------------------------------

TwwDTEditDataType TwwDBCustomDateTimePicker::EditedType() const {
  // A field's type goes before UnboundDataType. Whatever is neither ftDate nor ftTime counts as
  // date and time.
  const TField* field = Field();
  if (!field) return unbound_type_;
  return field->DataType() == ftDate ? wwDTEdtDate : field->DataType() == ftTime ? wwDTEdtTime : wwDTEdtDateTime;
}

// A date and time field shown as "hh:mm" is edited as a time, and UpdateData then keeps the
// record's day. Without a field the format has no say, just UnboundDataType.
bool TwwDBCustomDateTimePicker::IsTimeOnly() const {
  const TwwDTEditDataType type = EditedType();
  return type == wwDTEdtTime || (type == wwDTEdtDateTime && Field() && !FormatHasDatePart(GetEffectiveDisplayFormat()));
}

bool TwwDBCustomDateTimePicker::ShowsDateOnly() const {
  const TwwDTEditDataType type = EditedType();
  return type == wwDTEdtDate || (type == wwDTEdtDateTime && Field() && !FormatHasTimePart(GetEffectiveDisplayFormat()));
}

// The picker's own format goes first, then the field's, then the locale's for the edited type.
// Without allow_default an empty result tells that neither of the first two is set, which Rules()
// asks for.
std::string TwwDBCustomDateTimePicker::GetEffectiveDisplayFormat(bool allow_default) const {
  if (!display_format_.empty()) return AdaptDisplayFormat(display_format_);
  const auto* field = dynamic_cast<const TDateTimeField*>(Field());
  if (field && !field->DisplayFormat().empty()) return AdaptDisplayFormat(field->DisplayFormat());
  if (!allow_default) return "";
  const TLocale& locale = Locale();
  const bool is_long = date_format_ == dfLong;
  switch (EditedType()) {
    case wwDTEdtTime: return is_long ? locale.LongTimeFormat : locale.ShortTimeFormat;
    case wwDTEdtDate: return is_long ? locale.LongDateFormat : locale.ShortDateFormat;
    default: return is_long ? locale.LongDateFormat + " " + locale.LongTimeFormat : "c";
  }
}

std::string TwwDBCustomDateTimePicker::FormatValue(TDateTime value) const { return Rules().TextOf({value, false}); }

// 0 is midnight as well as no date, and the entry's Blank tells which: while the picker is blank,
// 0 gives an empty text, else it is written out.
std::string TwwDBCustomDateTimePicker::GetDisplayText(TDateTime value) const {
  return !value && entry_.Before.Blank ? "" : FormatValue(value);
}

// Comes after whatever changes the type, the format or the button. The value stays, only its text
// is written anew. Invalidate is needed besides, as UpdateText does nothing when the text comes
// out the same.
void TwwDBCustomDateTimePicker::TextTypeChanged() {
  SetEditRect();
  UpdateText();
  Invalidate();
}

// A time has no calendar.
void TwwDBCustomDateTimePicker::SetEditRect() {
  // Before the inherited call, so that the room for the text is worked out with the button as it
  // is now.
  button_.SetVisible(show_button_ && !IsTimeOnly());
  inherited::SetEditRect();
}

void TwwDBCustomDateTimePicker::SetUnboundDataType(TwwDTEditDataType type) {
  unbound_type_ = type;
  TextTypeChanged();
}

void TwwDBCustomDateTimePicker::SetDisplayFormat(const std::string& format) {
  display_format_ = format;
  TextTypeChanged();
}

void TwwDBCustomDateTimePicker::SetDateFormat(TDTDateFormat format) {
  date_format_ = format;
  TextTypeChanged();
}

// --- Value --------------------------------------------------------------------------------------------------

TDateRules TwwDBCustomDateTimePicker::Rules() const {
  if (IsFieldMissing()) return {};  // nothing shows
  const std::string format = GetEffectiveDisplayFormat();
  // The long default format drops its time at midnight: July 4 at 13:05 shows day and time, at
  // 0:00 the long date alone. A format set here or at the field is kept whole.
  const bool only_day = date_format_ == dfLong && !IsTimeOnly() && GetEffectiveDisplayFormat(false).empty();
  // Everything date_entry.h needs to read, step and write a value, made anew on each call, so a
  // changed locale, field or limit counts at once. Day 0 of a TDateTime means no date here, so
  // without a MinDate the range begins one day later, on 1899-12-31.
  return {.Format = ExpandDisplayFormat(format),
          .MidnightFormat = ExpandDisplayFormat(only_day ? Locale().LongDateFormat : format, true),
          .Edits = IsTimeOnly()      ? wwDTEdtTime
                   : ShowsDateOnly() ? wwDTEdtDate
                                     : wwDTEdtDateTime,
          .Start = StartingValue(),
          .Min = limits_.Min ? limits_.Min : EncodeDate(1899, 12, 31),
          .Max = limits_.Max ? limits_.Max : EncodeDate(9999, 12, 31),
          .Epoch = epoch_,
          .FirstDayOfWeek = FirstDayOfWeekNumber(calendar_attributes_.FirstDayOfWeek())};
}

TDateTime TwwDBCustomDateTimePicker::StartingValue() const {
  if (IsTimeOnly()) return Now();
  const TDateTime today = Today();
  // When today is outside the limits, the nearer limit is the start: with a MaxDate of 2020-12-31
  // an empty picker begins on that day.
  if (limits_.Max && today > DateOf(limits_.Max)) return DateOf(limits_.Max);
  if (limits_.Min && today < DateOf(limits_.Min)) return DateOf(limits_.Min);
  // With "c" just the day is filled in, at midnight, so no time shows until one is typed.
  if (auto_fill_) return ShowsDateOnly() || SameText(GetEffectiveDisplayFormat(), "c") ? today : Now();
  const TDate date = DecodeDate(today);
  // A format without a day, as "mm/yyyy", would hide which day is stored, so it begins on the
  // first: on May 17 that gives May 1. The expanded format is searched, since "c" has no 'd' to
  // find.
  const bool has_day = GetExpandedDisplayFormat().find('d') != std::string::npos;
  return has_day ? today : EncodeDate(date.Year, date.Month, 1);
}

// Drops what is being typed but keeps the marked part, so one can go on in the same place.
void TwwDBCustomDateTimePicker::Put(const TDateState& state) {
  entry_ = {state, entry_.Part};
  UpdateText();
}

// Doesn't ask BeginEdit: callers do that first, or a record that may not be changed would be
// marked as changed.
void TwwDBCustomDateTimePicker::PutByUser(const TDateState& state) {
  Put(state);
  SetModifiedState(true);
}

TDateTime TwwDBCustomDateTimePicker::DateTime() const { return Reading().State.Value; }
// A time picker's value may carry the day of its record, which is held back here. Time() asks for
// the type alone, so a date and time whose format hides the time still gives it.
TDateTime TwwDBCustomDateTimePicker::Date() const { return IsTimeOnly() ? 0 : DateOf(DateTime()); }
TDateTime TwwDBCustomDateTimePicker::Time() const { return IsDateOnly() ? 0 : TimeOf(DateTime()); }

void TwwDBCustomDateTimePicker::CheckLimits(TDateTime value) const {
  // A value without a day passes, or a picker with limits could not be emptied.
  if (DateOf(value) && !IsTimeOnly()) limits_.Check(value);
}

void TwwDBCustomDateTimePicker::SetDate(TDateTime value) {
  if (IsTimeOnly()) return;
  // Checked before anything changes, so a refused date leaves the value alone. SetDateTime checks
  // at its end instead.
  CheckLimits(value);
  // No date takes the time with it: setting 0 on July 4, 13:05 leaves the picker blank, not at
  // 13:05.
  SetDateTime(DateOf(value) ? JoinDateTime(value, DateTime()) : 0);
}

void TwwDBCustomDateTimePicker::SetTime(TDateTime value) {
  if (!IsDateOnly()) SetDateTime(JoinDateTime(DateTime(), value));
}

void TwwDBCustomDateTimePicker::SetDateTime(TDateTime value) {
  // Asked before Put, since a new text changes the selection.
  const bool whole = WholeTextSelected();
  // 0 empties a picker, except one for times, where it is midnight.
  Put({value, !value && !IsTimeOnly()});
  if (Focused()) whole ? SelectWholeText() : MarkPart();
  // Has to come before SetModifiedState, which would make this look like a change by the user.
  if (!Modified()) at_entry_ = entry_.Before;  // what Escape comes back to
  if (TakesTypingNow(link_)) SetModifiedState(true);
  CheckLimits(value);
}

void TwwDBCustomDateTimePicker::UpdateText() {
  const std::string text = Reading().Text;
  if (text == Text()) return;
  // While filling_ is set, Change() doesn't read the text back as somebody else's. The modified
  // mark is put back afterwards, as a new text by itself is no change of the value.
  const TMeanwhile filling(filling_, true);
  const bool modified = Modified();
  SetText(text);
  SetModified(modified);
  Invalidate();
}

namespace {

// "2026-05-17", as spreadsheets write it in every country.
std::optional<TDateTime> ScanStandardDate(std::string_view text, int& pos) {
  int parts[3];
  // The year needs exactly four digits, month and day one or two. `at` moves to the dash and ++at
  // steps over it: in "2026-05-17" the parts begin at 0, 5 and 8. pos ends at 10, behind the day,
  // where a time may follow.
  for (std::size_t i = 0, at = 0; i < 3; ++i, ++at) {
    const std::size_t end = std::min(text.find_first_not_of("0123456789", at), text.size());
    if (i == 0 ? end != 4 : end == at || end > at + 2) return {};
    parts[i] = StrToIntDef(text.substr(at, end - at), 0);
    pos = static_cast<int>(end);
    if (i < 2 && (end == text.size() || text[at = end] != '-')) return {};
  }
  // Digits that are no day, as "2026-02-30", give nothing, and ReadText tries the locale's way
  // next.
  if (!IsDate(parts[0], parts[1], parts[2])) return {};
  return EncodeDate(parts[0], parts[1], parts[2]);
}

}  // namespace

auto TwwDBCustomDateTimePicker::ReadText(const std::string& text) const -> std::optional<TDateState> {
  const std::string_view trimmed = Trim(text);
  // An empty text is a value, the blank one. No result at all means that the text can't be read.
  if (trimmed.empty()) return TDateState{};
  int pos = 0;
  const auto at_end = [&] { return pos >= static_cast<int>(trimmed.size()); };
  if (IsTimeOnly()) {
    const auto time = ScanTime(trimmed, pos);
    if (!time || !at_end()) return {};
    // The day of the present value stays, since a time picker doesn't show it.
    return TDateState{JoinDateTime(DateTime(), *time), false};
  }
  // Before any scanning, as this brings back the very value that was copied, with what its text
  // doesn't show.
  if (trimmed == Copied().Text && DateOf(Copied().Value)) return TDateState{Copied().Value, false};
  auto date = ScanStandardDate(trimmed, pos);
  // Begins at 0 again, because the first scan moves pos even when it fails: "2026/05" leaves it at
  // 4.
  if (!date) date = ScanDate(trimmed, pos = 0, epoch_);
  if (!date || !DateOf(*date)) return {};
  const auto time = at_end() ? 0 : ScanTime(trimmed, pos);
  if (!time || !at_end()) return {};
  // A time behind the date has to be readable even for a date picker, which then drops it.
  return TDateState{JoinDateTime(*date, IsDateOnly() ? 0 : *time), false};
}

// A text that somebody else put here has to be the value, too.
void TwwDBCustomDateTimePicker::Change() {
  if (!filling_) {
    // What can't be read gives way to the value from before. Put writes the text once more, but
    // with filling_ set, so this doesn't go round in circles.
    Put(ReadText(Text()).value_or(entry_.Before));
    if (TakesTypingNow(link_)) SetModifiedState(true);
  }
  inherited::Change();
}

// --- Field --------------------------------------------------------------------------------------------------

bool TwwDBCustomDateTimePicker::IsFieldMissing() const { return !Field() && (DataSource() || !DataField().empty()); }

void TwwDBCustomDateTimePicker::SetDataSource(TDataSource* source) {
  // Just when a source is taken away. Setting none where there is none, as on loading, must not
  // undo UnboundDataType. SetDataField does the same for the name.
  if (!source && DataSource()) unbound_type_ = wwDTEdtDateTime;
  link_.SetDataSource(source);
  TextTypeChanged();
}

void TwwDBCustomDateTimePicker::SetDataField(const std::string& name) {
  if (name.empty() && !DataField().empty()) unbound_type_ = wwDTEdtDateTime;
  link_.SetFieldName(name);
  TextTypeChanged();
}

void TwwDBCustomDateTimePicker::SetReadOnly(bool value) {
  link_.SetReadOnly(value);
  inherited::SetReadOnly(value);
}

bool TwwDBCustomDateTimePicker::EditCanModify() const {
  if (ReadOnly() || IsFieldMissing()) return false;
  if (!Field()) return true;
  // With AutoEdit the first key may begin the edit, so it is enough that the field can be typed
  // into. Without it the record must be in edit already.
  return DataSource()->AutoEdit() ? CanTypeInto(link_) : TakesTypingNow(link_);
}

bool TwwDBCustomDateTimePicker::CanEdit() const {
  if (!DataSource()) return true;
  const TDataSetState state = DataSource()->State();
  return state == dsEdit || state == dsInsert || (Field() && IsCalculatedOrLookupField(*Field()) && CanTypeInto(link_));
}

// EditCanModify comes first, so that no record is put into edit for a change that is refused
// anyway.
bool TwwDBCustomDateTimePicker::BeginEdit() { return EditCanModify() && (!Field() || BeginTyping(link_)); }

void TwwDBCustomDateTimePicker::SetModifiedState(bool value) {
  if (value && Field()) link_.Modified();
  SetModified(value);
}

void TwwDBCustomDateTimePicker::DataChange(TObject*) {
  if (Is(csDestroying)) return;
  const TField* field = Field();
  // A null field gives the blank state, a field holding 0 a value that isn't blank.
  const TDateState shown = !field || field->IsNull() ? TDateState{} : TDateState{field->AsDateTime(), false};
  // Beginning to edit shows the same again: the part under way stays marked.
  const bool same = shown == entry_.Before && entry_.Typed.empty(), whole = WholeTextSelected();
  // With neither field nor source the picker keeps its own value, half typed digits included. A
  // source without a field shows nothing.
  Put(field || DataSource() ? shown : Reading().State);
  SetEditRect();
  SetModified(false);
  Invalidate();
  if (!frame_.Focused()) return;
  if (same && !whole) return MarkPart();
  if (!same) entry_.Part = 1;
  SelectWholeText();
}

void TwwDBCustomDateTimePicker::UpdateData(TObject*) {
  TField* field = Field();
  if (!field || !Modified() || !TakesTypingNow(link_)) return;
  // Raises, which keeps a text that is no date from being stored as the value from before.
  if (const std::string misfit = WhyMisfit(); !misfit.empty()) DatabaseError(misfit);
  ApplyTypedText();
  const TDateState state = entry_.Before;
  const TDateTime before = field->IsNull() ? 0 : field->AsDateTime();
  // The format hides the day, so the record's own is kept: July 4, 8:00 with 13:05 typed becomes
  // July 4, 13:05. An emptied time leaves that day at midnight, and the field becomes null just
  // when it had no day either.
  if (IsTimeOnly() && IsDateTime()) {
    const TDateTime value = JoinDateTime(before, state.Blank ? 0 : state.Value);
    return !value && state.Blank ? field->Clear() : field->SetAsDateTime(value);
  }
  // Midnight in a time field is 0 too, but not blank, and gets past this to be stored.
  if (state.Blank || (!IsTimeOnly() && !DateOf(state.Value))) return field->Clear();
  if (IsTimeOnly()) return field->SetAsDateTime(TimeOf(state.Value));
  // A date and time field whose format hides the time keeps the record's time. A plain date field
  // gets none.
  field->SetAsDateTime(ShowsDateOnly() ? JoinDateTime(state.Value, IsDateTime() ? before : 0) : state.Value);
}

// --- Focus --------------------------------------------------------------------------------------------------

void TwwDBCustomDateTimePicker::Enter() {
  ShowFocused(true);
  // An ended entry may hold a text that is no date, and that must still stand there when one comes
  // back to mend it. Any other starts afresh from its value.
  if (!entry_.Ended) entry_ = {Reading().State};
  at_entry_ = entry_.Before;
  if (!Field()) SetModified(false);
  inherited::Enter();
  // An empty text has no part to mark, so the caret shows where one types.
  SetCaretVisible(Text().empty());
  if (entry_.Ended || (Parent() && Parent()->InheritsFrom("TwwDBGrid"))) SelectWholeText();
}

void TwwDBCustomDateTimePicker::Exit() {
  // Before LeaveField, so that it meets a finished entry and not half typed digits.
  EndEntry();
  try {
    if (!LeaveField(*this, link_, [this] { inherited::Exit(); })) return;
  } catch (...) {
    MarkPart();  // one goes on typing there
    throw;
  }
  ShowFocused(false);
  SetSelection(0, 0);
  // Done later, when it is known where the focus went: if it has come back by then, the calendar
  // stays for the next opening.
  Post(this, [this] {
    if (calendar_ && !frame_.Focused()) calendar_->Free();
  });
}

void TwwDBCustomDateTimePicker::FocusLost() {
  CloseUp(true);
  inherited::FocusLost();
}

void TwwDBCustomDateTimePicker::CancelMode(TControl* sender) {
  // A click inside the open calendar must not close it.
  if (!drop_down_.Owns(sender)) CloseUp(true);
  inherited::CancelMode(sender);
}

// --- Mouse --------------------------------------------------------------------------------------------------

void TwwDBCustomDateTimePicker::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button != mbLeft || Text().empty()) return inherited::MouseDown(button, shift, x, y);
  const bool focused = TakeFocus();
  // If the typed text is no date, the click marks nothing and the text stays.
  if (focused && ApplyTypedText()) {
    const std::vector<TDateSubField> fields = Rules().Parts(entry_.Before.Value);
    int number = 1;
    // Looks for the first part that ends to the right of x. A separator so belongs to the part
    // behind it: in "07/04/2004" a click on the first slash marks "04". Right of the last end it
    // is the last part.
    while (number < static_cast<int>(fields.size()) &&
           x >= CharPos(fields[static_cast<std::size_t>(number) - 1].End()).X)
      ++number;
    if (shift.Has(ssDouble))
      SelectWholeText();
    else
      SelectSubField(number);
  }
  // Passes over the edit's own handling, which would replace the marking with a caret or a dragged
  // selection.
  TScrollingWinControl::MouseDown(button, shift, x, y);
}

// A part is marked as a whole: nothing to drag.
void TwwDBCustomDateTimePicker::MouseMove(TShiftState shift, int x, int y) {
  TScrollingWinControl::MouseMove(shift, x, y);
}

// --- Clipboard ----------------------------------------------------------------------------------------------

// A copy is always the whole text: a lone day or month is no use anywhere.
void TwwDBCustomDateTimePicker::WndProc(TMessage& message) {
  if (message.Kind != TMessage::Copy) return inherited::WndProc(message);
  if (Text().empty()) return;
  ApplyTypedText();
  const TDateReading reading = Reading();
  // A misfit text is copied as it stands, but without a value, so that pasting doesn't turn it
  // into the date from before.
  Copied() = {Text(), reading.Misfit.empty() ? reading.State.Value : 0};
  SetClipboardText(Text());
}

void TwwDBCustomDateTimePicker::DoCut() {
  if (Text().empty()) return;
  // A required field may not be emptied, so this is asked before the record is put into edit.
  if (IsRequired() || !BeginEdit()) return Beep();
  CopyToClipboard();
  PutByUser({});
  MarkPart();
}

void TwwDBCustomDateTimePicker::DoPaste() {
  if (!BeginEdit()) return Beep();
  const auto read = ReadText(PastedText().value_or(""));
  if (!read || read->Blank) return RefuseInput(*this, IsTimeOnly() ? "That is no time." : "That is no date.");
  // A date outside the limits is refused, not moved to the nearest one that fits.
  if (!IsTimeOnly() && Rules().Clamped(read->Value) != read->Value)
    return RefuseInput(*this, "That date is not allowed here.");
  PutByUser(*read);
  SelectWholeText();
}

// All that was changed since it was entered.
void TwwDBCustomDateTimePicker::DoUndo() { TakeBack(); }

// --- Look ---------------------------------------------------------------------------------------------------

void TwwDBCustomDateTimePicker::SetShowButton(bool value) {
  show_button_ = value;
  TextTypeChanged();
}

void TwwDBCustomDateTimePicker::PaintCopyText(TCanvas& canvas, const TPaintCopy& copy) {
  const TField* field = Field();
  // A given text goes first, then the field's value as it is stored now, not what is being typed
  // here.
  const std::string text = copy.Text         ? *copy.Text
                           : !field          ? Text()
                           : field->IsNull() ? ""
                                             : FormatValue(field->AsDateTime());
  PaintCellText(canvas, text, field ? field->Alignment() : taLeftJustify);
}

void TwwDBCustomDateTimePicker::Paint(TCanvas& canvas) {
  if (const TPaintCopy* copy = PaintingCopy()) return PaintCopyText(canvas, *copy);
  const bool in_cell = PaintCurrentCell(*this, Field(), canvas, ClientRect());
  if (!in_cell) canvas.Font.SetColor(frame_.TextColor());
  // With the focus the text stands left whatever the field says, so that the marking and CharPos
  // fit what is drawn.
  const TAlignment alignment = Field() && !frame_.Focused() ? Field()->Alignment() : taLeftJustify;
  if (alignment == taLeftJustify)
    PaintText(canvas);
  else
    DrawText(canvas, Text(), EditRect(), {tfSingleLine, tfNoPrefix, alignment == taCenter ? tfCenter : tfRight});
  if (!in_cell) frame_.PaintEdge(canvas);
}

// --- Calendar -----------------------------------------------------------------------------------------------

void TwwDBCustomDateTimePicker::ButtonClick(TObject*) {
  if (IsDroppedDown()) return CloseUp(true);
  // TakeFocus can fail, as when the control that has the focus won't let go. Then nothing opens.
  if (TakeFocus()) DropDown();
}

void TwwDBCustomDateTimePicker::DropDown() {
  if (IsDroppedDown() || IsFieldMissing() || IsTimeOnly()) return;
  if (!BeginEdit()) return Beep();
  ApplyTypedText();
  // Saved before Put, so that closing without accepting brings back even a text that is no date.
  // Put then goes on from the last good value.
  at_drop_down_ = entry_;
  Put(entry_.Before);
  modified_at_drop_down_ = Modified();

  if (!calendar_) calendar_ = new TwwPopupCalendar(this);
  TwwPopupCalendar& calendar = *calendar_.Get();
  // Copied on every opening, so changed CalendarAttributes reach a calendar that already exists.
  calendar.CalColors().Assign(calendar_attributes_.Colors());
  calendar.PopupYearOptions().Assign(calendar_attributes_.PopupYearOptions());
  calendar.OnCalcBoldDay = OnCalcBoldDay;
  calendar.Font() = calendar_attributes_.Font();
  // A picker holds one day, so several can't be selected, whatever the options say.
  calendar.SetOptions(calendar_attributes_.Options() - TwwMonthOptions{mdoMultiSelect});
  calendar.SetFirstDayOfWeek(calendar_attributes_.FirstDayOfWeek());
  const TDateRules rules = Rules();
  // The old lower limit goes first, or a new range wholly before the old one would for a moment
  // have its end before its beginning: from 2020-2025 to 2010-2015, 2015 would meet 2020.
  calendar.SetMinDate(0);
  calendar.SetMaxDate(rules.Max);
  calendar.SetMinDate(rules.Min);
  calendar.SetBounds(0, 0, calendar_attributes_.Width, calendar_attributes_.Height);

  // The calendar needs a day to stand on. Opening an empty picker is thus already a change, which
  // CloseUp(false) takes back.
  if (Text().empty()) PutByUser({rules.Start, false});
  calendar.SetCurrentDate(entry_.Before.Value);
  drop_down_.Show(calendar);
  if (const TwwDTCalAlignment alignment = calendar_attributes_.Alignment(); alignment != wwdtaLeft) {
    const TPoint corner = ClientToScreen({0, 0});
    const int left = corner.X - ClientArea().Left;
    // How far the calendar may move right until it ends at the button. A picker of 200 with a
    // button of 20 and a calendar of 160 leaves 20: right moves it by 20, center by 10. A wider
    // calendar makes this negative and moves left.
    const int room = Width() - button_.Area() - calendar.Width();
    const TRect screen = Screen().AreaAt(corner);
    const int most = screen.Right - calendar.Width();
    // Kept on the screen. If it is wider than that, its left edge counts.
    calendar.SetLeft(std::max(screen.Left, std::min(left + (alignment == wwdtaRight ? room : room / 2), most)));
  }
  MarkPart();
  Invalidate();
  OnDropDown(this);
}

void TwwDBCustomDateTimePicker::CloseUp(bool accept) {
  if (!IsDroppedDown()) return;
  if (Capture() == calendar_.Get()) SetCapture(nullptr);
  drop_down_.Hide();
  if (!accept) {
    // Days chosen in the calendar went into the entry at once, so the whole entry and its modified
    // mark are put back.
    entry_ = at_drop_down_;
    UpdateText();
    SetModified(modified_at_drop_down_);
  }
  SelectWholeText();
  Invalidate();
  OnCloseUp(this);
}

void TwwDBCustomDateTimePicker::WriteFromCalendar(TDateTime day) {
  // Asked again for each day, as the record may have left its edit while the calendar was open.
  if (!BeginEdit()) return;
  // Just the day is new, the time stays: July 4, 13:05 becomes July 9, 13:05.
  PutByUser({JoinDateTime(day, entry_.Before.Value), false});
  MarkPart();
}

TwwPopupCalendar::TwwPopupCalendar(TwwDBCustomDateTimePicker* picker) : TwwMonthCalendar(picker), picker_(*picker) {
  SetBorderStyle(bsSingle);
  // Otherwise the picker's font could replace the one from CalendarAttributes.
  SetParentFont(false);
}

void TwwPopupCalendar::Change() {
  inherited::Change();
  picker_.WriteFromCalendar(Date());
}

void TwwPopupCalendar::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  // Before the inherited call, which may turn to another month and put a different day under the
  // mouse.
  const TCalendarHit hit = HitAt({x, y});
  const bool day = hit.Part == cpDay || hit.Part == cpToday;
  // December 9999 may show days of the year 10000, which EncodeDate can't take, so the year is
  // tested first. Days outside the limits leave the calendar open.
  const bool closes = day ? hit.Year < 10000 && InLimits(EncodeDate(hit.Year, hit.Month, hit.Day)) : hit.Part == cpGap;
  pressed_ = button == mbLeft && closes;
  inherited::MouseDown(button, shift, x, y);
}

void TwwPopupCalendar::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  // Closes just when the press began on something that closes and ends inside the calendar. The
  // mark is cleared either way, so it can't count for a later click.
  if (button == mbLeft && std::exchange(pressed_, false) && ClientRect().Contains({x, y})) picker_.CloseUp(true);
}
