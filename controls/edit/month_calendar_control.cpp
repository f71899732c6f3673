/*
 * Adds limits, a time of day, bold days and menus for month and year to the inherited calendar.
 * Mouse, keys and menus work out a day and hand it to SetDate, which raises outside the limits, or
 * to SetCurrentDate, which clamps; the user's paths then call Change, while the setters themselves
 * do not. value_ is the one chosen day with its time and follows only when the inherited calendar
 * accepts a selection. With mdoMultiSelect the range is kept by the inherited calendar, and value_
 * serves as its fixed end when keys extend it.
 */
#include "controls/edit/month_calendar_control.h"

#include "controls/edit/date_format.h"
#include "controls/services/intl.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TwwDateTimeColors) {
  PROPERTY(TextColor, clWindowText);
  PROPERTY(TitleBackColor, clActiveCaption);
  PROPERTY(TitleTextColor, clMenu);
  PROPERTY(MonthBackColor, clWindow);
  PROPERTY(TrailingTextColor, clGrayText);
}

// With these defaults the year menu offers 1990 to 2009, unless the year shown lies outside;
// FirstMenuYear then shifts them.
PUBLISHED(TwwPopupYearOptions) {
  PROPERTY(YearsPerColumn, 10);
  PROPERTY(NumberColumns, 2);
  PROPERTY(StartYear, 1990);
  PROPERTY(ShowEditYear, false);
}

PUBLISHED(TwwMonthCalendar) {
  PROPERTY(TabStop, true);
  PROPERTY(BorderStyle, bsNone);
  OBJECT(CalColors);
  PROPERTY(Date);
  PROPERTY(Time);
  PROPERTY(Options, TwwMonthOptions{mdoDayState}.Bits());
  OBJECT(PopupYearOptions);
  PROPERTY(FirstDayOfWeek, wwdowLocaleDefault);
  PROPERTY(MaxSelectCount, 31);
  // Zero means that there is no limit, as in TDateLimits.
  PROPERTY(MaxDate, 0.0);
  PROPERTY(MinDate, 0.0);
  EVENT(OnCalcBoldDay);
  EVENT(OnChange);
  EVENT(OnMouseDown);
  EVENT(OnMouseUp);
  EVENT(OnMouseMove);
}

namespace {

constexpr int FirstYear = 1, LastYear = 9999;

// A day the month does not have becomes its last one: the 31st in April gives April 30.
TDateTime DayIn(int year, int month, int day) {
  return EncodeDate(year, month, std::min(day, DaysInMonth(year, month)));
}

}  // namespace

// Apart from the locale's default, a value of the enumeration is used as the day's number itself,
// so its order must match the locale's numbering.
int FirstDayOfWeekNumber(TwwCalDayOfWeek day) { return day == wwdowLocaleDefault ? Locale().FirstDayOfWeek : day; }

// --- Settings -----------------------------------------------------------------------------------------------

void TwwDateTimeColors::Set(TCalendarColor which, TColor color) {
  colors_[which] = color;
  // The owner need not be a calendar; the colours are then only stored.
  if (auto* calendar = dynamic_cast<TwwMonthCalendar*>(owner_)) calendar->ApplyColors();
}

void TwwDateTimeColors::Assign(const TObject& source) {
  auto* colors = dynamic_cast<const TwwDateTimeColors*>(&source);
  if (!colors) return inherited::Assign(source);
  // Index 0 keeps its own colour. Source and target both begin at 1, so that the others stay at
  // their places.
  std::copy(std::begin(colors->colors_) + 1, std::end(colors->colors_), colors_ + 1);
  if (auto* calendar = dynamic_cast<TwwMonthCalendar*>(owner_)) calendar->ApplyColors();
}

void TwwPopupYearOptions::Assign(const TObject& source) {
  auto* options = dynamic_cast<const TwwPopupYearOptions*>(&source);
  if (!options) return inherited::Assign(source);
  years_ = options->years_;
  columns_ = options->columns_;
  start_ = options->start_;
  edit_year_ = options->edit_year_;
}

