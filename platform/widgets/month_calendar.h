#pragma once

#include "platform/core/datetime.h"
#include "platform/ui/scroll.h"

enum TCalendarPart {
  cpNowhere,
  cpTitleMonth,
  cpTitleYear,
  cpPrevious,
  cpNext,
  cpDay,
  cpGap,
  cpDayName,
  cpWeekNumber,
  cpToday
};

// What stands at a point. A day of another month that shows at the edge has its own month and year; a hit on the title
// says the month below it. Day is 0 where there is none.
struct TCalendarHit {
  TCalendarPart Part = cpNowhere;
  int Year = 0, Month = 0, Day = 0;
};

enum TCalendarColor { ccBackground, ccText, ccTitleBack, ccTitleText, ccMonthBack, ccTrailingText };

enum TCalendarOption { coWeekNumbers, coNoToday, coNoTodayCircle, coMultiSelect };
using TCalendarOptions = TSet<TCalendarOption>;

// The window under the suite's month calendar: as many months as fit, twelve at most, each with its title, the days'
// names and six weeks, and below them a line for today. Days are whole TDateTime values. It has no keys and menus of
// its own and never takes the focus; the suite decides about limits and titles before it passes a press on. BorderStyle
// bsSingle gives it a line around.
class TCustomMonthCalendar : public TScrollingWinControl {
  CLASS_OF(TCustomMonthCalendar, TScrollingWinControl)
 public:
  explicit TCustomMonthCalendar(TComponent* owner);

  TRole Role() const override { return rlTable; }
  int AccessibleItemCount() const override;
  TAccessibleItem AccessibleItem(int index) const override;
  void ChooseAccessibleItem(int index) override;

 protected:
  TCalendarHit HitAt(TPoint point) const;

  // Chooses a day, and scrolls its month into view. False outside the range. Reports nothing.
  bool SetCurSel(TDateTime day);

  // With coMultiSelect, from the earlier day to the later one; false when that is out of range or too long.
  bool SetSelRange(TDateTime from, TDateTime to);
  TDateTime SelFirst() const { return first_; }
  TDateTime SelLast() const { return last_; }
  void SetMaxSelCount(int days) { max_count_ = days; }

  void SetRange(TDateTime min, TDateTime max);  // 0: no limit at that end
  TSize MinSize() const;                        // of the whole control, for its font
  TDate ShownMonth() const { return month_; }   // the first day of the first one
  int MonthDelta() const { return sheets_; }    // how many months show
  void ScrollMonths(int months);                // the chosen day stays
  void SetFirstDayOfWeek(int day);              // 0: Monday
  void SetCalendarColor(TCalendarColor which, TColor color);
  void SetCalendarOptions(TCalendarOptions options);

  // The user picked a day, or today's line.
  virtual void SelChanged() {}

  // Which days of that month are bold, bit 0 for the first. Asked for the shown months and the two beside them,
  // whenever they change.
  virtual std::uint32_t BoldDays(int /*year*/, int /*month*/) { return 0; }
  void AskBoldDays();  // again, because the answers have changed

  void PaintBackground(TCanvas&) override {}
  void Paint(TCanvas& canvas) override;
  void CreateWnd() override;
  void FontChanged() override;
  void Resize() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  struct TPlaces;
  TPlaces Places(int sheet = 0) const;            // a sheet is one of the shown months, from 0
  TDateTime DayAt(int sheet, int cell) const;     // 0 to 41
  bool ShowsDay(int sheet, TDateTime day) const;  // of other months only before the first and behind the last
  void PaintSheet(TCanvas& canvas, int sheet);
  void PaintDays(TCanvas& canvas, int sheet, const TPlaces& places);
  void PaintToday(TCanvas& canvas);
  void SheetsChanged();
  bool InRange(TDateTime day) const;
  bool ShowsMonthOf(TDateTime day) const;
  void ShowMonthOf(TDateTime day);
  void Pick(TDateTime day, bool extend);

  TDateTime first_, last_, min_ = 0, max_ = 0, anchor_ = 0;
  TDate month_;
  TColor colors_[6];
  std::vector<std::uint32_t> bold_;  // from the month before the shown ones to that behind them
  int sheets_ = 1;                   // as many as fit
  int first_day_ = 6, max_count_ = 31;
  TCalendarOptions options_;
  bool picking_ = false;
};
