#pragma once

#include <optional>

#include "controls/edit/date_entry.h"
#include "controls/edit/framed_edit.h"
#include "controls/edit/month_calendar_control.h"
#include "controls/edit/typing.h"
#include "controls/services/cell_control.h"
#include "controls/services/intl.h"
#include "platform/data/field_data_link.h"
#include "platform/widgets/drop_down.h"
#include "platform/widgets/edit.h"

class TwwDBCustomDateTimePicker;

enum TwwDTCalAlignment { wwdtaLeft, wwdtaRight, wwdtaCenter };
ENUM_NAMES(TwwDTCalAlignment, wwdtaLeft, wwdtaRight, wwdtaCenter)

// The calendar that a date picker opens.
class TwwCalendarOptions : public TPersistent {
  CLASS_OF(TwwCalendarOptions, TPersistent)
 public:
  explicit TwwCalendarOptions(TComponent* picker) : colors_(picker) {}

  TwwDTCalAlignment Alignment() const { return alignment_; }
  void SetAlignment(TwwDTCalAlignment alignment) { alignment_ = alignment; }
  TwwDateTimeColors& Colors() { return colors_; }
  TFont& Font() { return font_; }
  TwwMonthOptions Options() const { return options_; }
  void SetOptions(TwwMonthOptions options) { options_ = options; }
  TwwPopupYearOptions& PopupYearOptions() { return year_options_; }
  TwwCalDayOfWeek FirstDayOfWeek() const { return first_day_; }
  void SetFirstDayOfWeek(TwwCalDayOfWeek day) { first_day_ = day; }

  int Width = 0, Height = 0;  // 0: what it needs

 private:
  TwwDateTimeColors colors_;
  TFont font_;
  TwwPopupYearOptions year_options_;
  TwwDTCalAlignment alignment_ = wwdtaLeft;
  TwwMonthOptions options_{mdoDayState};
  TwwCalDayOfWeek first_day_ = wwdowLocaleDefault;
};

// The open calendar of a picker, which keeps the focus. Every change in it is the picker's at once.
class TwwPopupCalendar : public TwwMonthCalendar {
  CLASS_OF(TwwPopupCalendar, TwwMonthCalendar)
 public:
  explicit TwwPopupCalendar(TwwDBCustomDateTimePicker* picker);

 protected:
  void Change() override;
  void FocusIfVisible() override {}
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  TwwDBCustomDateTimePicker& picker_;
  bool pressed_ = false;
};

// How Up and Down change the minutes.
class TwwDTInterval : public TPersistent {
  CLASS_OF(TwwDTInterval, TPersistent)
 public:
  int MinutesInterval() const { return minutes_; }
  void SetMinutesInterval(int minutes) { minutes_ = minutes; }
  bool RoundMinutes() const { return round_; }  // they stay multiples of it
  void SetRoundMinutes(bool value) { round_ = value; }

 private:
  int minutes_ = 1;
  bool round_ = false;
};

// An edit for a date, a time or both, of a field or for itself. One part of the text (date_format.h) is always marked:
// Left and Right mark another one, Up, Down, + and - step it, and what is typed goes there and on into the next ones
// (date_entry.h). Any other key, a click and leaving end the typing. What is no date then, as "12/2025", stands there
// as it was typed (platform/ui/refusal.h), and the value is the one from before. The button, F4 and Alt+Down open a
// calendar.
class TwwDBCustomDateTimePicker : public TwwFramedEdit<TCustomEdit>, public TwwCellControl, public TValueField {
  CLASS_OF(TwwDBCustomDateTimePicker, TwwFramedEdit<TCustomEdit>)
 public:
  explicit TwwDBCustomDateTimePicker(TComponent* owner);
  ~TwwDBCustomDateTimePicker() override;

  // --- Value; 0 is no date, or midnight ---------------------------------------------------------------------
  // Half typed digits count. Setting date or time keeps the other; outside the limits EDateTimeError is raised and the
  // value stays. A picker for times has no date, one for dates no time.
  TDateTime Date() const;
  void SetDate(TDateTime value);
  TDateTime Time() const;
  void SetTime(TDateTime value);
  TDateTime DateTime() const;
  void SetDateTime(TDateTime value);  // outside the limits: shown, and raises

  TDateTime MinDate() const { return limits_.Min; }  // whole days; 0: no limit
  void SetMinDate(TDateTime day) { limits_.SetMin(day); }
  TDateTime MaxDate() const { return limits_.Max; }
  void SetMaxDate(TDateTime day) { limits_.SetMax(day); }
  int Epoch() const { return epoch_; }  // the first of the hundred years that two digits mean
  void SetEpoch(int year) { epoch_ = year; }

  // --- Field ------------------------------------------------------------------------------------------------
  TDataSource* DataSource() const { return link_.DataSource(); }
  void SetDataSource(TDataSource* source);
  const std::string& DataField() const { return link_.FieldName(); }
  void SetDataField(const std::string& name);
  TField* Field() const { return link_.Field(); }
  TObject* DataLink() override { return &link_; }
  bool ReadOnly() const override { return link_.ReadOnly(); }
  void SetReadOnly(bool value);
  bool EditCanModify() const;
  bool HoldsValue() const override { return true; }
  std::string WhyMisfit() const override;
  virtual bool CanEdit() const;  // its record is being edited, or its field is a computed one that may be typed into

  // --- Text -------------------------------------------------------------------------------------------------
  TwwDTEditDataType UnboundDataType() const { return unbound_type_; }  // what it edits without a field
  void SetUnboundDataType(TwwDTEditDataType type);
  const std::string& DisplayFormat() const { return display_format_; }
  void SetDisplayFormat(const std::string& format);
  TDTDateFormat DateFormat() const { return date_format_; }  // where neither it nor its field has a format
  void SetDateFormat(TDTDateFormat format);