TwwMonthCalendar::TwwMonthCalendar(TComponent* owner)
    : TCustomMonthCalendar(owner),
      value_(Now()),
      month_menu_(*new TPopupMenu(this)),
      year_menu_(*new TPopupMenu(this)) {
  SetTabStop(true);
  month_menu_.SetAlignment(taRightJustify);
  // Also passes the value on to the inherited calendar, which has not heard of it yet.
  SetCurrentDate(value_);
  SetFirstDayOfWeek(first_day_);
}

TwwMonthCalendar::~TwwMonthCalendar() = default;

void TwwMonthCalendar::ApplyColors() {
  for (const TCalendarColor which : {ccBackground, ccText, ccTitleBack, ccTitleText, ccMonthBack, ccTrailingText})
    SetCalendarColor(which, colors_.colors_[which]);
}

void TwwMonthCalendar::SetOptions(TwwMonthOptions options) {
  options_ = options;
  TCalendarOptions shown;
  if (options.Has(mdoWeekNumbers)) shown += {coWeekNumbers};
  if (options.Has(mdoNoToday)) shown += {coNoToday};
  if (options.Has(mdoNoTodayCircle)) shown += {coNoTodayCircle};
  if (options.Has(mdoMultiSelect)) shown += {coMultiSelect};
  SetCalendarOptions(shown);
  // mdoDayState has no counterpart among the inherited options. It works through BoldDays, so the
  // days have to be asked for again.
  AskBoldDays();
  // Other options can need more room. Setting the same bounds again lets SetBounds raise them to
  // the new least size.
  SetBounds(Left(), Top(), Width(), Height());
}

void TwwMonthCalendar::SetFirstDayOfWeek(TwwCalDayOfWeek day) {
  first_day_ = day;
  inherited::SetFirstDayOfWeek(FirstDayOfWeekNumber(day));
}

void TwwMonthCalendar::SetMaxSelectCount(int days) { SetMaxSelCount(max_select_ = days); }

void TwwMonthCalendar::Loaded() {
  inherited::Loaded();
  SetOptions(options_);
  // Properties are read one after the other, so a limit may have come after the date. Now that all
  // are known, the value is clamped to them.
  SetCurrentDate(value_);
}

void TwwMonthCalendar::SetBounds(int left, int top, int width, int height) {
  const TSize least = MinSize();
  inherited::SetBounds(left, top, std::max(width, least.Width), std::max(height, least.Height));
}

void TwwMonthCalendar::FontChanged() {
  inherited::FontChanged();
  // A larger font can raise the least size. The calendar grows to it, but does not shrink again
  // with a smaller font.
  SetBounds(Left(), Top(), Width(), Height());
}

// --- Limits and value ---------------------------------------------------------------------------------------

void TDateLimits::CheckMax(TDateTime day) const {
  // Only days are compared: with a maximum of May 31, May 31 at 18:00 still passes.
  if (Max && DateOf(day) > DateOf(Max)) throw EDateTimeError(Format("Date exceeds maximum of %s", DateToStr(Max)));
}

void TDateLimits::CheckMin(TDateTime day) const {
  if (Min && DateOf(day) < DateOf(Min)) throw EDateTimeError(Format("Date is less than minimum of %s", DateToStr(Min)));
}

void TDateLimits::SetMax(TDateTime day) {
  // Checked before it is stored, so that Min never passes Max and a refused limit leaves the old
  // one. Who moves both limits has to mind the order: from May 1-10 to June 1-10, the maximum goes
  // first. Zero takes the limit away unchecked.
  if (day) CheckMin(day);
  Max = day;
}

void TDateLimits::SetMin(TDateTime day) {
  if (day) CheckMax(day);
  Min = day;
}

void TwwMonthCalendar::SetMaxDate(TDateTime day) {
  // Raises before SetRange is reached, so the inherited calendar keeps the old range as well.
  limits_.SetMax(day);
  SetRange(limits_.Min, limits_.Max);
}

