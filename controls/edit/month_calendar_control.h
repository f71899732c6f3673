#pragma once

#include "platform/ui/menu.h"
#include "platform/widgets/month_calendar.h"

class TwwMonthCalendar;

struct EDateTimeError : Exception {
  using Exception::Exception;
};

// The first and the last day that one may choose; 0: no limit. What lies outside raises EDateTimeError.
struct TDateLimits {
  TDateTime Min = 0, Max = 0;
  void SetMin(TDateTime day);
  void SetMax(TDateTime day);
  void Check(TDateTime day) const { CheckMax(day), CheckMin(day); }

 private:
  void CheckMin(TDateTime day) const;
  void CheckMax(TDateTime day) const;
};

// The colours of a calendar, or of the one that a date picker opens.
class TwwDateTimeColors : public TPersistent {
  CLASS_OF(TwwDateTimeColors, TPersistent)
 public:
  explicit TwwDateTimeColors(TComponent* owner) : owner_(owner) {}

  TColor TextColor() const { return colors_[ccText]; }
  void SetTextColor(TColor color) { Set(ccText, color); }
  TColor TitleBackColor() const { return colors_[ccTitleBack]; }
  void SetTitleBackColor(TColor color) { Set(ccTitleBack, color); }
  TColor TitleTextColor() const { return colors_[ccTitleText]; }
  void SetTitleTextColor(TColor color) { Set(ccTitleText, color); }
  TColor MonthBackColor() const { return colors_[ccMonthBack]; }
  void SetMonthBackColor(TColor color) { Set(ccMonthBack, color); }
  TColor TrailingTextColor() const { return colors_[ccTrailingText]; }  // days of other months
  void SetTrailingTextColor(TColor color) { Set(ccTrailingText, color); }

  void Assign(const TObject& source) override;

 private:
  friend class TwwMonthCalendar;
  void Set(TCalendarColor which, TColor color);
  TComponent* owner_;
  TColor colors_[6] = {clWindow, clWindowText, clActiveCaption, clMenu, clWindow, clGrayText};
};

// The menu that a click on the year opens.
class TwwPopupYearOptions : public TPersistent {
  CLASS_OF(TwwPopupYearOptions, TPersistent)
 public:
  int YearsPerColumn() const { return years_; }
  void SetYearsPerColumn(int years) { years_ = years; }
  int NumberColumns() const { return columns_; }
  void SetNumberColumns(int columns) { columns_ = columns; }
  int StartYear() const { return start_; }
  void SetStartYear(int year) { start_ = year; }
  bool ShowEditYear() const { return edit_year_; }  // with an entry that asks for any year
  void SetShowEditYear(bool value) { edit_year_ = value; }
  void Assign(const TObject& source) override;

 private:
  int years_ = 10, columns_ = 2, start_ = 1990;
  bool edit_year_ = false;
};

enum TwwMonthOption { mdoDayState, mdoWeekNumbers, mdoNoToday, mdoNoTodayCircle, mdoMultiSelect };
ENUM_NAMES(TwwMonthOption, mdoDayState, mdoWeekNumbers, mdoNoToday, mdoNoTodayCircle, mdoMultiSelect)
using TwwMonthOptions = TSet<TwwMonthOption>;

enum TwwCalDayOfWeek {
  wwdowMonday,
  wwdowTuesday,
  wwdowWednesday,
  wwdowThursday,
  wwdowFriday,
  wwdowSaturday,
  wwdowSunday,
  wwdowLocaleDefault
};
ENUM_NAMES(TwwCalDayOfWeek, wwdowMonday, wwdowTuesday, wwdowWednesday, wwdowThursday, wwdowFriday, wwdowSaturday,
           wwdowSunday, wwdowLocaleDefault)
int FirstDayOfWeekNumber(TwwCalDayOfWeek day);  // 0: Monday

using TCalcBoldDayEvent = TEvent<TObject*, TDateTime, int /*month*/, int /*day*/, int /*year*/, bool& /*bold*/>;
// Mouse events with the month, day and year under the mouse; the day is 0 where there is none.
using TmcMouseUPDownEvent = TEvent<TObject*, TMouseButton, TShiftState, int, int, int, int, int>;
using TmcMouseMoveEvent = TEvent<TObject*, TShiftState, int, int, int, int, int>;