  std::string GetEffectiveDisplayFormat(bool allow_default = true) const;
  std::string GetExpandedDisplayFormat() const { return ExpandDisplayFormat(GetEffectiveDisplayFormat()); }
  bool IsDateOnly() const { return EditedType() == wwDTEdtDate; }
  bool IsTimeOnly() const;  // also a date and time whose format shows no date
  bool IsDateTime() const { return EditedType() == wwDTEdtDateTime; }
  bool ShowsDateOnly() const;
  std::string FormatValue(TDateTime value) const;
  std::string GetDisplayText(TDateTime value) const;
  int CurrentSubField() const { return Reading().Part; }  // from 1

  // --- Look and calendar ------------------------------------------------------------------------------------
  TwwButtonEffects& ButtonEffects() { return button_.Effects(); }
  TBitmap& ButtonGlyph() { return button_.Glyph(); }  // with cbsCustom
  TwwComboButtonStyle ButtonStyle() const { return button_.ButtonStyle(); }
  void SetButtonStyle(TwwComboButtonStyle style) { button_.SetButtonStyle(style); }
  int ButtonWidth() const { return button_.ButtonWidth(); }
  void SetButtonWidth(int width) { button_.SetButtonWidth(width); }
  bool ShowButton() const { return show_button_; }
  void SetShowButton(bool value);
  TwwCalendarOptions& CalendarAttributes() { return calendar_attributes_; }
  TwwDTInterval& Interval() { return interval_; }
  bool AutoFillDateAndTime() const { return auto_fill_; }  // an empty one begins with the present time, too
  void SetAutoFillDateAndTime(bool value) { auto_fill_ = value; }
  bool DevoVirev() const { return false; }
  void SetDevoVirev(bool) {}  // forms store it

  virtual void DropDown();
  virtual void CloseUp(bool accept);  // not accepted: the value from before is back
  bool IsDroppedDown() const override { return drop_down_.Shown(); }
  bool HasCaret() const override { return false; }                // one part of the date is marked
  TwwPopupCalendar* Calendar() const { return calendar_.Get(); }  // null until it is first opened

  TCalcBoldDayEvent OnCalcBoldDay;
  TNotifyEvent OnDropDown, OnCloseUp;

  void Loaded() override;
  bool Stores(std::string_view property) const override;
  void WndProc(TMessage& message) override;

 protected:
  virtual void DrawButton(TCanvas&, const TRect&, TLooks, bool& /*default_draw*/) {}

  void SetEditRect() override;
  void Change() override;
  void DoCut() override;
  void DoPaste() override;
  void DoUndo() override;
  void Enter() override;
  void Exit() override;
  void FocusLost() override;
  void CancelMode(TControl* sender) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void Paint(TCanvas& canvas) override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  friend class TwwPopupCalendar;

  // Field
  void DataChange(TObject*);
  void UpdateData(TObject*);
  bool IsFieldMissing() const;  // it has a data source or a field's name, but no field
  bool IsRequired() const { return Field() && Field()->Required(); }
  TwwDTEditDataType EditedType() const;
  void SetModifiedState(bool value);
  bool BeginEdit();  // before every change by the user; false: it must not happen

  // Value and text
  void CheckLimits(TDateTime value) const;
  TDateRules Rules() const;
  TDateReading Reading() const { return ReadEntry(entry_, Rules()); }
  TDateTime StartingValue() const;    // where an empty one begins
  void Put(const TDateState& state);  // in place of what is being typed
  void PutByUser(const TDateState& state);
  void UpdateText();
  void TextTypeChanged();  // what it edits, or how that looks
  std::optional<TDateState> ReadText(const std::string& text) const;
  void WriteFromCalendar(TDateTime day);
  void ButtonClick(TObject*);
  void PaintCopyText(TCanvas& canvas, const TPaintCopy& copy);

  // Keys
  void MarkPart();
  void SelectSubField(int number);  // the nearest that there is
  void SelectWholeText();
  bool WholeTextSelected() const { return !Text().empty() && SelLength() == static_cast<int>(Text().size()); }
  void EndEntry();                     // what is being typed becomes the value; what is no date stays as typed
  bool ApplyTypedText();               // the same; false: it is no date, and has told why
  void Show(const TDateEntry& entry);  // in place of the present one
  void TypeCharacter(char typed);
  void MoveAlong(int parts);
  void StepPart(int key);
  void Erase();
  void TakeBack();

  TFieldDataLink link_{this};
  TwwFieldButton& button_;
  TwwCalendarOptions calendar_attributes_{this};
  TwwDTInterval interval_;
  TRef<TwwPopupCalendar> calendar_;
  TDropDown drop_down_{*this, [this] { CloseUp(true); }};
  std::string display_format_;
  TDateEntry entry_;  // value, text and marking are read from it
  TDateState at_entry_;
  TDateEntry at_drop_down_;
  TDateLimits limits_;
  int epoch_;
  TwwDTEditDataType unbound_type_ = wwDTEdtDateTime;
  TDTDateFormat date_format_ = dfShort;
  bool auto_fill_ = false, show_button_ = true, filling_ = false, modified_at_drop_down_ = false;
};

class TwwDBDateTimePicker : public TwwDBCustomDateTimePicker {
  CLASS_OF(TwwDBDateTimePicker, TwwDBCustomDateTimePicker)
 public:
  using TwwDBCustomDateTimePicker::TwwDBCustomDateTimePicker;
};