void TwwMonthCalendar::SetMinDate(TDateTime day) {
  limits_.SetMin(day);
  SetRange(limits_.Min, limits_.Max);
}

TDateTime TwwMonthCalendar::Clamped(TDateTime value) const {
  // The limit is returned with its own time of day, not with that of the value.
  if (limits_.Max && DateOf(value) > DateOf(limits_.Max)) return limits_.Max;
  if (limits_.Min && DateOf(value) < DateOf(limits_.Min)) return limits_.Min;
  // Day 0 is December 30, 1899. Without a minimum, earlier days go to day 1, so InLimits refuses
  // them and the menus disable such months and years. A minimum, even an earlier one, replaces
  // this rule.
  if (!limits_.Min && DateOf(value) < 0) return EncodeDate(1899, 12, 31);
  return value;
}

bool TwwMonthCalendar::InLimits(TDateTime day) const { return DateOf(Clamped(day)) == DateOf(day); }

void TwwMonthCalendar::SetCurrentDate(TDateTime value) {
  value = Clamped(value);
  // A refused selection leaves value_ as it was, so that it does not run ahead of what is shown.
  if (SetCurSel(value)) value_ = value;
}

void TwwMonthCalendar::SetDate(TDateTime day) {
  // On the same day nothing happens, not even a check of the limits.
  if (DateOf(day) == DateOf(value_)) return;
  // The day comes from the first argument and the time from the second, so choosing a day keeps
  // the hour.
  const TDateTime value = JoinDateTime(day, value_);
  limits_.Check(value);
  SetCurrentDate(value);
}

void TwwMonthCalendar::SetTime(TDateTime time) { SetCurrentDate(JoinDateTime(value_, time)); }

// Takes the end first: SetSelStart hands over (end, day), which reaches SetSelRange as (day, end).
bool TwwMonthCalendar::SetSelectionRange(TDateTime a, TDateTime b) { return SetSelRange(b, a); }

// The other end may lie too far away. Then the range begins anew with this day, and setting the other end completes it.
void TwwMonthCalendar::BeginRange(TDateTime day) {
  if (SetSelectionRange(day, day)) value_ = JoinDateTime(day, value_);
}

void TwwMonthCalendar::SetSelStart(TDateTime day) {
  limits_.Check(day);
  // A zero day sets nothing.
  if (DateOf(day) && !SetSelectionRange(GetSelEnd(), day)) BeginRange(day);
}

void TwwMonthCalendar::SetSelEnd(TDateTime day) {
  limits_.Check(day);
  if (DateOf(day) && !SetSelectionRange(day, GetSelStart())) BeginRange(day);
}

std::uint32_t TwwMonthCalendar::BoldDays(int year, int month) {
  std::uint32_t days = 0;
  // Days of years outside this range are not encoded; such months simply have no bold days.
  if (!options_.Has(mdoDayState) || !OnCalcBoldDay || year < FirstYear || year > LastYear) return days;
  // The handler runs once for each day and may destroy the calendar, which ends the loop.
  for (int day = 1; day <= DaysInMonth(year, month) && !Is(csDestroying); ++day) {
    bool bold = false;
    OnCalcBoldDay(this, EncodeDate(year, month, day), month, day, year, bold);
    // Day 1 is the lowest bit: if the 1st and the 15th are bold, the result is 0x4001.
    if (bold) days |= std::uint32_t{1} << (day - 1);
  }
  return days;
}

// Keeps the day of the value where the month has it: from January 31, February 2023 gives the
// 28th.
TDateTime TwwMonthCalendar::InMonth(int year, int month) const { return DayIn(year, month, DecodeDate(value_).Day); }

void TwwMonthCalendar::MoveTo(TDateTime day) {
  // Clamping comes first because SetDate would raise. Past a limit it beeps, but still goes as far
  // as the limit.
  const TDateTime reached = Clamped(day);
  if (reached != day) Beep();
  SetDate(reached);
}

// --- Mouse --------------------------------------------------------------------------------------------------