// As many months as fit, in which one picks a day, by mouse, arrows and page keys, between MinDate and MaxDate (0: no
// limit). What would leave them ends at the limit, with a beep. The month and the year of its title open menus.
class TwwMonthCalendar : public TCustomMonthCalendar {
  CLASS_OF(TwwMonthCalendar, TCustomMonthCalendar)
 public:
  explicit TwwMonthCalendar(TComponent* owner);
  ~TwwMonthCalendar() override;

  // The date with its time of day; now, at first. Setting one part keeps the other. Outside the limits EDateTimeError
  // is raised and nothing changes.
  TDateTime Date() const { return value_; }
  void SetDate(TDateTime day);
  TDateTime Time() const { return value_; }
  void SetTime(TDateTime time);
  void SetCurrentDate(TDateTime value);  // moved to the nearest limit instead

  // Setting a limit does not move the date; it raises when it lies beyond the other one.
  TDateTime MinDate() const { return limits_.Min; }
  void SetMinDate(TDateTime day);
  TDateTime MaxDate() const { return limits_.Max; }
  void SetMaxDate(TDateTime day);

  TwwMonthOptions Options() const { return options_; }
  virtual void SetOptions(TwwMonthOptions options);
  TwwDateTimeColors& CalColors() { return colors_; }
  TwwPopupYearOptions& PopupYearOptions() { return year_options_; }
  TwwCalDayOfWeek FirstDayOfWeek() const { return first_day_; }
  void SetFirstDayOfWeek(TwwCalDayOfWeek day);

  // The chosen days with mdoMultiSelect: whole ones, the earlier one first.
  int MaxSelectCount() const { return max_select_; }
  void SetMaxSelectCount(int days);
  TDateTime GetSelStart() const { return Options().Has(mdoMultiSelect) ? SelFirst() : 0; }
  TDateTime GetSelEnd() const { return Options().Has(mdoMultiSelect) ? SelLast() : 0; }
  void SetSelStart(TDateTime day);
  void SetSelEnd(TDateTime day);
  bool SetSelectionRange(TDateTime a, TDateTime b);

  bool IsMenuShowing() const;                  // of months or years
  bool HandleKey(int key, TShiftState shift);  // what KeyDown does with it; for who has the focus in its place

  TNotifyEvent OnChange;  // the user chose another date
  TCalcBoldDayEvent OnCalcBoldDay;
  TmcMouseUPDownEvent OnMouseDown, OnMouseUp;
  TmcMouseMoveEvent OnMouseMove;

  void SetBounds(int left, int top, int width, int height) override;  // never below the size that it needs
  void Loaded() override;

 protected:
  bool InLimits(TDateTime day) const;

  virtual void Change() { OnChange(this); }
  virtual void FocusIfVisible() { TakeFocus(); }  // when it is clicked

  void SelChanged() override;
  std::uint32_t BoldDays(int year, int month) override;
  void FontChanged() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;

 private:
  friend class TwwDateTimeColors;
  void ApplyColors();
  TDateTime Clamped(TDateTime day) const;
  void MoveTo(TDateTime day);  // by the user: at most to a limit, with a beep
  void StepMonth(int months);
  void BeginRange(TDateTime day);
  void ExtendSelection(int days);
  void ShowMonthMenu(const TCalendarHit& hit, TPoint at);
  void ShowYearMenu(const TCalendarHit& hit, TPoint at);
  int FirstMenuYear(int shown, int column, int count) const;
  void ChooseYear(int year, int shown);
  void AskYear(int shown);
  TDateTime InMonth(int year, int month) const;  // the present day there, or that month's last one
  TPoint MenuPoint(TCalendarPart part, TPoint at, int step) const;

  TDateTime value_;
  TDateLimits limits_;
  TwwDateTimeColors colors_{this};
  TwwPopupYearOptions year_options_;
  TwwMonthOptions options_{mdoDayState};
  TwwCalDayOfWeek first_day_ = wwdowLocaleDefault;
  TPopupMenu &month_menu_, &year_menu_;
  int max_select_ = 31;
  bool range_changed_ = false;
  std::pair<TDateTime, TDateTime> range_before_;  // as it was before the mouse was pressed
};