// A day or today's line was picked in the window below.
void TwwMonthCalendar::SelChanged() {
  // Compared with the range at the press, so dragging back to that range clears the flag. While it
  // is set, Change waits for MouseUp and is called once for a whole drag instead of at each day
  // passed.
  range_changed_ = options_.Has(mdoMultiSelect) && std::pair(SelFirst(), SelLast()) != range_before_;
  if (SelFirst() != SelLast() || SelFirst() == DateOf(value_)) return;
  SetDate(SelFirst());
  if (!range_changed_) Change();
}

void TwwMonthCalendar::StepMonth(int months) {
  const TDate shown = ShownMonth();
  const int edge = months > 0 ? MonthDelta() - 1 : 0;  // from the last month on, from the first one back
  // Months are counted from year 0, so division gives the year and the remainder the month. With
  // May and June 2024 shown and two months to go, 2024 * 12 + 4 + 1 + 2 gives August; two back
  // from May gives March.
  const int month = shown.Year * 12 + shown.Month - 1 + edge + months;
  if (month / 12 > LastYear || month / 12 < FirstYear) return Beep();
  MoveTo(InMonth(month / 12, month % 12 + 1));
  Change();
}

void TwwMonthCalendar::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button != mbLeft) return inherited::MouseDown(button, shift, x, y);
  FocusIfVisible();
  const TCalendarHit hit = HitAt({x, y});
  if (hit.Year > LastYear) return Beep();
  try {
    // A handler refuses the press by raising. The exception ends here, and neither the menus nor
    // the inherited calendar see the press.
    OnMouseDown(this, button, shift, x, y, hit.Month, hit.Day, hit.Year);
  } catch (const std::exception&) {  // it has refused the press
    return;
  }
  if (Is(csDestroying)) return;
  // Has to be taken before the press is passed on, as SelChanged compares with it.
  range_before_ = {SelFirst(), SelLast()};
  switch (hit.Part) {
    case cpPrevious: return StepMonth(-MonthDelta());
    case cpNext: return StepMonth(MonthDelta());
    case cpTitleMonth: return ShowMonthMenu(hit, {x, y});
    case cpTitleYear: return ShowYearMenu(hit, {x, y});
    case cpDay:
    case cpToday:
      // A day beyond the limits is not passed on: the value goes to the nearest limit. Other days
      // fall through to the inherited calendar, which selects them and reports through SelChanged.
      if (const TDateTime day = EncodeDate(hit.Year, hit.Month, hit.Day); !InLimits(day)) {
        SetDate(Clamped(day));
        return Change();
      }
      [[fallthrough]];
    default: return inherited::MouseDown(button, shift, x, y);
  }
}

void TwwMonthCalendar::MouseMove(TShiftState shift, int x, int y) {
  inherited::MouseMove(shift, x, y);
  const TCalendarHit hit = HitAt({x, y});
  OnMouseMove(this, shift, x, y, hit.Month, hit.Day, hit.Year);
}

void TwwMonthCalendar::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  const TCalendarHit hit = HitAt({x, y});
  OnMouseUp(this, button, shift, x, y, hit.Month, hit.Day, hit.Year);
  // The flag is cleared before Change runs, so one drag is reported once.
  if (std::exchange(range_changed_, false)) Change();
}

// --- Menus --------------------------------------------------------------------------------------------------

bool TwwMonthCalendar::IsMenuShowing() const { return month_menu_.Shown() || year_menu_.Shown(); }

// Below the word that was clicked, at its left or right end.
TPoint TwwMonthCalendar::MenuPoint(TCalendarPart part, TPoint at, int step) const {
  while (HitAt(at + TPoint{0, 1}).Part == part) ++at.Y;
  while (HitAt(at + TPoint{step, 0}).Part == part) at.X += step;
  // The loops stop at the last point that still belongs to the part, so the menu opens just below
  // it.
  return ClientToScreen(at + TPoint{0, 1});
}

void TwwMonthCalendar::ShowMonthMenu(const TCalendarHit& hit, TPoint at) {
  // Built anew each time, since checks and enabled items depend on the clicked title, the value
  // and the limits.
  month_menu_.Items().Clear();
  for (int month = 1; month <= 12; ++month) {
    // The hit is copied into the handler, which may run after this method has returned.
    TMenuItem& item = *month_menu_.Items().Add(Locale().MonthTitles[month - 1], [this, hit, month](TObject*) {
      if (month == hit.Month) return;
      // With May and June shown, choosing August on June's title scrolls by two months and brings
      // August to the second place.
      ScrollMonths(month - hit.Month);  // it comes to stand under the title that was clicked
      SetCurrentDate(JoinDateTime(InMonth(hit.Year, month), value_));
      Change();
    });
    item.SetChecked(month == hit.Month);
    // Judged by the value's own day: with the value on May 20 and a maximum of June 10, June is
    // disabled.
    item.SetEnabled(InLimits(InMonth(hit.Year, month)));
  }
  const TPoint point = MenuPoint(cpTitleMonth, at, 1);
  month_menu_.Popup(point.X, point.Y);
}

// By whole columns nearer to the shown year, where that would not be among those of the menu.
int TwwMonthCalendar::FirstMenuYear(int shown, int column, int count) const {
  // From 1990 with columns of 10 and 20 years in all, 2024 gives 2010 and 1985 gives 1980. The
  // column must be at least 1, or the first loop would not end.
  int first = year_options_.StartYear();
  while (shown < first) first -= column;
  while (count > 0 && shown >= first + count) first += column;
  return first;
}

void TwwMonthCalendar::ShowYearMenu(const TCalendarHit& hit, TPoint at) {
  year_menu_.Items().Clear();
  const bool asks = year_options_.ShowEditYear();
  // At least one year in a column: FirstMenuYear steps by it and the breaks below divide by it.
  const int column = std::max(year_options_.YearsPerColumn(), 1), count = column * year_options_.NumberColumns();
  const int start = FirstMenuYear(hit.Year, column, count);
  if (asks) {
    const std::string& label = GlobalIntl().MonthCalendar().PopupYearLabel;
    year_menu_.Items().Add(label, [this, hit](TObject*) { AskYear(hit.Year); });
    year_menu_.Items().Add("-");
  }
  const int end = std::min(start + count, LastYear + 1);
  for (int year = std::max(start, FirstYear); year < end; ++year) {
    TMenuItem& item =
        *year_menu_.Items().Add(IntToStr(year), [this, year, hit](TObject*) { ChooseYear(year, hit.Year); });
    item.SetChecked(year == hit.Year);
    item.SetEnabled(InLimits(InMonth(year, DecodeDate(value_).Month)));
    // Counted from the start of the first column, even where that lies before year 1. With a start
    // of 0 the menu begins with year 1, and the second column still begins with year 10.
    const int place = year - start;
    // A break before each further column, and before the first one too if the entry that asks for
    // a year stands to its left.
    if (place ? place % column == 0 : asks && column != 1) item.SetBreak(mbBarBreak);
  }
  const TPoint point = MenuPoint(cpTitleYear, at, -1);
  year_menu_.Popup(point.X, point.Y);
}

void TwwMonthCalendar::ChooseYear(int year, int shown) {
  if (year == shown) return;
  // Whole years, so the month stays under the same title.
  ScrollMonths(12 * (year - shown));
  SetCurrentDate(JoinDateTime(InMonth(year, DecodeDate(value_).Month), value_));
  Change();
}

// Until the answer is a year within the limits, or none.
void TwwMonthCalendar::AskYear(int shown) {
  const TDateTime min = limits_.Min, max = limits_.Max;
  const int month = DecodeDate(value_).Month;
  auto fits = [&](int year) { return year >= FirstYear && year <= LastYear && InLimits(InMonth(year, month)); };
  // The limit's own year drops out if the value's month and day do not fit there. With a minimum
  // of June 15, 2020 and the value on March 10, the lowest year is 2021. Zero stands for no limit
  // and is not shown.
  const int lowest = !min ? 0 : DecodeDate(min).Year + !fits(DecodeDate(min).Year);
  const int highest = !max ? 0 : DecodeDate(max).Year - !fits(DecodeDate(max).Year);
  std::string caption = GlobalIntl().MonthCalendar().EnterYearPrompt, prompt = min && max ? "" : "Enter New Year:";
  if (min && max)
    caption += Format(" (%d-%d)", lowest, highest);
  else if (min)
    caption += Format(" (>=%d)", lowest);
  else if (max)
    caption += Format(" (<=%d)", highest);
  else
    prompt = " ";

  std::string answer = IntToStr(shown);
  for (;;) {
    // Only to propose an answer within the limits: text that is no number counts as the shown year
    // here and stays in the box.
    const int year = StrToIntDef(answer, shown);
    if (max && year > highest) answer = IntToStr(highest);
    if (min && year < lowest) answer = IntToStr(lowest);
    if (!InputQuery(caption, prompt, answer)) return;
    // Text that is no number becomes 0, which is below FirstYear, so the question is asked again.
    if (fits(StrToIntDef(answer, 0))) return ChooseYear(StrToIntDef(answer, 0), shown);
    Beep();
    if (min || max) prompt = "Enter New Year:";
  }
}

// --- Keys ---------------------------------------------------------------------------------------------------

bool TwwMonthCalendar::ChildKey(int key, TShiftState shift) {
  // The codes of the four arrows follow one another, so a range covers them. With Ctrl or Alt the
  // inherited answer holds.
  const bool moves = key == VK_PRIOR || key == VK_NEXT || (key >= VK_LEFT && key <= VK_DOWN);
  return moves && !shift.Has(ssCtrl) && !shift.Has(ssAlt) ? false : inherited::ChildKey(key, shift);
}

void TwwMonthCalendar::KeyDown(int& key, TShiftState shift) {
  inherited::KeyDown(key, shift);
  // Zero marks the key as used up. A key the inherited handler has already set to zero matches
  // nothing in HandleKey.
  if (HandleKey(key, shift)) key = 0;
}

// The present day stays one end of the range.
void TwwMonthCalendar::ExtendSelection(int days) {
  // The value can lie outside a range that was set by code, so it is first brought into it.
  const TDateTime first = SelFirst(), last = SelLast(), anchor = std::clamp(DateOf(value_), first, last);
  // The end away from the anchor moves; from a single day, the direction decides. With the 10th as
  // anchor and the 10th to 12th selected, steps back give 10-11, then the 10th alone, then 9-10.
  const bool at_end = last > anchor || (last == first && days > 0);
  const TDateTime moved = (at_end ? last : first) + days;
  if (!InLimits(moved) || !SetSelRange(anchor, moved)) Beep();
}

bool TwwMonthCalendar::HandleKey(int key, TShiftState shift) {
  const bool range = options_.Has(mdoMultiSelect);
  const TDate day = DecodeDate(value_);
  int days = 0;
  switch (key) {
    case VK_PRIOR:
    case VK_NEXT: {
      // While several days are selected, the page keys do nothing, but they count as handled.
      if (range && SelFirst() != SelLast()) return true;
      const int month = day.Year * 12 + day.Month - 1 + (key == VK_NEXT ? 1 : -1);
      if (month / 12 < FirstYear || month / 12 > LastYear)
        Beep();
      else
        MoveTo(InMonth(month / 12, month % 12 + 1));
      Change();
      return true;
    }
    case VK_LEFT: days = -1; break;
    case VK_RIGHT: days = 1; break;
    case VK_UP: days = -7; break;
    case VK_DOWN: days = 7; break;
    default: return false;
  }
  // Arrows beep at a limit and stay, while the page keys go as far as the limit. Testing InLimits
  // first also keeps SetDate from raising.
  if (range && shift.Has(ssShift))
    ExtendSelection(days);
  else if (const TDateTime moved = DateOf(value_) + days; InLimits(moved) && moved <= EncodeDate(LastYear, 12, 31))
    SetDate(moved);
  else
    Beep();
  Change();
  return true;
}
